// A small living battle: monsters walk down in waves, heroes shoot them, drops fly to their counter, a level-up offers
// three cards. What comes, where it stands and how it looks is all in assets/samples/battle*.json.
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/tween.h"
#include "engine/view/widgets/list.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/overlap.h"
#include "foundation/runtime/pool.h"
#include "foundation/values/chance.h"
#include "foundation/values/paths.h"
#include "foundation/values/text_format.h"
#include "samples/sample.h"
#include "tables/table_data_manager.h"
#include "ui/frame/ui_manager.h"

namespace {
class BattleScene;

// Shows a number that jumps and fades, then goes back to its pool.
class JumpingNumber : public PoolItem {
 public:
  void Initialize() override {
    // The lambda reads pool when the clip ends, so Generate must have set it by then.
    Listen(Owner().Get<ClipPlayer>()->ended, [this] { pool->Return(*this); });
  }
  void Generate(Pool& from, Vec2 place, int number) {
    pool = &from;
    Owner().SetWorldPosition(place);
    Owner().Find<TextVisual>("Text")->SetText(std::to_string(number));
  }
  // The pool that made this number, kept from Generate so that the number can return itself.
  Pool* pool = nullptr;
};
COMPONENT(JumpingNumber)

// Lies where a monster fell for a moment, then flies to its counter.
class Drop : public PoolItem {
 public:
  float lies = 0.6f, flies = 0.5f;  // seconds
  FIELDS(lies, flies)

  void Generate(BattleScene& battle, Vec2 place);

 private:
  Routine Fly(Vec2 from);
  BattleScene* battle_ = nullptr;
};
COMPONENT(Drop)

class Walker : public PoolItem {
 public:
  float health = 100, damage = 5, speed = 0.8f;
  float delay = 1.5f;  // between two strikes at the wall
  int experience = 1, gold = 5;
  FIELDS(health, damage, speed, delay, experience, gold)

  void Initialize() override;
  void Generate(BattleScene& battle, Vec2 place);
  void Clear() override { battle_ = nullptr; }
  void Hurt(float damage);
  // battle_ is null once Clear has run, and left_ falls to zero in the fight, so both a pooled and
  // a beaten walker count as dead.
  bool IsAlive() const { return battle_ && left_ > 0; }

 protected:
  void LateFrame(float) override { Owner().SetDepth(Owner().Position().y); }  // who is nearer stands in front

 private:
  Routine Strike();
  Routine Flash();
  void Die();
  BattleScene* battle_ = nullptr;
  float left_ = 0;
};
COMPONENT(Walker)

class Shot : public PoolItem {
 public:
  float speed = 14, damage = 20, life = 1.5f;
  bool piercing = false;
  FIELDS(speed, damage, life, piercing)

  void Initialize() override;
  void Generate(BattleScene& battle, Vec2 from, Vec2 target, float strength);

 private:
  Routine Expire();
  BattleScene* battle_ = nullptr;
  float strength_ = 1;
};
COMPONENT(Shot)

// Strikes again and again while there are monsters; the clip's event looses the shot.
class Shooter : public Component {
 public:
  // The number of stars multiplies strength when the scene places the hero.
  float delay = 1, strength = 1;
  std::string shot;
  Vec2 muzzle{0.5f, 0.9f};
  FIELDS(delay, strength, shot, muzzle)

 protected:
  void Created() override;
  void Frame(float seconds) override;

 private:
  float wait_ = 0;
};
COMPONENT(Shooter)

struct Wave {
  // time is the wait before the first monster and interval the wait between two. With an interval
  // of 0 the whole wave comes at once.
  float time = 0, interval = 0;
  std::string monster;
  int count = 1;
  FIELDS(time, interval, monster, count)
};

struct SceneHero {
  std::string hero;  // a template; "" leaves the place empty
  int stars = 1;
  FIELDS(hero, stars)
};

// The hub of the battle. It owns the pools, the list of living monsters, the wall's health, the
// experience and the gold. Walkers, shots and drops keep a pointer to it from their Generate,
// shooters look it up among their parents, and all of them report back through Hit, Kill, EarnGold
// or the pools. Refresh then writes the state to the labels and bars each frame.
class BattleScene : public Component {
 public:
  float seconds = 180, wall = 1000;
  Rect spawn;  // where monsters come from
  std::vector<Wave> waves;
  std::vector<SceneHero> heroes;
  std::vector<Vec2> places;
  int levelExperience = 12;
  Ref<Object> field, board, choice, pause;
  Ref<Label> clock, left, gold, speed, wallText, levelText;
  Ref<Image> wallFill, levelFill;
  Ref<List> fallen;
  FIELDS(seconds, wall, spawn, waves, heroes, places, levelExperience, field, board, choice, pause, clock, left, gold,
         speed, wallText, levelText, wallFill, levelFill, fallen)

  PoolDictionary<std::string, Walker> walkers;
  PoolDictionary<std::string, Shot> shots;
  PoolDictionary<std::string, Drop> drops;
  PoolDictionary<std::string, JumpingNumber> numbers;

  // Fills a pool with its template on the first use of a name. The name is remembered even if the
  // template does not load, so loading is tried once. All four pools share known_, so one name
  // must not serve two kinds of object.
  template <class T, class... Parameters>
  T* Generate(PoolDictionary<std::string, T>& pool, const std::string& name, Parameters&&... parameters) {
    if (std::find(known_.begin(), known_.end(), name) == known_.end()) {
      known_.push_back(name);
      if (const Template* made = Template::Load("samples/" + name)) pool.Add(name, made);
    }
    return pool.Generate(name, std::forward<Parameters>(parameters)...);
  }

  Walker* Nearest(Vec2 place) const;
  void Hit(float damage);
  void Kill(Walker& walker);
  void EarnGold(int gold);
  Vec2 GoldPlace() const;

 protected:
  void Created() override;
  void Frame(float seconds) override;

 private:
  Routine Spawn(Wave wave);
  Routine LevelUp();
  void Open(Object& popup);
  void Pause(bool paused);
  void SetTime();
  void Refresh();

  std::vector<std::string> known_;
  // Spawn adds a walker here and Kill takes it out before it goes back to its pool.
  std::vector<Handle<Walker>> alive_;
  std::vector<std::pair<std::string, int>> fallen_;  // figures, and how many of them
  // shownWall_ is the part of the wall's bar now drawn, which trails the real health. scale_ is
  // the speed the player chose, kept apart because the world's own scale is 0 while a popup is
  // open.
  float time_ = 0, health_ = 0, shownWall_ = 1, scale_ = 1;
  // waiting_ counts the monsters that have not come yet.
  int experience_ = 0, level_ = 1, gold_ = 0, waiting_ = 0;
  Answer<int> card_;
};
COMPONENT(BattleScene)

// ---- drops ----

void Drop::Generate(BattleScene& battle, Vec2 place) {
  battle_ = &battle;
  Owner().SetWorldPosition(place);
  Start(Fly(place));
}

Routine Drop::Fly(Vec2 from) {
  co_await Seconds(lies);
  // A random middle point bends the curve, so that drops from one place fly different ways.
  const Vec2 middle = from + Vec2{Chance().Float(-3, 3), Chance().Float(-1, 2)};
  for (float time = 0; time < flies; time += GetWorld().time.frame) {
    // The goal is asked for each frame, so the flight still ends at the counter if the icon or the
    // camera moves.
    Owner().SetWorldPosition(Function::GetBezier(from, middle, battle_->GoldPlace(), time / flies));
    co_await NextFrame();
  }
  battle_->EarnGold(5);
  battle_->drops.Return(*this);
}

// ---- monsters ----

void Walker::Initialize() {
  Collider& body = *Owner().Get<Collider>();
  // The wall stops the walker and starts its strikes. Strike only triggers the clip; the damage
  // comes from the clip's "Hit" event below, so the wall suffers when the blow is seen to land.
  Listen(body.entered, [this](Collider& other) {
    if (other.layer != "Wall") return;
    Owner().Get<Body>()->velocity = {};
    Owner().Get<Animator>()->SetNumber("State", 3);
    Start(Strike());
  });
  Listen(Owner().Get<Animator>()->event, [this](const ClipEvent& event) {
    if (event.name == "Hit" && battle_) battle_->Hit(damage);
  });
}

// Sets again what an earlier life may have changed: health, speed, animation state and collider.
void Walker::Generate(BattleScene& battle, Vec2 place) {
  battle_ = &battle;
  left_ = health;
  Owner().SetWorldPosition(place);
  Owner().Get<Body>()->velocity = {0, -speed};
  Owner().Get<Animator>()->SetNumber("State", 1);
  Owner().Get<Collider>()->SetEnabled(true);
}

Routine Walker::Strike() {
  for (;;) {
    Owner().Get<Animator>()->SetTrigger("Attack");
    co_await Seconds(delay);
  }
}

// The check comes first, so a second shot cannot kill the same walker twice. The killing blow
// shows its number too, with the fraction cut off: 19.6 appears as 19. Die hands the walker back
// to its pool, so nothing may use it after that.
void Walker::Hurt(float amount) {
  if (!IsAlive()) return;
  left_ -= amount;
  // The pool is passed twice: first to draw from, then as the argument that the number keeps for
  // its return.
  battle_->Generate(battle_->numbers, "number", battle_->numbers, Owner().WorldPosition() + Vec2{0, 1}, int(amount));
  if (left_ <= 0) return Die();
  Start(Flash());
}

// White falls by 6 a second from 0.8, so a flash lasts about 0.13 seconds. The last line removes
// any rest.
Routine Walker::Flash() {
  Figure& figure = *Owner().Get<Figure>();
  for (float white = 0.8f; white > 0; white -= GetWorld().time.frame * 6) {
    figure.flash = white;
    co_await NextFrame();
  }
  figure.flash = 0;
}

void Walker::Die() {
  // Death can cut a flash short; without this the walker could come back from the pool still
  // white.
  Owner().Get<Figure>()->flash = 0;
  battle_->Kill(*this);
}

// ---- shots ----

void Shot::Initialize() {
  Listen(Owner().Get<Collider>()->entered, [this](Collider& other) {
    Walker* walker = other.Owner().Get<Walker>();
    if (!walker) return;
    // Each hit varies by a tenth either way: damage 20 at strength 3 gives 54 to 66.
    walker->Hurt(damage * strength_ * Chance().Float(0.9f, 1.1f));
    if (!piercing) battle_->shots.Return(*this);
  });
}

// Aims once, at the place where the target stands now. The shot flies straight and does not follow
// it.
void Shot::Generate(BattleScene& battle, Vec2 from, Vec2 target, float strength) {
  battle_ = &battle;
  strength_ = strength;
  Owner().SetWorldPosition(from);
  Owner().SetRotation(AngleOf(target - from));
  Owner().Get<Body>()->velocity = (target - from).Normalized() * speed;
  Start(Expire());
}

Routine Shot::Expire() {
  // Ends shots that hit nothing, and piercing ones, which no monster stops. With the default
  // values a shot gets 14 * 1.5 = 21 units far.
  co_await Seconds(life);
  battle_->shots.Return(*this);
}

// ---- heroes ----

void Shooter::Created() {
  // A random first wait keeps heroes with the same delay from striking in step.
  wait_ = Chance().Float(0, delay);
  // Frame starts the clip, and its "Hit" event looses the shot. The target is looked up anew here,
  // because the monster that Frame saw may have died since; with none left, no shot is made.
  Listen(Owner().Get<Animator>()->event, [this](const ClipEvent& event) {
    if (event.name != "Hit") return;
    BattleScene& battle = *Owner().GetInParents<BattleScene>();
    const Vec2 from = Owner().WorldMatrix().Point(muzzle);
    if (const Walker* walker = battle.Nearest(from))
      battle.Generate(battle.shots, shot, battle, from, walker->Owner().WorldPosition() + Vec2{0, 0.5f}, strength);
  });
}

void Shooter::Frame(float seconds) {
  wait_ -= seconds;
  if (wait_ > 0 || !Owner().GetInParents<BattleScene>()->Nearest(Owner().WorldPosition())) return;
  // Adding to wait_ keeps the rhythm: -0.02 with a delay of 1 gives 0.98. While no monster is in
  // sight wait_ keeps falling, and the limit stops missed strikes from piling up: -5 gives 0, not
  // -4.
  wait_ = std::max(wait_ + delay, 0.f);
  Owner().Get<Animator>()->SetTrigger("Attack");
}

// ---- the scene ----

void BattleScene::Created() {
  for (Pool* pool : std::initializer_list<Pool*>{&walkers, &shots, &drops, &numbers}) pool->SetParent(*field);
  health_ = wall;
  // Stops at the shorter list, so a hero without a place is left out, and so is a place without an
  // entry in heroes.
  for (size_t i = 0; i < heroes.size() && i < places.size(); ++i) {
    Object& place = ::Make("samples/hollow", *board);
    place.SetPosition(places[i]);
    if (heroes[i].hero.empty()) continue;
    Object& hero = ::Make("samples/" + heroes[i].hero, *board);
    hero.SetPosition(places[i]);
    hero.SetDepth(places[i].y);
    for (int star = 0; star < 3; ++star)
      if (Object* shown = hero.Find("Star" + std::to_string(star + 1))) {
        shown->SetActive(star < heroes[i].stars);
        // Centres the stars that are shown: two stand at -0.17 and 0.17, three at -0.34, 0 and
        // 0.34.
        shown->SetPosition({(star - (heroes[i].stars - 1) * 0.5f) * 0.34f, shown->Position().y});
      }
    if (Shooter* shooter = hero.Get<Shooter>()) shooter->strength *= float(heroes[i].stars);
  }
  // A button that the template does not have is skipped.
  const auto press = [this](std::string_view name, auto action) {
    if (Button* button = Owner().Find<Button>(name)) Listen(button->clicked, action);
  };
  press("Pause", [this] { Pause(true); });
  press("Break/Close", [this] { Pause(false); });
  press("Resume", [this] { Pause(false); });
  press("Speed", [this] {
    scale_ = scale_ == 1 ? 2 : 1;
    speed->SetText(scale_ == 1 ? "x1" : "x2");
    SetTime();
  });
  // Gives the answer that LevelUp waits for.
  for (int card = 1; card <= 3; ++card) press("Card" + std::to_string(card), [this, card] { card_(card); });
  for (const Wave& wave : waves) {
    // Counted before the wave starts, so the label shows all the monsters still to come from the
    // beginning.
    waiting_ += wave.count;
    Start(Spawn(wave));
  }
  Refresh();
}

// Takes the wave by value, because the routine goes on after the loop that started it has ended.
Routine BattleScene::Spawn(Wave wave) {
  co_await Seconds(wave.time);
  for (int i = 0; i < wave.count; ++i) {
    const Vec2 place{Chance().Float(spawn.min.x, spawn.max.x), Chance().Float(spawn.min.y, spawn.max.y)};
    if (Walker* walker = Generate(walkers, wave.monster, *this, place)) alive_.push_back(walker);
    // Counts down even when no walker was made, so the number left can still reach zero.
    --waiting_;
    if (wave.interval > 0) co_await Seconds(wave.interval);
  }
}

// Compares squared distances, which gives the same order without a root. Null means that no living
// monster is in sight, and shooters then hold their fire.
Walker* BattleScene::Nearest(Vec2 place) const {
  Walker* nearest = nullptr;
  float least = 0;
  for (const Handle<Walker>& walker : alive_) {
    const Vec2 at = walker->Owner().WorldPosition();
    if (at.y > 7 || !walker->IsAlive()) continue;  // still out of sight
    const float distance = (at - place).SquaredLength();
    if (!nearest || distance < least) nearest = walker.Get(), least = distance;
  }
  return nearest;
}

void BattleScene::Hit(float damage) { health_ = std::max(0.f, health_ - damage); }

// Everything needed from the walker, such as its place, figure and gold, is read before it goes
// back to its pool.
void BattleScene::Kill(Walker& walker) {
  std::erase(alive_, Handle<Walker>(walker));
  experience_ += walker.experience;
  const std::string& figure = walker.Owner().Get<Figure>()->figure;
  const auto row = std::find_if(fallen_.begin(), fallen_.end(), [&](auto& entry) { return entry.first == figure; });
  row == fallen_.end() ? void(fallen_.emplace_back(figure, 1)) : void(++row->second);
  const Vec2 place = walker.Owner().WorldPosition();
  // One drop for each started five of gold: 12 makes three drops, at 0, 5 and 10.
  for (int gold = 0; gold < walker.gold; gold += 5) Generate(drops, "drop", *this, place + Chance().InCircle(0.5f));
  walkers.Return(walker);
  // While the cards are open no second level-up starts; the experience stays and counts at a later
  // kill. What is left over is kept too: 14 of 12 leaves 2.
  if (experience_ < levelExperience || choice->IsActive()) return;
  experience_ -= levelExperience;
  ++level_;
  Start(LevelUp());
}

Routine BattleScene::LevelUp() {
  // A fresh answer, so that a card pressed earlier does not close this choice.
  card_ = {};
  Open(*choice);
  co_await card_;
  choice->SetActive(false);
  SetTime();
}

// A popup grows in each time.
void BattleScene::Open(Object& popup) {
  popup.SetActive(true);
  for (Tween* tween : popup.All<Tween>()) tween->Stop(), tween->Play();
  SetTime();
}

void BattleScene::Pause(bool paused) {
  // Goes through SetTime instead of setting the speed itself, since the card choice may still be
  // open.
  if (!paused) return pause->SetActive(false), SetTime();
  Open(*pause);
  fallen->Show(int(fallen_.size()), [this](Object& row, int index) {
    const auto& [figure, count] = fallen_[index];
    if (Figure* monster = row.Find<Figure>("Monster")) monster->SetFigure(figure);
    if (Label* text = row.Find<Label>("Text")) text->SetText(FormatText("x {0}", count));
  });
}

// Works out the speed from both popups, so closing one while the other is open does not start the
// battle again. Call it after each change to a popup or to scale_.
void BattleScene::SetTime() { GetWorld().time.scale = choice->IsActive() || pause->IsActive() ? 0 : scale_; }

void BattleScene::EarnGold(int gold) { gold_ += gold; }

// Turns the icon's place on the screen into a place in the world, where the drops fly. Without an
// icon it is the origin.
Vec2 BattleScene::GoldPlace() const {
  const Box* icon = gold->Owner().Find<Box>("Icon");
  return icon ? Camera::All(GetWorld()).front()->ScreenToWorld(icon->ToScreen({})) : Vec2();
}

void BattleScene::Frame(float passed) {
  time_ += passed;
  Refresh();
}

void BattleScene::Refresh() {
  // Rounds up, so 0.4 seconds left still shows 00:01, and stops at zero when the time has run out.
  const int rest = std::max(0, int(std::ceil(seconds - time_)));
  clock->SetText(FormatText("{0:D2}:{1:D2}", rest / 60, rest % 60));
  left->SetText(std::to_string(waiting_ + int(alive_.size())));
  wallText->SetText(FormatText("{0} / {1}", int(std::ceil(health_)), int(wall)));
  // Closes part of the gap to the real value each frame: at 0.05 seconds it is 40 percent, so from
  // 1 towards 0.5 the bar goes to 0.8. The limit of 1 keeps a long frame from overshooting.
  shownWall_ += (health_ / wall - shownWall_) * std::min(1.f, GetWorld().time.realFrame * 8);
  wallFill->amount = shownWall_;
  levelText->SetText(FormatText("Lv {0}", level_));
  levelFill->amount = float(experience_) / float(levelExperience);
  gold->SetText(std::to_string(gold_));
}
}  // namespace

SAMPLE(SmallBattle) {
  world.Root().Add<TableDataManager>().Load({});
  ConnectTexts();
  Make("samples/battle", world.Root());
}
