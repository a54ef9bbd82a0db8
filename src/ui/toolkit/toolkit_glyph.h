#pragma once

#include <span>
#include <string>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// A sign drawn with the vector painter. Its classes give it its size and `--glyph-color`; `--glyph-monochrome` above 0
// takes the shades out of it. A kind that it does not know shows a question mark.
class ToolkitGlyph : public Element {
 public:
  explicit ToolkitGlyph(std::string_view kind);

  // The kinds that data from outside may name. Code may also ask for "list" and "grid".
  static std::span<const std::string_view> SupportedKinds();

  const std::string& Kind() const { return kind; }
  void SetKind(std::string_view newKind);

 private:
  void TakeStyles();

  bool monochrome = false;
  std::string kind;
  Color color{0.9f, 0.78f, 0.55f, 1};
};

}  // namespace orvessa
