/*
 * Follows what the player observes, and reads the list of arenas from a server page. Apply drops
 * packets that Handles refuses, then updates the view point, the fighters, or the kind and side.
 * Set and ClearFighters raise separate revisions, so a change of health does not look like a
 * change of mode. ParseMatchList uses no state of the store: it finds the links, cuts the page
 * into one segment per link, and takes the state and names from each segment.
 */
#include "state/olympiad/observation_store.h"

#include <algorithm>
#include <optional>

#include "runtime/text_scanner.h"
#include "state/messages/message_opcodes.h"
#include "state/olympiad/observation_requests.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

using Kind = ObservationKind;

constexpr std::string_view ArenaCommand = "arenachange", Space = "&nbsp;";
constexpr int SpectatorMode = 3;

// Marks a proper link whose number cannot be used. It stays among the links because it still ends
// the segment of the one before it.
constexpr int UnfitArena = -1;

// Returns the number in a link like "bypass arenachange 3", or nothing when `command` belongs to no such link.
std::optional<int> ArenaBehind(std::string_view html, std::size_t command) {
  const std::string_view before = html.substr(0, command), word = TrimEnd(before);
  // Equal sizes mean that no blank stands before the command. The six characters before the blanks
  // must be "bypass".
  if (word.size() == before.size() || word.size() < 6 || !EqualsNoCase(word.substr(word.size() - 6), "bypass"))
    return std::nullopt;
  TextScanner rest(html.substr(command + ArenaCommand.size()));
  if (rest.Blanks().empty()) return std::nullopt;
  const std::string_view digits = rest.Digits();
  if (digits.empty()) return std::nullopt;
  // A number that does not fit an int is treated like one above LastId: 1000 is accepted, 1001
  // gives UnfitArena.
  const int id = ParseInteger<int>(digits).value_or(UnfitArena);
  return id <= OlympiadArena::LastId ? id : UnfitArena;
}

// Returns the number of the first complete reference, so "&$906;" gives 906. One without digits or
// semicolon is passed over.
int StateIn(std::string_view segment) {
  for (TextScanner rest(segment); rest.Until("&$");) {
    const std::string_view digits = rest.Digits();
    if (!digits.empty() && rest.Skip(";")) return ParseInteger<int>(digits).value_or(0);
  }
  return 0;
}

// Reads the names from ">First&nbsp;/&nbsp;Second<", in which blanks may stand anywhere.
void ReadNames(std::string_view segment, OlympiadArena& arena) {
  constexpr std::string_view Borders = "<>&";
  std::size_t from = 0;
  // Tries each "&nbsp;" as the one before the separator. In ">Ann&nbsp;/&nbsp;Bob<" it stands at
  // 4, the border at 0, and the names are "Ann" and "Bob".
  for (std::size_t at; (at = segment.find(Space, from)) != segment.npos; from = at + 1) {
    TextScanner rest(segment.substr(at + Space.size()));
    rest.Blanks();
    if (!rest.Skip("/") && !rest.Skip(":")) continue;
    rest.Blanks();
    if (!rest.Skip(Space)) continue;
    const std::string_view after = rest.Rest(), second = after.substr(0, after.find_first_of(Borders));
    // The second name must run up to the start of a tag; the end of the text or another border
    // does not count.
    if (second.size() == after.size() || after[second.size()] != '<') continue;
    const std::size_t border = segment.substr(0, at).find_last_of(Borders);
    // The first name must begin behind the end of a tag or behind another "&nbsp;". Any other
    // border makes the search go on.
    if (border == segment.npos || segment[border] == '<') continue;
    const bool spaced = segment.substr(border).starts_with(Space);
    if (segment[border] == '&' && !spaced) continue;
    const std::size_t start = border + (spaced ? Space.size() : 1);
    if (start > at) continue;
    const std::string_view first = Trim(segment.substr(start, at - start));
    if (first.empty() || Trim(second).empty()) continue;
    arena.first = first;
    arena.second = Trim(second);
    return;
  }
}

}  // namespace

Bytes ObservationRequests::Command(std::string_view command) {
  if (command.empty() || Length16(command) > MaximumCommandLength) throw ArgumentError("Invalid bypass", "command");
  return BeginRequest(MessageRequestOpcode::Bypass).S(command).Bytes();
}

// The two plain opcodes belong to other packets when the length differs.
bool ObservationStore::Handles(ByteSpan packet) {
  switch (PacketKey(packet)) {
    case ObservationOpcode::ObserverStart: return packet.size() == ObserverStartLength;
    case ObservationOpcode::ObserverEnd: return packet.size() == ObserverEndLength;
    case ObservationOpcode::MatchEnd:
    case ObservationOpcode::UserInfo:
    case ObservationOpcode::Mode: return true;
    default: return false;
  }
}

bool ObservationStore::Apply(ByteSpan packet) {
  if (!Handles(packet)) return false;
  WireReader reader = BodyOf(packet);
  switch (PacketKey(packet)) {
    // Handles has already matched the exact length, so there is no End check here.
    case ObservationOpcode::ObserverStart:
      viewPoint = WorldPosition::Read(reader);
      viewYaw = reader.D();
      viewPitch = reader.D();
      Set(Kind::Tower, ownSide);
      break;
    case ObservationOpcode::ObserverEnd:
      // Ends only watching from a tower; an Olympiad is left through ApplyMode.
      if (kind == Kind::Tower) Set(Kind::None, ownSide);
      break;
    case ObservationOpcode::MatchEnd:
      reader.End();
      ClearFighters();
      break;
    case ObservationOpcode::UserInfo: ApplyFighter(reader); break;
    case ObservationOpcode::Mode: ApplyMode(reader); break;
  }
  return true;
}

void ObservationStore::ApplyFighter(WireReader& reader) {
  const int side = reader.C();
  OlympiadFighter next{.objectId = reader.D()};
  next.name = reader.S(MaximumNameLength);
  next.classId = reader.D();
  for (std::int32_t* figure : {&next.hp, &next.maxHp, &next.cp, &next.maxCp}) *figure = std::max(0, reader.D());
  reader.End();
  // An unknown side is ignored without an error, but only after the whole packet was read. Sides 1
  // and 2 go to slots 0 and 1.
  if (!Between(side, 1, Sides)) return;
  fighters[side - 1] = std::move(next);
  ++fighterRevision;
}

// Mode 0 means no match, 1 and 2 are the player's own side, and SpectatorMode means watching.
void ObservationStore::ApplyMode(WireReader& reader) {
  const int mode = reader.C();
  reader.End();
  Demand(mode <= SpectatorMode, "Invalid Olympiad mode");
  if (mode == SpectatorMode) {
    // The fighters of his own match go when he starts to watch. With side 0 they stay, so data
    // that came before this packet is kept.
    if (ownSide != 0) ClearFighters();
    return Set(Kind::Olympiad, 0);
  }
  // Repeating the current side keeps the fighters.
  if (mode == 0 || mode != ownSide) ClearFighters();
  // A tower view survives this packet, while watching an arena ends: mode 1 after mode 3 gives
  // None and side 1.
  Set(kind == Kind::Olympiad ? Kind::None : kind, mode);
}

void ObservationStore::Set(ObservationKind newKind, int newSide) {
  // Unchanged values do not raise the revision, so a new view point alone does not show in it.
  if (kind == newKind && ownSide == newSide) return;
  kind = newKind;
  ownSide = newSide;
  ++revision;
}

void ObservationStore::ClearFighters() {
  fighters = {};
  ++fighterRevision;
}

void ObservationStore::ForgetFighters() {
  // Without known fighters the revision stays, which spares readers a needless update.
  if (HasFighters()) ClearFighters();
}

void ObservationStore::Reset() {
  // Both counters continue from their old values, so a reset is seen as a change.
  const std::int64_t next = revision + 1, nextFighters = fighterRevision + 1;
  *this = {};
  revision = next;
  fighterRevision = nextFighters;
}

bool ObservationStore::IsMatchList(std::string_view html) { return FindNoCase(html, ArenaCommand) != html.npos; }

std::vector<OlympiadArena> ObservationStore::ParseMatchList(std::string_view html) {
  struct Link {
    std::size_t at;
    int arena;
  };
  std::vector<Link> links;
  for (std::size_t at = 0; (at = FindNoCase(html, ArenaCommand, at)) != html.npos; at += ArenaCommand.size()) {
    if (const std::optional<int> arena = ArenaBehind(html, at)) links.push_back({at, *arena});
  }
  std::vector<OlympiadArena> arenas;
  for (std::size_t i = 0; i < links.size(); ++i) {
    // The first link to an arena wins. Skipped links still bound the segments of their neighbours.
    if (links[i].arena == UnfitArena || std::ranges::count(arenas, links[i].arena, &OlympiadArena::id) > 0) continue;
    const std::size_t end = i + 1 < links.size() ? links[i + 1].at : html.size();
    const std::string_view segment = html.substr(links[i].at, end - links[i].at);
    // The reference is used before the next emplace_back, which may move the elements.
    OlympiadArena& arena = arenas.emplace_back(OlympiadArena{.id = links[i].arena, .state = StateIn(segment)});
    ReadNames(segment, arena);
  }
  return arenas;
}

}  // namespace orvessa
