#pragma once

#include <map>

#include "state/recipes/recipes_store.h"
#include "windows/frame/game_window.h"
#include "windows/shared/pager.h"

namespace orvessa {

struct RecipeDefinition;

// The player's recipes and the crafting of their products, his own workshop, and the workshops of others.
class RecipesWindow final : public GameWindow {
 public:
  static constexpr int RecipeCraftMaximum = 999;  // most items in one run
  static constexpr double CraftSpacing = 0.35;    // seconds between an answer and the next request
  static constexpr int WorkshopTilesPerPage = 24, RowsPerPage = 12;

  using GameWindow::GameWindow;

  // Returns false for a skill that is not for crafting and therefore has to be cast.
  bool OpenRecipeBookForSkill(std::int32_t skillId);

  RecipesStore store;

 private:
  // A run of several items, each made after the answer for the previous one. Observe controls it.
  struct Run {
    enum class Step { Resting, Asking, Making };

    bool Going() const { return step != Step::Resting; }

    bool shop = false;
    std::int32_t recipe = 0;
    std::optional<std::int32_t> answer;  // status of the details that have arrived
    Step step = Step::Resting;
    int left = 0;  // creations not requested yet
    int made = 0, failed = 0;
    std::int64_t bagBefore = 0, productBefore = 0;
    double goesOnAt = 0;
  };
  // A selected recipe with its definition and, at a workshop, its offer.
  struct Bench {
    std::int32_t recipeId = 0;
    const RecipeDefinition* definition = nullptr;
    bool shop = false;
    const RecipePrice* offer = nullptr;
  };

  bool Apply(const WorldPacket& packet) override;
  void Rejected() override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  void Open() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice.empty() ? store.Notice() : notice; }
  bool Busy() const override { return store.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // ---- Requests
  Task<> Follow(AsyncAction send);
  Task<> InTurn(AsyncAction first, AsyncAction second);
  Task<> OpenRecipeBook(std::int32_t type);
  Task<> RequestDetails(std::int32_t id, bool shop);
  Task<> DeleteSelectedRecipe();
  Task<> ManageRecipeShop();
  Task<> OpenRecipeWorkshop();
  Task<> QuitRecipeShop();
  Task<> OpenTargetRecipeShop();

  // ---- What the store says
  void ObserveOwnShop(const WorldPacket& packet);
  void TakeNewBook(int opcode);
  void TakeShop();
  void SelectRecipe(std::int32_t id, bool shop);

  // ---- Runs
  void StartRecipeCraft(std::int64_t amount, bool shop);
  void RecipeCraftStep();
  void ContinueRecipeCraft();
  void Judge();
  void StopRecipeCraft() { run.left = 0; }
  void EndRun();
  bool CanGoOn() const;

  bool RecipeShopView() const {
    return store.View() == RecipeView::ShopList || store.View() == RecipeView::ShopDetails;
  }
  std::int32_t& Selected(bool shop) { return shop ? shopSelected : selected; }
  std::int32_t Selected(bool shop) const { return shop ? shopSelected : selected; }
  bool Working() const { return store.Pending() || run.Going(); }
  static const RecipeDefinition* DefinitionOf(std::int32_t id);
  int RecipeSkillLevel(std::int32_t type) const;
  int RecipeLimit(std::int32_t type) const;
  std::int64_t RecipeMaterialRuns(const RecipeDefinition& recipe) const;
  std::int64_t RecipeMpRuns(const RecipeDefinition& recipe) const;
  std::int64_t RecipeShopRuns(const RecipeDefinition* recipe, const RecipePrice* offer) const;
  int MaterialsAtHand(const RecipeDefinition& recipe) const;

  // ---- The views
  std::string RecipeName(std::int32_t id) const;
  std::string ProductName(std::int32_t id) const;
  std::string RecipeCounter(std::int32_t type) const;
  const WorldEntity* Maker() const { return Stores().world.Find(store.ShopMakerId()); }
  void BuildRecipeWorkbench(ToolkitUI::Parent body);
  void BuildBookHeader(ToolkitUI::Parent body);
  void BuildRecipeShopFront(ToolkitUI::Parent body);
  void BuildRecipeRow(ToolkitUI::Parent list, std::int32_t id, const RecipePrice* offer);
  std::string RowState(std::int32_t id, const RecipePrice* offer, bool& ready) const;
  void BuildRecipeBench(ToolkitUI::Parent pane, bool shop);
  void BuildProduct(ToolkitUI::Parent list, const Bench& bench);
  void BuildMaterials(ToolkitUI::Parent list, const Bench& bench);
  void BuildCheckout(ToolkitUI::Parent pane, const Bench& bench);
  void BuildDeletion(const Ref<ScrollView>& list);
  Bench BenchOf(std::int32_t id, bool shop) const;
  std::int64_t Most(const Bench& bench) const;
  std::string Obstacle(const Bench& bench) const;
  std::string CraftCaption(const Bench& bench) const;
  bool CanCraft(const Bench& bench) const;
  void BuildRecipeWorkshop(ToolkitUI::Parent body);
  void BuildWorkshopTile(ToolkitUI::Parent grid, std::int32_t id);
  void BuildOffers(ToolkitUI::Parent pane);
  void ToggleOffer(std::int32_t id);

  std::int32_t selected = 0, shopSelected = 0;  // 0: there is none
  std::int32_t shopMaker = 0, deleteId = 0;
  std::string amounts[2] = {"1", "1"};  // for the own book, and for a workshop
  std::string notice, shopTitle;
  Paging rows{RowsPerPage}, tiles{WorkshopTilesPerPage};
  std::map<std::int32_t, int> bookCounts;      // by type
  std::map<std::int32_t, std::string> prices;  // typed prices of the workshop's offers, by recipe
  std::int64_t edits = 0;
  bool serverManaging = false;  // the server keeps the player in the set-up of his workshop
  bool shown = false;
  bool leftSetUp = false;  // the window has closed: end the set-up, too, as soon as nothing is outstanding
  Run run;
};

}  // namespace orvessa
