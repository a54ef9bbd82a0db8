#pragma once

#include <functional>
#include <string_view>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

class AppUpdate;

// Replaces the sign-in form while an update is offered.
class AppUpdateScreen {
 public:
  using Parent = const Ref<Element>&;

  // `buildSettings` fills the second tab: a player who cannot read the offer can still change the language.
  AppUpdateScreen(ToolkitUI& toolkit, AppUpdate& update, std::function<void(Parent form)> buildSettings)
      : toolkit(toolkit), update(update), buildSettings(std::move(buildSettings)) {}

  void BuildApkUpdateScreen(Parent window, Parent form);

 private:
  enum class Tab { Update, Settings };

  void BuildApkUpdate(Parent parent);
  void BuildStage(Parent body, Parent actions);
  void BuildProgress(Parent body);
  void BuildApkPermissionStep(Parent body, Parent actions);
  void BuildStartButton(Parent actions, std::string_view text, ButtonOptions options);

  ToolkitUI& toolkit;
  AppUpdate& update;
  const std::function<void(Parent form)> buildSettings;
  Tab tab = Tab::Update;
};

}  // namespace orvessa
