#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "protocol/wire_reader.h"
#include "runtime/collections.h"

namespace orvessa {

// The 16-bit ids of cubics or of abnormal visual effects.
using IdList = std::vector<std::uint16_t>;

// One empty list for all actors that have none.
const Snapshot<IdList>& EmptyIdList();

// Publishes `ids` unless `list` holds the same ones in the same order. Returns whether it did.
bool ReplaceIfDifferent(Snapshot<IdList>& list, std::span<const std::uint16_t> ids);

bool HasDuplicates(std::span<const std::uint16_t> ids);
IdList ReadIdList(WireReader& reader, int count);

}  // namespace orvessa
