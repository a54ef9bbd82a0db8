/*
 * Serves single files out of gzip packs that belong to a signed release. Opening checks the
 * manifest, unpacks the index and turns it into a map from file name to pack, offset and length;
 * map and manifest stay constant from then on. A read looks up the name, awaits the task of its
 * pack and takes the byte range from the unpacked pack on the disk. Reads and the prefetch share
 * one task per pack through the slots, which the mutex guards.
 */
#include "effects/bank/effect_bank.h"

#include <algorithm>

#include "content/release/side_release.h"
#include "content/trust/sha256_digest.h"
#include "content/trust/signed_json.h"
#include "runtime/compression.h"
#include "runtime/demand.h"
#include "runtime/file.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Counted over a whole prefetch, not in a row: three failures are skipped and the fourth ends it.
constexpr int MostPrefetchFailures = 4;

void ValidatePack(const std::optional<EffectBankPack>& pack) {
  Demand(pack.has_value(), "Invalid effects pack");
  ValidateBlob(pack->blob);
  Demand(pack->rawBytes >= 1 && pack->rawBytes <= EffectBank::MaximumPackBytes && IsHash(pack->rawSha256),
         "Invalid effects pack size");
}

// A number that cannot be parsed becomes -1, which the range checks below reject like any other
// negative value.
std::optional<EffectBank::Entry> ParseRow(std::span<const std::string_view> fields,
                                          const EffectBankManifest& manifest) {
  if (fields.size() != 4 || !EffectFiles::IsIn("SkillEffects/", fields[0])) return {};
  const EffectBank::Entry entry{ParseInteger<int>(fields[1]).value_or(-1),
                                ParseInteger<std::int64_t>(fields[2]).value_or(-1),
                                ParseInteger<std::int64_t>(fields[3]).value_or(-1)};
  // The pack number is checked before it indexes the packs. The end is tested by subtraction,
  // because offset + length could overflow for a huge offset: with 100 raw bytes and a length of
  // 30, the largest offset accepted is 70.
  const bool fits = entry.pack >= 0 && entry.pack < std::ssize(manifest.packs) && entry.offset >= 0 &&
                    entry.length >= 0 && entry.length <= EffectBank::MaximumFileBytes &&
                    entry.offset <= manifest.packs[entry.pack]->rawBytes - entry.length;
  return fits ? std::optional(entry) : std::nullopt;
}

}  // namespace

Task<std::shared_ptr<EffectBank>> EffectBank::Open(SideReleaseOptions options, Clock* clock, CancelToken token) {
  co_await ToWorker();
  const std::shared_ptr<SideRelease> release = co_await SideRelease::Open(options, token);
  if (!release) throw NotFoundError("The effects release cannot be reached, and none is stored");
  auto manifest = FromSignedJson<EffectBankManifest>(release->Manifest());
  // Has to come before the next lines, which dereference the index and, in ParseIndex, the packs
  // without checking them.
  Validate(manifest);
  const Bytes index = Unpack(co_await release->Read(manifest.index->blob, token), *manifest.index);
  Index files = ParseIndex(index, manifest);
  co_return std::make_shared<EffectBank>(release, std::move(manifest), std::move(files), options.cacheRoot, *clock);
}

void EffectBank::Validate(const EffectBankManifest& manifest) {
  Demand(manifest.schemaVersion == 1 && IsHash(manifest.version) && manifest.files >= 1 &&
             manifest.files <= MaximumFiles && manifest.index && !manifest.packs.empty() &&
             manifest.packs.size() <= MaximumPacks,
         "Invalid effects manifest");
  ValidatePack(manifest.index);
  // A null element in the list fails here too, so the optionals can be dereferenced freely
  // afterwards.
  std::ranges::for_each(manifest.packs, ValidatePack);
}

EffectBank::Index EffectBank::ParseIndex(ByteSpan index, const EffectBankManifest& manifest) {
  // The argument is the number of buckets, not of elements; the map starts empty and avoids
  // rehashing while it fills.
  Index files(manifest.files);
  // The lines and fields are views into this string, so it must live until the loop ends. The map
  // keeps its own copies of the names.
  const std::string text = DecodeUtf8(index);
  for (const std::string_view line : Split(text, '\n')) {
    if (line.empty()) continue;
    const std::vector<std::string_view> fields = Split(line, '\t');
    const std::optional<Entry> entry = ParseRow(fields, manifest);
    // emplace reports false for a name already present, so a duplicate row is rejected just like a
    // malformed one.
    Demand(entry && files.emplace(fields[0], *entry).second, "Invalid effects index row");
  }
  Demand(std::ssize(files) == manifest.files, "Effects index count differs");
  return files;
}

Bytes EffectBank::Unpack(ByteSpan blob, const EffectBankPack& pack) {
  constexpr const char* Differs = "Effects pack content differs";
  Bytes raw;
  try {
    // The qualified name is needed, since the member function of the same name hides the one in
    // the namespace.
    raw = runtime::Unpack(blob, Packing::Gzip, pack.rawBytes);
  } catch (const Error&) {
    throw DataError(Differs, std::current_exception());
  }
  // The hash covers the unpacked bytes, so a stream that unpacks without an error but yields other
  // content is still refused.
  Demand(FastSha256::Hash(raw).Matches(pack.rawSha256), Differs);
  return raw;
}

// The slots are sized from the manifest member, which is declared earlier and therefore already
// holds the moved value. Their number never changes, so a pack number is also its slot number.
EffectBank::EffectBank(std::shared_ptr<SideRelease> release, EffectBankManifest checked, Index files,
                       const FilePath& cacheRoot, Clock& clock)
    : release(std::move(release)),
      manifest(std::move(checked)),
      files(std::move(files)),
      unpackRoot(cacheRoot / "unpacked"),
      clock(clock),
      slots(manifest.packs.size()) {
  MakeFolders(unpackRoot);
}

const std::string& EffectBank::Source() const { return release->Source(); }

int EffectBank::ReadyPacks() const {
  std::lock_guard lock(gate);
  return std::ranges::count_if(
      slots, [](const Slot& slot) { return slot.unpacked && slot.unpacked.IsCompleted() && !slot.unpacked.Error(); });
}

// Returns the pack's task. A failed one is kept for a while before the pack is tried again.
Task<FilePath> EffectBank::Pack(int index) {
  std::unique_lock lock(gate);
  Slot& slot = slots[index];
  if (slot.unpacked && slot.unpacked.Error()) {
    // The pause starts when a request first sees the failure, not when it happened. A failure at
    // 100 s that is first seen at 130 s is returned to requests until 140 s; a request from then
    // on clears the slot and unpacks again.
    if (!slot.failedAt) slot.failedAt = clock.Now();
    if (clock.Now() - *slot.failedAt >= RetryAfter) slot = {};
  }
  if (slot.unpacked) return slot.unpacked;
  // The slot is filled while the lock is still held, so a second caller finds this task instead of
  // starting another unpack.
  const TaskSource<FilePath> done;
  (slot.unpacked = done.Task()).Ignore();
  lock.unlock();  // on a worker the work begins inside the call, and others need their packs meanwhile
  UnpackToDisk(index, done).Detach();
  // Taken from the local source, because the slot may no longer be read without the lock.
  return done.Task();
}

// An existing file was written completely, so checking its size is enough.
Task<> EffectBank::UnpackToDisk(int index, TaskSource<FilePath> done) {
  co_await ToWorker();
  const EffectBankPack& pack = *manifest.packs[index];
  // Named after the hash of the content, so packs with different content do not share a file, and
  // an unchanged pack is found again by a later release.
  const FilePath target = unpackRoot / (pack.rawSha256 + ".bin");
  try {
    if (const std::optional<FileInfo> kept = InfoOf(target); !kept || kept->size != pack.rawBytes)
      WriteFileSafely(target, Unpack(co_await release->Read(pack.blob, lifetime.Token()), pack));
    done.SetResult(target);
  } catch (const CancelledError&) {
    // The waiting readers must be told about a cancellation as well, or they would never resume.
    // It is not logged, since disposing the bank causes it.
    done.SetError(std::current_exception());
  } catch (const std::exception& error) {
    LogWarning("VEZerovuv pack ", index, " failed · ", error.what());
    done.SetError(std::current_exception());
  }
}

EffectFiles::Reading EffectBank::Read(std::string name) {
  // Needs no lock, because the map is constant. An unknown name gives nothing rather than an
  // error.
  const auto found = files.find(name);
  if (found == files.end()) co_return std::nullopt;
  co_await ToWorker();
  // After Dispose, reads of known names fail here, even if their pack is already on the disk.
  lifetime.Token().ThrowIfCancelled();
  const Entry entry = found->second;
  File file(co_await Pack(entry.pack), File::Mode::Read);
  Demand(entry.offset + entry.length <= file.Size(), "Effects pack truncated");
  Bytes bytes(entry.length);
  file.Seek(entry.offset);
  file.ReadExactly(bytes);
  co_return bytes;
}

Task<> EffectBank::PrefetchAll(double delay) {
  const CancelToken token = lifetime.Token();
  int failures = 0;
  for (int index = 0; index < PackCount(); ++index) {
    try {
      co_await Delay(index == 0 ? delay : 0, token, clock);
      co_await Pack(index);
    } catch (const CancelledError&) {
      co_return;
    } catch (const std::exception& error) {
      if (++failures < MostPrefetchFailures) continue;
      LogWarning("VEZerovuv prefetch stopped · ", error.what());
      co_return;
    }
  }
  LogInfo("VEZerovuv prefetched ", ReadyPacks(), "/", PackCount(), " packs from ", Source());
}

}  // namespace orvessa
