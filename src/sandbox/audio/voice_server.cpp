/*
 * Relays speech over UDP between admitted players and plays a speaker's words back to him in a
 * parrot's name. The thread's loop receives a datagram, lets Answer verify and handle it, then
 * lets SendDue send whatever is due. Admit, Dismiss and Place change the same members from other
 * threads, so everything that touches them runs under `gate`, and the private methods below Serve
 * expect it to be held already. A player must be admitted before he can be placed or heard.
 */
#include "sandbox/audio/voice_server.h"

#include "protocol/wire_reader.h"
#include "protocol/wire_writer.h"
#include "runtime/clock.h"

namespace orvessa::sandbox {
namespace {

constexpr std::string_view Opening = "OVVC\x02";
// A head is 5 bytes of opening, 1 of type, 2 skipped and 2 of length, 10 in all. A client adds 4
// for the player's id and 8 for the sequence, which makes 22.
constexpr int HeadBytes = 10, ClientHeadBytes = 22, TrailerBytes = sizeof(Hash256), LargestMedia = 512;
constexpr int Hello = 1, Audio = 2, Control = 3, TalkState = 4;

constexpr double ControlSeconds = 1, GoneSeconds = 6, FrameSeconds = 0.02, ParrotThinksSeconds = 0.4;
constexpr double BusyTurnSeconds = 0.004, IdleTurnSeconds = 0.25;
// At 0.02 seconds a frame this holds ten seconds of speech.
constexpr std::size_t ParrotMemory = 500;  // frames

double Now() { return Clock::System().Now(); }

}  // namespace

// The thread starts serving here. It is declared last in the class, so the socket, the lock and
// the members exist before it runs.
VoiceServer::VoiceServer() : thread("sandbox voice", ThreadPriority::Normal, [this](Thread& self) { Serve(self); }) {}

VoiceServer::~VoiceServer() {
  thread.Stop();
  socket.Close();
}

Hash256 VoiceServer::Admit(std::int32_t playerId, Terms terms) {
  const std::lock_guard lock(gate);
  const auto [entry, isNew] = members.try_emplace(playerId);
  Member& member = entry->second;
  // Only a new member gets a ticket. Drawing another on a change of terms would make the frames of
  // a client that holds the old one fail.
  if (isNew) RandomBytes(member.ticket);
  member.terms = terms;
  SendControl(member);
  return member.ticket;
}

void VoiceServer::Dismiss(std::int32_t playerId) {
  const std::lock_guard lock(gate);
  members.erase(playerId);
}

void VoiceServer::Place(std::int32_t playerId, WorldPosition position, std::int32_t parrotId) {
  const std::lock_guard lock(gate);
  Member& member = members.at(playerId);
  member.position = position;
  // The parrot is not exchanged while a reply is pending or playing, so one speech is repeated by
  // one voice.
  if (!member.repeatAt) member.parrotId = parrotId;
}

void VoiceServer::Serve(Thread& self) {
  std::array<Byte, 2 * LargestMedia> datagram;
  try {
    for (bool busy = false; !self.IsStopping();) {
      const std::optional<std::size_t> size = socket.Receive(datagram, busy ? BusyTurnSeconds : IdleTurnSeconds);
      // Locked only after the wait, so that a quiet socket does not hold up callers for a quarter
      // of a second.
      const std::lock_guard lock(gate);
      if (size) Answer({datagram.data(), *size});
      busy = SendDue();
    }
  } catch (const DisposedError&) {
  }
}

void VoiceServer::Answer(ByteSpan datagram) {
  // More than 54 bytes means at least one byte of payload, which the look at payload[0] below
  // relies on.
  if (datagram.size() <= ClientHeadBytes + TrailerBytes || !AsText(datagram).starts_with(Opening)) return;
  const ByteSpan signedPart = datagram.first(datagram.size() - TrailerBytes),
                 payload = signedPart.subspan(ClientHeadBytes);
  WireReader head(signedPart.subspan(Opening.size()));
  const int type = head.C();
  head.Skip(2);
  const int length = head.H();
  const auto found = members.find(head.D());
  const std::int64_t sequence = head.Q();
  // The length counts what follows the first 10 bytes: a payload of 100 makes a datagram of 154
  // with length 144.
  if (found == members.end() || length != std::ssize(datagram) - HeadBytes || payload.size() > LargestMedia) return;
  Member& member = found->second;
  if (sequence <= member.lastHeard ||
      !EqualSecretly(HmacSha256(member.ticket, signedPart), datagram.last(TrailerBytes)))
    return;

  // Raised only after the trailer has matched, so a frame with a wrong one cannot make later good
  // frames look old.
  member.lastHeard = sequence;
  member.heardAt = Now();
  member.port = socket.LastWriterPort();
  if (type == Hello) SendControl(member);
  if (type == Audio && member.terms.transmit) Relay(found->first, member, payload);
  if (type == TalkState && payload[0] == 0 && !member.repeatAt && !member.said.empty())
    member.repeatAt = Now() + ParrotThinksSeconds;
}

void VoiceServer::Relay(std::int32_t speakerId, Member& speaker, ByteSpan coded) {
  for (auto& [id, listener] : members) {
    const int shared = speaker.terms.routes & listener.terms.routes;
    const bool isNear = HorizontalDistance(speaker.position, listener.position) <= listener.terms.radius;
    // Nearby counts only within the listener's own radius; other routes ignore distance. If the
    // speaker has Party and Nearby (5) and the listener Nearby (4), they share 4, which is masked
    // to 0 when they are far apart.
    if (id != speakerId && (shared & (isNear ? ~0 : ~Nearby)) != 0) SendAudio(listener, speakerId, coded);
  }
  // Speaking again stops the parrot.
  if (std::exchange(speaker.repeatAt, std::nullopt)) speaker.said.clear();
  // When the memory is full, later frames are dropped and the beginning is kept.
  if (speaker.parrotId != 0 && speaker.said.size() < ParrotMemory) speaker.said.push_back(ToBytes(coded));
}

bool VoiceServer::SendDue() {
  bool repeating = false;
  for (auto& [id, member] : members) {
    if (Now() >= member.controlAt) SendControl(member);
    // The due time advances by one frame, not to the present, so a late turn catches up: due at
    // 10.00 and reached at 10.05, three frames go out and the next is due at 10.06.
    for (; member.repeatAt && !member.said.empty() && Now() >= *member.repeatAt; *member.repeatAt += FrameSeconds) {
      SendAudio(member, member.parrotId, member.said.front());
      member.said.pop_front();
    }
    if (member.said.empty()) member.repeatAt.reset();
    repeating |= member.repeatAt.has_value();
  }
  return repeating;
}

void VoiceServer::SendControl(Member& to) {
  const Terms& terms = to.terms;
  to.controlAt = Now() + ControlSeconds;
  // The radius travels in tens to fit a byte: 700 becomes 70.
  Send(to, Control,
       Bytes{terms.transmit, terms.listen, Byte(terms.routes), Byte(terms.volume), Byte(terms.radius / 10)});
}

void VoiceServer::SendAudio(Member& to, std::int32_t speakerId, ByteSpan coded) {
  if (to.terms.listen) Send(to, Audio, WireWriter().D(speakerId).B(coded).Bytes());
}

void VoiceServer::Send(Member& to, int type, ByteSpan body) {
  // Port 0 means he has not been heard yet. After six seconds of silence nothing more is sent
  // until he is heard again.
  if (to.port == 0 || Now() - to.heardAt > GoneSeconds) return;
  const int length = int(sizeof to.lastSent + body.size()) + TrailerBytes;
  Bytes frame = WireWriter().B(AsBytes(Opening)).C(type).C(0).C(0).H(length).Q(++to.lastSent).B(body).Bytes();
  // The trailer covers the whole frame before it, sequence included, so it must be computed last
  // and appended at the end.
  const Hash256 trailer = HmacSha256(to.ticket, frame);
  frame.insert(frame.end(), trailer.begin(), trailer.end());
  socket.SendToLoopback(to.port, frame);
}

}  // namespace orvessa::sandbox
