#pragma once

#include <memory>
#include <string>

#include "content/delivery/content_delivery_session.h"
#include "content/release/game_content_coordinator.h"
#include "content/release/media_bank.h"

namespace orvessa {

// Opens the roles of a snapshot, which must have been verified by this coordinator.
class GameRoleContent {
 public:
  explicit GameRoleContent(std::shared_ptr<GameContentCoordinator> coordinator) : coordinator(std::move(coordinator)) {}

  // Of the roles "models", "world" and "collision".
  Task<std::shared_ptr<ContentDeliverySession>> OpenContent(GameSnapshot snapshot, std::string role, bool offline,
                                                            CancelToken token) const;
  // The role of a media bank, once its manifest has the bank's schema, the signed version, and is complete. Blocks.
  const GameRoleSnapshot& MediaBankRole(const GameSnapshot& snapshot, const MediaBank& bank) const;

 private:
  const GameRoleSnapshot& OwnRole(const GameSnapshot& snapshot, std::string_view role) const;

  std::shared_ptr<GameContentCoordinator> coordinator;
};

}  // namespace orvessa
