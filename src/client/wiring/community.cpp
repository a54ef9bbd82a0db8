/*
 * Gives the HUD's actions and the target's social menu their party, duel and friend functions,
 * which are methods of the windows. The functions keep pointers to these windows, so the windows
 * must stay where they are. The windows and both parts of the HUD must exist beforehand.
 */
#include "client/wiring/community.h"

#include "client/client_features.h"
#include "community/duel/duel_window.h"
#include "community/friends/friends_window.h"
#include "community/party/party_panel.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "hud/others_hud.h"
#include "windows/game_windows.h"

namespace orvessa {

void WireCommunity(ClientFeatures& f) {
  BasicActions& actions = f.hud->Actions();
  PartyPanel& party = f.windows->Get<PartyPanel>();
  actions.inviteParty = std::bind_front(&PartyPanel::Invite, &party);
  actions.confirmPartyAction = [&party](PartyMemberActionKind kind, int targetId) {
    party.OpenMemberAction(kind, targetId);
    // The task is finished as soon as the question is open; it does not wait for the player's
    // answer.
    return Task<>::Done();
  };

  DuelWindow& duel = f.windows->Get<DuelWindow>();
  actions.challengeDuel = std::bind_front(&DuelWindow::ChallengeDuel, &duel);
  actions.surrenderDuel = std::bind_front(&DuelWindow::SurrenderDuel, &duel);

  FriendsWindow& friends = f.windows->Get<FriendsWindow>();
  TargetSocialHooks& target = f.othersHud->combat.Context().social;
  // Copies the function set above, so this line has to stay below that assignment.
  target.challengeDuel = actions.challengeDuel;
  actions.inviteFriend = target.inviteFriend = std::bind_front(&FriendsWindow::InviteFriend, &friends);
  target.setBlocked = std::bind_front(&FriendsWindow::SetBlocked, &friends);
  target.isBlocked = [&friends](std::string_view name) { return friends.BlockList().Contains(name); };
}

}  // namespace orvessa
