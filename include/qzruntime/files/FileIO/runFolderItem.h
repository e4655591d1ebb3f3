/* FolderItem: a file, a folder or a volume, or a name in a folder that nothing has yet.
 *
 * What fails answers Nil, False, 0 or the empty text, and leaves its reason in LastErrorCode. Children, parents and
 * special folders of an item are objects of its own class. */
#pragma once
#include "qzruntime/abi.h"

/* LastErrorCode; 0 is none, and others are errors of the system. */
enum {
  kDestDoesNotExistError = 100,
  kFileNotFoundError = 101,
  kAccessDeniedError = 102,
  kNotEnoughMemoryError = 103, /* or no room on the disk */
  kFileInUseError = 104,       /* also a database that is open, here or in another program */
  kInvalidNameError = 105      /* it is taken, or can't be used */
};

enum {
  kPathTypeAbsolute = 0, /* "Volume:Folder:Name", or from the application's folder, or what GetSaveInfo answered */
  kPathTypeShell = 1,    /* "/folder/name". "\" is left out and saves the next character: a name with one has "\\" */
  kPathTypeURL = 2       /* "file:///folder/name", with "%20" for the byte 0x20 */
};
/* Only kPathTypeAbsolute follows aliases. Nil where the path leads nowhere; that its last item doesn't exist is no
 * reason. A path of kPathTypeShell without its "/" raises UnsupportedFormatException. */
QZ_EXPORT RuntimeObject* RuntimeGetFolderItem(stringStorage* path, int32_t pathType);
QZ_EXPORT RuntimeObject* RuntimeGetTrueFolderItem(stringStorage* path, int32_t pathType); /* follows no alias */

/* The constructors. They raise where the functions above answer Nil. */
QZ_EXPORT void FolderItemPathCtorNoParams(RuntimeObject* item); /* the application's folder */
QZ_EXPORT void FolderItemPathCtor(RuntimeObject* item, stringStorage* path, int32_t pathType);
QZ_EXPORT void FolderItemCopyCtor(RuntimeObject* item, RuntimeObject* source);
QZ_EXPORT void FolderItemDestructor(RuntimeObject* item);

/* The user chooses; Nil: nothing. */
QZ_EXPORT RuntimeObject* RuntimeGetOpenFolderItem(stringStorage* filter);
QZ_EXPORT RuntimeObject* RuntimeGetSaveFolderItem(stringStorage* filter, stringStorage* defaultName);
QZ_EXPORT RuntimeObject* RuntimeSelectFolder(void);

/* ---- What it is ---- */

QZ_EXPORT stringStorage* fileNameGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void fileNameSetter(RuntimeObject* item, intptr_t parameter, stringStorage* name); /* renames it */
/* Without the extension where that isn't visible. */
QZ_EXPORT stringStorage* FileDisplayNameGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT stringStorage* fileAbsolutePathGetter(RuntimeObject* item, intptr_t parameter); /* kPathTypeAbsolute */
/* kPathTypeShell. A shell skips a line end that has one: for a name with a line end it finds another
 * file. */
QZ_EXPORT stringStorage* FileShellPathGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT stringStorage* FileURLGetter(RuntimeObject* item, intptr_t parameter); /* kPathTypeURL */
QZ_EXPORT uint8_t fileExistsGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT uint8_t fileAliasGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT uint8_t fileDirectoryGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT uint64_t fileSizeGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT int32_t fileRFSizeGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT uint8_t fileVisibleGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void fileVisibleSetter(RuntimeObject* item, intptr_t parameter, uint8_t visible);
QZ_EXPORT uint8_t FileExtensionVisibleGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void FileExtensionVisibleSetter(RuntimeObject* item, intptr_t parameter, uint8_t visible);
/* Nobody may write a locked file. Unlocked again, it has the rights that it had before. */
QZ_EXPORT uint8_t fileLockedGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void fileLockedSetter(RuntimeObject* item, intptr_t parameter, uint8_t locked);
QZ_EXPORT uint8_t FolderItemIsCurrentlyReadable(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT uint8_t FolderItemIsCurrentlyWriteable(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT RuntimeObject* folderGetCreation(RuntimeObject* item, intptr_t parameter); /* a new Date, also below */
QZ_EXPORT void folderSetCreation(RuntimeObject* item, intptr_t parameter, RuntimeObject* date);
QZ_EXPORT RuntimeObject* folderGetModified(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void folderSetModified(RuntimeObject* item, intptr_t parameter, RuntimeObject* date);

/* The name of the file type that it matches best. The type and the creator themselves have four letters: a shorter text
 * gets spaces, a longer one is cut. */
QZ_EXPORT stringStorage* fileTypeGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT stringStorage* fileMacTypeGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void fileMacTypeSetter(RuntimeObject* item, intptr_t parameter, stringStorage* type);
QZ_EXPORT stringStorage* fileMacCreatorGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void fileMacCreatorSetter(RuntimeObject* item, intptr_t parameter, stringStorage* creator);

/* Here LastErrorCode is the system's own error number. The file's resources change with it, unless they are another
 * user's. */
QZ_EXPORT stringStorage* FolderItemOwnerGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void FolderItemOwnerSetter(RuntimeObject* item, intptr_t parameter, stringStorage* owner);
QZ_EXPORT stringStorage* FolderItemGroupGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void FolderItemGroupSetter(RuntimeObject* item, intptr_t parameter, stringStorage* group);
QZ_EXPORT int32_t FolderItemGetPermissions(RuntimeObject* item);
QZ_EXPORT void FolderItemSetPermissionsInteger(RuntimeObject* item, int32_t permissions);
QZ_EXPORT void FolderItemSetPermissionsClass(RuntimeObject* item, RuntimeObject* permissions);
QZ_EXPORT void FolderItemImpMakeFileExecutable(RuntimeObject* item);

QZ_EXPORT int32_t fileVRefNumGetter(RuntimeObject* item, intptr_t parameter); /* as in its FSSpec, also below */
QZ_EXPORT int32_t fileDirIDGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT int32_t FolderItemGetLastError(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void FolderItemSetLastError(RuntimeObject* item, intptr_t parameter, int32_t error);

/* What finds it again after it was moved or renamed. */
enum {
  kSaveInfoDefault = 0,  /* both of the next two */
  kSaveInfoRelative = 1, /* where it is seen from the other item, which can be Nil */
  kSaveInfoAbsolute = 2  /* where it is */
};
QZ_EXPORT stringStorage* FolderItemGetSaveInfo(RuntimeObject* item, RuntimeObject* relativeTo, int32_t mode);
QZ_EXPORT RuntimeObject* FolderItemGetRelative(RuntimeObject* item, stringStorage* saveInfo);

/* ---- What is around it ---- */

QZ_EXPORT RuntimeObject* folderParentGetter(RuntimeObject* item, intptr_t parameter); /* Nil for a volume */
QZ_EXPORT int32_t fileCountGetter(RuntimeObject* item, intptr_t parameter);
/* By name, in the same order on every computer: case and accents don't count, and digits are letters, so that "IMG_10"
 * comes before "IMG_2". */
QZ_EXPORT RuntimeObject* FolderItemItem(RuntimeObject* item, int32_t index);     /* from 1; follows an alias */
QZ_EXPORT RuntimeObject* FolderItemTrueItem(RuntimeObject* item, int32_t index); /* the alias itself */
QZ_EXPORT RuntimeObject* FolderChild(RuntimeObject* item, stringStorage* name);  /* it needn't exist */
QZ_EXPORT RuntimeObject* FolderTrueChild(RuntimeObject* item, stringStorage* name);
QZ_EXPORT RuntimeObject* folderFindFolder(RuntimeObject* item, intptr_t code); /* of the item's own volume */
QZ_EXPORT RuntimeObject* folderVirtVolGetter(RuntimeObject* item, intptr_t parameter);

/* ---- Opening it ---- */

/* Creating replaces what is there; the type names a file type. A locked item can't be written, nor can one that another
 * user may have put into a folder like /tmp to get what is saved: both are kAccessDeniedError. Only in a virtual volume
 * nothing is replaced: a file that is there has to be deleted first, and is kInvalidNameError until then.
 *
 * An old text stays until the new one is closed or flushed, or somebody asks for this very file. But a stream that is
 * still open when the event handler that made it has ended is a log, and so is one that is quiet for a second while the
 * program sleeps, or a minute old when it does: then it is there, too. From then on each line is in the file as soon as
 * it is written, and a crash leaves it there; only of hundreds in a moment the last ones come with the next line, or
 * when the program gives way or asks for files.
 *
 * The old text stays for good where an exception takes away the code that made the stream, before it closed it, or
 * where the program ends around that code: by an exception that nobody caught, or because the user quits. What happens
 * to other code is no reason, nor is exit(). Functions of other libraries find the new text after Close or Flush.
 *
 * An item that leads to what is open, as /dev/stdout does, is written at its end, and nothing is replaced. */
QZ_EXPORT RuntimeObject* FolderItemOpenTextFile(RuntimeObject* item);
QZ_EXPORT RuntimeObject* FolderItemAppendTextFile(RuntimeObject* item); /* creates it where there is none */
QZ_EXPORT RuntimeObject* FolderItemCreateTextFile(RuntimeObject* item);
QZ_EXPORT RuntimeObject* FolderItemOpenBinaryFile(RuntimeObject* item, uint8_t readWrite);
QZ_EXPORT RuntimeObject* FolderItemCreateBinaryFile(RuntimeObject* item, stringStorage* type);
QZ_EXPORT RuntimeObject* folderOpenResourceFork(RuntimeObject* item);
QZ_EXPORT RuntimeObject* folderCreateResourceFork(RuntimeObject* item, stringStorage* type); /* leaves the data alone */
QZ_EXPORT RuntimeObject* FolderItemCreateVirtualVolume(RuntimeObject* item);
QZ_EXPORT RuntimeObject* FolderItemOpenAsVirtualVolume(RuntimeObject* item);

QZ_EXPORT RuntimeObject* FolderItemOpenAsCursor(RuntimeObject* item); /* Nil: no file has one */
QZ_EXPORT RuntimeArray* FolderItemOpenAsIcons(RuntimeObject* item);   /* empty, for the same reason */
/* Pictures: PICT, PNG, JPEG, TIFF, GIF and BMP, whatever the file is called. Nil: it is none of these, or broken. */
QZ_EXPORT RuntimeObject* FolderItemOpenImage(RuntimeObject* item);
QZ_EXPORT RuntimeObject* FolderItemOpenVectorImage(RuntimeObject* item); /* a PICT as shapes, the others as pixels */
QZ_EXPORT RuntimeObject* FolderItemOpenJPEG(RuntimeObject* item);        /* the first image, at 72 dots an inch */
/* Nil: there is no sound in it, or more than 1 GB of samples, which is some 100 minutes of stereo. */
QZ_EXPORT RuntimeObject* FolderItemOpenSound(RuntimeObject* item);
QZ_EXPORT RuntimeObject* FolderItemOpenMovie(RuntimeObject* item);
QZ_EXPORT RuntimeObject* FolderItemOpenResourceMovie(RuntimeObject* item, int32_t index);

/* The text of an EditField. Where a part of it looks other than the field itself, its styles are saved beside it.
 * Otherwise the file holds the text alone, in UTF-8 with LF; one that was opened keeps its encoding, as long as that
 * has all letters, and the kind of its first line end, until the program sets another text as a whole. */
QZ_EXPORT void FolderItemOpenStyledEditField(RuntimeObject* item, RuntimeObject* field);
QZ_EXPORT void FolderItemSaveStyledEditField(RuntimeObject* item, RuntimeObject* field);
/* As a PICT, whatever the format. Any other one raises UnsupportedFormatException, also the language's
 * SaveAsMactintoshPICT, 100, and those above it. LastErrorCode tells how it went, here and for JPEG. */
enum {
  kSaveAsMostCompatible = 0, /* this one and the next three keep texts and shapes */
  kSaveAsMostComplete = 1,
  kSaveAsDefault = 2,
  kSaveAsDefaultVector = 3,
  kSaveAsDefaultRaster = 4, /* one image of it all */
  kSaveAsPICT = 200,        /* as kSaveAsDefaultVector */
  kSaveAsRasterPICT = 202   /* as kSaveAsDefaultRaster */
};
QZ_EXPORT void FolderItemSaveAsPicture(RuntimeObject* item, RuntimeObject* image, int32_t format);
QZ_EXPORT void FolderItemSaveAsJPEG(RuntimeObject* item, RuntimeObject* image);

/* ---- Work ---- */

QZ_EXPORT void FolderItemCreateAsFolder(RuntimeObject* item);
QZ_EXPORT void FolderItemDelete(RuntimeObject* item); /* a folder only when it is empty */
/* Into a folder, or to a name that is free. What is moved into the trash can be put back from there.
 *
 * A database can be copied while it is open. It is "in use" where another program commits during the copy, or a large
 * transaction is partly in the file: that copy would be worth nothing. Beside a program that commits all the time most
 * copies are refused, so try again, or let that program make them. */
QZ_EXPORT void FolderItemCopyFileTo(RuntimeObject* item, RuntimeObject* destination);
QZ_EXPORT void FolderItemMoveFileTo(RuntimeObject* item, RuntimeObject* destination);
/* Starts a program or script that may be executed. A document goes to a running application with its creator code,
 * which comes to the front with `activate`; everything else to the application that the user chose for it. Programs get
 * no parameters. Where nobody could be started, the error is kAccessDeniedError. */
QZ_EXPORT void FolderItemLaunch(RuntimeObject* item, uint8_t activate);
QZ_EXPORT void FolderItemLaunchWithParameters(RuntimeObject* item, stringStorage* parameters, uint8_t activate);
