/*
 * Names the phases of dressing an avatar and limits how many different texts are reported per
 * topic.
 */
#include "actors/dressing/avatar_appearance.h"

#include <map>
#include <set>

#include "runtime/process_wide.h"

namespace orvessa {
namespace {

struct Said : std::map<std::string_view, std::set<std::string>> {};

}  // namespace

std::string_view NameOf(AvatarAppearancePhase phase) {
  constexpr std::string_view Names[] = {"Unknown", "Empty",          "Lookup",         "ModelLoad", "Bind",
                                        "Ready",   "MissingBinding", "MissingCatalog", "Failed"};
  // The table follows the order of the enumerators, so both must change together.
  return Names[int(phase)];
}

bool FirstTimeSaid(std::string_view topic, std::string text, std::size_t most) {
  std::set<std::string>& said = ProcessWide<Said>()[topic];
  // At the limit nothing more is stored, so a topic's set stops growing.
  return said.size() < most && said.insert(std::move(text)).second;
}

}  // namespace orvessa
