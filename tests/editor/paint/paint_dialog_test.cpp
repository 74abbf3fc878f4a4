// The paint tool as its callers and users see it: from the call to the saved picture

#include <algorithm>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/matter/material.h"
#include "core/matter/texture2d_types.h"
#include "core/model/history.h"
#include "core/system/status.h"
#include "dialogs/browser.h"
#include "dialogs/dithering.h"
#include "dialogs/new_clip.h"
#include "dialogs/paint_grid.h"
#include "dialogs/save.h"
#include "dialogs/texture_paint.h"
#include "editor/paint.h"
#include "editor/paint/dialog.h"
#include "editor/paint/picture_view.h"
#include "editor/palette/picture_files.h"
#include "editor/ui/keymode.h"
#include "editor/ui/message_field.h"
#include "editor/ui/status.h"
#include "tests/editor/paint/paint_user.h"
#include "tests/one_command.h"

using namespace dialogs;

using enum dialogs::texture_paint::Item;

// Runs the paint tool as a user would and checks what it leaves in textures, saved pictures and
// undo steps. Most tests put a script into user.dialogs, with one inner list of actions for each
// dialog in the order of opening, then call VN_paint, which works through it until OK or DISCARD.
// An action that opens another dialog ends its list, and the following list belongs to that
// dialog. A few tests call parts of the tool without its dialog; they point the global
// vn_paintSession to a local session and must clear it before they return.
class PaintDialog : public PaintUser
{
  protected:
    void SetUp() override
    {
        PaintUser::SetUp();
        VN_defaultSupraKeys();
        // The model goes into the list as selected, because paintSelection passes no model and the
        // tool has to find it there.
        model = newModel("house");
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_SELECTED);
        bricks = writeSample("bricks");
        // An accepted picture keeps its file name but goes to db/PICTURES, so this differs from
        // the path in bricks and shows whether a texture was switched to the saved copy.
        saved = folder / "db/PICTURES/bricks";
    }

    // Fills the area in the middle with the foreground colour and leaves the dialog.
    static std::deque<std::deque<DialogUser::Action>> fill(int end)
    {
        // Tools are consecutive items, so a tool's number is added to TOOLS. The second list
        // answers the save dialog that follows OK. After DISCARD it is not needed, and the next
        // assignment to user.dialogs replaces it.
        return {{{TOOLS + int(VN_PAINT_FLOOD_FILL)}, {PICTURE}, {end}}, {{save::SAVE}}};
    }
    // Opens the tool for the selected model.
    static int paintSelection()
    {
        // Returns 1 if the user left with OK, even if no picture had to be written, and 0 after
        // DISCARD.
        return VN_paint(/*model=*/nullptr, /*texture=*/nullptr, /*shownTexture=*/nullptr, /*global=*/0,
                        /*attach=*/0);
    }
    static constexpr uint32_t white = 0xFFFFFFFF;

    __VN_Model *model;
    std::string bricks, saved;
};

TEST_F(PaintDialog, ASelectedModelShowsWhatWasPainted)
{
    __VN_LclMap *wall = addTexture(model, "wall", bricks);
    // The discarded run comes first, while the texture still names the original file, so a change
    // that leaks out of it would show in picName.
    user.dialogs = fill(DISCARD);
    EXPECT_EQ(0, paintSelection());
    EXPECT_EQ(bricks, wall->picName);

    user.dialogs = fill(OK);
    EXPECT_EQ(1, paintSelection());
    EXPECT_EQ(saved, wall->picName);
    vn_PaintPicture picture;
    ASSERT_TRUE(vn_paintTextureLoad(saved, &picture));
    // The fill stops at pixels of another colour. As no two neighbours are alike, it covers just
    // the pixel that was clicked, and the count is 1.
    EXPECT_EQ(1, std::ranges::count(picture.pixels, white)) << "each pixel had another colour";
}

TEST_F(PaintDialog, APictureThatWasSavedThereNeedsNoOtherFile)
{
    setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1);
    __VN_LclMap *wall = addTexture(model, "wall", bricks);
    // There are lists for the tool, the browser and the tool again, but none for a save dialog: OK
    // finds the picture already written under the typed name.
    user.dialogs = {{{TOOLS + int(VN_PAINT_FLOOD_FILL)}, {PICTURE}, {SAVE_PICTURE}},
                    {user.typed(browser::NAME, "mine"), {browser::OK}},
                    {{OK}}};
    EXPECT_EQ(1, paintSelection());
    const std::string mine = folder / "db/PICTURES/mine"; // where textures look for it
    // The texture takes over the name typed in the browser, not the name of the picture it had
    // before.
    EXPECT_EQ(mine, wall->picName);
    vn_PaintPicture picture;
    ASSERT_TRUE(vn_paintTextureLoad(mine, &picture));
    EXPECT_EQ(1, std::ranges::count(picture.pixels, white));
}

// Each call of the tool is an undo step, including the material made by the first one.
TEST_F(PaintDialog, ColoursOfVerticesAreUndone)
{
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({4, 4, 4}, {0, 0, 0}));
    VN_modelComputeBounding(model);
    VN_historySetActive(1);
    // Puts the number of materials before the colours of all corners, so an undo that forgets the
    // new material is noticed as well. Six faces with four corners would give 1 + 24 = 25 values.
    // The mesh is fetched from the model on each call, not kept.
    const auto look = [this] {
        const VN_Mesh &mesh = *static_cast<VN_Mesh *>(model->data[0]);
        std::vector<uint32_t> all = {uint32_t(model->nbMtrl)};
        for (int i = 0; i < mesh.nbPolygons; ++i)
            for (int k = 0; k < mesh.polygons[i].nbNodes; ++k)
                all.push_back(mesh.polygons[i].nodes[k].color);
        return all;
    };
    // Runs the tool inside one command, as a menu would, so that whatever it changes becomes a
    // single undo step, and returns the state afterwards.
    const auto paint = [&](std::deque<DialogUser::Action> actions) {
        user.dialogs = {std::move(actions)};
        inOneCommand([&] { paintSelection(); });
        return look();
    };
    // The last three values of inBlack are the button and the drag by 60 pixels to the right. The
    // middle button paints with the other colour, which is black here.
    const DialogUser::Action pen = {TOOLS + int(VN_PAINT_PEN)},
                             inBlack = {MODEL, -1, "", 0, gl::MIDDLEMOUSE, 60, 0};
    // The order matters: plain is read before the first call of the tool changes the mesh. The
    // local white hides the constant of the class and is a whole state, not one colour.
    const auto plain = look(), white = paint({pen, DialogUser::dragged(MODEL, 60, 0), {OK}});
    EXPECT_EQ(white, paint({{OK}})) << "nothing was painted";
    EXPECT_EQ(white, paint({inBlack, {DISCARD}}));
    const auto black = paint({inBlack, {OK}});
    EXPECT_NE(plain, white);
    EXPECT_NE(white, black);
    // Four calls were made, but the one without a stroke and the discarded one must leave no step.
    EXPECT_EQ(2, vn_historySteps());
    // The first value is 0 for undo and 1 for redo. From black, two undos lead over white to
    // plain, where the material is gone too, and two redos lead back to black.
    for (const auto &[redo, colours] :
         std::vector<std::pair<int, std::vector<uint32_t>>>{{0, white}, {0, plain}, {1, white}, {1, black}}) {
        ASSERT_TRUE(VN_historyUndoRedo(redo));
        EXPECT_EQ(colours, look());
    }
    VN_historyDispose();
    // Other tests run without a history, so it is emptied and switched off again.
    VN_historySetActive(0);
}

TEST_F(PaintDialog, WhatIsUndoneNeedsNoFile)
{
    __VN_LclMap *wall = addTexture(model, "wall", bricks);
    const int fillTool = TOOLS + int(VN_PAINT_FLOOD_FILL);
    // Both clicks in the picture are taken back, the second one after a change of the channels.
    // Nothing is left to save, so the script has no list for a save dialog; OK still counts as
    // accepted and returns 1.
    user.dialogs = {{{fillTool}, {PICTURE}, {UNDO}, {CHANNELS}, {PICTURE}, {UNDO}, {OK}}};
    EXPECT_EQ(1, paintSelection());
    EXPECT_EQ(bricks, wall->picName);
}

TEST_F(PaintDialog, ANewClipIsAPictureBesideTheModel)
{
    __VN_LclMap *wall = addTexture(model, "wall", bricks);
    const DialogUser::Action paintBlack = {PICTURE, -1, "", 0, gl::MIDDLEMOUSE};
    // NEW_CLIP interrupts the tool for the dialog that asks for the size. The third list continues
    // in the tool, where the new clip is now the one that gets painted.
    user.dialogs = {
        {{NEW_CLIP}},
        {user.typed(new_clip::WIDTH, "900"), user.typed(new_clip::HEIGHT, "32"), {new_clip::OK}}, // its size
        {{TOOLS + int(VN_PAINT_PEN)}, paintBlack, {CLIP_LIST}, {OK}},
        {{save::SAVE}}};
    EXPECT_EQ(1, paintSelection());
    // Looks at the texts of one recorded state of a dialog. SIZE is searched first because dialogs
    // without this item are recorded, too.
    const auto tellsHowToSeeAll = [](auto &texts) {
        const auto size = texts.find(SIZE);
        return size != texts.end() && size->second == "(900 by 32 pixels, z + drag moves it)";
    };
    EXPECT_TRUE(std::ranges::any_of(user.seen, tellsHowToSeeAll));
    vn_PaintPicture picture;
    ASSERT_TRUE(vn_paintTextureLoad(folder / "db/PICTURES/New_clip", &picture));
    EXPECT_EQ(900, picture.width);
    EXPECT_EQ(32, picture.height);
    // The new clip belongs to no texture, so its picture is saved under its own name while the
    // wall keeps its file, although the tool returned 1.
    EXPECT_EQ(bricks, wall->picName);
}

TEST_F(PaintDialog, APictureWithAPaletteIsPaintedInItsColours)
{
    setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1);
    const vn_Palette palette = {.entries = {{{0, 0, 0, 255}}, {{255, 0, 0, 255}}, {{255, 0, 0, 255}}}};
    const vn_IndexedPicture picture = {2, 2, {0, 1, 2, 1}}; // two entries have the same colour
    ASSERT_TRUE(vn_saveIndexedPicture(folder / "few.dgt", picture, palette));
    addTexture(model, "wall", bricks);
    // The tool is entered three times, with the browser in between for loading and for saving.
    // DISCARD at the end does no harm to again.dgt, which SAVE_PICTURE has written by then.
    user.dialogs = {{{LOAD_PICTURE}},
                    {user.typed(browser::NAME, "few.dgt"), {browser::OK}},
                    {{SAVE_PICTURE}},
                    {user.typed(browser::NAME, folder / "again.dgt"), {browser::OK}},
                    {{DISCARD}}};
    paintSelection();
    vn_IndexedPicture again;
    vn_Palette colours;
    ASSERT_TRUE(vn_loadIndexedPicture(folder / "again.dgt", /*image=*/0, &again, &colours));
    // Indexes are compared, not colours. Entries 1 and 2 are both red, so if the indexes were
    // looked up again from the colours, 0 1 2 1 might come back as 0 1 1 1.
    EXPECT_EQ(picture, again);
    EXPECT_EQ(palette.shown(1), colours.shown(1));
}

TEST_F(PaintDialog, AReducedPictureTakesTheColoursOfAnotherPalette)
{
    enum { APPLY = 3 };
    addTexture(model, "wall", writeSample("tiles", 16, 16));
    // Choosing the mode with indexes first asks how to dither. Back in the tool, the size of the
    // palette is typed before the entry of the menu is applied.
    user.dialogs = {{{MODE, VN_PAINT_INDEXES}},
                    {{dithering::PLAIN}, {dithering::OK}},
                    {user.typed(PALETTE_SIZE, "64"), {PALETTE_MENU, APPLY}, {DISCARD}}};
    paintSelection();
    // Actions that are left over would mean that a dialog of the script was not opened.
    EXPECT_TRUE(user.dialogs.empty());
    EXPECT_EQ("64", user.seen.back()[PALETTE_SIZE]);
}

// The row of a small picture is only as high as its text, and must still react to clicks.
TEST_F(PaintDialog, TheListOfClipsFollowsWhatIsUndoneThere)
{
    enum { COPY = 1, PASTE = 2 };
    __VN_LclMap *wall = addTexture(model, "wall", bricks),
                *roof = addTexture(model, "roof", writeSample("tiles"));
    // The wall is the chosen texture at first, so the last expectation can hold only if the tool
    // itself switches to the roof.
    model->gTxt = wall;
    // The fill goes to the clip whose row was clicked last. Pasting and undoing change the rows
    // before that click, so a list that is out of date would select another clip, and the wrong
    // texture would get a new name.
    user.dialogs = {
        {{CROP}, {CLIP_LIST}, {CLIP_LIST}, {NEW_CLIP}},
        {user.typed(new_clip::WIDTH, "64"), user.typed(new_clip::HEIGHT, "64"), {new_clip::OK}}, // its size
        {{CLIPBOARD_MENU, COPY},
         {CLIP_LIST},
         {CLIPS, 0},
         {CLIPBOARD_MENU, PASTE},
         {UNDO},
         {CLIPS, 2}, // where the second row is now
         {CLIP_LIST},
         {TOOLS + int(VN_PAINT_FLOOD_FILL)},
         {PICTURE},
         {OK}},
        {{save::SAVE}}};
    EXPECT_EQ(1, paintSelection());
    EXPECT_EQ(bricks, wall->picName);
    EXPECT_EQ(folder / "db/PICTURES/tiles", roof->picName);
    EXPECT_EQ(roof, model->gTxt) << "views show the chosen one";
}

TEST_F(PaintDialog, ATextureThatIsEditedIsPaintedAsItIsThere)
{
    __VN_LclMap *wall = addTexture(model, "wall", writeSample("tiles", 16, 16));
    // The copy is what an editor of textures would work on. It belongs to the test and is on no
    // model, hence the disposal without a model at the end.
    __VN_LclMap *edited = VN_textureCopy(wall);
    VN_strSet(&edited->picName, bricks.c_str());
    user.dialogs = fill(OK);
    // The first texture is painted and gets the new name; the one after it is the texture the
    // model shows meanwhile, and it must come out unchanged.
    EXPECT_EQ(1, VN_paint(model, edited, wall, /*global=*/1, /*attach=*/0));
    EXPECT_EQ(saved, edited->picName);
    EXPECT_EQ(folder / "elsewhere/tiles", wall->picName) << "until its editor accepts";
    VN_txt2dDispose(/*model=*/nullptr, &edited);
}

TEST_F(PaintDialog, ANewTextureIsOnTheModelOnlyWhileItIsPainted)
{
    __VN_LclMap *made = VN_textureAllocate();
    VN_strSet(&made->picName, bricks.c_str());
    // With isGlobal 0 the texture is attached to a material, so the model needs one.
    VN_mdlAddDefaultMaterial(model);
    for (const int isGlobal : {1, 0}) {
        // The round before has set the name to the saved picture. Without this reset the second
        // round could not tell whether anything was saved.
        VN_strSet(&made->picName, bricks.c_str());
        user.dialogs = fill(OK);
        EXPECT_EQ(1, VN_paint(model, made, /*shownTexture=*/nullptr, isGlobal, /*attach=*/1));
        EXPECT_EQ(saved, made->picName);
        // A count can't be negative, so a sum of 0 means that neither the model nor its material
        // has kept the texture.
        EXPECT_EQ(0, model->nbTxt + model->mtrl[0]->nbTexture2D);
        EXPECT_TRUE(!model->txt && !model->mtrl[0]->texture2D);
    }

    user.dialogs = fill(OK);
    EXPECT_EQ(1, VN_paint(/*model=*/nullptr, made, /*shownTexture=*/nullptr, /*global=*/1, /*attach=*/0))
        << "without a model";
    VN_txt2dDispose(/*model=*/nullptr, &made);
}

TEST_F(PaintDialog, WhatWentWrongIsNotWrittenOverBeforeTheNextPress)
{
    vn_PaintSession session;
    vn_paintSession = &session;
    vn_paintShowToolHelp(/*isForced=*/true);
    EXPECT_STREQ("Pen", VN_currentMsg);
    displayStatusWarning("A picture can't be read");
    session.tool = VN_PAINT_BLUR;
    // The help for the new tool is requested while the warning stands. It must wait, even though
    // it is forced.
    vn_paintShowToolHelp(/*isForced=*/true);
    EXPECT_STREQ("Pen", VN_currentMsg);
    // Notes a press of the user, which lets the waiting help appear without another call of
    // vn_paintShowToolHelp.
    vn_statusNoteInput();
    EXPECT_STREQ("Blur", VN_currentMsg);
    vn_paintSession = nullptr;
}

TEST_F(PaintDialog, EachControlCounts)
{
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({4, 3, 2}, {0, 0, 0}));
    VN_modelComputeBounding(model);
    addTexture(model, "wall", writeSample("tiles", 16, 12));
    // Operates the controls of the dialog in turn and leaves with DISCARD.
    user.dialogs = {DialogUser::eachControl(DIALOG, DISCARD)};
    VN_paint(nullptr, nullptr, nullptr, 0, 0);
}

// Cancel keeps the changes, too.
TEST_F(PaintDialog, TheGridFollowsItsDialog)
{
    addTexture(model, "wall", writeSample("tiles", 16, 12));
    // The 90 rows exceed the 12 rows of pixels in the picture. CANCEL ends the grid's dialog, and
    // the grid is then shown in the tool with these values.
    user.dialogs = {{{GRID}},
                    {user.typed(paint_grid::COLUMNS, "5"),
                     user.typed(paint_grid::ROWS, "90"),
                     {paint_grid::ORIGIN, 2},
                     {paint_grid::CANCEL}},
                    {{SHOW_GRID}, {DISCARD}}};
    VN_paint(nullptr, nullptr, nullptr, 0, 0);
    EXPECT_TRUE(user.dialogs.empty());
}

TEST_F(PaintDialog, HeldKeysGiveAToolForAWhile)
{
    vn_PaintSession session;
    vn_paintSession = &session;
    session.clip = vn_paintClipDummy();
    session.tool = VN_PAINT_BLUR;
    // The key counts as held for 99 queries and is released afterwards.
    gl::play({gl::press(gl::ZKEY), gl::polls(99), gl::release(gl::ZKEY)});
    gl::qread(nullptr);
    vn_paintCheckSupra();
    EXPECT_EQ(VN_PAINT_ZOOM, session.tool);
    // Each query uses up one step of the script, so this loop ends when the release is reached.
    // The check after it must then bring back the tool chosen before.
    while (gl::getbutton(gl::ZKEY)) {
    }
    vn_paintCheckSupra();
    EXPECT_EQ(VN_PAINT_BLUR, session.tool);
    vn_paintSession = nullptr;
}

TEST_F(PaintDialog, AHeldKeyShowsTheWholePicture)
{
    addTexture(model, "wall", bricks);
    user.inViews = [] { return std::to_string(vn_paintView.zoom) + " times as large"; };
    // With Z held, the right button makes the picture smaller. Two of these clicks change the zoom
    // before A has to fit the whole picture.
    const DialogUser::Action smaller = {.item = PICTURE, .button = gl::RIGHTMOUSE, .held = gl::ZKEY};
    user.dialogs = {{smaller, smaller, {.item = PICTURE, .held = gl::AKEY}, {DISCARD}}};
    VN_paint(nullptr, nullptr, nullptr, 0, 0);
}

// On the model and in the picture, with each button. The accepted text says what each of them does there.
TEST_F(PaintDialog, EachHeldKeyHasItsOwnDrags)
{
    VN_Mesh *cube = VN_meshCube({4, 3, 2}, {0, 0, 0});
    for (int i = 0; i < cube->nbPolygons; ++i)
        for (int k = 0; k < 4; ++k) {
            // The corners get (0.5, 0.5), (0.9, 0.5), (0.9, 0.7) and (0.5, 0.7), so each face of
            // the cube shows the same part of the picture.
            cube->polygons[i].nodes[k].u =
                k == 1 || k == 2 ? 0.9f : 0.5f; // a corner in the middle, where drags begin
            cube->polygons[i].nodes[k].v = k > 1 ? 0.7f : 0.5f;
        }
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube);
    VN_modelComputeBounding(model);
    addTexture(model, "wall", writeSample("tiles", 16, 12))->method = VN_T2D_UV;

    // The distances differ in x and y, so exchanged directions would give another result.
    const auto drag = [](int item, int key, int button) {
        return DialogUser::Action{.item = item, .button = button, .byX = 31, .byY = 14, .held = key};
    };
    // The 0 at the end stands for no held key. Two places, 13 keys and three buttons make 78
    // drags.
    const std::initializer_list<int> keys = {gl::TKEY,     gl::XKEY, gl::CKEY, gl::VKEY, gl::MKEY,
                                             gl::SPACEKEY, gl::SKEY, gl::GKEY, gl::HKEY, gl::OKEY,
                                             gl::PKEY,     gl::ZKEY, 0};
    std::deque<DialogUser::Action> actions = {{SHOW_HANDLES}, drag(MODEL, gl::GKEY, gl::LEFTMOUSE)};
    for (const int item : {PICTURE, MODEL})
        for (const int key : keys)
            for (const int button : {gl::RIGHTMOUSE, gl::MIDDLEMOUSE, gl::LEFTMOUSE})
                actions.push_back(drag(item, key, button));
    actions.push_back({DISCARD});
    user.dialogs = {actions};
    VN_paint(nullptr, nullptr, nullptr, 0, 0);
    EXPECT_TRUE(user.dialogs.empty());
}

TEST_F(PaintDialog, PolygonsAreOutlinedWhereTheirTextureShowsThePicture)
{
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshSphere(5, 6, 8));
    VN_modelComputeBounding(model);
    __VN_LclMap *texture = addTexture(model, "wall", writeSample("tiles", 16, 12));
    texture->uScale = 1.3f;
    texture->vScale = 0.8f;
    texture->uOffset = 0.1f;
    const DialogUser::Action selectAll = {.item = MODEL, .held = gl::SKEY};
    for (const VN_T2dMethod method : {VN_T2D_XY, VN_T2D_CYLINDRICAL, VN_T2D_SPHERICAL})
        for (const bool isSwapped : {false, true}) {
            texture->method = int16_t(method);
            texture->uvSwap = isSwapped;
            // The two repeats change places together with the axes, so a mix-up of u and v would
            // show in the outlines.
            texture->uRepeat = isSwapped ? 1 : 2;
            texture->vRepeat = isSwapped ? 2 : 1;
            // Comes after the changes to the placement, so that the model is wrapped with the
            // method and repeats of this round.
            VN_txt2dSetWrap(model, texture);
            user.dialogs = {{{SHOW_HANDLES}, selectAll, {DISCARD}}};
            VN_paint(nullptr, nullptr, nullptr, 0, 0);
        }
}
