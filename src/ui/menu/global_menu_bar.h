#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "ui/base.h"

namespace orvessa {

class MenuDrag;
class ToolkitGlyph;

// One category of the menu.
struct MenuSection {
  std::string key;
  Ref<Element> box, grid;
};

// The HUD's only toolbar: a button that opens a panel with the features' buttons in four categories. The features add
// their buttons as its children, and Distribute then sorts them by their names.
class GlobalMenuBar final : public Element {
 public:
  // Survives rebuilds of the bar, but not a change of the character.
  struct State {
    void Follow(int character);

    bool open = false;
    std::set<std::string> collapsed{};
    int owner = 0;
  };

  // Adds a button in the style of the menu. If it contains ".mail-unread", ".sidebar-hud-badge" or ".ability-ready",
  // the dot on the menu's own button is lit.
  static Ref<Element> AddButton(const Ref<Element>& toolbar, std::string name, std::string glyph,
                                std::string_view caption, std::function<void()> action);

  explicit GlobalMenuBar(State& state);
  ~GlobalMenuBar() override;

  Ref<Element> Content() override { return fallback ? fallback : Ref<Element>(inbox); }
  void Distribute();
  // Moves the buttons that never go into the menu to a row of their own, if there are any.
  void BuildQuickBlocks(const Ref<Element>& layer);

  const Ref<Element>& Dropdown() const { return dropdown; }
  bool IsOpen() const { return state.open; }
  void SetOpen(bool open);
  // Puts the menu above everything that the player may move there. Only the cards of the status strip open over it.
  void Raise();
  bool Owns(const Ref<Element>& element) const { return Contains(element); }

  // Called after the player has reordered the entries. May be empty.
  std::function<void()> changed;

 private:
  void BuildToggle();
  void ShowOpen();
  Ref<Element> AddCategory(const std::string& key, std::string_view title, std::string_view glyph);
  void AddItem(const Ref<Element>& grid, const Ref<Element>& item);

  State& state;
  Owned<Element> inbox = Make();
  Ref<Element> dropdown, scroll, toggle, alert, fallback;
  Ref<ToolkitGlyph> toggleChevron;
  std::vector<MenuSection> sections;
  std::unique_ptr<MenuDrag> drag;
};

}  // namespace orvessa
