#pragma once

#include "host/models/model_files.h"
#include "models/catalogs/model_catalog_index.h"

namespace orvessa {

class ModelLookup;

// The content that a prefetch was planned against.
struct AppearancePreparationContext {
  std::shared_ptr<ContentDeliverySession> session;
  std::shared_ptr<ExternalModelContent> models;
  std::shared_ptr<TextureBank> bank;
  std::shared_ptr<MobileBundleResources> mobile;
  std::string identity;

  bool operator==(const AppearancePreparationContext&) const = default;
};

// Fetches the files of armor and weapons that may be needed soon. Main thread.
class AppearancePreparation final : public MainTasks {
 public:
  using Context = Snapshot<AppearancePreparationContext>;
  static constexpr std::int64_t LargestGeometry = 16 * Mebibyte;

  AppearancePreparation(HostState& host, const ModelLookup& lookup, BankGeometry& bank, ModelFiles& files)
      : host(host), lookup(lookup), bank(bank), files(files) {}
  ~AppearancePreparation() { StopTasks(); }

  bool AppearancePreparationAllowed() const;
  // Returns null while preparation is not allowed.
  Context CaptureAppearancePreparation() const;
  bool AppearancePreparationCurrent(const Context& context) const;
  // Returns the size of the model's files on the device. CancelledError once the context is outdated.
  Task<std::int64_t> PrepareAppearanceFiles(Context context, std::string jobID, ModelCatalogFile geometry,
                                            CancelToken token);

  // Without it memory is assumed to be sufficient.
  std::function<bool()> underMemoryPressure;

 private:
  AppearancePreparationContext Now() const;
  Task<std::int64_t> Fetch(Context context, std::string jobID, ModelCatalogFile geometry, CancelToken token);
  void RequireCurrent(const Context& context) const;

  HostState& host;
  const ModelLookup& lookup;
  BankGeometry& bank;
  ModelFiles& files;
};

}  // namespace orvessa
