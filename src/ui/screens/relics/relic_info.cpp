/*
 * Shows the details of a relic in a panel that two popups share. The panel reads either an owned
 * relic by its key or a table entry by its ID, depending on IsTableData. UIPopup_RelicInfo adds
 * the buttons and refreshes itself when the relics or the deck change. UIPopup_RelicInfo_Default
 * shows a table entry and then sets the level that it was given. The buttons for changes open
 * other popups, whose results return through the same signals.
 */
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
std::vector<CharacterType> GetBoostedHeroes(const TableRelicItemData& relicData) {
  std::vector<CharacterType> heroes;
  // The default ability can name up to two elements, and each adds all its heroes. A target that
  // isn't an element is skipped.
  if (ImprovesOnlyCertainElements(relicData.DefaultAbility))
    for (const std::string& target : {relicData.DefaultTarget01, relicData.DefaultTarget02})
      if (const auto element = Parse<AttributeType>(target))
        for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList(*element))
          heroes.push_back(hero);
  // The two limits only mark the range and are no skills themselves. A hero named here may already
  // be in the list through his element, which is how duplicates arise.
  if (relicData.Ability > UpgradeAbilityType::Skill_Start && relicData.Ability < UpgradeAbilityType::Skill_End)
    if (const auto hero = Parse<CharacterType>(relicData.Target01)) heroes.push_back(*hero);
  return heroes;
}
}  // namespace

// ---- the panel ----

void UIPopup_RelicInfo_Item::Initialize(int relicID, bool isTableData, bool showBoostedHeroes) {
  // Both fields must be set before Refresh, which uses them to find the relic.
  RelicID = relicID;
  IsTableData = isTableData;
  gauge->Initialize(emptyGauge, fullGauge);
  Refresh(showBoostedHeroes);
}

void UIPopup_RelicInfo_Item::Refresh(bool showBoostedHeroes) {
  // For a table entry `relic` stays null. This hides the level and the gauge below, and RelicID is
  // used directly as the table ID.
  const UserRelicInfo* relic = IsTableData ? nullptr : GetOwnedRelics().GetUserRelicInfo(RelicID);
  const TableRelicItemData* relicData = Table_Relic::Instance()->GetRelicData(relic ? relic->ID() : RelicID);
  if (!relicData) return;
  RelicHeader->Show(*relicData);
  txt_Desc->SetText(relicData->Desc());
  ShowRelicAbilities(Abilities, relicData->RealID, relicData->Tier());
  SetActiveLevel(relic);
  // The gauge shows the progress to the next level, so it disappears at the maximum level.
  const bool hasNextLevel = relic && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv);
  gauge->Owner().SetActive(hasNextLevel);
  if (hasNextLevel) {
    const RelicProgress progress(*relic);
    gauge->SetTarget(progress.ratio, withoutAnimation);
    txt_Gauge->SetText(progress.text);
  }
  // SetLevel also fills the ability value, so a table entry needs a level although its label is
  // hidden. It gets level 1.
  SetLevel(relicData->Tier(), relic ? relic->Lv : 1);
  go_TargetHeroes->SetActive(showBoostedHeroes);
  // SetTargetList hides the section again if the relic boosts no heroes.
  if (showBoostedHeroes) SetTargetList(*relicData);
}

// The level is a parameter, so a caller can show one that doesn't come from the owned relics.
// RelicID must lead to a table entry, because the result is used without a check.
void UIPopup_RelicInfo_Item::SetLevel(Tier tier, int level) {
  const Table_Relic& table = *Table_Relic::Instance();
  txt_RelicLevel->SetText(FormatText("{0}/{1}", level, table.GetRelicMaxLevel(tier)));
  const UserRelicInfo* relic = IsTableData ? nullptr : GetOwnedRelics().GetUserRelicInfo(RelicID);
  const TableRelicItemData& relicData = *table.GetRelicData(relic ? relic->ID() : RelicID);
  txt_DefaultAbilityTitle->SetText(relicData.DefaultAbilityTitle());
  // Only an owned relic gets a preview. At level 4 of 10 it shows "4/10" and the values for levels
  // 4 and 5; at level 10 the second value is empty.
  const bool hasNextLevel = relic && !table.IsRelicMaxLevel(tier, level);
  Value->Show(GetDefaultAbilityText(relicData, level), hasNextLevel ? GetDefaultAbilityText(relicData, level + 1) : "");
}

void UIPopup_RelicInfo_Item::SetTargetList(const TableRelicItemData& relicData) {
  // Kept in a member, because the list callback reads the heroes by index.
  boostedHeroes_ = GetBoostedHeroes(relicData);
  go_TargetHeroes->SetActive(!boostedHeroes_.empty());
  heroes->Show(int(boostedHeroes_.size()), [this](Object& cell, int index) {
    const CharacterType hero = boostedHeroes_[size_t(index)];
    cell.Get<UIItem_Slot_Hero>()->Initialize(hero, {.ActiveEquiped = true},
                                             [hero](UIItem_Slot&) { UIPopup_HeroInfo::Open(hero); });
  });
  // The kind serves as the identity of the content, so a refresh of the same relic doesn't throw
  // the player back to the start of the list.
  heroes->ScrollToStartIfContentChanged(relicData.RealID);
}

void UIPopup_RelicInfo_Item::OnClick_TargetHeroList() {
  // The list's own active state is the only record of whether it is unfolded, so the arrow is
  // turned together with it.
  const bool isUnfolded = !heroes->Owner().IsActive();
  heroes->Owner().SetActive(isUnfolded);
  constexpr float unfoldedAngle = 90, foldedAngle = 0;  // degrees
  go_Unfold->SetRotation(isUnfolded ? unfoldedAngle : foldedAngle);
}

// ---- relics with buttons ----

void UIPopup_RelicInfo::Initialize() {
  // Both topics are needed: a change of the relics affects level and materials, and a change of
  // the deck affects the equip buttons.
  for (const PlayerTopic topic : {PlayerTopic::Relics, PlayerTopic::Deck})
    Listen(PlayerDataChanged(topic), [this] { Refresh(); });
}

void UIPopup_RelicInfo::OnEnter(int relicId, bool isTableData) {
  RelicID = relicId;
  IsTableData = isTableData;
  // An owned relic must exist before the panel is filled. A table entry has no owner, so it skips
  // this check.
  if (!isTableData && !GetOwnedRelics().GetUserRelicInfo(relicId)) return Close();
  constexpr bool showBoostedHeroes = true;
  Content->Initialize(relicId, isTableData, showBoostedHeroes);
  RefreshButton();
}

void UIPopup_RelicInfo::Refresh() {
  // The player may have used up this relic to upgrade or evolve another relic.
  const bool isRelicGone = !IsTableData && !GetOwnedRelics().GetUserRelicInfo(RelicID);
  if (isRelicGone) return Close();
  constexpr bool showBoostedHeroes = true;
  Content->Refresh(showBoostedHeroes);
  RefreshButton();
}

void UIPopup_RelicInfo::RefreshButton() {
  // Null for a table entry, which hides all the buttons.
  const UserRelicInfo* relic = IsTableData ? nullptr : GetOwnedRelics().GetUserRelicInfo(RelicID);
  const bool isEquipped = relic && GetOwnedRelics().IsEquip(RelicID);
  // For an owned relic, exactly one of the equip and unequip buttons is visible.
  go_Equip->SetActive(relic && !isEquipped);
  go_Unequip->SetActive(isEquipped);
  go_Upgrade->SetActive(relic && !Table_Relic::Instance()->IsRelicMaxLevel(relic->Tier, relic->Lv));
  go_Evolve->SetActive(relic && GetRelicData(*relic).GetNextTierData());
  Buttons->SetActive(relic);
  // Missing materials change only the style of the two buttons. Whether they are visible depends
  // on the level and the tier alone.
  const bool hasRelicsForUpgrade = !RelicUpgradeSelection(RelicID).GetSelectableRelicKeys().empty();
  const bool hasRelicsForEvolution = RelicEvolution(RelicID).HasEnoughRelics();
  SetAffordableStyle(*go_Upgrade, hasRelicsForUpgrade);
  SetAffordableStyle(*go_Evolve, hasRelicsForEvolution);
}

void UIPopup_RelicInfo::OnClick_Equip() { UIPopup_RelicChange::Open(RelicID); }
// Opens no popup. The signals from Initialize bring the buttons up to date after the change.
void UIPopup_RelicInfo::OnClick_Unequip() { GetOwnedRelics().UnequipRelic(RelicID); }
void UIPopup_RelicInfo::OnClick_Upgrade() { UIPopup_RelicInfo_Upgrade::Open(RelicID); }
void UIPopup_RelicInfo::OnClick_Evolve() { UIPopup_RelicInfo_Evolve::Open(RelicID); }

// ---- relics of other players ----

void UIPopup_RelicInfo_Default::OnEnter(int relicId, int level) {
  const TableRelicItemData* relicData = Table_Relic::Instance()->GetRelicData(relicId);
  if (!relicData) return Close();
  constexpr bool showBoostedHeroes = false;
  // As a table entry, the relic is shown without looking at the viewer's own relics.
  Content->Initialize(relicId, byRelicTableId, showBoostedHeroes);
  // Must follow Initialize, which writes level 1 and hides the level label. For a relic of level
  // 7, these two calls replace the 1 by 7 and show the label again.
  Content->SetLevel(relicData->Tier(), level);
  Content->SetActiveLevel(true);
}
