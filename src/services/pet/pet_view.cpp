/*
 * Draws the window of the player's pet or servant. A mounted player gets only a dismount button
 * and a player without a companion an empty state; otherwise a status column stands beside the
 * commands, and a pet adds naming, inventory and a card for the selected item. Buttons carry the
 * owner and epoch they were drawn for, and companion requests pass through SendPet, which compares
 * them with the current ones. Timers refresh the title and status, while handlers change fields
 * such as source, selection and returnConfirmation, which the next build reads.
 */
#include <algorithm>

#include "data/tables/action_catalog.h"
#include "protocol/localization.h"
#include "services/pet/pet_window.h"
#include "session/senders/action_senders.h"
#include "session/senders/pet_senders.h"
#include "ui/toolkit/back_key.h"
#include "windows/shared/amounts.h"
#include "windows/shared/count_badge.h"
#include "windows/shared/item_views.h"
#include "windows/shared/message_texts.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Build sends MountAction only while the player is mounted, where it serves to dismount.
constexpr int MountAction = 38, PetMoveToTargetAction = 53, PetMoveToTargetPetAction = 54;
// Intervals in seconds: the title is checked once a second, the status four times a second.
constexpr double TitleSeconds = 1, StatusSeconds = 0.25;

void Stat(Parent stats, std::string_view name, std::string_view value) {
  const Ref<Element> row = ToolkitUI::Box(stats, "tooltip-stat pet-stat");
  ToolkitUI::Text(row, name, "tooltip-stat-key");
  ToolkitUI::Text(row, value, "tooltip-stat-value");
}
void Stat(Parent stats, std::string_view name, int value) { Stat(stats, name, Concat(value)); }

}  // namespace

WindowFrame PetWindow::Frame() const { return {.title = PetTitle(), .sheet = "MobileInterface/Pet"}; }

void PetWindow::Build(const ToolkitWindow& window) {
  const Ref<Label> title = window.header->Find<Label>();
  // The name of the companion's kind may arrive later.
  title->Every(TitleSeconds, [this, title, key = ViewKey(), shown = std::int64_t(0)]() mutable {
    // The closure keeps its key and the last result between ticks, which is why it is mutable. The
    // text is set only when the result differs from the last one.
    key.Add(Pet().Revision(), MessageTexts::MessageLabelKey());
    const std::int64_t now = key.Finish();
    if (std::exchange(shown, now) != now) title->SetText(PetTitle());
  });

  // Comes before the check for a companion, so dismounting is offered whether or not one is known.
  if (const WorldEntity* player = Stores().world.Player(); player && player->Mounted()) {
    slot.toolkit.Notice(window.body, L::T("Верхом"), L::T("Можно спешиться действием ниже."), ToolkitNoticeKind::Empty);
    const Ref<Element> actions = ToolkitUI::Box(window.body, "row commerce-actions");
    // Sent without SendPet, which would refuse if there is no companion.
    slot.toolkit.Request(actions, L::T("Слезть"),
                         [this] { return senders::UseAction(Session(), MountAction, false, false); },
                         {.name = "pet-dismount", .kind = ButtonKind::Primary, .enabled = Online() && !player->dead});
    return;
  }
  // Everything after this return dereferences Info(), so it needs a companion.
  if (!HasPet()) {
    ToolkitUI::EmptyState(window.body, L::T("Питомец не призван"), "party",
                          L::T("Призови питомца или слугу обычным способом."));
    return;
  }

  // Copied into the buttons' actions. If the companion is replaced before a press, SendPet sees
  // the difference and the request does not reach the new one.
  const Shown shown{Pet().OwnerId(), Pet().Epoch()};
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns pet-window-columns");
  const Ref<Element> status = ToolkitUI::Scroll(columns, "pet-window-status");
  BuildStatus(status);
  // The status changes all the time, so it is updated without a rebuild.
  status->Every(StatusSeconds, [this, status, shown, revision = Pet().Revision()]() mutable {
    // A replaced companion is not drawn from here: its epoch is part of the view key, so the
    // window is rebuilt for it.
    if (!Pet().IsCurrent(shown.owner, shown.epoch) || std::exchange(revision, Pet().Revision()) == revision) return;
    status->Clear();
    BuildStatus(status);
  });

  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-offers pet-window-actions");
  const Ref<Element> scroll = ToolkitUI::Scroll(side, "commerce-scroll pet-window");
  scroll->SetName("pet-window-scroll");
  BuildCommands(scroll, shown);
  // A servant has neither a name to give nor an inventory, so its window ends with the commands.
  if (!Pet().Info()->IsPet()) return;
  if (Pet().Info()->name.empty()) BuildNaming(scroll, shown);
  BuildInventory(scroll, shown);
  // The selected item stays visible below the list, however far that is scrolled.
  const auto* chosen = Pet().InventoryKnown() ? Things().Find(selection) : nullptr;
  // Find yields a pointer to a snapshot, hence the double dereference. Until the pet's inventory
  // is known no card appears, even if the bag is the chosen source.
  if (chosen) BuildSelected(side, **chosen, shown);
}

void PetWindow::BuildStatus(Parent status) const {
  const PetInfo& info = *Pet().Info();
  if (info.dead) ToolkitUI::Text(status, L::T("Мёртв"), "commerce-short pet-window-dead");
  ToolkitUI::Meter(status, "HP", info.hp, info.maxHp, "hp pet-meter");
  ToolkitUI::Meter(status, "MP", info.mp, info.maxMp, "mp pet-meter");
  // For a pet this is how well fed it is, for a servant the time it has left. A maximum of zero
  // hides the meter.
  if (info.maximumFed > 0) {
    const std::string word = info.IsPet() ? L::T("Сытость") : L::T("Время");
    const Ref<Element> fed = ToolkitUI::Meter(status, word, std::max(0, info.currentFed), info.maximumFed, "pet-meter");
    fed->SetName("pet-fed");
    // A servant's values are milliseconds and are shown as clocks: 125000 of 1200000 reads 2:05 /
    // 20:00.
    if (!info.IsPet())
      fed->Find<Label>("#value")->SetText(
          Concat(word, "   ", PetClock(info.currentFed), " / ", PetClock(info.maximumFed)));
  }
  // Without a positive span between the two levels there is no share to show, so the meter is left
  // out.
  if (info.IsPet() && info.nextLevelExperience > info.levelExperience) {
    const int grown = GrowthPermille(info);
    const Ref<Element> growth = ToolkitUI::Meter(status, L::T("Опыт"), grown, 1000, "pet-meter pet-meter-exp");
    // Tenths of a percent are split by integer arithmetic: 456 gives 45 and 6, shown as 45.6%.
    growth->Find<Label>("#value")->SetText(Concat(L::T("Опыт"), "   ", grown / 10, '.', grown % 10, '%'));
  }
  if (info.IsPet() && info.maximumLoad > 0)
    ToolkitUI::Meter(status, L::T("Вес"), info.currentLoad, info.maximumLoad, "pet-meter");

  const Ref<Element> stats = ToolkitUI::Box(status, "pet-stats");
  // The total amount, while the meter above shows the share gained within the current level.
  Stat(stats, L::T("Опыт"), ServiceAmount(info.experience));
  Stat(stats, "SP", ServiceAmount(info.sp));
  Stat(stats, L::T("Физ. атака"), info.physicalAttack);
  Stat(stats, L::T("Физ. защита"), info.physicalDefense);
  Stat(stats, L::T("Маг. атака"), info.magicAttack);
  Stat(stats, L::T("Маг. защита"), info.magicDefense);
  Stat(stats, L::T("Точность"), info.accuracy);
  Stat(stats, L::T("Уклонение"), info.evasion);
  Stat(stats, L::T("Физ. крит."), info.physicalCritical);
  Stat(stats, L::T("Маг. крит."), info.magicCritical);
  Stat(stats, L::T("Скор. атаки"), info.physicalAttackSpeed);
  Stat(stats, L::T("Скор. магии"), info.magicAttackSpeed);
  Stat(stats, L::T("Скорость"), info.moveSpeed);
}

// Returns the action that sends a request, for which the shown companion must still be valid.
template <class Sender, class... A>
AsyncAction PetWindow::Sending(Shown shown, Sender sender, A... arguments) {
  // The outer action runs on the press, the inner one only after SendPet has made its checks. The
  // arguments are copied when Sending is called, so a value that may still change must not be
  // passed at build time; BuildNaming shows the way round that.
  return [this, shown, sender, arguments...] {
    return SendPet(shown, [this, shown, sender, arguments...] {
      return sender(Session(), Pet(), shown.owner, shown.epoch, arguments...);
    });
  };
}

void PetWindow::BuildAction(Parent grid, int id, AsyncAction tap, bool enabled) {
  // If the hook is set, it draws the button; otherwise a plain text button takes its place. The
  // action is moved in either branch, so the return is needed to keep it from being used twice.
  if (ActionButton) {
    ActionButton(grid, id, std::move(tap), "pet-window-action", enabled);
    return;
  }
  // An id that the catalog does not know still gets a button, titled with its number.
  const ActionEntry* action = MobileActionCatalog::Find(id);
  slot.toolkit.Request(grid, action ? action->title : Concat(L::T("Действие #"), id), std::move(tap),
                       {.name = Concat("pet-action-", id), .enabled = enabled});
}

void PetWindow::BuildCommands(Parent scroll, Shown shown) {
  const PetInfo& info = *Pet().Info();
  const bool ready = PetCanAct() && !info.dead;
  // A command that the server has not made available is drawn but disabled.
  const auto advertised = [this](int id) { return Bag().IsBasicActionAvailable(id); };
  const Ref<Element> groups = ToolkitUI::Box(scroll, "row wrap pet-window-groups");
  // Returns the grid inside the new group, so callers add buttons below the group's title.
  const auto addGroup = [&groups](std::string_view title) {
    const Ref<Element> group = ToolkitUI::Box(groups, "pet-window-group");
    ToolkitUI::Text(group, title, "section pet-window-section");
    return ToolkitUI::Box(group, "row wrap pet-action-grid");
  };
  const Ref<Element> grid = addGroup(L::T("Команды"));
  // This helper is used only during the build and may capture by reference. The action it makes
  // outlives the build, so it captures by value and asks ForceHeld at the moment of the press.
  const auto command = [&](PetCommand order) {
    const int id = PetRequests::CommandId(info, order);
    const auto send = [this, shown, order] {
      return SendPet(shown, [this, shown, order] {
        return senders::CommandPet(Session(), Pet(), shown.owner, shown.epoch, Bag(), order, ForceHeld());
      });
    };
    BuildAction(grid, id, send, ready && advertised(id));
  };
  // Does the same for plain action ids. Forcing takes both canForce and the held key, so moving to
  // the target is never forced, while skills can be.
  const auto action = [&](Parent place, int id, bool canForce) {
    const auto send = [this, shown, id, canForce] {
      return SendPet(
          shown, [this, id, canForce] { return senders::UseAction(Session(), id, canForce && ForceHeld(), false); });
    };
    BuildAction(place, id, send, ready && advertised(id));
  };
  for (const PetCommand order : {PetCommand::Follow, PetCommand::Attack, PetCommand::Stop}) command(order);
  // A pet uses its own variant of the move if that is available; otherwise, and for a servant, the
  // general one is used.
  action(grid, info.IsPet() && advertised(PetMoveToTargetPetAction) ? PetMoveToTargetPetAction : PetMoveToTargetAction,
         /*canForce=*/false);
  if (info.IsPet() && info.mountable) command(PetCommand::Mount);
  const int back = PetRequests::CommandId(info, PetCommand::Return);
  // Sends nothing yet. The flag is part of the view key, so the question appears with the next
  // build. The finished task is there because a button's action has to return one.
  const auto ask = [this] {
    returnConfirmation = true;
    return Task<>::Done();
  };
  BuildAction(grid, back, ask, ready && advertised(back));
  std::vector<int> skills = SummonActionCatalog::For(info.templateId);
  // Unavailable skills are removed rather than disabled, and if none is left the whole group is
  // omitted.
  std::erase_if(skills, [&](int id) { return !advertised(id); });
  if (!skills.empty()) {
    const Ref<Element> row = addGroup(L::T("Умения"));
    for (const int id : skills) action(row, id, /*canForce=*/true);
  }
  if (returnConfirmation) BuildReturnQuestion(scroll, shown);
  const Ref<Element> foot = ToolkitUI::Box(scroll, "row pet-window-foot");
  foot->ToggleClass("pet-window-asking", returnConfirmation);
  // Only the buttons drawn by the hook can be dragged, so the hint is empty without it.
  ToolkitUI::Text(foot, ActionButton ? L::T("Удерживай значок и перетащи на панель быстрых кнопок") : "",
                  "grow dim pet-window-hint");
  // The toggle depends on an optional hook; without it there is no setting to show.
  if (!beastShotsAuto) return;
  const bool automatic = beastShotsAuto();
  // A press sets the opposite of the state that was drawn, not of the state at that moment. The
  // setting is part of the view key, so the label follows it.
  const Ref<ui::Button> shots =
      slot.toolkit.Button(foot, automatic ? L::T("Заряды: авто") : L::T("Заряды: выкл"),
                          [this, automatic] { setBeastShotsAuto(!automatic); },
                          {.name = "pet-shots",
                           .classes = "pet-shots-toggle",
                           .hint = L::T("Заряды зверя включаются сами, пока питомец призван")});
  shots->ToggleClass("selected", automatic);
}

void PetWindow::BuildReturnQuestion(Parent scroll, Shown shown) {
  const Ref<Element> row = ToolkitUI::Box(scroll, "row pet-window-confirm");
  ToolkitUI::Text(row, Pet().Info()->IsPet() ? L::T("Вернуть в предмет?") : L::T("Отозвать слугу?"),
                  "grow pet-window-confirm-text");
  // The return is sent without force, whatever key is held.
  const auto send = [this, shown] {
    return SendPet(shown, [this, shown] {
      return senders::CommandPet(Session(), Pet(), shown.owner, shown.epoch, Bag(), PetCommand::Return, false);
    });
  };
  slot.toolkit.Request(row, L::T("Да"), send,
                       {.name = "pet-return-yes", .kind = ButtonKind::Danger, .enabled = PetCanAct()});
  // The back key presses this button, so it withdraws the question instead of leaving the window.
  PressOnBack(
      slot.toolkit.Button(row, L::T("Отмена"), [this] { returnConfirmation = false; }, {.name = "pet-return-cancel"}));
}

void PetWindow::BuildNaming(Parent scroll, Shown shown) {
  const Ref<Element> row = ToolkitUI::Box(scroll, "row pet-window-naming");
  // The field's callback needs the button, but the button is created after the field. Both
  // therefore share a holder, which is filled in the last step of this method.
  const auto go = std::make_shared<Ref<ui::Button>>();
  const auto typed = [this, go](const std::string& text) {
    // The typed name is not part of the view key, so no rebuild follows and the button has to be
    // enabled or disabled right here.
    name = text;
    (*go)->SetEnabled(PetCanAct() && !name.empty());
  };
  ToolkitUI::Field(row, L::T("Имя питомца"), name, typed,
                   {.name = "pet-name", .classes = "grow", .maxLength = PetRequests::MaximumNameLength});
  // Sending is called at the press and its result run at once. Called during the build, it would
  // copy the name as it was before the player typed.
  const auto send = [this, shown] { return Sending(shown, senders::NamePet, name)(); };
  *go = slot.toolkit.Request(row, L::T("Назвать"), send,
                             {.name = "pet-name-go", .enabled = PetCanAct() && !name.empty()});
}

void PetWindow::BuildInventory(Parent scroll, Shown shown) {
  // An unknown inventory differs from an empty one: it shows a loading notice, and the tabs are
  // not offered yet.
  if (!Pet().InventoryKnown()) {
    slot.toolkit.Notice(scroll, L::T("Инвентарь ещё не получен"), L::T("Предметы появятся после списка от сервера."),
                        ToolkitNoticeKind::Loading);
    return;
  }
  // The index of a tab is the value of its Source. The page and the selection belong to the list
  // being left, so both start over.
  const auto choose = [this](int index) {
    source = Source(index);
    paging.page = 0;
    selection = 0;
  };
  const Ref<TabBar> tabs =
      slot.toolkit.Tabs(scroll, {L::T("У питомца"), L::T("Передать из сумки")}, int(source), choose, "pet-tabs");
  tabs->Header(int(Source::Pet))->SetName("pet-tab-own");
  tabs->Header(int(Source::Bag))->SetName("pet-tab-bag");

  std::vector<Snapshot<InventoryItem>> items;
  for (const auto& [id, item] : Things()) items.push_back(item);
  // Sorts by item and then by object, which keeps equal items together and their order steady
  // between builds: (20, 7), (10, 9), (10, 4) become (10, 4), (10, 9), (20, 7).
  std::ranges::sort(items, {}, [](const auto& item) { return std::pair(item->itemId, item->objectId); });
  if (items.empty()) ToolkitUI::Text(scroll, L::T("Предметов нет"), "dim pet-no-items");
  // The range excludes last, and only the cells of the current page are created.
  const auto [first, last] = paging.Rows(int(items.size()));
  const Ref<Element> grid = ToolkitUI::Box(scroll, "row wrap pet-items");
  for (int i = first; i < last; ++i) {
    const InventoryItem& item = *items[i];
    const Ref<ui::Button> cell = slot.items.Cell(grid, item, item.count > 1 ? TradeCountBadge(item.count) : "");
    cell->SetName(Concat("pet-item-", item.objectId));
    cell->AddClass(Concat("item-", item.itemId));
    cell->ToggleClass("selected", item.objectId == selection);
    // Keeps the id and not the item, which may be gone by the time of the click. The amount
    // returns to 1, so a number typed for another stack does not carry over.
    cell->On<Click>([this, id = item.objectId] {
      selection = id;
      amount = "1";
      slot.toolkit.invalidate();
    });
  }
  // Needs the number of all items, not just those on this page, to know how many pages there are.
  Pager(slot.toolkit, scroll, paging, int(items.size()));
}

void PetWindow::BuildSelected(Parent side, const InventoryItem& item, Shown shown) {
  const Ref<Element> card = ToolkitUI::Box(side, "pet-selected");
  const Ref<Element> head = ToolkitUI::Box(card, "row pet-selected-head");
  ToolkitUI::RichText(head, slot.items.labels.ItemTitle(item.itemId, item.enchant), "grow commerce-item-name");
  // PetQuantity reads this field even if no stepper is shown, so a single item has to put it back
  // to 1.
  if (item.count < 2) amount = "1";  // the amount typed for a stack is no longer visible
  if (item.count > 1)
    Stepper(head, "pet-amount", amount, {1, item.count}, [this](const std::string& typed) { amount = typed; });

  const Ref<Element> actions = ToolkitUI::Box(card, "row commerce-actions");
  const bool canAct = PetCanAct(), living = !Pet().Info()->dead;
  if (source == Source::Bag) {
    // PetQuantity runs inside the inner action, at the press. An invalid amount thus fails within
    // the send that SendPet watches and ends up as the notice.
    const auto give = [this, shown, id = item.objectId] {
      return SendPet(shown, [this, shown, id] {
        return senders::GivePetItem(Session(), Pet(), shown.owner, shown.epoch, Bag(), id, PetQuantity());
      });
    };
    // Giving also needs a living companion and a bag that belongs to the owner the window was
    // drawn for.
    slot.toolkit.Request(actions, L::T("Передать питомцу"), give,
                         {.name = "pet-give",
                          .kind = ButtonKind::Primary,
                          .enabled = canAct && living && Bag().EquipmentOwner() == shown.owner});
    return;
  }
  const auto take = [this, shown, id = item.objectId] {
    return SendPet(shown, [this, shown, id] {
      return senders::TakePetItem(Session(), Pet(), shown.owner, shown.epoch, id, PetQuantity());
    });
  };
  // Unlike giving and using, taking does not require the pet to be alive.
  slot.toolkit.Request(actions, L::T("Забрать"), take, {.name = "pet-take", .enabled = canAct});
  // Putting on and taking off send the same request; only the label depends on the item's state.
  slot.toolkit.Request(actions, item.equipped ? L::T("Снять") : L::T("Использовать / надеть"),
                       Sending(shown, senders::UsePetItem, item.objectId),
                       {.name = "pet-use", .kind = ButtonKind::Primary, .enabled = canAct && living});
}

}  // namespace orvessa
