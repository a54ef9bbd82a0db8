/*
 * Recognises a page that describes one object in several tabs, reads it into typed rows, and
 * builds the requests for its sections. TryParse first derives the object from the links and the
 * section from the tabs, and gives up when either is missing or ambiguous. It then reads the
 * heading and goes from "<" to "<", where ReadRow tries its patterns. Matching is done on a
 * lower-case copy, while texts are cut from the original at the same positions. Markup that fits
 * no pattern is passed over without an error, so patterns have to follow the server's layout
 * exactly.
 */
#include "state/messages/npc_info_page.h"

#include <algorithm>

#include "runtime/html_text.h"
#include "runtime/text_scanner.h"
#include "state/messages/message_opcodes.h"
#include "state/requests.h"
#include "state/text_parts.h"

namespace orvessa {
namespace {

using Kind = NpcInfoRowKind;
constexpr std::size_t None = std::string_view::npos, ColorDigits = 6;

// Markup in lower case, with holes. A hole names the field that it fills:
//   free text   {t} text  {u} text2  {v} value  {w} value2  {_} nothing
//   digits      {i} id  {l} level  {p} chance, with a point  {V} {W} the values, with commas
//   a colour    {c} color  {-} nothing
struct RowPattern {
  Kind kind;
  std::string_view markup;
};

// ReadRow tries these in order, and the first match wins. Each must begin with "<", because
// TryParse stops nowhere else. Drop and Effect open with the same cell and colour, and the markup
// behind the name tells them apart. Aggro stands here twice, for rows with and without a
// background.
constexpr RowPattern RowPatterns[] = {
    {Kind::Title, "<table width=286 bgcolor=29251e><tr><td height=20 align=center><font color=e6d6b5>{t}</font>"},
    {Kind::StatPair,
     "<td width=72><font color=b09878>{t}</font></td><td width=72>{v}</td>"
     "<td width=72><font color=b09878>{u}</font></td><td width=70>{w}</td>"},
    {Kind::BaseStat,
     "<td width=47 align=right><font color=b09878>{t}</font></td>"
     "<td width=48 align=center><font color=e6d6b5>{v}</font></td>"},
    {Kind::DropGroup,
     "<td width=172><font color={c}>{t}</font></td>"
     "<td width=110 align=right><font color=b09878>{_}</font><font color={-}>{p}%</font>"},
    {Kind::Drop,
     "<td width=174><font color=e6d6b5>{t}</font> <font color=777777>[id {i}]</font><br1>"
     "<font color=b09878>{_}</font><font color={-}>{p}%</font></td>"
     "<td width=68 align=right><font color=b09878>{_}</font><br1><font color=f2d28a>{v}</font>"},
    {Kind::Skill,
     "<td width=242><font color={c}>{t}</font><br1><font color=b09878>{u}</font> &nbsp; id {i} &nbsp; lv. {l}</td>"},
    {Kind::Effect,
     "<td width=174><font color=e6d6b5>{t}</font><br1><font color=b09878>id {i} &nbsp; lv. {l}</font></td>"
     "<td width=68 align=right>{v}</td>"},
    {Kind::AggroHeader,
     "<tr bgcolor=111111><td width=146><font color=b09878>{t}</font></td><td width=70><font "
     "color=b09878>{v}</font></td>"
     "<td width=70><font color=b09878>{w}</font></td></tr>"},
    {Kind::Aggro, "<tr><td>{t}</td><td>{V}</td><td>{W}</td></tr>"},
    {Kind::Aggro, "<tr bgcolor=1a1a1a><td>{t}</td><td>{V}</td><td>{W}</td></tr>"},
    {Kind::Empty, "<table width=286 height=70 bgcolor=111111><tr><td align=center><font color=b09878>{t}</font>"},
};
// Borrows two holes: {i} takes the number of the page and {l} the number of pages.
constexpr std::string_view PagerPattern = "</font>{i} / {l}</td>";

// A page, and a copy in lower case with identical positions.
class Markup {
 public:
  explicit Markup(std::string_view html) : html(html), lower(html) {
    // Setting the bit 0x20 turns "A" (0x41) into "a" (0x61) and leaves small letters as they are.
    // No byte is added or removed, so the positions stay equal.
    for (char& c : lower) c = IsAsciiLetter(c) ? char(c | ' ') : c;
  }

  std::string_view Lower() const { return lower; }
  bool Has(std::string_view text) const { return lower.find(text) != None; }

  // Returns the cleaned text from `at` to the next `end`, and moves `at` behind that `end`.
  std::optional<std::string> TextUntil(std::size_t& at, std::string_view end) const {
    const std::size_t found = lower.find(end, at);
    if (found == None) return std::nullopt;
    // Takes the old position as the start and moves `at` in one step. Without a find, `at` has not
    // changed.
    const std::size_t start = std::exchange(at, found + end.size());
    return NpcInfoPage::Clean(html.substr(start, found - start));
  }

  // Moves `at` behind the pattern, if the pattern stands there.
  std::optional<NpcInfoRow> Match(std::size_t& at, std::string_view pattern) const {
    NpcInfoRow row;
    // Works on a copy of the position, so a failed try leaves `at` in place for the next pattern.
    std::size_t next = at;
    for (TextScanner rest(pattern);;) {
      // Literals and holes alternate, and the pattern ends where no hole follows a literal. On "2
      // / 5" with its surrounding markup, the pager's pattern fills id with 2 and level with 5.
      const std::string_view literal = rest.While([](char c) { return c != '{'; });
      if (!Lower().substr(next).starts_with(literal)) return std::nullopt;
      next += literal.size();
      if (!rest.Skip("{")) break;
      const char hole = rest.Until("}")->front();
      // The literal behind the hole is passed along, because a free text ends where that literal
      // begins.
      const std::size_t length = HoleLength(hole, Lower().substr(next), rest.Rest().substr(0, rest.Rest().find('{')));
      if (length == None) return std::nullopt;
      Fill(row, hole, html.substr(next, length));
      next += length;
    }
    at = next;
    return row;
  }

 private:
  static std::size_t RunOf(std::string_view signs, std::string_view text) {
    const std::size_t length = text.find_first_not_of(signs);
    // An empty run is no match. A run that reaches the end of the text gives npos, which equals
    // None; that loses nothing, as the patterns continue behind their numbers.
    return length == 0 ? None : length;
  }

  // A free text never reaches into the next cell. So no try reads more than a few cells, and the scan stays linear.
  static std::size_t HoleLength(char hole, std::string_view text, std::string_view following) {
    switch (hole) {
      case 'i':
      case 'l': return RunOf("0123456789", text);
      case 'p': return RunOf("0123456789.", text);
      case 'V':
      case 'W': return RunOf("0123456789,", text);
      case 'c':
      // Exactly six digits: a shorter or longer run is no colour.
      case '-': return RunOf("0123456789abcdef", text) == ColorDigits ? ColorDigits : None;
    }
    // The free text may end at the next cell at the latest. The literal behind it may contain the
    // start of that cell, so the searched part is longer by the literal's length.
    const std::size_t nextCell = std::min(text.find("<td"), text.size());
    return text.substr(0, nextCell + following.size()).find(following);
  }

  static void Fill(NpcInfoRow& row, char hole, std::string_view text) {
    switch (hole) {
      case 't': row.text = NpcInfoPage::Clean(text); break;
      case 'u': row.text2 = NpcInfoPage::Clean(text); break;
      case 'v':
      case 'V': row.value = NpcInfoPage::Clean(text); break;
      case 'w':
      case 'W': row.value2 = NpcInfoPage::Clean(text); break;
      // A number that can't be read becomes 0, and the row is kept.
      case 'i': row.id = ParseInteger<std::int32_t>(text).value_or(0); break;
      case 'l': row.level = ParseInteger<std::int32_t>(text).value_or(0); break;
      case 'p': row.chance = ParseDouble(text); break;
      case 'c': row.color = text; break;
    }
  }

  std::string_view html;
  std::string lower;
};

// Returns the object that the link asks about, or 0 for another link. `link` stands behind "bypass".
std::int32_t LinkedObject(TextScanner link) {
  // The scanner is a copy, so however far this reads, DescribedObject continues right behind the
  // same "bypass".
  if (link.Blanks().empty() || !link.Skip("-h") || link.Blanks().empty()) return 0;
  if (!link.Skip(NpcInfoPage::Command) || link.Blanks().empty()) return 0;
  const std::string_view id = link.Digits();
  for (const auto belongs : {IsAsciiLetter, IsAsciiDigit}) {  // perhaps a section, perhaps a page
    // Blanks without the expected word are given back. Thus " 2" behind the id fails as a section
    // in the first round and is read as a page in the second.
    const std::size_t before = link.Mark();
    if (link.Blanks().empty() || link.While(belongs).empty()) link.Return(before);
  }
  // The closing quote must follow at once, so a link with further words doesn't count.
  return link.Skip("\"") ? ParseDigits<std::int32_t>(id).value_or(0) : 0;
}

// Returns the object that the page's links ask about, or 0 when they name none or several.
std::int32_t DescribedObject(const Markup& markup) {
  std::int32_t objectId = 0;
  for (TextScanner scanner(markup.Lower()); scanner.Until("bypass");) {
    const std::int32_t linked = LinkedObject(scanner);
    if (linked == 0) continue;
    // Links to two different objects make the page ambiguous. Repeated links to the same one are
    // fine.
    if (objectId != 0 && linked != objectId) return 0;
    objectId = linked;
  }
  return objectId;
}

std::string SectionCommand(std::int32_t objectId, NpcInfoSection section, bool named) {
  return Concat(NpcInfoPage::Command, ' ', objectId, named ? Concat(' ', NpcInfoPage::SectionKeys[int(section)]) : "");
}

// Returns the section that the page shows: the one whose tab is not a link.
std::optional<NpcInfoSection> ShownSection(const Markup& markup, std::int32_t objectId) {
  std::optional<NpcInfoSection> shown;
  for (int index = 0; index < NpcInfoPage::SectionCount; ++index) {
    const NpcInfoSection section{index};
    // The tab of Stats is looked up without its key, unlike the other tabs.
    const std::string command = SectionCommand(objectId, section, section != NpcInfoSection::Stats);
    // The size belongs to the test: tabs are 24 high, while the refresh button that TryParse looks
    // for is 22 high.
    if (markup.Has(Concat("bypass -h ", command, "\" width=92 height=24"))) continue;
    // A second section without a link means that the shown one can't be told, as on a page without
    // these tabs.
    if (std::exchange(shown, section)) return std::nullopt;
  }
  return shown;
}

void ReadHeading(const Markup& markup, NpcInfoPage& page) {
  std::size_t at = 0;
  if (markup.TextUntil(at, "<title>")) page.name = markup.TextUntil(at, "</title>").value_or("");
  // Starts again from the top, as the heading is searched independently of the title. The title's
  // name has priority, and the heading's name fills in when that is empty.
  at = 0;
  if (!markup.TextUntil(at, "<font color=f2d28a>")) return;
  const auto name = markup.TextUntil(at, "</font><br1><font color=b09878>");
  const auto summary = name ? markup.TextUntil(at, "</font>") : std::nullopt;
  if (!summary) return;
  if (page.name.empty()) page.name = *name;
  page.summary = *summary;
}

bool ReadRow(const Markup& markup, std::size_t& at, NpcInfoPage& page) {
  for (const RowPattern& pattern : RowPatterns) {
    if (auto row = markup.Match(at, pattern.markup)) {
      row->kind = pattern.kind;
      page.rows.push_back(std::move(*row));
      return true;
    }
  }
  const auto pager = markup.Match(at, PagerPattern);
  if (!pager) return false;
  // Keeps 1 <= page <= pages: "0 / 0" becomes page 1 of 1, and "3 / 2" becomes page 3 of 3.
  page.page = std::max(1, pager->id);
  page.pages = std::max(page.page, pager->level);
  return true;
}

}  // namespace

std::optional<NpcInfoPage> NpcInfoPage::TryParse(std::string_view html) {
  const Markup markup(html);
  const std::int32_t objectId = DescribedObject(markup);
  const auto section = objectId != 0 ? ShownSection(markup, objectId) : std::nullopt;
  if (!section) return std::nullopt;

  NpcInfoPage page{.objectId = objectId, .section = *section};
  // Here the key is written for Stats too, in contrast to its tab.
  page.refreshable = markup.Has(SectionCommand(objectId, *section, /*named=*/true) + "\" width=92 height=22");
  ReadHeading(markup, page);
  for (std::size_t at = 0; (at = html.find('<', at)) != None;) {
    // After a match, `at` is already behind the row, so its inner markup isn't tried again.
    // Otherwise one step leads past this "<".
    if (!ReadRow(markup, at, page)) ++at;
  }
  return page;
}

Bytes NpcInfoPage::Request(std::int32_t objectId, NpcInfoSection section, int page) {
  RequireArgument(objectId >= 1, "objectId");
  // The key of Stats is left out for its first page, but written as soon as a page number follows.
  // A page below 1 is requested like the first, and one above LastPage is lowered to it.
  std::string command = SectionCommand(objectId, section, section != NpcInfoSection::Stats || page > 1);
  if (page > 1) command += Concat(' ', std::min(page, LastPage));
  return BeginRequest(MessageRequestOpcode::Bypass).S(command).Bytes();
}

std::string NpcInfoPage::Clean(std::string_view markup) {
  std::string text;
  bool inTag = false;
  for (const char c : markup) {
    if (c == '<' || c == '>') {
      // Both brackets are dropped themselves, and an unclosed "<" swallows the rest. No blank
      // replaces a tag, so words parted only by a line break join.
      inTag = c == '<';
    } else if (!inTag) {
      text += c;
    }
  }
  // References are decoded after the tags are gone, so a "<" written as a reference survives as
  // text. No-break spaces become blanks before Trim, which can then remove them at the ends.
  return std::string(Trim(Replace(DecodeHtmlReferences(text), "\u00A0", " ")));
}

}  // namespace orvessa
