/*
 * Decodes a video on a thread of its own and hands its pictures and sound to other threads. Decode
 * fills a short queue under gate, Take drains it and wakes the decoder, and Seek leaves its target
 * in seekTo for the decoder's next round. Sound does not use that lock: the decoder writes it into
 * a ring of atomics, and Fill reads it by the clock origin.
 */
#include "engine/video/video_feed.h"

#include "runtime/clock.h"

namespace engine {

void VideoSound::Write(std::int64_t first, std::span<const float> samples) {
  constexpr int Channels = MediaReader::SoundChannels;
  // Sound from before time 0 is cut off: with first at -100, the leading 100 pairs go and the rest
  // starts at 0.
  if (first < 0) {
    samples = samples.subspan(std::min<std::size_t>(-first * Channels, samples.size()));
    first = 0;
  }
  if (first != heldTo) heldFrom = heldTo = first;
  for (std::size_t i = 0; i < samples.size(); ++i)
    ring[(first * Channels + i) % ring.size()].store(samples[i], std::memory_order_relaxed);
  heldTo = first + std::ssize(samples) / Channels;
}

void VideoSound::Fill(std::span<float> block) {
  constexpr int Channels = MediaReader::SoundChannels;
  constexpr std::int64_t Tolerance = MediaReader::SoundRate * 45 / 1000;
  const std::int64_t startedAt = origin, to = heldTo, from = std::max<std::int64_t>(heldFrom, to - Pairs);
  if (startedAt == Standing) return;
  const auto due = std::int64_t(double(Nanoseconds() - startedAt) / 1e9 * MediaReader::SoundRate);
  // Between calls the cursor runs on by itself. It jumps only when more than 45 ms off, since
  // following every small deviation of the clock would break up the sound.
  if (std::abs(cursor - due) > Tolerance) cursor = due;
  for (std::size_t at = 0; at < block.size(); at += Channels, ++cursor) {
    for (int channel = 0; channel < Channels && cursor >= from && cursor < to; ++channel)
      block[at + channel] = ring[(cursor * Channels + channel) % ring.size()].load(std::memory_order_relaxed);
  }
}

VideoFeed::VideoFeed(std::shared_ptr<HttpTransport> network, std::string address, int width, int height)
    : thread("Video", ThreadPriority::Normal, [=, this, token = transfers.Token()](Thread& self) {
        try {
          const std::optional<Uri> uri = Uri::Parse(address);
          if (!uri || uri->Scheme() != "https") throw ArgumentError("A video's address begins with https");
          MediaReader reader(HttpFile(network, *uri, token), width, height, std::bind_front(&VideoSound::Write, sound));
          Decode(reader, self);
        } catch (const std::exception& error) {
          const std::lock_guard lock(gate);
          failure = error.what();
        }
      }) {}

void VideoFeed::Decode(MediaReader& reader, Thread& self) {
  std::unique_lock lock(gate);
  facts = reader.Facts();
  while (!self.IsStopping()) {
    const std::optional<double> seek = std::exchange(seekTo, std::nullopt);
    const bool idle = exhausted || pictures.size() == PicturesAhead;
    lock.unlock();
    if (seek) reader.Seek(*seek);
    std::optional<VideoPicture> next = idle ? std::nullopt : reader.Next();
    if (idle) self.Sleep(INFINITY);
    lock.lock();
    // The lock was open meanwhile. If a seek came in, the picture is from the old place and is
    // dropped; an idle round decoded nothing, which must not count as the end.
    if (idle || seekTo) continue;
    exhausted = !next;
    if (next) pictures.push_back(std::move(*next));
  }
}

VideoFeed::News VideoFeed::Take(std::optional<double> time) {
  const std::lock_guard lock(gate);
  News news{facts, failure};
  // With pictures at 1.00, 1.04 and 1.08 and a time of 1.05, this returns 1.04 and leaves 1.08.
  // Without a time it stops after one.
  while (!pictures.empty() && (time ? pictures.front().time <= *time : !news.picture)) {
    news.picture = std::move(pictures.front());
    pictures.pop_front();
  }
  news.starved = pictures.empty() && !exhausted;
  news.finished = pictures.empty() && exhausted;
  if (news.picture) thread.Wake();
  return news;
}

void VideoFeed::Seek(double seconds) {
  const std::lock_guard lock(gate);
  seekTo = seconds;
  pictures.clear();
  exhausted = false;
  thread.Wake();
}

void VideoFeed::Stop() {
  thread.Stop();
  transfers.Cancel();
}

}  // namespace engine
