// Libraries that are loaded while the program runs. They stay until it ends.
#pragma once
#include <string>

#include "qzruntime/abi.h"

namespace qz {
using Library = void*;  // the same one for the same file, whatever it is called; null: there is none

// The loader's mistakes with a damaged file would end the process, so whatever isn't a whole library is left alone.
Library OpenLibrary(const std::string& path);
Library FindLibrary(const std::string& name);  // where the system keeps its libraries
Library ThisLibrary();                         // or the program that this code is linked into
void OfferOwnData();         // to the libraries that are opened from now on, whoever has loaded this one
std::string WhyNotOpened();  // the latest library, for people; empty: it isn't a whole one

RuntimeFunction FindInLibrary(Library library, const char* name);  // or in those that it needs; null: it isn't there
RuntimeFunction FindOwn(Library library, const char* name);        // in that very file
}  // namespace qz
