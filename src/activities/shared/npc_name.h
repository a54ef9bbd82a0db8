#pragma once

#include <functional>
#include <string>

#include "data/catalog/display_data_provider.h"
#include "engine/ui/controls/label.h"
#include "ui/base.h"

namespace orvessa {

// The catalog's name for a kind of NPC. While the catalog has not answered, the name may still arrive.
struct CatalogNpcName {
  static CatalogNpcName Of(int templateId) {
    const LabelAnswer answer = MobileDisplayOverlay::FindLabel("npc", templateId);
    return {answer.record ? answer.record->name : std::string(), answer.status == MobileDisplayStatus::Loading};
  }

  std::string text;
  bool loading = false;
};

// Updates the label until `text` no longer reports that it is waiting for a name.
inline void FollowName(const Ref<Label>& label, std::function<std::string(bool& loading)> text) {
  constexpr double PollSeconds = 0.3;
  label->Every(PollSeconds, [&label = *label, text = std::move(text), loading = true]() mutable {
    if (!loading) return;
    loading = false;
    label.SetText(text(loading));
  });
}

}  // namespace orvessa
