#include "app/form_commands.h"

#include "app/player_script.h"
#include "client/client_features.h"
#include "engine/ui/controls.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

Ref<Element> Reveal(ClientFeatures& f, std::string_view what) {
  const Ref<Element> element = FindOnScreen(f.document.panel, what);
  if (const Ref<ScrollView> view = element ? element->Closest<ScrollView>() : Ref<ScrollView>()) view->Reveal(element);
  return element;
}

template <class Control, class Value>
void AddSetter(InputScript& script, ClientFeatures& f, std::string name) {
  script.AddCommand(std::move(name), [&](std::string_view arguments) {
    const std::vector<std::string_view> words = Split(arguments, ' ');
    const std::optional<double> value = ParseDouble(words.back());
    if (words.size() != 2 || !value) throw FormatError("A name and a number are expected");
    script.WaitUntil(std::string(words[0]), [&f, what = std::string(words[0]), value] {
      const Ref<Control> control = RefAs<Control>(Reveal(f, what));
      if (!control || !control->IsEnabledInTree()) return false;
      control->SetValue(Value(*value));
      return true;
    });
  });
}

}  // namespace

void AddFormCommands(InputScript& script, ClientFeatures& f) {
  script.AddCommand("scroll", [&](std::string_view what) {
    script.WaitUntil(std::string(what), [&f, what = std::string(what)] {
      const Ref<Element> element = Reveal(f, what);
      return element && element->IsEnabledInTree();
    });
  });
  AddSetter<DropDown, int>(script, f, "pick");
  AddSetter<Slider, float>(script, f, "slide");
}

}  // namespace orvessa
