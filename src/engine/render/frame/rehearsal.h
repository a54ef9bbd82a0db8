#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/render/frame/mesh_drawer.h"

namespace engine {

// Draws what is in sight once more with each global keyword switched the other way, where nobody sees it. A driver
// makes a program ready only when something is drawn with it: when dusk switches a keyword for the whole land, the
// frame would have to wait for all of them. Here each frame waits for a few.
class Rehearsal {
 public:
  Rehearsal(Gpu& gpu, MeshDrawer& drawer) : gpu(gpu), drawer(drawer) {}

  // It may be switched while somebody watches.
  void Expect(std::string_view keyword);
  void BeginFrame() { spent = 0; }
  // Right after it was drawn, into the same target. Does nothing for what has had its turn, or once the frame has
  // waited long enough.
  void Try(const DrawCall& call, DrawPurpose purpose);

 private:
  void Draw(const DrawCall& call, DrawPurpose purpose);

  Gpu& gpu;
  MeshDrawer& drawer;
  std::vector<std::string> expected;
  std::unordered_set<std::uint64_t> done;  // by material, geometry and purpose
  double spent = 0;                        // seconds of this frame
};

}  // namespace engine
