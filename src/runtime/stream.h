#pragma once

#include <memory>
#include <span>
#include <utility>

#include "runtime/bytes.h"
#include "runtime/cancel.h"
#include "runtime/task.h"

// Calls do not block. One read and one write may run at the same time; a second of either fails with
// InvalidOperationError. The memory passed to a call must stay valid until its task completes, so use streams in
// WorkerTasks classes, never in MainTasks ones. After a cancelled or failed call a stream can only be closed.
namespace runtime {

class Reader {
 public:
  virtual ~Reader() = default;
  // One byte at least; 0 when the other side has ended. `into` must not be empty.
  virtual Task<std::size_t> Read(std::span<Byte> into, CancelToken token) = 0;
  // May be called on any thread, and repeatedly. Pending and later calls end with DisposedError. An object without
  // references and pending calls closes itself.
  virtual void Close() = 0;
};

class Stream : public Reader {
 public:
  // All of it.
  virtual Task<> Write(ByteSpan bytes, CancelToken token) = 0;
};

// EndOfStreamError when the other side ends first.
Task<> ReadExactly(std::shared_ptr<Reader> reader, std::span<Byte> into, CancelToken token);
// DataError when there is more than `maximum`.
Task<Bytes> ReadToEnd(std::shared_ptr<Reader> reader, std::size_t maximum, CancelToken token);

// Two ends in memory. As with a socket, a writer waits while much is unread, and what was written before a close still
// arrives.
std::pair<std::shared_ptr<Stream>, std::shared_ptr<Stream>> StreamPair();

}  // namespace runtime
