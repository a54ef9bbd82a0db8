#pragma once

#include <functional>
#include <list>
#include <utility>

#include "engine/ui/element.h"

namespace engine::ui {

// A control that holds one value.
template <class T>
class ValueElement : public Element {
 public:
  const T& Value() const { return value; }
  // Sets the value, and calls the handlers if it has changed.
  void SetValue(T wanted) {
    const T before = value;
    SetSilently(std::move(wanted));
    TellChange(before);
  }
  // Sets the value without calling handlers.
  void SetSilently(T wanted) {
    T accepted = Accepted(std::move(wanted));
    if (accepted == value) return;
    const T before = std::exchange(value, std::move(accepted));
    ShowValue(before);
  }
  void OnChange(std::function<void(const T& now, const T& before)> handler) {
    changeHandlers.push_back(std::move(handler));
  }

 protected:
  explicit ValueElement(T initial = {}) : value(std::move(initial)) {}

  // For a control that has to wipe its value in its destructor.
  T& StoredValue() { return value; }

  // The nearest value that the control can hold.
  virtual T Accepted(T wanted) const { return wanted; }
  virtual void ShowValue(const T& before) = 0;

  // Runs the handlers, unless the value is still `before`. One that is added meanwhile hears the next change.
  void TellChange(const T& before) {
    if (value == before) return;
    const T now = value;
    auto handler = changeHandlers.begin();
    for (std::size_t left = changeHandlers.size(); left > 0 && !IsDying(); --left, ++handler)
      Guard([&] { (*handler)(now, before); });
  }

 private:
  T value;
  std::list<std::function<void(const T&, const T&)>> changeHandlers;
};

}  // namespace engine::ui
