#pragma once

#include <deque>
#include <vector>

#include "engine/render/mesh.h"

namespace engine {

class Camera;
class LineRenderer;

// The triangles of all lines that one camera sees, in one mesh.
class LineBands {
 public:
  void Clear();
  const MeshPart& Add(const LineRenderer& line, const Camera& camera);  // good until Clear
  Mesh& Shape();
  void Send();

 private:
  struct Vertex {
    Vec3 position, normal;
    Vec2 uv;
  };
  void Grow();

  std::vector<Vertex> vertices;
  std::deque<MeshPart> parts;  // only `partCount` of them count: it never gives memory back
  std::size_t partCount = 0;
  Owned<Mesh> mesh;
};

}  // namespace engine
