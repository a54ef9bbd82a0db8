#pragma once

#include <exception>
#include <string>

#include "measure/base.h"
#include "runtime/errors.h"

namespace orvessa {

// Thrown when the login or the game server has refused. The message is for the player.
class LoginRejectedError : public Error {
 public:
  LoginRejectedError(int code, bool loginServer, std::string message, bool banned = false)
      : Error(std::move(message)), code(code), loginServer(loginServer), banned(banned) {}

  // True when another attempt cannot help: wrong or expired credentials, a closed or blocked account.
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

// Returns whether a new connection may solve the problem.
bool RecoverableFailure(const std::exception_ptr& error);
// Returns the text that the player reads about the failure.
std::string ConnectionFailureMessage(const std::exception_ptr& error);
// Returns whether a notice that the service sent during the login explains more to the player than this failure.
bool LoginNoticeExplains(const std::exception_ptr& error);

std::string MessageOf(const std::exception_ptr& error);

}  // namespace orvessa
