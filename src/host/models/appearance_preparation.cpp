/*
 * Fetches the files of a model before an actor needs them, and gives up when the bound content
 * changes meanwhile. A caller captures a context, plans against it and passes it to
 * PrepareAppearanceFiles, which compares it with the current content before and after the work.
 * Models found in mobile bundles are prepared there. Others go through Fetch, whose task is shared
 * with ModelFiles so that a real load can wait for it.
 */
#include "host/models/appearance_preparation.h"

#include "host/geometry/bank_geometry.h"
#include "host/models/model_lookup.h"
#include "import/astc/astc_content_files.h"
#include "import/texture_bank/texture_bank.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "models/catalogs/external_model_content.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

using Context = AppearancePreparation::Context;

Task<> EndOf(Task<std::int64_t> work) { co_await work; }

}  // namespace

bool AppearancePreparation::AppearancePreparationAllowed() const {
  const BoundContent& content = host.content;
  return !host.lifetime.IsCancelled() && !host.streamingPaused && !(underMemoryPressure && underMemoryPressure()) &&
         host.usesGameDelivery && !bank.IsHeldBack() && content.models.session && content.externalModels &&
         (content.mobileVisuals || (content.gameTextureBank && content.gameTextureBank->SupportsPreparation()));
}

// Copies the identity, because the lookup returns a reference to text that it rewrites when the
// release changes.
AppearancePreparationContext AppearancePreparation::Now() const {
  const BoundContent& content = host.content;
  return {content.models.session, content.externalModels, content.gameTextureBank, content.mobileVisuals,
          lookup.ActiveGameContentIdentity()};
}

Context AppearancePreparation::CaptureAppearancePreparation() const {
  return AppearancePreparationAllowed() ? std::make_shared<const AppearancePreparationContext>(Now()) : nullptr;
}

// Shared pointers compare by address, so content bound anew as other objects counts as changed. A
// null context is never current. Pause and memory pressure are not asked again: they prevent a new
// context, but do not outdate one that was captured.
bool AppearancePreparation::AppearancePreparationCurrent(const Context& context) const {
  return context && !host.lifetime.IsCancelled() && *context == Now();
}

void AppearancePreparation::RequireCurrent(const Context& context) const {
  if (!AppearancePreparationCurrent(context)) throw CancelledError();
}

Task<std::int64_t> AppearancePreparation::PrepareAppearanceFiles(Context context, std::string jobID,
                                                                 ModelCatalogFile geometry, CancelToken token) {
  RequireCurrent(context);
  if (context->mobile && context->mobile->Index().Find(jobID)) {
    const std::int64_t bytes = co_await context->mobile->PrepareAsync(jobID, token);
    RequireCurrent(context);
    co_return bytes;
  }
  // Both bounds are inclusive: a declared size of 16777216 bytes passes, 16777217 does not.
  Demand(geometry.bytes >= 1 && geometry.bytes <= LargestGeometry,
         "Speculative geometry exceeds 16 MiB preparation bound");
  const CancelSource wanted(token, host.lifetime.Token());
  const Task<std::int64_t> work = Fetch(context, jobID, std::move(geometry), wanted.Token());
  // PrepareNetworkAvatarFiles for the same job now waits for this fetch. If the fetch fails or is
  // cancelled, that caller still tries by itself.
  files.ShareAvatarFilePreparation(jobID, EndOf(work));
  const std::int64_t bytes = co_await work;
  wanted.Token().ThrowIfCancelled();
  RequireCurrent(context);
  co_return bytes;
}

Task<std::int64_t> AppearancePreparation::Fetch(Context context, std::string jobID, ModelCatalogFile geometry,
                                                CancelToken token) {
  const Snapshot<ContentJobIndex> job = co_await context->session->LoadJob(jobID, token);
  context->models->ValidateModelJob(*job);
  const CatalogDeliveryFile& file = job->File(geometry.path);
  // The caller planned with its own record of the geometry, so the job index must name the same
  // hash and size.
  Demand(file.sha256 == geometry.sha256 && file.bytes == geometry.bytes, "Appearance geometry identity changed");

  if (context->bank) {
    co_await context->session->EnsureFile(jobID, geometry.path, token);
    const BankGeometry::Bindings bindings = co_await bank.BindingsOf(context->session, jobID, geometry, token);
    // Only complete bindings let the bank supply the textures. Otherwise control falls through to
    // the ASTC files, as it does without a bank.
    if (bindings->Complete())
      co_return AddChecked(geometry.bytes, co_await BankGeometry::PrepareBankTextures(context->bank, bindings, token));
  }
  const PreparedASTCContent content = co_await ASTCContentFiles::Prepare(context->session, jobID, geometry.path, token);
  std::int64_t bytes = job->File(Concat(geometry.path, ASTCCompanionSuffix)).bytes;
  for (const DeclaredFile& needed : content.binding->Files()) bytes = AddChecked(bytes, needed.bytes);
  co_return bytes;
}

}  // namespace orvessa
