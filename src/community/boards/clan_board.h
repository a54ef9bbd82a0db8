#pragma once

#include "state/clan/clan_privileges.h"
#include "state/friends/social_state.h"
#include "state/world/clan_authority.h"
#include "windows/frame/game_window.h"
#include "windows/shared/second_press.h"

namespace orvessa {

// A line of a list: a name over a dim second line, and a figure at the right. With a tap it is a button; others may
// take buttons of their own behind the figure.
struct BoardRow {
  std::string name, title, detail, figure;
  bool chosen = false;
  ToolkitUI::Press tap{};
};

struct BoardChoice {
  std::string name;
  std::vector<std::string> choices;
  int index = 0;
  std::function<void(int)> changed;  // a rebuild follows
  std::string hint{};
};

namespace boards {

Ref<Element> Row(ToolkitUI& toolkit, ToolkitUI::Parent parent, BoardRow row);
// The box of a row for more lines of text.
Ref<Element> TextOf(ToolkitUI::Parent row);
void Hint(ToolkitUI::Parent parent, std::string_view text);
// Gives the label of the value.
Ref<Label> Fact(ToolkitUI::Parent parent, std::string_view key, std::string_view value);
Ref<DropDown> Choice(ToolkitUI& toolkit, ToolkitUI::Parent parent, BoardChoice choice);
Ref<ui::Button> GlyphButton(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view glyph, std::string_view hint,
                            ToolkitUI::Press action, bool enabled = true);

}  // namespace boards

// What the windows about clans share: the player's place in his clan, and buttons that take two presses.
class ClanBoard : public GameWindow {
 public:
  static constexpr double AnswerSeconds = 5, ConfirmSeconds = 4;

  using GameWindow::GameWindow;

 protected:
  std::int32_t ClanId() const { return Stores().social.OwnClanId(Stores().world); }
  // Null without a clan, and until the server has told.
  const MainClanAuthority* Authority() const;
  bool Allows(std::int32_t privilege) const { return Authority() && Authority()->Allows(privilege); }
  bool Leads() const { return Authority() && Authority()->leader; }

  // The first press arms the key, the second runs the action.
  Ref<ui::Button> ArmedButton(ToolkitUI::Parent parent, std::string_view text, std::string key, AsyncAction action,
                              ButtonOptions options, std::string_view armedText = {});
  // With the name and the rights that a view of a clan depends on.
  void ClanKey(ViewKey& key) const;

  SecondPress press{ConfirmSeconds};
};

}  // namespace orvessa
