// Rows about how the game is played, for those who make it: its battles, levels, stages, and what is spent. The
// server's switch says how many of 100 rows are written; at first none. Nobody waits for them, and one that is lost
// stays lost.
//
// What the player's data tells comes through its hooks. They go out only with the setting "warehouseKey".
#pragma once

#include <string>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

struct NorvaneBigQ {
  static void SendEventLog(const std::string& eventName, const std::string& param01 = "",
                           const std::string& param02 = "", const std::string& param03 = "",
                           const std::string& param04 = "", const std::string& param05 = "",
                           const std::string& param06 = "");
  static void SendLvUpLog();
  static void SendStageLog(const std::string& stageNo, const std::string& stageType, const std::string& state);
  static void SendCrystalLog(const std::string& eventName, const BigInteger& prevAmount, const BigInteger& afterAmount);
  static void SendResLog(CurrencyType resType, const std::string& eventName, const BigInteger& prevAmount,
                         const BigInteger& afterAmount);
  static void SendLoginLog();
};
