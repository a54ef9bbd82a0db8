#pragma once

#include "community/emblems/emblem_crop_view.h"
#include "community/emblems/emblem_image_picker.h"
#include "state/emblems/pledge_crest.h"
#include "state/emblems/residence_emblem.h"
#include "ui/presses/second_press.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class ClanManagementStore;
class NpcDialogueWindow;

// Makes a crest of a clan or an alliance, or the logo of a residence, from a chosen picture, and uploads it.
class EmblemEditor final : public GameWindow {
 public:
  static constexpr double OpenSeconds = 10, PartSeconds = 15, PageSeconds = 90, CrestReplySeconds = 10;

  EmblemEditor(WindowSlot& slot, const ClanManagementStore& management, NpcDialogueWindow& dialogue,
               std::shared_ptr<engine::ImagePicker> pictures);

  void OpenPledgeCrest(PledgeCrestKind kind);
  // `npcObjectId` 0: the steward is not known.
  void OpenResidenceEmblem(std::int32_t npcObjectId);

 private:
  using Parent = ToolkitUI::Parent;
  enum class EmblemStep { Editing, Opening, Sending, Done };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Open() override { OpenResidenceEmblem(0); }
  void Dismiss() override;
  void Reset() override;
  WindowFrame Frame() const override;
  bool Busy() const override { return EmblemBusy() || picker.Busy(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // ---- The emblem being made
  EmblemFrame EmblemShape() const { return target ? EmblemFrame::Crest(*target) : EmblemFrame::Residence(); }
  std::string EmblemTitle() const;
  std::int32_t CurrentCrestId() const;
  bool EmblemBusy() const { return step == EmblemStep::Opening || step == EmblemStep::Sending; }
  void SetEmblemTarget(std::optional<PledgeCrestKind> next);
  void Enter();
  void Go(EmblemStep next, std::string text, double seconds = INFINITY);

  // ---- The picture
  void PickEmblemImage();
  void SetEmblemSource(std::shared_ptr<const EmblemSource> picture);
  void ReleaseEmblemPicture();
  void ChangeEmblemCrop(const EmblemCrop& next);
  float EmblemZoomPosition() const;
  float EmblemScaleAt(float position) const;
  void SyncEmblemZoom();
  void RequestEmblemPreview();
  Task<> RenderEmblemPreview();
  void ShowEmblemPreview();

  // ---- The upload
  // Returns the reason why the player may not change the crest, or nothing when he may.
  std::optional<std::string> PledgeCrestRefusal(PledgeCrestKind kind, bool deleting) const;
  Task<> UploadResidenceEmblem();
  Task<> RunPledgeCrestUpload(PledgeCrestKind kind);
  Task<> RunResidenceUpload();
  Task<> DeletePledgeCrest();
  void BeginEmblemParts();
  Task<> SendEmblemPart();
  void ObserveDeadline();

  // ---- The view
  void BuildEmpty(Parent body);
  void BuildSide(Parent side);
  void BuildBackgrounds(Parent side);
  void BuildActions(Parent side);
  void BuildNotice(Parent parent) const;
  void BuildDelete(Parent parent, std::string_view words);

  const ClanManagementStore& management;
  NpcDialogueWindow& dialogue;
  EmblemImagePicker picker;
  std::shared_ptr<const EmblemSource> source;
  Owned<Texture> picture, preview;
  EmblemCrop crop;
  EmblemBackground background = EmblemBackground::Edge;
  std::optional<PledgeCrestKind> target;  // none: the residence's logo
  int previewGeneration = 0;
  bool previewBusy = false, previewDirty = false;
  bool autoPick = false;
  SecondPress deleting;

  EmblemStep step = EmblemStep::Editing;
  std::string notice;
  double deadline = INFINITY, pageSeenAt = -INFINITY;
  int run = 0;  // number of the upload; answers to earlier ones are dropped
  Bytes dds;
  std::int32_t steward = 0;
  int part = 0;
  std::int64_t revision = 0;

  // Elements of the last build, which are updated in place.
  Ref<Element> previewElement, previewActual;
  Ref<Slider> zoomSlider;
  Ref<EmblemCropView> cropView;
};

}  // namespace orvessa
