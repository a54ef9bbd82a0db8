#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/render/frame/mesh_drawer.h"

namespace engine {

// Draws things for the first time where nobody sees it, because only then does the driver finish a GPU program, and the
// frame has to wait. Each frame waits for a few of them only:
// - things in sight, with each global keyword switched the other way, since dusk may switch one for the whole land;
// - while the picture is covered, everything that it will show.
class Rehearsal {
 public:
  Rehearsal(Gpu& gpu, MeshDrawer& drawer) : gpu(gpu), drawer(drawer) {}

  // Announces a global keyword that may be switched while the player watches.
  void Expect(std::string_view keyword);
  void BeginFrame(bool pictureIsCovered);

  // Draws the call, unless `isUnseen` is set. The call must remain valid until TryOut.
  void Draw(const DrawCall& call, DrawPurpose purpose);
  // Rehearses the new calls since the last time, with the same target, because another one would need other programs.
  // For a covered picture everything is first drawn as it is, and then with the other keywords.
  void TryOut(DrawPurpose purpose);
  bool isUnseen = false;

  // True when the covered picture has nothing left that would hold up a frame.
  bool IsReady() const { return calmFrames >= CalmFramesWhenReady; }

 private:
  // The first frames of a view may still lack its light, or a part of its land.
  static constexpr int CalmFramesWhenReady = 3;

  struct Waiting {
    const DrawCall* call;
    std::size_t* states;
  };

  std::size_t WantedStates() const { return wantsOthers ? 1 + expected.size() : 1; }
  bool HasTime() const;
  void DrawUnseen(const DrawCall& call, DrawPurpose purpose, std::size_t state);

  Gpu& gpu;
  MeshDrawer& drawer;
  std::vector<std::string> expected;
  // Number of states of a call that have been drawn: as it is, and then with each expected keyword switched.
  std::unordered_map<std::uint64_t, std::size_t> drawn;
  std::vector<Waiting> waiting;
  bool isCovered = false, wantsOthers = true, isCalm = true;
  int calmFrames = 0;
  double spent = 0;  // seconds used in this frame
};

}  // namespace engine
