#pragma once

#include "engine/ui/controls/toggle.h"
#include "ui/base.h"

namespace orvessa {

// The box of a toggle, drawn in `--check-box-color`, `--check-fill-color` and `--check-tick-color`.
class ToolkitCheckMark : public Element {
 public:
  explicit ToolkitCheckMark(Ref<Toggle> owner);

  // Call once for each toggle.
  static void Attach(const Ref<Toggle>& toggle);

 private:
  void TakeStyles();
  void Draw(Painter& painter) const;

  Ref<Toggle> owner;
  Color box{0.74f, 0.65f, 0.45f, 0.85f}, fill{0.84f, 0.69f, 0.4f, 1}, tick{0.14f, 0.1f, 0.04f, 1};
};

}  // namespace orvessa
