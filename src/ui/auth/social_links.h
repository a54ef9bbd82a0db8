#pragma once

#include <span>
#include <string>

#include "ui/base.h"

namespace orvessa {

// The game's places on the web. Their addresses are settings of the deployment; one without an address is left out.
class SocialLinks {
 public:
  struct Link {
    std::string key, url, sourceCaption;

    // In the player's language.
    std::string Caption() const;
    std::string ButtonName() const { return "hud-link-" + key; }
  };

  static std::span<const Link> All();

  // For the sign-in screen.
  static Ref<Element> BuildLoginColumn(const Ref<Element>& parent);
  // For the menu in the world.
  static void BuildMenuButtons(const Ref<Element>& toolbar);
  // Sounds a click and hands the address to the system.
  static void Open(const Link& link);
};

}  // namespace orvessa
