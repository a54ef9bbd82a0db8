#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// The buttons of a companion's actions. A tap performs one; held, it opens its card; held and moved, its picture comes
// loose and can be dropped on a cell of the shortcut bar.
class ActionButtons {
 public:
  explicit ActionButtons(const HudContext& context) : c(context) {}

  Ref<Element> PetActionButton(ToolkitUI::Parent parent, int id, AsyncAction tap, std::string_view classes,
                               bool enabled = true);
  bool HasPetWindow() const;
  void OpenPetWindow() const;

  // Once a frame. The drag outlives its button, which goes with the window that it stood in.
  void UpdateActionDrag();

 private:
  class Press;
  struct Drag {
    int actionId, pointer;
    bool reopenPet;
    Ref<Element> hover{};
  };

  bool MayOpenAnother() const;
  void ShowActionCard(const Ref<Element>& anchor, int id, const AsyncAction& tap) const;
  void BeginActionDrag(int id, int pointer, const Ref<Element>& source);
  void PlaceActionDragGhost(Vec2 point) const;
  void EndActionDrag(bool placed);

  const HudContext& c;
  std::optional<Drag> drag;
  Ref<Element> ghost;
};

}  // namespace orvessa
