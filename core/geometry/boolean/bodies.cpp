#include "core/geometry/boolean/bodies.h"

#include <algorithm>
#include <cmath>

#include "core/database/reldata.h"
#include "core/geometry/boolean/outline.h"
#include "core/geometry/boolean/solid.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/groups.h"
#include "core/system/vector_operators.h"

// More of them that overlap are debris, and would take for ever.
static constexpr size_t mostBodies = 300;

struct Body {
    std::vector<int32_t> polygons;
    vn_BoolBox box;
};

// What hangs together by common vertices
static std::vector<Body> findBodies(const VN_Mesh *mesh)
{
    vn_Groups groups(size_t(mesh->nbVertices));
    const auto firstVertex = [&](const VN_Polygon &polygon) {
        return polygon.nbNodes > 0 && vn_meshHasVertex(mesh, polygon.nodes[0].vertex)
                   ? polygon.nodes[0].vertex
                   : -1;
    };
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (const int first = firstVertex(mesh->polygons[i]); first >= 0)
            for (int k = 1; k < mesh->polygons[i].nbNodes; ++k)
                if (const int vertex = mesh->polygons[i].nodes[k].vertex; vn_meshHasVertex(mesh, vertex))
                    groups.join(first, vertex);

    std::vector<int32_t> number(size_t(mesh->nbVertices), -1);
    std::vector<Body> bodies;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const int first = firstVertex(mesh->polygons[i]);
        if (first < 0)
            continue;
        int32_t &body = number[size_t(groups.leader(first))];
        if (body < 0) {
            body = int32_t(bodies.size());
            const VN_Dvector place = toDouble(mesh->vertices[first].position);
            bodies.push_back({{}, {place, place}});
        }
        bodies[size_t(body)].polygons.push_back(i);
    }
    for (int i = 0; i < mesh->nbVertices; ++i)
        if (const int32_t body = number[size_t(groups.leader(i))]; body >= 0) {
            const VN_Dvector place = toDouble(mesh->vertices[i].position);
            bodies[size_t(body)].box.add({place, place});
        }
    return bodies;
}

// Those whose boxes meet, directly or by others
static std::vector<std::vector<int32_t>> findHeaps(const std::vector<Body> &bodies)
{
    vn_Groups groups(bodies.size());
    std::vector<vn_BoolBox> around;
    for (const Body &body : bodies)
        around.push_back(body.box);
    const vn_BoolBoxes boxes(std::move(around));
    for (size_t i = 0; i < bodies.size(); ++i)
        boxes.eachMeeting(bodies[i].box, [&](int32_t other) { groups.join(int32_t(i), other); });

    std::vector<std::vector<int32_t>> heaps(bodies.size());
    for (size_t i = 0; i < bodies.size(); ++i)
        heaps[size_t(groups.leader(int32_t(i)))].push_back(int32_t(i));
    std::erase_if(heaps, [](const std::vector<int32_t> &heap) { return heap.empty(); });
    return heaps;
}

// Puts the polygons of several meshes into one
static VN_Mesh *joinMeshes(const std::vector<const VN_Mesh *> &meshes, const std::vector<Body> *bodies,
                           const std::vector<int32_t> &wanted)
{
    vn_CutShape shape;
    for (const VN_Mesh *mesh : meshes) {
        vn_CutSource source = {mesh};
        source.firstVertex = int32_t(shape.places.size());
        for (int i = 0; i < mesh->nbVertices; ++i)
            shape.addVertex(toDouble(mesh->vertices[i].position));
        shape.sources.push_back(source);
        if (shape.sources.size() > 1)
            shape.addPolygons(int32_t(shape.sources.size()) - 1);
    }
    for (const int32_t body : wanted)
        for (const int32_t polygon : (*bodies)[size_t(body)].polygons)
            shape.faces.push_back({0, polygon, true, {}});
    shape.firstNew = int32_t(shape.places.size());
    return shape.makeMesh(INT16_MAX);
}

// From the largest to the smallest: a body adds what it holds, a hollow takes it away, and there may be a body in a hollow.
// Null: one of them isn't closed
static vn_MeshPtr uniteHeap(const VN_Mesh *mesh, const std::vector<Body> &bodies,
                            const std::vector<int32_t> &heap)
{
    struct Part {
        vn_MeshPtr mesh;
        float volume;
    };
    std::vector<Part> parts;
    for (const int32_t body : heap) {
        vn_MeshPtr part(joinMeshes({mesh}, &bodies, {body}));
        vn_BoolSolid solid;
        if (part)
            solid.read(part.get(), nullptr);
        if (!part || !solid.isClosed())
            return nullptr;
        float volume, surface;
        VN_meshComputesVolumeSurface(part.get(), &volume, &surface);
        parts.push_back({std::move(part), volume});
    }
    std::stable_sort(parts.begin(), parts.end(),
                     [](const Part &a, const Part &b) { return std::fabs(a.volume) > std::fabs(b.volume); });

    vn_MeshPtr united = std::move(parts[0].mesh);
    for (size_t i = 1; i < parts.size() && united; ++i)
        united.reset(vn_booleanOfBodies(parts[i].volume < 0 ? VN_BOOLEAN_INTERSECTION : VN_BOOLEAN_UNION,
                                        united.get(), parts[i].mesh.get()));
    return united;
}

VN_Mesh *vn_uniteBodies(const VN_Mesh *mesh)
{
    const std::vector<Body> bodies = findBodies(mesh);
    if (bodies.size() < 2)
        return nullptr;

    std::vector<vn_MeshPtr> united;
    std::vector<int32_t> others;
    for (const std::vector<int32_t> &heap : findHeaps(bodies)) {
        vn_MeshPtr one =
            heap.size() > 1 && heap.size() <= mostBodies ? uniteHeap(mesh, bodies, heap) : nullptr;
        if (one)
            united.push_back(std::move(one));
        else
            others.insert(others.end(), heap.begin(), heap.end());
    }
    if (united.empty())
        return nullptr;

    std::vector<const VN_Mesh *> meshes = {mesh};
    for (const vn_MeshPtr &one : united)
        meshes.push_back(one.get());
    return joinMeshes(meshes, &bodies, others);
}
