#pragma once

#include <string>

namespace modelling {

/// Without a time, so the same bytes give the same stream.
std::string Gzip(std::string bytes);

}  // namespace modelling
