#pragma once

#include <cstdint>
#include <vector>

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace orvessa {

// Hides the heavy renderers of a piece of the world while they are far away for their size. Main thread.
class WorldDetailCulling : public Component {
 public:
  static constexpr int DenseTriangles = 1500;
  static constexpr float RadiusFactor = 30, MinimumDistance = 30;
  static constexpr double Interval = 0.2;
  static inline bool enabled = true;

  // Adds the component; the distances are measured from where the renderers stand now.
  static void Apply(SceneObject& root);
  static std::int64_t Triangles(const Mesh& mesh);
  // Updates all running components. Returns the number of renderers that are hidden for their distance.
  static int CheckAll(Vec3 eye);

  int Check(Vec3 eye);
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Entry {
    Ref<Renderer> renderer;
    Vec3 center;
    float distanceSquared;
    bool hidden = false;
  };
  std::vector<Entry> entries;
};

}  // namespace orvessa
