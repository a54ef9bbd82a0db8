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

// The clips that do not come with the bodies: postures, gestures, swimming, skills. They are a signed release of their
// own, are fetched one by one when somebody needs them, and are shared by all who play them. Only a clip that is
// broken stays away for good; the network gets further chances, after longer and longer pauses.
class SkillClipBank final : public MainTasks {
 public:
  static constexpr int MaximumLoaded = 40;  // more only while all of them play
  static constexpr int MaximumLoading = 4, UrgentLoading = 4;
  enum class Urgency { Ordinary, Urgent };

  SkillClipBank(Clock& clock, FilePath dataFolder);
  ~SkillClipBank();

  // Once a frame: opens it if it is not open, or only from what the device had kept. `network` may be null.
  void RequestSkillClips(const ReleaseSource& source, const std::shared_ptr<HttpTransport>& network);
  bool IsOpen() const { return bool(release); }
  bool IsOffline() const;

  // Bodies are named as by SkillAnimationCatalog::BodyName; case does not count. Ask again until it is there.
  SkillClipState Attach(std::string_view body, std::string_view clip, ClipPlayer& player, Urgency urgency);
  void Prefetch(std::string_view body, std::string_view clip);

  // Changes whenever asking again may bring more.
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
