/*
 * Holds three kinds of stream, a pair, TCP and TLS, to the same rules about reading, writing,
 * cancelling and closing. The fixture connects two ends, near and far, and the tests act on one
 * and watch the other. Tasks are started first and awaited later, so that reads and writes
 * overlap.
 */
#include "runtime/stream.h"

#include <gmock/gmock.h>

#include "runtime/socket.h"
#include "runtime/tls.h"
#include "runtime/tls_identity.h"
#include "support/await.h"

namespace runtime {
namespace {

using support::Await;

// More bytes than the system buffers for a reader that does not read.
constexpr std::size_t tooMuch = 32 * 1024 * 1024;

class Streams : public testing::TestWithParam<std::string> {
 protected:
  Streams() {
    if (GetParam() == "Pair") {
      std::tie(near, far) = StreamPair();
    } else if (GetParam() == "Tcp") {
      Listener listener;
      near = Await(ConnectTcp("localhost", listener.Port(), {}));
      far = Await(listener.Accept({}));
    } else {
      const TlsIdentity root = TlsIdentity::MakeRoot();
      Listener listener(root.Issue({"127.0.0.1"}));
      // The connect is awaited before anybody accepts. The listener goes away at the end of the
      // block, while both streams live on.
      near = Await(ConnectTls("127.0.0.1", listener.Port(), {.onlyRoots = {root.certificate}}, {}));
      far = Await(listener.Accept({}));
    }
  }

  std::shared_ptr<Stream> near, far;
  Bytes room = Bytes(16);
};

TEST_P(Streams, CarryMuchBothWaysAtOnceAndThenEnd) {
  Bytes sent(6'000'000);
  RandomBytes(sent);
  Bytes back(sent.size());
  // Neither write can count on buffers for all 6,000,000 bytes, so both must make progress while
  // each side also reads.
  const Task<> there = near->Write(sent, {}), here = far->Write(sent, {});
  const Task<Bytes> arrived = ReadToEnd(far, sent.size(), {});
  Await(ReadExactly(near, back, {}));
  Await(there);
  Await(here);
  near->Close();
  EXPECT_TRUE(back == sent);
  EXPECT_TRUE(Await(arrived) == sent);
  EXPECT_THROW(Await(ReadExactly(far, room, {})), EndOfStreamError);
}

TEST_P(Streams, CloseEndsAPendingReadAndWrite) {
  const Bytes much(tooMuch);
  const Task<std::size_t> read = near->Read(room, {});
  const Task<> write = near->Write(much, {});
  // One read and one write may be pending at a time. A second is refused and leaves the first
  // alone.
  EXPECT_THAT(support::Thrown([&] { Await(near->Read(room, {})); }), testing::StartsWith("InvalidOperationError"));
  EXPECT_THAT(support::Thrown([&] { Await(near->Write(room, {})); }), testing::StartsWith("InvalidOperationError"));

  // Two threads may close the same stream at once, and both calls must return.
  const Task<> elsewhere = RunOnWorker([stream = near] { stream->Close(); });
  near->Close();
  EXPECT_THROW(Await(read), DisposedError);
  EXPECT_THROW(Await(write), DisposedError);
  EXPECT_THROW(Await(near->Read(room, {})), DisposedError);
  Await(elsewhere);
}

TEST_P(Streams, ACancelGivesTheMemoryBack) {
  const CancelSource cancel;
  auto into = std::make_unique<Bytes>(16), much = std::make_unique<Bytes>(tooMuch);
  const Task<std::size_t> read = near->Read(*into, cancel.Token());
  const Task<> write = near->Write(*much, cancel.Token());
  cancel.Cancel();
  EXPECT_THROW(Await(read), CancelledError);
  EXPECT_THROW(Await(write), CancelledError);

  into.reset();  // the address sanitizer reports any further use of them
  much.reset();
  // These bytes would land in the freed memory if the cancelled read were still waiting for them.
  Await(far->Write(room, {}));
  // More than 1000 bytes of the cancelled write had already gone out, which breaks the limit.
  EXPECT_THROW(Await(ReadToEnd(far, 1000, {})), DataError);
}

TEST_P(Streams, APeerThatVanishesFailsTheWriter) {
  const Bytes much(tooMuch);
  const Task<> write = near->Write(much, {});
  far.reset();
  MainThread::RunUntil(write);
  const auto* error = ErrorAs<SocketError>(write.Error());
  ASSERT_TRUE(error);
  EXPECT_EQ(error->reason, SocketError::Reason::Reset);
}

TEST_P(Streams, WhatWasWrittenBeforeACloseArrives) {
  Await(far->Write(AsBytes("farewell"), {}));
  // Releases the last handle without a Close. What was written must still arrive.
  far.reset();
  EXPECT_EQ(Await(ReadToEnd(near, 8, {})), ToBytes("farewell"));
}

INSTANTIATE_TEST_SUITE_P(, Streams, testing::Values("Pair", "Tcp", "Tls"), [](auto info) { return info.param; });

}  // namespace
}  // namespace runtime
