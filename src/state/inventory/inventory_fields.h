#pragma once

#include "state/packet_checks.h"

namespace orvessa {

// The checks that the packets about items, skills and shortcuts share.

inline constexpr const char* DuplicateRecordRule = "Duplicate record";

inline bool CheckedBoolean(std::int32_t value) { return CheckedFlag(value, "Invalid boolean"); }
inline void RequireZeroComponent(std::int32_t value) { DemandSupported(value == 0, "Unsupported packet component"); }

}  // namespace orvessa
