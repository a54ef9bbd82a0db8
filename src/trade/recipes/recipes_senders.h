#pragma once

#include "session/game_session.h"
#include "state/recipes/recipes_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestRecipeBook(GameSession& session, std::int32_t type) {
  return session.SendWorld(MainRecipesRequests::Book(type));
}

inline Task<bool> DeleteRecipe(GameSession& session, std::int32_t recipe) {
  return session.SendWorld(MainRecipesRequests::Delete(recipe));
}

inline Task<bool> RequestRecipeDetails(GameSession& session, std::int32_t recipe) {
  return session.SendWorld(MainRecipesRequests::Details(recipe));
}

inline Task<bool> MakeRecipe(GameSession& session, std::int32_t recipe) {
  return session.SendWorld(MainRecipesRequests::MakeSelf(recipe));
}

inline Task<bool> RequestRecipeShopManage(GameSession& session) {
  return session.SendWorld(MainRecipesRequests::ManageShop());
}

inline Task<bool> QuitRecipeShop(GameSession& session) { return session.SendWorld(MainRecipesRequests::QuitShop()); }

inline Task<bool> RequestRecipeShopList(GameSession& session) {
  return session.SendWorld(MainRecipesRequests::ShopList());
}

inline Task<bool> SetRecipeShopMessage(GameSession& session, const std::string& title) {
  return session.SendWorld(MainRecipesRequests::ShopMessage(title));
}

inline Task<bool> SetRecipeShop(GameSession& session, const std::vector<MainRecipePrice>& offers) {
  return session.SendWorld(MainRecipesRequests::SetShop(offers));
}

inline Task<bool> RequestRecipeShopDetails(GameSession& session, std::int32_t owner, std::int32_t recipe) {
  return session.SendWorld(MainRecipesRequests::ShopDetails(owner, recipe));
}

inline Task<bool> MakeRecipeAtShop(GameSession& session, std::int32_t owner, std::int32_t recipe) {
  return session.SendWorld(MainRecipesRequests::MakeShop(owner, recipe));
}

}  // namespace orvessa::senders
