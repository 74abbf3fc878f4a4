// The editor of solid textures, for a model, for its material, or for a single texture. It edits a copy, which is
// applied when the user accepts.

#include <algorithm>
#include <iterator>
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
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/colour_models.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/tt/txt3d.h"
#include "dialogs/solid_texture_3d.h"
#include "editor/database/chosen_file.h"
#include "editor/matter/editors.h"
#include "editor/matter/editors/ball.h"
#include "editor/matter/editors/colour_ramp.h"
#include "editor/matter/editors/element_dialog.h"
#include "editor/matter/editors/preview_render.h"
#include "editor/matter/editors/texture_target.h"
#include "editor/matter/udf.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/colour_fields.h"
#include "editor/ui/dialog/follower.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"

namespace
{
using enum dialogs::solid_texture_3d::Item;
constexpr vn_ColourFields colourFields = {
    {RED_LABEL, GREEN_LABEL, BLUE_LABEL}, {RED, GREEN, BLUE}, COLOUR_MODEL, RAMP, ALPHA};
// Angles are kept in radians and shown in degrees: 90 in a field stands for 90 * 0.0174532925,
// about 1.5708, in the texture.
constexpr float DEGREE = 0.0174532925f; // in radians

// What the texture belongs to: the material, or the model itself. Without a model, the texture is edited alone
struct TextureOwner {
    __VN_Model *model = nullptr;
    __VN_Material *material = nullptr;

    // Needs an owner with a model or a material. When a texture is edited alone both are null, so
    // those callers pass the texture directly and don't call this. A material takes precedence, as
    // its texture is the local one.
    __VN_Texture3D *texture() const { return material ? material->texture3D : model->txt3D; }
};

// Input flows from the dialog through store() into `work`, and from there to the ball, a file, or
// the scene in apply(). The scene's texture is changed on acceptance, and for the length of a test
// render in renderPreview(), which puts it back. A new texture becomes `edited` once add() has put
// it in the scene for good.
class Texture3DEditor
{
  public:
    // edited: null makes a new texture with the settings of `sample`, or with the default ones if that is null too
    Texture3DEditor(__VN_Dialog *dialog, const TextureOwner &owner, const __VN_Material *shownOn,
                    __VN_Texture3D *edited, __VN_Texture3D *sample);
    // The object owns `work`, and `fields` points into it, so a copy would free the same texture
    // twice.
    Texture3DEditor(const Texture3DEditor &) = delete;
    ~Texture3DEditor();

    bool run(__VN_Texture3D **made); // true: something was accepted. *made: gets a new texture, or null

  private:
    static int changed(__VN_Dialog *);
    void show();
    void showShader();
    void grey();
    void store();
    void followAnimation();
    void draw();

    void reset(__VN_Texture3D *source);
    void handle(int item);
    void load();
    void save();
    void renderPreview();
    __VN_Texture3D *add();
    void removeFromOwner(__VN_Texture3D *texture);
    bool apply(__VN_Texture3D **made); // false: refused, and the dialog stays open

    // The follower's callback gets no pointer to the editor, so it finds it here. That allows one
    // editor at a time.
    static Texture3DEditor *open;
    __VN_Dialog *dialog;
    vn_DialogFollower follower;
    const TextureOwner owner;
    const __VN_Material *shownOn;
    __VN_Texture3D *edited, *sample;
    // Must stay declared before `fields` and `ramp`, which are initialised from it. The pointer
    // never changes, because the fields hold addresses inside this texture: new settings are
    // copied into it instead.
    __VN_Texture3D *const work;
    const std::vector<vn_RecordField> fields;
    vn_ColourRamp ramp;
    VN_UdfUiControls shader = {};
    // The five entries match the colours that followAnimation() compares. They follow the edited
    // texture, not the copy, so a difference means that the animation moved a colour and not that
    // the user did.
    VN_RGBA seen[5] = {}; // colours of the edited texture at `frame`
    int frame = VN_frameCurrent, view = SPHERE;
};
} // namespace

Texture3DEditor *Texture3DEditor::open = nullptr;
static int32_t colourModel = VN_COLOUR_RGB; // kept for the next time

// Ties each dialog item to an address inside the texture, which must therefore outlive the list.
// Rows with VN_CHOICE that share an address form one group: each names the value that its button
// stands for, so MARBLE, WOOD and CLOUD all write `kind`.
static std::vector<vn_RecordField> fieldsOf(__VN_Texture3D *texture)
{
    // These are values of the two mapping settings: 1, 2 and 3. Within this function ALPHA hides
    // the dialog item of the same name, which colourFields uses.
    enum : int { ALPHA = 1, INTENSITY, NONE };
    VN_Vector &scale = texture->scale, &rotation = texture->rotation, &translation = texture->translation;
    return {{MARBLE, &texture->kind, VN_CHOICE, VN_SOLID_MARBLE},
            {WOOD, &texture->kind, VN_CHOICE, VN_SOLID_WOOD},
            {CLOUD, &texture->kind, VN_CHOICE, VN_SOLID_CLOUD},
            {SCALE_X, &scale.x},
            {SCALE_Y, &scale.y},
            {SCALE_Z, &scale.z},
            {ROTATION_X, &rotation.x, VN_VALUE, 0, DEGREE},
            {ROTATION_Y, &rotation.y, VN_VALUE, 0, DEGREE},
            {ROTATION_Z, &rotation.z, VN_VALUE, 0, DEGREE},
            {TRANSLATION_X, &translation.x},
            {TRANSLATION_Y, &translation.y},
            {TRANSLATION_Z, &translation.z},
            {EFFECTS_BY_ALPHA, &texture->effectMapping, VN_CHOICE, ALPHA},
            {EFFECTS_BY_INTENSITY, &texture->effectMapping, VN_CHOICE, INTENSITY},
            {REFLECTION, &texture->reflection},
            {TRANSPARENCY, &texture->transparency},
            {ROUGHNESS, &texture->roughness},
            {FREQUENCY, &texture->frequency},
            {ANGLE, &texture->angle, VN_VALUE, 0, DEGREE},
            {TURBULENCE, &texture->turbulence},
            {ITERATIONS, &texture->nbIter},
            {EXPONENT, &texture->exponent},
            {BLENDING_ALWAYS, &texture->alphaMapping, VN_CHOICE, NONE},
            {BLENDING_BY_ALPHA, &texture->alphaMapping, VN_CHOICE, ALPHA},
            {BLENDING_BY_INTENSITY, &texture->alphaMapping, VN_CHOICE, INTENSITY},
            {BLENDING, &texture->blending},
            {AMBIENT, &texture->ambient},
            {DIFFUSE, &texture->diffuse},
            {SPECULAR, &texture->specular}};
}

// ---- Copy settings to textures

// Copies all settings except the shader.
static void copySettings(__VN_Texture3D *from, __VN_Texture3D *to)
{
    // The shader pointer is put back at the end, so the target keeps its own shader whatever the
    // transfer does. The old user data is detached first and disposed of afterwards, so the
    // transfer finds an empty slot and can't leave the old data without an owner.
    __VN_UDF *shader = to->udf;
    __VN_UserNode *userData = std::exchange(to->userData, nullptr);
    VN_txt3dTransfer(from, to, VN_SHADERCOPY_NONE);
    VN_userDataDispose(&userData);
    to->udf = shader;
}

static void nameElement(__VN_Texture3D *texture, const std::string &name)
{
    vn_edNameElement(vn_elementOf(texture), chapters::textures3D, name.c_str());
}

// ---- Display

Texture3DEditor::Texture3DEditor(__VN_Dialog *shown, const TextureOwner &owner, const __VN_Material *material,
                                 __VN_Texture3D *texture, __VN_Texture3D *template3d)
    : dialog(shown), follower(shown, changed), owner(owner), shownOn(material), edited(texture),
      sample(template3d), work(VN_texture3DAllocate()), fields(fieldsOf(work)), ramp(shown, RAMP, work)
{
    // Without a model there is nothing to render, key or remove from, so these three are greyed
    // for a texture edited alone.
    for (const int item : {int(PREVIEW), int(KEY), int(REMOVE)})
        VN_setStateGhost(dialog, item, !owner.model);
    VN_setStateGhost(dialog, CUSTOM, /*ghost=*/1);
    reset(edited ? edited : sample);

    // Set after reset() has filled the dialog, so changed() does nothing while the fields are
    // still being set up.
    open = this;
    for (const vn_RecordField &field : fields)
        follower.follow(field.item);
    for (const int item : colourFields.values)
        follower.follow(item);
    follower.follow(colourFields.alpha);
}

Texture3DEditor::~Texture3DEditor()
{
    open = nullptr;
    VN_txt3dFree(nullptr, work);
}

// Runs when a followed field changes. It stores first, so that the ball is drawn with the new
// number.
int Texture3DEditor::changed(__VN_Dialog *)
{
    if (open) {
        open->store();
        open->draw();
    }
    return 1;
}

// Fills the copy from the source, or from the defaults if that is null, and shows it. The source
// is only read, so load() can free it right after. Name, remembered colours and animation marks
// come from `edited` even when the source is a loaded file.
void Texture3DEditor::reset(__VN_Texture3D *source)
{
    copySettings(source ? source : &VN_defaultTxt3d, work);
    // copySettings() leaves the shader alone, so it is replaced here by a separate copy, which the
    // user can change without touching the source's shader. Without a source there is none.
    VN_udfDispose(std::exchange(work->udf, source ? VN_udfCopy(source->udf) : nullptr));
    const __VN_Elem *elem = vn_elementOf(edited);
    // An edited texture keeps the name of its element. A new one gets an unused name starting from
    // "t3d".
    VN_strSet(&work->name, elem && elem->listNode
                               ? elem->listNode->name
                               : VN_elemdictGetNewName(vn_currentDict(), chapters::textures3D, "t3d"));
    if (edited)
        std::copy(std::begin(edited->colors), std::end(edited->colors), seen);
    follower.showAnimation(edited, VN_SOURCE_TEXTURE3D);
    VN_setTexed(dialog, NAME, work->name);
    show();
}

void Texture3DEditor::show()
{
    vn_recordShow(dialog, fields);
    vn_colourFieldsShowLabels(dialog, colourFields, colourModel);
    vn_colourFieldsSet(dialog, colourFields, colourModel, *ramp.chosen());
    grey();
    showShader();
}

void Texture3DEditor::showShader()
{
    __VN_UDF *own = edited ? edited->udf : nullptr;
    // The shader controls must be numbered in a row from SHADER, as the other items are found by
    // adding 1, 2 and 3. Choices go into the slot of the copy, while the element is that of the
    // shader the edited texture has now.
    shader = {.activeItem = SHADER,
              .nameItem = SHADER + 1,
              .selectItem = SHADER + 2,
              .editItem = SHADER + 3,
              .removeItem = -1,
              .udfSlot = &work->udf,
              .chapter = &chapters::texture3DShaders,
              .element = vn_elementOf(own)};
    // Item -1 matches no click, so this call just brings the controls up to date.
    VN_udfUiHandleAction(dialog, &shader, /*count=*/1, /*item=*/-1);
}

void Texture3DEditor::grey()
{
    for (const vn_RecordField &field : fields) {
        // The condition below is true for FREQUENCY, ANGLE and TURBULENCE with a cloud, and for
        // ITERATIONS with wood. With marble it is false for all four. The range from item - 1 to
        // item + 2 relies on the numbering of the neighbouring items in the dialog.
        const bool isStretched = field.item == FREQUENCY || field.item == ANGLE || field.item == TURBULENCE;
        if (isStretched || field.item == ITERATIONS)
            vn_recordGrey(dialog, field, field.item - 1, field.item + 2,
                          work->kind == (isStretched ? VN_SOLID_CLOUD : VN_SOLID_WOOD));
    }
}

void Texture3DEditor::draw()
{
    ramp.draw();
    if (!vn_itemIsOn(dialog, SHOWS_PICTURE)) {
        vn_ballHide(dialog, BALL);
        return;
    }
    // The sphere needs a material to lie on, and takes the default one if none was given. The
    // slices are made from the texture alone; a view that is neither SPHERE nor SLICE_X gives the
    // z slice.
    const int size = vn_ballSize(dialog, BALL);
    vn_ballDraw(dialog, BALL,
                view == SPHERE ? vn_ballOfTexture(shownOn ? *shownOn : VN_defaultMaterial, *work, size)
                               : vn_sliceOfTexture(*work, view == SLICE_X ? 'x' : 'z', size));
}

// ---- Input

// Takes animated colours at another frame. The dialog updates numbers by itself, but all colours share one set of
// fields.
void Texture3DEditor::followAnimation()
{
    // The exchange records the current frame and compares the former one with it, so the work is
    // done once per frame change. A new texture has no animation to follow.
    if (!edited || std::exchange(frame, VN_frameCurrent) == VN_frameCurrent)
        return;
    for (size_t i = 0; i < 5; ++i) {
        // Just the colours that differ from those seen last are taken over. If the animation moves
        // colour 2 and the user has changed colour 4, the copy gets the new colour 2 and keeps the
        // user's colour 4.
        const VN_RGBA &colour = edited->colors[i];
        if (colour.red != seen[i].red || colour.green != seen[i].green || colour.blue != seen[i].blue ||
            colour.alpha != seen[i].alpha)
            work->colors[i] = seen[i] = colour;
    }
    vn_colourFieldsSet(dialog, colourFields, colourModel, *ramp.chosen());
}

void Texture3DEditor::store()
{
    // Must come before the colour fields are read: they may still show the numbers of the former
    // frame, which would then overwrite the animated colour in the copy.
    followAnimation();
    vn_recordStore(dialog, fields);
    // Limits typed iterations to 1 to 8: 0 becomes 1 and 20 becomes 8. This precedes the
    // turbulence update, which gets the copy with the corrected number.
    work->nbIter = std::clamp(work->nbIter, 1, 8);
    vn_colourFieldsTake(dialog, colourFields, colourModel, ramp.chosen());
    VN_updTxt3dTurb(work);
}

// ---- Files

void Texture3DEditor::load()
{
    const std::optional<vn_ChosenFile> file = vn_chooseElementFile(chapters::textures3D, "t3D");
    if (!file)
        return;
    __VN_Texture3D *loaded = VN_elemdictReadTexture3D(file->path.c_str());
    if (!loaded) {
        displayStatusWarning("Cannot load the requested 3D texture.");
        return;
    }
    // The file's shader is dropped before the reset, which then copies an empty slot. After
    // loading, the copy therefore has no shader.
    VN_udfDispose(std::exchange(loaded->udf, nullptr));
    reset(loaded);
    VN_txt3dFree(nullptr, loaded);
    // Comes after reset(), which shows the name of the edited texture or a new one. apply() reads
    // this field, so the file's name is the one proposed for the texture.
    VN_setTexed(dialog, NAME, file->name.c_str());
    VN_displayStatus("3D texture loaded.");
}

void Texture3DEditor::save()
{
    const std::optional<vn_ChosenFile> file =
        vn_chooseElementPlace(chapters::textures3D, "t3D", vn_typedText(dialog, NAME));
    if (!file)
        return;
    // The name is set before writing, as the whole copy goes to the file. handle() has already
    // stored the typed values.
    VN_strSet(&work->name, file->name.c_str());
    VN_setTexed(dialog, NAME, work->name);
    if (VN_elemdictWriteTexture3D(file->path.c_str(), work))
        VN_displayStatus("3D texture saved.");
    else
        displayStatusWarning("Cannot save the 3D texture.");
}

// ---- Textures of the scene

// Adds a new texture with the settings of the copy.
__VN_Texture3D *Texture3DEditor::add()
{
    __VN_Texture3D *made = VN_texture3DCopy(work);
    if (!made)
        return nullptr;
    // The texture joins the scene's list first, then gets its shader and its owner. With a
    // material it becomes a local texture, otherwise a global one of the model. Returns null if
    // the copy can't be made, so callers must check.
    VN_graflistAddData(vn_currentGrafList(), made, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    VN_copyT3DShader(made, made->udf);
    if (owner.material)
        vn_texture3Dlassociate(owner.material, made);
    else
        vn_texture3Dgassociate(owner.model, made);
    return made;
}

void Texture3DEditor::removeFromOwner(__VN_Texture3D *texture)
{
    // The link is cut before the test for other users, so this owner no longer counts. A texture
    // shared with another owner survives, otherwise it is disposed of, and the caller must not use
    // the pointer again.
    if (owner.material)
        VN_texture3Dldisassociate(owner.material, texture, VN_END_RELATION);
    else
        VN_texture3Dgdisassociate(owner.model, texture, VN_END_RELATION);
    if (!VN_texture3DStillUsed(texture))
        VN_edDisposeTexture3D(texture);
    vn_modelMarkChanged(owner.model, VN_CHANGED_TEXTURES);
}

// The two names are checked first, because they can be refused; a refusal leaves the texture's
// settings as they were. What follows depends on the case: update the edited texture, give the
// caller a new one through `made`, or add a new one to the scene.
bool Texture3DEditor::apply(__VN_Texture3D **made)
{
    __VN_Elem *elem = vn_elementOf(edited);
    if (!vn_renameElement(dialog, NAME, elem, VN_CHAP_TEXTURES3D))
        return false;
    if (!VN_udfUiChangeName(dialog, &shader, 1)) {
        showShader();
        return false;
    }
    store();
    const std::string name = vn_typedText(dialog, NAME);
    VN_strSet(&work->name, name.c_str());
    if (edited) {
        // The element's name after the renaming counts, not the typed text, so the copy agrees
        // with it before its settings are transferred.
        if (elem && elem->listNode)
            VN_strSet(&work->name, elem->listNode->name);
        copySettings(work, edited);
        // The shader is handed over separately, since copySettings() leaves the target's shader in
        // place.
        vn_udfHandOver(edited, chapters::textures3D, &edited->udf, &work->udf);
    } else if (made) {
        *made = VN_texture3DCopy(work);
        return true;
    } else if ((edited = add())) {
        // Naming needs the element, so it waits until add() has put the texture in the scene. From
        // here on `edited` is set, and a later OK updates this texture instead of adding another.
        nameElement(edited, name);
    }
    if (edited)
        VN_texture3DSetDirty(edited);
    if (owner.model)
        vn_modelMarkChanged(owner.model, VN_CHANGED_TEXTURES);
    return true;
}

// Renders with the settings of the copy by changing the scene for a moment. An edited texture is
// backed up in `former` and restored afterwards; a new one is added for the render and then
// removed.
void Texture3DEditor::renderPreview()
{
    store();
    __VN_Texture3D *shown = edited ? edited : add(), *former = edited ? VN_texture3DCopy(edited) : nullptr;
    __VN_UDF *own = edited ? edited->udf : nullptr;
    if (edited) {
        copySettings(work, edited);
        // The shader is only lent: texture and copy share it during the render.
        edited->udf = work->udf;
    }
    vn_renderEdited({owner.material ? VN_PREVIEW_LOCAL_TEXTURE3D : VN_PREVIEW_GLOBAL_TEXTURE3D, owner.model,
                     vn_modelCurrentMaterial(owner.model), nullptr, shown});
    if (edited) {
        // The texture's own shader must be put back explicitly, as copySettings() doesn't touch
        // it. Otherwise the texture would keep pointing to the shader of the copy.
        edited->udf = own;
        copySettings(former, edited);
        VN_txt3dFree(nullptr, former);
    } else if (shown) {
        removeFromOwner(shown);
    }
}

// ---- Input from the user

void Texture3DEditor::handle(int item)
{
    // The shader controls get the first chance. What they handle needs no further work here, so
    // neither the fields nor the ball are updated.
    if (VN_udfUiHandleAction(dialog, &shader, 1, item))
        return;
    // Typed values are taken before any action, so that saving, rendering or redrawing uses what
    // the user sees.
    store();
    if (vn_recordClick(dialog, fields, item)) {
        // Stored again so that the limits and the turbulence update also cover what the click
        // changed, before show() displays the result.
        store();
        show();
    } else if (item == RAMP) {
        const VN_Event *click = VN_activeDialEvent;
        // The function given to the ramp updates the turbulence and redraws, so the ball can
        // follow while the ramp is being changed.
        ramp.click(click->x, click->y, click->value, [this] {
            VN_updTxt3dTurb(work);
            draw();
        });
        vn_colourFieldsSet(dialog, colourFields, colourModel, *ramp.chosen());
        VN_updTxt3dTurb(work);
    } else if (item == COLOUR_MODEL) {
        vn_colourFieldsNext(dialog, colourFields, &colourModel);
    } else if (item == PALETTE) {
        // The picked colour needs no explicit store here if the fields are followed; the view
        // items below must be numbered in a row, as `view` holds the item itself.
        vn_colourFieldsPick(dialog, colourFields, colourModel);
    } else if (item >= SLICE_Z && item <= SPHERE) {
        view = item;
    } else if (item == SHOWS_PICTURE) {
        vn_flipItem(dialog, SHOWS_PICTURE);
    } else if (item == LOAD) {
        load();
    } else if (item == SAVE) {
        save();
    } else if (item == RESET) {
        reset(edited ? edited : sample);
    } else if (item == PREVIEW) {
        renderPreview();
    }
    draw();
}

bool Texture3DEditor::run(__VN_Texture3D **made)
{
    VN_dialogDraw(dialog);
    bool isKeyed = false;
    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        // Cancel after a key still counts as accepted, because apply() has already changed the
        // scene. The caller then keeps a default material it may have added.
        if (item == CANCEL)
            return isKeyed;
        if (item == REMOVE && edited) {
            removeFromOwner(edited);
            return true;
        }
        if (item == OK && apply(made))
            return true;
        if (item == KEY && apply(made)) {
            isKeyed = true;
            owner.material ? VN_savekeyLTexture3D(owner.model) : VN_savekeyGTexture3D(owner.model);
            // apply() has handed the shader over, so the copy is filled again from the texture
            // just accepted, and editing goes on from there.
            reset(edited);
        } else if (item == REMOVE) {
            // Reached when there is no texture to remove, as an existing one was handled above.
            displayStatusWarning(" No 3D texture is assigned to the current material.");
        } else if (item > 0 && item != OK && item != KEY) {
            handle(item);
        }
    }
}

// ---- Which texture is edited

static bool run(const char *title, const TextureOwner &owner, const __VN_Material *shownOn,
                __VN_Texture3D *edited, __VN_Texture3D *sample = nullptr, __VN_Texture3D **made = nullptr)
{
    const vn_UseRgbMode inRgb;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;
    VN_setTitle(dialog, title);
    // The editor is a temporary, so it is destroyed at the end of this statement, while the dialog
    // it refers to is still open.
    const bool isAccepted = Texture3DEditor(dialog, owner, shownOn, edited, sample).run(made);
    VN_dialogClose(dialog);
    vn_checkScene();
    VN_cleanUpTriangle(/*onlySelected=*/1);
    return isAccepted;
}

int VN_smallt3dEditor(__VN_GrafNode *node)
{
    __VN_Texture3D *texture = vn_texture3DOf(node);
    if (!texture)
        return 0;
    // No material is passed on, so draw() puts the texture on the default one.
    displayStatusWarning("Blendings are shown with the default material.");
    return run("Info 3D Texture", {}, /*shownOn=*/nullptr, texture);
}

void VN_txt3dDialog(int scope, __VN_Texture3D *texture, __VN_Texture3D **current)
{
    VN_displayStatus("");
    // With both pointers the given texture is just a sample: the user edits a new one, and an
    // accepted copy goes to *current without entering the scene.
    if (texture && current) {
        run("3D Solid Texture", {}, /*shownOn=*/nullptr, /*edited=*/nullptr, texture, current);
        return;
    }
    const vn_TextureTarget target =
        vn_textureTarget(VN_GRAF_TEXTURE3D, {"Select either a model or a 3D texture...",
                                             "3D textures need single selection mode.",
                                             "3DTextures edit in single select mode only."});
    if (target.texture)
        VN_smallt3dEditor(target.texture);
    if (!target.model)
        return;
    // Must live until the dialog is done: unless keep() is called, its destructor takes back a
    // default material that it added.
    vn_GivenMaterial given(target.model, scope);
    if (!given.material())
        return;
    // A global texture has no material as owner, which makes texture() return the model's own. The
    // material is still passed to run() to draw the sphere.
    const TextureOwner owner = {target.model, scope ? nullptr : given.material()};
    if (run(scope ? "3D Solid Texture (global)" : "3D Solid Texture (local)", owner, given.material(),
            owner.texture()))
        given.keep();
}
