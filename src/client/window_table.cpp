/*
 * Builds the game's windows, together with the records and steps they share, inside the window
 * host, and connects them to one another. Add returns a reference to what it has just made, and
 * later lines pass that reference to constructors or capture it in callbacks, so a provider has to
 * be added above its users. Where a callback needs something that is added further down, or
 * something outside the windows, it looks it up when it is called. The callbacks hold the feature
 * set and the windows by reference, so both must outlive them.
 */
#include "client/window_table.h"

#include "activities/olympiad/olympiad_window.h"
#include "activities/quests/quest_journal_window.h"
#include "activities/quests/quest_navigation.h"
#include "activities/raids/raid_window.h"
#include "activities/sidebar/buffs.h"
#include "activities/sidebar/coin_shop.h"
#include "activities/sidebar/collections.h"
#include "activities/sidebar/missions.h"
#include "activities/sidebar/random_craft.h"
#include "activities/sidebar/ranking.h"
#include "activities/sidebar/store_search.h"
#include "activities/sidebar/subjugation.h"
#include "activities/teleports/teleport_window.h"
#include "client/client_features.h"
#include "community/clan/clan_invitations.h"
#include "community/clan/clan_window.h"
#include "community/clan_development/clan_development_window.h"
#include "community/clan_search/clan_search_window.h"
#include "community/command_channel/command_channel_window.h"
#include "community/duel/duel_window.h"
#include "community/emblems/emblem_editor.h"
#include "community/friends/friends_window.h"
#include "community/mail/mail_window.h"
#include "community/matching/matching_window.h"
#include "community/party/party_panel.h"
#include "community/residences/residences_window.h"
#include "controls/control_features.h"
#include "diagnostics/video/video_recording_window.h"
#include "services/abilities/ability_window.h"
#include "services/augmentation/augmentation_window.h"
#include "services/auto_peel/auto_peel_window.h"
#include "services/class_tree/class_tree_window.h"
#include "services/enchant/item_enchant_window.h"
#include "services/freight/freight_window.h"
#include "services/henna/henna_window.h"
#include "services/manor/manor_window.h"
#include "services/pet/pet_window.h"
#include "services/skill_enchant/skill_enchant_window.h"
#include "services/skill_learning/skill_learning_window.h"
#include "services/try_on/try_on_window.h"
#include "trade/multisell/multisell_panel.h"
#include "trade/prime_shop/prime_shop_window.h"
#include "trade/private_stores/private_stores_window.h"
#include "trade/recipes/recipes_window.h"
#include "trade/shop/commerce_panel.h"
#include "trade/shop/trade_invitation.h"
#include "windows/chat/chat_hud.h"
#include "windows/chat/chat_window.h"
#include "windows/forms/server_form_window.h"
#include "windows/frame/party_records.h"
#include "windows/frame/social_records.h"
#include "windows/game_windows.h"
#include "windows/invitations/party_invitation.h"
#include "windows/map/map_window.h"
#include "windows/npc/npc_dialogue_window.h"
#include "windows/npc/npc_info_window.h"

namespace orvessa {

// The one place where the features of the windows are connected. The order in which they are called is defined in
// windows/frame/window_order.h.
void AddWindows(ClientFeatures& features) {
  using Kind = GameWindowKind;
  using Step = WindowStep;
  // The host must already exist, because it is dereferenced here and only filled below.
  GameWindows& windows = *features.windows;
  windows.Join(features.packets, features.uiPass);
  // Asks for the server's time at each call instead of keeping a value. The residences and the
  // raid timers each get a copy of this function, so both follow the same clock.
  const auto serverClock = [&features] { return features.scenery.environment.serverWeather.UtcNow(); };

  // Entries added under a Step instead of a Kind are shared parts without a window kind of their
  // own. The chat window and the chat HUD both work on this one set of lines.
  auto& chat = windows.Add<ChatLines>(Step::ChatLines);
  auto& chatWindow = windows.Add<ChatWindow>(Kind::Chat, chat);
  windows.Add<ChatHud>(Step::ChatHud, chat, features.engine.device);

  auto& npcInfo = windows.Add<NpcInfoWindow>(Kind::NpcInfo);
  // Kept by name because the emblem editor and the skill learning window take the dialogue further
  // down.
  auto& dialogue = windows.Add<NpcDialogueWindow>(Kind::Dialogue, npcInfo);
  windows.Add<ServerFormWindow>(Kind::ServerForm);

  // The invitation comes first: the records take it, and the panel takes both the invitation and
  // the records.
  auto& partyInvitation = windows.Add<PartyInvitation>(Step::PartyInvitation);
  auto& partyRecords = windows.Add<PartyRecords>(Step::PartyRecords, partyInvitation);
  auto& party = windows.Add<PartyPanel>(Kind::Party, partyRecords, partyInvitation);
  windows.Add<PartyMatchingWindow>(Kind::PartyMatching, party);
  windows.Add<CommandChannelWindow>(Kind::CommandChannel);
  // One set of social records serves the friends, the clan window and the quest journal.
  auto& social = windows.Add<SocialRecords>(Step::SocialRecords);
  auto& friends = windows.Add<FriendsWindow>(Kind::Friends, social, chatWindow);
  windows.Add<DuelWindow>(Kind::Duel, friends);
  windows.Add<MailWindow>(Kind::Mail);

  auto& clanManagement = windows.Add<ClanManagement>(Step::ClanManagement);
  auto& clanRelations = windows.Add<ClanRelations>(Step::ClanRelations);
  // The invitations also join the interface pass directly, in addition to being added to the host.
  windows.Add<ClanInvitations>(Step::ClanInvitation, features.ui, clanRelations).Join(features.uiPass);
  // The search comes before the development window, which takes it; the clan window then takes
  // both.
  auto& clanSearch = windows.Add<ClanSearchWindow>(Kind::ClanSearch);
  auto& clanDevelopment = windows.Add<ClanDevelopmentWindow>(Kind::ClanDevelopment, clanSearch);
  auto& emblems = windows.Add<EmblemEditor>(Kind::ResidenceEmblem, clanManagement.store, dialogue,
                                            features.engine.device.imagePicker);
  auto& clan = windows.Add<ClanWindow>(Kind::Clan, social, clanManagement, clanRelations, clanSearch, clanDevelopment);
  // The clan window does not know the editor; this callback is the link between them. True opens
  // the alliance's crest, false the clan's.
  clan.editCrest = [&emblems](bool ofAlliance) {
    emblems.OpenPledgeCrest(ofAlliance ? PledgeCrestKind::Ally : PledgeCrestKind::Clan);
  };
  windows.Add<ResidencesWindow>(Kind::Residences).serverClock = serverClock;

  // Only the map inside the window is kept: the teleports use its images, and the quest navigation
  // uses the map itself.
  WorldMiniMap& map = windows.Add<MapWindow>(Kind::Map).map;
  windows.Add<HennaWindow>(Kind::Henna);
  windows.Add<ItemEnchantWindow>(Kind::ItemEnchant);
  windows.Add<AugmentationWindow>(Kind::Augment);
  windows.Add<AutoPeelWindow>(Kind::ItemAutoPeel);
  windows.Add<SkillEnchantWindow>(Kind::SkillEnchant);
  auto& learning = windows.Add<SkillAcquisitionWindow>(Kind::SkillAcquisition, dialogue);
  windows.Add<PetWindow>(Kind::Pet);
  windows.Add<AbilityWindow>(Kind::Ability);
  windows.Add<ClassTreeWindow>(Kind::ClassTree);
  windows.Add<MerchantPreviewWindow>(Kind::MerchantPreview);
  windows.Add<FreightWindow>(Kind::Freight);
  windows.Add<ManorWindow>(Kind::Manor);

  auto& sidebar = windows.Add<Sidebar>(Step::Sidebar);
  // In the sidebar windows the kind is written twice: the first registers the window with the
  // host, the second goes to its constructor. Keep the two equal.
  windows.Add<CoinShopWindow>(Kind::TessarShop, sidebar, Kind::TessarShop);
  // The learning window is told beforehand that a list of the type Skills is coming, which is why
  // it has to be added above.
  windows.Add<BuffsWindow>(Kind::Buffs, sidebar, Kind::Buffs).expectSkillList = [&learning] {
    learning.ExpectList(AcquireType::Skills);
  };
  windows.Add<RankingWindow>(Kind::Ranking, sidebar, Kind::Ranking);
  windows.Add<CollectionsWindow>(Kind::Collections, sidebar, Kind::Collections);
  windows.Add<SubjugationWindow>(Kind::Subjugation, sidebar, Kind::Subjugation);
  windows.Add<RandomCraftWindow>(Kind::RandomCraft, sidebar, Kind::RandomCraft);
  windows.Add<MissionsWindow>(Kind::DailyMissions, sidebar, Kind::DailyMissions);
  // Does the same as two taps of the player: the first selects the vendor, the second opens the store.
  const auto openStore = [&features](std::int32_t vendorId) {
    // The controls are looked up at the call, so they need not exist while the windows are being
    // added.
    CombatInteraction& combat = features.controls->combat;
    // Read before the first Select, which may change the target. If vendor 7 is not the target,
    // Select(7) runs twice; if it already is, the single call takes the place of the second tap.
    const bool chosen = combat.TargetId() == vendorId;
    combat.Select(vendorId);
    if (!chosen) combat.Select(vendorId);
  };
  // The private stores window is added further down, so it can only be fetched when the question
  // is asked, not here.
  const auto storePending = [&windows] { return windows.Get<PrivateStoresWindow>().store.Pending(); };
  windows.Add<StoreSearchWindow>(Kind::StoreSearch, sidebar, Kind::StoreSearch,
                                 StoreSearchWindow::Vendors{.open = openStore, .pending = storePending});

  auto& teleports = windows.Add<TeleportWindow>(Kind::Teleport, map.images);
  auto& quests = windows.Add<QuestNavigation>(Step::QuestNavigation, map);
  windows.Add<QuestJournalWindow>(Kind::Quests, quests, teleports, social);
  auto& raids = windows.Add<RaidWindow>(Kind::RaidTimers, teleports);
  // Set through the returned reference, since the clock is not an argument of the constructor.
  raids.timers.serverClock = serverClock;
  // The Olympiad window takes this step, and the HUD's observation bar is wired to the same object
  // later.
  auto& combatWorld = windows.Add<CombatWorld>(Step::CombatWorld);
  windows.Add<OlympiadWindow>(Kind::Olympiad, combatWorld);

  auto& commerce = windows.Add<CommercePanel>(Kind::Commerce);
  // The invitation works with the commerce panel, so the panel has to be added first.
  windows.Add<TradeInvitation>(Step::TradeInvitation, commerce);
  windows.Add<MultiSellPanel>(Kind::MultiSell);
  windows.Add<PrimeShopWindow>(Kind::PrimeShop);
  windows.Add<PrivateStoresWindow>(Kind::PrivateStores);
  windows.Add<RecipesWindow>(Kind::Recipes);
  windows.Add<VideoRecordingWindow>(Kind::VideoRecording, features.engine);
}

}  // namespace orvessa
