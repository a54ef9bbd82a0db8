#pragma once

#include <string>

namespace engine {

/// The service that keeps a connection alive behind other apps, with its notification. Any thread.
class ConnectionNotice {
 public:
  enum class State { Alive, Dead, Offline };
  static constexpr int NoBar = -1;

  virtual ~ConnectionNotice() = default;

  /// The service runs while any owner retains it. An owner counts once, however often it calls this.
  virtual void Retain(const std::string& owner) = 0;
  virtual void Release(const std::string& owner) = 0;
  virtual void SetStatus(const std::string& title, const std::string& line, const std::string& details, int perMille,
                         State state) = 0;
  virtual void ClearStatus() = 0;
  virtual void Alert(const std::string& title, const std::string& text) = 0;
  virtual void ClearAlert() = 0;
};

}  // namespace engine
