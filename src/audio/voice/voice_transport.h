#pragma once

#include <memory>
#include <string>

#include "audio/voice/voice_protocol.h"
#include "runtime/clock.h"

namespace runtime {
class Thread;
}

namespace orvessa {

// A connection to the voice server, on a thread of its own. Nothing here waits for the network, not even the
// destructor. Both queues drop their oldest frame when they are full. Cannot be used again after a failure.
class VoiceTransport {
 public:
  static constexpr std::size_t MostOutgoing = 5, MostIncoming = 32;
  static constexpr double HelloSeconds = 2, TalkStateSeconds = 0.4, SilenceSeconds = 3;

  struct Frame : VoiceMedia {
    double received = 0;
  };
  struct Status {
    std::optional<VoiceControl> control;
    double controlAt = 0;    // when `control` arrived
    bool connected = false;  // `control` arrived recently
    bool failed = false;
    std::int64_t audioFrames = 0;

    bool MayTransmit() const { return connected && control->transmit; }
    bool MayListen() const { return connected && control->listen; }
  };

  VoiceTransport(std::string host, int port, const VoiceBinding& binding, Clock& clock);
  ~VoiceTransport();

  Status Current() const;
  void Talk(bool enabled);
  // Drops the media unless the player talks, and is allowed to.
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
