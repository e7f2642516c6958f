// The heroes.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define CHARACTERS(X) \
  X(None, -1) X(Knight, 10001) X(Chef, 10002) X(IceMage, 10003) X(Thief, 10004) X(Archer, 10005) \
  X(Patriarch, 10006) X(FireMage, 10007) X(Terrorist, 11001) X(ElectricalScientist, 11002) X(Aquaman, 11003) \
  X(Gunslinger, 11004) X(PlagueDoctor, 11005) X(Gladiator, 11006) X(Blacksmith, 11007) X(Jones, 11008) \
  X(Shinobi, 11009) X(Crusades, 11010) X(Pirate, 12001) X(Monk, 12002) X(Sweetie, 12003) X(DragonKnight, 12004) \
  X(Werewolf, 12005) X(Cowgirl, 12006) X(NineTailedFox, 12007) X(Shepherd, 12008) X(Oni, 12009) X(Lucifer, 12010) \
  X(GothLoli, 12011) X(ArseneLupin, 12012) X(FighterTerry, 12013) X(Yukionna, 13001) X(Hades, 13002) X(Rose, 13003)
// clang-format on

ENUM(CharacterType, int, CHARACTERS)
