#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/database/chunks.h"
#include "core/database/elementfile.h"
#include "core/database/hieranim.h"
#include "core/database/model_node.h"
#include "core/deform/lattice.h"
#include "core/matter/light.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/picture/picture.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_appearance.h"
#include "tests/database/sample_files.h"

// Element files come from anywhere. Whatever is in them, a reader must end, with what it could make of them, and
// touch nothing that isn't its own: the sanitizers tell.

struct DamagedFile {
    const char *name;
    std::string (*whole)();
    void (*read)(FILE *file);
};

static void readModel(FILE *file)
{
    if (__VN_Model *model = VN_fdmodelBinaryRead(file, nullptr, 0))
        vn_hierarchyDispose(&model);
}

static void readShapes(FILE *file)
{
    __VN_Model *model = sampleShapeModel();
    piped(file, [&] { VN_shapeBinaryRead("shape", model); });
    VN_modelDispose(&model, 0);
}

static void readClusterKeys(FILE *file)
{
    __VN_Model *model = sampleShapeModel();
    piped(file, [&] { VN_clusterAnimBinaryRead("cluster", model); });
    VN_modelDispose(&model, 0);
}

static void readLattices(FILE *file)
{
    int count = 0;
    VN_Lattice **lattices = nullptr;
    piped(file, [&] { lattices = VN_latticeReadBinaryFile("lattice", &count); });
    for (int i = 0; i < count; ++i)
        VN_latticeDispose(&lattices[i]);
    free(lattices);
}

static void readCurve(FILE *file)
{
    fcurve *curve = nullptr;
    VN_fcurveBinaryRead(file, &curve, nullptr);
    VN_fcurveDispose(&curve);
}

static void readHierarchyAnimation(FILE *file)
{
    VN_HierAnim anim;
    vn_hieranimBinaryRead(nullptr, &anim, file);
    VN_hieranimDispose(&anim);
}

static void readMaterial(FILE *file)
{
    piped(file, [] {
        if (__VN_Material *material = VN_materialReadBinaryFile("material"))
            disposeMaterial(material);
    });
}

static void readTexture2d(FILE *file)
{
    piped(file, [] {
        if (__VN_LclMap *texture = VN_textureReadBinaryFile("texture"))
            VN_txt2dDispose(nullptr, &texture);
    });
}

static void readTexture3d(FILE *file)
{
    piped(file, [] { VN_txt3dFree(nullptr, VN_texture3DReadBinaryFile("texture")); });
}

static void readCamera(FILE *file)
{
    piped(file, [] { disposeCamera(VN_cameraReadBinaryFile("camera")); });
}

static void readLight(FILE *file)
{
    piped(file, [] { VN_lightDispose(VN_lightReadBinaryFile("light")); });
}

static std::string samplePicture()
{
    uint8_t red[60], other[60] = {};
    for (int i = 0; i < 60; ++i)
        red[i] = uint8_t(i % 20 < 9 ? i : 7);
    VN_Picture picture = {20, 3, 1, 3, 0, red, other, other, red};
    return bytesOf([&](FILE *file) { VN_fdpictureWrite(file, &picture, nullptr); });
}

// By scanline into rows of exactly its width: what is written beyond them shows.
static void readPicture(FILE *file)
{
    VN_Picture picture;
    float version;
    char comment[81];
    chanals *packets;
    if (!VN_fdpictureOpenFile(file, &picture, &version, comment, &packets))
        return;

    std::vector<uint8_t> rows[4];
    for (std::vector<uint8_t> &row : rows)
        row.resize(picture.width);
    picture.red = rows[0].data();
    picture.green = rows[1].data();
    picture.blue = rows[2].data();
    picture.alpha = rows[3].data();
    for (int row = 0; row < picture.height && VN_scanlineRead(file, packets, &picture); ++row)
        ;
    VN_pictureClose(nullptr, packets);
}

static const DamagedFile kinds[] = {
    {"picture", samplePicture, readPicture},
    {"model", [] { return sampleModelFile(3.7f, false); }, readModel},
    {"model with codes", [] { return sampleModelFile(3.7f, true); }, readModel},
    {"model of 2.5", [] { return sampleModelFile(2.5f, false); }, readModel},
    {"shape", sampleShapeFile, readShapes},
    {"cluster keys", sampleClusterFile, readClusterKeys},
    {"lattice", sampleLatticeFile, readLattices},
    {"material", sampleMaterialFile, readMaterial},
    {"2D texture", sampleTexture2dFile, readTexture2d},
    {"3D texture", sampleTexture3dFile, readTexture3d},
    {"camera", sampleCameraFile, readCamera},
    {"spot light", [] { return sampleLightFile(VN_LIGHT_SPOT); }, readLight},
    {"sun", [] { return sampleLightFile(VN_LIGHT_SUN); }, readLight},
    {"function curve", sampleCurveRecord, readCurve},
    {"hierarchy animation", sampleHierarchyBlock, readHierarchyAnimation},
};

static void readBytes(const DamagedFile &kind, const std::string &bytes)
{
    readFrom(bytes, [&](FILE *file) {
        kind.read(file);
        return 0;
    });
}

TEST(DamagedFiles, CutAtEveryLength)
{
    for (const DamagedFile &kind : kinds) {
        SCOPED_TRACE(kind.name);
        const std::string whole = kind.whole();
        ASSERT_GT(whole.size(), 20u);
        for (size_t length = 0; length < whole.size(); ++length)
            readBytes(kind, whole.substr(0, length));
    }
}

// More rounds by hand: LUMACAST_DAMAGE_ROUNDS=1000000
TEST(DamagedFiles, WithBytesChangedAtRandom)
{
    const char *wanted = getenv("LUMACAST_DAMAGE_ROUNDS");
    const int rounds = wanted ? atoi(wanted) : 2000;

    for (const DamagedFile &kind : kinds) {
        const std::string whole = kind.whole();
        for (int round = 0; round < rounds; ++round) {
            std::mt19937 random(round);
            std::string bytes = whole;
            for (int changes = 1 + random() % 4; changes > 0; --changes) {
                // The header is tested by itself; extreme values find more than any others.
                const size_t at = 88 % whole.size() + random() % (whole.size() - 88 % whole.size());
                const char extremes[] = {0, 1, '\x7F', '\x80', '\xFF', char(random())};
                bytes[at] = extremes[random() % sizeof(extremes)];
            }
            if (getenv("LUMACAST_DAMAGE_TRACE"))
                fprintf(stderr, "%s %d\n", kind.name, round);
            readBytes(kind, bytes);
        }
    }
}
