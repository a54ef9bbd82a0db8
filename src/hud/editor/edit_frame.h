#pragma once

#include "hud/editor/hud_edit.h"

namespace orvessa {

// Frame around one block in the editor: dragging it moves the block, and its handles resize the block. The frame of a
// container lets presses through to the frames inside, and is dragged by its title.
class EditFrame final : public Element {
 public:
  // `moved` is called after every change of the block.
  EditFrame(HudEdit& edit, HudLayout::Movable block, bool container, std::function<void()> moved);

  // Places the frame around its block, as that was last laid out.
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
