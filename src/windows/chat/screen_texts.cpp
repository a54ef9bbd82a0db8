/*
 * Keeps a short list of timed texts and raises a revision whenever the list changes.
 */
#include "windows/chat/screen_texts.h"

#include "runtime/text.h"

namespace orvessa {
namespace {
constexpr double ShortestReadableSeconds = 0.5;
}

void ScreenTextList::Push(ScreenText line, double now) {
  line.text = std::string(Trim(line.text));
  // At 10 seconds, a text that ends at 10.5 is dropped.
  if (line.text.empty() || line.until <= now + ShortestReadableSeconds) return;
  // Removing the repeat first means that it does not push out another text when the list is full.
  std::erase_if(lines, [&](const ScreenText& shown) { return shown.text == line.text; });
  if (lines.size() >= capacity) lines.erase(lines.begin());
  lines.push_back(std::move(line));
  ++revision;
}

void ScreenTextList::Expire(double now) {
  revision += std::erase_if(lines, [now](const ScreenText& line) { return now >= line.until; }) > 0;
}

void ScreenTextList::Reset() {
  revision += !lines.empty();
  lines.clear();
}

}  // namespace orvessa
