#pragma once

#include "engine/math.h"

// Files are right-handed and the engine is left-handed: the two are mirror images in x.
namespace engine::gltf {

inline Vec3 MirroredPoint(Vec3 point) { return {-point.x, point.y, point.z}; }
inline Quat MirroredTurn(Quat turn) { return {turn.w, turn.x, -turn.y, -turn.z}; }

inline Mat4 MirroredPlace(Mat4 place) {
  for (int i = 1; i < 4; ++i) {
    place[0][i] = -place[0][i];
    place[i][0] = -place[i][0];
  }
  return place;
}

/// A matrix from 16 numbers, column after column.
inline Mat4 MatrixOf(const float* numbers) {
  Mat4 matrix;
  for (int i = 0; i < 16; ++i) matrix[i / 4][i % 4] = numbers[i];
  return matrix;
}

/// A rotation from x, y, z and w of any length; no rotation when all are 0.
inline Quat TurnOf(Vec4 numbers) {
  return Quat(glm::normalize(glm::dquat(numbers.w, numbers.x, numbers.y, numbers.z)));
}

}  // namespace engine::gltf
