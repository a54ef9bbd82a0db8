/*
 * Checks volume, position, pitch, timing and decoding by mixing sound on demand and measuring the
 * samples. Most tests set up the fixture's one source, call Audio::Mix() for a number of frames
 * and compare the loudest sample of each side, so the mixed frames and not real time move the
 * sound on. The last test instead opens a sound output, where a separate thread does the mixing,
 * to check that stopping a source also ends its clip's function.
 */
#include "engine/audio/audio.h"

#include <vorbis/vorbisenc.h>

#include <atomic>
#include <cmath>
#include <numbers>
#include <thread>

#include "engine/audio/audio_source.h"
#include "engine/audio/mixer.h"
#include "engine/scene/scene_object.h"
#include "support/engine/engine_fixture.h"
#include "support/temp_folder.h"

namespace engine {
namespace {

// Tenth is the number of frames in a tenth of a second, the unit in which the tests mix.
constexpr int Rate = Mixer::Rate, Tenth = Rate / 10;

std::vector<float> Tone(int rate, int frames, float hertz) {
  std::vector<float> samples;
  // Halving the sine gives a peak of 0.5, which the tests expect to hear again.
  for (int i = 0; i < frames; ++i) samples.push_back(float(std::sin(2 * std::numbers::pi * hertz * i / rate) / 2));
  return samples;
}

/// The samples as the left channel of an Ogg Vorbis file whose right one is silent.
Bytes Vorbis(int rate, const std::vector<float>& samples) {
  vorbis_info info;
  vorbis_comment comment;
  vorbis_dsp_state encoder;
  vorbis_block block;
  ogg_stream_state stream;
  vorbis_info_init(&info);
  vorbis_encode_init_vbr(&info, 2, rate, 0.8f);
  vorbis_comment_init(&comment);
  vorbis_analysis_init(&encoder, &info);
  vorbis_block_init(&encoder, &block);
  ogg_stream_init(&stream, 1);

  Bytes file;
  // Flushing writes out pages that are not yet full. Their bytes are copied at once, because a
  // page merely points into the stream's storage.
  const auto flush = [&] {
    for (ogg_page page; ogg_stream_flush(&stream, &page);) {
      file.insert(file.end(), page.header, page.header + page.header_len);
      file.insert(file.end(), page.body, page.body + page.body_len);
    }
  };
  ogg_packet headers[3];
  vorbis_analysis_headerout(&encoder, &comment, &headers[0], &headers[1], &headers[2]);
  for (ogg_packet& header : headers) ogg_stream_packetin(&stream, &header);
  // The Vorbis format wants the audio to begin on a page of its own, so the headers are flushed
  // before any of it is added.
  flush();
  float** planes = vorbis_analysis_buffer(&encoder, int(samples.size()));
  std::ranges::copy(samples, planes[0]);
  std::fill_n(planes[1], samples.size(), 0.f);
  vorbis_analysis_wrote(&encoder, int(samples.size()));
  // Writing zero samples marks the end of the stream. Without it the encoder would wait for more
  // and hold back the last blocks.
  vorbis_analysis_wrote(&encoder, 0);
  while (vorbis_analysis_blockout(&encoder, &block) == 1) {
    vorbis_analysis(&block, nullptr);
    vorbis_bitrate_addblock(&block);
    for (ogg_packet packet; vorbis_bitrate_flushpacket(&encoder, &packet); flush()) {
      ogg_stream_packetin(&stream, &packet);
    }
  }
  // The encoder refers to the info and the block to the encoder, so they are cleared in the
  // reverse order of their making.
  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&encoder);
  vorbis_comment_clear(&comment);
  vorbis_info_clear(&info);
  return file;
}

class Sounds : public EngineFixture {
 protected:
  /// The loudest samples, left and right, once changes have settled.
  Vec2 Heard() {
    // The first half is thrown away, as it may hold the ramp from an earlier volume. Both halves
    // count as playing time, so one call uses up 0.1 seconds of a clip.
    audio.Mix(Tenth / 2);
    const std::vector<float> samples = audio.Mix(Tenth / 2);
    Vec2 loudest;
    for (std::size_t i = 0; i < samples.size(); ++i) loudest[i % 2] = std::max(loudest[i % 2], std::abs(samples[i]));
    return loudest;
  }
  void PlayLevel() {
    source.clip = level;
    source.loop = true;
    source.Play();
  }

  Audio& audio = engine.audio;
  SceneObject& object = SceneObject::Create("speaker");
  AudioSource& source = object.Add<AudioSource>();
  // A constant level makes the loudest sample equal to the product of the volumes. The clip lasts
  // 0.15 seconds: longer than one Heard(), shorter than two.
  Owned<AudioClip> level = AudioClip::FromSamples("level", Rate, std::vector(3 * Tenth / 2, 0.4f));
};

TEST_F(Sounds, VolumesMultiplyAndWhatIsNoNumberIsIgnored) {
  PlayLevel();
  EXPECT_NEAR(Heard().x, 0.4, 1e-3);
  source.volume = audio.volume = 0.5f;
  // Both volumes apply: 0.4 * 0.5 * 0.5 = 0.1.
  EXPECT_NEAR(Heard().y, 0.1, 1e-3);
  source.volume = audio.volume = source.pitch = NAN;
  EXPECT_NEAR(Heard().y, 0.1, 1e-3);
  source.PlayOver(*level, 0.5f);
  // The second sound adds 0.4 * 0.5 * 0.25 = 0.05 to the loop's 0.1. It does not loop, so it is
  // over after the next tenth of a second.
  EXPECT_NEAR(Heard().y, 0.15, 1e-3);
  audio.Mix(Tenth);
  EXPECT_NEAR(Heard().y, 0.1, 1e-3);
  source.muted = true;
  EXPECT_EQ(Heard(), Vec2(0));
}

TEST_F(Sounds, ASpatialSourceHasHalfItsVolumeHalfWayAndComesFromItsSide) {
  SceneObject& ear = SceneObject::Create("ear");
  ear.SetLocal({{100, 0, 0}, Turn({0, 90, 0})});
  audio.listener = ear;
  source.nearDistance = 2;
  source.farDistance = 10;
  PlayLevel();
  Heard();
  source.spatial = true;
  const auto heardAt = [&](Vec3 offset) {
    object.SetPosition(ear.Position() + offset);
    return Heard();
  };
  const Vec2 full = heardAt({2, 0, 0});
  EXPECT_GT(full.x, 0.2);
  EXPECT_NEAR(full.x, full.y, 1e-3);
  // The volume falls evenly from nearDistance to farDistance: 6 lies halfway between 2 and 10.
  EXPECT_NEAR(heardAt({6, 0, 0}).x, full.x / 2, 1e-3);
  EXPECT_NEAR(heardAt({10, 0, 0}).x, 0, 1e-4);
  // The ear is turned by 90 degrees and faces along x, so -z is on its right.
  const Vec2 right = heardAt({0, 0, -2});
  EXPECT_GT(right.y, 3 * right.x);
}

TEST_F(Sounds, ALoopHasNoClickAtAnyPitch) {
  // 315 frames at 22050 per second are exactly one period of 70 hertz, so the end of the clip
  // joins its start smoothly.
  const Owned<AudioClip> tone = AudioClip::FromSamples("tone", 22050, Tone(22050, 315, 70));
  source.clip = tone;
  source.loop = true;
  for (const float pitch : {0.25f, 1.f, 1.99f, 3.f}) {
    source.pitch = pitch;
    source.Play();
    audio.Mix(Tenth / 2);
    const std::vector<float> samples = audio.Mix(2 * Tenth);
    float steepest = 0;
    for (std::size_t i = 2; i < samples.size(); ++i)
      steepest = std::max(steepest, std::abs(samples[i] - samples[i - 2]));
    // A sine with the peak 0.5 rises by at most pi * hertz / Rate from one frame to the next. A
    // click at the seam would be steeper. Neighbours are two samples apart because the channels
    // alternate.
    EXPECT_NEAR(steepest / (std::numbers::pi * 70 * pitch / Rate), 1, 0.05) << pitch;
  }
}

TEST_F(Sounds, AClipEndsAfterItsLengthNotCountingPauses) {
  source.clip = level;
  source.Play();
  audio.Mix(Tenth / 4);
  source.Pause();
  EXPECT_EQ(Heard(), Vec2(0));
  EXPECT_FALSE(source.IsPlaying());
  source.Resume();
  EXPECT_NEAR(Heard().x, 0.4, 1e-3);
  EXPECT_TRUE(source.IsPlaying());
  // Without the pause 0.125 of the clip's 0.15 seconds have been played, and this takes it past
  // the end.
  audio.Mix(Tenth / 2);
  EXPECT_FALSE(source.IsPlaying());
}

TEST_F(Sounds, ASourceThatDoesNotRunIsSilentAndDoesNotStartAgain) {
  PlayLevel();
  object.SetActive(false);
  source.Play();
  object.SetActive(true);
  EXPECT_FALSE(source.IsPlaying());
  EXPECT_EQ(Heard(), Vec2(0));
}

TEST_F(Sounds, TheClockCountsWhatWasMixedAndARestartLosesNoSource) {
  PlayLevel();
  Heard();
  Step(10);
  audio.paused = true;
  EXPECT_EQ(Heard(), Vec2(0));
  // Neither the ten steps nor the paused mixing count, just the first Heard().
  EXPECT_DOUBLE_EQ(audio.Clock(), 0.1);
  audio.paused = false;
  audio.Restart();
  EXPECT_NEAR(Heard().x, 0.4, 1e-3);
  EXPECT_DOUBLE_EQ(audio.Clock(), 0.2);
}

TEST_F(Sounds, TwoHundredSourcesAreAllHeard) {
  for (int i = 0; i < 200; ++i) object.Add<AudioSource>().PlayOver(*level, 0.005f);
  EXPECT_NEAR(Heard().x, 0.4, 1e-3);
}

TEST_F(Sounds, VorbisSoundsTheSameStreamedOrNot) {
  const support::TempFolder folder;
  const Bytes bytes = Vorbis(44100, Tone(44100, 8820, 440));
  const FilePath file = folder.Write("tone.ogg", bytes);
  source.loop = true;
  for (const bool streamed : {false, true}) {
    const Owned<AudioClip> clip = Await(AudioClip::FromVorbis(file, streamed, {}));
    EXPECT_EQ(clip->Channels(), 2);
    EXPECT_DOUBLE_EQ(clip->Length(), 0.2);
    source.clip = clip;
    source.Play();
    // This plays the whole clip once, so that what is heard next comes after the loop's seam.
    audio.Mix(2 * Tenth);
    const Vec2 heard = Heard();
    EXPECT_NEAR(heard.x, 0.5, 0.05);
    EXPECT_NEAR(heard.y, 0, 0.02);
    EXPECT_THROW(Await(AudioClip::FromVorbis(folder.Write("cut.ogg", ByteSpan(bytes).first(200)), streamed, {})),
                 DataError);
  }
  CancelSource cancel;
  cancel.Cancel();
  EXPECT_THROW(Await(AudioClip::FromVorbis(file, false, cancel.Token())), CancelledError);
}

// SDL's silent device lets a real audio thread run the function.
TEST(AudioThread, AFunctionIsOverWhenItsSourceHasBeenStopped) {
  const std::function<void(AudioSource&)> endings[] = {
      [](AudioSource& source) { source.Stop(); }, [](AudioSource& source) { source.clip = nullptr; },
      [](AudioSource& source) { Destroy(source.clip); }, [](AudioSource& source) { Destroy(source.Owner()); }};
  // SDL chooses its driver when audio is opened, so this has to come before the engine is made.
  setenv("SDL_AUDIODRIVER", "dummy", true);
  Engine engine({.graphics = Graphics::None, .soundOutput = true});
  for (const auto& end : endings) {
    std::atomic<int> begun = 0, finished = 0;
    const Owned<AudioClip> clip = AudioClip::FromFunction("slow", Rate, 1, [&](std::span<float>) {
      ++begun;
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      ++finished;
    });
    auto& source = SceneObject::Create("speaker").Add<AudioSource>();
    source.clip = clip;
    source.Play();
    MainThread::RunUntil([&] { return begun > 0; }, 60);
    end(source);
    // If a call were still running when the source ended, begun would already be ahead of this
    // number. Waiting until the clock has moved on gives a late call the chance to show itself.
    const int calls = finished;
    engine.audio.Restart();
    MainThread::RunUntil([&, from = engine.audio.Clock()] { return engine.audio.Clock() > from + 0.02; }, 60);
    EXPECT_EQ(begun, calls);
  }
}

}  // namespace
}  // namespace engine
