#pragma once

#include <string_view>

namespace orvessa {

// Exporters put the name of the rig and a colon before a bone's own name.
constexpr std::string_view BoneLeaf(std::string_view name) { return name.substr(name.rfind(':') + 1); }

}  // namespace orvessa
