/*
 * Turns chat lines and system messages into text and colour. A line with a system message keeps
 * its text together with the key under which it was composed; MessageText reuses the text while
 * the key matches, and composes it again otherwise. The key combines the revisions of the language
 * and of the catalog. The returned reference points into the line itself, so it holds only until
 * that is composed again or destroyed.
 */
#include "windows/shared/message_texts.h"

#include "data/catalog/display_data_provider.h"
#include "protocol/localization.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

// Marks a text that lacks a name, and is therefore composed anew whenever it is read.
constexpr std::int64_t Unstable = -1;

constexpr engine::Color Rgb(float red, float green, float blue) { return {red / 255, green / 255, blue / 255, 1}; }

engine::Color ChannelColor(std::int32_t channel) {
  switch (channel) {
    case ChatChannel::Shout: return Rgb(255, 179, 106);
    case ChatChannel::Whisper: return Rgb(255, 84, 168);
    case ChatChannel::Party: return Rgb(92, 224, 92);
    case ChatChannel::Clan: return Rgb(119, 197, 150);
    case ChatChannel::Staff:
    case ChatChannel::Announcement: return Rgb(137, 218, 255);
    case ChatChannel::Trade: return Rgb(255, 187, 210);
    case ChatChannel::Alliance: return Rgb(185, 154, 235);
    case ChatChannel::Hero:
    case ChatChannel::World: return Rgb(241, 216, 128);
    case ChatChannel::Alert: return Rgb(255, 112, 112);
    default: return Rgb(235, 228, 210);
  }
}

}  // namespace

std::int64_t MessageTexts::MessageLabelKey() {
  const auto provider = MobileDisplayOverlay::Current();
  // The language's revision takes the upper 32 bits and the catalog's the lower: 2 and 5 give
  // 8589934597. The cast to unsigned keeps the -1 for a missing catalog from filling the upper
  // half with ones.
  return std::int64_t(L::Revision()) << 32 | std::uint32_t(provider ? provider->Revision() : -1);
}

MessageTexts::NamesKey MessageTexts::Names() const { return {MessageLabelKey(), world.Actors().NpcNames().size()}; }

const std::string& MessageTexts::MessageText(const ChatMessage& line) {
  // The text of a line without a system message depends on neither language nor catalog, so it is
  // composed once and kept without a key.
  if (!line.system && line.systemMessageId <= 0) {
    if (!line.rendered)
      line.rendered =
          GameWindowLabels::WithoutMarkerSigns(line.name.empty() ? line.text : Concat(line.name, ": ", line.text));
    return *line.rendered;
  }
  const std::int64_t key = MessageLabelKey();
  if (line.rendered && line.renderedKey == key) return *line.rendered;
  GameWindowLabels::Formatted formatted = line.system
                                              ? labels.System(*line.system, &world, GameWindowLabels::ItemMarkers::With)
                                              : GameWindowLabels::Formatted{labels.SystemName(line.systemMessageId)};
  line.renderedKey = formatted.stable ? key : Unstable;
  return line.rendered.emplace(std::move(formatted.text));
}

engine::Color MessageTexts::ChatColor(const ChatMessage& line) {
  if (line.system) return labels.SystemColor(line.system->id);
  return line.systemMessageId > 0 ? labels.SystemColor(line.systemMessageId) : ChannelColor(line.channel);
}

}  // namespace orvessa
