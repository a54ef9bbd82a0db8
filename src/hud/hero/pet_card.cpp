#include "hud/hero/pet_card.h"

#include "data/catalog/display_data_provider.h"
#include "data/labels/entity_names.h"
#include "data/tables/action_catalog.h"
#include "hud/actions/action_buttons.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_targeting.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.2;
constexpr int MostSkills = 4, Permille = 1000;

}  // namespace

const PetInfo* PetCard::Pet() const {
  const PetStore& pet = c.Stores().world.pet;
  return pet.Active() ? pet.Info().get() : nullptr;
}

std::string PetCard::OwnSummonName() const {
  const PetInfo* pet = Pet();
  if (!pet) return L::T("Питомец");
  if (!pet->name.empty()) return pet->name;
  const WorldEntity* actor = c.Stores().world.Find(pet->objectId);
  if (std::string ofKind = actor ? ContentEntityName(*actor) : ""; !ofKind.empty()) return ofKind;
  return pet->IsPet() ? L::T("Питомец") : L::T("Слуга");
}

void PetCard::BuildPetHud(ToolkitUI::Parent hero) {
  root = ToolkitUI::Box(hero, "hud-pet");
  root->SetName("hud-pet");
  const Ref<Element> header = ToolkitUI::Box(root, "row hud-pet-header");
  name = c.Toolkit().HudRequest(
      header, "", [this] { return SelectOwnSummon(); },
      {.name = "hud-pet-name", .classes = "hud-pet-name", .hint = L::T("Выбрать питомца · ещё раз — окно питомца")});
  const auto fold = [this] {
    PetCardCollapsed.Set(!PetCardCollapsed());
    ShowFolded();
  };
  toggle = ToolkitUI::HudButton(header, "", fold,
                                {.name = "hud-pet-toggle", .classes = "hud-pet-toggle", .glyph = "chevron-down"});
  name->RemoveClass("dialog-action");
  toggle->RemoveClass("dialog-action");

  body = ToolkitUI::Box(root, "hud-pet-body");
  const Ref<Element> life = ToolkitUI::Box(body, "row hud-pet-meters hud-pet-life");
  const Ref<Element> growth = ToolkitUI::Box(body, "row hud-pet-meters hud-pet-growth");
  hp = LiveMeter(life, "hp hud-pet-hp");
  mp = LiveMeter(life, "mp");
  fed = LiveMeter(growth, "hud-pet-fed");
  experience = LiveMeter(growth, "hud-pet-exp");
  // These two bars are too thin for text, so their values are shown in a tooltip.
  for (const Ref<Element>& bar : {fed.Bar(), experience.Bar()})
    c.Toolkit().Tip(bar, [this, bar] { return TooltipText{OwnSummonName(), bar->Find<Label>("#value")->Text()}; });
  controls = ToolkitUI::Box(body, "row hud-pet-controls");

  controlsShown = -1;
  ShowFolded();
  root->Every(RefreshSeconds, [this] { RefreshPetHud(); });
  RefreshPetHud();
}

void PetCard::ShowFolded() const {
  const bool folded = PetCardCollapsed();
  body->Show(!folded);
  root->ToggleClass("collapsed", folded);
  toggle->ToggleClass("open", !folded);
  toggle->tooltip = folded ? L::T("Показать полосы и кнопки питомца") : L::T("Свернуть карточку питомца");
}

void PetCard::RefreshPetHud() {
  const WorldState& world = c.Stores().world;
  const PetInfo* pet = Pet();
  const bool shown = pet && world.pet.OwnerId() == world.PlayerId() && !(c.Player() && c.Player()->Mounted());
  root->Show(shown);
  if (!shown) return;

  controlsKey.Add(pet->objectId, pet->templateId, c.Stores().inventorySkills.BasicActions(),
                  world.Find(pet->objectId) != nullptr);
  if (const std::int64_t key = controlsKey.Finish(); std::exchange(controlsShown, key) != key) {
    RebuildPetHudControls(*pet);
    revisionShown = -1;
  }
  // The catalog may deliver the companion's name later.
  const auto names = MobileDisplayOverlay::Current();
  const int namesNow = names ? names->Revision() : 0;
  const bool renamed = std::exchange(namesShown, namesNow) != namesNow;
  if (std::exchange(revisionShown, world.pet.Revision()) != world.pet.Revision() || renamed) ShowFigures(*pet);
  shots.SyncBeastShots(*pet);
}

void PetCard::ShowFigures(const PetInfo& pet) {
  name->SetText(Concat(OwnSummonName(), " · ", pet.level, pet.dead ? L::T(" · мёртв") : ""));
  hp.Show(pet.hp, pet.maxHp, "HP");
  mp.Show(pet.mp, pet.maxMp, "MP");
  fed.Show(std::max(0, pet.currentFed), pet.maximumFed, pet.IsPet() ? L::T("Сытость") : L::T("Время"));
  fed.Bar()->Show(pet.maximumFed >= 1);
  const double span = double(pet.nextLevelExperience) - double(pet.levelExperience);
  const bool grows = pet.IsPet() && span >= 1;
  experience.Bar()->Show(grows);
  if (grows) {
    const double gained = double(pet.experience) - double(pet.levelExperience);
    experience.Show(TruncateTo<int>(Clamp(gained * Permille / span, 0, Permille)), Permille, L::T("Опыт"));
  }
  attack->SetEnabled(!pet.dead && !SummonActionCatalog::Passive(pet.templateId));
}

void PetCard::RebuildPetHudControls(const PetInfo& pet) {
  controls->Clear();
  for (const PetCommand command : {PetCommand::Follow, PetCommand::Attack, PetCommand::Stop}) {
    const Ref<Element> button = buttons.PetActionButton(
        controls, PetRequests::CommandId(pet, command), [this, command] { return PetHudCommand(command); },
        "hud-pet-command");
    if (command == PetCommand::Attack) attack = button;
  }
  if (buttons.HasPetWindow()) {
    ToolkitUI::HudButton(controls, "", [this] { buttons.OpenPetWindow(); },
                         {.classes = "hud-pet-command hud-pet-window", .glyph = "menu", .hint = L::T("Окно питомца")})
        ->RemoveClass("dialog-action");
  }
  int skills = 0;
  for (const int id : SummonActionCatalog::For(pet.templateId)) {
    if (c.Stores().inventorySkills.IsBasicActionAvailable(id) && skills++ < MostSkills)
      buttons.PetActionButton(controls, id, [this, id] { return PetHudSkill(id); }, "hud-pet-command hud-pet-skill");
  }
}

Task<> PetCard::SelectOwnSummon() {
  const int id = c.Stores().world.OwnSummonId();
  if (id < 1 || !targeting.IsTarget(id)) return targeting.SelectHudTarget(id);
  buttons.OpenPetWindow();
  return Task<>::Done();
}

Task<> PetCard::PetHudCommand(PetCommand command) {
  const PetInfo* pet = Pet();
  if (!pet || !c.Session() || !c.Player()) return Task<>::Done();
  const int id = PetRequests::CommandId(*pet, command), target = c.Stores().TargetId();
  if (pet->dead) throw InvalidOperationError(L::T("Питомец мёртв"));
  if (command == PetCommand::Attack && (target == 0 || target == pet->objectId || target == c.Player()->objectId))
    throw InvalidOperationError(L::T("Сначала выбери цель для питомца"));
  if (!c.Stores().inventorySkills.IsBasicActionAvailable(id))
    throw InvalidOperationError(L::T("Сервер ещё не прислал список действий"));
  return actions.ExecuteBasicAction(id);
}

Task<> PetCard::PetHudSkill(int actionId) {
  if (!Pet()) return Task<>::Done();
  if (Pet()->dead) throw InvalidOperationError(L::T("Питомец мёртв"));
  return actions.ExecuteBasicAction(actionId);
}

}  // namespace orvessa
