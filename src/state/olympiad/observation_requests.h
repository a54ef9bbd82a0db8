#pragma once

#include <string>
#include <string_view>

#include "runtime/text_numbers.h"
#include "state/requests.h"

namespace orvessa {

struct ObservationRequest {
  enum : int { TowerEnd = 0xC1, OlympiadEnd = Extended(0x29), MatchList = Extended(0x2E) };
};

struct ObservationRequests {
  static constexpr int MaximumCommandLength = 256;

  static Bytes MatchList() { return BeginRequest(ObservationRequest::MatchList).Bytes(); }
  static Bytes OlympiadEnd() { return BeginRequest(ObservationRequest::OlympiadEnd).Bytes(); }
  static Bytes TowerEnd() { return BeginRequest(ObservationRequest::TowerEnd).Bytes(); }
  // Sends a command to the server, as a link on a page does. Throws ArgumentError for an empty or overlong one.
  static Bytes Command(std::string_view command);
  // Returns the text of the command that switches to another arena.
  static std::string WatchArena(std::int32_t arena) { return Concat("arenachange ", arena); }
};

}  // namespace orvessa
