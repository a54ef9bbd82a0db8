#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/shell/interface_document.h"
#include "world/sky/world_environment.h"

namespace orvessa {

class GalleryCamera;
class PerformanceReport;
class SandboxScenarios;

// A developer's tools over the world: figures of the running game, buttons for its weather, sea, date and sky, and a
// line for commands. It is opened from the menu, and only in the sandbox.
class SandboxPanelView {
 public:
  struct Hooks {
    std::function<std::string()> streaming;
    // Gives the answer; throws what is wrong with the line.
    std::function<std::string(std::string_view line)> runCommand;
  };

  SandboxPanelView(Engine& engine, InterfaceDocument& document, WorldEnvironment& around, GalleryCamera& camera,
                   PerformanceReport& report, SandboxScenarios& scenarios, Hooks hooks);
  ~SandboxPanelView() { Close(); }

  // Once a frame. It is hidden while it is not active.
  void Update(bool active);
  void Toggle() { card ? Close() : Open(); }
  // The player has left the sandbox: elsewhere weather, sea and sky are their own.
  void Leave();

 private:
  // A button that stands for a state.
  struct Choice {
    Ref<Element> button;
    std::function<bool()> chosen;
  };

  void Open();
  void Close();
  void Refresh();
  std::string DescribeMetrics() const;
  std::string DescribeWorld() const;

  Ref<Element> AddRow(std::string_view title);
  void AddAction(ToolkitUI::Parent row, std::string_view title, std::function<void()> act,
                 std::function<bool()> chosen = {}, std::string_view name = {});
  // Buttons that set a field. Gives their row.
  template <class V>
  Ref<Element> AddValues(const char* title, std::string_view name, V& field,
                         const std::vector<std::pair<const char*, V>>& values);
  void AddSkyRows();
  void ResetBodies();
  void AddScenarios();
  void AddCommandLine();

  Engine& engine;
  InterfaceDocument& document;
  WorldEnvironment& around;
  GalleryCamera& camera;
  PerformanceReport& report;
  SandboxScenarios& scenarios;
  const Hooks hooks;

  Ref<Element> card, body;
  Ref<Label> metrics, world, answer;
  std::vector<Choice> choices;
};

// Says at the upper edge that a report is being recorded, and ends that.
class PerformanceReportBadge {
 public:
  PerformanceReportBadge(Engine& engine, InterfaceDocument& document, PerformanceReport& report)
      : engine(engine), document(document), report(report) {}

  // Once a frame.
  void Update(bool active);

 private:
  void Build();

  Engine& engine;
  InterfaceDocument& document;
  PerformanceReport& report;
  Ref<Element> badge;
};

}  // namespace orvessa
