#pragma once

#include "engine/draw/text_block.h"
#include "engine/ui/style.h"

// From the styles of an element to what a TextBlock wants to know.
namespace engine::ui {

Vec2 AlignmentOf(TextAlign align);
TextFormat FormatOf(const Style& style, float pixelsPerUnit);
TextInk InkOf(const Style& style);

}  // namespace engine::ui
