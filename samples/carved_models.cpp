// Makes a scene of models that are cut from each other while they move: a ball eats its way through a cheese, and a die,
// which is a cube within a ball without its pips, turns as if it were one piece.
//
//     carved_models DATABASE
//
// If the scene exists, a new version is saved.

#include "core/construction/boolean_relation.h"
#include "core/database/reldata.h"
#include "core/geometry/boolean.h"
#include "core/geometry/primitive.h"
#include "samples/scene_maker.h"

constexpr int frames = 72;

// Hides the model in pictures; it is still used for calculations.
static __VN_Model *hide(__VN_Model *model)
{
    VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;
    return model;
}

static __VN_Model *carve(const char *name, VN_BooleanOperation operation, __VN_Model *first,
                         __VN_Model *second)
{
    VN_RelAnimBoolData *data = VN_animBoolAllocate();
    data->operation = operation;
    data->materialMode = VN_BOOLEAN_MATERIAL_RESPECTIVE;
    __VN_Model *result = vn_modelMakeBoolean(hide(first), hide(second), data);
    VN_edModelChangeName(result, name);
    return result;
}

// Makes a ball with a long tail: the tunnel that it has eaten so far.
static VN_Mesh *tunnel(float radius, float length)
{
    VN_Mesh *mesh = VN_meshSphere(radius, 20, 40);
    for (int i = 0; i < mesh->nbVertices; ++i)
        if (VN_Vector &position = mesh->vertices[i].position; position.x < -1e-4f)
            position.x -= length;
    vn_meshChanged(mesh);
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    return mesh;
}

static void addCheese()
{
    constexpr float radius = 0.62f, start = -3.4f, end = 3.6f;
    __VN_Material *rind = newMaterial("rind", {0.95f, 0.72f, 0.2f}, 0.3f);
    __VN_Material *inside = newMaterial("inside", {0.98f, 0.9f, 0.55f}, 0.1f);

    __VN_Model *cheese = show(newModel("cheese", VN_MODELTYPE_MESH,
                                       VN_meshCube({2.2f, 1.9f, 1.1f}, {-2.2f, 0, -1.1f}), {}, {0, 0, 0}),
                              rind);
    __VN_Model *passage =
        show(newModel("way", VN_MODELTYPE_MESH, tunnel(radius, 6), {start, 1.15f, 0.65f}), inside);
    __VN_Model *ball = show(
        newModel("ball", VN_MODELTYPE_MESH, VN_meshSphere(radius - 0.03f, 20, 40), {start, 1.15f, 0.65f}),
        newMaterial("ball", {0.8f, 0.12f, 0.1f}, 0.9f));
    for (__VN_Model *model : {passage, ball})
        animate(model, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, start}, {frames, end}});
    carve("eaten_cheese", VN_BOOLEAN_DIFFERENCE, cheese, passage);
}

// Makes small balls in the faces of a cube, from one to six. Those on opposite faces add up to seven.
static VN_Mesh *pips(float side, float radius)
{
    const std::vector<std::vector<VN_Vector>> faces = {
        {{0, 0, 0}},
        {{-1, -1, 0}, {1, 1, 0}},
        {{-1, -1, 0}, {0, 0, 0}, {1, 1, 0}},
        {{-1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, {1, -1, 0}},
        {{-1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, {1, -1, 0}, {0, 0, 0}},
        {{-1, -1, 0}, {-1, 0, 0}, {-1, 1, 0}, {1, -1, 0}, {1, 0, 0}, {1, 1, 0}}};
    Faces polygons;
    VN_Mesh *ball = VN_meshSphere(radius, 10, 20);
    for (size_t face = 0; face < faces.size(); ++face)
        for (const VN_Vector &pip : faces[face]) {
            const float out = (face < 3 ? 1 : -1) * side / 2, right = pip.x * side * 0.24f,
                        up = pip.y * side * 0.24f;
            const size_t axis = face < 3 ? face : 5 - face;
            const VN_Vector position = axis == 0   ? VN_Vector{out, right, up}
                                       : axis == 1 ? VN_Vector{right, out, up}
                                                   : VN_Vector{right, up, out};
            for (int i = 0; i < ball->nbPolygons; ++i) {
                polygons.emplace_back();
                for (int k = 0; k < ball->polygons[i].nbNodes; ++k)
                    polygons.back().push_back(ball->vertices[ball->polygons[i].nodes[k].vertex].position +
                                              position);
            }
        }
    VN_meshDispose(&ball);
    VN_Mesh *mesh = meshOfFaces(polygons);
    VN_newMeshCleanup(mesh, /*distance=*/1e-4f, /*angle=*/0, /*mergeVertices=*/1, /*mergePolygons=*/0,
                      /*neighboursOnly=*/0);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    return mesh;
}

static void addDie()
{
    constexpr float side = 1.5f;
    const VN_Vector position = {3.8f, 1.4f, -0.9f}, half = {side / 2, side / 2, side / 2};
    __VN_Material *ivory = newMaterial("ivory", {0.93f, 0.92f, 0.88f}, 0.8f);
    __VN_Model *root = newModel("die", VN_MODELTYPE_NULL, nullptr, position, {20, 10, 35});
    __VN_Model *cube = newModel("cube", VN_MODELTYPE_MESH, VN_meshCube(half, -half), {}, {}, root);
    __VN_Model *round =
        newModel("round", VN_MODELTYPE_MESH, VN_meshSphere(0.7f * side, 40, 60), {}, {}, root);
    __VN_Model *dots = newModel("pips", VN_MODELTYPE_MESH, pips(side, 0.13f), {}, {}, root);
    show(root);
    VN_materialAssociate(cube, ivory);
    VN_materialAssociate(round, ivory);
    VN_materialAssociate(dots, newMaterial("black", {0.05f, 0.05f, 0.06f}, 0.4f));
    animate(root, VN_FCV_MODEL_ROTATION_Y, VN_INTERP_LINEAR, {{1, 0}, {frames + 1, 360}});
    carve("whole_die", VN_BOOLEAN_DIFFERENCE, carve("rounded_cube", VN_BOOLEAN_INTERSECTION, cube, round),
          dots);
}

static void makeModels(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(480, 320);
    aim({2, 4, 9.5f}, {0.9f, 1, 0});
    addLight("key", VN_LIGHT_POINT, {-5, 9, 9}, {0.95f, 0.92f, 0.85f}, /*shadow=*/true);
    addLight("fill", VN_LIGHT_POINT, {8, 5, 6}, {0.3f, 0.33f, 0.4f}, /*shadow=*/false);
    addRoom();
    addCheese();
    addDie();
    save(database, scene, "carved_models");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "carved_models DATABASE",
                      [](int database, const fs::path &) { makeModels(database); });
}
