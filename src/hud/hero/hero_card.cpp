#include "hud/hero/hero_card.h"

#include "hud/hud_targeting.h"
#include "protocol/localization.h"
#include "ui/toolkit/overlays/exp_ring.h"
#include "ui/toolkit/toolkit_decoration.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.2, NoticeSeconds = 0.25;

LiveMeter::Figure Whole(double value, bool known) {
  if (!known) return std::nullopt;
  return TruncateTo<std::int64_t>(RoundEven(value));
}

}  // namespace

Ref<Element> HeroCard::Build(ToolkitUI::Parent layer) {
  BuildConnectionNotice(layer);
  const auto selectSelf = [this] { targeting.SelectHudTarget(c.Stores().world.PlayerId()).Detach(); };
  const Ref<Element> card = ToolkitUI::Box(layer, "hero glass");
  ToolkitDecoration::Surface(card, "ornate");
  card->tooltip = L::T("Нажми на своё имя или HP, чтобы выбрать себя");
  card->On<Click>([selectSelf](Click& click) {
    if (!click.target->Closest<ui::Button>()) selectSelf();
  });

  const Ref<Element> header = ToolkitUI::Box(card, "row hero-header");
  level = ToolkitUI::HudButton(header, "", selectSelf,
                               {.classes = "hero-level", .hint = L::T("Уровень персонажа · Выбрать себя")});
  level->RemoveClass("dialog-action");
  experience = level->Add<ExpRing>();
  experience->AddClass("hero-exp");
  name = ToolkitUI::Text(header, "", "hero-name");
  if (!c.Player()) return card;
  AddMeter(cp, header, "CP", "cp hero-cp");
  AddMeter(hp, card, "HP", "hp hero-resource");
  AddMeter(mp, card, "MP", "mp hero-resource");
  card->Every(RefreshSeconds, [this] { Refresh(); });
  Refresh();
  return card;
}

void HeroCard::AddMeter(LiveMeter& meter, ToolkitUI::Parent parent, const char* title, std::string_view classes) const {
  meter = LiveMeter(parent, classes);
  c.Toolkit().Tip(meter.Bar(), [title, &meter] { return TooltipText{title, meter.Figures()}; });
}

void HeroCard::Refresh() {
  const WorldEntity* hero = c.Player();
  if (!hero) return;
  const CharacterStatsState& stats = hero->characterStats;
  level->SetText(Concat(hero->level));
  name->SetText(hero->name);
  if (stats.experienceFraction) experience->SetValue(float(*stats.experienceFraction));
  cp.Show(Whole(hero->cp, stats.currentCpKnown), Whole(hero->maxCp, stats.maximumCpKnown), "CP");
  hp.Show(Whole(hero->hp, stats.currentHpKnown), Whole(hero->maxHp, stats.maximumHpKnown));
  mp.Show(Whole(hero->mp, stats.currentMpKnown), Whole(hero->maxMp, stats.maximumMpKnown));
}

void HeroCard::BuildConnectionNotice(ToolkitUI::Parent layer) const {
  const Ref<Label> label = ToolkitUI::Ignored(ToolkitUI::Text(layer, "", "connection-status"));
  label->SetName("connection-status");
  label->Show(false);
  label->Every(NoticeSeconds, [label, &client = c.client] {
    const std::string notice = client.session ? client.session->ConnectionNotice().value_or("") : "";
    label->SetText(notice);
    label->Show(!notice.empty());
  });
}

}  // namespace orvessa
