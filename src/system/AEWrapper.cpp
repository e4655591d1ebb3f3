#include "system/AEWrapper.h"

#include "platform/toolbox/AEConnections.h"
#include "strings/TextEncodingUtil.h"
#include "system/AEUtils.h"

namespace qz {
AEWrapper::AEWrapper(OSType eventClass, OSType eventID) {
  ProcessSerialNumber self;
  CreateAppleEvent(eventClass, eventID, &self);
}
AEWrapper::AEWrapper(OSType eventClass, OSType eventID, OSType creator) {
  const AEConnection found(AECreateNumber<uint32_t>("sign"_type, creator), Clock::Now());
  const ProcessSerialNumber process = found.Process();
  if (!found.error()) CreateAppleEvent(eventClass, eventID, &process);
}
void AEWrapper::CreateAppleEvent(OSType eventClass, OSType eventID, const ProcessSerialNumber* process) {
  if (process) event_ = std::make_unique<AppleEvent>(AECreateAppleEvent(eventClass, eventID, CreateAddress(*process)));
}

int32_t AEWrapper::Send(int32_t ticks, int32_t mode, int16_t) {
  if (!event_) return kAEWrongParameter;
  reply_ = mode & kAENoReply ? nullptr : std::make_unique<AppleEvent>();
  return AESend(*event_, reply_.get(), mode, ticks);
}

int32_t AEWrapper::SetParameter(const AEDesc& value, OSType keyword) {
  return event_ ? AEPutParam(*event_, keyword, value) : kAEWrongParameter;
}
int32_t AEWrapper::SetParameter(OSType type, const char* data, int32_t size, OSType keyword) {
  if (size < 0 || (size && !data)) return kAEWrongParameter;
  return SetParameter(AECreateDesc(type, {data, static_cast<size_t>(size)}), keyword);
}
int32_t AEWrapper::SetParameter(const string& text, OSType keyword) {
  const bool isPlain = text.Encoding() == GetSystemEncoding();
  return SetParameter(
      isPlain ? AECreateDesc("TEXT"_type, text.Bytes()) : AECreateDesc("utxt"_type, text.GetUTF16String().Bytes()),
      keyword);
}
int32_t AEWrapper::SetParameter(CFStringRef url, OSType keyword) {
  return url ? SetParameter(URLDescriptor(url), keyword) : kAEWrongParameter;
}
}  // namespace qz
