/*
 * Builds the link buttons of the sign-in column and of the menu in the world from one shared list.
 * The list is made from the deployment at its first use and then kept, and the handlers of both
 * kinds of button hold references into it. A press ends in Browse, which asks the screen of the
 * device to open the address; the sign-in buttons pass through Open first, which adds the click
 * sound.
 */
#include "ui/auth/social_links.h"

#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "engine/engine.h"
#include "protocol/deployment.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

// There may be no screen, and the system may refuse the address. Both cases end in the same
// warning, and the caller is not told.
void Browse(const SocialLinks::Link& link) {
  const std::shared_ptr<Screen>& screen = Engine::Current().device.screen;
  if (!screen || !screen->OpenLink(link.url)) LogWarning("[Links] Could not open ", link.url);
}

}  // namespace

// Translates at each call, because the static list keeps only the source text and must not fix a
// language.
std::string SocialLinks::Link::Caption() const { return L::T(sourceCaption); }

// The span and its links stay valid until the program ends. A deployment that changes after the
// first call is not noticed.
std::span<const SocialLinks::Link> SocialLinks::All() {
  static const std::vector<Link> links = [] {
    const Deployment& deployment = Deployment::Current();
    std::vector<Link> all{{"cabinet", deployment.cabinetLink, L::N("Личный кабинет")},
                          {"forum", deployment.forumLink, L::N("Форум")},
                          {"telegram", deployment.telegramLink, "Telegram"},
                          {"tiktok", deployment.tikTokLink, "TikTok"}};
    std::erase_if(all, [](const Link& link) { return link.url.empty(); });
    return all;
  }();
  return links;
}

Ref<Element> SocialLinks::BuildLoginColumn(const Ref<Element>& parent) {
  const Ref<Element> column = ToolkitUI::Box(parent, "auth-links");
  column->SetName("auth-links");
  for (const Link& link : All()) {
    const Ref<Button> button = column->Add<Button>();
    button->SetName("auth-link-" + link.key);
    button->AddClass("auth-link auth-link-" + link.key);
    button->SetFocusable(false);
    button->tooltip = link.url;
    // The handler outlives the loop, but the reference names an element of the static list, not a
    // local copy.
    button->On<Click>([&link] { Open(link); });
    ToolkitUI::Ignored(ToolkitUI::Box(button, "auth-link-icon menu-icon-" + link.key));
    ToolkitUI::Ignored(ToolkitUI::Text(button, ToUpper(link.Caption()), "auth-link-caption"));
  }
  return column;
}

void SocialLinks::BuildMenuButtons(const Ref<Element>& toolbar) {
  if (!toolbar) return;
  for (const Link& link : All()) {
    const Ref<Button> button = ToolkitUI::HudButton(
        toolbar, {}, [&link] { Browse(link); },
        {.name = link.ButtonName(), .classes = "icon-button hud-toolbar-button", .glyph = "send", .hint = link.url});
    ToolkitUI::Text(button, link.Caption(), "hud-toolbar-caption");
  }
}

void SocialLinks::Open(const Link& link) {
  GameAudioSettings::Click();
  Browse(link);
}

}  // namespace orvessa
