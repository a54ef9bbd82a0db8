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
  return other.empty() ? Vec2(0) : LaidOut(other, {maxWidth, INFINITY}, false).Size();
}

std::string TextElement::ShownText() const { return LaidOut(text, ContentRect().Size(), true).Shown(); }

Vec2 TextElement::MeasureContent(Vec2 available) {
  if (text.empty()) return Element::MeasureContent(available);
  Vec2 size = Measure(text, available.x);
  if (ResolvedStyle().textOverflow == TextOverflow::Ellipsis) size.x = std::min(size.x, std::max(available.x, 0.0f));
  return size;
}

void TextElement::PaintContent(PaintContext& context) {
  if (text.empty()) return;
  // Lines break in the room that layout gave: on the pixel grid it may be a little narrower than what was measured.
  TextBlock& block = LaidOut(text, ContentRect().Size(), true);
  block.Place(context.content);
  block.Paint(context.painter, InkOf(ResolvedStyle()));
}

TextBlock& TextElement::LaidOut(std::string_view shownText, Vec2 room, bool mayShorten) const {
  TextFormat format = FormatOf(ResolvedStyle(), PanelScale());
  format.markup = markup;
  format.ellipsis &= mayShorten;
  TextBlock& block = TextBlock::Scratch();
  block.LayOut(Engine::Current().fonts, shownText, format, room);
  return block;
}

}  // namespace engine::ui
