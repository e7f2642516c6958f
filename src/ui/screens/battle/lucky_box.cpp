/*
 * Runs the show of a lucky box whose prizes are settled before it begins. OnEnter reads the open
 * box, PlacePrizes puts its prizes into the ring and PlaceDecoys fills other cells. OnClick_Start
 * then starts PlayAnimation, which hands over to the normal or the jackpot run and at the end
 * calls Close, as the skip button does. Close opens the prize popup before this one goes, and
 * Destroy gives out the heroes and skills itself only when that popup is not there. wonGold_ is
 * the running sum behind the gold label and is not paid out here.
 */
#include "ui/screens/battle/lucky_box.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "foundation/values/game_random.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/skill.h"
#include "ui/screens/battle/box_reward.h"

COMPONENT(UIPopup_BoxReward_LuckyBox_Item)
POPUP(UIPopup_BoxReward_LuckyBox)

static constexpr float fullGoldRatio = 1;

// ---- a cell of the ring ----

void UIPopup_BoxReward_LuckyBox_Item::SetItem(const LevelUpDataInfo& info, bool isPrize) {
  info_ = info;
  isPrize_ = isPrize;
  switch (info.Type) {
    case LevelUpDataInfoType::Gold:
      bgImage->SetPicture("ui/tile-gold");
      return img_Icon->SetPicture(SpriteManager::GetSprite(CurrencyType::GoldPouch));
    case LevelUpDataInfoType::Skill:
      bgImage->SetPicture("ui/tile-skill");
      return img_Icon->SetPicture(SpriteManager::GetSkillSprite(info.Skill));
    case LevelUpDataInfoType::Character:
      bgImage->SetPicture("ui/tile-hero");
      return img_Icon->SetPicture(SpriteManager::GetCharacterSprite(info.Character, info.Level) + "#portrait");
  }
}

void UIPopup_BoxReward_LuckyBox_Item::SetPass(bool isJackpot, float fadeSeconds) {
  Object& passingLight = isJackpot ? *go_Jackpot_Pass : *go_Normal_Pass;
  passingLight.SetActive(false);  // so that its clip starts again
  passingLight.SetActive(true);
  ClipPlayer& fadeClip = GetOrAddComponent<ClipPlayer>(*go_Dim);
  fadeClip.speed = 1 / fadeSeconds;
  fadeClip.Play();
  SoundManager::ActiveSound(SoundType::InGame_LuckyBox_SlotPass);
}

void UIPopup_BoxReward_LuckyBox_Item::SetSelected(bool isJackpot) {
  isSelected_ = true;
  SetDim(false);
  go_Normal_Pass->SetActive(false);
  go_Jackpot_Pass->SetActive(false);
  (isJackpot ? go_Jackpot_Select : go_Normal_Select)->SetActive(true);
  if (Tween* pulse = Owner().Get<Tween>()) pulse->Stop(), pulse->Play();
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}

// ---- the ring ----

void UIPopup_BoxReward_LuckyBox::Initialize() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->ActiveBGM();
  // This music is started as a sound, so the player's music option is checked here.
  // RestoreBattleMusic is its counterpart at the end.
  if (UserDataManager::UserOptionData.BGM) SoundManager::ActiveSound(SoundType::InGame_LuckyBoxBGM);
}

void UIPopup_BoxReward_LuckyBox::OnEnter() {
  const BoxReward& box = InGameStage::Instance()->Exp->GetOpenBox();
  constexpr int maxNormalPrizes = 2;
  wonGold_ = box.gold;
  // At least one cell stays without a prize. PlayJackpotAnimation needs this gap to find the end
  // of the row of prizes. With 12 cells, a box of 15 prizes shows 11.
  prizeCount_ = std::min(int(box.prizes.size()), int(items.size()) - 1);
  // One or two prizes get the normal run, three or more the jackpot.
  isJackpot_ = prizeCount_ > maxNormalPrizes;
  PlacePrizes();
  PlaceDecoys();
  go_Start->SetActive(true);
  go_Skip->SetActive(false);
  go_Star_Default->SetActive(true);
  go_Star_Normal->SetActive(false);
  go_Star_Jackpot->SetActive(false);
  txt_Gold->SetText("0");
}

// Puts the prizes into random cells. The prizes of a jackpot are in neighbouring cells.
void UIPopup_BoxReward_LuckyBox::PlacePrizes() {
  constexpr bool isPrize = true;
  const std::vector<LevelUpDataInfo>& prizes = InGameStage::Instance()->Exp->GetOpenBox().prizes;
  // Gold is the filling for cells that get neither a prize nor a decoy. This also clears the prize
  // marks, which hasPrize reads below.
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) item->SetItem({.Type = LevelUpDataInfoType::Gold}, !isPrize);
  const auto getRandomCellIndex = [this] { return GetRandom().Int(0, int(items.size())); };
  const auto hasPrize = [this](int cellIndex) { return items[size_t(cellIndex)].IsSelect(); };
  int cellIndex = getRandomCellIndex();
  // From the second normal prize on, cellIndex still names the cell just filled, so a new one is
  // drawn. The drawing ends because there are fewer prizes than cells. A jackpot moves on by one
  // cell each time and may wrap: 11, 0, 1 in a ring of 12.
  for (int i = 0; i < prizeCount_; ++i) {
    if (isJackpot_)
      cellIndex = GetNextCellIndexInRing(cellIndex);
    else
      while (hasPrize(cellIndex)) cellIndex = getRandomCellIndex();
    items[size_t(cellIndex)].SetItem(prizes[size_t(i)], isPrize);
  }
}

// Fills the cells without a prize with rewards that the box could have contained: heroes for which the board has space,
// and skills that can be upgraded.
void UIPopup_BoxReward_LuckyBox::PlaceDecoys() {
  const InGameStage& stage = *InGameStage::Instance();
  std::vector<LevelUpDataInfo> decoyCandidates;
  // A hero is listed once per missing copy, so one that lacks more copies is drawn more often.
  if (stage.Board->GetBlankSlotCount() > 0)
    for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
      if (const int missingHeroCount = stage.Board->CountStep1HeroesMissingForMaxStep(hero);
          hero != CharacterType::None && missingHeroCount > 0)
        decoyCandidates.insert(decoyCandidates.end(), size_t(missingHeroCount), {.Character = hero});
  // Each missing level is a candidate of its own: a skill at level 2 with a maximum of 5 adds
  // levels 3, 4 and 5.
  for (const PassiveSkillType skill : stage.Skill->GetEnableLevelUpPassiveSkillTypeList())
    for (int level = stage.Skill->GetPassiveSkillLevel(skill);
         level < Table_Skill::Instance()->GetPassSkillMaxLv(skill); ++level)
      decoyCandidates.push_back({.Type = LevelUpDataInfoType::Skill, .Skill = skill, .Level = level + 1});
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) {
    const bool hasPrize = item->IsSelect();
    if (hasPrize || decoyCandidates.empty()) continue;
    constexpr bool isPrize = false;
    const size_t chosenIndex = size_t(GetRandom().Int(0, int(decoyCandidates.size())));
    item->SetItem(decoyCandidates[chosenIndex], isPrize);
    // A drawn candidate leaves the list, so the decoys alone don't exceed what is still missing.
    decoyCandidates.erase(decoyCandidates.begin() + long(chosenIndex));
  }
}

void UIPopup_BoxReward_LuckyBox::ShowWonGold(float goldRatio) {
  using namespace Function::MoneyFormatter;
  const BigInteger shownGold = ScaleToBigInteger(wonGold_, std::min(goldRatio, 1.f));
  txt_Gold->SetText(GetMoneyString(shownGold, CurrencyType::Gold));
  tween_Gold->Stop();
  tween_Gold->Play();
}

void UIPopup_BoxReward_LuckyBox::LightUp(int cellIndex, float fadeSeconds) {
  items[size_t(cellIndex)].SetPass(isJackpot_, fadeSeconds);
}

void UIPopup_BoxReward_LuckyBox::MarkPrizeAndAddGold(int cellIndex) {
  items[size_t(cellIndex)].SetSelected(isJackpot_);
  const LevelUpDataInfo& prize = items[size_t(cellIndex)].Info();
  if (prize.Type == LevelUpDataInfoType::Gold) wonGold_ += prize.Gold;
}

// ---- the animation ----

void UIPopup_BoxReward_LuckyBox::OnClick_Start() {
  go_Start->SetActive(false);
  go_Skip->SetActive(true);
  // Another tap must not start a second run, which would mark the prizes and add their gold twice.
  if (!std::exchange(hasAnimationStarted_, true)) Start(PlayAnimation());
}

Routine UIPopup_BoxReward_LuckyBox::PlayAnimation() {
  go_Star_Default->SetActive(false);
  (isJackpot_ ? go_Star_Jackpot : go_Star_Normal)->SetActive(true);
  SoundManager::ActiveSound(isJackpot_ ? SoundType::InGame_LuckyBox_Jackpot : SoundType::InGame_LuckyBox_Normal);
  ClipPlayer& chestClip = *Chest->Get<ClipPlayer>();
  chestClip.Play();
  co_await RealSeconds(chestClip.GetCurrentClip()->length);
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) item->SetDim(true);
  if (isJackpot_)
    co_await PlayJackpotAnimation();
  else
    co_await PlayNormalAnimation();
  ShowWonGold(fullGoldRatio);
  go_Skip->SetActive(false);
  co_await RealSeconds(1);
  Close();
}

// Moves a light around the ring several times. The light stops once at each prize, in a random order.
Routine UIPopup_BoxReward_LuckyBox::PlayNormalAnimation() {
  constexpr float stopSeconds = 0.4f, stepSeconds = 0.02f, fadeSeconds = 0.035f;
  const int cellCount = int(items.size());
  std::vector<int> prizeCellIndices;
  for (int cellIndex = 0; cellIndex < cellCount; ++cellIndex) {
    if (!items[size_t(cellIndex)].IsSelect()) continue;
    // Inserting each index at a random place shuffles the list while it is built. The bound is one
    // above the size, so the end is a possible place too.
    const int randomIndex = GetRandom().Int(0, int(prizeCellIndices.size()) + 1);
    prizeCellIndices.insert(prizeCellIndices.begin() + randomIndex, cellIndex);
  }
  const float laps = float(prizeCount_ == 1 ? GetRandom().Int(5, 7) : GetRandom().Int(8, 12));
  std::set<int> stops;  // the steps at which the light stops
  for (size_t i = 0; i < prizeCellIndices.size(); ++i) {
    // Spreads the stops over the run: with 8 laps and two prizes, the first gets 2.4 + 2.8 = 5.2,
    // rounded to lap 5, and the second lap 8. A single prize gets the full number of laps.
    const int lap = Function::RoundToInt(0.3f * laps + 0.7f * laps * float(i + 1) / float(prizeCellIndices.size()));
    // Lap 5 and cell 3 in a ring of 12 make step 63. Different prize cells can't give the same
    // step, so the set loses none.
    stops.insert(lap * cellCount + prizeCellIndices[i]);
  }
  const int lastStep = stops.empty() ? 0 : *stops.rbegin();
  for (int step = 0; step <= lastStep; ++step) {
    const int cellIndex = step % cellCount;
    const float progress = float(step) / float(lastStep);
    if (stops.contains(step)) {
      MarkPrizeAndAddGold(cellIndex);
      ShowWonGold(progress);
      co_await RealSeconds(stopSeconds);
    } else if (!items[size_t(cellIndex)].IsSelected()) {
      LightUp(cellIndex, fadeSeconds);
      ShowWonGold(progress);
      co_await RealSeconds(stepSeconds);
    }
  }
}

// In a jackpot, the player wins several neighbouring cells of the ring. Moves a row of lights around the ring, with one
// light for each prize that the player has won. The lights become slower, and stop at the prizes.
Routine UIPopup_BoxReward_LuckyBox::PlayJackpotAnimation() {
  const int cellCount = int(items.size()), laps = GetRandom().Int(7, 10);
  const auto isLastPrize = [this](int cellIndex) {
    return items[size_t(cellIndex)].IsSelect() && !items[size_t(GetNextCellIndexInRing(cellIndex))].IsSelect();
  };
  // The search ends, since OnEnter leaves a cell without a prize and PlacePrizes puts the prizes
  // side by side.
  int lastPrizeCellIndex = 0;
  while (!isLastPrize(lastPrizeCellIndex)) ++lastPrizeCellIndex;
  const int lastStep = cellCount * laps + lastPrizeCellIndex;
  for (int step = 0; step <= lastStep; ++step) {
    constexpr float firstStepSeconds = 0.1f;
    const float progress = float(step) / float(lastStep);
    // While the row of lights builds up, each step takes 0.1 seconds. After that the curve sets
    // the pace, from 0.035 to 0.16 by default.
    const float stepSeconds = step < prizeCount_ ? firstStepSeconds : animationCurve_Jackpot.GetValue(progress);
    const float fadeSeconds = stepSeconds * float(prizeCount_) / 3;
    LightUp(step % cellCount, fadeSeconds);
    ShowWonGold(progress);
    co_await RealSeconds(stepSeconds);
  }
  for (int i = 0; i < prizeCount_; ++i) {
    constexpr float secondsPerPrize = 0.4f;
    // Goes backwards from the last prize; adding cellCount avoids a negative index. With 12 cells,
    // three prizes and the last one at 1, the order is 1, 0, 11.
    const int prizeCellIndex = (lastPrizeCellIndex - i + cellCount) % cellCount;
    MarkPrizeAndAddGold(prizeCellIndex);
    ShowWonGold(fullGoldRatio);
    co_await RealSeconds(secondsPerPrize);
  }
}

// ---- the end ----

void UIPopup_BoxReward_LuckyBox::Close() {
  // The prize popup has to be open before ForceClose, because Destroy looks for it to decide who
  // grants the prizes.
  if (IsOpen()) UIPopup_BoxReward_LuckyBox_Reward::Open();
  ForceClose();
}

void UIPopup_BoxReward_LuckyBox::Destroy() {
  const bool willPrizePopupGrantPrizes = UIPopup_BoxReward_LuckyBox_Reward::GetActive();
  if (willPrizePopupGrantPrizes) return;
  UIPopup_BoxReward_LuckyBox_Reward::RestoreBattleMusic();
  if (InGameStage::IsInstance()) InGameStage::Instance()->Exp->GrantHeroesAndSkillsAndCloseBox();
}
