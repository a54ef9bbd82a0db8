#pragma once

#include <cstdint>

namespace support {

// What all threads hold by operator new: the program itself, and not the C libraries, among them the graphics driver.
// 0 under the sanitizers.
std::int64_t OwnLiveBytes();

}  // namespace support
