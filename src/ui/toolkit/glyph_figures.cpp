/*
 * Draws small signs by name, as vector figures that fit any area and colour. DrawGlyphFigure looks
 * the name up in a table and calls the function found there with a fresh Pen, so mirroring, ink
 * and width that a figure leaves behind do not reach the next one. The functions consist of path
 * steps in shares of a square and may call each other to build one sign from another. The same
 * table yields the list of names offered to other code, which depends on the order of its entries.
 */
#include "ui/toolkit/glyph_figures.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

constexpr Vec2 Middle{.5f, .5f};
constexpr Color AutomaticUseColor{0.45f, 0.9f, 0.53f, 1};

// Adds the caller's colour to the path steps, so that figures can shade themselves. The inherited
// steps return the base class, so Tint and BothSides cannot follow them in a chain; figures begin
// a new statement on `pen` for these.
class Pen : public FigurePen {
 public:
  Pen(Painter& painter, const Rect& area, const Color& color, bool monochrome)
      : FigurePen(painter, area), color(color), monochrome(monochrome) {
    // Every figure starts with this ink and line. The minimum of .7 units applies up to a side of
    // about 26, where .027 of the side overtakes it.
    Ink(color).Width(.027f, .7f);
  }

  Color Tint(float factor) const {
    // A monochrome figure has no shades, so parts that differ only in tint merge into one flat
    // shape.
    if (monochrome) return color;
    // Factors above 1 brighten and are capped per channel: .945 * 1.25 would be 1.18 and becomes
    // 1. The alpha is left alone.
    const auto scaled = [&](float channel) { return std::min(channel * factor, 1.0f); };
    return {scaled(color.r), scaled(color.g), scaled(color.b), color.a};
  }
  // Draws the left half of a figure, and the same again as the right one.
  template <class F>
  void BothSides(F half) {
    // The half runs twice, so it must begin its own paths and set any colour it changes. The axis
    // is x = .5, where points of both halves meet. Mirroring is off afterwards, even if it was on
    // before.
    half();
    Mirror(true);
    half();
    Mirror(false);
  }

  // Kept apart from the painter's ink, so that a figure can return to it after using tints.
  const Color color;
  const bool monochrome;
};

// ---- Signs of the interface

void Menu(Pen& pen) {
  // Filled boxes make these bars .044 of the side thick, independent of the line width that List
  // uses.
  for (const float y : {.27f, .5f, .73f}) pen.Box({.22f, y - .022f}, {.78f, y + .022f}).Fill();
}

void List(Pen& pen) {
  for (const float y : {.3f, .5f, .7f}) pen.Line({{.22f, y}, {.78f, y}});
}

void Grid(Pen& pen) {
  // Squares of .24 at .2 and .56 leave a gap of .12 and a margin of .2 on every side.
  for (const float y : {.2f, .56f})
    for (const float x : {.2f, .56f}) pen.Box({x, y}, {x + .24f, y + .24f}).Fill();
}

void Gear(Pen& pen) {
  pen.Through({});
  // 48 points, 7.5 degrees apart, make 8 teeth of 6 points. The last point of one group and the
  // first of the next lie on the outer radius and form a tooth's top; the four between them form
  // the gap.
  for (int i = 0; i < 48; ++i)
    pen.To(Pen::Around(Middle, i % 6 == 0 || i % 6 == 5 ? .4f : .32f, static_cast<float>(i) * 7.5f));
  pen.Close().Stroke().Ring(Middle, .17f);
}

FigurePen& StarPath(Pen& pen) {
  pen.Through({});
  // Outer and inner points alternate every 36 degrees, starting at the top with -90. The centre is
  // lower than the middle because the star reaches .36 up but only about .29 down, which puts it
  // between .18 and .83.
  for (int i = 0; i < 10; ++i) pen.To(Pen::Around({.5f, .54f}, i % 2 ? .15f : .36f, static_cast<float>(i) * 36 - 90));
  return pen.Close();
}
void Star(Pen& pen) { StarPath(pen).Stroke(); }
void FilledStar(Pen& pen) { StarPath(pen).Fill(); }

void Minus(Pen& pen) { pen.Line({{.26f, .5f}, {.74f, .5f}}); }
void Plus(Pen& pen) {
  Minus(pen);
  pen.Line({{.5f, .26f}, {.5f, .74f}});
}
void Cross(Pen& pen) { pen.Line({{.28f, .28f}, {.72f, .72f}}).Line({{.72f, .28f}, {.28f, .72f}}); }
void Back(Pen& pen) { pen.Line({{.61f, .25f}, {.37f, .5f}, {.61f, .75f}}); }
void Next(Pen& pen) {
  // Mirroring may stay on, as the pen is dropped after the figure. A figure that calls this one
  // and then draws more would have to turn it off.
  pen.Mirror(true);
  Back(pen);
}
void PageBack(Pen& pen) {
  // Must come before the drawing, since Back strokes with the width that is set at that moment.
  pen.Width(.11f, 1.6f);
  Back(pen);
}
void PageNext(Pen& pen) {
  pen.Mirror(true);
  PageBack(pen);
}
void ChevronDown(Pen& pen) { pen.Line({{.26f, .39f}, {.5f, .64f}, {.74f, .39f}}); }
// Written out rather than derived from ChevronDown, because the pen mirrors only left and right.
void ChevronUp(Pen& pen) { pen.Line({{.26f, .61f}, {.5f, .36f}, {.74f, .61f}}); }
void Stop(Pen& pen) { pen.Box({.29f, .29f}, {.71f, .71f}).Fill(); }
void Diamond(Pen& pen) { pen.Polygon({{.5f, .22f}, {.78f, .5f}, {.5f, .78f}, {.22f, .5f}}); }
void Bookmark(Pen& pen) { pen.Polygon({{.31f, .2f}, {.69f, .2f}, {.69f, .8f}, {.5f, .65f}, {.31f, .8f}}); }
// The handle starts just outside the ring, whose lower right point is at about .6, and is wider
// than the ring's line.
void Search(Pen& pen) { pen.Ring({.44f, .44f}, .22f).Width(.06f, 1).Line({{.62f, .62f}, {.78f, .78f}}); }

// The last three points cut a notch into the back, whose tip lies at (.56, .5).
void Send(Pen& pen) { pen.Polygon({{.2f, .23f}, {.83f, .5f}, {.2f, .77f}, {.28f, .54f}, {.56f, .5f}, {.28f, .46f}}); }

void Bolt(Pen& pen) {
  pen.Polygon({{.58f, .14f}, {.28f, .55f}, {.47f, .55f}, {.42f, .86f}, {.72f, .44f}, {.53f, .44f}});
}

// The arc leaves 90 degrees open on the right. Its end at 305 degrees is about (.67, .26), in the
// base of the arrowhead.
void Refresh(Pen& pen) { pen.Arc(Middle, .29f, 35, 305).Polygon({{.78f, .37f}, {.585f, .325f}, {.725f, .18f}}); }

void Trash(Pen& pen) {
  pen.Width(.065f, 1.1f)
      .Line({{.2f, .28f}, {.8f, .28f}})
      .Line({{.39f, .27f}, {.41f, .16f}, {.59f, .16f}, {.61f, .27f}});
  pen.Line({{.27f, .29f}, {.31f, .84f}, {.69f, .84f}, {.73f, .29f}});
  pen.BothSides([&] { pen.Line({{.425f, .43f}, {.435f, .7f}}); });
}

void Chat(Pen& pen) {
  // Only the round corners are given; each ArcTo joins its first point to the last one by a
  // straight line, which makes the sides.
  pen.From({.3f, .22f}).ArcTo({.72f, .32f}, Vec2(.1f), -90, 0).ArcTo({.72f, .57f}, Vec2(.1f), 0, 90);
  // The tail hangs from the bottom side, between the two lower corners, so it has to be added at
  // this point of the path.
  pen.To({{.45f, .67f}, {.29f, .81f}, {.29f, .67f}});
  pen.ArcTo({.28f, .57f}, Vec2(.1f), 90, 180).ArcTo({.28f, .32f}, Vec2(.1f), 180, 270).Close().Stroke();
  for (const float x : {.36f, .5f, .64f}) pen.Dot({x, .445f}, .03f);
}

void Mail(Pen& pen) {
  // Fill keeps the path, so the same box is stroked next, in the full colour over the dark fill.
  pen.FillColor(pen.Tint(.4f)).Box({.17f, .27f}, {.83f, .73f}, .02f).Fill().Stroke();
  pen.Line({{.18f, .28f}, {.5f, .54f}, {.82f, .28f}});
  pen.BothSides([&] { pen.Line({{.18f, .72f}, {.41f, .47f}}); });
}

void Microphone(Pen& pen) {
  pen.Box({.4f, .17f}, {.6f, .58f}, .1f).Fill();
  // From 0 to 180 degrees an arc passes below its centre, because y runs down. Here it forms the
  // holder under the capsule, and the stand begins at its lowest point.
  pen.Width(.05f, 1).Arc({.5f, .48f}, .2f, 0, 180).Line({{.5f, .69f}, {.5f, .81f}}).Line({{.38f, .82f}, {.62f, .82f}});
}

void MicrophoneOff(Pen& pen) {
  Microphone(pen);
  pen.Width(.07f, 1.2f).Line({{.22f, .2f}, {.78f, .8f}});
}

void Gauge(Pen& pen) {
  constexpr Vec2 Hub{.5f, .64f};
  // The sweep of 216 degrees goes over the top and ends 18 degrees below the hub's height on both
  // sides. The end is written as 378, not 18, because a smaller number would make the arc run
  // backwards.
  pen.Width(.08f, 1).Arc(Hub, .33f, 162, 378).Line({Hub, {.63f, .48f}}).Dot(Hub, .07f);
}

void Weight(Pen& pen) {
  pen.Width(.075f, 1).Line({{.5f, .22f}, {.5f, .82f}}).Line({{.34f, .83f}, {.66f, .83f}});
  // The width is set after the beam and the dot, so it affects only the strings of the pans.
  pen.Line({{.23f, .3f}, {.77f, .3f}}).Dot({.5f, .18f}, .06f).Width(.045f, .7f);
  pen.BothSides([&] {
    pen.Line({{.11f, .58f}, {.23f, .31f}, {.35f, .58f}});
    // The lower half of a flat ellipse; Close draws the straight rim.
    pen.Through({}).ArcTo({.23f, .57f}, {.145f, .12f}, 0, 180).Close().Fill();
  });
}

void Unknown(Pen& pen) {
  pen.Ring(Middle, .28f).Line({{.43f, .4f}, {.5f, .35f}, {.58f, .41f}, {.5f, .54f}}).Dot({.5f, .66f}, .018f);
}

// ---- Signs of the game

void Sword(Pen& pen) {
  // The two polygons share the line from (.2, .12) to (.63, .7), which becomes the ridge between
  // the bright and the dark side of the blade.
  pen.FillColor(pen.Tint(1.12f)).Polygon({{.2f, .12f}, {.29f, .18f}, {.68f, .65f}, {.63f, .7f}, {.23f, .23f}});
  pen.FillColor(pen.Tint(.63f)).Polygon({{.2f, .12f}, {.23f, .23f}, {.63f, .7f}, {.59f, .72f}, {.18f, .24f}});
  pen.StrokeColor(pen.Tint(1.05f)).Line({{.53f, .69f}, {.66f, .57f}, {.73f, .64f}});
  pen.StrokeColor(pen.color).Line({{.67f, .71f}, {.8f, .87f}}).Ring({.82f, .89f}, .026f);
}

void Attack(Pen& pen) {
  // Works because Sword sets each colour before using it, so the second sword does not inherit the
  // first one's last ink.
  pen.BothSides([&] { Sword(pen); });
}

void AutoFarm(Pen& pen) {
  // The angle is about -37 degrees, so the arc begins near (.75, .31), inside the arrowhead drawn
  // after it, and leaves 60 degrees open.
  constexpr float Start = glm::degrees(-.65f);
  pen.Ring(Middle, .12f).Line({{.5f, .32f}, {.5f, .4f}}).Line({{.5f, .6f}, {.5f, .68f}});
  pen.Arc(Middle, .32f, Start, Start + 300).Polygon({{.84f, .18f}, {.85f, .43f}, {.62f, .3f}});
}

void ActiveAutoFarm(Pen& pen) {
  // The ink has to change before AutoFarm draws. In monochrome the caller's colour stays, and the
  // figure equals the inactive one.
  if (!pen.monochrome) pen.Ink(AutomaticUseColor);
  AutoFarm(pen);
}

void Bag(Pen& pen) {
  pen.From({.37f, .17f}).Curve({.45f, .21f}, {.55f, .21f}, {.63f, .17f}).To({.59f, .31f});
  pen.Curve({.7f, .39f}, {.79f, .54f}, {.79f, .67f}).Curve({.79f, .79f}, {.68f, .83f}, {.5f, .83f});
  pen.Curve({.32f, .83f}, {.21f, .79f}, {.21f, .67f}).Curve({.21f, .54f}, {.3f, .39f}, {.41f, .31f}).Close().Fill();
  // The tie and the marks are dark tints, as they lie on the filled bag and would vanish in its
  // own colour.
  pen.StrokeColor(pen.Tint(.5f)).FillColor(pen.Tint(.4f)).Line({{.41f, .31f}, {.59f, .31f}});
  pen.BothSides([&] { pen.Line({{.41f, .39f}, {.36f, .49f}}).Dot({.46f, .61f}, .02f); });
}

void Book(Pen& pen) {
  pen.FillColor(pen.Tint(.9f)).From({.5f, .3f}).Curve({.41f, .23f}, {.29f, .22f}, {.19f, .24f}).To({.19f, .69f});
  // The outline runs over both pages in one path, through the spine at the bottom and back to it
  // at the top, so that one Fill covers the whole book.
  pen.Curve({.29f, .67f}, {.41f, .68f}, {.5f, .75f}).Curve({.59f, .68f}, {.71f, .67f}, {.81f, .69f}).To({.81f, .24f});
  pen.Curve({.71f, .22f}, {.59f, .23f}, {.5f, .3f}).Close().Fill().Stroke();
  pen.StrokeColor(pen.Tint(1.2f)).Line({{.5f, .3f}, {.5f, .75f}});
  pen.BothSides(
      [&] { pen.Through({{.125f, .31f}, {.125f, .76f}}).Curve({.27f, .73f}, {.38f, .74f}, {.5f, .8f}).Stroke(); });
}

void Quest(Pen& pen) {
  pen.FillColor(pen.Tint(.65f)).Box({.29f, .25f}, {.71f, .75f}).Fill();
  // The rolls come after the sheet and cover its upper and lower edge with their outlines.
  for (const float y : {.17f, .75f}) pen.Box({.23f, y}, {.77f, y + .08f}, .04f).Stroke();
  pen.Ink(pen.Tint(1.25f)).Width(.055f, 1).Line({{.5f, .36f}, {.5f, .53f}}).Dot({.5f, .64f}, .035f);
}

void Party(Pen& pen) {
  // From 180 to 360 degrees the arc passes over its centre, giving shoulders that are open below.
  pen.Ring({.5f, .35f}, .115f).Through({}).ArcTo({.5f, .77f}, {.2f, .22f}, 180, 360).Stroke();
  pen.BothSides(
      [&] { pen.Ring({.245f, .41f}, .075f).From({.1f, .71f}).Curve({.11f, .59f}, {.2f, .54f}, {.3f, .57f}).Stroke(); });
}

void Trade(Pen& pen) {
  pen.Line({{.22f, .27f}, {.78f, .27f}}).Line({{.68f, .17f}, {.78f, .27f}, {.68f, .37f}});
  pen.Line({{.78f, .73f}, {.22f, .73f}}).Line({{.32f, .63f}, {.22f, .73f}, {.32f, .83f}}).Ring(Middle, .105f);
}

void Crest(Pen& pen) {
  pen.FillColor(pen.Tint(.88f));
  pen.Polygon(
      {{.5f, .14f}, {.59f, .41f}, {.78f, .5f}, {.59f, .59f}, {.5f, .86f}, {.41f, .59f}, {.22f, .5f}, {.41f, .41f}});
  // The lighter lines follow the polygon's border and its axis, so they must be drawn after the
  // fill.
  pen.StrokeColor(pen.Tint(1.16f)).Line({{.5f, .16f}, {.5f, .84f}});
  pen.BothSides([&] {
    pen.Line({{.5f, .16f}, {.41f, .41f}, {.23f, .5f}, {.41f, .59f}, {.5f, .84f}});
    pen.Line({{.28f, .28f}, {.34f, .34f}}).Line({{.28f, .72f}, {.34f, .66f}});
  });
}

void Fire(Pen& pen) {
  pen.From({.5f, .13f}).Curve({.54f, .3f}, {.75f, .4f}, {.75f, .6f}).Curve({.75f, .75f}, {.64f, .85f}, {.5f, .85f});
  pen.Curve({.36f, .85f}, {.25f, .75f}, {.25f, .61f}).Curve({.25f, .52f}, {.29f, .44f}, {.34f, .38f});
  pen.Curve({.35f, .43f}, {.37f, .46f}, {.4f, .48f}).Curve({.39f, .34f}, {.43f, .22f}, {.5f, .13f}).Close().Fill();
  // The inner flame is a darker fill over the outer one. In monochrome both have the same colour,
  // and only the outer shape can be seen.
  pen.FillColor(pen.Tint(.45f)).From({.51f, .53f}).Curve({.54f, .6f}, {.61f, .63f}, {.61f, .7f});
  pen.Curve({.61f, .82f}, {.39f, .82f}, {.39f, .7f}).Curve({.39f, .63f}, {.47f, .6f}, {.51f, .53f}).Close().Fill();
}

void Potion(Pen& pen) {
  constexpr Vec2 Belly{.5f, .61f};
  // The angles are chosen so that the belly meets the neck: .22 * cos(71.4 degrees) is .07, the
  // distance of .57 and .43 from the middle. The arc runs clockwise round the bottom, and Close
  // completes the left side of the neck.
  pen.FillColor(pen.Tint(.95f)).Through({{.43f, .24f}, {.57f, .24f}}).ArcTo(Belly, Vec2(.22f), -71.4f, 251.4f);
  pen.Close().Fill().Stroke().Line({{.39f, .18f}, {.61f, .18f}});
  pen.StrokeColor(pen.Tint(1.22f)).Arc(Belly, .15f, 160, 230);
}

void Run(Pen& pen) {
  pen.Dot({.62f, .21f}, .07f).Width(.045f, .95f).Line({{.56f, .34f}, {.46f, .56f}, {.61f, .66f}, {.57f, .83f}});
  pen.Line({{.3f, .44f}, {.39f, .33f}, {.56f, .34f}, {.64f, .47f}, {.77f, .45f}});
  pen.Line({{.46f, .56f}, {.38f, .7f}, {.22f, .72f}});
}

void Walk(Pen& pen) {
  pen.Dot({.52f, .19f}, .07f).Width(.045f, .95f).Line({{.51f, .33f}, {.48f, .56f}, {.58f, .68f}, {.62f, .84f}});
  pen.Line({{.34f, .53f}, {.38f, .41f}, {.51f, .33f}, {.58f, .46f}, {.68f, .52f}});
  pen.Line({{.48f, .56f}, {.44f, .71f}, {.35f, .84f}});
}

void Target(Pen& pen) {
  pen.Ring(Middle, .28f).Dot(Middle, .05f);
  // The marks start at .29, just beyond the ring's radius of .28, and point away from the centre.
  for (const float angle : {0.f, 90.f, 180.f, 270.f})
    pen.Line({Pen::Around(Middle, .29f, angle), Pen::Around(Middle, .39f, angle)});
}

void Macro(Pen& pen) {
  constexpr Vec2 Curl{.06f};
  pen.From({.3f, .7f}).ArcTo({.36f, .25f}, Curl, 180, 270).ArcTo({.76f, .25f}, Curl, 270, 360);
  pen.To({{.82f, .3f}, {.7f, .3f}}).Stroke();
  // The first arc runs backwards, from 270 to 180 degrees, to follow the curled edge down from its
  // top. The next goes round the bottom, from right to left.
  pen.Through({}).ArcTo({.76f, .25f}, Curl, 270, 180).ArcTo({.64f, .75f}, Curl, 0, 180).To({{.58f, .7f}, {.18f, .7f}});
  pen.ArcTo({.24f, .75f}, Curl, 180, 90).To({.64f, .81f}).Stroke();
  for (const float y : {.34f, .45f, .56f}) pen.Line({{.39f, y}, {.61f, y}});
}

void Teleport(Pen& pen) {
  // A full turn with unequal radii gives a flat ellipse, which Ring cannot draw, as it takes a
  // single radius.
  pen.Through({}).ArcTo({.5f, .72f}, {.29f, .1f}, 0, 360).Close().Stroke();
  pen.Line({{.5f, .72f}, {.5f, .18f}}).Line({{.39f, .3f}, {.5f, .18f}, {.61f, .3f}});
  pen.FillColor(pen.Tint(1.2f)).Dot({.29f, .48f}, .025f).Dot({.72f, .42f}, .025f);
}

// ---- Slots of the equipment

void Helmet(Pen& pen) {
  pen.Through({})
      .ArcTo({.5f, .45f}, {.26f, .27f}, 180, 360)
      .To({{.76f, .72f}, {.59f, .82f}, {.59f, .58f}, {.68f, .54f}});
  pen.To({{.68f, .45f}, {.54f, .48f}, {.5f, .6f}, {.46f, .48f}, {.32f, .45f}, {.32f, .54f}, {.41f, .58f}});
  pen.To({{.41f, .82f}, {.24f, .72f}}).Close().Stroke();
}

void Tunic(Pen& pen) {
  pen.From({.39f, .2f}).Curve({.42f, .31f}, {.58f, .31f}, {.61f, .2f});
  pen.To({{.73f, .25f}, {.85f, .44f}, {.74f, .5f}, {.67f, .41f}, {.69f, .81f}});
  pen.To({{.31f, .81f}, {.33f, .41f}, {.26f, .5f}, {.15f, .44f}, {.27f, .25f}}).Close().Stroke();
}

void Trousers(Pen& pen) {
  pen.Outline({{.32f, .18f}, {.68f, .18f}, {.74f, .82f}, {.57f, .82f}, {.5f, .43f}, {.43f, .82f}, {.26f, .82f}});
  pen.Line({{.315f, .27f}, {.685f, .27f}});
}

void Boot(Pen& pen) {
  pen.Through({{.27f, .19f}, {.56f, .19f}, {.53f, .55f}}).Curve({.6f, .65f}, {.8f, .62f}, {.8f, .8f});
  pen.To({{.47f, .8f}, {.42f, .76f}, {.42f, .8f}, {.27f, .8f}, {.3f, .55f}}).Close().Stroke();
  pen.Line({{.28f, .29f}, {.55f, .29f}});
}

void Glove(Pen& pen) {
  constexpr float Finger = .05f;
  pen.Through({{.39f, .83f}, {.39f, .72f}, {.21f, .53f}})
      .Curve({.17f, .47f}, {.24f, .42f}, {.29f, .47f})
      .To({.35f, .53f});
  // Each fingertip is a half circle .1 wide and the tips are .1 apart, so one ends at the x where
  // the next begins: .4 + .05 = .5 - .05. ArcTo adds the short upright line between their heights.
  for (const Vec2& tip : {Vec2(.4f, .26f), Vec2(.5f, .21f), Vec2(.6f, .24f), Vec2(.7f, .33f)})
    pen.ArcTo(tip, Vec2(Finger), 180, 360);
  pen.To({{.75f, .58f}, {.69f, .72f}, {.69f, .83f}}).Close().Stroke().Line({{.39f, .72f}, {.69f, .72f}});
  // These lines run down from between the tips to separate the fingers, which the outline alone
  // leaves joined.
  for (const Vec2& gap : {Vec2(.45f, .27f), Vec2(.55f, .25f), Vec2(.65f, .34f)}) pen.Line({gap, {gap.x, .46f}});
}

void Shield(Pen& pen) {
  pen.From({.5f, .17f}).Curve({.58f, .23f}, {.67f, .25f}, {.76f, .25f}).Curve({.78f, .55f}, {.7f, .72f}, {.5f, .84f});
  pen.Curve({.3f, .72f}, {.22f, .55f}, {.24f, .25f}).Curve({.33f, .25f}, {.42f, .23f}, {.5f, .17f}).Close().Stroke();
  pen.Line({{.5f, .18f}, {.5f, .83f}});
}

void Cape(Pen& pen) {
  pen.From({.39f, .19f}).Curve({.44f, .26f}, {.56f, .26f}, {.61f, .19f}).Curve({.7f, .26f}, {.72f, .5f}, {.8f, .77f});
  pen.Curve({.62f, .85f}, {.38f, .85f}, {.2f, .77f}).Curve({.28f, .5f}, {.3f, .26f}, {.39f, .19f}).Close().Stroke();
  pen.BothSides([&] { pen.Line({{.44f, .42f}, {.39f, .82f}}); });
}

void Jewel(Pen& pen) {
  pen.Ring({.5f, .6f}, .22f).Outline({{.43f, .17f}, {.57f, .17f}, {.64f, .25f}, {.5f, .38f}, {.36f, .25f}});
}

void Belt(Pen& pen) {
  pen.Box({.37f, .35f}, {.63f, .65f}, .04f).Stroke().Line({{.5f, .5f}, {.63f, .5f}});
  // Each strap starts and ends at the buckle's side, x = .37, and is left open there because the
  // box already draws that line.
  pen.BothSides([&] { pen.Line({{.37f, .41f}, {.14f, .41f}, {.14f, .59f}, {.37f, .59f}}); });
}

void Mask(Pen& pen) {
  pen.BothSides([&] {
    // The half outline stays open: it starts and ends on the axis, at .38 and .58, where its
    // mirror image continues it. The eye below is a closed path of its own.
    pen.From({.5f, .38f})
        .Curve({.4f, .32f}, {.27f, .31f}, {.14f, .35f})
        .Curve({.14f, .56f}, {.22f, .67f}, {.34f, .67f});
    pen.Curve({.42f, .67f}, {.44f, .59f}, {.5f, .58f}).Stroke();
    pen.From({.25f, .46f}).Curve({.31f, .42f}, {.38f, .44f}, {.42f, .51f});
    pen.Curve({.35f, .56f}, {.28f, .53f}, {.25f, .46f}).Close().Stroke();
  });
}

struct Figure {
  std::string_view kind;
  void (*draw)(Pen&);
};

// Number of figures at the end of the list that only code may use.
constexpr std::size_t PrivateFigures = 2;
// The order matters at the end: the last entries, as many as PrivateFigures says, are withheld
// from the public names, so a new public figure belongs before "list". Several names may share one
// drawing, as "talk" and "chat" do. If a name occurred twice, the first entry would be used.
constexpr Figure Figures[] = {
    {"bag", Bag},
    {"book", Book},
    {"quest", Quest},
    {"menu", Menu},
    {"gear", Gear},
    {"party", Party},
    {"trade", Trade},
    {"mail", Mail},
    {"crest", Crest},
    {"attack", Attack},
    {"auto-farm", AutoFarm},
    {"auto-farm-active", ActiveAutoFarm},
    {"fire", Fire},
    {"potion", Potion},
    {"run", Run},
    {"walk", Walk},
    {"target", Target},
    {"talk", Chat},
    {"chat", Chat},
    {"stop", Stop},
    {"send", Send},
    {"plus", Plus},
    {"minus", Minus},
    {"close", Cross},
    {"microphone", Microphone},
    {"microphone-off", MicrophoneOff},
    {"back", Back},
    {"next", Next},
    {"page-back", PageBack},
    {"page-next", PageNext},
    {"trash", Trash},
    {"refresh", Refresh},
    {"macro", Macro},
    {"recipe", Book},
    {"bookmark", Bookmark},
    {"action", Crest},
    {"equip-head", Helmet},
    {"equip-body", Tunic},
    {"equip-legs", Trousers},
    {"equip-boots", Boot},
    {"equip-gloves", Glove},
    {"equip-weapon", Sword},
    {"equip-shield", Shield},
    {"equip-cape", Cape},
    {"equip-jewel", Jewel},
    {"equip-belt", Belt},
    {"equip-face", Mask},
    {"teleport", Teleport},
    {"search", Search},
    {"chevron-down", ChevronDown},
    {"chevron-up", ChevronUp},
    {"gauge", Gauge},
    {"bolt", Bolt},
    {"star", Star},
    {"star-filled", FilledStar},
    {"diamond", Diamond},
    {"weight", Weight},
    {"list", List},
    {"grid", Grid},
};

// Computed at compile time from the table, so the names cannot drift from the figures. The array
// is a constant of the program, which keeps the span returned by PublicGlyphKinds valid at any
// time.
constexpr auto PublicKinds = [] {
  std::array<std::string_view, std::size(Figures) - PrivateFigures> kinds;
  for (std::size_t i = 0; i < kinds.size(); ++i) kinds[i] = Figures[i].kind;
  return kinds;
}();

}  // namespace

void DrawGlyphFigure(Painter& painter, const Rect& area, std::string_view kind, const Color& color, bool monochrome) {
  if (area.IsEmpty()) return;
  Pen pen(painter, area, color, monochrome);
  // The search covers the private figures, too. A name that is not in the table is no error and
  // draws the question mark of Unknown.
  const Figure* figure = std::ranges::find(Figures, kind, &Figure::kind);
  (figure == std::end(Figures) ? Unknown : figure->draw)(pen);
}

std::span<const std::string_view> PublicGlyphKinds() { return PublicKinds; }

}  // namespace orvessa
