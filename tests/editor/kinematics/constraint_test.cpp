/*
 * Builds small scenes of models, cameras and lights, binds them with constraints and compares the
 * evaluated positions, angles and matrix axes with values worked out by hand or taken from an
 * earlier evaluation. Two paths are exercised: evaluating the scene for a time in seconds, and the
 * update list of the selection, which is collected before a selected item is moved and then
 * evaluated as in a drag. Many tests show the same times in a mixed order, undo, or save and load
 * again, because a frame must look the same whatever came before it. The current frame, the
 * defaults for new constraints and the switches for evaluation are global, so tests that change
 * them put them back.
 */
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <string_view>

#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/resting.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/geometry/mesh.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/history.h"
#include "core/model/mirror_motion.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/model/unsaved.h"
#include "core/system/manipulation.h"
#include "core/system/vector_operators.h"
#include "editor/kinematics/constraint.h"
#include "editor/model/transform.h"
#include "editor/motion/constrain.h"
#include "editor/motion/paths.h"
#include "editor/system/settings_dialogs.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/view/pointer.h"
#include "tests/formula.h"
#include "tests/near.h"
#include "tests/one_command.h"

namespace
{
// Returns a row of the rotation part of the global matrix, which is the direction of the model's
// own X, Y or Z axis (0, 1, 2) in world space. The barrow below is scaled by 0.1 and is still
// expected to give unit vectors, so scaling doesn't show here.
VN_Vector axis(const __VN_Model *model, int which)
{
    return {model->grot[which][0], model->grot[which][1], model->grot[which][2]};
}
} // namespace

// Fixture that adds constraints to the scene and database handling of its base class. Its helpers
// fall into three groups: evaluating and moving, setting constraints and reaching their data, and
// building geometry. Tests change the settings of a constraint in place through dataOf, so the
// constraint must be set before its data is asked for.
class Constraints : public SavedScene
{
  protected:
    // Takes seconds, not frames, and doesn't assign VN_frameCurrent. Tests in which the current
    // frame matters, such as those with undo or formulas that use the frame number, set it
    // themselves.
    static void at(float time) { VN_sceneUpdateItems(time); }

    // Sets the translation relative to the father, so for a son the global position in gtrs
    // differs. It doesn't evaluate constraints. What depends on the model follows at the next
    // evaluation.
    static void place(__VN_Model *model, VN_Vector translation)
    {
        VN_modelSetTranslation(model, &translation, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    }

    // Plays one step of a mouse drag along X. The whole branch is selected alone, and the
    // evaluation goes through the update list of that selection rather than through at().
    void drag(__VN_Model *model, float x)
    {
        VN_graflistUnselectAll(list);
        VN_graflistSelectData(list, model, VN_WHOLE_BRANCH);
        // The list is collected from the selection and must exist before the model moves, because
        // VN_sceneConstrUpdate works with it afterwards.
        VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0);
        place(model, {x, 0, 0});
        // The drag is evaluated at the time of the current frame, so keyed models are read there
        // and not at the time that at() used last.
        VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, VN_frameToSec(VN_frameCurrent), nullptr);
    }

    // Finds a model by the start of its name in any branch, sons included. The first match in the
    // order of the roots wins, so a prefix must not fit two models that a test tells apart.
    __VN_Model *named(const char *name) const
    {
        // The roots are taken from the fixture's list, and VN_modelNextSon walks through the
        // branch below each of them. A model that is neither in the list nor below a listed root
        // isn't found.
        for (__VN_Model *root : models)
            for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
                if (std::string_view(model->name).starts_with(name)) // followed by a number
                    return model;
        // Callers use the result without a check, so they must ask for names that exist in the
        // scene.
        return nullptr;
    }

    // Without a reference, the model itself is used.
    static int constrain(__VN_Model *model, int relation, __VN_Model *reference = nullptr)
    {
        // Both ends are models here. Cameras and lights call VN_itemSetConstraint themselves with
        // their own type. A cycle is answered with 0, but refusals with a message return 1 like a
        // success, so a test for those has to look at the relations as well.
        return VN_itemSetConstraint(model, VN_GRAF_MODEL, reference ? reference : model, VN_GRAF_MODEL,
                                    relation);
    }

    // Returns the first relation of this kind (n = 0), or null if the model has none. A model can
    // hold several of one kind, such as two position limits. The later ones need a higher n.
    VN_ARelation *relationOf(__VN_Model *model, int relation)
    {
        return VN_elemdictGetRelation(dict, vn_elementOf(model), relation, chapter(VN_CHAP_MODELS), /*n=*/0);
    }
    // Gives access to the settings that the relation itself uses, so writing to them takes effect
    // at the next evaluation. The relation must exist, and Data must be the type that belongs to
    // its kind, since the cast checks nothing.
    template <class Data>
    Data *dataOf(__VN_Model *model, int relation)
    {
        return static_cast<Data *>(relationOf(model, relation)->data);
    }
    // Binds the box to the plane and switches the constraint off from the first time to the
    // second. The plane holds the box outside this range, not within it: with 1 and 2, the box is
    // held at 0.5, free at 1.5 and held again at 2.5.
    void holdOnPlane(__VN_Model *box, __VN_Model *plane, float from, float to) // seconds
    {
        constrain(box, VN_REL_BOUND_PLANE, plane);
        // The range belongs to the relation that was just made, so the constraint has to be set
        // first. The value 0 for active makes it a gap in the effect of the constraint.
        vn_relationActiveRangeSetKey(relationOf(box, VN_REL_BOUND_PLANE), vn_elementOf(box),
                                     chapter(VN_CHAP_MODELS), from, to, /*active=*/0);
    }

    // Builds a mesh from corner positions and from polygons with four corners, given as indices
    // into the positions. The order of the indices decides to which side a polygon's normal
    // points, and the tests for normals rely on it.
    __VN_Model *showMesh(const char *name, const std::vector<VN_Vector> &points,
                         const std::vector<std::array<int, 4>> &squares)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(int(points.size()));
        mesh->nbVertices = int(points.size());
        for (size_t i = 0; i < points.size(); ++i)
            mesh->vertices[i].position = points[i];
        mesh->polygons = VN_polygonAllocate(int(squares.size()));
        mesh->nbPolygons = int(squares.size());
        for (size_t i = 0; i < squares.size(); ++i) {
            const auto &[a, b, c, d] = squares[i];
            VN_polygonInitialize(&mesh->polygons[i], 4, a, b, c, d);
        }
        // Comes after all vertices and polygons are filled in, as the update works on the finished
        // shape.
        VN_meshUpdate(mesh);
        return showGeometry(name, VN_MODELTYPE_MESH, mesh);
    }

    // Adds a roof whose ridge runs along Z, 4 high and 8 wide.
    __VN_Model *showRoof(int strips = 1)
    {
        // Each cross-section consists of three points: left eave, ridge and right eave. One strip
        // needs two cross-sections, hence 6 points and 2 squares. With 300 strips there are 903
        // points and 600 squares in the same shape, which makes a large surface to search.
        std::vector<VN_Vector> points;
        std::vector<std::array<int, 4>> squares;
        for (int i = 0; i <= strips; ++i) {
            // Spreads the cross-sections evenly from -5 to 5. With two strips they lie at -5, 0
            // and 5. The count of strips must be at least 1, or this divides by zero.
            const float z = 10 * float(i) / float(strips) - 5;
            points.insert(points.end(), {{-4, 0, z}, {0, 4, z}, {4, 0, z}});
        }
        // Steps over one cross-section at a time. For i = 0, {0, 3, 4, 1} is the left side and {1,
        // 4, 5, 2} the right one. In this order their normals point up and outwards, for example
        // (-0.707, 0.707, 0) on the left.
        for (int i = 0; i < 3 * strips; i += 3)
            squares.insert(squares.end(), {{i, i + 3, i + 4, i + 1}, {i + 1, i + 4, i + 5, i + 2}});
        return showMesh("roof", points, squares);
    }

    // Takes half the edge lengths, with the centre at the origin. So the floors of {50, 1, 50}
    // have their surface at y = 1, and a box of {1, 1, 1} that rests on one has its centre at y =
    // 2.
    __VN_Model *showBox(const char *name, VN_Vector half)
    {
        // The bits of a corner's index tell its place: bit 0 for X, bit 1 for Y and bit 2 for Z.
        // Corner 6 is binary 110 and so lies at (-x, y, z), corner 7 at (x, y, z). Tests address
        // vertices by these numbers.
        std::vector<VN_Vector> points;
        for (int i = 0; i < 8; ++i)
            points.push_back({i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z});
        // The sides follow as negative and positive Z, bottom, top, negative and positive X. Their
        // corners are ordered so that each normal points out of the box.
        return showMesh(name, points,
                        {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}});
    }

    // Makes a curve whose keys have the order of the given points, since each point is added at
    // the index that equals the present number of keys.
    __VN_Model *showCurve(const char *name, VN_SplineType type, const std::vector<VN_Vector> &points)
    {
        VN_Spline *spline = VN_splineAllocate();
        spline->type = type;
        for (const VN_Vector &point : points)
            VN_splineAddPoint(spline, spline->nbKey, &point);
        // The matrix is computed from the keys, so this has to wait until the last point is added.
        VN_splineUpdateMatrix(spline);
        VN_splineTouch(spline);
        return showGeometry(name, VN_MODELTYPE_SPLINE, spline);
    }

    __VN_Model *showHeldSheet(int relation, __VN_Model *centre);

    // Adds the model to the selection and leaves other selected items as they are, unlike drag,
    // which clears the selection first. The model must already have a node in the list.
    void select(__VN_Model *model) { VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE; }

  private:
    // Common end of the functions above. The new model gets the geometry as its definition and
    // then an unselected node in the scene's list, which VN_findGlData needs later to find it.
    __VN_Model *showGeometry(const char *name, VN_ModelType type, void *geometry)
    {
        __VN_Model *model = newModel(name);
        VN_modelAddDefinition(model, type, geometry);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return model;
    }
};

// --- Setting constraints

TEST_F(Constraints, WhatCannotBeIsRefused)
{
    // The first constraint makes a depend on b, so the second one would let each of the two wait
    // for the other.
    __VN_Model *a = show("a"), *b = show("b"), *joint = show("joint"), *path = show("path");
    joint->type = VN_MODELTYPE_JOINT;
    EXPECT_EQ(1, constrain(a, VN_REL_POSITION_CONSTRAINT, b));
    EXPECT_EQ(0, constrain(b, VN_REL_POSITION_CONSTRAINT, a)); // a cycle
    // Leaves b without constraints, so that the checks for an empty list below show what the
    // following calls do.
    VN_itemRelaxConstraint(b, VN_GRAF_MODEL);
    EXPECT_EQ("", relations(vn_elementOf(b)));

    // These are refused with a message. Without a user, no path may be given up.
    EXPECT_EQ(1, constrain(joint, VN_REL_POSITION_LIMIT));
    b->path = path;
    // These calls return 1 although they set nothing. The empty relations at the end of the test
    // are what proves the refusal.
    EXPECT_EQ(1, constrain(b, VN_REL_POSITION_CONSTRAINT, joint));
    EXPECT_EQ(1, constrain(b, VN_REL_CLUSTER_CENTRE_MATRIX, joint)); // it has no cluster
    EXPECT_EQ("", relations(vn_elementOf(joint)) + relations(vn_elementOf(b)));
}

TEST_F(Constraints, CamerasAndLightsHaveKindsOfTheirOwn)
{
    __VN_Model *ball = show("ball");
    VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, VN_procData->camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    light *lamp = VN_newLight(VN_LIGHT_SPOT);
    // Asked before any constraint exists, so that the 1 at the end is known to come from the
    // constraints set below.
    EXPECT_EQ(0, VN_anyVisibleCameraConstraints());

    VN_itemSetConstraint(VN_procData->camera, VN_GRAF_CAMERA, ball, VN_GRAF_MODEL,
                         VN_REL_UP_VECTOR_CONSTRAINT);
    VN_itemSetConstraint(lamp, VN_GRAF_SPOT, ball, VN_GRAF_MODEL, VN_REL_ROTATION_LIMIT);
    // Both constraints must appear at the ball, to which they refer. The space behind each number
    // keeps a longer number with the same beginning from matching.
    for (const char *id : {"1117 ", "2111 "})
        EXPECT_NE(std::string::npos, relations(vn_elementOf(ball), false).find(id)) << id;
    at(0);
    EXPECT_EQ(1, VN_anyVisibleCameraConstraints());
}

// --- Limits

TEST_F(Constraints, PositionsStayInTheirLimits)
{
    // All rows have a limit of 10 around the harbour. A damping width of 2 starts the band at 8.
    // With a strength k below 1, a place x beyond 8 becomes 10 - 2 * exp(-k * (x - 8) / 2). So 9
    // gives about 8.44 and 14 gives about 9.55, which comes close to 10 without reaching it.
    // Strength 1 stops the ship where the band begins.
    const struct {
        const char *what;
        float width, strength, x, expected;
    } cases[] = {
        {"hard", 0, 0.5f, 14, 10},
        {"inside", 0, 0.5f, 7, 7},
        {"as far as the band", 2, 1, 14, 8},
        {"slower in the band", 2, 0.5f, 9, 10 - 2 * std::exp(-0.25f)},
        {"never reached", 2, 0.5f, 14, 10 - 2 * std::exp(-1.5f)},
    };
    __VN_Model *ship = show("ship"), *harbour = show("harbour");
    // The harbour is away from the origin, so a limit that was measured from the world's centre
    // instead of from its reference would fail.
    place(harbour, {100, 0, 0});
    constrain(ship, VN_REL_POSITION_LIMIT, harbour);
    auto *limit = dataOf<VN_RelPosLimData>(ship, VN_REL_POSITION_LIMIT);
    // The ship leaves along X alone, where a sphere of radius 10 and a box with a maximum of 10
    // end at the same place. So one table serves both shapes.
    for (const int isBox : {0, 1})
        for (const auto &c : cases) {
            SCOPED_TRACE(c.what);
            *limit = {};
            // limitRadius counts for the sphere, maxLimit and maxActive for the box. Setting all
            // of them lets the same settings work with either shape.
            limit->isAreaBox = isBox;
            limit->limitRadius = limit->maxLimit[0] = 10;
            limit->maxActive[0] = 1;
            limit->dampingWidth = c.width;
            limit->dampingStrength = c.strength;
            place(ship, {100 + c.x, 0, 0});
            at(0);
            EXPECT_NEAR(100 + c.expected, ship->gtrs.x, 1e-4f);
            // A limit that took the damped place as its new start would damp it again: 9.55 would
            // become about 8.64 in the second evaluation.
            at(1); // it must stay there
            EXPECT_NEAR(100 + c.expected, ship->gtrs.x, 1e-4f);
        }
}

// Each limit has its own reference. A limit must not damp again what the other one has left within its damping width.
TEST_F(Constraints, AllLimitsOfAPositionHold)
{
    __VN_Model *ship = show("ship"), *harbour = show("harbour"), *island = show("island");
    place(harbour, {100, 0, 0});
    place(island, {0, 50, 0});
    // The harbour limits X without damping, and the island limits Y with a band of 2. The ship is
    // 14 above the island, and 0.5 * (14 - 8) / 2 = 1.5 gives the exponent. That 0.5 is the
    // strength which vn_poslimSetDefault has to supply.
    const struct {
        __VN_Model *reference;
        int axis;
        float width, expected;
    } limits[] = {{harbour, 0, 0, 110}, {island, 1, 2, 60 - 2 * std::exp(-1.5f)}};
    for (const auto &[reference, axis, width, expected] : limits)
        constrain(ship, VN_REL_POSITION_LIMIT, reference);
    // Both relations are of the same kind, so they are told apart by their number. The test
    // expects them in the order in which they were set, which is also the order of the table.
    for (int i = 0; i < 2; ++i) {
        const VN_ARelation *tie = VN_elemdictGetRelation(dict, vn_elementOf(ship), VN_REL_POSITION_LIMIT,
                                                         chapter(VN_CHAP_MODELS), i);
        ASSERT_TRUE(tie && tie->data);
        auto &limit = *static_cast<VN_RelPosLimData *>(tie->data);
        vn_poslimSetDefault(&limit);
        limit.maxActive[limits[i].axis] = 1;
        limit.maxLimit[limits[i].axis] = 10;
        limit.dampingWidth = limits[i].width;
    }
    place(ship, {120, 64, 0});
    // X must become 110 and Y about 59.55 at once, and both must stay there in later frames
    // although nothing moves any more.
    for (const float time : {0.0f, 1.0f, 2.0f}) {
        at(time);
        EXPECT_TRUE(near({limits[0].expected, limits[1].expected, 0}, ship->gtrs)) << time;
    }
}

// The last frame's place on the leash must not count: renders of single frames don't know it. Neither does a load. A
// formula that sets its height is no move by the user.
TEST_F(Constraints, ADogOnALeashIsInOnePlaceInEachFrame)
{
    __VN_Model *dog = show("dog"), *owner = show("owner");
    place(dog, {0, 0, 4});
    // The owner walks to x = 20 within a second. At the start the dog is 4 away and so inside its
    // leash of 5. Later it is pulled along.
    animate(owner, VN_FCV_MODEL_TRANSLATION_X, 20);
    constrain(dog, VN_REL_POSITION_LIMIT, owner);
    auto *leash = dataOf<VN_RelPosLimData>(dog, VN_REL_POSITION_LIMIT);
    *leash = {};
    leash->limitRadius = 5;
    // The second pass repeats everything with a formula that sets the dog's height to the time,
    // which changes its position in each frame without the user's doing.
    for (const bool jumps : {false, true}) {
        if (jumps)
            addFormula(dog->name + std::string(".etrny = T"));
        std::map<float, VN_Vector> seen;
        // Each time occurs twice with another time before it: 0.25 comes once after 1 and once
        // after 0.5. So a dog that starts from its last place ends up in two different places.
        for (const float time : {0.0f, 0.5f, 1.0f, 0.25f, 0.0f, 1.0f, 0.5f, 0.25f}) {
            at(time);
            // try_emplace stores the position at the first visit and returns that stored one at
            // the second, so later visits are compared with the first.
            const VN_Vector first = seen.try_emplace(time, dog->gtrs).first->second;
            EXPECT_TRUE(near(first, dog->gtrs)) << time << jumps;
            // The height is left out of the distance because a formula sets it in the second pass.
            EXPECT_LE(std::hypot(dog->gtrs.x - owner->gtrs.x, dog->gtrs.z), 5.0001f) << time << jumps;
        }
        // The place that the user gave the dog is kept apart from where the leash holds it, and
        // must still be the original one after all frames.
        EXPECT_TRUE(near({0, 0, 4}, vn_usersTranslation(dict, dog)));
    }
}

// Each step of the mouse must start from the keys, even if they lead beyond the leash. A place without a key stays.
TEST_F(Constraints, KeyedDogsFollowAnOwnerThatIsDragged)
{
    __VN_Model *owner = show("owner"), *dog = show("dog"), *puppy = show("puppy");
    // The keys lead the dog far away from the owner, so at the current frame it must be at the end
    // of its leash.
    animate(dog, VN_FCV_MODEL_TRANSLATION_X, 240);
    for (__VN_Model *each : {dog, puppy}) {
        place(each, {10, 0, 0});
        constrain(each, VN_REL_POSITION_LIMIT, owner);
        auto *leash = dataOf<VN_RelPosLimData>(each, VN_REL_POSITION_LIMIT);
        *leash = {};
        leash->limitRadius = 5;
    }
    // The leash must have taken effect before the key is set. The puppy was placed at 10, but is
    // held at 5 now, and this 5 is what its key records.
    VN_sceneFrameUpdate(VN_frameCurrent);
    vn_keyPlacement(puppy, VN_ATTR_MODEL_TRANSLATION); // where the leash holds it
    // The dog's key lies beyond the leash in both steps, so it ends at 1 + 5 and 3 + 5. The
    // puppy's key at 5 is within reach of an owner at 1 or 3, so it stays at 5.
    for (const float x : {1.0f, 3.0f}) {
        drag(owner, x);
        EXPECT_NEAR(x + 5, dog->gtrs.x, 1e-4f);
        EXPECT_NEAR(5, puppy->gtrs.x, 1e-4f);
    }
    // Takes the dog off its curve without a new key. At 4 it is at most 3 away from the owner's
    // next places, so neither the leash nor the curve may move it.
    drag(dog, 4);
    for (const float x : {1.0f, 2.0f}) {
        drag(owner, x);
        EXPECT_NEAR(4, dog->gtrs.x, 1e-4f);
    }
}

// The limit must not brake the user's hand. While the harbour is dragged, the ship is braked once, and not again in each
// step of the mouse.
TEST_F(Constraints, ABrakedShipFollowsTheMouseAndDoesntCreep)
{
    __VN_Model *ship = show("ship"), *harbour = show("harbour");
    place(harbour, {100, 0, 0});
    constrain(ship, VN_REL_POSITION_LIMIT, harbour);
    auto *limit = dataOf<VN_RelPosLimData>(ship, VN_REL_POSITION_LIMIT);
    *limit = {};
    // Radius 10 and width 4 start the band at 106. Both places to which the ship is dragged, 107
    // and 109, lie within it, and yet the ship must be exactly where the mouse puts it.
    limit->limitRadius = 10;
    limit->dampingWidth = 4;
    limit->dampingStrength = 0.5f;
    for (const float x : {107.0f, 109.0f}) {
        drag(ship, x);
        EXPECT_NEAR(x, ship->gtrs.x, 1e-4f);
    }
    for (int step = 0; step < 3; ++step) {
        // The harbour is dragged to where it already is, so nothing has a reason to move. Damping
        // 109 anew would give about 107.25, and less with each further step.
        drag(harbour, 100);
        EXPECT_NEAR(109, ship->gtrs.x, 1e-4f) << step;
    }
}

// A hand with a limit must not be placed as other models with limits are.
TEST_F(Constraints, AHandWithALimitKeepsItsGoalInASave)
{
    // Two bones of length 4 reach 8 at most. At time 0 the goal is about 5.7 away from the root.
    // At time 1 the root is at x = 14 and the goal about 10.8 away, so the hand can't be at its
    // goal when the scene is saved.
    __VN_Model *owner = show("owner"), *root = VN_chainCreate({}, {});
    models.push_back(root);
    __VN_Model *hand = VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 0.2f}, /*length=*/4,
                                        VN_IKCNS_UP_VECTOR);
    hand = VN_chainAddJoint(hand, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 0.7f}, /*length=*/4,
                            VN_IKCNS_UP_VECTOR);
    animate(root, VN_FCV_MODEL_TRANSLATION_X, 14); // out of reach of the goal
    // The new chain is evaluated once before it gets a goal.
    at(0);
    VN_invKinSetGoal(hand, {4, 4, 0});
    constrain(hand, VN_REL_POSITION_LIMIT, owner);
    auto *limit = dataOf<VN_RelPosLimData>(hand, VN_REL_POSITION_LIMIT);
    *limit = {};
    // Wider than the hand can get, so the limit never changes its place. What is tested is that
    // having a limit at all doesn't alter how the hand is saved.
    limit->limitRadius = 50;
    at(0);
    ASSERT_TRUE(near({4, 4, 0}, hand->gtrs));
    at(1);
    // The name is copied because clearing the scene also disposes of the model that holds it.
    const std::string name = hand->name;
    nameScene("a");
    ASSERT_NE(0, save(db));
    clearScene();
    ASSERT_NE(0, load(db, "a.1-0"));
    // Back at time 0 the goal is in reach again. The hand gets there if the file holds the goal
    // and not the place where the hand was during the save.
    at(0);
    EXPECT_TRUE(near({4, 4, 0}, named(name.c_str())->gtrs));
}

// A model may have a plane and limits, of which one is switched off now.
TEST_F(Constraints, APlaneOrALimitHoldsAModelInOnePlaceWhileTheOtherIsOff)
{
    // Each pass switches off one of the two constraints and leaves the placing to the other, so
    // both sides of their interplay are covered.
    for (const int off : {VN_REL_BOUND_PLANE, VN_REL_POSITION_LIMIT}) {
        __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1}),
                   *owner = show("owner");
        place(box, {10, 5, 0});
        animate(floor, VN_FCV_MODEL_ROTATION_Z, 40);
        animate(owner, VN_FCV_MODEL_TRANSLATION_X, 60);
        constrain(box, VN_REL_BOUND_PLANE, floor);
        constrain(box, VN_REL_POSITION_LIMIT, owner);
        auto *leash = dataOf<VN_RelPosLimData>(box, VN_REL_POSITION_LIMIT);
        *leash = {};
        // At time 0 the owner is about 11.2 away and the leash is slack. Since the owner moves to
        // x = 60, it becomes tight later.
        leash->limitRadius = 12;
        // The range from 0 to 2 covers all times shown below, so the chosen constraint is off
        // during the whole pass.
        vn_relationActiveRangeSetKey(relationOf(box, off), vn_elementOf(box), chapter(VN_CHAP_MODELS),
                                     /*start=*/0, /*end=*/2,
                                     /*active=*/0);
        std::map<float, VN_Vector> seen;
        // The same mixed order as for the dog on its leash: each time is shown twice, after
        // different predecessors.
        for (const float time : {0.0f, 0.5f, 1.0f, 0.25f, 0.0f, 1.0f, 0.5f, 0.25f}) {
            at(time);
            const VN_Vector first = seen.try_emplace(time, box->gtrs).first->second;
            EXPECT_TRUE(near(first, box->gtrs)) << time << " without " << off;
        }
        clearScene();
    }
}

TEST_F(Constraints, RotationsStayInTheirLimitsAndTellIt)
{
    __VN_Model *door = show("door"), *hand = show("hand");
    // Minimum and maximum are exchanged on purpose. The check must notice it and turn 60 and -30
    // into -30 and 60.
    VN_RelRotLimData entered;
    vn_rotlimSetDefault(&entered);
    entered.minActive[2] = entered.maxActive[2] = 1;
    entered.minLimit[2] = 60; // in the wrong order
    entered.maxLimit[2] = -30;
    EXPECT_EQ(1, vn_rotlimCheckMinMax(&entered));
    // Set after the check, so it is the call of vn_rotlimApply that has to cut it. The shorter
    // side goes from -30 to zero, hence 30 is left of the 40.
    entered.dampingWidth = 40; // wider than the way to zero
    vn_rotlimApply(VN_findGlData(list, door, VN_GRAF_MODEL), &entered);
    auto *limit = dataOf<VN_RelRotLimData>(door, VN_REL_ROTATION_LIMIT);
    EXPECT_EQ(-30, limit->minLimit[2]);
    EXPECT_EQ(30, limit->dampingWidth);

    // Puts the global defaults back, so limits in other tests don't begin with settings from this
    // one.
    vn_rotlimSetDefault(&vn_rotlimDefaults);

    // Without damping the angle is cut sharply. The door turns by 180 degrees per second: 45
    // degrees after a quarter of a second are free, and 180 degrees become the limit of 60.
    limit->dampingWidth = 0;
    animate(door, VN_FCV_MODEL_ROTATION_Z, 180);
    at(0.25f);
    EXPECT_NEAR(M_PI / 4, door->vrot.z, 1e-3f);
    at(1);
    EXPECT_NEAR(M_PI / 3, door->vrot.z, 1e-3f);

    constrain(door, VN_REL_DIRECTION_CONSTRAINT, hand);
    // The direction constraint reports in its own data whether a rotation limit has kept it from
    // its aim. A hand at (1, 5) is about 79 degrees up, beyond 60, while (5, 1) is about 11
    // degrees up.
    const auto *told = dataOf<VN_RelDirData>(door, VN_REL_DIRECTION_CONSTRAINT);
    place(hand, {1, 5, 0});
    at(0);
    EXPECT_EQ(VN_LIMIT_EXCEEDED, told->limitReached);
    place(hand, {5, 1, 0});
    at(0);
    EXPECT_EQ(VN_LIMIT_FREE, told->limitReached);
}

// What a limit makes of a key isn't a pose that the user has set.
TEST_F(Constraints, ALimitThatIsWidenedLetsAKeyedModelGoOnAtOnce)
{
    __VN_Model *door = show("door");
    // The curve turns the door by 90 degrees per frame, so that at the current frame its key lies
    // beyond all limits tried below.
    animate(door, VN_FCV_MODEL_ROTATION_Z, 90 * VN_frameRate);
    constrain(door, VN_REL_ROTATION_LIMIT);
    VN_sceneFrameUpdate(VN_frameCurrent);
    // The limit is both widened and narrowed. If the 60 of the first step were taken for the
    // user's own pose, the door would stay there when 80 is allowed.
    for (const float widest : {60.0f, 80.0f, 70.0f, 85.0f}) {
        inOneCommand([=, this] {
            auto *limit = dataOf<VN_RelRotLimData>(door, VN_REL_ROTATION_LIMIT);
            limit->maxActive[2] = 1;
            limit->maxLimit[2] = widest;
            // The limits are entered in degrees, but the evaluation uses radians. After writing
            // the degrees directly, the radians must be computed again, or the former limit stays
            // in force.
            vn_rotlimUpdateRadians(limit);
            VN_sceneRefresh();
        });
        EXPECT_NEAR(widest * M_PI / 180, door->vrot.z, 1e-4f);
    }
}

// --- Directions

TEST_F(Constraints, ModelsStandOnTheSurfaceUnderThem)
{
    __VN_Model *roof = showRoof(), *tiles = showRoof(300), *cat = show("cat"), *tower = show("tower");
    const float s = std::sqrt(0.5f);
    // The rows depend on their order. Beside the roof no surface is found, so the cat keeps the
    // normal of the row before, that of the right side. At the corner, the normals of both sides
    // add up to straight up. Below the roof the normal is reversed, away from the surface.
    const struct {
        const char *what;
        VN_Vector position, normal;
    } cases[] = {{"left", {-2, 4, 0}, {-s, s, 0}},
                 {"right", {2, 4, 0}, {s, s, 0}},
                 {"beside it stays as it was", {90, 0, 0}, {s, s, 0}},
                 {"below looks down", {-1, 0, 0}, {s, -s, 0}},
                 {"on a corner of both", {0, 4, 5}, {0, 1, 0}}};
    for (__VN_Model *surface : {tiles, roof}) {
        // Releases the cat from the surface of the former pass, so that one surface alone decides.
        VN_itemRelaxConstraint(cat, VN_GRAF_MODEL);
        constrain(cat, VN_REL_NORMAL_CONSTRAINT, surface);
        for (int pass = 0; pass < 3; ++pass) // after some queries, polygons are searched in another way
            for (const auto &c : cases) {
                SCOPED_TRACE(c.what);
                place(cat, c.position);
                at(0);
                EXPECT_TRUE(near(c.normal, axis(cat, 1)));
            }
    }

    // After a change of shape, the surface must be searched again.
    auto *mesh = static_cast<VN_Mesh *>(tiles->definition);
    // Lowers the finely divided roof by 100 in place. The cat at y = -96 is then 2 above its left
    // side, which has y = -98 at x = -2. A search in data from before the change would not find
    // this side.
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position.y -= 100;
    VN_Vector normal;
    place(cat, {-2, -96, 0});
    EXPECT_EQ(1, vn_norConstrComputeNormalVec(cat, tiles, &normal));
    EXPECT_TRUE(near({-s, s, 0}, normal));

    // A flatter roof keeps its width, but its normals get steeper. The rotation of the father must not matter.
    const VN_Vector flat = {1, 0.5f, 1}, turn = {0.5f, 0.3f, 0.1f}, size = {3, 1, 1};
    // Halving the height makes the roof 2 high over a half width of 4. The slope is then 1 / 2,
    // and the normal becomes (1, 2, 0) divided by the root of 5.
    VN_modelSetScaling(roof, &flat, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetRotation(tower, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetScaling(tower, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelCreateParentship(tower, cat);
    // The fixture's list holds roots. Since the cat is now a son of the tower, it is disposed of
    // with it and must leave the list.
    std::erase(models, cat);
    const VN_Vector above = {3, 3, 0};
    // Set as a global position, because a local one would be turned and stretched by the tower.
    VN_modelSetGlobalTranslation(cat, &above, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    at(0);
    EXPECT_TRUE(near({1 / std::sqrt(5.0f), 2 / std::sqrt(5.0f), 0}, axis(cat, 1)));
}

TEST_F(Constraints, WhatIsAimedKeepsTheRollThatItsUserGaveIt)
{
    __VN_Model *arrow = show("arrow");
    // Two rolls are kept in one model. The direction along X needs no other turn, so the rotation
    // must be exactly the first value about X, and the 0.2 must not show.
    arrow->pathParam[0] = 0.5f; // of what is aimed
    arrow->pathParam[1] = 0.2f; // of what stands on a surface
    EXPECT_TRUE(vn_tanConstrMapDirection(arrow, {1, 0, 0}));
    EXPECT_TRUE(near({0.5f, 0, 0}, arrow->vrot));
}

// Above the ridge of a hill, a model is above neither side, but above the bottom.
TEST_F(Constraints, NormalsTurnEvenlyAboveRidgesButNotBesideTheSurface)
{
    // The ridge of the hill runs along Z at (0, 1). Its third polygon closes it from below, which
    // is the bottom that a model above the ridge could find by mistake.
    __VN_Model *hill =
        showMesh("hill", {{-4, 0, -5}, {0, 1, -5}, {4, 0, -5}, {-4, 0, 5}, {0, 1, 5}, {4, 0, 5}},
                 {{0, 3, 4, 1}, {1, 4, 5, 2}, {0, 2, 5, 3}});
    __VN_Model *meadow = showMesh("meadow",
                                  {{-4, 0, -5},
                                   {0, 1, -5},
                                   {4, 0, -5},
                                   {-4, 0, 5},
                                   {0, 1, 5},
                                   {4, 0, 5},
                                   {-9, -0.5f, -9},
                                   {-9, -0.5f, 9},
                                   {9, -0.5f, 9},
                                   {9, -0.5f, -9}},
                                  {{0, 3, 4, 1}, {1, 4, 5, 2}, {6, 7, 8, 9}});
    // Two neighbouring sides that bend by 45 degrees, as on a prism with eight sides. The edge
    // between them passes through the origin.
    __VN_Model *ball =
        showMesh("ball", {{-4, 0, -5}, {0, 0, -5}, {3, -3, -5}, {-4, 0, 5}, {0, 0, 5}, {3, -3, 5}},
                 {{0, 3, 4, 1}, {1, 4, 5, 2}});
    __VN_Model *valley = showMesh(
        "valley",
        {{-4, 0, -5}, {0, 1, -5}, {4, 0, -5}, {8, 6, -5}, {-4, 0, 5}, {0, 1, 5}, {4, 0, 5}, {8, 6, 5}},
        {{0, 4, 5, 1}, {1, 5, 6, 2}, {2, 6, 7, 3}});
    // The profile of a kerb: ground level, a rise of 0.12, a bevel of 0.03 and the pavement. Point
    // i at the front and point i + 5 at the back belong together. The street has the ground beside
    // the kerb, the stage hasn't.
    const std::vector<VN_Vector> kerb = {{-5, 0, -5},       {0, 0, -5},   {0, 0.12f, -5}, {0.03f, 0.15f, -5},
                                         {5, 0.15f, -5},    {-5, 0, 5},   {0, 0, 5},      {0, 0.12f, 5},
                                         {0.03f, 0.15f, 5}, {5, 0.15f, 5}};
    __VN_Model *street = showMesh("street", kerb, {{0, 5, 6, 1}, {1, 6, 7, 2}, {2, 7, 8, 3}, {3, 8, 9, 4}});
    __VN_Model *stage = showMesh("stage", kerb, {{1, 6, 7, 2}, {2, 7, 8, 3}, {3, 8, 9, 4}});
    __VN_Model *fold =
        showMesh("fold", {{-12, 2, -1}, {-10, 0, -1}, {0, 10, -1}, {-12, 2, 1}, {-10, 0, 1}, {0, 10, 1}},
                 {{0, 3, 4, 1}, {1, 4, 5, 2}});
    __VN_Model *board = showBox("board", {4, 0.1f, 4}), *cat = show("cat");
    // Above a ridge, the normal must point from the ridge to the model, so that it turns evenly as
    // the model crosses. For (0.4, 3) over the ridge at (0, 1) this is (0.4, 2), normalized
    // (0.196, 0.981). Rows with an empty normal expect that no surface is found.
    const struct {
        const char *what;
        __VN_Model *surface;
        VN_Vector position, normal;
    } cases[] = {
        {"above the ridge", hill, {0.4f, 3, 0}, {0.196116f, 0.980581f, 0}},
        {"far above the ridge", hill, {3, 31, 0}, {0.0995037f, 0.995037f, 0}},
        {"above the ridge of a hill on a meadow", meadow, {0.4f, 3, 0}, {0.196116f, 0.980581f, 0}},
        {"just above that ridge", meadow, {0, 1.2f, 0}, {0, 1, 0}},
        {"above the meadow beside the hill", meadow, {-6, 3, 0}, {0, 1, 0}},
        {"above a hill beside a mountain", valley, {0.4f, 3, 0}, {0.196116f, 0.980581f, 0}},
        {"above a ball with eight sides", ball, {0.382683f, 0.92388f, 0}, {0.382683f, 0.92388f, 0}},
        {"in a fold, by the side with the nearer corners", fold, {-10, 1, 0}, {0.707107f, 0.707107f, 0}},
        {"behind the end of the ridge", hill, {0, 3, 8}, {}},
        {"above a street, beside its bevelled kerb", street, {-0.2f, 0.5f, 0}, {0, 1, 0}},
        {"beside a stage with a bevel", stage, {-1, 0.5f, 0}, {}},
        {"beside a board", board, {6, 1, 0}, {}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        place(cat, c.position);
        // Begins as zero, so that a search without a result leaves what these rows expect.
        VN_Vector normal = {};
        EXPECT_EQ(length(c.normal) > 0, vn_norConstrComputeNormalVec(cat, c.surface, &normal));
        EXPECT_TRUE(near(c.normal, normal));
    }
}

// Between the keys of its path, the model sinks a little into a round hill.
TEST_F(Constraints, WhatDipsIntoTheGroundStaysUpright)
{
    // The load has half sizes of {10, 5, 10} and hangs in a barrow that is scaled by 0.1, so it is
    // 1 wide and 0.5 high to each side. At x = -2 the roof is 2 high.
    const float s = std::sqrt(0.5f);
    __VN_Model *roof = showRoof(), *barrow = show("barrow"), *load = showBox("load", {10, 5, 10});
    const VN_Vector small = {0.1f, 0.1f, 0.1f};
    VN_modelSetScaling(barrow, &small, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelCreateParentship(barrow, load);
    std::erase(models, load);
    constrain(barrow, VN_REL_NORMAL_CONSTRAINT, roof);
    // At 1.9 the barrow is 0.1 below the surface, which counts as dipping in, and it keeps the
    // upper side's normal. At 1.0 it is deeper than its load is high, so it counts as being below
    // the roof and turns downwards.
    for (const auto &[height, up] : {std::pair{1.9f, s}, {1.0f, -s}}) {
        place(barrow, {-2, height, 0});
        at(0);
        EXPECT_TRUE(near({-up, up, 0}, axis(barrow, 1))) << height;
    }

    // The last frame had the load far away. It will be moved back after the barrow.
    place(load, {0, 0, 50});
    place(barrow, {-2, 1, 0});
    at(0);
    EXPECT_TRUE(near({s, -s, 0}, axis(barrow, 1)));

    // Twenty times larger, the load is 10 high to each side in the world. A depth of 1 is then
    // small against it, so the barrow must stand upright again.
    auto *box = static_cast<VN_Mesh *>(load->definition);
    for (int i = 0; i < box->nbVertices; ++i)
        box->vertices[i].position *= 20;
    // The vertices were written directly, and this tells that the shape has changed. A size that
    // was remembered from before would keep the barrow upside down.
    vn_meshChanged(box);
    at(0);
    EXPECT_TRUE(near({-s, s, 0}, axis(barrow, 1))) << "the load has grown";
}

// A thief walks around a guard, whose head has rotation limits.
TEST_F(Constraints, HeadsWithLimitsLookAlikeWhicheverFrameWasShownBefore)
{
    __VN_Model *head = show("head"), *thief = show("thief");
    constrain(head, VN_REL_DIRECTION_CONSTRAINT, thief);
    constrain(head, VN_REL_ROTATION_LIMIT);
    auto *limit = dataOf<VN_RelRotLimData>(head, VN_REL_ROTATION_LIMIT);
    // The limits act on the turn about the vertical axis alone.
    limit->minActive[1] = limit->maxActive[1] = 1;
    const auto *told = dataOf<VN_RelDirData>(head, VN_REL_DIRECTION_CONSTRAINT);

    const float half = std::sqrt(0.5f), x = std::cos(float(70 * M_PI / 180)),
                z = std::sin(float(70 * M_PI / 180));
    // A positive turn about Y leads from X towards negative Z. A thief at (5, 0, -5) is at 45
    // degrees and can be looked at. At (-5, 0, -5) he is at 135 degrees, so the head stops at 70
    // and looks along (0.342, 0, -0.940). The angle may also be meant one turn further: (-5, 0, 5)
    // is at -135, which is 225 and thus between 90 and 270.
    const struct {
        float low, high;
        VN_Vector thief, ahead;
        int state;
    } cases[] = {{-70, 70, {5, 0, -5}, {half, 0, -half}, VN_LIMIT_FREE},
                 {-70, 70, {-5, 0, -5}, {x, 0, -z}, VN_LIMIT_EXCEEDED},
                 {-70, 70, {-5, 0, 5}, {x, 0, z}, VN_LIMIT_EXCEEDED},
                 {-70, 70, {-5, 0, 0}, {1, 0, 0}, VN_LIMIT_FREE}, // halfway from one side to the other
                 {-170, 170, {-5, 0, -0.1f}, {-0.9848f, 0, -0.1736f}, VN_LIMIT_EXCEEDED}, // a narrow gap
                 {-70, 70, {-2, 3, -3.4641f}, {0, 0.6f, -0.8f}, VN_LIMIT_FREE},           // on a wall
                 {90, 270, {-5, 0, 5}, {-half, 0, half}, VN_LIMIT_FREE},                  // looking backwards
                 {-110, -50, {-1, -3, 3.873f}, {-0.2f, -0.6f, 0.7746f}, VN_LIMIT_FREE}};  // down, past -90
    // Shows each row at least twice after different rows, so a result that depends on the former
    // pose of the head is noticed.
    for (const int i : {0, 1, 2, 3, 4, 5, 6, 7, 2, 1, 0, 6, 3, 7, 2, 5, 4, 0}) {
        limit->minLimit[1] = cases[i].low;
        limit->maxLimit[1] = cases[i].high;
        vn_rotlimUpdateRadians(limit);
        place(thief, cases[i].thief);
        at(0);
        EXPECT_TRUE(near(cases[i].ahead, axis(head, 0))) << i;
        // A head could also meet its aim or its limits by turning upside down. Its own Y axis must
        // therefore still point upwards.
        EXPECT_GT(axis(head, 1).y, 0.7f) << i;
        EXPECT_EQ(cases[i].state, told->limitReached) << i;
    }
}

// The limits are the angles of the lamp for two positions of a boat, which passes far below.
TEST_F(Constraints, LampsFollowTheirTargetBetweenLimitsTakenFromTheirAngles)
{
    __VN_Model *lamp = show("lamp"), *free = show("free"), *boat = show("boat");
    // Both lamps look at the boat, but the one called free has no limits. So it supplies the
    // angles for the limits, and later the pose to compare with.
    constrain(lamp, VN_REL_DIRECTION_CONSTRAINT, boat);
    constrain(free, VN_REL_DIRECTION_CONSTRAINT, boat);
    constrain(lamp, VN_REL_ROTATION_LIMIT);
    auto *limit = dataOf<VN_RelRotLimData>(lamp, VN_REL_ROTATION_LIMIT);
    const auto sail = [&](float x) {
        place(boat, {x, -5, 7.5f});
        at(0);
    };
    for (const int upper : {0, 1}) {
        // The boat at 8 gives the one end of the range and the boat at 1 the other.
        sail(upper ? 1 : 8);
        vn_rotlimFromCurrent(limit, free, upper);
    }
    // Which of the two positions has the larger angle isn't known for each axis, so the ends are
    // put in order afterwards.
    vn_rotlimSortMinMax(limit);

    for (const float x : {2.0f, 7.0f, 4.0f}) {
        sail(x);
        EXPECT_TRUE(near(axis(free, 0), axis(lamp, 0))) << x;
        EXPECT_TRUE(near(axis(free, 1), axis(lamp, 1))) << x;
    }
    for (const float x : {-20.0f, 40.0f}) { // beyond these positions
        sail(x);
        // Kept before the boat sails on, since the next evaluation turns the lamp. The free lamp
        // then looks at the nearer end of the range, and the limited one must have stopped about
        // there.
        const VN_Vector ahead = axis(lamp, 0);
        sail(x < 0 ? 1 : 8);
        EXPECT_TRUE(near(axis(free, 0), ahead, 0.2f)) << x;
    }
}

TEST_F(Constraints, HeadsTurnFreelyWhileTheirLimitsAreSwitchedOff)
{
    __VN_Model *head = show("head"), *thief = show("thief");
    place(thief, {0, 0, -5});
    constrain(head, VN_REL_DIRECTION_CONSTRAINT, thief);
    constrain(head, VN_REL_ROTATION_LIMIT);
    auto *limit = dataOf<VN_RelRotLimData>(head, VN_REL_ROTATION_LIMIT);
    limit->minActive[1] = limit->maxActive[1] = 1;
    // With both ends at zero, the head can't turn about Y at all while the limit is on.
    limit->minLimit[1] = limit->maxLimit[1] = 0;
    vn_rotlimUpdateRadians(limit);
    // Off from 1 to 2. At 0.5 and 2.5 the head must look straight ahead along X, and at 1.5
    // towards the thief along negative Z.
    vn_relationActiveRangeSetKey(relationOf(head, VN_REL_ROTATION_LIMIT), vn_elementOf(head),
                                 chapter(VN_CHAP_MODELS), /*start=*/1, /*end=*/2, /*active=*/0);
    for (const auto &[time, ahead] : {std::pair{0.5f, VN_xAxis}, {1.5f, -VN_zAxis}, {2.5f, VN_xAxis}}) {
        at(time);
        EXPECT_TRUE(near(ahead, axis(head, 0))) << time;
    }
}

TEST_F(Constraints, ModelsPointAlongTheNearestPartOfACurve)
{
    // The street has two legs that meet at a right angle in (10, 0, 0). Before its start and
    // behind its end, the direction of the nearest leg counts.
    __VN_Model *street = showCurve("street", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {10, 0, 0}, {10, 0, 4}});
    __VN_Model *car = show("car"), *sky = show("sky");
    constrain(car, VN_REL_TANGENT_CONSTRAINT, street);
    const struct {
        const char *what;
        VN_Vector position, direction;
    } cases[] = {{"first leg, next to the corner", {9, 0, -1}, {1, 0, 0}},
                 {"second leg", {11, 0, 2}, {0, 0, 1}},
                 {"before the start", {-5, 0, 0}, {1, 0, 0}},
                 {"behind the end", {10, 0, 9}, {0, 0, 1}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        place(car, c.position);
        at(0);
        EXPECT_TRUE(near(c.direction, axis(car, 0)));
    }

    // The nearest point of the street is below the car, so the car still points along X. The way
    // to the sky is (5, -60, -90). Without its part along X, it is (0, -60, -90) and gives (0,
    // -0.5547, -0.83205) for the car's upper side.
    place(sky, {10, 0, -90});
    constrain(car, VN_REL_UP_VECTOR_CONSTRAINT, sky);
    place(car, {5, 60, 0});
    at(0);
    EXPECT_TRUE(near({1, 0, 0}, axis(car, 0)));
    EXPECT_TRUE(near({0, -0.5547f, -0.83205f}, axis(car, 1))) << "60 down and 90 back";
}

TEST_F(Constraints, AFaceIsHeldByThreeModels)
{
    __VN_Model *a = show("a"), *b = show("b"), *c = show("c");
    place(a, {3, 0, 0});
    place(b, {0, 0, -3});
    place(c, {0, 3, 3});
    // The function makes the triangle itself. Entering it into the fixture's list lets it be
    // disposed of with the other models.
    __VN_Model *face = vn_constr3PntsFormFace();
    models.push_back(face);
    VN_edElmSetPntsConstr(face, a, b, c, VN_REL_THREE_POINT_CONSTRAINT);
    at(0);
    const __VN_Model *const corners[] = {a, b, c};
    // Compares the points of the face with the models, corner by corner, in the order in which the
    // models were given.
    for (int i = 0; i < 3; ++i) {
        VN_Vector corner;
        VN_modelGetPnt(face, i, &corner);
        EXPECT_TRUE(near(corners[i]->gtrs, corner));
    }
}

// --- Clusters

TEST_F(Constraints, ClustersAreHeldAndHold)
{
    __VN_Model *glove = showBox("glove", {1, 1, 1}), *hand = show("hand"), *ring = show("ring");
    // Neither the ring nor the glove may get a relation while the glove has no cluster.
    constrain(ring, VN_REL_CLUSTER_CONSTRAINT, glove);
    constrain(glove, VN_REL_CLUSTER_CENTRE, hand);
    EXPECT_EQ("", relations(vn_elementOf(ring)) + relations(vn_elementOf(glove)))
        << "there is no cluster yet";

    kluster *finger = VN_klusterAddToList(glove, strdup("finger"), /*makesElement=*/1);
    // Corner 7 is the one with all coordinates positive, (1, 1, 1). It is the only member of the
    // cluster, so the other corners must stay. The result 1 below means success and not a count:
    // showHeldSheet tags two vertices and also expects 1.
    static_cast<VN_Mesh *>(glove->definition)->vertices[7].flags |= VN_VERTEX_TAGGED;
    ASSERT_EQ(1, vn_klusterSetFromTagged(glove, finger));
    VN_klusterActivate(glove, finger, /*tag=*/0, /*saveHistory=*/0);
    // The hand is at height 2 when the constraint is set, and this is the place from which its
    // movement is measured.
    place(hand, {0, 2, 0});
    constrain(glove, VN_REL_CLUSTER_CENTRE_MATRIX, hand);
    constrain(ring, VN_REL_CLUSTER_CONSTRAINT, glove);
    constrain(ring, VN_REL_CLUSTER_CONSTRAINT, glove); // only one is set
    EXPECT_EQ("126 glove1, 126 glove1, 126 glove1finger", relations(vn_elementOf(ring)));

    for (const float height : {5.0f, 2.0f}) {
        place(hand, {0, height, 0});
        at(0);
        // At height 5 the hand has moved up by 3, which takes the corner from 1 to 4, and the ring
        // sits on the corner. Back at 2, the corner is at 1 again. Corner 6 isn't in the cluster
        // and stays.
        EXPECT_TRUE(near({1, height - 1, 1}, ring->gtrs));
        EXPECT_TRUE(near({-1, 1, 1}, static_cast<VN_Mesh *>(glove->definition)->vertices[6].position));
    }
    __VN_Model *other = show("other");
    // Gives the cluster a second centre. Releasing what the hand holds must remove the hand's
    // relation and leave the other's, and after the second release nothing deforms the glove.
    constrain(glove, VN_REL_CLUSTER_CENTRE_MATRIX, other);
    VN_constraintRelaxFromData(hand, VN_GRAF_MODEL);
    const std::string left = relations(vn_elementOf(glove));
    EXPECT_EQ(left.find("hand"), left.npos) << left;
    EXPECT_NE(left.find("other"), left.npos) << left;
    VN_constraintRelaxFromData(other, VN_GRAF_MODEL);
    EXPECT_FALSE(VN_isModelDeformed(glove));
}

// --- Planes

TEST_F(Constraints, ModelsRestOnAPlane)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    constrain(box, VN_REL_BOUND_PLANE, floor);
    // The box comes to rest from above as well as from a start that is partly inside the floor.
    // The surface is at 1 and half the box is 1 high, so its centre is at 2.
    for (const float height : {9.0f, -0.5f}) {
        place(box, {0, height, 0});
        at(0);
        EXPECT_TRUE(near({0, 2, 0}, box->gtrs));
    }
    // The floor ends at x = 50, and a plane holds nothing outside its borders.
    place(box, {60, 9, 0}); // beside the plane
    at(0);
    EXPECT_TRUE(near({60, 9, 0}, box->gtrs));

    // Rounding must not move a model, however often the scene is evaluated.
    const VN_Vector slope = {0.2f, 0.4f, 0.1f};
    VN_modelSetRotation(floor, &slope, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    for (int i = 0; i < 20; ++i) {
        place(box, {0.7f * float(i), 9, 0.3f * float(i)});
        at(0);
        // Compared exactly and not with a tolerance. A tiny difference per evaluation would pass a
        // tolerance but add up to a drift over many frames.
        const VN_Vector settled = box->trans;
        at(0);
        at(0);
        EXPECT_TRUE(settled.x == box->trans.x && settled.y == box->trans.y && settled.z == box->trans.z) << i;
    }
}

TEST_F(Constraints, WhatIsHeldStaysWithTheOtherScalingMethod)
{
    __VN_Model *post = show("post"), *group = newModel("group"), *arm = newModel("arm", group),
               *hand = newModel("hand", arm);
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // A stretched group with a turned arm inside it. The hand is below both, so the way from the
    // post's place to a local position depends on how scalings are combined.
    const VN_Vector stretched = {1, 3, 1}, turn = {0, 0, 0.5f};
    VN_modelSetScaling(group, &stretched, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetRotation(arm, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    place(post, {8, 5, 2});
    constrain(hand, VN_REL_POSITION_CONSTRAINT, post);
    at(0);
    // The first pass switches to the other method and the second one back, so the preference has
    // its former value at the end.
    for (const char *method : {"classical", "default"}) {
        vn_togglePreference(&VN_glbManip.scalingMethod);
        EXPECT_TRUE(near(post->gtrs, hand->gtrs)) << method;
    }
}

TEST_F(Constraints, ABoxOnADraggedFloorStillStartsFromTheUsersPosition)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    animate(floor, VN_FCV_MODEL_ROTATION_Z, 20);
    place(box, {10, 6, 0});
    constrain(box, VN_REL_BOUND_PLANE, floor);
    at(0);
    at(1);
    // The place on the tilted floor, used as the level from which the rise is measured.
    const VN_Vector tilted = box->trans;
    select(floor);
    for (const float height : {3.0f, 0.0f}) { // and back
        // Collected anew in each step, like the list of a real drag. Raising the floor by 3 must
        // lift the box by more than 1, and lowering it must bring the box down again.
        ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
        place(floor, {0, height, 0});
        VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 1, nullptr);
        EXPECT_EQ(height > 0, box->trans.y > tilted.y + 1) << "it follows";
    }
    at(0);
    // On the level floor the box must be at x = 10 as the user placed it, and not at an x to which
    // the slope had moved it.
    EXPECT_TRUE(near({10, 2, 0}, box->trans));
}

// Undo and redo must also restore the position from which the box comes to the plane.
TEST_F(Constraints, AGroupedModelMovesOnATiltingFloorAsBefore)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1}),
               *group = show("group");
    animate(floor, VN_FCV_MODEL_ROTATION_Z, 20);
    place(box, {10, 6, 0});
    place(group, {7, 5, 3});
    const VN_Vector turn = {0.3f, 0.5f, 0.7f};
    VN_modelSetRotation(group, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    constrain(box, VN_REL_BOUND_PLANE, floor);
    // Both reference positions are taken before the grouping. Grouping must not change them, nor
    // may its undo.
    at(1);
    at(1);
    const VN_Vector tilted = box->gtrs;
    at(0);
    const VN_Vector flat = box->gtrs;
    // Shows the tilted floor first and then the level one, so that each check also includes a
    // change of the frame.
    const auto expectSame = [&](const char *when) {
        at(1);
        EXPECT_TRUE(near(tilted, box->gtrs)) << when;
        at(0);
        EXPECT_TRUE(near(flat, box->gtrs)) << when;
    };

    // The history is switched on for this test and gets back its former state at the end.
    const bool wasActive = vn_historyIsActive();
    VN_historySetActive(1);
    at(1);
    __VN_GrafNode *father = VN_findGlData(list, group, VN_GRAF_MODEL),
                  *son = VN_findGlData(list, box, VN_GRAF_MODEL);
    inOneCommand([=] {
        // The history must note the parentship while it is still the old one, thus before the
        // parent is created.
        VN_modelSaveHistoryParenting(son, father, VN_SAVE_JOIN);
        VN_modelCreateParent(father, son, VN_KEEP_SELECTION);
    });
    expectSame("grouped");
    // Undo, redo and undo again. After each of them the box must lie in the same places in the
    // world, whether or not it is in the turned and moved group.
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        expectSame(redo ? "done again" : "undone");
    }
    VN_historyDispose();
    VN_historySetActive(wasActive);
    // The roots have changed, so the fixture's list is brought up to date.
    takeModels();
}

TEST_F(Constraints, AGroupThatStandsOnItsOwnCentreIsReported)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *group = show("group"),
               *box = showBox("box", {1, 1, 1});
    VN_modelCreateParent(VN_findGlData(list, group, VN_GRAF_MODEL), VN_findGlData(list, box, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    takeModels();
    // Pointer::under is what the mouse would find. With it and a selected group, the command runs
    // as if the user had picked the floor.
    Pointer pointer;
    Pointer::under = VN_findGlData(list, floor, VN_GRAF_MODEL);
    select(group);
    // The box is a son and supplies the corners on which its group can stand. At height 5 its
    // lowest corner is 4 above the group's centre, and the message is expected. At height 1 the
    // corner is level with the centre and there must be none.
    for (const float height : {5.0f, 1.0f}) { // at 1, its lowest corner is at the group's centre
        place(box, {0, height, 0});
        // The message goes to the error output, so that is what has to be captured around the
        // command.
        testing::internal::CaptureStderr();
        VN_motionSelectConstraint(&pointer.event, VN_REL_BOUND_PLANE);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(height > 1, told.find("stands on its own centre") != told.npos) << told;
        VN_itemRelaxConstraint(group, VN_GRAF_MODEL);
    }
}

TEST_F(Constraints, AMoveOnATiltingFloorIsUnsavedWorkInAnyFrame)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    animate(floor, VN_FCV_MODEL_ROTATION_Z, 20);
    place(box, {5, 3, 0});
    constrain(box, VN_REL_BOUND_PLANE, floor);
    at(0);
    // Declares the present state as saved. Showing another frame moves the box on the tilting
    // floor, but this isn't work by the user.
    vn_noteAllSaved();
    at(1);
    EXPECT_FALSE(vn_hasUnsavedWork());
    // A move by the user, made at time 1. Showing further frames must neither hide it nor take it
    // for a movement by the floor.
    place(box, box->trans + VN_Vector{2, 0, 0});
    for (const float time : {1.0f, 0.5f, 1.0f})
        at(time);
    EXPECT_TRUE(vn_hasUnsavedWork());
}

TEST_F(Constraints, AGroupIsLiftedOffTheModelThatRestsInIt)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1}),
               *group = show("group");
    constrain(box, VN_REL_BOUND_PLANE, floor);
    VN_modelCreateParent(VN_findGlData(list, group, VN_GRAF_MODEL), VN_findGlData(list, box, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    takeModels();
    at(0);
    // The whole branch is selected, so the box is selected along with its group.
    VN_selectGrafnode(list, VN_findGlData(list, group, VN_GRAF_MODEL), VN_WHOLE_BRANCH);
    ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
    place(group, {0, 3, 0});
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 0, nullptr);
    // The group rises by 3 while the plane keeps the box at its height in the world. Relative to
    // its group, the box therefore sinks.
    EXPECT_TRUE(near({0, 3, 0}, group->gtrs));
    EXPECT_TRUE(near({0, 2, 0}, box->gtrs));
}

TEST_F(Constraints, AModelInTheGroupOfItsFloorStillStandsOnIt)
{
    __VN_Model *house = showBox("house", {60, 1, 60}), *floor = showBox("floor", {50, 1, 50}),
               *box = showBox("box", {1, 1, 1});
    // Makes the second model a son of the first one through their nodes in the list.
    const auto put = [&](__VN_Model *parent, __VN_Model *child) {
        VN_modelCreateParent(VN_findGlData(list, parent, VN_GRAF_MODEL),
                             VN_findGlData(list, child, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    };
    // The floor's surface is at 6, so the box must rest at 7.
    place(floor, {0, 5, 0});
    constrain(box, VN_REL_BOUND_PLANE, floor);
    animate(box, VN_FCV_MODEL_TRANSLATION_X, 4);
    at(0);
    put(house, floor);
    put(house, box); // now the floor is another part of the same group
    takeModels();
    nameScene("town");
    // The first pass looks at the scene as it was built, the second one at the same scene after
    // saving and loading.
    for (const bool isLoaded : {false, true}) {
        SCOPED_TRACE(isLoaded ? "loaded" : "new");
        if (isLoaded) {
            ASSERT_NE(0, save(db));
            clearScene();
            ASSERT_NE(0, load(db, "town.1-0"));
        }
        at(1);
        // The house must stay where it is. The box alone has to move, to x = 4 by its keys and to
        // y = 7 by the plane.
        EXPECT_TRUE(near({0, 0, 0}, named("house")->gtrs));
        EXPECT_TRUE(near({4, 7, 0}, named("box")->gtrs));
    }
}

// The sledge must behave as if it had been bound to the plane itself.
TEST_F(Constraints, APlaneHoldsTheNewParentOfItsModelForAsLong)
{
    // The first list is for a sledge that is bound itself, the second one for a sledge whose new
    // son, the box, was bound before they were joined.
    std::vector<float> heights[2];
    for (const bool isPutOn : {false, true}) {
        __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1}),
                   *sledge = showBox("sledge", {1, 3, 1});
        place(floor, {0, 5, 0});
        place(box, {3, 30, 0});
        place(sledge, {3, 30, 0});
        // The keys lead the sledge upwards, so it rises as soon as the plane lets it go between 1
        // and 2.
        animate(sledge, VN_FCV_MODEL_TRANSLATION_Y, 30);
        holdOnPlane(isPutOn ? box : sledge, floor, 1, 2);
        VN_modelCreateParent(VN_findGlData(list, sledge, VN_GRAF_MODEL),
                             VN_findGlData(list, box, VN_GRAF_MODEL), VN_KEEP_SELECTION);
        takeModels();
        for (const float time : {0.5f, 1.5f, 2.5f}) {
            at(time);
            heights[isPutOn].push_back(sledge->gtrs.y);
        }
    }
    EXPECT_EQ(heights[0], heights[1]);
    // Makes sure that the comparison means something: at 1.5 the sledge must be far above its
    // resting height.
    EXPECT_GT(heights[0][1], heights[0][0] + 10) << "it is let go for a while";
}

TEST_F(Constraints, AModelThatAPlaneReleasesStaysInPlace)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    place(box, {5, 9, 0});
    holdOnPlane(box, floor, 1, 2);
    at(0);
    // The plane is off at 1.5, but nothing else moves the box, so it must lie where the plane has
    // put it.
    at(1.5f);
    EXPECT_TRUE(near({5, 2, 0}, box->gtrs));
    place(box, {-5, 12, 0}); // lifted by hand
    at(1.5f);
    EXPECT_TRUE(near({-5, 12, 0}, box->gtrs));
    // The plane is on again and pulls the box down, at the x to which the user has moved it in
    // between.
    at(3);
    EXPECT_TRUE(near({-5, 2, 0}, box->gtrs));
}

// The position before the plane had an effect is no longer needed then.
TEST_F(Constraints, AModelThatLeftAPlaneIsSavedWhereItLies)
{
    enum Way { RELAXED, WITHOUT_PLANE, SWITCHED_OFF };
    char scene = 'a';
    // Three ways to get rid of the plane's effect, each with and without an evaluation between
    // that and the save.
    for (const auto &[way, isEvaluated] : {std::pair(RELAXED, true),
                                           {WITHOUT_PLANE, true},
                                           {SWITCHED_OFF, true},
                                           {RELAXED, false},
                                           {WITHOUT_PLANE, false},
                                           {SWITCHED_OFF, false}}) {
        SCOPED_TRACE(std::to_string(way) + (isEvaluated ? "" : ", not evaluated"));
        // Each pass has a name of its own, "b" for the first one, because the letter is advanced
        // before its use.
        nameScene(std::string(1, ++scene).c_str());
        __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
        animate(floor, VN_FCV_MODEL_TRANSLATION_Y, 6);
        constrain(box, VN_REL_BOUND_PLANE, floor);
        at(0);
        at(1);
        // The floor has risen by 6, so the box is at 6 + 1 + 1. This is the position that has to
        // survive.
        ASSERT_TRUE(near({0, 8, 0}, box->trans));
        if (way == RELAXED) {
            VN_itemRelaxConstraint(box, VN_GRAF_MODEL);
        } else if (way == WITHOUT_PLANE) {
            VN_graflistDeleteNode(list, VN_findGlData(list, floor, VN_GRAF_MODEL), /*deleteBranch=*/1);
            // The floor was disposed of together with its node and must not be in the fixture's
            // list any more.
            std::erase(models, floor);
        } else {
            vn_relationSetActive(vn_elementOf(box), relationOf(box, VN_REL_BOUND_PLANE), false);
        }
        if (isEvaluated)
            at(1);
        ASSERT_NE(0, save(db));
        clearScene();
        ASSERT_NE(0, load(db, (scene + std::string(".1-0")).c_str()));
        at(1);
        // Its own translation is checked. No plane acts after the load, so the file itself must
        // have contained the 8.
        EXPECT_TRUE(near({0, 8, 0}, named("box")->trans));
        clearScene();
    }
}

TEST_F(Constraints, UndoLeavesAModelInPlaceWhosePlaneIsOff)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1}),
               *other = show("other");
    animate(floor, VN_FCV_MODEL_ROTATION_Z, 20);
    place(box, {10, 5, 0});
    // The plane is off from 2 to 3, and the command below runs at 2.5, when the box isn't held.
    holdOnPlane(box, floor, 2, 3);
    at(0);
    const VN_Vector flat = box->trans;
    // Sets the current frame along with the time, since undo has no time of its own among its
    // arguments.
    const auto showFrame = [](float time) { at(VN_frameToSec(VN_frameCurrent = VN_secToFrame(time))); };
    showFrame(2.5f);
    inOneCommand([&] {
        VN_modelSaveHistoryTransform(VN_findGlData(list, other, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                     VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
        place(other, {1, 2, 3});
    });
    showFrame(1);
    // Undone at another time than the command was made. The command concerned the other model, so
    // the position from which the box comes to the plane must remain as it was.
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    showFrame(0);
    EXPECT_TRUE(near(flat, box->trans));
    // Restores the global frame number for the tests that follow.
    VN_frameCurrent = 1;
}

// Number fields and the mouse evaluate only the models that they move.
TEST_F(Constraints, UndoRestoresEachMoveOfAModelOnAPlane)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    place(box, {0, 6, 0});
    constrain(box, VN_REL_BOUND_PLANE, floor);
    at(0);
    select(box);
    // Three commands, each of which moves the box to height 4. The plane puts it back to 2 within
    // the same command.
    for (const float x : {1.0f, 2.0f, 3.0f}) {
        inOneCommand([&] {
            VN_modelSaveHistoryTransform(VN_findGlData(list, box, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                         VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
            ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
            place(box, {x, 4, 0});
            VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 0, nullptr);
        });
    }
    // Undoes all three moves, redoes them and undoes the last one. The x that is expected after
    // each step tells which of the positions has to be restored.
    for (const auto &[redo, x] : {std::pair(0, 2.0f), {0, 1}, {0, 0}, {1, 1}, {1, 2}, {1, 3}, {0, 2}}) {
        ASSERT_EQ(1, VN_historyUndoRedo(redo));
        // Checked once directly after the undo and again after a change of time, because an
        // evaluation could start from a place that the undo hadn't restored.
        EXPECT_TRUE(near({x, 2, 0}, box->trans)) << redo << " " << x << ": " << box->trans.x;
        at(1);
        at(0);
        EXPECT_TRUE(near({x, 2, 0}, box->trans)) << redo << " " << x << ": " << box->trans.x;
    }
}

// Without "interactive update", the model is put onto the plane only at the next evaluation.
TEST_F(Constraints, CommandsAndUndoDontChangeWhereALiftedModelComesToLie)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    animate(floor, VN_FCV_MODEL_ROTATION_Z, 20);
    place(box, {5, 6, 0});
    constrain(box, VN_REL_BOUND_PLANE, floor);
    const float now = VN_frameToSec(VN_frameCurrent);
    at(now);
    enum Then { NOTHING, COMMAND, UNDO };
    VN_Vector wanted;
    // The pass that does nothing comes first, as its result is what the others are compared with.
    for (const Then then : {NOTHING, COMMAND, UNDO}) {
        // Lifted without an evaluation, so the box hangs above the plane when the command begins.
        place(box, {7, 9, 0});
        if (then != NOTHING) {
            inOneCommand([&] {
                // Notes the lifted position. With UNDO, the box is moved afterwards, and undoing
                // must bring back the lifted position and not the last one on the plane.
                VN_modelSaveHistoryTransform(VN_findGlData(list, box, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                             VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
                if (then == UNDO)
                    place(box, {1, 2, 3});
            });
        }
        if (then == UNDO) {
            ASSERT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        }
        at(now);
        // Shown with the tilted floor too, where a box that starts from another place would come
        // to lie elsewhere.
        at(1);
        if (then == NOTHING)
            wanted = box->trans;
        EXPECT_TRUE(near(wanted, box->trans)) << then;
        at(now);
    }
}

TEST_F(Constraints, LimitsAndFormulasOfAModelWinOverItsPlane)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1}), *hand = show("hand"),
               *rail = show("rail");
    std::erase(models, hand);
    VN_modelCreateParent(VN_findGlData(list, box, VN_GRAF_MODEL), VN_findGlData(list, hand, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    place(rail, {4, 7, 1});
    constrain(hand, VN_REL_POSITION_CONSTRAINT, rail);
    constrain(box, VN_REL_BOUND_PLANE, floor);
    constrain(box, VN_REL_POSITION_LIMIT);
    auto *limit = dataOf<VN_RelPosLimData>(box, VN_REL_POSITION_LIMIT);
    // Limits Y alone, with values that are measured in the world. The plane wants the box at 2,
    // but the lower limit lifts it to 5.
    limit->isRefWorld = limit->isAreaBox = limit->minActive[1] = 1;
    limit->minLimit[1] = 5;
    at(0);
    EXPECT_TRUE(near({0, 5, 0}, box->gtrs));
    // The formula adds 3 to what the limit has left, so 8 is expected. If it started from its own
    // result, the height would grow by 3 in each evaluation.
    addFormula(box->name + std::string(".etrny += 3"));
    for (const float time : {0.0f, 1.0f, 0.0f}) {
        at(time);
        EXPECT_TRUE(near({0, 8, 0}, box->gtrs)) << time;
        // The hand is a son of the box, but is tied to the rail, so the box's movement must not
        // take it along.
        EXPECT_TRUE(near(rail->gtrs, hand->gtrs)) << time;
    }
}

// Parts of a film can be rendered on several machines, which start at different frames.
TEST_F(Constraints, WhatRestsOnAPlaneIsTheSameFromAnyFrameInAGroupAndAfterALoad)
{
    const char *const foot = "eff2"; // its name in the scene
    // Ties a part to a new model at the given place. It must run after the part exists, hence the
    // calls within prepare.
    const auto hold = [this](const char *part, VN_Vector by) {
        __VN_Model *stone = show("stone");
        place(stone, by);
        constrain(named(part), VN_REL_POSITION_CONSTRAINT, stone);
    };
    // Each row names the part whose position is compared besides that of the body, and what is
    // done to the scene before the body is bound to the floor. In the row with the height 1.5, the
    // hand reaches down to 0.5 and so below the floor's surface at 1.
    const struct {
        const char *what, *part;
        std::function<void()> prepare;
    } cases[] = {
        {"nothing holds it", "hand", [] {}},
        {"a held hand", "hand",
         [&] {
             hold("hand", {4, 12, 1});
         }},
        {"a held hand that it rests on", "hand",
         [&] {
             hold("hand", {4, 1.5f, 1});
         }},
        {"a held foot", foot,
         [&] {
             hold(foot, {5, 6, 2});
         }},
        {"a keyed foot", foot, [&] { animate(named(foot), VN_FCV_MODEL_TRANSLATION_X, 4); }},
        {"a pivot plane", "hand", [&] { constrain(named("body"), VN_REL_PIVOT_PLANE, named("floor")); }},
        {"a trajectory", "hand",
         [&] {
             __VN_Model *path = showCurve("path", VN_SPLINETYPE_LINEAR, {{0, 4, 0}, {3, -9, 2}, {8, 2, 0}});
             vn_itemSetPath(named("hand"), VN_GRAF_SUBMODEL, path);
             animate(named("hand"), VN_FCV_MODEL_PATH, 100);
         }},
        {"a limit", "hand",
         [&] {
             constrain(named("body"), VN_REL_POSITION_LIMIT);
             auto *limit = dataOf<VN_RelPosLimData>(named("body"), VN_REL_POSITION_LIMIT);
             limit->isRefWorld = limit->isAreaBox = limit->maxActive[0] = 1;
             limit->maxLimit[0] = 1;
         }},
    };
    int scenes = 0;
    // The first value is the angle by which the floor tilts within a second. Each of the cases
    // runs on a level and on a tilting floor, with and without a group.
    for (const auto &[tilt, isGrouped] : {std::pair(0.0f, false), {20, false}, {0, true}, {20, true}})
        for (const auto &each : cases) {
            SCOPED_TRACE(each.what + std::string(tilt == 0 ? "" : ", on a tilting floor") +
                         (isGrouped ? ", in a group" : ""));
            const std::string scene = "s" + std::to_string(++scenes);
            nameScene(scene.c_str());
            __VN_Model *floor = showBox("floor", {50, 1, 50}), *body = showBox("body", {3, 3, 3}),
                       *hand = showBox("hand", {1, 1, 1}), *hip = VN_chainCreate({0, 5, 0}, {});
            place(body, {0, 5, 0});
            VN_chainAddJoint(
                VN_chainAddJoint(hip, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4, VN_IKCNS_UP_VECTOR),
                VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 1}, /*length=*/4, VN_IKCNS_NONE);
            // The hand becomes a son of the body and is disposed of with it. The chain was made by
            // VN_chainCreate and not by a helper of the fixture.
            std::erase(models, hand);
            for (__VN_Model *part : {hand, hip})
                VN_modelCreateParent(VN_findGlData(list, body, VN_GRAF_MODEL),
                                     VN_findGlData(list, part, VN_GRAF_MODEL), VN_KEEP_SELECTION);
            animate(body, VN_FCV_MODEL_TRANSLATION_X, 3); // keeps the foot, which is held, in reach
            animate(floor, VN_FCV_MODEL_ROTATION_Z, tilt);
            // The constraints and keys of the parts are set before the plane's constraint, since
            // they are to be part of the scene to which it is added.
            each.prepare();
            constrain(body, VN_REL_BOUND_PLANE, floor);

            at(0); // a new chain has no pose yet
            at(0.5f);
            // Taken at 0.5 before any grouping, saving or loading. All later checks use these
            // values, so none of these steps may change the frame.
            std::map<std::string, VN_Vector> wanted;
            for (const char *part : {"body", each.part})
                wanted[part] = named(part)->gtrs;
            const auto expectSame = [&](const std::string &when) {
                at(0.5f);
                for (const auto &[part, location] : wanted)
                    EXPECT_TRUE(near(location, named(part.c_str())->gtrs)) << part << " " << when;
            };
            if (isGrouped) {
                std::erase(models, body);
                __VN_Model *group = show("group");
                VN_modelCreateParent(VN_findGlData(list, group, VN_GRAF_MODEL),
                                     VN_findGlData(list, body, VN_GRAF_MODEL), VN_KEEP_SELECTION);
            }
            // Comes to the frame from the start, from near by and from behind it.
            for (const float before : {0.0f, 0.25f, 1.0f}) {
                at(before);
                expectSame("after " + std::to_string(before));
            }
            // The save happens at another time than the one compared. A file that stored the
            // present pose as the start would differ after the load.
            at(1);
            ASSERT_NE(0, save(db));
            expectSame("after the save");
            for (const bool joins : {false, true}) {
                clearScene();
                if (joins) {
                    // The second load goes into a scene that already has a model and shows a later
                    // frame.
                    show("street");
                    at(VN_frameToSec(VN_frameCurrent = VN_secToFrame(1)));
                }
                ASSERT_NE(0, load(db, (scene + ".1-0").c_str()));
                expectSame(joins ? "beside others" : "after the load");
                VN_frameCurrent = 1;
            }
            clearScene();
        }
}

// Formulas of the parts are evaluated again after the model was put on the plane. Formulas for its limits are evaluated
// later, and only once.
TEST_F(Constraints, FormulasAddOnceToPartsOfWhatRestsOnAPlane)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *body = showBox("body", {1, 1, 1}),
               *rail = show("rail"), *hand = show("hand"), *foot = show("foot"), *torch = show("torch");
    for (__VN_Model *part : {hand, foot}) {
        std::erase(models, part);
        VN_modelCreateParent(VN_findGlData(list, body, VN_GRAF_MODEL),
                             VN_findGlData(list, part, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    }
    place(rail, {4, 7, 1});
    constrain(hand, VN_REL_POSITION_CONSTRAINT, rail);
    constrain(body, VN_REL_BOUND_PLANE, floor);
    animate(floor, VN_FCV_MODEL_TRANSLATION_Y, 3);
    constrain(body, VN_REL_ROTATION_LIMIT, torch);
    // The factor 0 adds nothing to the sum. It makes the formula depend on the hand, which itself
    // is held by the rail.
    const std::string follows = std::string(" + 0 * ") + hand->name + ".etrnx";
    // Two formulas add 1 and 2, so the sum is 3. Evaluated twice without going back to the start,
    // they would give 6.
    for (const __VN_Model *driven : {foot, torch})
        for (const char *sum : {".etrnz += 1", ".etrnz += 2"})
            addFormula(driven->name + (sum + follows));
    for (const float time : {0.0f, 1.0f, 0.0f}) {
        at(time);
        EXPECT_FLOAT_EQ(3, foot->trans.z) << time;
        EXPECT_FLOAT_EQ(3, torch->trans.z) << time;
    }
}

// Planes don't affect models on trajectories, so the trajectory itself must lie on the floor.
TEST_F(Constraints, AModelOnAFloorGetsATrajectoryThatLiesThere)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    place(box, {0, 9, 3});
    animate(box, VN_FCV_MODEL_TRANSLATION_X, 6);
    animate(floor, VN_FCV_MODEL_TRANSLATION_Y, 4);
    constrain(box, VN_REL_BOUND_PLANE, floor);
    at(0);
    ASSERT_TRUE(vn_explPosFcvConvertToExplPath(box));
    at(0);
    // The surface is at 1 at first, and the box's centre 1 above it. At the end the floor has
    // risen by 4, so the path must lead to 6.
    EXPECT_TRUE(near({0, 2, 3}, box->gtrs));
    at(1);
    EXPECT_TRUE(near({6, 6, 3}, box->gtrs));
}

// Like the keys before, the path contains the positions from which the model comes to the plane.
TEST_F(Constraints, AModelOnASlopeGetsAPathThroughItsFormerPositions)
{
    __VN_Model *slope = showBox("slope", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    const VN_Vector turn = {0, 0, 0.3f};
    VN_modelSetRotation(slope, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    place(box, {2, 9, 3});
    animate(box, VN_FCV_MODEL_TRANSLATION_X, 6);
    constrain(box, VN_REL_BOUND_PLANE, slope);
    at(0);
    // Positions on the slope at both ends of the movement, taken before the keys are turned into a
    // path.
    const VN_Vector begun = box->gtrs;
    at(1);
    const VN_Vector ended = box->gtrs;
    // The command has no argument, so it works on what is selected.
    select(box);
    vn_motionExplicitToPath();
    ASSERT_TRUE(box->path);
    at(0);
    EXPECT_TRUE(near(begun, box->gtrs));
    at(1);
    EXPECT_TRUE(near(ended, box->gtrs));
}

// A slope moves the model along the animated axis. The constraint is made at the current frame, where the model must
// stay in place.
TEST_F(Constraints, WhatHasKeysForOneAxisLiesOnASlopeWhereItLayAtFirst)
{
    __VN_Model *slope = showBox("slope", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    const VN_Vector turn = {0, 0, 0.3f};
    VN_modelSetRotation(slope, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    at(0);
    place(box, {2, 9, 3});
    animate(box, VN_FCV_MODEL_TRANSLATION_X, 6);
    constrain(box, VN_REL_BOUND_PLANE, slope);
    at(0);
    const VN_Vector first = box->gtrs;
    // Goes to the given time and back to 0. The slope has shifted the box along X, and this shift
    // must not be taken for the start of the next evaluation.
    for (const float time : {0.0f, 1.0f}) {
        at(time);
        at(0);
        EXPECT_TRUE(near(first, box->gtrs)) << time;
    }
}

// A position in world space also depends on the father, which may move on.
TEST_F(Constraints, FormulasAddOnceToAPlaceInTheWorld)
{
    __VN_Model *car = show("car"), *ball = show("ball"), *rail = show("rail");
    const VN_Vector turn = {0.3f, 0.5f, 0.7f};
    VN_modelSetRotation(car, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelCreateParent(VN_findGlData(list, car, VN_GRAF_MODEL), VN_findGlData(list, ball, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    takeModels();
    place(ball, {1, 2, 3});
    const VN_Vector begun = ball->gtrs;
    animate(car, VN_FCV_MODEL_TRANSLATION_X, 9);
    // The G makes it a formula for the world's Y and not for that of the turned car. The rail has
    // the factor 0 and is named so that dragging it evaluates the formula again.
    addFormula(std::string(ball->name) + ".G.etrny += 3 + 0 * " + rail->name + ".etrnx");
    for (const float time : {0.0f, 1.0f, 0.5f, 1.0f}) {
        at(time);
        // The car moves by 9 per second along X and carries the ball. The formula's 3 must be
        // added once to that, whatever was shown before.
        EXPECT_TRUE(near(begun + VN_Vector{9 * time, 3, 0}, ball->gtrs)) << time;
    }
    select(rail);
    for (const float distance : {1.0f, 2.0f}) { // as in a drag
        ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
        place(rail, {distance, 0, 0});
        VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 1, nullptr);
        EXPECT_TRUE(near(begun + VN_Vector{9, 3, 0}, ball->gtrs)) << distance;
    }
}

// The roll is the lamp's own and must not take over what constraint and formula add.
TEST_F(Constraints, FormulasTurnAModelOnceThatLooksAtSomething)
{
    __VN_Model *target = show("target");
    place(target, {7, 4, 5});
    // Once the world's rotation and once the lamp's own is changed by a formula, in each case on
    // top of what the constraint gives.
    for (const char *sum : {".G.roty += 10", ".rotx += 10"}) {
        __VN_Model *lamp = show("lamp");
        constrain(lamp, VN_REL_DIRECTION_CONSTRAINT, target);
        addFormula(lamp->name + std::string(sum));
        at(0);
        const VN_Vector turn = lamp->vrot;
        // The second evaluation starts with a lamp that is already turned. If its roll were read
        // from there, the 10 degrees would be added again.
        at(0);
        EXPECT_TRUE(near(turn, lamp->vrot)) << sum;
    }
}

TEST_F(Constraints, FormulasRollWhatFliesAlongACurve)
{
    __VN_Model *path = showCurve("way", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {-4, 0, 1}}),
               *rocket = show("rocket");
    constrain(rocket, VN_REL_TANGENT_CONSTRAINT, path);
    addFormula(rocket->name + std::string(".rotx = 10 * Fc"));
    // Both neighbouring frames and jumps are shown. The path is level, so a roll of 10 degrees per
    // frame tips the rocket's upper side to the cosine of that angle: frame 12 has 120 degrees and
    // gives -0.5.
    for (const int frame : {1, 2, 12, 13, 14, 30}) {
        VN_frameCurrent = frame;
        VN_sceneFrameUpdate(frame);
        EXPECT_NEAR(std::cos(frame * M_PI / 18), axis(rocket, 1).y, 1e-4) << frame;
    }
    // Back to the first frame, since the number is global.
    VN_frameCurrent = 1;
}

TEST_F(Constraints, ABodyOnAHeldFootRisesAndSinksEvenly)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *body = showBox("body", {1, 1, 1}),
               *stone = show("stone"), *hip = VN_chainCreate({0, 8, 0}, {});
    place(body, {0, 8, 0});
    VN_chainAddJoint(
        VN_chainAddJoint(hip, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4, VN_IKCNS_UP_VECTOR),
        VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 1}, /*length=*/4, VN_IKCNS_NONE);
    VN_modelCreateParent(VN_findGlData(list, body, VN_GRAF_MODEL), VN_findGlData(list, hip, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    place(stone, {0, 0.6f, 0}); // slightly below the surface of the floor
    constrain(named("eff2"), VN_REL_POSITION_CONSTRAINT, stone);
    animate(body, VN_FCV_MODEL_TRANSLATION_X, 3); // the knee has less and less room to bend
    constrain(body, VN_REL_BOUND_PLANE, floor);

    at(0); // a new chain has no pose yet
    // The start height decides from which pose the leg begins, so the smooth movement is checked
    // from several of them.
    for (const float begun : {8, 6, 5}) {
        at(0);
        place(body, {0, begun, 0});
        at(0);
        for (int i = 1; i <= 20; ++i) {
            const float former = body->gtrs.y;
            at(float(i) / 20);
            // The body moves in steps of a twentieth of a second. A leg that changes between two
            // solutions would show as a jump of its height.
            EXPECT_NEAR(former, body->gtrs.y, 0.1f) << i << " " << begun;
        }
    }
}

TEST_F(Constraints, ABodyOnAHeldSoleNeitherHopsNorFliesAway)
{
    __VN_Model *floor = showBox("floor", {6, 1, 6}), *body = showBox("body", {1, 1, 1}),
               *stone = show("stone"), *hip = VN_chainCreate({0, 6, 0}, {}),
               *sole = showBox("sole", {0.3f, 0.3f, 0.3f});
    // The knee is bent at first. The foot carries a sole of 0.3, which makes the sole and not the
    // foot the lowest part of the leg.
    __VN_Model *knee = VN_chainAddJoint(hip, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, -1.6f}, /*length=*/4,
                                        VN_IKCNS_UP_VECTOR),
               *foot = VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 0.5f}, /*length=*/4,
                                        VN_IKCNS_NONE);
    place(body, {0, 6, 0});
    place(sole, foot->gtrs);
    for (const auto &[father, son] : {std::pair{body, hip}, {foot, sole}})
        VN_modelCreateParent(VN_findGlData(list, father, VN_GRAF_MODEL),
                             VN_findGlData(list, son, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    takeModels();
    constrain(foot, VN_REL_POSITION_CONSTRAINT, stone);
    constrain(body, VN_REL_BOUND_PLANE, floor);

    // Returns the height at which the body settles for a given goal of the foot. The body is put
    // back to 6 each time, and the second evaluation lets the pose come to rest.
    const auto height = [&](float bodyX, VN_Vector goal) {
        place(stone, goal);
        place(body, {bodyX, 6, 0});
        at(0);
        at(0);
        return body->gtrs.y;
    };
    height(0, {0, 1.4f, 0}); // a new chain has no pose yet
    // The two goals differ by 0.02. The sole's lower side is at 1.1 or 1.12, close above the
    // floor, and so small a step may not lift the body noticeably.
    const float sunk = height(0, {0, 1.4f, 0}), raised = height(0, {0, 1.42f, 0});
    EXPECT_NEAR(sunk, raised, 0.1f);
    // The floor ends at x = 6, so the foot is still over it and the body isn't. The body must stay
    // near the height where it was placed.
    EXPECT_NEAR(6, height(9, {5.9f, 1.4f, 0}), 2) << "beside the floor";
}

TEST_F(Constraints, ABodyOnItsHeldHandRisesAndSinksEvenlyAndStaysNear)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *body = showBox("body", {1, 1, 1}),
               *hand = showBox("hand", {0.4f, 0.4f, 0.4f}), *stone = show("stone");
    VN_modelCreateParent(VN_findGlData(list, body, VN_GRAF_MODEL), VN_findGlData(list, hand, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    takeModels();
    place(body, {0, 6, 0});
    constrain(hand, VN_REL_POSITION_CONSTRAINT, stone);
    constrain(body, VN_REL_BOUND_PLANE, floor);

    std::optional<float> former;
    // Raises the stone, and the hand with it, from 0 to 8 in steps of 0.05.
    for (int i = 0; i <= 160; ++i) { // from below the floor to above the body
        place(stone, {3, 0.05f * float(i), 0});
        at(0);
        // In the first pass there is no former height, so the body is compared with itself. After
        // that, one step may change its height by 0.2 at most.
        EXPECT_NEAR(former.value_or(body->gtrs.y), body->gtrs.y, 0.2f) << i;
        EXPECT_NEAR(5, body->gtrs.y, 3.5f) << i;
        former = body->gtrs.y;
    }
    // In the end the hand is far above the floor. The body rests on its own lower side, at 1 + 1.
    EXPECT_NEAR(2, body->gtrs.y, 1e-3f) << "by itself";
}

TEST_F(Constraints, ABodyOnAPlaneMayFollowWhatFollowsItsOwnHand)
{
    // The torch is made either before or after the body, because the order of creation must not
    // decide the result of this circle: the torch follows the hand, the body turns like the torch,
    // and the hand moves with the body.
    for (const bool isTorchOlder : {false, true}) {
        SCOPED_TRACE(isTorchOlder);
        __VN_Model *older = isTorchOlder ? show("torch") : nullptr, *floor = showBox("floor", {50, 1, 50}),
                   *body = showBox("body", {3, 3, 3}), *hand = show("hand"),
                   *torch = older ? older : show("torch");
        std::erase(models, hand);
        VN_modelCreateParent(VN_findGlData(list, body, VN_GRAF_MODEL),
                             VN_findGlData(list, hand, VN_GRAF_MODEL), VN_KEEP_SELECTION);
        place(hand, {5, 2, 0});
        animate(torch, VN_FCV_MODEL_ROTATION_Y, 90);
        constrain(body, VN_REL_BOUND_PLANE, floor);
        constrain(torch, VN_REL_POSITION_CONSTRAINT, hand);
        constrain(body, VN_REL_ORIENTATION_CONSTRAINT, torch);

        for (const float time : {0.0f, 1.0f, 1.0f}) // each rotation depends on the one before
            at(time);
        EXPECT_TRUE(near({0, 4, 0}, body->gtrs));
        // A quarter turn about Y leads X to negative Z. The hand's place (5, 2, 0) in the body
        // becomes (0, 2, -5), and with the body at height 4 it is (0, 6, -5) in the world.
        EXPECT_TRUE(near({0, 0, -1}, axis(body, 0)));
        EXPECT_TRUE(near({0, 6, -5}, hand->gtrs));
        EXPECT_TRUE(near(hand->gtrs, torch->gtrs));
    }
}

TEST_F(Constraints, ABoxRollsOverItsEdges)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    place(box, {0, 2, 0});
    constrain(box, VN_REL_PIVOT_PLANE, floor);
    select(box);

    auto roll = [&] {
        ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
        constexpr int steps = 90;
        // A full turn in 90 steps. It is negative about Z, so the box rolls towards positive X.
        const VN_Vector step = {0, 0, float(-2 * M_PI / steps)};
        for (int i = 0; i < steps; ++i) {
            const VN_Vector angles = box->vrot + step;
            VN_modelSetRotation(box, &angles, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            // Gets the change of this step and not the whole angle, since the box is moved on from
            // its last pose.
            VN_sceneConstrUpdate(VN_CNSMODE_ROTATION, 0, &step);
        }
    };
    roll();
    // The box has sides of length 2. One turn puts all four down in succession, which makes 8.
    EXPECT_TRUE(near({8, 2, 0}, box->gtrs, 0.1f)) << "as far as its sides are long";

    __VN_DynaMatterInfo ice = {};
    box->phyProps = &ice;
    // Without friction the box turns on the spot. With 0.5 it gets half as far, thus 4.
    for (const float grip : {0.0f, 0.5f}) {
        const float before = box->gtrs.x;
        ice.mu_s = grip;
        roll();
        EXPECT_NEAR(before + 8 * grip, box->gtrs.x, 0.1f) << "it slides the rest of the way";
    }
    // The properties are a local variable, but the model lives on after the test, so the pointer
    // must not stay.
    box->phyProps = nullptr;
}

TEST_F(Constraints, APlaneCarriesABoxAlsoIfItsAngleIsTyped)
{
    __VN_Model *floor = showBox("floor", {50, 1, 50}), *box = showBox("box", {1, 1, 1});
    place(box, {0, 2, 0});
    constrain(box, VN_REL_BOUND_PLANE, floor);
    select(floor);
    Pointer pointer;
    // Turns the floor and then back again. What is shown directly after the entry must already be
    // what the next evaluation gives.
    for (const float angle : {0.5f, 0.0f}) {
        const VN_Vector typed = {0, 0, angle}, before = box->gtrs;
        VN_doRot(&pointer.view, VN_ONLY_Z, 0, &typed, '\0');
        const VN_Vector shown = box->gtrs;
        EXPECT_FALSE(near(before, shown)) << angle;
        at(0);
        EXPECT_TRUE(near(box->gtrs, shown)) << angle;
    }
}

// Makes a sheet whose last strip is held by a null.
__VN_Model *Constraints::showHeldSheet(int relation, __VN_Model *centre)
{
    __VN_Model *sheet = showMesh("sheet", {{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {1, 0, 1}, {2, 0, 0}, {2, 0, 1}},
                                 {{0, 1, 3, 2}, {2, 3, 5, 4}});
    // The null starts in the middle of the held edge, whose ends are vertex 4 at (2, 0, 0) and
    // vertex 5 at (2, 0, 1).
    place(centre, {2, 0, 0.5f});
    // data[0] holds the shape at rest and the definition the deformed one. The cluster is formed
    // on the shape at rest, which stays unchanged when the strip is lifted.
    auto *rest = static_cast<VN_Mesh *>(sheet->data[0]);
    rest->vertices[4].flags |= VN_VERTEX_TAGGED;
    rest->vertices[5].flags |= VN_VERTEX_TAGGED;
    // The cluster must have its members and be active before the constraint is set, as one without
    // a cluster is refused.
    kluster *strip = VN_klusterAddToList(sheet, strdup("strip"), /*makesElement=*/1);
    EXPECT_EQ(1, vn_klusterSetFromTagged(sheet, strip));
    VN_klusterActivate(sheet, strip, /*tag=*/0, /*saveHistory=*/0);
    constrain(sheet, relation, centre);
    return sheet;
}

// The lifted strip stands upright in the end.
TEST_F(Constraints, WhatAClusterLiftsIsShadedAsItStands)
{
    // Covers both kinds of cluster constraint and two ways to release them: by picking the centre,
    // or by naming the kind of relation.
    for (const auto &[relation, isPicked] : {std::pair(VN_REL_CLUSTER_CENTRE, true),
                                             {VN_REL_CLUSTER_CENTRE_MATRIX, false},
                                             {VN_REL_CLUSTER_CENTRE, false}}) {
        SCOPED_TRACE(relation);
        __VN_Model *centre = show("centre"), *sheet = showHeldSheet(relation, centre);
        place(centre, {1, 1, 0.5f});
        at(0);
        const auto *lifted = static_cast<VN_Mesh *>(sheet->definition);
        vn_meshNeedCornerNormals(lifted);
        // The null moves by (-1, 1, 0). As a mere centre it takes the vertex onto itself, at (1,
        // 1, 0.5). With the matrix the vertex keeps its distance and goes from (2, 0, 0) to (1, 1,
        // 0).
        EXPECT_TRUE(near({1, 1, relation == VN_REL_CLUSTER_CENTRE ? 0.5f : 0}, lifted->vertices[4].position));
        // The second strip now stands above x = 1, so its normals lie along X. The sign is
        // ignored, and the normal at a corner must agree with that of the polygon.
        for (const VN_Vector &normal : {lifted->polygons[1].normal, lifted->polygons[1].nodes[3].normal})
            EXPECT_NEAR(1, std::fabs(normal.x), 1e-3f);
        EXPECT_TRUE(near({2, 0, 0}, static_cast<VN_Mesh *>(sheet->data[0])->vertices[4].position));

        if (isPicked)
            vn_relaxConstraintTo(VN_findGlData(list, sheet, VN_GRAF_MODEL),
                                 VN_findGlData(list, centre, VN_GRAF_MODEL), /*wantedId=*/-1);
        else
            EXPECT_EQ(1, VN_edElementRelaxConstraint(sheet, VN_GRAF_MODEL, relation));
        EXPECT_EQ(std::string::npos, relations(vn_elementOf(sheet)).find(std::to_string(relation)));
        // Once the constraint is gone, the definition must be back in the shape at rest.
        EXPECT_TRUE(near({2, 0, 0}, static_cast<VN_Mesh *>(sheet->definition)->vertices[4].position));
    }
}

// With automatic evaluation off, nothing would lift the strip again.
TEST_F(Constraints, WhatAClusterLiftsStaysWhileOthersAreUndone)
{
    __VN_Model *centre = show("centre"), *sheet = showHeldSheet(VN_REL_CLUSTER_CENTRE, centre),
               *other = show("other");
    place(centre, {1, 1, 0.5f});
    at(0);
    inOneCommand([&] { constrain(other, VN_REL_POSITION_CONSTRAINT, centre); });
    // From here on, no evaluation repairs what undo or redo might do to the sheet. The switch is
    // global and is turned on again below.
    vn_enableEvaluation(0);
    for (const int redo : {0, 1}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        // The command added the relation, so after the undo it is missing and after the redo it is
        // there. The strip stays lifted in both cases.
        EXPECT_EQ(redo == 0, relations(vn_elementOf(other)).empty());
        EXPECT_TRUE(near({1, 1, 0.5f}, static_cast<VN_Mesh *>(sheet->definition)->vertices[4].position));
    }
    vn_enableEvaluation(1);
}

// The list of the scene's last evaluation still refers to the cluster.
TEST_F(Constraints, ADeletedClusterMovesNothingWhenACommandEnds)
{
    __VN_Model *centre = show("centre"), *sheet = showHeldSheet(VN_REL_CLUSTER_CENTRE, centre);
    place(centre, {1, 1, 0.5f});
    at(0);
    // Both are selected, so the update after placing concerns the centre as well as the sheet
    // whose cluster is then disposed of.
    for (__VN_Model *model : {centre, sheet})
        VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    VN_klusterDisposeAll(sheet);
    vn_updateAfterPlacing();
    EXPECT_TRUE(near({2, 0, 0}, static_cast<VN_Mesh *>(sheet->definition)->vertices[4].position));
}

// The car is older than the ground, so nothing but the constraint brings it behind the ground's new shape.
TEST_F(Constraints, ModelsStandOnThePresentShapeOfTheGround)
{
    __VN_Model *car = show("car"), *centre = show("centre"),
               *ground = showHeldSheet(VN_REL_CLUSTER_CENTRE_MATRIX, centre);
    place(car, {1.6f, 0.7f, 0.5f});
    constrain(car, VN_REL_NORMAL_CONSTRAINT, ground);
    animate(ground, VN_FCV_MODEL_TRANSLATION_Y, -1);
    // The value is used as the centre's height and as the time. At 0.5 the ground has sunk by 0.5
    // and the centre is 0.5 up, so the edge is lifted by 1 relative to the ground. The strip is 1
    // wide, which gives a slope of 1, twice the value.
    for (const float height : {0.5f, 0.0f, 1.0f}) {
        place(centre, {2, height, 0.5f});
        at(height);
        const VN_Vector up = axis(car, 1);
        EXPECT_NEAR(2 * height, std::fabs(up.x / up.y), 1e-3f);
    }
}

TEST_F(Constraints, TheGroundYieldsAtOnceToWhatStandsOnIt)
{
    // The ball holds the strip and also stands on the same sheet, so each of the two depends on
    // the other.
    __VN_Model *ball = show("ball"), *ground = showHeldSheet(VN_REL_CLUSTER_CENTRE, ball);
    constrain(ball, VN_REL_NORMAL_CONSTRAINT, ground);
    animate(ball, VN_FCV_MODEL_TRANSLATION_Y, -2);
    for (const float time : {0.0f, 1.0f, 0.5f}) {
        at(time);
        // The edge must be at the ball's present height, -2 per second. A strip that follows one
        // evaluation later would still have the height of the time before.
        EXPECT_NEAR(-2 * time, static_cast<VN_Mesh *>(ground->definition)->vertices[4].position.y, 1e-3f);
    }
}

// --- Symmetry

TEST_F(Constraints, ModelsMirrorEachOther)
{
    __VN_Model *left = show("left"), *right = show("right");
    vn_symmetrySetPair(left, right);
    const VN_Vector turn = {0.3f, 0.4f, 0.5f}, size = {1, 2, 3};
    VN_modelSetRotation(right, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetScaling(right, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    place(right, {3, 1, 2});
    at(0);
    EXPECT_TRUE(near({-3, 1, 2}, left->gtrs));
    // A mirror at the YZ plane turns X around. A rotation keeps its angle about X and reverses
    // those about Y and Z, while scaling has no sign to change.
    EXPECT_TRUE(near({0.3f, -0.4f, -0.5f}, left->vrot));
    EXPECT_TRUE(near(size, left->scal));

    // The user moves the other model.
    select(left);
    ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
    place(left, {7, 0, 0});
    // The constraint also works in the other direction: the right model now follows the left one.
    // Its rotation must not change by that.
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 0, nullptr);
    EXPECT_TRUE(near({-7, 0, 0}, right->gtrs));
    EXPECT_TRUE(near(turn, right->vrot));
    EXPECT_EQ(1, VN_symmetryRelax());
    EXPECT_EQ("", relations(vn_elementOf(left)));
}

TEST_F(Constraints, MirrorImagesStaySuch)
{
    const VN_Vector turn = {0.3f, 0.4f, 0.5f};
    // A rotation keeps the angle about the axis that is perpendicular to the mirror, which is Z
    // for the XY plane, and the other two change their signs.
    const struct {
        int plane;
        VN_Vector image;
    } cases[] = {{VN_MIRROR_XY, {-0.3f, -0.4f, 0.5f}},
                 {VN_MIRROR_XZ, {-0.3f, 0.4f, -0.5f}},
                 {VN_MIRROR_YZ, {0.3f, -0.4f, -0.5f}}};
    for (const auto &[plane, image] : cases) {
        SCOPED_TRACE(plane);
        __VN_Model *left = show("left"), *right = show("right");
        VN_modelSetRotation(left, &image, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_modelSetRotation(right, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // The plane of a new pair comes from the global defaults, so it is exchanged for the
        // moment of the call and put back afterwards.
        const int32_t before = std::exchange(vn_symmetryDefaults.plane, plane);
        vn_symmetrySetPair(left, right);
        vn_symmetryDefaults.plane = before;
        at(0);
        EXPECT_TRUE(near(image, left->vrot));
        const auto *data = dataOf<VN_RelSymmData>(left, VN_REL_SYMMETRY_CONSTRAINT);
        VN_Vector key;
        // Asks for the rotation that would be keyed for the left model. Keys and evaluation must
        // agree, or the pose would jump when a key is set.
        vn_symmetryVector(left, right, VN_CNSMODE_ROTATION, const_cast<VN_RelSymmData *>(data),
                          VN_MIRROR_LOCAL, &key);
        EXPECT_TRUE(near(image, key)) << "keys take the same";
    }
}

// The geometry of such images is mirrored along their own Z axis.
TEST_F(Constraints, MirroredCopiesStayMirrored)
{
    const VN_Vector first = {0.3f, 0.4f, 0.5f}, later = {-0.8f, 0.1f, 1.2f};
    for (const int plane : {VN_MIRROR_XY, VN_MIRROR_XZ, VN_MIRROR_YZ}) {
        SCOPED_TRACE(plane);
        // The vector perpendicular to the mirror: the comparison is 1 for the axis that the plane
        // lacks and 0 for the others.
        const VN_Vector normal = {float(plane == VN_MIRROR_YZ), float(plane == VN_MIRROR_XZ),
                                  float(plane == VN_MIRROR_XY)};
        __VN_Model *left = show("left"), *right = show("right");
        VN_modelSetRotation(right, &first, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_Vector image = {};
        // The copy is turned as a mirrored one before the pair is set, so that the pair starts
        // from this relation of the two models.
        vn_mirroredAngles(right->grot, normal, &image);
        VN_modelSetRotation(left, &image, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        const int32_t before = std::exchange(vn_symmetryDefaults.plane, plane);
        vn_symmetrySetPair(left, right);
        vn_symmetryDefaults.plane = before;
        for (const VN_Vector &turn : {first, later}) {
            VN_modelSetRotation(right, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            at(0);
            // Only X and Y are compared with their reflections v - 2 (v · n) n. A rotation can't
            // mirror all three axes, and the Z axis is the one that is reversed.
            for (const int along : {0, 1}) {
                const VN_Vector original = axis(right, along);
                EXPECT_TRUE(near(original - normal * (2 * dot(original, normal)), axis(left, along)));
            }
        }
    }
}

TEST_F(Constraints, TheSelectedModelMirrorsThePickedOne)
{
    __VN_Model *left = show("left"), *right = show("right");
    Pointer mouse;
    // Acts as if the user had clicked on the given item, and returns the relations that the left
    // model has afterwards.
    const auto pick = [&](void *data, VN_GrafType type) {
        Pointer::under = VN_findGlData(list, data, type);
        VN_symmetrySet(&mouse.event);
        return relations(vn_elementOf(left));
    };
    EXPECT_EQ("", pick(right, VN_GRAF_MODEL)); // nothing is selected
    select(left);
    // Picking nothing must not make a pair, either, although a model is selected now.
    EXPECT_EQ("", pick(nullptr, VN_GRAF_MODEL));
    EXPECT_NE("", pick(right, VN_GRAF_MODEL));
    place(right, {3, 1, 2});
    at(0);
    EXPECT_TRUE(near({-3, 1, 2}, left->gtrs));
}

// Whichever of the two was picked, both must move at the same time.
TEST_F(Constraints, ModelsMirrorTheOneThatIsAnimated)
{
    __VN_Model *ball = show("ball"), *image = show("image");
    animate(ball, VN_FCV_MODEL_TRANSLATION_X, 6);
    // The image must follow the animated ball, whichever of the two is named first, and also when
    // both are sons of the same group.
    for (const auto &[isPicked, isGrouped] : {std::pair(true, false), {false, false}, {false, true}}) {
        __VN_GrafNode *group = isGrouped ? VN_findGlData(list, show("group"), VN_GRAF_MODEL) : nullptr;
        // Without a group, the null pointer leaves both at the top level.
        for (__VN_Model *son : {image, ball}) // the image isn't keyed, though its brother is
            vn_modelJoinInPlace(group, VN_findGlData(list, son, VN_GRAF_MODEL));
        takeModels();
        isPicked ? vn_symmetrySetPair(image, ball) : vn_symmetrySetPair(ball, image);
        for (const float time : {0.5f, 1.0f, 0.5f}) {
            at(time);
            EXPECT_TRUE(near({-6 * time, 0, 0}, image->gtrs)) << isPicked << time;
        }
        // VN_symmetryRelax has no argument and releases the pair of the selected model, so that
        // the next pass can set its own.
        select(ball);
        EXPECT_EQ(1, VN_symmetryRelax());
    }
}

// Models that follow the mirrored one must not be late, either, whichever of the two was picked.
TEST_F(Constraints, FollowersOfAMirroredModelAreNotLate)
{
    // Created in the reverse order of their dependence: the shadow follows the image, and the
    // image follows the ball. Evaluated in the order of creation, the shadow would be one frame
    // late.
    __VN_Model *shadow = show("shadow"), *image = show("image"), *ball = show("ball");
    animate(ball, VN_FCV_MODEL_TRANSLATION_X, 6);
    constrain(shadow, VN_REL_POSITION_CONSTRAINT, image);
    vn_symmetrySetPair(ball, image);
    // Text of the relations as the user has made them, to be compared at the end. Evaluating in
    // the other direction must not rewrite what is stored.
    const std::string stored = relations(vn_elementOf(ball)) + "; " + relations(vn_elementOf(image));
    for (const float time : {0.5f, 1.0f}) {
        at(time);
        EXPECT_TRUE(near({-6 * time, 0, 0}, shadow->gtrs)) << time;
        // Moves the image alone to time 0, where the ball is at the origin. The next time must
        // bring it back to the right place.
        VN_modelUpdate(image, 0, nullptr); // as for motion blur
        EXPECT_TRUE(near({}, image->gtrs)) << time;
    }

    select(ball);
    ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
    place(ball, {7, 1, 0});
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 1, nullptr);
    EXPECT_TRUE(near({-7, 1, 0}, shadow->gtrs));

    // The leading model looks at one that depends on it.
    constrain(ball, VN_REL_DIRECTION_CONSTRAINT, shadow);
    // Ball, image and shadow now form a circle. Two evaluations at the same time must leave the
    // update list in order and the shadow at its mirrored place.
    at(0.5f);
    at(0.5f);
    EXPECT_EQ(0, dict->updList.dirty);
    EXPECT_TRUE(near({-3, 1, 0}, shadow->gtrs));
    vn_relaxConstraintTo(VN_findGlData(list, ball, VN_GRAF_MODEL), VN_findGlData(list, shadow, VN_GRAF_MODEL),
                         VN_REL_DIRECTION_CONSTRAINT);
    EXPECT_EQ(stored, relations(vn_elementOf(ball)) + "; " + relations(vn_elementOf(image)));
}

TEST_F(Constraints, PartsOfABodyMirrorEachOtherWhereverItStands)
{
    __VN_Model *body = newModel("body"), *left = newModel("left", body), *right = newModel("right", body);
    VN_graflistAddData(list, body, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const VN_Vector turn = {0.2f, 1.2f, -0.4f}, hand = {0.3f, 0.4f, 0.5f};
    VN_modelSetRotation(body, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    place(body, {50, 3, 2});
    // Makes the pair mirror relative to the father instead of the world. The body is turned and
    // moved, so a mirror in the world would give other local values. The default is put back after
    // the call.
    vn_symmetryDefaults.ref = 1;
    vn_symmetrySetPair(left, right);
    vn_symmetryDefaults.ref = 0;
    VN_modelSetRotation(right, &hand, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    place(right, {3, 1, 2});
    at(0);
    EXPECT_TRUE(near({-3, 1, 2}, left->trans));
    EXPECT_TRUE(near({0.3f, -0.4f, -0.5f}, left->vrot));

    // Keys use the same local values.
    VN_RelSymmData *data;
    // Yields the partner of the left model and also the settings of the pair, which the calls
    // below need.
    EXPECT_EQ(vn_elementOf(right), VN_symmetryGetElem(left, nullptr, &data, VN_ANY_SYMMETRY, VN_GET_PARTNER));
    VN_Vector key;
    vn_symmetryVector(left, right, VN_CNSMODE_TRANSLATION, data, VN_MIRROR_LOCAL, &key);
    EXPECT_TRUE(near({-3, 1, 2}, key));
    vn_symmetryVector(left, right, VN_CNSMODE_ROTATION, data, VN_MIRROR_LOCAL, &key);
    EXPECT_TRUE(near({0.3f, -0.4f, -0.5f}, key));
}

// A hand turns with its arm, so it can only be turned after the arm.
TEST_F(Constraints, HandsMirrorEachOtherWhateverWasShownBefore)
{
    __VN_Model *hands[2];
    // Two arms of two bones each, starting at x = -1 and x = 1. The left one is turned by half a
    // circle and has the opposite bends, so they are mirror images from the start.
    for (const int side : {0, 1}) {
        const float sign = side ? 1.0f : -1.0f;
        __VN_Model *root = VN_chainCreate({sign, 0, 0}, {0, 0, side ? 0 : float(M_PI)});
        hands[side] =
            VN_chainAddJoint(VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, sign / 2},
                                              /*length=*/4, VN_IKCNS_NONE),
                             VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, -sign}, /*length=*/4, VN_IKCNS_NONE);
    }
    vn_symmetrySetPair(hands[0], hands[1]);
    animate(hands[1], VN_FCV_MODEL_TRANSLATION_Y, 6);
    std::vector<VN_Vector> shown;
    // Shows the same time once after an earlier and once after a later frame. Both the hand's
    // position and its direction must be the same.
    for (const float before : {0.0f, 1.0f}) {
        at(before);
        at(0.5f);
        shown.push_back(axis(hands[0], 0));
        EXPECT_TRUE(near({-hands[1]->gtrs.x, hands[1]->gtrs.y, 0}, hands[0]->gtrs)) << before;
    }
    EXPECT_TRUE(near(shown[0], shown[1]));
}

// A constraint must read positions that are already up to date. So a frame must look the same, whatever frame was shown
// before.
TEST_F(Constraints, AreNeverLate)
{
    __VN_Model *ground = showBox("ground", {50, 1, 50}), *roof = showRoof();
    __VN_Model *street = showCurve("street", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {4, 0, 1}, {4, 2, 9}});
    // One row per kind of constraint. A reference that stays still needs a model that moves
    // itself, so these rows have isRoot and keys. With a formula, it sets X.
    const struct {
        const char *what;
        std::vector<int> relations;
        __VN_Model *reference = nullptr; // null: a son of a model that moves, turns and grows
        bool isRoot = false, hasFormula = false;
    } rows[] = {
        {"position", {VN_REL_POSITION_CONSTRAINT}},
        {"orientation", {VN_REL_ORIENTATION_CONSTRAINT}},
        {"scaling", {VN_REL_SCALING_CONSTRAINT}},
        {"direction", {VN_REL_DIRECTION_CONSTRAINT}},
        {"direction with an up vector", {VN_REL_DIRECTION_CONSTRAINT, VN_REL_UP_VECTOR_CONSTRAINT}},
        {"direction from where a formula places it", {VN_REL_DIRECTION_CONSTRAINT}, nullptr, true, true},
        {"direction from within a limit",
         {VN_REL_DIRECTION_CONSTRAINT, VN_REL_POSITION_LIMIT},
         nullptr,
         true},
        {"tangent", {VN_REL_TANGENT_CONSTRAINT}, street, true, true},
        {"normal", {VN_REL_NORMAL_CONSTRAINT}, roof, true, true},
        {"position limit", {VN_REL_POSITION_LIMIT}, nullptr, true},
        {"bound plane", {VN_REL_BOUND_PLANE}, ground, true, true},
        {"symmetry", {VN_REL_SYMMETRY_CONSTRAINT}}};
    for (const auto &[what, constraints, reference, isRoot, hasFormula] : rows) {
        SCOPED_TRACE(what);
        // Roots and sons move in separate branches: the leader is carried by one, the held model
        // by the other. A reading from the last frame on either side shows in the result.
        __VN_Model *carrier = newModel("carrier"), *leader = newModel("leader", carrier),
                   *father = newModel("father"), *model = newModel("held", isRoot ? nullptr : father);
        // Each held model gets a copy of the box, as the geometry belongs to it alone.
        VN_Mesh *box = VN_meshCopy(static_cast<VN_Mesh *>(ground->definition));
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, box);
        for (__VN_Model *root : {carrier, father, model})
            if (!root->father)
                VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        place(leader, {11, 2, 1});
        for (__VN_Model *moving : {carrier, father}) {
            // Different distances make the two branches move apart, turn in opposite directions
            // (50 and -35 degrees) and grow by different amounts.
            const float distance = moving == carrier ? 10 : -7;
            animate(moving, VN_FCV_MODEL_TRANSLATION_X, distance);
            animate(moving, VN_FCV_MODEL_ROTATION_Y, 5 * distance);
            for (const int size : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Y, VN_FCV_MODEL_SCALING_Z})
                animate(moving, size, 0.2f * std::fabs(distance));
        }
        // Keys for the axes of a root: 3 for X, 2 for Y and 1 for Z. If there is a formula, the
        // loop begins with Y, because the formula already sets X.
        for (int i = hasFormula; isRoot && i < 3; ++i)
            animate(model, VN_FCV_MODEL_TRANSLATION_X + i, float(3 - i));
        for (const int relation : constraints)
            if (relation == VN_REL_SYMMETRY_CONSTRAINT)
                vn_symmetrySetPair(model, leader);
            else
                ASSERT_EQ(1, constrain(model, relation, reference ? reference : leader));
        // The limit must be narrow, or the model might stay within it without being moved.
        if (relationOf(model, VN_REL_POSITION_LIMIT))
            dataOf<VN_RelPosLimData>(model, VN_REL_POSITION_LIMIT)->limitRadius = 2;
        if (hasFormula)
            addFormula(model->name + std::string(".etrnx = 0.4 * Fc"));

        const auto pose = [&](int frame) {
            VN_sceneFrameUpdate(frame);
            // Takes the 15 numbers before the last element of the global matrix, so position,
            // rotation and scaling are all compared.
            return std::vector<float>(&model->gmat[0][0], &model->gmat[3][3]);
        };
        const auto difference = [](const std::vector<float> &a, const std::vector<float> &b) {
            float most = 0;
            for (size_t i = 0; i < a.size(); ++i)
                most = std::max(most, std::fabs(a[i] - b[i]));
            return most;
        };
        const std::vector<float> first = pose(20);
        EXPECT_LT(difference(first, pose(20)), 1e-4f) << "evaluated twice";
        // Frame 10 must differ clearly from frame 20. Otherwise the model wouldn't move at all,
        // and the other comparisons would prove nothing.
        EXPECT_GT(difference(first, pose(10)), 0.01f);
        EXPECT_LT(difference(first, pose(20)), 1e-4f) << "from another frame";
        if (constraints[0] == VN_REL_DIRECTION_CONSTRAINT) {
            // Checks against the present position of the leader: the model's X axis must point
            // there in the same frame.
            const VN_Vector offset = leader->gtrs - model->gtrs;
            EXPECT_TRUE(near(offset * (1 / length(offset)), axis(model, 0)));
        }
    }
}

TEST_F(Constraints, KeysOfASplineMirrorEachOther)
{
    // Ten keys at the origin, paired with the curve itself. The mirroring is then one between the
    // keys of a single curve.
    __VN_Model *wave = showCurve("wave", VN_SPLINETYPE_LINEAR, std::vector<VN_Vector>(10));
    vn_symmetrySetPair(wave, wave);
    auto *data = dataOf<VN_RelSymmData>(wave, VN_REL_SYMMETRY_CONSTRAINT);
    auto *spline = static_cast<VN_Spline *>(wave->definition);
    spline->keys[1].flags |= VN_POINT_TAGGED;

    constexpr int tag = VN_POINT_TAGGED, odd1 = VN_POINT_MIRRORS_1 | VN_POINT_MIRRORS_ODD,
                  odd2 = VN_POINT_MIRRORS_2 | VN_POINT_MIRRORS_ODD;
    // The tagged key 1 is repeated every half length. With a half of 4, key 5 is one on and key 9
    // two on. Odd or even is counted from the start, so with a half of 8 and the start at -7, key
    // 9 is the second and thus even. The marks tell the plane: 0 for XY, 1 for XZ and 2 for YZ. A
    // count beyond the curve ends at its last key.
    const struct {
        const char *what;
        int plane, half, start, halves;
        std::vector<int> marks; // by key
    } cases[] = {
        {"one half on", VN_MIRROR_YZ, 4, 1, 1, {0, tag, 0, 0, 0, odd2, 0, 0, 0, 0}},
        {"two on", VN_MIRROR_XZ, 4, 1, 2, {0, tag, 0, 0, 0, odd1, 0, 0, 0, VN_POINT_MIRRORS_1}},
        {"longer than the curve", VN_MIRROR_XY, 8, -7, 99, {0, tag, 0, 0, 0, 0, 0, 0, 0, VN_POINT_MIRRORS_0}},
        {"direct", VN_MIRROR_YZ, 0, 0, 0, {0, tag, 0, 0, 0, 0, 0, 0, 0, 0}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        data->plane = c.plane;
        data->hcLen = c.half;
        data->fStrt = c.start;
        data->fDurn = c.halves;
        // Writes the marks anew from the present settings. The next row must find none of the
        // former ones.
        VN_symmetryCheckTagPropagation(wave);
        std::vector<int> marks;
        for (int i = 0; i < spline->nbKey; ++i)
            marks.push_back(spline->keys[i].flags & (VN_POINT_MIRRORS | VN_POINT_TAGGED));
        EXPECT_EQ(c.marks, marks);
    }

    data->plane = VN_MIRROR_XZ;
    data->hcLen = 4;
    data->fStrt = data->fDurn = 1;
    VN_symmetryCheckTagPropagation(wave);
    const VN_Vector offset = {1, 2, 3};
    // Passes the movement of the tagged key on to its images. Key 5 is the odd one, mirrored at
    // the XZ plane, so its Y is reversed. Key 1 itself isn't moved here.
    VN_symmetrySplinePropagate(wave, &offset);
    EXPECT_TRUE(near({1, -2, 3}, spline->keys[5].position));
    EXPECT_TRUE(near({}, spline->keys[1].position)); // in the caller's spline
}

// --- While the user moves something

TEST_F(Constraints, WhatDependsFollowsTheMouse)
{
    __VN_Model *hand = show("hand"), *ball = show("ball"), *dog = show("dog");
    constrain(ball, VN_REL_POSITION_CONSTRAINT, hand);
    animate(hand, VN_FCV_MODEL_TRANSLATION_X, 5);
    EXPECT_EQ(0, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0)); // nothing is selected
    select(hand);
    ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));

    // The curve must not move it back during the drag.
    place(hand, {40, 0, 0});
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 0, nullptr);
    EXPECT_TRUE(near({40, 0, 0}, hand->gtrs));
    EXPECT_TRUE(near({40, 0, 0}, ball->gtrs));

    // A constraint that is set meanwhile must work from the next step on.
    constrain(dog, VN_REL_POSITION_CONSTRAINT, ball);
    // The list isn't collected again for this step. The dog depends on the ball, which depends on
    // the hand, and must still be moved.
    place(hand, {41, 0, 0});
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 0, nullptr);
    EXPECT_TRUE(near({41, 0, 0}, dog->gtrs));

    // With interactive update off, the hand alone moves and the ball waits at 41. The switch is
    // global and is turned on again before the check.
    VN_glbManip.interactiveUpdate = 0;
    place(hand, {42, 0, 0});
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 0, nullptr);
    VN_glbManip.interactiveUpdate = 1;
    EXPECT_TRUE(near({41, 0, 0}, ball->gtrs));
}

TEST_F(Constraints, CamerasAndLightsFollowTheirPathThatIsMoved)
{
    __VN_Model *rails = show("rails"),
               *path = showCurve("path", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {10, 0, 0}}), *ball = show("ball");
    VN_modelCreateParent(VN_findGlData(list, rails, VN_GRAF_MODEL), VN_findGlData(list, path, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    std::erase(models, path); // freed with its father
    VN_Camera *camera = VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    light *lamp = VN_newLight(VN_LIGHT_POINT), *spot = VN_newLight(VN_LIGHT_SPOT);
    // The ball is a second model on which the camera depends, besides its path.
    VN_itemSetConstraint(camera, VN_GRAF_CAMERA, ball, VN_GRAF_MODEL, VN_REL_UP_VECTOR_CONSTRAINT);

    // Clears the selection of the whole list first, so that a former row leaves nothing selected.
    const auto selectOnly = [this](std::initializer_list<std::pair<void *, VN_GrafType>> items) {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = VN_SELECTED_NOT;
        for (const auto &[item, type] : items)
            VN_findGlData(list, item, type)->selected = VN_SELECTED_NODE;
    };
    // One step of a drag, evaluated at half a second, which is also the time at which the
    // positions are compared.
    const auto move = [](__VN_Model *model, VN_Vector to) {
        ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
        place(model, to);
        VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, 0.5f, nullptr);
    };
    const struct {
        const char *name;
        void *item;
        VN_GrafType type;
        VN_Vector *position;
        VN_GrafType otherEnd; // of its line of sight
    } cases[] = {{"camera", camera, VN_GRAF_CAMERA, &camera->position, VN_GRAF_CAMERA_INTEREST},
                 {"its interest", camera, VN_GRAF_CAMERA_INTEREST, &camera->interest, VN_GRAF_CAMERA},
                 {"point light", lamp, VN_GRAF_POINT, &lamp->position, VN_GRAF_ANY},
                 {"spot light", spot, VN_GRAF_SPOT, &spot->position, VN_GRAF_SPOT_INTEREST},
                 {"interest of the spot light", spot, VN_GRAF_SPOT_INTEREST, &spot->interest, VN_GRAF_SPOT}};
    for (const auto &[name, item, type, where, otherEnd] : cases) {
        SCOPED_TRACE(name);
        // Puts the item on the path from frame 0 to the frame at one second, so that at 0.5 it is
        // under way.
        ASSERT_TRUE(vn_itemFollowPath(item, type, path, 0, int(VN_frameRate), /*newTiming=*/true));
        at(0.5f);
        // First the path is raised by 3, and then the rails that carry it by another 3. The item
        // must be at 3 and then at 6.
        for (__VN_Model *moved : {path, rails}) {
            selectOnly({{moved, VN_GRAF_MODEL}});
            // A camera's or spot light's other end is selected along with the path. This must not
            // keep the tested end from following.
            if (moved == path && otherEnd != VN_GRAF_ANY)
                VN_findGlData(list, item, otherEnd)->selected = VN_SELECTED_NODE;
            move(moved, {0, 3, 0});
            const VN_Vector followed = *where;
            at(0.5f);
            EXPECT_TRUE(near(*where, followed)) << "another frame moves it";
            EXPECT_NEAR(moved == path ? 3 : 6, followed.y, 1e-3f);
        }

        // A position set by the user, away from the path. If the item is selected itself, a drag
        // of the path must leave it there.
        inOneCommand([where] { *where = {1, 1, 1}; });
        selectOnly({{path, VN_GRAF_MODEL}, {item, type}});
        move(path, {0, 0, 0});
        EXPECT_TRUE(near({1, 1, 1}, *where)) << "it is selected itself";
        // The camera also depends on the ball. Dragging the ball evaluates the camera, but its
        // path hasn't moved, so the position must not go back to it.
        selectOnly({{ball, VN_GRAF_MODEL}});
        move(ball, {0, 0, 9});
        EXPECT_TRUE(near({1, 1, 1}, *where)) << "its path stays";
        // The path was already put back above. With the rails at the origin too, the next row
        // starts from the same heights.
        move(rails, {0, 0, 0});
    }
}

// --- Files

TEST_F(Constraints, ALoadedSceneMovesAsTheSavedOneDid)
{
    __VN_Model *roof = showRoof(), *floor = showBox("floor", {50, 1, 50}), *leader = show("leader");
    __VN_Model *street = showCurve("street", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {4, 0, 1}, {4, 2, 4}});
    animate(leader, VN_FCV_MODEL_TRANSLATION_X, 4);
    animate(leader, VN_FCV_MODEL_ROTATION_Y, 170);
    place(leader, {0, 5, 1});

    constrain(leader, VN_REL_ROTATION_LIMIT);
    auto *turns = dataOf<VN_RelRotLimData>(leader, VN_REL_ROTATION_LIMIT);
    turns->maxActive[1] = 1;
    // The keys turn the leader by 170 degrees in a second. At 0.9 this is 153, cut to 90, so its X
    // axis points along negative Z.
    turns->maxLimit[1] = 90;
    vn_rotlimUpdateRadians(turns);
    for (const auto &[name, relation, reference] : {std::tuple{"cat", VN_REL_NORMAL_CONSTRAINT, roof},
                                                    {"car", VN_REL_TANGENT_CONSTRAINT, street},
                                                    {"near", VN_REL_POSITION_LIMIT, leader},
                                                    {"low", VN_REL_BOUND_PLANE, floor}}) {
        // The models follow the leader and also have a second constraint. The one on the plane is
        // a box, so that it has corners to rest on.
        __VN_Model *model = relation == VN_REL_BOUND_PLANE ? showBox(name, {1, 1, 1}) : show(name);
        constrain(model, VN_REL_POSITION_CONSTRAINT, leader);
        constrain(model, relation, reference);
        if (relation == VN_REL_POSITION_LIMIT)
            dataOf<VN_RelPosLimData>(model, relation)->limitRadius = 2;
    }
    vn_symmetrySetPair(show("image"), leader);

    auto poses = [&] {
        std::vector<VN_Vector> result;
        // The times aren't in order, so the poses can't depend on playing from the start. Position
        // and two axes are kept for each model.
        for (const float time : {0.9f, 0.1f, 0.5f})
            for (const char *name : {"leader", "cat", "car", "near", "low", "image"}) {
                at(time);
                const __VN_Model *model = nullptr;
                // Found by name each time, because after the load the models are new and pointers
                // from before are no longer valid.
                for (const __VN_Model *one : models)
                    if (std::string(one->name).starts_with(name))
                        model = one;
                result.insert(result.end(), {model->gtrs, axis(model, 0), axis(model, 1)});
            }
        return result;
    };
    const std::vector<VN_Vector> before = poses();
    // The second entry is the X axis of the leader at 0.9. It shows that the limit was at work
    // before the save.
    EXPECT_TRUE(near({0, 0, -1}, before[1])); // within its limit
    nameScene("street");
    ASSERT_EQ(1, save(db));
    clearScene();
    ASSERT_EQ(1, load(db, "street.1-0"));

    const std::vector<VN_Vector> after = poses();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_TRUE(near(before[i], after[i])) << i;
}

// The lattice deforms the sheet while the scene is still incomplete.
TEST_F(Constraints, WhatAClusterLiftsInALatticeStaysAfterALoad)
{
    __VN_Model *centre = show("centre"), *sheet = showHeldSheet(VN_REL_CLUSTER_CENTRE, centre);
    place(centre, {1, 1, 0.5f});
    // A single cell in each direction is enough, since what matters is that the lattice has the
    // sheet in it when the file is read.
    const int cells[] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    vn_modelPutIntoLattice(sheet, /*branch=*/false, vn_latticeAround(sheet, /*branch=*/false, cells, kinds));
    nameScene("sheet");
    ASSERT_EQ(1, save(db));
    clearScene();
    ASSERT_EQ(1, load(db, "sheet.1-0"));
    // Checked directly after the load, without an evaluation by the test that could lift the strip
    // once more.
    EXPECT_TRUE(near({1, 1, 0.5f}, static_cast<VN_Mesh *>(named("sheet")->definition)->vertices[4].position));
}
