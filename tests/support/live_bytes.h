#pragma once

#include <cstdint>

namespace support {

// Bytes that all threads hold through operator new. This leaves out C libraries, among them the graphics driver. 0
// under the sanitizers.
std::int64_t OwnLiveBytes();

}  // namespace support
