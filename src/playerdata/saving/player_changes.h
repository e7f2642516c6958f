// News for the screens that show the player's data. They draw themselves anew when they hear of their topic:
//
//   Listen(Changed(PlayerTopic::Name), [this] { RefreshName(); });
//
// Amounts, quests and relic bonuses have signals of their own: see UserResourceManager, QuestManager, RelicManager.
#pragma once

#include "engine/base/signal.h"

enum class PlayerTopic {
  Level,  // also what a level opens: talents, relic slots, packages
  Exp,
  Name,          // with its effect
  ProfileImage,  // and the frame
  ProfileNoti,   // new pictures, frames and name effects; the free change of the name
  Music,         // switched on or off
  Heroes,        // cards, levels, new marks
  Deck,          // another one was chosen, or its heroes changed: the restaurant's staff follows
  DeckName,
  Relics,          // owned, equipped, new marks
  Food,            // a dish was learnt: the restaurant sends a customer
  Packages,        // what the shop offers, how often and when: products, packages, the daily market
  SpecialRecruit,  // its offers came or went
  CrystalJar,      // its state and contents
  BattleGains,     // what the battle brings home so far
  Mail,
  Attendance,
  Tower,  // the rank in it
  Rift,   // rank, level and points of the week
};

Signal<>& Changed(PlayerTopic topic);
