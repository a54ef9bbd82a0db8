#include "hud/nameplates/nameplate_view.h"

#include "protocol/localization.h"
#include "state/world/nameplate_colors.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr float SmallestMove = 0.5f, FillSteps = 200;

Ref<Element> Part(const Ref<Element>& parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Box(parent, classes));
}

Ref<Label> Line(const Ref<Element>& parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Text(parent, "", classes));
}

Ref<Element> Bar(const Ref<Element>& parent, std::string_view classes) {
  const Ref<Element> bar = Part(parent, classes);
  Part(bar, "nameplate-fill");
  return bar;
}

void Fill(const Ref<Element>& bar, std::optional<float> fraction) {
  bar->Show(fraction.has_value());
  if (fraction) bar->Child(0)->Set(style::Scale, {std::round(std::clamp(*fraction, 0.f, 1.f) * FillSteps) / FillSteps, 1});
}

void Write(const Ref<Label>& label, const std::string& text) {
  if (label->Text() != text) label->SetText(text);
  label->Show(!text.empty());
}

// A colour that tells nothing is left to the sheet.
void SetNameplateColor(const Ref<Label>& label, std::uint32_t packed) {
  using Colors = MainNameplateColors;
  constexpr float DarkBelow = 0.4f;
  const Color color{Colors::Red(packed) / 255.f, Colors::Green(packed) / 255.f, Colors::Blue(packed) / 255.f, 1};
  label->ToggleClass("nameplate-dark", color.r + color.g + color.b < DarkBelow);
  if (packed == Colors::Default) {
    label->Unset(style::TextColor);
  } else {
    label->Set(style::TextColor, color);
  }
}

}  // namespace

NameplateView::NameplateView(std::function<void(int, bool)> tapped) {
  AddClass("nameplate");
  SetPickable(false);
  const Ref<Element> column = Part(this, "nameplate-column");
  speech = Part(column, "overhead-chat");
  speechText = Line(speech, "overhead-chat-text");
  store = ToolkitUI::Box(column, "private-store-sign");
  storeHeader = Line(store, "store-sign-header");
  storeText = Line(store, "store-sign-text");
  breath = Bar(column, "nameplate-breath");
  title = Line(column, "nameplate-title");
  row = Part(column, "nameplate-name-row");
  Part(row, "target-marker");
  name = Line(row, "nameplate-name");
  Part(row, "target-marker");
  progress = Bar(this, "actor-action-progress");

  for (const Ref<Element>& part : {store, row}) {
    part->On<Click>([this, tapped, onSign = part == store](Click& click) {
      tapped(id, onSign);
      click.Stop();
    });
  }
}

void NameplateView::Bind(int actorId, bool tappable) {
  id = actorId;
  SetName("nameplate-" + std::to_string(id));
  row->SetPickable(tappable);
  placed.reset();
}

void NameplateView::Place(Vec2 anchor) {
  if (placed && glm::distance(*placed, anchor) <= SmallestMove) return;
  placed = anchor;
  // On whole pixels, or the letters would blur.
  const Vec2 snapped = glm::round(anchor * PanelScale()) / PanelScale();
  Set(style::Translate, {snapped.x, snapped.y});
}

void NameplateView::SetTexts(const WorldEntity& actor, const std::string& actorName, double now) {
  static const std::string none;
  Write(name, actor.isNpc && actor.npcNameHidden ? none : actorName);
  Write(title, actor.isNpc ? none : actor.title);
  SetNameplateColor(name, MainNameplateColors::ActorName(actor, now));
  SetNameplateColor(title, MainNameplateColors::Resolve(actor.titleColorBgr, actor.titleColorKnown));
}

void NameplateView::SetMarker(Marker kind) {
  row->ToggleClass("selected", kind != Marker::None);
  row->ToggleClass("attacking", kind == Marker::Attacking);
}

void NameplateView::SetSpeech(const std::string* line) {
  speech->Show(line);
  if (line) Write(speechText, *line);
}

void NameplateView::SetStoreSign(const WorldEntity& actor) {
  const int kind = actor.HasStoreSign() ? actor.operationType : StoreOperation::None;
  store->Show(kind != StoreOperation::None);
  const bool changed = std::exchange(storeKind, kind) != kind;
  if (kind == StoreOperation::None) return;
  Write(storeText, actor.PrivateStoreTitle());
  if (!changed) return;
  Write(storeHeader, actor.HasWorkshop() ? L::T("Личная мастерская") : "<" + actor.PrivateStoreLabel() + ">");
  store->ToggleClass("buy", kind == StoreOperation::Buy);
  store->ToggleClass("workshop", actor.HasWorkshop());
}

void NameplateView::SetBars(std::optional<ActorProgress> action, std::optional<float> breathLeft) {
  Fill(progress, action ? std::optional(action->fraction) : std::nullopt);
  if (action) progress->ToggleClass("bow", action->kind == ActorProgressKind::Bow);
  Fill(breath, breathLeft);
}

}  // namespace orvessa
