#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "state/requests.h"

namespace orvessa {

struct ClassTreeNode {
  std::int32_t id, parent = -1;  // -1: none

  bool operator==(const ClassTreeNode&) const = default;
};

// The classes that a character can change to.
struct ClassTreeOffer {
  bool CanTransfer(std::int32_t id) const;
  std::int32_t ParentOf(std::int32_t id) const;
  bool operator==(const ClassTreeOffer&) const = default;

  std::int32_t current = 0, level = 0;
  std::int32_t nextLevel = 0;  // the character's level at which the next change is due
  std::string cost;
  std::vector<std::int32_t> available;  // the classes that can be chosen now
  std::vector<ClassTreeNode> nodes;     // the own branch, the present class first
};

// The server sends the offer in a comment of an HTML page, and takes requests as commands of that page's links.
struct ClassTree {
  static constexpr int TutorialShowHtml = 0xA6, MaximumNodes = 64, MaximumClassId = 200, MaximumLevel = 1000;
  static constexpr std::string_view Marker = "<!--TAVRIN_JOB_TREE|", Command = "tavrin_job_tree";

  // Returns whether the packet was such a page. `offer` stays empty without a well-formed offer, which is usual.
  static bool TryRead(ByteSpan packet, std::optional<ClassTreeOffer>& offer);
  static std::optional<ClassTreeOffer> Parse(std::string_view html);

  static Bytes Open();
  static Bytes Take(std::int32_t classId);
};

}  // namespace orvessa
