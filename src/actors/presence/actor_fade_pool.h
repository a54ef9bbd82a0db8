#pragma once

#include <functional>
#include <vector>

#include "engine/engine.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Fades avatars in and out, and keeps them translucent. While an avatar fades, all its renderers use one shared
// material, and their blocks hold the properties of the original ones. Without that shader, or with too many fades,
// changes happen at once.
class ActorFadePool {
 public:
  static constexpr float FadeInSeconds = 0.35f, FadeOutSeconds = 0.4f, TranslucentSeconds = 0.3f;
  static constexpr int MaximumFades = 48;
  static constexpr int RescanFrames = 4, HoldRescanFrames = 30;  // to find newly worn parts

  explicit ActorFadePool(Engine& engine) : engine(engine) {}
  ~ActorFadePool() { FinishAll(); }

  void FadeIn(SceneObject& avatar);
  // `completed` runs in every case: at the end, when the fade is cut short, or at once.
  void FadeOut(SceneObject& avatar, Action completed);
  void SetTranslucent(SceneObject& avatar, float alpha);
  void ClearTranslucent(SceneObject& avatar);
  void Cancel(const SceneObject& avatar);
  void FinishAll();
  // Once a frame.
  void Step();
  int Active() const { return int(active.size()); }

  // Called when an avatar's own materials are replaced, and when they are restored. Optional.
  std::function<void(SceneObject& avatar, bool fading)> fadingChanged;

 private:
  struct Part {
    Ref<Renderer> renderer;
    std::vector<Ref<Material>> originals;
  };
  struct Entry {
    Ref<SceneObject> avatar;
    std::vector<Part> parts{};
    double started = 0;
    float duration = 0, from = 0, to = 0, alpha = 0;
    int scanned = 0;
    Action completed{};

    bool IsOut() const { return to == 0; }
  };

  Material* FadeMaterial();
  Entry* Find(const SceneObject& avatar);
  Entry* Begin(SceneObject& avatar, float alpha);
  void Aim(Entry& entry, float to, float seconds) const;
  void Adopt(Entry& entry);
  void WriteAlpha(const Entry& entry);
  bool Wears(const Part& part) const;
  void Restore(Part& part);
  void Finish(std::size_t index);

  Engine& engine;
  Owned<Material> material;
  bool shaderMissing = false;
  std::vector<Entry> active;
  std::vector<Renderer*> found;  // `found` and `block` are kept only to avoid allocations
  Values block;
};

}  // namespace orvessa
