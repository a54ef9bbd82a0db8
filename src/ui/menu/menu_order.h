#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

namespace orvessa {

struct MenuSection;

// The order that the player has given the menu: the names of the entries, by the key of their category.
using MenuOrder = std::map<std::string, std::vector<std::string>, std::less<>>;

// Parts that cannot be read are left out.
MenuOrder LoadMenuOrder();
// A stored entry that is not in the menu today keeps its place behind its old neighbour.
void SaveMenuOrder(std::span<const MenuSection> sections);

}  // namespace orvessa
