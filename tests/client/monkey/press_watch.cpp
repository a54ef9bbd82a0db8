#include "press_watch.h"

#include <algorithm>
#include <functional>
#include <mutex>

#include "engine/ui/controls/shade.h"
#include "engine/ui/subject.h"
#include "sandbox/sandbox_servers.h"
#include "state/abilities/ability_requests.h"
#include "state/augmentation/augment_requests.h"
#include "state/clan/clan_management_requests.h"
#include "state/clan/clan_relation_requests.h"
#include "state/clan_development/clan_development_requests.h"
#include "state/clan_search/clan_recruit_requests.h"
#include "state/command_channel/command_channel_requests.h"
#include "state/enchant/item_enchant_requests.h"
#include "state/freight/freight_requests.h"
#include "state/friends/relation_requests.h"
#include "state/friends/social_requests.h"
#include "state/henna/henna_requests.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/mail/mail_requests.h"
#include "state/manor/manor_requests.h"
#include "state/matching/matching_requests.h"
#include "state/multisell/multisell_store.h"
#include "state/party/party_requests.h"
#include "state/prime_shop/prime_shop_requests.h"
#include "state/private_stores/private_stores_requests.h"
#include "state/recipes/recipes_requests.h"
#include "state/shop/commerce_requests.h"
#include "state/sidebar/sidebar_opcodes.h"
#include "state/skill_enchant/skill_enchant_requests.h"
#include "state/skill_learning/skill_learning_requests.h"
#include "state/teleports/teleport_requests.h"
#include "state/world/world_opcodes.h"
#include "support/client/client_rig.h"
#include "ui/presses/presses.h"

namespace orvessa {
namespace {

// Requests that cannot be taken back: they cost something, tell another player yes or no, or take something away.
// clang-format off
constexpr int Weighty[] = {
    CommerceRequest::Buy, CommerceRequest::Sell, CommerceRequest::Refund, CommerceRequest::Deposit,
    CommerceRequest::Withdraw, CommerceRequest::ConfirmTrade, CommerceRequest::AnswerTrade,
    PrivateStoreRequest::Purchase, PrivateStoreRequest::Sale,
    MultiSellOpcode::Choose,
    PrimeShopRequest::Buy, PrimeShopRequest::Gift,
    SidebarRequest::ShopBuy, SidebarRequest::CraftMake, SidebarRequest::CraftRefresh,
    SidebarRequest::CollectionRegister, SidebarRequest::SubjugationDraw,
    ClanDevelopmentRequest::ItemBuy, ClanDevelopmentRequest::LevelUp, ClanDevelopmentRequest::MasteryLearn,
    ClanDevelopmentRequest::MasteryReset, ClanDevelopmentRequest::SkillActivate,
    ManorRequest::BuySeeds, ManorRequest::SellCrops,
    FreightRequest::Send,
    MailRequest::Send, MailRequest::Receive, MailRequest::Reject, MailRequest::CancelSent, MailRequest::DeleteInbox,
    MailRequest::DeleteOutbox,
    PartyRequest::Answer, PartyRequest::LootVote, PartyRequest::Leave, PartyRequest::Kick,
    SocialRequest::AnswerClan, SocialRequest::AnswerFriend, SocialRequest::RemoveFriend,
    RelationRequest::DuelAnswer, RelationRequest::DuelSurrender, RelationRequest::DeleteContact,
    MatchingRequest::Answer, MatchingRequest::Dismiss, MatchingRequest::Kick,
    CommandChannelRequest::Answer, CommandChannelRequest::Oust,
    ClanRequest::Leave, ClanRequest::Expel,
    ClanRecruitRequest::Answer,
    ClanRelationRequest::AnswerAlly, ClanRelationRequest::LeaveAlly, ClanRelationRequest::DismissAllyClan,
    ClanRelationRequest::DissolveAlly, ClanRelationRequest::DeclareWar, ClanRelationRequest::StopWar,
    ClanRelationRequest::SurrenderWar,
    WorldRequestOpcode::AnswerConfirmation, WorldRequestOpcode::CoupleReply, WorldRequestOpcode::RestartPoint,
    InventoryRequestOpcode::DestroyItem, InventoryRequestOpcode::CrystallizeItem, InventoryRequestOpcode::DropItem,
    InventoryRequestOpcode::DeleteMacro,
    RecipeRequest::Delete, RecipeRequest::MakeShop, RecipeRequest::MakeSelf,
    ItemEnchantRequest::Enchant,
    SkillEnchantRequest::Enchant,
    SkillLearningRequest::Acquire,
    AbilityRequest::Acquire, AbilityRequest::Reset,
    HennaRequest::Draw,
    TeleportRequest::Teleport,
    AugmentRequest::Roll, AugmentRequest::Remove, AugmentRequest::Apply,
};
// clang-format on

// Marks in the stream of requests, which never reach the servers. Opening comes before the requests of a press,
// followed by the text of its button; Closing comes after them.
constexpr Byte Opening[] = {0xFE, 0xFF, 0x7D}, Closing[] = {0xFE, 0xFF, 0x7E};

// A button that has moved less than this need not be aimed at again: a line above it has become a little longer.
constexpr float Slack = 12;
constexpr int LongestBlink = 3;  // glances

bool BeginsWith(ByteSpan request, ByteSpan beginning) {
  return request.size() >= beginning.size() && std::ranges::equal(request.first(beginning.size()), beginning);
}

bool IsWeighty(ByteSpan request) {
  return std::ranges::any_of(Weighty, [&](int opcode) { return BeginsWith(request, BeginRequest(opcode).Bytes()); });
}

// Returns what there is to read on a button. Numbers are left out, because they may change by themselves.
std::string ToRead(const Ref<ui::Button>& button) {
  std::string all = Concat('#', button->Name(), ' ', SubjectOf(*button), ' ');
  for (const Ref<TextElement>& text : button->FindAll<TextElement>()) {
    if (text->IsVisible()) all += text->Text();
  }
  std::erase_if(all, [](char sign) { return IsDigit(sign); });
  return all;
}

// Returns the element that the player sees there. What lies below a shade can be seen, though a press on the shade only
// closes the open card or list.
Ref<Element> SeenAt(const Ref<Panel>& panel, Vec2 place) {
  const Ref<Element> top = panel->Pick(place);
  if (!RefAs<ui::Shade>(top)) return top;
  top->SetPickable(false);
  const Ref<Element> below = panel->Pick(place);
  top->SetPickable(true);
  return below;
}

bool Stood(const std::multimap<std::string, Rect>& buttons, const std::string& read, Vec2 there) {
  const auto [first, end] = buttons.equal_range(read);
  return std::any_of(first, end, [&](const auto& stood) {
    const Vec2 aside = glm::abs(there - stood.second.Center()) - stood.second.Size() / 2.f;
    return std::max(aside.x, aside.y) <= Slack;
  });
}

struct EndOfInput final : PanelService {
  explicit EndOfInput(Engine&) {}
  void AfterInput() override {
    if (then) then();
  }
  std::function<void()> then;
};

}  // namespace

// Listens to the requests. The servers report them in order, on threads of their own.
struct PressWatch::Wire {
  bool Hear(ByteSpan request) {
    std::lock_guard lock(gate);
    const bool opens = BeginsWith(request, Opening), closes = BeginsWith(request, Closing);
    if (opens) button = AsText(request.subspan(std::size(Opening)));
    if (closes) button.clear();
    if (!button.empty() && IsWeighty(request))
      faults.push_back(Concat(Hex(request.first(std::min<std::size_t>(3, request.size()))), " by ", button));
    return opens || closes;
  }
  // Forgets the current press: a lost connection may have cut off its end.
  void Forget() {
    std::lock_guard lock(gate);
    button.clear();
  }

  std::mutex gate;
  std::string button;
  std::vector<std::string> faults;
};

PressWatch::PressWatch(ClientRig& rig, SandboxServers& servers) : rig(rig), wire(std::make_shared<Wire>()) {
  servers.Intercept([wire = wire](ByteSpan request) { return wire->Hear(request); });
  const Ref<Element> root = rig.player.Root();
  events.push_back(root->Listen<PointerDown>([this](PointerDown& press) { Begin(press); }, Phase::TrickleDown));
  events.push_back(root->Listen<Click>([this](Click& click) { Bracket(hasty[click.pointer]); }, Phase::TrickleDown));
  rig.engine.panels.Service<EndOfInput>().then = [this] { Bracket({}); };
}

PressWatch::~PressWatch() { rig.engine.panels.Service<EndOfInput>().then = {}; }

void PressWatch::Look() {
  const double now = rig.engine.panels.Now();
  Glance& glance = glances.emplace_back(now);
  for (const Ref<ui::Button>& button : rig.player.Root()->FindAll<ui::Button>()) {
    const Rect place = button->PanelRect();
    if (!button->IsVisible() || place.width <= 0) continue;
    const std::string read = ToRead(button);
    if (button->Contains(SeenAt(rig.player.GetPanel(), place.Center()))) glance.buttons.emplace(read, place);
  }
  while (glances.front().at < now - ReadingSeconds) glances.pop_front();
  if (!rig.client.InWorld() || rig.client.reconnecting) wire->Forget();
}

void PressWatch::Begin(const PointerDown& press) {
  std::string& button = hasty[press.pointer];
  button.clear();
  const Ref<ui::Button> target = press.target->Closest<ui::Button>();
  if (!target) return;
  const std::string read = ToRead(target);
  const auto stoodThere = [&](const Glance& glance) { return Stood(glance.buttons, read, press.position); };
  // An element that covered the button for a blink, like a list that opened and closed at once, was not what the finger
  // aimed at.
  const auto away = std::ranges::count_if(glances, std::not_fn(stoodThere));
  const bool blinked = away <= LongestBlink && !glances.empty() && stoodThere(glances.front());
  if (away > 0 && !blinked) button = read;
}

void PressWatch::Bracket(const std::string& button) {
  if (open == button || !rig.client.InWorld()) return;
  open = button;
  Bytes marker(std::begin(button.empty() ? Closing : Opening), std::end(button.empty() ? Closing : Opening));
  marker.insert(marker.end(), button.begin(), button.end());
  rig.client.session->SendWorld(std::move(marker)).Ignore();
}

std::vector<std::string> PressWatch::Faults() const {
  std::lock_guard lock(wire->gate);
  return wire->faults;
}

}  // namespace orvessa
