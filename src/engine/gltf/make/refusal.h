#pragma once

#include <string>
#include <string_view>

#include "engine/base.h"

namespace engine::gltf {

/// The file cannot be used. A kind of its own, because a DataError of an add-on has to pass through.
class UnusableFileError : public Error {
 public:
  using Error::Error;
};

/// Runs the importer's own work and turns its errors into UnusableFileError.
template <class F>
auto OrRefuse(F&& work, std::string_view where = {}) {
  try {
    return work();
  } catch (const DataError& error) {
    throw UnusableFileError(std::string(where) + error.Message());
  } catch (const NotSupportedError& error) {
    throw UnusableFileError(std::string(where) + error.Message());
  }
}

}  // namespace engine::gltf
