/*
 * Classifies a failed connection for the rest of the session code: whether it is recoverable,
 * which text the player reads, and whether the login notice already explains it. The decisions
 * rest on the error's type, its chain of causes and, for a DataError, the beginning of its
 * message. Type tests run in a deliberate order, since an earlier match hides later ones.
 */
#include "session/session_errors.h"

#include <algorithm>

#include "protocol/guard/guard_stream.h"
#include "protocol/localization.h"
#include "runtime/cancel.h"

namespace orvessa {
namespace {

// Kept untranslated here; ConnectionFailureMessage translates the chosen text when it is needed.
constexpr const char* ConnectTimedOut = L::N("Превышено время подключения. Попробуй войти снова.");
constexpr const char* Interrupted = L::N("Соединение с игровым сервером прервано. Войди снова.");

template <class... Kinds>
bool IsAnyOf(const std::exception_ptr& error) {
  return (ErrorAs<Kinds>(error) || ...);
}

bool IsAmong(int code, std::initializer_list<int> codes) { return std::ranges::count(codes, code) != 0; }

bool BeginsWithAny(std::string_view text, std::initializer_list<std::string_view> beginnings) {
  return std::ranges::any_of(beginnings, [text](std::string_view beginning) { return text.starts_with(beginning); });
}

// Returns the socket error among `error` and its causes, or null. The pointer is valid as long as `error`.
const SocketError* SocketErrorIn(std::exception_ptr error) {
  // The outer error is looked at first, then each cause in turn, so the outermost socket error
  // wins.
  while (const Error* link = ErrorAs<Error>(error)) {
    if (const auto* socket = dynamic_cast<const SocketError*>(link)) return socket;
    error = link->Cause();
  }
  return nullptr;
}

const char* SocketText(const SocketError& error) {
  using enum SocketError::Reason;
  switch (error.reason) {
    case Unresolved:
    case Refused:
    case Unreachable: return ConnectTimedOut;
    case TimedOut: return L::N("Потеряно соединение с игровым сервером: истекло время ожидания ответа. Войди снова.");
    // Any reason not listed counts as an interrupted connection.
    default: return Interrupted;
  }
}

// Returns null when the error's own message is the best text.
const char* FixedText(const std::exception_ptr& error) {
  // Tested first, so that these errors keep their own message even when a socket error is among
  // their causes.
  if (IsAnyOf<ConnectionLostError, BackgroundLimitError, LoginRejectedError, GuardRejectedError>(error)) return nullptr;
  if (IsAnyOf<CancelledError>(error)) return ConnectTimedOut;
  if (IsAnyOf<EndOfStreamError>(error)) return L::N("Соединение с сервером закрыто. Войди снова.");
  if (const auto* data = ErrorAs<DataError>(error)) {
    // The texts must match the beginnings of the messages where they are thrown. After a change
    // there, the player would see the raw message instead.
    if (BeginsWithAny(data->Message(), {"Unsupported login protocol", "Game version rejected"})) {
      return L::N("Версия игры не подходит к серверу. Обнови игру.");
    }
    if (BeginsWithAny(data->Message(), {"Unexpected handshake packet", "GG session mismatch", "ServerList trailer",
                                        "Invalid game authentication", "Unexpected game authentication"})) {
      return L::N("Сервер прислал неожиданный ответ при входе. Попробуй войти снова.");
    }
  }
  const SocketError* socket = SocketErrorIn(error);
  return socket ? SocketText(*socket) : nullptr;
}

}  // namespace

// The codes count only for the login server: code 2 is fatal from there, but not from the game
// server unless `banned` is set.
bool LoginRejectedError::Fatal() const { return banned || (loginServer && IsAmong(code, {2, 3, 4, 17})); }

bool RecoverableFailure(const std::exception_ptr& error) {
  // Comes before the other test, so a DataError caused by a socket error is still not recoverable.
  if (IsAnyOf<LoginRejectedError, DataError, GuardRejectedError, BackgroundLimitError>(error)) return false;
  // A CryptoError means that a TLS record was damaged in transit.
  return IsAnyOf<IoError, CryptoError, TimeoutError, DisposedError, CancelledError>(error) || SocketErrorIn(error);
}

std::string ConnectionFailureMessage(const std::exception_ptr& error) {
  const char* text = FixedText(error);
  // Only the fixed texts go through translation; an error's own message is returned as it is.
  return text ? L::T(text) : MessageOf(error);
}

bool LoginNoticeExplains(const std::exception_ptr& error) {
  if (const auto* refusal = ErrorAs<LoginRejectedError>(error)) {
    // For example, code 5 from the login server without a ban gives true, while code 2 gives
    // false.
    return refusal->loginServer && !refusal->banned && !IsAmong(refusal->code, {1, 2, 3, 4, 7, 15, 17, 35});
  }
  return IsAnyOf<IoError, CancelledError>(error) && !IsAnyOf<GuardRejectedError>(error);
}

std::string MessageOf(const std::exception_ptr& error) {
  // Something thrown that is not a std::exception has no message to read, hence the general text.
  const auto* known = ErrorAs<std::exception>(error);
  return known ? known->what() : "Unknown failure";
}

}  // namespace orvessa
