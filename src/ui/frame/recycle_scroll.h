// Nothing uses it yet. A small list for rows with different heights. It is laid out once, around the entry curIndex,
// and fills the space between two anchors. For long lists that scroll, use a List.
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
  virtual void Initialize(UIRecycleScroll& parent) { parent_ = &parent; }  // once
  virtual void SetPosition(Vec2 pos) { Box::GetOrAdd(Owner()).SetPosition(pos); }
  virtual void UpdateData(int no) = 0;  // shows this entry; below 0: none

 protected:
  Handle<UIRecycleScroll> parent_;
};

class UIRecycleScroll : public UIPart {
 public:
  UIRecycleScrollItem* GetItem(int no) const;  // null if it isn't laid out

  // settings
  std::string itemTemplate;
  Ref<Object> content;            // rows that are already in it are used first
  Ref<Box> topAnchor, botAnchor;  // the visible area is between them
  float spacing = 0;
  float marginSpace = 0;           // also filled beyond the visible area
  int curIndex = 0, maxIndex = 0;  // the first entry to lay out, and the number of entries
  FIELDS(itemTemplate, content, topAnchor, botAnchor, spacing, marginSpace, curIndex, maxIndex)

 protected:
  void OnShown() override;

 private:
  UIRecycleScrollItem* GenerateItem();
  bool Place(int no, float& height, bool isAbove);  // false: no row could be made
  std::vector<UIRecycleScrollItem*> cache_;
  std::map<int, std::pair<UIRecycleScrollItem*, float>> items_;  // rows with their positions, by entry
};
