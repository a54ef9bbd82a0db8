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

// What gives the HUD its geometry, and the stick and the round slots their look. All of it is in memory: nothing holds
// the file that it came from.
struct HudSkin {
  // InvalidOperationError when one of its resources is missing.
  static std::shared_ptr<const HudSkin> BuiltIn();
  // DataError for another container than the engine's bundle, and for one that lacks a part; FormatError for a bad
  // part.
  static Task<std::shared_ptr<const HudSkin>> OpenBundle(FilePath bundlePath, std::shared_ptr<const HudLayout> layout,
                                                         std::string source, CancelToken token);

  bool Remote() const { return source != "builtin"; }

  std::shared_ptr<const StyleSheet> styles;
  std::shared_ptr<const Template> joystick;  // may have a "#knob"
  std::shared_ptr<const Template> slot;      // may have "#icon", "#label", "#cooldown" and "#cooldown-text"
  std::shared_ptr<const HudLayout> layout;
  std::string source;  // "builtin", or "hud#" and the sequence of its release
};

}  // namespace orvessa
