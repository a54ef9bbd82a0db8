#include "hud/status/screen_messages.h"

#include "hud/arrangement/hud_geometry.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/interrupted_typing.h"
#include "windows/chat/chat_lines.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr double FadeSeconds = 0.8, HintSeconds = 3;

Ref<Element> AddGroup(ToolkitUI::Parent layer, std::string_view name, std::string_view classes = {}) {
  const Ref<Element> group = ToolkitUI::Ignored(ToolkitUI::Box(layer, name));
  group->SetName(name);
  group->AddClass(classes);
  return group;
}

// Returns the widest part of a window's header that holds neither text nor a button, from edge to edge of the safe
// area. Empty when no window's header reaches into the top `rowHeight` units.
Rect FreeInHeader(const InterfaceDocument& document, float rowHeight) {
  Ref<Element> header;
  for (const Ref<Element>& layer : {document.screen, document.modal}) {
    for (int i = 0; i < layer->Count(); ++i) {
      if (const Ref<Element> next = layer->Child(i)->Find(".modal-header"); !LaidOut(next).IsEmpty()) header = next;
    }
  }
  const Rect row = SeenIn(document.safe, header);
  if (row.IsEmpty() || row.y > rowHeight) return {};

  std::vector<std::pair<float, float>> taken{{LaidOut(document.safe).width, INFINITY}};
  for (const Ref<TextElement>& part : header->FindAll<TextElement>()) {
    const Rect seen = SeenIn(document.safe, part);
    if (seen.IsEmpty()) continue;
    const float width =
        dynamic_cast<Button*>(part.Get()) ? seen.width : std::min(seen.width, part->Measure(part->Text()).x);
    if (width > 0) taken.emplace_back(seen.x, seen.x + width);
  }
  std::ranges::sort(taken);
  Rect widest{0, row.y, 0, row.height};
  float free = 0;
  for (const auto& [from, to] : taken) {
    if (from - free > widest.width) widest.x = free, widest.width = from - free;
    free = std::max(free, to);
  }
  return widest;
}

}  // namespace

ScreenMessages::ScreenMessages(const HudContext& context)
    : c(context),
      announcements(c.windows.Get<ChatLines>().ScreenAnnouncements()),
      messages(c.windows.Get<ChatLines>().ScreenMessages()),
      layer(AddGroup(c.document.safe, "screen-texts", "layer")),
      bottom(AddGroup(layer, "screen-announcements")),
      top(AddGroup(layer, "screen-messages-top", "screen-messages")),
      middle(AddGroup(layer, "screen-messages-middle", "screen-messages")) {
  layer->MoveTo(c.document.tooltips->Index());
}

void ScreenMessages::Update() {
  const bool visible = c.client.InWorld() && !c.hud.Editing() && !c.client.reconnecting;
  layer->Show(visible);
  if (!visible) return;
  // On a phone the open menu lies across the middle as well.
  const bool overMenu = !messages.Lines().empty() && c.document.hud->Find(".global-menu-button.open");
  layer->ToggleClass("over-window", overMenu || c.ui.open.CoversWorld());
  layer->ToggleClass("over-content", c.ui.open.CoversWorld());
  if (!messages.Lines().empty()) {
    KeepOffHeaders();
    KeepOffCards();
  }
  Follow(announcements, shownAnnouncements, /*areAnnouncements=*/true);
  Follow(messages, shownMessages, /*areAnnouncements=*/false);
  hint.Expire(c.Now());
  Follow(hint, shownHint, /*areAnnouncements=*/false);
  if (!announcements.Lines().empty()) bottom->Set(style::Bottom, ScreenAnnouncementBottom());
}

// If there is no room above a window, puts the messages between the texts and buttons of its header, or beside it.
void ScreenMessages::KeepOffHeaders() {
  constexpr float Above = 36, Inset = 8, Narrowest = 160;
  const Rect free = c.ui.open.CoversWorld() ? FreeInHeader(c.document, Above) : Rect{};
  if (std::exchange(besideHeader, free) == free) return;
  if (free.width < Narrowest) {
    top->Unset(style::Left).Unset(style::Right).Unset(style::Top);
    return;
  }
  const float right = LaidOut(c.document.safe).width - free.MaxX();
  top->Set(style::Left, free.x + Inset).Set(style::Right, right + Inset).Set(style::Top, free.y + Inset);
}

// Moves the messages below the cards of the target and of a duel, so that their buttons stay visible. On a phone there
// is no room below an unfolded card.
void ScreenMessages::KeepOffCards() {
  constexpr float Gap = 4, LowestShare = 0.6f, OneLine = 24;
  const Rect place = top->LayoutRect();
  const float usual = place.y - belowCards, height = std::max(place.height, OneLine);
  float free = usual;
  for (const std::string_view name : {"#hud-target", "#hud-duel"}) {
    const Rect card = SeenIn(c.document.safe, FindBlock(c.document.hud, name));
    if (card.y < free + height && card.MaxY() > free && card.x < place.MaxX() && card.MaxX() > place.x)
      free = card.MaxY() + Gap;
  }
  const bool hasRoom = !layer->HasClass("over-window") && free < LaidOut(c.document.safe).height * LowestShare;
  const float now = hasRoom ? free - usual : 0;
  if (std::exchange(belowCards, now) != now) top->Set(style::MarginTop, now);
}

void ScreenMessages::ShowHint(std::string text) {
  ScreenText line;
  line.text = std::move(text);
  line.until = c.Now() + HintSeconds;
  line.group = ScreenMessageGroup::Middle;
  line.small = true;
  hint.Push(std::move(line), c.Now());
}

void ScreenMessages::Follow(const ScreenTextList& list, Shown& shown, bool areAnnouncements) const {
  if (std::exchange(shown.revision, list.Revision()) != list.Revision()) {
    for (const Ref<Label>& label : std::exchange(shown.labels, {})) label->Remove();
    for (const ScreenText& line : list.Lines()) {
      const Ref<Element>& group = areAnnouncements ? bottom : line.group == ScreenMessageGroup::Top ? top : middle;
      const Ref<Label> label = shown.labels.emplace_back(
          ToolkitUI::Text(group, line.text, areAnnouncements ? "screen-announcement" : "screen-message"));
      if (line.answer) {
        label->AddClass("screen-question");
        SetWeight(label, Weight::Weighty);  // it may appear where the player is about to press
        label->On<Click>(line.answer);
        TypeOnAfterPress(label);
        ToolkitUI::Ignored(ToolkitUI::Box(label, "screen-question-time"));
      } else {
        ToolkitUI::Ignored(label);
      }
      if (areAnnouncements)
        label->Set(style::TextColor, line.color);
      else
        label->ToggleClass("screen-message-small", line.small);
    }
  }
  for (std::size_t i = 0; i < shown.labels.size(); ++i) {
    const double left = list.Lines()[i].until - c.Now();
    shown.labels[i]->Set(style::Opacity, float(Clamp(left / FadeSeconds, 0, 1)));
    // A bar between the corners, which shrinks in steps, because each one lays out the text anew.
    if (const Ref<Element> time = shown.labels[i]->Find(".screen-question-time"))
      time->Set(style::Width, Percent(float(std::ceil(left * 4) / 4 / ChatLines::QuestionSeconds * 94)));
  }
}

// Returns the distance of the announcements from the bottom, which stays the same while a window hides the HUD.
float ScreenMessages::ScreenAnnouncementBottom() {
  constexpr float Gap = 6, ShareWithoutBlocks = 0.28f;
  const float height = LaidOut(c.document.safe).height;
  float highest = height;
  for (const std::string_view selector : {".shortcut-stack", "#auto-supplies-bar", "#hud-loot"}) {
    const Rect block = SeenIn(c.document.safe, FindBlock(c.document.hud, selector));
    if (!block.IsEmpty()) highest = std::min(highest, block.y);
  }
  if (highest < height) lastBottom = height - highest + Gap;
  return lastBottom > 0 ? lastBottom : RoundEven(height * ShareWithoutBlocks);
}

}  // namespace orvessa
