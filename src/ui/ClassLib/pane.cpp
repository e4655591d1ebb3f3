#include "ui/ClassLib/pane.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "graphics/Graphics.h"
#include "graphics/fonts.h"
#include "platform/toolbox/Fonts.h"
#include "runtime/alert.h"

namespace qz {
namespace {
Pane* current = nullptr;

std::vector<PaneDeathNotificationReceiver*>& Receivers() {
  static auto& receivers = *new std::vector<PaneDeathNotificationReceiver*>;
  return receivers;
}

std::vector<Pane*>& DrawingDirectly() {
  static auto& panes = *new std::vector<Pane*>;
  return panes;
}

std::vector<DeferredUpdateDelegate*>& DeferredUpdates() {
  static auto& updates = *new std::vector<DeferredUpdateDelegate*>;
  return updates;
}
bool isApplyingUpdates = false;
}  // namespace

Pane::Pane(const Rect& bounds) : bounds_(bounds) {}

Pane::~Pane() {
  LoseReferences();
  if (current == this) AboutToYield();
  if (drawsDirectly_) std::erase(DrawingDirectly(), this);
  NoteImpendingDeath(this);
}

std::unique_ptr<Graphics> Pane::getGraphics() {
  auto graphics = std::make_unique<Graphics>(this);
  graphics->TextFont(textFont_);
  graphics->TextSize(textSize_);
  graphics->TextFace(textFace_);
  return graphics;
}

void Pane::Update() { Redraw(*getGraphics()); }
void Pane::NextPage() { getGraphics()->EraseRect(bounds_); }

void Pane::EstablishFont() {
  bool named = textFont_.Length() > 0;
  TextFont(named ? LookupFont(textFont_) : int16_t{kApplicationFont});
  TextSize(named ? LookupFontSize(textFont_, textSize_) : textSize_);
  TextFace(textFace_);
}

void Pane::SelectPane() {
  Graphics::DeselectGraphics();
  if (current == this) return;
  AboutToYield();
  EstablishDrawingSurface();
  EstablishFont();
  current = this;
  CallBeforeSetPort(AboutToYield);
}

void Pane::addDelegate(PaneDelegate* delegate) {
  if (mDelegate) FailedAssertion("pane", 459, "not mDelegate");
  mDelegate = delegate;
}

Pane* Pane::CurrentPane() { return current; }

void Pane::AboutToYield() {
  Graphics::DeselectGraphics();
  if (Pane* pane = std::exchange(current, nullptr)) pane->ResetDrawingSurface();
}

void Pane::StartDirectDraw() {
  if (!std::exchange(drawsDirectly_, true)) DrawingDirectly().push_back(this);
}

void Pane::ResetDirectDraw() {
  for (Pane* pane : std::exchange(DrawingDirectly(), {})) pane->drawsDirectly_ = false;
}

PaneDeathNotificationReceiver::PaneDeathNotificationReceiver() { Receivers().push_back(this); }
PaneDeathNotificationReceiver::~PaneDeathNotificationReceiver() { std::erase(Receivers(), this); }

void NoteImpendingDeath(Pane* pane) {
  // From the last one, so that none is left out when one of them goes meanwhile.
  for (size_t i = Receivers().size(); i--;)
    if (i < Receivers().size()) Receivers()[i]->PaneDying(pane);
}

DeferredUpdateDelegate::~DeferredUpdateDelegate() { removeDeferredUpdate(this); }

void addDeferredUpdate(DeferredUpdateDelegate* delegate) {
  if (!isApplyingUpdates) DeferredUpdates().push_back(delegate);
}
void removeDeferredUpdate(DeferredUpdateDelegate* delegate) { std::erase(DeferredUpdates(), delegate); }
bool HasDeferredUpdate(DeferredUpdateDelegate* delegate) {
  return std::ranges::find(DeferredUpdates(), delegate) != DeferredUpdates().end();
}

void applyDeferredUpdates() {
  std::vector<DeferredUpdateDelegate*>& updates = DeferredUpdates();
  isApplyingUpdates = true;
  while (!updates.empty()) {  // a delegate may take others off, or end them
    DeferredUpdateDelegate* const last = updates.back();
    updates.pop_back();
    last->ApplyDeferredUpdate();
  }
  isApplyingUpdates = false;
}
}  // namespace qz
