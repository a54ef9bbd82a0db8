#pragma once

#include "content/trust/game_release_json.h"
#include "runtime/json.h"

namespace orvessa {

// A record from a signed document. The record reader is lenient (of repeated members the last counts), so the strict
// reader sees the bytes first. Limit 0: 8 MiB.
template <class T>
T FromSignedJson(ByteSpan bytes, std::int64_t limit = 0) {
  GameReleaseJson::ValidateDocument(bytes, 0, limit);
  return FromJson<T>(AsText(bytes));
}

}  // namespace orvessa
