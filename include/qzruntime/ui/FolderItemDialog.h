/* OpenDialog, SaveAsDialog and SelectFolderDialog, whose base is the abstract FolderItemDialog. Their properties are
 * plain fields.
 *
 * Top and Left are places on the screen, -1 where the dialog likes to be. Filter names file types, separated by ";":
 * an OpenDialog lists only those files, and a SaveAsDialog lets the user choose from two types on. Then a name that he
 * types without an extension gets that of the type. Files whose Visible is false are listed with the hidden ones. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void FolderItemDialogInitializer(RuntimeObject* dialog);
QZ_EXPORT void OpenDialogInitializer(RuntimeObject* dialog); /* after the one above, as are the next two */
QZ_EXPORT void SaveAsDialogInitializer(RuntimeObject* dialog);
QZ_EXPORT void SelectFolderDialogInitializer(RuntimeObject* dialog);
QZ_EXPORT void FolderItemDialogFinalizer(RuntimeObject* dialog);

/* Answer the item that the user has chosen, which is also the Result from then on; Nil: cancelled. Within a window the
 * dialog is its sheet; a Nil parent makes no difference. An object of the base class raises
 * UnsupportedFormatException. */
QZ_EXPORT RuntimeObject* FolderItemDialogShowModal(RuntimeObject* dialog);
QZ_EXPORT RuntimeObject* FolderItemDialogShowWithin(RuntimeObject* dialog, RuntimeObject* parent);
