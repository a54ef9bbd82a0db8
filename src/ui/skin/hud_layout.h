#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

enum class HudCommandKind { Action, Shortcut, Tab, Window };

// A button of the action panel.
struct HudSlot {
  HudCommandKind kind = HudCommandKind::Action;
  int id = 0;          // of the action, or the shortcut's slot
  std::string name{};  // of the tab or the window
  std::string glyph{}, label{};
};

// The geometry of the HUD as given by a skin, in units. Parse has limited every number to its bounds.
struct HudLayout {
  static constexpr int LongestText = 65536;

  // A block that the player may move. The factors are the skin's; the player's own multiply them.
  struct Movable {
    std::string key;
    std::string selector;  // "#name" or ".class"
    std::string title;     // not yet translated
    float scale = 1, width = 1, height = 1;
  };

  // Throws DataError for an empty or too long text and for another schema, and FormatError for bad JSON. Anything else
  // is repaired.
  static std::shared_ptr<const HudLayout> Parse(std::string_view text);
  static const std::shared_ptr<const HudLayout>& Default();
  // Parses "action:12", "shortcut:3", "tab:skills" or "window:Map". The slot has no glyph and no label yet.
  static std::optional<HudSlot> TryCommand(std::string_view command);

  // Null when the layout has no block of that key.
  const Movable* FindMovable(std::string_view key) const;

  bool joystickRight{}, joystickTop{}, joystickMirror{};
  float joystickOffsetX{}, joystickOffsetY{}, joystickSize{}, joystickCompactSize{}, joystickCompactRaise{};
  float joystickMaxWidthShare{}, joystickMaxHeightShare{}, joystickDeadZone{}, joystickRadius{}, joystickTravel{};

  bool panelEnabled{}, panelRight{}, panelTop{}, panelMirror{}, panelRow{};
  float panelOffsetX{}, panelOffsetY{}, panelCompactOffsetY{}, slotSize{}, compactSlotSize{}, gap{};
  int perLine{};
  std::vector<HudSlot> slots;
  int skippedSlots{};  // slots with a command that this client does not know

  bool ringEnabled{}, ringMirror{}, ringAssignableAttack{};
  float ringSlotSize{}, ringCompactSlotSize{}, ringGap{}, ringCompactGap{};
  float ringIconCenterAlpha{}, ringIconRimAlpha{}, ringHoldSeconds{};
  std::vector<float> ringAngles;  // degrees: 0 is right, 90 up
  bool forceToggleEnabled{};
  float forceToggleAngle{};

  float heroOffsetX{}, heroOffsetY{}, heroWidth{}, heroCompactWidth{}, heroNarrowWidth{};

  bool chatSplitSystem{};
  float chatOffsetX{}, chatWidth{}, chatCompactWidth{}, chatNarrowWidth{}, chatGap{};
  float systemHeight{}, systemCompactHeight{}, chatHeight{}, chatCompactHeight{};

  bool farmZoneEnabled{};
  std::string farmZoneColor;  // as in HTML; not checked
  float farmZoneOpacity{}, farmZoneHeight{};

  bool arrangementEnabled{};
  float arrangementGrid{};
  std::vector<Movable> movables;
};

}  // namespace orvessa
