#include "tools/server/operator_checks.h"

#include <fmt/format.h>

#include <filesystem>
#include <map>
#include <memory>
#include <sstream>
#include <stdexcept>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/mail_records.h"
#include "tables/shop.h"

namespace {
// Refuses rows for which the condition is true. The condition calls the new row NEW. As in all SQL texts, each ' in the
// reason must be doubled.
void RefuseRows(Database& database, const std::string& table, const std::string& column, const std::string& condition,
                const std::string& reason) {
  for (const std::string& event : {std::string("INSERT"), "UPDATE OF " + column})
    database.Run(
        fmt::format("CREATE TEMP TRIGGER \"{0}.{1} {2}\" BEFORE {2} ON {0} WHEN {3} "
                    "BEGIN SELECT RAISE(ABORT, '{0}.{1}: {4}'); END",
                    table, column, event, condition, reason));
}

// Refuses rows with a player who doesn't exist, for example because they contain his ID instead of his key.
void AddPlayerChecks(Database& database) {
  const struct {
    const char *table, *column;
    bool canBeEmpty;
  } playerColumns[] = {{"mails", "player", true},
                       {"orders", "player", false},
                       {"players", "switchTo", true},
                       {"accounts", "player", false}};
  for (const auto& [table, column, canBeEmpty] : playerColumns)
    RefuseRows(database, table, column,
               fmt::format("{1} NOT EXISTS (SELECT 1 FROM players WHERE key = NEW.{0})", column,
                           canBeEmpty ? fmt::format("NEW.{} IS NOT '' AND", column) : ""),
               "there is no such player. Write (SELECT key FROM players WHERE id = ''...''), with the ID that his game "
               "shows.");
}

// Returns null if the table is missing. Reads each file only once, because one SQL statement can write thousands of
// mails, and each of them is checked.
const DataFile* GetTable(const std::string& name) {
  static std::map<std::string, std::unique_ptr<DataFile>> tables;
  const auto [table, isNew] = tables.try_emplace(name);
  const std::string path = AssetPath("tables/" + name + ".json");
  if (isNew && std::filesystem::exists(path)) table->second = DataFile::Load(path);
  return table->second.get();
}

// Whether this list in the table's file has a row with this value. If the table is missing, returns true: backups and
// mails must also work without assets/.
bool HasRow(const std::string& table, const char* list, const char* column, const std::string& value) {
  const DataFile* file = GetTable(table);
  const DataNode* rows = file && file->Root() ? file->Root()->Find(list) : nullptr;
  if (!rows) return true;
  for (const DataNode& row : *rows)
    if (const DataNode* node = row.Find(column); node && node->text == value) return true;
  return false;
}

// Whether the item locks the player as a cheater, or lifts the lock.
bool IsCheaterMark(const MailRewardItemInfo& item) {
  return item.RewardType == MailItemType::ShopProduct && item.RewardNo == int(InAppProduct::None);
}

// Returns why a player wouldn't get this item, or "".
std::string FindErrorInItem(const MailRewardItemInfo& item, bool isDirectReward) {
  const auto& [type, id, amount] = item;
  if (IsCheaterMark(item))
    return isDirectReward && (amount == 0 || amount == 1)
               ? ""
               : "To lock a player, set gift to 1, and write only the item '4 -1 1'. '4 -1 0' lifts the lock";
  if (amount < 1) return "The amount must be at least 1";
  const auto isIn = [id](const EnumNames& names) { return !names.FindName(id).empty(); };
  const auto require = [](bool exists, const char* kind, const char* file) {
    return exists ? "" : fmt::format("There is no such {}: see {}", kind, file);
  };
  const char* profileTable = "assets/tables/Table_Profile.json";
  switch (type) {
    case MailItemType::Currency:
      if (id == int(CurrencyType::ProfileFrame))
        return require(HasRow("Table_Profile", "Frame", "Index", std::to_string(amount)), "frame", profileTable);
      if (id == int(CurrencyType::ProfileNameEffect))
        return require(HasRow("Table_Profile", "Name", "Index", std::to_string(amount)), "name effect", profileTable);
      if (Function::IsHero(CurrencyType(id)) || Function::IsRelic(CurrencyType(id)))
        return "Write a hero as \"2 ID AMOUNT\", and a relic as \"3 ID AMOUNT\"";
      if (isIn(NamesOf(CurrencyType())) && !Function::IsGrantableCurrency(CurrencyType(id)))
        return fmt::format("Players can't own {}", Name(CurrencyType(id)));
      return require(isIn(NamesOf(CurrencyType())), "currency", "src/foundation/ids/currency_type.h");
    case MailItemType::Hero:
      return require(isIn(NamesOf(CharacterType())) && id != int(CharacterType::None), "hero",
                     "src/foundation/ids/character_type.h");
    case MailItemType::Relic:
      return require(HasRow("Table_Relic", "RelicInfo", "ID", std::to_string(id)), "relic",
                     "assets/tables/Table_Relic.json");
    case MailItemType::ShopProduct:
      return require(HasRow("Table_Shop", "ShopKeyData", "Key", Name(InAppProduct(id))), "product",
                     "src/tables/shop.h");
    case MailItemType::Rift: return id == 1 || id == 2 ? "" : "The second number must be 1, or 2 with rewards";
  }
  return "The first number must be a type from 1 to 5";
}

// The text begins with isGift and isForAllPlayers, each as 1 or 0. The column "items" follows.
void CheckMail(const std::string& flagsAndItems) {
  std::istringstream text(flagsAndItems);
  bool isGift = false, isForAllPlayers = false;
  text >> isGift >> isForAllPlayers;
  std::vector<MailRewardItemInfo> items;
  for (std::string item; std::getline(text, item, ',');) {
    std::istringstream numbers(item);
    int type = 0, id = 0, amount = 0;
    if (!(numbers >> type >> id >> amount)) continue;  // empty, or a text that GameServer refuses
    items.push_back({MailItemType(type), id, amount});
  }
  if (isGift && items.empty())
    throw std::runtime_error("If gift is 1, the player gets only the item, without a mail. So it needs an item.");
  const bool isDirectReward = isGift && items.size() == 1;
  for (const MailRewardItemInfo& item : items)
    if (const std::string error = FindErrorInItem(item, isDirectReward); !error.empty())
      throw std::runtime_error(fmt::format(
          "No player would get the item \"{} {} {}\". {}. tools/server/game_server.cpp explains the numbers.",
          int(item.RewardType), item.RewardNo, item.RewardAmount, error));
  if (isForAllPlayers && isDirectReward && IsCheaterMark(items[0]))
    throw std::runtime_error(
        fmt::format("This would {}. Name one in the column \"player\".",
                    items[0].RewardAmount == 1 ? "lock all players out of the game" : "free all locked players"));
}

// The text contains the item that the order removes, such as "1 2 100".
void CheckRemoval(const std::string& text) {
  std::istringstream numbers(text);
  int type = 0, id = 0, amount = 0;
  if (!(numbers >> type >> id >> amount)) return;  // GameServer refuses this text
  const auto isCurrency = [&](CurrencyType currency) {
    return MailItemType(type) == MailItemType::Currency && id == int(currency);
  };
  if (isCurrency(CurrencyType::RiftPoint) && amount > 0) return;  // only orders can contain rift points, no mails
  const auto findError = [&]() -> std::string {
    using enum CurrencyType;
    if (MailItemType(type) == MailItemType::Rift || isCurrency(ProfileFrame) || isCurrency(ProfileNameEffect) ||
        isCurrency(Exp))
      return "Orders can't remove ranks, frames, name effects or experience";
    if (isCurrency(HeroStone)) return "Hero stones have an element. Write an itemNo from 30 to 34";
    if (MailItemType(type) == MailItemType::ShopProduct && Name(InAppProduct(id)).starts_with("Shop_Crystal"))
      return "To remove crystals, write itemType 1, itemNo 10, and the number of crystals as the amount";
    constexpr bool isDirectReward = false;
    return FindErrorInItem({MailItemType(type), id, amount}, isDirectReward);
  };
  const std::string error = findError();
  if (!error.empty()) throw std::runtime_error(fmt::format("This order would remove nothing. {}.", error));
}
}  // namespace

void AddOperatorChecks(Database& database) {
  AddPlayerChecks(database);
  // Smaller numbers aren't valid times. Except for 0, GameServer refuses them.
  RefuseRows(database, "mails", "until", "NEW.until BETWEEN 1000000000 AND unixepoch()",
             "this time is over, so no player would get the mail. To withdraw a mail, write 0.");
  RefuseRows(database, "versions", "needUpdate", "NEW.needUpdate NOT IN (0, 1, 2)",
             "write 1 if players must update this version, 2 if they may, and otherwise 0.");
  RefuseRows(database, "switches", "name",
             "NEW.name NOT IN ('BigQLog', 'SaveData', 'SaveDataAuto', 'UseFacebookLogin', 'UseGoogleLogin2')",
             "games have no such feature flag. tools/server/game_server.cpp lists them.");
  RefuseRows(database, "switches", "value", "typeof(NEW.value) <> 'integer'", "write a whole number.");
  database.AddCheck("CheckRemoval", CheckRemoval);
  for (const char* event : {"INSERT", "UPDATE OF itemType, itemNo, amount"})
    database.Run(
        fmt::format("CREATE TEMP TRIGGER \"order {0}\" BEFORE {0} ON orders "
                    "BEGIN SELECT CheckRemoval(NEW.itemType || ' ' || NEW.itemNo || ' ' || NEW.amount); END",
                    event));
  database.AddCheck("CheckMail", CheckMail);
  for (const char* event : {"INSERT", "UPDATE OF items, gift, player"})
    database.Run(
        fmt::format("CREATE TEMP TRIGGER \"mail {0}\" BEFORE {0} ON mails "
                    "BEGIN SELECT CheckMail((NEW.gift = 1) || ' ' || (NEW.player = '') || ' ' || NEW.items); END",
                    event));
}
