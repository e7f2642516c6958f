// The spots of the restaurant at which guests and cooks sit, cook or wait. A spot knows who has taken it and where this
// person stands, and starts the next action when he arrives.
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

class InteractObject : public Component {
 public:
  virtual bool IsBlank(bool /*isStaff*/) const;  // whether it is free for a cook, or for a guest
  virtual void RegistNPC(NPCController& npc);
  virtual void DeregistNPC(NPCController& npc);
  virtual void ArriveNPC(NPCController& npc);
  virtual Vec2 GetNPCPosition(const NPCController& npc) const;  // the position to which this person walks
  virtual void Clear() {}

  // The facility that the spot belongs to.
  FacilityObject* Facility = nullptr;
  int No = 0;  // its index in the facility
  Handle<StaffController> Staff;

  Direction npcDirection = Direction::Down;
  FIELDS(npcDirection)
};

class InteractObject_Wait : public InteractObject {};
class InteractObject_Storage : public InteractObject {};

// The spot in front of a fire pit. Shows a pan or pot on the fire while a cook works there.
class InteractObject_Grill : public InteractObject {
 public:
  void DeregistNPC(NPCController& npc) override;
  void ArriveNPC(NPCController& npc) override;
  void Clear() override { SetActiveTool(false); }

  Vec2 tool{0, 2.5f};  // offset of the pan or pot
  FIELDS_AFTER(InteractObject, tool)

 private:
  void SetActiveTool(bool active);
  Handle<Effect> toolEffect_;
};

// A seat at a table. Its position is where the guest sits. `customer` and `staff` are offsets from there.
class InteractObject_Seat : public InteractObject {
 public:
  bool IsBlank(bool isStaff) const override;
  void RegistNPC(NPCController& npc) override;
  void DeregistNPC(NPCController& npc) override;
  void ArriveNPC(NPCController& npc) override;
  Vec2 GetNPCPosition(const NPCController& npc) const override;
  void SetTableFood(CurrencyType food);  // None removes the dish

  Handle<CustomerController> Customer;

  Vec2 customer{0, 0.75f};  // where the guest stands after he has stood up
  Vec2 staff{1, 0.9f};      // where a cook takes the order and serves the dish
  Direction customerSeatDirection = Direction::Right;
  FIELDS_AFTER(InteractObject, customer, staff, customerSeatDirection)
};

// The door. Any number of people can use it at the same time.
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
