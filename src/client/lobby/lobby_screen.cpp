/*
 * Builds the lobby out of elements, with one window for the list, the creation form, the deletion
 * question or the session's selection prompt. Build chooses among them, and the methods for each
 * view share the window, status and portrait helpers. Buttons carry the row or prompt they were
 * built for and hand it to the panel when pressed. Portrait, preview notice and deletion countdown
 * refresh themselves through timers on their elements. The list's scroll offset and the news
 * already revealed are kept in the screen itself, so they outlast a rebuild.
 */
#include "client/lobby/lobby_screen.h"

#include <algorithm>

#include "client/lobby/lobby_texts.h"
#include "engine/ui/back.h"
#include "engine/ui/panel.h"
#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "state/lobby/character_lobby_requests.h"
#include "state/lobby/character_selection_prompt.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"
#include "ui/toolkit/toolkit_spinner.h"

namespace orvessa {
namespace {

using Choice = CreationChoices::Choice;
using View = CharacterLobbyPanel::View;

// EveryFrame is shorter than a usual frame, so a timer with this interval is due each time.
constexpr double EveryFrame = 0.001, PreviewNoticeSeconds = 0.3, CountdownSeconds = 1;
// A status that stays for this long is an answer and not a progress message.
constexpr double SettledSeconds = 0.2;

// Indexed by the value of Choice, so the order must match that enum.
constexpr const char* ChoiceNames[] = {"lobby-race",       "lobby-class",      "lobby-sex",
                                       "lobby-hair-style", "lobby-hair-color", "lobby-face"};

void DeleteCountdown(const Ref<Element>& parent, const Snapshot<CharacterLobby>& lobby,
                     const CharacterSlot& character) {
  const Ref<Label> label = ToolkitUI::Text(parent, "", "lobby-delete-left");
  label->SetName(Concat("lobby-delete-left-", character.objectId));
  // The character is captured by reference and must belong to this lobby; the snapshot is captured
  // with it so that the reference stays valid while the timer runs. Starting at -1 makes the first
  // call set the text, and later calls touch the label only when the shown number changes.
  auto refresh = [label, lobby, &character, shown = std::int64_t(-1)]() mutable {
    const std::int64_t left = lobby::ShownSeconds(lobby->DeleteSecondsLeft(character));
    if (std::exchange(shown, left) != left) label->SetText(lobby::DeleteText(left));
  };
  refresh();
  label->Every(CountdownSeconds, refresh);
}

// Paints a soft shadow under the feet, slightly to the left to match the portrait's light: without it the figure
// floats.
void PaintGroundShadow(Painter& painter, Rect picture) {
  // The layers are nested ovals of 5 percent opacity. The middle lies under all 14 and reaches
  // about 1 - 0.95^14 = 51 percent, while the rim lies under one, which makes the edge soft.
  constexpr int Layers = 14;
  constexpr float Flatness = 0.17f, Kappa = 4.0f / 3;
  // The figure is centred, so its feet are half its share below the middle: a share of 0.8 puts
  // them at 0.9 of the height.
  const float feet = (0.5f + PortraitStudio::FilledShare / 2) * picture.height;
  const Vec2 middle(picture.width / 2 - 0.04f * picture.height, feet - 0.014f * picture.height);
  painter.fill = {0.02f, 0.03f, 0.04f, 0.05f};
  for (int layer = 0; layer < Layers; ++layer) {
    // Half the width of an oval: for a picture 1000 high it grows from 70 to about 181.
    const Vec2 along(picture.height * glm::mix(0.07f, 0.19f, float(layer) / Layers), 0);
    // A cubic curve whose two control points lie at the same height rises to 3/4 of that height.
    // The factor 4/3 makes up for this, so half the height of an oval is exactly 17 percent of
    // half its width.
    const Vec2 across(0, along.x * Flatness * Kappa);
    painter.Begin();
    painter.MoveTo(middle - along);
    painter.CurveTo(middle - along - across, middle + along - across, middle + along);
    painter.CurveTo(middle + along + across, middle - along + across, middle - along);
    painter.Fill();
  }
}

}  // namespace

void LobbyScreen::Build(Parent layer) {
  const auto prompt = client.session->SelectionPrompt();
  const Lobby lobby = client.session->Lobby();
  if (!prompt && panel.OpenView() == View::List) return BuildList(layer, lobby);
  // Tells the next BuildList to restore the offset at which the player left the list.
  listWasLeft = true;
  if (prompt) return BuildPrompt(layer, prompt);
  panel.OpenView() == View::Delete ? BuildDeletion(layer, lobby) : BuildCreation(layer, lobby);
}

// ---- What the views share

ToolkitWindow LobbyScreen::Window(Parent layer, std::string_view title, std::string_view classes) {
  const ToolkitWindow window = toolkit.Window(layer, title, [this] { panel.Back(); });
  window.shell->AddClass("lobby-window");
  window.shell->AddClass(classes);
  window.cross->SetName("lobby-close");
  SetSubject(window.shell, title);  // the list's cross ends the session, so each view is a subject of its own
  if (!panel.ContentReady()) window.PutBeforeCross(ContentLoadingIndicator(window.header));
  return window;
}

// Builds a window without visible frame: the character stands in the harbour behind it.
ToolkitWindow LobbyScreen::Stage(Parent layer, std::string_view title) {
  const ToolkitWindow window = Window(layer, title, "lobby-stage");
  window.shell->Parent()->AddClass("lobby-frame");
  window.body->AddClass("row");
  return window;
}

Ref<Element> LobbyScreen::ContentLoadingIndicator(Parent header) {
  const Ref<ui::Button> button = header->Add<ui::Button>("");
  button->SetName("lobby-content-loading");
  button->AddClass("lobby-content-loading");
  button->tooltip = L::T("Загрузка ресурсов");
  button->Add<ToolkitSpinner>()->AddClass("header-spinner");
  // A negative percentage adds no number, and the spinner stands alone.
  if (const int percent = lobby::ContentPercent(panel.ContentProgress()); percent >= 0)
    ToolkitUI::Ignored(ToolkitUI::Text(button, Concat(percent, '%')));
  // Progress and failure are read at the click, so the tooltip describes the state at that moment
  // and not the one at building time.
  button->On<Click>([this, button] {
    toolkit.ShowTooltip(button->tooltip, lobby::ContentDetails(panel.ContentProgress(), panel.ContentFailure()),
                        button);
  });
  ToolkitDecoration::Control(button, false);
  return button;
}

std::string LobbyScreen::StatusText() const {
  // A notice of the panel hides the client's message, since it concerns the player's latest action
  // in the lobby.
  const std::string text = panel.Notice().empty() ? std::string(Trim(client.message)) : panel.Notice();
  const bool saysTheObvious = text == L::T("Выбери персонажа") || text == L::T("Выберите персонажа");
  return saysTheObvious ? "" : text;
}

void LobbyScreen::Status(Parent parent, std::string_view classes) const {
  // An empty status adds no element at all. RevealNews relies on this when it looks for the notice
  // in the list.
  if (const std::string text = StatusText(); !text.empty()) ToolkitUI::Text(parent, text, classes);
}

Ref<Element> LobbyScreen::Portrait(Parent body) {
  const Ref<Element> portrait = ToolkitUI::Box(body, "portrait lobby-portrait");
  const Ref<Element> display = ToolkitUI::Box(portrait, "lobby-portrait-display");
  gestures.BindPortraitDrag(display);

  // Added before the image so that the figure is painted over it.
  const Ref<Element> shadow = ToolkitUI::Ignored(ToolkitUI::Box(display, "lobby-portrait-shadow"));
  shadow->SetPainter([shadow](Painter& painter) { PaintGroundShadow(painter, shadow->ContentRect()); });
  const Ref<ui::Image> image = ToolkitUI::Ignored(display->Add<ui::Image>());
  image->SetName("lobby-portrait-image");
  image->AddClass("lobby-portrait-image");
  // The texture can arrive or be replaced after the window is built, so the image asks for it
  // again and again. The shadow is hidden until there is a picture to stand on it.
  const auto follow = [this, image, shadow] {
    image->SetSprite({preview.Texture()});
    shadow->Show(image->HasPicture());
  };
  follow();
  image->Every(EveryFrame, follow);

  const Ref<Label> notice = ToolkitUI::Ignored(ToolkitUI::Text(display, "", "dim lobby-preview-notice"));
  const auto refresh = [this, notice] {
    if (notice->Text() != preview.Message()) notice->SetText(preview.Message());
    notice->Show(!preview.Message().empty());
  };
  refresh();
  // Most bodies load faster than the notice could be read.
  if (preview.Loading() && preview.Texture()) notice->Show(false);
  // The first refresh also waits 0.3 seconds. If loading takes longer than that, the notice hidden
  // above appears after all.
  notice->Every(PreviewNoticeSeconds, refresh, PreviewNoticeSeconds);
  return portrait;
}

// ---- The list

void LobbyScreen::BuildList(Parent layer, const Lobby& lobby) {
  const std::vector<CharacterSlot>& characters = *lobby->Slots();
  const ToolkitWindow window =
      Stage(layer, Concat(L::T("Персонажи · "), characters.size(), " / ", lobby->MaximumSlots()));
  // The list needs no footer: its actions are in the header and below the portrait.
  window.footer->Remove();
  HeaderActions(window.header, lobby);
  // Back must not close this window, whose cross ends the session: it goes on to the prompt that asks whether to close
  // the game.
  window.shell->On<Back>([](Back& event) {
    // The event is stopped before the window can treat it as its cross. The new one starts at the
    // root, above this shell, and so does not come back to this handler.
    event.Stop();
    event.current->GetPanel()->Root()->Send<Back>();
  });

  const Ref<ScrollView> list = ToolkitUI::Scroll(window.body, "lobby-character-list");
  if (characters.empty()) ToolkitUI::Text(list, L::T("Создай первого персонажа"), "dim lobby-empty");
  for (const CharacterSlot& character : characters) CharacterRow(list, lobby, character);
  Status(list, "dim lobby-notice");
  if (buildNetworkCard) buildNetworkCard(list, StatusText());
  if (buildContentRecovery) buildContentRecovery(list, panel.Ready());
  RevealNews(list, lobby->Slots());
  // A question stays longer than a scroll state is kept.
  if (std::exchange(listWasLeft, false)) list->ScrollTo(listOffset);
  // The handler holds a plain pointer, since a counted reference to the list inside its own
  // handler would keep the list alive. The offset is noted as the list leaves, when it is final.
  listLeaves = list->Listen<Detached>([this, list = list.Get()] { listOffset = list->Scroll(); });
  ActionZone(Portrait(window.body), lobby);
}

// On a low screen the chosen character or the server's answer may lie below the edge of the list. Each is scrolled into
// view once per list from the server, so that the player may scroll away again.
void LobbyScreen::RevealNews(const Ref<ScrollView>& list, const Slots& slots) {
  const Ref<Element> chosen = list->Find(".selected");
  // Revealing waits until after the build, when the new rows have been laid out.
  list->Next([this, list, chosen, slots] {
    if (!chosen) return;
    // The pair is remembered even when the screen is rebuilt. A rebuild with the same list and
    // selection therefore leaves the player's scrolling alone, while another selection is
    // revealed.
    if (const std::pair row(slots, chosen->Name()); std::exchange(revealedRow, row) != row) list->Reveal(chosen);
  });
  const Ref<Label> status = list->Find<Label>(".lobby-notice");
  // Forgetting the text here lets the same answer count as news when it comes a second time.
  if (!status) return revealedStatus.clear();
  // While a request is pending the text may still change, so nothing is revealed or remembered
  // yet.
  if (!panel.Ready()) return;
  list->After(SettledSeconds, [this, list, status] {
    if (std::exchange(revealedStatus, status->Text()) != status->Text()) list->Reveal(status);
  });
}

void LobbyScreen::HeaderActions(Parent header, const Lobby& lobby) {
  const Ref<Element> create = toolkit.Request(
      header, L::T("Новый персонаж"), [this] { return panel.BeginCreate(); },
      {.name = "lobby-create", .classes = "lobby-create", .enabled = panel.Ready() && lobby->HasRoom()});
  create->ToggleClass("primary", lobby->Slots()->empty());  // with no characters yet, creating one is the next step
  create->MoveTo(1);

  const CharacterSlot* chosen = panel.Chosen(*lobby);
  // A scheduled deletion is cancelled in the action zone, so no second deletion is offered here.
  if (!chosen || chosen->deleteSeconds > 0) return;
  const Ref<Element> remove = toolkit.Button(
      header, L::T("Удалить"), [this] { panel.BeginDelete(); },
      {.name = "lobby-delete", .classes = "lobby-delete-top", .enabled = panel.Ready() && chosen->CanEnter()});
  // Create has already moved to position 1. Taking the same position pushes it to 2, and the
  // delete button stands before it.
  remove->MoveTo(1);
}

void LobbyScreen::CharacterRow(Parent list, const Lobby& lobby, const CharacterSlot& character) {
  const Ref<Element> row = ToolkitUI::Box(list, "row lobby-character-row");
  row->SetName(Concat("lobby-row-", character.objectId));
  const Ref<ui::Button> button = row->Add<ui::Button>(Concat(character.name, " Lv: ", character.level));
  // RevealNews remembers the selected button by this name, so it must differ between characters.
  button->SetName(Concat("lobby-character-", character.objectId));
  button->tooltip = button->Text();
  button->AddClass("lobby-character-name");
  // Compared by address, which requires the character to be a reference into the lobby's own list.
  button->ToggleClass("selected", &character == panel.Chosen(*lobby));
  button->ToggleClass("deleting", character.deleteSeconds > 0);
  button->SetEnabled(panel.Ready() && panel.ContentReady());
  ToolkitDecoration::Control(button, false);
  // The gesture gets a Row with revision and ids instead of a reference to the character, because
  // the list may have been replaced before the finger lifts.
  gestures.BindRow(button, panel.RowOf(*lobby, character));
  if (character.deleteSeconds <= 0 && !character.CanEnter())
    ToolkitUI::Text(list, L::T("Персонаж недоступен"), "dim lobby-row-state");
}

void LobbyScreen::ActionZone(Parent portrait, const Lobby& lobby) {
  const Ref<Element> zone = ToolkitUI::Box(portrait, "lobby-action-zone");
  const CharacterSlot* chosen = panel.Chosen(*lobby);
  if (!chosen) return;
  // A scheduled deletion replaces the enter button with the countdown and the way to cancel it.
  if (chosen->deleteSeconds > 0) {
    DeleteCountdown(zone, lobby, *chosen);
    toolkit.Request(
        zone, L::T("Отменить удаление"), [this] { return panel.Restore(); },
        {.name = "lobby-restore", .kind = ButtonKind::Primary, .classes = "lobby-enter", .enabled = panel.Ready()});
    return;
  }
  if (!chosen->active) ToolkitUI::Text(zone, L::T("Персонаж недоступен"), "dim lobby-delete-left");
  // The row is taken at building time, so the button enters the character it was shown for, even
  // if another is selected meanwhile.
  const auto enter = [this, row = panel.RowOf(*lobby, *chosen)] { return panel.EnterRow(row); };
  const bool possible = panel.Ready() && panel.ContentReady() && chosen->CanEnter();
  toolkit.Request(zone, L::T("Войти"), enter,
                  {.name = Concat("lobby-enter-", chosen->objectId),
                   .kind = ButtonKind::Bright,
                   .classes = "lobby-enter",
                   .enabled = possible});
}

// ---- A new character

void LobbyScreen::BuildCreation(Parent layer, const Lobby& lobby) {
  const ToolkitWindow window = Stage(layer, L::T("Новый персонаж"));
  const Ref<Element> form = ToolkitUI::Scroll(window.body, "lobby-character-list lobby-form");
  NameField(form);
  const Ref<Element> grid = ToolkitUI::Box(form, "lobby-choices");
  for (const Choice choice : CreationChoices::All) {
    // This relies on the order of the enum: race, class and sex come first and get an arrow. The
    // captions of the other choices end in a number instead.
    const std::string caption = panel.choices.Caption(choice) + (choice <= Choice::Sex ? " ›" : "");
    toolkit.Button(grid, caption, [this, choice] { panel.NextChoice(choice); }, {.name = ChoiceNames[int(choice)]});
  }
  Portrait(window.body);

  // Only the panel's own notice is styled as a refusal; a message of the client keeps the plain
  // look.
  Status(window.footer, panel.Notice().empty() ? "dim grow lobby-notice" : "dim grow lobby-notice lobby-refusal");
  // The name is not part of this condition, because the button's state is set at building time and
  // typing does not change the panel's key.
  const bool possible = panel.Ready() && !lobby->Templates()->empty() && !lobby->CreationLocked();
  toolkit.Request(window.footer, L::T("Создать"), [this] { return panel.Create(); },
                  {.name = "lobby-create-confirm", .kind = ButtonKind::Primary, .enabled = possible});
}

void LobbyScreen::NameField(Parent form) {
  // Stripped before the field is made, so that the field and the panel start with the same text.
  panel.name = lobby::NoSpaces(panel.name);
  // A limit of the field would count the blanks, too. So what does not fit is cut here, before the caret.
  const auto typed = [this, form](const std::string& text) {
    // The field is looked up when text arrives, since it does not exist yet when this function is
    // created.
    const Ref<TextField> edited = form->Find<TextField>();
    const std::size_t caret = edited->Caret();
    const std::string before = lobby::NoSpaces(text.substr(0, caret)), after = lobby::NoSpaces(text.substr(caret));
    // What stands after the caret is kept whole, and the text before it gets the remaining room.
    // With a limit of 5, typing "x y" between "ab" and "cd" gives "abxy" and "cd"; 3 places
    // remain, so the name becomes "abxcd" with the caret after the x.
    const std::string_view kept = Cut16(before, std::max(0, CharacterLobbyRequests::MaxNameLength - Length16(after)));
    panel.name = Concat(kept, after);
    panel.ForgetAnswers();
    // Text that needed no change is not written back, which leaves the caret alone.
    if (panel.name == text) return;
    // Set silently, so that the correction does not count as typing and call this function again.
    edited->SetSilently(panel.name);
    edited->Select(int(kept.size()), int(kept.size()));
  };
  const Ref<TextField> field = ToolkitUI::Field(form, L::T("Имя персонажа"), panel.name, typed, {.name = "lobby-name"});
  // The action is empty: submitting from the keyboard does not create the character.
  ToolkitKeyboardSubmit::Bind(field, [] {});
}

// ---- The two questions

void LobbyScreen::BuildDeletion(Parent layer, const Lobby& lobby) {
  const ToolkitWindow window = Window(layer, L::T("Удаление персонажа"), "lobby-question");
  const CharacterSlot* chosen = panel.Chosen(*lobby);
  const std::string name = chosen ? chosen->name : "";
  ToolkitUI::Text(window.body, L::F("Вы действительно хотите удалить персонажа «{0}»?", name), "lobby-delete-question");
  ToolkitUI::Text(
      window.body,
      L::T("Если сервер назначит срок удаления, его можно будет отменить из списка персонажей до истечения времени."),
      "dim lobby-delete-hint");

  Status(window.footer, "dim grow lobby-notice");
  toolkit.Button(window.footer, L::T("Отмена"), [this] { panel.Back(); },
                 {.name = "lobby-delete-cancel", .classes = "lobby-delete-cancel"});
  // The player does not type the name here, so the one shown in the question is filled in. If a
  // character with another name has been chosen since, the names differ and Delete leaves it
  // alone.
  const auto confirm = [this, name] {
    panel.confirmationName = name;
    return panel.Delete();
  };
  toolkit.Request(window.footer, L::T("Удалить"), confirm,
                  {.name = "lobby-delete-confirm",
                   .kind = ButtonKind::Danger,
                   .classes = "lobby-delete-confirm",
                   .enabled = panel.Ready() && chosen});
}

void LobbyScreen::BuildPrompt(Parent layer, const Snapshot<CharacterSelectionPrompt>& prompt) {
  // Serves both the cross and the dismiss button, and refers to the prompt shown here even if the
  // session has moved on to another.
  const auto close = [this, prompt] { panel.ClosePrompt(prompt); };
  const ToolkitWindow window = toolkit.Window(layer, L::T("Вход на персонажа"), close);
  window.shell->AddClass("lobby-question lobby-prompt");
  const Ref<Element> page = ToolkitUI::Scroll(window.body);
  for (const DialogueRow& row : prompt->Dialogue().rows)
    if (row.kind == DialogueRowKind::Text) ToolkitUI::Text(page, row.text);

  // Fixed at building time. The panel's key state includes this value too, so running out of time
  // calls for a new build.
  const bool confirmable = prompt->RemainingSeconds() > 0;
  std::string status = panel.Notice();
  if (status.empty() && prompt->Confirm())
    status = confirmable ? L::T("Подтверди отключение текущего сеанса") : L::T("Подтверждение устарело");
  ToolkitUI::Text(window.footer, status, "dim grow");
  if (!prompt->Confirm()) {
    toolkit.Button(window.footer, L::T("Понятно"), close, {.name = "lobby-prompt-dismiss"});
    return;
  }

  const auto answer = [&](const DialogueRow* row, ButtonOptions options) {
    // This can only take permission away: a confirmation that has expired stays disabled even when
    // nothing is pending.
    options.enabled &= !client.busy && !panel.PromptBusy();
    // The row belongs to the prompt's dialogue, so the prompt is captured along with the pointer.
    toolkit.Request(
        window.footer, row->text, [this, prompt, row] { return panel.AnswerSelection(prompt, row); }, options);
  };
  // Cancelling does not depend on the remaining time, so an expired prompt can still be left.
  answer(prompt->Cancel(), {.name = "lobby-prompt-cancel"});
  answer(prompt->Confirm(), {.name = "lobby-prompt-confirm", .kind = ButtonKind::Primary, .enabled = confirmable});
}

}  // namespace orvessa
