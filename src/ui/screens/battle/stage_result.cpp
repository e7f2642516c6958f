#include "ui/screens/battle/stage_result.h"

#include "battle/board/board.h"
#include "battle/board/drops.h"
#include "battle/stage/clock.h"
#include "battle/stage/wall.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/travel.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "tables/stage.h"
#include "ui/kit/rewards/reward_grid.h"
#include "ui/kit/rewards/show.h"

POPUP(UIPopup_StageClear)
POPUP(UIPopup_StageFail)

void GoHome(bool isClear) {
  Session& session = Session::Current();
  session.IsLastClearStage = isClear;
  session.LastStageTime = int(InGameStage::Instance()->Time->CurrentTime);
  Travel::Get().ToRestaurant();
}

void UIPopup_StageResult::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "StartGetItemTween") StartGetItemTween();
  });
}

void UIPopup_StageResult::OnEnter(float delay) {
  ShowStage();
  ShowHeroes();
  const bool isFirstStage = InGameStage::Instance()->IsNormal() && InGameStage::Instance()->StageLevel() == 1;
  go_DoubleReward->SetActive(ShowItems() && !isFirstStage);
  itemDamageMeter->Set(false);
  Start(Show(delay));
}

Routine UIPopup_StageResult::Show(float delay) {
  if (delay > 0) co_await Watch(delay);
  Owner().Get<ClipPlayer>()->Play();
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopBGM();
  const SoundType fanfare = IsClear() ? SoundType::InGame_StageClear : SoundType::InGame_StageFail;
  SoundManager::ActiveSound(fanfare, true, -1, true);  // also while a boss falls in silence
}

// What has fallen is seen first. Meanwhile nothing on the field can be tapped.
Routine UIPopup_StageResult::Watch(float delay) {
  isWatching_ = true;
  Image& sky = *Owner().Find<Image>("Sky");
  const Color tint = std::exchange(sky.tint, Color{0, 0, 0, 0});
  std::vector<Handle<Object>> parts;
  for (Object* part : Owner().Children())
    if (part->IsActive() && part != &sky.Owner()) parts.emplace_back(*part);
  for (const Handle<Object>& part : parts) part->SetActive(false);
  txt_Held->Owner().SetActive(IsClear() && !InGameStage::Instance()->IsResourceDungeon());
  constexpr float away = 0.2f;
  co_await RealSeconds(std::max(0.f, delay - away));
  txt_Held->Owner().Get<ClipPlayer>()->Play("ui/show#away");
  co_await RealSeconds(away);
  txt_Held->Owner().SetActive(false);
  for (const Handle<Object>& part : parts) part->SetActive(true);
  sky.tint = tint;
  isWatching_ = false;
}

// Where time ran out nobody has touched the wall, and who was to fall has a laugh.
void UIPopup_StageFail::OnEnter(float delay) {
  UIPopup_StageResult::OnEnter(delay);
  const InGameStage& stage = *InGameStage::Instance();
  const bool knowsHeroes = UserDataManager::IsClearTutorial(TutorialType::Tutorial_HeroEquip) ||
                           UserDataManager::IsClearTutorial(TutorialType::Tutorial_UpgradeHero);
  if (!stage.IsResourceDungeon()) {
    if (knowsHeroes && CanUpgradeTeam()) Words->SetKey("Desc_StageFail_Train");  // and where
    return;
  }
  Wall->SetPicture("battle/wall");
  const std::string element =
      stage.Setup.stageType == StageType::Dungeon_Stone ? "-" + Name(Function::GetStoneType(stage.Setup.stone)) : "";
  Soup->SetPicture("battle/laughs-" + Name(stage.Setup.stageType) + element);
  Words->SetKey("Desc_StageFail_" + Name(stage.Setup.stageType));
  for (const auto& [name, x] : placesInDungeon) {
    Box& place = *Box::Find(*Owner().Find(name));
    place.SetPosition({x, place.position.y});
  }
}

// ---- what it shows ----

void UIPopup_StageResult::ShowStage() {
  const InGameStage& stage = *InGameStage::Instance();
  txt_StageNo->SetText(BattleNumber());
  txt_StageName->SetText(stage.Info ? stage.Info->Name() : "");
  for (Object* wall : go_Wall) wall->SetActive(IsClear() && stage.IsNormal());
  const float left = stage.Wall->HP().HPRatio();
  go_Hearts[1].SetActive(left >= 0.5f);
  go_Hearts[2].SetActive(left >= 1);
}

// The deck's first hero stands in the middle.
void UIPopup_StageResult::ShowHeroes() {
  size_t place = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None && place < img_Heroes.size())
      img_Heroes[place++].SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
  for (; place < img_Heroes.size(); ++place) img_Heroes[place].Owner().SetActive(false);
}

bool UIPopup_StageResult::ShowItems() {
  std::vector<CurrencyType> types;
  for (const UICurrencyItemData& gain : GetBattleRewards()) {
    UIPopup_GameResult_Item& item = *Make("layouts/cells/battle-gain", *itemParent).Get<UIPopup_GameResult_Item>();
    item.SetCurrency(gain);
    item.Owner().SetScale(0);
    items_.emplace_back(item);
    types.push_back(gain.CurrencyType);
  }
  // Many gains are drawn smaller: three rows of them leave room for the heroes' damage.
  constexpr int usualColumns = 5, mostColumns = 7, rowsInSight = 3;
  constexpr float row = 186, edges = 22, width = 920;
  const int count = int(items_.size()), columns = count > 2 * usualColumns ? mostColumns : usualColumns;
  const float scale = float(usualColumns) / float(columns);
  itemParent->Get<Grid>()->columns = columns;
  itemParent->SetScale(scale);
  Box::Find(*itemParent)->SetSize({width / scale - width, 0});
  const int rows = std::min((count + columns - 1) / columns, rowsInSight);
  itemLayout->Owner().SetActive(rows > 0);
  itemLayout->SetSize({itemLayout->size.x, float(rows) * row * scale + edges});
  return ShowDoubled(*go_DoubleReward, types);
}

// The show waits until everything has come.
void UIPopup_StageResult::StartGetItemTween() {
  if (items_.empty() || std::exchange(areItemsRevealed_, true)) return;
  ClipPlayer& player = *Owner().Get<ClipPlayer>();
  player.speed = 0;
  coming_ = int(items_.size());
  for (size_t i = 0; i < items_.size(); ++i) {
    Tween& tween = *items_[i]->Owner().Get<Tween>();
    tween.onPlayStartDelay = tweenDelayTime * float(i);
    tween.SetCallback([this, &player] {
      if (--coming_ == 0) player.speed = 1;
    });
    tween.Play();
  }
}

// ---- taps ----

void UIPopup_StageResult::OnClick_SkipDelays() {
  if (isWatching_) return;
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
  GoHome(IsClear());
  Close();
}
