#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/math.h"
#include "state/messages/npc_html.h"

// Interprets the attributes and the running text of a server's page.
namespace orvessa::html {

// Accepts six hexadecimal digits; "#" and three, six or eight; "LEVEL"; or the name of a basic colour, unless it has
// six letters.
std::optional<engine::Color> ColorValue(std::string_view text);
// Values from 1 to 7 are steps; a larger one is a size, which is limited to what is readable.
int FontSize(int source);
// Reads an attribute such as "30%", from 1 to 100.
std::optional<float> Percentage(const NpcHtmlNode& node, std::string_view name);
int Number(const NpcHtmlNode& node, std::string_view name, int fallback = 0);

bool IsInput(const NpcHtmlNode& node);
bool IsAction(const NpcHtmlNode& node);
bool IsUnseen(const NpcHtmlNode& node);
// Whether the node, or anything in it, needs an element of its own.
bool NeedsElement(const NpcHtmlNode& node);
// Adds the node as markup for a label. Text written by the server never becomes a tag.
void AppendInline(std::string& markup, const NpcHtmlNode& node);

}  // namespace orvessa::html
