/*
 * Sends shape keys, cluster keys, lattices and hierarchy animation through their binary forms and
 * checks what arrives in the model. Where a test writes the result again, the bytes must equal
 * those that were read, which also covers fields that no expectation names. Functions that take a
 * file name get their FILE through the globals VN_pipedFiles and VN_pipe, which piped and written
 * set around the call. The functions for a bare block get the FILE as an argument from readFrom or
 * bytesOf.
 */
#include <gtest/gtest.h>
#include <string.h>

#include <utility>

#include "core/database/elementfile.h"
#include "core/database/hieranim.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/move_points.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_files.h"
#include "tests/database/sample_models.h"

// Files that add keys to existing models.

template <class Act>
static int piped(const std::string &bytes, Act act)
{
    // While VN_pipedFiles is 1, the reader called in act takes its data from the pipe, so the name
    // it gets needs no file on disk. Both globals must be reset afterwards, or later calls by name
    // would still go to this FILE.
    return readFrom(bytes, [&](FILE *file) {
        VN_pipedFiles = 1;
        VN_pipe = file;
        // Kept in a variable, because the globals have to be reset between the call and the
        // return.
        const int result = act();
        VN_pipedFiles = 0;
        VN_pipe = nullptr;
        return result;
    });
}

// The counterpart of piped for writers. It returns the bytes, so the writer's own result is
// checked inside.
template <class Act>
static std::string written(Act act)
{
    return bytesOf([&](FILE *file) {
        VN_pipedFiles = 1;
        VN_pipe = file;
        // EXPECT goes on after a failure, so the globals are reset even then. ASSERT would leave
        // the function with the pipe still set.
        EXPECT_EQ(act(), 1);
        VN_pipedFiles = 0;
        VN_pipe = nullptr;
    });
}

TEST(ShapeFile, BringsKeysAndTheirRestGeometry)
{
    const std::string bytes = sampleShapeFile();
    __VN_Model *model = sampleShapeModel();
    EXPECT_EQ(piped(bytes, [&] { return VN_shapeBinaryRead("shape", model); }), 1);
    EXPECT_EQ(model->nbdef, 3);
    EXPECT_EQ(model->shapeWeight, 1);
    EXPECT_NE(model->orgdef, nullptr);
    // The name has no part in finding the data here, but the model remembers it.
    EXPECT_STREQ(model->shapeFile, "shape");
    EXPECT_EQ(written([&] { return VN_shapeBinaryWrite("shape", model); }), bytes);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// A large mesh may have hundreds of keys.
TEST(ShapeFile, KeysOfAMeshShareTheirPolygons)
{
    __VN_Model *model = VN_modelGetNode(VN_meshGrid(5, 5, 2, 2), VN_MODELTYPE_MESH, "sheet");
    for (const float height : {0.0f, 1.0f, 2.0f}) {
        // Each key is a fresh grid of the same size in which only vertex 7 differs, so the
        // polygons of all keys are equal and can be shared.
        VN_Mesh *key = VN_meshGrid(5, 5, 2, 2);
        key->vertices[7].position.y = height;
        vn_finishMove(VN_MODELTYPE_MESH, key);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, key);
    }
    const std::string bytes = written([&] { return VN_shapeBinaryWrite("shape", model); });
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);

    model = VN_modelGetNode(VN_meshGrid(5, 5, 2, 2), VN_MODELTYPE_MESH, "sheet");
    EXPECT_EQ(piped(bytes, [&] { return VN_shapeBinaryRead("shape", model); }), 1);
    ASSERT_EQ(model->nbdef, 4);
    const auto key = [&](int number) { return static_cast<VN_Mesh *>(model->data[number]); };
    // Without this check the next one would also pass if neither key were folded, since two null
    // pointers are equal.
    EXPECT_NE(vn_foldedSharedMesh(key(2)), nullptr);
    EXPECT_EQ(vn_foldedSharedMesh(key(2)), vn_foldedSharedMesh(key(3)));
    // The rest geometry is taken off so that the model is written without it. The exchange leaves
    // null in the model, so disposing of the mesh here doesn't free it twice.
    auto *rest = static_cast<VN_Mesh *>(std::exchange(model->orgdef, nullptr)); // got from the first key
    VN_meshDispose(&rest);
    EXPECT_EQ(written([&] { return VN_shapeBinaryWrite("shape", model); }), bytes);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST(ShapeFile, OfAnotherKindOfGeometryTouchesNothing)
{
    __VN_Model *model = VN_modelGetNode(sampleCurve(), VN_MODELTYPE_NURBS_CURVE, "wire");
    // The mismatch must be noticed before the model is changed: it keeps its single definition and
    // gets no rest geometry.
    EXPECT_EQ(piped(sampleShapeFile(), [&] { return VN_shapeBinaryRead("shape", model); }), 0);
    EXPECT_EQ(model->nbdef, 1);
    EXPECT_EQ(model->orgdef, nullptr);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST(ClusterFile, BringsTheKeysOfTheClusterThatItNames)
{
    const std::string bytes = sampleClusterFile();
    __VN_Model *model = sampleShapeModel();
    EXPECT_EQ(piped(bytes, [&] { return VN_clusterAnimBinaryRead("cluster", model); }), 1);
    const VN_ClusterData *anim = model->klusters->anim;
    ASSERT_NE(anim, nullptr);
    EXPECT_EQ(anim->nbKeys, 3);
    EXPECT_EQ(anim->kind, 2);
    // The keys form a linked list, so this is entry 17 of the second key.
    EXPECT_EQ(anim->keys->next->entries[17], 117.0f);
    EXPECT_EQ(model->clusterAnim->mode, 1);
    EXPECT_EQ(written([&] { return VN_clusterAnimBinaryWrite("cluster", model, model->klusters); }), bytes);

    // A key that lacks some points of the cluster is refused, since it would move the others to random places.
    model->klusters->nbPoints = 4;
    // Refusing keys isn't a failure of the read: the result is still 1. The count drops from 3 to
    // 0, so the keys of the earlier read don't stay either.
    EXPECT_EQ(piped(bytes, [&] { return VN_clusterAnimBinaryRead("cluster", model); }), 1);
    EXPECT_EQ(model->klusters->anim->nbKeys, 0);

    // The cluster's name is on the heap, so the old one is freed and the new one comes from
    // strdup. A file for a cluster that the model lacks also gives 1.
    free(model->klusters->name);
    model->klusters->name = strdup("another");
    EXPECT_EQ(piped(bytes, [&] { return VN_clusterAnimBinaryRead("cluster", model); }), 1);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST(LatticeFile, ComesBackIntoAModelOrAList)
{
    int count = 0;
    VN_Lattice **lattices = nullptr;
    const std::string bytes = sampleLatticeFile();
    // The lattices leave through the captured variables. The 1 is there because piped needs an int
    // from act.
    piped(bytes, [&] {
        lattices = VN_latticeReadBinaryFile("lattice", &count);
        return 1;
    });
    ASSERT_EQ(count, 2);
    EXPECT_EQ(lattices[0]->points[23].z, 3.0f);
    EXPECT_EQ(lattices[1]->interpX, VN_LATINTERP_BSPLINE);
    const std::string list = bytesOf([&](FILE *file) { VN_latticeBinaryWrite(file, count, lattices); });
    EXPECT_EQ(list, bytes.substr(92)); // after the header and the tag

    __VN_Model *model = VN_modelGetNode(sampleSpline(), VN_MODELTYPE_SPLINE, "curve");
    readFrom(list,
             [&](FILE *file) { return VN_latticeBinaryRead(file, model, /*branch=*/1, nullptr, nullptr); });
    ASSERT_EQ(model->nbBranchLat, 2);
    EXPECT_EQ(model->branchLat[1]->nx, 3);
    EXPECT_EQ(bytesOf([&](FILE *file) { VN_latticeBinaryWrite(file, 2, model->branchLat); }), list);

    // The lattices read from the file belong to the caller, each one and then the array. The model
    // has read its own from the list and disposes of them itself.
    for (int i = 0; i < count; ++i)
        VN_latticeDispose(&lattices[i]);
    free(lattices);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST(HierarchyAnimation, KeepsNamesFathersAndItems)
{
    using namespace std::string_literals;
    const std::string bytes = sampleHierarchyBlock();
    // The s suffix keeps the zero bytes. A plain literal would end at its first byte, which is
    // zero.
    EXPECT_EQ(bytes, "\0\3MODELS\0\0\1root\0\0\2\377\377\0\1arm\0\0\2\0\0\0\0"s);

    VN_HierAnim anim;
    readFrom(bytes, [&](FILE *file) {
        vn_hieranimBinaryRead(nullptr, &anim, file);
        return 0;
    });
    ASSERT_EQ(anim.nbElems, 2);
    EXPECT_EQ(anim.elems[1].fth, 0);
    EXPECT_EQ(VN_hieranimFindElemIndex(&anim, "arm"), 1);
    EXPECT_EQ(VN_hieranimGetName(&anim, 2), nullptr);

    // Allocated with malloc because the animation takes the value over and frees it when disposed
    // of.
    auto *value = static_cast<VN_HaStaticVal *>(malloc(sizeof(VN_HaStaticVal)));
    *value = {12, 0.5f};
    VN_hieranimAddItem(&anim, 1, 1, VN_ATTR_MODEL_ROTATION, 3, 1, value);
    VN_hieranimAddItem(&anim, 1, 2, -1, 0, 0, nullptr);
    // There is no such element, so the caller keeps the value
    VN_hieranimAddItem(&anim, 7, 1, VN_ATTR_MODEL_ROTATION, 3, 1, value);
    EXPECT_EQ(anim.elems[1].nbItems, 2);
    // The type comes from the value itself, here 12. An item without a value has the type -1.
    EXPECT_EQ(VN_hieranimGetType(&anim.elems[1], 0), 12);
    EXPECT_EQ(VN_hieranimGetType(&anim.elems[1], 1), -1);
    // The animation is on the stack, so only its contents go. The value is freed once, since the
    // call for element 7 didn't take it.
    VN_hieranimDispose(&anim);
    EXPECT_EQ(anim.nbElems, 0);
}
