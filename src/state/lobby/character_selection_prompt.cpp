/*
 * Checks the page with which the server asks to confirm a chosen character, and lets only that
 * page's own actions be answered. Decode parses the packet and hands the page to the constructor,
 * which finds the confirm and cancel rows and starts the countdown. Request then compares a row
 * with those two and lets the dialogue build the answer.
 */
#include "state/lobby/character_selection_prompt.h"

#include <algorithm>
#include <optional>

#include "protocol/localization.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr const char* UnknownAction = "Unsupported character selection action";

// Splits an action into its words: "confirm", a token and the character, or "cancel" and the token.
std::vector<std::string_view> WordsOf(std::string_view action) {
  constexpr std::string_view Prefix = "bypass -h char_login ";
  Demand(action.starts_with(Prefix), UnknownAction);
  std::vector<std::string_view> words = Split(action.substr(Prefix.size()), ' ');
  const auto token = words.size() >= 2 ? ParseDigits<std::uint32_t>(words[1]) : std::nullopt;
  // Writing the number out again refuses a token with leading zeros: 007 would come back as 7.
  Demand(token && Concat(*token) == words[1], "Character selection confirmation token");
  return words;
}

}  // namespace

Snapshot<CharacterSelectionPrompt> CharacterSelectionPrompt::Decode(ByteSpan packet, int selected, Clock& clock) {
  Demand(selected >= 1, "Selected character identity required");
  return Snapshot<CharacterSelectionPrompt>(new CharacterSelectionPrompt(NpcDialogue::Decode(packet), selected, clock));
}

CharacterSelectionPrompt::CharacterSelectionPrompt(Snapshot<NpcDialogue> page, int selected, Clock& clock)
    : dialogue(std::move(page)), characterId(selected), clock(clock), receivedAt(clock.Now()) {
  Demand(dialogue->objectId == 0 && dialogue->itemId == 0, "Character selection HTML must be object-zero");
  std::string_view token;
  for (const DialogueRow& row : dialogue->rows) {
    if (row.kind == DialogueRowKind::Text) continue;
    Demand(row.kind == DialogueRowKind::Action, "Character selection HTML cannot request input");
    const std::vector<std::string_view> words = WordsOf(row.action);
    Demand(token.empty() || token == words[1], "Character selection actions disagree");
    token = words[1];
    // A second confirm row matches neither case and is refused, as is one for another character.
    const bool confirms = !confirm && words.size() == 3 && words[0] == "confirm" && words[2] == Concat(selected);
    const bool cancels = !cancel && words.size() == 2 && words[0] == "cancel";
    Demand(confirms || cancels, UnknownAction);
    (confirms ? confirm : cancel) = &row;
  }
  // Both or neither: a page of text alone passes, and Request then refuses every row.
  Demand(!confirm == !cancel, "Character selection confirmation requires both server actions");
}

float CharacterSelectionPrompt::RemainingSeconds() const {
  return static_cast<float>(std::max(0.0, ConfirmSeconds - (clock.Now() - receivedAt)));
}

Bytes CharacterSelectionPrompt::Request(const DialogueRow* row) const {
  // Compared by address, so a copy of a row is refused.
  if (!row || (row != confirm && row != cancel)) {
    throw InvalidOperationError("Current server confirmation action required");
  }
  // Only confirming expires; cancelling still works after the countdown.
  if (row == confirm && RemainingSeconds() <= 0) {
    throw InvalidOperationError(L::T("Подтверждение устарело. Нажми «Отмена» и выбери персонажа снова."));
  }
  return dialogue->Request(*row);
}

}  // namespace orvessa
