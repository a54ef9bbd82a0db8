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
  // Ends a visit to the sandbox, whose servers need not be asked. False when this is none. May be empty.
  std::function<bool()> leaveSandbox;
  Event<> Opening;  // of the window: whatever would set the character going again ends now

  // Into the toolbar of the HUD, if it has one.
  void BuildExitButton();
  void OpenExitWindow();
  bool ExitWindowWanted() const { return ui.open.exitWindow && client.InWorld(); }
  void BuildExitWindow(const Ref<Element>& layer);
  // Asks the server to release the character; then the lobby follows, or the end of the program.
  Task<> LeaveGame(bool quit);
  // The world is gone, and the window and the report with it.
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
