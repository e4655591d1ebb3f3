#include "system/Keyboard.h"

#include "platform/toolbox/Events.h"
#include "qzruntime/system/Keyboard.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/TextEncodingUtil.h"
#include "system/screens.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr struct {
  int32_t code;
  const char* name;
} kNames[] = {
    {53, "Esc"},     {48, "Tab"},      {57, "CapsLock"},  {56, "Shift"},      {59, "Control"}, {58, "Option"},
    {55, "Command"}, {60, "Shift(R)"}, {61, "Option(R)"}, {62, "Control(R)"}, {36, "Return"},  {49, "Space"},
    {52, "Enter"},   {63, "Fn"},       {51, "Delete"},    {114, "Help"},      {115, "Home"},   {116, "PageUp"},
    {117, "Del"},    {119, "End"},     {121, "PageDown"}, {122, "F1"},        {120, "F2"},     {99, "F3"},
    {118, "F4"},     {96, "F5"},       {97, "F6"},        {98, "F7"},         {100, "F8"},     {101, "F9"},
    {109, "F10"},    {103, "F11"},     {111, "F12"},      {105, "F13"},       {107, "F14"},    {113, "F15"},
    {71, "Clear"},   {75, "KP/"},      {81, "KP="},       {67, "KP*"},        {89, "KP7"},     {91, "KP8"},
    {92, "KP9"},     {78, "KP-"},      {86, "KP4"},       {87, "KP5"},        {88, "KP6"},     {69, "KP+"},
    {83, "KP1"},     {84, "KP2"},      {85, "KP3"},       {82, "KP0"},        {65, "KP."},     {76, "Enter"},
    {126, "Up"},     {123, "Left"},    {125, "Down"},     {124, "Right"}};

intptr_t ModifierOf(intptr_t selector) {
  if (selector == kMenuShortcutKey) return kCommandKey;
  return selector == kAlternateMenuShortcutKey ? intptr_t{kShiftKey} : selector;
}

KeyMap KeysNow() { return HasScreen() ? GetKeys() : KeyMap(); }

int32_t ConvertToMacKeyCode(int32_t code) { return code >= 0x10000 ? (code >> 16) - 1 : code; }
}  // namespace

ObjectDefinition* KeyboardClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "_Keyboard",
       .objectSize = sizeof(RuntimeObject),
       .properties = {Property<modifierKeyGetter>("ShiftKey As Boolean", kShiftKey),
                      Property<modifierKeyGetter>("CommandKey As Boolean", kCommandKey),
                      Property<modifierKeyGetter>("OSKey As Boolean", kCommandKey),
                      Property<modifierKeyGetter>("ControlKey As Boolean", kControlKey),
                      Property<modifierKeyGetter>("OptionKey As Boolean", kOptionKey),
                      Property<modifierKeyGetter>("AltKey As Boolean", kOptionKey),
                      Property<modifierKeyGetter>("MenuShortcutKey As Boolean", kMenuShortcutKey),
                      Property<modifierKeyGetter>("AlternateMenuShortcutKey As Boolean", kAlternateMenuShortcutKey),
                      Property<asyncModifierKeyGetter>("AsyncShiftKey As Boolean", kShiftKey),
                      Property<asyncModifierKeyGetter>("AsyncCommandKey As Boolean", kCommandKey),
                      Property<asyncModifierKeyGetter>("AsyncOSKey As Boolean", kCommandKey),
                      Property<asyncModifierKeyGetter>("AsyncControlKey As Boolean", kControlKey),
                      Property<asyncModifierKeyGetter>("AsyncOptionKey As Boolean", kOptionKey),
                      Property<asyncModifierKeyGetter>("AsyncAltKey As Boolean", kOptionKey),
                      Property<asyncModifierKeyGetter>("AsyncMenuShortcutKey As Boolean", kMenuShortcutKey),
                      Property<asyncModifierKeyGetter>("AsyncAlternateMenuShortcutKey As Boolean",
                                                       kAlternateMenuShortcutKey)},
       .methods = {Method<keyboardAsyncKeyDown>("AsyncKeyDown(KeyCode As Integer) As Boolean"),
                   Method<keyboardKeyName>("KeyName(KeyCode As Integer) As String")}});
  return definition;
}

QZ_EXPORT RuntimeObject* getKeyboardObject() { return CreateInstance(KeyboardClass()); }

QZ_EXPORT uint8_t modifierKeyGetter(RuntimeObject*, intptr_t modifier) {
  return (LastModifiers() & ModifierOf(modifier)) != 0;
}

QZ_EXPORT uint8_t asyncModifierKeyGetter(RuntimeObject*, intptr_t modifier) {
  constexpr struct {
    intptr_t modifier;
    uint8_t left, right;
  } kKeys[] = {{kCommandKey, kKeyCommand, kKeyCommand},
               {kShiftKey, kKeyShift, kKeyRightShift},
               {kOptionKey, kKeyOption, kKeyRightOption},
               {kControlKey, kKeyControl, kKeyRightControl}};
  const KeyMap keys = KeysNow();
  for (const auto& each : kKeys)
    if (each.modifier == ModifierOf(modifier)) return keys[each.left] || keys[each.right];
  return 0;
}

QZ_EXPORT uint8_t keyboardAsyncKeyDown(RuntimeObject*, int32_t keyCode) {
  if (keyCode < 0) return RaiseOutOfBounds();
  const auto code = static_cast<size_t>(ConvertToMacKeyCode(keyCode));
  return code < KeyMap().size() && KeysNow()[code];
}

QZ_EXPORT stringStorage* keyboardKeyName(RuntimeObject*, int32_t keyCode) {
  for (const auto& each : kNames)
    if (each.code == keyCode) return string(each.name).Detach();
  const char32_t character = CharacterOfKey(keyCode & 0xFFFF);
  return character ? UnicodeChar(character, GetSystemEncoding()).Detach() : nullptr;
}
}  // namespace qz
