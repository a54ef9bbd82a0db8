#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "actors/animation/skill_clip_manifest.h"
#include "content/release/growing_pause.h"
#include "engine/animation/clip_player.h"
#include "host/host_configuration.h"
#include "runtime/files.h"
#include "runtime/text.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

class SideRelease;

enum class SkillClipState { Attached, Pending, Unavailable };

// Clips that are not part of the bodies: postures, gestures, swimming, skills. They come from a signed release of their
// own, are fetched one at a time on demand, and are shared by everybody who plays them. Only a broken clip is given up
// for good; network errors are retried after growing pauses.
class SkillClipBank final : public MainTasks {
 public:
  static constexpr int MaximumLoaded = 40;  // more only while all of them play
  static constexpr int MaximumLoading = 4, UrgentLoading = 4;
  enum class Urgency { Ordinary, Urgent };

  SkillClipBank(Clock& clock, FilePath dataFolder);
  ~SkillClipBank();

  // Called once a frame: opens the release if it is not open, or was opened only from the device's cache. `network` may
  // be null.
  void RequestSkillClips(const ReleaseSource& source, const std::shared_ptr<HttpTransport>& network);
  bool IsOpen() const { return bool(release); }
  bool IsOffline() const;

  // Adds a clip to the player. `body` is a name from SkillAnimationCatalog::BodyName, in any case. Call again while the
  // result is Pending.
  SkillClipState Attach(std::string_view body, std::string_view clip, ClipPlayer& player, Urgency urgency);
  void Prefetch(std::string_view body, std::string_view clip);

  // Changes whenever Attach may give a better result than before.
  int Version() const { return version; }
  std::string Source() const;
  int ClipCount() const;
  int LoadedCount() const { return int(loaded.size()); }
  int LoadingCount() const { return loading; }

 private:
  struct Entry {
    SkillClipEntry listed;
    bool loading = false, broken = false;
    GrowingPause pause{};
    std::shared_ptr<gltf::Import> import{};
    Ref<Clip> clip{};
    std::int64_t lastUse = 0;
    std::vector<Ref<ClipPlayer>> users{};
  };
  template <class T>
  using ByName = std::unordered_map<std::string, T, HashNoCase, EqualNoCase>;

  Task<> Open(ReleaseSource from, std::shared_ptr<HttpTransport> network);
  void Take(const SkillClipManifest& manifest);
  std::shared_ptr<Entry> Request(std::string_view body, std::string_view clip, Urgency urgency);
  Task<> Load(std::shared_ptr<Entry> entry);
  void Evict();
  static void Release(Entry& entry);

  Clock& clock;
  const FilePath dataFolder;
  CancelSource lifetime;
  std::shared_ptr<SideRelease> release;  // once it is open
  bool opening = false;
  GrowingPause openPause;

  ByName<ByName<std::shared_ptr<Entry>>> entries;
  std::vector<std::shared_ptr<Entry>> loaded;
  int loading = 0, version = 0;
  std::optional<double> nextClipRetry;
  std::int64_t uses = 0;
};

}  // namespace orvessa
