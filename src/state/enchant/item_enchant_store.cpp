/*
 * Keeps the client's view of enchanting a single item. Apply picks a handler by opcode, and each
 * handler checks the whole body before it touches a member, so a DataError leaves the state as it
 * was. A usual round runs BeginScroll, scroll answer, BeginTarget, acceptance and chance in either
 * order, BeginAttempt, result. An overdue operation goes through Fail, which sets uncertain and so
 * blocks the choice of an item. The revision counters only grow, even across Reset, so that a
 * reader can detect changes by comparing them.
 */
#include "state/enchant/item_enchant_store.h"

#include "state/enchant/item_enchant_requests.h"
#include "state/kept_entries.h"

namespace orvessa {
namespace {

// Decodes a result and rejects fields that contradict its code. Succeeded with item 57, count 1
// and level 4 passes; Vanished with the same fields throws, because nothing may be left of the
// item.
ItemEnchantResult ReadResult(WireReader& reader) {
  using Result = ItemEnchantResult;
  // Braced initializers are evaluated from left to right, so the reads follow the wire order:
  // code, item id, count.
  Result result{reader.D(), reader.D(), reader.Q()};
  const std::int32_t reserved = reader.D();
  Demand(reserved == 0 && reader.Q() == 0, "Unsupported item enchant reward fields");
  result.enchantLevel = reader.D();
  reader.End();
  Demand(result.itemId >= 0 && result.count >= 0 && result.enchantLevel >= 0, "Invalid item enchant result");
  const bool hasItem = result.itemId != 0;
  switch (result.code) {
    case Result::Succeeded:
    case Result::Kept: Demand(hasItem && result.count == 1, "Invalid enchanted item result"); break;
    case Result::Crystallized:
      Demand(hasItem && result.count != 0 && result.enchantLevel == 0, "Invalid crystal result");
      break;
    case Result::CancelledByServer:
    case Result::Vanished:
      Demand(!hasItem && result.count == 0 && result.enchantLevel == 0, "Invalid empty item enchant result");
      break;
    default: throw DataError("Unsupported Main520 item enchant result");
  }
  return result;
}

}  // namespace

// The request may be built just before BeginAttempt or just after it. Once the attempt is
// outstanding CanEnchant is false, which is why that state is admitted separately.
Bytes ItemEnchantRequests::Enchant(const ItemEnchantStore& store) {
  const bool allowed = store.CanEnchant() || store.Pending() == ItemEnchantPending::Attempt;
  if (!allowed || !store.TargetReady()) throw InvalidOperationError(L::T("Дождитесь проверки предмета сервером"));
  return Item(ItemEnchantRequest::Enchant, store.AcceptedObjectId());
}

bool ItemEnchantStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid item enchant frame");
  const auto read = [&](auto apply) {
    WireReader reader = BodyOf(packet);
    (this->*apply)(reader);
    return true;
  };
  switch (PacketKey(packet)) {
    case ItemEnchantOpcode::ScrollArmed: return read(&ItemEnchantStore::ApplyScrollArmed);
    case ItemEnchantOpcode::Result: return read(&ItemEnchantStore::ApplyResult);
    case ItemEnchantOpcode::TargetAnswer: return read(&ItemEnchantStore::ApplyTargetAnswer);
    case ItemEnchantOpcode::ScrollAnswer: return read(&ItemEnchantStore::ApplyScrollAnswer);
    case ItemEnchantOpcode::FailReward: return read(&ItemEnchantStore::ApplyFailReward);
    case ItemEnchantOpcode::Chances: return read(&ItemEnchantStore::ApplyChances);
    default: return false;
  }
}

// Ends whatever operation is outstanding, also one that did not ask for a scroll. A result that
// arrives after this counts as unrequested.
void ItemEnchantStore::ApplyScrollArmed(WireReader& reader) {
  const std::int32_t itemId = ReadId(reader, "Invalid item enchant identity");
  reader.End();
  Arm(itemId);
  operation.End();
  attemptOutstanding = false;
  ++revision;
}

void ItemEnchantStore::ApplyResult(WireReader& reader) {
  lastResult = ReadResult(reader);
  // Read and cleared in one step, so an attempt marks at most one result as requested. BeginCancel
  // and Fail leave the flag set, so a late result is still recognized as the answer to the
  // attempt.
  lastResult->requested = std::exchange(attemptOutstanding, false);
  chance.reset();
  operation.End();
  // The selection stays, but without acceptance and chance TargetReady is false, so another
  // attempt needs a new BeginTarget first.
  acceptedObjectId = 0;
  if (lastResult->Cancelled()) {
    scrollItemId = 0;
    ++scrollRevision;
    notice = L::T("Сервер отменил выбор заточки.");
    uncertain = false;
  } else if (lastResult->requested) {
    // An unrequested result other than a cancellation does not settle the doubt about an earlier
    // operation, so it leaves notice and uncertain alone.
    notice.clear();
    uncertain = false;
  }
  ++revision;
}

// While object 500 is being checked, an answer of 500 accepts it, 0 refuses it through Fail, and
// 700 accepts nothing and leaves the check outstanding.
void ItemEnchantStore::ApplyTargetAnswer(WireReader& reader) {
  const std::int32_t objectId = reader.D();
  reader.End();
  Demand(objectId >= 0, "Invalid enchant target ACK");
  if (Pending() == Operation::Target && objectId == 0) {
    Fail(L::T("Сервер отклонил выбранный предмет. Используйте свиток заново."));
    return;
  }
  if (Pending() == Operation::Target && objectId == selectedObjectId && !uncertain) acceptedObjectId = objectId;
  FinishTarget();
  ++revision;
}

void ItemEnchantStore::ApplyScrollAnswer(WireReader& reader) {
  const std::int32_t objectId = reader.D();
  reader.End();
  Demand(objectId >= 0, "Invalid enchant scroll ACK");
  ++revision;
  if (Pending() != Operation::Scroll) return;
  operation.End();
  // The answer carries only an object id, while Arm needs the item id, which is why BeginScroll
  // remembered both.
  const Scroll asked = std::exchange(pendingScroll, {});
  if (objectId == asked.objectId) return Arm(asked.itemId);
  notice = L::T("Этот свиток не подходит для заточки.");
}

// Checks every reward but keeps only the first: {57, 3} followed by {60, 1} stores 57 and 3. A
// count of 0 stores an empty reward, which differs from having no entry for the object.
void ItemEnchantStore::ApplyFailReward(WireReader& reader) {
  const std::int32_t objectId = reader.D();
  reader.Skip(2 * sizeof(std::int32_t));
  ItemEnchantFailReward reward;
  const int count = reader.Count(MaximumRewards);
  for (int i = 0; i < count; ++i) {
    const std::int32_t itemId = reader.D(), amount = reader.D();
    Demand(itemId >= 0 && amount >= 0, "Invalid enchant failure reward");
    if (i == 0) reward = {itemId, amount};
  }
  reader.End();
  if (objectId <= 0) return;
  RequireRoom(failRewards, objectId);
  failRewards[objectId] = reward;
  ++failRewardRevision;
  ++revision;
}

void ItemEnchantStore::ForgetFailReward(std::int32_t objectId) {
  if (failRewards.erase(objectId) == 0) return;
  ++failRewardRevision;
  ++revision;
}

// Collects the entries in a local map, so that a bad one further on cannot leave half of them in
// the store. Both values of an entry must lie in 0 to 10,000, but only the second is kept: 10,000
// and 2,500 give a chance of 2,500, a quarter. For a repeated object id the last entry counts.
void ItemEnchantStore::ApplyChances(WireReader& reader) {
  constexpr const char* Rule = "Invalid Main520 enchant probability";
  constexpr int UnusedFields = 3;
  std::map<std::int32_t, std::int32_t> told;
  for (int left = reader.Count(MaximumChances); left > 0; --left) {
    const std::int32_t objectId = ReadId(reader, "Invalid item enchant identity");
    Demand(Between(reader.D(), 0, WholeChance), Rule);
    told[objectId] = reader.D();
    Demand(Between(told[objectId], 0, WholeChance), Rule);
    for (int i = 0; i < UnusedFields; ++i) Demand(reader.D() >= 0, Rule);
  }
  reader.End();
  Demand(chances.size() <= MostSmallEntries, "More enchant chances than are ever kept");
  // Only a running check takes its chance from here; for other objects the value just goes into
  // the general map.
  if (const auto found = told.find(selectedObjectId);
      found != told.end() && Pending() == Operation::Target && !uncertain)
    chance = found->second;
  for (const auto& [objectId, points] : told) chances[objectId] = points;
  FinishTarget();
  ++revision;
}

// Ends the check of the item once both its chance and its acceptance have arrived, in either order.
void ItemEnchantStore::FinishTarget() {
  if (Pending() != Operation::Target || !TargetReady()) return;
  operation.End();
  notice.clear();
}

void ItemEnchantStore::ForgetTarget() {
  acceptedObjectId = 0;
  chance.reset();
}

// Starts over for a newly armed scroll and lifts uncertain. Ending the operation and raising the
// general revision are left to the two callers.
void ItemEnchantStore::Arm(std::int32_t itemId) {
  scrollItemId = itemId;
  ++scrollRevision;
  lastResult.reset();
  selectedObjectId = 0;
  ForgetTarget();
  chances.clear();
  failRewards.clear();
  ++failRewardRevision;
  notice.clear();
  uncertain = false;
  isOpen = true;
}

void ItemEnchantStore::Observe(double now) {
  if (operation.Overdue(now))
    Fail(
        L::T("Ответ не получен. Отмените выбор и используйте свиток заново. Результат и расход предметов определяет "
             "сервер."));
}

void ItemEnchantStore::OpenLocal() {
  if (isOpen) return;
  notice.clear();
  isOpen = true;
  ++revision;
}

void ItemEnchantStore::Close() {
  if (std::exchange(isOpen, false)) ++revision;
}

void ItemEnchantStore::Reset() {
  // The assignment below sets the counters back to 0, so the next values are taken first. A
  // revision of 41 continues as 42 and cannot repeat a number that a reader has already seen.
  const std::int64_t next = revision + 1, nextReward = failRewardRevision + 1, nextScroll = scrollRevision + 1;
  *this = {};
  revision = next;
  failRewardRevision = nextReward;
  scrollRevision = nextScroll;
}

bool ItemEnchantStore::BeginScroll(std::int32_t objectId, std::int32_t itemId, double now) {
  // Begin stands last in the condition, so a call with invalid ids or a closed window does not
  // start an operation.
  if (objectId < 1 || itemId < 1 || !isOpen || !operation.Begin(Operation::Scroll, now)) return false;
  notice.clear();
  pendingScroll = {objectId, itemId};
  uncertain = false;
  ++revision;
  return true;
}

bool ItemEnchantStore::BeginTarget(std::int32_t objectId, double now) {
  if (objectId < 1 || !CanSelect() || !operation.Begin(Operation::Target, now)) return false;
  selectedObjectId = objectId;
  ForgetTarget();
  lastResult.reset();
  notice.clear();
  ++revision;
  return true;
}

void ItemEnchantStore::ReleaseTarget(std::int32_t objectId) {
  if (selectedObjectId != objectId) return;
  // With the check ended, a late acceptance finds no pending target and cannot bring the item
  // back.
  if (Pending() == Operation::Target) operation.End();
  selectedObjectId = 0;
  ForgetTarget();
  ++revision;
}

bool ItemEnchantStore::BeginAttempt(double now) {
  if (!CanEnchant() || !operation.Begin(Operation::Attempt, now)) return false;
  attemptOutstanding = true;
  lastResult.reset();
  notice.clear();
  ++revision;
  return true;
}

bool ItemEnchantStore::BeginCancel(double now) {
  if (scrollItemId < 1 || Pending() == Operation::Cancel) return false;
  // The replaced operation ends without Fail, so cancelling does not by itself set uncertain.
  operation.End();
  if (!operation.Begin(Operation::Cancel, now)) return false;
  ForgetTarget();
  notice = L::T("Отмена отправляется серверу…");
  ++revision;
  return true;
}

void ItemEnchantStore::Fail(std::optional<std::string> reason) {
  if (!operation.Pending()) return;
  operation.End();
  uncertain = true;
  ForgetTarget();
  notice = reason ? std::move(*reason) : L::T("Действие не подтверждено.");
  ++revision;
}

void ItemEnchantStore::ForgetScroll(std::string text) {
  ForgetTarget();
  scrollItemId = selectedObjectId = 0;
  ++scrollRevision;
  // An attempt or a cancellation stays outstanding, as its answer can still come after the scroll
  // is gone.
  if (Pending() == Operation::Scroll || Pending() == Operation::Target) operation.End();
  failRewards.clear();
  notice = std::move(text);
  ++failRewardRevision;
  ++revision;
}

}  // namespace orvessa
