#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "measure/base.h"
#include "runtime/files.h"

namespace orvessa {

struct InterfaceLanguage {
  std::string code, nativeName;
  std::string fallback;                      // language whose phrases are used where its own are missing; may be empty
  std::vector<std::string> systemLanguages;  // English names of the device languages for which it is chosen
};

// Chooses the language of the interface, and publishes its phrases to L. The list of languages and their packs are
// resources; files of the same names in the folder "localization" of the player's data add to them. Main thread.
class LocalizationService {
 public:
  // Forgets everything except the stored choice. `deviceLanguage` is a tag such as "uk-UA".
  static void Reset(FilePath dataFolder = {}, std::string deviceLanguage = {});
  // Publishes the stored choice, or else the device's language. Only the first call after a reset has an effect.
  static void Initialize();

  // The languages in the order of a picker. Like the result of Find, valid until the next Reload.
  static const std::vector<InterfaceLanguage>& Languages();
  static const InterfaceLanguage* Find(std::string_view code);
  static std::string SystemDefault();
  // Returns the language of the game data: "ru" or "en".
  static std::string_view ContentLocale();

  static bool HasExplicitChoice();
  // Stores the choice. A code that is not listed changes nothing.
  static void SetLanguage(std::string_view code);
  static void FollowSystemLanguage();
  // Reads the files again.
  static void Reload();
};

}  // namespace orvessa
