#pragma once

#include <array>
#include <memory>
#include <optional>
#include <unordered_map>

#include "engine/render/gpu/pixel_reads.h"
#include "engine/render/mesh.h"
#include "engine/render/render_texture.h"
#include "engine/render/shader_source.h"
#include "engine/render/statistics.h"

namespace engine {

struct DeviceFacts;
class SideContext;

// The state of the OpenGL context. All changes of it go through here, so that none is made twice.
class Gpu {
 public:
  struct Abilities {
    bool mirrorOnce = false, filtersFloats = false, timers = false;
    bool switchesEncoding = false;  // an sRGB target can also take numbers as they are
    int anisotropy = 1, layers = 0;
  };

  explicit Gpu(DeviceFacts& facts);
  ~Gpu();
  static Gpu* Current();                  // nothing without graphics
  static Gpu& Require(const char* what);  // NotSupportedError without graphics

  static unsigned HandleOf(const Texture& texture) { return texture.handle; }
  void Bind(int unit, const Texture& texture);
  void Bind(int unit, unsigned kind, unsigned handle);
  void BindToChange(unsigned kind, unsigned handle);  // also makes its unit the active one
  void DeleteTexture(unsigned& handle);
  void UseProgram(unsigned handle);
  void DeleteProgram(unsigned handle);
  void BindVertices(unsigned vertexArray);
  void DeleteVertices(unsigned& vertexArray);

  // The picture that frames end in: sRGB where the encoding can be switched, so that cameras can draw right into it.
  RenderTexture& Screen(int width, int height);
  const RenderTexture* LastScreen() const { return screen.Get(); }
  void CopyScreenToWindow();
  // Corrects abilities.switchesEncoding. Call this before the first picture of a window.
  void FindOutHowTheWindowCopies();
  // True when the driver unpacks ASTC textures instead of the card.
  bool FindOutWhoUnpacksAstc();

  enum class Colors { Linear, AsShown };
  void SetTarget(RenderTexture* target, Colors colors = Colors::Linear);
  void SetDepthTarget(unsigned frame, int size);
  RenderTexture* Target() const { return target.Get(); }
  Colors TargetColors() const { return colors; }
  void RestoreTarget();                   // for after another framebuffer was bound briefly
  void Clear(std::optional<Vec4> color);  // and always the depth
  void EndTarget();                       // copies the drawing to its texture, and drops the depth

  void Apply(const RenderState& state, bool mirrored);
  void SetScissor(const std::optional<Rect>& pixels);  // from the bottom left
  void DrawPart(const Mesh& mesh, const MeshPart& part, int instances);
  // Implements LeaveGpuWhenIdle.
  void LetRest(Mesh& mesh);
  void FreeResting();  // once a frame
  void BringBack(Mesh& mesh);
  void Finish();

  Abilities abilities;
  bool allowsAnisotropy = true;
  DrawCounts counts;
  PixelReads reads;
  const std::shared_ptr<SideContext> side;

 private:
  static constexpr int UnitCount = 32, ChangeUnit = UnitCount - 1;
  void ReadAbilities(DeviceFacts& facts);
  void Activate(int unit);
  void SetEncoding(bool encodes);
  void SetDepthWriting(bool writes);

  struct Resting {
    Ref<Mesh> mesh;
    int drawnInFrame;
  };

  std::unordered_map<unsigned, Resting> resting;  // registered meshes that are still on the GPU, by their vertex arrays
  Owned<RenderTexture> screen;
  Ref<RenderTexture> target;
  Colors colors = Colors::Linear;
  std::array<unsigned, UnitCount> bound{};
  int activeUnit = 0;
  unsigned program = 0, vertices = 0, drawFrame = 0;
  RenderState state{.test = RenderState::TestOff, .cull = RenderState::CullNone};
  bool isMirrored = false, isEncoding = true, isScissored = false;
};

}  // namespace engine
