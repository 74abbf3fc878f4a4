#include <algorithm>
#include <new>
#include <optional>

#include "core/geometry/boolean.h"
#include "core/geometry/boolean/tree.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"

struct Attempt {
    double coarseness = 1;   // factor for all tolerances
    bool isDelaunay = false; // cuts polygons that aren't flat by vn_makeDelaunay
    bool uncrosses = false;  // repairs surfaces that cross themselves
    bool isLast = false;
};

struct OperandState {
    bool areClosed = true, haveCrossings = false;
};

static csg_face *facesOf(VN_Mesh *mesh, int operand, const VN_BoolSetup &setup, const Attempt &attempt,
                         OperandState &state)
{
    csg_face *faces = operand == 0
                          ? vn_generateFaceList(mesh)
                          : vn_generateFaceList(mesh, /*operand=*/1, setup.matrix, setup.normalMatrix);
    vn_markSeams(faces, VN_EDGE_HARD_BY_HAND);
    const bool isClosed = !vn_hasBorders(faces);
    state.areClosed &= isClosed;
    if (isClosed && attempt.uncrosses)
        state.haveCrossings |= vn_uncross(faces);
    faces = vn_uniteBodies(faces);
    for (csg_face *face = faces; face; face = face->next) {
        face->material += operand == 1 ? setup.materialOffset : 0;
        if (face->material > setup.materialLimit)
            face->material = 0;
    }
    return faces;
}

// If closed operands give an open result, returns false, and makes the result only in the last attempt. An attempt that
// finds nothing to repair is given up
static bool compute(const VN_BoolSetup &setup, const Attempt &attempt, double size, VN_Mesh *first,
                    VN_Mesh *second, VN_Mesh **result, VN_Mesh **result2)
{
    const vn_BoolRun run(attempt.coarseness * size);
    vn_bool.facesCleanup = setup.facesCleanup;
    vn_bool.edgesCleanup = setup.edgesCleanup;
    vn_bool.cutHasGaps = attempt.isLast;
    vn_bool.isDelaunay = attempt.isDelaunay;
    vn_bool.joinsOperands = setup.resultMode == VN_BOOLEAN_ONE_MESH;

    // The second operand is read first: vertices of the first one that coincide with its vertices are replaced by
    // these.
    const vn_MeshPtr moved(VN_meshCopy(second));
    if (!moved)
        throw std::bad_alloc();
    OperandState state;
    csg_face *others = facesOf(moved.get(), /*operand=*/1, setup, attempt, state),
             *faces = facesOf(first, /*operand=*/0, setup, attempt, state);
    if (attempt.uncrosses && !state.haveCrossings)
        return false;
    const bool mustClose = faces && others && state.areClosed;
    if (!faces || !others) { // an empty operand has no inside and no outside
        if (setup.operation == VN_BOOLEAN_UNION)
            faces = faces ? faces : others;
        else if (setup.operation == VN_BOOLEAN_INTERSECTION)
            faces = nullptr;
    } else {
        if (setup.operation == VN_BOOLEAN_DIFFERENCE)
            vn_complementFaces(others);
        faces = vn_combineSolids(faces, others, setup.operation == VN_BOOLEAN_UNION);
    }
    if (!getenv("VN_BOOL_NO_FACES_CLEANUP"))
        vn_cleanUpFaces(&faces);
    if (!getenv("VN_BOOL_NO_EDGES_CLEANUP"))
        vn_cleanUpEdges(&faces);

    bool isSound = !mustClose || !vn_hasOpenEdges(faces);
    if (!isSound && !attempt.isLast)
        return false;

    if (setup.resultMode == VN_BOOLEAN_ONE_MESH) {
        // Polygons that overlap may share all edges, but can't be linked. The user is told so only of the final result.
        std::optional<vn_SilenceMeshFaults> silence;
        if (mustClose && !attempt.isLast)
            silence.emplace();
        const bool isLinked = vn_buildMesh(result, faces, first) || !*result;
        isSound &= isLinked || !mustClose;
        if (!isSound && !attempt.isLast)
            VN_meshDispose(result);
        return isSound;
    }
    csg_face *parts[2] = {}, *last = faces;
    while (last && last->next)
        last = last->next;
    for (csg_face *face = last, *before; face; face = before) {
        before = face->prev;
        vn_pushFace(parts[face->operand], face);
    }
    vn_buildMesh(result, parts[setup.resultMode == VN_BOOLEAN_SECOND_ONLY], first);
    if (setup.resultMode == VN_BOOLEAN_TWO_MESHES)
        vn_buildMesh(result2, parts[1], first);
    return isSound;
}

int VN_computeBoolean(VN_BoolSetup *setup, VN_Mesh *first, VN_Mesh *second, VN_Mesh **result,
                      VN_Mesh **result2)
{
    if (result)
        *result = nullptr;
    if (result2)
        *result2 = nullptr;
    if (!setup || !first || !second || !result || !result2 || setup->operation < VN_BOOLEAN_UNION ||
        setup->operation > VN_BOOLEAN_DIFFERENCE)
        return -1;

    try {
        // The remedies if the result has gaps:
        // - A surface may cross itself, like that of a vault whose curves were joined a little past their common point.
        // - The planes of narrow polygons are less exact than the tolerances assume, so these are made coarser.
        // - Polygons that aren't flat get other triangles: those of a letter that is bent round a ring may cross the
        //   letter's sides.
        static constexpr Attempt attempts[] = {{},
                                               {.isDelaunay = true, .uncrosses = true},
                                               {.coarseness = 4},
                                               {.coarseness = 16},
                                               {.coarseness = 4, .isDelaunay = true},
                                               {.coarseness = 2, .isDelaunay = true},
                                               {.coarseness = 8, .isDelaunay = true},
                                               {.isDelaunay = true, .isLast = true}};
        const double size =
            std::max(vn_largestCoordinate(first, nullptr), vn_largestCoordinate(second, setup->matrix));
        for (const Attempt &attempt : attempts)
            if (compute(*setup, attempt, size, first, second, result, result2))
                return 0;
        return 1;
    } catch (const vn_WorkStopped &) {
        VN_meshDispose(result);
        VN_meshDispose(result2);
        throw;
    } catch (const std::bad_alloc &) {
        VN_meshDispose(result);
        VN_meshDispose(result2);
        VN_error(VN_ERR_MEMORY, "VN_computeBoolean()");
        return -1;
    }
}
