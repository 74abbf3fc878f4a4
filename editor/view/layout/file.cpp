// Reads the file that defines the views: their places, their menus, and the camera, grid and rulers of each kind of
// view. The word before each value is for human readers only. Places are for a screen of 1280 x 1024.

#include <algorithm>
#include <cmath>
#include <errno.h>
#include <memory>
#include <stdlib.h>
#include <string>
#include <unistd.h>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/dialog/resource_text.h"
#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "core/system/alloc.h"
#include "core/system/hardware.h"
#include "core/system/plain_numbers.h"
#include "core/system/tokens.h"
#include "dialogs/rotoscopy.h"
#include "draw/interface_colours.h"
#include "editor/matter/camera.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/module.h"
#include "editor/view/camera_control.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/layout.h"
#include "editor/view/memo_cameras.h"
#include "editor/view/refresh.h"
#include "editor/view/rulers.h"
#include "editor/view/settings.h"
#include "editor/view/view.h"

// Turns the layout file into four views with nine slots each. VN_windowReadInit first reads the
// file into a LayoutFile and checks it, so a damaged file creates no view and leaves VN_template
// alone. Then makeViews moves titles and menus into the views, gives each view its own copies of
// the cameras, grids and rulers, and publishes the result in VN_template, VN_mdlPers and
// vn_layoutFrame. The sequence of reads is the file format itself: a read that is added, dropped
// or moved shifts the values after it.
enum { NB_VIEWS = 4, NB_MENUS = 4, VIEWS_MODULE = 5 };

// ---- Words and numbers ----

static void skipWord(FILE *file)
{
    fscanf(file, "%*s");
}

static float nextFloat(FILE *file)
{
    const PlainNumbers plain;
    float value = 0;
    // fscanf also accepts "nan" and "inf" as numbers. Both become 0 here, as does a word that is
    // no number.
    return fscanf(file, "%f", &value) == 1 && std::isfinite(value) ? value : 0;
}

static int namedNumber(FILE *file)
{
    skipWord(file);
    return nextNumber(file);
}

static float namedFloat(FILE *file)
{
    skipWord(file);
    return nextFloat(file);
}

// Writes three neighbouring elements, converted to their type. Callers also pass the x of a
// camera's position or interest, so x, y and z must stay adjacent floats there.
template <class Numbers>
static void readThreeFloats(FILE *file, Numbers *three)
{
    skipWord(file);
    for (int i = 0; i < 3; ++i)
        three[i] = nextFloat(file);
}

// ---- The contents of the file ----

namespace
{
// Owns its title and menus until fillView takes them. What is left is freed with the block, for
// instance after a damaged file. Copying is deleted because two blocks would free the same
// pointers.
struct ViewBlock {
    char *title = nullptr;
    int position = 0, visible = 0, hilite = 0, active = 0;
    VN_Irect frame = {};
    __VN_Menu *menus[NB_MENUS] = {};

    ViewBlock() = default;
    ViewBlock(const ViewBlock &) = delete;
    ~ViewBlock()
    {
        free(title);
        // Menus that a view has taken are null by now, and are passed on as null.
        for (__VN_Menu *menu : menus)
            vn_popupFreeMenu(menu);
    }
    void read(FILE *file);
};

struct KindBlock {
    std::string name;
    VN_Camera camera = {};
    VN_GridDef grid = {};
    VN_Ruler horizontal = {}, vertical = {};

    void read(FILE *file);
};

struct LayoutFile {
    ViewBlock views[NB_VIEWS];
    KindBlock kinds[NB_VIEW_KINDS];

    bool read(FILE *file);
};
} // namespace

// The columns and rows of views share the room that a larger screen has.
static VN_Irect fitToScreen(VN_Irect frame, int position)
{
    // 1280 x 1024 becomes 1024 x 768. VN_Irect lists both x values before both y values, unlike
    // the file. Fractions are cut off.
    if (VN_screenRes == VN_SCREEN_SMALL)
        frame = {int(frame.xmin * 0.8), int(frame.xmax * 0.8), int(frame.ymin * 0.75),
                 int(frame.ymax * 0.75)};
    const vn_ScreenGrowth larger = vn_screenGrowth();
    // Positions run lower left, upper left, lower right, upper right. The test for odd numbers
    // relies on VN_FIRST_POSITION being even.
    const bool isRight = position >= VN_FIRST_POSITION + 2, isUpper = position % 2 != 0;
    // Each column takes half of the extra width. With 640 pixels more, the left column's xmax and
    // the right column's xmin move by 320, and the right column's xmax by 640. Rows share the
    // extra height in the same way.
    frame.xmin += isRight ? larger.x / 2 : 0;
    frame.xmax += isRight ? larger.x : larger.x / 2;
    frame.ymin += isUpper ? larger.y / 2 : 0;
    frame.ymax += isUpper ? larger.y : larger.y / 2;
    return frame;
}

void ViewBlock::read(FILE *file)
{
    title = vn_stringReading(file);
    position = nextNumber(file);
    visible = nextNumber(file);
    hilite = nextNumber(file);
    active = nextNumber(file);
    frame.xmin = nextNumber(file);
    frame.ymin = nextNumber(file);
    frame.xmax = nextNumber(file);
    frame.ymax = nextNumber(file);
    frame = fitToScreen(frame, position);
    // The order is fixed: camera, display, schematic and spreadsheet menu, as fillView takes them
    // out by index.
    for (__VN_Menu *&menu : menus)
        menu = vn_popupRead(file, nullptr, /*listCount=*/0, VIEWS_MODULE);
    skipLine(file);
}

static void readCamera(FILE *file, std::string *name, VN_Camera *camera)
{
    // Stays empty if the name can't be read. The width of 79 in the format leaves one byte for the
    // terminator.
    char text[80] = "";
    skipWord(file);
    fscanf(file, "%79s", text);
    *name = text;
    // Must come before the reads below, which replace the defaults that the file has values for.
    VN_resetCamera(camera, VN_CAMERA_ORTHOGRAPHIC);
    camera->viewType = int16_t(namedNumber(file));
    camera->layoutFlag = int16_t(namedNumber(file));
    camera->orientMode = int16_t(namedNumber(file));
    camera->mode = int16_t(namedNumber(file));
    camera->fov = namedFloat(file);
    camera->aspect = namedFloat(file);
    camera->nearPlane = namedFloat(file);
    camera->farPlane = namedFloat(file);
    readThreeFloats(file, &camera->position.x);
    readThreeFloats(file, &camera->interest.x);
    camera->rotation.x = namedFloat(file);
    camera->rotation.y = namedFloat(file);
    camera->rotation.z = namedFloat(file);
    skipLine(file);
}

static void readGrid(FILE *file, VN_GridDef *grid)
{
    skipWord(file);
    grid->showGrid = namedNumber(file);
    grid->showAxis = namedNumber(file);
    grid->showRulers = namedNumber(file);
    grid->showField = namedNumber(file);
    for (int32_t &snap : grid->snap)
        snap = namedNumber(file);
    readThreeFloats(file, grid->snapStep);
    readThreeFloats(file, grid->spacing);
    grid->magnet = namedNumber(file);
    grid->magnetType = namedNumber(file);
    skipLine(file);
}

static void readRuler(FILE *file, VN_Ruler *ruler)
{
    skipWord(file);
    ruler->type = namedNumber(file);
    ruler->active = namedNumber(file);
    ruler->size = namedNumber(file);
    ruler->minTicks = namedNumber(file);
}

void KindBlock::read(FILE *file)
{
    readCamera(file, &name, &camera);
    readGrid(file, &grid);
    // The file gives four values for a ruler, so the defaults are set first and fill the other
    // fields.
    horizontal = vn_rulerDefault(VN_RULER_HORIZONTAL);
    vertical = vn_rulerDefault(VN_RULER_VERTICAL);
    readRuler(file, &horizontal);
    readRuler(file, &vertical);
}

// Returns false unless there are four views in their places, and a camera for each kind of view.
bool LayoutFile::read(FILE *file)
{
    skipRemarks(file);
    skipLine(file);
    const int nbViews = nextNumber(file);
    skipLine(file);
    const int nbKinds = nextNumber(file);
    skipLine(file);
    // The arrays have fixed sizes, so other counts are refused before the loops rather than read
    // in part.
    if (nbViews != NB_VIEWS || nbKinds != NB_VIEW_KINDS)
        return false;

    for (int i = 0; i < NB_VIEWS; ++i) {
        views[i].read(file);
        // The index of a view stands for its place in the whole layout code, so the blocks must
        // come in the order of their positions.
        if (views[i].position != VN_FIRST_POSITION + i)
            return false;
    }
    bool known[NB_VIEW_KINDS] = {};
    // Kinds may come in any order. There are as many blocks as slots, so a kind that occurs twice
    // leaves another slot unmarked, and the search at the end refuses the file.
    for (KindBlock &kind : kinds) {
        kind.read(file);
        const int type = kind.camera.viewType;
        // The type is checked before VN_camIdConvert turns it into an index. The valid types form
        // two separate ranges.
        if ((type < VN_VIEW_FRONT || type > VN_VIEW_FCURVES) &&
            (type < VN_VIEW_SCHEMATIC || type > VN_VIEW_SPREADSHEET))
            return false;
        known[VN_camIdConvert(type)] = true;
    }
    return std::find(std::begin(known), std::end(known), false) == std::end(known);
}

// ---- Creation of the views. They live as long as the process ----

template <class Record>
static Record *newRecord(int count = 1)
{
    auto *record = static_cast<Record *>(VN_calloc(size_t(count), sizeof(Record)));
    // Throws instead of returning null, so callers use the record without a test.
    if (!record)
        throw std::bad_alloc();
    return record;
}

static VN_VantWindow newSlot(const KindBlock &kind, __VN_Grafport *view)
{
    VN_VantWindow slot = {};
    slot.camera = VN_newCamera(kind.name.c_str(), kind.camera.mode);
    if (!slot.camera)
        throw std::bad_alloc();
    // The source comes first and the destination second. The cast is needed because the function
    // takes its source as non-const.
    VN_cameraTransfer(const_cast<VN_Camera *>(&kind.camera), slot.camera);
    slot.grid = newRecord<VN_GridDef>();
    *slot.grid = kind.grid;
    slot.horizRuler = newRecord<VN_Ruler>();
    *slot.horizRuler = kind.horizontal;
    slot.vertRuler = newRecord<VN_Ruler>();
    *slot.vertRuler = kind.vertical;
    // Set after the rulers were copied, since the copies would overwrite it.
    slot.horizRuler->view = slot.vertRuler->view = view;
    slot.ctrlCam = newRecord<VN_Ctrlcam>();
    VN_ctrlCamInit(slot.ctrlCam);
    slot.memoCams = newRecord<VN_Memocam>(4);
    VN_memoCamInit(&slot);
    slot.gprops = newRecord<VN_GraphicProps>();
    VN_GpropsInit(slot.gprops);
    // These two follow VN_GpropsInit, so that its defaults don't replace them.
    slot.gprops->stopFct = VN_stopFunction;
    slot.gprops->icons = 1; // shows grid, axes and lights in shaded views
    slot.altDisplayType = VN_DISPLAY_SHADE;
    slot.rotoSettings = view->rotoSettings;
    const int type = kind.camera.viewType;
    // The f-curve editor and the spreadsheet start across both columns. The size takes effect on a
    // view when VN_setCurrentCam copies it from the slot.
    slot.sizeMode = type == VN_VIEW_FCURVES || type == VN_VIEW_SPREADSHEET ? VN_SIZE_WIDE : VN_SIZE_NORMAL;
    return slot;
}

// Returns the setting of the rotoscopy dialog that corrects pictures by their pixel ratio. It is on by default.
static int correctsPictures()
{
    // Stays 1 if the dialog doesn't exist.
    int state = 1;
    if (__VN_Dialog *dialog = VN_dialogGet(dialogs::rotoscopy::DIALOG))
        VN_getStateItem(dialog, dialogs::rotoscopy::RATIO, &state);
    return state;
}

static void fillView(__VN_Grafport *view, ViewBlock *block)
{
    // The exchange leaves null in the block, so its destructor doesn't free what the view now
    // owns. The menus below are taken in the same way.
    view->name = std::exchange(block->title, nullptr);
    view->position = block->position;
    view->visible = block->visible;
    view->hilite = block->hilite;
    view->active = block->active;
    view->frame = block->frame;
    // One pixel inside the outline on three sides, and below the title bar at the top. A frame
    // from 0 to 639 in x gives a viewport from 1 to 638.
    view->viewport = view->viewportCopy = {block->frame.xmin + 1, block->frame.xmax - 1,
                                           block->frame.ymin + 1, block->frame.ymax - VN_titleHeight};
    view->cameraMenu = std::exchange(block->menus[0], nullptr);
    view->displayMenu = std::exchange(block->menus[1], nullptr);
    view->schematicMenu = std::exchange(block->menus[2], nullptr);
    view->sprdMenu = std::exchange(block->menus[3], nullptr);
    // Needs view->frame, which is set above, because the menus are placed relative to it.
    for (__VN_Menu *menu : {view->cameraMenu, view->displayMenu, view->schematicMenu, view->sprdMenu})
        if (menu)
            vn_windowPopupSetPos(view, menu);

    view->glWindow = -1;
    view->bufferMode = VN_WINDOW_CLOSED;
    view->prevSlot = VN_SLOT_SCHEMATIC;
    view->altDisplayType = VN_DISPLAY_SHADE;
    view->depthCue.dcReference = 1;
    view->depthCue.dcNear = view->depthCue.dcFar = -1;
    VN_initRotoscopy(view);
    // Follows VN_initRotoscopy, so that the dialog's setting is the one that stays.
    view->rotoSettings.dovRatio = correctsPictures();
    VN_ghostSetDefault(view);
}

static void makeViews(LayoutFile *layout)
{
    auto *views = newRecord<__VN_Grafport>(NB_VIEWS);
    for (int i = 0; i < NB_VIEWS; ++i) {
        __VN_Grafport &view = views[i];
        // Comes before the slots are made, since newSlot copies the view's rotoscopy settings.
        fillView(&view, &layout->views[i]);
        view.slots = newRecord<VN_VantWindow>(NB_VIEW_KINDS);
        // The slot follows from the view type, not from the order in the file. LayoutFile::read
        // has made sure that none of the nine stays empty.
        for (const KindBlock &kind : layout->kinds)
            view.slots[VN_camIdConvert(kind.camera.viewType)] = newSlot(kind, &view);

        // The views start as front, top, right and perspective, in this order.
        VN_setCurrentCam(&view, i);
        VN_getWindowViewport(&view);
        if (view.cameraMenu)
            VN_setMenuFlag(view.cameraMenu, i, /*check=*/1);
        if (view.displayMenu)
            VN_setMenuFlag(view.displayMenu, VN_dispModeConvert(&view, view.displayType), /*check=*/1);
    }

    VN_template.views = views;
    VN_template.nbViews = NB_VIEWS;
    // The slot number serves as a view index here. Both are 3, because view i starts in slot i.
    VN_mdlPers = &views[VN_SLOT_PERSPECTIVE];
    // Spans from the lower left corner of the first view to the upper right corner of the last.
    vn_layoutFrame = {views[0].frame.xmin, views[3].frame.xmax, views[0].frame.ymin, views[3].frame.ymax};
    // The cameras in hidden slots are included, as their fields of view from the file also refer
    // to the starting height.
    for (int i = 0; i < NB_VIEWS; ++i)
        for (int slot = 0; slot < NB_VIEW_KINDS; ++slot)
            vn_windowNoteHeight(&views[i], slot);
}

// The template shares the area of the views and the zones with the pages of all modules.
static void copyPageFromModules()
{
    // These two values hold if there is no module page to copy from. Otherwise the page's own view
    // area replaces the first.
    VN_template.viewArea = vn_layoutFrame;
    VN_template.currentWindow = -1;
    const VN_Canvas *page = VN_network ? VN_network[0].canvas : nullptr;
    if (!page)
        return;
    VN_template.number = page->number;
    VN_template.titleZone = page->titleZone;
    VN_template.viewArea = page->viewArea;
    VN_template.statusZone = page->statusZone;
}

int VN_windowReadInit(const char *path)
{
    if (access(path, R_OK) != 0)
        return errno;
    FILE *file = fopen(path, "r");
    if (!file)
        return errno;

    // Lives until the function returns, and then frees the titles and menus that no view has
    // taken.
    const auto layout = std::make_unique<LayoutFile>();
    const bool isWhole = layout->read(file);
    fclose(file);
    if (!isWhole)
        return -1;

    makeViews(layout.get());
    // Must follow makeViews, which sets the vn_layoutFrame that is copied here.
    copyPageFromModules();
    VN_initCamDefault();
    return 0;
}
