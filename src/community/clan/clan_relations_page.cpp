/*
 * Builds the war and alliance pages of the clan window. Each first calls BuildQuestion: while a
 * question is open, it takes the place of the page's content. Buttons for wars, dismissal and
 * leaving don't send anything themselves but put a question to ClanRelations, which holds the
 * sender and the data to reread; confirming it calls SendRelation. An invitation is the exception
 * and is sent without a question.
 */
#include "community/clan/clan_relations_page.h"

#include "community/boards/clan_board.h"
#include "community/clan/clan_senders.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "ui/toolkit/back_key.h"
#include "windows/shared/nearby_player.h"

namespace orvessa {
namespace {

// These numbers, and those below, just fill the texts. No button on this page is disabled because
// of them, so changing one alters what the player reads, not what can be sent.
constexpr int WarMinimumLevel = 3, WarMinimumMembers = 15, WarPenaltyDays = 5;
constexpr int AllyRejoinDays = 1, AllyRecreateDays = 10, AllyCreateLevel = 5;

// Returns the untranslated text; BuildWar passes it through L::T. The empty string covers a value
// outside the enumeration.
const char* Describe(ClanWarSide side) {
  switch (side) {
    case ClanWarSide::Declared: return L::N("Мы объявили войну");
    case ClanWarSide::Attacker: return L::N("Объявили войну нам");
    case ClanWarSide::Mutual: return L::N("Взаимная война");
  }
  return "";
}

}  // namespace

// Choosing a player to invite changes the key, but typing a clan name does not: BuildDeclaration
// updates its button in place instead.
void ClanRelationsPage::Key(ViewKey& key) const { key.Add(management.store.Revision(), inviteTarget); }

void ClanRelationsPage::Reset() {
  warDraft.clear();
  inviteTarget = 0;
}

// Returns true when a question was drawn, and the caller must then stop. The notice is drawn in
// either case, so the server's answer stays visible above the normal page too.
bool ClanRelationsPage::BuildQuestion(Parent body) {
  if (!relations.Notice().empty()) ToolkitUI::Text(body, relations.Notice(), "clan-answer");
  if (!relations.Asked()) return false;
  // A copy, because both buttons clear the stored question: Cancel drops it, and SendRelation
  // resets it before it sends. The confirming action therefore works from its own title, sender
  // and reread.
  const ClanRelations::Question asked = *relations.Asked();
  const Ref<Element> card = ToolkitUI::Box(body, "modal-notice clan-question");
  ToolkitUI::Text(card, asked.title, "modal-notice-title");
  if (!asked.detail.empty()) ToolkitUI::Text(card, asked.detail, "modal-notice-detail");
  const Ref<Element> actions = ToolkitUI::Box(card, "row modal-notice-actions");
  // The back key presses Cancel, so leaving the question that way sends nothing.
  PressOnBack(slot.toolkit.Button(actions, L::T("Отмена"), [this] { relations.DropQuestion(); },
                                  {.name = "clan-question-cancel"}));
  // Disabled while another change is being sent or the connection is down, the same condition that
  // SendRelation checks again at the press.
  slot.toolkit.Request(actions, asked.action,
                       [this, asked] { return relations.SendRelation(asked.send, asked.reread); },
                       {.name = "clan-question-confirm", .kind = ButtonKind::Danger, .enabled = relations.CanSend()});
  return true;
}

// ---- Wars

void ClanRelationsPage::BuildWars(Parent body) {
  if (BuildQuestion(body)) return;
  const ClanRelationsStore& store = relations.store;
  // Without the privilege the list of wars is still shown, but with a hint in place of the
  // declaration and without buttons in its rows.
  const bool manages = management.store.Allows(ClanPrivilege::War);
  if (manages) {
    BuildDeclaration(body);
  } else {
    boards::Hint(body, L::T("Объявлять и прекращать войны может лидер клана или ранг с правом «Войны клана»."));
  }
  // Not having the list differs from having an empty one. In the world the list is expected to
  // arrive, so loading is shown; otherwise the player is told to refresh.
  if (!store.WarsKnown()) {
    if (slot.client.InWorld()) {
      ToolkitUI::Loading(body);
    } else {
      ToolkitUI::EmptyState(body, L::T("Список войн не получен"), "attack",
                            L::T("Нажми «Обновить», чтобы повторить запрос."));
    }
    return;
  }
  if (store.Wars().empty()) {
    ToolkitUI::EmptyState(body, L::T("Клан ни с кем не воюет"), "attack");
    return;
  }
  // The declared and attacker counts both include mutual wars, so these are subtracted to count
  // each war once. With 5 declared, 3 against us and 2 mutual, the line reads 2, 3 and 1.
  ToolkitUI::Text(body,
                  Concat(L::F("Взаимные: {0}", store.MutualCount()), "   ·   ",
                         L::F("Мы объявили: {0}", store.DeclaredCount() - store.MutualCount()), "   ·   ",
                         L::F("Против нас: {0}", store.AttackerCount() - store.MutualCount())),
                  "section");
  const Ref<Element> list = ToolkitUI::Scroll(body, "grow board-list");
  for (const ClanWar& war : store.Wars()) BuildWar(list, war, manages);
}

void ClanRelationsPage::BuildDeclaration(Parent body) {
  const Ref<Element> row = ToolkitUI::Box(body, "row clan-filter");
  // The field's callback needs a button that is created after the field. Both share this holder,
  // which is filled as soon as the button exists; the callback must not run before that.
  const auto button = std::make_shared<Ref<ui::Button>>();
  // Keeps the draft and switches the button directly, so that a name of spaces can't be declared
  // on and the field is not rebuilt while the player types.
  const auto typed = [this, button](const std::string& text) {
    warDraft = text;
    (*button)->SetEnabled(relations.CanSend() && !IsBlank(warDraft));
  };
  ToolkitUI::Field(row, "", warDraft, typed,
                   {.name = "clan-war-name",
                    .classes = "grow board-field",
                    .maxLength = ClanRelationRequests::ClanNameLength,
                    .placeholder = L::T("Название клана")});
  *button = slot.toolkit.Button(
      row, L::T("Объявить войну"), [this] { AskDeclareWar(std::string(Trim(warDraft))); },
      {.name = "clan-war-declare", .kind = ButtonKind::Primary, .enabled = relations.CanSend() && !IsBlank(warDraft)});
  boards::Hint(body, L::F("Нужен клан от {0}-го уровня и от {1} участников. С кланом своего альянса воевать нельзя.",
                          WarMinimumLevel, WarMinimumMembers));
}

void ClanRelationsPage::BuildWar(Parent list, const ClanWar& war, bool manages) {
  const Ref<Element> row = boards::Row(slot.toolkit, list, {.title = war.name, .detail = L::T(Describe(war.side))});
  if (!manages) return;
  const bool enabled = relations.CanSend();
  // The other clan alone declared this war. Answering it is a declaration of our own, so it asks
  // the same question as the field above; stopping and surrendering are offered for wars that we
  // declared, mutual ones included.
  if (!war.DeclaredByUs()) {
    slot.toolkit.Button(row, L::T("Ответить##war"), [this, name = war.name] { AskDeclareWar(name); },
                        {.enabled = enabled});
    return;
  }
  // Pressing the button just opens the question. The name is copied into the action because the
  // list of wars may be replaced before the player confirms.
  const auto stop = [this, name = war.name] {
    relations.Ask({.title = L::F("Прекратить войну с кланом «{0}»?", name),
                   .detail = L::F("Пока кто-то из клана в бою, прекратить войну нельзя. Снова объявить войну этому "
                                  "клану можно будет через {0} дн.",
                                  WarPenaltyDays),
                   .action = L::T("Прекратить войну"),
                   .send = With(senders::StopClanWar, name),
                   .reread = {.wars = true}});
  };
  // Differs from stopping in its sender and in the penalty that the question announces. Both
  // reread the wars, since the war should be gone from the list afterwards.
  const auto surrender = [this, name = war.name] {
    relations.Ask({.title = L::F("Сдаться клану «{0}»?", name),
                   .detail = L::T("Война закончится сразу, но ты получишь штраф опыта, как при смерти."),
                   .action = L::T("Сдаться"),
                   .send = With(senders::SurrenderClanWar, name),
                   .reread = {.wars = true}});
  };
  slot.toolkit.Button(row, L::T("Прекратить"), stop, {.enabled = enabled});
  slot.toolkit.Button(row, L::T("Сдаться"), surrender, {.enabled = enabled});
}

void ClanRelationsPage::AskDeclareWar(std::string clan) {
  // The name comes trimmed from the field, so a draft of spaces ends here as well.
  if (clan.empty()) return;
  // The draft is dropped when the question opens, not when it is confirmed. Cancelling therefore
  // returns to an empty field.
  warDraft.clear();
  relations.Ask({.title = L::F("Объявить войну клану «{0}»?", clan),
                 .detail = L::F("Участники обоих кланов станут противниками. После окончания войны объявить её этому "
                                "клану снова можно будет через {0} дн.",
                                WarPenaltyDays),
                 .action = L::T("Объявить войну"),
                 .send = With(senders::DeclareClanWar, clan),
                 .reread = {.wars = true}});
}

// ---- The alliance

void ClanRelationsPage::BuildAlliance(Parent body) {
  // An open question hides the alliance, including the buttons that would open another question.
  if (BuildQuestion(body)) return;
  const ClanRelationsStore& store = relations.store;
  // Unknown and absent are separate states: the store can know that there is no alliance, which
  // the next check handles.
  if (!store.AllianceKnown()) {
    if (slot.client.InWorld()) {
      ToolkitUI::Loading(body);
    } else {
      ToolkitUI::EmptyState(body, L::T("Сведения об альянсе не получены"), "crest",
                            L::T("Нажми «Обновить», чтобы повторить запрос."));
    }
    return;
  }
  if (!store.Alliance()) {
    ToolkitUI::EmptyState(body, L::T("Клан не состоит в альянсе"), "crest",
                          L::F("Альянс создаёт лидер клана от {0}-го уровня у мастера гильдии. Приглашение в чужой "
                               "альянс получает лидер клана.",
                               AllyCreateLevel));
    return;
  }
  const AllianceInfo& alliance = *store.Alliance();
  const auto& overview = slot.client.stores.social.ClanOverview();
  // The alliance's id equals the id of its leading clan. With clan 7, an alliance id of 7 makes
  // the player the head, while 9 means that another clan leads. The test against 0 keeps a clan
  // without an alliance, or an id not yet known, from matching. The player must also lead the
  // clan.
  const bool heads =
      management.store.Leads() && overview && overview->allyId != 0 && overview->allyId == relations.ClanId();
  const Ref<Element> list = ToolkitUI::Scroll(body, "grow board-list");
  ToolkitUI::Text(list, alliance.name, "title");
  ToolkitUI::Text(list, L::F("Глава: {0} · лидер {1}", alliance.leaderClan, alliance.leaderName), "dim");
  ToolkitUI::Text(list,
                  L::F("Кланов: {0} · в игре {1} из {2}", int(alliance.clans.size()), alliance.online, alliance.total),
                  "dim");
  BuildClans(list, alliance, heads);
  if (heads) BuildInvitation(list);
  BuildAllianceEnd(list, alliance, heads);
}

void ClanRelationsPage::BuildClans(Parent list, const AllianceInfo& alliance, bool heads) {
  ToolkitUI::Text(list, L::T("Кланы альянса"), "section");
  for (const AllianceClan& clan : alliance.clans) {
    // The list marks the leading clan by name only, so names are compared here, without regard to
    // case.
    const bool leads = EqualsNoCase(clan.name, alliance.leaderClan);
    const Ref<Element> row = boards::Row(
        slot.toolkit, list,
        {.title = clan.name,
         .detail = L::F("Ур. {0} · лидер {1} · в игре {2}/{3}", clan.level, clan.leader, clan.online, clan.total),
         .figure = leads ? L::T("глава") : ""});
    // The head can't dismiss its own clan; its way out is to dissolve the alliance.
    if (heads && !leads)
      slot.toolkit.Button(row, L::T("Исключить"), [this, name = clan.name] { AskDismiss(name); },
                          {.enabled = relations.CanSend()});
  }
}

// Both periods in the text use the same constant. Just the alliance is reread, because the
// player's own clan stays in it.
void ClanRelationsPage::AskDismiss(std::string clan) {
  relations.Ask({.title = L::F("Исключить клан «{0}» из альянса?", clan),
                 .detail = L::F("Клан сможет вступить в альянс снова через {0} дн., а альянс сможет принять новый клан "
                                "тоже не раньше чем через {0} дн.",
                                AllyRejoinDays),
                 .action = L::T("Исключить"),
                 .send = With(senders::DismissAllyClan, clan),
                 .reread = {.alliance = true}});
}

void ClanRelationsPage::BuildAllianceEnd(Parent list, const AllianceInfo& alliance, bool heads) {
  // For anyone but the clan's leader the page ends with this hint, whether or not the clan heads
  // the alliance.
  if (!management.store.Leads())
    return boards::Hint(list, L::T("Альянсом управляет лидер клана-главы; выйти из альянса может лидер клана."));
  // Dissolving and leaving both change the player's own clan, not just the alliance, so the roster
  // is requested as well.
  const auto dissolve = [this, name = alliance.name] {
    relations.Ask({.title = L::F("Распустить альянс «{0}»?", name),
                   .detail = L::F("Все кланы покинут альянс. Создать новый альянс можно будет только через {0} дн. Во "
                                  "время осады распустить альянс нельзя.",
                                  AllyRecreateDays),
                   .action = L::T("Распустить"),
                   .send = [this] { return senders::DissolveAlly(*slot.client.session); },
                   .reread = {.alliance = true, .roster = true}});
  };
  const auto leave = [this, name = alliance.name] {
    relations.Ask({.title = L::F("Вывести клан из альянса «{0}»?", name),
                   .detail = L::F("Вступить в альянс снова клан сможет через {0} дн.", AllyRejoinDays),
                   .action = L::T("Покинуть альянс"),
                   .send = [this] { return senders::LeaveAlly(*slot.client.session); },
                   .reread = {.alliance = true, .roster = true}});
  };
  const Ref<Element> row = ToolkitUI::Box(list, "row board-buttons");
  ToolkitUI::Box(row, "grow");  // the confirming button appears at the left, away from this one
  // One button fits each case: the head dissolves the alliance, the leader of another member clan
  // leaves it.
  if (heads) {
    slot.toolkit.Button(row, L::T("Распустить альянс…"), dissolve, {.enabled = relations.CanSend()});
  } else {
    slot.toolkit.Button(row, L::T("Покинуть альянс…"), leave, {.enabled = relations.CanSend()});
  }
}

// The membership must be known before the clan id means anything. The player must have a clan
// other than ours and be in no alliance. Whether the player leads that clan is not checked, which
// is why the hint in BuildInvitation asks for a leader.
bool ClanRelationsPage::IsCandidate(const WorldEntity& actor) const {
  return IsNearbyPlayer(slot.client.stores.world, actor) && !actor.name.empty() && actor.clanMembershipKnown &&
         actor.clanId > 0 && actor.clanId != relations.ClanId() && actor.allyId == 0;
}

// Returns the players whose clans can be invited, with the player's target first.
std::vector<const WorldEntity*> ClanRelationsPage::Candidates() const {
  const WorldStores& stores = slot.client.stores;
  std::vector<const WorldEntity*> found;
  // The target is added before the loop, so the limit can't push it out when many players are
  // nearby.
  const WorldEntity* target = stores.world.Find(stores.TargetId());
  if (target && IsCandidate(*target)) found.push_back(target);
  for (const auto& [id, actor] : stores.world.Entities()) {
    // The limit includes the target: with a suitable target, one place fewer is left for the
    // others.
    if (std::ssize(found) == InviteCandidates) break;
    // The target is already in the list if it is suitable, and must not appear twice.
    if (id != stores.TargetId() && IsCandidate(*actor)) found.push_back(actor.get());
  }
  return found;
}

// Called for the head of the alliance only. The candidates are pointers into the world's entities
// and are used just during this build; the buttons keep ids instead.
void ClanRelationsPage::BuildInvitation(Parent list) {
  ToolkitUI::Text(list, L::T("Пригласить клан"), "section");
  boards::Hint(list, L::T("Выбери лидера другого клана рядом с собой; приглашение он примет в течение 15 секунд."));
  const std::vector<const WorldEntity*> candidates = Candidates();
  if (candidates.empty()) {
    ToolkitUI::EmptyState(list, L::T("Рядом нет игроков из других кланов"), "party");
    return;
  }
  // The chosen player may have gone away or joined an alliance since the last build. The choice
  // then falls back to 0, which disables the invitation below.
  const WorldEntity* selected = slot.client.stores.world.Find(inviteTarget);
  if (!selected || !IsCandidate(*selected)) inviteTarget = 0;
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap board-chips");
  for (const WorldEntity* actor : candidates) {
    // The clan's name may not be known yet; the button then shows the player's name alone.
    const std::string* clan = slot.client.stores.social.PledgeName(actor->clanId);
    const std::int32_t id = actor->objectId;
    // A second press on the chosen player clears the choice: with 42 chosen, pressing 42 gives 0
    // and pressing 50 gives 50. The changed id alters Key.
    slot.toolkit.Button(row, clan ? Concat(actor->name, " · ", *clan) : actor->name,
                        [this, id] { inviteTarget = inviteTarget == id ? 0 : id; },
                        {.name = Concat("clan-ally-candidate-", id),
                         .classes = id == inviteTarget ? "board-segment selected" : "board-segment"});
  }
  // The id is read at the press and then held by the inner action, so a later choice can't
  // redirect an invitation already being sent. Nothing is reread, because the alliance stays the
  // same until the other side accepts.
  const auto invite = [this] {
    return relations.SendRelation(
        [this, id = inviteTarget] { return senders::InviteToAlly(*slot.client.session, id); });
  };
  slot.toolkit.Request(
      ToolkitUI::Box(list, "row board-buttons"), L::T("Пригласить в альянс"), invite,
      {.name = "clan-ally-invite", .kind = ButtonKind::Primary, .enabled = relations.CanSend() && inviteTarget != 0});
}

}  // namespace orvessa
