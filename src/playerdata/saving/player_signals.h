// Signals for changes of the player's data. Screens use these signals to update themselves:
//
//   Listen(PlayerDataChanged(PlayerTopic::Name), [this] { RefreshName(); });
//
// For currencies, quests and relic bonuses, see UserResourceManager, QuestManager and RelicManager.
#pragma once

#include "engine/base/signal.h"

enum class PlayerTopic {
  Level,  // also emitted for everything that a level unlocks: talents, relic slots, packages
  Exp,
  Name,           // the player's name or name effect
  ProfileImage,   // the player's picture or frame
  ProfileBadges,  // badges of new pictures, frames and name effects, and of the free name change
  Music,          // music was switched on or off
  Heroes,         // cards, levels, badges of new heroes
  Deck,           // the selected deck or its heroes. These heroes also work in the restaurant
  DeckName,
  Relics,          // owned and equipped relics, badges of new relics
  Food,            // the player has learnt a dish, so that a guest may order it
  Packages,        // the products, packages and daily offers in the shop
  SpecialRecruit,  // the offers of the special recruit
  CrystalJar,      // the state and the contents of the crystal jar
  BattleRewards,   // the rewards collected in the present battle
  Mail,
  Attendance,
  Tower,  // the player's rank in the endless tower
  Rift,   // the player's rank, level and points in the rift's week
};

Signal<>& PlayerDataChanged(PlayerTopic topic);
