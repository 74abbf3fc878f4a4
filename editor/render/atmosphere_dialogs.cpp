// The dialogs for depth fading, layered fog and ambient light. Colour fields are drawn in RGB mode.

#include "editor/render/atmosphere_dialogs.h"

#include <array>
#include <vector>

#include "core/anim/savekey.h"
#include "core/database/chapters.h"
#include "core/database/elementfile/records.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "core/system/colour_models.h"
#include "core/system/event.h"
#include "core/system/vector.h"
#include "dialogs/ambience.h"
#include "dialogs/depth_fading.h"
#include "dialogs/layered_fog.h"
#include "editor/matter/udf.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/refresh.h"

namespace
{
// Describes one dialog to the shared code: the numbers of its items and pointers to the settings
// they edit. The pointers lead into VN_defaultControl and to a colour model that outlives the
// dialog, so a description can be built once and still give the present values.
struct Atmosphere {
    int number, ok, cancel, key, palette; // key 0: can't be animated
    vn_ColourFields fields;
    std::array<float *, 3> colour;
    int *model;
    int16_t *active; // null: always active
    std::vector<vn_NumberField> numbers;
    void (*saveKey)() = nullptr;

    // Collects the colour from three separate floats. The fourth component has no counterpart in
    // the settings and is 0.
    VN_RGBA stored() const { return {*colour[0], *colour[1], *colour[2], 0}; }
    void store(const VN_RGBA &rgb) const
    {
        *colour[0] = rgb.red;
        *colour[1] = rgb.green;
        *colour[2] = rgb.blue;
    }
};

using dialogs::depth_fading::ACTIVE; // the dialog for layered fog has the same item
} // namespace

// Colour models, kept while the dialogs are closed
static int atmosphereModel = VN_COLOUR_RGB, ambienceModel = VN_COLOUR_RGB;

// Tells the model shared by the fading and fog dialogs. Ambient light keeps its own, so a change
// there doesn't show here.
int VN_depGetColMode()
{
    return atmosphereModel;
}

// The items have the same names in all three dialogs; one dialog has no item for keys.
template <class Item>
static Atmosphere atmosphere(const std::array<float *, 3> &colour, int *model, int16_t *active = nullptr,
                             const std::vector<vn_NumberField> &numbers = {}, void (*saveKey)() = nullptr)
{
    int key = 0;
    // Checked at compile time: if the enumeration has no KEY, the line below is dropped instead of
    // failing to compile, and key stays 0.
    if constexpr (requires { Item::KEY; })
        key = Item::KEY;
    return {Item::DIALOG,
            Item::OK,
            Item::CANCEL,
            key,
            Item::PALETTE,
            {{Item::RED_LABEL, Item::GREEN_LABEL, Item::BLUE_LABEL},
             {Item::RED, Item::GREEN, Item::BLUE},
             Item::COLOUR_MODEL,
             Item::SWATCH},
            colour,
            model,
            active,
            numbers,
            saveKey};
}

static const Atmosphere &fading()
{
    // The description is static and built in the first call, so it must hold addresses, not
    // values. Whatever changes the settings later is seen the next time the dialog opens.
    VN_Fade &fade = VN_defaultControl.fade;
    using enum dialogs::depth_fading::Item;
    static const Atmosphere dialog = atmosphere<dialogs::depth_fading::Item>(
        {&fade.fdred, &fade.fdgreen, &fade.fdblue}, &atmosphereModel, &fade.fadactiv,
        {{START, &fade.fdstrt},
         {END, &fade.fdstop},
         {TRANSPARENCY, &fade.fdtransp},
         {REFRACTION, &VN_defaultControl.tracer.mrrefrr, "%1.6f"}},
        VN_depthFadingSaveKey);
    return dialog;
}

static const Atmosphere &layeredFog()
{
    // Uses the same colour model variable as the fading dialog, so a model chosen in one of them
    // also appears in the other.
    VN_Fog &fog = VN_defaultControl.fog;
    using enum dialogs::layered_fog::Item;
    static const Atmosphere dialog = atmosphere<dialogs::layered_fog::Item>(
        {&fog.fored, &fog.fogreen, &fog.foblue}, &atmosphereModel, &fog.fogactiv,
        {{START, &fog.fostrt},
         {END, &fog.fostop},
         {DENSITY, &fog.fodens},
         {BASE, &fog.fobase},
         {THICKNESS, &fog.fothick}},
        VN_layerFogSaveKey);
    return dialog;
}

static const Atmosphere &ambience()
{
    // Passes no switch, no numbers and no function for keys. The null pointers make show, store
    // and run leave these parts out.
    VN_RenControl &control = VN_defaultControl;
    static const Atmosphere dialog = atmosphere<dialogs::ambience::Item>(
        {&control.ambiencr, &control.ambiencg, &control.ambiencb}, &ambienceModel);
    return dialog;
}

// Serves as refresh function of the colour values and as change hook, which receive nothing but
// the dialog. It therefore finds the description by the dialog's number. The swatch takes its
// colour from the fields, not from the settings, so it follows edits that aren't stored yet.
static int showColour(__VN_Dialog *dialog)
{
    for (const Atmosphere *shown : {&fading(), &layeredFog(), &ambience()})
        if (shown->number == dialog->number)
            vn_swatchDraw(dialog, shown->fields.swatch,
                          vn_colourFieldsGet(dialog, shown->fields, *shown->model));
    return 1;
}

static void show(__VN_Dialog *dialog, const Atmosphere &shown)
{
    // ACTIVE may be touched only if the dialog has a switch. In another dialog the same number
    // could belong to a different item.
    if (shown.active)
        VN_setStateItem(dialog, ACTIVE, *shown.active);
    vn_numberFieldsShow(dialog, shown.numbers);
    vn_colourFieldsShowLabels(dialog, shown.fields, *shown.model);
    vn_colourFieldsSet(dialog, shown.fields, *shown.model, shown.stored());
}

// The counterpart of show: writes the fields into the settings. The colour is converted from the
// model that is selected now, so the model must not change between reading the fields and this
// call.
static void store(__VN_Dialog *dialog, const Atmosphere &stored)
{
    if (stored.active)
        *stored.active = int16_t(vn_itemIsOn(dialog, ACTIVE));
    vn_numberFieldsStore(dialog, stored.numbers);
    stored.store(vn_colourFieldsGet(dialog, stored.fields, *stored.model));
}

// Returns 1 if the user accepts, 0 if not, -1 if the dialog can't be opened. shader: of the atmosphere, or null
static int run(const Atmosphere &edited, VN_UdfUiControls *shader = nullptr)
{
    // Comes before the dialog is opened and, as a local object, ends after it has been closed, on
    // the early return too.
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(edited.number);
    if (!dialog)
        return -1;

    // Noted before any event is handled, because the key button stores the fields while the dialog
    // is still open.
    const VN_RGBA former = edited.stored();
    const int formerModel = *edited.model;
    // Only dialogs whose values can be animated name the settings as their source.
    if (edited.saveKey) {
        dialog->source = &VN_defaultControl;
        dialog->sourceKind = VN_SOURCE_SETTINGS;
    }
    show(dialog, edited);
    // The swatch has to follow each of the three values, so all of them get the function that
    // redraws it.
    for (const int item : edited.fields.values)
        vn_dialogItem(dialog, item)->refresh = showColour;
    dialog->changeHook = showColour;
    // Item -1 stands for no click: this call comes before the first drawing, while the loop passes
    // the items that the user really chose.
    if (shader)
        VN_udfUiHandleAction(dialog, shader, /*count=*/1, /*item=*/-1);
    VN_dialogDraw(dialog);

    int item = 0;
    while (item != edited.ok && item != edited.cancel) {
        item = VN_dialogGetEvent(dialog);
        // Skips events that concern no item and those that the shader controls have dealt with.
        // The loop condition is still checked after this.
        if (item <= 0 || (shader && VN_udfUiHandleAction(dialog, shader, 1, item)))
            continue;
        if (item == ACTIVE && edited.active) {
            vn_flipItem(dialog, ACTIVE);
        } else if (item == edited.fields.model) {
            // Gets the pointer to the model, since it moves on to another one. The palette below
            // needs the present model only.
            vn_colourFieldsNext(dialog, edited.fields, edited.model);
        } else if (item == edited.palette) {
            vn_colourFieldsPick(dialog, edited.fields, *edited.model);
        } else if (item == edited.key && edited.saveKey) {
            // saveKey takes no arguments and so can't see the fields. They must be in the settings
            // before it is called.
            store(dialog, edited);
            edited.saveKey();
        }
    }

    // The loop ends with either OK or Cancel, so everything that isn't OK is a cancellation.
    const bool isAccepted = item == edited.ok;
    if (isAccepted) {
        store(dialog, edited);
    } else {
        *edited.model = formerModel;
        edited.store(former);
    }
    // Hooks and source were set for this run alone and are removed before the dialog is closed.
    for (const int value : edited.fields.values)
        vn_dialogItem(dialog, value)->refresh = nullptr;
    dialog->changeHook = nullptr;
    dialog->source = nullptr;
    dialog->sourceKind = VN_SOURCE_NONE;
    VN_dialogClose(dialog);
    // Gives 1 or 0. Together with the -1 above, a caller has to compare with 1 to learn that the
    // user accepted.
    return isAccepted;
}

void vn_dialogFading()
{
    using enum dialogs::depth_fading::Item;
    VN_MentalRay &tracer = VN_defaultControl.tracer;
    __VN_UDF *former = tracer.mratmshd;
    const float refraction = tracer.mrrefrr;
    // The shader controls edit a copy through udfSlot. The former shader stays untouched until the
    // user accepts, and can be put back by its pointer.
    tracer.mratmshd = VN_udfCopy(former);
    VN_UdfUiControls shader = {.activeItem = SHADER,
                               .nameItem = SHADER_NAME,
                               .selectItem = SELECT_SHADER,
                               .editItem = EDIT_SHADER,
                               .removeItem = -1,
                               .udfSlot = &tracer.mratmshd,
                               .chapter = &chapters::volumeShaders,
                               .element = nullptr};
    // Both 0 and -1 lead to the other branch, so the copy is disposed of even if the dialog could
    // not be opened.
    if (run(fading(), &shader) == 1) {
        // Receives the former shader together with the edited one, which is already in the
        // settings at this point.
        vn_udfReplace(/*owner=*/nullptr, chapters::scenes, former, tracer.mratmshd);
    } else {
        // The copy is reached through the slot, not through a pointer noted earlier, because the
        // controls may have put another shader there.
        VN_udfDispose(tracer.mratmshd);
        tracer.mratmshd = former;
        // The key button may have stored this field before the user cancelled, so the value from
        // the start goes back.
        tracer.mrrefrr = refraction;
    }
    VN_rgbRefresh();
}

void vn_dialogFog()
{
    run(layeredFog());
}

void vn_dialogAmbiance()
{
    run(ambience());
}
