#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvessa {

struct DialogueRow;

// An element or a run of text of a server's page.
struct NpcHtmlNode {
  std::string tag;     // in lower case; "document" for the root and "text" for a run of text
  std::string text{};  // of a run of text
  std::vector<std::pair<std::string, std::string>> attributes{};
  std::vector<NpcHtmlNode> children{};
  const DialogueRow* row = nullptr;  // for a link, a button or an input: its row in the NpcDialogue

  // Returns an empty string when there is no such attribute. Names are compared without case.
  const std::string& Attribute(std::string_view name) const;
  // Returns `fallback` for an attribute that is missing, unreadable or negative.
  std::int32_t Number(std::string_view name, std::int32_t fallback, std::int32_t maximum) const;
  // Returns all text inside the element.
  std::string Caption() const;
};

// Reads the tolerant subset of HTML that the server writes. Unclosed markup ends with the page, without an error. Too
// many nodes, levels or attributes throw DataError.
NpcHtmlNode ParseNpcHtml(std::string_view page);

// Decodes the character references of a run of text, in which "&#57;" stands for the name of the currency.
std::string DecodeNpcText(std::string_view text);

// Replaces each run of white space by one space, and removes it at both ends.
std::string CollapseWhiteSpace(std::string_view text);

}  // namespace orvessa
