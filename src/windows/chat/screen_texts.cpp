#include "windows/chat/screen_texts.h"

#include <algorithm>

#include "runtime/text.h"

namespace orvessa {
namespace {
constexpr double ShortestReadableSeconds = 0.5;
}

void ScreenTextList::Push(ScreenText line, double now) {
  line.text = std::string(Trim(line.text));
  if (line.text.empty() || line.until <= now + ShortestReadableSeconds) return;
  std::erase_if(lines, [&](const ScreenText& shown) { return shown.text == line.text; });
  if (lines.size() >= capacity) {
    const auto displaced = std::ranges::find_if(lines, [](const ScreenText& shown) { return !shown.answer; });
    if (displaced == lines.end() && !line.answer) return;
    lines.erase(displaced == lines.end() ? lines.begin() : displaced);
  }
  lines.push_back(std::move(line));
  ++revision;
}

bool ScreenTextList::Expire(double now) {
  const bool any = std::erase_if(lines, [now](const ScreenText& line) { return now >= line.until; }) > 0;
  revision += any;
  return any;
}

void ScreenTextList::Remove(std::string_view text) {
  revision += std::erase_if(lines, [text](const ScreenText& line) { return line.text == text; }) > 0;
}

void ScreenTextList::Hide() {
  revision += std::erase_if(lines, [](const ScreenText& line) { return !line.answer; }) > 0;
}

void ScreenTextList::Reset() {
  revision += !lines.empty();
  lines.clear();
}

}  // namespace orvessa
