#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Buttons for a companion's actions. A tap performs the action, a hold opens its card, and a hold with a drag moves its
// picture, which can be dropped on a cell of the shortcut bar.
class ActionButtons {
 public:
  explicit ActionButtons(const HudContext& context) : c(context) {}

  Ref<Element> PetActionButton(ToolkitUI::Parent parent, int id, AsyncAction tap, std::string_view classes,
                               bool enabled = true);
  bool HasPetWindow() const;
  void OpenPetWindow() const;

  // Once a frame. A drag outlives its button, which disappears with its window.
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
