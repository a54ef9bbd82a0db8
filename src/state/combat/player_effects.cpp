/*
 * Turns the server's effect and penalty packets into state that readers can poll by revision. The
 * own character's list and short buff arrive in separate packets, are stored apart and are merged
 * on publishing, while party members have lists of their own. A new list is read completely and
 * compared by expiry with the stored one, so a mere countdown keeps the old snapshot. Penalties
 * stay plain values until a caller appends them as effects.
 */
#include "state/combat/player_effects.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "state/combat/combat_opcodes.h"
#include "state/requests.h"

namespace orvessa {

namespace {

constexpr int SmallestEffectRecord = 14;
constexpr std::size_t ShortBuffSize = 13, SmallestConditionsSize = 11;
constexpr double SameExpirySeconds = 1.5;
constexpr int LastMemberKind = 2, HighestPenalty = 4;

double Arrival(double now, double age) { return now - std::max(0.0, age); }

PlayerEffect ReadSkill(WireReader& reader, double receivedAt) {
  PlayerEffect effect{.skillId = reader.D(), .receivedAt = receivedAt};
  effect.level = reader.H();
  effect.subLevel = reader.H();
  return effect;
}

// Codes below 0x7FFF are the seconds themselves, and 0x7FFF announces a separate value of at least
// 32767 seconds. Codes from 0x8000 to 0xFFFE are refused.
std::int32_t ReadDuration(WireReader& reader) {
  const int code = reader.H();
  if (code == PlayerEffect::UnlimitedCode) return PlayerEffect::Unlimited;
  Demand(code <= PlayerEffect::ExtendedCode, "Invalid effect duration");
  if (code != PlayerEffect::ExtendedCode) return code;
  const std::int32_t seconds = reader.D();
  Demand(seconds >= PlayerEffect::ExtendedCode, "Invalid extended effect duration");
  return seconds;
}

bool HoldsEffects(const WireReader& reader, std::int32_t count) {
  // Bounds the count before a list of that size is allocated: with 30 bytes left, 30 / 14 allows
  // at most 2 effects.
  return Between(count, 0, reader.Remaining() / SmallestEffectRecord);
}

EffectList ReadEffectsToEnd(WireReader& reader, int count, double receivedAt) {
  EffectList effects(count);
  for (PlayerEffect& effect : effects) {
    effect = ReadSkill(reader, receivedAt);
    effect.abnormalType = reader.D();
    effect.durationSeconds = ReadDuration(reader);
    Demand(effect.skillId > 0, "Invalid effect skill");
  }
  reader.End();
  return effects;
}

bool SameEffect(const PlayerEffect& a, const PlayerEffect& b) {
  if (a.skillId != b.skillId || a.level != b.level || a.subLevel != b.subLevel || a.abnormalType != b.abnormalType) {
    return false;
  }
  // An unlimited effect has no expiry to compare, so it matches only another unlimited one.
  if (a.durationSeconds < 0 || b.durationSeconds < 0) return a.durationSeconds == b.durationSeconds;
  // Compares the ends, not the durations: 100 s received at 50 and 97 s received at 53.5 end at
  // 150 and 150.5, which counts as the same effect.
  return std::abs((a.receivedAt + a.durationSeconds) - (b.receivedAt + b.durationSeconds)) <= SameExpirySeconds;
}

bool SameEffects(const EffectList& a, const EffectList& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), SameEffect);
}

}  // namespace

PlayerEffect PlayerEffect::Condition(std::int32_t skillId, std::uint16_t level) {
  return {.skillId = skillId, .level = level, .durationSeconds = Unlimited, .isCondition = true};
}

std::int32_t PlayerEffect::RemainingSeconds(double now) const {
  if (durationSeconds < 0) return Unlimited;
  // With 10 s received at 100, 3.2 s have passed at 103.2, and the remaining 6.8 is rounded up to
  // 7.
  return std::max(0, TruncateTo<std::int32_t>(std::ceil(durationSeconds - std::max(0.0, now - receivedAt))));
}

bool PlayerEffectsStore::ApplyAt(ByteSpan packet, double now, double ageSeconds) {
  const int key = PacketKey(packet);
  if (key == CombatOpcode::PlayerEffects) ApplyList(packet, Arrival(now, ageSeconds));
  if (key == CombatOpcode::ShortBuff) ApplyShortBuff(packet, Arrival(now, ageSeconds));
  return key == CombatOpcode::PlayerEffects || key == CombatOpcode::ShortBuff;
}

void PlayerEffectsStore::ApplyList(ByteSpan packet, double receivedAt) {
  WireReader reader = BodyOf(packet);
  const int count = reader.H();
  Demand(packet.size() <= MaximumPacketSize && HoldsEffects(reader, count), "Invalid player effect count");
  EffectList next = ReadEffectsToEnd(reader, count, receivedAt);
  // The stored list keeps its first receivedAt, so later repeats are measured against it and small
  // differences do not add up.
  if (SameEffects(next, listed)) return;
  listed = std::move(next);
  Publish();
}

void PlayerEffectsStore::ApplyShortBuff(ByteSpan packet, double receivedAt) {
  if (packet.size() != ShortBuffSize) return;
  WireReader reader = BodyOf(packet);
  std::optional<PlayerEffect> next = ReadSkill(reader, receivedAt);
  next->durationSeconds = reader.D();
  // A skill or duration below 1 means that there is no short buff now.
  if (next->skillId < 1 || next->durationSeconds < 1) next.reset();
  // Two present buffs are compared with the tolerance; otherwise nothing has changed only if both
  // are absent.
  if (next && shortBuff ? SameEffect(*next, *shortBuff) : next == shortBuff) return;
  shortBuff = next;
  Publish();
}

void PlayerEffectsStore::Publish() {
  // Readers may still hold the old snapshot, so a new list is built instead of changing that one.
  EffectList all = listed;
  if (shortBuff) all.insert(all.begin(), *shortBuff);
  effects = std::make_shared<const EffectList>(std::move(all));
  ++revision;
}

void PlayerEffectsStore::Reset() {
  listed.clear();
  shortBuff.reset();
  Publish();
}

bool PartyEffectsStore::ApplyAt(ByteSpan packet, double now, double ageSeconds) {
  if (PacketKey(packet) != CombatOpcode::PartyEffects) return false;
  WireReader reader = BodyOf(packet);
  const std::int32_t kind = reader.D(), id = reader.D(), count = reader.D();
  Demand(Between(kind, 0, LastMemberKind) && id >= 1 && HoldsEffects(reader, count), "Invalid party effect list");
  EffectList next = ReadEffectsToEnd(reader, count, Arrival(now, ageSeconds));
  // A new id at the limit of 64 drops all members, not just one; a known id is updated without
  // that.
  if (members.size() >= MaximumMembers && !members.contains(id)) members.clear();
  Member& member = members[id];
  member.objectId = id;
  member.kind = kind;
  if (SameEffects(next, *member.effects)) return true;
  member.effects = std::make_shared<const EffectList>(std::move(next));
  ++member.revision;
  ++revision;
  return true;
}

const PartyEffectsStore::Member* PartyEffectsStore::TryGet(std::int32_t objectId) const {
  const auto found = members.find(objectId);
  return found == members.end() ? nullptr : &found->second;
}

void PartyEffectsStore::Retain(const std::function<bool(std::int32_t)>& keep) {
  if (std::erase_if(members, [&](const auto& entry) { return !keep(entry.first); }) > 0) ++revision;
}

void PartyEffectsStore::Reset() {
  Retain([](std::int32_t) { return false; });
}

bool PlayerConditionsStore::Apply(ByteSpan packet) {
  if (PacketKey(packet) != CombatOpcode::Conditions) return false;
  if (packet.size() < SmallestConditionsSize) return true;
  WireReader reader = BodyOf(packet);
  Values next;
  reader.Skip(1);  // charges
  // Values beyond the range are pulled to its edge instead of refused: a weight of 7 is stored as
  // 4, one of -1 as 0.
  next.weight = std::clamp(reader.D(), 0, HighestPenalty);
  next.weaponGrade = reader.C() != 0;
  next.armorGrade = std::min(reader.C(), HighestPenalty);
  reader.Skip(2);
  next.chatBlocked = reader.C() & 1;
  if (next != values) ++revision;
  values = next;
  return true;
}

void PlayerConditionsStore::Reset() {
  values = {};
  ++revision;
}

void PlayerConditionsStore::AppendPenalties(EffectList& target) const {
  // Weapon and armor share one effect of fixed level 1, while the weight penalty passes its own
  // level: armor grade 3 with weight 2 gives levels 1 and 2.
  if (values.weaponGrade || values.armorGrade > 0) target.push_back(PlayerEffect::Condition(GradePenaltySkill, 1));
  if (values.weight > 0) target.push_back(PlayerEffect::Condition(WeightPenaltySkill, values.weight));
}

Bytes PlayerEffectRequests::Dispel(std::int32_t objectId, std::int32_t skillId, std::int32_t level,
                                   std::int32_t subLevel) {
  RequireArgument(objectId >= 1, "objectId");
  RequireArgument(skillId >= 1, "skillId");
  RequireArgument(Between(level, 1, 0xFFFF), "level");
  RequireArgument(Between(subLevel, 0, 0xFFFF), "subLevel");
  return BeginRequest(CombatRequestOpcode::Dispel).D(objectId).D(skillId).H(level).H(subLevel).Bytes();
}

}  // namespace orvessa
