/*
 * Runs the quests that townspeople give, from the offer to the reward. Dialogue links come back as
 * bypass commands, which lead through List, Describe, Take and Finish, while the client's journal
 * window sends its own requests. All of them work on one journal per player, where a missing entry
 * means the quest is not taken and a done entry is kept for good. Died moves a quest from stage to
 * stage, and only a quest at its last stage can be finished with its giver.
 */
#include <algorithm>

#include "runtime/text.h"
#include "sample_game/journeys.h"
#include "sample_game/townspeople.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/journey_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/world/postures.h"
#include "state/friends/social_requests.h"
#include "state/quests/quest_journal_requests.h"

namespace orvessa::sandbox {
namespace {

using Kind = QuestNotificationKind;
using Status = QuestJournalStatus;

constexpr int Kort = sample::TownsmanNamed("Kort").id;
// ClientOffset separates quest ids here from those in the journal and notifications: quest 3 is
// 10003 there. Abort and teleport requests carry the larger number, so it is subtracted on the way
// in.
constexpr int ClientOffset = 10'000, NearTheTop = 2;
constexpr double WelcomeSeconds = 12;  // by then the world has been loaded
constexpr const char* Welcome = "Корту на причале нужен помощник";
// What Kort says, in paragraphs, when nobody has work for the player.
constexpr std::string_view Sights =
    "Больше работы пока нет, зато есть на что посмотреть.</p>"
    "<p>Паром ходит на остров. Там маяк и чайки, а Белого волка новичку лучше не трогать.</p>"
    "<p>За выпасом Серый лес: водопад, волки и кабаны.";

// Stages count from 1, so the current one is stages[stage - 1]. The kills belong to the current
// stage alone.
struct Progress {
  int stage = 1, kills = 0;
  bool done = false;
};

// Quests given by townspeople. Killed beasts advance them, and their giver completes them.
class Quests final : public Feature {
 public:
  explicit Quests(World& world) : Feature(world) {
    world.OnBypass("quests", [this](const Command& c) { List(c.player); });
    world.OnBypass("quest", [this](const Command& c) { Describe(c.player, Asked(c)); });
    world.OnBypass("quest_take", [this](const Command& c) { Take(c.player, Asked(c)); });
    world.OnBypass("quest_done", [this](const Command& c) { Finish(c.player, Asked(c)); });
    world.On(QuestJournalRequest::List,
             [this](Request r) { r.player.Tell(packets::QuestJournal(JournalOf(r.player))); });
    world.On(QuestJournalRequest::Progress, [this](Request r) { TellProgress(r.player); });
    world.On(QuestJournalRequest::Acceptable, [this](Request r) {
      const auto open =
          std::ranges::count_if(sample::TownQuests(), [&](const auto& quest) { return IsOpen(r.player, quest); });
      r.player.Tell(packets::AcceptableQuests(int(open)));
    });
    world.On(QuestJournalRequest::Abort, [this](Request r) { Abort(r.player, r.fields.D()); });
    world.On(QuestJournalRequest::Teleport, [this](Request r) { Teleport(r, r.fields.D() - ClientOffset); });
    world.On(SocialRequest::Quests, [this](Request r) { TellList(r.player); });
  }

 private:
  using Journal = std::map<int, Progress>;  // by the quest

  // Throws for an unknown id, so the handlers behind it can rely on a real quest. They still have
  // to check whether this player may act on it.
  static const sample::Quest& Asked(const Command& c) {
    const sample::Quest* quest = sample::FindQuest(c.Number(0));
    if (!quest) throw ArgumentError("There is no such quest");
    return *quest;
  }
  // The command in the link returns to the handlers registered in the constructor, so its first
  // word must match a name there and the quest id must follow as argument 0.
  static std::string Link(std::string_view command, std::string_view caption, std::string_view icon = "quest") {
    return Concat("<a action=\"bypass -h ", command, "\" icon=\"", icon, "\">", caption, "</a>");
  }
  // The text is placed inside an open paragraph. Longer texts therefore separate their paragraphs
  // with "</p><p>" and neither open the first nor close the last.
  static void Page(const Actor& player, std::string_view text, std::string_view links = {}) {
    player.Tell(packets::NpcPage(player.targetId, Concat("<html><body><p>", text, "</p>", links,
                                                         Link("npc_page", "Назад", "return"), "</body></html>")));
  }
  // True for the last step of the journal, which leads back to the giver.
  static bool IsLast(const sample::Quest& quest, const Progress& progress) {
    return progress.stage == std::ssize(quest.stages);
  }

  // Returns null for a quest never taken or cancelled. Looking also creates an empty journal for a
  // player who has none. The pointer stays valid until that entry is erased, since map nodes do
  // not move.
  const Progress* Find(const Actor& player, int quest) {
    const auto found = journals[player.Id()].find(quest);
    return found == journals[player.Id()].end() ? nullptr : &found->second;
  }
  // A quest already in the journal is not open, finished or not. A maxLevel of 0 means no upper
  // limit and an after of 0 means no earlier quest; otherwise the earlier quest must be done, not
  // just taken.
  bool IsOpen(const Actor& player, const sample::Quest& quest) {
    const Progress* before = quest.after ? Find(player, quest.after) : nullptr;
    return !Find(player, quest.id) && player.body.level >= quest.minLevel &&
           (quest.maxLevel == 0 || player.body.level <= quest.maxLevel) && (!quest.after || (before && before->done));
  }
  // Gives the template of the player's current target, or 0 without one, so targeting somebody
  // else changes which quests can be listed, taken or finished.
  int TalksTo(const Actor& player) const {
    const Actor* npc = world.Find(player.targetId);
    return npc ? npc->body.templateId : 0;
  }

  void List(const Actor& player) {
    std::string begun, open;
    for (const sample::Quest& quest : sample::TownQuests()) {
      if (quest.giver != TalksTo(player)) continue;
      const Progress* progress = Find(player, quest.id);
      // Keeps quests that are under way and those that could be taken now. The two kinds are
      // gathered apart so that begun ones are shown first and decide the greeting.
      if (progress ? progress->done : !IsOpen(player, quest)) continue;
      (progress ? begun : open) += Link(Concat("quest ", quest.id), quest.title.ru);
    }
    Page(player,
         !begun.empty()            ? "Как наше дело?"
         : !open.empty()           ? "Есть одно дело. Возьмёшься?"
         : TalksTo(player) == Kort ? WayOnward(player)
                                   : "Пока дел нет. Загляни позже.",
         begun + open);
  }

  // Returns where Kort sends a player who has done all his quests, as paragraphs.
  std::string WayOnward(const Actor& player) {
    std::string work;
    // Looks at the quests of all givers, not just Kort's. Each rumour opens a new paragraph, and
    // if there is none the sights are described instead.
    for (const sample::Quest& quest : sample::TownQuests())
      if (IsOpen(player, quest)) work += Concat("</p><p>", quest.rumour.ru);
    return work.empty() ? std::string(Sights) : Concat("У меня всё сделано. Помоги теперь другим.", work);
  }

  void Describe(const Actor& player, const sample::Quest& quest) {
    const Progress* progress = Find(player, quest.id);
    // Neither the giver nor the level is checked here, because Take and Finish check for
    // themselves before they change the journal.
    if (!progress) return Page(player, quest.offer.ru, Link(Concat("quest_take ", quest.id), "Я возьмусь"));
    const bool isDone = IsLast(quest, *progress);
    Page(player, isDone ? "Вижу, всё получилось." : quest.reminder.ru,
         isDone ? Link(Concat("quest_done ", quest.id), "Дело сделано") : "");
  }

  void Take(Actor& player, const sample::Quest& quest) {
    // Checked again because the link may be used after the level, the journal or the target has
    // changed.
    if (!IsOpen(player, quest) || quest.giver != TalksTo(player)) throw ArgumentError("The quest is not open to him");
    journals[player.Id()][quest.id] = {};
    Notify(player, quest.id, Kind::Accepted, 1);
    Page(player, "Вот и славно. Всё записано в журнале, цель отмечена на карте.");
  }

  void Finish(Actor& player, const sample::Quest& quest) {
    const Progress* progress = Find(player, quest.id);
    // Refusing a done quest here is what keeps the reward from being paid twice.
    if (!progress || progress->done || !IsLast(quest, *progress) || quest.giver != TalksTo(player))
      throw ArgumentError("The quest is not at its end");
    journals[player.Id()][quest.id].done = true;
    world.Get<Bag>().Give(player, Bag::Money, quest.reward);
    Notify(player, quest.id, Kind::Completed, 0);
    // Kort's chain ends with a quest that no other quest names as its predecessor. Only then does
    // the page go on to tell where else there is work.
    const bool isKortsLast =
        quest.giver == Kort && !std::ranges::count(sample::TownQuests(), quest.id, &sample::Quest::after);
    Page(player, Concat(quest.thanks.ru, "</p><p>+", packets::Ostra(quest.reward),
                        isKortsLast ? Concat("</p><p>", WayOnward(player)) : ""));
  }

  void Abort(const Actor& player, std::int32_t clientId) {
    const Progress* progress = Find(player, clientId - ClientOffset);
    if (!progress || progress->done) return player.Tell(packets::ActionFailed());
    // Erasing drops the stage and the kills, so the quest can be taken again from the start. The
    // progress pointer is dead after this line.
    journals[player.Id()].erase(clientId - ClientOffset);
    Notify(player, clientId - ClientOffset, Kind::Cancelled, 0);
  }

  void Teleport(Request r, int questId) {
    const sample::Quest* quest = sample::FindQuest(questId);
    const Progress* progress = Find(r.player, questId);
    // Stays null for an unknown, untaken or finished quest, so the check below refuses these just
    // like a stage that allows no teleport.
    const sample::QuestStage* stage =
        quest && progress && !progress->done ? &quest->stages[progress->stage - 1] : nullptr;
    if (!stage || !stage->teleport || !IsAtPeace(r.player) || r.player.watches || r.player.body.dead) return r.Refuse();
    world.Teleport(r.player, {stage->at.x, stage->at.y, stage->at.z});
  }

  // Tells a player on his first visit where to begin, if Kort is there.
  void Entered(Actor& player) override {
    // try_emplace reports true only if the player had no journal yet, so later arrivals end here.
    // It runs before the test of the inhabitants, so a small world creates the journal too.
    if (!journals.try_emplace(player.Id()).second || world.inhabitants < SandboxOptions::AllInhabitants) return;
    world.After(WelcomeSeconds, player, [this](Actor& newcomer) {
      // Looked at again after the delay, because the newcomer may have taken a quest in the
      // meantime.
      if (journals[newcomer.Id()].empty())
        newcomer.Tell(packets::ScreenText({.position = NearTheTop, .timeMilliseconds = 10000, .text = Welcome}));
    });
  }

  void Died(Actor& victim, Actor* killer) override {
    const Actor* player = world.PlayerBehind(killer);
    if (!player) return;
    for (auto& [id, progress] : journals[player->Id()]) {
      // The lookup needs no check, since only Take adds entries and it gets its quest from Asked.
      const sample::Quest& quest = *sample::FindQuest(id);
      const sample::QuestStage& stage = quest.stages[progress.stage - 1];
      // The kill is counted last, only when the beast fits an unfinished quest. With 3 kills
      // needed, the first two make 1 and 2 and go on to the next quest; the third makes 3 and ends
      // the stage.
      if (progress.done || stage.beast == 0 || stage.beast != victim.body.templateId || ++progress.kills < stage.kills)
        continue;
      progress.kills = 0;
      // The stage is raised inside the call, so the text below already names the next target. That
      // needs a following stage, so a quest's last stage must have beast 0.
      Notify(*player, id, Kind::Progressed, ++progress.stage);
      player->Tell(packets::ScreenText(
          {.position = NearTheTop,
           .timeMilliseconds = 6000,
           .text = packets::Spoken("Вестей ждёт {0}", packets::Spoken(quest.stages[progress.stage - 1].target.ru))}));
    }
  }

  static void Notify(const Actor& player, int quest, Kind kind, int stage) {
    player.Tell(packets::QuestNotification({quest + ClientOffset, stage, kind}));
  }

  std::vector<QuestJournalEntry> JournalOf(const Actor& player) {
    std::vector<QuestJournalEntry> rows;
    for (const auto& [id, progress] : journals[player.Id()])
      rows.push_back({id + ClientOffset, progress.stage, progress.done ? Status::Completed : Status::Started});
    return rows;
  }
  void TellProgress(const Actor& player) {
    auto rows = JournalOf(player);
    // The journal shows finished quests as well; the progress packet carries only those under way.
    std::erase_if(rows, [](const QuestJournalEntry& row) { return row.status != Status::Started; });
    player.Tell(packets::QuestProgress(rows));
  }
  void TellList(const Actor& player) {
    std::vector<Quest> rows;
    // The stage is sent as a single bit: stage 1 gives 1, stage 3 gives 4.
    for (const auto& [id, progress] : journals[player.Id()])
      if (!progress.done) rows.push_back({id, 1 << (progress.stage - 1)});
    player.Tell(packets::QuestList(rows));
  }

  std::map<std::int32_t, Journal> journals;  // by player
};

}  // namespace

void AddQuests(World& world) { world.Add<Quests>(); }

}  // namespace orvessa::sandbox
