#pragma once

#include <vector>

#include "engine/math.h"
#include "engine/render/texture.h"

namespace engine {

// The bone matrices and instances of a frame, in one texture of floats.
class FrameData {
 public:
  static constexpr int MatrixTexels = 3;

  int Size() const { return static_cast<int>(texels.size()); }
  void Add(const Vec4& texel) { texels.push_back(texel); }
  void Add(const Mat4& matrix) {  // stores its first three rows
    for (int row = 0; row < MatrixTexels; ++row)
      Add(Vec4(matrix[0][row], matrix[1][row], matrix[2][row], matrix[3][row]));
  }
  void Send();  // uploads the data added since the last call
  void Clear();

 private:
  std::vector<Vec4> texels;
  std::size_t sent = 0;
  Owned<Texture> texture;
};

}  // namespace engine
