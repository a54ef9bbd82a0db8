#pragma once

#include "measure/asset_load_diagnostics.h"
#include "runtime/semaphore.h"

namespace orvessa {

// A wait for a permit, as a stage of the load diagnostics.
inline Task<Permit> MeasuredWait(AssetLoadStage stage, Task<Permit> wait, CancelToken token) {
  auto scope = AssetLoadDiagnostics::Measure(stage, token);
  Permit permit = co_await std::move(wait);
  scope.Complete();
  co_return permit;
}

// Measures a blocking check as a stage of the load diagnostics.
template <class F>
bool MeasuredCheck(AssetLoadStage stage, const CancelToken& token, F check) {
  auto scope = AssetLoadDiagnostics::Measure(stage, token);
  const bool result = check();
  scope.Complete();
  return result;
}

}  // namespace orvessa
