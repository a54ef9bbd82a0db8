/*
 * Turns level data into textures over several frames. Upload checks the data and queues a
 * TextureUpload; a texture that is slow to allocate gets its memory first and queues afterwards.
 * While uploads are pending, Pump is posted again and again. It has the front upload do one step,
 * which creates the texture or sends one slice, charges the measured time and the bytes to the
 * budget, and lets Report complete the task after the last level. The queue and the learned slice
 * size are shared by all uploads.
 */
#include "import/pacing/texture_upload_scheduler.h"

#include <algorithm>

#include "content/byte_sizes.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/texture_allocation.h"
#include "import/pacing/world_import_budget.h"
#include "import/pacing/world_load_queue.h"
#include "measure/game_performance.h"
#include "runtime/process_wide.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

using Scheduler = TextureUploadScheduler;

constexpr std::int64_t LeastBytesPerFrame = 512 * Kibibyte;

// Each level halves both sides, but none falls below 1: level 7 of a 256 x 64 texture measures 2 x
// 1.
std::size_t LevelBytes(const TextureOptions& options, int level) {
  return PictureBytes(options.format, std::max(1, options.width >> level), std::max(1, options.height >> level));
}

// Adapts the size of a slice to the device: a GPU accepts compressed blocks directly, while a software renderer decodes
// each one.
class SliceSize {
 public:
  // The time one slice should take. Pump also uses it as the forecast for the next step.
  static constexpr double Seconds = 0.0003;

  std::size_t Bytes() const { return bytes; }

  // Scales the size so that a slice would take `Seconds`, but at most halves or doubles it at
  // once, so that one outlier has little effect. When 4 KiB take 0.1 ms, 12 KiB would fit and the
  // size becomes 8 KiB.
  void Observe(std::size_t sent, double seconds) {
    if (sent < bytes / 2 && seconds < Seconds) return;  // small levels give no useful measurement
    // The lower bound avoids a division by zero when the clock has not advanced.
    const double fitting = double(sent) * Seconds / std::max(seconds, 1e-9);
    bytes = std::clamp(std::size_t(std::clamp(fitting, double(bytes) / 2, double(bytes) * 2)), Least, Most);
  }

 private:
  static constexpr std::size_t Least = Kibibyte, Most = 512 * Kibibyte;
  std::size_t bytes = 4 * Kibibyte;
};

// One upload, which keeps its place in the queue until its last step.
class TextureUpload {
 public:
  // Without `texture`, the first step creates it.
  TextureUpload(TextureOptions options, PooledBuffer levels, CancelToken token, Owned<Texture> texture = {})
      : options(std::move(options)), levels(std::move(levels)), token(std::move(token)), texture(std::move(texture)) {
    // Cancelling from another thread takes effect at the next step.
    cancel = this->token.OnCancel([this] {
      // The buffers may be in use by a step on the main thread, so they are not touched from here.
      if (!MainThread::IsCurrent()) return;
      Drop();
      // Posted, because continuations run inline and would otherwise run inside the canceller's
      // call. The copy of `done` makes this independent of the upload's lifetime.
      MainThread::Post([done = done, token = this->token] { done.SetCancelled(token); });
    });
  }

  // Drop empties the levels on completion, error or cancel, which tells Pump to remove the entry.
  bool IsFinished() const { return levels.empty(); }
  // Creating the texture sends nothing and counts as 0 bytes.
  std::int64_t NextBytes() const { return texture ? std::int64_t(NextRows().size()) : 0; }

  void Step() {
    try {
      token.ThrowIfCancelled();
      if (texture)
        SendSlice();
      else
        texture = Texture::Create(options);
    } catch (...) {
      // Kept for Report, so that the caller's error handling is not measured as upload time.
      error = std::current_exception();
    }
  }

  // Completes the task, outside the time that is measured.
  void Report() {
    if (!error && level < options.levels) return;
    // Moved out first, since Drop would free the finished texture.
    Owned<Texture> made = error ? nullptr : std::move(texture);
    Drop();
    // A later cancel must not reach an upload that is already complete.
    cancel = {};
    // Comes last, because the continuations run inside this call and should find the upload
    // finished.
    error ? done.SetError(error) : done.SetResult(std::move(made));
  }

  const TaskSource<Owned<Texture>> done{Continuations::Inline};

 private:
  std::size_t RowBytes() const { return PictureBytes(options.format, std::max(1, options.width >> level), 1); }

  // Returns whole rows, at least one even if it exceeds the slice size, and stops at the end of
  // the level. With slices of 4096 bytes and rows of 1024, a level of 6144 bytes goes out as 4
  // rows and then 2.
  ByteSpan NextRows() const {
    const std::size_t rows = std::max<std::size_t>(1, ProcessWide<SliceSize>().Bytes() / RowBytes());
    return levels.Span().subspan(levelStart + sent, std::min(rows * RowBytes(), LevelBytes(options, level) - sent));
  }

  void SendSlice() {
    const ByteSpan rows = NextRows();
    const double started = Clock::System().Now();
    texture->Upload(rows, level, 0, static_cast<int>(sent / RowBytes()));
    ProcessWide<SliceSize>().Observe(rows.size(), Clock::System().Now() - started);
    sent += rows.size();
    if (sent < LevelBytes(options, level)) return;
    // The levels lie one after another in the buffer, so the next one starts where this one ended.
    levelStart += std::exchange(sent, 0);
    ++level;
  }

  void Drop() {
    texture.Reset();
    levels = {};
  }

  const TextureOptions options;
  PooledBuffer levels;
  const CancelToken token;
  Owned<Texture> texture;
  int level = 0;
  std::size_t levelStart = 0, sent = 0;
  std::exception_ptr error;
  CancelRegistration cancel;
};

class Queue {
 public:
  static Queue& Get() { return ProcessWide<Queue>(); }

  void Enqueue(std::shared_ptr<TextureUpload> upload, SharedBoost boost) {
    if (!boost) boost = std::make_shared<WorldLoadBoost>(WorldLoadPriority::Current());
    pending.Enqueue(std::move(boost), Clock::System().Now(), std::move(upload));
    GamePerformance::Counter("Textures.UploadQueue", pending.Count());
    Request();
  }

  int Count() const { return pending.Count() + allocating; }

  int allocating = 0;  // large textures that wait for their memory before they queue

 private:
  struct Budget {
    double seconds;
    std::int64_t bytes;
  };

  void Request() {
    // `posted` keeps a second Pump from being posted, which would double the budget of a frame.
    if (pending.Count() > 0 && !std::exchange(posted, true)) MainThread::Post([] { Get().Pump(); });
  }

  Budget BudgetNow() const {
    const LoadingSituation& situation = LoadingSituation::Now();
    const std::int64_t bytes = Scheduler::BytesPerFrame();
    // With nothing to spend, Pump still takes its first step, which gives one step per call.
    if (situation.stepByStep) return {0, 0};
    if (situation.loadingBurst) return {Scheduler::LoadingSecondsPerFrame, bytes * Scheduler::LoadingBytesMultiplier};
    // At a base of 4 MiB, this case allows 4.5 ms and 8 MiB, and the loading burst above 12 ms and
    // 16 MiB.
    if (pending.Count() >= Scheduler::BacklogEntries || situation.viewHoles)
      return {Scheduler::SecondsPerFrame * Scheduler::BacklogMultiplier, bytes * 2};
    return {Scheduler::SecondsPerFrame, bytes};
  }

  // Posted functions run once a frame, so each call has the budget of one frame.
  void Pump() {
    // Cleared first, so that Request can post the next call.
    posted = false;
    Budget left = BudgetNow();
    for (bool first = true; pending.Count() > 0;) {
      // The copy keeps the upload alive while Report runs continuations, which may change the
      // queue.
      const std::shared_ptr<TextureUpload> upload = pending.Peek();
      if (upload->IsFinished()) {
        pending.Dequeue();
        continue;
      }
      // The first step is always taken, however small the budget.
      const std::int64_t bytes = upload->NextBytes();
      // Finished entries were skipped above, so they do not use up the free first step.
      if (!std::exchange(first, false) && (bytes > left.bytes || SliceSize::Seconds >= left.seconds)) break;
      const double started = Clock::System().Now();
      {
        const auto scope = GamePerformance::Measure("Textures.Upload");
        upload->Step();
      }
      left.seconds -= Clock::System().Now() - started;
      // `bytes` was read before the step, which moves the position and may change the slice size.
      left.bytes -= bytes;
      GamePerformance::Increment("Textures.UploadBytes", bytes);
      upload->Report();
    }
    Request();
  }

  WorldLoadQueue<std::shared_ptr<TextureUpload>> pending;
  bool posted = false;
};

Task<Owned<Texture>> Enqueue(std::shared_ptr<TextureUpload> upload, SharedBoost boost) {
  // Taken before `upload` is moved away.
  auto task = upload->done.Task();
  Queue::Get().Enqueue(std::move(upload), std::move(boost));
  return task;
}

Task<Owned<Texture>> UploadLarge(TextureOptions options, PooledBuffer levels, SharedBoost boost, CancelToken token) {
  Owned<Texture> texture;
  {
    ++Queue::Get().allocating;
    // Also runs when the allocation fails or is cancelled, so Pending does not stay too high.
    const AtExit allocated([] { --Queue::Get().allocating; });
    texture = co_await AllocateTexture(options).Until(token);
  }
  // A cancel may arrive after the memory is ready but before this resumes.
  token.ThrowIfCancelled();
  co_return co_await Enqueue(
      std::make_shared<TextureUpload>(std::move(options), std::move(levels), token, std::move(texture)),
      std::move(boost));
}

}  // namespace

Task<Owned<Texture>> Scheduler::Upload(TextureOptions options, PooledBuffer levels, SharedBoost boost,
                                       CancelToken token) {
  RequireMainThread("Scheduling a texture upload");
  token.ThrowIfCancelled();
  std::size_t needed = 0;
  for (int level = 0; level < options.levels; ++level) needed += LevelBytes(options, level);
  // The buffer must hold exactly these levels, since slices are located by computed offsets alone.
  if (needed != levels.size() || options.layers != 0)
    throw ArgumentError(Concat("These are not the levels of texture '", options.name, "'"), "levels");
  if (!IsQuickToAllocate(options)) return UploadLarge(std::move(options), std::move(levels), std::move(boost), token);
  return Enqueue(std::make_shared<TextureUpload>(std::move(options), std::move(levels), token), std::move(boost));
}

int Scheduler::Pending() { return Queue::Get().Count(); }

std::int64_t Scheduler::BytesPerFrame() {
  // Without an engine the memory counts as 0, which selects the smallest tier.
  const int megabytes = Engine::Exists() ? Engine::Current().device.facts.memoryMb : 0;
  const std::int64_t tier = (megabytes <= 3072 ? 2 : megabytes <= 6144 ? 4 : 6) * Mebibyte;
  // A factor of 0.1 on 2 MiB would leave about 205 KiB, so the minimum of 512 KiB applies.
  return std::max(LeastBytesPerFrame, std::int64_t(GameGraphicsSettings::StreamingBudgetFactor() * double(tier)));
}

}  // namespace orvessa
