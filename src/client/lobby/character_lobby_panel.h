#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "actors/character_preview.h"
#include "client/lobby/creation_choices.h"
#include "content/game_update_progress.h"
#include "session/client_state.h"

namespace orvessa {

// State and actions of the character lobby, including which view is open. The characters belong to the session;
// LobbyScreen and LobbyFallback draw from here and call back. Failures end up in Notice(), except those of BeginCreate.
class CharacterLobbyPanel final : public MainTasks {
 public:
  static constexpr double DoubleTapSeconds = 0.4;

  enum class View { List, Create, Delete };  // a selection prompt of the session takes precedence over all of them
  enum class TapInput { Mouse, Touch, Keyboard };

  // A character as shown by a view. Invalid as soon as the list has changed.
  struct Row {
    std::weak_ptr<GameSession> session;
    std::int64_t revision = 0;
    int objectId = 0, slot = 0;
  };

  CharacterLobbyPanel(Engine& engine, ClientState& client, const ContentHost& host, CharacterPreview& preview,
                      DisconnectFunction disconnect);
  ~CharacterLobbyPanel() { StopTasks(); }

  // Callbacks; each may be empty.
  std::function<Task<>(std::shared_ptr<GameSession>, std::int64_t revision, int objectId, int slot)> enterCharacterRow;
  std::function<bool()> routing;  // a remembered character is being entered: the lobby is skipped
  std::function<void(const std::string& name)> characterCreated;

  // ---- For the controller
  bool Showing() const;
  // Call once a frame: updates the portrait.
  void Observe();
  // Changes whenever the views would be built differently.
  std::int64_t ToolkitKey();
  // Call when the session is gone. The choices for a new character are kept.
  void Reset();

  // ---- For the views, while the panel is showing
  View OpenView() const { return view; }
  // True when no answer or loading is pending.
  bool Ready() const;
  bool PromptBusy() const { return promptBusy; }
  bool ContentReady() const;
  const std::optional<GameUpdateProgress>& ContentProgress() const;
  // Why the game's files are not arriving, until the next attempt. Empty while they are.
  std::string ContentFailure() const;
  const std::string& Notice() const { return notice; }
  const CharacterSlot* Chosen(const CharacterLobby& lobby) const;
  Row RowOf(const CharacterLobby& lobby, const CharacterSlot& character) const;

  void Select(const CharacterLobby& lobby, const CharacterSlot& character);
  // Selects the character; the second of two quick taps enters the world.
  void TapCharacter(const Row& row, TapInput input);
  void ClearCharacterTap() { tap.reset(); }
  Task<> EnterRow(Row row);

  Task<> BeginCreate();
  // Clears the messages about a new character once the player changes it.
  void ForgetAnswers();
  void NextChoice(CreationChoices::Choice choice);
  Task<> Create();
  void BeginDelete(std::string hint = {});
  // Deletes only if `confirmationName` is the name of the chosen character.
  Task<> Delete();
  Task<> Restore();
  // Returns from a form to the list, and from the list to the sign-in screen.
  void Back();

  Task<> AnswerSelection(Snapshot<CharacterSelectionPrompt> prompt, const DialogueRow* row);
  // Cancels a question, or dismisses a plain notice.
  void ClosePrompt(const Snapshot<CharacterSelectionPrompt>& prompt);

  std::string name, confirmationName;  // as typed
  CreationChoices choices;

 private:
  struct Tap {
    Row row;
    TapInput input;
    double at;
  };
  struct KeyState {
    bool operator==(const KeyState&) const = default;

    std::int64_t revision = -1;
    View view = View::List;
    CreationChoices choices;
    Snapshot<CharacterSelectionPrompt> prompt;
    bool confirmable = false, promptBusy = false, ready = false, contentReady = false;
    int contentPercent = -1;
    std::uint64_t notice = 0, message = 0;
  };
  struct WarmedLook {
    bool operator==(const WarmedLook&) const = default;

    std::string_view body;
    CharacterLook look;
  };

  const CharacterSlot* CurrentRow(const CharacterLobby& lobby, const Row& row) const;
  void Open(View next);
  Task<bool> Attempt(std::function<Task<>()> action);
  void WarmBodies(const CharacterLobby& lobby);

  Engine& engine;
  ClientState& client;
  const ContentHost& host;
  CharacterPreview& preview;
  const DisconnectFunction disconnect;

  View view = View::List;
  std::string notice;
  bool entering = false, promptBusy = false;
  std::optional<Tap> tap;
  Snapshot<CharacterSelectionPrompt> observedPrompt;

  KeyState keyState;
  std::int64_t toolkitRevision = 0;
  std::optional<std::int64_t> warmedFor;
  WarmedLook warmedLook;
};

}  // namespace orvessa
