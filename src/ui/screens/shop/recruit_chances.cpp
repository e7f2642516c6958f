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

float GetTierDropRate(CurrencyType recruit, Tier tier) {
  const Table_Shop& table = *Table_Shop::Instance();
  // The chances with which the three heroes of the audition are chosen.
  if (recruit == Hero_Special || recruit == Hero_Special2) {
    const auto* row = table.GetTableGotchaRatio_Special(UserDataManager::UserShopData.SpecialRecruitLevel);
    return row ? row->GetTierRatio(tier) : 0;
  }
  const TableGotchaRatio* row = table.GetTableGotchaRatio(recruit);
  return row ? row->GetRatio(tier) : 0;
}

CurrencyType GetIconType(CurrencyType recruit) {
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
  std::vector<std::vector<GotchaTableData>> tiers;
  const bool hasHeroes =
      recruit == Hero_Silver || recruit == Hero_Gold || recruit == Hero_Special || recruit == Hero_Special2;
  for (const Tier tier : members<Tier>) {
    std::vector<GotchaTableData>& rows = tiers.emplace_back();
    const float ratio = GetTierDropRate(recruit, tier);
    if (hasHeroes && tier == Tier::Legend) {
      rows.push_back({.currency = HeroPiece_Legend, .ratio = ratio});
    } else if (ratio > 0 && (recruit == Relic_Silver || recruit == Relic_Gold)) {
      for (const int relicKind : Table_Relic::Instance()->GetRelicRealKeyList())
        rows.push_back({.relic = Table_Relic::ConvertID(relicKind, tier)});
    } else if (ratio > 0 && hasHeroes) {
      for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(tier)) rows.push_back({hero});
    }
    for (GotchaTableData& row : rows) row.ratio = ratio / float(rows.size());
  }
  return tiers;
}

void UIPopup_HeroRecruit_GotchaTable_Item::UpdateData(const GotchaTableData& data, Tier tier) {
  img_Ground->SetPicture("ui/tile-" + Name(tier));
  if (data.hero != CharacterType::None) {
    txt_Name->SetText(Table_Character::Instance()->GetCharacterData(data.hero)->Name());
    img_Icon->SetPicture(SpriteManager::GetCharacterSprite(data.hero, -2));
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
  img_Recruit->SetPicture(SpriteManager::GetSprite(GetIconType(recruit)));
  const std::vector<std::vector<GotchaTableData>> tiers = GetDropRates(recruit);
  std::vector<UIGroupedList::Group> groups;
  for (size_t i = 0; i < tiers.size(); ++i) {
    const std::string tier = Name(Tier(i));
    groups.push_back({"<sprite=icon/Tier_" + tier + "> " + Translate("Tier_" + tier), int(tiers[i].size()),
                      FormatPercent(GetTierDropRate(recruit, Tier(i))), Tier(i)});
  }
  infiniteScroll->Show(std::move(groups), [tiers](Object& cell, int group, int index) {
    cell.Get<UIPopup_HeroRecruit_GotchaTable_Item>()->UpdateData(tiers[size_t(group)][size_t(index)], Tier(group));
  });
}
