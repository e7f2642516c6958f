// What stands in a restaurant: tables, fire pits, the door, the corner where cooks wait. Tables and fire pits are built
// and grow; a place that can be built shows itself.
//
// Its object has children with fixed names, and shows those that fit:
//
//   Before, Area, Built   one of them: it can't be built yet, it can be built, it stands
//   Look1, Look2, Look3   one of them, by its level
//   Notice                while the next level can be taken, and not while that waits for a stage
//
// After an upgrade "Built" plays its clip, with confetti around it. `connectedObjects` are other things of the room
// that come with it.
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
  void Open();                    // as it was saved, or as it was just built
  void Upgrade();                 // to the level that was just saved: what it brings comes at once
  void CheckArea(bool openArea);  // whether it may be built

  InteractObject* GetInteractObject(int no) const {
    return no >= 0 && no < InteractObjectCount() ? spots_[size_t(no)] : nullptr;
  }
  int InteractObjectCount() const { return int(spots_.size()); }
  const std::vector<InteractObject*>& Spots() const { return spots_; }
  bool HasUpgrade() const;                    // the next level can be taken now
  const std::string& FacilitySprite() const;  // its picture at its present level

  // ---- tables ----
  void SetFood(int seat, CurrencyType food);
  void AddTip();  // shows what lies there, or what it has become
  void ResetTip() { tip_ = nullptr; }
  Effect_Money_Tip* Tip() const;

  int Lv = 0;
  bool State = false;  // it stands
  bool OpenArea = false;

  ::FacilityType facilityType = ::FacilityType::Deco;
  int facilityNo = -1;                        // negative: it is never built
  Vec2 tip{0, 1.35f};                         // where the money lies, from here
  Vec2 center, foot;                          // of what stands here: bubbles point there from above, or from below
  std::vector<Ref<Object>> connectedObjects;  // elsewhere in the room, seen exactly while it stands
  FIELDS(facilityType, facilityNo, tip, center, foot, connectedObjects)

 private:
  void SetLevel();
  void UpdateSprites();
  std::vector<InteractObject*> spots_;
  std::vector<Sprite*> dishes_;  // by seat
  Handle<Effect_Money_Tip> tip_;
};
