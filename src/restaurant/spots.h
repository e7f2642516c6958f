// The spots of the restaurant at which guests and cooks sit, cook or wait. A guest or cook reserves a spot before he
// walks to it.
#pragma once

#include "engine/world/template.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "media/effect.h"

class CustomerController;
class FacilityObject;
class NPCController;
class StaffController;

#define DIRECTIONS(X) X(None, 0) X(Left, 1) X(Right, 2) X(Up, 3) X(Down, 4)
ENUM(Direction, int, DIRECTIONS)

// Names for the values of the parameter `isStaff`.
constexpr bool forStaff = true, forCustomer = false;

class InteractObject : public Component {
 public:
  virtual bool IsBlank(bool /*isStaff*/) const;                 // whether a cook, or a guest, can take this spot
  virtual void RegistNPC(NPCController& npc);                   // reserves the spot
  virtual void DeregistNPC(NPCController& npc);                 // frees the spot
  virtual void ArriveNPC(NPCController& npc);                   // starts the next action
  virtual Vec2 GetNPCPosition(const NPCController& npc) const;  // where the guest or cook must stand
  virtual void Clear() {}

  FacilityObject* Facility = nullptr;  // the facility to which this spot belongs
  int No = 0;                          // index of this spot in FacilityObject::Spots
  Handle<StaffController> Staff;       // the cook who has reserved this spot

  Direction npcDirection = Direction::Down;
  FIELDS(npcDirection)
};

class InteractObject_Wait : public InteractObject {};
class InteractObject_Storage : public InteractObject {};

// The spot in front of a fire pit. While a cook works here, a pan or pot is on the fire.
class InteractObject_Grill : public InteractObject {
 public:
  void DeregistNPC(NPCController& npc) override;
  void ArriveNPC(NPCController& npc) override;
  void Clear() override { SetActiveTool(false); }

  Vec2 toolOffset{0, 2.5f};  // offset of the pan or pot
  FIELDS_AFTER(InteractObject, toolOffset)

 private:
  void SetActiveTool(bool active);
  Handle<Effect> toolEffect_;
};

// A seat at a table. The position of this object is the position of the sitting guest.
class InteractObject_Seat : public InteractObject {
 public:
  bool IsBlank(bool isStaff) const override;
  void RegistNPC(NPCController& npc) override;
  void DeregistNPC(NPCController& npc) override;
  void ArriveNPC(NPCController& npc) override;
  Vec2 GetNPCPosition(const NPCController& npc) const override;
  void SetTableFood(CurrencyType food);  // shows a dish in front of the guest; None removes the dish

  Handle<CustomerController> Customer;  // the guest who has reserved this seat

  Vec2 customer{0, 0.75f};  // offset of the point next to the seat at which the guest sits down and stands up
  Vec2 staff{1, 0.9f};      // offset of the point at which a cook takes the order and serves the dish
  Direction customerSeatDirection = Direction::Right;
  FIELDS_AFTER(InteractObject, customer, staff, customerSeatDirection)
};

// The door. Any number of guests can use the door at the same time.
class InteractObject_Entrance : public InteractObject {
 public:
  bool IsBlank(bool) const override { return true; }
  void RegistNPC(NPCController&) override {}
  void DeregistNPC(NPCController&) override {}
  void ArriveNPC(NPCController& npc) override;  // removes guests who have left
  Vec2 GetNPCPosition(const NPCController& npc) const override;

  // The area in which guests appear, relative to the door.
  Rect entranceRange{{-1, -0.5f}, {1, 0.5f}};
  FIELDS_AFTER(InteractObject, entranceRange)
};
