/*
 * Turns the lines of a player's macro into a list of steps with fixed ids, or refuses the whole
 * macro. Compile passes the lines in order to one Compiler: Line picks a method by the command's
 * type, typed text is taken apart by Text and Command, and panel cells are followed to the skill,
 * item or action they hold. The checks use the store and the surroundings as they are at that
 * moment, and refuse by throwing. The order of lines matters, because a /target line changes what
 * a later /attack line hits. A last pass asks whether the actions are supported.
 */
#include "state/inventory/macro_plan.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/messages/chat.h"
#include "state/requests.h"
#include "state/text_parts.h"

namespace orvessa {

namespace {

constexpr double MaximumDelaySeconds = 3600;

struct ChatForm {
  std::string_view command;
  // 0 where the channel has no one-character form; Text must skip it.
  char prefix;
  std::int32_t channel;
};
constexpr ChatForm ChatForms[] = {
    {"/say", 0, ChatChannel::Say},     {"/shout", '!', ChatChannel::Shout}, {"/party", '#', ChatChannel::Party},
    {"/clan", '@', ChatChannel::Clan}, {"/trade", '+', ChatChannel::Trade}, {"/alliance", '$', ChatChannel::Alliance},
};

[[noreturn]] void Refuse(std::string message) { throw ArgumentError(std::move(message), "macro"); }

// Page and position count from 0.
bool IsCell(std::int64_t page, std::int64_t position) {
  // The arguments are 64 bits wide so that UseShortcut can take 1 from any 32-bit number without
  // overflow.
  return Between(page, 0, KnownShortcut::PageCount - 1) && Between(position, 0, KnownShortcut::PageSize - 1);
}

// Turns a macro's lines into steps, and follows the target from one line to the next.
class Compiler {
 public:
  // Only references are kept, so the store and the surroundings must outlive the compiler.
  Compiler(const InventorySkillsStore& store, const MacroSurroundings& surroundings)
      : store(store), surroundings(surroundings), target(surroundings.selectedTarget) {}

  MacroStep Line(const MacroCommand& command) {
    switch (command.type) {
      case MacroCommand::Text: return Text(Trim(command.text));
      case MacroCommand::Skill: return Skill(command.data1);
      case MacroCommand::Action: return Action(command.data1);
      case MacroCommand::Shortcut:
        // A stored cell counts from 0, unlike the typed /useshortcut, which counts from 1.
        if (!IsCell(command.data1, command.data2)) Refuse(L::T("Страница панели 0–25, ячейка 0–11"));
        return Shortcut(command.data1, command.data2);
      default: Refuse(Concat(L::T("Неподдерживаемый тип команды: "), int{command.type}));
    }
  }

 private:
  MacroStep Skill(std::int32_t id) const {
    const KnownSkill* skill = store.FindSkill(id);
    if (!skill || !skill->IsUsable()) Refuse(Concat(L::T("Активный изученный навык недоступен: "), id));
    return {MacroOperation::Skill, id};
  }

  // Checks only that the store has the action as available; Compile asks later whether it is
  // supported.
  MacroStep Action(std::int32_t id) const {
    if (!store.IsBasicActionAvailable(id)) Refuse(Concat(L::T("Действие не передано сервером: "), id));
    return {MacroOperation::Action, id};
  }

  MacroStep Item(std::int32_t objectId) const {
    const InventoryItem* item = store.FindItem(objectId);
    if (!item || item->count <= 0) Refuse(L::T("Предмет из ячейки недоступен"));
    return {MacroOperation::Item, objectId};
  }

  // The callers check the cell first. With 12 cells to a page, page 2 and position 3 give index
  // 27.
  MacroStep Shortcut(int page, int position) const {
    const KnownShortcut* shortcut = store.FindShortcut(page * KnownShortcut::PageSize + position);
    if (!shortcut || !shortcut->enabled) Refuse(L::T("Ячейка панели пуста или недоступна"));
    if (shortcut->kind == ShortcutKind::Item) return Item(shortcut->id);
    if (shortcut->kind == ShortcutKind::Skill) return Skill(shortcut->id);
    if (shortcut->kind == ShortcutKind::Action) return Action(shortcut->id);
    // Refusing a macro inside a macro also means that compiling never recurses.
    if (shortcut->kind == ShortcutKind::Macro) Refuse(L::T("Вложенные макросы запрещены"));
    Refuse(L::T("Этот тип ячейки не поддерживается макросом"));
  }

  // The recipient is checked only for a whisper; the other channels leave it empty.
  static MacroStep Chat(std::string_view text, std::int32_t channel, std::string_view recipient = {}) {
    const bool addressed =
        channel != ChatChannel::Whisper || Between(Length16(recipient), 1, ChatRequests::MaximumRecipientLength);
    if (IsBlank(text) || !IsSingleLine(text, ChatRequests::MaximumTextLength) || !addressed) {
      Refuse(L::T("Сообщение:1–100 символов; получатель: 1–32"));
    }
    return {MacroOperation::Chat, 0, 0, channel, std::string(text), std::string(recipient)};
  }

  // Expects a trimmed line. A missing space counts as the end of the line, so that both substr
  // calls for a command stay in range and the argument is empty.
  MacroStep Text(std::string_view line) {
    if (line.empty()) Refuse(L::T("Пустая команда"));
    const std::size_t space = std::min(line.find(' '), line.size());
    if (line[0] == '/') return Command(ToLower(line.substr(0, space)), Trim(line.substr(space)));
    if (line[0] == '"') {
      // In the line "abc hi the space is at 4: the recipient is the 3 characters from 1, and the
      // text starts at 5. A space before 2 means that there is no name.
      if (space < 2 || space == line.size()) Refuse(L::T("Личное сообщение: \"имя текст"));
      return Chat(line.substr(space + 1), ChatChannel::Whisper, line.substr(1, space - 1));
    }
    for (const ChatForm& form : ChatForms) {
      if (form.prefix && line[0] == form.prefix) return Chat(line.substr(1), form.channel);
    }
    return Chat(line, ChatChannel::Say);
  }

  MacroStep Command(const std::string& word, std::string_view argument) {
    for (const ChatForm& form : ChatForms) {
      if (word == form.command) return Chat(argument, form.channel);
    }
    if (word == "/delay") return Delay(argument);
    if (word == "/target") return Target(argument);
    if (word == "/attack") return Attack(argument);
    if (word == "/useshortcut") return UseShortcut(argument);
    if (word == "/useskill") return UseSkill(argument);
    if (word == "/assist") Refuse(L::T("/assist недоступен в текущем сетевом контракте"));
    Refuse(L::T("Неподдерживаемая команда: ") + word);
  }

  static MacroStep Delay(std::string_view argument) {
    // Letting only digits and dots through rules out a sign, an exponent and words such as nan, so
    // no lower limit is needed below. 1.5 gives 1500 milliseconds.
    const bool plain = argument.find_first_not_of("0123456789.") == std::string_view::npos;
    const auto seconds = plain ? ParseDouble(argument) : std::nullopt;
    if (!seconds || *seconds > MaximumDelaySeconds) {
      Refuse(L::T("Задержка: от 0 до 3600 секунд, дробная часть через точку"));
    }
    return {.operation = MacroOperation::Delay, .delayMilliseconds = RoundTo<std::int32_t>(*seconds * 1000)};
  }

  MacroStep Target(std::string_view name) {
    // Sets the field, not a local, so that later /attack lines use this target. An empty name or a
    // missing lookup gives 0, which is refused.
    target = surroundings.targetByName && !name.empty() ? surroundings.targetByName(name) : 0;
    if (target <= 0) Refuse(L::T("Цель отсутствует в полученном от сервера мире"));
    return {MacroOperation::Target, target};
  }

  MacroStep Attack(std::string_view argument) const {
    if (!argument.empty() || target <= 0) Refuse(L::T("Для /attack нужна подтверждённая цель"));
    return {MacroOperation::Attack, target};
  }

  MacroStep UseShortcut(std::string_view argument) const {
    const auto words = NonEmptyParts(argument, ' ');
    // A word that is not a number becomes 0 and then -1, which IsCell refuses.
    const auto fromZero = [&](int word) {
      return std::int64_t{ParseInteger<std::int32_t>(words[word]).value_or(0)} - 1;
    };
    // The number of words is tested first, because fromZero indexes them. /useshortcut 3 4 becomes
    // page 2, position 3.
    if (words.size() != 2 || !IsCell(fromZero(0), fromZero(1))) Refuse(L::T("/useshortcut страница 1–26 ячейка 1–12"));
    return Shortcut(fromZero(0), fromZero(1));
  }

  MacroStep UseSkill(std::string_view argument) const {
    if (const auto id = ParseDigits<std::int32_t>(argument)) return Skill(*id);
    std::int32_t found = 0;
    for (const auto& [id, skill] : *store.Skills()) {
      // A skill whose name is not known yet has an empty name, which must not match a line without a name.
      if (argument.empty() || !surroundings.skillName || !EqualsNoCase(surroundings.skillName(id), argument)) continue;
      // Two skills with one name are refused rather than picked by map order.
      if (found) Refuse(L::T("Имя навыка неоднозначно; используйте ID"));
      found = id;
    }
    if (!found) Refuse(L::T("Имя навыка ещё не получено: откройте его в навыках или используйте ID"));
    return Skill(found);
  }

  const InventorySkillsStore& store;
  const MacroSurroundings& surroundings;
  std::int32_t target;
};

}  // namespace

std::vector<MacroStep> MacroPlan::Compile(const GameMacro& macro, const InventorySkillsStore& store,
                                          const MacroSurroundings& surroundings) {
  if (!Between(macro.commands.size(), 1, GameMacro::MaximumCommands)) {
    Refuse(L::T("Макрос должен содержать от 1 до 20 строк"));
  }
  Compiler compiler(store, surroundings);
  std::vector<MacroStep> steps;
  for (const MacroCommand& command : macro.commands) {
    try {
      steps.push_back(compiler.Line(command));
    } catch (const ArgumentError& error) {
      // Each earlier line gave exactly one step, so with two steps done the failing line is number
      // 3.
      throw ArgumentError(Concat(L::T("Строка "), steps.size() + 1, ": ", error.Message()), "macro",
                          std::current_exception());
    }
  }
  // Runs on the finished steps, so it also covers actions that came from panel cells.
  for (const MacroStep& step : steps) {
    if (step.operation == MacroOperation::Action && surroundings.actionSupported &&
        !surroundings.actionSupported(step.id)) {
      Refuse(Concat(L::T("Действие пока не поддерживается мобильным клиентом или текущим сервером: "), step.id));
    }
  }
  return steps;
}

}  // namespace orvessa
