// What Variants are as plain values, for the library's own code. See the public header too.
#pragma once
#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/values/variant.h"

namespace qz {
// Each answers whether the object's class has such a conversion; otherwise, and for Nil, `out` stays as it is. Text and
// dates come with a reference for the caller.
bool ConvertObjectToInt32(RuntimeObject* object, int32_t* out);
bool ConvertObjectToUInt32(RuntimeObject* object, uint32_t* out);
bool ConvertObjectToInt64(RuntimeObject* object, int64_t* out);
bool ConvertObjectToUInt64(RuntimeObject* object, uint64_t* out);
bool ConvertObjectToSingle(RuntimeObject* object, double* out);
bool ConvertObjectToDouble(RuntimeObject* object, double* out);
bool ConvertObjectToCurrency(RuntimeObject* object, int64_t* out);
bool ConvertObjectToString(RuntimeObject* object, stringStorage** out);
bool ConvertObjectToBoolean(RuntimeObject* object, uint8_t* out);
bool ConvertObjectToColor(RuntimeObject* object, uint32_t* out);
bool ConvertObjectToDate(RuntimeObject* object, RuntimeObject** out);  // raises where it answers false

// Notices what conversions raise while it lives, and passes it on at its end. The application's own may raise anything;
// then nothing follows, and a function that makes something answers Nil.
class Watch {
 public:
  Watch() { RuntimeOpenHandler(&record_); }
  ~Watch() {
    RuntimeCloseHandler(&record_);
    if (!record_.caught) return;
    RuntimeReraiseException(record_.caught);
    RuntimeUnlockObject(record_.caught);
  }
  Watch(const Watch&) = delete;
  Watch& operator=(const Watch&) = delete;
  bool raised() const { return record_.caught; }

 private:
  RuntimeHandler record_;
};

// How the objects of a class behave as Variants. Any class takes part by methods that are called Operator_Convert, one
// for each type to which it converts, and Operator_Hash.
struct VariantTraits {
  enum Target { kInt32, kUInt32, kInt64, kUInt64, kSingle, kDouble, kCurrency, kString, kBoolean, kColor, kTargets };
  int32_t type;                       // as VarType answers it
  RuntimeFunction convert[kTargets];  // null: there is no such method
  RuntimeFunction hash;
  bool isBox() const { return type != kVariantObject && type != kVariantDate; }
};
const VariantTraits& TraitsOf(RuntimeObject* object);  // looked for once in each class
}  // namespace qz
