/*
 * Declares the builders for packets about friends, blocked names, contacts and duels.
 */
#pragma once

#include <span>
#include <string>

#include "state/duel/duel_store.h"
#include "state/friends/name_lists.h"
#include "state/friends/social_store.h"

namespace orvessa::packets {

// The span is only a view, so its elements must stay alive during the call.
Bytes FriendList(std::span<const Friend> friends);
Bytes FriendAdded(bool accepted, const Friend& entry);
Bytes FriendRemoved(bool removed, std::string_view name);
Bytes FriendInvitation(std::string_view inviter);
// The parameter type is qualified because the function hides the struct of that name.
Bytes FriendMessage(const orvessa::FriendMessage& message);

Bytes BlockList(std::span<const std::string> names);
Bytes ContactList(std::span<const std::string> names);
Bytes ContactAdded(std::string_view name, bool added);

Bytes DuelChallenge(std::string_view requester, bool party);
Bytes DuelOpponent(const orvessa::DuelOpponent& opponent);

}  // namespace orvessa::packets
