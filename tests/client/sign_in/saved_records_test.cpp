/*
 * These tests cover the three parts behind saved accounts without a client or servers. The route
 * ties one sign-in attempt to one session and one target character, the class rows keep each
 * character's class in the preferences as text, and the vault wrapper queues calls to the device
 * and rewrites its errors. The class tests share the global preferences, so each one sets or
 * outgrows the rows it checks.
 */
#include <gmock/gmock.h>

#include <latch>

#include "client/sign_in/saved_account_route.h"
#include "client/sign_in/saved_account_vault.h"
#include "client/sign_in/saved_character_classes.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"
#include "session/game_session.h"
#include "support/await.h"

namespace orvessa {
namespace {

using support::Await;
using support::Thrown;
using testing::ElementsAre;

TEST(SavedAccountRoute, ServesOneAttemptOneSessionAndItsTargetOnce) {
  const auto session = std::make_shared<GameSession>(), other = std::make_shared<GameSession>();
  SavedAccountRoute route;
  // The second Begin replaces the first attempt, so the older number can no longer bind or confirm
  // anything.
  const std::int64_t old = route.Begin(std::nullopt);
  const std::int64_t now = route.Begin(SavedCharacter{.world = 2, .objectId = 70, .slot = 1});
  EXPECT_FALSE(route.Bind(old, session));
  ASSERT_TRUE(route.Bind(now, session));
  EXPECT_FALSE(route.HasTarget(other));

  // One condition is wrong in each call: a stale attempt, a foreign session, a false flag, and
  // worlds just outside 1 to 255. None of these refusals may use up the confirmation, since the
  // correct call afterwards must still succeed, though only once.
  EXPECT_FALSE(route.Confirm(old, session, true, 2) || route.Confirm(now, other, true, 2) ||
               route.Confirm(now, session, false, 2) || route.Confirm(now, session, true, 0) ||
               route.Confirm(now, session, true, 256));
  EXPECT_TRUE(route.Confirm(now, session, true, 255));
  EXPECT_FALSE(route.Confirm(now, session, true, 255));

  // World, object and slot must all agree with the target 2, 70, 1. The first entry has the wrong
  // slot and the second the wrong object, so the result points at the third element of this same
  // array.
  const SavedCharacter fresh[] = {{2, 70, 0}, {2, 71, 1}, {2, 70, 1}};
  EXPECT_EQ(route.Match(session, 1, fresh), nullptr);
  EXPECT_EQ(route.Match(session, 2, fresh), &fresh[2]);
  // A mismatch leaves the target in place, and the first exact match uses it up.
  EXPECT_FALSE(route.Consume(session, 2, 70, 0));
  EXPECT_TRUE(route.Consume(session, 2, 70, 1));
  EXPECT_FALSE(route.Consume(session, 2, 70, 1));

  route.Cancel();
  EXPECT_FALSE(route.Pending(now));
}

TEST(SavedCharacterClasses, ReplacesOneWorldOfOneAccount) {
  // A row reads account, world, object, class. Of two rows for a|1|5 the later one wins, giving
  // 14. Remember replaces the rows of account a in world 2 only, so object 6 there becomes -1
  // while world 21 keeps 12. The unreadable class x also gives -1.
  Prefs().Set(SavedCharacterClasses::Preference, "a|1|5|10;;a|2|6|11;a|21|6|12;ab|2|6|13;rubbish;a|1|5|14;a|1|9|x");
  SavedCharacterClasses::Remember("a", 2, std::vector<SavedCharacter>{{2, 7, 0, 1, "", 0}, {2, 8}});
  // The last field is the class. Object 8 arrives with 3 but was remembered without a class, so
  // Apply must overwrite it with -1.
  SavedAccountSnapshot saved{
      .accounts = {{"a", "", "", {{1, 5}, {2, 6}, {21, 6}, {2, 7}, {2, 8, 0, 1, "", 3}, {1, 9}}}}};
  SavedCharacterClasses::Apply(saved);
  std::vector<int> classes;
  for (const SavedCharacter& character : saved.accounts[0].characters) classes.push_back(character.classId);
  EXPECT_THAT(classes, ElementsAre(14, -1, 12, 0, -1, -1));

  // Forgetting compares the whole account name, so ab stays. The malformed row stays too, while
  // the empty one is dropped.
  SavedCharacterClasses::Forget("a");
  EXPECT_EQ(Prefs().GetText(SavedCharacterClasses::Preference), "ab|2|6|13;rubbish");
}

TEST(SavedCharacterClasses, DropsTheOldestRows) {
  std::vector<SavedCharacter> many;
  // Two new rows on top of 1120 make 1122, which is two over the limit. Objects 0 and 1 go, so the
  // first row left is object 2.
  for (int id = 0; id < 1120; ++id) many.push_back({.objectId = id, .classId = 1});
  SavedCharacterClasses::Remember("old", 1, many);
  SavedCharacterClasses::Remember("new", 1, std::span(many).first(2));
  const std::vector<std::string> rows = SavedCharacterClasses::Rows();
  ASSERT_EQ(rows.size(), 1120u);
  EXPECT_EQ(rows.front(), "old|1|2|1");
  EXPECT_EQ(rows.back(), "new|1|1|1");
}

// Notes the order in which calls reach the device. Reset blocks until the latch opens, Password
// throws a text that must not reach the player, and SaveCharacters accepts only the account "1".
struct TalkingVault final : AccountVault {
  std::string snapshot;
  std::vector<std::string> heard;
  std::latch mayReset{1};

  std::string Snapshot() override { return snapshot; }
  Secret Password(const std::string&, const std::string&) override { throw DataError("hunter2 is damaged"); }
  std::string SaveVerified(const std::string&, const std::string&, Secret) override { return "1"; }
  bool SaveCharacters(const std::string& id, int, const std::string& json) override {
    heard.push_back(json);
    return id == "1";
  }
  void Delete(const std::string& id) override { heard.push_back(id); }
  void Reset() override { mayReset.wait(); }
};

TEST(SavedAccountVault, CallsKeepTheirOrderBehindASlowOne) {
  const auto device = std::make_shared<TalkingVault>();
  const auto vault = std::make_shared<SavedAccountVault>(device);
  std::vector<Task<>> calls{vault->Reset(), vault->Characters("1", 1, {})};
  std::vector<std::string> expected{R"({"characters":[]})"};
  for (int id = 0; id < 40; ++id) calls.push_back(vault->Delete(expected.emplace_back(Concat(id))));
  // The latch opens only after every call is queued. Reset must therefore wait on another thread,
  // and a call that overtook it would be out of place in heard, which is read once all tasks have
  // finished.
  device->mayReset.count_down();
  for (const Task<>& call : calls) Await(call);
  EXPECT_EQ(device->heard, expected);
}

TEST(SavedAccountVault, FailsInItsOwnWords) {
  L::Publish({}, nullptr);
  const auto device = std::make_shared<TalkingVault>();
  const auto vault = std::make_shared<SavedAccountVault>(device);
  // An empty text, a JSON null and an object without accounts are all treated as an unavailable
  // vault, not as an empty one.
  for (const char* snapshot : {"", "null", R"({"status":"ready"})"}) {
    device->snapshot = snapshot;
    EXPECT_EQ(Thrown([&] { Await(vault->Read()); }), "InvalidOperationError: Защищённая память недоступна") << snapshot;
  }
  // The same sentence covers a device that throws, a device that returns false, and a disposed
  // wrapper. The last snapshot would still give the other message, so Dispose must stop Read
  // before the answer is examined.
  const std::string closed = "InvalidOperationError: Не удалось открыть защищённую память аккаунтов";
  EXPECT_EQ(Thrown([&] { Await(vault->Password("1", "")); }), closed);
  EXPECT_EQ(Thrown([&] { Await(vault->Characters("unknown", 1, {})); }), closed);
  vault->Dispose();
  EXPECT_EQ(Thrown([&] { Await(vault->Read()); }), closed);
}

}  // namespace
}  // namespace orvessa
