#pragma once

#include "audio/gameplay/game_audio.h"
#include "audio/voice/voice_chat.h"

namespace orvessa {

class PacketChain;

// The sounds of the game and the voice chat, with their steps in the frame.
class AudioFeatures {
 public:
  AudioFeatures(Engine& engine, ClientState& client, std::unique_ptr<SoundScene> scene);

  void Join(PacketChain& packets);
  void Update();
  void Pause(bool paused);
  void Reset();

 private:
  const std::unique_ptr<SoundScene> scene;

 public:
  GameAudio game;
  VoiceChat voice;

 private:
  const Subscription focusChanged;
};

}  // namespace orvessa
