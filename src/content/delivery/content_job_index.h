#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/delivery/content_delivery_records.h"

namespace orvessa {

// Files of one job, for checking that everything a model depends on is part of it. Immutable.
class ContentJobMembership {
 public:
  explicit ContentJobMembership(const std::vector<CatalogDeliveryFile>& files);
  const DeclaredFile& File(const std::string& path) const;

 private:
  std::unordered_map<std::string, DeclaredFile> identities;
};

// The validated descriptor of one job. Immutable, for any thread.
class ContentJobIndex {
 public:
  static constexpr std::size_t MaxFiles = 32'768, MaxBlobs = 65'536;

  ContentJobIndex(ContentJobDescriptor descriptor, const ContentDeliveryJob& expected);

  const std::string& ID() const { return id; }
  const std::string& Kind() const { return kind; }
  const std::vector<CatalogDeliveryFile>& Files() const { return files; }
  const CatalogDeliveryFile& File(const std::string& relative) const;
  // Built on first use.
  const ContentJobMembership& Membership() const;

 private:
  std::string id, kind;
  std::vector<CatalogDeliveryFile> files;
  std::unordered_map<std::string, std::size_t> places;
  mutable std::mutex membershipGate;
  mutable std::optional<ContentJobMembership> membership;
};

}  // namespace orvessa
