#pragma once

#include <string>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// Decoration behind the content of a surface: a soft sheen and, in `--edge-color`, a ring ("round", "attack"), no edge
// ("control", "meter", "game-window") or brackets in the corners (every other kind).
class DecorationLayer : public Element {
 public:
  explicit DecorationLayer(std::string_view kind);

  const std::string& Kind() const { return kind; }

 private:
  bool IsRound() const { return kind == "round" || kind == "attack"; }
  float CornerRadius(const Rect& area) const;
  void Draw(Painter& painter) const;

  std::string kind;
  Color edge{0.85f, 0.72f, 0.46f, 0.66f};
};

}  // namespace orvessa
