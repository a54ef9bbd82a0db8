/*
 * Supplies the building blocks of the boards, such as rows, facts, choices and glyph buttons, and
 * the clan board's shared logic. The helpers add elements to a given parent and return them,
 * except for hints. The clan board finds the player's current authority, guards serious actions
 * with a second press, and puts the state they depend on into the view key.
 */
#include "community/boards/clan_board.h"

#include <algorithm>

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "state/messages/system_message.h"

namespace orvessa {
namespace boards {

// A row with a tap action becomes a button, and one without a plain box. The button's dialog class
// is removed so that both look alike. An empty detail or figure adds no element.
Ref<Element> Row(ToolkitUI& toolkit, ToolkitUI::Parent parent, BoardRow row) {
  const Ref<Element> line =
      row.tap ? Ref<Element>(toolkit.Button(parent, "", std::move(row.tap))) : ToolkitUI::Box(parent);
  line->RemoveClass("dialog-action");
  line->AddClass("row board-row");
  line->ToggleClass("commerce-chosen", row.chosen);
  line->SetName(row.name);
  const Ref<Element> text = ToolkitUI::Box(line, "board-row-text");
  ToolkitUI::Text(text, row.title, "board-row-title");
  if (!row.detail.empty()) ToolkitUI::Text(text, row.detail, "board-row-detail");
  if (!row.figure.empty()) ToolkitUI::Text(line, row.figure, "commerce-price");
  return line;
}

// Relies on the class name that Row gives to its text box.
Ref<Element> TextOf(ToolkitUI::Parent row) { return row->Find(".board-row-text"); }

void Hint(ToolkitUI::Parent parent, std::string_view text) { ToolkitUI::Text(parent, text, "dim board-hint"); }

// Returns the label of the value, not the line, so that the caller can change the value later.
Ref<Label> Fact(ToolkitUI::Parent parent, std::string_view key, std::string_view value) {
  const Ref<Element> line = ToolkitUI::Box(parent, "tooltip-stat board-fact");
  ToolkitUI::Text(line, key, "tooltip-stat-key");
  return ToolkitUI::Text(line, value, "board-fact-value");
}

// Needs at least one choice, since the last index is the upper bound of the clamp. With three
// choices, an index of 7 selects 2, and -1 selects 0.
Ref<DropDown> Choice(ToolkitUI& toolkit, ToolkitUI::Parent parent, BoardChoice choice) {
  const int last = int(choice.choices.size()) - 1;
  const Ref<DropDown> field = parent->Add<DropDown>(std::move(choice.choices));
  field->SetName(choice.name);
  field->AddClass("board-select");
  field->tooltip = choice.hint;
  field->SetSilently(std::clamp(choice.index, 0, last));
  ToolkitUI::FitDropdown(field);
  // Registered after the first selection, which is also set silently, so building the field does
  // not call it. The change is applied before the redraw is requested.
  field->OnChange([&toolkit, changed = std::move(choice.changed)](int now, int) {
    if (now < 0) return;
    GameAudioSettings::Click();
    changed(now);
    toolkit.invalidate();
  });
  return field;
}

Ref<ui::Button> GlyphButton(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view glyph, std::string_view hint,
                            ToolkitUI::Press action, bool enabled) {
  return toolkit.Button(parent, "", std::move(action),
                        {.name = Concat("board-", glyph),
                         .classes = "commerce-add",
                         .enabled = enabled,
                         .glyph = std::string(glyph),
                         .hint = std::string(hint)});
}

}  // namespace boards

// The record must belong to the player's present clan, so one from another clan is ignored. The
// player's data owns the result; ask again rather than keep the pointer.
const ClanAuthority* ClanBoard::Authority() const {
  const WorldEntity* player = Stores().world.Player();
  const std::int32_t clan = ClanId();
  return player && player->clanAuthority && clan >= 1 && player->clanAuthority->clanId == clan
             ? player->clanAuthority.get()
             : nullptr;
}

// A message without arguments passes too.
bool ClanBoard::CanAnswer(const SystemMessage& message) {
  return std::ranges::all_of(message.arguments, [](const SystemMessageArgument& argument) {
    return argument.type == SystemMessageArgument::Text;
  });
}

// The action runs only when the press guard accepts the key; otherwise the press ends without it.
// While the key is armed, the button turns to the danger style and asks for another press. The
// callback copies the key and the action, because it runs after this call has returned.
Ref<ui::Button> ClanBoard::ArmedButton(ToolkitUI::Parent parent, std::string_view text, std::string key,
                                       AsyncAction action, ButtonOptions options, std::string_view armedText) {
  const bool armed = press.Armed(Now()) == key;
  if (armed) options.kind = ButtonKind::Danger;
  const std::string shown =
      armed ? (armedText.empty() ? L::T("Нажмите ещё раз") : std::string(armedText)) : std::string(text);
  const Ref<ui::Button> button = slot.toolkit.Request(
      parent, shown, [this, key, action]() -> Task<> { return press.Press(key, Now()) ? action() : Task<>::Done(); },
      options);
  SetSubject(button, armed ? "sure" : "");
  return button;
}

// Includes the armed key at the current time, so the view key changes when a button is armed or
// that state ends. Without an authority, the privileges count as 0 and the leader as false.
void ClanBoard::ClanKey(ViewKey& key) const {
  const ClanAuthority* authority = Authority();
  key.Add(ClanId(), authority ? authority->privileges : 0, authority && authority->leader, press.Armed(Now()),
          Online());
}

}  // namespace orvessa
