// Texts as lists of fields, for the library's own code.
#pragma once
#include <span>

#include "qzruntime/strings/fields.h"
#include "runtime/SimpleVector.h"
#include "strings/KOVAstring.h"

namespace qz {
int countFields(const string& source, const string& separator);
int countFieldsB(const string& source, const string& separator);
string nthField(const string& source, const string& separator, int n);
string nthFieldB(const string& source, const string& separator, int n);

// Appends what StringSplit answers.
void split(const string& source, const string& separator, SimpleVector<string>& fields);
// For a text that was made from another one, and begins with it: what is known of that one's fields holds there, too.
void InheritFields(stringStorage* from, stringStorage* made);

string join(std::span<stringStorage*> fields, const string& separator);  // as StringJoin

// Replaces the list by the fields in UTF-8. The separator is a character up to 255, in one case. At the end of the text
// it closes the last field, and no empty one follows.
void SplitString(const string& source, int32_t separator, SimpleVector<string>& fields);

// Takes "a=1&b=2" apart and answers how many pairs there are; fields without a key and a value are left out. With fewer
// than two fields it answers 0 and sets nothing. Otherwise the caller deletes both arrays, which have room for each
// field.
int ExtractKeyValuePairs(const string& source, const string& keyValueSeparator, const string& pairSeparator,
                         string** keys, string** values);
}  // namespace qz
