#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "runtime/bytes.h"

namespace runtime {

using Hash256 = std::array<Byte, 32>;

class Sha256 {
 public:
  Sha256();
  Sha256(Sha256&&) noexcept;
  Sha256& operator=(Sha256&&) noexcept;
  ~Sha256();

  void Add(ByteSpan bytes);
  // Returns the hash; afterwards the object can hash the next message.
  Hash256 Finish();
  static Hash256 Of(ByteSpan bytes);

 private:
  struct State;
  std::unique_ptr<State> state;
};

Hash256 HmacSha256(ByteSpan key, ByteSpan data);
// Compares secrets in a time that depends only on their lengths.
bool EqualSecretly(ByteSpan a, ByteSpan b);

// Big-endian, unsigned.
struct RsaKey {
  Bytes modulus;
  Bytes exponent;
  friend bool operator==(const RsaKey&, const RsaKey&) = default;
};

// SHA-256 throughout, a salt of 32 bytes. Bad input gives false.
bool VerifyPss(const RsaKey& key, ByteSpan message, ByteSpan signature);
// block ^ exponent mod modulus: no padding, any block. The result is as long as the modulus without leading zeros.
Bytes RsaRaw(const RsaKey& key, ByteSpan block);

// For the sandbox, tools and tests. Copies are the same key; any thread may use it.
class RsaPrivateKey {
 public:
  static RsaPrivateKey Generate(int bits = 2048, unsigned exponent = 65537);
  // CryptoError when the text holds no RSA key.
  static RsaPrivateKey FromPem(std::string_view pem);
  std::string ToPem() const;

  RsaKey Public() const;
  Bytes SignPss(ByteSpan message) const;
  // Undoes RsaRaw.
  Bytes Raw(ByteSpan block) const;

 private:
  struct State;
  explicit RsaPrivateKey(std::shared_ptr<const State> state) : state(std::move(state)) {}
  std::shared_ptr<const State> state;
};

// The halves of a block are big-endian.
class Blowfish {
 public:
  // 1 to 72 bytes, else ArgumentError.
  explicit Blowfish(ByteSpan key);
  Blowfish(Blowfish&&) noexcept;
  Blowfish& operator=(Blowfish&&) noexcept;
  ~Blowfish();

  void Encrypt(std::span<Byte, 8> block) const;
  void Decrypt(std::span<Byte, 8> block) const;

 private:
  struct State;
  std::unique_ptr<State> state;
};

// Sets to zero in a way that the compiler cannot leave out.
void Wipe(std::span<Byte> bytes);
// The same for all the memory of a text, which is empty afterwards.
void Wipe(std::string& text);

// Holds a password: move-only, and wiped when destroyed.
class Secret {
 public:
  Secret() = default;
  explicit Secret(std::string_view text) : bytes(text.begin(), text.end()) {}
  // Wipes the text that it came from.
  static Secret Take(std::string& text);
  Secret(Secret&& other) noexcept = default;
  Secret& operator=(Secret&& other) noexcept;
  ~Secret() { Clear(); }

  std::string_view View() const { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }
  bool IsEmpty() const { return bytes.empty(); }
  Secret Clone() const { return Secret(View()); }
  void Clear();

 private:
  Bytes bytes;  // no string: a move would leave a short one behind in the old object
};

}  // namespace runtime
