/*
 * Turns the parsed tree of a page into interface elements. BuildNode chooses a builder by tag, and
 * BuildChildren joins running text into labels and hands every node that needs an element back to
 * BuildNode, so tables, cells and blocks can nest. Widths are settled in two passes: first from
 * what the page declares, then after the layout, when the texts of the buttons can be measured.
 * Presses and entered values leave through the callbacks in `options`.
 */
#include "windows/npc/npc_html_view.h"

#include <algorithm>

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/text_parts.h"
#include "windows/npc/html_values.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

constexpr int HighestBox = 600, PictureSize = 32, LowestMultiline = 60, LongestNumber = 19;
constexpr int LargestCellGap = 20, LargestSpan = 16, ColumnWeight = 100;
constexpr float ActionMargins = 2;

bool Is(const NpcHtmlNode& node, std::string_view attribute, std::string_view value) {
  return EqualsNoCase(node.Attribute(attribute), value);
}

// A percentage is set as a width for both kinds. A plain number such as 200 is set only for a Box;
// for a Cell it becomes a weight in TableParts::Fit.
enum class SizeOf { Box, Cell };

// The width of a cell is set elsewhere, as a weight.
void Size(const Ref<Element>& element, const NpcHtmlNode& node, SizeOf kind = SizeOf::Box) {
  // A percentage comes first. A plain width of 700 is set as it is, but the limit of 100 percent
  // shrinks the element to a narrower parent.
  if (const auto share = html::Percentage(node, "width")) {
    element->Set(style::Width, Percent(*share));
  } else if (const int width = html::Number(node, "width"); width > 0 && kind == SizeOf::Box) {
    element->Set(style::Width, float(width)).Set(style::MaxWidth, Percent(100));
  }
  // A minimum, so that longer content can still make the element higher; 900 is cut to 600.
  if (const int height = html::Number(node, "height"); height > 0)
    element->Set(style::MinHeight, float(std::min(height, HighestBox)));
  if (const auto color = html::ColorValue(node.Attribute("bgcolor"))) element->Set(style::BackgroundColor, *color);
}

// The style sheet aligns texts and controls by these classes; the innermost one applies.
void Align(const Ref<Element>& element, const NpcHtmlNode& node) {
  if (node.tag == "center" || Is(node, "align", "center")) element->AddClass("npc-html-center");
  if (Is(node, "align", "right")) element->AddClass("npc-html-right");
}

std::string_view GlyphOf(const NpcHtmlNode& node) {
  if (Is(node, "icon", "quest")) return "quest";
  if (Is(node, "icon", "teleport")) return "teleport";
  if (Is(node, "icon", "return")) return "back";
  // A link without a known icon gets the chat glyph, but a button without any icon gets none.
  return node.tag == "a" || !node.Attribute("icon").empty() ? "chat" : "";
}

// Needs the font, padding and border of a finished layout. A text 80.4 wide with 8 of padding and
// 1 of border on each side gives 98.4, rounded up to 99 so that the text fits.
float ActionWidth(const Ref<ui::Button>& button) {
  const Edges padding = button->Padding(), border = button->Border();
  return std::ceil(button->Measure(button->Text()).x + padding.left + padding.right + border.left + border.right);
}

// Returns the largest width that the page declares for the node or a control in it.
int ControlWidth(const NpcHtmlNode& node) {
  // The width of a cell itself is not counted here; BuildRow adds it. An image without a width
  // counts as 32. Widths are compared, not added: two buttons of 60 side by side give 60.
  const bool sized = node.tag == "button" || node.tag == "table" || node.tag == "img" || html::IsInput(node);
  int width = sized ? html::Number(node, "width", node.tag == "img" ? PictureSize : 0) : 0;
  for (const NpcHtmlNode& child : node.children) width = std::max(width, ControlWidth(child));
  return width;
}

bool IsBlankText(const NpcHtmlNode& node) { return node.tag == "text" && IsBlank(node.text); }

}  // namespace

// Collects the cells of one table while BuildRow makes them. It is later moved into a callback
// that runs after the builder is gone, so it holds its own references and nothing of the builder.
struct NativeNpcHtmlToolkit::TableParts {
  struct Cell {
    Ref<Element> element;
    std::optional<float> share;
    float width;  // width that the cell needs; 0: not declared
    int span;
  };

  // Sets the weights of the cells, and widens a table that is declared narrower than one of its rows.
  void Fit() const {
    float widest = 0;
    for (const std::vector<Cell>& row : rows) {
      float sum = 0;
      for (const Cell& cell : row) {
        // Only the proportion within a row counts. A cell of 30% weighs 30, one that needs 120
        // weighs 120, and one with neither but a span of 2 weighs 200.
        cell.element->Set(style::FlexGrow,
                          cell.share.value_or(cell.width >= 1 ? cell.width : float(ColumnWeight * cell.span)));
        // Has to match the padding and the right margin that BuildRow sets. Two cells of 100 with
        // padding 1 and spacing 4 need 212, so a table declared 200 wide is set to 212.
        sum += cell.width + 2 * padding + spacing;
      }
      widest = std::max(widest, sum);
    }
    if (declaredWidth > 0) box->Set(style::Width, std::max(declaredWidth, widest));
  }

  // Call after the first layout, when the fonts of the buttons are known.
  void FitToActions() {
    // Widths only grow, so Fit can run again on the same cells: a cell of 60 whose button needs 80
    // becomes 82.
    for (std::vector<Cell>& row : rows) {
      for (Cell& cell : row) {
        for (const Ref<ui::Button>& button : cell.element->FindAll<ui::Button>(".npc-html-action"))
          cell.width = std::max(cell.width, ActionWidth(button) + ActionMargins);
      }
    }
    Fit();
  }

  Ref<Element> box;
  float declaredWidth, spacing, padding;
  std::vector<std::vector<Cell>> rows;
};

Ref<ScrollView> NativeNpcHtmlToolkit::Build(ToolkitUI& toolkit, ItemViews& items, Parent body,
                                            Snapshot<NpcDialogue> page, NpcPageOptions options) {
  const Ref<ScrollView> view = ToolkitUI::Scroll(body, "npc-html-scroll");
  // The builder ends with this call, so callbacks that stay on the elements copy what they need
  // and do not capture `this`.
  NativeNpcHtmlToolkit builder(toolkit, items, page, std::move(options));
  builder.BuildNode(page->document, view);
  if (builder.options.close) {
    toolkit.Button(
        view, L::T("Закрыть"), builder.options.close,
        {.name = "npc-html-close", .classes = "npc-html-action npc-html-link npc-html-close", .glyph = "close"});
  }
  return view;
}

void NativeNpcHtmlToolkit::BuildNode(const Node& node, Parent parent) {
  if (html::IsUnseen(node)) return;
  if (node.tag == "table") return BuildTable(node, parent);
  if (html::IsAction(node)) return BuildAction(node, parent);
  if (html::IsInput(node)) return BuildInput(node, parent);
  if (node.tag == "img") return BuildImage(node, parent);
  if (node.tag == "hr") return Size(ToolkitUI::Box(parent, "npc-html-rule"), node);
  constexpr std::string_view Boxed[] = {"p", "div", "center", "body", "font"};
  // Other tags, such as a row outside a table, add no element of their own and pass their children
  // on to the parent.
  if (std::ranges::count(Boxed, node.tag) == 0) return BuildChildren(node, parent);

  const Ref<Element> block =
      ToolkitUI::Box(parent, node.tag == "p" ? "npc-html-block npc-html-paragraph" : "npc-html-block");
  // A block takes over the alignment of its parent unless it declares one, because the innermost
  // class applies. This has to come before Align: switching a class off afterwards would remove
  // the one that Align adds.
  for (const char* inherited : {"npc-html-center", "npc-html-right"})
    block->ToggleClass(inherited,
                       parent->HasClass(inherited) && node.tag != "center" && node.Attribute("align").empty());
  Size(block, node);
  Align(block, node);
  if (node.tag == "font") {
    if (const auto color = html::ColorValue(node.Attribute("color"))) block->Set(style::TextColor, *color);
    if (const int size = html::Number(node, "size"); size > 0) block->Set(style::FontSize, float(html::FontSize(size)));
  }
  BuildChildren(node, block);
}

// Collects running text in one label, until a node needs an element of its own.
void NativeNpcHtmlToolkit::BuildChildren(const Node& node, Parent parent) {
  std::string run;
  const auto flush = [&] {
    if (!IsBlank(run)) ToolkitUI::RichText(parent, Trim(run), "npc-html-text");
    run.clear();
  };
  for (const Node& child : node.children) {
    // Only a break directly in this node ends the label; one inside bold running text becomes a
    // line feed in the markup.
    if (child.tag == "br" || child.tag == "br1") {
      flush();
      ToolkitUI::Box(parent, "npc-html-" + child.tag);
    } else if (html::NeedsElement(child)) {
      flush();
      BuildNode(child, parent);
    } else {
      html::AppendInline(run, child);
    }
  }
  flush();
}

void NativeNpcHtmlToolkit::BuildAction(const Node& node, Parent parent) {
  if (!node.row) return;
  if (node.row->kind == DialogueRowKind::Text) return void(ToolkitUI::Text(parent, node.row->text, "npc-html-text"));
  const std::string_view glyph = GlyphOf(node);
  // The row is handed over together with its page, which keeps it valid for a press long after the
  // builder is gone.
  const Ref<ui::Button> button = toolkit.Request(
      parent, node.row->text,
      [submit = options.submit, row = Snapshot<DialogueRow>(page, node.row)] { return submit(*row); },
      {.classes = "npc-html-action native-game-button", .enabled = !options.pending, .glyph = std::string(glyph)});
  button->SetName(Concat("npc-action-", actionCount++));
  SetSubject(button, Concat(TextHash64(page->html)));  // the next page has another button at this place
  button->ToggleClass("npc-html-link", !glyph.empty());
  button->ToggleClass("npc-html-sized", glyph.empty() || !node.Attribute("width").empty());
  if (Is(node, "align", "left")) button->Set(style::TextAlign, TextAlign::MiddleLeft);
  if (Is(node, "align", "right") && glyph.empty()) button->Set(style::TextAlign, TextAlign::MiddleRight);
  Size(button, node);
  // A button is never too low for a finger, nor too narrow for its text while there is room.
  button->Unset(style::MinHeight);
  const float declared = float(html::Number(node, "width")), height = float(html::Number(node, "height"));
  if (declared == 0 && height == 0) return;
  // The height of the button and the width of its text are known only after the layout. A declared
  // height of 20 changes nothing on a button 44 high, and a declared width of 50 becomes 99 if the
  // text needs that.
  button->Next([button, declared, height] {
    if (height > button->LayoutRect().height) button->Set(style::MinHeight, height);
    if (declared > 0) button->Set(style::Width, std::max(declared, ActionWidth(button)));
  });
}

void NativeNpcHtmlToolkit::BuildInput(const Node& node, Parent parent) {
  if (!node.row) return;
  const std::string &variable = node.row->variable, name = "npc-input-" + variable;
  const auto held = options.inputs.find(variable);
  const std::string value = held == options.inputs.end() ? "" : held->second;
  const auto changed = [variable, tell = options.inputChanged](const std::string& text) { tell(variable, text); };

  if (node.tag == "combobox") {
    const auto parts = NonEmptyParts(node.Attribute("list"), ';');
    if (parts.empty()) return;
    const Ref<DropDown> list = parent->Add<DropDown>(std::vector<std::string>(parts.begin(), parts.end()));
    list->SetName(name);
    list->AddClass("npc-html-input");
    // A value that is not among 3 choices gives the index 3, and 3 % 3 selects the first. An empty
    // list was refused above, so the divisor is not zero.
    list->SetSilently(int((std::ranges::find(parts, value) - parts.begin()) % std::ssize(parts)));
    list->OnChange([list, changed](int index, int) { changed(list->Choices().at(index)); });
    return Size(list, node);
  }
  const bool multiline = node.tag == "multiedit", amount = variable == "amount";
  const bool numeric = !multiline && (amount || Is(node, "type", "number"));
  const Ref<TextField> field = (numeric ? ToolkitUI::NumericField : ToolkitUI::Field)(
      parent, "", value, changed,
      {.name = name,
       .classes = "npc-html-input",
       .multiline = multiline,
       .maxLength = numeric ? LongestNumber : NpcDialogue::MaximumInputLength});
  field->tooltip = amount ? L::T("Количество") : variable;
  if (multiline) field->Set(style::MinHeight, float(std::max(LowestMultiline, html::Number(node, "height"))));
  Size(field->Parent(), node);
}

void NativeNpcHtmlToolkit::BuildImage(const Node& node, Parent parent) {
  const bool gray = Is(node, "src", "OVUI.SquareGray"), plain = gray || Is(node, "src", "OVUI.SquareWhite");
  const Ref<Element> picture = plain ? ToolkitUI::Box(parent, gray ? "npc-html-square-gray" : "npc-html-square")
                                     : Ref<Element>(items.PagePicture(parent, node.Attribute("src")));
  picture->AddClass("npc-html-image");
  picture->Set(style::Width, float(std::max(1, html::Number(node, "width", PictureSize))));
  picture->Set(style::Height, float(std::max(1, html::Number(node, "height", plain ? 1 : PictureSize))));
}

void NativeNpcHtmlToolkit::BuildTable(const Node& node, Parent parent) {
  TableParts table{.box = ToolkitUI::Box(parent, "npc-html-table"),
                   .declaredWidth = float(html::Number(node, "width")),
                   .spacing = float(node.Number("cellspacing", 0, LargestCellGap)),
                   .padding = float(node.Number("cellpadding", 1, LargestCellGap))};
  Size(table.box, node);
  for (const Node& child : node.children) {
    if (child.tag == "tr") {
      BuildRow(child, table);
    } else if (child.tag == "tbody" || child.tag == "thead" || child.tag == "tfoot") {
      for (const Node& row : child.children) {
        if (row.tag == "tr") BuildRow(row, table);
      }
    } else if (!IsBlankText(child)) {
      BuildNode(child, table.box);
    }
  }
  // Gives the first layout its weights from the declared widths; FitToActions corrects them once
  // the buttons can be measured.
  table.Fit();
  // Moving `table` into the callback moves its box too, so Next is called through a copy.
  const Ref<Element> box = table.box;
  box->Next([table = std::move(table)]() mutable { table.FitToActions(); });
}

void NativeNpcHtmlToolkit::BuildRow(const Node& row, TableParts& table) {
  const Ref<Element> line = ToolkitUI::Box(table.box, "npc-html-table-row");
  line->Set(style::MarginBottom, table.spacing);
  Size(line, row);
  // Added before the cells, since each cell is put in the last row. A table nested in a cell has
  // its own TableParts and does not disturb this one.
  table.rows.emplace_back();
  for (const Node& child : row.children) {
    // Such a child is built in the line but not recorded, so Fit gives it no weight and leaves its
    // width out of the sum.
    if (child.tag != "td" && child.tag != "th") {
      BuildNode(child, line);
      continue;
    }
    const Ref<Element> cell = ToolkitUI::Box(line, "npc-html-cell");
    cell->Set(style::Padding, table.padding).Set(style::MarginRight, table.spacing);
    Size(cell, child, SizeOf::Cell);
    Align(cell, child);
    if (Is(child, "valign", "middle")) cell->Set(style::JustifyContent, JustifyContent::Center);
    if (Is(child, "valign", "bottom")) cell->Set(style::JustifyContent, JustifyContent::End);
    // A cell declared 50 wide that holds a button of 80 counts as 80, so that the row is not
    // planned too narrow for its controls.
    table.rows.back().push_back({cell, html::Percentage(child, "width"),
                                 float(std::max(html::Number(child, "width"), ControlWidth(child))),
                                 child.Number("colspan", 1, LargestSpan)});
    BuildChildren(child, cell);
  }
}

}  // namespace orvessa
