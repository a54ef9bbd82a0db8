#pragma once

#include <string>

#include "support/hex.h"

namespace orvessa {

using support::FromHex;
using support::Wire;

// Returns the message with which a copy of the store refuses these bytes.
template <class Store>
std::string RefusalOf(Store store, const std::string& hex) {
  try {
    return store.Apply(FromHex(hex)) ? "taken" : "not its own";
  } catch (const runtime::DataError& error) {
    return error.Message();
  }
}

}  // namespace orvessa
