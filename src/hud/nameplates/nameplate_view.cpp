/*
 * Builds the elements of one nameplate once and then rewrites them for whichever actor it is bound
 * to. Bind comes first for each new actor, since it sets the id that taps report and forgets the
 * last position. After that the setters may run every frame: texts are compared before they are
 * written, small moves are skipped, and the header of a store sign is written when the kind of
 * store changes. A part without content is hidden, not removed, so the same view can serve another
 * actor later.
 */
#include "hud/nameplates/nameplate_view.h"

#include "engine/render/texture.h"
#include "hud/voice/voice_microphone_glyph.h"
#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr float SmallestMove = 0.5f, CrestGap = 2;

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

// The bar is hidden without a value, but shown empty at zero. Child 0 is the fill that Bar added,
// so nothing may be put before it; scaling it leaves the size of the bar alone.
void Fill(const Ref<Element>& bar, std::optional<float> fraction) {
  bar->Show(fraction.has_value());
  if (fraction) bar->Child(0)->Set(style::Scale, {*fraction, 1});
}

void Write(const Ref<Label>& label, const std::string& text) {
  if (label->Text() != text) label->SetText(text);
  label->Show(!text.empty());
}

void Write(const Ref<Label>& label, const std::string& text, const Color& color) {
  Write(label, text);
  label->Set(style::TextColor, color).Set(style::TextShadow, {{0, 1}, NameplateFace::ShadowOf(color)});
}

Ref<ui::Image> Picture(const Ref<Element>& parent, std::string_view name, std::string_view classes = {}) {
  const Ref<ui::Image> image = ToolkitUI::Ignored(parent->Add<ui::Image>());
  image->SetName(name);
  image->AddClass(classes);
  return image;
}

void ShowPicture(const Ref<ui::Image>& image, const Ref<Texture>& texture) {
  image->SetSprite({texture});
  image->Show(bool(texture));
}

// Adds the tip that points from a speech bubble or store sign to the head, in the same colours.
void AddTail(const Ref<Element>& bubble) {
  const Ref<Element> tail = Part(bubble, "nameplate-tail");
  // The colours are read at each painting, so the tail follows the bubble when a class such as
  // "buy" changes them. The path is left open at the top, where the tail joins the bubble, so no
  // line is stroked across the joint.
  tail->SetPainter([bubble, tail](Painter& painter) {
    const Vec2 size = tail->LayoutRect().Size();
    painter.fill = bubble->Resolved(style::BackgroundColor);
    painter.stroke = bubble->Resolved(style::BorderColor);
    painter.Begin();
    painter.MoveTo({0, 0});
    painter.LineTo({size.x / 2, size.y - 1});
    painter.LineTo({size.x, 0});
    painter.Fill();
    painter.Stroke();
  });
}

}  // namespace

NameplateView::NameplateView(std::function<void(int, bool)> tapped) {
  const auto scope = GamePerformance::Measure("UI.NameplateCreate");
  AddClass("nameplate");
  SetPickable(false);
  const Ref<Element> column = Part(this, "nameplate-column");
  speech = Part(column, "overhead-chat");
  speechText = Line(speech, "overhead-chat-text");
  // Not made Ignored like the parts around it, because the sign has to receive taps whether or not
  // the name is tappable.
  store = ToolkitUI::Box(column, "private-store-sign");
  storeHeader = Line(store, "store-sign-header");
  storeText = Line(store, "store-sign-text");
  AddTail(speech);
  AddTail(store);
  microphone = ToolkitUI::Ignored(ToolkitUI::Box(column));
  microphone->Add<VoiceMicrophoneGlyph>()->SetActive(true);
  microphone->AddClass("voice-speaker");
  breath = Bar(column, "nameplate-breath");
  title = Line(column, "nameplate-title");
  row = Part(column, "nameplate-name-row");
  markerLeft = Picture(row, "target-marker-left", "target-marker");
  allyCrest = Picture(row, "nameplate-ally-crest");
  clanCrest = Picture(row, "nameplate-clan-crest");
  name = Line(row, "nameplate-name");
  markerRight = Picture(row, "target-marker-right", "target-marker");
  progress = Bar(this, "actor-action-progress");

  for (const Ref<Element>& part : {store, row}) {
    // Registered once for the life of the view. The id is read at the time of the tap, so a view
    // that has been bound again reports its present actor.
    part->On<Click>([this, tapped, onSign = part == store](Click& click) {
      tapped(id, onSign);
      click.Stop();
    });
  }
}

void NameplateView::Bind(int actorId, bool tappable) {
  id = actorId;
  SetName("nameplate-" + std::to_string(id));
  microphone->SetName("voice-speaker-" + std::to_string(id));
  row->SetPickable(tappable);
  // Without this the first Place could be skipped because the last actor's plate stood within half
  // a unit of the new anchor.
  placed.reset();
}

void NameplateView::Place(Vec2 anchor) {
  // Measured from the last place applied, not from the last frame, so slow drift adds up: at 0.2
  // units a frame the plate moves on the third.
  if (placed && glm::distance(*placed, anchor) <= SmallestMove) return;
  placed = anchor;
  // On whole pixels, or the letters would blur.
  const Vec2 snapped = glm::round(anchor * PanelScale()) / PanelScale();
  Set(style::Translate, {snapped.x, snapped.y});
}

void NameplateView::SetFace(const NameplateFace& face) {
  Write(name, face.name, face.nameColor);
  Write(title, face.title, face.titleColor);
  const Ref<Texture> orb = face.marker == TargetMarker::None ? nullptr : TargetMarkerOrb(face.marker);
  ShowPicture(markerLeft, orb);
  ShowPicture(markerRight, orb);
  Fill(progress, face.progress);
  progress->ToggleClass("bow", face.progressKind == ActorProgressKind::Bow);
  Fill(breath, face.breath);
}

void NameplateView::SetCrests(const NameplateCrests& crests) {
  ShowPicture(allyCrest, crests.ally);
  ShowPicture(clanCrest, crests.clan);
  // Crests take their room from the name. An ally crest 8 wide and a clan crest 16 wide take 8 +
  // 16 + 2, which leaves 160 of the 186 units.
  const float taken =
      (crests.ally ? float(crests.ally->Width()) : 0) + (crests.clan ? float(crests.clan->Width()) + CrestGap : 0);
  name->Set(style::MaxWidth, NameplateFace::NameWidth - taken);
}

void NameplateView::SetSpeech(const std::string* line) {
  // A null line hides the bubble and leaves the old text in it.
  speech->Show(line);
  if (line) Write(speechText, *line);
}

void NameplateView::SetStoreSign(const WorldEntity& actor) {
  const int kind = actor.HasStoreSign() ? actor.operationType : StoreOperation::None;
  store->Show(kind != StoreOperation::None);
  // Stored before the return below, so closing a store is remembered too, and opening one of the
  // same kind again writes the header anew. The initial -1 makes the first store count as a
  // change.
  const bool changed = std::exchange(storeKind, kind) != kind;
  if (kind == StoreOperation::None) return;
  Write(storeText, actor.PrivateStoreTitle());
  if (!changed) return;
  Write(storeHeader, actor.HasWorkshop() ? L::T("Личная мастерская") : "<" + actor.PrivateStoreLabel() + ">");
  store->ToggleClass("buy", kind == StoreOperation::Buy);
  store->ToggleClass("workshop", actor.HasWorkshop());
}

}  // namespace orvessa
