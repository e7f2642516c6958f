/*
 * Plays a battle on two paths. Play subscribes to the stage and answers offers of cards and opened
 * boxes as soon as they come, while OnUpdate uses skills, board and items about once a second. For
 * cards, ChooseOffer rates every offer with the method that belongs to the bot's skill and takes
 * the highest value. The ratings read the board, the wall and the deck through global instances,
 * so they need a running stage.
 */
#include "players/battle_bot.h"

#include <algorithm>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/clock.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/skill.h"

COMPONENT(BattleBot)

namespace {
InGameStage& Stage() { return *InGameStage::Instance(); }
int CountOwned(CharacterType hero) { return Stage().Board->GetCharacterCountAll(hero); }
float GetWallHealth() { return Stage().Wall->HP().HPRatio(); }
double GetRating(CharacterType hero) { return Table_Character::Instance()->GetCharacterData(hero)->GetRating(); }

// The strength of this number of equal heroes after merging, compared with a single one.
double GetStrength(int count) { return count / 9 * 15 + count % 9 / 3 * 4.2 + count % 3; }
}  // namespace

// The listeners keep a reference to the stage, which must therefore exist as long as they can be
// called.
void BattleBot::Play(InGameStage& stage) {
  Listen(stage.Events.levelUpChoiceOpened, [&] {
    ++choiceCount_;
    stage.Exp->ChooseOffer(ChooseOffer(stage.Exp->GetOffers()));
  });
  Listen(stage.Events.boxOpened, [&] {
    ++choiceCount_;
    stage.Exp->GrantHeroesAndSkillsAndCloseBox();
  });
}

void BattleBot::OnUpdate(float seconds) {
  if (!InGameStage::IsInstance() || !Stage().DropCollector) return;
  Stage().DropCollector->AutoCollect = true;
  // The time is added before EnableUserAct is asked, so it also grows while acting is blocked. The
  // bot then acts in the first frame that allows it.
  if ((timeSinceAction_ += seconds) < 1 || !Stage().EnableUserAct()) return;
  timeSinceAction_ = 0;
  UseActiveSkills();
  if (skill != BotSkill::Expert) return;
  MoveStrongestToCenter();
  UseItems();
}

// ---- cards ----

int BattleBot::ChooseOffer(const std::vector<LevelUpDataInfo>& offers) const {
  std::vector<double> values;
  // Every skill except Careless and Sensible is rated exactly, also None.
  for (const LevelUpDataInfo& offer : offers)
    values.push_back(skill == BotSkill::Careless   ? RateCarelessly(offer)
                     : skill == BotSkill::Sensible ? RateSensibly(offer)
                                                   : RateExactly(offer));
  // Among equal values the first offer wins. Without offers the result is 0, which is then not a
  // valid index.
  return int(std::max_element(values.begin(), values.end()) - values.begin());
}

double BattleBot::RateCarelessly(const LevelUpDataInfo& offer) const {
  // Gold and passive skills start at 0 like a hero without stars. The random part decides between
  // offers with the same start value.
  const int starsOfHero = offer.Type == LevelUpDataInfoType::Character ? offer.Level : 0;
  return float(starsOfHero) + GetWorld().random.Float();
}

double BattleBot::RateSensibly(const LevelUpDataInfo& offer) {
  if (offer.Type == LevelUpDataInfoType::Gold) return 0;
  if (offer.Type == LevelUpDataInfoType::Skill) {
    // This card is only offered when the wall is damaged.
    if (offer.Skill == PassiveSkillType::Passive_HPRecovery) return 20;
    // With 8 or 13, a skill card beats a hero type that would only fill the board (5), but a hero
    // that completes a merge beats both.
    return offer.Skill == PassiveSkillType::Passive_DamageIncrease ? 13 : 8;
  }
  const int owned = CountOwned(offer.Character);
  if (owned == 0 && Stage().Board->GetCharacterCount() >= 6) return 5;  // a further hero type would only fill the board
  // With two owned heroes, one more completes a group of three: 10 + 2 + 3 = 15, or 20 if the card
  // has two stars. A first hero with one star gets 10.
  return 10 + owned + (owned % 3 == 2 ? 3 : 0) + (offer.Level == 2 ? 5 : 0);
}

// Estimates how much strength the card adds, in rating times GetStrength, so that heroes and
// skills can be compared.
double BattleBot::RateExactly(const LevelUpDataInfo& offer) {
  if (offer.Type == LevelUpDataInfoType::Gold) return 0;
  if (offer.Type == LevelUpDataInfoType::Character) {
    const int owned = CountOwned(offer.Character);
    // Grows with the heroes since the last full nine: 0.35 at 0 owned, about 0.66 at 4, and 0.35
    // again at 9.
    const double mergeProgress = 0.7 * (0.5 + owned % 9 / 9.0);  // a hero also brings the next merge nearer
    // For a card that counts as one hero, with two owned: GetStrength(3) - GetStrength(2) = 4.2 -
    // 2 = 2.2, plus about 0.51 for the progress, times the rating.
    return GetRating(offer.Character) *
           (GetStrength(owned + InGameCharacterController::GetStep1HeroesPerHero(offer.Level)) - GetStrength(owned) +
            mergeProgress);
  }
  double totalStrength = 0;
  // Deck heroes that are not on the board have a count of 0 and add nothing.
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    totalStrength += GetRating(hero) * GetStrength(CountOwned(hero));
  const InGameSkillController& skills = *Stage().Skill;
  const PassiveSkillData& row = *Table_Skill::Instance()->GetPassiveSkillData(offer.Skill);
  const int level = skills.GetPassiveSkillLevel(offer.Skill);
  // Counts only the step from the present level to the next. If the value rises from 10 to 20
  // percent, a total strength of 50 gives a bonus of 5.
  const double bonus = totalStrength * (row.GetValue(level + 1) - row.GetValue(level)) / 100;
  // Damage increases add up, so a further one is worth less the more there are: a bonus of 5 at a
  // factor of 1.25 counts as 4.
  const double damageFactor = 1 + skills.GetPassiveSkillValue(PassiveSkillType::Passive_DamageIncrease) / 100;
  // Remaining part of the battle.
  const double remainingRatio = 1 - Stage().Time->CurrentTime / float(Stage().Info->Time);
  switch (offer.Skill) {
    case PassiveSkillType::Passive_DamageIncrease: return bonus / damageFactor * 1.2;
    case PassiveSkillType::Passive_Assembly: return bonus / damageFactor * Stage().Board->GetCharacterTypeCount();
    case PassiveSkillType::Passive_CriticalRatioUp: return bonus;
    case PassiveSkillType::Passive_CriticalDamageUp: return bonus * 0.07;
    // Loses value as the battle goes on, because additional experience only helps in the time that
    // remains.
    case PassiveSkillType::Passive_ExpGainUp: return bonus * 1.2 * remainingRatio;
    case PassiveSkillType::Passive_BossBonusDamageUp: return bonus * 0.2;
    // Below 30 percent of its health, repairing the wall is worth as much as all heroes of the
    // deck on the board together; otherwise 15 percent of that.
    case PassiveSkillType::Passive_HPRecovery: return totalStrength * (GetWallHealth() < 0.3f ? 1 : 0.15);
    case PassiveSkillType::Passive_HPRegenerationUp: return totalStrength * 0.03;
    case PassiveSkillType::None: break;
  }
  return 0;
}

// ---- board and items ----

// Saves the active skills of legendary heroes until a boss appears or the wall is damaged.
void BattleBot::UseActiveSkills() const {
  if (GetWallHealth() > 0.7f && Stage().Spawner->GetBosses().empty()) return;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (Table_Character::Instance()->GetCharacterData(hero)->Tier == Tier::Legend)
      if (CharacterController* legend = Stage().Board->GetCharacterController(hero))
        legend->Attack->GenerateActiveSkill();
}

void BattleBot::MoveStrongestToCenter() const {
  const std::vector<InGameSlot*>& slots = Stage().Board->GetSlots();
  // Blank slots and those that cannot merge count as 0, so they are not chosen while another slot
  // has a positive strength.
  const auto getSlotStrength = [](const InGameSlot* slot) {
    const bool canMove = !slot->IsBlank() && slot->EnableMerge;
    return canMove ? GetRating(slot->type) * GetStrength(InGameCharacterController::GetStep1HeroesPerHero(slot->step))
                   : 0;
  };
  // The first star gives the pointer in the list, the second the slot. The board needs at least
  // three slots, since slots[2] is the center.
  InGameSlot& strongest = **std::ranges::max_element(slots, {}, getSlotStrength);
  InGameSlot& center = *slots[2];
  // Requires a greater strength, so equal heroes do not change places every second and an empty
  // board stays as it is.
  if (getSlotStrength(&strongest) > getSlotStrength(&center)) Stage().Board->MoveOrSwapHeroes(strongest, center);
}

// Uses each item at most once in a battle. Does nothing if the player has none.
void BattleBot::UseItems() {
  InGameSkillController& skills = *Stage().Skill;
  // The health is tested first, so the flag is not set before the wall is low enough. After that
  // the flag stays set, even if the player had no such item.
  if (GetWallHealth() < 0.5f && !std::exchange(hasUsedHeal_, true)) skills.UseItem(CurrencyType::InGameItem_Heal);
  if (GetWallHealth() < 0.7f && !std::exchange(hasUsedBerserk_, true)) skills.UseItem(CurrencyType::InGameItem_Berserk);
}
