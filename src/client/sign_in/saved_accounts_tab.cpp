/*
 * Fills the tab with one of four contents: a loading mark, the reason why the memory can't be
 * used, an empty state, or a card for each saved account. BuildSavedAccounts makes the box and a
 * temporary TabBuilder, which reads the snapshot and builds everything in one pass. The callbacks
 * don't touch the elements: they set memoryResetConfirm or memoryDeleteId in SavedAccounts, or
 * start a task there or in SignIn, and a later build shows the result. Deleting one account and
 * clearing the memory both ask first.
 */
#include "client/sign_in/saved_accounts_tab.h"

#include "client/sign_in/sign_in.h"
#include "data/tables/class_name_catalog.h"
#include "protocol/localization.h"
#include "ui/auth/auth_lobby_glyph.h"
#include "ui/toolkit/back_key.h"

namespace orvessa {
namespace {

using Parent = const Ref<Element>&;

constexpr std::string_view NoticeClass = "auth-memory-notice";

// Expects a snapshot that isn't ready: a status other than the two named here, whatever it is,
// ends in the text about damaged memory.
std::string Trouble(const SavedAccountSnapshot& saved) {
  if (saved.status == SavedAccountSnapshot::NoVault) return L::T("Память аккаунтов доступна в Android-приложении.");
  if (saved.status == SavedAccountSnapshot::KeyMissing)
    return L::T("Ключ памяти утрачен. Сохранённые пароли недоступны. Очисти память и войди заново.");
  return L::T(
      "Защищённая память повреждена или недоступна. Автоматический вход отключён. Очисти память и войди заново.");
}

// Exists only during one build: its callbacks capture the features, never the builder.
struct TabBuilder {
  ToolkitUI& toolkit;
  SavedAccounts& accounts;
  SignIn& signIn;
  bool enabled;

  void Build(Parent box) const {
    const SavedAccountSnapshot& saved = accounts.Saved();
    // Tested before Ready(), so that a snapshot still being read isn't reported as a fault.
    if (accounts.MemoryLoading()) {
      ToolkitUI::Loading(box);
    } else if (!saved.Ready()) {
      ToolkitUI::Text(box, Trouble(saved), NoticeClass);
      if (accounts.HasVault()) BuildReset(ToolkitUI::Box(box, "row auth-actions"));
    } else if (saved.accounts.empty()) {
      ToolkitUI::EmptyState(box, L::T("Сохранённых аккаунтов нет"), "party",
                            L::T("Аккаунт появится здесь после успешного входа."));
    } else {
      for (const SavedAccount& account : saved.accounts) BuildCard(box, account);
    }
    if (!accounts.memoryNotice.empty())
      ToolkitUI::Text(box, accounts.memoryNotice, NoticeClass)->SetName("auth-memory-notice");
  }

  // Works in two steps. The first press only sets memoryResetConfirm; the next build then takes
  // the lower path, with the question and the button that really deletes.
  void BuildReset(Parent row) const {
    if (!accounts.memoryResetConfirm) {
      // The capture binds to the SavedAccounts object itself. Capturing `this` would leave the
      // callback with a builder that no longer exists.
      const auto ask = [&accounts = accounts] { accounts.memoryResetConfirm = true; };
      toolkit.Button(row, L::T("Очистить память…"), ask,
                     {.name = "auth-memory-reset", .classes = "grow", .enabled = enabled});
      return;
    }
    row->AddClass("auth-memory-question");
    CloseOnBack(toolkit, row, [&accounts = accounts] { accounts.memoryResetConfirm = false; });
    ToolkitUI::Text(row, L::T("Удалить все сохранённые аккаунты с этого устройства?"), NoticeClass);
    const auto reset = [&accounts = accounts] { return accounts.ResetSavedAccounts(); };
    toolkit.Request(row, L::T("Удалить сохранённые аккаунты"), reset,
                    {.name = "auth-memory-reset-confirm", .kind = ButtonKind::Danger, .enabled = enabled});
  }

  void BuildCard(Parent box, const SavedAccount& account) const {
    const Ref<Element> card = ToolkitUI::Box(box, "auth-account-card");
    card->SetName("saved-account-" + account.id);
    // The box holds nothing but cards at this point, so the first one has index 0 and only those
    // after it get the class.
    card->ToggleClass("further", card->Index() > 0);
    BuildHead(ToolkitUI::Box(card, "row auth-account-head"), account);
    // An empty memoryDeleteId equals no id, so without a pending question no card shows one.
    if (accounts.memoryDeleteId == account.id) BuildQuestion(ToolkitUI::Box(card, "row auth-memory-confirm"), account);
    const Ref<Element> list = ToolkitUI::Box(card, "row wrap auth-account-characters");
    if (account.characters.empty()) ToolkitUI::Text(list, L::T("Персонажи появятся после входа"), "auth-account-empty");
    for (const SavedCharacter& character : account.characters) BuildCharacter(list, account, character);
  }

  void BuildHead(Parent head, const SavedAccount& account) const {
    head->Add<AuthLobbyGlyph>("account")->SetName("auth-account-icon");
    const Ref<Element> title = ToolkitUI::Box(head, "auth-account-title");
    ToolkitUI::Text(title, account.login, "auth-account-login");
    const int count = int(account.characters.size());
    ToolkitUI::Text(title, count > 0 ? L::F("Аккаунт · персонажей: {0}", count) : L::T("Аккаунт"),
                    "auth-account-caption");

    toolkit.Request(head, L::T("Войти##account"), Entering(account, std::nullopt),
                    {.name = "saved-account-enter-" + account.id,
                     .kind = ButtonKind::Primary,
                     .classes = "auth-account-enter",
                     .enabled = enabled,
                     .hint = L::T("Войти и выбрать персонажа")});

    // Works as a toggle on the one shared id. If "a" is being asked about, pressing the bin of "a"
    // withdraws the question, while pressing that of "b" moves it to "b".
    const auto ask = [&asked = accounts.memoryDeleteId, id = account.id] {
      asked = asked == id ? std::nullopt : std::optional(id);
    };
    const Ref<Element> bin = toolkit.Button(head, "", ask,
                                            {.name = "saved-account-delete-" + account.id,
                                             .classes = "auth-icon auth-memory-delete",
                                             .enabled = enabled,
                                             .hint = L::T("Удалить аккаунт с устройства")});
    bin->Add<AuthLobbyGlyph>("delete");
  }

  void BuildQuestion(Parent row, const SavedAccount& account) const {
    ToolkitUI::Text(row, L::F("Удалить «{0}»?", account.login), "grow");
    // Copies the id, because `account` belongs to the snapshot and the callback runs after this
    // build.
    const auto remove = [&accounts = accounts, id = account.id] { return accounts.DeleteSavedAccount(id); };
    const auto keep = [&accounts = accounts] { accounts.memoryDeleteId.reset(); };
    toolkit.Request(row, L::T("Удалить"), remove,
                    {.name = "auth-memory-delete-confirm", .kind = ButtonKind::Danger, .enabled = enabled});
    PressOnBack(toolkit.Button(row, L::T("Отмена"), keep, {.name = "auth-memory-delete-cancel", .enabled = enabled}));
  }

  void BuildCharacter(Parent list, const SavedAccount& account, const SavedCharacter& character) const {
    const Ref<Element> row =
        toolkit.Request(list, "", Entering(account, character),
                        {.name = Concat("saved-character-", character.world, '-', character.objectId),
                         .classes = "auth-account-character",
                         .enabled = enabled,
                         .hint = Concat(L::T("Войти персонажем · мир "), character.world)});
    ToolkitUI::Text(row, Concat(character.level), "auth-character-level");
    const Ref<Element> text = ToolkitUI::Box(row, "auth-character-text");
    ToolkitUI::Text(text, character.name, "auth-character-name");
    // A class without a name in the catalog gets no label, rather than an empty one.
    if (const std::string name = ClassNameCatalog::Name(character.classId); !name.empty())
      ToolkitUI::Text(text, name, "auth-character-class");
    row->Add<AuthLobbyGlyph>("chevron")->AddClass("auth-character-go");
    // Leaves only the row itself pickable, so that a press on the level, the name or the chevron
    // counts as a press on the whole row.
    for (const Ref<Element>& part : row->FindAll()) part->SetPickable(part == row);
  }

  // Copies the account and the target into the action: it runs on a later press, when the
  // references into the snapshot may no longer be valid. Without a target the player chooses the
  // character after the sign-in.
  ToolkitUI::AsyncAction Entering(const SavedAccount& account, std::optional<SavedCharacter> target) const {
    return [&signIn = signIn, account, target] { return signIn.BeginAccountSignIn(account, target); };
  }
};

}  // namespace

void BuildSavedAccounts(Parent parent, ToolkitUI& toolkit, const ClientState& client, SavedAccounts& accounts,
                        SignIn& signIn) {
  const Ref<Element> box = ToolkitUI::Box(parent, "auth-accounts");
  box->SetName("auth-memory-window");
  // `enabled` is worked out once here and stays fixed for every button of this build, so a change
  // of either condition shows only after a rebuild.
  TabBuilder{toolkit, accounts, signIn, !client.busy && !accounts.MemorySaving()}.Build(box);
}

}  // namespace orvessa
