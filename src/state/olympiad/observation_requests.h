#pragma once

#include <string>
#include <string_view>

#include "runtime/text_numbers.h"
#include "state/requests.h"

namespace orvessa {

struct ObservationRequest {
  enum : int { TowerEnd = 0xC1, OlympiadEnd = Extended(0x29), MatchList = Extended(0x2E) };
};

struct MainObservationRequests {
  static constexpr int MaximumCommandLength = 256;

  static Bytes MatchList() { return BeginRequest(ObservationRequest::MatchList).Bytes(); }
  static Bytes OlympiadEnd() { return BeginRequest(ObservationRequest::OlympiadEnd).Bytes(); }
  static Bytes TowerEnd() { return BeginRequest(ObservationRequest::TowerEnd).Bytes(); }
  // What the player would have chosen on a page. ArgumentError for an empty or endless command.
  static Bytes Bypass(std::string_view command);
  // For Bypass.
  static std::string WatchArena(std::int32_t arena) { return Concat("arenachange ", arena); }
};

}  // namespace orvessa
