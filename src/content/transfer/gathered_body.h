#pragma once

#include <exception>
#include <memory>

#include "measure/base.h"
#include "runtime/buffers.h"
#include "runtime/stream.h"

namespace orvessa {

// A small response body that is first received into memory, so that its connection need not wait for the disk. Reading
// it then gives the same result as reading the body itself: the bytes that arrived, followed by the failure, if there
// was one.
class GatheredBody final : public Reader, public WorkerTasks {
 public:
  GatheredBody(std::shared_ptr<Reader> body, std::size_t expected);

  // Once, before the first read. True when the body has ended at exactly the expected length.
  Task<bool> Gather(CancelToken token);
  Task<std::size_t> Read(std::span<Byte> into, CancelToken token) override;
  void Close() override { body->Close(); }

 private:
  const std::shared_ptr<Reader> body;
  const PooledBuffer buffer;  // one byte longer than expected, to notice an excess
  ByteSpan unread;
  std::exception_ptr failure;
};

}  // namespace orvessa
