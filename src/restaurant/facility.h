// The tables, fire pits, the door and the waiting area of the restaurant. Tables and fire pits can be built and
// upgraded.
//
// The object of a facility has child objects with fixed names. FacilityObject shows those that match its state:
//
//   Before, Area, Built   one of them: can't be built yet, can be built, is built
//   Look1, Look2, Look3   one of them, by its level
//   Notice                whether the next level is available now
//
// After an upgrade, the clip of "Built" and the particles of "Confetti" are played.
#pragma once

#include <vector>

#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "foundation/ids/types.h"
#include "restaurant/spots.h"

class Effect_Money_Tip;

class FacilityObject : public Component {
 public:
  void Initialize();
  void Clear();
  void Open();                    // shows the facility as built, at the saved level
  void Upgrade();                 // shows the level that was just saved, with its effects, and adds its guest or cook
  void CheckArea(bool openArea);  // sets whether it can be built

  InteractObject* GetInteractObject(int no) const {
    return no >= 0 && no < InteractObjectCount() ? spots_[size_t(no)] : nullptr;
  }
  int InteractObjectCount() const { return int(spots_.size()); }
  const std::vector<InteractObject*>& Spots() const { return spots_; }
  bool HasUpgrade() const;                    // whether the next level is available now
  const std::string& FacilitySprite() const;  // its picture at the current level

  // ---- tables ----
  void SetFood(int seat, CurrencyType food);
  void AddTip();  // shows the saved gold of this table, or updates its amount
  void ResetTip() { tip_ = nullptr; }
  Effect_Money_Tip* Tip() const;

  int Lv = 0;
  bool State = false;  // whether it is built
  bool OpenArea = false;

  ::FacilityType facilityType = ::FacilityType::Deco;
  int facilityNo = -1;  // its number among the facilities of its type; negative: it can't be built or upgraded
  Vec2 tip{0, 1.35f};   // offset of the gold
  Vec2 center, foot;    // offsets of the facility's center and lower edge, at which tutorials and menus point
  std::vector<Ref<Object>> connectedObjects;  // other objects of the room that are only visible while it is built
  FIELDS(facilityType, facilityNo, tip, center, foot, connectedObjects)

 private:
  void UpdateLevel();
  void UpdateSprites();
  std::vector<InteractObject*> spots_;
  std::vector<Sprite*> dishes_;  // the dishes on a table, by seat
  Handle<Effect_Money_Tip> tip_;
};
