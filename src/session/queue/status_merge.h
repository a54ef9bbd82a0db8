#pragma once

#include <optional>
#include <vector>

#include "runtime/bytes.h"
#include "state/world/status_update_packet.h"

namespace orvessa {

// The values of a status packet, unjudged. None unless it holds all that it announces; what follows them is passed
// over.
std::optional<std::vector<StatusEntry>> ReadStatusEntries(ByteSpan packet);

// One packet with the effect of both. None when one of them is malformed, or the result would not fit.
std::optional<Bytes> MergeStatusPackets(ByteSpan older, ByteSpan newer);

}  // namespace orvessa
