#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace orvessa {

enum class TavrinNodeKind : std::uint8_t {
  Header = 1,
  Text = 2,
  KeyValue = 3,
  Separator = 4,
  Toggle = 0x10,
  Choice = 0x11,
  Number = 0x12,
  Input = 0x13,
  Button = 0x20,
  ButtonRow = 0x21,
  ListRow = 0x30,
  Pager = 0x31,
  Table = 0x32,
  Timer = 0x40,
};

// An unknown value of these three enumerations is shown like the first one.
enum class TavrinTone : std::uint8_t { Normal, Muted, Good, Warn };
enum class TavrinButtonStyle : std::uint8_t { Normal, Primary, Danger };
enum class TavrinAlign : std::uint8_t { Left, Center, Right };
// An unknown value of these two is shown like the second one.
enum class TavrinChoiceStyle : std::uint8_t { Auto, Segments, List };
enum class TavrinStatus : std::uint8_t { None, Info, Error };

struct TavrinTab {
  std::string id, caption, command;
};

struct TavrinOption {
  std::string value, caption;
};

struct TavrinAction {
  std::string caption, command;
  TavrinButtonStyle style = TavrinButtonStyle::Normal;
  std::string confirm;  // the question to ask first; empty: none
  bool close = false;   // sending it closes the window

  bool operator==(const TavrinAction&) const = default;
};

struct TavrinColumn {
  std::string caption;
  int weight = 1;
  TavrinAlign align = TavrinAlign::Left;
};

struct TavrinTableRow {
  std::vector<std::string> cells;
  std::string command;  // empty: the row is no link
  TavrinTone tone = TavrinTone::Normal;
};

// One line of a form. The fields that its kind does not use are empty.
struct TavrinNode {
  TavrinNodeKind kind = TavrinNodeKind::Separator;
  std::string key, label, hint, text;
  TavrinTone tone = TavrinTone::Normal;
  bool disabled = false;
  std::string command;

  bool value = false;  // for a toggle
  std::string commandOn, commandOff;

  std::vector<TavrinOption> options;  // for a choice
  std::string selected;
  TavrinChoiceStyle style = TavrinChoiceStyle::Auto;

  std::int32_t minimum = 0, maximum = 0, step = 1, number = 0;  // for a number
  std::string suffix, commandDec, commandInc;

  std::string variable, placeholder;  // for an input
  int maxLength = 0;
  bool numeric = false;

  std::vector<TavrinAction> actions;  // for buttons and list rows
  std::int32_t iconItemId = 0;
  int page = 0, pages = 0;
  std::vector<TavrinColumn> columns;
  std::vector<TavrinTableRow> rows;
  std::int32_t seconds = 0;
  std::string doneText;

  // Returns the nearest number that the steps reach; halfway between two, the even step.
  std::int32_t Snap(float wanted) const;
};

// A window that the server describes.
struct TavrinForm {
  bool opens = false;  // false: the form only updates itself, if it is already shown
  bool resetScroll = false, large = false;
  std::string id;
  std::int32_t revision = 0;
  std::int32_t owner = 0;  // the object id of its NPC; 0: none
  std::string title;
  TavrinStatus statusKind = TavrinStatus::None;
  std::string statusText;
  std::vector<TavrinTab> tabs;
  std::string activeTab;
  std::vector<TavrinNode> nodes;
};

}  // namespace orvessa
