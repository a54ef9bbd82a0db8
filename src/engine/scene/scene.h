#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "engine/scene/scene_object.h"

namespace engine {

class Camera;

/// The scene of an engine: its root objects, and the lists by which components are called.
class Scene {
 public:
  Scene() = default;
  Scene(const Scene&) = delete;
  Scene& operator=(const Scene&) = delete;

  /// Set by whoever builds that camera; may be empty at any time.
  Ref<Camera> mainCamera;
  /// Called before each OnGui. Set by the GUI.
  std::function<void()> beforeOnGui;

  /// Valid until the roots change.
  std::span<SceneObject* const> Roots() const { return roots; }
  /// Collects the components of type T from all objects; empties the list first.
  template <class T>
  void Collect(std::vector<T*>& found, Include which) const {
    found.clear();
    for (const SceneObject* root : roots) root->Append(found, which);
  }

  /// Calls the components that run at this moment, by Order and then by age. `state` is for Pause and Focus.
  void Run(FramePass pass, bool state = false);
  /// Destroys all objects, the newest root first.
  void Clear();

 private:
  friend class Component;
  friend class SceneObject;

  struct Entry {
    int order;
    Ref<Component> component;

    auto operator<=>(const Entry&) const = default;
  };
  struct PassList {
    std::vector<Entry> entries, joining;
    bool hasLeavers = false;
  };

  void Enlist(Component& component);
  void Tidy(FramePass pass);

  std::vector<SceneObject*> roots;
  std::array<PassList, FramePassCount> passes;
  std::vector<Entry> merged;
};

}  // namespace engine
