/* The functions behind the PagePanel class. They take TabPanel objects too, and do with those what RuntimeTabPanel.h
 * says.
 *
 * A control lies on the page of its TabPanelIndex, which counts from 1. Here pages count from 0. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void PagePanelCreatePane(RuntimeObject* panel);

/* Before its window opens, Value is stored, and applied then without an event. Later each setting raises Change, and
 * one that names no page shows the last one. Once the window has closed both read 0; shown again, it has the same page.
 */
QZ_EXPORT int32_t PagePanelValueGetter(RuntimeObject* panel, intptr_t parameter);
QZ_EXPORT void PagePanelValueSetter(RuntimeObject* panel, intptr_t parameter, int32_t page);
QZ_EXPORT int32_t PagePanelCountGetter(RuntimeObject* panel, intptr_t parameter);

/* Nothing happens before the window opens. An index that is out of range raises OutOfBoundsException. The page that is
 * shown stays so, without an event; but one that is inserted at its place is shown instead, and empty. */
QZ_EXPORT void PagePanelAppendPage(RuntimeObject* panel);
QZ_EXPORT void PagePanelInsertPage(RuntimeObject* panel, int32_t index);
QZ_EXPORT void PagePanelRemovePage(RuntimeObject* panel, int32_t index); /* closes the controls on it */
