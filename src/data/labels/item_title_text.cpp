/*
 * Builds item titles as markup, escaping plain names once in Compose, and either shows them on a
 * label with Set or turns them back into plain text with Plain.
 */
#include "data/labels/item_title_text.h"

#include "engine/draw/markup.h"
#include "engine/ui/controls/label.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

std::string Highlighted(std::string_view text) { return "<color=#E8C547>" + engine::EscapeMarkup(text) + "</color>"; }

}  // namespace

std::string ItemTitleText::Compose(std::string_view name, std::string_view additional) {
  return engine::EscapeMarkup(name) + (additional.empty() ? "" : " " + Highlighted(additional));
}

// The title must already be markup, since it is not escaped again here. Enchant 5 puts a
// highlighted "+5" and a space before it; 0 or less returns it unchanged.
std::string ItemTitleText::Enchanted(std::string_view title, int enchant) {
  return enchant < 1 ? std::string(title) : runtime::Concat(Highlighted(runtime::Concat("+", enchant)), " ", title);
}

std::string ItemTitleText::Plain(std::string_view title) {
  std::string plain;
  engine::ReadMarkup(title, [&](std::string_view stretch, const engine::MarkupState&) { plain += stretch; });
  return plain;
}

void ItemTitleText::Set(const engine::Ref<engine::ui::Label>& label, std::string_view title) {
  if (!label) return;
  label->SetMarkup(true);
  label->SetText(title);
}

}  // namespace orvessa
