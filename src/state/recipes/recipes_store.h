#pragma once

#include <optional>
#include <string>
#include <vector>

#include "measure/base.h"
#include "state/outstanding.h"
#include "state/packet_checks.h"

namespace orvessa {

struct RecipeOpcode {
  enum : int {
    Book = 0xDC,
    Details = 0xDD,
    OwnShop = 0xDE,
    ShopList = 0xDF,
    ShopDetails = 0xE0,
    ShopSign = 0xE1,  // shared: the world handles the sign
  };
};

// The two books of recipes.
struct RecipeBook {
  enum : std::int32_t { Dwarven, Common };
};

enum class RecipeView { None, Book, SelfDetails, ManageShop, ShopList, ShopDetails };
// The request that the server still has to answer.
enum class RecipeOperation {
  None,
  Book,
  Details,
  MakeSelf,
  Delete,
  Manage,
  SetShop,
  QuitShop,
  ShopList,
  ShopDetails,
  MakeShop
};

// A recipe that a workshop offers, and the keeper's fee for one piece. Throws RangeError for an invalid recipe, and for
// a fee beyond the limit.
struct RecipePrice {
  static constexpr std::int64_t MaximumFee = 2'147'483'647;

  RecipePrice(std::int32_t recipeId, std::int64_t fee) : recipeId(recipeId), fee(fee) {
    RequireArgument(recipeId >= 1, "recipeId");
    RequireArgument(Between(fee, 0, MaximumFee), "fee");
  }

  std::int32_t recipeId;
  std::int64_t fee;

  bool operator==(const RecipePrice&) const = default;
};

struct RecipeDetails {
  enum : std::int32_t { OnlyDetails = -1, Failed, Made };

  std::int32_t recipeId = 0;
  std::int32_t makerId = 0;  // 0: a recipe of the own book
  std::int32_t bookType = -1;
  std::int32_t mp = 0, maximumMp = 0;  // points of the one who crafts
  std::int32_t status = OnlyDetails;
  double chance = 0;  // percent; 0 for a workshop

  bool IsShop() const { return makerId > 0; }
  bool operator==(const RecipeDetails&) const = default;
};

// The recipes that the player knows, his workshop, and the workshop that he visits. The caller sends a request when its
// Begin function has returned true; only one operation is out at a time.
class RecipesStore {
 public:
  static constexpr int MaximumRecipes = 8190, MaximumFees = 4094, MaximumSign = 29;
  static constexpr double AnswerSeconds = 8;

  using Recipes = std::vector<std::int32_t>;
  using Prices = std::vector<RecipePrice>;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged. A workshop's sign is
  // left to the world.
  bool Apply(ByteSpan packet);

  bool BeginBook(std::int32_t type, double now);
  bool BeginDetails(std::int32_t recipeId, double now);
  bool BeginMakeSelf(double now);  // makes the recipe whose details are shown
  bool BeginDelete(std::int32_t recipeId, double now);
  bool BeginManage(double now);
  // Throws ArgumentError for offers or a sign that cannot be sent.
  bool BeginSetShop(const Prices& offers, std::string_view title, double now);
  bool BeginQuitShop(double now);
  bool BeginShopList(double now);
  bool BeginShopDetails(std::int32_t recipeId, double now);
  bool BeginMakeShop(double now);

  void ObserveOperation(std::int32_t owner, std::optional<std::int32_t> operationType);
  void Observe(double now);
  void Fail(std::optional<std::string> reason = std::nullopt);
  // Closes the views. The answer to an outstanding request no longer opens one.
  void Close();
  void Reset();

  RecipeView View() const { return view; }
  RecipeOperation Operation() const { return operation.current; }
  bool Pending() const { return operation.Pending(); }
  int OperationSerial() const { return operation.serial; }
  std::int32_t BookType() const { return bookType; }
  bool BookKnown() const { return bookKnown; }
  bool ManageFresh() const { return manageFresh; }    // the offers are current, and may be published
  bool DetailsFresh() const { return detailsFresh; }  // the details are current, and their recipe may be made
  std::int32_t ManagerId() const { return managerId; }
  std::int32_t ShopMakerId() const { return shopMakerId; }
  std::int32_t MaximumMp() const { return maximumMp; }
  std::int32_t ShopMp() const { return shopMp; }
  std::int32_t ShopMaximumMp() const { return shopMaximumMp; }
  std::int64_t Ostra() const { return ostra; }
  const std::string& ShopTitle() const { return shopTitle; }
  const std::string& Notice() const { return notice; }
  // The recipes by their places in the book. A new list is another object.
  const Snapshot<Recipes>& Book() const { return recipes; }
  const Prices& Registered() const { return *registered; }
  const Snapshot<Prices>& ShopOffers() const { return shopOffers; }
  const std::optional<RecipeDetails>& Details() const { return details; }
  bool Contains(std::int32_t recipeId) const;
  const RecipePrice* Offer(std::int32_t recipeId) const;
  std::int64_t Revision() const { return revision; }

  bool operator==(const RecipesStore&) const = default;

 private:
  struct Expected {
    std::int32_t recipe = 0, owner = 0, book = 0;

    bool operator==(const Expected&) const = default;
  };

  void ApplyBook(WireReader& reader);
  void ApplyDetails(WireReader& reader);
  void ApplyOwnShop(WireReader& reader);
  void ApplyShopList(WireReader& reader);
  void ApplyShopDetails(WireReader& reader);
  void ApplySign(ByteSpan packet);
  bool Begin(RecipeOperation next, double now, Expected about);
  // Shows a view that the player has requested, even after he had closed the window.
  void Turn(RecipeView next);
  void ClearOperation();
  void Show(RecipeView next) { view = closedByUser ? view : next; }
  void Publish(std::string text = {});

  RecipeView view = RecipeView::None;
  Outstanding<RecipeOperation> operation{AnswerSeconds};
  Expected expected;
  bool closedByUser = false, bookKnown = false, manageFresh = false, detailsFresh = false;
  std::int32_t bookType = RecipeBook::Dwarven, managerId = 0, shopMakerId = 0;
  std::int32_t maximumMp = 0, shopMp = 0, shopMaximumMp = 0;
  std::int64_t ostra = 0;
  std::string shopTitle, notice;
  Snapshot<Recipes> recipes = NoRecipes();
  Snapshot<Prices> registered = NoPrices(), shopOffers = NoPrices();
  std::optional<RecipeDetails> details;
  std::int64_t revision = 0;

  static const Snapshot<Recipes>& NoRecipes();
  static const Snapshot<Prices>& NoPrices();
};

}  // namespace orvessa
