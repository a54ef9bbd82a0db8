/*
 * Drives a panel that searches a catalog by kind, language, id, level and sublevel, and lists the
 * matches as text. A local folder is read through `reader` and a release through `session`; both
 * openings end in ReadSelection, which Find runs again for a new search. ReadSelection fills
 * `results` and `descriptions` together, and drawing uses the texts alone. Closing hands the open
 * objects to a chain of tasks kept in `retirement`, which a later local opening waits for.
 */
#include "diagnostics/inspection/catalog_inspection.h"

#include <algorithm>

#include "data/catalog/catalog_content_session.h"
#include "diagnostics/inspection/catalog_folder.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/action.h"
#include "runtime/log.h"
#include "ui/toolkit/mobile_ui_theme.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;

constexpr InspectionKind Catalogs{.localFolder = "CatalogContent",
                                  .editorFolder = "../../converted/catalog-shards",
                                  .cacheFolder = "CatalogAssetCache",
                                  .stateFolder = "CatalogReleaseState",
                                  .refresh = L::N("Обновить каталог"),
                                  .checking = L::N("Проверяем обновление каталога…"),
                                  .openingSaved = L::N("Открываем сохранённый каталог…"),
                                  .failed = L::N("Ошибка каталога: "),
                                  .busyRefusal = "Close catalog inspection before changing delivery configuration",
                                  .originRefusal = "Invalid configured catalog origin",
                                  .notConfigured = "Catalog release configuration is absent"};

// Twenty letters are enough for the longest 64-bit integer, -9223372036854775808.
constexpr int MostParameterLetters = 4096, LongestNumber = 20;
constexpr float BarRoom = 16, RecordGap = 12;

// Throws for text that is not an integer, an empty field included, so a query is never built from
// a guessed number.
std::int64_t Number(std::string_view text) {
  const std::optional<std::int64_t> number = ParseInteger<std::int64_t>(text);
  Demand(number.has_value(), L::T("ID, уровень и подуровень должны быть целыми числами"));
  return *number;
}

}  // namespace

CatalogInspection::CatalogInspection(InspectionPlace place) : InspectionPanel(Catalogs, std::move(place)) {}

// ---- Reading

Task<> CatalogInspection::OpenLocal(CancelToken token) {
  // Waits until the files of the previous catalog are closed before the folder is opened.
  co_await Retired();
  reader = co_await RunOnWorker([folder = FilePath(root), token] { return OpenCatalogFolder(folder, token); }, token);
  // The catalog is already in `reader` at this point, so ReleaseDelivery can still close it after
  // a cancellation.
  token.ThrowIfCancelled();
  co_await ReadSelection(token);
}

Task<> CatalogInspection::OpenRelease(std::shared_ptr<ReleaseFetcher> releases,
                                      std::shared_ptr<AssetReleaseStore> store, bool offline, CancelToken token) {
  session = co_await CatalogContentSession::Open(std::move(releases), std::move(store), offline, token);
  token.ThrowIfCancelled();
  co_await ReadSelection(token);
}

Task<> CatalogInspection::Find() {
  return Run([this](CancelToken token) { return ReadSelection(std::move(token)); });
}

Task<> CatalogInspection::ReadSelection(CancelToken token) {
  // `authenticated` decides which of the two sources must be open; the other one is not looked at.
  if (authenticated ? !session : !reader) throw InvalidOperationError(L::T("Каталог ещё не открыт"));
  // Built before the old results are cleared: a mistyped number throws here and leaves the
  // previous records on the panel.
  const CatalogQuery query{form.kind, form.locale, Number(form.id), Number(form.level), Number(form.sublevel)};
  results.clear();
  descriptions.clear();
  status = L::T("Чтение записи…");
  // Collects into a local, so that a search cancelled while it ran publishes nothing and the list
  // stays empty.
  std::vector<CatalogEntity> found;
  if (authenticated)
    found = co_await LookUpDelivered(query, token);
  else
    found = co_await RunOnWorker([reader = reader, query, token] { return reader->Lookup(query, token); }, token);
  token.ThrowIfCancelled();
  results = std::move(found);
  // Each text has the same index as its record. They are made once here, so drawing does not have
  // to format the records again.
  std::ranges::transform(results, std::back_inserter(descriptions), Describe);
  // The old offset belonged to another list, so the new one starts at its top.
  scroll = {0, 0};
  status = results.empty() ? L::T("В клиентских данных нет записи с такими параметрами")
                           : L::F("Найдено записей: {0} · SQLite {1}", results.size(), Database::LibraryVersion());
}

Task<std::vector<CatalogEntity>> CatalogInspection::LookUpDelivered(CatalogQuery query, CancelToken token) {
  // Marks the time during which progress may be shown; its value is not used. It dies with this
  // coroutine, so a report that runs later finds `still` expired and neither touches the panel nor
  // overwrites the final status.
  const auto preparing = std::make_shared<char>();
  const auto report = [this, still = std::weak_ptr(preparing), token](CatalogLoadProgress progress) {
    if (still.expired() || token.IsCancelled()) return;
    // Once the last file is ready the wait is for the record itself, so the text changes from the
    // counter to reading.
    status = progress.readyFiles == CatalogLoadProgress::TotalFiles
                 ? L::T("Чтение записи…")
                 : L::F("Подготовка каталога: {0}/{1} файлов", progress.readyFiles, CatalogLoadProgress::TotalFiles);
  };
  // The report changes `status`, which belongs to the panel, and is therefore forwarded to the
  // main thread.
  co_return co_await session->Lookup(std::move(query), token, MainThread::Forward(report));
}

// Both lists are cleared together, because the texts describe the records at the same index.
void CatalogInspection::Drop() {
  results.clear();
  descriptions.clear();
}

Task<> CatalogInspection::ReleaseDelivery() {
  // The exchanges empty the members before the release starts, so the panel cannot use an object
  // that is being closed. The old `retirement` goes in as the task to wait for, which chains
  // repeated releases in the order of their calls.
  return retirement = ReleaseReaders(retirement, std::exchange(reader, nullptr), std::exchange(session, nullptr),
                                     std::exchange(downloader, nullptr));
}

// If a file cannot be closed properly, the next catalog can be opened nevertheless.
Task<> CatalogInspection::ReleaseReaders(Task<> previous, std::shared_ptr<ShardedCatalog> oldReader,
                                         std::shared_ptr<CatalogContentSession> oldSession,
                                         std::shared_ptr<AssetBlobDownloader> oldDownloader) {
  // Runs when the coroutine ends, also after an error. The downloader is thus disposed after the
  // session that may still be using it has been asked to close.
  const AtExit disposing([&] {
    if (oldDownloader) oldDownloader->Dispose();
  });
  co_await previous;
  try {
    // The lambda holds its own pointer, which keeps the reader alive on the worker until it is
    // disposed.
    if (oldReader) co_await RunOnWorker([oldReader] { oldReader->Dispose(); });
    if (oldSession) co_await oldSession->Close();
  } catch (const std::exception& error) {
    LogException("[Inspection] The catalog's files were not closed", error);
  }
}

// ---- Drawing

std::string CatalogInspection::Describe(const CatalogEntity& entity) {
  // A missing name or description is replaced by a notice, so the lines keep their places. The
  // third line reads like "item #57 · category · 0/0 · ru".
  std::string text =
      Concat(entity.name.value_or(L::T("Название не разрешено в исходном клиенте")), '\n',
             entity.description.value_or(L::T("Описание отсутствует")), '\n', entity.kind, " #", entity.id, " · ",
             entity.category, " · ", entity.level, '/', entity.sublevel, " · ", entity.locale);
  for (const CatalogReference& resource : entity.resources)
    text += Concat('\n', resource.role, ": ", resource.reference);
  if (!entity.parameters) return text;
  const std::string& fields = entity.parameters->fieldsUtf8;
  // Exactly 4096 letters are shown whole; 5000 are cut to the first 4096 and get an ellipsis.
  const bool isLong = Length16(fields) > MostParameterLetters;
  return Concat(text, '\n', isLong ? Cut16(fields, MostParameterLetters) : std::string_view(fields), isLong ? "…" : "");
}

void CatalogInspection::DrawControls() {
  gui::Gui& gui = engine.gui;
  // A choice changes the form only. The records stay as they are until the search button is
  // pressed.
  const auto choice = [&](std::string_view text, std::string& chosen, const char* key) {
    if (Theme::Button(gui.Next(), text, chosen == key)) chosen = key;
  };
  {
    // Cells are taken in the order of the calls, so the widths must match the six choices below.
    // The block ends this row before the next one begins.
    const gui::Gui::Scope row = gui.Row(ControlHeight, {0, 0, 0, 0, 48, 48});
    choice(L::T("Предмет"), form.kind, "item");
    choice("NPC", form.kind, "npc");
    choice(L::T("Скилл"), form.kind, "skill");
    choice(L::T("Персонаж"), form.kind, "character");
    choice("RU", form.locale, "ru");
    choice("EN", form.locale, "en");
  }
  // Seven cells: a label and a field for each of the three numbers, then the button.
  const gui::Gui::Scope row = gui.Row(ControlHeight, {32, 0, 68, 0, 98, 0, 0});
  const auto field = [&](std::string_view label, std::string& text) {
    Theme::Text(gui.Next(), label);
    gui.Field(gui.Next(), text, LongestNumber, gui.skin.field);
  };
  field("ID", form.id);
  field(L::T("Уровень"), form.level);
  field(L::T("Подуровень"), form.sublevel);
  // Drawing cannot wait for the search, so the task is detached and its outcome shows in a later
  // frame.
  if (Theme::Button(gui.Next(), L::T("Найти"))) Find().Detach();
}

void CatalogInspection::DrawResults(const Rect& room) {
  gui::Gui& gui = engine.gui;
  if (descriptions.empty() || room.height <= 0) return;
  const gui::Style& style = Theme::Styles().label;
  // Leaves a strip for the scroll bar: a room 400 wide gives texts 384 wide. Heights must be
  // measured with this same width, or wrapped lines would overlap.
  const float width = room.width - BarRoom;
  std::vector<float> heights;
  float whole = 0;
  // The scroll area needs the whole height before anything is drawn. Texts 40 and 60 high take 52
  // and 72 with their gaps, 124 together, and start at 0 and 52.
  for (const std::string& text : descriptions) {
    heights.push_back(gui.Height(text, style, width) + RecordGap);
    whole += heights.back();
  }
  // The content follows the finger: at offset 10, a drag of -30 leads to 40, and one of 30 stops
  // at 0.
  if (const std::optional<Vec2> drag = gui.Drag(room)) scroll.y = std::max(0.f, scroll.y - drag->y);
  const gui::Gui::Scope scrolling = gui.Scroll(room, {width, whole}, scroll);
  float top = 0;
  for (std::size_t i = 0; i < descriptions.size(); ++i) {
    gui.Text({0, top, width, heights[i] - RecordGap}, descriptions[i], style);
    top += heights[i];
  }
}

}  // namespace orvessa
