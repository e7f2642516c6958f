/*
 * Lets the player draw heroes from the current offers and shows each result with coroutine
 * animations. OnClick_Recruit settles the draw first. ShowRecruitedHero then displays it:
 * spotlight, name plate, a popup for a new hero, a wait for a tap, and at last SetSlot, which
 * reloads the widgets from the shop data. SetEnableTouch sets isAnimationRunning_, and closing,
 * drawing, rerolling and the refresh of hero progress all check this flag. Prices and rates follow
 * the selected multiplier at once, while OnUpdate moves the shown card counts toward it. The
 * second popup compares the tier chances of two neighboring levels.
 */
#include "ui/screens/shop/audition_popup.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/world/world.h"
#include "foundation/runtime/session.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/heroes/new_hero.h"
#include "ui/screens/shop/recruit_chances.h"

POPUP(UIPopup_HeroRecruit_Special)
POPUP(UIPopup_HeroRecruit_Special_LevelUp)

namespace {
UserShopData& ShopData() { return UserDataManager::UserShopData; }
const Table_Shop& ShopTable() { return *Table_Shop::Instance(); }
const TableShopPriceData* FindPityProduct() { return ShopTable().GetTableShopPriceData("Hero_Special_Pity"); }
float GetPityCount() { return float(BigInteger(ShopData().SpecialRecruitPityCount).ToInt()); }
bool IsTutorialActive() { return Session::Current().CurrentTutorial == TutorialType::Tutorial_RecruitHero_Special; }
}  // namespace

void UIPopup_HeroRecruit_Special::Initialize() {
  if (!ShopData().IsSpecialRecruitState) ShopData().RerollSpecialRecruit();
  // Only sets a flag, so several signals in a row lead to a single refresh in OnUpdate.
  Listen(PlayerDataChanged(PlayerTopic::Heroes), [this] { isHeroProgressDirty_ = true; });
  Listen(txt_Time->ended, [this] { SetButton(); });  // from now on, the player can replace the heroes without paying
  const TableShopPriceData* pityProduct = FindPityProduct();
  // Without a product row, the gauge still gets a maximum above zero.
  const float neededPityCount = pityProduct ? float(pityProduct->Price.ToInt()) : 1;
  // The lambda copies neededPityCount because the gauge keeps using it after Initialize has
  // returned. The label rounds the count, but the objects for a full gauge compare the unrounded
  // value.
  gauge_Pity->Initialize(GetPityCount(), neededPityCount, [this, neededPityCount](float pityCount) {
    txt_Pity->SetText(FormatText("{0}/{1}", int(std::nearbyint(pityCount)), int(neededPityCount)));
    go_PityFullObjects->SetActive(pityCount >= neededPityCount);
  });
  if (!pityProduct) return;
  img_PityPrice->SetPicture(SpriteManager::GetSprite(pityProduct->PriceType));
  img_PityReward->SetPicture(SpriteManager::GetSprite(pityProduct->RewardType));
  txt_PityReward->SetText(pityProduct->Reward.ToString());
}

void UIPopup_HeroRecruit_Special::OnEnter() {
  ShowOwnedCurrencies();
  SetSlot();
  constexpr int lowestMultiplier = 1;
  // Resets the selection of an earlier visit. SetSlot has just used the old multiplier, so this
  // call also brings the rates and the price back in line.
  OnClick_Multiply(lowestMultiplier);
  SetEnableTouch(true);
}

// Updates the audition on the shop page, then offers packages for the new heroes.
void UIPopup_HeroRecruit_Special::Destroy() {
  PlayerDataChanged(PlayerTopic::SpecialRecruit).Emit();
  for (const CharacterType hero : newHeroesForOffers_) GameCallbacks::Get().CheckPackage_HeroGrowth_NewHero(hero);
}

void UIPopup_HeroRecruit_Special::Close() {
  if (!isAnimationRunning_) IUIPopup::Close();
}

// Allows or blocks taps. Taps are blocked during an animation.
void UIPopup_HeroRecruit_Special::SetEnableTouch(bool enable) {
  isAnimationRunning_ = !enable;
  closeButton_->SetActive(enable);
  go_BlockTouch->SetActive(!enable);
  Object &buttonPanel = *Board, &darkBackdrop = *Shadow;
  // The panel and the backdrop are never visible together: one shows while taps are allowed, the
  // other while they are blocked.
  buttonPanel.SetActive(enable);
  darkBackdrop.SetActive(!enable);
}

// ---- prices and heroes ----

// Shows how much the player has of each currency that this popup accepts.
void UIPopup_HeroRecruit_Special::ShowOwnedCurrencies() {
  // Products that share a currency add it only once. The order of the product list decides the
  // order of the balances.
  std::vector<CurrencyType> priceTypes;
  for (const char* productId : {"Hero_Special_01_01", "Hero_Special_01_02", "Hero_Special_01_03", "Hero_Special_02_01",
                                "Hero_Special_02_02", "Hero_Special_02_03", "Hero_Special_Retry"})
    if (const TableShopPriceData* row = ShopTable().GetTableShopPriceData(productId);
        row && !Contains(priceTypes, row->PriceType))
      priceTypes.push_back(row->PriceType);
  constexpr int neededAmount = 1;
  // Surplus widgets are hidden together with their parent. With two currencies and three widgets,
  // the third one disappears.
  for (size_t i = 0; i < balances.size(); ++i) {
    balances[i].Owner().Parent()->SetActive(i < priceTypes.size());
    if (i < priceTypes.size()) balances[i].Show(priceTypes[i], neededAmount);
  }
}

// Reloads everything that depends on the saved offers. The animations call it at the moment when
// the player may see the new state, not earlier.
void UIPopup_HeroRecruit_Special::SetSlot() {
  txt_Time->CountDownTo(UserDataManager::SpecialRecruitTime());
  for (size_t i = 0; i < slots.size(); ++i) {
    // Offer numbers start at 1, but widget indexes start at 0. A slot without an offer keeps its
    // previous look.
    const HeroRecruitSpecialData* offer = ShopData().GetHeroSpecialRecruitData(int(i) + 1);
    if (!offer) continue;
    slots[i].Show(offer->CharacterType, !offer->IsRecruit);
    img_Tiers[i].SetPicture("icon/Tier_" + Name(GetHeroTier(offer->CharacterType)));
  }
  // Uses the shown multiplier instead of the selected one, so the numbers don't jump while
  // OnUpdate is still counting.
  SetMultiplyRatio(shownCardCountMultiplier_);
  RefreshDropRates();
  go_NamePlate->SetActive(false);
  go_Question->SetActive(false);
  gauge_Pity->SetTarget(GetPityCount(), withAnimation);
  SetButton();
}

// The rates depend on the multiplier as well as on the offers, so both SetSlot and
// OnClick_Multiply must call this. A slot that isn't in the map gets an empty label.
void UIPopup_HeroRecruit_Special::RefreshDropRates() {
  const OrderedMap<int, float> ratesBySlotNo = GetSpecialRecruitDropRates(selectedCardCountMultiplier_);
  for (size_t i = 0; i < txt_Rates.size(); ++i) {
    const float* rate = ratesBySlotNo.Find(int(i) + 1);
    txt_Rates[i].SetText(rate ? Function::FormatNumber(*rate) + "%" : "");
  }
}

void UIPopup_HeroRecruit_Special::SetButton() {
  // There are three cases: no value hides the button, an amount of 0 is shown as free, and a
  // larger amount is shown as a price.
  const std::optional<SpecialRecruitPrice> price = GetSpecialRecruitPrice(selectedCardCountMultiplier_);
  go_ButtonRecruit->SetActive(price.has_value());  // hidden after two heroes were drawn
  txt_Recruit->SetTranslationKey(GetUsedSpecialRecruitCount() > 0 ? "Button_OneMore" : "Button_Recruit");
  if (price && price->amount > 0)
    RecruitPrice->Show(price->type, price->amount);
  else
    RecruitPrice->ShowFree();
  const TableShopPriceData* rerollProduct = ShopTable().GetTableShopPriceData("Hero_Special_Retry");
  if (rerollProduct && !IsSpecialRerollFree())
    RetryPrice->Show(rerollProduct->PriceType, rerollProduct->Price);
  else
    RetryPrice->ShowFree();
}

// The multiplier is also the number of its button: 2 lights up the widgets at index 1. The card
// counts aren't set here, because OnUpdate lets them run to the new value.
void UIPopup_HeroRecruit_Special::OnClick_Multiply(int multiplier) {
  selectedCardCountMultiplier_ = multiplier;
  for (size_t i = 0; i < go_EnableMultiply.size(); ++i) {
    const bool isSelected = int(i) + 1 == multiplier;
    go_DisableMultiply[i].SetActive(!isSelected);
    go_EnableMultiply[i].SetActive(isSelected);
  }
  RefreshDropRates();
  SetButton();
}

// Accepts fractions, because OnUpdate passes the values between two multipliers. For example, 10
// cards at 1.26 are shown as x13.
void UIPopup_HeroRecruit_Special::SetMultiplyRatio(float multiplier) {
  for (size_t i = 0; i < txt_Counts.size(); ++i)
    if (const HeroRecruitSpecialData* offer = ShopData().GetHeroSpecialRecruitData(int(i) + 1))
      txt_Counts[i].SetText(FormatText("x{0}", int(std::nearbyint(float(offer->Count) * multiplier))));
}

void UIPopup_HeroRecruit_Special::OnUpdate(float seconds) {
  // Waits for the end of the animation, because the new number of cards would reveal which hero was drawn.
  if (isHeroProgressDirty_ && !isAnimationRunning_) {
    isHeroProgressDirty_ = false;
    for (UIAuditionHero* slot : slots) slot->ShowReward();
  }
  const float targetMultiplier = float(selectedCardCountMultiplier_);
  // The exact comparison of floats works because std::clamp returns the target itself as soon as
  // it is within reach.
  if (shownCardCountMultiplier_ == targetMultiplier) return;
  constexpr float maxMultiplierDifference = 2;  // from multiplier 1 to multiplier 3
  // The speed is constant. With 0.2 seconds for the full range, a frame of 0.02 seconds changes
  // the multiplier by 0.2, so 1 to 3 takes ten frames and 1 to 2 only five.
  const float maxChange = maxMultiplierDifference * seconds / changeMultiplyTime;
  shownCardCountMultiplier_ =
      std::clamp(targetMultiplier, shownCardCountMultiplier_ - maxChange, shownCardCountMultiplier_ + maxChange);
  SetMultiplyRatio(shownCardCountMultiplier_);
}

void UIPopup_HeroRecruit_Special::OnClick_LevelInfo() {
  UIPopup_HeroRecruit_GotchaTable::Open(
      FormatText(Translate("Desc_AppearanceRate"), Translate("Title_RecruitHero_Special")),
      CurrencyType::Hero_Special);  // shows the chances of all heroes, not only of the three heroes in this popup
}

void UIPopup_HeroRecruit_Special::OnClick_Pity() {
  // The callback can run after this popup is gone, so it holds a handle and checks it instead of
  // capturing this.
  const Handle<UIPopup_HeroRecruit_Special> self = this;
  const auto refillGaugeFromZero = [self] {
    if (!self) return;
    // Jumps to zero first. Otherwise the gauge would run backward from the old count to the rest,
    // instead of filling up from empty.
    self->gauge_Pity->SetTarget(0, withoutAnimation);
    self->gauge_Pity->SetTarget(GetPityCount(), withAnimation);
  };
  const bool wasRewardGranted = ShopData().UseSpecialRecruitPityCount(refillGaugeFromZero);
  if (wasRewardGranted) return;
  if (const TableShopPriceData* pityProduct = FindPityProduct())
    ShowCurrencyBubble(Owner(), img_PityReward->Owner(), pityProduct->RewardType);
}

// ---- animations ----

void UIPopup_HeroRecruit_Special::OnClick_Recruit() {
  if (isAnimationRunning_) return;
  // The result is fixed before the animation starts, so neither a skip nor another multiplier can
  // change it. An empty result means that nothing was drawn, and then no animation starts.
  const std::optional<SpecialRecruitResult> recruitResult = RecruitSpecial(selectedCardCountMultiplier_);
  if (!recruitResult) return;
  // Only remembered here. Destroy checks the packages, so the check can't interrupt the reveal.
  if (recruitResult->isNew) newHeroesForOffers_.push_back(recruitResult->hero);
  Start(ShowRecruitedHero(*recruitResult));
}

void UIPopup_HeroRecruit_Special::OnClick_Retry() {
  // The order of the conditions matters: the reroll itself is the second one, so it must not be
  // reached during an animation.
  if (!isAnimationRunning_ && RerollSpecialRecruit()) Start(PlayRerollAnimation());
}

Routine UIPopup_HeroRecruit_Special::PlayRerollAnimation() {
  constexpr float coverSeconds = 0.5f, uncoverSeconds = 0.4f;
  SetEnableTouch(false);
  for (UIAuditionHero* slot : slots) slot->SetCovered(true);
  co_await RealSeconds(coverSeconds);
  // Swaps the heroes while the covers hide them, so the player doesn't see the change.
  SetSlot();
  for (UIAuditionHero* slot : slots) slot->SetCovered(false);
  co_await RealSeconds(uncoverSeconds);
  SetEnableTouch(true);
}

// Takes the result by value, because a coroutine keeps its own copy across each co_await, while a
// reference could outlive the caller's object.
Routine UIPopup_HeroRecruit_Special::ShowRecruitedHero(SpecialRecruitResult recruitResult) {
  SetEnableTouch(false);
  co_await PlaySpotlight(recruitResult);
  Shadow->SetActive(false);
  UIAuditionHero& drawnSlot = slots[size_t(recruitResult.offerNo - 1)];
  drawnSlot.SetCovered(false);
  drawnSlot.Cheer();
  SoundManager::ActiveSound(SoundType::OutGame_TADA);
  const CurrencyType currency = GetAuditionCurrency(recruitResult.hero);
  // A hero with an audition currency is shown under the name of that currency, and any other hero
  // under the name from the character table.
  txt_CharacterName->SetText(currency != CurrencyType::None
                                 ? Translate("CurrencyName_" + Name(currency))
                                 : Table_Character::Instance()->GetCharacterData(recruitResult.hero)->Name());
  txt_Gain->SetText(fmt::format("x{}", recruitResult.cards));
  go_NamePlate->SetActive(true);
  co_await RealSeconds(0.5f);
  if (recruitResult.isNew) {
    const TableShopPriceData* row = ShopTable().GetTableShopPriceData("Hero_Special_01");
    const CurrencyType paidTicket = row ? row->PriceType : CurrencyType::HeroTicket_Crystal;
    const Handle<NewHeroPopup> popup = NewHeroPopup::OpenFor(recruitResult.hero, paidTicket, {}, recruitResult.cards);
    // The handle becomes empty when the popup is gone. Until then, the reveal pauses here.
    co_await Until([&popup] { return !popup; });
  }
  // Cleared right before the wait, so a tap from an earlier part of the reveal doesn't skip the
  // name plate.
  isTapped_ = false;
  co_await Until([this] { return isTapped_; });
  if (recruitResult.isLevelUp) UIPopup_HeroRecruit_Special_LevelUp::Open();
  // Only now do the gauge, the price and the drawn marks change. The next line ends the block,
  // after which OnUpdate also refreshes the hero progress if it was waiting.
  SetSlot();
  SetEnableTouch(true);
}

// Covers the heroes and moves a spotlight from hero to hero. The spotlight stops at the drawn hero.
Routine UIPopup_HeroRecruit_Special::PlaySpotlight(SpecialRecruitResult recruitResult) {
  go_Question->SetActive(true);
  go_Skip->SetActive(!IsTutorialActive());
  isSkipped_ = false;
  const size_t drawnSlot = size_t(recruitResult.offerNo - 1);
  std::vector<size_t> coveredSlots;
  for (size_t i = 0; i < slots.size(); ++i) {
    const HeroRecruitSpecialData* offer = ShopData().GetHeroSpecialRecruitData(int(i) + 1);
    // The drawn hero may already be marked as recruited, so it needs the exception. It must be in
    // the list, because the spotlight can only stop there. If offer 1 was drawn earlier and offer
    // 3 now, the indexes 1 and 2 are covered.
    const bool couldBeDrawn = offer && (!offer->IsRecruit || i == drawnSlot);
    if (!couldBeDrawn) continue;
    coveredSlots.push_back(i);
    slots[i].SetCovered(true);
  }
  SoundManager::ActiveSound(SoundType::OutGame_HeroRecruit_Drumroll);
  const double startTime = GetWorld().time.real;
  size_t litIndex = size_t(GetRandom().Int(0, int(coveredSlots.size())));
  for (double nextMoveTime = startTime + 0.4; !isSkipped_;) {
    // Wakes up early on a skip, so the player doesn't have to wait for the next move.
    co_await Until([this, &nextMoveTime] { return isSkipped_ || GetWorld().time.real >= nextMoveTime; });
    litIndex = (litIndex + 1) % coveredSlots.size();
    for (const size_t slotIndex : coveredSlots) slots[slotIndex].SetLight(slotIndex == coveredSlots[litIndex]);
    const float progress = float(GetWorld().time.real - startTime) / spotlightTime;
    // Both conditions are needed: the time must be over and the light must be on the drawn hero.
    // With three covered heroes, up to two more moves can follow after the time is over.
    if (progress > 1 && coveredSlots[litIndex] == drawnSlot) break;
    // The spotlight slows down: it stays 0.09 seconds at the start, 0.14 at half time and 0.49 at
    // the end. The limit of 1 keeps the last moves from getting even slower.
    const double secondsAtThisHero = 0.09 + 0.4 * std::pow(std::min(progress, 1.f), 3);
    nextMoveTime = GetWorld().time.real + secondsAtThisHero;
  }
  // After a skip, the light can be on another hero, so it is set once more.
  for (const size_t slotIndex : coveredSlots) slots[slotIndex].SetLight(slotIndex == drawnSlot);
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopSound(SoundType::OutGame_HeroRecruit_Drumroll);
  go_Skip->SetActive(false);
  go_Question->SetActive(false);
}

// ---- the popup for a new level ----

void UIPopup_HeroRecruit_Special_LevelUp::OnEnter() {
  // The saved level is already the new one, so the old chances are in the row before it.
  const int level = ShopData().SpecialRecruitLevel;
  txt_Level->SetText(std::to_string(level));
  const auto *oldRow = ShopTable().GetTableGotchaRatio_Special(level - 1),
             *newRow = ShopTable().GetTableGotchaRatio_Special(level);
  // If one of the two rows doesn't exist, there is nothing to compare and the labels stay as they
  // are.
  for (size_t tier = 0; oldRow && newRow && tier < txt_PrevRatios.size(); ++tier) {
    const auto oldRatio = oldRow->GetTierRatio(Tier(tier)), newRatio = newRow->GetTierRatio(Tier(tier));
    txt_PrevRatios[tier].SetText(FormatPercent(oldRatio));
    txt_NextRatios[tier].SetText(FormatPercent(newRatio));
    txt_SameRatios[tier].SetText(FormatPercent(newRatio));
    // Only a raised chance shows the comparison. A change from 60% to 59% appears as a single
    // label with 59%, like an unchanged chance.
    const bool hasIncreased = newRatio > oldRatio;
    go_RaisedRatios[tier].SetActive(hasIncreased);
    txt_SameRatios[tier].Owner().SetActive(!hasIncreased);
  }
}
