/*
 * Copies style fields into the structs that describe how text is laid out and inked; only the
 * alignment is computed.
 */
#include "engine/ui/controls/text_style.h"

namespace engine::ui {

// The remainder picks the column and the whole quotient the row: 5 gives column 2 and row 1, so
// (1, 0.5).
Vec2 AlignmentOf(TextAlign align) { return Vec2(int(align) % 3, int(align) / 3) / 2.0f; }

TextFormat FormatOf(const Style& style, float pixelsPerUnit) {
  return {.font = style.font.get(),
          .size = style.fontSize,
          .pixelsPerUnit = pixelsPerUnit,
          .bold = style.bold,
          .wrap = style.whiteSpace == WhiteSpace::Normal,
          .ellipsis = style.textOverflow == TextOverflow::Ellipsis,
          .align = AlignmentOf(style.textAlign)};
}

TextInk InkOf(const Style& style) {
  return {style.textColor, style.textOutline.width, style.textOutline.color, style.textShadow.offset,
          style.textShadow.color};
}

}  // namespace engine::ui
