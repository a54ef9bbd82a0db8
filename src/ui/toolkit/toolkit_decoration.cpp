/*
 * Inserts painted layers into elements and scales the alpha of surface backgrounds by a factor.
 * Two lists shared by the whole program remember the factors: one by root, to skip passes that
 * change nothing, and one by surface, so that a background can be painted again when its styles
 * are resolved.
 */
#include "ui/toolkit/toolkit_decoration.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "ui/toolkit/decoration_layer.h"
#include "ui/toolkit/figure_pen.h"

namespace orvessa {
namespace {

constexpr float LeastOpacity = 0.55f;
constexpr Color DefaultSurfaceColor{0.045f, 0.055f, 0.06f, 0.46f};

// Remembers the opacity factor that was last applied to each of a few elements. An entry ends with its element.
class AppliedFactors {
 public:
  std::optional<float> Of(const Ref<Element>& element) const {
    const auto entry = std::ranges::find(entries, element, &Entry::element);
    return entry == entries.end() ? std::nullopt : std::optional(entry->factor);
  }
  void Set(const Ref<Element>& element, float factor) {
    std::erase_if(entries, [&](const Entry& entry) { return !entry.element || entry.element == element; });
    entries.push_back({element, factor});
  }
  // Drops the roots that contain `inner`, so that their next pass applies the factor again and
  // reaches the new surface.
  void ForgetAround(const Ref<Element>& inner) {
    std::erase_if(entries, [&](const Entry& entry) { return !entry.element || entry.element->Contains(inner); });
  }

 private:
  struct Entry {
    Ref<Element> element;
    float factor;
  };
  std::vector<Entry> entries;
};

AppliedFactors rootOpacities, surfaceOpacities;

void PaintGround(const Ref<Element>& surface) {
  const Color color = surface->CustomColor("--surface-color").value_or(DefaultSurfaceColor);
  // Starts from the styled colour and not from the current background, so repeated calls do not
  // multiply up. The default alpha of 0.46 with a factor of 0.55 gives 0.253.
  surface->Set(style::BackgroundColor, WithAlpha(color, color.a * surfaceOpacities.Of(surface).value_or(1)));
}

void Apply(const Ref<Element>& surface, float factor) {
  // Must come before `Set`: a missing entry shows that this surface has no handler yet, and a
  // second handler would only repeat the work.
  if (!surfaceOpacities.Of(surface)) surface->On<StylesResolved>([surface] { PaintGround(surface); });
  surfaceOpacities.Set(surface, factor);
  PaintGround(surface);
}

}  // namespace

void ToolkitDecoration::Surface(const Ref<Element>& element, std::string_view kind) {
  if (!element || element->Find<DecorationLayer>()) return;
  // The class of a modal shell takes precedence over the kind that the caller asks for.
  element->Insert(0, Make<DecorationLayer>(element->HasClass("modal-shell") ? "game-window" : kind));
  rootOpacities.ForgetAround(element);
}

void ToolkitDecoration::Control(const Ref<Element>& button, bool round) {
  Surface(button, round ? "round" : "control");
}

void ToolkitDecoration::Meter(const Ref<Element>& bar) {
  if (bar) Surface(bar->Find("#fill"), "meter");
}

void ToolkitDecoration::SetSurfaceOpacity(const Ref<Element>& root, float factor, bool rebuilt) {
  if (!root) return;
  // Clamped before the comparison, so a change from 0.2 to 0.5 counts as none: both become 0.55.
  factor = std::clamp(factor, LeastOpacity, 1.0f);
  if (!rebuilt && rootOpacities.Of(root) == factor) return;
  rootOpacities.Set(root, factor);
  ApplySurfaceOpacity(root, factor);
}

void ToolkitDecoration::ApplySurfaceOpacity(const Ref<Element>& root, float alpha) {
  for (const Ref<Element>& surface : root->FindAll(".glass")) Apply(surface, alpha);
  for (const Ref<Element>& surface : root->FindAll(".window")) Apply(surface, alpha);
  // Comes last, so a tooltip that also has one of the classes above ends with its full styled
  // alpha.
  for (const Ref<Element>& surface : root->FindAll(".tooltip")) Apply(surface, 1);
}

}  // namespace orvessa
