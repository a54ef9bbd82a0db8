/*
 * Turns window kinds and steps into names by using the enum value as an index into a table.
 * GameWindows puts these names into logs and fault reports, the key of the window and the default
 * name of its element.
 */
#include "windows/frame/window_kind.h"

namespace orvessa {

std::string_view NameOf(GameWindowKind kind) {
  // Must stay in the order of the enum: Closed is 0 and Party is 7, so "Party" is the eighth name.
  static constexpr std::string_view Names[] = {"Closed",        "Chat",           "Friends",
                                               "Quests",        "Clan",           "Dialogue",
                                               "Commerce",      "Party",          "MultiSell",
                                               "Map",           "Henna",          "SkillAcquisition",
                                               "SkillEnchant",  "ItemEnchant",    "MerchantPreview",
                                               "Recipes",       "Freight",        "Augment",
                                               "Manor",         "Mail",           "Pet",
                                               "PrivateStores", "PartyMatching",  "TessarShop",
                                               "Buffs",         "Ranking",        "Collections",
                                               "StoreSearch",   "Subjugation",    "RandomCraft",
                                               "DailyMissions", "Teleport",       "NpcInfo",
                                               "ClassTree",     "ServerForm",     "ResidenceEmblem",
                                               "Ability",       "PrimeShop",      "ItemAutoPeel",
                                               "Olympiad",      "CommandChannel", "Duel",
                                               "Residences",    "ClanSearch",     "ClanDevelopment",
                                               "RaidTimers",    "VideoRecording"};
  // Compares only the counts, here 47 names for Last = 46. A forgotten name stops the build, but
  // two swapped ones do not.
  static_assert(std::size(Names) == int(GameWindowKind::Last) + 1);
  return Names[int(kind)];
}

std::string_view NameOf(WindowStep step) {
  static constexpr std::string_view Names[] = {"ChatLines",       "ChatHud",       "PartyRecords",   "PartyInvitation",
                                               "TradeInvitation", "SocialRecords", "ClanInvitation", "ClanManagement",
                                               "ClanRelations",   "CombatWorld",   "Sidebar",        "QuestNavigation"};
  // This enum has no Last, so the assertion uses its final step, 11, for 12 names. A step added
  // behind it must take its place here.
  static_assert(std::size(Names) == int(WindowStep::QuestNavigation) + 1);
  return Names[int(step)];
}

}  // namespace orvessa
