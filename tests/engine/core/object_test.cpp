/*
 * Checks who keeps an object alive and what is left when it is gone. An Owned destroys its object,
 * a Ref merely watches it and turns false, and the engine destroys what remains when it ends.
 * Making an object and calling Destroy() are refused away from the main thread.
 */
#include "engine/scene/object.h"

#include <gmock/gmock.h>

#include <map>
#include <thread>
#include <unordered_map>

#include "engine/scene/object_table.h"
#include "engine/scene/scene_object.h"
#include "support/engine/engine_fixture.h"

namespace engine {
namespace {

struct Thing : Object {
  explicit Thing(std::string name = "thing") : Object(std::move(name)) {}
  void Dispose() override { part.Reset(); }

  Owned<Thing> part;
};

using Objects = EngineFixture;

TEST_F(Objects, DeadKeysAreStillFoundAndErasedAndNeverLeadToWhoTookTheirSlot) {
  Owned<Thing> first = MakeOwned<Thing>(), second = MakeOwned<Thing>();
  const Ref<Thing> a = first, b = second;
  std::map<Ref<Thing>, int> ordered{{b, 2}, {a, 1}};
  std::unordered_map<Ref<Object>, int> hashed{{a, 1}, {b, 2}};
  first.Reset();
  Destroy(second);
  Step();
  // These may take the slots of the two dead objects; a and b must not come to mean them.
  const Owned<Thing> successor = MakeOwned<Thing>(), another = MakeOwned<Thing>();

  EXPECT_FALSE(a || b || second);
  EXPECT_THROW(a->name.clear(), DisposedError);
  EXPECT_NE(a, b);
  EXPECT_EQ(ordered.begin()->second, 1);
  EXPECT_EQ(ordered.erase(b) + hashed.erase(a), 2u);
  EXPECT_EQ(hashed.at(b), 2);
  // Its object is gone already, so this must not destroy the one that may now have the slot.
  second.Reset();
  EXPECT_TRUE(successor && another);
}

TEST_F(Objects, AnOwnedThatIsDroppedOnAnotherThreadIsDestroyedOnTheMainThread) {
  Owned<Thing> owned = MakeOwned<Thing>();
  const Ref<Thing> watched = owned;
  std::thread([&] {
    // Dropping an Owned is allowed here, but the destruction waits for the next Step() on the main
    // thread.
    owned.Reset();
    EXPECT_THROW(MakeOwned<Thing>(), InvalidOperationError);
    EXPECT_THROW(Destroy(watched), InvalidOperationError);
  }).join();
  EXPECT_TRUE(watched);
  Step();
  EXPECT_FALSE(watched);
}

TEST_F(Objects, AConstructorThatThrowsLeavesNothing) {
  struct Failing : Thing {
    // Throws after the constructors of Object and Thing have run, so the count of live objects has
    // to be brought back from there.
    Failing() { throw DataError("no"); }
  };
  const int before = LiveObjectCount();
  EXPECT_THROW(MakeOwned<Failing>(), DataError);
  EXPECT_EQ(LiveObjectCount(), before);
}

TEST(EngineEnd, DestroysEverythingAndNamesWhatWasForgotten) {
  Owned<Thing> outliving;
  {
    const Engine engine({.graphics = Graphics::None});
    SceneObject::Create("in the scene");
    Owned<Thing> part = MakeOwned<Thing>("part");
    outliving = MakeOwned<Thing>("outliving");
    // The part goes with its owner through Dispose(), so just the owner is reported. Release()
    // gives up ownership without destroying, which leaves that object for the engine to report.
    outliving->part = std::move(part);
    MakeOwned<Thing>("released").Release();
  }
  EXPECT_FALSE(outliving);
  EXPECT_EQ(LiveObjectCount(), 0);
  EXPECT_THAT(ObjectTable::Forgotten(),
              testing::ElementsAre(testing::HasSubstr("outliving"), testing::HasSubstr("released")));
}

}  // namespace
}  // namespace engine
