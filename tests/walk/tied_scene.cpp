// A second scene for the walk, with objects that depend on others or are moved by bodies, effects and devices. Each
// kind of relation has objects of its own.

#include <string.h>

#include <fstream>
#include <stdexcept>

#include "core/anim/custom_value.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/channel/setup.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/curve_extraction.h"
#include "core/construction/extrusion.h"
#include "core/construction/four_sided.h"
#include "core/construction/live_trim.h"
#include "core/construction/revolution.h"
#include "core/construction/skinning.h"
#include "core/construction/surface_zip.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/wave.h"
#include "core/geometry/boolean.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/particle.h"
#include "core/model/edited_models.h"
#include "core/model/instance.h"
#include "core/model/named_selection.h"
#include "core/opensyst/custom_effect.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/manipulation.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "editor/deform/stretch_models.h"
#include "samples/bodies.h"
#include "sceneapi/element.h"
#include "tests/walk/scene.h"

namespace
{

// Unlike the function of the same name in scene.cpp, which returns a bare mesh, this one returns
// the model, already in the scene.
__VN_Model *box(const char *name, VN_Vector half, VN_Vector position)
{
    Faces faces;
    addBox(faces, {}, half);
    return show(newModel(name, VN_MODELTYPE_MESH, meshOfFaces(faces), position));
}

// Each cube is 0.8 wide, so cubes placed 1 apart keep a gap of 0.2.
__VN_Model *cube(const char *name, float x, float y)
{
    return box(name, {0.4f, 0.4f, 0.4f}, {x, y, 0});
}

__VN_Model *line(const char *name, const std::vector<VN_Vector> &points, VN_Vector position)
{
    return show(newModel(name, VN_MODELTYPE_SPLINE, splineThrough(points), position));
}

// ---- Bodies: one falls on the ground beside another, a chain hangs from a nail

void addBodies()
{
    // With x and y from 0 to 1, this covers 40 by 40 units around the origin. As z falls while y
    // grows, the cross product of the two directions points to +y, upwards.
    const auto plane = [](double x, double y) { return vector(40 * x - 20, 0, 20 - 40 * y); };
    __VN_Model *ground =
        show(newModel("ground", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, plane), vector(0, -8, 0)));
    // The ground lies at y = -8. The block's underside is at -6, so it has 2 units to fall; the
    // stone's is at -3, one unit above the top of the block at -4.
    __VN_Model *block = makeBody(box("block", {1, 1, 1}, {-8, -5, 0}));
    __VN_Model *stone = makeBody(box("stone", {1, 1, 1}, {-8, -2, 0}));
    letPushEachOther({{block, block, VN_OBSTACLE_BOX}, {stone, stone, VN_OBSTACLE_BOX}});
    for (__VN_Model *body : {block, stone})
        vn_dynaConstraintLink(body, VN_DYNCONS_OBSTACLE, ground, VN_OBSTACLE_PLANE);

    const std::vector<__VN_Model *> joints = newChain(vector(-4, -4, 0), 10, {1, 1});
    __VN_Model *part = newModel("part", VN_MODELTYPE_MESH, VN_meshCube({0.4f, 0.4f, 0.4f}, {}), {});
    attach(show(part), joints.back(), {});
    // The whole chain becomes one body through its root, after the part has been attached to its
    // last joint. The nail below holds that last joint, while the forces act on the root.
    __VN_Model *root = makeBody(VN_modelRoot(joints[0]));
    for (const int force : {VN_DYNCONS_GRAVITY, VN_DYNCONS_FORCE, VN_DYNCONS_WIND, VN_DYNCONS_FAN})
        vn_dynaConstraintLink(root, force, VN_dynaConstraintGet(force, /*select=*/0), VN_OBSTACLE_BOX);
    vn_dynaConstraintLink(joints.back(), VN_DYNCONS_NAIL, VN_dynaConstraintGet(VN_DYNCONS_NAIL, /*select=*/0),
                          VN_OBSTACLE_BOX);
    // Everything that is to have simulated movement must be a body with all its constraints by
    // now. The pebble is made a body only after this, so it has none.
    simulateFrom(3, {block, stone, root});
    simulate();

    makeBody(cube("pebble", -11, -4)); // not simulated yet

    // A skeleton that moves, and a model that can become its skin
    animate(VN_modelRoot(newChain(vector(-20, -4, 0), 10, {1, 1})[0]), VN_FCV_MODEL_TRANSLATION_X,
            VN_INTERP_LINEAR, {{1, -20}, {20, -18}});
    cube("stocking", -20, -5);

    // A skeleton whose models follow as a whole, and one with a skin
    for (const int role : {VN_ENV_RIGID, VN_ENV_GLOBAL}) {
        const float y = role == VN_ENV_RIGID ? -8.0f : -11.0f;
        __VN_Model *bones = VN_modelRoot(newChain(vector(-14, y, 0), 10, {1, 1})[0]);
        __VN_Model *cover = cube(role == VN_ENV_RIGID ? "armour" : "flesh", -13, y);
        VN_modelCreateParent(VN_findGlData(vn_currentGrafList(), cover, VN_GRAF_MODEL),
                             VN_findGlData(vn_currentGrafList(), bones, VN_GRAF_MODEL), VN_KEEP_SELECTION);
        vn_envelopeBind(cover, VN_EnvRole(role), bones, /*levels=*/100, VN_ASSMTHD_NEAREST);
    }
}

// ---- Constraints and limits

void addConstraints()
{
    // These three serve as targets for most of the constraints below, so they have to come first.
    __VN_Model *a = cube("a", -8, 3), *b = cube("b", -6, 3), *c = cube("c", -4, 3);
    const auto tie = [](__VN_Model *model, __VN_Model *to, int relation) {
        VN_itemSetConstraint(model, VN_GRAF_MODEL, to, VN_GRAF_MODEL, relation);
    };
    __VN_Model *looking = cube("looking", -8, 5);
    looking->pathParam[0] = 0.5f; // its own roll
    tie(looking, a, VN_REL_DIRECTION_CONSTRAINT);
    __VN_Model *flower = cube("flower", -8, 7);
    // The flower has rotation curves of its own and gets a direction constraint as well, which
    // makes it a case where keys and constraint meet on the same rotation.
    for (const auto &[type, most] :
         {std::pair(VN_FCV_MODEL_ROTATION_X, 40.0f), {VN_FCV_MODEL_ROTATION_Z, 90.0f}})
        animate(flower, type, VN_INTERP_LINEAR, {{1, 0}, {20, most}});
    tie(flower, a, VN_REL_DIRECTION_CONSTRAINT);
    tie(cube("following", -7, 5), b, VN_REL_POSITION_CONSTRAINT);
    tie(cube("sized", -10, 5), c, VN_REL_SCALING_CONSTRAINT);
    tie(cube("bound", -11, 5), a, VN_REL_BOUND_PLANE);
    tie(cube("pivoting", -12, 5), b, VN_REL_PIVOT_PLANE);
    const std::vector<VN_Vector> hill = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}};
    tie(cube("along", -13, 5), line("slope", hill, {-13, 3, 0}), VN_REL_TANGENT_CONSTRAINT);
    const auto dome = [](double round, double up) { return turned(round, 1 + up, 2 * up); };
    tie(cube("upright", -14, 5),
        show(newModel("dome", VN_MODELTYPE_PATCH, patchRound(6, 5, dome), {-16, 3, 0})),
        VN_REL_NORMAL_CONSTRAINT);
    // The constraint goes to the first joint of each chain. The two chains are made at different
    // heights, 5 and 2, so that they don't coincide.
    for (const int relation : {VN_REL_UP_VECTOR_CONSTRAINT, VN_REL_PREFERRED_AXIS})
        tie(newChain(vector(-18, relation == VN_REL_PREFERRED_AXIS ? 2 : 5, 0), 10, {1, 1})[0], a, relation);
    __VN_Model *between = cube("between", -6, 5), *spanned = cube("spanned", -5, 5);
    VN_edElmSetPntsConstr(between, a, b, nullptr, VN_REL_TWO_POINT_CONSTRAINT);
    VN_edElmSetPntsConstr(spanned, a, b, c, VN_REL_THREE_POINT_CONSTRAINT);

    __VN_Model *held = cube("clustered", -3, 5);
    int16_t on = 1;
    for (const int point : {1, 2, 5})
        VN_ctrlVertexGetSetTagged(held, point, /*get=*/0, &on);
    // The tagged points become the cluster, and the constraint to its centre and the cube that
    // follows it need that cluster. Hence the order: tag, make the cluster, constrain.
    vn_klusterSetFromTagged(held, VN_klusterAddToList(held, strdup("corner"), /*makesElement=*/1));
    VN_itemSetClusterConstraint(held, c, VN_REL_CLUSTER_CENTRE, nullptr);
    tie(cube("on_cluster", -3, 3), held, VN_REL_CLUSTER_CONSTRAINT);
    // The relation gets this block as its data, so it is allocated on the heap and not freed here.
    // The matrix starts as the identity, which adds no turn or offset.
    auto *turned = static_cast<VN_ClusCtrData *>(VN_malloc(sizeof(VN_ClusCtrData)));
    memcpy(turned->matrix, VN_identite, sizeof turned->matrix);
    __VN_Model *twin = cube("clustered2", -2, 7);
    for (const int point : {1, 2, 5})
        VN_ctrlVertexGetSetTagged(twin, point, /*get=*/0, &on);
    vn_klusterSetFromTagged(twin, VN_klusterAddToList(twin, strdup("edge"), /*makesElement=*/1));
    VN_itemSetClusterConstraint(twin, c, VN_REL_CLUSTER_CENTRE_MATRIX, turned);

    __VN_Model *bounded = cube("bounded", -1, 5), *turning = cube("turning", 0, 5);
    // A limit is a relation of the model with itself. Only the first axis is limited, to between
    // -3 and 3, and the model starts inside that range at x = -1.
    VN_RelPosLimData *limits = vn_poslimCreateData();
    limits->maxActive[0] = limits->minActive[0] = 1;
    limits->minLimit[0] = -3;
    limits->maxLimit[0] = 3;
    limits->isRefWorld = 1;
    VN_edElementSetConstraint(bounded, VN_GRAF_MODEL, bounded, VN_GRAF_MODEL, VN_REL_POSITION_LIMIT, limits);
    // Works on a copy, so that the shared defaults stay unchanged. The radians are derived from
    // the degrees and have to be updated after the limit is set: 30 degrees become about 0.524.
    VN_RelRotLimData turn = vn_rotlimDefaults;
    turn.maxActive[1] = 1;
    turn.maxLimit[1] = 30;
    vn_rotlimUpdateRadians(&turn);
    vn_rotlimApply(VN_findGlData(vn_currentGrafList(), turning, VN_GRAF_MODEL), &turn);

    __VN_Model *left = cube("left", 1, 5), *right = cube("right", 2.5f, 5);
    // Only the left one has keys. Any movement of its partner therefore comes from the symmetry.
    animate(left, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, {{1, 5}, {20, 7}});
    vn_symmetrySetPair(right, left);

    __VN_Model *jelly = cube("jelly", 4, 5);
    animate(jelly, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, {{1, 5}, {20, 9}});
    // The relation leads from the model to itself, so the same index is given twice. The keys
    // above, from 5 to 9, provide the movement that the stretching reacts to.
    const int index = vn_elementOf(jelly)->index;
    VN_elemdictAddCompleteRelation(vn_currentDict(), &VN_RD, index, index, VN_REL_QUICK_STRETCH, /*rule=*/1,
                                   /*position=*/0, VN_QuickStretchCreateData(nullptr), /*active=*/1);

    vn_addStretchControls(jelly);

    light *lamp = addLight("beam", VN_LIGHT_SPOT, {3, 6, 5}, {0.5f, 0.5f, 0.5f}, /*shadow=*/true);
    VN_itemSetConstraint(lamp, VN_GRAF_SPOT, a, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    __VN_Elem *elem = vn_elementOf(between);
    // Looks up the first relation of this kind, which was made above with the two points. The
    // constraint has to exist before its active range can be keyed.
    vn_relationActiveRangeSetKey(VN_elemdictGetRelation(vn_currentDict(), elem, VN_REL_TWO_POINT_CONSTRAINT,
                                                        chapters::models, /*n=*/0),
                                 elem, chapters::models, /*start=*/0.2f, /*end=*/0.4f, /*active=*/0);

    VN_itemSetConstraint(lamp, VN_GRAF_SPOT_INTEREST, b, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);

    // Positions that follow curves
    const std::vector<VN_Vector> points = {{0, 0, 0}, {0, 1, 0}, {0, 2, 0}, {0, 3, 0}};
    __VN_Model *track = line("way", points, {14, 0, 0});
    light *guided = addLight("guided", VN_LIGHT_SPOT, {3, 6, 5}, {0.5f, 0.5f, 0.5f}, /*shadow=*/true);
    VN_Camera *camera = VN_procData->camera;
    // The items are of different classes and pass through void*, so the type beside each one is
    // all that tells the function what it points to. The two must match. Light and camera appear
    // twice, once for each of their ends.
    for (const auto &[item, type] :
         std::vector<std::pair<void *, VN_GrafType>>{{guided, VN_GRAF_SPOT},
                                                     {guided, VN_GRAF_SPOT_INTEREST},
                                                     {camera, VN_GRAF_CAMERA},
                                                     {camera, VN_GRAF_CAMERA_INTEREST},
                                                     {cube("guided_cube", 13, 0), VN_GRAF_MODEL}})
        vn_itemSetPath(item, type, track);
    for (const VN_GrafType end : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST}) // constraints override the path
        VN_edElementSetConstraint(camera, end, a, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT, nullptr);
    VN_itemSetConstraint(camera, VN_GRAF_CAMERA, a, VN_GRAF_MODEL, VN_REL_UP_VECTOR_CONSTRAINT);
    vn_explicitPathConnect(cube("plotted", 12, 0), line("plot", points, {12, 0, 0}), /*firstFrame=*/1);

    light *only = addLight("only", VN_LIGHT_POINT, {3, 6, 5}, {0.5f, 0.5f, 0.5f}, /*shadow=*/true);
    VN_edModelSetLigSelection(only, a);
}

// ---- Surfaces that follow the models they were made from

void addSolids()
{
    // Other surfaces would lose an inversion at the next change.
    const auto invert = [](__VN_Model *model) {
        VN_graflistUnselectAll(vn_currentGrafList());
        VN_selectGrafnode(vn_currentGrafList(), VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL),
                          VN_ONLY_NODE);
        vn_inverseSelection();
    };

    const std::vector<VN_Vector> outline = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}};
    // Makes an empty model to be filled by a construction relation. The calls below set the source
    // curves on it.
    const auto made = [](const char *name) { return show(newModel(name, VN_MODELTYPE_NULL, nullptr, {})); };
    __VN_Model *extruded = made("extruded");
    VN_edModelSetExtrusion(extruded, line("profile", outline, {-2, 0, 0}), nullptr,
                           VN_extrusionDataAllocate());
    VN_edModelSetRevolution(made("revolved"), line("contour", outline, {2, 0, 0}), nullptr,
                            VN_revolutionDataAllocate());

    __VN_Model *sections[] = {line("rib1", outline, {6, 0, 0}), line("rib2", outline, {6, 0, 2})},
               *skin = nullptr;
    __VN_SkinningData *data = VN_skinningDataAllocate();
    // Has to equal the number of curves in sections, since the array is passed on as a bare
    // pointer without a length.
    data->NB_SPLINE = 2;
    if (!vn_createSkinFromSpline(sections, &skin, data))
        throw std::runtime_error("no skin");
    // The skin was created by the call above, without a chosen name, so it gets one here.
    VN_modelChangeName(skin, "skinned");
    show(skin);
    VN_edModelSetSkinning(skin, sections, data);

    VN_RelAnimBoolData *cut = VN_animBoolAllocate();
    cut->operation = VN_BOOLEAN_DIFFERENCE;
    // The whole box covers x from 9 to 11, the tool x from 9.7 to 11.7, and both are shifted
    // against each other in y and z too. They overlap in one corner, 1.3 by 1.4 by 1.5, so the
    // difference takes out a notch and not a hole.
    __VN_Model *result = vn_modelMakeBoolean(box("whole", {1, 1, 1}, {10, 0, 0}),
                                             box("tool", {1, 1, 1}, {10.7f, 0.6f, 0.5f}), cut);
    VN_edModelChangeName(result, "carved");

    __VN_Model *sides[4];
    for (int i = 0; i < 4; ++i)
        sides[i] = line(("side" + std::to_string(i)).c_str(),
                        {{i == 3 ? 0.f : i * 1.f, 0, 0}, {1, i * 0.3f, 0}, {2, i * 0.5f, 1}, {3, i * 1.f, 1}},
                        {-6, -10, 0});
    VN_edModelSetFourSided(made("sail"), sides, VN_fourSidedDataAllocate());

    const auto sheet = [](double round, double up) { return turned(round, 1 + up, 2 * up); };
    __VN_Model *support = show(newModel("support", VN_MODELTYPE_PATCH, patchRound(6, 5, sheet), {10, 4, 0}));
    __VN_Model *zipped = show(newModel("zipped", VN_MODELTYPE_PATCH, patchRound(6, 5, sheet), {10, 7, 0}));
    // While this is 1, the extraction and the zip leave relations to their sources, which this
    // scene is about. The former value returns once both are done.
    const int former = std::exchange(VN_glbManip.modellingRelation, 1);
    // The extruded model began without geometry. The update comes before the inversion so that
    // there is a finished surface to invert.
    VN_sceneUpdate(0);
    invert(extruded);
    __VN_ExtractData which = {};
    which.inUDir = 1;
    if (!vn_modelExtractCurve(support, which, false))
        throw std::runtime_error("no extracted curve");
    int point = 0;
    // Tries the same point number on both surfaces until a zip is accepted. If number 4 works,
    // point stays 4; if all from 0 to 29 are refused, it reaches 30, the bound stops further
    // calls, and the test below throws.
    while (point < 30 && !vn_zipSurfaces(support, zipped, {point, point, 0, 0, 0, /*ptUp=*/1, 0, 0}))
        ++point;
    if (point == 30)
        throw std::runtime_error("no zip");
    VN_glbManip.modellingRelation = former;

    // Source and result start as equal surfaces in the same place. The relation at the end cuts
    // the second one, while the first stays whole as its source.
    __VN_Model *source =
        show(newModel("uncut", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 5, sheet), {7, 4, 0}));
    __VN_Model *trimmed =
        show(newModel("trimmed", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 5, sheet), {7, 4, 0}));
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    // Order 2 means degree 1, so the edges between the four points are straight, and the closed
    // curve returns to its first point: a square with sides of 0.6.
    curve->dir.order = 2;
    curve->dir.closed = 1;
    curve->dir.noPoints = 4;
    curve->points = VN_nurbsPointsAllocate(4);
    const double corners[4][2] = {{-0.3, -0.3}, {0.3, -0.3}, {0.3, 0.3}, {-0.3, 0.3}};
    for (int i = 0; i < 4; ++i)
        curve->points[i] = {corners[i][0], corners[i][1], 0, 1, 0};
    // The knots depend on the order, the number of points and whether the curve is closed, so
    // those have to be set before.
    VN_knotsCrvReparametrization(curve);
    __VN_Model *cutter = show(newModel("cutter", VN_MODELTYPE_NURBS_CURVE, curve, {7, 5, 6}));
    __VN_TrimmingData *trim = VN_trimmingDataAllocate();
    trim->coordType = trimCoordGlobal;
    // The cutter lies at z = 6 and covers x from 6.7 to 7.3 and y from 4.7 to 5.3. Projected along
    // -z, it meets the surface around z = 0.
    trim->paraAxis = {0, 0, -1};
    trim->trimRegion = trimOpHole;
    vn_trimAddRelation(trimmed, source, cutter, trim);

    // The named selection is given no models and takes what is selected at the moment. The support
    // therefore has to be the only one; invert left another model selected.
    VN_graflistUnselectAll(vn_currentGrafList());
    VN_selectGrafnode(vn_currentGrafList(), VN_findGlData(vn_currentGrafList(), support, VN_GRAF_MODEL),
                      VN_ONLY_NODE);
    vn_nselectionSetContent(vn_nselectionCreate(strdup("chosen"), VN_NSEL_SELECTION), {true, false, false},
                            /*isNew=*/1);
}

// ---- Waves, effects, devices, particles

// An effect with all kinds of curves: keys at other times, other numbers of keys, straight lines, a colour
void addSignal(const std::string &folder)
{
    // The stream is a temporary, so the file is closed and complete at the end of this statement,
    // before the folder is scanned. The names under _SYMBOLS belong to the dialog items with those
    // numbers, and the keys below refer to them.
    std::ofstream(folder + "/signal.cus") << R"(Menu 21
Dialog
1, "Signal", 11, 1, 8, 0, 0, 320, 175
1, 2, "OK", 10, 10, 100, 30, 0
2, 2, "Cancel", 110, 10, 200, 30, 0
3, 2, "Set key", 10, 45, 85, 65, 0
4, 2, "Next", 90, 45, 145, 65, 0
5, 2, "Previous", 150, 45, 235, 65, 0
6, 2, "Delete", 240, 45, 310, 65, 0
7, 5, "1", 70, 75, 140, 95, 2, 0, MAX, 0
8, 0, "Frame", 10, 79, 65, 95, 0
9, 5, "30", 215, 110, 310, 130, 1, 0, 180, 0
10, 5, "2", 215, 140, 310, 160, 1, 0.1, MAX, 0
11, 13, "Lamp", 10, 105, 190, 165, 0, 0, 0, 1, 0, 1, 0.5, 0.25, 0
_SYMBOLS
angle 9
pause 10
lamp 11
_END
_EXCLUSIVE
_END
Icon mast EFFECT_ICON
Data values
)";
    {
        // The block limits the change of folder to the scan; at its end the former folders return.
        const TemporaryValue here(VN_cusModel.folders, folder.c_str());
        VN_cusScan(&VN_cusModel);
    }
    custom_effect_list_struct *effect = nullptr;
    if (vn_cusApply("Model", "signal", /*picked=*/nullptr, /*count=*/0, &effect) <= 0 || !effect)
        throw std::runtime_error("no signal");
    const auto key = [effect](const char *name, int component, VN_Interpolation interpolation,
                              std::initializer_list<std::pair<int, float>> keys) {
        custom_value_struct *value = effect->dialog.values.next;
        // The search has no end of its own, so the name must be one of the effect's values. The
        // first node of the list is only its head.
        while (strcmp(value->name, name) != 0)
            value = value->next;
        // A reference to the slot in the value, so that a curve allocated here is stored in the
        // effect itself. Later calls for the same component add to that curve.
        fcurve *&curve = value->fcv[component];
        if (!curve)
            curve = VN_fcurveAllocate(0, value);
        for (const auto &[frame, number] : keys)
            VN_fcurveAddKey(curve,
                            VN_fkeyFrameCreate(frame, number, /*slope=*/0, /*slopeFlags=*/0, interpolation));
    };
    key("angle", 0, VN_INTERP_LINEAR, {{1, 0}, {20, 45}});
    key("pause", 0, VN_INTERP_SPLINE, {{1, 2}, {7, 3}, {20, 1}});
    for (int component = 0; component < 4; ++component)
        key("lamp", component, VN_INTERP_SPLINE, {{1, 0.25f}, {20, 0.75f}});
}

void addEffects(const std::string &pictures)
{
    addSignal(pictures);
    // The radius stays 0.7 while the height goes from 0 to 2: a straight column. Its 6 rows give
    // the twist points at several heights to turn.
    const auto square = [](double round, double up) { return turned(round, 0.7, 2 * up); };
    __VN_Model *column =
        show(newModel("column", VN_MODELTYPE_MESH, meshOver(8, 6, /*round=*/true, square), {12, -4, 0}));
    const QLN_Elem picked = {VN_procData->dictIndex, chapters::models, vn_edModelIndex(column), -1, 0};
    custom_effect_list_struct *effect = nullptr;
    if (vn_cusApply("Model", "twist", &picked, /*count=*/1, &effect) <= 0 || !effect)
        throw std::runtime_error("no effect");

    const std::vector<VN_Vector> swell = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}};
    __VN_Model *track = line("swell", swell, {0, 7, 0}),
               *boats[] = {cube("raft", 8, -4), cube("buoy", 9, -4)};
    // Both waves take their profile from the same track. The first gets keys for its values, the
    // second follows a path, which is the one thing that keyAll leaves out.
    for (const int branch : {0, 1}) {
        wave_list_struct *wave = addWave(track, boats[branch], branch);
        if (branch)
            vn_itemSetPath(wave, VN_GRAF_WAVE, line("current", swell, {8, -7, 0}));
        else
            keyAll(wave);
    }

    cube("steered", 6, -4);
    VN_chnInitialisation();
    // The formula below reads mouse.x, so a driver of that name has to be there before it is
    // parsed. The cube it moves is made first for the same reason.
    if (vn_vantChn->drivers.empty()) {
        _vn_ChnDrv mouse;
        mouse.name = "mouse";
        vn_chnDescribe(&mouse);
        vn_chnAddDriver(*vn_vantChn, mouse);
    }
    channel_item_strct connection;
    connection.formula = vn_ChnFormula(vn_chnParse("steered.etrnx = CHN mouse.x"));
    // The formula is tested before the connection is moved away; afterwards the local object must
    // not be used any more.
    if (!connection.formula.get() || !vn_chnAddConnection(*vn_vantChn, std::move(connection)))
        throw std::runtime_error("no connection");
    vn_chnValidate(*vn_vantChn);

    // A copy of the current settings, so that these choices don't stay behind in the global ones.
    // Stop = 12 lies within the 20 frames of the scene.
    VN_ParticleStatus setup = vn_particleStatus;
    setup.Name = const_cast<char *>("sparks");
    setup.SourceModel = cube("nozzle", 3, -4);
    setup.DestModel = cube("pool", 4, -6);
    setup.ParticleModel = cube("drop", 5, -4);
    setup.Number = 3;
    setup.Stop = 12;
    if (!vn_particleCreateAnimation(&setup, /*repetition=*/1))
        throw std::runtime_error("no particles");
}

// An instance of a model with internal movement, and models that share its animated picture
void addShared()
{
    // Relies on the steps before it: "clustered" and "following" come from addConstraints, and
    // findModel returns null for a name that isn't there.
    __VN_Model *puppet = findModel("puppet");
    __VN_Model *copy = VN_modelAllocate("copy_of_puppet");
    copy->role = VN_ALGO_INSTANCE;
    show(copy);
    VN_instSetRelation(copy, puppet);
    const VN_Vector size = {1, 1, 1}, turn = {}, position = {13, 6, 0};
    // Places the instance only after it has been tied to its source, so the position set here is
    // the one that remains.
    VN_modelSetState(copy, &size, &turn, &position);
    for (const char *name : {"boxed", "clustered", "following"})
        VN_materialAssociate(findModel(name), puppet->mtrl[0]);
}

} // namespace

void makeTiedScene(const std::string &pictures)
{
    // As in makeWalkedScene, names have to stay exactly as given, because addShared looks models
    // up by them. Here the flag returns only after the last object.
    const int formerUnique = std::exchange(VN_uniqueNameFlag, 0);
    setFrames(20);
    addBodies();
    addConstraints();
    addSolids();
    addEffects(pictures);
    addAnimatedObjects(pictures);
    addShared();
    box("target", {1.5f, 1.5f, 0.5f}, {0, 0, 3}); // where the walk clicks
    VN_uniqueNameFlag = formerUnique;
}
