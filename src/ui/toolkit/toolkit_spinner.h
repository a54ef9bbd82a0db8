#pragma once

#include "ui/base.h"

namespace orvessa {

// Turns while it is shown.
class ToolkitSpinner : public Element {
 public:
  ToolkitSpinner();
};

}  // namespace orvessa
