/*
 * Turns a currency type and a number into a picture, an amount and the texts of a bubble. The
 * number is an amount for plain currencies, but an id for heroes and relics and an index for
 * profile decorations, so the type decides how the number is read. UpdateData stores the item and
 * Refresh subscribes to its currency; the first drawing and later signals both go through
 * SetCurrency, which also prepares the title and description that OnClick_Currency opens.
 */
#include "ui/kit/amounts/currency_cell.h"

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_manager.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "tables/relic.h"
#include "ui/kit/amounts/bubbles.h"

COMPONENT(UICurrency)

namespace {
// Returns the text for `key`, or an empty text if the tables aren't loaded.
std::string TranslateIfLoaded(const std::string& key) {
  const Table_Language* table = Table_Language::Instance();
  return table ? table->GetLanguage(key) : "";
}

// Converts an amount as it is written in the tables, such as "100k", to "100,000".
std::string FormatWithCommas(const std::string& amount) {
  constexpr int digitsPerGroup = 3;
  std::string digits = ParseAmount(amount).ToString();
  // Goes from right to left, so that an inserted comma doesn't shift the positions still to come:
  // "1234567" gets a comma at 4, then at 1, and becomes "1,234,567". With three digits or fewer
  // the loop doesn't run.
  for (int commaIndex = int(digits.size()) - digitsPerGroup; commaIndex > 0; commaIndex -= digitsPerGroup)
    digits.insert(size_t(commaIndex), ",");
  return digits;
}
}  // namespace

std::string GetUnlockText(const TableProfileDecorateData* decoration) {
  if (!decoration) return "";
  const std::string text = TranslateIfLoaded("Desc_" + decoration->ProfileID);
  // Condition02 is filled into the text in the form its kind needs: a number with commas, the
  // value as written, or the translated name of a tier. None and Pass take no value.
  switch (decoration->Condition01) {
    case ProfileConditionType::Food:
    case ProfileConditionType::Monster: return FormatText(text, FormatWithCommas(decoration->Condition02));
    case ProfileConditionType::Rift:
    case ProfileConditionType::InfinityTower: return FormatText(text, decoration->Condition02);
    case ProfileConditionType::Hero: return FormatText(text, TranslateIfLoaded("Tier_" + decoration->Condition02));
    case ProfileConditionType::None:
    case ProfileConditionType::Pass: break;
  }
  return text;
}

namespace {
// These two functions return the hero or the relic with this id, or null if `type` is another kind of reward.
const CharacterData* FindRewardedHero(CurrencyType type, const BigInteger& heroId) {
  // The table is asked only for hero types; otherwise an amount of 60 gems could find a hero with
  // id 60.
  const bool isHero = type == CurrencyType::Hero || Function::IsHeroCard(type);
  const Table_Character* heroes = isHero ? Table_Character::Instance() : nullptr;
  return heroes ? heroes->GetCharacterData(CharacterType(heroId.ToInt())) : nullptr;
}
const TableRelicItemData* FindRewardedRelic(CurrencyType type, const BigInteger& relicId) {
  const bool isRelic = type == CurrencyType::Relic || Function::IsRelicCard(type);
  const Table_Relic* relics = isRelic ? Table_Relic::Instance() : nullptr;
  return relics ? relics->GetRelicData(relicId.ToInt()) : nullptr;
}
}  // namespace

std::string GetRewardPicture(CurrencyType type, const BigInteger& amountOrId) {
  if (const CharacterData* hero = FindRewardedHero(type, amountOrId))
    return SpriteManager::GetCharacterSprite(hero->CharacterType, int(HeroCrop::Head));
  if (const TableRelicItemData* relic = FindRewardedRelic(type, amountOrId))
    return SpriteManager::GetRelicSprite("Relic_" + std::to_string(relic->RealID));
  return SpriteManager::GetSprite(type);
}

std::string GetRewardCountText(CurrencyType type, const BigInteger& value) {
  // For a hero with id 12, `value` is 12, but the count shown is that of 1.
  const bool isSingleItem = FindRewardedHero(type, value) || FindRewardedRelic(type, value);
  return Function::MoneyFormatter::GetMoneyString(isSingleItem ? 1 : value, type);
}

void UICurrency::UpdateData(std::optional<UICurrencyItemData> data) {
  followedCurrency_ = std::move(data);
  Refresh();
}

void UICurrency::Refresh() {
  // Ends the subscription before the check, so that empty data stops the updates; the cell keeps
  // what it showed last. The listener reads followedCurrency_ without a check, so whoever empties
  // it must end the subscription too.
  amountSubscription_.End();
  if (!followedCurrency_) return;
  amountSubscription_ = UserResourceManager::OnRefreshResource(followedCurrency_->CurrencyType).Listen([this] {
    SetCurrency(*followedCurrency_);
  });
  SetCurrency(*followedCurrency_);
}

void UICurrency::SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) {
  // Both labels are hidden first because a reused cell may still show them; the branches below
  // turn on only what they need.
  if (txt_Currency) txt_Currency->Owner().SetActive(false);
  if (txt_Label) txt_Label->Owner().SetActive(false);
  if (!img_Currency) return;
  const auto showText = [](const OptionalWidget<Label>& label, const std::string& text) {
    if (!label) return;
    label->Owner().SetActive(true);
    label->SetText(text);
  };
  img_Currency->SetPicture(GetRewardPicture(type, value));
  const CharacterData* hero = FindRewardedHero(type, value);
  const TableRelicItemData* relic = FindRewardedRelic(type, value);
  bubbleTitle_ = hero ? hero->Name() : relic ? relic->Name() : TranslateIfLoaded("CurrencyName_" + Name(type));

  const bool isFrame = type == CurrencyType::ProfileFrame;
  if (isFrame || type == CurrencyType::ProfileNameEffect) {
    const Table_Profile* table = Table_Profile::Instance();
    const int index = value.ToInt();
    bubbleDesc_ = !table ? ""
                         : GetUnlockText(isFrame ? table->GetTableProfileFrameData(index)
                                                 : table->GetTableProfileNameData(index));
    return;
  }
  bubbleDesc_ = TranslateIfLoaded("CurrencyDesc_" + Name(type));
  if (type == CurrencyType::RemoveAds) return;
  const bool isRiftStone = type == CurrencyType::RiftStone;
  if (isRiftStone) showText(txt_Label, countText);
  // A rift stone with a level text shows its amount only above 1: a count of 1 shows just the
  // level, a count of 3 shows both.
  if (!isRiftStone || value > 1 || countText.empty()) showText(txt_Currency, GetRewardCountText(type, value));
}

void UICurrency::OnClick_Currency() {
  if (bubbleTitle_.empty() || bubbleDesc_.empty()) return;
  const Object& explainedObject = bubblePopupTarget ? *bubblePopupTarget : Owner();
  UIPopup_CurrencyBubbleDesc::Open(&Owner(), explainedObject.WorldPosition(), bubbleTitle_, bubbleDesc_,
                                   img_Currency ? img_Currency->picture : std::string(), isBubbleBelow);
}
