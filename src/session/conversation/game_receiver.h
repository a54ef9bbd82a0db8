#pragma once

#include <memory>

#include "session/conversation/character_selection.h"

namespace orvessa {

// The only reader of the game connection, from the character list to the end of the session.
class GameReceiver final : public WorkerTasks {
 public:
  GameReceiver(std::shared_ptr<SessionCore> core, std::shared_ptr<CharacterSelection> selection)
      : core(std::move(core)), selection(std::move(selection)) {}

  Task<> ReceiveGame();

 private:
  const std::shared_ptr<SessionCore> core;
  const std::shared_ptr<CharacterSelection> selection;
};

}  // namespace orvessa
