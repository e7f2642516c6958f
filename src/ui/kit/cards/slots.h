// Slots are the cards that show one hero or relic. All lists of the game use them. Their layouts are cells/hero-slot,
// cells/hero-currency-slot and cells/relic-slot. A slot can have any size from 180 units.
//
// When a slot is initialized, SlotParts determines which parts it may show. What they show depends on the player's
// data:
//
//   slot.Initialize(CharacterType::Knight, {.ActiveLevel = true, .ActiveGauge = true}, [](UIItem_Slot& slot) { ... });
//
// Initialize and Refresh update a slot. The slot of a hero also updates itself when the hero changes, and its upgrade
// badge when the player's money changes.
#pragma once

#include <functional>

#include "engine/view/particles.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

struct UserRelicInfo;

struct SlotParts {
  bool ActiveEquiped = false;  // an icon if the hero or relic is in the current deck
  bool ActiveNoti = false;     // a badge until the player has tapped the slot
  bool ActiveLevel = false;    // the level
  // An arrow if the hero has enough cards to awaken, or the relic enough experience for its next level.
  bool ActiveLevelUp = false;
  bool ActiveGauge = false;        // the progress to the next awakening or level
  bool ActiveAwake = false;        // the stars of a hero's awakening
  bool ActiveUpgradeNoti = false;  // a badge while the player can pay for an upgrade of the hero
  bool ActiveRating = false;       // the rating: how strong the hero or relic is
  bool ActiveNewLevel = false;     // a text if the player doesn't own the hero
};

// All parts for an owned hero or relic. `isListed` adds the deck icon, for lists that also contain heroes or relics
// outside of the deck.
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

  int Level = 0;  // the shown level

  virtual void Refresh();

  // These functions show or hide a part of the slot. A part that SlotParts doesn't allow stays hidden.
  void SetLevel(bool active) { go_Level->SetActive(ActiveLevel && active); }
  void SetLevelUp(bool active) { go_LevelUp->SetActive(ActiveLevelUp && active); }
  void SetGauge(bool active);
  void SetEquip(bool active) { go_Equiped->SetActive(ActiveEquiped && active); }
  void SetNewNoti(bool active) { go_New->SetActive(ActiveNoti && active); }
  void SetUpgradeNoti(bool active) { go_UpgradeNoti->SetActive(ActiveUpgradeNoti && active); }
  void SetRating(bool active) { go_Rating->SetActive(ActiveRating && active); }

  virtual void SetLevel(int level);
  void SetGauge(std::string_view text, float fillAmount);
  void SetTextCount(int count);  // shows a count such as "x3" until the slot is initialized again

 protected:
  void Init(const SlotParts& parts, Callback onclick);
  void SetTier(Tier tier);                 // the icon and the frame of the tier
  void SetEffect(bool active, Tier tier);  // a glowing frame with particles
  void SetBottom();                        // shows the background of stars and gauge if one of them is visible
  virtual void OnClick_Slot();

  WIDGET(Object, go_Available)  // contains all widgets that an empty slot hides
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
  WIDGET(Image, go_Tiers)  // this and the next three widgets show the picture or colour of the tier
  WIDGET(Image, go_Borders)
  WIDGET(Image, go_EffectBorders)
  WIDGET(Particles, go_Effects)
  CLICKS(OnClick_Slot)

 private:
  Callback onClickCallback_;
};

class UIItem_Slot_Hero : public UIItem_Slot {
 public:
  ::CharacterType CharacterType = ::CharacterType::None;  // None: the slot is empty
  int AwakeLevel = 0, InfusionLevel = 0;

  void Initialize(::CharacterType characterType, const SlotParts& parts, Callback onclick = {});
  void Refresh() override;
  // Stops updating the slot with the player's hero and money; for slots that show a hero of another player.
  void Clear();
  virtual void SetEffect(bool active);

  using UIItem_Slot::SetLevel;
  void SetLevel(int level) override;  // 0: the player doesn't own the hero
  void SetAwake(bool active);
  void SetAwake(int level);
  void SetInfusion(int level) { InfusionLevel = level; }
  void RefreshUpgradeNoti();

 protected:
  WIDGET(Object, go_LevelNew)
  WIDGETS(Object, go_Stars)
  void LateFrame(float seconds) override;

 private:
  Subscription heroSubscription_, goldSubscription_, stoneSubscription_;
  bool isDirty_ = false;
};

// A slot that shows a hero or a currency. It can also change from a hero into the hero's soul stone, because spare
// heroes become soul stones.
class UIItem_Slot_Hero_Currency : public UIItem_Slot_Hero {
 public:
  ::CurrencyType CurrencyType = ::CurrencyType::None;  // None: the slot shows a hero

  using UIItem_Slot_Hero::SetEffect;
  void Initialize(::CharacterType characterType, const SlotParts& parts, Callback onclick = {});
  void Initialize(::CurrencyType currencyType, bool newNoti);
  void Refresh() override;
  void SetEffect(bool active) override;
  void SetChange(bool change, float time);  // shows the soul stone after `time` game seconds

 protected:
  void OnClick_Slot() override;
  void Frame(float seconds) override;

 private:
  WIDGET(Object, go_ChangeStone)
  WIDGET(Image, img_Currency)
  bool willBecomeSoulStone_ = false;
  float timeUntilSoulStone_ = 0;
};

// The progress of a relic to its next level: as a text such as "20/50", and from 0 to 1.
struct RelicProgress {
  explicit RelicProgress(const UserRelicInfo& relic);
  std::string text;
  float ratio = 1;
};

class UIItem_Slot_Relic : public UIItem_Slot {
 public:
  int RelicID = 0;  // below 1: the slot is empty
  // True: RelicID is an id of the relic table, shown at level 1; false: the key of an owned relic.
  bool IsTableData = false;
  ::Tier Tier{};

  void Initialize(int relicId, bool isTableData, const SlotParts& parts, Callback onclick = {});
  void Refresh() override;
  void SetEffect(bool active);

 private:
  void ShowOwnedRelic();
};
