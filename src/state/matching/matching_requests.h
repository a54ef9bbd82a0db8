/*
 * Builds the matching requests that the client sends, as finished byte packets. The functions keep
 * no state: they start a writer with an opcode, append the fields in wire order and return the
 * bytes. Ids, filters and level ranges are checked before writing, so a bad one yields no packet.
 */
#pragma once

#include "state/matching/matching_records.h"
#include "state/player_name.h"

namespace orvessa {

// These numbers belong to the sending direction: Extended(0x0009) is Kick here but Closed in
// MatchingOpcode.
struct MatchingRequest {
  enum : int {
    List = 0x7F,
    Manage = 0x80,
    Join = 0x81,
    Kick = Extended(0x0009),
    Dismiss = Extended(0x000A),
    Leave = Extended(0x000B),
    ExitWaiting = Extended(0x0025),
    Invite = Extended(0x002F),
    Answer = Extended(0x0030),
    Waiting = Extended(0x0031),
  };
};

struct PartyMatchingRequests {
  static constexpr std::int32_t AllRegions = -1, OwnRegion = -2;
  enum LevelMode : std::int32_t { OwnLevel, AllLevels };
  static constexpr int MaximumTitleLength = 64;

  // The MatchingRoomSettings constructor applies this test, which is why Manage doesn't repeat it.
  static bool ValidTitle(std::string_view title) { return !IsBlank(title) && IsSingleLine(title, MaximumTitleLength); }

  static Bytes List(std::int32_t location, std::int32_t levelMode) {
    CheckFilter(location, levelMode);
    return BeginRequest(MatchingRequest::List).D(0).D(location).D(levelMode).Bytes();
  }
  // A `roomId` of 0 creates a room.
  static Bytes Manage(std::int32_t roomId, const MatchingRoomSettings& settings) {
    // Only the id is checked, since the settings were checked on construction; fields changed
    // after that go out as they are.
    RequireArgument(roomId >= 0, "roomId");
    return BeginRequest(MatchingRequest::Manage)
        .D(roomId)
        .D(settings.capacity)
        .D(settings.minLevel)
        .D(settings.maxLevel)
        .D(settings.lootRule)
        .S(settings.title)
        .Bytes();
  }
  static Bytes Join(std::int32_t roomId, std::int32_t location = AllRegions, std::int32_t levelMode = OwnLevel) {
    RequireArgument(roomId >= 1, "id");
    CheckFilter(location, levelMode);
    return BeginRequest(MatchingRequest::Join).D(roomId).D(location).D(levelMode).Bytes();
  }
  static Bytes Kick(std::int32_t memberId) { return Id(MatchingRequest::Kick, memberId).Bytes(); }
  static Bytes Dismiss(std::int32_t roomId) { return Id(MatchingRequest::Dismiss, roomId).D(0).Bytes(); }
  static Bytes Leave(std::int32_t roomId) { return Id(MatchingRequest::Leave, roomId).Bytes(); }
  static Bytes ExitWaiting() { return BeginRequest(MatchingRequest::ExitWaiting).Bytes(); }
  static Bytes Invite(std::string_view name) {
    return BeginRequest(MatchingRequest::Invite).S(CheckedPlayerName(name)).Bytes();
  }
  static Bytes Answer(bool accepted) { return BeginRequest(MatchingRequest::Answer).D(accepted).Bytes(); }
  static Bytes Waiting(std::int32_t minLevel, std::int32_t maxLevel) {
    RequireArgument(minLevel >= 1 && minLevel <= maxLevel && maxLevel <= MatchingRoomSettings::MaximumLevel,
                    "minLevel");
    return BeginRequest(MatchingRequest::Waiting).D(1).D(minLevel).D(maxLevel).D(0).S("").Bytes();
  }

 private:
  // Locations run from OwnRegion (-2) through AllRegions (-1) up to 65535, so the lower bound
  // relies on OwnRegion being the smaller of the two.
  static void CheckFilter(std::int32_t location, std::int32_t levelMode) {
    RequireArgument(Between(location, OwnRegion, 0xFFFF) && Between(levelMode, OwnLevel, AllLevels), "location");
  }
  // Returns the open writer rather than bytes, so that Dismiss can append its extra 0. An id of 0
  // is refused, unlike in Manage.
  static WireWriter Id(int opcode, std::int32_t id) {
    RequireArgument(id >= 1, "id");
    WireWriter writer = BeginRequest(opcode);
    writer.D(id);
    return writer;
  }
};

}  // namespace orvessa
