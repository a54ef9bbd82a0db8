#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "measure/base.h"
#include "runtime/files.h"

namespace orvessa {

struct InterfaceLanguage {
  std::string code, nativeName;
  std::string fallback;                      // the language whose phrases lie under its own; may be empty
  std::vector<std::string> systemLanguages;  // English names of the device languages that choose it
};

// Decides which language the interface speaks, and publishes its phrases to L. The list of languages and their packs
// are resources; files of the same names in the folder "localization" of the player's data add to them. Main thread.
class LocalizationService {
 public:
  // Forgets all but the stored choice. `deviceLanguage` is a tag such as "uk-UA".
  static void Reset(FilePath dataFolder = {}, std::string deviceLanguage = {});
  // Publishes the stored choice, or else the device's language. Only the first call after a reset works.
  static void Initialize();

  // In the order of a picker. Valid until the next Reload, like what Find gives.
  static const std::vector<InterfaceLanguage>& Languages();
  static const InterfaceLanguage* Find(std::string_view code);
  static std::string SystemDefault();
  // The language in which game data are read: "ru" or "en".
  static std::string_view ContentLocale();

  static bool HasExplicitChoice();
  // Stores the choice. A code that is not listed changes nothing.
  static void SetLanguage(std::string_view code);
  static void FollowSystemLanguage();
  // Reads the files again.
  static void Reload();
};

}  // namespace orvessa
