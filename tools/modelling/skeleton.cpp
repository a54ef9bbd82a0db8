/*
 * Poses bones and lets them move a shape. The local poses are the only state: a pose in the
 * model's space is worked out on request by climbing to the root, so turning a parent carries its
 * children along at once. Set parents before children, because Aim, Move and Reach convert from
 * the parents' poses of that moment.
 */
#include "modelling/skeleton.h"

namespace modelling {

Stance::Stance(const Skeleton& skeleton) : skeleton(&skeleton) {
  for (const Bone& bone : skeleton) {
    local.push_back({bone.joint - (bone.parent < 0 ? Vec3() : skeleton[bone.parent].joint)});
  }
}

Pose Stance::ParentOf(int bone) const {
  const int parent = (*skeleton)[bone].parent;
  return parent < 0 ? Pose() : InModel(parent);
}

Pose Stance::InModel(int bone) const { return ParentOf(bone) * local[bone]; }

void Stance::Aim(int bone, Quat rotation) { local[bone].rotation = glm::inverse(ParentOf(bone).rotation) * rotation; }

void Stance::Move(int bone, Vec3 position) {
  const Pose parent = ParentOf(bone);
  local[bone].position = glm::inverse(parent.rotation) * (position - parent.position) / parent.scale;
}

// Puts the shortest turn from the child's present direction to the target's on top of the bone's
// present rotation, so the bone gets no needless twist.
void Stance::Point(int bone, int child, Vec3 target) {
  const Pose pose = InModel(bone);
  const Vec3 from = glm::normalize(InModel(child).position - pose.position);
  Aim(bone, Quat(from, glm::normalize(target - pose.position)) * pose.rotation);
}

void Stance::Reach(int end, Vec3 target, Vec3 bendsTo) {
  const int lower = (*skeleton)[end].parent, upper = (*skeleton)[lower].parent;
  const float upperLength = glm::length(local[lower].position), lowerLength = glm::length(local[end].position);
  const Vec3 start = InModel(upper).position, along = glm::normalize(target - start);
  const float distance = std::min(glm::distance(start, target), upperLength + lowerLength);
  // The law of cosines gives how far along the line to the target the middle joint lies. Lengths 3
  // and 4 with the target 5 away give 1.8 along and 2.4 outwards; a target 9 away is cut to 7,
  // which gives 3 and 0, a straight limb.
  const float toJoint = (Square(upperLength) - Square(lowerLength) + Square(distance)) / (2 * distance);
  const float outwards = std::sqrt(std::max(0.0f, Square(upperLength) - Square(toJoint)));
  const Vec3 aside = glm::normalize(bendsTo - along * glm::dot(bendsTo, along));
  Point(upper, lower, start + along * toJoint + aside * outwards);
  // Comes second, since turning the upper bone has just moved the lower one.
  Point(lower, end, start + along * distance);
}

Shape Stance::Applied(Shape shape) const {
  std::vector<Pose> moves;
  for (size_t i = 0; i < local.size(); ++i) moves.push_back(InModel(int(i)) * Pose{-(*skeleton)[i].joint});
  // Bone by bone: below one that is flattened, a bone is sheared, and no single pose says that.
  const auto moved = [this](int bone, Vec3 point) {
    point -= (*skeleton)[bone].joint;
    for (; bone >= 0; bone = (*skeleton)[bone].parent) point = local[bone](point);
    return point;
  };
  for (Facet& facet : shape) {
    Vec3 normal;
    for (Corner& corner : facet.corners) {
      const Pose &first = moves[corner.binding.bone], &second = moves[corner.binding.other];
      corner.position = glm::mix(moved(corner.binding.bone, corner.position),
                                 moved(corner.binding.other, corner.position), corner.binding.otherShare);
      normal += glm::mix(first.rotation * facet.normal, second.rotation * facet.normal, corner.binding.otherShare);
    }
    facet.normal = glm::normalize(normal);
  }
  return shape;
}

Clip Record(std::string name, float seconds, float framesPerSecond, const std::function<Stance(float)>& stanceAt) {
  Clip clip{std::move(name), seconds};
  // At least one step, so even a clip of length 0 gets a first and a last frame; 0.5 seconds at 30
  // per second give 15 steps and 16 frames.
  const int steps = std::max(1, int(std::lround(seconds * framesPerSecond)));
  for (int i = 0; i <= steps; ++i) clip.frames.push_back(stanceAt(float(i) / steps));
  return clip;
}

}  // namespace modelling
