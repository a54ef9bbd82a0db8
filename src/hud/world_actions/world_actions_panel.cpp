#include "hud/world_actions/world_actions_panel.h"

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "session/senders/world_senders.h"
#include "settings/controls/control_settings.h"
#include "state/combat/combat_opcodes.h"
#include "state/messages/message_opcodes.h"
#include "state/world/world_opcodes.h"
#include "ui/shell/interface_document.h"

namespace orvessa {
namespace {

constexpr double LootPollSeconds = 0.25, PickUpRange = 300;

// By their number on the wire.
std::array<std::string, 5> RestartPoints() {
  return {L::T("В ближайший город"), L::T("В клан-холл"), L::T("В замок"), L::T("К осадному флагу"),
          L::T("На этом месте")};
}

}  // namespace

void WorldActionsPanel::Observe() {
  if (const Snapshot<ServerConfirmation> question = Lifecycle().Confirmation(); question != shown) {
    shown = question;
    confirmationAt = c.Now();
    c.ui.toolkitDirty = true;
  }
  if (shown && shown->milliseconds > 0 && c.Now() - confirmationAt >= shown->milliseconds / 1000.0) {
    Lifecycle().DismissConfirmation(shown);
  }
  const std::optional death = OwnDeath() ? std::optional(*OwnDeath()) : std::nullopt;
  if (std::exchange(shownDeath, death) != death) c.ui.toolkitDirty = true;
  if (awaitingSince && c.Now() - *awaitingSince >= RestartSeconds) {
    EndWait(L::T("Подтверждение ещё не пришло. Можно повторить запрос."));
  }
  c.ui.open.worldActions = IsOpen();
  RefreshLoot();
}

void WorldActionsPanel::Packet(ByteSpan packet) {
  if (packet.empty()) return;
  if (packet[0] == WorldOpcode::Revive && Lifecycle().LastObjectId() == World().PlayerId()) return EndWait({});
  if (!awaitingSince) return;
  if (packet[0] == CombatOpcode::ActionFailed) EndWait(L::T("Сервер остановил действие. Предмет мог быть недоступен."));
  if (packet[0] == MessageOpcode::SystemMessage)
    EndWait(messages.System(MainSystemMessage::Decode(packet), &World()).text);
}

void WorldActionsPanel::EndWait(std::string why) {
  awaitingSince.reset();
  notice = std::move(why);
  c.ui.toolkitDirty = true;
}

void WorldActionsPanel::Reset() {
  EndWait({});
  shown = nullptr;
  lootList.reset();
  c.ui.open.worldActions = false;
}

void WorldActionsPanel::BuildToolkit(ToolkitUI::Parent modal) {
  const Snapshot<ServerConfirmation> question = Lifecycle().Confirmation();
  const ToolkitWindow window =
      c.document.toolkit.Window(modal, question ? L::T("Подтверждение") : L::T("Персонаж погиб"), {});
  window.shell->AddClass("small-dialog world-actions");
  window.shell->Parent()->AddSheet(c.engine.panels.LoadSheet("MobileInterface/Combat"));
  if (Dead()) {
    // The dead may still look around.
    ToolkitUI::Ignored(window.shell->Parent())->Find(".modal-backdrop")->Show(false);
  }
  if (question) {
    BuildQuestion(window, *question);
  } else {
    BuildRestartPoints(window);
  }
}

void WorldActionsPanel::BuildQuestion(const ToolkitWindow& window, const ServerConfirmation& question) {
  ToolkitUI::Text(window.body, messages.System(question.message, &World()).text, "world-actions-text");
  const Snapshot<ServerConfirmation> asked = Lifecycle().Confirmation();
  c.document.toolkit.Request(window.footer, L::T("Отклонить"), [this, asked] { return Answer(asked, false); },
                             {.name = "world-question-decline", .answer = ButtonAnswer::Decline});
  c.document.toolkit.Request(window.footer, L::T("Принять"), [this, asked] { return Answer(asked, true); },
                             {.name = "world-question-accept", .classes = "primary", .answer = ButtonAnswer::Accept});
}

void WorldActionsPanel::BuildRestartPoints(const ToolkitWindow& window) {
  const DeathOptions* death = OwnDeath();
  if (!death) ToolkitUI::Loading(window.body);
  const auto points = RestartPoints();
  bool first = true;
  for (int type = 0; death && type < std::ssize(points); ++type) {
    if (!death->Allows(type)) continue;
    c.document.toolkit.Request(window.body, points[type], [this, type] { return Restart(type); },
                               {.name = "world-restart-" + std::to_string(type),
                                .classes = std::exchange(first, false) ? "world-restart primary" : "world-restart",
                                .enabled = !awaitingSince});
  }
  if (!notice.empty()) ToolkitUI::Text(window.body, notice, "dim world-actions-text");
}

Task<bool> WorldActionsPanel::Restart(int type) {
  const DeathOptions* death = OwnDeath();
  if (awaitingSince || !c.Entered() || !death || !death->Allows(type)) co_return true;
  awaitingSince = c.Now();
  notice = L::T("Ожидаем воскрешение и место появления от сервера…");
  const bool sent = co_await senders::RestartAt(*c.client.session, *death, type);
  if (!sent) EndWait({});
  co_return sent;
}

// Only the question that the player has read is answered, and only once.
Task<bool> WorldActionsPanel::Answer(Snapshot<ServerConfirmation> question, bool accept) {
  if (!c.Entered() || question != Lifecycle().Confirmation() || question == answering) co_return true;
  answering = question;
  const bool sent = co_await senders::AnswerConfirmation(*c.client.session, *question, accept);
  answering = nullptr;
  if (sent) Lifecycle().DismissConfirmation(question);
  co_return sent;
}

const GroundItem* WorldActionsPanel::InReach(int objectId) const {
  const GroundItem* item = c.LivingPlayer() ? Lifecycle().Drops().Find(objectId) : nullptr;
  return item && SquaredDistance(item->position, c.Player()->position) <= PickUpRange * PickUpRange ? item : nullptr;
}

WorldActionsPanel::Loot WorldActionsPanel::NearestLoot() const {
  std::array<std::pair<double, int>, ToolkitLootLimit> nearest;
  nearest.fill({INFINITY, 0});
  for (const auto& [id, item] : Lifecycle().Drops()) {
    if (!InReach(id)) continue;
    nearest.back() = std::min(nearest.back(), {SquaredDistance(item.position, c.Player()->position), id});
    std::ranges::sort(nearest);
  }
  Loot loot;
  std::ranges::transform(nearest, loot.begin(), &std::pair<double, int>::second);
  return loot;
}

void WorldActionsPanel::RefreshLoot() {
  if (!c.client.InWorld()) return lootList.reset();
  if (c.Now() < nextLootPoll) return;
  nextLootPoll = c.Now() + LootPollSeconds;
  const Loot loot = NearestLoot();
  if (loot[0] == 0) return lootList.reset();
  if (lootList && *lootList && loot == shownLoot) return;

  shownLoot = loot;
  const HudElement& list = lootList.emplace(ToolkitUI::Ignored(ToolkitUI::Box(c.document.hud, "loot")));
  list->SetName("hud-loot");
  list->AddSheet(c.engine.panels.LoadSheet("MobileInterface/Combat"));
  list->ToggleClass("loot-left", ControlSettings::leftHanded());
  for (const int id : loot) {
    if (const GroundItem* item = InReach(id)) LootEntry(*item);
  }
}

// The server hands nothing to one who still walks.
Task<> WorldActionsPanel::SelectLoot(int objectId) {
  if (!c.Entered() || !InReach(objectId)) co_return;
  c.routed.CancelMapMovement(AfterRoute::GoOn);
  co_await c.player.WaitGroundStop({});
  const GroundItem* item = InReach(objectId);
  if (item && c.Entered()) co_await senders::PickUp(*c.client.session, *item, c.Player()->position);
}

void WorldActionsPanel::LootEntry(const GroundItem& item) {
  const auto pick = [this, id = item.objectId] { return SelectLoot(id); };
  const Ref<Element> entry = c.document.toolkit.HudRequest(
      *lootList, "", pick, {.name = "hud-loot-" + std::to_string(item.objectId), .classes = "loot-entry"});
  const Ref<ui::Image> icon = ToolkitUI::Ignored(entry->Add<ui::Image>());
  icon->AddClass("loot-icon");
  icons.ConfigureToolkitImageOrNothing(icon, item.itemId);

  // The name may come later than the item.
  const Ref<Label> label = ToolkitUI::Ignored(ToolkitUI::Text(entry, "", "loot-name"));
  const std::string count = item.count >= 2 ? " ×" + Culture::Current().Number(item.count, "N0") : "";
  const auto write = [this, label, count, itemId = item.itemId] { label->SetText(items.Item(itemId) + count); };
  write();
  label->Every(LootPollSeconds, write);
}

}  // namespace orvessa
