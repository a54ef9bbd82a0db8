/*
 * Checks how icons get from a published set of pages into the images that show them. The fixture
 * publishes items, keeps the activated provider and runs frames until a condition holds, because
 * pages, names and pictures arrive in later frames. Some tests take leases from the page cache
 * directly, others go through the atlas and its viewports to image elements, and the rest cover
 * tooltips, the built-in tables and drawn pixels. The cache is reached through static calls, so
 * its page and byte counts cover all holders together.
 */
#include <gmock/gmock.h>

#include "data/labels/tooltip_catalog.h"
#include "engine/render/frame/stage.h"
#include "engine/ui/controls.h"
#include "measure/memory_pressure.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "sample_game/actions.h"
#include "sample_game/items.h"
#include "sample_game/skills.h"
#include "support/await.h"
#include "support/data/display_site.h"
#include "support/data/own_tables.h"
#include "support/engine/panel_picture.h"
#include "support/engine/panel_tester.h"
#include "support/engine/pictures.h"
#include "ui/icons/action_icons.h"
#include "ui/icons/built_in_icons.h"
#include "ui/icons/icon_atlas.h"
#include "ui/icons/icon_viewport.h"
#include "ui/icons/radial_icon.h"
#include "ui/shell/display_lookup_watch.h"
#include "ui/shell/interface_document.h"

namespace orvessa {
namespace {

using Cache = MobileIconTextureCache;

class IconFixture : public testing::Test {
 protected:
  explicit IconFixture(Vec2 size = {200, 200}, Graphics graphics = Graphics::None) : tester(size, graphics) {}

  // Activating comes after publishing, and the provider it returns is the one that the page tests
  // pass to the cache. A test that activates again must replace this pointer itself if it wants
  // pages of the new provider.
  void Publish(int items, int perPage) {
    display.PublishItems(items, perPage);
    provider = display.Activate();
  }

  static Ref<ui::Image> AddImage(const Ref<Element>& parent, float side = 40) {
    const Ref<ui::Image> image = parent->Add<ui::Image>();
    image->Set(style::Width, side).Set(style::Height, side).Set(style::FlexShrink, 0);
    return image;
  }
  // Tests the condition before the first frame, so a condition that already holds costs no frame.
  // The limit is measured on the system clock and not by the 0.05 steps given to the panel, so a
  // condition that never comes true ends in an exception instead of a hang.
  void RunUntil(const std::function<bool()>& done) {
    const double deadline = Clock::System().Now() + 120;
    while (!done()) {
      if (Clock::System().Now() > deadline) throw TimeoutError("The icons did not get there");
      tester.Frame(0.05);
    }
  }

  PanelTester tester;
  support::DisplaySite display;
  std::shared_ptr<MobileDisplayDataProvider> provider;
  MobileIconAtlas atlas;
};

class Pages : public IconFixture {
 protected:
  Pages() { Publish(1, 1); }

  // The number is padded to 64 digits, which gives each number a key of its own with a fixed
  // length. The reader delivers 16 bytes whatever the page declares, so another value for bytes
  // produces a length mismatch. Each run of the reader raises reads, which tells a shared page
  // from one that was read twice.
  Task<Cache::Lease> Ask(int number, std::int64_t bytes = 16, CancelToken token = {}) {
    const Cache::Page page{.key = Culture::Invariant().Number(number, "D64"), .width = 6, .height = 6, .bytes = bytes};
    return Cache::AcquirePrepared(
        provider, page, [this](CancelToken) { return ++reads, Task<Bytes>::Done(Bytes(16)); }, token);
  }
  // Frames have to run while the task is open. Wait comes after completion and hands out the lease
  // or throws the task's error, which is how the tests below see failures.
  Cache::Lease Take(Task<Cache::Lease> task) {
    RunUntil([&] { return task.IsCompleted(); });
    return std::move(task).Wait();
  }

  int reads = 0;
};

// Pages 0 to 31 fill the cache while their leases are held, so page 32 is refused. Once 7 and then
// 3 are released, 7 has been idle longer and makes room for 32, while 3 stays until memory
// pressure drops it. That leaves 32 - 1 + 1 - 1 = 31 pages of 16 bytes.
TEST_F(Pages, AreSharedAndTheLongestIdleOneMakesRoom) {
  // Both requests are made before a frame runs, so the second meets a load that is still open. One
  // read and one texture must serve both.
  auto first = Ask(0), second = Ask(0);
  std::vector<Cache::Lease> leases;
  leases.push_back(Take(std::move(first)));
  EXPECT_EQ(Take(std::move(second)).texture, leases[0].texture);
  EXPECT_EQ(reads, 1);
  for (int number = 1; number < 32; ++number) leases.push_back(Take(Ask(number)));
  EXPECT_THROW(Take(Ask(32)), Cache::BusyException);

  // The order of these two resets decides the outcome: the claim given up first belongs to the
  // page that goes first, although page 3 was loaded earlier than page 7.
  leases[7].claim.Reset();
  leases[3].claim.Reset();
  const Cache::Lease newcomer = Take(Ask(32));
  EXPECT_FALSE(leases[7].texture);
  EXPECT_TRUE(leases[3].texture);
  MemoryPressure::Trim().Raise();
  EXPECT_FALSE(leases[3].texture);
  EXPECT_EQ(Cache::ResidentBytes(), 31 * 16);

  // A page of the newly activated provider pushes out those of the previous one, even those whose
  // claims are still held here, such as newcomer. One page remains.
  provider = display.Activate();
  Take(Ask(0));
  EXPECT_FALSE(newcomer.texture);
  EXPECT_EQ(Cache::PageCount(), 1);
}

// 8192 / 6 rounded up is 1366, hence 1366 * 1366 * 16 = 29855296 bytes a page. Two take 59710592
// bytes, below the limit of 64 << 20 = 67108864, and a third would bring 89565888. Here the bytes
// run out long before the number of pages does.
TEST_F(Pages, OfTheLargestSizeFitTheBudgetByTwos) {
  constexpr std::int64_t PageBytes = 1366 * 1366 * 16;
  const auto take = [&](char name) {
    const Cache::Page page{.key = std::string(64, name), .width = 8192, .height = 8192, .bytes = PageBytes};
    return Take(
        Cache::AcquirePrepared(provider, page, [](CancelToken) { return Task<Bytes>::Done(Bytes(PageBytes)); }, {}));
  };
  Cache::Lease first = take('a'), second = take('b');
  EXPECT_THROW(take('c'), Cache::BusyException);
  // The second page is released before the first, so it is the one to go although it was loaded
  // later. The first keeps its texture even without a claim, because dropping one page is enough.
  second.claim.Reset();
  first.claim.Reset();
  const Cache::Lease third = take('c');
  EXPECT_TRUE(first.texture && third.texture);
  EXPECT_FALSE(second.texture);
  EXPECT_EQ(Cache::ResidentBytes(), 2 * PageBytes);
}

TEST_F(Pages, LeaveNothingBehindWhenTheyFailOrNobodyWaits) {
  // The page declares 32 bytes and the reader delivers 16.
  EXPECT_EQ(support::Thrown([&] { Take(Ask(1, 32)); }), "DataError: Icon payload length differs");
  // One byte more than 64 << 20 is refused for its declared size, even with nothing else in the
  // cache.
  EXPECT_EQ(support::Thrown([&] { Take(Ask(1, (64 << 20) + 1)); }), "DataError: Icon page exceeds GPU budget");
  const CancelSource impatient;
  const TaskSource<Bytes> never;
  const auto endless = [&](CancelToken load) { return ++reads, never.Task().Until(load); };
  auto abandoned = Cache::AcquirePrepared(provider, {.key = std::string(64, 'b'), .width = 6, .height = 6, .bytes = 16},
                                          endless, impatient.Token());
  // The value of before is copied when the lambda is made, so this waits for a read that starts in
  // a later frame. Cancelling then hits a load under way and not one that is still queued.
  RunUntil([&, before = reads] { return reads > before; });
  impatient.Cancel();
  EXPECT_THROW(Take(std::move(abandoned)), CancelledError);
  // The abandoned page may need further frames to disappear after the waiting task has failed, so
  // the count is awaited and not checked at once.
  RunUntil([] { return Cache::PageCount() == 0; });
  EXPECT_EQ(Cache::ResidentBytes(), 0);
}

class Images : public IconFixture {};

// The images are configured before anything is published, and they must pick up the provider on
// their own once it appears. Items 0 and 1 then exist: the image for 1 gets its picture, the one
// for 2 is hidden by the OrNothing variant, and the negative skill stays without a picture.
TEST_F(Images, WaitWithAMarkAndFollowANewProvider) {
  const Ref<ui::Image> image = AddImage(tester.Root()), absent = AddImage(tester.Root()),
                       negative = AddImage(tester.Root());
  atlas.ConfigureToolkitImage(image, IconKey::Item(1));
  atlas.ConfigureToolkitImageOrNothing(absent, 2);
  atlas.ConfigureToolkitImage(negative, IconKey::Skill(-1, -1));
  tester.Frame();
  EXPECT_TRUE(image->Find(".icon-loading")->IsVisible());

  Publish(2, 2);
  RunUntil([&] { return image->HasPicture() && !atlas.DeliveryError().empty(); });
  tester.Frame();
  EXPECT_FALSE(image->Find(".icon-loading")->IsVisible() || absent->IsVisible() || negative->HasPicture());
  EXPECT_EQ(atlas.DeliveryError(), "Иконка отсутствует в выбранной версии: icon.absent");

  // Nothing is configured again here. Clearing the cache takes the picture away at once, and the
  // image has to fetch it anew from the provider activated just before.
  display.Activate();
  Cache::Clear();
  EXPECT_FALSE(image->HasPicture());
  RunUntil([&] { return image->HasPicture(); });

  const Ref<ui::Image> named = AddImage(tester.Root());
  // A slash, a colon and a length of 161 are refused. The image must stay without children, so a
  // refused name does not leave a loading mark behind.
  for (const std::string& name : {std::string("a/b"), std::string("c:d"), std::string(161, 'a')})
    EXPECT_FALSE(atlas.ConfigureHtmlImage(named, name));
  EXPECT_EQ(named->Count(), 0);
  EXPECT_TRUE(atlas.ConfigureHtmlImage(named, "ICON.0"));  // its page is there: no wait
}

// The index is loaded before the server starts to fail, so the fault hits the files under blobs/
// and not the index. Asking for the sprite right after the server recovers starts no page; the
// picture comes only after the display's clock has moved on by 5.
TEST_F(Images, ComeAfterAllWhenTheNetworkIsBack) {
  Publish(1, 1);
  display.Settled("item", 0);
  support::Await(provider->LoadIconIndex());
  display.site.server.Misbehave("blobs/", support::faults::Nothing());
  const Ref<ui::Image> image = AddImage(tester.Root());
  atlas.ConfigureToolkitImage(image, IconKey::Item(0));
  RunUntil([&] { return !atlas.DeliveryError().empty(); });
  display.site.server.Behave();
  atlas.ToolkitSprite(IconKey::Item(0));
  EXPECT_EQ(Cache::PageCount(), 0);
  display.clock.Advance(5);
  RunUntil([&] { return image->HasPicture(); });
}

// The viewport has two places, and both images show item 0, which costs one sprite. Each item has
// a page of its own here, so the page counts at the end tell exactly whose icon is still held.
TEST_F(Images, OfAViewportShareAnIconUntilTheLastLetsGo) {
  const auto viewport = atlas.CreateToolkitViewport(2);
  viewport->unbindOnDetach = true;
  const Ref<ui::Image> first = AddImage(tester.Root()), second = AddImage(tester.Root());
  for (const auto& image : {first, second}) viewport->Bind(image, IconKey::Item(0));
  Publish(2, 1);
  RunUntil([&] { return viewport->Refresh(), first->HasPicture() && second->HasPicture(); });
  EXPECT_FALSE(first->Find(".icon-loading")->IsVisible());
  EXPECT_EQ(viewport->Icons().Sprites(), 1);

  const Ref<ui::Image> third = AddImage(tester.Root());
  EXPECT_EQ(support::Thrown([&] { viewport->Bind(third, IconKey::Item(0)); }),
            "InvalidOperationError: Icon viewport image bound exceeded");
  // Leaving the tree frees the place because unbindOnDetach is set. The element itself lives on in
  // removed, so it is the detaching and not the destruction that counts.
  const Owned<Element> removed = second->Remove();
  viewport->Bind(third, IconKey::Item(0));
  EXPECT_TRUE(third->HasPicture());
  // Item 1 lies on a page that has not been loaded, so the image loses its old picture at once
  // instead of showing the wrong icon meanwhile. Only the third image holds item 0 now, and that
  // must protect the page from the first trim but not from the second.
  viewport->Bind(first, IconKey::Item(1));
  EXPECT_FALSE(first->HasPicture());
  Cache::TrimIdle();
  EXPECT_TRUE(third->HasPicture());
  viewport->Unbind(third);
  Cache::TrimIdle();
  EXPECT_EQ(Cache::PageCount(), 0);

  // With the first viewport these make four, and a fifth is refused.
  const std::array more{atlas.CreateToolkitViewport(1), atlas.CreateToolkitViewport(1), atlas.CreateToolkitViewport(1)};
  EXPECT_THROW(atlas.CreateToolkitViewport(1), InvalidOperationError);
  atlas.Dispose();
  EXPECT_THROW(viewport->Bind(first, IconKey::Item(0)), DisposedError);
}

// 520 items at 13 a page make 40 pages, more than the 32 that the cache may hold, so pages must
// come and go while the images fill.
TEST_F(Images, ComeWithOneUploadAFrameAndWithinTheBudget) {
  constexpr int Count = 500, PerPage = 13;
  Publish(Count + 20, PerPage);  // 40 pages
  const auto viewport = atlas.CreateToolkitViewport(Count);
  std::vector<Ref<ui::Image>> images;
  // The index is stretched over all 520 items: 24 gives 24, 25 gives 26, and 499 gives 518 on the
  // last page. Every page is therefore needed by some image.
  for (int i = 0; i < Count; ++i)
    viewport->Bind(images.emplace_back(AddImage(tester.Root())), IconKey::Item(i * (Count + 20) / Count));

  // A frame that destroys a page uploads none, so no upload hides behind an eviction. Each icon is a texture, too.
  const auto pages = [&] { return Stage::Current().holdings.textures - viewport->Icons().Sprites(); };
  std::int64_t before = pages(), uploads = 0;
  RunUntil([&] {
    // The value of before is taken again after Refresh, so the difference covers what happened
    // during one frame.
    EXPECT_LE(pages() - before, 1);
    uploads += pages() > before;
    viewport->Refresh();
    before = pages();
    EXPECT_LE(Cache::PageCount(), 32);
    return std::ranges::all_of(images, [](const auto& image) { return image->HasPicture(); });
  });
  // Each of the 40 pages has to be uploaded once, and a page that was dropped too early may come a
  // second time.
  EXPECT_GE(uploads, 40);
  EXPECT_EQ(viewport->DeliveryError(), "");
}

// One item a page makes 40 pages for 40 images, eight more than fit at once. The images can fill
// only if an icon outlives the page it was taken from.
TEST_F(Images, MayShowMorePagesThanTheCacheHolds) {
  constexpr int Count = 40;
  Publish(Count, 1);
  const auto viewport = atlas.CreateToolkitViewport(Count);
  const Ref<Element> grid = tester.Root()->Add();
  // At 20 a side, ten images fit in a row, and four rows keep all 40 within the 200 by 200 panel.
  grid->Set(style::FlexDirection, FlexDirection::Row).Set(style::FlexWrap, FlexWrap::Wrap);
  std::vector<Ref<ui::Image>> images;
  for (int id = 0; id < Count; ++id) viewport->Bind(images.emplace_back(AddImage(grid, 20)), IconKey::Item(id));
  RunUntil([&] {
    return viewport->Refresh(), std::ranges::all_of(images, [](const auto& image) { return image->HasPicture(); });
  });
}

TEST_F(Images, LeaveThePagesOffTheGpuWhereTheDriverWouldUnpackThem) {
  Stage::Current().unpacksAstc = true;
  constexpr int Count = 80, PerPage = 2;
  Publish(Count, PerPage);
  const auto viewport = atlas.CreateToolkitViewport(Count);
  const std::int64_t before = Stage::Current().holdings.textures;
  std::vector<Ref<ui::Image>> images;
  for (int id = 0; id < Count; ++id) viewport->Bind(images.emplace_back(AddImage(tester.Root())), IconKey::Item(id));
  RunUntil([&] {
    return viewport->Refresh(), std::ranges::all_of(images, [](const auto& image) { return image->HasPicture(); });
  });
  // The texture count grows by one for each icon and by nothing for the 40 pages, while the cache
  // still counts as many pages as it may hold.
  EXPECT_EQ(Stage::Current().holdings.textures - before, Count);
  EXPECT_EQ(Cache::PageCount(), Cache::MaximumPages);
}

// Shows the windows, cards and server's pages of a whole evening, one after the other.
TEST_F(Images, AreLetGoOfWhenNobodyShowsThem) {
  // 1200 items make 60 pages and 20 windows of 60 icons. Each icon is shown twice in its window,
  // once by its key and once by its name, so both ways of configuring have to let go.
  constexpr int Count = 1200, PerPage = 20, AtOnce = 60;
  Publish(Count, PerPage);
  const Ref<ui::Image> shortcut = AddImage(tester.Root());
  atlas.ConfigureToolkitImage(shortcut, IconKey::Item(0));
  const Ref<Element> window = tester.Root()->Add();
  for (int first = 0; first < Count; first += AtOnce) {
    // Emptying the window is the only sign that the previous images are no longer shown; nothing
    // is unconfigured by hand.
    window->Clear();
    std::vector<Ref<ui::Image>> images;
    for (int id = first; id < first + AtOnce; ++id) {
      atlas.ConfigureToolkitImage(images.emplace_back(AddImage(window)), IconKey::Item(id));
      atlas.ConfigureHtmlImage(images.emplace_back(AddImage(window)), Concat("icon.", id));
    }
    RunUntil([&] { return std::ranges::all_of(images, [](const auto& image) { return image->HasPicture(); }); });
  }
  // The shortcut was never removed, so its icon must survive all the page changes. The texture
  // count below 1200 shows that icons of earlier windows were freed.
  EXPECT_TRUE(shortcut->HasPicture());
  EXPECT_LT(Stage::Current().holdings.textures, Count);
}

TEST_F(Images, OnlyABuildThatLackedANameIsBuiltAgain) {
  Publish(3, 3);
  DisplayLookupWatch watch;
  // Begin and End enclose the lookup, so the watch can note whether it missed a name.
  const auto build = [&] {
    watch.Begin();
    provider->Find("item", 0);
    watch.End();
  };
  const std::int64_t first = watch.Key();
  // Item 0 has not settled yet, so this build lacks its name and the key must change when it
  // arrives. The second build finds it, and the arrival of item 1, which it never asked for,
  // leaves the key alone.
  build();
  display.Settled("item", 0);
  const std::int64_t second = watch.Key();
  EXPECT_NE(second, first);
  build();
  display.Settled("item", 1);
  EXPECT_EQ(watch.Key(), second);
  // Another language makes the built text stale even though no name was missing, so the key
  // changes all the same.
  display.Activate("en");
  EXPECT_NE(watch.Key(), second);
}

class OpenTooltip : public IconFixture {
 protected:
  OpenTooltip() : IconFixture({800, 400}) {
    Publish(1, 1);
    cell = AddImage(document.screen, 100);
    cell->SetPickable(true);
    document.toolkit.Tip(cell, [this] { return tooltips.CatalogItem(0); }, {.showOnTap = true});
    tester.Frame();
  }
  std::string Title() const {
    const Ref<Label> title = document.tooltips->Find<Label>(".title");
    return title ? std::string(title->ShownText()) : "none";
  }

  MobileTooltipCatalog tooltips;
  UiState state;
  // The state is declared first because the document is constructed from it, and members are built
  // in the order of their declaration.
  InterfaceDocument document{tester.GetEngine(), state};
  Ref<ui::Image> cell;
};

// The tooltip opens with some title before the name has arrived, and the title must change in
// place, without a second tap.
TEST_F(OpenTooltip, GetsTheNameThatTheCatalogGivesLater) {
  tester.Tap(cell);
  ASSERT_NE(Title(), "none");
  RunUntil([&] { return Title() == "Вещь 0"; });
}

TEST_F(OpenTooltip, DoesNotOutliveItsLanguage) {
  display.Settled("item", 0);
  tester.Tap(cell);
  // Removing the cell does not close the tooltip, which still has its title after a second.
  // Publishing new texts does close it.
  document.screen->Clear();
  tester.Wait(1);
  EXPECT_EQ(Title(), "Вещь 0");
  L::Publish({}, nullptr);
  RunUntil([&] { return Title() == "none"; });
}

TEST(BuiltInIconTables, FallBackFromLevelToSkill) {
  const support::OwnTables tables;
  tables.Put("Mobile/Icons/index", R"({"sprites":[{}]})");
  tables.Put("Mobile/Icons/skill-0000", R"({"entries":[{"id":1,"level":1,"sprite":42},{"id":1,"level":2,"sprite":42},
      {"id":2,"level":1,"sprite":42},{"id":2,"level":2,"sprite":43},{"id":2,"level":3,"sprite":42}]})");
  // Both levels of skill 1 have sprite 42, so the unlisted level 9 can use it too. Skill 2 gives
  // 43 for its own level 2, but its levels disagree (42, 43, 42), so level 9 yields -1 instead of
  // a guess.
  EXPECT_EQ(BuiltInIcons::Resolve(IconKey::Skill(1, 9)), 42);
  EXPECT_EQ(BuiltInIcons::Resolve(IconKey::Skill(2, 2, 3)), 43);
  EXPECT_EQ(BuiltInIcons::Resolve(IconKey::Skill(2, 9)), -1);
  EXPECT_EQ(BuiltInIcons::Resolve(IconKey::Item(1)), -1);
}

class Drawn : public IconFixture {
 protected:
  Drawn() : IconFixture({1200, 720}, Graphics::Offscreen) {}
};

TEST_F(Drawn, AnIconStandsUprightInAnImageAndInADisc) {
  Publish(1, 1);
  const Ref<ui::Image> image = AddImage(tester.Root(), 100);
  const Ref<RadialIcon> disc = tester.Root()->Add<RadialIcon>();
  disc->Set(style::Width, 200).Set(style::Height, 100);
  disc->SetAlpha(1.5f, 1);
  for (const auto& shown : {image, disc->Source()}) atlas.ConfigureToolkitImage(shown, IconKey::Item(0));
  RunUntil([&] { return image->HasPicture() && disc->Source()->HasPicture(); });
  tester.Wait(0.25);
  const Bitmap picture = PictureOf(tester.GetPanel(), "icon-upright");
  const Pixel red{255, 0, 0}, blue{0, 0, 255}, black{0, 0, 0};
  // Red must be above blue in both. The disc is 200 by 100 and starts at y = 100, so its circle
  // has the centre (100, 150) and the radius 50. The point (56, 106) is about 62 away, in a corner
  // of the square around the circle, and (40, 150) is 60 away, beside it; both must stay black.
  for (const auto& [x, y, color] :
       {std::tuple{50, 20, red}, {50, 80, blue}, {100, 120, red}, {100, 180, blue}, {56, 106, black}, {40, 150, black}})
    EXPECT_THAT(PixelAt(picture, x, y), IsAbout(color, 12)) << x << ", " << y;
}

TEST_F(Drawn, EveryItemSkillAndActionOfTheSampleGameHasItsIcon) {
  display.PublishSampleGame();
  display.Activate();
  tester.AddSheet(
      ".sheet { flex-direction: row; flex-wrap: wrap; padding: 4px; background-color: #0f181c; }"
      ".sheet image { margin: 2px; border-radius: 6px; background-color: #0a1114; }");
  const Ref<Element> sheet = tester.Root()->Add();
  sheet->AddClass("sheet");
  for (const sample::Item& item : sample::Items())
    atlas.ConfigureToolkitImage(AddImage(sheet, 52), IconKey::Item(item.id));
  for (const sample::Skill& skill : sample::Skills()) {
    atlas.ConfigureToolkitImage(AddImage(sheet, 52), IconKey::Skill(skill.id, skill.levels));
  }
  for (const sample::BasicAction& action : sample::BasicActions())
    EXPECT_TRUE(ActionIcons::Configure(AddImage(sheet, 52), action.id));
  const auto images = sheet->FindAll<ui::Image>();
  RunUntil([&] {
    // An error ends the wait as well. A missing icon then fails the check below with its message
    // instead of running into the time limit.
    return !atlas.DeliveryError().empty() ||
           std::ranges::all_of(images, [](auto& image) { return image->HasPicture(); });
  });
  EXPECT_EQ(atlas.DeliveryError(), "");
  PictureOf(tester.GetPanel(), "icon-sheet");
}

TEST_F(Drawn, ATooltipShowsItsTitleWithoutTagsAndTheIconsOfASet) {
  display.PublishSampleGame();
  display.Activate();
  UiState state;
  InterfaceDocument document(tester.GetEngine(), state);
  MobileTooltipCatalog tooltips;
  // Set before the tooltips are built, so that the set of the cuirass is described with two pieces
  // worn.
  tooltips.isWorn = [](int id) { return id == sample::item::GuardCuirass || id == sample::item::GuardBoots; };
  tester.Frame();
  // The blade belongs to no set and shows no images, while the cuirass shows four. The prefix +5
  // comes from the last argument of CatalogItem.
  for (const auto& [id, title, pieces] : {std::tuple{sample::item::TideBlade, "+5 Клинок прилива", 0u},
                                          {sample::item::GuardCuirass, "+5 Кираса стражи", 4u}}) {
    document.toolkit.ShowTooltip(tooltips.CatalogItem(id, 1, 5), {});
    const auto images = document.tooltips->FindAll<ui::Image>();
    EXPECT_EQ(images.size(), pieces);
    RunUntil([&] { return std::ranges::all_of(images, [](auto& image) { return image->HasPicture(); }); });
    tester.Wait(0.3);
    EXPECT_EQ(document.tooltips->Find<Label>(".title")->ShownText(), title);
    PictureOf(document.panel, Concat("item-tooltip-", id));
  }
}

}  // namespace
}  // namespace orvessa
