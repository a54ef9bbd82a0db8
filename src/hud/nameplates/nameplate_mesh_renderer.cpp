/*
 * Keeps one slot per plain nameplate and paints them all as the content of a single element. Draw
 * finds or takes the slot of an actor and asks for a repaint if its face or its pixel position has
 * changed; End drops the slots that were not drawn since Begin. PaintContent rebuilds the
 * triangles of stale slots and adds each slot's triangles at its anchor. The slots below `count`
 * are the live ones, and the others wait with their memory for a new actor.
 */
#include "hud/nameplates/nameplate_mesh_renderer.h"

#include "engine/draw/text_block.h"
#include "engine/engine.h"
#include "measure/game_performance.h"

namespace orvessa {
namespace {

// Places in units, downwards from the anchor. The style sheet has the same ones for plates made of elements.
constexpr float NameMiddle = -16, LineHeight = 16, TitleHeight = 14, NameSize = 12, TitleSize = 10;
constexpr float MarkerSize = 11, MarkerGap = 2;
constexpr Rect ProgressBar{-45, -6, 90, 5};
constexpr Vec2 BreathBar{76, 4};

void PaintBar(Painter& painter, const Rect& bar, float border, float fraction, const Color& fill) {
  painter.Box(bar, 0, {0, 0, 0, border > 0 ? 0.8f : 0.7f});
  if (border > 0) painter.Border(bar, 0, {border, border, border, border}, {0.7f, 0.7f, 0.65f, 0.7f});
  // The fill lies inside the border: at one half, a bar of 90 by 5 with a border of 1 is filled 44
  // wide and 3 high.
  if (fraction > 0)
    painter.Box({bar.x + border, bar.y + border, (bar.width - 2 * border) * fraction, bar.height - 2 * border}, 0,
                fill);
}

}  // namespace

NameplateMeshRenderer::NameplateMeshRenderer() {
  SetName("nameplate-mesh");
  SetPickable(false);
  Set(style::Position, Position::Absolute).Set(style::Inset, 0);
}

void NameplateMeshRenderer::Draw(int id, const NameplateFace& face, Vec2 anchor) {
  auto plate = std::ranges::find(plates.begin(), plates.begin() + count, id, &Plate::id);
  if (plate == plates.begin() + count) {
    if (count == std::ssize(plates)) plates.emplace_back();
    // The iterator is taken anew because emplace_back may have moved the slots. A reused slot
    // still holds the triangles of its last actor, so it is marked stale below even if the faces
    // are equal.
    plate = plates.begin() + count++;
    plate->id = id;
    plate->stale = true;
  }
  plate->drawnIn = frame;
  if (plate->face != face) {
    plate->face = face;
    plate->stale = true;
  }
  // On whole pixels, or the letters would blur.
  const Vec2 snapped = glm::round(anchor * PanelScale()) / PanelScale();
  // The exchange stands first so that the new place is stored even when the plate is stale anyway.
  if (std::exchange(plate->anchor, snapped) != snapped || plate->stale) Repaint();
}

void NameplateMeshRenderer::End() {
  // Runs backwards, so the slot swapped in from the end has been checked already. With three slots
  // and the middle one undrawn, slot 2 is kept, then moves to place 1, and slot 0 follows.
  for (int i = count - 1; i >= 0; --i) {
    if (plates[i].drawnIn == frame) continue;
    std::swap(plates[i], plates[--count]);
    Repaint();
  }
}

int NameplateMeshRenderer::Quads() const {
  std::size_t corners = 0;
  for (const Plate& plate : std::span(plates).first(count)) corners += plate.triangles.Vertices().size();
  return int(corners / 4);
}

const NameplateFace* NameplateMeshRenderer::FaceOf(int id) const {
  const auto drawn = std::span(plates).first(count);
  const auto plate = std::ranges::find(drawn, id, &Plate::id);
  return plate == drawn.end() ? nullptr : &plate->face;
}

void NameplateMeshRenderer::PaintContent(PaintContext& context) {
  const auto scope = GamePerformance::Measure("UI.NameplateMesh");
  const float scale = context.painter.PixelsPerUnit();
  const std::uint32_t revision = Engine::Current().fonts.Revision();
  // Another font revision or scale outdates the triangles of all faces, changed or not.
  const bool allStale = fontRevision != revision || paintedScale != scale;
  fontRevision = revision;
  paintedScale = scale;
  for (Plate& plate : std::span(plates).first(count)) {
    // The exchange must come before `allStale`; the other way round the flag would stay set and
    // the plate would be built once more at the next paint.
    if (std::exchange(plate.stale, false) || allStale) {
      plate.triangles.Clear();
      Painter painter(plate.triangles, scale);
      PaintFace(painter, plate.face);
    }
    context.painter.Target().Add(plate.triangles, {.origin = plate.anchor}, 1, NoClip);
  }
}

void NameplateMeshRenderer::PaintFace(Painter& painter, const NameplateFace& face) const {
  // `top` climbs as lines are added. The name ends at -24; a title is centred at -31 and moves the
  // top to -38, so the breath bar starts at -44, or at -30 without a title.
  float top = NameMiddle - LineHeight / 2;
  const float width = PaintLine(painter, face.name, NameSize, NameplateFace::NameWidth, NameMiddle, face.nameColor);
  if (!face.title.empty()) {
    PaintLine(painter, face.title, TitleSize, NameplateFace::TitleWidth, top - TitleHeight / 2, face.titleColor);
    top -= TitleHeight;
  }
  if (face.marker != TargetMarker::None) {
    // The balls follow the real width of the name: for 60 units their left edges are at -43 and
    // 32.
    for (const float left : {-width / 2 - MarkerGap - MarkerSize, width / 2 + MarkerGap})
      painter.Picture({left, NameMiddle - MarkerSize / 2, MarkerSize, MarkerSize}, {TargetMarkerOrb(face.marker)});
  }
  if (face.breath)
    PaintBar(painter, {-BreathBar.x / 2, top - BreathBar.y - 2, BreathBar.x, BreathBar.y}, 0, *face.breath,
             {0.1f, 0.65f, 1, 1});
  if (face.progress) {
    PaintBar(painter, ProgressBar, 1, *face.progress,
             face.progressKind == ActorProgressKind::Bow ? Color{0.94f, 0.12f, 0.09f, 1} : Color{0.12f, 0.48f, 1, 1});
  }
}

float NameplateMeshRenderer::PaintLine(Painter& painter, std::string_view text, float size, float widest, float middle,
                                       Color color) const {
  TextBlock& line = TextBlock::Scratch();
  line.LayOut(Engine::Current().fonts, text,
              {.font = ResolvedStyle().font.get(),
               .size = size,
               .pixelsPerUnit = painter.PixelsPerUnit(),
               .wrap = false,
               .ellipsis = true,
               .align = {0.5f, 0.5f}},
              {widest, INFINITY});
  line.Place({-widest / 2, middle - LineHeight / 2, widest, LineHeight});
  line.Paint(painter, {.color = color, .shadowOffset = {0, 1}, .shadow = NameplateFace::ShadowOf(color)});
  return line.Size().x;
}

}  // namespace orvessa
