/*
 * Builds the card of one chosen actor and keeps it up to date. The constructor settles what kind
 * of actor it is, builds the header, the health or clan line and the options, and then starts two
 * timers. Both the refresh and the handlers look the actor up again through Current, which gives
 * null once another target is chosen, so a card does not start showing a different actor. The
 * shown values remember what is on display, so that unchanged data causes no new writes to the
 * interface.
 */
#include "hud/combat/target_card.h"

#include "engine/ui/subject.h"
#include "hud/combat/target_con_color.h"
#include "hud/combat/target_social_options.h"
#include "protocol/localization.h"
#include "runtime/text_numbers.h"
#include "session/senders/social_senders.h"
#include "settings/sound/game_audio_settings.h"
#include "state/combat/combat_store.h"
#include "state/friends/social_store.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/toolkit/toolkit_check_mark.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "windows/game_windows.h"
#include "windows/npc/npc_info_window.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.2, FollowSeconds = 0.5;
constexpr std::size_t MaximumClanRequests = 64;

// Death overrides the stored hp, so a corpse shows an empty bar whatever number the actor still
// carries.
double HealthOf(const WorldEntity& actor) { return actor.dead ? 0 : actor.hp; }

// Takes target level minus player level. Level 20 against 35 gives -15, which is above none of the
// band limits, so the band is MuchWeaker and gets the lighter blue.
Color NameColor(int targetMinusPlayer) {
  using enum TargetConColor::Band;
  const TargetConColor::Band band = TargetConColor::For(targetMinusPlayer);
  // That band's dark blue is unreadable on the glass of the card.
  return band == MuchWeaker ? TargetConColor::Rgb(116, 159, 221) : TargetConColor::ColorOf(band);
}

// Ends the click here. Without it a click on an option would rise to the card's own handler and
// open the monster window as well.
void KeepClicks(const Ref<Element>& element) {
  element->On<Click>([](Click& click) { click.Stop(); });
}

}  // namespace

TargetCard::TargetCard(CombatContext& context, const WorldEntity& target)
    : c(context),
      id(target.objectId),
      monster(target.isNpc && target.attackable && !target.door),
      playerTarget(!target.isNpc && !target.door),
      root(ToolkitUI::Box(c.document.hud, "target glass")) {
  root->SetName("hud-target");
  // The card lies below the menu, which may be open.
  if (const Ref<GlobalMenuBar> menu = c.document.hud->Find<GlobalMenuBar>()) root->MoveTo(menu->Index());
  SetSubject(root, Concat(id));
  ToolkitDecoration::Surface(root, "ornate");
  c.hud.ArrangeWith(root);
  std::string title = c.NameOf(target);
  if (title.empty()) title = L::T("Цель");
  BuildHeader(title);
  BuildHealth(target, title);
  BuildOptions();
  // The pointer comparison leaves out the player's own character. The name must be known because
  // whispers, invitations and blocking address the other player by name.
  if (playerTarget && &target != c.Player() && !target.name.empty()) BuildTargetSocialOptions(c, options, target);
  if (monster) {
    const int ownLevel = c.Player() ? c.Player()->level : 0;
    // The difference is player minus target as of the selection, so the level is worked out once:
    // own level 40 and difference -3 give 43. If the player gains a level later, only the colour
    // has to follow.
    targetLevel = TargetConColor::TargetLevel(ownLevel, c.client.stores.combat->target.LevelDifference());
    root->AddClass("hud-target-info");
    root->On<Click>([this](Click& click) { OpenMonsterInfo(click); });
  }

  // Uses the menu button and the options box, so it must come after the builders. The fold state
  // lives in the context, so a new card opens the way the last one was left.
  Unfold(c.targetOptionsOpen);
  ShowFarmLock();
  Refresh();
  // The direct calls above fill the card during construction, so its first look does not depend on
  // when the timers first run.
  root->Every(FollowSeconds, [this] { ShowFarmLock(); });
  root->Every(RefreshSeconds, [this] { Refresh(); });
}

void TargetCard::BuildHeader(const std::string& title) {
  const Ref<Element> row = ToolkitUI::Box(root, "row");
  name = ToolkitUI::Text(row, title, "grow");
  name->SetName("hud-target-name");
  menu = ToolkitUI::HudButton(
      row, "", [this] { Unfold(!c.targetOptionsOpen); },
      {.name = "hud-target-menu", .classes = "hud-target-close hud-target-menu", .glyph = "chevron-down"});
  // Checking Current keeps an outdated card from clearing a target chosen after it.
  const auto drop = [this] {
    if (Current()) c.combat.Clear();
  };
  clear = ToolkitUI::HudButton(
      row, "", drop,
      {.name = "hud-target-clear", .classes = "hud-target-close", .glyph = "close", .hint = L::T("Снять цель")});
}

// A player target gets only the clan label, and the meter stays null. Refresh must therefore
// branch on the same flag and never call ShowHealth for such a card.
void TargetCard::BuildHealth(const WorldEntity& target, const std::string& title) {
  if (playerTarget) {
    clan = ToolkitUI::Text(root, "", "hud-target-clan");
    clan->Show(false);
    return;
  }
  const Ref<Element> health = ToolkitUI::Box(root);
  health->SetName("hud-target-health");
  shownHp = HealthOf(target);
  shownMaximum = target.maxHp;
  meter = ToolkitUI::Meter(health, "HP", shownHp, shownMaximum, "hp");
  unavailableHp = ToolkitUI::Text(health, L::T("HP неизвестно"), "hud-target-unknown");
  if (monster) return;
  // Reads the actor's present health each time it is called, so the tip may be ahead of the bar,
  // which ShowHealth holds back while a blow is pending.
  c.document.toolkit.Tip(health, [this, title]() -> TooltipText {
    const WorldEntity* actor = Current();
    if (!actor) return {title, ""};
    if (actor->maxHp <= 0) return {title, L::T("HP неизвестно")};
    return {title, Concat("HP ", std::llround(HealthOf(*actor)), " / ", std::llround(actor->maxHp))};
  });
}

void TargetCard::BuildOptions() {
  options = ToolkitUI::Box(root, "hud-target-options");
  options->SetName("hud-target-options");
  KeepClicks(options);
  closeRow = AddOption("hud-target-close-on-kill", L::T("Закрыть если убит"), CombatInteraction::CloseTargetOnKill);
  autoRow = AddOption("hud-target-auto-next", L::T("Автотаргет"), CombatInteraction::AutoTargetNext);
}

// The whole row is the switch.
Ref<Element> TargetCard::AddOption(std::string_view optionName, std::string_view text, const StoredFlag& flag) {
  const Ref<Element> row = ToolkitUI::Box(options, "row hud-target-option");
  const Ref<Toggle> toggle = row->Add<Toggle>();
  toggle->SetName(optionName);
  toggle->AddClass("settings-toggle");
  toggle->SetSilently(flag());
  ToolkitCheckMark::Attach(toggle);
  // Presses pass through the parts of the toggle to the row, whose handler does the switching.
  for (const Ref<Element>& part : toggle->FindAll()) part->SetPickable(false);
  ToolkitUI::Ignored(ToolkitUI::Text(row, text, "grow hud-target-option-text"));
  // The flag is captured by reference and must outlive the row. Reading it back after Set makes
  // the toggle show the value actually held.
  row->On<Click>([toggle, &flag] {
    GameAudioSettings::Click();
    flag.Set(!flag());
    toggle->SetSilently(flag());
  });
  return row;
}

void TargetCard::OpenMonsterInfo(Click& click) {
  const WorldEntity* target = Current();
  // A click inside a button belongs to that button, so clearing the target or unfolding the
  // options does not open the window too.
  if (!target || !c.Player() || click.target->Closest<ui::Button>()) return;
  GameAudioSettings::Click();
  c.windows.Get<NpcInfoWindow>().ShowNpcInfo(*target, c.Player()->position);
  c.ui.toolkitDirty = true;
  click.Stop();
}

void TargetCard::Refresh() {
  const WorldEntity* target = Current();
  clear->SetEnabled(target);
  // Once the target is gone, only the clear button changes; name, clan and health keep their last
  // look.
  if (!target) return;
  if (monster) ColorName();
  if (playerTarget) {
    ShowClan(target->clanId);
  } else {
    ShowHealth(*target);
  }
}

void TargetCard::Unfold(bool open) {
  c.targetOptionsOpen = open;
  options->Show(open);
  menu->ToggleClass("open", open);
  menu->tooltip = open ? L::T("Скрыть настройки цели") : L::T("Настройки цели");
}

void TargetCard::ShowFarmLock() {
  const bool farming = c.combat.AutoFarmRunning();
  // An empty optional equals neither true nor false, so the first call always passes this line.
  // Later calls stop here until the farming state flips.
  if (std::exchange(shownFarm, farming) == farming) return;
  closeRow->SetEnabled(!farming);
  autoRow->SetEnabled(!farming);
  closeRow->tooltip = farming ? L::T("Отключено, пока работает автофарм") : "";
  autoRow->tooltip =
      farming ? closeRow->tooltip : L::T("Сам выбирать следующего монстра. При автофарме не используется");
}

void TargetCard::ColorName() {
  const int level = c.Player() ? c.Player()->level : 0;
  // An unknown level returns before the exchange and is not remembered, so the colour is set as
  // soon as a real level arrives.
  if (level < 1 || std::exchange(shownPlayerLevel, level) == level) return;
  // With a target of level 43, a player of level 40 sees a difference of 3, SlightlyStronger; on
  // reaching 41 the difference is 2 and the band becomes Even.
  name->Set(style::TextColor, NameColor(targetLevel - level));
  name->tooltip = L::T("Уровень цели: ") + std::to_string(targetLevel);
}

void TargetCard::ShowClan(int clanId) {
  // Null means the name is not known yet and may be asked for. An empty name counts as known: the
  // label stays hidden and no request is made.
  const std::string* known = clanId > 0 ? c.client.stores.social.PledgeName(clanId) : nullptr;
  clan->Show(known && !known->empty());
  if (known) {
    if (clan->Text() != *known) clan->SetText(*known);
  } else if (clanId > 0 && c.Entered() && c.pledgeNameRequests.size() < MaximumClanRequests &&
             c.pledgeNameRequests.insert(clanId).second) {
    // The insertion is the last condition, so an id is marked as requested only when the request
    // really goes out, and the refreshes that follow do not ask again.
    senders::RequestPledgeInfo(*c.client.session, clanId).Detach();
  }
}

void TargetCard::ShowHealth(const WorldEntity& target) {
  const bool known = target.maxHp > 0 && (!target.door || target.door->showHp);
  meter->Show(known);
  unavailableHp->Show(!known);
  // The bar drops only when the blow is seen to land.
  if (!known || (target.combatVisuals && target.combatVisuals->ImpactPending(c.Now()))) return;
  // Compares with what the bar shows, not with the previous refresh, so a change held back by a
  // pending blow is caught up later.
  if (shownHp == HealthOf(target) && shownMaximum == target.maxHp) return;
  shownHp = HealthOf(target);
  shownMaximum = target.maxHp;
  ToolkitUI::SetMeter(meter, "HP", shownHp, shownMaximum);
}

void BuildDemoTarget(const HudContext& c) {
  const Ref<Element> card = ToolkitUI::Box(c.document.hud, "target glass hud-demo");
  ToolkitDecoration::Surface(card, "ornate");
  ToolkitUI::Text(ToolkitUI::Box(card, "row"), L::T("Цель (пример)"), "grow");
  ToolkitUI::Meter(ToolkitUI::Box(card), "HP", 6500, 10000, "hp");
}

}  // namespace orvessa
