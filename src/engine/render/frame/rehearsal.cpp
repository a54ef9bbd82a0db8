/*
 * Measures how long first draws take and spreads the extra ones over frames. `Draw` looks up a
 * call by its key, draws it, and notes it in `waiting` if states are missing; `TryOut` then draws
 * those states clipped away until the frame's seconds are spent. `BeginFrame` judges the frame
 * before and starts a new budget. `waiting` points into `drawn`, so it must be emptied first.
 */
#include "engine/render/frame/rehearsal.h"

#include <algorithm>
#include <utility>

#include "engine/render/gpu/gpu.h"
#include "runtime/action.h"
#include "runtime/clock.h"
#include "runtime/text.h"

namespace engine {
namespace {

constexpr double SecondsPerFrame = 0.004, CoveredSecondsPerFrame = 0.03;
constexpr std::size_t MostRemembered = 1 << 14;  // then everything is rehearsed again, which costs little

// Hash of everything that selects a GPU program, including a material's textures.
std::uint64_t KeyOf(const DrawCall& call, DrawPurpose purpose, const RenderTexture* target) {
  // These factors keep the parts of the key apart, so each must exceed the highest value of its
  // enum: id 5, geometry 1 and purpose 2 give (5 * 4 + 1) * 4 + 2 = 86.
  constexpr int Purposes = 4, Geometries = 4, MostSamples = 64;
  constexpr std::uint64_t Spread = 0x9e3779b97f4a7c15;
  const std::uint64_t kind = target ? int(target->Target().format) * MostSamples + target->Target().samples : 0;
  const std::uint64_t use =
      (std::uint64_t{call.material->Id()} * Geometries + int(call.geometry)) * Purposes + int(purpose);
  return use ^ (call.material->KeywordBits() + kind * Spread) * Spread;
}

}  // namespace

void Rehearsal::Expect(std::string_view keyword) {
  if (std::ranges::count(expected, keyword) == 0) expected.emplace_back(keyword);
}

void Rehearsal::BeginFrame(bool pictureIsCovered) {
  // True when both the last frame and this one are covered. The order of the next lines matters,
  // as they read the old `wantsOthers` and `isCalm`: the first calm frame only turns the other
  // keywords on, and counting starts with the next.
  const bool goesOn = std::exchange(isCovered, pictureIsCovered) && isCovered;
  calmFrames = goesOn && wantsOthers && isCalm ? calmFrames + 1 : 0;
  wantsOthers = !isCovered || (goesOn && (wantsOthers || isCalm));
  isCalm = true;
  spent = 0;
  waiting.clear();  // left over by a frame that failed
  if (drawn.size() > MostRemembered) drawn.clear();
}

bool Rehearsal::HasTime() const { return spent < (isCovered ? CoveredSecondsPerFrame : SecondsPerFrame); }

void Rehearsal::Draw(const DrawCall& call, DrawPurpose purpose) {
  // References into an unordered_map survive its growth, so this one can wait for TryOut.
  std::size_t& states = drawn[KeyOf(call, purpose, gpu.Target())];
  if (states < WantedStates()) waiting.push_back({&call, &states});
  if (isUnseen) return;
  if (states > 0) return drawer.Draw(call, purpose);
  const double started = Clock::System().Now();
  drawer.Draw(call, purpose);
  spent += Clock::System().Now() - started;
  states = 1;
}

void Rehearsal::TryOut(DrawPurpose purpose) {
  for (const auto& [call, states] : waiting) {
    for (; *states < WantedStates() && HasTime(); ++*states) {
      const double started = Clock::System().Now();
      DrawUnseen(*call, purpose, *states);
      spent += Clock::System().Now() - started;
    }
    isCalm &= *states >= WantedStates();
  }
  waiting.clear();
}

void Rehearsal::DrawUnseen(const DrawCall& call, DrawPurpose purpose, std::size_t state) {
  constexpr std::uint32_t OneTriangle = 3;
  const Shader* shader = call.material->LiveShader();
  if (!shader || call.part->indexCount == 0) return;
  const std::vector<std::string>& now = *drawer.globalKeywords;
  std::vector<std::string> keywords = now;
  if (state > 0) {
    const std::string& other = expected[state - 1];
    // Returning here still counts as a state done, so a shader without the keyword does not hold
    // up the rest.
    if (!shader->HasKeyword(other)) return;
    SwitchName(keywords, other, std::ranges::count(now, other) == 0);
  }
  const auto counts = gpu.counts;
  MeshPart part = *call.part;
  part.indexCount = std::min(part.indexCount, OneTriangle);
  DrawCall small = call;
  small.part = &part;
  small.instances = 1;
  // This runs on failure too, and before `keywords` is destroyed, to which the drawer points
  // meanwhile. The series begins anew because `last` may hold the program for the switched
  // keywords.
  const AtExit restore([&] {
    drawer.globalKeywords = &now;
    drawer.BeginSeries();
    gpu.SetScissor({});
    gpu.counts = counts;
  });
  gpu.SetScissor(Rect{});
  drawer.globalKeywords = &keywords;
  drawer.BeginSeries();
  drawer.Draw(small, purpose);
}

}  // namespace engine
