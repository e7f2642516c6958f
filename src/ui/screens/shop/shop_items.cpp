/*
 * Fills the widgets that sell something and passes their taps on to the purchase functions.
 * CallOnEnterOfShopItems starts a round of OnEnter calls when a screen opens; later, signals about
 * the player's data call Refresh again. Each Refresh reads the tables and the player's data anew
 * and hides the widget if there is nothing to sell. Packages and daily offers hand their rewards
 * to UIItem_Shop_Reward, which decides whether a hero's card is shown as a soul stone.
 */
#include "ui/screens/shop/shop_items.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/base/log.h"
#include "engine/view/widgets/scroll.h"
#include "engine/world/template.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/daily_shop.h"
#include "shop/packages.h"
#include "shop/purchases.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "ui/kit/cards/hero_figure.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/relics/relic_info.h"

COMPONENT(UIItem_Shop_Reward)
COMPONENT(UIItem_Shop_SlotItem)
COMPONENT(UIItem_Shop_Package)
COMPONENT(UIOutGame_Shop_Content_HeroAllinone)
COMPONENT(UIItem_Shop_SlotItem_DailyShop)
COMPONENT(UIItem_Shop_DailySecretShop)

using Function::MoneyFormatter::GetMoneyString;
using enum CurrencyType;

namespace {
const Table_Shop& ShopTable() { return *Table_Shop::Instance(); }
int GetCurrentTimestamp() { return TimeManager::GetCurrentTime(inUtc); }

// If the reward is a fully awakened hero, returns the type of soul stone that the player gets instead. Otherwise
// returns None.
CurrencyType GetSoulStoneIfFullyAwakened(CurrencyType rewardType, int rewardId) {
  // Must come first: for other types, rewardId can be the ID of a relic or even an amount, which
  // could match some hero by chance.
  if (!Function::IsHero(rewardType)) return None;
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(CharacterType(rewardId));
  const bool isFullyAwakened = hero && UserDataManager::UserHeroData.IsFullyAwake(hero->CharacterType);
  return isFullyAwakened ? Function::GetHeroPice(hero->Tier) : None;
}
}  // namespace

void ShopItem::OnCreated() {
  // Refresh is virtual, so this one listener serves all kinds of items whose OnCreated calls this
  // function.
  Listen(PlayerDataChanged(PlayerTopic::Packages), [this] { Refresh(); });
}

void CallOnEnterOfShopItems(const Object& screen) {
  // Hidden items are included because Refresh is also what makes an item visible again.
  for (ShopItem* item : screen.GetAllInTree<ShopItem>(includeHidden)) item->OnEnter();
}

// ---- rewards ----

void UIItem_Shop_Reward::OnCreated() {
  Listen(PlayerDataChanged(PlayerTopic::Heroes), [this] {
    // Starts from the offered type, not the shown one. After the hero has turned into a soul
    // stone, shownType_ no longer tells that the offer was a hero.
    if (Function::IsHero(offeredType_)) Show(offeredType_, rewardEntries_);
  });
}

// The entries of heroes and relics are IDs, one for each card; those of other types are amounts.
// The type and entries are kept so that the listener in OnCreated can repeat the call.
void UIItem_Shop_Reward::Show(CurrencyType type, const std::vector<BigInteger>& entries) {
  offeredType_ = type;
  // The listener passes rewardEntries_ itself as `entries`. Assigning a vector to itself keeps its
  // contents, but clearing the member first would lose them.
  rewardEntries_ = entries;
  heroOrRelicId_ = entries.empty() ? 0 : entries.front().ToInt();
  const CurrencyType soulStone = GetSoulStoneIfFullyAwakened(type, heroOrRelicId_);
  // The soul stone takes precedence. Otherwise the various hero and relic types are reduced to
  // Hero and Relic, so that the code below and OnClick_Currency need to compare with just these
  // two.
  shownType_ = soulStone != None ? soulStone : Function::IsHero(type) ? Hero : Function::IsRelic(type) ? Relic : type;
  const CharacterData* hero =
      shownType_ == Hero ? Table_Character::Instance()->GetCharacterData(CharacterType(heroOrRelicId_)) : nullptr;
  const CharacterType heroType = hero ? hero->CharacterType : CharacterType::None;
  if (go_LevelNew) go_LevelNew->SetActive(hero && UserDataManager::UserHeroData.GetHeroCardLevel(heroType) < 1);
  if (Progress) Progress->Show(heroType);
  if (img_Ground)
    img_Ground->SetPicture(hero                  ? "ui/tile-" + Name(hero->Tier)
                           : shownType_ == Relic ? "ui/tile-" + Name(Table_Relic::ConvertTier(heroOrRelicId_))
                                                 : "ui/tile");
  if (shownType_ != Hero && shownType_ != Relic) {
    BigInteger sum;
    // For soul stones the entries are still hero IDs, so each counts as one stone: {12, 12, 12}
    // gives 3, not 36. The amounts of a currency are added: {100, 50} gives 150.
    for (const BigInteger& entry : entries) sum += soulStone != None ? 1 : entry;
    return SetCurrency(shownType_, sum, type == RiftStone ? sum.ToString() : "");
  }
  if (hero) img_Currency->SetPicture(SpriteManager::GetCharacterSprite(hero->CharacterType, int(HeroCrop::Whole)));
  if (shownType_ == Relic)
    if (const TableRelicItemData* relic = Table_Relic::Instance()->GetRelicData(heroOrRelicId_))
      img_Currency->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(relic->RealID)));
  // Here each entry is one card, so three entries give "x3", whatever their IDs are.
  if (txt_Currency) txt_Currency->SetText(FormatText("x{0}", int(entries.size())));
}

void UIItem_Shop_Reward::OnClick_Currency() {
  // Decides by the shown type, so a tap on a hero who became soul stones is handled like a tap on
  // a currency.
  if (shownType_ == Hero) return (void)UIPopup_HeroInfo::Open(CharacterType(heroOrRelicId_));
  if (shownType_ == Relic) return (void)UIPopup_RelicInfo::Open(heroOrRelicId_, byRelicTableId);
  UICurrency::OnClick_Currency();
}

// ---- products ----

void UIItem_Shop_SlotItem::Refresh() {
  const TableShopPriceData* product = ShopTable().GetTableShopPriceData(shopID);
  // A missing row gives a null pointer, which hides the item before the error is logged.
  Owner().SetActive(product);
  if (!product) return LogError("Table Shop Error : {} not exist", shopID);
  UIBuyButton& buyButton = *buy;
  // The cooldown is checked before the type of price, so that a product paid with an advert also
  // shows the countdown while it is unavailable.
  if (GetOfferCooldown(shopID) > 0)
    buyButton.ShowCountdownTo(UserDataManager::GetShopRefillTime(shopID));
  else if (product->PriceType == InApp)
    buyButton.ShowRealMoneyPrice(product->PriceValue);
  else if (product->PriceType == Ad)
    buyButton.ShowAdvert();
  else
    buyButton.ShowPrice(product->PriceType, product->Price);

  const bool hasFixedPicture = img_Reward && img_Reward->picture.starts_with("ui/");  // such as a pile of money
  if (img_Reward && !hasFixedPicture) img_Reward->SetPicture(GetRewardPicture(product->RewardType, product->Reward));
  if (!txt_Reward) return;

  // Shows the normal amount and the bonus separately.
  const BigInteger bonus = GetBonusReward(*product);
  // The reward in the table already includes the bonus. A reward of 1200 with a bonus of 200 is
  // shown as 1000, with the 200 in the discount label.
  txt_Reward->SetText("x" + GetRewardCountText(product->RewardType, product->Reward - bonus));
  go_Discount->SetActive(bonus > 0);
  txt_Discount->SetText(FormatText(Translate("Desc_ShopBonus"), GetMoneyString(bonus, product->RewardType)));
}

void UIItem_Shop_SlotItem::OnClick_Buy() { BuyProduct(shopID); }

// ---- packages ----

void UIItem_Shop_Package::OnCreated() {
  ShopItem::OnCreated();
  // Listens just for the conditions that this package uses. A dungeon or tutorial condition is
  // evaluated again whenever another signal or OnEnter calls Refresh.
  if (needsLevel) Listen(PlayerDataChanged(PlayerTopic::Level), [this] { Refresh(); });
  if (mainItemType != None) Listen(UserResourceManager::OnRefreshResource(mainItemType), [this] { Refresh(); });
}

// Refresh lets a sold-out package stay if it was visible, so this function is what finally removes
// it. Packages that will be restocked stay and show a countdown.
void UIItem_Shop_Package::OnEnter() {
  Refresh();
  const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID);
  if (!package || WillBeRestocked(*package) || GetRemainingPurchases(shopID) > 0) return;
  Owner().SetActive(false);  // the player can't buy the package again
  if (package->Period > 0) UserDataManager::RemoveShopRefillTime(shopID);
}

// The end time alone decides about a limited-time offer; the level, dungeon, currency and tutorial
// conditions apply to the other packages. All conditions that are set must hold.
bool UIItem_Shop_Package::IsOffered(const TableShopPackageData& package) const {
  const bool isLimitedTimeOffer = package.Period > 0;
  if (isLimitedTimeOffer) {
    const int endTime = UserDataManager::GetShopRefillTime(shopID);
    // The offer is already gone in the second in which it ends.
    return endTime > GetCurrentTimestamp();
  }
  // atoi returns 0 if the column doesn't start with a number, so such a condition doesn't hold
  // back any player.
  if (needsLevel && UserDataManager::Level() < std::atoi(package.Condition.c_str())) return false;
  constexpr int firstLevel = 1;
  if (dungeonType != StageType::Normal && !Table_Dungeon::Instance()->IsOpenDungeonCondition(dungeonType, firstLevel))
    return false;
  if (mainItemType != None && !UserDataManager::UserResourceData.IsObtainCurrency(mainItemType)) return false;
  return tutorial == TutorialType::None || UserDataManager::IsClearTutorial(tutorial);
}

void UIItem_Shop_Package::Refresh() {
  const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID);
  const int remainingCount = GetRemainingPurchases(shopID);
  // A sold-out package stays visible until the player opens the shop again.
  const bool wasVisible = Owner().IsActive();
  // wasVisible must be read before this call changes it. If the last purchase happens while the
  // package is on screen, the package stays and shows that it is sold out; if it was hidden, it
  // stays hidden.
  Owner().SetActive(package && IsOffered(*package) && (WillBeRestocked(*package) || remainingCount > 0 || wasVisible));
  // If this offer appears or disappears, the offers below it move. An early tap was meant for the offer that was there
  // before.
  const Scroll* list = Owner().GetInSelfOrParents<Scroll>();
  // Restarts the delay just when the visibility has changed. Otherwise each signal would block
  // taps although nothing has moved.
  if (list && Owner().IsActive() != wasVisible)
    for (Button* button : list->Owner().GetAllInTree<Button>()) button->RestartTapDelay();
  // An active package has a row in the table, so `package` can be dereferenced from here on.
  if (!Owner().IsActive()) return;
  ShowRewards(*package);
  ShowRemainingCountAndPrice(*package, remainingCount);
}

void UIItem_Shop_Package::ShowRewards(const TableShopPackageData& package) {
  // The entry of Hero holds an ID, not an amount. A package with a known hero gets his name,
  // picture and tier colours; other packages get a title by their product.
  const BigInteger* heroId = package.RewardDictionary.Find(Hero);
  const CharacterData* hero =
      heroId ? Table_Character::Instance()->GetCharacterData(CharacterType(heroId->ToInt())) : nullptr;
  txt_Title->SetText(hero ? FormatText(Translate("Title_Package_AllInOne"), hero->Name())
                          : Translate("Title_" + Name(ShopTable().GetInAppProduct_ShopID(shopID))));
  if (hero && img_Character)
    img_Character->SetPicture(SpriteManager::GetCharacterSprite(hero->CharacterType, int(HeroCrop::Shop)));
  if (hero) ApplyTierSkins(Owner(), hero->Tier);
  if (go_Effects) go_Effects->SetActive(hero);
  RewardLists rewards = GetPackageRewards(package);
  // The main reward is taken out of the list so that it doesn't appear twice. In a layout without
  // MainItem it stays in the list and gets a normal cell.
  if (const std::vector<BigInteger>* mainRewards = rewards.Find(mainItemType); mainRewards && MainItem) {
    MainItem->Show(mainItemType, *mainRewards);
    // Must follow Show, because mainRewards points into this list and is invalid after the
    // erasure.
    rewards.erase(mainItemType);
  }
  auto reward = rewards.begin();
  // Cells and rewards advance together. With three rewards and five cells, the last two cells are
  // hidden. Rewards beyond the last cell aren't shown, so a layout needs a cell for each type of
  // reward.
  for (UIItem_Shop_Reward* item : items) {
    item->Owner().SetActive(reward != rewards.end());
    if (reward == rewards.end()) continue;
    item->Show(reward->first, reward->second);
    ++reward;
  }
}

void UIItem_Shop_Package::ShowRemainingCountAndPrice(const TableShopPackageData& package, int remainingCount) {
  // This time has two meanings: the end of a limited-time offer, or the moment when a sold-out
  // package is restocked.
  const int refillTime = UserDataManager::GetShopRefillTime(shopID);
  const bool isLimitedTimeOffer = package.Period > 0;
  go_Time->SetActive(isLimitedTimeOffer);
  txt_Count->Owner().SetActive(!isLimitedTimeOffer && remainingCount > 0);
  if (isLimitedTimeOffer) txt_Time->CountDownTo(refillTime);
  UIBuyButton& buyButton = *buy;
  // Without purchases left, there is neither a count nor a price to show, so the button gets a
  // countdown or the sold-out state.
  if (remainingCount < 1)
    return WillBeRestocked(package) ? buyButton.ShowCountdownTo(refillTime) : buyButton.ShowSoldOut();

  // A package that refills shows the remaining and the total count, such as 2 and 3. The others
  // show just what is left for the account.
  txt_Count->SetText(package.Refill
                         ? FormatText(Translate("Desc_PackageCount_Normal"), remainingCount, package.BuyCount)
                         : FormatText(Translate("Desc_LimitAccount"), remainingCount));
  if (package.PriceType == InApp)
    buyButton.ShowRealMoneyPrice(package.PriceValue);
  else
    buyButton.ShowPrice(package.PriceType, package.Price);
}

void UIItem_Shop_Package::OnClick_Buy() { BuyPackage(shopID); }

// ---- limited-time offers ----

void UIOutGame_Shop_Content_HeroAllinone::Refresh() {
  // Starts with the cells that exist, and adds one for each limited-time package that has
  // purchases left but no cell. Cells aren't deleted: an offer that has ended hides itself in its
  // own Refresh.
  std::vector<UIItem_Shop_Package*> offers = Owner().GetAllInTree<UIItem_Shop_Package>(includeHidden);
  for (const TableShopPackageData& package : ShopTable().ShopPackageData) {
    const bool isLimitedTimeOffer = package.Period > 0;
    if (!isLimitedTimeOffer || GetRemainingPurchases(package.ShopID) < 1) continue;
    const bool isAlreadyListed =
        std::ranges::find(offers, package.ShopID, &UIItem_Shop_Package::shopID) != offers.end();
    if (isAlreadyListed) continue;
    offers.push_back(CreateObject("layouts/cells/shop-offer", Owner()).Get<UIItem_Shop_Package>());
    // Must be set before Refresh, which finds the package and its end time by this ID.
    offers.back()->shopID = package.ShopID;
    offers.back()->Refresh();
  }
  // Sorts the offers by the time when they end.
  std::ranges::stable_sort(offers, {}, [](const UIItem_Shop_Package* offer) {
    const int endTime = UserDataManager::GetShopRefillTime(offer->shopID);
    // The ID decides between offers that end at the same time, so their order doesn't depend on
    // when their cells were created. (100, "b"), (100, "a") and (50, "c") become c, a, b.
    return std::pair(endTime, offer->shopID);
  });
  // Going from front to back, each step leaves the earlier cells in place. Cells that are already
  // at their index aren't touched.
  for (size_t i = 0; i < offers.size(); ++i)
    if (Owner().Children()[i] != &offers[i]->Owner()) offers[i]->Owner().SetSiblingIndex(int(i));
}

// ---- the daily shop ----

void UIItem_Shop_SlotItem_DailyShop::OnCreated() {
  ShopItem::OnCreated();
  // When a hero becomes fully awakened, his cards in the offer turn into soul stones.
  Listen(PlayerDataChanged(PlayerTopic::Heroes), [this] { Refresh(); });
}

void UIItem_Shop_SlotItem_DailyShop::Refresh() {
  const DailyShopData* offer = UserDataManager::UserShopData.GetDailyShopInfo(ShopItemNo);
  // The offer holds what was chosen for this player: the amount, the total price and the ID of the
  // hero or relic. The row holds what is fixed: the types and the price of one piece.
  const TableDailyShopData* row = offer ? ShopTable().GetTableDailyShopData(ShopItemNo, offer->ItemNo) : nullptr;
  Owner().SetActive(row);
  if (!row) return;
  const bool isCard = Function::IsHeroCard(row->RewardType) || Function::IsRelicCard(row->RewardType);
  const BigInteger amount = offer->RewardValue, price = offer->PriceValue;
  // For cards the widget needs the ID, for other rewards the amount. Five cards of hero 7 are
  // passed as {7}; the five appears in txt_Reward below.
  reward->Show(row->RewardType, {isCard ? BigInteger(offer->SubRewardID) : amount});
  // The amount of a RiftStone is already written on the reward widget, so this label counts the
  // stone as one.
  txt_Reward->SetText("x" + (row->RewardType == RiftStone ? "1" : GetMoneyString(amount, row->RewardType)));
  const CharacterData* hero = Function::IsHeroCard(row->RewardType)
                                  ? Table_Character::Instance()->GetCharacterData(CharacterType(offer->SubRewardID))
                                  : nullptr;
  const TableRelicItemData* relic =
      Function::IsRelicCard(row->RewardType) ? Table_Relic::Instance()->GetRelicData(offer->SubRewardID) : nullptr;
  const CurrencyType soulStone = GetSoulStoneIfFullyAwakened(row->RewardType, offer->SubRewardID);
  // Uses the same precedence as the reward widget, so that the name fits the picture when a hero
  // has become a soul stone.
  txt_Name->SetText(soulStone != None ? Translate("CurrencyName_" + Name(soulStone))
                    : hero            ? hero->Name()
                    : relic           ? relic->Name()
                                      : Translate("CurrencyName_" + Name(row->RewardType)));

  // Larger amounts cost less per piece. Shows this discount if it is more than 10%.
  const BigInteger fullPrice = BigInteger(row->PriceValue) * amount;
  const bool hasAmountDiscount = Function::IsHeroCard(row->RewardType) || Function::IsStone(row->RewardType);
  // Example: 20 pieces at 10 each have a full price of 200. If the offer costs 150, this is 75%,
  // and the label gets 25. At 184 it is 92%, which is too little to show. A full price of 0 counts
  // as 100%, which avoids a division by zero.
  const float pricePercent =
      fullPrice > 0 && hasAmountDiscount ? float(price.ToInt()) / float(fullPrice.ToInt()) * 100 : 100;
  const bool isDiscountVisible = !offer->SoldOut && pricePercent < 90;
  go_Discount->SetActive(isDiscountVisible);
  txt_Discount->SetText(FormatText(Translate("Desc_Sale"), int(std::nearbyint(100 - pricePercent))));
  UIBuyButton& buyButton = *buy;
  const CurrencyType soldType = soulStone != None ? soulStone : row->RewardType;
  // Names the sold type, the ID, the amount and the price, so the text changes with each of them,
  // also when cards turn into soul stones.
  buyButton.SetOffer(FormatText("{0} {1} x{2}, {3}", Name(soldType), offer->SubRewardID, amount, price));
  if (offer->SoldOut)
    buyButton.ShowSoldOut();
  else
    buyButton.ShowPrice(row->PriceType, price, isDiscountVisible ? fullPrice : 0);
}

void UIItem_Shop_SlotItem_DailyShop::OnClick_Buy() { BuyDailyOffer(ShopItemNo); }

void UIItem_Shop_DailySecretShop::OnCreated() {
  ShopItem::OnCreated();
  // These buttons replace the offers, but at midnight the shop gets new ones anyway. A tap right after midnight was
  // still meant to replace the old offers.
  Listen(UserScheduleManager::Get(SchedulerType::DailyReset).TimerEnd, [this] {
    for (Button* button : {&*ByAdvert, &*ByMoney}) button->RestartTapDelay();
  });
}

void UIItem_Shop_DailySecretShop::Refresh() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  const UserShopData& shop = UserDataManager::UserShopData;
  const int secondsUntilMidnight = TimeManager::GetTimeUntilNextDay(inLocalTime);
  // The days of the shop change at local midnight, but the countdown needs a timestamp. Adding the
  // remaining seconds to the current one works in any time zone: at 22:00 local time, 7200 are
  // added.
  txt_ResetTimer->CountDownTo(GetCurrentTimestamp() + secondsUntilMidnight);
  txt_ResetCount_Ads->SetText(FormatText("{0}/{1}", shop.ResetCount_Ads, config.DailyShopResetCount_Ads));
  txt_ResetCount_Currency->SetText(
      FormatText("{0}/{1}", shop.ResetCount_Currency, config.DailyShopResetCount_Currency));
  Price->Show(config.DailyShopResetCount_CurrenyType, config.DailyShopResetCount_Currency_Value);
  Button &resetByAdvertButton = *ByAdvert, &resetByCurrencyButton = *ByMoney;
  // The counters hold the resets that are left, not those already used, so a button is disabled at
  // 0.
  resetByAdvertButton.SetEnabled(shop.ResetCount_Ads > 0);
  resetByCurrencyButton.SetEnabled(shop.ResetCount_Currency > 0);
}

void UIItem_Shop_DailySecretShop::OnClick_Reset_Ads() {
  // Both buttons lead to the same function; the flag just chooses the way to pay.
  constexpr bool byAdvert = true;
  PayAndReplaceDailyOffers(byAdvert);
}
void UIItem_Shop_DailySecretShop::OnClick_Reset_Currency() {
  constexpr bool byAdvert = false;
  PayAndReplaceDailyOffers(byAdvert);
}
