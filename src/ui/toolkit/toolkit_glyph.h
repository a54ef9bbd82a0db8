#pragma once

#include <string>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// A sign drawn with the vector painter. Its classes give it its size.
class ToolkitGlyph : public Element {
 public:
  explicit ToolkitGlyph(std::string_view kind);

  const std::string& Kind() const { return kind; }
  void SetKind(std::string_view newKind);

 private:
  std::string kind;
};

}  // namespace orvessa
