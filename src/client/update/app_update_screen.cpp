/*
 * Builds the update window: a tab with the offer and the controls for its current stage, and a tab
 * with the settings. All it shows about the update is read from AppUpdate, and the buttons call
 * back into it. When such a call changes the stage, the interface is marked dirty and the next
 * build shows the new stage. The progress display is different: it refreshes itself on a timer,
 * since new byte counts alone do not mark anything dirty.
 */
#include "client/update/app_update_screen.h"

#include "client/sign_in/hang_from_tabs.h"
#include "client/update/app_update.h"
#include "protocol/deployment.h"
#include "protocol/localization.h"
#include "ui/toolkit/toolkit_spinner.h"

namespace orvessa {
namespace {

using Parent = AppUpdateScreen::Parent;

constexpr double ProgressRefreshSeconds = 0.25;

Ref<Label> Status(Parent body, std::string_view text) { return ToolkitUI::Text(body, text, "auth-status"); }

void Waiting(Parent body, std::string_view text) {
  const Ref<Element> row = ToolkitUI::Box(body, "row");
  Status(row, text)->AddClass("grow");
  row->Add<ToolkitSpinner>();
}

}  // namespace

void AppUpdateScreen::BuildApkUpdateScreen(Parent window, Parent form) {
  // The index is cast to Tab and back, so the labels have to stand in the order of the enum's
  // values.
  const Ref<TabBar> tabs = toolkit.Tabs(
      window, {L::T("Обновление"), L::T("Настройки")}, int(tab), [this](int index) { tab = Tab(index); }, "auth-tabs");
  HangFromTabs(window, tabs);
  window->AddClass("apk-window");
  tab == Tab::Settings ? buildSettings(form) : BuildApkUpdate(form);
}

void AppUpdateScreen::BuildApkUpdate(Parent parent) {
  // value() throws if there is no offer, so this view may be built only while ApkUpdateBlocking
  // returns true.
  const ApkUpdateManifest& manifest = update.Offer().value().manifest;
  const Ref<Element> box = ToolkitUI::Box(parent, "auth-bootstrap apk-update");
  box->SetName("apk-update");
  ToolkitUI::Text(box, L::T("Доступна новая версия игры"), "section");
  ToolkitUI::Text(box,
                  L::F("Версия {0} · сейчас {1} · {2}", manifest.versionName, Deployment::Current().versionName,
                       BootstrapBytes(manifest.bytes)),
                  "dim");
  const Ref<Element> body = ToolkitUI::Box(box, "apk-update-body");
  const Ref<Element> actions = ToolkitUI::Box(box, "row auth-actions");
  BuildStage(body, actions);
  // Can be decided only after BuildStage has run. Stages such as Verifying and Installing add no
  // button, and their empty row is hidden.
  actions->Show(actions->Count() > 0);
}

void AppUpdateScreen::BuildStage(Parent body, Parent actions) {
  switch (update.Stage()) {
    case ApkUpdateStage::None:
    case ApkUpdateStage::Available:
      Status(body, L::T("Чтобы играть дальше, обновите игру. Персонажи и скачанные файлы игры сохранятся."));
      BuildStartButton(actions, L::T("Обновить##game"), {.kind = ButtonKind::Primary});
      break;
    case ApkUpdateStage::Downloading: {
      BuildProgress(body);
      // The player can give the permission while the download runs, and the installation then
      // follows the verification without a pause. AppUpdate marks the interface dirty when the
      // permission changes, so the step disappears in the next build.
      if (!update.MayInstall()) BuildApkPermissionStep(body, actions);
      const auto cancel = [this] { update.CancelDownload(); };
      toolkit.Button(actions, L::T("Отменить"), cancel, {.name = "apk-cancel", .classes = "auth-cancel"});
      break;
    }
    case ApkUpdateStage::Verifying: Waiting(body, L::T("Проверка обновления…")); break;
    case ApkUpdateStage::NeedsPermission:
      Status(body, L::T("Обновление скачано. Осталось разрешить установку."));
      BuildApkPermissionStep(body, actions);
      break;
    case ApkUpdateStage::Installing: Waiting(body, L::T("Установка обновления…")); break;
    case ApkUpdateStage::Confirming:
      Status(body, L::T("Нажмите «Установить» в окне Android."));
      // This does not repeat the installation alone: StartApkUpdate ends the attempt that waits
      // for the confirmation and begins a new one with the download.
      BuildStartButton(actions, L::T("Повторить установку"), {.classes = "auth-cancel"});
      break;
    case ApkUpdateStage::Failed:
      Status(body, update.Failure())->AddClass("apk-failure");
      BuildStartButton(actions, L::T("Повторить"), {.kind = ButtonKind::Primary});
      // True only after the package installer itself has reported a failure. After a failed
      // download, a mismatch or an aborted installation, the retry is the only button.
      if (update.OffersSystemInstaller()) {
        const auto install = [this] { update.InstallApkWithSystem(); };
        toolkit.Button(actions, L::T("Системный установщик"), install,
                       {.name = "apk-system-installer", .classes = "auth-cancel"});
      }
      break;
    case ApkUpdateStage::Installed: Status(body, L::T("Обновление установлено. Перезапустите игру.")); break;
  }
}

void AppUpdateScreen::BuildProgress(Parent body) {
  const Ref<Label> line = ToolkitUI::Text(body, "", "dim apk-progress");
  const Ref<Element> fill = ToolkitUI::Box(ToolkitUI::Box(body, "loading-track"), "loading-fill");
  // The lambda keeps the progress it showed last, which is why it is mutable. It starts empty, so
  // the first call always writes; later calls leave the label and the bar alone while the progress
  // is equal.
  auto refresh = [this, line, fill, shown = std::optional<ApkDownloadProgress>()]() mutable {
    if (shown == update.Progress()) return;
    shown = update.Progress();
    line->SetText(shown->Line());
    fill->Set(style::Width, ui::Percent(float(shown->Share() * 100)));
  };
  // Fills the line at once, which would otherwise stay empty until the timer first fires.
  refresh();
  line->Every(ProgressRefreshSeconds, std::move(refresh));
}

// Serves two stages: during the download it stands beside the cancel button, and in
// NeedsPermission it is the whole view. The third instruction holds because InstallApk keeps
// asking for the permission and continues once it is given.
void AppUpdateScreen::BuildApkPermissionStep(Parent body, Parent actions) {
  const Ref<Element> box = ToolkitUI::Box(body, "apk-permission");
  box->SetName("apk-permission");
  body->AddClass("with-permission");
  Status(box, L::T("Android один раз попросит разрешить установку:"));
  ToolkitUI::Text(box, L::T("1. Нажмите «Разрешить установку»."), "dim");
  ToolkitUI::Text(box, L::T("2. Включите переключатель «Разрешить установку из этого источника»."), "dim");
  ToolkitUI::Text(box, L::T("3. Вернитесь в игру кнопкой «Назад» — установка начнётся сама."), "dim");
  const auto open = [this] { update.OpenInstallSettings(); };
  toolkit.Button(actions, L::T("Разрешить установку"), open, {.name = "apk-allow", .kind = ButtonKind::Primary});
}

void AppUpdateScreen::BuildStartButton(Parent actions, std::string_view text, ButtonOptions options) {
  // The options are a copy, so the name can be set here. The three stages that offer a start share
  // it, and one build shows only one of them.
  options.name = "apk-start";
  toolkit.Request(actions, text, [this] { return update.StartApkUpdate(); }, options);
}

}  // namespace orvessa
