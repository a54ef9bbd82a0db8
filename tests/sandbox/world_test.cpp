#include "sandbox/world/world.h"
#include "sandbox_stage.h"

namespace orvessa::sandbox {
namespace {

using namespace testing;

// A player in a world without servers.
struct Visitor {
  void Enter() {
    CharacterSlot character = SandboxCharacter("Новичок", 1);
    character.objectId = Id;
    world.Enter(PlayerFrom(character));
  }
  Actor& Self() { return *world.Find(Id); }

  static constexpr int Id = 1001;
  support::JumpingClock clock;
  World world{0, clock};
};

TEST(SandboxFeatures, OneThatFailsStopsNeitherTheOthersNorTheTime) {
  struct Broken final : Feature {
    using Feature::Feature;
    static void Fail() { throw InvalidOperationError("broken"); }
    void Populate() override { Fail(); }
    void Entered(Actor&) override { Fail(); }
    void Leaving(Actor&) override { Fail(); }
    void Tick() override { Fail(); }
  };
  struct Healthy final : Feature {
    using Feature::Feature;
    void Populate() override { seen += "populated "; }
    void Entered(Actor&) override { seen += "entered "; }
    void Leaving(Actor&) override { seen += "left "; }
    void Tick() override { seen += "ticked "; }
    std::string seen;
  };
  Visitor visitor;
  World& world = visitor.world;
  world.Add<Broken>();
  world.Add<Healthy>();
  visitor.Enter();
  world.After(0, visitor.Self(), [](Actor&) { Broken::Fail(); });
  world.Tick();
  world.Leave(Visitor::Id);
  EXPECT_EQ(world.Get<Healthy>().seen, "populated entered ticked left ");
  EXPECT_EQ(world.Players(), 0);
}

}  // namespace
}  // namespace orvessa::sandbox
