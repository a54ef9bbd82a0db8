/*
 * Names the numbers of the packets about items, skills and shortcuts, in one set for each
 * direction. Plain values are opcodes of their own, while Extended marks packets that share a
 * common opcode and are told apart by a second number.
 */
#pragma once

#include "state/opcodes.h"

namespace orvessa {

// Opcodes of the server's packets about items, skills and shortcuts.
struct InventoryOpcode {
  enum : int {
    ItemList = 0x11,
    InventoryUpdate = 0x21,
    ShortcutRegistered = 0x44,
    ShortcutList = 0x45,
    ShortcutDeleted = 0x46,
    SkillList = 0x5F,
    Board = 0x7B,
    SkillCooldowns = 0xC7,
    MacroList = 0xE8,
    AutoShot = Extended(0x000C),
    InventoryLimits = Extended(0x002F),
    ItemReuse = Extended(0x004B),
    BasicActions = Extended(0x0060),
    QuestItemList = Extended(0x00C8),
    Currency = Extended(0x013F),
    Equipment = Extended(0x0157),
    InventoryWeight = Extended(0x0167),
    ShortcutAutoUse = Extended(0x0219),
    AutoPlaySettings = Extended(0x0220),
  };
};

// Opcodes of the client's requests about them.
struct InventoryRequestOpcode {
  // AutoShot and ShortcutAutoUse are also names in InventoryOpcode, with different numbers, so a
  // request must take its opcode from this struct.
  enum : int {
    Inventory = 0x14,
    Unequip = 0x16,
    DropItem = 0x17,
    UseItem = 0x19,
    CrystallizeItem = 0x2F,
    Cast = 0x39,
    RegisterShortcut = 0x3D,
    DeleteShortcut = 0x3F,
    Skills = 0x50,
    DestroyItem = 0x60,
    MakeMacro = 0xCD,
    DeleteMacro = 0xCE,
    AutoShot = Extended(0x000D),
    CastAtGround = Extended(0x0041),
    ShortcutAutoUse = Extended(0x0171),
    AutoPlay = Extended(0x0177),
  };
};

}  // namespace orvessa
