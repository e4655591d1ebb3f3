/* The functions behind the TabPanel class. Tabs count from 0; a control lies on the page of its TabPanelIndex, which
 * counts from 1. */
#pragma once
#include "qzruntime/abi.h"

/* Facing, SmallTabs and TabDefinition count when the panel is made: set them before its window opens. Facing is the
 * edge at which the tabs are; TabDefinition has their captions, each on a line. */
enum { kTabsFacingNorth = 0, kTabsFacingSouth = 1, kTabsFacingEast = 2, kTabsFacingWest = 3 };

QZ_EXPORT void TabPanelCreatePane(RuntimeObject* panel);
QZ_EXPORT void tabPanelDestructor(RuntimeObject* panel);

/* The selected tab; -1: none. Before the window opens it is stored, and applied then without an event. Later each
 * setting raises Change. One above the number of tabs raises OutOfBoundsException; that number itself is the last tab,
 * and below 0 is none. Once the window has closed it reads 0; when that is shown again, the panel has the tabs of
 * TabDefinition, and the same one is selected. */
QZ_EXPORT int32_t tabPanelValueGetter(RuntimeObject* panel, intptr_t parameter);
QZ_EXPORT void tabPanelValueSetter(RuntimeObject* panel, intptr_t parameter, int32_t tab);

/* The captions' font. An empty name is the system's, a size of 0 the font's usual one. */
QZ_EXPORT void tabPanelTextFontSetter(RuntimeObject* panel, intptr_t parameter, stringStorage* name);
QZ_EXPORT void tabPanelTextSizeSetter(RuntimeObject* panel, intptr_t parameter, int32_t size);
QZ_EXPORT void tabPanelBoldSetter(RuntimeObject* panel, intptr_t parameter, uint8_t bold);
QZ_EXPORT void tabPanelItalicSetter(RuntimeObject* panel, intptr_t parameter, uint8_t italic);
QZ_EXPORT void tabPanelUnderlineSetter(RuntimeObject* panel, intptr_t parameter, uint8_t underline);

/* These do nothing before the window opens. An index that is out of range raises OutOfBoundsException. In a caption,
 * "&" marks the letter behind it and is dropped. */
QZ_EXPORT stringStorage* tabPanelCaptionGetter(RuntimeObject* panel, int32_t index);
QZ_EXPORT void tabPanelCaptionSetter(RuntimeObject* panel, int32_t index, stringStorage* caption);
QZ_EXPORT void TabPanelAppendTab(RuntimeObject* panel, stringStorage* caption);

/* The selected tab stays so, without an event; but one that is inserted at its place is selected instead. */
QZ_EXPORT void TabPanelInsertTab(RuntimeObject* panel, int32_t index, stringStorage* caption);
/* Closes the controls on it. When it was selected, the next one is, or the new last one, with a Change event. */
QZ_EXPORT void TabPanelRemoveTab(RuntimeObject* panel, int32_t index);

/* The tab at that place, which is counted from the panel's corner; -1: none. */
QZ_EXPORT int32_t TabPanelTabClickedOn(RuntimeObject* panel, int32_t x, int32_t y);
