#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

#include "database/DatabaseRecord.h"
#include "files/FileIO/ResourceForks.h"
#include "files/FolderItem.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/Shapes2D.h"
#include "graphics/pictutil.h"
#include "graphics/runPicture.h"
#include "platform/toolbox/Pictures.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/files/VirtualVolumes/VirtualVolume.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "support/Drawn.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
Object GraphicsOf(const Object& picture) { return Object::Adopt(pictureGraphicsGetter(picture.get(), 0)); }

Object NewFlag() {  // red above green
  Object picture = Object::Adopt(newPicture(4, 2, 32));
  const Object graphics = GraphicsOf(picture);
  for (auto [color, y] : {std::pair(0xFF0000u, 0), {0x00FF00u, 1}}) {
    graphicsForeColorSetter(graphics.get(), 0, color);
    RuntimeGraphicsFillRect(graphics.get(), 0, y, 4, 1);
  }
  PictureHResSetter(picture.get(), 0, 300);
  return picture;
}

std::string Shown(const Object& picture, int32_t width = 4, int32_t height = 2) {
  if (!picture) return "nil";
  const Object canvas = Object::Adopt(newPicture(width, height, 32)), graphics = GraphicsOf(canvas);
  RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), 0, 0, width, height, 0, 0,
                             pictureWidthGetter(picture.get(), 0), pictureHeightGetter(picture.get(), 0));
  return Drawn(ImageOf(canvas.get())->World());
}
constexpr char kFlag[] = "rrrr\ngggg\n";

Object ItemAt(const std::string& path) { return Object::Adopt(NewFolderItem(path)); }
Object Open(const Object& item) { return Object::Adopt(FolderItemOpenImage(item.get())); }

TEST(PictureFiles, ComeBackAsTheyWereSaved) {
  const TestFolder folder;
  const Object flag = NewFlag(), item = ItemAt(folder / "flag");
  for (int32_t format : {0, 1, 2, 3, 4, 200, 202}) {
    FolderItemSaveAsPicture(item.get(), flag.get(), format);
    EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
    const Object read = Open(item);
    EXPECT_EQ(Shown(read), kFlag) << format;
    EXPECT_EQ(PictureHResGetter(read.get(), 0), 300);
    EXPECT_EQ(PictureDepthGetter(read.get(), 0), 0);
    EXPECT_EQ(pictureGraphicsGetter(read.get(), 0), nullptr);
  }
  EXPECT_EQ(string::Adopt(fileMacTypeGetter(item.get(), 0)).Bytes(), "PICT");
  for (int32_t format : {-1, 5, 100, 350})
    EXPECT_EQ(Caught([&] { FolderItemSaveAsPicture(item.get(), flag.get(), format); }), "UnsupportedFormatException");
  EXPECT_EQ(Caught([&] { FolderItemSaveAsPicture(item.get(), nullptr, 0); }), "NilObjectException");

  FolderItemSaveAsJPEG(item.get(), flag.get());
  const Object read = Open(item);
  ASSERT_TRUE(read);
  EXPECT_EQ(PictureDepthGetter(read.get(), 0), 32);
  EXPECT_EQ(PictureHResGetter(read.get(), 0), 300);
  EXPECT_EQ(PictureHResGetter(Object::Adopt(FolderItemOpenJPEG(item.get())).get(), 0), 72);

  const Object nowhere = ItemAt(folder / "folder"), text = ItemAt(folder / "text");
  FolderItemCreateAsFolder(nowhere.get());
  std::ofstream(folder / "text") << "Dear Sir or Madam";
  EXPECT_EQ(Shown(Open(text)), "nil");
  EXPECT_EQ(Shown(Open(nowhere)), "nil");
  FolderItemSaveAsPicture(nowhere.get(), flag.get(), 0);
  EXPECT_NE(FolderItemGetLastError(nowhere.get(), 0), 0);
}

Object NewVolumeIn(const TestFolder& folder) {
  return Object::Adopt(FolderItemCreateVirtualVolume(ItemAt(folder / "volume").get()));
}
Object ItemIn(const Object& volume, const char* name) {
  return Object::Adopt(FolderChild(Object::Adopt(VirtVolRootGetter(volume.get(), 0)).get(), string(name).storage()));
}

TEST(PictureFiles, LieInVirtualVolumes) {
  const TestFolder folder;
  const Object volume = NewVolumeIn(folder), flag = NewFlag(), item = ItemIn(volume, "flag");
  FolderItemSaveAsPicture(item.get(), flag.get(), 0);
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
  EXPECT_EQ(Shown(Open(item)), kFlag);
  EXPECT_EQ(Shown(Object::Adopt(FolderItemOpenVectorImage(item.get()))), kFlag);
  FolderItemSaveAsJPEG(item.get(), flag.get());
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), kInvalidNameError) << "nothing there is replaced";
  EXPECT_EQ(Shown(Open(item)), kFlag);
  const Object photograph = ItemIn(volume, "photograph");
  FolderItemSaveAsJPEG(photograph.get(), flag.get());
  EXPECT_TRUE(Object::Adopt(FolderItemOpenJPEG(photograph.get())));
  EXPECT_FALSE(Open(ItemIn(volume, "none")));
}

TEST(PictureFiles, ReadFurtherPagesWhenAskedTo) {
  const TestFolder folder;
  // Frames of one point each: red, green, red.
  const char gif[] =
      "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\xFF\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0,\0\0\0\0\1\0\1\0\0\2\2\x4C\1\0,"
      "\0\0\0\0\1\0\1\0\0\2\2\x44\1\0;";
  std::ofstream(folder / "three", std::ios::binary).write(gif, sizeof gif - 1);
  const Object picture = Open(ItemAt(folder / "three"));
  ASSERT_TRUE(picture);
  EXPECT_EQ(pictureImageCountGetter(picture.get(), 0), 3);
  auto page = [&](int32_t index) { return Shown(Object::Adopt(pictureIndexedImage(picture.get(), index)), 1, 1); };
  EXPECT_EQ(page(0) + page(1) + page(2) + page(3) + page(4), "r\nr\ng\nr\nnil");
  const Object volume = NewVolumeIn(folder);
  FolderItemCopyFileTo(ItemAt(folder / "three").get(), ItemIn(volume, "three").get());
  const Object within = Open(ItemIn(volume, "three"));
  EXPECT_EQ(pictureImageCountGetter(within.get(), 0), 3);
  EXPECT_EQ(Shown(Object::Adopt(pictureIndexedImage(within.get(), 2)), 1, 1), "g\n");
  std::remove((folder / "three").c_str());
  EXPECT_EQ(page(2), "nil");
}

template <class Shape>
Shape& ItemOf(RuntimeObject* group, int32_t index) {
  return *Instance<Shape>(Instance<Group2D>(group)->items[static_cast<size_t>(index)].get());
}

TEST(PictureFiles, BecomeShapes) {
  const TestFolder folder;
  PictureRecorder recorder({0, 0, 100, 100});
  SetPort(recorder.port());
  PenSize(3, 3);
  FrameRect({0, 0, 10, 10});
  PenNormal();
  MoveTo(10, 10);
  LineTo(20, 30);
  PaintArc({0, 0, 50, 50}, 0, 90);
  const Point corners[] = {{10, 10}, {10, 20}, {20, 20}, {10, 10}};
  FillPoly(corners);
  TextSize(24);
  TextFace(kBold);
  MoveTo(50, 60);
  DrawText("ab");
  const int width = TextWidth("ab");
  const std::string picture = recorder.Close();
  SetPort(nullptr);
  std::ofstream(folder / "shapes", std::ios::binary) << std::string(512, '\0') << picture;

  const Object item = ItemAt(folder / "shapes"), read = Object::Adopt(FolderItemOpenVectorImage(item.get()));
  ASSERT_TRUE(read);
  EXPECT_EQ(pictureWidthGetter(read.get(), 0), 100);
  const Object group = Object::Adopt(pictureGroup2DGetter(read.get(), 0));
  ASSERT_EQ(Group2DCount(group.get(), 0), 5);
  const auto& rect = ItemOf<RectShape>(group.get(), 0);
  EXPECT_EQ(rect.width, 8);
  EXPECT_EQ(rect.shape.x, 5);
  EXPECT_EQ(rect.shape.borderWidth, 3);
  EXPECT_EQ(rect.shape.fill, 0);
  const auto& line = ItemOf<CurveShape>(group.get(), 1);
  EXPECT_EQ((std::array{line.shape.x, line.shape.y, line.x2, line.y2}), (std::array{10.0, 10.0, 20.0, 30.0}));
  EXPECT_DOUBLE_EQ(ItemOf<ArcShape>(group.get(), 2).startAngle, -M_PI / 2);
  EXPECT_EQ(ItemOf<Group2D>(group.get(), 3).items.mQtyItems, 3u);
  const auto& text = ItemOf<StringShape>(group.get(), 4);
  EXPECT_EQ(string(text.text).Bytes(), "ab");
  EXPECT_EQ(text.textSize, 24);
  EXPECT_TRUE(text.isBold);
  EXPECT_NEAR(text.shape.x, 50 + width / 2, 1);
  EXPECT_EQ(text.shape.y, 60);
}

// Two points, black and white, drawn over a whole picture.
TEST(PictureFiles, KeepThePixelsOfEnlargedShapes) {
  const TestFolder folder;
  const char picture[] =
      "\0\0\0\0\0\0\0\xC\0\x14\x11\1\x90\0\2\0\0\0\0\0\1\0\2\0\0\0\0\0\1\0\2\0\0\0\0\0\xC\0\x14\0\0\x80\0\xFF";
  std::ofstream(folder / "pixels", std::ios::binary)
      << std::string(512, '\0') << std::string_view(picture, sizeof picture - 1);
  const Object item = ItemAt(folder / "pixels"), read = Object::Adopt(FolderItemOpenVectorImage(item.get()));
  ASSERT_TRUE(read);
  const Object group = Object::Adopt(pictureGroup2DGetter(read.get(), 0));
  const auto& shape = ItemOf<PixmapShape>(group.get(), 0);
  EXPECT_EQ((std::pair{shape.rect.width, shape.rect.height}), (std::pair{20.0, 12.0}));
  EXPECT_EQ((std::pair{shape.sourceWidth, shape.sourceHeight}), (std::pair{2, 1}));
  const std::string drawn = Drawn(Flatten(read.get(), 20, 12)->World());
  EXPECT_EQ(drawn.substr(0, 5) + drawn.substr(15, 5), "#####.....") << "with a blend in between";
}

// Four points, drawn from beyond their edges.
TEST(PictureFiles, PlaceShapesWhereTheirPixelsAre) {
  const TestFolder folder;
  const char picture[] =
      "\0\0\0\0\0\0\0\x6\0\x18\x11\1\x90\0\2\0\0\0\0\0\1\0\4\xFF\xFF\xFF\xFC\0\2\0\x8"
      "\0\0\0\0\0\x6\0\x18\0\0\xA0\0\xFF";
  std::ofstream(folder / "pixels", std::ios::binary)
      << std::string(512, '\0') << std::string_view(picture, sizeof picture - 1);
  const Object item = ItemAt(folder / "pixels"), read = Object::Adopt(FolderItemOpenVectorImage(item.get()));
  ASSERT_TRUE(read);
  const Object group = Object::Adopt(pictureGroup2DGetter(read.get(), 0));
  const auto& shape = ItemOf<PixmapShape>(group.get(), 0);
  EXPECT_EQ((std::array{shape.rect.shape.x, shape.rect.shape.y, shape.rect.width, shape.rect.height}),
            (std::array{12.0, 3.0, 8.0, 2.0}));
  EXPECT_EQ(Drawn(ImageOf(shape.image)->World()), "#.#.\n");
}

// However often it is saved and opened, a drawing stays as it is: its lines don't close, nor move against what they
// surround.
TEST(PictureFiles, KeepDrawings) {
  const TestFolder folder;
  Object picture = Object::Adopt(newPicture(60, 60, 0));
  const Object group = Object::Adopt(pictureGroup2DGetter(picture.get(), 0)),
               box = Object::Adopt(CreateInstance(RectShapeClass())),
               wave = Object::Adopt(CreateInstance(CurveShapeClass())),
               line = Object::Adopt(CreateInstance(CurveShapeClass()));
  auto& rect = *Instance<RectShape>(box.get());
  rect.width = rect.height = 20;
  rect.shape.SetXY({15, 15});
  rect.shape.fillColor = 0xFF0000;
  rect.shape.border = 1;
  auto& curve = *Instance<CurveShape>(wave.get());
  curve.shape.SetXY({5, 50});
  curve.x2 = 55;
  curve.y2 = 30;
  curve.order = 2;
  curve.control[0] = {20, 10};
  curve.control[1] = {40, 70};
  Instance<CurveShape>(line.get())->x2 = 50;
  Instance<CurveShape>(line.get())->y2 = 10;
  for (const Object& shape : {box, wave, line}) Group2DAppend(group.get(), shape.get());

  // The file has whole points alone, as the old renderer.
  auto pixels = [&] {
    const Object canvas = Object::Adopt(newPicture(60, 60, 32)),
                 graphics = Object::Adopt(pictureGraphicsGetter(canvas.get(), 0));
    graphicsUseOldRendererSetter(graphics.get(), 0, true);
    RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), 0, 0, 60, 60, 0, 0, 60, 60);
    return Drawn(ImageOf(canvas.get())->World());
  };
  const std::string first = pixels();
  for (int round = 1; round <= 3; ++round) {
    std::ofstream(folder / "drawing", std::ios::binary) << std::string(512, '\0') << pictureGetPicHandle(picture.get());
    const Object item = ItemAt(folder / "drawing");
    picture = Object::Adopt(FolderItemOpenVectorImage(item.get()));
    ASSERT_TRUE(picture);
    EXPECT_EQ(pixels(), first) << round;
  }
}

// Text stays text; what a recording can't say makes pixels of the whole.
TEST(PictureFiles, RecordShapes) {
  const Object picture = Object::Adopt(newPicture(60, 20, 0)),
               group = Object::Adopt(pictureGroup2DGetter(picture.get(), 0));
  const Object text = Object::Adopt(CreateInstance(StringShapeClass()));
  auto& shape = *Instance<StringShape>(text.get());
  RemoveReference(std::exchange(shape.text, string("words").Detach()));
  shape.shape.SetXY({30, 15});
  Group2DAppend(group.get(), text.get());
  auto hasWords = [&] { return pictureGetPicHandle(picture.get()).find("words") != std::string::npos; };
  EXPECT_TRUE(hasWords());
  shape.shape.fill = 0.5;
  EXPECT_FALSE(hasWords());
  shape.shape.fill = 1;
  shape.shape.rotation = 1;
  EXPECT_FALSE(hasWords());
  shape.shape.rotation = 0;
  RemoveReference(std::exchange(shape.text, string("words и слова", kUTF8).Detach()));
  EXPECT_FALSE(hasWords());
  RemoveReference(std::exchange(shape.text, string("words").Detach()));
  const Object figure = Object::Adopt(CreateInstance(FigureShapeClass()));
  for (int i = 0; i < 10000; ++i) FigureShapeAddLine(figure.get(), i % 60, i % 20, (i + 1) % 60, (i + 1) % 20);
  Group2DAppend(group.get(), figure.get());
  EXPECT_FALSE(hasWords());
}

TEST(PictureFiles, LieInResources) {
  const TestFolder folder;
  std::ofstream(folder / "file") << "";
  const Object item = ItemAt(folder / "file"), flag = NewFlag();
  const Object fork = Object::Adopt(CreateResourceFork(folder / "file", item.get()));
  ASSERT_TRUE(fork);
  resourceForkAddPicture(fork.get(), flag.get(), 128, string("Flag").storage());
  resourceForkAddPicture(fork.get(), nullptr, 128, string("Flag").storage());
  EXPECT_EQ(Shown(Object::Adopt(resourceForkGetPicture(fork.get(), 128))), kFlag);
  EXPECT_EQ(Shown(Object::Adopt(resourceForkGetNamedPicture(fork.get(), string("flag").storage()))), kFlag);
  EXPECT_EQ(resourceForkGetPicture(fork.get(), 129), nullptr);

  auto add = [&](const char* type, const std::string& data) {
    resourceForkAddResource(fork.get(), string(data, kUnknownEncoding).storage(), string(type).storage(), 128, nullptr);
  };
  // Small ones: black and white first, then in colours; the mask leaves out the right half.
  std::string mask;
  for (int row = 0; row < 16; ++row) mask += std::string("\xFF\0", 2);
  auto small = [&] { return Shown(Object::Adopt(resourceForkGetIcs(fork.get(), 128)), 16, 16).substr(0, 16); };
  EXPECT_EQ(resourceForkGetIcs(fork.get(), 128), nullptr);
  add("ics#", std::string(32, '\xFF') + mask);
  EXPECT_EQ(small(), "########........");
  add("ics4", std::string(128, '\x66'));  // the seventh of sixteen colours
  EXPECT_EQ(small(), "????????........");
  add("ics8", std::string(256, 35));  // FF, then nothing of the others
  EXPECT_EQ(small(), "rrrrrrrr........");
  add("ics8", std::string(256, '\xFF'));
  EXPECT_EQ(small(), "########........");
  EXPECT_EQ(resourceForkGetIcl(fork.get(), 128), nullptr);
  EXPECT_EQ(resourceForkGetCicn(fork.get(), 128), nullptr);
}

TEST(PictureFiles, LieInRecords) {
  const Object record = Object::Adopt(CreateInstance(database::DatabaseRecordClass())), flag = NewFlag();
  setDatabaseRecordMacPictColumn(record.get(), string("pict").storage(), flag.get());
  setDatabaseRecordMacPictColumn(record.get(), string("pict").storage(), nullptr);
  setDatabaseRecordJPEGColumn(record.get(), string("jpeg").storage(), flag.get());
  EXPECT_EQ(Shown(Object::Adopt(getDatabaseRecordMacPictColumn(record.get(), string("pict").storage()))), kFlag);
  EXPECT_TRUE(Object::Adopt(getDatabaseRecordJPEGColumn(record.get(), string("jpeg").storage())));
  EXPECT_EQ(getDatabaseRecordMacPictColumn(record.get(), string("jpeg").storage()), nullptr);
}
}  // namespace
}  // namespace qz
