/*
 * Checks the documents of a texture bank and unpacks its payloads. A pointer leads to a manifest,
 * whose package references must agree with the manifest's own totals, and each package document
 * must in turn agree with its reference. Only then do its textures go into a map by ID. The
 * functions keep no state between calls and throw on the first rule that is broken, so callers get
 * a complete result or none. The sizes checked here are what later code relies on to cut and
 * unpack mip chains.
 */
#include "import/texture_bank/texture_bank_data.h"

#include <set>

#include "content/split.h"
#include "content/transfer/pinned_bank_documents.h"
#include "content/trust/sha256_digest.h"
#include "engine/render/texture_format.h"
#include "import/astc/astc_chain_layout.h"
#include "runtime/compression.h"
#include "runtime/json.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

using namespace std::string_view_literals;

constexpr int MostPackages = 8192, MostTextures = 2'000'000, MostInPackage = 65'536, LargestSide = 8192;
constexpr int LongestId = 1024, LongestReason = 8192;
// A gzip member has a header of 10 bytes and a trailer of 8, so anything shorter than 18 cannot be
// one.
constexpr std::size_t ShortestGzip = 18, BytesPerRead = 64 * Kibibyte;
constexpr std::string_view SourceExtensions[] = {".utx", ".unr", ".usx", ".ukx", ".u"};

// The path must be the one that follows from the hash, so a reference cannot name one document and
// carry the hash of another.
void CheckReference(const TextureBankPackageReference& reference) {
  const DeclaredFile& document = reference.document;
  Demand(IsHash(document.sha256) && Between(document.bytes, 1, PinnedBankDocuments::MaximumMetadataBytes) &&
             document.path == PinnedBankDocuments::PackagePath(document.sha256) &&
             Between(reference.textures, 1, MostInPackage),
         "Invalid texture bank package reference");
}

// The ID must repeat the object name and begin with the package's name, both without regard to
// case. Interface textures have exactly one level, and all other kinds have the full chain down
// from their size.
void CheckTexture(const TextureBankTexture& texture, std::string_view package) {
  const bool isInterface = texture.kind == "ui";
  Demand(TextureBankData::IsID(texture.id) && EqualsNoCase(texture.id, texture.object) &&
             EqualsNoCase(texture.id.substr(0, texture.id.find('.')), package) && texture.codec == "gzip" &&
             (isInterface || texture.kind == "color" || texture.IsLinear()) && Between(texture.width, 1, LargestSide) &&
             Between(texture.height, 1, LargestSide) &&
             texture.mipCount == (isInterface ? 1 : engine::FullLevelCount(texture.width, texture.height)) &&
             Between(texture.rawBytes, 1, TextureBankData::MaximumPayloadBytes),
         "Invalid named bank texture");
  const int block = TextureBankData::BlockSize(texture.format);
  // An exact total matters, because upload plans compute offsets into the payload from the same
  // layout.
  Demand(texture.rawBytes == ASTCChainLayout::ChainBytes(texture.width, texture.height, block, texture.mipCount, 0),
         "Texture bank ASTC mip total differs");
  ValidateBlob(texture.blob);
}

}  // namespace

// With 90 of 100 packages converted, coverage is sound only if it does not claim to be complete
// and the caller allows partial banks. Skipped packages count among the converted ones, hence
// their upper bound.
bool TextureBankData::IsSound(const TextureBankCoverage& coverage, PartialBanks partial) {
  return Between(coverage.convertedPackages, 1, coverage.sourcePackages) &&
         (coverage.complete ? coverage.convertedPackages == coverage.sourcePackages
                            : partial == PartialBanks::Allowed) &&
         Between(coverage.skippedProtectedPackages, 0, coverage.convertedPackages);
}

TextureBankData::Location TextureBankData::LocatePointer(const TextureBankPointer& pointer) {
  const std::string& path = pointer.manifest.path;
  Demand(!path.empty(), "Missing texture bank pointer path");
  const std::string folder(TextureMediaBank.originFolder);
  // The min keeps substr from throwing when the path is shorter than the folder; the version is
  // then empty and fails IsHash below. A hash takes two hex digits per byte.
  const std::string version = path.substr(std::min(folder.size(), path.size()), 2 * sizeof(Hash256));
  const Location place = pointer.schemaVersion == 1 ? Location{folder + version + "/", "manifest.json", version}
                                                    : Location{folder, version + ".json", version};
  // The path must equal the rebuilt one in full, which rules out another folder or anything after
  // the manifest's name.
  Demand(Between(pointer.schemaVersion, 1, 2) && IsHash(version) && path == place.directory + place.manifestName,
         "Invalid texture bank pointer layout");
  return place;
}

// Returns the references grouped by package name, after checking the limits, the duplicates, the
// omissions and finally the sum of textures.
TextureBankData::Packages TextureBankData::ValidateManifest(const TextureBankManifest& manifest, PartialBanks partial) {
  const TextureBankCoverage& coverage = manifest.coverage;
  Demand(manifest.schemaVersion == TextureMediaBank.schemaVersion && IsHash(manifest.version) &&
             Between(std::ssize(manifest.packages), 1, std::min(MostPackages, coverage.convertedPackages)) &&
             Between(manifest.textures, 1, MostTextures) && manifest.bytes > 0 && IsSound(coverage, partial),
         "Invalid or incomplete texture bank manifest");

  Packages packages;
  // Sources that differ only in case count as duplicates. Both sets hold views into the manifest,
  // which outlives them.
  std::set<std::string_view, OrderNoCase> sources;
  std::set<std::string_view> hashes;
  std::int64_t textures = 0;
  for (const TextureBankPackageReference& reference : manifest.packages) {
    CheckReference(reference);
    // Sources with the same file name share an entry, so "a/Foo.utx" and "b/Foo.unr" become two
    // shards of "Foo".
    packages[PackageName(reference.source)].push_back(reference);
    Demand(sources.insert(reference.source).second && hashes.insert(reference.document.sha256).second,
           "Duplicate source package shard");
    textures += reference.textures;
  }

  // Converted packages without a reference must cover the omissions: 10 converted with 7
  // references leave 3, which is enough for 2 omissions.
  Demand(coverage.skippedProtectedPackages == std::ssize(manifest.omittedPackages) &&
             coverage.convertedPackages - std::ssize(manifest.packages) >= coverage.skippedProtectedPackages,
         "Protected texture package omission count differs");
  for (const TextureBankOmission& omission : manifest.omittedPackages) {
    Demand(IsHash(omission.sourceSha256) && !IsBlank(omission.reason) && Length16(omission.reason) <= LongestReason,
           "Invalid protected package omission identity/reason");
    // Called only for its checks, which throw on an invalid source path.
    PackageName(omission.source);
    // Uses the same set as the references, so a package cannot be both converted and omitted.
    Demand(sources.insert(omission.source).second, "Duplicate or also converted protected package omission");
  }
  Demand(textures == manifest.textures, "Texture bank count differs");
  return packages;
}

std::string TextureBankData::VersionOf(ByteSpan bytes) {
  const auto manifest = FromJson<TextureBankManifest>(AsText(bytes));
  ValidateManifest(manifest, PartialBanks::Refused);
  return manifest.version;
}

TextureBankData::Textures TextureBankData::ValidatePackage(TextureBankPackage package,
                                                           const TextureBankPackageReference& reference) {
  Demand(package.schemaVersion == 1 && package.source == reference.source && IsHash(package.sourceSha256) &&
             std::ssize(package.textures) == reference.textures,
         "Texture bank package identity differs");
  const std::string name = PackageName(package.source);
  Textures textures;
  for (TextureBankTexture& texture : package.textures) {
    CheckTexture(texture, name);
    // Each texture carries the hash of its source from here on; TextureBank::Resolve compares it
    // with the one that the caller expects.
    texture.sourcePackageSha256 = package.sourceSha256;
    // The copy serves as the key while the texture is moved, and still names it in the error.
    const std::string id = texture.id;
    if (!textures.try_emplace(id, std::move(texture)).second) throw DataError("Duplicate texture bank ID: " + id);
  }
  return textures;
}

std::string TextureBankData::PackageName(std::string_view source) {
  // The sv suffix keeps the \0 in the set; a plain C string would end before it.
  Demand(source.find_first_of("\\:?#%\0"sv) == source.npos && HasPlainSegments(source), "Invalid source package path");
  const std::string_view file = source.substr(source.rfind('/') + 1);
  // Without a dot this is the file's length, so the extension is empty and gets refused below.
  const std::size_t dot = std::min(file.rfind('.'), file.size());
  Demand(std::ranges::any_of(SourceExtensions, [&](auto known) { return EqualsNoCase(file.substr(dot), known); }),
         "Unsupported source package extension");
  // IDs are split at their first dot, so a package name must not contain one: "Foo.utx" gives
  // "Foo", but "Foo.Bar.utx" is refused.
  Demand(dot > 0 && file.find('.') == dot, "Ambiguous package namespace");
  return std::string(file.substr(0, dot));
}

// Needs at least two parts, none of them blank: "Pkg.Tex" passes, "Pkg" and "Pkg..Tex" do not. A
// plain space is the only white space allowed.
bool TextureBankData::IsID(std::string_view id) {
  if (Length16(id) > LongestId || id.find('.') == id.npos || id.find_first_of("/\\:%?#\"") != id.npos) return false;
  for (const char32_t sign : CodePoints(id))
    if (IsControl(sign) || (IsWhiteSpace(sign) && sign != ' ')) return false;
  return std::ranges::none_of(runtime::Split(id, '.'), IsBlank);
}

// Leaves out sourcePackageSha256, since shards of different source packages may hold the same
// texture.
bool TextureBankData::SameTexture(const TextureBankTexture& first, const TextureBankTexture& second) {
  const auto content = [](const TextureBankTexture& t) {
    return std::tie(t.kind, t.format, t.codec, t.width, t.height, t.mipCount, t.rawBytes, t.blob);
  };
  return EqualsNoCase(first.id, second.id) && EqualsNoCase(first.object, second.object) &&
         content(first) == content(second);
}

int TextureBankData::BlockSize(std::string_view format) {
  const int block = format == "ASTC_4x4" ? 4 : format == "ASTC_6x6" ? 6 : format == "ASTC_8x8" ? 8 : 0;
  Demand(block != 0, "Unsupported texture bank ASTC block");
  return block;
}

// Fills the target exactly or throws. Reading in steps of at most 64 KiB lets a cancellation take
// effect between them; a target of 150 KiB takes at least three reads.
void TextureBankData::DecodePayload(ByteSpan compressed, std::span<Byte> target, const CancelToken& token) {
  Demand(Between(std::ssize(target), 1, MaximumPayloadBytes) && compressed.size() >= ShortestGzip,
         "Invalid bounded bank gzip payload");
  Unpacker gzip(compressed, Packing::Gzip, UINT64_MAX);  // the reads below limit the size
  while (!target.empty()) {
    token.ThrowIfCancelled();
    const std::size_t read = gzip.Read(target.first(std::min(target.size(), BytesPerRead)));
    if (read == 0) throw EndOfStreamError("Texture bank gzip is truncated");
    target = target.subspan(read);
  }
  Byte more[1];
  // The target is full by now, so one more byte would mean that the payload is larger than
  // declared.
  Demand(gzip.Read(more) == 0, "Texture bank gzip exceeds declared ASTC payload");
  token.ThrowIfCancelled();
}

}  // namespace orvessa
