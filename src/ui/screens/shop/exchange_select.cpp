/*
 * Lets the player choose one item and a count, then hands both to the callback given to OnEnter;
 * the exchange itself doesn't happen here. ListSelectableItems builds the list from the table row
 * and the heroes that still need cards. A tap on a cell changes selectedItem_, after which the
 * list, the description and the count are refreshed. SetExchangeCount is the one place that limits
 * the count and enables the buttons.
 */
#include "ui/screens/shop/exchange_select.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/exchange.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/shop.h"
#include "tables/skill.h"
#include "ui/screens/heroes/hero_info.h"

COMPONENT(UIPopup_ExchangeSelect_Item)
POPUP(UIPopup_ExchangeSelect)

void UIPopup_ExchangeSelect_Item::Show(const ExchangeItemData& item, bool isSelected, std::function<void()> onSelect) {
  onSelect_ = std::move(onSelect);
  constexpr bool isMarkedAsNew = false;
  // Index holds either a hero or a currency, so Hero() decides how to read it.
  if (item.Hero() != CharacterType::None)
    Initialize(item.Hero(), {.ActiveLevel = true, .ActiveGauge = true, .ActiveAwake = true, .ActiveNewLevel = true});
  else
    Initialize(::CurrencyType(item.Index), isMarkedAsNew);
  SetEffect(isSelected);
  go_Select->SetActive(isSelected);
}

void UIPopup_ExchangeSelect::Initialize() {
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] { SetExchangeCount(); });
  // Fully awakened heroes need no cards, so they disappear from the list.
  Listen(PlayerDataChanged(PlayerTopic::Heroes), [this] { ListSelectableItems(); });
}

void UIPopup_ExchangeSelect::OnEnter(int page, int exchangeNo, ExchangeCallback onExchange) {
  page_ = page;
  exchangeNo_ = exchangeNo;
  onExchange_ = std::move(onExchange);
  // The fields are reset because values from an earlier visit could belong to another exchange.
  selectedItem_ = {};
  exchangeCount_ = 1;
  if (!Table_Shop::Instance()->GetTableExchangeData(page, exchangeNo)) return Close();
  ListSelectableItems();
  infiniteScroll->ScrollTo(0);
}

void UIPopup_ExchangeSelect::ListSelectableItems() {
  selectableItems_.clear();
  const TableExchangeData* row = Table_Shop::Instance()->GetTableExchangeData(page_, exchangeNo_);
  if (!row) return;
  // Card types are left out, because the loop below lists the individual heroes instead.
  for (const CurrencyType type : {row->RewardType01, row->RewardType02})
    if (type != CurrencyType::None && !Function::IsHeroCard(type))
      selectableItems_.push_back({ExchangeItemData::currency, int(type)});
  for (const CharacterType hero : GetExchangeHeroesNotFullyAwake(page_, exchangeNo_))
    selectableItems_.push_back({ExchangeItemData::hero, int(hero)});
  // An update can remove the selected hero from the list. The selection must go too, or the player
  // could still confirm an item that is no longer offered.
  if (!Contains(selectableItems_, selectedItem_)) selectedItem_ = {};
  infiniteScroll->Show(int(selectableItems_.size()), [this](Object& cell, int index) {
    const ExchangeItemData& item = selectableItems_[size_t(index)];
    // Copies the item, because selectableItems_ is rebuilt on each update and a reference into it
    // would become invalid.
    cell.Get<UIPopup_ExchangeSelect_Item>()->Show(item, item == selectedItem_, [this, item] {
      selectedItem_ = item;
      infiniteScroll->Refresh();
      ShowSelectedItemInfo();
      SetExchangeCount();
    });
  });
  ShowSelectedItemInfo();
  SetExchangeCount();
}

void UIPopup_ExchangeSelect::ShowSelectedItemInfo() {
  // Finds a hero only if one is selected. A currency or an empty selection continues below the
  // hero branch.
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(selectedItem_.Hero());
  const bool hasSelection = selectedItem_.Type != ExchangeItemData::nothing;
  img_Type->Owner().SetActive(hasSelection);
  txt_Name->Owner().SetActive(hasSelection);
  go_Info->SetActive(hero);
  if (hero) {
    constexpr int lastSkillNo = 3;
    const SkillData* strongestSkill = Table_Skill::Instance()->GetActiveSkill(hero->CharacterType);
    // The description falls back step by step: the active skill, then skill 3, then the text of
    // the hero.
    if (!strongestSkill) strongestSkill = Table_Skill::Instance()->GetSkillData(hero->CharacterType, lastSkillNo);
    img_Type->SetPicture(SpriteManager::GetTypeSprite(hero->Type));
    txt_Name->SetText(hero->Name());
    return txt_Desc->SetText(strongestSkill ? strongestSkill->Name() + ": " + strongestSkill->Desc() : hero->Desc());
  }
  if (!hasSelection)
    return txt_Desc->SetTranslationKey(OffersOnlyFullyAwakeHeroes(page_, exchangeNo_) ? "Desc_ExchangeSelect_Full"
                                                                                      : "Desc_ExchangeSelect");
  const CurrencyType currency = CurrencyType(selectedItem_.Index);
  img_Type->SetPicture(SpriteManager::GetSprite(currency));
  txt_Name->SetText(Translate("CurrencyName_" + Name(currency)));
  txt_Desc->SetText(Translate("CurrencyDesc_" + Name(currency)));
}

void UIPopup_ExchangeSelect::OnClick_Chosen() {
  if (selectedItem_.Hero() != CharacterType::None) UIPopup_HeroInfo::Open(selectedItem_.Hero());
}

void UIPopup_ExchangeSelect::SetExchangeCount() {
  const TableExchangeData* row = Table_Shop::Instance()->GetTableExchangeData(page_, exchangeNo_);
  if (!row) return;
  const int maxCount = GetAffordableExchangeCount(page_, exchangeNo_);
  // The upper limit is applied last, so it wins. If the player can't afford any exchange, 1 is
  // lowered to 0, which disables the button. std::clamp wouldn't allow a lower limit of 1 with an
  // upper limit of 0.
  exchangeCount_ = std::min(std::max(exchangeCount_, 1), maxCount);
  txt_Number->SetText(std::to_string(exchangeCount_));
  // Shows the price of one exchange even at a count of 0, so the player sees what is needed.
  Price->Show(row->PriceType, BigInteger(row->PriceValue) * std::max(exchangeCount_, 1));
  go_Prev->SetActive(exchangeCount_ > 1);
  go_Next->SetActive(exchangeCount_ < maxCount);
  const bool isReady = exchangeCount_ > 0 && selectedItem_.Type != ExchangeItemData::nothing;
  go_Button_Active->SetActive(isReady);
  go_Button_Deactive->SetActive(!isReady);
}

void UIPopup_ExchangeSelect::OnClick_Prev() {
  // May leave the valid range for a moment. SetExchangeCount corrects it before anything is shown.
  --exchangeCount_;
  SetExchangeCount();
}

void UIPopup_ExchangeSelect::OnClick_Next() {
  ++exchangeCount_;
  SetExchangeCount();
}

void UIPopup_ExchangeSelect::OnClick_Exchange() {
  if (exchangeCount_ < 1 || selectedItem_.Type == ExchangeItemData::nothing) return;
  // Moves the callback into a local variable, so it stays alive during the call even if the
  // popup's own member changes. An empty callback is skipped.
  if (const ExchangeCallback onExchange = std::move(onExchange_))
    onExchange(exchangeNo_, selectedItem_, exchangeCount_);
  CloseIfOpen();
}
