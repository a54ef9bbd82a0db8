/*
 * Splits text with markup into stretches and hands each one over with the style that holds there.
 * ReadMarkup cuts the text from the front: up to the next "<" it is plain, and what starts there
 * is a raw section, a tag or a literal "<". OpenTags keeps the style between stretches and refuses
 * what is no valid tag, so that it is shown as text.
 */
#include "engine/draw/markup.h"

#include <charconv>
#include <vector>

namespace engine {
namespace {

constexpr std::string_view RawBegin = "<noparse>", RawEnd = "</noparse>";
// Length limit of a tag, so that a text full of "<" is still read in one pass.
constexpr std::size_t LongestTag = 24;
constexpr float LargestSize = 1000;

// Each kind of tag has its own count or stack, so tags need not end in the order in which they
// began: ending bold inside italic leaves italic on.
class OpenTags {
 public:
  // `tag` is the text between the brackets. False, and without effect, when it is no valid tag.
  bool Apply(std::string_view tag) {
    if (tag.starts_with('/')) return Close(tag.substr(1));
    if (int* count = CountOf(tag)) return ++*count;
    if (tag.starts_with("color=#")) return Open(colors, ParseColor(tag.substr(tag.find('#'))));
    if (tag.starts_with("size=")) return Open(sizes, ParseSize(tag.substr(tag.find('=') + 1)));
    return false;
  }

  MarkupState State() const { return {bold > 0, italic > 0, underlined > 0, Innermost(colors), Innermost(sizes)}; }

 private:
  static std::optional<float> ParseSize(std::string_view text) {
    float size = 0;
    const char* end = text.data() + text.size();
    // The whole text must be a number, so "12px" is refused. An empty text passes here but leaves
    // the size at 0, which the next line refuses.
    if (std::from_chars(text.data(), end, size, std::chars_format::fixed).ptr != end) return std::nullopt;
    return size > 0 && size <= LargestSize ? std::optional(size) : std::nullopt;
  }
  template <class T>
  static bool Open(std::vector<T>& open, std::optional<T> value) {
    if (value) open.push_back(*value);
    return value.has_value();
  }
  template <class T>
  static bool Close(std::vector<T>& open) {
    if (open.empty()) return false;
    open.pop_back();
    return true;
  }
  template <class T>
  static std::optional<T> Innermost(const std::vector<T>& open) {
    return open.empty() ? std::nullopt : std::optional(open.back());
  }

  bool Close(std::string_view name) {
    if (name == "color") return Close(colors);
    if (name == "size") return Close(sizes);
    int* count = CountOf(name);
    // An end tag without a beginning is refused, which also keeps the count from falling below 0.
    if (!count || *count == 0) return false;
    --*count;
    return true;
  }
  int* CountOf(std::string_view name) {
    return name == "b" ? &bold : name == "i" ? &italic : name == "u" ? &underlined : nullptr;
  }

  int bold = 0, italic = 0, underlined = 0;
  std::vector<Color> colors;
  std::vector<float> sizes;
};

}  // namespace

void ReadMarkup(std::string_view text, const std::function<void(std::string_view, const MarkupState&)>& take) {
  OpenTags tags;
  // A `length` of npos, when nothing was found, takes all the rest. Empty stretches are not handed
  // over.
  const auto give = [&](std::size_t length) {
    const std::string_view stretch = text.substr(0, length);
    if (!stretch.empty()) take(stretch, tags.State());
    text.remove_prefix(stretch.size());
  };
  for (give(text.find('<')); !text.empty(); give(text.find('<'))) {
    if (text.starts_with(RawBegin)) {
      text.remove_prefix(RawBegin.size());
      // Without an end tag, everything up to the end of the text is raw.
      give(text.find(RawEnd));
      if (!text.empty()) text.remove_prefix(RawEnd.size());
      continue;
    }
    const std::size_t close = text.substr(0, LongestTag).find('>');
    if (close != std::string_view::npos && tags.Apply(text.substr(1, close - 1)))
      text.remove_prefix(close + 1);
    else
      give(1);
  }
}

// Wraps every "<", including that of an end tag for raw text, so that the input cannot close the
// raw section around it.
std::string EscapeMarkup(std::string_view text) {
  std::string escaped;
  for (const char byte : text) {
    if (byte == '<')
      escaped.append(RawBegin).append("<").append(RawEnd);
    else
      escaped += byte;
  }
  return escaped;
}

}  // namespace engine
