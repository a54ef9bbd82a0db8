#pragma once

#include "data/catalog/display_record.h"
#include "diagnostics/inspection/inspection_panel.h"

namespace orvessa {

class CatalogContentSession;
class ShardedCatalog;
struct CatalogQuery;

// Looks up records of the game's catalog, and shows all that it says of them.
class CatalogInspection final : public InspectionPanel {
 public:
  // As typed. It outlasts the panel's closing.
  struct Form {
    std::string kind = "item", locale = "ru", id = "57", level = "0", sublevel = "0";
  };

  explicit CatalogInspection(InspectionPlace place);

  Task<> Find();
  const std::vector<CatalogEntity>& Results() const { return results; }
  // What the panel shows of a record.
  static std::string Describe(const CatalogEntity& entity);

  Form form;

 private:
  Task<> OpenLocal(CancelToken token) override;
  Task<> OpenRelease(std::shared_ptr<ReleaseFetcher> releases, std::shared_ptr<AssetReleaseStore> store, bool offline,
                     CancelToken token) override;
  Task<> ReadSelection(CancelToken token);
  Task<std::vector<CatalogEntity>> LookUpDelivered(CatalogQuery query, CancelToken token);
  void Drop() override;
  Task<> ReleaseDelivery() override;
  Task<> Retired() override { return retirement; }
  Task<> ReleaseReaders(Task<> previous, std::shared_ptr<ShardedCatalog> reader,
                        std::shared_ptr<CatalogContentSession> session,
                        std::shared_ptr<AssetBlobDownloader> downloader);
  void DrawControls() override;
  void DrawResults(const Rect& room) override;

  std::shared_ptr<ShardedCatalog> reader;          // of a folder
  std::shared_ptr<CatalogContentSession> session;  // of a release
  Task<> retirement = Task<>::Done();              // the last release of catalog files
  std::vector<CatalogEntity> results;
  std::vector<std::string> descriptions;  // of the results
  Vec2 scroll{0, 0};
};

}  // namespace orvessa
