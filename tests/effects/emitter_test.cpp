/*
 * Checks that emitter records are validated, and that configured ones give the expected particles
 * for a seed and an age, even when extreme or damaged. The fixtures load a white texture first, so
 * Configure can answer Ready at once. A test edits a small record, configures the emitter with it
 * and reads what Sample leaves there; a further edit takes effect only after another Configure.
 * Expected places use engine axes, where a record's (x, y, z) becomes (-x, z, y) / 100.
 */
#include <gmock/gmock.h>

#include "engine/render/camera.h"
#include "support/effects/effect_stage.h"
#include "support/engine/drawing_fixture.h"
#include "support/engine/near.h"
#include "support/engine/own_allocations.h"
#include "support/import/mutations.h"

namespace orvessa {
namespace {

using EffectData::Emitter;
using Outcome = SourceSkillEmitter::Outcome;

const std::string MeshPath = "SkillEffects/meshes/wedge";
// A triangle whose corners lie at (0, 0, 0) in the first frame, and at (1, 2, 4) in the second.
const std::string Wedge =
    R"({"sections":[{"texture":"SkillEffects/textures/white","positions":[1,0,0,0,1,0,0,0,1],)"
    R"("uv":[0,0,1,0,0,0.25],"indices":[0,1,2],"vertices":[0,0,0]}],"vertexCount":1,"frameCount":2,)"
    R"("rate":2,"frameSpan":{"x":1,"y":2,"z":4},"frameAsset":"SkillEffects/meshes/wedge"})";
// One stored vertex, two frames, three axes and two bytes per value make 12 bytes. 65535 stands
// for the whole frameSpan, which is how the second frame reaches (1, 2, 4).
const Bytes WedgeFrames{0, 0, 0, 0, 0, 0, 255, 255, 255, 255, 255, 255};

Emitter Lively() {
  Emitter record = Billboards(8);
  record.location = record.velocity = record.spinRate = record.revolutionRate = {{-9, 9}, {-9, 9}, {-9, 9}};
  record.spin = record.revolution = record.useSize = record.useColor = record.fadeOut = record.respawn = true;
  record.scale = {{{0, 1}, {1, 2}}};
  record.color = {{{0.5f, {1, 1, 1, 1}}}};
  record.revolutionScale = {{0.25f, {1, 1, 1}}, {0.5f, {2, 2, 2}}};
  return record;
}

Emitter Lightning() {
  Emitter record = Lively();
  record.beam = {.endMode = 2,
                 .lowPoints = 5,
                 .highPoints = 9,
                 .sheets = 2,
                 .ends = {{Exactly({100, 0, 0}), 1}},
                 .distance{},
                 .lowNoise = record.location,
                 .highNoise = record.location,
                 .uScale = 1,
                 .vScale = 1,
                 .bezier{}};
  return record;
}

Emitter Wedges() {
  Emitter record = Billboards();
  record.mesh = MeshPath;
  record.size = Exactly(Vec3(1));
  return record;
}

class Emitters : public EngineFixture, protected EffectStage {
 protected:
  Emitters() {
    Put(MeshPath + ".json", ToBytes(Wedge));
    Put(MeshPath + ".bytes", WedgeFrames);
    Hold(WhitePath);
    assets->meshes.LoadMeshBlocking(MeshPath);
  }
  // Hands over a copy, so a test can go on editing its own record. The allowance counts particles
  // first, then vertices.
  Outcome Configure(const Emitter& record, std::uint32_t seed = 1,
                    SourceSkillEmitter::Allowance allowance = {64, 24576}) {
    return emitter.Configure(std::make_shared<Emitter>(record), seed, allowance);
  }
  // Vertices are relative to the anchor; adding it back gives places that stay comparable when a
  // test moves the anchor.
  std::vector<Vec3> Corners(const EmitterMoment& moment) {
    emitter.Sample(moment);
    std::vector<Vec3> corners;
    for (const ParticleVertex& vertex : emitter.Vertices()) corners.push_back(vertex.position + moment.anchor);
    return corners;
  }
  // Corners 0 and 2 of a billboard are diagonally opposite, so their mean is its centre whatever
  // its size or turn.
  Vec3 Middle(const EmitterMoment& moment) {
    const std::vector<Vec3> corners = Corners(moment);
    return (corners[0] + corners[2]) / 2.f;
  }
  int Visible(const EmitterMoment& moment) { return emitter.Sample(moment), emitter.VisibleParticles(); }

  SourceSkillEmitter emitter{*assets};
};

TEST(EffectValues, FollowTheirDefinitions) {
  std::uint32_t seed = 1;
  EXPECT_EQ(EffectData::Random(seed), 270369.f / 16777216);
  EXPECT_EQ(seed, 270369u);
  // Between keys the value is linear: 2 + 0.25 * (4 - 2) = 2.5. Past the last key its value holds,
  // and without keys the result is the neutral factor 1.
  const std::vector<EffectData::ScalarKey> keys{{0, 2}, {1, 4}};
  EXPECT_EQ(EffectData::Curve(keys, 0.25f), 2.5f);
  EXPECT_EQ(EffectData::Curve(keys, 2), 4);
  EXPECT_EQ(EffectData::Curve(std::span<const EffectData::ScalarKey>(), 0.5f), 1);
}

// Each row changes a fresh beam record and sends it through JSON. A reversed range is refused for
// size yet accepted for revolutionRate, and zero low points pass only together with zero high
// points.
TEST(EffectComponents, AreCheckedRuleByRule) {
  const std::pair<void (*)(Emitter&), bool> cases[] = {
      {[](Emitter& e) { e.capacity = 10000; }, true},
      {[](Emitter& e) { e.capacity = 10001; }, false},
      {[](Emitter& e) { e.life.min = 0; }, false},
      {[](Emitter& e) { e.size.y = {2, 1}; }, false},
      {[](Emitter& e) { e.revolutionRate.y = {2, 1}; }, true},
      {[](Emitter& e) { e.atlasY = 0; }, false},
      {[](Emitter& e) { e.drawStyle = 7; }, false},
      {[](Emitter& e) { e.color.reset(); }, false},
      {[](Emitter& e) { e.scale = {{{0.5f, 1}, {0.25f, 1}}}; }, false},
      {[](Emitter& e) { e.beam->lowPoints = 0; }, false},
      {[](Emitter& e) { e.beam->lowPoints = e.beam->highPoints = 0; }, true},
      {[](Emitter& e) { e.beam->ends[0].weight = -1; }, false}};
  for (const auto& [change, valid] : cases) {
    EffectData::Component component{"", {Lightning()}};
    change(component.emitters[0]);
    EXPECT_EQ(EffectData::ParseComponent(ToJson(component)).has_value(), valid) << &valid - &cases[0].second;
  }
  // Valid also edits what it checks: the added key at 1.5 is dropped and the component still
  // passes.
  EffectData::Component component{"", {Lively()}};
  component.emitters[0].revolutionScale.push_back({1.5f, {}});
  ASSERT_TRUE(Valid(component));
  EXPECT_EQ(component.emitters[0].revolutionScale.size(), 2u);
  component.emitters.resize(65, Lively());
  EXPECT_FALSE(Valid(component));
}

// Going to 5.2 and back to 2.9 must match going to 2.9 directly, which would fail if Sample added
// up steps or kept drawing from a running generator.
TEST_F(Emitters, TheSameSeedGivesTheSameParticlesInAnyOrderOfAges) {
  for (const Emitter& record : {Lively(), Lightning()}) {
    ASSERT_EQ(Configure(record, 7), Outcome::Ready);
    const std::vector<Vec3> first = Corners({.age = 2.9f});
    Configure(record, 7);
    emitter.Sample({.age = 5.2f});
    EXPECT_EQ(Corners({.age = 2.9f}), first);
    Configure(record, 9);
    EXPECT_NE(Corners({.age = 2.9f}), first);
  }
}

// A draw is the low 24 bits over 2^24: 67634689 leaves 525825, 2647435461 leaves 13412549 and
// 307599695 leaves 5609807. These are the record's x, y and z, and the range of 100 cancels the
// division by 100. One draw more or fewer before the place would shift all three.
TEST_F(Emitters, TheFirstDrawIsTheDelayAndTheNextThreeThePlace) {
  Emitter record = Billboards();
  record.location = {{0, 100}, {0, 100}, {0, 100}};
  Configure(record);
  // With the seed 1, Xorshift yields 270369, 67634689, 2647435461, 307599695.
  EXPECT_TRUE(Near(Middle({}), Vec3(-525825, 5609807, 13412549) / 16777216.f, 1e-5f));
}

// Five of the ten billboards fit, with 4 vertices each. An allowance of 3 vertices cannot hold
// even one, and the emitter is left empty.
TEST_F(Emitters, TakeWhatTheirAllowanceHolds) {
  EXPECT_EQ(Configure(Billboards(10), 1, {5, 100}), Outcome::Ready);
  EXPECT_EQ(emitter.VertexCount(), 20);
  EXPECT_EQ(Configure(Billboards(10), 1, {5, 3}), Outcome::OverBudget);
  EXPECT_EQ(emitter.Capacity(), 0);
  Configure(Billboards(8, 0.5f));
  // Eight births spread over 0.5 s are 1/16 s apart, so the last particle comes at 7/16 and lives
  // another 0.5.
  EXPECT_FLOAT_EQ(emitter.Duration(), 0.5f + 7 / 16.f);
  Emitter lost = Wedges();
  lost.mesh = "SkillEffects/meshes/../wedge";
  EXPECT_EQ(Configure(lost), Outcome::Unusable);
}

// The rows fit births at 0.2, 0.7 and 1.2 s, each living 0.3 s. Without looping only the first
// happens, and a stopAge of 1 prevents the third. A scale that is not a number shows nothing.
TEST_F(Emitters, AreBornAgainUntilTheyAreStopped) {
  Emitter record = Billboards(1, 0.3f);
  record.delay = {0.2f, 0.2f};
  record.rate = 2;
  Configure(record);
  const std::pair<EmitterMoment, int> cases[] = {{{.age = 0.19f}, 0},
                                                 {{.age = 0.21f}, 1},
                                                 {{.age = 0.75f}, 0},
                                                 {{.age = 0.75f, .looping = true}, 1},
                                                 {{.age = 0.6f, .looping = true}, 0},
                                                 {{.age = 1.25f, .looping = true, .stopAge = 1}, 0},
                                                 {{.age = 0.3f, .scale = NAN}, 0}};
  for (const auto& [moment, visible] : cases) {
    EXPECT_EQ(Visible(moment), visible) << moment.age;
    EXPECT_EQ(emitter.Enabled(), visible > 0);
  }
  EXPECT_THAT(Corners({.age = 0.9f}), testing::Each(Vec3(0)));
}

// After 2 s, x is 1 * 2 mirrored, the height is -0.5 * 2 * 2 / 2 = -1, and the axis with a loss of
// 2 has covered (1 - e^-4) / 2.
TEST_F(Emitters, MoveInClosedForm) {
  Emitter record = Billboards(1, 4);
  record.velocity = Exactly({100, 100, 0});
  record.loss = Exactly({0, 2, 0});
  record.acceleration = {0, 0, -50};
  Configure(record);
  EXPECT_TRUE(Near(Middle({.age = 2}), {-2, -1, (1 - std::exp(-4.f)) / 2}));

  record = Billboards(1, 4);
  record.offset = {100, 0, 0};
  record.revolution = true;
  record.revolutionRate = Exactly({0, 0, 0.25f});
  Configure(record);
  EXPECT_TRUE(Near(Middle({.age = 1, .scale = 2}), {0, 0, 2}));
  record.revolutionScale = {{0, {0, 0, 0}}, {1, {0, 0, 2}}};  // a quarter of the way after half the time
  // The turn integrates the scale: it grows from 0 to 1 over these 2 s and averages 0.5, so 0.25 *
  // 0.5 * 2 is a quarter turn. Using the scale of the moment would give half a turn.
  Configure(record);
  EXPECT_TRUE(Near(Middle({.age = 2}), {0, 0, 1}));
}

// The first Sample sets the anchor of birth. System 0 keeps the particle at 1 when the anchor
// moves to 3, while system 1 takes it along.
TEST_F(Emitters, IndependentParticlesStayWhereTheyWereBorn) {
  for (const int system : {0, 1}) {
    Emitter record = Billboards();
    record.coordinateSystem = system;
    Configure(record);
    emitter.Sample({.anchor = {1, 0, 0}});
    EXPECT_TRUE(Near(Middle({.age = 0.5f, .anchor = {3, 0, 0}}), {system ? 3 : 1, 0, 0}));
  }
}

// A size of 100 by 200 puts the corner 1 and 2 from the centre, so size is a half extent here.
// Unequal sides reveal swapped axes.
TEST_F(Emitters, FaceAsTheirDirectionSays) {
  // The first corner of a sheet that moves along the engine's +x, seen along +z, with the normal upwards.
  const Vec3 firstCorner[] = {{-1, 2, 0}, {-2, 1, 0}, {-1, -2, 0}, {0, -2, 1}, {1, 0, -2}, {-2, 0, -1}, {-1, 0, 2}};
  for (int direction = 0; direction < 7; ++direction) {
    Emitter record = Billboards();
    record.direction = direction;
    record.size = Exactly({100, 200, 0});
    record.velocity = Exactly({-1, 0, 0});
    record.projectionNormal = {0, 0, 1};
    Configure(record);
    EXPECT_TRUE(Near(Corners({})[0], firstCorner[direction])) << direction;
  }
}

// The expected tile is column 2, counted from 0, of four, in the upper half of v. Alpha is half
// the fade times the opacity of 0.5.
TEST_F(Emitters, FadeAndWalkThroughTheirAtlas) {
  Emitter record = Billboards();
  std::tie(record.atlasX, record.atlasY, record.atlasStart) = std::tuple(4, 2, 1);
  std::tie(record.fadeIn, record.fadeInEnd, record.opacity) = std::tuple(true, 1.f, 0.5f);
  Configure(record);
  emitter.Sample({.age = 0.5f});
  EXPECT_EQ(emitter.Vertices()[0].uv, Vec2(0.5f, 0.5f));
  EXPECT_EQ(emitter.Vertices()[2].uv, Vec2(0.75f, 1));
  EXPECT_EQ(emitter.Vertices()[0].color, Vec4(1, 1, 1, 0.25f));
}

// At 2 frames per second, 0.25 s lies halfway between the frames, hence half of (1, 2, 4) with x
// mirrored. The v of 0.25 is flipped to 0.75. A beam would have given 36 vertices, not 3.
TEST_F(Emitters, AMeshPlaysItsFramesAndWinsOverABeam) {
  Emitter record = Wedges();
  record.beam = Lightning().beam;
  ASSERT_EQ(Configure(record), Outcome::Ready);
  ASSERT_EQ(emitter.VertexCount(), 3);
  EXPECT_TRUE(Near(Corners({.age = 0.25f})[0], {-0.5f, 1, 2}));
  EXPECT_EQ(emitter.Vertices()[2].uv, Vec2(0, 0.75f));
}

// Vertices come sheet by sheet, two per point: 0 and 1 start the first sheet, 8 and 9 are its
// middle, 16 and 17 its end, and 26 and 27 the middle of the second sheet, which stands at right
// angles to it. Mode 2 measures the end from the particle and keeps its height of 0.5; mode 5
// measures it from the emitter.
TEST_F(Emitters, ABeamRunsFromItsParticleToItsEnd) {
  Emitter record = Billboards();
  record.offset = {0, 0, 50};
  record.beam = Lightning().beam;
  for (const int mode : {2, 5}) {
    record.beam->endMode = mode;
    Configure(record);
    const std::vector<Vec3> corners = Corners({});
    ASSERT_EQ(corners.size(), 2u * 9 * 2);
    EXPECT_TRUE(Near((corners[0] + corners[1]) / 2.f, {0, 0.5f, 0}));
    EXPECT_TRUE(Near((corners[16] + corners[17]) / 2.f, {-1, mode == 5 ? 0 : 0.5f, 0}));
    EXPECT_NEAR(glm::distance(corners[8], corners[9]), 0.2f, 1e-4f);
    EXPECT_NEAR(glm::dot(corners[8] - corners[9], corners[26] - corners[27]), 0, 1e-4f);
  }
  // Noise would move the middle, so it goes first. The loop left mode 5, whose straight middle is
  // (-0.5, 0.25, 0); a control point 2 to the side pulls a quadratic curve half as far, which
  // gives 1.
  record.beam->highNoise = {};
  record.beam->bezier = {{0.5f, 0, {0, 200, 0}, {}}};
  Configure(record);
  const std::vector<Vec3> bent = Corners({});
  EXPECT_TRUE(Near((bent[8] + bent[9]) / 2.f, {-0.5f, 0.25f, 1}));
}

// Nine frames show only five heights, because a thinned emitter repeats its picture in between.
// The glow must still be offered in all nine.
TEST_F(Emitters, OfferTheirGlowAndRepeatItWhileThinned) {
  std::vector<GlowOffer> offers;
  assets->glowsWanted = [] { return true; };
  assets->reportGlow = [&](const GlowOffer& glow) { offers.push_back(glow); };
  Emitter record = Billboards();
  record.drawStyle = 6;
  record.opacity = 0.5f;
  record.velocity = Exactly({0, 0, 100});
  Configure(record);
  const Owned<SceneObject> eye(SceneObject::Create("eye"));
  EmitterMoment moment{.anchor = {40, 0, 0}, .camera = &eye->Add<Camera>(), .thinFar = true};
  std::set<float> heights;
  for (int frame = 0; frame < 9; ++frame, moment.age += 0.1f, Step()) heights.insert(Middle(moment).y);
  EXPECT_EQ(heights.size(), 5u);
  ASSERT_EQ(offers.size(), 9u);
  EXPECT_TRUE(Near(offers[0].positionSum / offers[0].weight, {40, 0, 0}));
  EXPECT_TRUE(offers[0].brighten);
}

// The sample before the counter lets buffers reach their size; the later ones must reuse them.
TEST_F(Emitters, AllocateNothingWhileTheyRun) {
  for (const Emitter& record : {Lively(), Lightning(), Wedges()}) {
    Configure(record);
    emitter.Sample({.age = 0.9f});
    const OwnAllocations allocations;
    for (float age = 1; age < 4; age += 0.1f) emitter.Sample({.age = age, .looping = true, .anchor = {age, 0, 0}});
    EXPECT_EQ(allocations.Count(), 0);
  }
}

class DrawnEmitters : public DrawingFixture, protected EffectStage {
 protected:
  DrawnEmitters() { EffectStage::Hold(WhitePath); }

  // A record that cannot be configured is skipped, so damaged ones may be passed in. The age of
  // 1e9 strains the arithmetic, and the second sample leaves the vertices that Shoot shows.
  void Draw(const Snapshot<Emitter>& record, float age = 0.5f) {
    if (emitter.Configure(record, 1, {64, 24576}) != Outcome::Ready) return;
    for (const float at : {1e9f, age})
      emitter.Sample({.age = at, .looping = true, .camera = &this->DrawingFixture::camera});
  }

  SourceSkillEmitter emitter{*assets};
};

// The tint matters: a style that multiplied by plain white would leave the grey backdrop unchanged
// even at full opacity.
TEST_F(DrawnEmitters, EveryStyleChangesThePictureAndFadesToNothing) {
  Square({0.3f, 0.3f, 0.3f, 1}, {0, 0, 1});
  Shoot();
  const Pixel behind = At(0, 0);
  for (int style = 0; style <= 6; ++style) {
    for (const float opacity : {1.f, 0.001f}) {
      Emitter record = Billboards();
      record.size = Exactly(Vec3(40));
      record.colorMultiplier = Exactly({1, 0.2f, 0.2f});
      std::tie(record.drawStyle, record.opacity) = std::pair(style, opacity);
      Draw(std::make_shared<Emitter>(record));
      Shoot();
      EXPECT_EQ(IsAbout(behind).Matches(At(0, 0)), opacity < 1) << "style " << style << ": " << At(0, 0);
    }
  }
}

// The third emitter strains float: from -3e38 to 3e38 is 6e38, beyond the largest float of about
// 3.4e38, so a plain max - min becomes infinite.
TEST_F(DrawnEmitters, ADamagedComponentIsRefusedOrSafeToDraw) {
  Emitter extreme = Lightning();
  extreme.velocity = extreme.size = {{-3e38f, 3e38f}, {-3e38f, 3e38f}, {0, 1e-30f}};
  extreme.rate = extreme.sizeRepeat = extreme.colorRepeat = 1e-38f;
  extreme.life = {1e-38f, 1};
  const std::string file = ToJson(EffectData::Component{"", {Lively(), Lightning(), extreme}});
  int drawn = 0;
  support::ExpectToSurviveDamage(AsBytes(file), [&](ByteSpan bytes) {
    const std::optional<EffectData::Component> component = EffectData::ParseComponent(AsText(bytes));
    if (!component) throw DataError("refused");
    for (const Emitter& record : component->emitters) {
      Draw(std::make_shared<Emitter>(record));
      if (++drawn % 40 == 0) Shoot();
    }
  });
  // Keeps the test from passing merely because nearly everything was refused. Records count here
  // even if Configure turned them down.
  EXPECT_GT(drawn, 300);
}

// Each damaged description gets its own path, so a mesh loaded earlier cannot stand in for it. The
// frames are not copied, since frameAsset names the file stored here.
TEST_F(DrawnEmitters, ADamagedMeshIsRefusedOrSafeToDraw) {
  Emitter record = Wedges();
  int tried = 0, drawn = 0;
  Put(MeshPath + ".bytes", WedgeFrames);
  support::ExpectToSurviveDamage(AsBytes(Wedge), [&](ByteSpan bytes) {
    if (!EffectMeshes::Parse(bytes)) throw DataError("refused");
    record.mesh = Concat(MeshPath, ++tried);
    Put(record.mesh + ".json", ToBytes(bytes));
    assets->meshes.LoadMeshBlocking(record.mesh);
    Draw(std::make_shared<Emitter>(record));
    if (emitter.Enabled() && ++drawn % 10 == 0) Shoot();
  });
  EXPECT_GT(drawn, 30);
  EXPECT_FALSE(EffectMeshes::DecodeFrames(*EffectMeshes::Parse(AsBytes(Wedge)), ByteSpan(WedgeFrames).first(11)));
}

// Each row replaces one piece of the good description. 65535 * 6 = 393210 stored vertices pass and
// 65535 * 7 = 458745 do not, so the limit lies between. A mesh without frames is valid.
TEST(EffectMeshFiles, AreCheckedRuleByRule) {
  const std::tuple<const char*, const char*, bool> cases[] = {{"[0,1,2]", "[0,1,3]", false},
                                                              {"[0,0,0]", "[0,0,1]", false},
                                                              {"[0,0,0]", "[0,0]", false},
                                                              {",0.25]", "]", false},
                                                              {R"(1,"frameCount":2)", R"(65535,"frameCount":6)", true},
                                                              {R"(1,"frameCount":2)", R"(65535,"frameCount":7)", false},
                                                              {"meshes/wedge", "wedge", false},
                                                              {R"(1,"frameCount":2)", R"(0,"frameCount":0)", true}};
  for (const auto& [from, to, valid] : cases)
    EXPECT_EQ(bool(EffectMeshes::Parse(AsBytes(Replace(Wedge, from, to)))), valid) << to;
}

}  // namespace
}  // namespace orvessa
