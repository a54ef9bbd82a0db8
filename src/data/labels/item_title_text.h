#pragma once

#include <string>
#include <string_view>

#include "engine/scene/object.h"

namespace engine::ui {
class Label;
}

namespace orvessa {

// Titles of items. They are always markup, in which no name can open or close a tag. Display them with
// ToolkitUI::RichText or Set, or convert them with Plain.
struct ItemTitleText {
  // Makes a title of two plain texts. The additional name is highlighted.
  static std::string Compose(std::string_view name, std::string_view additional = {});
  // Returns the title preceded by the enchantment, such as "+5".
  static std::string Enchanted(std::string_view title, int enchant);
  static std::string Plain(std::string_view title);
  static void Set(const engine::Ref<engine::ui::Label>& label, std::string_view title);
};

}  // namespace orvessa
