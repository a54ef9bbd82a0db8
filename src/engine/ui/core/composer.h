#pragma once

#include "engine/render/draw_list.h"
#include "engine/ui/element.h"
#include "engine/ui/panels.h"

namespace engine {
class Fonts;
}

namespace engine::ui {

// Paints the elements of one panel that are in view, and puts their triangles together.
class Composer {
 public:
  Composer(FrameCounts& counts, const Fonts& fonts) : counts(counts), fonts(fonts) {}

  // Updates the area that each changed element covers together with everything below it. Composing and picking skip
  // elements by this area.
  static void UpdateReach(Element& element);
  // `point` is in the units of the element's parent.
  static Element* Pick(Element& element, Vec2 point);

  void Compose(Element& root, Vec2 screenPixels, float pixelsPerUnit);
  const DrawList& List() const { return list; }

 private:
  // The coordinate system, opacity and clip in which an element's children are drawn.
  struct Space {
    Affine toScreen;  // from its pixels
    Vec2 laidOutAt;   // position in the panel, without any transform: this decides on which pixel an edge lies
    float opacity;
    Rect clip;
  };

  void Visit(Element& element, const Space& around);
  void VisitChildren(Element& element, const Space& space);
  void Paint(Element& element, Vec2 pixels);
  void PaintContent(Element& element, const Rect& box, float radius);
  void Add(const DrawList& triangles, const Space& space);

  FrameCounts& counts;
  const Fonts& fonts;
  DrawList list;
  Rect screen;
  float scale = 1;
};

}  // namespace engine::ui
