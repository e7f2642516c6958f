// Fills the player's data as at the end of the game, when every part has its largest size.
#pragma once

#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"

// Needs a running manager. Many values are written straight into the members, which doesn't
// request a save, so a test that wants them on the disk calls SaveEveryPart afterwards.
inline void MakeRichPlayer() {
  using Manager = UserDataManager;
  for (int chapter = 1; chapter <= 5; ++chapter)
    for (int stage = 1; stage <= 10; ++stage) Manager::AddClearStage(chapter, stage);
  for (const EnumNames::Entry& tutorial : NamesOf(TutorialType{}).Entries())
    Manager::AddClearTutorial(TutorialType(tutorial.value));

  auto& resources = Manager::UserResourceData;
  // 10 to the power of 20 doesn't fit into 64 bits, so the saved numbers are long. Adding the
  // type's value gives each currency a different amount.
  for (const EnumNames::Entry& type : NamesOf(CurrencyType{}).Entries())
    resources.CurrencyDictionary[CurrencyType(type.value)] = BigInteger::Power(10, 20) + type.value;
  auto& stats = Manager::UserStatData;
  for (const CurrencyType type : {CurrencyType::Gold, CurrencyType::Gem, CurrencyType::Energy, CurrencyType::Crystal})
    stats.totalUseAmount[type] = stats.totalGetAmount[type] = BigInteger::Power(10, 24);

  auto& heroes = Manager::UserHeroData;
  for (const EnumNames::Entry& entry : NamesOf(CharacterType{}).Entries()) {
    const CharacterType hero = CharacterType(entry.value);
    // The loop visits all names of the enum, and None is one of them without being a hero.
    if (hero == CharacterType::None) continue;
    // The four dictionaries have the same type, so one loop over pointers can fill them.
    for (auto* values : {&heroes.HeroCardCountDictionary, &heroes.HeroCardLevelDictionary,
                         &heroes.HeroCardAwakeDictionary, &heroes.HeroCardInfusionDictionary})
      (*values)[hero] = 50;
    Manager::UserProfileData.NewProfileAvatarList.push_back("Hero_" + std::to_string(entry.value));
  }
  auto& relics = Manager::UserRelicData;
  // The factor spreads the keys over the range of int and makes them long in the save: 500 *
  // 4294967 is 2147483500, just below the maximum of 2147483647. More than 500 relics would
  // overflow. The relic for key 41 gets RealID 2001 and Tier 1.
  for (int key = 1; key <= 500; ++key)
    relics.UserRelicInfoDictionary[key * 4294967] = {key * 4294967, 2000 + key % 40, Tier(key % 4), 20, key * 12.3f};

  auto& restaurant = Manager::UserRestaurantData;
  for (int chapter = 1; chapter <= 5; ++chapter)
    for (int no = 0; no < 12; ++no) {
      restaurant.OpenFacilityDictionary[chapter][FacilityType::Table][no] = 30;
      restaurant.OpenFacilityDictionary[chapter][FacilityType::FirePit][no] = 30;
      restaurant.TableTipDictionary[chapter][no] = BigInteger::Power(10, 15);
    }

  auto& achievements = Manager::UserAchievementData.AchievementDictionary;
  // Fills both maps of a group, so that they have the same keys.
  const auto count = [](AchievementData& group, UserEventType type) {
    group.AchievementStepDictionary[type] = 12;
    group.AchievementCountDictionary[type] = BigInteger::Power(10, 12);
  };
  for (const EnumNames::Entry& type : NamesOf(UserEventType{}).Entries()) {
    count(achievements[QuestType::Common][0], UserEventType(type.value));
    // The Common group gets all event types, but the five chapter groups only those with a value
    // below 20000.
    if (type.value < 20000)
      for (int chapter = 1; chapter <= 5; ++chapter)
        count(achievements[QuestType::Chapter][chapter], UserEventType(type.value));
  }
  for (int stage = 1; stage <= 50; ++stage) count(achievements[QuestType::Stage][stage], UserEventType::RemainHP100);

  auto& mails = Manager::UserMailData;
  for (int i = 0; i < 60; ++i) {
    mails.LocalRewardInfoList.push_back({MailRewardType::Local,
                                         1000 + i,
                                         "Mail_Title_DailyEnergy_01",
                                         "Mail_Desc_DailyEnergy_01",
                                         {1800000000000, true},
                                         {{{}, 3, 30}}});
    // This list gets the plain index from 0 to 59, not the number 1000 + i that is in the mail
    // itself.
    mails.ReceiveMailDictionary[MailRewardType::Local].push_back(i);
  }
  auto& shop = Manager::UserShopData;
  for (const EnumNames::Entry& product : NamesOf(InAppProduct{}).Entries()) {
    shop.PackageRemainCountDictionary[std::string(product.name)] = 1;
    shop.BuyInAppProductList[std::string(product.name)] = 3;
  }
  // The first access creates the slot, and its other members keep their defaults.
  for (int slot = 1; slot <= 6; ++slot) shop.DailyShopInfoDIctionary[slot].PriceValue = BigInteger(1000);
  auto& tower = Manager::UserInfinityData;
  for (int floor = 1; floor <= 300; ++floor) {
    tower.ReceivedNormalRewardList.push_back(floor);
    tower.ReceviedPassRewardDictionary[floor] = {1, 2};
  }
  for (int level = 1; level <= 40; ++level) Manager::UserRiftData.RiftStoneDataDictionary[level].resize(3);
  for (int level = 1; level <= 100; ++level) shop.LevelPassReceivedRewardDictionary[level] = {1, 2};
}

// Marks all parts as changed, except those that only UserDataManager can access.
inline void SaveEveryPart() {
  using Manager = UserDataManager;
  // The parts behind these calls are marked through the manager. The calls pass the value that is
  // already there, or a change of 0, so that the data stays the same.
  Manager::SetLevel(Manager::Level());
  Manager::SetEnergyRefillTime(Manager::EnergyRefillTime());
  Manager::AddTalentLv(TalentUpgradeType::Damage, 0);
  // Save(false) only requests a save, so the caller still has to trigger the writing, as SaveNow
  // does in the saving tests.
  for (SaveData* part : std::initializer_list<SaveData*>{
           &Manager::UserShopData, &Manager::UserResourceData, &Manager::UserHeroData, &Manager::UserRelicData,
           &Manager::UserRestaurantData, &Manager::UserDailyQuestData, &Manager::UserAchievementData,
           &Manager::UserAttendanceData, &Manager::UserMailData, &Manager::UserStatData, &Manager::UserRiftData,
           &Manager::UserInfinityData, &Manager::UserProfileData})
    part->Save(false);
}
