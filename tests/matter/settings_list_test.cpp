// Each member of a material or texture record must be copied and compared. These tests fail for a member that is
// missing in the list of settings. Materials would lose such a member when they are merged, and undo wouldn't notice
// its changes.

#include "core/matter/settings_list.h"

#include <gtest/gtest.h>
#include <string.h>

#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "tests/database/current_scene.h"

namespace
{

using SettingsList = CurrentScene;

// A range of bytes in a record, from offset up to but not including offset + size.
struct Member {
    size_t offset, size;
    bool has(size_t byte) const { return byte >= offset && byte < offset + size; }
};
// The sizeof operand isn't evaluated, so no record is made. A nested name such as
// reflectBlur.table works too, and leaves the rest of reflectBlur under test.
#define MEMBER(record, member)                                                                               \
    Member                                                                                                   \
    {                                                                                                        \
        offsetof(record, member), sizeof(record().member)                                                    \
    }

// A byte is 0 if it belongs to no member. The record lies in a union, since GCC 12 otherwise clears the wrong bytes
// after a large array.
template <class Record>
std::vector<uint8_t> placesOfMembers()
{
    // The constructor fills the bytes without constructing a record. They must all be nonzero
    // beforehand, because the padding is recognised by being cleared.
    union Alone {
        Record record;
        Alone() { memset(static_cast<void *>(this), 0xFF, sizeof *this); }
    } record;
    // Zeroes just the padding, so the bytes of members keep their 0xFF.
    __builtin_clear_padding(&record);
    const auto *bytes = reinterpret_cast<const uint8_t *>(&record);
    return {bytes, bytes + sizeof record};
}

// Changes the record four bytes at a time, except for these members. The new values are 3.0, or large integers
template <class Record, class Copy, class Equal>
void expectEachCounts(const Record &usual, const std::vector<Member> &noSettings, Copy copy, Equal isEqual)
{
    // The caller's copy function gets the changed record and a check, which it must call while its
    // copy still exists. The size of the record must be a multiple of 4, or the last word would
    // reach past the end of this vector.
    const std::vector<uint8_t> used = placesOfMembers<Record>();
    // Padding is left out since copying and comparing may ignore it, and the members in noSettings
    // since they aren't expected to be copied or compared.
    const auto isSetting = [&](size_t byte) {
        return used[byte] &&
               std::none_of(noSettings.begin(), noSettings.end(), [=](Member m) { return m.has(byte); });
    };

    int changes = 0;
    for (size_t word = 0; word < sizeof(Record); word += 4) {
        // Starting from the usual record each time means that a difference can only come from the
        // current word.
        Record changed = usual;
        std::vector<size_t> bytes;
        for (size_t byte = word; byte < word + 4; ++byte)
            if (isSetting(byte)) {
                // Four such bytes make a float of about 3.004 or the integer 1077952576. Small
                // members that share a word are changed together, and bytes of excluded members in
                // it stay as they were.
                reinterpret_cast<uint8_t *>(&changed)[byte] = 0x40;
                bytes.push_back(byte);
            }
        // The word is all padding or excluded members, so the records would be equal.
        if (bytes.empty())
            continue;

        ++changes;
        EXPECT_FALSE(isEqual(usual, changed)) << "the member at byte " << word << " isn't compared";
        copy(changed, [&](const Record &copied) {
            for (const size_t byte : bytes)
                EXPECT_EQ(0x40, reinterpret_cast<const uint8_t *>(&copied)[byte])
                    << "the member at byte " << byte << " isn't copied";
        });
    }
    // Guards against a test that passes because nearly everything was excluded: at least 21 words
    // must have been changed.
    EXPECT_GT(changes, 20);
}

TEST_F(SettingsList, HoldsEachMemberOfMaterials)
{
    using M = __VN_Material;
    // The record has no defined contents until VN_materialInitialize has run, and the comparisons
    // need a fixed start.
    __VN_Material usual;
    VN_materialInitialize(&usual);
    // Pointers such as materialShader have to be in the list of exceptions, because 0x40 bytes
    // would make an invalid address of them. A new member that is no setting must be added here,
    // or the test fails for it.
    expectEachCounts(
        usual,
        {MEMBER(M, name),
         MEMBER(M, specularTable),
         MEMBER(M, reflectBlur.table),
         MEMBER(M, reflectBlur.index),
         MEMBER(M, transpBlur.table),
         MEMBER(M, transpBlur.index),
         MEMBER(M, renderFlags),
         MEMBER(M, next),
         MEMBER(M, former),
         MEMBER(M, nbTexture2D),
         MEMBER(M, texture2D),
         MEMBER(M, lastTexture2D),
         MEMBER(M, reflectionMap),
         MEMBER(M, texture3D),
         MEMBER(M, work),
         MEMBER(M, decayTable),
         MEMBER(M, flags),
         MEMBER(M, glId),
         MEMBER(M, dirty),
         MEMBER(M, materialShader),
         MEMBER(M, volumeShader),
         MEMBER(M, shadowShader),
         MEMBER(M, alpha),
         MEMBER(M, userData),
         MEMBER(M, deletedUsers)},
        [&](const __VN_Material &changed, auto check) {
            // The copy starts with the usual values, so the changed bytes can only get there
            // through vn_materialTakeLook.
            __VN_Material copy = usual;
            vn_materialTakeLook(&changed, &copy);
            check(copy);
        },
        [](const __VN_Material &a, const __VN_Material &b) { return vn_materialEqual(&a, &b); });
}

TEST_F(SettingsList, HoldsEachMemberOf2DTextures)
{
    using T = __VN_LclMap;
    // The default texture is the usual record here, so it needs no initialisation of its own.
    expectEachCounts(
        VN_defaultMap,
        {MEMBER(T, picName),     MEMBER(T, name),        MEMBER(T, fileName),    MEMBER(T, frameName),
         MEMBER(T, mapEntry),    MEMBER(T, window),      MEMBER(T, windowFrac),  MEMBER(T, uFactor),
         MEMBER(T, vFactor),     MEMBER(T, uOffsetFrac), MEMBER(T, vOffsetFrac), MEMBER(T, uFlip),
         MEMBER(T, vFlip),       MEMBER(T, geo),         MEMBER(T, ctr),         MEMBER(T, txtsup),
         MEMBER(T, uWrapWindow), MEMBER(T, vWrapWindow), MEMBER(T, effectOn),    MEMBER(T, renderAmount),
         MEMBER(T, next),        MEMBER(T, glTexId),     MEMBER(T, glUpdate),    MEMBER(T, shader),
         MEMBER(T, glFlagA),     MEMBER(T, glFlagB),     MEMBER(T, boundMin),    MEMBER(T, boundMax),
         MEMBER(T, boundKey),    MEMBER(T, cylRadius),   MEMBER(T, sphRadius),   MEMBER(T, userData)},
        [](__VN_LclMap &changed, auto check) {
            // Unlike a material, a texture is copied into a new record. It is disposed of after
            // the check, which reads its bytes.
            __VN_LclMap *copy = VN_textureCopy(&changed);
            check(*copy);
            VN_txt2dDispose(/*model=*/nullptr, &copy);
        },
        [](const __VN_LclMap &a, const __VN_LclMap &b) { return vn_textureEqual(&a, &b); });
}

TEST_F(SettingsList, HoldsEachMemberOf3DTextures)
{
    using T = __VN_Texture3D;
    expectEachCounts(
        VN_defaultTxt3d,
        {MEMBER(T, name), MEMBER(T, txt3d), MEMBER(T, tform), MEMBER(T, effectFlags),
         MEMBER(T, renderFactors), MEMBER(T, udf), MEMBER(T, userData), MEMBER(T, leftAlone)},
        [](__VN_Texture3D &changed, auto check) {
            // VN_txt3dFree takes the pointer itself, whereas VN_txt2dDispose takes its address.
            __VN_Texture3D *copy = VN_texture3DCopy(&changed);
            check(*copy);
            VN_txt3dFree(/*model=*/nullptr, copy);
        },
        [](const __VN_Texture3D &a, const __VN_Texture3D &b) { return vn_texture3DEqual(&a, &b); });
}

} // namespace
