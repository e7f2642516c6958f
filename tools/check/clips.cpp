#include <fmt/format.h>

#include <algorithm>
#include <set>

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
#include "tools/check/check.h"
#include "tools/check/places.h"

namespace {
// A figure that plays a map of clips, and counts its hits and bursts.
struct Actor {
  World world;
  std::string name;
  Animator* animator;
  int hits = 0, bursts = 0;
  Subscription heard;
  Actor(std::string_view who, const std::string& map) : name(who) {
    world.Root().Add<Figure>([&](Figure& f) { f.figure = "figure/" + name; });
    animator = &world.Root().Add<Animator>([&](Animator& a) { a.map = map; });
    heard = animator->event.Listen([this](const ClipEvent& event) {
      hits += event.name == "Hit";
      bursts += event.name == "Burst";
    });
  }
  void Expect(bool isSo, std::string_view fault) {
    if (!isSo) LogError("{} {}", name, fault);
  }
};

// A hero of step 3 strikes every 0.2 seconds. A strike that is cut short before its hit would do no damage.
// When it hits is the same for every figure, so one hero tries all gestures.
void CheckGesture(const std::string& map) {
  Actor actor("Knight", map);
  for (int strikes = 1; strikes <= 4; ++strikes) {
    actor.animator->SetTrigger("Attack");
    actor.world.Step(0.1);
    actor.Expect(actor.hits == strikes, "doesn't hit within 0.1 seconds of each strike");
    if (strikes % 2) actor.animator->SetTrigger("Hit");
    actor.world.Step(0.1);
  }
  actor.world.Step(1);
  actor.Expect(actor.animator->State() == "Idle", "doesn't come to rest after a strike");
}

// A battle takes a monster back when its death has been played to the end.
void CheckMonster(std::string_view name, const std::string& map) {
  Actor actor(name, map);
  actor.animator->SetTrigger("Attack");
  actor.world.Step(0.6);
  actor.Expect(actor.hits == 1 && actor.animator->State() == "Idle", "doesn't strike once within 0.6 seconds");
  actor.animator->PlayState("Dead");
  actor.world.Step(1);
  actor.Expect(actor.animator->State() == "Dead" && actor.animator->StateProgress() >= 1,
               "doesn't die within a second");
  actor.Expect(actor.bursts == 1, "doesn't burst once when it dies, where light hides a boss who goes");
}

// Layers of figures are no objects: one that no figure has would stand still.
void CheckLayers() {
  std::set<std::string, std::less<>> layers;
  for (const std::string& name : ArtNames())
    if (const auto figure = name.starts_with("figure/") ? FindFigure(name) : std::nullopt)
      for (const ArtFigure::Layer& layer : figure->layers) layers.insert(layer.name);
  for (const std::string& name : AssetNames("clips/figure"))
    EachNode("clips/figure/" + name, [&](const DataNode& node) {
      if (node.key == "part" && !layers.contains(node.text))
        node.ReportError(fmt::format("no figure has the layer \"{}\"{}", node.text,
                                     DidYouMean(node.text, {layers.begin(), layers.end()})));
    });
}
}  // namespace

void CheckClipNames() {
  std::vector<std::string> clips;
  for (const std::string& name : AssetNames("clips")) {
    clips.push_back(name);
    const auto file = DataFile::Load(PathOf("clips/" + name));
    const DataNode* set = file && file->Root() ? file->Root()->Find("clips") : nullptr;
    if (!set) continue;
    for (const DataNode& clip : *set) clips.push_back(fmt::format("{}#{}", name, clip.key));
  }
  for (const std::string& name : AssetNames("clips"))
    EachNode("clips/" + name, [&](const DataNode& node) {
      if (node.key != "clip" || node.text.empty()) return;
      const std::string clip = (node.text[0] == '#' ? name : "") + std::string(node.text);
      if (std::ranges::find(clips, clip) == clips.end())
        node.ReportError(
            fmt::format("there is no clip \"{}\"{}", clip, DidYouMean(clip, {clips.begin(), clips.end()})));
    });
}

void CheckClips() {
  CheckLayers();
  for (const std::string& name : AssetNames("clips")) {
    const Place place(PathOf("clips/" + name), 1);
    Clip::Load(name);
    EachNode("clips/" + name, [](const DataNode& node) {
      if (node.key == "tracks")
        for (const DataNode& track : node)
          if (!track.Find("property") && !track.Find("clip"))
            track.ReportError("\"property\" is missing: what does it move?");
      if (node.key == "names")
        for (const DataNode& picture : node)
          if (!picture.text.empty() && !picture.text.starts_with("emoji/") && !FindArt(picture.text))
            picture.ReportError(fmt::format("there is no picture \"{}\"", picture.text));
    });
  }
  std::set<std::string> gestures;
  for (const std::string& hero : AssetNames("templates/heroes"))
    EachNode("templates/heroes/" + hero, [&](const DataNode& node) {
      if (node.key == "map") gestures.emplace(node.text);
    });
  for (const std::string& gesture : gestures) {
    const Place place(PathOf("clips/" + gesture), 1);
    CheckGesture(gesture);
  }
  const std::string miner = "figure/miner";
  for (const auto& monster : NamesOf(MonsterType{}).Entries()) {
    const std::string figure = fmt::format("figure/{}", monster.name);
    if (monster.value <= 0 || !FindFigure(figure)) continue;  // missing pictures are told with the others
    const bool isMiner = monster.name.find("MineWorker") != std::string_view::npos;
    const std::string& map = isMiner ? miner : FindFigureClips(figure);
    const Place place(PathOf(fmt::format("clips/{}", map)), 1);
    CheckMonster(monster.name, map);
  }
  // Whoever uses a way to move that has no clips would silently move like any other monster.
  EachNode("art/figure/monsters", [](const DataNode& node) {
    const std::string clips = fmt::format("figure/{}", node.key);
    if (node.key.starts_with("monster-") && FindFigureClips(clips) != clips)
      node.ReportError(fmt::format("its clips are missing: clips/{}.json", clips));
  });
}
