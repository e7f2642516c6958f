/*
 * Opens the shop's popups, and one announcement, on made-up player data, so that each popup can be
 * seen in a chosen state. Each sample first builds a player or a game, then writes amounts, times
 * and hero data into the static UserDataManager, and opens the popup last. Keep this order: a
 * value that is written after `Open` may come too late for the popup's first display.
 */
#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/character.h"
#include "ui/screens/rewards/spare_cards_popup.h"
#include "ui/screens/shop/crystal_jar.h"
#include "ui/screens/shop/exchange_select.h"
#include "ui/screens/shop/exchange_shop.h"
#include "ui/screens/shop/package_recommend.h"

namespace {
using enum CurrencyType;

void BuildExchangeCustomer(World& world) {
  BuildSamplePlayer(world);
  // Overwrites the amounts that BuildSamplePlayer may have set, so the exchange always shows the
  // same four numbers.
  for (const auto& [type, amount] :
       {std::pair{HeroPiece_Legend, 23}, {HeroSoulStone_Epic, 34}, {HeroSoulStone_Rare, 8}, {HeroSoulStone_Normal, 55}})
    UserDataManager::UserResourceData.CurrencyDictionary[type] = BigInteger(amount);
}
void OpenExchange(World& world, int page) {
  BuildExchangeCustomer(world);
  UIPopup_ExchangeShop::Open()->SetPage(page);
}
void OpenJar(World& world, int amount, int lastBoughtStep, int state) {
  BuildSampleGame(world);
  UserDataManager::UserResourceData.CurrencyDictionary[CrystalJar] = BigInteger(amount);
  UserDataManager::UserShopData.CrystalJar = lastBoughtStep;
  UserDataManager::UserShopData.ActiveCrystalJarState = state;
  // The extra 1000 seconds keep the remaining time above two full days while the sample is being
  // looked at.
  UserDataManager::SetCrystalJarTime(TimeManager::GetCurrentTime(true) + 2 * TimeManager::Day + 1000);
  UIPopup_CrystalStarJar::Open();
}
}  // namespace

SAMPLE(ExchangeSurprise) { OpenExchange(world, 1); }
SAMPLE(ExchangePick) { OpenExchange(world, 2); }
SAMPLE(ExchangeMany) { OpenExchange(world, 3); }
SAMPLE(ExchangeSelect) {
  OpenExchange(world, 2);
  // Opens on top of the shop page that OpenExchange has just shown.
  UIPopup_ExchangeSelect::Open(2, 1);
}
SAMPLE(ExchangeAwake) {  // all heroes are awakened, so the cards have another use
  // Doesn't use OpenExchange, because that builds the player and opens the shop in one step, with
  // no place between them for the awake values.
  BuildExchangeCustomer(world);
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(Tier::Epic))
    UserDataManager::UserHeroData.HeroCardAwakeDictionary[hero] = 4;
  UIPopup_ExchangeShop::Open()->SetPage(2);
}
SAMPLE(JarBegun) { OpenJar(world, 12, 0, UserShopData::jarIsFilling); }
SAMPLE(JarHalf) { OpenJar(world, 60, 0, UserShopData::jarIsFilling); }
// Unlike the two filling jars, this one has a bought step on record, so it shows a jar that is on
// sale after the half step was taken.
SAMPLE(JarFull) { OpenJar(world, 100, halfJarStep, UserShopData::jarIsOnSale); }
SAMPLE(UpdateNotice) {
  BuildSampleGame(world);
  UserHeroData& heroes = UserDataManager::UserHeroData;
  // The hero is added before its awake value is written, so the announcement finds both.
  heroes.AddHero(CharacterType::Pirate, 7);
  heroes.HeroCardAwakeDictionary[CharacterType::Pirate] = 4;
  UIPopup_Announce::Open();
}

namespace {
// The same ID is used for the refill time, the package count and the popup, so all three concern
// the same offer. The refill lies 80000 seconds ahead, which is a little over 22 hours.
void OpenOffer(World& world, const char* shopID) {
  BuildSampleGame(world);
  UserDataManager::SetShopRefillTime(shopID, TimeManager::GetCurrentTime(true) + 80000);
  UserDataManager::UserShopData.RefillPackageCount(shopID);
  UIPopup_PackageRecommend::Open(shopID);
}
}  // namespace

SAMPLE(OfferHero) { OpenOffer(world, "zimo_aos_shop_growth_12001"); }
SAMPLE(OfferStones) { OpenOffer(world, "zimo_aos_shop_package_herogrowth_03"); }
SAMPLE(OfferStarter) { OpenOffer(world, "zimo_aos_shop_package_starter_01"); }
SAMPLE(OfferTickets) { OpenOffer(world, "zimo_aos_shop_package_dungeon_gold_01"); }
SAMPLE(OfferFree) { OpenOffer(world, "zimo_aos_shop_package_herogrowth_free"); }
