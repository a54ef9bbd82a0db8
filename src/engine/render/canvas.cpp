/*
 * Redirects the GPU to a render texture for the lifetime of a canvas and draws pictures or meshes
 * into it. Picture chooses how many texels to average per pixel, going through smaller textures if
 * needed; Average fills in the material and Draw issues the mesh. Canvases nest like scopes: the
 * one opened last has to be closed before an earlier one draws again. Without a GPU the drawing
 * calls do nothing.
 */
#include "engine/render/canvas.h"

#include "engine/render/frame/mesh_drawer.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gpu.h"
#include "runtime/action.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

const PropertyId PictureId("_Picture"), FromId("_From"), TapsId("_Taps"), TintId("_Tint"), SourceBlendId("_SrcBlend"),
    DestinationBlendId("_DstBlend");

// Most texels averaged per pixel in one direction. Pictures that shrink more are first drawn into a smaller one.
constexpr float MostTaps = 16;

Vec2 SizeOf(const Texture& texture) { return {texture.Width(), texture.Height()}; }

}  // namespace

Canvas::Canvas(RenderTexture& texture, std::optional<Vec4> clear) : target(texture) {
  RequireMainThread("Drawing on a canvas");
  if (!target) throw ArgumentError("The target is destroyed", "target");
  texture.MakeContents();
  Gpu* gpu = Gpu::Current();
  if (!gpu) return;
  earlier = gpu->Target();
  earlierWasAsShown = gpu->TargetColors() == Gpu::Colors::AsShown;
  gpu->SetTarget(&texture);
  gpu->Clear(clear);
}

Canvas::~Canvas() {
  Gpu* gpu = Gpu::Current();
  if (!gpu) return;
  // A canvas whose target is no longer the current one must not end somebody else's target.
  if (gpu->Target() == target.Get()) gpu->EndTarget();
  gpu->SetTarget(earlier && earlier->HasContents() ? earlier.Get() : nullptr,
                 earlierWasAsShown ? Gpu::Colors::AsShown : Gpu::Colors::Linear);
}

void Canvas::Picture(const Texture& source, Rect to, Rect from, Vec4 tint) {
  if (source.Options().layers > 0) throw ArgumentError("An array is no picture: copy a layer of it", "source");
  if (&source == target.Get()) throw ArgumentError("A target cannot be drawn into itself", "source");
  if (!Gpu::Current() || source.IsDying() || to.IsEmpty()) return;

  // The size of `from` may be negative, which mirrors the picture, so only its magnitude counts
  // here.
  const Vec2 texels = glm::abs(from.Size()) * SizeOf(source), pixels = glm::max(to.Size(), 1.0f);
  // The small subtraction absorbs rounding: 200 texels on 100 pixels must give 2 taps, not 3
  // because of 2.0000001.
  const Vec2 taps = glm::max(glm::ceil(texels / pixels - 0.001f), 1.0f);
  if (std::max(taps.x, taps.y) > MostTaps) {
    // From 4096 texels to 64 pixels would take 64 taps. A step of 16 taps gives 256 pixels, and
    // the call below then needs only 4.
    const Vec2 size = glm::min(glm::ceil(texels / glm::min(taps, MostTaps)), SizeOf(source));
    const Owned<RenderTexture> smaller = RenderTexture::Create({.name = "Shrunk",
                                                                .width = std::max(1, TruncateTo<int>(size.x)),
                                                                .height = std::max(1, TruncateTo<int>(size.y)),
                                                                .format = TextureFormat::RgbaHalf,
                                                                .depth = false});
    {
      // This step copies colour and alpha unblended and untinted, so that tint and blending apply
      // once, in the last step. The scope must close before the next call, or Draw would find the
      // wrong target and throw.
      Canvas step(*smaller, Vec4(0));
      step.blends = false;
      step.Average(source, {0, 0, SizeOf(*smaller).x, SizeOf(*smaller).y}, from, Vec4(1), glm::min(taps, MostTaps));
    }
    return Picture(*smaller, to, {0, 0, 1, 1}, tint);
  }
  Average(source, to, from, tint, taps);
}

void Canvas::Average(const Texture& source, Rect to, Rect from, Vec4 tint, Vec2 taps) {
  Material& material = Stage::Current().Own(OwnShader::CanvasPicture);
  material.values.Set(PictureId, const_cast<Texture&>(source));
  material.values.Set(FromId, Vec4(from.Position(), from.Size()));
  // The second pair is the distance between taps in u and v: a whole picture on 100 pixels with 4
  // taps gives 0.0025.
  material.values.Set(TapsId, Vec4(taps, from.Size() / glm::max(to.Size(), 1.0f) / taps));
  material.values.Set(TintId, tint);
  material.values.Set(SourceBlendId, blends ? RenderState::BlendSourceAlpha : RenderState::BlendOne);
  material.values.Set(DestinationBlendId, blends ? RenderState::BlendRestOfSourceAlpha : RenderState::BlendZero);
  // Maps pixels to clip space, where y points up, hence the negated center.y below. On a target
  // 200 wide, x from 50 to 150 becomes center 0 and size 1.
  const Vec2 center = to.Center() / SizeOf(*target) * 2.0f - 1.0f, size = to.Size() / SizeOf(*target) * 2.0f;
  Draw(Stage::Current().Quad(), material, Place({{center.x, -center.y, 0}, {}, {size, 1}}));
}

void Canvas::Draw(const Mesh& mesh, const Material& material, const Mat4& toClip, int part) {
  CheckMainThread("Drawing on a canvas");
  MeshDrawer* drawer = MeshDrawer::Current();
  if (!drawer) return;
  if (Gpu::Current()->Target() != &*target) throw InvalidOperationError("A later canvas is still open");
  if (!target->HasContents()) Gpu::Current()->SetTarget(target.Get());
  const ViewValues earlierView = drawer->View();
  // Restores the drawer's view even when drawing throws.
  const AtExit restore([&] { drawer->SetView(earlierView); });
  // Uses the mesh's own space as the world and `toClip` as the camera, so normals and light are in that space.
  ViewValues view = drawer->PlainView(target->Width(), target->Height());
  view.viewProjection = toClip;
  drawer->SetView(view);
  drawer->DrawAlone(mesh, material, Mat4(1), part);
}

}  // namespace engine
