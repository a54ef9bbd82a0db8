/*
 * Turns bulletin board packets into pages and reads an auto-hunt rule out of their HTML. PieceOf
 * takes the text out of a packet, Add joins it to the page, and TryParse reads the result by
 * matching fixed pieces of markup. Digits are captured as views into the HTML, which must
 * therefore outlive the parsing. A page without the essential links and fields yields nullopt,
 * while optional parts keep the defaults of AutoFarmServerRule.
 */
#include "inventory/auto_hunt/auto_farm_board.h"

#include <map>

#include "protocol/wire_reader.h"
#include "runtime/errors.h"
#include "runtime/text_scanner.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa {
namespace {

constexpr int BoardLinks = 8, LongestLink = 512, LongestPiece = 20000, LongestPieceId = 4;
constexpr std::string_view StoredWord = "сохранено: ", RefusedWord = "Не сохранено:";  // untranslated

// Calls `rest` with the text behind each occurrence of `start`, until it returns true.
template <class F>
bool Search(std::string_view html, std::string_view start, F rest) {
  for (TextScanner page(html); page.Until(start);) {
    // Matches on a scanner of its own, so that after a failure the search goes on right behind
    // this `start`.
    TextScanner attempt(page.Rest());
    if (rest(attempt)) return true;
  }
  return false;
}

bool Digits(TextScanner& text, std::string_view& digits) { return !(digits = text.Digits()).empty(); }
bool OneDigit(TextScanner& text, std::string_view& digit) { return Digits(text, digit) && digit.size() == 1; }
// Just a single 0 or 1 before the closing quote passes; 2 and 10 do not.
bool Flag(TextScanner& text, std::string_view& flag) { return OneDigit(text, flag) && flag <= "1" && text.Skip("\""); }
// Skips "SKILL 0 " behind the verb of a link.
bool Skill(TextScanner& text) { return !text.Digits().empty() && text.Skip(" 0 "); }

std::int32_t Number(std::string_view digits) {
  const std::optional<std::int32_t> number = ParseDigits<std::int32_t>(digits);
  if (!number) throw OverflowError("A number of the board is too large");
  return *number;
}

// Reads the current values, each of which stands in brackets before its edit field.
std::map<std::string_view, std::int32_t> Values(std::string_view html) {
  std::map<std::string_view, std::int32_t> values;
  // The callback returns false even after a match, so that Search visits every bracket. A 70 in
  // brackets before the field v_hpmax is stored as hpmax = 70. The keys are views into `html`.
  Search(html, "(", [&](TextScanner& text) {
    std::string_view digits;
    if (Digits(text, digits) && text.Skip(")</font></td><td width=55><edit var=v_"))
      values[text.While([](char sign) { return sign >= 'a' && sign <= 'z'; })] = Number(digits);
    return false;
  });
  return values;
}

std::optional<std::int32_t> Priority(std::string_view html) {
  std::string_view digits;
  // The stored number takes precedence over the highlighted digit. If neither is found, Parse
  // keeps the default of 3.
  const bool found =
      Search(html, "(",
             [&](TextScanner& text) {
               return (text.Skip(StoredWord) || text.Skip("saved: ")) && Digits(text, digits) && text.Skip(")");
             }) ||
      Search(html, "<font color=8BDD9B>[",
             [&](TextScanner& text) { return OneDigit(text, digits) && text.Skip("]</font>"); });
  return found ? std::optional(Number(digits)) : std::nullopt;
}

// Reads the combat mode that is in force: of the three links, its link has a star behind it.
bool StarredCombat(std::string_view html, std::string_view& combat) {
  TextScanner page(html);
  while (const std::optional<std::string_view> before = page.Until("</a> * ")) {
    // Cuts out the opening tag of the link before the star. Without a "<", rfind gives npos and
    // adding 1 wraps to 0, so the whole text is taken.
    const std::string_view link = before->substr(before->rfind('<') + 1);
    const auto sets = [&](TextScanner& text) {
      return Skill(text) && text.Skip("combat ") && OneDigit(text, combat) && text.Skip("\">");
    };
    if (Search(link, "p_value GENERAL 0 ", sets)) return true;
  }
  return false;
}

// Reads the switches in reverse, since a link sets the opposite of the current state.
std::optional<AutoFarmPage> Parse(std::string_view html) {
  std::string_view classId, skillId, enables, combat, effect;
  // Each of the three searches must succeed. A link with "cfg 88 p_enabled GENERAL 0 5 0 0" means
  // class 88, skill 5 and a rule that is on now, since the link would switch it off.
  const bool whole =
      Search(html, "autofarm cfg ",
             [&](TextScanner& text) {
               return Digits(text, classId) && text.Skip(" p_enabled GENERAL 0 ") && Digits(text, skillId) &&
                      text.Skip(" 0 ") && Flag(text, enables);
             }) &&
      Search(html, "p_value GENERAL 0 ",
             [&](TextScanner& text) { return Skill(text) && text.Skip("effect ") && Flag(text, effect); }) &&
      StarredCombat(html, combat);
  if (!whole) return std::nullopt;
  const std::map<std::string_view, std::int32_t> values = Values(html);
  // Fields other than these two may be missing and then keep their defaults.
  if (!values.contains("interval") || !values.contains("mpmax")) return std::nullopt;

  AutoFarmPage page{Number(classId), Number(skillId)};
  AutoFarmServerRule& rule = page.rule;
  const std::pair<std::string_view, std::int32_t*> fields[] = {
      {"targetmin", &rule.target.min}, {"targetmax", &rule.target.max}, {"hpmin", &rule.hp.min},
      {"hpmax", &rule.hp.max},         {"mpmin", &rule.mp.min},         {"mpmax", &rule.mp.max},
      {"targetmp", &rule.targetMp},    {"interval", &rule.interval}};
  for (const auto& [name, field] : fields) {
    if (values.contains(name)) *field = values.at(name);
  }
  rule.enabled = enables == "0";
  rule.missingEffect = effect == "0";
  rule.combat = Number(combat);
  rule.priority = Priority(html).value_or(rule.priority);
  page.canParty = Search(html, "p_target GENERAL 0 ", [&](TextScanner& text) {
    // A link to SELF means that the party is the target now. A link to PARTY leaves `party` false,
    // yet still shows that the page offers the choice.
    return Skill(text) && ((rule.party = text.Skip("SELF\"")) || text.Skip("PARTY\""));
  });
  page.rejected = html.find(RefusedWord) != html.npos || html.find("Not saved:") != html.npos;
  return page;
}

}  // namespace

std::optional<AutoFarmPage> AutoFarmBoardParser::TryParse(std::string_view html) {
  try {
    return Parse(html);
  } catch (const OverflowError&) {
    return std::nullopt;
  }
}

std::optional<std::string> BoardText::PieceOf(ByteSpan packet) {
  if (packet.size() < 2 || packet[0] != InventoryOpcode::Board) return std::nullopt;
  try {
    WireReader reader(packet.subspan(2));
    // The link strings are read only to reach the text behind them.
    for (int link = 0; link < BoardLinks; ++link) reader.S(LongestLink);
    return reader.S(LongestPiece);
  } catch (const DataError&) {
    return std::nullopt;
  }
}

const std::string& BoardText::Add(std::string_view piece) {
  std::string_view id;
  // If more than LongestPieceId stands before the \b, the piece counts as having no id and is
  // taken whole as a new page.
  if (const std::size_t cut = piece.find('\b'); cut != piece.npos && Length16(piece.substr(0, cut)) <= LongestPieceId) {
    id = piece.substr(0, cut);
    piece.remove_prefix(cut + 1);
  }
  // Pieces 102 and 103 continue the page, and others start a new one: 101 with AB, then 102 with
  // CD, give ABCD. A continuation that reads "null" adds nothing.
  if (id != "102" && id != "103") {
    page = piece;
  } else if (piece != "null") {
    page += piece;
  }
  if (Length16(page) > LongestPage) page.clear();
  return page;
}

}  // namespace orvessa
