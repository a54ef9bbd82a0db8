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

// All that the game plays from the bank: the server's orders, the place and its music, fights, steps and clicks. They
// are heard from the player's head, turned as the camera is. Without a bank it is silent. Main thread.
class GameAudio final : public MainTasks {
 public:
  GameAudio(Engine& engine, ClientState& client, const SoundScene& scene);
  ~GameAudio();

  // Null: none.
  void BindAudioBank(std::shared_ptr<AudioBank> opened);
  void UpdateGameAudio();
  void PauseGameAudio(bool paused);
  // At the end of a stay in the world, and when the player is teleported.
  void ResetGameAudio();
  void RestartAudioOutput(std::string_view reason);

  bool ApplyAudioPacket(const WorldPacket& packet);
  void ObserveGameplayAudio(const WorldPacket& packet);
  void QueueAnimationSounds(const WorldEntity& npc, const ClipState& state);

  // Null without a bank and in the background. It is good until the next reset or restart.
  GameAudioPlayback* EnsureGameAudio();

  // With the name of each sound as it begins.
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
  std::optional<CombatSounds> combat;  // once a table of bindings has been accepted
  bool bindingsFailed = false;
  Footsteps footsteps;
  Owned<SceneObject> listener;
  OutputWatchdog watchdog;
  bool missesOutput = false;  // and the log says so
  double lastClick = -INFINITY;
  const Subscription clicks;
};

}  // namespace orvessa
