/*
 * Builds the packets for quests, favourite teleports, raid bosses, timed hunting zones and the
 * watching of olympiad matches. Each function turns the records it is given into one packet, and
 * lists are written as a count followed by their entries. The values are mostly copied as they
 * are; the exceptions are the number of active quests, which is counted here, and the time told on
 * entering a zone, which is raised.
 */
#include "sandbox/packets/journey_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "state/teleports/teleport_favorites.h"

namespace orvessa::packets {

Bytes QuestNotification(const QuestJournalNotification& notification) {
  return Begin(QuestJournalOpcode::Notification)
      .D(notification.clientQuestId)
      .D(notification.stage)
      .C(int(notification.kind))
      .Bytes();
}

// Sends only the id and stage of each quest; QuestJournal adds the status and the number of active
// ones.
Bytes QuestProgress(std::span<const QuestJournalEntry> quests) {
  WireWriter w = Begin(QuestJournalOpcode::Progress);
  w.D(int(quests.size()));
  for (const QuestJournalEntry& quest : quests) w.D(quest.clientQuestId).D(quest.stage);
  return w.Bytes();
}

Bytes QuestJournal(std::span<const QuestJournalEntry> quests) {
  WireWriter w = Begin(QuestJournalOpcode::Snapshot);
  w.D(int(quests.size()));
  int active = 0;
  for (const QuestJournalEntry& quest : quests) {
    w.D(quest.clientQuestId).D(quest.stage).C(int(quest.status));
    // The comparison adds 1 for a started quest and 0 for another. The sum is known only after the
    // loop, so it closes the packet: three quests with two started give 3 at the front and 2 at
    // the end.
    active += quest.status == QuestJournalStatus::Started;
  }
  return w.D(active).Bytes();
}

Bytes AcceptableQuests(std::int32_t count) { return Words(QuestJournalOpcode::Acceptable, {count}); }

Bytes QuestList(std::span<const Quest> quests) {
  WireWriter w = Begin(SocialOpcode::QuestList);
  w.H(int(quests.size()));
  for (const Quest& quest : quests) w.D(quest.id).D(quest.flags);
  // The mask takes its length from the store's own type, so the two cannot drift apart.
  return w.B(Bytes(std::tuple_size_v<SocialStore::QuestMask>)).Bytes();
}

Bytes TeleportFavorites(std::span<const std::int32_t> ids) {
  WireWriter w = Begin(TeleportOpcode::Favorites);
  w.C(1).D(int(ids.size()));
  for (const std::int32_t id : ids) w.D(id);
  return w.Bytes();
}

Bytes RaidSpawns(std::span<const RaidBossSpawn> bosses) {
  WireWriter w = Begin(RaidOpcode::SpawnInfo);
  w.D(0).D(int(bosses.size()));
  for (const RaidBossSpawn& boss : bosses) w.D(boss.npcId).D(boss.state).D(boss.deadAt);
  return w.Bytes();
}

Bytes RaidRecords(std::int32_t ranking, std::int32_t points, std::span<const RaidBossRecord> records) {
  WireWriter w = Begin(RaidOpcode::BossRecord);
  w.D(ranking).D(points).D(int(records.size()));
  for (const RaidBossRecord& record : records) w.D(record.npcId).D(record.points).D(0);
  return w.Bytes();
}

Bytes HuntingZones(std::span<const TimedHuntingZone> zones) {
  // This padding belongs to each zone's record, not to the packet's end, so it must stay inside
  // the loop.
  constexpr int UnusedBytes = 10;
  WireWriter w = Begin(RaidOpcode::ZoneList);
  w.D(int(zones.size()));
  for (const TimedHuntingZone& z : zones) {
    w.D(z.hasFee).D(z.entryItemId).Q(z.entryFee).D(z.daily).D(z.zoneId).D(z.minLevel).D(z.maxLevel);
    w.D(z.initialSeconds).D(z.remainingSeconds).D(z.maxAddedSeconds).D(0).D(0).C(z.canEnterNow).B(Bytes(UnusedBytes));
  }
  return w.Bytes();
}

Bytes HuntingZoneEntered(std::int32_t zoneId, std::int32_t remainingSeconds) {
  // The packet tells more time than is left: 600 seconds go out as 600 plus the constant.
  // HuntingZones sends its remaining time without this addition.
  const std::int32_t told = remainingSeconds + RaidStore::EnterRoundingSeconds;
  return Begin(RaidOpcode::ZoneEnter).C(1).D(zoneId).D(0).D(told).Bytes();
}

Bytes HuntingZoneLeft(std::int32_t zoneId) { return Words(RaidOpcode::ZoneExit, {zoneId}); }

// The two angles follow the position; ObserverEnd sends a position alone.
Bytes ObserverStart(WorldPosition view, std::int32_t yaw, std::int32_t pitch) {
  return Begin(ObservationOpcode::ObserverStart).B(At(view)).D(yaw).D(pitch).Bytes();
}

Bytes ObserverEnd(WorldPosition back) { return Begin(ObservationOpcode::ObserverEnd).B(At(back)).Bytes(); }

Bytes OlympiadMode(int mode) { return Begin(ObservationOpcode::Mode).C(mode).Bytes(); }

// For both hp and cp the current value goes before its maximum.
Bytes OlympiadFighterInfo(int side, const OlympiadFighter& fighter) {
  return Begin(ObservationOpcode::UserInfo)
      .C(side)
      .D(fighter.objectId)
      .S(fighter.name)
      .D(fighter.classId)
      .D(fighter.hp)
      .D(fighter.maxHp)
      .D(fighter.cp)
      .D(fighter.maxCp)
      .Bytes();
}

}  // namespace orvessa::packets
