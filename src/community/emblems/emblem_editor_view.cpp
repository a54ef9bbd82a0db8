/*
 * Builds the emblem window from the editor's state. `Build` makes the whole content anew and
 * stores the elements that are updated in place between builds: the previews, the zoom slider and
 * the crop view. Without a source it shows a page for choosing a picture; with one, the crop view
 * stands beside the settings and the actions. The controls follow the state of the upload, and for
 * a crest the reason of a refusal is shown while sending is disabled.
 */
#include "community/emblems/emblem_editor.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "state/clan/clan_management_store.h"
#include "ui/toolkit/toolkit_spinner.h"

namespace orvessa {
namespace {

// The large preview of a crest has a fixed height; the small one takes two units for each pixel of
// the crest.
constexpr float CrestPreviewHeight = 72, ActualScale = 2;
// The names below must keep this order. The index also goes into the names of the buttons and the
// classes of the swatches, so the style sheet depends on it too.
constexpr std::array Backgrounds{EmblemBackground::Transparent, EmblemBackground::Edge, EmblemBackground::Dark,
                                 EmblemBackground::Light};
constexpr std::array BackgroundNames{L::N("Прозрачный"), L::N("По краю"), L::N("Тёмный"), L::N("Светлый")};

}  // namespace

WindowFrame EmblemEditor::Frame() const {
  return {.title = EmblemTitle(),
          .sheet = "MobileInterface/ResidenceEmblem",
          .name = "emblem-window",
          .classes = "emblem-window",
          .footer = false};
}

void EmblemEditor::Key(ViewKey& key) const {
  const SocialStore& social = Stores().social;
  const std::optional<ClanOverview>& clan = social.ClanOverview();
  // `revision` stands for changes inside the editor. The other values change outside it, so they
  // are added one by one.
  key.Add(revision, picker.CurrentPhase(), CurrentCrestId(), Online());
  // These values decide whether the player may change a crest.
  key.Add(social.ClanMembershipKnown(), social.ClanId(), clan ? clan->level : -1, clan ? clan->allyId : -1,
          management.Ready(), management.Allows(ClanPrivilege::Crest), management.Leads());
}

void EmblemEditor::Build(const ToolkitWindow& window) {
  // Cleared first because the page without a picture returns early. Old references would otherwise
  // let `ShowEmblemPreview` and `ChangeEmblemCrop` work on elements of the previous build.
  previewElement = previewActual = nullptr;
  zoomSlider = nullptr;
  cropView = nullptr;
  if (Busy()) {
    const Ref<ToolkitSpinner> spinner = window.header->Add<ToolkitSpinner>();
    spinner->AddClass("header-spinner");
    window.PutBeforeCross(spinner);
  }
  // Everything below dereferences `source`, so the empty page must return here.
  if (!source) return BuildEmpty(window.body);

  const Ref<Element> content = ToolkitUI::Box(window.body, "row emblem-content");
  const Ref<Element> stage = ToolkitUI::Box(content, "emblem-stage");
  // The view gets functions and not values, so it reads the crop of the moment. Its write stores
  // the crop directly, since the view has already clamped it and arranges itself.
  cropView = stage->Add<EmblemCropView>(EmblemCropView::Owner{.source = [this] { return source; },
                                                              .read = [this] { return crop; },
                                                              .write = [this](const EmblemCrop& next) { crop = next; }},
                                        picture, EmblemShape());
  cropView->SetEnabled(!EmblemBusy());
  // The slider follows during the gesture, but the preview waits for its end, because a render
  // encodes and decodes the emblem.
  cropView->changed = [this] { SyncEmblemZoom(); };
  cropView->settled = [this] { RequestEmblemPreview(); };
  ToolkitUI::Text(stage, L::T("Двигайте пальцем, разведите два пальца для масштаба"), "dim emblem-hint");
  const Ref<Element> column = ToolkitUI::Box(content, "emblem-side");
  BuildSide(ToolkitUI::Scroll(column, "emblem-settings"));
  // Placed outside the scrolled settings, so the notice and the buttons stay in sight.
  BuildActions(column);
}

void EmblemEditor::BuildSide(Parent side) {
  const EmblemFrame frame = EmblemShape();
  const Ref<Element> result = ToolkitUI::Box(side, "row emblem-result");
  previewElement = ToolkitUI::Box(result, "emblem-preview");
  previewElement->SetName("emblem-preview");
  const Ref<Element> words = ToolkitUI::Box(result, "emblem-result-text");
  ToolkitUI::Text(words, target ? L::T("Так эмблема будет выглядеть в игре") : L::T("Так будет на флагах и щите"),
                  "emblem-caption");
  // Shows the size of the chosen picture and the size it is reduced or enlarged to.
  ToolkitUI::Text(words, L::F("{0}×{1} → {2}×{3}", source->width, source->height, frame.width, frame.height),
                  "dim emblem-detail");
  if (target) {
    // Keeps the shape of the frame: one of 16×12 would become 16 × 72 / 12 = 96 wide at a height
    // of 72, and 32×24 in the small preview. For a residence the size is left to the style sheet.
    const float width = float(frame.width) * CrestPreviewHeight / float(frame.height);
    previewElement->Set(style::Height, CrestPreviewHeight).Set(style::Width, width).Set(style::MinWidth, width);
    previewActual = ToolkitUI::Box(words, "emblem-preview-actual");
    previewActual->SetName("emblem-preview-actual");
    previewActual->Set(style::Width, float(frame.width) * ActualScale)
        .Set(style::Height, float(frame.height) * ActualScale)
        .Set(style::MarginTop, 4);
  }
  // The new elements are empty, while a finished preview may already exist and no new render need
  // follow a build.
  ShowEmblemPreview();

  zoomSlider = ToolkitUI::SliderBlock(
      side, L::T("Масштаб"), 0, 100, EmblemZoomPosition() * 100,
      [](float value) { return Concat(RoundTo<int>(value), "%"); },
      [this](float value) {
        // The slider counts from 0 to 100 and the scale function from 0 to 1, so 50 becomes 0.5,
        // the middle of the logarithmic range. The centre is passed on, so the zoom goes around
        // the middle of the frame as far as clamping allows.
        ChangeEmblemCrop({.center = crop.center, .scale = EmblemScaleAt(value / 100), .turns = crop.turns});
      },
      "emblem-zoom");
  zoomSlider->SetEnabled(!EmblemBusy());
  const Ref<Element> tools = ToolkitUI::Box(side, "row emblem-tools");
  const auto tool = [&](std::string_view text, std::string name, auto next) {
    // `next` is called at the press and not during the build, because gestures change the crop
    // without a new build.
    slot.toolkit.Button(tools, text, [this, next] { ChangeEmblemCrop(next()); },
                        {.name = std::move(name), .classes = "emblem-tool", .enabled = !EmblemBusy()});
  };
  // Filling and fitting keep the rotation but choose the centre and scale anew.
  tool(L::T("Заполнить"), "emblem-fill", [this] { return source->Fill(crop.turns, EmblemShape()); });
  tool(L::T("Целиком"), "emblem-fit", [this] { return source->Fit(crop.turns, EmblemShape()); });
  // Goes through four positions and back: 3 becomes (3 + 1) % 4 = 0. `ChangeEmblemCrop` clamps the
  // result, as the turned picture may no longer cover the same area.
  tool(L::T("Повернуть"), "emblem-rotate",
       [this] { return EmblemCrop{.center = crop.center, .scale = crop.scale, .turns = (crop.turns + 1) % 4}; });
  BuildBackgrounds(side);
  ToolkitUI::Text(
      side,
      !target ? L::T("Логотип виден на флагах вашей резиденции и Щите Резиденции. Герб клана не меняется.")
      : target == PledgeCrestKind::Ally
          ? L::T("Эмблема альянса видна рядом с именами всех его кланов. Менять её может лидер клана — главы альянса.")
          : L::T("Эмблема клана видна рядом с именами его участников. Нужны 3-й уровень клана и право менять эмблему."),
      "dim emblem-detail emblem-about");
}

void EmblemEditor::BuildBackgrounds(Parent side) {
  ToolkitUI::Text(side, L::T("Фон"), "emblem-caption emblem-section");
  const Ref<Element> row = ToolkitUI::Box(side, "row emblem-fills");
  for (std::size_t i = 0; i < Backgrounds.size(); ++i) {
    // Skipped by `continue`, so the other choices keep their index and with it their name and
    // swatch.
    if (target && Backgrounds[i] == EmblemBackground::Transparent) continue;
    const std::string name = L::T(BackgroundNames[i]);
    const Ref<ui::Button> choice = slot.toolkit.Button(
        row, "",
        [this, i] {
          background = Backgrounds[i];
          // The mark of the chosen background is set during the build, so the revision has to
          // change along with the preview.
          ++revision;
          RequestEmblemPreview();
        },
        {.name = Concat("emblem-background-", i), .classes = "emblem-fill-choice", .enabled = !EmblemBusy()});
    choice->ToggleClass("selected", background == Backgrounds[i]);
    const Ref<Element> swatch = ToolkitUI::Ignored(ToolkitUI::Box(choice, Concat("emblem-swatch emblem-swatch-", i)));
    // This colour comes from the chosen picture, so it cannot be in the style sheet as the other
    // swatches' can. Its bytes are brought to the range from 0 to 1: 51 becomes 0.2.
    if (Backgrounds[i] == EmblemBackground::Edge)
      swatch->Set(style::BackgroundColor,
                  Color{float(source->edge[0]) / 255, float(source->edge[1]) / 255, float(source->edge[2]) / 255});
    ToolkitUI::Ignored(ToolkitUI::Text(choice, name, "emblem-fill-name"));
  }
}

void EmblemEditor::BuildNotice(Parent parent) const {
  // The residence's logo has no such check here, so it shows nothing but the editor's own notice.
  const std::optional<std::string> refusal =
      target ? PledgeCrestRefusal(*target, /*deleting=*/false) : std::optional<std::string>();
  // A notice about the upload or the picker goes before the refusal. `text` refers to one of the
  // two strings without a copy, so `refusal` must stay alive until the label is made.
  const std::string& text = notice.empty() && refusal ? *refusal : notice;
  const Ref<Label> label = ToolkitUI::Text(parent, text, "emblem-notice");
  label->SetName("emblem-notice");
  label->ToggleClass("gain", step == EmblemStep::Done);
}

void EmblemEditor::BuildDelete(Parent parent, std::string_view words) {
  // With a crest id of 0 there is nothing to delete, and the residence's logo has no delete
  // button.
  if (!target || CurrentCrestId() == 0) return;
  // While armed, the button asks for confirmation and looks dangerous. Closing the window or
  // setting the target disarms it.
  const bool armed = !deleting.armed.empty();
  slot.toolkit.Request(parent, armed ? L::T("Удалить: подтвердить") : std::string(words),
                       [this] { return DeletePledgeCrest(); },
                       {.name = "crest-delete",
                        .kind = armed ? ButtonKind::Danger : ButtonKind::Plain,
                        .enabled = Online() && !EmblemBusy()});
}

void EmblemEditor::BuildActions(Parent side) {
  const Ref<Element> bar = ToolkitUI::Box(side, "emblem-bar");
  BuildNotice(ToolkitUI::Box(bar, "emblem-bar-text"));
  const Ref<Element> actions = ToolkitUI::Box(bar, "row wrap commerce-actions emblem-actions");
  // Disabled while the picker is open as well, unlike the upload, which looks at the upload's step
  // alone.
  slot.toolkit.Button(actions, L::T("Другое изображение"), [this] { PickEmblemImage(); },
                      {.name = "emblem-repick", .enabled = !Busy()});
  // After a finished upload the choice is to close or take another picture; the return leaves out
  // deleting and sending. A new picture brings the editor back to `Editing`, and with it those
  // buttons.
  if (step == EmblemStep::Done) {
    slot.toolkit.Button(actions, L::T("Готово"), [this] { Dismiss(); },
                        {.name = "emblem-done", .kind = ButtonKind::Primary});
    return;
  }
  BuildDelete(actions, L::T("Удалить"));
  // The reason for a disabled button is the one that `BuildNotice` shows when there is no other
  // notice.
  const bool allowed = !target || !PledgeCrestRefusal(*target, /*deleting=*/false);
  slot.toolkit.Request(
      actions, L::T("Отправить"), [this] { return UploadResidenceEmblem(); },
      {.name = "emblem-upload", .kind = ButtonKind::Primary, .enabled = Online() && !EmblemBusy() && allowed});
}

void EmblemEditor::BuildEmpty(Parent body) {
  const EmblemFrame frame = EmblemShape();
  const Ref<Element> empty = ToolkitUI::Box(body, "emblem-empty");
  ToolkitUI::EmptyState(
      empty, picker.Busy() ? L::T("Выберите изображение в галерее") : L::T("Изображение не выбрано"), "crest",
      target ? L::F("Подойдёт любое фото или картинка: выделите нужную часть рамкой, а игра сама сожмёт её до {0}×{1}, "
                    "как ПК-клиент.",
                    frame.width, frame.height)
             : L::T("Подойдёт любое фото или картинка: вы выберете квадрат, а игра сама сожмёт его до 256×256."));
  const Ref<Element> actions = ToolkitUI::Box(empty, "row emblem-empty-actions");
  // Stays disabled where the platform offers no picker.
  slot.toolkit.Button(actions, L::T("Выбрать изображение"), [this] { PickEmblemImage(); },
                      {.name = "emblem-pick", .kind = ButtonKind::Primary, .enabled = !Busy() && picker.Supported()});
  // A crest can be deleted without choosing a picture first, but not while the picker is open.
  if (!picker.Busy()) BuildDelete(actions, L::T("Удалить текущую эмблему"));
  slot.toolkit.Button(actions, L::T("Закрыть"), [this] { Dismiss(); });
  // Needed here too: a picture that could not be opened leaves the editor without a source, and
  // this page then shows the error.
  BuildNotice(empty);
}

}  // namespace orvessa
