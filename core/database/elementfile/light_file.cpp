/*
 * Saves a light as a series of coded fields and reads it back, either into the current scene or
 * from a file of its own. Templates describe most fields once and are given a reader or a writer,
 * so both directions share one layout. Writing follows a table of codes. Reading goes by the code
 * it finds: the kind field creates the light, and a state object keeps what comes earlier or finds
 * no light. Groups of fields report whether they know a code, and otherwise the next group is
 * tried.
 */
#include <stdio.h>
#include <stdlib.h>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/elementfile/records.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/system/status.h"

// The record of a light has no table: a code comes before each field, and 0 ends the record.

static constexpr int lightMagic = 0x5380F639;
static constexpr uint16_t userData = 0xFF28;

// Fields that lightField() and the functions that it calls don't describe
enum LightCode : uint16_t {
    NAME_FIELD = 1,
    KIND_FIELD = 2,
    POSITION_FIELD = 7,
    INTEREST_FIELD = 8,
    SHADER_FIELD = 29
};

struct LightFields {
    int kind; // the kind of lights that have these fields; 0: all
    std::initializer_list<uint16_t> codes;
};

// The order matters to the reader: 1 precedes 2 because the name is kept until the kind creates
// the light, other fields follow 2 because they need that light, and 31 precedes 34 because the
// area type decides how many numbers 34 has. A spot light thus writes 1 to 8, then 9 and 10, then
// the two later groups for all kinds, and no sun fields.
static constexpr LightFields fieldsWritten[] = {
    {0, {1, 2, 3, 4, 5, 6, 7, 8}},
    {VN_LIGHT_SPOT, {9, 10}},
    {0, {16, 17, 18, 19, 20, 21, 23}},
    {VN_LIGHT_SUN, {24, 25, 26, 27, 28}},
    {0, {29, 30, 31, 32, 33, 34, 35, 36, 37, 39, 38}},
};

// Fields with the same description for reading and writing.
template <class Io, class Light>
static bool areaField(Io &io, int code, Light &lig)
{
    auto &shape = lig.areaShape;
    switch (code) {
    case 30:
        return stored<int32_t>(io, lig.area);
    case 31:
        return stored<int32_t>(io, lig.areaType);
    case 32:
        return stored<int32_t>(io, lig.areaSamplesU);
    case 33:
        return stored<int32_t>(io, lig.areaSamplesV);
    // Has 12 numbers for a rectangle (four corners), 4 for a disk, 1 for a sphere and none for
    // other types. The type comes from field 31, which must have been read by now.
    case 34:
        if (lig.areaType == VN_AREA_RECTANGLE)
            for (int corner = 0; corner < 12; corner += 3)
                storedValues(io, shape[corner], shape[corner + 1], shape[corner + 2]);
        else if (lig.areaType == VN_AREA_SPHERE)
            storedValue(io, shape[0]);
        else if (lig.areaType == VN_AREA_DISK)
            storedValues(io, shape[0], shape[1], shape[2]) && storedValue(io, shape[3]);
        return true;
    case 35:
        return stored<int32_t>(io, lig.areaRelative);
    case 36:
        return storedValues(io, lig.areaScaling.x, lig.areaScaling.y, lig.areaScaling.z);
    case 37:
        return storedValues(io, lig.areaRotation.x, lig.areaRotation.y, lig.areaRotation.z);
    case 38:
        for (auto &row : lig.areaMatrix)
            for (auto &element : row)
                storedValue(io, element);
        return true;
    case 39:
        return stored<int32_t>(io, lig.areaSelected);
    }
    return false;
}

static bool sunTime(RecordReader &in, int64_t &time)
{
    return stored<int32_t>(in, time);
}

// The calendar repeats itself after 28 years, so later dates are stored as an earlier one with the same sun.
static bool sunTime(RecordWriter &out, int64_t time)
{
    // 28 years with 7 leap days are 10227 days, or 883612800 seconds.
    constexpr int64_t cycle = (28 * 365 + 7) * 86400ll;
    const int64_t beyond = time - INT32_MAX;
    // Goes back by whole cycles, rounded up, until the time is at most INT32_MAX. For 2147483648,
    // one second too many, beyond is 1 and one cycle is subtracted, so 1263870848 is stored.
    return storedLow<int32_t>(out, beyond > 0 ? time - (beyond + cycle - 1) / cycle * cycle : time);
}

template <class Io, class Sun>
static bool sunField(Io &io, int code, Sun &sun)
{
    switch (code) {
    case 24:
        return storedText(io, sun.location);
    case 25:
        return stored<int32_t>(io, sun.latitude);
    case 26:
        return stored<int32_t>(io, sun.longitude);
    case 27:
        return stored<int16_t>(io, sun.sunFlag);
    case 28:
        return sunTime(io, sun.time);
    }
    return false;
}

template <class Io, class Light>
static bool lightField(Io &io, int code, Light &lig)
{
    switch (code) {
    case 3:
        return storedValues(io, lig.colour.red, lig.colour.green, lig.colour.blue);
    case 4:
        return storedValue(io, lig.start);
    case 5:
        return storedValue(io, lig.end);
    case 6:
        return storedValue(io, lig.umbra);
    case 9:
        return storedValue(io, lig.cone);
    case 10:
        return storedValue(io, lig.spread);
    case 16:
        return stored<int16_t>(io, lig.shadowType);
    case 17:
        return storedLow<int16_t>(io, lig.mapResolution);
    case 18:
        return storedLow<int16_t>(io, lig.filterSize);
    case 19:
        return storedLow<int16_t>(io, lig.filterStep);
    case 20:
        return storedValue(io, lig.penumbra);
    case 21:
        return storedValue(io, lig.filterFactor);
    case 23:
        return storedLow<int16_t>(io, lig.selective) && storedLow<int16_t>(io, lig.include);
    }
    return areaField(io, code, lig);
}

// --- writing

static void writeField(RecordWriter &out, int code, const light &lig)
{
    // Gives a sun light without sun data zeros to write, so that its record still has all of its
    // fields.
    static const VN_SunData noSun = {};

    if (code == NAME_FIELD)
        VN_stringBinaryWrite(out.file, lig.name);
    else if (code == KIND_FIELD)
        out.write<int16_t>(lig.type);
    else if (code == POSITION_FIELD || code == INTEREST_FIELD)
        vn_positionBinaryWrite(out, code == POSITION_FIELD ? &lig.position : &lig.interest);
    else if (code == SHADER_FIELD)
        vn_udfWrite(out, lig.shader);
    else if (!lightField(out, code, lig))
        sunField(out, code, lig.sun ? *lig.sun : noSun);
}

// Returns 0 for a null light, without writing even the final 0.
int VN_lightBinaryWrite(FILE *file, light *source, __VN_GrafNode *)
{
    if (!source)
        return 0;

    RecordWriter out{{file, VN_versionOutput}};
    for (const LightFields &fields : fieldsWritten) {
        if (fields.kind != 0 && fields.kind != source->type)
            continue;
        for (const uint16_t code : fields.codes) {
            out.write<uint16_t>(code);
            writeField(out, code, *source);
        }
    }
    if (source->userData) {
        out.write<uint16_t>(userData);
        vn_userDataBlockWrite(out, source->userData);
    }
    out.write<uint16_t>(0);
    return !out.refused;
}

// --- reading

namespace
{

struct LightReader {
    RecordReader &in;
    bool ofScene;          // the light is added to the current scene, and positions may have the old form
    light *made = nullptr; // created by the field with its kind
    __VN_GrafNode *node = nullptr;
    char *name = nullptr;            // comes before the kind
    light dropped = VN_defaultLight; // gets the values of fields that have no light
};

void makeLight(LightReader &reader)
{
    // Read before the test, so that a second kind field is consumed too; it doesn't replace the
    // light.
    const int kind = reader.in.next<int16_t>();
    if (reader.made || reader.in.ended)
        return;

    light *made = reader.ofScene ? VN_newLight(kind) : VN_lightAllocate(kind);
    if (!made) {
        VN_displayStatusError("LightBinaryRead: cannot allocate light.");
        return;
    }
    made->type = int16_t(kind);
    made->pathFlag = 1;
    made->pathValues[0] = made->pathValues[1] = 0;
    // Cuts a name that is longer than the array.
    if (reader.name)
        snprintf(made->name, sizeof made->name, "%s", reader.name);
    // The node stays null for a light from a separate file; display fields are then read and
    // dropped.
    if (VN_GrafList *list = reader.ofScene ? vn_currentGrafList() : nullptr)
        reader.node = VN_findGlData(list, made, VN_GRAF_ANY);
    reader.made = made;
}

void readPosition(LightReader &reader, bool interest)
{
    // Without a light the target is null, but the field is still read, since the next code comes
    // after it.
    light *lig = reader.made;
    VN_Vector *position = nullptr;
    if (lig)
        position = interest ? &lig->interest : &lig->position;
    if (reader.ofScene)
        oldpositionBinaryRead(reader.in, position, lig, interest ? VN_LIGHT_INTEREST : VN_LIGHT_POSITION);
    else
        vn_positionBinaryRead(reader.in, position);
}

void selectNode(__VN_GrafNode *node, int selected)
{
    if (selected < VN_SELECTED_NOT || selected > VN_SELECTED_HEAD)
        return;
    node->selected = VN_SelectState(selected);
    // The list exists here, because the node was found in it.
    if (selected == VN_SELECTED_NODE || selected == VN_SELECTED_HEAD)
        vn_currentGrafList()->lastSelected = node;
}

// Reads how old scenes displayed the light, which they stored with it.
bool displayField(RecordReader &in, int code, __VN_GrafNode *node)
{
    if (code < 12 || (code > 14 && code != 22))
        return false;

    // Reads before looking at the node, so the next code is found even without one. The palette
    // follows the value in the file, and the two declarations are evaluated in that order.
    const int value = in.next<int16_t>(), palette = code == 22 ? in.next<int16_t>() : 0;
    if (!node || in.ended)
        return true;
    if (code == 12)
        node->colour = vn_mapLineColour(value);
    else if (code == 22)
        node->colour = VN_mapIndexToWireColour(value, palette);
    else if (code == 13)
        node->display = value;
    else
        selectNode(node, value);
    return true;
}

void readField(LightReader &reader, int code)
{
    RecordReader &in = reader.in;
    // Fields before the kind, or after a failed allocation, go to `dropped`: their bytes must be
    // consumed, but their values are lost.
    light &lig = reader.made ? *reader.made : reader.dropped;
    // Takes the sun fields if the light has no sun data. Reading a location allocates its text,
    // hence the free() at the end.
    VN_SunData noSun = {};

    if (code == NAME_FIELD) {
        storedText(in, reader.name);
    } else if (code == KIND_FIELD) {
        makeLight(reader);
    } else if (code == POSITION_FIELD || code == INTEREST_FIELD) {
        readPosition(reader, code == INTEREST_FIELD);
    } else if (code == 11 || code == 15) { // not written any more
        vn_valueBinaryRead(in, nullptr);
    } else if (code == SHADER_FIELD) {
        vn_udfRead(in, &lig.shader, VN_CHAP_LIGHT_SHADERS);
    } else if (code == userData) {
        vn_userDataBlockRead(in, &lig.userData);
    } else if (!lightField(in, code, lig) && !sunField(in, code, lig.sun ? *lig.sun : noSun) &&
               !displayField(in, code, reader.node)) {
        // No group knows this code, so the whole field is passed over and reading stays in step.
        vn_fileSkipField(in.file, code);
    }
    free(noSun.location);
}

light *readLight(RecordReader &in, bool ofScene)
{
    LightReader reader{in, ofScene};
    while (const uint16_t code = in.next<uint16_t>())
        readField(reader, code);

    // The light has its own copy of the name. `dropped` may own a shader and user data that came
    // without a light.
    free(reader.name);
    VN_udfDispose(reader.dropped.shader);
    VN_userDataDispose(&reader.dropped.userData);
    return reader.made;
}

} // namespace

// The result is 1 even if no light was made; callers see that from a null *slot.
int VN_lightBinaryRead(FILE *file, light **slot)
{
    RecordReader in{{file, VN_versionInput}};
    *slot = readLight(in, /*ofScene=*/true);
    return 1;
}

bool VN_lightWriteBinaryFile(const char *name, float version, light *source)
{
    ElementOutput target(name, ".lig");
    // The chain stops at the first failure, so keep() is reached only after header and record have
    // reported success.
    return target.file() && vn_newheaderBinaryWrite(target.file(), lightMagic, version, nullptr) &&
           VN_lightBinaryWrite(target.file(), source) && target.keep();
}

light *VN_lightReadBinaryFile(const char *name)
{
    const ElementInput source(name, ".lig");
    if (!source.file())
        return nullptr;

    // Sets the global version, which must happen before the next line uses it for the reader.
    VN_dbfileReadBinHeader(source.file(), &VN_versionInput, nullptr);
    RecordReader in{{source.file(), VN_versionInput}};
    return readLight(in, /*ofScene=*/false);
}
