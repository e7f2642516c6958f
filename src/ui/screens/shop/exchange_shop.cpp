#include "ui/screens/shop/exchange_shop.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/money.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_changes.h"
#include "tables/character.h"
#include "tables/shop.h"
#include "ui/screens/shop/exchange_select.h"
#include "ui/screens/shop/shop_recruits.h"

COMPONENT(UIExchangeRow)
POPUP(UIPopup_ExchangeShop)

namespace {
constexpr int pickPage = 2, countPage = 3;
const TableExchangeData* RowOf(int page, int no) { return Table_Shop::Instance()->GetTableExchangeData(page, no); }

CurrencyType CardOf(Tier tier) { return CurrencyType(int(CurrencyType::Hero_Card_Normal) + int(tier)); }

// A surprise card brings a spirit once nobody needs cards any more.
CurrencyType GainOf(const TableExchangeData& row) {
  const CurrencyType gain = row.RewardType01;
  const bool isSpirit = Function::IsHeroCard(gain) && AreAllAwake(row.Page, row.No);
  return isSpirit ? Function::GetHeroPice(Function::GetCardTier(gain)) : gain;
}
}  // namespace

// ---- an offer ----

void UIExchangeRow::Refresh(bool isLocked, int count) {
  const TableExchangeData* row = RowOf(page, no);
  Owner().SetActive(row);
  if (!row) return;
  Price->Show(row->PriceType, BigInteger(row->PriceValue) * count);
  Rewards[0].SetCurrency(GainOf(*row), BigInteger(row->RewardValue01) * count);
  if (Rewards.size() > 1) Rewards[1].SetCurrency(row->RewardType02, BigInteger(row->RewardValue02) * count);
  if (go_Full) go_Full->SetActive(AreAllAwake(page, no));

  go_Button->Owner().SetActive(!isLocked);
  ShowCanPay(go_Button->Owner(), CanPay());
  go_ButtonNoti->SetActive(CanPay());
}

// ---- the popup ----

void UIPopup_ExchangeShop::Initialize() {
  for (Signal<>* news : {&UserResourceManager::OnRefreshResource(CurrencyType::None), &Changed(PlayerTopic::Heroes)})
    Listen(*news, [this] { RefreshPage(); });
  Listen(Box->event, [this](const ClipEvent& event) {
    if (event.name == "Exchange") OpenNewHeroPopup();
    if (event.name == "ExchangeComplete" && !isRevealing_) EndExchange();
  });
}

void UIPopup_ExchangeShop::OnEnter() { SetPage(1); }

void UIPopup_ExchangeShop::OnExit() {
  for (const CharacterType hero : std::exchange(newHeroList_, {})) Hooks::Get().CheckPackage_HeroGrowth_NewHero(hero);
}

void UIPopup_ExchangeShop::Close() {
  if (!isLocked_) Dismiss();
}

void UIPopup_ExchangeShop::SetPage(int page) {
  if (isLocked_) return;
  if (page != curPage_) selectedCount_ = 1;
  curPage_ = page;
  for (size_t i = 0; i < go_Pages.size(); ++i) {
    const bool isChosen = int(i) + 1 == page;
    go_Pages[i].SetActive(isChosen);
    Tabs[i].Find("go_EnableTabObject")->SetActive(isChosen);
    Tabs[i].Find("go_DisableTabObject")->SetActive(!isChosen);
  }
  if (const TableExchangeData* row = RowOf(page, 1)) ShowTrade(row->PriceType, GainOf(*row), "");
  Box->Play("popups/miracle-box#MiracleBox_Idle");
  RefreshPage();
}

void UIPopup_ExchangeShop::RefreshPage() {
  if (!isLocked_) selectedCount_ = std::clamp(selectedCount_, 1, std::max(1, CountExchanges(countPage, 1)));
  std::vector<bool> hasOffer(Tabs.size());
  for (UIExchangeRow* row : Owner().All<UIExchangeRow>(true)) {
    if (row->page == curPage_) row->Refresh(isLocked_, row->page == countPage ? selectedCount_ : 1);
    if (row->CanPay() && row->page <= int(hasOffer.size())) hasOffer[size_t(row->page - 1)] = true;
  }
  for (size_t i = 0; i < Tabs.size(); ++i) Tabs[i].Find("go_Noties")->SetActive(hasOffer[i]);
  txt_Surprise->SetKey(SurpriseKey());
  txt_Count->SetText(std::to_string(selectedCount_));
  go_Prev->SetActive(!isLocked_ && selectedCount_ > 1);
  go_Next->SetActive(!isLocked_ && selectedCount_ < CountExchanges(countPage, 1));
}

void UIPopup_ExchangeShop::OnClick_Prev() {
  --selectedCount_;
  RefreshPage();
}

void UIPopup_ExchangeShop::OnClick_Next() {
  ++selectedCount_;
  RefreshPage();
}

void UIPopup_ExchangeShop::OnClick_Exchange(int no) {
  if (curPage_ != pickPage) return Swap(no, curPage_ == countPage ? selectedCount_ : 1, CharacterType::None);
  if (UIPopup_ExchangeSelect::GetActive()) return;
  UIPopup_ExchangeSelect::Open(curPage_, no, [](int row, ExchangeItemData item, int count) {
    UIPopup_ExchangeShop* shop = Instance();
    if (shop && shop->curPage_ == pickPage) shop->Swap(row, count, item.Hero());
  });
}

void UIPopup_ExchangeShop::Swap(int no, int count, CharacterType chosen) {
  const TableExchangeData* row = isLocked_ ? nullptr : RowOf(curPage_, no);
  if (!row) return;
  isLocked_ = true;  // also keeps the count while the price is taken
  const std::optional<Exchanged> got = Exchange(curPage_, no, count, chosen);
  if (!got) {
    isLocked_ = false;
    return RefreshPage();
  }
  got_ = *got;
  priceType_ = row->PriceType;
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(got_.hero);
  if (got_.isNew && curPage_ != pickPage) newHeroList_.push_back(got_.hero);
  ShowTrade(priceType_, hero && curPage_ == pickPage ? CardOf(hero->Tier) : GainOf(*row),
            Function::MoneyFormatter::GetMoneyString(got_.amount, got_.currency));
  RefreshPage();
  Box->Play("popups/miracle-box#MiracleBox_Change");
}

void UIPopup_ExchangeShop::ShowTrade(CurrencyType ingredient, CurrencyType result, const std::string& amount) {
  img_Ingredients->SetPicture(SpriteManager::GetSprite(ingredient));
  img_Results->SetPicture(SpriteManager::GetSprite(result));
  txt_Results->SetText(amount.empty() ? "" : "×" + amount);
}

void UIPopup_ExchangeShop::OpenNewHeroPopup() {
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(got_.hero);
  if (!hero) return;
  const std::string popup = "UIPopup_NewHeroInfo_" + Name(hero->Tier);
  OpenPopup(popup, got_.hero, priceType_, std::function<void()>([] {
              if (UIPopup_ExchangeShop* shop = Instance()) shop->EndExchange();
            }),
            got_.amount.ToInt(), got_.isNew);
  isRevealing_ = IsPopupOpen(popup);
}

void UIPopup_ExchangeShop::EndExchange() {
  const Exchanged got = std::exchange(got_, {});
  isLocked_ = isRevealing_ = false;
  SetPage(curPage_);
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(got.hero);
  if (got.isSoulStone && hero)  // his card wasn't needed any more
    UserResourceManager::SetRewardReceivedPopup(Function::GetHeroPice(hero->Tier), got.amount, "Exchange", {}, false);
}
