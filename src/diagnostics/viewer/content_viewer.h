#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "diagnostics/viewer/astc_profile_viewer.h"
#include "runtime/task.h"

namespace orvessa {

class ContentHost;
class CollisionInspection;
class GameCamera;
class HostWorld;

// Shows delivered or packaged content without a server: one model with its clips, or one region. The host's status line
// describes its progress and errors. Main thread.
class ContentViewer final : public MainTasks {
 public:
  ContentViewer(ContentHost& content, GameCamera& camera, const DeviceFacts& facts);
  ~ContentViewer();

  // Shows the selected model once the content is ready, unless something is already shown.
  Task<> OpenViewer();
  // Ends everything that the viewer has started.
  void CloseViewer();

  // ---- Models
  // The current model stays until the new one is complete. Does nothing while a model is loading.
  Task<> SelectModel(int index);
  // Returns from a region to the model.
  Task<> ShowModel();
  void UnloadModel();
  bool HasModel() const { return shown != nullptr; }

  // ---- Its clips
  const std::vector<std::string>& Clips() const;
  int SelectedClip() const;
  bool ClipLoading() const { return clipLoading; }
  void PlayClip(int index);
  // Returns the first waiting or idle clip; 0 if there is none.
  static int RestingClip(const std::vector<std::string>& names);
  void UpdateAnimationMatches();

  std::string animationSearch;
  std::vector<int> matchingClips;
  bool showAnimationChoices = false;
  int animationPage = 0;

  // ---- The materials of an old model
  bool HasLegacyMaterials() const;
  int LegacyView() const { return legacyView; }
  void ShowNextLegacyView();

  // ---- Regions
  Task<> ShowRegion(int index);
  bool ShowsRegion() const { return showRegion; }
  // Collision geometry of the region. These do nothing if `collision` is null.
  Task<> OpenCollision();
  Task<> ShowCollisionCell(int index);
  CollisionInspection* collision = nullptr;

  ASTCProfileViewer astc;

 private:
  struct Shown;

  Task<> Load(Shown* next, std::shared_ptr<Job> job, CancelToken token);
  Task<> LoadPreview(Shown* next, std::shared_ptr<Job> job, CancelToken token);
  void Present(std::unique_ptr<Shown> next, int index);
  void ForgetModel();
  Task<> PlaySelectiveClip(int index);
  void Frame();
  float FramingDistance(const Bounds& bounds) const;
  void UnloadRegion();

  ContentHost& content;
  HostWorld& world;
  HostState& host;
  GameCamera& camera;
  const Subscription unbinding, unloading;

  std::unique_ptr<Shown> shown;
  CancelSource visit;  // cancelled when the viewer is closed
  bool showRegion = false, clipLoading = false;
  int legacyView = 0;
  int clipRequestRevision = 0;  // increases with every request for a clip and every change of the model
};

}  // namespace orvessa
