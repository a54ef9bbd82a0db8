#include "protocol/login_packet_crypt.h"

#include <algorithm>

#include "protocol/deployment.h"
#include "runtime/errors.h"

namespace orvessa {
namespace {

constexpr std::size_t BlockSize = 8;
constexpr std::size_t WordSize = 4;
constexpr std::size_t InitKeyOffset = LoginPacketCrypt::InitSize - BlockSize;

std::uint32_t ReadWord(ByteSpan bytes, std::size_t at) { return ReadLittle<std::uint32_t>(bytes, at); }

ByteSpan CheckedKey(ByteSpan key) {
  if (key.size() != LoginPacketCrypt::KeySize) throw ArgumentError("Expected login key");
  return key;
}

void SwapByteOrder(std::span<Byte, BlockSize> block) {
  std::ranges::reverse(block.first<WordSize>());
  std::ranges::reverse(block.last<WordSize>());
}

Bytes RunBlocks(const Blowfish& cipher, Bytes bytes, bool encrypt) {
  if (bytes.empty() || bytes.size() % BlockSize != 0) throw DataError("Blowfish block length");
  for (std::size_t at = 0; at < bytes.size(); at += BlockSize) {
    const std::span<Byte, BlockSize> block(&bytes[at], BlockSize);
    SwapByteOrder(block);
    encrypt ? cipher.Encrypt(block) : cipher.Decrypt(block);
    SwapByteOrder(block);
  }
  return bytes;
}

// XOR of all words but the last, where the checksum is stored.
std::uint32_t Checksum(ByteSpan body) {
  std::uint32_t sum = 0;
  for (std::size_t at = 0; at + WordSize < body.size(); at += WordSize) sum ^= ReadWord(body, at);
  return sum;
}

}  // namespace

LoginPacketCrypt::LoginPacketCrypt(ByteSpan dynamicKey) : cipher(CheckedKey(dynamicKey)) {}

Bytes LoginPacketCrypt::Encrypt(ByteSpan plain) {
  Bytes body(BlockSize * ((plain.size() + WordSize) / BlockSize + 1));
  std::ranges::copy(plain, body.begin());
  WriteLittle(body, body.size() - WordSize, Checksum(body));
  return RunBlocks(cipher, std::move(body), true);
}

Bytes LoginPacketCrypt::Decrypt(ByteSpan body) {
  Bytes plain = RunBlocks(cipher, Bytes(body.begin(), body.end()), false);
  if (Checksum(plain) != ReadWord(plain, plain.size() - WordSize)) throw DataError("Login checksum mismatch");
  return plain;
}

Bytes LoginPacketCrypt::Blowfish(ByteSpan input, ByteSpan key, bool encrypt) {
  return RunBlocks(runtime::Blowfish(key), Bytes(input.begin(), input.end()), encrypt);
}

Bytes LoginPacketCrypt::DecodeInit(ByteSpan body) {
  Bytes packet = Blowfish(body, Deployment::Current().loginStaticKey, false);
  if (packet.size() != InitSize) throw DataError("Unexpected Init length");
  std::uint32_t key = ReadWord(packet, InitKeyOffset);
  for (std::size_t at = InitKeyOffset - WordSize; at >= WordSize; at -= WordSize) {
    const std::uint32_t word = ReadWord(packet, at) ^ key;
    WriteLittle(packet, at, word);
    key -= word;
  }
  return packet;
}

Bytes LoginPacketCrypt::EncodeInit(ByteSpan packet, std::uint32_t seed) {
  if (packet.size() > InitKeyOffset) throw ArgumentError("Unexpected Init length");
  Bytes body(InitSize);
  std::ranges::copy(packet, body.begin());
  std::uint32_t key = seed;
  for (std::size_t at = WordSize; at < InitKeyOffset; at += WordSize) {
    const std::uint32_t word = ReadWord(body, at);
    key += word;
    WriteLittle(body, at, word ^ key);
  }
  WriteLittle(body, InitKeyOffset, key);
  return Blowfish(body, Deployment::Current().loginStaticKey, true);
}

}  // namespace orvessa
