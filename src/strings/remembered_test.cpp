// What is remembered of texts must never show. Random programs run here beside plain ones that remember nothing: texts
// are cut, searched, collected, relabelled and written to, and new ones lie where released ones lay.
#include "strings/remembered.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/strings/StringUtils.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/strings/fields.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/TextEncodingUtil.h"
#include "strings/characters.h"
#include "strings/collecting.h"

namespace qz {
namespace {
constexpr uint32_t kShiftJIS = 0xA01, kGB18030 = 0x632, kEUCJP = 0x920;
using Characters = std::vector<std::string>;

// As every reader thinks of it: one character behind the other.
Characters Split(std::string_view text, uint32_t encoding) {
  // The size of each character is found from its first byte or, in UTF-8, from the bytes 10xxxxxx
  // behind it: C3 A9 is one character.
  Characters characters;
  for (size_t i = 0; i < text.size();) {
    size_t size = 1;
    if (encoding == kUTF16) size = 2;
    if (encoding == kShiftJIS && IsCharDBCS(static_cast<uint8_t>(text[i]), encoding)) size = 2;
    if (int64_t one = 1; NeedsUTF16(encoding)) size = SkipCharacters(text.substr(i), encoding, one);
    if (encoding == kUTF8)
      while (i + size < text.size() && (text[i + size] & 0xC0) == 0x80) ++size;
    // substr stops at the end of the text, so a Shift JIS lead byte that lost its second byte
    // counts as a character of one byte, and i then ends the loop.
    characters.emplace_back(text.substr(i, size));
    i += size;
  }
  return characters;
}

// The end is cut to the number of characters, so callers may pass begin + 2 near the end. A begin
// behind the end gives an empty text.
std::string Join(const Characters& characters, size_t begin, size_t end) {
  std::string text;
  for (size_t i = begin; i < std::min(end, characters.size()); ++i) text += characters[i];
  return text;
}

// Keeps each text twice, as a string of the library and as plain bytes. Every step either changes
// both in the same way or asks the library about one and compares the answers with those worked
// out from the plain bytes.
class Program {
 public:
  // The same seed gives the same steps in every run, so a failure can be repeated from the
  // encoding and step in its trace.
  explicit Program(uint32_t encoding, uint32_t seed) : encoding_(encoding), random_(seed) {}

  void Run(int steps) {
    for (auto& each : texts_) each = Make();
    // An ASSERT leaves only the method it stands in, so the loop itself has to look for a failure.
    for (int step = 0; step < steps && !testing::Test::HasFailure(); ++step) {
      SCOPED_TRACE(step);
      Text& text = texts_[Pick(texts_.size())];
      // Cases 0 to 5 change a text, the other 8 of 14 ask. So most texts are asked about before
      // they change, and something old could show.
      switch (Pick(14)) {
        case 0:
          text = Make();  // often at the address of the old one
          break;
        case 1:
          // Writes in place, the same bit in both copies: 'a' (0x61) becomes 'A' (0x41). A comma
          // (0x2C) lacks the bit 0x40 and stays.
          if (!text.ours.empty() && text.plain[0] & 0x40) text.plain[0] ^= 0x20, text.ours.MutableChar(0) ^= 0x20;
          break;
        case 2:
          text = {text.ours + texts_[0].ours, text.plain + texts_[0].plain};
          // Text 0 can be joined to itself and double, so without a limit the texts would soon be
          // too long to split in every step.
          if (text.plain.size() > 20'000) text = Make();
          break;
        case 3: {  // joined from two parts, between characters or within one
          const size_t cut = Pick(text.plain.size() + 1);
          const string first(text.plain.substr(0, cut), encoding_);
          // The count itself isn't needed. Asking for it lets something be known of the first
          // part, which may then go over to the joined text.
          StringDBCSLen(first.storage());
          text.ours = first + string(text.plain.substr(cut), encoding_);
          break;
        }
        case 4:
        case 5:
          // Two times of three the text is cut from itself, as a loop uses it up; otherwise it
          // becomes a part of any of the twelve.
          text = Cut(texts_[Pick(3) ? &text - texts_.data() : Pick(texts_.size())]);  // used up, or a part of another
          break;
        default:
          Ask(text);
      }
    }
  }

 private:
  struct Text {
    string ours;
    std::string plain;
  };
  size_t Pick(size_t count) { return random_() % count; }

  Text Make() {
    static const char* const kPieces[] = {"a", "B", ",", ";", "é", "日", "ー", "x", ", ", "한"};
    std::string text;
    // Three times of four up to 1499 pieces, enough for several noted places of 128 characters;
    // otherwise at most 9, and perhaps none.
    for (size_t pieces = Pick(4) ? Pick(1500) : Pick(10); pieces; --pieces) text += kPieces[Pick(std::size(kPieces))];
    // The plain bytes are taken after the conversion. Whatever becomes of a character that the
    // encoding lacks, such as 日 in ASCII, both copies hold the same.
    std::string plain(ConvertEncoding(string(text, kUTF8), encoding_).Bytes());
    return {string(plain, encoding_), plain};
  }

  Text Cut(const Text& text) {  // by a few characters mostly, at one end
    const Characters all = Split(text.plain, encoding_);
    // Mostly 0 to 4 characters go, sometimes up to 1499, but never more than there are, so that
    // `left` can't wrap around.
    const size_t cut = std::min(Pick(4) ? Pick(5) : Pick(1500), all.size()), left = all.size() - cut;
    stringStorage* const storage = text.ours.storage();
    switch (Pick(3)) {
      case 0:
        return {string::Adopt(StringDBCSLeft(storage, static_cast<int32_t>(left))), Join(all, 0, left)};
      case 1:
        return {string::Adopt(StringDBCSRight(storage, static_cast<int32_t>(left))), Join(all, cut, all.size())};
      default:  // bytes, in Shift JIS perhaps within a character
        // A text has at least as many bytes as characters, so `cut` taken as bytes still lies
        // within it and substr can't throw. The library counts from 1: behind 5 bytes, Mid begins
        // at 6.
        const size_t bytes = encoding_ == kShiftJIS ? cut : Join(all, 0, cut).size();
        return {string::Adopt(StringMid2(storage, static_cast<int32_t>(bytes) + 1)), text.plain.substr(bytes)};
    }
  }

  void Ask(const Text& text) {
    Characters all = Split(text.plain, encoding_);
    stringStorage* storage = text.ours.storage();
    // Two times of three the place follows the last one, as in a loop; otherwise it is anywhere up
    // to one behind the end. All texts share last_, so it can lie far behind the end of a short
    // one.
    int32_t start = static_cast<int32_t>(last_ = Pick(3) ? last_ + 1 : Pick(all.size() + 2)) + 1;
    auto begin = static_cast<size_t>(start - 1);
    // Copies the bytes out, because the adopted text is released when the lambda returns.
    auto take = [](stringStorage* made) { return std::string(string::Adopt(made).Bytes()); };
    ASSERT_EQ(StringDBCSLen(storage), std::ssize(all));
    ASSERT_EQ(take(StringDBCSMid3(storage, start, 2)), Join(all, begin, begin + 2)) << start;
    ASSERT_EQ(take(StringDBCSLeft(storage, start)), Join(all, 0, begin + 1)) << start;
    // `begin` may lie behind the end; without the minimum the subtraction would wrap around.
    size_t behind = all.size() - std::min(all.size(), begin);
    ASSERT_EQ(take(StringDBCSRight(storage, static_cast<int32_t>(behind))), Join(all, begin, all.size())) << start;

    // The next comma: places in Shift JIS are bytes.
    string comma = ConvertEncoding(",", encoding_);
    // If `begin` is behind the end, the loop doesn't run, `match` isn't below the size either, and
    // 0 is expected.
    size_t match = begin;
    while (match < all.size() && all[match] != comma.Bytes()) ++match;
    bool inBytes = encoding_ == kShiftJIS;
    // In "日," the comma is character 1, but 日 has two bytes in Shift JIS. So the search from the
    // start has to answer 3 there, and 2 in UTF-8.
    size_t from = inBytes ? Join(all, 0, begin).size() : begin, want = inBytes ? Join(all, 0, match).size() : match;
    ASSERT_EQ(StringInStr(static_cast<int32_t>(from) + 1, storage, comma.storage()),
              match < all.size() ? static_cast<int32_t>(want) + 1 : 0);

    // An empty text has no fields; any other has one more than it has commas: "a,B," gives "a",
    // "B" and "".
    Characters fields(all.empty() ? 0 : 1);
    for (const std::string& character : all)
      character == comma.Bytes() ? fields.emplace_back() : fields.back() += character;
    ASSERT_EQ(StringCountFields(storage, comma.storage()), std::ssize(fields));
    // Goes on to the next field two times of three, like last_. Field 0 and those behind the last
    // are asked for too, and must be empty.
    size_t n = Pick(3) ? ++field_ : field_ = Pick(fields.size() + 2);
    ASSERT_EQ(take(StringNthField(storage, comma.storage(), static_cast<int32_t>(n))),
              n >= 1 && n <= fields.size() ? fields[n - 1] : "")
        << n;
  }

  uint32_t encoding_;
  std::minstd_rand random_;
  std::array<Text, 12> texts_;  // more than are remembered
  size_t last_ = 0, field_ = 0;
};

TEST(Remembered, NeverShows) {
  for (uint32_t encoding : {kASCII, kUTF8, kUTF16, kShiftJIS, kGB18030, kEUCJP, kUTF32})
    for (uint32_t seed = 1; seed <= 2; ++seed) {
      SCOPED_TRACE(encoding);
      Program(encoding, seed).Run(1000);
    }
}

TEST(Remembered, EndsWithTheText) {
  std::string bytes = "é";
  while (bytes.size() < 10'000) bytes += "é,";
  string text(bytes, kUTF8), comma(",", kUTF8);
  // Taken while `text` and `comma` exist, so that only what belongs to `copy` and `raw` can change
  // the count.
  int64_t before = CountLargeBlocks();
  string copy(bytes, kUTF8);
  // Counted from 0: the first é has 2 bytes, and each "é," behind it 3. Character 299 is the é at
  // 2 + 149 * 3 = 449, so character 300, its comma, begins at 451.
  EXPECT_EQ(CharacterStart(copy.storage(), 300), 451u);
  EXPECT_EQ(string::Adopt(StringNthField(copy.storage(), comma.storage(), 7)).Bytes(), "é");
  EXPECT_EQ(copy.GetUTF16String().Length(), CountCharacters(copy.storage()) * 2);
  string raw(bytes, kUnknownEncoding);
  // Both results live until they are compared, so equal addresses mean one kept text and not a
  // second one in the place of the first.
  EXPECT_EQ(raw.GetUTF16String().storage(), raw.GetUTF16String().storage());
  raw = string();
  copy = string();
  // Anything still remembered in a large block, such as the UTF-16 form, would be counted here.
  EXPECT_EQ(CountLargeBlocks(), before);
}

// Counts what is remembered.
struct Note {
  // Remembered makes each Note within its entry from the key, so this constructor runs once for
  // each thing known, and the destructor once when it is forgotten.
  explicit Note(int key) : key(key) { ++count; }
  ~Note() { --count; }
  bool IsFor(int wanted) const { return key == wanted; }
  static inline int count;
  int key;
};

TEST(Remembered, TakesLittleRoomAndStaysForLongTexts) {
  static auto& notes = *new Remembered<Note>;
  std::vector<string> texts, lines;
  // 10,000 bytes are above the 8,192 from which a text counts as long; the lines of 100 bytes
  // below are short.
  for (int i = 0; i < 5000; ++i) texts.push_back(string(std::string(10'000, 'x'), kUTF8));
  for (const string& text : texts) notes.Add(text.storage(), 0);
  for (int i = 0; i < 50'000; ++i) lines.push_back(string(std::string(100, 'x'), kUTF8));
  for (const string& line : lines) notes.Add(line.storage(), 0);
  for (int key = 1; key <= 1000; ++key) notes.Add(texts[0].storage(), key);
  // 5,000 long texts make the buckets grow from 512 to 8,192. With four short ones in each, that
  // is at most 32,768, and with the long ones about 37,800. Without limits it would be 56,000.
  EXPECT_LT(Note::count, 45'000);
  // The first text is left out: its key 0 was pushed out by the thousand keys added after it.
  for (const string& text : std::span(texts).subspan(1)) ASSERT_TRUE(notes.Find(text.storage(), 0));
  EXPECT_TRUE(notes.Find(texts[0].storage(), 1000));
  EXPECT_TRUE(notes.Find(lines.back().storage(), 0));
  lines.clear();
  texts.clear();
  EXPECT_EQ(Note::count, 0);
}

// A plug-in writes to texts that nobody shares, and gives others a new label.
TEST(Remembered, KnowsNothingOfAnotherEncoding) {
  string text(std::string(1000, '\x82'), kUTF8);
  // 0x82 only continues a character in UTF-8, so none begins here. In Shift JIS it is a lead byte,
  // and two of them make one character: 500.
  EXPECT_EQ(StringDBCSLen(text.storage()), 0);
  // Only one string holds the text, but the mark kRemembered is part of refCount. That makes it
  // count as shared.
  EXPECT_GT(text.storage()->refCount, 1u);
  // The entry made above keeps the old encoding, and Find passes over it because the two differ.
  text.storage()->encoding = kShiftJIS;
  EXPECT_EQ(StringDBCSLen(text.storage()), 500);
}

// However many texts take turns, and while they grow or are used up, nobody walks again over what was walked over: it
// could hold anything by now.
TEST(Remembered, ServesTextsThatChange) {
  const string line("größer\n", kUTF8), lineEnd("\n", kASCII);
  const auto scramble = [](const string& text) {
    // Writes past all sharing, so that what is known stays while the first nine tenths become
    // wrong. Of 18,000 bytes 16,200 turn into x; a new walk would count 16,200 + 1,400 = 17,600
    // characters instead of 14,000.
    memset(const_cast<char*>(text.CString()), 'x', text.Length() - text.Length() / 10);
  };
  struct {
    const char* name;
    // By how many characters a step changes the length. Mid from character 4 drops three.
    int32_t added;
    std::function<stringStorage*(stringStorage*, int32_t length)> step;
  } cases[] = {
      {"joined", 7, [&](stringStorage* text, int32_t) { return AddTexts(text, line.storage()); }},
      {"Left", -1, [](stringStorage* text, int32_t length) { return StringDBCSLeft(text, length - 1); }},
      {"Right", -1, [](stringStorage* text, int32_t length) { return StringDBCSRight(text, length - 1); }},
      {"Mid", -3, [](stringStorage* text, int32_t) { return StringDBCSMid2(text, 4); }},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<string> texts(100);
    for (string& text : texts) {
      std::string bytes;
      for (int i = 0; i < 2000; ++i) bytes += line.Bytes();
      text = string(bytes, kUTF8);
      // These two calls walk over the whole text while it is still right; afterwards only its last
      // tenth may be read again.
      ASSERT_EQ(StringDBCSLen(text.storage()), 14'000);
      ASSERT_EQ(StringCountFields(text.storage(), lineEnd.storage()), 2001);
      scramble(text);
    }
    for (int32_t length = 14'000, steps = 0; steps < 20; ++steps, length += c.added)
      for (string& text : texts) {
        text = string::Adopt(c.step(text.storage(), length));
        ASSERT_EQ(StringDBCSLen(text.storage()), length + c.added) << steps;
        if (c.added > 0) {
          // The first step makes 2,001 line ends and so 2,002 fields.
          ASSERT_EQ(StringCountFields(text.storage(), lineEnd.storage()), 2002 + steps);
        }
      }
  }
}

// Several texts grow at the same time, by statements of several joins, and are used up at both ends. Old ones are kept
// or released at any time, and what is kept must stay as it is.
TEST(Collecting, LeavesEveryTextAsItIs) {
  std::minstd_rand random(1);
  struct Text {
    string ours;
    std::string plain;
  };
  std::vector<Text> growing(3), kept;
  auto check = [](const Text& text) {
    ASSERT_EQ(text.ours.Bytes(), text.plain);
    // Each text must end with a zero although a longer one may have been built from it. The length
    // byte of the Pascal form can't exceed 255.
    ASSERT_EQ(text.ours.CString()[text.ours.Length()], 0);
    ASSERT_EQ(text.ours.PString()[0], std::min<size_t>(text.plain.size(), 255));
  };
  for (int step = 0; step < 20'000 && !HasFatalFailure(); ++step) {
    Text& text = growing[random() % growing.size()];
    // Holds the results between the joins until the step ends, as a statement a + b + c does.
    std::vector<Text> temporaries;
    for (int joins = 1 + random() % 4; joins; --joins) {
      std::string added(1 + random() % 90, static_cast<char>('a' + random() % 26));
      const Text& first = temporaries.empty() ? text : temporaries.back();
      // The new Text is complete before push_back can move the vector, so `first` is still valid
      // when it is read, but not afterwards.
      temporaries.push_back({first.ours + string(added, kUTF8), first.plain + added});
    }
    if (random() % 50 == 0) kept.push_back(text);
    // One time in three the result is dropped. The next joins then put other bytes behind the same
    // text.
    if (random() % 3) text = temporaries.back();
    for (int cuts = random() % 4; cuts && random() % 2 && !text.plain.empty(); --cuts) {
      const size_t begin = random() % 2 ? random() % 50 : 0, end = random() % 2 ? random() % 50 : 0;
      const size_t left = text.plain.size() - std::min(text.plain.size(), begin + end);
      // A cut that would leave nothing is passed over.
      if (left) text = {mid(text.ours, begin, left), text.plain.substr(begin, left)};
    }
    if (random() % 30 == 0 && !kept.empty()) std::swap(text, kept[random() % kept.size()]);
    if (random() % 100 == 0 && !text.ours.empty()) text.ours.MutableChar(0) = text.plain[0] = '!';
    if (random() % 2000 == 0) {
      // The budget falls to 0 and comes back in the middle of the work; no text may change by it.
      size_t budget = PurgeBudget();
      SetPurgeBudget(0);
      SetPurgeBudget(budget);
    }
    if (kept.size() > 20) kept.erase(kept.begin() + random() % kept.size());
    if (text.plain.size() > 150'000) text = {};
    check(text);
    if (step % 50 == 0)
      for (const Text& each : kept) check(each);
  }
}

// Most bytes are there already, however many texts take turns: each finds the block of the one before.
TEST(Collecting, FinishesTextsInTheSameBlocks) {
  const string line(std::string(10, 'x'), kUTF8);
  const std::function<string(const string&)> steps[] = {
      [&](const string& text) { return text + line; },
      [&](const string& text) { return text + line + line + line; },
      [](const string& text) { return left(text, static_cast<int>(text.Length()) - 1); },
      [](const string& text) { return mid(text, 10); },
      [&](const string& text) { return mid(text, 10) + line; },
  };
  for (auto& step : steps) {
    SCOPED_TRACE(&step - steps);
    std::vector<string> texts(100);
    for (string& text : texts) text = string(std::string(100'000, 'a'), kUTF8);
    std::vector<std::set<stringStorage*>> blocks(texts.size());
    for (int round = 0; round < 30; ++round)
      for (size_t i = 0; i < texts.size(); ++i) {
        texts[i] = step(texts[i]);
        const bool isNew = blocks[i].insert(texts[i].storage()).second;
        // For 15 rounds a text may come to new addresses. From then on each result must lie where
        // this same text has lain before.
        ASSERT_TRUE(round < 15 || !isNew) << round;
      }
  }
}

TEST(Collecting, KeepsABlockForEachJoinAndNoneBehindTheText) {
  size_t budget = PurgeBudget();
  int64_t before = CountLargeBlocks();
  string line(std::string(1000, 'x'), kUTF8), text;
  for (int i = 0; i < 1000; ++i) text = text + line;
  EXPECT_EQ(CountLargeBlocks(), before + 3);  // the line, the text, and a free block for the next join
  text = string();
  EXPECT_EQ(CountLargeBlocks(), before + 1);
  // What the joins took from the budget has to be given back with the text.
  EXPECT_EQ(PurgeBudget(), budget);

  // Each of two joins in a statement finds its block again, also when they are long.
  text = string(std::string(20 << 20, 'x'), kUTF8);
  for (int i = 0; i < 5; ++i) text = text + line + line;
  // The line, the text, and a free block for each of the two joins.
  EXPECT_EQ(CountLargeBlocks(), before + 4);
  text = string();
  EXPECT_EQ(CountLargeBlocks(), before + 1);

  std::vector<string> texts(20);  // that grow in turn
  for (int i = 0; i < 2000; ++i) texts[i % 20] = texts[i % 20] + line;
  // The line, and for each of the 20 texts its own block and a free one: 41.
  EXPECT_EQ(CountLargeBlocks(), before + 1 + 2 * 20);
}
}  // namespace
}  // namespace qz
