#pragma once

#include "engine/draw/text_block.h"
#include "engine/ui/style.h"

// Converts the styles of an element into the properties of a TextBlock.
namespace engine::ui {

Vec2 AlignmentOf(TextAlign align);
TextFormat FormatOf(const Style& style, float pixelsPerUnit);
TextInk InkOf(const Style& style);

}  // namespace engine::ui
