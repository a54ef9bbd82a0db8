#pragma once

#include <string>

namespace modelling {

/// Compresses without a timestamp, so that equal bytes give an equal stream.
std::string Gzip(std::string bytes);

}  // namespace modelling
