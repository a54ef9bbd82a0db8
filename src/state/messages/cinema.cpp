/*
 * Picks control frames for a video screen out of NPC page packets, checks them, and keeps the
 * newest with the time it stands for. TryRead looks for the marker, passes the page's text to
 * ParseLines and tests the result with IsConsistent. Accept stores a frame under a receivedAt that
 * is moved back by the packet's age; Fresh and PositionSeconds count from there, so all three need
 * the same clock, in seconds. The screen's object is followed apart from the frames, by
 * ObserveStatic and Removed.
 */
#include "state/messages/cinema.h"

#include <algorithm>
#include <limits>

#include "protocol/deployment.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "runtime/uri.h"
#include "state/messages/message_opcodes.h"
#include "state/requests.h"
#include "state/text_parts.h"

namespace orvessa {

namespace {

constexpr std::size_t TextOffset = 5;  // behind the opcode and the NPC's id
constexpr std::size_t MaximumPageLength = 3060, MaximumTrackLength = 128, MaximumUrlLength = 1024;
constexpr std::int64_t LongestTrackMs = 12 * 60 * 60 * 1000, ShortestTrackMs = 100, MaximumVolume = 1000;
constexpr int HttpsPort = 443;

void RequireFrame(bool holds) { Demand(holds, "Invalid Tavrin TV control frame"); }

template <class Test>
bool AllOf(std::string_view text, Test test) {
  return std::all_of(text.begin(), text.end(), test);
}

// The zeros of Shape stand for hexadecimal digits of either case. std::equal gets both ends, so a
// text of another length fails too.
bool IsGuid(std::string_view text) {
  constexpr std::string_view Shape = "00000000-0000-0000-0000-000000000000", HexDigits = "0123456789abcdefABCDEF";
  return std::equal(Shape.begin(), Shape.end(), text.begin(), text.end(),
                    [&](char shape, char c) { return shape == '-' ? c == '-' : HexDigits.find(c) != HexDigits.npos; });
}

bool IsTrack(std::string_view text) {
  return Between(text.size(), 1, MaximumTrackLength) &&
         AllOf(text, [](char c) { return IsAsciiLetter(c) || IsAsciiDigit(c) || c == '-' || c == '.' || c == '_'; });
}

// The "=" must stand directly behind the key. The value may be empty, as a stopped frame needs it
// for its track and url.
std::string_view ValueOf(std::string_view line, std::string_view key) {
  RequireFrame(line.starts_with(key) && line.substr(key.size()).starts_with('='));
  return line.substr(key.size() + 1);
}

std::int64_t NumberOf(std::string_view line, std::string_view key, std::int64_t maximum) {
  const auto number = ParseDigits<std::int64_t>(ValueOf(line, key));
  RequireFrame(number && *number <= maximum);
  return *number;
}

CinemaFrame ParseLines(std::string_view body) {
  const auto lines = Split(body, '\n');
  // The last line ends with a line feed too, which leaves an empty part at the end. Seven lines
  // thus give 8 parts, and 9 parts mean that the volume is there as well; without it the volume
  // stays 0.
  RequireFrame(Between(lines.size(), 8, 9) && lines.back().empty());
  CinemaFrame frame;
  frame.session = ValueOf(lines[0], "session");
  frame.revision = NumberOf(lines[1], "revision", std::numeric_limits<std::int64_t>::max());
  frame.status = ValueOf(lines[2], "status");
  frame.track = ValueOf(lines[3], "track");
  frame.positionMs = NumberOf(lines[4], "positionMs", LongestTrackMs);
  frame.durationMs = NumberOf(lines[5], "durationMs", LongestTrackMs);
  frame.url = ValueOf(lines[6], "url");
  if (lines.size() == 9) frame.volume = NumberOf(lines[7], "volume", MaximumVolume);
  return frame;
}

// The position must lie below the duration: a track of 100 ms, the shortest that passes, allows
// positions up to 99.
bool IsConsistent(const CinemaFrame& frame) {
  if (frame.Stopped())
    return frame.track.empty() && frame.url.empty() && frame.durationMs == 0 && frame.positionMs == 0;
  return (frame.Playing() || frame.status == "paused") && IsTrack(frame.track) && frame.durationMs >= ShortestTrackMs &&
         frame.positionMs < frame.durationMs && CinemaFrame::AllowedUrl(frame.url);
}

}  // namespace

bool CinemaFrame::HasControlMarker(ByteSpan packet) {
  // The text has two bytes per character, so the 27 characters of Prefix need 5 + 54 = 59 bytes.
  // The size is tested first, because the reads below rely on it.
  if (packet.size() < TextOffset + 2 * Prefix.size() || packet[0] != MessageOpcode::NpcPage) return false;
  WireReader text(packet.subspan(TextOffset));
  return AllOf(Prefix, [&](char c) { return text.H() == c; });
}

std::optional<CinemaFrame> CinemaFrame::TryRead(ByteSpan packet) {
  if (!HasControlMarker(packet)) return std::nullopt;
  WireReader reader = BodyOf(packet);
  const std::int32_t npc = reader.D();
  const std::string page = reader.S(8192);
  // The chain also reads the fields, from left to right, so its order is the order of the packet.
  RequireFrame(npc == 0 && reader.D() == 0 && reader.D() == 0 && reader.C() == 0);
  reader.End();
  // The lower bound keeps Prefix and Suffix from overlapping; without it the length computed for
  // the body below could wrap around.
  RequireFrame(Between(page.size(), Prefix.size() + Suffix.size(), MaximumPageLength) && page.ends_with(Suffix) &&
               AllOf(page, [](Byte c) { return c == '\n' || Between(c, 0x20, 0x7F); }));
  CinemaFrame frame =
      ParseLines(std::string_view(page).substr(Prefix.size(), page.size() - Prefix.size() - Suffix.size()));
  RequireFrame(IsGuid(frame.session) && IsConsistent(frame));
  return frame;
}

bool CinemaFrame::AllowedUrl(std::string_view text) {
  if (text.size() > MaximumUrlLength || !AllOf(text, [](Byte c) { return Between(c, 0x21, 0x7E) && c != '\\'; })) {
    return false;
  }
  const auto uri = Uri::Parse(text);
  return uri && uri->Scheme() == "https" && EqualsNoCase(uri->Host(), Deployment::Current().publicWebHost) &&
         uri->Port() == HttpsPort && uri->UserInfo().empty() && uri->Fragment().empty();
}

bool CinemaStore::InRange(WorldPosition point, WorldPosition centre, double radius) {
  return SquaredDistance(point, centre) < radius * radius;
}

Bytes CinemaStore::SyncRequest() {
  return BeginRequest(MessageRequestOpcode::Bypass).S("voiced_dunmartv sync 2").Bytes();
}

// A screen that can't be targeted clears the id, while packets about other objects leave it alone.
void CinemaStore::ObserveStatic(const DoorPacket& packet) {
  if (!packet.IsDoor() && packet.permanentId == PermanentId) objectId = packet.targetable ? packet.objectId : 0;
}

void CinemaStore::Removed(std::int32_t id) {
  if (id == objectId) objectId = 0;
}

bool CinemaStore::Accept(CinemaFrame next, double now, double packetAge) {
  if (!std::isfinite(now) || !IsMagnitude(packetAge) || packetAge >= FreshSeconds) return false;
  // Revisions are compared within one session. An equal one is accepted and renews receivedAt, and
  // a new session may start with a lower number.
  if (frame && frame->session == next.session && frame->revision > next.revision) return false;
  frame = std::move(next);
  // A frame that is accepted at 100 with an age of 2 counts from 98, and is fresh until just
  // before 103.
  receivedAt = now - packetAge;
  return true;
}

bool CinemaStore::CanInteract(WorldPosition point) const {
  return objectId >= 1 && InRange(point, InteractionPosition, InteractionRange);
}

bool CinemaStore::Fresh(double now) const { return frame && now >= receivedAt && now - receivedAt < FreshSeconds; }

double CinemaStore::PositionSeconds(double now) const {
  // A playing track runs on from the reported position: 61500 ms received at 98 gives 63.5 s at
  // 100. A paused one stands still, and the duration is the limit.
  if (!frame) return 0;
  const double elapsed = frame->Playing() ? std::max(0.0, now - receivedAt) : 0;
  return std::min(frame->durationMs / 1000.0, frame->positionMs / 1000.0 + elapsed);
}

}  // namespace orvessa
