/*
 * Drives the character list, the forms for creating and deleting, and the server's question during
 * selection. Observe follows the session's lobby, shows the matching portrait and loads further
 * bodies ahead. ToolkitKey condenses what the views depend on into a number that changes when they
 * must be rebuilt. Actions from the views go through Attempt, which turns errors into the notice.
 * Since a view may be older than the lobby, a row carries its session, revision, slot and object,
 * and CurrentRow checks them again before anything is selected or entered.
 */
#include "client/lobby/character_lobby_panel.h"

#include <algorithm>

#include "actors/templates/actor_templates.h"
#include "client/lobby/lobby_texts.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "host/content_host.h"
#include "protocol/localization.h"
#include "state/lobby/character_selection_prompt.h"

namespace orvessa {
namespace {

// With this much memory or less, only the bodies of the chosen race are loaded ahead.
constexpr int LittleMemoryMb = 3072;

std::string_view BodyOf(int race, int sex, int classId) {
  return ActorTemplates::ResolveCharacterModel(race, sex, classId);
}

}  // namespace

CharacterLobbyPanel::CharacterLobbyPanel(Engine& engine, ClientState& client, const ContentHost& host,
                                         CharacterPreview& preview, DisconnectFunction disconnect)
    : engine(engine), client(client), host(host), preview(preview), disconnect(std::move(disconnect)) {}

bool CharacterLobbyPanel::Showing() const {
  return client.Stage() == SessionStage::Characters && !client.preparingWorld && !(routing && routing());
}

// Needs a session; ToolkitKey calls it after Showing has confirmed the stage.
bool CharacterLobbyPanel::Ready() const { return !client.busy && !client.session->LobbyBusy() && !entering; }

bool CharacterLobbyPanel::ContentReady() const { return host.GameContentReady(); }

const std::optional<GameUpdateProgress>& CharacterLobbyPanel::ContentProgress() const {
  return host.GameContentProgress();
}

std::string CharacterLobbyPanel::ContentFailure() const {
  return host.GameContentCanRetry() ? host.GameContentNotice() : "";
}

// The index is applied to the lobby passed in, whose list may be shorter than the one it was
// chosen from. Out of range, or with -1 for no choice, the result is null.
const CharacterSlot* CharacterLobbyPanel::Chosen(const CharacterLobby& lobby) const {
  const std::vector<CharacterSlot>& slots = *lobby.Slots();
  return client.selected >= 0 && client.selected < std::ssize(slots) ? &slots[client.selected] : nullptr;
}

// The portrait is not part of the key: the views follow it by themselves, and a rebuild would only disturb.
std::int64_t CharacterLobbyPanel::ToolkitKey() {
  // Zero stands for a hidden panel. The revision counter is left alone, so that it continues from
  // its last value when the panel returns.
  if (!Showing()) return 0;
  const Snapshot<CharacterSelectionPrompt> prompt = client.session->SelectionPrompt();
  const KeyState now{.revision = client.session->Lobby()->Revision(),
                     .view = view,
                     .choices = choices,
                     .prompt = prompt,
                     .confirmable = prompt && prompt->RemainingSeconds() > 0,
                     .promptBusy = promptBusy,
                     .ready = Ready(),
                     .contentReady = ContentReady(),
                     .contentPercent = lobby::ContentPercent(ContentProgress()),
                     .notice = TextHash64(notice),
                     .message = TextHash64(client.message)};
  // The state is compared as a whole with the previous one, and any difference raises the revision
  // by one. Because confirmable is part of it, a prompt that runs out of time causes a rebuild
  // without any message from the server.
  if (std::exchange(keyState, now) != now) ++toolkitRevision;
  return toolkitRevision;
}

// The tasks are stopped first, so that none of them goes on with the state cleared below.
void CharacterLobbyPanel::Reset() {
  StopTasks();
  view = View::List;
  for (std::string* text : {&notice, &name, &confirmationName}) text->clear();
  tap.reset();
  observedPrompt.reset();
  warmedFor.reset();
  warmedLook = {};
  preview.SetVisible(false);
}

// ---- The portrait

void CharacterLobbyPanel::Observe() {
  const Snapshot<CharacterLobby> lobby = Showing() ? client.session->Lobby() : nullptr;
  const CharacterSlot* chosen = lobby ? Chosen(*lobby) : nullptr;
  const bool creating = lobby && view == View::Create;
  if (lobby) {
    const Snapshot<CharacterSelectionPrompt> prompt = client.session->SelectionPrompt();
    // A question that appears, changes or goes away reopens the same view. This drops the old
    // notice and a half-finished double tap, while the client's message stays, since the view does
    // not change.
    if (std::exchange(observedPrompt, prompt) != prompt) Open(view);
  }
  preview.SetVisible(creating || chosen);
  if (!creating && !chosen) {
    warmedFor.reset();  // hiding the portrait has emptied its queues
    return;
  }
  preview.SetCovered(view == View::Delete || observedPrompt);

  // Has to come before the choices are read for the body and the look below.
  if (creating) choices.Settle(*lobby->Templates());
  const WarmedLook wanted =
      creating ? WarmedLook{BodyOf(choices.race, choices.sex, choices.classId), choices.look}
               : WarmedLook{BodyOf(chosen->race, chosen->sex, chosen->classId), CharacterLook::Of(chosen)};
  // A new character has no equipment yet, so null is passed while creating.
  preview.Show(wanted.body, creating ? nullptr : chosen->equipment.get(), wanted.look);

  if (preview.Model().empty()) return;  // the visible body is loaded first
  WarmBodies(*lobby);
  // Runs again when the player changes the look, whereas WarmBodies runs once for its key.
  if (creating && std::exchange(warmedLook, wanted) != wanted)
    preview.PrewarmLooks(wanted.body, choices.sex, wanted.look);
}

void CharacterLobbyPanel::WarmBodies(const CharacterLobby& lobby) {
  const bool creating = view == View::Create;
  // While creating, the key follows the number of templates: -1 with none, -10 with nine. Their
  // arrival therefore starts another pass. In the list, a new lobby revision does so.
  const std::int64_t key = creating ? -1 - std::ssize(*lobby.Templates()) : lobby.Revision();
  if (std::exchange(warmedFor, key) == key) return;

  if (!creating) preview.PrewarmRemembered();
  for (const CharacterSlot& character : *lobby.Slots())
    preview.Prewarm(BodyOf(character.race, character.sex, character.classId));
  if (!creating) return;
  // The other sex of the current choice goes ahead of the loop, as the player can switch to it
  // with one press: 1 - sex turns 0 into 1 and 1 into 0.
  preview.Prewarm(BodyOf(choices.race, 1 - choices.sex, choices.classId));
  for (const CharacterTemplate& kind : *lobby.Templates()) {
    // On a device with little memory, the bodies of other races are skipped; they are still loaded
    // when Observe shows them.
    if (kind.race != choices.race && engine.device.facts.memoryMb <= LittleMemoryMb) continue;
    for (const int sex : {0, 1}) preview.Prewarm(BodyOf(kind.race, sex, kind.classId));
  }
}

// ---- Choosing and entering

CharacterLobbyPanel::Row CharacterLobbyPanel::RowOf(const CharacterLobby& lobby, const CharacterSlot& character) const {
  return {client.session, lobby.Revision(), character.objectId, character.slot};
}

// Returns the character only if the row still describes the present list and nothing else is going
// on. The revision guards against a changed list, and the object id against another character in
// the same slot. Callers treat null as a tap to be ignored.
const CharacterSlot* CharacterLobbyPanel::CurrentRow(const CharacterLobby& lobby, const Row& row) const {
  const GameSession& session = *client.session;
  if (row.session.lock() != client.session || session.Stage() != SessionStage::Characters ||
      row.revision != lobby.Revision() || session.LobbyBusy() || session.SelectionPrompt() || promptBusy ||
      view != View::List || entering)
    return nullptr;
  const CharacterSlot* character = lobby.FindSlot(row.slot);
  return character && character->objectId == row.objectId ? character : nullptr;
}

// Takes over the list together with the index: the event with the new list may not have been handled yet, and the index
// would then refer to the old one.
void CharacterLobbyPanel::Select(const CharacterLobby& lobby, const CharacterSlot& character) {
  client.characters = lobby.Slots();
  // The index comes from the distance between pointers, so the character must be an element of
  // this very lobby's list, not a copy.
  client.selected = int(&character - lobby.Slots()->data());
  notice.clear();
}

void CharacterLobbyPanel::TapCharacter(const Row& row, TapInput input) {
  // The earlier tap is taken out whatever happens next. A stale tap thus cannot be paired with a
  // later one, and after a double tap the count starts afresh.
  const std::optional<Tap> first = std::exchange(tap, std::nullopt);
  if (!client.session) return;
  const Snapshot<CharacterLobby> lobby = client.session->Lobby();
  const CharacterSlot* character = CurrentRow(*lobby, row);
  if (!character) return;
  Select(*lobby, *character);

  const double now = engine.frame.now;
  // Both taps must lead to the same character and use the same kind of input. The first row is
  // checked again too, as the list may have changed between the taps.
  if (first && CurrentRow(*lobby, first->row) == character && first->input == input &&
      now - first->at <= DoubleTapSeconds)
    EnterRow(row).Detach();
  else
    tap = Tap{row, input, now};
}

Task<> CharacterLobbyPanel::EnterRow(Row row) {
  tap.reset();
  if (!client.session) co_return;
  // This check comes before the one of the row, so that the player gets a reason instead of a tap
  // without effect.
  if (!ContentReady()) {
    notice = L::T("Ресурсы игры ещё загружаются");
    co_return;
  }
  const Snapshot<CharacterLobby> lobby = client.session->Lobby();
  const CharacterSlot* character = CurrentRow(*lobby, row);
  if (!character || !character->CanEnter() || !enterCharacterRow) co_return;
  Select(*lobby, *character);
  // From here CurrentRow refuses every row, which prevents a second entry during the wait. The
  // guard below clears the flag on an exception or cancellation as well.
  entering = true;
  const AtExit done([this] { entering = false; });
  co_await Attempt([&] { return enterCharacterRow(client.session, row.revision, row.objectId, row.slot); });
}

// ---- The forms

// Returns false if the action has failed; the notice then says why.
Task<bool> CharacterLobbyPanel::Attempt(std::function<Task<>()> action) {
  try {
    if (!client.session) co_return false;
    co_await action();
    co_return true;
  } catch (const CancelledError&) {
    // The reason was reported where the action was cancelled.
  } catch (const std::exception& error) {
    notice = error.what();
  }
  co_return false;
}

void CharacterLobbyPanel::Open(View next) {
  // A server's message about one view would be confusing in the next.
  if (std::exchange(view, next) != next) client.message.clear();
  notice.clear();
  tap.reset();
}

void CharacterLobbyPanel::Back() {
  // From a form, Back leads to the list; from the list, it disconnects.
  if (view != View::List) return Open(View::List);
  // The message is set after the call, so that it is the one that remains.
  disconnect({});
  client.message = L::T("Выход из выбора персонажей");
}

Task<> CharacterLobbyPanel::BeginCreate() {
  if (!client.session) co_return;
  Open(View::Create);
  // Templates are requested once the form is open, and just when the lobby has none.
  if (client.session->Lobby()->Templates()->empty()) co_await client.session->RequestCharacterTemplates();
}

void CharacterLobbyPanel::ForgetAnswers() {
  client.message.clear();
  notice.clear();
}

void CharacterLobbyPanel::NextChoice(CreationChoices::Choice choice) {
  ForgetAnswers();
  if (client.session) choices.Next(choice, *client.session->Lobby()->Templates());
}

Task<> CharacterLobbyPanel::Create() {
  // The session is held for the whole call, so that the answer is read from the one that was
  // asked, even if the client has changed sessions meanwhile.
  const std::shared_ptr<GameSession> session = client.session;
  const std::string wanted(Trim(name));
  notice.clear();
  const bool answered = co_await Attempt([&] {
    const Snapshot<CharacterLobby> lobby = session->Lobby();
    const CharacterTemplate* kind = choices.Template(*lobby->Templates());
    // Thrown within Attempt, this text ends up as the notice.
    if (!kind) throw InvalidOperationError(L::T("Создание недоступно"));
    const CharacterLook& look = choices.look;
    return session->CreateCharacter(wanted, *kind, choices.sex, look.hairStyle, look.hairColor, look.face);
  });
  if (!answered) co_return;

  const Snapshot<CharacterLobby> lobby = session->Lobby();
  // A refusal is no exception: the request completes normally, and the lobby's last opcode tells
  // the outcome.
  if (lobby->LastOpcode() == CharacterLobby::CreationRefused) {
    // If the player has left the form during the wait, the refusal would appear in the wrong view.
    if (view == View::Create) notice = CharacterLobby::Failure(CharacterLobby::CreationRefused, lobby->Error());
    co_return;
  }
  // Case is ignored, so a name typed as "anna" is found even if the list has it as "Anna".
  const auto made = std::ranges::find_if(
      *lobby->Slots(), [&](const CharacterSlot& character) { return EqualsNoCase(character.name, wanted); });
  if (made == lobby->Slots()->end()) co_return;
  Select(*lobby, *made);
  name.clear();  // the name is taken now
  Open(View::List);
  if (characterCreated) characterCreated(made->name);
}

void CharacterLobbyPanel::BeginDelete(std::string hint) {
  // Open clears the notice, so the hint must be stored after it.
  Open(View::Delete);
  confirmationName.clear();
  notice = std::move(hint);
}

Task<> CharacterLobbyPanel::Delete() {
  if (!client.session) co_return;
  // The snapshot keeps the list alive during the wait, and with it the slot that chosen points to.
  const Snapshot<CharacterLobby> lobby = client.session->Lobby();
  const CharacterSlot* chosen = Chosen(*lobby);
  // The typed name must match exactly, including case; otherwise nothing is sent.
  if (!chosen || chosen->name != confirmationName) co_return;
  if (!co_await Attempt([&] { return client.session->DeleteCharacter(chosen->slot); })) co_return;
  // Keeps the client's message, which may be the server's refusal.
  view = View::List;
  notice.clear();
  confirmationName.clear();
}

Task<> CharacterLobbyPanel::Restore() {
  if (!client.session) co_return;
  const Snapshot<CharacterLobby> lobby = client.session->Lobby();
  notice.clear();
  if (const CharacterSlot* chosen = Chosen(*lobby))
    co_await Attempt([&] { return client.session->RestoreCharacter(chosen->slot); });
}

// ---- The server's question

Task<> CharacterLobbyPanel::AnswerSelection(Snapshot<CharacterSelectionPrompt> prompt, const DialogueRow* row) {
  // The view may still show a question that the session has since replaced. Comparing the
  // snapshots drops such an answer, and promptBusy drops a second one sent during the wait.
  if (promptBusy || !client.session || client.session->SelectionPrompt() != prompt) co_return;
  promptBusy = true;
  const AtExit done([this] { promptBusy = false; });
  notice.clear();
  co_await Attempt([&] { return client.session->AnswerCharacterSelection(prompt, row); });
}

void CharacterLobbyPanel::ClosePrompt(const Snapshot<CharacterSelectionPrompt>& prompt) {
  if (!client.session || client.session->SelectionPrompt() != prompt) return;
  // If the question has a row for cancelling, closing counts as that answer and is sent like any
  // other. Without one, the session is told to dismiss the question.
  if (prompt->Cancel())
    AnswerSelection(prompt, prompt->Cancel()).Detach();
  else
    client.session->DismissCharacterSelection(prompt);
}

}  // namespace orvessa
