#pragma once

#include <functional>

#include "engine/base.h"
#include "engine/video/http_file.h"

namespace engine {

struct VideoFacts {
  int width = 0, height = 0;
  double length = 0;  // seconds
  bool canSeek = false, hasSound = false;
  int fittedWidth = 0, fittedHeight = 0;  // of the pictures
};

struct VideoPicture {
  double time = 0;
  int width = 0, height = 0;
  Bytes rgba;  // the top row first
};

/// Takes an MP4 or WebM file apart. It reads nothing but that file, and blocks while it does. DataError for what is no
/// video, is too large or ends too early.
class MediaReader {
 public:
  static constexpr int SoundRate = 48000, SoundChannels = 2, Widest = 4096, Highest = 2160;
  /// The number of the first pair of samples, and the pairs.
  using SoundSink = std::function<void(std::int64_t first, std::span<const float>)>;

  /// Pictures are made to fit into that size.
  MediaReader(HttpFile file, int width, int height, SoundSink sound);
  ~MediaReader();

  const VideoFacts& Facts() const;
  /// The next picture is the one that is shown at that time.
  void Seek(double seconds);
  /// Nothing after the last. The sink gets the sound up to a second beyond it.
  std::optional<VideoPicture> Next();

 private:
  class Streams;
  std::unique_ptr<Streams> streams;
};

}  // namespace engine
