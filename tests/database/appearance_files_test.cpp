/*
 * Checks that materials, textures, cameras and lights survive a trip through binary element files,
 * and that records of older versions are turned into present settings. A table of element kinds
 * drives the round trip: sample bytes are read, written again through the pipe and compared. For
 * the older versions, OldRecord builds a record field by field, and a test hands its bytes to one
 * reader and looks at the result. Some of this works through globals such as VN_pipe, VN_bitPlanes
 * and the list of constraints, so a change there outlives the test unless it is put back.
 */
#include <gtest/gtest.h>
#include <string.h>
#include <time.h>

#include <tuple>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/records.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"
#include "tests/database/current_scene.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_appearance.h"

// ---- Files are read back as they were written

struct ElementKind {
    const char *name;
    std::string (*content)();
    int (*again)(FILE *file); // reads a record from the stream, and writes it back to that stream
};

// Takes ownership of the record and disposes of it after writing. Callers read the record while
// the arguments are evaluated, so reading is over before VN_pipe is turned to the output.
template <class Record, class Write, class Dispose>
static int writeRecordAgain(FILE *file, Record *read, Write write, Dispose dispose)
{
    // A failed read gives 0, which the test's comparison with 1 reports for that kind.
    if (!read)
        return 0;
    VN_pipe = file;
    const int written = write("again", 3.7f, read);
    dispose(read);
    return written;
}

static int writeLightAgain(FILE *file)
{
    return writeRecordAgain(file, VN_lightReadBinaryFile("lamp"), VN_lightWriteBinaryFile, VN_lightDispose);
}

static const ElementKind files[] = {
    {"material", sampleMaterialFile,
     [](FILE *file) {
         __VN_Material *material = VN_materialReadBinaryFile("wall");
         // A null material passes here, so that the failure is reported once, by the 0 that
         // writeRecordAgain returns.
         EXPECT_TRUE(!material || !material->texture2D); // textures are elements with files of their own
         return writeRecordAgain(file, material, VN_materialWriteBinaryFile, disposeMaterial);
     }},
    {"2D texture", sampleTexture2dFile,
     [](FILE *file) {
         // The helper calls dispose with the record alone, so the lambda supplies the other
         // argument and passes the address of the pointer.
         return writeRecordAgain(file, VN_textureReadBinaryFile("bricks"), VN_textureWriteBinaryFile,
                                 [](__VN_LclMap *texture) { VN_txt2dDispose(nullptr, &texture); });
     }},
    {"3D texture", sampleTexture3dFile,
     [](FILE *file) {
         return writeRecordAgain(file, VN_texture3DReadBinaryFile("oak"), VN_texture3DWriteBinaryFile,
                                 [](__VN_Texture3D *texture) { VN_txt3dFree(nullptr, texture); });
     }},
    {"camera", sampleCameraFile,
     [](FILE *file) {
         return writeRecordAgain(file, VN_cameraReadBinaryFile("eye"), VN_cameraWriteBinaryFile,
                                 [](VN_Camera *camera) { disposeCamera(camera); });
     }},
    {"point light", [] { return sampleLightFile(VN_LIGHT_POINT); }, writeLightAgain},
    {"spot light", [] { return sampleLightFile(VN_LIGHT_SPOT); }, writeLightAgain},
    {"infinite light", [] { return sampleLightFile(VN_LIGHT_INFINITE); }, writeLightAgain},
    {"sun", [] { return sampleLightFile(VN_LIGHT_SUN); }, writeLightAgain},
};

TEST(AppearanceFiles, GiveTheSameBytesWhenWrittenAgain)
{
    for (const ElementKind &kind : files) {
        const std::string content = kind.content();
        // Two streams are open at once: bytesOf collects what goes to out, while readFrom offers
        // the sample as in.
        const std::string again = bytesOf([&](FILE *out) {
            readFrom(content, [&](FILE *in) {
                piped(in, [&] { EXPECT_EQ(1, kind.again(out)) << kind.name; });
                return 0;
            });
        });
        EXPECT_TRUE(content == again) << kind.name;
        // Two empty strings would be equal too, so this shows that there was something to compare.
        EXPECT_GT(content.size(), 200u) << kind.name;
    }
}

// ---- Fields that only older files have

// A record in the form that puts a code before each field.
struct OldRecord {
    std::string bytes;

    // Appends a 16-bit code and then the numbers in the width of T, with no count between them. An
    // empty list leaves just the code. Returning the record lets calls be chained, and their order
    // is the order of the fields in the file.
    template <class T>
    OldRecord &add(int code, std::initializer_list<T> numbers)
    {
        bytes += bytesOf([&](FILE *file) {
            BinaryWriter out{file};
            out.write<uint16_t>(uint16_t(code));
            out.write(numbers.begin(), numbers.size());
        });
        return *this;
    }
    OldRecord &add(int code, const char *text)
    {
        // T can't be deduced from empty braces, so it is named. This writes the code alone, and
        // the text follows with its closing zero.
        add<int16_t>(code, {});
        bytes += std::string(text) + '\0';
        return *this;
    }

    template <class Read>
    auto read(float version, Read reader) const
    {
        // The two zero bytes stand where the next code would be and read as code 0, after the last
        // field. They go into a copy, so the record itself can still be extended or read again.
        return readFrom(bytes + std::string(2, 0), [&](FILE *file) {
            RecordReader in{{file, version}};
            return reader(in);
        });
    }
};

TEST(AppearanceFiles, OldTexturesGetTodaysSettings)
{
    // Field 19 gives the masking. The record says nothing about blending, yet the reader must set
    // it to 1.
    __VN_LclMap *mask = OldRecord().add<int16_t>(19, {2}).read(2.5f, vn_textureBinaryRead);
    EXPECT_EQ(2, mask->masking);
    EXPECT_EQ(1, mask->blending);
    VN_txt2dDispose(nullptr, &mask);

    // The result takes its refMap from field 16, 0.25, and not from the 0.5 in field 11.
    __VN_LclMap *reflection = OldRecord()
                                  .add<int16_t>(10, {VN_T2D_TRACED_REFLECTION})
                                  .add<float>(11, {0.5f})
                                  .add<float>(16, {0.25f})
                                  .read(3.7f, vn_textureBinaryRead);
    EXPECT_EQ(0, reflection->ambient);
    EXPECT_EQ(0, reflection->blending);
    EXPECT_EQ(0.25f, reflection->refMap);
    VN_txt2dDispose(nullptr, &reflection);

    // Old ramps have three colours, here with the second at 0.6. They become five.
    __VN_Texture3D *solid = OldRecord()
                                .add<float>(7, {0, 0, 0})
                                .add<float>(8, {0.5f, 0, 0})
                                .add<float>(9, {1, 1, 0})
                                .add<float>(10, {0.6f})
                                .add<int16_t>(33, {1})
                                .read(2.0f, vn_texture3DBinaryRead);
    // The new colours lie midway between the old ones: red 0, 0.5 and 1 give 0.25 and 0.75 in
    // between. The positions follow the same way: 0.6 / 2 = 0.3 before the old second colour, and
    // (0.6 + 1) / 2 = 0.8 after it.
    EXPECT_EQ(0.25f, solid->colors[1].red);
    EXPECT_EQ(0.75f, solid->colors[3].red);
    EXPECT_FLOAT_EQ(0.3f, solid->fct1);
    EXPECT_FLOAT_EQ(0.6f, solid->fct2);
    EXPECT_FLOAT_EQ(0.8f, solid->fct3);
    EXPECT_EQ(2, solid->effectMapping); // always, whatever the file holds
    VN_txt3dFree(nullptr, solid);
}

TEST(AppearanceFiles, MaterialsOfOldFilesHaveOneReflectionAndNoColoursOfPoints)
{
    __VN_Material *material = OldRecord()
                                  .add(1, "a name that is longer than materials may have")
                                  .add<int16_t>(2, {VN_SHADING_CONSTANT})
                                  .add<float>(9, {0.3f, 0.6f, 0.9f})
                                  .read(2.5f, vn_materialBinaryRead);
    // Three reflections go in and a single one comes out: 0.6 is the mean of 0.3, 0.6 and 0.9, and
    // also the middle value.
    EXPECT_FLOAT_EQ(0.6f, material->reflect);
    EXPECT_EQ(VN_SHADING_CONSTANT, material->shadingModel);
    // 29 characters are kept, and the rest of the name is dropped without failing the read.
    EXPECT_STREQ("a name that is longer than ma", material->name);
    disposeMaterial(material);
}

TEST(AppearanceFiles, ShadersAreToldByTheirNames)
{
    // A record without a name, or with the name "NULL", is no shader. In a light's record, though, "NULL" may be the
    // name of a shader.
    uint16_t codes[] = {1, 2, 3, 4, 0};
    vn_Prototypes table = {};
    // The table only points to the codes, so the array has to live as long as the table is in use.
    table.codes[RECORD_SHADER] = codes;

    const std::string none = bytesOf([](FILE *file) {
        RecordWriter out{{file, 3.7f}};
        vn_udfWrite(out, nullptr);
    });
    // A null shader is still written, as 13 zero bytes. The first one reads as an empty name,
    // which is why putting "NULL" in front gives a complete record with that name.
    EXPECT_EQ(std::string(13, 0), none);
    const std::string null = "NULL" + none;

    // The second and third cases have the same bytes. Whether the reader is given the table of
    // codes decides if "NULL" means no shader or is kept as a name.
    for (const auto &[bytes, listed, kept] :
         {std::tuple(none, true, false), std::tuple(null, true, false), std::tuple(null, false, true)})
        readFrom(bytes, [&, listed = listed, kept = kept](FILE *file) {
            RecordReader in{{file, 3.7f}, listed ? &table : nullptr};
            __VN_UDF *shader = nullptr;
            EXPECT_TRUE(vn_udfRead(in, &shader, VN_CHAP_LIGHT_SHADERS));
            EXPECT_EQ(kept, shader != nullptr);
            // The stream must not count as ended after a record that holds no shader, or whatever
            // follows it would be lost.
            EXPECT_FALSE(in.ended);
            VN_udfDispose(shader);
            return 0;
        });
}

// ---- Cameras and lights

static VN_Camera *cameraOf(const OldRecord &record)
{
    // The camera starts with the values of a new one, and fields absent from the record keep them.
    // The caller disposes of it.
    VN_Camera *camera = VN_newCamera("eye", VN_CAMERA_PERSPECTIVE);
    readFrom(record.bytes, [=](FILE *file) { return VN_cameraBinaryRead(file, camera); });
    return camera;
}

TEST(AppearanceFiles, OldCamerasMayFollowModels)
{
    OldRecord record;
    record.add<int16_t>(3, {3, 7});
    // The model's name belongs to field 3 and has no code of its own, so it is appended directly
    // after the two numbers.
    record.bytes += std::string("train") + '\0';
    record.add<int16_t>(18, {5});
    VN_PositionConstraint *former = vn_cnstrLst;
    VN_Camera *camera = cameraOf(record);
    // A new head of the list shows that a constraint was added. The assertion stops the test
    // before the lines below look at an older constraint or at null.
    ASSERT_NE(former, vn_cnstrLst);
    EXPECT_STREQ("train", vn_cnstrLst->target);
    EXPECT_EQ(camera, vn_cnstrLst->owner);
    EXPECT_EQ(VN_CAMERA_POSITION, vn_cnstrLst->kind);
    EXPECT_EQ(100, camera->position.z); // the file has no position, so that of a new camera stays
    // This field comes after the name, so it is right only if the reader took exactly the bytes of
    // "train" and its zero.
    EXPECT_EQ(5, camera->fileFlag);
    disposeCamera(camera);
}

using LightFiles = CurrentScene;

TEST_F(LightFiles, BringLightsIntoTheScene)
{
    // The name comes before the type here, so the reader has to hold it until it can make the
    // light. A name after the type is ignored.
    const OldRecord record = OldRecord()
                                 .add(1, "lamp")
                                 .add<int16_t>(2, {VN_LIGHT_POINT})
                                 .add(1, "too late")
                                 .add<int16_t>(14, {VN_SELECTED_HEAD})
                                 .add<int16_t>(13, {VN_SHOW_GHOSTED});
    light *read = nullptr;
    readFrom(record.bytes, [&](FILE *file) { return VN_lightBinaryRead(file, &read); });
    ASSERT_NE(nullptr, read);
    EXPECT_STREQ("lamp", read->name);
    __VN_GrafNode *node = VN_findGlData(list, read, VN_GRAF_POINT);
    ASSERT_NE(nullptr, node);
    EXPECT_EQ(node, list->lastSelected);
    EXPECT_EQ(VN_SHOW_GHOSTED, node->display);
    VN_lightDispose(read);

    // A record without the type of the light gives no light.
    readFrom(OldRecord().add(1, "lamp").bytes, [&](FILE *file) { return VN_lightBinaryRead(file, &read); });
    // The pointer still had the address of the disposed light before this read, so null means that
    // the reader cleared it.
    EXPECT_EQ(nullptr, read);
}

// The file has 32 bits for the date, which end in 2038.
TEST(AppearanceFiles, TheSunKeepsItsPlaceOnLaterDates)
{
    light *sun = VN_lightAllocate(VN_LIGHT_SUN);
    const int64_t later = 2500000000; // 22 March 2049
    // The value is above 2147483647, the largest that a signed 32-bit number can hold.
    sun->sun->time = later;
    const std::string bytes = pipedBytes([=] { return VN_lightWriteBinaryFile("sun", 3.7f, sun); });
    VN_lightDispose(sun);
    readFrom(bytes, [&](FILE *file) {
        piped(file, [&] { sun = VN_lightReadBinaryFile("sun"); });
        return 0;
    });
    const time_t read = sun->sun->time;
    tm a, b;
    // Passing the address of an int64_t compiles only where time_t is that same type.
    gmtime_r(&later, &a);
    gmtime_r(&read, &b);
    // The year is left out, as it may change. Day 80 of the year, counted from 0, at 04:26 UTC
    // must come back.
    EXPECT_EQ(std::tuple(a.tm_yday, a.tm_hour, a.tm_min), std::tuple(b.tm_yday, b.tm_hour, b.tm_min));
    VN_lightDispose(sun);
}

TEST(WireColours, AreTheSameOnEveryDisplay)
{
    // The number of planes is global and is restored at the end. The checks are EXPECT and not
    // ASSERT, since an early return would skip that.
    const int former = VN_bitPlanes;
    VN_bitPlanes = 24;
    for (const auto &[index, palette] : {std::pair(5, 3), std::pair(0, 7), std::pair(21, 1)}) {
        const int colour = VN_mapIndexToWireColour(index, palette);
        // The second argument chooses the half to return: 1 for the index, 0 for the palette.
        EXPECT_EQ(index, VN_mapWireToIndexColour(colour, 1));
        EXPECT_EQ(palette, VN_mapWireToIndexColour(colour, 0));
    }
    EXPECT_EQ(VN_color1 | VN_select7WM, vn_mapLineColour(0)); // neither the colour nor the palette is valid

    VN_bitPlanes = 8;
    // With 8 planes the index is not recovered: the reverse mapping below gives index 0 for colour
    // 9, and only a palette, 4.
    EXPECT_EQ(VN_color1 + 8, VN_mapIndexToWireColour(3, 4));
    EXPECT_EQ(0, VN_mapWireToIndexColour(9, 1));
    EXPECT_EQ(4, VN_mapWireToIndexColour(9, 0));
    EXPECT_EQ(VN_select7WM, vn_mapLineColour(15));
    EXPECT_EQ(14, vn_mapLineColour(14));
    VN_bitPlanes = former;
}
