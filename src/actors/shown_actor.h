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

// References to an avatar's components, to avoid searching for them in every frame. Missing components are null.
struct ActorView {
  Ref<AvatarAnimation> animation;
  Ref<AvatarGrounding> grounding;
  Ref<AvatarEquipment> equipment;  // this and the next two: players only
  Ref<AvatarArmor> armor;
  Ref<ActorAttachmentVisual> attachments;
  Ref<NpcEquipment> npc;
  Ref<NpcLogicalAnchor> anchor;  // the only component of an NPC without a model

  // Values last passed to the components; compared by identity.
  Snapshot<EquipmentAppearance> observedEquipment;
  Snapshot<NpcEquipmentAppearance> observedNpcEquipment;
  Subscription mergeChanges;
};

// All data of an actor while it is shown.
struct ShownActor {
  bool IsLogicalAnchor() const { return view.anchor.WasSet(); }

  Owned<SceneObject> avatar;  // has the position and rotation that the actor is drawn with
  Ref<SceneObject> body;      // the avatar's first child, from the pool; null for an anchor
  std::string modelId;        // of the body
  ActorView view;

  Vec3 position{};  // logical position: on the way to the server's destination, neither smoothed nor grounded
  std::int32_t positionRevision = 0, headingRevision = 0;  // revisions of the actor's data that were last applied
  MotionPresentation motion;
  SwimPresentation swim;
  bool onBed = false;  // standing although in water

  std::optional<AppliedClip> clip;  // code that plays a clip of its own resets this
  SkillCastPose castPose;

  std::optional<double> outsideSince;  // set while the actor is no longer among the chosen
  bool removalQueued = false, translucent = false;
};

}  // namespace orvessa
