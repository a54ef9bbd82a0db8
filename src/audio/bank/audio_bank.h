#pragma once

#include <map>
#include <mutex>

#include "audio/bank/audio_bank_data.h"
#include "content/delivery/bounded_metadata_cache.h"
#include "content/transfer/asset_blob_downloader.h"
#include "engine/audio/audio_source.h"
#include "settings/base.h"

namespace orvessa {

class AudioBankFiles;

// A clip that belongs to its holder alone, and outlives the bank. Destroying it stops every source that plays it. Main
// thread.
struct AudioBankClip {
  Owned<AudioClip> clip;
  bool streaming = false;
};

// Finds the track for a sound event, and makes clips of tracks. The shards of a bank are fetched when they are first
// needed; hits and misses are remembered. Throws KeyNotFoundError for a missing track. Any thread, except for the
// clips.
class AudioBank final : public WorkerTasks {
 public:
  static constexpr std::size_t MaximumResolved = 8192;

  using Opened = Task<std::shared_ptr<AudioBank>>;
  using Track = Snapshot<AudioBankFile>;
  enum class Decoding { AsFits, Whole, Streamed };

  // `manifest` pins the manifest: its name in the bank's folder, its hash and its size.
  static Opened OpenRemote(Uri bankRoot, FilePath cacheRoot, DeclaredFile manifest, CancelToken token,
                           PartialBanks partial = PartialBanks::Refused, DownloaderOptions options = {});
  static Opened OpenLocal(FilePath bankRoot, DeclaredFile manifest, CancelToken token,
                          PartialBanks partial = PartialBanks::Refused);
  // The pointer to the manifest is not signed, but only protected by HTTPS. The game itself opens the bank of its
  // signed release.
  static Opened DiscoverRemote(Uri origin, FilePath cacheRoot, CancelToken token,
                               PartialBanks partial = PartialBanks::Refused, DownloaderOptions options = {});

  AudioBank(AudioBankManifest manifest, std::shared_ptr<AudioBankFiles> transport, PartialBanks partial);

  const std::string& Version() const { return manifest.version; }
  int SchemaVersion() const { return manifest.schemaVersion; }
  const AudioBankCoverage& Coverage() const { return manifest.coverage; }
  int TrackCount() const { return IsSharded() ? manifest.clips : int(files.size()); }
  std::int64_t DownloadBytes() const { return manifest.bytes; }

  // If a leaf is given, the track must be the only one of its package whose id ends with it.
  Task<Track> Resolve(std::string id, CancelToken token, std::string requiredUniqueLeaf = {});
  // Accepts an id, the name of a piece of music, or an alias.
  Task<Track> ResolveGameEvent(std::string name, CancelToken token);
  // Null unless the name has been resolved before.
  Track TryGetKnownGameEvent(std::string_view name);
  Task<FilePath> EnsureFile(std::string id, CancelToken token);

  // Main thread. The clip is decoded by workers, or by the mixer if it is streamed.
  Task<AudioBankClip> Load(std::string id, CancelToken token, Decoding decoding = Decoding::AsFits);
  // The sound plays for as long as the result is kept.
  Task<AudioBankClip> Play(Ref<AudioSource> source, std::string id, bool loop, CancelToken token,
                           Decoding decoding = Decoding::AsFits);

  // Cancels everything that is under way.
  void Dispose();

 private:
  struct OnMainThread;
  // A null track stands for a miss.
  using Memo = std::unordered_map<std::string, Track, HashText, std::equal_to<>>;

  bool IsSharded() const { return manifest.schemaVersion == AudioBankManifest::Sharded; }
  void AddMusicEvent(std::string_view source, const std::string& id);
  void RequireOpen(const CancelToken& token) const;
  std::optional<Track> Recall(const Memo& memo, std::string_view key);
  void Remember(Memo& memo, const std::string& key, Track track);
  std::vector<const AudioBankPackageReference*> ShardsFor(std::string_view id) const;
  Task<Track> SearchShards(std::string id, std::string leaf, CancelToken token);
  Task<Snapshot<AudioBankData::Files>> Shard(const AudioBankPackageReference* reference, CancelToken token);
  Task<Track> ResolveByAnyName(std::string name, CancelToken token);

  AudioBankManifest manifest;  // `files` is empty: the tracks are in the member below
  const std::shared_ptr<AudioBankFiles> transport;
  const AudioBankData::Files files;
  std::multimap<std::string, const AudioBankPackageReference*, OrderNoCase> exact;
  std::vector<const AudioBankPackageReference*> prefixes;
  std::map<std::string, std::string, OrderNoCase> musicEvents;

  BoundedMetadataCache<AudioBankData::Files> loaded{64, 16 * Mebibyte};
  std::mutex memoGate;
  Memo resolved, gameEvents;
  Semaphore metadataGate{1}, decoders{2};
  const CancelSource lifetime;
};

}  // namespace orvessa
