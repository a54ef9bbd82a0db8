/*
 * Converts between a stored macro and the editor's lines of text. The constructor shows each
 * command through DisplayMacroCommand and keeps the original beside its text, and ReadMacroDraft
 * turns the lines back into numbered commands and validates the result. Both directions depend on
 * the same display text: a line that still equals it yields the original command instead of a
 * newly parsed one.
 */
#include "inventory/macros/macro_draft.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/errors.h"

namespace orvessa {
namespace {

constexpr std::string_view ActionWord = "/action ";

// Returns nullopt for an empty line.
std::optional<MacroCommand> ReadLine(const MacroDraft::Line& line, int number) {
  const std::string_view text = Trim(line.text);
  // Keeps a stored command whose text was not changed, even if its type is unknown to this client and shown as an empty
  // line.
  if (line.stored && text == MacroDraft::DisplayMacroCommand(*line.stored) &&
      (!text.empty() || line.stored->type != MacroCommand::Text))
    return line.stored;
  if (text.empty()) return std::nullopt;
  // The only command word parsed here is /action, in upper or lower case. Other text, such as a
  // typed "/useskill 12", becomes a command that carries the text itself.
  if (!EqualsNoCase(text.substr(0, ActionWord.size()), ActionWord)) return MacroCommand{.text = std::string(text)};
  const std::optional<std::int32_t> id = ParseInteger<std::int32_t>(text.substr(ActionWord.size()));
  if (!id) throw ArgumentError(Concat(L::T("Строка "), number, L::T(": укажите ID действия")));
  return MacroCommand{.type = MacroCommand::Action, .data1 = *id};
}

}  // namespace

std::vector<Snapshot<GameMacro>> SortedMacros(const InventorySkillsStore& bag) {
  std::vector<Snapshot<GameMacro>> sorted;
  for (const auto& [id, macro] : *bag.Macros()) sorted.push_back(macro);
  std::ranges::sort(sorted, {}, &GameMacro::id);
  return sorted;
}

MacroDraft::MacroDraft(const GameMacro& macro)
    : id(macro.id), icon(macro.icon), name(macro.name), description(macro.description), acronym(macro.acronym) {
  // The shorter of the two lengths is the limit. Lines beyond the last command stay empty and have
  // no stored command.
  for (std::size_t at = 0; at < std::min(lines.size(), macro.commands.size()); ++at)
    lines[at] = {DisplayMacroCommand(macro.commands[at]), macro.commands[at]};
}

std::string MacroDraft::DisplayMacroCommand(const MacroCommand& command) {
  switch (command.type) {
    case MacroCommand::Skill: return Concat("/useskill ", command.data1);
    case MacroCommand::Action: return Concat(ActionWord, command.data1);
    case MacroCommand::Shortcut:
      // Both numbers are shown counted from one, so data1 = 0 and data2 = 2 give "/useshortcut 1
      // 3". The widening to 64 bits keeps the addition to data1 from overflowing.
      return Concat("/useshortcut ", std::int64_t(command.data1) + 1, ' ', command.data2 + 1);
    default: return command.text;
  }
}

GameMacro MacroDraft::ReadMacroDraft(const MacroMap& existing) const {
  GameMacro macro{
      .id = id, .icon = icon, .name = std::string(Trim(name)), .description = description, .acronym = acronym};
  for (int at = 0; at < std::ssize(lines); ++at) {
    std::optional<MacroCommand> command = ReadLine(lines[at], at + 1);
    if (!command) continue;
    command->entry = std::uint8_t(macro.commands.size() + 1);
    macro.commands.push_back(std::move(*command));
  }
  MacroRequests::Validate(macro, &existing);
  return macro;
}

}  // namespace orvessa
