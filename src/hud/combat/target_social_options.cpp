/*
 * Builds a row of buttons for dealing with another player. Each button goes through Add, which
 * checks at the press that the player is in the world and that this actor is still the target.
 * Timers on the buttons keep their visibility or wording in step with the stores and hooks.
 */
#include "hud/combat/target_social_options.h"

#include "protocol/localization.h"
#include "state/friends/social_store.h"
#include "state/party/party_store.h"
#include "windows/chat/chat_hud.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr double FollowSeconds = 0.5;

// Lives only while the row is being built. Stored handlers must therefore copy the id and name and
// refer to the context itself, never to this object.
struct SocialRow {
  Ref<ui::Button> Add(std::string buttonName, std::string_view text, std::string hint, AsyncAction action) const {
    // The action runs only if the check holds; otherwise a finished task is returned, so
    // HudRequest gets a task either way.
    const auto whileChosen = [&c = c, id = id, action = std::move(action)] {
      return c.Entered() && c.combat.TargetId() == id ? action() : Task<>::Done();
    };
    return c.Toolkit().HudRequest(
        row, text, whileChosen,
        {.name = std::move(buttonName), .classes = "hud-target-social-action", .hint = std::move(hint)});
  }

  void AddDuels() const {
    const auto challenge = [this](bool partyDuel) { return std::bind_front(c.social.challengeDuel, name, partyDuel); };
    Add("hud-target-duel", L::T("Дуэль"), L::T("Вызвать игрока на дуэль"), challenge(false));
    const Ref<Element> party = Add("hud-target-party-duel", L::T("Групповая дуэль"),
                                   L::T("Вызвать группу игрока на дуэль (вы — лидер группы)"), challenge(true));
    party->Every(FollowSeconds, [&stores = c.Stores(), id = id, party] {
      // Shown only while the player leads the party and the target is not one of its members.
      party->Show(stores.party.LeaderId() == stores.world.PlayerId() && !stores.party.Members()->Contains(id));
    });
  }

  void AddWhisper() const {
    Add("hud-target-whisper", L::T("Написать"), L::T("Личное сообщение в чате"), [&c = c, name = name] {
      c.windows.Get<ChatHud>().BeginWhisper(name);
      return Task<>::Done();
    });
  }

  void AddFriendship() const {
    const Ref<Element> button = Add("hud-target-friend", L::T("В друзья"), L::T("Пригласить в друзья"),
                                    std::bind_front(c.social.inviteFriend, name));
    button->Every(FollowSeconds, [&social = c.Stores().social, name = name, button, seen = std::int64_t(-1)]() mutable {
      // The friend list is searched again only when the store's revision has changed; -1 marks
      // that none has been seen yet.
      if (std::exchange(seen, social.Revision()) == social.Revision()) return;
      const auto isHe = [&](const auto& entry) { return EqualsNoCase(entry.second.name, name); };
      button->Show(std::ranges::none_of(*social.Friends(), isHe));
    });
  }

  void AddBlocking() const {
    const TargetSocialHooks& hooks = c.social;
    const Ref<ui::Button> button = Add(
        "hud-target-block", {}, {}, [&hooks, name = name] { return hooks.setBlocked(name, !hooks.isBlocked(name)); });
    button->Every(FollowSeconds, [&hooks, name = name, button, shown = std::optional<bool>()]() mutable {
      const bool blocked = hooks.isBlocked(name);
      // The button is created without text, and the empty optional makes the first run fill it in.
      if (std::exchange(shown, blocked) == blocked) return;
      button->SetText(blocked ? L::T("Из чёрного списка") : L::T("В чёрный список"));
      button->tooltip = blocked ? L::T("Снова получать сообщения игрока") : L::T("Не получать сообщения игрока");
    });
  }

  const CombatContext& c;
  Ref<Element> row;
  int id;
  std::string name;
};

}  // namespace

void BuildTargetSocialOptions(const CombatContext& c, ToolkitUI::Parent options, const WorldEntity& player) {
  const SocialRow social{c, ToolkitUI::Box(options, "row hud-target-social"), player.objectId, player.name};
  social.row->SetName("hud-target-social");
  if (c.social.challengeDuel) social.AddDuels();
  social.AddWhisper();
  if (c.social.inviteFriend) social.AddFriendship();
  // AddBlocking calls isBlocked as well, so the two hooks have to be supplied together.
  if (c.social.setBlocked) social.AddBlocking();
}

}  // namespace orvessa
