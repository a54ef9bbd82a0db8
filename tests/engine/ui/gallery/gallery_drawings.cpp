/*
 * Draws small pictures from filled facets, lines and discs at fixed coordinates, with y growing
 * downwards. Shapes are laid from back to front, so the order of calls decides what covers what.
 * The painter's path is shared by all steps: the Fill and Stroke helpers empty it when done, and
 * the next shape relies on that. Colours, line width and round caps stay set on the painter until
 * something changes them.
 */
#include "gallery_drawings.h"

#include <initializer_list>

namespace engine::ui::drawings {
namespace {

using Points = std::initializer_list<Vec2>;
constexpr const char *Linen = "#f1ebdf", *Lamp = "#f2b867", *Wood = "#a9814f";

// Drops whatever path was there, so the first LineTo only sets the starting point. The outline is
// left open: Stroke draws it without a closing side.
void Trace(Painter& painter, Points points) {
  painter.Begin();
  for (const Vec2& point : points) painter.LineTo(point);
}

// Empties the path afterwards, so that shapes begun with Circle, Arc or MoveTo do not pick up this
// one. A shape that needs both a filling and an outline cannot use this helper first.
void Fill(Painter& painter, const char* color) {
  painter.fill = *ParseColor(color);
  painter.Fill();
  painter.Begin();
}

void Stroke(Painter& painter, const char* color, float width) {
  painter.stroke = *ParseColor(color);
  painter.lineWidth = width;
  painter.Stroke();
  painter.Begin();
}

void Facet(Painter& painter, const char* color, Points points) {
  Trace(painter, points);
  Fill(painter, color);
}

void Line(Painter& painter, const char* color, float width, Points points) {
  Trace(painter, points);
  Stroke(painter, color, width);
}

void Disc(Painter& painter, const char* color, Vec2 center, float radius) {
  painter.Circle(center, radius);
  Fill(painter, color);
}

}  // namespace

void Sword(Painter& painter) {
  Facet(painter, "#4f8c88", {{17, 29}, {32, 12}, {41, 8}, {38, 18}, {21, 33}});
  // Lighter facets are laid over the darker shape and share its corners, so that their edges
  // coincide.
  Facet(painter, "#8fc1b8", {{17, 29}, {32, 12}, {41, 8}, {19, 31}});
  Line(painter, "#5b4030", 3.5f, {{18, 32}, {11, 39}});
  Line(painter, "#8b949b", 3, {{13, 27}, {23, 37}});
  Disc(painter, "#8b949b", {10, 40}, 2.6f);
}

void Staff(Painter& painter) {
  Line(painter, Wood, 3, {{12, 40}, {32, 18}});
  Facet(painter, "#9a6fd0", {{29, 11}, {39, 7}, {39, 19}, {31, 20}});
  Facet(painter, "#d2b8f2", {{29, 11}, {39, 7}, {33, 16}});
}

void Ring(Painter& painter) {
  // A radius of 9.5 under a line of 4 gives a band from 7.5 to 11.5. Its top is at y 18.5, and the
  // stone, reaching down to 21, covers it there.
  painter.Circle({25, 30}, 9.5f);
  Stroke(painter, "#b08240", 4);
  Facet(painter, "#c4503f", {{25, 7}, {31, 13}, {25, 21}, {19, 13}});
  Facet(painter, "#f09a80", {{25, 7}, {25, 21}, {19, 13}});
}

void Coat(Painter& painter) {
  Facet(painter, "#4f8c88", {{17, 10}, {25, 14}, {33, 10}, {41, 20}, {35, 23}, {36, 41}, {14, 41}, {15, 23}, {9, 20}});
  Line(painter, "#d9cfb8", 4, {{25, 14}, {25, 41}});
  Line(painter, "#7a5636", 3.5f, {{14.5f, 28}, {35.5f, 28}});
}

void Pick(Painter& painter) {
  Line(painter, Wood, 3, {{15, 40}, {30, 16}});
  Facet(painter, "#c9d2d8", {{19, 12}, {30, 10}, {38, 15}, {42, 25}, {30, 19}});
}

void Gem(Painter& painter) {
  Facet(painter, "#3f7674", {{25, 7}, {38, 16}, {38, 32}, {25, 42}, {12, 32}, {12, 16}});
  Facet(painter, "#56948f", {{12, 16}, {25, 24}, {25, 42}, {12, 32}});
  Facet(painter, "#86bab4", {{25, 7}, {38, 16}, {25, 24}, {12, 16}});
}

void Herb(Painter& painter) {
  Line(painter, "#6f8a48", 1.5f, {{24, 42}, {24, 26}, {28, 15}});
  for (const auto& [stem, tip] :
       {std::pair<Vec2, Vec2>{{24, 33}, {12, 25}}, {{24, 31}, {38, 26}}, {{25, 22}, {14, 12}}, {{27, 18}, {38, 9}}}) {
    // The side is the stem's direction turned by a right angle, at 0.35 of its length. From {24,
    // 33} to {12, 25} the middle is {18, 29} and the side {-2.8, 4.2}. Two mirrored curves through
    // these points close the leaf.
    const Vec2 middle = (stem + tip) / 2.0f, side = Vec2(tip.y - stem.y, stem.x - tip.x) * 0.35f;
    painter.MoveTo(stem);
    painter.CurveTo(middle + side, middle + side, tip);
    painter.CurveTo(middle - side, middle - side, stem);
    // Only the top leaf, whose tip is at 9, gets the lighter green.
    Fill(painter, tip.y < 10 ? "#b5d08a" : "#7fa055");
  }
}

void Flask(Painter& painter) {
  // The arc leaves a gap at the top, between -65 and 245 degrees, and the two points of the neck
  // bridge it.
  painter.Arc({25, 31}, 11, -65, 245);
  painter.LineTo({21, 12});
  painter.LineTo({29, 12});
  Fill(painter, "#9db4b8");
  // Both ends of this arc lie 10 degrees above the centre, so the side that closes the filling is
  // level, like the surface of a liquid.
  painter.Arc({25, 31}, 10, -10, 190);
  Fill(painter, "#c4503f");
  Line(painter, Wood, 5, {{21, 10}, {29, 10}});
}

void Cross(Painter& painter) {
  Line(painter, Linen, 1.1f, {{11, 11}, {31, 31}});
  Line(painter, Linen, 1.1f, {{31, 11}, {11, 31}});
}

void Spinner(Painter& painter) {
  painter.Circle({12, 12}, 9.5f);
  Stroke(painter, "#f2b86733", 2.5f);
  painter.roundCaps = true;
  // Runs from the top through 240 degrees, two thirds of the faint full ring beneath.
  painter.Arc({12, 12}, 9.5f, -90, 150);
  Stroke(painter, Lamp, 2.5f);
}

void Alarm(Painter& painter) {
  Disc(painter, "#e5484040", {12, 12}, 12);
  Disc(painter, "#e54840", {12, 12}, 9);
  Line(painter, Linen, 2, {{12, 6.5f}, {12, 13.5f}});
  Disc(painter, Linen, {12, 16.5f}, 1.3f);
}

void Bag(Painter& painter) {
  Facet(painter, "#a9b3ac", {{24, 11}, {29, 13}, {32, 11}, {35, 13}, {40, 11}, {37, 17}, {27, 17}});
  painter.MoveTo({26, 19});
  painter.CurveTo({8, 36}, {6, 52}, {32, 52});
  // The curves end at {38, 19}; the filling closes the bag along a straight top edge back to {26,
  // 19}.
  painter.CurveTo({58, 52}, {56, 36}, {38, 19});
  Fill(painter, "#a9b3ac");
  Line(painter, "#0f181c", 1.2f, {{27, 24}, {23, 31}});
  Line(painter, "#0f181c", 1.2f, {{37, 24}, {41, 31}});
}

void Sampler(Painter& painter) {
  float y = 6;
  // Braces evaluate from left to right, so the second point already sees the raised y: the first
  // line runs from {2, 16} to {60, 4}, and each next one lies 10 lower.
  for (const float width : {0.35f, 0.65f, 1.0f, 2.0f, 4.0f}) Line(painter, Linen, width, {{2, y += 10}, {60, y - 12}});
  Line(painter, "#f1ebdf80", 9, {{78, 54}, {90, 10}, {106, 50}, {128, 14}});
  painter.roundCaps = true;
  // The same zigzag as before, moved by 64 to the right, now with round caps.
  Line(painter, "#8ed1a580", 9, {{142, 54}, {154, 10}, {170, 50}, {192, 14}});

  // Ten corners, 36 degrees apart, lie in turn 29 and 12 from the centre, which makes a star of
  // five points. The first is straight up, at {238, 4}.
  for (int corner = 0; corner < 10; ++corner)
    painter.LineTo(Vec2(238, 33) + Affine::Rotation(36.0f * float(corner)).Apply(Vec2(0, corner % 2 ? -12 : -29)));
  painter.Close();
  painter.fill = *ParseColor("#3a6f9e");
  // Calls the painter itself, because the Fill helper would empty the path before the outline is
  // drawn.
  painter.Fill();
  Stroke(painter, Linen, 1);

  // The first stop is the second one's colour at no opacity, so the line fades in from nothing.
  const Painter::Stop stops[] = {{0, *ParseColor("#f2b86700")}, {0.4f, *ParseColor(Lamp)}, {1, *ParseColor("#c3a8ec")}};
  painter.MoveTo({4, 130});
  painter.CurveTo({60, 20}, {70, 190}, {124, 80});
  painter.lineWidth = 5;
  painter.Stroke(stops);
  painter.Begin();
  // Starting at the centre turns the arc into a wedge; without this point the filling would be cut
  // off by a straight chord.
  painter.MoveTo({166, 106});
  painter.Arc({166, 106}, 28, -90, 160);
  Fill(painter, "#b4483a");

  const DrawVertex corners[] = {{{238, 78}, {}, Pack(*ParseColor("#f39a80"))},
                                {{268, 134}, {}, Pack(*ParseColor("#93cfa0"))},
                                {{208, 134}, {}, Pack(*ParseColor("#8dbfe6"))}};
  const std::uint32_t indices[] = {0, 1, 2};
  painter.Triangles(corners, indices);
}

}  // namespace engine::ui::drawings
