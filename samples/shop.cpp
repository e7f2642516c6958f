/*
 * Builds the scenes for the shop, the recruit results, the small shop popups, the audition, the
 * odds tables and the adverts. Each sample builds a sample player or game first, then changes the
 * global user data where the screen needs it, and opens the page or popup last, so that the screen
 * finds its data in place. Helpers hold what a group of samples shares, and the samples pass in
 * only what differs.
 */
#include "ui/screens/shop/shop.h"

#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/language.h"
#include "ui/screens/shop/advert.h"
#include "ui/screens/shop/audition_popup.h"
#include "ui/screens/shop/recruit_chances.h"
#include "ui/screens/shop/recruit_result.h"
#include "ui/screens/shop/small_shops.h"

using enum CurrencyType;

namespace {
void OpenShop(World& world, ShopPage page) {
  BuildSampleGame(world);
  UserDataManager::SetLevel(14);
  UserDataManager::UserHeroData.HeroCardLevelDictionary[CharacterType::Thief] = 24;
  UserDataManager::UserHeroData.HeroCardAwakeDictionary[CharacterType::Thief] = 2;
  UserShopData& shop = UserDataManager::UserShopData;
  // Both offers get a refill time ahead of the current time. The starter package gets a fresh
  // count below but no refill time.
  for (const char* offer : {"zimo_aos_shop_growth_12001", "zimo_aos_shop_package_herogrowth_03"})
    UserDataManager::SetShopRefillTime(offer, TimeManager::GetCurrentTime(true) + 80000);
  for (const char* offer :
       {"zimo_aos_shop_package_starter_01", "zimo_aos_shop_growth_12001", "zimo_aos_shop_package_herogrowth_03"})
    shop.RefillPackageCount(offer);
  // Only the first entry names std::pair. The list's type is deduced from it, and the other
  // entries convert to that type.
  for (const auto& [type, amount] :
       {std::pair{HeroTicket_Silver, 24}, {HeroTicket_Gold, 3}, {HeroTicket_Crystal, 2}, {HeroPiece_Legend, 12}})
    UserDataManager::UserResourceData.AddCurrency(type, amount);
  // Level, heroes, offers and tickets are set by now, so the shop opens on finished data.
  UIOutGame::Instance()->SetMenu(MenuType::Shop);
  // The enum's value is used as the page index, so the order of ShopPage has to match the order of
  // the pages.
  UIOutGame_MenuPage_Shop::Instance()->PageController().SetPage(int(page));
}
}  // namespace

SAMPLE(ShopBundles) { OpenShop(world, ShopPage::Package); }
SAMPLE(ShopHeroes) { OpenShop(world, ShopPage::Hero); }
SAMPLE(ShopSupplies) { OpenShop(world, ShopPage::Asset); }

namespace {
// Opens the result popup without a draw: the caller fixes who was recruited and who counts as new.
void ShowRecruits(World& world, CurrencyType recruit, std::vector<CharacterType> heroes,
                  std::vector<CharacterType> newHeroes) {
  BuildSamplePlayer(world);
  // This has to run before the popup opens, because the list is moved away there. A hero who is
  // listed twice, like Thief in RecruitTenNew, gets cards twice.
  for (const CharacterType hero : heroes) UserDataManager::UserHeroData.AddHeroCard(hero, 3);
  UserDataManager::UserResourceData.AddCurrency(HeroTicket_Gold, 3);
  // The ticket follows the recruit type: Hero_Gold goes with HeroTicket_Gold, any other type with
  // HeroTicket_Silver.
  UIPopup_HeroRecruitResult::Open(recruit == Hero_Gold ? HeroTicket_Gold : HeroTicket_Silver, recruit,
                                  std::move(heroes), std::move(newHeroes), std::vector<int>());
}
}  // namespace

SAMPLE(RecruitTen) {
  using enum CharacterType;
  ShowRecruits(world, Hero_Gold, {Knight, Gladiator, Chef, Blacksmith, Archer, Shinobi, Thief, Pirate, Rose, Jones},
               {});
}
SAMPLE(RecruitTenNew) {
  using enum CharacterType;
  ShowRecruits(world, Hero_Silver, {Knight, Gladiator, Chef, Blacksmith, Archer, Shinobi, Thief, Pirate, Thief, Jones},
               {Shinobi, Pirate});
}
SAMPLE(RecruitOne) { ShowRecruits(world, Hero_Silver, {CharacterType::Archer}, {}); }
SAMPLE(RecruitEpic) { ShowRecruits(world, Hero_Gold, {CharacterType::Pirate}, {CharacterType::Pirate}); }
SAMPLE(RecruitLegend) { ShowRecruits(world, Hero_Gold, {CharacterType::Rose}, {}); }
SAMPLE(SmallShopBell) {
  BuildSamplePlayer(world);
  UIPopup_PurchaseSmallShop_Bell::Open();
}
SAMPLE(SmallShopCrystal) {
  BuildSamplePlayer(world);
  UIPopup_PurchaseSmallShop_Crystal::Open();
}
SAMPLE(SmallShopEnergy) {
  BuildSamplePlayer(world);
  UIPopup_PurchaseSmallShop_Energy::Open();
}
SAMPLE(SmallShopGem) {
  BuildSamplePlayer(world);
  UIPopup_PurchaseSmallShop_Gem::Open();
}
SAMPLE(SmallShopItem) {
  BuildSamplePlayer(world);
  UIPopup_PurchaseSmallShop_Item::Open();
}

namespace {
// Only whether recruitedCount is above zero matters, so 2 would give the same scene as 1.
void OpenAudition(World& world, int recruitedCount) {
  BuildSamplePlayer(world);
  UserDataManager::UserResourceData.AddCurrency(HeroTicket_Crystal, 14);
  UserShopData& shop = UserDataManager::UserShopData;
  // Empties the shop data first. Done later, this would wipe the offers and the pity count set
  // below.
  shop = {};
  shop.RerollSpecialRecruit();
  using enum CharacterType;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  for (const CharacterType hero : {DragonKnight, Thief}) heroes.AddHeroCard(hero, 7);
  // These assignments replace the whole dictionaries, so entries from the sample player or from
  // AddHeroCard do not survive.
  heroes.HeroCardLevelDictionary = {{DragonKnight, 50}, {Thief, 24}};
  heroes.HeroCardAwakeDictionary = {{DragonKnight, 4}, {Thief, 2}};
  // Fixed offers take the place of the rerolled ones. With recruitedCount 0 they are DragonKnight
  // 3, Crusades 5 and Thief 8; with 1 the second is flagged and the third becomes Rose 2.
  shop.HeroSpecialRecruitDataDictionary = {{1, {DragonKnight, 3}},
                                           {2, {Crusades, 5, recruitedCount > 0}},
                                           {3, {recruitedCount > 0 ? Rose : Thief, recruitedCount > 0 ? 2 : 8}}};
  shop.SpecialRecruitPityCount = BigInteger(23);
  UIPopup_HeroRecruit_Special::Open();
}
}  // namespace

SAMPLE(Audition) { OpenAudition(world, 0); }
SAMPLE(AuditionSecond) { OpenAudition(world, 1); }
SAMPLE(AuditionLevelUp) {
  BuildSamplePlayer(world);
  UserDataManager::UserShopData.SpecialRecruitLevel = 8;
  UIPopup_HeroRecruit_Special_LevelUp::Open();
}
SAMPLE(OddsOfBell) {
  BuildSamplePlayer(world);
  UIPopup_HeroRecruit_GotchaTable::Open(Translate("Title_Recruit_Gold"), Hero_Gold);
}
SAMPLE(OddsOfBox) {
  BuildSamplePlayer(world);
  UIPopup_HeroRecruit_GotchaTable::Open(Translate("Title_Relic_Gold"), Relic_Gold);
}

// Each advert shows the next video, depending on how many the player has seen.
static void BuildAdvert(World& world, int seenAdverts) {
  BuildSamplePlayer(world);
  // Set before the popup opens, because this count decides which video it shows.
  UserDataManager::UserStatData.showRVCount = seenAdverts;
  UIPopup_Advert::Open(10.f, [](bool) {});
}
SAMPLE(AdvertSiege) { BuildAdvert(world, 0); }
SAMPLE(AdvertDish) { BuildAdvert(world, 5); }
SAMPLE(AdvertVegetables) { BuildAdvert(world, 2); }
SAMPLE(AdvertPlaster) { BuildAdvert(world, 4); }
