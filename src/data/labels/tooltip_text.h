#pragma once

#include <string>
#include <string_view>

namespace orvessa {

struct TooltipText {
  std::string title, text;
  bool titleIsMarkup = false;  // true for items and skills
};

// Lines of a tooltip's text with a special meaning.
namespace TooltipMarkers {
inline constexpr char Marker = '\1';
inline constexpr std::string_view Divider = "\1hr", GradePrefix = "\1grade:", SetPiecePrefix = "\1set:";
}  // namespace TooltipMarkers

}  // namespace orvessa
