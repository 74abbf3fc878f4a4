// The screen's part of setup files: the pointer and the views

#include "core/database/setupfile.h"
#include "core/database/setupfile/setup_sections.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <math.h>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/spreadsheet.h"
#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/model/view/draw_over.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "core/system/tokens.h"
#include "editor/spreadsheet.h"
#include "editor/system/mouse_settings.h"
#include "editor/view/layout.h"
#include "editor/view/rulers.h"

using View = __VN_Grafport;

namespace
{

// ---- Keys with one field

// A field whose value is written as one of several words.
struct Words {
    const char *words[3];
    int count;
    int defaultNumber; // what any other word means
    int defaultWord;   // the word of any other value
};
const Words flag = {{"NO", "YES"}, 2, 0, 1};
const Words active = {{"INACTIVE", "ACTIVE"}, 2, 0, 1};
const Words sizes = {{"NORMAL_SIZE", "LARGE_SIZE", "TALL_SIZE"}, 3, 0, 0};
const Words affected = {{"ALL", "SELECTED"}, 2, 0, 1};
const Words optimisation = {{"NONE", "SHADE", "WIRE"}, 3, 2, 1};

// Some of the numbers are enumerations.
using Number = int32_t __attribute__((may_alias));

// A number or `count` floats. The pointers return null if the view lacks the record with the field: such values are
// read and dropped.
struct Key {
    const char *word;
    Number *(*number)(View *) = nullptr;
    const Words *words = nullptr;
    float *(*floats)(View *) = nullptr;
    int count = 1;
    void (*changed)(View *) = nullptr; // updates what depends on the new value
};

#define NUMBER(field) [](View *view) -> Number * { return reinterpret_cast<Number *>(&view->field); }
#define NUMBER_IN(record, field)                                                                             \
    [](View *view) -> Number * { return view->record ? &view->record->field : nullptr; }
#define FLOATS_IN(record, field)                                                                             \
    [](View *view) -> float * { return view->record ? &view->record->field : nullptr; }

VN_VantWindow *currentSlot(View *view)
{
    return view->camera && view->slots ? &view->slots[VN_camIdConvert(view->camera->viewType)] : nullptr;
}

void storeSize(View *view)
{
    if (VN_VantWindow *slot = currentSlot(view))
        slot->sizeMode = view->sizeMode;
}

// Views of curves and keys are stretched. By how much depends on the shape of the view, which is known when it is
// drawn.
void stretchLater(View *view)
{
    const int type = view->camera->viewType;
    if ((type == VN_VIEW_FCURVES || type == VN_VIEW_DOPESHEET) && view->camera->aspect > 0)
        view->camera->aspectScale = 0;
}

void switchRulers(View *view)
{
    for (VN_Ruler *ruler : {view->horizRuler, view->vertRuler})
        if (ruler)
            VN_rulerSetActive(ruler, view->grid->showRulers);
}

// In the order of the file
const Key cameraKeys[] = {
    {"CAMERA_POSITION", nullptr, nullptr, FLOATS_IN(camera, position.x), 3},
    {"CAMERA_INTEREST", nullptr, nullptr, FLOATS_IN(camera, interest.x), 3},
    {"CAMERA_FOV", nullptr, nullptr, FLOATS_IN(camera, fov)},
    {"CAMERA_ASPECT", nullptr, nullptr, FLOATS_IN(camera, aspect), 1, stretchLater},
    {"CAMERA_NEAR", nullptr, nullptr, FLOATS_IN(camera, nearPlane), 1,
     [](View *view) { view->depthCue.dcClipNear = view->camera->nearPlane; }},
    {"CAMERA_FAR", nullptr, nullptr, FLOATS_IN(camera, farPlane), 1,
     [](View *view) { view->depthCue.dcClipFar = view->camera->farPlane; }},
};

const Key viewKeys[] = {
    {"DISPLAY_TYPE", NUMBER(displayType), nullptr, nullptr, 1,
     [](View *view) { view->altDisplayType = view->displayType; }},
    {"ZOOM", NUMBER(zoomed), &flag},
    {"WINDOW_SIZE", NUMBER(sizeMode), &sizes, nullptr, 1, storeSize},
    {"GRID_VISIBLE", NUMBER_IN(grid, showGrid), &flag},
    {"AXIS_VISIBLE", NUMBER_IN(grid, showAxis), &flag},
    {"RULER_VISIBLE", NUMBER_IN(grid, showRulers), &flag, nullptr, 1, switchRulers},
    {"FIELD_VISIBLE", NUMBER_IN(grid, showField), &flag},
    {"X_AXIS_LOCK", NUMBER_IN(grid, snap[0]), &flag},
    {"Y_AXIS_LOCK", NUMBER_IN(grid, snap[1]), &flag},
    {"Z_AXIS_LOCK", NUMBER_IN(grid, snap[2]), &flag},
    {"DELTA", nullptr, nullptr, FLOATS_IN(grid, snapStep[0]), 3},
    {"DISPLAY", nullptr, nullptr, FLOATS_IN(grid, spacing[0]), 3},
    {"MAGNET", NUMBER_IN(grid, magnet)},
    {"MAGNET_TYPE", NUMBER_IN(grid, magnetType)},
    {"FAST_PLAY", NUMBER(fastPlay.on), &flag},
    {"CONTROLER", NUMBER_IN(ctrlCam, shown), &active},
    {"CONTROLER_STEP", nullptr, nullptr, FLOATS_IN(ctrlCam, step)},
};

const Key textureKeys[] = {
    {"TEXTURE", NUMBER_IN(gprops, texture.active), &flag},
    {"AFFECTED_MODEL", NUMBER_IN(gprops, texture.selected), &affected},
    {"SHOW_ICON", NUMBER_IN(gprops, icons), &flag},
    {"ANTIALIAS", NUMBER_IN(gprops, antialias), &flag},
    {"OPTIMISATION", NUMBER_IN(gprops, optimize), &optimisation},
    {"HIGHLIGHT_WIDTH", nullptr, nullptr, FLOATS_IN(gprops, highlightWidth)},
};

// Written together with other keys
const Key otherKeys[] = {
    {"SPD_UPDATE_SCENE", NUMBER_IN(sprdSetup, refreshScene)},
    {"SPD_UPDATE_SPREADSHEET", NUMBER_IN(sprdSetup, updateMode)},
    {"DC_RANGE", NUMBER(depthCue.dcReference)},
};

const Key *findKey()
{
    const auto search = [](const auto &keys) -> const Key * {
        const auto match =
            std::find_if(std::begin(keys), std::end(keys), [](const Key &k) { return vn_isToken(k.word); });
        return match == std::end(keys) ? nullptr : match;
    };
    const Key *key = search(cameraKeys);
    if (!key)
        key = search(viewKeys);
    if (!key)
        key = search(textureKeys);
    return key ? key : search(otherKeys);
}

void readKey(FILE *file, const Key &key, View *view)
{
    Number *number = view && key.number ? key.number(view) : nullptr;
    float *floats = view && key.floats ? key.floats(view) : nullptr;

    if (key.words) {
        vn_inToken(file);
        const char *const *end = key.words->words + key.words->count;
        const char *const *word = std::find_if(key.words->words, end, vn_isToken);
        if (number)
            *number = word == end ? key.words->defaultNumber : static_cast<int32_t>(word - key.words->words);
    } else if (key.number) {
        const int isPresent = vn_inSvalueNa(file);
        if (number && isPresent)
            *number = vn_svalue;
    } else {
        for (int i = 0; i < key.count; ++i)
            if (vn_inFvalueNa(file) && floats)
                floats[i] = vn_fvalue;
    }

    if (key.changed && (number || floats))
        key.changed(view);
}

void writeKey(FILE *file, const Key &key, View *view)
{
    Number *number = key.number ? key.number(view) : nullptr;
    float *floats = key.floats ? key.floats(view) : nullptr;
    if (!number && !floats)
        return;

    vn_writeKeyword(file, key.word);
    if (key.words)
        fprintf(
            file, "%s ",
            key.words->words[*number >= 0 && *number < key.words->count ? *number : key.words->defaultWord]);
    else if (number)
        vn_writeInt(file, *number);
    else
        std::for_each(floats, floats + key.count, [file](float value) { vn_writeFloat(file, value); });
}

void readNumbers(FILE *file, std::initializer_list<int32_t *> numbers)
{
    for (int32_t *number : numbers)
        vn_inIvalue(file, number);
}

// ---- Views and their cameras

// The kinds of cameras, and the slot where a view stores them. A type is written by its first word.
const struct CameraKind {
    const char *word;
    int slot;
    int viewType;
} cameraKinds[] = {
    {"FRONT", 0, VN_VIEW_FRONT},
    {"TOP", 1, VN_VIEW_TOP},
    {"RIGHT", 2, VN_VIEW_RIGHT},
    {"PERSPECTIVE", 3, VN_VIEW_PERSPECTIVE},
    {"ORTHO", 4, VN_VIEW_ORTHOGRAPHIC},
    {"FCURVE", 5, VN_VIEW_FCURVES},
    {"SPREADSHEET", 8, VN_VIEW_SPREADSHEET},
    {"DOPESHEET", 7, VN_VIEW_DOPESHEET},
    {"SCHEMATIC", 6, VN_VIEW_SCHEMATIC},
    {"SCHEMATIC_PLAIN", 6, VN_VIEW_SCHEMATIC},
    {"SCHEMATIC_MODEL", 6, VN_VIEW_SCHEMATIC},
    {"SCHEMATIC_MOTION", 6, VN_VIEW_SCHEMATIC},
    {"SCHEMATIC_MATTER", 6, VN_VIEW_SCHEMATIC},
};

const struct LayoutPlace {
    const char *word;
    int layoutIndex; // of vn_getLayoutWindow
    int position;
} layoutPlaces[] = {
    {"L0_FRONT", 1, 1000}, {"L0_TOP", 5, 1001}, {"L0_RIGHT", 3, 1002}, {"L0_PERSPECTIVE", 7, 1003}};

// The kinds of relations that a schematic shows, and the bits of the camera, in the order of the menu
const struct SchematicMode {
    const char *word;
    uint16_t bit;
} schematicModes[] = {{"LIGHT", 1}, {"MODEL", 2}, {"MOTION", 4}, {"MATTER", 8}};

void setSchematicMode(View *view, const char *word)
{
    for (const SchematicMode &mode : schematicModes) {
        if (strcmp(word, mode.word) != 0)
            continue;
        view->camera->schematicFlags |= mode.bit;
        if (view->schematicMenu)
            VN_setMenuFlag(view->schematicMenu, static_cast<int>(&mode - schematicModes), /*check=*/1);
    }
}

void readWindowType(FILE *file, View **view)
{
    vn_inToken(file);
    if (!strncmp(vn_token, "L1_", 3)) {
        // A view of an older layout
        *view = nullptr;
        return;
    }
    const auto place = std::find_if(std::begin(layoutPlaces), std::end(layoutPlaces),
                                    [](const LayoutPlace &p) { return vn_isToken(p.word); });
    if (place == std::end(layoutPlaces))
        return;

    *view = vn_getLayoutWindow(place->layoutIndex);
    if (!*view)
        return;
    if ((*view)->grid)
        std::fill_n((*view)->grid->snap, 3, 0);
    (*view)->displayType = (*view)->altDisplayType = VN_DISPLAY_WIRE;
    if (VN_VantWindow *slot = currentSlot(*view))
        slot->displayType = slot->altDisplayType = VN_DISPLAY_WIRE;
}

// Shows the camera that the current word names.
void showCamera(View *view)
{
    const auto kind = std::find_if(std::begin(cameraKinds), std::end(cameraKinds),
                                   [](const CameraKind &k) { return vn_isToken(k.word); });
    if (!view || kind == std::end(cameraKinds))
        return;

    vn_windowSaveSlot(view);
    VN_setCurrentCam(view, kind->slot);
    if (kind->viewType == VN_VIEW_SCHEMATIC && view->camera) {
        view->camera->schematicFlags = 0;
        if (const char *mode = strchr(vn_token, '_'))
            setSchematicMode(view, mode + 1);
    }
}

void readSchematicModes(FILE *file, View *view)
{
    if (view && view->camera)
        view->camera->schematicFlags = 0;
    while (vn_inToken(file) && !vn_isToken("PLAIN"))
        if (view && view->camera)
            setSchematicMode(view, vn_token);
}

void readSpreadsheet(FILE *file, View *view)
{
    if (vn_inToken(file) && view && VN_elemDicts)
        VN_spdRestoreSprdsheetByName(VN_elemDicts[VN_procData->dictIndex], view, vn_token);
}

void readCameraBox(FILE *file, View *view, VN_Vector *minimum)
{
    VN_Vector maximum;
    if (vn_vectorAsciiRead(file, &maximum) && view && view->camera)
        VN_setCamView(view->camera, minimum, &maximum, /*stretches=*/0);
}

// ---- Draw-over pictures and depth cue

void readPictureName(FILE *file, View *view)
{
    char *name = vn_stringAsciiRead(file);
    if (!view) {
        free(name);
        return;
    }
    free(view->rotoSettings.dovName);
    view->rotoSettings.dovName = name;
}

// The file has two orders of the same numbers: DO_SEQUENCE YES first last step start, and
// PICTURE_FRAME sequence first last shown step start
void readSequence(FILE *file, View *view, bool numbered)
{
    VN_RotoSettings unused = {};
    VN_RotoSettings &roto = view ? view->rotoSettings : unused;

    if (numbered) {
        readNumbers(file, {&roto.dovSequence, &roto.dovFirst, &roto.dovLast, &roto.dovShown, &roto.dovStep,
                           &roto.dovStart});
    } else {
        vn_inToken(file);
        if (vn_isToken("YES") || vn_isToken("NO"))
            roto.dovSequence = vn_isToken("YES");
        readNumbers(file, {&roto.dovFirst, &roto.dovLast, &roto.dovStep, &roto.dovStart});
    }
    if (roto.dovStep == 0)
        roto.dovStep = 1;
}

void writeDrawOver(FILE *file, const View *view)
{
    const VN_RotoSettings &roto = view->rotoSettings;
    if (!roto.dovName || !*roto.dovName || !vn_writeText(file, "DO_DRAW_OVER", roto.dovName))
        return;

    VN_setIndent(/*change=*/1);
    vn_writeKeyword(file, "DO_SEQUENCE");
    fputs(roto.dovSequence ? "YES " : "NO ", file);
    fprintf(file, "%s%d %d %d %d ", VN_indentString, roto.dovFirst, roto.dovLast, roto.dovStep,
            roto.dovStart);
    VN_setIndent(/*change=*/-1);
}

// DC_DEPTHCUE on near far red green blue, and DEPTH_CUE near far on red green blue, with near and far as floats
void readDepthCue(FILE *file, View *view, bool floats)
{
    VN_DepthCue unused = {};
    VN_DepthCue &cue = view ? view->depthCue : unused;

    if (floats) {
        for (int32_t *limit : {&cue.dcNear, &cue.dcFar})
            if (vn_inFvalueNa(file) && fabsf(vn_fvalue) < 2e9f)
                *limit = static_cast<int32_t>(lroundf(vn_fvalue));
        readNumbers(file, {&cue.dcAntialias});
    } else {
        readNumbers(file, {&cue.dcAntialias, &cue.dcNear, &cue.dcFar});
    }
    readNumbers(file, {&cue.dcRed, &cue.dcGreen, &cue.dcBlue});
}

void writeDepthCue(FILE *file, const View *view)
{
    const VN_DepthCue &cue = view->depthCue;
    vn_writeKeyword(file, "DC_DEPTHCUE");
    VN_setIndent(/*change=*/1);
    fprintf(file, "%s%d %d %d %d %d %d ", VN_indentString, cue.dcAntialias, cue.dcNear, cue.dcFar, cue.dcRed,
            cue.dcGreen, cue.dcBlue);
    vn_writeKeyword(file, "DC_RANGE");
    vn_writeInt(file, cue.dcReference);
    VN_setIndent(/*change=*/-1);
}

// ---- Memo cameras: four in each camera slot

// Older versions of the program skip what follows an unknown word, so MC_ORTHO is last.
const struct MemoSlot {
    const char *word;
    int slot;
} memoSlots[] = {{"MC_FRONT", 0},  {"MC_TOP", 1},   {"MC_RIGHT", 2}, {"MC_PERS", 3},
                 {"MC_FCURVE", 5}, {"MC_SCHEM", 6}, {"MC_DOPE", 7},  {"MC_ORTHO", 4}};
const int memosOfSlot = 4;

const MemoSlot *currentMemoSlot()
{
    const auto slot = std::find_if(std::begin(memoSlots), std::end(memoSlots),
                                   [](const MemoSlot &s) { return vn_isToken(s.word); });
    return slot == std::end(memoSlots) ? nullptr : slot;
}

const struct MemoLine {
    const char *word;
    float *(*values)(VN_Memocam *);
    int count;
} memoLines[] = {{"MC_CAM_POSITION", [](VN_Memocam *memo) { return &memo->position.x; }, 3},
                 {"MC_CAM_INTEREST", [](VN_Memocam *memo) { return &memo->interest.x; }, 3},
                 {"MC_CAM_ROLL", [](VN_Memocam *memo) { return &memo->roll; }, 1},
                 {"MC_CAM_FOV", [](VN_Memocam *memo) { return &memo->fov; }, 1},
                 {"MC_CAM_ANGLE", [](VN_Memocam *memo) { return &memo->angle; }, 1},
                 {"MC_CAM_CLIP", [](VN_Memocam *memo) { return &memo->near; }, 2}};

// Reads one set of memo cameras; memos null: drops them. Returns true if the next word was already read. Older files
// have no clipping distances: the word read in their place is the number of the next entry, or what follows the set.
bool readMemoCameras(FILE *file, VN_Memocam *memos)
{
    vn_inSvalueNa(file);
    const int count = vn_svalue;
    if (count > memosOfSlot)
        vn_printMessage(VN_SEVERITY_ERROR, "MemoCameraRead: error, %d memo cameras, %d have a place.", count,
                        memosOfSlot);

    bool isNumberRead = false;
    for (int i = 0; i < count && *vn_token; ++i) {
        VN_Memocam unused = {};
        VN_Memocam *memo = memos && i < memosOfSlot ? &memos[i] : &unused;

        if (!isNumberRead)
            vn_inToken(file);
        vn_inToken(file);
        memo->used = vn_isToken("ACTIVE");

        // If another word was found than expected, it has no values to read.
        for (const MemoLine &line : memoLines) {
            vn_inToken(file);
            isNumberRead = !vn_isToken(line.word);
            for (int value = 0; value < line.count && !isNumberRead; ++value)
                vn_inFvalue(file, line.values(memo) + value);
        }
    }
    return isNumberRead;
}

void writeMemoCameras(FILE *file, const View *view)
{
    // The last two entries of the menu, the spreadsheet and the inactive view, have no memo cameras.
    const int nbSlots = view->cameraMenu ? view->cameraMenu->count - 2 : 0;
    bool isFirst = true;

    for (const MemoSlot &slot : memoSlots) {
        VN_Memocam *memos = view->slots && slot.slot < nbSlots ? view->slots[slot.slot].memoCams : nullptr;
        if (!memos ||
            std::none_of(memos, memos + memosOfSlot, [](const VN_Memocam &memo) { return memo.used; }))
            continue;
        if (isFirst)
            vn_writeKeyword(file, "MEMO_CAMERA");
        isFirst = false;

        VN_setIndent(/*change=*/1);
        vn_writeKeyword(file, slot.word);
        vn_writeInt(file, memosOfSlot);
        for (int i = 0; i < memosOfSlot; ++i) {
            fprintf(file, "%s%d %s%s ", VN_indentString, i, VN_indentString,
                    memos[i].used ? "ACTIVE" : "INACTIVE");
            for (const MemoLine &line : memoLines) {
                vn_writeKeyword(file, line.word);
                for (int value = 0; value < line.count; ++value)
                    vn_writeFloat(file, line.values(&memos[i])[value]);
            }
        }
        VN_setIndent(/*change=*/-1);
    }
}

// ---- Blocks

// Reads keys with several fields. Returns false if the word is none of them.
bool readLargeKey(FILE *file, View **view, VN_Vector *minimum)
{
    if (vn_isToken("WINDOW_TYPE"))
        readWindowType(file, view);
    else if (vn_isToken("ORTHO") || (vn_isToken("CAMERA_TYPE") && vn_inToken(file)))
        showCamera(*view);
    else if (vn_isToken("SCHEMATIC_MODES"))
        readSchematicModes(file, *view);
    else if (vn_isToken("SPREADSHEET_SETUP"))
        readSpreadsheet(file, *view);
    else if (vn_isToken("MINIMUM_VIEW"))
        vn_vectorAsciiRead(file, minimum);
    else if (vn_isToken("MAXIMUM_VIEW"))
        readCameraBox(file, *view, minimum);
    else if (vn_isToken("DO_DRAW_OVER") || vn_isToken("PICTURE"))
        readPictureName(file, *view);
    else if (vn_isToken("DO_SEQUENCE") || vn_isToken("PICTURE_FRAME"))
        readSequence(file, *view, vn_isToken("PICTURE_FRAME"));
    else if (vn_isToken("DC_DEPTHCUE") || vn_isToken("DEPTH_CUE"))
        readDepthCue(file, *view, vn_isToken("DEPTH_CUE"));
    else
        return false;
    return true;
}

// Returns the full name, by which the scene knows its setups; "" for a name with blanks.
std::string spreadsheetName(const char *name)
{
    if (!name)
        return "";

    std::string fullName = name;
    if (VN_elemDicts) {
        VN_ElemDict *dict = VN_elemDicts[VN_procData->dictIndex];
        const int index = VN_elemdictFindElemByNameOnly(dict, chapters::spreadsheets, /*skip=*/nullptr, name,
                                                        /*root=*/-1, /*loadedOnly=*/0);
        const __VN_Elem *elem =
            index >= 0 ? VN_elemdictGetElem(dict, chapters::spreadsheets, index) : nullptr;
        if (elem && elem->listNode && elem->listNode->fullName)
            fullName = elem->listNode->fullName;
    }
    return fullName.find_first_of(" \t\n") == std::string::npos ? fullName : "";
}

void beginView(FILE *file, const char *word)
{
    vn_writeKeyword(file, "WINDOW_LAYOUT");
    VN_setIndent(/*change=*/1);
    vn_writeKeyword(file, "WINDOW_TYPE");
    fprintf(file, "%s ", word);
}

void writeCamera(FILE *file, View *view, const char *word)
{
    const VN_Camera *camera = view->camera;
    const auto kind = std::find_if(std::begin(cameraKinds), std::end(cameraKinds),
                                   [camera](const CameraKind &k) { return k.viewType == camera->viewType; });
    if (kind == std::end(cameraKinds))
        return;

    // Older versions of the program don't know this kind of camera, and would give its values to the camera that the
    // view shows. At an unknown key they leave the block, so the other values are in a block of their own.
    const bool isNewer = camera->viewType == VN_VIEW_ORTHOGRAPHIC;
    vn_writeKeyword(file, isNewer ? kind->word : "CAMERA_TYPE");
    if (!isNewer)
        fprintf(file, "%s ", kind->word);

    if (camera->viewType == VN_VIEW_SPREADSHEET && view->sprdSetup) {
        const std::string name = spreadsheetName(view->sprdSetup->name.c_str());
        if (!name.empty())
            fprintf(file, "SPREADSHEET_SETUP %s ", name.c_str());
        fprintf(file, "SPD_UPDATE_SCENE %d SPD_UPDATE_SPREADSHEET %d ", view->sprdSetup->refreshScene,
                view->sprdSetup->updateMode);
    } else if (camera->viewType == VN_VIEW_SCHEMATIC) {
        vn_writeKeyword(file, "SCHEMATIC_MODES");
        for (const SchematicMode &mode : schematicModes)
            if (camera->schematicFlags & mode.bit)
                fprintf(file, "%s ", mode.word);
        fputs("PLAIN ", file);
    }

    // The position and interest of the scene's own camera are stored with the scene.
    const int first = camera == VN_procData->camera ? 2 : 0;
    VN_setIndent(/*change=*/1);
    for (size_t i = first; i < std::size(cameraKeys); ++i)
        writeKey(file, cameraKeys[i], view);
    VN_setIndent(/*change=*/-1);

    if (isNewer) {
        VN_setIndent(/*change=*/-1);
        beginView(file, word);
    }
}

void writeView(FILE *file, View *view)
{
    const auto place = std::find_if(std::begin(layoutPlaces), std::end(layoutPlaces),
                                    [view](const LayoutPlace &p) { return p.position == view->position; });

    // Readers would apply a block without a place or camera to the view before it.
    if (!view->camera || place == std::end(layoutPlaces))
        return;

    beginView(file, place->word);
    writeCamera(file, view, place->word);
    for (const Key &key : viewKeys)
        writeKey(file, key, view);
    writeDrawOver(file, view);
    writeDepthCue(file, view);
    for (const Key &key : textureKeys)
        writeKey(file, key, view);
    writeMemoCameras(file, view);
    VN_setIndent(/*change=*/-1);
}

} // namespace

static void vn_windowLayoutRead(FILE *file)
{
    View *view = nullptr;
    VN_Vector minimum = {0.0f, 0.0f, 0.0f};
    bool isInMemos = false;

    vn_inToken(file);
    for (bool isFirst = true; *vn_token; isFirst = false) {
        const MemoSlot *memoSlot = isInMemos ? currentMemoSlot() : nullptr;
        isInMemos = memoSlot || vn_isToken("MEMO_CAMERA");

        if (memoSlot) {
            if (readMemoCameras(file, view && view->slots ? view->slots[memoSlot->slot].memoCams : nullptr))
                continue;
        } else if (const Key *key = findKey()) {
            readKey(file, *key, view);
        } else if (!isInMemos && !readLargeKey(file, &view, &minimum)) {
            // Skip an unknown first word, but never a section.
            if (isFirst && !vn_isSetupSection(vn_token))
                vn_inToken(file);
            return;
        }
        vn_inToken(file);
    }
}

static void vn_windowLayoutWrite(FILE *file)
{
    vn_writeKeyword(file, "ACTIVE_MODULE");
    vn_writeInt(file, VN_active);
    for (View *view = nullptr; VN_windowGetNext(&view);)
        writeView(file, view);
}

// Before main, so every program that contains the editor reads and writes these sections.
[[maybe_unused]] static const bool isRegistered =
    (vn_screenSetup = {vn_mouseSettingsRead, vn_mouseSettingsWrite, vn_windowLayoutRead, vn_windowLayoutWrite,
                       VN_windowResetAll, VN_windowRestoreAll},
     true);
