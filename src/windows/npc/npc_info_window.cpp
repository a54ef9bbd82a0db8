/*
 * Stores the server's pages by section and decides when to ask for another. Choosing a tab sets
 * sectionWanted, Observe sends the request as soon as one is allowed, and ApplyNpcInfo stores the
 * answer and ends the wait. Every request passes through Ask, which keeps them to one at a time.
 */
#include "windows/npc/npc_info_window.h"

#include "data/labels/entity_names.h"
#include "runtime/text.h"
#include "session/senders/action_senders.h"
#include "session/senders/message_senders.h"

namespace orvessa {

// The revision is part of the view key, so it grows even for the same monster, whose rows may have
// changed. Stored sections are dropped only when the id differs.
void NpcInfoWindow::TakeObject(std::int32_t id) {
  ++revision;
  if (std::exchange(objectId, id) == id) return;
  views.clear();
  summary.clear();
}

void NpcInfoWindow::ShowNpcInfo(const WorldEntity& entity, WorldPosition origin) {
  if (!Online() || entity.objectId <= 0) return;
  TakeObject(entity.objectId);
  name = IsBlank(entity.name) ? ContentEntityName(entity) : entity.name;
  section = NpcInfoSection::Stats;
  slot.Show(GameWindowKind::NpcInfo);
  sectionWanted = !views.contains(section);
  if (sectionWanted) Ask([this, origin] { return senders::ShowTargetInfo(Session(), objectId, origin); }).Detach();
}

bool NpcInfoWindow::ApplyNpcInfo(const NpcDialogue& dialogue) {
  const auto page = NpcInfoPage::TryParse(dialogue.html);
  if (!page) return false;
  // If the player has chosen another tab of this monster meanwhile, the page is stored, but not shown.
  const bool overtaken = sectionWanted && page->objectId == objectId && page->section != section;
  TakeObject(page->objectId);
  if (!page->name.empty()) name = page->name;
  if (!page->summary.empty()) summary = page->summary;
  View& view = views[page->section];
  // Rows are appended only if the page directly follows the stored one: 2 after 1. A repeated
  // page, or 3 after 1, replaces them.
  if (page->page < 2 || page->page != view.page + 1) view.rows.clear();
  view.rows.insert(view.rows.end(), page->rows.begin(), page->rows.end());
  view.page = page->page;
  view.pages = page->pages;
  view.refreshable = page->refreshable;
  if (!overtaken) section = page->section;
  sectionWanted = overtaken;
  request.End();
  slot.Show(GameWindowKind::NpcInfo);
  return true;
}

void NpcInfoWindow::SelectNpcInfoSection(NpcInfoSection chosen) {
  section = chosen;
  // The monster's enemies and effects change all the time, so these sections are always requested.
  sectionWanted = chosen == NpcInfoSection::Aggro || chosen == NpcInfoSection::Effects || !views.contains(chosen);
  ToolkitUI::ForgetScrollPositions();
  Observe();
}

void NpcInfoWindow::Observe() {
  if (request.Overdue(Now())) {
    request.End();
    sectionWanted = false;
  }
  if (sectionWanted && slot.Window() == GameWindowKind::NpcInfo && NpcInfoRequestAllowed())
    RequestNpcInfoPage(1).Detach();
}

Task<> NpcInfoWindow::RequestNpcInfoPage(int page) {
  return Ask([this, page] { return senders::RequestNpcInfo(Session(), objectId, section, page); });
}

Task<> NpcInfoWindow::Ask(AsyncAction send) {
  // sectionWanted is still set on this path, so Observe tries again later.
  if (!NpcInfoRequestAllowed()) co_return;
  request.Begin(true, Now());
  sectionWanted = false;
  // The serial is compared after the wait, so that a late failure cannot end a newer request.
  const int number = request.serial;
  if (co_await FailureOf(std::move(send)) && number == request.serial) request.End();
}

void NpcInfoWindow::Reset() {
  TakeObject(0);
  name.clear();
  request.Forget();
  sectionWanted = false;
}

}  // namespace orvessa
