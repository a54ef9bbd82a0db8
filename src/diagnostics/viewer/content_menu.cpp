/*
 * Draws the developer's menu for choosing models, NPCs, animations, regions and checks. The
 * interface is immediate: `Draw` lays out each row anew from the present state of the host and the
 * viewer, and a press is handled in the same call that draws the button. Longer work is started as
 * a detached task, whose progress later draws pick up from the status and the loading flags. Rows
 * that must not be used meanwhile are disabled through `gui.enabled`, which is shared by
 * everything drawn afterwards and so has to be set back.
 */
#include "diagnostics/viewer/content_menu.h"

#include <algorithm>

#include "diagnostics/inspection/inspection_panels.h"
#include "diagnostics/inspection/texture_upload_check.h"
#include "diagnostics/viewer/content_viewer.h"
#include "diagnostics/viewer/preview_performance.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "host/host_world.h"
#include "models/previews/packaged_preview.h"
#include "protocol/localization.h"
#include "ui/toolkit/mobile_ui_theme.h"
#include "ui/ui_state.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

// Sizes are in scaled interface units; `Draw` divides the pixels of the screen by the scale before
// comparing them.
constexpr float RowHeight = 48, TextInset = 12, StepWidth = 56, Margin = 12, WidestPanel = 620;
constexpr float HeaderHeight = 152, BodyHeight = 520, BodyHeightWithProfile = 616, CollisionHeight = 144;
constexpr int MatchesInPage = 6, LongestSearch = 80;
constexpr float SmallestZoom = 0.0001f;

// Indexed by `viewer.LegacyView()`, so the order must match the viewer's numbering. The texts are
// only marked here and are translated when drawn.
constexpr const char* LegacyViews[] = {L::N("Общий вид"), L::N("Основные текстуры"), L::N("Маски"), L::N("Отражение"),
                                       L::N("Координаты отражения")};

// Returns the caption of a packaged model; `place` counts from 0.
std::string CaptionOf(const Job& job, int place) {
  if (job.preview && job.preview->legacyNPC) return L::T("Старый NPC · три анимации");
  if (job.id == "model-05ed803f463cd08954c00b97aae35dcf") return L::T("Новая модель · щит");
  if (job.id == "model-2a209676896c33775e8ef2e2d935f72e") return L::T("Новая модель · призываемый персонаж");
  // The number is the place in the whole job list, so entries that `DrawModels` skips leave gaps.
  return Concat(L::T("Дополнительная модель "), place + 1);
}

// Steps through a list in a ring. Adding `count` keeps the left side from being negative, as `%`
// would keep the sign: from 0 by -1 of 5 gives 4, from 4 by 1 gives 0. `count` must not be 0, and
// `by` not below `-count`.
int Around(int index, int by, int count) { return (index + by + count) % count; }

}  // namespace

ContentMenu::ContentMenu(Engine& engine, HostWorld& world, GameCamera& camera, UiState& ui, ContentViewer& viewer,
                         PreviewPerformance& performance, TextureUploadCheck& textureCheck)
    : engine(engine),
      gui(engine.gui),
      world(world),
      host(world.host),
      camera(camera),
      ui(ui),
      viewer(viewer),
      performance(performance),
      textureCheck(textureCheck) {}

// ---- Position and size

float ContentMenu::WantedHeight() const {
  // The folded menu has just its header.
  if (!controlsVisible) return HeaderHeight;
  float rows = 0;
  // Each condition adds 0 or 1 row and mirrors one under which the body draws something extra. For
  // a region with collisions, without clips, failures or a profile, two rows are added: 520 + 2 ×
  // 48 + 144 = 760. The result is only a wish; `Draw` limits it to the safe area and scrolls the
  // rest.
  rows += !viewer.ShowsRegion() && host.content.models.jobs.size() >= 2;
  rows += !viewer.Clips().empty();
  rows += !host.content.regions.jobs.empty();
  rows += viewer.ShowsRegion();
  rows += world.failures.HasFailed();
  const bool collisions = viewer.ShowsRegion() && !host.content.collisions.jobs.empty();
  return (viewer.astc.IsConfigured() ? BodyHeightWithProfile : BodyHeight) + rows * RowHeight +
         (collisions ? CollisionHeight : 0);
}

// Condition for the buttons that start a load, since models and regions replace each other.
bool ContentMenu::Idle() const { return !host.modelLoading && !host.regionLoading; }

void ContentMenu::Draw() {
  const DeviceFacts& facts = engine.device.facts;
  const Rect safe = facts.safeArea;
  // The safe area is measured from the bottom and the interface from the top: with a height of
  // 2400 and a safe area that ends at 2300, `top` is 100.
  const float scale = gui.scale = InspectionPanel::UnitScale(facts), top = float(facts.height) - safe.MaxY();
  // An open inspection takes the place of the menu. The area is in pixels here, hence the scale of
  // 1.
  if (inspection && inspection->IsOpen())
    return ui.interfaceAreas.Cover(InterfaceAreas::Main, {safe.x, top, safe.width, safe.height}, 1);

  // The height is at least one row, even if the safe area is smaller than the margins.
  const Rect panel{safe.x / scale + Margin, top / scale + Margin,
                   std::min(WidestPanel, safe.width / scale - 2 * Margin),
                   std::max(RowHeight, std::min(WantedHeight(), safe.height / scale - 2 * Margin))};
  ui.interfaceAreas.Cover(InterfaceAreas::Main, panel, scale);
  MobileUITheme::ApplyFormSkin();
  gui.Box(panel, gui.skin.box);
  // Uses the height measured at the end of the previous draw, as the rows are not laid out yet. A
  // change in the rows thus reaches the scroll range one draw later. The returned objects are kept
  // in variables because they hold the scroll area and the column open until the end.
  const auto scrolled = gui.Scroll(panel, {0, contentHeight}, controlsScroll);
  // The bar takes width only if the content is higher than the panel.
  const float bar = contentHeight > panel.height ? gui.skin.scrollBar.fixedWidth : 0;
  columnWidth = panel.width - bar;
  const auto column = gui.Column({0, 0, columnWidth, contentHeight});
  DrawHeader();
  if (controlsVisible) DrawBody();
  // A row may have left the interface disabled, which would carry over to whatever is drawn next.
  gui.enabled = true;
  // The place of one more element is the end of the content.
  contentHeight = gui.Next(1).y;
}

// ---- Its pieces

bool ContentMenu::Button(std::string_view text) { return gui.Button(gui.Next(RowHeight), text, gui.skin.button); }

void ContentMenu::Label(std::string_view text) {
  gui::Style style = gui.skin.label;
  style.wrap = true;
  style.padding = {TextInset, 0, TextInset, 0};
  // The height depends on how the text wraps, so `columnWidth` must have been set by `Draw` first.
  gui.Text(gui.Next(gui.Height(text, style, columnWidth)), text, style);
}

// Draws "<", the middle and ">" and returns -1, 0 or 1. The cells of the row are handed out in
// order, so `middle` has to be called between the two buttons.
int ContentMenu::Stepper(const std::function<void(const Rect&)>& middle) {
  const auto row = gui.Row(RowHeight, {StepWidth, 0, StepWidth});
  const bool back = gui.Button(gui.Next(), "<", gui.skin.button);
  middle(gui.Next());
  return int(gui.Button(gui.Next(), ">", gui.skin.button)) - int(back);
}

int ContentMenu::Stepper(std::string_view middle) {
  return Stepper([&](const Rect& place) {
    gui::Style style = gui.skin.label;
    style.align = TextAlign::MiddleCenter;
    style.wrap = true;
    gui.Text(place, middle, style);
  });
}

// ---- The rows

void ContentMenu::DrawHeader() {
  // The button is drawn in either case; without a handler a press does nothing.
  if (Button(L::T("Вход на сервер")) && openLogin) openLogin();
  Label(host.status);
  Label(performance.Summary());
  if (!Button(controlsVisible ? L::T("Скрыть меню") : L::T("Показать меню"))) return;
  controlsVisible = !controlsVisible;
  // The old position may lie beyond the end of the shorter menu.
  controlsScroll = {0, 0};
}

// A press in one row can change the state for those below it, so each condition is read just
// before its row.
void ContentMenu::DrawBody() {
  DrawPerformance();
  DrawTextureCheck();
  DrawStreamRetry();
  if (!viewer.ShowsRegion()) {
    DrawModels();
    DrawNPCs();
  }
  // `DrawClips` reads the selected clip and divides by the number of clips, so it needs at least
  // one.
  if (!viewer.Clips().empty()) DrawClips();
  DrawCamera();
  if (inspection) DrawInspections();
  if (viewer.astc.IsConfigured()) DrawASTCProfile();
  if (!host.content.regions.jobs.empty()) DrawRegions();
}

void ContentMenu::DrawPerformance() {
  const bool saving = performance.SavingPower();
  // A copy, so that the selected look stays with this button and does not reach the skin.
  gui::Style toggle = gui.skin.button;
  if (saving) MobileUITheme::ConfigureStates(toggle, "button", /*selected=*/true);
  if (gui.Button(gui.Next(RowHeight), L::T("Экономия батареи · ограничение 30 FPS"), toggle))
    performance.SetSavingPower(!saving);
  if (!Button(L::T("Скопировать сведения о проверке"))) return;
  const BoundContent& content = host.content;
  std::string selection = L::T("Загрузка");
  // The selected numbers are compared with the lists before use. If neither fits, the loading text
  // stands in for the id.
  if (viewer.ShowsRegion() && host.selectedRegion < content.regions.jobs.size())
    selection = content.regions.jobs[host.selectedRegion]->id;
  else if (host.selectedModel < content.models.jobs.size())
    selection = content.models.jobs[host.selectedModel]->id;
  performance.CopyDetails(selection, viewer.Clips().empty() ? "" : viewer.Clips()[viewer.SelectedClip()],
                          camera.HeightAboveTarget(), textureCheck.LastProof());
}

void ContentMenu::DrawTextureCheck() {
  // The order matters: during a check the button is not even drawn.
  if (!textureCheck.IsBusy() && Button(L::T("Проверить загрузку текстур на телефоне")))
    textureCheck.CheckTextureUpload().Detach();
  if (!textureCheck.Status().empty()) Label(textureCheck.Status());
}

void ContentMenu::DrawStreamRetry() {
  const SharedRegion& main = world.stream.main;
  // The button comes last in the condition, so it appears only if a part has failed and there is a
  // main region with a streamer to load it again.
  if (!world.failures.HasFailed() || !main || !main->streamer || !Button(L::T("Повторить загрузку мира"))) return;
  world.failures.StartAgain("DrawStreamRetry");
  host.status = L::T("Повторная загрузка частей мира…");
}

void ContentMenu::DrawModels() {
  const JobList& models = host.content.models.jobs;
  if (models.size() < 2) return;
  gui.enabled = !host.modelLoading;
  // The selected number may be past the end of the list.
  const int shown = std::min(host.selectedModel, models.size() - 1);
  // Stepping waits only for a model that is loading, while the buttons below also wait for a
  // region.
  if (const int by = Stepper(Concat(shown + 1, '/', models.size(), " · ", models[shown]->id)))
    viewer.SelectModel(Around(shown, by, models.size())).Detach();
  gui.enabled = Idle();
  for (int i = 0; i < models.size(); ++i) {
    const Job& job = *models[i];
    const bool native = job.preview && job.preview->nativeModel;
    // The button is the last operand, so for a skipped job it is not drawn. Native models are
    // skipped because `DrawNPCs` lists them.
    if (job.localRoot.empty() || native || !Button(CaptionOf(job, i))) continue;
    viewer.SelectModel(i).Detach();
  }
  gui.enabled = true;
}

void ContentMenu::DrawNPCs() {
  const JobList& models = host.content.models.jobs;
  const auto isNative = [](const auto& job) { return job->preview && job->preview->nativeModel; };
  const auto first = std::ranges::find_if(models, isNative);
  if (first == models.end()) return;
  // The count is taken from the first native job that is found.
  if (Button(showNPCChoices ? L::T("Закрыть список NPC")
                            : Concat(L::T("Восстановленные NPC · "), (*first)->preview->nativeNPC->AvailableModels())))
    showNPCChoices = !showNPCChoices;
  if (!showNPCChoices) return;
  for (int i = 0; i < models.size(); ++i) {
    if (!isNative(models[i])) continue;
    const NativeNPCPreview::Model& npc = *models[i]->preview->nativeModel;
    // An NPC that is not available stays in the list, disabled, with its reason below.
    gui.enabled = npc.IsAvailable() && Idle();
    if (Button(Concat(npc.name, " · NPC ", npc.npcId, npc.IsAvailable() ? "" : L::T(" · не готов"))))
      viewer.SelectModel(i).Detach();
    // Set back before the reason is drawn, so that the text does not look disabled.
    gui.enabled = true;
    if (!npc.IsAvailable()) Label(npc.unavailableReason);
  }
}

void ContentMenu::DrawClips() {
  const int count = int(viewer.Clips().size());
  if (viewer.HasLegacyMaterials() && Button(L::T(LegacyViews[viewer.LegacyView()]))) viewer.ShowNextLegacyView();
  if (viewer.ClipLoading()) Label(L::T("Загрузка выбранной анимации…"));
  if (const int by = Stepper(viewer.Clips()[viewer.SelectedClip()]))
    viewer.PlayClip(Around(viewer.SelectedClip(), by, count));
  if (Button(viewer.showAnimationChoices ? L::T("Закрыть список анимаций")
                                         : Concat(L::T("Выбрать анимацию · "), count))) {
    viewer.showAnimationChoices = !viewer.showAnimationChoices;
    // The matches are worked out on opening and after a change of the search text, not at each
    // draw.
    if (viewer.showAnimationChoices) viewer.UpdateAnimationMatches();
  }
  if (viewer.showAnimationChoices) DrawClipSearch();
}

void ContentMenu::DrawClipSearch() {
  Label(L::T("Поиск: run, atk, cast, wait или часть названия"));
  if (gui.Field(gui.Next(RowHeight), viewer.animationSearch, LongestSearch, gui.skin.field)) {
    // A new search may have fewer pages than the one before, so it starts at the first.
    viewer.animationPage = 0;
    viewer.UpdateAnimationMatches();
  }
  // A copy, so that the indices in the loop hold even if playing a clip changes the viewer's list.
  const std::vector<int> matches = viewer.matchingClips;
  // Rounded up: 13 matches give (13 + 5) / 6 = 3 pages, the last with one entry. No matches still
  // count as one page, which keeps the division in `Around` valid.
  const int count = int(matches.size()), pages = std::max(1, (count + MatchesInPage - 1) / MatchesInPage);
  Label(Concat(L::T("Найдено: "), count));
  const int first = viewer.animationPage * MatchesInPage;
  for (int i = first; i < std::min(count, first + MatchesInPage); ++i)
    if (Button(viewer.Clips()[matches[i]])) viewer.PlayClip(matches[i]);
  if (pages < 2) return;
  const auto row = gui.Row(RowHeight, {0, 0, 0});
  const bool back = gui.Button(gui.Next(), L::T("Предыдущие"), gui.skin.button);
  gui::Style centred = gui.skin.label;
  centred.align = TextAlign::MiddleCenter;
  gui.Text(gui.Next(), Concat(viewer.animationPage + 1, '/', pages), centred);
  const bool on = gui.Button(gui.Next(), L::T("Следующие"), gui.skin.button);
  // Wraps at both ends: "back" on the first page leads to the last.
  viewer.animationPage = Around(viewer.animationPage, int(on) - int(back), pages);
}

void ContentMenu::DrawCamera() {
  if (Button(L::T("Сбросить камеру"))) camera.ResetCamera();
  gui::Style label = gui.skin.label;
  label.padding.left = TextInset;
  gui.Text(gui.Next(RowHeight), L::F("Высота камеры: {0:F1} м", camera.HeightAboveTarget()), label);
  float height = camera.HeightSlider();
  const float before = height;
  // The slider works on a local copy. Differences up to the threshold are not written back, so
  // rounding alone does not move the camera.
  if (gui.Slider(gui.Next(RowHeight), height, 0, 1) && std::abs(height - before) > SmallestZoom)
    camera.SetHeightSlider(height);
}

// Once one of these is open, `Draw` stops drawing the menu.
void ContentMenu::DrawInspections() {
  if (Button(L::T("Проверить атласы интерфейса"))) inspection->ui.Open().Detach();
  if (Button(L::T("Проверить данные предметов, NPC и скиллов"))) inspection->catalog.Open().Detach();
  if (Button(L::T("Проверить текстуры материалов"))) inspection->material.Open().Detach();
}

void ContentMenu::DrawASTCProfile() {
  gui.enabled = Idle();
  {
    // The inner block closes the row of two cells, so the buttons after it get full rows again.
    const auto row = gui.Row(RowHeight, {0, 0});
    if (gui.Button(gui.Next(), L::T("Открыть ASTC-профиль"), gui.skin.button))
      viewer.astc.ShowASTCProfile(false).Detach();
    if (gui.Button(gui.Next(), L::T("Сохранённый ASTC"), gui.skin.button)) viewer.astc.ShowASTCProfile(true).Detach();
  }
  gui.enabled = true;
  // Returns at once, because the cancellation may already have changed what the next row depends
  // on.
  if (viewer.astc.IsLoading() && Button(L::T("Отменить ASTC-загрузку"))) return viewer.astc.Cancel();
  if (viewer.astc.IsShowing() && Button(L::T("Вернуться к моделям"))) viewer.ShowModel().Detach();
}

void ContentMenu::DrawRegions() {
  const JobList& regions = host.content.regions.jobs;
  gui.enabled = Idle();
  // Needs at least one region, which `DrawBody` checks: with none, the index would be -1.
  const int chosen = std::min(host.selectedRegion, regions.size() - 1);
  // Here the middle is a button itself. It opens the chosen region, while the arrows open a
  // neighbour directly.
  const int by = Stepper([&](const Rect& place) {
    if (gui.Button(place, L::F("Открыть регион {0}/{1} · {2}", chosen + 1, regions.size(), regions[chosen]->id),
                   gui.skin.button))
      viewer.ShowRegion(chosen).Detach();
  });
  if (by != 0) viewer.ShowRegion(Around(chosen, by, regions.size())).Detach();
  if (viewer.ShowsRegion()) {
    if (!host.content.collisions.jobs.empty() && viewer.collision) DrawCollisions();
    // `DrawCollisions` leaves the interface enabled or disabled by its own busy state, so the
    // condition is set again.
    gui.enabled = Idle();
    if (Button(L::T("Вернуться к моделям"))) viewer.ShowModel().Detach();
  }
  gui.enabled = true;
}

void ContentMenu::DrawCollisions() {
  CollisionInspection& collision = *viewer.collision;
  if (Button(L::T("Проверить части геометрии столкновений"))) viewer.OpenCollision().Detach();
  const int cells = collision.CellCount();
  // Without cells there is nothing to step through, and `Around` would divide by 0.
  if (cells == 0) return;
  // Not set back here; `DrawRegions` does so after the call.
  gui.enabled = !collision.IsBusy();
  if (const int by = Stepper(collision.Status()))
    viewer.ShowCollisionCell(Around(collision.SelectedCell(), by, cells)).Detach();
  const auto row = gui.Row(RowHeight, {0, 0, 0});
  // Draws the next cell of the row, so it has to be called once for each of the three.
  const auto choose = [&](std::string_view text, CollisionInspection::Representation shown) {
    if (gui.Button(gui.Next(), text, gui.skin.button)) collision.SetRepresentation(shown).Detach();
  };
  using enum CollisionInspection::Representation;
  choose(L::T("Геометрия моделей"), MeshSections);
  choose(L::T("Оболочки столкновений"), CollisionModels);
  choose(L::T("Оба варианта"), Both);
}

}  // namespace orvessa
