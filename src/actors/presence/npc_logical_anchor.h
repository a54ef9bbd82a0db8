#pragma once

#include <memory>
#include <string_view>

#include "engine/scene/scene_object.h"
#include "state/world/world_entity.h"
#include "world/engine_position.h"

namespace orvessa {

// Placeholder for an NPC whose model cannot be shown: draws nothing, but gives its name a position and can be tapped.
// Seats have one too, because the scenery that shows them cannot be tapped.
class NpcLogicalAnchor final : public Component {
 public:
  static constexpr float SelectionHeight = 1.6f, SeatHeight = 0.9f, SelectionRadius = 0.35f;
  static constexpr std::string_view BindingUnavailable = "binding-unavailable", NotPublished = "model-not-published",
                                    Loading = "model-loading", LoadFailed = "model-load-failed";

  // `why` is a constant text, such as those above.
  void Refresh(const std::shared_ptr<const WorldEntity>& actor, std::string_view why) {
    entity = actor;
    reason = why;
    Owner().SetLocal({EnginePosition(actor->position), ServerRotation(actor->heading)});
  }

  const WorldEntity* Entity() const { return entity.get(); }
  std::string_view Reason() const { return reason; }
  Vec3 NamePosition() const { return Owner().Position() + Vec3(0, SelectionHeight, 0); }
  Bounds SelectionBounds() const {
    const float height = entity->door ? SeatHeight : SelectionHeight;
    return {Owner().Position() + Vec3(0, height / 2, 0), {SelectionRadius, height / 2, SelectionRadius}};
  }

 private:
  std::shared_ptr<const WorldEntity> entity;
  std::string_view reason;
};

}  // namespace orvessa
