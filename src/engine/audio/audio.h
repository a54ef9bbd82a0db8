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

/// What is heard. An engine without a sound output mixes only when Mix asks for it.
/// It is silent while the app is paused.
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
  /// False in runs that nobody hears: the clock then stands for good reason.
  bool WantsOutput() const;
  /// False without a sound card.
  bool HasOutput() const { return output != 0; }
  /// Opens the output anew. No source is lost.
  void Restart();
  /// Another device or rate.
  Event<> changed;

  /// For tests: what would be heard, in two interleaved channels.
  std::vector<float> Mix(int frames);
  /// Only the frame loop calls this: it takes over the fields and places of all sources.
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
  bool begun = false;           // SDL's sound: it takes long to end, so it outlives a vain search
  bool toldOfNoOutput = false;  // since the last one
  float lastVolume = 1;         // that was a number
  Subscription appPause;
};

}  // namespace engine
