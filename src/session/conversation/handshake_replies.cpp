/*
 * Interprets the answers of the login and game servers. A caller names the opcode it needs, and
 * Expect either returns a reader for the body or turns a refusal into an error with a text for the
 * player. Each kind of refusal has its own body layout and text table. The server list is decoded
 * in two parts: first the servers, then the character counts that belong to them.
 */
#include "session/conversation/handshake_replies.h"

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "session/session_errors.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int LastGameAuthCode = 10;
constexpr int ServerListMarker = 0x00A4;

// Texts that more than one code uses, kept once so that the tables agree.
constexpr const char* AuthServerError = L::N("Ошибка на сервере авторизации. Попробуй войти позже.");
constexpr const char* WrongCredentials = L::N("Неверный логин или пароль.");
constexpr const char* AccountInUse = L::N("Аккаунт уже используется. Заверши предыдущий сеанс.");
constexpr const char* WorldClosed = L::N("Доступ к игровому миру закрыт. Попробуй позже.");
constexpr const char* NotLetIn = L::N("Игровой сервер не пустил в мир. Попробуй войти позже.");

constexpr CodedText LoginTexts[] = {
    {1, AuthServerError},
    {2, L::N("Неверный пароль. Проверь раскладку и регистр букв.")},
    {3, WrongCredentials},
    {4, L::N("Доступ к аккаунту закрыт. Попробуй позже или обратись в поддержку.")},
    {7, AccountInUse},
    {15, L::N("Сервер перегружен. Попробуй войти немного позже.")},
    {16, L::N("Сервер на техническом обслуживании. Попробуй позже.")},
    {17, L::N("Срок действия временного пароля истёк. Получи новый пароль.")},
    {35, L::N("Достигнут лимит одновременных подключений. Закрой лишнее окно игры.")},
};

constexpr CodedText BlockTexts[] = {
    {1, L::N("Аккаунт заблокирован за кражу данных.")},
    {8, L::N("Аккаунт заблокирован за нарушение правил.")},
    {16, L::N("Аккаунт заблокирован на 7 дней.")},
    {32, L::N("Аккаунт заблокирован навсегда.")},
};

constexpr CodedText PlayTexts[] = {
    {1, AuthServerError},
    {2, WrongCredentials},
    {3, WorldClosed},
    {4, WorldClosed},
    {15, L::N("Игровой мир заполнен. Попробуй войти позже.")},
    {16, L::N("Игровой мир на техническом обслуживании. Попробуй позже.")},
};

constexpr CodedText GameAuthTexts[] = {
    {1, L::N("Ошибка на игровом сервере. Попробуй войти позже.")},
    {2, WrongCredentials},
    {3, WrongCredentials},
    {4, NotLetIn},
    {5, L::N("Неверные данные аккаунта. Обратись в поддержку.")},
    {6, NotLetIn},
    {7, AccountInUse},
    {8, NotLetIn},
    {9, NotLetIn},
    {10, NotLetIn},
};

// A code without an entry, such as 5 for a login, gets the general text, which ends in a space for
// the number.
std::string LoginFailure(int code) { return L::Coded(LoginTexts, code, L::N("Сервер отклонил вход, код ")); }
std::string AccountKicked(int code) { return L::Coded(BlockTexts, code, L::N("Аккаунт заблокирован, код ")); }
std::string PlayFailure(int code) { return L::Coded(PlayTexts, code, L::N("Сервер отклонил вход в мир, код ")); }

// Accepts only result 0 with a code from 0 to 10. Code 0 has no entry in the table and so gets the
// general text.
int ReadGameAuthCode(WireReader& reader) {
  const int result = reader.D();
  const int code = reader.D();
  reader.End();
  Demand(result == 0 && code >= 0 && code <= LastGameAuthCode, "Invalid game authentication failure");
  return code;
}

GameServerEntry ReadServer(WireReader& reader) {
  GameServerEntry server;
  server.id = reader.C();
  for (int part = 0; part < 4; ++part) server.host += Concat(part == 0 ? "" : ".", reader.C());
  server.port = reader.D();
  // Fields that are not used still have to be stepped over, or the rest of this server and all
  // that follow would be read from the wrong place.
  reader.Skip(2);
  server.players = reader.H();
  server.maximumPlayers = reader.H();
  server.up = reader.C() != 0;
  reader.Skip(5);
  return server;
}

}  // namespace

WireReader Expect(ByteSpan packet, int expected, Peer peer) {
  WireReader reader(packet);
  const int opcode = reader.C();
  // Compared before the refusals, so an opcode that the caller expects is never taken for one.
  if (opcode == expected) return reader;
  if (opcode == Refusal::PlayRefused) {
    const int code = reader.C();
    throw LoginRejectedError(code, false, PlayFailure(code));
  }
  if (opcode == Refusal::LoginRefused) {
    const int code = reader.C();
    throw LoginRejectedError(code, true, LoginFailure(code));
  }
  // This opcode is a refusal only from the login server. From the game server it falls through to
  // DataError.
  if (opcode == Refusal::AccountBlocked && peer == Peer::LoginServer) {
    const int code = reader.D();
    throw LoginRejectedError(code, true, AccountKicked(code), /*banned=*/true);
  }
  if (opcode == Refusal::GameRefused || opcode == GameAuthResult) {
    // GameRefused carries just the code, while GameAuthResult puts a result before it, which
    // ReadGameAuthCode checks.
    const int code = opcode == Refusal::GameRefused ? reader.D() : ReadGameAuthCode(reader);
    throw LoginRejectedError(code, false, GameAuthFailure(code));
  }
  throw DataError(Concat("Unexpected handshake packet 0x", OpcodeText(opcode), "; expected 0x", OpcodeText(expected)));
}

// Pads to two digits, so 10 becomes "0A". The invariant culture keeps the text independent of the
// user's settings.
std::string OpcodeText(int opcode) { return Culture::Invariant().Number(opcode, "X2"); }

std::string GameAuthFailure(int code) {
  return L::Coded(GameAuthTexts, code, L::N("Игровой сервер отклонил вход, код "));
}

std::vector<GameServerEntry> ReadServerList(WireReader reader) {
  // The first byte is the number of servers and also sets the length of the second part. With zero
  // servers the marker must still follow.
  std::vector<GameServerEntry> servers(reader.C());
  reader.Skip(1);
  for (GameServerEntry& server : servers) server = ReadServer(reader);
  // The marker separates the two parts. A mismatch shows that the servers above were not read in
  // step with the packet.
  Demand(reader.H() == ServerListMarker, "ServerList trailer");
  for (std::size_t i = 0; i < servers.size(); ++i) {
    const int id = reader.C();
    const int characters = reader.C();
    // Counts are matched by id, not by position, so they may come in another order than the
    // servers. An id that no server has is ignored, and of repeated entries the last one counts.
    for (GameServerEntry& server : servers) {
      if (server.id == id) server.characterCount = characters;
    }
  }
  return servers;
}

}  // namespace orvessa
