/*
 * Draws the whole lobby anew on each call of Draw and acts on its buttons in the same pass. Draw
 * first brings the scroll offset up to date, then shows either the session's selection prompt or
 * the view that the panel has open. The drawing methods read their state from the panel, the
 * client and the lobby snapshot, and hand presses to the panel's actions. All scrolling content
 * shares one offset, one recorded area and one drag distance, which works because a pass draws a
 * single scrolling area.
 */
#include "client/lobby/lobby_fallback.h"

#include <algorithm>
#include <cmath>

#include "client/lobby/lobby_gestures.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/input/input.h"
#include "protocol/localization.h"
#include "state/lobby/character_lobby_requests.h"
#include "state/lobby/character_selection_prompt.h"
#include "ui/toolkit/mobile_ui_theme.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;
using View = CharacterLobbyPanel::View;

// A pitch is a height plus the gap below it: 56 + 6 for rows, 48 + 8 for choices.
constexpr float Inset = 10, ControlHeight = 48, RowHeight = 56, RowPitch = 62, ChoicePitch = 56;
constexpr float BarRoom = 20, RowRoom = 24;  // widths that the content and the rows of a scrolling area leave free
// The creation form ends at 82 + 5 * 56 + 48 = 410, so FormHeight leaves 50 units spare. A seventh
// choice would end at 466 and need a larger value.
constexpr float FormHeight = 460, PromptFontSize = 17;
constexpr int LongestConfirmation = 64;

// A scheduled deletion is tested first, so a character that cannot be entered for that reason is
// not also called unavailable.
std::string RowText(const CharacterSlot& character) {
  const std::string state = character.deleteSeconds > 0 ? L::T(" · удаление запланировано")
                            : character.CanEnter()      ? ""
                                                        : L::T(" · недоступен");
  return Concat(character.name, '\n', L::T("ур. "), character.level, state);
}

// Rows of other kinds are left out; the answers are drawn as buttons from the prompt's Confirm()
// and Cancel().
std::string PageText(const NpcDialogue& dialogue) {
  std::vector<std::string> paragraphs;
  for (const DialogueRow& row : dialogue.rows)
    if (row.kind == DialogueRowKind::Text) paragraphs.push_back(row.text);
  return Join(paragraphs, "\n");
}

}  // namespace

LobbyFallback::LobbyFallback(Engine& engine, ClientState& client, CharacterLobbyPanel& panel, CharacterPreview& preview,
                             std::function<Task<>()> enter)
    : engine(engine), gui(engine.gui), client(client), panel(panel), preview(preview), enter(std::move(enter)) {}

void LobbyFallback::Draw(float scale) {
  // The whole pass works on this one snapshot, so title, rows and buttons agree with each other.
  const Snapshot<CharacterLobby> lobby = client.session->Lobby();
  const Page shown{lobby->Revision(), panel.OpenView(), client.session->SelectionPrompt()};
  // The exchange stores the new page and yields the previous one. A new revision, view or prompt
  // therefore starts at the top, and an unchanged page keeps its offset.
  if (std::exchange(page, shown) != shown) scroll = {0, 0};
  TouchScroll(scale);

  Theme::ApplyFormSkin();
  // Must be set before anything scrolls, because Scrolling converts its area to pixels with it.
  gui.scale = scale;
  const DeviceFacts& facts = engine.device.facts;
  const Rect pixels = facts.safeArea;
  // The safe area counts y from the bottom and the GUI from the top. With a screen height of 1000,
  // y 40, height 900 and scale 2, the upper edge is (1000 - 40 - 900) / 2 = 30.
  const Rect safe{pixels.x / scale, (float(facts.height) - pixels.y - pixels.height) / scale, pixels.width / scale,
                  pixels.height / scale};
  if (shown.prompt) return DrawSelectionPrompt(shown.prompt, safe);
  DrawLobby(*lobby, {safe.x + Inset, safe.y + Inset, safe.width - 2 * Inset, safe.height - 2 * Inset});
}

// Scrolls the area drawn last when a single finger moves over it.
void LobbyFallback::TouchScroll(float scale) {
  const std::span<const Touch> touches = engine.input.Touches();
  // The distance is kept in the frame where the finger lifts, since ScrolledButton still needs it
  // there. It restarts with a new touch or a frame without touches.
  if (touches.empty() || touches[0].phase == TouchPhase::Began) dragged = 0;
  if (touches.size() != 1 || touches[0].phase != TouchPhase::Moved) return;
  const Touch& touch = touches[0];
  // Touches count y from the bottom, scrollPixels from the top.
  if (!scrollPixels.Contains({touch.position.x, float(engine.device.facts.height) - touch.position.y})) return;
  // The content follows the finger: 30 pixels upwards at scale 2 add 15 units to the offset. Only
  // the upper end of the content is enforced here.
  scroll.y = std::max(0.0f, scroll.y + touch.moved.y / scale);
  dragged += std::abs(touch.moved.y) / scale;
}

// The button moves with a finger that scrolls, and so is still under it at the end: a drag must not count as a press.
bool LobbyFallback::ScrolledButton(Rect rect, std::string_view text, bool selected) const {
  // The button call has to come first: it also draws, and with the operands swapped the button
  // would vanish during a drag.
  return Theme::Button(rect, text, selected) && dragged <= LobbyGestures::TapSlack;
}

// Remembers the area for the next TouchScroll and opens it. Callers keep the returned scope in a
// local variable while they draw the content, whose positions start at 0, 0.
gui::Gui::Scope LobbyFallback::Scrolling(Rect area, float contentHeight) {
  scrollPixels = {area.x * gui.scale, area.y * gui.scale, area.width * gui.scale, area.height * gui.scale};
  return gui.Scroll(area, {area.width - BarRoom, contentHeight}, scroll);
}

bool LobbyFallback::Button(Rect rect, std::string_view text, bool selected, bool enabled) {
  // This switch belongs to the GUI and not to the button, so it is turned on again for whatever is
  // drawn next. It does not return to its former value: disabling a group around this call would
  // not work.
  gui.enabled = enabled;
  const bool pressed = Theme::Button(rect, text, selected);
  gui.enabled = true;
  return pressed;
}

void LobbyFallback::DrawLobby(const CharacterLobby& lobby, Rect frame) {
  const auto [x, y, width, height] = frame;
  const View view = panel.OpenView();
  const std::string title = view == View::Delete ? L::T("УДАЛЕНИЕ ПЕРСОНАЖА")
                            : view == View::Create
                                ? L::T("НОВЫЙ ПЕРСОНАЖ")
                                : Concat(L::T("ПЕРСОНАЖИ · "), lobby.Slots()->size(), " / ", lobby.MaximumSlots());
  Theme::Surface(frame);
  Theme::Text({x + 14, y + 10, width - 80, 30}, title, false, true);
  // Back may change the view or end the session, so nothing more is drawn in this pass with the
  // values read above.
  if (Theme::Button({x + width - 58, y + 4, ControlHeight, ControlHeight}, view == View::List ? "×" : "←"))
    return panel.Back();

  // Of the 128 units taken off, 56 are for the title and 72 for the lower edge, where the status
  // starts 68 and the actions 50 units above the bottom.
  const Rect body{x + 12, y + 56, width - 24, height - 128};
  if (view == View::Delete) {
    DrawDeletion(panel.Chosen(lobby), body);
  } else {
    // The list takes 55 percent within limits. A body of 400 gives 220 to the list and 168 to the
    // portrait; at 800 the list stops at 320 and the portrait gets 468.
    const Rect list{body.x, body.y, std::clamp(body.width * 0.55f, 176.0f, 320.0f), body.height};
    if (view == View::Create)
      DrawCreation(list);
    else
      DrawList(lobby, list);
    DrawPortrait({list.x + list.width + 12, body.y, std::max(60.0f, body.width - list.width - 12), body.height});
  }
  Theme::Text({x + 14, y + height - 68, width - 28, 18}, panel.Notice().empty() ? client.message : panel.Notice(),
              true);
  DrawActions(lobby, {body.x, y + height - 50, body.width, ControlHeight});
}

void LobbyFallback::DrawDeletion(const CharacterSlot* chosen, Rect area) {
  // The content is 88 high because the field starts at 40 and is 48 high. Without a chosen
  // character the name is empty, and DrawActions keeps the confirmation disabled.
  const auto scrolling = Scrolling(area, 88);
  const float width = area.width - RowRoom;
  const std::string name = chosen ? chosen->name : "";
  Theme::Text({0, 0, width, 36}, L::F("Введи имя «{0}», чтобы подтвердить удаление.", name), true);
  gui.Field({0, 40, width, ControlHeight}, panel.confirmationName, LongestConfirmation, gui.skin.field);
}

void LobbyFallback::DrawCreation(Rect area) {
  const auto scrolling = Scrolling(area, FormHeight);
  const float width = area.width - RowRoom;
  Theme::Text({0, 0, width, 24}, L::T("Имя персонажа"));
  gui.Field({0, 26, width, ControlHeight}, panel.name, CharacterLobbyRequests::MaxNameLength, gui.skin.field);
  float top = 82;
  for (const CreationChoices::Choice choice : CreationChoices::All) {
    if (ScrolledButton({0, top, width, ControlHeight}, panel.choices.Caption(choice) + "  ›")) panel.NextChoice(choice);
    top += ChoicePitch;
  }
}

void LobbyFallback::DrawList(const CharacterLobby& lobby, Rect area) {
  const std::vector<CharacterSlot>& characters = *lobby.Slots();
  // The minimum leaves room for the hint of an empty list, which is 48 high.
  const auto scrolling = Scrolling(area, std::max(52.0f, float(characters.size()) * RowPitch));
  const float width = area.width - RowRoom;
  if (characters.empty()) Theme::Text({0, 0, width, ControlHeight}, L::T("Создай первого персонажа."), true);
  float top = 0;
  for (const CharacterSlot& character : characters) {
    // The selected row is recognised by its address. The loop must therefore use references into
    // the list: a copy would never match.
    if (ScrolledButton({0, top, width, RowHeight}, RowText(character), &character == panel.Chosen(lobby)))
      panel.Select(lobby, character);
    top += RowPitch;
  }
}

void LobbyFallback::DrawPortrait(Rect area) {
  Theme::Surface(area);
  if (const Ref<RenderTexture> portrait = preview.Texture()) gui.Picture(area, {portrait}, {.contain = true});
  if (!preview.Message().empty())
    Theme::Text({area.x + 6, area.y + 6, area.width - 12, area.height - 60}, preview.Message(), true);
  // A drag over the full width turns the figure by 180 degrees, so 50 of 200 units make 45. The
  // lower limit of 1 avoids a division by zero.
  if (const std::optional<Vec2> moved = gui.Drag(area))
    preview.Rotate(moved->x * LobbyGestures::DegreesAcrossPortrait / std::max(area.width, 1.0f));
}

void LobbyFallback::DrawActions(const CharacterLobby& lobby, Rect row) {
  const bool ready = !client.busy && !client.session->LobbyBusy();
  const CharacterSlot* chosen = panel.Chosen(lobby);
  if (panel.OpenView() == View::Delete) {
    // The typed name must match exactly, including case. The null test has to precede the
    // comparison.
    if (Button(row, L::T("Подтвердить удаление"), false, ready && chosen && chosen->name == panel.confirmationName))
      panel.Delete().Detach();
    return;
  }
  if (panel.OpenView() == View::Create) {
    const bool possible = !lobby.Templates()->empty() && !IsBlank(panel.name) && !lobby.CreationLocked();
    if (Button(row, L::T("Создать"), true, ready && possible)) panel.Create().Detach();
    return;
  }

  constexpr float Gap = 6;
  const float width = (row.width - 2 * Gap) / 3;
  // With a row of 312 the buttons are 100 wide and start at 0, 106 and 212.
  const auto third = [&](float index) { return Rect{row.x + index * (width + Gap), row.y, width, row.height}; };
  if (Button(third(0), L::T("Войти"), true, ready && chosen && chosen->CanEnter())) enter().Detach();
  if (Button(third(1), L::T("Новый"), false, ready && lobby.HasRoom())) panel.BeginCreate().Detach();
  const bool scheduled = chosen && chosen->deleteSeconds > 0;
  // Zero seconds offers deletion and a positive number offers restoring; a negative one disables
  // the button, as does an inactive character.
  const bool changeable = ready && chosen && chosen->active && chosen->deleteSeconds >= 0;
  if (!Button(third(2), scheduled ? L::T("Восстановить") : L::T("Удалить"), false, changeable)) return;
  if (scheduled)
    panel.Restore().Detach();
  else
    panel.BeginDelete(L::T("Срок удаления задаёт сервер."));
}

void LobbyFallback::DrawSelectionPrompt(const Snapshot<CharacterSelectionPrompt>& prompt, Rect safe) {
  const float width = std::min(safe.width - 2 * Inset, 660.0f), height = std::min(safe.height - 2 * Inset, 400.0f);
  const float x = safe.Center().x - width / 2, y = safe.Center().y - height / 2;
  const bool enabled = !client.busy && !panel.PromptBusy() && !client.session->LobbyBusy();
  Theme::Surface({x, y, width, height});
  Theme::Text({x + 18, y + 12, width - 78, 28}, L::T("ВХОД НА ПЕРСОНАЖА"), false, true);
  if (Button({x + width - 54, y + 4, ControlHeight, ControlHeight}, "×", false, enabled))
    return panel.ClosePrompt(prompt);

  const Rect body{x + 18, y + 58, width - 36, height - 140};
  {
    // The text is measured before it is drawn, because the scrolling area needs its height on
    // opening. The enclosing block closes that area again, so that the status and the buttons
    // below do not scroll.
    gui::Style measured = gui.skin.label;
    measured.wrap = true;
    measured.fontSize = PromptFontSize;
    const std::string text = PageText(prompt->Dialogue());
    const float textHeight = std::max(body.height, gui.Height(text, measured, body.width - 22) + 12);
    const auto scrolling = Scrolling(body, textHeight);
    Theme::Text({0, 0, body.width - RowRoom, textHeight}, text);
  }

  // Once the time is up only the confirmation is disabled; the player can still cancel.
  const bool confirmable = prompt->RemainingSeconds() > 0;
  std::string status = panel.Notice();
  if (status.empty() && prompt->Confirm()) {
    status = confirmable ? L::T("Подтверди вручную. Текущий сеанс будет отключён.")
                         : L::T("Подтверждение устарело. Нажми «Отмена» и повтори вход.");
  }
  Theme::Text({body.x, y + height - 78, body.width, 26}, status, true);

  const Rect row{body.x, y + height - 48, body.width, 44};
  // A prompt without a confirming answer is a plain notice and gets one button. Past this point
  // Confirm() is not null.
  if (!prompt->Confirm()) {
    if (Button(row, L::T("Понятно"), false, enabled)) panel.ClosePrompt(prompt);
    return;
  }
  // Two halves and the gap of 8 fill the row, which is 36 narrower than the window: 660 gives 308
  // + 8 + 308 = 624.
  const float half = (width - 44) / 2;
  if (Button({row.x, row.y, half, row.height}, prompt->Cancel()->text, false, enabled)) panel.ClosePrompt(prompt);
  if (Button({row.x + half + 8, row.y, half, row.height}, prompt->Confirm()->text, true, enabled && confirmable))
    panel.AnswerSelection(prompt, prompt->Confirm()).Detach();
}

}  // namespace orvessa
