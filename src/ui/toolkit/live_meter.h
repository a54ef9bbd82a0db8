#pragma once

#include <cstdint>
#include <optional>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// A meter that receives its figures again and again, and writes them only when they have changed.
class LiveMeter {
 public:
  using Figure = std::optional<std::int64_t>;  // nullopt: not yet reported by the server

  LiveMeter() = default;
  LiveMeter(ToolkitUI::Parent parent, std::string_view classes);

  // The caption, if any, stands before the figures.
  void Show(Figure current, Figure maximum, std::string_view caption = {});
  std::string Figures() const;
  const Ref<Element>& Bar() const { return bar; }

 private:
  Ref<Element> bar;
  Figure current, maximum;
};

}  // namespace orvessa
