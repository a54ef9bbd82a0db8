/*
 * Binds functions of the private stores and recipes windows to callbacks in combat, the HUD's
 * actions and the panel's shortcuts. Both windows are fetched once and kept by pointer, so they
 * must exist beforehand and outlive the callbacks, as must the three places that hold them.
 */
#include "client/wiring/stores.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "trade/private_stores/private_stores_window.h"
#include "trade/recipes/recipes_window.h"
#include "windows/game_windows.h"

namespace orvessa {

void WireStores(ClientFeatures& f) {
  PrivateStoresWindow& stores = f.windows->Get<PrivateStoresWindow>();
  RecipesWindow& recipes = f.windows->Get<RecipesWindow>();
  f.controls->combat.privateStoreInteraction = std::bind_front(&PrivateStoresWindow::ViewPrivateStore, &stores);
  f.hud->Actions().openPrivateStore = std::bind_front(&PrivateStoresWindow::OpenPrivateStoreAction, &stores);
  f.panel->shortcuts.recipeBookSkill = std::bind_front(&RecipesWindow::OpenRecipeBookForSkill, &recipes);
}

}  // namespace orvessa
