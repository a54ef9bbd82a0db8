/*
 * Tests the atlas, material and catalog panels against content that the fixture builds, signs and
 * publishes on a local site. The same releases reach a panel in two ways: laid out in a storage
 * folder, as a converter leaves them, or fetched through a configured origin and key. The tests
 * then look at the status line, the preview or the results. They cover limits of the device,
 * changed files, work that is cut short, and use without the server. Publishing has to come before
 * either way, since both start from the published release.
 */
#include <gmock/gmock.h>

#include "content/delivery/ui_delivery_data.h"
#include "content/trust/signed_asset_envelope.h"
#include "diagnostics/inspection/catalog_folder.h"
#include "diagnostics/inspection/catalog_inspection.h"
#include "diagnostics/inspection/material_texture_inspection.h"
#include "diagnostics/inspection/ui_atlas_inspection.h"
#include "engine/device/device.h"
#include "engine/scene/scene_object.h"
#include "game_data/atlas_writer.h"
#include "game_data/catalog_writer.h"
#include "runtime/base64.h"
#include "runtime/json.h"
#include "runtime/resources.h"
#include "runtime/sqlite.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"
#include "support/import/mutations.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::HasSubstr;
using testing::StartsWith;

// Four bytes for each pixel, all of the same value; the tests look at sizes, not at the picture.
modelling::Raster Plain(int side) { return {side, side, std::vector<std::uint8_t>(4 * side * side, 200)}; }

class Panels : public EngineFixture {
 protected:
  // Pages of two sizes let a device limit between them refuse one and allow the other. Item 57
  // exists in two languages, so a lookup must respect the locale, and the npc has a name but no
  // description.
  Panels() {
    const modelling::AtlasPage pages[] = {{Plain(48)}, {Plain(96)}};
    modelling::WriteUiRole(site.source / "ui", pages);
    const modelling::CatalogRow rows[] = {{"item", "ru", 57, 0, "Монета", "Звенит", "", "coin"},
                                          {"item", "en", 57, 0, "Coin", "It rings", "", "coin"},
                                          {"npc", "ru", 7, 0, "Сторож"}};
    modelling::WriteCatalogRole(site.source / "catalog", rows);
    for (const char* kind : {"ui", "catalog"}) site.maker.PublishStandalone(kind, {site.source / kind});
  }

  template <class Panel>
  Panel& Add() {
    return owner->Add<Panel>(InspectionPlace{engine, site.storage, site.Downloads().network});
  }
  template <class Panel>
  Panel& AddDelivered() {
    Panel& panel = Add<Panel>();
    panel.ConfigureDelivery(site.server.Origin(), site.signer.PublicKey());
    return panel;
  }
  // The offered release is a signed envelope that carries its manifest as Base64; this takes out
  // the plain JSON, which is what a prepared folder contains.
  std::string ManifestOf(const std::string& kind) const {
    return DecodeUtf8(FromBase64(AssetEnvelopeJson::Decode(site.Offered(kind + ".release.json")).manifestBase64));
  }
  // Stores a release in the folder in which a converter leaves it.
  void Prepare(const std::string& kind, const std::string& directory, const std::string& manifest) const {
    MakeFolders(site.storage / directory);
    std::filesystem::copy(site.tree / "blobs", site.storage / directory / "blobs",
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
    site.folder.Write("storage/" + directory + "/" + manifest, ManifestOf(kind));
  }
  // Lays out a converted catalog and a manifest that describes it, with one detail wrong on
  // request: the job's id, the path, the stated size by the number of bytes in more, or the case
  // of the hash. Existing files are overwritten, so a test can call it again and again.
  void PrepareCatalog(std::string_view job = "shards", std::string_view path = "catalog/shards.json",
                      std::int64_t more = 0, bool inCapitals = false) const {
    MakeFolders(site.storage / "CatalogContent");
    std::filesystem::copy(site.source / "catalog", site.storage / "CatalogContent/catalog",
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
    const Bytes descriptor = ToBytes(site.folder.ReadText("source/catalog/descriptor.json"));
    site.folder.Write("storage/CatalogContent/catalog/shards.json", descriptor);
    const std::string hash = support::HashOf(descriptor);
    site.folder.Write(
        "storage/CatalogContent/manifest.json",
        Concat(R"({"schema_version":1,"jobs":[{"id":")", job, R"(","status":"converted","outputs":[{"path":")", path,
               R"(","sha256":")", inCapitals ? ToUpper(hash) : hash, R"(","bytes":)", std::ssize(descriptor) + more,
               "}]}]}"));
  }

  support::LogLines log;
  support::ContentSite site;
  // Declared last and so destroyed first: the panels go while the site they work with still
  // exists. A test may also empty it to destroy them early.
  Owned<SceneObject> owner{SceneObject::Create("panels")};
};

TEST_F(Panels, AtlasesOfAFolderAreShownPageByPage) {
  UIAtlasInspection& panel = Add<UIAtlasInspection>();
  Await(panel.Open());
  EXPECT_THAT(panel.Status(), StartsWith("Не удалось открыть UI: "));
  // A failed opening leaves the panel open, with the reason in its status.
  EXPECT_TRUE(panel.IsOpen());

  Prepare("ui", "UIDelivery", "manifest.json");
  Await(panel.Open());
  // ASTC stores a 6×6 block in 16 bytes. A side of 48 makes 8×8 blocks, or 1024 bytes; a side of
  // 96 makes 16×16 blocks, or 4096 bytes.
  EXPECT_EQ(panel.Status(), "Страница 0 · 48×48 · 1 КиБ · mip 0");
  ASSERT_TRUE(panel.Preview());
  EXPECT_EQ(panel.Preview()->name, "icons/page-0");
  // Going below page 0 wraps round to the last of the two pages. Choosing an atlas afterwards
  // starts again at the small page.
  Await(panel.SelectPage(-1));
  EXPECT_EQ(panel.Status(), "Страница 1 · 96×96 · 4 КиБ · mip 0");
  Await(panel.SelectAtlas(1));
  EXPECT_EQ(panel.Preview()->Width(), 48);

  // A limit of 64 lies between the pages of 48 and 96, so only the larger one is refused. The old
  // preview must go as well, or it would stand beside an error about another page.
  engine.device.facts.maxTextureSize = 64;
  Await(panel.SelectPage(1));
  EXPECT_EQ(panel.Status(), "Не удалось открыть UI: Размер страницы превышает возможности устройства");
  EXPECT_FALSE(panel.Preview());
  engine.device.facts.textures.erase(TextureFormat::Astc6x6);
  Await(panel.SelectPage(1));
  EXPECT_THAT(panel.Status(), HasSubstr("Устройство не поддерживает ASTC 6×6"));

  // The page differs from the manifest.
  engine.device.facts.textures.insert(TextureFormat::Astc6x6);
  // The new contents have the same length as the old, so the size gives nothing away and only the
  // hash can tell.
  for (const FileInfo& blob : ListFolder(site.storage / "UIDelivery/blobs", true)) {
    if (!blob.folder)
      site.folder.Write(blob.path.lexically_relative(site.folder.Path()).string(), Bytes(blob.size, 'x'));
  }
  Await(panel.Open());
  EXPECT_EQ(panel.Status(), "Не удалось открыть UI: UI blob SHA-256 differs");
  panel.Close();
  EXPECT_EQ(panel.AtlasCount(), 0);
  // One line for each failure above: the missing folder, the page that is too large, the missing
  // ASTC support and the changed blob.
  EXPECT_EQ(log.Count("[Inspection] The content cannot be shown"), 4);
}

TEST_F(Panels, MaterialsAreShownIfACapturedGraphHasThem) {
  site.maker.PublishStandalone("material", {ResourceFolder().parent_path() / "sample_game/material/captures"});
  Prepare("material", "MaterialContent", "material-manifest.json");
  MaterialTextureInspection& panel = Add<MaterialTextureInspection>();
  const std::string checked = " · проверка текстуры, отображение шейдера ещё не проверено";
  Await(panel.Open());
  // Halving 64 down to 1 gives 7 levels; 768 goes through 384, 192, 96, 48, 24, 12, 6 and 3 to 1,
  // which makes 10.
  EXPECT_EQ(panel.Status(), "64×64 · 7 mip-уровней" + checked);
  Await(panel.Select(-1));
  EXPECT_EQ(panel.Status(), "768×768 · 10 mip-уровней" + checked);
  EXPECT_EQ(panel.Preview()->Options().levels, 10);

  engine.device.facts.maxTextureSize = 512;
  Await(panel.Select(2));
  EXPECT_EQ(panel.Status(), "Не удалось открыть материал: Размер текстуры превышает возможности устройства");
  engine.device.facts.textures.erase(TextureFormat::Astc6x6);
  Await(panel.Select(1));
  EXPECT_EQ(panel.Status(),
            "Не удалось открыть материал: Устройство не поддерживает формат банка текстур ASTC-6x6-sRGB");
  EXPECT_FALSE(panel.Preview());
  panel.Close();

  // The device decides which texture bank is used.
  const AssetReleaseKey key = site.signer.PublicKey();
  const Uri origin = site.server.Origin();
  // The first origin is for devices with ASTC, the second for those without. ASTC is switched off
  // at this point, so the missing first origin does no harm. Once it is back, the same call fails
  // and does not fall back to the second.
  EXPECT_NO_THROW(panel.ConfigureCompatibleDelivery({}, origin, key));
  engine.device.facts.textures.insert(TextureFormat::Astc6x6);
  EXPECT_EQ(Thrown([&] { panel.ConfigureCompatibleDelivery({}, origin, key); }),
            "NotSupportedError: Для устройства не настроен подходящий банк текстур");
  panel.ConfigureCompatibleDelivery(origin, {}, key);
  Await(panel.OpenAuthenticated(false));
  EXPECT_EQ(panel.Status(), "64×64 · 7 mip-уровней" + checked);
}

TEST_F(Panels, ReleasesAreFetchedAndOpenAgainWithoutTheServer) {
  UIAtlasInspection& atlases = AddDelivered<UIAtlasInspection>();
  CatalogInspection& catalog = AddDelivered<CatalogInspection>();
  // The online pass has to come first, because it stores what the offline pass reads. Requests are
  // forgotten before each pass, so the count shows that the first asks the server and the second
  // does not.
  for (const bool offline : {false, true}) {
    site.server.ForgetRequests();
    Await(atlases.OpenAuthenticated(offline));
    EXPECT_EQ(atlases.Status(), "Страница 0 · 48×48 · 1 КиБ · mip 0");
    Await(catalog.OpenAuthenticated(offline));
    EXPECT_EQ(catalog.Status(), "Найдено записей: 1 · SQLite " + Database::LibraryVersion());
    EXPECT_EQ(site.server.Count() == 0, offline);
  }

  // Offline, only files that were opened before are available.
  catalog.form = {.kind = "npc", .id = "7"};
  // The panel is still offline after the last pass. The npc is in the catalog, but nobody looked
  // it up online, so its file was never stored. The earlier results are cleared, too.
  Await(catalog.Find());
  EXPECT_THAT(catalog.Status(), StartsWith("Ошибка каталога: "));
  EXPECT_TRUE(catalog.Results().empty());
}

TEST_F(Panels, AClosedPanelStopsAndForgetsWhatItWasFetching) {
  UIAtlasInspection& panel = AddDelivered<UIAtlasInspection>();
  // Requests for blobs get no answer, so an opening stays unfinished for as long as a test needs.
  site.server.Misbehave("blobs/", support::faults::Silence());
  // Starts an opening and returns it once a blob has been asked for. The old requests must be
  // forgotten first, or the wait would end at once on those of the previous round. Meanwhile,
  // further openings return completed without starting anything, and the delivery cannot be
  // changed.
  const auto stalled = [&] {
    site.server.ForgetRequests();
    const Task<> opening = panel.OpenAuthenticated(false);
    StepUntil([&] { return site.server.Count("blobs/") > 0; });
    EXPECT_TRUE(panel.OpenAuthenticated(false).IsCompleted() && panel.Open().IsCompleted());
    EXPECT_EQ(Thrown([&] { panel.ConfigureDelivery(site.server.Origin(), site.signer.PublicKey()); }),
              "InvalidOperationError: Close UI inspection before changing delivery configuration");
    return opening;
  };
  const Task<> closed = stalled();
  panel.Close();
  // Closing ends the waiting task normally and leaves the last status as it was. The panel can be
  // opened again, which the next round relies on.
  Await(closed);
  EXPECT_EQ(panel.Status(), "Загрузка атласа icons…");

  const Task<> paused = stalled();
  panel.OnPause(true);
  Await(paused);
  EXPECT_FALSE(panel.IsOpen() || panel.IsBusy() || panel.Preview());

  // Destroying the panel cancels all that it does.
  const Task<> abandoned = stalled();
  // This destroys the panel, so from here on only the task may be used. Unlike closing or pausing,
  // it makes the task throw.
  owner = {};
  EXPECT_THROW(Await(abandoned), CancelledError);
}

TEST_F(Panels, ADeliveryThatCannotBeTrustedIsNotConfigured) {
  CatalogInspection& panel = Add<CatalogInspection>();
  EXPECT_EQ(Thrown([&] { panel.OpenAuthenticated(false).Ignore(); }),
            "InvalidOperationError: Catalog release configuration is absent");
  const AssetReleaseKey key = site.signer.PublicKey();
  // Each address breaks one rule: no slash at the end, a query, a fragment, a user name, and plain
  // http to this host.
  for (const char* origin : {"https://a.invalid/b", "https://a.invalid/b/?c", "https://a.invalid/b/#c",
                             "https://me@a.invalid/b/", "http://a.invalid/b/"}) {
    EXPECT_EQ(Thrown([&] { panel.ConfigureDelivery(Uri::Parse(origin).value(), key); }),
              "ArgumentError: Invalid configured catalog origin");
  }
  EXPECT_NE(Thrown([&] { panel.ConfigureDelivery(site.server.Origin(), {"id", "AQAB", "AQAB"}); }), "");
  // A refused configuration leaves nothing behind, so the panel still counts as not configured.
  EXPECT_THROW(panel.OpenAuthenticated(false).Ignore(), InvalidOperationError);
}

TEST_F(Panels, TheCatalogOfAFolderIsLookedUpAsTyped) {
  CatalogInspection& panel = Add<CatalogInspection>();
  const std::string reference = "Ссылка на каталог повреждена", other = "Размер или хэш описания каталога не совпал";
  // Removes the prefix of an error to keep the comparisons short. A status without the prefix
  // comes back unchanged, so the same helper serves for the successful opening further down.
  const auto failure = [&] {
    Await(panel.Open());
    return Replace(panel.Status(), "Ошибка каталога: ", "");
  };
  PrepareCatalog("texts");
  EXPECT_EQ(failure(), "Проверенный пакет каталога отсутствует");
  // A path that leaves the folder, an absolute one, one with a drive, and a proper one that is not
  // the expected file.
  for (const char* path : {"../catalog/shards.json", "/catalog/shards.json", "a:/shards.json", "catalog/other.json"}) {
    PrepareCatalog("shards", path);
    EXPECT_EQ(failure(), reference) << path;
  }
  // A stated size that is a mebibyte too large is refused as a bad reference. One that is off by a
  // single byte passes that check and fails against the file itself.
  PrepareCatalog("shards", "catalog/shards.json", Mebibyte);
  EXPECT_EQ(failure(), reference);
  PrepareCatalog("shards", "catalog/shards.json", 1);
  EXPECT_EQ(failure(), other);
  // The same hash in capitals does not match: it must be written in lower case.
  PrepareCatalog("shards", "catalog/shards.json", 0, true);
  EXPECT_EQ(failure(), other);
  // The failed openings must not leave a half-open catalog that could be searched.
  Await(panel.Find());
  EXPECT_EQ(panel.Status(), "Ошибка каталога: Каталог ещё не открыт");

  PrepareCatalog();
  EXPECT_EQ(failure(), "Найдено записей: 1 · SQLite " + Database::LibraryVersion());
  EXPECT_THAT(CatalogInspection::Describe(panel.Results()[0]), StartsWith("Монета\nЗвенит\nitem #57 · "));
  // Spaces and a plus sign around the number are accepted. The kind is left at its default, which
  // finds the item.
  panel.form = {.locale = "en", .id = " +57 "};
  Await(panel.Find());
  EXPECT_EQ(panel.Results().at(0).name, "Coin");
  // A number that is not in the catalog is an ordinary answer without the error prefix; text that
  // is no number is an error.
  panel.form.id = "58";
  Await(panel.Find());
  EXPECT_EQ(panel.Status(), "В клиентских данных нет записи с такими параметрами");
  panel.form.id = "x";
  Await(panel.Find());
  EXPECT_EQ(panel.Status(), "Ошибка каталога: ID, уровень и подуровень должны быть целыми числами");

  CatalogEntity wordy;
  // Without a name and description, fixed texts take their place. The 5000 characters are cut to
  // 4096 and an ellipsis; the line break in the expected ending makes sure that no more than 4096
  // remain.
  wordy.parameters = {std::string(5000, 'a')};
  EXPECT_THAT(CatalogInspection::Describe(wordy),
              testing::AllOf(StartsWith("Название не разрешено в исходном клиенте\nОписание отсутствует\n"),
                             testing::EndsWith("\n" + std::string(4096, 'a') + "…")));
}

TEST_F(Panels, DamagedFoldersAreRefusedOrHarmless) {
  using support::ExpectToSurviveDamage;
  const std::string atlases = ManifestOf("ui");
  // Comes from the intact manifest, so that the damaged atlas below is checked against a correct
  // list of blobs.
  const BlobTable blobs = UIDeliveryData::ValidateManifest(FromJson<UIDeliveryManifest>(atlases));
  ExpectToSurviveDamage(AsBytes(atlases), [](ByteSpan text) {
    UIDeliveryData::ValidateManifest(FromJson<UIDeliveryManifest>(AsText(text)));
  });
  const DeliveredFile atlas = FromJson<UIDeliveryManifest>(atlases).atlases[0].descriptor;
  ExpectToSurviveDamage(site.Offered(atlas.path), [&](ByteSpan text) {
    UIDeliveryData::ValidateAtlas(FromJson<UIAtlasDescriptor>(AsText(text)), blobs);
  });

  PrepareCatalog();
  const std::string path = "storage/CatalogContent/manifest.json", manifest = site.folder.ReadText(path);
  ExpectToSurviveDamage(AsBytes(manifest), [&](ByteSpan text) {
    site.folder.Write(path, text);
    // Damage to the path or the folder's layout may show up as a file that cannot be read. That is
    // a refusal as well, so it is passed on as a DataError.
    try {
      OpenCatalogFolder(site.storage / "CatalogContent");
    } catch (const IoError& error) {
      throw DataError(error.Message());
    }
  });
}

}  // namespace
}  // namespace orvessa
