#pragma once

#include "protocol/localization.h"
#include "runtime/disk_full_error.h"

namespace orvessa {

inline DiskFullError NoRoom(std::exception_ptr cause = {}) {
  return DiskFullError(L::T("На устройстве закончилось свободное место. Освободите его и повторите попытку."),
                       std::move(cause));
}

// Runs a step that needs disk space. When there is not enough, it throws with a message for the player.
template <class F>
auto TakingRoom(F step) {
  try {
    return step();
  } catch (const DiskFullError&) {
    throw NoRoom(std::current_exception());
  }
}

}  // namespace orvessa
