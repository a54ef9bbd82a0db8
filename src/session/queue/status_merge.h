#pragma once

#include <optional>
#include <vector>

#include "runtime/bytes.h"
#include "state/world/status_update_packet.h"

namespace orvessa {

// Returns a status packet's values, unchecked, or nothing when some are missing. Trailing bytes are ignored.
std::optional<std::vector<StatusEntry>> ReadStatusEntries(ByteSpan packet);

// Returns one packet with the effect of both, or nothing when one is malformed or the result would not fit.
std::optional<Bytes> MergeStatusPackets(ByteSpan older, ByteSpan newer);

}  // namespace orvessa
