#pragma once

#include <string_view>

namespace orvessa {

// Returns a bone's own name, without the rig's name and colon that exporters put before it.
constexpr std::string_view BoneLeaf(std::string_view name) { return name.substr(name.rfind(':') + 1); }

}  // namespace orvessa
