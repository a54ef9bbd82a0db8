#pragma once

#include "state/messages/npc_dialogue.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

class ItemViews;

struct NpcPageOptions {
  DialogueInputs inputs;
  std::function<void(const std::string& variable, const std::string& value)> inputChanged;
  std::function<Task<>(const DialogueRow& row)> submit;  // the page exists for as long as the row's button
  bool pending = false;                                  // no action can be pressed while true
  ToolkitUI::Press close;                                // if unset, the page has no button to close it
};

// Turns a server's page into elements. Its actions are named "npc-action-0" and so on, in the order of the page.
class NativeNpcHtmlToolkit {
 public:
  static Ref<ScrollView> Build(ToolkitUI& toolkit, ItemViews& items, ToolkitUI::Parent body, Snapshot<NpcDialogue> page,
                               NpcPageOptions options);

 private:
  using Node = NpcHtmlNode;
  struct TableParts;

  NativeNpcHtmlToolkit(ToolkitUI& toolkit, ItemViews& items, Snapshot<NpcDialogue> page, NpcPageOptions options)
      : toolkit(toolkit), items(items), page(std::move(page)), options(std::move(options)) {}

  void BuildNode(const Node& node, ToolkitUI::Parent parent);
  void BuildChildren(const Node& node, ToolkitUI::Parent parent);
  void BuildAction(const Node& node, ToolkitUI::Parent parent);
  void BuildInput(const Node& node, ToolkitUI::Parent parent);
  void BuildImage(const Node& node, ToolkitUI::Parent parent);
  void BuildTable(const Node& node, ToolkitUI::Parent parent);
  void BuildRow(const Node& row, TableParts& table);

  ToolkitUI& toolkit;
  ItemViews& items;
  const Snapshot<NpcDialogue> page;
  const NpcPageOptions options;
  int actionCount = 0;
};

}  // namespace orvessa
