/*
 * Draws a small line sign chosen by name. The shapes use coordinates from 0 to 1, so they scale
 * with the element, and Draw picks the shape anew at each repaint.
 */
#include "ui/auth/auth_lobby_glyph.h"

#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

void Eye(FigurePen& pen, bool crossedOut) {
  pen.From({.1f, .5f}).Curve({.3f, .14f}, {.7f, .14f}, {.9f, .5f}).Curve({.7f, .86f}, {.3f, .86f}, {.1f, .5f});
  pen.Close().Stroke().Ring({.5f, .5f}, .14f);
  if (crossedOut) pen.Line({{.16f, .12f}, {.84f, .88f}});
}

// The arc spans 310 degrees and starts near the corner of the arrowhead, which leaves a gap of 50
// degrees. Draw mirrors the pen to get the turn to the right.
void TurnLeft(FigurePen& pen) { pen.Arc({.5f, .53f}, .31f, 205, 515).Line({{.19f, .2f}, {.19f, .42f}, {.41f, .42f}}); }

void Bin(FigurePen& pen) {
  pen.Line({{.22f, .28f}, {.78f, .28f}}).Line({{.4f, .25f}, {.4f, .13f}, {.6f, .13f}, {.6f, .25f}});
  pen.Line({{.28f, .31f}, {.32f, .86f}, {.68f, .86f}, {.72f, .31f}});
  for (const float x : {.43f, .57f}) pen.Line({{x, .43f}, {x, .72f}});
}

void Sliders(FigurePen& pen) {
  for (const Vec2& knob : {Vec2(.65f, .25f), Vec2(.35f, .5f), Vec2(.65f, .75f)})
    pen.Line({{.15f, knob.y}, {.85f, knob.y}}).Ring(knob, .09f);
}

}  // namespace

AuthLobbyGlyph::AuthLobbyGlyph(std::string_view kind) : kind(kind) {
  AddClass("auth-lobby-glyph");
  SetPickable(false);
  // The colour comes from a custom style property, which may change whenever styles are resolved.
  On<StylesResolved>([this] { Repaint(); });
  SetPainter([this](Painter& painter) { Draw(painter); });
}

void AuthLobbyGlyph::SetKind(std::string_view newKind) {
  // Setting the same kind again costs no repaint.
  if (kind == newKind) return;
  kind = newKind;
  Repaint();
}

void AuthLobbyGlyph::Draw(Painter& painter) const {
  FigurePen pen(painter, ContentRect());
  // Before layout there is no area to draw in.
  if (pen.Side() <= 0) return;
  pen.Ink(CustomColor("--glyph-color").value_or(Linen)).Width(.065f, 1);
  if (kind == "eye" || kind == "eye-off")
    Eye(pen, kind == "eye-off");
  else if (kind == "rotate-left" || kind == "rotate-right")
    TurnLeft(pen.Mirror(kind == "rotate-right"));
  else if (kind == "delete")
    Bin(pen);
  else if (kind == "account")
    pen.Ring({.5f, .34f}, .17f).Arc({.5f, 1.02f}, .36f, 205, 335);
  else if (kind == "chevron")
    pen.Line({{.4f, .26f}, {.64f, .5f}, {.4f, .74f}});
  else
    Sliders(pen);
}

}  // namespace orvessa
