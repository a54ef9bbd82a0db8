/*
 * Makes the renderer's GL calls for state, targets and drawing, and remembers what is set so that
 * repeated settings cost nothing. A pass runs from SetTarget through Apply, Bind and DrawPart to
 * EndTarget, which resolves the picture. The remembered values must match the context: code that
 * changes the same GL state directly has to restore it or go through these methods. Static meshes
 * that go undrawn give up their GPU memory in FreeResting and get it back in DrawPart.
 */
#include "engine/render/gpu/gpu.h"

#include <algorithm>
#include <set>

#include "engine/device/device_facts.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/shader_code.h"
#include "engine/render/gpu/side_context.h"
#include "runtime/main_thread.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

// With FreeResting called every frame, a mesh is freed 181 to 210 frames after its last draw.
constexpr int IdleFrames = 180, FramesBetweenLooks = 30;

Gpu* current = nullptr;

// Apply indexes this table and the next by the codes in RenderState, so their order must match
// those codes.
constexpr std::array<GLenum, RenderState::BlendCodes> BlendFactors{GL_ZERO,
                                                                   GL_ONE,
                                                                   GL_DST_COLOR,
                                                                   GL_SRC_COLOR,
                                                                   GL_ONE_MINUS_DST_COLOR,
                                                                   GL_SRC_ALPHA,
                                                                   GL_ONE_MINUS_SRC_COLOR,
                                                                   GL_DST_ALPHA,
                                                                   GL_ONE_MINUS_DST_ALPHA,
                                                                   GL_SRC_ALPHA_SATURATE,
                                                                   GL_ONE_MINUS_SRC_ALPHA};
constexpr std::array<GLenum, RenderState::TestCodes> DepthTests{GL_ALWAYS,  GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                                                GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};

void Switch(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }
std::string TextOf(const GLubyte* text) { return text ? reinterpret_cast<const char*>(text) : ""; }

// A query that GL rejects leaves the value at 0.
int NumberOf(GLenum what) {
  GLint value = 0;
  glGetIntegerv(what, &value);
  return value;
}

}  // namespace

// The linear option matters just for formats with an sRGB twin; the one-channel and float formats
// ignore it.
GlFormat GlFormatOf(const TextureOptions& options) {
  const auto either = [&](GLenum linear, GLenum encoded) { return options.linear ? linear : encoded; };
  switch (options.format) {
    case TextureFormat::Rgba8: return {either(GL_RGBA8, GL_SRGB8_ALPHA8), GL_RGBA, GL_UNSIGNED_BYTE};
    case TextureFormat::R8: return {GL_R8, GL_RED, GL_UNSIGNED_BYTE};
    case TextureFormat::RgbaHalf: return {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT};
    case TextureFormat::RgHalf: return {GL_RG16F, GL_RG, GL_HALF_FLOAT};
    case TextureFormat::RgbaFloat: return {GL_RGBA32F, GL_RGBA, GL_FLOAT};
    case TextureFormat::Etc2Rgba8: return {either(GL_COMPRESSED_RGBA8_ETC2_EAC, GL_COMPRESSED_SRGB8_ALPHA8_ETC2_EAC)};
    case TextureFormat::Astc4x4: return {either(GL_COMPRESSED_RGBA_ASTC_4x4, GL_COMPRESSED_SRGB8_ALPHA8_ASTC_4x4)};
    case TextureFormat::Astc5x5: return {either(GL_COMPRESSED_RGBA_ASTC_5x5, GL_COMPRESSED_SRGB8_ALPHA8_ASTC_5x5)};
    case TextureFormat::Astc6x6: return {either(GL_COMPRESSED_RGBA_ASTC_6x6, GL_COMPRESSED_SRGB8_ALPHA8_ASTC_6x6)};
    case TextureFormat::Astc8x8: return {either(GL_COMPRESSED_RGBA_ASTC_8x8, GL_COMPRESSED_SRGB8_ALPHA8_ASTC_8x8)};
  }
  throw NotSupportedError("Unknown texture format");
}

// Works on the texture of the active unit, so BindToChange has to come first. Failed storage
// leaves the texture mutable, and the flag read at the end reveals that without glGetError.
bool AllocateBoundTexture(const TextureOptions& options) {
  const GLenum internal = GlFormatOf(options).internal;
  if (options.layers > 0)
    glTexStorage3D(GL_TEXTURE_2D_ARRAY, options.levels, internal, options.width, options.height, options.layers);
  else
    glTexStorage2D(GL_TEXTURE_2D, options.levels, internal, options.width, options.height);
  GLint allocated = GL_FALSE;
  glGetTexParameteriv(GlKindOf(options), GL_TEXTURE_IMMUTABLE_FORMAT, &allocated);
  return allocated;
}

Gpu::Gpu(DeviceFacts& facts) : side(std::make_shared<SideContext>()) {
  // Comes first because the sRGB switch below depends on its result.
  ReadAbilities(facts);
  glDisable(GL_DITHER);
  glFrontFace(GL_CW);
  // Rows are tightly packed: three one-byte pixels take 3 bytes, where GL's default alignment
  // would expect 4.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  if (abilities.switchesEncoding) glEnable(GL_FRAMEBUFFER_SRGB_EXT);
  // Values of attributes that a mesh does not have.
  glVertexAttrib4f(static_cast<GLuint>(Attribute::Color), 1, 1, 1, 1);
  glVertexAttrib4f(static_cast<GLuint>(Attribute::Normal), 0, 1, 0, 0);
  current = this;
}

Gpu::~Gpu() {
  // Both are released while current is still set, so that code asking for the Gpu meanwhile finds
  // it.
  side->Close();
  screen.Reset();
  current = nullptr;
}

Gpu* Gpu::Current() { return current; }

// The thread is checked before current is read. The text in `what` starts the error message, so it
// should name the action.
Gpu& Gpu::Require(const char* what) {
  RequireMainThread(what);
  if (!current) throw NotSupportedError(std::string(what) + " needs graphics");
  return *current;
}

void Gpu::ReadAbilities(DeviceFacts& facts) {
  std::set<std::string> extensions;
  for (int i = NumberOf(GL_NUM_EXTENSIONS); i-- > 0;) extensions.insert(TextOf(glGetStringi(GL_EXTENSIONS, i)));
  abilities.mirrorOnce = extensions.contains("GL_EXT_texture_mirror_clamp_to_edge");
  abilities.filtersFloats = extensions.contains("GL_OES_texture_float_linear");
  // The software driver's timers do not cover its drawing: by them every frame would be a quick one.
  const bool inSoftware = std::string(TextOf(glGetString(GL_RENDERER))).starts_with("llvmpipe");
  abilities.timers = extensions.contains("GL_EXT_disjoint_timer_query") && !inSoftware;
  abilities.switchesEncoding = extensions.contains("GL_EXT_sRGB_write_control");
  // The software driver's anisotropic filter can take half a minute for one picture.
  if (extensions.contains("GL_EXT_texture_filter_anisotropic") && !inSoftware)
    abilities.anisotropy = NumberOf(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT);
  abilities.layers = NumberOf(GL_MAX_ARRAY_TEXTURE_LAYERS);
  facts.gpu = TextOf(glGetString(GL_RENDERER));
  facts.graphicsApi = TextOf(glGetString(GL_VERSION));
  facts.maxTextureSize = NumberOf(GL_MAX_TEXTURE_SIZE);
}

void Gpu::Activate(int unit) {
  if (std::exchange(activeUnit, unit) != unit) glActiveTexture(GL_TEXTURE0 + unit);
}

// A unit remembers one handle, whatever its kind, and a unit outside the table throws. When
// nothing changes, the active unit is left as it was, so callers that go on to change the texture
// must call Activate themselves.
void Gpu::Bind(int unit, unsigned kind, unsigned handle) {
  if (std::exchange(bound.at(unit), handle) == handle) return;
  Activate(unit);
  glBindTexture(kind, handle);
}

void Gpu::Bind(int unit, const Texture& texture) {
  Bind(unit, GlKindOf(texture.options), texture.handle);
  // Compared with what was last applied, so switching allowsAnisotropy reaches each texture at its
  // next binding.
  const bool anisotropy = allowsAnisotropy && texture.options.sampling.anisotropy > 1;
  if (!texture.samplingIsStale && texture.appliedAnisotropy == anisotropy) return;
  // Sampling parameters go to the texture on the active unit, and Bind may have returned without
  // activating this one.
  Activate(unit);
  texture.ApplySampling(anisotropy);
}

// Uploads and parameter changes use a unit of their own, which leaves the bindings made for
// drawing in place.
void Gpu::BindToChange(unsigned kind, unsigned handle) {
  Bind(ChangeUnit, kind, handle);
  Activate(ChangeUnit);
}

void Gpu::DeleteTexture(unsigned& handle) {
  // GL may give a deleted name to a new texture. A stale entry would then make Bind skip the new
  // one.
  std::ranges::replace(bound, handle, 0u);
  glDeleteTextures(1, &handle);
  handle = 0;
}

void Gpu::UseProgram(unsigned handle) {
  if (std::exchange(program, handle) != handle) glUseProgram(handle);
}

void Gpu::DeleteProgram(unsigned handle) {
  // GL keeps a program alive while it is in use, so it is put aside first; this also clears the
  // remembered name.
  if (program == handle) UseProgram(0);
  glDeleteProgram(handle);
}

void Gpu::BindVertices(unsigned vertexArray) {
  if (std::exchange(vertices, vertexArray) != vertexArray) glBindVertexArray(vertexArray);
}

void Gpu::DeleteVertices(unsigned& vertexArray) {
  // GL itself falls back to array 0 when the bound one is deleted, so just the record needs
  // correcting.
  if (vertices == vertexArray) vertices = 0;
  resting.erase(vertexArray);
  glDeleteVertexArrays(1, &vertexArray);
  vertexArray = 0;
}

// A change of size destroys the old picture, so references from earlier calls must not be kept.
// The old one goes before the new one is made, so that both need not fit in memory.
RenderTexture& Gpu::Screen(int width, int height) {
  if (!screen || screen->Width() != width || screen->Height() != height) {
    screen.Reset();
    screen = RenderTexture::Create({.name = "Screen",
                                    .width = width,
                                    .height = height,
                                    .depth = abilities.switchesEncoding,
                                    .linear = !abilities.switchesEncoding});
  }
  return *screen;
}

void Gpu::CopyScreenToWindow() {
  if (!screen) return;
  SetEncoding(false);
  // Blits obey the scissor, and a leftover one would crop the picture.
  SetScissor({});
  glBindFramebuffer(GL_READ_FRAMEBUFFER, screen->resolvedFrame);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  const int width = screen->Width(), height = screen->Height();
  glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  // The two bindings above bypass the remembered target; this puts both back to the window.
  SetTarget(nullptr);
}

// Checks whether copying to the window keeps sRGB values. Some drivers decode an sRGB texture while copying, and the
// window would show the linear values, far too dark.
void Gpu::FindOutHowTheWindowCopies() {
  if (!abilities.switchesEncoding) return;
  constexpr int Grey = 128, Rounding = 8;
  // AsShown turns encoding off, so the clear stores byte 128 unchanged. A driver that decodes it
  // while copying would give about 55, far outside the tolerance of 8.
  SetTarget(&Screen(1, 1), Colors::AsShown);
  Clear(Vec4(Vec3(Grey / 255.0f), 1));
  CopyScreenToWindow();
  Byte copied[4]{};
  glReadPixels(0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, copied);
  abilities.switchesEncoding = std::abs(copied[0] - Grey) <= Rounding;
  // This picture was made under the earlier answer, and its depth and linear options depend on it.
  screen.Reset();
}

// Finds out whether the driver unpacks ASTC textures, since every driver claims to support them. An unpacked texture
// has a byte per channel; a card that reads the blocks itself returns their values as exactly as the standard requires.
bool Gpu::FindOutWhoUnpacksAstc() {
  // The expected value lies half a byte step from 16/255 and 17/255, so a result rounded to bytes
  // is off by 0.5/255, twice the tolerance.
  constexpr float BetweenTwoBytes = 16.5f / 255, Rounding = 0.25f / 255;
  constexpr Byte Low = 0x91, High = 0x10;  // the same value, out of 65535
  constexpr Byte Block[]{0xFC, 0xFD, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, Low, High, Low, High, Low, High, Low, High};
  constexpr const char* Code = R"(#version 320 es
layout(local_size_x = 1) in;
layout(binding = 0) uniform highp sampler2D picture;
layout(std430, binding = 0) writeonly buffer Answer { highp float alpha; };
void main() { alpha = texelFetch(picture, ivec2(0), 0).a; }
)";
  const Owned<Texture> texture = Texture::Create({.format = TextureFormat::Astc4x4,
                                                  .width = 4,
                                                  .height = 4,
                                                  .linear = true,
                                                  .sampling = {.filter = Filter::Point}},
                                                 Block);
  GLuint answer = 0, reader = glCreateShaderProgramv(GL_COMPUTE_SHADER, 1, &Code);
  glGenBuffers(1, &answer);
  glBindBufferBase(GL_SHADER_STORAGE_BUFFER, 0, answer);
  // The buffer starts with the expected value, so a shader that fails to run counts as not
  // unpacking, as does a failed mapping below.
  glBufferData(GL_SHADER_STORAGE_BUFFER, sizeof(float), &BetweenTwoBytes, GL_STREAM_READ);
  Bind(0, *texture);
  UseProgram(reader);
  glDispatchCompute(1, 1, 1);
  // Without the barrier, the mapping might not see what the shader wrote.
  glMemoryBarrier(GL_BUFFER_UPDATE_BARRIER_BIT);
  const void* const read = glMapBufferRange(GL_SHADER_STORAGE_BUFFER, 0, sizeof(float), GL_MAP_READ_BIT);
  const bool unpacks = read && std::abs(*static_cast<const float*>(read) - BetweenTwoBytes) > Rounding;
  glDeleteBuffers(1, &answer);
  DeleteProgram(reader);
  return unpacks;
}

// Without the extension nothing happens, and the remembered value stays as it was.
void Gpu::SetEncoding(bool encodes) {
  if (abilities.switchesEncoding && std::exchange(isEncoding, encodes) != encodes)
    Switch(GL_FRAMEBUFFER_SRGB_EXT, encodes);
}

void Gpu::SetTarget(RenderTexture* next, Colors nextColors) {
  if (next) {
    // Must precede the reading of the frame names below, since contents may first have to be made.
    next->MakeContents();
    glViewport(0, 0, next->Width(), next->Height());
    ++counts.passes;
  }
  target = next;
  colors = nextColors;
  // AsShown writes straight into the resolved picture with encoding off; Linear draws into the
  // frame that EndTarget resolves later. Null means the window, whose viewport the caller must
  // set.
  drawFrame = !next ? 0 : colors == Colors::AsShown ? next->resolvedFrame : next->drawFrame;
  RestoreTarget();
}

void Gpu::SetDepthTarget(unsigned frame, int size) {
  // Forgets the colour target first; otherwise RestoreTarget could judge this frame by that
  // target's contents and bind the window instead.
  SetTarget(nullptr);
  drawFrame = frame;
  RestoreTarget();
  glViewport(0, 0, size, size);
  ++counts.passes;
}

void Gpu::RestoreTarget() {
  // A name that was deleted must not be bound again: that would make a new framebuffer of it.
  if (target.WasSet() && !(target && target->HasContents())) drawFrame = 0;
  glBindFramebuffer(GL_FRAMEBUFFER, drawFrame);
  SetEncoding(colors == Colors::Linear);
}

void Gpu::SetDepthWriting(bool writes) {
  if (std::exchange(state.write, writes) != writes) glDepthMask(writes);
}

void Gpu::Clear(std::optional<Vec4> color) {
  // glClear obeys the depth mask, so depth would survive if the last state had turned writing off.
  // A scissor still in force limits the clear too.
  SetDepthWriting(true);
  if (color) glClearColor(color->r, color->g, color->b, color->a);
  glClear(GL_DEPTH_BUFFER_BIT | (color ? GL_COLOR_BUFFER_BIT : 0));
}

void Gpu::EndTarget() {
  if (const RenderTexture* ended = target.Get(); ended && ended->HasContents() && colors == Colors::Linear) {
    const GLenum depth = GL_DEPTH_ATTACHMENT;
    // Depth is not needed after the pass, and dropping it spares tile-based GPUs from storing it.
    // This must come before Resolve, since it acts on the framebuffer bound now.
    if (ended->depthBuffer) glInvalidateFramebuffer(GL_FRAMEBUFFER, 1, &depth);
    ended->Resolve();
  }
  SetTarget(nullptr);
}

void Gpu::Apply(const RenderState& next, bool mirrored) {
  // Mirroring reverses the winding of triangles. It is not part of RenderState, so it is handled
  // before the early return.
  if (std::exchange(isMirrored, mirrored) != mirrored) glFrontFace(mirrored ? GL_CCW : GL_CW);
  if (next == state) return;
  if (next.source != state.source || next.destination != state.destination) {
    // One and zero simply replace the target, so blending can be off.
    Switch(GL_BLEND, next.source != RenderState::BlendOne || next.destination != RenderState::BlendZero);
    // Alpha is not multiplied by itself: what covers a transparent target by half leaves it half opaque.
    const GLenum source = BlendFactors[next.source], destination = BlendFactors[next.destination];
    // For example, alpha 0.5 over an empty target gives 0.5 * 1 = 0.5, where the colour factors
    // would give 0.25.
    glBlendFuncSeparate(source, destination, source == GL_SRC_ALPHA ? GL_ONE : source, destination);
  }
  if (next.test != state.test) {
    // GL also writes no depth while the test is disabled; drawing that should pass everywhere yet
    // write depth needs a code other than TestOff.
    Switch(GL_DEPTH_TEST, next.test != RenderState::TestOff);
    glDepthFunc(DepthTests[next.test]);
  }
  if (next.cull != state.cull) {
    Switch(GL_CULL_FACE, next.cull != RenderState::CullNone);
    glCullFace(next.cull == RenderState::CullFront ? GL_FRONT : GL_BACK);
  }
  // Must run before the state is replaced, because it compares with the old value of write.
  SetDepthWriting(next.write != 0);
  state = next;
}

void Gpu::SetScissor(const std::optional<Rect>& pixels) {
  if (std::exchange(isScissored, pixels.has_value()) != pixels.has_value()) Switch(GL_SCISSOR_TEST, isScissored);
  if (!pixels) return;
  // Edges are rounded rather than sizes, so neighbours meet exactly: 10.4 to 20.6 becomes 10 to
  // 21, and a rectangle starting at 20.6 starts at 21.
  const auto whole = [](float edge) { return TruncateTo<std::int16_t>(RoundEven(edge)); };
  const int x = whole(pixels->x), y = whole(pixels->y);
  // GL rejects negative sizes, so an inverted rectangle becomes an empty one.
  glScissor(x, y, std::max(0, whole(pixels->MaxX()) - x), std::max(0, whole(pixels->MaxY()) - y));
}

void Gpu::DrawPart(const Mesh& mesh, const MeshPart& part, int instances) {
  // A freed mesh has no vertex array but still has its data. It is restored before the lookup
  // below, which needs the new name.
  if (!mesh.vertexArray && mesh.data) BringBack(const_cast<Mesh&>(mesh));
  if (const auto rested = resting.find(mesh.vertexArray); rested != resting.end())
    rested->second.drawnInFrame = MainThread::Frame();
  BindVertices(mesh.vertexArray);
  const GLenum type = mesh.hasShortIndices ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
  // GL wants an offset in bytes: index 300 is byte 600 with short indices and 1200 otherwise.
  const void* first = BufferOffset(std::size_t{part.firstIndex} * (mesh.hasShortIndices ? 2 : 4));
  glDrawElementsInstancedBaseVertex(GL_TRIANGLES, part.indexCount, type, first, instances, part.baseVertex);
  ++counts.draws;
  // Widened before multiplying, so large instance counts do not overflow; 36 indices in 4
  // instances count as 48 triangles.
  counts.triangles += std::int64_t{part.indexCount} / 3 * instances;
}

// Accepts meshes that can be rebuilt from the data they keep. One already listed keeps its entry
// and its last frame.
void Gpu::LetRest(Mesh& mesh) {
  if (mesh.vertexArray && mesh.data && mesh.use == Mesh::Use::Static)
    resting.try_emplace(mesh.vertexArray, mesh, MainThread::Frame());
}

void Gpu::FreeResting() {
  const int frame = MainThread::Frame();
  if (frame % FramesBetweenLooks != 0) return;
  // Collected first, because freeing a mesh may erase its entry from the map being walked.
  std::vector<Ref<Mesh>> idle;
  for (const auto& [vertexArray, rested] : resting)
    if (frame - rested.drawnInFrame > IdleFrames) idle.push_back(rested.mesh);
  // Checked again, since freeing one mesh may affect another in the list.
  for (const Ref<Mesh>& mesh : idle)
    if (mesh && mesh->data) mesh->Free();
}

// Needs mesh.data. The mesh is listed again because its entry was filed under the old vertex
// array.
void Gpu::BringBack(Mesh& mesh) {
  mesh.Allocate(PreparedMesh(*mesh.data), true);
  LetRest(mesh);
}

void Gpu::Finish() { glFinish(); }

}  // namespace engine
