#include "engine/render/frame/rehearsal.h"

#include <algorithm>

#include "engine/render/gpu/gpu.h"
#include "runtime/clock.h"
#include "runtime/text.h"

namespace engine {
namespace {

constexpr double SecondsPerFrame = 0.004;
constexpr std::size_t MostRemembered = 1 << 14;  // then all come again, which costs little

}  // namespace

void Rehearsal::Expect(std::string_view keyword) {
  if (std::ranges::count(expected, keyword) > 0) return;
  expected.emplace_back(keyword);
  done.clear();
}

void Rehearsal::Try(const DrawCall& call, DrawPurpose purpose) {
  constexpr int Purposes = 4, Geometries = 4;
  const std::uint64_t key =
      (std::uint64_t{call.material->Id()} * Geometries + int(call.geometry)) * Purposes + int(purpose);
  if (spent >= SecondsPerFrame || expected.empty() || done.contains(key)) return;
  const double started = Clock::System().Now();
  Draw(call, purpose);
  if (done.size() == MostRemembered) done.clear();
  done.insert(key);
  spent += Clock::System().Now() - started;
}

void Rehearsal::Draw(const DrawCall& call, DrawPurpose purpose) {
  constexpr std::uint32_t OneTriangle = 3;
  const Shader* shader = call.material->LiveShader();
  if (!shader || call.part->indexCount == 0) return;
  const std::vector<std::string>& now = *drawer.globalKeywords;
  const auto counts = gpu.counts;
  MeshPart part = *call.part;
  part.indexCount = std::min(part.indexCount, OneTriangle);
  DrawCall small = call;
  small.part = &part;
  small.instances = 1;
  gpu.SetScissor(Rect{});
  for (const std::string& keyword : expected) {
    if (!shader->HasKeyword(keyword)) continue;
    std::vector<std::string> other = now;
    SwitchName(other, keyword, std::ranges::count(now, keyword) == 0);
    drawer.globalKeywords = &other;
    drawer.BeginSeries();
    drawer.Draw(small, purpose);
    drawer.globalKeywords = &now;
  }
  drawer.BeginSeries();
  gpu.SetScissor({});
  gpu.counts = counts;
}

}  // namespace engine
