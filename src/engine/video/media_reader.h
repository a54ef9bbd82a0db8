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

/// Decodes an MP4 or WebM file. Reads only that file, and blocks meanwhile. DataError for a file that is no video, is
/// too large or ends too early.
class MediaReader {
 public:
  static constexpr int SoundRate = 48000, SoundChannels = 2, Widest = 4096, Highest = 2160;
  /// Gets the index of the first pair of samples, and the pairs.
  using SoundSink = std::function<void(std::int64_t first, std::span<const float>)>;

  /// Pictures are made to fit into that size.
  MediaReader(HttpFile file, int width, int height, SoundSink sound);
  ~MediaReader();

  const VideoFacts& Facts() const;
  /// Makes Next continue with the picture that is shown at that time.
  void Seek(double seconds);
  /// The next picture; empty after the last. The sink gets the sound up to a second beyond it.
  std::optional<VideoPicture> Next();

 private:
  class Streams;
  std::unique_ptr<Streams> streams;
};

}  // namespace engine
