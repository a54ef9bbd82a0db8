#pragma once

#include "engine/ui/core/source_reader.h"
#include "engine/ui/style_sheet.h"

namespace engine::ui {

// Reads "property: value" of a sheet into the rule, and the blanks after it.
void ReadDeclaration(SourceReader& source, const Palette& palette, StyleSheet::Rule& rule);
Color ReadColor(SourceReader& source, const Palette& palette);

}  // namespace engine::ui
