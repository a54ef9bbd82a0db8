#include "hud/hero/hero_card.h"

#include <cmath>

#include "protocol/localization.h"
#include "runtime/format.h"
#include "session/client_state.h"
#include "session/game_session.h"
#include "ui/toolkit/character_stat_view.h"
#include "ui/toolkit/overlays/exp_ring.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.2, NoticeSeconds = 0.25;

// Rounded; nothing for what the server has not told yet.
struct Reading {
  std::optional<std::int64_t> current, maximum;

  bool operator==(const Reading&) const = default;
  std::string Text() const { return CharacterStatView::Number(current) + " / " + CharacterStatView::Number(maximum); }
  float Share() const { return current && maximum > 0 ? std::clamp(float(*current) / float(*maximum), 0.f, 1.f) : 0; }
};

std::optional<std::int64_t> Whole(double value, bool known) {
  if (!known) return std::nullopt;
  return std::llrint(value);
}

Reading Cp(const WorldEntity& hero) {
  return {Whole(hero.cp, hero.characterStats.currentCpKnown), Whole(hero.maxCp, hero.characterStats.maximumCpKnown)};
}

Reading Hp(const WorldEntity& hero) {
  return {Whole(hero.hp, hero.characterStats.currentHpKnown), Whole(hero.maxHp, hero.characterStats.maximumHpKnown)};
}

Reading Mp(const WorldEntity& hero) {
  return {Whole(hero.mp, hero.characterStats.currentMpKnown), Whole(hero.maxMp, hero.characterStats.maximumMpKnown)};
}

// Now, and then for as long as the element stands.
void Follow(const Ref<Element>& element, const WorldState& world, std::function<void(const WorldEntity&)> show) {
  const auto refresh = [&world, show = std::move(show)] {
    if (const WorldEntity* hero = world.Player()) show(*hero);
  };
  element->Every(RefreshSeconds, refresh);
  refresh();
}

void AddMeter(const Ref<Element>& parent, ToolkitUI& toolkit, const WorldState& world, const char* title,
              std::string_view classes, Reading (*read)(const WorldEntity&)) {
  const Ref<Element> meter = ToolkitUI::Meter(parent, title, 0, 0, classes);
  const auto shown = std::make_shared<std::optional<Reading>>();
  Follow(meter, world, [meter, read, shown](const WorldEntity& hero) {
    const Reading now = read(hero);
    if (std::exchange(*shown, now) == now) return;
    meter->Find("#fill")->Set(style::Width, Percent(now.Share() * 100));
    meter->Find<Label>("#value")->SetText(now.Text());
  });
  toolkit.Tip(meter, [title, shown] { return TooltipText{title, *shown ? (*shown)->Text() : std::string()}; });
}

}  // namespace

void BuildHeroCard(const Ref<Element>& parent, ToolkitUI& toolkit, const ClientState& client,
                   const std::function<void()>& selectSelf) {
  const WorldState& world = client.stores.world;
  const Ref<Element> card = ToolkitUI::Box(parent, "hero glass");
  ToolkitDecoration::Surface(card, "ornate");
  card->tooltip = L::T("Нажми на своё имя или HP, чтобы выбрать себя");
  card->On<Click>([selectSelf](Click& click) {
    if (!click.target->Closest<ui::Button>()) selectSelf();
  });

  const Ref<Element> header = ToolkitUI::Box(card, "row hero-header");
  const Ref<ui::Button> level = ToolkitUI::HudButton(
      header, "", selectSelf, {.classes = "hero-level", .hint = L::T("Уровень персонажа · Выбрать себя")});
  level->RemoveClass("dialog-action");
  const Ref<ExpRing> ring = level->Add<ExpRing>();
  ring->AddClass("hero-exp");
  const Ref<Label> name = ToolkitUI::Text(header, "", "hero-name");
  Follow(card, world, [level, ring, name](const WorldEntity& hero) {
    if (const std::string text = std::to_string(hero.level); level->Text() != text) level->SetText(text);
    if (name->Text() != hero.name) name->SetText(hero.name);
    if (const auto share = hero.characterStats.experienceFraction) ring->SetValue(float(*share));
  });
  AddMeter(header, toolkit, world, "CP", "cp hero-cp", Cp);
  AddMeter(card, toolkit, world, "HP", "hp hero-resource", Hp);
  AddMeter(card, toolkit, world, "MP", "mp hero-resource", Mp);
}

void BuildConnectionNotice(const Ref<Element>& layer, const ClientState& client) {
  const Ref<Label> label = ToolkitUI::Ignored(ToolkitUI::Text(layer, "", "connection-status"));
  label->SetName("connection-status");
  label->Show(false);
  label->Every(NoticeSeconds, [label, &client] {
    const std::string notice = client.session ? client.session->ConnectionNotice().value_or("") : "";
    if (label->Text() != notice) label->SetText(notice);
    label->Show(!notice.empty());
  });
}

}  // namespace orvessa
