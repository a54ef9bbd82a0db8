/*
 * Travels by list, favourites, map and keeper, and makes sure that hasty or stray taps don't. A
 * second tap on a chosen place sets out at once, so the window has to ignore taps on something
 * that has only just appeared or moved under the finger. The tests therefore control time closely
 * and count the travel packets sent. Two plain classes follow without a window: the favourites,
 * which merge local changes with the server's list, and the map's camera.
 */
#include "activities/teleports/teleport_window.h"
#include "runtime/preferences.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/journey_packets.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The start of a travel packet; four bytes with the place's id follow, low byte first, so 15000000
// means place 21.
const std::string Travel = "d06701";

struct Teleports : testing::Test {
  Teleports() { rig.Command("give 57 5000"); }
  WorldPosition Here() const { return rig.client.stores.world.Player()->position; }
  // Lets the window react without moving the clock, so that taps can follow each other faster than
  // any protective delay.
  void TapAtOnce(const char* row) {
    rig.player.Tap(row);
    rig.SettleInNoTime();
  }

  WindowRig rig;
};

TEST_F(Teleports, GoByListFavouriteAndMap) {
  rig.Open(GameWindowKind::Teleport);
  rig.Tap("#teleport-row-3");
  rig.Tap("#teleport-confirm");
  // The window closes as soon as the trip is asked for; the place changes only later, hence the
  // three seconds before each check.
  EXPECT_FALSE(rig.windows.IsOpen());
  rig.Advance(3);
  EXPECT_EQ(Here().x, 79000);

  rig.Open(GameWindowKind::Teleport);
  rig.Tap("#teleport-star-2");
  EXPECT_TRUE(rig.Sees("Избранное (1/50)"));
  rig.Tap("#teleport-favorites");
  rig.Tap("#teleport-row-2");
  rig.Tap("#teleport-confirm");
  rig.Advance(3);
  EXPECT_EQ(Here().y, 149900);

  rig.Open(GameWindowKind::Teleport);
  EXPECT_TRUE(rig.Sees("Избранное (1/50)"));  // the server has kept it
  rig.Advance(1);
  rig.Tap("#teleport-pin-1");
  rig.Tap("#teleport-pin-1");  // a second tap at once, which must not count
  rig.Advance(3);
  EXPECT_EQ(Here().y, 148200);
  EXPECT_THAT(rig.Sent(Travel), ElementsAre("d0670103000000", "d0670102000000", "d0670101000000"));
}

TEST_F(Teleports, TheKeeperOffersNoPlaceWhereOneIsAlready) {
  rig.Command("teleport square");
  rig.Visit("teleports");
  EXPECT_FALSE(rig.Sees("Площадь Дунмара"));
  EXPECT_TRUE(rig.Sees("Лагерь на перевале — 1 400 остр"));
  rig.Command("teleport isle");
  rig.Visit("teleports");
  EXPECT_TRUE(rig.Sees("Площадь Дунмара — 40 остр"));
}

TEST(KeeperOfTheWays, SendsNobodyAwayWhoPressesTheSameLineAgainAndAgain) {
  // Not the fixture's rig, because this test needs all inhabitants.
  WindowRig rig{{}, SandboxOptions::AllInhabitants};
  const auto place = [&] { return rig.client.stores.world.Player()->position; };
  const WorldPosition here = place();
  for (const auto& [width, height] : {std::pair(1280, 720), {800, 360}}) {
    rig.Resize(width, height, 1);
    rig.Command("talk Веста");
    // Taken once, before the first press. The pages change beneath it, and whatever comes to lie
    // under this point must not start a trip. Two screen sizes give two layouts.
    const Vec2 finger = FindOnScreen(rig.player.GetPanel(), "Мне нужно в дорогу")->PanelRect().Center();
    for (int press = 0; press < 6; ++press) {
      rig.Advance(0.6);
      rig.player.Tap(finger);
      rig.Settle();
    }
    // Gives a trip started by mistake the time to arrive.
    rig.Advance(3);
    EXPECT_EQ(place(), here);
  }
}

TEST_F(Teleports, ASeriesOfTapsThatMeantSomethingElseTakesHimNowhere) {
  // Opened without the rig's own helper, so that no time passes before the first tap.
  rig.windows.Open(GameWindowKind::Teleport);
  rig.SettleInNoTime();
  for (int tap = 0; tap < 5; ++tap) {
    TapAtOnce("#teleport-row-3");
    // Five taps at this pace are treated as one hasty series. After a quiet second the usual two
    // taps work.
    rig.clock.Advance(0.3);
  }
  EXPECT_THAT(rig.Sent(Travel), IsEmpty());
  rig.Advance(1);
  rig.Tap("#teleport-row-3");
  rig.Tap("#teleport-row-3");
  EXPECT_THAT(rig.Sent(Travel), testing::SizeIs(1));
}

TEST_F(Teleports, APlaceThatHasJustBeenListedIsReadBeforeATapGoesThere) {
  rig.Open(GameWindowKind::Teleport);
  rig.Tap("#teleport-favorites");
  rig.Advance(1);
  // Adds the place to the favourites on show, so its row is brand new when the two taps hit it.
  TapAtOnce("#teleport-star-11");
  for (int tap = 0; tap < 2; ++tap) TapAtOnce("#teleport-row-11");
  EXPECT_THAT(rig.Sent(Travel), IsEmpty());
  rig.Advance(1);
  rig.Tap("#teleport-group-3");  // towns are always listed
  rig.Tap("#teleport-group-3");
  EXPECT_THAT(rig.Sent(Travel), ElementsAre("d0670115000000"));

  rig.Advance(3);
  rig.Open(GameWindowKind::Teleport);
  // Lets the delay after opening run out, so that the resize alone can be what holds the taps
  // back. The same pause stands before the scrolling below.
  rig.Advance(1);
  rig.Resize(1024, 768, 1);
  for (int tap = 0; tap < 2; ++tap) TapAtOnce("#teleport-group-2");
  EXPECT_THAT(rig.Sent(Travel), IsEmpty()) << "the screen has been turned";

  rig.Resize(800, 360, 1);
  rig.Advance(1);
  const auto scrolled = [this] { return rig.player.Get<ScrollView>("#teleport-town-scroll")->Scroll().y; };
  const float before = scrolled();
  // Scrolls away from whichever end is near, because the list must really move for this case to
  // count; the assertion makes sure that it did.
  rig.player.Wheel("#teleport-town-scroll", before > 10 ? 3 : -3);
  ASSERT_GT(std::abs(scrolled() - before), 20);
  for (int tap = 0; tap < 2; ++tap) TapAtOnce("#teleport-group-2");
  EXPECT_THAT(rig.Sent(Travel), IsEmpty()) << "the list has been scrolled";
  rig.Advance(1);
  rig.Tap("#teleport-group-2");
  rig.Tap("#teleport-group-2");
  EXPECT_THAT(rig.Sent(Travel), testing::SizeIs(1));
}

TEST_F(Teleports, TwoQuickTapsOnTheMapGoThereAlsoWhereTheListHasToFollow) {
  rig.Resize(800, 360, 1);
  rig.Open(GameWindowKind::Teleport);
  rig.Tap("#teleport-group-4");
  rig.Open(GameWindowKind::Teleport);  // the map opens there
  const auto towns = [this] { return rig.player.Get<ScrollView>("#teleport-town-scroll"); };
  // Puts the list back to its top, so that the tap on the pin has to scroll it. Unlike scrolling
  // by hand, this must not hold back the second tap, since the finger is on the map.
  towns()->ScrollTo({0, 0});
  rig.Advance(1);
  rig.Tap("#teleport-pin-31");
  ASSERT_GT(towns()->Scroll().y, 20);
  rig.Tap("#teleport-pin-31");
  EXPECT_THAT(rig.Sent(Travel), testing::SizeIs(1));
}

TEST_F(Teleports, TwoQuickTapsBesideAPinGoNowhere) {
  rig.Open(GameWindowKind::Teleport);
  rig.Advance(1);
  // Twelve units off the pin's centre: close to it, but no choice of the place.
  const Vec2 beside = rig.player.Get("#teleport-pin-1")->PanelRect().Center() - Vec2(0, 12);
  for (int tap = 0; tap < 2; ++tap) {
    rig.player.Tap(beside);
    rig.SettleInNoTime();
  }
  EXPECT_THAT(rig.Sent(Travel), IsEmpty());
}

TEST_F(Teleports, SilenceRefusalAndAnEmptyPurse) {
  rig.Mute(Travel);
  rig.Open(GameWindowKind::Teleport);
  // Confirming closes the window, so it is opened again to read how the request ended: by silence
  // after 5.5 s, or at once by the failure packet.
  rig.Tap("#teleport-confirm");
  rig.Open(GameWindowKind::Teleport);
  rig.Advance(5.5);
  EXPECT_TRUE(rig.Sees("Сервер не начал телепортацию"));
  rig.Tap("#teleport-confirm");
  rig.Open(GameWindowKind::Teleport);
  rig.Receive(packets::ActionFailed());
  EXPECT_TRUE(rig.Sees("Сервер отклонил телепортацию") && rig.Enabled("#teleport-confirm"));
  // Comes last, after the button has been seen enabled, so that the empty purse alone accounts for
  // its being disabled.
  rig.Receive(packets::Currency(0, 1));
  EXPECT_FALSE(rig.Enabled("#teleport-confirm"));
}

struct Favorites : testing::Test {
  std::vector<std::pair<int, bool>> sent;
  int character = 7;
  bool online = true, catalog = true;
  // The callbacks read the members above when they are called, so a test can change the answers
  // later. Place 40 stands for one that the catalog doesn't list.
  FavoritePlaces places{{.character = [this] { return character; },
                         .online = [this] { return online; },
                         .send = [this](int id, bool on) { sent.emplace_back(id, on); },
                         .listed = [](int id) { return id != 40; },
                         .catalogKnown = [this] { return catalog; }}};
};

TEST_F(Favorites, OfOldMoveToTheServerOnce) {
  // Written after places was built, so the old list is read on demand. Damaged, negative and
  // repeated ids drop out; 40 stays for now, as it is checked against the catalog only when the
  // list moves.
  Prefs().Set(FavoritePlaces::LegacyKey, "12,,x,12,-3,40,5");
  EXPECT_THAT(places.Ids(), ElementsAre(12, 40, 5));
  const std::int32_t kept[] = {9, 0, 5};
  // Without a catalog the move is put off, not given up: the server's list counts and nothing is
  // sent.
  catalog = false;
  places.Apply(packets::TeleportFavorites(kept));
  EXPECT_THAT(places.Ids(), ElementsAre(9, 5));
  EXPECT_THAT(sent, IsEmpty());
  catalog = true;
  places.Apply(packets::TeleportFavorites(kept));
  EXPECT_THAT(places.Ids(), ElementsAre(9, 5, 12));
  // Of 12, 40 and 5 one is left to send: 5 is already with the server and 40 is not listed.
  EXPECT_THAT(sent, ElementsAre(std::pair(12, true)));
  places.Reset();
  EXPECT_THAT(places.Ids(), IsEmpty());
  // The move is remembered for character 7, so 12 is not added a second time although the old key
  // still exists.
  places.Apply(packets::TeleportFavorites(kept));
  EXPECT_THAT(places.Ids(), ElementsAre(9, 5));
  Prefs().Remove(FavoritePlaces::LegacyKey);
  Prefs().Remove("mobile.teleport.favorites.moved.7");
}

TEST_F(Favorites, KeepTheirChangesOverAnOlderListAndHaveALimit) {
  std::vector<std::int32_t> many;
  for (int id = 1; id <= 60; ++id) many.push_back(id);
  places.Apply(packets::TeleportFavorites(many));
  EXPECT_EQ(places.Ids().size(), 50u);
  EXPECT_FALSE(places.Toggle(77));
  // Removing 3 makes room in the full list of fifty, and now 77 fits.
  EXPECT_TRUE(places.Toggle(3) && places.Toggle(77));
  EXPECT_THAT(sent, ElementsAre(std::pair(3, false), std::pair(77, true)));
  // This list may have been on its way before the changes, so 77 outlives it. Once Asked has been
  // called, the next list is newer than the change and wins.
  places.Apply(packets::TeleportFavorites({}));
  EXPECT_THAT(places.Ids(), ElementsAre(77));
  places.Asked();
  places.Apply(packets::TeleportFavorites({}));
  EXPECT_THAT(places.Ids(), IsEmpty());
  Prefs().Remove("mobile.teleport.favorites.moved.7");
}

TEST(TeleportMapCamera, StaysOnTheMapAndKeepsWhatLiesUnderTheFinger) {
  const auto catalog = [](int x, int y) {
    return TeleportCatalog(
        {.schemaVersion = 1, .groups = {{.id = 1, .name = "a", .entries = {{.id = 1, .x = x, .y = y, .name = "b"}}}}});
  };
  using Camera = TeleportMapCamera;
  EXPECT_EQ(Camera::DestinationArea(catalog(0, 0)).high, (WorldMapPoint{1804, 2624}));
  EXPECT_EQ(Camera::DestinationArea(catalog(-131072, -262144)).high, (WorldMapPoint{40, 40}));

  Camera camera;
  camera.SetArea({{100, 100}, {300, 200}});
  camera.Resize(400, 400);
  // The area is 200 by 100 and the view 400 by 400, so the shorter side sets the scale: 400 / 100.
  EXPECT_EQ(camera.Scale(), 4);
  EXPECT_EQ(camera.Center(), (WorldMapPoint{200, 150}));
  // Relative to the centre, (25, -25) times 4 plus 200 gives the finger's (300, 100). Zooming must
  // keep this pair together.
  const WorldMapPoint finger{300, 100}, under{225, 125};
  EXPECT_EQ(camera.Project(under), finger);
  camera.ZoomTo(2, finger);
  EXPECT_EQ(camera.Project(under), finger);
  // Held at the highest zoom, 4, which makes 16 units of the view for one of the map.
  camera.ZoomTo(9, finger);
  EXPECT_EQ(camera.Zoom(), 4);
  // Far beyond the edge, so the camera stops with the map's corner in the corner of the view.
  // Dragging back by 16 then shifts it by one map unit.
  camera.Drag(camera.Center(), {1e6, 1e6});
  EXPECT_EQ(camera.Project({0, 0}), (WorldMapPoint{0, 0}));
  camera.Drag(camera.Center(), {-16, 0});
  EXPECT_EQ(camera.Project({1, 0}), (WorldMapPoint{0, 0}));
}

}  // namespace
}  // namespace orvessa
