#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/math.h"
#include "engine/scene/object.h"

namespace engine {

class Texture;

// A picture, or a section of one.
struct Sprite {
  Ref<Texture> texture;  // gone or none: draws nothing
  Rect uv{0, 0, 1, 1};   // v grows upwards; a negative height turns the picture upside down

  // The size of the section in pixels; zero without a texture.
  Vec2 Size() const;
  bool operator==(const Sprite& other) const;
};

// Values of DrawVertex::source.
inline constexpr float PlainSource = 0;    // the colour alone
inline constexpr float GlyphSource = 1;    // the colour, its alpha times the coverage in the font atlas
inline constexpr float PictureSource = 2;  // the command's picture times the colour

struct DrawVertex {
  Vec2 position{0, 0}, uv{0, 0};
  std::uint32_t color = 0;  // from Pack; red in the lowest byte
  float source = PlainSource;
};
static_assert(sizeof(DrawVertex) == 24);

std::uint32_t Pack(const Color& color);

struct Affine {
  Vec2 x{1, 0}, y{0, 1}, origin{0, 0};

  Vec2 Apply(Vec2 point) const { return origin + x * point.x + y * point.y; }
  // The axis-aligned bounds of the transformed rectangle.
  Rect Apply(const Rect& rect) const;
  // First `inner`, then this.
  Affine operator*(const Affine& inner) const;
  // Not finite where a scale is 0.
  Affine Inverse() const;
  // Clockwise on the screen, where y runs down.
  static Affine Rotation(float degrees);
};

// The clip that clips nothing. It is finite, so that it can be intersected and used as a scissor like any other.
inline constexpr Rect NoClip{-1048576, -1048576, 2097152, 2097152};

// The intersection of two rectangles; its width or height is 0 when there is none.
Rect CommonRect(const Rect& a, const Rect& b);

struct DrawCommand {
  Ref<Texture> picture;  // may be none: the command then holds plain colour and text only
  Rect clip = NoClip;
  std::uint32_t firstIndex = 0, indexCount = 0;

  bool IsClipped() const { return clip.width != NoClip.width || clip.height != NoClip.height; }
};

// Triangles in the order in which they are drawn, in as few commands as pictures and clips allow.
// Indices count from the first vertex of the list. A command whose picture has died since must still be drawn, with a
// transparent picture: plain colour and text may have joined it.
class DrawList {
 public:
  // Removes everything, but keeps the memory.
  void Clear();
  // `indices` count from the first of `vertices`. Nothing is added for a picture that is gone.
  void Add(std::span<const DrawVertex> vertices, std::span<const std::uint32_t> indices, const Ref<Texture>& picture);
  // `clip` is in the coordinates of this list.
  void Add(const DrawList& other, const Affine& place, float opacity, const Rect& clip);

  std::span<const DrawVertex> Vertices() const { return vertices; }
  std::span<const std::uint32_t> Indices() const { return indices; }
  std::span<const DrawCommand> Commands() const { return commands; }
  bool IsEmpty() const { return indices.empty(); }
  // The bounds of all vertices.
  Rect Extent() const;

 private:
  // Makes the last `count` indices, which lie within `area`, part of a command.
  void Record(const Ref<Texture>& picture, const Rect& clip, const Rect& area, std::uint32_t count);
  void Include(const Rect& area);
  void AppendIndices(std::span<const std::uint32_t> added, std::uint32_t firstVertex);

  std::vector<DrawVertex> vertices;
  std::vector<std::uint32_t> indices;
  std::vector<DrawCommand> commands;
  Vec2 low{0, 0}, high{0, 0};
};

}  // namespace engine
