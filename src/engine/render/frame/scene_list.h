#pragma once

#include <array>
#include <deque>
#include <optional>
#include <span>
#include <vector>

#include "engine/render/frame/frame_data.h"
#include "engine/render/frame/line_bands.h"
#include "engine/render/frame/mesh_drawer.h"

namespace engine {

class Camera;
class DetailGroup;
class Renderer;
class ShadowMap;
class SkinnedRenderer;
struct Draw;
struct StageLists;

// The draw calls of one camera, in drawing order.
class SceneList {
 public:
  // Sort key that puts equal paints next to each other, so that the GPU's state changes rarely.
  struct Paint {
    ObjectId shader = 0;
    std::uint64_t keywords = 0;
    Geometry geometry = Geometry::Plain;
    ObjectId material = 0;
    auto operator<=>(const Paint&) const = default;
  };
  struct Entry {
    int queue, order;
    int ring;  // distance class. Within one, solid things are sorted by `paint`
    Paint paint;
    float depth;
    std::uint64_t age;  // breaks ties, so that equal things do not flicker
    std::uint32_t call;
    auto operator<=>(const Entry&) const = default;
  };

  void BeginFrame(double time) {
    now = time;
    looksAround = false;
    data.Clear();
  }
  void Gather(const Camera& camera, std::span<const Draw> draws, ShadowMap* shadows);
  int PoseBodies();  // sends bones, instances and lines to the GPU; gives the number of bodies

  bool looksAround = false;  // also lists what the camera would see if it turned
  std::vector<DrawCall> calls;
  std::vector<Entry> solid, blended, casters;

 private:
  struct Sight {
    bool seen, casts;
    float distance;  // squared
  };
  struct Body {
    const SkinnedRenderer* renderer;
    std::size_t firstCall, endCall;
  };

  struct Fading {
    Renderer* renderer;
    float share;
  };

  void ListInSight();
  void ChooseDetail(const StageLists& lists);
  bool CrossFade(DetailGroup& group, std::optional<int> chosen);
  void AddFading();
  Sight Look(const Bounds& bounds, bool castsShadows, bool cull);
  void AddRenderer(Renderer& renderer, const Bounds& bounds);
  void AddSlots(const Renderer& renderer, DrawCall call, std::span<const MeshPart> parts, const Sight& sight);
  void AddDraw(const Draw& draw, std::uint64_t age);
  void AddInstances(const Draw& draw, DrawCall call, const Sight& sight, std::uint64_t age);
  void AddCall(const DrawCall& call, const Sight& sight, int order, std::uint64_t age);

  const Camera* camera = nullptr;
  ShadowMap* shadows = nullptr;
  Vec3 eye{0};
  std::array<Plane, 6> frustum;
  std::uint64_t view = 0;                          // increases with every Gather
  std::uint64_t mainView = 0, mainViewBefore = 0;  // its last two values for the main camera
  double now = 0;
  std::vector<Fading> fading;
  std::deque<Values> fadeBlocks;
  std::vector<const StageLists*> inSight;
  std::vector<Body> bodies;
  std::vector<std::span<const Vec4>> instanceValues;
  FrameData data;
  LineBands lines;
};

}  // namespace engine
