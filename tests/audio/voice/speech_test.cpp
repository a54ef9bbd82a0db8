/*
 * Sends a sung 300 Hz tone through real UDP transports and measures what comes out of the
 * listener's mixer. The first half runs speaker, voice server and listener together; in the second
 * half the test itself answers on a bare socket, so it can lose, delay and repeat frames. Two
 * kinds of time meet here: the manual clock moves only when a test advances it, while datagrams
 * need real time, so the loops poll with StepUntil before they mix. Sound therefore has to be
 * captured, received, ticked and mixed in that order.
 */
#include <gmock/gmock.h>

#include <numbers>

#include "audio/voice/voice_chat_audio.h"
#include "audio/voice/voice_opus.h"
#include "engine/audio/audio.h"
#include "engine/device/device.h"
#include "sandbox/audio/voice_server.h"
#include "support/audio/listening.h"
#include "support/audio/voice_frames.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

using namespace testing;

// Two players who share a mixer. Their time passes frame by frame; the network takes real time.
class Speech : public EngineFixture {
 protected:
  // Runs after mouth and ear have been built, so the device must be in place before
  // StartMicrophone, not before their construction.
  Speech() { engine.device.voice = microphone; }

  // The phase comes from sung, which survives the call, so that pieces of different length join
  // without a click. sung also tells the tests how many whole frames of 160 samples are due.
  std::vector<std::int16_t> Sing(int count) {
    std::vector<std::int16_t> samples;
    for (; count > 0; --count)
      samples.push_back(std::int16_t(5000 * std::sin(2 * std::numbers::pi * 300 * sung++ / 8000)));
    return samples;
  }

  std::unique_ptr<VoiceTransport> Join(int id, int port, sandbox::VoiceServer::Terms terms = {}) {
    auto transport =
        std::make_unique<VoiceTransport>("127.0.0.1", port, VoiceBinding{id, server.Admit(id, terms)}, clock);
    StepUntil([&] { return transport->Current().connected; });
    return transport;
  }

  // Returns the share of hundredths of a second in which the song can be heard.
  static double Unbroken(const Heard& heard) {
    // Samples of two channels at 48 kHz: 480 pairs are 10 ms. A shorter tail is left out, and a
    // recording without one whole slice gives 0/0, which fails the comparisons.
    constexpr std::ptrdiff_t Slice = 2 * 480;
    double loud = 0, all = 0;
    for (auto at = heard.samples.begin(); heard.samples.end() - at >= Slice; at += Slice, ++all)
      loud += Heard{{at, at + Slice}}.Rms() > 0.05;
    return loud / all;
  }

  ManualClock clock;
  sandbox::VoiceServer server;
  const std::shared_ptr<ScriptedVoice> microphone = std::make_shared<ScriptedVoice>();
  VoiceChatAudio mouth{engine, clock}, ear{engine, clock};
  int sung = 0;
};

class SpeechAtPictureRates : public Speech, public WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(, SpeechAtPictureRates, Values(30, 60));

// Neither picture rate fits the 20 ms voice frame: at 60 a picture brings 133 or 134 samples, less
// than one frame, and at 30 it brings 266 or 267. Two seconds are 16000 samples, hence exactly 100
// frames.
TEST_P(SpeechAtPictureRates, ReachesTheOthersMixerWithoutLosingAFrame) {
  const int rate = GetParam();
  const auto speaker = Join(1, server.Port()), listener = Join(2, server.Port());
  const auto deaf = Join(3, server.Port(), {.listen = false}), stranger = Join(4, server.Port(), {.routes = 2});
  mouth.StartMicrophone();
  speaker->Talk(true);
  Heard heard;
  for (int picture = 1; picture <= 2 * rate; ++picture) {
    clock.Advance(1.0 / rate);
    // Asks for the difference from the running total, so rounding never adds up: at 30 pictures
    // the totals are 266, 533, 800.
    microphone->Hear(Sing(8000 * picture / rate - sung));
    mouth.Capture(*speaker);
    StepUntil([&] {
      while (const auto frame = listener->TryReceive()) ear.Receive(*frame, 1);
      return ear.DecodedFrames() == sung / 160;
    });
    ear.Tick(1);
    const std::vector<float> mixed = engine.audio.Mix(engine.audio.Rate() / rate);
    // The first third of a second is mixed but not judged, since playback is still starting.
    if (picture > rate / 3) heard.Add(mixed);
  }
  EXPECT_EQ(ear.DecodedFrames(), 100);
  EXPECT_EQ(Unbroken(heard), 1);
  EXPECT_NEAR(heard.Rms(), 0.125, 0.015);
  EXPECT_EQ(deaf->Current().audioFrames + stranger->Current().audioFrames + speaker->Current().audioFrames, 0);

  EXPECT_TRUE(ear.Audible(1));
  clock.Advance(2.1);
  ear.Tick(1);
  EXPECT_EQ(ear.Speakers(), 0);
}

// The test plays the voice server, on a bad line.
class BadLine : public Speech {
 protected:
  BadLine() {
    EXPECT_EQ(Next(), "01 0101016446");
    socket.Send(Frame(3, {1, 1, 1, 100, 70}));
    StepUntil([&] { return transport->Current().connected; });
  }

  // A new number for each frame built; sending the same bytes again therefore repeats the old
  // number.
  Bytes Frame(int type, const Bytes& body) { return support::VoiceFrame(type, ++sequence, body); }
  // Returns the type and the payload of the client's next frame.
  std::string Next() {
    Bytes datagram(600);
    const std::size_t size = socket.Receive(datagram, 60).value();
    // The type is byte 5 and the payload starts at byte 22; the last 32 bytes are cut off too,
    // which makes 54 in all.
    return Hex(ByteSpan(datagram).subspan(5, 1)) + " " + Hex(ByteSpan(datagram).subspan(22, size - 54));
  }

  // Must stand before transport, whose initializer asks it for the port.
  UdpSocket socket = UdpSocket::Bind();
  std::optional<VoiceTransport> transport{std::in_place, "127.0.0.1", socket.Port(), VoiceBinding{.playerId = 1},
                                          clock};
  int sequence = 0;
};

TEST_F(BadLine, SpeechGoesOnWhenATenthOfItsFramesIsLostLateOrDoubled) {
  VoiceEncoder encoder;
  Heard heard;
  Bytes late;
  int inOrder = 0;
  for (int i = 1; i <= 120; ++i) {
    Bytes body{9, 0, 0, 0};
    for (const Byte byte : encoder.Encode(Sing(160))) body.push_back(byte);
    const Bytes frame = Frame(2, body);
    enum { Lost = 0, Late = 10, Doubled = 20 };
    const int fate = i % 30;
    if (fate == Late) late = frame;
    // In 120 rounds four frames are lost and four come late, so 112 are sent in order. A late
    // frame follows its successor and a doubled one repeats its number; neither may raise the
    // decoded count.
    if (fate != Lost && fate != Late) socket.Send(frame), ++inOrder;
    if (fate == Doubled) socket.Send(frame);
    if (fate == Late + 1) socket.Send(late);
    StepUntil([&] {
      while (const auto received = transport->TryReceive()) ear.Receive(*received, 1);
      return ear.DecodedFrames() >= inOrder;
    });
    clock.Advance(0.02);
    ear.Tick(1);
    const std::vector<float> mixed = engine.audio.Mix(960);
    if (i > 5) heard.Add(mixed);
  }
  EXPECT_EQ(ear.DecodedFrames(), 112);
  RecordProperty("unbroken", Concat(Unbroken(heard)));
  EXPECT_GT(Unbroken(heard), 0.85);
}

TEST_F(BadLine, TalkingIsAnnouncedRepeatedAndEndedWhenTheServerFallsSilent) {
  // Sent before Talk, so it must not reach the wire: the next frame read is the announcement.
  transport->SendAudio({0xEE});
  transport->Talk(true);
  EXPECT_EQ(Next(), "04 01");
  transport->SendAudio({0xAB});
  EXPECT_EQ(Next(), "02 ab");
  clock.Advance(0.5);
  EXPECT_EQ(Next(), "04 01");
  // Now 3.1 s have passed since the server's only answer. The client greets anew and takes back
  // its talking.
  clock.Advance(2.6);
  EXPECT_FALSE(transport->Current().connected);
  EXPECT_EQ(Next(), "01 0101016446");
  EXPECT_EQ(Next(), "04 00");
  transport.reset();
  EXPECT_EQ(Next(), "04 00");
}

TEST_F(BadLine, AServerThatIsGoneIsAFailure) {
  {
    // The moved socket closes at the end of this block, which leaves nobody on the port.
    const UdpSocket closing = std::move(socket);
  }
  clock.Advance(2);
  StepUntil([&] { return transport->Current().failed; });
  EXPECT_FALSE(transport->Current().control);
}

}  // namespace
}  // namespace orvessa
