#include "audio/voice/voice_transport.h"

#include <deque>
#include <mutex>

#include "runtime/socket.h"
#include "runtime/thread.h"
#include "runtime/workers.h"

namespace orvessa {
namespace {

using Type = VoiceProtocol::Type;

// The payload of a hello: always these bytes. The client does not know what they mean to the server.
constexpr Byte Hello[] = {1, 1, 1, 100, 70};
constexpr double TurnSeconds = 0.01;
constexpr std::size_t LargerThanAnyFrame = 1024;

template <class T>
void PushBounded(std::deque<T>& queue, T value, std::size_t most) {
  if (queue.size() >= most) queue.pop_front();
  queue.push_back(std::move(value));
}

// Returns microseconds since 1970. The server ignores a frame whose number is not higher than the last one, so the
// numbers of a new transport must begin above those of the transport before it.
std::int64_t FirstSequence() { return (Clock::System().Utc() - FromUnix(0)) / (TicksPerSecond / 1000) * 1000; }

}  // namespace

struct VoiceTransport::Shared {
  explicit Shared(Clock& clock) : clock(clock) {}

  // Call with `gate` locked.
  const Status& Refreshed() {
    status.connected = status.control && clock.Now() - status.controlAt < SilenceSeconds;
    return status;
  }

  Clock& clock;
  std::mutex gate;
  Status status;
  std::deque<Frame> incoming;
  std::deque<Bytes> outgoing;
  bool talking = false, closed = false;
};

// The part that runs on the transport's thread.
class VoiceTransport::Conversation {
 public:
  Conversation(Shared& shared, const std::string& host, int port, const VoiceBinding& binding)
      : shared(shared), socket(host, port), binding(binding) {}

  void Run() {
    while (SendDue()) Receive();
    if (greeted) SendTalkState(false);
  }

 private:
  // Returns false once the transport has been destroyed, and with it perhaps its clock.
  bool SendDue() {
    std::unique_lock lock(shared.gate);
    if (shared.closed) return false;
    const double now = shared.clock.Now();
    const bool talks = shared.talking && shared.Refreshed().MayTransmit();
    due.swap(shared.outgoing);
    lock.unlock();

    if (!greeted || now >= nextHello) {
      Send(Type::Hello, Hello);
      greeted = true;
      nextHello = now + HelloSeconds;
    }
    if (talks != saidTalking || (talks && now >= nextTalkState)) {
      SendTalkState(talks);
      nextTalkState = now + TalkStateSeconds;
    }
    for (; talks && !due.empty(); due.pop_front()) Send(Type::Audio, due.front());
    due.clear();
    return true;
  }

  void SendTalkState(bool talks) {
    Send(Type::TalkState, std::array{Byte(talks)});
    saidTalking = talks;
  }

  void Send(Type type, ByteSpan payload) { socket.Send(VoiceProtocol::Encode(binding, type, ++sequence, payload)); }

  void Receive() {
    std::array<Byte, LargerThanAnyFrame> datagram;
    const std::size_t size = socket.Receive(datagram, TurnSeconds).value_or(0);
    auto frame = VoiceProtocol::TryDecode({datagram.data(), size}, binding.ticket, lastSequence);
    const std::lock_guard lock(shared.gate);
    if (!frame || shared.closed) return;
    Status& status = shared.status;
    if (const auto* control = std::get_if<VoiceControl>(&*frame)) {
      status.control = *control;
      status.controlAt = shared.clock.Now();
    } else if (status.control && status.control->listen) {
      ++status.audioFrames;
      PushBounded(shared.incoming, {std::get<VoiceMedia>(std::move(*frame)), shared.clock.Now()}, MostIncoming);
    }
  }

  Shared& shared;
  UdpSocket socket;
  const VoiceBinding binding;
  std::deque<Bytes> due;
  std::int64_t sequence = FirstSequence(), lastSequence = 0;
  double nextHello = 0, nextTalkState = 0;
  bool greeted = false, saidTalking = false;
};

VoiceTransport::VoiceTransport(std::string host, int port, const VoiceBinding& binding, Clock& clock)
    : shared(std::make_shared<Shared>(clock)) {
  thread = std::make_unique<Thread>("OV voice UDP", ThreadPriority::Normal, [=, shared = shared](Thread&) {
    try {
      Conversation(*shared, host, port, binding).Run();
    } catch (const Error&) {
      const std::lock_guard lock(shared->gate);
      shared->status.control.reset();
      shared->status.failed = true;
    }
  });
}

VoiceTransport::~VoiceTransport() {
  {
    const std::lock_guard lock(shared->gate);
    shared->closed = true;
  }
  // A worker waits for the thread, which may still be looking up the host's name.
  PostToWorker([ending = std::move(thread)]() mutable { ending.reset(); });
}

VoiceTransport::Status VoiceTransport::Current() const {
  const std::lock_guard lock(shared->gate);
  return shared->Refreshed();
}

void VoiceTransport::Talk(bool enabled) {
  const std::lock_guard lock(shared->gate);
  shared->talking = enabled;
  if (!enabled) shared->outgoing.clear();
}

void VoiceTransport::SendAudio(Bytes media) {
  const std::lock_guard lock(shared->gate);
  if (shared->talking && shared->Refreshed().MayTransmit())
    PushBounded(shared->outgoing, std::move(media), MostOutgoing);
}

std::optional<VoiceTransport::Frame> VoiceTransport::TryReceive() {
  const std::lock_guard lock(shared->gate);
  if (shared->incoming.empty()) return {};
  Frame frame = std::move(shared->incoming.front());
  shared->incoming.pop_front();
  return frame;
}

void VoiceTransport::DiscardAudio() {
  const std::lock_guard lock(shared->gate);
  shared->incoming.clear();
}

}  // namespace orvessa
