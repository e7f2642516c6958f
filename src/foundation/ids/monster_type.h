// The monsters. In a value such as 103205, the third digit (3) is the first chapter with this monster. The fourth digit
// is 1 for normal monsters and 2 for bosses.
#pragma once

#include "engine/base/fields.h"

// clang-format off
#define MONSTERS(X) \
  X(None, -1) \
  X(Normal_Slime_Green, 101101) X(Normal_Slime_Blue, 101102) X(Normal_Plant, 101103) X(Normal_Rabbit, 101104) \
  X(Normal_Carrot, 101105) X(Normal_Turnip, 101106) X(Normal_Grimer, 101107) X(Normal_SkyFrog, 101108) \
  X(Boss_Slime_Yellow, 101201) X(Boss_Slime_Orange, 101202) X(Boss_Slime_Purple, 101203) X(Boss_Carrot, 101204) \
  X(Boss_Rabbit, 101205) X(Boss_Bushman, 101206) X(Boss_Goblin, 101207) X(Boss_Carrot_Vari, 101208) \
  X(Boss_Rabbit_Vari, 101209) X(Boss_Bushman_Vari, 101210) X(Boss_Goblin_Vari, 101211) \
  X(Normal_Slime_Mint, 102101) X(Normal_Snake, 102102) X(Normal_Bat, 102103) X(Normal_Moth, 102104) \
  X(Normal_Ghost, 102105) X(Normal_Mushroom, 102106) X(Normal_Phiranha, 102107) X(Normal_Fly, 102108) \
  X(Boss_Slime_Mint, 102201) X(Boss_Bat, 102202) X(Boss_Slime_Mint_Vari, 102203) X(Boss_Spider_Mushroom, 102204) \
  X(Boss_Snake, 102205) X(Boss_Bat_Vari, 102206) X(Boss_Snake_Vari, 102207) X(Boss_Spider_Mushroom_Vari, 102208) \
  X(Boss_Mushroom, 102209) X(Boss_Golem, 102210) X(Boss_Golem_Vari, 102211) \
  X(Normal_SandSlime, 103101) X(Normal_Worm, 103102) X(Normal_Cactus, 103103) X(Normal_Scorpion, 103104) \
  X(Normal_Lizard, 103105) X(Normal_Centipede, 103106) X(Normal_BoneFish, 103107) X(Normal_Mummy, 103108) \
  X(Boss_Spider_Sand, 103201) X(Boss_Cactus, 103202) X(Boss_Cactus_Vari, 103203) X(Boss_Scorpion, 103204) \
  X(Boss_Crab, 103205) X(Boss_Crab_Vari, 103206) X(Boss_Dino, 103207) X(Boss_Dino_Vari, 103208) \
  X(Boss_Indian, 103209) X(Boss_Tribal, 103210) X(Boss_Shaman, 103211) \
  X(Normal_1_Rock, 104101) X(Normal_2_Turtle, 104102) X(Normal_3_Lavarock, 104103) X(Normal_4_Snail, 104104) \
  X(Normal_5_Lizard, 104105) X(Normal_6_Firefish, 104106) X(Normal_7_Firemon, 104107) X(Normal_8_Firedemon, 104108) \
  X(Boss_1_Rock, 104201) X(Boss_1_Rock_Vari, 104202) X(Boss_2_Hedgehog, 104203) X(Boss_2_Hedgehog_Vari, 104204) \
  X(Boss_3_Lavagolem, 104205) X(Boss_3_Lavagolem_Vari, 104206) X(Boss_4_Biglizard, 104207) \
  X(Boss_4_Biglizard_Vari, 104208) X(Boss_6_Fireshark, 104209) X(Boss_7_Phoenix, 104210) \
  X(Boss_8_Big_Firedemon, 104211) \
  X(Normal_1_Snowball, 105101) X(Normal_2_Snowbunny, 105102) X(Normal_3_Icearmor, 105103) \
  X(Normal_4_Icelizard, 105104) X(Normal_5_Iceturtle, 105105) X(Normal_6_Icebat, 105106) \
  X(Normal_7_Icecrab, 105107) X(Normal_8_Icemushroom, 105108) \
  X(Boss_1_Owl, 105201) X(Boss_2_Owl_Vari, 105202) X(Boss_3_Bear, 105203) X(Boss_4_Bear_Vari, 105204) \
  X(Boss_5_Magician, 105205) X(Boss_6_Magician_Vari, 105206) X(Boss_7_Icefly, 105207) X(Boss_8_Icecrab, 105208) \
  X(Boss_9_Icesnake, 105209) X(Boss_10_Icedino, 105210) X(Boss_11_Icedragon, 105211) \
  X(Event_GoldenGoblin, 500001) \
  X(Dungeon_Stone, 900101) X(Dungeon_GoblinMineWorker, 900102) X(Dungeon_GoblinMineWorker_Back, 900103) \
  X(Dungeon_Gold, 900201) X(Dungeon_GoblinChef, 900302) X(Boss_Phiranha, 900303)
// clang-format on

ENUM(MonsterType, int, MONSTERS)
