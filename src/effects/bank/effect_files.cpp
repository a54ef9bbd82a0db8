/*
 * Passes reads to a reader that may be set later. A read awaits the reader's task first and then
 * the reader itself, while the blocking variant polls such a read and gives up after a limited
 * number of attempts.
 */
#include "effects/bank/effect_files.h"

#include <thread>

#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr int BlockingAttempts = 10000;

EffectFiles::Reading ReadWhenReady(Task<EffectFiles::Reader> ready, std::string name) {
  // Leaves the calling thread first: ReadBlocking may be holding the main thread, and a read that
  // had to resume there would never finish.
  co_await ToWorker();
  const EffectFiles::Reader reader = co_await ready;
  if (!reader) co_return std::nullopt;
  co_return co_await reader(std::move(name));
}

}  // namespace

bool EffectFiles::IsIn(std::string_view folder, std::string_view resource) {
  return resource.starts_with(folder) && resource.find("..") == std::string_view::npos;
}

bool EffectFiles::Banked(std::string_view resource) {
  return IsIn(Components, resource) || IsIn(Meshes, resource) || IsIn(Textures, resource);
}

EffectFiles::Reading EffectFiles::Read(std::string_view resource, std::string_view extension) const {
  return Banked(resource) ? ReadWhenReady(ready.Task(), Concat(resource, extension)) : Reading::Done();
}

std::optional<Bytes> EffectFiles::ReadBlocking(std::string_view resource, std::string_view extension) const {
  if (!HasReader()) return {};
  const Reading reading = Read(resource, extension);
  reading.Ignore();
  // Wait is reached only for a completed read without an error, so it neither blocks nor throws. A
  // timeout gives nothing, though the read itself goes on.
  return BlockUntil([&] { return reading.IsCompleted(); }) && !reading.Error() ? reading.Wait() : std::nullopt;
}

bool BlockUntil(const std::function<bool()>& done) {
  for (int attempt = 0; attempt < BlockingAttempts; ++attempt) {
    if (done()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return false;
}

}  // namespace orvessa
