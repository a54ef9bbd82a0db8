/*
 * Plays frames of a streamed world and checks which chunks are loaded, where a player may stand
 * and how failures show. A test usually enters a place, which brings the floor there, and then
 * runs frames in which the world follows the player and loads the rest of the view. The numbers
 * rest on one grid: regions are 327.68 m wide and hold eight by eight chunks of 40.96 m. Going
 * west, x falls and region numbers rise, but chunk columns count from the western edge, so x =
 * -300 is in column 0 of world-20-18.
 */
#include <future>
#include <random>

#include "engine/device/device.h"
#include "engine/device/memory.h"
#include "engine/render/frame/stage.h"
#include "import/pacing/world_import_budget.h"
#include "measure/memory_pressure.h"
#include "support/await.h"
#include "world/packs/region_pack_world.h"
#include "world_fixture.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
namespace faults = support::faults;

using WorldStreamingTest = WorldFixture;

// ---- Opening

TEST_F(WorldStreamingTest, OpensOnTheFloorAloneAndFillsTheViewInPlay) {
  // The opening ends as soon as the one chunk underfoot is there. Until the host clears
  // networkWorldPreparing, the prepared ground can be read, but NetworkGroundReady keeps the
  // player from being released onto it.
  Await(Open(Middle));
  EXPECT_THAT(Main().streamer->Resident(), ElementsAre("c4_3"));
  EXPECT_EQ(world->TryPreparedNetworkGround(Middle + Vec3(0, 0.2f, 0)), Middle);
  EXPECT_FALSE(world->NetworkGroundReady(Middle));
  host.networkWorldPreparing = false;
  EXPECT_EQ(world->NetworkGroundReady(Middle), Middle);
  EXPECT_FALSE(world->NetworkGroundReady(AtBorder));

  // Settling alone would not prove that holes in the view are reported, so the test first waits
  // for one to show and then for it to be gone. The status text adds both regions: 64 chunks at
  // home and 23 next door make 87.
  PlayUntil([] { return LoadingSituation::Now().viewHoles; });
  Settle();
  EXPECT_EQ(Main().ResidentCount(), 64);
  EXPECT_FALSE(LoadingSituation::Now().viewHoles);
  // The neighbour's chunks within 288 m are loaded, too: far more than one pass brings.
  EXPECT_EQ(world->stream.neighbours.at(West)->ResidentCount(), 23);
  EXPECT_THAT(world->status.DescribeStreaming(), StartsWith("Мир: частей 87 · не хватает 0 из 64 · строится 0"));
  EXPECT_THAT(log.All(LogLevel::Warning), Each(Not(HasSubstr("[OVWorld]"))));
}

TEST_F(WorldStreamingTest, APlaceThatCannotBeEnteredSaysWhyAndLeavesNothingLoaded) {
  // Region numbers follow from the position: x = -200,000 lies 610 whole sides west of zero, and
  // 20 + 610 gives 630, while x = 100 falls one region short of 20. The third place is in
  // world-20-12, which exists but cannot be streamed.
  const std::pair<Vec3, std::string> cases[] = {
      {{100, 0, 100}, "Область 19_18 отсутствует в текущем каталоге карт"},
      {{-200'000, 0, 0}, "Область 630_18 отсутствует в текущем каталоге карт"},
      {{-100, 0, -1800}, "Для игрового мира требуется карта с потоковой загрузкой"},
  };
  for (const auto& [place, text] : cases) {
    // Each case starts from a world that is open, so the empty list of roots below also shows that
    // the failed opening has closed the former world.
    Enter(FarAway);
    EXPECT_TRUE(world->NetworkRegionChanged(place));
    EXPECT_FALSE(world->NetworkGroundReady(place));
    EXPECT_THAT(Thrown([&] { Await(Open(place)); }), HasSubstr(text));
    EXPECT_THAT(world->LoadedRoots(), IsEmpty());
    EXPECT_FALSE(world->stream.Opening());
  }
}

TEST_F(WorldStreamingTest, AShortTeleportUsesWhatIsThere) {
  Enter(Middle);
  // Keeping the old picture visible and reusing the world are separate questions: the first can be
  // answered yes while the ground at the target is still missing, the second needs that ground.
  EXPECT_TRUE(world->CanKeepPublishedNetworkWorldVisible(AtBorder));
  EXPECT_FALSE(world->TryReusePublishedNetworkWorld(AtBorder));  // its ground has not come yet
  Settle();
  EXPECT_FALSE(world->CanKeepPublishedNetworkWorldVisible(Beyond));
  ASSERT_TRUE(world->TryReusePublishedNetworkWorld(AtBorder));
  EXPECT_EQ(world->TryPreparedNetworkGround(AtBorder), AtBorder);

  // The root is taken while the region is still a neighbour. Finding the same object as the main
  // root after the teleport proves that the region was taken over and not loaded a second time.
  const Ref<SceneObject> west = world->stream.neighbours.at(West)->root;
  Enter(Beyond);
  EXPECT_EQ(Main().root, west);
}

TEST_F(WorldStreamingTest, TeleportsLeaveNothingBehind) {
  const auto thereAndBack = [&] {
    for (const Vec3& place : {FarAway, AtBorder}) {
      Enter(place);
      PlayUntil([&] { return world->status.Sum().loading > 1; });  // the next teleport interrupts these loads
    }
    Close();
    return LiveObjectCount();
  };
  // The first round supplies the count to compare with, so objects that outlive a round by design
  // do not matter; growth in a later round would be a leak. Close must have waited for the
  // teardown before the objects are counted.
  const int objects = thereAndBack();
  for (int i = 0; i < 3; ++i) EXPECT_EQ(thereAndBack(), objects);
  EXPECT_THAT(WorldSurfaceChunk::Active(), IsEmpty());
  EXPECT_THAT(log.All(LogLevel::Warning), Each(Not(HasSubstr("[OVWorld]"))));
}

// ---- Walking

TEST_F(WorldStreamingTest, OneWalksAcrossTheBorderAndBackWithoutWaiting) {
  Enter(AtBorder);
  Settle();
  int unloadings = 0;
  const Subscription watch = world->RegionUnloading.Subscribe([&] { ++unloadings; });
  const Ref<SceneObject> home = Main().root;
  // Zero frames of waiting means that the ground of the neighbour was ready before the player came
  // to it. On the way back the old root must still be there, without any unloading in between.
  EXPECT_EQ(WalkTo(Beyond), 0);
  EXPECT_EQ(Main().job, West);
  EXPECT_EQ(WalkTo(AtBorder), 0);
  EXPECT_EQ(Main().root, home);
  EXPECT_EQ(unloadings, 0);
}

TEST_F(WorldStreamingTest, WhoTurnsBackJustBeyondTheBorderStillSeesTheRegion) {
  Enter(AtBorder);
  Settle();
  const int resident = Main().ResidentCount();
  int fewest = resident;
  // The border is at x = -327.68, so the player stands 1.32 m beyond it while the next step leads
  // back inside. The log is cleared because passes built during Enter and Settle would otherwise
  // end the loop at once.
  player = {-329, 0, 150};
  log.Clear();
  PlayUntil([&] {
    world->RequestNetworkStreamCoverage(player, {-326, 0, 150});
    // The count is taken in every frame, as chunks that were dropped and loaded again would not
    // show in a single look at the end.
    fewest = std::min(fewest, Main().ResidentCount());
    return log.Count("OVWorldTiming pass built") > 0;
  });
  EXPECT_EQ(fewest, resident);
}

TEST_F(WorldStreamingTest, WhoIsFasterThanTheLoadingWaitsOnGround) {
  // With this little memory the walk of 490 m may outrun the loading. The frames of waiting are
  // therefore not checked here, but WalkTo still demands ground under the player in every frame.
  engine.device.facts.memoryMb = 2048;
  Enter(Middle);
  WalkTo({-640, 0, 150});
  WalkTo({-20, 0, 300});
  Settle();
  EXPECT_EQ(Main().job, Home);
  EXPECT_THAT(log.All(LogLevel::Warning), Each(Not(HasSubstr("[OVWorld]"))));
}

TEST_F(WorldStreamingTest, ANinthNeighbourOfChunksPushesOutTheFarthestButNeverWhereOneSteps) {
  Enter(AtBorder);
  Settle();
  NeighbourRegions& neighbours = world->neighbours;
  // Puts a region into the table of neighbours without loading anything, so the limit can be
  // tested by count alone. A region with a pack is told apart by its pack pointer.
  const auto open = [&](const std::string& job, bool pack) {
    const SharedRegion region = world->stream.neighbours[job] = world->stream.CreateRegion(job, job);
    if (pack) region->pack = region->root->Add<RegionPackWorld>();
    return region;
  };
  for (int i = 0; i < 8; ++i) open(Concat("pack", i), true);
  // The western region is already one neighbour of chunks. The loop asks while there are one to
  // seven of them and gets a place each time; afterwards there are eight, and the eight packs have
  // not counted.
  for (int i = 0; i < 7; ++i) {
    EXPECT_TRUE(neighbours.MakeAdjacentNetworkSlot("new", player, false)) << "packs take no place";
    open(Concat("x", i), false);
  }
  const SharedRegion west = world->stream.FindNeighbour(West);
  // The last argument decides what happens when the places are full: with false the request is
  // refused and nothing is closed, with true the farthest neighbour makes room.
  EXPECT_FALSE(neighbours.MakeAdjacentNetworkSlot("new", player, false)) << "the eye gains nothing by it";
  EXPECT_TRUE(neighbours.MakeAdjacentNetworkSlot("new", player, true));
  EXPECT_TRUE(!world->stream.FindNeighbour("x0") && !west->closed);

  // All neighbours are equally far from there, so the first one is closed.
  open("x0", false);
  // Beyond lies in the western region, so a step towards it protects that region although it would
  // be the first to go. Once the coverage is reset, the same request closes it.
  world->stream.coverage = CoverageStep{player, Beyond};
  EXPECT_TRUE(neighbours.MakeAdjacentNetworkSlot("new", FarAway, true));
  EXPECT_FALSE(west->closed);
  open("x0", false);
  world->stream.coverage.reset();
  EXPECT_TRUE(neighbours.MakeAdjacentNetworkSlot("new", FarAway, true));
  EXPECT_TRUE(west->closed);
}

TEST_F(WorldStreamingTest, TheEdgeOfTheWorldIsNamed) {
  Enter({-1, 0, 150});
  // The step from x = -1 to x = 1 leaves the land to the east, where no region is published. That
  // is told to the player as a status and does not count as a failure of the stream, so no retry
  // is started.
  world->RequestNetworkStreamCoverage(player, {1, 0, 150});
  EXPECT_EQ(host.status,
            "Область 19_18 ещё не подготовлена в этом выпуске. Можно вернуться на загруженную территорию.");
  EXPECT_FALSE(world->NetworkStreamFailed());
  EXPECT_FALSE(world->HoldRegionCrossing({1, 0, 150}));
  // A step of 8.01 m is refused as an argument error, as is a target that is not a number. Callers
  // must therefore split longer ways, as WalkTo does with its stride.
  EXPECT_THROW(world->RequestNetworkStreamCoverage(player, player + Vec3(0, 0, 8.01f)), ArgumentError);
  EXPECT_THROW(world->RequestNetworkStreamCoverage(player, Vec3(NAN)), ArgumentError);
}

TEST_F(WorldStreamingTest, ACrackIsBridgedAndAHoleKeepsTheServersHeight) {
  Enter({-20, 0, 20});
  // Both this place and the entry point are in chunk c7_0, the only one loaded so far, so its
  // ground can be judged without waiting for others.
  EXPECT_EQ(world->TryGround({-30, 0.2f, 20}), 0);
  const Vec3 hole(-5, 0.7f, 20);
  EXPECT_FALSE(world->TryGround(hole));
  // In the hole no ground is found, yet the place is accepted with the height of 0.7 that was
  // passed in. At z = 39 the border at 40.96 is less than 2 m away, so the answer must wait for
  // the chunk behind it.
  EXPECT_EQ(world->NetworkGroundReady(hole), hole);
  EXPECT_FALSE(world->NetworkGroundReady({-5, 0.7f, 39}));  // the next chunk might carry him, and is not there yet
  // The server's figures are hundredths of a metre, with x turned round and the height last: (-20,
  // 9, 20) becomes 2000/2000/900. At a height of 9 no exact ground matches, but the column below
  // still finds the one at 0.
  EXPECT_EQ(world->DescribeNetworkGround({-20, 9, 20}),
            "server=2000/2000/900 job=world-20-18 primary=world-20-18 exact=none columnBelow=0 chunks=1/1 settled=True "
            "loading=False preparing=False paused=False failed=False pending=False");
  // Such positions must not be taken for a hole, or the server's height would be handed back as
  // ground.
  for (const Vec3& nowhere : {Vec3(NAN), Vec3(-20, INFINITY, 20), Vec3(-20, 1e30f, 20), Vec3(1e30f)})
    EXPECT_FALSE(world->NetworkGroundReady(nowhere));

  // The result for a place is remembered only until the ground there changes.
  const Vec3 next(-50, 0, 20);
  // x = -50 is in c6_0, beside the entered chunk and not loaded yet. The missing ground is asked
  // for on purpose before it arrives, so that a remembered answer would spoil the second check.
  EXPECT_FALSE(world->TryGround(next));
  Settle();
  EXPECT_EQ(world->TryGround(next), 0);
}

TEST_F(WorldStreamingTest, ARayFindsTheGroundOfANeighbourToo) {
  Enter(AtBorder);
  Settle();
  // The ray drops 0.6 m for each metre of its length, so from a height of 30 it meets the ground
  // after 50 m, and 0.8 × 50 = 40 m further west, at x = -340. That is beyond the border, and the
  // limits of 51 and 49 m lie on either side of the hit.
  const Ray west{AtBorder + Vec3(0, 30, 0), {-0.8f, -0.6f, 0}};
  ASSERT_TRUE(world->TryWorldPoint(west, 51));
  EXPECT_NEAR(world->TryWorldPoint(west, 51)->x, -340, 0.01);
  EXPECT_FALSE(world->TryWorldPoint(west, 49));
}

// ---- Memory

TEST_F(WorldStreamingTest, EachTierKeepsItsBudgetAndTheNearestChunks) {
  // This is 0.68 m from the border, so the chunks nearest to the player belong to two regions that
  // have to share one budget.
  Enter({-327, 0, 160});
  for (const auto& [megabytes, limit] : {std::pair{3072, 48}, {6144, 96}}) {
    engine.device.facts.memoryMb = megabytes;
    PlayUntil([&] {
      // Chunks that are still loading count against the limit as well, for they would exceed it
      // once they arrive. A failure ends the loop, since the limit might then never be reached
      // exactly.
      EXPECT_LE(world->status.Sum().resident + world->status.Sum().loading, limit);
      return world->status.Sum().resident == limit || HasFailure();
    });
    Settle();
    EXPECT_EQ(world->status.Sum().resident, limit);
    for (const Vec3& way : {Vec3(90, 0, 0), Vec3(-90, 0, 0), Vec3(0, 0, 90), Vec3(0, 0, -90)})
      EXPECT_TRUE(world->TryGround(player + way)) << megabytes << ": " << way.x << ' ' << way.z;
  }
}

TEST_F(WorldStreamingTest, UnpackedTexturesTakeAQuarterOfTheMemoryAtMost) {
  constexpr int UnpackedTo = 10;
  Enter(Middle);
  for (const int gigabytes : {4, 6, 8, 12, 16, 64}) {
    engine.device.facts.memoryMb = gigabytes << 10;
    Stage::Current().unpacksAstc = false;
    const ResidencyLimits packed = world->interest.NetworkViewLimits();
    Stage::Current().unpacksAstc = true;
    const ResidencyLimits unpacked = world->interest.NetworkViewLimits();
    // A shift by 28 gives a quarter of the gigabytes in bytes. For 4 GB that is 1,073,741,824, so
    // with a tenfold growth the files may take at most 107,374,182 bytes. The number of chunks
    // must not depend on unpacking.
    EXPECT_LE(unpacked.fileBytes * UnpackedTo, std::int64_t{gigabytes} << 28) << gigabytes;
    EXPECT_EQ(unpacked.chunks, packed.chunks);
  }
}

TEST_F(WorldStreamingTest, ShortOfMemoryItShrinksForAWhileAndKeepsTheFloor) {
  Enter(Middle);
  Settle();
  const int all = world->status.Sum().resident;
  // More than 64 means that chunks of a neighbour are resident too, so the shrinking below has
  // something to take away.
  EXPECT_GT(all, 64);
  MemoryPressure::Trim().Raise();
  PlayUntil([&] {
    // This is checked in every frame of the shrinking, because the chunk underfoot must not be
    // given up even for a moment.
    EXPECT_TRUE(world->NetworkGroundReady(player));
    return world->status.Sum().resident <= 24;
  });
  // Time has to pass before the view may grow again; after that, play alone brings back exactly
  // the former number of chunks.
  Step(1, 31);
  PlayUntil([&] { return world->status.Sum().resident == all; });
}

TEST_F(WorldStreamingTest, FilesBeyondTheBudgetAreFetchedAheadOfNeed) {
  engine.device.facts.memoryMb = 2048;
  Enter(AtBorder);
  // Chunk c0_3 is at the far edge of the western region, more than 310 m from the player. Its file
  // is requested although the budget leaves no room for its ground, as the next check shows.
  PlayUntil([&] { return site.server.Count(BlobOf(West, "c0_3")) > 0; });
  EXPECT_FALSE(world->TryGround({-640, 0, 150}));
}

TEST_F(WorldStreamingTest, ADevelopersListHidesWhatIsFarAndUnseen) {
  site.folder.Write("storage/dev-visibility/world-20-18.json",
                    R"({"schema_version":1,"chunks":[{"id":"c4_3","visible":["c0_0"]}]})");
  Enter(Middle);
  Settle();
  // From c4_3 the list names just c0_0. The adjoining c5_3 stays although it is not listed, while
  // c7_7 is both far and unlisted and is left out.
  EXPECT_TRUE(Main().streamer->HoldsAll({"c0_0", "c5_3"}));
  EXPECT_FALSE(Main().streamer->IsResident("c7_7"));
}

// ---- When something goes wrong

TEST_F(WorldStreamingTest, AFloorThatDoesNotComeStopsThePlayerAndIsTriedAgainLessAndLessOften) {
  // The player enters on c4_3, so the opening succeeds without this chunk. It ends at x = -163.84,
  // and from x = -162 it is 1.84 m away, which makes it part of the floor that play depends on.
  site.server.Misbehave(BlobOf(Home, "c3_3"), faults::Status(404));
  Enter(Middle);
  player.x = -162;  // close to that chunk
  // The failure is held for 3 seconds and then for 6, and it clears itself when the next attempt
  // begins.
  for (const double wait : {3, 6}) {
    PlayUntil([&] { return world->NetworkStreamFailed(); });
    EXPECT_THAT(world->NetworkStreamFailure(), StartsWith("Не удалось загрузить ближайшую область: "));
    EXPECT_FALSE(world->NetworkGroundReady(player));
    const double failedAt = world->stream.Now();
    PlayUntil([&] { return !world->NetworkStreamFailed(); });
    EXPECT_NEAR(world->stream.Now() - failedAt, wait, 0.1);
  }
  PlayUntil([&] { return world->NetworkStreamFailed(); });
  site.server.Behave();
  // The third failure is not waited out: an explicit retry must work at once. The walk to x = -180
  // then leads onto the very chunk that was missing.
  world->RetryNetworkStreamCoverage(player, player);
  WalkTo({-180, 0, 150});
}

TEST_F(WorldStreamingTest, ADamagedChunkOfTheViewCostsOnlyItselfAndAPause) {
  site.server.Misbehave(BlobOf(Home, "c4_5"), faults::WrongHash());
  Enter(Middle);
  PlayUntil([&] { return log.Count("optional view retained current floor") > 0; });
  const double failedAt = world->stream.Now();
  // The pass that failed may still be pending when its message is logged. Waiting for it to end
  // first makes sure that the next wait sees a new pass, and so measures the pause between them.
  PlayUntil([&] { return !world->work.PassPending(); });
  PlayUntil([&] { return world->work.PassPending(); });
  EXPECT_GE(world->stream.Now() - failedAt, 2.9);
  EXPECT_FALSE(world->NetworkStreamFailed());
  EXPECT_EQ(log.Count("OVWorldTiming pass failed"), 0);

  WalkTo({-150, 0, 60});
  // All 64 chunks but the damaged one arrive. When the server recovers, the last one follows in
  // ordinary play, without a call to retry.
  PlayUntil([&] { return Main().ResidentCount() == 63; });
  site.server.Behave();
  PlayUntil([&] { return Main().streamer->IsResident("c4_5"); });
}

TEST_F(WorldStreamingTest, ANeighbourThatCannotBeHadFailsOnlyWhoWalksTowardsIt) {
  Enter(AtBorder);
  site.server.Misbehave(BlobOf(West, "c7_3"), faults::Nothing());
  // From x = -300 the chunk next door is merely part of the view, so its loss is logged and play
  // goes on.
  PlayUntil([&] { return log.Count("optional view retained") > 0; });
  EXPECT_FALSE(world->NetworkStreamFailed());
  player.x = -327;
  PlayUntil([&] {
    // The step from -327 to -329 crosses the border at -327.68 and turns the same chunk into a
    // need. The wish has to be repeated in each frame, as the controls would do.
    world->RequestNetworkStreamCoverage(player, player - Vec3(2, 0, 0));
    return world->NetworkStreamFailed();
  });
  EXPECT_THAT(world->NetworkStreamFailure(), StartsWith("Не удалось подготовить соседнюю область: "));
  site.server.Behave();
  WalkTo(Beyond);
}

TEST_F(WorldStreamingTest, AnOpeningThatHangsCanBeEndedInEveryWay) {
  site.server.Misbehave(BlobOf(Home, "c4_3"), faults::Stall());
  const auto hanging = [&](CancelToken token) {
    // Earlier requests are forgotten so that the count speaks of this opening alone. The task is
    // returned once its request has reached the server, which never completes the answer.
    site.server.ForgetRequests();
    Task<> opening = Open(Middle, token);
    StepUntil([&] { return site.server.Count(BlobOf(Home, "c4_3")) > 0; });
    return opening;
  };
  const CancelSource teleport;
  Task<> opening = hanging(teleport.Token());
  teleport.Cancel();
  EXPECT_THROW(Await(opening), CancelledError);

  opening = hanging({});
  // A newer opening replaces the hanging one, which must end as cancelled and must not disturb the
  // world that took its place.
  Enter(FarAway);
  EXPECT_THROW(Await(opening), CancelledError);
  EXPECT_TRUE(world->NetworkGroundReady(FarAway));

  opening = hanging({});
  Close();
  EXPECT_THROW(Await(opening), CancelledError);

  opening = hanging({});
  // This way comes last because it destroys the world. The opening must still finish, and the
  // global loading state must not be left set.
  world.reset();
  EXPECT_THROW(Await(opening), CancelledError);
  EXPECT_FALSE(LoadingSituation::Now().loadingBurst);
  EXPECT_THAT(log.All(LogLevel::Error), IsEmpty());
}

TEST_F(WorldStreamingTest, AnOpeningCanBeEndedWhileTheHeapIsCleared) {
  struct Clearing final : Memory {
    explicit Clearing(std::function<void()> meanwhile) : meanwhile(std::move(meanwhile)) {}
    std::optional<MemoryFigures> Figures() override { return std::nullopt; }
    // Posts the interruption to the main thread and blocks until it has run, so it must be called
    // from another thread or it would wait for itself. The wait also keeps the promise alive for
    // the posted lambda.
    void GiveBack() override {
      std::promise<void> done;
      MainThread::Post([&] {
        meanwhile();
        done.set_value();
      });
      done.get_future().wait();
    }
    const std::function<void()> meanwhile;
  };
  engine.device.memory = std::make_shared<Clearing>([this] { world->network.CloseNetworkWorld(); });
  EXPECT_THROW(Await(Open(Middle)), CancelledError);
  EXPECT_FALSE(world->stream.main);
}

TEST_F(WorldStreamingTest, APauseEndsTheLoadsAndTheyGoOnAfterIt) {
  Enter(AtBorder);
  PlayUntil([&] { return world->status.Sum().loading > 0; });
  world->pump.SetStreamingPaused(true);
  Settle();
  // The pause ends loads that were under way, and even the ground that Enter brought is not
  // offered as ready while it lasts.
  EXPECT_LT(Main().ResidentCount(), 9);
  EXPECT_FALSE(world->NetworkGroundReady(player));
  world->pump.SetStreamingPaused(false);
  PlayUntil([&] { return world->NetworkGroundReady(Middle) && world->NetworkGroundReady(Beyond); });
}

TEST_F(WorldStreamingTest, DevelopersPacksAreCopiedInAndClearedAway) {
  EXPECT_THAT(world->packs.ImportDevPacks(), StartsWith("nothing pushed to "));
  site.folder.Write("storage/dev-packs/maps/world-20-18/20-18/pack/region.ovr", "new");
  // This file is one folder too deep and must be passed over, which the count of one imported file
  // confirms.
  site.folder.Write("storage/dev-packs/maps/world-20-18/20-18/deeper/pack/region.ovr", "stray");
  const FilePath pack = world->stream.Session()->Root() / "maps/world-20-18/20-18/pack";
  MakeFolders(pack);
  // A mark left by the former pack would vouch for contents that have been replaced, so the import
  // has to remove it along with the old files.
  WriteFileSafely(pack / "region.ovr.verified", "of the old one");
  EXPECT_EQ(world->packs.ImportDevPacks(), "imported files=1 MB=0 regions: world-20-18");
  EXPECT_THAT(support::FilesIn(pack), ElementsAre("region.ovr"));
  EXPECT_EQ(world->packs.ClearDevPacks(), "removed packs=1");
  EXPECT_FALSE(InfoOf(pack));
}

// ---- Across many regions

class WideWorldTest : public WorldFixture {
 protected:
  WideWorldTest() : WorldFixture(Source::Delivered, WriteWideLand) {}

  int Packs() const {
    return int(
        std::ranges::count_if(world->stream.neighbours, [](const auto& each) { return bool(each.second->pack); }));
  }
};

TEST_F(WideWorldTest, ARestlessWalkerReachesEveryGoal) {
  constexpr float Side = 327.68f, Margin = 5, Stride = 5;
  // The fixed seed makes a failing walk repeatable, and the trace below names its start and its
  // goal.
  std::mt19937 random(39);
  // Picks a place at least 5 m inside the outer edges of the land. With two rows, z runs from 5 to
  // 2 × 327.68 - 5 = 650.36.
  const auto within = [&](int rows) {
    const auto along = [&](int regions) {
      return std::uniform_real_distribution(Margin, regions * Side - Margin)(random);
    };
    // Drawn in a statement of its own, since C++ leaves the order open in which the arguments of a
    // call are evaluated, and the places would then depend on the compiler.
    const float west = along(WideLandSide);
    return Vec3(-west, 0, along(rows));
  };
  constexpr int SoundRows = 2;  // a damaged pack can be walked into, but not entered
  Enter(within(SoundRows));
  for (int goal = 1; goal <= 30 && !HasFailure(); ++goal) {
    // Goals 9, 18 and 27 begin with a teleport, and 7, 14, 21 and 28 with a shortage of memory, so
    // both fall into the middle of earlier loading.
    if (goal % 9 == 0) Enter(within(SoundRows));
    if (goal % 7 == 0) MemoryPressure::Trim().Raise();
    const Vec3 to = within(WideLandSide);
    SCOPED_TRACE(Concat(goal, ": from ", player.x, ' ', player.z, " to ", to.x, ' ', to.z));
    WalkTo(to, Stride);
    // While walking there may be more packs for a time, but play has to bring them down to eight
    // again before the next goal.
    PlayUntil([&] { return Packs() <= 8; });
  }
  EXPECT_EQ(log.Count("The stream has failed"), 0);
}

// ---- Without a release

class PackagedWorldTest : public WorldFixture {
 protected:
  PackagedWorldTest() : WorldFixture(Source::Packaged) {}
};

TEST_F(PackagedWorldTest, IsFoundByItsBoundsAndStreamedByCount) {
  // The fixture has already loaded the locations, so they are taken away here to force the search
  // by bounds.
  host.content.worldLocations = nullptr;
  engine.device.facts.memoryMb = 2048;
  Enter(Beyond);
  EXPECT_EQ(Main().job, West);
  Settle();
  EXPECT_THAT(Main().ResidentCount(), testing::AllOf(testing::Gt(30), testing::Le(48)));
  EXPECT_TRUE(world->NetworkRegionChanged(AtBorder));
  // Without a release the other region is recognised, but it cannot be entered by walking.
  EXPECT_FALSE(world->TrySeamlessRegionCrossing(AtBorder));
}

TEST_F(PackagedWorldTest, AViewerGetsWhatItsCameraSees) {
  // This loads a region for viewing and not for network play, so the camera decides what is
  // resident: c4_7 lies ahead of c4_3, and c4_0 behind it.
  Await(world->loader.LoadRegion(Home, {}, {}));
  player = Middle;  // looking along +z
  Settle();
  EXPECT_TRUE(Main().streamer->IsResident("c4_7"));
  EXPECT_FALSE(Main().streamer->IsResident("c4_0"));

  world->network.UnloadRegion();
  // This is the region that the network world refuses to open because it cannot be streamed; a
  // viewer may load it all the same.
  Await(world->loader.LoadRegion("world-20-12", {}, {}));
  EXPECT_EQ(world->TryGround({-100, 0.1f, -1800}), 0);
}

}  // namespace
}  // namespace orvessa
