#pragma once

#include "state/requests.h"

namespace orvessa {

struct TeleportRequest {
  enum : int { Teleport = Extended(0x167), Favorites = Extended(0x1B3), Favorite = Extended(0x1B5) };
};

struct TeleportRequests {
  // Skill that the own character casts as soon as the server has begun a teleport.
  static constexpr std::int32_t CastSkillId = 60018;

  static Bytes Teleport(std::int32_t teleportId) {
    RequireArgument(teleportId >= 1, "teleportId");
    return BeginRequest(TeleportRequest::Teleport).D(teleportId).Bytes();
  }
  static Bytes Favorites() { return BeginRequest(TeleportRequest::Favorites).Bytes(); }
  static Bytes Favorite(std::int32_t teleportId, bool on) {
    RequireArgument(teleportId >= 1, "teleportId");
    return BeginRequest(TeleportRequest::Favorite).C(on).D(teleportId).Bytes();
  }
};

}  // namespace orvessa
