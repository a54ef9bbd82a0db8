#pragma once

#include "state/opcodes.h"

namespace orvessa {

// Opcodes of the server's packets about fights.
struct CombatOpcode {
  enum : int {
    ActionFailed = 0x1F,
    TargetSelected = 0x23,
    TargetRemoved = 0x24,
    AttackStanceOn = 0x25,
    AttackStanceOff = 0x26,
    Attack = 0x33,
    SkillUse = 0x48,
    SkillCancel = 0x49,
    AbnormalVisuals = 0x4B,
    SkillLaunch = 0x54,
    Gauge = 0x6B,
    PlayerEffects = 0x85,
    OwnTarget = 0xB9,
    PartyEffects = 0xF4,
    Conditions = 0xF9,
    ShortBuff = 0xFA,
    AbnormalVisualsExtended = Extended(0x0159),
  };
};

// Opcodes of the client's requests in fights.
struct CombatRequestOpcode {
  enum : int {
    Attack = 0x01,
    Select = 0x1F,
    CancelTarget = 0x48,
    Dispel = Extended(0x0048),
    SelectOnly = Extended(0x00FE),
  };
};

}  // namespace orvessa
