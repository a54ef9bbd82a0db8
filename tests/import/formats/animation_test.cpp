/*
 * Follows animation curves from sampled channels to playable clips. Reduction drops keys that a
 * straight line can replace and channels that rest, the cache stores the resulting curves in a
 * strict binary format, and filling puts them into clips at once, over several frames or on first
 * use. The cache tests share one sample file, which serves both as the expected output and as the
 * input to be damaged.
 */
#include <gmock/gmock.h>

#include "import/animation/compact_animation_addon.h"
#include "import/animation/curve_reduction.h"
#include "measure/perf_flags.h"
#include "support/content/refusals.h"
#include "support/engine/engine_fixture.h"
#include "support/hex.h"
#include "support/import/mutations.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using Target = gltf::AnimationSink::Target;
using Between = gltf::AnimationSink::Between;
using Data = AnimationCurveCache::Data;
using Keys = std::vector<std::array<float, 4>>;

constexpr float Infinite = std::numeric_limits<float>::infinity();

// Flattens the keys into plain arrays of time, value, incoming slope and outgoing slope, so that
// whole curves can be compared and printed.
Keys KeysOf(const AnimationCurveCache::Curve& curve) {
  Keys keys;
  for (const ClipKey& key : curve.keys) keys.push_back({key.time, key.value, key.slopeIn, key.slopeOut});
  return keys;
}

// Returns a channel that moves along x with these values.
SampledChannel Moving(std::vector<float> times, std::vector<float> xs, Between between = Between::Linear) {
  SampledChannel channel{.path = "hip", .between = between, .rest = Vec4(0), .times = std::move(times)};
  // A value has three components, and y and z stay at their rest of zero. For cubic channels three
  // such values belong to one time.
  for (const float x : xs) channel.values.insert(channel.values.end(), {x, 0, 0});
  return channel;
}

TEST(CurveReduction, KeepsTheKeysThatALineCannotStandFor) {
  // In the first case the line gives 1 at time 1, and 1.00001 is near enough to drop the key. Of
  // two keys at the same time the first counts, so the 9 vanishes. Stepped keys get an infinite
  // incoming slope, which holds the value until the next key. A cubic key is read as incoming
  // slope, value and outgoing slope: 7, 0, 9.
  const std::pair<SampledChannel, Keys> cases[] = {
      {Moving({0, 1, 2}, {0, 1.00001f, 2}), {{0, 0, 0, 1}, {2, 2, 1, 0}}},
      {Moving({0, 1, 2, 3, 4}, {0, 1, 2, 2, 2}), {{0, 0, 0, 1}, {2, 2, 1, 0}, {4, 2, 0, 0}}},
      {Moving({0, 1, 1, 2}, {0, 1, 9, 2}), {{0, 0, 0, 1}, {2, 2, 1, 0}}},
      {Moving({5}, {3}), {{5, 3, 0, 0}}},
      {Moving({0, 1}, {4, 4}, Between::Step), {{0, 4, Infinite, 0}, {1, 4, Infinite, 0}}},
      {Moving({0}, {7, 0, 9}, Between::Cubic), {{0, 0, 7, 9}}}};
  for (const auto& [channel, keys] : cases) EXPECT_EQ(KeysOf(ReduceCurves({"clip"}, {channel}).curves.at(0)), keys);
  // Here the middle key is 0.00003 off the line, which is too much, and all three stay.
  EXPECT_EQ(ReduceCurves({"clip"}, {Moving({0, 1, 2}, {0, 1.00003f, 2})}).curves[0].keys.size(), 3u);
}

TEST(CurveReduction, ASlowBendStaysWithinItsToleranceEverywhere) {
  std::vector<float> times, xs;
  for (int i = 0; i <= 400; ++i) {
    times.push_back(float(i));
    // For this parabola a line between keys 8 apart is off by at most 8² / 4 × 0.000001 =
    // 0.000016. About 51 of the 401 keys are therefore enough, and the limit of 60 leaves some
    // room.
    xs.push_back(float(i * i) * 1e-6f);
  }
  const Data data = ReduceCurves({"clip"}, {Moving(times, xs)});
  EXPECT_LT(data.curves[0].keys.size(), 60u);
  ClipTrack track("hip");
  track.SetCurve(ClipProperty::PositionX, data.curves[0].keys);
  // Measures the played clip at each original time and not the kept keys, since errors could add
  // up along the curve. The bound is a tolerance of 0.00002 with a little room for rounding.
  for (int i = 0; i <= 400; ++i) EXPECT_NEAR(track.At(times[i]).Over({}).position.x, xs[i], 0.0000201);
}

TEST(CurveReduction, DropsOnlyWhatRestsInEveryClip) {
  // A quaternion and its negative describe the same rotation, so this channel rests although its
  // numbers differ from those of the rest pose.
  const SampledChannel negated{
      .node = 1, .target = Target::Rotation, .rest = Vec4(0, 0, 0, 1), .times = {0}, .values = {0, 0, 0, -1}};
  SampledChannel ofMatrix = negated, restingHere = Moving({0}, {0});
  // Without a known rest pose nothing can be said to rest, and all four curves have to stay.
  ofMatrix.rest.reset();
  restingHere.clip = 1;
  EXPECT_EQ(ReduceCurves({"a"}, {negated}).droppedCurves, 4);
  EXPECT_EQ(ReduceCurves({"a"}, {ofMatrix}).curves.size(), 4u);
  // One node moves in clip 0 and rests in clip 1. Both keep their three curves, for a clip without
  // them would not bring the node back to its rest.
  EXPECT_EQ(ReduceCurves({"a", "b"}, {Moving({0}, {1}), restingHere}).curves.size(), 6u);
}

// The refusals below change bytes of this file by their offset, so a change to its layout moves
// those offsets as well.
const Bytes CacheFile = support::FromHex(
    "43324143 01000000  01000000 0300 72756E  01000000  0000 0300 686970 09 02000000"
    "00000000 0000803F 0000807F 00000000  00000040 00004040 00000000 00000000");

TEST(CurveCache, ReadsAndWritesItsFormatAndDeletesWhatIsBad) {
  const Data data = AnimationCurveCache::Decode(CacheFile);
  EXPECT_EQ(std::tuple(data.clips.at(0), data.curves.at(0).path, data.curves[0].property),
            std::tuple("run", "hip", ClipProperty::ScaleZ));
  EXPECT_EQ(KeysOf(data.curves[0]), (Keys{{0, 1, Infinite, 0}, {2, 3, 0, 0}}));

  const support::TempFolder folder;
  // The name must be a hash in lower case; the same length in capitals gives no path.
  EXPECT_FALSE(AnimationCurveCache::PathFor(folder.Path(), std::string(64, 'A')));
  const FilePath path = AnimationCurveCache::PathFor(folder.Path(), std::string(64, 'a')).value();
  AnimationCurveCache::Write(path, data);
  // Writing what was decoded must reproduce the file byte for byte, so the format has one form for
  // one content.
  EXPECT_EQ(ReadFile(path, 1000), CacheFile);

  support::ExpectRefusals<Bytes>(CacheFile, AnimationCurveCache::Decode,
                                 {{[](Bytes& file) { file[4] = 2; }, "Unknown animation cache"},
                                  {[](Bytes& file) { file[10] = 1; }, "Animation cache count out of range"},
                                  {[](Bytes& file) { file[21] = 1; }, "Animation cache curve out of range"},
                                  {[](Bytes& file) { file[28] = 10; }, "Animation cache curve out of range"},
                                  {[](Bytes& file) { file[36] = 0x7F; }, "Animation cache curve out of range"},
                                  {[](Bytes& file) { file.pop_back(); }, "Truncated animation cache"},
                                  {[](Bytes& file) { file.push_back(0); }, "Animation cache has trailing bytes"}});
  const support::LogLines log;
  // A file cut off after 20 bytes counts as a cache miss, not as an error. It is deleted as well,
  // so that it is not read and reported again.
  WriteFileSafely(path, ByteSpan(CacheFile).first(20));
  EXPECT_FALSE(AnimationCurveCache::Read(path));
  EXPECT_FALSE(InfoOf(path));
  EXPECT_EQ(log.Count("OVAnimationImport cache ignored: "), 1);
}

class Filling : public EngineFixture {
 protected:
  // Returns clips with these names, each of which moves one node for two seconds.
  std::vector<Owned<Clip>> Filled(std::vector<std::string> names) {
    auto data = std::make_shared<Data>(Data{.clips = std::move(names)});
    // Both keys span two seconds, so a length of 2 shows a filled clip and 0 one that is still
    // empty.
    for (int clip = 0; clip < std::ssize(data->clips); ++clip)
      data->curves.push_back({clip, "hip", {}, {{0, 0}, {2, 1}}});
    std::vector<Owned<Clip>> clips = CompactAnimationAddon::CreateClips(*data);
    Await(CompactAnimationAddon::Fill({clips.begin(), clips.end()}, data, {}, "test"));
    return clips;
  }
};

TEST_F(Filling, WhatTheCacheAcceptsAClipTakes) {
  support::ExpectToSurviveDamage(CacheFile, [](ByteSpan file) {
    const Owned<Clip> clip = Clip::Create("clip");
    // The curves go on unchecked, because whatever Decode lets through must be acceptable to a
    // clip. Damage may be refused by the decoder, but not later.
    for (const auto& curve : AnimationCurveCache::Decode(file).curves)
      clip->SetCurve(curve.path, curve.property, curve.keys);
  });
}

TEST_F(Filling, InTheLobbyOnlyIdleClipsComeAtOnce) {
  CompactAnimationAddon::SetDeferNonIdle(true);
  const auto filledFor = [&](const char* owner) {
    // Clips created during this call are recorded under the owner, which is how Flush can later
    // tell them apart.
    const auto scope = CompactAnimationAddon::UseImportOwner(owner);
    return Filled({"WAIT_1", "run"});
  };
  const auto pumped = filledFor("pumped");
  EXPECT_EQ(std::pair(pumped[0]->Length(), pumped[1]->Length()), std::pair(2.0f, 0.0f));
  // The postponed clip is filled by running frames, without any further call.
  StepUntil([&] { return pumped[1]->Length() == 2; });

  const auto kept = filledFor("kept"), dropped = filledFor("dropped");
  // The callback names the owners that are no longer wanted. Their waiting clips stay empty, while
  // those of the others are filled before Flush returns.
  EXPECT_THAT(CompactAnimationAddon::Flush([](const std::string& owner) { return owner == "dropped"; }),
              testing::ElementsAre("dropped"));
  EXPECT_EQ(std::pair(kept[1]->Length(), dropped[1]->Length()), std::pair(2.0f, 0.0f));
  EXPECT_EQ(Filled({"run"})[0]->Length(), 2);
}

TEST_F(Filling, LazyClipsKnowTheirLengthAndFillWhenUsed) {
  PerfFlags::Set("lazyclips", 1);
  const auto clips = Filled({"Walk_01", "attack"});
  EXPECT_TRUE(clips[0]->IsFilled());
  EXPECT_EQ(clips[1]->Length(), 2);
  // Asking for the length must not fill the clip, so this is checked after it. Reading the tracks
  // in the next line does fill it.
  EXPECT_FALSE(clips[1]->IsFilled());
  EXPECT_EQ(clips[1]->Tracks().size(), 1u);
}

}  // namespace
}  // namespace orvessa
