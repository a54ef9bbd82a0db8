#pragma once

#include "app/app_options.h"

namespace orvessa {

// Adds the functions that run when the engine starts, before the first object exists. Destroying the result removes
// them.
[[nodiscard]] Subscription AddStartHooks(const AppOptions& options);

}  // namespace orvessa
