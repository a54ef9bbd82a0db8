/*
 * Builds a title row and a progress track inside one frame when constructed; callers then set the
 * fill's width and append lines below.
 */
#pragma once

#include <string_view>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// A title over a bar, with lines of text below it.
struct LoadingBox {
  LoadingBox(const Ref<Element>& parent, std::string_view title)
      : frame(ToolkitUI::Box(parent, "entering-progress")),
        titleRow(ToolkitUI::Ignored(ToolkitUI::Box(frame, "loading-title-row"))),
        fill(ToolkitUI::Box(ToolkitUI::Box(frame, "loading-track"), "loading-fill")) {
    ToolkitUI::Ignored(ToolkitUI::Text(titleRow, title, "loading-title"));
  }

  Ref<Label> AddLine(std::string_view text, std::string_view classes = "auth-status") const {
    return ToolkitUI::Ignored(ToolkitUI::Text(frame, text, classes));
  }

  // The order matters: members are initialised as declared, and titleRow and fill are built inside
  // frame.
  const Ref<Element> frame, titleRow, fill;
};

}  // namespace orvessa
