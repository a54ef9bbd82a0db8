/*
 * Checks how effect components, textures and packs get from files or a delivered bank to an
 * emitter, and what is remembered when that fails. Requests are asynchronous: a test asks, steps
 * the engine until the answer or a log line appears, and moves a manual clock to reach retries and
 * timers. Failures fall into two kinds, those kept for good and those tried again after a pause,
 * and many tests tell them apart by counting reads or log lines.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <future>

#include "content/release/side_release.h"
#include "effects/bank/effect_bank.h"
#include "effects/bank/effect_bank_opener.h"
#include "host/host_configuration.h"
#include "import/texture_bank/texture_bank.h"
#include "measure/memory_pressure.h"
#include "runtime/compression.h"
#include "runtime/resources.h"
#include "sample_game/skills.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/effects/effect_stage.h"
#include "support/engine/engine_fixture.h"
#include "support/import/mutations.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using support::Thrown;

class EffectLoading : public EngineFixture, protected EffectStage {
 protected:
  EffectTextures& textures = assets->textures;
  support::LogLines log;
};

// Before Publish there is no reader: the catalog is answered at once, blocking calls come back
// empty instead of hanging, and the waiting read is cancelled by Reset. None of this may be
// remembered as a failure, so the same path loads afterwards without a warning.
TEST_F(EffectLoading, ReadsWaitForAReaderAndAResetLeavesNoScar) {
  const std::string path = PutComponent("spark", {Billboards()});
  EXPECT_TRUE(assets->files.Read("SkillEffects/catalog", ".json").IsCompleted());
  EXPECT_FALSE(assets->GetComponentBlocking(path));
  EXPECT_FALSE(assets->files.ReadBlocking(path, ".json"));
  EXPECT_FALSE(textures.Acquire(WhitePath));
  const auto waiting = assets->files.Read(path, ".json");
  assets->files.Reset();
  EXPECT_THROW(Await(waiting), CancelledError);

  Publish();
  StepUntil([&] { return assets->GetComponent(path) && textures.Acquire(WhitePath); });
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());
}

// The bad entry and 127 others fill a memory of 128. Loading the bad one again causes no second
// read, and does not renew its place either: the 129th entry still pushes it out, after which
// IsLoading is true again because nothing is known about it.
TEST_F(EffectLoading, BadComponentsAreRememberedAndTheOldestGoes) {
  Put(ComponentAt("bad.json"), ToBytes("{"));
  EXPECT_FALSE(Load(ComponentAt("bad")));
  EXPECT_FALSE(assets->IsLoading(ComponentAt("bad")));
  for (int i = 1; i < 128; ++i) Load(ComponentAt(Concat(i)));
  Load(ComponentAt("bad"));
  EXPECT_EQ(Reads(ComponentAt("bad.json")), 1);
  Load(ComponentAt("one more"));
  EXPECT_TRUE(assets->IsLoading(ComponentAt("bad")));
}

// An unreadable file may recover, so the texture stays pending, unlike the pictures in the next
// test. After 9 s the good picture is there but must not be read yet; waiting for idle workers
// gives an early read the time to show up in the count.
TEST_F(EffectLoading, AnUnreadableTextureStaysPendingAndComesAfterTenSeconds) {
  Put(WhitePath + ".png", std::nullopt);
  Publish();
  textures.Acquire(WhitePath);
  StepUntil([&] { return log.Count("OVEffectTexture file failed · SkillEffects/textures/white · unreadable") == 1; });
  PutPicture(WhitePath);
  clock.Advance(9);
  SourceSkillEmitter emitter(*assets);
  EXPECT_EQ(emitter.Configure(std::make_shared<EffectData::Emitter>(Billboards()), 1, {1, 4}),
            SourceSkillEmitter::Outcome::TexturePending);
  StepUntil(WorkersAreIdle);
  EXPECT_EQ(Reads(WhitePath + ".png"), 1);
  clock.Advance(1);
  StepUntil([&] { return textures.Acquire(WhitePath); });
}

// A minute is far beyond the ten seconds after which an unreadable file is tried again, so these
// three are settled for good. The huge picture is one pixel over 4096.
TEST_F(EffectLoading, MissingBrokenAndHugePicturesAreGivenUp) {
  Put(WhitePath + "-broken.png", ToBytes("no picture"));
  PutPicture(WhitePath + "-huge", 4097);
  for (const char* kind : {"-missing", "-broken", "-huge"}) {
    Hold(WhitePath + kind);
    clock.Advance(60);
    EXPECT_FALSE(textures.Acquire(WhitePath + kind));
    EXPECT_FALSE(textures.Pending(WhitePath + kind));
  }
}

// Of 161 released textures 160 stay for reuse. Memory pressure drops these too and leaves the one
// still held. Materials are shared per texture and style, so asking twice gives the same one.
TEST_F(EffectLoading, OnlyTexturesThatNobodyHoldsAreTrimmed) {
  Hold(WhitePath);
  for (int i = 0; i < 161; ++i) {
    PutPicture(Concat(WhitePath, i));
    Hold(Concat(WhitePath, i));
    textures.Release(Concat(WhitePath, i));
  }
  EXPECT_EQ(textures.Idle(), 160);
  MemoryPressure::Raise();
  EXPECT_EQ(textures.Loaded(), 1);
  Shader& shader = *assets->ParticleShader();
  EXPECT_EQ(textures.MaterialOf(WhitePath, shader, 1), textures.MaterialOf(WhitePath, shader, 1));
  EXPECT_NE(textures.MaterialOf(WhitePath, shader, 1), textures.MaterialOf(WhitePath, shader, 6));
}

// The copied bank lacks the payload under the path its hash gives, so the first load fails, is
// logged and falls back to the picture of width 1.
TEST_F(EffectLoading, ATextureComesFromTheBankAndElseFromTheFiles) {
  const FilePath made = ResourceFolder().parent_path() / "sample_game/texture/bank";
  const support::TempFolder root;
  std::filesystem::copy(made, root.Path(), std::filesystem::copy_options::recursive);
  const Bytes manifest = ReadFile(made / "manifest.json", Mebibyte),
              payload = ReadFile(made / "payloads/Sample.Effects.Spark", Mebibyte);
  const auto bank = Await(
      TextureBank::OpenLocal(root.Path(), {"manifest.json", support::HashOf(manifest), std::ssize(manifest)}, {}));
  const std::string spark = "SkillEffects/textures/spark";
  PutPicture(spark);
  textures.UseBank(bank);
  Hold(spark);
  EXPECT_EQ(log.Count("OVEffectTexture bank load failed · Sample.Effects.Spark · "), 1);
  EXPECT_EQ(textures.Acquire(spark)->Width(), 1);

  const FilePath blob = root / support::BlobOf(payload).path;
  MakeFolders(blob.parent_path());
  WriteFileSafely(blob, payload);
  // A new cache is needed, as the first one already holds the picture from the file. The bank's
  // texture shows by its flipped v: scale -1 and offset 1 turn 0.25 into 0.75.
  EffectTextures fresh(assets->files, clock);
  fresh.UseBank(bank);
  StepUntil([&] { return fresh.Acquire(spark); });
  EXPECT_EQ(fresh.MaterialOf(spark, *assets->ParticleShader(), 6)->Vector(PropertyId("_MainTex_ST")),
            Vec4(1, -1, 0, 1));
}

// Level 3 lies in both ranges of skill 5 and gives the first record's visual; level 5 lies only in
// the second. A bad visual is skipped alone, but a repeated id makes the whole library not ready,
// while broken items do not.
TEST(EffectLibrary, SkipsBadRecordsAndRefusesAVisualTwice) {
  const auto parse = [](std::string visuals, std::string items = {}) {
    return EffectData::Library::Parse(
        R"({"schema":1,"abnormals":[],"skills":[{"id":5,"minLevel":2,"maxLevel":4,"visuals":[7]},)"
        R"({"id":5,"minLevel":1,"maxLevel":9,"visuals":[8]}],"visuals":[)" +
            visuals + "]}",
        items);
  };
  const std::string seven = R"({"id":7,"source":"OrvessaSkillEffect.ov_7_skill","flight":30,"stages":[]})";
  EXPECT_THAT(parse(seven).Resolve(5, 3), testing::ElementsAre(7));
  EXPECT_THAT(parse(seven).Resolve(5, 5), testing::ElementsAre(8));
  EXPECT_EQ(parse(seven).VisualCount(), 1);
  EXPECT_EQ(parse(Replace(seven, "30", "30.5")).VisualCount(), 0);
  EXPECT_EQ(parse(Replace(seven, "ov_7", "ov_8")).VisualCount(), 0);
  EXPECT_FALSE(parse(seven + "," + seven).Ready());
  EXPECT_EQ(parse(seven, R"({"schema":1,"shots":{"R":{"atk":"x"}}})").Shots(6)->atk, "x");
  EXPECT_FALSE(parse(seven, R"({"schema":2,"shots":{"R":{"atk":"x"}}})").Shots(6));
  EXPECT_TRUE(parse(seven, "{").Ready());
}

// Describes one pack twice, by its compressed blob and by its raw bytes. Packing the same text
// again must give the same blob, since the fixture below does so when it writes the files.
EffectBankPack PackOf(std::string_view raw) {
  return {support::BlobOf(Pack(AsBytes(raw), Packing::Gzip)), std::ssize(raw), support::HashOf(AsBytes(raw))};
}

TEST(EffectBankFormat, RefusesBadManifestsAndRows) {
  const EffectBankManifest good{1, std::string(64, 'a'), 1, PackOf("index"), {PackOf("0123456789")}};
  const std::pair<void (*)(EffectBankManifest&), const char*> manifests[] = {
      {[](EffectBankManifest&) {}, ""},
      {[](EffectBankManifest& m) { m.files = 200'001; }, "DataError: Invalid effects manifest"},
      {[](EffectBankManifest& m) { m.packs.clear(); }, "DataError: Invalid effects manifest"},
      {[](EffectBankManifest& m) { m.packs[0].reset(); }, "DataError: Invalid effects pack"},
      {[](EffectBankManifest& m) { m.index->rawBytes = 67'108'865; }, "DataError: Invalid effects pack size"},
      {[](EffectBankManifest& m) { m.packs[0]->rawSha256 = "../x"; }, "DataError: Invalid effects pack size"}};
  for (const auto& [change, error] : manifests) {
    EffectBankManifest manifest = good;
    change(manifest);
    EXPECT_EQ(Thrown([&] { EffectBank::Validate(manifest); }), error);
  }
  const auto parse = [&](std::string_view text) {
    return Thrown([&] { EffectBank::ParseIndex(AsBytes(text), good); });
  };
  EXPECT_EQ(parse("\nSkillEffects/a\t0\t4\t6\r\n"), "");
  EXPECT_EQ(parse(""), "DataError: Effects index count differs");
  // A row holds name, pack, offset and length, and the pack has 10 bytes: 4 + 6 fits and 4 + 7
  // does not. The huge offset would overflow if the length were simply added to it.
  for (const char* row :
       {"SkillEffects/a\t0\t4", "SkillEffects/a\t1\t0\t1", "SkillEffects/a\t0\t-1\t1", "SkillEffects/a\t0\t4\t7",
        "SkillEffects/a\t0\t9223372036854775807\t1", "skilleffects/a\t0\t0\t1", "SkillEffects/../a\t0\t0\t1",
        "SkillEffects/a\t0\t0\t1\nSkillEffects/a\t0\t0\t1"})
    EXPECT_EQ(parse(row), "DataError: Invalid effects index row") << row;

  // Damaged text may still parse, but no entry may reach past the 10 bytes. A damaged blob must
  // give the exact content or be refused.
  support::ExpectToSurviveDamage(AsBytes("SkillEffects/a\t0\t4\t6\n"), [&](ByteSpan text) {
    for (const auto& [name, entry] : EffectBank::ParseIndex(text, good)) EXPECT_LE(entry.offset + entry.length, 10);
  });
  support::ExpectToSurviveDamage(Pack(AsBytes("0123456789"), Packing::Gzip), [&](ByteSpan blob) {
    EXPECT_EQ(AsText(EffectBank::Unpack(blob, *good.packs[0])), "0123456789");
  });
  support::ExpectToSurviveDamage(
      AsBytes(ToJson(good)), [](ByteSpan text) { EffectBank::Validate(FromJson<EffectBankManifest>(AsText(text))); });
}

class DeliveredEffects : public EngineFixture {
 protected:
  DeliveredEffects() {
    const std::string index = "SkillEffects/components/a.json\t0\t2\t3\nSkillEffects/components/b.json\t1\t0\t6\n";
    for (const std::string& raw : {index, first, second})
      site.WriteSource("effects/" + PackOf(raw).rawSha256, Pack(AsBytes(raw), Packing::Gzip));
    site.WriteSource("effects/manifest.json",
                     AsBytes(ToJson(EffectBankManifest{
                         1, std::string(64, 'a'), 2, PackOf(index), {PackOf(first), PackOf(second)}})));
    site.maker.PublishStandalone("effects", {site.source / "effects"});
  }
  void Request() { opener.RequestEffectBank({site.server.Origin(), site.signer.PublicKey()}, network); }
  void Open() {
    Request();
    StepUntil([&] { return opener.Bank(); });
  }
  // Gives "none" for a name the bank does not have, while a pack that cannot be fetched throws.
  std::string Read(std::string_view name) {
    return std::string(AsText(Await(files.Read(ComponentAt(name), ".json")).value_or(ToBytes("none"))));
  }

  const std::string first = "01234", second = "second";
  support::ContentSite site;
  const std::shared_ptr<HttpTransport> network = site.Downloads().network;
  support::LogLines log;
  ManualClock clock;
  EffectFiles files;
  EffectBankOpener opener{files, clock, site.storage};
};

TEST_F(DeliveredEffects, PacksComeWhenNeededAndServeWithoutANetworkLater) {
  Open();
  EXPECT_EQ(Read("c"), "none");
  EXPECT_EQ(opener.Bank()->ReadyPacks(), 0);
  EXPECT_EQ(Read("a"), "234");
  EXPECT_EQ(opener.Bank()->ReadyPacks(), 1);
  // The timer must exist before the clock moves, or the 45 s would pass without starting the
  // prefetch.
  StepUntil([&] { return clock.Timers() == 1; });
  clock.Advance(45);
  StepUntil([&] { return log.Count("VEZerovuv prefetched 2/2 packs from effects#") == 1; });

  opener.DisposeEffectBank();
  const FilePath unpacked = site.storage / "EffectsCache/unpacked";
  EXPECT_EQ(support::FilesIn(unpacked).size(), 2u);
  // The shortened file must be noticed and replaced. With the server answering 404, the content
  // can only come from what is stored locally.
  WriteFileSafely(unpacked / (PackOf(second).rawSha256 + ".bin"), "cut");
  site.server.Misbehave("", support::faults::Status(404));
  Open();
  EXPECT_EQ(Read("b"), "second");
}

// Calls `ask` before each transfer.
struct CuriousNetwork : HttpTransport {
  Task<HttpResponse> Send(HttpRequest request, CancelToken token) override {
    if (ask) ask();
    return real->Send(std::move(request), std::move(token));
  }
  std::shared_ptr<HttpTransport> real;
  std::function<void()> ask;
};

// During a transfer a worker asks the bank for its count. If the bank kept a lock while waiting
// for the network, the worker would be stuck, the wait of 30 s would run out and answers would
// fall behind asked.
TEST_F(DeliveredEffects, WhileOnePackComesOthersCanBeHad) {
  const auto curious = std::make_shared<CuriousNetwork>();
  curious->real = network;
  opener.RequestEffectBank({site.server.Origin(), site.signer.PublicKey()}, curious);
  StepUntil([&] { return opener.Bank(); });
  std::atomic<int> answers = 0, asked = 0;
  curious->ask = [&, bank = opener.Bank()] {
    // Shared with the worker, so that a late answer still finds its promise after the wait has
    // ended.
    const auto answer = std::make_shared<std::promise<int>>();
    std::future<int> ready = answer->get_future();
    PostToWorker([=] { answer->set_value(bank->ReadyPacks()); });
    ++asked;
    if (ready.wait_for(std::chrono::seconds(30)) == std::future_status::ready) ++answers;
  };
  EXPECT_EQ(Read("a"), "234");
  EXPECT_GT(asked, 0);
  EXPECT_EQ(answers, asked);
  // The callback refers to this test's local counters, so it must not outlive them.
  curious->ask = nullptr;
}

// The second read fails from memory, hence one log line for both. At 9 s the first pack is still
// refused although the server has recovered, while the second is unaffected.
TEST_F(DeliveredEffects, AFailedPackIsTriedAgainAfterTenSeconds) {
  Open();
  site.server.Misbehave(PackOf(first).blob.sha256, support::faults::Status(404));
  for (int i = 0; i < 2; ++i) EXPECT_ANY_THROW(Read("a"));
  site.server.Behave();
  clock.Advance(9);
  EXPECT_ANY_THROW(Read("a"));
  EXPECT_EQ(Read("b"), "second");
  clock.Advance(1);
  EXPECT_EQ(Read("a"), "234");
  EXPECT_EQ(log.Count("VEZerovuv pack 0 failed · "), 1);
}

// The packs become first, second and five more copies of first, so one server fault hits six of
// the seven. Packs 0, 2, 3 and 4 fail, which stops the prefetch before the last two.
TEST_F(DeliveredEffects, ThePrefetchGivesUpAtTheFourthFailure) {
  EffectBankManifest manifest =
      FromJson<EffectBankManifest>(AsText(ReadFile(site.source / "effects/manifest.json", Mebibyte)));
  manifest.packs.resize(7, PackOf(first));
  manifest.version = std::string(64, 'b');
  site.WriteSource("effects/manifest.json", AsBytes(ToJson(manifest)));
  site.maker.PublishStandalone("effects", {site.source / "effects"});
  Open();
  site.server.Misbehave(PackOf(first).blob.sha256, support::faults::Status(404));
  StepUntil([&] { return clock.Timers() == 1; });
  clock.Advance(45);
  StepUntil([&] { return log.Count("VEZerovuv prefetch stopped · ") == 1; });
  EXPECT_EQ(log.Count("VEZerovuv pack "), 4);  // the good pack between them does not restart the count
  EXPECT_EQ(opener.Bank()->ReadyPacks(), 1);
}

// The pause grows from 10 s to 120 s and stays there. The read begun before any bank was open must
// survive all six failures and be answered once the origin is back.
TEST_F(DeliveredEffects, AnOriginOutOfReachIsAskedAfterLongerAndLongerPauses) {
  site.server.Misbehave("", support::faults::Status(404));
  const auto early = files.Read(ComponentAt("a"), ".json");
  int attempt = 0;
  for (const int pause : {10, 20, 40, 60, 120, 120}) {
    Request();
    ++attempt;
    StepUntil([&] { return opener.Failures() == attempt; });
    EXPECT_EQ(log.Count(Concat("VEZerovuv bank unavailable (attempt ", attempt, ", retry in ", pause, " s): ")), 1);
    clock.Advance(pause - 1);
    Request();
    StepUntil(WorkersAreIdle);
    clock.Advance(1);
  }
  site.server.Behave();
  Open();
  EXPECT_EQ(AsText(Await(early).value()), "234");
}

// Splitting at quotation marks yields each quoted string in the tables, and ComponentPath keeps
// those that name components. Comparing whole sets catches both a name without a file and a file
// that nothing names.
TEST_F(EffectLoading, AllThatTheSampleGameNamesIsInItsBankAndCanBeShown) {
  const FilePath made = ResourceFolder().parent_path() / "sample_game/effects/bank";
  const auto unpacked = [&](const char* name) {
    return Unpacker(ReadFile(made / name, Mebibyte), Packing::Gzip, 8 * Mebibyte).ReadToEnd();
  };
  const Bytes index = unpacked("index.gz"), pack = unpacked("pack-0.gz");
  std::set<std::string> components;
  for (const std::string_view line : Split(Trim(AsText(index)), '\n')) {
    const std::vector<std::string_view> row = Split(line, '\t');
    Put(std::string(row[0]), ToBytes(ByteSpan(pack).subspan(*ParseDigits<int>(row[2]), *ParseDigits<int>(row[3]))));
    if (EffectAssets::ComponentPath(row[0])) components.insert(Replace(row[0], ".json", ""));
  }
  std::set<std::string> named;
  for (const char* table : {"catalog", "items", "world-emitters", "npc-emitters"}) {
    const std::string text = ReadTextResource(Concat("SkillEffects/", table)).value();
    for (const std::string_view word : Split(text, '"')) {
      if (EffectAssets::ComponentPath(word)) named.emplace(word);
    }
  }
  EXPECT_EQ(named, components);

  SourceSkillEmitter emitter(*assets);
  // Held first, since a texture still on its way would make Configure answer TexturePending
  // instead of Ready.
  for (const char* texture : {"shapes", "band", "spark"}) Hold(Concat(EffectFiles::Textures, texture));
  for (const std::string& path : components) {
    const auto component = Load(path);
    ASSERT_TRUE(component) << path;
    // The pointer passed on shares ownership of the whole component while pointing at one record,
    // so nothing is copied.
    for (const EffectData::Emitter& record : component->emitters)
      EXPECT_EQ(emitter.Configure({component, &record}, 1, {64, 24576}), SourceSkillEmitter::Outcome::Ready) << path;
  }
  const EffectData::Library* library = assets->LoadBlocking();
  ASSERT_TRUE(library);
  // Looks up each skill at its highest level and expects the first visual to exist.
  for (int skill = sample::skill::Strike; skill <= sample::skill::Blessing; ++skill)
    EXPECT_TRUE(library->GetVisual(library->Resolve(skill, sample::FindSkill(skill)->levels)[0])) << skill;
}

}  // namespace
}  // namespace orvessa
