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

// What a character can become.
struct ClassTreeOffer {
  bool CanTransfer(std::int32_t id) const;
  std::int32_t ParentOf(std::int32_t id) const;
  bool operator==(const ClassTreeOffer&) const = default;

  std::int32_t current = 0, level = 0;
  std::int32_t nextLevel = 0;  // at which the next change is due
  std::string cost;
  std::vector<std::int32_t> available;  // now
  std::vector<ClassTreeNode> nodes;     // the own branch, the present class first
};

// The offer travels in a comment of a page, and the requests are commands of links.
struct MainClassTree {
  static constexpr int TutorialShowHtml = 0xA6, MaximumNodes = 64, MaximumClassId = 200, MaximumLevel = 1000;
  static constexpr std::string_view Marker = "<!--TAVRIN_JOB_TREE|", Command = "tavrin_job_tree";

  // Whether it was such a page. Most have no offer, and one that is not well-formed is none.
  static bool TryRead(ByteSpan packet, std::optional<ClassTreeOffer>& offer);
  static std::optional<ClassTreeOffer> Parse(std::string_view html);

  static Bytes Open();
  static Bytes Take(std::int32_t classId);
};

}  // namespace orvessa
