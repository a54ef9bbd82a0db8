#pragma once

#include <string>
#include <string_view>

#include "engine/scene/object.h"

namespace engine::ui {
class Label;
}

namespace orvessa {

// The title of an item is always markup, in which no name can open or close a tag. Show it with ToolkitUI::RichText or
// Set, or take Plain of it.
struct ItemTitleText {
  // Of two plain texts. The additional name is highlighted.
  static std::string Compose(std::string_view name, std::string_view additional = {});
  // "+5" before a title.
  static std::string Enchanted(std::string_view title, int enchant);
  static std::string Plain(std::string_view title);
  static void Set(const engine::Ref<engine::ui::Label>& label, std::string_view title);
};

}  // namespace orvessa
