// The material editor. It edits a copy, which is applied to the selected models when the user accepts.

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <deque>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/savekey.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "core/matter/users.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/colour_models.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/material_editor.h"
#include "editor/database/chosen_file.h"
#include "editor/matter/editors.h"
#include "editor/matter/editors/ball.h"
#include "editor/matter/editors/colour_triangle.h"
#include "editor/matter/editors/element_dialog.h"
#include "editor/matter/editors/preview_render.h"
#include "editor/matter/pick_command.h"
#include "editor/matter/udf.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/follower.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"

namespace
{
using enum dialogs::material_editor::Item;

constexpr vn_ColourFields colourFields = {
    {RED_LABEL, GREEN_LABEL, BLUE_LABEL}, {RED, GREEN, BLUE}, COLOUR_MODEL, TRIANGLE};

// One row for each kind of shader. The member pointer lets the same loop work on the edited copy,
// on a material of a model and on a saved record. MaterialEditor::shaders has the same order and
// length, so a fourth row also needs changes there and at the literal counts of 3.
constexpr struct {
    int activeItem, nameItem;
    __VN_UDF *__VN_Material::*shader;
    VN_ChapKind chapter;
} slots[] = {
    {MATERIAL_SHADER, MATERIAL_SHADER_NAME, &__VN_Material::materialShader, VN_CHAP_MATERIAL_SHADERS},
    {VOLUME_SHADER, VOLUME_SHADER_NAME, &__VN_Material::volumeShader, VN_CHAP_VOLUME_SHADERS},
    {SHADOW_SHADER, SHADOW_SHADER_NAME, &__VN_Material::shadowShader, VN_CHAP_SHADOW_SHADERS}};
} // namespace

static int32_t colourModel = VN_COLOUR_RGB; // kept for the next time
// fields() and the colour triangle keep addresses inside this object, so it must stay in one
// place, and only one editor can use it at a time.
static __VN_Material work;                  // the copy that is edited

static const std::vector<vn_RecordField> &fields()
{
    static const std::vector<vn_RecordField> all = {
        {BLINN, &work.shadingModel, VN_CHOICE, VN_SHADING_BLINN},
        {PHONG, &work.shadingModel, VN_CHOICE, VN_SHADING_PHONG},
        {LAMBERT, &work.shadingModel, VN_CHOICE, VN_SHADING_LAMBERT},
        {CONSTANT, &work.shadingModel, VN_CHOICE, VN_SHADING_CONSTANT},
        {SHADOW_ONLY, &work.shadingModel, VN_CHOICE, VN_SHADING_SHADOW_ONLY},
        {VERTEX_COLOUR, &work.shadingModel, VN_CHOICE, VN_SHADING_VERTEX_COLOUR},
        {EXPONENT, &work.exponent},
        {REFLECTIVITY, &work.reflect},
        {TRANSPARENCY, &work.transp},
        {REFRACTION, &work.refraction},
        {BLUR, &work.staticBlur},
        {BLUR_WIDTH, &work.blurWidth},
        {BLUR_DECAY, &work.blurDecay}};
    return all;
}

static void grey(__VN_Dialog *dialog)
{
    // For example, Lambert doesn't shine but is coloured: exponent and specular are grey, ambient
    // and diffuse are not. Constant leaves only diffuse. Shadow-only and vertex colour turn all
    // three colours grey, and with them the colour fields and the palette.
    const int model = work.shadingModel;
    const bool shines = model == VN_SHADING_PHONG || model == VN_SHADING_BLINN,
               isColoured = shines || model == VN_SHADING_LAMBERT || model == VN_SHADING_CONSTANT,
               showsShadow = model == VN_SHADING_SHADOW_ONLY;
    for (const vn_RecordField &field : fields())
        switch (field.item) {
        case EXPONENT:
            // The neighbours of the field are given by their item numbers, so the order of the
            // items in the dialog matters here.
            vn_recordGrey(dialog, field, EXPONENT - 1, EXPONENT + 2, !shines);
            break;
        case REFLECTIVITY:
        case REFRACTION:
            vn_recordGrey(dialog, field, field.item - 1, field.item + 2, showsShadow);
            break;
        case BLUR_WIDTH:
        case BLUR_DECAY:
            vn_recordGrey(dialog, field, field.item - 1, field.item + 2, !work.staticBlur);
            break;
        }
    VN_setStateGhost(dialog, SPECULAR, !shines);
    VN_setStateGhost(dialog, AMBIENT, !shines && model != VN_SHADING_LAMBERT);
    VN_setStateGhost(dialog, DIFFUSE, !isColoured);
    for (int item = COLOUR_MODEL; item <= LAST_OF_COLOUR; ++item)
        VN_setStateGhost(dialog, item, !isColoured);
    VN_setStateGhost(dialog, PALETTE, !isColoured);
}

static void disposeShaders(__VN_Material *material)
{
    // The pointers become null, so that the destructor doesn't dispose shaders again that load()
    // has already disposed.
    for (const auto &slot : slots)
        VN_udfDispose(std::exchange(material->*slot.shader, nullptr));
}

namespace
{
// run() gets items from the dialog and lets handle() change `work`. The materials of the models
// keep their settings until apply(), except during renderPreview(), which puts them back
// afterwards. remove() acts on the models at once and ends the dialog.
class MaterialEditor
{
  public:
    // edited: the material that is changed; null: the current materials of all models are changed, or new ones made.
    // Without models, only `edited` is changed
    MaterialEditor(__VN_Dialog *dialog, __VN_Material *edited, std::vector<__VN_Model *> models);
    MaterialEditor(const MaterialEditor &) = delete;
    ~MaterialEditor();

    bool run(); // true: something was changed

  private:
    static int changed(__VN_Dialog *);
    void show();
    void store();
    void followAnimation();
    void draw();
    void showShaders();
    void warnOfShaders();

    void handle(int item);
    void load();
    void save();
    void renderPreview();
    bool remove();
    bool apply(); // false: refused, and the dialog stays open
    __VN_Material *newMaterial(__VN_Model *model);
    void applyTo(__VN_Material *material);

    static MaterialEditor *open;
    __VN_Dialog *dialog;
    vn_DialogFollower follower;
    __VN_Material *edited;
    std::vector<__VN_Model *> models;
    vn_ColourTriangle triangle;
    VN_UdfUiControls shaders[3];
    VN_RGBA seen[3]; // colours of the edited material at `frame`
    int frame = VN_frameCurrent;
    bool isWarned = false;
};
} // namespace

MaterialEditor *MaterialEditor::open = nullptr;

// ---- Display

// Returns the name of the element, as the material's record has only the beginning of a long one.
static const char *nameOf(__VN_Material *material)
{
    const __VN_Elem *elem = vn_elementOf(material);
    return elem && elem->listNode && elem->listNode->name ? elem->listNode->name : material->name;
}

static constexpr VN_RGBA __VN_Material::*colours[] = {&__VN_Material::ambient, &__VN_Material::diffuse,
                                                      &__VN_Material::specular};

MaterialEditor::MaterialEditor(__VN_Dialog *shown, __VN_Material *material, std::vector<__VN_Model *> users)
    : dialog(shown), follower(shown, changed), edited(material), models(std::move(users)),
      triangle(shown, TRIANGLE, &work)
{
    __VN_Material *source = edited ? edited : &VN_defaultMaterial;
    VN_materialInitialize(&work);
    vn_materialTakeLook(source, &work);
    snprintf(work.name, sizeof work.name, "%s",
             edited ? edited->name : VN_elemdictGetNewName(vn_currentDict(), chapters::materials, "mat"));
    for (const auto &slot : slots)
        work.*slot.shader = VN_udfCopy(source->*slot.shader);
    for (size_t i = 0; i < 3; ++i)
        seen[i] = source->*colours[i];

    VN_setTexed(dialog, NAME, edited ? nameOf(edited) : work.name);
    show();
    // Set only now, as changed() would otherwise store fields that show() hasn't filled yet.
    open = this;
    follower.showAnimation(edited, VN_SOURCE_MATERIAL);
    for (const vn_RecordField &field : fields())
        follower.follow(field.item);
    for (const int item : colourFields.values)
        follower.follow(item);
}

MaterialEditor::~MaterialEditor()
{
    // The follower is destroyed after this body, so a late call of changed() must find no editor.
    open = nullptr;
    disposeShaders(&work);
}

int MaterialEditor::changed(__VN_Dialog *)
{
    if (open) {
        open->store();
        open->draw();
    }
    return 1;
}

void MaterialEditor::show()
{
    vn_recordShow(dialog, fields());
    vn_colourFieldsShowLabels(dialog, colourFields, colourModel);
    if (const VN_RGBA *colour = triangle.chosen())
        vn_colourFieldsSet(dialog, colourFields, colourModel, *colour);
    grey(dialog);
    showShaders();
}

// Sets up the rows for shaders anew, as the edited material may have other instances than before.
void MaterialEditor::showShaders()
{
    for (size_t i = 0; i < 3; ++i) {
        __VN_UDF *own = edited ? edited->*slots[i].shader : nullptr;
        // The row changes the shader of `work`, but its element is looked up from the shader of
        // the edited material, as the copies in `work` are private to the editor.
        shaders[i] = {slots[i].activeItem,
                      slots[i].nameItem,
                      SELECT_SHADER,
                      EDIT_SHADER,
                      -1,
                      &(work.*slots[i].shader),
                      &VN_cid.id[slots[i].chapter],
                      vn_elementOf(own)};
    }
    VN_udfUiHandleAction(dialog, shaders, /*count=*/3, /*item=*/-1);
}

void MaterialEditor::draw()
{
    if (triangle.chosen())
        vn_ballDraw(dialog, BALL, vn_ballOfMaterial(work, vn_ballSize(dialog, BALL)));
    else
        vn_ballHide(dialog, BALL); // the colours don't come from the material
    triangle.draw();
}

void MaterialEditor::warnOfShaders()
{
    const bool conflicts = work.shadingModel == VN_SHADING_VERTEX_COLOUR &&
                           std::any_of(std::begin(slots), std::end(slots),
                                       [](const auto &slot) { return VN_udfIsActive(work.*slot.shader); });
    // Acts only when the state changes. The first conflict goes from false to true and shows the
    // warning. At the next click both are true, so other messages stay. The end of the conflict
    // clears the status line.
    if (std::exchange(isWarned, conflicts) == conflicts)
        return;
    if (conflicts)
        displayStatusWarning("shader(s) might conflict with vertex colour shading.");
    else
        VN_displayStatus("");
}

// ---- Input

// Takes animated colours at another frame. The dialog updates numbers by itself, but all colours share one set of
// fields.
void MaterialEditor::followAnimation()
{
    // Without an edited material there is no animation to follow. The test also updates `frame`,
    // so the colours are compared once for each change of the frame.
    if (!edited || std::exchange(frame, VN_frameCurrent) == VN_frameCurrent)
        return;
    for (size_t i = 0; i < 3; ++i) {
        const VN_RGBA &colour = edited->*colours[i];
        // The comparison is with what the material had before, not with `work`, to keep colours
        // that the user changed. If red was 0.2 and the user made it 0.9, a material still at 0.2
        // leaves the 0.9, but one that is now at 0.5 replaces it.
        if (colour.red != seen[i].red || colour.green != seen[i].green || colour.blue != seen[i].blue)
            work.*colours[i] = seen[i] = colour;
    }
    if (const VN_RGBA *colour = triangle.chosen())
        vn_colourFieldsSet(dialog, colourFields, colourModel, *colour);
}

void MaterialEditor::store()
{
    // Must come first: the fields still show the chosen colour at the former frame, and taking
    // them would overwrite the animated one.
    followAnimation();
    vn_recordStore(dialog, fields());
    if (VN_RGBA *colour = triangle.chosen())
        vn_colourFieldsTake(dialog, colourFields, colourModel, colour);
}

// ---- Files

void MaterialEditor::load()
{
    const std::optional<vn_ChosenFile> file = vn_chooseElementFile(chapters::materials, "mtr");
    if (!file)
        return;
    // VN_materialDispose() gets the address of `loaded` and may change it, so `record` keeps the
    // pointer for free().
    __VN_Material *loaded = VN_elemdictReadMaterial(file->path.c_str()), *record = loaded;
    if (!loaded) {
        displayStatusWarning("Cannot load the material.");
        return;
    }
    vn_materialTakeLook(loaded, &work);
    VN_materialDispose(nullptr, &loaded);
    free(record);
    // Shaders are handled apart from the look, so those from before the load are removed here, and
    // `work` has none afterwards.
    disposeShaders(&work);
    VN_setTexed(dialog, NAME, file->name.c_str());
    VN_displayStatus("Material loaded.");
    // The fields still have the former values, which the next store() would put back into `work`.
    show();
}

void MaterialEditor::save()
{
    const std::optional<vn_ChosenFile> file =
        vn_chooseElementPlace(chapters::materials, "mtr", vn_typedText(dialog, NAME));
    if (!file)
        return;
    snprintf(work.name, sizeof work.name, "%s", file->name.c_str());
    if (VN_elemdictWriteMaterial(file->path.c_str(), &work))
        VN_displayStatus("Material saved.");
    else
        displayStatusWarning("Cannot save the material.");
}

// ---- Models

void MaterialEditor::applyTo(__VN_Material *material)
{
    vn_materialTakeLook(&work, material);
    vn_materialMoveShaders(material, &work);
    VN_materialSetDirty(material, VN_CHANGED_MATERIALS);
}

// Makes a material with the typed name, or a similar one if that is taken.
__VN_Material *MaterialEditor::newMaterial(__VN_Model *model)
{
    if (!VN_mdlAddDefaultMaterial(model))
        return nullptr;
    __VN_Material *made = vn_modelCurrentMaterial(model);
    vn_edNameElement(vn_elementOf(made), chapters::materials, vn_typedText(dialog, NAME).c_str());
    return made;
}

bool MaterialEditor::apply()
{
    // Names come first, because they can be refused, and then no settings must have been applied
    // yet. Without an edited material, vn_renameElement() has nothing to rename and returns true;
    // newMaterial() uses the typed name instead.
    __VN_Elem *elem = vn_elementOf(edited);
    if (!vn_renameElement(dialog, NAME, elem, VN_CHAP_MATERIALS))
        return false;
    if (!VN_udfUiChangeName(dialog, shaders, 3)) {
        showShaders();
        return false;
    }

    store();
    std::set<const __VN_Material *> applied; // several models can share one
    if (edited) {
        applyTo(edited);
        applied.insert(edited);
    }
    for (__VN_Model *model : models) {
        __VN_Material *own = vn_modelCurrentMaterial(model);
        if (!own)
            own = newMaterial(model);
        // The insertion fails for a material that is already done. If two models share the edited
        // one, both are skipped here, and the count for the message below stays 1.
        if (!own || !applied.insert(own).second)
            continue;
        applyTo(own);
        // A single model without a material gets here, as `edited` was null. From now on its new
        // material can be renamed and its animation followed.
        if (models.size() == 1) { // the editor continues with this material
            edited = own;
            VN_setTexed(dialog, NAME, nameOf(own));
        }
    }
    vn_tellEqualMaterials(int(applied.size()));
    showShaders();
    vn_checkScene();
    VN_cleanUpTriangle(/*onlySelected=*/1);
    return true;
}

bool MaterialEditor::remove()
{
    int count = 0;
    for (__VN_Model *model : models) {
        __VN_Material *own = vn_modelCurrentMaterial(model);
        if (!own)
            continue;
        ++count;
        // For example, the first of three materials stays, with the default look and no shaders.
        // The second of three is removed, and so is the only one of a model, which then has none.
        if (model->curMtrl == 0 && model->nbMtrl > 1) { // all other polygons use this one, so it stays
            vn_materialTakeLook(&VN_defaultMaterial, own);
            VN_deleteMaterialShaders(own);
            VN_materialSetDirty(own, VN_CHANGED_MATERIALS);
            continue;
        }
        vn_modelRemoveMaterial(model, own);
        VN_materialSetCurrent(model, vn_modelCurrentMaterial(model));
    }
    vn_checkScene();
    VN_cleanUpTriangle(/*onlySelected=*/1);
    return count > 0;
}

namespace
{
// Gives a material the settings of the edited one for a preview. It keeps its own textures.
class ShowEditedMaterial
{
  public:
    explicit ShowEditedMaterial(__VN_Material *material) : changed(material), former(*material)
    {
        exchange(&work);
    }
    ShowEditedMaterial(const ShowEditedMaterial &) = delete;
    ~ShowEditedMaterial() { exchange(&former); }

  private:
    void exchange(const __VN_Material *look)
    {
        vn_materialTakeLook(look, changed);
        // Only pointers are exchanged: `work` still owns its shaders, and `former` keeps those of
        // the material. Nothing may dispose either of them while this object exists.
        for (const auto &slot : slots)
            changed->*slot.shader = look->*slot.shader;
    }

    __VN_Material *changed;
    const __VN_Material former;
};
} // namespace

// Removes the material that the model got for a preview. Polygons with an index for a later material aren't changed.
static void removePreviewMaterial(__VN_Model *model)
{
    // The preview material is the last one. A model with two materials has three during the
    // preview; the count goes back to 2 first, so the list is right when the material is disposed.
    __VN_Material *added = model->mtrl[--model->nbMtrl];
    if (model->nbMtrl == 0)
        free(std::exchange(model->mtrl, nullptr));
    VN_edModelRelaxMaterial(model, added);
    VN_edDisposeMaterial(added, /*freeIt=*/1);
}

void MaterialEditor::renderPreview()
{
    store();
    std::vector<__VN_Model *> bare;  // models without a material, which get one for the preview
    std::set<__VN_Material *> shown; // several models can share one
    for (__VN_Model *model : models) {
        if (!vn_modelCurrentMaterial(model) && VN_mdlAddDefaultMaterial(model))
            bare.push_back(model);
        // This finds the material that was just added as well, so models from `bare` are also
        // shown with the edited settings.
        if (__VN_Material *material = vn_modelCurrentMaterial(model))
            shown.insert(material);
    }
    {
        // The block ends the previews before the added materials are removed; otherwise the
        // destructors would write to disposed materials. The deque builds its elements in place,
        // as they can't be copied.
        const std::deque<ShowEditedMaterial> previews(shown.begin(), shown.end());
        // Needs at least one model; openDialog() greys PREVIEW if there is none.
        __VN_Model *last = models.back();
        vn_renderEdited({VN_PREVIEW_MATERIAL, last, vn_modelCurrentMaterial(last), nullptr, nullptr});
    }
    for (__VN_Model *model : bare)
        removePreviewMaterial(model);
}

// ---- Input from the user

void MaterialEditor::handle(int item)
{
    // Shader rows come first and end the call: they change `work` through the pointers from
    // showShaders(), and can start or end a conflict.
    if (VN_udfUiHandleAction(dialog, shaders, 3, item))
        return warnOfShaders();
    store(); // before a click changes which colour the fields belong to
    if (vn_recordClick(dialog, fields(), item)) {
        // The clicked choice is stored before show(), which would otherwise display the former
        // value again. show() is needed because the shading model decides which colours exist and
        // which items are grey.
        vn_recordStore(dialog, fields());
        show();
    } else if (item == TRIANGLE) {
        const VN_Event *click = VN_activeDialEvent;
        triangle.click(click->x, click->y, click->value != VN_buttonLeft);
        // The fields now belong to the newly chosen colour. Without this, the next store() would
        // write the numbers of the former one into it.
        if (const VN_RGBA *colour = triangle.chosen())
            vn_colourFieldsSet(dialog, colourFields, colourModel, *colour);
    } else if (item == COLOUR_MODEL) {
        vn_colourFieldsNext(dialog, colourFields, &colourModel);
    } else if (item == PALETTE) {
        vn_colourFieldsPick(dialog, colourFields, colourModel);
    } else if (item == LOAD) {
        load();
    } else if (item == SAVE) {
        save();
    } else if (item == PREVIEW) {
        renderPreview();
    }
    draw();
    warnOfShaders();
}

bool MaterialEditor::run()
{
    VN_dialogDraw(dialog);
    warnOfShaders();
    // Stays true once something was applied: KEY followed by CANCEL returns true, as the materials
    // are already changed. CANCEL only drops what came after the last KEY.
    bool isChanged = false;
    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        if (item == CANCEL)
            return isChanged;
        // The edited material may be gone after this, so the loop ends instead of going on with
        // it.
        if (item == DELETE)
            return remove() || isChanged;
        // Both apply the settings, but only OK closes the dialog. KEY then saves a key for each
        // model and goes on. If apply() refuses, neither happens.
        if (item == OK || item == KEY) {
            const bool isApplied = apply();
            isChanged |= isApplied;
            if (isApplied && item == OK)
                return true;
            if (isApplied)
                for (__VN_Model *model : models)
                    VN_savekeyMaterial(model);
        } else if (item > 0) {
            handle(item);
        }
    }
}

// ---- Which material is edited

// Returns null if the dialog can't be opened.
static __VN_Dialog *openDialog(const char *title, bool hasModels)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return nullptr;
    VN_setTitle(dialog, title);
    for (const int item : {PREVIEW, KEY, DELETE})
        VN_setStateGhost(dialog, item, !hasModels);
    return dialog;
}

static bool edit(const char *title, __VN_Material *edited, const std::vector<__VN_Model *> &models)
{
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = openDialog(title, !models.empty());
    if (!dialog)
        return false;
    // The editor is a temporary, so its destructor runs at the end of this statement, while the
    // dialog is still open.
    const bool isChanged = MaterialEditor(dialog, edited, models).run();
    VN_dialogClose(dialog);
    VN_displayStatus("");
    return isChanged;
}

int VN_smallmaterialEditor(__VN_GrafNode *node)
{
    __VN_Material *material = vn_materialOf(node);
    return material ? edit("Info Material", material, {}) : 0;
}

// Makes the first material current again if the user had started a new one but hasn't made it.
static void forgetNewMaterial(__VN_Model *model)
{
    // With two materials the indices are 0 and 1, so a current index of 2 stands for a new one.
    // Without materials there is no first one to go back to.
    if (model->nbMtrl > 0 && model->curMtrl >= model->nbMtrl)
        VN_materialSetCurrent(model, model->mtrl[0]);
}

static bool editModels(const std::vector<__VN_Model *> &models)
{
    // A shared material counts once. Two models with the same material and a third without one
    // give a size of 1: that material is edited, and the third model gets a new one. Two different
    // materials give 2: the user is asked, and the editor starts from the default material.
    std::set<__VN_Material *> current;
    for (__VN_Model *model : models)
        if (__VN_Material *material = vn_modelCurrentMaterial(model))
            current.insert(material);
    if (current.size() > 1 && !VN_systemWarning("Editing in multi mode will overwrite",
                                                "the models current materials with default values.",
                                                "Press OK if you want to overwrite them."))
        return false;
    const bool isChanged = edit("Material Editor", current.size() == 1 ? *current.begin() : nullptr, models);
    if (!isChanged)
        std::for_each(models.begin(), models.end(), forgetNewMaterial);
    return isChanged;
}

int vn_materialDialog()
{
    VN_displayStatus("");
    const std::vector<__VN_GrafNode *> nodes = vn_selectedNodes();
    const auto isMaterial = [](const __VN_GrafNode *node) { return node->type == VN_GRAF_MATERIAL; };
    const auto picked = std::find_if(nodes.begin(), nodes.end(), isMaterial);
    // Selected materials take precedence over models. Exactly one is edited by itself; two or more
    // are refused, even if models are selected too.
    if (picked != nodes.end()) {
        if (std::count_if(nodes.begin(), nodes.end(), isMaterial) == 1)
            return VN_smallmaterialEditor(*picked);
        displayStatusWarning("Material edit in single select mode only.");
        return 0;
    }
    if (std::none_of(nodes.begin(), nodes.end(), vn_modelOf)) {
        displayStatusWarning("An object must be selected.");
        return 0;
    }
    const std::vector<__VN_Model *> models = vn_selectedForLooks();
    return models.empty() ? 0 : editModels(models);
}
