#pragma once

#include <string>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// The small signs of the screens before the world, in `--glyph-color`: "eye", "eye-off", "rotate-left", "rotate-right",
// "delete", "account" and "chevron". Any other kind shows three sliders.
class AuthLobbyGlyph : public Element {
 public:
  explicit AuthLobbyGlyph(std::string_view kind);

  const std::string& Kind() const { return kind; }
  void SetKind(std::string_view newKind);

 private:
  void Draw(Painter& painter) const;

  std::string kind;
};

}  // namespace orvessa
