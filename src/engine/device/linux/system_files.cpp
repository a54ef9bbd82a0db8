/*
 * Reads the kernel's small text files and picks single values out of them. The number and line
 * readers build on the text reader's convention that a failure gives an empty result, so a missing
 * file and a missing line look the same to the caller.
 */
#include "engine/device/linux/system_files.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include "engine/base.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace engine {

std::string ReadSystemFile(const std::filesystem::path& path) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "re"), &std::fclose);
  if (!file) return {};
  std::string text;
  char block[4096];
  while (const std::size_t size = std::fread(block, 1, sizeof block, file.get())) text.append(block, size);
  return std::string(Trim(text));
}

std::optional<std::int64_t> ReadSystemNumber(const std::filesystem::path& path) {
  return ParseInteger<std::int64_t>(ReadSystemFile(path));
}

// The result points into `text`, which must outlive it.
std::string_view ValueOfLine(std::string_view text, std::string_view name) {
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    const std::size_t colon = line.find(':');
    if (colon != line.npos && Trim(line.substr(0, colon)) == name) return Trim(line.substr(colon + 1));
    // The last line may lack a newline, and then its length plus one would exceed what is left.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
  }
  return {};
}

std::optional<std::int64_t> BytesOfLine(std::string_view text, std::string_view name) {
  const std::string_view value = ValueOfLine(text, name);
  // "16 kB" gives 16 * 1024 = 16384. The unit itself is not checked.
  const auto kib = ParseDigits<std::int64_t>(value.substr(0, value.find(' ')));
  return kib ? std::optional(*kib * 1024) : std::nullopt;
}

}  // namespace engine
