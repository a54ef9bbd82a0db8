#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/math.h"
#include "state/messages/npc_html.h"

// What the attributes and the running text of a server's page mean.
namespace orvessa::html {

// Six hexadecimal digits; "#" and three, six or eight; "LEVEL"; or the name of a plain colour that has not six letters.
std::optional<engine::Color> ColorValue(std::string_view text);
// 1 to 7 are steps; more is a size, within what can be read.
int FontSize(int source);
// Of an attribute such as "30%": from 1 to 100.
std::optional<float> Percentage(const NpcHtmlNode& node, std::string_view name);
int Number(const NpcHtmlNode& node, std::string_view name, int fallback = 0);

bool IsInput(const NpcHtmlNode& node);
bool IsAction(const NpcHtmlNode& node);
bool IsUnseen(const NpcHtmlNode& node);
// Whether it, or anything in it, needs an element of its own.
bool NeedsElement(const NpcHtmlNode& node);
// As the markup of a label, in which nothing that the server wrote is a tag.
void AppendInline(std::string& markup, const NpcHtmlNode& node);

}  // namespace orvessa::html
