#include <gmock/gmock.h>

#include "audio/gameplay/game_audio.h"
#include "engine/audio/audio.h"
#include "engine/engine.h"
#include "session/client_state.h"
#include "support/audio/listening.h"
#include "support/await.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

constexpr const char *Present = "dummy", *Absent = "none";
constexpr std::string_view Restarted = "OVAudio output restarted · mixer clock stopped";

void SetSoundCard(const char* driver) { setenv("SDL_AUDIODRIVER", driver, true); }

// The game's sounds on an engine that has an output thread of its own, if it finds a card.
struct Listener {
  Listener() { game.BindAudioBank(support::Await(OpenSampleBank())); }

  void Live(int seconds) {
    for (; seconds > 0; --seconds) {
      clock.Advance(1);
      game.UpdateGameAudio();
    }
  }
  // Plays a click to its end, which comes only if the output mixes it.
  void HearAClick() {
    GameAudioPlayback& playback = *game.EnsureGameAudio();
    bool begun = false;
    const Subscription starts = game.SoundStarted.Subscribe([&](std::string_view) { begun = true; });
    const auto key =
        playback.Play({.name = "InterfaceSound.Interface.click_01", .channel = GameAudioChannel::Interface});
    MainThread::RunUntil([&] { return playback.Tick(), !playback.IsPlaying(key); }, 60);
    EXPECT_TRUE(begun);
  }

  support::LogLines log;
  Engine engine{{.graphics = Graphics::None, .soundOutput = true}};
  ManualClock clock;
  ClientState client{clock};
  SoundScene scene;
  GameAudio game{engine, client, scene};
};

TEST(SoundCard, OneThatIsMissingIsLookedForUntilItIsThere) {
  for (const char* atTheStart : {Present, Absent}) {
    SetSoundCard(atTheStart);
    Listener player;
    if (atTheStart == Present) player.HearAClick();

    SetSoundCard(Absent);
    player.engine.audio.Restart();  // as the engine does when its output stops
    ASSERT_FALSE(player.engine.audio.HasOutput());
    player.Live(30);
    EXPECT_EQ(player.log.Count(Restarted), 1);
    EXPECT_EQ(player.log.Count("[Audio] no output"), 1);
    const GameAudioPlayback* kept = player.game.EnsureGameAudio();
    player.Live(30);
    EXPECT_EQ(player.game.EnsureGameAudio(), kept) << "what is loaded stays";

    SetSoundCard(Present);
    for (int second = 0; second < 10 && !player.engine.audio.HasOutput(); ++second) player.Live(1);
    ASSERT_TRUE(player.engine.audio.HasOutput());
    player.HearAClick();
  }
}

}  // namespace
}  // namespace orvessa
