/*
 * Keeps a horizontally scrolling strip of the player's effects and penalties up to date. A timer
 * compares the stores' combined revision with the one last shown and refills the strip only when
 * they differ. Between refills the icons count down by themselves.
 */
#include "hud/hero/effects_strip.h"

#include "hud/hero/effect_icon.h"
#include "state/combat/player_effects.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.25;

std::int64_t PlayerEffectsRevision(const WorldStores& stores) {
  // As neither part can fall, a change in one is never cancelled out by the other, and an equal
  // sum means that nothing changed.
  return stores.playerEffects.Revision() + stores.playerConditions.Revision();  // both only grow
}

// Returns the revision that the strip now shows.
std::int64_t Fill(const HudContext& c, ToolkitUI::Parent strip) {
  const WorldStores& stores = c.Stores();
  const std::int64_t revision = PlayerEffectsRevision(stores);
  EffectList effects = *stores.playerEffects.Effects();
  stores.playerConditions.AppendPenalties(effects);
  strip->Clear();
  EffectIcon::AddAll(c, strip, effects,
                     {.className = "player-effect",
                      .stale = [&stores, revision] { return PlayerEffectsRevision(stores) != revision; },
                      .dispel = true});
  strip->Show(!effects.empty());
  return revision;
}

}  // namespace

void BuildPlayerEffects(const HudContext& c, ToolkitUI::Parent hero) {
  const Ref<ScrollView> strip = hero->Add<ScrollView>(/*vertical=*/false, /*horizontal=*/true);
  strip->SetName("player-effects");
  strip->AddClass("player-effects");
  strip->SetBars(ScrollView::Bar::Hidden, ScrollView::Bar::Hidden);
  strip->Content()->Set(style::FlexDirection, FlexDirection::Row);
  // The first Fill runs while the callback is being created, so the strip has its icons at once,
  // not only after the first interval.
  strip->Every(RefreshSeconds, [&c, strip, shown = Fill(c, strip)]() mutable {
    if (shown != PlayerEffectsRevision(c.Stores())) shown = Fill(c, strip);
  });
}

}  // namespace orvessa
