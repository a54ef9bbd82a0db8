#pragma once

namespace orvessa {

struct CrowdTemplate;

// An avatar's place among the instances of a crowd template, which points back at it.
struct CrowdHandle {
  CrowdHandle() = default;
  CrowdHandle(const CrowdHandle&) = delete;

  bool Registered() const { return crowd != nullptr; }

  CrowdTemplate* crowd = nullptr;
  int index = -1;
};

}  // namespace orvessa
