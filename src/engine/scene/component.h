#pragma once

#include <cstdint>
#include <type_traits>

#include "engine/scene/object.h"
#include "runtime/task.h"

namespace engine {

class CloneMap;
class SceneObject;

/// The rounds in which the scene calls its running components.
enum class FramePass : std::uint8_t { Update, Animate, LateUpdate, Interface, Gui, Pause, Focus };
inline constexpr int FramePassCount = 7;

/// Behaviour on a scene object, made by SceneObject::Add. Override what you need as public members: Add sees at
/// compile time what is overridden, and the rest costs nothing per frame. What a callback throws is logged.
class Component : public Object, public MainTasks {
 public:
  /// Components with a lower order are called first in every pass. Late updates that write bones use -10, the camera's
  /// 10, those that draw 20.
  static constexpr int Order = 0;

  /// The object that it belongs to. Available from OnCreate on, not in the constructor.
  SceneObject& Owner() const {
    if (!ownerObject) ThrowNoOwner();
    return *ownerObject;
  }
  bool IsEnabled() const { return life.enabled; }
  void SetEnabled(bool enabled);
  /// Enabled, and its object active in the scene.
  bool IsRunning() const { return life.running; }

  /// Adds a copy to `target` and returns it; null when this component is not copied. `map(ref)` returns the matching
  /// reference in the clone.
  virtual Component* CloneTo(SceneObject& /*target*/, const CloneMap& /*map*/) const { return nullptr; }

  /// Called inside Add, also on an inactive object.
  virtual void OnCreate() {}
  virtual void OnEnable() {}
  /// Called once, before its first callback of a frame and never inside Add.
  virtual void OnStart() {}
  virtual void OnUpdate() {}
  /// Called between updates and late updates, where clips pose their bones.
  virtual void OnAnimate() {}
  virtual void OnLateUpdate() {}
  virtual void OnInterface() {}
  virtual void OnGui() {}
  virtual void OnDisable() {}
  /// Called inside Destroy, even if the component never ran. Its coroutines have ended by then.
  virtual void OnDestroy() {}
  virtual void OnPause(bool /*paused*/) {}
  virtual void OnFocus(bool /*focused*/) {}
  /// Called inside a change of the object's pose or layer, so it may only take note of the change. Further changes of
  /// the pose do not call it until the pose has been read.
  virtual void OnMoved() {}

 protected:
  Component() = default;
  ~Component() override;

 private:
  friend class Scene;
  friend class SceneObject;

  struct Life {
    int order = 0;
    std::uint8_t passes = 0;    // bits: the passes whose callback it overrides
    std::uint8_t listedIn = 0;  // bits: the passes whose list holds it
    bool enabled = true, running = false, needsStart = false, created = false, finished = false;
  };

  static constexpr std::uint8_t Bit(FramePass pass) { return std::uint8_t(1u << unsigned(pass)); }

  template <class T>
  static constexpr Life LifeOf() {
    const auto own = []<class C, class... A>(void (C::*)(A...)) { return !std::is_same_v<C, Component>; };
    const auto bit = [&](auto callback, FramePass pass) { return own(callback) ? Bit(pass) : 0; };
    const int passes = bit(&T::OnUpdate, FramePass::Update) | bit(&T::OnAnimate, FramePass::Animate) |
                       bit(&T::OnLateUpdate, FramePass::LateUpdate) | bit(&T::OnInterface, FramePass::Interface) |
                       bit(&T::OnGui, FramePass::Gui) | bit(&T::OnPause, FramePass::Pause) |
                       bit(&T::OnFocus, FramePass::Focus);
    return {.order = T::Order, .passes = std::uint8_t(passes), .needsStart = own(&T::OnStart)};
  }

  void Dispose() final;
  [[noreturn]] static void ThrowNoOwner();
  std::uint8_t WantedPasses() const;
  void RefreshRunning();
  void RunPass(FramePass pass, bool state);
  void FinishLife();
  template <class F>
  void CallSafely(const char* callback, F call);
  void BeginLife(SceneObject& owner, Life initial);

  SceneObject* ownerObject = nullptr;
  Life life;
};

}  // namespace engine
