/*
 * Checks the game's tables and logs errors at the place in the file where a value is wrong. The
 * free function CheckRows first checks the numbers of enumerations, then the raw rows with their
 * keys, amounts and rewards. CheckTables takes tables that are loaded already, for example by
 * ReadTables, initializes them all and then compares them with each other and with the texts.
 * TableCheck keeps the parsed files for both, so that an error in a loaded row can be traced back
 * to its row in the file.
 */
#include "tools/check/tables.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_kinds.h"
#include "tables/character.h"
#include "tables/game_config_manager.h"
#include "tables/key_rules.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/shop.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tables/table_data_manager.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"
#include "tools/check/source_code.h"
#include "ui/kit/rewards/reward_grid.h"

namespace {
// Rewards have two columns: the type of the item, and its amount.
constexpr std::pair<std::string_view, std::string_view> slotColumns[] = {
    {"RewardType", "RewardCount"}, {"RewardType", "RewardValue"},     {"PassRewardType", "PassRewardCount"},
    {"NormalType", "NormalValue"}, {"DropItemID_", "DropItemCount_"}, {"PassType", "PassValue"}};

std::string TablePath(std::string_view table) { return GetAssetPath(fmt::format("tables/{}", table)); }

// Whether a text is a word or a valid number. A number may have a point, a unit, or more numbers after a comma.
bool IsNumberOrWord(std::string_view text) {
  // `end` is where the digits, commas, points and spaces stop. "Gold" stops at 0 and is a word,
  // "1,5" never stops, and "12k" stops at its last character, so IsAmount decides. "12kg" fails
  // because two characters are left. An empty text passes.
  const size_t end = text.find_first_not_of("0123456789,. ");
  return end == 0 || end == std::string_view::npos || (end + 1 == text.size() && IsAmount(text));
}

bool IsMoney(CurrencyType type) {
  using enum CurrencyType;
  return type == InApp || type == Ad || type == Free ||
         (Function::IsGrantableCurrency(type) && Function::IsCountedCurrency(type));
}

// Members of a group are between two markers, such as "Ingd_Start" and "Ingd_End". If new members have numbers above
// the end marker, the game doesn't know their group.
template <NamedEnum E>
bool HasWrongEndMarkers(std::string_view table) {
  // Relies on the order of the entries: a start marker, its members, then the end marker. With a
  // start of 100, members 101 and 105 and an end of 104, `highest` is 105 at the end marker, so
  // 104 is reported.
  bool hasError = false;
  int64_t highest = 0;
  for (const auto& [name, number] : NamesOf(E{}).Entries()) {
    if (name.ends_with("_End") && number <= highest) {
      ReportErrorAtName(name, table, fmt::format("{} must have a higher number than {}", name, highest));
      hasError = true;
    }
    // A start marker resets the maximum, so that a group may have lower numbers than the group
    // before it.
    highest = name.ends_with("_Start") ? number : std::max(highest, number);
  }
  return hasError;
}
}  // namespace

bool IsAmount(std::string_view text) {
  // Removes at most one unit, a lowercase letter. "5k" becomes "5" and passes, while "k" becomes
  // empty and fails, as do "5K", "-5" and "1.5".
  if (!text.empty() && text.back() >= 'a' && text.back() <= 'z') text.remove_suffix(1);
  return !text.empty() && std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
}

TableCheck::TableCheck() {
  for (const TableKind& kind : TableKind::All()) files_[std::string(kind.name)] = DataFile::Load(TablePath(kind.name));
  files_["GameConfigManager"] = DataFile::Load(TablePath("GameConfigManager"));
}

// Returns null if the file, its root or the list is missing, so callers must check the result
// before they use it.
const DataNode* TableCheck::FindList(std::string_view table, std::string_view list) const {
  const auto file = files_.find(table);
  return file != files_.end() && file->second && file->second->Root() ? file->second->Root()->Find(list) : nullptr;
}

void TableCheck::ReportErrorAt(std::string_view table, std::string_view list, int index,
                               const std::string& message) const {
  const DataNode* place = FindList(table, list);
  if (!place) return LogError("{}:1: {}: {}", TablePath(table), list, message);
  if (index < 0) return place->ReportError(message);
  // `index` doesn't count rows that can't be read, because the game leaves them out.
  const auto kind = std::ranges::find(TableKind::All(), table, &TableKind::name);
  const auto field = std::ranges::find(kind->getDataType().fields, list, &DataType::Field::name);
  // A scratch table that only receives the rows, so that they are read as the type of this list,
  // and the same rows fail as in the game.
  const std::unique_ptr<ITable> emptyTable(kind->create());
  void* rows = static_cast<char*>(kind->getData(*emptyTable)) + field->offset;
  // The index goes down only after a row was read. With index 2 and an unreadable second row, the
  // rows 1 and 3 bring it to 0, and the error lands at row 4. If the rows run out first, the list
  // gets the error.
  for (const DataNode& row : *place)
    if (ReadData(field->type().append(rows), field->type().element(), row, DataSource::Asset) && index-- == 0)
      return row.ReportError(message);
  place->ReportError(message);
}

void TableCheck::CheckKeys(const KeyRule& rule) const {
  const DataNode* list = FindList(rule.table, rule.list);
  if (!list) return LogError("{}:1: has no list \"{}\"", TablePath(rule.table), rule.list);
  // A rule without keys only demands that the list exists. It may then be empty.
  if (rule.keys.empty()) return;
  if (list->CountChildren() == 0) return list->ReportError(fmt::format("\"{}\" has no rows", rule.list));
  const auto kind = std::ranges::find(TableKind::All(), rule.table, &TableKind::name);
  const auto field = std::ranges::find(kind->getDataType().fields, rule.list, &DataType::Field::name);
  const std::vector<DataType::Field>& columns = field->type().element().fields;
  // A misspelled column would give "0" for each row below and report them all as duplicates, so
  // the check of this list ends here.
  for (const std::string_view key : rule.keys)
    if (std::ranges::find(columns, key, &DataType::Field::name) == columns.end())
      return list->ReportError(fmt::format("there is no column \"{}\": correct src/tables/key_rules.cpp", key));
  std::map<std::string, std::map<int, const DataNode*>> groups;
  std::set<std::string> usedKeys;
  for (const DataNode& row : *list) {
    std::string group, last;
    // All keys but the last form the group, and the last one is the number within it. The values
    // 1, 2 and 3 give the group "1 2 " and the number "3". The space at the end separates the
    // values, so that 1 and 12 differ from 11 and 2, and it also fits the message about gaps. A
    // missing value counts as "0".
    for (const std::string_view key : rule.keys) {
      group += last.empty() ? "" : last + " ";
      last = GetText(row, key);
      if (last.empty()) last = "0";
    }
    if (!usedKeys.insert(group + last).second)
      row.ReportError(fmt::format("{} {} exists already", rule.keys.back(), group + last));
    // A negative `first` means that the numbers needn't be consecutive. The map sorts them, so the
    // order of rows in the file doesn't matter, and of duplicates it keeps the first row.
    if (rule.first >= 0) groups[group].emplace(std::atoi(last.c_str()), &row);
  }
  for (const auto& [group, rows] : groups) {
    // With `first` 1 and the numbers 1, 2 and 4, `next` is 3 when 4 comes. The comparison has
    // already raised it to 4, so the message subtracts one again. The loop stops at the first gap,
    // because the rows after it would be reported too.
    int next = rule.first;
    for (const auto& [number, row] : rows)
      if (number != next++) {
        row->ReportError(fmt::format("{} {}has gaps: {} is missing before {}", rule.keys.back(),
                                     group.empty() ? "" : "of " + group, next - 1, number));
        break;
      }
  }
}

// `number` is the text of the amount column, which holds the number of the hero or relic for these
// types. Types that are neither pass without an error.
void TableCheck::CheckHeroOrRelic(const DataNode& row, CurrencyType type, std::string_view number) const {
  const bool isHero = type == CurrencyType::Hero || Function::IsHeroCard(type),
             isRelic = type == CurrencyType::Relic || Function::IsRelicCard(type);
  if (isHero && NamesOf(CharacterType{}).FindName(std::atoi(std::string(number).c_str())).empty())
    row.ReportError(fmt::format("{}: there is no hero {}: their numbers are in src/foundation/ids/character_type.h",
                                Name(type), number));
  const DataNode* relics = isRelic ? FindList("Table_Relic", "RelicInfo") : nullptr;
  if (!relics) return;
  // Compares texts and not numbers, so "07" doesn't match the ID "7".
  for (const DataNode& relic : *relics)
    if (GetText(relic, "ID") == number) return;
  row.ReportError(fmt::format("{}: there is no relic {}: Table_Relic has them by their \"ID\"", Name(type), number));
}

void TableCheck::CheckAmounts(const DataNode& row) const {
  // These rows are exceptions. A recipe goal may have a GoalCount that is no whole number, and so
  // may the PriceValue of something sold with InApp.
  const bool isRecipe = GetText(row, "AchieveCategory") == "FoodRecipe", isSold = GetText(row, "PriceType") == "InApp",
             isExchange = row.Find("Page");  // the player chooses the hero of an exchange
  static const std::set<std::string_view> amounts{
      "GoalCount",   "Cost",        "CurrencyValue", "NeedStoneCount", "PriceValue", "Goblin_Min", "Goblin_Max",
      "MidBoss_Min", "MidBoss_Max", "LastBoss_Min",  "LastBoss_Max",   "Stone_Min",  "Stone_Max"};
  std::set<std::pair<std::string_view, std::string_view>> usedItems;
  for (const DataNode& member : row) {
    const bool isAmount = member.IsText() && amounts.contains(member.key) && !(isRecipe && member.key == "GoalCount") &&
                          !(isSold && member.key == "PriceValue");
    if (isAmount && !IsAmount(member.text))
      row.ReportError(fmt::format("{} \"{}\" is no whole number", member.key, member.text));
    if (member.kind == DataNode::Kind::Number) {
      // std::atoi drops a fraction, so an amount below 1 counts as 0 and is reported.
      const int number = std::atoi(std::string(member.text).c_str());
      const bool isReward = member.key.starts_with("RewardCount") || member.key.starts_with("RewardValue") ||
                            member.key == "RewardAmount";
      if (isReward && number <= 0)
        member.ReportError(fmt::format("\"{}\" is {}: it gives nothing", member.key, member.text));
    }
    // Tries each member and not only the reward columns, so a currency is noticed in whatever
    // column it stands. It stays empty for texts that are no currency. FoodID is left out below
    // because it says which dish the row describes.
    const auto currency = Parse<CurrencyType>(member.text);
    const bool isFood = member.key == "FoodID";
    if (currency && !isFood && Function::IsGrantableCurrency(*currency) && !UIItem_RewardGrid::CanShow(*currency))
      row.ReportError(
          fmt::format("{} has no cell in UIItem_RewardGrid, so players wouldn't see this reward", member.text));
    if (member.key == "PriceType" && currency && !IsMoney(*currency))
      row.ReportError(fmt::format("nobody can pay with {}", member.text));
    if (member.IsText() && !IsNumberOrWord(member.text))
      row.ReportError(fmt::format("{} \"{}\" begins like a number, but is none", member.key, member.text));
    // These two are collected over all pairs of columns and judged after the loop, because
    // RewardType is in two pairs and a row may have the amount of either one.
    bool isSlot = false, hasAmount = false;
    for (const auto& [type, count] : slotColumns) {
      // Allows at most two characters after the column's name. "RewardType2" gives the slot "2"
      // and looks for "RewardCount2" or "RewardValue2", while a longer name such as
      // "RewardTypeName" is another column.
      if (!member.key.starts_with(type) || member.text == "None" || member.key.size() > type.size() + 2) continue;
      const auto item = currency;
      const std::string slot(member.key.substr(type.size()));
      const DataNode* amount = row.Find(std::string(count) + slot);
      isSlot |= !slot.empty();
      // Must come before the item is added to `usedItems`. Otherwise a RewardType with only a
      // RewardValue would be added for the RewardCount pair first, and then be reported as given
      // twice.
      if (!amount) continue;
      hasAmount = true;
      if (amount->IsText() && !IsAmount(amount->text))
        row.ReportError(fmt::format("{}{} \"{}\" is no whole number", count, slot, amount->text));
      // True for amounts that consist only of zeros, such as "0" or "00", but not for "10".
      if (item && *item != CurrencyType::None && amount->text.find_first_not_of('0') == std::string_view::npos)
        row.ReportError(fmt::format("{}{} is {}: it gives nothing", count, slot, amount->text));
      if (!usedItems.emplace(type, member.text).second) row.ReportError(fmt::format("{} is given twice", member.text));
      if (item && !isExchange) CheckHeroOrRelic(row, *item, amount->text);
      const bool isOffer = slot.empty();  // shop.cpp checks what the shop's offers give
      if (!isOffer && item && *item != CurrencyType::Hero_Card_Count && !Function::IsGrantableCurrency(*item))
        row.ReportError(fmt::format("{} is nothing that a player can own", member.text));
    }
    // Only numbered slots need an amount. A type column without a suffix may stand alone.
    if (isSlot && !hasAmount) row.ReportError(fmt::format("{} has no amount: how many {}?", member.key, member.text));
  }
}

void TableCheck::CheckRows() {
  for (const KeyRule& rule : KeyRule::All()) CheckKeys(rule);
  // A lambda can't name itself, so it gets itself as the first argument. It checks each map at any
  // depth, which covers rewards that are nested in a row.
  const auto walk = [this](const auto& self, const DataNode& node) -> void {
    if (node.IsMap()) CheckAmounts(node);
    for (const DataNode& child : node) self(self, child);
  };
  for (const auto& [name, file] : files_)
    if (file && file->Root())
      for (const DataNode& list : *file->Root()) {
        // Makes sure that a new list can't go without a rule: each list of a file whose name
        // begins with "Table_" needs one, even if the rule has no keys. GameConfigManager needs
        // none, but its values are still checked.
        const auto isRuleOfList = [&](const KeyRule& rule) { return rule.table == name && rule.list == list.key; };
        const bool isOther = !name.starts_with("Table_") || name == "Table_Language";  // texts.cpp checks its keys
        if (!isOther && std::ranges::none_of(KeyRule::All(), isRuleOfList))
          list.ReportError("add the keys of this list to src/tables/key_rules.cpp");
        if (name != "Table_Language") walk(walk, list);
      }
}

// Checks that the texts of new rows exist. The function CheckTexts in texts.cpp checks the texts of screens.
void TableCheck::CheckTexts() {
  std::set<std::string> missingTexts;  // so that each one is reported only once
  // `keysOf` returns the texts that a row needs. The index counts the loaded rows, as
  // ReportErrorAt expects, so it must go up for each row, even if nothing is missing.
  const auto checkTexts = [&](std::string_view table, std::string_view list, const auto& rows, auto keysOf) {
    int index = 0;
    for (const auto& row : rows) {
      for (const std::string& key : keysOf(row))
        if (!Table_Language::Instance()->HasLanguage(key) && missingTexts.insert(key).second)
          ReportError(table, list, index, "the text {} is missing", key);
      ++index;
    }
  };
  using Keys = std::vector<std::string>;
  checkTexts("Table_Character", "CharacterData", Table_Character::Instance()->CharacterData,
             [](const CharacterData& hero) {
               const int number = int(hero.CharacterType);
               return Keys{fmt::format("Character_Name_{}", number), fmt::format("Character_Desc_{}", number),
                           fmt::format("Character_Comment_{}", number)};
             });
  checkTexts("Table_Skill", "SkillData", Table_Skill::Instance()->SkillData, [](const SkillData& skill) {
    // The step is padded to two digits: hero 3 with step 5 needs "Skill_Name_3_05" and
    // "Skill_Desc_3_05".
    const std::string skillKey = fmt::format("{}_{:02}", int(skill.CharacterType), skill.Step);
    return Keys{"Skill_Name_" + skillKey, "Skill_Desc_" + skillKey};
  });
  checkTexts("Table_Relic", "RelicInfo", Table_Relic::Instance()->RelicInfo, [](const TableRelicItemData& relic) {
    return Keys{fmt::format("Relic_{}_Name", relic.RealID), fmt::format("Relic_{}_Desc", relic.RealID),
                "RelicAbility_" + Name(relic.DefaultAbility), "Awake_" + Name(relic.Ability)};
  });
  checkTexts("Table_Food", "FoodData", Table_Food::Instance()->FoodData, [](const TableFoodData& food) {
    return Keys{"Name_" + Name(food.FoodID), "Desc_" + Name(food.FoodID), "CurrencyName_" + Name(food.ReqType),
                "CurrencyDesc_" + Name(food.ReqType)};
  });
  checkTexts("Table_InGameStage", "StageInfo", Table_InGameStage::Instance()->StageInfo,
             [](const InGameStageInfoData& stage) {
               // Stages of other types share one title per type. A normal stage 2 of chapter 1
               // needs "StageName_Normal_01_02" and "ChapterName_Normal_01". All stages of a
               // chapter ask for the same chapter name, but `missingTexts` lets it be reported
               // once.
               if (stage.Type != StageType::Normal) return Keys{"Title_" + Name(stage.Type)};
               return Keys{fmt::format("StageName_Normal_{:02}_{:02}", stage.Chapter, stage.StageNo),
                           fmt::format("ChapterName_Normal_{:02}", stage.Chapter)};
             });
  const Table_Achievement& achievements = *Table_Achievement::Instance();
  for (const auto& [list, rows] :
       {std::pair{"Common", &achievements.Common}, std::pair{"Chapter", &achievements.Chapter},
        std::pair{"Stage", &achievements.Stage}})
    checkTexts("Table_Achievement", list, *rows,
               [](const TableAchievementData& row) { return Keys{"Title_Achievement_" + Name(row.AchieveCategory)}; });
  checkTexts("Table_Quest", "DailyQuest", Table_Quest::Instance()->DailyQuest,
             [](const TableDailyQuestData& quest) { return Keys{"Title_DailyQuest_" + Name(quest.QuestType)}; });
  checkTexts("Table_Tips", "Tips", Table_Tips::Instance()->Tips,
             [](const TableTipData& tip) { return Keys{tip.Text}; });
  checkTexts("Table_Shop", "ShopPackageData", Table_Shop::Instance()->ShopPackageData,
             [](const TableShopPackageData& offer) {
               // The order matters: an offer with a hero has the common title, whatever its
               // product is. Offers without a product need no title here.
               if (offer.RewardDictionary.Find(CurrencyType::Hero)) return Keys{"Title_Package_AllInOne"};
               const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(offer.ShopID);
               if (product == InAppProduct::None) return Keys{};
               return Keys{"Title_" + Name(product)};
             });
  const Table_Profile& profile = *Table_Profile::Instance();
  for (const auto& [list, rows] : {std::pair{"Frame", &profile.Frame}, std::pair{"Name", &profile.Name}})
    checkTexts("Table_Profile", list, *rows,
               [](const TableProfileDecorateData& row) { return Keys{"Desc_" + row.ProfileID}; });
}

// The name of a dish is a part of four texts, and its description of two. Checks that they are the same everywhere.
void TableCheck::CheckDishTexts() {
  // Each pair has the start of a key and the start of the key whose text it must contain.
  // "CurrencyName_Recipe_Soup" would be compared with "Name_Food_Soup", so it may say more than
  // the name of the dish, but must include it exactly, in each language.
  constexpr std::pair<std::string_view, std::string_view> copies[] = {{"CurrencyName_Food_", "Name_Food_"},
                                                                      {"CurrencyName_Recipe_", "Name_Food_"},
                                                                      {"CurrencyDesc_Recipe_", "Name_Food_"},
                                                                      {"CurrencyDesc_Food_", "Desc_Food_"}};
  const Table_Language& texts = *Table_Language::Instance();
  const auto checkRow = [&](const LanguageCommon& row, const auto& reportError) {
    for (const auto& [prefix, menuPrefix] : copies) {
      if (!row.Key.starts_with(prefix)) continue;
      const std::string menuKey = std::string(menuPrefix) + row.Key.substr(prefix.size());
      if (!texts.HasLanguage(menuKey)) continue;  // CheckTexts reports this
      for (const LanguageType language : enumValues<LanguageType>) {
        const std::string &text = row.GetLanguage(language), &menuText = texts.GetLanguage(menuKey, language);
        if (text.find(menuText) == std::string::npos)
          reportError(
              fmt::format("{}: \"{}\" should contain \"{}\", the text of {}", row.Key, text, menuText, menuKey));
      }
    }
  };
  ForEachRow("Table_Language", "Currency", texts.Currency, checkRow);
  ForEachRow("Table_Language", "CurrencyDesc", texts.CurrencyDesc, checkRow);
}

Tables ReadTables() {
  // The result has the order of TableKind::All(), and the loops here and in CheckTables rely on it
  // when they use one index for both.
  Tables tables = TableDataManager::ReadFolder(TableFolder());
  for (size_t i = 0; i < tables.size(); ++i) {  // checks only the first list, because the other lists depend on it
    const TableKind& kind = TableKind::All()[i];
    const DataType::Field& list = kind.getDataType().fields.front();
    // The field's offset leads to the list inside the table, whose class isn't known here. The
    // file is only loaded again if the list is empty, to find the place for the error: the list if
    // it exists, otherwise the root.
    if (list.type().count(static_cast<char*>(kind.getData(*tables[i])) + list.offset) > 0) continue;
    const auto file = DataFile::Load(TablePath(kind.name));
    const DataNode* root = file ? file->Root() : nullptr;
    const DataNode* place = root ? root->Find(list.name) : nullptr;
    if (root) (place ? place : root)->ReportError(fmt::format("the list \"{}\" has no rows", list.name));
  }
  GameConfigManager config;
  if (const auto file = DataFile::Load(TablePath("GameConfigManager")); file && file->Root())
    Read(config, *file->Root());
  return tables;
}

void CheckTablesOfReleasedGame(const std::string& releasedTables) {
  CheckPlaceholders(releasedTables);
  CheckRemovedTexts(releasedTables);
  // The two checks above get the folder as an argument, but ReadTables takes it from
  // TableFolder(), so it is switched for this part. It must be set back at the end, or later calls
  // would read the released tables instead of the current ones.
  const std::string previousFolder = std::exchange(TableFolder(), releasedTables);
  const Tables tables = ReadTables();
  for (const auto& table : tables) table->Initialize();
  TableCheck().CheckSkills(true);
  TableFolder() = previousFolder;
}

void CheckRows() {
  // Both are evaluated before the return, so that errors in both enumerations appear in one run.
  const bool hasCurrencyError = HasWrongEndMarkers<CurrencyType>("Table_Food"),
             hasAbilityError = HasWrongEndMarkers<UpgradeAbilityType>("Table_Relic");
  if (hasCurrencyError || hasAbilityError) return;  // other errors may only be a result of these
  TableCheck check;
  check.CheckRows();
  check.CheckUnits();
}

void CheckTables(const Tables& tables) {
  TableCheck check;
  // All tables must be initialized before the first check, because the checks look up other tables
  // through Instance(). `location` lives for one step of the loop, so it names the table that is
  // being initialized.
  for (size_t i = 0; i < tables.size(); ++i) {
    const ErrorLocation location(TablePath(TableKind::All()[i].name), 1);
    tables[i]->Initialize();
  }
  check.CheckBattles();
  check.CheckHeroes();
  check.CheckProgress();
  check.CheckGoals();
  check.CheckCosmetics();
  check.CheckSkills();
  check.CheckFacilities();
  check.CheckFood();
  check.CheckShop();
  check.CheckPackages();
  check.CheckOffers();
  check.CheckPrices();
  check.CheckDropRates();
  check.CheckDungeons();
  check.CheckRelics();
  // Runs together with CheckDishTexts, which skips dishes without a text because CheckTexts
  // reports those.
  check.CheckTexts();
  check.CheckDishTexts();
  CheckTuning();
}
