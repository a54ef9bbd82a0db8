#pragma once

#include <span>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// Draws the figure of a ToolkitGlyph into the largest square in the middle of `area`.
void DrawGlyphFigure(Painter& painter, const Rect& area, std::string_view kind, const Color& color, bool monochrome);

std::span<const std::string_view> PublicGlyphKinds();

}  // namespace orvessa
