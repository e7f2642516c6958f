/*
 * Trades one currency for another or for hero cards, by the rows of the exchange table.
 * ChooseRewardAndHero settles what a row gives, and Exchange then takes the price and adds the
 * reward to the player's data. The other functions tell beforehand what is affordable or useful,
 * without changing anything. CharacterType::None has two roles: as a request outside the random
 * page it asks for a currency, and in the result it says that a currency was received.
 */
#include "shop/exchange.h"

#include <fmt/format.h>

#include <algorithm>
#include <climits>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/shop.h"

namespace {
constexpr int randomHeroPage = 1;

struct Reward {
  CurrencyType type;
  int amount;
  bool GivesHeroCards() const { return Function::IsHeroCard(type); }
  std::vector<CharacterType> GetHeroes() const {
    if (!GivesHeroCards()) return {};
    return Table_Character::Instance()->GetCharacterList(Function::GetCardTier(type));
  }
};
std::vector<Reward> GetRewards(const TableExchangeData& row) {
  return {{row.RewardType01, row.RewardValue01}, {row.RewardType02, row.RewardValue02}};
}
const TableExchangeData* FindRow(int page, int exchangeNo) {
  return Table_Shop::Instance()->GetTableExchangeData(page, exchangeNo);
}
const UserHeroData& HeroData() { return UserDataManager::UserHeroData; }

// Returns what the player gets in an exchange, or `noReward` if the exchange isn't possible. On the page with random
// heroes, also picks a random hero and stores him in `requestedOrRolledHero`.
Reward ChooseRewardAndHero(const TableExchangeData& row, CharacterType& requestedOrRolledHero) {
  constexpr Reward noReward{};
  if (row.Page == randomHeroPage) {
    // Rolled heroes come from the first reward alone, and fully awake ones stay in the draw.
    const Reward reward = GetRewards(row)[0];
    const std::vector<CharacterType> heroes = reward.GetHeroes();
    requestedOrRolledHero = heroes.empty() ? CharacterType::None : GetRandom().Pick(heroes);
    return heroes.empty() ? noReward : reward;
  }
  const bool wantsCurrency = requestedOrRolledHero == CharacterType::None;
  for (const Reward& reward : GetRewards(row)) {
    if (reward.amount < 1) continue;
    // Without a requested hero, the first reward that isn't cards wins. With one, his tier must be
    // offered and he must still be able to use cards.
    const bool isChosen = wantsCurrency ? !reward.GivesHeroCards()
                                        : Contains(reward.GetHeroes(), requestedOrRolledHero) &&
                                              !HeroData().IsFullyAwake(requestedOrRolledHero);
    if (isChosen) return reward;
  }
  return noReward;
}
}  // namespace

int GetAffordableExchangeCount(int page, int exchangeNo) {
  const TableExchangeData* row = FindRow(page, exchangeNo);
  // This also keeps a price of 0 out of the division below.
  if (!row || row->PriceValue < 1) return 0;
  const BigInteger affordableCount =
      UserDataManager::UserResourceData.GetRealCurrency(row->PriceType) / row->PriceValue;
  return affordableCount > INT_MAX ? INT_MAX : affordableCount.ToInt();
}

std::vector<CharacterType> GetExchangeHeroesNotFullyAwake(int page, int exchangeNo) {
  std::vector<CharacterType> heroes;
  if (const TableExchangeData* row = FindRow(page, exchangeNo))
    for (const Reward& reward : GetRewards(*row))
      for (const CharacterType hero : reward.GetHeroes())
        if (!HeroData().IsFullyAwake(hero)) heroes.push_back(hero);
  return heroes;
}

bool OffersOnlyFullyAwakeHeroes(int page, int exchangeNo) {
  const TableExchangeData* row = FindRow(page, exchangeNo);
  // The test for hero cards is needed because an exchange for currency alone has an empty hero
  // list as well.
  return row && std::ranges::any_of(GetRewards(*row), &Reward::GivesHeroCards) &&
         GetExchangeHeroesNotFullyAwake(page, exchangeNo).empty();
}

std::optional<ExchangeResult> Exchange(int page, int exchangeNo, int count, CharacterType requestedHero) {
  const TableExchangeData* row = FindRow(page, exchangeNo);
  if (!row || count < 1) return {};
  // One call rolls one hero, so a higher count is ignored.
  if (page == randomHeroPage) count = 1;
  CharacterType receivedHero = requestedHero;
  const Reward reward = ChooseRewardAndHero(*row, receivedHero);
  const bool isOffered = reward.amount > 0;
  if (!isOffered) return {};
  // The conversion comes before the multiplication, so a large count can't overflow int.
  const BigInteger price = BigInteger(row->PriceValue) * count;
  const bool isPaid =
      UserDataManager::UserResourceData.UseCurrency(row->PriceType, price, fmt::format("S_Exchange_{}", exchangeNo));
  if (!isPaid) return {};

  ExchangeResult result{receivedHero, reward.type, BigInteger(reward.amount) * count};
  if (receivedHero == CharacterType::None) {
    UserDataManager::UserResourceData.AddCurrency(reward.type, result.amount);
    return result;
  }
  // For cards, reward.type names the kind of card and not a currency that was received.
  result.currency = CurrencyType::None;
  // Both flags must be read before AddHeroCard changes the hero's data. isSoulStone can be true
  // only for a rolled hero, since ChooseRewardAndHero refuses a fully awake one on request.
  result.isNew = !HeroData().HeroCardLevelDictionary.contains(receivedHero);
  result.isSoulStone = HeroData().IsFullyAwake(receivedHero);
  UserDataManager::UserHeroData.AddHeroCard(receivedHero, result.amount.ToInt());
  return result;
}
