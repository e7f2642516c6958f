// A small list for rows with different heights. It makes its rows once, when it is shown first, beginning with the
// entry `curIndex`, and fills the space between two anchors. For long lists that scroll, use a List.
//
//   {"name": "Ranks", "UIRecycleScroll": {"itemTemplate": "cell/rank", "content": "Rows", "topAnchor": "Head",
//    "botAnchor": "Foot", "spacing": 12, "curIndex": 40, "maxIndex": 100}}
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
  virtual void UpdateData(int no) = 0;  // shows the entry `no`; a negative number is no entry

 protected:
  Handle<UIRecycleScroll> parent_;
};

class UIRecycleScroll : public UIPart {
 public:
  UIRecycleScrollItem* GetItem(int no) const;  // null if the entry has no row

  // settings
  std::string itemTemplate;
  Ref<Object> content;            // the parent of the rows; rows that the layout already has are used first
  Ref<Box> topAnchor, botAnchor;  // the upper and lower limit of the visible area
  float spacing = 0;
  float marginSpace = 0;           // the height beyond the visible area that is filled, too
  int curIndex = 0, maxIndex = 0;  // the first entry that gets a row, and the number of entries
  FIELDS(itemTemplate, content, topAnchor, botAnchor, spacing, marginSpace, curIndex, maxIndex)

 protected:
  void OnShown() override;

 private:
  UIRecycleScrollItem* GenerateItem();  // returns an unused row, or makes a new one
  // Adds the row of an entry above or below the others, and its height to `height`. False if no row could be made.
  bool AddRow(int no, float& height, bool isAbove);
  std::vector<UIRecycleScrollItem*> unusedRows_;
  std::map<int, std::pair<UIRecycleScrollItem*, float>> rows_;  // the row of each entry, with its vertical position
};
