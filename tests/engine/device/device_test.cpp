/*
 * Runs two groups of tests on the services a device offers. Tests in the Services suite run twice,
 * once on what ThisDevice and AddFileServices install and once on scripted replacements, so they
 * may ask only for what both kinds keep. Tests in OnLinux write files such as proc/net/route into
 * a temporary folder, hand that folder to a service as its root, and compare the readings with the
 * files. Work done in the background is awaited through MainThread::RunUntil before its result is
 * read.
 */
#include <gmock/gmock.h>

#include <cstdlib>

#include "engine/bitmap.h"
#include "engine/device/linux/file_vault.h"
#include "engine/device/linux/linux_services.h"
#include "engine/device/this_device.h"
#include "support/await.h"
#include "support/engine/scripted_services.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace engine {
namespace {

using testing::HasSubstr;
using testing::Not;

/// Features rely on these guarantees, which hold for the Linux services and for the scripted ones alike.
class Services : public testing::TestWithParam<bool> {
 protected:
  // The device is complete before this body runs, since members are initialized first. The
  // scripted run then replaces services in it; the Linux run returns early and keeps them. The
  // dummy driver lets audio open on a machine without a microphone.
  Services() {
    setenv("SDL_AUDIODRIVER", "dummy", true);
    AddFileServices(device, folder.Path(), folder / "picture.png");
    if (!GetParam()) return;
    PutScripted<ScriptedVault>(device.vault);
    PutScripted<ScriptedScreen>(device.screen);
    PutScripted<ScriptedPermissions>(device.permissions);
    PutScripted<ScriptedVoice>(device.voice);
    PutScripted<ScriptedPicker>(device.imagePicker);
    PutScripted<ScriptedNetwork>(device.network);
    PutScripted<ScriptedPower>(device.power);
    PutScripted<ScriptedMemory>(device.memory).Set(MemoryFigures{.total = 100, .available = 50, .resident = 1});
  }

  // Declared before the device, so that the folder is destroyed after the services that work with
  // files in it.
  support::TempFolder folder;
  Device device = ThisDevice(1280, 720);
};
INSTANTIATE_TEST_SUITE_P(, Services, testing::Bool(), [](auto info) { return info.param ? "Scripted" : "Linux"; });

// Endpoint and login together identify an account. Saving ann for one:2106 again returns the same
// id and replaces the password, while ann on two:2106 is a separate account. The second password
// contains a digit, a colon and a line break, so it must survive any framing the vault uses when
// it stores texts.
TEST_P(Services, TheVaultKeepsAccountsAndGivesAPasswordOnlyForItsEndpoint) {
  AccountVault& vault = *device.vault;
  const std::string empty = R"({"status":"ready","accounts":[]})";
  EXPECT_EQ(vault.Snapshot(), empty);
  const std::string id = vault.SaveVerified("one:2106", "ann", Secret("old"));
  const std::string other = vault.SaveVerified("two:2106", "ann", Secret("3:a\nb"));
  EXPECT_EQ(vault.SaveVerified("one:2106", "ann", Secret("пароль")), id);
  EXPECT_THAT(id, testing::MatchesRegex("[0-9a-f]+"));
  EXPECT_EQ(vault.Password(id, "one:2106").View(), "пароль");
  EXPECT_TRUE(vault.Password(id, "two:2106").IsEmpty());

  // Characters are kept by world. World 1 is filled and then replaced by an empty list, so the
  // snapshot must show only world 2, with 0 for the fields its JSON left out. An unknown id gives
  // false, but broken JSON throws, and the later snapshot shows that it left the saved characters
  // alone.
  EXPECT_TRUE(vault.SaveCharacters(id, 1, R"({"characters":[{"name":"Gone"}]})"));
  vault.SaveCharacters(id, 2, R"({"characters":[{"name":"Stays","level":20}]})");
  vault.SaveCharacters(id, 1, R"({"characters":[]})");
  EXPECT_FALSE(vault.SaveCharacters("ff", 1, R"({"characters":[]})"));
  EXPECT_THROW(vault.SaveCharacters(id, 2, "{"), FormatError);
  EXPECT_THAT(vault.Snapshot(),
              testing::AllOf(HasSubstr(R"([{"world":2,"objectId":0,"slot":0,"level":20,"name":"Stays","classId":0}])"),
                             Not(HasSubstr("пароль"))));

  vault.Delete(id);
  EXPECT_TRUE(vault.Password(id, "one:2106").IsEmpty());
  EXPECT_EQ(vault.Password(other, "two:2106").View(), "3:a\nb");
  vault.Reset();
  EXPECT_EQ(vault.Snapshot(), empty);
}

TEST_P(Services, TheScreenHasAClipboardAndOpensOnlyHttps) {
  device.screen->Copy("текст");
  EXPECT_EQ(device.screen->Paste(), "текст");
  for (const char* link : {"http://example.org/", "file:///etc/passwd", "-https://a", " https://a", "https://a/ b"}) {
    // OpenLink is called only if IsSafeLink has refused the link, so this line demands a refusal
    // from both. A valid link is given to IsSafeLink alone, which keeps the test from opening a
    // browser.
    EXPECT_FALSE(IsSafeLink(link) || device.screen->OpenLink(link)) << link;
  }
  EXPECT_TRUE(IsSafeLink("https://example.org/a?b=c"));
}

TEST_P(Services, TheMicrophoneIsGrantedAndHeardOnlyWhileItIsOpen) {
  EXPECT_EQ(support::Await(device.permissions->Request(Permission::Microphone)), Permissions::Answer::Granted);
  EXPECT_TRUE(device.permissions->Has(Permission::Microphone));
  EXPECT_TRUE(device.voice->Read().empty());
  device.voice->Start();
  // The cast gives null in the Linux run, where the sound has to come from the audio driver. The
  // scripted voice is silent until it is told what to hear.
  if (auto* scripted = dynamic_cast<ScriptedVoice*>(device.voice.get())) scripted->Hear({1, 2});
  MainThread::RunUntil([&] { return !device.voice->Read().empty(); }, 60);
  device.voice->Close();
  EXPECT_TRUE(device.voice->Read().empty());
}

TEST_P(Services, APickerIsIdleAgainAfterAReset) {
  ImagePicker& picker = *device.imagePicker;
  EXPECT_EQ(picker.State(), ImagePicker::Phase::Idle);
  EXPECT_TRUE(picker.Pick(16));
  // The picture has not been written, so the pick may already have failed here. Whatever phase it
  // has reached, it must not be Idle until Reset.
  EXPECT_NE(picker.State(), ImagePicker::Phase::Idle);
  picker.Reset();
  EXPECT_EQ(picker.State(), ImagePicker::Phase::Idle);
  EXPECT_EQ(picker.Path(), "");
}

TEST_P(Services, ReadingsLieInTheirRanges) {
  const MemoryFigures memory = device.memory->Figures().value();
  EXPECT_GE(memory.total, memory.available);
  EXPECT_GT(memory.resident, 0);
  // A level of -1 means that no battery was read; otherwise it is a fraction from 0 to 1. A
  // missing thermal status counts as 0 in the next check.
  EXPECT_THAT(device.power->Battery().level, testing::AnyOf(-1, testing::AllOf(testing::Ge(0), testing::Le(1))));
  EXPECT_LE(device.power->ThermalStatus().value_or(0), 6);
  EXPECT_THAT(device.network->Reachability(), testing::AnyOf(0, 1, 2));
  EXPECT_GT(device.facts.memoryMb * device.facts.processors, 0);
}

class OnLinux : public testing::Test {
 protected:
  support::TempFolder root;
};

// The first vault is a temporary that is gone after its statement, so the second one can know the
// password only from the files.
TEST_F(OnLinux, TheVaultIsPrivateEncryptedAndNoticesDamage) {
  const std::string id = FileVault(root / "vault").SaveVerified("server", "annabel", Secret("swordfish"));
  FileVault vault(root / "vault");
  EXPECT_EQ(vault.Password(id, "server").View(), "swordfish");
  using std::filesystem::perms;
  for (const char* name : {"vault", "vault/key", "vault/accounts"}) {
    EXPECT_EQ(std::filesystem::status(root / name).permissions() & (perms::group_all | perms::others_all), perms::none);
  }
  Bytes file = ReadFile(root / "vault/accounts", 1000);
  EXPECT_THAT(std::string(AsText(file)), Not(testing::AnyOf(HasSubstr("swordfish"), HasSubstr("annabel"))));

  // One flipped bit must be noticed by a vault that is already open and has read the file before.
  // Snapshot reports the damage as text, while Password and SaveVerified throw, so a new account
  // cannot silently replace a damaged file. Only Reset makes the vault usable again.
  file.back() ^= 1;
  root.Write("vault/accounts", file);
  EXPECT_THAT(vault.Snapshot(), HasSubstr("damaged"));
  EXPECT_THROW(vault.Password(id, "server"), DataError);
  EXPECT_THROW(vault.SaveVerified("server", "bob", Secret("x")), DataError);
  vault.Reset();
  EXPECT_EQ(vault.Password(vault.SaveVerified("server", "bob", Secret("x")), "server").View(), "x");

  DeleteFile(root / "vault/key");
  EXPECT_THAT(vault.Snapshot(), HasSubstr("key_missing"));
  vault.Reset();
  root.Write("vault/key", "short");
  EXPECT_THAT(vault.Snapshot(), HasSubstr("damaged"));
}

// A default route has destination and mask 0, and the lowest metric wins: with both present, cable
// at 100 beats mobile at 700 although mobile is listed first. The generation rises only when the
// network changes, so it stays 0 for the second case, and one watch has to serve all cases in
// order.
TEST_F(OnLinux, TheNetworkIsTheDefaultRoute) {
  const std::string header = "Iface Destination Gateway Flags RefCnt Use Metric Mask MTU Window IRTT\n";
  const std::string local = "eth0 0002A8C0 00000000 0001 0 0 100 00FFFFFF 0 0 0\n";
  const std::string cable = "eth0 00000000 0102A8C0 0003 0 0 100 00000000 0 0 0\n";
  const std::string mobile = "wwan0 00000000 0100000A 0003 0 0 700 00000000 0 0 0\n";
  // This IPv6 default route leads to lo and must not count as a network, or the last case could
  // not expect NoNetwork.
  root.Write("proc/net/ipv6_route", "00000000 00 00000000 00 00000000 fffffffe 00000001 00000000 00200200 lo\n");
  const auto watch = MakeRouteWatch(root.Path());
  const std::tuple<std::string, int, int> cases[] = {{cable, NetworkWatch::Local, 0},
                                                     {mobile + local + cable, NetworkWatch::Local, 0},
                                                     {mobile + local, NetworkWatch::Mobile, 1},
                                                     {local, NetworkWatch::NoNetwork, 2}};
  for (const auto& [routes, reachability, generation] : cases) {
    root.Write("proc/net/route", header + routes);
    EXPECT_EQ(watch->Reachability(), reachability) << routes;
    EXPECT_EQ(watch->Generation(), generation) << routes;
  }
}

// Waits for this level of the battery. It is read in the background, so each call returns what the last reading has
// found.
void AwaitLevel(Power& power, float level) {
  // The tolerance absorbs rounding when a capacity such as 42 becomes 0.42.
  MainThread::RunUntil([&] { return std::abs(power.Battery().level - level) < 0.001f; }, 60);
}

// The mouse is discharging too, but its scope is Device, so it must be passed over. BAT1 then
// comes before BAT0 because it discharges, which gives 0.42 and not 0.8. Its current is stored as
// 500000 and reported as negative because it flows out.
TEST_F(OnLinux, TheBatteryThatDischargesComesFirstAndAFailedReadingIsEmpty) {
  const std::pair<const char*, const char*> files[] = {{"A_mouse/type", "Battery"},
                                                       {"A_mouse/scope", "Device"},
                                                       {"A_mouse/status", "Discharging"},
                                                       {"AC/type", "Mains"},
                                                       {"BAT0/type", "Battery"},
                                                       {"BAT0/status", "Not charging"},
                                                       {"BAT0/capacity", "80"},
                                                       {"BAT1/type", "Battery\n"},
                                                       {"BAT1/status", "Discharging\n"},
                                                       {"BAT1/capacity", "42\n"},
                                                       {"BAT1/temp", "431"},
                                                       {"BAT1/current_now", "500000"},
                                                       {"../thermal/zone0/temp", "81000"},
                                                       {"../thermal/zone0/trip_point_0_temp", "80000"},
                                                       {"../thermal/zone0/trip_point_0_type", "passive"}};
  const FilePath supplies = "sys/class/power_supply";
  // Normalizing turns sys/class/power_supply/../thermal/zone0/temp into
  // sys/class/thermal/zone0/temp.
  for (const auto& [name, text] : files) root.Write((supplies / name).lexically_normal(), text);
  const auto power = MakeSysPower(root.Path());
  AwaitLevel(*power, 0.42f);
  const BatteryFigures battery = power->Battery();
  EXPECT_EQ(battery.microamps, -500000);
  EXPECT_EQ(battery.secondsToFull, std::nullopt);
  // Temperatures that count as heat on a phone are not reported here.
  EXPECT_FALSE(battery.celsius || power->ThermalStatus() || power->ThermalHeadroom(10));

  // With no battery discharging, BAT0 and its 80 percent come first. Moving the folder away must
  // give -1 rather than the last good level, and moving it back must bring the reading back.
  root.Write(supplies / "BAT1/status", "Full");
  AwaitLevel(*power, 0.8f);
  std::filesystem::rename(root / supplies, root / "kept");
  AwaitLevel(*power, -1);
  std::filesystem::rename(root / "kept", root / supplies);
  AwaitLevel(*power, 0.8f);
}

TEST_F(OnLinux, MemoryComesFromProc) {
  const auto memory = MakeProcMemory(root.Path());
  EXPECT_FALSE(memory->Figures());
  // The kernel's kB are 1024 bytes, so 2000 kB is 2048000 bytes. 99 of 2000 kB available is just
  // under five percent and counts as low.
  root.Write("proc/meminfo", "MemTotal:   2000 kB\nMemFree: 1 kB\nMemAvailable:   99 kB\n");
  root.Write("proc/self/status", "Name:\tx\nVmRSS:\t  300 kB\n");
  const MemoryFigures figures = memory->Figures().value();
  EXPECT_EQ(figures.total, 2000 * 1024);
  EXPECT_EQ(figures.resident, 300 * 1024);
  EXPECT_TRUE(figures.low);
}

TEST_F(OnLinux, ThePickerShrinksItsFileAndCleansUp) {
  const auto picker = MakeFilePicker(root / "picture.png", root / "picked");
  // Picks again without a Reset in between, so a failed pick must not block the next one.
  const auto pick = [&] {
    picker->Pick(2);
    MainThread::RunUntil([&] { return picker->State() != ImagePicker::Phase::Decoding; }, 60);
    return picker->State();
  };
  EXPECT_EQ(pick(), ImagePicker::Phase::Failed);
  EXPECT_THAT(picker->Error(), HasSubstr("picture.png"));

  // One column of four pixels shrinks to two, the longest side allowed by Pick(2). Reds 200 and
  // 100 average to 150. In the lower pair the transparent green adds no color, so blue stays 80,
  // while alpha 255 and 0 average to 128. The picked file holds just these eight raw bytes.
  root.Write("picture.png", EncodePng({1, 4, {200, 0, 0, 255, 100, 0, 0, 255, 0, 0, 80, 255, 0, 255, 0, 0}}));
  ASSERT_EQ(pick(), ImagePicker::Phase::Done);
  EXPECT_EQ(std::pair(picker->Width(), picker->Height()), std::pair(1, 2));
  const FilePath file = picker->Path();
  EXPECT_EQ(ReadFile(file, 100), (Bytes{150, 0, 0, 255, 0, 0, 80, 128}));
  picker->Reset();
  EXPECT_FALSE(InfoOf(file));
}

TEST_F(OnLinux, TheNoticeLogsChangesAndNoTexts) {
  const support::LogLines log;
  const auto notice = MakeLoggedNotice();
  // Six calls leave two log lines: retaining for the same owner again and a mere change of the per
  // mille add none. One release is enough for an owner that retained twice.
  for (const char* owner : {"a", "a", "b"}) notice->Retain(owner);
  for (const int perMille : {900, 800}) notice->SetStatus("Ann", "", "", perMille, ConnectionNotice::State::Alive);
  notice->Release("a");
  EXPECT_EQ(log.All().size(), 2u);
  notice->Release("b");
  EXPECT_EQ(log.Count("released"), 1);
  EXPECT_EQ(log.Count("Ann"), 0);
}

}  // namespace
}  // namespace engine
