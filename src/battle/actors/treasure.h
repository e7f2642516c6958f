// What goblins and bosses leave beside the usual.
#pragma once

class MonsterController;

void DropTreasure(const MonsterController& monster);
