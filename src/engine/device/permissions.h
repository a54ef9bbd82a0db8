/*
 * Separates a plain check for a permission from a request, whose answer arrives through a Task and
 * may be a refusal.
 */
#pragma once

#include "engine/base.h"
#include "runtime/task.h"

namespace engine {

enum class Permission { Microphone, Notifications };

class Permissions {
 public:
  enum class Answer { Granted, Denied, Dismissed, NeverAgain };

  virtual ~Permissions() = default;

  virtual bool Has(Permission which) = 0;
  virtual Task<Answer> Request(Permission which) = 0;
  virtual void OpenSettings() = 0;
};

}  // namespace engine
