/*
 * Tests three parts of the bundle code: the index that checks a catalog and orders bundles by
 * dependency, the policy for prepared names and texture sizes, and the manager that keeps loaded
 * resources within a budget. The manager tests control loading through a gate and record the order
 * in which resources are destroyed.
 */
#include <gmock/gmock.h>

#include "models/bundles/mobile_preparation_policy.h"
#include "models/bundles/mobile_resource_manager.h"
#include "models/bundles/mobile_visual_index.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using support::Await;
using testing::ElementsAre;
using Catalog = MobileVisualCatalog;

MobileVisualBundle Row(const std::string& id, std::vector<std::string> needs = {}) {
  return {id, "actors", {id + ".bundle", support::HashOf(AsBytes(id)), 10}, 10, std::move(needs)};
}

// "c" is listed before the bundles it needs, and nothing needs "aside".
const Catalog Good{1,
                   "Android",
                   "astc",
                   "1.0.0",
                   {Row("c", {"b", "a"}), Row("b"), Row("a"), Row("aside")},
                   {{"wolf", "c", "assets/wolf.ovm"}}};

TEST(VisualIndex, OrdersBundlesAndRefusesBrokenGraphs) {
  // Dependencies come before the bundle that needs them, and the unrelated "aside" is left out.
  EXPECT_THAT(MobileVisualIndex(Good).Closure("c"), ElementsAre("a", "b", "c"));
  // Adds length - 1 bundles on top of "a", so chain(65) is x64 down to x1 and then "a": 65
  // bundles, the deepest graph accepted.
  const auto chain = [](int length) {
    return [=](Catalog& c) {
      for (int i = 1; i < length; ++i) c.bundles.push_back(Row(Concat("x", i), {i == 1 ? "a" : Concat("x", i - 1)}));
    };
  };
  support::ExpectRefusals<Catalog>(
      Good, [](const Catalog& c) { MobileVisualIndex{c}; },
      {{[](Catalog& c) { c.visuals.clear(); }, "Invalid mobile visual catalog"},
       {[](Catalog& c) { c.bundles[1].id = "a"; }, "Invalid mobile bundle"},
       {[](Catalog& c) { c.bundles[1].dependencies.reset(); }, "Invalid mobile bundle"},
       {[](Catalog& c) { c.bundles[1].file.path = "A.bundle"; }, "Duplicated bundle payload"},
       {[](Catalog& c) { c.bundles[1] = Row("b", {"a", "a"}); }, "Invalid bundle dependency"},
       {[](Catalog& c) { c.bundles[1] = Row("b", {"c"}); }, "Cyclic bundle dependency"},
       {chain(65), ""},
       {chain(66), "Bundle dependency graph is too deep"},
       {[](Catalog& c) { c.visuals[0].asset = "assets/../wolf.ovm"; }, "Invalid mobile visual"},
       {[](Catalog& c) { c.visuals.push_back(c.visuals[0]); }, "Duplicate mobile visual"},
       {[](Catalog& c) { c.visuals[0].lod = 1; }, "LOD has no base visual"}});
}

TEST(PreparationPolicy, NamesAndSizes) {
  using Policy = MobilePreparationPolicy;
  EXPECT_EQ(Policy::TextureSize(512, 5, 256), std::pair(256, 2));
  EXPECT_EQ(Policy::TextureSize(1000, 3, 64), std::pair(64, 1));
  EXPECT_EQ(Policy::TextureSize(30, 10, 64), std::pair(30, 10));
  for (const char* name : {"com7", "Aux", "..", "a/b", "я"}) EXPECT_FALSE(Policy::Name(name, 64)) << name;
  // "com10" passes where "com7" does not: Windows reserves COM1 to COM9 as device names.
  MobilePreparationRecipe recipe{1, std::string(64, 'a'), "etc2", "com10", {{"wolf"}}};
  Policy::Validate(recipe);
  recipe.models.push_back({"WOLF"});
  EXPECT_THROW(Policy::Validate(recipe), DataError);
}

// The size of each resource is the length of its name.
class Resources : public testing::Test {
 protected:
  struct Resource {
    ~Resource() { released->push_back(name); }
    std::string name;
    std::vector<std::string>* released;
  };

  Task<std::unique_ptr<Resource>> Load(std::string key, CancelToken token) {
    lastToken = token;
    // The lambda captures nothing and takes its values as parameters, because those live on in the
    // coroutine while the lambda itself is gone after the call.
    return [](Task<> turn, std::unique_ptr<Resource> made) -> Task<std::unique_ptr<Resource>> {
      co_await turn;
      co_return made;
    }(gate, std::unique_ptr<Resource>(new Resource{key, &released}));
  }

  // Declared before manager, so it still exists when the manager's resources are destroyed.
  std::vector<std::string> released;
  Task<> gate = Task<>::Done();
  CancelToken lastToken;
  MobileResourceManager<Resource> manager{4, [](const std::string& key) { return key.size(); },
                                          std::bind_front(&Resources::Load, this)};
};

TEST_F(Resources, IdleOnesMakeRoomAndHeldOnesNever) {
  auto first = Await(manager.AcquireAsync("aa"));
  Await(manager.PrepareAsync("bb"));
  // Five bytes can never fit into four, so nothing is evicted in vain.
  EXPECT_THROW(Await(manager.AcquireAsync("large")), ResourceBudgetExceededException);
  EXPECT_THAT(released, ElementsAre());
  first.Dispose();
  EXPECT_THROW(first.Value(), DisposedError);
  auto third = Await(manager.AcquireAsync("cc"));
  EXPECT_THAT(released, ElementsAre("bb")) << "it was let go before the other";
  // The held "cc" takes 2 of 4, so 3 more would not fit even without the idle "aa".
  EXPECT_THROW(Await(manager.AcquireAsync("ddd")), ResourceBudgetExceededException);
  manager.Dispose();
  EXPECT_EQ(third.Value()->name, "cc");
  third.Dispose();
  EXPECT_THAT(released, ElementsAre("bb", "aa", "cc"));
  EXPECT_EQ(manager.ReservedBytes(), 0);
}

TEST_F(Resources, ALoadIsSharedAndAbandonedWithItsLastWaiter) {
  TaskSource<> slow;
  gate = slow.Task();
  CancelSource one, other;
  auto first = manager.AcquireAsync("a", one.Token()), second = manager.AcquireAsync("a", other.Token());
  EXPECT_EQ(std::pair(manager.Loads(), manager.Hits()), std::pair(1L, 1L));
  one.Cancel();
  EXPECT_THROW(Await(std::move(first)), CancelledError);
  EXPECT_FALSE(lastToken.IsCancelled());
  other.Cancel();
  EXPECT_THROW(Await(std::move(second)), CancelledError);
  EXPECT_TRUE(lastToken.IsCancelled());
  // One byte would fit the budget, but the abandoned load has not ended yet and its key cannot be
  // acquired until it has.
  EXPECT_THROW(Await(manager.AcquireAsync("a")), ResourceBudgetExceededException);
  slow.SetResult();
  MainThread::RunUntil([&] { return manager.Count() == 0; });
  EXPECT_THAT(released, ElementsAre("a"));

  gate = Task<>::Failed(std::make_exception_ptr(IoError("lost")));
  EXPECT_EQ(support::Thrown([&] { Await(manager.AcquireAsync("a")); }), "IoError: lost");
  EXPECT_EQ(manager.ReservedBytes(), 0);
}

}  // namespace
}  // namespace orvessa
