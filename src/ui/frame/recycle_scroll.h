// A small list for rows with different heights. When the list is shown for the first time, it makes enough rows to fill
// the space between two anchors, beginning with the entry `startEntryNo`. For long lists that scroll, use a List.
//
//   {"name": "Ranks", "UIRecycleScroll": {"itemTemplate": "cell/rank", "content": "Rows", "topAnchor": "Head",
//    "botAnchor": "Foot", "spacing": 12, "startEntryNo": 40, "entryCount": 100}}
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/world/template.h"
#include "ui/frame/ui_part.h"

class UIRecycleScroll;

class UIRecycleScrollItem : public UIPart {
 public:
  virtual float ItemHeight() const { return 0; }
  virtual void Initialize(UIRecycleScroll& parent) { parent_ = &parent; }  // called once
  virtual void SetPosition(Vec2 pos) { Box::GetOrAdd(Owner()).SetPosition(pos); }
  virtual void UpdateData(int no) = 0;  // shows the entry `no`; if `no` is negative, there is no such entry

 protected:
  Handle<UIRecycleScroll> parent_;
};

class UIRecycleScroll : public UIPart {
 public:
  UIRecycleScrollItem* GetItem(int entryNo) const;  // null if the entry has no row

  // settings
  std::string itemTemplate;
  Ref<Object> content;            // the parent of the rows; rows that the layout already has are used first
  Ref<Box> topAnchor, botAnchor;  // the upper and lower limit of the visible area
  float spacing = 0;
  float extraHeightToFill = 0;           // additional height to fill with rows, beyond the visible area
  int startEntryNo = 0, entryCount = 0;  // the first entry that gets a row, and the number of entries
  FIELDS(itemTemplate, content, topAnchor, botAnchor, spacing, extraHeightToFill, startEntryNo, entryCount)

 protected:
  void OnShown() override;

 private:
  enum class Side { Above, Below };  // above or below the line where the entry `startEntryNo` begins
  struct PlacedItem {
    UIRecycleScrollItem* item;
    float y;  // the lower edge of the row, relative to the line where the entry `startEntryNo` begins
  };
  UIRecycleScrollItem* GenerateItem();  // returns an unused row, or makes a new one
  // Adds a row above or below the other rows, and adds the row's height and the spacing to `filledHeight`. Returns
  // false if `itemTemplate` isn't the layout of a row.
  bool PlaceItem(int entryNo, Side side, float& filledHeight);
  std::vector<UIRecycleScrollItem*> unusedItems_;
  std::map<int, PlacedItem> placedItems_;  // the key is the number of the entry
};
