/*
 * Keeps the field codes of each kind of record in the order in which they stand in files, and
 * writes and reads the table that describes this order. For writing, the layouts serve both the
 * table and, through recordLayout, the records themselves, so both must be written with the same
 * version. For reading, the file's own table counts instead: vn_readRecordTag fetches it if its
 * tag comes first, and eachField then follows its lists. A field that the program doesn't know is
 * passed over by vn_fileSkipField.
 */
#include "core/database/elementfile/records.h"

#include <stdlib.h>
#include <string.h>
#include <utility>

// A limit for "from this version on": versions are floats, and no version lies in between.
static constexpr double from(double version)
{
    return version - 1e-9;
}

// The codes of fields. Their meaning stands in the function that reads and writes the fields of the kind (records.h).

static constexpr FieldGroup modelFields[] = {
    {0, {1, 2, 3, 12, 4, 5, 6, 7, 8, 9, 14, 16, 17, 18, 19, 20, 21, 22}},
    {2.65, {23, 24}},
    {2.69904, {25}},
    {from(3.089), {0x041A, 0x021B}},
    {from(3.49089), {0xFF1C}},
    {from(3.4909), {0xFF1D, 0xFF1E, 0xFF1F, 0xFF20}},
    {from(3.7), {0x0821, 0xFF22}}, // readers that don't know them skip them by the sizes in their codes
    {0, {10, 11}},                 // children and siblings come last
};
// The order is that of the data in the file, not that of the numbers: here field 8 comes first and
// the keys, field 7, before the settings 3 to 6.
static constexpr FieldGroup splineFields[] = {{0, {8, 1, 7, 3, 4, 5, 6}}};
static constexpr FieldGroup splineKeyFields[] = {{0, {1, 2, 3, 4, 5, 6}}};
static constexpr FieldGroup patchFields[] = {
    {0, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}},
    {2.65, {17, 18, 19, 20, 21, 22, 23, 24, 25}},
};
static constexpr FieldGroup faceFields[] = {{2.99903, {3}}, {0, {1, 2}}, {2.99903, {4}}};
static constexpr FieldGroup meshFields[] = {{0, {6, 2, 7, 8, 9}}};
static constexpr FieldGroup vertexFields[] = {{0, {1, 4}}};
static constexpr FieldGroup polygonFields[] = {{0, {2, 3}}, {2.65, {4}}};
// 0x0405 is field 5 with 4 bytes. The other codes contain no size, so a reader that doesn't know
// them can't pass over their data.
static constexpr FieldGroup cornerFields[] = {{0, {3, 2, 4, 0x0405}}};
static constexpr FieldGroup edgeFields[] = {{0, {4, 3}}};
static constexpr FieldGroup materialFields[] = {
    {0, {1, 2, 14, 15, 3, 4, 5, 6, 7, 13, 11, 16, 17, 18, 19, 20}},
    {2.65, {21, 22, 23}},
    {0, {0x0218, 0xFF19}},
};
// Fields 17 and 19 are no longer written, but texture2d_file.cpp still reads them, so their
// numbers can't be used again.
static constexpr FieldGroup texture2dFields[] = {
    {0, {1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15,
         16, 18, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31}},
    {2.62, {32, 33, 34, 35}},
    {2.65, {36, 37, 50, 0x0233, 0x0234}},
    {0, {0xFF35}},
};
static constexpr FieldGroup texture3dFields[] = {
    {0,
     {1, 2, 3, 4, 5, 22, 23, 24, 25, 26, 10, 27, 28, 11, 12, 13, 14, 15, 16, 17, 18, 19, 21, 29, 31, 32, 33}},
    {2.65, {34, 35}},
    {0, {0xFF24}},
};
static constexpr FieldGroup matterFields[] = {{0, {1, 2, 3, 4, 5, 6, 7}}};
static constexpr FieldGroup jointDynamicsFields[] = {{0, {1}}};
static constexpr FieldGroup envelopeJointFields[] = {
    {0, {1, 5, 4, 7, 8, 9, 11, 12, 13, 14, 15, 16, 17, 18, 20, 21}}};
static constexpr FieldGroup envelopeVertexFields[] = {{0, {1, 3, 4, 6}}};
static constexpr FieldGroup clusterFields[] = {{0, {1, 2, 3, 4}}};
static constexpr FieldGroup metaballFields[] = {{0, {4, 5, 6, 7}}};
static constexpr FieldGroup metaSystemFields[] = {{0, {1, 2, 3, 4, 5}}};
static constexpr FieldGroup metaGroupFields[] = {{0, {1, 2}}};
static constexpr FieldGroup metaBlendFields[] = {{0, {1}}};
static constexpr FieldGroup shaderFields[] = {{0, {1, 2, 3, 4}}};
static constexpr FieldGroup nurbsCurveFields[] = {
    {0, {1, 2, 3, 4, 5}}, {2.69, {6, 7}}, {3.0, {0x0208}}, {from(3.7), {0x0209}}};
static constexpr FieldGroup nurbsSurfaceFields[] = {
    {0, {1, 2, 3, 4, 5, 6, 7}},
    {2.69, {8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25}},
    {3.0905, {0xFF1A}},
    {from(3.7), {0x041B}},
};
static constexpr FieldGroup compositeCurveFields[] = {{0, {1, 2}}};

// The order must be that of the table in files.
static constexpr RecordLayout layouts[] = {
    {RECORD_MODEL, modelFields, 0},
    {RECORD_SPLINE, splineFields, 0},
    {RECORD_SPLINE_KEY, splineKeyFields, 0},
    {RECORD_PATCH, patchFields, 0},
    {RECORD_FACE, faceFields, 0},
    {RECORD_MESH, meshFields, 0},
    {RECORD_VERTEX, vertexFields, 0},
    {RECORD_POLYGON, polygonFields, 0},
    {RECORD_CORNER, cornerFields, 0},
    {RECORD_EDGE, edgeFields, 0},
    {RECORD_MATERIAL, materialFields, 0},
    {RECORD_TEXTURE2D, texture2dFields, 0},
    {RECORD_TEXTURE3D, texture3dFields, 0},
    {RECORD_MATTER, matterFields, 0},
    {RECORD_JOINT_DYNAMICS, jointDynamicsFields, 0},
    {RECORD_ENVELOPE_JOINT, envelopeJointFields, 0},
    {RECORD_ENVELOPE_VERTEX, envelopeVertexFields, 0},
    {RECORD_CLUSTER, clusterFields, 0},
    {RECORD_METABALL, metaballFields, 0},
    {RECORD_META_SYSTEM, metaSystemFields, 0},
    {RECORD_META_GROUP, metaGroupFields, 0},
    {RECORD_META_BLEND, metaBlendFields, 0},
    {RECORD_SHADER, shaderFields, 2.65},
    {RECORD_NURBS_CURVE, nurbsCurveFields, 2.65},
    {RECORD_NURBS_SURFACE, nurbsSurfaceFields, 2.65},
    {RECORD_COMPOSITE_CURVE, compositeCurveFields, 2.65},
};

const RecordLayout &recordLayout(int kind)
{
    for (const RecordLayout &layout : layouts)
        if (layout.kind == kind)
            return layout;
    // An unknown kind gets a layout without groups, so that callers needn't check for null, and
    // eachField writes no fields for it.
    static constexpr RecordLayout none = {};
    return none;
}

// Uses the same strict comparison as eachField for writers; if only one of them changed, table and
// records would disagree. Example: the curve field 0x0208 needs more than 3.0, so version 3.0 ends
// its list with 7, and version 3.2 with 0x0208.
std::vector<uint16_t> recordCodes(const RecordLayout &layout, float version)
{
    std::vector<uint16_t> codes;
    for (const FieldGroup &group : layout.groups)
        if (version > group.above)
            codes.insert(codes.end(), group.codes);
    return codes;
}

void VN_prototypeBinaryWrite(FILE *file, float version)
{
    BinaryWriter out{file, version};
    fwrite("PROT", 1, 4, file);

    for (const RecordLayout &layout : layouts) {
        // eachField has the same condition: it writes the records of a kind that is left out here
        // with a code before each field.
        if (!(version > layout.above))
            continue;

        std::vector<uint16_t> codes = recordCodes(layout, version);
        codes.push_back(0);

        out.write<uint16_t>(layout.kind);
        // The count includes the final 0: a corner has the count 5, followed by 3, 2, 4, 0x0405,
        // 0.
        out.write<uint16_t>(codes.size());
        out.write(codes.data(), codes.size());
    }
    // The kind 0 ends the table.
    out.write<uint16_t>(0);
}

vn_Prototypes *vn_prototypeAllocate()
{
    // Zeroed memory, since a null list means that the table doesn't have the kind.
    return static_cast<vn_Prototypes *>(VN_calloc(1, sizeof(vn_Prototypes)));
}

// Kinds whose lists are used; other lists are skipped.
static bool isKnown(int kind)
{
    // The kind comes from the file and becomes an index into codes[32]. RECORD_COMPOSITE_CURVE is
    // 31, the last index that fits, so a further kind needs a larger array.
    return kind == RECORD_SPLINE || (kind >= RECORD_MODEL && kind <= RECORD_COMPOSITE_CURVE);
}

// Expects the file to be just behind the tag. It also returns 0 for a negative count or if memory
// runs out; lists read until then stay in the table, which frees them in vn_prototypeDispose.
int vn_prototypeBinaryRead(FILE *file, vn_Prototypes *table)
{
    BinaryReader in{file};
    std::vector<uint16_t> codes;
    while (const uint16_t kind = in.next<uint16_t>()) {
        const int16_t count = in.next<int16_t>();
        codes.clear();
        for (int i = 0; i < count && !in.ended; ++i)
            codes.push_back(in.next<uint16_t>());
        if (in.ended || count < 0)
            return 0;
        // This comes after the codes were read, since the next kind starts only behind them.
        if (!isKnown(kind))
            continue;

        // One more than in the file, so that a list without its final 0 still ends.
        codes.push_back(0);
        auto *list = static_cast<uint16_t *>(VN_malloc(codes.size() * sizeof(uint16_t)));
        if (!list)
            return 0;
        std::copy(codes.begin(), codes.end(), list);
        // If the file lists a kind twice, the later list replaces the earlier one, which is freed
        // here.
        free(std::exchange(table->codes[kind], list));
    }
    // Tells a table that ends with the kind 0 from one that the end of the file cut off.
    return !in.ended;
}

uint32_t vn_readRecordTag(BinaryReader &in, vn_Prototypes *table)
{
    const uint32_t tag = in.next<uint32_t>();
    if (tag != vn_tableTag || !table)
        return tag;
    // This reads through the same FILE, so `in` continues right behind the table.
    vn_prototypeBinaryRead(in.file, table);
    return in.next<uint32_t>();
}

void vn_prototypeDispose(vn_Prototypes **table)
{
    if (!table || !*table)
        return;
    // Kinds that the table doesn't have are null, which free() ignores.
    for (uint16_t *list : (*table)->codes)
        free(list);
    free(*table);
    *table = nullptr;
}

int vn_fileSkipField(FILE *file, int code)
{
    BinaryReader in{file};
    // Code 0x0821 gives 8 bytes, 0xFF22 gives 255, so that the length is read first, and 17 gives
    // 0.
    const int size = code >> 8 & 0xFF;
    if (size == 0)
        return 0;

    const int32_t bytes = size == 255 ? in.next<int32_t>() : size;
    // The length comes from the file. If it is zero or negative, nothing is skipped, but the field
    // still counts as passed over.
    if (bytes > 0)
        in.skip(bytes);
    return 1;
}
