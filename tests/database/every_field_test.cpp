#include <gtest/gtest.h>
#include <string.h>

#include <algorithm>
#include <vector>

#include "core/database/elementfile.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_appearance.h"

// The file of an element contains each field of its record, except those that are listed here. A new field makes these
// tests fail until the functions that read and write the record, and the table of fields (elementfile/records.cpp),
// know it.

struct ByteRange {
    size_t from, size;
};
// clang-format off
#define PART(member) ByteRange{offsetof(Record, member), sizeof(Record::member)}
#define UPPER_HALF(member) ByteRange{offsetof(Record, member) + 2, 2} // files store 16 bits
// clang-format on

// The record lies in a union, since gcc 12 clears the wrong bytes for records that contain arrays of records.
template <class Record>
static void clearPadding(Record *record)
{
    union Whole {
        Record record;
        char first;
    };
    __builtin_clear_padding(reinterpret_cast<Whole *>(record));
}

// The offset of the first field that differs after writing and reading, or -1. Parts that aren't in files keep the
// values of a new record.
template <class Record>
static ptrdiff_t firstLost(Record *written, const std::vector<ByteRange> &notInFiles,
                           int (*write)(const char *, float, Record *), Record *(*read)(const char *),
                           std::type_identity_t<void (*)(Record *)> dispose)
{
    auto *bytes = reinterpret_cast<char *>(written);
    std::vector<char> filled(sizeof(Record), '?'); // gives floats of 0.75
    for (const ByteRange &part : notInFiles)
        std::copy_n(bytes + part.from, part.size, &filled[part.from]);
    std::copy(filled.begin(), filled.end(), bytes);
    clearPadding(written);

    Record *again = nullptr;
    readFrom(pipedBytes([=] { return write("one", 3.7f, written); }), [&](FILE *file) {
        piped(file, [&] { again = read("one"); });
        return 0;
    });
    if (!again)
        return 0;

    std::vector<char> actual(sizeof(Record));
    clearPadding(again);
    std::copy_n(reinterpret_cast<const char *>(again), sizeof(Record), actual.begin());
    for (const ByteRange &part : notInFiles)
        std::copy_n(bytes + part.from, part.size, &actual[part.from]);

    const auto differs = std::mismatch(actual.begin(), actual.end(), bytes).first;
    const ptrdiff_t offset = differs == actual.end() ? -1 : differs - actual.begin();
    dispose(written);
    dispose(again);
    return offset;
}

TEST(EveryField, OfAMaterialIsInItsFile)
{
    using Record = __VN_Material;
    const std::vector<ByteRange> notInFiles = {
        PART(name),          PART(smoothing),      PART(scale),          PART(ambient.alpha),
        PART(diffuse.alpha), PART(specular.alpha), PART(specularTable),  PART(reflectBlur),
        PART(transpBlur),    PART(renderFlags),    PART(next),           PART(former),
        PART(nbTexture2D),   PART(texture2D),      PART(lastTexture2D),  PART(reflectionMap),
        PART(texture3D),     PART(work),           PART(decayTable),     PART(flags),
        PART(glId),          PART(dirty),          PART(materialShader), PART(volumeShader),
        PART(shadowShader),  PART(alpha),          PART(userData),       PART(deletedUsers)};
    EXPECT_EQ(-1, firstLost(VN_materialAllocate(), notInFiles, VN_materialWriteBinaryFile,
                            VN_materialReadBinaryFile, disposeMaterial));
}

TEST(EveryField, OfASolidTextureIsInItsFile)
{
    using Record = __VN_Texture3D;
    const std::vector<ByteRange> notInFiles = {PART(name),         UPPER_HALF(kind),   UPPER_HALF(nbIter),
                                               PART(txt3d),        PART(tform),        PART(effectFlags),
                                               PART(spareFactorA), PART(spareFactorB), PART(renderFactors),
                                               PART(udf),          PART(userData),     PART(leftAlone)};
    EXPECT_EQ(-1,
              firstLost(VN_texture3DAllocate(), notInFiles, VN_texture3DWriteBinaryFile,
                        VN_texture3DReadBinaryFile, [](Record *texture) { VN_txt3dFree(nullptr, texture); }));
}

TEST(EveryField, OfAPictureTextureIsInItsFile)
{
    using Record = __VN_LclMap;
    const std::vector<ByteRange> notInFiles = {
        PART(picName),     PART(name),         PART(fileName),    PART(frameName),   PART(mapEntry),
        PART(window),      PART(windowFrac),   PART(uFactor),     PART(vFactor),     PART(uOffsetFrac),
        PART(vOffsetFrac), PART(uFlip),        PART(vFlip),       PART(geo),         PART(ctr),
        PART(txtsup),      PART(uWrap),        PART(vWrap),       PART(uWrapWindow), PART(vWrapWindow),
        PART(effectOn),    PART(renderAmount), PART(next),        PART(glTexId),     PART(glUpdate),
        PART(shader),      PART(boundMin),     PART(boundMax),    PART(boundKey),    PART(cylRadius),
        PART(sphRadius),   PART(flag544),      PART(spareAmount), PART(userData)};
    EXPECT_EQ(-1,
              firstLost(VN_textureAllocate(), notInFiles, VN_textureWriteBinaryFile, VN_textureReadBinaryFile,
                        [](Record *texture) { VN_txt2dDispose(nullptr, &texture); }));
}
