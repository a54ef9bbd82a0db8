#pragma once

#include "audio/ambience/game_world_audio.h"
#include "audio/gameplay/combat_sounds.h"
#include "audio/gameplay/footsteps.h"
#include "audio/gameplay/output_watchdog.h"

namespace engine {
class Engine;
}

namespace orvessa {

struct ClientState;

// Plays everything that comes from the bank: the server's orders, ambience and music, fights, steps and clicks. The
// listener is at the player's head, and turned like the camera. Silent without a bank. Main thread.
class GameAudio final : public MainTasks {
 public:
  GameAudio(Engine& engine, ClientState& client, const SoundScene& scene);
  ~GameAudio();

  // Null removes the bank.
  void BindAudioBank(std::shared_ptr<AudioBank> opened);
  void UpdateGameAudio();
  void PauseGameAudio(bool paused);
  // Call at the end of a stay in the world, and when the player is teleported.
  void ResetGameAudio();
  void RestartAudioOutput(std::string_view reason);

  bool ApplyAudioPacket(const WorldPacket& packet);
  void ObserveGameplayAudio(const WorldPacket& packet);
  void QueueAnimationSounds(const WorldEntity& npc, const ClipState& state);

  // Null without a bank, and in the background. Valid until the next reset or restart.
  GameAudioPlayback* EnsureGameAudio();

  // Raised with the name of each sound when it begins.
  Event<std::string_view> SoundStarted;

 private:
  Task<> AcceptBindings();
  void UpdateGameplayAudio(const WorldEntity& player, GameAudioPlayback& playback);
  void UpdateGameplayListener(const WorldEntity& player);
  void WatchAudioOutput();
  void EndPlayback();
  void InterfaceAudioClicked();
  bool HearsFights() const;

  Engine& engine;
  ClientState& client;
  const SoundScene& scene;
  std::shared_ptr<AudioBank> bank;
  std::unique_ptr<GameAudioPlayback> playback;
  std::optional<GameWorldAudio> worldAudio;
  bool night = false;
  SoundCues cues;
  std::optional<CombatSounds> combat;  // set once the table of bindings has been accepted
  bool bindingsFailed = false;
  Footsteps footsteps;
  Owned<SceneObject> listener;
  OutputWatchdog watchdog;
  bool missesOutput = false;  // there is no output, and this has been logged
  double lastClick = -INFINITY;
  const Subscription clicks;
};

}  // namespace orvessa
