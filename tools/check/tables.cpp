#include "tools/check/tables.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "foundation/values/money.h"
#include "playerdata/owned/resource_manager.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/monster.h"
#include "tables/profile.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/shop.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tables/table_data_manager.h"
#include "tables/talent.h"
#include "tools/check/check.h"
#include "tools/check/places.h"
#include "tools/check/sources.h"
#include "ui/kit/rewards/reward_grid.h"

// What tells the rows of a list apart: nothing, where the same may stand there twice, or none at all. Where `first` is
// set, the last of the keys counts on from there without gaps.
struct KeyRule {
  std::string_view table, list;
  std::vector<std::string_view> keys;
  int first = -1;
};

namespace {
const KeyRule kKeys[] = {
    {"Table_InGameStage", "StageInfo", {"Chapter", "StageNo"}, 1},
    {"Table_InGameStage", "StageDropInfo", {"Stage"}, 1},
    {"Table_InGameStage", "StageRiftStoneDropInfo", {"Stage"}, 1},
    {"Table_InGameStage", "StageExpInfo", {"Level"}, 0},
    {"Table_Monster", "MonsterData", {"Chapter", "Stage", "No"}},
    {"Table_Character", "CharacterData", {"CharacterType"}},
    {"Table_Character", "CharacterUpgradeData", {"Tier", "Level"}, 1},
    {"Table_Character", "CharacterUpgradeDamageData", {"Tier"}},
    {"Table_Character", "CharacterInfusionData", {"Tier"}},
    {"Table_Character", "CharacterAwakeData", {"Tier", "Level"}, 0},
    {"Table_Character", "CharacterAwakeAbilityData", {"CharacterType", "Lv"}, 1},
    {"Table_Skill", "SkillData", {"CharacterType", "Step"}, 1},
    {"Table_Skill", "PassiveSkillData", {"SkillName"}},
    {"Table_Skill", "HiddenBox", {"ID"}},
    {"Table_Dungeon", "DungeonData_Gold", {"Level"}, 1},
    {"Table_Dungeon", "DungeonData_Ingredient", {"Level"}, 1},
    {"Table_Dungeon", "DungeonData_Stone", {"Level"}, 1},
    {"Table_Dungeon", "DungeonData_Rift", {"Level"}, 1},
    {"Table_Dungeon", "DungeonData_InfinityTower", {"Level"}, 1},
    {"Table_Dungeon", "DungeonData_Variable", {"Variable"}},
    {"Table_Dungeon", "DungeonData_Tower", {"Stage"}, 1},
    {"Table_Dungeon", "DungeonData_TowerReward", {"No"}, 1},
    {"Table_Talent", "TalentData", {"Level"}, 0},
    {"Table_Talent", "TalentRewardData", {"Step"}, 1},
    {"Table_EarningGold", "InGameBattle_Gold", {"ChapterNo", "StageNo"}, 1},
    {"Table_Food", "FoodData", {"FoodID"}},
    {"Table_Food", "FoodData", {"ReqType"}},
    {"Table_Food", "IngredientData", {"IngredientID"}},
    {"Table_Restaurant", "Restaurant_FirePit", {"Chapter", "FacilityNo", "Lv"}, 1},
    {"Table_Restaurant", "Restaurant_Table", {"Chapter", "FacilityNo", "Lv"}, 1},
    {"Table_Level", "Level", {"Level"}, 1},
    {"Table_Level", "LevelReward", {"Level"}, 1},
    {"Table_Quest", "DailyAttendance", {"Day"}, 1},
    {"Table_Quest", "DailyQuest", {"QuestID"}},
    {"Table_Quest", "DailyQuest_Reward", {"PointCount"}},
    {"Table_Achievement", "Common", {"No", "AchieveCategory", "Step"}, 1},
    {"Table_Achievement", "Chapter", {"No", "AchieveCategory", "Step"}, 1},
    {"Table_Achievement", "ChapterReward", {"No", "Step"}, 1},
    {"Table_Achievement", "Stage", {"No", "AchieveCategory", "Step"}, 1},
    {"Table_Shop", "ShopKeyData", {"Key"}},
    {"Table_Shop", "ShopKeyData", {"ShopID"}},
    {"Table_Shop", "ShopPackageData", {"ShopID"}},
    {"Table_Shop", "ShopPriceData", {"ShopID"}},
    {"Table_Shop", "DailyShopData", {"No", "ItemNo"}, 1},
    {"Table_Shop", "ExchangeShopData", {"Page", "No"}, 1},
    {"Table_Shop", "GotchaRatio", {"RewardType"}},
    {"Table_Shop", "PitySystem", {"RewardType"}},
    {"Table_Shop", "GotchaRatio_Special", {"Level"}, 1},
    {"Table_Shop", "GotchaCardCount_Special", {"Level"}, 1},
    {"Table_Shop", "GotchaSpecialGold", {"Count"}, 0},
    {"Table_Relic", "RelicInfo", {"ID"}},
    {"Table_Relic", "RelicUpgrade", {"Tier", "Lv"}, 1},
    {"Table_Relic", "RelicSlot", {"SlotNo"}, 1},
    {"Table_Profile", "ProfileData", {"ProfileID"}},
    {"Table_Profile", "Frame", {"ProfileID"}},
    {"Table_Profile", "Frame", {"Index"}},
    {"Table_Profile", "Name", {"ProfileID"}},
    {"Table_Profile", "Name", {"Index"}},
    {"Table_Tips", "Tips", {"ID"}},
    {"Table_Dungeon", "DungeonData_RiftRankReward", {"RankMin"}},
    {"Table_Dungeon", "DungeonData_TowerIngredient", {"Stage_Min"}},
    {"Table_Relic", "RelicConvert", {}},
    {"Table_InGameStage_Wave", "StageSpawnInfo_Common", {}},
    {"Table_InGameStage_Wave", "StageSpawnInfo_v1", {}},
    {"Table_InGameStage_Wave", "StageSpawnInfo_v2", {}},
    {"Table_InGameStage_Wave", "StageSpawnInfo_InfinityTower", {}},
};

// Slots of a row come in pairs: what, and how much.
constexpr std::pair<std::string_view, std::string_view> kSlots[] = {
    {"RewardType", "RewardCount"}, {"RewardType", "RewardValue"},     {"PassRewardType", "PassRewardCount"},
    {"NormalType", "NormalValue"}, {"DropItemID_", "DropItemCount_"}, {"PassType", "PassValue"}};

std::string_view TextOf(const DataNode& row, std::string_view key) {
  const DataNode* value = row.Find(key);
  return value ? value->text : "";
}

std::string TablePath(std::string_view table) { return PathOf(fmt::format("tables/{}", table)); }

// Numbers may have a point, a unit or others behind a comma.
bool IsNumberOrWord(std::string_view text) {
  const size_t end = text.find_first_not_of("0123456789,. ");
  return end == 0 || end == std::string_view::npos || (end + 1 == text.size() && IsAmount(text));
}

bool IsMoney(CurrencyType type) {
  using enum CurrencyType;
  return type == InApp || type == Ad || type == Free ||
         (UserResourceManager::CanGrant(type) && Function::IsAmount(type));
}

// At the name of something that has a number, or at a table if there is no source.
void ComplainAtName(std::string_view name, std::string_view table, std::string_view message) {
  static const std::vector<SourceName> names = NamesInSource("X(");
  const auto source = std::ranges::find(names, name, &SourceName::name);
  const bool isThere = source != names.end();
  LogError("{}:{}: {}", isThere ? source->path : TablePath(table), isThere ? source->line : 1, message);
}

// What belongs to a kind stands between two markers, as "Ingd_Start" and "Ingd_End". One that is left behind would let
// the new ones be nothing that anybody knows.
template <NamedEnum E>
bool HasLateMarkers(std::string_view table) {
  bool isAny = false;
  int64_t highest = 0;
  for (const auto& [name, number] : NamesOf(E{}).Entries()) {
    if (name.ends_with("_End") && number <= highest) {
      ComplainAtName(name, table, fmt::format("{} ends before {}: give it a number above that", name, highest));
      isAny = true;
    }
    highest = name.ends_with("_Start") ? number : std::max(highest, number);
  }
  return isAny;
}

bool HasWord(const std::string& file, std::string_view word) {  // or what it uses has it
  bool has = false;
  EachNode(file, [&](const DataNode& node) {
    has = has || node.key == word || (node.key == "use" && HasWord(std::string(node.text), word));
  });
  return has;
}

// Others change every skill, or the debuff that its row names.
bool DoesRead(const std::string& skill, UpgradeAbilityType ability) {
  using enum UpgradeAbilityType;
  static const std::map<UpgradeAbilityType, std::vector<std::string_view>> words{
      {Skill_Duration, {"SkillFunction_Line_Grow"}},        {Skill_ProjectileCount, {"SkillFunction_CopyExecute"}},
      {Skill_ReboundCount, {"reflectIndex", "timesIndex"}}, {Skill_Boom, {"boomObject"}},
      {Skill_PenetrateCount, {"penetrationHitCountIndex"}}, {Skill_Buff, {"buffValueIndex"}}};
  const auto found = words.find(ability);
  return found == words.end() ||
         std::ranges::any_of(found->second, [&](auto word) { return HasWord("templates/skills/" + skill, word); });
}
}  // namespace

bool IsAmount(std::string_view text) {
  if (!text.empty() && text.back() >= 'a' && text.back() <= 'z') text.remove_suffix(1);
  return !text.empty() && std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
}

TableCheck::TableCheck() {
  for (const TableKind& kind : TableKind::All()) files_[std::string(kind.name)] = DataFile::Load(TablePath(kind.name));
  files_["GameConfigManager"] = DataFile::Load(TablePath("GameConfigManager"));
}

const DataNode* TableCheck::List(std::string_view table, std::string_view list) const {
  const auto file = files_.find(table);
  return file != files_.end() && file->second && file->second->Root() ? file->second->Root()->Find(list) : nullptr;
}

void TableCheck::Report(std::string_view table, std::string_view list, int index, const std::string& message) const {
  const DataNode* place = List(table, list);
  if (!place) return LogError("{}:1: {}: {}", TablePath(table), list, message);
  if (index < 0) return place->Complain(message);
  // Rows that can't be read were left out, and don't count.
  const auto kind = std::ranges::find(TableKind::All(), table, &TableKind::name);
  const auto field = std::ranges::find(kind->data().fields, list, &DataType::Field::name);
  const std::unique_ptr<ITable> blank(kind->create());
  void* rows = static_cast<char*>(kind->rows(*blank)) + field->offset;
  for (const DataNode& row : *place)
    if (ReadData(field->type().append(rows), field->type().element(), row, DataStyle::Asset) && index-- == 0)
      return row.Complain(message);
  place->Complain(message);
}

void TableCheck::Keys(const KeyRule& rule) const {
  const DataNode* list = List(rule.table, rule.list);
  if (!list) return LogError("{}:1: lacks the list \"{}\"", TablePath(rule.table), rule.list);
  if (rule.keys.empty()) return;
  if (list->Count() == 0) return list->Complain(fmt::format("\"{}\" has no rows", rule.list));
  std::map<std::string, std::map<int, const DataNode*>> groups;
  std::set<std::string> taken;
  for (const DataNode& row : *list) {
    std::string group, last;
    for (const std::string_view key : rule.keys) {
      group += last.empty() ? "" : last + " ";
      last = TextOf(row, key);
      if (last.empty()) last = "0";
    }
    if (!taken.insert(group + last).second)
      row.Complain(fmt::format("{} {} stands there already", rule.keys.back(), group + last));
    if (rule.first >= 0) groups[group].emplace(std::atoi(last.c_str()), &row);
  }
  for (const auto& [group, rows] : groups) {
    int next = rule.first;
    for (const auto& [number, row] : rows)
      if (number != next++) {
        row->Complain(fmt::format("{} {}has gaps: {} is missing before {}", rule.keys.back(),
                                  group.empty() ? "" : "of " + group, next - 1, number));
        break;
      }
  }
}

void TableCheck::Amounts(const DataNode& row) const {
  const bool isRecipe = TextOf(row, "AchieveCategory") == "FoodRecipe", isSold = TextOf(row, "PriceType") == "InApp";
  static const std::set<std::string_view> amounts{
      "GoalCount",   "Cost",        "CurrencyValue", "NeedStoneCount", "PriceValue", "Goblin_Min", "Goblin_Max",
      "MidBoss_Min", "MidBoss_Max", "LastBoss_Min",  "LastBoss_Max",   "Stone_Min",  "Stone_Max"};
  std::set<std::pair<std::string_view, std::string_view>> given;
  for (const DataNode& member : row) {
    const bool isAmount = member.IsText() && amounts.contains(member.key) && !(isRecipe && member.key == "GoalCount") &&
                          !(isSold && member.key == "PriceValue");
    if (isAmount && !IsAmount(member.text))
      row.Complain(fmt::format("{} \"{}\" is no whole amount", member.key, member.text));
    if (member.kind == DataNode::Kind::Number) {
      const int number = std::atoi(std::string(member.text).c_str());
      const bool isReward = member.key.starts_with("RewardCount") || member.key.starts_with("RewardValue") ||
                            member.key == "RewardAmount";
      const bool isGood =
          !NamesOf(CurrencyType{}).NameOf(number).empty() && UserResourceManager::CanGrant(CurrencyType(number));
      if (isReward && number <= 0)
        member.Complain(fmt::format("\"{}\" is {}: it gives nothing", member.key, member.text));
      if (member.key == "RewardNo" && !isGood)
        member.Complain(fmt::format("no currency that a player can own has the number {}", member.text));
    }
    const auto named = Parse<CurrencyType>(member.text);
    const bool isCooked = member.key == "FoodID";
    if (named && !isCooked && UserResourceManager::CanGrant(*named) && !UIItem_RewardGrid::HasCell(*named))
      row.Complain(fmt::format("{} has no cell in UIItem_RewardGrid: who gets it would see nothing", member.text));
    if (member.key == "PriceType" && named && !IsMoney(*named))
      row.Complain(fmt::format("nobody can pay with {}", member.text));
    if (member.IsText() && !IsNumberOrWord(member.text))
      row.Complain(fmt::format("{} \"{}\" begins as a number, and is none", member.key, member.text));
    bool isSlot = false, hasAmount = false;
    for (const auto& [type, count] : kSlots) {
      if (!member.key.starts_with(type) || member.text == "None" || member.key.size() > type.size() + 2) continue;
      const auto goods = named;
      const std::string slot(member.key.substr(type.size()));
      const DataNode* amount = row.Find(std::string(count) + slot);
      isSlot |= !slot.empty();
      if (!amount) continue;
      hasAmount = true;
      if (amount->IsText() && !IsAmount(amount->text))
        row.Complain(fmt::format("{}{} \"{}\" is no whole amount", count, slot, amount->text));
      if (goods && *goods != CurrencyType::None && amount->text.find_first_not_of('0') == std::string_view::npos)
        row.Complain(fmt::format("{}{} is {}: it gives nothing", count, slot, amount->text));
      if (!given.emplace(type, member.text).second) row.Complain(fmt::format("{} is given twice", member.text));
      if (goods == CurrencyType::Hero &&
          NamesOf(CharacterType{}).NameOf(std::atoi(std::string(amount->text).c_str())).empty())
        row.Complain(fmt::format("there is no hero {}: their numbers stand in src/foundation/ids/character_type.h",
                                 amount->text));
      const bool isOffer = slot.empty();  // of the shop, which looks at them itself
      if (!isOffer && goods && *goods != CurrencyType::Hero_Card_Count && !UserResourceManager::CanGrant(*goods))
        row.Complain(fmt::format("{} is nothing that a player can own", member.text));
    }
    if (isSlot && !hasAmount) row.Complain(fmt::format("{} has no amount: how many {}?", member.key, member.text));
  }
}

void TableCheck::Rows() {
  for (const KeyRule& rule : kKeys) Keys(rule);
  const auto walk = [this](const auto& on, const DataNode& node) -> void {
    if (node.IsMap()) Amounts(node);
    for (const DataNode& inner : node) on(on, inner);
  };
  for (const auto& [name, file] : files_)
    if (file && file->Root())
      for (const DataNode& list : *file->Root()) {
        const auto isIt = [&](const KeyRule& rule) { return rule.table == name && rule.list == list.key; };
        const bool isOther = !name.starts_with("Table_") || name == "Table_Language";  // texts.cpp knows its keys
        if (!isOther && std::ranges::none_of(kKeys, isIt))
          list.Complain("tools/check/tables.cpp doesn't say what tells the rows apart");
        if (name != "Table_Language") walk(walk, list);
      }
}

void TableCheck::Battles() {
  const Table_InGameStage& stages = *Table_InGameStage::Instance();
  const Table_Monster& monsters = *Table_Monster::Instance();
  std::map<int, const InGameStageInfoData*> byWaves;
  int index = 0;
  for (const InGameStageInfoData& stage : stages.StageInfo) {
    const int row = index++;
    if (stage.Time <= 0) Complain("Table_InGameStage", "StageInfo", row, "the stage has no length");
    if (!stage.SpawnInfoIndex) {
      if (stage.Type == StageType::Normal || stage.Type == StageType::Dungeon_InfinityTower)
        Complain("Table_InGameStage", "StageInfo", row, "the stage has no waves");
      continue;
    }
    if (stage.Type == StageType::Normal &&
        std::min({stage.Goblin_Type, stage.MidBoss_Type, stage.LastBoss_Type}) == CurrencyType::None)
      Complain("Table_InGameStage", "StageInfo", row,
               "a sweep pays for a goblin and two bosses: each needs a currency");
    byWaves[stage.SpawnInfoIndex] = &stage;
    if (Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(stage.SpawnInfoIndex).empty())
      Complain("Table_InGameStage", "StageInfo", row, "there are no waves {}", stage.SpawnInfoIndex);
    // The tower and the rift borrow their monsters from normal stages, number by number.
    const auto needs = [&](int from, int to) {
      for (int no = from; no <= to; ++no)
        if (!monsters.GetMonsterData(stage.Chapter, stage.StageNo, no))
          Complain("Table_InGameStage", "StageInfo", row, "there is no monster {}", no);
    };
    needs(MonsterNumber::First, MonsterNumber::Last);
    needs(MonsterNumber::MidBoss, MonsterNumber::LastBoss);
  }
  for (int chapter = 1; chapter <= stages.MaxChapter; ++chapter)
    if (stages.GetChapterMaxLevel(chapter) != Function::StageCount())
      Complain("Table_InGameStage", "StageInfo", "chapter {} should have {} stages", chapter, Function::StageCount());
  if (stages.GetChapterMaxLevel(int(StageType::Dungeon_InfinityTower)) != 3)
    Complain("Table_InGameStage", "StageInfo", "the tower takes turns with exactly three stages");
  for (const auto& [list, size] : {std::pair{"StageDropInfo", stages.StageDropInfo.size()},
                                   std::pair{"StageRiftStoneDropInfo", stages.StageRiftStoneDropInfo.size()}})
    if (int(size) != stages.MaxChapter * Function::StageCount())
      Complain("Table_InGameStage", list, "every stage needs a row");

  if (stages.GetStageLevelExp(0) < 1)
    Complain("Table_InGameStage", "StageExpInfo", 0, "level 0 gives the orbs of which the first lesson is made");

  const Table_InGameStage_Wave& waves = *Table_InGameStage_Wave::Instance();
  for (const auto& [list, rows] : {std::pair{"StageSpawnInfo_Common", &waves.StageSpawnInfo_Common},
                                   std::pair{"StageSpawnInfo_v1", &waves.StageSpawnInfo_v1},
                                   std::pair{"StageSpawnInfo_v2", &waves.StageSpawnInfo_v2},
                                   std::pair{"StageSpawnInfo_InfinityTower", &waves.StageSpawnInfo_InfinityTower}}) {
    index = 0;
    for (const InGameStageSpawnInfoData& wave : *rows) {
      const int row = index++, second = wave.Min * 60 + wave.Sec;
      const auto stage = byWaves.find(wave.Index);
      if (stage == byWaves.end()) {
        Complain("Table_InGameStage_Wave", list, row, "no stage has the waves {}", wave.Index);
        continue;
      }
      if (wave.No && !monsters.GetMonsterData(stage->second->Chapter, stage->second->StageNo, wave.No))
        Complain("Table_InGameStage_Wave", list, row, "the stage has no monster {}", wave.No);
      if (!wave.No && wave.BoxReward.empty()) Complain("Table_InGameStage_Wave", list, row, "neither monster nor box");
      if (wave.No && (wave.SpawnCount < 1 || wave.SpawnRepeat < 1))
        Complain("Table_InGameStage_Wave", list, row, "nobody comes");
      if (!wave.BoxReward.empty() && !Table_Skill::Instance()->GetHiddenBoxData(wave.BoxReward))
        Complain("Table_InGameStage_Wave", list, row, "there is no box {}", wave.BoxReward);
      if (wave.RushHour && second < 30)
        Complain("Table_InGameStage_Wave", list, row, "a rush is announced 30 seconds before, so it can't be at {}",
                 second);
      if (second >= stage->second->Time)
        Complain("Table_InGameStage_Wave", list, row, "comes after the end of its stage");
    }
  }

  index = 0;
  for (const HiddenBoxData& box : Table_Skill::Instance()->HiddenBox) {
    if (box.Skill_Ratio_01 + box.Skill_Ratio_02 + box.Skill_Ratio_03 + box.Skill_Ratio_04 + box.Skill_Ratio_05 <= 0)
      Complain("Table_Skill", "HiddenBox", index, "{} is empty: each Skill_Ratio is 0", box.ID);
    ++index;
  }

  index = 0;
  std::set<CurrencyType> dropped{CurrencyType::None};
  for (const MonsterData& monster : monsters.MonsterData) {
    const int row = index++;
    if (monster.Hp <= 0) Complain("Table_Monster", "MonsterData", row, "has no health");
    if (dropped.insert(monster.DropItemID01).second &&
        !Table_Food::Instance()->GetFoodData_Ingredient(monster.DropItemID01))
      Complain("Table_Food", "FoodData", "no food needs {}, which monsters drop", Name(monster.DropItemID01));
  }

  std::set<MonsterType> met;
  for (const MonsterData& monster : monsters.MonsterData) met.insert(monster.MonsterType);
  constexpr int chapterSeries = 1, eachSeries = 100000;  // the first digit of a chapter's monster
  for (const auto& [name, value] : NamesOf(MonsterType{}).Entries()) {
    if (value / eachSeries != chapterSeries || met.contains(MonsterType(value))) continue;
    const int chapter = int(value) % eachSeries / 1000;
    ComplainAtName(name, "Table_Monster",
                   chapter > stages.MaxChapter
                       ? fmt::format("{} never comes: raise \"chapters\" in tools/balance/curves.h to {}, then run "
                                     "build/balance",
                                     name, chapter)
                       : fmt::format("{} never comes: a chapter has 8 monsters and {} bosses, numbered from 1", name,
                                     Function::StageCount() + 1));
  }

  // The first lesson waits for the first food.
  const auto& first = waves.GetInGameStageSpawnInfoData(byWaves.empty() ? 0 : byWaves.begin()->first);
  for (const auto& [second, rows] : first) {
    const MonsterData* monster = monsters.GetMonsterData(1, 1, rows.front()->No);
    if (!monster || monster->DropItemID01 != CurrencyType::Ingd_1001)
      Complain("Table_InGameStage_Wave", "StageSpawnInfo_Common", 0, "the very first monsters should drop Ingd_1001");
    break;
  }
}

void TableCheck::Heroes() {
  const Table_Character& heroes = *Table_Character::Instance();
  const Table_Skill& skills = *Table_Skill::Instance();
  const std::vector<std::string> pictures = Table_Profile::Instance()->GetProfileIdList();
  int index = 0;
  for (const CharacterData& hero : heroes.CharacterData) {
    const int row = index++;
    if (hero.AttackDelay <= 0) Complain("Table_Character", "CharacterData", row, "never attacks");
    if (hero.Damage <= 0) Complain("Table_Character", "CharacterData", row, "does no damage");
    if (hero.Type == AttributeType::None) Complain("Table_Character", "CharacterData", row, "has no element");
    const auto* awakenings = heroes.GetCharacterAwakeAbilityData(hero.CharacterType);
    if (const int count = awakenings ? int(awakenings->size()) : 0; count != heroes.GetMaxAwakeLevel(hero.Tier))
      Complain("Table_Character", "CharacterData", row, "{} has {} awakenings in CharacterAwakeAbilityData, not {}",
               Name(hero.CharacterType), count, heroes.GetMaxAwakeLevel(hero.Tier));
    if (const std::string id = fmt::format("Hero_{}", int(hero.CharacterType)); !Contains(pictures, id))
      Complain("Table_Character", "CharacterData", row, "{} has no row {} in Table_Profile", Name(hero.CharacterType),
               id);
    const bool isLegend = hero.Tier == Tier::Legend;
    if (!isLegend && skills.GetSkillData(hero.CharacterType, finisherStep))
      Complain("Table_Character", "CharacterData", row, "has a finisher, which only legends have");
    for (int step = 1; step <= (isLegend ? finisherStep : finisherStep - 1); ++step) {
      const SkillData* skill = skills.GetSkillData(hero.CharacterType, step);
      if (!skill) {
        Complain("Table_Character", "CharacterData", row, "has no skill {}", step);
        continue;
      }
      if (step == 1 || step == finisherStep) continue;
      float shorter = 0;
      if (awakenings)
        for (const auto& [level, ability] : *awakenings)
          if (ability->Type == UpgradeAbilityType::Skill_CoolTime && int(ability->Value01) == step)
            shorter += ability->Value02;
      if (skill->CoolTime <= shorter)
        Complain("Table_Character", "CharacterData", row, "casts skill {} without a pause", step);
    }
  }
  index = 0;
  for (const CharacterAwakeAbilityData& awakening : heroes.CharacterAwakeAbilityData) {
    const int row = index++;
    if (const std::string skill = SkillName(awakening.CharacterType, int(awakening.Value01));
        !DoesRead(skill, awakening.Type))
      Complain("Table_Character", "CharacterAwakeAbilityData", row, "{} has nothing that {} would change", skill,
               Name(awakening.Type));
  }
  for (const auto& hero : NamesOf(CharacterType{}).Entries())
    if (hero.value > 0 && !heroes.GetCharacterData(CharacterType(hero.value)))
      Complain("Table_Character", "CharacterData", "the hero {} has no row", hero.name);
  for (const Tier tier : members<Tier>) {
    if (heroes.GetCharacterList(tier).size() < 3)
      Complain("Table_Character", "CharacterData", "a board of three recruits needs three heroes of tier {}",
               Name(tier));
    if (heroes.GetMaxAwakeLevel(tier) != 4)
      Complain("Table_Character", "CharacterAwakeData",
               "{} should have four awakenings: infusion begins with the fourth", Name(tier));
    const CharacterInfusionData* infusion = heroes.GetCharacterInfusionData(tier);
    if (!infusion || infusion->GetNeedStoneCount(0) <= 0)
      Complain("Table_Character", "CharacterInfusionData", "the first infusion of {} would be free", Name(tier));
  }
  size_t ofLoading = 0;  // which the loading screen shows beside other tips
  EachNode("templates/scenes/DontDestroyScene", [&](const DataNode& node) {
    if (const DataNode* own = node.key == "UILoading_InGame" ? node.Find("pictures") : nullptr)
      ofLoading = own->Count();
  });
  index = 0;
  for (const TableTipData& tip : Table_Tips::Instance()->Tips) {
    const bool isThere = tip.Type == CurrencyType::Hero
                             ? heroes.GetCharacterData(CharacterType(tip.ImgIndex)) != nullptr
                             : size_t(tip.ImgIndex) < ofLoading;
    if (!isThere)
      Complain("Table_Tips", "Tips", index, "there is no {} {}", tip.Type == CurrencyType::Hero ? "hero" : "picture",
               tip.ImgIndex);
    ++index;
  }
  for (const auto& entry : NamesOf(PassiveSkillType{}).Entries())
    if (entry.value >= 0 && !skills.GetPassiveSkillData(PassiveSkillType(entry.value)))
      Complain("Table_Skill", "PassiveSkillData", "{} is missing", entry.name);
}

void TableCheck::Progress() {
  const Table_Level& levels = *Table_Level::Instance();
  if (levels.Level.size() != levels.LevelReward.size())
    Complain("Table_Level", "LevelReward", "has {} rows, but there are {} levels", levels.LevelReward.size(),
             levels.Level.size());

  const Table_Talent& talents = *Table_Talent::Instance();
  for (const TalentUpgradeType talent : members<TalentUpgradeType>)
    if (talents.GetTalentValue(talent, 0) != 100)
      Complain("Table_Talent", "TalentData", 0, "{} should begin with 100 percent", Name(talent));
  for (int step = 1; step <= talents.TalentMaxLv; ++step) {
    if (talents.GetTalentMaxLevel(step) % 10 != 0 || talents.GetTalentMaxLevel(step) == 0)
      Complain("Table_Talent", "TalentData", "account level {} should open talents up to a multiple of ten", step);
    if (!talents.GetTalentRewardData(talents.GetTalentMaxLevel(step) / 10))
      Complain("Table_Talent", "TalentRewardData", "there is none for level {}", talents.GetTalentMaxLevel(step));
  }
  if (talents.TalentMaxLv < levels.MaximumLevel)
    Complain("Table_Talent", "TalentData", "account levels above {} open nothing", talents.TalentMaxLv);

  const Table_Quest& quests = *Table_Quest::Instance();
  if (quests.MaxAttendanceDay == 0 || quests.MaxAttendanceDay % 7 != 0)
    Complain("Table_Quest", "DailyAttendance", "should be whole weeks");
  int points = 0, highest = 0, no = 0;
  for (const TableDailyQuestData& quest : quests.DailyQuest) {
    if (quest.QuestType == UserEventType::Login && quest.Goal != 1)
      Complain("Table_Quest", "DailyQuest", no, "nobody comes to work {} times a day: only the first one counts",
               quest.GoalCount);
    points += quest.RewardCount;
    ++no;
  }
  for (const TableDailyQuestRewardData& chest : quests.DailyQuest_Reward) highest = std::max(highest, chest.PointCount);
  if (points < highest)
    Complain("Table_Quest", "DailyQuest", "all quests give {} points, the last chest asks for {}", points, highest);

  const Table_Achievement& achievements = *Table_Achievement::Instance();
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter) {
    const auto* rewards = achievements.GetChapterAchievementReward(chapter);
    if (!rewards || rewards->size() != 4)
      Complain("Table_Achievement", "ChapterReward", "chapter {} needs four", chapter);
    if (achievements.GetAchievementCategoryList(QuestType::Chapter, chapter) !=
        achievements.GetAchievementCategoryList(QuestType::Chapter, 1))
      Complain("Table_Achievement", "Chapter", "chapter {} has other goals than chapter 1, or none", chapter);
    for (int stage = 1; stage <= Function::StageCount(); ++stage)
      for (const UserEventType event : {UserEventType::RemainHP50, UserEventType::RemainHP100}) {
        const int level = Function::GetStageLevel(chapter, stage);
        const auto* row = achievements.GetTableAchievementData(QuestType::Stage, level, event, 1);
        if (!row || row->Goal != (event == UserEventType::RemainHP50 ? 50 : 100))
          Complain("Table_Achievement", "Stage", "stage {} needs {} with its own goal", level, Name(event));
      }
  }
  int index = 0;
  const TableAchievementData* before = nullptr;
  for (const TableAchievementData& row : achievements.Common) {
    if (before && before->AchieveCategory == row.AchieveCategory && row.Step > before->Step && row.Goal <= before->Goal)
      Complain("Table_Achievement", "Common", index, "is reached before the step above it");
    before = &row;
    ++index;
  }
  index = 0;
  for (const TableAchievementData& row : achievements.Chapter) {
    if (row.AchieveCategory == UserEventType::FoodRecipe && !Parse<CurrencyType>("Food_" + row.GoalCount))
      Complain("Table_Achievement", "Chapter", index, "there is no food {}", row.GoalCount);
    ++index;
  }

  // Whatever the lessons ask for right after the first battle must be open by then.
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
    for (const FacilityType facility : {FacilityType::FirePit, FacilityType::Table}) {
      const TableRestaurantFacilityData* first = restaurant.GetFacilityData(chapter, facility, 1, 1);
      if (!first || first->UnlockStage > 0 || first->ConditionNo > 0)
        Complain("Table_Restaurant", facility == FacilityType::Table ? "Restaurant_Table" : "Restaurant_FirePit",
                 "the first one of chapter {} should be open from the start", chapter);
    }
  const auto chapterOf = [](CurrencyType type) {  // "Food_1002" is the second of chapter 1
    const std::string name = Name(type);
    return std::atoi(name.c_str() + name.find('_') + 1) / 1000;
  };
  index = 0;
  for (const TableFoodData& food : Table_Food::Instance()->FoodData) {
    if (Function::GetIngredient(food.FoodID) != food.ReqType ||
        !Table_Food::Instance()->GetIngredientData(food.ReqType))
      Complain("Table_Food", "FoodData", index, "should need the ingredient of its own number");
    if (food.PriceType != CurrencyType::Gold || food.Price < 1)
      Complain("Table_Food", "FoodData", index, "{} should be sold for some Gold", Name(food.FoodID));
    if (food.Chapter != chapterOf(food.FoodID))
      Complain("Table_Food", "FoodData", index, "{} belongs to chapter {}", Name(food.FoodID), chapterOf(food.FoodID));
    ++index;
  }
  index = 0;
  for (const TableIngredientData& ingredient : Table_Food::Instance()->IngredientData) {
    if (ingredient.Chapter != chapterOf(ingredient.IngredientID))
      Complain("Table_Food", "IngredientData", index, "{} belongs to chapter {}", Name(ingredient.IngredientID),
               chapterOf(ingredient.IngredientID));
    ++index;
  }
}

namespace {
// Whether a chapter's diner has room for a place.
bool HasPlace(int chapter, FacilityType type, int no) {
  const std::string diner = fmt::format("templates/restaurants/diner{}", chapter);
  if (!std::filesystem::exists(PathOf(diner))) return true;  // it is missing itself, and told with the templates
  bool has = false;
  EachNode(diner, [&](const DataNode& node) {
    const DataNode* place = node.Find("FacilityObject");
    has |= place && TextOf(*place, "facilityNo") == std::to_string(no) &&
           TextOf(node, "use").ends_with(type == FacilityType::Table ? "table" : "pit");
  });
  return has;
}
}  // namespace

// Each place of a restaurant can be opened, one after the other.
void TableCheck::Places() {
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  for (const auto& [list, type, rows] :
       {std::tuple{"Restaurant_FirePit", FacilityType::FirePit, &restaurant.Restaurant_FirePit},
        std::tuple{"Restaurant_Table", FacilityType::Table, &restaurant.Restaurant_Table}}) {
    int index = 0;
    for (const TableRestaurantFacilityData& place : *rows) {
      const int row = index++;
      if (place.UnlockStage > Function::StageCount())
        Complain("Table_Restaurant", list, row, "a chapter has no stage {}", place.UnlockStage);
      if (place.Lv == 1 && !HasPlace(place.Chapter, type, place.FacilityNo))
        Complain("Table_Restaurant", list, row, "templates/restaurants/diner{} has no room for it", place.Chapter);
      if ((place.ConditionNo > 0) != (place.ConditionLv > 0))
        Complain("Table_Restaurant", list, row,
                 "ConditionNo and ConditionLv need each other: the place, and its level");
      std::set<int> before{place.FacilityNo};
      const TableRestaurantFacilityData* next = &place;
      while (next && next->Lv == 1 && next->ConditionNo > 0 && next->ConditionLv > 0) {
        const int needed = next->ConditionNo;
        if (!restaurant.GetFacilityData(place.Chapter, type, needed, next->ConditionLv)) {
          Complain("Table_Restaurant", list, row, "waits for number {} with level {}, which isn't there", needed,
                   next->ConditionLv);
          break;
        }
        if (needed == place.FacilityNo)
          Complain("Table_Restaurant", list, row, "can never be built: it waits for number {}, and that for this one",
                   place.ConditionNo);
        if (!before.insert(needed).second) break;
        next = restaurant.GetFacilityData(place.Chapter, type, needed, 1);
      }
    }
  }
}

void TableCheck::Dungeons() {
  const Table_Dungeon& dungeons = *Table_Dungeon::Instance();
  const Table_InGameStage& stages = *Table_InGameStage::Instance();
  for (const char* name :
       {"Rift_ReferenceStageNo", "Rift_IncreaseRatio_HP", "Rift_IncreaseRatio_Damage", "Rift_IncreaseGoblinIncrease_HP",
        "Rift_LevelDropPoint", "Rift_LevelDropPointRatio", "Rift_DropGold", "Rift_Increase_Gold",
        "InfinityTower_IncreaseGoblinIncrease_HP", "InfinityTower_DropGold", "InfinityTower_Increase_Gold"})
    if (!dungeons.GetDungeonVariable(name)) Complain("Table_Dungeon", "DungeonData_Variable", "{} is missing", name);

  const std::string page = "layouts/pages/UIOutGame_MenuPage_Dungeon";
  std::set<std::string, std::less<>> entries;
  EachNode(page, [&](const DataNode& node) {
    if (node.key == "DungeonType") entries.emplace(node.text);
  });
  for (const StageType type : members<StageType>) {
    if (type <= StageType::Normal) continue;
    const std::string name = Name(type), list = "DungeonData_" + name.substr(name.find('_') + 1);
    if (!entries.contains(name)) LogError("{}:1: has no entry with the \"DungeonType\" {}", PathOf(page), name);
    const int last = dungeons.GetDungeonMaxLevel(type);
    if (last == 0) Complain("Table_Dungeon", list, "{} has no levels: src/tables/dungeon.cpp reads them", name);
    const bool isResource = type < StageType::Dungeon_Rift;
    if (isResource && stages.GetChapterMaxLevel(int(type)) != last)
      Complain("Table_Dungeon", list, "{} levels, but {} stages", last, stages.GetChapterMaxLevel(int(type)));
    for (int level = 1; isResource && level <= last; ++level)
      if (const auto* row = dungeons.GetTableDungeonData(type, level); row && row->RewardCurrencyDictionary.empty())
        Complain("Table_Dungeon", list, level - 1, "gives nothing");
  }
  const int floors = dungeons.DungeonTowerMaxLevel;
  if (dungeons.GetDungeonMaxLevel(StageType::Dungeon_InfinityTower) != floors)
    Complain("Table_Dungeon", "DungeonData_InfinityTower", "should have as many levels as the tower has floors: {}",
             floors);
  for (int floor = 1; floor <= floors; ++floor) {
    const TableDungeonData_TowerReward* reward = dungeons.GetTowerRewardData(floor);
    if (!reward || reward->GetRewardDictionary(false).empty())
      Complain("Table_Dungeon", "DungeonData_TowerReward", "floor {} has no reward: its mark would never go out",
               floor);
    if (!dungeons.GetTowerIngredient(floor))
      Complain("Table_Dungeon", "DungeonData_TowerIngredient", "floor {} is missing", floor);
  }
  if (dungeons.DungeonData_RiftRankReward.empty() || dungeons.DungeonData_RiftRankReward.back().RankMax != 0)
    Complain("Table_Dungeon", "DungeonData_RiftRankReward", "the last one should have no end");
  int rank = 1, row = 0;
  for (const TableDungeonData_RiftRankReward& band : dungeons.DungeonData_RiftRankReward) {
    if (band.RankMin != rank)
      Complain("Table_Dungeon", "DungeonData_RiftRankReward", row, "should begin with rank {}, behind the last one",
               rank);
    rank = band.RankMax + 1, ++row;
  }
}

namespace {
// The level at which evolving would lower what a relic does, or 0. It keeps its experience, and its level follows.
int WeakerEvolved(const TableRelicItemData& relic) {
  const Table_Relic& relics = *Table_Relic::Instance();
  const TableRelicItemData* next = relic.GetNextTierData();
  if (!next || next->DefaultAbility != relic.DefaultAbility) return 0;
  for (int level = 1; level <= relics.GetRelicMaxLevel(relic.Tier()); ++level) {
    const TableRelicUpgradeData* before = relics.GetRelicUpgradeData(relic.Tier(), level - 1);
    float rest;
    const int evolved = relics.GetRelicLevel(next->Tier(), 1, before ? before->Exp : 0, rest);
    if (next->DefaultRate * float(evolved) < relic.DefaultRate * float(level)) return level;
  }
  return 0;
}
}  // namespace

void TableCheck::Relics() {
  const Table_Relic& relics = *Table_Relic::Instance();
  if (!relics.GetRelicData(Table_Relic::ConvertID(210001, Tier::Normal)))
    Complain("Table_Relic", "RelicInfo", "210001 is missing, which a lesson gives");
  int index = 0;
  std::map<UpgradeAbilityType, float> best;  // of one relic
  for (const TableRelicItemData& relic : relics.RelicInfo) {
    const int row = index++;
    if (relic.Tier() < Tier::Normal || relic.Tier() > Tier::Legend ||
        Table_Relic::ConvertID(relic.RealID, relic.Tier()) != relic.ID) {
      Complain("Table_Relic", "RelicInfo", row, "the ID doesn't fit to the RealID");
      continue;
    }
    float& sum = best[relic.DefaultAbility];
    sum = std::max(sum, relic.DefaultRate * float(relics.GetRelicMaxLevel(relic.Tier())));
    for (int tier = 0; tier < int(relic.Tier()); ++tier)
      if (!relics.GetRelicData(Table_Relic::ConvertID(relic.RealID, Tier(tier))))
        Complain("Table_Relic", "RelicInfo", row, "the tier {} is missing below it", Name(Tier(tier)));
    for (const std::string& target : {relic.Target01, relic.Target02, relic.DefaultTarget01, relic.DefaultTarget02})
      if (!target.empty() && !Parse<CharacterType>(target) && !Parse<AttributeType>(target) && !Parse<Tier>(target) &&
          target.find_first_not_of("0123456789") != std::string::npos)
        Complain("Table_Relic", "RelicInfo", row, "who is {}?", target);
      else if (std::atoi(target.c_str()) > finisherStep)
        Complain("Table_Relic", "RelicInfo", row, "no hero has a step {}", target);
  }
  index = 0;
  for (const TableRelicItemData& relic : relics.RelicInfo) {
    if (const int level = WeakerEvolved(relic))
      Complain("Table_Relic", "RelicInfo", index,
               "is stronger at level {} than after evolving: raise the next tier, too", level);
    ++index;
  }
  for (const UpgradeAbilityType ability :
       {UpgradeAbilityType::OG_Customer_EatSpeed, UpgradeAbilityType::OG_Staff_CookSpeed,
        UpgradeAbilityType::OG_Staff_IngdFree})
    if (5 * best[ability] >= 100)
      Complain("Table_Relic", "RelicInfo", "five relics with {} reach {} percent", Name(ability), 5 * best[ability]);
  float before = 0;
  index = 0;
  for (const TableRelicUpgradeData& level : relics.RelicUpgrade) {
    if (level.Lv > 1 && level.Exp <= before)
      Complain("Table_Relic", "RelicUpgrade", index, "experience counts from the first level on");
    before = level.Exp;
    ++index;
  }
}

// A new row asks for texts. Those of screens are up to whoever makes the screen.
void TableCheck::Texts() {
  const auto ask = [&](std::string_view table, std::string_view list, const auto& rows, auto keysOf) {
    int index = 0;
    for (const auto& row : rows) {
      for (const std::string& key : keysOf(row))
        if (!Table_Language::Instance()->HasLanguage(key)) Complain(table, list, index, "the text {} is missing", key);
      ++index;
    }
  };
  using Keys = std::vector<std::string>;
  ask("Table_Character", "CharacterData", Table_Character::Instance()->CharacterData, [](const CharacterData& hero) {
    const int number = int(hero.CharacterType);
    return Keys{fmt::format("Character_Name_{}", number), fmt::format("Character_Desc_{}", number),
                fmt::format("Character_Comment_{}", number)};
  });
  ask("Table_Skill", "SkillData", Table_Skill::Instance()->SkillData, [](const SkillData& skill) {
    const std::string skillKey = fmt::format("{}_{:02}", int(skill.CharacterType), skill.Step);
    return Keys{"Skill_Name_" + skillKey, "Skill_Desc_" + skillKey};
  });
  ask("Table_Relic", "RelicInfo", Table_Relic::Instance()->RelicInfo, [](const TableRelicItemData& relic) {
    return Keys{fmt::format("Relic_{}_Name", relic.RealID), fmt::format("Relic_{}_Desc", relic.RealID),
                "RelicAbility_" + Name(relic.DefaultAbility), "Awake_" + Name(relic.Ability)};
  });
  ask("Table_Food", "FoodData", Table_Food::Instance()->FoodData, [](const TableFoodData& food) {
    return Keys{"Name_" + Name(food.FoodID), "Desc_" + Name(food.FoodID), "CurrencyName_" + Name(food.ReqType),
                "CurrencyDesc_" + Name(food.ReqType)};
  });
  ask("Table_InGameStage", "StageInfo", Table_InGameStage::Instance()->StageInfo, [](const InGameStageInfoData& stage) {
    if (stage.Type != StageType::Normal) return Keys{"Title_" + Name(stage.Type)};
    return Keys{fmt::format("StageName_Normal_{:02}_{:02}", stage.Chapter, stage.StageNo),
                fmt::format("ChapterName_Normal_{:02}", stage.Chapter)};
  });
  const Table_Achievement& achievements = *Table_Achievement::Instance();
  for (const auto& [list, rows] :
       {std::pair{"Common", &achievements.Common}, std::pair{"Chapter", &achievements.Chapter},
        std::pair{"Stage", &achievements.Stage}})
    ask("Table_Achievement", list, *rows,
        [](const TableAchievementData& row) { return Keys{"Title_Achievement_" + Name(row.AchieveCategory)}; });
  ask("Table_Quest", "DailyQuest", Table_Quest::Instance()->DailyQuest,
      [](const TableDailyQuestData& quest) { return Keys{"Title_DailyQuest_" + Name(quest.QuestType)}; });
  ask("Table_Tips", "Tips", Table_Tips::Instance()->Tips, [](const TableTipData& tip) { return Keys{tip.Text}; });
  ask("Table_Shop", "ShopPackageData", Table_Shop::Instance()->ShopPackageData, [](const TableShopPackageData& offer) {
    if (offer.RewardDictionary.Find(CurrencyType::Hero)) return Keys{"Title_Package_AllInOne"};
    const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(offer.ShopID);
    if (product == InAppProduct::None) return Keys{};
    return Keys{"Title_" + Name(product)};
  });
  const Table_Profile& profile = *Table_Profile::Instance();
  for (const auto& [list, rows] : {std::pair{"Frame", &profile.Frame}, std::pair{"Name", &profile.Name}})
    ask("Table_Profile", list, *rows,
        [](const TableProfileDecorateData& row) { return Keys{"Desc_" + row.ProfileID}; });
}

namespace {
void CheckConfig() {
  const std::string path = TablePath("GameConfigManager");
  GameConfigManager config;
  const auto file = DataFile::Load(path);
  if (!file || !file->Root()) return;
  Read(config, *file->Root());
  const std::pair<bool, const char*> needs[] = {
      {config.InstallMailReward.RewardList.empty(), "InstallMailReward: a new mailbox needs one"},
      {config.DailyEnergyMailRewards.empty(), "DailyEnergyMailRewards: there are none"},
      {config.DefaultStaffSpeed <= 0, "DefaultStaffSpeed: is missing"},
      {config.DefaultCustomerSpeed <= 0, "DefaultCustomerSpeed: is missing"},
      {config.DefaultCustomerEntranceWaitTime.y <= 0, "DefaultCustomerEntranceWaitTime: is missing"},
      {config.HeroStoneInfo.currenyValue <= 0, "HeroStoneInfo: changing the stone has no price"},
      {config.SpeedUpOpenStageTypeList.empty(), "SpeedUpOpenStageTypeList: the button for speed never shows"},
      {config.AutoCollectStageTypeList.empty(), "AutoCollectStageTypeList: the button for collecting never shows"},
      {config.MoveCharacterOpenStageTypeList.empty(), "MoveCharacterOpenStageTypeList: heroes can be moved nowhere"}};
  for (const auto& [isMissing, what] : needs)
    if (isMissing) LogError("{}:1: {}", path, what);
  for (const StageType type : members<StageType>)
    if (type >= StageType::Normal && !Contains(config.SpeedUpOpenStageTypeList, type))
      LogError("{}:1: SpeedUpOpenStageTypeList: {} has no button for speed", path, Name(type));
}
}  // namespace

Tables ReadTables() {
  Tables tables = TableDataManager::ReadFolder(TableFolder());
  for (size_t i = 0; i < tables.size(); ++i) {  // each needs its first list: the others hang on it
    const TableKind& kind = TableKind::All()[i];
    const DataType::Field& list = kind.data().fields.front();
    if (list.type().count(static_cast<char*>(kind.rows(*tables[i])) + list.offset) > 0) continue;
    const auto file = DataFile::Load(TablePath(kind.name));
    const DataNode* root = file ? file->Root() : nullptr;
    const DataNode* place = root ? root->Find(list.name) : nullptr;
    if (root) (place ? place : root)->Complain(fmt::format("the list \"{}\" has no rows", list.name));
  }
  GameConfigManager config;
  if (const auto file = DataFile::Load(TablePath("GameConfigManager")); file && file->Root())
    Read(config, *file->Root());
  return tables;
}

void CheckRows() {
  const bool isLate = HasLateMarkers<CurrencyType>("Table_Food"),
             isToo = HasLateMarkers<UpgradeAbilityType>("Table_Relic");
  if (isLate || isToo) return;  // all else only follows from it
  TableCheck check;
  check.Rows();
  check.Units();
}

void CheckTables(const Tables& tables) {
  TableCheck check;
  for (size_t i = 0; i < tables.size(); ++i) {
    const Place place(TablePath(TableKind::All()[i].name), 1);
    tables[i]->Initialize();
  }
  check.Battles();
  check.Heroes();
  check.Progress();
  check.Skills();
  check.Places();
  check.Shop();
  check.Bundles();
  check.Offers();
  check.Prices();
  check.Odds();
  check.Dungeons();
  check.Relics();
  check.Texts();
  CheckConfig();
}
