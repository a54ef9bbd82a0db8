/*
 * Keeps one secret text in a file encrypted with AES-256-GCM, beside the random key that opens it.
 * Store creates the key on first use, and Load and Store both read it from disk each time. No
 * accounts file means an empty vault, but an accounts file without its key is an error. Altered or
 * cut-off content is reported by an exception and never returned as text.
 */
#include "engine/device/linux/file_vault.h"

#include <openssl/evp.h>
#include <sys/stat.h>

#include <array>
#include <memory>

#include "runtime/main_thread.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

constexpr const char *KeyFile = "key", *AccountsFile = "accounts";
constexpr std::size_t KeyBytes = 32, NonceBytes = 12, TagBytes = 16, LargestFile = 4 << 20;

ByteSpan BytesOf(const Secret& secret) {
  return {reinterpret_cast<const Byte*>(secret.View().data()), secret.View().size()};
}

// Leaves no plain copy behind in the caller's buffer.
Secret TakeSecret(Bytes& bytes) {
  Secret secret(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
  Wipe(bytes);
  return secret;
}

// AES-256-GCM. The tag is written when encrypting, and checked when decrypting.
bool Transform(bool encrypts, const Secret& key, const Byte* nonce, ByteSpan from, Byte* to, Byte* tag) {
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> owner(EVP_CIPHER_CTX_new(),
                                                                              &EVP_CIPHER_CTX_free);
  EVP_CIPHER_CTX* cipher = owner.get();
  int length = 0;
  // The order is fixed by GCM: the expected tag must be set before the final step when decrypting,
  // and can be read only after it when encrypting. Decrypted bytes reach `to` before the tag is
  // checked, so the caller must discard them on false. `to` needs as many bytes as `from`, since
  // GCM adds no padding.
  return cipher && EVP_CipherInit_ex(cipher, EVP_aes_256_gcm(), nullptr, BytesOf(key).data(), nonce, encrypts) == 1 &&
         EVP_CipherUpdate(cipher, to, &length, from.data(), int(from.size())) == 1 &&
         (encrypts || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_SET_TAG, TagBytes, tag) == 1) &&
         EVP_CipherFinal_ex(cipher, to + length, &length) == 1 &&
         (!encrypts || EVP_CIPHER_CTX_ctrl(cipher, EVP_CTRL_GCM_GET_TAG, TagBytes, tag) == 1);
}

void Restrict(const FilePath& path, mode_t mode) {
  if (chmod(path.c_str(), mode) != 0) throw AccessError("The vault cannot be made private: " + path.string());
}

}  // namespace

void FileVault::Reset() {
  // Accounts go first: if the second deletion fails, a lone key still loads as an empty vault,
  // whereas accounts without a key would make Load throw.
  DeleteFile(folder / AccountsFile);
  DeleteFile(folder / KeyFile);
}

Secret FileVault::ReadKey() const {
  if (!InfoOf(folder / KeyFile)) throw KeyLostError("The key of the vault is missing");
  Bytes key = ReadFile(folder / KeyFile, KeyBytes);
  if (key.size() != KeyBytes) throw DataError("The key of the vault is damaged");
  return TakeSecret(key);
}

// The file is the nonce, the tag, and then the encrypted text.
Secret FileVault::Load() {
  if (!InfoOf(folder / AccountsFile)) {
    // Throws if the key is damaged: with such a key nothing could ever be saved, and only a vault that reports its
    // damage is reset.
    if (InfoOf(folder / KeyFile)) ReadKey();
    return {};
  }
  Bytes file = ReadFile(folder / AccountsFile, LargestFile);
  if (file.size() <= NonceBytes + TagBytes) throw DataError("The vault is cut off");
  // The text starts at byte 28, after 12 of nonce and 16 of tag.
  const ByteSpan encrypted = ByteSpan(file).subspan(NonceBytes + TagBytes);
  Bytes plain(encrypted.size());
  const bool whole = Transform(false, ReadKey(), file.data(), encrypted, plain.data(), &file[NonceBytes]);
  // Comes before the check, so that the buffer is wiped even when the text turns out to be
  // damaged.
  Secret text = TakeSecret(plain);
  if (!whole) throw DataError("The vault is damaged");
  return text;
}

void FileVault::Store(const Secret& text) {
  Bytes file(NonceBytes + TagBytes + text.View().size());
  // The same limit is used by Load, so nothing is written that would be too large to read back.
  if (file.size() > LargestFile) throw DataError("The vault is full");
  // Restricts the folder first, so that nobody else can open a file before the file itself is restricted.
  MakeFolders(folder);
  Restrict(folder, S_IRWXU);
  if (!InfoOf(folder / KeyFile)) {
    std::array<Byte, KeyBytes> key;
    // Wipes the key on every way out, including an exception while it is written.
    const AtExit wipe([&] { Wipe(key); });
    RandomBytes(key);
    WritePrivately(KeyFile, key, Existing::Keep);
  }
  // Every save needs a new nonce: repeating one under the same key would break GCM's secrecy and
  // its protection against forgery.
  RandomBytes(std::span(file).first(NonceBytes));
  // Reads the key back from disk, so the text is encrypted with the key that a later Load will
  // find. A damaged key throws here, before the old accounts are replaced.
  if (!Transform(true, ReadKey(), file.data(), BytesOf(text), file.data() + NonceBytes + TagBytes, &file[NonceBytes])) {
    throw CryptoError("The vault cannot be encrypted");
  }
  WritePrivately(AccountsFile, file, Existing::Replace);
}

void FileVault::WritePrivately(const FilePath& name, ByteSpan content, Existing existing) const {
  WriteFileSafely(folder / name, content, existing);
  // Leaves reading and writing to the owner alone.
  Restrict(folder / name, S_IRUSR | S_IWUSR);
}

}  // namespace engine
