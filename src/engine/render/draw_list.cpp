/*
 * Collects triangles for 2D drawing as vertices, indices and commands, where a command is a run of
 * indices with one picture and one clip. Both Add methods extend the bounds, append the geometry
 * and call Record, which joins the run to the last command when it can, so that few draw calls
 * remain. Whole lists can be added to others with a transform, an opacity and a clip. The small
 * helpers for colours, transforms and rectangles serve this.
 */
#include "engine/render/draw_list.h"

#include <algorithm>
#include <cmath>

#include "engine/base.h"
#include "engine/render/texture.h"
#include "runtime/errors.h"

namespace engine {
namespace {

// A soft edge reaches at most half a pixel beyond a clip, where it colours no pixel.
constexpr float ClipSlack = 0.501f;

bool Holds(const Rect& clip, const Rect& area) {
  return area.x >= clip.x - ClipSlack && area.y >= clip.y - ClipSlack &&
         area.x + area.width <= clip.x + clip.width + ClipSlack &&
         area.y + area.height <= clip.y + clip.height + ClipSlack;
}

Rect Between(Vec2 low, Vec2 high) { return {low.x, low.y, high.x - low.x, high.y - low.y}; }

// Rounds to the nearest step, so 0.5 becomes 128. Negative values and NaN fail the comparison and
// give 0.
std::uint32_t ToByte(float share) { return share > 0 ? std::uint32_t(std::min(share, 1.0f) * 255 + 0.5f) : 0; }

}  // namespace

Vec2 Sprite::Size() const {
  if (!texture) return {0, 0};
  const TextureOptions& options = texture->Options();
  // A mirrored sprite has a negative uv size. A quarter of a texture 256 wide is 64 wide.
  return {float(options.width) * std::abs(uv.width), float(options.height) * std::abs(uv.height)};
}

bool Sprite::operator==(const Sprite& other) const { return texture.Id() == other.texture.Id() && uv == other.uv; }

std::uint32_t Pack(const Color& color) {
  // Red is the lowest byte and alpha the highest: opaque red is 0xFF0000FF.
  return ToByte(color.r) | ToByte(color.g) << 8 | ToByte(color.b) << 16 | ToByte(color.a) << 24;
}

Rect Affine::Apply(const Rect& rect) const {
  const Vec2 corner = Apply(Vec2(rect.x, rect.y)), across = x * rect.width, down = y * rect.height, zero(0);
  // The result is the upright box around the transformed rectangle. Turned by 90 degrees, 10 x 20
  // at the origin becomes 20 x 10 at (-20, 0).
  return Between(corner + glm::min(across, zero) + glm::min(down, zero),
                 corner + glm::max(across, zero) + glm::max(down, zero));
}

Affine Affine::operator*(const Affine& inner) const {
  // The product applies `inner` first. Its axes are only turned and scaled, while its origin is
  // moved as well.
  return {x * inner.x.x + y * inner.x.y, x * inner.y.x + y * inner.y.y, Apply(inner.origin)};
}

Affine Affine::Inverse() const {
  const float determinant = x.x * y.y - x.y * y.x;
  // A transform squashed to a line or point has no inverse. NaN makes comparisons with the
  // resulting points false.
  const float factor = determinant != 0 ? 1 / determinant : NAN;
  Affine inverse{Vec2(y.y, -x.y) * factor, Vec2(-y.x, x.x) * factor};
  inverse.origin = -inverse.Apply(origin);
  return inverse;
}

Affine Affine::Rotation(float degrees) {
  const float cosine = std::cos(glm::radians(degrees)), sine = std::sin(glm::radians(degrees));
  return {{cosine, sine}, {-sine, cosine}};
}

Rect CommonRect(const Rect& a, const Rect& b) {
  // Returns a rectangle unchanged unless it is cut, because floats are coarse far from the origin, as at the edges of
  // NoClip.
  const auto common = [](float from, float size, float otherFrom, float otherSize) -> Vec2 {
    if (from >= otherFrom && from + size <= otherFrom + otherSize) return {from, size};
    if (otherFrom >= from && otherFrom + otherSize <= from + size) return {otherFrom, otherSize};
    const float start = std::max(from, otherFrom);
    // Ranges 0 to 10 and 6 to 26 share start 6 and size 4. Ranges that do not meet get size 0,
    // never a negative one.
    return {start, std::max(0.0f, std::min(from + size, otherFrom + otherSize) - start)};
  };
  const Vec2 across = common(a.x, a.width, b.x, b.width), down = common(a.y, a.height, b.y, b.height);
  return {across.x, down.x, across.y, down.y};
}

void DrawList::Clear() {
  vertices.clear();
  indices.clear();
  commands.clear();
  low = high = {0, 0};
}

Rect DrawList::Extent() const { return Between(low, high); }

void DrawList::Add(std::span<const DrawVertex> newVertices, std::span<const std::uint32_t> newIndices,
                   const Ref<Texture>& picture) {
  // An id of 0 means no picture, which is fine; an id whose texture is gone means there is nothing
  // to draw.
  if (newIndices.empty() || (picture.Id() != 0 && !picture)) return;
  // This also proves that there is at least one vertex for the line below.
  if (newIndices.size() % 3 != 0 || std::ranges::max(newIndices) >= newVertices.size())
    throw ArgumentError("The indices do not make triangles of these vertices");
  Vec2 from = newVertices[0].position, to = from;
  for (const DrawVertex& vertex : newVertices) {
    from = {std::min(from.x, vertex.position.x), std::min(from.y, vertex.position.y)};
    to = {std::max(to.x, vertex.position.x), std::max(to.y, vertex.position.y)};
  }
  const Rect area = Between(from, to);
  // Include must run before the vertices are added, because it takes an empty list as the sign to
  // start new bounds. The index offset below likewise needs the old vertex count.
  Include(area);
  AppendIndices(newIndices, std::uint32_t(vertices.size()));
  vertices.insert(vertices.end(), newVertices.begin(), newVertices.end());
  Record(picture, NoClip, area, std::uint32_t(newIndices.size()));
}

void DrawList::Add(const DrawList& other, const Affine& place, float opacity, const Rect& clip) {
  if (other.IsEmpty() || !(opacity > 0)) return;
  const Rect area = place.Apply(other.Extent());
  if (clip.IsEmpty() || !area.Overlaps(clip)) return;
  Include(area);

  const std::size_t base = vertices.size();
  // `other` must be a different list, since it is read while this one grows.
  vertices.insert(vertices.end(), other.vertices.begin(), other.vertices.end());
  const std::span added = std::span(vertices).subspan(base);
  for (DrawVertex& vertex : added) vertex.position = place.Apply(vertex.position);
  if (opacity < 1) {
    for (DrawVertex& vertex : added)
      vertex.color = (vertex.color & 0xFFFFFF) | std::uint32_t(float(vertex.color >> 24) * opacity + 0.5f) << 24;
  }

  for (const DrawCommand& command : other.commands) {
    // A clip stays an upright rectangle, so under a rotation it grows to the box around the turned
    // one.
    const Rect cut = command.IsClipped() ? CommonRect(place.Apply(command.clip), clip) : clip;
    if (command.IsClipped() && (cut.IsEmpty() || !area.Overlaps(cut))) continue;
    AppendIndices(other.Indices().subspan(command.firstIndex, command.indexCount), std::uint32_t(base));
    Record(command.picture, cut, area, command.indexCount);
  }
}

void DrawList::AppendIndices(std::span<const std::uint32_t> added, std::uint32_t firstVertex) {
  indices.insert(indices.end(), added.begin(), added.end());
  for (std::uint32_t& index : std::span(indices).last(added.size())) index += firstVertex;
}

void DrawList::Record(const Ref<Texture>& picture, const Rect& clip, const Rect& area, std::uint32_t count) {
  // A clip that cuts nothing is dropped, which lets more commands join.
  const bool cut = !Holds(clip, area);
  if (!commands.empty()) {
    DrawCommand& last = commands.back();
    // An area that needs no cut may join a clipped command if that clip leaves it whole; otherwise
    // the clips must be equal.
    const bool clipFits = cut ? last.clip == clip : Holds(last.clip, area);
    // Pieces without a picture join any command, and the first real picture becomes that of the
    // command. Only the last command is tried, which keeps the drawing order and the index run
    // unbroken.
    const bool pictureFits = picture.Id() == 0 || last.picture.Id() == 0 || picture.Id() == last.picture.Id();
    if (clipFits && pictureFits) {
      if (picture.Id() != 0) last.picture = picture;
      last.indexCount += count;
      return;
    }
  }
  // The indices were appended before this call, so the run starts `count` before their end.
  commands.push_back({picture, cut ? clip : NoClip, std::uint32_t(indices.size()) - count, count});
}

void DrawList::Include(const Rect& area) {
  const Vec2 from(area.x, area.y), to = from + Vec2(area.width, area.height);
  low = vertices.empty() ? from : glm::min(low, from);
  high = vertices.empty() ? to : glm::max(high, to);
}

}  // namespace engine
