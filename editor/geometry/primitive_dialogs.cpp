// Commands that ask for the measures of a simple shape and add it to the scene.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>

#include "core/dialog/dialog.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/model/edited_models.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/arc.h"
#include "dialogs/circle.h"
#include "dialogs/cone.h"
#include "dialogs/cube.h"
#include "dialogs/cylinder.h"
#include "dialogs/dodecahedron.h"
#include "dialogs/grid.h"
#include "dialogs/icosahedron.h"
#include "dialogs/octahedron.h"
#include "dialogs/sphere.h"
#include "dialogs/spiral.h"
#include "dialogs/square.h"
#include "dialogs/tetrahedron.h"
#include "dialogs/torus.h"
#include "editor/geometry/primitive_dialogs.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"

namespace
{
// A kind of geometry, with its button (0: none) and its choices of types or degrees
struct Kind {
    // With 0, show leaves the button alone and the kind is picked only through one of its choices,
    // as for the plain splines of curveKinds.
    int button;
    // One choice for each direction, U then V. A curve uses only the first; an empty one has a
    // count of 0, so that loops over its buttons do nothing.
    vn_Choice choices[2];

    // With isOn false, the buttons of both choices go off as well, so that only the current kind
    // has a lit type or degree. The chosen indexes are kept.
    void show(__VN_Dialog *dialog, bool isOn) const
    {
        if (button)
            VN_setStateItem(dialog, button, isOn);
        for (const vn_Choice &choice : choices)
            for (int i = 0; i < choice.count; ++i)
                VN_setStateItem(dialog, choice.first + i, isOn && i == choice.chosen);
    }
};

// The choices of a command, which are kept for the next time
struct Kinds {
    // Indexed by CurveKind or SurfaceKind, so the order here must be that of the enumerators.
    Kind all[3];
    // Starts at the plain spline or the mesh, which have index 0.
    int current = 0;

    void show(__VN_Dialog *dialog) const
    {
        for (const Kind &kind : all)
            kind.show(dialog, &kind == &all[current]);
    }

    // Static, since ask hands it over as a plain function pointer; the Kinds object comes back as
    // data. It finds the kind that owns the clicked item, changes its choice if the item belongs
    // to one, and makes the kind current.
    static void click(__VN_Dialog *dialog, int item, void *data)
    {
        auto *kinds = static_cast<Kinds *>(data);
        for (int k = 0; k < int(std::size(kinds->all)); ++k) {
            Kind &kind = kinds->all[k];
            vn_Choice *clicked = nullptr;
            for (vn_Choice &choice : kind.choices)
                if (item >= choice.first && item < choice.first + choice.count)
                    clicked = &choice;
            // A click on a kind's own button passes with clicked still null: the kind becomes
            // current and keeps the choices it had.
            if (!clicked && item != kind.button)
                continue;
            if (clicked) {
                // The index within the group: if the buttons of a choice begin at 40, item 42
                // gives 2.
                clicked->chosen = item - clicked->first;
                // If a click also changes the kind, its choice is used for both directions.
                if (k != kinds->current)
                    for (vn_Choice &choice : kind.choices)
                        choice.chosen = clicked->chosen;
            }
            // Must follow the comparison with k above, which needs the kind that was current
            // before the click.
            kinds->current = k;
        }
        kinds->show(dialog);
    }

    int chosen(int direction = 0) const { return all[current].choices[direction].chosen; }
    // The buttons stand for degrees 1, 2 and 3, and the order of a NURBS is its degree plus 1:
    // index 0 gives 2, index 2 gives 4. Only meaningful while a NURBS kind is current.
    int order(int direction = 0) const { return chosen(direction) + 2; }
    // Turns the index of the lit button into a spline type. The number of buttons tells which
    // table fits: index 1 is Bezier in a group of four, but cardinal in a group of three. Only for
    // kinds whose choices are types, not degrees.
    VN_SplineType type(int direction = 0) const
    {
        // Both tables must keep the order of the buttons in the dialogs.
        static constexpr VN_SplineType three[] = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL,
                                                  VN_SPLINETYPE_BSPLINE};
        static constexpr VN_SplineType four[] = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER,
                                                 VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_BSPLINE};
        return (all[current].choices[direction].count == 4 ? four : three)[chosen(direction)];
    }
};
// Indexes into the Kinds made by curveKinds; its initializer must keep this order.
enum CurveKind { IS_SPLINE, IS_NURBS_CURVE };
// The same for surfaceKinds.
enum SurfaceKind { IS_MESH, IS_PATCH, IS_NURBS_SURFACE };

// Takes the first button of the types, the NURBS button and the first button of the degrees. The
// splines have no button of their own: a click on a type selects them. The third kind stays empty,
// as Kinds has room for three.
constexpr Kinds curveKinds(int types, int nurbs, int degrees)
{
    return {{{0, {{types, 3}, {}}}, {nurbs, {{degrees, 3}, {}}}, {}}};
}

// The first button for each direction
struct Directions {
    // Item numbers in the dialog, not indexes.
    int u, v;
};
constexpr Kinds surfaceKinds(int mesh, int patch, Directions types, int nurbs, Directions degrees)
{
    // Relies on the V types following the U types without a gap: first buttons 10 and 14 give 4
    // types in each direction. An item placed between them would be counted as a type.
    const int nbTypes = types.v - types.u;
    return {{{mesh, {}},
             {patch, {{types.u, nbTypes}, {types.v, nbTypes}}},
             {nurbs, {{degrees.u, 3}, {degrees.v, 3}}}}};
}

// Shows a dialog. Returns it when closed, so that its fields can be read; null: cancelled.
__VN_Dialog *ask(int dialogNumber, Kinds *kinds = nullptr)
{
    __VN_Dialog *dialog = VN_dialogOpen(dialogNumber);
    if (dialog && kinds)
        kinds->show(dialog);
    // The OK and Cancel numbers of the sphere serve for whichever dialog is asked, so a dialog
    // used here must give its two buttons the same numbers. Without kinds there is no click
    // function.
    return vn_askDialog(dialog, dialogs::sphere::OK, dialogs::sphere::CANCEL, kinds ? Kinds::click : nullptr,
                        kinds)
               ? dialog
               : nullptr;
}

int stepsOf(__VN_Dialog *dialog, int item) // files store 16 bits
{
    // The lower bound is -32767 and not -32768, so that the abs many callers apply still fits in
    // 16 bits: -40000 becomes -32767, then 32767.
    return std::clamp(VN_getTexedLong(dialog, item), -INT16_MAX, INT16_MAX);
}

// Reads an angle in degrees: 90 gives about 1.5708.
float radiansOf(__VN_Dialog *dialog, int item)
{
    return float(double(VN_getTexedFloat(dialog, item)) * 0.0174532925);
}

// Always returns false, so that a check can end in "|| refuse(...)" and both tell the user and
// fail. The numbers must match the format in text.
template <class... Numbers>
bool refuse(const char *text, Numbers... numbers)
{
    vn_printMessage(VN_SEVERITY_ERROR, text, numbers...);
    VN_mdlStatusMessages();
    return false;
}

// These return false if a measure is too small, and tell the user.

bool isValidRadius(float radius)
{
    // Zero and negative values fail, and so does a NaN, as a comparison with it is false.
    return double(radius) >= 0.000001 || refuse("Radius must be greater than zero.");
}

bool isValidSize(float size)
{
    return double(size) >= 0.000001 || refuse("Size must be greater than zero.");
}

// The steps are compared with their sign. The curve commands pass them as typed, so -8 is refused
// there, while the surfaces and round solids take abs first and accept it as 8.
bool isEnough(int steps, int least)
{
    return steps >= least || refuse("Step value must be at least %d.", least);
}

bool areEnough(int u, int v, int leastU, int leastV)
{
    // One message names both minimums, whichever of the two was missed.
    return (u >= leastU && v >= leastV) ||
           refuse("The steps in U and V must be at least %d and %d", leastU, leastV);
}

// Adds a model to the scene. Does nothing if its geometry couldn't be made.
void add(const char *name, VN_ModelType type, void *geometry)
{
    // A null is allocated without geometry, so its pointer is ignored. For other types the
    // geometry must really be of the given type, as the void pointer hides a mismatch from the
    // compiler.
    __VN_Model *model = type == VN_MODELTYPE_NULL ? VN_modelAllocate(name)
                        : geometry                ? VN_modelGetNode(geometry, type, name)
                                                  : nullptr;
    if (!model)
        return;
    vn_addNewModel(model);
    vn_checkScene();
}

// For makers whose missing result means too many polygons: the user is warned, and add then does
// nothing with the null pointer.
void addMesh(const char *name, VN_Mesh *mesh)
{
    if (!mesh)
        VN_maxNbPolWarning();
    add(name, VN_MODELTYPE_MESH, mesh);
}

// Asks for a size and hands it to make only if it is large enough. Unlike addMesh, it gives no
// warning if make returns null.
void addSolid(int dialogNumber, const char *name, VN_Mesh *(*make)(float size))
{
    using enum dialogs::tetrahedron::Item; // all these dialogs have the same items
    __VN_Dialog *dialog = ask(dialogNumber);
    // The 0 of a cancelled dialog is never judged, since dialog is tested before the size;
    // otherwise Cancel would bring up an error.
    const float size = dialog ? VN_getTexedFloat(dialog, SIZE) : 0;
    if (dialog && isValidSize(size))
        add(name, VN_MODELTYPE_MESH, make(size));
}

using RoundMaker = VN_Mesh *(*)(float height, float radius, int longitude, int base, int latitude);

// Shared by the cylinder and the cone, which differ in their dialog, name and maker. The order of
// the arguments of make is height, radius, longitude, base, latitude; the last three are all int,
// so a swap would compile.
void addRound(int dialogNumber, const char *name, RoundMaker make)
{
    using enum dialogs::cylinder::Item; // the dialog of the cone has the same items
    __VN_Dialog *dialog = ask(dialogNumber);
    if (!dialog)
        return;

    const float radius = VN_getTexedFloat(dialog, RADIUS);
    // A negative count is taken as positive, so -12 gives 12; 0 stays 0 and is refused below.
    const int longitude = abs(stepsOf(dialog, LONGITUDE)), latitude = abs(stepsOf(dialog, LATITUDE)),
              base = abs(stepsOf(dialog, BASE));
    if (!isValidRadius(radius))
        return;
    // An else chain, so that only the first count that is too small is reported. The height isn't
    // checked and reaches make as typed.
    if (longitude < 3)
        refuse("Step value for longitude must be at least 3.");
    else if (latitude < 1)
        refuse("Step value for latitude must be at least 1.");
    else if (base < 1)
        refuse("Base value for latitude must be at least 1.");
    else
        addMesh(name, make(VN_getTexedFloat(dialog, HEIGHT), radius, longitude, base, latitude));
}
} // namespace

// ---- Curves

void VN_dialogGetCircle()
{
    using enum dialogs::circle::Item;
    // Static, so the kind, type and degree of the last visit are lit again next time. The same
    // holds for the other commands that have kinds.
    static Kinds kinds = curveKinds(TYPES, NURBS, DEGREES);
    __VN_Dialog *dialog = ask(DIALOG, &kinds);
    if (!dialog)
        return;

    const float radius = VN_getTexedFloat(dialog, RADIUS);
    const int steps = stepsOf(dialog, STEPS);
    const bool isNurbs = kinds.current == IS_NURBS_CURVE;
    // The closed curve needs at least as many steps as its order: 4 for the third degree button, 2
    // for the first. The || stops at the first failure, so the user gets one message.
    if (!isValidRadius(radius) || !isEnough(steps, isNurbs ? kinds.order() : 3))
        return;
    if (isNurbs)
        add("circle", VN_MODELTYPE_NURBS_CURVE, VN_nurbsCircle(radius, kinds.order(), steps));
    else
        add("circle", VN_MODELTYPE_SPLINE, VN_splineCircle(kinds.type(), radius, steps));
}

void VN_dialogGetArc()
{
    using enum dialogs::arc::Item;
    static Kinds kinds = curveKinds(TYPES, NURBS, DEGREES);
    __VN_Dialog *dialog = ask(DIALOG, &kinds);
    if (!dialog)
        return;

    // The angles aren't checked or sorted, so the makers get a start beyond the end as it was
    // typed.
    const float radius = VN_getTexedFloat(dialog, RADIUS), start = radiansOf(dialog, START),
                end = radiansOf(dialog, END);
    const int steps = stepsOf(dialog, STEPS);
    const bool isNurbs = kinds.current == IS_NURBS_CURVE;
    // One step fewer than for the circle, as an arc is open: order 4 needs 3 steps here. A plain
    // spline needs only 1.
    if (!isEnough(steps, isNurbs ? kinds.order() - 1 : 1) || !isValidRadius(radius))
        return;
    if (isNurbs)
        add("arc", VN_MODELTYPE_NURBS_CURVE, VN_nurbsArc(radius, start, end, kinds.order(), steps));
    else
        add("arc", VN_MODELTYPE_SPLINE, VN_splineArc(kinds.type(), radius, start, end, steps));
}

void VN_dialogGetSpiral()
{
    using enum dialogs::spiral::Item;
    static Kinds kinds = curveKinds(TYPES, NURBS, DEGREES);
    __VN_Dialog *dialog = ask(DIALOG, &kinds);
    if (!dialog)
        return;

    const float from = VN_getTexedFloat(dialog, START_RADIUS), to = VN_getTexedFloat(dialog, END_RADIUS);
    const float start = radiansOf(dialog, START), end = radiansOf(dialog, END);
    const float height = VN_getTexedFloat(dialog, HEIGHT);
    const int steps = stepsOf(dialog, STEPS);
    const bool isNurbs = kinds.current == IS_NURBS_CURVE;
    // Testing the smaller radius covers both: radii 5 and 0 are refused, as min gives 0. The
    // height may have any value.
    if (!isEnough(steps, isNurbs ? kinds.order() - 1 : 1) || !isValidRadius(std::min(from, to)))
        return;
    if (isNurbs)
        add("spiral", VN_MODELTYPE_NURBS_CURVE,
            VN_nurbsSpiral(from, to, start, end, height, kinds.order(), steps));
    else
        add("spiral", VN_MODELTYPE_SPLINE,
            VN_splineSpiral(kinds.type(), from, to, start, end, height, steps));
}

void VN_dialogGetSquare()
{
    using enum dialogs::square::Item;
    // The test of dialog comes first, because after Cancel there are no fields to read.
    if (__VN_Dialog *dialog = ask(DIALOG); dialog && isValidSize(VN_getTexedFloat(dialog, SIZE)))
        add("square", VN_MODELTYPE_SPLINE, VN_splineSquare(VN_getTexedFloat(dialog, SIZE)));
}

// ---- Solids

void VN_dialogGetCube()
{
    using enum dialogs::cube::Item;
    if (__VN_Dialog *dialog = ask(DIALOG); dialog && isValidSize(VN_getTexedFloat(dialog, SIZE))) {
        // The cube is centred on the origin with the typed size as its edge: size 2 gives corners
        // at 1 and -1.
        const float half = VN_getTexedFloat(dialog, SIZE) / 2;
        add("cube", VN_MODELTYPE_MESH, VN_meshCube({half, half, half}, {-half, -half, -half}));
    }
}

void VN_dialogGetCylinder()
{
    // VN_meshCylinder must have exactly the signature of RoundMaker; the checks and the cancelling
    // are done in addRound.
    addRound(dialogs::cylinder::DIALOG, "cyl", VN_meshCylinder);
}

void VN_dialogGetCone()
{
    addRound(dialogs::cone::DIALOG, "cone", VN_meshCone);
}

void VN_dialogGetTetrahedron()
{
    // The maker is called only after addSolid has accepted the size.
    addSolid(dialogs::tetrahedron::DIALOG, "tetra", VN_meshTetrahedron);
}

void VN_dialogGetOctahedron()
{
    addSolid(dialogs::octahedron::DIALOG, "octa", VN_meshOctahedron);
}

void VN_dialogGetIcosahedron()
{
    addSolid(dialogs::icosahedron::DIALOG, "icosa", VN_meshIcosahedron);
}

void VN_dialogGetDodecahedron()
{
    addSolid(dialogs::dodecahedron::DIALOG, "dodeca", VN_meshDodecahedron);
}

// ---- Surfaces

void VN_dialogGetSphere()
{
    using enum dialogs::sphere::Item;
    static Kinds kinds = surfaceKinds(MESH, PATCH, {U_TYPES, V_TYPES}, NURBS, {U_DEGREES, V_DEGREES});
    __VN_Dialog *dialog = ask(DIALOG, &kinds);
    if (!dialog)
        return;

    const float radius = VN_getTexedFloat(dialog, RADIUS);
    // As in addRound, the sign is dropped before the counts are checked.
    const int u = abs(stepsOf(dialog, U_STEPS)), v = abs(stepsOf(dialog, V_STEPS));
    const bool isNurbs = kinds.current == IS_NURBS_SURFACE;
    // The minimums differ by direction: 3 in U and 2 in V for a mesh or patch. For NURBS each
    // follows its own order, so order 4 in U and 3 in V need 3 and 2 steps.
    if (!areEnough(u, v, isNurbs ? kinds.order(0) - 1 : 3, isNurbs ? kinds.order(1) - 1 : 2) ||
        !isValidRadius(radius))
        return;
    // The steps are passed V first, but the orders and types U first. All the steps are plain
    // ints, so the compiler wouldn't notice if they were exchanged.
    if (isNurbs)
        add("sphere", VN_MODELTYPE_NURBS_SURFACE,
            VN_nurbsSphere(radius, v, u, kinds.order(0), kinds.order(1)));
    else if (kinds.current == IS_PATCH)
        add("sphere", VN_MODELTYPE_PATCH, VN_patchSphere(radius, v, u, kinds.type(0), kinds.type(1)));
    else
        addMesh("sphere", VN_meshSphere(radius, v, u));
}

void VN_dialogGetTorus()
{
    using enum dialogs::torus::Item;
    static Kinds kinds = surfaceKinds(MESH, PATCH, {U_TYPES, V_TYPES}, NURBS, {U_DEGREES, V_DEGREES});
    __VN_Dialog *dialog = ask(DIALOG, &kinds);
    if (!dialog)
        return;

    const float section = VN_getTexedFloat(dialog, SECTION), ring = VN_getTexedFloat(dialog, RING);
    const int u = abs(stepsOf(dialog, U_STEPS)), v = abs(stepsOf(dialog, V_STEPS));
    const bool isNurbs = kinds.current == IS_NURBS_SURFACE;
    // A torus closes in both directions, so NURBS need the full order in each, one more than the
    // sphere asks: 4 steps for order 4. The smaller radius stands for both in the radius check.
    if (!areEnough(u, v, isNurbs ? kinds.order(0) : 3, isNurbs ? kinds.order(1) : 3) ||
        !isValidRadius(std::min(section, ring)))
        return;
    // Here too the V steps come before the U steps, and the section before the ring.
    if (isNurbs)
        add("torus", VN_MODELTYPE_NURBS_SURFACE,
            VN_nurbsTorus(section, ring, v, u, kinds.order(0), kinds.order(1)));
    else if (kinds.current == IS_PATCH)
        add("torus", VN_MODELTYPE_PATCH, VN_patchTorus(section, ring, v, u, kinds.type(0), kinds.type(1)));
    else
        addMesh("torus", VN_meshTorus(section, ring, v, u));
}

void VN_dialogGetRectGrid()
{
    using enum dialogs::grid::Item;
    static Kinds kinds = surfaceKinds(MESH, PATCH, {U_TYPES, V_TYPES}, NURBS, {U_DEGREES, V_DEGREES});
    __VN_Dialog *dialog = ask(DIALOG, &kinds);
    if (!dialog)
        return;

    const float x = VN_getTexedFloat(dialog, SIZE_X), z = VN_getTexedFloat(dialog, SIZE_Z);
    // Unlike in the sphere and torus, these are passed on with U first.
    const int u = abs(stepsOf(dialog, U_COUNT)), v = abs(stepsOf(dialog, V_COUNT));
    // Also the number shown in the message, so the test and the text can't differ.
    constexpr float least = 0.0001f;
    // Only the magnitudes are compared, and the makers get the sizes with their signs: -2 by 3
    // passes, as the smaller magnitude is 2. A size of exactly 0.0001 is refused.
    if (!(std::min(std::fabs(x), std::fabs(z)) > least))
        refuse("Cell Size values must be greater than %.4f", double(least));
    else if (!areEnough(u, v, /*leastU=*/1, /*leastV=*/1))
        return;
    else if (kinds.current == IS_NURBS_SURFACE)
        add("grid", VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(u, v, x, z, kinds.order(0), kinds.order(1)));
    else if (kinds.current == IS_PATCH)
        add("grid", VN_MODELTYPE_PATCH, VN_patchGrid(u, v, x, z, kinds.type(0), kinds.type(1)));
    else
        addMesh("grid", VN_meshGrid(u, v, x, z));
}

void VN_dialogGetNull()
{
    // The type alone makes add allocate a model, so the null pointer isn't taken for failed
    // geometry here.
    add("null", VN_MODELTYPE_NULL, nullptr);
}
