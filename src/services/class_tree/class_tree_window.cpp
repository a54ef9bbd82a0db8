/*
 * Keeps the latest class offer and the two requests that can be outstanding, one for the tree and
 * one for a change of class. An answer arrives through Apply; TakeOffer then ends both requests,
 * words the outcome, replaces the offer and decides whether to show the window. A failed send is
 * reported by the coroutine that made it, a missing reply by Observe.
 */
#include "services/class_tree/class_tree_window.h"

#include <algorithm>

#include "data/tables/class_name_catalog.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"
#include "services/class_tree/class_tree_senders.h"

namespace orvessa {
namespace {

constexpr std::string_view QuietKey = "mobile.classtree.quiet.";

}  // namespace

std::string ClassTreeWindow::ClassTreeName(std::int32_t id) {
  std::string name = ClassNameCatalog::Name(id);
  return name.empty() ? Concat(L::T("Класс №"), id) : name;
}

bool ClassTreeWindow::ClassTransferReady() const {
  if (!offer || offer->available.empty()) return false;
  const WorldEntity* player = Stores().world.Player();
  // Once the player's entity is known, its class must match, since an offer for another class is
  // outdated. Without the entity the offer alone decides.
  return !player || player->classId == offer->current;
}

bool ClassTreeWindow::ClassTreeQuiet() const {
  const std::int32_t player = Stores().world.PlayerId();
  return player >= 1 && Prefs().GetInt(Concat(QuietKey, player)) != 0;
}

void ClassTreeWindow::SetClassTreeQuiet(bool value) {
  const std::int32_t player = Stores().world.PlayerId();
  if (player < 1) return;
  Prefs().Set(Concat(QuietKey, player), int(value));
  Prefs().Save();
}

// With the quiet setting on, level 40 still prompts and level 41 does not.
bool ClassTreeWindow::MayPrompt(int level) const {
  return !ClassTreeQuiet() || std::ranges::count(TransferLevels, level) > 0;
}

bool ClassTreeWindow::Apply(const WorldPacket& packet) {
  std::optional<ClassTreeOffer> next;
  if (!ClassTree::TryRead(packet.bytes, next)) return false;
  if (next) TakeOffer(std::move(*next));
  return true;
}

void ClassTreeWindow::TakeOffer(ClassTreeOffer next) {
  const bool requested = opening.End();
  if (const auto taken = change.End()) {
    // ResultOf compares with the offer held so far, so it has to run before that offer is
    // replaced.
    notice = ResultOf(*taken, next);
  } else if (!requested) {
    notice.clear();
  }
  offer = std::move(next);
  confirming = false;
  // A selection that is still possible survives. Otherwise a single available class is
  // preselected, while several or none leave no selection.
  if (!offer->CanTransfer(selected)) selected = offer->available.size() == 1 ? offer->available.front() : -1;
  ++revision;

  if (slot.Window() == GameWindowKind::ClassTree) return;
  if (requested) return slot.Show(GameWindowKind::ClassTree);
  if (offer->available.empty() || !MayPrompt(offer->level)) return;
  // Another open window is not displaced: Observe shows the tree once that window has closed,
  // after testing readiness again.
  deferred = slot.Window() != GameWindowKind::Closed;
  if (!deferred) slot.Show(GameWindowKind::ClassTree);
}

std::string ClassTreeWindow::ResultOf(std::int32_t taken, const ClassTreeOffer& next) const {
  if (next.current == taken) return L::F("Профессия получена: {0}.", ClassTreeName(taken));
  if (offer && next.current == offer->current)
    return L::T("Сервер не сменил профессию. Проверьте уровень и стоимость.");
  return "";
}

void ClassTreeWindow::Observe() {
  if (deferred && slot.Window() == GameWindowKind::Closed && ClassTransferReady()) {
    deferred = false;
    slot.Show(GameWindowKind::ClassTree);
  }
  const bool treeIsLost = opening.Overdue(Now()), changeIsLost = change.Overdue(Now());
  if (treeIsLost) opening.End();
  if (changeIsLost) change.End();
  if (treeIsLost || changeIsLost) Say(L::T("Сервер не ответил. Откройте древо классов снова."));
}

void ClassTreeWindow::Say(std::string text) {
  notice = std::move(text);
  ++revision;
}

void ClassTreeWindow::Open() {
  confirming = deferred = false;
  if (Online() && !change.Pending() && opening.Begin(true, Now())) RequestClassTree().Detach();
  ++revision;
}

Task<> ClassTreeWindow::RequestClassTree() {
  auto failure = co_await FailureOf(senders::OpenClassTree);
  if (failure && opening.End()) Say(std::move(*failure));
}

Task<> ClassTreeWindow::TakeClass() {
  // Copied, because `selected` can change while the send is awaited.
  const std::int32_t target = selected;
  if (!Online() || !offer || !offer->CanTransfer(target) || !change.Begin(target, Now())) co_return;
  confirming = false;
  notice.clear();
  ++revision;
  auto failure = co_await FailureOf(senders::TakeClass, target);
  // An answer or the timeout may have ended this request meanwhile, and a late failure must not
  // replace their notice.
  if (!failure || change.current != target) co_return;
  change.End();
  Say(std::move(*failure));
}

void ClassTreeWindow::Reset() {
  offer.reset();
  notice.clear();
  selected = -1;
  opening.End();
  change.End();
  confirming = deferred = false;
  ++revision;
}

}  // namespace orvessa
