#pragma once

#include <string_view>

namespace orvessa {

// Kind of a model, determined from its path or address.
struct ArmorImportPolicy {
  static bool IsArmor(std::string_view path) { return IsIn(path, "/models/armor-") || IsIn(path, "/models/look-"); }
  static bool IsWeapon(std::string_view path) { return IsIn(path, "/models/weapon-"); }
  // True when the model is imported with clips. Worn or held models move with their body and need none.
  static bool Animation(std::string_view path) { return !IsArmor(path) && !IsWeapon(path); }

 private:
  static bool IsIn(std::string_view path, std::string_view folder) {
    return path.starts_with(folder.substr(1)) || path.find(folder) != path.npos;
  }
};

}  // namespace orvessa
