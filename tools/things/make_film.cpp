// make_film PICTURE.png FILM.mp4: ten seconds in which the view comes nearer to the picture and draws back, with a
// bell.
#include <png.h>

#include <cstdio>
#include <memory>
#include <stdexcept>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "modelling/base.h"

namespace modelling {
namespace {

// Sound and picture meet at whole numbers: 24000 / 15 gives 1600 samples per picture. Width and
// Height must stay even, because Paint fills colour planes of half the size each way.
constexpr int Seconds = 10, Width = 640, Height = 360, Rate = 15, SoundRate = 24000;

// Throws when the condition fails. The exception ends in main, which prints the text and returns
// 1.
void Check(bool holds, const char* what) {
  if (!holds) throw std::runtime_error(what);
}

class Still {
 public:
  explicit Still(const char* path) {
    png_image image{.version = PNG_IMAGE_VERSION};
    Check(png_image_begin_read_from_file(&image, path), "The picture cannot be opened");
    // Set between the two libpng calls, so that the second one converts whatever the file holds to
    // three bytes per pixel, matching u8vec3.
    image.format = PNG_FORMAT_RGB;
    size = {image.width, image.height};
    pixels.resize(size_t(size.x) * size.y);
    Check(png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr), "The picture cannot be read");
  }

  // Blends the four pixels around a point: x = 10.25 takes three quarters of column 10 and one
  // quarter of column 11. The clamp to size - 2 keeps the right and lower neighbours inside the
  // picture.
  Vec3 At(Vec2 point) const {
    point = glm::clamp(point, Vec2(0), Vec2(size - 2));
    const auto* first = &pixels[int(point.y) * size.x + int(point.x)];
    const Vec2 share = glm::fract(point);
    return glm::mix(glm::mix(Vec3(first[0]), Vec3(first[1]), share.x),
                    glm::mix(Vec3(first[size.x]), Vec3(first[size.x + 1]), share.x), share.y);
  }

  glm::ivec2 size;

 private:
  std::vector<glm::u8vec3> pixels;
};

// The edge of the film strip runs along both sides, as in an old projector. Otherwise the screen would look like a hole
// in the town.
bool IsEdge(int x) { return std::min(x, Width - 1 - x) < 40; }

// Both sides mirror each other, with hole centres 20 pixels from the border. The holes move up 80
// * 36 / 10 = 288 pixels a second, a whole number of spacings over the film, so the end joins the
// start.
Vec3 Edge(int x, int y, float time) {
  constexpr int Spacing = 36, HolesInAll = 80;
  const Vec2 hole(std::min(x, Width - 1 - x) - 20, std::fmod(y + time * HolesInAll * Spacing / Seconds, Spacing) - 18);
  return std::abs(hole.x) < 8 && std::abs(hole.y) < 11 ? Vec3(236, 226, 200) : Vec3(24, 19, 16);
}

void Paint(AVFrame& frame, const Still& still, float time) {
  // Runs from 0 to 1 at five seconds and back to 0, with no jerk at either turn.
  const float near = 0.5f - 0.5f * std::cos(2 * Pi * time / Seconds);
  // Picture pixels per film pixel, so a smaller scale is a nearer view. A picture of 1280 x 720
  // gives 1.8 at first and 1.2 at the nearest. Taking the smaller ratio makes the view fit both
  // ways.
  const float scale = std::min(float(still.size.x) / Width, float(still.size.y) / Height) * Mix(0.9f, 0.6f, near);
  const Vec2 centre = Vec2(still.size) * Vec2(Mix(0.47f, 0.34f, near), Mix(0.5f, 0.56f, near));
  for (int y = 0; y < Height; ++y) {
    for (int x = 0; x < Width; ++x) {
      const Vec3 color =
          IsEdge(x) ? Edge(x, y, time) : still.At(centre + (Vec2(x, y) - Vec2(Width, Height) / 2.0f) * scale);
      // Video-range YUV, where the extra 0.5 rounds: white becomes 235. Rows are found by
      // linesize, which may exceed the width.
      frame.data[0][y * frame.linesize[0] + x] = uint8_t(16.5f + glm::dot(color, Vec3(0.257f, 0.504f, 0.098f)));
      // Four pixels share each colour sample, and the last one painted stays.
      frame.data[1][y / 2 * frame.linesize[1] + x / 2] =
          uint8_t(128.5f + glm::dot(color, Vec3(-0.148f, -0.291f, 0.439f)));
      frame.data[2][y / 2 * frame.linesize[2] + x / 2] =
          uint8_t(128.5f + glm::dot(color, Vec3(0.439f, -0.368f, -0.071f)));
    }
  }
}

// A bell that is struck once, after one second.
float Bell(double time) {
  const double age = time - 1;
  const auto partial = [&](double hertz, double decay) {
    return std::sin(2 * Pi * hertz * age) * std::exp(-age * decay);
  };
  // The strengths add up to 0.35, so the sum cannot clip. Higher partials fade sooner.
  return age < 0 ? 0 : float(0.2 * partial(330, 0.8) + 0.1 * partial(792, 1.5) + 0.05 * partial(1320, 2.5));
}

class Track {
 public:
  Track(AVFormatContext& film, AVCodecID id, void (*configure)(AVCodecContext&))
      : film(film),
        stream(avformat_new_stream(&film, nullptr)),
        codec(avcodec_alloc_context3(avcodec_find_encoder(id))) {
    configure(*codec);
    // MP4 keeps the codec's setup in its header rather than in the stream, and the encoder must
    // know this before it is opened.
    codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER | AV_CODEC_FLAG_BITEXACT;
    Check(avcodec_open2(codec, nullptr, nullptr) >= 0 && avcodec_parameters_from_context(stream->codecpar, codec) >= 0,
          "No encoder");
    stream->time_base = codec->time_base;
    // A width above zero marks a picture track. The frame size is read only now because opening
    // the encoder sets it.
    frame->format = codec->width > 0 ? int(codec->pix_fmt) : int(codec->sample_fmt);
    frame->width = codec->width;
    frame->height = codec->height;
    frame->nb_samples = codec->frame_size;
    frame->ch_layout = codec->ch_layout;
    Check(av_frame_get_buffer(frame, 0) >= 0, "No memory");
  }
  // The stream is not freed here, as it belongs to the film's context.
  ~Track() {
    av_packet_free(&packet);
    av_frame_free(&frame);
    avcodec_free_context(&codec);
  }

  AVFrame& Begin(int64_t stamp) {
    // The encoder may still hold the last frame's buffer, in which case this gives the frame a new
    // one.
    Check(av_frame_make_writable(frame) >= 0, "No memory");
    frame->pts = stamp;
    return *frame;
  }

  // Encodes a frame; null ends the stream.
  void Write(const AVFrame* next) {
    Check(avcodec_send_frame(codec, next) >= 0, "The encoder refuses");
    // One frame may yield no packet or several, so this takes whatever is ready.
    while (avcodec_receive_packet(codec, packet) == 0) {
      if (codec->width > 0) packet->duration = 1;
      // Writing the header may change the stream's time base, so stamps are converted for each
      // packet.
      av_packet_rescale_ts(packet, codec->time_base, stream->time_base);
      packet->stream_index = stream->index;
      Check(av_interleaved_write_frame(&film, packet) >= 0, "The film cannot be written");
    }
  }

 private:
  AVFormatContext& film;
  AVStream* stream;
  AVCodecContext* codec;
  AVFrame* frame = av_frame_alloc();
  AVPacket* packet = av_packet_alloc();
};

void MakeFilm(const Still& still, AVFormatContext& film) {
  Track pictures(film, AV_CODEC_ID_MPEG4, [](AVCodecContext& codec) {
    codec.width = Width;
    codec.height = Height;
    codec.time_base = {1, Rate};
    codec.pix_fmt = AV_PIX_FMT_YUV420P;
    codec.gop_size = Rate;
    codec.bit_rate = 900'000;
  });
  Track sound(film, AV_CODEC_ID_AAC, [](AVCodecContext& codec) {
    av_channel_layout_default(&codec.ch_layout, 1);
    codec.sample_rate = SoundRate;
    codec.time_base = {1, SoundRate};
    codec.sample_fmt = AV_SAMPLE_FMT_FLTP;
    codec.bit_rate = 32'000;
  });
  AVDictionary* options = nullptr;
  av_dict_set(&options, "movflags", "faststart", 0);
  // Both tracks must exist by now, since the header describes every stream.
  Check(avformat_write_header(&film, &options) >= 0, "The film cannot be begun");
  av_dict_free(&options);
  for (int picture = 0, sample = 0; picture < Seconds * Rate; ++picture) {
    AVFrame& seen = pictures.Begin(picture);
    Paint(seen, still, float(picture) / Rate);
    pictures.Write(&seen);
    // Sound catches up with the end of each picture in whole encoder frames. With 1024 samples a
    // frame, picture 0 needs 1600 samples and gets 2048.
    while (sample < (picture + 1) * SoundRate / Rate) {
      AVFrame& heard = sound.Begin(sample);
      for (int i = 0; i < heard.nb_samples; ++i)
        reinterpret_cast<float*>(heard.data[0])[i] = Bell(double(sample++) / SoundRate);
      sound.Write(&heard);
    }
  }
  // Encoders hold back frames, so both are emptied before the trailer is written.
  pictures.Write(nullptr);
  sound.Write(nullptr);
  Check(av_write_trailer(&film) >= 0 && avio_closep(&film.pb) >= 0, "The film cannot be ended");
}

}  // namespace
}  // namespace modelling

int main(int count, char** arguments) {
  using modelling::Check;
  try {
    Check(count == 3, "usage: make_film PICTURE.png FILM.mp4");
    av_log_set_level(AV_LOG_ERROR);
    AVFormatContext* made = nullptr;
    Check(avformat_alloc_output_context2(&made, nullptr, "mp4", arguments[2]) >= 0, "No MP4");
    // Frees the context only; MakeFilm closes the file itself after the trailer.
    const std::unique_ptr<AVFormatContext, void (*)(AVFormatContext*)> film(made, avformat_free_context);
    film->flags |= AVFMT_FLAG_BITEXACT;
    Check(avio_open(&film->pb, arguments[2], AVIO_FLAG_WRITE) >= 0, "The film's file cannot be made");
    modelling::MakeFilm(modelling::Still(arguments[1]), *film);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
