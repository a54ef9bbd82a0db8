#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/engine.h"
#include "engine/ui/controls/label.h"
#include "ui/base.h"

namespace orvessa {

// The tips of the loading screen, one after the other. A tip and its card survive rebuilds of the screen.
class LoadingTips {
 public:
  static constexpr float DefaultSeconds = 15, FewestSeconds = 3, Fade = 0.6f;

  struct Entry {
    std::string lang, v;
  };
  struct More {
    std::string image;
    std::vector<Entry> text;
  };
  struct Tip {
    std::string id;
    std::vector<Entry> text;
    std::optional<More> more;
  };
  struct Pack {
    float seconds = DefaultSeconds;
    std::vector<Tip> tips;
  };

  explicit LoadingTips(Engine& engine) : engine(engine) {}

  // Returns the built-in pack, which is read once. A missing or unreadable pack has no tips.
  const Pack& Load();
  // Returns the text in the language of the interface, else in the nearest available one.
  static std::string_view Pick(std::span<const Entry> entries);
  static bool HasMore(const Tip& tip);

  void Build(const Ref<Element>& screen);
  void CloseMore() { opened = nullptr; }

 private:
  void Next(int count);
  void Rotate(const Ref<Label>& label);
  void Show(const Ref<Label>& label);
  void OpenMore(const Ref<Element>& screen, const Tip& tip);

  Engine& engine;
  std::optional<Pack> pack;
  int current = -1;
  double shownAt = 0;
  const Tip* opened = nullptr;
};

}  // namespace orvessa
