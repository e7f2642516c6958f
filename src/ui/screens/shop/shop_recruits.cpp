/*
 * Fills the recruitment section of the shop: bells and relic boxes, the audition with its special
 * heroes, and the entry to the Miracle Box. A bell or box chooses the largest set that the player
 * can pay for, and uses this choice for its price, badge, info and purchase alike. The audition
 * shows its heroes while UserShopData has some; otherwise it gets new ones behind a curtain
 * animation. The text functions and GetAuditionCurrency keep titles, chances and rewards
 * consistent wherever they are used.
 */
#include "ui/screens/shop/shop_recruits.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/exchange.h"
#include "shop/purchases.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/cards/hero_figure.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/shop/audition_popup.h"
#include "ui/screens/shop/exchange_shop.h"
#include "ui/screens/shop/recruit_chances.h"
#include "ui/screens/shop/shop.h"

COMPONENT(UIItem_Shop_Gotcha)
COMPONENT(UIAuditionHero)
COMPONENT(UIItem_Shop_HeroRecruitList_Special)
COMPONENT(UIItem_Shop_Exchange)

using enum CurrencyType;

namespace {
const Table_Shop& ShopTable() { return *Table_Shop::Instance(); }
bool IsTutorialActive(TutorialType tutorial) { return Session::Current().CurrentTutorial == tutorial; }
}  // namespace

// ---- bells and relic boxes ----

void UIItem_Shop_Gotcha::OnCreated() {
  ShopItem::OnCreated();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] {
    // A hidden item can wait, because OnEnter refreshes it when its screen is opened.
    if (Owner().IsShown()) Refresh();
  });
}

// Falls back to the first set if no larger one is affordable, so the result alone doesn't mean
// that the player can pay; CanPay checks this. With 12 tickets and sets for 1 and 10, it returns
// the one for 10. The reference points into `items`, or to a static empty set.
const UIItem_Shop_Gotcha::SetItem& UIItem_Shop_Gotcha::GetLargestAffordableSetItem() const {
  static const SetItem emptySetItem;
  if (items.empty()) return emptySetItem;
  const SetItem* largestSetItem = &items.front();
  const TableShopPriceData* firstProduct = ShopTable().GetTableShopPriceData(largestSetItem->ShopID);
  // The tutorial must get the first set, however many tickets the player has.
  if (!firstProduct || IsTutorialActive(TutorialType::Tutorial_RecruitHero)) return *largestSetItem;
  // The balance is read once, for the currency of the first set, so all sets of an item must have
  // the same currency.
  const BigInteger ownedTickets = UserDataManager::UserResourceData.GetCurrency(firstProduct->PriceType);
  for (const SetItem& setItem : items) {
    const TableShopPriceData* product = ShopTable().GetTableShopPriceData(setItem.ShopID);
    const bool canPay = product && ownedTickets >= product->Price && ownedTickets >= setItem.MinPrice;
    // Because the comparison is strict, the earlier of two sets with equal MinPrice is kept.
    if (canPay && setItem.MinPrice > largestSetItem->MinPrice) largestSetItem = &setItem;
  }
  return *largestSetItem;
}

bool UIItem_Shop_Gotcha::CanPay() const {
  const TableShopPriceData* product = ShopTable().GetTableShopPriceData(GetLargestAffordableSetItem().ShopID);
  return product && UserDataManager::UserResourceData.GetCurrency(product->PriceType) >= product->Price;
}

void UIItem_Shop_Gotcha::Refresh() {
  const TableShopPriceData* product = ShopTable().GetTableShopPriceData(GetLargestAffordableSetItem().ShopID);
  if (!product) return Owner().SetActive(false);
  const bool isHeroRecruit = product->RewardType == Hero_Silver || product->RewardType == Hero_Gold;
  if (txt_Title) txt_Title->SetTranslationKey(GetRecruitTitleKey(product->RewardType));
  constexpr bool isOnLightBackground = true;
  if (txt_PitySystem) txt_PitySystem->SetText(MakePityText(product->RewardType, isOnLightBackground));
  ShowDropRates(product->RewardType);
  UIBuyButton& buyButton = *buy;
  // The chosen set can change whenever the number of tickets does, so the button is told which
  // product it sells now.
  buyButton.SetOffer(product->ShopID);
  buyButton.SetTitle(
      FormatText(Translate(isHeroRecruit ? "Button_RecruitCount" : "Button_OpenCount"), product->Reward.ToInt()));
  // The first recruitment is part of a tutorial, and is free.
  const bool isFree = product->PriceType == HeroTicket_Silver && IsTutorialActive(TutorialType::Tutorial_RecruitHero);
  // A running cooldown hides the price, even if the recruitment would be free.
  if (GetOfferCooldown(product->ShopID) > 0)
    buyButton.ShowCountdownTo(UserDataManager::GetShopRefillTime(product->ShopID));
  else
    buyButton.ShowPrice(isFree ? Free : product->PriceType, product->Price);
  // A free recruitment gets neither the badge nor the advert hint.
  if (go_Noti) go_Noti->SetActive(!isFree && CanPay());
  if (go_Advert) go_Advert->SetActive(!isFree);
}

void UIItem_Shop_Gotcha::ShowDropRates(CurrencyType recruitType) {
  const TableGotchaRatio* row = ShopTable().GetTableGotchaRatio(recruitType);
  // The index is both the tier and the position in the two widget lists, so both must be in the
  // order of Tier, with a label for each tier object. Without a row, the rates are 0 and all tiers
  // are hidden.
  for (size_t tier = 0; tier < go_Tiers.size(); ++tier) {
    const float dropRate = row ? row->GetRatio(Tier(tier)) : 0;
    go_Tiers[tier].SetActive(dropRate > 0);
    txt_Ratios[tier].SetText(FormatPercent(dropRate));
  }
}

void UIItem_Shop_Gotcha::OnClick_Buy() { BuyProduct(GetLargestAffordableSetItem().ShopID); }

void UIItem_Shop_Gotcha::OnClick_Info() {
  if (const TableShopPriceData* product = ShopTable().GetTableShopPriceData(GetLargestAffordableSetItem().ShopID))
    UIPopup_HeroRecruit_GotchaTable::Open(Translate(GetRecruitTitleKey(product->RewardType)), product->RewardType);
}

std::string GetRecruitTitleKey(CurrencyType recruitType) {
  switch (recruitType) {
    case Hero_Silver: return "Title_Recruit_Silver";
    case Hero_Gold: return "Title_Recruit_Gold";
    default: return "Title_" + Name(recruitType);
  }
}

std::string MakePityText(CurrencyType recruitType, bool isOnLightBackground) {
  const TablePitySystem* pity = ShopTable().GetTablePitySystem(recruitType);
  if (!pity) return "";
  const bool isHeroRecruit = recruitType == Hero_Silver || recruitType == Hero_Gold;
  const int drawsUntilGuarantee =
      std::max(1, pity->PityCount - UserDataManager::UserShopData.GetGotchaCount(recruitType));
  return FormatText(Translate(isHeroRecruit ? "Desc_PitySystem_Hero" : "Desc_PitySystem_Relic"), drawsUntilGuarantee,
                    Table_Language::Instance()->GetTierLanguage(pity->PityTier, isOnLightBackground));
}

std::string FormatPercent(float percent) {
  // Rounds to one decimal and drops a zero: 12.34 becomes "12.3%", and 5 becomes "5%".
  std::string text = FormatText("{0:F1}", percent);
  if (text.ends_with(".0")) text.resize(text.size() - 2);
  return text + "%";
}

std::string GetSurpriseTextKey() {
  constexpr int randomHeroPage = 1, firstExchangeNo = 1;
  // The text depends on the first exchange of page 1 alone: it changes once this exchange has just
  // fully awakened heroes to offer.
  return OffersOnlyFullyAwakeHeroes(randomHeroPage, firstExchangeNo) ? "Desc_Exchange_01_Full" : "Desc_Exchange_01";
}

// ---- the audition ----

CurrencyType GetAuditionCurrency(CharacterType hero) {
  const Tier tier = GetHeroTier(hero);
  // A legend is represented by pieces even if he isn't fully awakened. Heroes of other tiers
  // become a currency just when they need no more cards, and None means that the hero himself is
  // shown.
  if (tier == Tier::Legend) return HeroPiece_Legend;
  return UserDataManager::UserHeroData.IsFullyAwake(hero) ? Function::GetHeroPice(tier) : None;
}

void UIAuditionHero::Show(CharacterType hero, bool isAvailable) {
  // Both members must be set before ShowReward, which reads them.
  hero_ = hero;
  isAvailable_ = isAvailable;
  ApplyTierSkins(Owner(), GetHeroTier(hero));
  Figure->SetArt(SpriteManager::GetCharacterSprite(hero, int(HeroCrop::Whole)));
  ShowReward();
  if (ClipPlayer* player = Figure->Owner().Get<ClipPlayer>()) player->Play();
  Sparks->SetActive(false);
  SetLight(isAvailable);
  SetCovered(!isAvailable);
  // Skips the animation that SetCovered has started.
  ClipPlayer& coverAnimation = *Owner().Get<ClipPlayer>();
  coverAnimation.JumpTo(coverAnimation.GetCurrentClip()->length);
  // SetCovered has activated the cover even for an available hero, so its final state is set here.
  Cover->SetActive(!isAvailable);
}

void UIAuditionHero::ShowReward() {
  // Shows either the icon of the currency or the figure, not both. The level hint and the progress
  // need a hero who is still available and isn't replaced by a currency.
  const CurrencyType currency = GetAuditionCurrency(hero_);
  Image& currencyIcon = *Piece;
  currencyIcon.Owner().SetActive(currency != None);
  if (currency != None) currencyIcon.SetPicture(SpriteManager::GetSprite(currency));
  Figure->Owner().SetActive(currency == None);
  const bool hasProgress = isAvailable_ && currency == None;
  go_LevelNew->SetActive(hasProgress && UserDataManager::UserHeroData.GetHeroCardLevel(hero_) < 1);
  Progress->Show(hasProgress ? hero_ : CharacterType::None);
}

void UIAuditionHero::SetCovered(bool isCovered) {
  // Needed in both directions: when uncovering, the cover must be visible while it is animated
  // away.
  Cover->SetActive(true);
  Owner().Get<ClipPlayer>()->Play(isCovered ? "shows/audition#cover" : "shows/audition#uncover");
}

void UIAuditionHero::SetLight(bool isLit) { Spotlight->SetActive(isLit); }

void UIAuditionHero::Cheer() {
  Sparks->SetActive(true);
  if (ClipPlayer* player = Figure->Owner().Get<ClipPlayer>()) player->Play("ui/hero#cheer");
}

void UIAuditionHero::OnClick_Slot() {
  const Image& currencyIcon = *Piece;
  // Asks the same function as ShowReward, so that the tap explains what the picture shows: the
  // currency or the hero.
  if (const CurrencyType currency = GetAuditionCurrency(hero_); currency != None)
    ShowCurrencyBubble(Owner(), currencyIcon.Owner(), currency);
  else if (hero_ != CharacterType::None)
    UIPopup_HeroInfo::Open(hero_);
}

void UIItem_Shop_HeroRecruitList_Special::OnCreated() {
  Listen(PlayerDataChanged(PlayerTopic::SpecialRecruit), [this] { Refresh(); });
  // Also refreshes when hero data changes, because the audition shows the player's progress with each hero.
  Listen(PlayerDataChanged(PlayerTopic::Heroes), [this] {
    const bool hasSpecialRecruitHeroes = UserDataManager::UserShopData.IsSpecialRecruitState;
    // Without heroes, Refresh would start the curtain animation, and a change of hero data is no
    // reason for that.
    if (Owner().IsShown() && hasSpecialRecruitHeroes) Refresh();
  });
  Listen(UserResourceManager::OnRefreshResource(HeroTicket_Crystal), [this] { SetNoti(); });
  Listen(ani_Transition->event, [this](const ClipEvent& event) {
    // The closing clip sends this event when the heroes may be exchanged. New heroes are chosen
    // first, and then the curtain opens.
    if (event.name != "Reroll") return;
    UserDataManager::UserShopData.RerollSpecialRecruit();
    ani_Transition->Play("shows/audition#open-curtain");
  });
}

void UIItem_Shop_HeroRecruitList_Special::Refresh(bool onEnterPage) {
  constexpr TutorialType tutorial = TutorialType::Tutorial_RecruitHero_Special;
  // The section also appears during its own tutorial, which can't be done yet at that time.
  Owner().SetActive(UserDataManager::IsClearTutorial(tutorial) || IsTutorialActive(tutorial));
  if (!Owner().IsActive()) return;
  UserShopData& shop = UserDataManager::UserShopData;
  const bool hasSpecialRecruitHeroes = shop.IsSpecialRecruitState;
  if (hasSpecialRecruitHeroes) {
    txt_Time->CountDownTo(UserDataManager::SpecialRecruitTime());
    for (size_t i = 0; i < characterSlots.size(); ++i)
      if (const HeroRecruitSpecialData* auditionHero = shop.GetHeroSpecialRecruitData(int(i) + 1))
        characterSlots[i].Show(auditionHero->CharacterType, !auditionHero->IsRecruit);
  } else if (Owner().IsShown() && !IsPopupOpen("UIPopup_HeroRecruit_Special")) {
    // When the tab is entered, the heroes are replaced at once and the curtain just opens. If the
    // player is already looking, the curtain closes first, and the event in OnCreated replaces
    // them. While the popup of the audition is open, neither happens.
    if (onEnterPage) shop.RerollSpecialRecruit();
    ani_Transition->Play(onEnterPage ? "shows/audition#open-curtain" : "shows/audition#close-curtain");
  }
  SetNoti();
}

void UIItem_Shop_HeroRecruitList_Special::SetNoti() {
  go_Noti->SetActive(UserDataManager::UserShopData.EnableSpecialRecruit() ||
                     IsTutorialActive(TutorialType::Tutorial_RecruitHero_Special));
}

void UIItem_Shop_HeroRecruitList_Special::OnClick_OpenPopup() {
  // Without heroes, such as while the curtain closes, a tap does nothing.
  if (UserDataManager::UserShopData.IsSpecialRecruitState) UIPopup_HeroRecruit_Special::Open();
}

// ---- the Miracle Box ----

void UIItem_Shop_Exchange::OnCreated() {
  ShopItem::OnCreated();
  // Currencies decide about the badge, and the awakening of heroes about the text, so both signals
  // are needed.
  for (Signal<>* signal : {&UserResourceManager::OnRefreshResource(None), &PlayerDataChanged(PlayerTopic::Heroes)})
    Listen(*signal, [this] {
      if (Owner().IsShown()) Refresh();
    });
}

void UIItem_Shop_Exchange::Refresh() {
  txt_Surprise->SetTranslationKey(GetSurpriseTextKey());
  go_Noti->SetActive(CanAffordAnyExchange());
}

void UIItem_Shop_Exchange::OnClick_Button() {
  // The check prevents a quick second tap from opening the popup twice.
  if (!IsPopupOpen("UIPopup_ExchangeShop")) UIPopup_ExchangeShop::Open();
}
