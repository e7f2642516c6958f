// Slots are cards that show one hero or relic, in all lists of the game. Their layouts are cells/hero-slot,
// cells/hero-currency-slot and cells/relic-slot. They may have any size from 180 units.
//
// The owner of a slot says once which parts it may show. What they show then follows from the player's data:
//
//   slot.Initialize(CharacterType::Knight, {.ActiveLevel = true, .ActiveGauge = true}, [](UIItem_Slot& slot) { ... });
//
// It is updated by Initialize and Refresh. A hero's card also updates itself when the hero grows, and its upgrade
// notice when the player's money changes.
#pragma once

#include <functional>

#include "engine/view/particles.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

struct UserRelicInfo;

struct SlotParts {
  bool ActiveEquiped = false;      // a mark if it is in the current deck
  bool ActiveNoti = false;         // a mark until it was looked at
  bool ActiveLevel = false;        // its level
  bool ActiveLevelUp = false;      // a mark if it has enough cards to awaken, or experience for its next level
  bool ActiveGauge = false;        // the progress towards that
  bool ActiveAwake = false;        // stars; heroes only
  bool ActiveUpgradeNoti = false;  // a notice while the player can pay for an upgrade; heroes only
  bool ActiveRating = false;       // its strength
  bool ActiveNewLevel = false;     // says that it isn't owned; heroes only
};

// All parts for an owned hero or relic. `isListed`: also the mark of the deck, for lists that contain others, too.
constexpr SlotParts OwnedParts(bool isListed) {
  return {.ActiveEquiped = isListed,
          .ActiveNoti = true,
          .ActiveLevel = true,
          .ActiveLevelUp = true,
          .ActiveGauge = true,
          .ActiveAwake = true,
          .ActiveUpgradeNoti = true,
          .ActiveRating = true};
}

class UIItem_Slot : public UIPart, public SlotParts {
 public:
  using Callback = std::function<void(UIItem_Slot&)>;

  int Level = 0;  // the level that is shown

  virtual void Refresh();

  // Each of these shows its part, if the slot may have it.
  void SetLevel(bool active) { go_Level->SetActive(ActiveLevel && active); }
  void SetLevelUp(bool active) { go_LevelUp->SetActive(ActiveLevelUp && active); }
  void SetGauge(bool active);
  void SetEquip(bool active) { go_Equiped->SetActive(ActiveEquiped && active); }
  void SetNewNoti(bool active) { go_New->SetActive(ActiveNoti && active); }
  void SetUpgradeNoti(bool active) { go_UpgradeNoti->SetActive(ActiveUpgradeNoti && active); }
  void SetRating(bool active) { go_Rating->SetActive(ActiveRating && active); }

  virtual void SetLevel(int level);
  void SetGauge(std::string_view text, float fillAmount);
  void SetTextCount(int count);  // "x3", until the slot is initialised again

 protected:
  void Init(const SlotParts& parts, Callback onclick);
  void SetTier(Tier tier);                 // its mark and frame
  void SetEffect(bool active, Tier tier);  // the highlight
  void SetBottom();                        // the background of stars and gauge, if one of them is shown
  virtual void OnClick_Slot();

  WIDGET(Object, go_Available)  // everything that an empty slot doesn't show
  WIDGET(Image, img_Icon)
  WIDGET(Image, img_Progress)
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_Exp)
  WIDGET(Label, txt_Rating)
  WIDGET(Label, txt_Count)
  WIDGET(Object, go_Level)
  WIDGET(Object, go_LevelUp)
  WIDGET(Object, go_Gauge)
  WIDGET(Object, go_Awake)
  WIDGET(Object, go_Bottom)
  WIDGET(Object, go_Equiped)
  WIDGET(Object, go_New)
  WIDGET(Object, go_UpgradeNoti)
  WIDGET(Object, go_Rating)
  WIDGET(Image, go_Tiers)  // these four take the picture or colour of the tier
  WIDGET(Image, go_Borders)
  WIDGET(Image, go_EffectBorders)
  WIDGET(Particles, go_Effects)
  CLICKS(OnClick_Slot)

 private:
  Callback onClickCallback_;
};

class UIItem_Slot_Hero : public UIItem_Slot {
 public:
  ::CharacterType CharacterType = ::CharacterType::None;  // None: it is empty
  int AwakeLevel = 0, InfusionLevel = 0;

  void Initialize(::CharacterType characterType, const SlotParts& parts, Callback onclick = {});
  void Refresh() override;
  void Clear();  // stops following the hero and the player's money, for a slot that shows another player's hero
  virtual void SetEffect(bool active);

  using UIItem_Slot::SetLevel;
  void SetLevel(int level) override;  // 0: it isn't owned
  void SetAwake(bool active);
  void SetAwake(int level);
  void SetInfusion(int level) { InfusionLevel = level; }
  void RefreshUpgradeNoti();

 protected:
  WIDGET(Object, go_LevelNew)
  WIDGETS(Object, go_Stars)
  void LateFrame(float seconds) override;

 private:
  Subscription growth_, gold_, stone_;
  bool isStale_ = false;
};

// A hero's slot that can also show a currency, and can change from a hero's card into its soul stone.
class UIItem_Slot_Hero_Currency : public UIItem_Slot_Hero {
 public:
  ::CurrencyType CurrencyType = ::CurrencyType::None;  // None: it shows a hero

  using UIItem_Slot_Hero::SetEffect;
  void Initialize(::CharacterType characterType, const SlotParts& parts, Callback onclick = {});
  void Initialize(::CurrencyType currencyType, bool newNoti);
  void Refresh() override;
  void SetEffect(bool active) override;
  void SetChange(bool change, float time);  // game seconds until it changes

 protected:
  void OnClick_Slot() override;
  void Frame(float seconds) override;

 private:
  WIDGET(Object, go_ChangeStone)
  WIDGET(Image, img_Currency)
  bool changeStone_ = false;
  float changeStoneTime_ = 0;
};

// The progress of a relic to its next level, as text and as a share.
struct RelicProgress {
  explicit RelicProgress(const UserRelicInfo& relic);
  std::string text;
  float share = 1;
};

class UIItem_Slot_Relic : public UIItem_Slot {
 public:
  int RelicID = 0;           // below 1: it is empty
  bool IsTableData = false;  // RelicID is an ID of the table, shown at level 1; else the key of an owned relic
  ::Tier Tier{};

  void Initialize(int relicId, bool isTableData, const SlotParts& parts, Callback onclick = {});
  void Refresh() override;
  void SetEffect(bool active);

 private:
  void ShowOwned();
};
