/*
 * Forwards the slot's calls to GameWindows, so that features need only WindowSlot, and turns
 * exceptions from requests into texts for the player.
 */
#include "windows/frame/game_window.h"

#include "protocol/localization.h"
#include "windows/game_windows.h"

namespace orvessa {

GameWindowKind WindowSlot::Window() const { return host.Window(); }
bool WindowSlot::Has(GameWindowKind kind) const { return host.Has(kind); }
bool WindowSlot::IsOpen(GameWindowKind kind) const { return host.IsOpen(kind); }
void WindowSlot::Open(GameWindowKind kind) { host.Open(kind); }
void WindowSlot::Show(GameWindowKind kind) { host.Show(kind); }
void WindowSlot::ShowQuestion(GameWindowKind kind) { host.ShowQuestion(kind); }
// Closes only what is in front; a window that waits behind a question comes back.
void WindowSlot::Close() { host.Close(host.Window()); }
void WindowSlot::Close(GameWindowKind kind) { host.Close(kind); }
Task<> WindowSlot::Run(AsyncAction request) { return host.Run(std::move(request)); }
void WindowSlot::Answered(GameWindowKind kind) { host.Answered(kind); }

GameSession& WindowFeature::Session() const {
  if (!Online()) throw InvalidOperationError(L::T("Нет соединения с сервером"));
  return *slot.client.session;
}

// The overload for senders calls Session inside `action`, so a missing connection also comes back
// as a text instead of an exception.
Task<std::optional<std::string>> WindowFeature::FailureOf(AsyncAction action) {
  try {
    co_await action();
    co_return std::nullopt;
  } catch (const std::exception& error) {
    co_return error.what();
  }
}

void GameWindow::Unanswered() { slot.notice = L::T("Сервер пока не ответил. Можно повторить запрос."); }

}  // namespace orvessa
