/*
 * Writes the definitions for the sidebar windows into one file per language: missions,
 * collections, hunting grounds, coin products and random craft. WriteSidebarTables builds each
 * section from its source list through Each, which turns rows into JSON objects, and ItemList,
 * which gives items the same shape wherever they occur. The finished sections are then saved
 * together. Names and descriptions come from the language passed in, while the numbers are the
 * same in every file.
 */
#include "game_data/tables.h"
#include "sample_game/sidebar.h"

namespace modelling {
namespace {

using namespace sample;

// The revision is written once at the head of the file, the shop type into each product.
constexpr int ProtocolRevision = 520, ShopType = 3;

// Builds a list with one object per row, in the order of the rows; without rows the list is empty.
// The function passed in returns the members of one object. It is called once for each row in
// turn, which the numbering of collection slots relies on.
template <class Rows, class F>
Json Each(const Rows& rows, F write) {
  std::vector<Json> list;
  for (const auto& row : rows) list.push_back(Json::Object(write(row)));
  return Json::List(list);
}

// Shared by rewards, ranks, the contents of products and the variants of a slot, so a change to
// these members reaches all of those lists. The item's place is written as "index".
Json ItemList(std::span<const SidebarItem> items) {
  return Each(items, [](const SidebarItem& item) {
    return Json::Members{{"id", item.id}, {"count", item.count}, {"index", item.place}};
  });
}

// Takes no language because the craft section holds no texts; its content is identical in each
// language's file.
Json CraftTable() {
  Numbers prices;
  // The prices end up as a flat list in which the position tells which price it is, so their order
  // matters.
  for (const int price : craft::LockPrices) prices.Add({price});
  const Json materials = Each(craft::Materials(), [](const CraftMaterial& material) {
    return Json::Members{{"id", material.itemId}, {"points", material.points}, {"fee", material.fee}};
  });
  // Refreshing and making each have a price made of an item and a count, which is split here into
  // an item member and a fee member.
  return Json::Object({{"pointsPerCharge", craft::PointsPerCharge},
                       {"maxCharges", craft::MaximumCharges},
                       {"refreshCharges", craft::RefreshCharges},
                       {"refreshItem", craft::RefreshPrice.id},
                       {"refreshFee", craft::RefreshPrice.count},
                       {"createItem", craft::MakingPrice.id},
                       {"createFee", craft::MakingPrice.count},
                       {"lockItem", craft::LockItem.id},
                       {"lockRefreshes", craft::LockRefreshes},
                       {"maxLocks", craft::MaximumLocks},
                       {"lockPrices", prices},
                       {"materials", materials},
                       {"rewards", ItemList(craft::Rewards())}});
}

}  // namespace

void WriteSidebarTables(const Tables& tables, const Language& language) {
  const Json missions = Each(Missions(), [&](const Mission& mission) {
    return Json::Members{{"id", mission.id},
                         {"minLevel", mission.minLevel},
                         {"maxLevel", mission.maxLevel},
                         {"required", mission.required},
                         {"name", language.Of(mission.name)},
                         {"description", language.Of(mission.description)},
                         {"period", std::string(mission.period)},
                         {"rewards", ItemList(mission.rewards)}};
  });
  const Json collections = Each(Collections(), [&](const Collection& collection) {
    // Starts anew for each collection, so its slots are numbered 0, 1, 2. The inner function
    // captures the counter by reference; that way the count survives from one slot to the next
    // although Each receives the function by value.
    int index = 0;
    const Json slots = Each(collection.slots, [&](const CollectionSlot& slot) {
      return Json::Members{{"index", index++}, {"items", ItemList(slot.variants)}};
    });
    return Json::Members{{"id", collection.id},
                         {"category", collection.category},
                         {"period", collection.seconds},
                         {"name", language.Of(collection.name)},
                         {"bonus", language.Of(collection.bonus)},
                         {"slots", slots},
                         {"rewards", ItemList(collection.rewards)}};
  });
  // These are stored under the key "purges" in the file, although the code speaks of hunting
  // grounds.
  const Json grounds = Each(HuntingGrounds(), [&](const HuntingGround& ground) {
    return Json::Members{{"id", ground.id},
                         {"minLevel", ground.minLevel},
                         {"maxLevel", ground.maxLevel},
                         {"pointsPerKey", ground.pointsPerKey},
                         {"cost", ground.cost},
                         {"maxDraw", ground.maxDraw},
                         {"name", language.Of(ground.name)},
                         {"hotTimes", language.Of(ground.hotTimes)},
                         {"rewards", ItemList(ground.rewards)},
                         {"ranks", ItemList(ground.ranks)}};
  });
  // Unlike the sections above, a product carries no text, so the function needs no access to the
  // language.
  const Json products = Each(CoinProducts(), [](const CoinProduct& product) {
    // A product has one limit, but the table stores it as a list, so a limit of 5 is written as a
    // list holding only 5.
    Numbers limits;
    limits.Add({product.limit});
    return Json::Members{{"id", product.id},
                         {"type", ShopType},
                         {"category", product.category},
                         {"minLevel", product.minLevel},
                         {"maxLevel", product.maxLevel},
                         {"limits", limits},
                         {"rewards", ItemList(product.contents)}};
  });
  // The suffix of the language ends the name of the file. Without it each language would overwrite
  // the file of the one before.
  tables.Save(std::string("MobileWindows/sidebar-definitions") + language.suffix, {{"schema", 1},
                                                                                   {"protocol", ProtocolRevision},
                                                                                   {"missions", missions},
                                                                                   {"collections", collections},
                                                                                   {"purges", grounds},
                                                                                   {"products", products},
                                                                                   {"craft", CraftTable()}});
}

}  // namespace modelling
