/*
 * Turns the raw attributes and text nodes of a page into colours, sizes and label markup. Colour
 * texts go through ColorValue to HexColor, and Digits writes the result back for a markup tag.
 * Nodes for which NeedsElement is false can be added to running text by AppendInline, which walks
 * the tree and resolves colours and font sizes on its way. Nothing here keeps state between calls.
 */
#include "windows/npc/html_values.h"

#include <algorithm>

#include "engine/draw/markup.h"
#include "measure/base.h"
#include "runtime/numbers.h"
#include "runtime/text.h"

namespace orvessa::html {
namespace {

constexpr int LargestNumber = 2048, LastFontStep = 7, SmallestFont = 12, LargestFont = 28;
constexpr engine::Color LevelColor{1, 0.85f, 0.35f, 1};
// A six-letter name added here would never be found, because ColorValue reads six characters as
// digits first.
constexpr std::pair<std::string_view, std::string_view> NamedColors[] = {
    {"white", "ffffff"}, {"black", "000000"},   {"red", "ff0000"},   {"green", "008000"}, {"lime", "00ff00"},
    {"blue", "0000ff"},  {"cyan", "00ffff"},    {"aqua", "00ffff"},  {"gray", "808080"},  {"grey", "808080"},
    {"brown", "a52a2a"}, {"magenta", "ff00ff"}, {"olive", "808000"}, {"teal", "008080"},  {"navy", "000080"}};
constexpr std::string_view Blocks[] = {"table",  "tr",   "td",   "th",       "p",  "div",
                                       "center", "html", "body", "document", "hr", "img"};
constexpr std::string_view Unseen[] = {"meta", "title", "head", "link"};

std::optional<engine::Color> HexColor(std::string_view digits) {
  std::uint32_t bits = 0;
  const char* end = digits.data() + digits.size();
  // A foreign character, such as the x in "0x12ab", stops the parsing before the end, so the whole
  // text is refused.
  if ((digits.size() != 3 && digits.size() != 6 && digits.size() != 8) ||
      std::from_chars(digits.data(), end, bits, 16).ptr != end)
    return std::nullopt;
  const int width = digits.size() == 3 ? 4 : 8, full = (1 << width) - 1;
  // Adds an opaque alpha as the lowest digits, so that red is channel 3 for every length: f80
  // becomes f80f, with the channels 15/15, 8/15, 0 and 15/15.
  if (digits.size() != 8) bits = bits << width | full;
  const auto channel = [&](int place) { return float(bits >> place * width & full) / float(full); };
  return engine::Color{channel(3), channel(2), channel(1), channel(0)};
}

// Removes line breaks: the layout of a page's source has no meaning.
std::string OnOneLine(std::string_view text) {
  std::string line;
  for (const char c : text) {
    const bool gap = c == ' ' || c == '\t' || c == '\r' || c == '\n';
    // A run of gaps becomes one space. One at the start is kept, because it may part this text
    // from the node before it.
    if (!gap || !line.ends_with(' ')) line += gap ? ' ' : c;
  }
  return line;
}

std::string Digits(const engine::Color& color) {
  const auto byte = [](float channel) { return RoundTo<Byte>(channel * 255); };
  return Hex(Bytes{byte(color.r), byte(color.g), byte(color.b)});
}

}  // namespace

std::optional<engine::Color> ColorValue(std::string_view text) {
  if (EqualsNoCase(text, "LEVEL")) return LevelColor;
  if (text.starts_with('#')) return HexColor(text.substr(1));
  if (text.size() == 6) return HexColor(text);
  for (const auto& [name, digits] : NamedColors) {
    if (EqualsNoCase(text, name)) return HexColor(digits);
  }
  return std::nullopt;
}

// Step 3 gives 16 and step 7 gives 24, while a size of 8 is raised to 12 and 40 is cut to 28.
int FontSize(int source) { return Clamp(source <= LastFontStep ? 2 * source + 10 : source, SmallestFont, LargestFont); }

std::optional<float> Percentage(const NpcHtmlNode& node, std::string_view name) {
  const std::string_view text = node.Attribute(name);
  // The percent sign is required: "30" gives nullopt, and "150%" gives 100.
  const auto value = text.ends_with('%') ? ParseDouble(text.substr(0, text.size() - 1)) : std::nullopt;
  return value ? std::optional(float(Clamp(*value, 1, 100))) : std::nullopt;
}

int Number(const NpcHtmlNode& node, std::string_view name, int fallback) {
  return node.Number(name, fallback, LargestNumber);
}

bool IsInput(const NpcHtmlNode& node) {
  return node.tag == "edit" || node.tag == "input" || node.tag == "multiedit" || node.tag == "combobox";
}

bool IsAction(const NpcHtmlNode& node) { return node.tag == "a" || node.tag == "button"; }

bool NeedsElement(const NpcHtmlNode& node) {
  // A table deep inside a font makes the font need an element too, which keeps the table from
  // being flattened into text.
  return std::ranges::count(Blocks, node.tag) > 0 || IsAction(node) || IsInput(node) ||
         std::ranges::any_of(node.children, NeedsElement);
}

bool IsUnseen(const NpcHtmlNode& node) { return std::ranges::count(Unseen, node.tag) > 0; }

void AppendInline(std::string& markup, const NpcHtmlNode& node) {
  if (IsUnseen(node)) return;
  if (node.tag == "text") markup += engine::EscapeMarkup(OnOneLine(node.text));
  if (node.tag == "br" || node.tag == "br1") markup += '\n';
  // Each opened tag puts its end in front of the earlier ones, so a font with colour and size
  // closes the size first.
  std::string closing;
  const auto open = [&](std::string_view tag, std::string_view value = {}) {
    markup += Concat('<', tag, value, '>');
    closing = Concat("</", tag, '>', closing);
  };
  if (node.tag == "b" || node.tag == "strong") open("b");
  if (node.tag == "i" || node.tag == "em") open("i");
  if (node.tag == "u") open("u");
  if (node.tag == "font") {
    if (const auto color = ColorValue(node.Attribute("color"))) open("color", "=#" + Digits(*color));
    if (const int size = Number(node, "size"); size > 0) open("size", Concat('=', FontSize(size)));
  }
  for (const NpcHtmlNode& child : node.children) AppendInline(markup, child);
  markup += closing;
}

}  // namespace orvessa::html
