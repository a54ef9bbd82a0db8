#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/opcodes.h"

namespace orvessa {

struct ClanRelationRequest {
  enum : int {
    DeclareWar = 0x03,
    StopWar = 0x05,
    SurrenderWar = 0x07,
    GiveTitle = 0x0B,
    AllyInfo = 0x2E,
    JoinAlly = 0x8C,
    AnswerAlly = 0x8D,
    LeaveAlly = 0x8E,
    DismissAllyClan = 0x8F,
    DissolveAlly = 0x90,
    AcademySponsor = Extended(0x0012),
    WarList = Extended(0x0017),
    MoveToUnit = Extended(0x002C),
  };
};

// All of these throw ArgumentError, with a message for the player, for an invalid name or title.
struct ClanRelationRequests {
  static constexpr int TitleLength = 16, ClanNameLength = 32, NameLimit = 64;

  // 0: the wars that the clan has declared; 1: those declared on it.
  static Bytes WarList(int tab);
  static Bytes DeclareWar(std::string_view clan);
  static Bytes StopWar(std::string_view clan);
  static Bytes SurrenderWar(std::string_view clan);

  static Bytes AllyInfo();
  static Bytes JoinAlly(std::int32_t leaderId);
  static Bytes AnswerAlly(bool accept);
  static Bytes LeaveAlly();
  static Bytes DismissAllyClan(std::string_view clan);
  static Bytes DissolveAlly();

  static Bytes GiveTitle(std::string_view member, std::string_view title);
  static Bytes AcademySponsor(bool set, std::string_view member, std::string_view other);
  // `unit` is the main unit or the elite.
  static Bytes MoveToUnit(std::string_view member, std::int32_t unit);
};

}  // namespace orvessa
