#pragma once

#include <functional>
#include <string>

#include "client/exit/session_report.h"
#include "runtime/event.h"
#include "ui/shell/interface_document.h"

namespace orvessa {

// The ways out: from the world back to the lobby, and out of the program.
class GameExit final : public MainTasks {
 public:
  GameExit(Engine& engine, ClientState& client, UiState& ui, InterfaceDocument& document)
      : report(client), engine(engine), client(client), ui(ui), document(document) {}
  ~GameExit() { StopTasks(); }

  SessionReport report;
  // Ends a visit to the sandbox, whose servers need not be asked. Returns false if this is no such visit. May be empty.
  std::function<bool()> leaveSandbox;
  Event<> Opening;  // the exit window opens: stop anything that would make the character move again

  // Adds the exit button to the toolbar of the HUD, if there is one.
  void BuildExitButton();
  void OpenExitWindow();
  bool ExitWindowWanted() const { return ui.open.exitWindow && client.InWorld(); }
  void BuildExitWindow(const Ref<Element>& layer);
  // Asks the server to release the character, then returns to the lobby or ends the program.
  Task<> LeaveGame(bool quit);
  // Closes the window and clears the report, after the world is gone.
  void ResetExitReport();

  void QuitGameApplication();

 private:
  void BuildReport(const Ref<Element>& body);

  Engine& engine;
  ClientState& client;
  UiState& ui;
  InterfaceDocument& document;
  bool exitPending = false;
  std::string exitNotice;
};

}  // namespace orvessa
