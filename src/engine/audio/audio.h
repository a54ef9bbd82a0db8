#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/scene/object.h"
#include "runtime/event.h"

namespace engine {

class Engine;
class Mixer;
class SceneObject;

/// The sound of the engine, silent while the app is paused. Without a sound output it mixes only when Mix is called.
class Audio {
 public:
  explicit Audio(Engine& engine);
  Audio(const Audio&) = delete;
  Audio& operator=(const Audio&) = delete;
  ~Audio();

  float volume = 1;
  bool paused = false;
  Ref<SceneObject> listener;  // never set or gone: the main camera

  /// Seconds mixed so far: it stands still when the output does.
  double Clock() const;
  int Rate() const;
  /// False in runs without sound, such as tests: the clock is then meant to stand still.
  bool WantsOutput() const;
  /// False without a sound card.
  bool HasOutput() const { return output != 0; }
  /// Opens the output anew. No source is lost.
  void Restart();
  /// Raised when the output device or rate has changed.
  Event<> changed;

  /// For tests: mixes the next `frames` frames of the output, as two interleaved channels.
  std::vector<float> Mix(int frames);
  /// Called only by the frame loop: applies the fields and positions of all sources.
  void Update();

 private:
  friend class AudioClip;
  friend class AudioSource;

  Mixer& EnsureMixer();
  void OpenOutput();
  void TellOfNoOutput();
  void CloseOutput();
  void StopClip(ObjectId clip);
  const SceneObject* Listener() const;

  Engine& engine;
  std::unique_ptr<Mixer> mixer;  // made when first needed
  std::uint32_t output = 0;
  bool begun = false;           // SDL's audio subsystem runs; slow to stop, so it stays up when no device is found
  bool toldOfNoOutput = false;  // since the last output was open
  float lastVolume = 1;         // the last `volume` that was a number
  Subscription appPause;
};

}  // namespace engine
