/*
 * Runs the exchanges of the Miracle Box on several pages. StartExchange pays and stores the
 * result, then plays a clip whose events open the popup for the hero and finish the exchange. On
 * the hero selection page, UIPopup_ExchangeSelect supplies the item and the count first.
 * isExchangeAnimationRunning_ stays true from the payment to EndExchange and blocks closing,
 * changing pages and starting another exchange. RefreshPage redraws the rows, tabs and count after
 * each change.
 */
#include "ui/screens/shop/exchange_shop.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/money.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/shop.h"
#include "ui/screens/heroes/new_hero.h"
#include "ui/screens/shop/exchange_select.h"
#include "ui/screens/shop/shop_recruits.h"

COMPONENT(UIExchangeRow)
POPUP(UIPopup_ExchangeShop)

namespace {
constexpr int heroSelectionPage = 2, pageWithAdjustableCount = 3;
constexpr int firstExchangeNo = 1;
const TableExchangeData* FindExchangeData(int page, int exchangeNo) {
  return Table_Shop::Instance()->GetTableExchangeData(page, exchangeNo);
}

// Relies on the card types following each other in CurrencyType in the same order as the tiers.
CurrencyType GetHeroCardType(Tier tier) { return CurrencyType(int(CurrencyType::Hero_Card_Normal) + int(tier)); }

// Returns the reward of an exchange. If the reward is a hero card, but all heroes of its tier are fully awakened,
// returns a soul stone instead.
CurrencyType GetRewardType(const TableExchangeData& row) {
  const CurrencyType rewardType = row.RewardType01;
  const bool givesSoulStones = Function::IsHeroCard(rewardType) && OffersOnlyFullyAwakeHeroes(row.Page, row.No);
  return givesSoulStones ? Function::GetHeroPice(Function::GetCardTier(rewardType)) : rewardType;
}
}  // namespace

// ---- one exchange ----

void UIExchangeRow::Refresh(bool isExchangeAnimationRunning, int exchangeCount) {
  const TableExchangeData* exchange = FindExchangeData(page, exchangeNo);
  // An exchange without a table row hides its whole widget.
  Owner().SetActive(exchange);
  if (!exchange) return;
  Price->Show(exchange->PriceType, BigInteger(exchange->PriceValue) * exchangeCount);
  Rewards[0].SetCurrency(GetRewardType(*exchange), BigInteger(exchange->RewardValue01) * exchangeCount);
  // The second reward is optional: a row with a single reward widget skips it.
  if (Rewards.size() > 1)
    Rewards[1].SetCurrency(exchange->RewardType02, BigInteger(exchange->RewardValue02) * exchangeCount);
  if (go_Full) go_Full->SetActive(OffersOnlyFullyAwakeHeroes(page, exchangeNo));

  go_Button->Owner().SetActive(!isExchangeAnimationRunning);
  SetAffordableStyle(go_Button->Owner(), CanPay());
  go_ButtonNoti->SetActive(CanPay());
}

// ---- the popup ----

void UIPopup_ExchangeShop::Initialize() {
  for (Signal<>* signal :
       {&UserResourceManager::OnRefreshResource(CurrencyType::None), &PlayerDataChanged(PlayerTopic::Heroes)})
    Listen(*signal, [this] { RefreshPage(); });
  Listen(Box->event, [this](const ClipEvent& event) {
    if (event.name == "Exchange") OpenNewHeroPopup();
    // If the popup for the hero is open, the end of the clip must not finish the exchange. The
    // popup's callback does that instead.
    if (event.name == "ExchangeComplete" && !isNewHeroPopupOpen_) EndExchange();
  });
}

void UIPopup_ExchangeShop::OnEnter() { SetPage(1); }

void UIPopup_ExchangeShop::OnExit() {
  // Empties the list before the checks, so a later exit doesn't report the same heroes again.
  for (const CharacterType hero : std::exchange(newHeroesForOffers_, {}))
    GameCallbacks::Get().CheckPackage_HeroGrowth_NewHero(hero);
}

void UIPopup_ExchangeShop::Close() {
  if (!isExchangeAnimationRunning_) ForceClose();
}

void UIPopup_ExchangeShop::SetPage(int page) {
  if (isExchangeAnimationRunning_) return;
  // Keeps the count when the same page is set again, as EndExchange does. Only a real change of
  // page starts again at 1.
  if (page != currentPage_) exchangeCount_ = 1;
  currentPage_ = page;
  for (size_t i = 0; i < go_Pages.size(); ++i) {
    const bool isSelected = int(i) + 1 == page;
    go_Pages[i].SetActive(isSelected);
    Tabs[i].Find("go_EnableTabObject")->SetActive(isSelected);
    Tabs[i].Find("go_DisableTabObject")->SetActive(!isSelected);
  }
  constexpr const char* noAmount = "";
  // Previews the first exchange of the page in the box, without an amount, until an exchange has a
  // result to show.
  if (const TableExchangeData* row = FindExchangeData(page, firstExchangeNo))
    ShowPriceAndReward(row->PriceType, GetRewardType(*row), noAmount);
  Box->Play("popups/miracle-box#MiracleBox_Idle");
  RefreshPage();
}

void UIPopup_ExchangeShop::RefreshPage() {
  const int maxCount = GetAffordableExchangeCount(pageWithAdjustableCount, firstExchangeNo);
  // The upper limit is at least 1, because std::clamp needs ordered limits. With nothing
  // affordable, the count stays 1 and the row shows the price of one exchange. During an animation
  // the count is frozen.
  if (!isExchangeAnimationRunning_) exchangeCount_ = std::clamp(exchangeCount_, 1, std::max(1, maxCount));
  std::vector<bool> hasAffordableExchange(Tabs.size());
  for (UIExchangeRow* row : Owner().GetAllInTree<UIExchangeRow>(includeHidden)) {
    // Only the rows of the open page are redrawn, but the rows of all pages are checked for the
    // markers on the tabs.
    if (row->page == currentPage_)
      row->Refresh(isExchangeAnimationRunning_, row->page == pageWithAdjustableCount ? exchangeCount_ : 1);
    // Pages start at 1 and the vector at 0, so page 3 sets index 2. A page without a tab is
    // ignored.
    if (row->CanPay() && row->page <= int(hasAffordableExchange.size()))
      hasAffordableExchange[size_t(row->page - 1)] = true;
  }
  for (size_t i = 0; i < Tabs.size(); ++i) Tabs[i].Find("go_Noties")->SetActive(hasAffordableExchange[i]);
  txt_Surprise->SetTranslationKey(GetSurpriseTextKey());
  txt_Count->SetText(std::to_string(exchangeCount_));
  go_Prev->SetActive(!isExchangeAnimationRunning_ && exchangeCount_ > 1);
  go_Next->SetActive(!isExchangeAnimationRunning_ && exchangeCount_ < maxCount);
}

void UIPopup_ExchangeShop::OnClick_Prev() {
  --exchangeCount_;
  RefreshPage();
}

void UIPopup_ExchangeShop::OnClick_Next() {
  ++exchangeCount_;
  RefreshPage();
}

void UIPopup_ExchangeShop::OnClick_Exchange(int exchangeNo) {
  if (currentPage_ != heroSelectionPage)
    return StartExchange(exchangeNo, currentPage_ == pageWithAdjustableCount ? exchangeCount_ : 1, CharacterType::None);
  // Prevents a second selection popup on top of the first.
  if (UIPopup_ExchangeSelect::GetActive()) return;
  UIPopup_ExchangeSelect::Open(currentPage_, exchangeNo, [](int selectedNo, ExchangeItemData item, int count) {
    // The lambda captures nothing and looks up the shop when it is called, because the shop may be
    // closed by then. The page is checked too, as the exchange number only counts for that page.
    UIPopup_ExchangeShop* shop = Instance();
    if (shop && shop->currentPage_ == heroSelectionPage) shop->StartExchange(selectedNo, count, item.Hero());
  });
}

void UIPopup_ExchangeShop::StartExchange(int exchangeNo, int count, CharacterType selectedHero) {
  // A running animation is treated like a missing row, so both cases stop before the payment.
  const TableExchangeData* row = isExchangeAnimationRunning_ ? nullptr : FindExchangeData(currentPage_, exchangeNo);
  if (!row) return;
  // Must be true before the payment. Otherwise RefreshPage, which the payment calls, would change exchangeCount_.
  isExchangeAnimationRunning_ = true;
  const std::optional<ExchangeResult> exchangeResult = Exchange(currentPage_, exchangeNo, count, selectedHero);
  if (!exchangeResult) {
    // Must come before RefreshPage. Otherwise the buttons would stay hidden and the count would
    // not be limited again.
    isExchangeAnimationRunning_ = false;
    return RefreshPage();
  }
  shownExchangeResult_ = *exchangeResult;
  priceType_ = row->PriceType;
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(shownExchangeResult_.hero);
  // Heroes that the player selected himself aren't remembered for package offers.
  if (shownExchangeResult_.isNew && currentPage_ != heroSelectionPage)
    newHeroesForOffers_.push_back(shownExchangeResult_.hero);
  const bool wasHeroSelectedByPlayer = hero && currentPage_ == heroSelectionPage;
  // The row's own reward doesn't tell which hero was selected, so the box shows the card of that
  // hero's tier.
  const CurrencyType shownReward = wasHeroSelectedByPlayer ? GetHeroCardType(hero->Tier) : GetRewardType(*row);
  ShowPriceAndReward(
      priceType_, shownReward,
      Function::MoneyFormatter::GetMoneyString(shownExchangeResult_.amount, shownExchangeResult_.currency));
  RefreshPage();
  Box->Play("popups/miracle-box#MiracleBox_Change");
}

void UIPopup_ExchangeShop::ShowPriceAndReward(CurrencyType priceType, CurrencyType rewardType,
                                              const std::string& amount) {
  Image &priceIcon = *img_Ingredients, &rewardIcon = *img_Results;
  Label& rewardAmount = *txt_Results;
  priceIcon.SetPicture(SpriteManager::GetSprite(priceType));
  rewardIcon.SetPicture(SpriteManager::GetSprite(rewardType));
  // Leaves out the multiplication sign when there is no amount, as in the preview from SetPage.
  rewardAmount.SetText(amount.empty() ? "" : "×" + amount);
}

void UIPopup_ExchangeShop::OpenNewHeroPopup() {
  const CharacterType hero = shownExchangeResult_.hero;
  // An exchange without a hero opens no popup, so the end of the clip finishes it.
  if (!Table_Character::Instance()->GetCharacterData(hero)) return;
  const auto endExchange = [] {
    if (UIPopup_ExchangeShop* shop = Instance()) shop->EndExchange();
  };
  // Stays false if no popup was opened. The exchange then still ends with the clip instead of
  // waiting for a callback.
  isNewHeroPopupOpen_ = NewHeroPopup::OpenFor(hero, priceType_, endExchange, shownExchangeResult_.amount.ToInt(),
                                              shownExchangeResult_.isNew) != nullptr;
}

void UIPopup_ExchangeShop::EndExchange() {
  // Takes the result out and clears it at once, so a second call finds no hero and shows no second
  // reward popup.
  const ExchangeResult exchangeResult = std::exchange(shownExchangeResult_, {});
  // Must come before SetPage, which returns at once while the animation counts as running.
  isExchangeAnimationRunning_ = isNewHeroPopupOpen_ = false;
  SetPage(currentPage_);
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(exchangeResult.hero);
  constexpr bool grantRewards = false;     // the player already has them
  if (exchangeResult.isSoulStone && hero)  // the hero needed no more cards
    UserResourceManager::SetRewardReceivedPopup(Function::GetHeroPice(hero->Tier), exchangeResult.amount, "Exchange",
                                                {}, grantRewards);
}
