/*
 * Names the numbers of the sidebar's packets in two groups: those received from the server, which
 * the store's readers compare with the opcode they are given, and those of the requests sent to
 * it. The groups are separate structs because they number their packets independently and share
 * several names.
 */
#pragma once

#include "state/opcodes.h"

namespace orvessa {

// Opcodes of the server's packets for the sidebar.
struct SidebarOpcode {
  // A plain enum inside a struct keeps the names qualified and still converts to int, so they
  // serve as case labels for an int opcode. Values handled in one switch must differ, or it does
  // not compile.
  enum : int {
    PcCafePoints = Extended(0x0032),
    Missions = Extended(0x01A9),
    ClaimableMissions = Extended(0x01AA),
    PurchaseResult = Extended(0x0207),
    MyRanks = Extended(0x022F),
    RankingHistory = Extended(0x0230),
    Rankers = Extended(0x0231),
    MyOlympiad = Extended(0x0241),
    OlympiadRankers = Extended(0x0242),
    Heroes = Extended(0x0243),
    CraftInfo = Extended(0x0245),
    CraftExtracted = Extended(0x0246),
    CraftSlots = Extended(0x0247),
    CraftLocked = Extended(0x0248),
    CraftRefreshed = Extended(0x0249),
    CraftMade = Extended(0x024A),
    ShopPage = Extended(0x0252),
    CollectionCategory = Extended(0x028F),
    CollectionOpened = Extended(0x0290),
    CollectionClosed = Extended(0x0291),
    CategoryPeriods = Extended(0x0292),
    CollectionFavorite = Extended(0x0293),
    // Has the same layout as AllPeriods, but is merged into the known periods instead of replacing
    // them.
    ChangedPeriods = Extended(0x0294),
    AllPeriods = Extended(0x0295),
    CollectionRegistered = Extended(0x0296),
    CollectionPeriod = Extended(0x0297),
    CollectionRewarded = Extended(0x0298),
    CollectionReset = Extended(0x0299),
    ActiveCollections = Extended(0x029A),
    ActivePurge = Extended(0x02A9),
    Purges = Extended(0x02AA),
    PurgeRanks = Extended(0x02AB),
    PurgeRewards = Extended(0x02AC),
    PurgeDrawn = Extended(0x02AD),
    HonorCoins = Extended(0x02B6),
    StoreOffers = Extended(0x02D4),
    StoreHistory = Extended(0x02D5),
    StoreStatistics = Extended(0x02D6),
  };
};

// Opcodes of the sidebar's requests.
struct SidebarRequest {
  // The same name has another value here: Heroes is 0x0196 as a request and 0x0243 as a packet, so
  // the struct must match the direction.
  enum : int {
    Missions = Extended(0x011E),
    MissionClaim = Extended(0x0120),
    ShopList = Extended(0x0162),
    ShopBuy = Extended(0x0163),
    Buffs = Extended(0x0164),
    RankingInfo = Extended(0x0182),
    RankingHistory = Extended(0x0183),
    Rankers = Extended(0x0184),
    OlympiadMine = Extended(0x0194),
    Olympiad = Extended(0x0195),
    Heroes = Extended(0x0196),
    CraftExtract = Extended(0x019A),
    CraftInfo = Extended(0x019B),
    CraftLock = Extended(0x019C),
    CraftRefresh = Extended(0x019D),
    CraftMake = Extended(0x019E),
    CollectionOpen = Extended(0x01DB),
    CollectionClose = Extended(0x01DC),
    CollectionList = Extended(0x01DD),
    CollectionFavorite = Extended(0x01DE),
    CollectionFavorites = Extended(0x01DF),
    CollectionSummary = Extended(0x01E0),
    CollectionRegister = Extended(0x01E1),
    CollectionReward = Extended(0x01E2),
    Subjugation = Extended(0x01EF),
    SubjugationRank = Extended(0x01F0),
    SubjugationRewards = Extended(0x01F1),
    SubjugationDraw = Extended(0x01F2),
    StoreSearch = Extended(0x0214),
    StoreStatistics = Extended(0x0215),
  };
};

}  // namespace orvessa
