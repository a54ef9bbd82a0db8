#pragma once

#include <memory>
#include <string>

#include "audio/voice/voice_protocol.h"
#include "runtime/clock.h"

namespace runtime {
class Thread;
}

namespace orvessa {

// One conversation with the voice server, held by a thread of its own. Nothing here waits for the network, its end
// neither. Both queues drop their oldest frame when they are full. After a failure it is of no more use.
class VoiceTransport {
 public:
  static constexpr std::size_t MostOutgoing = 5, MostIncoming = 32;
  static constexpr double HelloSeconds = 2, TalkStateSeconds = 0.4, SilenceSeconds = 3;

  struct Frame : VoiceMedia {
    double received = 0;
  };
  struct Status {
    std::optional<VoiceControl> control;
    double controlAt = 0;    // when it arrived
    bool connected = false;  // that was a short while ago
    bool failed = false;
    std::int64_t audioFrames = 0;

    bool MayTransmit() const { return connected && control->transmit; }
    bool MayListen() const { return connected && control->listen; }
  };

  VoiceTransport(std::string host, int port, const VoiceBinding& binding, Clock& clock);
  ~VoiceTransport();

  Status Current() const;
  void Talk(bool enabled);
  // Dropped unless the player talks, and may.
  void SendAudio(Bytes media);
  std::optional<Frame> TryReceive();
  void DiscardAudio();

 private:
  struct Shared;
  class Conversation;

  const std::shared_ptr<Shared> shared;
  std::unique_ptr<Thread> thread;
};

}  // namespace orvessa
