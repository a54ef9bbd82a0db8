#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "actors/animation/applied_clip.h"
#include "actors/animation/skill_cast_pose.h"
#include "actors/motion/motion_presentation.h"
#include "actors/motion/swim_presentation.h"
#include "engine/scene/scene_object.h"
#include "runtime/subscription.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

class ActorAttachmentVisual;
class AvatarAnimation;
class AvatarArmor;
class AvatarEquipment;
class AvatarGrounding;
class NpcEquipment;
class NpcLogicalAnchor;

// The components of an avatar, so that nobody looks for them in every frame. What it lacks is empty.
struct ActorView {
  Ref<AvatarAnimation> animation;
  Ref<AvatarGrounding> grounding;
  Ref<AvatarEquipment> equipment;  // these three: players
  Ref<AvatarArmor> armor;
  Ref<ActorAttachmentVisual> attachments;
  Ref<NpcEquipment> npc;
  Ref<NpcLogicalAnchor> anchor;  // an NPC without a model has this and nothing else

  // What the components were told last; compared by identity.
  Snapshot<EquipmentAppearance> observedEquipment;
  Snapshot<NpcEquipmentAppearance> observedNpcEquipment;
  Subscription mergeChanges;
};

// All that is kept for an actor while it is shown.
struct ShownActor {
  bool IsLogicalAnchor() const { return view.anchor.WasSet(); }

  Owned<SceneObject> avatar;  // stands where the actor is drawn, and looks where it looks
  Ref<SceneObject> body;      // its first child, from the pool; none for an anchor
  std::string job;            // the body's model
  ActorView view;

  Vec3 position{};  // the logical one: on its way to the server's destination, neither smoothed nor grounded
  std::int32_t positionRevision = 0, headingRevision = 0;  // those of the actor that were applied last
  MotionPresentation motion;
  SwimPresentation swim;
  bool onBed = false;  // in water, but standing

  std::optional<AppliedClip> clip;  // whoever plays a clip of his own empties it
  SkillCastPose castPose;

  std::optional<double> outsideSince;  // it is no longer among the chosen
  bool removalQueued = false, translucent = false;
};

}  // namespace orvessa
