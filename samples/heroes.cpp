// The page of heroes and relics, the page of talents, and the popups in which heroes are upgraded.
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/character.h"
#include "tables/relic.h"
#include "ui/screens/heroes/collection.h"
#include "ui/screens/heroes/deck_name.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/heroes/hero_upgrade_popup.h"
#include "ui/screens/heroes/new_hero.h"

using enum CharacterType;

namespace {
// Adds half of all heroes, some of them upgraded, and several relics.
void GiveHeroes() {
  // This is a reference, so everything set below lands directly in the player's data.
  UserHeroData& heroes = UserDataManager::UserHeroData;
  int count = 0;
  // The count grows for skipped heroes too, which keeps the choice at every second one. The second
  // argument runs through 1 to 5: the second hero gets 3, the fourth 5, the sixth 2. Rose is added
  // wherever she stands in the table, since the deck below needs her.
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList())
    if (++count % 2 == 0 || hero == Rose) heroes.AddHero(hero, 1 + count % 5);
  // The hero is added first and the dictionaries are written afterwards, so these values replace
  // whatever AddHero entered, also for a hero whom the loop above has already added.
  const auto addUpgradedHero = [&](CharacterType hero, int level, int awakening, int cards) {
    heroes.AddHero(hero, 1);
    heroes.HeroCardLevelDictionary[hero] = level;
    heroes.HeroCardAwakeDictionary[hero] = awakening;
    heroes.HeroCardCountDictionary[hero] = cards;
  };
  addUpgradedHero(Rose, 9, 1, 3);
  addUpgradedHero(NineTailedFox, 8, 1, 14);
  addUpgradedHero(ElectricalScientist, 9, 1, 11);
  addUpgradedHero(IceMage, 12, 1, 22);
  addUpgradedHero(Archer, 11, 1, 18);
  addUpgradedHero(Knight, 15, 2, 52);
  // The five heroes in this deck are among those upgraded above. Knight is upgraded too but stays
  // out, and HeroInfoOutside relies on that.
  heroes.HeroDeckDictionary[1] = {{1, Rose}, {2, NineTailedFox}, {3, ElectricalScientist}, {4, IceMage}, {5, Archer}};
  heroes.DeckNameDictionary[1] = "SoupTeam";
  heroes.DeckNameDictionary[2] = "Pancakes";
  heroes.NewHeroCardList = {Pirate};

  UserRelicData& relics = UserDataManager::UserRelicData;
  // Starting from an empty dictionary makes the entries 1 to 6 the only ones, which the deck and
  // the list of new relics below refer to.
  relics.UserRelicInfoDictionary = {};
  int key = 0;
  for (const auto& [id, tier] : {std::pair{210033, Tier::Epic},
                                 {210003, Tier::Rare},
                                 {210001, Tier::Rare},
                                 {210002, Tier::Normal},
                                 {210005, Tier::Legend},
                                 {210007, Tier::Normal}}) {
    // The key still has its old value here, so the six levels are 1, 2, 3, 4, 1 and 2.
    const int level = 1 + key % 4;
    // The relic gets 6 more than the Exp of the level before its own. At level 1 the table is
    // asked for level 0, and if it has no such row, the sum starts from 0 and gives 6.
    const TableRelicUpgradeData* previousLevel = Table_Relic::Instance()->GetRelicUpgradeData(tier, level - 1);
    relics.UserRelicInfoDictionary[++key] = {key, id, tier, level, (previousLevel ? previousLevel->Exp : 0) + 6};
  }
  // This replaces the third entry from the loop, so it has to come after it.
  relics.UserRelicInfoDictionary[3] = {3, 210001, Tier::Rare, 14, 1490};  // a relic of a high level
  // Places 1 and 2 hold the relics with these keys. No relic has the key -1, so the other three
  // places are empty.
  relics.RelicDeckDictionary[1] = {{1, 1}, {2, 2}, {3, -1}, {4, -1}, {5, -1}};
  relics.NewRelicList = {5};

  using enum CurrencyType;
  // The amounts are assigned, not added, so they don't depend on what the player had before.
  for (const auto& [type, amount] :
       {std::pair{HeroStone_Grass, 26}, {HeroStone_Fire, 300}, {HeroSoulStone_Rare, 14}, {HeroSoulStone_Legend, 40}})
    UserDataManager::UserResourceData.CurrencyDictionary[type] = BigInteger(amount);
}

// Builds the game and fills in the player's data before it switches to the page, so that the page
// opens with the final level, heroes and relics.
void BuildPage(World& world, MenuType page) {
  BuildSampleGame(world);
  UserDataManager::SetLevel(14);
  GiveHeroes();
  UIOutGame::Instance()->SetMenu(page);
}

}  // namespace

SAMPLE(Heroes) { BuildPage(world, MenuType::Collection); }

SAMPLE(HeroesRelics) {
  BuildPage(world, MenuType::Collection);
  // The page's instance can be used here because BuildPage has already switched to the collection.
  UIOutGame_MenuPage_Collection::Instance()->PageController().SetPage(1);
  UserDataManager::UserHeroData.SetDeckName("국밥먹는용사들이");  // the longest possible name
}

SAMPLE(Talents) {
  BuildPage(world, MenuType::Main);
  for (const auto& [talent, level] :
       {std::pair{TalentUpgradeType::Damage, 38}, {TalentUpgradeType::HP, 36}, {TalentUpgradeType::FoodPrice, 40}})
    UserDataManager::AddTalentLv(talent, level);
  // The menu moves from the main page to the talents only after the levels are added, so the page
  // opens with them.
  UIOutGame::Instance()->SetMenu(MenuType::Talent);
}

SAMPLE(HeroInfo) {
  BuildSamplePlayer(world);
  GiveHeroes();
  UIPopup_HeroInfo::Open(Rose, true);
}

// Knight is owned but has no place in the deck that GiveHeroes fills, unlike Rose in the sample
// above.
SAMPLE(HeroInfoOutside) {
  BuildSamplePlayer(world);
  GiveHeroes();
  UIPopup_HeroInfo::Open(Knight, false);
}

SAMPLE(HeroLevelUp) {
  BuildSamplePlayer(world);
  GiveHeroes();
  UIPopup_HeroUpgrade_Level::Open(Rose);
}

SAMPLE(HeroAwakening) {
  BuildSamplePlayer(world);
  GiveHeroes();
  UIPopup_HeroUpgrade_Awake::Open(NineTailedFox);
}

SAMPLE(HeroAwake) {  // all awakenings are done
  BuildSamplePlayer(world);
  GiveHeroes();
  // GiveHeroes leaves Knight at awakening 2, so the 4 has to be written after that call.
  UserDataManager::UserHeroData.HeroCardAwakeDictionary[Knight] = 4;
  UIPopup_HeroUpgrade_Awake::Open(Knight);
}

SAMPLE(HeroInfusion) {
  BuildSamplePlayer(world);
  GiveHeroes();
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes.AddHero(Gladiator, 1);
  heroes.HeroCardAwakeDictionary[Gladiator] = 4;
  // The awakening is stored before the maximum level is asked for, so that a maximum which depends
  // on it comes out right.
  heroes.HeroCardLevelDictionary[Gladiator] = HeroLevels::GetPlayerHeroLevels(Gladiator).GetMaxLevel();
  UIPopup_HeroUpgrade_Infusion::Open(Gladiator);
}

SAMPLE(HeroInfusionLater) {  // the hero has to reach the new maximum level first
  BuildSamplePlayer(world);
  GiveHeroes();
  UIPopup_HeroUpgrade_Infusion::Open(Rose);
}

SAMPLE(HeroPlace) {
  BuildSamplePlayer(world);
  GiveHeroes();
  UserDataManager::UserHeroData.AddHero(DragonKnight, 1);
  // GiveHeroes has filled the five places of the deck, and DragonKnight is in none of them.
  UIPopup_HeroChange::Open(DragonKnight);
}

SAMPLE(HeroDeckName) {
  BuildSamplePlayer(world);
  GiveHeroes();
  UIPopup_DeckNameChange::Open();
}

SAMPLE(HeroNew) {
  BuildSamplePlayer(world);
  UserDataManager::UserHeroData.AddHeroCard(Yukionna, 1);
  NewHeroPopup::OpenFor(Yukionna, CurrencyType::HeroTicket_Gold);
}
