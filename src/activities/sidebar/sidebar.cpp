/*
 * Runs the exchanges between the sidebar windows and the server, one at a time, and builds their
 * toolbar buttons. Request stores the expected answers in `waiting` and sends the packets; Apply
 * strikes off answers as they arrive, and Settle ends the exchange. Lose ends it when sending
 * fails or Observe finds the deadline passed. Two counters keep late events apart: `generation`
 * belongs to an exchange, and `view` to what the user is looking at.
 */
#include "activities/sidebar/sidebar.h"

#include "protocol/localization.h"
#include "session/senders/message_senders.h"
#include "session/senders/prebuilt_senders.h"
#include "state/messages/message_opcodes.h"
#include "state/skill_learning/skill_learning_store.h"
#include "ui/menu/global_menu_bar.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

struct SidebarButton {
  GameWindowKind kind;
  const char *caption, *glyph;
};
// The order here is the order of the buttons. Captions go through L::T when the toolbar is built,
// not here.
constexpr SidebarButton SidebarKinds[] = {{GameWindowKind::TessarShop, L::N("Магаз."), "bag"},
                                          {GameWindowKind::Buffs, L::N("Баффы"), "potion"},
                                          {GameWindowKind::Ranking, L::N("Ранг"), "crest"},
                                          {GameWindowKind::Collections, L::N("Колл."), "book"},
                                          {GameWindowKind::StoreSearch, L::N("Лавки"), "trade"},
                                          {GameWindowKind::Clan, L::N("Клан"), "crest"},
                                          {GameWindowKind::PartyMatching, L::N("Группа"), "party"},
                                          {GameWindowKind::Subjugation, L::N("Зачист."), "attack"},
                                          {GameWindowKind::RandomCraft, L::N("Очки создания"), "gear"},
                                          {GameWindowKind::DailyMissions, L::N("Задания"), "bookmark"}};

struct VoicedCommand {
  const char *name, *command, *glyph, *caption;
};
constexpr VoicedCommand VoicedHudCommands[] = {{"hud-hardcore", ".hardcore", "fire", L::N("Хардкор")},
                                               {"hud-whoami", ".whoami", "crest", L::N("Кто я")},
                                               {"hud-raid", ".raid", "target", L::N("Рейды")},
                                               {"hud-cfg", ".cfg", "gear", L::N("Опции")}};

// Lists the answers that carry the success or refusal of an action. An answer missing here would
// count as success in Apply as soon as it arrived, since `lastSuccess` is read for verdicts only.
bool IsVerdict(int key) {
  switch (key) {
    case SidebarOpcode::PurchaseResult:
    case SidebarOpcode::CraftExtracted:
    case SidebarOpcode::CraftLocked:
    case SidebarOpcode::CraftRefreshed:
    case SidebarOpcode::CraftMade:
    case SidebarOpcode::CollectionRegistered:
    case SidebarOpcode::CollectionRewarded:
    case SidebarOpcode::PurgeDrawn: return true;
    default: return false;
  }
}

// True for packets that show blessings. Other features handle them.
bool ShowsBlessings(int key) {
  return key == SkillLearningOpcode::List || key == SkillLearningOpcode::NoSkills ||
         key == SkillLearningOpcode::TypedList || key == MessageOpcode::PremiumPage;
}

}  // namespace

// Acting needs fresh data as well as a connection. An unresolved collection change blocks the
// Collections window alone.
bool Sidebar::CanAct() const {
  const bool locked = collectionUncertain && slot.Window() == GameWindowKind::Collections;
  return !Pending() && fresh && Online() && !locked;
}

void Sidebar::ChangeView() {
  confirmation.reset();
  fresh = false;
  // An answer to a request made before this step no longer matches `view`, so it can't mark the
  // new view as fresh.
  ++view;
  ++revision;
}

void Sidebar::SetNotice(std::string text) {
  notice = std::move(text);
  ++revision;
}

Task<> Sidebar::Request(SidebarExchange next) {
  // Comes first so that an overdue exchange is closed now and doesn't block this one.
  Observe();
  if (Pending()) {
    SetNotice(L::T("Ожидаем предыдущий ответ сервера…"));
    co_return;
  }
  // Must precede the lines below, which clear `fresh`: a write is judged by the state of the data
  // before the request.
  if (next.write && !CanAct()) {
    SetNotice(L::T("Сначала обновите данные сервера."));
    co_return;
  }
  if (!Online()) {
    SetNotice(L::T("Подключение к игровому серверу отсутствует."));
    co_return;
  }
  waiting = std::move(next);
  fresh = false;
  confirmation.reset();
  requestView = view;
  deadline = Now() + AnswerSeconds;
  SetNotice("");
  // Lose and Reset also raise the counter, so a send that is still suspended can tell that its
  // exchange is over.
  const std::int64_t own = ++generation;
  // Copied because `waiting` may be emptied or replaced while the loop is suspended in a send.
  const std::vector<Bytes> packets = waiting.packets;
  for (const Bytes& packet : packets) {
    const std::optional<std::string> failure = co_await FailureOf(senders::SendSidebar, packet);
    if (!failure) continue;
    // A failure after a time-out or a newer request is ignored.
    if (generation == own)
      Lose(waiting.write ? L::F("Не удалось получить подтверждение. Обновите данные. {0}", *failure) : *failure);
    co_return;
  }
}

void Sidebar::Settle(bool confirmed) {
  // `waiting` is emptied before the callback runs, so the callback finds the exchange already
  // closed.
  const auto settled = std::exchange(waiting, {}).settled;
  ++revision;
  if (settled) settled(confirmed);
}

void Sidebar::Lose(std::string text) {
  const std::set<int>& answers = waiting.answers;
  // A lost write may still have taken effect on the server, so collections are marked uncertain.
  // This has to happen before Settle, which empties `waiting` and with it the set that `answers`
  // refers to.
  collectionUncertain |= waiting.write && (answers.contains(SidebarOpcode::CollectionRegistered) ||
                                           answers.contains(SidebarOpcode::CollectionRewarded));
  fresh = false;
  confirmation.reset();
  notice = std::move(text);
  ++generation;
  Settle(false);
}

void Sidebar::Observe() {
  if (!Pending() || Now() < deadline) return;
  Lose(waiting.write ? L::T("Ответ не получен. Операция могла выполниться. Обновите данные перед следующим действием.")
                     : L::T("Сервер пока не ответил. Нажмите «Обновить»."));
}

std::string Sidebar::VerdictText() const {
  if (!store.lastSuccess) return L::T("Сервер отклонил действие. Проверьте условия и обновите данные.");
  if (store.lastRewards.empty()) return L::T("Сервер подтвердил действие.");
  std::string rewards;
  for (const SidebarReward& reward : store.lastRewards)
    rewards +=
        Concat(rewards.empty() ? "" : ", ", slot.items.labels.Item(reward.itemId), " × ", ServiceAmount(reward.count));
  return L::F("Сервер подтвердил действие. Получено: {0}", rewards);
}

// Returns whether the store accepted the packet. Suppose CraftMade and CraftSlots are awaited: a
// successful verdict removes the first key, the slot list removes the second, and then the
// exchange settles as confirmed. A refusal settles it at once, without waiting for the slots.
bool Sidebar::Apply(const WorldPacket& packet) {
  const int key = PacketKey(packet.bytes);
  // Ends a wait for blessings but doesn't return, so the packet still reaches the store and the
  // result depends on that.
  if (waiting.answers.contains(BuffAnswer) && ShowsBlessings(key)) {
    fresh = requestView == view;
    notice.clear();
    Settle(true);
  }
  if (!store.Apply(packet.bytes)) return false;
  if (key == SidebarOpcode::Missions) missionsReceivedAt = Now();
  // Updates that nobody asked for change the store but leave the exchange alone.
  if (!waiting.answers.contains(key)) return true;
  if (IsVerdict(key)) {
    // A verdict that the exchange doesn't recognise as its own leaves it waiting.
    if (waiting.own && !waiting.own()) return true;
    notice = VerdictText();
    if (!store.lastSuccess) {
      fresh = false;
      Settle(false);
      return true;
    }
  }
  // An answer in several pages stays awaited until the last one has arrived.
  if (!store.HasMorePages()) waiting.answers.erase(key);
  if (Pending()) return true;
  fresh = requestView == view;
  if (!fresh) notice = L::T("Нажмите «Обновить», чтобы загрузить данные этого окна.");
  Settle(true);
  return true;
}

void Sidebar::Reset() {
  store.Reset();
  // Drops the exchange without calling its callback, unlike Settle. Raising `generation` below
  // silences a send still under way.
  waiting = {};
  collectionUncertain = false;
  notice.clear();
  ++generation;
  ChangeView();
}

void Sidebar::BuildHud(ToolkitUI::Parent, ToolkitUI::Parent toolbar) {
  if (!toolbar) return;
  for (const SidebarButton& entry : SidebarKinds) {
    if (!slot.Has(entry.kind)) continue;
    const auto open = [this, kind = entry.kind] {
      slot.Open(kind);
      slot.toolkit.invalidate();
    };
    const Ref<Element> button = GlobalMenuBar::AddButton(toolbar, Concat("hud-sidebar-", NameOf(entry.kind)),
                                                         entry.glyph, L::T(entry.caption), open);
    if (entry.kind == GameWindowKind::DailyMissions && store.claimableMissions > 0)
      ToolkitUI::Ignored(ToolkitUI::Text(button, Concat(store.claimableMissions), "sidebar-hud-badge"));
  }
  for (const VoicedCommand& entry : VoicedHudCommands) {
    // Capturing `entry` by reference works because the table has static storage and outlives the
    // button.
    const auto say = [this, &entry] {
      slot.toolkit.Run([this, &entry] { return SayCommand(entry.command); }, /*invalidate=*/false).Detach();
    };
    GlobalMenuBar::AddButton(toolbar, entry.name, entry.glyph, L::T(entry.caption), say)->tooltip = L::T(entry.caption);
  }
  if (slot.Has(GameWindowKind::Residences))
    GlobalMenuBar::AddButton(toolbar, "hud-siege", "attack", L::T("Осады и владения"), [this] {
      slot.Open(GameWindowKind::Residences);
      slot.toolkit.invalidate();
    });
}

// The text is taken by value so that the coroutine owns it while the send is suspended.
Task<> Sidebar::SayCommand(std::string command) {
  if (Online()) co_await senders::Say(Session(), command, 0);
}

}  // namespace orvessa
