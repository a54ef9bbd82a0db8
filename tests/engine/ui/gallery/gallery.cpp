/*
 * Fills a scrolling page with sample controls, items, texts, a form, a long list and drawings, for
 * looking at. BuildGallery loads the base sheet, adds the gallery's own rules and then has one
 * function fill each group. The table of states crosses Makers, which build a control, with
 * Columns, which say what state it shows. Elements meet their look through class names alone, so a
 * class changed in the code must change in Sheet too. The page's width switches the classes
 * "narrow" and "wide", which rearrange the whole layout.
 */
#include "gallery.h"

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "engine/ui/style_sheet.h"
#include "gallery_drawings.h"
#include "runtime/text.h"

namespace engine::ui {
namespace {

// Some sizes depend on each other: a line of the states table is a name of 120 and five cells of
// 134, which makes the 790 of its block. The wide samples block is 30 wider than the usual 392, to
// make up for its left padding of 29 and border of 1.
constexpr std::string_view Sheet = R"(
#gallery { flex-grow: 1; background-color: #0f181c; text-color: #f1ebdf; }
#gallery > .scroll-viewport > .scroll-content { flex-direction: row; flex-wrap: wrap; align-items: start; padding: 20px 0 0 32px; }
#gallery.narrow > .scroll-viewport > .scroll-content { padding: 12px 0 0 16px; }
.block { flex-grow: 1; width: 272px; max-width: 460px; margin: 0 32px 24px 0; }
.narrow .block { margin: 0 16px 24px 0; }
.block > .title { margin: 0 0 8px 0; }
.block.states { width: 790px; max-width: 100%; flex-grow: 0; margin: 0 4px 24px 0; }
.block.states > .title { margin: 0; }
.block.samples { width: 392px; margin-top: 4px; }
.wide .block.samples { width: 422px; margin-bottom: 40px; padding: 0 0 0 29px; border-width: 0 0 0 1px; border-color: rgba(241, 235, 223, 0.1); }
.states-row { flex-direction: row; flex-wrap: wrap; }
.states-name { width: 120px; }
.states-cell { width: 134px; height: 61px; padding: 0 16px 0 0; justify-content: center; }
.states-cell > button, .states-cell > .row { align-self: start; }
.states-cell > .row > .dim { margin: 0 0 0 8px; font-size: 12px; }
.states-head { height: 28px; margin: 0 0 -1px 0; }
.states-head > .states-cell { height: 28px; font-size: 12px; }
.states-note { display: none; font-size: 11px; margin: 0 0 2px 0; }
.narrow .states-head { display: none; }
.narrow .states-name { width: 100%; margin: 12px 0 0 0; text-color: #f1ebdf; }
.narrow .states-cell { height: 76px; }
.narrow .states-note { display: flex; }
.meters { width: 188px; margin: 0 24px 8px 0; }
.meters > .meter { margin: 0 0 6px 0; }
.meters > .cp { height: 4px; }
.searching { margin: 0 0 14px 0; }
.searching > label { margin: 0 0 0 12px; }
.grades > .item-grade-badge { margin: 0 6px 8px 0; }
.cells { margin: 14px -5px 11px 0; }
.cells > .item-cell { margin: 0 4px 5px 0; }
.switches > toggle { margin: 0 32px 0 0; }
.samples > .modal-notice { margin: 17px 0 0 0; }
.samples > .empty-state { height: 180px; padding: 0; }
.picture { position: absolute; left: 0; top: 0; right: 0; bottom: 0; }
.specimen { margin: 0 0 6px 0; }
.sampler { width: 272px; height: 140px; }
.long-list { height: 260px; }
.long-row { flex-direction: row; padding: 0 12px 0 0; border-width: 0 0 1px 0; border-color: rgba(241, 235, 223, 0.1); }
.failure { text-color: #f59a86; font-size: 12px; margin: 4px 0 0 0; }
)";
// Widths in units. Below the first, the states of a control no longer fit on one line; from the second on, the samples
// stand beside them.
constexpr float NarrowBelow = 826, WideFrom = 1280;

using Drawing = void (*)(Painter&);

// One string may carry several classes separated by spaces. Further arguments go to the
// constructor of T.
template <class T = Element, class... Args>
Ref<T> Add(const Ref<Element>& parent, std::string_view classes, Args&&... args) {
  Ref<T> added = parent->Add<T>(std::forward<Args>(args)...);
  added->AddClass(classes);
  return added;
}

// The drawing is a plain function without state, called with nothing but the painter, so it cannot
// know the element's size: its coordinates are fixed.
void AddPicture(const Ref<Element>& parent, std::string_view classes, Drawing drawing) {
  Add(parent, classes)->SetPainter(drawing);
}

// An empty title adds no label. Empty classes leave "block " with a space at its end, which
// AddClass has to bear.
Ref<Element> AddBlock(const Ref<Element>& page, std::string_view title, std::string_view classes = {}) {
  const Ref<Element> block = Add(page, Concat("block ", classes));
  if (!title.empty()) Add<Label>(block, "title", title);
  return block;
}

// The picture goes in first, so that a badge the caller adds to the returned button lies over it.
Ref<Button> AddItem(const Ref<Element>& parent, std::string_view classes, Drawing drawing) {
  const Ref<Button> cell = Add<Button>(parent, Concat("item-cell ", classes));
  AddPicture(cell, "picture", drawing);
  return cell;
}

// ---- Every control in every state

struct Column {
  const char* name;
  std::uint8_t state;
};
// The head and every row walk this list, which keeps them in line. Another column would need 134
// more in the width of the states block, and a NarrowBelow raised by as much.
constexpr Column Columns[] = {{"обычный", 0},
                              {"под мышью", State::Hover},
                              {"нажат", State::Active},
                              {"в фокусе", State::Focus},
                              {"недоступен", State::Disabled}};
using Maker = std::function<Ref<Element>(const Ref<Element>& cell, std::uint8_t state)>;

// The Maker may wrap its control in other elements, but must return the very one that is to show
// the state, because the state is set on what comes back.
void AddStates(const Ref<Element>& table, std::string_view name, const Maker& make) {
  const Ref<Element> row = Add(table, "states-row");
  Add<Label>(row, "states-name dim", name);
  for (const Column& column : Columns) {
    const Ref<Element> cell = Add(row, "states-cell");
    // The column's name is repeated in every cell. The sheet hides it until the page is narrow;
    // then the head disappears and these notes take its place.
    Add<Label>(cell, "states-note dim", column.name);
    const Ref<Element> control = make(cell, column.state);
    // Disabling is done for real. The other states are only pretended, since a page full of
    // controls cannot all be hovered, pressed or focused at once. The usual column pretends 0, no
    // state at all.
    if (column.state == State::Disabled)
      control->SetEnabled(false);
    else
      control->PretendStates(column.state);
  }
}

// The closure copies the two pointers, not their text, so both must outlive the Maker, as string
// literals do.
Maker Action(const char* classes, const char* text) {
  return [=](const Ref<Element>& cell, int) { return Add<Button>(cell, Concat("dialog-action ", classes), text); };
}

// The value is set after construction and silently, so filling in a sample does not count as a
// change made by the user.
template <class T, class V, class... Args>
Ref<T> AddHolding(const Ref<Element>& parent, V value, Args&&... args) {
  Ref<T> control = parent->Add<T>(std::forward<Args>(args)...);
  control->SetSilently(value);
  return control;
}

void AddStatesTable(const Ref<Element>& page) {
  const Ref<Element> table = AddBlock(page, "Элементы", "states");
  const Ref<Element> head = Add(table, "states-row states-head");
  // An empty cell as wide as the names keeps the headings above their columns.
  Add(head, "states-name");
  for (const Column& column : Columns) Add<Label>(head, "states-cell dim", column.name);

  using Texts = std::vector<std::string>;
  AddStates(table, "Главная кнопка", Action("primary", "Войти"));
  AddStates(table, "Кнопка", Action("", "Отмена"));
  AddStates(table, "Опасная", Action("danger", "Удалить"));
  AddStates(table, "Значок", [](const Ref<Element>& cell, int) {
    const Ref<Element> button = Add<Button>(cell, "dialog-action close");
    AddPicture(button, "picture", drawings::Cross);
    return button;
  });
  AddStates(table, "Поле", [](const Ref<Element>& cell, int) { return AddHolding<TextField>(cell, "Мирта"); });
  AddStates(table, "Список",
            [](const Ref<Element>& cell, int) { return AddHolding<DropDown>(cell, 0, Texts{"Русский", "English"}); });
  // The hover column shows the toggle switched off, the others show it on, so that one row has
  // both looks.
  AddStates(table, "Флажок", [](const Ref<Element>& cell, int state) {
    return AddHolding<Toggle>(cell, state != State::Hover, "Звук");
  });
  AddStates(table, "Ползунок", [](const Ref<Element>& cell, int) { return AddHolding<Slider>(cell, 0.6f, 0, 1); });
  // The bar has a single tab, open in the pressed column and closed elsewhere, where -1 selects
  // none. Its header is returned, not the bar, as the header is what shows the states.
  AddStates(table, "Вкладка", [](const Ref<Element>& cell, int state) {
    const bool open = state == State::Active;
    return AddHolding<TabBar>(cell, open ? 0 : -1, Texts{open ? "Открыта" : "Навыки"})->Header(0);
  });
  // The focus column also shows the selected look and says so beside the cell. The button is
  // returned and not the row around it, so that the state lands on the button.
  AddStates(table, "Ячейка", [](const Ref<Element>& cell, int state) {
    const Ref<Element> row = Add(cell, "row");
    const Ref<Button> item = AddItem(row, state == State::Focus ? "selected" : "", drawings::Sword);
    Add<Label>(item, "badge", "+5");
    if (state == State::Focus) Add<Label>(row, "dim", "выбрана");
    return item;
  });
}

// ---- What windows are made of

void AddMeters(const Ref<Element>& block) {
  const Ref<Element> line = Add(block, "row wrap");
  const Ref<Element> meters = Add(line, "meters");
  // The percentages are worked out by hand and must follow the texts: 4 820 of 5 100 is 94.5, and
  // 1 940 of 2 260 is 85.8. The last bar is only 4 high and has no text.
  for (const auto& [kind, percent, text] :
       {std::tuple{"hp", 94.5f, "4 820 / 5 100"}, {"mp", 85.8f, "1 940 / 2 260"}, {"cp", 80.0f, ""}}) {
    const Ref<Element> meter = Add(meters, Concat("meter ", kind));
    Add(meter, "meter-fill")->Set(style::Width, Percent(percent));
    meter->Add<Label>(text);
  }
  const Ref<Element> beside = line->Add();
  const Ref<Element> searching = Add(beside, "row searching");
  AddPicture(searching, "spinner", drawings::Spinner);
  Add<Label>(searching, "dim", "Ищем мир");
  const Ref<Element> grades = Add(beside, "row grades");
  for (const char* grade : {"D", "C", "B", "A", "S", "R"})
    Add<Label>(Add(grades, "item-grade-badge item-grade-" + ToLower(grade)), "item-grade-letter", grade);
}

void AddItems(const Ref<Element>& block) {
  const Ref<Element> cells = Add(block, "row wrap cells");
  const std::pair<const char*, Drawing> graded[] = {{"b", drawings::Staff},
                                                    {"a", drawings::Ring},
                                                    {"c", drawings::Coat},
                                                    {"s", drawings::Pick},
                                                    {"r", drawings::Gem}};
  for (const auto& [grade, drawing] : graded) AddItem(cells, Concat("item-grade-", grade), drawing);
  Add<Label>(AddItem(cells, "", drawings::Herb), "badge count", "37");
  Add<Label>(AddItem(cells, "", drawings::Flask), "badge count", "24");
}

void AddSettings(const Ref<Element>& block) {
  const Ref<Element> caption = Add(block, "row");
  Add<Label>(caption, "grow", "Громкость музыки");
  // This must match the slider's first value by hand: that value is set silently, before the
  // handler is attached, so nothing updates the label until the slider moves.
  const Ref<Label> percent = Add<Label>(caption, "slider-block-value", "60%");
  // The handler outlives this function, so it holds its own reference to the label. The number is
  // cut, not rounded: 60.9 shows as "60%".
  AddHolding<Slider>(block, 60, 0, 100)->OnChange([percent](float now, float) {
    percent->SetText(Concat(int(now), "%"));
  });
  const Ref<Element> switches = Add(block, "row wrap switches");
  AddHolding<Toggle>(switches, true, "Автоцель");
  AddHolding<Toggle>(switches, false, "Закрыть, если убит");
}

void AddNotices(const Ref<Element>& block) {
  const Ref<Element> notice = Add(block, "modal-notice notice-error");
  Add<Label>(notice, "modal-notice-title", "Не удалось войти в мир");
  Add<Label>(notice, "modal-notice-detail", "Сервер не ответил за 10 секунд. Мы сохранили ваш выбор.");
  const Ref<Element> actions = Add(notice, "row modal-notice-actions");
  Add<Button>(actions, "dialog-action primary", "Повторить");
  Add<Button>(actions, "dialog-action", "Выход");

  const Ref<Element> empty = Add(block, "empty-state");
  AddPicture(empty, "empty-state-icon", drawings::Bag);
  Add<Label>(empty, "empty-state-text", "Все предметы в сделке");
  Add<Label>(empty, "empty-state-hint", "Уберите что-нибудь справа, чтобы вернуть сюда");

  const Ref<Element> card = Add(block, "toolkit-notice-card");
  const Ref<Element> row = Add(card, "toolkit-notice-row");
  Add<Label>(row, "grow", "Неверный пароль. Проверьте раскладку");
  AddPicture(row, "toolkit-notice-icon", drawings::Alarm);
  Add(Add(card, "toolkit-notice-timer"), "toolkit-notice-timer-fill")
      ->Set(style::MarginLeft, 6)
      .Set(style::Width, Percent(68));
}

void AddTexts(const Ref<Element>& block) {
  // Returns the label, so that a line below can style its own specimen further.
  const auto add = [&](std::string_view text) { return Add<Label>(block, "specimen", text); };
  for (const float size : {16.0f, 14.0f, 12.0f, 10.0f})
    add(Concat(size, " Съешь этих булок · Quick fox"))->Set(style::FontSize, size);
  add("<b>Жирный</b>, <i>курсив</i>, <u>ссылка</u>, <color=#8ed1a5>цвет</color> и <size=20>размер</size>")
      ->SetMarkup(true);
  // Without SetMarkup the tags stay visible as ordinary characters, unlike in the line above.
  add("Чужой текст: <b>как есть</b>");
  add("● ○ ★ ✓ ▲ ◆ ◇ ▾ ▸ − → ← ≥ ≤ ↺ ↩");
  // Both settings are needed: were the text allowed to wrap, it would go on to a second line
  // instead of ending in dots.
  add("Длинное имя, которому не хватит одной строки ни на одном экране, кончается многоточием")
      ->Set(style::WhiteSpace, WhiteSpace::NoWrap)
      .Set(style::TextOverflow, TextOverflow::Ellipsis);
  add("Справа")->Set(style::TextAlign, TextAlign::MiddleRight);

  const Ref<Element> wall = Add(block, "row");
  wall->Set(style::BackgroundColor, *ParseColor("#a2967f")).Set(style::Padding, 8).Set(style::BorderRadius, 6);
  wall->Set(style::JustifyContent, JustifyContent::SpaceAround);
  // The last two of the eight digits are the opacity: e6 is 230 of 255, about 0.9. ParseColor's
  // result is dereferenced unchecked here and elsewhere, so the colours must be well formed.
  const Color dark = *ParseColor("#080c0ee6");
  wall->Add<Label>("Контур")->Set(style::TextOutline, {1, dark});
  wall->Add<Label>("Тень")->Set(style::TextShadow, {{1, 1}, dark});
  wall->Add<Label>("Поворот")->Set(style::TextColor, dark).Set(style::Rotate, -8);
}

void AddLongList(const Ref<Element>& block) {
  // Builds a row with two empty labels and no idea of its index; bind fills them in and finds them
  // by these classes, so the two lambdas must agree on the names.
  const auto make = [] {
    Owned<Element> row = Make();
    row->AddClass("long-row");
    Add<Label>(row, "grow");
    Add<Label>(row, "dim");
    return row;
  };
  // Index 23 999 gives item 24000, and 23 999 * 37 = 887 963 leaves 963. The largest product, for
  // index 47 999, is below two million and fits an int.
  const auto bind = [](Element& row, int index) {
    row.Find<Label>(".grow")->SetText(Concat("Предмет ", index + 1));
    row.Find<Label>(".dim")->SetText(Concat(index * 37 % 1000, " остр"));
  };
  const Ref<ListView> list = Add<ListView>(block, "long-list", 36, ListView::Rows{make, bind});
  // The count comes before the scrolling, as an empty list has nowhere to scroll to. The rows are
  // 36 high, so the offset of 863 964 puts row 23 999 at the top, about halfway down, and a float
  // still holds it exactly.
  list->SetCount(48'000);
  list->Scroller()->ScrollTo({0, 36 * 23'999});
}

void AddForm(const Ref<Element>& block) {
  // Wraps the caption and the text field in one "field" element, but returns the text field, so a
  // caller reaches the wrapper through Parent().
  const auto add = [&](std::string_view caption, std::string text, TextFieldOptions options) {
    const Ref<Element> field = Add(block, "field");
    Add<Label>(field, "dim", caption);
    return AddHolding<TextField>(field, std::move(text), std::move(options));
  };
  const Ref<TextField> name = add("Имя", "Мирта из Гавани", {});
  // The length is in bytes, not letters: the five Cyrillic letters take ten bytes in UTF-8.
  name->Select(0, int(std::string_view("Мирта").size()));
  name->Focus();
  const Ref<TextField> password = add("Пароль", "тайна", {.password = true});
  password->Set(style::BorderColor, *ParseColor("#f59a86"));
  // Goes into the wrapper of the password field, after the field itself, so the message stands
  // with what it is about. The border set above has the colour of the "failure" class.
  Add<Label>(password->Parent(), "failure", "Нужно не меньше шести знаков");
  add("Почта", "", {.placeholder = "name@example.org"});
  add("О себе", "Ловлю рыбу у старого причала и жду вечера.\nLamp keeper.", {.multiline = true});
  Add<Button>(block, "dialog-action", "Сохранить");
}

}  // namespace

// The base sheet comes first and the gallery's own rules second, so that they can override it. The
// engine must be running, since the base sheet is loaded through its panels.
Ref<ScrollView> BuildGallery(Element& root) {
  root.AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/DefaultRuntimeTheme"));
  root.AddSheet(StyleSheet::Parse(Sheet, "gallery"));
  const Ref<ScrollView> page = root.Add<ScrollView>();
  page->SetName("gallery");
  // The limits follow from the sheet: padding 32, table 790 and margin 4 make 826. The wide
  // samples block with its right margin, 422 and 32, brings that to 1280, where both fit side by
  // side. At exactly 826 the page is no longer narrow.
  page->On<GeometryChanged>([page](GeometryChanged& event) {
    page->ToggleClass("narrow", event.now.width < NarrowBelow);
    page->ToggleClass("wide", event.now.width >= WideFrom);
  });

  AddStatesTable(page);
  const Ref<Element> samples = AddBlock(page, "", "samples");
  AddMeters(samples);
  AddItems(samples);
  AddSettings(samples);
  AddNotices(samples);
  AddTexts(AddBlock(page, "Текст"));
  AddForm(AddBlock(page, "Форма"));
  AddLongList(AddBlock(page, "48 000 строк"));
  AddPicture(AddBlock(page, "Рисование"), "sampler", drawings::Sampler);
  return page;
}

}  // namespace engine::ui
