#include "services/class_tree/class_tree_window.h"

#include <algorithm>

#include "data/tables/class_name_catalog.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"
#include "services/class_tree/class_tree_senders.h"

namespace orvessa {
namespace {

constexpr std::string_view QuietKey = "mobile.classtree.quiet.";

std::string SilenceOfTheServer() { return L::T("Сервер не ответил. Откройте древо классов снова."); }

}  // namespace

std::string ClassTreeWindow::ClassTreeName(std::int32_t id) {
  std::string name = ClassNameCatalog::Name(id);
  return name.empty() ? Concat(L::T("Класс №"), id) : name;
}

bool ClassTreeWindow::ClassTransferReady() const {
  if (!offer || offer->available.empty()) return false;
  const WorldEntity* player = Stores().world.Player();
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
  const Request answered = request.End();
  const std::int32_t taken = std::exchange(taking, -1);
  if (answered != Request::Open) notice = ResultOf(taken, next);
  offer = std::move(next);
  confirming = false;
  if (!offer->CanTransfer(selected)) selected = offer->available.size() == 1 ? offer->available.front() : -1;
  ++revision;

  if (slot.Window() == GameWindowKind::ClassTree) return;
  if (answered == Request::Open) return slot.Show(GameWindowKind::ClassTree);
  if (offer->available.empty() || !MayPrompt(offer->level)) return;
  deferred = slot.Window() != GameWindowKind::Closed;
  if (!deferred) slot.Show(GameWindowKind::ClassTree);
}

std::string ClassTreeWindow::ResultOf(std::int32_t taken, const ClassTreeOffer& next) const {
  if (taken < 0) return "";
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
  if (request.Overdue(Now())) Fail(SilenceOfTheServer());
}

void ClassTreeWindow::Fail(std::string text) {
  request.End();
  taking = -1;
  notice = std::move(text);
  ++revision;
}

void ClassTreeWindow::Open() {
  confirming = deferred = false;
  if (Online() && request.Begin(Request::Open, Now())) RequestClassTree().Detach();
  ++revision;
}

Task<> ClassTreeWindow::RequestClassTree() {
  auto failure = co_await FailureOf(senders::OpenClassTree);
  if (failure && request.current == Request::Open) Fail(std::move(*failure));
}

Task<> ClassTreeWindow::TakeClass() {
  const std::int32_t target = selected;
  if (!Online() || !offer || !offer->CanTransfer(target) || !request.Begin(Request::Take, Now())) co_return;
  taking = target;
  confirming = false;
  notice.clear();
  ++revision;
  auto failure = co_await FailureOf(senders::TakeClass, target);
  if (failure && taking == target) Fail(std::move(*failure));
}

void ClassTreeWindow::Reset() {
  offer.reset();
  notice.clear();
  selected = taking = -1;
  request.End();
  confirming = deferred = false;
  ++revision;
}

}  // namespace orvessa
