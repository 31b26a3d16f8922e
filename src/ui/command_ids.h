// The numbers of the commands, as menus, accelerators and buttons send them.
#pragma once

namespace command {

enum : int {
    // Each stands for the first of a list: the number of item i is this one plus i.
    FirstOpenProject = 4000,
    FirstRecentProject = 5000,
    FirstWorkspaceLayout = 6000,
    FirstPage = 6500,
    FirstCutter = 6600,
    FirstCustomMatSize = 6900,
    FirstFont = 7000,

    // File
    NewProject = 57600,
    OpenProject = 57601,
    CloseProject = 57602,
    CloseAllProjects = 33617,
    SaveProject = 57603,
    SaveProjectAs = 32784,
    Revert = 33618,
    Import = 32831,
    Export = 33126,
    TraceImage = 32884,
    PlaceImage = 33148,
    Scan2Cut = 33517,
    SendToVornatel2 = 33403,
    FcmBatchConvert = 33485,
    ShareProject = 33147,
    PublishContentOnline = 33318,
    GetShapes = 33309,
    SyncPurchases = 33410,
    Downloads = 33411,
    Login = 33610,
    PrintSetup = 33337,
    Print = 57607,
    RecentProjects = 3000,
    Exit = 32778,

    // Edit
    Undo = 57643,
    Redo = 57644,
    Cut = 57635,
    Copy = 57634,
    Paste = 57637,
    PasteInPlace = 32946,
    PasteAutoFill = 32983,
    SelectAll = 32828,
    DeselectAll = 32945,
    Preferences = 32789,

    // Object
    Move = 32964,
    Rotate = 32965,
    Scale = 32966,
    FlipHorizontal = 33218,
    FlipVertical = 33219,
    AutoFit = 33296,
    BringToFront = 32969,
    BringForward = 32973,
    SendBackward = 32971,
    SendToBack = 32972,
    AlignToPage = 33546,
    AlignToSelection = 33547,
    AlignLeft = 33467,
    AlignRight = 33468,
    AlignTop = 33469,
    AlignBottom = 33470,
    AlignCenters = 33471,
    AlignHorizontalCenter = 33472,
    AlignVerticalCenter = 33473,
    DistributeToPage = 33502,
    DistributeToSelection = 33503,
    DistributeToSelectionBelow = 33542,
    DistributeLeft = 33504,
    DistributeCenterHorizontally = 33506,
    DistributeRight = 33505,
    DistributeSpaceHorizontally = 33507,
    DistributeTop = 33508,
    DistributeCenterVertically = 33509,
    DistributeBottom = 33510,
    DistributeSpaceVertically = 33511,
    Group = 32885,
    Ungroup = 32886,
    BreakApart = 32967,
    Merge = 33055,
    SetClipPath = 33567,
    ReleaseClipPath = 33564,
    SetMask = 33565,
    ReleaseMask = 33566,
    Duplicate = 33130,
    DuplicateRotated = 33458,
    Hide = 32888,
    ShowAll = 32893,
    Lock = 32891,
    UnlockAll = 32894,
    RemoveEffects = 33548,

    // Path
    Union = 32985,
    Intersection = 32986,
    Exclude = 32994,
    FrontMinusBack = 32992,
    BackMinusFront = 32993,
    Simplify = 32990,
    SplitPath = 33322,
    ReversePath = 33014,
    ClosePath = 33365,
    JoinPaths = 33475,
    OffsetPath = 33519,
    ObjectToPath = 32996,
    StrokeToPath = 33568,

    // Layer
    AddLayerFolder = 32861,
    DuplicateCurrentLayer = 33059,
    DeleteCurrentLayer = 32860,
    RaiseLayer = 33106,
    LowerLayer = 33107,
    LayerToTop = 33108,
    LayerToBottom = 33109,
    ShowAllLayers = 33110,
    HideAllLayers = 33111,
    ToggleAllLayersVisible = 33112,
    LockAllLayers = 33113,
    UnlockAllLayers = 33114,
    ToggleAllLayersLocked = 33115,
    SendLayerToPage = 32949,
    RemoveEmptyLayers = 33292,
    LayerProperties = 32940,

    // Page
    AddPage = 32863,
    DeletePage = 32864,
    PageProperties = 32865,

    // Effects
    Extrude3D = 33343,
    Rotate3D = 33446,
    Arch = 33448,
    Barcode = 33583,
    BarrelDistortion = 33477,
    BorderWizard = 33581,
    Bridge = 33423,
    BridgeWarp = 33574,
    Bulge = 33447,
    Canned = 33437,
    CastShadow = 33577,
    DropShadow = 33575,
    Knockout = 33513,
    Lattice = 33152,
    LineFill = 33482,
    Nest = 33579,
    ObjectOnPath = 33515,
    Perspective = 33430,
    Pierce = 33483,
    PuzzleGenerator = 33429,
    QrCode = 33582,
    RandomEdge = 33441,
    Rhinestones = 33131,
    ShadowLayer = 33209,
    SphericalMap = 33436,
    SymmetricalMirror = 33602,
    Tiling = 33419,
    TitleCrawl = 33438,
    Wave = 33431,
    Weeding = 33328,
    Wrapper = 33439,
    BlackAndWhite = 33535,
    BrightnessContrast = 33536,
    Grayscale = 33537,
    Halftone = 33540,
    Sepia = 33538,

    // Text
    TextSize1 = 33030,
    TextSize2 = 33031,
    TextSize3 = 33032,
    TextSize4 = 33033,
    TextSize5 = 33034,
    TextSize6 = 33035,
    TextSize7 = 33036,
    TextSize8 = 33037,
    TextSize9 = 33038,
    TextSize10 = 33039,
    TextSizeCustom = 33019,
    LoadFontFile = 33054,
    FontPreview = 33488,

    // View
    ShowOutlinesOnly = 32981,
    ZoomIn = 32875,
    ZoomOut = 32876,
    ZoomSelection = 33407,
    FitToWindow = 32879,
    ActualSize = 32880,
    SnapToGrid = 33456,
    SnapToGuidelines = 33601,
    SnapToObjectBounds = 33453,
    SnapToObjectCenter = 33454,
    SnapToSubLayers = 33455,
    ShowGuidelines = 33592,
    HideGuidelines = 33593,
    LockGuidelines = 33594,
    UnlockGuidelines = 33595,
    ClearGuidelines = 33596,
    EditGuidelines = 33597,
    ShowGrid = 33124,
    ShowMatCakeCircles = 33150,
    RulerInches = 33244,
    RulerCentimeters = 33245,
    RulerMillimeters = 33246,
    ToggleToolbar = 33603,
    ToggleStatusBar = 33604,

    // Cutter
    MatSize12x6 = 32795,
    MatSize12x12 = 32796,
    MatSize12x24 = 32797,
    MatSize8_5x11 = 33199,
    MatSizeA3 = 33444,
    MatSizeA4 = 33445,
    MatSize24x24 = 33631,
    MatSizeCustom = 33200,
    MatHorizontal = 33195,
    MatVertical = 33196,
    MaterialSize12x12 = 33231,
    MaterialSize8_5x11 = 33232,
    MaterialSize8x8 = 33233,
    MaterialSize6x6 = 33234,
    MaterialSizeA4 = 33235,
    MaterialSize12x24 = 33236,
    MaterialSizeCustom = 33237,
    Preview = 32838,
    CutWith = 32780,
    PrintToCut = 33287,
    LaserCutPreview = 33290,
    CutterSettings = 33427,
    ManageCutters = 33382,
    LaserCalibrationSetup = 33142,
    OriginCalibrationSetup = 33412,
    TabletConnection = 33405,
    LoadMat = 33417,
    UnloadMat = 33418,

    // Window
    Library = 33394,
    ProjectInfo = 33144,
    WorkspaceBasic = 32896,
    WorkspaceAdvanced = 32897,
    SaveWorkspace = 32937,
    ManageWorkspaces = 32938,

    // Help
    About = 32790,
    Help = 32783,
    OnlineForums = 33009,
    OnlineVideoTutorials = 33151,
    CheckForUpdates = 33294,
    TechnicalSupport = 33298,
    SystemInformation = 33146,
    InstallDriver = 33326,
    LanguageDefault = 33400,
    LanguageChinese = 33529,
    LanguageChineseTraditional = 33633,
    LanguageDutch = 33549,
    LanguageEnglish = 33397,
    LanguageFrench = 33424,
    LanguageGerman = 33425,
    LanguageItalian = 33626,
    LanguageJapanese = 33632,
    LanguagePortuguese = 33399,
    LanguageSpanish = 33398,

    // Pop-up menu: publish editor
    PublishNewProject = 33354,
    PublishOpenProject = 33355,
    PublishSaveProject = 33356,
    PublishSaveProjectAs = 33357,

    // Pop-up menu: canvas
    ShowRulers = 32872,
    HideAll = 33620,
    LockAll = 33621,

    // Pop-up menu: objects
    ContextObjectToPath = 33325,
    ConvertNodeToCorner = 33387,
    ConvertNodeToCusp = 33388,
    ConvertNodeToSmooth = 33389,
    ConvertNodeToSymmetric = 33390,
    PathDetails = 33373,
    Delete = 33379,

    // Pop-up menu: a layer
    RenameLayer = 33116,
    ShowLayer = 33117,
    HideLayer = 33332,
    LockLayer = 33102,
    UnlockLayer = 33333,

    // Pop-up menu: pens
    AddPenSet = 33280,
    RenamePenSet = 33281,
    RemovePenSet = 33282,
    AddPenColor = 33283,
    RenamePenColor = 33284,
    RemovePenColor = 33285,

    // Pop-up menu: publish
    GccIScan = 33634,

    // Pop-up menu: mat
    LoadMatToggle = 33420,

    // Without a menu item
    ShowPageMenu = 1131,
    ToggleLibraryWindow = 32825,
    PreviewAll = 32942,
    ToggleDialogPreview = 33141,
    NextPane = 57680,
    PreviousPane = 57681,
};
void NamesItem(decltype(NewProject)); // items of dialogs send them too

// The menu of the pen dialog
namespace pens {
enum Command : int { AddPenSet = 33280, RenamePenSet, RemovePenSet, AddColor, RenameColor, RemoveColor };
void NamesItem(Command);
} // namespace pens

// The menu of the library's entries
namespace library {
enum Command : int {
    AddToProject = 62801,
    AddFavorite,
    RemoveFavorite,
    Details,
    Tags,
    DeleteFile,
    AddFolder,
    Import,
    RemoveFolder,
};
} // namespace library

// A list with a hundred numbers of its own. Further items get theirs far from all others.
struct LongList {
    static constexpr int near_count = 100, far_count = 5000;
    int first, far_first;

    constexpr int IdOf(int index) const // 0 when there is no number left
    {
        return index < near_count ? first + index : index < near_count + far_count ? far_first + index - near_count : 0;
    }
    constexpr int IndexOf(int id) const // -1 for the numbers of others
    {
        if (id >= first && id < first + near_count)
            return id - first;
        return id >= far_first && id < far_first + far_count ? id - far_first + near_count : -1;
    }
};
inline constexpr LongList pages{FirstPage, 40000}, custom_mat_sizes{FirstCustomMatSize, 45000};

// Options whose only effect is that the mat is drawn anew.
inline constexpr int redraw_mat[] = {33176, 33177, 33178, 33180, 33181, 33183, 33186, 33187,
                                     33191, 33206, 33301, 33303, 33335, 33342, 33369, 33371};

} // namespace command
