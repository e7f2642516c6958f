// A list of any length. It only makes the rows that are visible, and reuses them while it scrolls (virtual scrolling).
//
//   {"name": "Mails", "Box": {...}, "List": {"row": "cell/mail", "spacing": [0, 12]}}
//
//   list.Show(mails.size(), [this](Object& row, int index) { row.Get<MailRow>()->Show(mails[index]); });
//
// A row has the height of its template's Box. It fills the width of its column, or is centred if the Box has a width. A
// list with "horizontal": true and "vertical": false scrolls to the right, and width and height are exchanged.
#pragma once

#include "engine/view/widgets/scroll.h"

class List : public Scroll {
 public:
  using Fill = std::function<void(Object& row, int index)>;

  // Shows this many entries, and keeps the scroll position if possible. Call it again when entries are added or
  // removed. With `heightOf`, each row has its own height; if there are several columns, the first row of a line
  // decides.
  void Show(int count, Fill fill, const std::function<float(int index)>& heightOf = {});
  void Refresh();  // calls `fill` again for the visible rows
  // For a list that shows different things in turn: call it after each Show with a number for the present thing. If the
  // number has changed, the list scrolls to its beginning.
  void ShowsFor(int subject);
  int Count() const { return count_; }

  Object* RowOf(int index) const;   // null if it isn't visible
  void EachRow(const Fill& visit);  // the visible ones, in order

  // Scrolls until an entry is at this place of the view: 0 is the beginning of the view, 0.5 its middle.
  void ScrollTo(int index, float place = 0);
  void GlideTo(int index, float place = 0);

  // The entry in the middle, if `snaps` is set: the list then always stops with an entry there. -1 during a drag.
  int Current() const { return IsDragging() ? -1 : current_; }
  Signal<int> currentChanged;  // another entry is in the middle; also sent during a movement
  Signal<int> settled;         // after a drag: the list has stopped at this entry

  // settings
  std::string row;  // template of a row; if empty, the first child of the content is used
  Vec2 spacing;
  Vec2 margins;  // space before the first row and after the last one
  int columns = 1;
  bool snaps = false;
  FIELDS_AFTER(Scroll, row, spacing, margins, columns, snaps)

  bool OnWheel(Vec2 notches) override;  // with `snaps`, by one entry
  void OnResized() override;

 protected:
  void Moved() override;
  void Released(bool wasDragged) override;
  void Arrived() override;

 private:
  struct Row {
    Object* object;
    int index;  // -1: not in use
  };
  int Lines() const { return (count_ + columns - 1) / columns; }
  float OnMainAxis(Vec2 v) const { return vertical ? v.y : v.x; }
  float ViewLength() const { return OnMainAxis(GetBox().Area().Size()); }
  float StartOf(int line) const;
  float LengthOf(int line) const;
  int LineAt(float offset) const;
  Vec2 OffsetOf(int index, float place) const;
  int IndexAtCenter(float offset) const;  // the entry in the middle of the view
  Row* NewRow();
  void Put(Row& row, int index);
  void Arrange();

  Fill fill_;
  int count_ = 0, current_ = 0, first_ = 0, end_ = 0, subject_ = 0;
  float rowLength_ = 0, leadingSpace_ = 0;
  std::vector<float> starts_;  // start of each line, and the end, if heights differ
  std::vector<Row> rows_;
  bool owesSettled_ = false;
};
