/*
 * Measures and paints a text by laying it out anew on each use in a block from TextBlock::Scratch,
 * so the element stores just the string and the markup flag. A change of either asks for a new
 * measurement and a repaint.
 */
#include "engine/ui/controls/text_element.h"

#include "engine/engine.h"
#include "engine/ui/controls/text_style.h"

namespace engine::ui {

void TextElement::SetText(std::string_view newText) {
  if (text == newText) return;
  text = newText;
  Remeasure();
  Repaint();
}

void TextElement::SetMarkup(bool on) {
  if (std::exchange(markup, on) == on) return;
  Remeasure();
  Repaint();
}

Vec2 TextElement::Measure(std::string_view other, float maxWidth) const {
  return other.empty() ? Vec2(0) : TextBlock::Measure(Engine::Current().fonts, other, Format(), maxWidth);
}

std::string TextElement::ShownText() const { return LaidOut().Shown(); }

Vec2 TextElement::MeasureContent(Vec2 available) {
  if (text.empty()) return Element::MeasureContent(available);
  Vec2 size = Measure(text, available.x);
  // Text that can be shortened claims no more than the width on offer: 120 units measured in a
  // room of 80 count as 80. A negative room counts as 0.
  if (ResolvedStyle().textOverflow == TextOverflow::Ellipsis) size.x = std::min(size.x, std::max(available.x, 0.0f));
  return size;
}

void TextElement::PaintContent(PaintContext& context) {
  if (text.empty()) return;
  TextBlock& block = LaidOut();
  block.Place(context.content);
  block.Paint(context.painter, InkOf(ResolvedStyle()));
}

TextFormat TextElement::Format() const {
  TextFormat format = FormatOf(ResolvedStyle(), PanelScale());
  format.markup = markup;
  return format;
}

// Lines break in the room that layout gave: on the pixel grid it may be a little narrower than what was measured.
TextBlock& TextElement::LaidOut() const {
  // The block does not belong to this element, so callers use it before anything else is laid out.
  TextBlock& block = TextBlock::Scratch();
  block.LayOut(Engine::Current().fonts, text, Format(), ContentRect().Size());
  return block;
}

}  // namespace engine::ui
