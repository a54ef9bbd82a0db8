/*
 * Adds script commands that set the value of a drop-down or slider directly, without a tap, once
 * the control is on screen and enabled.
 */
#include "app/form_commands.h"

#include "app/player_script.h"
#include "client/client_features.h"
#include "engine/ui/controls.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

template <class Control, class Value>
void AddSetter(InputScript& script, ClientFeatures& f, std::string name) {
  script.AddCommand(std::move(name), [&](std::string_view arguments) {
    const std::vector<std::string_view> words = Split(arguments, ' ');
    const std::optional<double> value = ParseDouble(words.back());
    // A lone word would serve as both name and number, so the words are counted too.
    if (words.size() != 2 || !value) throw FormatError("A name and a number are expected");
    script.WaitUntil(std::string(words[0]), [&f, what = std::string(words[0]), value] {
      const Ref<Control> control = RefAs<Control>(FindOnScreen(f.document.panel, what));
      if (!control || !control->IsEnabledInTree()) return false;
      // The result is ignored, since setting a value needs no settled place on the screen.
      ScrollIntoView(control);
      control->SetValue(Value(*value));
      return true;
    });
  });
}

}  // namespace

void AddFormCommands(InputScript& script, ClientFeatures& f) {
  AddSetter<DropDown, int>(script, f, "pick");
  AddSetter<Slider, float>(script, f, "slide");
}

}  // namespace orvessa
