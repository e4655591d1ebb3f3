// Print jobs. Each is a PDF that is written while the application draws; at its end it goes to the printer, or takes
// the place of the file that the user chose.
#include <cstdio>
#include <fstream>

#include "files/FolderItemImp/colonpaths.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/printing.h"
#include "platform/files.h"
#include "platform/process.h"
#include "platform/saving.h"
#include "qzruntime/ui/printing.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/backgroundTask.h"
#include "runtime/shutdown.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/Dialog.h"
#include "ui/MessageDialog.h"
#include "ui/PrintDialogs.h"
#include "ui/PrinterSetup.h"

namespace qz {
namespace {
// Tells the user in the next pass of the main loop: a job can end in the middle of anything. What nobody has read by
// the end of the application is written to standard error.
class PrintProblem final : public Pollable, runShutdownTask {
 public:
  explicit PrintProblem(const std::string& what) : what_(what) { AddToPollableList(this); }
  ~PrintProblem() override {
    RemoveFromPollableList(this);
    if (!isRead_) fprintf(stderr, "Printing failed: %s\n", what_.c_str());
  }

 private:
  void Poll() override {
    if (IsAppShuttingDown()) return;
    MessageDialog told{.message = Localized("Print error"), .explanation = string(what_, kUTF8)};
    told.icon = MessageDialog::kStop;
    isRead_ = true;
    delete this;  // first: the application may end meanwhile
    told.ShowModal();
  }
  const std::string what_;
  bool isRead_ = false;
};
void Report(const std::string& problem) {
  auto told = std::make_unique<PrintProblem>(problem);
  if (Dialog::CanAsk()) told.release();
}
constexpr char kNotWritten[] = "The file could not be written.";

class Job {
 public:
  Job(const PageFormat& format, const PrintOrder& order) : order_(order), format_(format) {
    int32_t error = WhyItStays(order_.path);  // an empty path, too, has none
    if (!order.printer.empty()) order_.path = MakeTemporaryFile("Print", error);
    file_ = std::make_unique<NewFile>(order_.path);
    if (error || file_->error()) return;
    document_ = std::make_unique<PrintDocument>(
        format, [this](std::string_view bytes) { return file_->Write(bytes) == kNoFileError; });
  }
  bool isOpen() const { return document_ != nullptr; }
  PrintDocument& document() const { return *document_; }

  void Finish() {
    const bool isWhole = document_->Finish() && file_->TakePlace() == kNoFileError;
    std::string problem = isWhole ? "" : kNotWritten;
    if (isWhole && !order_.printer.empty())
      problem = SendToPrinter(order_.printer, order_.path, NameOf(ExecutablePath()), order_.copies, format_);
    if (!order_.printer.empty()) remove(order_.path.c_str());
    if (!problem.empty()) Report(problem);
  }

 private:
  PrintOrder order_;
  const PageFormat format_;
  std::unique_ptr<NewFile> file_;
  std::unique_ptr<PrintDocument> document_;
};
std::unique_ptr<Job> job;
bool isJobOpen;  // or somebody is still asked about it

// Belongs to the job's Graphics, which may outlive the job.
class PrintPane final : public Pane {
 public:
  explicit PrintPane(const Rect& page) : Pane(page) {}
  ~PrintPane() override {
    if (CurrentPane() == this) AboutToYield();
    ShutdownPrinter();
  }
  bool IsShown() const override { return job != nullptr; }
  bool IsPaper() const override { return true; }
  void NextPage() override {
    if (!job) return;
    SelectPane();
    job->document().NextPage();
  }

 private:
  void EstablishDrawingSurface() override { SetPort(job ? job->document().port() : nullptr); }
  void ResetDrawingSurface() override { SetPort(nullptr); }
};

RuntimeObject* Begin(RuntimeObject* setup, const PrintOrder& order) {
  const Object usual = setup ? Object(setup) : Object::Adopt(CreateInstance(PrinterSetupClass()));
  auto begun = usual ? std::make_unique<Job>(FormatOf(usual.get()), order) : nullptr;
  if (begun && !begun->isOpen()) Report(kNotWritten);
  if (!begun || !begun->isOpen()) return nullptr;
  auto pane = std::make_unique<PrintPane>(FormatOf(usual.get()).PageRect());
  job = std::move(begun);
  RuntimeObject* graphics = NewGraphics(std::make_unique<Graphics>(std::move(pane)));
  if (!graphics) return nullptr;
  auto* made = Instance<RuntimeGraphics>(graphics);
  made->copies = 1;  // the print service makes them
  made->firstPage = order.firstPage;
  made->lastPage = order.lastPage;
  return graphics;
}
}  // namespace

void ShutdownPrinter() {
  isJobOpen = false;
  if (const std::unique_ptr<Job> ended = std::move(job)) ended->Finish();
}

QZ_EXPORT RuntimeObject* RuntimeOpenPrinter(RuntimeObject* setup) {
  if (isJobOpen) return nullptr;
  const std::string printer = UsualPrinter();
  RuntimeObject* graphics = printer.empty() ? nullptr : Begin(setup, {.printer = printer});
  isJobOpen = graphics != nullptr;
  return graphics;
}

QZ_EXPORT RuntimeObject* RuntimeOpenPrinterDialog(RuntimeObject* setup, RuntimeObject* window) {
  if (isJobOpen) return nullptr;
  const Object held(setup);
  Pane::AboutToYield();
  isJobOpen = true;
  const auto order = AskForPrinter(WindowAround(window));
  RuntimeObject* graphics = order ? Begin(setup, *order) : nullptr;
  isJobOpen = graphics != nullptr;
  return graphics;
}
}  // namespace qz
