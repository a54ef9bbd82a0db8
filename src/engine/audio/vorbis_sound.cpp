/*
 * Decodes Ogg Vorbis files held in memory, with libvorbisfile reading the bytes through callbacks.
 * SoundOfVorbis checks the format first. Then it either keeps the packed file, which each playback
 * decodes for itself, or unpacks everything into 16-bit samples and hands them to SoundOfPcm.
 */
#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/audio/sound.h"

namespace engine {
namespace {

// 256 MiB as 16-bit numbers. Whatever is longer has to be streamed.
constexpr std::size_t MostDecodedSamples = std::size_t(128) << 20;

class VorbisReader final : public SoundReader {
 public:
  explicit VorbisReader(ByteSpan bytes) : bytes(bytes) {
    if (ov_open_callbacks(this, &file, nullptr, 0, {&ReadBytes, &Seek, nullptr, &Tell}) != 0) {
      throw DataError("The file is no Ogg Vorbis");
    }
  }
  // The library holds the address of this reader for its callbacks, so the reader must stay where
  // it was made.
  VorbisReader(const VorbisReader&) = delete;
  ~VorbisReader() override { ov_clear(&file); }

  int Channels() { return ov_info(&file, 0)->channels; }
  long Rate() { return ov_info(&file, 0)->rate; }
  std::int64_t Frames() { return ov_pcm_total(&file, -1); }

  // A negative total, which the library gives for an error, counts as empty too. Chained streams
  // must all match the first, because a playback has one rate and one channel count from start to
  // end.
  void Check() {
    if (Channels() < 1 || Channels() > 2) throw DataError("A sound has one or two channels");
    if (Rate() < Sound::LowestRate || Rate() > Sound::HighestRate)
      throw DataError("The rate of a sound is out of range");
    if (Frames() <= 0) throw DataError("The sound is empty");
    for (int link = 1; link < ov_streams(&file); ++link) {
      const vorbis_info& info = *ov_info(&file, link);
      if (info.channels != Channels() || info.rate != Rate()) throw DataError("The sound changes its format");
    }
  }

  std::size_t Read(std::span<float> samples) override {
    const auto channels = std::size_t(Channels());
    float** planes = nullptr;
    const long frames = ov_read_float(&file, &planes, int(samples.size() / channels), nullptr);
    if (frames < 0) throw DataError("The sound is damaged");
    const std::size_t count = std::size_t(frames) * channels;
    // The library gives one plane per channel, and this interleaves them: with two channels,
    // sample 5 is planes[1][2].
    for (std::size_t i = 0; i < count; ++i) samples[i] = planes[i % channels][i / channels];
    return count;
  }
  void Rewind() override { ov_pcm_seek(&file, 0); }

 private:
  // Works like fread and gives whole items: with 10 bytes left and a size of 4, it copies 2 items.
  // At the end it returns 0.
  static std::size_t ReadBytes(void* into, std::size_t size, std::size_t count, void* self) {
    auto& reader = *static_cast<VorbisReader*>(self);
    count = std::min(count, (reader.bytes.size() - reader.position) / size);
    std::copy_n(reader.bytes.begin() + std::ptrdiff_t(reader.position), count * size, static_cast<Byte*>(into));
    reader.position += count * size;
    return count;
  }
  static int Seek(void* self, ogg_int64_t offset, int from) {
    auto& reader = *static_cast<VorbisReader*>(self);
    const std::size_t base = from == SEEK_SET ? 0 : from == SEEK_CUR ? reader.position : reader.bytes.size();
    // A negative offset works by unsigned wraparound: 100 and -30 give 70. With 10 and -30 the
    // result is huge, so the check below refuses it just like a target past the end.
    const std::size_t target = base + std::size_t(offset);
    if (target > reader.bytes.size()) return -1;
    reader.position = target;
    return 0;
  }
  static long Tell(void* self) { return long(static_cast<VorbisReader*>(self)->position); }

  ByteSpan bytes;
  std::size_t position = 0;
  OggVorbis_File file;
};

class StreamedVorbis final : public Sound {
 public:
  // `file` has to be declared before `first`, whose reader points into it. The parameter has been
  // moved from by then, hence `this->file`.
  StreamedVorbis(VorbisReader& header, Bytes file)
      : Sound(int(header.Rate()), header.Channels(), header.Frames()),
        file(std::move(file)),
        first(std::make_unique<VorbisReader>(this->file)) {}

  std::unique_ptr<SoundReader> Open() const override {
    // The first playback gets the prepared reader, which leaves `first` empty; later ones parse
    // the headers again.
    return first ? std::move(first) : std::make_unique<VorbisReader>(file);
  }

 private:
  Bytes file;
  mutable std::unique_ptr<SoundReader> first;  // opened by the loader, so that the main thread need not
};

std::int16_t ToPcm(float sample) {
  return std::isnan(sample) ? 0 : std::int16_t(std::lrint(std::clamp(sample * PcmScale, -PcmScale, PcmScale - 1)));
}

}  // namespace

std::shared_ptr<const Sound> SoundOfVorbis(Bytes file, bool streamed, const CancelToken& token) {
  VorbisReader reader(file);
  reader.Check();
  if (streamed) return std::make_shared<StreamedVorbis>(reader, std::move(file));

  // Reserves no memory for the length that the file claims, which may be wrong.
  std::vector<std::int16_t> samples;
  float block[4096];
  while (const std::size_t count = reader.Read(block)) {
    token.ThrowIfCancelled();
    if (samples.size() + count > MostDecodedSamples) throw DataError("The sound is too long to be kept decoded");
    std::transform(block, block + count, std::back_inserter(samples), ToPcm);
  }
  // The length that Check saw is a claim of the file; the decoding may still give nothing.
  if (samples.empty()) throw DataError("The sound is empty");
  samples.shrink_to_fit();
  return SoundOfPcm(int(reader.Rate()), reader.Channels(), std::move(samples));
}

}  // namespace engine
