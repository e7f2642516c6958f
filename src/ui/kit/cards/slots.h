// A slot is a card that shows one hero or relic. All lists of heroes and relics use slots. The layouts are
// cells/hero-slot, cells/hero-currency-slot and cells/relic-slot. A slot must be at least 180 units wide.
//
// SlotParts sets which parts a slot may show, for example the level. Whether an allowed part is visible, and what it
// shows, depends on the player's data:
//
//   slot.Initialize(CharacterType::Knight, {.ActiveLevel = true, .ActiveGauge = true}, [](UIItem_Slot& slot) { ... });
//
// Initialize and Refresh update a slot. The slot of a hero also updates itself when the player's heroes change. Its
// badge for upgrades is updated when the player's money changes.
#pragma once

#include <functional>

#include "engine/view/particles.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

struct UserRelicInfo;

struct SlotParts {
  bool ActiveEquiped = false;      // an icon if the hero or relic is in the current deck
  bool ActiveNoti = false;         // a badge until the player has tapped the slot
  bool ActiveLevel = false;        // the level
  bool ActiveLevelUp = false;      // an arrow while the hero can be awakened, or the relic can reach its next level
  bool ActiveGauge = false;        // the progress to the next awakening or level
  bool ActiveAwake = false;        // the stars of a hero's awakening
  bool ActiveUpgradeNoti = false;  // a badge while the player can pay for an upgrade of the hero
  bool ActiveRating = false;       // a number that shows how strong the hero or relic is
  bool ActiveNewLevel = false;     // a text if the player doesn't own the hero
};

// Returns the usual SlotParts for a hero or relic that the player owns. If `showsDeckIcon` is true, an icon marks the
// heroes and relics in the current deck.
constexpr SlotParts GetSlotPartsForOwnedItem(bool showsDeckIcon) {
  return {.ActiveEquiped = showsDeckIcon,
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
  using TapCallback = std::function<void(UIItem_Slot&)>;

  int Level = 0;  // the shown level

  virtual void Refresh();

  // These functions show or hide a part of the slot. A part stays hidden if SlotParts doesn't allow it.
  void SetLevel(bool isVisible) { go_Level->SetActive(ActiveLevel && isVisible); }
  void SetLevelUp(bool isVisible) { go_LevelUp->SetActive(ActiveLevelUp && isVisible); }
  void SetGauge(bool isVisible);
  void SetEquip(bool isVisible) { go_Equiped->SetActive(ActiveEquiped && isVisible); }
  void SetNewNoti(bool isVisible) { go_New->SetActive(ActiveNoti && isVisible); }
  void SetUpgradeNoti(bool isVisible) { go_UpgradeNoti->SetActive(ActiveUpgradeNoti && isVisible); }
  void SetRating(bool isVisible) { go_Rating->SetActive(ActiveRating && isVisible); }

  virtual void SetLevel(int level);
  void SetGauge(std::string_view text, float fillRatio);
  void SetTextCount(int count);  // shows a count such as "x3" until the slot is initialized again

 protected:
  void Init(const SlotParts& visibleParts, TapCallback onclick);
  void SetTier(Tier tier);                    // shows the icon and the frame of the tier
  void SetEffect(bool isVisible, Tier tier);  // shows or hides a glowing frame with particles
  void SetBottom();                           // shows or hides the background behind the stars and the progress bar
  virtual void OnClick_Slot();

  WIDGET(Object, go_Available)  // contains everything that isn't visible in an empty slot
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
  WIDGET(Image, go_Tiers)  // this widget and the next three show the picture or colour of the tier
  WIDGET(Image, go_Borders)
  WIDGET(Image, go_EffectBorders)
  WIDGET(Particles, go_Effects)
  CLICKS(OnClick_Slot)

 private:
  TapCallback onClickCallback_;
};

class UIItem_Slot_Hero : public UIItem_Slot {
 public:
  ::CharacterType CharacterType = ::CharacterType::None;  // None: the slot is empty
  int AwakeLevel = 0, InfusionLevel = 0;

  void Initialize(::CharacterType characterType, const SlotParts& visibleParts, TapCallback onclick = {});
  void Refresh() override;
  // Turns off the slot's automatic updates, which use the data of the player's own heroes. Must be called if the slot
  // shows a hero of another player.
  void Clear();
  virtual void SetEffect(bool isVisible);

  using UIItem_Slot::SetLevel;
  void SetLevel(int level) override;  // 0: the player doesn't own the hero
  void SetAwake(bool isVisible);
  void SetAwake(int starCount);
  void SetInfusion(int level) { InfusionLevel = level; }
  void RefreshUpgradeNoti();

 protected:
  WIDGET(Object, go_LevelNew)
  WIDGETS(Object, go_Stars)
  void OnLateUpdate(float seconds) override;

 private:
  Subscription heroSubscription_, goldSubscription_, stoneSubscription_;
  bool needsRefresh_ = false;
};

// A slot that shows a hero or a currency. SetChange replaces the hero with a soul stone after a delay.
class UIItem_Slot_Hero_Currency : public UIItem_Slot_Hero {
 public:
  ::CurrencyType CurrencyType = ::CurrencyType::None;  // None: the slot shows a hero

  using UIItem_Slot_Hero::SetEffect;
  void Initialize(::CharacterType characterType, const SlotParts& visibleParts, TapCallback onclick = {});
  void Initialize(::CurrencyType currencyType, bool isNew);
  void Refresh() override;
  void SetEffect(bool isVisible) override;
  void SetChange(bool becomesSoulStone, float delay);  // `delay`: game seconds before the soul stone replaces the hero

 protected:
  void OnClick_Slot() override;
  void OnUpdate(float seconds) override;

 private:
  WIDGET(Object, go_ChangeStone)
  WIDGET(Image, img_Currency)
  bool willBecomeSoulStone_ = false;
  float secondsUntilSoulStone_ = 0;
};

// A relic's progress to its next level.
struct RelicProgress {
  explicit RelicProgress(const UserRelicInfo& relic);
  std::string text;  // such as "20/50"
  float ratio = 1;   // from 0 to 1
};

class UIItem_Slot_Relic : public UIItem_Slot {
 public:
  int RelicID = 0;           // 0 or less: the slot is empty
  bool IsTableData = false;  // true: RelicID is an id of the relic table; false: the key of an owned relic
  ::Tier Tier{};

  void Initialize(int tableIdOrOwnedRelicKey, bool isTableData, const SlotParts& visibleParts,
                  TapCallback onclick = {});
  void Refresh() override;
  void SetEffect(bool isVisible);

 private:
  void ShowOwnedRelic();
};
