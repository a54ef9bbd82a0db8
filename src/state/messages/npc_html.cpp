/*
 * Parses a page into a tree in one pass, cutting pieces off the front of a view until nothing is
 * left. Parser keeps a stack of the open elements: Add hangs a new node under the innermost one,
 * and Close cuts the stack back when an element ends, by its own closing tag or because a
 * following element implies it. The functions at the end read the finished tree and tidy its texts
 * for display.
 */
#include "state/messages/npc_html.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/html_text.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "state/packet_checks.h"
#include "state/text_parts.h"

namespace orvessa {

namespace {

// The root counts as a node and as a level, which leaves 1535 nodes below it and 39 elements open
// at once.
constexpr std::size_t MaximumNodes = 1536, MaximumDepth = 40, MaximumAttributes = 32;
constexpr std::size_t None = std::string_view::npos;
// These are not put on the stack, so what follows becomes their sibling, and they need no closing
// tag.
constexpr std::string_view VoidTags[] = {"br",        "br1",      "img", "edit", "input",
                                         "multiedit", "combobox", "hr",  "meta", "link"};

bool IsNameStart(char c) { return IsAsciiLetter(c) || c == '_'; }
bool IsNameCharacter(char c) { return IsNameStart(c) || IsAsciiDigit(c) || c == '-'; }
bool IsQuote(char c) { return c == '"' || c == '\''; }

// Removes and returns the first `length` bytes, or all that are left.
std::string_view Take(std::string_view& text, std::size_t length) {
  // substr shortens a length that is too large, so npos from a failed search takes all that is
  // left. Many callers count on this.
  const std::string_view head = text.substr(0, length);
  text.remove_prefix(head.size());
  return head;
}

template <class Test>
std::string_view TakeWhile(std::string_view& text, Test test) {
  return Take(text, std::find_if_not(text.begin(), text.end(), test) - text.begin());
}

// The bytes before the first white space.
std::size_t WordLength(std::string_view text) {
  for (std::size_t next = 0; next < text.size();) {
    // NextCodePoint moves `next` on, since white space may take several bytes. `at` keeps the
    // start of the character.
    const std::size_t at = next;
    if (IsWhiteSpace(NextCodePoint(text, next))) return at;
  }
  return text.size();
}

// A quoted value ends at the same kind of quote, so the other kind may stand inside. If it isn't
// closed, it takes the rest of the text.
std::string_view TakeValue(std::string_view& text) {
  if (!text.empty() && IsQuote(text[0])) {
    const char quote = Take(text, 1)[0];
    const std::string_view value = Take(text, text.find(quote));
    Take(text, 1);
    return value;
  }
  return Take(text, WordLength(text.substr(0, text.find('>'))));
}

void ReadAttributes(std::string_view text, NpcHtmlNode& node) {
  while (true) {
    // Skips whatever can't begin a name. The name read below then has at least one character, so
    // the loop makes progress on odd markup too.
    TakeWhile(text, [](char c) { return !IsNameStart(c); });
    if (text.empty()) return;
    const std::string_view name = TakeWhile(text, IsNameCharacter);
    std::string value;
    text = TrimStart(text);
    if (text.starts_with('=')) {
      Take(text, 1);
      text = TrimStart(text);
      value = DecodeHtmlReferences(TakeValue(text));
    }
    // The last of several equal names wins. The old one is erased before the limit is tested, so a
    // repetition doesn't count towards it.
    std::erase_if(node.attributes, [&](const auto& known) { return EqualsNoCase(known.first, name); });
    Demand(node.attributes.size() < MaximumAttributes, "NPC HTML attribute limit");
    node.attributes.emplace_back(name, std::move(value));
  }
}

// The first ">" outside quotes.
std::size_t TagEnd(std::string_view text) {
  char quote = 0;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (quote) {
      if (text[at] == quote) quote = 0;
    } else if (IsQuote(text[at])) {
      quote = text[at];
    } else if (text[at] == '>') {
      return at;
    }
  }
  return None;
}

class Parser {
 public:
  explicit Parser(std::string_view page) : rest(page) {}

  // Moves the tree out of the parser, which is why it can be called only on a temporary or moved
  // parser.
  NpcHtmlNode Parse() && {
    while (!rest.empty()) {
      if (rest[0] != '<') {
        std::string text = DecodeNpcText(Take(rest, rest.find('<')));
        if (!text.empty()) Add({"text", std::move(text)});
      } else if (rest.starts_with("<!--")) {
        // The search starts behind the four characters of the opening mark, whose own dashes could
        // otherwise count as the end.
        Take(rest, rest.find("-->", 4));
        Take(rest, 3);
      } else {
        Take(rest, 1);
        Tag(Trim(TakeTag()));
      }
    }
    return std::move(root);
  }

 private:
  // Drops the rest of the page when the tag has no end.
  std::string_view TakeTag() {
    const std::size_t end = TagEnd(rest);
    const std::string_view tag = Take(rest, end);
    Take(rest, 1);
    return end == None ? std::string_view() : tag;
  }

  void Tag(std::string_view text) {
    const bool closing = text.starts_with('/'), selfClosing = text.ends_with('/');
    if (closing) Take(text, 1);
    NpcHtmlNode node{ToLower(TakeWhile(text, IsNameCharacter))};
    if (node.tag.empty()) return;
    if (closing) return Close(node.tag);
    if (node.tag == "script" || node.tag == "style") {
      // The content is skipped unparsed, because a "<" in it would be read as a tag. TakeTag then
      // removes the closing tag.
      Take(rest, FindNoCase(rest, "</" + node.tag));
      TakeTag();
      return;
    }
    // Has to come before Add, or the new cell or paragraph would become a child of the one that it
    // ends.
    CloseBefore(node.tag);
    ReadAttributes(text, node);
    // A button with a "value" already has its label and is complete. One without it stays open and
    // collects its caption as children.
    const bool isVoid = selfClosing ||
                        std::find(std::begin(VoidTags), std::end(VoidTags), node.tag) != std::end(VoidTags) ||
                        (node.tag == "button" && !node.Attribute("value").empty());
    NpcHtmlNode& added = Add(std::move(node));
    if (isVoid) return;
    Demand(open.size() < MaximumDepth, "NPC HTML nesting limit");
    open.push_back(&added);
  }

  void CloseBefore(std::string_view tag) {
    if (tag == "tr" || tag == "td" || tag == "th") {
      // The cell goes first and then, for "tr", the row around it.
      Close("td");
      Close("th");
    }
    if (tag == "tr" || tag == "p" || tag == "a" || tag == "button") Close(tag);
  }

  void Close(std::string_view tag) {
    // Searches from the innermost element outwards and closes everything opened inside the match
    // as well. The root at level 0 is left out, and a closing tag without a partner changes
    // nothing.
    for (std::size_t level = open.size() - 1; level > 0; --level) {
      if (open[level]->tag == tag) return open.resize(level);
    }
  }

  NpcHtmlNode& Add(NpcHtmlNode node) {
    Demand(++nodes <= MaximumNodes, "NPC HTML node limit");
    return open.back()->children.emplace_back(std::move(node));
  }

  std::string_view rest;
  NpcHtmlNode root{"document"};
  std::vector<NpcHtmlNode*> open{&root};  // only the last one gains children, so none of them moves
  std::size_t nodes = 1;
};

}  // namespace

const std::string& NpcHtmlNode::Attribute(std::string_view name) const {
  // Static, so that the returned reference outlives the call.
  static const std::string missing;
  for (const auto& [key, value] : attributes) {
    if (EqualsNoCase(key, name)) return value;
  }
  return missing;
}

std::int32_t NpcHtmlNode::Number(std::string_view name, std::int32_t fallback, std::int32_t maximum) const {
  const std::int32_t value = ParseInteger<std::int32_t>(Attribute(name)).value_or(-1);
  // With a maximum of 300, "500" gives 300 and "-5" gives the fallback, which is not limited
  // itself.
  return value < 0 ? fallback : std::min(value, maximum);
}

std::string NpcHtmlNode::Caption() const {
  std::string caption = text;
  // A line break counts as a blank, so that the words on its two sides don't join.
  for (const NpcHtmlNode& child : children) caption += child.tag == "br" || child.tag == "br1" ? " " : child.Caption();
  return caption;
}

NpcHtmlNode ParseNpcHtml(std::string_view page) { return Parser(page).Parse(); }

// The currency must be replaced first: decoding would turn this reference into the digit 9, whose
// code is 57.
std::string DecodeNpcText(std::string_view text) { return DecodeHtmlReferences(Replace(text, "&#57;", L::T("Остра"))); }

std::string CollapseWhiteSpace(std::string_view text) {
  std::string collapsed;
  // The text begins with a word whenever the body runs, so each pass takes at least one character.
  for (text = TrimStart(text); !text.empty(); text = TrimStart(text)) {
    if (!collapsed.empty()) collapsed += ' ';
    collapsed += Take(text, WordLength(text));
  }
  return collapsed;
}

}  // namespace orvessa
