#include "ui/screens/battle/battle.h"

#include <cmath>

#include "battle/actors/monster.h"
#include "battle/board/experience.h"
#include "battle/stage/camera.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/view/tween.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/travel.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "ui/screens/battle/alarms.h"

COMPONENT(UIInGame)
COMPONENT(UIInGame_HpController)
COMPONENT(UIInGame_ExpController)
COMPONENT(UIInGame_TimeController)
COMPONENT(UIInGame_NormalController)
COMPONENT(UIInGame_BossController)
COMPONENT(UIInGame_PortraitController)
COMPONENT(UIController_Status)

static void CloseAlarms() {
  for (const char* alarm :
       {"UIPopup_StageAlarm_BossHour", "UIPopup_StageAlarm_RushHour", "UIPopup_StageAlarm_HeroUpgrade"})
    ClosePopup(alarm);
}

// ---- the wall ----

void UIInGame_HpController::Initialize() {
  UIBattleController::Initialize();
  gaugeAnimation->Initialize(0, 1);
  gaugeAnimation_Shield->Initialize(0, 1);
}

void UIInGame_HpController::OnEnter() {
  SetDanger(false);
  gaugeAnimation->SetTarget(1, true);
  Follow(Stage().Delegate->HpInfoChange,
         [this](float now, float most, float shield) { OnChangeHp(now, most, shield); });
}

void UIInGame_HpController::OnChangeHp(float now, float most, float shield) {
  constexpr float danger = 0.3f;  // of its health: the player shall see it coming
  if (shield < 1) shield = 0;     // a rest that no number shows
  const float whole = most + shield;
  if (whole <= 0) return;
  SetDanger(now < danger * most);
  gaugeAnimation->SetTarget(now / whole, GetWorld().time.scale <= 0);
  if (shield > 0) {
    gaugeAnimation_Shield->SetTarget((now + shield) / whole, false);
    gaugeText->SetText(FormatText("{0}<color=#0898E2>(+{2})</color>/{1}", int(now), int(most), int(shield)));
  } else {
    gaugeAnimation_Shield->SetTarget(0, true);
    gaugeText->SetText(FormatText("{0}/{1}", now > 0 && now < 1 ? 1 : int(now), int(most)));  // it still stands
  }
}

void UIInGame_HpController::SetDanger(bool isInDanger) {
  if (go_Danger->IsActive() == isInDanger) return;
  go_Danger->SetActive(isInDanger);
  gaugeAnimation->gauge->SetPicture(isInDanger ? "ui/gauge-danger" : "ui/gauge-health");
  ani_Heart->Sample(0);
  isInDanger ? ani_Heart->Play() : ani_Heart->Stop();
}

// ---- experience ----

void UIInGame_ExpController::Initialize() {
  UIBattleController::Initialize();
  gaugeAnimation->Initialize(0, 1);
}

void UIInGame_ExpController::OnEnter() {
  gaugeAnimation->SetTarget(0, true);
  Follow(Stage().Delegate->ExpInfoChange, [this](float now, float needed) { OnChangeExp(now, needed); });
  Follow(Stage().Delegate->LevelInfoChange, [this](int level) { levelText->SetText(FormatText("Lv {0:D}", level)); });
}

void UIInGame_ExpController::OnChangeExp(float now, float needed) {
  const float ratio = needed > 0 ? std::min(now / needed, 1.f) : 1;
  if (ratio < gaugeAnimation->TargetFillAmount) gaugeAnimation->SetTarget(0, true);  // a level was passed
  gaugeAnimation->SetTarget(ratio, ratio >= 1);
}

// ---- the clock ----

void UIInGame_TimeController::OnEnter() {
  OnChangeTime(0);
  Follow(Stage().Delegate->TimeInfoChange, [this](float seconds) { OnChangeTime(seconds); });
}

void UIInGame_TimeController::OnChangeTime(float seconds) {
  const bool countsDown = Stage().IsResourceDungeon() && Stage().Info;
  const int shown = countsDown ? std::max(Stage().Info->Time - int(seconds), 0) : int(seconds);
  for (Label* minutes : timeText_Mins) minutes->SetText(FormatText("{0:D2}", shown / 60));
  for (Label* rest : timeText_Secs) rest->SetText(FormatText("{0:D2}", shown % 60));
  img_Way->amount = Stage().Info ? std::clamp(seconds / float(Stage().Info->Time), 0.f, 1.f) : 0;
  SetLate(countsDown && shown <= 10);
}

void UIInGame_TimeController::SetLate(bool isLate) {
  if (std::exchange(isLate_, isLate) == isLate) return;
  constexpr Color red{216, 58, 40};
  for (Label* text : Owner().All<Label>(true)) {
    TextStyle style = text->style;
    style.color = isLate ? red : TextStyle().color;
    text->SetStyle(style);
  }
}

// ---- monsters, rush hour, boxes ----

void UIInGame_NormalController::OnEnter() {
  go_RushHour->SetActive(false);
  const bool isKitchen = Stage().Setup.stageType == StageType::Dungeon_Ingredient;
  img_Horde->SetPicture(
      SpriteManager::GetPortraitSprite(isKitchen ? MonsterType::Dungeon_GoblinChef : MonsterType::Normal_Slime_Green));
  InGameDelegateController& news = *Stage().Delegate;
  Follow(news.KillCountInfoChange, [this](int killed) { OnChangeKillCount(killed); });
  Follow(news.RushHourInfoChange, [this](float left, float length) { OnChangeRushHour(left, length); });
  Follow(news.BoxTimerInfoChange, [this](float left) { OnChangeBoxTimer(left); });
  go_BoxTimer->SetActive(false);
  go_RushBox->SetActive(false);
}

void UIInGame_NormalController::OnChangeKillCount(int killed) {
  txt_KillCount->SetText(FormatText("{0}", std::max(Stage().Spawner->AllMonsterCount - killed, 0)));
  if (Tween* pulse = txt_KillCount->Owner().Get<Tween>()) pulse->Stop(), pulse->Play();
}

void UIInGame_NormalController::OnChangeRushHour(float left, float length) {
  go_RushHour->SetActive(left > 0);
  if (left <= 0) return;
  img_RushHourGauge->amount = length > 0 ? left / length : 0;
  txt_RushHour->SetText(FormatText("{0:F2}", left));
}

void UIInGame_NormalController::OnChangeBoxTimer(float left) {
  // The rush hour's own box stands at the end of its gauge.
  go_RushBox->SetActive(left > 0);
  go_BoxTimer->SetActive(left > 0 && !go_RushHour->IsActive());
  if (left > 0) txt_BoxTimer->SetText(FormatText(Translate("Desc_InGameBoxTimer"), FormatText("{0:F2}", left)));
}

// ---- bosses ----

void UIInGame_BossController::OnEnter() {
  for (Object* panel : go_BossInfos) panel->SetActive(false);
  Follow(Stage().Delegate->BossInfoChange, [this](const auto& bosses) { OnChangeBoss(bosses); });
}

void UIInGame_BossController::OnChangeBoss(const std::vector<Handle<MonsterController>>& bosses) {
  for (size_t i = 0; i < go_BossInfos.size(); ++i) {
    const MonsterController* boss = i < bosses.size() ? bosses[i].Get() : nullptr;
    go_BossInfos[i].SetActive(boss);
    if (!boss) continue;
    const std::string face = SpriteManager::GetPortraitSprite(boss->MonsterType, Stage().Setup.stone);
    if (img_Portraits[i].picture != face) img_Portraits[i].SetPicture(face);
    const float most = boss->Data().Hp;
    img_HpGauges[i].amount = most > 0 ? std::clamp(boss->HP->CurHP / most, 0.f, 1.f) : 0;
    text_HPs[i].SetText(FormatText("{0:F0}", std::ceil(std::max(boss->HP->CurHP, 0.f))));
  }
}

// ---- the player ----

void UIInGame_PortraitController::OnEnter() {
  SpriteManager::GetProfileSprite(UserDataManager::ProfileImageID(), *img_Portrait);
}

Vec2 UIInGame_PortraitController::ItemTarget() const {
  return Canvas::ToScreen(img_Portrait->GetBox().CanvasArea().Center());
}

void UIController_Status::OnEnter() {
  Follow(Stage().Delegate->TimeInfoChange, [this](float) { Refresh(); });
  heard_.push_back(Stage().Events.ended.Listen([this](bool, float) { Refresh(); }));
  heard_.push_back(Changed(PlayerTopic::BattleRewards).Listen([this] { Refresh(); }));
}

void UIController_Status::Refresh() {
  const auto [type, amount] = Stage().GetRewardSoFar();
  if (const std::string icon = SpriteManager::GetSprite(type); img_Earned->picture != icon)
    img_Earned->SetPicture(icon);
  goldText->SetText(Function::MoneyFormatter::GetMoneyString(amount, type));
}

// ---- the whole ----

void UIInGame::OnLoad() {
  UIRoot::OnLoad();
  controllers_ = Owner().All<IUIController>(true);
  for (IUIController* controller : controllers_) controller->Initialize();
  Owner().SetActive(false);
}

void UIInGame::OnEnter() {
  UIRoot::OnEnter();
  isBossHour_ = isClockStopped_ = false;
  Refresh();
  for (IUIController* controller : controllers_) controller->OnEnter();
  InGameCameraController& camera = *InGameStage::Instance()->Camera;
  camera.collectTarget = [&camera] { return camera.ToWorld(UIInGame_PortraitController::Instance()->ItemTarget()); };
  SubscribeToBattle();
}

void UIInGame::OnExit() {
  UIRoot::OnExit();
  heard_.clear();
  CloseAlarms();
  for (IUIController* controller : controllers_) controller->OnExit();
}

// A boss takes the place of kills and rush hour. The monsters of stones and gold are one long boss hour. Where nobody
// attacks the wall, nothing is told of it.
void UIInGame::Refresh() {
  const StageType type = InGameStage::Instance()->Setup.stageType;
  const bool isTarget = type == StageType::Dungeon_Stone || type == StageType::Dungeon_Gold;
  const bool isBoss = isBossHour_ || isTarget;
  for (Object* part : go_Normal) part->SetActive(!isBoss);
  go_Boss->SetActive(isBoss);
  go_Clock->SetActive(!isClockStopped_);
  go_Line->SetActive(!isClockStopped_);
  go_Head->SetActive(!isClockStopped_ || !isBoss);
  go_leftTab->SetActive(!isTarget && !InGameStage::Instance()->IsOver);  // the cheers need the room
  UIInGame_HpController::Instance()->Owner().SetActive(!InGameStage::Instance()->IsResourceDungeon());
}

void UIInGame::SubscribeToBattle() {
  InGameStage& stage = *InGameStage::Instance();
  BattleEvents& news = stage.Events;
  const auto hear = [this](auto& signal, auto handler) { heard_.push_back(signal.Listen(std::move(handler))); };
  hear(news.bossHour, [this](MonsterType boss) {
    isBossHour_ = true;
    Refresh();
    UIPopup_StageAlarm_BossHour::Open(boss);
  });
  hear(news.bossHourOver, [this] { isBossHour_ = false, Refresh(); });
  hear(news.clockStopped, [this](bool stopped) { isClockStopped_ = stopped, Refresh(); });
  hear(news.rushHour, [] { UIPopup_StageAlarm_RushHour::Open(); });
  hear(news.heroUpgraded, [](CharacterType hero) { UIPopup_StageAlarm_HeroUpgrade::Open(hero); });

  hear(news.levelUp, [&, this] { Ask("UIPopup_SkillSelect", [&] { stage.Exp->Pick(0); }); });
  hear(news.box, [&, this] {
    Ask(stage.Exp->Box().isLucky ? "UIPopup_BoxReward_LuckyBox" : "UIPopup_BoxReward", [&] { stage.Exp->TakeBox(); });
  });
  hear(news.revive, [&, this] { Ask("UIPopup_UseItem_Revive", [&] { stage.Wall->GiveUp(); }); });
  hear(news.ended, [this](bool isClear, float delay) {
    Refresh();
    CloseAlarms();  // the last word is the result's
    for (const char* question :
         {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox", "UIPopup_BoxReward_LuckyBox_Reward",
          "UIPopup_UseItem_Revive", "UIPopup_UseItem_Default"})
      ClosePopup(question);
    const char* result = isClear ? "UIPopup_StageClear" : "UIPopup_StageFail";
    OpenPopup(result, delay);
    if (!IsPopupOpen(result)) Travel::Get().ToRestaurant();
  });
}

// The battle waits for the popup's answer. One that can't be shown is answered at once.
void UIInGame::Ask(std::string_view popup, std::function<void()> answer) {
  OpenPopup(popup);
  if (!IsPopupOpen(popup)) answer();
}
