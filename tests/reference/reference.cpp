// reference INCLUDE CONSTANTS: prints docs/reference.md. All but the constants comes from the tables by which the
// library itself knows its classes and functions; INCLUDE has the public headers, each of which is named beside what it
// declares.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "qzruntime/application/RuntimeMain.h"
#include "runtime/IntrinsicFunctionList.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "strings/bytetext.h"

namespace {
using std::cout;

// The raw literal goes out as it stands: the heading has to follow the opening parenthesis
// directly, and the empty line at the end keeps the list of classes out of this paragraph.
constexpr char kIntroduction[] = R"(# All classes and functions
The language's classes, interfaces, modules and global functions, printed from the library's own tables by `tests/reference/`. The language ignores the case of names; those that begin with `_` are for compiled code.

Beside each member stands the C function that compiled applications and plug-ins call, and beside each class the headers in `include/qzruntime/` that tell what these do. The records behind it all are in `abi.h`, and how values travel tells `plugins/plugin.h`.

| | called as |
|---|---|
| Method | `function(object, parameters)`. The function behind `=` assigns: `object.Method(parameters) = value` passes the value last |
| Property | `getter(object, parameter)`, `setter(object, parameter, value)`. The parameter stands beside them; *field* means that it is in the property's entry of the class record |
| Event | `handler(object, parameters)`: a function of the application, which it puts into the event table of its subclass |
| Method of an interface | `RuntimeLookupInterfaceVtable(object, interface)[number].code(object, parameters)` |
| Global function, or one of a module | `function(parameters)` |
| Constant | its value, which the compiler puts in place |

C functions take all parameters. For one that is left out the compiler passes its default, and where none is written, 0, an empty text or Nil. A `ByRef` parameter is a pointer to a variable, a `ParamArray` one array, and an `Extends` parameter what the function is called on: `text.Left(2)`. Functions called *own* have no name outside: the member's entry in the class record leads to them.

)";

// ---- What there is to tell ----

std::string Plain(const qz::string& text) { return std::string(qz::Bytes(text.storage())); }

// The order of every list on the page. Underscores in front don't count, and names that ustrcmpi
// finds equal are then compared exactly. Thus "_Keyboard" and "Keyboard" stay two keys next to
// each other, while a lookup finds only the exact spelling.
struct ByName {  // "_Keyboard" stands at K
  bool operator()(std::string_view a, std::string_view b) const {
    auto trimmed = [](std::string_view name) {
      // In a name of underscores alone nothing else is found, and npos would make substr throw.
      // The smaller number, the size, leaves an empty text instead.
      return name.substr(std::min(name.find_first_not_of('_'), name.size()));
    };
    const int32_t order = qz::ustrcmpi(trimmed(a), trimmed(b));
    return order ? order < 0 : a < b;
  }
};
template <class Value>
using Named = std::map<std::string, Value, ByName>;

// The map holds pointers to the definitions, not copies, under the names they bear. Of two with
// one name, the later visited would replace the earlier.
Named<const qz::ObjectDefinition*> Classes() {
  Named<const qz::ObjectDefinition*> found;
  // The iteration takes a plain function and a void pointer, so the lambda can't capture: the map
  // travels as that pointer and gets its type back from decltype, which calls nothing.
  auto add = [](qz::ObjectDefinition* each, void* found) {
    (*static_cast<decltype(Classes())*>(found))[Plain(each->className)] = each;
    return true;
  };
  qz::IterateClasses(add, &found);
  return found;
}

// Groups by class. A line that ends in a comma goes on in the next one.
Named<std::vector<std::string>> Constants(const char* path) {
  // The file has headings at the left margin that name one or more owners, and indented groups of
  // constants below. owners lasts until the next heading, group until a line without a comma at
  // its end.
  Named<std::vector<std::string>> found;
  std::vector<std::string> owners;
  std::string group;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    // Empty lines and those with # are passed over without ending a heading or a group that has
    // begun.
    if (line.empty() || line[0] == '#') continue;
    if (line[0] == ' ') {
      // The first line of a group loses its two spaces of indentation, a further one only one, so
      // that a space remains after the comma: "  A = 1," and "  B = 2" become "A = 1, B = 2".
      group += group.empty() ? line.substr(2) : line.substr(1);
      if (line.back() == ',') continue;
      // A group belongs to each owner in the heading, so it is printed under all of them.
      for (const std::string& each : owners) found[each].push_back(group);
      group.clear();
      continue;
    }
    owners.clear();
    // "Foo, Bar:" gives "Foo" from 0 to 3, then starts at 5, behind comma and space, and gives
    // "Bar" up to the colon at 8. The next start, 10, is past the end.
    for (size_t start = 0, end; start < line.size(); start = end + 2) {
      end = line.find_first_of(",:", start);
      owners.push_back(line.substr(start, end - start));
    }
  }
  return found;
}

// The exported functions, each with the header that declares it.
std::map<std::string, std::string> Headers(const std::filesystem::path& include) {
  std::map<std::string, std::string> found;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(include)) {
    if (entry.path().extension() != ".h") continue;
    std::ifstream file(entry.path());
    const std::string text(std::istreambuf_iterator<char>(file), {});
    constexpr std::string_view kMark = "QZ_EXPORT ";
    // Works on the bare text, without parsing C: what follows the mark up to the first parenthesis
    // or semicolon is taken as a declaration.
    for (size_t at = text.find(kMark); at != std::string::npos; at = text.find(kMark, at + 1)) {
      const size_t end = text.find_first_of("(;", at);
      if (end == std::string::npos) break;
      // The name is what stands between the last space or star and that end: "QZ_EXPORT char*
      // Foo(int a);" gives "Foo". If a space or star comes right before the end, there is no name
      // and nothing is entered.
      const size_t start = text.find_last_of(" *", end) + 1;
      // The path is relative to qzruntime, as in "runtime/accessors.h", which PrintRelations
      // compares literally. If several headers declare a function, the one visited last stays.
      if (start < end) found[text.substr(start, end - start)] = entry.path().lexically_relative(include / "qzruntime");
    }
  }
  return found;
}

// ---- Writing it ----

std::string Code(std::string_view text) { return "`" + std::string(text) + "`"; }

// The place has small letters and no dollar sign: "Left$" becomes "[Left$](#left)". Setting bit
// 0x20 turns A to Z into a to z and is kept from other characters. The links work only as long as
// PrintClass writes the same name as its heading.
std::string Link(const std::string& name) {  // as GitHub calls the place of a heading
  std::string place;
  for (char c : name)
    if (c != '$') place += c >= 'A' && c <= 'Z' ? static_cast<char>(c | 0x20) : c;
  return "[" + name + "](#" + place + ")";
}
template <class Names>
std::string Links(const Names& names) {
  std::string text;
  for (const std::string& each : names) text += (text.empty() ? "" : ", ") + Link(each);
  return text;
}

// Serves methods and events alike, as both can be taken as a signature. Without a result the " As
// " part is left out: "Close()" as against "Left(count As Integer) As String".
std::string Declaration(const qz::ObjectSignature& member) {
  std::string text = std::string(member.name) + "(" + std::string(member.parameterText) + ")";
  if (member.result) text += " As " + std::string(member.resultText);
  return text;
}

// Gathers everything when it is made and only reads it afterwards. The runtime therefore has to be
// initialized before a Page exists, and HasOwnersOfConstants is to be asked before Print.
class Page {
 public:
  Page(const char* include, const char* constants) : headers_(Headers(include)), constants_(Constants(constants)) {
    for (const auto& [name, each] : classes_) {
      // Definitions know their superclass and interfaces; this turns the relation round, for
      // direct subclasses only. Both kinds share one map under the name of the class or interface,
      // and PrintRelations chooses the wording. As classes_ is sorted, so are these lists.
      if (each->super) subclasses_[Plain(each->super->className)].push_back(name);
      for (const auto& [interface, methods] : each->interfaces)
        subclasses_[Plain(interface->className)].push_back(name);
    }
  }

  // PrintClass looks for constants by the name of each class, so a group under a misspelled owner
  // would vanish from the page without a word. This finds the first such owner and names it on the
  // error output, apart from the page.
  bool HasOwnersOfConstants() const {
    for (const auto& [owner, groups] : constants_) {
      if (classes_.contains(owner)) continue;
      std::cerr << "There are constants of " << owner << ", but no such class.\n";
      return false;
    }
    return true;
  }

  // The lists come first and link to the headings that PrintClass and PrintFunctions write later.
  // An objectSize of 0 is what marks a module, here as in PrintRelations.
  void Print() const {
    cout << kIntroduction;
    PrintList("Classes", [](auto& each) { return !each.isAnInterface && each.objectSize; });
    PrintList("Interfaces", [](auto& each) { return each.isAnInterface; });
    PrintList("Modules", [](auto& each) { return !each.objectSize; });
    // This place is written by hand, so it has to change together with the heading in
    // PrintFunctions.
    cout << "[Global functions](#global-functions)\n\n";
    for (const auto& [name, each] : classes_) PrintClass(name, *each);
    PrintFunctions();
  }

 private:
  // The condition gets the whole definition. A title without members is still printed.
  template <class Belongs>
  void PrintList(const char* title, Belongs belongs) const {
    std::vector<std::string> names;
    for (const auto& [name, each] : classes_)
      if (belongs(*each)) names.push_back(name);
    cout << "**" << title << "**: " << Links(names) << "\n\n";
  }

  // "own": it isn't exported, so that only the member's entry leads there.
  std::string Function(const qz::MethodImplementation& function) const {
    // An entry without code gives an empty cell in the table of properties, and tells PrintMethods
    // to leave out the assignment.
    if (!function.code) return "";
    return headers_.contains(function.linkName) ? Code(function.linkName) : "*own*";
  }

  void PrintClass(const std::string& name, const qz::ObjectDefinition& definition) const {
    cout << "## " << name << "\n";
    PrintRelations(name, definition);
    PrintProperties(definition);
    // Methods of an interface are called by number rather than by a C function, hence the other
    // table.
    definition.isAnInterface ? PrintInterface(definition) : PrintMethods(definition);
    if (!definition.hooks.empty()) cout << "Events:\n";
    for (const qz::ObjectHook& each : definition.hooks) cout << "- " << Code(Declaration(each)) << "\n";
    if (!definition.hooks.empty()) cout << "\n";
    if (const auto found = constants_.find(name); found != constants_.end()) {
      cout << "Constants:\n";
      for (const std::string& group : found->second) cout << "- " << Code(group) << "\n";
      cout << "\n";
    }
  }

  // Collects short facts and prints them as one paragraph, divided by full stops. A class with
  // none gets only the empty line.
  void PrintRelations(const std::string& name, const qz::ObjectDefinition& definition) const {
    std::vector<std::string> facts;
    if (definition.isAnInterface) facts.push_back("An interface");
    if (!definition.objectSize) facts.push_back("A module");
    std::vector<std::string> names;
    // Goes up the whole chain, nearest superclass first, whereas the subclasses further down are
    // direct ones only.
    for (const qz::ObjectDefinition* each = definition.super; each; each = each->super)
      names.push_back(Plain(each->className));
    if (!names.empty()) facts.push_back("Inherits " + Links(names));
    names.clear();
    for (const auto& [interface, methods] : definition.interfaces) names.push_back(Plain(interface->className));
    if (!names.empty()) facts.push_back("Implements " + Links(names));
    if (const auto found = subclasses_.find(name); found != subclasses_.end())
      facts.push_back((definition.isAnInterface ? "Implemented by " : "Subclasses: ") + Links(found->second));

    // A set, so that a header which declares many of the functions is named once, in alphabetical
    // order.
    std::set<std::string> declaredIn;
    auto add = [&](const qz::MethodImplementation& function) {
      // Functions that aren't exported, and entries without any, have no header and add nothing.
      if (const auto found = headers_.find(function.linkName); found != headers_.end())
        declaredIn.insert(found->second);
    };
    for (const qz::InstanceVariable& each : definition.properties) add(each.getter), add(each.setter);
    for (const qz::ObjectMethod& each : definition.methods) add(each.implementation), add(each.assignment);
    declaredIn.erase("runtime/accessors.h");  // which serve the fields of every class
    std::string headers;
    for (const std::string& each : declaredIn) headers += (headers.empty() ? "" : ", ") + Code(each);
    if (!headers.empty()) facts.push_back(headers);
    // Comparing addresses finds the last fact even if two have the same text; it ends the line
    // instead of a sentence.
    for (const std::string& each : facts) cout << each << (&each == &facts.back() ? "\n" : ". ");
    cout << "\n";
  }

  // Offsets of fields differ between builds. Whatever lies outside the object is a value that the functions know.
  static std::string Parameter(const qz::InstanceVariable& property, int32_t objectSize) {
    // The same number can be an offset, four letters or a plain value, so the order of the tests
    // matters: offsets first, then letters, then the number itself.
    const intptr_t value = property.parameter;
    // A field lies behind the common head of every object and before the end of this one; only
    // numbers in that range are taken as offsets.
    if (value >= static_cast<intptr_t>(sizeof(RuntimeObject)) && value < objectSize) return "*field*";
    std::string letters;
    // Takes the four low bytes, highest first: 0x54657874 gives 54, 65, 78, 74 and so 'Text'. A
    // small number such as 3 has zero bytes, which can't be printed, and stays "3".
    for (int shift = 24; shift >= 0; shift -= 8) letters += static_cast<char>(value >> shift);
    if (std::ranges::all_of(letters, [](char c) { return c >= ' ' && c <= '~'; })) return Code("'" + letters + "'");
    return std::to_string(value);
  }

  // Entries with neither getter nor setter are properties that the superclass has and this class
  // lacks. They are gathered on the way and named below the table. One function alone leaves the
  // other cell empty.
  void PrintProperties(const qz::ObjectDefinition& definition) const {
    std::string missing;
    bool begun = false;
    for (const qz::InstanceVariable& each : definition.properties) {
      if (!each.getter.code && !each.setter.code) {
        missing += (missing.empty() ? "" : ", ") + Code(each.name);
        continue;
      }
      // The heading waits for the first row, so a class that only lacks properties gets no empty
      // table. exchange returns the old value and sets the new one in one step.
      if (!std::exchange(begun, true)) cout << "| Property | Getter | Setter | Parameter |\n|---|---|---|---|\n";
      cout << "| " << Code(std::string(each.name) + " As " + Plain(qz::GetName(each.type))) << " | "
           << Function(each.getter) << " | " << Function(each.setter) << " | " << Parameter(each, definition.objectSize)
           << " |\n";
    }
    if (begun) cout << "\n";
    if (!missing.empty()) cout << "Without these of its superclass: " << missing << "\n\n";
  }

  void PrintMethods(const qz::ObjectDefinition& definition) const {
    if (definition.methods.empty()) return;
    cout << "| Method | C function |\n|---|---|\n";
    for (const qz::ObjectMethod& each : definition.methods) {
      // Where a method can be assigned to, its cell has both functions, as in "`Get` = `Set`";
      // otherwise only the first.
      const std::string assignment = Function(each.assignment);
      cout << "| " << Code(Declaration(each)) << " | " << Function(each.implementation)
           << (assignment.empty() ? "" : " = " + assignment) << " |\n";
    }
    cout << "\n";
  }

  // The number is the method's position in the definition, counted from 0, and the index that
  // callers use in the interface's vtable. Sorting or leaving out rows would make the page wrong.
  static void PrintInterface(const qz::ObjectDefinition& definition) {
    cout << "| Number | Method |\n|---|---|\n";
    int number = 0;
    for (const qz::ObjectMethod& each : definition.methods)
      cout << "| " << number++ << " | " << Code(Declaration(each)) << " |\n";
    cout << "\n";
  }

  void PrintFunctions() const {
    cout << "## Global functions\n| Function | C function | Header |\n|---|---|---|\n";
    // A multimap, because functions with different parameters may share a name and each needs its
    // row. The key is the name parsed from the declaration, so that they sort as the classes do.
    std::multimap<std::string, const qz::IntrinsicFunction*, ByName> functions;
    for (const qz::IntrinsicFunction& each : qz::IntrinsicFunctionList())
      functions.emplace(qz::ParseDeclaration(each.declaration).name, &each);
    for (const auto& [name, each] : functions) {
      const auto header = headers_.find(each->linkName);
      if (header == headers_.end()) continue;  // it has no code
      cout << "| " << Code(each->declaration) << " | " << Code(each->linkName) << " | " << Code(header->second)
           << " |\n";
    }
  }

  // Made before the constructor's body runs, which goes through it to fill subclasses_.
  Named<const qz::ObjectDefinition*> classes_ = Classes();
  // From the name of a C function to its header. Being in here is also what counts as exported.
  std::map<std::string, std::string> headers_;
  Named<std::vector<std::string>> constants_, subclasses_;  // and those that implement an interface
};
}  // namespace

int main(int argc, char** argv) {
  // The comma prints the usage and still returns 2; constants without a class give 1.
  if (argc != 3) return std::cerr << "reference INCLUDE CONSTANTS\n", 2;
  // Both calls have to come before Page, which reads the tables of classes while it is made.
  RuntimeInit();
  RuntimeInitExternalClasses();
  const Page page(argv[1], argv[2]);
  // Checked before the first output, so that a failed run leaves no half page behind.
  if (!page.HasOwnersOfConstants()) return 1;
  page.Print();
}
