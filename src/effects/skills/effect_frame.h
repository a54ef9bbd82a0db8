#pragma once

#include <memory>

#include "audio/gameplay/game_audio_cue_lifetime.h"
#include "engine/math.h"
#include "settings/base.h"
#include "state/combat/combat_cue.h"

namespace engine {
class Camera;
}

namespace orvessa {

class WorldState;
struct ActorState;

// Whether a point is on the screen, or nearly. Without a camera every point is.
class ViewportTest {
 public:
  void Set(const Camera* camera);
  // `margin` is a share of the screen.
  bool Contains(Vec3 point, float margin) const;

 private:
  Mat4 view{1}, projection{1};
  float near = 0, far = 0;
  bool valid = false;
};

// Positions of the actors in this frame, and those that matter to the player.
struct EffectFrame {
  enum Priority { Own, Selected, Bystander };
  static constexpr float PriorityDistance = 96, MaximumDistance = 64;

  struct Actors {
    explicit operator bool() const { return source != nullptr; }
    std::shared_ptr<WorldEntity> source, target;
  };

  static float Reach(Priority priority) { return priority == Bystander ? MaximumDistance : PriorityDistance; }
  // True when the target is still the one that was attacked. An attack may still land on an actor that it has killed.
  static bool TargetLife(const WorldEntity& target, std::int64_t queuedLifetime, double due);

  Priority PriorityOf(int id) const;
  Priority PriorityOf(int source, int target) const { return std::min(PriorityOf(source), PriorityOf(target)); }
  // Returns null for an actor that is not in the world.
  std::shared_ptr<WorldEntity> Hold(int id) const;
  // Returns the position at which the actor is shown, or else the server's.
  Vec3 Body(const WorldEntity& actor) const;
  // Returns an empty result when either actor has left or has been replaced since.
  Actors Current(const CombatCue& cue) const;

  const WorldState* world = nullptr;
  const ActorState* actors = nullptr;
  double now = 0;
  int selected = 0;
  const Camera* camera = nullptr;
};

}  // namespace orvessa
