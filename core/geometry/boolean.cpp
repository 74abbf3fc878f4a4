#include "core/geometry/boolean.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "core/database/reldata.h"
#include "core/geometry/boolean/bodies.h"
#include "core/geometry/boolean/crossing.h"
#include "core/geometry/boolean/kept_polygons.h"
#include "core/geometry/boolean/outline.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/errors.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// Triangles of both solids that come near each other are searched for the lines in which they meet (crossing.h). These
// lines cut the polygons; of each piece either all or nothing is kept, by whether it lies inside the other solid. That
// is asked once for all vertices that hang together, so a solid costs little where the other one isn't.

static constexpr int FIRST = 0, SECOND = 1;

// Single precision at the farthest corner, after a few steps of arithmetic
static double touchDistance(const vn_BoolSolid (&solids)[2])
{
    double farthest = 0;
    for (const vn_BoolSolid &solid : solids)
        for (const VN_Dvector &place : solid.places)
            farthest = std::max({farthest, std::fabs(place.x), std::fabs(place.y), std::fabs(place.z)});
    return farthest * 2e-6;
}

// Vertices of the second solid that lie on one of the first move there. Gives for each the other one, or -1
static std::vector<int32_t> meetVertices(const vn_BoolSolid &first, vn_BoolSolid &second, double distance)
{
    std::vector<int32_t> met(second.places.size(), -1);
    if (first.places.empty() || second.places.empty())
        return met;
    vn_BoolBox around = {second.places[0], second.places[0]};
    for (const VN_Dvector &place : second.places)
        around.add({place, place});
    around.widen(distance);

    std::vector<vn_BoolBox> near;
    std::vector<int32_t> vertices;
    for (size_t i = 0; i < first.places.size(); ++i) {
        const vn_BoolBox place = {first.places[i], first.places[i]};
        if (!place.meets(around))
            continue;
        near.push_back(place);
        vertices.push_back(int32_t(i));
    }
    const vn_BoolBoxes boxes(std::move(near));
    for (size_t i = 0; i < met.size(); ++i) {
        vn_BoolBox reach = {second.places[i], second.places[i]};
        reach.widen(distance);
        double least = distance;
        boxes.eachMeeting(reach, [&](int32_t number) {
            const int32_t other = vertices[size_t(number)];
            const double away = length(first.places[size_t(other)] - second.places[i]);
            if (away < least || (away == least && (met[i] < 0 || other < met[i]))) {
                least = away;
                met[i] = other;
            }
        });
        if (met[i] >= 0)
            second.places[i] = first.places[size_t(met[i])];
    }
    return met;
}

// ---- The results

static bool isWanted(const char *offSwitch)
{
    return getenv(offSwitch) == nullptr;
}

static VN_Mesh *finish(vn_CutShape &shape, const VN_BoolSetup &setup, double distance)
{
    if (setup.facesCleanup && isWanted("VN_BOOL_NO_FACES_CLEANUP"))
        shape.joinFaces(distance);
    if (isWanted("VN_BOOL_NO_EDGES_CLEANUP"))
        shape.dropStraightVertices(distance, setup.edgesCleanup);
    return shape.makeMesh(setup.materialLimit);
}

static VN_Mesh *finishOperand(const vn_CutShape &shape, int operand, const VN_BoolSetup &setup,
                              double distance)
{
    vn_CutShape part = shape;
    std::erase_if(part.faces, [&](const vn_CutFace &face) { return face.source != operand; });
    return finish(part, setup, distance);
}

// The solids with all their vertices, and no polygons yet
static vn_CutShape makeShape(const vn_BoolSolid (&solids)[2], const std::vector<int32_t> &met,
                             const VN_BoolSetup &setup)
{
    vn_CutShape shape;
    for (int side : {FIRST, SECOND}) {
        vn_CutSource source = {solids[side].mesh};
        source.firstVertex = int32_t(shape.places.size());
        source.inwards = side == SECOND && setup.operation == VN_BOOLEAN_DIFFERENCE;
        source.turned = solids[side].mirrored != source.inwards;
        if (side == SECOND) {
            source.normalMatrix = setup.normalMatrix;
            source.materialOffset = setup.materialOffset;
        }
        shape.sources.push_back(source);
        shape.places.insert(shape.places.end(), solids[side].places.begin(), solids[side].places.end());
        for (const int32_t vertex : solids[side].standsFor) {
            const bool isMet = side == SECOND && met[size_t(vertex)] >= 0;
            shape.standsFor.push_back(isMet ? shape.standsFor[size_t(met[size_t(vertex)])]
                                            : source.firstVertex + vertex);
        }
    }
    shape.firstNew = int32_t(shape.places.size());
    shape.faces.reserve(size_t(solids[FIRST].mesh->nbPolygons) + size_t(solids[SECOND].mesh->nbPolygons));
    return shape;
}

static void addPierces(vn_CutShape &shape, const vn_Crossing &crossing, const vn_BoolSolid (&solids)[2])
{
    for (size_t i = crossing.pierces[FIRST].size() + crossing.pierces[SECOND].size(); i > 0; --i)
        shape.addVertex({0, 0, 0});
    for (int side : {FIRST, SECOND})
        for (const vn_Pierce &pierce : crossing.pierces[side]) {
            const std::vector<VN_Dvector> &places = solids[side].places;
            const VN_Dvector from = places[size_t(pierce.from)];
            shape.places[size_t(pierce.vertex)] = from + (places[size_t(pierce.to)] - from) * pierce.at;
        }
}

static void compute(const VN_BoolSetup &setup, const VN_Mesh *first, const VN_Mesh *second, VN_Mesh **result,
                    VN_Mesh **result2)
{
    vn_BoolSolid solids[2];
    const auto eachSolid = [&](auto work) {
        constexpr int small = 4000; // polygons that aren't worth another thread
        VN_parallelFor(2, first->nbPolygons + second->nbPolygons < small ? 2 : 1,
                       [&](int64_t from, int64_t end) {
                           for (; from < end; ++from)
                               work(int(from));
                       });
    };
    eachSolid([&](int side) {
        solids[side].read(side == FIRST ? first : second, side == FIRST ? nullptr : setup.matrix);
    });
    const double distance = touchDistance(solids);
    const std::vector<int32_t> met = meetVertices(solids[FIRST], solids[SECOND], distance);
    const VN_Dvector centre = solids[FIRST].places.empty() ? VN_Dvector{} : solids[FIRST].places[0];
    eachSolid([&](int side) { solids[side].prepare(centre, distance); });

    // Where surfaces lie on each other, a union takes the first one's, and nothing thin is left over.
    const bool isUnion = setup.operation == VN_BOOLEAN_UNION;
    vn_CutShape shape = makeShape(solids, met, setup);
    vn_Crossing crossing(solids[FIRST], solids[SECOND], isUnion, distance);
    crossing.find(shape.firstNew);
    addPierces(shape, crossing, solids);
    vn_keepPolygons(shape, crossing, solids, FIRST, setup.operation == VN_BOOLEAN_INTERSECTION, false);
    vn_keepPolygons(shape, crossing, solids, SECOND, !isUnion, setup.operation == VN_BOOLEAN_DIFFERENCE);
    shape.joinVertices(2 * distance);
    shape.dropSlivers(2 * distance);

    if (setup.resultMode == VN_BOOLEAN_ONE_MESH) {
        *result = finish(shape, setup, distance);
        return;
    }
    const int shown = setup.resultMode == VN_BOOLEAN_SECOND_ONLY ? SECOND : FIRST;
    *result = finishOperand(shape, shown, setup, distance);
    if (setup.resultMode == VN_BOOLEAN_TWO_MESHES)
        *result2 = finishOperand(shape, SECOND, setup, distance);
}

VN_Mesh *vn_booleanOfBodies(int operation, VN_Mesh *first, VN_Mesh *second)
{
    VN_BoolSetup setup = {};
    setup.operation = operation;
    setup.materialLimit = INT16_MAX;
    for (int i = 0; i < 4; ++i)
        setup.matrix[i][i] = setup.normalMatrix[i][i] = 1;
    VN_Mesh *result = nullptr, *other = nullptr;
    compute(setup, first, second, &result, &other);
    return result;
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

    const VN_KeepThreads threads;
    try {
        const vn_MeshPtr unitedFirst(vn_uniteBodies(first)), unitedSecond(vn_uniteBodies(second));
        compute(*setup, unitedFirst ? unitedFirst.get() : first, unitedSecond ? unitedSecond.get() : second,
                result, result2);
        return 0;
    } catch (const std::bad_alloc &) {
        VN_meshDispose(result);
        VN_meshDispose(result2);
        VN_error(VN_ERR_MEMORY, "VN_computeBoolean()");
        return -1;
    }
}
