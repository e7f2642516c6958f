// A list of any length that makes only the rows one can see (virtual scrolling), and uses them again as it scrolls.
//
//   {"name": "Mails", "Box": {...}, "List": {"row": "cell/mail", "spacing": [0, 12]}}
//
//   list.Show(mails.size(), [this](Object& row, int index) { row.Get<MailRow>()->Show(mails[index]); });
//
// A row is as high as its template's Box says. Across the list it fills its column, or stands in the middle of it if
// the Box says how wide it is. A list with "horizontal": true and "vertical": false runs to the right, and widths
// change place with heights.
#pragma once

#include "engine/view/widgets/scroll.h"

class List : public Scroll {
 public:
  using Fill = std::function<void(Object& row, int index)>;

  // Shows this many entries from now on, as near to its present place as they allow. Call it again when some come or
  // go. With `heightOf` each row has its own height; in several columns the first of a line decides.
  void Show(int count, Fill fill, const std::function<float(int index)>& heightOf = {});
  void Refresh();  // fills the rows in view again
  // What the entries belong to, for a list that shows those of several things in turn, after each Show: those of
  // another one are seen from their beginning.
  void ShowsFor(int subject);
  int Count() const { return count_; }

  Object* RowOf(int index) const;   // null while it isn't in view
  void EachRow(const Fill& visit);  // those in view, in their order

  // Brings an entry to a place of the view: 0 is where the view begins, 0.5 its middle.
  void ScrollTo(int index, float place = 0);
  void GlideTo(int index, float place = 0);

  // Where `snaps` is set, there is always an entry at rest in the middle.
  int Current() const { return IsDragging() ? -1 : current_; }
  Signal<int> currentChanged;  // another entry is in the middle; also told while it moves
  Signal<int> settled;         // after a drag: the entry came to rest

  // settings
  std::string row;  // the template; without one the content's first child serves as it
  Vec2 spacing;
  Vec2 margins;  // room before the first row and behind the last one
  int columns = 1;
  bool snaps = false;
  FIELDS_AFTER(Scroll, row, spacing, margins, columns, snaps)

  bool OnWheel(Vec2 notches) override;  // where it snaps, by one entry
  void Resized() override;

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
  float Along(Vec2 v) const { return vertical ? v.y : v.x; }
  float ViewLength() const { return Along(GetBox().Area().Size()); }
  float StartOf(int line) const;
  float LengthOf(int line) const;
  int LineAt(float offset) const;
  Vec2 OffsetOf(int index, float place) const;
  int Middle(float offset) const;  // the entry that stands in the middle of the view
  Row* NewRow();
  void Put(Row& row, int index);
  void Arrange();

  Fill fill_;
  int count_ = 0, current_ = 0, first_ = 0, end_ = 0, subject_ = 0;
  float rowLength_ = 0, before_ = 0;
  std::vector<float> starts_;  // of each line and of the end, where the heights differ
  std::vector<Row> rows_;
  bool owesSettled_ = false;
};
