// A facility is a part of the restaurant: a table, a fire pit, the door or the waiting area of the cooks. The player
// can build and upgrade tables and fire pits.
//
// The template of a facility has child objects with these names. FacilityObject shows or hides them:
//
//   Before                shown while the player can't build the facility yet
//   Area                  shown while the player can build the facility
//   Built                 shown when the facility is built
//   Look1, Look2, Look3   the picture of the facility's level
//   Notice                shown if the player can build or upgrade the facility now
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
  void Open();     // shows that the facility is built
  void Upgrade();  // called after a new level was saved: shows the level with effects, and adds a guest or cook
  void CheckArea(bool openArea);  // sets whether the player can build the facility

  InteractObject* GetInteractObject(int no) const {
    return no >= 0 && no < InteractObjectCount() ? spots_[size_t(no)] : nullptr;
  }
  int InteractObjectCount() const { return int(spots_.size()); }
  const std::vector<InteractObject*>& Spots() const { return spots_; }
  bool HasUpgrade() const;                    // whether the player can build or upgrade the facility now
  const std::string& FacilitySprite() const;  // the name of the picture of the present level

  // ---- tables ----
  void SetFood(int seat, CurrencyType food);
  void AddTip();  // shows the gold on this table, and how much it is
  void ResetTip() { tipEffect_ = nullptr; }
  Effect_Money_Tip* Tip() const;

  int Lv = 0;
  bool State = false;     // whether the facility is built
  bool OpenArea = false;  // whether the player can build the facility

  ::FacilityType facilityType = ::FacilityType::Deco;
  int facilityNo = -1;       // the number among all facilities of this type; negative: can't be built or upgraded
  Vec2 tipOffset{0, 1.35f};  // offset of the gold
  Vec2 center, foot;         // offsets of the facility's center and lower edge, at which tutorials and menus point
  std::vector<Ref<Object>> connectedObjects;  // other objects in the room that appear when the facility is built
  FIELDS(facilityType, facilityNo, tipOffset, center, foot, connectedObjects)

 private:
  void UpdateLevel();
  void ApplyBuildState();
  std::vector<InteractObject*> spots_;
  std::vector<Sprite*> dishSprites_;  // the dish in front of each seat
  Handle<Effect_Money_Tip> tipEffect_;
};
