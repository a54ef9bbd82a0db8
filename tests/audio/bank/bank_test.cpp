/*
 * Checks the audio bank from its manifest to a decoded clip, and the table that ties game events
 * to sounds. A flat manifest lists its tracks itself; a sharded one names a document for each
 * source, which is fetched when one of its sounds is asked for. RemoteBank serves a copy of the
 * sample bank from a local server whose requests can be counted and spoiled. Files are pinned by
 * hash, so a test that changes one must say whether the pin changes too.
 */
#include <gmock/gmock.h>

#include "audio/bank/game_audio_bindings.h"
#include "content/delivery/bank_metadata_stats.h"
#include "runtime/json.h"
#include "support/audio/listening.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

using namespace testing;
using support::Thrown;

// They have the length of a SHA-256 in hex. Flat and Sharded copy them during static
// initialisation, so these must stay above them.
const std::string HashA(64, 'a'), HashB(64, 'b');
constexpr const char* ClickId = "InterfaceSound.Interface.click_01";

AudioBankFile Track(std::string id, std::string source = "Sounds/Pack.uax") {
  // All tracks share one blob of 100 bytes. A blob counts once in a bank's total, which is why
  // Flat states 100 bytes for two tracks.
  return {id, std::move(source), HashA, id, "effect", "vorbis", 24'000, 1, 1.0, DeliveredFile::Of(HashB, 100)};
}

// A package of many sounds gives a prefix for their ids and leaves exactId empty. A standalone
// file does the reverse, and its id is its path without the extension.
AudioBankPackageReference Shard(std::string source, std::string exactId, std::string prefix, const std::string& hash) {
  return {source, HashA, exactId, prefix, {"packages/" + hash + ".json", hash, 10}, 1};
}

const AudioBankManifest Flat{1, {2, 2, true}, HashA, 0, 100, {Track("Pack.a"), Track("Pack.b")}, {}};
// The 2 after the hash is the number of clips and must equal the sum over the shards, here 1 + 1.
// Flat leaves it at 0.
const AudioBankManifest Sharded{
    2,
    {2, 2, true},
    HashA,
    2,
    100,
    {},
    {Shard("Sounds/Pack.uax", "", "pack.", HashA), Shard("music/a.b.ogg", "music/a.b", "", HashB)}};

TEST(AudioBankRules, EachBrokenRuleHasItsMessage) {
  using M = AudioBankManifest;
  // Each row breaks one rule of a valid manifest and names the message expected. The first two
  // rows break nothing, which proves that the later errors come from the damage. Ids are compared
  // without case, so "PACK.A" collides with "Pack.a".
  const std::tuple<const M*, std::function<void(M&)>, std::string> cases[] = {
      {&Flat, [](M&) {}, ""},
      {&Sharded, [](M&) {}, ""},
      {&Flat, [](M& m) { m.coverage.complete = false; }, "Invalid or incomplete audio bank manifest"},
      {&Flat, [](M& m) { m.coverage.sourceFiles = 3; }, "Invalid or incomplete audio bank manifest"},
      {&Flat, [](M& m) { m.packages = Sharded.packages; }, "Flat audio bank cannot contain shards"},
      {&Flat, [](M& m) { m.files.clear(); }, "Invalid audio clip inventory"},
      {&Flat, [](M& m) { m.files[0].kind = "Music"; }, "Invalid audio bank track"},
      {&Flat, [](M& m) { m.files[0].sampleRate = 48'000; }, "Invalid audio bank track"},
      {&Flat, [](M& m) { m.files[0].source = "a/../b.uax"; }, "Invalid audio bank track"},
      {&Flat, [](M& m) { m.files[0].source = "/b.uax"; }, "Invalid audio bank track"},
      {&Flat, [](M& m) { m.files[0].blob.path = "../secret"; }, "Invalid UI blob identity, path or size"},
      {&Flat, [](M& m) { m.files[1] = Track("PACK.A"); }, "Ambiguous audio bank event ID: PACK.A"},
      {&Flat, [](M& m) { m.files[1].sourceSha256 = HashB; }, "Audio source identity conflicts"},
      {&Flat, [](M& m) { m.files[1].blob.bytes = 99; }, "Audio blob byte size conflicts"},
      {&Flat, [](M& m) { m.bytes = 200; }, "Audio bank byte/source total differs"},
      {&Flat, [](M& m) { m.files[1] = Track("music/x", "music/y.ogg"); }, "Music event source identity differs"},
      {&Sharded, [](M& m) { m.files = Flat.files; }, "Sharded audio bank cannot contain flat clips"},
      {&Sharded, [](M& m) { m.clips = 0; }, "Invalid audio source-shard inventory"},
      {&Sharded, [](M& m) { m.packages[0].document.path = "x.json"; }, "Invalid audio source shard"},
      {&Sharded, [](M& m) { m.packages[0].exactId = "Pack"; }, "UAX source prefix differs"},
      {&Sharded, [](M& m) { m.packages[1].clips = 2; }, "Standalone audio source ID differs"},
      {&Sharded, [](M& m) { m.packages[1].source = "a.b/.ogg"; }, "Audio source has no filename extension"},
      {&Sharded, [](M& m) { m.clips = 3; }, "Audio root/shard clip count differs"},
      {&Sharded, [](M& m) { m.packages[0] = Shard("music/A.B.wav", "music/A.B", "", HashA); },
       "Ambiguous standalone music event: a.b"},
  };
  for (const auto& [base, damage, message] : cases) {
    // A copy, because the base manifests serve many rows.
    M manifest = *base;
    damage(manifest);
    EXPECT_EQ(Thrown([&] { AudioBank(manifest, nullptr, PartialBanks::Refused); }),
              message.empty() ? "" : "DataError: " + message);
  }
  EXPECT_EQ(Thrown([] {
              AudioBankData::ValidatePackage({1, "Sounds/Pack.uax", HashA, {Track("Other.a")}}, Sharded.packages[0]);
            }),
            "DataError: Audio clip escapes its declared source shard");
}

TEST(AudioBankRules, AnAliasMustLandOnTheOnlyTrackOfItsName) {
  AudioBankManifest manifest = Flat;
  // An alias leaves out the middle part of an id. quest_finish has one match within its own
  // source, and the track of the same name in Other.uax doesn't count. quest_accept matches under
  // both Quest and Old, and that is an error, not a choice of the first.
  manifest.files = {Track("ItemSound.Quest.quest_accept"), Track("ItemSound.Old.quest_accept"),
                    Track("ItemSound.Quest.quest_finish"), Track("Other.quest_finish", "Sounds/Other.uax")};
  const auto bank = std::make_shared<AudioBank>(manifest, nullptr, PartialBanks::Refused);
  EXPECT_EQ(support::Await(bank->ResolveGameEvent("ITEMSOUND.QUEST_FINISH", {}))->id, "ItemSound.Quest.quest_finish");
  EXPECT_EQ(Thrown([&] { support::Await(bank->ResolveGameEvent("ItemSound.quest_accept", {})); }),
            "DataError: Authored audio event is ambiguous in its source package");
}

class RemoteBank : public EngineFixture {
 protected:
  RemoteBank() {
    MakeFolders(folder);
    std::filesystem::copy(SampleBankFolder(), folder, std::filesystem::copy_options::recursive);
  }

  std::shared_ptr<AudioBank> Open() {
    // The pin is taken from the folder at the time of the call, so a manifest rewritten by a test
    // is accepted at the next Open. The cache folder stays the same between calls.
    return Await(AudioBank::OpenRemote(*site.server.Origin().Resolve("audio/"), cache, PinOf(folder), {},
                                       PartialBanks::Refused, site.Downloads()));
  }

  support::ContentSite site;
  // Both paths are built from `site`, which therefore has to be declared first.
  const FilePath folder = site.tree / "audio", cache = site.storage / "bank";
};

TEST_F(RemoteBank, FetchesOnlyWhatIsAskedForAndOnlyOnce) {
  auto bank = Open();
  EXPECT_EQ(Thrown([&] { Await(bank->Resolve("Nowhere.x", {})); }),
            "KeyNotFoundError: Audio source shard is absent: Nowhere.x");
  // The second question about the same unknown id gets a different message. Neither reaches the
  // server, whose one request so far was for the manifest.
  EXPECT_EQ(Thrown([&] { Await(bank->Resolve("Nowhere.x", {})); }),
            "KeyNotFoundError: Audio event is absent: Nowhere.x");
  EXPECT_EQ(site.server.Count(), 1);
  EXPECT_FALSE(bank->TryGetKnownGameEvent("harbour"));
  const AudioBankClip tune = Await(bank->Load(Await(bank->ResolveGameEvent("harbour", {}))->id, {}));
  const AudioBankClip click = Await(bank->Load(ClickId, {}));
  EXPECT_TRUE(tune.streaming);
  EXPECT_FALSE(click.streaming);
  EXPECT_TRUE(bank->TryGetKnownGameEvent("harbour"));
  // Four requests more than before: a shard and a track for each of the two sounds.
  EXPECT_EQ(site.server.Count(), 5);

  bank->Dispose();
  EXPECT_FALSE(bank->TryGetKnownGameEvent("harbour"));
  EXPECT_THROW(Await(bank->Resolve(ClickId, {})), DisposedError);
  // The clip belongs to its holder and outlives the bank that loaded it.
  EXPECT_EQ(click.clip->name, ClickId);

  // Only the damaged manifest is fetched again, and no track is hashed again.
  WriteFileSafely(cache / (PinOf(folder).sha256 + ".json"), "{}");
  const std::int64_t verified = BankMetadataStats::audioTrackVerifies;
  Await(Open()->Load(ClickId, {}));
  EXPECT_EQ(site.server.Count(), 6);
  EXPECT_EQ(BankMetadataStats::audioTrackVerifies, verified);
}

TEST_F(RemoteBank, WhatIsNotAsItWasPinnedIsRefusedAndTriedAgainLater) {
  // The fault strikes once. The next Open succeeds, so a refused file is not kept as the answer;
  // the same is shown for a shard below.
  site.server.Misbehave("manifest", support::faults::WrongSize(1), 1);
  EXPECT_EQ(Thrown([&] { Open(); }), "DataError: Audio metadata exceeds limit");
  const auto bank = Open();
  site.server.Misbehave("packages/", support::faults::WrongHash(), 1);
  EXPECT_EQ(Thrown([&] { Await(bank->ResolveGameEvent(ClickId, {})); }), "DataError: UI blob SHA-256 differs");
  const DeliveredFile blob = Await(bank->ResolveGameEvent(ClickId, {}))->blob;

  // The length stays the same and only the content differs, so the size check can't notice it. The
  // local bank still opens, because a track is hashed when it is loaded.
  WriteFileSafely(folder / blob.path, Bytes(blob.bytes));
  const auto local = Await(AudioBank::OpenLocal(folder, PinOf(folder), {}));
  EXPECT_EQ(Thrown([&] { Await(local->Load(ClickId, {})); }), "DataError: Local audio track SHA-256 differs");
}

TEST_F(RemoteBank, ATrackMustBeWhatItsRecordSays) {
  AudioBankFile file = *Await(Open()->Resolve(ClickId, {}));
  const auto load = [&](AudioBank::Decoding decoding) {
    // Writes a flat manifest with this one track, whose byte total must equal the size of its
    // blob. Changes to `file` add up from one call to the next.
    WriteFileSafely(folder / "manifest.json",
                    ToJson(AudioBankManifest{1, {1, 1, true}, HashA, 0, file.blob.bytes, {file}, {}}));
    return Thrown([&] { Await(Open()->Load(ClickId, {}, decoding)); });
  };
  // Zero stands for an unknown length. Such a track may be streamed, but not decoded whole into
  // memory.
  file.durationSeconds = 0;
  EXPECT_EQ(load(AudioBank::Decoding::AsFits), "");
  EXPECT_EQ(load(AudioBank::Decoding::Whole), "DataError: Unknown/large audio duration requires disk streaming");
  file.sampleRate = 44'100;
  EXPECT_EQ(load(AudioBank::Decoding::AsFits), "DataError: Decoded audio clip format differs from manifest");
}

TEST_F(RemoteBank, APointerCountsOnlyOverHttpsAndWhenItsBankAgrees) {
  const auto bank = Open();
  const std::string name = bank->Version() + ".json";
  CopyFile(folder / "manifest.json", folder / name);
  // The pointer repeats the coverage and the pin of the manifest it leads to, and the two are
  // compared after the manifest is read.
  AudioBankPointer pointer{3, bank->Coverage(), PinOf(folder)};
  pointer.manifest.path = "audio/" + name;
  const auto discover = [&](Uri origin) {
    WriteFileSafely(folder.parent_path() / "audio-bank.json", ToJson(pointer));
    return Thrown(
        [&] { Await(AudioBank::DiscoverRemote(origin, cache, {}, PartialBanks::Allowed, site.Downloads())); });
  };
  EXPECT_EQ(discover(site.server.Origin()), "");
  EXPECT_EQ(discover(*site.server.Origin().Resolve("http://127.0.0.1/")),
            "ArgumentError: HTTPS audio bank directory required");
  // Partial banks are allowed in this call, so it is the disagreement that is refused, not the
  // incomplete coverage.
  pointer.coverage.complete = false;
  EXPECT_EQ(discover(site.server.Origin()), "DataError: Audio bank pointer differs from pinned manifest");
  pointer.schemaVersion = 1;
  EXPECT_EQ(discover(site.server.Origin()), "DataError: Invalid audio bank pointer layout");
}

// Clip 0 is the empty name and stands for no sound, and animations are counted from 1. The refusal
// cases below replace pieces of this exact text, so a change of its spacing or order can leave a
// replacement without effect.
const std::string Table = R"({"schema_version":1,"clips":["","a"],"profiles":[{}],
  "skills":[{"id":1001,"level":1},{"id":1002,"level":7,"sub":3}],
  "characters":[{"name":"MElf","anim":9},{"name":"felf"}],"npcs":[{"id":4,"anim":1},{"id":5}],"weapons":[{"id":6},{"id":7}],
  "animations":[{"sequences":[{"name":"death","events":[{"time":1.01,"volume":1,"clip":1}]}]}]})";

TEST(AudioBindings, LookUpsFallBackAndNeverLeaveTheirTables) {
  const GameAudioBindings bindings(Table);
  // Skill 1001 has only level 1 and serves level 7 as well. The entry of 1002 is for sub 3 and
  // doesn't serve sub 0.
  EXPECT_TRUE(bindings.ForSkill(1001, 7, 0));
  EXPECT_FALSE(bindings.ForSkill(1002, 7, 0));
  EXPECT_EQ(Concat(bindings.Clip(0), bindings.Clip(1), bindings.Clip(2)), "a");
  EXPECT_THAT(bindings.AnimationSounds(bindings.NPC(4), "Death"), SizeIs(1));
  ASSERT_TRUE(bindings.Character("melf"));
  // The character's animation 9 lies past the single entry of the list and gives no sounds instead
  // of an error.
  EXPECT_THAT(bindings.AnimationSounds(bindings.Character("melf"), "death"), SizeIs(0));
  EXPECT_EQ(GameAudioBindings::FormIndex("MElf"), 4);
}

TEST(AudioBindings, ABrokenTableIsRefused) {
  // Each replacement leaves valid JSON and breaks one rule. Without profiles, for example, a skill
  // has nothing to refer to, and an event may lie at 1.01 but not at 1.02.
  const std::tuple<const char*, const char*, std::string> cases[] = {
      {"version\":1", "version\":2", "Bounded gameplay audio metadata required"},
      {"[{}]", "[]", "Duplicate/invalid skill sound binding"},
      {R"(1002,"level":7,"sub":3)", R"(1001,"level":1)", "Duplicate/invalid skill sound binding"},
      {":5}", ":4}", "Duplicate NPC sound binding"},
      {":7}]", ":6}]", "Duplicate weapon sound binding"},
      {"felf", "melf", "Duplicate character sound binding"},
      {"events", "others", "Invalid animation sound sequence"},
      {"1.01", "1.02", "Invalid animation sound event"},
      {"clip\":1", "clip\":2", "Invalid animation sound event"},
      {"anim\":1", "anim\":2", "Invalid NPC animation sound binding"}};
  for (const auto& [what, with, message] : cases)
    EXPECT_EQ(Thrown([&] { GameAudioBindings{Replace(Table, what, with)}; }), "DataError: " + message);
}

}  // namespace
}  // namespace orvessa
