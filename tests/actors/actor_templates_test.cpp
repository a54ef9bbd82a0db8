/*
 * Checks how character templates are named, loaded, shared and kept after a failure, with a
 * content host that runs on a temporary copy of the content. The fixture starts the host; the
 * cases then ask ActorTemplates for jobs and read the outcome from the returned tasks, the shared
 * actor state and the log. A load makes progress while Await waits for its task.
 */
#include "actors/templates/actor_templates.h"

#include <gmock/gmock.h>

#include "engine/animation/clip_player.h"
#include "engine/resources.h"
#include "host/content_host.h"
#include "runtime/text.h"
#include "session/client_state.h"
#include "support/await.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

// Works on a copy of the packaged content, which a case may damage.
class TemplatesTest : public EngineFixture {
 protected:
  TemplatesTest() {
    std::filesystem::copy(host.configuration.Settings().packagedRoot, folder / "packaged",
                          std::filesystem::copy_options::recursive);
    // The root must point at the copy before Start, or the host would begin with the shared
    // content.
    host.configuration.ConfigurePackagedRoot(folder / "packaged");
    host.Start();
  }

  support::LogLines log;
  support::TempFolder folder;
  ContentHost host{engine, folder.Path()};
  ActorState actors;
  ClientState client;
  ActorTemplates templates{engine, client, actors, host};
};

TEST_F(TemplatesTest, EveryCharacterHasABodyInTheSampleContent) {
  // Race, class and the expected kind. Class 18 stands under two races because the class alone
  // does not decide: it is magic for race 0 and elf for race 1.
  const std::tuple<int, int, std::string_view> cases[] = {
      {0, 9, "fighter"}, {0, 10, "magic"},   {0, 18, "magic"},   {0, 93, "fighter"}, {0, 94, "magic"},
      {0, 98, "magic"},  {0, 99, "fighter"}, {1, 18, "elf"},     {2, 31, "darkelf"}, {3, 48, "orc"},
      {3, 49, "shaman"}, {3, 52, "shaman"},  {3, 116, "shaman"}, {3, 117, "orc"},    {4, 53, "dwarf"}};
  Await(host.StartupEnded());
  for (const auto& [race, classId, kind] : cases) {
    for (const int sex : {0, 1}) {
      const std::string_view job = ActorTemplates::ResolveCharacterModel(race, sex, classId);
      EXPECT_EQ(job, Concat("character-", sex ? 'f' : 'm', kind));
      EXPECT_TRUE(host.HasNetworkModel(templates.ResolveModel(job))) << job;
    }
  }
  EXPECT_EQ(ActorTemplates::ResolveCharacterModel(5, 0, 0), "");
}

TEST_F(TemplatesTest, CallersShareOneLoadThatNoneOfThemCanCancel) {
  CancelSource impatient;
  const auto first = templates.LoadTemplate("character-felf", impatient.Token());
  const auto second = templates.LoadTemplate("character-felf"), third = templates.LoadTemplate("character-felf");
  // All three callers have asked by now, so the cancel may end only the first one's wait and not
  // the load that the others share.
  impatient.Cancel();
  EXPECT_THROW(Await(first), CancelledError);
  const Ref<SceneObject> body = Await(second);
  EXPECT_EQ(Await(third), body);
  EXPECT_EQ(actors.templates.at("character-felf"), body);
  EXPECT_FALSE(body->IsActive());
  EXPECT_TRUE(body->FindBelow<ClipPlayer>(Include::Everything)->State("Wait_Hand_Traveller"));
  EXPECT_TRUE(templates.LoadTemplate("character-felf").IsCompleted());
}

TEST_F(TemplatesTest, AFailureIsToldInThePlayersWordsAndKeptUntilTheNextSignIn) {
  // Gives the type and text of the exception, or an empty string when the load succeeds.
  const auto failure = [&](const char* job) { return support::Thrown([&] { Await(templates.LoadTemplate(job)); }); };
  EXPECT_EQ(failure("character-mtroll"),
            "InvalidOperationError: Модель выбранной расы отсутствует в выпуске ресурсов: character-mtroll");

  const FilePath file = "packaged/SampleContent/character.glb";
  const std::string whole = folder.ReadText(file);
  const std::pair<const char*, std::function<void(const char* job)>> ways[] = {
      {"character-morc", [&](const char*) { templates.ResetLoads(); }},
      {"character-forc", [&](const char* job) { templates.ForgetFailure(job); }}};
  for (const auto& [job, forget] : ways) {
    // Flipping one bit of the last byte keeps the file's length, so the damage shows only in its
    // content.
    folder.Write(file, whole.substr(0, whole.size() - 1) + char(whole.back() ^ 1));
    EXPECT_EQ(failure(job), "InvalidOperationError: Не удалось загрузить модель персонажа");
    folder.Write(file, whole);
    // The file is whole again, yet the kept failure still answers. The log count of 1 below shows
    // that this second request did not fail anew.
    EXPECT_NE(failure(job), "");
    EXPECT_EQ(log.Count(Concat("OVAvatarLoad failed · ", job)), 1);
    forget(job);
    EXPECT_EQ(failure(job), "");
  }
}

}  // namespace
}  // namespace orvessa
