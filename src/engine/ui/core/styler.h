#pragma once

#include <memory>
#include <optional>
#include <unordered_set>
#include <vector>

#include "engine/ui/core/shared_style.h"
#include "engine/ui/element.h"
#include "engine/ui/panels.h"

namespace engine::ui {

// Gives the elements of one panel their styles, and runs their transitions.
class Styler {
 public:
  Styler(Element& root, FrameCounts& counts, SharedFont font);

  void SetFont(SharedFont newFont);
  // Call this before a sheet takes effect anywhere on the panel.
  void Learn(const std::shared_ptr<const StyleSheet>& sheet);
  // True when any rule mentions this class or name.
  bool IsMentioned(Word word) const { return mentioned.contains(word); }
  // The states that rules for elements like this one depend on.
  std::uint8_t StatesAskedOf(const Element& element);

  void StepTransitions();
  // Ends the first styling of the elements that exist now: later changes may run as transitions.
  void EndSettle() { ++settle; }
  bool HasWork() const;
  // Appends the elements that want to hear StylesResolved.
  void Update(double time, std::vector<Ref<Element>>& listeners);

 private:
  void StartAnew();
  void ReadTraits(const Element& element);
  std::uint8_t StatesAskedOfTraits() const;
  const std::shared_ptr<SharedStyle>& LookUp(const Element& element);
  const SharedStyle::Sequel& SequelOf(const Element& element);
  void Visit(Element& element, std::uint16_t forced, bool hidden);
  std::uint16_t Restyle(Element& element, std::uint16_t own, std::uint16_t forced, bool hidden);
  PropertySet Resolve(Element& element, bool mayRun, std::optional<PropertySet> foreseen, PropertySet& stepped);
  void StartTransitions(Element& element, const Style& wanted);
  PropertySet ShowTransitions(Element& element, Style& wanted) const;
  static void Invalidate(Element& element, PropertySet changed);

  Element& root;
  FrameCounts& counts;
  SharedFont font;
  std::shared_ptr<SharedStyle> base;
  int styleCount = 0;
  std::uint64_t passes = 0;
  bool startedAnew = false;
  std::vector<std::weak_ptr<const StyleSheet>> known;
  std::unordered_set<Word> mentioned;
  std::vector<Traits> stepsWithStates;
  std::vector<Ref<Element>> animated;
  std::uint32_t settle = 0;

  // State of the current update.
  double now = 0;
  std::uint64_t pass = 0;  // 0: sheets have come since the last one, so elements that were alike may differ now
  std::vector<Ref<Element>>* resolved = nullptr;
  Traits traits;
};

}  // namespace engine::ui
