#pragma once

#include <optional>
#include <unordered_map>

#include "audio/bank/audio_bank_documents.h"
#include "content/release/media_bank.h"
#include "runtime/collections.h"
#include "runtime/text.h"

namespace orvessa {

// Ignores case, like all comparisons of names in a bank.
inline bool StartsWithNoCase(std::string_view name, std::string_view prefix) {
  return EqualsNoCase(Cut16(name, Length16(prefix)), prefix);
}

// The rules for the documents of an audio bank. Throws DataError if one is broken. Any thread.
struct AudioBankData {
  static constexpr std::int64_t MaximumDecodedClipBytes = 64 * Mebibyte;

  using Files = std::unordered_map<std::string, Snapshot<AudioBankFile>, HashNoCase, EqualNoCase>;

  struct Location {
    std::string root, manifestName, version;
    int schema = 0;
    bool operator==(const Location&) const = default;
  };

  static bool IsSound(const AudioBankCoverage& coverage, PartialBanks partial);
  // Returns the tracks of a flat manifest; none for a sharded one.
  static Files Validate(const AudioBankManifest& manifest, PartialBanks partial);
  static void ValidatePackages(const AudioBankManifest& manifest);
  static Files ValidateFiles(const std::vector<AudioBankFile>& entries, int sourceLimit,
                             std::optional<std::int64_t> expectedBytes);
  static Files ValidatePackage(const AudioBankPackage& package, const AudioBankPackageReference& reference);
  // Validates the manifest of a complete bank, and returns its version.
  static std::string VersionOf(ByteSpan manifest);
  static Location LocatePointer(const AudioBankPointer& pointer);

  static bool ValidName(std::string_view value);
  // A track that is a separate file directly under "music/" can also be requested by its bare name, which this returns.
  // Empty for all others.
  static std::string_view MusicEventName(std::string_view source, std::string_view exactId);
  static std::string_view WithoutExtension(std::string_view source);
  // Returns the part after the last dot.
  static std::string_view Leaf(std::string_view id) { return id.substr(id.rfind('.') + 1); }
  static bool LeafEquals(std::string_view id, std::string_view leaf) { return EqualsNoCase(Leaf(id), leaf); }
  // Throws unless `target` is the only track in its package whose id ends with this leaf.
  static void RequireUniqueEventLeaf(const Files& files, const AudioBankFile& target, std::string_view leaf);

  static double DecodedBytes(const AudioBankFile& file);
  static bool CanBeDecodedWhole(const AudioBankFile& file);
  static bool ShouldStream(const AudioBankFile& file) { return file.kind == "music" || !CanBeDecodedWhole(file); }
};

}  // namespace orvessa
