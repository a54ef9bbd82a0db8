#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "engine/engine.h"

namespace engine {

/// An engine for one case. The case fails when objects that it made outside the scene outlive it.
class EngineFixture : public testing::Test {
 protected:
  static constexpr double FrameSeconds = 0.02;
  /// Options for cases that look at pixels.
  static constexpr EngineOptions Pictures{Graphics::Offscreen, 320, 180};

  explicit EngineFixture(const EngineOptions& options = {.graphics = Graphics::None});
  ~EngineFixture() override;

  void Step(int frames = 1, double seconds = FrameSeconds);
  /// Runs frames until `done` holds, leaving time to the workers. Throws TimeoutError after three minutes of real time.
  void StepUntil(const std::function<bool()>& done, double seconds = FrameSeconds);
  /// Runs frames until the task has ended, and returns its result or throws its error.
  template <class T>
  auto Await(T task, double seconds = FrameSeconds) {
    StepUntil([&] { return task.IsCompleted(); }, seconds);
    return std::move(task).Wait();
  }

 private:
  std::unique_ptr<Engine> ownedEngine;

 protected:
  Engine& engine;
};

}  // namespace engine
