/*
 * Wraps each recipe action in one call: RecipesRequests builds the request and the session's
 * SendWorld sends it, its task being returned unchanged. No state is checked or kept here.
 * RecipesWindow asks its store to begin an operation first and then passes these calls to Follow,
 * except for the quit that ends a set-up left behind.
 */
#pragma once

#include "session/game_session.h"
#include "state/recipes/recipes_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestRecipeBook(GameSession& session, std::int32_t type) {
  return session.SendWorld(RecipesRequests::Book(type));
}

inline Task<bool> DeleteRecipe(GameSession& session, std::int32_t recipe) {
  return session.SendWorld(RecipesRequests::Delete(recipe));
}

inline Task<bool> RequestRecipeDetails(GameSession& session, std::int32_t recipe) {
  return session.SendWorld(RecipesRequests::Details(recipe));
}

inline Task<bool> MakeRecipe(GameSession& session, std::int32_t recipe) {
  return session.SendWorld(RecipesRequests::MakeSelf(recipe));
}

inline Task<bool> RequestRecipeShopManage(GameSession& session) {
  return session.SendWorld(RecipesRequests::ManageShop());
}

inline Task<bool> QuitRecipeShop(GameSession& session) { return session.SendWorld(RecipesRequests::QuitShop()); }

inline Task<bool> RequestRecipeShopList(GameSession& session) { return session.SendWorld(RecipesRequests::ShopList()); }

// Goes out before SetRecipeShop when a workshop opens, since the offers request carries no title.
inline Task<bool> SetRecipeShopMessage(GameSession& session, const std::string& title) {
  return session.SendWorld(RecipesRequests::ShopMessage(title));
}

inline Task<bool> SetRecipeShop(GameSession& session, const std::vector<RecipePrice>& offers) {
  return session.SendWorld(RecipesRequests::SetShop(offers));
}

inline Task<bool> RequestRecipeShopDetails(GameSession& session, std::int32_t owner, std::int32_t recipe) {
  return session.SendWorld(RecipesRequests::ShopDetails(owner, recipe));
}

// The recipe id alone does not say whose workshop is meant, so the owner goes with it.
inline Task<bool> MakeRecipeAtShop(GameSession& session, std::int32_t owner, std::int32_t recipe) {
  return session.SendWorld(RecipesRequests::MakeShop(owner, recipe));
}

}  // namespace orvessa::senders
