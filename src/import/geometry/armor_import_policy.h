#pragma once

#include <string_view>

namespace orvessa {

// What the path or address of a model says about it.
struct ArmorImportPolicy {
  static bool IsArmor(std::string_view path) { return IsIn(path, "/models/armor-") || IsIn(path, "/models/look-"); }
  static bool IsWeapon(std::string_view path) { return IsIn(path, "/models/weapon-"); }
  // What is worn or held moves with its body, and is imported without clips.
  static bool Animation(std::string_view path) { return !IsArmor(path) && !IsWeapon(path); }

 private:
  static bool IsIn(std::string_view path, std::string_view folder) {
    return path.starts_with(folder.substr(1)) || path.find(folder) != path.npos;
  }
};

}  // namespace orvessa
