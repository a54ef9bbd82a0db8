#pragma once

#include <optional>
#include <string>

namespace engine {

/// Turns speech into text.
class SpeechDictation {
 public:
  enum class Phase { Idle, Starting, Listening, Done, Failed };

  virtual ~SpeechDictation() = default;

  virtual void Start(const std::string& language) = 0;
  /// Ends the listening; the result follows.
  virtual void Stop() = 0;
  virtual void Cancel() = 0;
  virtual Phase State() = 0;
  virtual std::string Partial() = 0;
  virtual std::optional<std::string> Result() = 0;
  virtual std::string Error() = 0;
  /// The loudness of the speech, from 0 to 10.
  virtual float Level() = 0;
};

}  // namespace engine
