// A list that may have any number of entries. It only creates row objects for the visible entries, and reuses these
// objects while it scrolls (virtual scrolling).
//
//   {"name": "Mails", "Box": {...}, "List": {"rowTemplate": "cell/mail", "spacing": [0, 12]}}
//
//   list.Show(mails.size(), [this](Object& row, int index) { row.Get<MailRow>()->Show(mails[index]); });
//
// A row has the height of its template's Box. It fills the width of its column, or is centred if its Box has a width. A
// list with "horizontal": true and "vertical": false scrolls to the right, and width and height are exchanged.
#pragma once

#include "engine/view/widgets/scroll.h"

class List : public Scroll {
 public:
  using Fill = std::function<void(Object& row, int index)>;

  // Shows `count` entries, and keeps the scroll position if possible. Calls `fill` for each entry that becomes visible.
  // `heightOf` is only needed if the rows have different heights.
  void Show(int count, Fill fill, const std::function<float(int index)>& heightOf = {});
  void Refresh();  // calls `fill` again for the visible rows
  // `contentId` identifies what the list shows, such as the number of the open tab. If it has changed, scrolls to the
  // beginning. Must be called after Show.
  void ScrollToStartIfContentChanged(int contentId);
  int Count() const { return entryCount_; }

  Object* FindRow(int index) const;    // returns null if the entry isn't visible
  void ForEachRow(const Fill& visit);  // visits the visible rows in their order

  // `alignment` is the position of the entry in the view: 0 is the beginning of the view, 0.5 its centre.
  void ScrollTo(int index, float alignment = 0);
  void ScrollSmoothlyTo(int index, float alignment = 0);

  // Returns the index of the entry in the centre of the view, or -1 during a drag.
  int GetCenteredIndex() const { return IsDragging() ? -1 : centeredIndex_; }
  Signal<int> centeredEntryChanged;  // sent when another entry gets to the centre, also during a movement
  Signal<int> stoppedAtEntry;        // sent after a drag, when the list has stopped at this entry

  // These settings are read from data files.
  std::string rowTemplate;  // template of a row; if empty, the first child of the content is used
  Vec2 spacing;
  Vec2 margins;  // space before the first row and after the last one
  int entriesPerLine = 1;
  bool snaps = false;
  FIELDS_AFTER(Scroll, rowTemplate, spacing, margins, entriesPerLine, snaps)

  bool OnWheel(Vec2 steps) override;  // with `snaps`, scrolls by one entry
  void OnResized() override;

 protected:
  void OnScrolled() override;
  void OnReleased(bool wasDragged) override;
  void OnArrived() override;

 private:
  static constexpr int noEntry = -1;
  struct RowWidget {
    Object* object;
    int index;  // the index of the shown entry, or noEntry
  };
  int GetLineCount() const { return (entryCount_ + entriesPerLine - 1) / entriesPerLine; }
  float GetScrollAxisValue(Vec2 v) const { return vertical ? v.y : v.x; }
  float GetViewLength() const { return GetScrollAxisValue(GetBox().Area().Size()); }
  float GetLineStart(int line) const;
  float GetLineThickness(int line) const;
  int FindLineAt(float scrollOffset) const;
  Vec2 GetScrollOffsetToShow(int entryIndex, float alignment) const;
  int FindCenteredEntryIndex(float scrollOffset) const;  // returns the entry in the centre of the view
  RowWidget* AddRow();
  void PlaceRow(RowWidget& rowWidget, int entryIndex);
  void UpdateVisibleRows();

  Fill fillRow_;
  int entryCount_ = 0, centeredIndex_ = 0, firstVisibleIndex_ = 0, endVisibleIndex_ = 0, contentId_ = 0;
  float uniformLineThickness_ = 0, leadingSpace_ = 0;
  std::vector<float> lineStarts_;  // if heights differ: the start of each line, and the end of the last line
  std::vector<RowWidget> rowWidgets_;
  bool mustEmitStoppedAtEntry_ = false;  // whether `stoppedAtEntry` must be sent when the list stops
};
