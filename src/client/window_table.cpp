#include "client/window_table.h"

#include "client/client_features.h"
#include "services/henna/henna_window.h"
#include "windows/chat/chat_hud.h"
#include "windows/chat/chat_window.h"
#include "windows/forms/server_form_window.h"
#include "windows/frame/party_records.h"
#include "windows/frame/social_records.h"
#include "windows/game_windows.h"
#include "windows/invitations/clan_invitation.h"
#include "windows/invitations/party_invitation.h"
#include "windows/map/map_window.h"
#include "windows/npc/npc_dialogue_window.h"
#include "windows/npc/npc_info_window.h"

namespace orvessa {

// The one place where the features of the windows meet. When each is called stands in windows/frame/window_order.h.
void AddWindows(ClientFeatures& features) {
  using Kind = GameWindowKind;
  using Step = WindowStep;
  GameWindows& windows = *features.windows;
  windows.Join(features.packets, features.uiPass);

  auto& chat = windows.Add<ChatLines>(Step::ChatLines);
  windows.Add<ChatWindow>(Kind::Chat, chat);
  windows.Add<ChatHud>(Step::ChatHud, chat, features.engine.device);

  auto& npcInfo = windows.Add<NpcInfoWindow>(Kind::NpcInfo);
  windows.Add<NpcDialogueWindow>(Kind::Dialogue, npcInfo);
  windows.Add<ServerFormWindow>(Kind::ServerForm);

  auto& partyInvitation = windows.Add<PartyInvitation>(Step::PartyInvitation);
  windows.Add<PartyRecords>(Step::PartyRecords, partyInvitation);
  windows.Add<SocialRecords>(Step::SocialRecords);
  windows.Add<ClanInvitation>(Step::ClanInvitation, features.ui).Join(features.uiPass);

  windows.Add<MapWindow>(Kind::Map);
  windows.Add<HennaWindow>(Kind::Henna);
}

}  // namespace orvessa
