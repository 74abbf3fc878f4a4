/*
 * Turns sample models, shapes, clusters, lattices, curves and animation hierarchies into the bytes
 * that the binary writers produce. Writers that need an open FILE go through bytesOf, the others
 * through pipedBytes. The functions that build their own samples dispose of them once the bytes
 * are collected; modelFile leaves its model to the caller, and sampleShapeModel hands over the one
 * it makes.
 */
#include "tests/database/sample_files.h"

#include <gtest/gtest.h>
#include <string.h>

#include "core/anim/fcurve.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/elementfile/records.h"
#include "core/database/hieranim.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/model/model.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_models.h"

// The parts have a fixed order: header, then the table of codes unless the records carry codes
// themselves, then the mark HRCH and the hierarchy. The header and the records must get the same
// version. A failed check is reported but doesn't stop the function, so bytes are returned even
// then.
std::string modelFile(__VN_Model *model, float version, bool tagged)
{
    return bytesOf([&](FILE *file) {
        RecordWriter out{{file, version}, tagged};
        VN_dbfileWriteBinHeader(file, version, 0x5380F634);
        if (!tagged)
            VN_prototypeBinaryWrite(file, version);
        fwrite("HRCH", 1, 4, file);
        EXPECT_EQ(vn_hierarchyWrite(out, model, {true, false, false, false}), 1);
        EXPECT_FALSE(out.refused);
    });
}

std::string sampleModelFile(float version, bool tagged)
{
    __VN_Model *model = sampleHierarchy();
    const std::string bytes = modelFile(model, version, tagged);
    vn_hierarchyDispose(&model);
    return bytes;
}

__VN_Model *sampleShapeModel()
{
    __VN_Model *model = VN_modelGetNode(sampleSpline(), VN_MODELTYPE_SPLINE, "curve");
    kluster *cluster = VN_klusterAddToList(model, strdup("ends"), /*makesElement=*/0);
    cluster->nbPoints = 2;
    // The first index stays 0 from the zeroed memory. With 3 as the second, the cluster holds the
    // first and last of the spline's four keys.
    cluster->indexes = static_cast<int32_t *>(VN_calloc(2, sizeof(int32_t)));
    cluster->indexes[1] = 3;
    return model;
}

std::string sampleShapeFile()
{
    __VN_Model *model = sampleShapeModel();
    // Each call of sampleSpline takes fresh coordinates, so the added shapes and the original all
    // differ.
    for (int i = 0; i < 2; ++i)
        VN_modelAddDefinition(model, model->type, sampleSpline());
    model->orgdef = sampleSpline();
    model->shapeWeight = 1;
    const std::string bytes = pipedBytes([&] { return VN_shapeBinaryWrite("shape", model); });
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    return bytes;
}

std::string sampleClusterFile()
{
    __VN_Model *model = sampleShapeModel();
    model->orgdef = sampleSpline();
    model->clusterAnim = VN_clusterAllocate();
    model->clusterAnim->active = 1;
    model->clusterAnim->mode = VN_CLUSTERS_DISPLACE;

    kluster *cluster = model->klusters;
    cluster->anim = VN_clusterDataAllocate();
    cluster->anim->kind = VN_SHAPES_WEIGHTED;
    // Points at the link to fill next, so keys are appended in order without a special case for
    // the first.
    VN_ClusterKey **end = &cluster->anim->keys;
    for (int i = 0; i < 3; ++i) {
        *end = VN_clusterKeyAllocate(2, model->type);
        // Nine numbers for each of the cluster's two points. Key 0 gets 0 to 17, key 1 gets 100 to
        // 117 and key 2 gets 200 to 217, so a misplaced value tells where it came from.
        for (int number = 0; number < 18; ++number)
            (*end)->entries[number] = float(100 * i + number);
        end = &(*end)->next;
        ++cluster->anim->nbKeys;
    }
    const std::string bytes =
        pipedBytes([&] { return VN_clusterAnimBinaryWrite("cluster", model, cluster); });
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    return bytes;
}

std::string sampleLatticeFile()
{
    // Sizes, interpolations and corners differ, so that exchanged axes or lattices show.
    VN_Lattice *lattices[] = {
        VN_latticeInitialize(2, 3, 4, VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE, VN_LATINTERP_LINEAR,
                             {-1, -2, -3}, {1, 2, 3}),
        VN_latticeInitialize(3, 2, 2, VN_LATINTERP_BSPLINE, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                             {0, 0, 0}, {5, 6, 7}),
    };
    const std::string bytes =
        pipedBytes([&] { return VN_latticeWriteBinaryFile("lattice", 2, 3.7f, lattices); });
    for (VN_Lattice *&lattice : lattices)
        VN_latticeDispose(&lattice);
    return bytes;
}

std::string sampleCurveRecord()
{
    fcurve *curve = VN_fcurveAllocate(105, nullptr);
    curve->keys = static_cast<VN_Fcvkey *>(VN_calloc(8, sizeof(VN_Fcvkey)));
    curve->nbKeys = 3;
    curve->postExtrap = VN_EXTRAP_CYCLE;
    // Filled by position, so the order of the members in VN_Fcvkey matters. The middle key gets 2
    // and 7 where its neighbours get 0x10 and -1.
    for (int i = 0; i < 3; ++i)
        curve->keys[i] = {float(i),
                          1.5f * i,
                          0.5f,
                          0.25f,
                          3,
                          2,
                          curve,
                          0,
                          int16_t(i == 1 ? 2 : 0x10),
                          int16_t(i == 1 ? 7 : -1),
                          int16_t(i - 1)};
    const std::string bytes = bytesOf([&](FILE *file) { VN_fcurveBinaryWrite(file, curve); });
    VN_fcurveDispose(&curve);
    return bytes;
}

std::string sampleHierarchyBlock()
{
    VN_HierAnim anim;
    VN_hieranimInit(&anim, 0);
    VN_hieranimAddElem(&anim, "root", -1);
    // The 0 is the index of "root", which therefore has to be added first.
    VN_hieranimAddElem(&anim, "arm", 0);
    const std::string bytes = bytesOf([&](FILE *file) { vn_hieranimBinaryWrite("MODELS", &anim, file); });
    VN_hieranimDispose(&anim);
    return bytes;
}
