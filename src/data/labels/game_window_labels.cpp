/*
 * Formats system messages and finds quest names and message colors from one table per content
 * language. The look-ups call Load first, which does nothing until the language changes. System
 * cuts a template into placeholders and plain pieces, and AppendArgument writes the value for each
 * placeholder, taking item and skill names from MobileGameLabels.
 */
#include "data/labels/game_window_labels.h"

#include <algorithm>

#include "data/labels/entity_names.h"
#include "data/languages/localization_service.h"
#include "data/tables/built_in_table.h"
#include "data/tables/quest_catalog.h"
#include "protocol/localization.h"
#include "state/messages/message_ids.h"
#include "state/messages/system_message.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

using Argument = SystemMessageArgument;

constexpr engine::Color UsualColor{0.85f, 0.88f, 0.91f, 1};

struct Quest {
  int id = 0;
  std::string name;
};
void Fields(auto& json, Quest& quest) {
  json("id", quest.id);
  json("name", quest.name);
}

struct Message {
  int id = 0;
  std::string text, color;
};
void Fields(auto& json, Message& message) {
  json("id", message.id);
  json("text", message.text);
  json("color", message.color);
}

struct Payload {
  std::vector<Quest> quests;
  std::vector<Message> messages;
};
void Fields(auto& json, Payload& payload) {
  json("quests", payload.quests);
  json("messages", payload.messages);
}

// Returns the length of the "$s1" or "$c12" at the start of a text; 0 when there is none.
std::size_t PlaceholderLength(std::string_view text) {
  constexpr std::size_t Head = 2, MaxDigits = 9;
  if (!text.starts_with("$s") && !text.starts_with("$c")) return 0;
  // Nine digits at most keep the number within range for the parser, whose result System uses
  // unchecked. A tenth digit is left over as ordinary text.
  text = text.substr(0, Head + MaxDigits);
  const std::size_t end = std::min(text.find_first_not_of("0123456789", Head), text.size());
  return end > Head ? end : 0;
}

}  // namespace

void GameWindowLabels::Load() {
  const std::string_view locale = LocalizationService::ContentLocale();
  // The language is noted before the table is read, so a failed read is not repeated until the
  // language changes; meanwhile the look-ups give their substitutes.
  if (std::exchange(loadedLocale, locale) == locale) return;
  messages.clear();
  messageColors.clear();
  quests.clear();
  const auto payload = ReadTable<Payload>(Concat("MobileWindows/labels-", locale));
  if (!payload) return;
  // The first of two quests with the same id wins, whereas for messages the last one does.
  for (const Quest& quest : payload->quests) quests.emplace(quest.id, quest.name);
  for (const Message& message : payload->messages) {
    messages[message.id] = Replace(message.text, "%%", "%");
    // A color that cannot be parsed is left out, and SystemColor then returns the usual one.
    // Opacity is always 1.
    if (const auto color = engine::ParseColor("#" + message.color))
      messageColors[message.id] = {color->r, color->g, color->b, 1};
  }
}

GameWindowLabels::Formatted GameWindowLabels::System(const SystemMessage& message, const WorldState* world,
                                                     ItemMarkers markers) {
  const std::vector<Argument>& arguments = message.arguments;
  // This question is built from its single text argument and bypasses the template; with other
  // arguments the usual path applies.
  if (message.id == MessageId::RevivalQuestion && arguments.size() == 1 && arguments[0].type == Argument::Text)
    return {WithoutMarkerSigns(arguments[0].text) + L::T(" предлагает воскресить персонажа. Вы согласны?")};

  Formatted result;
  const std::string pattern = SystemName(message.id);
  for (std::string_view rest = pattern; !rest.empty();) {
    const std::size_t length = PlaceholderLength(rest);
    // The search starts at 1, so that a '$' which opens no placeholder is consumed with the text
    // after it and the loop advances. "$c1 hit $s2." gives "$c1", " hit ", "$s2" and ".". Inserted
    // values go straight to the result and are never scanned for placeholders.
    const std::string_view piece = rest.substr(0, length > 0 ? length : rest.find('$', 1));
    rest.remove_prefix(piece.size());
    const std::size_t number = length > 0 ? *ParseDigits<std::size_t>(piece.substr(2)) : 0;
    // A number without an argument shows a dash; an argument of an unsupported type leaves the
    // placeholder itself visible.
    if (length > 0 && (number < 1 || number > arguments.size()))
      result.text += "—";
    else if (length == 0 || !AppendArgument(result, arguments[number - 1], world, markers))
      result.text += piece;
  }
  return result;
}

bool GameWindowLabels::AppendArgument(Formatted& result, const Argument& argument, const WorldState* world,
                                      ItemMarkers markers) {
  GameLabel label;
  switch (argument.type) {
    case Argument::Text: label.name = WithoutMarkerSigns(argument.text); break;
    case Argument::Number:
    case Argument::LongNumber: label.name = Concat(argument.number); break;
    case Argument::Npc:
      // A name known to the world comes first, then the one for the template. The bare number is
      // marked as not final, since either source may supply a name later.
      if (world) label.name = world->TryNpcName(argument.id).value_or("");
      if (label.name.empty()) label.name = NpcTemplateName(argument.id);
      if (label.name.empty()) label = {Concat("NPC #", argument.id), false};
      break;
    case Argument::Item:
      // The marker goes directly before the name. Its id is written even if the name is still
      // provisional.
      if (markers == ItemMarkers::With) result.text += Concat(ItemMarkerOpen, argument.id, ItemMarkerClose);
      label = game.TryItem(argument.id);
      break;
    case Argument::Skill: label = game.TrySkill(argument.id, argument.level, argument.subLevel); break;
    case Argument::Castle: label.name = Concat(L::T("Замок #"), argument.id); break;
    case Argument::Position: label.name = Concat(argument.position.x, ", ", argument.position.y); break;
    default: return false;
  }
  result.text += label.name;
  // One provisional name makes the whole text unstable, and later final names do not reset that.
  result.stable &= label.isFinal;
  return true;
}

std::string GameWindowLabels::SystemName(int id) {
  Load();
  const std::string* text = FindRow(messages, id);
  return text ? *text : Concat(L::T("Сообщение сервера #"), id);
}

engine::Color GameWindowLabels::SystemColor(int id) {
  Load();
  const engine::Color* color = FindRow(messageColors, id);
  return color ? *color : UsualColor;
}

std::string GameWindowLabels::QuestName(int clientId) {
  Load();
  // The id as given has priority, and the substitute text shows that same id.
  for (const int id : {clientId, QuestCatalog::ServerId(clientId)})
    if (const std::string* name = FindRow(quests, id)) return *name;
  return Concat(L::T("Квест #"), clientId);
}

std::string GameWindowLabels::Main520QuestName(int clientQuestId) {
  return QuestName(QuestCatalog::ServerId(clientQuestId));
}

std::string GameWindowLabels::WithoutMarkerSigns(std::string_view text) {
  return Replace(Replace(text, ItemMarkerOpen, ""), ItemMarkerClose, "");
}

// Removes each marker together with the id inside it, while WithoutMarkerSigns removes only the
// signs and keeps what they enclose. If a marker is not closed, everything from its opening sign
// on is dropped.
std::string GameWindowLabels::StripItemMarkers(std::string_view text) {
  std::string result;
  for (std::size_t open; (open = text.find(ItemMarkerOpen)) != text.npos;) {
    result += text.substr(0, open);
    const std::size_t close = text.find(ItemMarkerClose, open);
    if (close == text.npos) return result;
    text.remove_prefix(close + ItemMarkerClose.size());
  }
  return result.append(text);
}

}  // namespace orvessa
