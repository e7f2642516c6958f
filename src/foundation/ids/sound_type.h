// The sounds. Each member has the name of its sound in assets/sounds/. The numbers of a hero's sounds begin with the
// number of his CharacterType.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define SOUNDS(X) \
  X(None, -1) X(UI_Touch, 2) X(OutGame_GetCurrency, 3) X(OutGame_HeroRecruit_Drumroll, 4) X(OutGame_TADA, 5) \
  X(OutGame_HeroRecruit_Ring, 6) X(OutGame_HeroRecruit_Appear, 7) X(OutGame_DungeonEnter, 8) X(OutGame_EarnGold, 9) \
  X(OutGame_Upgrade, 10) X(OutGame_Achieve, 11) X(OutGame_Build, 12) X(OutGame_EarnTip, 13) X(OutGame_Cooking, 14) \
  X(UI_Refuse, 15) X(OutGame_ShortDrumroll, 16) \
  X(InGame_BGM, 500) X(OutGame_BGM, 501) X(InGame_Dungeon_BGM, 502) X(InGame_Boss_BGM, 503) \
  X(InGame_LuckyBoxBGM, 504) X(InGame_Rift_BGM, 505) X(InGame_LevelUp, 1000) X(InGame_RushAlarm, 1001) \
  X(InGame_StageClear, 1002) X(Common_OpenBox, 1003) X(InGame_Evolution, 1004) X(InGame_Firework, 1005) \
  X(InGame_StageFail, 1006) X(InGame_Heart_01, 1007) X(InGame_Heart_02, 1008) X(InGame_Heart_03, 1009) \
  X(InGame_LuckyBox_Normal, 1100) X(InGame_LuckyBox_Jackpot, 1101) X(InGame_LuckyBox_SlotPass, 1102) \
  X(InGame_Hit_01, 5000) X(InGame_Hit_02, 5001) X(InGame_Hit_03, 5002) X(InGame_Hit_04, 5003) \
  X(InGame_Hit_05, 5004) X(InGame_Hit_06, 5005) X(InGame_Hit_07, 5006) X(InGame_Hit_08, 5007) \
  X(InGame_Hit_09, 5008) X(InGame_Hit_10, 5009) X(InGame_Hit_11, 5010) X(InGame_Hit_12, 5011) \
  X(InGame_Hit_13, 5012) X(InGame_Hit_14, 5013) X(InGame_DropBox, 10000) X(InGame_Slash_01, 10001) \
  X(InGame_Slash_02, 10002) X(InGame_Slash_03, 10003) X(InGame_Slash_04, 10004) X(InGame_Slash_05, 10005) \
  X(InGame_SlashSlow_01, 10010) X(InGame_SlashFast_01, 10020) X(InGame_Spell_01, 10030) X(InGame_Spell_02, 10031) \
  X(InGame_AirSpinner_01, 10100) X(InGame_AirStunner_01, 10101) X(InGame_AirSevering_01, 10102) \
  X(InGame_AirRush_01, 10103) X(InGame_StoneSpike_01, 10200) X(InGame_Bomb_01, 11000) X(InGame_Bomb_02, 11001) \
  X(InGame_Bomb_03, 11002) X(InGame_Knight_03, 100013) X(InGame_Chef_03, 100023) X(InGame_IceMage_02, 100032) \
  X(InGame_IceMage_03, 100033) X(InGame_Thief_03, 100043) X(InGame_Archer_03, 100053) \
  X(InGame_Patriarch_03, 100063) X(InGame_FireMage_01, 100071) X(InGame_FireMage_02, 100072) \
  X(InGame_FireMage_03, 100073) X(InGame_Terrorist_01, 110011) X(InGame_Terrorist_02, 110012) \
  X(InGame_Terrorist_03, 110013) X(InGame_ElectricalScientist_01, 110021) X(InGame_ElectricalScientist_03, 110023) \
  X(InGame_Aquaman_01, 110031) X(InGame_Aquaman_02, 110032) X(InGame_Aquaman_03, 110033) \
  X(InGame_Gunslinger_01, 110041) X(InGame_Gunslinger_02, 110042) X(InGame_Gunslinger_03, 110043) \
  X(InGame_PlagueDoctor_02, 110052) X(InGame_PlagueDoctor_03, 110053) X(InGame_Gladiator_03, 110063) \
  X(InGame_Blacksmith_03, 110073) X(InGame_Shinobi_02_01, 110092) X(InGame_Shinobi_02_02, 110093) \
  X(InGame_Shinobi_03, 110094) X(InGame_Crusades_02, 110102) X(InGame_Crusades_03, 110103) \
  X(InGame_Pirate_01, 120011) X(InGame_Pirate_03, 120013) X(InGame_Monk_02, 120022) X(InGame_Monk_03, 120023) \
  X(InGame_Sweetie_01, 120031) X(InGame_Sweetie_03, 120033) X(InGame_DragonKnight_02, 120042) \
  X(InGame_DragonKnight_03, 120043) X(InGame_DragonKnight_04, 120044) X(InGame_Werewolf_01, 120051) \
  X(InGame_Werewolf_02, 120052) X(InGame_Werewolf_03_01, 120053) X(InGame_Werewolf_03_02, 120054) \
  X(InGame_NineTailedFox_02_01, 120072) X(InGame_NineTailedFox_03_01, 120073) X(InGame_Shepherd_02, 120082) \
  X(InGame_Shepherd_03_01, 120083) X(InGame_Shepherd_03_02, 120084) X(InGame_Yukionna_02, 130012) \
  X(InGame_Yukionna_03, 130013) X(InGame_Yukionna_04, 130014) X(InGame_Hades_02, 130022) X(InGame_Hades_03, 130023) \
  X(InGame_Hades_04, 130024) X(InGame_Rose_02, 130032) \
  X(InGame_IceMage_01, 100031) X(InGame_Thief_01, 100041) X(InGame_PlagueDoctor_01, 110051) \
  X(InGame_Gladiator_01, 110061) X(InGame_Jones_01, 110081) X(InGame_Shinobi_01, 110091) \
  X(InGame_Lucifer_01, 120101) X(InGame_GothLoli_01, 120111) X(InGame_ArseneLupin_01, 120121) X(InGame_Rose_01, 130031)
// clang-format on

ENUM(SoundType, int, SOUNDS)
