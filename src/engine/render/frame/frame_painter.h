#pragma once

#include <map>
#include <optional>
#include <span>
#include <vector>

#include "engine/render/drawing.h"
#include "engine/render/frame/frame_timer.h"
#include "engine/render/frame/list_drawer.h"
#include "engine/render/frame/mesh_drawer.h"
#include "engine/render/frame/rehearsal.h"
#include "engine/render/frame/scene_list.h"
#include "engine/render/frame/shadow_map.h"

namespace engine {

// Draws a frame: the cameras, the transfer of their picture to the screen, and the passes on the screen.
class FramePainter {
 public:
  FramePainter(Gpu& gpu, const Drawing& drawing, const Display& display, FrameTimings& timings);

  void Add(const Draw& draw);
  Subscription AddPass(PassPoint point, int order, std::function<void(Pass&)> draw);
  void Paint(double time);
  FrameTimer timer;
  Rehearsal rehearsal;

 private:
  friend class Pass;
  // The surface that a camera or a pass draws on. Its target is bound only when something is drawn, at the latest by
  // the camera.
  struct Surface {
    Ref<RenderTexture> target;
    Ref<Camera> camera;
    std::optional<Vec4> clear;
    bool begun = false, shadowed = false;
  };

  void ListCameras();
  RenderTexture& ChoosePicture(RenderTexture& screen, bool withSettings);
  void PaintCamera(Camera& camera, RenderTexture& target, bool isFirst);
  void PaintShadows(const Camera& camera);
  void PaintScene(const Camera& camera);
  void PaintSky(const Camera& camera);
  void PaintEntries(std::span<const SceneList::Entry> entries, DrawPurpose purpose);
  void FinishPicture(RenderTexture& picture, RenderTexture& screen, bool withSettings);
  void RunPasses(PassPoint point);
  bool EnterSurface();
  ViewValues ViewOf(const Camera& camera) const;
  bool WantsShadows() const;

  Gpu& gpu;
  const Drawing& drawing;
  const Display& display;
  FrameTimings& timings;
  MeshDrawer drawer;
  ListDrawer listDrawer;
  ShadowMap shadows;
  SceneList list;
  Owned<RenderTexture> scaledPicture;
  std::map<std::pair<PassPoint, int>, Event<Pass&>> passes;
  std::vector<Draw> draws;  // only `drawCount` of them count: the others keep their memory
  std::size_t drawCount = 0;
  std::vector<Ref<Camera>> cameras;
  Surface surface;
};

}  // namespace engine
