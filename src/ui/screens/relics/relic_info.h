// The popup with the details of a relic. If the player owns the relic, the popup has buttons to equip, upgrade and
// evolve it.
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

class UIPopup_RelicInfo_Item : public UIPart {
 public:
  int RelicID = 0;  // the key of an owned relic or, if IsTableData is true, the ID of a relic in the table
  bool IsTableData = false;

  void Initialize(int relicID, bool isTableData, bool showBoostedHeroes);
  void Refresh(bool showBoostedHeroes);
  void SetLevel(Tier tier, int level);  // shows this level, and the default ability at this level
  void SetActiveLevel(bool active) { go_RelicLevel->SetActive(active); }

 private:
  void SetTargetList(const TableRelicItemData& relicData);  // lists the heroes that the relic boosts
  void OnClick_TargetHeroList();                            // unfolds or folds this list

  WIDGET(UIRelicHeader, RelicHeader)
  WIDGET(Label, txt_Desc)
  WIDGET(Object, go_RelicLevel)
  WIDGET(Label, txt_RelicLevel)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGET(Label, txt_Gauge)
  WIDGET(Label, txt_DefaultAbilityTitle)
  WIDGET(UIValueChange, Value)
  WIDGETS(UIAbilityRow, Abilities)
  WIDGET(Object, go_TargetHeroes)
  WIDGET(List, heroes)
  WIDGET(Object, go_Unfold)
  CLICKS(OnClick_TargetHeroList)

  std::vector<CharacterType> boostedHeroes_;
};

class UIPopup_RelicInfo : public UIPopup<UIPopup_RelicInfo> {
 public:
  int RelicID = 0;
  bool IsTableData = false;

  void Initialize() override;
  void OnEnter(int relicId, bool isTableData);

 private:
  void Refresh();
  void RefreshButton();
  void OnClick_Equip();
  void OnClick_Unequip();
  void OnClick_Upgrade();
  void OnClick_Evolve();

  WIDGET(UIPopup_RelicInfo_Item, Content)
  WIDGET(Object, go_Equip)
  WIDGET(Object, go_Unequip)
  WIDGET(Object, go_Upgrade)
  WIDGET(Object, go_Evolve)
  WIDGET(Object, Buttons)
  CLICKS(OnClick_Equip, OnClick_Unequip, OnClick_Upgrade, OnClick_Evolve)
};

// The popup with the details of another player's relic.
class UIPopup_RelicInfo_Default : public UIPopup<UIPopup_RelicInfo_Default> {
 public:
  void OnEnter(int relicId, int level);

 private:
  WIDGET(UIPopup_RelicInfo_Item, Content)
};
