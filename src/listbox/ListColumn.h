// ListColumn, a column of a list as an object: the language's Column(2) of a Listbox answers one, and takes one over.
//
// One that a list has answered shows and changes the column as it is, as long as the list is there. One that a program
// has made keeps what is set in it, until it is assigned.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* ListColumnClass();
}  // namespace qz
