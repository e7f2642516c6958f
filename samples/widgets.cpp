/*
 * Shows the basic widgets without game data: a very long list of letters, and a popup with item
 * tiles on top of that same page. The content is worked out from the index of the row or tile, so
 * it is the same in each run.
 */
#include "engine/base/log.h"
#include "engine/view/widgets/list.h"
#include "samples/sample.h"

SAMPLE(Widgets) {
  Object& page = CreateObject("samples/widgets", world.Root());
  List* mails = page.Find<List>("Mails");
  if (!mails) return;
  // With 10000 rows, the sample also shows how the list copes with far more rows than fit on the
  // screen.
  mails->Show(10000, [](Object& row, int index) {
    static constexpr const char* icons[] = {"icon/Food_1008", "icon/Food_3006", "icon/Food_1007", "icon/Box_Gold"};
    row.Find<Image>("Icon")->SetPicture(icons[index % 4]);
    row.Find<Label>("Title")->SetText(fmt::format("Letter {}", index + 1));
    // Rows 0, 3, 6 and so on get the Korean text, so both scripts appear next to each other.
    row.Find<Label>("Text")->SetText(index % 3 ? "A guest was happy" : "손님이 정말 좋아했어요");
    row.Find<Label>("Take")->SetText("Take");
    // Disables the button in rows 1, 5, 9 and so on, to show both looks.
    row.Find<Button>("Take")->SetEnabled(index % 4 != 1);
  });
}

SAMPLE(WidgetsPopup) {
  BuildWidgets(world);
  Object& popup = CreateObject("samples/widgets-popup", world.Root());
  static constexpr const char* things[] = {"1005", "2006", "1007", "3004", "2007", "5004", "1004", "4003"};
  static constexpr const char* tiers[] = {"ui/tile-Normal", "ui/tile-Rare", "ui/tile-Epic", "ui/tile-Legend"};
  // Tile 5, for example, gets the tier picture 5 % 4 = 1 (Rare), the icon Ingd_5004 and the text
  // "x38", from 5 * 7 + 3.
  for (int i = 0; i < 8; ++i) {
    Object& tile = CreateObject("ui/tile", *popup.Find("Things"));
    tile.Get<Image>()->SetPicture(tiers[i % 4]);
    tile.Find<Image>("Icon")->SetPicture(std::string("icon/Ingd_") + things[i]);
    tile.Find<Label>("Count")->SetText(fmt::format("x{}", i * 7 + 3));
  }
}
