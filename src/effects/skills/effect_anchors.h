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

// Where on an actor an effect stands: by the bones of its avatar, and without one by what the server says.
class EffectAnchors {
 public:
  static constexpr float DefaultHeight = 0.46f;  // of a head above the feet

  enum class Socket { Location, Feet, Head, Overhead, RightHand, LeftHand, Upper };
  struct Placement {
    Vec3 position;
    Quat rotation;
    int layer;
  };

  explicit EffectAnchors(const EffectFrame& frame) : frame(frame) {}

  static Socket BoneSocket(std::string_view bone);
  static Quat Facing(Vec3 direction);
  // Above the avatar's feet: in this pose, and when it stands. Nothing without a head that counts.
  static std::optional<float> HeadHeight(const AvatarAnimation* animation, Vec3 feet);
  static std::optional<float> FocusHeight(const SceneObject& avatar, bool onlySourceHead);
  // Half the body's height by the server's word, unless that does not fit the model.
  static std::optional<float> ServerHalfHeight(const WorldEntity& actor, std::optional<float> head);

  // By the stage's attachment, bone and offset. Without a stage it is the middle of the body.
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
  std::map<std::string, Socket> sockets;  // the catalog has only so many bones
};

}  // namespace orvessa
