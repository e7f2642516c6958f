// Member functions of table classes. Only functions that use the player's data are in this file.
#include <algorithm>
#include <cstdlib>

#include "foundation/ids/enum_util.h"
#include "foundation/values/money.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/skill.h"
#include "tables/talent.h"

// ---- heroes ----

float CharacterData::GetDamage() const {
  // Only the infusion bonus for the hero's tier is applied here. Card level and awakening don't
  // change this value; they count in GetRating.
  const int infusionLv = UserDataManager::UserHeroData.GetHeroInfusionLevel(CharacterType);
  return Damage * Table_Character::Instance()->GetInfusionAddPower(Tier, infusionLv);
}

// The shorter overloads each fill in one value from the player's data and pass it on: card level,
// then infusion level, then awakening level. A caller can therefore rate a hero at a level that
// the player hasn't reached, with the other values as they are now.
float CharacterData::GetRating() const {
  return GetRating(UserDataManager::UserHeroData.GetHeroCardLevel(CharacterType));
}
float CharacterData::GetRating(int lv) const {
  return GetRating(lv, UserDataManager::UserHeroData.GetHeroInfusionLevel(CharacterType));
}
float CharacterData::GetRating(int lv, int infusionLv) const {
  return GetRating(lv, infusionLv, UserDataManager::UserHeroData.GetHeroCardAwakeLevel(CharacterType));
}
float CharacterData::GetRating(int lv, int infusionLv, int awakeLv) const {
  // Indexed by awakening level. The clamp follows the array's size, so level 7 uses the last
  // factor, 2.5, and a negative level uses 1.
  constexpr float awakeningFactors[] = {1, 1.4f, 1.8f, 2.3f, 2.5f};
  return Table_Character::Instance()->GetCharacterUpgradeTotalDamageUp(Tier, lv) * DefaultRating(infusionLv) *
         awakeningFactors[std::clamp(awakeLv, 0, int(std::size(awakeningFactors)) - 1)];
}

bool CharacterUpgradeData::IsFreeUpgrade(CharacterType characterType) const {
  // All three conditions must hold. Once the Knight's card leaves level 1, the upgrade costs the
  // normal price, even if the tutorial isn't finished.
  const bool isTutorialDone = UserDataManager::IsClearTutorial(TutorialType::Tutorial_UpgradeHero);
  const bool isFirstUpgrade = UserDataManager::UserHeroData.GetHeroCardLevel(characterType) == 1;
  return characterType == CharacterType::Knight && isFirstUpgrade && !isTutorialDone;
}

// ---- dungeons, talents ----

bool Table_Dungeon::IsOpenDungeonCondition(StageType dungeonType, int lv) const {
  const TableDungeonData* row = GetTableDungeonData(dungeonType, lv);
  if (!row) return false;
  // The stage number matters only within the unlock chapter. With an unlock at chapter 3, stage
  // 10, a player in chapter 4 passes with any stage, but one in chapter 3 needs stage 10 or
  // higher.
  const int currentChapter = UserDataManager::Chapter(), highestClearedStage = UserDataManager::StageNo();
  return currentChapter > row->UnlockChapterNo ||
         (currentChapter == row->UnlockChapterNo && highestClearedStage >= row->UnlockStageNo);
}
bool Table_Dungeon::IsOpenDungen(StageType dungeonType, int lv) const {
  // Story progress alone isn't enough: the player's own level in this dungeon must also have
  // reached `lv`.
  return IsOpenDungeonCondition(dungeonType, lv) && UserDataManager::GetDungeonLv(dungeonType) >= lv;
}

int Table_Talent::GetTalentMaxLevel() const { return GetTalentMaxLevel(UserDataManager::Level()); }

BigInteger TableTalentData::GetCurrencyValue(TalentUpgradeType upgradeType) const {
  const bool isFirstUpgrade = upgradeType == TalentUpgradeType::Damage && Level == 0;
  const bool isFree = isFirstUpgrade && !UserDataManager::IsClearTutorial(TutorialType::Tutorial_Talent);
  return isFree ? 0 : Currency;
}

// ---- the selected chapter's restaurant ----

bool TableRestaurantFacilityData::IsEnableUpgrade() const {
  // An UnlockStage below 1 means that there is no condition. The chapter comes from this row, not
  // from the player's selection.
  return UnlockStage < 1 || UserDataManager::IsClearStage(Chapter, UnlockStage);
}
// This and the next three functions use the selected chapter, not Chapter(), so their results
// change when the player selects another chapter.
const std::vector<CurrencyType>& Table_Food::GetCookableFoodIDList() const {
  return GetCookableFoodIDList(UserDataManager::SelectedChapterNo());
}
const std::vector<CurrencyType>& Table_Food::GetIngredientIDList() const {
  return GetIngredientIDList(UserDataManager::SelectedChapterNo());
}
const TableRestaurantFacilityData* Table_Restaurant::GetFacilityData(FacilityType facilityType, int facilityNo,
                                                                     int lv) const {
  return GetFacilityData(UserDataManager::SelectedChapterNo(), facilityType, facilityNo, lv);
}
int Table_Restaurant::GetFacilityMaxLevel(FacilityType facilityType, int facilityNo) const {
  return GetFacilityMaxLevel(UserDataManager::SelectedChapterNo(), facilityType, facilityNo);
}

// True as soon as the player owns one portion of any food of the selected chapter; false if that
// chapter's list is empty.
bool Table_Food::IsOpenRestaurantFood() const {
  return std::ranges::any_of(GetCookableFoodIDList(),
                             [](CurrencyType food) { return UserDataManager::UserResourceData.GetCurrency(food) > 0; });
}

BigInteger Table_Food::GetFoodPriceData(CurrencyType foodID, int64_t portions) const {
  const TableFoodData* food = GetFoodData(foodID);
  if (!food) return 0;
  constexpr TalentUpgradeType talent = TalentUpgradeType::FoodPrice;
  const int talentLevel = UserDataManager::GetTalentLv(talent);
  // The talent's value is the starting percentage, and the relic bonuses are added to it, not
  // multiplied. Nothing adds 100 here. For example, a talent value of 120 and relic bonuses of 10
  // and 5 give 135, a factor of 1.35.
  float pricePercent = float(Table_Talent::Instance()->GetTalentValue(talent, talentLevel));
  pricePercent += RelicManager::GetRelicAbility(UpgradeAbilityType::OG_FoodPrice_All);
  // Bonuses accumulate over tiers: an ingredient also gets those of every tier below its own.
  // Without an ingredient row, only these bonuses are left out.
  if (const TableIngredientData* ingredient = GetIngredientData(food->ReqType))
    for (int tier = 0; tier <= int(ingredient->Tier); ++tier)
      pricePercent += RelicManager::GetRelicAbility(UpgradeAbilityType::OG_FoodPrice_Grade, Name(Tier(tier)));
  return Function::MoneyFormatter::ScaleToBigInteger(food->Price * portions, pricePercent / 100);
}

// ---- relics ----

bool Table_Relic::IsUnlockRelicSlot(int slotNo) const {
  // A slot that isn't in the table stays locked at every player level.
  const int* level = slotUnlockLevels_.Find(slotNo);
  return level && UserDataManager::Level() >= *level;
}

float TableRelicItemData::GetRating(int level) const {
  float rating = 0;
  // Only the default ability grows with the relic's level: a DefaultRate of 2 counts as 10 at
  // level 5. The tier abilities below use their Rate unchanged.
  AddRating(DefaultAbility, DefaultTarget01, DefaultTarget02, DefaultRate * float(level), rating);
  for (int tier = 0; tier <= int(Tier()); ++tier)
    if (const auto* row = Table_Relic::Instance()->GetRelicData(Table_Relic::ConvertID(RealID, ::Tier(tier))))
      AddRating(row->Ability, row->Target01, row->Target02, row->Rate, rating);
  return rating;
}

namespace {
// Returns the total rating of those heroes in the deck for whom `isCounted` returns true.
template <class Filter>
float SumRatingsOfDeckHeroes(Filter isCounted) {
  float sum = 0;
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  // GetDeck would be too slow here, because it copies the deck.
  for (const auto& [slot, type] : heroes.HeroDeckDictionary[heroes.CurrentDeckNo])
    if (const CharacterData* hero = Table_Character::Instance()->GetCharacterData(type))
      if (isCounted(*hero)) sum += hero->GetRating();
  return sum;
}

// Returns how much this step of the skill contributes to the hero's rating, from 0 to 1.
float GetStepWeight(const std::string& step) { return step == "1" || step == "2" ? 0.4f : step == "3" ? 0.2f : 0; }
}  // namespace

void TableRelicItemData::AddRating(UpgradeAbilityType type, const std::string& target01, const std::string& target02,
                                   float ability, float& rating) const {
  // These helpers are lambdas so that the deck is searched only in the cases that need it. Since
  // they rate the current deck, the same relic can get another rating after the deck changes.
  const auto getTeamRating = [] { return SumRatingsOfDeckHeroes([](const CharacterData&) { return true; }); };
  const auto getElementRating = [&] {
    return SumRatingsOfDeckHeroes([&](const CharacterData& hero) {
      const std::string name = ::Name(hero.Type);
      return name == target01 || name == target02;
    });
  };
  // Here `target01` names the hero and `target02` the skill step. A hero rated 1000 gives 200 for
  // step 3, and 0 if the hero isn't in the deck.
  const auto getHeroRating = [&] {
    return SumRatingsOfDeckHeroes([&](const CharacterData& hero) { return ::Name(hero.CharacterType) == target01; }) *
           GetStepWeight(target02);
  };
  // Reads a value of the skill that the relic improves. Returns 0 if the skill doesn't exist.
  const auto getSkillValue = [&](auto getValue) {
    const auto hero = EnumUtil<CharacterType>::Parse(target01);
    const int step = std::atoi(target02.c_str());
    const SkillData* row = hero ? Table_Skill::Instance()->GetSkillData(*hero, step) : nullptr;
    return row ? float(getValue(*row)) : 0;
  };
  const auto getRatio = [](float part, float whole) { return whole != 0 ? part / whole : 0; };

  switch (type) {
    using enum UpgradeAbilityType;
    case IG_Wall_HP: rating += ability / 1.5f; break;
    case IG_Wall_Shield:
    case IG_Exp_Extra: rating += ability * 0.5f; break;
    case IG_Wall_Regeneration: rating += ability * 25; break;
    case IG_Wall_Miss: rating += ability; break;
    case IG_Exp_Start: rating += ability * 2; break;
    // A flat bonus; the size of the ability is ignored.
    case IG_Exp_Reroll:
    case IG_Exp_2StarHero: rating += 15; break;
    // The ability is a percentage of the team's rating: 20 adds 1000 for a team rated 5000.
    case IG_All_Dmg:
    case IG_All_AS:
    case IG_All_CDmgRatio: rating += ability / 100 * getTeamRating(); break;
    // For this type, `target01` holds the step, not a hero's name.
    case IG_Star_Dmg: rating += ability / 100 * getTeamRating() * GetStepWeight(target01); break;
    case IG_All_CDmg: rating += ability / 500 * getTeamRating(); break;
    case IG_Type_Dmg:
    case IG_Type_AS: rating += ability / 100 * getElementRating(); break;
    case IG_Type_CDmg: rating += ability / 300 * getElementRating(); break;
    case IG_Type_CDmgRatio: rating += ability / 100 * 2 * getElementRating(); break;
    case Skill_Damage:
    case Skill_Upgrade_Damage:
    case Skill_Upgrade_InstantDeath: rating += ability / 100 * getHeroRating(); break;
    // The ability is the new cooldown, not a reduction: going from 10 to 8 adds 10 / 8 - 1 = 0.25
    // of the hero's rating. The check avoids a division by zero.
    case Skill_CoolTime:
      if (ability != 0)
        rating += getHeroRating() * (getSkillValue([](auto& row) { return row.CoolTime; }) / ability - 1);
      break;
    case Skill_SkillCount: rating += getHeroRating() * ability; break;
    // Compares the added projectiles with the skill's own number: 1 more on top of 4 adds a
    // quarter of the hero's rating.
    case Skill_ProjectileCount:
      rating += getHeroRating() * getRatio(ability, getSkillValue([](auto& row) { return row.GetValueInt(2); }));
      break;
    case Skill_Boom: rating += 5 * getHeroRating(); break;
    case Skill_Father: rating += 2 * getHeroRating(); break;
    case Skill_PenetrateCount:
      rating += getHeroRating() * getRatio(ability, getSkillValue([](auto& row) { return row.Value10; }));
      break;
    // The ability is a factor, where 1 means no change; 1.5 adds the hero's rating once.
    case Skill_Range: rating += (ability - 1) * 2 * getHeroRating(); break;
    case Skill_Upgrade_Both: rating += 5 * getHeroRating() + ability / 100 * getHeroRating(); break;
    // An ability type without a case adds nothing, so a new type needs its own case here to affect
    // the rating.
    default: break;
  }
}
