// Printers, by CUPS, which is loaded when somebody prints.
#include <cups/cups.h>

#include "platform/libraries.h"
#include "platform/toolbox/Printing.h"

namespace qz {
namespace {
// The CUPS functions used here, found at run time. Their types come from the CUPS header, so the
// compiler checks calls as if the library were linked.
struct CUPS {
  decltype(cupsServer)* server;
  decltype(ippPort)* port;
  decltype(cupsEncryption)* encryption;
  decltype(httpConnect2)* connect;
  decltype(httpSetTimeout)* setTimeout;
  decltype(httpClose)* close;
  decltype(cupsSetPasswordCB2)* setPassword;
  decltype(ippNewRequest)* newQuestion;
  decltype(cupsDoRequest)* ask;
  decltype(ippDelete)* freeAnswer;
  decltype(cupsGetDests2)* getPrinters;
  decltype(cupsFreeDests)* freePrinters;
  decltype(cupsPrintFile2)* print;
  decltype(cupsAddOption)* addOption;
  decltype(cupsFreeOptions)* freeOptions;
  decltype(cupsLastErrorString)* lastError;

  // Looks the functions up once for the whole process, at the first call. It is all or nothing: if
  // the library or one function is missing, the result is null, so callers test one pointer and
  // not sixteen.
  static const CUPS* Get() {
    static CUPS functions;
    static const bool isThere = [] {
      const Library library = FindLibrary("libcups.so.2");
      // Takes the type to cast to from the member that it fills, so name and member must match in
      // each call below.
      auto find = [&](const char* name, auto*& function) {
        function = library ? reinterpret_cast<std::remove_reference_t<decltype(function)>>(FindInLibrary(library, name))
                           : nullptr;
        return function != nullptr;
      };
      return find("cupsServer", functions.server) && find("ippPort", functions.port) &&
             find("cupsEncryption", functions.encryption) && find("httpConnect2", functions.connect) &&
             find("httpSetTimeout", functions.setTimeout) && find("httpClose", functions.close) &&
             find("cupsSetPasswordCB2", functions.setPassword) && find("ippNewRequest", functions.newQuestion) &&
             find("cupsDoRequest", functions.ask) && find("ippDelete", functions.freeAnswer) &&
             find("cupsGetDests2", functions.getPrinters) && find("cupsFreeDests", functions.freePrinters) &&
             find("cupsPrintFile2", functions.print) && find("cupsAddOption", functions.addOption) &&
             find("cupsFreeOptions", functions.freeOptions) && find("cupsLastErrorString", functions.lastError);
    }();
    return isThere ? &functions : nullptr;
  }
};

constexpr double kPatience = 3;  // seconds for each answer. A service that starts for us takes one or two

// Holds a connection to the print service for as long as it lives. It is true only if the service
// has answered a first question. Test that before using `->` or get(): without the library, both
// pointers are null.
class Connection {
 public:
  Connection() : cups_(CUPS::Get()) {
    if (cups_)
      http_ = cups_->connect(cups_->server(), cups_->port(), nullptr, AF_UNSPEC, cups_->encryption(), 1,
                             int(kPatience * 1000), nullptr);
    if (!http_) return;
    // Zero from the callback gives up when the time is over; one would go on waiting.
    cups_->setTimeout(
        http_, kPatience, [](http_t*, void*) { return 0; }, nullptr);
    // CUPS would ask on the terminal, and wait there.
    cups_->setPassword([](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; },
                       nullptr);
    // Closing here makes a service that connects but stays silent look the same as none.
    if (!DoesAnswer()) Close();
  }
  ~Connection() { Close(); }
  // A copy would close the same connection a second time.
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;
  explicit operator bool() const { return http_; }
  http_t* get() const { return http_; }
  const CUPS* operator->() const { return cups_; }

 private:
  // Where the first answer fails, CUPS goes on with a connection of its own, which waits for minutes.
  bool DoesAnswer() const {
    // cupsDoRequest frees the question itself, so the answer alone is left to free. What it says
    // doesn't matter: an answer that reports an error still shows that somebody is there.
    ipp_t* const answer = cups_->ask(http_, cups_->newQuestion(IPP_OP_CUPS_GET_DEFAULT), "/");
    cups_->freeAnswer(answer);
    return answer != nullptr;
  }
  // May run twice, from the constructor and the destructor: http_ is null after the first time,
  // and the second does nothing. Null as the password function brings back the one CUPS has by
  // default.
  void Close() {
    if (!http_) return;
    cups_->close(std::exchange(http_, nullptr));
    cups_->setPassword(nullptr, nullptr);
  }

  const CUPS* const cups_;
  http_t* http_ = nullptr;
};
}  // namespace

std::vector<Printer> Printers() {
  const Connection service;
  std::vector<Printer> printers;
  if (!service) return printers;
  cups_dest_t* all = nullptr;
  const int count = service->getPrinters(service.get(), &all);
  // CUPS sorts the list, so an instance follows its printer. If "office" is there and its instance
  // "draft" is the default, one printer results, "office", and it is the usual one. A negative
  // count is taken as an empty list.
  for (const cups_dest_t& each : std::span(all, static_cast<size_t>(std::max(count, 0))))
    if (!each.instance)
      printers.push_back({each.name, each.is_default != 0});
    else if (each.is_default && !printers.empty())  // the user's own options for the printer before it
      printers.back().isUsual = true;
  // Comes after the loop, since the names read there lie in this list.
  service->freePrinters(count, all);
  return printers;
}

// Empty if no printer is marked as usual, and also if the service doesn't answer. Each call
// connects anew.
std::string UsualPrinter() {
  for (const Printer& each : Printers())
    if (each.isUsual) return each.name;
  return {};
}

// Returns an empty string once the job is accepted, otherwise a text that tells what went wrong.
// format.paper must be an index into Papers().
std::string SendToPrinter(const std::string& printer, const std::string& path, const std::string& title, int copies,
                          const PageFormat& format) {
  const Connection service;
  if (!service) return "The print service doesn't answer.";
  cups_option_t* options = nullptr;
  // addOption may move the list and returns its new length, so both `options` and `count` go from
  // call to call. Zero starts a new list.
  int count = service->addOption("copies", std::to_string(copies).c_str(), 0, &options);
  count = service->addOption("collate", "true", count, &options);  // 1 2 3 1 2 3, not 1 1 2 2 3 3
  count = service->addOption("media", Papers()[format.paper].media, count, &options);
  const int job = service->print(service.get(), printer.c_str(), path.c_str(), title.c_str(), count, options);
  service->freeOptions(count, options);
  // Job numbers start at one; zero means failure. The error text becomes the returned string
  // before `service` is closed.
  return job ? "" : service->lastError();
}
}  // namespace qz
