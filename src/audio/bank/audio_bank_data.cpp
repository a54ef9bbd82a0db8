/*
 * Checks the documents of an audio bank and derives names, locations and decoded sizes from them,
 * without keeping any state. Validate takes the root manifest and sends a flat one to
 * ValidateFiles and a sharded one to ValidatePackages. ValidatePackage later holds a fetched shard
 * against the reference in the root, reusing ValidateFiles for its tracks. Names are mostly
 * compared without regard to case, hashes exactly.
 */
#include "audio/bank/audio_bank_data.h"

#include <algorithm>
#include <unordered_set>

#include "content/transfer/pinned_bank_documents.h"
#include "content/trust/sha256_digest.h"
#include "runtime/json.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

using namespace std::string_view_literals;

constexpr int MostPackages = 8192, MostClips = 200'000, MostInPackage = 65'536, LongestName = 2048;
constexpr double LongestTrackSeconds = 86'400;
constexpr std::string_view MusicFolder = "music/", PackageExtension = ".uax";

// A duration of zero is accepted and stands for an unknown length; CanBeDecodedWhole then says no,
// so the track is streamed by default.
void CheckTrack(const AudioBankFile& file) {
  Demand(AudioBankData::ValidName(file.id) && AudioBankData::ValidName(file.source) && IsHash(file.sourceSha256) &&
             EqualsNoCase(file.id, file.object) && file.codec == "vorbis" &&
             (file.kind == "music" || file.kind == "voice" || file.kind == "effect") && Between(file.channels, 1, 2) &&
             (file.sampleRate == 44'100 || file.sampleRate == 24'000) && file.durationSeconds >= 0 &&
             file.durationSeconds <= LongestTrackSeconds,
         "Invalid audio bank track");
  ValidateBlob(file.blob);
}

// "sounds/pack.uax" must have the prefix "pack." and no exact id. "music/theme.ogg" must have the
// exact id "music/theme", no prefix and a single clip. Without a slash, rfind gives npos, and
// adding one wraps to 0, so the whole stem is used.
void CheckNaming(const AudioBankPackageReference& reference) {
  const std::string_view source = reference.source, stem = AudioBankData::WithoutExtension(source);
  if (EqualsNoCase(source.substr(stem.size()), PackageExtension))
    Demand(reference.exactId.empty() && EqualsNoCase(reference.prefix, Concat(stem.substr(stem.rfind('/') + 1), '.')),
           "UAX source prefix differs");
  else
    Demand(reference.prefix.empty() && EqualsNoCase(reference.exactId, stem) && reference.clips == 1,
           "Standalone audio source ID differs");
}

}  // namespace

// A bank marked complete must have converted all its sources: 9 of 10 fails even where partial
// banks are allowed. One marked incomplete passes only if the caller allows it.
bool AudioBankData::IsSound(const AudioBankCoverage& coverage, PartialBanks partial) {
  return Between(coverage.convertedSources, 1, coverage.sourceFiles) &&
         (coverage.complete ? coverage.convertedSources == coverage.sourceFiles : partial == PartialBanks::Allowed);
}

AudioBankData::Files AudioBankData::Validate(const AudioBankManifest& manifest, PartialBanks partial) {
  Demand(Between(manifest.schemaVersion, AudioBankManifest::Flat, AudioBankManifest::Sharded) &&
             IsHash(manifest.version) && IsSound(manifest.coverage, partial) && manifest.bytes >= 1,
         "Invalid or incomplete audio bank manifest");
  if (manifest.schemaVersion == AudioBankManifest::Flat) {
    // Each layout must leave the other's list empty, so the tracks are declared in one place only.
    Demand(manifest.packages.empty(), "Flat audio bank cannot contain shards");
    return ValidateFiles(manifest.files, manifest.coverage.convertedSources, manifest.bytes);
  }
  Demand(manifest.files.empty(), "Sharded audio bank cannot contain flat clips");
  ValidatePackages(manifest);
  // The tracks of a sharded bank become known only when its packages are fetched.
  return {};
}

void AudioBankData::ValidatePackages(const AudioBankManifest& manifest) {
  // Each package stands for one source, so there cannot be more packages than converted sources.
  Demand(Between(std::ssize(manifest.packages), 1, std::min(MostPackages, manifest.coverage.convertedSources)) &&
             Between(manifest.clips, 1, MostClips),
         "Invalid audio source-shard inventory");
  std::unordered_set<std::string_view, HashNoCase, EqualNoCase> sources;
  std::unordered_set<std::string_view> hashes;
  std::int64_t clips = 0;
  for (const AudioBankPackageReference& reference : manifest.packages) {
    const DeclaredFile& document = reference.document;
    // Sources must differ by more than case. Document hashes must be unique too, because AudioBank
    // caches packages by hash: with a shared hash, one reference could be given a package that was
    // checked against another.
    Demand(ValidName(reference.source) && IsHash(reference.sourceSha256) && IsHash(document.sha256) &&
               document.path == PinnedBankDocuments::PackagePath(document.sha256) &&
               Between(document.bytes, 1, PinnedBankDocuments::MaximumMetadataBytes) &&
               Between(reference.clips, 1, MostInPackage) && sources.insert(reference.source).second &&
               hashes.insert(document.sha256).second,
           "Invalid audio source shard");
    CheckNaming(reference);
    clips += reference.clips;
  }
  Demand(clips == manifest.clips, "Audio root/shard clip count differs");
}

AudioBankData::Files AudioBankData::ValidateFiles(const std::vector<AudioBankFile>& entries, int sourceLimit,
                                                  std::optional<std::int64_t> expectedBytes) {
  Demand(Between(std::ssize(entries), 1, MostClips), "Invalid audio clip inventory");
  Files files;
  // The keys of both maps are views into `entries`, which outlives them; `files` has its own
  // copies.
  std::unordered_map<std::string_view, std::string_view, HashNoCase, EqualNoCase> sources;
  std::unordered_map<std::string_view, std::int64_t> blobs;
  std::int64_t total = 0;
  for (const AudioBankFile& file : entries) {
    CheckTrack(file);
    if (!files.emplace(file.id, std::make_shared<const AudioBankFile>(file)).second)
      throw DataError("Ambiguous audio bank event ID: " + file.id);
    // For a source seen before, emplace returns the existing entry, so each later track is
    // compared with the hash given first.
    Demand(sources.emplace(file.source, file.sourceSha256).first->second == file.sourceSha256,
           "Audio source identity conflicts");
    const auto [blob, isNew] = blobs.emplace(file.blob.sha256, file.blob.bytes);
    Demand(blob->second == file.blob.bytes, "Audio blob byte size conflicts");
    // Tracks may share a blob, which then counts once: two tracks on one blob of 500 bytes and a
    // third on one of 300 make 800.
    if (isNew) total += file.blob.bytes;
  }
  // Without an expected size the total is compared with itself, so only the number of sources is
  // tested.
  Demand(expectedBytes.value_or(total) == total && std::ssize(sources) <= sourceLimit,
         "Audio bank byte/source total differs");
  return files;
}

AudioBankData::Files AudioBankData::ValidatePackage(const AudioBankPackage& package,
                                                    const AudioBankPackageReference& reference) {
  Demand(package.schemaVersion == 1 && package.source == reference.source &&
             package.sourceSha256 == reference.sourceSha256 && std::ssize(package.files) == reference.clips,
         "Audio source shard identity differs");
  // A package may have just one source, and its reference gives no blob total to compare with.
  Files files = ValidateFiles(package.files, 1, {});
  for (const AudioBankFile& file : package.files) {
    // The prefix "pack." accepts "Pack.hit" but refuses "other.hit", and also "pack." itself, as
    // something must follow the prefix. For a standalone file the prefix is empty and the exact id
    // decides.
    Demand(file.source == reference.source && file.sourceSha256 == reference.sourceSha256 &&
               (reference.exactId.empty() || EqualsNoCase(file.id, reference.exactId)) &&
               StartsWithNoCase(file.id, reference.prefix) && !EqualsNoCase(file.id, reference.prefix),
           "Audio clip escapes its declared source shard");
  }
  return files;
}

std::string AudioBankData::VersionOf(ByteSpan bytes) {
  const auto manifest = FromJson<AudioBankManifest>(AsText(bytes));
  // A partial bank throws here, so it gets no version from this function.
  Validate(manifest, PartialBanks::Refused);
  return manifest.version;
}

AudioBankData::Location AudioBankData::LocatePointer(const AudioBankPointer& pointer) {
  constexpr int SharedFolder = 3;  // older schemas have a separate folder for each version
  const std::string& path = pointer.manifest.path;
  Demand(!path.empty(), "Missing audio bank pointer path");
  const std::string folder(AudioMediaBank.originFolder);
  // Takes two hex digits for each byte of the hash. The min keeps substr from throwing on a path
  // shorter than the folder; the version is then empty and fails the check below.
  const std::string version = path.substr(std::min(folder.size(), path.size()), 2 * sizeof(Hash256));
  const Location place = pointer.schemaVersion == SharedFolder
                             ? Location{folder, version + ".json", version, AudioBankManifest::Sharded}
                             : Location{folder + version + "/", "manifest.json", version, pointer.schemaVersion};
  // The location was built before anything was verified. Comparing the rebuilt path with the whole
  // original rejects another folder, a different file name or trailing text.
  Demand(Between(pointer.schemaVersion, 1, SharedFolder) && IsHash(version) && path == place.root + place.manifestName,
         "Invalid audio bank pointer layout");
  return place;
}

// Since empty steps are refused, so are a leading slash and "a//b"; "." and ".." are refused as
// well, so a name cannot climb out of its folder. AudioBank::Resolve depends on the ban on '#' for
// its memo keys.
bool AudioBankData::ValidName(std::string_view value) {
  if (Length16(value) > LongestName || value.find_first_of("\\:%?#"sv) != value.npos) return false;
  for (const char32_t sign : CodePoints(value)) {
    if (IsControl(sign)) return false;
  }
  return std::ranges::none_of(Split(value, '/'),
                              [](std::string_view step) { return step.empty() || step == "." || step == ".."; });
}

// "music/theme.ogg" with the id "music/theme" gives "theme", while "music/town/theme.ogg" gives
// nothing because of the subfolder. The result is a view into `source`, so it must be copied to
// outlive it.
std::string_view AudioBankData::MusicEventName(std::string_view source, std::string_view exactId) {
  if (!StartsWithNoCase(source, MusicFolder) || exactId.empty()) return {};
  const std::string_view stem = WithoutExtension(source), name = stem.substr(MusicFolder.size());
  Demand(EqualsNoCase(stem, exactId), "Music event source identity differs");
  return name.find('/') == name.npos ? name : std::string_view();
}

std::string_view AudioBankData::WithoutExtension(std::string_view source) {
  const std::size_t dot = source.rfind('.'), name = source.rfind('/') + 1;
  // The dot must belong to the file name and have something before it: "a.b/c" and ".ogg" are both
  // refused.
  Demand(dot != source.npos && dot > name, "Audio source has no filename extension");
  return source.substr(0, dot);
}

void AudioBankData::RequireUniqueEventLeaf(const Files& files, const AudioBankFile& target, std::string_view leaf) {
  const auto isNamesake = [&](const Files::value_type& entry) {
    // Only tracks of the same source count, because a flat bank mixes many packages in one map.
    // With "pack.a.hit" and "pack.b.hit" from one source, the leaf "hit" gives 2 and throws.
    return LeafEquals(entry.first, leaf) && EqualsNoCase(entry.second->source, target.source);
  };
  Demand(LeafEquals(target.id, leaf) && std::ranges::count_if(files, isNamesake) == 1,
         "Authored audio event is ambiguous in its source package");
}

// Samples are decoded to floats: one second of stereo at 44,100 Hz takes 352,800 bytes, so the
// limit of 64 MiB is reached after about 190 seconds.
double AudioBankData::DecodedBytes(const AudioBankFile& file) {
  return file.durationSeconds * file.sampleRate * file.channels * sizeof(float);
}

bool AudioBankData::CanBeDecodedWhole(const AudioBankFile& file) {
  // An unknown duration would come out as 0 bytes and seem to fit, so it is excluded first.
  return file.durationSeconds != 0 && DecodedBytes(file) <= MaximumDecodedClipBytes;
}

}  // namespace orvessa
