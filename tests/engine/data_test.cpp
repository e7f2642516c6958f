/*
 * Writes records as JSON, reads them back and checks what happens to damaged input. Parse turns a
 * text into a tree, whose root is null if nothing could be read, and Read then fills a record from
 * that tree. Both take a source, which decides how strict they are: a save with an error is
 * refused as a whole and without a message, while an asset logs its errors and keeps the rows that
 * are still usable.
 */
#include "engine/base/data.h"

#include <gmock/gmock.h>

#include "engine/base/ranges.h"
#include "logged_errors.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
// The values are neither consecutive nor unique: Apple and Red are both 1.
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
  // Written to the JSON but not stored. It returns an int, so a count of 200 gives 400, which a
  // uint8_t couldn't hold.
  int Twice() const { return count * 2; }
  FIELDS(name, fruit, weight, count, inner, prices, room)
  PROPERTIES(Twice)
};

RANGES(Basket, {"weight", 0.1, 20})

}  // namespace

TEST(Enum, ConvertsNamesAndValues) {
  EXPECT_EQ(Name(Fruit::Pear), "Pear");
  EXPECT_EQ(Name(Fruit::Red), "Apple");  // if two members have the same value, the first gives the name
  EXPECT_EQ(Name(Fruit(7)), "7");
  EXPECT_EQ(Parse<Fruit>("Pear"), Fruit::Pear);
  EXPECT_FALSE(Parse<Fruit>("pear"));
}

TEST(Data, AWrittenRecordCanBeReadAgain) {
  Basket basket;
  basket.name = "a \"b\"\n\x01 가";
  basket.count = 200;
  basket.inner.resize(1);
  basket.prices = {{Fruit::Pear, -3}, {Fruit(7), 4}};
  const std::string text = ToJson(basket);
  // The members appear in the order of FIELDS, followed by the property. The fruit is written as a
  // number here, while a map key is written as its name if it has one. The keys are sorted by
  // value, so 7 comes before Pear.
  EXPECT_THAT(text, HasSubstr(R"("fruit":1,"weight":1.5,"count":200,"inner":[{)"));
  EXPECT_THAT(text, HasSubstr(R"("prices":{"7":4,"Pear":-3},"room":null,"Twice":400)"));
  Basket copy;
  ASSERT_TRUE(Read(copy, *DataFile::Parse(text, "save", DataSource::Save)->Root(), DataSource::Save));
  // Comparing the texts covers all fields at once, including those of the inner basket.
  EXPECT_EQ(ToJson(copy), text);
}

TEST(Data, FloatsAreWrittenWithAsFewDigitsAsPossible) {
  // A whole number keeps its ".0", and 0.1f must not become 0.100000001.
  for (const auto& [value, text] : std::vector<std::pair<float, std::string>>{
           {0, "0.0"}, {2.5f, "2.5"}, {0.1f, "0.1"}, {1e20f, "1e+20"}, {16777216, "16777216.0"}})
    EXPECT_EQ(ToJson(value), text);
}

TEST(Data, SavesIgnoreUnknownMembersButRejectWrongTypes) {
  const auto read = [](std::string text) {
    Basket basket;
    const auto file = DataFile::Parse(std::move(text), "save", DataSource::Save);
    // The root has to be tested first, because a text such as "{" gives none to read from.
    return file->Root() && Read(basket, *file->Root(), DataSource::Save) ? ToJson(basket.count) : "unreadable";
  };
  LoggedErrors reports;
  // The unknown member is skipped, and COUNT still fills count, so the case of a member name
  // doesn't matter here. Names of enum values, in contrast, must match exactly.
  EXPECT_EQ(read(R"({"later":[1,{"x":2}],"COUNT":7})"), "7");
  for (const char* invalid : {"[]", "{", "", R"({"count":256})", R"({"inner":[1]})", R"({"count":1}x)"})
    EXPECT_EQ(read(invalid), "unreadable") << invalid;
  EXPECT_TRUE(reports.empty());
}

TEST(Data, AssetsReportEachErrorWithItsLineAndKeepTheOtherRows) {
  LoggedErrors reports;
  const auto file = DataFile::Parse(R"([ // fruit
{"name": "a", "fruit": "Pear"},
{"name": "b", "fruit": "Plum"},
{"name": "c" "fruit": "Pear"},
{"name": "d", "wieght": 1},
{"name": "e", "count": 300},
{"name": "f", "weight": 2},
{"name": "g", "weight": 70},
])",
                                    "fruit.json");
  std::vector<Basket> rows;
  ASSERT_TRUE(Read(rows, *file->Root()));
  std::string names;
  for (const Basket& row : rows) names += row.name;
  // Rows b and e are dropped because a value can't be converted. Row c survives its missing comma,
  // d its unknown field and g its weight of 70, which is ignored so that the default of 1.5 stays.
  EXPECT_EQ(names, "acdfg");
  EXPECT_EQ(rows.back().weight, 1.5f);
  EXPECT_THAT(reports, ElementsAre(HasSubstr("fruit.json:4: a comma is missing"),
                                   HasSubstr("fruit.json:3: \"fruit\": there is no \"Plum\""),
                                   HasSubstr("fruit.json:5: there is no field \"wieght\": did you mean \"weight\"?"),
                                   HasSubstr("fruit.json:6: \"count\": should be a whole number from 0 to 255"),
                                   HasSubstr("fruit.json:8: \"weight\" is 70: it must be from 0.1 to 20")));
  // An asset must give the name of a fruit. The number is refused and the default stays, though
  // saves do store numbers.
  Basket basket;
  Read(basket, *DataFile::Parse(R"({"fruit": 7})", "fruit.json")->Root());
  EXPECT_EQ(basket.fruit, Fruit::Apple);
}

// Only the first syntax error is reported, with its line. Rows that can be read aren't lost.
TEST(Data, AFileWithSyntaxErrorsReportsTheFirstOneAndKeepsValidRows) {
  const struct {
    const char *text, *report;
    size_t rows;
  } cases[] = {
      {"[\n1, // one\n2 // two\n\n3,\n4 5]", "x.json:3: a comma is missing", 5},
      {"[\n{\"a\": 1\n{\"a\": 2},\n{\"a\": 3}]", "x.json:2: a comma is missing", 3},
      {"[\n{\"a\": \"b},\n{\"a\": 2}]", "x.json:2: a text has no quotation mark at its end", 1},
      {"[\n{\"a\": \"b, \"c\": \"d\"},  // it's\n{\"a\": 2}]", "x.json:2: a text has no quotation mark at its end", 1},
      {"[\n{\"a\" 1},\n{\"a\": 2}]", "x.json:2: a colon is missing", 1},
      {"[\n{\"a\": Gold},\n{\"a\": 2}]", "x.json:2: this is neither a number nor a text", 1},
      {"[\n{\"a\": 1},,\n{\"a\": 2}]", "x.json:2: this is neither", 1},
      {"[\n{\"a\": 1},\n{\"a\": [2,\n", "x.json:3: the bracket that opens here is never closed", 1},
      {"[\n{\u201ca\u201d: 1},\n{'a': 2}]", "x.json:2: only straight double quotation marks are allowed", 0},
      {"[\n{\"a\": 0,8},\n{\"a\": 2}]", "x.json:2: a number is written with a point, not a comma", 1},
      {"[\n{\"a\": \"a \"b\" c\"},\n{\"a\": 2}]", "x.json:2: a text ends too early", 1},
      {"[\n{\"a\": \"a\tb\"},\n{\"a\": 2}]", "x.json:2: a text contains a tab", 1},
      {"\xef\xbb\xbf[\n{\"a\" 1},\n{\"a\": 2}]", "x.json:2: a colon is missing", 1},
      {"[\n{\"a\": \"\xe0\x81\x81\"},\n{\"a\": 2}]", "x.json:2: a text has a character that isn't UTF-8", 1},
      {"[\n{\"a\": 1},\n{\"a\": \"\xf0", "x.json:3: the bracket that opens here is never closed", 1},
      {"", "x.json:1: the file is empty", 0},
  };
  for (const auto& [text, report, rows] : cases) {
    LoggedErrors reports;
    const auto file = DataFile::Parse(text, "x.json");
    EXPECT_THAT(reports, ElementsAre(HasSubstr(report))) << text;
    EXPECT_EQ(file->Root() ? file->Root()->CountChildren() : 0, rows) << text;
  }
}

// Texts with invalid bytes may come from the clipboard or from a server.
TEST(Data, ATextWithInvalidBytesIsWrittenAsValidJson) {
  LoggedErrors reports;
  for (const char* invalidBytes : {"\xff", "a\xe0\x81\x81z", "\xed\xa0\x80", "\xf0\x9f", "\x80\x01\"\\"}) {
    Basket basket, copy;
    basket.name = invalidBytes;
    // Parsed as an asset, so that any syntax error in the written text would be logged and fail
    // the check at the end.
    const auto file = DataFile::Parse(ToJson(basket), "basket");
    ASSERT_TRUE(file->Root()) << invalidBytes;
    Read(copy, *file->Root(), DataSource::Save);
    // The texts are compared and not the names, since invalid bytes need not come back unchanged.
    // Writing the copy must give the same text again.
    EXPECT_EQ(ToJson(copy), ToJson(basket));
  }
  EXPECT_THAT(reports, ElementsAre());
}

TEST(Data, AnIncompleteFileKeepsItsCompleteRows) {
  LoggedErrors reports;
  for (const char* incompleteEnd :
       {"", "\n", ",", ",\n", ",\n{", ",\n{\"name\": \"c\", \"fr", ",\n{\"name\":", ",\n{\"name\": \"c\""}) {
    // The text is cut off after the second row, so its brackets are never closed. A third row that
    // has begun must not count, even if its name is already complete.
    const auto file =
        DataFile::Parse(std::string("{\"rows\": [\n{\"name\": \"a\"},\n{\"name\": \"b\"}") + incompleteEnd, "cut.json");
    ASSERT_TRUE(file->Root()) << incompleteEnd;
    std::vector<Basket> rows;
    ASSERT_TRUE(Read(rows, *file->Root()->Find("rows"))) << incompleteEnd;
    // Stops the test here if a row is missing, because the next line would read past the end of
    // the vector.
    ASSERT_EQ(rows.size(), 2u) << incompleteEnd;
    EXPECT_EQ(rows[1].name, "b") << incompleteEnd;
  }
  EXPECT_THAT(reports, Each(HasSubstr("cut.json:")));
}
