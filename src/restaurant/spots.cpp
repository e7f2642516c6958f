/*
 * Manages who holds a spot and what happens when he gets there. NPCController registers with a
 * spot before he walks, asks it for the point to walk to, calls ArriveNPC at the end of the path
 * and deregisters when he leaves. The base class holds a reservation for a cook only; seats add a
 * separate one for a guest, grills add a tool, and the entrance reserves nothing.
 */
#include "restaurant/spots.h"

#include "foundation/values/game_random.h"
#include "media/effect_manager.h"
#include "restaurant/customer.h"
#include "restaurant/facility.h"
#include "restaurant/out_game_stage.h"
#include "restaurant/staff.h"

COMPONENT(InteractObject)
COMPONENT(InteractObject_Wait)
COMPONENT(InteractObject_Storage)
COMPONENT(InteractObject_Grill)
COMPONENT(InteractObject_Seat)
COMPONENT(InteractObject_Entrance)

bool InteractObject::IsBlank(bool) const { return !Staff; }
void InteractObject::RegistNPC(NPCController& npc) {
  if (StaffController* staff = npc.AsStaff()) Staff = staff;
}
void InteractObject::DeregistNPC(NPCController& npc) {
  // Only the cook who holds the spot can free it, so another one's departure leaves the
  // reservation alone.
  if (npc.AsStaff() && Staff == npc.AsStaff()) Staff = nullptr;
}
void InteractObject::ArriveNPC(NPCController& npc) {
  StaffController* staff = npc.AsStaff();
  if (!staff) return;
  staff->TeleportTo(GetNPCPosition(npc));
  staff->SetDirection(npcDirection);
  // Comes last, so that he stands and looks the right way before his next action starts.
  staff->ArriveTarget();
}
Vec2 InteractObject::GetNPCPosition(const NPCController&) const { return Owner().WorldPosition(); }

// ---- fire pits ----

void InteractObject_Grill::ArriveNPC(NPCController& npc) {
  InteractObject::ArriveNPC(npc);
  SetActiveTool(true);
}
void InteractObject_Grill::DeregistNPC(NPCController& npc) {
  InteractObject::DeregistNPC(npc);
  // Does nothing if the cook leaves before he has arrived, since no tool is out yet.
  SetActiveTool(false);
}
void InteractObject_Grill::SetActiveTool(bool active) {
  // Repeated calls change nothing: a second tool is not created while one is out.
  if (active && !toolEffect_) {
    const bool isPan = GetRandom().Chance(0.5f);
    const EffectType toolType = isPan ? EffectType::InteractObject_Frypan : EffectType::InteractObject_Pot;
    toolEffect_ = EffectManager::Generate(toolType, Owner().WorldPosition() + toolOffset);
    if (toolEffect_) toolEffect_->Owner().SetDepth(Facility->Owner().WorldDepth() - 0.1f);
  } else if (!active && toolEffect_) {
    toolEffect_->ReturnEffect();
    toolEffect_ = nullptr;
  }
}

// ---- seats ----

bool InteractObject_Seat::IsBlank(bool isStaff) const { return isStaff ? !Staff : !Customer; }
void InteractObject_Seat::RegistNPC(NPCController& npc) {
  if (CustomerController* customerNPC = npc.AsCustomer())
    Customer = customerNPC;
  else
    InteractObject::RegistNPC(npc);
}
void InteractObject_Seat::DeregistNPC(NPCController& npc) {
  const bool isCustomer = npc.AsCustomer();
  if (!isCustomer) return InteractObject::DeregistNPC(npc);
  // A guest who has reserved the seat but is still on his way has nothing to rise from.
  if (npc.IsSitting()) npc.StandUp(GetNPCPosition(npc));
  Customer = nullptr;
}
void InteractObject_Seat::ArriveNPC(NPCController& npc) {
  CustomerController* customerNPC = npc.AsCustomer();
  if (!customerNPC) return InteractObject::ArriveNPC(npc);
  const float depthInFrontOfSeat = Owner().WorldDepth() - 0.05f;
  // Unlike a cook, he is not teleported first: Sit measures the hop from where he stands now.
  customerNPC->Sit(Owner().WorldPosition(), depthInFrontOfSeat);
  customerNPC->SetDirection(customerSeatDirection);
  customerNPC->SetCustomerState(CustomerState::Order);
}
Vec2 InteractObject_Seat::GetNPCPosition(const NPCController& npc) const {
  // With the default offsets, a seat at (3, 2) sends a guest to (3, 2.75) and a cook to (4, 2.9).
  return Owner().WorldPosition() + (npc.AsCustomer() ? customer : staff);
}
void InteractObject_Seat::SetTableFood(CurrencyType food) { Facility->SetFood(No, food); }

// ---- the door ----

void InteractObject_Entrance::ArriveNPC(NPCController& npc) {
  if (CustomerController* customerNPC = npc.AsCustomer())
    OutGameStage::Instance()->Customer.ReturnCustomer(*customerNPC);
}
Vec2 InteractObject_Entrance::GetNPCPosition(const NPCController&) const {
  // Each call draws a new point, so asking twice gives two different places. For a door at (0, 0),
  // x lies between -1 and 1 and y between -0.5 and 0.5 by default.
  return Owner().WorldPosition() + Vec2{GetRandom().Float(entranceRange.min.x, entranceRange.max.x),
                                        GetRandom().Float(entranceRange.min.y, entranceRange.max.y)};
}
