/*
 * Sends the clan board's requests and turns the answers into notices for the player. Entering a
 * tab picks what to ask for; Send notes the values to compare later and starts the single tracked
 * wait. Apply stores a packet first and then hands its opcode to Decide, which judges most actions
 * by the stored records and not by a result code. ServerMessage keeps system texts as failure
 * reasons, and Observe ends waits that ran out. Purchases are settled separately, through their
 * own outstanding line.
 */
#include "community/clan_development/clan_development_window.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/text.h"
#include "session/senders/prebuilt_senders.h"
#include "session/senders/social_senders.h"
#include "state/clan_development/clan_progression_catalog.h"
#include "state/friends/social_store.h"
#include "windows/shared/message_texts.h"

namespace orvessa {

using Opcode = ClanDevelopmentOpcode;

void ClanDevelopmentWindow::OpenAt(Tab next) {
  // Open takes the tab from here, so it has to be stored before the slot is opened.
  startTab = next;
  slot.Open(GameWindowKind::ClanDevelopment);
}

void ClanDevelopmentWindow::Open() {
  EndWait("");
  press = {ConfirmSeconds};
  // Zero makes the next Enter request the clan-wide records again, even for the same clan.
  asked = 0;
  noticeLoaded = false;
  // The exchange puts Overview back, so a tab given to OpenAt counts for one opening.
  const Tab first = std::exchange(startTab, Tab::Overview);
  Enter(ClanId() > 0 ? first : Tab::Ranking);
}

// Stops the basket after the line in flight. With three lines and the second outstanding, its
// success removes that line, and the third stays in the basket unsent.
void ClanDevelopmentWindow::Close() {
  press = {ConfirmSeconds};
  EndWait("");
  basket.running = false;  // the result of the current line is still processed
}

void ClanDevelopmentWindow::Reset() {
  store.Reset();
  EndWait("");
  press = {ConfirmSeconds};
  enemyName.clear();
  noticeLoaded = basket.running = false;
  basket.lines.Clear();
  // Unlike Close, this also forgets the outstanding line, so PurchaseSettled ignores a late
  // result.
  purchase.reset();
}

// While unknown, -1 lies below the levels it is compared with, so requirements count as unmet.
std::int32_t ClanDevelopmentWindow::Level() const {
  const SocialStore& social = Stores().social;
  if (social.ClanOverview()) return social.ClanOverview()->level;
  return social.Clan() ? social.Clan()->level : -1;
}

std::int64_t ClanDevelopmentWindow::Reputation() const {
  const SocialStore& social = Stores().social;
  if (social.ClanOverview()) return social.ClanOverview()->reputation;
  if (social.Clan()) return social.Clan()->reputation;
  return Records().standing ? Records().standing->points : 0;
}

// ---- Requests

Task<> ClanDevelopmentWindow::Send(Action action, std::function<Bytes()> request, std::int32_t about,
                                   std::int32_t was) {
  // Both are set before sending, because Decide compares the answer with them.
  target = about;
  before = was;
  levelAnswered = false;
  // Otherwise a failed action could be explained with the text left by an earlier one.
  if (action != Action::Query) serverText.clear();
  return Track(action, [this, request] { return senders::SendClanDevelopment(Session(), request()); });
}

Task<> ClanDevelopmentWindow::Query(Bytes request) {
  return Send(Action::Query, [request] { return request; });
}

// Starts no wait: the answer reaches the records through Apply, and the player is not told of a
// failure here.
void ClanDevelopmentWindow::Ask(Bytes request) {
  Quietly([this, request] { return senders::SendClanDevelopment(Session(), request); }).Detach();
}

void ClanDevelopmentWindow::Enter(Tab next) {
  tab = next;
  press = {ConfirmSeconds};
  if (!Online() || (tab != Tab::Ranking && ClanId() < 1)) return;
  // Compares the previous clan with the current one while storing it. From 0 to clan 7 the records
  // are requested, the next tab of clan 7 skips this, and a change to clan 9 requests them again.
  if (std::exchange(asked, ClanId()) != ClanId() && ClanId() > 0) {
    if (!Stores().social.ClanOverview()) Quietly([this] { return senders::RequestClan(Session()); }).Detach();
    Ask(Requests::V3Info());
    Ask(Requests::MasteryInfo());
  }
  switch (tab) {
    case Tab::Overview: break;
    case Tab::Missions: Query(Requests::MissionInfo()).Detach(); break;
    case Tab::Contribution: ShowContribution(thisWeek).Detach(); break;
    case Tab::Mastery:
      Query(Requests::MasteryInfo()).Detach();
      for (const auto& skill : ClanProgressionCatalog::TimedSkills()) Ask(Requests::SkillInfo(skill.id));
      break;
    case Tab::Shop: Query(Requests::ItemList()).Detach(); break;
    case Tab::Ranking:
      Ask(Requests::RankingMyInfo());
      Query(Requests::RankingList(0)).Detach();
      break;
    case Tab::Enemies: Query(Requests::EnemyList(ClanId())).Detach(); break;
  }
}

// The rank list is the tracked request. Keeping the choice lets Enter ask for the same week when
// the player returns to the tab.
Task<> ClanDevelopmentWindow::ShowContribution(bool ofThisWeek) {
  thisWeek = ofThisWeek;
  Ask(Requests::ContributionInfo(true));
  return Query(Requests::ContributionRank(thisWeek));
}

// ---- Answers

bool ClanDevelopmentWindow::Apply(const WorldPacket& packet) {
  // The store goes first, so the code below already reads the records this packet has changed.
  if (!store.Apply(packet.bytes, Now())) return false;
  const int opcode = PacketKey(packet.bytes);
  if (opcode == Opcode::ItemBuy) PurchaseSettled();
  if (wait.Pending()) Decide(opcode);
  return true;
}

void ClanDevelopmentWindow::Succeed(bool success, std::string text, std::string failure) {
  EndWait(success ? text : serverText.empty() ? failure : serverText);
}

void ClanDevelopmentWindow::Decide(int opcode) {
  const ClanDevelopmentRecords& now = Records();
  switch (wait.current) {
    case Action::None: break;
    case Action::Query: {
      // These answer requests that were sent in addition to the query.
      constexpr int Beside[] = {Opcode::ContributionInfo, Opcode::Info, Opcode::SkillInfo, Opcode::V3Info,
                                Opcode::RankingMy};
      // Passing the current notice back keeps a message on screen when a mere query completes.
      if (!std::ranges::count(Beside, opcode)) EndWait(notice);
      break;
    }
    // Does not end the wait. Observe does that once the level has risen; the flag only selects the
    // text for a timeout.
    case Action::LevelUp: levelAnswered |= opcode == Opcode::Info; break;
    case Action::MissionClaim:
      // The claim is judged when the counter arrives, by the mission's own status. A missing list
      // or entry counts as failure.
      if (opcode != Opcode::MissionCount) break;
      Succeed(now.missions && now.missions->contains(target) &&
                  now.missions->at(target).status == ClanMissionProgress::Claimed,
              L::T("Награда за задание получена."),
              L::T("Получить награду не удалось: проверьте место в инвентаре и дневной лимит."));
      break;
    case Action::ContributionClaim:
      if (opcode != Opcode::ContributionInfo) break;
      Succeed(now.contribution->required != before, L::T("Награда за вклад получена."),
              L::T("Награда пока недоступна."));
      break;
    case Action::MasteryLearn:
      if (opcode != Opcode::Masteries) break;
      Succeed(now.masteries->StateOf(target) == ClanMasteries::Learned, L::T("Мастерство изучено."),
              L::T("Изучить не удалось: проверьте уровень клана, очки мастерства и репутацию."));
      break;
    case Action::MasteryReset:
      if (opcode != Opcode::Masteries) break;
      Succeed(now.masteries->used == 0, L::T("Мастерство сброшено."),
              L::T("Сбросить не удалось: не хватает репутации клана."));
      break;
    case Action::SkillToggle: {
      const auto skill = now.timedSkills.find(target);
      // Other skills answer with the same opcode, and an older record may be stored, so the
      // target's record must be newer than the request.
      if (opcode != Opcode::SkillInfo || skill == now.timedSkills.end() || skill->second.receivedAt < wait.sentAt)
        break;
      const bool active = skill->second.status == ClanTimedSkillState::Active;
      // Success means the state has flipped: if it was active before and is still active, both
      // sides are true and the toggle has failed.
      Succeed(active != (before == ClanTimedSkillState::Active),
              active ? L::T("Умение клана активировано.") : L::T("Умение клана отключено."),
              L::T("Не удалось: не хватает репутации клана."));
      break;
    }
    case Action::Notice:
      if (opcode == Opcode::Announce || opcode == Opcode::V3Info) EndWait(L::T("Объявление клана сохранено."));
      break;
    case Action::EnemyAdd: {
      if (opcode != Opcode::Enemies) break;
      const bool added = std::ranges::any_of(
          *now.enemies, [&](const ClanEnemy& enemy) { return EqualsNoCase(enemy.name, Trim(enemyName)); });
      // After a failure the typed name stays for another try.
      if (added) enemyName.clear();
      Succeed(added, L::T("Клан добавлен во враги."), L::T("Список врагов не изменился."));
      break;
    }
    case Action::EnemyRemove:
      if (opcode != Opcode::Enemies) break;
      Succeed(std::ranges::count(*now.enemies, target, &ClanEnemy::clanId) == 0, L::T("Клан убран из врагов."),
              L::T("Список врагов не изменился."));
      break;
  }
}

void ClanDevelopmentWindow::ServerMessage(const SystemMessage& message) {
  // Texts that arrive during a plain query are not taken as the reason for anything.
  const bool waits = purchase || (wait.Pending() && !Waits(Action::Query));
  if (!IsOpen() || !waits || !CanAnswer(message)) return;
  if (std::string text = slot.messages.PlainMessageText(message); !text.empty()) serverText = std::move(text);
}

void ClanDevelopmentWindow::Observe() {
  // Runs before the check for an open window, so a purchase can also time out after closing.
  ObservePurchase();
  if (!IsOpen()) return;
  // The answer may arrive before the clan's record shows the new level.
  if (Waits(Action::LevelUp) && Level() > before) EndWait(L::F("Уровень клана повышен до {0}.", Level()));
  if (!wait.Overdue(Now())) return;
  if (Waits(Action::Query)) return EndWait("");
  // SilentEnd reads the current action, so it must be evaluated before Succeed ends the wait.
  Succeed(false, "", SilentEnd());
}

std::string ClanDevelopmentWindow::SilentEnd() const {
  switch (wait.current) {
    case Action::Notice: return L::T("Объявление не сохранено: нужны права лидера или управления рангами.");
    case Action::EnemyAdd:
    case Action::EnemyRemove: return L::T("Список врагов не изменился: нужны права на войны клана.");
    case Action::LevelUp:
      if (levelAnswered) return L::T("Повысить уровень не удалось: не хватает репутации клана.");
      [[fallthrough]];
    default: return L::T("Сервер не ответил. Повторите позже.");
  }
}

}  // namespace orvessa
