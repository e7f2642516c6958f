#include "ui/screens/relics/relic_info.h"

#include "foundation/values/text_format.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "ui/kit/amounts/cost.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/relics/relic_change.h"
#include "ui/screens/relics/relic_evolution.h"
#include "ui/screens/relics/relic_upgrade.h"

COMPONENT(UIPopup_RelicInfo_Item)
POPUP(UIPopup_RelicInfo)
POPUP(UIPopup_RelicInfo_Default)

namespace {
UserRelicData& GetOwnedRelics() { return UserDataManager::UserRelicData; }

// Returns the heroes whom this relic makes stronger. The list can contain the same hero twice.
std::vector<CharacterType> GetHelpedHeroes(const TableRelicItemData& relicRow) {
  std::vector<CharacterType> heroes;
  if (IsElementBonus(relicRow.DefaultAbility))
    for (const std::string& target : {relicRow.DefaultTarget01, relicRow.DefaultTarget02})
      if (const auto element = Parse<AttributeType>(target))
        for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList(*element))
          heroes.push_back(hero);
  if (relicRow.Ability > UpgradeAbilityType::Skill_Start && relicRow.Ability < UpgradeAbilityType::Skill_End)
    if (const auto hero = Parse<CharacterType>(relicRow.Target01)) heroes.push_back(*hero);
  return heroes;
}
}  // namespace

// ---- the panel ----

void UIPopup_RelicInfo_Item::Initialize(int relicID, bool isTableData, bool showHelpedHeroes) {
  RelicID = relicID;
  IsTableData = isTableData;
  gauge->Initialize(0, 1);
  Refresh(showHelpedHeroes);
}

void UIPopup_RelicInfo_Item::Refresh(bool showHelpedHeroes) {
  const UserRelicInfo* relic = IsTableData ? nullptr : GetOwnedRelics().GetUserRelicInfo(RelicID);
  const TableRelicItemData* relicRow = Table_Relic::Instance()->GetRelicData(relic ? relic->ID() : RelicID);
  if (!relicRow) return;
  Head->Show(*relicRow);
  txt_Desc->SetText(relicRow->Desc());
  ShowRelicAbilities(Abilities, relicRow->RealID, relicRow->Tier());
  SetActiveLevel(relic);
  const bool hasNextLevel = relic && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv);
  gauge->Owner().SetActive(hasNextLevel);
  if (hasNextLevel) {
    const RelicProgress progress(*relic);
    gauge->SetTarget(progress.ratio, withoutAnimation);
    txt_Gauge->SetText(progress.text);
  }
  SetLevel(relicRow->Tier(), relic ? relic->Lv : 1);
  go_TargetHeroes->SetActive(showHelpedHeroes);
  if (showHelpedHeroes) SetTargetList(*relicRow);
}

void UIPopup_RelicInfo_Item::SetLevel(Tier tier, int level) {
  const Table_Relic& table = *Table_Relic::Instance();
  txt_RelicLevel->SetText(FormatText("{0}/{1}", level, table.GetRelicMaxLevel(tier)));
  const UserRelicInfo* relic = IsTableData ? nullptr : GetOwnedRelics().GetUserRelicInfo(RelicID);
  const TableRelicItemData& relicRow = *table.GetRelicData(relic ? relic->ID() : RelicID);
  txt_Common->SetText(relicRow.DefaultAbilityTitle());
  const bool hasNextLevel = relic && !table.IsRelicMaxLevel(tier, level);
  Value->Show(GetDefaultAbilityText(relicRow, level), hasNextLevel ? GetDefaultAbilityText(relicRow, level + 1) : "");
}

void UIPopup_RelicInfo_Item::SetTargetList(const TableRelicItemData& relicRow) {
  helpedHeroes_ = GetHelpedHeroes(relicRow);
  go_TargetHeroes->SetActive(!helpedHeroes_.empty());
  heroes->Show(int(helpedHeroes_.size()), [this](Object& cell, int index) {
    const CharacterType hero = helpedHeroes_[size_t(index)];
    cell.Get<UIItem_Slot_Hero>()->Initialize(hero, {.ActiveEquiped = true},
                                             [hero](UIItem_Slot&) { UIPopup_HeroInfo::Open(hero); });
  });
  heroes->SetContentId(relicRow.RealID);
}

void UIPopup_RelicInfo_Item::OnClick_TargetHeroList() {
  const bool isUnfolded = !heroes->Owner().IsActive();
  heroes->Owner().SetActive(isUnfolded);
  constexpr float unfoldedAngle = 90, foldedAngle = 0;  // degrees
  go_Unfold->SetRotation(isUnfolded ? unfoldedAngle : foldedAngle);
}

// ---- relics with buttons ----

void UIPopup_RelicInfo::Initialize() {
  for (const PlayerTopic topic : {PlayerTopic::Relics, PlayerTopic::Deck})
    Listen(PlayerDataChanged(topic), [this] { Refresh(); });
}

void UIPopup_RelicInfo::OnEnter(int relicId, bool isTableData) {
  RelicID = relicId;
  IsTableData = isTableData;
  if (!isTableData && !GetOwnedRelics().GetUserRelicInfo(relicId)) return Close();
  constexpr bool showHelpedHeroes = true;
  Content->Initialize(relicId, isTableData, showHelpedHeroes);
  RefreshButton();
}

void UIPopup_RelicInfo::Refresh() {
  // The player may have used up this relic to upgrade or evolve another relic.
  const bool wasUsedUp = !IsTableData && !GetOwnedRelics().GetUserRelicInfo(RelicID);
  if (wasUsedUp) return Close();
  constexpr bool showHelpedHeroes = true;
  Content->Refresh(showHelpedHeroes);
  RefreshButton();
}

void UIPopup_RelicInfo::RefreshButton() {
  const UserRelicInfo* relic = IsTableData ? nullptr : GetOwnedRelics().GetUserRelicInfo(RelicID);
  const bool isEquipped = relic && GetOwnedRelics().IsEquip(RelicID);
  go_Equip->SetActive(relic && !isEquipped);
  go_Unequip->SetActive(isEquipped);
  go_Upgrade->SetActive(relic && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv));
  go_Evolve->SetActive(relic && GetRelicRow(*relic).GetNextTierData());
  Buttons->SetActive(relic);
  const bool hasRelicsForUpgrade = !RelicUpgradeSelection(RelicID).GetSelectableRelicKeys().empty();
  const bool hasRelicsForEvolution = RelicEvolution(RelicID).HasEnoughRelics();
  SetAffordableStyle(*go_Upgrade, hasRelicsForUpgrade);
  SetAffordableStyle(*go_Evolve, hasRelicsForEvolution);
}

void UIPopup_RelicInfo::OnClick_Equip() { UIPopup_RelicChange::Open(RelicID); }
void UIPopup_RelicInfo::OnClick_Unequip() { GetOwnedRelics().UnequipRelic(RelicID); }
void UIPopup_RelicInfo::OnClick_Upgrade() { UIPopup_RelicInfo_Upgrade::Open(RelicID); }
void UIPopup_RelicInfo::OnClick_Evolve() { UIPopup_RelicInfo_Evolve::Open(RelicID); }

// ---- relics of other players ----

void UIPopup_RelicInfo_Default::OnEnter(int relicId, int level) {
  const TableRelicItemData* relicRow = Table_Relic::Instance()->GetRelicData(relicId);
  if (!relicRow) return Close();
  constexpr bool showHelpedHeroes = false;
  Content->Initialize(relicId, byRelicTableId, showHelpedHeroes);
  Content->SetLevel(relicRow->Tier(), level);
  Content->SetActiveLevel(true);
}
