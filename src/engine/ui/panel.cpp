/*
 * Keeps one tree of elements styled, laid out and composed into a picture. Changes leave work with
 * the styler or the layout, and Settle runs rounds until neither has any, because the handlers
 * called in a round can change the tree again. Compose then turns the tree into the draw list that
 * Picture returns. Focus and pointers are shared by all panels through the owner, so the queries
 * here only filter them by whether the element lies in this tree.
 */
#include "engine/ui/panel.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/draw/fonts.h"
#include "engine/engine.h"
#include "engine/ui/core/composer.h"
#include "engine/ui/core/focus_keeper.h"
#include "engine/ui/core/layout.h"
#include "engine/ui/core/pointers.h"
#include "engine/ui/core/styler.h"
#include "runtime/log.h"

namespace engine::ui {
namespace {

constexpr float MinScale = 0.25f, MaxScale = 8;
constexpr int MaxRounds = 8;

}  // namespace

// The root must exist before the styler and the layout, which take it, and FitScreen needs the
// layout.
Panel::Panel(Panels& owner, int order) : owner(owner), order(order), names(std::make_unique<NameIndex>()) {
  const SharedFont font = owner.engine.fonts.Default();
  root = Make().Release();
  root->SetPickable(false);
  styler = std::make_unique<Styler>(*root, owner.counts, font);
  layout = std::make_unique<Layout>(*root, owner.counts);
  composer = std::make_unique<Composer>(owner.counts, owner.engine.fonts);
  std::vector<Ref<Element>> nobody;
  root->EnterPanel(*this, nobody);
  FitScreen();
}

Panel::~Panel() = default;

void Panel::Dispose() {
  std::erase(owner.open, Ref<Panel>(this));
  Destroy(root);
}

void Panel::SetScale(float pixelsPerUnit) {
  // std::clamp would let NaN through, so it is refused first. Finite values out of range are
  // clamped: 0.1 becomes 0.25.
  if (!std::isfinite(pixelsPerUnit)) throw ArgumentError("The scale of a panel must be finite");
  pixelsPerUnit = std::clamp(pixelsPerUnit, MinScale, MaxScale);
  if (std::exchange(scale, pixelsPerUnit) == pixelsPerUnit) return;
  layout->SetSize(pixels / scale);
  Layout::RemeasureAll(*root);
}

void Panel::SetFont(std::shared_ptr<const Font> font) {
  styler->SetFont(font ? std::move(font) : owner.engine.fonts.Default());
}

void Panel::FitScreen() {
  const Vec2 screen(owner.engine.device.facts.width, owner.engine.device.facts.height);
  // A screen of 1920 by 1080 pixels at scale 2 gives a layout of 960 by 540 units.
  if (std::exchange(pixels, screen) != screen) layout->SetSize(pixels / scale);
}

Ref<Element> Panel::Pick(Vec2 point) const { return Composer::Pick(*root, point); }

// Screen y grows upwards, panel y downwards. With a height of 1080 and scale 2, (200, 1000)
// becomes (100, 40).
Vec2 Panel::FromScreen(Vec2 screen) const { return Vec2(screen.x, pixels.y - screen.y) / scale; }

Vec2 Panel::ToScreen(Vec2 point) const { return {point.x * scale, pixels.y - point.y * scale}; }

Ref<Element> Panel::Focused() const { return root->Contains(owner.Focused()) ? owner.Focused() : nullptr; }

Ref<Element> Panel::PointerHolder(int pointer) const {
  const Ref<Element> holder = owner.pointers->Holder(pointer);
  return root->Contains(holder) ? holder : nullptr;
}

void Panel::ReleasePointer(int pointer) { owner.pointers->Release(*this, pointer); }

bool Panel::IsBusy(const Ref<Element>& layer) const {
  if (!layer) return false;
  for (int pointer = 0; pointer < PointerCount; ++pointer) {
    if (layer->Contains(owner.pointers->Holder(pointer))) return true;
  }
  if (owner.focus->IsComposing() && layer->Contains(owner.Focused())) return true;
  return std::ranges::any_of(owner.busy, [&](const Ref<Element>& element) { return layer->Contains(element); });
}

const DrawList& Panel::Picture() const { return composer->List(); }

// A dying panel counts as settled, which ends the loop in Settle when a handler closes the panel.
bool Panel::IsSettled() const { return IsDying() || (!styler->HasWork() && !layout->HasWork() && restyled.empty()); }

// After giving up, further calls return at once until HandleInput clears gaveUp. warned stays set
// until a later run of rounds succeeds, so a lasting conflict is not logged again in each frame.
void Panel::Settle() {
  if (gaveUp || IsSettled()) return;
  for (int round = 0; round < MaxRounds && !IsSettled(); ++round) Round();
  styler->EndSettle();
  gaveUp = !IsSettled();
  if (gaveUp && !warned) {
    LogWarning("[UI] The layout does not settle: a handler of ", restless ? restless->Path() : "a destroyed element",
               " keeps changing it");
  }
  warned = gaveUp;
}

void Panel::Round() {
  ++owner.counts.rounds;
  styler->Update(owner.Now(), restyled);
  changes = 0;
  for (const Ref<Element>& element : restyled) {
    // An earlier handler may have destroyed this element or taken it off the panel.
    if (element && element->panel) Dispatch::ToElement<StylesResolved>(element);
    Blame(element);
  }
  restyled.clear();
  if (IsDying()) return;
  // Applies the styles that these handlers have set, so that the layout uses them already.
  styler->Update(owner.Now(), restyled);
  layout->Update();
  if (IsDying()) return;
  Composer::UpdateReach(*root);
  // Starts again from zero, so that the first handler is not blamed for changes made before it
  // ran.
  changes = 0;
  layout->Report([this](const Ref<Element>& element) { Blame(element); });
}

void Panel::Blame(const Ref<Element>& element) {
  if (std::exchange(changes, 0) > 0) restless = element;
}

bool Panel::HasOldGlyphs() const { return fontRevision != owner.engine.fonts.Revision(); }

void Panel::Compose() {
  needsComposing = false;
  // Read before composing: if composing itself changes the revision, HasOldGlyphs still returns
  // true afterwards.
  fontRevision = owner.engine.fonts.Revision();
  composer->Compose(*root, pixels, scale);
  if (root) Composer::UpdateReach(*root);
}

}  // namespace engine::ui
