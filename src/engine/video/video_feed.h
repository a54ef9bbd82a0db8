#pragma once

#include <atomic>
#include <deque>

#include "engine/video/media_reader.h"
#include "runtime/thread.h"

namespace engine {

/// A video's sound on its way from the decoder to the audio thread, which plays what is due by the clock. Neither
/// thread waits for the other.
class VideoSound {
 public:
  /// Called by the decoder.
  void Write(std::int64_t first, std::span<const float> samples);
  /// Called by the main thread with the Nanoseconds() at which the video was at 0; empty while it is paused.
  void Follow(std::optional<std::int64_t> startedAt) { origin = startedAt.value_or(Standing); }
  /// Called by the audio thread.
  void Fill(std::span<float> block);

 private:
  static constexpr std::int64_t Standing = INT64_MIN, Pairs = 4 * MediaReader::SoundRate;

  std::vector<std::atomic<float>> ring = std::vector<std::atomic<float>>(MediaReader::SoundChannels * Pairs);
  std::atomic<std::int64_t> heldFrom = 0, heldTo = 0, origin = Standing;
  std::int64_t cursor = 0;
};

/// Decodes on a thread of its own, a few pictures ahead. Its end waits for that thread.
class VideoFeed {
 public:
  static constexpr std::size_t PicturesAhead = 3;

  struct News {
    std::optional<VideoFacts> facts;
    std::optional<std::string> failure;
    std::optional<VideoPicture> picture;
    bool starved = false;   // no picture waits, though more should come
    bool finished = false;  // none waits, and none will come
  };

  VideoFeed(std::shared_ptr<HttpTransport> network, std::string address, int width, int height);
  ~VideoFeed() { Stop(); }

  /// Returns the latest picture that is due at that time, or without a time the next one.
  News Take(std::optional<double> time);
  void Seek(double seconds);
  void Stop();

  const std::shared_ptr<VideoSound> sound = std::make_shared<VideoSound>();

 private:
  void Decode(MediaReader& reader, Thread& self);

  std::mutex gate;
  std::optional<VideoFacts> facts;
  std::optional<std::string> failure;
  std::optional<double> seekTo;
  std::deque<VideoPicture> pictures;
  bool exhausted = false;
  CancelSource transfers;
  Thread thread;
};

}  // namespace engine
