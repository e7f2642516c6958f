// On the smallest phone every text can be read and stays on what it stands on, in both languages.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <cstdlib>
#include <set>

#include "engine/view/widgets/widget.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/time_manager.h"
#include "reports.h"
#include "samples/sample.h"
#include "tables/language.h"
#include "tables/restaurant.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/amounts/buy_button.h"

namespace {
constexpr float least = 27.5f;  // 14 pixels on a screen of 540 x 960

// The picture that a text stands on: its own, or the nearest one around it.
const Object* GroundOf(const Label& label) {
  const Object* ground = &label.Owner();
  while (ground && !ground->Get<Image>()) ground = ground->Parent();
  return ground;
}

std::string FaultOf(const Label& label) {
  const Rect area = label.GetBox().CanvasArea();
  const float scale = area.Size().x / std::max(1.f, label.GetBox().Area().Size().x);
  const float size = label.Span(0, 0).Size().y * scale, wanted = label.style.size * scale;
  if (wanted > least / 2 && size < least)  // else it is only just coming
    return fmt::format("is set at {:.0f} of {:.0f}", size, wanted);
  const Object* ground = GroundOf(label);
  if (!ground || !ground->Get<Image>()->picture.starts_with("ui/button")) return "";
  const float out = label.Layout().size.x * size / label.style.size - Box::Find(*ground)->CanvasArea().Size().x;
  return out > -8 ? fmt::format("sticks out of {} by {:.0f}", ground->Name(), out) : "";
}

TEST(Texts, CanBeReadInBothLanguages) {
  Reports quiet;
  std::set<std::string> faults;
  for (const LanguageType language : {LanguageType::ENG, LanguageType::KOR})
    for (const Sample& sample : Sample::All()) {
      setenv("LC_ALL", language == LanguageType::KOR ? "ko" : "en", 1);
      World world;
      world.Root().AddChild("Language").Add<LocalizeManager>().ChangeLanguage(language);
      sample.build(world);
      if (!UIPopupManager::Instance()) continue;
      world.Step(3);
      const auto check = [&] {
        for (const Label* label : world.Root().All<Label>())
          if (!label->text.empty() && label->GetBox().GetCanvas())
            if (const std::string fault = FaultOf(*label); !fault.empty())
              faults.insert(fmt::format("{} {}: {} \"{}\" {}", sample.name, Name(language), label->Owner().Name(),
                                        label->text, fault));
      };
      check();
      const std::vector<UIBuyButton*> offers = world.Root().All<UIBuyButton>();
      for (UIBuyButton* offer : offers) offer->ShowWait(TimeManager::GetCurrentTime(true) + 2 * 3600 + 49 * 60);
      if (!offers.empty()) check();
    }
  unsetenv("LC_ALL");
  EXPECT_THAT(faults, testing::IsEmpty());
}

// A longer one would be set smaller than its neighbours.
TEST(Texts, DishesFitIntoTheMenu) {
  for (const LanguageType language : {LanguageType::ENG, LanguageType::KOR}) {
    World world;
    world.Root().AddChild("Language").Add<LocalizeManager>().ChangeLanguage(language);
    Sample::Find("Dishes")->build(world);
    world.Step(1);
    Label& name = *world.Root().Find<Label>("go_Available/txt_Name");
    for (const CurrencyType dish : Table_Food::Instance()->GetCookableFoodIDList()) {
      name.SetText(Translate("CurrencyName_" + Name(dish)));
      EXPECT_EQ(name.Span(0, 0).Size().y, name.style.size) << name.text;
    }
  }
}
}  // namespace
