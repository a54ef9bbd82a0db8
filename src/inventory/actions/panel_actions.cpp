/*
 * Describes, draws, filters and performs the basic actions listed in the player's bag. Offered
 * narrows that list through the servitor callbacks, and Key adds the inputs of this choice.
 * UsePanelAction wraps RequestPanelAction with the shared pending flag and the notice, so whoever
 * calls the latter directly has to handle a refusal. Shortcuts are placed through the slot, for
 * listed actions only.
 */
#include "inventory/actions/panel_actions.h"

#include "data/tables/action_catalog.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "session/senders/action_senders.h"
#include "session/senders/inventory_senders.h"
#include "ui/icons/action_icons.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {

// An id without a catalog entry still gets a text: 900 becomes "Действие #900". An empty title or
// description is replaced on its own.
TooltipText PanelActions::ActionDescription(int id) {
  const ActionEntry* entry = MobileActionCatalog::Find(id);
  return {entry && !entry->title.empty() ? entry->title : Concat(L::T("Действие #"), id),
          entry && !entry->description.empty() ? entry->description : L::T("Действие из списка игрового сервера")};
}

void PanelActions::ConfigureActionIcon(ToolkitUI::Parent target, int id) {
  const Ref<ui::Image> image = ToolkitUI::Ignored(target->Add<ui::Image>());
  image->AddClass("item-image");
  if (ActionIcons::Configure(image, id)) return;
  image->Remove();
  ToolkitUI::Ignored(target->Add<ToolkitGlyph>("action"))->AddClass("shortcut-action");
}

void PanelActions::AttachActionCard(ToolkitUI& toolkit, const Ref<Element>& target, int id, TipOptions options) {
  // Replaces any icon builder that the caller has set; the other options are passed on.
  options.build.icon = [id](Ref<Element> box) { ConfigureActionIcon(box, id); };
  toolkit.Tip(target, [id] { return ActionDescription(id); }, std::move(options));
}

std::vector<int> PanelActions::Offered() const {
  // Copies the list, so that erasing leaves the bag's own list whole.
  std::vector<int> ids = *slot.Bag().BasicActions();
  std::erase_if(ids, [this](int id) { return (id == MountAction && !ServitorPresent()) || !SummonOffers(id); });
  return ids;
}

void PanelActions::Key(ViewKey& key) const {
  key.Add(slot.Bag().BasicActions(), ServitorPresent());
  if (!ServitorPresent()) return;
  for (const int id : *slot.Bag().BasicActions()) key.Add(SummonOffers(id));
}

Task<> PanelActions::UsePanelAction(int id) {
  if (slot.commandPending || !slot.Online() || !slot.Bag().IsBasicActionAvailable(id)) co_return;
  // Set before the first co_await, so that a second tap during the request returns at the check
  // above.
  slot.commandPending = true;
  slot.notice.clear();
  // Stays in force if the request returns false or throws an unexpected error. A refusal replaces
  // it with its own text, and success clears it.
  std::string failure = L::T("Не удалось отправить действие");
  try {
    if (co_await RequestPanelAction(id)) failure.clear();
  } catch (const InvalidOperationError& refusal) {
    failure = refusal.what();
  } catch (const std::exception& error) {
    LogWarning("[Inventory] An action failed: ", DescribeError(error));
  }
  slot.commandPending = false;
  // Keeps the notice of a successful action, which may be a hint.
  if (!failure.empty()) slot.notice = failure;
}

Task<bool> PanelActions::RequestPanelAction(int id) {
  // An action that is not listed counts as handled, so the caller reports no failure.
  if (!slot.Online() || !slot.Bag().IsBasicActionAvailable(id)) co_return true;
  if (!actionRequested)
    co_return co_await senders::UseAction(*slot.windows.client.session, id, /*control=*/false, /*shift=*/false);
  co_await actionRequested(id);
  co_return true;
}

void PanelActions::BeginActionShortcut(int id) {
  if (slot.Bag().IsBasicActionAvailable(id) && slot.placeOnBar) slot.placeOnBar(ShortcutKind::Action, id);
}

Task<> PanelActions::PlaceActionShortcut(int index, int id) {
  if (index < 0 || index >= KnownShortcut::ArrangedCells || !slot.Bag().IsBasicActionAvailable(id)) co_return;
  co_await slot.Run(
      [=](GameSession& session) { return senders::RegisterShortcut(session, ShortcutKind::Action, index, id, 0, 0); });
}

}  // namespace orvessa
