#pragma once

#include "engine/ui/controls.h"
#include "ui/menu/global_menu_bar.h"

namespace orvessa {

// Lets the player reorder the menu: an entry that is held for two seconds follows the finger to another place.
class MenuDrag {
 public:
  // `moved` is called after an entry was dropped at another place.
  MenuDrag(Ref<Element> dropdown, Ref<ScrollView> scroll, const std::vector<MenuSection>& sections,
           std::function<void()> moved);

  // Ends the hold or the drag; the entry stays where it was.
  void CancelHold() { Drop(false); }

 private:
  void HoldDown(PointerDown& press);
  void HoldMove(PointerMove& move);
  void HoldUp(PointerUp& release);
  void StartDrag();
  void MoveGhost();
  void MovePlaceholder();
  void Drop(bool commit);

  const Ref<Element> dropdown;
  const Ref<ScrollView> scroll;
  const std::vector<MenuSection>& sections;
  const std::function<void()> moved;

  Timer holdTimer;
  int holdPointer = -1;
  Vec2 holdStart{}, holdLast{};
  Ref<Element> holdItem, placeholder, ghost;  // the last two exist only during a drag
};

}  // namespace orvessa
