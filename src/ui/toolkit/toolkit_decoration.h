#pragma once

#include <string_view>

#include "ui/base.h"

namespace orvessa {

// The painted layer behind the content of a surface, and the opacity of its ground.
class ToolkitDecoration {
 public:
  // Once for each element.
  static void Surface(const Ref<Element>& element, std::string_view kind);
  static void Control(const Ref<Element>& button, bool round);
  static void Meter(const Ref<Element>& bar);

  // In every pass; it works only after a rebuild or when the factor has changed.
  static void SetSurfaceOpacity(const Ref<Element>& root, float factor, bool rebuilt);
  static void ApplySurfaceOpacity(const Ref<Element>& root, float alpha);
};

}  // namespace orvessa
