// Heroes show their skills to a crowd that waits for it, one every three seconds.
#include <algorithm>

#include "battle/board/board.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "engine/view/visual.h"
#include "players/battle.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/table_data_manager.h"

namespace {
struct Show {
  std::string skill, title;
  CharacterType hero;
  int step;
  SkillData row;
};

class SkillShow : public Component {
 public:
  std::vector<Show> shows;

 protected:
  void OnCreated() override {
    for (int i = 0; i < 35; ++i) {
      const int no = MonsterNumber::First + i % 8;
      MonsterController* monster = InGameStage::Instance()->Spawner->GenerateMonster(
          {InGameStage::Instance()->Spawner->GetGenerateMonsterType(no), no, PlaceOf(i)});
      if (monster) crowd_.push_back(monster);
    }
    title_ = &Owner().Add<TextVisual>([](TextVisual& text) {
      text.layer = "Touch", text.style.size = 60, text.style.outline = 6, text.style.color = {255, 255, 255, 255};
    });
    Start(Play());
  }

 private:
  static Vec2 PlaceOf(int i) { return {float(i % 7 - 3) * 1.4f + float(i / 7 % 2) * 0.5f, 5.5f - float(i / 7) * 1.6f}; }

  Routine Play() {
    for (size_t i = 0;; i = (i + 1) % shows.size()) {
      const Show& show = shows[i];
      for (size_t no = 0; no < crowd_.size(); ++no) {
        crowd_[no]->Owner().SetActive(true);
        crowd_[no]->Owner().SetWorldPosition(PlaceOf(int(no)));
        crowd_[no]->HP->CurHP = crowd_[no]->HP->MaxHP = 1e5f;
      }
      title_->SetText(show.title);
      CharacterController* hero =
          InGameCharacterManager::Instance()->Generate(show.hero, std::min(show.step, 3), {0, -6.4f});
      if (!hero) co_return;
      hero->Attack->SetEnabled(false);
      hero->Owner().Get<Animator>()->SetTrigger("Attack");
      co_await Seconds(0.1f);
      SkillDataInfo info{.Damage = 20, .SkillData = &show.row};
      InGameSkillManager::Instance()->Generate(show.skill, {hero, crowd_[17], info, {}});
      co_await Seconds(2.9f);
      InGameCharacterManager::Instance()->Return(*hero);
    }
  }
  std::vector<MonsterController*> crowd_;
  TextVisual* title_ = nullptr;
};
COMPONENT(SkillShow)

void Build(World& world, std::vector<Show> shows) {
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 3});
  InGameStage& stage = *InGameStage::Instance();
  stage.Spawner->SetEnabled(false);
  stage.Time->SetEnabled(false);
  stage.Board->Clear();
  Object& show = stage.Owner().AddChild("Show");
  show.SetPosition({0, -9.5f});
  show.Add<SkillShow>([&](SkillShow& made) { made.shows = std::move(shows); });
}

void BuildStep(World& world, int step) {
  Need<TableDataManager>(world);
  std::vector<Show> shows;
  for (const SkillData& row : Table_Skill::Instance()->SkillData)
    if (row.Step == step)
      shows.push_back({Name(row.CharacterType) + (step == 4 ? "_Active" : "_" + std::to_string(step)), row.Name(),
                       row.CharacterType, step, row});
  Build(world, std::move(shows));
}
}  // namespace

SAMPLE(Skills1) { BuildStep(world, 1); }
SAMPLE(Skills2) { BuildStep(world, 2); }
SAMPLE(Skills3) { BuildStep(world, 3); }
SAMPLE(SkillsActive) { BuildStep(world, 4); }

// What no hero can do yet.
SAMPLE(SkillBlocks) {
  const auto show = [](const char* name, const char* title, CharacterType hero, const SkillData& row) {
    return Show{"blocks/" + std::string(name), title, hero, 2, row};
  };
  Build(world, {show("SkillFunction_Copy_Boomerang", "Boomerang", CharacterType::Cowgirl,
                     {.Value01 = 100, .Value02 = 1, .Value03 = 9}),
                show("SkillFunction_Parabola_Boom", "Lobbed bomb", CharacterType::Pirate,
                     {.Value01 = 100, .Value02 = 1, .Value03 = 7}),
                show("SkillFunction_Parabola_Boom_BouncyBall", "Bouncing ball", CharacterType::Shepherd,
                     {.Value01 = 100, .Value02 = 1, .Value03 = 5}),
                show("SkillFunction_Copy_Hit_SetDirection_LookRotate_Boom", "Bursting shot", CharacterType::Gunslinger,
                     {.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value09 = 2}),
                show("SkillFunction_Move_Electic", "Rising charge", CharacterType::ElectricalScientist,
                     {.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value08 = 4, .Value09 = 4}),
                show("SkillFunction_Copy_Buff", "Battle cry", CharacterType::Oni,
                     {.Value02 = 3, .Value05 = 2, .Value07 = 50})});
  for (const CharacterType hero : {CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage})
    InGameStage::Instance()->Board->GenerateCharacter(hero, 1);
}
