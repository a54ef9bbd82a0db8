/*
 * Creates the sound and voice features and connects them to the scene, the chat and the HUD.
 * Sounds ask for positions and cameras through a small adapter over the actors and the view, while
 * events start, reset or rebind the game's audio. The voice button is wired in a second step,
 * because it needs the audio from the first step as well as both parts of the HUD.
 */
#include "client/wiring/audio.h"

#include "actors/actor_features.h"
#include "audio/audio_features.h"
#include "audio/playback/chat_sounds.h"
#include "client/client_features.h"
#include "engine/render/camera.h"
#include "hud/hud_features.h"
#include "hud/others_hud.h"
#include "hud/voice/voice_button.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "inventory/panel/settings_page.h"
#include "sandbox/sandbox_servers.h"
#include "windows/chat/chat_lines.h"
#include "windows/game_windows.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

// Lets the audio ask about the scene without depending on the actors or the view. It holds
// references only, so the actor state and the view must outlive it.
class ActorScene final : public SoundScene {
 public:
  ActorScene(const ActorState& actors, const WorldView& view) : actors(actors), view(view) {}

  std::optional<Vec3> PresentedPosition(int objectId) const override {
    // An actor that is not shown has no position; the caller gets an empty result instead of the
    // origin.
    const ShownActor* shown = actors.Find(objectId);
    return shown ? std::optional(shown->position) : std::nullopt;
  }
  const SceneObject* Avatar(int objectId) const override { return actors.Avatar(objectId); }
  const SceneObject* GameplayCamera() const override { return &view.Orbit().View().Owner(); }
  std::string_view Form(const WorldEntity& player) const override {
    const std::string_view modelId = ActorTemplates::ResolveCharacterModel(player);
    // Keeps what follows the first hyphen: "a-b-c" gives "b-c". Without a hyphen find returns
    // npos, adding 1 wraps it to 0, and the whole name is returned.
    return modelId.substr(modelId.find('-') + 1);
  }

 private:
  const ActorState& actors;
  const WorldView& view;
};

}  // namespace

void WireAudio(ClientFeatures& f) {
  f.audio = std::make_unique<AudioFeatures>(f.engine, f.client, std::make_unique<ActorScene>(f.actors, f.view));
  f.audio->Join(f.packets);
  GameAudio& game = f.audio->game;
  // The bank is read from the host's state when the event comes, so each binding uses the content
  // that is current then.
  f.wires.push_back(f.host.ContentBound().Subscribe([&] { game.BindAudioBank(f.host.State().content.gameAudioBank); }));
  f.wires.push_back(f.regionEntry.PlayerTeleported.Subscribe([&] { game.ResetGameAudio(); }));
  f.wires.push_back(
      f.actorFeatures->clips.NpcClipStarted.Subscribe(std::bind_front(&GameAudio::QueueAnimationSounds, &game)));
  f.wires.push_back(f.windows->Get<ChatLines>().LineReceived.Subscribe(
      [&f](const ChatMessage& line, double age) { ChatSounds::Observe(line, f.client.stores.world.PlayerId(), age); }));
  f.audio->voice.otherEndpoint = [&sandbox = f.sandbox]() -> std::optional<VoiceEndpoint> {
    // This check comes first because the server is dereferenced below; outside the sandbox the
    // result is empty.
    if (!sandbox.IsVisited()) return {};
    return VoiceEndpoint{SandboxServers::Host(), sandbox.Servers()->VoicePort()};
  };
}

void WireVoiceButton(ClientFeatures& f) {
  f.voiceButton = std::make_unique<VoiceButton>(f.hud->context, f.audio->voice);
  // The callbacks below refer to the button itself, so it must not be replaced while they are in
  // use.
  VoiceButton& button = *f.voiceButton;
  button.openVoiceSettings = [&f] { f.panel->Get<SettingsPage>(PanelTab::Settings).OpenVoiceSettings(); };
  f.othersHud->nameplates.hooks.voiceAudible = [&voice = f.audio->voice, &world = f.client.stores.world](int id) {
    // The player's own sign follows the recording, the signs of others follow whether their voice
    // is audible.
    return id == world.PlayerId() ? voice.Recording() : voice.Audible(id);
  };
  f.hud->layer.Add(HudOrder::Toolbar,
                   {"voice button", [&](const HudPlaces& places) { button.BuildVoiceToolbarButton(places.toolbar); }});
  f.uiPass.updaters.push_back({"voice button", [&] { button.UpdateVoiceHud(); }});
}

}  // namespace orvessa
