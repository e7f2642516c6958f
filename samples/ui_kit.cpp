/*
 * Builds one page that shows the common UI parts with fixed values: a paged area, a row of stages,
 * currency counters, a gauge and buttons that open dialogs. The sample loads the tables and the UI
 * manager and then creates the page object. KitPage fills its widgets when it is created, and
 * KitThings fills a list of currency cells when its page is refreshed. After that, changes come
 * from taps, through the methods named in CLICKS.
 */
#include "engine/view/widgets/list.h"
#include "foundation/runtime/session.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "samples/sample.h"
#include "tables/language.h"
#include "tables/table_data_manager.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/page.h"
#include "ui/frame/ui_manager.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"

namespace {
// A page of the paged area, with a list of currency cells. It keeps no state of its own, so a
// repeated Refresh gives the same cells.
class KitThings : public UIPageController_Item {
 public:
  void Refresh() override {
    // The cell callback below uses `index % 12`, so its divisor must change together with the
    // length of this list.
    static constexpr CurrencyType types[] = {CurrencyType::Gold,
                                             CurrencyType::Gem,
                                             CurrencyType::Energy,
                                             CurrencyType::Crystal,
                                             CurrencyType::Ingd_1001,
                                             CurrencyType::Ingd_1002,
                                             CurrencyType::Ingd_1003,
                                             CurrencyType::Ingd_1004,
                                             CurrencyType::HeroTicket_Gold,
                                             CurrencyType::InGameItem_Heal,
                                             CurrencyType::HeroStone_Fire,
                                             CurrencyType::RelicTicket_Gold};
    // The callback works out a cell from its index alone, so cells can be filled in any order and
    // more than once. Cell 13, for example, shows type 13 % 12 = 1, which is Gem, with the amount
    // 7 + 13 * 131 = 1710.
    Cells->Show(60, [](Object& row, int index) {
      row.Get<UICurrency>()->SetCurrency(types[index % 12], BigInteger(7 + index * 131));
    });
  }

 private:
  WIDGET(List, Cells)
};
COMPONENT(KitThings)

class KitPage : public UIPart {
 protected:
  void OnCreated() override {
    // The object needs a child "Safe" with a UIPageController, because the result is dereferenced
    // at once.
    UIPageController& pages = *Owner().Find<UIPageController>("Safe");
    // The controller is initialized before a page is chosen or requested by its number.
    pages.Initialize();
    pages.SetPage(0);
    pages.GetPage<UIPageController_Item>(1)->SetNoti(true);
    Row->Show(10, [](Object& row, int index) {
      static constexpr const char* monsters[] = {"figure/Normal_4_Snail", "figure/Normal_1_Rock", "figure/Boss_1_Owl",
                                                 "figure/Normal_2_Turtle"};
      // The four pictures repeat along the ten cells: cell 5 gets picture 5 % 4 = 1, the rock, and
      // the number "1-6".
      row.Find<Image>("Monster")->SetPicture(monsters[index % 4]);
      row.Find<Label>("Number")->SetText(FormatText("1-{0}", index + 1));
      // D2 pads the number to two digits, as the table's keys need: the first cell uses
      // StageName_Normal_01_01 and the last one StageName_Normal_01_10.
      row.Find<Label>("Title")->SetTranslationKey(FormatText("StageName_Normal_01_{0:D2}", index + 1));
    });
    Energy->Initialize(CurrencyType::Energy, "{0}/60");
    Energy->SetValue(42, true);
    Gold->Initialize(CurrencyType::Gold);
    Gold->SetValue(12345, true);
    Gem->Initialize(CurrencyType::Gem);
    Gem->SetValue(380, true);
    // The gauge reports its value through this callback, which keeps the label in step with it.
    // The 100 in the text repeats the maximum given to the gauge, so change both together.
    Gauge->Initialize(30, 100, [this](float value) { Text->SetText(FormatText("{0:F0}/100", value)); });
  }

 private:
  void Confirm() { UIPopup_GeneralConfirm::Open(Translate("Desc_DataSelectConfirm")); }
  void Notify() { UIPopup_GeneralNotify::Open(Translate("Desc_ErrorEnternet")); }
  void Wait() { UIPopup_NormalLoading::Open(3); }
  void Update() { UIPopup_UpdateNotify::Open(2); }
  // Moves the values that OnCreated has set: gold from 12345 to 98765, and the gauge from 30 to 90
  // of 100.
  void Earn() {
    Gold->SetValue(98765, false);
    Gauge->SetTarget(90, false);
  }
  void Box() {
    // The position is taken at the time of the tap, 70 units along y from the "Box" object, so the
    // bubble follows the present layout.
    UIPopup_CurrencyBubbleList::Open(
        &Owner(), Owner().Find("Box")->WorldPosition() + Vec2{0, 70},
        Rewards{{CurrencyType::Gold, 1500}, {CurrencyType::Gem, 20}, {CurrencyType::Ingd_1002, 8}},
        Translate("Menu_Shop"));
  }
  WIDGET(UITextLerp, Energy)
  WIDGET(UITextLerp, Gold)
  WIDGET(UITextLerp, Gem)
  WIDGET(GaugeFillAnimation, Gauge)
  WIDGET(Label, Text)
  WIDGET(List, Row)
  CLICKS(Confirm, Notify, Wait, Update, Earn, Box)
};
COMPONENT(KitPage)
}  // namespace

// Shows dialogs, bubbles, gauges and a row that snaps to its cells. The buttons, cells and tabs react to taps.
SAMPLE(Kit) {
  // The tables and the UI manager are in place before the page is created, because its widgets and
  // dialogs use translations.
  world.Root().Add<TableDataManager>().Load();
  world.Root().Add<UIManager>().Load();
  // This sample doesn't run the game's start, so it ends the loading state itself.
  Session::Current().IsLoading = false;
  CreateObject("samples/kit", world.Root());
}
