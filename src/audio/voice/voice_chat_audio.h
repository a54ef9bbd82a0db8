#pragma once

#include <map>
#include <memory>

#include "audio/voice/voice_transport.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// Passes speech from the microphone to the transport, and from the transport to the mixer. Throws if the codec or the
// device fails. Main thread.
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
  // Call once a frame: removes speakers who have fallen silent.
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
