/*
 * Turns catalog rows into the values the interface shows, and checks the keys they are looked up
 * by. A key stores views of the constants below, so it may outlive the texts it was made from. A
 * record cleans the names of the entity and its localized row and picks one icon, from the icon
 * list in the parameters if there is one, otherwise from the resources.
 */
#include "data/catalog/display_record.h"

#include <algorithm>
#include <span>

#include "data/catalog/catalog_string_fields.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::string_view Kinds[] = {"item", "skill", "npc", "character"}, Locales[] = {"ru", "en"};

// Returns the constant that equals the text, or an empty text.
std::string_view ConstantOf(std::span<const std::string_view> constants, std::string_view text) {
  const auto found = std::ranges::find(constants, text);
  return found == constants.end() ? std::string_view() : *found;
}

bool IsIcon(const CatalogReference& resource) { return resource.field == "icon" && resource.role == "icon"; }

// Returns the first icon in a list like "[None][icon.sword]".
std::string_view FirstIconOf(std::string_view list) {
  // Each round starts at the next opening bracket. In "[None][icon.sword]" the first entry lies
  // between 0 and 5 and is skipped; the search goes on from 5 and finds the second opening bracket
  // at 6.
  for (std::size_t open = list.find('['); open != list.npos; open = list.find('[', open)) {
    const std::size_t close = list.find(']', ++open);
    Demand(close != list.npos, "Invalid native icon array");
    const std::string_view entry = list.substr(open, close - open);
    if (!entry.empty() && !EqualsNoCase(entry, "None")) return entry;
    open = close;
  }
  return {};
}

std::string OnlyIconOf(const std::vector<CatalogReference>& resources) {
  const std::string* only = nullptr;
  for (const CatalogReference& resource : resources) {
    if (!IsIcon(resource)) continue;
    // The same reference may occur twice, but two different ones are refused, as nothing tells
    // which is primary.
    Demand(!only || *only == resource.reference, "Conflicting exact primary icons");
    only = &resource.reference;
  }
  return only ? *only : std::string();
}

}  // namespace

bool IsCatalogKind(std::string_view kind) { return !ConstantOf(Kinds, kind).empty(); }
bool IsCatalogLocale(std::string_view locale) { return !ConstantOf(Locales, locale).empty(); }

MobileDisplayKey::MobileDisplayKey(std::string_view kindName, std::string_view localeName, std::int64_t id,
                                   std::int64_t level, std::int64_t sublevel)
    : kind(ConstantOf(Kinds, kindName)),
      locale(ConstantOf(Locales, localeName)),
      id(id),
      level(level),
      sublevel(sublevel) {
  // An unknown name has become an empty view. Refusing it here also lets Hash read the first
  // letters.
  if (kind.empty() || locale.empty()) throw ArgumentError("Unknown display key kind or locale");
  if (level < 0 || sublevel < 0 || (id < 0 && kind != "character")) throw RangeError("Invalid display ID or level");
}

std::size_t MobileDisplayKey::Hash::operator()(const MobileDisplayKey& key) const noexcept {
  constexpr std::size_t Prime = 1'000'003;
  // All kinds differ in their first letter, and so do all locales.
  std::size_t hash = std::size_t(key.kind[0]) * Prime + std::size_t(key.locale[0]);
  // Multiplying between the numbers makes their order count, so level 1 with sublevel 2 hashes
  // differently from level 2 with sublevel 1. Overflow wraps, also for a negative character id.
  for (const std::int64_t number : {key.sublevel, key.level, key.id}) hash = hash * Prime + std::size_t(number);
  return hash;
}

// In both names "50%%" becomes "50%". Spaces around the brackets of the additional name are
// trimmed first, so that the brackets are at the ends, and those inside afterwards: " [ Fire ] "
// becomes "Fire". Descriptions are taken over unchanged.
CatalogDisplayRecord::CatalogDisplayRecord(const MobileDisplayKey& key, const CatalogEntity& entity,
                                           CatalogLocalization localized)
    : CatalogLabel{Replace(entity.name.value_or(""), "%%", "%"),
                   std::string(Trim(Replace(TrimBrackets(Trim(localized.additionalName)), "%%", "%"))),
                   PrimaryIcon(entity)},
      key(key),
      description(entity.description.value_or("")),
      descriptionParameters(std::move(localized.descriptionParameters)),
      enchantName(std::move(localized.enchantName)),
      enchantNameParameters(std::move(localized.enchantNameParameters)),
      enchantDescription(std::move(localized.enchantDescription)),
      enchantDescriptionParameters(std::move(localized.enchantDescriptionParameters)),
      localizationComplete(entity.localizationComplete),
      definitionTable(entity.sourceTable),
      localizedTable(std::move(localized.table)),
      definitionLine(entity.sourceLine),
      localizedLine(localized.line) {}

std::string CatalogDisplayRecord::PrimaryIcon(const CatalogEntity& entity) {
  if (!entity.parameters) return OnlyIconOf(entity.resources);
  const CatalogStringFields::Map fields = CatalogStringFields::Read(entity.parameters->fieldsUtf8);
  const auto list = fields.find("icon");
  if (list == fields.end()) return OnlyIconOf(entity.resources);
  const std::string_view icon = FirstIconOf(list->second);
  // A list with nothing but "None" entries means no icon, even if the resources name one.
  if (icon.empty()) return {};
  // Prefers the spelling of the resource, as the comparison ignores case.
  for (const CatalogReference& resource : entity.resources)
    if (IsIcon(resource) && EqualsNoCase(resource.reference, icon)) return resource.reference;
  return NormalizeIconReference(icon);
}

std::string CatalogDisplayRecord::NormalizeIconReference(std::string_view reference) {
  std::string result;
  // Runs of dots shrink to one, and a name without a dot gets the prefix: "icon..sword" and
  // "sword" both become "icon.sword".
  for (const char sign : reference)
    if (sign != '.' || !result.ends_with('.')) result += sign;
  return result.find('.') == result.npos ? "icon." + result : result;
}

std::string_view TrimBrackets(std::string_view text) {
  const std::size_t first = text.find_first_not_of("[]");
  // For "[[Fire]]", first is 2 and the last other character is at 5, so 5 + 1 - 2 = 4 characters
  // remain. Brackets inside stay, and a text of brackets alone becomes empty.
  return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of("[]") + 1 - first);
}

}  // namespace orvessa
