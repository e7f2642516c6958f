// A small list for rows that tell their own height: it lays them out once, around the entry that matters, and fills the
// room between two anchors. Long lists that scroll are a List.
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
  virtual void SetPosition(Vec2 pos) { Box::For(Owner()).SetPosition(pos); }
  virtual void UpdateData(int no) = 0;  // shows this entry; one below 0 is none

 protected:
  Handle<UIRecycleScroll> parent_;
};

class UIRecycleScroll : public UIPart {
 public:
  UIRecycleScrollItem* GetItem(int no) const;  // null where none was laid out

  // settings
  std::string itemTemplate;
  Ref<Object> content;            // rows that it holds already are used first
  Ref<Box> topAnchor, botAnchor;  // what lies between them is seen
  float spacing = 0;
  float marginSpace = 0;           // filled beyond that
  int curIndex = 0, maxIndex = 0;  // where it begins, and how many there are
  FIELDS(itemTemplate, content, topAnchor, botAnchor, spacing, marginSpace, curIndex, maxIndex)

 protected:
  void Shown() override;

 private:
  UIRecycleScrollItem* GenerateItem();
  bool Place(int no, float& height, bool isAbove);  // false: there are no rows
  std::vector<UIRecycleScrollItem*> cache_;
  std::map<int, std::pair<UIRecycleScrollItem*, float>> items_;  // with their heights, from the entry where it begins
};
