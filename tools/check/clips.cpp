#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "battle/actors/unit.h"
#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/base/spelling.h"
#include "engine/draw/art.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/world/world.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/monster_type.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"

namespace {
// A figure that plays clips and counts its "Hit" and "Burst" events.
struct TestFigure {
  World world;
  std::string name;
  Animator* animator;
  int hits = 0, bursts = 0;
  Subscription eventSubscription;
  TestFigure(std::string_view figureName, const std::string& map) : name(figureName) {
    world.Root().Add<Figure>([&](Figure& f) { f.art = "figure/" + name; });
    animator = &world.Root().Add<Animator>([&](Animator& a) { a.clipSet = map; });
    eventSubscription = animator->event.Listen([this](const ClipEvent& event) {
      hits += event.name == "Hit";
      bursts += event.name == "Burst";
    });
  }
  void Expect(bool isTrue, std::string_view error) {
    if (!isTrue) LogError("{} {}", name, error);
  }
};

// A hero of step 3 attacks every 0.2 seconds. An attack that is interrupted before its "Hit" event would do no damage.
// The time of the event is the same for all figures, so one hero tests the clips of all.
void CheckGesture(const std::string& map) {
  TestFigure figure("Knight", map);
  figure.animator->SetIntParameter("State", int(UnitState::Attack));
  for (int attacks = 1; attacks <= 4; ++attacks) {
    figure.animator->SetTrigger("Attack");
    figure.world.PlayFor(0.1);
    figure.Expect(figure.hits == attacks, "doesn't hit within 0.1 seconds of each attack");
    if (attacks % 2) figure.animator->SetTrigger("Hit");
    figure.world.PlayFor(0.1);
  }
  figure.world.PlayFor(1);
  figure.Expect(figure.animator->GetStateName() == "Idle", "doesn't return to Idle after an attack");
}

// A battle removes a monster when its "Dead" state has been played to the end.
void CheckMonster(std::string_view name, const std::string& map) {
  TestFigure figure(name, map);
  // Without a state for UnitState::Move, the monster would glide to the wall. Without a state for UnitState::Attack, it
  // would walk on the spot at the wall.
  for (const auto& [unitState, clipState] : {std::pair{UnitState::Move, "Move"}, {UnitState::Attack, "Idle"}}) {
    figure.animator->SetIntParameter("State", int(unitState));
    figure.world.PlayFor(0.1);
    figure.Expect(figure.animator->GetStateName() == clipState,
                  fmt::format("needs a state \"{}\" with \"stateNumber\": {}", clipState, int(unitState)));
  }
  figure.animator->SetTrigger("Attack");
  figure.world.PlayFor(0.6);
  figure.Expect(figure.hits == 1 && figure.animator->GetStateName() == "Idle",
                "doesn't hit exactly once within 0.6 seconds");
  figure.animator->PlayState("Dead");
  figure.world.PlayFor(1);
  figure.Expect(figure.animator->GetStateName() == "Dead" && figure.animator->StateProgress() >= 1,
                "doesn't die within a second");
  figure.Expect(figure.bursts == 1, "doesn't send one Burst event when it dies, which hides a boss in a flash");
}

// Reports tracks that move a layer that no figure has. Layers of figures aren't objects, so nothing else notices this.
void CheckLayers() {
  std::set<std::string, std::less<>> layers;
  for (const std::string& name : GetArtNames())
    if (const auto figure = name.starts_with("figure/") ? ComposeFigure(name) : std::nullopt)
      for (const ArtFigure::Layer& layer : figure->layers) layers.insert(layer.name);
  for (const std::string& name : FindAssetNames("clips/figure"))
    ForEachNode("clips/figure/" + name, [&](const DataNode& node) {
      if (node.key == "part" && !layers.contains(node.text))
        node.ReportError(fmt::format("no figure has the layer \"{}\"{}", node.text,
                                     GetSuggestionText(node.text, {layers.begin(), layers.end()})));
    });
}
}  // namespace

void CheckClipNames() {
  std::vector<std::string> clips;
  for (const std::string& name : FindAssetNames("clips")) {
    clips.push_back(name);
    const auto file = DataFile::Load(GetAssetPath("clips/" + name));
    const DataNode* set = file && file->Root() ? file->Root()->Find("clips") : nullptr;
    if (!set) continue;
    for (const DataNode& clip : *set) clips.push_back(fmt::format("{}#{}", name, clip.key));
  }
  for (const std::string& name : FindAssetNames("clips"))
    ForEachNode("clips/" + name, [&](const DataNode& node) {
      const bool isClipName = node.key == "clip" || node.key == "nestedClip";
      if (!isClipName || node.text.empty()) return;
      const std::string clip = (node.text[0] == '#' ? name : "") + std::string(node.text);
      if (std::ranges::find(clips, clip) == clips.end())
        node.ReportError(
            fmt::format("there is no clip \"{}\"{}", clip, GetSuggestionText(clip, {clips.begin(), clips.end()})));
    });
}

void CheckClips() {
  CheckLayers();
  for (const std::string& name : FindAssetNames("clips")) {
    const ErrorLocation location(GetAssetPath("clips/" + name), 1);
    Clip::Load(name);
    ForEachNode("clips/" + name, [](const DataNode& node) {
      if (node.key == "tracks")
        for (const DataNode& track : node)
          if (!track.Find("property") && !track.Find("nestedClip"))
            track.ReportError("\"property\" is missing: it says what the track changes");
      if (node.key == "pictureNames")
        for (const DataNode& picture : node)
          if (!picture.text.empty() && !FindArt(picture.text))
            picture.ReportError(fmt::format("there is no picture \"{}\"", picture.text));
    });
  }
  std::set<std::string> gestures;
  for (const std::string& hero : FindAssetNames("templates/heroes"))
    ForEachNode("templates/heroes/" + hero, [&](const DataNode& node) {
      if (node.key == "clipSet") gestures.emplace(node.text);
    });
  for (const std::string& gesture : gestures) {
    const ErrorLocation location(GetAssetPath("clips/" + gesture), 1);
    CheckGesture(gesture);
  }
  const std::string miner = "figure/miner";
  for (const auto& monster : NamesOf(MonsterType{}).Entries()) {
    const std::string figure = fmt::format("figure/{}", monster.name);
    if (monster.value <= 0 || !ComposeFigure(figure)) continue;  // missing pictures are reported by CheckPictures
    const bool isMiner = monster.name.find("MineWorker") != std::string_view::npos;
    const std::string& map = isMiner ? miner : FindClipSetName(figure);
    const ErrorLocation location(GetAssetPath(fmt::format("clips/{}", map)), 1);
    CheckMonster(monster.name, map);
  }
  // A monster whose recipe has no clips of its own would silently move like any other monster.
  ForEachNode("art/figure/monsters", [](const DataNode& node) {
    const std::string clips = fmt::format("figure/{}", node.key);
    if (node.key.starts_with("monster-") && FindClipSetName(clips) != clips)
      node.ReportError(fmt::format("its clips are missing: clips/{}.json", clips));
  });
}
