#pragma once

#include <vector>

#include "hud/nameplates/nameplate_face.h"
#include "settings/stored.h"

namespace orvessa {

// Draws all plain names as the content of one element, so that a crowd costs no layout and no styles. A face is turned
// into triangles when it changes; a frame only copies them to their places, or does nothing if no name has moved.
class NameplateMeshRenderer final : public Element {
 public:
  static constexpr StoredFlag Enabled{"mobile.ui.platesmesh", true};

  NameplateMeshRenderer();

  // Once a frame: Begin, Draw for each plate that is seen, End. `anchor` is in this element's units.
  void Begin() { ++frame; }
  void Draw(int id, const NameplateFace& face, Vec2 anchor);
  void End();

  int Plates() const { return count; }
  int Quads() const;
  // Null for an actor whose name is not drawn here.
  const NameplateFace* FaceOf(int id) const;

 private:
  struct Plate {
    int id = 0, drawnIn = 0;
    NameplateFace face;
    Vec2 anchor{};
    DrawList triangles;  // relative to the anchor
    bool stale = true;
  };

  void PaintContent(PaintContext& context) override;
  void PaintFace(Painter& painter, const NameplateFace& face) const;
  // Returns the width of the line.
  float PaintLine(Painter& painter, std::string_view text, float size, float widest, float middle, Color color) const;

  std::vector<Plate> plates;  // entries beyond `count` only keep their memory
  int count = 0, frame = 0;
  std::uint32_t fontRevision = 0;
  float paintedScale = 0;
};

}  // namespace orvessa
