#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "actors/mounts/attachment_geometry.h"
#include "engine/animation/clip_player.h"
#include "engine/render/renderer.h"

namespace orvessa {

class AvatarAnimation;
struct WorldEntity;

// Visual effect of one cubic.
class CubicVisual {
 public:
  virtual ~CubicVisual() = default;
  // Called once a frame. Returns false while there is nothing to show.
  virtual bool Sample(Vec3 position, Quat rotation, float scale, double now) = 0;
};

// Sources of the models of mounts and companions. `npc` is a template id.
struct AttachmentSources {
  std::function<std::string(int npc)> modelId;  // returns an empty text when there is none
  std::function<Task<Ref<SceneObject>>(std::string modelId, CancelToken)> load;
  std::function<float(int npc)> scale;  // 0 for the model's own size
  // May return null, and is then called again later. Without an effect a cubic is shown as a coloured cube.
  std::function<std::unique_ptr<CubicVisual>(int cubicId, int index)> makeCubic;
};

// A player's mount, the agathion beside his head and the cubics around it. They are hidden while he is dead.
class ActorAttachmentVisual final : public Component {
 public:
  static constexpr int Order = -10;
  static constexpr int MaximumCubics = 16;

  ActorAttachmentVisual(SceneObject& body, AvatarAnimation& animation);

  // Call both once a frame, in this order.
  void Observe(const WorldEntity& actor, const AttachmentSources& sources, double now);
  void Step(double now);
  // Removes everything permanently.
  void Retire();

  bool HasMount() const { return bool(mount.object); }
  bool NativeMount() const { return nativeMount; }  // true for the mount's own model, false for the placeholder shape
  bool HasAgathion() const { return bool(agathion.object); }
  Vec3 AgathionCentre() const { return follow ? follow->centre : Vec3(0); }
  int CubicCount() const { return int(cubics.size()); }

  void OnLateUpdate() override { PlaceAgathion(); }
  void OnDestroy() override { Retire(); }

 private:
  // A mount or an agathion.
  struct Creature {
    void Clear();
    void Show(SceneObject& model);
    void Play(bool moving, float fadeSeconds);

    int npc = 0;
    std::optional<CancelSource> request;
    Owned<SceneObject> object;
    Ref<ClipPlayer> player;
    Ref<ClipState> run, wait, playing;
    std::vector<Ref<Renderer>> renderers;
  };
  struct Following {
    Vec3 centre, velocity;
    Quat facing;
    double steppedAt;
  };
  struct Cubic {
    int id;
    Owned<SceneObject> cube;
    std::unique_ptr<CubicVisual> effect{};
  };

  void ChangeMount(int npc, bool flying, const AttachmentSources& sources);
  void Request(Creature& creature, const AttachmentSources& sources);
  Task<> Adopt(Creature* creature, std::string modelId, Task<Ref<SceneObject>> loading, float scale);
  void FindSeat();
  void SeatRider();
  void ObserveCubics(const WorldEntity& actor, const AttachmentSources& sources, double now);
  Vec3 Local(Vec3 world) const { return MovePoint(Owner().WorldToLocal(), world); }
  Vec3 HeadLocal() const;
  void StepAgathion(double now);
  void PlaceAgathion();
  void StepCubics(double now);

  Ref<SceneObject> rider, seat;
  Ref<AvatarAnimation> riderAnimation;
  Vec3 riderPosition{};  // the rider's local position when not mounted
  AttachmentGeometry geometry;
  Creature mount, agathion;
  std::optional<Following> follow;
  std::vector<Cubic> cubics;
  std::int64_t cubicRevision = -1;
  double nextCubicEffects = 0;
  bool nativeMount = false, retired = false;
};

}  // namespace orvessa
