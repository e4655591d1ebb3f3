// Every class and module of the library that compiled code can name. A new one is a line here; only exceptions have a
// list of their own (ExceptionClasses.cpp).
#include "application/ConsoleApplication.h"
#include "application/RuntimeMain.h"
#include "controls/Canvas.h"
#include "controls/ContainerControl.h"
#include "controls/DataControl.h"
#include "controls/GroupBox.h"
#include "controls/OLEContainer.h"
#include "controls/RuntimeCheckBox.h"
#include "controls/RuntimeControl.h"
#include "controls/RuntimePagePanel.h"
#include "controls/RuntimePopupMenu.h"
#include "controls/RuntimeProgressBar.h"
#include "controls/RuntimePushButton.h"
#include "controls/RuntimeRadioButton.h"
#include "controls/RuntimeScrollBar.h"
#include "controls/RuntimeTabPanel.h"
#include "controls/RuntimeToolbar.h"
#include "controls/StaticText.h"
#include "controls/binders.h"
#include "controls/shapes.h"
#include "database/DatabaseQuery.h"
#include "database/DatabaseRecord.h"
#include "database/RecordSet.h"
#include "database/file/KOVADatabase.h"
#include "files/FileIO/runFileAccess.h"
#include "files/FolderItem.h"
#include "files/VirtualVolumes/VirtualVolume.h"
#include "graphics/RGBSurface.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/Shapes2D.h"
#include "graphics/runPicture.h"
#include "listbox/ListColumn.h"
#include "listbox/ListboxControl.h"
#include "listbox/RuntimeComboBox.h"
#include "network/RunIPCSocket.h"
#include "network/RuntimeSocketAccessors.h"
#include "network/serial.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ClassLib/locks.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/Interfaces.h"
#include "runtime/RunTimer.h"
#include "runtime/RuntimeDebug.h"
#include "runtime/intrinsicClass.h"
#include "runtime/notifiers.h"
#include "strings/encodings.h"
#include "strings/lineendings.h"
#include "system/AppleEventObject.h"
#include "system/AppleEventTemplate.h"
#include "system/Clipboard.h"
#include "system/Keyboard.h"
#include "system/MTKeyChain.h"
#include "system/NetworkInterface.h"
#include "system/OLEObject.h"
#include "system/RegistryItem.h"
#include "system/RunSystem.h"
#include "system/movies.h"
#include "system/screens.h"
#include "system/sound.h"
#include "text/MTStyledText.h"
#include "text/StyledTextPrinter.h"
#include "text/runEditControl.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/ContextualMenu.h"
#include "ui/DockItem.h"
#include "ui/DragItem.h"
#include "ui/FolderItemDialog.h"
#include "ui/MDIWindow.h"
#include "ui/MessageDialog.h"
#include "ui/PrinterSetup.h"
#include "ui/TrayItem.h"
#include "ui/application.h"
#include "ui/menubar.h"
#include "ui/mouseCursor.h"
#include "values/Bitwise.h"
#include "values/BlowFish.h"
#include "values/Collection.h"
#include "values/DateImp/DateCommon.h"
#include "values/Dictionary.h"
#include "values/MemoryBlock.h"
#include "values/Random.h"
#include "values/variant.h"

namespace qz {
namespace {
using ClassFunction = ObjectDefinition* (*)();

// The rows are addresses of functions, so the table is a constant and makes no definition by
// itself: that happens when a function is called. Because of this the rows need not put a base
// before what derives from it. ServiceApplicationClass, for one, calls ConsoleApplicationClass
// while it builds its own definition, so the base exists first wherever the two stand. Interfaces
// and CursorsModule share the table with the classes, since their functions have the same type; a
// function that takes an argument or has another result would not compile here.
constexpr ClassFunction kClasses[] = {
    ActionBinderClass,
    ActionButtonClass,
    ActionNotificationReceiverClass,
    ActionSourceClass,
    AlternateActionButtonClass,
    AppleEventClass,
    AppleEventDescListClass,
    AppleEventObjectSpecifierClass,
    AppleEventRecordClass,
    AppleEventTargetClass,
    AppleEventTemplateClass,
    AppleMenuItemClass,
    ArcShapeClass,
    ApplicationClass,
    BinaryStreamClass,
    BindingInterfaceClass,
    BindingPartInterfaceClass,
    BlowfishClass,
    BooleanProviderClass,
    CheckBoxClass,
    CancelButtonClass,
    CanvasClass,
    ClipboardClass,
    CollectionClass,
    CollectionElementClass,
    ComboBoxClass,
    ConsoleApplicationClass,
    ContainerControlClass,
    ContextualMenuClass,
    ControlClass,
    CriticalSectionClass,
    CursorsModule,
    CurveShapeClass,
    DataAvailableProviderClass,
    DataNotificationReceiverClass,
    DataNotifierClass,
    DatagramClassLookup,
    DataControlActionClass,
    DataControlClass,
    DateClass,
    DictionaryClass,
    DockItemClass,
    DragItemClass,
    EditClass,
    EmbeddedWindowControlClass,
    EnablingBinderClass,
    EncodingsClass,
    EndOfLineClass,
    FigureShapeClass,
    FolderItemClass,
    FolderItemDialogClass,
    GraphicsClass,
    Group2DClass,
    GroupBoxClass,
    IPCSocketClass,
    KeyChainClass,
    KeyChainItemClass,
    KeyboardClass,
    LineClass,
    ListBinderClass,
    ListColumnClass,
    ListColumnValueProviderClass,
    ListDataNotificationReceiverClass,
    ListDataNotifierClass,
    ListDataProviderClass,
    ListInterfaceClass,
    ListSelectionNotificationReceiverClass,
    ListSelectionNotifierClass,
    ListSelectionProviderClass,
    ListboxActionClass,
    ListboxClass,
    MDIWindowClass,
    MemoryBlockClass,
    MenuBarClass,
    MenuBarInstallerInterface,
    MenuItemClass,
    MessageDialogButtonClass,
    MessageDialogClass,
    MouseCursorClass,
    MovieClass,
    MoviePlayerActionClass,
    MoviePlayerClass,
    MutexClass,
    NetworkClass,
    NetworkInterfaceClass,
    OLEContainerClass,
    NotePlayerClass,
    Object2DClass,
    OLEObjectClass,
    OLEParameterClass,
    ObjectClass,
    ObjectCursorClass,
    OldListboxClass,
    OldSocketClass,
    OpenDialogClass,
    OvalClass,
    OvalShapeClass,
    PaneChildInterface,
    ParagraphClass,
    PermissionsClass,
    PagePanelClass,
    PictureClass,
    PixmapShapeClass,
    PollableInterface,
    PopupMenuClass,
    PopupRowTagClass,
    PrefsMenuItemClass,
    PrinterSetupClass,
    ProgressBarClass,
    PushButtonClass,
    QTInstallStatusClass,
    QuitMenuItemClass,
    RGBSurfaceClass,
    RadioButtonClass,
    RandomClass,
    ReadableInterface,
    RectControlClass,
    RectShapeClass,
    RectangleClass,
    RegistryItemClass,
    ResourceForkClass,
    RoundRectClass,
    RoundRectShapeClass,
    RuntimeDebugClass,
    ScrollBarClass,
    SaveAsDialogClass,
    ScreenClass,
    SelectFolderDialogClass,
    SemaphoreClass,
    SerialControlClass,
    SerialPortClass,
    ServerSocketClass,
    ServiceApplicationClass,
    SliderClass,
    SocketCoreClass,
    SpecialFoldersClass,
    SoundClass,
    StaticTextClass,
    StdInputStreamClass,
    StdOutputStreamClass,
    StringBinderClass,
    StringInterfaceClass,
    StringProviderClass,
    StringShapeClass,
    StyledTextClass,
    StyledTextPrinterClass,
    StyleRunClass,
    SystemClass,
    TCPSocketClass,
    TabPanelClass,
    TextConverterClass,
    TextEncodingClass,
    TextInputStreamClass,
    TextOutputStreamClass,
    TextRangeClass,
    ThreadClass,
    TimerClass,
    TrayItemClass,
    ToolButtonClass,
    ToolItemClass,
    ToolbarClass,
    TupleInterfaceClass,
    UDPSocketClass,
    VariantBooleanClass,
    VariantClass,
    VariantColorClass,
    VariantCurrencyClass,
    VariantDoubleClass,
    VariantInt32Class,
    VariantInt64Class,
    VariantSingleClass,
    VariantStringClass,
    VariantUInt32Class,
    VariantUInt64Class,
    VirtVolClass,
    WindowBaseClass,
    WriteableInterface,
    database::DatabaseClass,
    database::DatabaseCursorClass,
    database::DatabaseCursorFieldClass,
    database::DatabaseFieldClass,
    database::DatabaseQueryClass,
    database::DatabaseRecordClass,
    database::KOVADatabaseClass,
    database::RecordSetClass,
    database::ScrollableCursorClass,
};
}  // namespace

// RuntimeInitExternalClasses calls this before it makes the intrinsic functions and loads the
// plug-ins. Nothing here remembers an earlier call, so a second one would hand the same
// definitions to addIntrinsicClass again. A function that describes a class but has no row in the
// table still gives its definition to C++ code that calls it; it is just not registered by the
// loop. That difference is easy to miss, because the library's own code may work with such a
// class.
void AddIntrinsicClasses() {
  // The functions run in the order of the rows, and what they return is a pointer to a definition
  // that is shared, not a copy. ConsoleApplicationClass shows how: its row comes first and builds
  // the definition, and the later row of ServiceApplicationClass calls it again and gets the same
  // pointer for its base. Were the two rows swapped, the service's row would build both, and the
  // console's row would find its own ready. The pointer registered here is thus the one that
  // RuntimeRegisterAppObject compares with later.
  for (ClassFunction describe : kClasses) addIntrinsicClass(describe());
  // The table has no row for RuntimeExceptionClass, the root of the exceptions, so the loop does
  // not make up for this call if it is left out.
  AddRuntimeExceptions();
  // BitwiseModule is handed over by a call of its own, whereas CursorsModule goes through the loop
  // like a class. The ending of a function's name therefore does not tell which of the two ways a
  // module takes; look at how it is registered here before moving it.
  AddIntrinsicModule(BitwiseModule());
}
}  // namespace qz
