// The user's keychains, in which other programs keep passwords too: the collections of the desktop's Secret Service.
// The one that it forgets when the user logs out doesn't count.
//
// Only the service asks the user, who unlocks a keychain or allows a new one. Meanwhile the application waits, and
// answers nobody. What the user refuses is kKCCanceled.
//
// All functions answer an error, or kKCNoError. Texts are in UTF-8.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace qz {
enum KCError : int32_t {
  kKCNoError = 0,
  kKCCanceled = -128,
  kKCNotAvailable = -25291,  // there is no service
  kKCNoSuchKeychain = -25294,
  kKCInvalidKeychain = -25295,
  kKCDuplicateItem = -25299,
  kKCItemNotFound = -25300,
  kKCNoDefaultKeychain = -25307
};

using KCRef = std::string;      // a keychain, as the service names it; empty: none
using KCItemRef = std::string;  // likewise, a password in one

KCError KCGetKeychains(std::vector<KCRef>& keychains);  // always in the same order
KCError KCCreateKeychain(KCRef& made);                  // which becomes the default one
KCError KCGetDefaultKeychain(KCRef& keychain);
KCError KCSetDefaultKeychain(const KCRef& keychain);
KCError KCUnlock(const KCRef& keychain);
KCError KCLock(const std::vector<KCRef>& keychains);

// What else is known of a password, by its name: it is found again by its "service" and "account".
using KCAttributes = std::map<std::string, std::string>;
KCError KCAddPassword(const KCRef& keychain, const std::string& label, const KCAttributes& attributes,
                      const std::string& password, KCItemRef& made);
KCError KCFindPassword(const KCRef& keychain, const KCAttributes& attributes, std::string& password, KCItemRef& found);
KCError KCDeleteItem(const KCItemRef& item);
KCError KCGetLabel(const KCItemRef& item, std::string& label);
KCError KCSetLabel(const KCItemRef& item, const std::string& label);
KCError KCGetAttributes(const KCItemRef& item, KCAttributes& attributes);
KCError KCSetAttributes(const KCItemRef& item, const KCAttributes& attributes);
}  // namespace qz
