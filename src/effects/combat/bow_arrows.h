#pragma once

#include <optional>
#include <vector>

#include "effects/skills/effect_frame.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"

namespace orvessa {

// Arrows that fly, and stick for a while in whom they hit. Each is three lines from a small pool.
class BowArrows {
 public:
  static constexpr int MinimumRenderers = 8, MaximumRenderers = 48, MaximumArrows = 24;

  explicit BowArrows(int rendererBudget);

  // For the blow of somebody with a bow. It lands at the cue's time.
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
    // The tip and the direction, so many seconds after it has landed; before that they are negative.
    Ray At(double landed) const;

    CombatCue cue;
    Vec3 origin, direction;
    Ref<SceneObject> target;           // never set: it had no avatar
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
