/*
 * Tracks one augmentation operation at a time between the client and the server. A Begin method
 * checks its conditions and notes what is expected, and Apply hands each packet to a handler that
 * acts on an answer only if it fits. Success ends in Finish, while refusals and timeouts go
 * through Refuse, which records the outcome and then finishes too. The mode tells which window is
 * meant, and a window asked for during an operation waits until Finish. Revision counters let
 * watchers notice changes.
 */
#include "state/augmentation/augment_store.h"

namespace orvessa {
namespace {

using Op = AugmentOperation;
using Thing = AugmentStore::Thing;

// Item types below 3 count as equipment.
constexpr int FirstLifeStone = 8723, LastLifeStone = 8762, FirstOtherType = 3;

// Accepts null, so the checks built on it let their callers dereference the item afterwards.
bool Exists(const InventoryItem* item) { return item && item->objectId >= 1 && item->count >= 1; }
Thing ThingOf(const InventoryItem& item) { return {item.objectId, item.itemId}; }

std::int32_t ReadIdentity(WireReader& reader) { return ReadId(reader, "Invalid variation identity"); }
bool ReadFlag(std::int32_t value) { return CheckedFlag(value, "Invalid variation flag"); }

}  // namespace

bool AugmentStore::Equipment(const InventoryItem* item) { return Exists(item) && item->type < FirstOtherType; }

bool AugmentStore::LifeStone(const InventoryItem* item) {
  return Exists(item) && Between(item->itemId, FirstLifeStone, LastLifeStone);
}

bool AugmentStore::Augmented(const InventoryItem* item) {
  return Exists(item) && (item->augmentation1 != 0 || item->augmentation2 != 0 || item->augmentation3 != 0);
}

// ---- Packets

bool AugmentStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid variation frame");
  // Gives true even when the handler ignores the answer: the result says that the packet belongs
  // here, not that something changed.
  const auto read = [&](auto apply) {
    WireReader reader = BodyOf(packet);
    (this->*apply)(reader);
    return true;
  };
  switch (PacketKey(packet)) {
    case AugmentOpcode::MakeOpened: return read(&AugmentStore::ApplyMakeOpened);
    case AugmentOpcode::RemoveOpened:
      // Checks the body before Open, so a malformed packet leaves the current window alone.
      BodyOf(packet).End();
      Open(AugmentMode::Remove);
      return true;
    case AugmentOpcode::TargetAnswer: return read(&AugmentStore::ApplyTargetAnswer);
    case AugmentOpcode::Refiner: return read(&AugmentStore::ApplyRefiner);
    case AugmentOpcode::RemoveQuote: return read(&AugmentStore::ApplyRemoveQuote);
    case AugmentOpcode::Rolled: return read(&AugmentStore::ApplyRolled);
    case AugmentOpcode::Removed: return read(&AugmentStore::ApplyRemoved);
    case AugmentOpcode::Applied: return read(&AugmentStore::ApplyApplied);
    default: return false;
  }
}

void AugmentStore::ApplyMakeOpened(WireReader& reader) {
  constexpr int WholeFee = 100;
  const int event = reader.C(), first = reader.D(), second = reader.D();
  // Only event 0 with both numbers at 100 is supported; anything else is rejected before the
  // window opens.
  Demand(event == 0 && first == WholeFee && second == WholeFee, "Unsupported variation fee event");
  reader.End();
  Open(AugmentMode::Make);
}

void AugmentStore::ApplyTargetAnswer(WireReader& reader) {
  // Braces evaluate from left to right, so the object id is surely read before the item id.
  const Thing named{ReadIdentity(reader), ReadIdentity(reader)};
  Demand(reader.D() == 1, "Invalid variation target acknowledgement");
  reader.End();
  // A late answer, or one about another item, is still checked for its form but changes nothing.
  if (Operation() != Op::Target || named != expected) return;
  target = named;
  // The stone and the rolled option belonged to the earlier target.
  refiner = {};
  candidate.reset();
  Finish();
}

// Handles the answer about the chosen life stone, or a stone that the server suggests.
void AugmentStore::ApplyRefiner(WireReader& reader) {
  const std::int32_t first = ReadIdentity(reader), second = ReadIdentity(reader);
  Demand(reader.C() == 1, "Invalid variation refiner acknowledgement");
  reader.End();
  // Servers send the two ids of the stone in either order.
  const bool awaited = expected == Thing{first, second} || expected == Thing{second, first};
  if (Operation() == Op::Refiner && awaited) {
    // Taken from what was asked, since the packet may have the ids swapped: with {501, 8730}
    // expected, an answer of 8730, 501 fits too. Finish clears the expectation, so the copy comes
    // first.
    refiner = expected;
    candidate.reset();
    Finish();
  } else if (!Pending() && mode != AugmentMode::None) {
    // Only an open window with nothing pending takes a suggestion; during an operation an answer
    // that doesn't fit is dropped.
    suggestedStone = first;
    ++revision;
  }
}

void AugmentStore::ApplyRemoveQuote(WireReader& reader) {
  constexpr int OptionMask = 0xFFFF;
  // Comes before the reading, so a quote nobody waits for isn't even checked.
  if (Operation() != Op::RemoveQuote) return;
  const Thing named{ReadIdentity(reader), ReadIdentity(reader)};
  // Keeps the low 16 bits of each value: 0x13A7F becomes 0x3A7F.
  const AugmentOption option{reader.D() & OptionMask, reader.D() & OptionMask};
  const std::int64_t price = reader.Q();
  Demand(reader.D() == 1 && price >= 0, "Invalid variation cancellation quote");
  reader.End();
  if (named != expected) return;
  target = named;
  removalPrice = price;
  removalQuoted = true;
  removalOption = option;
  Finish();
}

void AugmentStore::ApplyRolled(WireReader& reader) {
  const AugmentOption rolled{reader.D(), reader.D()};
  const std::int32_t reserved = reader.D();
  const std::int64_t more = reader.Q(), most = reader.Q();
  const bool success = ReadFlag(reader.D());
  reader.End();
  Demand(reserved == 0 && more == 0 && most == 0, "Unsupported variation result");
  if (Operation() != Op::Roll) return;
  if (!success) {
    Refuse(Op::Roll, L::T("Сервер отклонил аугментацию."));
    // Has to follow Refuse, which replaces lastOutcome.
    lastOutcome->explained = false;
    return;
  }
  // If the window was closed while the roll was under way, the result is dropped, yet the
  // operation still ends.
  candidate = closed ? std::nullopt : std::optional(rolled);
  Finish();
}

void AugmentStore::ApplyRemoved(WireReader& reader) {
  const bool success = ReadFlag(reader.D());
  reader.End();
  // The packet names no item, so the pending operation is all that ties it to the target.
  if (Operation() != Op::Remove) return;
  // The quote is used up whether or not the removal succeeded.
  removalOption.reset();
  removalQuoted = false;
  if (!success) return Refuse(Op::Remove, L::T("Сервер отклонил снятие аугментации."));
  // Record comes before Finish, which may clear the target and the stone when another window is
  // queued.
  Record(Op::Remove, true, target, std::nullopt, {});
  Finish();
}

void AugmentStore::ApplyApplied(WireReader& reader) {
  const bool success = ReadFlag(reader.C());
  const std::int32_t objectId = reader.D();
  const AugmentOption option{reader.D(), reader.D(), reader.D()};
  reader.End();
  if (Operation() != Op::Apply) return;
  if (!success) return Refuse(Op::Apply, L::T("Сервер отклонил применение варианта."));
  // A success for another item or option leaves the operation pending, until a fitting answer
  // comes or Observe finds it overdue.
  if (objectId != target.objectId || applied != option) return;
  candidate.reset();
  Record(Op::Apply, true, target, option, {});
  Finish();
}

// ---- Operations

void AugmentStore::Open(AugmentMode next) {
  // Resetting now would lose the operation whose answer is still to come. The mode is queued
  // instead, and Finish switches to it; a further call replaces the queued mode.
  if (Pending()) {
    queuedMode = next;
    Close();
    notice = L::T("Ожидаем завершения предыдущего действия. Новое окно откроется после ответа сервера.");
  } else {
    Reset();
    mode = next;
  }
  ++revision;
}

bool AugmentStore::Begin(AugmentOperation next, double now, Thing about) {
  // The window is tested first, so a closed one never starts an operation. On false nothing in the
  // store's own fields has changed, which is why callers alter theirs only afterwards.
  if (!IsOpen() || !operation.Begin(next, now)) return false;
  notice.clear();
  expected = about;
  ++revision;
  return true;
}

bool AugmentStore::BeginTarget(const InventoryItem* item, double now) {
  // Begin stands last because it has effects; the earlier checks also make the dereference valid.
  // A rolled option still waiting blocks a new target.
  return !candidate && Equipment(item) && Begin(Op::Target, now, ThingOf(*item));
}

bool AugmentStore::BeginRefiner(const InventoryItem* stone, double now) {
  return !candidate && target.objectId > 0 && LifeStone(stone) && Begin(Op::Refiner, now, ThingOf(*stone));
}

bool AugmentStore::BeginRoll(double now) {
  // Uses the target and stone the server has confirmed, while the overload below takes both
  // directly and discards a waiting option.
  return !candidate && target.objectId > 0 && refiner.objectId > 0 && Begin(Op::Roll, now);
}

bool AugmentStore::BeginRoll(const InventoryItem* item, const InventoryItem* stone, double now) {
  if (!Equipment(item) || !LifeStone(stone) || item->objectId == stone->objectId || !Begin(Op::Roll, now)) return false;
  candidate.reset();
  target = ThingOf(*item);
  refiner = ThingOf(*stone);
  suggestedStone = 0;
  return true;
}

bool AugmentStore::BeginApply(double now) {
  if (!candidate || target.objectId < 1 || !Begin(Op::Apply, now)) return false;
  // Remembered for comparison with the server's answer; Finish clears it.
  applied = candidate;
  return true;
}

bool AugmentStore::BeginRemoveQuote(const InventoryItem* item, double now) {
  if (!Augmented(item) || !Begin(Op::RemoveQuote, now, ThingOf(*item))) return false;
  // Drops the earlier quote at once, so it can't permit a removal while the new one is awaited.
  removalOption.reset();
  removalQuoted = false;
  return true;
}

// Needs a quote received earlier. The overload below goes without one and sets the target itself,
// so that the outcome can name the item.
bool AugmentStore::BeginRemove(double now) { return removalQuoted && target.objectId > 0 && Begin(Op::Remove, now); }

bool AugmentStore::BeginRemove(const InventoryItem* item, double now) {
  if (!Augmented(item) || !Begin(Op::Remove, now, ThingOf(*item))) return false;
  candidate.reset();
  refiner = {};
  target = ThingOf(*item);
  return true;
}

// Has to be called repeatedly, as nothing else here notices that an answer is overdue.
void AugmentStore::Observe(double now) {
  if (operation.Overdue(now)) Fail(L::T("Сервер пока не подтвердил действие. Попробуйте ещё раз."));
}

void AugmentStore::Fail(std::optional<std::string> reason) {
  if (!Pending()) return;
  removalQuoted = false;
  const Op failed = Operation();
  // Reports a preparatory step as the action it leads to: a failed quote counts as Remove, and a
  // failed target or stone check as Roll.
  Refuse(failed == Op::RemoveQuote || failed == Op::Remove ? Op::Remove
         : failed == Op::Apply                             ? Op::Apply
                                                           : Op::Roll,
         reason ? std::move(*reason) : L::T("Действие не подтверждено сервером."));
}

void AugmentStore::Refuse(AugmentOperation done, std::string reason) {
  candidate.reset();
  // Falls back to the expected item for each missing id, as when the very first target check
  // fails. This must happen before Finish clears the expectation.
  const Thing about{target.objectId >= 1 ? target.objectId : expected.objectId,
                    target.itemId >= 1 ? target.itemId : expected.itemId};
  Record(done, false, about, std::nullopt, reason);
  Finish(std::move(reason));
}

void AugmentStore::Record(AugmentOperation done, bool success, Thing about, std::optional<AugmentOption> option,
                          std::string reason) {
  lastOutcome = {done, success, about.objectId, about.itemId, refiner.itemId, option, std::move(reason)};
  // Lets a watcher tell two equal outcomes in a row apart.
  ++outcomeRevision;
}

void AugmentStore::Finish(std::string text) {
  operation.End();
  expected = {};
  applied.reset();
  notice = std::move(text);
  // Performs the switch that Open put off. The closed flag is lifted because Open had closed the
  // old window while waiting.
  if (queuedMode != AugmentMode::None) {
    mode = std::exchange(queuedMode, AugmentMode::None);
    closed = false;
    refiner = {};
    candidate.reset();
    ClearSelection();
  }
  ++revision;
}

void AugmentStore::ClearSelection() {
  target = {};
  removalOption.reset();
  removalQuoted = false;
  removalPrice = 0;
}

// Leaves a pending operation, its target and its stone in place, so the answer can still be
// matched and recorded.
void AugmentStore::Close() {
  candidate.reset();
  closed = true;
  removalQuoted = false;
  suggestedStone = 0;
  ++revision;
}

void AugmentStore::Reset() {
  // Both counters outlive the clearing: the revision moves on by one, while the outcome count
  // stays, as no new outcome has occurred.
  const std::int64_t next = revision + 1, outcomes = outcomeRevision;
  *this = {};
  revision = next;
  outcomeRevision = outcomes;
}

void AugmentStore::ClearRemovalSelection() {
  // The answer under way still needs the target for its outcome.
  if (Pending()) return;
  ClearSelection();
  notice.clear();
  ++revision;
}

void AugmentStore::ClearSuggestedStone() {
  // Clearing an already empty suggestion doesn't count as a change.
  if (std::exchange(suggestedStone, 0) != 0) ++revision;
}

}  // namespace orvessa
