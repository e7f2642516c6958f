// Where people stand: seats, fire places, the waiting corner, the door. A place knows who holds it, where he stands,
// and what happens when he arrives.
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
  virtual bool IsBlank(bool /*staff*/) const;  // for a member of the staff, or for a guest
  virtual void RegistNPC(NPCController& npc);
  virtual void DeregistNPC(NPCController& npc);
  virtual void ArriveNPC(NPCController& npc);
  virtual Vec2 GetNPCPosition(const NPCController& npc) const;  // where he goes
  virtual void Clear() {}

  FacilityObject* Facility = nullptr;
  int No = 0;  // among the facility's own
  Handle<StaffController> Staff;

  Direction npcDirection = Direction::Down;
  FIELDS(npcDirection)
};

class InteractObject_Wait : public InteractObject {};
class InteractObject_Storage : public InteractObject {};

// A cook's place. While somebody cooks, a tool stands on the fire.
class InteractObject_Grill : public InteractObject {
 public:
  void DeregistNPC(NPCController& npc) override;
  void ArriveNPC(NPCController& npc) override;
  void Clear() override { SetActiveTool(false); }

  Vec2 tool{0, 2.5f};  // from where he stands
  FIELDS_AFTER(InteractObject, tool)

 private:
  void SetActiveTool(bool active);
  Handle<Effect> toolEffect_;
};

// The object stands where the guest sits. `customer` and `staff` are counted from there.
class InteractObject_Seat : public InteractObject {
 public:
  bool IsBlank(bool staff) const override;
  void RegistNPC(NPCController& npc) override;
  void DeregistNPC(NPCController& npc) override;
  void ArriveNPC(NPCController& npc) override;
  Vec2 GetNPCPosition(const NPCController& npc) const override;
  void SetTableFood(CurrencyType food);  // None takes the dish away

  Handle<CustomerController> Customer;

  Vec2 customer{0, 0.75f};  // where a guest stands up
  Vec2 staff{1, 0.9f};      // where his order is taken
  Direction customerSeatDirection = Direction::Right;
  FIELDS_AFTER(InteractObject, customer, staff, customerSeatDirection)
};

class InteractObject_Entrance : public InteractObject {
 public:
  bool IsBlank(bool) const override { return true; }
  void RegistNPC(NPCController&) override {}
  void DeregistNPC(NPCController&) override {}
  void ArriveNPC(NPCController& npc) override;  // a guest has left
  Vec2 GetNPCPosition(const NPCController& npc) const override;

  Rect entranceRange{{-1, -0.5f}, {1, 0.5f}};
  FIELDS_AFTER(InteractObject, entranceRange)
};
