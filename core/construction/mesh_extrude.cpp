// Extrudes polygons of a mesh: they move to copies of their vertices, and walls connect the copies with the old
// vertices.

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <vector>

#include "core/construction/model_mesh.h"
#include "core/database/settings.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/spline.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/model/placement_matrix.h"
#include "core/system/long_work.h"
#include "core/system/question.h"
#include "core/system/vector_operators.h"

enum ExtrudeRefusal : int { NOTHING_SELECTED = -1, BEYOND_LIMIT = -2 };

namespace
{
// A corner is identified by the edge on which its polygon leaves the corner, and by the direction of this edge.
class Extrusion
{
  public:
    // single: extrudes each polygon by itself, with a wall on each of its edges
    Extrusion(VN_Mesh *mesh, const std::vector<char> &chosen, bool single)
        : mesh(mesh), chosen(chosen), extrudesEachAlone(single), copies(2 * (size_t(mesh->nbEdges) + 1), -1)
    {
        if (extrudesEachAlone)
            copyCorners();
        else
            for (int i = 0; i < mesh->nbVertices; ++i)
                copyVertex(i);
        findWalls();
    }

    size_t nbWalls() const { return walls.size(); }

    // Makes `sections` rows of walls one behind the other, with the polygons at the end of the last row.
    bool perform(bool withFlags, int sections = 1);
    void leaveBehind(int section); // puts the vertices of this section where the polygons are now

  private:
    struct Wall {
        int polygon, corner, next;
    };

    int32_t &copyAt(int edge) { return copies[2 * size_t(abs(edge)) + (edge < 0)]; }
    int addCopy(int vertex)
    {
        sources.push_back(vertex);
        return mesh->nbVertices + int(sources.size()) - 1;
    }
    bool isChosen(int polygon) const { return polygon != -1 && chosen[size_t(polygon)]; }
    bool continues(int edge) const // whether the polygon on the other side is chosen, too
    {
        const VN_Edge &record = vn_meshEdge(mesh, edge);
        return isChosen(edge > 0 ? record.polygon2 : record.polygon1);
    }

    void copyCorners();
    void copyVertex(int number);
    void findWalls();
    VN_Polygon makeWall(const Wall &wall, int section);

    VN_Mesh *mesh;
    const std::vector<char> &chosen;
    const bool extrudesEachAlone;
    std::vector<int32_t> copies;  // by corner: its new vertex; -1: keeps the old one
    std::vector<int32_t> sources; // by copy: the old vertex
    std::vector<Wall> walls;
    int firstCopy = -1, lastSection = 0;
};

void Extrusion::copyCorners()
{
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; isChosen(i) && k < mesh->polygons[i].nbNodes; ++k)
            if (const VN_Node &corner = mesh->polygons[i].nodes[k]; corner.edge)
                copyAt(corner.edge) = addCopy(corner.vertex);
}

// Makes one copy for each row of adjacent chosen polygons around the vertex, and none if they surround it. With a
// single copy, two polygons that touch only at this vertex would have four walls on one edge.
void Extrusion::copyVertex(int number)
{
    const VN_Vertex &vertex = mesh->vertices[number];
    for (int i = 0; i < vertex.nbNeighbors; ++i) {
        const VN_VertexNeighbor *entry = &vertex.neighbors[i];
        if (!entry->edge || !isChosen(entry->polygon) || continues(entry->edge))
            continue;
        const int copy = addCopy(number);
        int k = i;
        do {
            copyAt(entry->edge) = copy;
            k = k + 1 < vertex.nbNeighbors ? k + 1 : 0;
            entry = &vertex.neighbors[k];
        } while (k != i && entry->edge && isChosen(entry->polygon) && continues(entry->edge));
    }
}

void Extrusion::findWalls()
{
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        if (!isChosen(i))
            continue;
        const VN_Node *nodes = mesh->polygons[i].nodes;
        vn_eachLoop(mesh->polygons[i], [&](int first, int last) {
            for (int k = first; k <= last; ++k) {
                const int next = k < last ? k + 1 : first;
                if (nodes[k].edge && nodes[next].edge && (extrudesEachAlone || !continues(nodes[k].edge)) &&
                    copyAt(nodes[k].edge) != -1 && copyAt(nodes[next].edge) != -1)
                    walls.push_back({i, k, next});
            }
            return true;
        });
    }
}

// The wall runs along the old edge in the direction of the polygon, and back along the new one.
VN_Polygon Extrusion::makeWall(const Wall &wall, int section)
{
    const VN_Polygon &source = mesh->polygons[wall.polygon];
    const VN_Node &from = source.nodes[wall.corner], &to = source.nodes[wall.next];
    const int count = int(sources.size());
    const auto before = [&](const VN_Node &corner) {
        return section == 0 ? corner.vertex : copyAt(corner.edge) + (section - 1) * count;
    };
    VN_Polygon polygon = {};
    VN_polygonInitialize(&polygon, 4, before(from), before(to), copyAt(to.edge) + section * count,
                         copyAt(from.edge) + section * count);
    polygon.material = source.material;
    for (int i = 0; i < polygon.nbNodes; ++i) {
        const VN_Node &like = i == 0 || i == 3 ? from : to;
        polygon.nodes[i].u = like.u;
        polygon.nodes[i].v = like.v;
        polygon.nodes[i].color = like.color;
    }
    return polygon;
}

// withFlags: tags and marks move from the old vertices to the copies
bool Extrusion::perform(bool withFlags, int sections)
{
    const int count = int(sources.size()), nbNew = sections * int(walls.size());
    const int firstWall = vn_meshAppendPolygons(mesh, nbNew);
    firstCopy = firstWall < 0 ? -1 : vn_meshAppendVertices(mesh, sections * count);
    if (firstCopy < 0) {
        mesh->nbPolygons -= firstWall < 0 ? 0 : nbNew;
        return false;
    }

    lastSection = sections - 1;
    int number = firstWall;
    for (int section = 0; section < sections; ++section)
        for (const Wall &wall : walls)
            mesh->polygons[number++] = makeWall(wall, section);
    for (int i = 0; i < count; ++i) {
        const VN_Vertex &source = mesh->vertices[sources[size_t(i)]];
        VN_Vertex &copy = mesh->vertices[firstCopy + lastSection * count + i];
        copy.position = source.position;
        if (withFlags)
            copy.flags = source.flags;
    }
    for (const int32_t source : sources)
        if (withFlags)
            mesh->vertices[source].flags = 0;

    for (int i = 0; i < firstWall; ++i)
        for (int k = 0; isChosen(i) && k < mesh->polygons[i].nbNodes; ++k)
            if (VN_Node &corner = mesh->polygons[i].nodes[k]; corner.edge && copyAt(corner.edge) != -1)
                corner.vertex = copyAt(corner.edge) + lastSection * count;
    vn_meshRelink(mesh);
    return true;
}

void Extrusion::leaveBehind(int section)
{
    const int count = int(sources.size());
    VN_Vertex *copies = mesh->vertices + firstCopy;
    for (int i = 0; section < lastSection && i < count; ++i)
        copies[section * count + i].position = copies[lastSection * count + i].position;
}
} // namespace

static bool fits(const VN_Mesh *mesh, const Extrusion &extrusion)
{
    return int64_t(mesh->nbPolygons) + int64_t(extrusion.nbWalls()) <= VN_nbPolMax;
}

static std::vector<char> polygonsWith(const VN_Mesh *mesh, int flag)
{
    std::vector<char> chosen(size_t(mesh->nbPolygons));
    for (size_t i = 0; i < chosen.size(); ++i)
        chosen[i] = (mesh->polygons[i].flags & flag) != 0;
    return chosen;
}

// ---- By tagged vertices

// The walls have no height yet; the next move of the tagged vertices opens them.
int VN_meshExtrudePolygonSelected(VN_Mesh *mesh)
{
    if (!VN_meshTagPolygonByVertex(mesh, VN_VERTEX_TAGGED))
        return NOTHING_SELECTED;

    const std::vector<char> chosen = polygonsWith(mesh, VN_POLYGON_CHANGED);
    Extrusion extrusion(mesh, chosen, /*single=*/false);
    const bool isWithinLimit = fits(mesh, extrusion);
    if (!isWithinLimit || !extrusion.perform(/*withFlags=*/false)) {
        for (int i = 0; i < mesh->nbPolygons; ++i)
            mesh->polygons[i].flags &= uint16_t(~VN_POLYGON_CHANGED);
        return isWithinLimit ? NOTHING_SELECTED : BEYOND_LIMIT;
    }

    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].flags = 0;
    int last = 0;
    for (int i = 0; i < int(chosen.size()); ++i)
        for (int k = 0; chosen[size_t(i)] && k < mesh->polygons[i].nbNodes; ++k)
            if (const int vertex = mesh->polygons[i].nodes[k].vertex; vn_meshHasVertex(mesh, vertex)) {
                mesh->vertices[vertex].flags = VN_VERTEX_TAGGED;
                last = i;
            }
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
    return last;
}

// ---- Selected polygons

static int duplicatePolygons(VN_Mesh *mesh, bool connected)
{
    const std::vector<char> chosen = polygonsWith(mesh, VN_POLYGON_SELECTED);
    Extrusion extrusion(mesh, chosen, /*single=*/!connected);
    if (extrusion.nbWalls() == 0)
        return NOTHING_SELECTED;
    if (!fits(mesh, extrusion))
        return BEYOND_LIMIT;
    return extrusion.perform(/*withFlags=*/true) ? 1 : NOTHING_SELECTED;
}

int VN_meshDuplicatePolygonSelected(__VN_Model *, VN_Mesh *mesh, int connected)
{
    const int result = duplicatePolygons(mesh, connected != 0);
    if (result == 1)
        vn_meshForgetDisplay(mesh);
    VN_meshCopyPolygonLists(mesh, mesh); // new lists, with the same frames
    return result;
}

// ---- Along a path

namespace
{
using Matrix = vn_PlacementMatrix;

// A selected polygon that moves along the path
struct MovingPolygon {
    int polygon;
    Matrix frame, start; // the frame of its group: now, and at the start
    VN_Vector heading;
};

class PathExtrusion
{
  public:
    PathExtrusion(VN_Mesh *mesh, const VN_Spline *path, const Matrix &toMesh,
                  const __VN_RepetitionData *repeated, bool fromPolygons)
        : mesh(mesh), steps(repeated), atPolygons(fromPolygons)
    {
        for (int i = 0; i < path->nbKey; ++i)
            keys.push_back(toMesh.apply(path->keys[i].position));
        for (__VN_MeshListNode *entry = mesh->polygonList; entry; entry = entry->next) {
            auto *polygon = static_cast<VN_Polygon *>(entry->data);
            MovingPolygon moving = {int(polygon - mesh->polygons), Matrix(entry->frame), {}, {}};
            if (!VN_glbDuplic.keepsJoined) { // each polygon moves by itself, in a frame of its own
                __VN_MeshListNode alone = {};
                alone.data = polygon;
                vn_meshGroupFrame(&alone, mesh, moving.frame.m);
            }
            moving.start = moving.frame;
            moving.heading = {moving.frame.m[1][0], moving.frame.m[1][1], moving.frame.m[1][2]};
            movingPolygons.push_back(moving);
        }
    }

    int nbKeys() const { return int(keys.size()); }

    void moveTo(int key)
    {
        movedAt.resize(size_t(mesh->nbVertices));
        for (MovingPolygon &moving : movingPolygons) {
            const VN_Vector from = keyOf(moving, key - 1);
            const Matrix step = stepTo(moving, key);
            const VN_Polygon &polygon = mesh->polygons[moving.polygon];
            for (int i = 0; i < polygon.nbNodes; ++i) {
                const int vertex = polygon.nodes[i].vertex;
                if (!vn_meshHasVertex(mesh, vertex) || movedAt[size_t(vertex)] == key)
                    continue;
                movedAt[size_t(vertex)] = key;
                VN_Vector &position = mesh->vertices[vertex].position;
                position = step.apply(position - from);
            }
        }
    }

  private:
    // Returns a key of the path. atPolygons: the path is moved to the polygon, with its first key at the centre of the
    // polygon.
    VN_Vector keyOf(const MovingPolygon &moving, int key) const
    {
        const VN_Vector &position = keys[size_t(key)];
        return atPolygons ? moving.start.turn().apply(position - keys[0]) + moving.start.centre() : position;
    }

    static VN_Vector normalized(VN_Vector v)
    {
        VN_vectorNormalize(&v);
        return v;
    }

    Matrix stepTo(MovingPolygon &moving, int key) const;

    VN_Mesh *mesh;
    const __VN_RepetitionData *steps;
    const bool atPolygons;
    std::vector<VN_Vector> keys; // in the space of the mesh
    std::vector<MovingPolygon> movingPolygons;
    std::vector<int> movedAt; // by vertex: the last key to which it has moved
};

// Returns the matrix that moves the points of a polygon to this key; it is applied to positions relative to the
// previous key. It rotates them into the direction of the path (at a bend, the mean direction), and then applies the
// scaling, rotation and translation of the repetition about the new centre of the polygon. Also updates the polygon's
// frame.
Matrix PathExtrusion::stepTo(MovingPolygon &moving, int key) const
{
    const VN_Vector here = keyOf(moving, key), before = keyOf(moving, key - 1);
    VN_Vector heading = normalized(here - before);
    if (key + 1 < nbKeys())
        heading = normalized(heading + normalized(keyOf(moving, key + 1) - here));

    Matrix step;
    VN_Vector axis = cross(moving.heading, heading);
    if (dot(axis, axis) > 0.0001f) {
        VN_vectorNormalize(&axis);
        VN_matrixAxisRotation(VN_vectorAngle(&moving.heading, &heading), &axis, step.m);
    }
    step.setCentre(here);
    moving.heading = heading;

    moving.frame.setCentre(moving.frame.centre() - before);
    moving.frame = moving.frame * step;
    if (!steps)
        return step;

    Matrix scaling, rotation, shift;
    VN_matrixScaling(&steps->scaling, scaling.m);
    VN_matrixXyzRotation(&steps->rotation, rotation.m);
    shift.setCentre(moving.frame.turn().apply(steps->translation));
    step = step * moving.frame.inverse() * scaling * rotation * moving.frame * shift;
    moving.frame = rotation * moving.frame * shift;
    return step;
}
} // namespace

void VN_meshExtrudePolOnSpline(VN_Mesh *mesh, __VN_Model *model, VN_Spline *path, const float matrix[4][4],
                               __VN_RepetitionData *steps, int atPolygons)
{
    if (model->nbdef >= 2) {
        VN_dialogRequest("You have defined shape keys for this Mesh.", "Because of that, you can't extrude ",
                         "polygons on a curve.", "Ok");
        return;
    }
    if (!mesh->polygonList)
        return;

    PathExtrusion pathExtrusion(mesh, path, Matrix(matrix) * Matrix(model->gmat).inverse(), steps,
                                atPolygons != 0);
    const std::vector<char> chosen = polygonsWith(mesh, VN_POLYGON_SELECTED);
    Extrusion extrusion(mesh, chosen, /*single=*/!VN_glbDuplic.keepsJoined);
    const int64_t room =
        (VN_nbPolMax - int64_t(mesh->nbPolygons)) / std::max<int64_t>(extrusion.nbWalls(), 1);
    const int asked = pathExtrusion.nbKeys() - 1, sections = int(std::clamp<int64_t>(room, 0, asked));
    if (extrusion.nbWalls() > 0 && sections > 0 && extrusion.perform(/*withFlags=*/true, sections))
        for (int key = 1; key <= sections && !vn_isWorkStopped(); ++key) {
            pathExtrusion.moveTo(key);
            extrusion.leaveBehind(key - 1);
        }

    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
    VN_modelTouchGeometry(model);
    if (sections < asked)
        VN_maxNbPolWarning();
}
