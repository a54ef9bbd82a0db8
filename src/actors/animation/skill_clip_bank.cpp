/*
 * Opens a release of clips, lists what its manifest offers and lends the clips to players, keeping
 * a limited number loaded. RequestSkillClips starts Open, and Take turns the manifest into
 * entries. Attach looks up an entry through Request, which may start Load, and answers Pending
 * until a later call finds the clip loaded. Load makes room through Evict, which takes idle clips
 * back from their players. A new manifest, a finished load and a due retry each raise the version,
 * which tells callers to ask again.
 */
#include "actors/animation/skill_clip_bank.h"

#include "content/release/side_release.h"
#include "content/trust/signed_json.h"
#include "engine/gltf/import.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr const char* ReleaseKind = "skillclips";
constexpr const char* NotThisClip = "Skill clip identity/content differs";

// Rejects models with anything but a clip before their pictures are decoded.
class ClipOnly final : public gltf::AddOn {
 public:
  void OnDocument(gltf::Import&, gltf::Document& document) override {
    if (!document.materials.empty()) throw DataError(NotThisClip);
  }
};

}  // namespace

SkillClipBank::SkillClipBank(Clock& clock, FilePath dataFolder) : clock(clock), dataFolder(std::move(dataFolder)) {}

SkillClipBank::~SkillClipBank() {
  StopTasks();
  lifetime.Cancel();
  for (const auto& entry : loaded) Release(*entry);
}

bool SkillClipBank::IsOffline() const { return !release || release->IsOffline(); }

std::string SkillClipBank::Source() const { return release ? release->Source() : ""; }

void SkillClipBank::RequestSkillClips(const ReleaseSource& from, const std::shared_ptr<HttpTransport>& network) {
  // Also true for a release opened only from the cache, so attempts go on until one is online. The
  // flag prevents a second Open while the first waits.
  if (IsOffline() && !opening && openPause.IsOver(clock.Now())) Open(from, network).Detach();
  // Request leaves the earliest end of a pause here. Clearing it makes the version rise once for
  // that time, not on every call.
  if (nextClipRetry && clock.Now() >= *nextClipRetry) {
    nextClipRetry.reset();
    ++version;
  }
}

// Source and network are taken by value because the coroutine outlives the call that starts it.
Task<> SkillClipBank::Open(ReleaseSource from, std::shared_ptr<HttpTransport> network) {
  opening = true;
  const CancelToken token = lifetime.Token();
  try {
    const std::shared_ptr<SideRelease> latest =
        IsOpen() ? co_await release->Latest(token)
                 : co_await SideRelease::Open({.kind = ReleaseKind,
                                               .origin = from.origin,
                                               .key = from.key,
                                               .cacheRoot = dataFolder / "SkillClipCache",
                                               .stateRoot = dataFolder / "SkillClipReleaseState",
                                               .network = network},
                                              token);
    if (latest) {
      // The manifest is parsed and checked on a worker. If that throws, Take does not run, and the
      // earlier release and its entries stay in use.
      Take(co_await RunOnWorker([latest] {
        auto manifest = FromSignedJson<SkillClipManifest>(latest->Manifest());
        manifest.Validate();
        return manifest;
      }));
      release = latest;
      LogInfo("OVSkillClip bank ", Source(), " · ", ClipCount(), " clips");
    }
  } catch (const std::exception& error) {
    LogWarning("OVSkillClip bank unavailable: ", error.what());
  }
  // Applies after a failure and also after a success that is still offline.
  if (IsOffline()) openPause.Begin(clock.Now());
  opening = false;
}

// Takes over the new manifest. Unchanged clips stay loaded.
void SkillClipBank::Take(const SkillClipManifest& manifest) {
  auto before = std::exchange(entries, {});
  for (const SkillClipBody& body : *manifest.bodies) {
    for (const SkillClipEntry& clip : *body.clips) {
      const std::shared_ptr<Entry>& old = before[body.body][clip.name];
      // Only a loaded clip with the same blob is kept. Any other entry starts afresh, so a clip
      // marked broken gets another chance with a new manifest.
      const bool kept = old && old->clip && old->listed.blob == clip.blob;
      entries[body.body][clip.name] = kept ? old : std::make_shared<Entry>(Entry{clip});
    }
  }
  ++version;
}

int SkillClipBank::ClipCount() const {
  std::size_t count = 0;
  for (const auto& [body, clips] : entries) count += clips.size();
  return int(count);
}

// Returns null for a clip that is not available.
std::shared_ptr<SkillClipBank::Entry> SkillClipBank::Request(std::string_view body, std::string_view clip,
                                                             Urgency urgency) {
  const auto clips = entries.find(body);
  if (clips == entries.end()) return nullptr;
  const auto found = clips->second.find(clip);
  if (found == clips->second.end() || found->second->broken) return nullptr;
  const std::shared_ptr<Entry> entry = found->second;
  // Counts requests instead of time; Evict uses the number to find the clips unused for longest.
  entry->lastUse = ++uses;
  if (entry->clip || entry->loading) return entry;
  // Ordinary requests start a load while fewer than 4 are running, urgent ones while fewer than 8.
  // Without a free place the entry is returned unloaded, and the caller has to ask again.
  if (!entry->pause.IsOver(clock.Now()))
    nextClipRetry = std::min(nextClipRetry.value_or(INFINITY), entry->pause.End());
  else if (loading < MaximumLoading + (urgency == Urgency::Urgent ? UrgentLoading : 0))
    Load(entry).Detach();
  return entry;
}

void SkillClipBank::Prefetch(std::string_view body, std::string_view clip) { Request(body, clip, Urgency::Urgent); }

SkillClipState SkillClipBank::Attach(std::string_view body, std::string_view clip, ClipPlayer& player,
                                     Urgency urgency) {
  const std::shared_ptr<Entry> entry = Request(body, clip, urgency);
  if (!entry) return SkillClipState::Unavailable;
  if (!entry->clip) return SkillClipState::Pending;
  if (!player.State(entry->listed.name)) {
    // Players that are gone are dropped here, so the list does not grow with everybody who ever
    // used the clip.
    std::erase_if(entry->users, [](Ref<ClipPlayer> user) { return !user; });
    player.Add(*entry->clip, entry->listed.name);
    entry->users.push_back(player);
  }
  return SkillClipState::Attached;
}

Task<> SkillClipBank::Load(std::shared_ptr<Entry> entry) {
  // The coroutine shares ownership of the entry, so this reference stays valid even if Take drops
  // the entry during a wait.
  const SkillClipEntry& listed = entry->listed;
  // Set before the first wait, so that further requests do not load the same clip twice.
  entry->loading = true;
  ++loading;
  try {
    const SharedBytes file = Share(co_await release->Read(listed.blob, lifetime.Token()));
    auto import =
        std::make_shared<gltf::Import>(std::make_shared<gltf::FrameBudgetAgent>(), nullptr,
                                       std::vector<std::shared_ptr<gltf::AddOn>>{std::make_shared<ClipOnly>()});
    if (!co_await import->Load(file, Concat("file:///skill-clips/", listed.blob.sha256, ".glb")))
      throw DataError("Skill clip import failed");
    const std::vector<Ref<Clip>> clips = import->Clips();
    if (clips.size() != 1 || clips[0]->name != listed.name || !import->Materials().empty())
      throw DataError(NotThisClip);
    import->Slim();
    // Comes after the checks, so that a bad file pushes no good clip out.
    Evict();
    entry->import = std::move(import);
    entry->clip = clips[0];
    entry->pause = {};
    loaded.push_back(entry);
  } catch (const std::exception& error) {
    // Bad data rules the clip out for later requests; other errors only start the pause.
    entry->broken = dynamic_cast<const DataError*>(&error) != nullptr;
    entry->pause.Begin(clock.Now());
    LogWarning("OVSkillClip ", listed.name, " unavailable · ", error.what());
  }
  entry->loading = false;
  --loading;
  ++version;  // also after a failure, since its slot is now free for another clip
}

void SkillClipBank::Evict() {
  std::ranges::sort(loaded, {}, [](const auto& entry) { return entry->lastUse; });
  // Counts the clip about to be added: with 40 loaded, one must go. If all are playing, none goes
  // and the count becomes 41, so the next call tries to remove two.
  int surplus = LoadedCount() + 1 - MaximumLoaded;
  std::erase_if(loaded, [&](const std::shared_ptr<Entry>& entry) {
    const auto plays = [&](Ref<ClipPlayer> user) { return user && user->IsPlaying(entry->listed.name); };
    if (surplus <= 0 || std::ranges::any_of(entry->users, plays)) return false;
    --surplus;
    Release(*entry);
    return true;
  });
}

void SkillClipBank::Release(Entry& entry) {
  for (const Ref<ClipPlayer>& user : std::exchange(entry.users, {})) {
    const ClipState* state = user ? user->State(entry.listed.name) : nullptr;
    // The player may hold a different clip under the same name, which must stay.
    if (state && state->clip == entry.clip) user->Remove(entry.listed.name);
  }
  // The entry itself remains listed, and without a clip the next request loads it again.
  entry.clip = nullptr;
  entry.import.reset();
}

}  // namespace orvessa
