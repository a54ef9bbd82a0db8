/*
 * Follows a chunk streamer through updates, cancellation, failure and closing by comparing a diary
 * of loads, publications and releases. The streamer calls Load, which notes the request and hands
 * out an open task; Finish completes it with a lease that writes to the diary when it is published
 * and when it is destroyed. Entries therefore show the order of events across requests.
 */
#include <gmock/gmock.h>

#include "support/await.h"
#include "world/streaming/region_chunk_streamer.h"

namespace orvessa {
namespace {

using support::Await;
using support::Thrown;
using testing::ElementsAre;
using testing::IsEmpty;
using Lease = RegionChunkStreamer::Lease;

// Loads end when the test says so. The diary has "?id" for a load, "+id" for a publication and "-id" for a release.
class ChunkStreamerTest : public testing::Test {
 protected:
  struct Chunk final : StreamLease {
    Chunk(ChunkStreamerTest& test, std::string id) : test(test), id(std::move(id)) {}
    ~Chunk() override { test.diary.push_back("-" + id); }
    void Publish() override {
      test.diary.push_back("+" + id);
      if (test.onPublish) test.onPublish();
    }
    ChunkStreamerTest& test;
    std::string id;
  };

  Task<Lease> Load(const std::string& id, const CancelToken& token) {
    diary.push_back("?" + id);
    tokens[id] = token;
    // A repeated load of the same chunk replaces the settled source, so a retry can be finished
    // anew.
    return loads.insert_or_assign(id, TaskSource<Lease>()).first->second.Task();
  }
  // The load must have been asked for and not yet finished: the entry is taken out, and without
  // one there is no mapped value to use.
  void Finish(const std::string& id) { loads.extract(id).mapped().SetResult(std::make_unique<Chunk>(*this, id)); }
  // An entry from earlier in the test also satisfies this, which is why MakeResident clears the
  // diary.
  void WaitFor(const std::string& entry) {
    MainThread::RunUntil([&] { return std::ranges::count(diary, entry) > 0; });
  }
  // Takes at most three chunks, since a fourth load would not have begun when Finish is called for
  // it.
  void MakeResident(const ChunkIds& ids) {
    const Task<> update = streamer.Update(ids, {});
    for (const std::string& id : ids) Finish(id);
    Await(update);
    diary.clear();
  }
  RegionChunkStreamer::Loader Loader() { return std::bind_front(&ChunkStreamerTest::Load, this); }

  std::vector<std::string> diary;
  std::map<std::string, TaskSource<Lease>> loads;
  std::map<std::string, CancelToken> tokens;
  std::function<void()> onPublish;
  // Declared last so that it is destroyed first: its leases still write to the diary as they go.
  // "floor" is kept when a request leaves it out, but is not loaded on its own account.
  RegionChunkStreamer streamer{Loader(), [] { return ChunkIds{"floor"}; }};
};

TEST_F(ChunkStreamerTest, ReleasesFirstAndThenLoadsThreeAtATime) {
  MakeResident({"floor", "old", "kept"});
  std::vector<int> progress;
  const Task<> update =
      streamer.Update({"kept", "d", "c", "b", "a"}, {}, [&](int ready, int) { progress.push_back(ready); });
  WaitFor("?b");
  // The loads follow the order of the request, and "a" waits for a free place. "floor" stays
  // although it was not asked for.
  EXPECT_THAT(diary, ElementsAre("-old", "?d", "?c", "?b"));
  Finish("c");
  WaitFor("?a");
  for (const char* id : {"a", "b", "d"}) Finish(id);
  Await(update);
  EXPECT_THAT(streamer.Resident(), ElementsAre("a", "b", "c", "d", "floor", "kept"));
  // "kept" counts as ready from the start, and the other four bring it to five; "floor" is not
  // part of the count.
  EXPECT_THAT(progress, ElementsAre(1, 2, 3, 4, 5));
}

TEST_F(ChunkStreamerTest, ANewerRequestTakesOverWhatItNeedsAndWaitsForTheRestToGo) {
  const Task<> first = streamer.Update({"both", "first"}, {});
  const Task<> second = streamer.Update({"both", "second"}, {});
  EXPECT_EQ(Thrown([&] { Await(first); }), "CancelledError: Obsolete region request");
  EXPECT_TRUE(tokens["first"].IsCancelled());
  EXPECT_FALSE(tokens["both"].IsCancelled());
  Finish("first");  // too late to notice the cancellation
  // Two of the three places were taken, so "second" could have started earlier. It waits until the
  // cancelled load has ended and its lease is released unpublished.
  WaitFor("?second");
  Finish("both");
  Finish("second");
  Await(second);
  // "both" is asked for once: the second request took over the running load.
  EXPECT_THAT(diary, ElementsAre("?both", "?first", "-first", "?second", "+both", "+second"));
}

TEST_F(ChunkStreamerTest, LoadsOutliveAnInterruptionButNotTheirLifetime) {
  const CancelSource pass, host;
  // The first token ends the waiting alone, while the last one governs the loads. That is why "a"
  // runs on after the pass is cancelled and the next request can join it.
  const Task<> first = streamer.Update({"a"}, pass.Token(), {}, host.Token());
  pass.Cancel();
  EXPECT_THROW(Await(first), CancelledError);
  EXPECT_FALSE(tokens["a"].IsCancelled());

  const Task<> second = streamer.Update({"a"}, host.Token());
  host.Cancel();
  EXPECT_THROW(Await(second), CancelledError);
  Finish("a");
  WaitFor("-a");
  EXPECT_THAT(diary, ElementsAre("?a", "-a"));
}

TEST_F(ChunkStreamerTest, AFailedChunkEndsTheRequestAndIsTriedAgainByTheNext) {
  const Task<> first = streamer.Update({"bad", "worse", "good"}, {});
  loads["bad"].SetError(std::make_exception_ptr(IoError("gone")));
  EXPECT_EQ(Thrown([&] { Await(first); }), "IoError: gone");
  // The request is already over, so this error reaches nobody; the load merely stops counting,
  // which leaves "good".
  loads["worse"].SetError(std::make_exception_ptr(IoError("unseen")));
  MainThread::RunUntil([&] { return streamer.LoadingCount() == 1; });

  const Task<> second = streamer.Update({"bad", "worse", "good"}, {});
  for (const char* id : {"bad", "worse", "good"}) Finish(id);
  Await(second);
  EXPECT_EQ(streamer.ResidentCount(), 3);
  // "good" was still running and is taken over, while the two that failed are loaded again.
  EXPECT_EQ(std::ranges::count(diary, "?good"), 1);
}

TEST_F(ChunkStreamerTest, ClosedFromInsideItLosesNothing) {
  MakeResident({"old"});
  // Set after "old" is resident, or its own publication would close the streamer.
  onPublish = [&] { streamer.Close(); };
  const Task<> update = streamer.Update({"old", "a", "b"}, {});
  Finish("a");
  EXPECT_THROW(Await(update), CancelledError);
  Finish("b");
  WaitFor("-b");
  // Closing releases "old" and the lease being published. "b" is still under way and is released
  // on arrival, without a publication.
  EXPECT_THAT(diary, ElementsAre("?a", "?b", "+a", "-old", "-a", "-b"));
  EXPECT_THAT(streamer.Resident(), IsEmpty());
  EXPECT_THROW(Await(streamer.Update({}, {})), DisposedError);
}

TEST_F(ChunkStreamerTest, WhileOthersRunSixLoadsItStillGetsOne) {
  // The limit is shared between streamers: with six loads running, this one gets a single load
  // where it could otherwise start both.
  RegionChunkStreamer one(Loader()), two(Loader());
  one.Update({"1", "2", "3"}, {}).Ignore();
  two.Update({"4", "5", "6"}, {}).Ignore();
  streamer.Update({"a", "b"}, {}).Ignore();
  EXPECT_EQ(streamer.LoadingCount(), 1);
}

TEST_F(ChunkStreamerTest, ABadRequestLeavesTheRunningOneAlone) {
  const Task<> update = streamer.Update({"a"}, {});
  // The check comes before the change of request, so the load of "a" is not cancelled.
  EXPECT_EQ(Thrown([&] { Await(streamer.Update({"b", "b"}, {})); }), "ArgumentError: Duplicate requested chunk");
  EXPECT_EQ(Thrown([&] { Await(streamer.Update({" "}, {})); }), "ArgumentError: Chunk identity required");
  Finish("a");
  Await(update);
}

}  // namespace
}  // namespace orvessa
