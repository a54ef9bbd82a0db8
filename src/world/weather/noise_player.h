#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/audio/audio_source.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Synthesized sound. It is computed once, on a worker, when it is first requested.
class NoiseClip : public MainTasks {
 public:
  static constexpr int SoundRate = 22050;
  using Synthesis = std::function<std::vector<float>(int rate)>;

  NoiseClip(std::string name, Synthesis synthesis) : name(std::move(name)), synthesis(std::move(synthesis)) {}
  ~NoiseClip() { StopTasks(); }

  // Returns null until the sound is ready.
  AudioClip* Get();

 private:
  Task<> Make();

  std::string name;
  Synthesis synthesis;
  bool begun = false;
  Owned<AudioClip> clip;
};

// Loop of a synthesized sound all around the player, which plays while it is loud enough to be heard.
class NoiseLoop {
 public:
  // `rate`: by how much the volume may change in a second.
  NoiseLoop(SceneObject& holder, std::string name, NoiseClip::Synthesis synthesis, float rate);

  void Follow(float targetVolume, float pitch, float seconds);
  void Stop();
  float Volume() const { return volume; }

 private:
  Ref<AudioSource> source;
  NoiseClip clip;
  float rate, volume = 0;
};

}  // namespace orvessa
