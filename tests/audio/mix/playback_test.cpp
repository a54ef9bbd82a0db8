/*
 * Plays sounds through the real mixer and measures what comes out: loudness, side, clicks and
 * silence, along with which sounds keep their place and which give way. Start waits until a sound
 * has begun, and Listen then mixes and moves the clock, so a measurement covers exactly the
 * seconds asked for. The settings are shared by the whole program, so a test that changes them
 * affects whatever reads them next. The cache is also tested alone, with files that claim a size
 * they do not have, and so are the chimes of the chat.
 */
#include "audio/playback/chat_sounds.h"
#include "audio/playback/chimes.h"
#include "audio/sound_names.h"
#include "mix_fixture.h"
#include "runtime/preferences.h"
#include "state/messages/chat.h"
#include "state/messages/play_sound.h"
#include "support/await.h"

namespace orvessa {
namespace {

using namespace testing;
using enum GameAudioChannel;
using Playback = MixFixture;

constexpr std::string_view Bell = "AmbSound.Town.bell", Stream = "AmbSound.Water.stream";

TEST_F(Playback, FarThingsAreQuietAndOnTheirSide) {
  // The short Listen after Stop lets the sound die away, or its rest would be counted in the next
  // measurement.
  const auto hear = [&](Vec3 at) {
    const auto key = Start({.name = Bell, .at = at, .radius = 30});
    Heard heard = Listen(0.3);
    playback.Stop(key);
    Listen(0.1);
    return heard;
  };
  const Heard near = hear({3, 0, 0}), far = hear({25, 0, 0}), left = hear({-3, 0, 0});
  EXPECT_GT(near.Right(), 3 * near.Left());
  EXPECT_GT(left.Left(), 3 * left.Right());
  // Loudness falls in a straight line to zero at the radius: (30 - 25) / (30 - 3) is 5 / 27, about
  // 0.19. At 31 the bell is out of reach and exactly silent.
  EXPECT_NEAR(far.Rms() / near.Rms(), 5.0 / 27, 0.01);
  EXPECT_EQ(hear({0, 0, 31}).Peak(), 0);
}

TEST_F(Playback, EachChannelObeysItsOwnVolumeAndTheMaster) {
  for (int number = 0; number < GameAudioSettings::ChannelCount; ++number) {
    SCOPED_TRACE(number);
    // The neighbour is turned down to 0.1 below and must change nothing. The remainder wraps
    // channel 6 round to 0.
    const auto channel = GameAudioChannel(number), other = GameAudioChannel((number + 1) % 7);
    const auto loudness = [&] {
      const auto key = Start({.name = Bell, .channel = channel, .asMusic = channel == Music});
      const float rms = Listen(0.2).Rms();
      playback.Stop(key);
      Listen(0.1);
      return rms;
    };
    const float full = loudness();
    EXPECT_GT(full, 0.01);
    GameAudioSettings::Set(other, 0.1f, true);
    GameAudioSettings::Set(channel, 0.5f, true);
    EXPECT_NEAR(loudness() / full, 0.5, 0.01);
    GameAudioSettings::SetMaster(0.5f, true);
    // The two volumes multiply: 0.5 for the channel times 0.5 for the master is 0.25.
    EXPECT_NEAR(loudness() / full, 0.25, 0.01);
    GameAudioSettings::Set(channel, 0.5f, false);
    EXPECT_LT(loudness(), 1e-5);
    playback.StopMusic();
    // Without this the next channel would be measured with the master at a half and its own volume
    // at 0.1.
    GameAudioSettings::RestoreDefaults();
  }
}

// A click is a bend in the wave that is sharper than all others in the sound.
TEST_F(Playback, NoLoopClicksOrPausesAtItsSeam) {
  for (const char* name :
       {"AmbSound.Air.wind", "AmbSound.Water.surf", "AmbSound.Water.stream", "AmbSound.Night.crickets"}) {
    SCOPED_TRACE(name);
    const double length = Await(bank->Resolve(name, {}))->durationSeconds;
    // The samples of the two ears alternate, so a step of 2 stays in one ear. A straight run such
    // as 0.1, 0.2, 0.3 gives 0, while a jump 0, 0, 0.5 gives 0.5. The loop begins at 4 to have two
    // earlier samples.
    const auto sharpest = [](const Heard& heard) {
      float bend = 0;
      for (std::size_t i = 4; i < heard.samples.size(); ++i)
        bend = std::max(bend, std::abs(heard.samples[i] - 2 * heard.samples[i - 2] + heard.samples[i - 4]));
      return bend;
    };
    const auto key = Start({.name = name, .channel = Interface, .loop = true});
    // The half second before ends 0.02 s ahead of the loop's end, so the 0.04 s of the seam reach
    // equally far to both sides of it.
    Listen(length - 0.52);
    const Heard before = Listen(0.5), seam = Listen(0.04), after = Listen(0.5);
    EXPECT_LE(sharpest(seam), 1.2 * std::max(sharpest(before), sharpest(after)));
    // A gap at the seam would show as a drop in loudness, which the test for clicks alone could
    // miss.
    EXPECT_GT(seam.Rms(), 0.3 * std::min(before.Rms(), after.Rms()));
    EXPECT_TRUE(playback.IsPlaying(key));
    playback.Stop(key);
  }
}

TEST_F(Playback, TheNinthSoundTakesThePlaceOfALessImportantOneOnly) {
  Preload(std::array{Bell});
  const auto oldest = playback.Play({.name = Bell}), ambient = playback.Play({.name = Bell, .channel = Ambience});
  // The oldest, the ambient one and these six fill all eight places. The ninth takes that of the
  // ambient sound, although the oldest has been there longer.
  for (int i = 0; i < 6; ++i) playback.Play({.name = Bell});
  const auto ninth = playback.Play({.name = Bell});
  EXPECT_TRUE(playback.IsPlaying(ninth));
  EXPECT_FALSE(playback.IsPlaying(ambient));
  // Now the eight are of equal weight, so another plain sound is refused with the key 0. An
  // important one gets in, at the cost of the oldest.
  EXPECT_EQ(playback.Play({.name = Bell}), 0);
  EXPECT_NE(playback.Play({.name = Bell, .important = true}), 0);
  EXPECT_FALSE(playback.IsPlaying(oldest));
  EXPECT_TRUE(playback.IsPlaying(ninth));
  Listen(6.2);
  EXPECT_FALSE(playback.IsPlaying(ninth));
}

TEST_F(Playback, ASoundFollowsItsActorAndEndsWithHim) {
  actors[7] = {3, 0, 0};
  const auto key = Start({.name = Stream, .objectId = 7, .loop = true});
  // No actor 8 exists, so this sound stays at its own position. A sound ends when an actor that
  // was found is gone, not when there never was one.
  const auto stranger = Start({.name = Stream, .at = {0, 0, 70}, .objectId = 8, .loop = true});
  const Heard right = Listen(0.3);
  actors[7] = {-3, 0, 0};
  const Heard left = Listen(0.3);
  EXPECT_GT(right.Right(), 2 * right.Left());
  EXPECT_GT(left.Left(), 2 * left.Right());
  actors.clear();
  playback.Tick();
  EXPECT_FALSE(playback.IsPlaying(key));
  EXPECT_TRUE(playback.IsPlaying(stranger));
}

TEST_F(Playback, MusicWaitsForItsChannelAndHoldsItsPlaceInTheBackground) {
  GameAudioSettings::Set(Music, 1, false);
  // Music is kept although it is 60 s old and its channel is off; it starts once the channel is
  // turned on.
  playback.Observe({.type = 1, .name = "harbour"}, 60);
  EXPECT_FALSE(playback.MusicPlaying());
  GameAudioSettings::Set(Music, 1, true);
  playback.Tick();
  StepUntil([&] { return !started.empty(); });
  EXPECT_GT(Listen(1).Rms(), 0.005);

  const auto effect = Start({.name = Bell});
  // A pause ends effects and refuses new ones, but only holds the music.
  playback.SetPaused(true);
  EXPECT_FALSE(playback.IsPlaying(effect));
  EXPECT_EQ(playback.Play({.name = Bell}), 0);
  Listen(0.1);
  EXPECT_LT(Listen(0.2).Peak(), 1e-4);
  playback.SetPaused(false);
  EXPECT_GT(Listen(0.2).Rms(), 0.005);

  GameAudioSettings::Set(Music, 0, true);
  Listen(0.5);
  GameAudioSettings::Set(Music, 1, true);
  EXPECT_GT(Listen(0.2).Rms(), 0.005);
  // The tune is listed once, so neither the pause nor the volume of 0 made it start again.
  EXPECT_THAT(started, ElementsAre("harbour", Bell));
}

TEST_F(Playback, TheServersSoundsGoByTheirNamesAndNeverComeLate) {
  GameAudioSettings::Set(Voices, 1, false);
  // The name alone puts this sound on the voice channel, which is off. The bell that follows is on
  // an open channel but 3.5 s old, too late to be admitted.
  playback.Observe({.name = "monsound.Wolf.pain"}, 0);
  playback.Observe({.name = std::string(Bell)}, 3.5);
  playback.Observe({.name = "ItemSound.quest_finish"}, 2.5);  // the first that is admitted
  // The admitted sound is now 2.5 + 0.6 = 3.1 s old and has not started yet, so it is dropped,
  // while a fresh one of 2.5 s still plays.
  clock.Advance(0.6);
  playback.Observe({.name = "ItemSound.quest_accept"}, 2.5);
  StepUntil([&] {
    playback.Tick();
    return !playback.IsPlaying(1) && !started.empty();
  });
  EXPECT_THAT(started, ElementsAre("ItemSound.quest_accept"));
}

TEST_F(Playback, AMissingSoundIsReportedOnceAndFreesItsPlace) {
  // Both attempts have to give up their key, but the second must not add another warning.
  for (int i = 0; i < 2; ++i) {
    const auto key = playback.Play({.name = "ItemSound.nothing"});
    StepUntil([&] {
      playback.Tick();
      return !playback.IsPlaying(key);
    });
  }
  EXPECT_THAT(log.All(LogLevel::Warning),
              ElementsAre("Звук недоступен: ItemSound.nothing: Audio event is absent: ItemSound.nothing"));
}

TEST_F(Playback, TheCacheSharesADecodingAndEvictsOnlyWhatIsIdle) {
  GameAudioClipCache cache(bank, 2048, clock);
  // Each file claims the largest size that is kept, so eight fill the 16 MiB.
  const auto claiming = [&](std::string_view id, double bytes = 2'097'152) {
    AudioBankFile file = *Await(bank->Resolve(std::string(id), {}));
    file.sampleRate = 1;
    file.durationSeconds = bytes / 4;
    return cache.Acquire(std::make_shared<const AudioBankFile>(file), {});
  };
  EXPECT_EQ(support::Thrown([&] { Await(claiming(Bell, 2'097'153)); }),
            "InvalidOperationError: Short sound requires bounded PCM");
  auto abandoned = claiming(Bell);
  cache.CancelPending();
  // Two requests made before either is ready share one decoding, and so get the same clip. The
  // cancelled request before them must not spoil theirs.
  auto first = claiming(Bell), second = claiming(Bell);
  EXPECT_THROW(Await(std::move(abandoned)), CancelledError);
  std::vector<GameAudioClipCache::Lease> leases;
  leases.push_back(Await(std::move(first)));
  EXPECT_EQ(Await(std::move(second)).Clip(), leases[0].Clip());

  for (const auto& names : {SoundNames::RunSteps, SoundNames::WalkSteps}) {
    for (const std::string_view name : names) leases.push_back(Await(claiming(name)));
  }
  // The bell, the six steps and the click now hold all eight places with leases, so nothing can be
  // evicted and the next request fails.
  leases.push_back(Await(claiming(SoundNames::Click)));
  EXPECT_EQ(support::Thrown([&] { Await(claiming(Stream)); }), "InvalidOperationError: Short sound cache is busy");
  // Lease 2 is the second running step and is released before lease 1, the first one. The stream
  // then evicts the step that has been idle longer, not the one loaded earlier.
  leases[2] = {};
  leases[1] = {};
  Await(claiming(Stream));
  EXPECT_FALSE(cache.TryPin(SoundNames::RunSteps[1]));
  EXPECT_TRUE(cache.TryPin(SoundNames::RunSteps[0]));
  // Trimming drops whatever has no lease. The stream's lease was a temporary that is already gone,
  // while the bell is still held by the first lease.
  cache.TrimIdle();
  EXPECT_FALSE(cache.TryPin(Stream));
  EXPECT_TRUE(cache.TryPin(Bell));
}

TEST_F(Playback, AChatLineChimesOnlyForOthersAndNotTooOften) {
  const ChatMessage whisper{.objectId = 5, .channel = 2, .name = "Lada"}, clan{.objectId = 5, .channel = 4};
  for (int channel = 0; channel < GameAudioSettings::ChannelCount; ++channel)
    GameAudioSettings::Set(GameAudioChannel(channel), 0, false);
  // None of these six may chime: the clan sound is not on, the whisper is his own or 6 s old, and
  // the others are an outgoing line, a system message and a channel without a chime. They come
  // first, so they must not delay the whisper that follows.
  ChatSounds::Observe(clan, 1, 0);
  ChatSounds::Observe(whisper, 5, 0);
  ChatSounds::Observe(whisper, 1, 6);
  ChatSounds::Observe({.channel = 2, .name = "->Lada"}, 1, 0);
  ChatSounds::Observe({.channel = 2, .systemMessageId = 9}, 1, 0);
  ChatSounds::Observe({.channel = 1}, 1, 0);
  EXPECT_EQ(Listen(0.2).Peak(), 0);
  ChatSounds::Observe(whisper, 1, 0);
  // The chime is heard with all game channels off, so it does not go through them.
  EXPECT_NEAR(Listen(1.3).Peak(), 0.8 * 0.7, 0.02);

  // Values out of range are replaced: sound 9 is stored as 5, and a volume that is no number
  // becomes 0.6.
  ChatSounds::Set(ChatSoundKind::Clan, true, 9, NAN);
  EXPECT_EQ(Prefs().GetInt("mobile.audio.chat.clan.sound", 0), 5);
  EXPECT_EQ(ChatSounds::Volume(ChatSoundKind::Clan), 0.6f);
  EXPECT_TRUE(ChatSounds::Observe(clan, 1, 0));
  // A second chime is refused 1.0 s after the first and allowed at 1.6 s. The refused line does
  // not start the wait anew.
  Step(1, 1.0);
  EXPECT_FALSE(ChatSounds::Observe(clan, 1, 0));
  Step(1, 0.6);
  EXPECT_TRUE(ChatSounds::Observe(clan, 1, 0));

  // At 48,000 samples a second, 52,800 are 1.1 s. The last sample is exactly 0, so the sound ends
  // without a click.
  const std::vector<float> bell = SynthesizeChime(3, 48'000);
  EXPECT_EQ(bell.size(), 52'800);
  EXPECT_EQ(bell.back(), 0);
}

}  // namespace
}  // namespace orvessa
