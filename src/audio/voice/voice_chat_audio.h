#pragma once

#include <map>
#include <memory>

#include "audio/voice/voice_transport.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// The microphone on its way to the transport, and the other players on their way to the mixer. Failures of the coder or
// of the device are thrown. Main thread.
class VoiceChatAudio {
 public:
  static constexpr std::size_t MostSpeakers = 16;
  static constexpr double StaleSeconds = 0.3, SpeakerSeconds = 2;

  VoiceChatAudio(Engine& engine, Clock& clock);
  ~VoiceChatAudio();

  bool Recording() const { return microphone != nullptr; }
  void StartMicrophone();
  void StopMicrophone();
  // Once a frame.
  void Capture(VoiceTransport& transport);

  void Receive(const VoiceTransport::Frame& frame, float volume);
  // Once a frame: those who have fallen silent are let go.
  void Tick(float volume);
  void Silence();
  bool Audible(std::int32_t playerId) const;
  int Speakers() const { return int(speakers.size()); }
  int DecodedFrames() const { return decodedFrames; }

 private:
  class Microphone;
  class Speaker;

  Engine& engine;
  Clock& clock;
  std::unique_ptr<Microphone> microphone;
  std::map<std::int32_t, std::unique_ptr<Speaker>> speakers;
  int decodedFrames = 0;
};

}  // namespace orvessa
