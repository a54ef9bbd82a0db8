/*
 * Builds a prompt over an open window: a shade on the shell, and on it a box with a title and a
 * cross, to which the caller adds the content, such as toggles. The shade, the cross and
 * CloseBeforeWindow all receive the same close action.
 */
#include "windows/shared/prompt.h"

#include "protocol/localization.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_check_mark.h"

namespace orvessa {

Ref<Element> BuildPrompt(ToolkitUI& toolkit, const ToolkitWindow& window, PromptFrame frame) {
  const Ref<Element> shade = window.shell->Add<Shade>([&toolkit, close = frame.close] {
    close();
    toolkit.invalidate();
  });
  shade->SetName(frame.name);
  shade->AddClass("window-shade");
  shade->Unset(style::Top);  // the style sheet leaves the header of the window free
  CloseBeforeWindow(toolkit, shade, frame.close);
  const Ref<Element> prompt = ToolkitUI::Box(shade, "window-prompt"),
                     head = ToolkitUI::Box(prompt, "row window-prompt-head");
  ToolkitUI::Text(head, frame.title, "grow window-prompt-title");
  // Moves the close action only here, at its last use; the shade and CloseBeforeWindow have been
  // given it before.
  toolkit.Button(head, "", std::move(frame.close),
                 {.name = frame.name + "-close", .classes = "close", .glyph = "close", .hint = L::T("Закрыть")});
  return prompt;
}

Ref<Toggle> PromptToggle(ToolkitUI::Parent prompt, std::string_view label, std::string_view name) {
  const Ref<Toggle> toggle = prompt->Add<Toggle>(label);
  toggle->SetName(name);
  toggle->AddClass("settings-toggle window-prompt-toggle");
  ToolkitCheckMark::Attach(toggle);
  return toggle;
}

}  // namespace orvessa
