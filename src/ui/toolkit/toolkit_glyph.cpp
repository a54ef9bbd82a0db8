/*
 * Keeps a kind and its resolved style values, and passes them to the shared figure drawing at each
 * paint.
 */
#include "ui/toolkit/toolkit_glyph.h"

#include "ui/toolkit/glyph_figures.h"

namespace orvessa {

ToolkitGlyph::ToolkitGlyph(std::string_view kind) : kind(kind) {
  SetPickable(false);
  AddClass("glyph");
  On<StylesResolved>([this] { TakeStyles(); });
  SetPainter([this](Painter& painter) { DrawGlyphFigure(painter, ContentRect(), Kind(), color, monochrome); });
}

std::span<const std::string_view> ToolkitGlyph::SupportedKinds() { return PublicGlyphKinds(); }

void ToolkitGlyph::SetKind(std::string_view newKind) {
  if (kind == newKind) return;
  kind = newKind;
  Repaint();
}

void ToolkitGlyph::TakeStyles() {
  color = CustomColor("--glyph-color").value_or(color);
  // Unlike the colour, this falls back to off when the property is no longer set.
  monochrome = CustomNumber("--glyph-monochrome").value_or(0) > 0;
  Repaint();
}

}  // namespace orvessa
