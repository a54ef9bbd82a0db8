/*
 * Decides whether the sign-in window is needed and builds the content that suits the client's
 * state. BuildToolkitLogin asks CurrentView for one view and fills the form with it: a waiting
 * row, the list of worlds, the tabs, or content from builder functions that other features supply.
 * What the player types goes straight into ClientState, and the buttons start tasks of SignIn. The
 * window is rebuilt as a whole, so whatever has to survive, such as the chosen tab and
 * passwordVisible, is kept in members and not in the elements.
 */
#include "client/sign_in/sign_in_screen.h"

#include "client/sign_in/auth_viewport.h"
#include "client/sign_in/hang_from_tabs.h"
#include "client/sign_in/saved_accounts_tab.h"
#include "client/sign_in/sign_in.h"
#include "data/languages/localization_service.h"
#include "protocol/localization.h"
#include "ui/auth/auth_lobby_glyph.h"
#include "ui/auth/social_links.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"
#include "ui/toolkit/toolkit_spinner.h"

namespace orvessa {
namespace {

using Parent = SignInScreen::Parent;

constexpr double ButtonWatchSeconds = 0.1;

template <class Builder, class... A>
void BuildIfSet(const Builder& build, const A&... arguments) {
  // An unset builder is skipped and adds nothing, which can leave the form empty.
  if (build) build(arguments...);
}

void BuildWaiting(Parent form, std::string_view text) {
  const Ref<Element> row = ToolkitUI::Box(form, "row auth-waiting");
  ToolkitUI::Text(row, text, "auth-status grow");
  row->Add<ToolkitSpinner>();
}

Ref<TextField> CredentialField(Parent row, std::string_view name, std::string_view label, std::string& value,
                               bool masked, int maxLength) {
  // `value` is a field of the client and is captured by reference, so each keystroke is stored at
  // once and a rebuild starts from the current text.
  const auto changed = [&value](const std::string& now) {
    Wipe(value);  // assigning a shorter text, or moving one in, would leave the old text in memory
    value = now;
  };
  const Ref<TextField> field = ToolkitUI::Field(
      row, label, value, changed, {.name = std::string(name), .password = masked, .maxLength = maxLength});
  AuthViewport::ConfigureAuthInput(field);
  return field;
}

}  // namespace

// The stage with the list of characters normally doesn't need this window. It stays only while a
// world is being prepared or a saved character is being entered, to cover that list.
bool SignInScreen::IsWanted() const {
  if (client.InWorld()) return false;
  return client.Stage() != SessionStage::Characters || client.preparingWorld || signIn.SavedCharacterRouting();
}

// The first match wins, so the order is the rule. A saved route in the Servers stage fits both
// SavedRoute and Worlds, and the earlier test hides the list from the player. While a world is
// being prepared, the route is passed over in favour of the later tests.
SignInScreen::View SignInScreen::CurrentView() const {
  const SessionStage stage = client.Stage();
  if (stage == SessionStage::InWorld && !client.worldLoadError.empty()) return View::WorldFailure;
  if (stage == SessionStage::Disconnected && !client.busy && worldPackDownloadRuns && worldPackDownloadRuns())
    return View::WorldPackDownload;
  if (!client.preparingWorld && signIn.SavedCharacterRouting()) return View::SavedRoute;
  if (stage == SessionStage::Servers) return View::Worlds;
  if (stage == SessionStage::Entering || client.preparingWorld) return View::Entering;
  return updateOffered && updateOffered() ? View::Update : View::Form;
}

void SignInScreen::BuildToolkitLogin(Parent layer) {
  accounts.EnsureAccountVault();
  const Ref<Element> window = ToolkitUI::Box(layer, "window login auth-window");
  const Ref<Element> form = ToolkitUI::Scroll(window, "auth-form");
  switch (CurrentView()) {
    case View::WorldFailure: BuildIfSet(buildWorldFailure, form); break;
    case View::WorldPackDownload: BuildIfSet(buildWorldPackDownload, form); break;
    case View::SavedRoute: BuildWaiting(form, L::T("Вход на сохранённого персонажа…")); break;
    case View::Entering: BuildIfSet(buildEnteringProgress, form, layer); break;
    case View::Worlds: BuildWorlds(form); break;
    case View::Update: BuildIfSet(buildUpdate, window, form); break;
    case View::Form:
      BuildTabs(layer, window, form);
      BuildIfSet(buildGameContentBootstrap, form);
      break;
  }
  const SessionStage stage = client.Stage();
  // Offered below any view, but no longer once the characters are listed or a world is being
  // prepared or played.
  if (stage != SessionStage::InWorld && stage != SessionStage::Characters && !client.preparingWorld)
    BuildIfSet(buildWorldCatalogRecovery, form, !client.busy);
  ToolkitDecoration::Surface(window, "ornate");
  // If no builder has added anything, the window is hidden instead of showing an empty frame.
  window->Show(form->Count() > 0);
}

void SignInScreen::BuildWorlds(Parent form) {
  // With a single world that is up there is nothing to choose, and before the event with the list
  // has been handled there is nothing reliable to show.
  if (signIn.HasOnlyWorld() || signIn.AwaitsWorldList())
    return BuildWaiting(form, L::T("Подключение к игровому миру…"));
  for (const GameServerEntry& server : *client.servers) {
    const std::string label = Concat(L::T("Мир "), server.id, " · ", server.players, L::T(" игроков · "),
                                     server.characterCount, L::T(" персонажей"));
    // Copies the entry, because client.servers can be replaced by another list while the button
    // still exists.
    const auto choose = [this, server] { return signIn.SelectAccountWorld(server); };
    toolkit.Request(form, label, choose,
                    {.name = Concat("auth-world-", server.id),
                     .kind = ButtonKind::Primary,
                     .classes = "auth-world",
                     .enabled = server.up && !client.busy});
  }
  // When no world is up, this is the only way to leave the view.
  const auto leave = [this] { signIn.SignOut(); };
  toolkit.Button(form, L::T("Выход"), leave,
                 {.name = "auth-worlds-leave", .classes = "auth-worlds-leave", .enabled = !client.busy});
}

void SignInScreen::BuildTabs(Parent layer, Parent window, Parent form) {
  // Loaded on the first build only; after that the player's choice in this member counts.
  if (!authTab) authTab = LoadAuthTab();
  // A question or notice belongs to the visit in which it appeared, so it is dropped when the
  // player changes tabs.
  const auto changed = [this](int index) {
    authTab = AuthTab(index);
    accounts.CloseQuestions();
    accounts.memoryNotice.clear();
  };
  // The index is cast to AuthTab and back, so the labels must stand in the order of its values.
  const Ref<TabBar> tabs =
      toolkit.Tabs(window, {L::T("Вход"), L::T("Аккаунты"), L::T("Настройки")}, int(*authTab), changed, "auth-tabs");
  HangFromTabs(window, tabs);
  if (client.busy) window->Add<ToolkitSpinner>()->AddClass("auth-busy");
  SocialLinks::BuildLoginColumn(layer)->MoveTo(0);  // on a small screen the window lies over the links

  switch (*authTab) {
    case AuthTab::Login: return BuildCredentials(form);
    case AuthTab::Accounts: return BuildSavedAccounts(form, toolkit, client, accounts, signIn);
    case AuthTab::Settings: return BuildLoginSettings(form);
  }
}

void SignInScreen::BuildCredentials(Parent form) {
  const Ref<Element> fields = ToolkitUI::Box(form, "row auth-fields");
  const Ref<TextField> login =
      CredentialField(fields, "auth-login", L::T("Логин"), client.login, false, SignIn::LongestLogin);
  const Ref<TextField> password = CredentialField(fields, "auth-password", L::T("Пароль"), client.password,
                                                  !passwordVisible, SignIn::LongestPassword);
  BuildPasswordEye(password);

  const auto submit = [this, login, password] {
    ToolkitKeyboardSubmit::Close(login);
    ToolkitKeyboardSubmit::Close(password);
    return signIn.SignInWithMemory();
  };
  const Ref<Element> enter =
      toolkit.Request(ToolkitUI::Box(form, "row auth-actions"), L::T("Войти##account"), submit,
                      {.name = "auth-enter", .kind = ButtonKind::Primary, .enabled = accounts.IsIdle()});
  // Follows the idle state ten times a second without a rebuild, which would replace the fields
  // while the player is typing.
  enter->Every(ButtonWatchSeconds, [this, enter] { enter->SetEnabled(accounts.IsIdle()); });

  // Submitting the login only moves on to the password. Submitting the password starts the same
  // action as the button, under the same idle condition.
  ToolkitKeyboardSubmit::Bind(login, [this, password] {
    viewport.HoldAuthLift();
    password->Focus();
  });
  ToolkitKeyboardSubmit::Bind(
      password, [this, submit] { toolkit.Run(submit, true).Detach(); }, [this] { return accounts.IsIdle(); });
}

void SignInScreen::BuildPasswordEye(const Ref<TextField>& password) {
  password->AddClass("password-input");
  password->Parent()->AddClass("password-field");
  const Ref<ui::Button> eye = password->Parent()->Add<ui::Button>("");
  eye->SetName("password-visibility");
  eye->AddClass("auth-icon password-eye");
  // Keeps the eye out of the focus order, so that it doesn't take the focus from the field.
  eye->SetFocusable(false, false);
  const Ref<AuthLobbyGlyph> glyph = eye->Add<AuthLobbyGlyph>("eye");
  // The glyph and the tooltip show what a press would do, not the present state: a visible
  // password gets "eye-off". Called once now and again after each press.
  const auto show = [this, password, eye, glyph] {
    password->ToggleClass("masked", !passwordVisible);
    glyph->SetKind(passwordVisible ? "eye-off" : "eye");
    eye->tooltip = passwordVisible ? L::T("Скрыть пароль") : L::T("Показать пароль");
  };
  show();
  // Changes the field without a rebuild, so that it keeps its caret and its selection.
  eye->On<Click>([this, password, show] {
    passwordVisible = !passwordVisible;
    TextFieldOptions options = password->Options();
    options.password = !passwordVisible;
    password->Configure(std::move(options));
    show();
    password->Focus();
  });
}

void SignInScreen::BuildLoginSettings(Parent form) {
  const Ref<Element> row = ToolkitUI::Box(form, "row auth-language");
  ToolkitUI::Text(row, L::T("Язык"), "auth-language-label");
  // Both lists are filled in the same order, so an index in the drop-down also finds the code.
  std::vector<std::string> codes, names;
  for (const auto& language : LocalizationService::Languages()) {
    codes.push_back(language.code);
    names.push_back(language.nativeName);
  }
  const Ref<DropDown> choice = row->Add<DropDown>(std::move(names));
  choice->SetName("auth-language");
  const auto current = std::ranges::find(codes, L::Language());
  // With codes a, b, c and the language b this selects 1. A language that isn't listed falls back
  // to the first entry.
  choice->SetSilently(current == codes.end() ? 0 : int(current - codes.begin()));
  // Keeps its own copy of the codes, since it runs after this method has returned. Texts are
  // translated when they are built, so the new language needs a rebuild to appear.
  choice->OnChange([this, codes](int index, int) {
    if (index < 0) return;
    LocalizationService::SetLanguage(codes[index]);
    toolkit.invalidate();
  });
  ToolkitUI::Text(form, L::T("Язык меняется сразу, без перезапуска игры."), "dim auth-settings-note");
}

}  // namespace orvessa
