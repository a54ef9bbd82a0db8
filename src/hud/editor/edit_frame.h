#pragma once

#include "hud/editor/hud_edit.h"

namespace orvessa {

// The frame round one block in the editor: it is dragged to move the block, and has handles that size it. That of a
// container lets presses through to the frames within, and is held by its title.
class EditFrame final : public Element {
 public:
  // `moved` is told after every change of the block.
  EditFrame(HudEdit& edit, HudLayout::Movable block, bool container, std::function<void()> moved);

  // Round its block, as that was last laid out.
  void Place();

 private:
  void AddTools();
  void AddHandles();
  void AddHandle(HudGrip grip, Vec2 side, bool primary);
  void Bind(const Ref<Element>& element, HudGrip grip, Vec2 sign);
  void Release(const PointerEvent& event);
  void Change(const HudPlacement& place);
  void ShowCaption() const;

  HudEdit& edit;
  const HudLayout::Movable block;
  const bool container;
  const std::function<void()> moved;
  Ref<Label> title;
  Ref<Element> tools, reset;

  int pointer = -1;
  Vec2 start{};
  HudGrab grab;
};

}  // namespace orvessa
