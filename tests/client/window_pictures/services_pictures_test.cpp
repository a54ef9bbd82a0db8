// Keeps the windows of the services in build/pictures, for people to look at.
#include "sample_game/items.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

struct ServicePictures : testing::Test {
  // The rig is already built when this body runs, as members are initialised before it. The goods
  // are thus in the bag before any test visits a service.
  ServicePictures() {
    rig.Command("give 57 20000");
    // The command takes an item by its number, hence the casts.
    rig.Command(Concat("give ", int(sample::item::Spellbook), " 3"));
    rig.Command(Concat("give ", int(sample::item::CubCollar)));
    rig.Command(Concat("give ", int(sample::item::Rye), " 40"));
  }
  WindowRig rig{{.graphics = Graphics::Offscreen, .sampleGame = true}};
};

TEST_F(ServicePictures, Teachers) {
  rig.Visit("learn_skills");
  rig.Picture("service-learning");
  rig.Tap("#window-close");
  rig.Visit("class_tree");
  // The page that led to the tree is closed before a node of the tree is tapped.
  rig.Tap("#npc-html-close");
  rig.Tap("#class-tree-node-15");
  rig.Picture("service-class-tree");
  rig.Open(GameWindowKind::Ability);
  rig.Tap("#ability-slot-31051");
  rig.Tap("#ability-plus");
  // The taps may leave a tooltip behind, which would cover part of the window in the picture.
  rig.features.document.toolkit.HideTooltip();
  rig.Picture("service-abilities");
}

TEST_F(ServicePictures, Pet) {
  rig.Visit("pets");
  rig.Picture("service-pet");
  rig.Tap("#pet-tab-bag");
  rig.Tap(".item-9002");
  // The thing must be handed over first, or the tap on the same item in the pet's own tab would
  // find nothing.
  rig.Tap("#pet-give");
  rig.Tap("#pet-tab-own");
  rig.Tap(".item-9002");
  rig.Picture("service-pet-things");
}

TEST_F(ServicePictures, Townspeople) {
  rig.Visit("try_on");
  rig.Tap("#merchant-preview-select-9201");
  rig.Tap("#merchant-preview-select-9101");
  rig.Picture("service-try-on");
  rig.Tap("#merchant-preview-confirm");
  // The same button takes a second tap before the result is pictured.
  rig.Tap("#merchant-preview-confirm");
  rig.Picture("service-try-on-result");
  rig.Visit("freight");
  rig.Picture("service-freight-recipients");
  // The recipient is chosen before any goods can be added to the freight.
  rig.Tap("Выбрать");
  rig.Tap("Добавить");
  rig.Picture("service-freight");
  rig.Visit("manor_buy");
  rig.Tap(".item-9019");
  rig.Picture("service-manor-buy");
  rig.Visit("manor_defaults");
  rig.Picture("service-manor-defaults");
  rig.Visit("manor_next_crops");
  rig.Tap("#manor-setting-9004");
  rig.Picture("service-manor-editor");
}

}  // namespace
}  // namespace orvessa
