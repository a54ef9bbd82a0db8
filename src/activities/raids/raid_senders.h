/*
 * Sends the raid and hunting zone requests: each function has RaidRequests build the packet and
 * returns the task of SendWorld.
 */
#pragma once

#include <vector>

#include "session/game_session.h"
#include "state/raids/raid_requests.h"

namespace orvessa::senders {

// Throws ArgumentError for more bosses than the server reads.
inline Task<bool> RequestRaidBossSpawnInfo(GameSession& session, const std::vector<std::int32_t>& ids) {
  // The packet is built during the call and not inside a coroutine, so the ArgumentError reaches
  // the caller before there is a task to await.
  return session.SendWorld(RaidRequests::SpawnInfo(ids));
}

inline Task<bool> RequestRaidBossRecord(GameSession& session) { return session.SendWorld(RaidRequests::BossRecord()); }

inline Task<bool> RequestTimedHuntingZones(GameSession& session) { return session.SendWorld(RaidRequests::ZoneList()); }

inline Task<bool> EnterTimedHuntingZone(GameSession& session, std::int32_t zoneId) {
  return session.SendWorld(RaidRequests::ZoneEnter(zoneId));
}

inline Task<bool> LeaveTimedHuntingZone(GameSession& session) { return session.SendWorld(RaidRequests::ZoneLeave()); }

}  // namespace orvessa::senders
