/*
 * Drives a prefetch of chunk files with downloads that arrive or fail when the test says so. The
 * fixture starts the batch with two downloads at a time and one waiter for each chunk before a
 * test body runs, so the tests only settle downloads and look at who was woken.
 */
#include <gtest/gtest.h>

#include <map>

#include "support/await.h"
#include "world/streaming/world_chunk_file_prefetch.h"

namespace orvessa {
namespace {

using support::Await;

// The chunks "one" and "two" share a file, and "one" names a file twice.
class ChunkFilePrefetchTest : public testing::Test {
 protected:
  struct Download {
    TaskSource<> arrival;
    std::atomic<int> asked = 0;
  };

  WorldChunkFilePrefetch::File File(const std::string& name) {
    // The reference stays valid while more files are added, because a map does not move its
    // elements.
    return {name, 10, [&download = downloads[name]](CancelToken token) {
              ++download.asked;
              return download.arrival.Task().Until(token);
            }};
  }
  void Arrive(std::initializer_list<const char*> names) {
    for (const char* name : names) downloads.at(name).arrival.SetResult();
  }

  // Must precede the prefetch, whose initialiser fills it through File; the tasks in turn need the
  // prefetch.
  std::map<std::string, Download> downloads;
  const std::shared_ptr<WorldChunkFilePrefetch> prefetch = std::make_shared<WorldChunkFilePrefetch>(
      std::vector<WorldChunkFilePrefetch::Chunk>{{"one", {File("a"), File("shared"), File("a")}},
                                                 {"two", {File("shared"), File("b")}}},
      CancelToken());
  const Task<> batch = prefetch->Run(2), one = prefetch->WhenReady("one", {}), two = prefetch->WhenReady("two", {});
};

TEST_F(ChunkFilePrefetchTest, AChunkWaitsForItsOwnFilesOnly) {
  EXPECT_TRUE(prefetch->WhenReady("stranger", {}).IsCompleted());
  Arrive({"a", "shared"});
  Await(one);
  EXPECT_FALSE(two.IsCompleted());
  Arrive({"b"});
  Await(batch);
  Await(two);
  // Five mentions are three different files of 10 bytes, and a file is asked for once however
  // often it is named.
  EXPECT_EQ(prefetch->TotalBytes(), 30);
  for (const auto& [name, download] : downloads) EXPECT_EQ(download.asked, 1) << name;
}

TEST_F(ChunkFilePrefetchTest, TheFirstFailureStopsTheRestAndIsWhatTheWaitersHear) {
  downloads.at("a").arrival.SetError(std::make_exception_ptr(IoError("gone")));
  // "two" does not use the file "a" but still hears its error, as the failure ends the batch as a
  // whole.
  for (const Task<>& task : {batch, one, two}) EXPECT_EQ(support::Thrown([&] { Await(task); }), "IoError: gone");
  // "a" and "shared" held both places, so "b" had not begun.
  EXPECT_EQ(downloads.at("b").asked, 0);
}

TEST_F(ChunkFilePrefetchTest, ReleasedItLetsEverybodyGoAhead) {
  prefetch->Release();
  Await(one);
  Await(two);
  EXPECT_THROW(Await(batch), CancelledError);
}

}  // namespace
}  // namespace orvessa
