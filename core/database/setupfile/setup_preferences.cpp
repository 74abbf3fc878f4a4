/*
 * Reads and writes the setup file's sections for shown parts, preferences, autosave, increments,
 * duplication, schematic, shading and render switches, and copies the settings of one scene to
 * memory and back. Tables pair a keyword with the variable behind it, and the same table serves
 * the reader and the writer, so names and order agree in both directions. A reader starts while
 * the section's name is the current token and takes keyword and value in turn until a word isn't
 * its own. That word stays in vn_token, where VN_asceneLoadSetup looks it up as the next section
 * name. Values go straight into global variables, or into the VN_RenControl that the caller
 * passes.
 */
#include <algorithm>
#include <iterator>
#include <memory>
#include <stdlib.h>
#include <string.h>
#include <time.h>

#include "core/database/autosave.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/database/setupfile.h"
#include "core/database/setupfile/setup_sections.h"
#include "core/database/shown_parts.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model_types.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

// A keyword followed by one number.
struct NumberKey {
    const char *word;
    // Also identifies the setting: applyPreference and vn_duplicationWrite compare this address to
    // find the entries that need special treatment. For show flags only the entry's position in
    // the table counts.
    int32_t *field;
};

// Looks up the current token without reading on. The result points into the table itself, so a
// caller can subtract the table's start to get the entry's index; nullptr means that the token
// belongs to another section.
template <size_t N>
static const NumberKey *currentKey(const NumberKey (&keys)[N])
{
    for (const NumberKey &key : keys)
        if (vn_isToken(key.word))
            return &key;
    return nullptr;
}

// For sections whose numbers need no checks and have no side effects; settings with either go
// through loops of their own. Keys may come in any order, and one that is absent leaves its
// variable as it was.
template <size_t N>
static void readNumbers(FILE *file, const NumberKey (&keys)[N])
{
    while (vn_inToken(file)) {
        const NumberKey *key = currentKey(keys);
        if (!key)
            return;
        // The number goes directly into the variable, so a setting changes as soon as its key is
        // read, even if the section breaks off later.
        vn_inIvalue(file, key->field);
    }
}

void vn_outNumber(FILE *file, const char *word, int value)
{
    vn_writeKeyword(file, word);
    vn_writeInt(file, value);
}

// The table's order is the order in the file. The indent is raised for the keys and must be
// lowered again by the same amount, since it is shared by everything that is written afterwards.
template <size_t N>
static void writeNumbers(FILE *file, const char *section, const NumberKey (&keys)[N])
{
    vn_writeKeyword(file, section);
    VN_setIndent(/*change=*/1);
    for (const NumberKey &key : keys)
        vn_outNumber(file, key.word, *key.field);
    VN_setIndent(/*change=*/-1);
}

// ---- Show flags ----

// In the order of VN_ShownPart
static const NumberKey showFlags[] = {
    {"SHW_POINTS", &VN_shwPnt},         {"SHW_LINES", &VN_shwLin},         {"SHW_CENTER", &VN_shwCnt},
    {"SHW_NULL", &VN_shwNul},           {"SHW_NORMAL", &VN_shwNrm},        {"SHW_TAG", &VN_shwTag},
    {"SHW_LINK", &VN_shwLnk},           {"SHW_CONE", &VN_shwCon},          {"SHW_LATTICE", &VN_shwLat},
    {"SHW_POLYGON", &VN_shwPol},        {"SHW_EDGE", &VN_shwEdg},          {"SHW_SURFACE", &VN_shwSrf},
    {"SHW_SKELETON", &VN_shwSke},       {"SHW_CONTROLS", &VN_shwCtl},      {"SHW_MODIF", &VN_shwAer},
    {"SHW_UNSEL_POINT", &VN_shwPntUns}, {"SHW_UNSEL_LINE", &VN_shwLinUns}, {"SHW_UNSEL_TAG", &VN_shwTagUns},
};

// The index of the matching entry is used as the VN_ShownPart, so the table must have the order of
// that enum without gaps: SHW_POINTS gives 0 and SHW_LATTICE gives 8. An entry inserted in the
// wrong place would make all later words switch the wrong part.
void vn_showFlagsRead(FILE *file)
{
    while (vn_inToken(file)) {
        const NumberKey *key = currentKey(showFlags);
        if (!key)
            return;
        // The flag is set through vn_setPartShown and not through the entry's field. If no number
        // can be read, the part keeps its state and the loop goes on with the next word.
        if (vn_inSvalueNa(file))
            vn_setPartShown(VN_ShownPart(key - showFlags), vn_svalue);
    }
}

void vn_showFlagsWrite(FILE *file)
{
    vn_writeKeyword(file, "SHOW_FLAG");
    VN_setIndent(/*change=*/1);
    // The loop variable has to be a reference, because its address minus the start of the table
    // gives the part. The value comes from vn_isShownByChoice, not from the variable in the table.
    for (const NumberKey &flag : showFlags)
        vn_outNumber(file, flag.word, vn_isShownByChoice(VN_ShownPart(&flag - showFlags)));
    VN_setIndent(/*change=*/-1);
    fputs("\n\n", file);
}

// ---- Preferences ----

static int32_t saveTogether, keepVersions; // the two save options, while a section is read or written

// The order matters in two ways. It is the order in the file, where PREF_MODE comes before
// PREF_TRANSLATION, which sets the input kind again; and it gives each setting its slot in
// VN_ScenePreferences.
static const NumberKey preferences[] = {
    {"PREF_BUSY_CURSOR", &VN_busyCursor},
    {"PREF_CLASSICAL_SCALING", &VN_glbManip.scalingMethod},
    {"PREF_UNIFORM_SCALING", &VN_glbManip.scaleMode},
    {"PREF_MODE", &VN_glbManip.inputKind},
    {"PREF_HIERARCHY_COMPENSATION", &VN_hrchCpst},
    {"PREF_ROTATION", &VN_glbManip.rotateMode},
    {"PREF_TRANSLATION", &VN_glbManip.translateMode},
    {"PREF_MANIPULATION", &VN_glbManip.target},
    {"PREF_MULTI_NODE", &VN_glbManip.multiNode},
    {"PREF_HIERARCHY_MANIPULATION", &VN_glbManip.hierarchyManip},
    {"PREF_CONTINUOUS_ROTATION", &VN_glbManip.continuousRotation},
    {"PREF_MODELLING_RELATION", &VN_glbManip.modellingRelation},
    {"PREF_IMAGE_LOCK", &VN_glbAnim.wholeFramesOnly},
    {"PREF_HIGHLIGHT_KEY", &VN_glbAnim.highlightKey},
    {"PREF_CONFIRM_KEYEDIT", &VN_glbAnim.confirmKeyEdit},
    {"PREF_RIGHT_HANDED_SURFACE", &VN_rightHand},
    {"PREF_ZOOM_ON_CURSOR", &VN_zoomONCursor},
    {"SAVE_MAT_TXT_NOT_SEPARATELY", &saveTogether},
    {"SAVE_NOT_RM_OLD_VERSIONS", &keepVersions},
    {"PREF_FCV_INTERP_TYPE", &VN_glbAnim.fcvInterp},
    {"PREF_DOPE_SNAP_KEYS", &VN_glbAnim.dopeSnapKeys},
    {"PREF_AUTO_CLUSTER_CTR", &VN_glbManip.autoClusterCtr},
    {"PREF_INVKIN_AUTO_CNS", &VN_glbAnim.ikCnsType},
    {"PREF_SHOW_DIRECTION_CONSTRAINT", &VN_shwDircns},
    {"PREF_SHOW_CRITICAL_ZONE", &VN_shwCZone},
};

// Changes the setting, and everything that depends on it.
static void applyPreference(int32_t *setting, int value)
{
    // Settings are told apart by their address, so the reader needs no separate case for each
    // keyword. The steps before the assignment compare with the old value, and those after it may
    // correct the new one.
    VN_Manipulation &manip = VN_glbManip;
    if (setting == &manip.scalingMethod) {
        // Every number other than 0 counts as 1, so that a file with 2 doesn't look like a change
        // when the method is already 1.
        value = value != 0;
        if (!VN_standaloneRenderer && value != manip.scalingMethod)
            manip.scalingChanged = 1;
    }
    *setting = value;
    // Comes after the assignment, so that the new target is already in place when it is shown.
    if (setting == &manip.target)
        vn_showTarget();

    // Files don't contain the reference object, and texture mode was once saved as that of objects.
    constexpr int OF_TEXTURE = 5;
    // Worked out for every setting, but used only for rotation and translation; elsewhere the same
    // numbers are ordinary values and stay.
    const bool isLost = value == VN_MANIP_REF || value == OF_TEXTURE;
    if (setting == &manip.rotateMode && isLost) {
        manip.rotateMode = VN_MANIP_ADD;
    } else if (setting == &manip.translateMode) {
        // The replacement has to come before the input kind is chosen: a lost mode becomes
        // VN_MANIP_DRG and so also gets VN_INPUT_DRAG. Any other mode gets VN_INPUT_MOUSE,
        // whatever PREF_MODE said earlier in the section.
        if (isLost)
            manip.translateMode = VN_MANIP_DRG;
        // Dragging has its own kind of input.
        manip.inputKind = manip.translateMode == VN_MANIP_DRG ? VN_INPUT_DRAG : VN_INPUT_MOUSE;
    }
}

bool vn_setupScalesOtherwise(const char *path)
{
    // The file is closed on every way out; for a file that couldn't be opened, unique_ptr doesn't
    // call fclose.
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path), fclose);
    // Without the file, the keyword or a word after it, the answer is false, the same as for equal
    // methods. Both sides are reduced to yes or no before they are compared: a file with 1 differs
    // from a scene with VN_SCALING_DEFAULT, and so does a file with 2.
    return file && VN_fileTokenReach(file.get(), "PREF_CLASSICAL_SCALING", ';') &&
           VN_fileTokenRead(file.get()) &&
           (atoi(VN_dbInToken) != 0) != (VN_glbManip.scalingMethod != VN_SCALING_DEFAULT);
}

void vn_preferencesRead(FILE *file)
{
    // Unlike the other preferences, these two don't keep their present value when the file lacks
    // them: they become 0.
    saveTogether = keepVersions = 0;
    while (vn_inToken(file)) {
        const NumberKey *key = currentKey(preferences);
        if (!key) {
            // Both options are handed over together, once the word that ends the section shows
            // that no more keys follow. Until then they are only in the two static variables.
            VN_elemdictSetSaveOptions(saveTogether, keepVersions);
            return;
        }
        if (vn_inSvalueNa(file))
            applyPreference(key->field, vn_svalue);
    }
}

void vn_preferencesWrite(FILE *file)
{
    int together = 0, keep = 0;
    // The table points to the static copies, so these must be filled before the loop writes them;
    // otherwise the file would get what the last read or write left there.
    VN_elemdictGetSaveOptions(&together, &keep);
    saveTogether = together;
    keepVersions = keep;

    vn_writeKeyword(file, "PREFERENCE");
    VN_setIndent(/*change=*/1);
    for (const NumberKey &preference : preferences)
        vn_outNumber(file, preference.word, *preference.field);
    VN_setIndent(/*change=*/-1);
}

// ---- Autosave ----

void vn_autosaveRead(FILE *file)
{
    while (vn_inToken(file)) {
        const bool isActiveKey = vn_isToken("AUTO_SAVE_ACTIVE");
        if (!isActiveKey && !vn_isToken("AUTO_SAVE_PERIOD"))
            return;

        // Either key restarts the autosave clock and sets the period back to 60 seconds. A period
        // therefore lasts only if no AUTO_SAVE_ACTIVE follows it, and vn_autosaveWrite puts the
        // period last.
        VN_autosavetime = time(nullptr);
        VN_autosaveperiode = 60;
        if (isActiveKey) {
            vn_inToken(file);
            // Only the exact word ACTIVE turns autosave on. INACTIVE turns it off silently, and
            // any other word turns it off with two messages.
            VN_backupActive = vn_isToken("ACTIVE");
            if (!VN_backupActive && !vn_isToken("INACTIVE")) {
                VN_statusDisplayMessage(vn_token, VN_SEVERITY_ERROR);
                VN_statusDisplayMessage("AutoSave : invalid token. AutoSave Deactivated.", VN_SEVERITY_ERROR);
            }
        } else {
            // The file has minutes and the variable has seconds: 15 becomes 900. A value that
            // stays at 0 fails the range check, so the 60 seconds set above remain and the user is
            // told.
            int32_t minutes = 0;
            vn_inIvalue(file, &minutes);
            if (minutes >= 1 && minutes <= 32767)
                VN_autosaveperiode = minutes * 60;
            else
                VN_statusDisplayMessage("AutoSave: no valid period, so it is 1 minute.", VN_SEVERITY_ERROR);
        }
    }
}

// Seconds are rounded down to whole minutes, with 1 as the least: 90 seconds are written as 1, and
// so are 30, which would otherwise give 0. Autosave counts as active only if the variable is
// exactly 1.
void vn_autosaveWrite(FILE *file)
{
    vn_writeKeyword(file, "PREFERENCE_AUTO_SAVE");
    VN_setIndent(/*change=*/1);
    vn_writeKeyword(file, "AUTO_SAVE_ACTIVE");
    fputs(VN_backupActive == 1 ? "ACTIVE " : "INACTIVE ", file);
    // The reader ignores periods below a minute.
    vn_outNumber(file, "AUTO_SAVE_PERIOD", std::max(VN_autosaveperiode / 60, 1));
    VN_setIndent(/*change=*/-1);
}

// ---- Increments ----

static const char *const increments[] = {"PREF_SCALING_INCREMENT", "PREF_ROTATION_INCREMENT",
                                         "PREF_TRANSLATION_INCREMENT"};

// The position of the keyword in the list is the row of VN_glbIncrem, so both must keep the order
// scaling, rotation, translation. Each keyword is followed by the four step sizes of its row; a
// search that runs to the end of the list means that the section is over.
void vn_incrementsRead(FILE *file)
{
    while (vn_inToken(file)) {
        size_t row = 0;
        while (row < std::size(increments) && !vn_isToken(increments[row]))
            ++row;
        if (row == std::size(increments))
            return;
        for (float &value : VN_glbIncrem[row])
            vn_inFvalue(file, &value);
    }
}

void vn_incrementsWrite(FILE *file)
{
    vn_writeKeyword(file, "PREFERENCE_INCREMENTATION");
    VN_setIndent(/*change=*/1);
    // Goes through the rows by the size of the keyword list, so each row of VN_glbIncrem that is
    // written needs its keyword there.
    for (size_t row = 0; row < std::size(increments); ++row) {
        vn_writeKeyword(file, increments[row]);
        VN_setIndent(/*change=*/1);
        fputs(VN_indentString, file);
        for (float value : VN_glbIncrem[row])
            vn_writeFloat(file, value);
        VN_setIndent(/*change=*/-1);
    }
    VN_setIndent(/*change=*/-1);
}

// ---- Duplication and schematic ----

static const NumberKey duplicationKeys[] = {
    {"DUP_MATERIAL_DUP", &VN_glbDuplic.materialDup},   {"DUP_MATERIAL_SHR", &VN_glbDuplic.materialShr},
    {"DUP_MATERIAL_ANIM", &VN_glbDuplic.materialAnim}, {"DUP_TXT2DLCL_DUP", &VN_glbDuplic.txt2dLclDup},
    {"DUP_TXT2DLCL_SHR", &VN_glbDuplic.txt2dLclShr},   {"DUP_TXT2DLCL_ANIM", &VN_glbDuplic.txt2dLclAnim},
    {"DUP_TXT3DLCL_DUP", &VN_glbDuplic.txt3dLclDup},   {"DUP_TXT3DLCL_SHR", &VN_glbDuplic.txt3dLclShr},
    {"DUP_TXT3DLCL_ANIM", &VN_glbDuplic.txt3dLclAnim}, {"DUP_TXT2DGLB_DUP", &VN_glbDuplic.txt2dGlbDup},
    {"DUP_TXT2DGLB_SHR", &VN_glbDuplic.txt2dGlbShr},   {"DUP_TXT2DGLB_ANIM", &VN_glbDuplic.txt2dGlbAnim},
    {"DUP_TXT3DGLB_DUP", &VN_glbDuplic.txt3dGlbDup},   {"DUP_TXT3DGLB_SHR", &VN_glbDuplic.txt3dGlbShr},
    {"DUP_TXT3DGLB_ANIM", &VN_glbDuplic.txt3dGlbAnim}, {"DUP_LATTICE_DUP", &VN_glbDuplic.latticeDup},
    {"DUP_LATTICE_ANIM", &VN_glbDuplic.latticeAnim},   {"DUP_KLUSTER_DUP", &VN_glbDuplic.klusterDup},
    {"DUP_KLUSTER_ANIM", &VN_glbDuplic.klusterAnim},   {"DUP_USERDATA_DUP", &VN_glbDuplic.userDataDup},
    {"DUP_TRANSFO_ANIM", &VN_glbDuplic.transfoAnim},   {"DUP_SHAPE_ANIM", &VN_glbDuplic.shapeAnim},
    {"DUP_DEFORM_ANIM", &VN_glbDuplic.deformAnim},     {"DUP_CONNECTION_TO", &VN_glbDuplic.connectionTo},
    {"DUP_CREATE_NULL", &VN_glbDuplic.createNull},     {"DUP_GEOMETRY_CURR", &VN_glbDuplic.copyDeformed},
    {"DUP_POLY_MERGE", &VN_glbDuplic.keepsJoined},
};

void vn_duplicationRead(FILE *file)
{
    readNumbers(file, duplicationKeys);
}

// The last key is found by the address of its variable and is written with a plain fprintf,
// without vn_writeKeyword: with the default value this gives "DUP_POLY_MERGE 1 " right after the
// value of DUP_GEOMETRY_CURR.
void vn_duplicationWrite(FILE *file)
{
    vn_writeKeyword(file, "DUPLICATE_SETUP");
    VN_setIndent(/*change=*/1);
    for (const NumberKey &key : duplicationKeys) {
        // The last two are on one line.
        if (key.field == &VN_glbDuplic.keepsJoined)
            fprintf(file, "%s %d ", key.word, *key.field);
        else
            vn_outNumber(file, key.word, *key.field);
    }
    VN_setIndent(/*change=*/-1);
}

// These entries are also saved for each scene by forEachOfScene, so a new one takes a slot there
// as well as a line in the file.
static const NumberKey schematicKeys[] = {
    {"SCHEM_ORGANIZATION_TYPE", &VN_glbSchem.growsRight}, {"SCHEM_REPARTITION_TYPE", &VN_glbSchem.wrapsRows},
    {"SCHEM_SORT_TYPE", &VN_glbSchem.sortType},           {"SCHEM_REL_DISPLAY", &VN_glbSchem.relDisplay},
    {"SCHEM_USE_DEF_COLORS", &VN_glbSchem.useDefColours}, {"SCHEM_AUTO_SCROLL", &VN_glbSchem.autoScroll},
    {"SCHEM_PARALLEL_LINKS", &VN_glbSchem.parallelLinks}, {"SCHEM_UPDATE", &VN_glbSchem.update},
    {"SCHEM_PREFIX_OPTION", &VN_glbSchem.prefixOption},   {"SCHEM_AUTO_CLEAN", &VN_glbSchem.autoClean},
    {"SCHEM_RECUP_EMPTIES", &VN_glbSchem.recoverEmpties},
};

void vn_schematicRead(FILE *file)
{
    readNumbers(file, schematicKeys);
}

void vn_schematicWrite(FILE *file)
{
    writeNumbers(file, "SCHEMATIC", schematicKeys);
}

// ---- Shading of the views ----

// Whether models are simplified while they are edited. This isn't supported, but the value is kept for the file.
static int32_t optimiseEditing;

// Blending and tiling aren't listed, since the file has words for them instead of numbers. For
// that reason the reader, the writer and forEachOfScene each name these two separately.
static const NumberKey shadeKeys[] = {
    {"LOD", &VN_GPROPS.patch_lod},
    {"TXT_DPY_GLOBAL", &VN_GPROPS.glbTextures},
    {"TXT_DPY_LOCAL", &VN_GPROPS.lclTextures},
    {"TXT_DPY_PREC", &VN_GPROPS.lclOverGlobal},
    {"TXT_DPY_LOCAL_MODE", &VN_GPROPS.lclCurrentOnly},
    {"OPTIMISE_EDITING", &optimiseEditing},
};

void vn_shadeSetupRead(FILE *file)
{
    while (vn_inToken(file)) {
        if (vn_isToken("BLENDING")) {
            vn_inToken(file);
            // The two words are tested in opposite ways: anything but NONE turns blending on,
            // while only GRID turns tiling on. An unknown word thus gives blending, but no tiling.
            VN_GPROPS.blending = !vn_isToken("NONE");
        } else if (vn_isToken("REPEAT")) {
            vn_inToken(file);
            VN_GPROPS.tiling = vn_isToken("GRID");
        } else if (const NumberKey *key = currentKey(shadeKeys)) {
            vn_inIvalue(file, key->field);
        } else {
            return;
        }
    }
}

void vn_shadeSetupWrite(FILE *file)
{
    vn_writeKeyword(file, "SHADE_SETUP_GLB");
    VN_setIndent(/*change=*/1);
    vn_writeKeyword(file, "BLENDING");
    // Only on or off survives in the file: any blending value other than 0 is written as ALPHA and
    // read back as 1.
    fputs(VN_GPROPS.blending ? "ALPHA " : "NONE ", file);
    vn_writeKeyword(file, "REPEAT");
    fputs(VN_GPROPS.tiling ? "GRID " : "NONE ", file);
    for (const NumberKey &key : shadeKeys)
        vn_outNumber(file, key.word, *key.field);
    VN_setIndent(/*change=*/-1);
}

// ---- Settings that belong to one scene ----

template <class Visit>
static void forEachOfScene(Visit visit)
{
    // The order of these loops fixes the slots, and VN_scenePreferencesGet and
    // VN_scenePreferencesSet rely on the same one. The preferences take slots 0 to 24, the
    // schematic 25 to 35, the shading 36 to 41 and the single fields 42 to 45.
    for (const NumberKey &preference : preferences)
        visit(*preference.field);
    for (const NumberKey &key : schematicKeys)
        visit(*key.field);
    for (const NumberKey &key : shadeKeys)
        visit(*key.field);
    // The save options among the preferences are only working copies for a section, so the
    // variables vn_saveOptNoMatTxt and vn_saveOptNoOldVer are visited as well.
    for (int32_t *field : {&VN_GPROPS.blending, &VN_GPROPS.tiling, &vn_saveOptNoMatTxt, &vn_saveOptNoOldVer})
        visit(*field);
}
// The 4 stands for the fields listed singly in the last loop and must grow with that list. At
// present 25 + 11 + 6 + 4 = 46 of the 64 slots are used; without this check, further entries could
// run past the end of the array unnoticed.
static_assert(std::size(preferences) + std::size(schematicKeys) + std::size(shadeKeys) + 4 <=
              std::size(VN_ScenePreferences().values));

VN_ScenePreferences VN_scenePreferencesGet()
{
    // Slots that no setting uses are 0, so two copies of equal settings are equal throughout.
    VN_ScenePreferences kept = {};
    // The pointer lives in the lambda and moves on with each call. This works because
    // forEachOfScene uses one and the same visitor in all its loops; a fresh copy for each loop
    // would start again at slot 0.
    forEachOfScene([next = kept.values](int32_t field) mutable { *next++ = field; });
    return kept;
}

// Assigns the values directly, without applyPreference: they were taken from the variables by
// VN_scenePreferencesGet and need no correction. So scalingChanged isn't set, and vn_showTarget
// isn't called.
void VN_scenePreferencesSet(const VN_ScenePreferences &preferences)
{
    forEachOfScene([next = preferences.values](int32_t &field) mutable { field = *next++; });
}

// ---- Switches of what renders and previews include ----

struct SwitchKey {
    const char *kind; // the word after "GLG_" or "PRW_"
    // Pointers to members, so that one table serves any VN_RenControl that a caller passes.
    int16_t VN_RenControl::*global;
    int16_t VN_RenSwitches::*preview;
};

static const SwitchKey switches[] = {
    {"MATERIAL", &VN_RenControl::dotxt, &VN_RenSwitches::dotxt},
    {"2D_TXT", &VN_RenControl::do2dtxt, &VN_RenSwitches::do2dtxt},
    {"3D_TXT", &VN_RenControl::do3dtxt, &VN_RenSwitches::do3dtxt},
    {"REFLECT", &VN_RenControl::doreflct, &VN_RenSwitches::doreflct},
    {"REFRACT", &VN_RenControl::dorefrct, &VN_RenSwitches::dorefrct},
    {"SHADOW", &VN_RenControl::doshadow, &VN_RenSwitches::doshadow},
};

// Based on bool, so the names convert to the parameter "preview": GLOBAL is false and PREVIEW is
// true.
enum SwitchSet : bool { GLOBAL, PREVIEW }; // the last parameter of these functions

static int16_t *switchOf(VN_RenControl *control, const SwitchKey &key, bool preview)
{
    // The arrow and the dot bind more tightly than ".*", so the member is looked up in
    // control->prv for previews and in the control itself otherwise.
    return preview ? &(control->prv.*key.preview) : &(control->*key.global);
}

static void readSwitches(FILE *file, VN_RenControl *control, bool preview)
{
    while (vn_inToken(file)) {
        const SwitchKey *match = nullptr;
        // The first four characters must be the prefix of the wanted set, and the rest must be the
        // kind: GLG_SHADOW matches SHADOW for the global set but ends a preview section. The
        // prefix is compared first, so that vn_token + 4 is only read in words that are long
        // enough.
        for (const SwitchKey &key : switches)
            if (!strncmp(vn_token, preview ? "PRW_" : "GLG_", 4) && !strcmp(vn_token + 4, key.kind))
                match = &key;
        if (!match)
            return;

        // Only YES and NO change the switch. Another word is reported and used up as the value,
        // the switch stays as it was, and reading goes on with the next key.
        vn_inToken(file);
        if (vn_isToken("YES") || vn_isToken("NO"))
            *switchOf(control, *match, preview) = vn_isToken("YES");
        else
            vn_printMessage(VN_SEVERITY_ERROR, "renderGlobalsAsciiRead: error, token '%s'.", vn_token);
    }
}

static void writeSwitches(FILE *file, const VN_RenControl *control, bool preview)
{
    for (const SwitchKey &key : switches) {
        const int16_t isOn = preview ? control->prv.*key.preview : control->*key.global;
        fprintf(file, "%s%s%s %s ", VN_indentString, preview ? "PRW_" : "GLG_", key.kind,
                isOn ? "YES" : "NO");
    }
}

void vn_globalSwitchesRead(FILE *file, VN_RenControl *control)
{
    readSwitches(file, control, GLOBAL);
}

void vn_globalSwitchesWrite(FILE *file, const VN_RenControl *control)
{
    fputs("\n\nGLOBAL_SWITCHES ", file);
    writeSwitches(file, control, GLOBAL);
}

// The section starts with width and height without keywords, as in "PREVIEW 320 240 PRW_GLOBALS
// PRW_SHADOW YES". A size that can't be read keeps its old value.
void vn_previewRead(FILE *file, VN_RenControl *control)
{
    for (int16_t *size : {&control->prv.xres, &control->prv.yres})
        if (vn_inSvalueNa(file))
            *size = static_cast<int16_t>(vn_svalue);

    // The switches are optional. If another word comes here, it remains the current token and is
    // taken for the next section.
    vn_inToken(file);
    if (vn_isToken("PRW_GLOBALS"))
        readSwitches(file, control, PREVIEW);
}

void vn_previewWrite(FILE *file, const VN_RenControl *control)
{
    vn_writeKeyword(file, "PREVIEW");
    VN_setIndent(/*change=*/1);
    fprintf(file, "%s%d %d ", VN_indentString, control->prv.xres, control->prv.yres);
    vn_writeKeyword(file, "PRW_GLOBALS");
    VN_setIndent(/*change=*/1);
    writeSwitches(file, control, PREVIEW);
    // Takes back both steps of the indent at once, that of the section and that of the switches.
    VN_setIndent(/*change=*/-2);
}
