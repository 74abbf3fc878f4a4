// The dialog that adds, sets and keys quick stretches. It shows the effects of one motion at a time.

#include <algorithm>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/typed_text.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/model/scene_valid.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "dialogs/quick_stretch.h"
#include "editor/deform/stretch_commands.h"
#include "editor/deform/stretch_models.h"
#include "editor/ui/dialog.h"

namespace
{
using enum dialogs::quick_stretch::Item;
// The option menus of the three kinds count up from OPTION_MENU, so they use 4, 5 and 6.
constexpr int PAGE_MENU = 3, OPTION_MENU = 4;

// Each of these items is followed by its arrows and slider
constexpr int limits[3] = {LIMIT_FLEXING, LIMIT_STRETCHING, LIMIT_YIELDING};
// Both arrays are indexed by kind, so they must keep the same order: flexing, stretching,
// yielding.
constexpr int sensitivities[3] = {SENSITIVITY_FLEXING, SENSITIVITY_STRETCHING, SENSITIVITY_YIELDING};

// Holds one copy of the settings for all edited models. Clicks and typed numbers change this copy,
// the page selects which three of its twelve effects the fields show, and apply() writes the whole
// copy to each model.
class StretchDialog
{
  public:
    StretchDialog(__VN_Dialog *dialog, const std::vector<__VN_Model *> &models, int page);
    bool run(); // false: cancelled
    int shownPage() const { return page; }
    void apply();

  private:
    VN_QSEffect &effect(int kind) { return settings.effect[vn_qsEffect(page, kind)]; }
    bool isAngular() const { return page == VN_QS_ANGULAR_VELOCITY || page == VN_QS_ANGULAR_ACCEL; }

    void showPage();
    void showStates();
    void readFields();
    void handle(int item, int entry);
    void saveKeys(int firstPage, int lastPage);

    __VN_Dialog *dialog;
    // A reference: the caller's vector must live as long as this object.
    const std::vector<__VN_Model *> &models;
    VN_RelQSData settings;
    int page;
};
} // namespace

// Returns the model's own settings, not a copy, so writing through the pointer changes the model.
// Null: it has no quick stretch.
static VN_RelQSData *settingsOf(__VN_Model *model)
{
    VN_RelQSData *settings = nullptr;
    VN_QuickStretchGetElem(model, /*index=*/nullptr, &settings);
    return settings;
}

// The first model that has a quick stretch supplies the settings shown. If none has one, the
// dialog starts with the defaults.
StretchDialog::StretchDialog(__VN_Dialog *dialog, const std::vector<__VN_Model *> &edited, int firstPage)
    : dialog(dialog), models(edited), page(firstPage)
{
    const VN_RelQSData *first = nullptr;
    for (__VN_Model *model : models)
        first = first ? first : settingsOf(model);
    VN_RelQSData *defaults = first ? nullptr : VN_QuickStretchCreateData(nullptr);
    // Copied by value, so the defaults can be freed right after. If they weren't created, free()
    // gets null, which does nothing.
    if (first || defaults)
        settings = first ? *first : *defaults;
    free(defaults);
    // Without a quick stretch there is nothing to continue with, so the page that was passed in
    // gives way to the first motion.
    if (!first)
        page = VN_QS_LINEAR_VELOCITY;
}

// ---- Display

void StretchDialog::showPage()
{
    // All pages share the same fields. Changing the page therefore means giving each field the
    // f-curve number of its new effect as well as a new value.
    for (int kind = 0; kind < 3; ++kind) {
        const int k = vn_qsEffect(page, kind);
        if (auto *edit = vn_dataOf<VN_TextEdit>(dialog, limits[kind]))
            edit->frame = VN_FCV_QUICK_STRETCH_DEFORM1 + k;
        if (auto *edit = vn_dataOf<VN_TextEdit>(dialog, sensitivities[kind]))
            edit->frame = VN_FCV_QUICK_STRETCH_SENSITIVITY1 + k;
        const vn_ShownStretch shown(effect(kind));
        vn_showNumber(dialog, limits[kind], double(shown.maxDeform));
        vn_showNumber(dialog, sensitivities[kind], double(shown.sensitivity));
    }
    showStates();
}

// Angular motions have no locks, and yield in only one way.
void StretchDialog::showStates()
{
    // When the settings are off, everything in the range is ghosted except their own switch, which
    // the user needs to turn them on again. This loop must run before the one over the kinds,
    // which then ghosts the items of single effects.
    const bool isOff = !settings.parentOver;
    for (int item = FIRST_LABEL; item <= LAST; ++item)
        if (item != OWN_SETTINGS)
            VN_setStateGhost(dialog, item, isOff || (item == LOCK_LABEL && isAngular()));
    VN_setStateItem(dialog, OWN_SETTINGS, settings.parentOver);
    VN_setStateItem(dialog, TAGGED_ONLY, settings.autoSwing);
    VN_setPopMenuSel(dialog, PAGE, PAGE_MENU, page);
    // These twelve items show the effects of all four motions at once, so they don't depend on the
    // page.
    for (int k = 0; k < 12; ++k)
        VN_setStateItem(dialog, ALL_EFFECTS + k, settings.effect[k].mode);

    for (int kind = 0; kind < 3; ++kind) {
        const VN_QSEffect &shown = effect(kind);
        // Only the display is forced to the single choice here; the stored option isn't changed.
        const bool onlyOne = kind == VN_QS_YIELDING && isAngular();
        VN_setStateItem(dialog, EFFECTS + kind, shown.mode);
        VN_setPopMenuGhost(dialog, OPTIONS + kind, /*entry=*/1, onlyOne);
        VN_setPopMenuSel(dialog, OPTIONS + kind, OPTION_MENU + kind, onlyOne ? 1 : shown.option != 0);
        for (int i = 0; i < 3; ++i) {
            // The nine locks lie in rows of three, one row for each kind: LOCKS + 5 is kind 1,
            // lock 2. handle() splits the number by the same rule.
            VN_setStateItem(dialog, LOCKS + 3 * kind + i, shown.constraint[i]);
            VN_setStateGhost(dialog, LOCKS + 3 * kind + i, isOff || !shown.mode || isAngular());
            VN_setStateGhost(dialog, limits[kind] + i, isOff || !shown.mode);
            VN_setStateGhost(dialog, sensitivities[kind] + i, isOff || !shown.mode);
        }
        VN_setStateGhost(dialog, OPTIONS + kind, isOff || !shown.mode);
    }
}

// Stores the typed numbers in the effects of the present page, converted from shown to stored
// units.
void StretchDialog::readFields()
{
    for (int kind = 0; kind < 3; ++kind)
        vn_ShownStretch(VN_getTexedFloat(dialog, sensitivities[kind]), VN_getTexedFloat(dialog, limits[kind]))
            .storeIn(&effect(kind));
}

// ---- Clicks

void StretchDialog::handle(int item, int entry)
{
    const auto flip = [](int32_t &value) { value = !value; };
    // Must happen before the page changes. Otherwise the numbers typed for the old motion would be
    // stored in the effects of the new one.
    readFields();
    // A new page needs new numbers in the fields, so it takes showPage() and not just
    // showStates().
    if (item == PAGE && entry >= 0 && entry < 4) {
        page = entry;
        return showPage();
    }
    // The offset is directly an index into the twelve effects, so this can switch an effect that
    // the present page doesn't show.
    if (item >= ALL_EFFECTS && item < ALL_EFFECTS + 12)
        flip(settings.effect[item - ALL_EFFECTS].mode);
    else if (item >= EFFECTS && item < EFFECTS + 3)
        flip(effect(item - EFFECTS).mode);
    else if (item >= LOCKS && item < LOCKS + 9)
        flip(effect((item - LOCKS) / 3).constraint[(item - LOCKS) % 3]);
    else if (item >= OPTIONS && item < OPTIONS + 3 && entry >= 0)
        effect(item - OPTIONS).option = entry;
    else if (item == OWN_SETTINGS)
        flip(settings.parentOver);
    else if (item == TAGGED_ONLY)
        flip(settings.autoSwing);
    else if (item == KEY_PAGE || item == KEY_ALL)
        saveKeys(item == KEY_ALL ? 0 : page, item == KEY_ALL ? 3 : page);
    else
        return;
    // Refreshes switches and ghosting only; the typed numbers stay in their fields as the user
    // wrote them.
    showStates();
}

bool StretchDialog::run()
{
    showPage();
    VN_dialogDraw(dialog);
    for (;;) {
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        // An event without a dialog item becomes 0, which is neither a button nor passed to
        // handle().
        const int item = event && event->type != VN_EVENT_DIALOG_NONE ? event->code : 0;
        // handle() reads the fields for other items, but OK never gets there, so the last typed
        // numbers are read here.
        if (item == OK)
            readFields();
        // A missing event ends the dialog like Cancel: its item is 0, so the result is false. It
        // also means that `event` isn't null below.
        if (item == OK || item == CANCEL || !event)
            return item == OK;
        if (item > 0)
            handle(item, event->value);
    }
}

// ---- Apply

static void stretch(__VN_Model *model, const VN_RelQSData &settings)
{
    // Done before either way of storing the settings, so the model has its kinematic state in both
    // cases.
    if (!model->kineInfo)
        model->kineInfo = VN_modelKineStateAllocate();
    // A model that has a quick stretch is overwritten in place. It gets no second relation, and
    // missing controls aren't made again; VN_QuickStretchGetControl does that.
    if (VN_RelQSData *present = settingsOf(model)) {
        *present = settings;
        return;
    }
    const __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return;
    // The settings hang on a relation from the model to itself. The controls are added after it.
    VN_elemdictAddCompleteRelation(vn_currentDict(), &VN_RD, elem->index, elem->index, VN_REL_QUICK_STRETCH,
                                   /*rule=*/1, /*position=*/-1, VN_QuickStretchCreateData(&settings),
                                   /*active=*/1);
    vn_addStretchControls(model);
}

void StretchDialog::apply()
{
    // The scene is checked and evaluated once, after all models have their settings.
    for (__VN_Model *model : models)
        stretch(model, settings);
    vn_checkScene();
    vn_evaluatePresentFrame();
}

void StretchDialog::saveKeys(int firstPage, int lastPage)
{
    // The models must have the quick stretch before its values are keyed. A click on a key button
    // thus changes the models at once, without waiting for OK.
    apply();
    // The range ends before the first effect of the page after the last one, so the effects of a
    // page must be numbered in a row. With three to a page, page 2 alone covers 6 to 8, and pages
    // 0 to 3 cover 0 to 11.
    for (__VN_Model *model : models)
        for (int k = vn_qsEffect(firstPage, /*kind=*/0); k < vn_qsEffect(lastPage + 1, /*kind=*/0); ++k) {
            // Keys hold the shown units, not the stored ones, so the curves agree with the numbers
            // in the dialog.
            const vn_ShownStretch shown(settings.effect[k]);
            // Effects that are switched off get no keys.
            if (!settings.effect[k].mode)
                continue;
            VN_savekeyModel(model, VN_FCV_QUICK_STRETCH_SENSITIVITY1 + k, shown.sensitivity, /*link=*/0);
            VN_savekeyModel(model, VN_FCV_QUICK_STRETCH_DEFORM1 + k, shown.maxDeform, /*link=*/0);
        }
}

// Returns the page to open: one that suits the selected control, or else the remembered one.
static int pageOf(int remembered)
{
    const VN_GrafList *list = vn_currentGrafList();
    const __VN_Model *last = list && list->lastSelected ? vn_modelOf(list->lastSelected) : nullptr;
    const int role = last ? last->role : int(VN_ALGO_NONE);
    // The comparisons rely on the linear motions being numbered below the angular ones. With an
    // angular page remembered, a linear control opens linear velocity; a remembered page that
    // already suits the control is kept.
    if (role == VN_ALGO_LIN_CONTROL && remembered >= VN_QS_ANGULAR_VELOCITY)
        return VN_QS_LINEAR_VELOCITY;
    if (role == VN_ALGO_ANG_CONTROL && remembered < VN_QS_ANGULAR_VELOCITY)
        return VN_QS_ANGULAR_VELOCITY;
    return remembered;
}

void VN_dialogQuickStretchSetup()
{
    static int remembered = VN_QS_LINEAR_VELOCITY;
    const std::vector<__VN_Model *> models = vn_selectedToStretch();
    // With no models the dialog isn't opened, so models.back() below has an element to return.
    __VN_Dialog *dialog = models.empty() ? nullptr : VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    StretchDialog stretches(dialog, models, pageOf(remembered));
    // The dialog refers to the last of the models while it runs. The reference is taken back
    // before the dialog closes.
    dialog->source = models.back();
    dialog->sourceKind = VN_SOURCE_MODEL;
    const bool isAccepted = stretches.run();
    dialog->source = nullptr;
    dialog->sourceKind = VN_SOURCE_NONE;
    // The page is remembered after Cancel too, unlike the settings.
    remembered = stretches.shownPage();
    VN_dialogClose(dialog);
    // The object keeps its own copy of the settings, so it can apply them after the dialog has
    // closed.
    if (isAccepted)
        stretches.apply();

    // Checked after Cancel as well, since it looks at what the models have stored. The return
    // leaves it at one message, however many models lack the f-curves.
    for (__VN_Model *model : models)
        if (VN_RelQSData *stored = settingsOf(model);
            stored && stored->windSensitive && !vn_fcurveKinStateCheckAll(model))
            return VN_dialogRequest("To work properly, the automatic damping needs the",
                                    "velocities and accel. fcurves of a model; There is",
                                    "at least one model not satisfying this condition.", "Ok");
}
