/*
 * Builds small trees of objects and checks poses, searches and cloning. `turned` has a place, a
 * quarter turn and a double size, so that local and world poses differ, and the tests put other
 * objects under it. Mark is found by searches but not cloned, while Link overrides CloneTo and
 * sends its references through the map.
 */
#include "engine/scene/scene_object.h"

#include <cmath>

#include "engine/scene/scene.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"
#include "support/log_lines.h"

namespace engine {
namespace {

struct Mark : Component {
  explicit Mark(std::string label) { name = std::move(label); }
};
struct SpecialMark : Mark {
  using Mark::Mark;
};

struct Link : Component {
  Component* CloneTo(SceneObject& target, const CloneMap& map) const override {
    auto& copy = target.Add<Link>();
    // The map turns references to what is inside the source into references to its copies, and
    // returns others unchanged.
    copy.objects = map(objects);
    copy.partner = map(partner);
    return &copy;
  }
  // Tells later whether the references were already filled in when the clone was enabled.
  void OnEnable() override { objectsWhenEnabled = objects.size(); }

  std::vector<Ref<SceneObject>> objects;
  Ref<Component> partner;
  std::size_t objectsWhenEnabled = 0;
};

template <class T>
std::string Names(const std::vector<T*>& found) {
  std::string names;
  for (const T* object : found) names += object->name + " ";
  return names;
}

class SceneObjects : public EngineFixture {
 protected:
  SceneObjects() { turned.SetLocal({{10, 0, 0}, Turn({0, 90, 0}), Vec3(2)}); }

  SceneObject& turned = SceneObject::Create("turned");
};

TEST_F(SceneObjects, AttachingDetachingAndCloningKeepThePoseThatIsAskedFor) {
  SceneObject& object = SceneObject::Create("object");
  object.SetLocalPosition({0, 0, 1});
  object.SetParent(&turned);
  // The local (0, 0, 1) is doubled to 2, the quarter turn sends it along x, and the parent adds
  // 10.
  EXPECT_TRUE(Near(object.Position(), {12, 0, 0}));
  EXPECT_TRUE(Near(object.Forward(), {1, 0, 0}));
  EXPECT_TRUE(Near(object.WorldScale(), Vec3(2)));

  const Mat4 attached = object.LocalToWorld();
  EXPECT_TRUE(NearPlace(object.Clone(nullptr, Keep::WorldPose).LocalToWorld(), attached));
  EXPECT_TRUE(Near(object.Clone().Position(), {0, 0, 1}));
  object.SetParent(nullptr, Keep::WorldPose);
  EXPECT_TRUE(NearPlace(Place(object.Local()), attached));
  // The local pose is now the former world pose, so (12, 0, 0) is doubled to 24, turned to -z and
  // moved by 10 along x.
  EXPECT_TRUE(Near(object.Clone(&turned).Position(), {10, 0, -24}));
  object.SetParent(&turned, Keep::WorldPose);
  EXPECT_TRUE(NearPlace(Place(object.Local()), Place({.position = {0, 0, 1}})));
  object.SetParent(nullptr);
  EXPECT_TRUE(Near(object.Position(), {0, 0, 1}));
}

TEST_F(SceneObjects, TheWorldPoseSurvivesAMirroringParent) {
  // One negative factor mirrors, but all have the same size: unequal ones above a turned child
  // could shear it, which no pose can express.
  turned.SetLocalScale({-2, 2, 2});
  SceneObject& object = SceneObject::Create("object");
  object.SetLocal({{1, 2, 3}, Turn({10, 45, 0}), {1, 2, 3}});
  const Mat4 before = object.LocalToWorld();
  for (SceneObject* parent : {&turned, static_cast<SceneObject*>(nullptr)}) {
    object.SetParent(parent, Keep::WorldPose);
    EXPECT_TRUE(NearPlace(object.LocalToWorld(), before));
  }
}

TEST_F(SceneObjects, WhatStandsBelowFollowsEveryMoveAbove) {
  SceneObject& leaf = SceneObject::Create("leaf", &SceneObject::Create("branch", &turned));
  leaf.SetPosition({1, 2, 3});
  leaf.SetRotation(Turn({30, 0, 0}));
  EXPECT_TRUE(Near(Angles(leaf.Rotation()), {30, 0, 0}));
  for (const float height : {5.f, 7.f}) {
    // Moving the object two levels up must change the revision, also in the second round, after
    // the pose has been read.
    const std::uint32_t revision = leaf.PoseRevision();
    turned.SetLocalPosition({10, height, 0});
    EXPECT_TRUE(Near(MovePoint(leaf.WorldToLocal(), {1, 2 + height, 3}), Vec3(0)));
    EXPECT_NE(leaf.PoseRevision(), revision);
  }
}

TEST_F(SceneObjects, WhatCannotBeIsRefused) {
  const support::LogLines log;
  const Pose before = turned.Local();
  turned.SetLocalPosition({NAN, 0, 0});
  turned.SetLocalScale({1, INFINITY, 1});
  turned.SetLocalRotation(Quat(NAN, 0, 0, 0));
  EXPECT_EQ(turned.Local(), before);
  // Three refused values leave one line in the log.
  EXPECT_EQ(log.Count("not finite"), 1);

  // A parent below its own child would close a circle. The child made here stays, so 0 is a valid
  // index below and 1 is not.
  EXPECT_THROW(turned.SetParent(&SceneObject::Create("child", &turned)), ArgumentError);
  EXPECT_THROW(turned.SetLayer(32), ArgumentError);
  EXPECT_THROW(turned.Child(1), ArgumentError);
}

TEST_F(SceneObjects, SearchesGoDepthFirstAndSkipInactiveObjectsOnRequest) {
  SceneObject& b = SceneObject::Create("b", &turned);
  SceneObject& a = SceneObject::Create("a", &turned);
  SceneObject& below = SceneObject::Create("below", &a);
  // b was made first; this puts a before it. `below` then becomes inactive together with a.
  a.SetIndex(0);
  a.SetActive(false);
  b.Add<Mark>("b1");
  b.Add<SpecialMark>("b2");
  below.Add<SpecialMark>("below");
  turned.Add<Mark>("top");

  std::vector<Mark*> marks;
  turned.Collect(marks, Include::Everything);
  EXPECT_EQ(Names(marks), "top below b1 b2 ");
  // Collect() replaces what the vector held: the four marks from before are not in the result.
  engine.scene.Collect(marks, Include::ActiveOnly);
  EXPECT_EQ(Names(marks), "top b1 b2 ");
  std::vector<SceneObject*> objects;
  turned.Collect(objects, Include::Everything);
  EXPECT_EQ(Names(objects), "turned a below b ");
  EXPECT_EQ(turned.FindBelow<SpecialMark>(Include::Everything)->name, "below");
  EXPECT_EQ(turned.FindBelow<SpecialMark>(Include::ActiveOnly)->name, "b2");
  // Find() looks at the object's own components alone, unlike FindBelow() and FindAbove().
  EXPECT_EQ(turned.Find<SpecialMark>(), nullptr);
  EXPECT_EQ(a.FindAbove<Mark>()->name, "top");
  EXPECT_EQ(turned.AtPath("a/below"), &below);
  EXPECT_EQ(turned.AtPath("below"), nullptr);
  EXPECT_EQ(b.Index(), 1);
}

TEST_F(SceneObjects, ReferencesInsideTheSourceLeadIntoTheClone) {
  SceneObject& source = SceneObject::Create("source");
  SceneObject& bone = SceneObject::Create("bone", &source);
  bone.SetLayer(7);
  auto& first = source.Add<Link>();
  bone.Add<Mark>("not copied");
  bone.Add<Link>().SetEnabled(false);
  auto& last = bone.Add<Link>();
  first.objects = {bone, turned};
  first.partner = last;
  // The two point at each other, so whichever is copied first refers to a component that has no
  // copy yet.
  last.partner = first;
  source.SetActive(false);

  // The clone goes below a part of its own source and must not be copied into itself: the cloned
  // bone has no child.
  SceneObject& clone = source.Clone(&bone);
  EXPECT_FALSE(clone.IsActive());
  ASSERT_EQ(clone.ChildCount(), 1);
  SceneObject& clonedBone = clone.Child(0);
  EXPECT_EQ(clonedBone.ChildCount(), 0);
  EXPECT_EQ(clonedBone.Layer(), 7);
  const Link& link = *clone.Find<Link>();
  EXPECT_EQ(link.objects, (std::vector<Ref<SceneObject>>{clonedBone, turned}));
  ASSERT_EQ(clonedBone.Components().size(), 2u);
  EXPECT_FALSE(clonedBone.Components()[0]->IsEnabled());
  EXPECT_EQ(link.partner.Get(), clonedBone.Components()[1]);
  EXPECT_EQ(RefAs<Link>(link.partner)->partner.Get(), &link);

  // With an active source the clone is enabled too, and by then the references must be there.
  source.SetActive(true);
  EXPECT_EQ(source.Clone().Find<Link>()->objectsWhenEnabled, 2u);
}

TEST_F(SceneObjects, ACloneThatFailsLeavesNothing) {
  struct Refusing : Component {
    Component* CloneTo(SceneObject&, const CloneMap&) const override { throw DataError("no"); }
  };
  // The refusal comes from below the cloned object, so whatever was made by then must be taken
  // back.
  SceneObject::Create("child", &turned).Add<Refusing>();
  const int before = LiveObjectCount();
  EXPECT_THROW(turned.Clone(), DataError);
  EXPECT_EQ(LiveObjectCount(), before);
  EXPECT_EQ(engine.scene.Roots().size(), 1u);
}

}  // namespace
}  // namespace engine
