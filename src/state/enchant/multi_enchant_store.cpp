/*
 * Follows the enchanting of many items through three requests: start with a scroll, check of the
 * list, and the round itself. Apply decodes a packet completely and then asks Answers whether its
 * operation is outstanding, so malformed data throws before anything changes and late answers are
 * dropped. An accepted start sets the scroll that BeginEnchant requires. Observe turns an overdue
 * operation into a failure with a notice.
 */
#include "state/enchant/multi_enchant_store.h"

#include <algorithm>

namespace orvessa {
namespace {

std::vector<MultiEnchantItem> ReadItems(WireReader& reader) {
  std::vector<MultiEnchantItem> items;
  for (int left = reader.Count(MultiEnchantStore::MaximumRecords); left > 0; --left) {
    items.push_back({ReadId(reader, "Invalid mass enchant identity"), reader.D()});
    Demand(items.back().level >= 0, "Invalid mass enchant level");
  }
  return items;
}

// Requires the end of the packet, unless a flag other than 0 announces further data, which the client does not know.
void EndUnlessMore(WireReader& reader) {
  if (reader.D() == 0) reader.End();
}

// Reads a refused round as a single byte, and a completed one as successes, failures and rewards,
// in that order.
MultiEnchantResult Decode(WireReader& reader) {
  MultiEnchantResult result;
  result.ok = reader.C() != 0;
  if (!result.ok) {
    reader.End();
    return result;
  }
  result.successes = ReadItems(reader);
  result.failures = ReadItems(reader);
  // An extra field follows an empty failure list. It must be consumed, or the reward count would
  // be read from the wrong place.
  if (result.failures.empty()) reader.D();
  for (int left = reader.Count(MultiEnchantStore::MaximumRecords); left > 0; --left) {
    result.rewards.push_back({reader.D(), reader.D()});
    Demand(result.rewards.back().itemId >= 0 && result.rewards.back().count >= 0, "Invalid mass enchant reward");
  }
  EndUnlessMore(reader);
  // The server does not say which items were destroyed: with as many rewards as failures, it was all of them.
  const bool all = result.rewards.size() == result.failures.size();
  // Without rewards nothing counts as destroyed. With 3 failures and 1 reward only the failures
  // now at level 0 do; with 2 and 2 both do, whatever their level.
  for (MultiEnchantItem& item : result.failures) item.destroyed = !result.rewards.empty() && (all || item.level == 0);
  return result;
}

}  // namespace

bool MultiEnchantStore::Apply(ByteSpan packet) {
  const int key = PacketKey(packet);
  // The range test relies on the opcodes from Opened to Result being consecutive. The two notes
  // have no case of their own and end in the default branch.
  if (key < MultiEnchantOpcode::Opened || key > MultiEnchantOpcode::Result) return false;
  WireReader reader = BodyOf(packet);
  switch (key) {
    case MultiEnchantOpcode::Opened: EndUnlessMore(reader); break;
    case MultiEnchantOpcode::StartAnswer: ApplyStartAnswer(reader); break;
    case MultiEnchantOpcode::CheckAnswer: {
      const bool accepted = reader.D() == 0;
      reader.End();
      if (Answers(Operation::Check)) checkOk = accepted;
      break;
    }
    case MultiEnchantOpcode::Result: {
      MultiEnchantResult result = Decode(reader);
      // An unawaited result still counts as handled, but it must not overwrite the last one.
      if (!Answers(Operation::Enchant)) break;
      if (!result.ok) notice = L::T("Заточка не выполнена: предметы или свитки изменились.");
      lastResult = std::move(result);
      break;
    }
    default: reader.C(); reader.End();
  }
  return true;
}

void MultiEnchantStore::ApplyStartAnswer(WireReader& reader) {
  const std::int32_t scroll = reader.D();
  const bool accepted = reader.D() == 0;
  reader.End();
  // The scroll is compared first because Answers ends the operation. With scroll 50 pending, an
  // answer for 40 leaves the start outstanding.
  if (scroll != pendingScroll || !Answers(Operation::Start)) return;
  pendingScroll = 0;
  startRefused = !accepted;
  scrollObjectId = accepted ? scroll : 0;
  notice = accepted ? "" : L::T("Этот свиток нельзя использовать для массовой заточки.");
}

// Raises the revision for its callers, which therefore change their fields without doing so
// themselves.
bool MultiEnchantStore::Answers(Operation asked) {
  if (Pending() != asked) return false;
  operation.End();
  ++revision;
  return true;
}

void MultiEnchantStore::Observe(double now) {
  if (operation.Overdue(now)) Fail(L::T("Ответ не получен. Проверьте предметы в сумке и начните снова."));
}

void MultiEnchantStore::Reset() {
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

bool MultiEnchantStore::BeginStart(std::int32_t scroll, double now) {
  if (scroll < 1 || !operation.Begin(Operation::Start, now)) return false;
  pendingScroll = scroll;
  // The previous scroll is dropped at once, so BeginEnchant stays refused until the server accepts
  // the new one.
  scrollObjectId = 0;
  startRefused = false;
  notice.clear();
  ++revision;
  return true;
}

bool MultiEnchantStore::BeginCheck(double now) {
  if (!operation.Begin(Operation::Check, now)) return false;
  checkOk.reset();
  ++revision;
  return true;
}

bool MultiEnchantStore::BeginEnchant(double now) {
  if (scrollObjectId < 1 || !operation.Begin(Operation::Enchant, now)) return false;
  lastResult.reset();
  notice.clear();
  ++revision;
  return true;
}

void MultiEnchantStore::Fail(std::optional<std::string> reason) {
  if (!operation.Pending()) return;
  operation.End();
  notice = reason ? std::move(*reason) : L::T("Действие не подтверждено.");
  ++revision;
}

// Appends the count and then the ids to a writer that already holds the opcode and any leading
// fields: ids 5 and 9 are written as 2, 5, 9.
Bytes MultiEnchantRequests::List(WireWriter writer, std::span<const std::int32_t> objectIds) {
  // This check must come first, since the minimum of an empty range is undefined.
  if (objectIds.empty()) throw ArgumentError("Empty mass enchant list", "objectIds");
  RequireArgument(std::ranges::min(objectIds) >= 1, "objectIds");
  writer.D(int(objectIds.size()));
  for (const std::int32_t id : objectIds) writer.D(id);
  return writer.Bytes();
}

}  // namespace orvessa
