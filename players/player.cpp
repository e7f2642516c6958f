#include "players/player.h"

#include "engine/base/data.h"
#include "engine/files/store.h"
#include "engine/world/template.h"
#include "flow/game_manager.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/save_load.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"
#include "tables/table_data_manager.h"
#include "ui/frame/ui_manager.h"

using enum CurrencyType;

namespace {
std::vector<TutorialType> Lessons() {
  using enum TutorialType;
  std::vector<TutorialType> lessons;
  for (const EnumNames::Entry& entry : NamesOf(TutorialType{}).Entries())
    if (const auto lesson = TutorialType(entry.value);  // some are never marked
        lesson > None && lesson < Package && lesson != Tutorial_UpgradeHero &&
        (lesson < Tutorial_CollectRelic || lesson > Tutorial_FocusLevelUpSelect))
      lessons.push_back(lesson);
  return lessons;
}
}  // namespace

void SetTutorialsDone() {
  for (const TutorialType lesson : Lessons()) UserDataManager::AddClearTutorial(lesson);
}

void SetTutorialsOfNewPlayerDone(const std::vector<TutorialType>& left) {
  constexpr const char* part = "UserTutorialData";
  if (Store::Get().Has(part)) return;
  std::vector<TutorialType> marks = Lessons();
  std::erase_if(marks, [&](TutorialType lesson) { return Contains(left, lesson); });
  NorvaneSaveLoad saves;
  saves.Load(false);
  saves.SaveData(part, R"({"ClearTutorialList":)" + WriteText(marks) + "}", false);
}

void BuildSamplePlayer(World& world) {
  Object& managers = world.Root().AddChild("Managers");
  Need<TableDataManager>(world);
  managers.Add<GameConfigManager>();
  managers.Add<TimeManager>();
  if (!LocalizeManager::IsInstance()) managers.Add<LocalizeManager>();
  world.Root().AddChild("UI").Add<UIManager>().Load();
  Make("samples/rewards-room", world.Root());

  UserDataManager::UserHeroData = {};
  UserDataManager::UserHeroData.Initialize();
  UserDataManager::UserRelicData = {};
  UserDataManager::UserResourceData = {};
  UserDataManager::UserResourceData.Initialize();
  UserDataManager::SetProfileFrameID("Frame_Default");
  for (const auto& [type, amount] : {std::pair{Gold, 125000}, {Gem, 900}, {Energy, 45}, {HeroStone_Fire, 300}})
    UserDataManager::UserResourceData.CurrencyDictionary[type] = BigInteger(amount);
}

void BuildSampleGame(World& world) {
  if (LocalizeManager::IsInstance()) LocalizeManager::Instance()->Owner().Destroy();  // the game brings its own
  SetTutorialsOfNewPlayerDone();
  GameManager::OnGameStart(world);
  const auto arrive = [&] {
    for (int i = 0; i < 20 && Session::Current().IsLoading; ++i) world.Step(1);
  };
  arrive();
  for (const int chapter : {1, 2})
    for (int stage = 1; stage <= Function::StageCount(); ++stage) UserDataManager::AddClearStage(chapter, stage);
  for (const CurrencyType type : {Gold, Gem, Crystal}) UserDataManager::UserResourceData.AddCurrency(type, 5000);
  Travel::Get().ToRestaurant();
  arrive();
}
