#pragma once

#include "engine/audio/audio_source.h"
#include "engine/render/render_texture.h"
#include "engine/scene/component.h"
#include "runtime/event.h"
#include "runtime/task.h"

namespace runtime {
class HttpTransport;
}

namespace engine {

class VideoFeed;
struct VideoFacts;
struct VideoPicture;

/// Plays a video from an https address into a render texture, fitted and on black. It reads through the transport that
/// it is handed and opens nothing by itself. No call waits for the network or the decoder.
class VideoPlayer final : public Component {
 public:
  explicit VideoPlayer(std::shared_ptr<HttpTransport> network) : network(std::move(network)) {}

  /// Prepares the video without starting it. The sound becomes the source's clip.
  void Open(std::string address, Ref<RenderTexture> picture, Ref<AudioSource> sound);
  void Play() { playing = true; }
  void Pause();
  /// Seeking is complete when the picture of that time is shown.
  void Seek(double seconds);
  void Close();

  bool IsPrepared() const { return isPrepared; }
  bool IsPlaying() const { return isPrepared && playing; }
  bool CanSeek() const { return canSeek; }
  double Time() const;
  double Length() const { return length; }
  int Width() const { return width; }
  int Height() const { return height; }

  /// Raised on the main thread, and never after Close. A failure closes the video.
  Event<> prepared, seeked, pictureReady, ended;
  Event<std::string> failed;

  void OnUpdate() override;
  void OnDestroy() override { Close(); }

 private:
  void Prepare(const VideoFacts& facts);
  void RunClock(bool running);
  void Show(const VideoPicture& picture);

  std::shared_ptr<HttpTransport> network;
  std::shared_ptr<VideoFeed> feed;
  Ref<RenderTexture> target;
  Ref<AudioSource> source;
  Owned<AudioClip> clip;
  Task<Owned<Texture>> allocation;  // the upload texture while it is being allocated
  Owned<Texture> upload;
  bool isPrepared = false, canSeek = false, playing = false, seeking = false;
  int width = 0, height = 0;
  double length = 0, standsAt = 0;
  std::optional<double> shownTime;
  std::optional<std::int64_t> startedAt;  // while the clock runs: the Nanoseconds() at which it was 0
};

}  // namespace engine
