/*
 * Opens a bank of ASTC textures from a remote or local root and turns texture names into GPU
 * textures. Opening checks the manifest's name, moves to a worker, reads the manifest and builds
 * the bank from it. A load resolves the name through the package documents, plans which mip levels
 * to keep, then reads and uploads that part, or hands the payload to the editor's decoder. Lookups
 * share a memo behind memoGate and a bounded cache of package documents. Lookups and uploads join
 * the caller's token with the bank's lifetime, which is how Dispose stops them.
 */
#include "import/texture_bank/texture_bank.h"

#include "content/delivery/bank_metadata_stats.h"
#include "content/transfer/pinned_bank_documents.h"
#include "content/trust/sha256_digest.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "import/astc/editor_astc_decode_scope.h"
#include "import/pacing/texture_upload_scheduler.h"
#include "import/texture_bank/texture_bank_files.h"
#include "protocol/localization.h"
#include "runtime/json.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

using UploadPlan = TextureBank::UploadPlan;

constexpr std::int64_t LargestPointer = 16 * Kibibyte;

DeclaredFile Pinned(DeclaredFile manifest) {
  Demand(PinnedBankDocuments::IsManifestName(manifest.path), "Invalid texture bank manifest name");
  return PinnedBankDocuments::Reference(TextureMediaBank, manifest.path, manifest.sha256, manifest.bytes);
}

TextureBank::Opened Open(std::shared_ptr<TextureBankFiles> files, DeclaredFile manifest, PartialBanks partial,
                         CancelToken token) {
  const Bytes bytes = co_await files->Metadata(std::move(manifest), token);
  co_return std::make_shared<TextureBank>(FromJson<TextureBankManifest>(AsText(bytes)), std::move(files), partial);
}

[[noreturn]] void ThrowAbsent(std::string_view id) {
  throw KeyNotFoundError(Concat("Named bank texture is absent: ", id));
}

// Turns a number of skipped levels and a level limit into a byte range of the chain. With 10
// levels, a start of 1 and maxMips 4, the tail begins after the bytes of level 0 and covers levels
// 1 to 4.
UploadPlan PlanOf(TextureBankTexture source, int skip, int maxMips) {
  const int block = TextureBankData::BlockSize(source.format);
  const auto bytesOf = [&](int from, int to) {
    return from == to ? 0 : ASTCChainLayout::ChainBytes(source.width, source.height, block, to, from);
  };
  const int start = ASTCChainLayout::ReducedStart(source.width, source.height, source.mipCount, skip);
  // A maxMips below 1 sets no limit, because mipCount is never less than the levels that remain
  // after start.
  const int levels = std::min(source.mipCount - start, maxMips >= 1 ? maxMips : source.mipCount);
  const ASTCChainLayout::Tail tail{bytesOf(0, start), bytesOf(start, start + levels)};
  // BlockSize has thrown for anything but 4, 6 and 8, so the last branch can only mean 8.
  const auto format = block == 4   ? TextureFormat::Astc4x4
                      : block == 6 ? TextureFormat::Astc6x6
                                   : TextureFormat::Astc8x8;
  // The source is moved only now, since bytesOf reads it by reference for the tail above.
  return {std::move(source), format, start, levels, tail};
}

Sampling SamplingOf(int levels, Wrap wrap) {
  // Trilinear filtering blends two neighbouring levels, so a single level gets bilinear.
  return {levels < 2 ? Filter::Bilinear : Filter::Trilinear, wrap, wrap, GameGraphicsSettings::TextureAnisoLevel()};
}

}  // namespace

// Coroutines that stay on the calling thread, while the bank's own continue on workers.
struct TextureBank::OnMainThread {
  using Bank = std::shared_ptr<TextureBank>;

  static Task<UploadPlan> Plan(Bank bank, Request request, CancelToken token) {
    RequireMainThread("Planning a texture upload");
    TextureBankTexture source = co_await bank->Resolve(request.id, request.sourcePackage, token);
    token.ThrowIfCancelled();
    // The color space is fixed when the pixels are encoded, so a request that disagrees fails here
    // instead of showing wrong colors.
    Demand(request.linear == source.IsLinear(), "Bank texture sampling color space differs from encoded pixels");
    UploadPlan plan = PlanOf(std::move(source), GameGraphicsSettings::TextureMipSkip(), request.maxMips);
    const DeviceFacts& device = Engine::Current().device.facts;
    // With an editor decoder in scope the GPU's formats do not matter, because Load passes the
    // payload to that decoder.
    if (!EditorASTCDecodeScope::Current() && !device.textures.contains(plan.format))
      throw NotSupportedError(L::T("Устройство не поддерживает ") + plan.source.format);
    // The full size counts here, also when the plan starts at a smaller level.
    if (std::max(plan.source.width, plan.source.height) > device.maxTextureSize)
      throw NotSupportedError(L::T("Размер текстуры превышает возможности GPU"));
    co_return plan;
  }

  static Task<Owned<Texture>> Upload(Bank bank, UploadPlan plan, Wrap wrap, SharedBoost boost, CancelToken token) {
    RequireMainThread("Uploading a bank texture");
    // Joins both tokens, so that the caller and Dispose can each end the wait, the read and the
    // upload.
    const CancelSource wanted(token, bank->lifetime.Token());
    // The permit lasts until this coroutine ends, so at most two uploads per bank hold a chain in
    // memory at once.
    const Permit turn = co_await bank->imageGate.Acquire(wanted.Token());
    PooledBuffer chain = co_await bank->ReadChain(plan.source, plan.tail, wanted.Token());
    wanted.Token().ThrowIfCancelled();
    // The options describe the reduced texture: the size is that of level plan.start, because the
    // chain holds only the planned tail.
    const TextureOptions options{.name = plan.source.object,
                                 .format = plan.format,
                                 .width = plan.Width(),
                                 .height = plan.Height(),
                                 .levels = plan.levels,
                                 .linear = plan.source.IsLinear(),
                                 .sampling = SamplingOf(plan.levels, wrap)};
    co_return co_await TextureUploadScheduler::Upload(options, std::move(chain), std::move(boost), wanted.Token());
  }

  // Plans first, which also checks the request, and then either uploads the planned part or lets
  // the editor's decoder build the texture. The upload gets no boost on this path; callers that
  // want one use Plan and Upload.
  static Task<Owned<Texture>> Load(Bank bank, Request request, Wrap wrap, CancelToken token) {
    const UploadPlan plan = co_await Plan(bank, std::move(request), token);
    const std::shared_ptr<IEditorASTCDecoder> decoder = EditorASTCDecodeScope::Current();
    if (!decoder) co_return co_await Upload(bank, plan, wrap, nullptr, token);

    const TextureBankTexture& source = plan.source;
    // The bound function shares ownership of the files and reads the whole payload, not the tail.
    // The decoder therefore gets the full width and height, and this path does not pass through
    // imageGate.
    const auto read = std::bind_front(&TextureBankFiles::ReadPayload, bank->files, source);
    Owned<Texture> texture = co_await decoder->Decode(read, source.width, source.height, BlockOf(plan.format).side,
                                                      source.IsLinear(), token);
    texture->name = source.object;
    // Goes by the source's level count and not by plan.levels, since the decoder was given the
    // unreduced texture.
    texture->SetSampling(SamplingOf(source.mipCount, wrap));
    co_return texture;
  }
};

TextureBank::Opened TextureBank::OpenRemote(Uri bankRoot, FilePath cacheRoot, DeclaredFile manifest, CancelToken token,
                                            PartialBanks partial, DownloaderOptions options) {
  manifest = Pinned(std::move(manifest));
  co_await ToWorker();
  co_return co_await Open(TextureBankFiles::Remote(std::move(bankRoot), cacheRoot, std::move(options)),
                          std::move(manifest), partial, token);
}

TextureBank::Opened TextureBank::OpenLocal(std::string bankRoot, DeclaredFile manifest, CancelToken token,
                                           PartialBanks partial) {
  manifest = Pinned(std::move(manifest));
  co_await ToWorker();
  co_return co_await Open(TextureBankFiles::Local(bankRoot), std::move(manifest), partial, token);
}

// Follows a small pointer document to the manifest that it names. The pointer's hash and coverage
// are checked before its path is used, and OpenRemote then opens the bank with the hash and size
// that the pointer declares.
TextureBank::Opened TextureBank::DiscoverRemote(Uri origin, FilePath cacheRoot, CancelToken token, PartialBanks partial,
                                                DownloaderOptions options) {
  const Bytes bytes = co_await PinnedBankDocuments::DownloadPointer(TextureMediaBank, origin, "texture-bank.json",
                                                                    LargestPointer, options, token);
  const auto pointer = FromJson<TextureBankPointer>(AsText(bytes));
  Demand(IsHash(pointer.manifest.sha256) && TextureBankData::IsSound(pointer.coverage, partial),
         "Invalid texture bank pointer");
  const TextureBankData::Location place = TextureBankData::LocatePointer(pointer);
  std::shared_ptr<TextureBank> bank = co_await OpenRemote(
      origin.Resolve(place.directory).value(), cacheRoot / TextureMediaBank.cacheFolder,
      {place.manifestName, pointer.manifest.sha256, pointer.manifest.bytes}, token, partial, options);
  // The version was read from the pointer's path and the coverage from its body, so both must
  // match what the manifest says about itself.
  Demand(bank->version == place.version && bank->coverage == pointer.coverage,
         "Texture bank pointer and manifest identity differ");
  co_return bank;
}

bool TextureBank::IsUnavailable(const std::exception_ptr& error) {
  return ErrorAs<IoError>(error) || ErrorAs<TimeoutError>(error) || ErrorAs<KeyNotFoundError>(error);
}

// The packages are the first member, so an invalid manifest throws before the other members are
// set.
TextureBank::TextureBank(const TextureBankManifest& manifest, std::shared_ptr<TextureBankFiles> files,
                         PartialBanks partial)
    : packages(TextureBankData::ValidateManifest(manifest, partial)),
      version(manifest.version),
      coverage(manifest.coverage),
      textureCount(manifest.textures),
      downloadBytes(manifest.bytes),
      files(std::move(files)) {}

void TextureBank::Dispose() {
  // Cancelling comes first, so that running requests are told to stop before their files are
  // disposed. The memo can stay, because Resolve checks the lifetime before it looks there.
  lifetime.Cancel();
  files->Dispose();
  loaded.Clear();
}

// Looks up the part before the first dot, so "Pkg.Group.Tex" finds "Pkg". The result may list
// several shards, and it stays valid as long as the bank, whose packages are const.
const std::vector<TextureBankPackageReference>* TextureBank::ShardsOf(std::string_view id) const {
  const auto found = packages.find(id.substr(0, id.find('.')));
  return found != packages.end() && TextureBankData::IsID(id) ? &found->second : nullptr;
}

// Returns nothing when the texture has not been looked up yet.
std::optional<TextureBankTexture> TextureBank::Recall(const MemoKey& key, bool count) {
  const std::lock_guard lock(memoGate);
  const auto found = resolved.find(key);
  if (found == resolved.end()) return {};
  // Adds 0 or 1. The second look in Resolve passes false, so that only answers given without
  // waiting count as hits.
  BankMetadataStats::textureMemoHits += count;
  // An entry without a value records a known absence, which throws as the first lookup did. Only a
  // missing entry returns nothing.
  if (!found->second) ThrowAbsent(key.first);
  return found->second;
}

void TextureBank::Remember(MemoKey key, std::optional<TextureBankTexture> found) {
  const std::lock_guard lock(memoGate);
  // A full memo is dropped as a whole, which costs no more than repeated lookups.
  if (resolved.size() >= MaximumResolved) resolved.clear();
  resolved[std::move(key)] = std::move(found);
}

// Answers from the memo if it can, and otherwise searches the package's shards on a worker, one
// lookup at a time. A source package hash narrows the search to textures made from that package.
Task<TextureBankTexture> TextureBank::Resolve(std::string id, std::string sourcePackage, CancelToken token) {
  Demand(sourcePackage.empty() || IsHash(sourcePackage), "Invalid expected texture source package identity");
  ++BankMetadataStats::textureResolves;
  token.ThrowIfCancelled();
  lifetime.Token().ThrowIfCancelled();
  const MemoKey key{id, sourcePackage};
  if (auto known = Recall(key, /*count=*/true)) co_return std::move(*known);

  const std::vector<TextureBankPackageReference>* shards = ShardsOf(id);
  if (!shards) throw KeyNotFoundError("Texture bank package is absent: " + id);
  const CancelSource wanted(token, lifetime.Token());
  co_await ToWorker();
  const Permit turn = co_await metadataGate.Acquire(wanted.Token());
  // Another request may have resolved the same key while this one waited for the gate.
  if (auto known = Recall(key, /*count=*/false)) co_return std::move(*known);

  std::optional<TextureBankTexture> result;
  bool ofOtherSource = false;
  // The loop does not stop at the first match, because later shards must be compared with it.
  for (const TextureBankPackageReference& shard : *shards) {
    const Snapshot<TextureBankData::Textures> textures = co_await TexturesOf(shard, wanted.Token());
    const auto found = textures->find(id);
    if (found == textures->end()) continue;
    if (!sourcePackage.empty() && found->second.sourcePackageSha256 != sourcePackage) {
      ofOtherSource = true;
      continue;
    }
    // Shards may repeat a texture if its content is the same; otherwise the answer would depend on
    // their order.
    Demand(!result || TextureBankData::SameTexture(*result, found->second),
           "Conflicting texture bank source shards: " + id);
    result = found->second;
  }
  // A texture that exists only with another source is an error of its own, not an absence. It
  // throws before Remember, so it is not memoized.
  Demand(result || !ofOtherSource, "Texture bank source package differs from authenticated geometry: " + id);
  // Absence is stored too, which spares later requests the search through the shards.
  Remember(key, result);
  if (!result) ThrowAbsent(id);
  co_return std::move(*result);
}

// Returns the validated textures of one shard, by the hash of its document. Resolve calls this
// while it holds metadataGate, so two lookups do not read the same document at once.
Task<Snapshot<TextureBankData::Textures>> TextureBank::TexturesOf(TextureBankPackageReference shard,
                                                                  CancelToken token) {
  if (auto known = loaded.TryGet(shard.document.sha256)) co_return known;
  const Bytes bytes = co_await files->Metadata(shard.document, token);
  ++BankMetadataStats::texturePackageReads;
  BankMetadataStats::texturePackageBytes += std::ssize(bytes);
  auto textures = std::make_shared<const TextureBankData::Textures>(
      TextureBankData::ValidatePackage(FromJson<TextureBankPackage>(AsText(bytes)), shard));
  // Stored only after validation, and charged with the size of the document, not of the parsed
  // textures.
  loaded.Put(shard.document.sha256, textures, shard.document.bytes);
  co_return textures;
}

bool TextureBank::SupportsPreparation() const { return files->SupportsPreparation(); }

Task<std::int64_t> TextureBank::Prepare(std::string id, std::string sourcePackage, CancelToken token) {
  const CancelSource wanted(token, lifetime.Token());
  // Resolve gets the plain token, because it joins the lifetime itself.
  const TextureBankTexture texture = co_await Resolve(std::move(id), std::move(sourcePackage), token);
  co_await files->Prepare(texture, wanted.Token());
  wanted.Token().ThrowIfCancelled();
  // This is the size that the package document declares for the blob, not a count of bytes
  // transferred.
  co_return texture.blob.bytes;
}

Task<PooledBuffer> TextureBank::ReadChain(TextureBankTexture texture, ASTCChainLayout::Tail tail, CancelToken token) {
  // Plans are plain public structs that callers pass to Upload, so the range is checked again
  // before it is used to cut the payload.
  if (tail.offset < 0 || tail.length < 1 || tail.offset + tail.length > texture.rawBytes)
    throw ArgumentError("Invalid texture upload plan");
  PooledBuffer whole = co_await files->ReadPayload(std::move(texture), token);
  // A plan that keeps every level gets the payload without a copy. A shorter tail is copied, so
  // that the upload does not hold on to the larger buffer.
  if (tail.length == std::ssize(whole)) co_return whole;
  PooledBuffer part = RentBuffer(tail.length);
  std::ranges::copy(whole.Span().subspan(tail.offset, tail.length), part.begin());
  co_return part;
}

// Shared(this) hands the coroutine its own reference, so the bank outlives the request even if the
// caller drops it. Upload and Load do the same.
Task<UploadPlan> TextureBank::Plan(Request request, CancelToken token) {
  return OnMainThread::Plan(Shared(this), std::move(request), std::move(token));
}

Task<Owned<Texture>> TextureBank::Upload(UploadPlan plan, Wrap wrap, SharedBoost boost, CancelToken token) {
  return OnMainThread::Upload(Shared(this), std::move(plan), wrap, std::move(boost), std::move(token));
}

Task<Owned<Texture>> TextureBank::Load(Request request, Wrap wrap, CancelToken token) {
  return OnMainThread::Load(Shared(this), std::move(request), wrap, std::move(token));
}

// Starts from the payload's hash and not from the name, so identical payloads under different
// names can share a texture. The other parts are choices that change the result: start 1 with 4
// levels adds "1+4", and "/L" or "/S" tells linear from other pixels.
std::string ActorTextureCache::Key(const UploadPlan& plan, Wrap wrap, bool yFlipped) {
  return Concat(plan.source.blob.sha256, "/", plan.start, "+", plan.levels, "/", plan.format,
                plan.source.IsLinear() ? "/L" : "/S", wrap, yFlipped ? "F" : "N");
}

}  // namespace orvessa
