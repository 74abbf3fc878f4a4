// The dialog that makes and edits lights. It edits a copy, so Cancel doesn't change the scene.

#include <stdlib.h>

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/light.h"
#include "core/matter/light/kinds.h"
#include "core/matter/light/settings.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/settings_list.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/graflist/selected_last.h"
#include "core/model/history.h"
#include "core/model/scene_valid.h"
#include "core/system/colour_models.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/create_light.h"
#include "editor/anim/key_view.h"
#include "editor/matter/editors/element_dialog.h"
#include "editor/matter/light.h"
#include "editor/matter/udf.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/follower.h"
#include "editor/ui/dialog/record_dialog.h"

namespace
{
using enum dialogs::create_light::Item;
constexpr vn_ColourFields colourFields = {
    {RED_LABEL, GREEN_LABEL, BLUE_LABEL}, {RED, GREEN, BLUE}, COLOUR_MODEL, SWATCH};
constexpr float DEGREE = 0.0174532925f; // in radians

using Fields = std::vector<vn_RecordField>;
} // namespace

static int32_t colourModel = VN_COLOUR_RGB; // kept for the next time

// Lets other code show colours in the model the user chose last in this dialog.
int VN_lightGetColMode()
{
    return colourModel;
}

// The fields hold addresses inside the light, so it must outlive them. Buttons that share an
// address form a group: INCLUDE and EXCLUDE write 1 and 0 to the same setting.
static Fields fieldsOf(light *lig)
{
    return {{INFINITE, &lig->type, VN_CHOICE, VN_LIGHT_INFINITE},
            {POINT, &lig->type, VN_CHOICE, VN_LIGHT_POINT},
            {SPOT, &lig->type, VN_CHOICE, VN_LIGHT_SPOT},
            {SUN, &lig->type, VN_CHOICE, VN_LIGHT_SUN},
            {SELECTIVE, &lig->selective},
            {INCLUDE, &lig->include, VN_CHOICE, 1},
            {EXCLUDE, &lig->include, VN_CHOICE, 0},
            {FALLOFF_START, &lig->start},
            {FALLOFF_END, &lig->end},
            {CONE, &lig->cone, VN_VALUE, 0, DEGREE},
            {SPREAD, &lig->spread, VN_VALUE, 0, DEGREE},
            {AREA, &lig->area},
            {RECTANGLE, &lig->areaType, VN_CHOICE, VN_AREA_RECTANGLE},
            {SPHERE, &lig->areaType, VN_CHOICE, VN_AREA_SPHERE},
            {DISC, &lig->areaType, VN_CHOICE, VN_AREA_DISK},
            {SAMPLES_U, &lig->areaSamplesU},
            {SAMPLES_V, &lig->areaSamplesV},
            {RELATIVE, &lig->areaRelative},
            {NO_SHADOW, &lig->shadowType, VN_CHOICE, VN_SHADOW_NONE},
            {RAY_TRACED, &lig->shadowType, VN_CHOICE, VN_SHADOW_TRACED},
            {SHADOW_MAP, &lig->shadowType, VN_CHOICE, VN_SHADOW_MAP},
            {FILTERED_MAP, &lig->shadowType, VN_CHOICE, VN_SHADOW_FILTERED_MAP},
            {UMBRA, &lig->umbra},
            {PENUMBRA, &lig->penumbra},
            {RESOLUTION, &lig->mapResolution},
            {FILTER_SIZE, &lig->filterSize},
            {FILTER_STEP, &lig->filterStep}};
}

// ---- Settings that depend on the type of light

static void greyRange(__VN_Dialog *dialog, int first, int last, bool isGreyed)
{
    // The last item is included, so items of a group must be numbered in a row.
    for (int item = first; item <= last; ++item)
        VN_setStateGhost(dialog, item, isGreyed);
}

static void grey(__VN_Dialog *dialog, const light &lig, bool isNew)
{
    // Later conditions build on earlier ones. A spot with an area and a filtered map has all of
    // them true; a point light with a traced shadow has just a place and a shadow, so cone, map
    // and filter settings are greyed.
    const bool isSpot = lig.type == VN_LIGHT_SPOT, hasPlace = vn_lightHasPosition(&lig),
               isArea = hasPlace && lig.area, hasShadow = lig.shadowType != VN_SHADOW_NONE,
               isFiltered = lig.shadowType == VN_SHADOW_FILTERED_MAP,
               hasMap = isFiltered || lig.shadowType == VN_SHADOW_MAP;
    // Each row is a range of items and the condition for using it, which is inverted when greying.
    // The type can be chosen for a new light only, the prefix for an existing one only.
    const struct {
        int first, last;
        bool isUsable;
    } groups[] = {{PREFIX, PREFIX, !isNew},
                  {INFINITE, SUN, isNew},
                  {SUN_POSITION, SUN_POSITION, lig.type == VN_LIGHT_SUN},
                  {INCLUDE, EXCLUDE, lig.selective != 0},
                  {FALLOFF_LABEL, FALLOFF_END, hasPlace},
                  {CONE_LABEL, SPREAD_SLIDER, isSpot},
                  {AREA, AREA, hasPlace},
                  {AREA_LABEL, LAST_OF_SAMPLES, isArea},
                  {RELATIVE, RELATIVE_LABEL, isArea && isSpot},
                  {SHADOW_MAP, FILTERED_MAP, isSpot},
                  {UMBRA_LABEL, UMBRA_SLIDER, hasShadow},
                  {PENUMBRA_LABEL, PENUMBRA_SLIDER, isFiltered},
                  {RESOLUTION_LABEL, RESOLUTION, hasMap},
                  {FILTER_LABEL, FILTER_STEP, isFiltered}};
    for (const auto &[first, last, isUsable] : groups)
        greyRange(dialog, first, last, !isUsable);
}

// Corrects settings that depend on the chosen or typed ones.
static void validate(light *lig)
{
    // Shadow maps are for spots. If a new spot with a filtered map is turned into a point light,
    // its shadow becomes ray traced. This comes first, so the checks below see the final shadow
    // type.
    const bool isMapped = lig->shadowType == VN_SHADOW_MAP || lig->shadowType == VN_SHADOW_FILTERED_MAP;
    if (isMapped && lig->type != VN_LIGHT_SPOT)
        lig->shadowType = VN_SHADOW_TRACED;
    // Existing sun data is kept, so switching to another type and back doesn't reset the place and
    // time.
    if (lig->type == VN_LIGHT_SUN && !lig->sun)
        vn_initSunDefault(lig);
    VN_lightValidateAreaLight(lig); // sets a shape if there is none
    VN_validLightMapRes(lig, lig->mapResolution);
    VN_validLightFilterStep(lig, lig->filterStep);
    // Typed numbers are raised to the least allowed: a filter size of -3 becomes 0, and 0 samples
    // become 1.
    lig->filterSize = std::max(lig->filterSize, 0);
    lig->areaSamplesU = std::max(lig->areaSamplesU, 1);
    lig->areaSamplesV = std::max(lig->areaSamplesV, 1);
}

static std::string newName(int kind)
{
    return VN_elemdictGetNewName(vn_currentDict(), chapters::lights, vn_lightKind(kind).name);
}

// The light's own element, also if it has an interest
static __VN_Elem *ownElement(light *lig)
{
    // The element found for a light can be that of its interest, so the index is converted to that
    // of the light itself. Returns null if the light has no element yet, as while a new one is
    // being edited.
    const __VN_Elem *elem = vn_elementOf(lig);
    return elem ? VN_elemdictGetElem(vn_currentDict(), chapters::lights, VN_edGetLigFromLigInt(elem->index))
                : nullptr;
}

// Names the interest of a light after the light.
static void nameInterest(light *lig)
{
    const __VN_Elem *elem = ownElement(lig);
    __VN_Elem *interest = vn_elementOf(lig);
    // If both elements are the same, the light has no interest to name.
    if (!elem || interest == elem)
        return;
    // The former name goes into the history before it is replaced. The interest keeps its own
    // prefix: a light named "lamp" gets an interest named "lamp_int".
    vn_elementSaveHistoryName(interest, chapters::lights);
    VN_elemdictChangeName(vn_currentDict(), chapters::lights, interest, interest->listNode->prefix,
                          (std::string(elem->listNode->name) + "_int").c_str());
}

// ---- The dialog

static int showColour(__VN_Dialog *dialog)
{
    // Called when a colour field changes. It reads the fields and not the light, because the typed
    // numbers are not stored until store() runs.
    vn_swatchDraw(dialog, SWATCH, vn_colourFieldsGet(dialog, colourFields, colourModel));
    return 1;
}

namespace
{
// Edits `work`, which the caller provides and disposes of. For an existing light apply() carries
// the result over to `edited`; for a new one the caller puts `work` itself in the scene after
// run() returns true.
class LightDialog
{
  public:
    LightDialog(__VN_Dialog *dialog, light *edited, light *work);
    LightDialog(const LightDialog &) = delete;

    bool run(); // true: accepted

  private:
    void show();
    void store();
    void showShader();
    void handle(int item);
    bool apply(); // false: refused, and the dialog stays open

    __VN_Dialog *dialog;
    vn_DialogFollower follower;
    light *edited; // null: a new light
    light *work;
    // Points into `work`, so the dialog must keep the same copy throughout.
    const Fields fields;
    VN_UdfUiControls shader = {};
    // Compared with the name field to tell whether the user has typed a name of their own.
    std::string proposed; // proposed name of a new light
};
} // namespace

LightDialog::LightDialog(__VN_Dialog *shown, light *lig, light *copy)
    : dialog(shown), follower(shown, showColour), edited(lig), work(copy), fields(fieldsOf(copy))
{
    VN_setTitle(dialog, edited ? "Edit Light" : "Create Light");
    follower.showAnimation(edited, VN_SOURCE_LIGHT);

    const __VN_Elem *elem = edited ? ownElement(edited) : nullptr;
    if (!edited)
        proposed = newName(work->type);
    // A new light has no element, so its prefix is empty and the proposed name is shown.
    const VN_DbListNode *names = elem ? elem->listNode : nullptr;
    VN_setTexed(dialog, PREFIX, names && names->prefix ? names->prefix : "");
    VN_setTexed(dialog, NAME, names && names->name ? names->name : proposed.c_str());
    // Keys need a light in the scene. Hiding the button for a new light is what lets run() use
    // `edited` without a test.
    VN_scrollSetVisible(dialog, KEY, edited != nullptr);
    VN_scrollSetVisible(dialog, AREA_NOTE, VN_defaultControl.output != VN_RENDER_TRACER);

    show();
    // The colour fields are followed after show() has filled them.
    for (const int item : colourFields.values)
        follower.follow(item);
}

void LightDialog::show()
{
    vn_recordShow(dialog, fields);
    vn_colourFieldsShowLabels(dialog, colourFields, colourModel);
    vn_colourFieldsSet(dialog, colourFields, colourModel, work->colour);
    grey(dialog, *work, !edited);
    showShader();
}

void LightDialog::showShader()
{
    // The element belongs to the shader the edited light has now, while choices in the dialog go
    // to the slot of the copy.
    __VN_Elem *elem = edited && edited->shader ? vn_elementOf(edited->shader) : nullptr;
    shader = {SHADER, SHADER_NAME,   SELECT_SHADER,           EDIT_SHADER,
              -1,     &work->shader, &chapters::lightShaders, elem};
    VN_udfUiHandleAction(dialog, &shader, /*count=*/1, /*item=*/-1);
}

void LightDialog::store()
{
    vn_recordStore(dialog, fields);
    vn_colourFieldsTake(dialog, colourFields, colourModel, &work->colour);
    // Comes last, as it corrects the values just read from the dialog.
    validate(work);
}

static void copySun(const light *from, light *to)
{
    // Looks at the type of the target, so the settings must have been copied before.
    if (to->type != VN_LIGHT_SUN || !from->sun)
        return;
    if (!to->sun)
        vn_initSunDefault(to);
    // The location is a string, so it is set through VN_strSet() instead of copying the pointer,
    // which would leave two lights sharing it. The last call then brings the sun's direction in
    // line with the new place and time.
    VN_strSet(&to->sun->location, from->sun->location);
    to->sun->latitude = from->sun->latitude;
    to->sun->longitude = from->sun->longitude;
    to->sun->time = from->sun->time;
    VN_lightSunValidateDateTime(to);
}

bool LightDialog::apply()
{
    __VN_Elem *elem = edited ? ownElement(edited) : nullptr;
    // Copied as a string, since the renaming below can replace the text in the list node.
    const std::string former = elem ? elem->listNode->name : "";
    // Names come first because they can be refused, and the light's settings must not have changed
    // by then.
    if (!vn_renameElement(dialog, NAME, elem, VN_CHAP_LIGHTS, vn_typedText(dialog, PREFIX).c_str()))
        return false;
    // The interest is renamed only if the light's name really changed.
    if (elem && elem->listNode->name != former)
        nameInterest(edited);
    if (!VN_udfUiChangeName(dialog, &shader, 1)) {
        showShader();
        return false;
    }
    store();
    // There is nothing to copy to yet: VN_createLightDialog() puts the accepted copy in the scene.
    if (!edited)
        return true;

    // The general settings, the sun and the shader are carried over in separate steps. The
    // settings go first, as copySun() depends on the type.
    vn_copySettings(vn_lightSettings, *work, *edited);
    copySun(work, edited);
    vn_udfHandOver(edited, chapters::lights, &edited->shader, &work->shader);
    VN_lightValidateSelective(edited);
    // Spheres and discs have one radius, so the second scale follows the first: 2 and 3 become 2
    // and 2. This precedes the check of the area.
    if (edited->areaType == VN_AREA_SPHERE || edited->areaType == VN_AREA_DISK)
        edited->areaScaling.y = edited->areaScaling.x;
    VN_lightValidateAreaType(edited);
    edited->dirty = 1;
    vn_checkScene();
    return true;
}

void LightDialog::handle(int item)
{
    if (VN_udfUiHandleAction(dialog, &shader, 1, item))
        return;
    // Remembered before the click, which can change the type in the copy.
    const int16_t former = work->type;
    if (vn_recordClick(dialog, fields, item)) {
        store();
        // A new type brings a new proposed name, but only while the field still holds the former
        // proposal. A name typed by the user stays.
        if (work->type != former && vn_typedText(dialog, NAME) == proposed) {
            proposed = newName(work->type);
            VN_setTexed(dialog, NAME, proposed.c_str());
        }
        // Everything is shown again, because validate() may have corrected other settings and the
        // type decides which ones are greyed.
        show();
    } else if (item == COLOUR_MODEL) {
        vn_colourFieldsNext(dialog, colourFields, &colourModel);
    } else if (item == PALETTE) {
        vn_colourFieldsPick(dialog, colourFields, colourModel);
    } else if (item == SUN_POSITION) {
        // Works on the copy; copySun() brings the result to an existing light in apply().
        VN_displaySunPositionDialog(work, /*canChangeLocation=*/1);
    }
}

bool LightDialog::run()
{
    VN_dialogDraw(dialog);
    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        if (item == CANCEL)
            return false;
        // If apply() refuses, none of the branches below takes OK or KEY, so the loop waits for
        // the next event.
        if (item == OK && apply())
            return true;
        // The key records the light in the scene, so the settings are applied first. The shader
        // controls are renewed because the shader was handed over.
        if (item == KEY && apply()) {
            VN_savekeyLightMatter(edited);
            showShader();
        } else if (item > 0 && item != OK && item != KEY) {
            handle(item);
        }
    }
}

// ---- Edit a light, and make a new one

// Returns true if accepted.
static bool run(light *edited, light *work, std::string *name = nullptr)
{
    const vn_UseRgbMode inRgb;
    // A null copy counts as not accepted, so callers needn't test it before calling.
    __VN_Dialog *dialog = work ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return false;
    const bool isAccepted = LightDialog(dialog, edited, work).run();
    // Read before the dialog closes, as the field goes with it.
    if (name)
        *name = vn_typedText(dialog, NAME);
    VN_dialogClose(dialog);
    return isAccepted;
}

// Places a new light by the defaults for its type. Spots look at the origin.
static void placeNew(light *lig)
{
    lig->interest = {0, 0, 0};
    lig->position = vn_lightKind(lig->type).position;
    // The position is set before this, so that for a sun the place and time have the last word.
    if (lig->type == VN_LIGHT_SUN)
        VN_lightSunValidateDateTime(lig); // also sets the direction of the sun
    VN_lightValidateAreaType(lig);
}

void VN_createLightDialog()
{
    light *made = VN_lightCopy(&VN_defaultLight);
    std::string name;
    if (!run(/*edited=*/nullptr, made, &name))
        return VN_lightDispose(made);

    placeNew(made);
    // The shader is detached while the light enters the scene, then registered for it and put
    // back.
    __VN_UDF *shader = std::exchange(made->shader, nullptr);
    // Leaves the new light as the only one selected.
    vn_unselectAll();
    VN_graflistAddData(vn_currentGrafList(), made, VN_lightGetGrafType(made), VN_ADD_SELECTED);
    vn_udfReplace(made, chapters::lights, /*former=*/nullptr, shader);
    made->shader = shader;
    // The element exists once the light is in the scene's list. The interest is named second, as
    // its name is made from that of the light.
    vn_edNameElement(ownElement(made), chapters::lights, name.c_str());
    nameInterest(made);
    vn_checkScene();
    if (made->type == VN_LIGHT_SUN)
        vn_printMessage(VN_SEVERITY_STATUS, "Sun position (%.2f, %.2f, %.2f)", double(made->position.x),
                        double(made->position.y), double(made->position.z));
}

void VN_editLightDialog(__VN_GrafNode *node)
{
    const auto isLight = [](const __VN_GrafNode *candidate) {
        return candidate && vn_kindOfNode(candidate->type) == VN_CHAP_LIGHTS;
    };
    // A null node or one that isn't a light falls back to the light selected last, which may also
    // be missing.
    if (!isLight(node))
        node = vn_selectedLast(VN_CHAP_LIGHTS);
    if (!node) {
        displayStatusWarning("A light must be selected.");
        return;
    }
    light *edited = vn_lightOf(node);
    light *work = VN_lightCopy(edited);
    // The copy gets a shader of its own, so changes made in the dialog don't reach the light
    // before they are accepted.
    if (work)
        work->shader = VN_udfCopy(edited->shader);
    run(edited, work);
    VN_lightDispose(work);
}
