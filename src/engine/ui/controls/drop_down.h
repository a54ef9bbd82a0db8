#pragma once

#include <string>
#include <vector>

#include "engine/ui/controls/text_element.h"
#include "engine/ui/controls/value_element.h"

namespace engine::ui {

// Lets the player choose from a list. The value is the index of the choice; -1, as at first, means none. Inside:
// .drop-down-box with .drop-down-text and .drop-down-arrow. The list, .drop-down-list, opens as the last child of the
// panel's root.
class DropDown : public ValueElement<int> {
 public:
  explicit DropDown(std::vector<std::string> choices = {});

  // Keeps the chosen index if it still exists, otherwise sets -1; in either case no handler is called.
  void SetChoices(std::vector<std::string> newChoices);
  const std::vector<std::string>& Choices() const { return choices; }
  // The text of the choice, and the box around it.
  Ref<TextElement> InnerText() const { return text; }
  Ref<Element> InnerBox() const { return box; }
  bool IsOpen() const { return bool(list); }

  std::string_view TypeName() const override { return "drop-down"; }

 protected:
  int Accepted(int wanted) const override;
  void ShowValue(const int& before) override;
  void Dispose() override;

 private:
  void ShowChoice();
  void Open();
  void PlaceList();
  void Close();

  std::vector<std::string> choices;
  Ref<Element> box, shield, list;
  Ref<TextElement> text;
  Subscription escape;
};

}  // namespace engine::ui
