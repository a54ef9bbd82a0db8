#pragma once

#include <string>
#include <string_view>

namespace orvessa {

struct TooltipText {
  std::string title, text;
  bool titleIsMarkup = false;  // so it is with items and skills
};

// Lines of a tooltip's text that stand for more than words.
namespace TooltipMarkers {
inline constexpr char Marker = '\1';
inline constexpr std::string_view Divider = "\1hr", GradePrefix = "\1grade:", SetPiecePrefix = "\1set:";
}  // namespace TooltipMarkers

}  // namespace orvessa
