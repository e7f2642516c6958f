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
constexpr CharacterType starters[] = {CharacterType::Knight, CharacterType::Chef, CharacterType::IceMage,
                                      CharacterType::Thief, CharacterType::Archer};

const CharacterData* FindHeroRow(CharacterType type) { return Table_Character::Instance()->GetCharacterData(type); }

// The soul stone that the player gets instead of a card if the hero is fully awake.
CurrencyType GetSoulStoneType(CharacterType type) {
  const CharacterData* row = FindHeroRow(type);
  return row ? Function::GetHeroPice(row->Tier) : CurrencyType::None;
}

template <class Deck>
auto FindHero(Deck& deck, CharacterType type) {
  return std::ranges::find(deck, type, [](const auto& slot) { return slot.second; });
}

// Fills each empty slot of all decks with the first starter that the deck lacks.
void FillDecks(UserHeroData& data) {
  for (int no = 1; no <= deckCount; ++no) {
    UserHeroData::Deck& deck = data.HeroDeckDictionary[no];
    for (int slot = 1; slot <= int(std::size(starters)); ++slot) {
      const CharacterType* missing =
          std::ranges::find_if(starters, [&](CharacterType type) { return FindHero(deck, type) == deck.end(); });
      if (missing != std::end(starters)) deck.TryAdd(slot, *missing);
    }
  }
}
}  // namespace

void UserHeroData::Initialize() {
  for (const CharacterType type : starters) AddHero(type, 1);
  FillDecks(*this);
}

void UserHeroData::AfterLoad() {
  FillDecks(*this);
  CurrentDeckNo = std::clamp(CurrentDeckNo, 1, deckCount);

  // Saves from before the awakenings have no maximum levels. Sets the awakening that belongs to each level.
  if (!HeroCardLevelDictionary.empty() && HeroCardAwakeDictionary.empty()) {
    const Table_Character& table = *Table_Character::Instance();
    for (auto& [type, level] : HeroCardLevelDictionary) {
      const CharacterData* row = FindHeroRow(type);
      const int awakening = row ? std::min((level - 1) / 10, table.GetMaxAwakeLevel(row->Tier)) : 0;
      HeroCardAwakeDictionary[type] = awakening;
      if (row) level = std::min<int>(level, table.GetMaxLevel(type, row->Tier, awakening, GetHeroInfusionLevel(type)));
    }
    Save(false);
  }
  if (StageClearHeroList.size() < std::size(starters)) AddStageClearHeroInfo();
  if (ConvertHero <= 0) {
    const bool hasSurplus = std::ranges::any_of(HeroCardAwakeDictionary, [this](const auto& hero) {
      return IsFullyAwake(hero.first) && GetHeroCardCount(hero.first) >= 1;
    });
    ConvertHero = hasSurplus ? 2 : 1;
    Save(false);
  }
}

// ---- growth ----

int UserHeroData::GetHeroCardLevel(CharacterType type) const { return HeroCardLevelDictionary[type]; }
int UserHeroData::GetHeroCardAwakeLevel(CharacterType type) const { return HeroCardAwakeDictionary[type]; }
int UserHeroData::GetHeroInfusionLevel(CharacterType type) const { return HeroCardInfusionDictionary[type]; }
int UserHeroData::GetHeroCardCount(CharacterType type) const { return HeroCardCountDictionary[type]; }
bool UserHeroData::IsFullyAwake(CharacterType type) const {
  const CharacterData* row = FindHeroRow(type);
  const int awakening = GetHeroCardAwakeLevel(type);
  return row && awakening > 0 && Table_Character::Instance()->IsCharacterMaxAwakeLevel(row->Tier, awakening);
}

// ---- cards ----

void UserHeroData::AddHero(CharacterType type, int amount) {
  if (HeroCardCountDictionary.TryAdd(type, amount)) {
    HeroCardLevelDictionary[type] = 1;
    HeroCardAwakeDictionary[type] = 0;
  } else if (!IsFullyAwake(type)) {
    HeroCardCountDictionary[type] += amount;
  } else if (const CurrencyType soulStone = GetSoulStoneType(type); soulStone != CurrencyType::None) {
    UserDataManager::UserResourceData.AddCurrency(soulStone, amount);
  }
}

void UserHeroData::AddHeroCard(CharacterType type, int count) {
  if (!FindHeroRow(type)) return LogError("There is no hero {} to be given", int(type));
  const bool isNew = !HeroCardLevelDictionary.contains(type);
  AddHero(type, count);
  if (isNew) {
    NewHeroCardList.push_back(type);
    UserDataManager::UserProfileData.AddAvatar(type);
    UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::Hero);
  }
  Save(false);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
}

void UserHeroData::RemoveHeroCard(CharacterType type, int amount) {
  ObscuredInteger* count = HeroCardCountDictionary.Find(type);
  if (!count) return;
  *count = std::max(*count - amount, 0);
  Save(false);
}

// ---- upgrades ----

bool UserHeroData::CheckAwakeHeroCard(CharacterType type) const {
  const CharacterData* row = FindHeroRow(type);
  if (!row || !HeroCardAwakeDictionary.contains(type)) return false;
  const int neededCards = Table_Character::Instance()->GetAwakeNeedCardCount(row->Tier, GetHeroCardAwakeLevel(type));
  return neededCards > 0 && GetHeroCardCount(type) >= neededCards;
}

void UserHeroData::UpgradeAwakeHeroCard(CharacterType type) {
  if (!CheckAwakeHeroCard(type)) return;
  ObscuredInteger &count = HeroCardCountDictionary[type], &awakening = HeroCardAwakeDictionary[type];
  count -= Table_Character::Instance()->GetAwakeNeedCardCount(FindHeroRow(type)->Tier, awakening);
  awakening += 1;
  const int surplus = IsFullyAwake(type) ? count.Value() : 0;
  count -= surplus;
  Save(true);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
  QuestManager::SendUserEventAction(UserEventType::HeroUpgrade, 1);
  if (surplus > 0)
    UserResourceManager::SetRewardReceivedPopup(GetSoulStoneType(type), surplus, "ChangeSoulStone", {}, true);
}

void UserHeroData::UpgradeLevelHeroCard(CharacterType type) {
  ObscuredInteger* level = HeroCardLevelDictionary.Find(type);
  if (!level) return;
  *level += 1;
  Save(true);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
  QuestManager::SendUserEventAction(UserEventType::HeroUpgrade, 1);
}

void UserHeroData::UpgradeInfusionLevel(CharacterType characterType) {
  HeroCardInfusionDictionary[characterType] += 1;
  Save(false);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
  QuestManager::SendUserEventAction(UserEventType::HeroUpgrade, 1);
}

// ---- badges of new heroes ----

bool UserHeroData::IsNewHeroCard(CharacterType type) const { return Contains(NewHeroCardList, type); }
void UserHeroData::ClearNewHero() {
  if (NewHeroCardList.empty()) return;
  NewHeroCardList.clear();
  Save(false);
}
void UserHeroData::ClearNewHero(CharacterType characterType) {
  if (!std::erase(NewHeroCardList, characterType)) return;
  Save(false);
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
}

// ---- decks ----

UserHeroData::Deck UserHeroData::GetDeck(int deckNo) const {
  Deck deck = HeroDeckDictionary[deckNo];
  for (auto& [slot, hero] : deck)
    if (!FindHeroRow(hero)) hero = CharacterType::None;
  return deck;
}
CharacterType UserHeroData::GetDeck(int deckNo, int slotNo) const {
  const CharacterType* hero = HeroDeckDictionary[deckNo].Find(slotNo);
  return hero && FindHeroRow(*hero) ? *hero : CharacterType::None;
}

std::string UserHeroData::GetDeckName(int deckNo) const {
  const std::string* name = DeckNameDictionary.Find(deckNo);
  return name ? *name : std::to_string(deckNo);
}
void UserHeroData::SetDeckName(const std::string& deckName) {
  DeckNameDictionary[CurrentDeckNo] = deckName;
  Save(false);
  PlayerDataChanged(PlayerTopic::DeckName).Emit();
}

bool UserHeroData::IsEquip(CharacterType type) const {
  const Deck& deck = HeroDeckDictionary[CurrentDeckNo];
  return FindHero(deck, type) != deck.end();
}

void UserHeroData::SwapDeck(int deckNo, int slotNo, CharacterType type) {
  Deck& deck = HeroDeckDictionary[deckNo];
  const auto oldSlot = FindHero(deck, type);
  if (oldSlot != deck.end()) oldSlot->second = deck[slotNo];
  deck[slotNo] = type;
  Save(false);
  PlayerDataChanged(PlayerTopic::Deck).Emit();
}

void UserHeroData::SetCurrenctDeckNo(int currenctDeckNo) {
  CurrentDeckNo = currenctDeckNo;
  Save(false);
  RelicManager::RefreshRelicAbility();
  PlayerDataChanged(PlayerTopic::Deck).Emit();
}

void UserHeroData::AddStageClearHeroInfo() {
  StageClearHeroList.clear();
  for (const auto& [slot, type] : GetDeck())
    StageClearHeroList.push_back(
        {int(type), GetHeroCardLevel(type), GetHeroCardAwakeLevel(type), GetHeroInfusionLevel(type)});
  Save(false);
}
