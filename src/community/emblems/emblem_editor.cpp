/*
 * Holds the state of the emblem being made and keeps its preview current. `Observe` takes a
 * finished picture from the picker and gives it to `SetEmblemSource`, which chooses the first crop
 * and background and asks for a preview. Previews are rendered on a worker, one at a time, and a
 * generation number tells whether a result still fits. `Go` changes the step together with its
 * notice and deadline and raises `revision`, which is part of the view's key.
 */
#include "community/emblems/emblem_editor.h"

#include <cmath>

#include "community/emblems/residence_emblem_encoder.h"
#include "engine/render/texture.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "state/emblems/pledge_emblem_decoder.h"
#include "state/friends/social_store.h"
#include "windows/npc/npc_dialogue_window.h"

namespace orvessa {
namespace {

constexpr float SmallestZoomRange = 1e-4f;

// Returns the picture as everybody will see it: encoded and decoded again.
PledgeEmblemDecoder::Picture Preview(const EmblemSource& source, const EmblemCrop& crop, EmblemBackground background,
                                     std::optional<PledgeCrestKind> kind, const EmblemFrame& frame) {
  const Bytes rendered = source.Render(crop, background, frame);
  if (!kind) return PledgeEmblemDecoder::Decode(ResidenceEmblemEncoder::Encode(rendered));
  PledgeEmblemDecoder::Picture crest = PledgeEmblemDecoder::Decode(PledgeCrest::Encode(*kind, rendered));
  // The pixels are cut to the visible rows, so the height has to change with them; the preview
  // texture takes its size from this picture.
  crest.pixels = PledgeCrest::VisibleRows(*kind, crest.pixels);
  crest.height = PledgeCrest::Height;
  return crest;
}

}  // namespace

EmblemEditor::EmblemEditor(WindowSlot& slot, const ClanManagementStore& management, NpcDialogueWindow& dialogue,
                           std::shared_ptr<engine::ImagePicker> pictures)
    : GameWindow(slot), management(management), dialogue(dialogue), picker(std::move(pictures)) {
  // The handler holds `this`, so the editor must live as long as the dialogue may call it. It
  // returns true for upload commands alone.
  dialogue.commandTakers.push_back([this](const NpcDialogue&, std::string_view command) {
    const std::optional<std::int32_t> npc = ResidenceEmblem::UploadCommand(command);
    if (npc) OpenResidenceEmblem(*npc);
    return npc.has_value();
  });
}

std::string EmblemEditor::EmblemTitle() const {
  if (!target) return L::T("Логотип резиденции");
  return target == PledgeCrestKind::Clan ? L::T("Эмблема клана") : L::T("Эмблема альянса");
}

// Gives 0 when the clan's overview is not known. With the residence as target it gives the clan's
// crest, so `BuildDelete` tests `target` first.
std::int32_t EmblemEditor::CurrentCrestId() const {
  const std::optional<ClanOverview>& clan = Stores().social.ClanOverview();
  return !clan ? 0 : target == PledgeCrestKind::Ally ? clan->allyCrestId : clan->crestId;
}

void EmblemEditor::Go(EmblemStep next, std::string text, double seconds) {
  step = next;
  notice = std::move(text);
  // Without a given time the sum is infinite, so a deadline of the previous step does not live on.
  deadline = Now() + seconds;
  ++revision;
}

// ---- Opening and closing

void EmblemEditor::OpenPledgeCrest(PledgeCrestKind kind) {
  // During an upload the target stays as it is, and the window shows the upload that is running.
  if (!EmblemBusy()) SetEmblemTarget(kind);
  Enter();
}

void EmblemEditor::OpenResidenceEmblem(std::int32_t npcObjectId) {
  // An id of 0 keeps the steward known from an earlier dialogue.
  if (npcObjectId > 0) steward = npcObjectId;
  if (!EmblemBusy()) SetEmblemTarget(std::nullopt);
  Enter();
}

void EmblemEditor::Enter() {
  if (!EmblemBusy()) Go(EmblemStep::Editing, "");
  // The picker is not started here but in `Observe`, once the window is open.
  autoPick = !source;
  slot.Show(GameWindowKind::ResidenceEmblem);
}

void EmblemEditor::Dismiss() {
  deleting = {};
  // An emblem of a clan or alliance leads back to the clan window; the residence's logo just
  // closes.
  if (target && Stores().social.Clan() && slot.Has(GameWindowKind::Clan)) {
    slot.Show(GameWindowKind::Clan);
  } else {
    slot.Close();
  }
}

void EmblemEditor::Reset() {
  picker.Forget();
  ReleaseEmblemPicture();
  // Left set, it would make later requests mark the preview as dirty without rendering it.
  previewBusy = false;  // its coroutine was stopped with the others
  Go(EmblemStep::Editing, "");
  ++run;
  dds.clear();
  steward = 0;
  pageSeenAt = -INFINITY;
  target.reset();
  autoPick = false;
  deleting = {};
}

void EmblemEditor::SetEmblemTarget(std::optional<PledgeCrestKind> next) {
  deleting = {};
  // Opening the same target again keeps the player's crop and background.
  if (next == target) return;
  target = next;
  if (step == EmblemStep::Done) Go(EmblemStep::Editing, "");
  ++revision;
  if (!source) return;
  // The frame may have another shape now, so the old crop no longer fits.
  crop = source->Fill(0, EmblemShape());
  // Crests are not offered a transparent background, as in `BuildBackgrounds`.
  if (target && background == EmblemBackground::Transparent) background = EmblemBackground::Dark;
  // Makes a running render stale: started as 3, it finds 4 here and drops its result. The request
  // below then marks it dirty, and a new render starts when it ends.
  ++previewGeneration;
  preview.Reset();
  RequestEmblemPreview();
}

void EmblemEditor::Observe() {
  if (std::shared_ptr<const EmblemSource> chosen = picker.Poll()) {
    SetEmblemSource(std::move(chosen));
  } else if (picker.CurrentPhase() == EmblemImagePicker::Phase::Failed) {
    // The notice is set directly and not through `Go`, so the step and its deadline stay. `Forget`
    // comes after the error is read and keeps it from being reported again at the next call.
    notice = L::F("Не удалось открыть изображение: {0}", picker.Error());
    picker.Forget();
    ++revision;
  } else if (picker.CurrentPhase() == EmblemImagePicker::Phase::Cancelled) {
    picker.Forget();
  }
  const bool open = slot.IsOpen(GameWindowKind::ResidenceEmblem);
  if (open && autoPick && !source && !picker.Busy()) {
    // Cleared before picking, so a cancelled choice does not open the picker again.
    autoPick = false;
    PickEmblemImage();
  }
  ObserveDeadline();
  // The picture is kept while an upload runs, even with the window closed. A finished step is
  // cleared as well, so the next opening starts with editing.
  if (!open && !EmblemBusy() && (source || picture || step == EmblemStep::Done)) ReleaseEmblemPicture();
}

// ---- The picture

void EmblemEditor::PickEmblemImage() {
  if (Busy()) return;
  picker.Start();
  ++revision;
}

void EmblemEditor::SetEmblemSource(std::shared_ptr<const EmblemSource> chosen) {
  // Also raises the preview generation, so a render of the previous picture cannot appear over the
  // new one.
  ReleaseEmblemPicture();
  source = std::move(chosen);
  picture = Texture::Create({.name = "Residence emblem source",
                             .width = source->width,
                             .height = source->height,
                             .levels = engine::FullLevelCount(source->width, source->height),
                             .sampling = {.filter = engine::Filter::Trilinear}});
  picture->Upload(source->pixels);
  // The smaller levels are made from the uploaded pixels, so this comes after the upload; the
  // trilinear filter reads them.
  picture->MakeLevels();
  crop = source->Fill(0, EmblemShape());
  // A picture with transparency starts as transparent for a residence but dark for a crest.
  background = !source->hasTransparency ? EmblemBackground::Edge
               : target                 ? EmblemBackground::Dark
                                        : EmblemBackground::Transparent;
  Go(EmblemStep::Editing, "");
  RequestEmblemPreview();
}

void EmblemEditor::ReleaseEmblemPicture() {
  source.reset();
  ++previewGeneration;
  // Keeps a render that is still running from asking for another one when it ends.
  previewDirty = false;
  picture.Reset();
  preview.Reset();
  if (step == EmblemStep::Done) Go(EmblemStep::Editing, "");
}

// For changes from the slider and buttons. The crop view's gestures write `crop` themselves, so it
// is here that the view has to be arranged.
void EmblemEditor::ChangeEmblemCrop(const EmblemCrop& next) {
  if (!source) return;
  crop = source->Clamp(next);
  if (cropView) cropView->Arrange();
  SyncEmblemZoom();
  RequestEmblemPreview();
}

// Returns the zoom from 0, the whole picture and more, to 1, on a logarithmic scale.
float EmblemEditor::EmblemZoomPosition() const {
  const float whole = std::log(source->MaximumScale()), closest = std::log(source->MinimumScale());
  // With scales from 8 (whole) to 0.5 (closest), a scale of 2 gives ln 4 / ln 16 = 0.5. The
  // smallest range avoids a division by zero when both limits are equal.
  return Clamp((whole - std::log(crop.scale)) / std::max(SmallestZoomRange, whole - closest), 0.0f, 1.0f);
}

// The inverse of `EmblemZoomPosition`: with the same limits, 0.5 gives 8 / 4 = 2. Both need a
// source.
float EmblemEditor::EmblemScaleAt(float position) const {
  const float whole = std::log(source->MaximumScale()), closest = std::log(source->MinimumScale());
  return std::exp(whole - Clamp(position, 0.0f, 1.0f) * (whole - closest));
}

void EmblemEditor::SyncEmblemZoom() {
  // Set silently because the slider's own callback calls `ChangeEmblemCrop`, which comes back
  // here.
  if (zoomSlider && source) zoomSlider->SetSilently(EmblemZoomPosition() * 100);
}

void EmblemEditor::RequestEmblemPreview() {
  if (!source) return;
  // Requests made during a render collapse into one, which uses the values current when it starts.
  if (previewBusy) {
    previewDirty = true;
  } else {
    RenderEmblemPreview().Detach();
  }
}

Task<> EmblemEditor::RenderEmblemPreview() {
  const int generation = ++previewGeneration;
  previewBusy = true;
  previewDirty = false;
  try {
    // The worker gets copies, and its shared pointer keeps the source alive even if the editor
    // releases it meanwhile.
    const PledgeEmblemDecoder::Picture shown =
        co_await RunOnWorker([source = source, crop = crop, background = background, kind = target,
                              frame = EmblemShape()] { return Preview(*source, crop, background, kind, frame); });
    if (generation == previewGeneration) {
      // Comparing the size is enough to reuse the texture: a change of target resets `preview`, so
      // the filter still fits.
      if (!preview || preview->Width() != shown.width || preview->Height() != shown.height)
        preview = Texture::Create({.name = "Emblem preview",
                                   .width = shown.width,
                                   .height = shown.height,
                                   .sampling = {.filter = target ? engine::Filter::Point : engine::Filter::Bilinear}});
      preview->Upload(shown.pixels);
      ShowEmblemPreview();
    }
  } catch (const std::exception& error) {
    LogWarning("[ResidenceEmblem] preview failed: ", error.what());
  }
  // Reached after a failure too, so an error does not block later previews.
  previewBusy = false;
  if (previewDirty) RequestEmblemPreview();
}

void EmblemEditor::ShowEmblemPreview() {
  // Called both when a render ends and when the view is built. Either element or the preview may
  // not exist yet.
  for (const Ref<Element>& element : {previewElement, previewActual}) {
    if (element && preview) element->Set(style::BackgroundImage, Sprite{preview});
  }
}

}  // namespace orvessa
