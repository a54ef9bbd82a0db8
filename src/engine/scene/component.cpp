/*
 * Leads a component through its life. BeginLife ties it to its owner, RefreshRunning turns changes
 * of state into OnEnable and OnDisable, RunPass delivers the callbacks of a frame, and Dispose
 * ends it all. They share the flags in `life`, which are updated before the callbacks that may
 * call back into this class. Exceptions from callbacks are logged and go no further, so the caller
 * carries on.
 */
#include "engine/scene/component.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <typeinfo>

#include "engine/engine.h"
#include "engine/scene/scene.h"
#include "runtime/log.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

std::string ClassName(const Component& component) {
  const char* mangled = typeid(component).name();
  const std::unique_ptr<char, decltype(&std::free)> plain(abi::__cxa_demangle(mangled, nullptr, nullptr, nullptr),
                                                          &std::free);
  return plain ? plain.get() : mangled;
}

}  // namespace

Component::~Component() { StopTasks(); }

template <class F>
void Component::CallSafely(const char* callback, F call) {
  try {
    call();
  } catch (...) {
    LogException(Concat("[Scene] ", callback, " of ", ClassName(*this), " on '", ownerObject->name, "'"),
                 std::current_exception());
  }
}

void Component::ThrowNoOwner() { throw InvalidOperationError("A component has its object from OnCreate on"); }

void Component::BeginLife(SceneObject& owner, Life initial) {
  ownerObject = &owner;
  // Keeps a SetEnabled made before the component had an owner, which the assignment below would
  // overwrite.
  initial.enabled = life.enabled;
  life = initial;
  CallSafely("OnCreate", [this] { OnCreate(); });
  // Set only after OnCreate, so that enabling or disabling inside it changes just the flag, and
  // OnEnable cannot come before OnCreate has ended.
  life.created = true;
  RefreshRunning();
}

void Component::SetEnabled(bool enabled) {
  CheckMainThread("Enabling a component");
  life.enabled = enabled;
  RefreshRunning();
}

std::uint8_t Component::WantedPasses() const {
  if (!life.running) return 0;
  // OnStart is called from RunPass, so a component still waiting for it asks for both updates,
  // even if it uses neither.
  return life.passes | (life.needsStart ? Bit(FramePass::Update) | Bit(FramePass::LateUpdate) : 0);
}

void Component::RefreshRunning() {
  // `created` is tested first, because `ownerObject` is not set before BeginLife.
  const bool runs = life.created && life.enabled && !IsDying() && ownerObject->IsActiveInScene();
  if (runs == life.running) return;
  // Changed before the callback: if OnEnable disables the component, the nested call sees it
  // running and sends OnDisable.
  life.running = runs;
  Engine::Current().scene.Enlist(*this);
  if (runs) {
    CallSafely("OnEnable", [this] { OnEnable(); });
  } else {
    CallSafely("OnDisable", [this] { OnDisable(); });
  }
}

void Component::RunPass(FramePass pass, bool state) {
  if (life.needsStart && pass != FramePass::Pause && pass != FramePass::Focus) {
    // Cleared first, so OnStart is not repeated when it throws. Enlist then follows, since
    // WantedPasses may have shrunk.
    life.needsStart = false;
    Engine::Current().scene.Enlist(*this);
    CallSafely("OnStart", [this] { OnStart(); });
    // OnStart may have disabled the component, which then misses this pass.
    if (!life.running) return;
  }
  switch (pass) {
    case FramePass::Update: return CallSafely("OnUpdate", [this] { OnUpdate(); });
    case FramePass::Animate: return CallSafely("OnAnimate", [this] { OnAnimate(); });
    case FramePass::LateUpdate: return CallSafely("OnLateUpdate", [this] { OnLateUpdate(); });
    case FramePass::Interface: return CallSafely("OnInterface", [this] { OnInterface(); });
    case FramePass::Gui: Engine::Current().scene.beforeOnGui(); return CallSafely("OnGui", [this] { OnGui(); });
    case FramePass::Pause: return CallSafely("OnPause", [&] { OnPause(state); });
    case FramePass::Focus: return CallSafely("OnFocus", [&] { OnFocus(state); });
  }
}

void Component::FinishLife() {
  if (std::exchange(life.finished, true)) return;
  StopTasks();
  CallSafely("OnDestroy", [this] { OnDestroy(); });
  // Ends tasks that OnDestroy itself has started.
  StopTasks();
}

void Component::Dispose() {
  if (!ownerObject) return;
  // A running component that is dying gets its OnDisable here, ahead of OnDestroy.
  RefreshRunning();
  FinishLife();
  std::erase(ownerObject->components, this);
}

}  // namespace engine
