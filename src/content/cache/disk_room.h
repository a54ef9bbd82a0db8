#pragma once

#include "protocol/localization.h"
#include "runtime/disk_full_error.h"

namespace orvessa {

inline DiskFullError NoRoom(std::exception_ptr cause = {}) {
  return DiskFullError(L::T("На устройстве закончилось свободное место. Освободите его и повторите попытку."),
                       std::move(cause));
}

// A step that takes room on the device. When there is none, it fails in words for the player.
template <class F>
auto TakingRoom(F step) {
  try {
    return step();
  } catch (const DiskFullError&) {
    throw NoRoom(std::current_exception());
  }
}

}  // namespace orvessa
