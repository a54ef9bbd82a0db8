#pragma once

#include <array>
#include <exception>
#include <functional>
#include <span>
#include <string>
#include <typeinfo>

namespace runtime {

// Every failure of this program is one of these. Decide by kind and field, never by searching a message.
class Error : public std::exception {
 public:
  explicit Error(std::string message, std::exception_ptr cause = {});

  // The message alone, without prefix or parameter name, because players may read it.
  const std::string& Message() const noexcept { return message; }
  std::exception_ptr Cause() const noexcept { return cause; }
  // Return addresses of the place that made it.
  std::span<void* const> Birth() const noexcept { return {birth.data(), birthSize}; }
  const char* what() const noexcept override { return message.c_str(); }

 private:
  std::string message;
  std::exception_ptr cause;
  std::array<void*, 16> birth{};
  std::size_t birthSize = 0;
};

// Input from outside breaks a rule.
struct DataError : Error {
  using Error::Error;
};
struct FormatError : DataError {
  using DataError::DataError;
};
struct OverflowError : DataError {
  using DataError::DataError;
};

// The disk or the network failed.
struct IoError : Error {
  using Error::Error;
};
struct NotFoundError : IoError {
  using IoError::IoError;
};
struct FileExistsError : IoError {
  using IoError::IoError;
};
struct EndOfStreamError : IoError {
  using IoError::IoError;
};
struct SocketError : IoError {
  enum class Reason { Unresolved, Refused, Unreachable, Reset, TimedOut, Other };
  SocketError(Reason reason, std::string message, std::exception_ptr cause = {})
      : IoError(std::move(message), std::move(cause)), reason(reason) {}
  Reason reason;
};
// A request failed before its answer was complete.
struct HttpError : IoError {
  using IoError::IoError;
};

// The system forbids it. This is no IoError: trying again does not help.
struct AccessError : Error {
  using Error::Error;
};
struct TimeoutError : Error {
  using Error::Error;
};

// The caller passed something wrong.
struct ArgumentError : Error {
  explicit ArgumentError(std::string message, std::string parameter = {}, std::exception_ptr cause = {})
      : Error(std::move(message), std::move(cause)), parameter(std::move(parameter)) {}
  std::string parameter;
};
struct NullArgumentError : ArgumentError {
  explicit NullArgumentError(std::string parameter) : ArgumentError("A value is required", std::move(parameter)) {}
  using ArgumentError::ArgumentError;
};
struct RangeError : ArgumentError {
  using ArgumentError::ArgumentError;
};

// The object is in the wrong state for this call.
struct InvalidOperationError : Error {
  using Error::Error;
};
struct DisposedError : InvalidOperationError {
  explicit DisposedError(std::string object) : DisposedError(object + " is closed", object) {}
  DisposedError(std::string message, std::string object)
      : InvalidOperationError(std::move(message)), object(std::move(object)) {}
  std::string object;
};

struct NotSupportedError : Error {
  using Error::Error;
};
struct KeyNotFoundError : Error {
  using Error::Error;
};
// Also a refused certificate.
struct CryptoError : Error {
  using Error::Error;
};

namespace detail {
const std::exception* ExceptionOf(const std::exception_ptr& error) noexcept;
}

// Null when it is no K. The result lives as long as the pointer.
template <class K>
const K* ErrorAs(const std::exception_ptr& error) noexcept {
  return dynamic_cast<const K*>(detail::ExceptionOf(error));
}

// True when the type is K itself, not one derived from it.
template <class K>
bool IsExactly(const std::exception& error) noexcept {
  return typeid(error) == typeid(K);
}

// The class name without namespaces: "DataError".
std::string ErrorName(const std::exception& error);
// "name: message", then " <- " and each cause.
std::string DescribeCauses(const std::exception& error);
// The call stack that created the error, one line per call; empty for errors of other libraries.
std::string DescribeBirth(const std::exception& error);
// The causes, followed by the call stack.
std::string DescribeError(const std::exception& error);
const std::exception& RootCause(const std::exception& error);

// Sets a function that is called for uncaught exceptions, right before the program ends. It may still write a file.
void SetFatalHandler(std::function<void(const std::exception*)> handler);
// Ends the program: for a broken rule that cannot be thrown.
[[noreturn]] void Fatal(const char* message) noexcept;

}  // namespace runtime
