// The pictures that SpriteManager returns for heroes, items and profiles.
#include <gtest/gtest.h>

#include "engine/draw/picture.h"
#include "engine/view/widgets/figure_image.h"
#include "media/sprite_manager.h"
#include "playerdata/game.h"
#include "tables/character.h"
#include "tables/profile.h"
#include "tables/skill.h"

namespace {
// Checks the pictures that SpriteManager chooses, first by name and then on real widgets. The
// first test walks through the entries of the enums and looks up the art, so a new hero or monster
// without a picture fails here. The Profile fixture fills small tables and passes the same Image
// to several calls in a row. So the calls must also undo what the previous one left on the widget.
TEST(Sprites, ExistForAllHeroesMonstersAndSkills) {
  const auto expectPicture = [](const std::string& name) { EXPECT_TRUE(FindArt(name)) << name; };
  for (const auto& [name, value] : NamesOf(CharacterType{}).Entries()) {
    if (value <= 0) continue;
    for (int step = 1; step <= maxStep; ++step)
      expectPicture(SpriteManager::GetCharacterSprite(CharacterType(value), step));
    // The crops go through the same parameter as the steps, as numbers.
    for (const HeroCrop crop : enumValues<HeroCrop>)
      expectPicture(SpriteManager::GetCharacterSprite(CharacterType(value), int(crop)));
  }
  for (const auto& [name, value] : NamesOf(MonsterType{}).Entries())
    if (value > 0) expectPicture(SpriteManager::GetPortraitSprite(MonsterType(value), CurrencyType::HeroStone_Fire));
  for (const auto& [name, value] : NamesOf(DebuffType{}).Entries())
    if (value > 0) expectPicture(SpriteManager::GetDebuffSprite(DebuffType(value)));
  for (const auto& [name, value] : NamesOf(PassiveSkillType{}).Entries())
    if (value >= 0) expectPicture(SpriteManager::GetSkillSprite(PassiveSkillType(value)));
  expectPicture(SpriteManager::GetSprite(CurrencyType::Food_1001));
  expectPicture(SpriteManager::GetSprite(CurrencyType::AdsCooltime));
  // A value without a picture of its own gets the general icon, while a missing hero gets an empty
  // name.
  EXPECT_EQ(SpriteManager::GetSprite(CurrencyType::Food_End), "icon/ETC");
  EXPECT_EQ(SpriteManager::GetCharacterSprite(CharacterType::None), "");
  EXPECT_EQ(SpriteManager::GetRankTrophyIcon(3), "icon/Trophy_3");
  // Ranks without their own trophy share the fourth one, including 0.
  for (int rank : {0, 4, 57}) EXPECT_EQ(SpriteManager::GetRankTrophyIcon(rank), "icon/Trophy_4");
}

struct Profile : testing::Test {
  Profile() {
    // Knight has no tier here and Rose is a legend. This difference decides between a picture and
    // an animated figure.
    game.FillTable<Table_Character>(
        R"({"CharacterData": [{"CharacterType": "Knight"}, {"CharacterType": "Rose", "Tier": "Legend"}]})");
    game.FillTable<Table_Profile>(R"({"ProfileData": [{"ProfileID": "Default_0001", "Value": "Profile_Default"}],
                                 "Frame": [{"ProfileID": "Frame_1", "Index": 1}]})");
    game.Start();
    object = &game.world->Root().AddChild("Screen");
    object->Add<Canvas>();
    // From here on `object` is the picture's own object, where the tests look for figures, and no
    // longer the screen.
    object = &object->AddChild("Picture");
    picture = &object->Add<Image>();
  }
  GameFixture game;
  Object* object;
  Image* picture;
};

TEST_F(Profile, ShowsLegendsAsAnimatedFiguresAndOthersAsPictures) {
  SpriteManager::GetProfileSprite("Hero_13003", *picture);
  ASSERT_EQ(object->GetAllInTree<FigureImage>().size(), 1u);
  const FigureImage* rose = object->GetAllInTree<FigureImage>()[0];
  SpriteManager::GetProfileSprite("Hero_13003", *picture);
  // The same id again must keep the existing figure. A new one would have another address or stand
  // beside the old one.
  EXPECT_EQ(object->GetAllInTree<FigureImage>(), std::vector{const_cast<FigureImage*>(rose)});
  EXPECT_FALSE(picture->IsEnabled());

  // The first case follows the legend, so it also checks that the figure is removed and the
  // picture is switched on again. Ids that match no hero or profile get the default picture and
  // don't become part of a path.
  const struct {
    std::string id, picture;
  } cases[] = {{"Hero_10001", "figure/Knight#portrait"},
               {"Hero_1000", "icon/Profile_Default"},
               {"Default_0001", "icon/Profile_Default"},
               {"../secret", "icon/Profile_Default"}};
  for (const auto& c : cases) {
    SpriteManager::GetProfileSprite(c.id, *picture);
    EXPECT_EQ(picture->picture, c.picture);
    EXPECT_TRUE(picture->IsEnabled());
    EXPECT_TRUE(object->GetAllInTree<FigureImage>().empty());
  }
}

TEST_F(Profile, RemovesFramesAndNameEffectsForUnknownIds) {
  SpriteManager::GetProfileFrame("Frame_1", *picture);
  EXPECT_TRUE(picture->IsEnabled());
  EXPECT_EQ(picture->picture, "icon/Frame_1");
  // An empty id, an unknown frame and an id of another kind all hide the frame that was set
  // before.
  for (const char* id : {"", "Frame_77", "Name_1"}) {
    SpriteManager::GetProfileFrame(id, *picture);
    EXPECT_FALSE(picture->IsEnabled()) << id;
  }

  Label& name = object->Add<Label>([](Label& label) { label.style.outline = 3; });
  SpriteManager::GetNameEffect("Name_1", name);
  // A second effect on top of the first. The label must still remember its own outline of 3, not
  // that of the first effect, to restore it for the empty id.
  SpriteManager::GetNameEffect("Name_4", name);
  EXPECT_NE(name.style.outline, 3);
  SpriteManager::GetNameEffect("", name);
  EXPECT_EQ(name.style.outline, 3);
}
}  // namespace
