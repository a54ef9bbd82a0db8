#pragma once

#include <span>
#include <string_view>

#include "sample_game/text.h"

namespace orvessa::sample {

// Ids of messages that only the sample game has. The other ids are in state/messages/message_ids.h.
namespace message {
enum : int {
  Earned = 9001,
  Obtained,
  ObtainedSeveral,
  Dealt,
  Suffered,
  Used,
  NotEnoughMp,
  NotReady,
  TooFar,
  NoTarget,
  LevelGained,
  Location,
  NotOnline,
  DuelWon,
  DuelLost,
  CraftFailed,
  RecipeLearned,
  DuelDrawn,
  OfNoUse,
  NotAFoe,
};
}  // namespace message

// A message that the server sends by its id. $s1, $s2 and so on stand for its arguments, %% for a percent sign.
struct SystemMessage {
  int id = 0;
  Text text;
  std::string_view color{};  // RRGGBB; empty for the usual one
};

// Returns all messages that the sandbox sends. The tables "MobileWindows/labels-*" are made from this list.
std::span<const SystemMessage> SystemMessages();

}  // namespace orvessa::sample
