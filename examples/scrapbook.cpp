// A page of a scrapbook: pictures out of files of four formats, each with a word written on it, saved and opened again.
// One comes from a database, one from a resource, and a drawing falls apart into its shapes, which go on moving.
//
//   scrapbook FOLDER            says what it found, and leaves the files there; painting.png and pages.tif
//                               are there before
//   scrapbook FOLDER seen.jpg   and a picture of the page
#include <cmath>
#include <cstdio>
#include <string>

#include "compiled.h"
#include "picturefile.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/DatabaseRecord.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/database/RecordSet.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/files/FileIO/fileTypes.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"

namespace {
constexpr int32_t kWidth = 180, kHeight = 120;

std::string folder;

RuntimeObject* File(const char* name) {
  constexpr int32_t kShellPath = 1;
  return RuntimeGetFolderItem(Text(folder + "/" + name), kShellPath);
}

// A hill and a house, of shapes alone.
RuntimeObject* MakeDrawing() {
  RuntimeObject *drawing = newPicture(kWidth, kHeight, 0), *group = pictureGroup2DGetter(drawing, 0);
  auto add = [&](const char* className, double x, double y, double width, double height, int32_t color) {
    RuntimeObject* shape = New(className);
    Set(shape, {{"X", x}, {"Y", y}, {"Width", width}, {"Height", height}, {"FillColor", color}});
    Group2DAppend(group, shape);
    RuntimeUnlockObject(shape);
  };
  add("RectShape", kWidth / 2.0, kHeight / 2.0, kWidth, kHeight, 0xBFE0F0);
  add("OvalShape", 90, 130, 260, 90, 0x5A9A50);
  add("RectShape", 90, 70, 50, 40, 0xF0E0C0);
  add("RectShape", 90, 78, 12, 24, 0x805030);
  RuntimeObject* roof = New("FigureShape");
  FigureShapeAddLine(roof, 60, 52, 90, 26);
  FigureShapeAddLine(roof, 90, 26, 120, 52);
  FigureShapeAddLine(roof, 120, 52, 60, 52);
  Set(roof, "FillColor", 0xB04030);
  Group2DAppend(group, roof);
  RuntimeUnlockObject(roof);
  RuntimeUnlockObject(group);
  return drawing;
}

// The same size for all, with a word on it.
RuntimeObject* Inscribe(RuntimeObject* picture, const char* word) {
  RuntimeObject *inscribed = newPicture(kWidth, kHeight, 32), *graphics = pictureGraphicsGetter(inscribed, 0);
  RuntimeGraphicsDrawPicture(graphics, picture, 0, 0, kWidth, kHeight, 0, 0, pictureWidthGetter(picture, 0),
                             pictureHeightGetter(picture, 0));
  RuntimeObject* label = New("StringShape");
  Set(label, {{"Text", word}, {"TextSize", 16}, {"X", 40}, {"Y", 30}, {"Rotation", -0.2}, {"FillColor", 0x202020}});
  RuntimeGraphicsDrawObject(graphics, label);
  for (RuntimeObject* object : {label, graphics, picture}) RuntimeUnlockObject(object);
  return inscribed;
}

RuntimeObject* page;  // its Graphics
int32_t place;

// Puts it on the page, and tells a colour of it.
void Paste(RuntimeObject* picture, const char* from) {
  const int32_t x = 20 + place % 3 * (kWidth + 20), y = 20 + place / 3 * (kHeight + 20);
  ++place;
  if (!picture) return void(printf("%s: nothing\n", from));
  printf("%s: %d x %d, %d dots an inch, ", from, pictureWidthGetter(picture, 0), pictureHeightGetter(picture, 0),
         PictureHResGetter(picture, 0));
  RuntimeGraphicsDrawPicture(page, picture, x, y, kWidth, kHeight, 0, 0, pictureWidthGetter(picture, 0),
                             pictureHeightGetter(picture, 0));
  const uint32_t color = graphicsPixelGetter(page, x + 90, y + 110);
  printf("about %X%X%X\n", (color >> 16 & 0xFF) / 17, (color >> 8 & 0xFF) / 17, (color & 0xFF) / 17);
  RuntimeUnlockObject(picture);
}

// Opens the file, writes on the picture, saves that, and pastes what comes back.
void Keep(const char* name, const char* word, int32_t index) {
  RuntimeObject *file = File(name), *copy = File((std::string(name) + " copy").c_str());
  RuntimeObject *opened = FolderItemOpenImage(file), *picture = pictureIndexedImage(opened, index);
  printf("%s has %d\n", name, pictureImageCountGetter(opened, 0));
  RuntimeObject* inscribed = Inscribe(picture, word);
  FolderItemSaveAsPicture(copy, inscribed, 0);
  Paste(FolderItemOpenImage(copy), word);
  for (RuntimeObject* object : {file, copy, opened, inscribed}) RuntimeUnlockObject(object);
}

void KeepInDatabase(RuntimeObject* picture) {
  RuntimeObject *file = File("pictures"), *database = newKOVADatabase(file), *record = New("DatabaseRecord");
  databaseSQLExecute(database,
                     Text("CREATE TABLE pictures (name VARCHAR NOT NULL, image LONG VARBINARY, PRIMARY KEY (name))"));
  setDatabaseRecordColumn(record, Text("name"), Text("house"));
  setDatabaseRecordJPEGColumn(record, Text("image"), picture);
  databaseInsertRecord(database, Text("pictures"), record);
  RuntimeObject* rows = databaseSQLSelect(database, Text("SELECT image FROM pictures WHERE name = 'house'"));
  RuntimeObject* field = cursorGetFieldByIndex(rows, 1);
  Paste(cursorFieldJPEGGetter(field, 0), "the database");
  for (RuntimeObject* object : {field, rows, record, database, file}) RuntimeUnlockObject(object);
}

void KeepInResource(RuntimeObject* picture) {
  RuntimeRegisterFileType(Text("notes"), Text("ttxt"), Text("TEXT"), Text(".txt"));
  RuntimeObject *file = File("notes"), *fork = folderCreateResourceFork(file, Text("notes"));
  resourceForkAddPicture(fork, picture, 128, Text("House"));
  Paste(resourceForkGetNamedPicture(fork, Text("House")), "the resource");
  RuntimeUnlockObject(fork);
  RuntimeUnlockObject(file);
}

// The drawing comes back as shapes: they can be counted and moved.
void TakeApart(const char* name) {
  RuntimeObject *file = File(name), *picture = FolderItemOpenVectorImage(file),
                *group = pictureGroup2DGetter(picture, 0);
  const int32_t count = Group2DCount(group, 0);
  printf("%s consists of %d shapes\n", name, count);
  for (int32_t i = 2; i < count; ++i) {  // all but the sky and the hill
    RuntimeObject* shape = Group2DGetItem(group, i);
    Set(shape, "Rotation", 0.15 * (i - 3));
    RuntimeUnlockObject(shape);
  }
  RuntimeUnlockObject(group);
  RuntimeUnlockObject(file);
  Paste(picture, "taken apart");
}
}  // namespace

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  folder = count > 1 ? words[1] : ".";
  RuntimeObject* sheet = newPicture(620, 440, 32);
  page = pictureGraphicsGetter(sheet, 0);

  RuntimeObject *drawing = MakeDrawing(), *photograph = Inscribe(RuntimeLockObject(drawing), "");
  RuntimeObject *pict = File("drawing"), *jpeg = File("photograph");
  FolderItemSaveAsPicture(pict, drawing, 0);
  FolderItemSaveAsJPEG(jpeg, photograph);

  Keep("drawing", "PICT", 1);
  Keep("photograph", "JPEG", 1);
  Keep("painting.png", "PNG", 1);
  Keep("pages.tif", "TIFF", 3);
  KeepInDatabase(photograph);
  KeepInResource(drawing);
  TakeApart("drawing");

  const int isDone = count < 3 || SavePicture(sheet, words[2]);
  for (RuntimeObject* object : {page, sheet, drawing, photograph, pict, jpeg}) RuntimeUnlockObject(object);
  return isDone ? RuntimeExit() : 1;
}
