/*
 * Parses status packets into typed values and folds two packets into one, where the newer value
 * wins for a type that both carry. Both inputs are read strictly, their entries are joined in
 * order of age, and the result is written behind the newer packet's first nine bytes.
 */
#include "session/queue/status_merge.h"

#include <algorithm>

#include "protocol/wire_reader.h"
#include "protocol/wire_writer.h"

namespace orvessa {
namespace {

constexpr int FlagOffset = 9;
constexpr int CountOffset = 10;
// The count is written as one byte.
constexpr std::size_t EntryLimit = 255;

enum class Tail { Ignored, Refused };

std::optional<std::vector<StatusEntry>> ReadEntries(ByteSpan packet, Tail tail) {
  if (packet.size() <= CountOffset) return {};
  WireReader reader(packet.subspan(CountOffset));
  std::vector<StatusEntry> entries(reader.C());
  for (StatusEntry& entry : entries) {
    if (reader.Remaining() == 0) return {};
    entry.type = static_cast<StatusAttribute>(reader.C());
    // The type has to be read first, since it decides whether eight or four bytes must follow.
    if (reader.Remaining() < (entry.IsWide() ? 8 : 4)) return {};
    entry.value = entry.IsWide() ? reader.Q() : reader.D();
  }
  if (tail == Tail::Refused && reader.Remaining() != 0) return {};
  return entries;
}

}  // namespace

std::optional<std::vector<StatusEntry>> ReadStatusEntries(ByteSpan packet) {
  return ReadEntries(packet, Tail::Ignored);
}

std::optional<Bytes> MergeStatusPackets(ByteSpan older, ByteSpan newer) {
  // Merging would drop trailing bytes, and so hide from the store that the packet was malformed.
  auto all = ReadEntries(older, Tail::Refused);
  const auto changes = ReadEntries(newer, Tail::Refused);
  if (!all || !changes) return {};
  // Newer entries go last so that they overwrite: A=1, B=2 followed by B=5, C=3 gives A=1, B=5,
  // C=3.
  all->insert(all->end(), changes->begin(), changes->end());

  std::vector<StatusEntry> merged;
  for (const StatusEntry& entry : *all) {
    const auto known = std::ranges::find(merged, entry.type, &StatusEntry::type);
    (known == merged.end() ? merged.emplace_back() : *known) = entry;
  }
  // Two packets of up to 255 entries each can hold more distinct types than one count byte can
  // express.
  if (merged.size() > EntryLimit) return {};

  WireWriter writer;
  // ReadEntries accepted both packets, so each has at least 11 bytes and the fixed offsets are in
  // range.
  writer.B(newer.first(FlagOffset)).C(older[FlagOffset] != 0).C(static_cast<int>(merged.size()));
  for (const StatusEntry& entry : merged) {
    writer.C(static_cast<int>(entry.type));
    entry.IsWide() ? writer.Q(entry.value) : writer.D(static_cast<std::int32_t>(entry.value));
  }
  return writer.Bytes();
}

}  // namespace orvessa
