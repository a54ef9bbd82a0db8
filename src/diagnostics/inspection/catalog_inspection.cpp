#include "diagnostics/inspection/catalog_inspection.h"

#include <algorithm>

#include "content/trust/sha256_digest.h"
#include "data/catalog/catalog_content_session.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/action.h"
#include "runtime/file.h"
#include "runtime/json.h"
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

constexpr std::int64_t MostMetadataBytes = Mebibyte;
constexpr std::size_t PieceBytes = 64 * 1024;
constexpr int MostParameterLetters = 4096, LongestNumber = 20;
constexpr float BarRoom = 16, RecordGap = 12;

struct CatalogFolderJob {
  std::string id, status;
  std::vector<ProfileMipFile> outputs;
};
void Fields(auto& json, CatalogFolderJob& job) {
  json("id", job.id);
  json("status", job.status);
  json("outputs", job.outputs);
}

struct CatalogFolderManifest {
  int schemaVersion = 0;
  std::vector<CatalogFolderJob> jobs;
};
void Fields(auto& json, CatalogFolderManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("jobs", manifest.jobs);
}

Bytes ReadBounded(const FilePath& path, std::int64_t limit, const CancelToken& token) {
  token.ThrowIfCancelled();
  File file(path, File::Mode::Read);
  Demand(file.Size() >= 1 && file.Size() <= limit, L::T("Размер метаданных превышает предел"));
  Bytes bytes(file.Size());
  for (std::size_t at = 0; at < bytes.size(); at += PieceBytes) {
    token.ThrowIfCancelled();
    file.ReadExactly(std::span(bytes).subspan(at, std::min(PieceBytes, bytes.size() - at)));
  }
  return bytes;
}

ProfileMipFile DescriptorOf(const CatalogFolderManifest& manifest) {
  const auto job = std::ranges::find_if(
      manifest.jobs, [](const CatalogFolderJob& job) { return job.id == "shards" && job.status == "converted"; });
  Demand(manifest.schemaVersion == 1 && job != manifest.jobs.end(), L::T("Проверенный пакет каталога отсутствует"));
  const auto file = std::ranges::find_if(
      job->outputs, [](const ProfileMipFile& output) { return output.path.ends_with("/shards.json"); });
  Demand(file != job->outputs.end() && file->path.find("..") == std::string::npos &&
             file->path.find_first_of("\\:") == std::string::npos && !file->path.starts_with('/') && file->bytes >= 1 &&
             file->bytes <= MostMetadataBytes,
         L::T("Ссылка на каталог повреждена"));
  return *file;
}

std::shared_ptr<ShardedCatalog> OpenFolder(const FilePath& folder, const CancelToken& token) {
  const Bytes manifest = ReadBounded(folder / "manifest.json", MostMetadataBytes, token);
  const ProfileMipFile file = DescriptorOf(FromJson<CatalogFolderManifest>(AsText(manifest)));
  const FilePath path = folder / file.path;
  const Bytes descriptor = ReadBounded(path, file.bytes, token);
  Demand(std::ssize(descriptor) == file.bytes && FastSha256::Hash(descriptor).Hex() == file.sha256,
         L::T("Размер или хэш описания каталога не совпал"));
  return std::make_shared<ShardedCatalog>(path.parent_path(), FromJson<CatalogDescriptor>(AsText(descriptor)));
}

std::int64_t Number(std::string_view text) {
  const std::optional<std::int64_t> number = ParseInteger<std::int64_t>(text);
  Demand(number.has_value(), L::T("ID, уровень и подуровень должны быть целыми числами"));
  return *number;
}

}  // namespace

CatalogInspection::CatalogInspection(InspectionPlace place) : InspectionPanel(Catalogs, std::move(place)) {}

// ---- Reading

Task<> CatalogInspection::OpenLocal(CancelToken token) {
  co_await Retired();
  reader = co_await RunOnWorker([folder = FilePath(root), token] { return OpenFolder(folder, token); }, token);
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
  if (authenticated ? !session : !reader) throw InvalidOperationError(L::T("Каталог ещё не открыт"));
  const CatalogQuery query{form.kind, form.locale, Number(form.id), Number(form.level), Number(form.sublevel)};
  results.clear();
  descriptions.clear();
  status = L::T("Чтение записи…");
  std::vector<CatalogEntity> found;
  if (authenticated)
    found = co_await LookUpDelivered(query, token);
  else
    found = co_await RunOnWorker([reader = reader, query, token] { return reader->Lookup(query, token); }, token);
  token.ThrowIfCancelled();
  results = std::move(found);
  std::ranges::transform(results, std::back_inserter(descriptions), Describe);
  scroll = {0, 0};
  status = results.empty() ? L::T("В клиентских данных нет записи с такими параметрами")
                           : L::F("Найдено записей: {0} · SQLite {1}", results.size(), Database::LibraryVersion());
}

Task<std::vector<CatalogEntity>> CatalogInspection::LookUpDelivered(CatalogQuery query, CancelToken token) {
  const auto preparing = std::make_shared<char>();
  const auto report = [this, still = std::weak_ptr(preparing), token](CatalogLoadProgress progress) {
    if (still.expired() || token.IsCancelled()) return;
    status = progress.readyFiles == CatalogLoadProgress::TotalFiles
                 ? L::T("Чтение записи…")
                 : L::F("Подготовка каталога: {0}/{1} файлов", progress.readyFiles, CatalogLoadProgress::TotalFiles);
  };
  co_return co_await session->Lookup(std::move(query), token, MainThread::Forward(report));
}

void CatalogInspection::Drop() {
  results.clear();
  descriptions.clear();
}

Task<> CatalogInspection::ReleaseDelivery() {
  return retirement = ReleaseReaders(retirement, std::exchange(reader, nullptr), std::exchange(session, nullptr),
                                     std::exchange(downloader, nullptr));
}

// A file that cannot be closed well does not keep the next catalog from being opened.
Task<> CatalogInspection::ReleaseReaders(Task<> previous, std::shared_ptr<ShardedCatalog> oldReader,
                                         std::shared_ptr<CatalogContentSession> oldSession,
                                         std::shared_ptr<AssetBlobDownloader> oldDownloader) {
  const AtExit disposing([&] {
    if (oldDownloader) oldDownloader->Dispose();
  });
  co_await previous;
  try {
    if (oldReader) co_await RunOnWorker([oldReader] { oldReader->Dispose(); });
    if (oldSession) co_await oldSession->Close();
  } catch (const std::exception& error) {
    LogException("[Inspection] The catalog's files were not closed", error);
  }
}

// ---- Drawing

std::string CatalogInspection::Describe(const CatalogEntity& entity) {
  std::string text =
      Concat(entity.name.value_or(L::T("Название не разрешено в исходном клиенте")), '\n',
             entity.description.value_or(L::T("Описание отсутствует")), '\n', entity.kind, " #", entity.id, " · ",
             entity.category, " · ", entity.level, '/', entity.sublevel, " · ", entity.locale);
  for (const CatalogReference& resource : entity.resources)
    text += Concat('\n', resource.role, ": ", resource.reference);
  if (!entity.parameters) return text;
  const std::string& fields = entity.parameters->fieldsUtf8;
  const bool isLong = Length16(fields) > MostParameterLetters;
  return Concat(text, '\n', isLong ? Cut16(fields, MostParameterLetters) : std::string_view(fields), isLong ? "…" : "");
}

void CatalogInspection::DrawControls() {
  gui::Gui& gui = engine.gui;
  const auto choice = [&](std::string_view text, std::string& chosen, const char* key) {
    if (Theme::Button(gui.Next(), text, chosen == key)) chosen = key;
  };
  {
    const gui::Gui::Scope row = gui.Row(ControlHeight, {0, 0, 0, 0, 48, 48});
    choice(L::T("Предмет"), form.kind, "item");
    choice("NPC", form.kind, "npc");
    choice(L::T("Скилл"), form.kind, "skill");
    choice(L::T("Персонаж"), form.kind, "character");
    choice("RU", form.locale, "ru");
    choice("EN", form.locale, "en");
  }
  const gui::Gui::Scope row = gui.Row(ControlHeight, {32, 0, 68, 0, 98, 0, 0});
  const auto field = [&](std::string_view label, std::string& text) {
    Theme::Text(gui.Next(), label);
    gui.Field(gui.Next(), text, LongestNumber, gui.skin.field);
  };
  field("ID", form.id);
  field(L::T("Уровень"), form.level);
  field(L::T("Подуровень"), form.sublevel);
  if (Theme::Button(gui.Next(), L::T("Найти"))) Find().Detach();
}

void CatalogInspection::DrawResults(const Rect& room) {
  gui::Gui& gui = engine.gui;
  if (descriptions.empty() || room.height <= 0) return;
  const gui::Style& style = Theme::Styles().label;
  const float width = room.width - BarRoom;
  std::vector<float> heights;
  float whole = 0;
  for (const std::string& text : descriptions) {
    heights.push_back(gui.Height(text, style, width) + RecordGap);
    whole += heights.back();
  }
  if (const std::optional<Vec2> drag = gui.Drag(room)) scroll.y = std::max(0.f, scroll.y - drag->y);
  const gui::Gui::Scope scrolling = gui.Scroll(room, {width, whole}, scroll);
  float top = 0;
  for (std::size_t i = 0; i < descriptions.size(); ++i) {
    gui.Text({0, top, width, heights[i] - RecordGap}, descriptions[i], style);
    top += heights[i];
  }
}

}  // namespace orvessa
