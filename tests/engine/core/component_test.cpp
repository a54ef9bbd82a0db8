/*
 * Puts components on scene objects, runs engine frames and compares the callbacks they got with an
 * expected string. Witnesses append to one shared diary, which Heard() hands over and empties, so
 * an expectation covers what came since the last one. An action left in `on` changes the scene
 * from inside a callback. Starts and updates need a Step(), while creating, enabling, disabling
 * and destroying are heard at once.
 */
#include "engine/scene/component.h"

#include <gmock/gmock.h>

#include <map>

#include "engine/scene/scene.h"
#include "support/allocations.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"

namespace engine {
namespace {

/// Records its callbacks in the diary, and then runs what `on` has for them.
struct Witness : Component {
  Witness(std::shared_ptr<std::string> diary, std::string label) : diary(std::move(diary)) { name = std::move(label); }

  void OnCreate() override { Note("create"); }
  void OnEnable() override { Note("enable"); }
  void OnStart() override { Note("start"); }
  void OnUpdate() override { Note("update"); }
  void OnLateUpdate() override { Note("late"); }
  void OnDisable() override { Note("disable"); }
  void OnDestroy() override { Note("destroy"); }

  void Note(const std::string& callback) {
    *diary += name + "." + callback + " ";
    // extract() takes the action out of the map before it runs, so it runs once and stays alive in
    // `once` even if it destroys this witness.
    if (auto once = on.extract(callback)) once.mapped()();
  }

  std::shared_ptr<std::string> diary;
  std::map<std::string, std::function<void()>> on;
};

struct EarlyWitness : Witness {
  using Witness::Witness;
  // A lower Order goes first in a pass: -10 puts this one ahead of a plain Witness.
  static constexpr int Order = -10;
};

class Components : public EngineFixture {
 protected:
  template <class T = Witness>
  T& Watch(SceneObject& object, std::string label) {
    return object.Add<T>(diary, std::move(label));
  }
  std::string Heard() { return std::exchange(*diary, {}); }

  // Shared with the witnesses, because the engine in the base class outlives this member.
  std::shared_ptr<std::string> diary = std::make_shared<std::string>();
  SceneObject& parent = SceneObject::Create("parent");
  SceneObject& child = SceneObject::Create("child", &parent);
};

TEST_F(Components, CallbacksComeInTheirOrder) {
  parent.SetActive(false);
  Witness& c = Watch(child, "c");
  Watch(parent, "p");
  Step();
  EXPECT_EQ(Heard(), "c.create p.create ");
  parent.SetActive(true);
  EXPECT_EQ(Heard(), "p.enable c.enable ");
  Step(2);
  // c starts and updates first because it was added first, although enabling went from the parent
  // down. Each start comes right before that component's first update, and the second frame has
  // none.
  EXPECT_EQ(Heard(), "c.start c.update p.start p.update c.late p.late c.update p.update c.late p.late ");

  SceneObject& shelf = SceneObject::Create("shelf");
  shelf.SetActive(false);
  child.SetParent(&shelf);
  child.SetParent(&parent);
  c.SetEnabled(false);
  Step();
  c.SetEnabled(true);
  Step();
  EXPECT_EQ(Heard(), "c.disable c.enable c.disable p.update p.late c.enable c.update p.update c.late p.late ");

  const Ref<SceneObject> watched = child;
  // While OnDestroy runs, the object and its parent's components can still be reached.
  c.on["destroy"] = [&] { EXPECT_TRUE(watched && watched->Parent()->Find<Witness>()); };
  Watch(shelf, "never");
  Destroy(parent);
  Destroy(shelf);
  EXPECT_EQ(Heard(), "never.create p.disable c.disable p.destroy c.destroy never.destroy ");
  EXPECT_FALSE(watched);
  EXPECT_TRUE(engine.scene.Roots().empty());
}

TEST_F(Components, WhatBeginsToRunJoinsTheNextPassAtThePlaceOfItsOrder) {
  Watch(parent, "old").on["update"] = [&] { Watch<EarlyWitness>(child, "new"); };
  Heard();
  Step();
  // new appears during the update pass, when the place for Order -10 is already past, so it starts
  // in this frame and first updates in the next. The late pass has yet to begin and takes it in
  // before old.
  EXPECT_EQ(Heard(), "old.start old.update new.create new.enable new.start new.late old.late ");
  Step();
  EXPECT_EQ(Heard(), "new.update old.update new.late old.late ");
}

TEST_F(Components, OneThatDisablesItselfInOnCreateNeverRuns) {
  struct Shy : Witness {
    using Witness::Witness;
    void OnCreate() override { SetEnabled(false); }
  };
  Watch<Shy>(parent, "shy");
  Step();
  EXPECT_EQ(Heard(), "");
}

TEST_F(Components, TheyMayDestroyThemselvesTheirNeighboursAndTheirParents) {
  SceneObject& other = SceneObject::Create("other");
  Witness& c = Watch(child, "c");
  Watch(other, "o");
  Watch(parent, "p");
  Step();
  Heard();
  c.on["update"] = [&] { Destroy(child); };
  // Runs inside Destroy(child), which runs inside c's update: o and p are taken down in between,
  // and the repeated Destroy(child) adds no second callback.
  c.on["destroy"] = [&] {
    Destroy(other);
    Destroy(parent);
    Destroy(child);
  };
  Step();
  EXPECT_EQ(Heard(), "c.update c.disable c.destroy o.disable o.destroy p.disable p.destroy ");
  EXPECT_TRUE(engine.scene.Roots().empty());
}

TEST_F(Components, OneThatIsDestroyedAloneLeavesItsObject) {
  Destroy(Watch(parent, "p"));
  Step();
  EXPECT_EQ(Heard(), "p.create p.enable p.disable p.destroy ");
  EXPECT_EQ(parent.Find<Witness>(), nullptr);
}

TEST_F(Components, WhatACallbackThrowsIsLoggedAndStopsNobody) {
  const support::LogLines log;
  Witness& bad = Watch(parent, "bad");
  // Each copy throws once, as Note() removes it: one error from the update and one from the
  // destruction make the two "broken" lines at the end.
  bad.on["update"] = bad.on["destroy"] = [] { throw DataError("broken"); };
  Watch(child, "good");
  Step();
  EXPECT_THAT(Heard(), testing::EndsWith("bad.update good.start good.update bad.late good.late "));
  EXPECT_EQ(log.Count("Witness on 'parent'"), 1);
  Destroy(parent);
  EXPECT_EQ(Heard(), "bad.disable good.disable bad.destroy good.destroy ");
  EXPECT_EQ(log.Count("broken"), 2);
}

TEST_F(Components, TheirCoroutinesEndBeforeOnDestroy) {
  struct Waiter : Witness {
    using Witness::Witness;
    Task<> WaitThreeFrames() {
      const AtExit leave([this] { Note("unwound"); });
      for (int i = 0; i < 3; ++i) co_await NextFrame();
      Note("waited");
    }
  };
  const Task<> task = Watch<Waiter>(parent, "w").WaitThreeFrames();
  Step();
  Heard();
  Destroy(parent);
  // Three more frames would bring the loop to "waited" if the coroutine were still alive.
  Step(3);
  EXPECT_EQ(Heard(), "w.disable w.unwound w.destroy ");
  EXPECT_TRUE(ErrorAs<CancelledError>(task.Error()));
}

TEST_F(Components, AFrameInWhichThingsOnlyMoveAllocatesNothing) {
  struct Mover : Component {
    void OnStart() override { speed = 2; }
    void OnUpdate() override { Owner().SetPosition(Owner().Position() + Vec3(speed)); }
    float speed = 0;
  };
  child.Add<Mover>();
  // The first two frames may allocate and are not counted. They also move the child: five updates
  // of 2 make the 10 below.
  Step(2);
  const support::Allocations allocations;
  Step(3);
  EXPECT_EQ(allocations.Count(), 0);
  EXPECT_EQ(child.Position(), Vec3(10));
}

}  // namespace
}  // namespace engine
