/*
 * Draws a list of 2D triangles into the current target, with at most one GL call for a command.
 * The constructor records the vertex layout in a vertex array; `Draw` then replaces the contents
 * of both buffers and walks the commands in order, since later ones blend over earlier ones. The
 * commands share one material of the stage, whose switches and picture are set anew before each
 * draw. MeshDrawer picks program and state from it, but the draw call itself is made here.
 */
#include "engine/render/frame/list_drawer.h"

#include <algorithm>

#include "engine/render/draw_list.h"
#include "engine/render/drawing.h"
#include "engine/render/frame/mesh_drawer.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"

namespace engine {
namespace {

const PropertyId AtlasId("_Atlas"), PictureId("_Picture");

// These two switch off parts of the shader, which are costly for a picture that covers the screen.
bool HasGlyphs(const DrawList& list, const DrawCommand& command) {
  return std::ranges::any_of(list.Indices().subspan(command.firstIndex, command.indexCount),
                             [&](std::uint32_t index) { return list.Vertices()[index].source == GlyphSource; });
}

bool IsShownAsStored(const Texture& picture) {
  return picture.Options().linear && picture.Options().format == TextureFormat::Rgba8;
}

}  // namespace

ListDrawer::ListDrawer(Gpu& gpu, MeshDrawer& drawer, const Drawing& drawing)
    : gpu(gpu), drawer(drawer), drawing(drawing) {
  glGenVertexArrays(1, &vertexArray);
  glGenBuffers(buffers.size(), buffers.data());
  gpu.BindVertices(vertexArray);
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  // The vertex array remembers this binding, but not the one of GL_ARRAY_BUFFER, so Draw binds
  // only the latter again.
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
  const auto point = [](Attribute what, int count, GLenum type, std::size_t offset) {
    glEnableVertexAttribArray(static_cast<GLuint>(what));
    // Types other than float are normalised: a colour byte of 255 reaches the shader as 1.0.
    glVertexAttribPointer(static_cast<GLuint>(what), count, type, type != GL_FLOAT, sizeof(DrawVertex),
                          BufferOffset(offset));
  };
  point(Attribute::Position, 2, GL_FLOAT, offsetof(DrawVertex, position));
  point(Attribute::Uv0, 2, GL_FLOAT, offsetof(DrawVertex, uv));
  point(Attribute::Color, 4, GL_UNSIGNED_BYTE, offsetof(DrawVertex, color));
  point(Attribute::Uv1, 1, GL_FLOAT, offsetof(DrawVertex, source));
}

ListDrawer::~ListDrawer() {
  gpu.DeleteVertices(vertexArray);
  glDeleteBuffers(buffers.size(), buffers.data());
}

void ListDrawer::Draw(const DrawList& list, int height) {
  if (list.Indices().empty()) return;
  Stage& stage = Stage::Current();
  Material& material = stage.Own(OwnShader::DrawList);
  material.values.Set(AtlasId, drawing.fontAtlas());
  material.Switch("LINEAR", gpu.TargetColors() == Gpu::Colors::Linear);

  gpu.BindVertices(vertexArray);
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  glBufferData(GL_ARRAY_BUFFER, list.Vertices().size_bytes(), list.Vertices().data(), GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, list.Indices().size_bytes(), list.Indices().data(), GL_STREAM_DRAW);

  const Mat4 unused(1);
  for (const DrawCommand& command : list.Commands()) {
    material.Switch("GLYPHS", HasGlyphs(list, command));
    material.Switch("PICTURE", command.picture.WasSet());
    material.Switch("AS_STORED", command.picture && IsShownAsStored(*command.picture));
    material.values.Set(PictureId, command.picture ? *command.picture : stage.Standard(StandardTexture::Transparent));
    // The same material has just been changed. Without this, Prepare would take it as already sent
    // and keep the program and picture of the command before.
    drawer.BeginSeries();
    if (!drawer.Prepare({.material = &material, .place = &unused}, DrawPurpose::Seen)) continue;
    const Rect& clip = command.clip;
    // Clips count y from the top, the scissor from the bottom: with a height of 600, a clip at y
    // 10 that is 50 high ends at 60 and becomes y 540.
    gpu.SetScissor(command.IsClipped() ? std::optional(Rect{clip.x, height - clip.MaxY(), clip.width, clip.height})
                                       : std::nullopt);
    glDrawElements(GL_TRIANGLES, command.indexCount, GL_UNSIGNED_INT,
                   BufferOffset(command.firstIndex * sizeof(std::uint32_t)));
    ++gpu.counts.draws;
    gpu.counts.triangles += command.indexCount / 3;
  }
  gpu.SetScissor({});
}

}  // namespace engine
