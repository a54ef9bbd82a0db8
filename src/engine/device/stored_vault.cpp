/*
 * Keeps accounts and their passwords as one secret text, which the derived class loads and stores.
 * Each operation opens the whole text into a Book, and those that change something write the whole
 * Book back. Apart from Snapshot, which turns load errors into a status, the methods let them
 * pass, so a vault that cannot be read is not overwritten by a save.
 */
#include "engine/device/stored_vault.h"

#include <algorithm>

#include "runtime/json.h"
#include "runtime/numbers.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

struct Character {
  std::int32_t world = 0, objectId = 0, slot = 0, level = 0;
  std::string name;
  std::int32_t classId = 0;
};
// These names are part of the stored format: after renaming one, vaults written earlier would no
// longer match.
void Fields(auto& json, Character& character) {
  json("world", character.world);
  json("objectId", character.objectId);
  json("slot", character.slot);
  json("level", character.level);
  json("name", character.name);
  json("classId", character.classId);
}

struct CharacterList {
  std::vector<Character> characters;
};
void Fields(auto& json, CharacterList& list) { json("characters", list.characters); }

struct Account {
  std::string id, endpoint, login;
  std::vector<Character> characters;
};
void Fields(auto& json, Account& account) {
  json("id", account.id);
  json("endpoint", account.endpoint);
  json("login", account.login);
  json("characters", account.characters);
}

struct Listing {
  std::string status;
  std::vector<Account> accounts;
};
void Fields(auto& json, Listing& listing) {
  json("status", listing.status);
  json("accounts", listing.accounts);
}

}  // namespace

// Stored as the accounts in JSON on one line, followed by each one's password as "LENGTH:TEXT". So no password ever
// passes through the JSON reader or writer, whose buffers nobody wipes.
struct StoredVault::Book {
  std::vector<Account> accounts;
  // Runs parallel to `accounts`: the password at an index belongs to the account there, so both
  // lists must grow and shrink together.
  std::vector<Secret> passwords;

  // Gives the number of accounts when the id is unknown; callers must check for that before
  // indexing.
  std::size_t IndexOf(const std::string& id) const {
    return std::size_t(std::ranges::find(accounts, id, &Account::id) - accounts.begin());
  }
};

StoredVault::Book StoredVault::Open() {
  const Secret stored = Load();
  if (stored.IsEmpty()) return {};
  std::string_view rest = stored.View();
  // Cuts `length` characters off the front and skips `gap` more for the separator. A separator
  // that was not found gives npos as length, which ends in the same error as a text that is too
  // short.
  const auto take = [&](std::size_t length, std::size_t gap) {
    if (length > rest.size()) throw DataError("The vault is cut off");
    const std::string_view piece = rest.substr(0, length);
    rest.remove_prefix(length + gap);
    return piece;
  };
  Book book{.accounts = FromJson<Listing>(take(rest.find('\n'), 1)).accounts};
  // After the JSON line, "5:hello0:" yields the passwords "hello" and "" for two accounts.
  // Passwords may contain colons or newlines, because they are cut by length.
  for (std::size_t i = 0; i < book.accounts.size(); ++i) {
    const std::optional<std::uint32_t> length = ParseDigits<std::uint32_t>(take(rest.find(':'), 1));
    // An unreadable length becomes 4294967295, which is meant to exceed the rest and so raise the
    // error.
    book.passwords.emplace_back(take(length.value_or(~0u), 0));
  }
  return book;
}

void StoredVault::Save(const Book& book) {
  // Room for the 20 digits of the largest 64-bit size and the colon. A password of 5 characters
  // reserves 26 and uses 7.
  constexpr std::size_t LongestPrefix = 21;
  std::string text = ToJson(Listing{.accounts = book.accounts}) + '\n';
  std::size_t size = text.size();
  for (const Secret& password : book.passwords) size += LongestPrefix + password.View().size();
  text.reserve(size);  // growing would leave copies behind
  for (const Secret& password : book.passwords) {
    text.append(std::to_string(password.View().size())).append(":").append(password.View());
  }
  Store(Secret::Take(text));
}

// The listing holds no passwords. KeyLostError must be caught first, because it is a DataError
// too.
std::string StoredVault::Snapshot() {
  try {
    return ToJson(Listing{"ready", Open().accounts});
  } catch (const KeyLostError&) {
    return ToJson(Listing{"key_missing"});
  } catch (const DataError&) {
    return ToJson(Listing{"damaged"});
  }
}

// The endpoint must match as well, so a password is not handed out for another server than the one
// it was saved with.
Secret StoredVault::Password(const std::string& id, const std::string& endpoint) {
  Book book = Open();
  const std::size_t index = book.IndexOf(id);
  if (index == book.accounts.size() || book.accounts[index].endpoint != endpoint) return {};
  return std::move(book.passwords[index]);
}

std::string StoredVault::SaveVerified(const std::string& endpoint, const std::string& user, Secret password) {
  Book book = Open();
  auto account = std::ranges::find_if(
      book.accounts, [&](const Account& known) { return known.endpoint == endpoint && known.login == user; });
  if (account == book.accounts.end()) {
    // Inserting may move the accounts, hence the new iterator. The account and its blank password
    // both go to the end, which keeps the lists in step.
    account = book.accounts.insert(account, {NewId(), endpoint, user});
    book.passwords.emplace_back();
  }
  // A known account keeps its id and characters; only its password is replaced.
  book.passwords[book.IndexOf(account->id)] = std::move(password);
  Save(book);
  return account->id;
}

bool StoredVault::SaveCharacters(const std::string& id, int world, const std::string& json) {
  Book book = Open();
  const std::size_t index = book.IndexOf(id);
  if (index == book.accounts.size()) return false;
  std::vector<Character>& characters = book.accounts[index].characters;
  // Replaces this world's characters and keeps those of other worlds, so an empty list clears the
  // world. If the JSON cannot be read, the exception leaves before Save and the stored text stays
  // as it was.
  std::erase_if(characters, [&](const Character& character) { return character.world == world; });
  for (const Character& character : FromJson<CharacterList>(json).characters) {
    // The argument overrides whatever world the JSON names; otherwise the next call for this world
    // might not find the entry to replace it.
    characters.emplace_back(character).world = world;
  }
  Save(book);
  return true;
}

void StoredVault::Delete(const std::string& id) {
  Book book = Open();
  const std::size_t index = book.IndexOf(id);
  // An unknown id returns without writing anything.
  if (index == book.accounts.size()) return;
  book.accounts.erase(book.accounts.begin() + std::ptrdiff_t(index));
  book.passwords.erase(book.passwords.begin() + std::ptrdiff_t(index));
  Save(book);
}

}  // namespace engine
