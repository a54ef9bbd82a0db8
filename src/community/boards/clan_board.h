#pragma once

#include "state/clan/clan_privileges.h"
#include "state/friends/social_store.h"
#include "state/world/clan_authority.h"
#include "ui/presses/second_press.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// A line of a list: a name over a dim second line, and a figure at the right. With a `tap` the line is a button;
// without one, buttons may be added behind the figure.
struct BoardRow {
  std::string name, title, detail, figure;
  bool chosen = false;
  ToolkitUI::Press tap{};
};

struct BoardChoice {
  std::string name;
  std::vector<std::string> choices;
  int index = 0;
  std::function<void(int)> changed;  // called on a new choice; the window is rebuilt afterwards
  std::string hint{};
};

namespace boards {

Ref<Element> Row(ToolkitUI& toolkit, ToolkitUI::Parent parent, BoardRow row);
// Returns the box of a row to which further lines of text can be added.
Ref<Element> TextOf(ToolkitUI::Parent row);
void Hint(ToolkitUI::Parent parent, std::string_view text);
// Adds a key and its value. Returns the label of the value.
Ref<Label> Fact(ToolkitUI::Parent parent, std::string_view key, std::string_view value);
Ref<DropDown> Choice(ToolkitUI& toolkit, ToolkitUI::Parent parent, BoardChoice choice);
Ref<ui::Button> GlyphButton(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view glyph, std::string_view hint,
                            ToolkitUI::Press action, bool enabled = true);

}  // namespace boards

// Base class of the windows about clans: the player's place in his clan, and buttons that take two presses.
class ClanBoard : public GameWindow {
 public:
  static constexpr double AnswerSeconds = 5, ConfirmSeconds = 4;

  using GameWindow::GameWindow;

 protected:
  std::int32_t ClanId() const { return Stores().social.OwnClanId(Stores().world); }
  // Null without a clan, and until the server has sent the rights.
  const ClanAuthority* Authority() const;
  bool Allows(std::int32_t privilege) const { return Authority() && Authority()->Allows(privilege); }
  bool Leads() const { return Authority() && Authority()->leader; }
  // Returns whether the message can answer a request about a clan. Such an answer names at most players and clans: a
  // message with a number, an item or a skill reports what happens in the world.
  static bool CanAnswer(const SystemMessage& message);

  // The first press arms the key, the second runs the action.
  Ref<ui::Button> ArmedButton(ToolkitUI::Parent parent, std::string_view text, std::string key, AsyncAction action,
                              ButtonOptions options, std::string_view armedText = {});
  // Adds the clan's name and the rights on which a view of the clan depends.
  void ClanKey(ViewKey& key) const;

  SecondPress press{ConfirmSeconds};
};

}  // namespace orvessa
