/*
 * Makes picture names by joining a folder with the name of an id, and dresses widgets for player
 * profiles. The functions share three sets of data that are kept while the game runs: the names of
 * the existing art, the missing names that were already reported, and the name styles read from a
 * file. Lookups in the tables first check that the table is there, and otherwise give a default
 * look. The profile functions can be called repeatedly on the same widget with different ids,
 * because they remove or reuse the animated figure or label style of an earlier call.
 */
#include "media/sprite_manager.h"

#include <algorithm>
#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/base/ranges.h"
#include "engine/draw/picture.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/widgets/figure_image.h"
#include "foundation/ids/currency_kinds.h"
#include "tables/character.h"
#include "tables/palette.h"
#include "tables/profile.h"

COMPONENT(SpriteManager)

namespace {
// Compares in lower case, so "icon/gold" finds "icon/Gold".
bool HasPicture(const std::string& name) {
  const auto toLower = [](std::string text) {
    // The parameter is an unsigned char because std::tolower is undefined for negative values,
    // which a plain char can have.
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    return text;
  };
  // Filled at the first call and kept from then on. Art names that are added later are not
  // noticed.
  static const std::set<std::string> existingPictures = [&] {
    std::set<std::string> lowerCaseNames;
    for (const std::string& artName : GetArtNames()) lowerCaseNames.insert(toLower(artName));
    return lowerCaseNames;
  }();
  return existingPictures.contains(toLower(name));
}

// Returns `name` if that picture exists. Otherwise logs a warning once, and returns `defaultName`.
std::string GetPictureOrDefault(const std::string& name, const std::string& defaultName) {
  // `defaultName` itself is not checked, so callers must pass a picture that exists.
  if (HasPicture(name)) return name;
  static std::set<std::string> reportedNames;
  const bool isFirstReport = reportedNames.insert(name).second;
  if (isFirstReport) LogWarning("there is no picture {}, so {} is shown", name, defaultName);
  return defaultName;
}

// Returns the hero of a profile picture, such as "Hero_10001". Returns None if the picture shows no hero.
CharacterType GetProfileHero(const std::string& profileId) {
  // The text after the five characters of "Hero_" must equal the whole decimal number of a hero.
  // "Hero_10001" matches the value 10001, but "Hero_010001" and "Hero_10001x" give None.
  if (!profileId.starts_with("Hero_")) return CharacterType::None;
  for (const EnumNames::Entry& hero : NamesOf(CharacterType{}).Entries())
    if (profileId.compare(5, std::string::npos, std::to_string(hero.value)) == 0) return CharacterType(hero.value);
  return CharacterType::None;
}

// Returns false if the character table isn't loaded or has no row for the hero, so such a profile
// gets the still picture.
bool IsLegendHero(CharacterType hero) {
  const CharacterData* row =
      Table_Character::Instance() ? Table_Character::Instance()->GetCharacterData(hero) : nullptr;
  return row && row->Tier == Tier::Legend;
}
}  // namespace

// ---- pictures ----

std::string SpriteManager::GetSprite(CurrencyType currencyType) {
  return GetPictureOrDefault("icon/" + Name(currencyType), "icon/ETC");
}

std::string SpriteManager::GetTypeSprite(AttributeType type) {
  return type == AttributeType::None ? "" : "icon/Type_" + Name(type);
}

std::string SpriteManager::GetDebuffSprite(DebuffType type) {
  return type == DebuffType::None ? "" : "icon/Debuff_" + Name(type);
}

std::string SpriteManager::GetRankTrophyIcon(int rank) {
  // Ranks outside 1 to 3, including 0 and negative ones, share trophy 4.
  return "icon/Trophy_" + std::to_string(rank >= 1 && rank <= 3 ? rank : 4);
}

std::string SpriteManager::GetCharacterSprite(CharacterType characterType, int step) {
  // Callers rely on "" for None: it means that there is no picture to show.
  if (characterType == CharacterType::None) return "";
  const std::string firstStepPicture = "figure/" + Name(characterType);
  if (step == int(HeroCrop::Head)) return firstStepPicture + "#portrait";
  const std::string higherStepPicture = firstStepPicture + "_" + std::to_string(step);
  // The numbers of HeroCrop are negative, so `step > 1` sends them to the picture of step 1. A
  // missing picture of a higher step also falls back to step 1, without a warning.
  return step > 1 && HasPicture(higherStepPicture) ? higherStepPicture : firstStepPicture;
}

std::string SpriteManager::GetPortraitSprite(MonsterType monsterType, CurrencyType selectedStone) {
  std::string figureName = "figure/" + Name(monsterType);
  // The suffix "#portrait" is added after this choice, because the art is looked up by the plain
  // figure name. If the picture for the element is missing, the common picture of the dungeon
  // monster is used.
  if (monsterType == MonsterType::Dungeon_Stone && Function::IsStone(selectedStone))
    figureName = GetPictureOrDefault(figureName + "_" + Name(Function::GetStoneType(selectedStone)), figureName);
  return figureName + "#portrait";
}

std::string SpriteManager::GetCustomerSprite(int customerID) { return "figure/Visitor_" + std::to_string(customerID); }

// ---- profiles ----

void SpriteManager::GetProfileSprite(const std::string& profileId, Image& imageToChange) {
  static const std::string figureName = "ProfileFigure", defaultPicture = "icon/Profile_Default";
  const CharacterType hero = GetProfileHero(profileId);
  const bool isAnimated = IsLegendHero(hero);
  // Stays empty for heroes who aren't legends. An existing figure with other art then differs from
  // it and is destroyed below, so a reused image doesn't keep the figure of the previous player.
  const std::string figureFile = isAnimated ? GetCharacterSprite(hero) : "";
  Object* animatedFigure = imageToChange.Owner().Find(figureName);
  if (animatedFigure && animatedFigure->Get<FigureImage>()->art != figureFile)
    animatedFigure->Destroy(), animatedFigure = nullptr;
  // If the right figure is already there, it is kept, and its animation isn't set up again.
  if (isAnimated && !animatedFigure) {
    // Enlarges the figure, so that its head fills the whole picture.
    Object& newFigure = imageToChange.Owner().AddChild(figureName);
    newFigure.Add<Box>([](Box& box) { box.anchor = {{-0.158f, -0.46f}, {1.158f, 1.145f}}; });
    newFigure.Add<FigureImage>([&](FigureImage& image) { image.art = figureFile; });
    newFigure.Add<Animator>([](Animator& animator) { animator.clipSet = "figure/hero"; });
    imageToChange.GetBox().clipsChildren = true;
    imageToChange.GetBox().MarkLayoutDirty();
  }
  // The still picture is hidden behind an animated figure, but it is set below all the same.
  imageToChange.SetEnabled(!isAnimated);

  if (hero != CharacterType::None) return imageToChange.SetPicture(GetCharacterSprite(hero, int(HeroCrop::Head)));
  const std::string iconName = Table_Profile::Instance() ? Table_Profile::Instance()->GetProfileVaule(profileId) : "";
  imageToChange.SetPicture(iconName.empty() ? defaultPicture : GetPictureOrDefault("icon/" + iconName, defaultPicture));
}

void SpriteManager::GetProfileFrame(const std::string& frameId, Image& imageToChange) {
  const TableProfileDecorateData* row = frameId.starts_with("Frame_") && Table_Profile::Instance()
                                            ? Table_Profile::Instance()->GetTableProfileFrameData(frameId)
                                            : nullptr;
  // The row's ProfileID names the picture, not `frameId`.
  const std::string pictureName = row ? "icon/" + row->ProfileID : "";
  const bool hasFrame = row && HasPicture(pictureName);
  imageToChange.SetEnabled(hasFrame);
  if (hasFrame) imageToChange.SetPicture(pictureName);
}

Color SpriteManager::GetProfileSpriteBGColor(const std::string& profileId) {
  const Table_Character* heroes = Table_Character::Instance();
  // Profiles without a row in the character table, such as those that show no hero, get a fixed
  // beige.
  const CharacterData* row = heroes ? heroes->GetCharacterData(GetProfileHero(profileId)) : nullptr;
  return row ? TierColor(row->Tier) : Color{0xea, 0xd7, 0xae, 255};
}

namespace {
struct NameStyle {
  Color color, outlineColor{0x3b, 0x2a, 0x20, 255};
  float outline = 6;
  FIELDS(color, outlineColor, outline)
};
RANGES(NameStyle, {"outline", 0, 30})

// Gives a label the style of a name effect. If `effect` is null, restores the normal style of the label.
class NameEffect : public Component {
 public:
  void Show(Label& label, const NameStyle* effect) {
    // Saves the style only while no effect is shown. If effect B follows effect A directly, the
    // label's style is that of A, and saving it would make A the normal style.
    if (!hasEffect_) normalStyle_ = label.style;
    hasEffect_ = effect;
    TextStyle style = normalStyle_;
    if (effect) {
      style.color = effect->color, style.outlineColor = effect->outlineColor;
      // With the default outline of 6, the size decides from about 53 upwards: size 40 gives 4.6,
      // so 6 is used, while size 100 gives 11.5.
      style.outline = std::max(effect->outline, style.size * 0.115f);  // large letters need a wider outline
    }
    label.SetStyle(style);
  }

 private:
  TextStyle normalStyle_;
  bool hasEffect_ = false;
};
COMPONENT(NameEffect)
}  // namespace

void SpriteManager::GetNameEffect(const std::string& nameEffectId, Label& labelToChange) {
  static const std::map<std::string, NameStyle> styles = [] {
    std::map<std::string, NameStyle> loadedStyles;
    // If the file can't be loaded, the map stays empty, and each id then counts as unknown.
    if (const auto file = DataFile::Load(AssetPath("name-effects.json")); file && file->Root())
      Read(loadedStyles, *file->Root());
    return loadedStyles;
  }();
  const auto style = styles.find(nameEffectId);
  NameEffect* effect = labelToChange.Owner().Get<NameEffect>();
  // A label that never had an effect needs no restoring, so it doesn't get a NameEffect component.
  if (!effect && style == styles.end()) return;
  if (!effect) effect = &labelToChange.Owner().Add<NameEffect>();
  effect->Show(labelToChange, style == styles.end() ? nullptr : &style->second);
}

// ---- colors ----

Color SpriteManager::GetCurrencyColor(bool balance) {
  return balance ? Color{0x3b, 0x2a, 0x20, 255} : Color{0xb4, 0x2a, 0x16, 255};
}
Color SpriteManager::GetTierColor(Tier tier) { return TierColor(tier); }
Color SpriteManager::GetTypeColor(AttributeType type) { return ElementColor(type); }
