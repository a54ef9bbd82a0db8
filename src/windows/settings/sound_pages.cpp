/*
 * Builds the settings pages for game volume, voice chat and chat message signals. Device settings
 * are written straight into the static stores, while settings that belong to the voice server are
 * sent as named actions through the voice hooks. A change to the stored voice preferences is
 * followed by TellVoice, so the hook runs with the new value in place. Most rows show the value
 * read when the page was built; the voice status and the microphone request are updated through
 * KeepFresh. The callbacks hold the hooks by reference, so the SettingsContext must outlive the
 * elements of the page.
 */
#include "audio/playback/chat_sounds.h"
#include "settings/sound/game_audio_settings.h"
#include "settings/sound/voice_chat_preferences.h"
#include "windows/settings/page_builders.h"

namespace orvessa::settings_rows {
namespace {

using Sound = GameAudioSettings;
using Voice = VoiceChatPreferences;

// Parts of element names, indexed by channel number. The order must match GameAudioChannel,
// because BuildSoundSettings uses one index for both; the titles on screen come from Sound::Label
// instead.
constexpr std::string_view ChannelNames[Sound::ChannelCount] = {"music",  "ambience",  "combat",       "footsteps",
                                                                "voices", "interface", "notifications"};
// The position of a title decides its bit in the route mask, so reordering the titles would change
// what each toggle selects.
constexpr const char* RouteTitles[] = {L::N("Группа"), L::N("Клан"), L::N("Игроки рядом"), L::N("Альянс")};

// The starting value is captured by copy, so `current` keeps returning the level from the time the
// page was built. The name is wrapped here: "music" becomes "sound-music-volume".
void SoundSlider(ToolkitUI::Parent parent, std::string title, std::string_view name, float value,
                 std::function<void(float)> changed) {
  SettingsSlider(parent, {std::move(title), Concat("sound-", name, "-volume"), 0, 1, [value] { return value; }, Percent,
                          std::move(changed)});
}

Ref<Element> StepperRow(ToolkitUI::Parent parent, std::string_view title) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row settings-row settings-stepper-row");
  ToolkitUI::Text(row, title, "grow settings-row-title");
  return row;
}

// Call this after the preference is stored, so that the hook can read the new value. Without a
// hook the preference is still stored.
void TellVoice(const VoiceSettingsHooks& hooks) {
  if (hooks.voicePreferencesChanged) hooks.voicePreferencesChanged();
}

// Nothing is stored here: the action, such as "tx_on" or "radius_up", is only passed on, so
// without a hook the press has no effect.
void ChangeVoice(const VoiceSettingsHooks& hooks, std::string_view action) {
  if (hooks.changeVoice) hooks.changeVoice(action);
}

void AddVoiceStatus(const VoiceSettingsHooks& hooks, ToolkitUI::Parent page) {
  const Ref<Label> status = ToolkitUI::Text(page, {}, "settings-note");
  status->SetName("voice-status");
  // The hook is asked again at each refresh. A missing hook and an empty answer both give the
  // prompt to enter the game.
  KeepFresh(status, [status, &hooks] {
    const std::string text = hooks.voiceStatus ? hooks.voiceStatus() : "";
    status->SetText(text.empty() ? L::T("Войдите в игру для подключения") : text);
  });
}

void BuildVoiceMicrophonePermission(SettingsContext& context, ToolkitUI::Parent page) {
  const VoiceSettingsHooks& hooks = context.voice;
  const Ref<Element> row = StepperRow(page, L::T("Микрофон отключён"));
  row->SetName("voice-microphone-permission");
  const auto enable = [&hooks] {
    if (hooks.enableVoiceMicrophone) hooks.enableVoiceMicrophone();
  };
  context.toolkit.Button(row, L::T("Включить"), enable,
                         {.name = "voice-microphone-enable", .classes = "settings-step"});
  const Ref<Label> note = ToolkitUI::Text(page,
                                          L::T("Без микрофона вы слышите игроков, но не можете говорить. Если Android "
                                               "больше не показывает запрос, кнопка откроет настройки приложения."),
                                          "settings-note");
  // The row and its note are shown or hidden together. A missing hook counts as a microphone that
  // is not missing, so both stay hidden.
  KeepFresh(page, [row, note, &hooks] {
    const bool missing = hooks.voiceMicrophoneMissing && hooks.voiceMicrophoneMissing();
    row->Show(missing);
    note->Show(missing);
  });
}

void AddTalkButtonRows(SettingsContext& context, ToolkitUI::Parent page) {
  SettingsHeading(page, L::T("Кнопка микрофона"));
  SettingsSegment(context.toolkit, page,
                  {.name = "voice-mode",
                   .choices = {L::T("Удерживать"), L::T("Нажать / выключить")},
                   .current = [] { return Voice::hold() ? 0 : 1; },
                   .changed =
                       [&hooks = context.voice](int index) {
                         // Index 0 means hold, which must agree with `current` above.
                         Voice::hold.Set(index == 0);
                         TellVoice(hooks);
                       }});
  // The mode is read once here. The text still follows a switch, because the segment requests a
  // rebuild when used.
  SettingsNote(page, Voice::hold()
                         ? L::T("Нажмите микрофон на экране, говорите и отпустите кнопку.")
                         : L::T("Нажмите микрофон на экране один раз, чтобы говорить, и ещё раз, чтобы выключить."));
  SettingsNote(
      page, L::T("При сворачивании игры и потере связи микрофон выключается. Для возобновления нажмите кнопку снова."));
}

void AddRouteRows(const VoiceSettingsHooks& hooks, ToolkitUI::Parent box) {
  SettingsHeading(box, L::T("Кому отправлять голос"));
  // The last active route stays ticked: one of them must remain on.
  const PageSync sync;
  for (int i = 0; i < std::ssize(RouteTitles); ++i) {
    // Route i owns bit i of the mask, so i = 2 gives 4.
    const int route = 1 << i;
    const auto chosen = [route] { return (Voice::Routes() & route) != 0; };
    const auto choose = [route, &hooks](bool on) {
      const int routes = on ? Voice::Routes() | route : Voice::Routes() & ~route;
      // With a mask of 4, switching off route 4 gives 4 & ~4 = 0, and nothing is stored or
      // announced. The refreshes that PageSync runs afterwards then set the toggle back to on.
      if (routes == 0) return;
      Voice::SetRoutes(routes);
      TellVoice(hooks);
    };
    // The toggle is created before its own refresh is added, yet its callback reaches the
    // refreshes of all routes, since the copies of PageSync share one list.
    sync.Add(SettingsToggle(box, {L::T(RouteTitles[i]), Concat("voice-route-", i), chosen(), sync.After(choose)}),
             chosen);
  }
  SettingsNote(box, L::T("Можно выбрать несколько каналов. Один канал должен оставаться включённым."));
}

// Adds a minus and a plus button around one server value. For "radius" and "100" the minus button
// reads "−100", is named "voice-radius-down" and sends "radius_down". The step is only a label:
// the action does not carry the amount, so the text must agree with what the receiver applies.
void AddVoiceStepper(SettingsContext& context, ToolkitUI::Parent box, std::string_view title, std::string_view what,
                     std::string_view step) {
  const Ref<Element> row = StepperRow(box, title);
  for (const auto& [sign, way] : {std::pair{"−", "down"}, std::pair{"+", "up"}}) {
    context.toolkit.Button(row, Concat(sign, step),
                           [&hooks = context.voice, action = Concat(what, '_', way)] { ChangeVoice(hooks, action); },
                           {.name = Concat("voice-", what, '-', way), .classes = "settings-step"});
  }
}

void AddServerRows(SettingsContext& context, ToolkitUI::Parent page) {
  const VoiceSettingsHooks& hooks = context.voice;
  // A single snapshot fills all the rows below. Without the hook a default view is used, so the
  // code needs no further checks.
  const VoiceSettingsView server = hooks.view ? hooks.view() : VoiceSettingsView{};
  const Ref<Element> box = ToolkitUI::Box(page);
  box->SetName("voice-server-settings");
  // Disabling the box covers the toggles, routes and steppers in it, so they need no checks of
  // their own.
  box->SetEnabled(Voice::enabled() && server.ready);

  SettingsToggle(box, {L::T("Разрешить передачу голоса"), "voice-transmit", server.transmit,
                       [&hooks](bool on) { ChangeVoice(hooks, on ? "tx_on" : "tx_off"); }});
  SettingsToggle(box, {L::T("Слушать игроков"), "voice-listen", server.listen,
                       [&hooks](bool on) { ChangeVoice(hooks, on ? "listen_on" : "listen_off"); }});
  AddRouteRows(hooks, box);
  AddVoiceStepper(context, box, Concat(L::T("Расстояние: "), server.radius), "radius", "100");
  AddVoiceStepper(context, box, Concat(L::T("Громкость на сервере: "), server.volume, '%'), "volume", "10%");
}

// ChatSounds::Set takes the switch, the sound and the level together. Each callback therefore
// reads the two values it does not change at the moment of use; values captured at build time
// would undo changes made in the neighbouring rows.
void AddChatSoundRows(ToolkitUI& toolkit, ToolkitUI::Parent page, ChatSoundKind kind) {
  using Chimes = ChatSounds;
  // The slider gets `name` and not `prefix`, because SoundSlider adds "sound-" itself.
  const std::string name = Concat("chat-", Chimes::Key(kind)), prefix = Concat("sound-", name);
  SettingsToggle(page, {Chimes::Label(kind), prefix + "-enabled", Chimes::Enabled(kind),
                        [kind](bool on) { Chimes::Set(kind, on, Chimes::Sound(kind), Chimes::Volume(kind)); }});
  SettingsSelect(page, {L::T("Звук"), prefix + "-sound", Chimes::SoundNames(), [kind] { return Chimes::Sound(kind); },
                        [kind](int choice) {
                          Chimes::Set(kind, Chimes::Enabled(kind), choice, Chimes::Volume(kind));
                          // The preview comes after the new choice is stored, since it is given
                          // only the kind and not the sound.
                          Chimes::Preview(kind);
                        }});
  SoundSlider(page, L::T("Громкость"), name, Chimes::Volume(kind),
              [kind](float level) { Chimes::Set(kind, Chimes::Enabled(kind), Chimes::Sound(kind), level); });
  SettingsAction(toolkit, page, L::T("Прослушать"), [kind] { Chimes::Preview(kind); }, {.name = prefix + "-preview"});
}

}  // namespace

void BuildSoundSettings(SettingsContext& context, ToolkitUI::Parent page) {
  page->SetName("sound-settings-content");
  SettingsHeading(page, L::T("Общее"));
  SettingsToggle(page, {L::T("Все звуки"), "sound-master-enabled", Sound::MasterEnabled(),
                        [](bool on) { Sound::SetMaster(Sound::Master(), on); },
                        L::T("Громкость меняется сразу. Категории отключаются независимо.")});
  // The level and the switch are stored by one call, so each row passes the other's current value
  // along and leaves it unchanged.
  SoundSlider(page, L::T("Общая громкость"), "master", Sound::Master(),
              [](float level) { Sound::SetMaster(level, Sound::MasterEnabled()); });

  SettingsHeading(page, L::T("Категории"));
  for (int i = 0; i < Sound::ChannelCount; ++i) {
    const auto channel = GameAudioChannel(i);
    SettingsToggle(page, {Sound::Label(channel), Concat("sound-", ChannelNames[i], "-enabled"), Sound::Enabled(channel),
                          [channel](bool on) { Sound::Set(channel, Sound::Level(channel), on); }});
    SoundSlider(page, L::T("Громкость"), ChannelNames[i], Sound::Level(channel),
                [channel](float level) { Sound::Set(channel, level, Sound::Enabled(channel)); });
  }
  // SettingsAction requests a rebuild, which lets the toggles and sliders above read the restored
  // values.
  SettingsAction(context.toolkit, page, L::T("Восстановить громкость по умолчанию"), Sound::RestoreDefaults,
                 {.name = "sound-restore-defaults"});
}

void BuildVoiceSettings(SettingsContext& context, ToolkitUI::Parent page) {
  page->SetName("voice-settings-content");
  SettingsHeading(page, L::T("Аудиочат"));
  AddVoiceStatus(context.voice, page);
  SettingsToggle(page,
                 {L::T("Включить аудиочат"), "voice-enabled", Voice::enabled(), [&hooks = context.voice](bool on) {
                    Voice::enabled.Set(on);
                    TellVoice(hooks);
                  }});
  BuildVoiceMicrophonePermission(context, page);
  AddTalkButtonRows(context, page);
  // This is the volume kept in the device's preferences, separate from the server volume that
  // AddServerRows changes by steps.
  StoredSlider(page, L::T("Громкость голосов на устройстве"), "voice-device-volume", Voice::volume);
  AddServerRows(context, page);
  SettingsNote(page, L::T("Зелёный микрофон над персонажем означает, что его голос поступает вам."));
}

void BuildChatSoundSettings(SettingsContext& context, ToolkitUI::Parent page) {
  SettingsHeading(page, L::T("Сообщения в чате"));
  SettingsNote(page, L::T("Сигнал, когда вам пишут. Свои сообщения не звучат, один чат звучит не чаще раза в полторы "
                          "секунды. Зависит от переключателя «Все звуки» и общей громкости."));
  // Each kind gets a box of its own, which keeps its toggle, sound, volume and preview together.
  for (int kind = 0; kind < ChatSounds::KindCount; ++kind)
    AddChatSoundRows(context.toolkit, ToolkitUI::Box(page, "settings-chat-sound"), ChatSoundKind(kind));
  SettingsAction(context.toolkit, page, L::T("Восстановить звуки чата"), ChatSounds::RestoreDefaults,
                 {.name = "sound-chat-restore-defaults"});
}

}  // namespace orvessa::settings_rows
