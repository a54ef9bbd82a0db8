#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "state/teleports/teleport_favorites.h"

namespace orvessa {

// The favourite destinations as shown to the player: the server's list, with his changes since it was requested.
// Earlier versions kept favourites on the device; these are sent to the server once for each character.
class FavoritePlaces {
 public:
  static constexpr int Limit = 50;
  static constexpr std::string_view LegacyKey = "mobile.teleport.favorites",
                                    MovedKey = "mobile.teleport.favorites.moved.";

  struct Owner {
    std::function<std::int32_t()> character;  // its object id; 0: not known yet
    std::function<bool()> online;             // whether a change can be sent
    std::function<void(int id, bool on)> send;
    std::function<bool(int id)> listed;  // whether the game still has this destination
    std::function<bool()> catalogKnown;
  };
  explicit FavoritePlaces(Owner owner) : owner(std::move(owner)) {}

  const std::vector<int>& Ids();
  bool Contains(int id);
  // Returns false when there are too many already.
  bool Toggle(int id);
  // Called when the server's list is requested.
  void Asked() { changes.clear(); }
  bool Apply(ByteSpan packet);
  void Reset();
  std::int64_t Revision() const { return revision; }

  static std::vector<int> Legacy();

 private:
  bool Moved() const;
  void MoveLegacy();
  void Add(int id);

  Owner owner;
  TeleportFavorites server;
  std::optional<std::vector<int>> ids;
  std::map<int, bool> changes;
  std::int64_t revision = 0;
};

}  // namespace orvessa
