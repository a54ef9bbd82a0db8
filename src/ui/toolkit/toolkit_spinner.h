#pragma once

#include "ui/base.h"

namespace orvessa {

// A spinner that turns while it is shown. Its colour is `--spinner-color`.
class ToolkitSpinner : public Element {
 public:
  ToolkitSpinner();

 private:
  void Spin();
  void TakeStyles();
  void Draw(Painter& painter) const;

  Color color{0.86f, 0.74f, 0.5f, 0.9f};
  float angle = 0;
};

}  // namespace orvessa
