/*
 * Shows the clan's roster with a name search and a filter for members in the game. Build creates
 * the elements, and Show fills them from ClanMemberRows; typing calls Show directly, so the page
 * need not be rebuilt. The search, the filter and the scroll offset live in the page object and
 * are put back when the elements are created anew.
 */
#include "community/clan/clan_members_page.h"

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/friends/social_store.h"

namespace orvessa {
namespace {

constexpr float RowHeight = 52;

}  // namespace

std::string ClanEmptyText(const WindowSlot& slot) {
  const SocialStore& social = slot.client.stores.social;
  // Having no clan is reported only once membership is known; until then an id of 0 proves
  // nothing.
  if (social.ClanMembershipKnown() && social.ClanId() == 0) return L::T("Персонаж не состоит в клане");
  return slot.Pending() ? L::T("Получаем данные клана…") : L::T("Данные клана ещё не получены");
}

void ClanMembersPage::Reset() {
  Release();
  onlineOnly = false;
  search.clear();
  offset = 0;
}

void ClanMembersPage::Build(ToolkitUI::Parent body) {
  const Ref<Element> head = ToolkitUI::Box(body, "row clan-filter");
  const auto typed = [this](const std::string& text) {
    search = text;
    // The old offset belongs to a different set of rows, so a new search starts at the top.
    offset = 0;
    Show();
  };
  ToolkitUI::Field(head, "", search, typed,
                   {.name = "clan-member-search",
                    .classes = "grow board-field",
                    .maxLength = ClanMemberRows::MaximumSearch,
                    .placeholder = L::T("Поиск по имени")});
  // Doesn't call Show: the flag is part of Key, unlike the search text.
  const auto flip = [this] {
    onlineOnly = !onlineOnly;
    offset = 0;
  };
  slot.toolkit.Button(head, L::T("В игре"), flip,
                      {.name = "clan-online-only", .classes = onlineOnly ? "board-segment selected" : "board-segment"});
  parts.summary = ToolkitUI::Text(body, "", "dim clan-summary");
  parts.empty = ToolkitUI::Box(body, "grow");
  BuildList(body);
  Show();
}

void ClanMembersPage::BuildList(ToolkitUI::Parent body) {
  const auto make = [] {
    Owned<Element> row = Make();
    row->AddClass("row clan-member");
    ToolkitUI::Text(row, "", "clan-member-name");
    ToolkitUI::Text(row, "", "dim clan-member-detail");
    return row;
  };
  parts.list = body->Add<ListView>(
      RowHeight, ListView::Rows{.make = make, .bind = [this](Element& row, int index) { Bind(row, index); }});
  parts.list->SetName("clan-member-list");
  parts.list->AddClass("clan-members");
  // Remembers the position for Show, which scrolls a newly built list back to it.
  parts.list->Scroller()->OnScroll([this](Vec2 at) { offset = at.y; });
}

// Fills a row element that may have shown something else before, so both texts and both classes
// are set for headings and members alike.
void ClanMembersPage::Bind(Element& row, int index) const {
  const Ref<Label> name = RefAs<Label>(row.Child(0)), detail = RefAs<Label>(row.Child(1));
  // The list may still ask for an index after the rows have shrunk or been released; such a row is
  // left blank.
  if (index >= std::ssize(rows.Rows())) return name->SetText(""), detail->SetText("");
  const auto [unit, member] = rows.Rows()[index];
  row.ToggleClass("clan-unit", !member);
  row.ToggleClass("clan-member-away", member && !member->online);
  if (!member) {
    name->SetText(unit->name.empty() ? L::T("Подразделение") : unit->name);
    detail->SetText("");
  } else {
    name->SetText(member->name);
    detail->SetText(member->online ? L::F("Ур. {0} · в игре", member->level)
                                   : L::F("Ур. {0} · не в игре", member->level));
  }
}

void ClanMembersPage::Show() {
  // The result is ignored because newly built elements need filling even when the rows are
  // unchanged.
  rows.Update(Social().ClanUnits(), search, onlineOnly);
  const bool any = rows.MemberCount() > 0;
  parts.summary->SetText(L::F("Показано участников: {0}", rows.MemberCount()));
  parts.summary->Show(any);
  parts.list->Show(any);
  // The count is the number of rows including headings, while the summary above counts members.
  parts.list->SetCount(int(rows.Rows().size()));
  parts.list->Rebind();
  parts.list->Scroller()->ScrollTo({0, offset});
  parts.empty->Show(!any);
  parts.empty->Clear();
  if (!any) BuildEmpty(parts.empty);
}

void ClanMembersPage::BuildEmpty(ToolkitUI::Parent empty) const {
  // Units were received, so either the filter hides everyone or the roster is empty. Without
  // units, ClanEmptyText gives the reason.
  if (!Social().ClanUnits()->empty()) {
    ToolkitUI::EmptyState(empty, Filtered() ? L::T("Участники не найдены") : L::T("Состав клана пуст"), "party",
                          Filtered() ? L::T("Попробуй другое имя или отключи фильтр «В игре».")
                                     : L::T("В полученном списке нет участников. Можно обновить данные."));
  } else {
    ToolkitUI::EmptyState(empty, ClanEmptyText(slot), "party",
                          slot.Pending() ? L::T("Список появится после ответа сервера.")
                                         : L::T("Нажми «Обновить», чтобы повторить запрос."));
  }
}

}  // namespace orvessa
