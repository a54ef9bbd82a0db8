#pragma once

#include <optional>
#include <vector>

#include "effects/skills/effect_frame.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"

namespace orvessa {

// Arrows that fly, and remain in their target for a while. Each consists of three lines from a small pool.
class BowArrows {
 public:
  static constexpr int MinimumRenderers = 8, MaximumRenderers = 48, MaximumArrows = 24;

  explicit BowArrows(int rendererBudget);

  // Launches an arrow for an attack with a bow. It lands at the cue's time.
  bool LaunchArrow(const CombatCue& cue, const EffectFrame& frame);
  void DrawArrows(const EffectFrame& frame, const ViewportTest& viewport, Vec3 player);

  bool ShaderReady() const { return bool(material); }
  int RendererBudget() const { return rendererBudget; }
  int AllocatedRenderers() const { return int(lines.size()); }
  int ActiveRenderers() const { return used; }
  int ActiveArrows() const { return int(arrows.size()); }
  const LineRenderer& Line(int slot) const { return *lines[slot].renderer; }

 private:
  struct BowArrow {
    // Returns the tip and the direction. `landed` counts the seconds since the impact, and is negative before it.
    Ray At(double landed) const;

    CombatCue cue;
    Vec3 origin, direction;
    Ref<SceneObject> target;           // unset when the target had no avatar
    Vec3 localImpact, localDirection;  // in the target's space
    float flight;
  };
  struct Slot {
    Owned<SceneObject> object;
    Ref<LineRenderer> renderer;
  };

  void Draw(const Ray& arrow, float alpha, int layer);
  void Segment(int layer, Vec3 from, Vec3 to, Color color, float width);

  const int rendererBudget;
  Owned<Material> material;
  Values properties;
  std::vector<BowArrow> arrows;  // the oldest first
  std::vector<Slot> lines;
  int used = 0;
};

}  // namespace orvessa
