/*
 * Holds the kinds of sound that a clip can play: stored samples, as floats or 16-bit integers, and
 * a function that generates them. Open gives each caller a reader with its own position, so one
 * sound can play several times at once. Readers only refer to the data of their sound, which must
 * outlive them.
 */
#include "engine/audio/sound.h"

#include <algorithm>

namespace engine {
namespace {

template <class Sample>
class StoredSound final : public Sound {
 public:
  // The base class rejects 0 channels, but only after this division, hence the max. 96000 samples
  // in two channels are 48000 frames.
  StoredSound(int rate, int channels, std::vector<Sample> samples)
      : Sound(rate, channels, std::int64_t(samples.size()) / std::max(channels, 1)), samples(std::move(samples)) {}

  std::unique_ptr<SoundReader> Open() const override { return std::make_unique<Reader>(samples); }

 private:
  class Reader final : public SoundReader {
   public:
    explicit Reader(std::span<const Sample> all) : all(all) {}

    std::size_t Read(std::span<float> into) override {
      constexpr float Scale = std::is_same_v<Sample, float> ? 1 : 1 / PcmScale;
      // Counts samples, not frames. With 1000 samples and the position at 900, a buffer of 256
      // gets 100 and its rest stays untouched; the next call returns 0.
      const std::size_t count = std::min(into.size(), all.size() - position);
      std::ranges::transform(all.subspan(position, count), into.begin(), [](Sample sample) { return sample * Scale; });
      position += count;
      return count;
    }
    void Rewind() override { position = 0; }

   private:
    std::span<const Sample> all;
    std::size_t position = 0;
  };

  std::vector<Sample> samples;
};

class FunctionSound final : public Sound {
 public:
  using Fill = std::function<void(std::span<float>)>;

  // A length of 0 frames stands for an endless sound.
  FunctionSound(int rate, int channels, Fill fill) : Sound(rate, channels, 0), fill(std::move(fill)) {}

  std::unique_ptr<SoundReader> Open() const override { return std::make_unique<Reader>(fill); }

 private:
  class Reader final : public SoundReader {
   public:
    explicit Reader(const Fill& fill) : fill(fill) {}

    std::size_t Read(std::span<float> into) override {
      std::ranges::fill(into, 0.f);
      fill(into);
      // The buffer always counts as full, so this reader never reports an end.
      return into.size();
    }
    // The function keeps its own state, so there is no position to reset.
    void Rewind() override {}

   private:
    const Fill& fill;
  };

  Fill fill;
};

}  // namespace

Sound::Sound(int rate, int channels, std::int64_t frames) : rate(rate), channels(channels), frames(frames) {
  if (rate < LowestRate || rate > HighestRate) throw RangeError("The rate of a sound is out of range", "rate");
  if (channels != 1 && channels != 2) throw RangeError("A sound has one or two channels", "channels");
}

std::shared_ptr<const Sound> SoundOfSamples(int rate, std::vector<float> samples) {
  // Without this check, an empty sound would have 0 frames and pass for an endless one.
  if (samples.empty()) throw ArgumentError("A sound needs samples", "samples");
  return std::make_shared<StoredSound<float>>(rate, 1, std::move(samples));
}

std::shared_ptr<const Sound> SoundOfPcm(int rate, int channels, std::vector<std::int16_t> samples) {
  return std::make_shared<StoredSound<std::int16_t>>(rate, channels, std::move(samples));
}

std::shared_ptr<const Sound> SoundOfFunction(int rate, int channels, std::function<void(std::span<float>)> fill) {
  // An empty function would otherwise throw only when a reader calls it, far from the mistake.
  if (!fill) throw NullArgumentError("fill");
  return std::make_shared<FunctionSound>(rate, channels, std::move(fill));
}

}  // namespace engine
