#pragma once

#include "data/catalog/display_record.h"
#include "diagnostics/inspection/inspection_panel.h"

namespace orvessa {

class CatalogContentSession;
class ShardedCatalog;
struct CatalogQuery;

// Looks up records of the game's catalog, and shows their complete content.
class CatalogInspection final : public InspectionPanel {
 public:
  // The typed search. It is kept when the panel closes.
  struct Form {
    std::string kind = "item", locale = "ru", id = "57", level = "0", sublevel = "0";
  };

  explicit CatalogInspection(InspectionPlace place);

  Task<> Find();
  const std::vector<CatalogEntity>& Results() const { return results; }
  // Returns the text that the panel shows for a record.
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

  std::shared_ptr<ShardedCatalog> reader;          // open for a local folder
  std::shared_ptr<CatalogContentSession> session;  // open for a release
  Task<> retirement = Task<>::Done();              // completes when the last catalog files are closed
  std::vector<CatalogEntity> results;
  std::vector<std::string> descriptions;  // texts of the results
  Vec2 scroll{0, 0};
};

}  // namespace orvessa
