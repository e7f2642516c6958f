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

void ReturnToRestaurant(bool isClear) {
  Session& session = Session::Current();
  session.IsLastClearStage = isClear;
  session.LastStageTime = int(InGameStage::Instance()->Time->CurrentTime);
  SceneChanger::Get().ChangeToRestaurant();
}

void UIPopup_StageResult::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "StartGetItemTween") StartGetItemTween();
  });
}

void UIPopup_StageResult::OnEnter(float delay) {
  ShowStage();
  ShowHeroes();
  const bool isFirstStage = InGameStage::Instance()->IsNormal() && InGameStage::Instance()->GetStageLevel() == 1;
  go_DoubleReward->SetActive(ShowItems() && !isFirstStage);
  itemDamageMeter->Set(false);
  Start(ShowResult(delay));
}

Routine UIPopup_StageResult::ShowResult(float delay) {
  if (delay > 0) co_await ShowBattleEnd(delay);
  Owner().Get<ClipPlayer>()->Play();
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopBGM();
  const SoundType fanfare = IsClear() ? SoundType::InGame_StageClear : SoundType::InGame_StageFail;
  // True: also played while the sounds are muted for the death of a boss.
  SoundManager::ActiveSound(fanfare, true, -1, true);
}

Routine UIPopup_StageResult::ShowBattleEnd(float delay) {
  isShowingBattleEnd_ = true;
  Image& sky = *Owner().Find<Image>("Sky");
  const Color tint = std::exchange(sky.tint, Color{0, 0, 0, 0});
  std::vector<Handle<Object>> hiddenObjects;
  for (Object* object : Owner().Children())
    if (object->IsActive() && object != &sky.Owner()) hiddenObjects.emplace_back(*object);
  for (const Handle<Object>& object : hiddenObjects) object->SetActive(false);
  txt_Held->Owner().SetActive(IsClear() && !InGameStage::Instance()->IsResourceDungeon());
  constexpr float fadeOutTime = 0.2f;
  co_await RealSeconds(std::max(0.f, delay - fadeOutTime));
  txt_Held->Owner().Get<ClipPlayer>()->Play("ui/show#away");
  co_await RealSeconds(fadeOutTime);
  txt_Held->Owner().SetActive(false);
  for (const Handle<Object>& object : hiddenObjects) object->SetActive(true);
  sky.tint = tint;
  isShowingBattleEnd_ = false;
}

// A resource dungeon is lost when the time is up, without damage to the wall. So the scene shows an intact wall, and
// the enemy that survived laughs.
void UIPopup_StageFail::OnEnter(float delay) {
  UIPopup_StageResult::OnEnter(delay);
  const InGameStage& stage = *InGameStage::Instance();
  const bool canManageHeroes = UserDataManager::IsClearTutorial(TutorialType::Tutorial_HeroEquip) ||
                               UserDataManager::IsClearTutorial(TutorialType::Tutorial_UpgradeHero);
  if (!stage.IsResourceDungeon()) {
    // "train your heroes" instead of a general text.
    if (canManageHeroes && CanUpgradeTeam()) Words->SetKey("Desc_StageFail_Train");
    return;
  }
  Wall->SetPicture("battle/wall");
  const std::string element =
      stage.Setup.stageType == StageType::Dungeon_Stone ? "-" + Name(Function::GetStoneType(stage.Setup.stone)) : "";
  DefeatPicture->SetPicture("battle/laughs-" + Name(stage.Setup.stageType) + element);
  Words->SetKey("Desc_StageFail_" + Name(stage.Setup.stageType));
  for (const auto& [name, x] : xPositionsInDungeon) {
    Box& box = *Box::Find(*Owner().Find(name));
    box.SetPosition({x, box.position.y});
  }
}

// ---- contents ----

void UIPopup_StageResult::ShowStage() {
  const InGameStage& stage = *InGameStage::Instance();
  txt_StageNo->SetText(GetBattleName());
  txt_StageName->SetText(stage.Info ? stage.Info->Name() : "");
  for (Object* wall : go_Wall) wall->SetActive(IsClear() && stage.IsNormal());
  const float hpRatio = stage.Wall->HP().HPRatio();
  go_Hearts[1].SetActive(hpRatio >= 0.5f);
  go_Hearts[2].SetActive(hpRatio >= 1);
}

// Shows the heroes of the deck. The layout has the first one in the center.
void UIPopup_StageResult::ShowHeroes() {
  size_t imageIndex = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None && imageIndex < img_Heroes.size())
      img_Heroes[imageIndex++].SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
  for (; imageIndex < img_Heroes.size(); ++imageIndex) img_Heroes[imageIndex].Owner().SetActive(false);
}

bool UIPopup_StageResult::ShowItems() {
  std::vector<CurrencyType> types;
  for (const UICurrencyItemData& reward : GetBattleRewards()) {
    UIPopup_GameResult_Item& item =
        *CreateObject("layouts/cells/battle-gain", *itemParent).Get<UIPopup_GameResult_Item>();
    item.SetCurrency(reward);
    item.Owner().SetScale(0);
    items_.emplace_back(item);
    types.push_back(reward.CurrencyType);
  }
  // More than 10 rewards are shown smaller, and at most three rows are visible, so that there is enough space for the
  // damage of the heroes.
  constexpr int defaultColumns = 5, maxColumns = 7, maxVisibleRows = 3;
  constexpr float rowHeight = 186, padding = 22, width = 920;
  const int count = int(items_.size()), columns = count > 2 * defaultColumns ? maxColumns : defaultColumns;
  const float scale = float(defaultColumns) / float(columns);
  itemParent->Get<Grid>()->columns = columns;
  itemParent->SetScale(scale);
  Box::Find(*itemParent)->SetSize({width / scale - width, 0});
  const int rows = std::min((count + columns - 1) / columns, maxVisibleRows);
  itemLayout->Owner().SetActive(rows > 0);
  itemLayout->SetSize({itemLayout->size.x, float(rows) * rowHeight * scale + padding});
  return ShowDoubleRewardIcons(*go_DoubleReward, types);
}

// Lets the rewards appear one after another. The clip of the popup waits until all of them have appeared.
void UIPopup_StageResult::StartGetItemTween() {
  if (items_.empty() || std::exchange(areItemsRevealed_, true)) return;
  ClipPlayer& player = *Owner().Get<ClipPlayer>();
  player.speed = 0;
  pendingReveals_ = int(items_.size());
  for (size_t i = 0; i < items_.size(); ++i) {
    Tween& tween = *items_[i]->Owner().Get<Tween>();
    tween.onPlayStartDelay = tweenDelayTime * float(i);
    tween.SetCallback([this, &player] {
      if (--pendingReveals_ == 0) player.speed = 1;
    });
    tween.Play();
  }
}

// ---- taps ----

void UIPopup_StageResult::OnClick_SkipDelays() {
  if (isShowingBattleEnd_) return;
  StartGetItemTween();
  itemDamageMeter->Set(true);
  SkipAnimations(Owner());
}

void UIPopup_StageResult::OnClick_IngredientX2() {
  const Handle<UIPopup_StageResult> self = this;
  AdsManager::Instance()->ShowRewardVideo([self, stage = Handle<InGameStage>(InGameStage::Instance())](bool isWatched) {
    if (!isWatched || !stage || !stage->Drops->DoubleIngredients()) return;
    Analytics::LogDesignEvent("Ads:RV:IngredientDouble");
    if (!self) return;
    self->go_DoubleReward->SetActive(false);
    for (const auto& item : self->items_) item->SetDouble();
  });
}

void UIPopup_StageResult::OnClick_Confirm() {
  ReturnToRestaurant(IsClear());
  Close();
}
