#pragma once

#include <gmock/gmock.h>

#include "audio/playback/game_audio_playback.h"
#include "engine/audio/audio.h"
#include "support/audio/listening.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"

namespace orvessa {

// The sample bank's playback, heard from the origin along +z. Its time passes only while the test listens.
class MixFixture : public EngineFixture {
 protected:
  static constexpr double SliceSeconds = 0.01;

  MixFixture() {
    engine.audio.listener = SceneObject::Create("ears");
    playback.started = [this](std::string_view name) { started.emplace_back(name); };
  }

  // Plays a sound, and waits until it can be heard.
  GameAudioPlayback::Key Start(const GameSound& sound) {
    const std::size_t before = started.size();
    const GameAudioPlayback::Key key = playback.Play(sound);
    if (key != 0) StepUntil([&] { return started.size() > before; });
    return key;
  }

  // Loads these sounds, so that they start as soon as they are played.
  template <class Names>
  void Preload(const Names& names) {
    for (const std::string_view name : names) playback.Stop(Start({.name = name}));
    started.clear();
  }

  Heard Listen(double seconds, const std::function<void()>& eachSlice = {}) {
    Heard heard;
    for (long slice = std::lround(seconds / SliceSeconds); slice > 0; --slice) {
      if (eachSlice) eachSlice();
      playback.Tick();
      heard.Add(engine.audio.Mix(int(SliceSeconds * engine.audio.Rate())));
      clock.Advance(SliceSeconds);
    }
    return heard;
  }

  support::LogLines log;
  ManualClock clock;
  std::map<int, Vec3> actors;
  std::vector<std::string> started;
  const std::shared_ptr<AudioBank> bank = Await(OpenSampleBank());
  GameAudioPlayback playback{bank, clock, 8192,
                             [this](int id) { return actors.contains(id) ? std::optional(actors[id]) : std::nullopt; }};
};

}  // namespace orvessa
