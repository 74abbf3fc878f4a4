#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <map>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "core/database/foreign_model.h"
#include "core/database/foreign_model/model_file.h"
#include "core/database/foreign_model/wavefront_file.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/groups.h"
#include "core/system/long_work.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"

// Creates models from the contents of a Wavefront object file.

static __VN_Material *makeMaterial(const WavefrontMaterial &from)
{
    __VN_Material *material = vn_allocated(VN_materialAllocate());
    material->name[from.name.copy(material->name, sizeof material->name - 1)] = 0;
    material->shadingModel = int16_t(from.shadingModel);
    material->ambient = from.ambient;
    material->diffuse = from.diffuse;
    material->specular = from.specular;
    material->exponent = from.exponent;
    material->refraction = from.refraction;

    return material;
}

constexpr int noMaterial = -1; // faces that look like models without material

// `used` contains indexes into the file's materials, or noMaterial. The first one becomes the model's global material.
static void giveMaterials(__VN_Model *model, const WavefrontFile &file, const std::vector<int> &used)
{
    if (std::all_of(used.begin(), used.end(), [](int material) { return material == noMaterial; }))
        return;

    model->mtrl =
        vn_allocated(static_cast<__VN_Material **>(VN_calloc(used.size(), sizeof(__VN_Material *))));
    model->nbMtrl = int(used.size());
    for (size_t i = 0; i < used.size(); ++i)
        model->mtrl[i] =
            used[i] == noMaterial ? VN_materialAllocate() : makeMaterial(file.materials[used[i]]);
}

// Makes edges hard between polygons of different smoothing groups.
static void hardenEdges(VN_Mesh *mesh, const std::vector<WavefrontFace> &faces)
{
    constexpr uint16_t hard = VN_EDGE_IS_HARD;
    for (int i = 1; i <= mesh->nbEdges; ++i) {
        VN_Edge &edge = vn_meshEdge(mesh, i);
        if (edge.polygon1 >= 0 && edge.polygon2 >= 0 &&
            faces[edge.polygon1].smoothing != faces[edge.polygon2].smoothing)
            edge.flags = hard;
    }
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
}

// Makes edges hard where the file has different normals. At a soft edge, renders would use one normal for all corners.
static void hardenByNormals(VN_Mesh *mesh)
{
    constexpr uint16_t hard = VN_EDGE_IS_HARD;
    constexpr float leastCosine = 0.9999f; // not 1, since files contain rounded normals
    std::vector<std::array<const VN_Vector *, 2>> known(mesh->nbEdges + 1); // at both ends of each edge
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0; k < polygon.nbNodes; ++k) {
            const int number = std::abs(polygon.nodes[k].edge);
            VN_Edge &edge = vn_meshEdge(mesh, number);
            for (const VN_Node *end : {&polygon.nodes[k], &polygon.nodes[(k + 1) % polygon.nbNodes]}) {
                const VN_Vector *const other =
                    std::exchange(known[number][end->vertex == edge.vertex2], &end->normal);
                if (other && dot(*other, end->normal) < leastCosine * length(*other) * length(end->normal))
                    edge.flags |= hard;
            }
        }
    }
}

// Corners whose normal has no length would be black, so they get the polygon's normal. Some files have such normals, or
// invalid numbers, which are read as 0.
static void giveMissingNormals(VN_Mesh *mesh)
{
    for (VN_Polygon *polygon = mesh->polygons; polygon < mesh->polygons + mesh->nbPolygons; ++polygon)
        for (VN_Node *corner = polygon->nodes; corner < polygon->nodes + polygon->nbNodes; ++corner)
            if (length(corner->normal) == 0)
                corner->normal = polygon->normal;
}

// Connects the polygons of a mesh. False: some can't be connected to their neighbours, or several surfaces meet in one
// vertex. The caller corrects this, so the user isn't told.
static bool joinPolygons(VN_Mesh *mesh, bool newNormals)
{
    const vn_SilenceMeshFaults untold;
    return VN_meshUpdateNodes(mesh, newNormals) && VN_validMesh(mesh, /*verbose=*/0);
}

// Returns 1 if the corner normals of a polygon point clearly to its back, -1 if to its front. 0: they are nearly
// parallel to it, as on leaves that have the normals of their crown
static int turnedSide(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    VN_Vector out = {0, 0, 0};
    for (const VN_Node &corner : std::span(polygon.nodes, size_t(polygon.nbNodes)))
        out += corner.normal;
    const float front = dot(out, vn_polygonNormal(mesh, polygon)), least = 0.1f * length(out);
    return (front < -least) - (front > least);
}

// Calls turn(corners) for polygons whose normals point to their back.
template <class Turn>
static void forEachTurned(VN_Mesh *mesh, const Turn &turn)
{
    for (VN_Polygon &polygon : std::span(mesh->polygons, size_t(mesh->nbPolygons)))
        if (turnedSide(mesh, polygon) > 0)
            turn(std::span(polygon.nodes, size_t(polygon.nbNodes)));
}

// Turns connected parts over if most of their normals point to the back, as on a wheel that was mirrored in another
// program. Such parts would be black.
static void turnParts(VN_Mesh *mesh)
{
    const std::span polygons(mesh->polygons, size_t(mesh->nbPolygons));
    vn_Groups parts(polygons.size());
    for (int i = 1; i <= mesh->nbEdges; ++i)
        if (const VN_Edge &edge = vn_meshEdge(mesh, i); edge.polygon1 >= 0 && edge.polygon2 >= 0)
            parts.join(edge.polygon1, edge.polygon2);
    std::vector<int> turned(polygons.size()); // by the first polygon of a part
    for (int i = 0; i < mesh->nbPolygons; ++i)
        turned[size_t(parts.leader(i))] += turnedSide(mesh, polygons[size_t(i)]);
    if (std::ranges::none_of(turned, [](int count) { return count > 0; }))
        return;

    vn_meshFreeLinks(mesh);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (VN_Polygon &polygon = polygons[size_t(i)]; turned[size_t(parts.leader(i))] > 0)
            std::reverse(polygon.nodes, polygon.nodes + polygon.nbNodes);
    VN_meshUpdateNodes(mesh, VN_KEEP_CORNER_NORMALS);
}

static bool hasNormal(const WavefrontFile &file, const WavefrontCorner &corner)
{
    return corner.normal >= 1 && size_t(corner.normal) <= file.normals.size();
}

static void tellLostNormals(const WavefrontFile &file)
{
    int count = 0, first = 0;
    for (const WavefrontElement &element : file.elements)
        for (const WavefrontCorner &corner : element.corners)
            if (element.kind == WF_POLYGONS && corner.normal && !hasNormal(file, corner) && ++count == 1)
                first = corner.normal;
    if (count)
        vn_printMessage(VN_SEVERITY_ERROR, "vertex normal #%d%s not found.", first,
                        vn_andMore(count).c_str());
}

// Null: a corner has no vertex, and the user was told.
static VN_Mesh *makePolygons(const WavefrontFile &file, const WavefrontElement &element,
                             std::vector<int> *materials)
{
    int lowest = int(file.vertices.size()), highest = 0;
    for (const WavefrontCorner &corner : element.corners) {
        if (corner.vertex < 1 || size_t(corner.vertex) > file.vertices.size()) {
            vn_printMessage(VN_SEVERITY_ERROR, "vertex #%d not found.", corner.vertex);
            return nullptr;
        }
        lowest = std::min(lowest, corner.vertex);
        highest = std::max(highest, corner.vertex);
    }

    // The mesh only gets vertices that are used, in the order of their first use. The tables cover only the range of
    // this element, since a file may have many small ones.
    std::vector<int> newIndexes(highest - lowest + 1, -1), lastFace(newIndexes), used;

    vn_MeshPtr made(vn_allocated(VN_meshAllocate()));
    VN_Mesh *mesh = made.get();
    bool allNormals = true, smoothing = false;
    mesh->polygons = vn_allocated(VN_polygonAllocate(int(element.faces.size())), element.faces.size());
    mesh->nbPolygons = int(element.faces.size());
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const WavefrontFace &face = element.faces[i];
        VN_Polygon &polygon = mesh->polygons[i];
        const auto known = std::find(materials->begin(), materials->end(), face.material);
        polygon.material = int16_t(known - materials->begin());
        if (known == materials->end())
            materials->push_back(face.material);
        polygon.nodes = vn_allocated(VN_polygonNodeAllocate(face.count), size_t(face.count));
        polygon.nbNodes = face.count;
        for (int k = 0; k < face.count; ++k) {
            const WavefrontCorner &corner = element.corners[face.first + k];
            VN_Node &node = polygon.nodes[k];
            // Polygons of a mesh can't contain a vertex twice, so the second corner gets a vertex of its own.
            int &newIndex = newIndexes[corner.vertex - lowest];
            if (newIndex < 0 || lastFace[corner.vertex - lowest] == i) {
                newIndex = int(used.size());
                used.push_back(corner.vertex);
            }
            lastFace[corner.vertex - lowest] = i;
            node.vertex = newIndex;
            if (corner.texture >= 1 && size_t(corner.texture) <= file.textures.size()) {
                node.u = file.textures[corner.texture - 1].x;
                node.v = file.textures[corner.texture - 1].y;
            }
            if (hasNormal(file, corner))
                node.normal = file.normals[corner.normal - 1];
            else
                allNormals = false;
        }
        smoothing |= face.smoothing >= 0;
    }

    mesh->vertices = vn_allocated(VN_vertexAllocate(int(used.size())), used.size());
    mesh->nbVertices = int(used.size());
    for (size_t i = 0; i < used.size(); ++i)
        mesh->vertices[i].position = file.vertices[used[i] - 1];

    bool isSound = joinPolygons(mesh, !allNormals);
    if (isSound && allNormals) {
        turnParts(mesh);
    } else if (allNormals) {
        vn_meshFreeLinks(mesh);
        forEachTurned(mesh, [](std::span<VN_Node> corners) { std::ranges::reverse(corners); });
        isSound = joinPolygons(mesh, /*newNormals=*/false);
    }
    if (!isSound) {
        made.reset(vn_allocated(vn_orderMeshByMost(mesh)));
        mesh = made.get();
        VN_meshUpdateNodes(mesh, !allNormals);
        if (allNormals) // the normals belong to the polygon before it was turned
            forEachTurned(mesh, [](std::span<VN_Node> corners) {
                for (VN_Node &corner : corners)
                    corner.normal = -corner.normal;
            });
    }
    if (allNormals)
        giveMissingNormals(mesh);
    VN_meshInitVertexColors(mesh);
    if (allNormals)
        hardenByNormals(mesh);
    else if (smoothing)
        hardenEdges(mesh, element.faces);

    return made.release();
}

static VN_Mesh *makePoints(const WavefrontFile &file, const WavefrontElement &element)
{
    VN_Mesh *mesh = vn_allocated(VN_meshAllocate());
    mesh->vertices = vn_allocated(VN_vertexAllocate(int(element.corners.size())), element.corners.size());
    mesh->nbVertices = int(element.corners.size());
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = file.vertices[element.corners[i].vertex - 1];
    VN_meshUpdate(mesh);

    return mesh;
}

static VN_Patch *makePatch(const WavefrontFile &file, const WavefrontElement &element)
{
    VN_Patch *patch = vn_allocated(VN_patchAllocate());
    patch->uType = patch->vType = VN_SplineType(element.basis);
    patch->uTension = patch->vTension = element.basis == VN_SPLINETYPE_CARDINAL ? 0.5f : 0.0f;
    patch->uNbPoints = patch->vNbPoints = 4;
    patch->points = vn_allocated(static_cast<VN_Hvector *>(VN_calloc(16, sizeof(VN_Hvector))));
    patch->pointFlags = vn_allocated(static_cast<uint16_t *>(VN_calloc(16, sizeof(uint16_t))));
    for (int i = 0; i < 16; ++i) {
        const VN_Vector &p = file.vertices[element.corners[i].vertex - 1];
        patch->points[i] = {p.x, p.y, p.z, 1};
    }
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    VN_patchComputeSurface(patch);

    return patch;
}

static VN_Spline *makeSpline(const WavefrontFile &file, const WavefrontElement &element)
{
    const std::vector<WavefrontCorner> &corners = element.corners;
    size_t keys = corners.size();
    VN_Spline *spline = vn_allocated(VN_splineAllocate());
    if (element.kind == WF_CURVE) {
        spline->type = VN_SPLINETYPE_CARDINAL;
        spline->tension = 0.5f;
        spline->phantom = 1;
        spline->closed = keys > 5 && std::equal(corners.begin(), corners.begin() + 3, corners.end() - 3,
                                                [](const WavefrontCorner &a, const WavefrontCorner &b) {
                                                    return a.vertex == b.vertex;
                                                });
        keys -= spline->closed ? 3 : 0;
    }
    spline->keys = vn_allocated(VN_splineKeyAllocate(int(keys)), keys);
    spline->nbKey = int(keys);
    for (size_t i = 0; i < keys; ++i) {
        VN_SplineKey &key = spline->keys[i];
        key.position = key.inHandle = key.outHandle = file.vertices[corners[i].vertex - 1];
    }
    VN_splineUpdateMatrix(spline);

    return spline;
}

// Returns a model without a name. Null: it can't be created, and the user was told.
static __VN_Model *makeModel(const WavefrontFile &file, const WavefrontElement &element, bool orderMeshes)
{
    std::vector<int> materials;
    void *geometry = nullptr;
    VN_ModelType type = VN_MODELTYPE_MESH;
    switch (element.kind) {
    case WF_NONE:
        return vn_allocated(VN_modelAllocate(nullptr));
    case WF_POLYGONS: {
        vn_MeshPtr mesh(makePolygons(file, element, &materials));
        if (mesh && orderMeshes) {
            vn_statusWork("Ordering mesh...");
            if (VN_Mesh *ordered = vn_orderMeshByMost(mesh.get())) {
                mesh.reset(ordered);
                VN_meshUpdate(ordered);
            }
        }
        geometry = mesh.release();
        break;
    }
    case WF_POINTS:
        geometry = makePoints(file, element);
        break;
    case WF_PATCH:
        geometry = makePatch(file, element);
        type = VN_MODELTYPE_PATCH;
        materials.push_back(element.material);
        break;
    case WF_CURVE:
    case WF_POLYLINE:
        geometry = makeSpline(file, element);
        type = VN_MODELTYPE_SPLINE;
    }
    if (!geometry)
        return nullptr;

    __VN_Model *model = vn_allocated(VN_modelAllocate(nullptr));
    VN_modelAddDefinition(model, type, geometry);
    giveMaterials(model, file, materials);

    return model;
}

// --- the hierarchy

namespace
{
struct Branch {
    const WavefrontGroup *group;
    __VN_Model *model; // null: the group has only one element, whose model gets its name
    bool isPlaced;
};
} // namespace

static bool contains(const Branch &branch, int element)
{
    return std::binary_search(branch.group->elements.begin(), branch.group->elements.end(), element);
}

// Each group becomes a child of the next larger group that contains its first element.
static std::vector<Branch> makeBranches(const WavefrontFile &file)
{
    std::vector<Branch> branches;
    for (const WavefrontGroup &group : file.groups)
        branches.push_back(
            {&group, group.elements.size() > 1 ? vn_allocated(VN_modelAllocate(group.name.c_str())) : nullptr,
             false});
    std::stable_sort(branches.begin(), branches.end(), [](const Branch &a, const Branch &b) {
        return a.group->elements.size() < b.group->elements.size();
    });
    for (size_t i = 0; i < branches.size(); ++i)
        for (size_t k = i + 1; branches[i].model && !branches[i].isPlaced && k < branches.size(); ++k)
            if (contains(branches[k], branches[i].group->elements[0]))
                branches[i].isPlaced = VN_modelCreateParentship(branches[k].model, branches[i].model) != 0;

    return branches;
}

// For each element the first branch that has a model, or with withModel false the first without one; -1: none
static std::vector<int> firstBranches(const std::vector<Branch> &branches, size_t elements, bool withModel)
{
    std::vector<int> first(elements, -1);
    for (size_t i = 0; i < branches.size(); ++i)
        for (const int element : branches[i].group->elements)
            if (first[element] < 0 && (branches[i].model != nullptr) == withModel)
                first[element] = int(i);

    return first;
}

static std::string numbered(const std::string &base, int number)
{
    char ending[16];
    snprintf(ending, sizeof ending, "_%03d", number);
    return base + ending;
}

// Removes null models at the top that have only one child.
static __VN_Model *withoutLoneFathers(__VN_Model *root)
{
    const auto isLone = [](const __VN_Model *model) {
        return model->type == VN_MODELTYPE_NULL && model->son && !model->son->brother;
    };
    while (isLone(root)) {
        __VN_Model *son = root->son;
        VN_modelCutFather(son);
        VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
        root = son;
    }

    return root;
}

namespace
{
// The models that were created so far. They are freed unless the caller takes `root`
struct Hierarchy {
    __VN_Model *root = vn_allocated(VN_modelAllocate(nullptr));
    std::vector<Branch> branches;

    explicit Hierarchy(const WavefrontFile &file) : branches(makeBranches(file)) {}
    Hierarchy(const Hierarchy &) = delete;
    ~Hierarchy()
    {
        if (root) {
            join();
            vn_foreignModelDispose(&root);
        }
    }
    void join()
    {
        for (Branch &branch : branches)
            if (branch.model && !std::exchange(branch.isPlaced, true))
                VN_modelCreateParentship(root, branch.model);
    }
};
} // namespace

__VN_Model *vn_objectReadWavefront(const char *path, int orderMeshes)
{
    WavefrontFile file;
    if (!readWavefrontFile(path, &file))
        return nullptr;
    const auto isEmpty = [](const WavefrontElement &element) {
        return element.kind == WF_NONE || element.corners.empty();
    };
    if (std::all_of(file.elements.begin(), file.elements.end(), isEmpty)) {
        vn_printMessage(VN_SEVERITY_WARNING, "Nothing to convert.");
        return nullptr;
    }

    tellLostNormals(file);
    const vn_SumUpCollisions told;
    const std::string base = vn_withoutModelSuffix(VN_shortName(path), VN_MODEL_FILE_WAVEFRONT);
    Hierarchy made(file);
    const std::vector<Branch> &branches = made.branches;
    const std::vector<int> names = firstBranches(branches, file.elements.size(), /*withModel=*/false),
                           fathers = firstBranches(branches, file.elements.size(), /*withModel=*/true);
    int counter = 0;
    for (int i = 0; i < int(file.elements.size()); ++i) {
        if (isEmpty(file.elements[i]))
            continue;
        vn_throwIfStopped();
        __VN_Model *model = makeModel(file, file.elements[i], orderMeshes != 0);
        if (!model)
            return nullptr;
        VN_modelChangeName(model, names[i] < 0 ? numbered(base, ++counter).c_str()
                                               : branches[names[i]].group->name.c_str());
        VN_modelCreateParentship(fathers[i] < 0 ? made.root : branches[fathers[i]].model, model);
    }
    made.join();

    __VN_Model *root = withoutLoneFathers(std::exchange(made.root, nullptr));
    VN_modelChangeName(root, (file.object.empty() ? "<" + base + ">" : file.object).c_str());

    return root;
}
