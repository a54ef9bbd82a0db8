#pragma once

namespace orvessa {

struct CrowdTemplate;

// Index of an avatar among the instances of a crowd template. The instance points back to the handle.
struct CrowdHandle {
  CrowdHandle() = default;
  CrowdHandle(const CrowdHandle&) = delete;

  bool Registered() const { return crowd != nullptr; }

  CrowdTemplate* crowd = nullptr;
  int index = -1;
};

}  // namespace orvessa
