// Signals for screens that show the player's data. A screen updates itself when its topic changes:
//
//   Listen(PlayerDataChanged(PlayerTopic::Name), [this] { RefreshName(); });
//
// Currencies, quests and the bonuses of relics have their own signals: see UserResourceManager, QuestManager and
// RelicManager.
#pragma once

#include "engine/base/signal.h"

enum class PlayerTopic {
  Level,  // also for everything that a level unlocks: talents, relic slots, packages
  Exp,
  Name,          // also for the name effect
  ProfileImage,  // also for the profile frame
  ProfileNoti,   // badges of new pictures, frames and name effects, and of the free name change
  Music,         // music was switched on or off
  Heroes,        // cards, levels, badges of new heroes
  Deck,          // another deck was chosen, or its heroes changed. The restaurant's staff follows the deck
  DeckName,
  Relics,          // owned and equipped relics, badges of new relics
  Food,            // the player has learnt a dish, so that a guest may order it
  Packages,        // products, packages and the daily shop: what is offered, how often and when
  SpecialRecruit,  // the offers of the special recruit
  CrystalJar,      // the state and the contents of the crystal jar
  BattleRewards,   // the rewards collected in the present battle
  Mail,
  Attendance,
  Tower,  // the player's rank in the endless tower
  Rift,   // the player's rank, level and points in the rift's week
};

Signal<>& PlayerDataChanged(PlayerTopic topic);
