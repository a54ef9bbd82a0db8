#pragma once

#include <variant>

#include "windows/frame/window_kind.h"

// The order in which the features receive each hook. It affects the behaviour: the first feature that handles a packet
// ends its way. A place without a feature is skipped, and a feature that is missing in a list comes after all listed
// ones, so a new feature needs a line only where the order matters. Close, Teleported, Pause and Reset go to all, in
// the order of the table.
namespace orvessa::window_order {

// Steps that GameWindows itself carries out at that place.
enum class Host { Routes, SystemMessage, Rejection, RequestTimeout };
using Place = std::variant<GameWindowKind, WindowStep, Host>;

using enum GameWindowKind;
using enum WindowStep;

// Services that are called in place of Host::Routes, or earlier if a list names them. Their faults are counted, and
// reset their state.
inline constexpr GameWindowKind Routes[] = {
    Freight,       Augment, Manor,         ItemEnchant, MerchantPreview, Recipes,        Mail,
    PartyMatching, Quests,  PrivateStores, Teleport,    Olympiad,        CommandChannel, PrimeShop,
    ItemAutoPeel,  Duel,    Residences,    ClanSearch,  ClanDevelopment, RaidTimers,     VideoRecording};

inline constexpr Place Apply[] = {CombatWorld,    CommandChannel, ResidenceEmblem,  ServerForm,          ClassTree,
                                  Ability,        Sidebar,        ClanManagement,   ClanRelations,       Host::Routes,
                                  SkillEnchant,   Henna,          SkillAcquisition, PartyRecords,        MultiSell,
                                  Commerce,       ChatLines,      Dialogue,         Host::SystemMessage, SocialRecords,
                                  Host::Rejection};

inline constexpr Place ServerMessage[] = {ChatLines,    Commerce, MultiSell, Henna,
                                          Host::Routes, Friends,  Dialogue,  ResidenceEmblem};

inline constexpr Place Rejected[] = {Henna, SkillEnchant, Host::Routes, SkillAcquisition};

inline constexpr Place Observe[] = {TradeInvitation,
                                    PartyInvitation,
                                    Friends,
                                    SocialRecords,
                                    Pet,
                                    ClanManagement,
                                    ClanRelations,
                                    Clan,
                                    Host::RequestTimeout,
                                    ClanInvitation,
                                    Henna,
                                    SkillAcquisition,
                                    SkillEnchant,
                                    Host::Routes,
                                    QuestNavigation,
                                    Sidebar,
                                    ClassTree,
                                    ServerForm,
                                    NpcInfo,
                                    ResidenceEmblem,
                                    Ability,
                                    Commerce,
                                    PartyRecords,
                                    Party,
                                    MultiSell,
                                    Map,
                                    ChatLines,
                                    Chat,
                                    ChatHud};

// The order for HudKey and BuildHud.
inline constexpr Place Hud[] = {Quests,  Teleport, Mail,     PrimeShop,  Sidebar,        ClassTree,
                                Ability, Duel,     Olympiad, RaidTimers, VideoRecording, ChatHud};

}  // namespace orvessa::window_order
