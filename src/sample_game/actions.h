#pragma once

#include <span>
#include <string_view>

#include "sample_game/text.h"

namespace orvessa::sample {

// A basic action. Its id is fixed by the client.
struct BasicAction {
  int id = 0;
  std::string_view category;  // basic, party, social, pet or summon
  std::string_view sign;      // the symbol on its icon
  Text title, description;
  int skill = 0;  // the skill that a pet casts on this command
  bool automatic = false;
};

std::span<const BasicAction> BasicActions();

}  // namespace orvessa::sample
