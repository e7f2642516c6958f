/*
 * Runs the popup at the end of a battle, from the optional wait to the return to the restaurant.
 * OnEnter fills the widgets first and then starts ShowResult, which may keep them hidden for a
 * while before it plays the popup's clip and the fanfare. An event in that clip, or a tap that
 * skips the delays, starts the reveal of the rewards; the clip stands still until the last one has
 * appeared. ShowRewardsAndCheckDoubling creates the cells in `items_`, which the reveal and the
 * doubling after an advert use later. The variant for a defeat then changes pictures and words on
 * top of this.
 */
#include "ui/screens/battle/stage_result.h"

#include "battle/board/board.h"
#include "battle/board/drops.h"
#include "battle/stage/clock.h"
#include "battle/stage/wall.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "tables/stage.h"
#include "ui/kit/rewards/reward_grid.h"
#include "ui/kit/rewards/skip_animations.h"

POPUP(UIPopup_StageClear)
POPUP(UIPopup_StageFail)

void ReturnToRestaurant(bool isBattleWon) {
  // Session carries these values over to the restaurant, so they are written before the scene
  // changes. The time is cut to whole seconds: 93.7 becomes 93.
  Session& session = Session::Current();
  session.IsLastClearStage = isBattleWon;
  session.LastStageTime = int(InGameStage::Instance()->Time->CurrentTime);
  SceneChanger::Get().ChangeToRestaurant();
}

void UIPopup_StageResult::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "StartGetItemTween") StartGetItemTween();
  });
}

void UIPopup_StageResult::OnEnter(float secondsUntilResult) {
  ShowStageNameAndHearts();
  ShowDeckHeroes();
  const bool isFirstStage = InGameStage::Instance()->IsNormal() && InGameStage::Instance()->GetStageLevel() == 1;
  // This call also creates the reward cells, so it must run even in the first stage, where the
  // button for doubling stays hidden.
  const bool canDoubleReward = ShowRewardsAndCheckDoubling();
  go_DoubleReward->SetActive(canDoubleReward && !isFirstStage);
  itemDamageMeter->Set(withAnimation);
  Start(ShowResult(secondsUntilResult));
}

Routine UIPopup_StageResult::ShowResult(float secondsUntilResult) {
  // With a delay of 0, nothing is hidden and the clip starts without a wait.
  if (secondsUntilResult > 0) co_await HideResultFor(secondsUntilResult);
  Owner().Get<ClipPlayer>()->Play();
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopBGM();
  const SoundType fanfare = IsBattleWon() ? SoundType::InGame_StageClear : SoundType::InGame_StageFail;
  constexpr bool stopsWhenSceneChanges = true;
  constexpr bool ignoresMute = true;  // after the death of a boss, other sounds may still be muted
  constexpr float playUntilEnd = -1;
  SoundManager::ActiveSound(fanfare, stopsWhenSceneChanges, playUntilEnd, ignoresMute);
}

Routine UIPopup_StageResult::HideResultFor(float secondsUntilResult) {
  isResultHidden_ = true;
  Image& sky = *Owner().Find<Image>("Sky");
  constexpr Color transparent{0, 0, 0, 0};
  // The sky's object stays active and only its colour becomes transparent. The old tint is kept
  // here and put back after the wait.
  const Color skyTint = std::exchange(sky.tint, transparent);
  std::vector<Handle<Object>> hiddenObjects;
  // Remembers only the children that are active now. Those that are already inactive are not in
  // the list, so the end of the wait doesn't switch them on by mistake.
  for (Object* object : Owner().Children())
    if (object->IsActive() && object != &sky.Owner()) hiddenObjects.emplace_back(*object);
  for (const Handle<Object>& object : hiddenObjects) object->SetActive(false);
  const bool wasWallDefended = IsBattleWon() && !InGameStage::Instance()->IsResourceDungeon();
  txt_WallDefended->Owner().SetActive(wasWallDefended);
  constexpr float fadeOutTime = 0.2f;
  // The fade-out is part of the delay: for 2 seconds, this waits 1.8 and the fade takes the last
  // 0.2. A delay below 0.2 gives a wait of 0 here, but the fade still takes its full 0.2 seconds.
  co_await RealSeconds(std::max(0.f, secondsUntilResult - fadeOutTime));
  txt_WallDefended->Owner().Get<ClipPlayer>()->Play("ui/show#away");
  co_await RealSeconds(fadeOutTime);
  txt_WallDefended->Owner().SetActive(false);
  for (const Handle<Object>& object : hiddenObjects) object->SetActive(true);
  sky.tint = skyTint;
  isResultHidden_ = false;
}

// In a resource dungeon, nothing attacks the wall. So the popup shows an intact wall and a laughing enemy.
void UIPopup_StageFail::OnEnter(float secondsUntilResult) {
  UIPopup_StageResult::OnEnter(secondsUntilResult);
  const InGameStage& stage = *InGameStage::Instance();
  const bool canManageHeroes = UserDataManager::IsClearTutorial(TutorialType::Tutorial_HeroEquip) ||
                               UserDataManager::IsClearTutorial(TutorialType::Tutorial_UpgradeHero);
  // Outside resource dungeons, the popup keeps its pictures and positions. At most the words
  // change, to advise training, and only if the player has finished one of the two hero tutorials
  // and can afford an upgrade.
  if (!stage.IsResourceDungeon()) {
    const bool shouldTrainHeroes = canManageHeroes && HasAffordableTeamUpgrade();
    if (shouldTrainHeroes) Words->SetTranslationKey("Desc_StageFail_Train");
    return;
  }
  Wall->SetPicture("battle/wall");
  // Only the stone dungeon has a picture for each kind of stone, so only there the stone's name is
  // added to the picture's name.
  const std::string elementSuffix =
      stage.Setup.stageType == StageType::Dungeon_Stone ? "-" + Name(Function::GetStoneType(stage.Setup.stone)) : "";
  DefeatPicture->SetPicture("battle/laughs-" + Name(stage.Setup.stageType) + elementSuffix);
  Words->SetTranslationKey("Desc_StageFail_" + Name(stage.Setup.stageType));
  // Only x is replaced; each box keeps its own y. The keys of the map must be names of objects in
  // this popup, because the result of Find is used directly.
  for (const auto& [name, x] : xPositionsInDungeon) {
    Box& box = *Box::Find(*Owner().Find(name));
    box.SetPosition({x, box.position.y});
  }
}

// ---- contents ----

void UIPopup_StageResult::ShowStageNameAndHearts() {
  const InGameStage& stage = *InGameStage::Instance();
  txt_StageNo->SetText(GetBattleName());
  txt_StageName->SetText(stage.Info ? stage.Info->Name() : "");
  for (Object* wall : go_Wall) wall->SetActive(IsBattleWon() && stage.IsNormal());
  const float hpRatio = stage.Wall->HP().HPRatio();
  constexpr size_t secondHeart = 1, thirdHeart = 2;
  // A ratio of 0.49 leaves both of these hearts off, 0.5 switches on the second, and only a full
  // wall switches on the third. The first heart isn't touched here.
  go_Hearts[secondHeart].SetActive(hpRatio >= 0.5f);
  go_Hearts[thirdHeart].SetActive(hpRatio >= 1);
}

void UIPopup_StageResult::ShowDeckHeroes() {
  size_t imageIndex = 0;
  // Empty deck slots don't use up an image, so the heroes stand side by side without gaps. The
  // images left over are hidden below.
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None && imageIndex < img_Heroes.size())
      img_Heroes[imageIndex++].SetArt(SpriteManager::GetCharacterSprite(hero));
  for (; imageIndex < img_Heroes.size(); ++imageIndex) img_Heroes[imageIndex].Owner().SetActive(false);
}

bool UIPopup_StageResult::ShowRewardsAndCheckDoubling() {
  std::vector<CurrencyType> types;
  for (const UICurrencyItemData& reward : GetBattleRewards()) {
    UIPopup_GameResult_Item& item =
        *CreateObject("layouts/cells/battle-reward", *itemParent).Get<UIPopup_GameResult_Item>();
    item.SetCurrency(reward);
    // The cell is invisible at scale 0 until StartGetItemTween plays its tween.
    item.Owner().SetScale(0);
    items_.emplace_back(item);
    types.push_back(reward.CurrencyType);
  }
  // If there are many rewards, their pictures are smaller, and each row has more of them. At most three rows are
  // visible.
  constexpr int defaultColumns = 5, maxColumns = 7, maxVisibleRows = 3;
  constexpr float rowHeight = 186, padding = 22, width = 920;
  const int count = int(items_.size());
  // Twelve rewards are more than 10, so there are 7 columns and the scale is 5/7. That makes (12 +
  // 6) / 7 = 2 rows and a height of 2 * 186 * 5/7 + 22, about 288. Ten rewards still fit in two
  // rows of 5 at full scale.
  const bool needsSmallItems = count > 2 * defaultColumns;
  const int columns = needsSmallItems ? maxColumns : defaultColumns;
  const float scale = float(defaultColumns) / float(columns);
  itemParent->Get<Grid>()->columns = columns;
  itemParent->SetScale(scale);
  // The scale also shrinks the width, so the parent is widened to balance it. At 5/7, 920 / scale
  // is 1288, so the extra width is 368; at scale 1 it is 0.
  Box::Find(*itemParent)->SetSize({width / scale - width, 0});
  const int neededRows = (count + columns - 1) / columns;  // rounded up
  const int visibleRows = std::min(neededRows, maxVisibleRows);
  itemLayout->Owner().SetActive(visibleRows > 0);
  itemLayout->SetSize({itemLayout->size.x, float(visibleRows) * rowHeight * scale + padding});
  return TryShowIconsOfDoublableRewards(*go_DoubleReward, types);
}

// Lets the rewards appear one after another. The clip of the popup pauses until the last reward has appeared.
void UIPopup_StageResult::StartGetItemTween() {
  // Both the clip's event and a tap can lead here, so the flag makes sure that the reveal starts
  // only once. Without rewards, the clip must not be paused, because no tween would ever resume
  // it.
  if (items_.empty() || hasRevealStarted_) return;
  hasRevealStarted_ = true;
  ClipPlayer& popupClip = *Owner().Get<ClipPlayer>();
  constexpr float paused = 0, playing = 1;
  popupClip.speed = paused;
  // The counter is complete before the first tween plays, so an early callback can't bring it to 0
  // while other rewards are still waiting.
  pendingReveals_ = int(items_.size());
  for (size_t i = 0; i < items_.size(); ++i) {
    Tween& tween = *items_[i]->Owner().Get<Tween>();
    // With the default of 0.05, the first reward starts at once, the second after 0.05 seconds and
    // the third after 0.1.
    tween.startDelay = tweenDelayTime * float(i);
    tween.SetCallback([this, &popupClip] {
      if (--pendingReveals_ == 0) popupClip.speed = playing;
    });
    tween.Play();
  }
}

// ---- taps ----

void UIPopup_StageResult::OnClick_SkipDelays() {
  // While the result is hidden, a tap must not start the reveal, or the rewards would appear
  // unseen.
  if (isResultHidden_) return;
  // If the clip hasn't reached its event yet, the reveal is started here, so that the tweens are
  // already playing when SkipAnimations runs. The later event then does nothing.
  StartGetItemTween();
  itemDamageMeter->Set(withoutAnimation);
  SkipAnimations(Owner());
}

void UIPopup_StageResult::OnClick_IngredientX2() {
  // The popup or the stage may be gone when the advert ends, so the callback holds handles and
  // tests them. The stage is tested first and the popup last: the rewards are doubled even if the
  // popup has closed, and only the update of its widgets is left out.
  const Handle<UIPopup_StageResult> self = this;
  AdsManager::Instance()->ShowRewardVideo([self, stage = Handle<InGameStage>(InGameStage::Instance())](bool isWatched) {
    if (!isWatched || !stage) return;
    const bool isDoubled = stage->Drops->DoubleIngredients();
    if (!isDoubled) return;
    Analytics::LogDesignEvent("Ads:RV:IngredientDouble");
    if (!self) return;
    self->go_DoubleReward->SetActive(false);
    for (const auto& item : self->items_) item->SetDouble();
  });
}

void UIPopup_StageResult::OnClick_Confirm() {
  ReturnToRestaurant(IsBattleWon());
  Close();
}
