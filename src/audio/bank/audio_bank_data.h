#pragma once

#include <optional>
#include <unordered_map>

#include "audio/bank/audio_bank_documents.h"
#include "content/release/media_bank.h"
#include "runtime/collections.h"
#include "runtime/text.h"

namespace orvessa {

// Without regard to case, as all names in a bank are compared.
inline bool StartsWithNoCase(std::string_view name, std::string_view prefix) {
  return EqualsNoCase(Cut16(name, Length16(prefix)), prefix);
}

// The rules of an audio bank's documents. Every refusal is a DataError. Any thread.
struct AudioBankData {
  static constexpr std::int64_t MaximumDecodedClipBytes = 64 * Mebibyte;

  using Files = std::unordered_map<std::string, Snapshot<AudioBankFile>, HashNoCase, EqualNoCase>;

  struct Location {
    std::string root, manifestName, version;
    int schema = 0;
    bool operator==(const Location&) const = default;
  };

  static bool IsSound(const AudioBankCoverage& coverage, PartialBanks partial);
  // The tracks of a flat manifest; none for a sharded one.
  static Files Validate(const AudioBankManifest& manifest, PartialBanks partial);
  static void ValidatePackages(const AudioBankManifest& manifest);
  static Files ValidateFiles(const std::vector<AudioBankFile>& entries, int sourceLimit,
                             std::optional<std::int64_t> expectedBytes);
  static Files ValidatePackage(const AudioBankPackage& package, const AudioBankPackageReference& reference);
  // The version of a whole bank's manifest, which is validated.
  static std::string VersionOf(ByteSpan manifest);
  static Location LocatePointer(const AudioBankPointer& pointer);

  static bool ValidName(std::string_view value);
  // A track that is a file of its own right under "music/" also answers to its bare name. Empty for all others.
  static std::string_view MusicEventName(std::string_view source, std::string_view exactId);
  static std::string_view WithoutExtension(std::string_view source);
  // What follows the last dot.
  static std::string_view Leaf(std::string_view id) { return id.substr(id.rfind('.') + 1); }
  static bool LeafEquals(std::string_view id, std::string_view leaf) { return EqualsNoCase(Leaf(id), leaf); }
  // An alias must land on the one track of that name in its package.
  static void RequireUniqueEventLeaf(const Files& files, const AudioBankFile& target, std::string_view leaf);

  static double DecodedBytes(const AudioBankFile& file);
  static bool CanBeDecodedWhole(const AudioBankFile& file);
  static bool ShouldStream(const AudioBankFile& file) { return file.kind == "music" || !CanBeDecodedWhole(file); }
};

}  // namespace orvessa
