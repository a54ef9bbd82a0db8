#pragma once

#include <memory>
#include <string>

#include "runtime/files.h"
#include "runtime/task.h"
#include "ui/base.h"
#include "ui/skin/hud_layout.h"

namespace engine::ui {
class Template;
}  // namespace engine::ui

namespace orvessa {

// A skin of the HUD: its geometry, and the look of the stick and the round slots. It is completely in memory, and does
// not hold the file that it came from.
struct HudSkin {
  // Throws InvalidOperationError when one of its resources is missing.
  static std::shared_ptr<const HudSkin> BuiltIn();
  // Throws DataError for a container other than the engine's bundle and for a missing part, and FormatError for a bad
  // part.
  static Task<std::shared_ptr<const HudSkin>> OpenBundle(FilePath bundlePath, std::shared_ptr<const HudLayout> layout,
                                                         std::string source, CancelToken token);

  bool Remote() const { return source != "builtin"; }

  std::shared_ptr<const StyleSheet> styles;
  std::shared_ptr<const Template> joystick;  // may have a "#knob"
  std::shared_ptr<const Template> slot;      // may have "#icon", "#label", "#cooldown" and "#cooldown-text"
  std::shared_ptr<const HudLayout> layout;
  std::string source;  // "builtin", or "hud#" and the sequence of the release
};

}  // namespace orvessa
