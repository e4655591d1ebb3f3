/*
 * Tests the streams from the bottom up: first FileHandle, which keeps its bytes in memory, then
 * InputStream, OutputStream and LineReader, then the runtime functions behind the BinaryStream,
 * TextInputStream and TextOutputStream objects. Small helpers build these objects from a string,
 * an opened file or a created one, and take over the references that the runtime functions return.
 * The checks compare exact bytes, positions and errors, so a change of byte order, line end or
 * length format shows up here. Within a test the order of calls matters, since a read or write
 * goes on where the last one stopped.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <chrono>
#include <sstream>

#include "files/FileIO/CreatedFile.h"
#include "files/FileIO/FileStreams.h"
#include "files/FileIO/LineReader.h"
#include "files/FileIO/MemoryStreams.h"
#include "files/FileIO/runFileAccess.h"
#include "files/FolderItem.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/values/MemoryBlock.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Memory.h"
#include "support/TestFolder.h"
#include "values/MemoryBlock.h"

using namespace std::literals;

namespace qz {
namespace {
// Adopt takes over the reference that the runtime function returned, so the text is released here
// and the caller keeps a plain copy.
std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }
string Raw(std::string_view bytes) { return string(bytes, kUnknownEncoding); }

// The stream lies over a string, so it can be read but not written; a test below counts on the
// failing write.
Object Reading(std::string_view bytes) {
  auto stream = Object::Adopt(CreateInstance(BinaryStreamClass()));
  BinaryStringStringCtor(stream.get(), Raw(bytes).storage());
  return stream;
}
// The object made owns the file from here on. EXPECT_TRUE doesn't stop the test, so make runs even
// if the file couldn't be opened.
Object Opened(const std::string& path, Access access, auto make) {
  auto file = std::make_unique<DataFile>();
  EXPECT_TRUE(file->Open(path, access));
  return Object::Adopt(make(std::move(file)));
}
Object Created(const std::string& path, auto make) {
  auto file = std::make_unique<CreatedFile>();
  EXPECT_TRUE(file->Create(path, "????"_type, "????"_type));
  return Object::Adopt(make(std::move(file)));
}
// The fields of the classes are private: compiled code reaches them through the class table.
intptr_t ParameterOf(const Object& object, std::string_view property) {
  // The setters need the property's parameter from the class table, so the object's own class is
  // looked up first and then the name in it.
  for (ObjectDefinition* definition : {BinaryStreamClass(), TextOutputStreamClass(), MemoryBlockClass()})
    if (definition->runtimeClass == object->runtimeClass)
      for (InstanceVariable& each : definition->properties)
        if (each.name == property) return each.parameter;
  // Reached for another class as well as for an unknown property; the test fails but runs on with
  // 0.
  ADD_FAILURE() << property;
  return 0;
}
// Serves streams and memory blocks alike, as ParameterOf finds the property in the class of the
// object given.
void SetLittleEndian(const Object& object) { boolSetter(object.get(), ParameterOf(object, "LittleEndian"), 1); }

TEST(RandomAccessMechanism, PacksIntegers) {
  // The first byte holds the low 6 bits, 0x40 as the sign and 0x80 for "more follows"; later bytes
  // hold 7 bits each. 300 is 4 * 64 + 44, so it becomes 0x2C | 0x80 = 0xAC, then 0x04. INT32_MIN
  // goes without the sign bit: its magnitude, 0x10 << 27, wraps to the same value.
  struct {
    int32_t value;
    std::string_view bytes;
  } cases[] = {{0, "\0"sv},
               {63, "\x3F"},
               {64, "\x80\x01"},
               {300, "\xAC\x04"},
               {8191, "\xBF\x7F"},
               {8192, "\x80\x80\x01"},
               {1000000, "\x80\x89\x7A"},
               {-1, "\x41"},
               {-64, "\xC0\x01"},
               {INT32_MAX, "\xBF\xFF\xFF\xFF\x0F"},
               {-INT32_MAX, "\xFF\xFF\xFF\xFF\x0F"},
               {INT32_MIN, "\x80\x80\x80\x80\x10"}};
  for (auto& each : cases) {
    FileHandle stream;
    ASSERT_TRUE(stream.WriteEncodedInt(each.value));
    EXPECT_EQ(stream.Bytes(), each.bytes) << each.value;
    stream.SeekFromStart(0);
    // No case has the value 1, so a read that stores nothing is noticed, even where 0 is expected.
    int32_t read = 1;
    EXPECT_TRUE(stream.ReadEncodedInt(read));
    EXPECT_EQ(read, each.value);
    // Without its last byte the number is either gone or ends in a byte that promises another;
    // both must fail rather than give a part of the value.
    stream.SetLength(each.bytes.size() - 1);
    stream.SeekFromStart(0);
    EXPECT_FALSE(stream.ReadEncodedInt(read)) << each.value;
  }
}

TEST(FileHandle, GrowsAndIsCut) {
  FileHandle stream;
  char byte;
  // Starts at 5 to show that a failing read sets the count to 0.
  int32_t actual = 5;
  EXPECT_FALSE(stream.ReadData(&byte, 1, &actual));
  EXPECT_EQ(actual, 0);
  stream.SetLittleEndian();
  EXPECT_TRUE(stream.WriteShort(0x1234) && stream.WriteDouble(1) && stream.WriteLine(Raw("ab")));
  // Until this call doubles stay big-endian even in a little-endian stream: the first 1.0 begins
  // with 3F F0, the second ends with F0 3F.
  stream.SetDoublesFollowByteOrder();
  EXPECT_TRUE(stream.WriteDouble(1));
  EXPECT_EQ(stream.Bytes(), "\x34\x12\x3F\xF0\0\0\0\0\0\0ab\r\0\0\0\0\0\0\xF0\x3F"sv);
  // A seek beyond the end succeeds but stops at the end: 2 + 8 + 3 + 8 = 21 bytes.
  EXPECT_TRUE(stream.SeekFromStart(100));
  EXPECT_EQ(stream.GetPosition(), 21u);
  // Cutting the stream takes the position along, from 21 back to 2.
  EXPECT_TRUE(stream.SetLength(2));
  EXPECT_EQ(stream.GetPosition(), 2u);
  // Extract hands the bytes over and leaves the stream empty.
  EXPECT_EQ(Take(stream.Extract().Detach()), "\x34\x12");
  EXPECT_EQ(stream.GetLength(), 0u);
}

TEST(FileStreams, StoresTextsWithTheirLengths) {
  FileHandle stream;
  OutputStream out(&stream, kMacRoman);
  // Bytes of unknown encoding are stored as they are, 6 of them here, and not converted to
  // MacRoman.
  EXPECT_TRUE(out.WriteEncodedString(Raw("h\xC3\xA9llo")) && out.WriteEncodedInt(-1) && out.WriteEncodedInt(70000));
  // The "é" has a known encoding, so it is converted, to 0x8E. The number at the end is later read
  // as the length of a text that never comes.
  EXPECT_TRUE(out.WriteLine(string("\xC3\xA9", kUTF8)) && out.WriteEncodedInt(1 << 30));
  EXPECT_EQ(stream.Bytes().substr(0, 7), "\x06h\xC3\xA9llo");
  stream.SeekFromStart(0);
  InputStream in(&stream);
  string text;
  int16_t low;
  char line[2];
  EXPECT_TRUE(in.ReadEncodedString(text));
  EXPECT_EQ(text.Bytes(), "h\xC3\xA9llo");
  // This reads the -1 as a length: a negative one gives an empty text and is no failure.
  EXPECT_TRUE(in.ReadEncodedString(text));
  EXPECT_TRUE(text.empty());
  // Only the low 16 bits are kept: 70000 - 65536 = 4464.
  EXPECT_TRUE(in.ReadEncodedShort(low));
  EXPECT_EQ(low, 4464);
  EXPECT_TRUE(in.ReadData(line, 2));
  EXPECT_EQ(std::string_view(line, 2), "\x8E\r");
  EXPECT_FALSE(in.ReadEncodedString(text)) << "a length without its text";

  // A reader without a stream fails and raises one alert instead of crashing.
  EXPECT_FALSE(InputStream(nullptr).ReadEncodedShort(low));
  EXPECT_EQ(TakeAlerts().size(), 1u);
}

TEST(BinaryStream, ReadsNumbersInBothByteOrders) {
  // By offset: 0 holds -2 in 16 bits, 2 holds 0x1234, 4 holds the float 1.0, 8 holds -2 in 64
  // bits, and 16 a byte that is neither 0 nor 1.
  std::string_view bytes = "\xFF\xFE\x12\x34\x3F\x80\0\0\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFE\x02"sv;
  Object stream = Reading(bytes);
  RuntimeObject* s = stream.get();
  // Moves the stream and returns it, so that each read below can name its own starting offset.
  auto back = [&](uint64_t position) {
    BinaryStreamSetPosition(s, 0, position);
    return s;
  };
  EXPECT_EQ(BinaryStreamReadUInt16(s), 65534u);
  EXPECT_EQ(BinaryStreamReadInt16(back(0)), -2);
  EXPECT_EQ(BinaryStreamReadShort(back(0)), -2);
  EXPECT_EQ(BinaryStreamReadByte(back(0)), 255);
  EXPECT_EQ(BinaryStreamReadInt8(back(0)), -1);
  EXPECT_EQ(BinaryStreamReadUInt8(back(0)), 255u);
  EXPECT_EQ(BinaryStreamReadLong(back(0)), -126412);
  EXPECT_EQ(BinaryStreamReadUInt32(back(0)), 0xFFFE1234u);
  EXPECT_EQ(BinaryStreamReadFloat(back(4)), 1.0);
  // No seek here: the float ended at 8, this number ends at 16, and the boolean takes the last
  // byte, which brings the stream to its end.
  EXPECT_EQ(BinaryStreamReadInt64(s), -2);
  EXPECT_TRUE(BinaryStreamReadBoolean(s));
  EXPECT_TRUE(BinaryStreamEOF(s));
  // Two bytes are left for a number of four: the result is 0, and the position still goes to the
  // end.
  EXPECT_EQ(BinaryStreamReadLong(back(bytes.size() - 2)), 0);
  EXPECT_EQ(BinaryStreamGetPosition(s, 0), bytes.size());
  SetLittleEndian(stream);
  EXPECT_EQ(BinaryStreamReadShort(back(2)), 0x3412);
  // Byte order applies to numbers only; plain reads keep the bytes in place. A count beyond the
  // end gives what is left, and one of 0 or less gives null.
  EXPECT_EQ(Take(BinaryStreamRead(back(1), 3, nullptr)), "\xFE\x12\x34");
  EXPECT_EQ(Take(BinaryStreamRead(back(15), INT32_MAX, nullptr)), "\xFE\x02");
  for (int32_t count : {0, -1, INT32_MIN}) EXPECT_EQ(BinaryStreamRead(back(0), count, nullptr), nullptr);

  BinaryStreamWriteByte(s, 1);
  EXPECT_TRUE(BinaryStreamHasError(s));
  BinaryStreamClose(s);
  // The failed write's error outlives Close. A closed binary stream is at its end, reads 0, has
  // length 0 and gives -1 as its handle.
  EXPECT_EQ(BinaryStreamLastErrorGetter(s, 0), 100);
  EXPECT_TRUE(BinaryStreamEOF(s));
  EXPECT_EQ(BinaryStreamReadByte(s) + static_cast<int>(BinaryStreamGetLength(s, 0)), 0);
  EXPECT_EQ(BinaryStreamHandleGetter(s, 4), -1);
  BinaryStreamFlush(s);
}

TEST(BinaryStream, WritesFiles) {
  TestFolder folder;
  Object stream = Created(folder / "data", NewBinaryStream);
  RuntimeObject* s = stream.get();
  BinaryStreamWriteInt16(s, 0x1234);
  BinaryStreamWriteFloat(s, 1);
  SetLittleEndian(stream);
  // Cut to its low 16 bits, 0x1234, and written as 34 12, since the byte order has just changed.
  BinaryStreamWriteShort(s, 0x51234);
  BinaryStreamWriteInt64(s, -2);
  // Any true value is stored as 1.
  BinaryStreamWriteBoolean(s, 5);
  // The length is a single byte, so 300 characters are cut to 255; a null text is written as
  // length 0.
  BinaryStreamWritePString(s, Raw(std::string(300, 'p')).storage());
  BinaryStreamWritePString(s, nullptr);
  BinaryStreamWrite(s, Raw("end").storage());
  // The first text begins after 2 + 4 + 2 + 8 + 1 = 17 bytes.
  BinaryStreamSetPosition(s, 0, 17);
  EXPECT_EQ(Take(BinaryStreamReadPString(s, nullptr)), std::string(255, 'p'));
  BinaryStreamClose(s);
  EXPECT_EQ(folder.Read("data"), "\x12\x34\x3F\x80\0\0\x34\x12\xFE\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01"s + "\xFF" +
                                     std::string(255, 'p') + "\0end"s);
}

TEST(BinaryStream, WorksOnAMemoryBlock) {
  auto block = Object::Adopt(newMemoryBlock(2));
  // The stream takes its byte order from the block, and the block of 2 bytes grows to hold the 4
  // that are written.
  SetLittleEndian(block);
  auto stream = Object::Adopt(CreateInstance(BinaryStreamClass()));
  BinaryStringMemoryBlockCtor(stream.get(), block.get());
  BinaryStreamWriteLong(stream.get(), 0x01020304);
  BinaryStreamClose(stream.get());
  auto bytes = BytesOf(block.get());
  EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "\x04\x03\x02\x01");
  EXPECT_EQ(Caught([&] { BinaryStringMemoryBlockCtor(stream.get(), nullptr); }), "NilObjectException");
  EXPECT_EQ(Caught([&] { BinaryStreamHandleCtor(stream.get(), 0, 7); }), "UnsupportedFormatException");
}

// The block may be all that keeps other objects alive, and releasing them runs the application's code.
TEST(BinaryStream, IsReleasedWhileItCloses) {
  // Static, because the monitor is a lambda without captures and can't reach locals.
  static RuntimeObject *block, *stream;
  block = newMemoryBlock(2);
  stream = CreateInstance(BinaryStreamClass());
  BinaryStringMemoryBlockCtor(stream, block);
  // Now the stream holds the last reference to the block. Close drops it, the block's end releases
  // the stream, and Close must cope with losing its own object midway.
  RuntimeUnlockObject(block);
  SetObjectDestructionMonitor([](RuntimeObject* object) {
    if (object == block) RuntimeUnlockObject(stream);
  });
  BinaryStreamClose(stream);
  // Must be reset, or the monitor would go on comparing objects of later tests with a dead
  // pointer.
  SetObjectDestructionMonitor(nullptr);
}

TEST(BinaryStream, NeedsAnObject) {
  BinaryStringStringCtor(nullptr, nullptr);
  BinaryStringMemoryBlockCtor(nullptr, nullptr);
  BinaryStreamHandleCtor(nullptr, 0, 4);
  EXPECT_EQ(BinaryStreamReadLong(nullptr), 0);
  EXPECT_EQ(TextInputStreamReadLine(nullptr, nullptr), nullptr);
  // One alert for each of the five calls above, and null or 0 as the result where there is one.
  EXPECT_EQ(TakeAlerts().size(), 5u);
}

// Line ends at every place around the reader's buffer.
TEST(TextInputStream, FindsLinesAcrossItsBuffer) {
  for (size_t length : {0u, 1u, 5u, 32766u, 32767u, 32768u, 32769u, 70000u})
    for (auto [end, encoding] : {std::pair{"\r\n"sv, kUTF8},
                                 {"\r"sv, kUTF8},
                                 {"\n"sv, kMacRoman},
                                 {"\0\r\0\n"sv, kUTF16},
                                 {"\0\0\0\r\0\0\0\n"sv, kUTF32},
                                 {"\n\0"sv, 0x14000100u}}) {
      // Rounded down to whole units of 4 bytes, so that line ends in UTF-16 and UTF-32 stay
      // aligned: 32767 gives 32764.
      std::string line(length / 4 * 4, 'x');  // as UTF-16, "xx" is a letter
      std::string bytes = line + std::string(end) + line + std::string(end) + line;
      FilePtr stream;
      stream.Open(bytes);
      LineReader reader(stream);
      for (int i = 0; i < 3; ++i) {
        string read = reader.ReadLine(encoding);
        ASSERT_EQ(read.Bytes(), line) << length << " " << encoding << " " << i;
        // The last line has no end, hence the minimum: with 4 letters and "\r\n" the positions are
        // 6, 12 and 16, not 18.
        ASSERT_EQ(reader.GetPosition(), std::min(bytes.size(), (i + 1) * (line.size() + end.size())));
      }
      EXPECT_TRUE(reader.IsEOF());
      EXPECT_TRUE(reader.ReadLine(encoding).empty());
    }
}

TEST(TextInputStream, ReadsLinesAndTexts) {
  TestFolder folder;
  Object stream = Opened(folder.Write("text", "a\r\nb\rc\n\nrest"), Access::kRead, NewTextInputStream);
  RuntimeObject* s = stream.get();
  string first = string::Adopt(TextInputStreamReadLine(s, nullptr));
  EXPECT_EQ(first.Bytes(), "a");
  EXPECT_EQ(first.Encoding(), kUTF8);
  // The position counts what was handed out, both bytes of the line end included, and not what the
  // reader has buffered ahead.
  EXPECT_EQ(TextInputStreamGetPosition(s, 0), 3u);
  for (const char* line : {"b", "c", ""}) EXPECT_EQ(Take(TextInputStreamReadLine(s, nullptr)), line);
  EXPECT_EQ(Take(TextInputStreamRead(s, 2, nullptr)), "re");
  // A given encoding ends up on the text; the first line, read without one, came out as UTF-8.
  auto roman = Object::Adopt(GetEncodingObjectFromCode(kMacRoman));
  string rest = string::Adopt(TextInputStreamReadAll(s, roman.get()));
  EXPECT_EQ(rest.Bytes(), "st");
  EXPECT_EQ(rest.Encoding(), kMacRoman);
  EXPECT_TRUE(TextInputStreamEOF(s));
  EXPECT_EQ(TextInputStreamReadAll(s, nullptr), nullptr);
  // Going back makes all 12 bytes readable again, after the end was reached.
  TextInputStreamSetPosition(s, 0, 0);
  EXPECT_EQ(Take(TextInputStreamReadAll(s, nullptr)).size(), 12u);
  TextInputStreamClose(s);
  // Unlike a closed binary stream, a closed text stream isn't at its end.
  EXPECT_FALSE(TextInputStreamEOF(s));
  EXPECT_EQ(TextInputStreamReadLine(s, nullptr), nullptr);
}

// The system tells no length for this file, and too little for one that grows.
TEST(TextInputStream, ReadsNoMoreThanItIsAskedFor) {
  for (auto make : {NewBinaryStream, NewTextInputStream}) {
    Object stream = Opened("/proc/self/status", Access::kRead, make);
    auto read = make == NewBinaryStream ? BinaryStreamRead : TextInputStreamRead;
    std::string first = Take(read(stream.get(), 3, nullptr)), second = Take(read(stream.get(), 500, nullptr));
    // The second read must go on exactly where the first stopped: "Nam", then "e:".
    EXPECT_EQ(first + second.substr(0, 2), "Name:");
    EXPECT_EQ(second.size(), 500u);
  }
}

TEST(TextInputStream, LosesNothingForLackOfMemory) {
  TestFolder folder;
  std::string line(100'000, 'x');
  std::string path = folder.Write("text", line + "\nthe rest" + line);
  bool hasFailed = true;
  // Goes on with larger n until a whole pass meets no failure.
  for (int n = 1; hasFailed; ++n) {
    Object stream = Opened(path, Access::kRead, NewTextInputStream);
    hasFailed = false;
    auto read = [&](auto function) {  // again after a failure
      std::string text;
      auto once = [&] { text = Take(function(stream.get(), nullptr)); };
      {
        // Lives only in this inner block, so the second try below has memory again. That try must
        // return the complete text: a failed read may not use up any of it.
        FailingMemory memory(n);
        std::string raised = Caught(once);
        if (!memory.failed()) return text;
        EXPECT_EQ(raised, "OutOfMemoryException") << n;
      }
      hasFailed = true;
      once();
      return text;
    };
    // Compared inside EXPECT_TRUE, which keeps 100,000 letters out of a failure's message.
    EXPECT_TRUE(read(TextInputStreamReadLine) == line) << n;
    EXPECT_TRUE(read(TextInputStreamReadAll) == "the rest" + line) << n;
  }
}

TEST(TextOutputStream, EndsLinesInTheTextsEncoding) {
  TestFolder folder;
  Object stream = Created(folder / "text", NewTextOutputStream);
  RuntimeObject* s = stream.get();
  TextOutputStreamWriteLine(s, Raw("a").storage());
  TextOutputStreamWriteLine(s, string("\0b"sv, kUTF16).storage());
  // This delimiter has a known encoding and is converted to that of each text, giving "\0\n" in
  // UTF-16. The raw one set later is written byte for byte.
  stringSetter(s, ParameterOf(stream, "Delimiter"), string("\n").storage());
  TextOutputStreamWriteLine(s, string("\0c"sv, kUTF16).storage());
  stringSetter(s, ParameterOf(stream, "Delimiter"), Raw("\r\n").storage());
  TextOutputStreamWriteLine(s, string("\0d"sv, kUTF16).storage());
  // A null text still ends its line, here with the bare delimiter.
  TextOutputStreamWriteLine(s, nullptr);
  TextOutputStreamWrite(s, string("e").storage());
  TextOutputStreamClose(s);
  // After Close a write is dropped, and no error is set.
  TextOutputStreamWrite(s, string("lost").storage());
  EXPECT_EQ(folder.Read("text"), "a\r\0b\0\r\0c\0\n\0d\r\n\r\ne"sv);
  EXPECT_EQ(TextOutputStreamLastErrorGetter(s, 0), 0);
}

// Four programs begin together, and none finds the log. Lines of all lengths, some written in pieces.
TEST(TextOutputStream, SharesALogWithOtherPrograms) {
  constexpr int kPrograms = 4;
  TestFolder folder;
  // Depends on its arguments alone, so the parent can rebuild each line. Every 50th may be long:
  // number 50 has 1850 letters, number 7 has 259 % 200 = 59.
  auto lineOf = [](int program, int number) {
    return std::to_string(program) + " " + std::to_string(number) + " " +
           std::string(static_cast<size_t>(number * 37 % (number % 50 ? 200 : 9000)), static_cast<char>('a' + program));
  };
  std::vector<pid_t> programs;
  for (int program = 0; program < kPrograms; ++program) {
    programs.push_back(fork());
    if (programs.back()) continue;
    auto log = Object::Adopt(NewFolderItem(folder / "log")), stream = Object();
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    int number = 0;
    for (; std::chrono::steady_clock::now() < end; ++number) {
      // Opens the log anew every 100 lines, so opening, too, happens while others write.
      if (number % 100 == 0) stream = Object::Adopt(FolderItemAppendTextFile(log.get()));
      std::string line = lineOf(program, number);
      // Every third line goes out as three characters and then the rest; nobody else's text may
      // come between.
      if (number % 3 == 0) TextOutputStreamWrite(stream.get(), Raw(line.substr(0, 3)).storage());
      TextOutputStreamWriteLine(stream.get(), Raw(line.substr(number % 3 == 0 ? 3 : 0)).storage());
    }
    TextOutputStreamClose(stream.get());
    // Leaves the count where the parent can compare it with the lines found.
    folder.Write(std::to_string(program), std::to_string(number));
    // Leaves without destructors, so the child neither runs on through the tests nor tears down
    // what it shares with the parent.
    _exit(0);
  }
  for (pid_t program : programs) waitpid(program, nullptr, 0);

  int found[kPrograms] = {};
  std::istringstream log(folder.Read("log"));
  for (std::string line; std::getline(log, line, '\r');) {
    int program = line[0] - '0';
    ASSERT_TRUE(program >= 0 && program < kPrograms) << line;
    // Programs may alternate in any way, but each one's lines must be whole and in order.
    ASSERT_EQ(line, lineOf(program, found[program]++));
  }
  for (int program = 0; program < kPrograms; ++program) {
    EXPECT_EQ(std::to_string(found[program]), folder.Read(std::to_string(program)));
    // More than 100 lines means that each program has opened the log at least twice.
    EXPECT_GT(found[program], 100);
  }
}
}  // namespace
}  // namespace qz
