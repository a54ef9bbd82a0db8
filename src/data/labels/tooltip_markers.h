#pragma once

#include <string_view>

namespace orvessa {

// Lines of a tooltip's text that stand for more than words.
namespace TooltipMarkers {
inline constexpr char Marker = '\1';
inline constexpr std::string_view Divider = "\1hr", GradePrefix = "\1grade:", SetPiecePrefix = "\1set:";
}  // namespace TooltipMarkers

}  // namespace orvessa
