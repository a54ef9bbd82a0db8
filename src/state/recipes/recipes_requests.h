/*
 * Builds the packets for the recipe book, for crafting and for workshops. An invalid argument
 * throws before any bytes are returned. RecipesStore decides whether a request may go out: its
 * matching Begin function has to return true first, and the caller then sends the bytes made here.
 */
#pragma once

#include <string_view>
#include <vector>

#include "state/recipes/recipes_store.h"
#include "state/requests.h"

namespace orvessa {

struct RecipeRequest {
  enum : int {
    Book = 0xB5,
    Delete = 0xB6,
    Details = 0xB7,
    MakeSelf = 0xB8,
    ManageShop = 0xB9,
    ShopMessage = 0xBA,
    SetShop = 0xBB,
    QuitShop = 0xBC,
    ShopDetails = 0xBE,
    MakeShop = 0xBF,
    ShopList = 0xC0,
  };
};

struct RecipesRequests {
  static constexpr int MaximumOffers = 256;

  static Bytes Book(std::int32_t type) {
    RequireArgument(Between(type, RecipeBook::Dwarven, RecipeBook::Common), "type");
    return BeginRequest(RecipeRequest::Book).D(type).Bytes();
  }
  static Bytes Delete(std::int32_t recipeId) { return Recipe(RecipeRequest::Delete, recipeId); }
  static Bytes Details(std::int32_t recipeId) { return Recipe(RecipeRequest::Details, recipeId); }
  static Bytes MakeSelf(std::int32_t recipeId) { return Recipe(RecipeRequest::MakeSelf, recipeId); }
  static Bytes ManageShop() { return BeginRequest(RecipeRequest::ManageShop).Bytes(); }
  static Bytes QuitShop() { return BeginRequest(RecipeRequest::QuitShop).Bytes(); }
  // Requests the list of the workshop that the player's target keeps.
  static Bytes ShopList() { return BeginRequest(RecipeRequest::ShopList).Bytes(); }
  static Bytes ShopDetails(std::int32_t makerId, std::int32_t recipeId) {
    return AtShop(RecipeRequest::ShopDetails, makerId, recipeId).Bytes();
  }
  static Bytes MakeShop(std::int32_t makerId, std::int32_t recipeId) {
    // The same layout as ShopDetails, followed by one more Q that is sent as 0.
    return AtShop(RecipeRequest::MakeShop, makerId, recipeId).Q(0).Bytes();
  }
  // Throws ArgumentError, with a message for the player, for an invalid title.
  static Bytes ShopMessage(std::string_view title);
  // Throws ArgumentError unless there are 1 to MaximumOffers offers with no recipe repeated. Ids
  // and fees are not checked again, as the constructor of RecipePrice does that.
  static Bytes SetShop(const std::vector<RecipePrice>& offers);

 private:
  static Bytes Recipe(int opcode, std::int32_t recipeId) {
    RequireArgument(recipeId >= 1, "id");
    return BeginRequest(opcode).D(recipeId).Bytes();
  }
  // Returns the open writer rather than bytes, so that MakeShop can append its extra field.
  static WireWriter AtShop(int opcode, std::int32_t makerId, std::int32_t recipeId) {
    RequireArgument(makerId >= 1, "owner");
    RequireArgument(recipeId >= 1, "recipe");
    return BeginRequest(opcode).D(makerId).D(recipeId);
  }
};

}  // namespace orvessa
