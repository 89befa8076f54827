// What every style has to offer, by number. The names, as style files and markup have them, are vocabularies
// in the same order.
#pragma once

#include <cstdint>

enum class TwStdIcon : int32_t {
    Left,
    Right,
    Up,
    Down,
    Add,
    Delete,
    MoveUp,
    MoveDown,
    Duplicate,
    Report,
    List,
    Eye,
    Plus,
    Minus,
    Mul,
    Div,
    Close,
    Maximize,
    Unmaximize,
    Minimize,
    Help,
    Collapse,
    Load,
    Save,
    SaveAs,
    DeleteFile,
    Directory,
    DirectoryUp,
    Cancel,
    Ok,
    Default,
    Enable,
    Pencil,
    Selector,
    Eraser,
    Arrow,
    ClipboardCopy,
    ClipboardPaste,
    Process,
    Play,
    Pause,
    ZoomIn,
    ZoomOut,
    ZoomDefault,
    Bullet1,
    Bullet2,
    Bullet3,
    CheckBoxOff,
    CheckBoxOn,
    CheckBoxGrayed,
    Www,
    Mail,
    Phone,
    Count
};

/// The large pictures of messages.
enum class TwStdBitmap : int32_t { Yes, No, Notice, Question, Exclamation, Count };

enum class TwStdCursor : int32_t {
    Arrow,
    Wait,
    Cross,
    IBeam,
    Link,
    No,
    Pen,
    Eraser,
    Selection,
    Move,
    Size,
    ArrowUpDown,
    ArrowLeftRight,
    Hollow,
    Count
};

enum class TwStdFont : int32_t {
    OfControl = -1, // that of the control which is painted
    Normal,
    Bold,
    Italic,
    Small,
    Large1,
    Large2,
    Large3,
    Large4,
    Count
};

/// The first five follow a control whose look is inverted; the others are signal colours.
enum class TwStdColor : int32_t { Text, Shape, Highlight, Light, Dark, Red, Green, Blue, Count };

/// The look that a control asks its style for.
enum class TwControlType : uint8_t {
    Empty, // no look at all: what is behind it shows
    NoBackground,
    Window,
    Panel,
    Control,
    Static,
    Button,
    CaptionButton,
    CheckBox,
    Tracker,
    Rotator,
    Knob,
    HScrollBar,
    VScrollBar,
    Edit,
    Switcher,
    ProgressBar,
    ListBox,
    TreeControl,
    TabSet,
    Menu,
    MenuBar,
    Count
};

enum class TwCaptionType : uint8_t { None, Small, Normal, Large, Count };

enum class TwStyleMetric : int32_t {
    LayoutSpace,
    ScrollerLayoutSpace,
    ContentSpaceX,
    ContentSpaceY,
    ContentBorderX,
    ContentBorderY,
    ListItemHeight,
    ListItemCheckBoxSize,
    TreeItemHeight,
    TreeItemCheckBoxSize,
    AlphaEnabled,
    AlphaDisabled,
    TabSetLeftSize,
    TabSetRightSize,
    TabSetOverlapSize,
    MenuBarLeftSize,
    MenuBarRightSize,
    MenuBarOverlapSize,
    CheckBoxIconSize,
    MaxStdIconSizeX,
    MaxStdIconSizeY,
    MaxStdBitmapSizeX,
    MaxStdBitmapSizeY,
    HSplitterSize,
    VSplitterSize,
    WindowBorderSizeX,
    WindowBorderSizeY,
    Count
};
