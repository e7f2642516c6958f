// On the smallest phone, all texts must be large enough to read and fit into their buttons, in both languages.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <cstdlib>
#include <set>

#include "engine/view/widgets/widget.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/time_manager.h"
#include "logged_errors.h"
#include "samples/sample.h"
#include "tables/language.h"
#include "tables/restaurant.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/amounts/buy_button.h"

namespace {
constexpr float minSize = 27.5f;  // in canvas units; 14 pixels on a screen of 540 x 960

// Returns the object with the picture behind a text: the label's own object, or the nearest parent with an Image.
const Object* FindBackground(const Label& label) {
  const Object* background = &label.Owner();
  while (background && !background->Get<Image>()) background = background->Parent();
  return background;
}

std::string FindError(const Label& label) {
  const Rect area = label.GetBox().CanvasArea();
  const float scale = area.Size().x / std::max(1.f, label.GetBox().Area().Size().x);
  const float size = label.GetTextArea(0, 0).Size().y * scale, normalSize = label.style.size * scale;
  if (normalSize > minSize / 2 && size < minSize)  // The size is much smaller while a popup is still appearing.
    return fmt::format("has the size {:.0f} instead of {:.0f}", size, normalSize);
  const Object* background = FindBackground(label);
  if (!background || !background->Get<Image>()->picture.starts_with("ui/button")) return "";
  const float excess = label.Layout().size.x * size / label.style.size - Box::Find(*background)->CanvasArea().Size().x;
  return excess > -8 ? fmt::format("is {1:.0f} too wide for {0}", background->Name(), excess) : "";
}

TEST(Texts, CanBeReadInBothLanguages) {
  LoggedErrors reports;
  std::set<std::string> errors;
  for (const LanguageType language : {LanguageType::ENG, LanguageType::KOR})
    for (const Sample& sample : Sample::All()) {
      setenv("LC_ALL", language == LanguageType::KOR ? "ko" : "en", 1);
      World world;
      world.Root().AddChild("Language").Add<LocalizeManager>().ChangeLanguage(language);
      sample.build(world);
      if (!UIPopupManager::Instance()) continue;
      world.PlayFor(3);
      const auto check = [&] {
        for (const Label* label : world.Root().GetAllInTree<Label>())
          if (!label->text.empty() && label->GetBox().GetCanvas())
            if (const std::string error = FindError(*label); !error.empty())
              errors.insert(fmt::format("{} {}: {} \"{}\" {}", sample.name, Name(language), label->Owner().Name(),
                                        label->text, error));
      };
      check();
      const std::vector<UIBuyButton*> buyButtons = world.Root().GetAllInTree<UIBuyButton>();
      for (UIBuyButton* buyButton : buyButtons)
        buyButton->ShowCountdownTo(TimeManager::GetCurrentTime(true) + 2 * 3600 + 49 * 60);
      if (!buyButtons.empty()) check();
    }
  unsetenv("LC_ALL");
  EXPECT_THAT(errors, testing::IsEmpty());
}

// A name that is too long would be drawn smaller than its neighbours.
TEST(Texts, NamesOfDishesFitIntoTheMenu) {
  for (const LanguageType language : {LanguageType::ENG, LanguageType::KOR}) {
    World world;
    world.Root().AddChild("Language").Add<LocalizeManager>().ChangeLanguage(language);
    Sample::Find("Dishes")->build(world);
    world.PlayFor(1);
    Label& name = *world.Root().Find<Label>("go_Available/txt_Name");
    for (const CurrencyType dish : Table_Food::Instance()->GetCookableFoodIDList()) {
      name.SetText(Translate("CurrencyName_" + Name(dish)));
      EXPECT_EQ(name.GetTextArea(0, 0).Size().y, name.style.size) << name.text;
    }
  }
}
}  // namespace
