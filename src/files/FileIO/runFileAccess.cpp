/*
 * Gives the language its BinaryStream, TextInputStream and TextOutputStream classes. Each object
 * begins with a Stream, whose mechanism does the actual reading and writing, and the helpers at
 * the top work on all three classes through that common beginning. A constructor or one of the New
 * functions puts the mechanism in place by way of Open; closing takes it out again and keeps its
 * last error for later questions. Calls on a closed stream mostly do nothing or answer with zero
 * or null. TextInputStream reads through a LineReader on top of the mechanism, which has to be
 * deleted before the mechanism is.
 */
#include "files/FileIO/runFileAccess.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "files/FileIO/DataFile.h"
#include "files/FileIO/FSSpecs.h"
#include "files/FileIO/LineReader.h"
#include "files/FileIO/MemoryStreams.h"
#include "platform/saving.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/strings/lineendings.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/Interfaces.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"
#include "values/MemoryBlock.h"

namespace qz {
namespace {
constexpr char kFile[] = "runFileAccess";

// ---- What the three classes share ----

struct Stream {
  // The three classes below have a Stream as their first member, so that Instance<Stream> fits an
  // object of each of them. Keep it first there.
  RuntimeObject object;
  // Owned, though it is a plain pointer: Open takes it out of a unique_ptr and puts the old one
  // back into another, and Release deletes it.
  RandomAccessMechanism* mechanism;  // null once it is closed
  // What LastErrorCode answers after closing, including an error that came up in the closing
  // itself.
  int32_t savedError;
};
// Null has two meanings here: no object at all, which is reported, or a closed stream, which is
// not. Callers need just the one test for both.
RandomAccessMechanism* Mechanism(RuntimeObject* stream) {
  if (stream) [[likely]]
    return Instance<Stream>(stream)->mechanism;
  FailedAssertion(kFile, 0, "stream");
  return nullptr;
}

// Closes the old mechanism, if there is one.
void Open(RuntimeObject* stream, std::unique_ptr<RandomAccessMechanism> mechanism) {
  if (!stream) return FailedAssertion(kFile, 0, "stream");
  Object held(stream);  // a MemoryBlock that is released may run the application's code
  // The new mechanism is in its place before the old one is closed. Code that runs during the
  // closing therefore finds the stream in its new state, and not a pointer to something half
  // closed.
  std::unique_ptr<RandomAccessMechanism> old(std::exchange(Instance<Stream>(stream)->mechanism, mechanism.release()));
  // Nothing was open, so savedError stays as it is. That way a second Close doesn't wipe out the
  // error that the first one left.
  if (!old) return;
  old->Close();
  // Read after Close, so that a failure while closing counts, and before old is destroyed at the
  // end of the function. The reference in held keeps the stream itself valid up to here.
  Instance<Stream>(stream)->savedError = old->lastError();
}
// Opening with nothing is closing: the old mechanism is closed, its error saved and the pointer
// left null.
void Close(RuntimeObject* stream) { Open(stream, nullptr); }
// Closes it, too, but not a file for which the time hasn't come: see CreatedFile.
void Release(RuntimeObject* stream) { delete std::exchange(Instance<Stream>(stream)->mechanism, nullptr); }
// The file is opened apart from the stream first. If the handle or its type is refused, this
// raises an exception and hasn't touched the mechanism that the stream had.
void OpenHandle(RuntimeObject* stream, int32_t handle, int32_t type) {
  if (!stream) return FailedAssertion(kFile, 0, "stream");
  auto file = std::make_unique<DataFile>();
  if (!file->OpenFromHandle(handle, type)) return void(RaiseExceptionClass(UnsupportedFormatExceptionClass()));
  Open(stream, std::move(file));
}
// No mechanism means that there was nothing to open, and then no object is made either: the
// application gets Nil. Should the object itself not come about, the unique_ptr destroys the
// mechanism on return.
RuntimeObject* NewStream(ObjectDefinition* definition, std::unique_ptr<RandomAccessMechanism> mechanism) {
  RuntimeObject* stream = mechanism ? CreateInstance(definition) : nullptr;
  if (stream) Open(stream, std::move(mechanism));
  return stream;
}

// Asks the mechanism while there is one and the saved error afterwards. It doesn't go through
// Mechanism, because a closed stream has a proper answer here and because the message belongs in
// the assertion. The message has no part in the result.
int32_t LastError(RuntimeObject* stream, const char* message = nullptr) {
  if (!stream) return FailedAssertion(kFile, 0, "obj", message), 0;
  RandomAccessMechanism* mechanism = Instance<Stream>(stream)->mechanism;
  return mechanism ? mechanism->lastError() : Instance<Stream>(stream)->savedError;
}
// Answers -1 when there is no object or the stream is closed.
int32_t FileHandleOf(RuntimeObject* stream, int32_t type) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  if (!mechanism) return -1;
  // Whoever gets it may write there, and close it.
  const std::string* path = PathFrom(mechanism->GetFileHandle(RandomAccessMechanism::kMacFileSpecPointer));
  // Has to happen before the handle is given out below. A mechanism that names no path is passed
  // over.
  if (path) SettleFiles(LookAt::kFile, *path);
  return mechanism->GetFileHandle(type);
}
// The bytes go out as they are, without a change of encoding. Both the binary and the text stream
// write their strings through here.
void Write(RuntimeObject* stream, const string& text) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  if (mechanism) mechanism->WriteData(text.CString(), text.Length());
}
}  // namespace

// ---- BinaryStream ----

namespace {
struct BinaryStream {
  Stream stream;
  // The LittleEndian property is bound straight to this field. Get and Put look at it for each
  // number, so an application may switch the order in the middle of a stream.
  uint8_t littleEndian;
};
// Doesn't check for null: Get and Put ask only once Mechanism has given them something, which
// proves that the object is there.
bool IsLittle(RuntimeObject* stream) { return Instance<BinaryStream>(stream)->littleEndian; }

// T decides how many bytes are read and whether they are signed; the exported functions then widen
// the result. The bytes 01 02 as uint16_t make 258 in big-endian order and 513 in little-endian. A
// closed stream gives the 0 that value starts with.
template <class T>
T Get(RuntimeObject* stream) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  T value = 0;
  if (mechanism) mechanism->ReadNumber(value, !IsLittle(stream));
  return value;
}
// T comes from the argument, so the cast at the caller sets the number of bytes written. Without
// its cast, WriteByte would write four of them.
template <class T>
void Put(RuntimeObject* stream, T value) {
  if (RandomAccessMechanism* mechanism = Mechanism(stream)) mechanism->WriteNumber(value, !IsLittle(stream));
}
}  // namespace

ObjectDefinition* BinaryStreamClass() {
  // Built by the first call and shared by the later ones. The declared types have to suit the
  // functions: ReadSingle returns a Double because BinaryStreamReadFloat returns a double. Some
  // names share their code, such as ReadInt32 with ReadLong, and ReadError with WriteError.
  static ObjectDefinition* const definition = Define(
      {.name = "BinaryStream",
       .objectSize = sizeof(BinaryStream),
       .initializer = Code<BinaryStreamInitializer>(),
       .finalizer = Code<BinaryStreamDestructor>(),
       .properties = {Field("LittleEndian As Boolean", QZ_FIELD(BinaryStream, littleEndian)),
                      Property<BinaryStreamGetLength, BinaryStreamSetLength>("Length As UInt64"),
                      Property<BinaryStreamGetPosition, BinaryStreamSetPosition>("Position As UInt64"),
                      Property<BinaryStreamLastErrorGetter>("LastErrorCode As Integer")},
       .methods = {Method<BinaryStreamReadByte>("ReadByte() As Integer"),
                   Method<BinaryStreamReadShort>("ReadShort() As Integer"),
                   Method<BinaryStreamReadLong>("ReadLong() As Integer"),
                   Method<BinaryStreamWriteByte>("WriteByte(value As Integer)"),
                   Method<BinaryStreamWriteShort>("WriteShort(value As Integer)"),
                   Method<BinaryStreamWriteLong>("WriteLong(value As Integer)"),
                   Method<BinaryStreamReadInt8>("ReadInt8() As Int8"),
                   Method<BinaryStreamReadInt16>("ReadInt16() As Int16"),
                   Method<BinaryStreamReadLong>("ReadInt32() As Integer"),
                   Method<BinaryStreamReadInt64>("ReadInt64() As Int64"),
                   Method<BinaryStreamReadUInt8>("ReadUInt8() As UInt8"),
                   Method<BinaryStreamReadUInt16>("ReadUInt16() As UInt16"),
                   Method<BinaryStreamReadUInt32>("ReadUInt32() As UInt32"),
                   Method<BinaryStreamReadUInt64>("ReadUInt64() As UInt64"),
                   Method<BinaryStreamReadPString>("ReadPString(encoding As TextEncoding = Nil) As String"),
                   Method<BinaryStreamReadFloat>("ReadSingle() As Double"),
                   Method<BinaryStreamReadDouble>("ReadDouble() As Double"),
                   Method<BinaryStreamReadBoolean>("ReadBoolean() As Boolean"),
                   Method<BinaryStreamRead>("Read(byteCount As Integer, encoding As TextEncoding = Nil) As String"),
                   Method<BinaryStreamWriteInt8>("WriteInt8(value As Int8)"),
                   Method<BinaryStreamWriteInt16>("WriteInt16(value As Int16)"),
                   Method<BinaryStreamWriteLong>("WriteInt32(value As Integer)"),
                   Method<BinaryStreamWriteInt64>("WriteInt64(value As Int64)"),
                   Method<BinaryStreamWriteUInt8>("WriteUInt8(value As UInt8)"),
                   Method<BinaryStreamWriteUInt16>("WriteUInt16(value As UInt16)"),
                   Method<BinaryStreamWriteUInt32>("WriteUInt32(value As UInt32)"),
                   Method<BinaryStreamWriteUInt64>("WriteUInt64(value As UInt64)"),
                   Method<BinaryStreamWritePString>("WritePString(value As String)"),
                   Method<BinaryStreamWriteFloat>("WriteSingle(value As Double)"),
                   Method<BinaryStreamWriteDouble>("WriteDouble(value As Double)"),
                   Method<BinaryStreamWriteBoolean>("WriteBoolean(value As Boolean)"),
                   Method<BinaryStreamWrite>("Write(value As String)"),
                   Method<BinaryStreamClose>("Close()"),
                   Method<BinaryStreamFlush>("Flush()"),
                   Method<BinaryStreamHasError>("WriteError() As Boolean"),
                   Method<BinaryStreamEOF>("EOF() As Boolean"),
                   Method<BinaryStreamHasError>("ReadError() As Boolean"),
                   Method<BinaryStringStringCtor>("Constructor(aString As String)"),
                   Method<BinaryStringMemoryBlockCtor>("Constructor(aMemoryBlock As MemoryBlock)"),
                   Method<BinaryStreamHandleCtor>("Constructor(handle As Integer, type As Integer)"),
                   Method<BinaryStreamHandleGetter>("Handle(type As Integer) As Integer")},
       .interfaces = {ReadableInterface(), WriteableInterface()}});
  return definition;
}

// The stream starts out big-endian, whatever the mechanism; the constructor for a MemoryBlock is
// what takes over another order.
RuntimeObject* NewBinaryStream(std::unique_ptr<RandomAccessMechanism> mechanism) {
  return NewStream(BinaryStreamClass(), std::move(mechanism));
}

QZ_EXPORT void BinaryStreamInitializer(RuntimeObject*) {}  // big-endian, without an error: all fields are 0
QZ_EXPORT void BinaryStreamDestructor(RuntimeObject* stream) { Release(stream); }

QZ_EXPORT void BinaryStringStringCtor(RuntimeObject* stream, stringStorage* text) {
  auto mechanism = std::make_unique<StringStorageMechanism>();
  mechanism->Open(string(text));
  Open(stream, std::move(mechanism));
}
// The one constructor here that sets the byte order as well.
QZ_EXPORT void BinaryStringMemoryBlockCtor(RuntimeObject* stream, RuntimeObject* memoryBlock) {
  if (!stream) return FailedAssertion(kFile, 0, "stream");
  auto mechanism = std::make_unique<MemoryBlockMechanism>();
  // Called for Nil, too, since this is what raises the exception then.
  mechanism->Open(memoryBlock);
  if (!memoryBlock) return;  // it has raised
  // Copied once. If the block's order changes later, the stream keeps the one it has.
  Instance<BinaryStream>(stream)->littleEndian = IsLittleEndian(memoryBlock);
  Open(stream, std::move(mechanism));
}
QZ_EXPORT void BinaryStreamHandleCtor(RuntimeObject* stream, int32_t handle, int32_t type) {
  OpenHandle(stream, handle, type);
}

// The unnamed second parameter is the number that a property may be declared with. The stream
// classes declare none and don't use it.
QZ_EXPORT uint64_t BinaryStreamGetLength(RuntimeObject* stream, intptr_t) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  return mechanism ? mechanism->GetLength() : 0;
}
QZ_EXPORT void BinaryStreamSetLength(RuntimeObject* stream, intptr_t, uint64_t length) {
  if (RandomAccessMechanism* mechanism = Mechanism(stream)) mechanism->SetLength(length);
}
QZ_EXPORT uint64_t BinaryStreamGetPosition(RuntimeObject* stream, intptr_t) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  return mechanism ? mechanism->GetPosition() : 0;
}
// Counted from the start of the data, not from the present position.
QZ_EXPORT void BinaryStreamSetPosition(RuntimeObject* stream, intptr_t, uint64_t position) {
  if (RandomAccessMechanism* mechanism = Mechanism(stream)) mechanism->SeekFromStart(position);
}
// Works on a closed stream as well, so an application can close first and then ask whether all
// went well.
QZ_EXPORT int32_t BinaryStreamLastErrorGetter(RuntimeObject* stream, intptr_t) {
  return LastError(stream, "No binary stream to get last error code on!");
}
// Stands behind both ReadError and WriteError. There is one last error for a stream, so either
// method reports it, whichever operation it came from.
QZ_EXPORT uint8_t BinaryStreamHasError(RuntimeObject* stream) { return BinaryStreamLastErrorGetter(stream, 0) != 0; }
// A closed stream counts as being at its end, which lets a loop that reads until EOF come to a
// stop.
QZ_EXPORT uint8_t BinaryStreamEOF(RuntimeObject* stream) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  return !mechanism || mechanism->IsEOF();
}

// Here and below, the type given to Get makes the difference. The byte FF is 255 for ReadByte and
// ReadUInt8 but -1 for ReadInt8; FF FE in big-endian order is -2 for ReadShort and 65534 for
// ReadUInt16.
QZ_EXPORT int32_t BinaryStreamReadByte(RuntimeObject* stream) { return Get<uint8_t>(stream); }
QZ_EXPORT int32_t BinaryStreamReadShort(RuntimeObject* stream) { return Get<int16_t>(stream); }
QZ_EXPORT int32_t BinaryStreamReadLong(RuntimeObject* stream) { return Get<int32_t>(stream); }
QZ_EXPORT int32_t BinaryStreamReadInt8(RuntimeObject* stream) { return Get<int8_t>(stream); }
QZ_EXPORT int32_t BinaryStreamReadInt16(RuntimeObject* stream) { return Get<int16_t>(stream); }
QZ_EXPORT int64_t BinaryStreamReadInt64(RuntimeObject* stream) { return Get<int64_t>(stream); }
QZ_EXPORT uint32_t BinaryStreamReadUInt8(RuntimeObject* stream) { return Get<uint8_t>(stream); }
QZ_EXPORT uint32_t BinaryStreamReadUInt16(RuntimeObject* stream) { return Get<uint16_t>(stream); }
QZ_EXPORT uint32_t BinaryStreamReadUInt32(RuntimeObject* stream) { return Get<uint32_t>(stream); }
QZ_EXPORT uint64_t BinaryStreamReadUInt64(RuntimeObject* stream) { return Get<uint64_t>(stream); }
// Four bytes in the file; the widening to double changes no value but brings back no precision
// either.
QZ_EXPORT double BinaryStreamReadFloat(RuntimeObject* stream) { return static_cast<double>(Get<float>(stream)); }
QZ_EXPORT double BinaryStreamReadDouble(RuntimeObject* stream) { return Get<double>(stream); }
// Any byte other than 0 is true, and the result is exactly 0 or 1.
QZ_EXPORT uint8_t BinaryStreamReadBoolean(RuntimeObject* stream) { return Get<uint8_t>(stream) != 0; }

// If the read fails, the result is null and not a part of the string. The encoding is put on the
// text after reading and plays no part in how many bytes are taken.
QZ_EXPORT stringStorage* BinaryStreamReadPString(RuntimeObject* stream, RuntimeObject* encoding) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  string text;
  if (!mechanism || !mechanism->ReadPString(text)) return nullptr;
  text.Label(GetEncodingFromTEObject(encoding));
  return text.Detach();
}
QZ_EXPORT stringStorage* BinaryStreamRead(RuntimeObject* stream, int32_t count, RuntimeObject* encoding) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  // Must come before the cast below, which would turn a count of -1 into 18446744073709551615.
  if (!mechanism || count <= 0) return nullptr;
  return ReadText(*mechanism, static_cast<uint64_t>(count), GetEncodingFromTEObject(encoding)).Detach();
}

// The casts in these writers keep the low bits and don't complain about the rest: 300 is written
// as 44, and -1 as FF. For the same reason the signed writers can use unsigned types, as the bytes
// are the same.
QZ_EXPORT void BinaryStreamWriteByte(RuntimeObject* stream, int32_t value) { Put(stream, static_cast<uint8_t>(value)); }
QZ_EXPORT void BinaryStreamWriteShort(RuntimeObject* stream, int32_t value) {
  Put(stream, static_cast<uint16_t>(value));
}
QZ_EXPORT void BinaryStreamWriteLong(RuntimeObject* stream, int32_t value) { Put(stream, value); }
QZ_EXPORT void BinaryStreamWriteInt8(RuntimeObject* stream, int32_t value) { Put(stream, static_cast<uint8_t>(value)); }
QZ_EXPORT void BinaryStreamWriteInt16(RuntimeObject* stream, int32_t value) {
  Put(stream, static_cast<uint16_t>(value));
}
QZ_EXPORT void BinaryStreamWriteInt64(RuntimeObject* stream, int64_t value) { Put(stream, value); }
QZ_EXPORT void BinaryStreamWriteUInt8(RuntimeObject* stream, uint32_t value) {
  Put(stream, static_cast<uint8_t>(value));
}
QZ_EXPORT void BinaryStreamWriteUInt16(RuntimeObject* stream, uint32_t value) {
  Put(stream, static_cast<uint16_t>(value));
}
QZ_EXPORT void BinaryStreamWriteUInt32(RuntimeObject* stream, uint32_t value) { Put(stream, value); }
QZ_EXPORT void BinaryStreamWriteUInt64(RuntimeObject* stream, uint64_t value) { Put(stream, value); }
// Made a float first, so that four bytes are written and not eight. Digits beyond a float's
// precision are lost.
QZ_EXPORT void BinaryStreamWriteFloat(RuntimeObject* stream, double value) { Put(stream, static_cast<float>(value)); }
QZ_EXPORT void BinaryStreamWriteDouble(RuntimeObject* stream, double value) { Put(stream, value); }
// Writes a single byte, 0 or 1, whatever nonzero value came in; ReadBoolean reads it back.
QZ_EXPORT void BinaryStreamWriteBoolean(RuntimeObject* stream, uint8_t value) {
  Put(stream, static_cast<uint8_t>(value != 0));
}
QZ_EXPORT void BinaryStreamWritePString(RuntimeObject* stream, stringStorage* text) {
  if (RandomAccessMechanism* mechanism = Mechanism(stream)) mechanism->WritePString(string(text));
}
QZ_EXPORT void BinaryStreamWrite(RuntimeObject* stream, stringStorage* text) { Write(stream, string(text)); }

// Passes over a closed stream in silence, where TextOutputStreamFlush reports one.
QZ_EXPORT void BinaryStreamFlush(RuntimeObject* stream) {
  if (RandomAccessMechanism* mechanism = Mechanism(stream)) mechanism->FlushToDisk();
}
QZ_EXPORT void BinaryStreamClose(RuntimeObject* stream) { Close(stream); }
QZ_EXPORT int32_t BinaryStreamHandleGetter(RuntimeObject* stream, int32_t type) { return FileHandleOf(stream, type); }

// ---- TextInputStream ----

namespace {
struct TextInputStream {
  Stream stream;
  // The stream holds a reference, which the destructor gives back. The application can set it to
  // Nil through the Encoding property.
  RuntimeObject* encoding;
  LineReader* reader;  // made by the first read
};
[[gnu::noinline]] LineReader* NewReader(RuntimeObject* stream) {  // apart from Reader, to keep that light
  RandomAccessMechanism* mechanism = Mechanism(stream);
  return mechanism ? Instance<TextInputStream>(stream)->reader = new LineReader(*mechanism) : nullptr;
}
// A null stream falls through to NewReader, whose call of Mechanism reports it.
LineReader* Reader(RuntimeObject* stream) {  // null once it is closed
  if (stream && Instance<TextInputStream>(stream)->reader) [[likely]]
    return Instance<TextInputStream>(stream)->reader;
  return NewReader(stream);
}
// An encoding passed to the read comes before the stream's own. The stream must not be null here;
// the read functions call this only after Reader has returned a reader.
uint32_t EncodingFor(RuntimeObject* stream, RuntimeObject* encoding) {
  return GetEncodingFromTEObject(encoding ? encoding : Instance<TextInputStream>(stream)->encoding);
}
}  // namespace

ObjectDefinition* TextInputStreamClass() {
  // Reading, EOF and the position all go through the LineReader, and none of them turns to the
  // mechanism past it. A new method that reads should do the same, or the two may disagree about
  // where they are.
  static ObjectDefinition* const definition = Define(
      {.name = "TextInputStream",
       .objectSize = sizeof(TextInputStream),
       .initializer = Code<TextInputStreamInitializer>(),
       .finalizer = Code<TextInputStreamDestructor>(),
       .properties = {Field("Encoding As TextEncoding", QZ_FIELD(TextInputStream, encoding)),
                      Property<TextInputStreamGetPosition, TextInputStreamSetPosition>("PositionB As UInt64"),
                      Property<TextInputStreamLastErrorGetter>("LastErrorCode As Integer")},
       .methods = {Method<TextInputStreamRead>("Read(Count As Integer, encoding As TextEncoding = Nil) As String"),
                   Method<TextInputStreamReadLine>("ReadLine(encoding As TextEncoding = Nil) As String"),
                   Method<TextInputStreamReadAll>("ReadAll(encoding As TextEncoding = Nil) As String"),
                   Method<TextInputStreamClose>("Close()"), Method<TextInputStreamEOF>("EOF() As Boolean"),
                   Method<TextInputStreamHasError>("ReadError() As Boolean"),
                   Method<TextInputStreamHandleCtor>("Constructor(handle As Integer, type As Integer)"),
                   Method<TextInputStreamHandleGetter>("Handle(type As Integer) As Integer")},
       .interfaces = {ReadableInterface()}});
  return definition;
}

RuntimeObject* NewTextInputStream(std::unique_ptr<RandomAccessMechanism> mechanism) {
  return NewStream(TextInputStreamClass(), std::move(mechanism));
}

// Text counts as UTF-8 until the application or a single read says otherwise.
QZ_EXPORT void TextInputStreamInitializer(RuntimeObject* stream) {
  Instance<TextInputStream>(stream)->encoding = GetEncodingObjectFromCode(kUTF8);
}
QZ_EXPORT void TextInputStreamDestructor(RuntimeObject* stream) {
  // Takes the way of the Close method because that also deletes the reader, and does so in the
  // right order.
  TextInputStreamClose(stream);
  RuntimeUnlockObject(std::exchange(Instance<TextInputStream>(stream)->encoding, nullptr));
}
QZ_EXPORT void TextInputStreamClose(RuntimeObject* stream) {
  // The reader goes first, since it was made to work on the mechanism that Close destroys next.
  // Both pointers are left null, so closing twice is harmless. A null stream is left for Close to
  // report.
  if (stream) delete std::exchange(Instance<TextInputStream>(stream)->reader, nullptr);
  Close(stream);
}
QZ_EXPORT void TextInputStreamHandleCtor(RuntimeObject* stream, int32_t handle, int32_t type) {
  // The reader belongs to the old mechanism. If it stayed, Reader would go on returning it after
  // the new file is in place. This also means that a refused handle leaves the stream closed.
  if (stream) TextInputStreamClose(stream);
  OpenHandle(stream, handle, type);
}

QZ_EXPORT stringStorage* TextInputStreamRead(RuntimeObject* stream, int32_t count, RuntimeObject* encoding) {
  LineReader* reader = Reader(stream);
  return reader ? reader->Read(count, EncodingFor(stream, encoding)).Detach() : nullptr;
}
QZ_EXPORT stringStorage* TextInputStreamReadLine(RuntimeObject* stream, RuntimeObject* encoding) {
  LineReader* reader = Reader(stream);
  return reader ? reader->ReadLine(EncodingFor(stream, encoding)).Detach() : nullptr;
}
QZ_EXPORT stringStorage* TextInputStreamReadAll(RuntimeObject* stream, RuntimeObject* encoding) {
  LineReader* reader = Reader(stream);
  return reader ? reader->ReadAll(EncodingFor(stream, encoding)).Detach() : nullptr;
}
QZ_EXPORT uint8_t TextInputStreamEOF(RuntimeObject* stream) {
  LineReader* reader = Reader(stream);
  return reader && reader->IsEOF();
}
QZ_EXPORT uint64_t TextInputStreamGetPosition(RuntimeObject* stream, intptr_t) {
  LineReader* reader = Reader(stream);
  return reader ? reader->GetPosition() : 0;
}
// Setting a position makes the reader if there is none yet, so that the first read already starts
// from there.
QZ_EXPORT void TextInputStreamSetPosition(RuntimeObject* stream, intptr_t, uint64_t position) {
  if (LineReader* reader = Reader(stream)) reader->SetPosition(position);
}
// Goes to the mechanism or the saved error directly, without making a reader just to ask.
QZ_EXPORT int32_t TextInputStreamLastErrorGetter(RuntimeObject* stream, intptr_t) { return LastError(stream); }
QZ_EXPORT uint8_t TextInputStreamHasError(RuntimeObject* stream) { return LastError(stream) != 0; }
QZ_EXPORT int32_t TextInputStreamHandleGetter(RuntimeObject* stream, int32_t type) {
  return FileHandleOf(stream, type);
}

// ---- TextOutputStream ----

namespace {
struct TextOutputStream {
  Stream stream;
  // Null until the application sets the Delimiter property; WriteLine then uses the default line
  // end. The destructor gives the reference back.
  stringStorage* delimiter;
};
}  // namespace

// The default arguments let WriteLine be called without a text, which writes a line end and
// nothing else.
ObjectDefinition* TextOutputStreamClass() {
  static ObjectDefinition* const definition =
      Define({.name = "TextOutputStream",
              .objectSize = sizeof(TextOutputStream),
              .initializer = Code<TextOutputStreamInitializer>(),
              .finalizer = Code<TextOutputStreamDestructor>(),
              .properties = {Field("Delimiter As String", QZ_FIELD(TextOutputStream, delimiter)),
                             Property<TextOutputStreamLastErrorGetter>("LastErrorCode As Integer")},
              .methods = {Method<TextOutputStreamWriteLine>("WriteLine(Line As String = \"\")"),
                          Method<TextOutputStreamWrite>("Write(Line As String = \"\")"),
                          Method<TextOutputStreamClose>("Close()"), Method<TextOutputStreamFlush>("Flush()"),
                          Method<TextOutputStreamHasError>("WriteError() As Boolean"),
                          Method<TextOutputStreamHandleCtor>("Constructor(handle As Integer, type As Integer)"),
                          Method<TextOutputStreamHandleGetter>("Handle(type As Integer) As Integer")},
              .interfaces = {WriteableInterface()}});
  return definition;
}

RuntimeObject* NewTextOutputStream(std::unique_ptr<RandomAccessMechanism> mechanism) {
  // Other programs may append to the log that this one makes.
  if (mechanism) WriteAtEnd(static_cast<int16_t>(mechanism->GetFileHandle(RandomAccessMechanism::kMacFileRefNum)));
  // The mechanism is given away only now, because the call above still had to ask it for its file
  // number.
  return NewStream(TextOutputStreamClass(), std::move(mechanism));
}

QZ_EXPORT void TextOutputStreamInitializer(RuntimeObject*) {}
QZ_EXPORT void TextOutputStreamDestructor(RuntimeObject* stream) {
  // Doesn't go through Close, so no error is saved: with the object gone, nobody could ask for it.
  Release(stream);
  RuntimeUnlockString(std::exchange(Instance<TextOutputStream>(stream)->delimiter, nullptr));
}
QZ_EXPORT void TextOutputStreamClose(RuntimeObject* stream) { Close(stream); }
QZ_EXPORT void TextOutputStreamHandleCtor(RuntimeObject* stream, int32_t handle, int32_t type) {
  OpenHandle(stream, handle, type);
}

// In one piece, so that nothing comes between a line and its end where several programs write.
QZ_EXPORT void TextOutputStreamWriteLine(RuntimeObject* stream, stringStorage* line) {
  // Leaves before any work on the line is done. Null has been reported by Mechanism; a closed
  // stream is passed over.
  if (!Mechanism(stream)) return;
  string delimiter(Instance<TextOutputStream>(stream)->delimiter);
  // An empty delimiter stands for the default one. To write text without a line end there is
  // Write.
  if (delimiter.empty()) delimiter = string::Adopt(RuntimeEndOfLine());
  // The line end has to match the text before it. In a UTF-16 line, for instance, a line feed
  // takes two bytes, and a single one would shift whatever follows.
  delimiter = ConvertEncoding(delimiter, EncodingOf(line));
  string whole;
  size_t length = Bytes(line).size();
  // For "hello" with CR and LF this asks for 7 bytes: 5 are copied to the start and 2 behind them.
  // If there is no memory, neither part is copied, so no half line is put together.
  if (char* to = whole.AllocateBuffer(length + delimiter.Length())) {
    memcpy(to, Bytes(line).data(), length);
    memcpy(to + length, delimiter.CString(), delimiter.Length());
  }
  Write(stream, whole);
}
QZ_EXPORT void TextOutputStreamWrite(RuntimeObject* stream, stringStorage* text) { Write(stream, string(text)); }
QZ_EXPORT int32_t TextOutputStreamLastErrorGetter(RuntimeObject* stream, intptr_t) { return LastError(stream); }
QZ_EXPORT uint8_t TextOutputStreamHasError(RuntimeObject* stream) { return LastError(stream) != 0; }
QZ_EXPORT int32_t TextOutputStreamHandleGetter(RuntimeObject* stream, int32_t type) {
  return FileHandleOf(stream, type);
}
QZ_EXPORT void TextOutputStreamFlush(RuntimeObject* stream) {
  RandomAccessMechanism* mechanism = Mechanism(stream);
  // For a closed stream; Mechanism has already spoken up about a null one.
  if (!mechanism) return FailedAssertion(kFile, 0, "obj->mechanism");
  mechanism->FlushToDisk();
}
}  // namespace qz
