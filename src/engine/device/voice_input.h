#pragma once

#include <cstdint>
#include <vector>

namespace engine {

/// The microphone, as one channel.
class VoiceInput {
 public:
  static constexpr int Rate = 8000;

  virtual ~VoiceInput() = default;

  virtual void Start() = 0;
  /// All samples since the last call; none while the microphone is closed.
  virtual std::vector<std::int16_t> Read() = 0;
  virtual void Close() = 0;
};

}  // namespace engine
