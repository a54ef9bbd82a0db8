/*
 * Walks the elements below a root and describes layout faults, one string each, led by the
 * element's path. CutParts drops what is invisible, without area or inside map markers, then
 * applies two independent checks: FindCutText compares a text's measured size with its content
 * box, and a climb through the ancestors finds a box that a control sticks out of. One element can
 * therefore yield two strings. Both checks read the layout as it stands, so it must be settled
 * before the call.
 */
#include "support/client/cut_parts.h"

#include <algorithm>

#include "engine/ui/controls.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Tolerance for sizes, which are rounded to whole pixels.
constexpr float Rounding = 1.1f;

bool IsControl(const Element& element) {
  return dynamic_cast<const TextElement*>(&element) || dynamic_cast<const TextField*>(&element) ||
         dynamic_cast<const DropDown*>(&element) || dynamic_cast<const Slider*>(&element) ||
         dynamic_cast<const Toggle*>(&element);
}

// Needs a digit and no letter. Bytes from 0xD0 up count as letters because Cyrillic starts there
// in UTF-8: "1 250" is an amount, "5 шт" is not.
bool IsAmount(std::string_view text) {
  return std::ranges::any_of(text, [](char sign) { return sign >= '0' && sign <= '9'; }) &&
         std::ranges::none_of(text, [](char sign) { return std::isalpha(Byte(sign)) || Byte(sign) >= 0xD0; });
}

std::string Where(const Element& element, std::string_view fault) { return Concat(element.Path(), ": ", fault); }

// The largest overhang of the four sides, zero or negative when `inner` fits. An inner span of 10
// to 50 in an outer one of 0 to 45 gives 5.
float Beyond(const Rect& inner, const Rect& outer) {
  return std::max({outer.x - inner.x, outer.y - inner.y, inner.MaxX() - outer.MaxX(), inner.MaxY() - outer.MaxY()});
}

void FindCutText(const TextElement& text, std::vector<std::string>& found) {
  if (text.Text().empty()) return;
  const Vec2 room = text.ContentRect().Size();
  const Style& style = text.ResolvedStyle();
  const bool mayBeShort = style.textOverflow == TextOverflow::Ellipsis && text.TypeName() != "button" &&
                          !text.HasClass("modal-title") && !IsAmount(text.Text());
  const Vec2 needed = text.Measure(text.Text(), room.x);
  // A text that may be shortened is judged by height alone; one that is too high still goes
  // through the checks below.
  if (mayBeShort && needed.y <= room.y + Rounding) return;
  for (const std::string_view word : Split(text.Text(), ' ')) {
    if (word.find('<') != word.npos || word.find('\n') != word.npos) continue;  // markup
    // The first torn word ends the check, so a text adds at most one string.
    if (text.Measure(word).x > room.x + Rounding) return found.push_back(Where(text, Concat("'", word, "' is torn")));
  }
  if (needed.x > room.x + Rounding || needed.y > room.y + Rounding)
    found.push_back(
        Where(text, Concat("'", text.Text(), "' needs ", needed.x, "x", needed.y, " and has ", room.x, "x", room.y)));
}

}  // namespace

std::vector<std::string> CutParts(const Ref<Element>& root) {
  std::vector<std::string> found;
  for (const Ref<Element>& element : root->FindAll()) {
    if (!element->IsVisible() || element->LayoutRect().width <= 0 || element->LayoutRect().height <= 0) continue;
    if (element->Closest(".map-markers")) continue;  // a map may be cut anywhere
    if (const Ref<TextElement> text = RefAs<TextElement>(element)) FindCutText(*text, found);
    if (!IsControl(*element) || element->ResolvedStyle().position == Position::Absolute) continue;
    // The climb includes `root` itself and ends at the first box exceeded, so a control is
    // reported once.
    for (Ref<Element> around = element->Parent(); around && around != root->Parent(); around = around->Parent()) {
      if (around->HasClass("scroll-content")) break;
      const float beyond = Beyond(element->PanelRect(), around->PanelRect());
      if (beyond <= Rounding) continue;
      found.push_back(Where(*element, Concat("juts ", beyond, " out of ", around->Path())));
      break;
    }
  }
  return found;
}

}  // namespace orvessa
