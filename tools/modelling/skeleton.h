#pragma once

#include <functional>
#include <string>
#include <vector>

#include "modelling/shape.h"

namespace modelling {

/// At rest no bone is turned: its axes are those of the model.
struct Bone {
  std::string name;
  int parent;  // an earlier bone; -1 for a root
  Vec3 joint;  // in the model's space
};

using Skeleton = std::vector<Bone>;

/// The pose of all bones at one moment, initially at rest. The skeleton must outlive it.
class Stance {
 public:
  explicit Stance(const Skeleton& skeleton);

  /// The bone's pose relative to its parent.
  Pose& operator[](int bone) { return local[bone]; }
  const Pose& operator[](int bone) const { return local[bone]; }
  Pose InModel(int bone) const;

  void Bend(int bone, Vec3 degrees) { local[bone].rotation = Turn(degrees); }
  /// These set a rotation or position in the model's space, whatever the parents' poses are.
  void Aim(int bone, Quat rotation);
  void Move(int bone, Vec3 position);
  /// Bends the two bones above `end` so that it comes as near to `target` as it can, with the joint between them
  /// towards `bendsTo`.
  void Reach(int end, Vec3 target, Vec3 bendsTo);

  /// `shape` as the bones move it.
  Shape Applied(Shape shape) const;

 private:
  Pose ParentOf(int bone) const;
  void Point(int bone, int child, Vec3 target);

  const Skeleton* skeleton;
  std::vector<Pose> local;
};

struct Clip {
  std::string name;
  float seconds;
  /// At even steps; the first at 0, the last at `seconds`.
  std::vector<Stance> frames;
};

/// `stanceAt` gets the share of the clip that has passed.
Clip Record(std::string name, float seconds, float framesPerSecond, const std::function<Stance(float)>& stanceAt);

}  // namespace modelling
