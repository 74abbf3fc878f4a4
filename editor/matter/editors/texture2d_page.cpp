/*
 * Runs the dialog page on which a 2D texture is edited. load() makes a private copy in work, and
 * the page edits that copy, while source remembers the texture it came from. A table of fields
 * ties dialog items to members of the copy: show() fills the dialog from it, store() reads the
 * dialog back. handle() takes a clicked item, stores what was typed, carries out the command and
 * then usually shows and draws again. The picture lives in a crop view, and isFound tells whether
 * its size and alpha channel may be relied on.
 */
#include "editor/matter/editors/texture2d_page.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/typed_text.h"
#include "core/geometry/mesh.h"
#include "core/matter/own_looks.h"
#include "core/matter/own_picture.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/picture/crop_view.h"
#include "core/picture/picture.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/texture_file_2d.h"
#include "draw/interface_colours.h"
#include "editor/database/chosen_file.h"
#include "editor/matter/editors/element_dialog.h"
#include "editor/matter/udf.h"
#include "editor/paint.h"
#include "editor/picture/crop_view.h"
#include "editor/render/shader_preview.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/run_dialog.h"
#include "platform/gl/gl.h"

namespace
{
using enum dialogs::texture_file_2d::Item;
enum PopupMenu : int { MASKING_MENU = 1, EFFECTS_MENU, METHOD_MENU };
// ALPHA also serves as the entry number when grey() disables that line of the two menus, so these
// values have to follow the order of the menu entries.
enum : int { ALPHA = 1, INTENSITY, NO_MASK }; // values of masking and effectChannel
constexpr int cropItems[] = {CROP_U_MIN, CROP_U_MAX, CROP_V_MIN, CROP_V_MAX};
// One degree: a rotation of 90 degrees is 90 * 0.0174532925 = 1.5708 radians.
constexpr float DEGREE = 0.0174532925f; // in radians

// A number between first and last in the dialog, greyed together with its label and slider. The
// pointer to member lets one constant table serve whichever copy is being edited.
struct Amount {
    int item, first, last;
    float __VN_LclMap::*value;
};
// fieldsOf() and grey() both run through this table, so a new row is shown, stored and greyed for
// reflection maps without further code.
constexpr Amount amounts[] = {
    {TRANSPARENCY, TRANSPARENCY_LABEL, TRANSPARENCY_SLIDER, &__VN_LclMap::transparency},
    {REFLECTION, REFLECTION_LABEL, REFLECTION_SLIDER, &__VN_LclMap::reflection},
    {ROUGHNESS, ROUGHNESS_LABEL, ROUGHNESS_SLIDER, &__VN_LclMap::roughness},
    {BLENDING, BLENDING_LABEL, BLENDING_SLIDER, &__VN_LclMap::blending},
    {AMBIENT, AMBIENT_LABEL, AMBIENT_SLIDER, &__VN_LclMap::ambient},
    {DIFFUSE, DIFFUSE_LABEL, DIFFUSE_SLIDER, &__VN_LclMap::diffuse},
    {SPECULAR, SPECULAR_LABEL, SPECULAR_SLIDER, &__VN_LclMap::specular}};
} // namespace

// The callback changed() gets no page, so it finds the current one here. This allows for one page
// at a time.
vn_Texture2DPage *vn_Texture2DPage::open = nullptr;

// Ties dialog items to members of the texture by address. The result is valid only as long as that
// texture lives, which is why load() builds it again for each new copy.
static std::vector<vn_RecordField> fieldsOf(__VN_LclMap *texture, int32_t *frame)
{
    // The first three items share the member anim: each is one choice, with the value that it
    // stands for. VN_ENTRY fields name their popup menu instead.
    std::vector<vn_RecordField> fields = {{STILL, &texture->anim, VN_CHOICE, VN_T2D_STILL},
                                          {IN_SEQUENCE, &texture->anim, VN_CHOICE, VN_T2D_NUMBERED},
                                          {SCRIPT, &texture->anim, VN_CHOICE, VN_T2D_SCRIPT},
                                          {FRAME, frame},
                                          {U_SCALE, &texture->uScale},
                                          {V_SCALE, &texture->vScale},
                                          {U_OFFSET, &texture->uOffset},
                                          {V_OFFSET, &texture->vOffset},
                                          {U_REPEAT, &texture->uRepeat},
                                          {V_REPEAT, &texture->vRepeat},
                                          {SWAP, &texture->uvSwap},
                                          {INTERPOLATE, &texture->interpolate},
                                          {LIVE_VIDEO, &texture->glFlagB},
                                          {ROTATION, &texture->rotation, VN_VALUE, 0, DEGREE},
                                          {REFLECTION_MAP, &texture->refMap},
                                          {METHOD, &texture->method, VN_ENTRY, METHOD_MENU},
                                          {EFFECTS_FOLLOW, &texture->effectChannel, VN_ENTRY, EFFECTS_MENU},
                                          {MASKING, &texture->masking, VN_ENTRY, MASKING_MENU},
                                          {FORCE, &texture->forceTransparency},
                                          {DISPLACE, &texture->dialogFlag70}};
    for (const Amount &amount : amounts)
        fields.push_back({amount.item, &(texture->*amount.value)});
    return fields;
}

// Reflection maps differ from other textures in two ways here: grey() enables other numbers for
// them, and showShader() offers shaders from another chapter.
static bool isReflection(const __VN_LclMap &texture)
{
    return texture.method == VN_T2D_TRACED_REFLECTION || texture.method == VN_T2D_REFLECTION;
}

// Returns the first model with coordinates of its own that shows the texture. Other models would change its method.
static __VN_Model *surfaceWith(const __VN_LclMap *texture)
{
    for (__VN_Model *user : vn_modelsWithTexture(texture))
        if (user->type == VN_MODELTYPE_MESH || user->type == VN_MODELTYPE_PATCH ||
            user->type == VN_MODELTYPE_NURBS_SURFACE)
            return user;
    return nullptr;
}

// ---- Construction

vn_Texture2DPage::vn_Texture2DPage(__VN_Dialog *shown, __VN_Model *owner, const __VN_Material *material)
    : dialog(shown), follower(shown, changed), model(owner), surface(owner),
      frame(std::max(VN_frameCurrent, 1))
{
    // areaOfView() reads dialog, which the initialisers have already set.
    view = vn_cropViewMake(areaOfView());
    view->material = material;
    VN_setStateGhost(dialog, CURRENT, /*ghost=*/1);
    // Without a model there is nothing to map the texture onto, so the method can't be chosen.
    VN_setStateGhost(dialog, METHOD, !model);
    open = this;
}

// open is cleared first, so that changed() can't reach a page whose copy and view are being
// disposed of. work is still null if load() never ran.
vn_Texture2DPage::~vn_Texture2DPage()
{
    open = nullptr;
    VN_txt2dDispose(nullptr, &work);
    vn_cropViewFree(view);
}

// Converts the item's place to coordinates within the dialog and leaves out a border of one pixel.
// With dialog->x1 = 100 and an area from 110 to 210, x is 99 and the result runs from 11 to 109,
// where the whole item would run from 10 to 110.
VN_Irect vn_Texture2DPage::areaOfView() const
{
    const VN_Scroll *area = vn_dialogItem(dialog, AREA);
    const int x = dialog->x1 - 1, y = dialog->y1 - 1;
    return {area->x1 - x, area->x2 - x - 2, area->y1 - y, area->y2 - y - 2};
}

// Called for changes to the dialog. work is null until the first load(), and there is nothing to
// draw before that.
int vn_Texture2DPage::changed(__VN_Dialog *)
{
    if (open && open->work) {
        const VN_Irect area = open->areaOfView();
        if (area.xmax - area.xmin + 1 != open->view->viewWidth) // the fonts of the screen have changed
            vn_cropMoveTo(open->view, area);
        // Moving the view leaves the crop box to be placed again, which store() does from the
        // typed numbers before draw() shows the result.
        open->store();
        open->draw();
    }
    return 1;
}

void vn_Texture2DPage::load(__VN_LclMap *texture)
{
    source = texture;
    // If no suitable model uses the texture, surface keeps its former value. A model given to the
    // constructor is never replaced.
    if (__VN_Model *shown = model ? nullptr : surfaceWith(texture)) // settings from a file have no models
        surface = shown;
    follower.showAnimation(texture, VN_SOURCE_TEXTURE2D);
    __VN_LclMap *copy = texture ? VN_textureCopy(texture) : VN_textureAllocate();
    if (!copy)
        return;
    // The former copy goes only after the new one exists, so a failed copy leaves work pointing to
    // a live texture.
    VN_txt2dDispose(nullptr, &work);
    work = copy;
    work->glTexId = texture ? texture->glTexId : -1;
    if (!texture)
        VN_strSet(&work->name, VN_elemdictGetNewName(vn_currentDict(), chapters::textures2D, "t2d"));
    // A texture listed in a dictionary goes by the name of its list node, which replaces the name
    // that came with the copy.
    const __VN_Elem *elem = vn_elementOf(texture);
    if (elem && elem->listNode)
        VN_strSet(&work->name, elem->listNode->name);
    isChosen = false;

    // The old entries point into the copy just disposed of, so they must be replaced before show()
    // or store() uses them.
    fields = fieldsOf(work, &frame);
    VN_setTexed(dialog, NAME, work->name);
    VN_setTexed(dialog, PICTURE, work->picName);
    show();
    showPicture(/*force=*/true);
    for (const vn_RecordField &field : fields)
        follower.follow(field.item);
}

// Replaces the settings of the edited texture by others.
void vn_Texture2DPage::replace(__VN_LclMap *settings)
{
    // load() makes its argument the source, but these settings are a temporary texture that the
    // caller still owns and disposes of. The real source is therefore put back afterwards.
    // handle() calls show() after this, which sets up the shader controls again with the restored
    // source.
    __VN_LclMap *own = source;
    load(settings);
    source = own;
    follower.showAnimation(own, VN_SOURCE_TEXTURE2D);
    work->glTexId = own ? own->glTexId : -1;
    // Must follow load(), which clears the flag.
    isChosen = true;
}

bool vn_Texture2DPage::hasPicture() const
{
    // The placeholder name counts as no picture, just like an empty name.
    return !vn_textIsEmpty(work->picName) && std::string(work->picName) != vn_noPicture;
}

// ---- Display

void vn_Texture2DPage::show()
{
    // The wrap and the effects are brought up to date before the fields are filled, so the dialog
    // shows the values as they are after these calls.
    VN_txt2dSetWrap(surface, work);
    VN_updTxt2dEffects(work);
    vn_recordShow(dialog, fields);
    vn_cropViewChangeScale(view, work->uScale, work->vScale);
    vn_cropViewTranspose(view, work->uvSwap);
    // Bit 0 stands for U and bit 1 for V, in the order of the four buttons: alternating in V alone
    // gives 2, the third button. handle() splits the button number into the same bits.
    const int alternate = (work->uAlternate ? 1 : 0) + (work->vAlternate ? 2 : 0);
    for (int i = 0; i < 4; ++i)
        VN_setStateItem(dialog, ALTERNATES + i, i == alternate);
    vn_cropViewTileMode(view, alternate);
    for (int i = 0; i < 4; ++i)
        VN_setStateItem(dialog, VIEW_MODES + i, i == viewMode);
    vn_cropViewViewMode(view, viewMode, work);
    grey();
    showShader();
}

void vn_Texture2DPage::grey()
{
    // isFound is tested first because view->picture can be null without it. If no picture was
    // found, nothing is known about its alpha channel and the alpha entries stay available.
    const bool reflects = isReflection(*work), hasNoAlpha = isFound && !view->picture->alpha;
    // Takes the model given to the constructor, not surface, since fitting and the check for
    // coordinates concern the edited model itself.
    const auto *mesh =
        model && model->type == VN_MODELTYPE_MESH ? static_cast<const VN_Mesh *>(model->definition) : nullptr;
    const auto greyNumber = [this](int item, int first, int last, bool isGreyed) {
        for (const vn_RecordField &field : fields)
            if (field.item == item)
                vn_recordGrey(dialog, field, first, last, isGreyed);
    };
    greyNumber(FRAME, FRAME_LABEL, FRAME, work->anim == VN_T2D_STILL);
    // These ranges reach the neighbouring labels by arithmetic, so they depend on the order of the
    // dialog's item numbers.
    greyNumber(ROTATION, ROTATION - 1, ROTATION, !reflects);
    greyNumber(REFLECTION_MAP, REFLECTION_MAP - 1, REFLECTION_MAP + 2, !reflects);
    for (const Amount &amount : amounts)
        greyNumber(amount.item, amount.first, amount.last, reflects);

    for (const int item : {MASKING, EFFECTS_FOLLOW})
        VN_setPopMenuGhost(dialog, item, ALPHA, hasNoAlpha);
    // A mesh without texture coordinates can't change to UV, but the entry stays available if the
    // texture already has that method.
    VN_setPopMenuGhost(dialog, METHOD, VN_T2D_UV,
                       mesh && work->method != VN_T2D_UV && !vn_meshHasTextureCoordinates(mesh));
    VN_setStateGhost(dialog, FIT, !mesh || reflects || work->method == VN_T2D_UV);
    // The crop box can be edited only while the whole picture is shown. drag() and store() test
    // the same condition.
    for (const int item : cropItems)
        VN_setStateGhost(dialog, item, !isFound || viewMode != VN_CROPVIEW_WHOLE);
    VN_setStateGhost(dialog, UNCROP, !isFound || viewMode != VN_CROPVIEW_WHOLE);
    VN_setStateGhost(dialog, CROP_DIALOG, !isFound);
    VN_setStateGhost(dialog, PAINT, !isFound);
}

// Shows the controls for the shader, which is of another kind for reflection maps.
void vn_Texture2DPage::showShader()
{
    // The slot belongs to the copy, but the element is looked up through the source's shader.
    // Since udfSlot points into work, the controls must be set up again whenever load() replaces
    // it, which happens through show().
    __VN_UDF *own = source ? source->shader : nullptr;
    const VN_ChapKind chapter = isReflection(*work) ? VN_CHAP_ENVIRON_SHADERS : VN_CHAP_TEXTURE2D_SHADERS;
    shader = {.activeItem = SHADER,
              .nameItem = SHADER + 1,
              .selectItem = SHADER + 2,
              .editItem = SHADER + 3,
              .removeItem = -1,
              .udfSlot = &work->shader,
              .chapter = &VN_cid.id[chapter],
              .element = vn_elementOf(own)};
    VN_udfUiHandleAction(dialog, &shader, /*count=*/1, /*item=*/-1);
}

// Sets the crop box in the view and the texture's crop from the typed numbers.
void vn_Texture2DPage::setCropFromNumbers(bool isDrawn)
{
    const vn_DialogDrawing drawing(vn_dialogItem(dialog, AREA));
    vn_bindCrop(view, work, dialog, isDrawn && vn_isOpen(dialog) && viewMode == VN_CROPVIEW_WHOLE);
}

// Shows the crop window in the fields. The texture counts its rows from above, the fields from below.
void vn_Texture2DPage::showCrop(bool isDrawn)
{
    // Needs a picture in the view. With a height of 100 and cropV of 10 and 59, the fields get 99
    // - 59 = 40 and 99 - 10 = 89: turning the direction round also swaps the two ends, so the
    // smaller number stays first.
    const int width = view->picture->width, height = view->picture->height;
    const int wholePicture[] = {0, width - 1, 0, height - 1},
              window[] = {work->cropU[0], work->cropU[1], height - 1 - work->cropV[1],
                          height - 1 - work->cropV[0]};
    for (int i = 0; i < 4; ++i)
        VN_setTexed(dialog, cropItems[i], std::to_string(work->cropOn ? window[i] : wholePicture[i]).c_str());
    // Reads back the numbers just written, so it has to come after the loop.
    setCropFromNumbers(isDrawn);
}

// Loads the picture into the view, or a replacement if it can't be read. force false: not if the view has it already.
// Returns true for the picture itself.
bool vn_Texture2DPage::loadPicture(bool force)
{
    enum : int { NOTHING, FOUND };
    if (!hasPicture() || !vn_itemIsOn(dialog, SHOWS_PICTURE)) {
        VN_pictureDisposeRGBA(&view->picture); // its derived data is disposed of with the next picture
        return false;
    }
    vn_statusWork("Loading the texture, please wait...");
    // Noted before anything can fail, so that handle() doesn't try an unreadable frame again at
    // each click.
    shownFrame = frame;
    VN_setFileName(work, frame);
    if (!work->fileName) {
        VN_pictureDisposeRGBA(&view->picture);
        VN_displayStatusError("This script can't be read: renders would fail.");
        return false;
    }
    const std::string path = vn_picturePath(work->fileName);
    const int shown = vn_cropViewNewPicture(view, path.c_str(), force);
    if (shown == NOTHING)
        VN_displayStatusError(" The texture file is not readable.");
    else
        VN_displayStatus("");
    // A replacement gives false too, so that its size and missing alpha channel don't change the
    // texture's settings.
    return shown == FOUND;
}

void vn_Texture2DPage::showPicture(bool force)
{
    isFound = loadPicture(force);
    if (isFound) {
        // Settings that rely on an alpha channel can't stay when the picture has none. Masking is
        // switched off, while the effects follow the intensity instead. This changes the copy, not
        // just the display.
        if (!view->picture->alpha && work->masking == ALPHA)
            work->masking = NO_MASK;
        if (!view->picture->alpha && work->effectChannel == ALPHA)
            work->effectChannel = INTENSITY;
        showCrop(false);
    } else { // the dialog may still have the numbers of another texture
        for (const int item : cropItems)
            VN_setTexed(dialog, item, "");
    }
    // Comes last, since greying depends on isFound and on the settings corrected above.
    show();
}

// Draws the buttons for the four ways to repeat the texture, each with two by two triangles.
void vn_Texture2DPage::drawTiles()
{
    for (int i = 0; i < 4; ++i) {
        const VN_Scroll *tile = vn_dialogItem(dialog, ALTERNATES + i);
        const vn_DialogDrawing drawing(tile);
        const bool isOn = vn_itemIsOn(dialog, ALTERNATES + i);
        const int half = (tile->x2 - tile->x1) / 2, inner = half - 4;
        vn_dialogFill(isOn ? VN_dialogDark : VN_dialogBack, tile->x1, tile->y1, tile->x2, tile->y2);
        vn_dialogColour(isOn ? VN_dialogBack : VN_dialogDark);
        for (int column = 0; column < 2; ++column)
            for (int row = 0; row < 2; ++row) {
                const int x = tile->x1 + 2 + column * half, y = tile->y1 + 2 + row * half;
                // The second column is mirrored if bit 0 of the button number is set, the second
                // row if bit 1 is. & binds more tightly than &&, so no brackets are needed. With a
                // tile 40 wide, half is 20 and inner 16: the second column starts at 22, and when
                // mirrored its right angle lies at 38.
                const bool turnsX = column && i & 1, turnsY = row && i & 2;
                const int cornerX = turnsX ? x + inner : x, farX = turnsX ? x : x + inner,
                          cornerY = turnsY ? y + inner : y, farY = turnsY ? y : y + inner;
                vn_dialogTriangle(cornerX, cornerY, farX, cornerY, cornerX, farY);
            }
    }
}

void vn_Texture2DPage::draw()
{
    if (!vn_isOpen(dialog))
        return;
    drawTiles();
    const VN_Scroll *area = vn_dialogItem(dialog, AREA);
    const vn_DialogDrawing drawing(area);
    if (view->picture)
        vn_cropViewDraw(view, /*handles=*/1);
    else
        vn_dialogFill(VN_dialogLight, area->x1 + 1, area->y1 + 1, area->x2 - 1, area->y2 - 1);
}

// ---- Input

void vn_Texture2DPage::store()
{
    // Reads the fields into the copy, then raises repeats and frame to at least 1. A typed 0 thus
    // becomes 1, which the dialog displays at the next show().
    vn_recordStore(dialog, fields);
    work->uRepeat = std::max<int16_t>(work->uRepeat, 1);
    work->vRepeat = std::max<int16_t>(work->vRepeat, 1);
    frame = std::max(frame, 1);
    VN_txt2dSetWrap(surface, work);
    VN_updTxt2dEffects(work);
    // Without a found picture the crop fields are empty, and in other view modes they are greyed,
    // so the stored crop is left alone.
    if (isFound && viewMode == VN_CROPVIEW_WHOLE)
        setCropFromNumbers(true);
}

bool vn_Texture2DPage::storeNames()
{
    // The texture's name is kept even if the shader's name is refused. In that case showShader()
    // sets up the shader controls again.
    VN_strSet(&work->name, vn_typedText(dialog, NAME).c_str());
    if (VN_udfUiChangeName(dialog, &shader, 1))
        return true;
    showShader();
    return false;
}

// ---- Pictures and files

void vn_Texture2DPage::choosePicture(const std::string &chosen)
{
    const bool isNumbered = work->anim == VN_T2D_NUMBERED;
    std::string name = work->anim == VN_T2D_SCRIPT ? chosen : vn_pictureInOwnFormat(chosen, isNumbered);
    // For a sequence, "sea.0001.pic" is stored as "sea.0001", so that the last dot is the one
    // before the number.
    if (isNumbered && name.ends_with(".pic")) // the number of the frame replaces what follows the last dot
        name.resize(name.size() - 4);
    VN_strSet(&work->picName, name.empty() ? vn_noPicture : name.c_str());
    // The crop window was measured in pixels of the former picture.
    work->cropOn = 0;
    isChosen = true;
    // The field must show the name as stored. Otherwise handle() would find a difference at the
    // next click and choose the picture again.
    VN_setTexed(dialog, PICTURE, work->picName);
    showPicture(/*force=*/true);
}

// The user chooses a picture. Those in the texture directory are stored without their path. Scripts and pictures in
// other formats keep their suffix.
void vn_Texture2DPage::browse()
{
    const bool isScript = work->anim == VN_T2D_SCRIPT;
    const auto chosen = vn_chooseElementFile(chapters::pictures, isScript ? "all" : "pic");
    if (!chosen)
        return;
    std::string path = isScript || !chosen->file.ends_with(".pic") ? chosen->file : chosen->path;
    // A picture outside the directory doesn't start with it and keeps its full path.
    const std::string directory = vn_picturePath("");
    if (path.starts_with(directory))
        path.erase(0, directory.size());
    choosePicture(path);
}

void vn_Texture2DPage::read()
{
    const std::optional<vn_ChosenFile> file = vn_chooseElementFile(chapters::textures2D, "t2D");
    if (!file)
        return;
    __VN_LclMap *read = VN_elemdictReadTexture2D(file->path.c_str());
    if (!read) {
        displayStatusWarning("Cannot load the requested texture.");
        return;
    }
    // The shader read from the file is dropped. Clearing the pointer keeps the copy and the later
    // disposal from using it again.
    VN_udfDispose(std::exchange(read->shader, nullptr));
    vn_texture2DUseOwnDatabase(VN_pDbiin, vn_currentDict(), read);
    VN_texture2DVerifyTexturePath(&VN_dbdir, vn_currentDict(), read);
    // replace() copies the settings, so the texture that was read is still owned here and disposed
    // of next.
    replace(read);
    VN_txt2dDispose(nullptr, &read);
    // Must follow replace(), which fills the field with the name of the loaded settings.
    // storeNames() later takes the name from this field.
    VN_setTexed(dialog, NAME, file->name.c_str());
    VN_displayStatus("Texture loaded.");
}

void vn_Texture2DPage::save()
{
    if (!hasPicture()) {
        displayStatusWarning(" Cannot save the NO_NAME texture.");
        return;
    }
    const std::optional<vn_ChosenFile> file =
        vn_chooseElementPlace(chapters::textures2D, "t2D", vn_typedText(dialog, NAME));
    if (!file)
        return;
    VN_strSet(&work->name, file->name.c_str());
    if (VN_elemdictWriteTexture2D(file->path.c_str(), work))
        VN_displayStatus(" Texture saved.");
    else
        displayStatusWarning(" Cannot save the texture.");
}

// ---- Commands

// Reflection maps have shaders of another kind. Deletes a shader that no longer fits, or returns to the former method.
void vn_Texture2DPage::askIfShaderMisfits(int formerMethod)
{
    // The copy already has the new method, so the former one is passed in for comparison. Changing
    // between the two kinds of reflection, or between two other methods, keeps the shader.
    const bool reflected = formerMethod == VN_T2D_TRACED_REFLECTION || formerMethod == VN_T2D_REFLECTION;
    if (!work->shader || isReflection(*work) == reflected)
        return;
    if (vn_dialogAskLoss("Incompatible shader types.", "Delete shader anyway ?", "", "Yes", "No") == 0) {
        VN_udfDispose(std::exchange(work->shader, nullptr));
        displayStatusWarning("Incompatible shader types. Deleted.");
    } else {
        // The menu still shows the refused method until handle() calls show().
        work->method = int16_t(formerMethod);
    }
}

void vn_Texture2DPage::drag()
{
    if (!isFound || viewMode != VN_CROPVIEW_WHOLE)
        return;
    const vn_DialogDrawing drawing(vn_dialogItem(dialog, AREA));
    VN_Irect crop = {};
    // The rectangle isn't used afterwards: setCropFromNumbers() takes the crop from the numbers in
    // the fields.
    vn_cropViewEventHandler(view, &crop, dialog, /*inCropDialog=*/0);
    setCropFromNumbers(true);
}

// Paints on a copy, which can come back with another picture.
void vn_Texture2DPage::paint()
{
    // The result is taken over only if the painter returns 1. replace() copies it, so the painted
    // texture is disposed of here either way, and a cancelled painting leaves work as it was.
    __VN_LclMap *painted = VN_textureCopy(work);
    if (painted && VN_paint(model, painted, source, VN_globalTextures, /*attach=*/!source) == 1)
        replace(painted);
    VN_txt2dDispose(nullptr, &painted);
}

void vn_Texture2DPage::fitToZone()
{
    // Scales and moves the texture to span the material's zone: a zone from 0.2 to 0.8 in U gives
    // a scale of 0.6 and an offset of 0.2. The initial values stand for the range 0 to 1, which
    // gives scale 1 and offset 0. Needs the model, so grey() disables the button without a mesh.
    float uMin = 0, vMin = 0, uMax = 1, vMax = 1;
    vn_getMaterialZone(model, work, &uMin, &vMin, &uMax, &vMax);
    work->uScale = uMax - uMin;
    work->vScale = vMax - vMin;
    work->uOffset = uMin;
    work->vOffset = vMin;
}

bool vn_Texture2DPage::handle(int item)
{
    // Kept from before the click, to find out below whether it changed the method or the kind of
    // animation.
    const int method = work->method, anim = work->anim;
    // The global holds the settings only during the call and is emptied right after it, so no
    // outdated copy remains there.
    VN_customPreviewArgs.texture2D = *work; // needed for the parameters of a shader
    const int belongsToShader = VN_udfUiHandleAction(dialog, &shader, 1, item);
    VN_customPreviewArgs.texture2D = {};
    if (belongsToShader)
        return true;
    store();
    // A typed name takes effect at the next click on any item that isn't the shader's. A missing
    // name counts as empty, so an untouched empty field isn't taken for a change.
    const std::string picture = vn_typedText(dialog, PICTURE);
    if (picture != (work->picName ? work->picName : ""))
        choosePicture(picture);
    else if (work->anim != VN_T2D_STILL && frame != shownFrame)
        showPicture(/*force=*/true);

    if (vn_recordClick(dialog, fields, item)) {
        // Brings the wrap and effects in line with the clicked value before the method and
        // animation are compared.
        store();
        if (item == METHOD)
            askIfShaderMisfits(method);
        if (work->anim != anim)
            choosePicture(vn_noPicture); // the former file has the wrong type
    } else if (item >= ALTERNATES && item <= LAST_ALTERNATE) {
        // Button 2 gives 2 & 1 = 0 for U and 2 >> 1 = 1 for V, the reverse of the sum in show().
        work->uAlternate = (item - ALTERNATES) & 1;
        work->vAlternate = (item - ALTERNATES) >> 1;
    } else if (item >= VIEW_MODES && item <= LAST_VIEW_MODE) {
        viewMode = item - VIEW_MODES;
    } else if (item == SHOWS_PICTURE) {
        vn_flipItem(dialog, SHOWS_PICTURE);
        showPicture(/*force=*/false);
    } else if (item == BROWSE) {
        browse();
    } else if (item == READ) {
        read();
    } else if (item == SAVE) {
        store();
        save();
    } else if (item == RESET) {
        // Drops the edits by copying the source again. Without a source, this starts another new
        // texture.
        load(source);
    } else if (item == AREA) {
        drag();
        // drag() has already drawn the crop box, so the page isn't shown and drawn again.
        return true;
    } else if (item == CROP_DIALOG) {
        {
            // The inner block ends the drawing before the crop dialog opens.
            const vn_DialogDrawing drawing(vn_dialogItem(dialog, AREA));
            vn_cropViewBoxOff(view); // it is drawn again at its new place
        }
        vn_cropDialog(view, dialog, work);
        showCrop(true);
    } else if (item == UNCROP) {
        // The window stays in cropU and cropV but no longer counts, so showCrop() writes the
        // limits of the whole picture.
        work->cropOn = 0;
        showCrop(true);
    } else if (item == PAINT) {
        paint();
    } else if (item == FIT) {
        fitToZone();
    } else {
        draw(); // doesn't fill the fields again, since the user may be typing
        return false;
    }
    show();
    draw();
    return true;
}
