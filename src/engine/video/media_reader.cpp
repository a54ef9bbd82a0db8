/*
 * Decodes a video from an HttpFile with FFmpeg, which gets its bytes through the callbacks
 * ReadFile and SeekFile. Next decodes a picture, converts it to RGBA and then reads on until the
 * sound is far enough ahead. The packets of both tracks come mixed: those with pictures wait in a
 * queue, while sound goes to the sink at once, within the call. Both tracks decode into the same
 * `frame`, so its content must be used before another packet is read.
 */
#include "engine/video/media_reader.h"

#include <deque>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include "runtime/numbers.h"

namespace engine {
namespace {

constexpr int BufferBytes = 64 << 10;
constexpr double SoundAhead = 1, MissingAtMost = 0.5;  // seconds
// Bounds the pictures that Next queues while it looks for sound, which may have ended long before
// them.
constexpr std::size_t MostWaitingPackets = 240;

struct Free {
  // The library may have replaced the buffer it was given, so the context's current one is freed,
  // and before the context itself.
  void operator()(AVIOContext* io) const {
    av_freep(&io->buffer);
    avio_context_free(&io);
  }
  void operator()(AVFormatContext* format) const { avformat_close_input(&format); }
  void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
  void operator()(AVPacket* packet) const { av_packet_free(&packet); }
  void operator()(AVFrame* frame) const { av_frame_free(&frame); }
  void operator()(SwrContext* resampler) const { swr_free(&resampler); }
  void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
template <class T>
using Held = std::unique_ptr<T, Free>;

// The member's name depends on the version of FFmpeg.
template <class Frame>
double DurationOf(const Frame& frame) {
  if constexpr (requires { frame.duration; }) {
    return double(frame.duration);
  } else {
    return double(frame.pkt_duration);
  }
}

}  // namespace

// The library keeps `this` for its callbacks, so the object must stay at its address. MediaReader
// holds it by pointer.
class MediaReader::Streams {
 public:
  Streams(HttpFile source, int width, int height, SoundSink sound) : file(std::move(source)), sink(std::move(sound)) {
    OpenFile();
    if (!OpenTrack(video, AVMEDIA_TYPE_VIDEO)) throw DataError("The file has no pictures");
    // An unknown duration is a large negative number and becomes 0. The last value opens the sound
    // track; if there is none, or no decoder for it, the pictures go on alone.
    facts = {video.codec->width, video.codec->height, std::max(double(format->duration) / AV_TIME_BASE, 0.0),
             file.CanSeek(), OpenTrack(audio, AVMEDIA_TYPE_AUDIO)};
    if (facts.width < 1 || facts.height < 1 || facts.width > Widest || facts.height > Highest)
      throw DataError("The video's size is not allowed");
    // 1920x1080 into 1280x1280 gives the smaller scale, 2/3, and so 1280x720. A very flat picture
    // could round to a height of 0, hence the minimum of 1.
    const double scale = std::min(double(width) / facts.width, double(height) / facts.height);
    facts.fittedWidth = std::max(RoundTo<int>(facts.width * scale), 1);
    facts.fittedHeight = std::max(RoundTo<int>(facts.height * scale), 1);
  }

  // Goes to a key picture at or before the time, as decoding can only start there; Next drops the
  // pictures up to `from`. Decoders and queue are emptied, or they would still yield pictures from
  // the old place.
  void Seek(double seconds) {
    const auto stamp = TruncateTo<std::int64_t>((seconds + Start()) / av_q2d(video.stream->time_base));
    Check(av_seek_frame(format.get(), video.stream->index, stamp, AVSEEK_FLAG_BACKWARD));
    avcodec_flush_buffers(video.codec.get());
    if (audio.codec) avcodec_flush_buffers(audio.codec.get());
    waiting.clear();
    nextSample.reset();
    exhausted = false;
    from = reached = seconds;
  }

  std::optional<VideoPicture> Next() {
    while (DecodePicture()) {
      const double time = TimeOf(video), lasts = DurationOf(*frame) * av_q2d(video.stream->time_base);
      reached = time + lasts;
      // After Seek(10.05) at 25 pictures a second, the one from 10.00 to 10.04 is dropped, and the
      // one from 10.04 to 10.08 is returned.
      if (reached <= from) continue;
      // Must come before the loop below, as ReadPacket decodes sound into the same `frame`.
      VideoPicture picture = Convert(time);
      while (audio.codec && !exhausted && waiting.size() < MostWaitingPackets &&
             double(nextSample.value_or(0)) / SoundRate < time + SoundAhead)
        ReadPacket();
      return picture;
    }
    // The longer of the two tracks counts. With a length of 60 seconds, an end at 59.6 passes and
    // one at 59.4 throws.
    if (std::max(reached, double(nextSample.value_or(0)) / SoundRate) < facts.length - MissingAtMost)
      throw DataError("The video ends too early");
    return {};
  }

  VideoFacts facts;

 private:
  struct Track {
    AVStream* stream = nullptr;
    Held<AVCodecContext> codec;
  };

  // No exception may pass through the library: it waits in `failure` until the call has returned.
  static int ReadFile(void* self, std::uint8_t* into, int size) {
    Streams& streams = *static_cast<Streams*>(self);
    try {
      const std::size_t count = streams.file.Read({into, std::size_t(size)});
      // The library wants its own code for the end, not a 0.
      return count > 0 ? int(count) : AVERROR_EOF;
    } catch (...) {
      streams.failure = std::current_exception();
      return AVERROR(EIO);
    }
  }

  static std::int64_t SeekFile(void* self, std::int64_t offset, int whence) {
    HttpFile& file = static_cast<Streams*>(self)->file;
    // With this flag the library asks for the size and does not move; -1 means unknown.
    if (whence & AVSEEK_SIZE) return file.Size().value_or(-1);
    if ((whence & ~AVSEEK_FORCE) != SEEK_SET || offset < 0) return AVERROR(EINVAL);
    file.Seek(offset);
    return offset;
  }

  // Throws what a callback caught before looking at the result, which would only tell of a general
  // read error.
  int Check(int result) {
    if (failure) std::rethrow_exception(failure);
    char text[AV_ERROR_MAX_STRING_SIZE];
    if (result < 0)
      throw DataError(std::string("The video cannot be read: ") + av_make_error_string(text, sizeof text, result));
    return result;
  }

  void OpenFile() {
    // Holds for the whole process, not just for this reader.
    av_log_set_level(AV_LOG_QUIET);
    io.reset(avio_alloc_context(static_cast<std::uint8_t*>(av_malloc(BufferBytes)), BufferBytes, 0, this, ReadFile,
                                nullptr, file.CanSeek() ? SeekFile : nullptr));
    AVFormatContext* opened = avformat_alloc_context();
    opened->pb = io.get();
    // Keeps the library from opening other addresses, as a playlist or a reference would have it do.
    opened->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) { return AVERROR(EPERM); };
    opened->format_whitelist = av_strdup("mov,mp4,matroska,webm");
    opened->protocol_whitelist = av_strdup("none");
    const int result = avformat_open_input(&opened, nullptr, nullptr, nullptr);
    // Takes ownership before Check can throw. If opening failed, the library has freed the context
    // and `opened` is null.
    format.reset(opened);
    Check(result);
    // Comes before avformat_find_stream_info, which may already decode pictures to learn about the
    // streams.
    for (const AVStream* stream : std::span(format->streams, format->nb_streams)) {
      if (stream->codecpar->width > Widest || stream->codecpar->height > Highest)
        throw DataError("The video's size is not allowed");
    }
    Check(avformat_find_stream_info(format.get(), nullptr));
  }

  bool OpenTrack(Track& track, AVMediaType type) {
    const AVCodec* decoder = nullptr;
    const int index = av_find_best_stream(format.get(), type, -1, -1, &decoder, 0);
    if (index < 0) return false;
    track = {format->streams[index], Held<AVCodecContext>(avcodec_alloc_context3(decoder))};
    Check(avcodec_parameters_to_context(track.codec.get(), track.stream->codecpar));
    track.codec->max_pixels = Widest * (Highest + 16);  // decoders round up to whole blocks
    track.codec->pkt_timebase = track.stream->time_base;
    Check(avcodec_open2(track.codec.get(), decoder, nullptr));
    return true;
  }

  double Start() const { return format->start_time == AV_NOPTS_VALUE ? 0 : double(format->start_time) / AV_TIME_BASE; }
  double TimeOf(const Track& track) const {
    const std::int64_t stamp = frame->best_effort_timestamp;
    // Without a stamp, a frame is taken to start where the last picture ended.
    return stamp == AV_NOPTS_VALUE ? reached : double(stamp) * av_q2d(track.stream->time_base) - Start();
  }

  // Sound is decoded at once; pictures wait packed.
  void ReadPacket() {
    Held<AVPacket> packet(av_packet_alloc());
    const int result = av_read_frame(format.get(), packet.get());
    exhausted = result == AVERROR_EOF;
    // Runs at the end of the file too, so that a failure kept by ReadFile is not mistaken for it.
    Check(exhausted ? 0 : result);
    if (exhausted) return;
    if (packet->stream_index == video.stream->index) return waiting.push_back(std::move(packet));
    if (!audio.codec || packet->stream_index != audio.stream->index) return;
    Check(avcodec_send_packet(audio.codec.get(), packet.get()));
    while (avcodec_receive_frame(audio.codec.get(), frame.get()) == 0) TakeSound();
  }

  void TakeSound() {
    const Held<AVFrame> mixed(av_frame_alloc());
    av_channel_layout_default(&mixed->ch_layout, SoundChannels);
    mixed->sample_rate = SoundRate;
    mixed->format = AV_SAMPLE_FMT_FLT;
    if (frame->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
      av_channel_layout_default(&frame->ch_layout, frame->ch_layout.nb_channels);
    Check(swr_convert_frame(resampler.get(), mixed.get(), frame.get()));
    // Only the first block after the start or a Seek is placed by its stamp; the rest are counted
    // on, so that rounded stamps leave no gaps. Sound from 1.5 seconds starts at 72000, and after
    // 1024 pairs the next block starts at 73024.
    if (!nextSample) nextSample = TruncateTo<std::int32_t>(TimeOf(audio) * SoundRate);
    sink(*nextSample, {reinterpret_cast<const float*>(mixed->data[0]), std::size_t(mixed->nb_samples) * SoundChannels});
    *nextSample += mixed->nb_samples;
  }

  bool DecodePicture() {
    // The decoder may need several packets before it gives a picture. At the end of the file a
    // null packet makes it hand out those it still holds, and then it reports the end.
    for (int result; (result = avcodec_receive_frame(video.codec.get(), frame.get())) != 0;) {
      if (result == AVERROR_EOF) return false;
      if (result != AVERROR(EAGAIN)) Check(result);
      while (waiting.empty() && !exhausted) ReadPacket();
      Check(avcodec_send_packet(video.codec.get(), waiting.empty() ? nullptr : waiting.front().get()));
      if (!waiting.empty()) waiting.pop_front();
    }
    return true;
  }

  VideoPicture Convert(double time) {
    constexpr int Slack = 64;  // the scaler writes whole vectors
    // The call returns the same scaler if nothing has changed, or frees it and makes another. That
    // is why it is released first: it would be freed twice otherwise.
    scaler.reset(sws_getCachedContext(scaler.release(), frame->width, frame->height, AVPixelFormat(frame->format),
                                      facts.fittedWidth, facts.fittedHeight, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr,
                                      nullptr, nullptr));
    if (!scaler) throw DataError("The video's pictures are of an unknown kind");
    VideoPicture picture{time, facts.fittedWidth, facts.fittedHeight,
                         Bytes(4 * facts.fittedWidth * facts.fittedHeight + Slack)};
    const std::array<std::uint8_t*, 4> into{picture.rgba.data()};
    const std::array<int, 4> intoStrides{4 * facts.fittedWidth};
    Check(sws_scale(scaler.get(), frame->data, frame->linesize, 0, frame->height, into.data(), intoStrides.data()));
    picture.rgba.resize(picture.rgba.size() - Slack);
    return picture;
  }

  HttpFile file;
  SoundSink sink;
  // It is not cleared, so after a failed read each later Check throws it again.
  std::exception_ptr failure;
  // Members are destroyed from the last to the first: the format goes before the `io` it reads
  // through, and both before the file.
  Held<AVIOContext> io;
  Held<AVFormatContext> format;
  Track video, audio;
  Held<AVFrame> frame{av_frame_alloc()};
  Held<SwrContext> resampler{swr_alloc()};
  Held<SwsContext> scaler;
  std::deque<Held<AVPacket>> waiting;
  // Index of the pair after the last one given to the sink; empty until sound arrives.
  std::optional<std::int64_t> nextSample;
  // `from` is the time of the last Seek, `reached` the end of the last decoded picture.
  double from = 0, reached = 0;
  bool exhausted = false;
};

MediaReader::MediaReader(HttpFile file, int width, int height, SoundSink sound)
    : streams(std::make_unique<Streams>(std::move(file), width, height, std::move(sound))) {}
// Stands here because the header only declares Streams, and deleting it needs the full type.
MediaReader::~MediaReader() = default;

const VideoFacts& MediaReader::Facts() const { return streams->facts; }
void MediaReader::Seek(double seconds) { streams->Seek(seconds); }
std::optional<VideoPicture> MediaReader::Next() { return streams->Next(); }

}  // namespace engine
