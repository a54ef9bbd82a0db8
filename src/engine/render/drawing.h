#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/camera.h"
#include "engine/render/drawing_settings.h"
#include "engine/render/pass.h"
#include "engine/render/statistics.h"
#include "runtime/event.h"

namespace engine {

class Display;
class FramePainter;
class Gpu;
class Stage;
struct DeviceFacts;

// One part of a mesh, in this frame only.
struct Draw {
  static constexpr std::size_t MostInstances = 128;

  Ref<Mesh> mesh{};
  int part = 0;
  Ref<Material> material{};
  Mat4 place{1};
  int layer = 0;
  Ref<Camera> camera{};  // never set: all of them
  Values block{};
  std::vector<Mat4> instances{};  // each lies at `place` times its matrix; `instance` values are arrays in the block
  bool castsShadows = false, receivesShadows = true;
};

class Drawing {
 public:
  // Adds what the GPU says to the facts.
  Drawing(const Display& display, DeviceFacts& facts, FrameTimings& timings);
  ~Drawing();

  // Can be called from any callback of the frame. The draw is copied into reused memory, so callers that keep their
  // Draw allocate nothing.
  void Add(const Draw& draw);
  // Passes run by ascending order, those of equal order as they were added. Exceptions are logged, and the other passes
  // go on.
  [[nodiscard]] Subscription AddPass(PassPoint point, int order, std::function<void(Pass&)> draw);
  void SwitchGlobal(std::string_view keyword, bool on);
  const std::vector<std::string>& GlobalKeywords() const { return keywords; }

  Surroundings surroundings;
  Values globals;
  Quality quality;
  PictureSettings picture;
  OldScreen oldScreen;
  Statistics statistics;
  // Returns the texture with the glyphs of all draw lists. Set by the engine.
  std::function<Ref<Texture>()> fontAtlas;
  // For runs that nobody watches: the screen keeps its picture. Cameras still find out what they see.
  bool skipsScreen = false;
  // Set while something opaque covers the whole screen. The cameras then draw nothing on it, but prepare what they will
  // need, a little in each frame, so that no frame is held up when they are visible again.
  bool isCovered = false;
  bool IsReady() const;

  // Called by the frame loop.
  void DrawFrame(double time);
  void EndFrame();  // when the timings are complete

 private:
  FrameTimings& timings;
  std::vector<std::string> keywords;
  std::unique_ptr<Gpu> gpu;  // none without graphics
  std::unique_ptr<Stage> stage;
  std::unique_ptr<FramePainter> painter;
};

}  // namespace engine
