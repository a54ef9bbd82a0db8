/*
 * Opens a sound bank from a pinned manifest, maps event names to tracks and turns tracks into
 * clips. A flat bank has its tracks in memory from the start; a sharded one goes from Resolve
 * through SearchShards to Shard, which fetches packages on demand. ResolveGameEvent sits on top
 * and also tries music names and aliases. The memos share one mutex, while semaphores limit shard
 * searches and decoding. Dispose cancels `lifetime`, which is joined with the caller's token
 * around slow work.
 */
#include "audio/bank/audio_bank.h"

#include "audio/bank/audio_bank_files.h"
#include "audio/bank/game_audio_bindings.h"
#include "content/delivery/bank_metadata_stats.h"
#include "content/transfer/pinned_bank_documents.h"
#include "content/trust/sha256_digest.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

using Track = AudioBank::Track;

constexpr std::int64_t LargestPointer = 16 * Kibibyte;

// Runs before any file access is set up, so a bad name, hash or size fails without a transfer.
void CheckPin(const DeclaredFile& manifest) {
  Demand(PinnedBankDocuments::IsManifestName(manifest.path), "Invalid audio manifest name");
  Demand(IsHash(manifest.sha256) && manifest.bytes >= 1 && manifest.bytes <= PinnedBankDocuments::MaximumMetadataBytes,
         "Pinned bounded audio manifest required");
}

AudioBank::Opened Open(std::shared_ptr<AudioBankFiles> files, DeclaredFile manifest, PartialBanks partial,
                       CancelToken token) {
  // The constructor called below validates the parsed manifest, so a bank that is returned has
  // passed those checks.
  const Bytes bytes = co_await files->Metadata(std::move(manifest), token);
  co_return std::make_shared<AudioBank>(FromJson<AudioBankManifest>(AsText(bytes)), std::move(files), partial);
}

// Turns a null track, whether just looked up or remembered as a miss, into the same exception.
Track Present(Track track, std::string_view id) {
  if (!track) throw KeyNotFoundError(Concat("Audio event is absent: ", id));
  return track;
}

// A missing id gives null, so a search can go on to the next shard. A track that is found but
// breaks the leaf rule throws DataError instead, and so is not taken for a miss.
Track FindIn(const AudioBankData::Files& files, std::string_view id, std::string_view leaf) {
  const auto found = files.find(id);
  if (found == files.end()) return nullptr;
  if (!leaf.empty()) AudioBankData::RequireUniqueEventLeaf(files, *found->second, leaf);
  return found->second;
}

}  // namespace

// Coroutines that continue on the main thread; those of AudioBank itself continue on workers.
struct AudioBank::OnMainThread {
  using Bank = std::shared_ptr<AudioBank>;

  static Task<AudioBankClip> Load(Bank bank, std::string id, Decoding decoding, CancelToken token) {
    RequireMainThread("Loading a sound");
    const Track track = co_await bank->Resolve(id, token);
    // AsFits streams music and whatever cannot be decoded whole; the other two modes are taken
    // literally. Asking for Whole with an unknown or too long duration therefore fails at the next
    // check, before the track is fetched.
    AudioBankClip result{.streaming = decoding == Decoding::AsFits ? AudioBankData::ShouldStream(*track)
                                                                   : decoding == Decoding::Streamed};
    Demand(result.streaming || AudioBankData::CanBeDecodedWhole(*track),
           "Unknown/large audio duration requires disk streaming");
    // Either the caller or Dispose can end the fetch, the wait for a decoder and the decoding.
    const CancelSource wanted(token, bank->lifetime.Token());
    const FilePath path = co_await bank->transport->Track(track->blob, wanted.Token());
    // Taken only once the file is there, so a slow download does not occupy one of the two decoder
    // slots.
    const Permit turn = co_await bank->decoders.Acquire(wanted.Token());
    try {
      result.clip = co_await AudioClip::FromVorbis(path, result.streaming, wanted.Token());
    } catch (const DataError& error) {
      // Bad data reaches the caller as an IoError with the original exception attached; other
      // exceptions pass unchanged.
      throw IoError("Local Vorbis decoding failed: " + error.Message(), std::current_exception());
    }
    AudioClip& clip = *result.clip;
    // The choice between streaming and whole decoding was made from the manifest's figures, so the
    // clip has to agree with them.
    Demand(clip.Channels() == track->channels && clip.Rate() == track->sampleRate,
           "Decoded audio clip format differs from manifest");
    // The earlier check used the declared duration; this one uses the real length, which may be
    // greater.
    Demand(result.streaming ||
               clip.Length() * clip.Rate() * clip.Channels() * sizeof(float) <= AudioBankData::MaximumDecodedClipBytes,
           "Decoded audio clip exceeds memory budget");
    clip.name = track->object;
    co_return result;
  }

  static Task<AudioBankClip> Play(Bank bank, Ref<AudioSource> source, std::string id, bool loop, Decoding decoding,
                                  CancelToken token) {
    // Checked again after the load, because the source can be destroyed while this coroutine is
    // suspended.
    if (!source) throw NullArgumentError("source");
    AudioBankClip loaded = co_await Load(std::move(bank), std::move(id), decoding, token);
    // A cancellation that arrives just as loading ends must still keep the sound from starting.
    token.ThrowIfCancelled();
    if (!source) throw InvalidOperationError("The audio source was destroyed during the download");
    source->clip = loaded.clip.Get();
    source->loop = loop;
    source->Play();
    co_return loaded;
  }
};

AudioBank::Opened AudioBank::OpenRemote(Uri bankRoot, FilePath cacheRoot, DeclaredFile manifest, CancelToken token,
                                        PartialBanks partial, DownloaderOptions options) {
  CheckPin(manifest);
  // Reading, parsing and validating the manifest then happen off the caller's thread.
  co_await ToWorker();
  co_return co_await Open(AudioBankFiles::Remote(std::move(bankRoot), cacheRoot, std::move(options)),
                          std::move(manifest), partial, token);
}

AudioBank::Opened AudioBank::OpenLocal(FilePath bankRoot, DeclaredFile manifest, CancelToken token,
                                       PartialBanks partial) {
  CheckPin(manifest);
  co_await ToWorker();
  co_return co_await Open(AudioBankFiles::Local(bankRoot), std::move(manifest), partial, token);
}

AudioBank::Opened AudioBank::DiscoverRemote(Uri origin, FilePath cacheRoot, CancelToken token, PartialBanks partial,
                                            DownloaderOptions options) {
  const Bytes bytes = co_await PinnedBankDocuments::DownloadPointer(AudioMediaBank, origin, "audio-bank.json",
                                                                    LargestPointer, options, token);
  const auto pointer = FromJson<AudioBankPointer>(AsText(bytes));
  // Coverage is judged from the pointer first, so an unwanted partial bank is refused before its
  // manifest is requested.
  Demand(IsHash(pointer.manifest.sha256) && AudioBankData::IsSound(pointer.coverage, partial),
         "Invalid audio bank pointer");
  const AudioBankData::Location place = AudioBankData::LocatePointer(pointer);
  std::shared_ptr<AudioBank> bank = co_await OpenRemote(
      origin.Resolve(place.root).value(), cacheRoot / AudioMediaBank.cacheFolder,
      {place.manifestName, pointer.manifest.sha256, pointer.manifest.bytes}, token, partial, options);
  // The hash pins the manifest's bytes, but the pointer states schema, version and coverage
  // separately, and these could still disagree with it.
  Demand(
      bank->SchemaVersion() == place.schema && bank->Version() == place.version && bank->Coverage() == pointer.coverage,
      "Audio bank pointer differs from pinned manifest");
  co_return bank;
}

// `manifest` is declared before `files`, so validation reads the member that has already been
// filled. The body relies on that validation having succeeded.
AudioBank::AudioBank(AudioBankManifest declared, std::shared_ptr<AudioBankFiles> transport, PartialBanks partial)
    : manifest(std::move(declared)),
      transport(std::move(transport)),
      files(AudioBankData::Validate(manifest, partial)) {
  // `files` already holds copies of these tracks, so the manifest's list is emptied; the temporary
  // lives until the loop ends.
  for (const AudioBankFile& file : std::exchange(manifest.files, {})) AddMusicEvent(file.source, file.id);
  // Both indexes keep pointers into `manifest.packages`, so that vector must not change after
  // construction.
  for (const AudioBankPackageReference& reference : manifest.packages) {
    // Validation guarantees that a reference has either a prefix or an exact id, not both. A
    // prefixed one has an empty exact id and therefore adds no music event.
    if (reference.prefix.empty())
      exact.emplace(reference.exactId, &reference);
    else
      prefixes.push_back(&reference);
    AddMusicEvent(reference.source, reference.exactId);
  }
}

void AudioBank::AddMusicEvent(std::string_view source, const std::string& id) {
  const std::string_view name = AudioBankData::MusicEventName(source, id);
  // Two shards with the sources "music/a.ogg" and "music/a.wav" would both claim the name "a",
  // which is refused here.
  if (!name.empty() && !musicEvents.emplace(name, id).second)
    throw DataError(Concat("Ambiguous standalone music event: ", name));
}

void AudioBank::Dispose() {
  // Comes first, so that RequireOpen turns new requests away before the transport is disposed of.
  lifetime.Cancel();
  transport->Dispose();
  loaded.Clear();
}

void AudioBank::RequireOpen(const CancelToken& token) const {
  if (lifetime.IsCancelled()) throw DisposedError("AudioBank");
  token.ThrowIfCancelled();
}

// An empty optional means the key is not in the memo; an optional holding null means a remembered
// miss. The track is copied while the lock is held.
std::optional<Track> AudioBank::Recall(const Memo& memo, std::string_view key) {
  const std::lock_guard lock(memoGate);
  const auto found = memo.find(key);
  return found == memo.end() ? std::nullopt : std::optional(found->second);
}

void AudioBank::Remember(Memo& memo, const std::string& key, Track track) {
  const std::lock_guard lock(memoGate);
  // At the limit the whole memo is dropped instead of single entries, which costs only repeated
  // lookups.
  if (memo.size() >= MaximumResolved) memo.clear();
  memo[key] = std::move(track);
}

Task<Track> AudioBank::Resolve(std::string id, CancelToken token, std::string leaf) {
  RequireOpen(token);
  // A malformed name counts as a missing event, not as broken data.
  if (!AudioBankData::ValidName(id)) co_return Present(nullptr, id);
  ++BankMetadataStats::audioResolves;
  if (!IsSharded()) co_return Present(FindIn(files, id, leaf), id);

  // The leaf is part of the key because a track found without one has not passed the uniqueness
  // check: "pack.hit#" and "pack.hit#hit" are separate entries.
  const std::string key = Concat(id, '#', leaf);  // no id contains '#'
  if (const std::optional<Track> known = Recall(resolved, key)) {
    ++BankMetadataStats::audioMemoHits;
    co_return Present(*known, id);
  }
  // If no shard can contain the id, the miss is known without fetching anything or waiting for the
  // gate.
  if (ShardsFor(id).empty()) {
    Remember(resolved, key, nullptr);
    throw KeyNotFoundError("Audio source shard is absent: " + id);
  }
  const Track track = co_await SearchShards(id, leaf, token);
  // Reached only after a finished search. A failed fetch or a cancellation throws past this line,
  // so the id can be tried again.
  Remember(resolved, key, track);
  co_return Present(track, id);
}

std::vector<const AudioBankPackageReference*> AudioBank::ShardsFor(std::string_view id) const {
  std::vector<const AudioBankPackageReference*> shards;
  // Several standalone sources can declare the same id, hence a range. Prefixes end in a dot, so
  // "pack." matches "Pack.hit" but not "packer.hit".
  for (auto [entry, end] = exact.equal_range(id); entry != end; ++entry) shards.push_back(entry->second);
  for (const AudioBankPackageReference* reference : prefixes) {
    if (StartsWithNoCase(id, reference->prefix)) shards.push_back(reference);
  }
  return shards;
}

Task<Track> AudioBank::SearchShards(std::string id, std::string leaf, CancelToken token) {
  const CancelSource wanted(token, lifetime.Token());
  // One search runs at a time, so a second request for the same package waits and can then find it
  // in the cache.
  const Permit turn = co_await metadataGate.Acquire(wanted.Token());
  Track found;
  // The search does not stop at the first hit, since a second one means that the id is ambiguous.
  for (const AudioBankPackageReference* reference : ShardsFor(id)) {
    const Snapshot<AudioBankData::Files> shard = co_await Shard(reference, wanted.Token());
    const Track track = FindIn(*shard, id, leaf);
    if (track && found) throw DataError("Ambiguous audio event across source shards: " + id);
    if (track) found = track;
  }
  co_return found;
}

Task<Snapshot<AudioBankData::Files>> AudioBank::Shard(const AudioBankPackageReference* reference, CancelToken token) {
  const DeclaredFile& document = reference->document;
  // The key is the hash of the document, so an entry cannot become stale.
  if (Snapshot<AudioBankData::Files> shard = loaded.TryGet(document.sha256)) co_return shard;
  const Bytes bytes = co_await transport->Metadata(document, token);
  co_await ToWorker();
  ++BankMetadataStats::audioPackageReads;
  BankMetadataStats::audioPackageBytes += std::ssize(bytes);
  // Validation comes before Put, so the cache receives only packages that match their reference.
  const auto shard = std::make_shared<const AudioBankData::Files>(
      AudioBankData::ValidatePackage(FromJson<AudioBankPackage>(AsText(bytes)), *reference));
  loaded.Put(document.sha256, shard, document.bytes);
  co_return shard;
}

// Remembers the outcome under the name as it was requested, which TryGetKnownGameEvent can then
// read without waiting. Only KeyNotFoundError is stored as a miss; other failures leave no entry.
Task<Track> AudioBank::ResolveGameEvent(std::string name, CancelToken token) {
  RequireOpen(token);
  if (const std::optional<Track> known = Recall(gameEvents, name)) co_return Present(*known, name);
  try {
    const Track track = co_await ResolveByAnyName(name, token);
    Remember(gameEvents, name, track);
    co_return track;
  } catch (const KeyNotFoundError&) {
    Remember(gameEvents, name, nullptr);
    throw;
  }
}

// Tries the name as an id, then as a piece of music, then as an alias. A music name takes
// precedence: if its track is missing, the alias is not tried.
Task<Track> AudioBank::ResolveByAnyName(std::string name, CancelToken token) {
  const auto music = musicEvents.find(name);
  const std::string alias(GameAudioEventBindings::Resolve(name));
  try {
    co_return co_await Resolve(name, token);
  } catch (const KeyNotFoundError&) {
    // With neither a music name nor a different alias there is nothing left to try, so the first
    // error stands.
    if (music == musicEvents.end() && alias == name) throw;
  }
  if (music != musicEvents.end()) co_return co_await Resolve(music->second, token);
  // The alias must lead to a track with the same last part as the requested name, and that part
  // must be unique in its package.
  co_return co_await Resolve(alias, token, std::string(AudioBankData::Leaf(name)));
}

Track AudioBank::TryGetKnownGameEvent(std::string_view name) {
  // A remembered miss, an unknown name and a disposed bank all give null.
  return lifetime.IsCancelled() ? nullptr : Recall(gameEvents, name).value_or(nullptr);
}

// Fetches the track's file without decoding it, so it takes no decoder slot.
Task<FilePath> AudioBank::EnsureFile(std::string id, CancelToken token) {
  const Track track = co_await Resolve(std::move(id), token);
  const CancelSource wanted(token, lifetime.Token());
  co_return co_await transport->Track(track->blob, wanted.Token());
}

Task<AudioBankClip> AudioBank::Load(std::string id, CancelToken token, Decoding decoding) {
  // The coroutine holds a shared pointer, which keeps the bank alive until the load ends.
  return OnMainThread::Load(Shared(this), std::move(id), decoding, std::move(token));
}

Task<AudioBankClip> AudioBank::Play(Ref<AudioSource> source, std::string id, bool loop, CancelToken token,
                                    Decoding decoding) {
  return OnMainThread::Play(Shared(this), source, std::move(id), loop, decoding, std::move(token));
}

}  // namespace orvessa
