// Freezing a model or moving its centre changes its points and its axes. Whatever deforms the points, each frame must
// look as before, or the command must refuse.

#include <array>
#include <functional>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/construction/live_trim.h"
#include "core/construction/model_mesh.h"
#include "core/construction/surface_zip.h"
#include "core/database/playctrl.h"
#include "core/database/reldata.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/wave.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/model/control_points.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/manipulation.h"
#include "core/system/temporary_value.h"
#include "dialogs/freeze_construction.h"
#include "editor/model/commands.h"
#include "tests/deform/deformed_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/formula.h"
#include "tests/geometry/sample_patch.h"
#include "tests/one_command.h"

namespace
{

// The tests set up models with helpers such as sendWave and holdTip, take the visible points with
// seen, run a command and take them again. farthest turns the two lists into one distance, which
// must stay below a small limit whether the command went through or refused.
struct Freezes : DeformedScene {
    void SetUp() override
    {
        DeformedScene::SetUp();
        // Most tests choose models through the selected field of their nodes. The two that freeze
        // single deformers go by lastSelected and set this back to 0.
        list->multiSelect = 1;
    }
    void TearDown() override
    {
        // The history goes before the base class takes down the scene to which its records refer.
        VN_historyDispose();
        DeformedScene::TearDown();
    }

    static VN_Mesh *tube(double radius, double height)
    {
        // The second parameter is multiplied by the height, so tube(0.5, 2) lies within a radius
        // of 0.5 and fits into the lattices below, whose box runs from -1 to 1 across and from 0
        // to 2 upwards.
        return meshOver(8, 8, true,
                        [=](double round, double up) { return turned(round, radius, height * up); });
    }

    // Adds a chain of four bones, two of which are joints. parent: may be null
    std::array<__VN_Model *, 4> addBones(__VN_Model *parent, float length)
    {
        // Each bone is a son of the one before. The first two lie at the parent's origin and the
        // next two are one length further on each: a length of 1.5 gives heights of 0, 0, 1.5 and
        // 3, so bending bones[2] bends a tube of height 3 at its middle. The caller must put the
        // root of the branch into the list.
        std::array<__VN_Model *, 4> bones;
        for (size_t i = 0; i < 4; ++i) {
            bones[i] = newModel("bone", i == 0 ? parent : bones[i - 1]);
            bones[i]->type = i == 1 || i == 2 ? VN_MODELTYPE_JOINT : VN_MODELTYPE_NULL;
            bones[i]->role = i == 3 ? VN_ALGO_EFFECTOR : VN_ALGO_CHAIN;
            const VN_Vector along = {0, i > 1 ? length : 0, 0};
            VN_modelSetTranslation(bones[i], &along, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        }
        return bones;
    }

    __VN_Model *curve(const char *name, VN_Vector position)
    {
        // The points run from x = 0 to x = 9 and leave the plane, so a model that slides along the
        // curve is turned as well as moved.
        __VN_Model *path = add(name, VN_MODELTYPE_SPLINE,
                               splineThrough({{0, 0, 0}, {2, 1, 0}, {4, 0, 2}, {7, 1, 1}, {9, 0, 0}}));
        VN_modelSetTranslation(path, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        return path;
    }

    void bendInLattice(__VN_Model *model, bool branch)
    {
        // The divisions give 2 * 3 * 2 = 12 points, the number that the loop below moves.
        VN_Lattice *lattice = VN_latticeInitialize(2, 3, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE,
                                                   VN_LATINTERP_LINEAR, {-1, 0, -1}, {1, 2, 1});
        vn_modelPutIntoLattice(model, branch, lattice);
        // The second key builds on the points of the first. A point at height 2 has moved by 0.2
        // in x and 0.02 in z at frame 1, and by 0.4 in x and 0.42 in z at frame 20, so the shape
        // differs between the frames that seen looks at.
        for (const int frame : {1, 20}) {
            for (int i = 0; i < 12; ++i)
                lattice->points[i] += VN_Vector{0.1f * lattice->points[i].y, 0, 0.02f * float(frame)};
            vn_latticeInsertKey(model, branch, VN_frameToSec(frame));
        }
    }

    void sendWave(__VN_Model *model, VN_WaveType type, VN_WaveDisplacement displacement, bool branch)
    {
        // Callers don't get the wave back. They find it at the head of vn_waveStatus.waves, which
        // works as long as earlier waves have been deleted.
        wave_list_struct *wave = vn_waveAllocate();
        wave->type = type;
        wave->displacement = displacement;
        wave->velocity = 2;
        // These are three pairs of x and height: the wave rises from 0 at -1 to 0.4 in the middle
        // and falls to 0 at 1. The number of points and the limits minX and maxX set below must
        // agree with them.
        const float profile[] = {-1, 0, 0, 0.4f, 1, 0};
        wave->amplitude.nbPoints = 3;
        wave->amplitude.extrapolation = VN_WAVEGRAPH_REPEATS;
        wave->amplitude.minX = -1;
        wave->amplitude.maxX = 1;
        // The wave outlives this function, so it needs its own memory and can't point to the local
        // array.
        wave->amplitude.points = static_cast<float *>(malloc(sizeof profile));
        std::copy(std::begin(profile), std::end(profile), wave->amplitude.points);
        vn_waveInitHorizProf(wave);
        vn_waveCreateIconMdl(wave);
        VN_waveInitSpread(wave);
        VN_waveInitDecay(wave);
        VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
        VN_waveAddMdl(wave, model, branch, /*fromFile=*/0);
    }

    // Lets a moving hand hold the first points of the model.
    void holdTip(__VN_Model *model)
    {
        // The hand is kept in the fixture so that a test can freeze it instead of the model it
        // holds. Another call replaces the pointer.
        hand = add("hand", VN_MODELTYPE_MESH, tube(0.1, 0.1));
        kluster *tip = VN_klusterAddToList(model, strdup("tip"), /*makesElement=*/1);
        // The cluster is made from the tagged vertices, so the tags must be set before
        // vn_klusterSetFromTagged.
        for (int i = 0; i < 8; ++i)
            static_cast<VN_Mesh *>(model->definition)->vertices[i].flags |= VN_VERTEX_TAGGED;
        ASSERT_EQ(1, vn_klusterSetFromTagged(model, tip));
        VN_klusterActivate(model, tip, /*tag=*/0, /*saveHistory=*/0);
        // The call names the model but not the cluster, hence the activation before it. The keys
        // then raise the hand from 0 to 2, and the held points have to follow.
        VN_itemSetConstraint(model, VN_GRAF_MODEL, hand, VN_GRAF_MODEL, VN_REL_CLUSTER_CENTRE_MATRIX);
        fill(animate(hand, VN_FCV_MODEL_TRANSLATION_Y), {{0, 0}, {1, 2}});
    }
    __VN_Model *hand = nullptr;

    void stretch(__VN_Model *model)
    {
        const int index = vn_elementOf(model)->index;
        VN_RelQSData *data = VN_QuickStretchCreateData(nullptr);
        data->effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING)].mode = 1;
        // The model is at both ends of the relation: its own speed stretches it. It must therefore
        // move, which the keys on its father see to.
        relate(VN_CHAP_MODELS, index, VN_CHAP_MODELS, index, VN_REL_QUICK_STRETCH, 1, data);
    }

    // Returns all visible points in world space, for three frames.
    std::vector<VN_Vector> seen(const std::vector<__VN_Model *> &shown)
    {
        // The list is sorted by frame, then by model, then by point. Its thirds thus belong to the
        // frames 1, 10 and 20, which a caller may use to pick one frame.
        std::vector<VN_Vector> points;
        for (const int frame : {1, 10, 20}) {
            VN_sceneFrameUpdate(frame);
            for (const __VN_Model *model : shown)
                for (VN_Vector point : pointsOf(model)) {
                    VN_vectorMultiplyMatrix(&point, model->latdep->gmat, &point, 1);
                    points.push_back(point);
                }
        }
        // The scene was left at frame 20. Commands that follow must find it at the current frame,
        // as they work on the present state of the models.
        VN_sceneFrameUpdate(VN_frameCurrent);
        return points;
    }

    static float farthest(const std::vector<VN_Vector> &a, const std::vector<VN_Vector> &b)
    {
        // Lists of different lengths give 1e9, which fails every comparison with a limit. The same
        // value keeps the loop from starting, so b is not read beyond its end. Two empty lists
        // give 0.
        float most = a.size() == b.size() ? 0 : 1e9f;
        for (size_t i = 0; most < 1e9f && i < a.size(); ++i)
            most = std::max(most, length(a[i] - b[i]));
        return most;
    }
};

// Moves the centre as the user does by hand.
void moveCentre(__VN_GrafNode *node, int attribute)
{
    static constexpr VN_Vector to = {0.7f, 1.3f, 0.4f};
    __VN_Model *model = vn_modelOf(node);
    // In spite of the name, a result other than 0 means that the move is refused. The model then
    // stays as it is, which the caller recognises by its unchanged scaling, rotation and
    // translation.
    if (VN_modelIsTransformable(model, attribute, VN_ONLY_NODE, /*centre=*/1))
        return;
    // The state must be saved before it changes, or undo would have nothing to return to. Sons and
    // points are to stay where they are while the axes move.
    VN_modelSaveHistoryTransform(node, VN_SONS_STAY, VN_POINTS_STAY, VN_TRSFTARGET_MODEL);
    // Whatever is neither scaling nor rotation counts as translation. All three setters take the
    // same arguments, so one call below serves for each.
    const auto set = attribute == VN_ATTR_MODEL_SCALING    ? VN_modelSafeSetScaling
                     : attribute == VN_ATTR_MODEL_ROTATION ? VN_modelSafeSetRotation
                                                           : VN_modelSafeSetTranslation;
    set(model, &to, 1, VN_ONLY_NODE, 1);
}

// Sets of freezes: a bit for each VN_FreezeKind
enum : int { ALL = 1, SCALING = 2, ROTATION = 4, TRANSLATION = 8, NONE = 0 };

} // namespace

// Each case builds a father, a body and a son, deforms the body and then tries every freeze and
// centre move on it. The table tells which of them must go through. The others must leave the
// body's state alone, and in both cases the visible points may not move.
TEST_F(Freezes, KeepTheShapeThatDeformersGive)
{
    const struct {
        const char *what;
        std::function<void(__VN_Model *)> deform;
        int turned; // allowed freezes and centre moves if the model is moved, turned and scaled
        // Of this set, the ALL bit alone is looked at, since a model that is only moved gets a
        // single freeze of everything.
        int moved;  // and if it is only moved
        // The allowed centre moves, with the same bits as the freezes. ALL plays no part here, as
        // a centre is moved by one attribute at a time.
        int centre;
    } cases[] = {
        {"lattice", [&](__VN_Model *m) { bendInLattice(m, /*branch=*/false); }, SCALING | TRANSLATION, ALL,
         SCALING | TRANSLATION},
        {"lattice of the branch", [&](__VN_Model *m) { bendInLattice(m, /*branch=*/true); },
         SCALING | TRANSLATION, ALL, SCALING | TRANSLATION},
        {"wave", [&](__VN_Model *m) { sendWave(m, VN_WAVE_CIRCULAR, VN_WAVE_MOVES_UP, /*branch=*/false); },
         ALL | SCALING | ROTATION | TRANSLATION, ALL, ROTATION | TRANSLATION},
        {"wave of the branch",
         [&](__VN_Model *m) { sendWave(m, VN_WAVE_PLANAR, VN_WAVE_MOVES_OUT, /*branch=*/true); },
         ALL | SCALING | ROTATION | TRANSLATION, ALL, ROTATION | TRANSLATION},
        {"spherical wave",
         [&](__VN_Model *m) { sendWave(m, VN_WAVE_SPHERICAL, VN_WAVE_MOVES_ON, /*branch=*/false); },
         ALL | SCALING | ROTATION | TRANSLATION, ALL, ROTATION | TRANSLATION},
        {"curve",
         [&](__VN_Model *m) {
             ASSERT_TRUE(vn_modelFitToCurve(m, curve("way", {1, 0, 2}), /*branch=*/0));
             // The keys slide the model along the curve, so a freeze has to hold at several places
             // on it and not just at the present one.
             fill(animate(m, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y), {{0, 0}, {1, 5}});
         },
         SCALING | TRANSLATION, ALL, NONE},
        {"surface",
         [&](__VN_Model *m) {
             const auto sail = [](double x, double y) { return vector(6 * x, sin(3 * x), 5 * y); };
             ASSERT_TRUE(vn_modelFitToSurface(m, add("sail", VN_MODELTYPE_PATCH, patchRound(6, 6, sail)),
                                              /*branch=*/0));
             fill(animate(m, VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_X), {{0, 0}, {1, 0.5f}});
         },
         SCALING | TRANSLATION, ALL, NONE},
        {"wave that a formula moves",
         [&](__VN_Model *m) {
             sendWave(m, VN_WAVE_CIRCULAR, VN_WAVE_MOVES_UP, /*branch=*/false);
             // The formula finds the wave by its name, so the wave must exist first. Even a body
             // that is only moved can't be frozen then, while the same wave moved by keys, in the
             // last case, allows that.
             addFormula(std::string("WAV ") + vn_waveStatus.waves->name + ".wvtrnx = 0.1 * Fc");
         },
         NONE, NONE, NONE},
        {"curve with a formula for the place on it",
         [&](__VN_Model *m) {
             ASSERT_TRUE(vn_modelFitToCurve(m, curve("way", {1, 0, 2}), /*branch=*/0));
             // This formula belongs to the body itself and not to the curve, so it has to be
             // removed from the body after the case.
             addFormula(std::string(m->name) + ".nsftry = 0.2 * Fc");
         },
         NONE, NONE, NONE},
        {"held cluster", [&](__VN_Model *m) { holdTip(m); }, ALL | SCALING | ROTATION | TRANSLATION, ALL,
         SCALING | ROTATION | TRANSLATION},
        {"stretch", [&](__VN_Model *m) { stretch(m); }, SCALING, NONE, SCALING | ROTATION | TRANSLATION},
        {"nothing", [](__VN_Model *) {}, ALL | SCALING | ROTATION | TRANSLATION, ALL,
         SCALING | ROTATION | TRANSLATION},
        {"wave that is moved by keys",
         [&](__VN_Model *m) {
             sendWave(m, VN_WAVE_CIRCULAR, VN_WAVE_MOVES_UP, false);
             const int wave = vn_elementOf(vn_waveStatus.waves)->index;
             // The wave runs from (0, 0.2, 0.4) to (1, 0, -1), so each axis has keys of its own
             // and a mix-up of axes would show. Adding the axis to the first constant needs the
             // three curves to be numbered in a row.
             for (int axis = 0; axis < 3; ++axis)
                 fill(animate(VN_CHAP_WAVES, wave, VN_FCV_WAVE_TRANSLATION_X + axis),
                      {{0, 0.2f * float(axis)}, {1, 1 - float(axis)}});
         },
         SCALING | TRANSLATION, ALL, TRANSLATION},
    };
    const VN_Vector one = {1, 1, 1}, size = {1.5f, 1.5f, 1.5f}, turn = {0.3f, 0.5f, 0.7f},
                    position = {0.5f, 1, -0.3f};
    for (const auto &test : cases) {
        // The keys are on a father, as the model's own keys would move it again after the freeze.
        __VN_Model *carriage = newModel("carriage"), *body = newModel("body", carriage),
                   *son = newModel("son", body);
        VN_modelAddDefinition(body, VN_MODELTYPE_MESH, tube(0.5, 2));
        VN_modelAddDefinition(son, VN_MODELTYPE_MESH, tube(0.2, 1));
        // Adding the root is enough for the whole branch: the body's own node is looked up in the
        // list below.
        VN_graflistAddData(list, carriage, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The carriage covers 4 units in the first half and 1 in the second. A deformation that
        // depends on speed therefore differs between the frames.
        fill(animate(carriage, VN_FCV_MODEL_TRANSLATION_X), {{0, 0}, {0.5f, 4}, {1, 5}});
        const VN_Vector above = {0, 1.5f, 0};
        VN_modelSetTranslation(son, &above, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // The body still has its first state here, so the deformer is laid on before the body is
        // turned and scaled.
        test.deform(body);
        __VN_GrafNode *node = VN_findGlData(list, body, VN_GRAF_MODEL);
        ASSERT_TRUE(node) << test.what;

        // Runs one command on the selected body and compares the points before and after it. If
        // the command goes through, it is undone, which also gives the next check the same body to
        // start from.
        const auto check = [&](const std::string &how, bool goesThrough,
                               const std::function<void()> &command) {
            SCOPED_TRACE(std::string(test.what) + ", " + how);
            VN_graflistUnselectAll(list);
            node->selected = VN_SELECTED_NODE;
            const std::vector<VN_Vector> before = seen({body, son});
            // These are copies, as the command changes the model's own vectors. Comparing all
            // three tells whether anything was frozen.
            const VN_Vector former[] = {body->scal, body->vrot, body->trans};
            const auto isFormer = [&] {
                return length(former[0] - body->scal) + length(former[1] - body->vrot) +
                           length(former[2] - body->trans) <
                       1e-6f;
            };
            // The brackets make one step of all that the command records, so that a single undo
            // must bring everything back.
            vn_historyBeginCommand("Test");
            command();
            vn_historyEndCommand();
            EXPECT_LT(farthest(before, seen({body, son})), 2e-3f);
            // A command that goes through must change the state, and one that refuses must not.
            // This needs a state that every command would change, hence the scaling, turn and
            // position that are given to the body before.
            EXPECT_EQ(!goesThrough, isFormer());
            // A refused command has left no step of its own, so an undo would reach for something
            // else.
            if (goesThrough) {
                EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
                EXPECT_TRUE(isFormer());
                EXPECT_LT(farthest(before, seen({body, son})), 1e-3f) << "after undo";
            }
        };
        VN_modelSetState(body, &one, &above, &position);
        const VN_Vector none = {};
        VN_modelSetState(body, &one, &none, &position);
        check("only moved", test.moved & ALL, [] { vn_freezeSelection(VN_FREEZE_ALL); });

        VN_modelSetState(body, &size, &turn, &position);
        // Each kind is the number of its bit. For the lattice, SCALING | TRANSLATION is 2 + 8 =
        // 10; shifted by 0, 1, 2 and 3, its last bit is 0, 1, 0 and 1, so the freezes of
        // everything and of the rotation must refuse.
        for (const int kind : {VN_FREEZE_ALL, VN_FREEZE_SCALING, VN_FREEZE_ROTATION, VN_FREEZE_TRANSLATION})
            check("freeze " + std::to_string(kind), test.turned >> kind & 1,
                  [=] { vn_freezeSelection(kind); });
        for (const auto &[bit, attribute] : {std::pair{SCALING, VN_ATTR_MODEL_SCALING},
                                             {ROTATION, VN_ATTR_MODEL_ROTATION},
                                             {TRANSLATION, VN_ATTR_MODEL_TRANSLATION}})
            if (strcmp(test.what, "stretch") != 0) // stretches depend on the centre
                check("centre " + std::to_string(attribute), test.centre & bit,
                      [=] { moveCentre(node, attribute); });
        // The list and its waves live on through all cases, so the deformers of this one must go
        // before the next begins. The history goes first, as its steps refer to them.
        VN_historyDispose();
        VN_edRemoveElemExpressions(dict, vn_elementOf(body), chapter(VN_CHAP_MODELS),
                                   vn_elementOf(body)->index);
        VN_modelRemoveAllFittings(body);
        // The lattice of a model and the lattice of its branch are held separately, and either may
        // have been used.
        for (const int branch : {0, 1})
            VN_modelRemoveLattice(body, branch, /*updateDependents=*/0);
        // The loop takes the first wave until there is none. It ends because deleting the node
        // also takes the wave out of vn_waveStatus.
        while (wave_list_struct *wave = vn_waveStatus.waves)
            VN_graflistDeleteGrafnode(list, VN_findGlData(list, wave, VN_GRAF_WAVE));
    }
}

// A deformer before it that stays would then act on points that are already deformed.
TEST_F(Freezes, OfOneDeformerKeepTheShapeOrNameTheOneBefore)
{
    // This lattice has no keys and so gives one lasting shape. The shift is worked out from the
    // old point before it is added: (1, 2, 1) becomes (1.6, 2.1, 1.2).
    const auto squeeze = [](__VN_Model *model, bool branch) {
        VN_Lattice *lattice = VN_latticeInitialize(2, 3, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE,
                                                   VN_LATINTERP_LINEAR, {-1, 0, -1}, {1, 2, 1});
        for (int i = 0; i < 12; ++i)
            lattice->points[i] += VN_Vector{0.3f * lattice->points[i].y, 0.1f, 0.2f * lattice->points[i].x};
        vn_modelPutIntoLattice(model, branch, lattice);
    };
    const auto layOnCurve = [&](__VN_Model *model, bool branch) {
        ASSERT_TRUE(vn_modelFitToCurve(model, curve("way", {1, 0, 2}), branch));
    };
    const auto layOnSail = [&](__VN_Model *model, bool branch) {
        const auto sail = [](double x, double y) { return vector(6 * x, sin(3 * x), 5 * y); };
        ASSERT_TRUE(
            vn_modelFitToSurface(model, add("sail", VN_MODELTYPE_PATCH, patchRound(6, 6, sail)), branch));
    };
    // Taking the first wave is enough, as no pair contains two waves and the waves of former pairs
    // are deleted.
    const auto freezeWave = [] { vn_waveFreezeWave(vn_waveStatus.waves); };
    const auto hangOnBones = [&](__VN_Model *model) {
        const auto bones = addBones(nullptr, /*length=*/1);
        VN_graflistAddData(list, bones[0], VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_modelCreateParent(VN_findGlData(list, model, VN_GRAF_MODEL),
                             VN_findGlData(list, bones[0], VN_GRAF_MODEL), VN_KEEP_SELECTION);
        // Parenting joins the chain and the model in one branch, so the chain's root no longer has
        // an entry of its own among the models.
        std::erase(models, bones[0]);
        vn_envelopeBind(model, VN_ENV_GLOBAL, bones[0], 100, VN_ASSMTHD_NEAREST);
        // The chain is bent after the binding, as a pose that is there when the skin is bound
        // would not deform it. The joint is at height 1, half way up the tube.
        const VN_Vector turn = {0, 0, 0.6f};
        VN_modelSetRotation(bones[2], &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    };
    struct Deformer {
        // The message of a refused freeze must contain this text. The wave is also recognised by
        // it when shapes are compared.
        const char *name;
        std::function<void(__VN_Model *)> add;
        std::function<void()> freeze; // none: it can't be frozen
    };
    // The entries stand in the order in which the deformers act, and their addresses are compared
    // below to tell which one comes first. A new deformer must be put at the place where it acts,
    // not at the end.
    const Deformer inTurn[] = {
        {"an envelope", hangOnBones, nullptr},
        {"a wave", [&](__VN_Model *m) { sendWave(m, VN_WAVE_CIRCULAR, VN_WAVE_MOVES_UP, /*branch=*/false); },
         freezeWave},
        {"a lattice", [=](__VN_Model *m) { squeeze(m, false); }, [] { vn_freezeLattice(/*branch=*/0); }},
        {"a curve deformation", [=](__VN_Model *m) { layOnCurve(m, false); },
         [] { vn_freezeSplineFitting(/*branch=*/0); }},
        {"a surface deformation", [=](__VN_Model *m) { layOnSail(m, false); },
         [] { vn_freezePatchFitting(/*branch=*/0); }},
        {"a cluster constraint", [&](__VN_Model *m) { holdTip(m); }, nullptr},
        {"a lattice", [=](__VN_Model *m) { squeeze(m, true); }, [] { vn_freezeLattice(/*branch=*/1); }},
        {"a curve deformation", [=](__VN_Model *m) { layOnCurve(m, true); },
         [] { vn_freezeSplineFitting(/*branch=*/1); }},
        {"a surface deformation", [=](__VN_Model *m) { layOnSail(m, true); },
         [] { vn_freezePatchFitting(/*branch=*/1); }},
    };

    // The freeze happens at frame 10, the middle one of those that seen looks at. The comparison
    // for waves relies on this.
    const int formerFrame = std::exchange(VN_frameCurrent, 10);
    // The commands for single deformers are to take the model from lastSelected.
    list->multiSelect = 0;
    // Seven of the nine deformers can be frozen, each beside the eight others, which makes 56
    // pairs.
    for (const Deformer &frozen : inTurn)
        for (const Deformer &other : inTurn) {
            if (!frozen.freeze || &frozen == &other)
                continue;
            // A curve deformation acts after a lattice of the same model. Freezing the curve must
            // therefore name the lattice, while freezing the lattice goes through without a word
            // about the curve.
            const bool isBehind = &other < &frozen;
            SCOPED_TRACE(frozen.name + std::string(isBehind ? " behind " : " before ") + other.name);
            __VN_Model *body = add("body", VN_MODELTYPE_MESH, tube(0.5, 2));
            // The other one is added first in every pair, whichever acts first. What counts is
            // thus the fixed order of the deformers and not the order in which they were added.
            other.add(body);
            frozen.add(body);
            list->lastSelected = VN_findGlData(list, body, VN_GRAF_MODEL);

            // An unfrozen wave moves on, so only the frame of the freeze can be compared.
            const auto shape = [&] {
                std::vector<VN_Vector> points = seen({body});
                // Every frame has the same number of points, so the middle third is frame 10.
                const size_t third = points.size() / 3;
                return !strcmp(frozen.name, "a wave")
                           ? std::vector(points.begin() + third, points.begin() + 2 * third)
                           : points;
            };
            // Has the body's geometry worked out anew before it is looked at. Otherwise points
            // left from before the freeze could hide a difference.
            const auto renewed = [&] {
                VN_modelReadjustDefinition(body);
                return shape();
            };
            const std::vector<VN_Vector> before = renewed();
            // The reason for a refusal goes to the error stream. It is caught for every pair,
            // since a freeze that goes through must not name the other deformer.
            testing::internal::CaptureStderr();
            inOneCommand([&] { frozen.freeze(); });
            const std::string told = testing::internal::GetCapturedStderr();
            EXPECT_LT(farthest(before, renewed()), 1e-3f);
            EXPECT_EQ(isBehind, told.find(other.name) != std::string::npos) << told;
            // Behind another deformer nothing has been frozen, so there is no step to undo.
            if (!isBehind) {
                EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
                EXPECT_LT(farthest(before, renewed()), 1e-3f) << "after undo";
            }

            VN_historyDispose();
            VN_modelRemoveAllFittings(body);
            for (const int branch : {0, 1})
                VN_modelRemoveLattice(body, branch, /*updateDependents=*/0);
            while (wave_list_struct *wave = vn_waveStatus.waves)
                VN_graflistDeleteGrafnode(list, VN_findGlData(list, wave, VN_GRAF_WAVE));
        }
    VN_frameCurrent = formerFrame;
}

// Keyed clusters have positions of their own, which must be deformed, too.
TEST_F(Freezes, OfDeformersTakeKeyedClustersAlong)
{
    const int formerFrame = VN_frameCurrent;
    list->multiSelect = 0;
    for (const VN_ModelType type : {VN_MODELTYPE_MESH, VN_MODELTYPE_SPLINE, VN_MODELTYPE_PATCH})
        for (const int branch : {0, 1}) {
            SCOPED_TRACE(std::to_string(type) + (branch ? ", of the branch" : ""));
            const auto sheet = [](double x, double y) { return vector(x - 0.5, 2 * y, sin(3 * x) / 3); };
            __VN_Model *body = type == VN_MODELTYPE_MESH    ? add("body", type, tube(0.5, 2))
                               : type == VN_MODELTYPE_PATCH ? add("body", type, patchRound(5, 5, sheet))
                                                            : curve("body", {});
            // A run of points gives the same access to meshes, splines and patches, so the tags
            // and positions below need no code for each type.
            vn_PointRun points;
            ASSERT_TRUE(vn_pointRun(body->data[0], type, 0, &points));
            for (int i = 1; i < 4; ++i)
                vn_setTagged(points, i, /*tagged=*/true);
            kluster *part = VN_klusterAddToList(body, strdup("part"), /*makesElement=*/1);
            ASSERT_EQ(1, vn_klusterSetFromTagged(body, part));
            VN_klusterActivate(body, part, /*tag=*/0, /*saveHistory=*/0);
            // The current frame decides where the key is set. Each round lifts the three points
            // from where they are: by 0.02, then 0.2, then 0.4, which puts the last key 0.62 above
            // the start. The freeze below takes place at frame 20.
            for (const int frame : {1, 10, 20}) {
                VN_frameCurrent = frame;
                for (int i = 1; i < 4; ++i)
                    vn_writePosition(points, i,
                                     vn_readPosition(points, i) + VN_Vector{0, 0.02f * float(frame), 0});
                ASSERT_LE(0, vn_clusterAddKey(body));
            }

            // The box reaches as far as x = 9 because the spline ends there. All three kinds of
            // body fit into it.
            VN_Lattice *lattice = VN_latticeInitialize(2, 3, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE,
                                                       VN_LATINTERP_LINEAR, {-1, 0, -1}, {9, 4, 3});
            for (int i = 0; i < 12; ++i)
                lattice->points[i] += VN_Vector{0.3f * lattice->points[i].y, 0.1f, 0};
            vn_modelPutIntoLattice(body, branch, lattice);
            list->lastSelected = VN_findGlData(list, body, VN_GRAF_MODEL);
            // The three frames that are compared are those of the keys, so each keyed position of
            // the cluster is checked and not just the present one.
            const std::vector<VN_Vector> before = seen({body});
            inOneCommand([&] { vn_freezeLattice(branch); });
            EXPECT_FALSE(vn_modelHasActiveLattice(body));
            EXPECT_LT(farthest(before, seen({body})), 1e-3f);
            // Undo, redo and undo again: the lattice and the keys of the cluster must change
            // together each time, or the shape would be deformed twice or not at all.
            for (const int redo : {0, 1, 0}) {
                EXPECT_EQ(1, VN_historyUndoRedo(redo));
                EXPECT_LT(farthest(before, seen({body})), 1e-3f) << redo;
            }
            VN_historyDispose();
            VN_klusterDisposeAll(body);
        }
    VN_frameCurrent = formerFrame;
}

// Models on a curve or surface must keep their distance and their side. On curves, the side depends on the curve's own
// axes.
TEST_F(Freezes, OfCurvesAndSurfacesLeaveWhatLiesThereInPlace)
{
    const auto sheet = [](double x, double y) { return vector(6 * x, sin(3 * x), 5 * y); };
    // The name is misleading: the points wind along x from 0 to 10 in space. All have a weight of
    // 1.
    const auto circle = [] {
        __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
        curve->dir.noPoints = 6;
        curve->points = VN_nurbsPointsAllocate(6);
        for (int i = 0; i < 6; ++i)
            curve->points[i] = {2.0 * i, sin(i), cos(2 * i), 1, 0};
        curve->uniformity = VN_KNOTS_OPEN_UNIFORM;
        // The knots depend on the number of points and on the uniformity, so they are computed
        // after both are set.
        VN_knotsCrvReparametrization(curve);
        return curve;
    };
    const struct {
        const char *what;
        VN_ModelType type;
        void *geometry;
    } cases[] = {
        {"spline", VN_MODELTYPE_SPLINE,
         splineThrough({{0, 0, 0}, {2, 1, 0}, {4, 0, 2}, {7, 1, 1}, {9, 0, 0}})},
        {"NURBS curve", VN_MODELTYPE_NURBS_CURVE, circle()},
        {"patch", VN_MODELTYPE_PATCH, patchRound(6, 6, sheet)},
        {"NURBS surface", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 6, sheet)},
    };
    const VN_Vector plain = {1.5f, 1.5f, 1.5f}, turn = {0.3f, 0.5f, 0.7f}, position = {0.5f, 1, -0.3f};
    for (const auto &[what, type, geometry] : cases) {
        // Decides both how the rider is attached and which of its curves gets the keys that move
        // it along the carrier.
        const bool isCurve = type == VN_MODELTYPE_SPLINE || type == VN_MODELTYPE_NURBS_CURVE;
        __VN_Model *carrier = add("carrier", type, geometry),
                   *rider = add("rider", VN_MODELTYPE_MESH, tube(0.5, 2));
        VN_modelSetState(carrier, &plain, &turn, &position);
        ASSERT_TRUE(isCurve ? vn_modelFitToCurve(rider, carrier, /*branch=*/0)
                            : vn_modelFitToSurface(rider, carrier, /*branch=*/0));
        fill(animate(rider, isCurve ? VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y
                                    : VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_X),
             {{0, 0.2f}, {1, 1}});
        __VN_GrafNode *node = VN_findGlData(list, carrier, VN_GRAF_MODEL);
        // Side -1 turns the scaling into -1.5 on all three axes. The product is then -3.375, and a
        // negative product means a mirrored carrier. It is tried with the two kinds that freeze
        // the scaling.
        for (const auto &[kind, side] : std::vector<std::pair<int, float>>{{VN_FREEZE_ALL, 1},
                                                                           {VN_FREEZE_SCALING, 1},
                                                                           {VN_FREEZE_ROTATION, 1},
                                                                           {VN_FREEZE_TRANSLATION, 1},
                                                                           {VN_FREEZE_ALL, -1},
                                                                           {VN_FREEZE_SCALING, -1}}) {
            SCOPED_TRACE(what + std::string(side < 0 ? ", mirrored, " : ", ") + std::to_string(kind));
            const VN_Vector size = side * plain;
            VN_modelSetState(carrier, &size, &turn, &position);
            VN_graflistUnselectAll(list);
            node->selected = VN_SELECTED_NODE;
            const std::vector<VN_Vector> before = seen({rider});
            vn_historyBeginCommand("Test");
            vn_freezeSelection(kind);
            vn_historyEndCommand();
            // The carrier may not refuse here. Even the smallest change, a scaling from 1.5 to 1
            // on each axis, has a length of about 0.87, well above the limit.
            EXPECT_GT(length(size - carrier->scal) + length(turn - carrier->vrot) +
                          length(position - carrier->trans),
                      0.1f);
            // What counts is the rider alone: the carrier's points and axes change, and the
            // rider's place on it has to be worked out anew from them.
            EXPECT_LT(farthest(before, seen({rider})), 5e-3f);
            EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
            EXPECT_LT(farthest(before, seen({rider})), 1e-3f) << "after undo";
        }
        VN_historyDispose();
    }
}

// Even if the user deletes the curves from which surfaces are made
TEST_F(Freezes, OfAZipLeaveBothSurfaces)
{
    using enum dialogs::freeze_construction::Item;
    const PatchKind sheet = {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 6, 5, false, false};
    __VN_Model *support = add("support", VN_MODELTYPE_PATCH, makePatch(sheet).release()),
               *zipped = add("zipped", VN_MODELTYPE_PATCH, makePatch(sheet).release());
    // Serves twice: it separates the surfaces before they are joined, and after the freeze it
    // shows whether the zipped one still follows the support.
    const auto lift = [&](float height) {
        const VN_Vector position = {0, 0, height};
        VN_modelSetTranslation(support, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    };
    lift(3);
    // The zip must remain a live relation. Without one, the zipped surface would ignore the
    // support anyway and the test would show nothing.
    const TemporaryValue isLive(VN_glbManip.modellingRelation, 1);
    ASSERT_TRUE(vn_zipSurfaces(support, zipped, {12, 12, 0, 0, 1, 1, 1, 1}));
    const std::vector<VN_Vector> joined = seen({zipped});
    VN_selectGrafnode(list, VN_findGlData(list, zipped, VN_GRAF_MODEL), VN_ONLY_NODE);
    PresentUser user;
    // The user asks for the generators to be deleted and then confirms. The support is a surface
    // of its own and must survive this, unlike the curves made for the zip.
    user.dialogs = {{{DELETE_GENERATORS}, {OK}}};
    vn_freezeSelection(VN_FREEZE_CONSTRUCTION);
    ASSERT_TRUE(VN_findGlData(list, support, VN_GRAF_MODEL));
    lift(8);
    EXPECT_LT(farthest(joined, seen({zipped})), 1e-4f);
}

// A mirrored scaling would turn the surface inside out and light it from within.
TEST_F(Freezes, OfMirroredSurfacesLeaveThemLookingOutwards)
{
    const auto barrel = [](double round, double up) { return turned(round, 1 + up, 2 * up); };
    // The contour lies in the plane z = 1 and not in one through the model's origin, because a
    // flat face seen edge-on from the origin encloses no volume.
    VN_Spline *contour = splineThrough({{0, 0, 1}, {2, 0, 1}, {2, 3, 1}, {0, 3, 1}});
    vn_splineToggleClosed(contour);
    VN_Face *face = VN_faceAllocate();
    VN_splineTransfer(contour, &face->contour);
    VN_splineDispose(&contour);
    // The space between the origin and the surface counts as negative where the surface faces the origin.
    const auto volume = [](__VN_Model *model) {
        // A mirroring matrix reverses the sign of the volume, which is turned back here. The
        // scaling below has the product -1.2: a closed mesh of volume V becomes -1.2 V and counts
        // as 1.2 V. If a freeze merely scaled the points, the matrix would no longer mirror and
        // the result would be -1.2 V.
        VN_Mesh *mesh = VN_modelConvertToMesh(model);
        float size = 0, unused;
        VN_meshTransform(mesh, model->gmat, VN_identite);
        VN_meshComputesVolumeSurface(mesh, &size, &unused);
        VN_meshDispose(&mesh);
        return VN_matrixDeterminant3(model->gmat) < 0 ? -size : size;
    };
    const struct {
        const char *what;
        VN_ModelType type;
        void *geometry;
    } cases[] = {{"mesh", VN_MODELTYPE_MESH, tube(1, 2)},
                 {"face", VN_MODELTYPE_FACE, face},
                 {"patch", VN_MODELTYPE_PATCH, patchRound(6, 6, barrel)},
                 {"NURBS surface", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 6, barrel)}};
    const VN_Vector size = {-1.5f, 1, 0.8f}, turn = {0.3f, 0.5f, 0.7f}, position = {0.5f, 1, -0.3f};
    for (const auto &[what, type, geometry] : cases) {
        SCOPED_TRACE(what);
        __VN_Model *model = add(what, type, geometry);
        VN_modelSetState(model, &size, &turn, &position);
        VN_graflistUnselectAll(list);
        VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        const float before = volume(model);
        // The test depends on the sign, which says little if the volume is close to 0.
        ASSERT_GT(std::fabs(before), 0.5f);
        inOneCommand([&] { vn_freezeSelection(VN_FREEZE_SCALING); });
        // Shows that the freeze went through. The volumes would also agree if it had refused.
        EXPECT_EQ(1, model->scal.x);
        EXPECT_NEAR(before, volume(model), 0.01f * std::fabs(before));
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        EXPECT_NEAR(before, volume(model), 0.01f * std::fabs(before)) << "after undo";
    }
}

// The skeleton is below the skin, and bent.
TEST_F(Freezes, OfASkinLeaveItOnItsBones)
{
    __VN_Model *skin = newModel("skin");
    VN_modelAddDefinition(skin, VN_MODELTYPE_MESH, tube(0.5, 3));
    // With this length the bones are at heights of 0, 0, 1.5 and 3, as high as the skin.
    const auto bones = addBones(skin, 1.5f);
    VN_graflistAddData(list, skin, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The skin is bound to straight bones and the joint is turned afterwards, so the upper half is
    // really bent by the envelope when the freezes begin.
    vn_envelopeBind(skin, VN_ENV_GLOBAL, bones[0], 100, VN_ASSMTHD_NEAREST);
    bones[2]->vrot = {0, 0, 0.6f};

    const VN_Vector size = {1.5f, 1.5f, 1.5f}, turn = {0.3f, 0.5f, 0.7f}, position = {0.5f, 1, -0.3f};
    VN_modelSetState(skin, &size, &turn, &position);
    // The bones are sons of the skin, so a freeze changes the axes in which they stand. Each is
    // undone, which gives the next kind the same skin again.
    for (const int kind : {VN_FREEZE_ALL, VN_FREEZE_SCALING, VN_FREEZE_ROTATION, VN_FREEZE_TRANSLATION}) {
        SCOPED_TRACE(kind);
        VN_graflistUnselectAll(list);
        VN_findGlData(list, skin, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        const std::vector<VN_Vector> before = seen({skin});
        inOneCommand([&] { vn_freezeSelection(kind); });
        EXPECT_LT(farthest(before, seen({skin})), 1e-3f);
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        EXPECT_LT(farthest(before, seen({skin})), 1e-3f) << "after undo";
    }

    const std::vector<VN_Vector> before = seen({skin});
    // Moves the centre while the points stay. The vector of the turn merely serves as a place that
    // differs from the present one.
    VN_modelSetTranslation(skin, &turn, VN_ONLY_NODE, VN_POINTS_STAY);
    EXPECT_LT(farthest(before, seen({skin})), 1e-3f) << "with its centre elsewhere";
}

// A surface from which another is trimmed may not be frozen while the trim is live. The source is
// frozen twice with the same selection: first it must refuse, and once the trim itself has been
// frozen, it must go through. The points of both surfaces stay in place each time.
TEST_F(Freezes, OfASurfaceWaitForItsLiveTrims)
{
    const auto sheet = [](double x, double y) { return vector(6 * x, sin(3 * x), 5 * y); };
    __VN_Model *source = add("source", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 6, sheet)),
               *trimmed = add("trimmed", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 6, sheet));
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    // Order 2 makes straight edges, so the closed curve is a triangle around (3, 0). Its corners
    // are at angles of 0, 2 and 4 radians: about (4, 0), (2.58, 0.91) and (2.35, -0.76).
    curve->dir.order = 2;
    curve->dir.closed = 1;
    curve->dir.noPoints = 3;
    curve->points = VN_nurbsPointsAllocate(3);
    for (int i = 0; i < 3; ++i)
        curve->points[i] = {3 + cos(2 * i), sin(2 * i), 0, 1, 0};
    VN_knotsCrvReparametrization(curve);
    vn_trimAddRelation(trimmed, source, add("cutter", VN_MODELTYPE_NURBS_CURVE, curve),
                       VN_trimmingDataAllocate());
    const VN_Vector position = {7, 4, 0};
    for (__VN_Model *model : {source, trimmed})
        VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);

    const std::vector<VN_Vector> before = seen({source, trimmed});
    VN_graflistUnselectAll(list);
    VN_findGlData(list, source, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    // The live round must come first, as freezing the trim ends the relation for good. The
    // generators are kept because the source is still needed.
    for (const bool isLive : {true, false}) {
        if (!isLive)
            VN_edFreezeConstructFromModel(trimmed, VN_REL_TRIM_OR_PROJECTION, /*deleteGenerators=*/0);
        vn_freezeSelection(VN_FREEZE_ALL);
        // While the trim is live, the 7 given above must still be there. Afterwards the
        // translation is in the points and the value is 0.
        EXPECT_EQ(isLive ? 7 : 0, source->trans.x);
        EXPECT_LT(farthest(before, seen({source, trimmed})), 1e-3f);
    }
}

// Here the holder is frozen and not the model that it holds. The held points follow the hand's
// axes, so the constraint must make up for every change of these.
TEST_F(Freezes, OfWhatHoldsAClusterLeaveItWhereItIsHeld)
{
    __VN_Model *body = add("body", VN_MODELTYPE_MESH, tube(0.5, 2));
    holdTip(body);
    const VN_Vector size = {1.5f, 1.5f, 1.5f}, turn = {0.3f, 0.5f, 0.7f}, position = {0.5f, 1, -0.3f};
    VN_modelSetState(hand, &size, &turn, &position);
    const std::vector<VN_Vector> before = seen({body});
    VN_graflistUnselectAll(list);
    VN_findGlData(list, hand, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    // The hand's height has keys, and freezing a keyed translation would raise a question. The two
    // freezes are not undone, so the second works on a hand whose scaling is already frozen.
    for (const int kind : {VN_FREEZE_SCALING, VN_FREEZE_ROTATION}) {
        vn_freezeSelection(kind);
        EXPECT_LT(farthest(before, seen({body})), 1e-3f) << kind;
    }
    // Makes sure that the rotation was really frozen, since a refusal would leave the body in
    // place, too.
    EXPECT_LT(length(hand->vrot), 1e-6f);
}

// A freeze may go through although the model moves, but then it must say so. Each case compares
// the points and the message: both must show a jump, or neither.
TEST_F(Freezes, TellWhichModelsJump)
{
    __VN_Model *still = add("still", VN_MODELTYPE_MESH, tube(0.5, 2)),
               *ball = add("ball", VN_MODELTYPE_MESH, tube(0.5, 2)),
               *held = add("held", VN_MODELTYPE_MESH, tube(0.5, 2)),
               *post = add("post", VN_MODELTYPE_MESH, tube(0.5, 2));
    const VN_Vector size = {0.2f, 0.2f, 0.2f}, turn = {0, 0, 0}, position = {3, 1, 0};
    for (__VN_Model *model : {still, ball, post})
        VN_modelSetState(model, &size, &turn, &position);
    // The constraint puts the held model at (3, 1, 0). Freezing the translation moves this into
    // the points, and the constraint then moves the model there again, so it jumps by the length
    // of that vector, about 3.2.
    VN_itemSetConstraint(held, VN_GRAF_MODEL, post, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    fill(animate(ball, VN_FCV_MODEL_TRANSLATION_X), {{0, 3}, {1, 6}});
    // Brings the constraint and the keys into effect, so that the models have their places before
    // the first freeze.
    VN_sceneFrameUpdate(VN_frameCurrent);

    const struct {
        __VN_Model *model;
        int kind;
        bool jumps;
    } cases[] = {{still, VN_FREEZE_ALL, false},
                 {ball, VN_FREEZE_SCALING, false}, // the keys only move it
                 {held, VN_FREEZE_TRANSLATION, true}};
    for (const auto &[model, kind, jumps] : cases) {
        VN_graflistUnselectAll(list);
        VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        const std::vector<VN_Vector> before = seen({model});
        testing::internal::CaptureStderr();
        vn_freezeSelection(kind);
        const std::string told = testing::internal::GetCapturedStderr();
        // A jump must be longer than 1. This is far above rounding errors and well below the 3.2
        // that the held model moves.
        EXPECT_EQ(jumps, farthest(before, seen({model})) > 1) << model->name << kind;
        EXPECT_EQ(jumps, told.find(" jumps: ") != std::string::npos) << told;
    }
}

// Without a user to agree, a freeze that would change the film must do nothing.
TEST_F(Freezes, AskWhereKeysWouldMoveTheModelOrItsSonsOtherwise)
{
    // Tells which model gets the keys: the body to be frozen, its son, a son of the body's
    // instance, or the body's father.
    enum Whose { OWN, SONS, SONS_OF_INSTANCE, FATHERS };
    const struct {
        const char *what;
        int curve;
        Whose whose;
        // Keys for the body's own rotation, for example, also raise a question when the
        // translation is frozen: the centre moves, and the keys would turn the body about another
        // place. Keys for its translation leave scaling and rotation free, as neither moves the
        // centre.
        int asks; // kinds of freezes with a question
    } cases[] = {
        {"moved", VN_FCV_MODEL_TRANSLATION_X, OWN, ALL | TRANSLATION},
        {"turned", VN_FCV_MODEL_ROTATION_Y, OWN, ALL | ROTATION | TRANSLATION},
        {"stretched", VN_FCV_MODEL_SCALING_Z, OWN, ALL | SCALING | ROTATION | TRANSLATION},
        {"son moved", VN_FCV_MODEL_TRANSLATION_X, SONS, ALL | SCALING | ROTATION | TRANSLATION},
        {"son turned", VN_FCV_MODEL_ROTATION_Y, SONS, ALL | ROTATION},
        {"son stretched", VN_FCV_MODEL_SCALING_Z, SONS, ALL | SCALING},
        {"moved on an instance", VN_FCV_MODEL_TRANSLATION_X, SONS_OF_INSTANCE,
         ALL | SCALING | ROTATION | TRANSLATION},
        {"turned on an instance", VN_FCV_MODEL_ROTATION_Y, SONS_OF_INSTANCE, ALL | ROTATION},
        {"father moved", VN_FCV_MODEL_TRANSLATION_X, FATHERS, NONE},
        {"father stretched", VN_FCV_MODEL_SCALING_Z, FATHERS, ALL | ROTATION | TRANSLATION},
    };
    for (const auto &[what, curve, whose, asks] : cases)
        for (const int kind : {VN_FREEZE_ALL, VN_FREEZE_SCALING, VN_FREEZE_ROTATION, VN_FREEZE_TRANSLATION}) {
            // Each of the ten cases gets a new scene for each of the four kinds, so nothing has to
            // be undone. The son hangs on the body or on its instance.
            __VN_Model *group = newModel("group"), *body = newModel("body", group), *twin = newModel("twin"),
                       *son = add("son", VN_MODELTYPE_MESH, tube(0.2, 1),
                                  whose == SONS_OF_INSTANCE ? twin : body);
            VN_modelAddDefinition(body, VN_MODELTYPE_MESH, tube(0.5, 2));
            VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            VN_graflistAddData(list, twin, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            twin->role = VN_ALGO_INSTANCE;
            // The twin is an instance of the body, so a freeze of the body also concerns what
            // hangs on the twin.
            VN_instSetRelation(twin, body);
            const VN_Vector size = {2, 2, 2}, turn = {0.3f, 0.5f, 0.7f}, position = {0, 3, 0},
                            above = {0, 2, 0};
            VN_modelSetState(body, &size, &turn, &position);
            VN_modelSetTranslation(son, &above, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            __VN_Model *animated = whose == OWN ? body : whose == FATHERS ? group : son;
            // The range is wide, so keys that act in the wrong axes or about the wrong centre move
            // the points far beyond the limit below.
            fill(animate(animated, curve), {{0, 1.5f}, {1, 40}});
            // The keys must take effect before the state is recorded. Otherwise their first values
            // would look like a change made by the freeze.
            VN_sceneFrameUpdate(VN_frameCurrent);

            const std::vector<VN_Vector> before = seen({body, son});
            const VN_Vector scaling = body->scal, rotation = body->vrot, translation = body->trans;
            VN_graflistUnselectAll(list);
            VN_findGlData(list, body, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
            vn_freezeSelection(kind);
            const bool isFormer = length(body->scal - scaling) + length(body->vrot - rotation) +
                                      length(body->trans - translation) <
                                  1e-6f;
            // A question without an answer must leave the state as it was. For the turned body the
            // set is 1 + 4 + 8 = 13, so the kinds 0, 2 and 3 must change nothing, while kind 1,
            // the scaling, must be frozen.
            EXPECT_EQ((asks >> kind & 1) != 0, isFormer) << what << " " << kind;
            // Holds in both cases: a freeze that raises no question must not change the film
            // either.
            EXPECT_LT(farthest(before, seen({body, son})), 2e-2f) << what << " " << kind;
        }
}

// Otherwise the next save would ask about a file that already exists.
TEST_F(Freezes, LeaveTheFileOfALatticeToItWhenUndone)
{
    __VN_Model *ball = add("ball", VN_MODELTYPE_MESH, tube(0.5, 2));
    const VN_Vector size = {0.2f, 0.2f, 0.2f};
    VN_modelSetScaling(ball, &size, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    bendInLattice(ball, /*branch=*/false);
    // Marks the lattice as one that already has its file. The freeze and its undo must not make it
    // count as new again.
    VN_edGetElemFromLattice(ball, /*branch=*/0, nullptr)->isNew = VN_ELEM_SETTLED;
    VN_findGlData(list, ball, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    inOneCommand([&] { vn_freezeSelection(VN_FREEZE_ALL); });
    // First undo, then redo. The lattice must have an element after both, as the result of the
    // search is used directly.
    for (const int redo : {0, 1}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        EXPECT_EQ(VN_ELEM_SETTLED, VN_edGetElemFromLattice(ball, /*branch=*/0, nullptr)->isNew) << redo;
    }
}
