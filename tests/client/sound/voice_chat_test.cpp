/*
 * Drives a client's voice chat through the HUD button, the preferences and scripted devices, and
 * checks which voice commands go out and when the microphone is open. The fixture hands a scripted
 * microphone and scripted permissions to the rig and points the voice connection at the rig's
 * voice port. Tests that need a connection wait for it before they tap, since a tap cannot open
 * the microphone earlier. Two tests put their own endpoint in its place, to control what the voice
 * server reports or to make it unreachable.
 */
#include <gmock/gmock.h>

#include "audio/audio_features.h"
#include "engine/device/device.h"
#include "hud/others_hud.h"
#include "runtime/socket.h"
#include "settings/sound/voice_chat_preferences.h"
#include "support/audio/voice_frames.h"
#include "support/client/window_rig.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

using namespace testing;
using support::Wire;

class VoiceInTheGame : public Test {
 protected:
  // Drops what went out while the client started, so that a test's first Commands() lists only
  // what the test itself has caused.
  VoiceInTheGame() { rig.Sent(); }

  void TurnOn() {
    VoiceChatPreferences::enabled.Set(true);
    rig.Until([&] { return voice.Connected(); });
  }
  static std::string Said(std::string_view action) { return Wire(Concat("49 '.voice ", action, "' 00000000")); }
  std::vector<std::string> Commands() { return rig.Sent("49"); }
  // Runs a frame first, so that the client can act on the last tap. Each call also checks that the
  // hook for the mark over the player's own head agrees with the microphone.
  bool Records() {
    rig.player.Frame();
    EXPECT_EQ(rig.features.othersHud->nameplates.hooks.voiceAudible(rig.client.stores.world.PlayerId()),
              microphone->open)
        << "it is shown over his own head";
    return microphone->open;
  }

  // The order of these members matters: the rig's callback uses the microphone and the
  // permissions, and the initializer of voice uses the rig.
  const std::shared_ptr<ScriptedVoice> microphone = std::make_shared<ScriptedVoice>();
  const std::shared_ptr<ScriptedPermissions> permissions = std::make_shared<ScriptedPermissions>();
  WindowRig rig{{.prepare = [this](Device& device) {
    device.voice = microphone;
    device.permissions = permissions;
    permissions->granted = {Permission::Microphone, Permission::Notifications};
  }}};
  // The lambda is called at once, so the endpoint is replaced before a test can turn voice chat
  // on.
  VoiceChat& voice = [this]() -> VoiceChat& {
    rig.features.audio->voice.otherEndpoint = [this] { return VoiceEndpoint{"", rig.servers.VoicePort()}; };
    return rig.features.audio->voice;
  }();
};

TEST_F(VoiceInTheGame, AnUnansweredRequestForABindingIsRepeatedEverMoreRarely) {
  // A muted packet still appears in Sent(), but no answer comes.
  rig.Mute("49");
  VoiceChatPreferences::enabled.Set(true);
  rig.player.Frame();
  EXPECT_THAT(Commands(), ElementsAre(StartsWith(Said("native_sync"))));
  // The pause doubles each time. 0.1 seconds before its end nothing may have gone out, and 0.1
  // seconds after it exactly one request has.
  for (const double wait : {5, 10, 20}) {
    rig.Advance(wait - 0.1);
    EXPECT_THAT(Commands(), IsEmpty());
    rig.Advance(0.2);
    EXPECT_THAT(Commands(), SizeIs(1));
  }
  rig.player.Tap("#hud-voice");
  EXPECT_FALSE(Records());
  EXPECT_TRUE(rig.Sees("Аудиочат подключается к серверу"));
}

TEST_F(VoiceInTheGame, RoutesAreToggledOneAtATimeAndAgainOnlyWhenAToggleWasLost) {
  UdpSocket server = UdpSocket::Bind();
  voice.otherEndpoint = [&] { return VoiceEndpoint{"", server.Port()}; };
  rig.Mute("49");
  // The binding comes as a marker inside a packet, and it has to be taken in without a window
  // opening.
  rig.Receive(Concat("19 00000000 '<!--QUORREL_VOICE_V3|", rig.client.stores.world.PlayerId(), '|',
                     std::string(64, '0'), "|0|0|1|1-->' 00000000 00000000"));
  EXPECT_FALSE(rig.windows.IsOpen());
  VoiceChatPreferences::SetRoutes(10);
  VoiceChatPreferences::enabled.Set(true);
  rig.player.Frame();
  Bytes hello(100);
  ASSERT_EQ(server.Receive(hello, 60), 59);

  Byte frames = 0;  // sent as the volume, to tell when a frame has arrived
  // Two reports may carry the same routes, so only the new volume proves that this one has been
  // handled. Control() is tested first because it may still be null.
  const auto report = [&](Byte routes) {
    ++frames;
    server.Send(support::VoiceFrame(3, frames, {1, 1, routes, frames, 70}));
    rig.Until([&] { return voice.Control() && voice.Control()->volume == frames; });
    rig.player.Frame();
    return Commands();
  };
  EXPECT_THAT(report(1), ElementsAre(StartsWith(Said("toggle_clan"))));
  rig.Advance(1);
  EXPECT_THAT(report(1), IsEmpty());
  rig.Advance(0.6);
  EXPECT_THAT(Commands(), IsEmpty());  // that frame may have been sent before the toggle arrived
  // The wanted routes are 10, that is 2 + 8. A report of 1 lacks 2, so clan is toggled; 3 still
  // lacks 8, so alliance is; 11 has 1 too many, so party is. The first pass repeats the toggle
  // that got lost, now that a fresh report still shows the old routes.
  for (const auto& [routes, toggle] : {std::pair(1, "toggle_clan"), {3, "toggle_alliance"}, {11, "toggle_party"}}) {
    EXPECT_THAT(report(Byte(routes)), ElementsAre(StartsWith(Said(toggle))));
    rig.Advance(1.6);
  }
  EXPECT_THAT(report(10), IsEmpty());
}

TEST_F(VoiceInTheGame, TheMicrophoneIsOpenOnlyWhileThePlayerTalks) {
  TurnOn();
  EXPECT_FALSE(Records());
  rig.player.Tap("#hud-voice");
  EXPECT_TRUE(Records());
  rig.player.Tap("#hud-voice");
  EXPECT_FALSE(Records());
  // The tap above has just closed the microphone. A tap 0.25 seconds later is ignored, and the one
  // 0.5 seconds after the closing opens it again.
  for (const bool opens : {false, true}) {
    rig.clock.Advance(0.25);
    rig.player.Tap("#hud-voice");
    EXPECT_EQ(Records(), opens) << "the second half of a double tap closes it, too";
  }
  rig.player.Tap("#hud-voice");
  // Without this pause the press below could count as the second half of a double tap.
  rig.clock.Advance(1);

  VoiceChatPreferences::hold.Set(true);
  rig.player.Press("#hud-voice");
  rig.player.Tap("#hud-voice", 1);
  EXPECT_TRUE(Records());
  // The button is rebuilt under the finger, and the press has to outlive that.
  const int rebuilds = rig.features.uiPass.RebuildCount();
  rig.features.ui.toolkitUiDirty = rig.features.ui.toolkitDirty = true;
  rig.Until([&] { return rig.features.uiPass.RebuildCount() > rebuilds; });
  EXPECT_TRUE(Records());
  rig.player.Release();
  EXPECT_FALSE(Records());
  VoiceChatPreferences::hold.Set(false);

  // Each pair begins and ends an interruption. The disconnect has no end, so it must stay last:
  // the loop stops there.
  const std::pair<std::function<void()>, std::function<void()>> interruptions[] = {
      {[&] { rig.engine.SetFocused(false); }, [&] { rig.engine.SetFocused(true); }},
      {[&] { rig.engine.SetPaused(true); }, [&] { rig.engine.SetPaused(false); }},
      {[&] { VoiceChatPreferences::enabled.Set(false); }, [&] { VoiceChatPreferences::enabled.Set(true); }},
      {[&] { rig.Visit("voice tx_off"); }, [&] { voice.ChangeVoice("tx_on"); }},
      {[&] { rig.Disconnect(); }, {}}};
  for (const auto& [begin, end] : interruptions) {
    rig.player.Tap("#hud-voice");
    EXPECT_TRUE(Records());
    begin();
    EXPECT_FALSE(Records());
    if (!end) break;
    end();
    rig.clock.Advance(VoiceChat::ReconnectSeconds);
    // A closed microphone proves something only once transmitting is allowed again. It must not
    // reopen by itself.
    rig.Until([&] { return voice.MayTransmit(); });
    rig.Settle();
    EXPECT_FALSE(Records());
  }
}

TEST_F(VoiceInTheGame, AnOutageIsToldOnceHoweverManyAttemptsFollow) {
  int attempts = 0;
  bool up = false;
  // The temporary socket is gone after this statement, which leaves a port where nobody listens.
  const int closed = UdpSocket::Bind().Port();
  voice.otherEndpoint = [&] {
    ++attempts;
    return VoiceEndpoint{"", up ? rig.servers.VoicePort() : closed};
  };
  // The endpoint is asked for at each attempt, which makes the attempts countable. The steps are
  // short because the condition wants exactly two more.
  const auto fails = [&] {
    rig.Until([&, before = attempts] {
      rig.clock.Advance(0.1);
      return attempts == before + 2;
    });
  };
  VoiceChatPreferences::enabled.Set(true);
  // The second round shows that a connection in between makes the next outage news again.
  for (int outage = 0; outage < 2; ++outage) {
    rig.Until([&] { return rig.Sees("Голосовое соединение недоступно"); });
    fails();
    EXPECT_FALSE(rig.Sees("Голосовое соединение недоступно"));
    up = true;
    rig.clock.Advance(VoiceChat::ReconnectSeconds);
    rig.Until([&] { return voice.Connected(); });
    rig.player.Frame();
    up = false;
    VoiceChatPreferences::enabled.Set(false);
    rig.player.Frame();
    rig.clock.Advance(VoiceChat::ReconnectSeconds);
    VoiceChatPreferences::enabled.Set(true);
  }
}

TEST_F(VoiceInTheGame, WhileItIsOffTheButtonLeadsToItsSettingsWhichSteerTheServer) {
  rig.Tap("#hud-voice");
  rig.Tap("#voice-enabled");
  rig.Until([&] { return rig.Enabled("#voice-server-settings"); });
  rig.Tap("#voice-volume-down");
  rig.Until([&] { return rig.Sees("Громкость на сервере: 90%"); });
  EXPECT_FALSE(Records());
}

TEST_F(VoiceInTheGame, WithoutThePermissionThePlayerIsAskedAndMustPressAgain) {
  TurnOn();
  permissions->granted.erase(Permission::Microphone);
  rig.Advance(0.6);
  rig.player.Tap("#hud-voice");
  EXPECT_FALSE(Records());
  EXPECT_TRUE(rig.Sees("Микрофон отключён"));

  // The system refuses without showing a question, so only its settings can help.
  permissions->answer = Permissions::Answer::NeverAgain;
  // The first tap asks, is refused and leads to the system's settings. The second goes there
  // directly, hence one request and two openings.
  rig.Tap("#voice-mic-enable");
  rig.Tap("#voice-mic-enable");
  EXPECT_THAT(permissions->Calls(), Contains("Request Microphone").Times(1));
  EXPECT_THAT(permissions->Calls(), Contains("OpenSettings").Times(2));

  // The refusal is remembered in this preference, which would keep the client from asking again.
  VoiceChatPreferences::microphoneBlocked.Set(false);
  permissions->answer = Permissions::Answer::Granted;
  rig.Tap("#voice-mic-enable");
  EXPECT_TRUE(rig.Sees("Микрофон разрешён. Нажмите кнопку ещё раз."));
  EXPECT_FALSE(Records());

  microphone->failing = true;
  rig.player.Tap("#hud-voice");
  EXPECT_FALSE(Records());
  EXPECT_TRUE(rig.Sees("Не удалось открыть аудиочат."));
}

}  // namespace
}  // namespace orvessa
