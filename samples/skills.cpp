// Shows one skill after another, for three seconds each, on a crowd of monsters.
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
// One entry of the show: the skill's template, the title above it, the hero who casts it and the
// values it works with. Step 4 stands for the active skill.
struct SkillDemo {
  std::string skill, title;
  CharacterType hero;
  int step;
  SkillData row;
};

// Sets up the crowd and the title once, then leaves the rest to the PlayDemos routine. The list of
// demos must not be empty, because PlayDemos reads its first entry at once.
class SkillDemoPlayer : public Component {
 public:
  std::vector<SkillDemo> demos;

 protected:
  void OnCreated() override {
    for (int i = 0; i < 35; ++i) {
      // Goes round eight monster numbers, so i = 9 gives First + 1 again.
      const int no = MonsterNumber::First + i % 8;
      MonsterController* monster = InGameStage::Instance()->Spawner->GenerateMonster(
          {InGameStage::Instance()->Spawner->GetGenerateMonsterType(no), no, GetMonsterPosition(i)});
      if (monster) crowd_.push_back(monster);
    }
    title_ = &Owner().Add<TextVisual>([](TextVisual& text) {
      text.layer = "Touch", text.style.size = 60, text.style.outline = 6, text.style.color = {255, 255, 255, 255};
    });
    Start(PlayDemos());
  }

 private:
  // Seven monsters stand in a row, rows are 1.6 apart, and odd rows shift right by 0.5. For i = 17
  // the column is 3 and the row 2, which gives {0, 2.3}, the middle of the 35 places.
  static Vec2 GetMonsterPosition(int i) {
    return {float(i % 7 - 3) * 1.4f + float(i / 7 % 2) * 0.5f, 5.5f - float(i / 7) * 1.6f};
  }

  // Loops over the demos without end; each round takes 0.1 + 2.9 seconds.
  Routine PlayDemos() {
    for (size_t i = 0;; i = (i + 1) % demos.size()) {
      const SkillDemo& demo = demos[i];
      // Undoes what the last skill did to the crowd: each monster is switched on, put back in its
      // place and given far more health than a Damage of 20 suggests it will lose.
      for (size_t no = 0; no < crowd_.size(); ++no) {
        crowd_[no]->Owner().SetActive(true);
        crowd_[no]->Owner().SetWorldPosition(GetMonsterPosition(int(no)));
        crowd_[no]->HP->CurHP = crowd_[no]->HP->MaxHP = 1e5f;
      }
      title_->SetText(demo.title);
      CharacterController* hero =
          InGameCharacterManager::Instance()->Generate(demo.hero, std::min(demo.step, 3), {0, -6.4f});
      // Ends the whole show, since the routine is started only in OnCreated.
      if (!hero) co_return;
      // With its own attack off, the hero casts only the demo's skill; the clip is triggered by
      // hand instead.
      hero->Attack->SetEnabled(false);
      hero->Owner().Get<Animator>()->SetTrigger("Attack");
      co_await Seconds(0.1f);
      // The info points into demos, so that list must stay unchanged while the show runs.
      SkillDataInfo info{.Damage = 20, .SkillData = &demo.row};
      // Aims at the monster in the middle of a full crowd. The index needs at least 18 monsters in
      // crowd_.
      InGameSkillManager::Instance()->Generate(demo.skill, {hero, crowd_[17], info, {}});
      co_await Seconds(2.9f);
      InGameCharacterManager::Instance()->Return(*hero);
    }
  }
  std::vector<MonsterController*> crowd_;
  TextVisual* title_ = nullptr;
};
COMPONENT(SkillDemoPlayer)

void BuildDemoBattle(World& world, std::vector<SkillDemo> demos) {
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 3});
  InGameStage& stage = *InGameStage::Instance();
  // Only stops the spawner from running by itself; the demo player still calls GenerateMonster on
  // it.
  stage.Spawner->SetEnabled(false);
  stage.Time->SetEnabled(false);
  stage.Board->Clear();
  Object& demo = stage.Owner().AddChild("Show");
  demo.SetPosition({0, -9.5f});
  demo.Add<SkillDemoPlayer>([&](SkillDemoPlayer& player) { player.demos = std::move(demos); });
}

void BuildSkillsOfStep(World& world, int step) {
  // The skill table is read below, before BuildBattle runs, so its manager has to be there
  // already.
  AddManagerIfMissing<TableDataManager>(world);
  std::vector<SkillDemo> demos;
  for (const SkillData& row : Table_Skill::Instance()->SkillData)
    if (row.Step == step)
      demos.push_back({Name(row.CharacterType) + (step == 4 ? "_Active" : "_" + std::to_string(step)), row.Name(),
                       row.CharacterType, step, row});
  BuildDemoBattle(world, std::move(demos));
}
}  // namespace

SAMPLE(Skills1) { BuildSkillsOfStep(world, 1); }
SAMPLE(Skills2) { BuildSkillsOfStep(world, 2); }
SAMPLE(Skills3) { BuildSkillsOfStep(world, 3); }
SAMPLE(SkillsActive) { BuildSkillsOfStep(world, 4); }

// The templates that no hero uses yet.
SAMPLE(SkillBlocks) {
  // These rows are written by hand instead of read from the table, and step 2 only sets the hero's
  // step here.
  const auto demo = [](const char* name, const char* title, CharacterType hero, const SkillData& row) {
    return SkillDemo{"blocks/" + std::string(name), title, hero, 2, row};
  };
  BuildDemoBattle(world, {demo("SkillFunction_Copy_Boomerang", "Boomerang", CharacterType::Cowgirl,
                               {.Value01 = 100, .Value02 = 1, .Value03 = 9}),
                          demo("SkillFunction_Parabola_Boom", "Lobbed bomb", CharacterType::Pirate,
                               {.Value01 = 100, .Value02 = 1, .Value03 = 7}),
                          demo("SkillFunction_Parabola_Boom_BouncyBall", "Bouncing ball", CharacterType::Shepherd,
                               {.Value01 = 100, .Value02 = 1, .Value03 = 5}),
                          demo("SkillFunction_Copy_Hit_SetDirection_LookRotate_Boom", "Bursting shot",
                               CharacterType::Gunslinger, {.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value09 = 2}),
                          demo("SkillFunction_Move_Electic", "Rising charge", CharacterType::ElectricalScientist,
                               {.Value01 = 100, .Value02 = 1, .Value03 = 9, .Value08 = 4, .Value09 = 4}),
                          demo("SkillFunction_Copy_Buff", "Battle cry", CharacterType::Oni,
                               {.Value02 = 3, .Value05 = 2, .Value07 = 50})});
  // Placed after BuildDemoBattle, which clears the board.
  for (const CharacterType hero : {CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage})
    InGameStage::Instance()->Board->GenerateCharacter(hero, 1);
}
