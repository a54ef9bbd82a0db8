#pragma once

#include <cmath>
#include <string>
#include <string_view>

#include "engine/draw/markup.h"
#include "engine/ui/element.h"

namespace engine {
class TextBlock;
struct TextFormat;
}  // namespace engine

namespace engine::ui {

using engine::EscapeMarkup;

// An element that shows a text. An empty one takes no room.
class TextElement : public Element {
 public:
  explicit TextElement(std::string_view text = {}) : text(text) {}

  void SetText(std::string_view newText);
  const std::string& Text() const { return text; }
  // Whether the text contains markup; at first it does not.
  void SetMarkup(bool on);
  // The size of another text in the styles of this element, as of the last settle.
  Vec2 Measure(std::string_view other, float maxWidth = INFINITY) const;
  // The visible text in the size of the last layout: without tags, with line feeds at the breaks, and with the
  // ellipsis.
  std::string ShownText() const;

  std::string_view TypeName() const override { return "label"; }

 protected:
  Vec2 MeasureContent(Vec2 available) override;
  void PaintContent(PaintContext& context) override;

 private:
  TextFormat Format() const;
  TextBlock& LaidOut() const;

  std::string text;
  bool markup = false;
};

}  // namespace engine::ui
