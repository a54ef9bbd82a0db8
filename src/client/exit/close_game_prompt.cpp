/*
 * Turns an unused Back key into a question whether to close the game. The listener on the panel's
 * root merely notes the frame, and UpdateCloseGameBackButton decides later in that same frame.
 * Opening and closing both pass through SetOpen, which keeps the flag, the root's class and the
 * rebuild in step.
 */
#include "client/exit/close_game_prompt.h"

#include "engine/ui/back.h"
#include "protocol/localization.h"

namespace orvessa {

CloseGamePrompt::CloseGamePrompt(Engine& engine, const ClientState& client, UiState& ui, InterfaceDocument& document,
                                 GameExit& exit)
    : engine(engine), client(client), ui(ui), document(document), exit(exit) {
  backs = document.panel->Root()->Listen<Back>([this] { backFrame = this->engine.frame.number; });
}

void CloseGamePrompt::UpdateCloseGameBackButton() {
  if (client.applicationPaused) return;
  // Entering the world also closes a prompt that was left open in the lobby.
  if (client.Stage() == SessionStage::InWorld) return SetOpen(false);
  // A press noted in an earlier frame, for instance during a pause, no longer counts.
  if (backFrame == engine.frame.number) ShowCloseGamePrompt();
}

void CloseGamePrompt::SetOpen(bool open) {
  // Repeated calls with the same value end here, so that they cause no rebuild.
  if (std::exchange(ui.closeGamePrompt, open) == open) return;
  // The sign-in notice lies above all layers, and would cover the question.
  document.root->ToggleClass("asking-to-close", open);
  ui.toolkitDirty = true;
}

void CloseGamePrompt::ShowCloseGamePrompt() {
  closeGamePromptFrame = engine.frame.number;
  document.toolkit.HideTooltip();
  SetOpen(true);
}

void CloseGamePrompt::DismissCloseGamePrompt() {
  if (engine.frame.number != closeGamePromptFrame) SetOpen(false);
}

void CloseGamePrompt::BuildCloseGamePrompt(const Ref<Element>& layer) {
  ToolkitUI& toolkit = document.toolkit;
  const auto dismiss = [this] { DismissCloseGamePrompt(); };
  const ToolkitWindow window = toolkit.Window(layer, L::T("Выход из игры"), dismiss);
  window.shell->SetName("close-game-confirmation");
  window.shell->AddClass("close-game-confirmation small-dialog");
  ToolkitUI::Text(window.body, L::T("Закрыть игру?"), "close-game-question");
  toolkit.Button(window.footer, L::T("Отмена"), dismiss, {.name = "close-game-cancel"});
  toolkit.Button(window.footer, L::T("Выйти"), [this] { exit.QuitGameApplication(); },
                 {.name = "close-game-confirm", .kind = ButtonKind::Primary});
}

}  // namespace orvessa
