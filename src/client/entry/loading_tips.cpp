/*
 * Reads the tip pack, shows one tip at a time and opens a card for tips that have more to tell.
 * Build loads the pack and creates the label, whose timer then fades and replaces the tip. The
 * current tip, the time it appeared and the open card are kept in the object, so a rebuilt screen
 * picks them up again. Build has to run before the other display steps, since they use the loaded
 * pack directly.
 */
#include "client/entry/loading_tips.h"

#include <algorithm>

#include "engine/render/texture.h"
#include "engine/resources.h"
#include "protocol/localization.h"
#include "runtime/json.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/resources.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

void Fields(auto& json, LoadingTips::Entry& entry) {
  json("lang", entry.lang);
  json("v", entry.v);
}

void Fields(auto& json, LoadingTips::More& more) {
  json("image", more.image);
  json("text", more.text);
}

void Fields(auto& json, LoadingTips::Tip& tip) {
  json("id", tip.id);
  json("text", tip.text);
  json("more", tip.more);
}

void Fields(auto& json, LoadingTips::Pack& pack) {
  json("seconds", pack.seconds);
  json("tips", pack.tips);
}

namespace {

constexpr double RotationTick = 0.1;
constexpr std::string_view Visible = "loading-tip--visible";

}  // namespace

const LoadingTips::Pack& LoadingTips::Load() {
  if (pack) return *pack;
  // Set before reading, so that a failure leaves an empty pack and later calls don't try again.
  pack = Pack();
  try {
    if (const std::optional<std::string> text = ReadTextResource("LoadingTips/tips")) pack = FromJson<Pack>(*text);
  } catch (const std::exception& error) {
    LogWarning("Loading tips unreadable: ", error.what());
  }
  // Also catches zero and negative times, which would change the tip on every tick.
  if (pack->seconds < FewestSeconds) pack->seconds = DefaultSeconds;
  return *pack;
}

std::string_view LoadingTips::Pick(std::span<const Entry> entries) {
  const std::string own = L::Language();
  // The player's language comes first, then English, then Russian; entries with empty text are
  // passed over. After these, the first entry with any text is used.
  for (const std::string_view language : {own.c_str(), "en", "ru"}) {
    for (const Entry& entry : entries)
      if (!entry.v.empty() && EqualsNoCase(entry.lang, language)) return entry.v;
  }
  const auto any = std::ranges::find_if(entries, [](const Entry& entry) { return !entry.v.empty(); });
  return any == entries.end() ? std::string_view() : any->v;
}

bool LoadingTips::HasMore(const Tip& tip) {
  return tip.more && (!tip.more->image.empty() || !Pick(tip.more->text).empty());
}

// Never shows the same tip twice in a row, unless it is the only one.
void LoadingTips::Next(int count) {
  // The offset runs from 1 to count - 1, so it can't lead back to the current tip: with 5 tips and
  // current 2, the candidates are 3, 4, 0 and 1.
  current = count > 1 && current >= 0 ? (current + 1 + RandomBelow(count - 1)) % count : RandomBelow(count);
  shownAt = engine.frame.now;
}

void LoadingTips::Build(const Ref<Element>& screen) {
  if (!screen || Load().tips.empty()) return;
  const Ref<Element> bar = ToolkitUI::Ignored(ToolkitUI::Box(screen, "loading-tip-bar"));
  bar->SetName("loading-tip");
  const Ref<Label> label = ToolkitUI::Text(bar, "", "loading-tip");
  label->SetName("loading-tip-text");
  // A tip whose time isn't over yet stays after a rebuild and appears without a fade; its age
  // still counts from shownAt.
  if (current >= 0 && engine.frame.now - shownAt < pack->seconds) {
    label->AddClass(Visible);
  } else {
    Next(int(pack->tips.size()));
    label->Next([label] { label->AddClass(Visible); });  // after its first styles are applied, so that it fades in
  }
  Show(label);
  // The index is read on the click, so the card belongs to the tip shown then, not to the one
  // shown when the label was built.
  label->On<PointerUp>([this, screen] { OpenMore(screen, pack->tips[current]); });
  label->Every(RotationTick, [this, label] { Rotate(label); }, RotationTick);
  if (opened) OpenMore(screen, *opened);
}

void LoadingTips::Rotate(const Ref<Label>& label) {
  const double age = engine.frame.now - shownAt;
  if (age >= pack->seconds) {
    Next(int(pack->tips.size()));
    Show(label);
    // The class was removed during the last 0.6 s, from 14.4 s on with the default time, so adding
    // it again fades the new text in.
    label->AddClass(Visible);
  } else if (age >= pack->seconds - Fade) {
    label->RemoveClass(Visible);
  }
}

void LoadingTips::Show(const Ref<Label>& label) {
  const Tip& tip = pack->tips[current];
  label->SetText(Pick(tip.text));
  label->ToggleClass("loading-tip--more", HasMore(tip));
  // Only tips with a card take clicks.
  label->SetPickable(HasMore(tip));
}

void LoadingTips::OpenMore(const Ref<Element>& screen, const Tip& tip) {
  if (!HasMore(tip)) return;
  // Removes a card that is already open, so that two never lie on top of each other.
  if (const Ref<Element> earlier = screen->Find("#loading-tip-more")) earlier->Remove();
  // Points into the pack, whose tips must therefore not change after loading.
  opened = &tip;
  const Ref<Element> shade = ToolkitUI::Box(screen, "loading-tip-more");
  shade->SetName("loading-tip-more");
  shade->On<PointerUp>([this, shade] {
    // Without this, the next rebuild would open the dismissed card again.
    CloseMore();
    shade->Remove();
  });
  const Ref<Element> card = ToolkitUI::Box(shade, "loading-tip-more-card");
  if (Texture* picture = tip.more->image.empty() ? nullptr : engine.resources.Picture(tip.more->image))
    card->Add<ui::Image>(Sprite{picture})->AddClass("loading-tip-more-image");
  if (const std::string_view text = Pick(tip.more->text); !text.empty())
    ToolkitUI::Text(card, text, "loading-tip-more-text");
}

}  // namespace orvessa
