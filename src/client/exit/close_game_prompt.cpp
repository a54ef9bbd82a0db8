#include "client/exit/close_game_prompt.h"

#include "engine/device/device.h"
#include "engine/device/soft_keyboard.h"
#include "engine/input/input.h"
#include "protocol/localization.h"
#include "ui/toolkit/back_key.h"

namespace orvessa {

CloseGamePrompt::CloseGamePrompt(Engine& engine, const ClientState& client, UiState& ui, InterfaceDocument& document,
                                 GameExit& exit)
    : engine(engine), client(client), ui(ui), document(document), exit(exit) {
  // A key that goes down into the tree and does not come up again was taken there.
  const auto note = [this](bool taken) {
    return [this, taken](KeyDown& event) {
      if (event.key == Key::Escape) backTakenFrame = taken ? this->engine.frame.number : -1;
    };
  };
  backEnters = document.panel->Root()->Listen<KeyDown>(note(true), Phase::TrickleDown);
  backReturns = document.panel->Root()->Listen<KeyDown>(note(false));
}

bool CloseGamePrompt::BackPressed() const {
  if (!engine.input.Pressed(Key::Escape) || backTakenFrame == engine.frame.number) return false;
  const auto& keyboard = engine.device.keyboard;
  return !keyboard || keyboard->State() != KeyboardState::Open;
}

void CloseGamePrompt::UpdateCloseGameBackButton() {
  if (client.applicationPaused) return;
  if (client.Stage() == SessionStage::InWorld) return SetOpen(false);
  if (!BackPressed() || CloseCard(document.toolkit, *document.panel)) return;
  ui.closeGamePrompt ? DismissCloseGamePrompt() : ShowCloseGamePrompt();
}

void CloseGamePrompt::SetOpen(bool open) {
  if (std::exchange(ui.closeGamePrompt, open) == open) return;
  document.root->ToggleClass("asking-to-close",
                             open);  // the notice lies above all layers, and would cover the question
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
                 {.name = "close-game-confirm", .classes = "primary"});
}

}  // namespace orvessa
