#pragma once

#include <array>

namespace engine {

class DrawList;
class Drawing;
class Gpu;
class MeshDrawer;

// Streams a draw list to the GPU and makes one draw of each command.
class ListDrawer {
 public:
  ListDrawer(Gpu& gpu, MeshDrawer& drawer, const Drawing& drawing);
  ~ListDrawer();
  void Draw(const DrawList& list, int height);

 private:
  Gpu& gpu;
  MeshDrawer& drawer;
  const Drawing& drawing;
  unsigned vertexArray = 0;
  std::array<unsigned, 2> buffers{};  // vertices, indices
};

}  // namespace engine
