/*
 * Plays a video by a clock on the main thread. OnUpdate takes the due picture from the feed, draws
 * it, decides whether the clock may run, and raises the events last. While the clock runs,
 * startedAt holds its origin, which the sound follows too; while it stands, standsAt holds the
 * time. Play and Seek only record what is wanted, and a later OnUpdate starts the clock.
 */
#include "engine/video/video_player.h"

#include "engine/audio/audio_clip.h"
#include "engine/render/canvas.h"
#include "engine/render/texture_allocation.h"
#include "engine/video/video_feed.h"
#include "runtime/clock.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

constexpr double StallSeconds = 1;  // without a picture for so long, the clock waits for the network

}  // namespace

void VideoPlayer::Open(std::string address, Ref<RenderTexture> picture, Ref<AudioSource> sound) {
  Close();
  target = picture;
  source = sound;
  feed = std::make_shared<VideoFeed>(network, std::move(address), target->Width(), target->Height());
}

void VideoPlayer::Close() {
  if (!feed) return;
  feed->Stop();
  // The feed's end waits for its decoder thread, so a worker does it and the main thread goes on.
  RunOnWorker([ending = std::move(feed)]() mutable { ending.reset(); }).Detach();
  clip = {};
  if (allocation) std::exchange(allocation, {}).Ignore();
  upload = {};
  isPrepared = canSeek = playing = seeking = false;
  length = standsAt = width = height = 0;
  shownTime.reset();
  startedAt.reset();
}

void VideoPlayer::Pause() {
  playing = false;
  RunClock(false);
}

void VideoPlayer::Seek(double seconds) {
  if (!feed || !std::isfinite(seconds)) return;
  RunClock(false);
  standsAt = std::max(seconds, 0.0);
  seeking = true;
  shownTime.reset();
  feed->Seek(standsAt);
}

double VideoPlayer::Time() const { return startedAt ? double(Nanoseconds() - *startedAt) / 1e9 : standsAt; }

void VideoPlayer::RunClock(bool running) {
  if (running == startedAt.has_value()) return;
  standsAt = Time();
  // The origin is set back by whole milliseconds: for 2.3456 s it lies 2345 ms before now.
  startedAt =
      running ? std::optional(Nanoseconds() - TruncateTo<std::int32_t>(standsAt * 1e3) * 1'000'000ll) : std::nullopt;
  feed->sound->Follow(startedAt);
}

void VideoPlayer::OnUpdate() {
  if (!feed || (allocation && !allocation.IsCompleted())) return;
  if (allocation) upload = std::exchange(allocation, {}).Wait();
  // Handlers of the events may close the video, or open another.
  const std::weak_ptr<VideoSound> mine = feed->sound;
  // Returns false once a handler has closed or replaced the video. The caller must then stop,
  // because its remaining results belong to the old one.
  const auto raise = [&](auto& event) {
    event.Raise();
    return feed && feed->sound == mine.lock();
  };
  const bool wantsFirst = isPrepared && !shownTime && (playing || seeking);
  // The first picture after a start or a seek is taken whatever its time. Until one is wanted,
  // -INFINITY takes none.
  const VideoFeed::News news = feed->Take(wantsFirst ? std::nullopt : std::optional(shownTime ? Time() : -INFINITY));
  if (news.failure) {
    Close();
    return failed.Raise(*news.failure);
  }
  if (!isPrepared) {
    if (news.facts) Prepare(*news.facts);
    return;
  }
  if (news.picture) Show(*news.picture);
  const bool over = playing && news.finished && Time() >= length;
  // A seek beyond the last picture gets none, so the end of the video completes it as well.
  const bool arrived = seeking && (news.picture || news.finished);
  seeking &= !arrived;
  playing &= !over;
  // With the last picture at 10.0 s and none waiting, the clock stops once it passes 11.0 s. At
  // the end of the video starved is false, so the clock can still reach the length.
  RunClock(playing && !seeking && !(news.starved && (!shownTime || Time() - *shownTime > StallSeconds)));
  if (news.picture && !raise(pictureReady)) return;
  if (arrived && !raise(seeked)) return;
  if (over) ended.Raise();
}

void VideoPlayer::Prepare(const VideoFacts& facts) {
  isPrepared = true;
  canSeek = facts.canSeek;
  width = facts.width;
  height = facts.height;
  length = facts.length;
  allocation = AllocateTexture({.name = "Video picture", .width = facts.fittedWidth, .height = facts.fittedHeight});
  if (facts.hasSound && source) {
    clip = AudioClip::FromFunction("Video", MediaReader::SoundRate, MediaReader::SoundChannels,
                                   std::bind_front(&VideoSound::Fill, feed->sound));
    source->clip = clip;
    source->Play();
  }
  prepared.Raise();
}

void VideoPlayer::Show(const VideoPicture& picture) {
  shownTime = picture.time;
  if (!target || !upload) return;
  upload->Upload(picture.rgba);
  // A 960 by 720 picture in a 1280 by 720 target gets margins of 160 and 0. Rounding down keeps it
  // on whole pixels.
  const Vec2 size(picture.width, picture.height),
      margin = glm::floor((Vec2(target->Width(), target->Height()) - size) / 2.0f);
  Canvas(*target, Vec4(0, 0, 0, 1)).Picture(*upload, {margin.x, margin.y, size.x, size.y}, {0, 1, 1, -1});
}

}  // namespace engine
