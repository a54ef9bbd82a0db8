/*
 * Loads the list of languages, picks one and publishes its phrases. Initialize and Reload go
 * through LoadAndApply, which reads the manifest and then lets Apply merge the packs of the
 * language and its fallbacks. SetLanguage and FollowSystemLanguage update the stored choice first
 * and then call ChangeTo, which saves it and applies the language if it differs. The state is one
 * global object without a lock, so the calls must stay on one thread.
 */
#include "data/languages/localization_service.h"

#include <algorithm>
#include <memory>

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/json.h"
#include "runtime/language_name.h"
#include "runtime/log.h"
#include "runtime/preferences.h"
#include "runtime/resources.h"

namespace orvessa {

void Fields(auto& json, InterfaceLanguage& language) {
  json("code", language.code);
  json("name", language.nativeName);
  json("fallback", language.fallback);
  json("system", language.systemLanguages);
}

namespace {

constexpr std::string_view ChoiceKey = "mobile.ui.language", ManifestName = "languages";
constexpr const char *Russian = "ru", *English = "en";
constexpr const char* RussianName = "Русский";  // untranslated
// 64 << 20 is 67,108,864 bytes, or 64 MiB.
constexpr std::size_t LargestOverride = 64 << 20;

struct ManifestRecord {
  std::vector<InterfaceLanguage> languages;
};
struct EntryRecord {
  std::string source, translation;
};
struct PackRecord {
  std::vector<EntryRecord> entries;
};

void Fields(auto& json, ManifestRecord& manifest) { json("languages", manifest.languages); }
void Fields(auto& json, PackRecord& pack) { json("entries", pack.entries); }
void Fields(auto& json, EntryRecord& entry) {
  json("k", entry.source);
  json("v", entry.translation);
}

struct Service {
  FilePath dataFolder;
  std::string deviceLanguage;
  std::vector<InterfaceLanguage> languages{};
  bool initialized = false;
} service;

Bytes ReadBuiltIn(std::string_view name) {
  return ReadResource(Concat("Localization/", name), "json").value_or(Bytes{});
}

// Returns no bytes when there is no folder or file, which is the normal case and is not logged.
// The other errors caught here are logged and also give no bytes, so the built-in file still takes
// effect.
Bytes ReadOverride(std::string_view name) {
  if (service.dataFolder.empty()) return {};
  const auto unreadable = [&](const Error& error) {
    LogWarning("Localization override unreadable: ", name, " ", error.Message());
    return Bytes{};
  };
  try {
    return ReadFile(service.dataFolder / "localization" / Concat(name, ".json"), LargestOverride);
  } catch (const NotFoundError&) {
    return {};
  } catch (const IoError& error) {
    return unreadable(error);
  } catch (const AccessError& error) {
    return unreadable(error);
  } catch (const DataError& error) {
    return unreadable(error);
  }
}

// Reads the built-in file and the one that overrides it. Missing or invalid files are skipped.
template <class Record>
std::vector<Record> ReadRecords(std::string_view name) {
  std::vector<Record> records;
  // The order matters: the override comes second, and both LoadManifest and Apply let later
  // records win.
  for (const auto read : {ReadBuiltIn, ReadOverride}) {
    const Bytes file = read(name);
    if (file.empty()) continue;
    try {
      records.push_back(FromJson<Record>(SkipMark(AsText(file))));
    } catch (const FormatError& error) {
      LogWarning("Localization pack is not valid JSON: ", error.Message());
    }
  }
  return records;
}

// The pointer leads into the vector of languages, so adding a language or reloading the list can
// invalidate it.
InterfaceLanguage* Listed(std::string_view code) {
  const auto found = std::ranges::find(service.languages, code, &InterfaceLanguage::code);
  return found == service.languages.end() ? nullptr : &*found;
}

void LoadManifest() {
  service.languages.clear();
  for (ManifestRecord& manifest : ReadRecords<ManifestRecord>(ManifestName)) {
    for (InterfaceLanguage& language : manifest.languages) {
      if (language.code.empty()) continue;
      if (language.nativeName.empty()) language.nativeName = language.code;
      // A language listed again replaces the earlier entry completely but keeps its position.
      // Fields that the later entry omits become empty instead of being taken from the earlier
      // one.
      InterfaceLanguage* earlier = Listed(language.code);
      (earlier ? *earlier : service.languages.emplace_back()) = std::move(language);
    }
  }
  // Guarantees that Russian is listed, since it is the last resort of SystemDefault.
  if (!Listed(Russian)) service.languages.insert(service.languages.begin(), {Russian, RussianName, {}, {}});
}

// Returns the languages from the deepest fallback to the language itself.
std::vector<std::string> FallbackChain(std::string_view code) {
  std::vector<std::string> chain;
  // The count ends the walk when fallbacks form a circle: if a falls back to b and b to a, the
  // chain is b, a. A fallback that is empty or not listed ends it too.
  for (const InterfaceLanguage* language = Listed(code); language && !std::ranges::count(chain, language->code);
       language = Listed(language->fallback))
    chain.insert(chain.begin(), language->code);
  return chain;
}

void Apply(std::string code) {
  auto phrases = std::make_shared<L::Pack>();
  // The deepest fallback is written first, so the phrases of the language itself overwrite it.
  // Empty translations are skipped and leave the fallback's phrase in place.
  for (const std::string& language : FallbackChain(code))
    for (PackRecord& pack : ReadRecords<PackRecord>(language))
      for (auto& [source, translation] : pack.entries)
        if (!source.empty() && !translation.empty()) (*phrases)[std::move(source)] = std::move(translation);
  // Must come before Publish, which takes the code away by moving it.
  Culture::SetCurrent(code);  // numbers use the format of the same language
  L::Publish(std::move(code), std::move(phrases));
}

// Saves the preferences even if the language stays the same, because the stored choice may have
// changed. Phrases are then not read again.
void ChangeTo(std::string code) {
  Prefs().Save();
  if (code != L::Language()) Apply(std::move(code));
}

void LoadAndApply(std::string wanted) {
  // The manifest must be read first, because Listed decides by it whether the wanted code can be
  // used. An empty or unlisted code leads to the system default.
  LoadManifest();
  Apply(Listed(wanted) ? std::move(wanted) : LocalizationService::SystemDefault());
}

}  // namespace

void LocalizationService::Reset(FilePath dataFolder, std::string deviceLanguage) {
  // The members not given here return to their defaults, so the next Initialize loads everything
  // anew.
  service = {std::move(dataFolder), std::move(deviceLanguage)};
}

void LocalizationService::Initialize() {
  // The flag is set before loading, because LoadAndApply can call SystemDefault, which calls
  // Initialize again through Languages. Setting it afterwards would make that recursion endless.
  if (!std::exchange(service.initialized, true)) LoadAndApply(Prefs().GetText(ChoiceKey));
}

const std::vector<InterfaceLanguage>& LocalizationService::Languages() {
  Initialize();
  return service.languages;
}

const InterfaceLanguage* LocalizationService::Find(std::string_view code) {
  Initialize();
  return Listed(code);
}

// Compares the device's language name, ignoring case, with the names of each listed language; the
// first match in list order wins. Without a match the result is English if it is listed, or else
// Russian.
std::string LocalizationService::SystemDefault() {
  const std::string device = EnglishLanguageName(service.deviceLanguage);
  for (const InterfaceLanguage& language : Languages())
    for (const std::string& name : language.systemLanguages)
      if (EqualsNoCase(name, device)) return language.code;
  return Listed(English) ? English : Russian;
}

// The game data know two languages, so an interface in a third one uses the English data.
std::string_view LocalizationService::ContentLocale() { return L::Language() == Russian ? Russian : English; }

bool LocalizationService::HasExplicitChoice() { return Prefs().Has(ChoiceKey); }

void LocalizationService::SetLanguage(std::string_view code) {
  // Find also initializes the service, so the list is loaded before the code is checked.
  if (!Find(code)) return;
  Prefs().Set(ChoiceKey, code);
  ChangeTo(std::string(code));
}

void LocalizationService::FollowSystemLanguage() {
  Initialize();
  // Removed before ChangeTo, so that the save there includes the removal.
  Prefs().Remove(ChoiceKey);
  ChangeTo(SystemDefault());
}

void LocalizationService::Reload() {
  Initialize();
  // Calls LoadAndApply instead of ChangeTo, which would skip a language that is already current.
  // If the language is no longer listed, the system default takes its place.
  LoadAndApply(L::Language());
}

}  // namespace orvessa
