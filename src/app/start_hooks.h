#pragma once

#include "app/app_options.h"

namespace orvessa {

// What runs when the engine starts, before the first object exists. The hooks go with the result.
[[nodiscard]] Subscription AddStartHooks(const AppOptions& options);

}  // namespace orvessa
