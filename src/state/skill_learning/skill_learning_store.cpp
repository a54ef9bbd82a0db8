/*
 * Reads the server's packets about learnable skills into one store of offers, current details,
 * last result and known requirements. Apply picks a reader by packet key, and that reader parses
 * and checks the packet into local values before it replaces offers, details or result. An untyped
 * list carries no type of its own, so ExpectNpcList must be called before it arrives. Details that
 * answer a BeginPrefetch only fill the requirement cache and raise priceRevision, while the other
 * learning packets raise revision.
 */
#include "state/skill_learning/skill_learning_store.h"

#include <algorithm>

#include "state/combat/combat_opcodes.h"
#include "state/kept_entries.h"
#include "state/messages/message_opcodes.h"

namespace orvessa {
namespace {

constexpr const char *TooLong = "Skill list exceeds limit", *NegativeCost = "Negative skill cost",
                     *NoIdentity = "Invalid skill identity";

// Also reads item counts, so a negative count is reported as a negative cost and ReadItem only has
// to refuse zero.
std::int64_t ReadCost(WireReader& reader) {
  const std::int64_t cost = reader.Q();
  Demand(cost >= 0, NegativeCost);
  return cost;
}

void ReadItem(WireReader& reader, SkillRequirement& item) {
  item.itemId = ReadId(reader, NoIdentity);
  item.count = ReadCost(reader);
  Demand(item.count > 0, "Empty skill item requirement");
}

SkillOffer ReadOffer(WireReader& reader) {
  SkillOffer offer{.skillId = ReadId(reader, NoIdentity), .level = ReadId(reader, NoIdentity)};
  offer.spCost = ReadCost(reader);
  offer.minimumLevel = reader.C();
  Demand(reader.C() == 0, "Unsupported dual-class skill requirement");
  offer.isNew = CheckedFlag(reader.C(), "Invalid new skill flag");
  offer.requirementCount = reader.C();
  // Checked before the resize, so that the packet cannot size the vector beyond the limit.
  Demand(offer.requirementCount <= SkillAcquisitionStore::MaximumRequirements, TooLong);
  offer.requirements.resize(offer.requirementCount);
  for (SkillRequirement& item : offer.requirements) ReadItem(reader, item);
  Demand(reader.C() == 0, "Unsupported removed skill list");
  return offer;
}

// No items follow in this form: requirementCount is set while requirements stays empty until
// details for the skill arrive.
SkillOffer ReadTypedOffer(WireReader& reader) {
  SkillOffer offer{.skillId = ReadId(reader, NoIdentity), .level = reader.H()};
  Demand(offer.level > 0, NoIdentity);
  // The level is sent twice and both must agree: 3 and 3 pass, 3 and 4 are refused.
  Demand(reader.H() == offer.level, "Skill offer levels differ");
  offer.minimumLevel = reader.C();
  offer.spCost = ReadCost(reader);
  offer.requirementCount = reader.C();
  Demand(offer.requirementCount <= SkillAcquisitionStore::MaximumRequirements, TooLong);
  return offer;
}

}  // namespace

bool SkillAcquisitionStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid acquisition frame");
  lastWasPrefetch = false;
  const int key = PacketKey(packet);
  WireReader reader = BodyOf(packet);
  switch (key) {
    case SkillLearningOpcode::List:
    case SkillLearningOpcode::TypedList: ApplyList(reader, key == SkillLearningOpcode::TypedList); return true;
    case SkillLearningOpcode::Details:
    case SkillLearningOpcode::TypedDetails: ApplyDetails(reader, key == SkillLearningOpcode::TypedDetails); return true;
    case SkillLearningOpcode::Result: ApplyResult(reader); return true;
    case SkillLearningOpcode::NoSkills: ApplyNoSkills(reader); return true;
    // Either packet ends the wait for an untyped list, so a later one does not take a stale type.
    // The answer is still false, because the packet itself is not handled here.
    case MessageOpcode::NpcPage:
    case CombatOpcode::ActionFailed: CancelNpcListExpectation(); return false;
    default: return false;
  }
}

void SkillAcquisitionStore::ApplyList(WireReader& reader, bool typed) {
  // Without an announced type this is Unknown for an untyped list, which is accepted all the same.
  const std::int32_t type = typed ? reader.H() : expectedNpcType;
  Demand(!typed || AcquireType::IsKnown(type), "Unsupported acquisition type");
  const int count = reader.H();
  Demand(count <= MaximumSkills, TooLong);
  std::vector<SkillOffer> next;
  std::set<std::int64_t> seen;
  for (int i = 0; i < count; ++i) {
    SkillOffer& offer = next.emplace_back(typed ? ReadTypedOffer(reader) : ReadOffer(reader));
    offer.acquireType = type;
    // The key joins id and level, so one skill may be offered at levels 1 and 2, but not twice at
    // level 1.
    Demand(seen.insert(Key(offer.skillId, offer.level)).second, "Duplicate skill offer");
  }
  reader.End();

  offers = std::move(next);
  // True for an untyped list as well, if its type was announced. With an Unknown type the offers
  // are replaced, but the window is not opened and the old details and result stay.
  lastListTyped = AcquireType::IsKnown(type);
  if (lastListTyped) {
    isOpen = true;
    details = nullptr;
    lastResult = nullptr;
  }
  // An announcement serves one list only.
  CancelNpcListExpectation();
  ++revision;
}

void SkillAcquisitionStore::ApplyDetails(WireReader& reader, bool typed) {
  SkillDetails next{.skillId = ReadId(reader, NoIdentity), .level = ReadId(reader, NoIdentity)};
  next.spCost = ReadCost(reader);
  next.acquireType = typed ? std::int32_t(AcquireType::Skills) : reader.D();
  Demand(AcquireType::IsKnown(next.acquireType), "Unsupported acquisition type");
  if (typed) {
    next.minimumLevel = reader.H();
    Demand(reader.H() == 0, "Unsupported dual-class skill detail");
  }
  next.requirements.resize(reader.Count(MaximumRequirements));
  for (SkillRequirement& item : next.requirements) {
    // The typed form has neither this value nor the one after the item, so both keep their default
    // of 0.
    if (!typed) item.type = reader.D();
    Demand(item.type >= 0, "Invalid skill requirement type");
    ReadItem(reader, item);
    if (!typed) item.unknown = reader.D();
  }
  // The short circuit matters: the untyped form has no such value, and reading one would run past
  // its end.
  Demand(!typed || reader.D() == 0, "Unsupported removed skill detail");
  reader.End();

  const std::int64_t key = Key(next.skillId, next.level);
  RequireRoom(knownRequirements, key, MaximumKnownSkills);
  // Kept for prefetched and ordinary details alike, and copied because next is moved from further
  // down.
  knownRequirements[key] = next.requirements;
  // Erasing uses up the mark, so the next details for the same skill and level count as a normal
  // answer. Returning here keeps a price lookup from replacing the details shown or opening the
  // window.
  if (prefetching.erase(key) > 0) {
    lastWasPrefetch = true;
    ++priceRevision;
    return;
  }
  details = std::make_shared<const SkillDetails>(std::move(next));
  lastResult = nullptr;
  isOpen = true;
  CancelNpcListExpectation();
  ++revision;
}

void SkillAcquisitionStore::ApplyResult(WireReader& reader) {
  SkillAcquisitionResult next{.skillId = ReadId(reader, NoIdentity), .level = ReadId(reader, NoIdentity)};
  const int result = reader.C();
  next.success = result == 0;
  next.systemMessageId = reader.D();
  // Only 0 (success) and 1 (failure) are accepted; the check comes before lastResult is replaced.
  Demand(result <= 1 && next.systemMessageId >= 0, "Invalid acquisition result");
  reader.End();
  lastResult = std::make_shared<const SkillAcquisitionResult>(next);
  ++revision;
}

void SkillAcquisitionStore::ApplyNoSkills(WireReader& reader) {
  reader.End();
  offers.clear();
  details = nullptr;
  isOpen = false;
  CancelNpcListExpectation();
  ++revision;
}

void SkillAcquisitionStore::ExpectNpcList(std::int32_t acquireType) {
  if (!AcquireType::IsKnown(acquireType)) throw ArgumentError("Unsupported acquisition context", "acquireType");
  expectedNpcType = acquireType;
}

const SkillRequirements* SkillAcquisitionStore::KnownRequirements(std::int32_t id, std::int32_t level) const {
  const auto found = knownRequirements.find(Key(id, level));
  // Null means not known yet, while an empty vector means the skill is known to need no items.
  return found == knownRequirements.end() ? nullptr : &found->second;
}

const SkillOffer* SkillAcquisitionStore::FindOffer(std::int32_t id, std::int32_t level) const {
  const auto found = std::ranges::find_if(offers, [&](const SkillOffer& offer) { return offer.Is(id, level); });
  // Points into offers, so it must not be kept past the next list, NoSkills or Reset.
  return found == offers.end() ? nullptr : &*found;
}

void SkillAcquisitionStore::Close() {
  CancelNpcListExpectation();
  // Closing twice raises the revision once. Offers and details are kept.
  if (std::exchange(isOpen, false)) ++revision;
}

void SkillAcquisitionStore::Reset() {
  SkillAcquisitionStore next;
  // The counters outlive the reset, so a reader that remembers revision 7 sees 8 and not a restart
  // at 0.
  next.revision = revision + 1;
  next.priceRevision = priceRevision;
  *this = std::move(next);
}

}  // namespace orvessa
