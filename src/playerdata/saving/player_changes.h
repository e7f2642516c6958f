// Signals for screens that show the player's data. A screen redraws when its topic changes:
//
//   Listen(Changed(PlayerTopic::Name), [this] { RefreshName(); });
//
// Amounts, quests and relic bonuses have their own signals: see UserResourceManager, QuestManager, RelicManager.
#pragma once

#include "engine/base/signal.h"

enum class PlayerTopic {
  Level,  // also for everything that a level unlocks: talents, relic slots, packages
  Exp,
  Name,          // and the name effect
  ProfileImage,  // and the frame
  ProfileNoti,   // marks of new pictures, frames and name effects, and of the free change of name
  Music,         // switched on or off
  Heroes,        // cards, levels, new marks
  Deck,          // another deck was chosen, or its heroes changed; the restaurant's staff follows
  DeckName,
  Relics,          // owned, equipped, new marks
  Food,            // a dish was learnt; the restaurant sends a customer
  Packages,        // what the shop offers, how often and when: products, packages, the daily market
  SpecialRecruit,  // its offers
  CrystalJar,      // its state and contents
  BattleRewards,   // what was earned in the present battle
  Mail,
  Attendance,
  Tower,  // the rank in it
  Rift,   // rank, level and points of the week
};

Signal<>& Changed(PlayerTopic topic);
