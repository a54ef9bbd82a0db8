#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "runtime/files.h"
#include "runtime/task.h"

namespace engine {

class Sound;

/// A sound that can be played. Destroying it stops the sources that play it.
class AudioClip final : public Object {
 public:
  /// Makes a clip with one channel.
  static Owned<AudioClip> FromSamples(std::string name, int rate, std::vector<float> samples);
  /// A streamed one stays packed in memory and is decoded while it plays. DataError for a file that is no Ogg Vorbis
  /// with one or two channels.
  static Task<Owned<AudioClip>> FromVorbis(FilePath file, bool streamed, CancelToken token);
  /// `fill` gets silence, with the channels interleaved. It runs on the audio thread and must neither wait nor
  /// allocate. When Stop, a change of the source's clip or Destroy has returned, it does not run any more.
  static Owned<AudioClip> FromFunction(std::string name, int rate, int channels,
                                       std::function<void(std::span<float>)> fill);

  int Channels() const { return channels; }
  int Rate() const { return rate; }
  /// In seconds; 0: endless.
  double Length() const { return length; }

 private:
  friend class AudioSource;

  AudioClip(std::string name, std::shared_ptr<const Sound> sound);
  void Dispose() override;

  std::shared_ptr<const Sound> sound;
  int channels, rate;
  double length;
};

}  // namespace engine
