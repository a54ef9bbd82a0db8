/*
 * Hands incoming packets to game audio and voice chat, and updates, pauses and resets the two,
 * with a RunStep around each step.
 */
#include "audio/audio_features.h"

#include "engine/engine.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "session/drain/packet_chain.h"

namespace orvessa {

// Member order matters: `game` takes a reference to `scene`, so the scene comes first, and the
// subscription comes last, so it is destroyed before the `voice` it calls.
AudioFeatures::AudioFeatures(Engine& engine, ClientState& client, std::unique_ptr<SoundScene> actors)
    : scene(std::move(actors)),
      game(engine, client, *scene),
      voice(engine, client),
      focusChanged(engine.focusChanged.Subscribe([this](bool focused) {
        // Regaining focus does nothing here, and game audio is not touched.
        if (!focused) voice.SuspendVoiceChat();
      })) {}

void AudioFeatures::Join(PacketChain& packets) {
  packets.Set(PacketConsumer::Voice,
              [this](const WorldPacket& packet) { return voice.ApplyVoicePacket(packet.bytes); });
  packets.Set(PacketConsumer::Audio, std::bind_front(&GameAudio::ApplyAudioPacket, &game));
  packets.Set(PacketObserver::GameplayAudio, std::bind_front(&GameAudio::ObserveGameplayAudio, &game));
}

void AudioFeatures::Update() {
  RunStep("game audio", [&] {
    const auto scope = GamePerformance::Measure("Audio.Update");
    game.UpdateGameAudio();
  });
  RunStep("voice chat", [&] { voice.UpdateVoiceChat(); });
}

void AudioFeatures::Pause(bool paused) {
  // Voice chat has no counterpart for unpausing; only game audio is told about both changes.
  if (paused) RunStep("suspend voice chat", [&] { voice.SuspendVoiceChat(); });
  RunStep("pause game audio", [&] { game.PauseGameAudio(paused); });
}

void AudioFeatures::Reset() {
  RunStep("reset voice chat", [&] { voice.ResetVoiceChat(); });
  RunStep("reset game audio", [&] { game.ResetGameAudio(); });
}

}  // namespace orvessa
