#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

// Readers for files under /proc and /sys, which have no size, and may be missing or unreadable.

/// The file's text without blanks at its ends; empty when it cannot be read.
std::string ReadSystemFile(const std::filesystem::path& path);
std::optional<std::int64_t> ReadSystemNumber(const std::filesystem::path& path);
/// The value of the first line that reads "name: value".
std::string_view ValueOfLine(std::string_view text, std::string_view name);
/// The same for "name: 123 kB", in bytes.
std::optional<std::int64_t> BytesOfLine(std::string_view text, std::string_view name);

}  // namespace engine
