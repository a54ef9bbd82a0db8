#pragma once

#include <memory>
#include <type_traits>
#include <utility>

namespace runtime {

// A function without arguments or result, which unlike std::function may own move-only things.
class Action {
 public:
  Action() = default;
  template <class F>
    requires(!std::is_same_v<F, Action> && std::is_invocable_v<F&>)
  Action(F function) : held(new Holder<F>(std::move(function))) {}

  void operator()() const { held->Run(); }
  explicit operator bool() const { return held != nullptr; }

 private:
  struct Held {
    virtual ~Held() = default;
    virtual void Run() = 0;
  };
  template <class F>
  struct Holder final : Held {
    explicit Holder(F&& function) : function(std::move(function)) {}
    void Run() override { function(); }
    F function;
  };
  std::unique_ptr<Held> held;
};

// AtExit guard(f): f runs when the scope ends, however it ends. It must not throw.
template <class F>
class [[nodiscard]] AtExit {
 public:
  explicit AtExit(F function) : function(std::move(function)) {}
  AtExit(const AtExit&) = delete;
  ~AtExit() {
    if (armed) function();
  }
  void Dismiss() { armed = false; }

 private:
  F function;
  bool armed = true;
};

}  // namespace runtime
