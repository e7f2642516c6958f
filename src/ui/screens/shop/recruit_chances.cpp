#include "ui/screens/shop/recruit_chances.h"

#include <cmath>

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "ui/screens/shop/shop_recruits.h"

COMPONENT(UIPopup_HeroRecruit_GotchaTable_Item)
POPUP(UIPopup_HeroRecruit_GotchaTable)

using enum CurrencyType;

namespace {
// Returns the chance of a tier in percent. For the audition, returns the chance that an offered hero has this tier.
float GetTierDropRate(CurrencyType recruit, Tier tier) {
  const Table_Shop& table = *Table_Shop::Instance();
  const bool isAudition = recruit == Hero_Special || recruit == Hero_Special2;
  if (isAudition) {
    const auto* row = table.GetTableGotchaRatio_Special(UserDataManager::UserShopData.SpecialRecruitLevel);
    return row ? row->GetTierRatio(tier) : 0;
  }
  const TableGotchaRatio* row = table.GetTableGotchaRatio(recruit);
  return row ? row->GetRatio(tier) : 0;
}

CurrencyType GetRecruitIcon(CurrencyType recruit) {
  switch (recruit) {
    case Hero_Silver: return HeroTicket_Silver;
    case Hero_Gold: return HeroTicket_Gold;
    case Relic_Silver:
    case Relic_Gold: return recruit;
    default: return HeroTicket_Crystal;
  }
}
}  // namespace

std::vector<std::vector<GotchaTableData>> GetDropRates(CurrencyType recruit) {
  std::vector<std::vector<GotchaTableData>> dropRatesByTier;
  const bool hasHeroes =
      recruit == Hero_Silver || recruit == Hero_Gold || recruit == Hero_Special || recruit == Hero_Special2;
  for (const Tier tier : members<Tier>) {
    std::vector<GotchaTableData>& dropRates = dropRatesByTier.emplace_back();
    const float tierDropRate = GetTierDropRate(recruit, tier);
    if (hasHeroes && tier == Tier::Legend) {
      dropRates.push_back({.currency = HeroPiece_Legend});
    } else if (tierDropRate > 0 && (recruit == Relic_Silver || recruit == Relic_Gold)) {
      for (const int relicKind : Table_Relic::Instance()->GetRelicRealKeyList())
        dropRates.push_back({.relic = Table_Relic::ConvertID(relicKind, tier)});
    } else if (tierDropRate > 0 && hasHeroes) {
      for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(tier)) dropRates.push_back({hero});
    }
    for (GotchaTableData& dropRate : dropRates) dropRate.ratio = tierDropRate / float(dropRates.size());
  }
  return dropRatesByTier;
}

void UIPopup_HeroRecruit_GotchaTable_Item::UpdateData(const GotchaTableData& data, Tier tier) {
  img_Ground->SetPicture("ui/tile-" + Name(tier));
  if (data.hero != CharacterType::None) {
    txt_Name->SetText(Table_Character::Instance()->GetCharacterData(data.hero)->Name());
    constexpr int headOnly = -2;
    img_Icon->SetPicture(SpriteManager::GetCharacterSprite(data.hero, headOnly));
  } else if (const TableRelicItemData* relic = Table_Relic::Instance()->GetRelicData(data.relic)) {
    txt_Name->SetText(relic->Name());
    img_Icon->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(relic->RealID)));
  } else {
    txt_Name->SetText(Translate("CurrencyName_" + Name(data.currency)));
    img_Icon->SetPicture(SpriteManager::GetSprite(data.currency));
  }
  txt_Ratio->SetText(FormatText("{0:F2}%", std::nearbyint(data.ratio * 100) / 100));
}

void UIPopup_HeroRecruit_GotchaTable::OnEnter(std::string title, CurrencyType recruit) {
  txt_Title->SetText(title);
  img_Recruit->SetPicture(SpriteManager::GetSprite(GetRecruitIcon(recruit)));
  const std::vector<std::vector<GotchaTableData>> dropRatesByTier = GetDropRates(recruit);
  std::vector<UIGroupedList::Group> groups;
  for (size_t i = 0; i < dropRatesByTier.size(); ++i) {
    const std::string tier = Name(Tier(i));
    groups.push_back({"<sprite=icon/Tier_" + tier + "> " + Translate("Tier_" + tier), int(dropRatesByTier[i].size()),
                      FormatPercent(GetTierDropRate(recruit, Tier(i))), Tier(i)});
  }
  infiniteScroll->Show(std::move(groups), [dropRatesByTier](Object& cell, int group, int index) {
    cell.Get<UIPopup_HeroRecruit_GotchaTable_Item>()->UpdateData(dropRatesByTier[size_t(group)][size_t(index)],
                                                                 Tier(group));
  });
}
