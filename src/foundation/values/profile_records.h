// The public profile of a player, and the entries of leaderboards. Saves and servers store these fields.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "foundation/values/big_integer.h"

struct UserHero {
  int id = 0;  // a CharacterType
  int lv = 0, awakeLv = 0, infusionLv = 0;
  FIELDS(id, lv, awakeLv, infusionLv)
};

struct UserRelic {
  int id = 0;  // for an empty slot, id and lv are -1
  int lv = 0;
  FIELDS(id, lv)
};

struct UserProfile {
  std::string name, picture, frame, nameEffect;
  int level = 1;
  float exp = 0;
  int chapter = 1, stageNo = 0;            // the last cleared stage
  float partyScore = 0, supportScore = 0;  // always whole numbers
  std::vector<UserHero> characters;        // the heroes that cleared this stage
  std::vector<UserRelic> relics;
  int riftLv = 0, riftLvMax = 0;
  BigInteger riftScoreMax;
  int riftRankMax = 0;
  FIELDS(name, picture, frame, nameEffect, level, exp, chapter, stageNo, partyScore, supportScore, characters, relics,
         riftLv, riftLvMax, riftScoreMax, riftRankMax)
};

struct UserRankInfo {
  std::string userID;
  int rank = 0;
  BigInteger score;
  std::optional<UserProfile> userInfo;
  FIELDS(userID, rank, score, userInfo)
};

struct UserMyRankScore {
  int rank = 0;
  BigInteger score;
  FIELDS(rank, score)
};
