#pragma once

#include <string_view>

#include "ui/base.h"

namespace orvessa {

// Adds the painted layer behind the content of a surface, and sets the opacity of the surface's background.
class ToolkitDecoration {
 public:
  // Call once for each element.
  static void Surface(const Ref<Element>& element, std::string_view kind);
  static void Control(const Ref<Element>& button, bool round);
  static void Meter(const Ref<Element>& bar);

  // Call in every pass; it acts only after a rebuild or when the factor has changed.
  static void SetSurfaceOpacity(const Ref<Element>& root, float factor, bool rebuilt);
  static void ApplySurfaceOpacity(const Ref<Element>& root, float alpha);
};

}  // namespace orvessa
