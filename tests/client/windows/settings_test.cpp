/*
 * Opens the settings page in a client rig, works its rows as a player would, and reads the effect
 * where it has to arrive: in the settings classes, the engine, the scripted device or the page
 * itself. A test builds a SettingsRig on one tab, plays scripts that pick, slide or tap rows by
 * their element names, and settles the rig before it looks at the result. Tests that need their
 * own voice, content or report service put it into the page's context first and then show the tab
 * that uses it.
 */
#include "data/languages/localization_service.h"
#include "engine/audio/audio.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "inventory/panel/settings_page.h"
#include "measure/game_performance.h"
#include "settings/controls/control_settings.h"
#include "settings/controls/movement_click_settings.h"
#include "settings/graphics/game_display_settings.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/interface/interface_settings.h"
#include "settings/sound/game_audio_settings.h"
#include "settings/sound/voice_chat_preferences.h"
#include "support/client/window_rig.h"
#include "support/engine/pictures.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

// The base class must be complete before Show runs, because Show needs the panel that the rig
// creates from the options.
struct SettingsRig : WindowRig {
  explicit SettingsRig(std::string_view tab, RigOptions options = {}) : WindowRig(std::move(options)) { Show(tab); }

  // May be called again while the panel is open, which is how the tests change tabs. The panel
  // settles before the tap so that the tab's button is there to be found.
  void Show(std::string_view tab) {
    features.panel->Show(PanelTab::Settings);
    Settle();
    Tap(Concat("#settings-tab-", tab));
  }
  // Gives the page's own context and not a copy, so a test can replace its callbacks. Do so before
  // the tab that reads them is shown.
  SettingsContext& Context() { return features.panel->Get<SettingsPage>(PanelTab::Settings).pages.context; }
  int Chosen(std::string_view name) { return player.Get<DropDown>(name)->Value(); }
  // The value label is not inside the slider, so the search starts from the slider's parent.
  std::string Caption(std::string_view slider) {
    return player.Get(slider)->Parent()->Find<Label>(".slider-block-value")->Text();
  }
};

TEST(Settings, APresetMovesItsRowsAndARowMakesItCustom) {
  SettingsRig rig("graphics");
  // Kept to compare identity later: a rebuilt page would be another element under the same name.
  const Ref<Element> page = rig.player.Get(".settings-content");
  rig.Play("pick #settings-graphics-preset 1");
  const int lowTextures = rig.Chosen("#settings-graphics-textures");
  rig.Play("pick #settings-graphics-preset 3");
  EXPECT_NE(rig.Chosen("#settings-graphics-textures"), lowTextures);

  // Entry 4 stands for a custom mix and cannot be chosen by hand: the list stays at 3, the preset
  // picked just before.
  rig.Play("pick #settings-graphics-preset 4");
  EXPECT_EQ(rig.Chosen("#settings-graphics-preset"), 3);
  // One row that departs from preset 3 is enough to move the list to 4. Entry 1 of this row means
  // a limit of 32 characters.
  rig.Play("pick #settings-graphics-characters 1");
  EXPECT_EQ(GameGraphicsSettings::CharacterLimit(), 32);
  EXPECT_EQ(rig.Chosen("#settings-graphics-preset"), 4);
  rig.Settle();
  EXPECT_EQ(rig.player.Get(".settings-content"), page) << "a row must not rebuild the page";

  rig.Tap("#settings-graphics-reset");
  EXPECT_EQ(rig.Chosen("#settings-graphics-preset"), 0);
}

TEST(Settings, NoRowLeavesThePreferencesAsTheyWere) {
  const support::TempFolder data;
  SettingsRig rig("controls", {.dataFolder = data.Path()});
  rig.Tap("#settings-click-marker-fold");
  // Gives the bytes of the preferences file as they are now. The display settings are flushed
  // first, so that their pending values are among the preferences when those are written to disk.
  const auto stored = [&] {
    GameDisplaySettings::FlushIfDue(true);
    Prefs().Flush();
    return ReadFile(data.Path() / "preferences.json", 1 << 20);
  };
  int rows = 0;
  for (const char* tab : {"graphics", "display", "power", "controls", "interface", "sound", "voice", "game"}) {
    rig.Show(tab);
    // Names are collected instead of the controls, because changing a row may rebuild the page and
    // leave old references pointing at removed elements. Each control is looked up again by its
    // name.
    std::vector<std::string> names;
    for (const Ref<Element>& control : rig.player.Get(".settings-content")->FindAll()) {
      if (RefAs<Toggle>(control) || RefAs<Slider>(control) || RefAs<DropDown>(control))
        names.push_back(control->Name());
    }
    // The zoom and the developer's rows are not stored, and the language would change every text.
    std::erase_if(names, [](const std::string& name) {
      return name == "settings-camera-zoom" || name == "settings-language" || name.starts_with("performance-") ||
             name.starts_with("benchmark-");
    });
    for (const std::string& name : names) {
      const Ref<Element> control = rig.player.Get("#" + name);
      // A disabled row is passed over and not counted.
      if (!control->IsEnabledInTree()) continue;
      const Bytes before = stored();
      if (const auto toggle = RefAs<Toggle>(control)) {
        // A frame rate that is already ticked is skipped: these rows form a choice, so a change is
        // expected from ticking another one, not from clearing this one.
        if (name.starts_with("settings-fps-") && toggle->Value()) continue;
        toggle->SetValue(!toggle->Value());
      }
      // A point at 37% of the range is unlikely to be the value already set. A slider from 0 to
      // 100 goes to 37, one from -50 to 50 goes to -13.
      if (const auto slider = RefAs<Slider>(control)) slider->SetValue(glm::mix(slider->Low(), slider->High(), 0.37f));
      // Moves to entry 1, or to 0 if 1 is already chosen, so the value differs in either case and
      // two entries are enough.
      if (const auto list = RefAs<DropDown>(control)) list->SetValue(list->Value() == 1 ? 0 : 1);
      EXPECT_FALSE(stored() == before) << name;
      rig.Settle();
      ++rows;
    }
  }
  // Without this the test would also pass if the search found no controls at all. A tab that stops
  // offering its rows shows up here.
  EXPECT_GT(rows, 80);
}

// Applying the scale during the drag would move the slider away under the pointer, so the panel
// must keep its old scale until the release.
TEST(Settings, TheInterfaceIsScaledWhenItsSliderIsReleased) {
  SettingsRig rig("interface");
  const Ref<Slider> slider = rig.player.Get<Slider>("#settings-interface-scale");
  const float before = rig.player.GetPanel()->Scale(), chosenBefore = slider->Value();
  rig.player.Press(slider->Handle());
  // The pointer goes from the handle to the slider itself. The handle has to start to the left of
  // that point, or the value would not grow.
  rig.player.Move(slider);
  rig.player.Frame();
  EXPECT_GT(slider->Value(), chosenBefore);
  EXPECT_EQ(rig.player.GetPanel()->Scale(), before);
  rig.player.Release();
  rig.player.Frame();
  EXPECT_GT(rig.player.GetPanel()->Scale(), before);
}

TEST(Settings, WhatWasChosenIsThereAfterARestart) {
  // Declared outside the inner block because both clients use it, one after the other.
  const support::TempFolder data;
  {
    // The block ends the first client before the second one starts, so what is read below has come
    // through the files in the folder.
    SettingsRig rig("display", {.dataFolder = data.Path()});
    rig.Play(
        "slide #settings-display-exposure 0.25\n tap #settings-tab-controls\n tap #settings-left-handed-row\n"
        "tap #settings-tab-sound\n slide #sound-music-volume 0.3\n tap #settings-tab-interface\n"
        "pick #settings-show-connection 2\n pick #settings-language 1");
  }
  ClientRig again({.dataFolder = data.Path()});
  EXPECT_EQ(GameDisplaySettings::Current().exposure, 0.25f);
  EXPECT_TRUE(ControlSettings::leftHanded());
  EXPECT_EQ(GameAudioSettings::Level(GameAudioChannel::Music), 0.3f);
  // One list steers two flags: entry 2 shows the latency and hides the ping.
  EXPECT_TRUE(InterfaceSettings::showLatency() && !InterfaceSettings::showPing());
  EXPECT_EQ(L::Language(), "en");
}

TEST(Settings, ThePictureIsComparedWhileTheButtonIsHeld) {
  SettingsRig rig("display");
  // The contrast makes sure that the picture needs post-processing before the button is pressed.
  // The captions round: -12.5 is shown as −12, with a real minus sign, and a warmth of 0.004 is
  // small enough to read as off.
  rig.Play("slide #settings-display-contrast -12.5\n slide #settings-display-warmth 0.004");
  EXPECT_EQ(rig.Caption("#settings-display-contrast"), "−12");
  EXPECT_EQ(rig.Caption("#settings-display-warmth"), "Выкл.");
  // The hold can end on the button, after the pointer has left it, or because the panel closes
  // under it. The player's colours must come back in each case.
  for (const char* end : {"release", "move 5 5\n release", "panel closed"}) {
    bool compared = false;
    // The comparison is over by the time Play returns, so it has to be caught at the end of a
    // frame while the button is held. One such frame is enough.
    const Subscription watch =
        rig.engine.frameEnded.Subscribe([&] { compared |= !GameDisplaySettings::NeedsPostProcessing(); });
    rig.Play(Concat("press #settings-display-compare\n", end));
    rig.Settle();
    EXPECT_TRUE(compared) << end;
    EXPECT_TRUE(GameDisplaySettings::NeedsPostProcessing()) << end;
  }
}

TEST(Settings, TheScreenFollowsItsRows) {
  // Shared with the device, so the test can read what the client has set on it.
  const auto screen = std::make_shared<ScriptedScreen>();
  SettingsRig rig("power", {.prepare = [&](Device& device) { device.screen = screen; }});
  EXPECT_TRUE(screen->awake);
  rig.Tap("#settings-keep-awake-row");
  EXPECT_FALSE(screen->awake);

  rig.Show("display");
  EXPECT_TRUE(rig.Enabled("#settings-display-backlight"));
  rig.Play("slide #settings-display-backlight 0.4");
  rig.Settle();
  EXPECT_FLOAT_EQ(screen->brightness, 0.4f);
  // Clearing this row hands the brightness back to the system and disables the slider, whose 0.4
  // no longer applies.
  rig.Tap("#settings-display-backlight-custom-row");
  EXPECT_EQ(screen->brightness, Screen::SystemBrightness);
  EXPECT_FALSE(rig.Enabled("#settings-display-backlight"));
}

TEST(Settings, AHotDeviceIsHeldBackOnlyWhileItsRowIsTicked) {
  SettingsRig rig("power",
                  {.prepare = [](Device& device) { PutScripted<ScriptedPower>(device.power).thermalStatus = 2; }});
  // This row asks for 60 frames per second, as the reading without the thermal row shows. The
  // scripted thermal status of 2 holds the rate at 30 for as long as the thermal row is ticked.
  rig.Tap("#settings-fps-1-row");
  EXPECT_EQ(rig.engine.targetFrameRate, 30);
  rig.Tap("#settings-graphics-thermal-row");
  EXPECT_EQ(rig.engine.targetFrameRate, 60);
  rig.Tap("#settings-graphics-thermal-row");
  EXPECT_EQ(rig.engine.targetFrameRate, 30);
}

TEST(Settings, RowsReachWhatTheySteerWhileThePageIsOpen) {
  SettingsRig rig("graphics");
  // These are references to live state, so a reading taken after a change sees the new value.
  const Drawing& drawing = rig.engine.drawing;
  const WorldEnvironment& around = rig.features.scenery.environment;
  const struct {
    const char *tab, *row, *change;  // without `change` the row is tapped
    // Switches, counts and fractions all become a double, so one comparison serves the whole
    // table.
    std::function<double()> reading;
  } rows[] = {
      {"graphics", "settings-graphics-resolution", "pick {} 3", [&] { return drawing.quality.renderScale; }},
      {"graphics", "settings-graphics-msaa", nullptr, [&] { return drawing.quality.samples; }},
      {"graphics", "settings-graphics-aniso", nullptr, [&] { return drawing.quality.anisotropy; }},
      {"graphics", "settings-graphics-shadows", "pick {} 2", [&] { return drawing.surroundings.sun.castsShadows; }},
      {"graphics", "settings-graphics-glows", nullptr, [&] { return around.glows.Wanted(); }},
      {"graphics", "settings-graphics-daynight", nullptr, [&] { return around.sky.SceneLight().drives; }},
      {"graphics", "settings-graphics-sky-bodies", nullptr, [&] { return around.sky.bodies.Shown(); }},
      {"graphics", "settings-graphics-weather", "pick {} 0", [&] { return around.weather.State().active; }},
      {"display", "settings-display-sun", "slide {} 0.7", [&] { return drawing.surroundings.sun.intensity; }},
      {"display", "settings-display-ambient", "slide {} 2", [&] { return drawing.surroundings.probe[0].g; }},
      {"display", "settings-display-shadow-strength", "slide {} 0.9",
       [&] { return drawing.surroundings.sun.shadowStrength; }},
      {"display", "settings-display-haze", "slide {} 1", [&] { return drawing.surroundings.fog.start; }},
      {"power", "settings-graphics-battery-saver", nullptr, [&] { return drawing.quality.shadowDistance; }},
      {"sound", "sound-master-volume", "slide {} 0.5", [&] { return rig.engine.audio.volume; }},
      {"interface", "settings-interface-opacity", "slide {} 1", [&] { return rig.features.ui.surfaceOpacity; }},
      {"interface", "settings-interface-scale", "slide {} 1", [&] { return rig.features.document.panel->Scale(); }},
  };
  // Nothing is put back between the rows, so a later row is tested on top of the changes made by
  // the earlier ones.
  for (const auto& [tab, row, change, reading] : rows) {
    rig.Show(tab);
    const double before = reading();
    rig.Settle();
    // A value that drifts without being touched would also differ after the change, and the row
    // would seem to work. The test stops here in that case.
    ASSERT_EQ(reading(), before) << row << " changes by itself";
    // "pick {} 3" becomes "pick #settings-graphics-resolution 3". A row without a script is tapped
    // by its row element, for example "#settings-graphics-msaa-row".
    change ? rig.Play(Replace(change, "{}", Concat('#', row))) : rig.Tap(Concat('#', row, "-row"));
    rig.Settle();
    EXPECT_NE(reading(), before) << row;
  }
}

TEST(Settings, OnlyAColourThatIsNotNeutralCostsAPassOverThePicture) {
  SettingsRig rig("display");
  const auto passRunsAfter = [&](std::string_view script) {
    rig.Play(script);
    rig.Settle();
    return rig.engine.drawing.picture.on;
  };
  EXPECT_FALSE(passRunsAfter("pick #settings-display-preset 1")) << "this preset only changes the light";
  // Each slider returns to 0 before the next one moves, so a pass that runs is owed to that slider
  // alone, and one that stays on is noticed at once.
  for (const char* slider : {"exposure", "shadow-detail", "contrast", "saturation", "warmth"}) {
    EXPECT_TRUE(passRunsAfter(Concat("slide #settings-display-", slider, " 1"))) << slider;
    EXPECT_FALSE(passRunsAfter(Concat("slide #settings-display-", slider, " 0"))) << slider;
  }
  EXPECT_TRUE(passRunsAfter("pick #settings-display-color-vision 1"));
  EXPECT_FALSE(passRunsAfter("pick #settings-display-color-vision 0"));
}

TEST(Settings, TheWorldIsTintedAndTheInterfaceIsNot) {
  // Pixels are compared here, so the rig has to draw into a real picture of a known size.
  SettingsRig rig("display", {.graphics = Graphics::Offscreen, .width = 960, .height = 540});
  rig.Play("see #settings-display-ambient");
  rig.Settle();
  // The rectangle is in panel units and the bitmap in pixels: at a scale of 1.5, a handle at 200
  // units is found at pixel 300.
  const Vec2 handle = rig.player.Get<Slider>("#settings-display-ambient")->Handle()->PanelRect().Center() *
                      rig.features.document.panel->Scale();
  const Bitmap plain = ScreenBitmap();
  // Set directly and not through the sliders, so the page does not scroll and the handle stays
  // where it was measured.
  GameDisplaySettings::SetWarmth(1);
  GameDisplaySettings::SetExposure(-1);
  rig.Settle();
  const Bitmap tinted = ScreenBitmap();

  // This point shows the world. Warmth takes blue away and the lower exposure darkens, so a blue
  // of 200 has to fall below 150.
  EXPECT_LT(PixelAt(tinted, 100, 20).b, PixelAt(plain, 100, 20).b * 3 / 4);
  const Pixel linen = PixelAt(plain, int(handle.x), int(handle.y));
  // Makes sure that the handle was hit. A dark pixel would hardly change under a tint, and the
  // comparison below would prove little.
  ASSERT_GT(linen.b, 200) << "the handle is light and opaque";
  EXPECT_THAT(PixelAt(tinted, int(handle.x), int(handle.y)), IsAbout(linen));
}

TEST(Settings, TheCameraRowsFollowItsMode) {
  SettingsRig rig("controls");
  rig.Play("slide #settings-camera-fast-sensitivity 3");
  EXPECT_EQ(rig.Caption("#settings-camera-fast-sensitivity"), "66° на 1 см");
  // This is the caption of the smooth camera mode. It hides the row of the fast mode and shows a
  // sensitivity of its own, in percent instead of degrees per centimetre.
  rig.Tap("Плавный");
  EXPECT_FALSE(rig.Sees("#settings-camera-fast-sensitivity"));
  EXPECT_EQ(rig.Caption("#settings-camera-sensitivity"), "120%");
}

TEST(Settings, TheServersVoiceRowsWaitForItsGrantAndKeepOneRoute) {
  SettingsRig rig("sound");
  VoiceChatPreferences::enabled.Set(true);
  // The view callback reads this variable by reference, so assigning to it later plays the part of
  // a new state from the server.
  VoiceSettingsView server;
  std::vector<std::string> commands;
  rig.Context().voice = {.view = [&] { return server; },
                         .changeVoice = [&](std::string_view action) { commands.emplace_back(action); }};
  rig.Show("voice");
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("Войдите в игру для подключения"));
  EXPECT_FALSE(rig.Enabled("#voice-listen") || rig.Sees("#voice-microphone-permission"));

  server = {.ready = true, .radius = 900};
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Расстояние: 900"));
  // The callback records the actions and leaves `server` alone, so the taps are checked as
  // requests, not by their effect.
  for (const char* what : {"#voice-listen-row", "#voice-radius-down", "#voice-volume-up"}) rig.Tap(what);
  EXPECT_THAT(commands, ElementsAre("listen_off", "radius_down", "volume_up"));

  // Routes 3 and 1 go off. Route 0 is then the last one left, and the tap on it is refused.
  for (const char* route : {"#voice-route-3-row", "#voice-route-1-row", "#voice-route-0-row"}) rig.Tap(route);
  EXPECT_TRUE(rig.player.Get<Toggle>("#voice-route-0")->Value());
  rig.Tap("#voice-route-2-row");
  // The routes are stored as bits: route 0 gives 1 and route 2 gives 4, together 5.
  EXPECT_EQ(VoiceChatPreferences::Routes(), 5);
}

TEST(Settings, TheContentButtonsFollowTheCheck) {
  SettingsRig rig("sound");
  GameContentView content;
  int revision = 0;
  // Neither action raises the revision, so the page must show the effect of its own buttons
  // without being told of a new one.
  rig.Context().content = {.view = [&] { return content; },
                           .revision = [&] { return revision; },
                           .check = [&] { content.busy = true; },
                           .scheduleUpdate = [&] { content.applyRequested = true; }};
  rig.Show("game");
  rig.Tap("#settings-content-check");
  EXPECT_TRUE(rig.Sees("Отменить проверку"));
  EXPECT_FALSE(rig.Enabled("#settings-content-verify") || rig.Sees("#settings-content-apply"));

  // The assignment replaces the whole view, which also ends the busy state of the check. The
  // raised revision announces the change.
  content = {.notice = "Есть обновление", .hasUpdate = true};
  ++revision;
  rig.Settle();
  rig.Tap("#settings-content-apply");
  EXPECT_TRUE(rig.Sees("Применение после перезапуска включено"));
  EXPECT_FALSE(rig.Enabled("#settings-content-apply"));
}

TEST(Settings, AFailedExportIsShownUntilTheNextPress) {
  // Declared before the rig, which keeps a pointer to it, so that it outlives the page.
  struct Report final : IPerformanceReporting {
    bool Recording() const override { return recording; }
    bool Ready() const override { return true; }
    std::string Status() const override { return {}; }
    void Start() override { recording = true; }
    Task<> Stop() override { return Task<>::Done(); }
    std::string Export() override { throw IoError("На диске нет места"); }
    std::vector<std::string> RecentRuns(int) const override { return {}; }
    bool recording = false;
  } report;
  SettingsRig rig("sound");
  rig.Context().PerformanceReport = &report;
  rig.Show("game");
  rig.Tap("#report-export");
  // The message has to survive 0.9 seconds of ordinary frames, not just the one in which the
  // export failed.
  for (int frame = 0; frame < 3; ++frame) rig.player.Frame(0.3);
  EXPECT_TRUE(rig.Sees("На диске нет места"));
  // The press removes the message, and since Start sets `recording`, the start button becomes
  // disabled.
  rig.Tap("#report-start");
  EXPECT_FALSE(rig.Sees("На диске нет места") || rig.Enabled("#report-start"));
}

}  // namespace
}  // namespace orvessa
