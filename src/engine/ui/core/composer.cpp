/*
 * Turns a laid out tree of elements into one list of triangles in screen pixels, and finds the
 * element under a point. UpdateReach works out from the bottom up which area an element covers
 * together with its children; Compose and Pick skip whole branches by it, so it has to run before
 * them. Compose walks down from the root, repaints the pictures that are stale, and adds each with
 * the transform, opacity and clip handed down in a Space. Content that turns out to stick out of
 * the known area marks its element for the next UpdateReach.
 */
#include "engine/ui/core/composer.h"

#include <algorithm>

#include "engine/draw/fonts.h"
#include "engine/ui/core/element_extras.h"
#include "engine/ui/core/flex.h"

namespace engine::ui {
namespace {

// Pixels by which snapping and soft edges may take triangles beyond their box.
constexpr float Fringe = 2;
// Comparisons with NaN are false, so no view and no point ever touches this rectangle.
constexpr Rect Nowhere{NAN, NAN, NAN, NAN};

// Halves go up for negative numbers too (-0.5 becomes 0), so moving by whole pixels never changes
// how an edge is rounded.
Vec2 Nearest(Vec2 pixels) { return glm::floor(pixels + 0.5f); }

Rect Grown(const Rect& rect, float by) { return {rect.x - by, rect.y - by, rect.width + 2 * by, rect.height + 2 * by}; }

Rect Inside(const Rect& rect, const Edges& edges) {
  return {rect.x + edges.left, rect.y + edges.top, std::max(0.0f, rect.width - edges.left - edges.right),
          std::max(0.0f, rect.height - edges.top - edges.bottom)};
}

// True when two rectangles touch or overlap, so that an element without a size is found too. False for Nowhere.
bool Touch(const Rect& a, const Rect& b) {
  return a.y <= b.MaxY() && b.y <= a.MaxY() && a.x <= b.MaxX() && b.x <= a.MaxX();
}

bool Encloses(const Rect& outer, const Rect& inner) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.MaxX() <= outer.MaxX() && inner.MaxY() <= outer.MaxY();
}

void PaintBox(DrawList& list, const Style& style, const Rect& box, float radius, float scale) {
  list.Clear();
  Painter painter(list, scale);
  if (style.backgroundColor.a > 0) painter.Box(box, radius, style.backgroundColor);
  if (style.backgroundImage.texture) {
    painter.Picture(box, style.backgroundImage, radius, {1, 1, 1, 1}, style.backgroundFit == BackgroundFit::Contain);
  }
  if (const Edges border = BorderOf(style); style.borderColor.a > 0 && border != Edges{}) {
    painter.Border(box, radius, {border.left, border.top, border.right, border.bottom}, style.borderColor);
  }
}

}  // namespace

// Enters only marked children, so a change deeper down is found only if every element above it is
// marked as well. The children come first, because their reach, given in this element's units, is
// part of the result.
void Composer::UpdateReach(Element& element) {
  if (!(element.dirt & Element::NeedsReach)) return;
  element.dirt &= ~Element::NeedsReach;
  // Nothing shows outside an element that clips, so its reach stays its own box whatever its
  // content and children cover.
  const bool clips = element.shown->overflow == Overflow::Hidden;
  Vec2 low{0, 0}, high = element.layout.rect.Size();
  const auto include = [&](const Rect& rect) {
    if (clips || std::isnan(rect.x)) return;
    low = glm::min(low, rect.Position());
    high = glm::max(high, rect.Position() + rect.Size());
  };
  if (element.picture && !element.picture->content.IsEmpty()) include(element.picture->content.Extent());
  for (Element* child : element.children) {
    if (child->dirt & Element::NeedsReach) UpdateReach(*child);
    include(child->reach);
  }
  const bool shows = !element.layout.collapsed && !std::isnan(element.layout.rect.x);
  element.ownReach = shows ? Rect{low.x, low.y, high.x - low.x, high.y - low.y} : Nowhere;
  element.reach = element.ReachInParent();
}

// Children are tried from last to first, as later ones are painted on top. An element that is
// invisible or not pickable can still have a child that is hit. With hidden overflow, a point on
// the border finds no child, since children are cut off there.
Element* Composer::Pick(Element& element, Vec2 point) {
  if (!Touch(element.reach, {point.x, point.y, 0, 0})) return nullptr;
  const Style& style = *element.shown;
  const Vec2 own = element.InParent().Inverse().Apply(point);
  const Rect box{0, 0, element.layout.rect.width, element.layout.rect.height};
  if (style.overflow == Overflow::Visible || Inside(box, BorderOf(style)).Contains(own)) {
    for (auto child = element.children.rbegin(); child != element.children.rend(); ++child) {
      if (Element* hit = Pick(**child, own)) return hit;
    }
  }
  return element.pickable && style.visibility == Visibility::Visible && box.Contains(own) ? &element : nullptr;
}

void Composer::Compose(Element& root, Vec2 screenPixels, float pixelsPerUnit) {
  ++counts.composed;
  screen = {0, 0, screenPixels.x, screenPixels.y};
  scale = pixelsPerUnit;
  list.Clear();
  if (!std::isnan(root.reach.x)) Visit(root, {Affine{}, {0, 0}, 1, NoClip});
}

void Composer::Visit(Element& element, const Space& around) {
  const Style& style = *element.shown;
  // Opacity 0 hides the whole branch, while visibility below hides only the element itself and
  // still visits its children.
  if (style.opacity <= 0) return;
  const Rect rect = element.layout.rect;
  Space space{{}, around.laidOutAt + rect.Position(), around.opacity * std::min(style.opacity, 1.0f), around.clip};
  // Both edges are rounded and the size is their difference, so neighbors meet without a gap. At
  // scale 1.5, boxes of width 1 at 1 and 2 have their edges at 1.5, 3 and 4.5, rounded to 2, 3 and
  // 5: they become 1 and 2 pixels wide.
  const Vec2 corner = Nearest(space.laidOutAt * scale);
  const Vec2 pixels = Nearest((space.laidOutAt + rect.Size()) * scale) - corner;

  Affine place = element.Transform(pixels / scale);
  place.origin *= scale;
  // A mere shift is rounded to whole pixels, which keeps the edges on the pixel grid. With
  // rotation or scaling there is no grid to keep.
  if (place.x == Vec2(1, 0) && place.y == Vec2(0, 1)) place.origin = Nearest(place.origin);
  // The parent's rounded corner is already part of around.toScreen, so only the distance from it
  // is added.
  place.origin += corner - Nearest(around.laidOutAt * scale);
  space.toScreen = around.toScreen * place;

  const bool visible = style.visibility == Visibility::Visible;
  if (visible) {
    Paint(element, pixels);
    // Added before the clip is narrowed, because the border lies outside the area that hidden
    // overflow leaves to content and children.
    Add(element.picture->box, space);
  }
  if (style.overflow == Overflow::Hidden) {
    const Edges border = BorderOf(style);
    const Vec2 first = Nearest(Vec2(border.left, border.top) * scale),
               last = Nearest(Vec2(border.right, border.bottom) * scale);
    const Rect inside = Inside({0, 0, pixels.x, pixels.y}, {first.x, first.y, last.x, last.y});
    space.clip = CommonRect(space.clip, space.toScreen.Apply(inside));
    if (space.clip.IsEmpty()) return;
  }
  if (visible) Add(element.picture->content, space);
  if (!element.children.empty()) VisitChildren(element, space);
}

void Composer::VisitChildren(Element& element, const Space& space) {
  // The visible part of the screen is taken back into this element's units, in which the reach of
  // its children is given.
  const Rect seen = Grown(space.toScreen.Inverse().Apply(CommonRect(space.clip, screen)), Fringe);
  const Rect view{seen.x / scale, seen.y / scale, seen.width / scale, seen.height / scale};
  // Iterates by index, because a painter may change the tree.
  for (std::size_t i = 0; i < element.children.size(); ++i) {
    if (Touch(element.children[i]->reach, view)) Visit(*element.children[i], space);
  }
}

void Composer::Add(const DrawList& triangles, const Space& space) {
  if (triangles.IsEmpty()) return;
  const Affine& to = space.toScreen;
  // toScreen starts from pixels but the triangles are in units, so the axes are scaled here. The
  // origin is in pixels already.
  list.Add(triangles, {to.x * scale, to.y * scale, to.origin}, space.opacity, space.clip);
}

void Composer::Paint(Element& element, Vec2 pixels) {
  if (!element.picture) element.picture = std::make_unique<ElementPicture>();
  ElementPicture& picture = *element.picture;
  // A new picture has scale 0, which differs from any real scale, so both of its lists are painted
  // the first time.
  const bool resized = picture.pixels != pixels || picture.scale != scale;
  const bool boxIsStale = resized || element.dirt & Element::NeedsBoxPaint;
  const bool contentIsStale = resized || element.dirt & Element::NeedsContentPaint ||
                              picture.padding != element.layout.padding ||
                              (picture.hasGlyphs && picture.fontRevision != fonts.Revision());
  if (!boxIsStale && !contentIsStale) return;

  ++counts.painted;
  // Cleared before painting, so that a mark set by a painter while it runs survives and leads to
  // another paint.
  element.dirt &= ~(Element::NeedsBoxPaint | Element::NeedsContentPaint);
  picture.pixels = pixels;
  picture.scale = scale;
  picture.padding = element.layout.padding;
  const Rect box{0, 0, pixels.x / scale, pixels.y / scale};
  const float side = std::min(box.width, box.height);
  // Percentages refer to the shorter side, and half of that side is the limit: in a box of 40 by
  // 20, a radius of 30 becomes 10.
  const float radius = std::clamp(Or(Resolve(element.shown->borderRadius, side), 0), 0.0f, side / 2);
  if (boxIsStale) PaintBox(picture.box, *element.shown, box, radius, scale);
  if (contentIsStale) PaintContent(element, box, radius);
}

void Composer::PaintContent(Element& element, const Rect& box, float radius) {
  ElementPicture& picture = *element.picture;
  picture.content.Clear();
  // Set first: if the atlas is rebuilt half-way, the glyphs painted before that are invalid.
  picture.fontRevision = fonts.Revision();
  element.Guard([&] {
    Painter painter(picture.content, scale);
    PaintContext context{painter, box, painter.Snap(Inside(Inside(box, element.Border()), picture.padding)), radius};
    element.PaintContent(context);
  });
  // This copy of the pointer keeps the function alive if it replaces itself while it runs.
  if (const auto paint = element.extras ? element.extras->painter : nullptr) {
    element.Guard([&] {
      Painter painter(picture.content, scale);
      (*paint)(painter);
    });
  }
  picture.hasGlyphs =
      std::ranges::any_of(picture.content.Vertices(), [](const DrawVertex& v) { return v.source == GlyphSource; });
  // Without a wider reach, the element would be skipped while only its overhanging part is in
  // view. The fringe keeps soft edges from asking for an update.
  const bool sticksOut =
      !picture.content.IsEmpty() && !Encloses(Grown(element.ownReach, Fringe / scale), picture.content.Extent());
  if (sticksOut && element.shown->overflow == Overflow::Visible) element.Mark(Element::NeedsReach, Element::NeedsReach);
}

}  // namespace engine::ui
