#include "tools/balance/team_upgrades.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <vector>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "playerdata/rules/ratings.h"
#include "playerdata/rules/relic_upgrade.h"
#include "playerdata/rules/talents.h"
#include "tables/character.h"
#include "tables/game_config_manager.h"
#include "tables/relic.h"
#include "tables/talent.h"

using Player = UserDataManager;

namespace {
constexpr int slotCount = 5;       // for heroes, and for relics
constexpr int catchUpLevels = 20;  // a new hero can soon gain this many levels, because they are cheap

const CharacterData& GetHeroRow(CharacterType hero) { return *Table_Character::Instance()->GetCharacterData(hero); }
double GetOwnedGold() { return Player::UserResourceData.GetRealCurrency(CurrencyType::Gold).ToDouble(); }
int GetTalentPercent(TalentUpgradeType type) {
  return Table_Talent::Instance()->GetTalentValue(type, Player::GetTalentLv(type));
}

// Fills the deck with the five heroes who would be strongest if all had the level of the best hero. But no hero counts
// with more than `catchUpLevels` additional levels. Heroes of the present deck get a bonus, so that the deck doesn't
// change too often.
void SelectTeam() {
  UserHeroData& heroes = Player::UserHeroData;
  const std::vector<CharacterType> ownedHeroes = heroes.HeroCardLevelDictionary.Keys();
  int maxLevel = 1;
  for (const CharacterType hero : ownedHeroes) maxLevel = std::max(maxLevel, heroes.GetHeroCardLevel(hero));
  const auto getExpectedRating = [&](CharacterType hero) {
    const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(hero);
    if (levels.level < 1) return 0.f;
    const float deckBonus = heroes.IsEquip(hero) ? 1.15f : 1;
    return GetHeroRow(hero).GetRating(std::min({maxLevel, levels.level + catchUpLevels, levels.GetMaxLevel()})) *
           deckBonus * (1 + 0.25f * float(levels.awakening));
  };
  std::vector<CharacterType> bestHeroes = ownedHeroes;
  std::ranges::stable_sort(bestHeroes, std::greater(), getExpectedRating);
  bestHeroes.resize(std::min<size_t>(bestHeroes.size(), slotCount));
  std::vector<int> freeSlots;
  for (int slot = 1; slot <= slotCount; ++slot)
    if (!std::erase(bestHeroes, heroes.GetDeck(heroes.CurrentDeckNo, slot))) freeSlots.push_back(slot);
  for (size_t i = 0; i < bestHeroes.size() && i < freeSlots.size(); ++i)
    heroes.SwapDeck(heroes.CurrentDeckNo, freeSlots[i], bestHeroes[i]);
}

// How much a hero's rating rises per level, compared with a typical rare hero.
float GetLevelValue(const CharacterData& row) {
  constexpr float gainOfRareHero = 11;
  return row.Rating * (Table_Character::Instance()->GetCharacterUpgradeTotalDamageUp(row.Tier, 2) - 1) / gainOfRareHero;
}

// Buys upgrades until the player can't pay for any, always the one with the best value for its price. Heroes outside
// the deck only add support, so their upgrades must be four times cheaper. Returns the number of levels that the heroes
// of the deck gained.
int BuyUpgrades() {
  struct Option {
    double price;
    std::function<bool()> buy;
    bool isForDeck = false;  // whether it upgrades a hero of the deck
  };
  for (int gainedLevels = 0;;) {
    for (const CharacterType hero : GetHeroesToInfuse())
      if (HeroLevels::GetPlayerHeroLevels(hero).IsMaxLevel() && HasAffordableUpgrade(hero)) InfuseHero(hero);
    std::optional<Option> bestOption;
    const auto considerOption = [&](double price, double priceFactor, std::function<bool()> buy,
                                    bool isForDeck = false) {
      if (price <= GetOwnedGold() && (!bestOption || price * priceFactor < bestOption->price))
        bestOption = {price * priceFactor, std::move(buy), isForDeck};
    };
    for (const CharacterType hero : Player::UserHeroData.HeroCardLevelDictionary.Keys()) {
      AwakenHero(hero);
      const HeroLevels heroLevels = HeroLevels::GetPlayerHeroLevels(hero);
      if (heroLevels.level < 1 || heroLevels.IsMaxLevel() || !HasAffordableUpgrade(hero)) continue;
      const auto* row = Table_Character::Instance()->GetCharacterUpgradeData(GetHeroRow(hero).Tier, heroLevels.level);
      const bool isForDeck = Player::UserHeroData.IsEquip(hero);
      considerOption(
          row->Currency_Money.ToDouble(), (isForDeck ? 1 : 4) / GetLevelValue(GetHeroRow(hero)),
          [hero] { return UpgradeHero(hero); }, isForDeck);
    }
    if (Player::Level() >= GameConfigManager::Instance()->Talent_OpenLevel)
      for (const TalentUpgradeType talentType : enumValues<TalentUpgradeType>)
        if (const int level = Player::GetTalentLv(talentType); level < Player::GetTalentMaxLv())
          considerOption(Table_Talent::Instance()->GetTalentData(level)->Currency.ToDouble(), 1, [talentType] {
            const TalentUpgradeResult result = UpgradeTalent(talentType);
            UserResourceManager::OnRewardEffect(result.flyingRewards, {});
            return result.isUpgraded;
          });
    if (!bestOption || !bestOption->buy()) return gainedLevels;
    gainedLevels += bestOption->isForDeck;
  }
}

// Puts the best relics into the open slots, each kind once. Uses up relics of other kinds to upgrade them, and evolves
// them at their highest level.
void UpgradeRelics() {
  UserRelicData& relics = Player::UserRelicData;
  const Table_Relic& table = *Table_Relic::Instance();
  const auto getRating = [&](int key) {
    const UserRelicInfo& relic = *relics.GetUserRelicInfo(key);
    return table.GetRelicData(relic.ID())->GetRating(relic.Lv);
  };
  const auto getKind = [&](int key) { return relics.GetUserRelicInfo(key)->RealID; };
  std::vector<int> bestRelics, kinds, keys = relics.UserRelicInfoDictionary.Keys();
  std::ranges::stable_sort(keys, std::greater(), getRating);
  for (const int key : keys) {
    if (bestRelics.size() == slotCount || !table.IsUnlockRelicSlot(int(bestRelics.size()) + 1)) break;
    if (AddIfMissing(kinds, getKind(key))) bestRelics.push_back(key);
  }
  const int deck = Player::UserHeroData.CurrentDeckNo;
  for (size_t i = 0; i < bestRelics.size(); ++i)
    if (relics.GetDeck(deck, int(i) + 1) != bestRelics[i]) relics.SwapDeck(deck, int(i) + 1, bestRelics[i]);

  for (const int key : bestRelics) {
    const UserRelicInfo& relic = *relics.GetUserRelicInfo(key);
    if (table.IsRelicMaxLevel(relic.Tier, relic.Lv)) {
      RelicEvolution evolution(key);
      for (const int materialKey : evolution.GetSelectableRelicKeys())
        if (!evolution.GetEnableEvolve()) evolution.SelectEvolveItem(materialKey);
      if (evolution.GetEnableEvolve()) evolution.Evolve();
    } else {
      RelicUpgradeSelection selection(key);
      for (const int materialKey : selection.GetSelectableRelicKeys())
        if (!Contains(kinds, getKind(materialKey))) selection.SelectUpgradeItem(materialKey);
      if (selection.CanUpgrade()) selection.UpgradeRelic();
    }
  }
}
}  // namespace

int UpgradeTeam() {
  SelectTeam();
  const int levels = BuyUpgrades();
  UpgradeRelics();
  return levels;
}

std::vector<CharacterType> GetHeroesToInfuse() {
  std::vector<CharacterType> deckHeroes, otherHeroes;
  for (const CharacterType hero : Player::UserHeroData.HeroCardLevelDictionary.Keys())
    if (HeroLevels::GetPlayerHeroLevels(hero).IsFullyAwake())
      (Player::UserHeroData.IsEquip(hero) ? deckHeroes : otherHeroes).push_back(hero);
  if (!deckHeroes.empty() || otherHeroes.empty()) return deckHeroes;
  return {*std::ranges::max_element(otherHeroes, {}, [](CharacterType hero) { return GetHeroRow(hero).GetRating(); })};
}

float GetTeamLevel() {
  float sum = 0;
  const auto& team = Player::UserHeroData.GetDeck();
  for (const auto& [slot, hero] : team) sum += float(HeroLevels::GetPlayerHeroLevels(hero).level);
  return sum / float(std::max<size_t>(team.size(), 1));
}

bool IsTeamShortOfStones() {
  const UserHeroData& heroes = Player::UserHeroData;
  return std::ranges::any_of(heroes.HeroCardLevelDictionary.Keys(), [&](CharacterType hero) {
    const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(hero);
    if (levels.level < 1 || levels.IsMaxLevel() || !heroes.IsEquip(hero)) return false;
    const auto* row = Table_Character::Instance()->GetCharacterUpgradeData(GetHeroRow(hero).Tier, levels.level);
    return row->Currency_Money.ToDouble() <= GetOwnedGold() &&
           !Player::UserResourceData.CheckCurrencyBalance(Function::GetStoneType(GetHeroRow(hero).Type),
                                                          row->Currency_Stone);
  });
}

double GetPlayerStrength() {
  const double damage = GetPartyRating() * (GetSupportRating() + GetTalentPercent(TalentUpgradeType::Damage)) / 100;
  return damage * std::pow(GetTalentPercent(TalentUpgradeType::HP) / 100., 0.3);
}
