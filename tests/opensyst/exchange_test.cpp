// Data exchanged between effects and their programs. The program in these tests reads and writes models.

#include <functional>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/playctrl.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/primitive.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/control_points.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/opensyst/custom_effect/geometry.h"
#include "core/opensyst/scene_hooks.h"
#include "core/picture/picture.h"
#include "core/render/sampling/picture_effects.h"
#include "sceneapi/model.h"
#include "sceneapi/settings.h"
#include "tests/built.h"
#include "tests/near.h"
#include "tests/opensyst/installed_effects.h"

// Runs effects whose commands send a model to an outside program and take its answer back, then
// checks the scene. SetUp builds a cube with a son and an empty grandson and links the program
// into the effects folder. apply installs an effect from its text, applies it to box and returns
// what vn_cusApply says, which is 1 where a test expects success. Two shapes matter throughout:
// box->definition is the one shown, which height reads, and box->data[0] is the model's own. Undo
// history and the picture path are global, so the tests that set them also reset them.
class Exchange : public InstalledEffects
{
  protected:
    void SetUp() override
    {
        // Has to run first, since the scene and the folder used below come from the base class.
        InstalledEffects::SetUp();
        __VN_Model *lid = VN_modelAllocate("lid");
        VN_modelAddDefinition(lid, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
        // The group gets no geometry, so the hierarchy box, lid, group has a part without a mesh.
        VN_modelCreateParentship(lid, VN_modelAllocate("group"));
        box = addBox({1, 1, 1}, {0, 0, 0}, lid);
        const std::filesystem::path program = effects() / "reshape";
        // create_symlink throws if the name is taken, so the link is made only when it is missing.
        if (!std::filesystem::exists(program))
            std::filesystem::create_symlink(built("reshape"), program);
    }

    // The effect knows the picked model as "box", whatever its real name is, so a test may put
    // another model into the member box first. The wish is the program's argument; empty, it makes
    // the program turn models green and lift them by 1.
    int apply(const std::string &name, const std::string &commands, const std::string &wish = "")
    {
        install(name, "Select model box\nProcess p reshape " + wish + "\n" + commands);
        const QLN_Elem picked = handleOf(box);
        return vn_cusApply("Model", name.c_str(), &picked, 1, /*instance=*/nullptr);
    }

    // The first vertex stands for the whole shape, as the program moves all vertices of a mesh
    // alike. The height is local, so moving the model doesn't change it.
    float height() const { return static_cast<const VN_Mesh *>(box->definition)->vertices[0].position.y; }

    __VN_Model *box = nullptr;
};

TEST_F(Exchange, ModelsComeBackChanged)
{
    const float former = height();
    // The program always sends both changes here; the option decides which one is taken. With
    // -original only the points count, so there is no material yet.
    ASSERT_EQ(1, apply("points", "Write box p\nReplace box p -original\n"));
    EXPECT_EQ(former + 1, height());
    EXPECT_EQ(0, box->nbMtrl);
    // Now only the material is taken: the height stays at former + 1 although the answer is one
    // unit higher.
    ASSERT_EQ(1, apply("material", "Write box p\nReplace box p -material\n"));
    EXPECT_EQ(former + 1, height());
    ASSERT_EQ(1, box->nbMtrl);
    EXPECT_EQ(1, box->mtrl[0]->diffuse.green);
    // Takes both: the height goes from former + 1 to former + 2, and the one material sent comes
    // back with a second.
    ASSERT_EQ(1, apply("whole", "Write box p\nReplace box p -all\n"));
    EXPECT_EQ(former + 2, height());
    EXPECT_EQ(2, box->nbMtrl) << "the program has added one";
    // These effects have no icon, so a new frame must not apply them again.
    VN_sceneFrameUpdate(3);
    EXPECT_EQ(former + 2, height());
}

// The program lifts the root once for each part it receives. Box, lid and group make three, so a
// rise of 3 shows that the group without geometry was sent and read as well.
TEST_F(Exchange, HierarchiesMayHoldGroups)
{
    const float former = height();
    install("tree", "Select hrc box\nProcess p reshape\nWrite box p\nReplace box p -original\n");
    const QLN_Elem picked = handleOf(box);
    EXPECT_EQ(1, vn_cusApply("Model", "tree", &picked, 1, nullptr));
    EXPECT_EQ(former + 3, height());
}

// If a program sends as many materials as there were before, the new ones go to the same parts.
TEST_F(Exchange, NewMaterialsLieOnTheFormerParts)
{
    for (int i = 0; i < 2; ++i)
        VN_mdlAddDefaultMaterial(box);
    // Collects the material index of each polygon from the shown shape, in order.
    const auto numbers = [this] {
        std::vector<int> all;
        const auto *mesh = static_cast<const VN_Mesh *>(box->definition);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            all.push_back(mesh->polygons[i].material);
        return all;
    };
    // The six faces take turns between the two materials: 0, 1, 0, 1, 0, 1.
    for (int i = 0; i < 6; ++i)
        static_cast<VN_Mesh *>(box->data[0])->polygons[i].material = i % 2;
    // With "not" the program returns the two materials it got, so each face keeps its index.
    ASSERT_EQ(1, apply("as before", "Write box p\nReplace box p -material\n", "not"));
    EXPECT_EQ((std::vector{0, 1, 0, 1, 0, 1}), numbers());
    // Now three materials come back for two, the former indices no longer apply, and all six faces
    // fall to material 0.
    ASSERT_EQ(1, apply("one more", "Write box p\nReplace box p -material\n"));
    EXPECT_EQ(3, box->nbMtrl);
    EXPECT_EQ(std::vector<int>(6), numbers());
}

// Here the program gives back what it gets.
TEST_F(Exchange, ModelsInAStretchedGroupStayWhereTheProgramLeavesThem)
{
    __VN_Model *group = VN_modelAllocate("group");
    add(other, group);
    const VN_Vector stretch = {2, 1, 1}, turn = {0, 0, 0.5f}, offset = {3, 4, 5}, plain = {1, 1, 1},
                    none = {};
    // The box is turned inside a group that is stretched along x only. This generally shears it,
    // so its global matrix can't be split into a plain scaling, rotation and translation.
    const VN_Vector against = {0, 0.3f, -0.5f};
    VN_modelSetState(group, &stretch, &turn, &offset);
    const QLN_Elem father = handleOf(group), son = handleOf(box);
    ASSERT_EQ(0, QLN_modelSetParent(&other, &son, &father)) << said();
    // Set after the new parent, so these are the final values relative to the group.
    VN_modelSetState(box, &plain, &against, &none);

    // A copy, as the effects write to the matrix. All four forms are compared with this first
    // state, so drift from one form to the next would show too.
    const std::vector<float> before(box->gmat[0], box->gmat[0] + 16);
    for (const std::string form : {"-srt", "-matrix", "-srt -g", "-matrix -g"}) {
        const std::string name = "same" + form;
        // cat returns its input byte for byte, so any difference comes from writing or reading the
        // place.
        install(name,
                "Select model box\nProcess p cat\nWrite box p " + form + "\nReplace box p " + form + "\n");
        ASSERT_EQ(1, vn_cusApply("Model", name.c_str(), &son, 1, nullptr)) << form;
        for (int i = 0; i < 16; ++i)
            EXPECT_NEAR(before[i], box->gmat[0][i], 1e-4f) << form << i;
    }
}

// Applies an effect to the surface's owner and to one of its metaballs. Both must refuse new
// geometry, since the surface is built from the balls.
TEST_F(Exchange, MetaballsKeepTheirGeometry)
{
    __VN_Model *clay = VN_modelAllocate("clay"), *drop = VN_modelAllocate("drop");
    VN_MetaSystem *surface = VN_metaSystemAllocate();
    surface->owner = clay;
    VN_modelAddDefinition(clay, VN_MODELTYPE_META_SYSTEM, surface);
    VN_modelAddDefinition(drop, VN_MODELTYPE_METABALL, VN_metaballAllocate(drop));
    VN_modelCreateParentship(clay, drop);
    add(other, clay);
    for (__VN_Model *model : {clay, drop})
        for (const char *what : {"geometry", "all"}) {
            // Only the address is kept: if the geometry were replaced, data[0] would point
            // elsewhere. The program returns the model unchanged, so the refusal can't be due to
            // its content.
            const void *before = model->data[0];
            const std::string name = model->name + std::string(what);
            install(name, std::string("Select hrc a\nProcess p reshape not\nWrite a p\nReplace a p -") +
                              what + "\n");
            const QLN_Elem picked = handleOf(model);
            EXPECT_NE(1, vn_cusApply("Model", name.c_str(), &picked, 1, nullptr)) << name;
            EXPECT_EQ(before, model->data[0]) << name;
        }
    // The surface must still yield triangles when it is evaluated after the refused effects.
    VN_sceneFrameUpdate(2);
    EXPECT_GT(VN_modelNbTriangles(clay), 0);
}

TEST_F(Exchange, UndoTakesBackWhatTheyChangeOnce)
{
    // Must be on before the first command, or there would be nothing to undo.
    VN_historySetActive(1);
    const float former = height();
    for (const char *what : {"original", "geometry", "all"}) {
        SCOPED_TRACE(what);
        vn_historyBeginCommand("Effect");
        ASSERT_EQ(1, apply(what, std::string("Write box p\nReplace box p -") + what + "\n"));
        vn_historyEndCommand();
        EXPECT_EQ(former + 1, height());
        // Undo, redo, undo: the heights are former, former + 1, former. One step has to take back
        // the whole effect, and ending on an undo gives the next option the same start.
        for (const int redo : {0, 1, 0}) {
            EXPECT_EQ(1, VN_historyUndoRedo(redo));
            EXPECT_EQ(former + float(redo), height());
        }
        EXPECT_EQ(0, box->nbMtrl);
    }
    VN_historyDispose();
    VN_historySetActive(0);
}

// In each frame the effect starts from the model's own shape.
TEST_F(Exchange, ShapesFollowTheProgramFromFrameToFrame)
{
    const float former = height();
    // The icon makes the effect permanent, so it is evaluated again in later frames.
    ASSERT_EQ(1, apply("stays", "Icon lifter EFFECT_ICON\nWrite box p -original\nReplace box p\n"));
    // Both frames must show former + 1; if the result of one were the input of the next, frame 3
    // would be higher.
    for (const int frame : {2, 3}) {
        VN_sceneFrameUpdate(frame);
        EXPECT_EQ(former + 1, height()) << frame;
    }
    // Lives to the end of the test and so covers all three updates below.
    const vn_CusKeptAnswers answers(1 / VN_frameRate);
    // 4.5 comes last, when the whole frames on both sides of it have been evaluated. The update
    // takes seconds, hence the division by the frame rate.
    for (const float frame : {4.0f, 5.0f, 4.5f}) {
        VN_sceneUpdateItems(frame / VN_frameRate, 0, nullptr, /*copyBack=*/0);
        EXPECT_NEAR(former + 1, height(), 1e-5) << frame << ", which motion blur looks at";
    }
}

TEST_F(Exchange, ProgramsGetTheShapeOfTheFrame)
{
    auto *mesh = static_cast<VN_Mesh *>(box->data[0]);
    for (const int frame : {1, 11}) {
        // Key and frame share their number: y is 1 at frame 1 and 11 at frame 11, so 6 is expected
        // halfway.
        mesh->vertices[0].position.y = float(frame);
        // The vertex was written directly, so the move is finished before the shape is stored as a
        // key.
        vn_finishMove(VN_MODELTYPE_MESH, mesh);
        ASSERT_GE(vn_shapeInsertKey(box, VN_frameToSec(float(frame))), 0);
    }
    // Only writes the model out. It is applied with success but must not count as an effect on the
    // box.
    ASSERT_EQ(1, apply("watches", "Icon watcher EFFECT_ICON\nWrite box kept\n"));
    EXPECT_EQ(nullptr, vn_cusEffectOn(box)) << "it leaves the model alone";
    ASSERT_EQ(1, apply("grows", "Icon grower EFFECT_ICON\nWrite box p\nReplace box p\n"));
    // Goes backwards, so an answer kept from an earlier frame would show. At frame 6 the program
    // gets 6 and 7 is expected.
    for (const int frame : {11, 6, 1}) {
        VN_sceneFrameUpdate(frame);
        EXPECT_NEAR(float(frame) + 1, height(), 1e-4);
    }
    EXPECT_NE(nullptr, vn_cusEffectOn(box));
}

// The result of an effect is shown, but the shape below it belongs to the user and survives each undo.
TEST_F(Exchange, TheOwnShapeStaysBelowAnEffect)
{
    VN_historySetActive(1);
    // Reads the shape below the effect; height reads the shown one, which is one unit higher while
    // the effect works.
    const auto own = [this] { return static_cast<const VN_Mesh *>(box->data[0])->vertices[0].position.y; };
    const float former = own();
    custom_effect_list_struct *effect;
    install("stays", "Icon lifter EFFECT_ICON\nSelect model box\nProcess p reshape\n"
                     "Write box p -original\nReplace box p\n");
    // Applied directly because the last case needs the effect itself, which apply doesn't hand
    // out.
    const QLN_Elem picked = handleOf(box);
    ASSERT_EQ(1, vn_cusApply("Model", "stays", &picked, 1, &effect));
    __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), box, VN_GRAF_MODEL);
    const int cells[] = {1, 1, 1};
    const VN_LatInterp kinds[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};

    // own and seen are the heights expected once the edit is done; undone, they must be former and
    // former + 1 again.
    struct Case {
        const char *name;
        float own, seen;
        std::function<void()> edit;
    };
    // The point moves by 3 in the own shape, and the effect adds its 1 on top: former + 3 below,
    // former + 4 shown.
    const Case cases[] = {{"a moved point", former + 3, former + 4,
                           [&] {
                               // Saved before the change, so that undo has the former points to
                               // return to.
                               vn_modelSaveHistoryPoints(node);
                               auto *mesh = static_cast<VN_Mesh *>(box->data[0]);
                               mesh->vertices[0].position.y += 3;
                               VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
                               VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
                               VN_modelTouchGeometry(box);
                           }},
                          {"a lattice, which goes again", former, former + 1,
                           [&] {
                               // A lattice that fits around the model and isn't moved deforms
                               // nothing, so both heights stay as they were.
                               vn_modelSaveHistoryDeformers(node);
                               vn_modelPutIntoLattice(box, /*branch=*/false,
                                                      vn_latticeAround(box, /*branch=*/false, cells, kinds));
                           }},
                          {"frozen", former + 1, former + 1, [&] {
                               // The shown shape becomes the own one, then the effect's icon is
                               // deleted. With the effect still there, the shown height would be
                               // former + 2 instead of former + 1.
                               vn_cusTransferToData(box, /*hierarchy=*/0);
                               VN_graflistDeleteGrafnode(
                                   vn_currentGrafList(),
                                   VN_findGlData(vn_currentGrafList(), effect->icon, VN_GRAF_MODEL));
                           }}};
    // Counts up over all cases, so each check evaluates a frame not seen before in this test.
    int frame = 1;
    for (const auto &[name, ownThen, seenThen, edit] : cases) {
        SCOPED_TRACE(name);
        vn_historyBeginCommand(name);
        edit();
        vn_historyEndCommand();
        for (const int done : {1, 0, 1, 0}) {
            VN_sceneFrameUpdate(++frame);
            EXPECT_EQ(done ? ownThen : former, own());
            EXPECT_EQ(done ? seenThen : former + 1, height());
            // The argument is 0 for undo and 1 for redo, so a done edit is undone and an undone
            // one is redone.
            VN_historyUndoRedo(!done);
        }
        // The loop ends with a redo, so one more undo gives the next case the untouched model.
        VN_historyUndoRedo(VN_UNDO);
    }
    VN_historyDispose();
    VN_historySetActive(0);
}

TEST_F(Exchange, TagsAndKeysArePutOnTheModel)
{
    // The program turns each tag around. No point was tagged before, so now all of them must be.
    ASSERT_EQ(1, apply("tags", "Write box p -tag\nReplace box p -tag\n", "tags"));
    vn_PointRun points;
    ASSERT_TRUE(vn_pointRun(box->definition, box->type, 0, &points));
    for (int i = 0; i < points.count; ++i)
        EXPECT_TRUE(vn_isTagged(points, i)) << i;

    // The program answers with keys for box: 1 2 3 at frame 5 and 4 5 6 at frame 9. The y values 2
    // and 5 are checked.
    ASSERT_EQ(1, apply("places", "Savekey box p -t\n", "places"));
    for (const auto &[frame, position] : {std::pair{5, 2.0f}, std::pair{9, 5.0f}}) {
        VN_sceneFrameUpdate(frame);
        EXPECT_EQ(position, box->trans.y);
    }

    const float former = height();
    // The program lifts the same model again for each frame it sends, so the key at 5 is one unit
    // higher and the key at 9 two.
    ASSERT_EQ(1, apply("shapes", "Write box p\nSavekey box p\n", "shapes"));
    for (const int frame : {5, 9}) {
        VN_sceneFrameUpdate(frame);
        EXPECT_NEAR(former + (frame == 5 ? 1 : 2), height(), 1e-5) << frame;
    }
}

TEST_F(Exchange, TagsOfHolesAreCountedOnAfterTheOutline)
{
    VN_Face *face = VN_faceAllocate();
    face->holes = VN_splineAllocate();
    face->nbHoles = 1;
    for (int i = 0; i < 3; ++i)
        VN_splineAddPoint(&face->contour, i, &VN_origin);
    for (int i = 0; i < 4; ++i)
        VN_splineAddPoint(face->holes, i, &VN_origin);
    // Point 1 of the outline and point 2 of the hole. With three outline points before it, the
    // latter is number 3 + 2 = 5 overall.
    face->contour.keys[1].flags = face->holes->keys[2].flags = VN_POINT_TAGGED;
    // From here on, apply picks the plate instead of the cube.
    box = VN_modelAllocate("plate");
    VN_modelAddDefinition(box, VN_MODELTYPE_FACE, face);
    add(other, box);

    ASSERT_EQ(1, apply("marks", "Write box marks -tag\n"));
    std::ifstream marks(vn_cusExchangePath("marks", ""));
    const std::string written(std::istreambuf_iterator<char>(marks), {});
    // The length is given because the text holds zeros: four bytes for the number 7, highest byte
    // first, then seven tags with ones at 1 and 5.
    EXPECT_EQ(std::string("\0\0\0\7\0\1\0\0\0\1\0", 11), written) << "their number, then a byte for each";
    ASSERT_EQ(1, apply("holes", "Write box p -tag\nReplace box p -tag\n", "tags"));
    std::string tags;
    vn_PointRun points;
    // Outline and holes are separate runs; the loop ends when there is no further run.
    for (int run = 0; vn_pointRun(box->definition, box->type, run, &points); ++run)
        for (int i = 0; i < points.count; ++i)
            tags += vn_isTagged(points, i) ? 'x' : '-';
    // Each tag is turned around: all points are tagged now except 1 and 5.
    EXPECT_EQ("x-xxx-x", tags);
}

// What one effect has written, another one reads. The roof stands on a moved, turned and scaled tower.
TEST_F(Exchange, PlacesAndUserDataComeBackFromFiles)
{
    __VN_Model *tower = VN_modelAllocate("tower"), *roof = VN_modelAllocate("roof"),
               *flag = VN_modelAllocate("flag");
    VN_modelCreateParentship(tower, roof);
    VN_modelCreateParentship(roof, flag);
    add(other, tower);
    // One number gives a whole place: 0.2 means scaling 1.2, rotation 0.2, 0.4, -0.2 and
    // translation 0.6, -0.2, 1. The scaling is even, so no shear arises.
    const auto place = [](__VN_Model *model, float step) {
        const VN_Vector scaling = {1 + step, 1 + step, 1 + step}, rotation = {step, 2 * step, -step},
                        translation = {3 * step, -step, 1};
        VN_modelSetState(model, &scaling, &rotation, &translation);
    };
    // With the tower at its origin, local and global places of the roof would be equal and a
    // mix-up of the two wouldn't show.
    place(tower, 0.3f);
    const auto run = [&](const std::string &name, const std::string &command) {
        install(name, "Select branch roof\n" + command + "\n");
        const QLN_Elem picked = handleOf(roof);
        return vn_cusApply("Model", name.c_str(), &picked, 1, nullptr);
    };
    for (const std::string what : {"-srt", "-srt -g", "-matrix", "-matrix -g", "-hrc_srt", "-user_data"}) {
        SCOPED_TRACE(what);
        place(roof, 0.2f);
        place(flag, 0.1f);
        // Made for each form, since reading a place must leave the user data alone too.
        roof->userData = vn_newUserNode("note", 1);
        const std::string file = " kept " + what;
        std::string name = "places" + what;
        std::ranges::replace(name, ' ', '_');
        ASSERT_EQ(1, run(name + "_written", "Write roof" + file));
        // Global places, copied because the moves below change them.
        const VN_Vector roofAt = roof->gtrs, flagAt = flag->gtrs;
        if (what == "-user_data") {
            VN_userDataDispose(&roof->userData);
        } else {
            place(roof, 0.5f);
            // Only this form is expected to bring back the flag's own place. In the others the
            // flag keeps it and returns with the roof.
            if (what == "-hrc_srt")
                place(flag, 0.4f);
        }
        ASSERT_EQ(1, run(name + "_read", "Replace roof" + file));
        EXPECT_TRUE(near(roof->gtrs, roofAt));
        EXPECT_TRUE(near(flag->gtrs, flagAt));
        ASSERT_TRUE(roof->userData);
        EXPECT_STREQ("note", roof->userData->tag);
        // Released here, as the next pass sets a new node.
        VN_userDataDispose(&roof->userData);
    }
}

// A permanent effect comes back with all that its icon stores, tags and values, whichever of the two was sent first.
TEST_F(Exchange, EffectsComeBackWithTagsAndValues)
{
    __VN_Model *tower = VN_modelAllocate("tower"), *roof = VN_modelAllocate("roof");
    for (__VN_Model *model : {tower, roof})
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
    VN_modelCreateParentship(tower, roof);
    add(other, tower);
    vn_PointRun points;
    ASSERT_TRUE(vn_pointRun(tower->definition, tower->type, 0, &points));
    // A single tag at an uneven place in the order: lost, shifted or inverted tags would all be
    // noticed below.
    vn_setTagged(points, 2, /*tagged=*/true);
    const std::string dialog = "Dialog\n1, \"S\", 2, 0, 0, 0, 0, 300, 200\n"
                               "1, 5, \"0\", 0, 0, 80, 20, 1, MIN, MAX, 0\n"
                               "2, 3, \"\", 0, 30, 80, 50, 0\n_SYMBOLS\nsize 1\nTag 2\n_END\n_EXCLUSIVE\n_END\n";
    // The same two commands in both orders, one effect for each.
    const std::string kept[] = {"Write tower marks -tag\nData values\n", "Data values\nWrite tower marks -tag\n"};
    for (int i = 0; i < 2; ++i) {
        const std::string name = "keeps" + std::to_string(i);
        install(name, dialog + "Icon sign EFFECT_ICON\nSelect hrc tower\nProcess p reshape shapes\n" + kept[i] +
                          "Shell grep nothing values\nWrite tower p\nSavekey tower p -hrc\n");
        const QLN_Elem picked = handleOf(tower);
        custom_effect_list_struct *effect;
        ASSERT_EQ(1, vn_cusApply("Model", name.c_str(), &picked, 1, &effect)) << name;
        // Changed after applying, so the values found later can't be the ones the dialog starts
        // with.
        valueOf(effect, "size")->fvalue = 7;
        valueOf(effect, "Tag")->state = 1;
    }
    // The answers for frames 5 and 9 were stored as shapes, so there is more than one, and the son
    // must have as many as its father.
    EXPECT_GT(tower->nbdef, 1);
    EXPECT_EQ(tower->nbdef, roof->nbdef) << "keys for both";

    const int database = makeDatabase("db");
    ASSERT_EQ(0, QLN_sceneSetName(&other, "kept"));
    ASSERT_EQ(0, QLN_sceneSave(&database, &other)) << said();
    // Clearing makes sure that the effects below come from the saved scene. The model pointers
    // above must not be used from here on.
    ASSERT_EQ(0, QLN_sceneClear(&other));
    ASSERT_EQ(0, QLN_sceneLoad(&database, "kept", &other)) << said();
    custom_effect_list_struct *effect = firstInstance();
    // Expects the instances in the order in which they were applied, so that i picks the matching
    // text.
    for (int i = 0; i < 2; ++i, effect = effect->next) {
        ASSERT_NE(nullptr, effect) << i;
        EXPECT_EQ(7, valueOf(effect, "size")->fvalue) << kept[i];
        EXPECT_EQ(1, valueOf(effect, "Tag")->state) << kept[i];
        const custom_command_list_struct *command = effect->commands.next;
        // Looks for the command that holds the tags, as its position differs between the two
        // orders.
        while (command && command->type != VN_CUS_KEPT_TAGS)
            command = command->next;
        ASSERT_NE(nullptr, command) << i;
        // One tag for each corner of the cube; only number 2 may be set.
        ASSERT_EQ(8, command->nbTags) << kept[i];
        for (int point = 0; point < 8; ++point)
            EXPECT_EQ(point == 2, command->tags[point]) << kept[i] << point;
    }
}

TEST_F(Exchange, PicturesAreLaidOverAndUnderTheRenderedOne)
{
    for (const auto set : {QLN_sceneSetRenCtrlXRes, QLN_sceneSetRenCtrlYRes})
        ASSERT_EQ(0, set(&other, 4));
    ASSERT_EQ(0, QLN_sceneSetRenCtrlYResAutoFlag(&other, 0));
    ASSERT_EQ(0, QLN_sceneSetRenCtrlStartFrame(&other, 1));
    ASSERT_EQ(0, QLN_sceneSetRenCtrlEndFrame(&other, 1));
    ASSERT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, VN_RENDER_BUILT_IN));
    // A background with the bytes 102, 51, 0 and 127
    ASSERT_EQ(0, QLN_sceneSetRenCtrlFadeActive(&other, 1));
    // Colours are stored multiplied by their opacity: 0.8 of 255 is 204, halved to 102; 0.4 gives
    // 102, halved to 51.
    ASSERT_EQ(0, QLN_sceneSetRenCtrlFadeColor(&other, 0.8f, 0.4f, 0));
    ASSERT_EQ(0, QLN_sceneSetRenCtrlFadeTransparency(&other, 0.5f));
    VN_strSet(&VN_picturePath, folder.c_str());
    // Without the box only the background is rendered, so the expected pixels can be worked out by
    // hand.
    VN_graflistDeleteGrafnode(vn_currentGrafList(), VN_findGlData(vn_currentGrafList(), box, VN_GRAF_MODEL));

    // Over, second pixel: the layer's 128 plus 102 * 127 / 255 gives 179 for red, and 51 * 127 /
    // 255 gives 25 for green. Under, first pixel: 102 plus 255 * 128 / 255 gives 230. The third
    // pixel of the layer is empty, so the background stays.
    const struct {
        const char *name, *layer;
        std::array<int, 3> red, green; // of the first three pixels
    } cases[] = {{"over", "Composite layer", {255, 179, 102}, {0, 25, 51}},
                 {"under", "Composite layer -under", {230, 166, 102}, {51, 51, 51}}};
    for (const auto &[name, layer, red, green] : cases) {
        install(name,
                std::string("Icon sign EFFECT_ICON\nImage frame\nShell reshape picture\n") + layer + "\n");
        custom_effect_list_struct *effect;
        ASSERT_EQ(1, vn_cusApply("Model", name, nullptr, 0, &effect));
        ASSERT_EQ(0, QLN_sceneRender(&other)) << said();
        // Still active after the rendering, so the effect hasn't been switched off by an error.
        EXPECT_EQ(1, effect->active) << said();
        // Off until the file is processed, so that effects of other cases don't add to the
        // picture.
        effect->active = 0;

        VN_Picture picture = {};
        // The picture is found by its extension, as the test doesn't set its name.
        for (const auto &entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == ".pic") {
                ASSERT_TRUE(VN_pictureRead(entry.path().c_str(), &picture));
            }
        ASSERT_EQ(4, picture.width);
        for (size_t i = 0; i < 3; ++i) {
            // The pixels are taken from the second row, which starts at index 4 in a picture four
            // wide.
            EXPECT_EQ(red[i], picture.red[4 + i]) << name << i;
            EXPECT_EQ(green[i], picture.green[4 + i]) << name << i;
        }
        // The same picture, as if written by another renderer
        VN_Picture plain = {};
        const std::string file = folder / (std::string(name) + "_traced.pic");
        // Four pixels by four of the bare background, with the same bytes as the rendered one.
        std::vector<uint8_t> planes[] = {std::vector<uint8_t>(16, 102), std::vector<uint8_t>(16, 51),
                                         std::vector<uint8_t>(16, 0), std::vector<uint8_t>(16, 127)};
        // The planes belong to the vectors, so this picture is not disposed of.
        plain = {4, picture.height, 1, 3, VN_PICTURE_COMPLETE, planes[0].data(), planes[1].data(), planes[2].data(),
                 planes[3].data()};
        ASSERT_TRUE(VN_pictureWrite(file.c_str(), &plain, ""));
        effect->active = 1;
        // Changes the file in place, so the result is read back from the same path. It must match
        // what the renderer's own picture got.
        vn_applyEffectsToFile(file.c_str(), /*frame=*/1);
        effect->active = 0;
        VN_Picture traced = {};
        ASSERT_TRUE(VN_pictureRead(file.c_str(), &traced));
        for (int i = 0; i < 4 * std::min(picture.height, int16_t(4)); ++i) {
            EXPECT_EQ(picture.red[i], traced.red[i]) << name << i;
            EXPECT_EQ(picture.alpha[i], traced.alpha[i]) << name << i;
        }
        VN_pictureDispose(&traced);
        VN_pictureDispose(&picture);
        // Removed so that the search by extension doesn't find it in the next case.
        std::filesystem::remove(file);
    }
    VN_strSet(&VN_picturePath, nullptr);
}
