// Sends analytics events. They tell the makers of the game how people play: battles, levels, stages, and what players
// spend. The server's feature flag "BigQLog" sets how many percent of the events are sent. Its default is 0. The game
// doesn't wait for responses, and doesn't repeat lost requests.
//
// The code in playerdata/ sends its events through GameCallbacks. Nothing is sent without the setting "warehouseKey".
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
