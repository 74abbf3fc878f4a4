// Commands that only reorganise must not change the film, also for models that share textures with the changed ones,
// inherit them or are made of them.

#include <functional>
#include <set>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/curve_extraction.h"
#include "core/construction/live_trim.h"
#include "core/construction/surface_zip.h"
#include "core/database/reldata.h"
#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/edited_models.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "dialogs/boolean.h"
#include "dialogs/convert_patch.h"
#include "dialogs/merge_options.h"
#include "dialogs/symmetry_plane.h"
#include "dialogs/texture_coordinates.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/info_dialog.h"
#include "editor/model/commands.h"
#include "editor/model/instance_edit.h"
#include "samples/shapes.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/geometry/scripted_user.h"
#include "tests/editor/view/pointer.h"
#include "tests/formula.h"
#include "tests/one_command.h"
#include "tests/render/rendered_scene.h"

namespace
{

// Fixture that films a scene before and after a command and compares the two. SetUp makes four
// textured materials and a plain one, with pictures whose red and green tell the place on the
// picture, so a shifted or turned picture changes colours on the model. Tests build models with
// box, ball and place, put them into the scene with show, run a command, and pass two results of
// film to differing. History is active throughout, so most commands can be undone and compared
// again.
struct OwnLooks : RenderedScene {
    // Width and height of a frame in pixels. Film stores two values per pixel, so one frame takes
    // 2 * 160 * 160 = 51200 numbers.
    static constexpr int side = 160;
    // Indices into materials and textures, so the order must match the list of papers in SetUp.
    // The plain material comes after these four and is reached as materials.back(), as long as no
    // test has painted another one.
    enum Paper { PLANAR, ROUND, OWN, STILL };
    using Film = std::vector<std::vector<int>>; // red and green of all pixels, by frame

    // The base class must set up first, since the list, the pictures and the materials belong to
    // its scene. What is switched on here, such as the history and the scripted person, is
    // switched off again in TearDown.
    void SetUp() override
    {
        RenderedScene::SetUp();
        camera.position = {0, 0, 24};
        VN_defaultControl.xres = VN_defaultControl.yres = side;
        person.begin();
        VN_historySetActive(1);
        user.view = &view;
        VN_buttonLeft = gl::LEFTMOUSE;
        view.camera = &pointerCamera;
        view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)};
        view.grafList = VN_procData->grafIndex;

        // Red increases to the right, green downwards.
        for (const char *name : {"slides", "maps", "labels", "cards", "print"})
            writePicture(name, 24, 24);
        // Each material gets another way to find the place on its picture. The first and the last
        // are projected along an axis, so turning a model under them matters, while "labels" takes
        // the coordinates that the geometry carries itself.
        const std::pair<const char *, VN_T2dMethod> papers[] = {
            {"slides", VN_T2D_XY}, {"maps", VN_T2D_SPHERICAL}, {"labels", VN_T2D_UV}, {"cards", VN_T2D_XY}};
        for (const auto &[name, method] : papers) { // in the order of Paper
            __VN_Material *material = paint(name, 1, 1, 1);
            __VN_LclMap *texture = addTexture(material, name);
            texture->method = method;
            if (method == VN_T2D_XY) { // moves the border off the sides of boxes, where rounding would decide
                // An offset of -0.1 and a scale of 1.2 end at -0.1 + 1.2 = 1.1, which leaves a
                // margin of 0.1 beyond both ends of the range from 0 to 1.
                texture->uOffset = texture->vOffset = -0.1f;
                texture->uScale = texture->vScale = 1.2f;
            }
            VN_updTxt2dEffects(texture);
            VN_edModelSetLTexture2D(material, texture);
        }
        paint("plain", 1, 0, 0);
    }
    // The order matters: the history goes while its objects still exist, then pointers to textures
    // are cleared before these are freed, and the list is searched before the base class takes the
    // scene down. The frame range returns to 1 to 100 because some tests narrow it to frame 10.
    void TearDown() override
    {
        VN_historyDispose();
        VN_historySetActive(0);
        for (__VN_Model *model : models) // the scene frees the textures
            model->txt = nullptr;
        std::vector<__VN_Texture3D *> solids;
        for (const __VN_GrafNode *node : vn_nodes(list)) // with the copies, which have nodes
            if (node->type == VN_GRAF_MATERIAL)
                materials.push_back(vn_materialOf(node));
            else if (node->type == VN_GRAF_TEXTURE2D)
                textures.push_back(vn_texture2DOf(node));
            else if (node->type == VN_GRAF_TEXTURE3D)
                solids.push_back(vn_texture3DOf(node));
        // Several models and materials can refer to one solid texture. Clearing the pointers in a
        // loop of its own, before the first texture is freed, leaves no material with a pointer to
        // freed memory.
        for (__VN_Material *material : materials)
            material->texture3D = nullptr;
        for (__VN_Texture3D *solid : solids)
            VN_txt3dFree(nullptr, solid);
        VN_frameStart = 1;
        VN_frameEnd = 100;
        Pointer::under = nullptr;
        // The scripted user holds the address of the member view, which ends with this fixture, so
        // it has to be reset here.
        user = {};
        person.end();
        RenderedScene::TearDown();
    }

    // Takes position, angles and size in this order, though VN_modelSetState wants them the other
    // way round. It returns the model, so that a call can be nested in one that shows or stores
    // it.
    __VN_Model *place(__VN_Model *model, VN_Vector position, VN_Vector angles, VN_Vector size = {1, 1, 1})
    {
        VN_modelSetState(model, &size, &angles, &position);
        return model;
    }
    __VN_Model *box(const char *name, __VN_Model *father = nullptr)
    {
        Faces faces;
        // The three extents differ, so a quarter turn or two swapped axes would be visible in a
        // film.
        addBox(faces, {}, {1.4f, 1, 0.4f});
        __VN_Model *model = newModel(name, father);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, meshOfFaces(faces));
        return model;
    }
    __VN_Model *ball(const char *name)
    {
        __VN_Model *model = newModel(name);
        // The second parameter is squeezed from 0..1 into 0.02..0.98, so the rows of corners stop
        // a little short of both ends of the sphere. The radius is 1.3.
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH,
                              meshOver(16, 10, /*round=*/true,
                                       [](double u, double v) { return onSphere(u, 0.02 + 0.96 * v, 1.3); }));
        return model;
    }
    // Associates the material itself and not a copy. Models shown with the same Paper therefore
    // share one material and one texture, and a command that changes these for one model would be
    // seen on the others. Use withOwnMaterial or a copy where that isn't wanted.
    void show(__VN_Model *root, Paper material)
    {
        VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(root, materials[size_t(material)]);
    }

    Film film()
    {
        // Rendering needs the standalone mode and moves the current frame. Both are put back at
        // the end, so that a film taken between two commands doesn't influence the second one.
        const int32_t former = std::exchange(VN_standaloneRenderer, 1), frame = VN_frameCurrent;
        Film shots;
        // The frames are chosen here and don't depend on VN_frameStart and VN_frameEnd. An
        // animated picture stands elsewhere in each of them, so a lost animation shows even if one
        // frame still fits.
        for (const int each : {1, 10, 20}) {
            VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = int16_t(each);
            VN_sequenceRender();
            const VN_Picture &shot = picture(pictureName(each));
            // Red goes to the even places and green to the odd ones, row by row. Pixel (x, y)
            // starts at 2 * (y * side + x), which differing and lowerHalf rely on.
            int *pixels = shots.emplace_back(2 * side * side).data();
            for (int i = 0; i < side * side; ++i) {
                *pixels++ = shot.red[i];
                *pixels++ = shot.green[i];
            }
        }
        VN_standaloneRenderer = former;
        VN_frameCurrent = frame;
        return shots;
    }

    // Counts differing pixels whose neighbours mostly differ, too, as outlines may shift by a pixel.
    static int differing(const Film &a, const Film &b)
    {
        int count = 0;
        for (size_t frame = 0; frame < a.size(); ++frame) {
            const int *before = a[frame].data(), *after = b[frame].data();
            // A step of up to 12 in red and green is tolerated, so 100 against 112 counts as equal
            // and 100 against 113 as different.
            const auto differs = [&](int x, int y) {
                const int i = 2 * (y * side + x);
                return abs(before[i] - after[i]) > 12 || abs(before[i + 1] - after[i + 1]) > 12;
            };
            // The outermost pixels are left out, as the loop below looks at all eight neighbours
            // without checking the bounds.
            for (int y = 1; y < side - 1; ++y)
                for (int x = 1; x < side - 1; ++x) {
                    if (!differs(x, y))
                        continue;
                    int around = 0;
                    // k runs over a square of three by three pixels: k = 0 is the upper left
                    // neighbour, k = 4 the pixel itself and k = 8 the lower right one.
                    for (int k = 0; k < 9; ++k)
                        around += differs(x + k % 3 - 1, y + k / 3 - 1);
                    // A straight line one pixel wide yields 3 of 9 and is ignored. In a differing
                    // block of three by three pixels, the centre has 9, the middle of a side 6 and
                    // a corner 4, so 5 pixels are counted. A shift of a picture inside a model
                    // makes such areas, while a shifted outline doesn't.
                    count += around >= 6;
                }
        }
        return count;
    }

    // Takes the film by value, so the caller keeps the whole one for another comparison. It
    // blackens 51200 / 2 + 2 * 160 = 25920 numbers, which are the upper 81 of 160 rows: the upper
    // half and one row more, because the edge of a clipped model lies right at the middle.
    static Film lowerHalf(Film film)
    {
        for (std::vector<int> &pixels : film)
            std::fill_n(pixels.begin(), pixels.size() / 2 + 2 * side, 0);
        return film;
    }

    // Looks the node up at each call. Tests keep models rather than nodes, so they need not care
    // what a command or an undo does to the nodes. The cast is there because the lookup takes a
    // pointer that isn't const.
    __VN_GrafNode *nodeOf(const __VN_Model *model)
    {
        return VN_findGlData(list, const_cast<__VN_Model *>(model), VN_GRAF_MODEL);
    }
    // Replaces the selection. The mode must fit the number of models before the loop starts, as
    // the models are selected one after the other. Sons aren't selected with their father, which
    // lets a test see how a command treats those that merely inherit.
    void select(const std::vector<__VN_Model *> &chosen)
    {
        VN_graflistUnselectAll(list);
        VN_graflistSetMultiSelection(list, chosen.size() > 1);
        for (const __VN_Model *model : chosen)
            VN_selectGrafnode(list, nodeOf(model), VN_ONLY_NODE);
    }

    // Plays the person at the dialogs: tests assign the items to press to its dialogs before they
    // run a command that opens one.
    DialogUser person;
    // The view below points to this camera, so the two must live equally long.
    VN_Camera pointerCamera = vn_pointerCamera();
    __VN_Grafport view = {};
};

} // namespace

TEST_F(OwnLooks, GoAlongWhenMetaballsBecomeAMesh)
{
    __VN_Model *clay = vn_newMetaSystemModel(), *lump = vn_newMetaballModel();
    show(clay, ROUND);
    // The ball has to be in the scene before it can join the system, since the call wants its
    // node, which VN_graflistAddData returns.
    VN_metaballAddInSystem(VN_graflistAddData(list, lump, VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                           static_cast<VN_MetaSystem *>(clay->definition));
    select({clay});
    vn_convertMeta2Mesh();
    // The command doesn't return the mesh but leaves it selected. The check that follows makes
    // sure that it isn't still the system.
    __VN_Model *made = vn_modelOf(list->lastSelected);
    ASSERT_NE(made, clay);
    // Registers both roots with the fixture, whose TearDown goes through models. It stands before
    // the next assertion, because that one would leave the test when it fails.
    models.insert(models.end(), {clay, made});
    ASSERT_EQ(made->nbMtrl, 1);
    EXPECT_TRUE(made->mtrl[0]->texture2D);
}

// Two models share a material, and one or both are frozen. If both turn alike, the common material
// can be adapted in place. If only one does, it needs a copy of the material and one of the
// texture, so the list grows by 2. Without a turn or without a picture nothing may be copied.
TEST_F(OwnLooks, AreCopiedOnlyWhereAPictureWouldMove)
{
    const struct {
        const char *what;
        bool isPlain;
        VN_Vector angles;
        bool together;
        int more; // materials and textures
    } cases[] = {{"all that wear it", false, {0, 0, 0.5f}, true, 0},
                 {"turned", false, {0, 0, 0.5f}, false, 2},
                 {"moved", false, {}, false, 0},
                 {"plain", true, {0, 0, 0.5f}, false, 0}};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        __VN_Model *first = place(box(test.what), {1, 0, 0}, test.angles),
                   *second = place(box("other"), {}, test.angles);
        for (__VN_Model *each : {first, second})
            VN_graflistAddData(list, each, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Each case gets a fresh material, worn by these two models alone. With the fixture's own
        // one, the models of earlier cases would count as users as well and change the result.
        __VN_Material *material = vn_materialCopyWithTextures(
            test.isPlain ? materials.back() : materials[PLANAR], first, first, VN_WITHOUT_ANIMATION);
        for (__VN_Model *each : {first, second})
            VN_materialAssociate(each, material);
        // Counted after the models and the material have been added, so that the difference holds
        // nothing but what the command adds.
        const size_t before = list->byData.size();
        select(test.together ? std::vector{first, second} : std::vector{first});
        inOneCommand([&] { vn_freezeSelection(VN_FREEZE_ALL); });
        EXPECT_EQ(int(list->byData.size() - before), test.more);
        // Either the selected model keeps the very same object and nothing is added, or it gets
        // the copy. The model that stays behind isn't the one to get the copy.
        EXPECT_EQ(first->mtrl[0] == material, test.more == 0); // others may refer to the material by its name
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(list->byData.size(), before);
    }
}

// Here the edited model keeps its material and the others get a copy, but a single one between
// them. The second half repeats this with a picture that belongs to the model itself, where a son
// without one depends on that of its father.
TEST_F(OwnLooks, AreSharedByTheOthersWhenOneTakesCoordinates)
{
    __VN_Model *edited = box("edited"), *son = box("son"), *father = box("father"), *other = box("other");
    for (__VN_Model *each : {edited, son, father, other})
        VN_graflistAddData(list, each, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The son has no material of its own, so it shows those of its father. That must remain so: it
    // may not get copies when its father does.
    vn_modelJoinInPlace(nodeOf(father), nodeOf(son));
    __VN_Material *plain = materials.back(), *bumpy = materials[PLANAR];
    bumpy->texture2D->roughness = 1; // the others can't follow
    VN_updTxt2dEffects(bumpy->texture2D);
    for (__VN_Model *each : {edited, father, other})
        for (__VN_Material *material : {bumpy, plain})
            VN_materialAssociate(each, material);
    // The dialog works on the current material of the model, which must be the bumpy one at index
    // 0 and not the plain one that was associated last.
    vn_modelMakeMaterialCurrent(edited, 0);

    select({edited});
    person.dialogs = {{{dialogs::texture_coordinates::OK}}};
    DIALOGMeshUVTxtCoord(/*global=*/0);
    EXPECT_EQ(edited->mtrl[0], bumpy);
    EXPECT_NE(other->mtrl[0], bumpy);
    // The two models that weren't edited shared a material before and must share the copy now. The
    // plain material at index 1 isn't touched and stays common to all three.
    EXPECT_EQ(other->mtrl[0], father->mtrl[0]);
    EXPECT_EQ(other->mtrl[1], plain);
    EXPECT_EQ(son->nbMtrl, 0);

    __VN_Model *roof = box("roof"), *window = box("window", roof); // which shows the picture over its father
    VN_graflistAddData(list, roof, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_LclMap *print = newTexture("print");
    print->method = VN_T2D_XY;
    print->roughness = 1;
    VN_updTxt2dEffects(print);
    vn_textureLink(&roof->txt, &roof->gTxt, &roof->nbTxt, print);
    VN_edModelSetGTexture2D(roof, print);
    select({roof});
    person.dialogs = {{{dialogs::texture_coordinates::OK}}};
    DIALOGMeshUVTxtCoord(/*global=*/1);
    // The picture of the roof now goes by coordinates. The window, which had none of its own, must
    // have received one that is still projected, or its look would have changed with its father.
    EXPECT_EQ(roof->txt->method, VN_T2D_UV);
    ASSERT_NE(window->txt, nullptr);
    EXPECT_EQ(window->txt->method, VN_T2D_XY);
    // The textures are freed with the scene, so the window has to let go of its own before that.
    window->txt = nullptr;
}

// The looks of an instance come from its master and, failing that, from its father. Here the
// master is itself the son of its instance, so following both ways leads round in a circle. The
// search must end and report that nobody owns a material.
TEST_F(OwnLooks, AreSoughtOnceWhereAModelHangsOnItsInstance)
{
    __VN_Model *bolt = box("bolt"), *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    for (__VN_Model *each : {bolt, instance})
        VN_graflistAddData(list, each, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, bolt);
    vn_modelJoinInPlace(nodeOf(instance), nodeOf(bolt));
    EXPECT_EQ(vn_looksOf(bolt)[0].owner, nullptr);
}

// Only if the master has no material, the instance shows that of its own father.
TEST_F(OwnLooks, OfAnInstanceAreThoseOfItsMaster)
{
    for (const bool isBare : {false, true}) {
        SCOPED_TRACE(isBare);
        __VN_Model *master = box("master"), *father = place(box("father"), {}, {0, 0, 0.5f});
        __VN_Model *instance = newModel("instance");
        instance->role = VN_ALGO_INSTANCE;
        for (__VN_Model *each : {master, father, instance})
            VN_graflistAddData(list, each, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // With a material of its own, the master decides how the instance looks. Without one, the
        // instance shows the material and the picture of the father it is joined to below.
        if (!isBare)
            VN_materialAssociate(master, materials[ROUND]);
        __VN_Material *material =
            vn_materialCopyWithTextures(materials[PLANAR], father, father, VN_WITHOUT_ANIMATION);
        VN_materialAssociate(father, material);
        // The father wears a picture of its own on top of its material, so there are two things
        // that a bare instance would lose when it is cut off.
        vn_modelSetTextures(father,
                            std::vector{vn_textureCopyInScene(textures[OWN], father, VN_WITHOUT_ANIMATION)});
        VN_instSetRelation(instance, master);
        vn_modelJoinInPlace(nodeOf(father), nodeOf(instance));

        // Cuts the instance off and checks what it took along. The flag serves as the expected
        // number: one material and a picture if the master is bare, else none, since the master
        // still provides the look.
        const auto cut = [&] {
            select({instance});
            VN_cutSelected();
            EXPECT_EQ(instance->father, nullptr);
            EXPECT_EQ(instance->nbMtrl, isBare);
            EXPECT_EQ(instance->txt != nullptr, isBare);
        };
        inOneCommand(cut);
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(instance->nbMtrl, 0);
        EXPECT_EQ(instance->txt, nullptr);

        select({father});
        // Turning the father's geometry forces another material on it if the bare instance still
        // shows the old one. If the master has its own, nobody else wears the father's material,
        // and it can be changed in place.
        vn_freezeSelection(VN_FREEZE_ROTATION);
        EXPECT_EQ(instance->txt != nullptr, isBare) << "it has got a material";
        EXPECT_EQ(father->mtrl[0] == material, !isBare) << "with the picture turned";
        // Cutting now starts from an instance that already received its looks from the freeze. It
        // must still end up with exactly one material and not get a second one.
        cut();
    }
}

// After the cut, colouring one part must not colour the others or the former father.
TEST_F(OwnLooks, OfPartsThatAreCutAreTheirOwn)
{
    // The lid and the lock inherit from the chest. The tools are a group without geometry, whose
    // only part, the saw, has its own material.
    __VN_Model *chest = box("chest"), *lid = box("lid", chest), *lock = box("lock", chest),
               *tools = newModel("tools", chest), *saw = box("saw", tools);
    VN_graflistAddData(list, chest, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_materialAssociate(chest, materials[PLANAR]);
    VN_materialAssociate(saw, materials.back());
    const size_t before = list->byData.size();
    select({lid, lock, tools});
    inOneCommand(VN_cutSelected);
    // Both counts must be 1 for the product to be 1. The lines below read the first material of
    // each, so the test has to stop if one is missing.
    ASSERT_EQ(lid->nbMtrl * lock->nbMtrl, 1);
    std::set<const void *> all;
    for (const __VN_Model *each : {chest, lid, lock})
        all.insert({each->mtrl[0], each->mtrl[0]->texture2D});
    // Three models with one material and one texture each make six different addresses. If any two
    // still shared something, the set would be smaller.
    EXPECT_EQ(all.size(), 6u);
    EXPECT_EQ(tools->nbMtrl, 0) << "none of its parts would show it";
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(lid->nbMtrl, 0);
    EXPECT_EQ(list->byData.size(), before);
}

// Builds one crowded scene and runs many commands on it, one at a time. Each must leave the film
// as it was and be undone before the next. The large models stand in a grid with steps of 5, the
// small ones between its rows, so that each has its own place in the picture.
TEST_F(OwnLooks, StayWhateverReorganisesTheModels)
{
    // Two models with the same material, whose picture moves; two instances, one with a material of its own; and a son
    // that inherits it
    __VN_Model *plank = place(box("plank"), {-5, 5, 0}, {0, 0, 0.5f});
    // Turned and stretched unevenly at the same time, so that freezing it has to deal with both.
    __VN_Model *shelf = place(box("shelf"), {0, 5, 0}, {0, 0.4f, 0.3f}, {1.2f, 0.8f, 1});
    __VN_Model *wall = place(box("wall"), {-5, 0, 0}, {0, 0.3f, 0.2f});
    // The brick has no material and shows that of the wall. Freezing either one must not move the
    // picture on the other.
    __VN_Model *brick = place(box("brick", wall), {1, 1.8f, 0}, {0, 0, 0.4f}, {0.6f, 0.6f, 1});
    __VN_Model *twin = newModel("twin");
    twin->role = VN_ALGO_INSTANCE;
    for (__VN_Model *each : {plank, shelf, wall})
        show(each, PLANAR);
    VN_graflistAddData(list, twin, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(twin, plank);
    place(twin, {5, 5, 0}, {0, 0.3f, -0.4f});
    __VN_Model *cousin = newModel("cousin");
    cousin->role = VN_ALGO_INSTANCE;
    // This instance has its own material, although its master, the plank, has one too. When it is
    // expanded, the material of the instance must win.
    show(cousin, STILL);
    VN_instSetRelation(cousin, plank);
    place(cousin, {-5, 2.6f, 0}, {0, 0.2f, 0.3f}, {0.6f, 0.6f, 0.6f});
    // The first key repeats the offset that SetUp gave the texture. By the second key the picture
    // has moved by 0.5, so copies and converted coordinates must take the movement over.
    fill(animate(VN_CHAP_TEXTURES2D, vn_elementOf(textures[PLANAR])->index, VN_FCV_TEXTURE2D_U_OFFSET),
         {{0, -0.1f}, {1, 0.4f}});
    fill(animate(VN_CHAP_TEXTURES2D, vn_elementOf(textures[ROUND])->index, VN_FCV_TEXTURE2D_U_OFFSET),
         {{0, 0}, {1, 1.6f}});

    // Two round models, and two that are deformed
    __VN_Model *globe = place(ball("globe"), {0, 0, 0}, {0.4f, 0, 0.4f});
    __VN_Model *egg = place(ball("egg"), {5, 0, 0}, {0, 0.5f, 0.6f}, {1.4f, 0.9f, 1});
    __VN_Model *leaning = place(box("leaning"), {-5, -5, 0}, {0, 0, 0.2f});
    __VN_Model *drop = place(ball("drop"), {0, -5, 0}, {0, 0.8f, 0});
    for (__VN_Model *each : {globe, egg, drop})
        show(each, ROUND);
    show(leaning, PLANAR);
    for (__VN_Model *each : {leaning, drop}) {
        const int cells[3] = {1, 2, 1};
        const VN_LatInterp kinds[3] = {};
        VN_Lattice *lattice = vn_latticeAround(each, /*branch=*/false, cells, kinds);
        // Leans the lattice to the side: a point at y = 1 moves by 0.5 to the right, one at y = -1
        // by 0.5 to the left. The model shows the deformed shape while its own points stay as they
        // were, until the lattice is frozen.
        for (int i = 0; i < lattice->nx * lattice->ny * lattice->nz; ++i)
            lattice->points[i].x += 0.5f * lattice->points[i].y;
        vn_modelPutIntoLattice(each, /*branch=*/false, lattice);
    }
    __VN_Model *sail = newModel("sail");
    // From v = 0 to v = 1 the second argument grows from 0.6 to 1.6 and the third from -1 to 1, so
    // the surface is closed along u and widens along v.
    const auto cup = [](double u, double v) { return turned(u, 0.6 + v, 2 * v - 1); };
    VN_modelAddDefinition(sail, VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 5, cup));
    show(place(sail, {5, -5, 0}, {0.5f, 0, 0.3f}), OWN);

    __VN_Model *flag = newModel("flag");
    VN_Patch *flagLines =
        patchRound(8, 7, [](double u, double v) { return vector(3 * u - 1.5, 2 * v - 1, u * v); });
    // The function describes a sheet with two separate ends along u, so the patch must not be
    // closed in this direction. The matrix and then the surface have to be computed again after
    // the change.
    flagLines->uClosed = 0;
    VN_patchUpdateMatrix(flagLines);
    VN_patchUpdateSurface(flagLines);
    VN_modelAddDefinition(flag, VN_MODELTYPE_PATCH, flagLines);
    show(place(flag, {-5, -2.4f, 0}, {0, 0, 0.1f}), OWN);

    // A picture of a model over its material, and one that a mesh shares with a surface without such coordinates
    __VN_Model *poster = place(box("poster"), {0, 2.6f, 0}, {0, 0.3f, 0.3f}, {0.6f, 0.6f, 0.6f});
    __VN_Model *card = place(box("card"), {5, 2.6f, 0}, {0, 0, 0.3f}, {0.6f, 0.6f, 0.6f});
    __VN_Model *bowl = newModel("bowl");
    VN_modelAddDefinition(bowl, VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 5, cup));
    place(bowl, {0, -2.4f, 0}, {0.5f, 0, 0.3f}, {0.6f, 0.6f, 0.6f});
    for (__VN_Model *each : {card, bowl})
        show(each, STILL);
    VN_graflistAddData(list, poster, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Must come before the material "stone" is painted, after which materials.back() would no
    // longer be the plain one.
    VN_materialAssociate(poster, materials.back());
    __VN_LclMap *print = newTexture("print");
    print->method = VN_T2D_XY;
    VN_updTxt2dEffects(print);
    vn_textureLink(&poster->txt, &poster->gTxt, &poster->nbTxt, print);
    VN_edModelSetGTexture2D(poster, print);

    // Instances of the first of these with another material, and of a plain model with a picture
    __VN_Model *banner = newModel("banner"),
               *bare = place(box("bare"), {2.5f, 2.6f, 0}, {}, {0.5f, 0.5f, 0.5f}),
               *stamp = newModel("stamp");
    // In both pairs the instance adds something to the look of its master: the banner a material,
    // the stamp a picture. Expanding them has to combine the two in the right order.
    const std::pair<__VN_Model *, __VN_Model *> instances[] = {{banner, poster}, {stamp, bare}};
    VN_graflistAddData(list, bare, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    for (const auto &[instance, master] : instances) {
        instance->role = VN_ALGO_INSTANCE;
        VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_instSetRelation(instance, master);
    }
    place(banner, {-2.5f, 2.6f, 0}, {0, 0.2f, 0.3f}, {0.5f, 0.5f, 0.5f});
    place(stamp, {2.5f, 0, 0}, {0, 0.2f, 0.3f}, {0.5f, 0.5f, 0.5f});
    VN_materialAssociate(banner, materials[STILL]);
    __VN_LclMap *seal = vn_textureCopyInScene(print, stamp, VN_WITHOUT_ANIMATION);
    vn_textureLink(&stamp->txt, &stamp->gTxt, &stamp->nbTxt, seal);
    VN_edModelSetGTexture2D(stamp, seal);

    // Two with a marble texture, one of them mirrored, and one with another shape
    __VN_Model *pillar = place(box("pillar"), {5, -2.4f, 0}, {0.3f, 0.2f, 0.5f}, {0.6f, 0.6f, 0.6f}),
               *reversed = place(box("reversed"), {2.5f, -2.4f, 0}, {0.3f, 0.2f, 0.5f}, {-0.5f, 0.5f, 0.5f});
    __VN_Material *stone = paint("stone", 1, 1, 1);
    for (__VN_Model *model : {pillar, reversed}) {
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, stone);
    }
    __VN_Texture3D *marble = VN_texture3DAllocate();
    marble->rotation = {0, 0.4f, 0.2f};
    VN_updTxt3dTurb(marble);
    VN_graflistAddData(list, marble, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    // Both models wear the stone, so the marble reaches the mirrored one as well. Freezing one of
    // them must therefore spare the other.
    vn_texture3Dlassociate(pillar->mtrl[0], marble);
    // Adds a copy of the mesh as a second shape. Commands that write coordinates have to treat
    // both shapes and not just the first.
    VN_modelAddDefinition(leaning, VN_MODELTYPE_MESH, VN_meshCopy(static_cast<VN_Mesh *>(leaning->data[0])));

    const auto layByCorners = [&] {
        person.dialogs = {{{dialogs::texture_coordinates::OK}}};
        DIALOGMeshUVTxtCoord(/*global=*/0);
    };
    // For each command, what to select and how to run it. A command that leaves the selected
    // models in place beside its result must set replaces, or the old models would cover a wrong
    // result. With clips, part of the model is meant to vanish, and the upper half is compared
    // differently.
    const struct {
        const char *what;
        std::vector<__VN_Model *> selected;
        std::function<void()> act;
        bool replaces = false; // the selected models, which are then hidden
        bool clips = false;    // what lies in the upper half
    } commands[] = {
        {"a turn is frozen", {plank}, [] { vn_freezeSelection(VN_FREEZE_ROTATION); }},
        {"of one that is stretched", {shelf}, [] { vn_freezeSelection(VN_FREEZE_ALL); }},
        {"of two that share", {plank, shelf}, [] { vn_freezeSelection(VN_FREEZE_ROTATION); }},
        {"of one that inherits", {brick}, [] { vn_freezeSelection(VN_FREEZE_ALL); }},
        {"of one whose son inherits", {wall}, [] { vn_freezeSelection(VN_FREEZE_ROTATION); }},
        {"of a round one", {globe}, [] { vn_freezeSelection(VN_FREEZE_ALL); }},
        {"of a round one that is stretched", {egg}, [] { vn_freezeSelection(VN_FREEZE_ALL); }},
        {"a lattice is frozen", {leaning}, [] { vn_freezeLattice(/*branch=*/0); }},
        {"of a round one", {drop}, [] { vn_freezeLattice(/*branch=*/0); }},
        {"of a solid texture", {pillar}, [] { vn_freezeSelection(VN_FREEZE_ALL); }},
        {"of a mirrored one", {reversed}, [] { vn_freezeSelection(VN_FREEZE_ALL); }},
        {"merged",
         {plank, shelf, globe, brick, drop, poster, pillar},
         [&] {
             person.dialogs = {{{dialogs::merge_options::OK}}};
             VN_mergePerform();
         },
         true},
        {"united",
         {plank, shelf},
         [&] {
             using enum dialogs::boolean::Item;
             // The command takes its first operand from the selection and the second from a click,
             // so only the plank may be selected here, although the table names both.
             select({plank});
             Pointer::under = nodeOf(shelf);
             shelf->bboxDisp = 1; // it is drawn wherever the dialog has left the pointer
             user.click({{VN_buttonLeft}});
             // The first two choices take the first item of their group. The third makes each part
             // of the result keep the material of the model it comes from, without which the film
             // would change.
             person.dialogs = {
                 {{OPERATIONS}, {RESULTS}, {MATERIALS + int(VN_BOOLEAN_MATERIAL_RESPECTIVE)}, {OK}}};
             VN_Event *event = nullptr;
             VN_booleanPerform(&event);
             // The box was shown just for the click. It has to go before the film is rendered and
             // compared.
             shelf->bboxDisp = 0;
         },
         true},
        {"joined for good",
         {plank, shelf},
         [&] {
             VN_RelAnimBoolData *data = VN_animBoolAllocate();
             data->materialMode = VN_BOOLEAN_MATERIAL_RESPECTIVE;
             vn_modelMakeBoolean(plank, shelf, data);
         },
         true},
        {"a picture takes own coordinates", {card}, layByCorners},
        {"one that moves", {plank}, layByCorners},
        {"on a mesh with two shapes", {leaning}, layByCorners},
        {"a round one", {globe}, layByCorners},
        {"a turn of one with its own picture", {poster}, [] { vn_freezeSelection(VN_FREEZE_ROTATION); }},
        {"a son is cut off", {brick}, [] { VN_cutSelected(); }},
        {"a surface is cut",
         {sail},
         [&] {
             const auto *srf = static_cast<VN_NurbsSrf *>(sail->definition);
             // Cuts at 30 percent of the parameter range, whatever its limits are: from 0 to 1
             // that is 0.3, from 2 to 4 it is 2.6. The next command does the same in the closed
             // direction, where a single cut opens the surface and doesn't divide it.
             vn_cutNurbsSurface(sail, srf, srf->vDir.start + 0.3 * (srf->vDir.end - srf->vDir.start),
                                VN_PARAMETER_V);
         },
         true},
        {"a closed surface is cut",
         {sail},
         [&] {
             const auto *srf = static_cast<VN_NurbsSrf *>(sail->definition);
             vn_cutNurbsSurface(sail, srf, srf->uDir.start + 0.3 * (srf->uDir.end - srf->uDir.start),
                                VN_PARAMETER_U);
         },
         true},
        {"a patch is cut", {flag}, [&] { vn_cutPatch(flag, flagLines->uLinePoints); }, true},
        {"the other way",
         {flag},
         [&] { vn_cutPatch(flag, flagLines->uLinePoints * (flagLines->nbULines + 1)); },
         true},
        {"instances are expanded", {twin, cousin, banner, stamp}, [] { VN_expandInstance(/*all=*/0); }},
        {"what lies below the ground stays", {wall}, vn_clipSelection, false, true},
        {"of a round one", {globe}, vn_clipSelection, false, true},
    };
    // The film still contains frames 1 and 20, so a command that adapts an animated picture for
    // the range of the user alone would be caught.
    VN_frameStart = VN_frameEnd = 10; // the user works on a part of the film
    // Rendered once and used for all commands. That works because each round ends with an undo,
    // which is checked against the same film.
    const Film before = film();
    for (const auto &command : commands) {
        SCOPED_TRACE(command.what);
        select(command.selected);
        vn_historyBeginCommand(command.what);
        command.act();
        vn_historyEndCommand();
        for (const __VN_Model *model : command.selected)
            if (command.replaces)
                nodeOf(model)->display = VN_SHOW_HIDDEN;
        const Film after = film();
        EXPECT_EQ(command.clips ? differing(lowerHalf(before), lowerHalf(after)) : differing(before, after),
                  0);
        // A clip that does nothing would pass the comparison of the lower halves, so the whole
        // film must show a difference.
        EXPECT_TRUE(!command.clips || differing(before, after) > 0);

        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        for (const __VN_Model *model : command.selected)
            nodeOf(model)->display = VN_SHOW_VISIBLE;
        EXPECT_EQ(differing(before, film()), 0) << "undone";
    }
}

// What was on the left must be on the right, as in a mirror. Other models with the same materials must keep them.
TEST_F(OwnLooks, OfAMirrorImageAreMirrored)
{
    // These are the models that get selected and mirrored. What they depend on, such as masters
    // and one father, is placed out of sight.
    std::vector<__VN_Model *> originals;
    const auto addOriginal = [&](__VN_Model *model, float size = 0.8f) {
        const size_t i = originals.size();
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Fills rows of three from the top left. Number 4, for example, lands at x = -6 + 2.7 =
        // -3.3 and y = 5.2 - 2.6 = 2.6 and is turned by 0.8 about y, as it is odd. The centres
        // have x = -6, -3.3 or -0.6, so their images lie on the other side of the plane at x = 0.
        originals.push_back(place(model, {-6.0f + 2.7f * float(i % 3), 5.2f - 2.6f * float(i / 3), 0},
                                  {0.6f, 0.5f + 0.3f * float(i % 2), 0.2f}, {size, size, size}));
        return model;
    };
    const auto addOwnTexture = [&](__VN_Model *model, Paper kind, VN_T2dMethod method) {
        // The copy allows each model its own method and its own offsets. The returned texture
        // belongs to the copy, so callers can change it without touching the fixture's materials.
        __VN_Material *copy =
            vn_materialCopyWithTextures(materials[kind], model, model, VN_WITHOUT_ANIMATION);
        VN_materialAssociate(model, copy);
        copy->texture2D->method = method;
        return copy->texture2D;
    };
    const auto cup = [](double u, double v) { return turned(u, 0.6 + 0.7 * v, 2 * v - 1); };

    for (const VN_T2dMethod method : {VN_T2D_XY, VN_T2D_XZ, VN_T2D_YZ}) {
        __VN_LclMap *picture = addOwnTexture(addOriginal(box("box")), PLANAR, method);
        // The projection is turned about all three axes, so it is not enough to flip the picture
        // along one direction.
        picture->rot = {0.3f, -0.2f, 0.4f};
        picture->vOffset = -0.3f;
    }
    for (const VN_T2dMethod method : {VN_T2D_CYLINDRICAL, VN_T2D_SPHERICAL}) {
        __VN_LclMap *picture = addOwnTexture(addOriginal(ball("ball")), ROUND, method);
        picture->rot = {0.3f, 0, 0.4f};
        picture->trans = {0.2f, 0.1f, 0.3f};
        picture->uScale = 0.7f;
        picture->uOffset = 0.2f;
        const int index = vn_elementOf(picture)->index;
        // Each copy is animated under its own index. The image must follow the movement too, which
        // depends on the duplication setting below.
        fill(animate(VN_CHAP_TEXTURES2D, index, VN_FCV_TEXTURE2D_V_OFFSET), {{0, 0}, {1, -0.4f}});
    }
    __VN_Model *print = addOriginal(ball("print"));
    addOwnTexture(print, OWN, VN_T2D_UV)->uScale = 2;
    for (const bool isPatch : {false, true}) {
        __VN_Model *bowl = newModel("bowl");
        isPatch ? VN_modelAddDefinition(bowl, VN_MODELTYPE_PATCH, patchRound(8, 7, cup))
                : VN_modelAddDefinition(bowl, VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 5, cup));
        // The shifted picture puts its border elsewhere than the seam of the surface, so a mirror
        // image that ignored the offset would show it in the wrong place.
        addOwnTexture(addOriginal(bowl), OWN, VN_T2D_UV)->uOffset = 0.3f;
    }

    // A son shows the picture of its father, whether the father is mirrored, too, or not.
    __VN_Model *wall = box("wall"), *frame = box("frame"), *brick = box("brick", wall), *part = box("part");
    place(brick, {0.5f, 1.6f, 0}, {0, 0.4f, 0.4f}, {0.6f, 0.6f, 1});
    addOwnTexture(addOriginal(wall, 0.5f), PLANAR, VN_T2D_XZ);
    VN_graflistAddData(list, frame, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The camera stands at z = 24 and this father at z = 90, so it isn't seen. It isn't mirrored
    // either, so the image of its son can't simply go on inheriting from it.
    addOwnTexture(place(frame, {0, 0, 90}, {}), PLANAR, VN_T2D_YZ); // behind the camera
    addOriginal(part);
    vn_modelJoinInPlace(nodeOf(frame), nodeOf(part));
    // The part now goes with its father and must not be listed as a root any longer.
    std::erase(models, part);

    // Marble, and instances of models that aren't turned or are turned about one axis
    VN_materialAssociate(addOriginal(box("pillar")), paint("stone", 1, 1, 1));
    __VN_Texture3D *marble = VN_texture3DAllocate();
    marble->rotation = {0, 0.4f, 0.2f};
    VN_updTxt3dTurb(marble);
    VN_graflistAddData(list, marble, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    vn_texture3Dlassociate(originals.back()->mtrl[0], marble);
    __VN_Model *chairs = box("chairs");
    // One chair is straight and the other turned by 0.7 about y. The angle also serves as z, which
    // sets the two apart in depth.
    for (const float angle : {0.0f, 0.7f})
        place(box("chair", chairs), {0.5f, 1.6f, angle}, {0, angle, 0}, {0.5f, 0.5f, 1});
    VN_graflistAddData(list, place(chairs, {0, 0, 90}, {}), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    addOwnTexture(chairs, PLANAR, VN_T2D_XZ);
    // The second original is a box projected along another axis, and the chairs are a whole
    // branch. Both must be mirrored through an instance without changing the master.
    for (__VN_Model *master : {originals[1], chairs}) {
        __VN_Model *instance = newModel("instance");
        instance->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(addOriginal(instance, 0.5f), master);
    }

    // The lid of the can lies exactly in the border of the picture.
    __VN_Model *can = newModel("can");
    VN_modelAddDefinition(can, VN_MODELTYPE_MESH, VN_meshCylinder(2, 1, 24, 1, 1));
    addOwnTexture(addOriginal(can), ROUND, VN_T2D_CYLINDRICAL);

    // Instances that show the picture of their father, since their master has none
    __VN_Model *bare = box("bare"), *shelf = addOriginal(box("shelf"), 0.5f);
    VN_graflistAddData(list, place(bare, {0, 0, 90}, {}), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    addOwnTexture(shelf, ROUND, VN_T2D_SPHERICAL);
    for (const auto &[father, x] : {std::pair(shelf, -4.0f), {print, -1.0f}}) {
        __VN_Model *book = newModel("book");
        VN_graflistAddData(list, book, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        book->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(place(book, {x, -6, 0}, {0.3f, 0.4f, 0.2f}, {0.5f, 0.5f, 0.5f}), bare);
        vn_modelJoinInPlace(nodeOf(father), nodeOf(book));
        // The books are sons by now, so they leave the list of roots. They aren't among the
        // originals and get mirrored as part of the branch of their father.
        std::erase(models, book);
    }

    const VN_DuplicSettings former = VN_glbDuplic;
    // Duplicates take the keys of their textures along. Without them the moving pictures of the
    // balls would stand still on the images.
    VN_glbDuplic.txt2dLclAnim = 1;
    VN_frameStart = VN_frameEnd = 10;
    const Film before = film();
    // The expected result is the first film with each row reversed. Red and green of a pixel move
    // together: in the first row, numbers 0 and 1 change places with 318 and 319, and the loop
    // ends after 80 swaps in the middle.
    Film mirrored = before;
    for (std::vector<int> &shot : mirrored)
        for (int y = 0; y < side; ++y)
            for (int left = 2 * y * side, right = left + 2 * side - 2; left < right; left += 2, right -= 2)
                std::swap_ranges(&shot[size_t(left)], &shot[size_t(left)] + 2, &shot[size_t(right)]);
    // Remembers what was in the scene before mirroring. Whatever isn't in this set later must have
    // been made by the command.
    const std::set<const void *> known = [&] {
        std::set<const void *> all;
        for (const __VN_GrafNode *node : vn_nodes(list))
            all.insert(node->data);
        return all;
    }();
    // Shows either the images or the former models, never both, since some of them overlap near
    // the plane. It compares two flags: with images set, a known model is hidden and a new one is
    // visible.
    const auto show = [&](bool images) {
        for (__VN_GrafNode *node : vn_nodes(list))
            if (vn_modelOf(node))
                node->display = images == known.contains(node->data) ? VN_SHOW_HIDDEN : VN_SHOW_VISIBLE;
    };
    // The settings ask for shared materials first to be off and then on. A shared material may
    // only be shared as far as the picture stays right, so the films have to match both times.
    for (const bool isShared : {false, true}) {
        SCOPED_TRACE(isShared);
        VN_glbDuplic.materialShr = isShared;
        VN_glbDuplic.materialDup = !isShared;
        VN_graflistUnselectAll(list);
        VN_graflistSetMultiSelection(list, /*on=*/1);
        for (const __VN_Model *model : originals)
            VN_selectGrafnode(list, nodeOf(model), VN_WHOLE_BRANCH);
        person.dialogs = {{{dialogs::symmetry_plane::YZ_PLANE}, {dialogs::symmetry_plane::OK}}};
        inOneCommand(vn_symmetrySelection);
        show(true);
        // The first comparison checks the images, the second that the originals, whose materials
        // may be shared with the images, still look as before.
        EXPECT_EQ(differing(mirrored, film()), 0);
        show(false);
        EXPECT_EQ(differing(before, film()), 0);
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(differing(before, film()), 0) << "undone";
    }
    VN_glbDuplic = former;
}

// Models with a common material must have a common one after mirroring, too, except for surfaces with other texture
// coordinates.
TEST_F(OwnLooks, OfMirrorImagesAreSharedAsBefore)
{
    const VN_DuplicSettings former = VN_glbDuplic;
    for (const bool isShared : {false, true}) {
        SCOPED_TRACE(isShared);
        VN_glbDuplic.materialShr = isShared;
        VN_glbDuplic.materialDup = !isShared;
        __VN_Model *root = box("root"), *bowl = newModel("bowl", root), *tray = box("tray", root);
        VN_modelAddDefinition(bowl, VN_MODELTYPE_PATCH, patchRound(8, 7, [](double u, double v) {
                                  return turned(u, 0.6 + 0.7 * v, 2 * v - 1);
                              }));
        __VN_Model *one = box("one"), *other = box("other");
        for (__VN_Model *each : {root, one, other})
            VN_graflistAddData(list, each, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The three models of one branch wear the same material, but the bowl is a patch and the
        // others are meshes.
        for (__VN_Model *each : {tray, bowl, root})
            VN_materialAssociate(each, materials[OWN]);
        for (__VN_Model *each : {one, other})
            VN_materialAssociate(each, materials[ROUND]);

        VN_graflistUnselectAll(list);
        VN_graflistSetMultiSelection(list, /*on=*/1);
        for (const __VN_Model *each : {root, one, other})
            VN_selectGrafnode(list, nodeOf(each), VN_WHOLE_BRANCH);
        person.dialogs = {{{dialogs::symmetry_plane::OK}}};
        vn_symmetrySelection();
        std::vector<__VN_Model *> images;
        // The command leaves the images selected, in the order of their originals, which the
        // indices below depend on.
        for (const __VN_GrafNode *node : vn_selectedModels(VN_WALK_ONCE))
            images.push_back(vn_modelOf(node));
        ASSERT_EQ(images.size(), 3u);
        // This test doesn't undo the command, so the images have to be handed over to the fixture.
        models.insert(models.end(), images.begin(), images.end());
        // Walks through the whole branch, starting with its root. The patch needs its picture
        // flipped along v, which shows as a negative scale, while on the boxes the scale stays
        // positive.
        for (const __VN_Model *part = images[0]; part;
             part = VN_modelNextSon(images[0], const_cast<__VN_Model *>(part))) {
            const bool isTurned = part->mtrl[0]->texture2D->vScale < 0;
            EXPECT_EQ(isTurned, part->type == VN_MODELTYPE_PATCH) << part->name;
        }
        // Two images share a material only if the settings ask for sharing. Even then it isn't
        // that of the originals, since the round picture has to be mirrored for the images.
        EXPECT_EQ(images[1]->mtrl[0] == images[2]->mtrl[0], isShared);
        EXPECT_NE(images[1]->mtrl[0], materials[ROUND]);
    }
    VN_glbDuplic = former;
}

namespace
{
// Adds the message log to the fixture and offers objects that depend on a model: instances,
// followers, formulas and lights. Tests run a command through messagesOf and look for phrases and
// names in what it reports.
struct Warnings : OwnLooks {
    void SetUp() override
    {
        OwnLooks::SetUp();
        VN_statusInitPath();
        VN_statusOpenFile();
        VN_glbManip.modellingRelation = 1;
    }
    void TearDown() override
    {
        VN_glbManip.modellingRelation = 0;
        vn_statusCloseFile();
        VN_statusDeleteFile();
        VN_historyDispose();
        // Collects the roots anew from the list before the base fixture works with them.
        // Expressions are removed from all models, sons included, since formulas may still refer
        // to them.
        models.clear(); // commands make and delete roots
        for (const __VN_GrafNode *node : vn_nodes(list))
            if (__VN_Model *model = vn_modelOf(node)) {
                VN_edRemoveElemExpressions(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), model->elem);
                if (!model->father)
                    models.push_back(model);
            }
        OwnLooks::TearDown();
    }

    // Returns the messages in the log and the questions, which are answered with "yes".
    std::string messagesOf(const std::function<void()> &command)
    {
        // The log grows during the whole run, so its length before the command marks where the new
        // messages start.
        const size_t logged = vn_messagesOfRun().size();
        person.asked.clear();
        // The answer 0 is the first button. Without an answer a command that asks first would not
        // go on, and the later messages would be missing.
        person.answers = {0};
        inOneCommand(command);
        person.answers.clear();
        std::string messages = vn_messagesOfRun().substr(logged);
        for (const std::string &question : person.asked)
            messages += question;
        return messages;
    }
    void layByCorners()
    {
        person.dialogs = {{{dialogs::texture_coordinates::OK}}};
        DIALOGMeshUVTxtCoord(/*global=*/0);
    }

    __VN_Model *addToScene(__VN_Model *model)
    {
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return model;
    }
    // Gives the model a copy of the paper's material, so that a test can change the texture
    // without side effects on other models.
    __VN_Model *withOwnMaterial(__VN_Model *model, Paper paper)
    {
        __VN_Material *own =
            vn_materialCopyWithTextures(materials[paper], model, model, VN_WITHOUT_ANIMATION);
        VN_materialAssociate(model, own);
        return model;
    }
    __VN_Model *instanceOf(__VN_Model *master)
    {
        // Tests look for the name "twin" in the messages, so keep it when changing this.
        __VN_Model *instance = addToScene(newModel("twin"));
        instance->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(instance, master);
        return instance;
    }
    void follow(__VN_Model *model)
    {
        VN_itemSetConstraint(addToScene(place(box("follower"), {4, 0, 0}, {})), VN_GRAF_MODEL, model,
                             VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    }
    // Makes the driven value twice the x position of the model. With "follower.etrnx" and a model
    // named "part", the formula reads "follower.etrnx = 2 * part.etrnx".
    void followByFormula(const std::string &driven, const __VN_Model *model)
    {
        addFormula(driven + " = 2 * " + model->name + ".etrnx");
    }
    void lightFrom(__VN_Model *model)
    {
        light *lamp = addLight(VN_LIGHT_POINT, {1, 2, 3});
        VN_itemSetConstraint(lamp, VN_GRAF_POINT, model, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    }
};
} // namespace

TEST_F(Warnings, TellThatAMergeDistanceLeavesNothing)
{
    using enum dialogs::merge_options::Item;
    select({addToScene(box("brick")), addToScene(box("stone"))});
    // A distance of 1000 is far more than the size of the boxes, so all their corners fall
    // together and no polygon is left.
    person.dialogs = {{DialogUser::typed(DISTANCE, "1000"), {OK}}};
    const std::string messages = messagesOf([] { VN_mergePerform(); });
    EXPECT_NE(messages.find("the merge distance is too large"), messages.npos) << messages;
}

// Warnings must name objects that aren't selected but follow the model, show its points or move above it.
TEST_F(Warnings, NameWhoElseIsConcerned)
{
    using Join = std::function<void(__VN_Model *)>;
    // Three ways to depend on a model. Each takes the model under test and adds an object that
    // follows it, without selecting that object.
    const Join constraint = [&](__VN_Model *model) { follow(model); },
               formula =
                   [&](__VN_Model *model) {
                       followByFormula(addToScene(box("follower"))->name + std::string(".etrnx"), model);
                   },
               lamp = [&](__VN_Model *model) { lightFrom(model); };
    const auto moving = [&] {
        __VN_Model *instance = instanceOf(addToScene(box("master")));
        fill(animate(instance, VN_FCV_MODEL_TRANSLATION_X), {{0, 3}, {1, 6}});
        return instance;
    };
    // Lies off the origin and is turned, so freezing it changes the values that a follower reads.
    const auto aside = [&] { return addToScene(place(box("part"), {3, 1, 0}, {0, 0, 0.5f})); };
    // The group grows equally along its three axes, so the turned part keeps its shape. Only what
    // the cases add to it, an uneven stretch or an uneven key, gives a reason for a warning.
    const auto growing = [&] { // with its group
        __VN_Model *group = newModel("group"), *part = place(box("part", group), {}, {0, 0, 0.5f});
        addToScene(group);
        for (const int axis : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Y, VN_FCV_MODEL_SCALING_Z})
            fill(animate(group, axis), {{0, 1}, {1, 2}});
        return part;
    };
    const auto cup = [](double u, double v) { return turned(u, 0.6 + v, 2 * v - 1); };
    const auto surface = [&](VN_ModelType type) {
        __VN_Model *model = newModel("sheet");
        // The two functions return pointers to different types, so one is cast to void * to give
        // the conditional expression a common type.
        VN_modelAddDefinition(model, type,
                              type == VN_MODELTYPE_PATCH ? static_cast<void *>(patchRound(6, 6, cup))
                                                         : nurbsRound(6, 6, cup));
        return addToScene(model);
    };
    const auto patch = [&] { return surface(VN_MODELTYPE_PATCH); };
    const auto nurbs = [&] { return surface(VN_MODELTYPE_NURBS_SURFACE); };
    const auto card = [&] { return withOwnMaterial(addToScene(box("card")), PLANAR); };
    const Join twinInOwnLook = [&](__VN_Model *model) { withOwnMaterial(instanceOf(model), OWN); };
    const auto expand = [] { VN_expandInstance(/*all=*/0); };
    const auto freeze = [] { vn_freezeSelection(VN_FREEZE_ALL); };
    const auto convert = [&] {
        person.dialogs = {{{dialogs::convert_patch::TARGETS + 1}, {dialogs::convert_patch::OK}}};
        vn_convert();
    };
    // Each case names the command, the model it works on and the bystander that join adds. The
    // message must contain told and name. An empty name is found in any text, so such cases check
    // the phrase alone.
    const struct {
        const char *command;
        std::function<__VN_Model *()> selected;
        std::function<void()> act;
        const char *bystander;
        Join join;
        const char *told, *name;
    } cases[] = {
        {"expand", moving, expand, "by a constraint", constraint, "no longer follows", "follower"},
        {"expand", moving, expand, "by a formula", formula, "no longer follows", "follower"},
        {"expand", moving, expand, "a light", lamp, "no longer follows", "default"},
        {"expand", moving, expand, "a material of its own",
         [&](__VN_Model *model) {
             followByFormula(std::string("MAT ") + withOwnMaterial(model, PLANAR)->mtrl[0]->name + ".mtdifr",
                             model);
         },
         "no longer follows", "slides"},
        {"freeze", aside, freeze, "by a constraint", constraint, " jumps: ", "follower"},
        {"freeze", aside, freeze, "by a formula", formula, " jumps: ", "follower"},
        {"freeze", aside, freeze, "a light", lamp, " jumps: ", "default"},
        {"convert", patch, convert, "a curve taken off it",
         [&](__VN_Model *model) {
             const __VN_ExtractData third = {1, VN_EXTRACT_ISO, 2, 0, 0, 0};
             ASSERT_TRUE(vn_modelExtractCurve(model, third, /*select=*/false));
         },
         "These follow", "spline"},
        {"convert", patch, convert, "a surface zipped to it",
         [&](__VN_Model *model) {
             ASSERT_TRUE(vn_zipSurfaces(model, patch(), {0, 0, 1, 1, 0, 5, 0, 0}));
         },
         "These follow", "sheet"},
        {"convert", nurbs, vn_convert, "a copy that a curve trims",
         [&](__VN_Model *model) {
             __VN_Model *curve = newModel("curve");
             VN_modelAddDefinition(curve, VN_MODELTYPE_NURBS_CURVE, VN_nurbsCircle(1, 3, 8));
             vn_trimAddRelation(nurbs(), model, addToScene(curve), VN_trimmingDataAllocate());
         },
         "These follow", "sheet"},
        {"freeze", growing, freeze, "an instance that stretches its group",
         [&](__VN_Model *model) {
             // The instance stretches the group along x by 2. The part is turned inside it, so
             // with the turn frozen the stretch would act on it differently there.
             place(instanceOf(model->father), {}, {}, {2, 1, 1});
         },
         "sheared", ""},
        {"freeze", growing, freeze, "keys that squash its group",
         [&](__VN_Model *model) {
             fill(VN_edFindFcv(vn_elementOf(model->father), VN_RELGR_TRANSFO, VN_ATTR_MODEL_SCALING),
                  {{2, 1}});
         },
         "is animated", "part"},
        {"lay a picture by corners", card, [&] { layByCorners(); }, "an instance in a look of its own",
         twinInOwnLook, "look different", ""},
        {"freeze",
         [&] {
             __VN_Model *model = place(box("card"), {}, {0, 0, 0.5f});
             box("son", model);
             return withOwnMaterial(addToScene(model), PLANAR);
         },
         freeze, "an instance in a look of its own", twinInOwnLook, "look different", ""},
    };
    // Runs each case first without and then with the bystander. Without it none of the phrases in
    // the table may appear, so a command that always warns fails as well.
    for (const auto &test : cases)
        for (const bool isThere : {false, true}) {
            SCOPED_TRACE(test.command + std::string(isThere ? ", " : ", without ") + test.bystander);
            __VN_Model *model = test.selected();
            if (isThere)
                test.join(model);
            // Lets constraints, formulas and keys take effect before the command, so that it
            // compares with a scene that is up to date.
            VN_sceneFrameUpdate(VN_frameCurrent);
            select({model});
            const std::string messages = messagesOf(test.act);
            if (isThere) {
                EXPECT_NE(messages.find(test.told), messages.npos) << messages;
                EXPECT_NE(messages.find(test.name), messages.npos) << messages;
            }
            for (const auto &other : cases)
                EXPECT_TRUE(isThere || messages.find(other.told) == messages.npos) << messages;
        }
}

// An instance looks like its master. But models below a textured father show the father's textures over their own.
TEST_F(Warnings, TellWhichExpandedInstanceIsCovered)
{
    for (const bool isGroup : {false, true})
        for (const bool isCovered : {false, true}) {
            // The hat is either a box itself or an empty group with the brim as its part. In the
            // first case brim and hat are the same model, so the material goes to the one with the
            // geometry both times.
            __VN_Model *hat = isGroup ? newModel("hat") : box("hat"),
                       *brim = isGroup ? box("brim", hat) : hat, *head = addToScene(box("head")),
                       *instance = instanceOf(addToScene(hat));
            VN_materialAssociate(brim, materials.back());
            VN_materialAssociate(head, materials.back());
            if (isCovered)
                vn_modelSetTextures(
                    head, std::vector{vn_textureCopyInScene(textures[PLANAR], head, VN_WITHOUT_ANIMATION)});
            vn_modelJoinInPlace(nodeOf(head), nodeOf(instance));
            select({instance});
            const std::string messages = messagesOf([] { VN_expandInstance(/*all=*/0); });
            EXPECT_EQ(messages.find("shows the textures of \"head") != messages.npos, isCovered) << messages;
        }
}

// Imported meshes can have their own normals. If nothing needs reordering, they must be kept, and faceted meshes don't
// show them.
TEST_F(Warnings, TellWhereReorderedMeshesGetOtherNormals)
{
    // The warning is due in one case only: there are own normals, the mesh needs reordering, and
    // its normals are visible.
    const struct {
        bool hasOwn, isInOrder, isFaceted, isTold;
    } cases[] = {{false, false, false, false},
                 {true, false, false, true},
                 {true, true, false, false},
                 {true, false, true, false}};
    for (const auto &[hasOwn, isInOrder, isFaceted, isTold] : cases) {
        VN_Mesh *mesh = VN_meshSphere(5, 8, 12);
        // Turns one polygon the other way round, which gives the command something to reorder. The
        // links are freed and computed anew below, since they were made for the old order.
        if (!isInOrder)
            std::reverse(mesh->polygons[20].nodes, mesh->polygons[20].nodes + mesh->polygons[20].nbNodes);
        if (isFaceted)
            mesh->flags |= VN_MESH_FACETED;
        vn_meshFreeLinks(mesh);
        VN_meshUpdate(mesh);
        const VN_Vector up = {0, 1, 0};
        // Set after the update, on polygon 5, so that it isn't the reversed polygon 20 that
        // carries the odd normal.
        if (hasOwn)
            mesh->polygons[5].nodes[1].normal = up;
        __VN_Model *ball = newModel("ball");
        VN_modelAddDefinition(ball, VN_MODELTYPE_MESH, mesh);
        select({addToScene(ball)});
        const std::string messages = messagesOf(VN_orderPerform);
        EXPECT_EQ(isTold, messages.find("own normals") != messages.npos) << messages;
        // Reads the mesh from the model again, as the command may have put another one in place of
        // the first.
        const VN_Vector now = static_cast<VN_Mesh *>(ball->data[0])->polygons[5].nodes[1].normal;
        EXPECT_EQ(hasOwn && isInOrder, length(now - up) < 0.001f);
    }
}

// An instance can only be mirrored by its scaling, which would distort turned parts.
TEST_F(Warnings, TellWhichInstanceHasNoMirrorImage)
{
    // Two reasons for a refusal: a part that is turned within its master, and, with a straight
    // part, the classical scaling method. The method is set back before the checks.
    for (const VN_Vector turn : {VN_Vector{0.3f, 0.4f, 0}, {}}) {
        __VN_Model *master = box("master");
        place(box("part", master), {1, 1, 0}, turn);
        select({instanceOf(addToScene(master))});
        const size_t before = list->byData.size();
        if (turn.x == 0)
            VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
        person.dialogs = {{{dialogs::symmetry_plane::OK}}};
        const std::string messages = messagesOf([] { vn_symmetrySelection(); });
        VN_glbManip.scalingMethod = VN_SCALING_DEFAULT;
        EXPECT_NE(messages.find("\"twin"), messages.npos) << messages;
        // A refused instance must not leave anything behind, neither a model nor copies of its
        // material.
        EXPECT_EQ(list->byData.size(), before);
    }
}

// The marked edges must be kept, also on polygons that are reversed.
TEST_F(Warnings, AreLeftOutWhereReorderedMeshesKeepTheirMarkedEdges)
{
    for (const int mark : {VN_EDGE_HARD_BY_HAND, VN_EDGE_VISIBLE, VN_EDGE_HIDDEN})
        for (const bool isInOrder : {true, false}) {
            VN_Mesh *mesh = VN_meshSphere(5, 8, 12);
            if (!isInOrder)
                std::reverse(mesh->polygons[20].nodes, mesh->polygons[20].nodes + mesh->polygons[20].nbNodes);
            vn_meshFreeLinks(mesh);
            vn_meshSetLook(mesh, 90, mesh->flags);
            VN_meshUpdate(mesh);
            std::set<std::pair<int, int>> marked, kept;
            const auto collect = [mark](const VN_Mesh *from, std::set<std::pair<int, int>> &edges) {
                for (int i = 1; i <= from->nbEdges; ++i)
                    if (const VN_Edge &edge = vn_meshEdge(from, i); edge.flags & mark)
                        edges.insert(std::minmax(edge.vertex1, edge.vertex2));
            };
            for (const int polygon : {5, 19}) // beside the reversed polygon, and elsewhere
                for (const VN_Node &corner : std::span(mesh->polygons[polygon].nodes, 4))
                    vn_meshEdge(mesh, corner.edge).flags |= uint16_t(mark);
            // The normals are computed again once the edges are marked, so that they fit the marks
            // when the command examines the mesh.
            VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
            collect(mesh, marked);
            __VN_Model *ball = newModel("ball");
            VN_modelAddDefinition(ball, VN_MODELTYPE_MESH, mesh);
            select({addToScene(ball)});
            EXPECT_EQ("", messagesOf(VN_orderPerform));
            // A mesh in order must stay the same object, and a reversed one must be replaced. So
            // the comparison of the edges covers both a kept and a new mesh.
            EXPECT_EQ(isInOrder, ball->data[0] == mesh);
            collect(static_cast<VN_Mesh *>(ball->data[0]), kept);
            EXPECT_EQ(marked, kept) << mark << isInOrder;
        }
}

TEST_F(Warnings, AreLeftOutWhereAFreezeChangesNothing)
{
    const std::pair<const char *, std::function<__VN_Model *()>> cases[] = {
        {"keys hold the size of its group",
         [&] {
             __VN_Model *group = newModel("group"), *part = place(box("part", group), {}, {0, 0, 0.5f});
             addToScene(group);
             // The keys stretch the group unevenly, by 2 along x, but there is just one per axis,
             // so the size never changes. Being animated is no reason for a warning by itself.
             for (const int axis : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Y, VN_FCV_MODEL_SCALING_Z})
                 fill(animate(group, axis), {{0, axis == VN_FCV_MODEL_SCALING_X ? 2.0f : 1.0f}});
             return part;
         }},
        {"a live boolean takes its axes", [&] {
             __VN_Model *wall = addToScene(place(box("wall"), {3, 1, 0}, {0, 0, 0.5f}));
             EXPECT_TRUE(vn_modelMakeBoolean(wall, addToScene(place(box("hole"), {3, 1, 0}, {})),
                                             VN_animBoolAllocate()));
             return wall;
         }}};
    for (const auto &[what, make] : cases) {
        __VN_Model *model = make();
        VN_sceneFrameUpdate(VN_frameCurrent);
        select({model});
        EXPECT_EQ(messagesOf([] { vn_freezeSelection(VN_FREEZE_ALL); }), "") << what;
        // The turn must really be gone. Otherwise a command that did nothing would also stay
        // silent and pass.
        EXPECT_EQ(model->vrot.z, 0);
    }
}

// Bumps lie otherwise by corners, and a solid texture can't lean.
TEST_F(Warnings, TellWhatLeansAfterAFreeze)
{
    for (const bool isSolid : {false, true}) {
        // A turn of 0.5 together with a stretch by 2 along one axis leaves a picture that would
        // have to lean once both are frozen.
        __VN_Model *model = withOwnMaterial(addToScene(place(box("slab"), {}, {0, 0, 0.5f}, {2, 1, 1})),
                                            isSolid ? STILL : PLANAR);
        if (isSolid) {
            __VN_Texture3D *marble = VN_texture3DAllocate();
            VN_updTxt3dTurb(marble);
            VN_graflistAddData(list, marble, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
            vn_texture3Dlassociate(model->mtrl[0], marble);
        } else {
            __VN_LclMap *picture = model->mtrl[0]->texture2D;
            picture->rot = {0, 0, 0.4f};
            // Roughness turns the picture into bumps. Coordinates at the corners could keep the
            // colours in place but not these.
            picture->roughness = 1;
            VN_updTxt2dEffects(picture);
        }
        select({model});
        const std::string messages = messagesOf([] { vn_freezeSelection(VN_FREEZE_ALL); });
        EXPECT_NE(messages.find("look different"), messages.npos) << isSolid << messages;
    }
}

TEST_F(Warnings, AreLeftOutWhereAClosedSurfaceIsOnlyOpened)
{
    // The number is the share of the range along u where the surface is cut. At 0 the cut meets
    // the seam, and the shifted picture must still run on as before.
    const struct {
        const char *what;
        Paper paper;
        double cut;
    } cases[] = {{"projected", PLANAR, 0.3}, {"round it", ROUND, 0.3}, {"shifted, at the seam", OWN, 0}};
    for (const auto &[what, paper, cut] : cases) {
        SCOPED_TRACE(what);
        __VN_Model *bowl = newModel("bowl");
        VN_NurbsSrf *srf = nurbsRound(6, 5, [](double u, double v) { return turned(u, 0.6 + v, 2 * v - 1); });
        VN_modelAddDefinition(bowl, VN_MODELTYPE_NURBS_SURFACE, srf);
        withOwnMaterial(addToScene(place(bowl, {}, {0.5f, 0, 0.3f}, {2, 2, 2})), paper);
        if (paper == OWN)
            bowl->mtrl[0]->texture2D->uOffset = 0.4f;
        const Film before = film();
        const std::string messages = messagesOf([&] {
            vn_cutNurbsSurface(bowl, srf, srf->uDir.start + cut * (srf->uDir.end - srf->uDir.start),
                               VN_PARAMETER_U);
        });
        // The original is hidden, so the second film shows just the result of the cut. This must
        // look the same without any message.
        nodeOf(bowl)->display = VN_SHOW_HIDDEN;
        EXPECT_EQ(differing(before, film()), 0);
        EXPECT_EQ(messages, "");
        // Hides the result as well, since nothing is undone here and it would otherwise appear in
        // the films of the next case.
        list->first->display = VN_SHOW_HIDDEN;
    }
}

// The corners say nothing about the middle of a polygon, and coordinates don't restart after a full turn.
TEST_F(Warnings, TellWhereRoundPicturesChangeByCorners)
{
    // A scale of 1.5 carries coordinates past a full turn, which corners can't express. On the
    // flat top of a box the picture runs round the middle, where there is no corner to record it.
    const struct {
        const char *what;
        bool isBox;
        float scale;
        bool changes;
    } cases[] = {{"a ball", false, 1, false},
                 {"a ball with a label", false, 0.7f, false},
                 {"a ball with a longer picture", false, 1.5f, true},
                 {"the top of a box", true, 1, true}};
    for (const auto &[what, isBox, scale, changes] : cases) {
        SCOPED_TRACE(what);
        __VN_Model *model = place(isBox ? box("box") : ball("ball"), {}, {0.9f, 0, 0.2f}, {2, 2, 2});
        withOwnMaterial(addToScene(model), ROUND)->mtrl[0]->texture2D->uScale = scale;
        select({model});
        const Film before = film();
        model->mtrl[0]->texture2D->uScale = scale; // renders limit it
        const std::string messages = messagesOf([this] { layByCorners(); });
        EXPECT_EQ(messages.find("look different") != messages.npos, changes) << messages;
        // The warning is compared with the film: it must appear exactly when the picture really
        // changes, so neither a missing nor a needless one passes.
        EXPECT_EQ(differing(before, film()) > 0, changes);
        nodeOf(model)->display = VN_SHOW_HIDDEN;
    }
}
