#pragma once

#include <exception>
#include <string>

#include "measure/base.h"
#include "runtime/errors.h"

namespace orvessa {

// The login or the game server has refused. The message is for the player.
class LoginRejectedError : public Error {
 public:
  LoginRejectedError(int code, bool loginServer, std::string message, bool banned = false)
      : Error(std::move(message)), code(code), loginServer(loginServer), banned(banned) {}

  // Trying again cannot help: wrong or expired credentials, a closed or blocked account.
  bool Fatal() const;

  int code;
  bool loginServer;
  bool banned;
};

class ConnectionLostError : public TimeoutError {
 public:
  using TimeoutError::TimeoutError;
};

class BackgroundLimitError : public Error {
 public:
  using Error::Error;
};

// Whether a new connection may mend it.
bool RecoverableFailure(const std::exception_ptr& error);
// What the player reads about it.
std::string ConnectionFailureMessage(const std::exception_ptr& error);
// Whether the player is better served by a notice that the service sent during the login, because this failure
// explains little by itself.
bool LoginNoticeExplains(const std::exception_ptr& error);

std::string MessageOf(const std::exception_ptr& error);

}  // namespace orvessa
