/*
 * Checks when the class tree window opens, and that a class change is sent once, after a choice
 * and a confirmation. Tests reach the window through the class_tree page, whose dialog is closed
 * first, or by feeding in a page that carries the tree as text in a comment. They then count the
 * requests that start with 23.
 */
#include "services/class_tree/class_tree_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

TEST(ClassTree, AChangeTakesAChoiceAndAConfirmation) {
  WindowRig rig;
  rig.Command("give 57 9000");
  rig.Visit("class_tree");
  rig.Tap("#npc-html-close");
  EXPECT_FALSE(rig.Enabled("#class-tree-take"));
  rig.Tap("#class-tree-node-15");
  rig.Tap("#class-tree-take");
  EXPECT_THAT(rig.Sent("23"), IsEmpty());
  rig.Tap("#class-tree-confirm");
  EXPECT_THAT(rig.Sent("23"), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Профессия получена: "));
  EXPECT_EQ(rig.client.stores.world.Player()->classId, 15);
}

TEST(ClassTree, PressingTheAnswerAgainChangesNothing) {
  WindowRig rig;
  rig.Command("give 57 9000");
  rig.Visit("class_tree");
  rig.Tap("#npc-html-close");
  rig.Tap("#class-tree-node-15");
  rig.Tap("#class-tree-take");
  // Taken before the first press, so the second one lands on the same spot whatever is shown there
  // by then.
  const Vec2 place = rig.player.Get("#class-tree-confirm")->PanelRect().Center();
  for (int presses = 0; presses < 2; ++presses) {
    rig.Advance(0.5);
    rig.player.Tap(place);
    rig.Settle();
  }
  EXPECT_THAT(rig.Sent("23"), SizeIs(1));
  // The second press must not switch on the quiet setting either, which would keep the window from
  // coming by itself.
  EXPECT_FALSE(rig.windows.Get<ClassTreeWindow>().ClassTreeQuiet());
}

TEST(ClassTree, AChangeDoesNotWaitForANewTree) {
  WindowRig rig;
  rig.Visit("class_tree");
  rig.Tap("#npc-html-close");
  rig.Tap("#class-tree-node-15");
  ASSERT_TRUE(rig.Enabled("#class-tree-take"));
  rig.Tap("#window-close");
  rig.Mute("23");
  rig.Open(GameWindowKind::ClassTree);
  // No new answer can arrive while 23 is muted, so the button relies on the tree received before
  // the window was closed.
  EXPECT_TRUE(rig.Enabled("#class-tree-take"));
}

TEST(ClassTree, ItComesByItselfOnlyWhenItMay) {
  const auto page = [](std::string_view fields) { return Concat("a6 00000000 '<!--TAVRIN_JOB_TREE|", fields, "-->'"); };
  WindowRig rig;
  ClassTreeWindow& window = rig.windows.Get<ClassTreeWindow>();
  rig.Open(GameWindowKind::Map);
  rig.Receive(page("10|41|11,15|10:-1,11:10,15:10|1||40"));
  // An open window is not pushed aside: the tree waits and appears once the map is closed.
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Map);
  rig.Tap("#window-close");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::ClassTree);
  rig.Tap("#window-close");
  window.SetClassTreeQuiet(true);
  rig.Receive(page("10|41|11,15|10:-1,11:10,15:10|1||40"));
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Closed);
  // A class that is its own grandchild is drawn once.
  rig.Receive(page("10|40|11|10:11,11:10,11:10|1||40"));
  // Quiet is still set, yet this page is shown: its second field is 40, where the page that stayed
  // closed had 41. The pairs 10:11 and 11:10 form a loop, and 11:10 comes twice, so drawing has to
  // end without following them round.
  EXPECT_TRUE(rig.Sees("#class-tree-node-11"));
  rig.Mute("23");
  rig.Tap("#class-tree-take");
  rig.Tap("#class-tree-confirm");
  // The wait for an answer must be over by 10.1 seconds, with a message in place of an endless
  // wait.
  rig.Advance(10.1);
  EXPECT_TRUE(rig.Sees("Сервер не ответил. Откройте древо классов снова."));
}

}  // namespace
}  // namespace orvessa
