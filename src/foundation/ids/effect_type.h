// The visual effects that EffectManager keeps in pools.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define EFFECTS(X) \
  X(None, -1) X(Resource_Spread, 0) X(Resource_SpreadFly, 1) X(Resource_ItemFly, 2) X(Resource_Money, 100) \
  X(Resource_Money_Tip, 101) X(InteractObject_Frypan, 200) X(InteractObject_Pot, 201) X(ClearMonster, 500) \
  X(BossFall, 501) X(FinisherCall, 502) \
  X(CharacterMerge, 1000) X(CharacterMergeTarget, 1001) X(CharacterPassiveGet, 1002) X(DamageText, 1010) \
  X(HitEffect_NormalHit, 100000) X(HitEffect_RainbowHit, 100001) X(HitEffect_StarCandyHit, 100002) \
  X(HitEffect_BloodHit, 100003) X(HitEffect_GoldHit, 100004) X(HitEffect_StoneHit, 100005) \
  X(HitEffect_FluffyHit, 100006) X(HitEffect_SoulHit, 100007) X(HitEffect_SoulHit2, 100008) \
  X(HitEffect_Charm, 100009) X(HitEffect_CowgirlHit_1, 100010) X(HitEffect_SoulHit3, 100011) \
  X(HitEffect_Debuff_Stun, 110000) X(HitEffect_Debuff_Freeze, 110001) X(HitEffect_Debuff_Burn, 110002) \
  X(HitEffect_Debuff_ElectricShock, 110003) X(HitEffect_Debuff_Poison, 110004) \
  X(HitEffect_Debuff_ArmorReduction, 110005) X(HitEffect_Debuff_MoveSpeedReduction, 110006) \
  X(HitEffect_Debuff_Charm, 110007) X(HitEffect_Debuff_Miss, 110008) X(HitEffect_Debuff_Vine, 110009) \
  X(FireEffect_Normal, 200000) X(InGameEffect_DamageBuff, 300000) X(InGameEffect_Recovery, 300001) \
  X(InGameEffect_Knockback, 300002) X(DungeonEffect_Blue, 400000) X(DungeonEffect_Red, 400001) \
  X(TouchEffect, 900000)
// clang-format on

ENUM(EffectType, int, EFFECTS)
