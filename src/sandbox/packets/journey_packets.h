/*
 * Declares the packet builders for quests, teleports, raids, hunting zones and observed matches.
 * Each returns a complete packet and keeps no reference to the records passed in, so spans need to
 * stay valid only during the call.
 */
#pragma once

#include <span>
#include <string_view>

#include "state/olympiad/observation_store.h"
#include "state/quests/quest_journal_store.h"
#include "state/raids/raid_store.h"

namespace orvessa::packets {

Bytes QuestNotification(const QuestJournalNotification& notification);
Bytes QuestProgress(std::span<const QuestJournalEntry> quests);
Bytes QuestJournal(std::span<const QuestJournalEntry> quests);
Bytes AcceptableQuests(std::int32_t count);
// The older list of quests, with an empty mask.
Bytes QuestList(std::span<const Quest> quests);

Bytes TeleportFavorites(std::span<const std::int32_t> ids);

Bytes RaidSpawns(std::span<const RaidBossSpawn> bosses);
Bytes RaidRecords(std::int32_t ranking, std::int32_t points, std::span<const RaidBossRecord> records);
Bytes HuntingZones(std::span<const TimedHuntingZone> zones);
// Pass the time that is really left, since the builder adds the rounding itself.
Bytes HuntingZoneEntered(std::int32_t zoneId, std::int32_t remainingSeconds);
Bytes HuntingZoneLeft(std::int32_t zoneId);

Bytes ObserverStart(WorldPosition view, std::int32_t yaw, std::int32_t pitch);
Bytes ObserverEnd(WorldPosition back);
// `mode` 0: none, 1 and 2: the player's own side, 3: he watches.
Bytes OlympiadMode(int mode);
// `side` goes ahead of the fighter's own fields and is not checked.
Bytes OlympiadFighterInfo(int side, const OlympiadFighter& fighter);

}  // namespace orvessa::packets
