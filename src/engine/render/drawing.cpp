/*
 * Checks what callers hand in and passes it to a painter that exists only with graphics; without
 * one, draws are still checked but nothing is painted. DrawFrame comes first in a frame and
 * EndFrame after it, when the timings are complete: it gathers the figures and publishes those of
 * a frame whose GPU time is known.
 */
#include "engine/render/drawing.h"

#include <algorithm>

#include "engine/device/device_facts.h"
#include "engine/engine.h"
#include "engine/render/display.h"
#include "engine/render/frame/frame_painter.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gpu.h"
#include "engine/scene/scene_object.h"
#include "runtime/log.h"

namespace engine {
namespace {

// The formats that every OpenGL ES 3.2 supports. They also apply without graphics, so that content is accepted as on a
// device.
void SetFormats(DeviceFacts& facts) {
  using enum TextureFormat;
  facts.targets = {Rgba8, R8, RgbaHalf, RgHalf, RgbaFloat};
  facts.textures = facts.targets;
  facts.textures.insert({Etc2Rgba8, Astc4x4, Astc5x5, Astc6x6, Astc8x8});
  facts.maxTextureSize = LargestBitmapSide;
}

}  // namespace

Drawing::Drawing(const Display& display, DeviceFacts& facts, FrameTimings& timings)
    : statistics(timings), timings(timings) {
  // SetFormats assigns the lists instead of extending them, so it has to run before anything adds
  // to the facts.
  SetFormats(facts);
  stage = std::make_unique<Stage>(facts);
  if (display.Kind() == Graphics::None) return;
  gpu = std::make_unique<Gpu>(facts);
  stage->unpacksAstc = gpu->FindOutWhoUnpacksAstc();
  if (display.Kind() == Graphics::Window) gpu->FindOutHowTheWindowCopies();
  painter = std::make_unique<FramePainter>(*gpu, *this, display, timings);
}

Drawing::~Drawing() = default;

void Drawing::Add(const Draw& draw) {
  CheckMainThread("Adding a draw");
  if (draw.instances.size() > Draw::MostInstances) throw ArgumentError("A draw has 128 instances at most", "draw");
  if (draw.layer < 0 || draw.layer >= SceneObject::LayerCount) throw ArgumentError("No such layer", "draw");
  // Without a mesh only a negative part is refused. With one, the part must be below the number of
  // parts: a mesh of 2 accepts 0 and 1.
  if (draw.part < 0 || (draw.mesh && static_cast<std::size_t>(draw.part) >= draw.mesh->Parts().size()))
    throw ArgumentError("No such part", "draw");
  if (painter) painter->Add(draw);
}

Subscription Drawing::AddPass(PassPoint point, int order, std::function<void(Pass&)> draw) {
  RequireMainThread("Adding a pass");
  if (!draw) throw ArgumentError("A pass needs a function", "draw");
  // Without a painter the function is dropped, and the caller gets an empty subscription.
  return painter ? painter->AddPass(point, order, std::move(draw)) : Subscription();
}

void Drawing::SwitchGlobal(std::string_view keyword, bool on) {
  SwitchName(keywords, keyword, on);
  if (painter) painter->rehearsal.Expect(keyword);
}

bool Drawing::IsReady() const { return !painter || skipsScreen || painter->rehearsal.IsReady(); }

void Drawing::DrawFrame(double time) {
  if (!painter) return;
  gpu->reads.Poll();
  gpu->FreeResting();
  try {
    painter->Paint(time);
  } catch (const std::exception& error) {
    // A failure costs only the rest of this frame. Paint has already cleaned up through its AtExit
    // by the time the exception arrives here.
    LogException("[Drawing] The frame was not finished", error);
  }
}

void Drawing::EndFrame() {
  FrameFigures ended{timings.started, timings.frameMs, timings.mainThreadMs, timings.waitMs};
  for (int step = 0; step < FrameStepCount; ++step)
    ended.stepMs[step] = timings.Milliseconds(static_cast<FrameStep>(step));
  // Takes the counts and leaves zeros, so that the next frame counts afresh.
  if (gpu) ended.counts = std::exchange(gpu->counts, {});
  // While the GPU is behind there may be no complete frame; the statistics then keep the older
  // figures.
  if (const std::optional<FrameFigures> complete = painter ? painter->timer.Exchange(ended) : ended)
    static_cast<FrameFigures&>(statistics) = *complete;
}

}  // namespace engine
