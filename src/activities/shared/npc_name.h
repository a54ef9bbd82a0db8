#pragma once

#include <functional>
#include <string>

#include "data/catalog/display_data_provider.h"
#include "engine/ui/controls/label.h"
#include "ui/base.h"

namespace orvessa {

// What the catalog calls a kind of NPC. While it has not answered, the name may still come.
struct CatalogNpcName {
  static CatalogNpcName Of(int templateId) {
    const LabelAnswer answer = MobileDisplayOverlay::FindLabel("npc", templateId);
    return {answer.record ? answer.record->name : std::string(), answer.status == MobileDisplayStatus::Loading};
  }

  std::string text;
  bool loading = false;
};

// Writes the label anew until `text` no longer says that it waits for a name.
inline void FollowName(const Ref<Label>& label, std::function<std::string(bool& loading)> text) {
  constexpr double PollSeconds = 0.3;
  label->Every(PollSeconds, [&label = *label, text = std::move(text), loading = true]() mutable {
    if (!loading) return;
    loading = false;
    label.SetText(text(loading));
  });
}

}  // namespace orvessa
