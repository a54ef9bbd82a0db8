/*
 * Shows timed texts over the world: announcements and messages kept by the chat, and hints kept
 * here. Each frame it rebuilds the labels of a list whose revision has changed, then sets the
 * opacity of the labels from the time their lines have left. Hidden frames skip this work; the
 * revisions bring the labels up to date when the layer returns.
 */
#include "hud/status/screen_messages.h"

#include "hud/arrangement/hud_geometry.h"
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

}  // namespace

// The layer is declared before the three groups in the class, so it exists when they are added to
// it.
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
  layer->ToggleClass("over-window", c.ui.open.CoversWorld());
  Follow(announcements, shownAnnouncements, /*areAnnouncements=*/true);
  Follow(messages, shownMessages, /*areAnnouncements=*/false);
  // Only the hint list belongs to this class; the other two are read through const references, and
  // nothing here expires them.
  hint.Expire(c.Now());
  Follow(hint, shownHint, /*areAnnouncements=*/false);
  if (!announcements.Lines().empty()) bottom->Set(style::Bottom, ScreenAnnouncementBottom());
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
      const Ref<Label> label = shown.labels.emplace_back(ToolkitUI::Ignored(
          ToolkitUI::Text(group, line.text, areAnnouncements ? "screen-announcement" : "screen-message")));
      if (areAnnouncements)
        label->Set(style::TextColor, line.color);
      else
        label->ToggleClass("screen-message-small", line.small);
    }
  }
  // Full until 0.8 seconds are left, then falling evenly: 0.4 seconds left give 0.5, and a line
  // past its time gives 0.
  for (std::size_t i = 0; i < shown.labels.size(); ++i)
    shown.labels[i]->Set(style::Opacity, float(Clamp((list.Lines()[i].until - c.Now()) / FadeSeconds, 0, 1)));
}

// Returns the distance of the announcements from the bottom, which stays the same while a window hides the HUD.
float ScreenMessages::ScreenAnnouncementBottom() {
  constexpr float Gap = 6, ShareWithoutBlocks = 0.28f;
  const float height = LaidOut(c.document.safe).height;
  float highest = height;
  // The highest block decides: with a height of 400 and a top edge at 300 the announcements stand
  // at 400 - 300 + 6 = 106.
  for (const std::string_view selector : {".shortcut-stack", "#auto-supplies-bar", "#hud-loot"}) {
    const Rect block = SeenIn(c.document.safe, FindBlock(c.document.hud, selector));
    if (!block.IsEmpty()) highest = std::min(highest, block.y);
  }
  // With no block found the last distance is kept; before there has been one, 28% of the height is
  // used, 112 of 400.
  if (highest < height) lastBottom = height - highest + Gap;
  return lastBottom > 0 ? lastBottom : RoundEven(height * ShareWithoutBlocks);
}

}  // namespace orvessa
