#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/render/frame/mesh_drawer.h"

namespace engine {

// A driver makes a program ready only when something is drawn with it, and the frame has to wait. So things are drawn
// for the first time where nobody sees it, and each frame waits for a few of them only:
// - what is in sight, with each global keyword switched the other way, since dusk may switch one for the whole land;
// - while the picture is covered, all that it will show.
class Rehearsal {
 public:
  Rehearsal(Gpu& gpu, MeshDrawer& drawer) : gpu(gpu), drawer(drawer) {}

  // It may be switched while somebody watches.
  void Expect(std::string_view keyword);
  void BeginFrame(bool pictureIsCovered);

  // Draws it, unless `isUnseen` is set. Until TryOut the call stays where it is.
  void Draw(const DrawCall& call, DrawPurpose purpose);
  // What is new among the calls since the last time, into the same target: for another the programs would differ. The
  // covered picture first gets all as it is, and only then with the other keywords.
  void TryOut(DrawPurpose purpose);
  bool isUnseen = false;

  // Whether the covered picture has nothing left that would hold up a frame.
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
  // How many states of a thing have been drawn: as it is, and then with each of the expected keywords switched.
  std::unordered_map<std::uint64_t, std::size_t> drawn;
  std::vector<Waiting> waiting;
  bool isCovered = false, wantsOthers = true, isCalm = true;
  int calmFrames = 0;
  double spent = 0;  // seconds of this frame
};

}  // namespace engine
