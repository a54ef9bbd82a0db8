/*
 * Takes a basic action by its number and either carries it out in the client or sends it to the
 * server as a plain request. ExecuteBasicAction checks that the action is possible and supported,
 * then Dispatch chooses the route, with WithOtherPlayer serving those aimed at another player.
 * Other features plug in through function members; IsActionSupported has to confirm the required
 * ones, as Dispatch calls them unchecked. What cannot be done at the moment ends in ActionHint and
 * a completed task. The hotkeys are separate and share only the check for an open question.
 */
#include "hud/actions/basic_actions.h"

#include <algorithm>

#include "controls/targeting/combat_interaction.h"
#include "engine/input/input.h"
#include "hud/status/screen_messages.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "session/senders/action_senders.h"
#include "session/senders/party_senders.h"
#include "session/senders/world_senders.h"
#include "state/combat/combat_store.h"
#include "state/combat/social_action_request.h"
#include "state/party/party_store.h"
#include "state/private_stores/private_stores_requests.h"
#include "state/recipes/recipes_requests.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

// Ids that the code below treats by name; others pass through as plain integers. Ids also go to
// the server unchanged, so the values must not be renumbered.
enum BasicAction : int {
  SitOrStand = 0,
  AttackTarget = 2,
  Trade = 3,
  NextTarget = 4,
  PickUp = 5,
  PartyInvite = 7,
  PartyLeave = 8,
  PartyKick = 9,
  SellStore = 10,
  PartyMatching = 11,
  BuyStore = 28,
  PartyLeader = 50,
  Duel = 58,
  Surrender = 59,
  PartyDuel = 60,
  PackageStore = 61,
  FriendInvite = 76,
  PreviousTarget = 92,
  NextFarTarget = 93,
  PreviousFarTarget = 94,
};

constexpr double NearRadius = 600, FarRadius = 1200, PickUpRadius = 200;

// Returns the request that closes the store or workshop of the seated player, and nullopt for any other StoreOperation.
std::optional<Bytes> QuitStoreRequest(std::int32_t operation) {
  switch (operation) {
    case StoreOperation::Sell:
    case StoreOperation::PackageSell: return PrivateStoresRequests::Quit(PrivateStoreKind::Sell);
    case StoreOperation::Buy: return PrivateStoresRequests::Quit(PrivateStoreKind::Buy);
    case StoreOperation::Manufacture: return RecipesRequests::QuitShop();
    default: return std::nullopt;
  }
}

// The senders yield a bool where actions return Task<>. AsyncAction bridges the two, so sends in
// this file go through here.
Task<> Sent(Task<bool> sending) {
  return AsyncAction([sending] { return sending; })();
}

}  // namespace

// Both ends of a range count: 12 and 17 are handled, 18 is not. Ids 10, 28 and 61 lie in these
// ranges too, but IsActionSupported has its own cases for them and asks for openPrivateStore
// instead.
bool BasicActions::HasQuorrelActionHandler(int id) {
  constexpr std::pair<int, int> Handled[] = {{0, 1},   {10, 10}, {12, 17},     {19, 19},     {21, 26},    {28, 39},
                                             {41, 48}, {51, 54}, {61, 62},     {66, 66},     {71, 73},    {78, 85},
                                             {87, 90}, {95, 95}, {1000, 1001}, {1003, 1017}, {1031, 1040}};
  return std::ranges::any_of(Handled, [id](const auto& range) { return id >= range.first && id <= range.second; });
}

// An id that depends on a function or window is supported only while that is present. A new case
// in Dispatch that calls such a function needs its counterpart here, or an empty function would be
// called.
bool BasicActions::IsActionSupported(int id) const {
  switch (id) {
    case AttackTarget:
    case NextTarget:
    case PreviousTarget:
    case NextFarTarget:
    case PreviousFarTarget:
    case PickUp:
    case PartyInvite: return true;
    case FriendInvite: return bool(inviteFriend);
    case Trade: return bool(inviteTrade);
    case PartyLeave:
    case PartyKick:
    case PartyLeader: return bool(confirmPartyAction);
    case SellStore:
    case BuyStore:
    case PackageStore: return bool(openPrivateStore);
    case PartyMatching: return c.windows.Has(GameWindowKind::PartyMatching);
    case Duel:
    case PartyDuel: return bool(challengeDuel);
    case Surrender: return bool(surrenderDuel);
    default: return HasQuorrelActionHandler(id);
  }
}

Task<> BasicActions::ExecuteBasicAction(int id) {
  // A missing session or player, or an action the character does not have, ends quietly; only an
  // unsupported action throws. Dispatch relies on the player checked here.
  if (!c.Session() || !c.Player() || !c.Stores().inventorySkills.IsBasicActionAvailable(id)) co_return;
  if (!IsActionSupported(id))
    throw InvalidOperationError(L::T("Это действие пока не поддерживается мобильным клиентом или текущим сервером"));
  co_await Dispatch(id);
}

Task<> BasicActions::Dispatch(int id) {
  const WorldEntity& player = *c.Player();
  switch (id) {
    case SitOrStand:
      // A seated player with an open store has to close it before standing up. In other cases the
      // action leaves the switch and is sent like any plain one.
      if (const auto quit = QuitStoreRequest(player.operationType); quit && player.sitting)
        return StandFromStore(*quit);
      break;
    case AttackTarget: return Attack();
    case NextTarget:
    case PreviousTarget: return CycleTarget(id == PreviousTarget, NearRadius);
    case NextFarTarget:
    case PreviousFarTarget: return CycleTarget(id == PreviousFarTarget, FarRadius);
    case PickUp: return PickUpNearest();
    case PartyLeave: return ConfirmPartyAction(PartyMemberActionKind::Leave, 0);
    case Surrender: {
      const std::optional<Task<>> surrendering = surrenderDuel();
      return surrendering ? *surrendering : ActionHint(L::T("Сейчас нет дуэли"));
    }
    case SellStore:
    case BuyStore:
    case PackageStore:
    case PartyMatching:
      // Opening one of these windows must not displace a question that still awaits its answer.
      if (QuestionOpen()) return ActionHint(L::T("Сначала закрой текущее окно или заверши подтверждение"));
      c.panel.Close();
      if (id != PartyMatching) return openPrivateStore(id);
      c.windows.Open(GameWindowKind::PartyMatching);
      return Task<>::Done();
    case Trade:
    case PartyInvite:
    case PartyKick:
    case PartyLeader:
    case Duel:
    case PartyDuel:
    case FriendInvite: {
      // While another target is being selected, the confirmed one is no longer meant.
      const WorldEntity* target = c.combat.Selecting() ? nullptr : c.Stores().world.Find(c.combat.TargetId());
      // Invitations and duels go by name, so a player whose name is still empty does not qualify.
      // A null target makes WithOtherPlayer show the hint that fits the action.
      const bool otherPlayer = target && !target->isNpc && target != &player && !target->name.empty();
      return WithOtherPlayer(id, otherPlayer ? target : nullptr);
    }
  }
  if (socialActionSent && SocialActionRequest::SocialId(id) > 0) socialActionSent(id);
  // Reached by ids without a case above and by sitting or standing without a store. The
  // force-attack setting travels as the control flag.
  return Sent(senders::UseAction(*c.Session(), id, c.combat.forceAttack, /*shift=*/false));
}

Task<> BasicActions::WithOtherPlayer(int id, const WorldEntity* other) {
  switch (id) {
    case Trade: return other ? inviteTrade(other->objectId) : ActionHint(L::T("Выбери другого игрока для обмена"));
    case PartyInvite:
      return other ? InvitePartyFromAction(other->name)
                   : ActionHint(L::T("Выбери игрока, которого нужно пригласить в группу"));
    case PartyKick:
      return other ? ConfirmPartyAction(PartyMemberActionKind::Kick, other->objectId)
                   : ActionHint(L::T("Выбери члена группы"));
    case PartyLeader:
      return other ? ConfirmPartyAction(PartyMemberActionKind::Transfer, other->objectId)
                   : ActionHint(L::T("Выбери нового лидера группы"));
    case FriendInvite:
      return other ? inviteFriend(other->name) : ActionHint(L::T("Выбери игрока для добавления в друзья"));
    // Of the ids that Dispatch passes on, only the two duels are left here.
    default:
      return other ? challengeDuel(other->name, id == PartyDuel)
                   : ActionHint(L::T("Выбери игрока, которого нужно вызвать на дуэль"));
  }
}

bool BasicActions::IsShown(int id) const {
  const SceneObject* avatar = c.actors.Avatar(id);
  return avatar && avatar->IsActiveInScene();
}

Task<> BasicActions::Attack() {
  const WorldEntity* target = c.Stores().world.Find(c.combat.TargetId());
  // The null test must come first, as the later conditions use the target. The attackable flag is
  // asked of NPCs alone; for players CanAttack decides.
  const bool attackable = target && target != c.Player() && IsShown(target->objectId) &&
                          c.Stores().combat->target.CanAttack(c.Stores().world) &&
                          (!target->isNpc || target->attackable);
  if (!attackable || c.combat.Selecting()) return ActionHint(L::T("Выбери доступную цель для атаки"));
  c.combat.Attack();
  return Task<>::Done();
}

// Sorts the visible monsters by squared distance, then by id, so that equal distances still have a
// fixed order, and takes the one after the current target. With monsters at 100, 200 and 300 and
// the one at 200 selected, next gives 300 and previous, sorting in reverse, gives 100.
int BasicActions::ActionTarget(bool previous, double radius) const {
  const WorldEntity* player = c.LivingPlayer();
  if (!player) return 0;
  using Rank = std::pair<double, int>;
  std::vector<Rank> candidates;
  std::optional<Rank> current;
  for (const auto& [id, actor] : c.Stores().world.Entities()) {
    const Rank rank{SquaredDistance(actor->position, player->position), id};
    // The distance is squared, so the radius is squared as well: 600 becomes 360000.
    if (!actor->isNpc || !actor->attackable || actor->dead || rank.first > radius * radius) continue;
    // Noted before the visibility test, so a current target that is not shown still marks the
    // place from which to continue.
    if (id == c.combat.TargetId()) current = rank;
    if (IsShown(id)) candidates.push_back(rank);
  }
  if (candidates.empty()) return 0;
  const auto comesFirst = [previous](const Rank& a, const Rank& b) { return previous ? a > b : a < b; };
  std::ranges::sort(candidates, comesFirst);
  // upper_bound finds the first candidate past the current rank even if that rank is not in the
  // list. At the end the search wraps to the front, and without a current target it starts there:
  // the nearest for next, the farthest for previous.
  const auto next = current ? std::ranges::upper_bound(candidates, *current, comesFirst) : candidates.end();
  return (next == candidates.end() ? candidates.front() : *next).second;
}

Task<> BasicActions::CycleTarget(bool previous, double radius) {
  const int id = ActionTarget(previous, radius);
  if (id == 0) return ActionHint(L::T("Рядом нет доступных целей"));
  // Selecting the current target again would attack it.
  if (id != c.combat.TargetId()) c.combat.Select(id);
  return Task<>::Done();
}

Task<> BasicActions::PickUpNearest() {
  const WorldPosition here = c.Player()->position;
  const GroundItem* nearest = nullptr;
  // Starting from the squared radius makes one comparison serve both as range limit and as search
  // for the minimum. An item exactly 200 away still counts, and of two equally near the later one
  // wins.
  double least = PickUpRadius * PickUpRadius;
  for (const auto& [id, item] : c.Stores().world.lifecycle.Drops()) {
    if (const double distance = SquaredDistance(item.position, here); distance <= least) {
      least = distance;
      nearest = &item;
    }
  }
  if (!nearest) return ActionHint(L::T("Рядом нет предметов для подбора"));
  return Sent(senders::PickUp(*c.Session(), *nearest, here));
}

Task<> BasicActions::InvitePartyFromAction(const std::string& name) {
  PartyStore& party = c.Stores().party;
  // The store is told who the player is before it is asked what that player may do.
  party.ObserveActor(c.Player()->objectId);
  if (!party.CanInvite(c.Player()->objectId, name))
    return ActionHint(L::T("Приглашать может лидер; в группе должно быть свободное место"));
  // An existing party keeps its loot rule; a new one starts with Finder.
  const int rule = party.InParty() ? party.LootRule() : PartyLootRule::Finder;
  c.windows.Open(GameWindowKind::Party);  // shows what comes of it
  return inviteParty ? inviteParty(name, rule) : Sent(senders::InviteParty(*c.Session(), name, rule));
}

Task<> BasicActions::ConfirmPartyAction(PartyMemberActionKind kind, int targetId) {
  PartyStore& party = c.Stores().party;
  party.ObserveActor(c.Player()->objectId);
  // Leaving requires only membership, which is why Dispatch can pass 0 as the target. Kicking and
  // handing over leadership also need the right to manage that member.
  if (!party.InParty() || (kind != PartyMemberActionKind::Leave && !party.CanManage(c.Player()->objectId, targetId)))
    return ActionHint(L::T("Выбери другого участника своей группы; управлять составом может текущий лидер"));
  return confirmPartyAction(kind, targetId);
}

Task<> BasicActions::StandFromStore(Bytes quit) {
  // The shared pointer keeps the session alive across the wait. The comparison afterwards drops
  // the second request if the client has meanwhile lost or changed its session.
  const std::shared_ptr<GameSession> session = c.client.session;
  co_await Sent(session->SendWorld(std::move(quit)));
  if (c.Session() == session.get())
    co_await Sent(senders::UseAction(*session, SitOrStand, /*control=*/false, /*shift=*/false));
}

Task<> BasicActions::ActionHint(std::string message) {
  // An action from the bar or the ring leaves the panel closed, and its notice unseen.
  if (!c.panel.IsOpen()) messages.ShowHint(message);
  // Moved last, because ShowHint above still needs the text.
  c.panel.slot.notice = std::move(message);
  return Task<>::Done();
}

bool BasicActions::QuestionOpen() const {
  return c.ui.open.worldActions || c.ui.open.clanInvitation || c.windows.Window() == GameWindowKind::Commerce;
}

void BasicActions::UpdateActionHotkeys() {
  const Input& input = c.engine.input;
  // The letter must go down in this frame while a modifier on either side is held, so holding the
  // keys does not repeat the command.
  const bool actions = input.Pressed(Key::C) && (input.Held(Key::LeftControl) || input.Held(Key::RightControl));
  const bool figures = input.Pressed(Key::T) && (input.Held(Key::LeftAlt) || input.Held(Key::RightAlt));
  if ((!actions && !figures) || !c.client.InWorld() || c.client.applicationPaused || !c.Player()) return;
  const Ref<Element> focused = c.document.panel->Focused();
  // In a text field Ctrl+C has to remain the copy command.
  if ((focused && focused->Closest<TextField>()) || c.ui.open.exitWindow || c.hud.Editing() ||
      c.Stores().world.doorConfirmation)
    return;
  if (QuestionOpen()) {
    // Ctrl+C explains why nothing opens; Alt+T is dropped silently.
    if (actions)
      c.Toolkit().ShowTooltip(L::T("Действия"), L::T("Сначала закрой текущее окно или заверши подтверждение."),
                              c.document.root);
    return;
  }
  c.windows.Close();
  c.panel.Show(actions ? PanelTab::Actions : PanelTab::CharacterStats);
}

}  // namespace orvessa
