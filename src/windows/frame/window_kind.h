/*
 * Defines the two sets of values by which the window table, the call orders and the slot refer to
 * a feature. A feature's place in the table holds a value of one of them.
 */
#pragma once

#include <string_view>

namespace orvessa {

// The window in the slot.
enum class GameWindowKind {
  // Stands for an empty slot; Adopt refuses a feature under it.
  Closed,
  Chat,
  Friends,
  Quests,
  Clan,
  Dialogue,
  Commerce,
  Party,
  MultiSell,
  Map,
  Henna,
  SkillAcquisition,
  SkillEnchant,
  ItemEnchant,
  MerchantPreview,
  Recipes,
  Freight,
  Augment,
  Manor,
  Mail,
  Pet,
  PrivateStores,
  PartyMatching,
  TessarShop,
  Buffs,
  Ranking,
  Collections,
  StoreSearch,
  Subjugation,
  RandomCraft,
  DailyMissions,
  Teleport,
  NpcInfo,
  ClassTree,
  ServerForm,
  ResidenceEmblem,
  Ability,
  PrimeShop,
  ItemAutoPeel,
  Olympiad,
  CommandChannel,
  Duel,
  Residences,
  ClanSearch,
  ClanDevelopment,
  RaidTimers,
  VideoRecording,
  // Must name the final kind, as the size check of the name table relies on it.
  Last = VideoRecording,
};

// Window features that have no GameWindowKind.
enum class WindowStep {
  ChatLines,
  ChatHud,
  PartyRecords,
  PartyInvitation,
  TradeInvitation,
  SocialRecords,
  ClanInvitation,
  ClanManagement,
  ClanRelations,
  CombatWorld,
  Sidebar,
  QuestNavigation,
};

std::string_view NameOf(GameWindowKind kind);
std::string_view NameOf(WindowStep step);

}  // namespace orvessa
