/*
 * Works out the chances of a recruitment and lists them by tier. GetTierDropRate reads the chance
 * of a whole tier, GetDropsByTier divides it among the tier's entries, and the popup shows the
 * former in the group headers and the latter in the cells. The popup turns list positions back
 * into tiers, so the lists must follow the order of the enum values, and a tier without entries
 * must keep its empty list.
 */
#include "ui/screens/shop/recruit_chances.h"

#include <cmath>

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "ui/kit/cards/hero_figure.h"
#include "ui/screens/shop/shop_recruits.h"

COMPONENT(UIPopup_HeroRecruit_GotchaTable_Item)
POPUP(UIPopup_HeroRecruit_GotchaTable)

using enum CurrencyType;

namespace {
// Returns the chance to draw this tier, in percent. For the audition, this is the chance to see it in an offer.
float GetTierDropRate(CurrencyType recruitType, Tier tier) {
  const Table_Shop& table = *Table_Shop::Instance();
  const bool isAudition = recruitType == Hero_Special || recruitType == Hero_Special2;
  if (isAudition) {
    // The chances of the audition depend on the player's current level, so they are read anew for
    // each call. A level without a row in the table counts as 0 percent.
    const auto* row = table.GetTableGotchaRatio_Special(UserDataManager::UserShopData.SpecialRecruitLevel);
    return row ? row->GetTierRatio(tier) : 0;
  }
  const TableGotchaRatio* row = table.GetTableGotchaRatio(recruitType);
  return row ? row->GetRatio(tier) : 0;
}

// Relic recruitments have no ticket icon here and use their own type. Both audition types reach
// the default case.
CurrencyType GetRecruitIconCurrency(CurrencyType recruitType) {
  switch (recruitType) {
    case Hero_Silver: return HeroTicket_Silver;
    case Hero_Gold: return HeroTicket_Gold;
    case Relic_Silver:
    case Relic_Gold: return recruitType;
    default: return HeroTicket_Crystal;
  }
}
}  // namespace

std::vector<std::vector<GotchaTableData>> GetDropsByTier(CurrencyType recruitType) {
  std::vector<std::vector<GotchaTableData>> dropsByTier;
  const bool isHeroRecruit = recruitType == Hero_Silver || recruitType == Hero_Gold || recruitType == Hero_Special ||
                             recruitType == Hero_Special2;
  for (const Tier tier : enumValues<Tier>) {
    std::vector<GotchaTableData>& drops = dropsByTier.emplace_back();
    const float tierDropRate = GetTierDropRate(recruitType, tier);
    // Legendary heroes are listed as a single entry for their pieces, not by name. This case
    // doesn't test the rate, so the entry appears even if the chance is 0.
    if (isHeroRecruit && tier == Tier::Legend) {
      drops.push_back({.currency = HeroPiece_Legend});
    } else if (tierDropRate > 0 && (recruitType == Relic_Silver || recruitType == Relic_Gold)) {
      for (const int relicKind : Table_Relic::Instance()->GetRelicRealKeyList())
        drops.push_back({.relic = Table_Relic::ConvertID(relicKind, tier)});
    } else if (tierDropRate > 0 && isHeroRecruit) {
      for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(tier)) drops.push_back({hero});
    }
    // Entries of a tier are equally likely: 5 percent for 20 heroes gives 0.25 percent each. An
    // empty list skips the loop, so nothing is divided by zero.
    for (GotchaTableData& drop : drops) drop.ratio = tierDropRate / float(drops.size());
  }
  return dropsByTier;
}

void UIPopup_HeroRecruit_GotchaTable_Item::UpdateData(const GotchaTableData& drop, Tier tier) {
  img_Ground->SetPicture("ui/tile-" + Name(tier));
  if (drop.hero != CharacterType::None) {
    txt_Name->SetText(Table_Character::Instance()->GetCharacterData(drop.hero)->Name());
    img_Icon->SetPicture(SpriteManager::GetCharacterSprite(drop.hero, int(HeroCrop::Head)));
  } else if (const TableRelicItemData* relic = Table_Relic::Instance()->GetRelicData(drop.relic)) {
    txt_Name->SetText(relic->Name());
    img_Icon->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(relic->RealID)));
  } else {
    txt_Name->SetText(Translate("CurrencyName_" + Name(drop.currency)));
    img_Icon->SetPicture(SpriteManager::GetSprite(drop.currency));
  }
  // Rounds to two decimals before formatting. With the default rounding mode, a tie goes to the
  // even digit: 0.125 becomes 12.5, then 12, and is shown as 0.12.
  const float roundedPercent = std::nearbyint(drop.ratio * 100) / 100;
  txt_Ratio->SetText(FormatText("{0:F2}%", roundedPercent));
}

void UIPopup_HeroRecruit_GotchaTable::OnEnter(std::string title, CurrencyType recruitType) {
  txt_Title->SetText(title);
  img_Recruit->SetPicture(SpriteManager::GetSprite(GetRecruitIconCurrency(recruitType)));
  const std::vector<std::vector<GotchaTableData>> dropsByTier = GetDropsByTier(recruitType);
  std::vector<UIGroupedList::Group> groups;
  for (size_t i = 0; i < dropsByTier.size(); ++i) {
    const std::string tier = Name(Tier(i));
    groups.push_back({"<sprite=icon/Tier_" + tier + "> " + Translate("Tier_" + tier), int(dropsByTier[i].size()),
                      FormatPercent(GetTierDropRate(recruitType, Tier(i))), Tier(i)});
  }
  // The callback holds its own copy of the lists, because the local variable ends with OnEnter
  // while the list may still fill cells.
  infiniteScroll->Show(std::move(groups), [dropsByTier](Object& cell, int group, int index) {
    cell.Get<UIPopup_HeroRecruit_GotchaTable_Item>()->UpdateData(dropsByTier[size_t(group)][size_t(index)],
                                                                 Tier(group));
  });
}
