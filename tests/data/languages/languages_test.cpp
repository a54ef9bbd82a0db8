/*
 * Checks how the interface language is chosen, how phrases are gathered from resources, overrides
 * and fallbacks, and how class names use them. Each test writes its files and preferences into a
 * temporary folder and then calls Start, which resets and initializes the service as a fresh
 * launch would. The service, the published phrases, the preferences and the resource folder are
 * shared by the process, so the fixture restores them after each test. Russian phrases serve as
 * their own keys and need no pack.
 */
#include <gmock/gmock.h>

#include "data/languages/localization_service.h"
#include "data/tables/built_in_table.h"
#include "data/tables/class_name_catalog.h"
#include "engine/draw/fonts.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"
#include "state/lobby/character_lobby.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using Service = LocalizationService;
constexpr const char* ChoiceKey = "mobile.ui.language";

class Languages : public testing::Test {
 protected:
  // Runs while the members still exist, so the resource folder is turned back to the shipped one
  // before the temporary folder is destroyed.
  ~Languages() override {
    Service::Reset();
    ClassNameCatalog::Reset();
    L::Publish({}, nullptr);
    Prefs().Open({});
    SetResourceFolder(shipped);
  }

  void Start(std::string deviceLanguage) {
    Service::Reset(folder.Path(), std::move(deviceLanguage));
    Service::Initialize();
  }
  void Write(const FilePath& file, std::string_view text) {
    MakeFolders((folder.Path() / file).parent_path());
    WriteFileSafely(folder.Path() / file, text);
  }
  void Override(const std::string& name, std::string_view text) { Write("localization/" + name + ".json", text); }
  // Replaces a resource of the program.
  void Resource(const std::string& path, std::string_view text) {
    Write("resources/" + path + ".json", text);
    // Switches the whole folder, so every shipped resource disappears until the test ends, not
    // just the one replaced.
    SetResourceFolder(folder.Path() / "resources");
  }
  static std::string Listed() {
    std::string list;
    for (const InterfaceLanguage& language : Service::Languages())
      list += Concat(language.code, '=', language.nativeName, ' ');
    return list;
  }

  // Taken at construction, before a test can switch the folder.
  FilePath shipped = ResourceFolder();
  support::TempFolder folder;
  support::LogLines log;
};

TEST_F(Languages, TheStoredChoiceComesBeforeTheDevice) {
  // An unknown or empty device language leads to English. A stored code that no longer exists
  // yields to the device, and it stays stored, as the last check of the loop shows.
  const struct {
    const char *device, *stored, *language, *close;
  } cases[] = {{"ru-RU", "", "ru", "Закрыть"}, {"en-GB", "", "en", "Close"}, {"ja", "", "en", "Close"},
               {"", "", "en", "Close"},        {"ru", "en", "en", "Close"},  {"ru", "gone", "ru", "Закрыть"}};
  for (const auto& each : cases) {
    SCOPED_TRACE(Concat(each.device, ' ', each.stored));
    Prefs().Set(ChoiceKey, each.stored);
    Start(each.device);
    EXPECT_EQ(L::Language(), each.language);
    EXPECT_EQ(L::T("Закрыть"), each.close);
    EXPECT_EQ(Prefs().GetText(ChoiceKey), each.stored);
  }
}

TEST_F(Languages, AChoiceIsPublishedOnlyWhenItChangesSomething) {
  Start("ru");
  const int revision = L::Revision();
  // Codes are matched by case, so "EN" is ignored. Choosing "ru", which is already in use, stores
  // the choice but publishes nothing; only the two real changes below raise the revision, hence +
  // 2.
  Service::SetLanguage("EN");
  EXPECT_FALSE(Service::HasExplicitChoice());
  Service::SetLanguage("ru");
  EXPECT_TRUE(Service::HasExplicitChoice());
  EXPECT_EQ(L::Revision(), revision);
  Service::SetLanguage("en");
  EXPECT_EQ(L::T("Форум"), "Forum");
  Service::FollowSystemLanguage();
  EXPECT_FALSE(Service::HasExplicitChoice());
  EXPECT_EQ(L::T("Форум"), "Форум");
  EXPECT_EQ(L::Revision(), revision + 2);
}

TEST_F(Languages, OverridesAddLanguagesAndPhrasesOverTheirFallbacks) {
  // With the overrides below the fallbacks run from at to de to en and back to at, so the search
  // has to end on a cycle. For a, de has no value and en answers; b comes from the override of en;
  // for c the later entry of de wins, and de also comes before the override of en; d comes from
  // the override of de.
  Resource("Localization/languages", R"({"languages":[{"code":"en","name":"old"},{"code":"de","fallback":"en"}]})");
  Resource("Localization/en",
           R"({"entries":[{"k":"a","v":"en"},{"k":"b","v":"en"},{"k":"c","v":"en"},{"k":"d","v":"en"}]})");
  Resource("Localization/de",
           R"({"entries":[{"k":"c","v":"first"},{"k":"c","v":"de"},{"k":"d","v":"de"},{"k":"a"},null]})");
  Override("en",
           "\xEF\xBB\xBF"
           R"({"entries":[{"k":"b","v":"en+"},{"k":"c","v":"en+"}]})");
  Override("de", R"({"entries":[{"k":"d","v":"de+"}]})");
  Override("languages", R"({"languages":[{"code":"at","fallback":"de","system":["GERMAN"]},{"name":"no code"},
                                         {"code":"en","name":"English","fallback":"at"}]})");
  Start("de-AT");
  // A language without a name is listed by its code, one without a code is left out, and ru is
  // listed although neither file names it.
  EXPECT_EQ(Listed(), "ru=Русский en=English de=de at=at ");
  EXPECT_EQ(L::Language(), "at");
  EXPECT_EQ(Service::ContentLocale(), "en");
  EXPECT_EQ(Concat(L::T("a"), ' ', L::T("b"), ' ', L::T("c"), ' ', L::T("d")), "en en+ de de+");

  // Without the override list at is unknown. The device de-AT then leads to en, although the
  // resource still lists de.
  DeleteFile(folder.Path() / "localization/languages.json");
  Service::Reload();
  EXPECT_EQ(L::Language(), "en");
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());
}

TEST_F(Languages, BrokenFilesAreReportedAndLeftOut) {
  Override("languages", R"({"languages":[{"code":"xx"},)");
  // A folder in place of the file exists but cannot be read, which is reported differently from
  // bad JSON. Either way the shipped phrases stay in use.
  MakeFolders(folder.Path() / "localization/en.json");
  Start("en");
  EXPECT_EQ(Listed(), "ru=Русский en=English ");
  EXPECT_EQ(L::T("Форум"), "Forum");
  EXPECT_EQ(log.Count("Localization pack is not valid JSON: "), 1);
  EXPECT_EQ(log.Count("Localization override unreadable: en "), 1);

  // Writing any resource hides the shipped ones. With the overrides deleted as well only Russian
  // is left, even on an English device.
  Resource("other", "");
  DeleteTree(folder.Path() / "localization");
  Start("en");
  EXPECT_EQ(Listed(), "ru=Русский ");
  EXPECT_EQ(L::Language(), "ru");
}

TEST_F(Languages, EverySignOfTheLanguageFilesHasAGlyph) {
  engine::Fonts fonts;
  std::vector<ResourceName> files = ListResources("Localization");
  // Without this an empty listing would let the loop pass with hardly anything checked.
  ASSERT_GE(files.size(), 2u);
  for (const char* bilingual : {"Mobile/Classes/catalog", "LoadingTips/tips"}) files.push_back({bilingual, "json"});
  for (const ResourceName& file : files) {
    const std::string text = ReadTextResource(file.path).value();
    EXPECT_NO_THROW(JsonDocument(text).Root()) << file.path;
    // Collects all missing signs of a file, so that one failure shows the whole list.
    std::string missing;
    for (const char32_t sign : CodePoints(text))
      if (!IsControl(sign) && !(fonts.Has(*fonts.Default(), sign) && fonts.Has(*fonts.Default(), sign, true)))
        AppendCodePoint(missing, sign);
    EXPECT_EQ(missing, "") << file.path;
  }
}

TEST_F(Languages, ClassNamesComeFromThePackThenTheTableThenTheLobby) {
  // The entry with an empty Russian name is dropped, so class 0 keeps the name from the lobby. For
  // class 1 the later entry wins.
  Resource("Mobile/Classes/catalog", R"({"schema":9,"classes":[{"id":0,"ru":"","en":"None"},{"id":1,"ru":"Был"},null,
      {"id":1,"ru":"Страж","en":"Guard"},{"id":2,"ru":"Лоцман","en":"Pilot"},{"id":3,"ru":"Юнга"}]})");
  ClassNameCatalog::Register();
  const auto names = [] {
    return std::vector{CharacterLobby::ClassName(0), CharacterLobby::ClassName(1), CharacterLobby::ClassName(2),
                       CharacterLobby::ClassName(3)};
  };
  EXPECT_THAT(names(), testing::ElementsAre("Воин", "Страж", "Лоцман", "Юнга"));
  // The pack translates only class 2. Class 1 takes the English name of the table, and class 3,
  // which has none, stays Russian.
  L::Publish("de", std::make_shared<L::Pack>(L::Pack{{"Лоцман", "Lotse"}}));
  EXPECT_THAT(names(), testing::ElementsAre("Воин", "Guard", "Lotse", "Юнга"));

  Resource("Mobile/Classes/catalog", R"({"classes":[{"id":1,"ru":"Страж"},{"id":"2"}]})");
  // The table already read stays in use until Reset. The new one is then read, and its id of the
  // wrong type empties all of it, including the sound first row.
  EXPECT_EQ(ClassNameCatalog::Name(1), "Guard");
  ClassNameCatalog::Reset();
  EXPECT_EQ(ClassNameCatalog::Name(1), "");
}

TEST(BuiltInTable, DropsAnIncompleteRowAndIsTriedOnce) {
  const std::vector cells{1, 2, 3, 4, 5};
  EXPECT_THAT(RowsOf<2>(cells), testing::ElementsAre(testing::ElementsAre(1, 2), testing::ElementsAre(3, 4)));
  LazyTable<std::vector<int>> table([] { return FromJson<std::vector<int>>("[1,"); });
  // The first reader learns of the failure; later ones get an empty table, and the loader is not
  // run again.
  EXPECT_THROW(table.Get(), FormatError);
  EXPECT_THAT(table.Get(), testing::IsEmpty());
}

}  // namespace
}  // namespace orvessa
