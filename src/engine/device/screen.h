#pragma once

#include <string>

namespace engine {

class Screen {
 public:
  static constexpr float SystemBrightness = -1, LowestBrightness = 0.05f;

  virtual ~Screen() = default;

  /// SystemBrightness, or from LowestBrightness to 1.
  virtual void SetBrightness(float level) = 0;
  virtual void KeepAwake(bool awake) = 0;
  virtual void Copy(const std::string& text) = 0;
  virtual std::string Paste() = 0;
  /// False when the link could not be opened. Only https links are.
  virtual bool OpenLink(const std::string& address) = 0;
};

/// The only addresses that OpenLink hands to the system.
bool IsSafeLink(const std::string& address);

}  // namespace engine
