/*
 * Runs two updates per frame around the sign-in screens. One shows or hides the landscape and
 * moves it; the other turns changes of the client's message into notices. The second works by
 * comparison with what it saw in the previous frame (text, refusal count, busy flag, content
 * failure), so its result depends on being called regularly and on when those remembered values
 * are overwritten.
 */
#include "client/sign_in/login_chrome.h"

#include <algorithm>

#include "client/sign_in/sign_in.h"
#include "client/sign_in/sign_in_screen.h"
#include "host/content_host.h"
#include "protocol/localization.h"
#include "ui/auth/auth_parallax_background.h"
#include "ui/toolkit/toolkit_notice.h"

namespace orvessa {
namespace {

// Kept as source strings and translated at each comparison, because the client's message arrives
// already translated.
constexpr const char* SelfEvident[] = {L::N("Вход на сервер"), L::N("Выход из выбора персонажей"),
                                       L::N("Выбери персонажа"), L::N("Выберите персонажа")};

}  // namespace

LoginChrome::LoginChrome(Engine& engine, ClientState& client, InterfaceDocument& document, ContentHost& host,
                         SignIn& signIn, SignInScreen& screen)
    : engine(engine),
      client(client),
      document(document),
      host(host),
      signIn(signIn),
      screen(screen),
      notice(document.root->Add<ToolkitNotice>()) {}

// Defined here because the header only declares AuthParallaxBackground, and unique_ptr needs the
// complete type to destroy it.
LoginChrome::~LoginChrome() = default;

const ToolkitNotice& LoginChrome::Notice() const { return *notice.Get(); }

void LoginChrome::UpdateBackground(bool interfaceIsHidden) {
  // During a recovery the loaded world is kept, so the landscape must not cover it.
  const bool shown = !client.InWorld() && !client.reconnecting;
  document.background->Show(shown);
  document.version->Show(shown && screen.IsWanted());
  if (!shown) return parallax.reset();
  if (interfaceIsHidden) return;
  if (!parallax)
    parallax = std::make_unique<AuthParallaxBackground>(document.background, document.panel->Root(),
                                                        AuthParallaxBackground::Start::WhenReady);
  parallax->Tick(engine.frame.delta, !client.applicationPaused && engine.HasFocus());
}

void LoginChrome::UpdateAuthNotice() {
  // This return comes before the remembered values are touched, so a message that arrives during
  // the wait still counts as new afterwards.
  if (signIn.AwaitsWorldList()) return;  // whether the player has to choose is known only once the list is here
  const std::string_view text = Trim(client.message);
  const bool isNew = text != messageSeen;
  if (isNew) messageSeen = text;
  const bool refused = std::exchange(refusalsSeen, signIn.Refusals()) != signIn.Refusals();
  // True in the one frame where busy goes from true to false. Both exchanges run before the
  // TakesNotices() check, so an attempt that ended behind another screen is not announced later.
  const bool workEnded = std::exchange(busySeen, client.busy) && !client.busy;
  if (!TakesNotices()) {
    notice->Dismiss();
    // Lets a content failure that still lasts be announced again when the sign-in screen returns.
    contentFailureShown = false;
    return;
  }
  // A failure that repeats the previous text is announced again after each attempt.
  const SessionStage stage = client.Stage();
  const bool failed = refused || (workEnded && (stage == SessionStage::Disconnected || stage == SessionStage::Failed));
  if ((isNew || failed) && AuthNoticeText(text)) notice->Show(messageSeen);
  if (isNew && text == L::T("Вход на сервер")) notice->Dismiss();  // the player has left what it was about
  AnnounceContentFailure();
}

// The lobby, the loading screen and the reconnection overlay show their own messages.
bool LoginChrome::TakesNotices() const {
  const SessionStage stage = client.Stage();
  return screen.IsWanted() && !client.reconnecting && !client.preparingWorld && stage != SessionStage::Entering &&
         stage != SessionStage::InWorld;
}

void LoginChrome::AnnounceContentFailure() {
  const bool failed = !host.GameContentReady() && host.GameContentCanRetry();
  // Announces the change from no failure to failure, not the state: with failed true in three
  // successive frames, the notice is shown in the first.
  if (!std::exchange(contentFailureShown, failed) && failed && !IsBlank(host.GameContentNotice()))
    notice->Show(host.GameContentNotice());
}

bool LoginChrome::AuthNoticeText(std::string_view text) const {
  // Texts are compared whole, so the caller has to trim them first, as UpdateAuthNotice() does.
  if (text.empty() || ToolkitUI::IsProgressText(text) || ToolkitUI::IsServiceText(text)) return false;
  if (std::ranges::any_of(SelfEvident, [&](const char* source) { return text == L::T(source); })) return false;
  if (text == L::T("Дождись завершения обновления игровых файлов")) return !host.NetworkContentReady();
  // Asking for a world makes sense only in front of a list with more than one.
  if (text == L::T("Выбери игровой мир"))
    return screen.CurrentView() == SignInScreen::View::Worlds && !signIn.HasOnlyWorld();
  return true;
}

}  // namespace orvessa
