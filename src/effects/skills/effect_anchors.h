#pragma once

#include <map>
#include <optional>
#include <string>

#include "effects/combat/weapon_blade.h"
#include "effects/skills/effect_catalog.h"
#include "effects/skills/effect_frame.h"

namespace orvessa {

class AvatarAnimation;
struct ShownActor;

// Finds the position of an effect on an actor: by the bones of its avatar or, without one, by the server's data.
class EffectAnchors {
 public:
  static constexpr float DefaultHeight = 0.46f;  // height of a head above the feet

  enum class Socket { Location, Feet, Head, Overhead, RightHand, LeftHand, Upper };
  struct Placement {
    Vec3 position;
    Quat rotation;
    int layer;
  };

  explicit EffectAnchors(const EffectFrame& frame) : frame(frame) {}

  static Socket BoneSocket(std::string_view bone);
  static Quat Facing(Vec3 direction);
  // Height above the avatar's feet: HeadHeight in the current pose, FocusHeight while standing. Nothing without a
  // usable head.
  static std::optional<float> HeadHeight(const AvatarAnimation* animation, Vec3 feet);
  static std::optional<float> FocusHeight(const SceneObject& avatar, bool onlySourceHead);
  // Returns half the body's height as given by the server, unless that does not fit the model.
  static std::optional<float> ServerHalfHeight(const WorldEntity& actor, std::optional<float> head);

  // Returns the position for the stage's attachment, bone and offset. Without a stage it is the middle of the body.
  Placement Point(const WorldEntity& actor, const EffectData::Binding& stage = {});
  float BodyScale(const WorldEntity& actor) const;

 private:
  struct Cylinder {
    float halfHeight, radius;
  };

  Socket Classify(int attach, const std::string& bone);
  static Cylinder CylinderOf(const WorldEntity& actor, const ShownActor* shown, Vec3 feet);
  static Vec3 SocketPoint(Socket socket, const AvatarAnimation* animation, Vec3 feet, float halfHeight);

  const EffectFrame& frame;
  WeaponBlade blades;
  std::map<std::string, Socket> sockets;  // limited by the number of bones in the catalog
};

}  // namespace orvessa
