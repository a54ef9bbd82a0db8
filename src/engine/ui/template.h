#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/element.h"

namespace engine::ui {

// A tree of elements, written as <box>, <label>, <button> and <image> with name, class, text, tooltip, pick and focus.
class Template {
 public:
  enum class Kind { Box, Label, Button, Image };
  struct Node {
    Kind kind = Kind::Box;
    std::string name, classes, text, tooltip;
    std::optional<bool> pick, focus;
    std::vector<Node> children;
  };

  // Strict: what it does not know is a FormatError with the name and the line.
  static std::shared_ptr<const Template> Parse(std::string_view text, std::string_view name);

  // Appends the tree and gives its first element.
  Ref<Element> CloneInto(const Ref<Element>& parent) const;

 private:
  std::vector<Node> roots;
};

}  // namespace engine::ui
