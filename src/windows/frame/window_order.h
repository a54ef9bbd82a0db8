#pragma once

#include <variant>

#include "windows/frame/window_kind.h"

// In which order the features hear each hook. That is behaviour: the first to take a packet ends its way. A place that
// nobody has is skipped, and a feature that a list leaves out hears that hook after all that are listed, so a new one
// needs a line only where the order matters. Close, Teleported, Pause and Reset go to all, in the order of the table.
namespace orvessa::window_order {

// What GameWindows does itself at that point.
enum class Host { Routes, SystemMessage, Rejection, RequestTimeout };
using Place = std::variant<GameWindowKind, WindowStep, Host>;

using enum GameWindowKind;
using enum WindowStep;

// The services that stand where a list says Host::Routes, or by name before it. Their faults are counted, and cost them
// their state.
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

// A refusal does not say what it refuses. So it ends no wait for something that costs money or things.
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

// For HudKey and BuildHud.
inline constexpr Place Hud[] = {Quests,  Teleport, Mail,     PrimeShop,  Sidebar,        ClassTree,
                                Ability, Duel,     Olympiad, RaidTimers, VideoRecording, ChatHud};

}  // namespace orvessa::window_order
