/*
 * Shows one effect as an icon that follows its remaining time, and opens a card with its details
 * when pressed. Refresh runs on a timer and hides the icon when the effect ends. Press opens the
 * card through the toolkit, which calls back for the footer and the picture. The footer then has a
 * timer of its own that updates the time and closes the card once the effect is stale or over.
 * `pointer` is the finger that holds the icon, and `footer` tells whether its card is still
 * displayed.
 */
#include "hud/hero/effect_icon.h"

#include "data/tables/skill_tables.h"
#include "protocol/localization.h"
#include "session/senders/action_senders.h"
#include "windows/game_windows.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.25;
constexpr int Minute = 60, Hour = 3600;
constexpr float PressSlop = 8;

std::string PenaltyText(const PlayerEffect& effect, const PlayerConditionsStore& conditions) {
  if (effect.skillId == PlayerConditionsStore::WeightPenaltySkill) return L::F("Перегруз · степень {0}", effect.level);
  std::string text = L::T("Штраф за грейд");
  if (conditions.WeaponGradePenalty()) text += L::T(" · оружие");
  if (conditions.ArmorGradePenalty() > 0) text += L::F(" · броня {0}/4", conditions.ArmorGradePenalty());
  return text;
}

}  // namespace

void EffectIcon::AddAll(const HudContext& context, ToolkitUI::Parent strip, const EffectList& effects,
                        const EffectIconOptions& options) {
  // Goes through the list twice, so the effects keep their order within each group.
  for (const bool debuffs : {false, true}) {
    for (const PlayerEffect& effect : effects) {
      if ((effect.isCondition || DebuffSkillCatalog::IsDebuff(effect.skillId)) == debuffs)
        strip->Add<EffectIcon>(context, effect, debuffs, options);
    }
  }
}

std::string EffectIcon::EffectTime(int seconds) {
  // Negative means no time limit and zero means that the effect is over; Refresh and Press rely on
  // the same distinction. 3725 seconds read as 1 hour, 2 minutes and 5 seconds.
  if (seconds < 0) return L::T("Без ограничения времени");
  if (seconds == 0) return L::T("Эффект завершён");
  if (seconds < Hour) return L::F("Осталось: {0} мин {1} сек", seconds / Minute, seconds % Minute);
  return L::F("Осталось: {0} ч {1} мин {2} сек", seconds / Hour, seconds % Hour / Minute, seconds % Minute);
}

EffectIcon::EffectIcon(const HudContext& context, const PlayerEffect& effect, bool debuff, EffectIconOptions given)
    : c(context), effect(effect), debuff(debuff), options(std::move(given)) {
  SetName(Concat(options.className, '-', effect.skillId));
  AddClass(options.className);
  if (debuff) AddClass(options.className + "-debuff");
  AddPicture(this);
  countdown = ToolkitUI::Ignored(ToolkitUI::Text(this, "", "player-effect-countdown"));
  countdown->SetName("player-effect-countdown");

  On<PointerDown>([this](PointerDown& press) { Press(press); }, Phase::TrickleDown);
  On<PointerMove>([this](PointerMove& move) {
    // Moving further than PressSlop is taken as a drag, not a press, so the card closes. Other
    // pointers are ignored.
    if (move.pointer == pointer && glm::distance(move.position, pressedAt) > PressSlop) CloseCard();
  });
  On<PointerUp>([this](PointerUp& release) {
    // Lifting the finger frees the icon for the next press but leaves the card open.
    if (release.pointer == pointer) pointer = -1;
  });
  On<PointerCancel>([this](PointerCancel& cancel) {
    if (cancel.pointer == pointer) CloseCard();
  });
  On<Detached>([this] { CloseCard(); });
  Every(RefreshSeconds, [this] { Refresh(); });
  Refresh();
}

void EffectIcon::AddPicture(ToolkitUI::Parent parent) const {
  c.windows.slot.items.Picture(parent, IconKey::Skill(effect.skillId, effect.level, effect.subLevel), "effect-picture");
}

void EffectIcon::Refresh() {
  const int seconds = Remaining();
  Show(seconds != 0);
  // Only 1 to 59 seconds are written out. Longer and unlimited effects show the picture alone.
  countdown->SetText(seconds > 0 && seconds < Minute ? Concat(seconds) : "");
}

void EffectIcon::Press(const PointerDown& press) {
  // Ignores a second finger while one is held, buttons other than the first, and effects that the
  // store has replaced or that have ended.
  if (pointer >= 0 || press.button != 0 || options.stale() || Remaining() == 0) return;
  pointer = press.pointer;
  pressedAt = press.position;
  ItemViews& items = c.windows.slot.items;
  std::string text = options.owner.empty() ? StatusLine() : Concat(options.owner, '\n', StatusLine());
  if (const auto about = items.tooltips.SkillDescription(effect.skillId, effect.level, effect.subLevel); !about.empty())
    text += '\n' + about;
  c.Toolkit().ShowTooltip(items.labels.Skill(effect.skillId, effect.level, effect.subLevel), text, this,
                          {.footer = [this](Ref<Element> box) { BuildFooter(box); },
                           .icon = [this](Ref<Element> box) { AddPicture(box); }});
}

std::string EffectIcon::StatusLine() const {
  if (effect.isCondition) return PenaltyText(effect, c.Stores().playerConditions);
  return debuff ? L::F("Дебафф · ур. {0}", effect.level) : L::F("Активный эффект · ур. {0}", effect.level);
}

// The card may outlive its icon by a moment, so its callbacks hold the icon by a Ref or not at all.
void EffectIcon::BuildFooter(ToolkitUI::Parent box) {
  footer = box;
  const Ref<Label> time = ToolkitUI::Text(box, EffectTime(Remaining()), "effect-time");
  time->Every(RefreshSeconds, [time, icon = Ref<EffectIcon>(this)] {
    if (!icon) return;
    // Checked here as well as in the icon, because the card must not go on describing an effect
    // that has been replaced or has run out.
    if (icon->options.stale() || !icon->c.Entered() || icon->Remaining() == 0) return icon->CloseCard();
    time->SetText(EffectTime(icon->Remaining()));
  });
  if (debuff || !options.dispel) return;
  // Captures the context and a copy of the effect instead of `this`, because the icon may be gone
  // by the time the button is used. Without a session or player there is nothing to send, and the
  // task is reported as done.
  const auto dispel = [&c = c, effect = effect] {
    c.Toolkit().HideTooltip();
    if (!c.Session() || !c.Player()) return Task<bool>::Done(true);
    return senders::Dispel(*c.Session(), c.Player()->objectId, effect);
  };
  c.Toolkit().HudRequest(box, L::T("Отменить бафф"), dispel,
                         {.name = "player-effect-dispel", .kind = ButtonKind::Weighty, .classes = "effect-dispel"});
}

void EffectIcon::CloseCard() {
  pointer = -1;
  // The footer is still in a panel only while this icon's card is displayed, so an icon does not
  // hide a card that has replaced its own. Taking it out of the field first makes a repeated call
  // harmless.
  if (const Ref<Element> shown = std::exchange(footer, {}); shown && shown->GetPanel()) c.Toolkit().HideTooltip();
}

}  // namespace orvessa
