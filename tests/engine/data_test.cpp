#include "engine/base/data.h"

#include <gmock/gmock.h>

#include "engine/base/log.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
#define FRUITS(X) X(Apple, 1) X(Pear, 30005008) X(Red, 1)
ENUM(Fruit, int, FRUITS)

struct Basket {
  std::string name = "basket";
  Fruit fruit = Fruit::Apple;
  float weight = 1.5f;
  uint8_t count = 0;
  std::vector<Basket> inner;
  std::map<Fruit, int> prices;
  std::optional<int> room;
  int Twice() const { return count * 2; }
  FIELDS(name, fruit, weight, count, inner, prices, room)
  PROPERTIES(Twice)
};

struct Reports {
  std::vector<std::string> lines;
  LogListener listener{[this](LogLevel, std::string_view text) { return lines.emplace_back(text), true; }};
};
}  // namespace

TEST(Enum, NamesAndValues) {
  EXPECT_EQ(Name(Fruit::Pear), "Pear");
  EXPECT_EQ(Name(Fruit::Red), "Apple");  // the first member names a shared value
  EXPECT_EQ(Name(Fruit(7)), "7");
  EXPECT_EQ(Parse<Fruit>("Pear"), Fruit::Pear);
  EXPECT_FALSE(Parse<Fruit>("pear"));
}

TEST(Data, StoredFormReadsBackTheSame) {
  Basket basket;
  basket.name = "a \"b\"\n\x01 가";
  basket.count = 200;
  basket.inner.resize(1);
  basket.prices = {{Fruit::Pear, -3}, {Fruit(7), 4}};
  const std::string text = WriteText(basket);
  EXPECT_THAT(text, HasSubstr(R"("fruit":1,"weight":1.5,"count":200,"inner":[{)"));
  EXPECT_THAT(text, HasSubstr(R"("prices":{"7":4,"Pear":-3},"room":null,"Twice":400)"));
  Basket copy;
  ASSERT_TRUE(Read(copy, *DataFile::Parse(text, "save", DataStyle::Save)->Root(), DataStyle::Save));
  EXPECT_EQ(WriteText(copy), text);
}

TEST(Data, FloatsKeepTheirValue) {
  for (const auto& [value, text] : std::vector<std::pair<float, std::string>>{
           {0, "0.0"}, {2.5f, "2.5"}, {0.1f, "0.1"}, {1e20f, "1e+20"}, {16777216, "16777216.0"}})
    EXPECT_EQ(WriteText(value), text);
}

TEST(Data, SavesIgnoreStrangersAndRefuseWrongShapes) {
  const auto read = [](std::string text) {
    Basket basket;
    const auto file = DataFile::Parse(std::move(text), "save", DataStyle::Save);
    return file->Root() && Read(basket, *file->Root(), DataStyle::Save) ? WriteText(basket.count) : "unreadable";
  };
  Reports reports;
  EXPECT_EQ(read(R"({"later":[1,{"x":2}],"COUNT":7})"), "7");
  for (const char* bad : {"[]", "{", "", R"({"count":256})", R"({"inner":[1]})", R"({"count":1}x)"})
    EXPECT_EQ(read(bad), "unreadable") << bad;
  EXPECT_TRUE(reports.lines.empty());
}

TEST(Data, AssetsReportEachFaultWithItsPlaceAndKeepTheRest) {
  Reports reports;
  const auto file = DataFile::Parse(R"([ // fruit
{"name": "a", "fruit": "Pear"},
{"name": "b", "fruit": "Plum"},
{"name": "c" "fruit": "Pear"},
{"name": "d", "colour": 1},
{"name": "e", "count": 300},
{"name": "f", "weight": 2},
])",
                                    "fruit.json");
  std::vector<Basket> rows;
  ASSERT_TRUE(Read(rows, *file->Root()));
  std::string names;
  for (const Basket& row : rows) names += row.name;
  EXPECT_EQ(names, "adf");
  EXPECT_THAT(reports.lines,
              ElementsAre(HasSubstr("fruit.json:4: "), HasSubstr("fruit.json:3: \"fruit\""),
                          HasSubstr("fruit.json:5: unknown field \"colour\""), HasSubstr("fruit.json:6: \"count\"")));
}

TEST(Data, OfATextThatIsCutOffTheWholeRowsCount) {
  Reports reports;
  for (const char* rest :
       {"", "\n", ",", ",\n", ",\n{", ",\n{\"name\": \"c\", \"fr", ",\n{\"name\":", ",\n{\"name\": \"c\""}) {
    const auto file =
        DataFile::Parse(std::string("{\"rows\": [\n{\"name\": \"a\"},\n{\"name\": \"b\"}") + rest, "cut.json");
    ASSERT_TRUE(file->Root()) << rest;
    std::vector<Basket> rows;
    ASSERT_TRUE(Read(rows, *file->Root()->Find("rows"))) << rest;
    ASSERT_EQ(rows.size(), 2u) << rest;
    EXPECT_EQ(rows[1].name, "b") << rest;
  }
  EXPECT_THAT(reports.lines, Each(HasSubstr("cut.json:")));
}
