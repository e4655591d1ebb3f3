/*
 * Passes typed reads and writes on to a mechanism that the caller owns, and turns a missing
 * mechanism into a failed assertion and false. On top of that it adds the layout of encoded
 * strings, which is a byte count as an encoded integer and then the bytes, and the conversion of
 * lines to the stream's encoding.
 */
#include "files/FileIO/FileStreams.h"

#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
bool IsThere(RandomAccessMechanism* mechanism) {
  if (!mechanism) FailedAssertion("FileStreams", 0, "mechanism");
  return mechanism;
}
}  // namespace

// The result is the mechanism's former state, not a sign of success.
bool OutputStream::SetEncryption(bool on) { return IsThere(mechanism_) && mechanism_->SetEncryption(on); }
bool OutputStream::WriteData(const void* bytes, uint32_t count) {
  return IsThere(mechanism_) && mechanism_->WriteData(bytes, count);
}
bool OutputStream::WriteByte(int32_t value) { return IsThere(mechanism_) && mechanism_->WriteByte(value); }
bool OutputStream::WriteShort(int32_t value) { return IsThere(mechanism_) && mechanism_->WriteShort(value); }
bool OutputStream::WriteLong(int32_t value) { return IsThere(mechanism_) && mechanism_->WriteLong(value); }
bool OutputStream::WriteEncodedInt(int32_t value) { return IsThere(mechanism_) && mechanism_->WriteEncodedInt(value); }
bool OutputStream::WriteEncodedString(const string& text) {
  return WriteEncodedInt(static_cast<int32_t>(text.Length())) && WriteData(text.CString(), text.Length());
}
bool OutputStream::WriteLine(const string& text) {
  return IsThere(mechanism_) && mechanism_->WriteLine(ConvertEncoding(text, encoding_));
}

bool InputStream::SetEncryption(bool on) { return IsThere(mechanism_) && mechanism_->SetEncryption(on); }
bool InputStream::ReadData(void* buffer, uint32_t count) {
  return IsThere(mechanism_) && mechanism_->ReadData(buffer, count, nullptr);
}
bool InputStream::ReadByte(uint8_t& value) { return IsThere(mechanism_) && mechanism_->ReadByte(value); }
bool InputStream::ReadShort(int16_t& value) { return IsThere(mechanism_) && mechanism_->ReadShort(value); }
bool InputStream::ReadLong(int32_t& value) { return IsThere(mechanism_) && mechanism_->ReadLong(value); }
bool InputStream::ReadEncodedInt(int32_t& value) { return IsThere(mechanism_) && mechanism_->ReadEncodedInt(value); }
bool InputStream::ReadEncodedShort(int16_t& value) {
  int32_t whole;
  if (!ReadEncodedInt(whole)) return false;
  // A larger value wraps: 40000 becomes -25536.
  value = static_cast<int16_t>(whole);
  return true;
}
bool InputStream::ReadEncodedString(string& text) {
  text = {};
  int32_t length, actual = 0;
  // This call also checks the mechanism, which is why the lines below use it directly.
  if (!ReadEncodedInt(length)) return false;
  // Zero and negative lengths both give an empty text, with nothing but the integer consumed.
  if (length <= 0) return true;
  uint64_t position = mechanism_->GetPosition(), end = mechanism_->GetLength();
  // Comparing the positions first keeps the unsigned subtraction from wrapping.
  if (position > end || end - position < static_cast<uint64_t>(length)) return false;  // no memory for what isn't there
  char* bytes = text.AllocateBuffer(static_cast<size_t>(length));
  // ReadData may succeed with fewer bytes than asked for, so the count is compared as well.
  if (bytes && mechanism_->ReadData(bytes, static_cast<uint32_t>(length), &actual) && actual == length) return true;
  text = {};
  return false;
}
}  // namespace qz
