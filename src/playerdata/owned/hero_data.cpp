/*
 * Keeps the heroes that the player owns, their growth, and the decks built from them. Cards come
 * in through AddHeroCard, awakenings use them up, and once a hero is fully awake, further cards
 * turn into soul stones in UserResourceData. A hero's state is spread over several maps with the
 * hero as key, and AddHero creates his card, level and awakening entries together, so those
 * entries also mark him as owned. Changes that others must notice follow one order: change the
 * maps, request a save, then emit a signal. AfterLoad brings loaded saves into the state that the
 * other methods expect.
 */
#include "playerdata/owned/hero_data.h"

#include <algorithm>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"

namespace {
constexpr int deckCount = 5;
// The heroes with which a new player starts.
constexpr CharacterType starterHeroes[] = {CharacterType::Knight, CharacterType::Chef, CharacterType::IceMage,
                                           CharacterType::Thief, CharacterType::Archer};

const CharacterData* FindHeroRow(CharacterType type) { return Table_Character::Instance()->GetCharacterData(type); }

// Each tier has its own type of soul stones. Returns the type for this hero.
CurrencyType GetSoulStoneType(CharacterType type) {
  const CharacterData* row = FindHeroRow(type);
  return row ? Function::GetHeroPice(row->Tier) : CurrencyType::None;
}

// A template, so that it accepts both const and mutable decks. With a mutable deck, SwapDeck can
// write through the returned iterator. Returns deck.end() if the hero is in no slot.
template <class Deck>
auto FindSlotWithHero(Deck& deck, CharacterType type) {
  return std::ranges::find(deck, type, [](const auto& slot) { return slot.second; });
}

// Fills the empty slots of all decks with starter heroes. No deck gets the same hero twice.
void FillEmptyDeckSlots(UserHeroData& data) {
  constexpr int slotCount = int(std::size(starterHeroes));
  for (int deckNo = 1; deckNo <= deckCount; ++deckNo) {
    UserHeroData::Deck& deck = data.HeroDeckDictionary[deckNo];
    const auto isMissingInDeck = [&](CharacterType type) { return FindSlotWithHero(deck, type) == deck.end(); };
    for (int slotNo = 1; slotNo <= slotCount; ++slotNo) {
      // Searches again for each slot, so it sees the heroes that were just added. TryAdd leaves
      // occupied slots alone. Example: if a deck only has the Archer in slot 1, slots 2 to 5 get
      // Knight, Chef, IceMage and Thief.
      const CharacterType* missingStarter = std::ranges::find_if(starterHeroes, isMissingInDeck);
      if (missingStarter != std::end(starterHeroes)) deck.TryAdd(slotNo, *missingStarter);
    }
  }
}
}  // namespace

void UserHeroData::Initialize() {
  for (const CharacterType type : starterHeroes) AddHero(type, 1);
  FillEmptyDeckSlots(*this);
}

// The order matters: the decks are filled and CurrentDeckNo is clamped before
// AddStageClearHeroInfo reads the current deck, and awakenings are restored before the check for
// spare cards needs them.
void UserHeroData::AfterLoad() {
  FillEmptyDeckSlots(*this);
  CurrentDeckNo = std::clamp(CurrentDeckNo, 1, deckCount);

  // Old saves contain no awakenings. Gives each hero the awakening that he needs for his level.
  const bool hasNoAwakenings = !HeroCardLevelDictionary.empty() && HeroCardAwakeDictionary.empty();
  if (hasNoAwakenings) {
    const Table_Character& table = *Table_Character::Instance();
    for (auto& [type, level] : HeroCardLevelDictionary) {
      // Level 10 gives (10 - 1) / 10 = 0 awakenings, level 11 gives 1 and level 35 gives 3, unless
      // the tier allows fewer. The level is then cut to the maximum for that awakening. A hero
      // without a table row gets awakening 0 and keeps his level.
      const CharacterData* row = FindHeroRow(type);
      const int awakening = row ? std::min((level - 1) / 10, table.GetMaxAwakeLevel(row->Tier)) : 0;
      HeroCardAwakeDictionary[type] = awakening;
      if (row) level = std::min<int>(level, table.GetMaxLevel(type, row->Tier, awakening, GetHeroInfusionLevel(type)));
    }
    Save(soon);
  }
  if (StageClearHeroList.size() < std::size(starterHeroes)) AddStageClearHeroInfo();
  if (ConvertHero <= 0) {
    // AddHero converts only newly received cards, so cards that a fully awake hero already holds
    // must be found here. The result is 1 or 2, so later loads skip this check.
    const bool hasSpareCards = std::ranges::any_of(HeroCardAwakeDictionary.Keys(), [this](CharacterType hero) {
      return IsFullyAwake(hero) && GetHeroCardCount(hero) >= 1;
    });
    ConvertHero = hasSpareCards ? 2 : 1;
    Save(soon);
  }
}

// ---- growth ----

int UserHeroData::GetHeroCardLevel(CharacterType type) const { return HeroCardLevelDictionary[type]; }
int UserHeroData::GetHeroCardAwakeLevel(CharacterType type) const { return HeroCardAwakeDictionary[type]; }
// AddHero creates no infusion entry. It appears with the hero's first infusion.
int UserHeroData::GetHeroInfusionLevel(CharacterType type) const { return HeroCardInfusionDictionary[type]; }
int UserHeroData::GetHeroCardCount(CharacterType type) const { return HeroCardCountDictionary[type]; }
bool UserHeroData::IsFullyAwake(CharacterType type) const {
  const CharacterData* row = FindHeroRow(type);
  // A hero at awakening 0 never counts as fully awake, whatever the table says about that level.
  // This includes heroes that the player doesn't own.
  const int awakeLevel = GetHeroCardAwakeLevel(type);
  return row && awakeLevel > 0 && Table_Character::Instance()->IsCharacterMaxAwakeLevel(row->Tier, awakeLevel);
}

// ---- cards ----

void UserHeroData::AddHero(CharacterType type, int cardCount) {
  // TryAdd fails if the hero already has an entry, even one with 0 cards. So a hero whose cards
  // are used up isn't reset to level 1.
  const bool isNewHero = HeroCardCountDictionary.TryAdd(type, cardCount);
  if (isNewHero) {
    HeroCardLevelDictionary[type] = 1;
    HeroCardAwakeDictionary[type] = 0;
  } else if (!IsFullyAwake(type)) {
    HeroCardCountDictionary[type] += cardCount;
  } else if (const CurrencyType soulStone = GetSoulStoneType(type); soulStone != CurrencyType::None) {
    UserDataManager::UserResourceData.AddCurrency(soulStone, cardCount);
  }
}

void UserHeroData::AddHeroCard(CharacterType type, int cardCount) {
  if (!FindHeroRow(type)) return LogError("The player can't get hero {}, because this hero doesn't exist", int(type));
  // Must be read before AddHero, which creates the level entry.
  const bool isNewHero = !HeroCardLevelDictionary.contains(type);
  AddHero(type, cardCount);
  if (isNewHero) {
    NewHeroCardList.push_back(type);
    UserDataManager::UserProfileData.AddAvatar(type);
    UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::Hero);
  }
  Save(soon);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
}

// Does nothing for a hero without an entry. Removing 5 cards from 3 leaves 0, and the entry stays,
// so the player still owns the hero.
void UserHeroData::RemoveHeroCard(CharacterType type, int cardCount) {
  ObscuredInteger* ownedCardCount = HeroCardCountDictionary.Find(type);
  if (!ownedCardCount) return;
  *ownedCardCount = std::max(*ownedCardCount - cardCount, 0);
  Save(soon);
}

// ---- upgrades ----

bool UserHeroData::CheckAwakeHeroCard(CharacterType type) const {
  const CharacterData* row = FindHeroRow(type);
  if (!row || !HeroCardAwakeDictionary.contains(type)) return false;
  const int neededCardCount =
      Table_Character::Instance()->GetAwakeNeedCardCount(row->Tier, GetHeroCardAwakeLevel(type));
  // Without this check, a needed count of 0 would let a hero without a next awakening pass,
  // because any card count is at least 0.
  const bool hasNextAwakeLevel = neededCardCount > 0;
  return hasNextAwakeLevel && GetHeroCardCount(type) >= neededCardCount;
}

void UserHeroData::UpgradeAwakeHeroCard(CharacterType type) {
  const bool hasEnoughCards = CheckAwakeHeroCard(type);
  if (!hasEnoughCards) return;
  ObscuredInteger &cardCount = HeroCardCountDictionary[type], &awakeLevel = HeroCardAwakeDictionary[type];
  // The price depends on the awakening before the upgrade, so it must be paid before awakeLevel
  // rises. The row can't be null here, because CheckAwakeHeroCard has tested it.
  cardCount -= Table_Character::Instance()->GetAwakeNeedCardCount(FindHeroRow(type)->Tier, awakeLevel);
  awakeLevel += 1;
  // Must follow the increase, because IsFullyAwake reads the new value from the map. Example: with
  // 7 cards and a price of 5, 2 cards remain. If this was the last awakening, they are removed and
  // granted as 2 soul stones.
  const int spareCardCount = IsFullyAwake(type) ? cardCount.Value() : 0;  // become soul stones
  cardCount -= spareCardCount;
  Save(atOnce);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
  QuestManager::SendUserEventAction(UserEventType::HeroUpgrade, 1);
  if (spareCardCount > 0)
    UserResourceManager::SetRewardReceivedPopup(GetSoulStoneType(type), spareCardCount, "ChangeSoulStone", {},
                                                alsoGrant);
}

void UserHeroData::UpgradeLevelHeroCard(CharacterType type) {
  // Uses Find instead of [], which would create a level entry for a hero that the player doesn't
  // own. AddHeroCard would then no longer treat him as new.
  ObscuredInteger* level = HeroCardLevelDictionary.Find(type);
  if (!level) return;
  *level += 1;
  Save(atOnce);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
  QuestManager::SendUserEventAction(UserEventType::HeroUpgrade, 1);
}

void UserHeroData::UpgradeInfusionLevel(CharacterType characterType) {
  HeroCardInfusionDictionary[characterType] += 1;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
  QuestManager::SendUserEventAction(UserEventType::HeroUpgrade, 1);
}

// ---- badges of new heroes ----

bool UserHeroData::IsNewHeroCard(CharacterType type) const { return Contains(NewHeroCardList, type); }
void UserHeroData::ClearNewHero() {
  if (NewHeroCardList.empty()) return;
  NewHeroCardList.clear();
  Save(soon);
}
void UserHeroData::ClearNewHero(CharacterType characterType) {
  if (!std::erase(NewHeroCardList, characterType)) return;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
}

// ---- decks ----

UserHeroData::Deck UserHeroData::GetDeck(int deckNo) const {
  // Changes only the copy. The stored deck keeps the unknown hero, so a build that knows him can
  // still show him.
  Deck deck = HeroDeckDictionary[deckNo];
  for (auto& [slot, hero] : deck) {
    const bool isSupported = FindHeroRow(hero);
    if (!isSupported) hero = CharacterType::None;
  }
  return deck;
}
CharacterType UserHeroData::GetDeck(int deckNo, int slotNo) const {
  const CharacterType* hero = HeroDeckDictionary[deckNo].Find(slotNo);
  return hero && FindHeroRow(*hero) ? *hero : CharacterType::None;
}

std::string UserHeroData::GetDeckName(int deckNo) const {
  // A deck without a name of its own shows its number, such as "3".
  const std::string* name = DeckNameDictionary.Find(deckNo);
  return name ? *name : std::to_string(deckNo);
}
void UserHeroData::SetDeckName(const std::string& deckName) {
  DeckNameDictionary[CurrentDeckNo] = deckName;
  Save(soon);
  PlayerDataChanged(PlayerTopic::DeckName).Emit();
}

bool UserHeroData::IsEquip(CharacterType type) const {
  const Deck& deck = HeroDeckDictionary[CurrentDeckNo];
  return FindSlotWithHero(deck, type) != deck.end();
}

void UserHeroData::SwapDeck(int deckNo, int slotNo, CharacterType newHero) {
  Deck& deck = HeroDeckDictionary[deckNo];
  // Reads the old hero before a slot is overwritten. Example: with Knight in slot 1 and Chef in
  // slot 2, putting Chef into slot 1 moves Knight to slot 2. If the new hero is already in this
  // slot, the deck stays the same.
  const CharacterType replacedHero = deck[slotNo];
  const auto previousSlot = FindSlotWithHero(deck, newHero);
  if (previousSlot != deck.end()) previousSlot->second = replacedHero;
  deck[slotNo] = newHero;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Deck).Emit();
}

// Expects a number from 1 to 5, because only AfterLoad clamps it. The relic abilities are
// refreshed after the number has changed and before listeners hear of it.
void UserHeroData::SetCurrenctDeckNo(int currenctDeckNo) {
  CurrentDeckNo = currenctDeckNo;
  Save(soon);
  RelicManager::RefreshRelicAbility();
  PlayerDataChanged(PlayerTopic::Deck).Emit();
}

void UserHeroData::AddStageClearHeroInfo() {
  StageClearHeroList.clear();
  // Stores the levels as they are now, so later upgrades don't change the list until the next
  // call.
  for (const auto& [slot, type] : GetDeck())
    StageClearHeroList.push_back(
        {int(type), GetHeroCardLevel(type), GetHeroCardAwakeLevel(type), GetHeroInfusionLevel(type)});
  Save(soon);
}
