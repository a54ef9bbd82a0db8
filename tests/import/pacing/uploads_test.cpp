/*
 * Drives three limits on bringing textures in: a scheduler that spreads uploads over frames by
 * urgency and bytes, a queue that admits image reads by slots and reserved bytes, and a cache in
 * which callers of one key share a texture. The fixture keeps what the tests steer by: loads that
 * they complete or fail by hand, the boosts handed to those loads, and the order in which uploads
 * arrived. Tests start work, step frames or cancel, and then compare the order, the counters and
 * the number of live objects.
 */
#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "import/astc/world_texture_cache.h"
#include "import/pacing/astc_image_read_queue.h"
#include "import/pacing/world_import_budget.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

using Scheduler = TextureUploadScheduler;
using testing::ElementsAre;

constexpr std::int64_t MiB = 1 << 20;

class Uploads : public EngineFixture {
 protected:
  Uploads() { engine.device.facts.memoryMb = 3072; }

  // Uploads a texture of 1 MiB, and adds its number to `arrived` when it is there.
  Task<> Send(int number, int priority, CancelToken token = {}) {
    // A smaller value is more urgent: 20'000 arrives before 30'000 in the first test although it
    // was sent later.
    const auto boost = std::make_shared<WorldLoadBoost>(priority);
    // The buffer must match the picture at 4 bytes a pixel: 512 * 512 * 4 is 1 MiB.
    return Note(Scheduler::Upload({.width = 512, .height = 512}, RentBuffer(MiB), boost, token), number, &arrived);
  }
  // The task is taken by value so that the coroutine's frame owns it while it is suspended. A
  // failed or cancelled upload throws out of co_await, so its number is never added.
  static Task<> Note(Task<Owned<Texture>> upload, int number, std::vector<int>* arrived) {
    co_await std::move(upload);
    arrived->push_back(number);
  }

  // A load of the shared cache that the test ends by hand.
  WorldTextureCache::Load ByHand() {
    // Each call adds one entry to both vectors, so the size of `loads` tells how often the cache
    // really started a load.
    return [this](SharedBoost boost, CancelToken token) {
      boosts.push_back(boost);
      return loads.emplace_back().Task().Until(token);
    };
  }

  const TextureOptions small{.name = "small", .width = 2, .height = 2};
  std::vector<int> arrived;
  std::vector<TaskSource<Owned<Texture>>> loads;
  std::vector<SharedBoost> boosts;
};

TEST_F(Uploads, TheMostUrgentIsFirstAndWhoFailsOrLeavesHoldsUpNobody) {
  CancelSource dropped;
  // Sent in the reverse order of urgency, so the order 2, 3 cannot come from the order of sending.
  const Task<> far = Send(3, 30'000), near = Send(2, 20'000), leaving = Send(1, 10'000, dropped.Token());
  const TextureOptions impossible{.width = 1, .height = 1, .levels = 2};
  // Its boost of 0 puts it ahead of the others, so its failure comes while they still wait. The
  // error arrives through the task, not from this call.
  auto failing = Scheduler::Upload(impossible, RentBuffer(8), std::make_shared<WorldLoadBoost>(0), {});
  dropped.Cancel();
  Await(far);
  EXPECT_THAT(arrived, ElementsAre(2, 3));
  EXPECT_THROW(Await(std::move(failing)), ArgumentError);
  EXPECT_THROW(Await(leaving), CancelledError);
}

TEST_F(Uploads, AFrameTakesWhatItsBytesAllow) {
  for (int i = 0; i < 8; ++i) Send(i, 0).Detach();
  Step();
  // Twice 2 MiB is 4 MiB, which is room for four of the eight textures of 1 MiB.
  EXPECT_LE(arrived.size(), 4u) << "a backlog doubles 2 MiB";
  StepUntil([] { return Scheduler::Pending() == 0; });
  EXPECT_EQ(arrived.size(), 8u);
}

TEST_F(Uploads, ALargeTextureGoesInSlicesAndACancelFreesItAtOnce) {
  const TextureOptions large{.name = "large", .width = 2048, .height = 2048};
  Step();
  const int before = LiveObjectCount();
  CancelSource wanted;
  auto upload = Scheduler::Upload(large, RentBuffer(16 * MiB), nullptr, wanted.Token());
  Step(2);
  ASSERT_FALSE(upload.IsCompleted());
  EXPECT_EQ(LiveObjectCount(), before + 1);
  wanted.Cancel();
  // No frame is stepped after the cancel, so the texture must be freed within Cancel itself.
  EXPECT_EQ(LiveObjectCount(), before);
  EXPECT_THROW(Await(std::move(upload)), CancelledError);
  EXPECT_EQ(Await(Scheduler::Upload(large, RentBuffer(16 * MiB), nullptr, {}))->Width(), 2048);
  EXPECT_EQ(Scheduler::Pending(), 0);
  // 2048 * 2048 * 4 is 16 MiB. A buffer of another size is refused by the call itself, before
  // there is a task.
  EXPECT_THROW((void)Scheduler::Upload(large, RentBuffer(15 * MiB), nullptr, {}), ArgumentError);
}

TEST_F(Uploads, ImagesWaitForSlotsAndBytesInTurn) {
  using Counts = ASTCImageReadQueue::Counts;
  std::vector<TaskSource<PooledBuffer>> reads;
  std::vector<Task<Owned<Texture>>> images;
  std::vector<CancelSource> wanted(10);
  for (int i = 0; i < 10; ++i) {
    const auto read = [&](CancelToken token) { return reads.emplace_back().Task().Until(token); };
    // The first image reserves 40 MiB. The second does not fit beside it, and it keeps its turn,
    // so the eight images of one byte wait too.
    images.push_back(ASTCImageReadQueue::Run(i < 2 ? 40 * MiB : 1, read, small, std::make_shared<WorldLoadBoost>(0),
                                             wanted[i].Token()));
  }
  Step(2);
  EXPECT_EQ(ASTCImageReadQueue::State(), (Counts{1, 8, 40 * MiB, 40 * MiB}))
      << "the small ones stand behind the second";
  wanted[1].Cancel();
  // With the second gone, seven small reads join the first and fill eight slots, which reserves 40
  // MiB + 7. The last small image still waits.
  StepUntil([&] { return reads.size() == 8; });
  EXPECT_EQ(ASTCImageReadQueue::State().reservedBytes, 40 * MiB + 7);

  reads[0].SetResult(RentBuffer(16));
  EXPECT_TRUE(Await(std::move(images[0])));
  // The second image left before its read began, so reads[1] belongs to images[2].
  reads[1].SetError(std::make_exception_ptr(DataError("bad")));
  EXPECT_THROW(Await(std::move(images[2])), DataError);
  for (const CancelSource& source : wanted) source.Cancel();
  // The last field is a peak and does not fall when the reservations are given back.
  StepUntil([] { return ASTCImageReadQueue::State() == Counts{0, 0, 0, 40 * MiB + 7}; });
}

TEST_F(Uploads, OneTextureServesAllAndGoesWithItsLastLease) {
  auto far = WorldTextureCache::Acquire("key", 3000, ByHand(), {}),
       near = WorldTextureCache::Acquire("key", 0, ByHand(), {});
  ASSERT_EQ(loads.size(), 1u);
  // The load began at 3000, and the second caller made the shared boost as urgent as its own 0.
  EXPECT_EQ(boosts[0]->Value(), 0);
  std::exchange(loads, {})[0].SetResult(Texture::Create(small));
  auto first = Await(std::move(far)), second = Await(std::move(near));
  auto third = Await(WorldTextureCache::Acquire("key", 0, ByHand(), {}));
  // This reference does not keep the texture alive: it turns false once the last lease is
  // released.
  const Ref<Texture> texture = first.Texture();
  EXPECT_TRUE(texture == second.Texture() && texture == third.Texture() && WorldTextureCache::IsShared(texture));
  EXPECT_EQ(std::tuple(WorldTextureCache::Count(), WorldTextureCache::Uploads(), WorldTextureCache::Hits()),
            std::tuple(1, 1, 1));
  EXPECT_EQ(WorldTextureCache::Count(WorldTextureCache::Store::Actors), 0);
  first.Release();
  third.Release();
  EXPECT_TRUE(texture);
  second.Release();
  EXPECT_FALSE(texture);
  EXPECT_EQ(WorldTextureCache::Count(), 0);
}

TEST_F(Uploads, WhoWaitsLoadsAgainAfterACancelButSharesAFailure) {
  CancelSource leaves;
  auto first = WorldTextureCache::Acquire("key", 0, ByHand(), leaves.Token());
  auto second = WorldTextureCache::Acquire("key", 0, ByHand(), {}),
       third = WorldTextureCache::Acquire("key", 0, ByHand(), {});
  leaves.Cancel();
  EXPECT_THROW(Await(std::move(first)), CancelledError);
  // The cancelled caller had started the load. Those who still wait are not cancelled with it: one
  // new load starts for both.
  StepUntil([&] { return loads.size() == 2; });
  loads[1].SetError(std::make_exception_ptr(DataError("bad")));
  EXPECT_THROW(Await(std::move(second)), DataError);
  EXPECT_THROW(Await(std::move(third)), DataError);
  EXPECT_EQ(loads.size(), 2u);
  EXPECT_EQ(WorldTextureCache::Count(), 0);
}

}  // namespace
}  // namespace orvessa
