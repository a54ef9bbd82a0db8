/*
 * Paint sorts the cameras, paints each into its own target or into a picture shared by those on
 * the screen, brings that picture to the screen and runs the screen's passes. The current
 * `surface` links these steps: PaintCamera and Paint fill it in, and EnterSurface binds and clears
 * it when the first thing is drawn. Passes are foreign code that may destroy cameras and targets,
 * so the surface holds references that are checked again after they ran.
 */
#include "engine/render/frame/frame_painter.h"

#include <algorithm>
#include <climits>
#include <glm/ext/matrix_clip_space.hpp>

#include "engine/device/device_facts.h"
#include "engine/render/display.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/scene/scene_object.h"
#include "runtime/action.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

const PropertyId PictureId("_Picture"), ToneId("_Tone"), FilterId("_Filter"), MixerId("_Mixer");
const Vec4 Black(0, 0, 0, 1);
constexpr float SmallestScale = 0.1f, LargestScale = 2;
constexpr float ShortestFog = 0.001f;

void SetPictureSettings(Values& values, const PictureSettings& settings) {
  constexpr float LowestLift = -0.99f;
  // Turns the settings into factors: an exposure of 1 gives 2, a contrast of 20 gives 1.2, a
  // saturation of -100 gives 0 and a shadow lift of 1 gives 0.5. The limit on the lift keeps the
  // divisor at 0.01 or more.
  values.Set(ToneId, Vec4(std::exp2(settings.exposure), 1 + settings.contrast / 100, 1 + settings.saturation / 100,
                          1 / (1 + std::max(settings.shadowLift, LowestLift))));
  values.Set(FilterId, Vec4(settings.filter, 1));
  values.Set(MixerId, Mat4(settings.mixer));
}

// A camera's own surroundings replace the general ones as a whole; the two are not mixed.
const Surroundings& Around(const Camera& camera, const Drawing& drawing) {
  return camera.surroundings ? *camera.surroundings : drawing.surroundings;
}

}  // namespace

// Members are built in the order of their declaration, and `rehearsal` comes before `drawer`. Its
// constructor may therefore keep the reference to the drawer, but not use it.
FramePainter::FramePainter(Gpu& gpu, const Drawing& drawing, const Display& display, FrameTimings& timings)
    : rehearsal(gpu, drawer),
      gpu(gpu),
      drawing(drawing),
      display(display),
      timings(timings),
      drawer(gpu, drawing),
      listDrawer(gpu, drawer, drawing),
      shadows(gpu) {}

void FramePainter::Add(const Draw& draw) {
  if (drawCount == draws.size()) draws.emplace_back();
  // Assigning to an entry of an earlier frame lets its vectors reuse their memory.
  draws[drawCount++] = draw;
}

Subscription FramePainter::AddPass(PassPoint point, int order, std::function<void(Pass&)> draw) {
  return passes[{point, order}].Subscribe(std::move(draw));
}

void FramePainter::Paint(double time) {
  if (drawing.statistics.measuresGpu && gpu.abilities.timers) timer.Begin();
  // Runs on every way out, also after an exception. Otherwise the draws of this frame would appear
  // again in the next one, and the GPU query would stay open.
  const AtExit end([&] {
    drawCount = 0;
    surface = {};
    gpu.SetTarget(nullptr);
    timer.End();
  });
  drawer.time = time;
  gpu.allowsAnisotropy = drawing.quality.anisotropy;
  list.BeginFrame(time);
  rehearsal.BeginFrame(drawing.isCovered);
  if (!WantsShadows()) shadows.Free();
  ListCameras();

  // Has to be known before the first camera is painted, since it helps to choose the picture. The
  // settings apply to the whole picture, so one camera that wants them is enough.
  const bool withSettings = drawing.picture.on && std::ranges::any_of(cameras, [](const Ref<Camera>& camera) {
                              return camera->DrawsOnScreen() && camera->picture;
                            });
  const bool skipsScreen = drawing.skipsScreen || display.isMinimised;
  RenderTexture& screen = gpu.Screen(display.Width(), display.Height());
  RenderTexture* picture = nullptr;
  for (const Ref<Camera>& camera : cameras) {
    if (!camera || !camera->IsRunning()) continue;  // a pass may have destroyed or stopped it
    if (camera->target) {
      PaintCamera(*camera, *camera->target, true);
    } else if (skipsScreen) {
      // Gathers without draws or shadows, and paints nothing. Cameras with a target of their own
      // took the branch above and are painted even now.
      list.Gather(*camera, {}, nullptr);
    } else if (camera->DrawsOnScreen()) {
      const bool isFirst = !picture;
      // The first camera on the screen chooses the picture, and the later ones draw into the same
      // one.
      if (isFirst) picture = &ChoosePicture(screen, withSettings);
      PaintCamera(*camera, *picture, isFirst);
    }
  }
  if (!cameras.empty()) ++Stage::Current().pictures;
  if (skipsScreen) return;

  const auto measure = timings.Measure(FrameStep::Drawing);
  if (picture && picture != &screen) FinishPicture(*picture, screen, withSettings);
  // If a camera has drawn, the screen already holds its picture and must not be cleared. If none
  // has, it becomes black, at the latest by the EnterSurface below when no pass draws.
  surface = {.target = screen, .clear = Black, .begun = picture != nullptr};
  RunPasses(PassPoint::Screen);
  if (!surface.begun) EnterSurface();
}

void FramePainter::ListCameras() {
  cameras.clear();
  for (Camera* camera : Stage::Current().cameras)
    if (camera->target || camera->DrawsOnScreen()) cameras.push_back(camera);
  std::ranges::sort(cameras, {}, [](const Ref<Camera>& camera) {
    // False sorts before true, so cameras that draw only into a target come first, and those on
    // the screen can show the result in the same frame. The id settles equal orders, which keeps
    // the sequence the same from frame to frame.
    return std::tuple(camera->DrawsOnScreen(), camera->order, camera.Id());
  });
}

// Chooses the picture that the cameras draw into: the screen itself, if their picture needs no scaling or effects.
RenderTexture& FramePainter::ChoosePicture(RenderTexture& screen, bool withSettings) {
  const Quality& quality = drawing.quality;
  // std::clamp would let NaN through, so it is caught first. A side of 1920 at a scale of 0.5
  // becomes 960; a scale of 5 counts as 2.
  const float scale =
      std::isnan(quality.renderScale) ? 1 : std::clamp(quality.renderScale, SmallestScale, LargestScale);
  const auto scaled = [&](int side) {
    return Clamp(RoundTo<int>(side * scale), 1, Stage::Current().facts.maxTextureSize);
  };
  const int width = scaled(screen.Width()), height = scaled(screen.Height()), samples = std::max(1, quality.samples);
  if (gpu.abilities.switchesEncoding && width == screen.Width() && height == screen.Height() && samples == 1 &&
      !withSettings && !quality.smoothEdges && !quality.sharpen) {
    scaledPicture.Reset();
    return screen;
  }
  if (!scaledPicture || scaledPicture->Width() != width || scaledPicture->Height() != height ||
      scaledPicture->Target().samples != samples) {
    // Lets go of the old picture before the new one is created, so that the two need not exist
    // side by side.
    scaledPicture.Reset();
    scaledPicture = RenderTexture::Create({.name = "Picture", .width = width, .height = height, .samples = samples});
  }
  return *scaledPicture;
}

bool FramePainter::WantsShadows() const {
  const Surroundings::Sun& sun = drawing.surroundings.sun;
  return sun.on && sun.castsShadows && sun.shadowStrength > 0 && drawing.quality.shadowDistance > 0;
}

// Runs the passes before the camera, gathers what it sees, poses bodies, and paints shadows before
// the scene that uses them. If a pass destroys the camera, the rest is left out, but a target that
// still exists is cleared all the same.
void FramePainter::PaintCamera(Camera& camera, RenderTexture& target, bool isFirst) {
  // Without a colour of its own, a later camera on the screen draws over the earlier ones.
  surface = {.target = target, .camera = camera, .clear = isFirst ? camera.clear.value_or(Black) : camera.clear};
  {
    const auto measure = timings.Measure(FrameStep::Drawing);
    RunPasses(PassPoint::BeforeCamera);
  }
  if (surface.camera && surface.target) {
    // Set anew for each camera: one with a target of its own is painted as usual while the screen
    // is covered.
    rehearsal.isUnseen = list.looksAround = drawing.isCovered && camera.DrawsOnScreen();
    // The shadows belong to the sun of the general surroundings, so a camera with its own
    // surroundings gets none.
    const bool withShadows = camera.shadows && !camera.surroundings && WantsShadows();
    {
      const auto measure = timings.Measure(FrameStep::Culling);
      // The shadow map must be fitted to this camera first, because Gather is given it.
      if (withShadows)
        shadows.Fit(camera, drawing.surroundings.sun.rotation, drawing.quality.shadowDistance,
                    drawing.quality.shadowMap);
      list.Gather(camera, std::span(draws).first(drawCount), withShadows ? &shadows : nullptr);
    }
    {
      const auto measure = timings.Measure(FrameStep::Skinning);
      gpu.counts.skinned += list.PoseBodies();
    }
    const auto measure = timings.Measure(FrameStep::Drawing);
    PaintShadows(camera);
    PaintScene(camera);
    RunPasses(PassPoint::AfterCamera);
  }
  if (!surface.begun) EnterSurface();
  gpu.EndTarget();
}

// Needs a surface whose target still exists. The w of `cameraAndTime` is kept from the plain view
// when the position is filled in.
ViewValues FramePainter::ViewOf(const Camera& camera) const {
  ViewValues view = drawer.PlainView(surface.target->Width(), surface.target->Height(), camera.surroundings.get());
  view.viewProjection = camera.Projection() * camera.WorldToCamera();
  view.cameraAndTime = Vec4(camera.Owner().Position(), view.cameraAndTime.w);
  if (const Surroundings::Fog& fog = Around(camera, drawing).fog; fog.on) {
    view.screenAndFog.z = fog.start;
    // Stored as a factor, so that the shader can multiply: fog from 10 to 60 gives 0.02. Where the
    // end is not beyond the start, the shortest length avoids a division by 0.
    view.screenAndFog.w = 1 / std::max(fog.end - fog.start, ShortestFog);
  }
  if (surface.shadowed) shadows.Describe(view, drawing.surroundings.sun.shadowStrength);
  return view;
}

// Makes the surface the GPU's target, and sets its view. False: a pass has destroyed the target.
bool FramePainter::EnterSurface() {
  RenderTexture* target = surface.target.Get();
  if (!target) return false;
  // WasSet also holds for a camera that has died since, so its surface keeps linear colours. Only
  // passes on the screen, which never had a camera, draw colours as shown.
  const Gpu::Colors colors = surface.camera.WasSet() ? Gpu::Colors::Linear : Gpu::Colors::AsShown;
  if (gpu.Target() != target || gpu.TargetColors() != colors || !target->HasContents()) gpu.SetTarget(target, colors);
  // Clears only on the first entry. Later entries, after each pass or after the shadows, keep what
  // has been drawn and only set the view again.
  if (!std::exchange(surface.begun, true)) gpu.Clear(surface.clear);
  drawer.SetView(surface.camera ? ViewOf(*surface.camera) : drawer.PlainView(target->Width(), target->Height()));
  return true;
}

void FramePainter::PaintShadows(const Camera& camera) {
  // Leaves `shadowed` false, so that the view of the scene does not refer to a shadow map that was
  // not drawn for this camera.
  if (list.casters.empty()) return;
  ViewValues view = ViewOf(camera);
  view.viewProjection = shadows.Begin();
  drawer.SetView(view);
  PaintEntries(list.casters, DrawPurpose::Shadow);
  shadows.End();
  // Set only after the map is finished: the view used to draw the map must not describe it as a
  // source.
  surface.shadowed = true;
}

void FramePainter::PaintScene(const Camera& camera) {
  EnterSurface();
  PaintEntries(list.solid, DrawPurpose::Seen);
  // The sky follows the solid entries, which hide much of it, and precedes the blended ones, which
  // need it behind them.
  if (!camera.clear && Around(camera, drawing).sky) PaintSky(camera);
  PaintEntries(list.blended, DrawPurpose::Seen);
}

void FramePainter::PaintEntries(std::span<const SceneList::Entry> entries, DrawPurpose purpose) {
  drawer.BeginSeries();
  for (const SceneList::Entry& entry : entries) rehearsal.Draw(list.calls[entry.call], purpose);
  rehearsal.TryOut(purpose);
}

// Draws the sky at the greatest depth, with a perspective of its own that always contains its cube, whatever the
// camera's planes are.
void FramePainter::PaintSky(const Camera& camera) {
  constexpr float CubeSide = 100, Near = 1;
  const Vec2 shape = camera.HalfSizeAt(1);
  // Only the proportions come from the camera's shape; the height comes from its field of view. At
  // 90 degrees half the height is 1, and at 16:9 half the width is about 1.78.
  const Vec2 half = shape / shape.y * std::tan(glm::radians(camera.fieldOfView) / 2) * Near;
  const ViewValues scene = drawer.View();
  ViewValues view = scene;
  view.viewProjection = glm::frustumRH_NO(-half.x, half.x, -half.y, half.y, Near, CubeSide) * camera.WorldToCamera();
  drawer.SetView(view);

  const Mesh& cube = Stage::Current().Cube();
  const Mat4 place = Place({camera.Owner().Position(), {}, Vec3(CubeSide)});
  // Gives the whole sky a depth of 1, whatever its perspective yields. The range must be restored
  // below, or the blended entries would land at that depth too.
  glDepthRangef(1, 1);
  const DrawCall call{
      .mesh = &cube, .part = &cube.Parts()[0], .material = Around(camera, drawing).sky.Get(), .place = &place};
  drawer.BeginSeries();
  rehearsal.Draw(call, DrawPurpose::Sky);
  rehearsal.TryOut(DrawPurpose::Sky);
  glDepthRangef(0, 1);
  // The blended entries that follow need the scene's projection again.
  drawer.SetView(scene);
}

void FramePainter::FinishPicture(RenderTexture& picture, RenderTexture& screen, bool withSettings) {
  Material& material = Stage::Current().Own(OwnShader::FinishPicture);
  material.values.Set(PictureId, picture);
  SetPictureSettings(material.values, drawing.picture);
  // The material is kept between frames, so each keyword is set every time, off as well as on.
  material.Switch("SETTINGS", withSettings);
  material.Switch("SMOOTH", drawing.quality.smoothEdges);
  material.Switch("SHARPEN", drawing.quality.sharpen);
  material.Switch("ENCODE", screen.Options().linear);
  gpu.SetTarget(&screen);
  const auto discard = [](GLenum attachment) { glInvalidateFramebuffer(GL_FRAMEBUFFER, 1, &attachment); };
  if (drawing.oldScreen.discardsColor) discard(GL_COLOR_ATTACHMENT0);
  if (drawing.oldScreen.depth != OldScreen::Depth::Loaded) discard(GL_DEPTH_ATTACHMENT);
  if (drawing.oldScreen.depth == OldScreen::Depth::Cleared) gpu.Clear(std::nullopt);
  drawer.DrawAlone(Stage::Current().Quad(), material, Mat4(1), 0);
  gpu.EndTarget();
}

void FramePainter::RunPasses(PassPoint point) {
  // The map is sorted by point, then order, so INT_MIN finds the first entry of the point. A pass
  // may add others meanwhile: insertion leaves map iterators valid, and an entry with a higher
  // order at this point still runs.
  for (auto at = passes.lower_bound({point, INT_MIN}); at != passes.end() && at->first.first == point; ++at) {
    // Checked before each entry, since the one before may have destroyed either. A surface that
    // never had a camera goes on without one.
    if (!surface.target || (surface.camera.WasSet() && !surface.camera)) return;
    Pass pass(*this, surface.camera.Get(), surface.target->Width(), surface.target->Height());
    at->second.Raise(pass);
  }
}

void Pass::Draw(const Mesh& mesh, const Material& material, const Mat4& place, int part) {
  // Entering at each draw lets a pass that draws nothing leave the target unbound, and drops the
  // draw if the target is gone.
  if (painter.EnterSurface()) painter.drawer.DrawAlone(mesh, material, place, part, camera && IsMirroring(place));
}

void Pass::Draw(const DrawList& list) {
  if (painter.EnterSurface()) painter.listDrawer.Draw(list, painter.surface.target->Height());
}

}  // namespace engine
