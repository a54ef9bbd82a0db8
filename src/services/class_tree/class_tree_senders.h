/*
 * Wraps the class tree's request packets in session sends, so that callers can await a bool for
 * each request.
 */
#pragma once

#include "session/game_session.h"
#include "state/class_tree/class_tree.h"

namespace orvessa::senders {

inline Task<bool> OpenClassTree(GameSession& session) { return session.SendWorld(ClassTree::Open()); }

inline Task<bool> TakeClass(GameSession& session, std::int32_t classId) {
  return session.SendWorld(ClassTree::Take(classId));
}

}  // namespace orvessa::senders
