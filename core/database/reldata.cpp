// The data of relations in a scene description: a block of words after RELDATA, up to EndOfRELDATA.

#include "core/database/reldata.h"

#include <charconv>
#include <stdlib.h>
#include <string.h>
#include <type_traits>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/construction/extrusion.h"
#include "core/construction/four_sided.h"
#include "core/construction/live_trim.h"
#include "core/construction/revolution.h"
#include "core/construction/skinning.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict/relation_words.h"
#include "core/deform/cluster.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/constraint.h"
#include "core/model/named_selection.h"
#include "core/opensyst/custom_dso.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

static const float degree = 0.0174532925f; // one degree in radians

namespace
{

// ---- Blocks of keywords. For each type of record, `fields` describes the contents of its block once, both for the
// writer and for the reader below.

// A value that exists in each channel of a quick stretch, in the order of the file.
template <class T>
struct Channels {
    // Combines the record with one member of its effects, so that a single entry in `fields`
    // stands for twelve values.
    VN_RelQSData &data;
    T VN_QSEffect::*value;

    // The file has channels 6 to 8 before 3 to 5, so the fourth value after a keyword belongs to
    // effect[6]. Writer and reader both follow this table; another order would assign the values
    // of saved scenes to the wrong channels.
    static constexpr int order[12] = {0, 1, 2, 6, 7, 8, 3, 4, 5, 9, 10, 11};
};
// Lets the calls below write Channels{...} without naming the type of the member.
template <class T>
Channels(VN_RelQSData &, T VN_QSEffect::*) -> Channels<T>;

struct FirstFrame { // for a constraint with an explicit path
    int32_t frame;
};

using Words = std::initializer_list<const char *>;

// BlockWriter goes through these entries once and writes them in this order. BlockReader goes
// through them once for each word of the block and fills the entry whose keyword it has, so the
// order in a file doesn't matter. A changed keyword would make the value in existing scenes
// unknown, and it would be skipped.
template <class Block>
void fields(Block &block, VN_RelPosLimData &limit)
{
    block("MIN_LIMIT", limit.minLimit);
    block("MAX_LIMIT", limit.maxLimit);
    block("MIN_ACTIVE", limit.minActive);
    block("MAX_ACTIVE", limit.maxActive);
    block("DAMPING", limit.dampingWidth, limit.dampingStrength);
    // The flag has no keyword of its own: the presence of SETTLED in the block is what sets it
    // again when reading.
    block.when(limit.isSettled, "SETTLED", limit.settled);
    block("IS_REF_WORLD", limit.isRefWorld);
    block("IS_AREA_BOX", limit.isAreaBox);
    block("LIMIT_RADIUS", limit.limitRadius);
}

template <class Block>
void fields(Block &block, VN_RelRotLimData &limit)
{
    // Only these limits are saved; `complete` calculates the copies in radians after reading.
    block("MIN_LIMIT", limit.minLimit);
    block("MAX_LIMIT", limit.maxLimit);
    block("MIN_ACTIVE", limit.minActive);
    block("MAX_ACTIVE", limit.maxActive);
    block("DAMPING", limit.dampingWidth, limit.dampingStrength);
    block.when(limit.isSettled, "SETTLED", limit.settled);
}

template <class Block>
void fields(Block &block, VN_RelDirData &direction)
{
    block("LIMIT_REACHED", direction.limitReached);
}

template <class Block>
void fields(Block &block, FirstFrame &first)
{
    block("FIRST_FRAME", first.frame);
}

template <class Block>
void fields(Block &block, VN_RelSymmData &symmetry)
{
    block("PLANE", symmetry.plane);
    block("REF", symmetry.ref);
    block("HCLEN", symmetry.hcLen);
    block("FSTRT", symmetry.fStrt);
    block("FDURN", symmetry.fDurn);
    block("INIT_LROT", symmetry.initLRot);
    block("INIT_GROT", symmetry.initGRot);
    block("INIT_AROT", symmetry.initARot);
}

template <class Block>
void fields(Block &block, VN_RelQSData &stretch)
{
    // Each of these five keywords is followed by twelve values, in the order of Channels.
    block("MODE", Channels{stretch, &VN_QSEffect::mode});
    block("SENSITIVITY", Channels{stretch, &VN_QSEffect::sensitivity});
    block("OPTION", Channels{stretch, &VN_QSEffect::option});
    block("CONSTRAINT", Channels{stretch, &VN_QSEffect::constraint});
    block("MAXDEFORM", Channels{stretch, &VN_QSEffect::maxDeform});
    block("PARENT_OVER", stretch.parentOver);
    block("AUTO_SWING", stretch.autoSwing);
    block("WIND_SENSITIVE", stretch.windSensitive);
}

template <class Block>
void fields(Block &block, VN_RelAnimBoolData &boolean)
{
    // A flag is a bare word: it is there for 1 and absent for 0. The reader can only set it, so
    // `prepare` has to clear a flag that may start as 1.
    block.flag("ACTIVE", boolean.active);
    // The words must be in the order of the codes, starting with the code given before them,
    // because writer and reader calculate the code from the position.
    block.word("OPERATION", boolean.operation, VN_BOOLEAN_UNION, {"union", "intersection", "difference"});
    block.word("MATERIAL", boolean.materialMode, VN_BOOLEAN_MATERIAL_NONE,
               {"none", "master", "slave", "respective"});
    block.flag("REMOVE_EDGES", boolean.removeEdges);
    block.flag("REMOVE_VERTICES", boolean.removeVertices);
    block.flag("MATERIAL_ANIMATED", boolean.materialAnimated);
    block.flag("CARRIES_TEXTURES", boolean.carriesTextures);
}

template <class Block>
void fields(Block &block, vn_SurfaceFrame &frame)
{
    // Shared by several surface records, whose own entries come first. The frame isn't a nested
    // block; its words are simply part of theirs, so its keywords must differ from all of theirs.
    block.when(frame.isSet, "FRAME", frame.home);
    block.flag("FRAME_LOOSE", frame.isLoose);
}

template <class Block>
void fields(Block &block, __VN_ExtrusionData &extrusion)
{
    block("SIMPLE", extrusion.SIMPLE);
    block("CLOSE", extrusion.CLOSE);
    block("DEPTH", extrusion.DEPTH);
    block("STEP", extrusion.STEP);
    block("SUBDIVISION", extrusion.SUBDIVISION);
    block("IS_PATCH", extrusion.IS_PATCH);
    block("SPL_TYPE", extrusion.SPL_TYPE);
    block("BEVEL", extrusion.BEVEL);
    block("NB_BEVEL", extrusion.NB_BEVEL);
    block("RADIUS", extrusion.RADIUS);
    block("BEVEL_TOP", extrusion.BEVEL_TOP);
    block("BEVEL_SIDE", extrusion.BEVEL_SIDE);
    block("BEVEL_BOTTOM", extrusion.BEVEL_BOTTOM);
    block("EXTRU_STEP", extrusion.EXTRU_STEP);
    block.flag("OUTWARDS", extrusion.OUTWARDS);
    block.flag("WHOLE_EDGES", extrusion.WHOLE_EDGES);
    fields(block, extrusion.frame);
}

template <class Block>
void fields(Block &block, __VN_RevolutionData &revolution)
{
    block("CLOSE", revolution.CLOSE);
    block("DEGREE", revolution.DEGREE);
    block("STEP", revolution.STEP);
    block("AXIS", revolution.AXIS);
    block("SUBDIVISION", revolution.SUBDIVISION);
    block("IS_PATCH", revolution.IS_PATCH);
    block("SPL_TYPE", revolution.SPL_TYPE);
    block("REVOL_SUB", revolution.REVOL_SUB);
    block.flag("OUTWARDS", revolution.OUTWARDS);
    block.flag("OPEN_OUTWARDS", revolution.OPEN_OUTWARDS);
    fields(block, revolution.frame);
}

template <class Block>
void fields(Block &block, __VN_SkinningData &skinning)
{
    block("CLOSE", skinning.CLOSE);
    block("NB_SPLINE", skinning.NB_SPLINE);
    block("CAP", skinning.CAP);
    block("SUBDIVISION", skinning.SUBDIVISION);
    block("IS_PATCH", skinning.IS_PATCH);
    block("SPL_TYPE", skinning.SPL_TYPE);
    block("NRB_UNIFORMITY", skinning.NRB_UNIFORMITY);
    block("NRB_TYPE", skinning.NRB_TYPE);
    block("STEP", skinning.STEP);
    block.flag("ANY_SIZE", skinning.ANY_SIZE);
    block.flag("OUTWARDS", skinning.OUTWARDS);
    fields(block, skinning.frame);
}

template <class Block>
void fields(Block &block, __VN_FourSidedData &surface)
{
    block("PARAMETRIZATION", surface.parametrization);
    fields(block, surface.frame);
}

template <class Block>
void fields(Block &block, VN_RelZipData &zip)
{
    block("INDICE_SUP", zip.supIndex);
    block("INDICE_ZIP", zip.zipIndex);
    block("U_SUP", zip.supFlag);
    block("U_ZIP", zip.zipFlag);
    block("PT_DW", zip.ptDown);
    block("PT_UP", zip.ptUp);
    block("RW_DW", zip.rwDown);
    block("RW_UP", zip.rwUp);
}

template <class Block>
void fields(Block &block, __VN_ExtractData &extraction)
{
    block("IN_U_DIR", extraction.inUDir);
    block("IS_ISOCURVE", extraction.crvType);
    block("LOCATION", extraction.location);
    block("HOLE_NO", extraction.holeNo);
    block("TRIM_NO", extraction.trimNo);
    fields(block, extraction.frame);
}

template <class Block>
void fields(Block &block, __VN_TrimmingData &trimming)
{
    block("PROJ_METHOD", trimming.projMethod);
    block("PARA_AXIS", trimming.paraAxis);
    block("PERSP_AXIS", trimming.perspAxis);
    block("COORDI", trimming.coordType);
    block("TRIM_REGION", trimming.trimRegion);
    // The list of curves varies in length and needs memory of its own, so both block classes have
    // a method just for it.
    block.curves(trimming);
    block("SURF_OPERATOR", trimming.surfOperator);
}

// Writes the entries of `fields` as words. Each word ends with a space, which separates it from
// whatever follows, including the word that closes the block.
class BlockWriter
{
  public:
    explicit BlockWriter(FILE *stream) : file(stream) {}

    template <class... Values>
    void operator()(const char *keyword, const Values &...values)
    {
        fprintf(file, "%s ", keyword);
        (put(values), ...);
    }

    // A field that is only written if the flag is set
    template <class Value>
    void when(int32_t set, const char *keyword, const Value &value)
    {
        if (set)
            (*this)(keyword, value);
    }

    void flag(const char *keyword, int32_t set)
    {
        if (set)
            fprintf(file, "%s ", keyword);
    }

    void word(const char *keyword, int32_t code, int32_t first, Words words)
    {
        fprintf(file, "%s ", keyword);
        // The position in the list is the code minus the first code: VN_BOOLEAN_UNION + 2 takes
        // words[2], "difference".
        if (code >= first && code - first < int32_t(words.size()))
            fprintf(file, "%s ", words.begin()[code - first]);
    }

    void curves(const __VN_TrimmingData &trimming)
    {
        // Without an array the count is written as 0, whatever the record says. The count has to
        // come before the list, since the reader needs it to know where the list ends.
        const int count = trimming.projCurve ? trimming.nbProjCurve : 0;
        (*this)("NB_PROJ_CURVE", count);
        (*this)("PROJ_CURVE");
        for (int i = 0; i < count; ++i)
            put(trimming.projCurve[i]);
    }

  private:
    template <class T>
    void put(const T &value)
    {
        // Doubles are written as floats, so the file contains no more than float precision. All
        // other types go through int.
        if constexpr (std::is_floating_point_v<T>)
            vn_writeFloat(file, float(value));
        else
            vn_writeInt(file, int(value));
    }

    // Calls put() for each element, so an array of vectors or of arrays is written value by value.
    template <class T, size_t count>
    void put(const T (&values)[count])
    {
        for (const T &value : values)
            put(value);
    }

    void put(const VN_Vector &v) { (put(v.x), put(v.y), put(v.z)); }
    void put(const VN_Dvector &v) { (put(v.x), put(v.y), put(v.z)); }

    template <class T>
    void put(const Channels<T> &channels)
    {
        for (const int channel : channels.order)
            put(channels.data.effect[channel].*channels.value);
    }

    FILE *file;
};

// Fields that aren't in the block keep their value; unknown words are skipped.
class BlockReader
{
  public:
    explicit BlockReader(FILE *stream) : file(stream) {}

    // False after the last word. A block with too few values also ends there, so that it doesn't take the values of
    // other records.
    bool next()
    {
        // Once the end has been seen, nothing more is taken from the file, however often this is
        // called. The end of the file counts as the end of the block.
        if (!hasEnded)
            hasEnded = !VN_fileTokenRead(file) || vn_wordIs("EndOfRELDATA");
        return !hasEnded;
    }

    // Leaves the file after the closing word. If the block has already ended, this does nothing,
    // so callers can use it in any case.
    void skip()
    {
        while (next())
            ;
    }

    template <class Record>
    void read(Record *record)
    {
        // One pass through `fields` for each word. For DEPTH the earlier entries don't match, the
        // entry DEPTH reads its value into the same word buffer, and isAccepted keeps the later
        // entries from taking that value for a keyword.
        while (next()) {
            isAccepted = false;
            fields(*this, *record);
        }
    }

    template <class... Values>
    void operator()(const char *keyword, Values &&...values)
    {
        if (takeKeyword(keyword))
            (get(values), ...);
    }

    template <class Value>
    void when(int32_t &set, const char *keyword, Value &value)
    {
        if (!takeKeyword(keyword))
            return;
        // The flag is set by the keyword itself, before its values are read.
        set = 1;
        get(value);
    }

    void flag(const char *keyword, int32_t &set)
    {
        if (takeKeyword(keyword))
            set = 1;
    }

    void word(const char *keyword, int32_t &code, int32_t first, Words words)
    {
        if (!takeKeyword(keyword) || !next())
            return;
        // `first` advances with the list, so the third word gives the first code plus 2. An
        // unknown word leaves the code as it was.
        for (const char *known : words) {
            if (vn_wordIs(known))
                code = first;
            ++first;
        }
    }

    // The record always contains the number of curves that were read, whatever count the file contains.
    void curves(__VN_TrimmingData &trimming)
    {
        // Count and list are separate keywords and arrive in different passes through `fields`, so
        // the count is kept in the reader until then.
        if (takeKeyword("NB_PROJ_CURVE"))
            get(announced);
        if (!takeKeyword("PROJ_CURVE"))
            return;

        // The list grows with the words that are really there, instead of being allocated by the
        // count in the file. If 5 curves are announced and the block ends after 3, there are 3.
        // The signed comparison makes a negative count give an empty list.
        std::vector<int16_t> read;
        while (int64_t(read.size()) < announced && next())
            read.push_back(int16_t(strtol(VN_dbInToken, nullptr, 10)));
        // A list can already exist, for instance if the keyword occurs twice in a block.
        free(trimming.projCurve);
        trimming.projCurve = static_cast<int16_t *>(VN_calloc(read.size(), sizeof(int16_t)));
        // If the allocation fails, the count becomes 0 too, so that array and count agree.
        trimming.nbProjCurve = trimming.projCurve ? int32_t(read.size()) : 0;
        if (trimming.projCurve)
            memcpy(trimming.projCurve, read.data(), read.size() * sizeof(int16_t));
    }

    template <class T>
    void get(T &value)
    {
        // If the block has ended, the value remains as it was; readMatrix and the zeroed records
        // depend on that.
        if (!next())
            return;
        if constexpr (std::is_floating_point_v<T>) {
            // std::from_chars leaves the value alone if the word isn't a number or is out of
            // range, so it is set to 0 first. It also ignores the locale, which could otherwise
            // change the decimal point.
            value = 0;
            std::from_chars(VN_dbInToken, VN_dbInToken + strlen(VN_dbInToken), value);
        } else {
            value = T(strtol(VN_dbInToken, nullptr, 10));
        }
    }

  private:
    bool takeKeyword(const char *keyword)
    {
        // The first matching entry takes the word, and the others are then refused until `read`
        // gets the next one.
        if (isAccepted || !vn_wordIs(keyword))
            return false;
        isAccepted = true;
        return true;
    }

    template <class T, size_t count>
    void get(T (&values)[count])
    {
        for (T &value : values)
            get(value);
    }

    void get(VN_Vector &v) { (get(v.x), get(v.y), get(v.z)); }
    void get(VN_Dvector &v) { (get(v.x), get(v.y), get(v.z)); }

    template <class T>
    void get(Channels<T> &channels)
    {
        for (const int channel : channels.order)
            get(channels.data.effect[channel].*channels.value);
    }

    FILE *file;
    bool hasEnded = false;
    bool isAccepted = false; // a field of the record has taken the keyword in the buffer
    int32_t announced = 0;
};

// Every byte is 0, so fields that are missing in the block read as 0. Null if there is no memory.
// Records made here are released with free().
template <class Record>
Record *zeroed()
{
    return static_cast<Record *>(VN_calloc(1, sizeof(Record)));
}

// withKeywordRecord passes on functions without arguments, so this one and the next supply the
// empty ones.
VN_RelSymmData *newSymmetry()
{
    return VN_symmetryCreateData(/*plane=*/0, /*hcLen=*/0, /*fStrt=*/0, /*fDurn=*/0, /*lRot=*/nullptr,
                                 /*gRot=*/nullptr, /*aRot=*/nullptr);
}

VN_RelQSData *newQuickStretch()
{
    return VN_QuickStretchCreateData(nullptr);
}

// Calls use() with the function that creates the record for a type of relation. False: the data of this type isn't a
// block of keywords.
template <class Use>
bool withKeywordRecord(int id, Use use)
{
    // Each case gives use() a function with a different return type, and that type selects the
    // matching `fields`. The function needn't be called: the writer uses only its type. A new type
    // of record needs a case here and its own `fields`.
    switch (id) {
    case VN_REL_POSITION_LIMIT:
        return use(zeroed<VN_RelPosLimData>), true;
    case VN_REL_ROTATION_LIMIT:
        return use(zeroed<VN_RelRotLimData>), true;
    case VN_REL_DIRECTION_CONSTRAINT:
        return use(zeroed<VN_RelDirData>), true;
    case VN_REL_SYMMETRY_CONSTRAINT:
        return use(newSymmetry), true;
    case VN_REL_EXPLICIT_PATH:
        return use(zeroed<FirstFrame>), true;
    case VN_REL_QUICK_STRETCH:
        return use(newQuickStretch), true;
    case VN_REL_ANIMATED_BOOLEAN:
        return use(VN_animBoolAllocate), true;
    case VN_REL_EXTRUDED_SURFACE:
        return use(VN_extrusionDataAllocate), true;
    case VN_REL_REVOLVED_SURFACE:
        return use(VN_revolutionDataAllocate), true;
    case VN_REL_SKINNED_SURFACE:
        return use(VN_skinningDataAllocate), true;
    case VN_REL_FOUR_SIDED_SURFACE:
        return use(VN_fourSidedDataAllocate), true;
    case VN_REL_SURFACE_ZIP:
        return use(zeroed<VN_RelZipData>), true;
    case VN_REL_EXTRACTED_CURVE:
        return use(VN_extractDataAllocate), true;
    case VN_REL_TRIM_OR_PROJECTION:
        return use(VN_trimmingDataAllocate), true;
    default:
        return false;
    }
}

// The record contains each limit twice, and the file only in degrees. The second copy is derived
// here, after reading: 90 degrees become about 1.5708.
void complete(VN_RelRotLimData *limit)
{
    for (int axis = 0; axis < 3; ++axis) {
        limit->minLimitRad[axis] = limit->minLimit[axis] * degree;
        limit->maxLimitRad[axis] = limit->maxLimit[axis] * degree;
    }
}

void prepare(VN_RelAnimBoolData *boolean)
{
    // The reader can only switch a flag on, so without this a value set by the allocator would
    // survive a block that lacks the word. The next three functions do the same for other flags.
    boolean->active = 0; // unless the block contains the word for it
}
void prepare(__VN_ExtrusionData *extrusion)
{
    extrusion->OUTWARDS = extrusion->WHOLE_EDGES = 0;
}
void prepare(__VN_RevolutionData *revolution)
{
    revolution->OUTWARDS = revolution->OPEN_OUTWARDS = 0;
}
void prepare(__VN_SkinningData *skinning)
{
    skinning->ANY_SIZE = skinning->OUTWARDS = 0;
}

// For records without a function of their own: an exact pointer type is preferred to the
// conversion to void *, so a new overload above is enough to replace these.
void complete(void *) {}
void prepare(void *) {}

// ---- Blocks of numbers. This data normally belongs to the records of models, and is copied into relations only while
// a scene is saved or loaded.

struct NumberField {
    // Null in the unused entries at the end of a block's fields, which also have the count 0.
    const char *keyword;
    int count;
    bool isRare = false; // only written if it isn't 0
};

struct NumberBlock {
    int id;
    bool areIntegers;
    // Must be the sum of the counts below. It sets the size of the allocation, while writeNumbers
    // advances by the counts and would read past the end if they were higher.
    int size; // number of values in all fields
    NumberField fields[5];
};

// The order of the fields is the order of the values in memory: for SCLE, ROLL, TRNS and INACTIVE,
// 3 + 1 + 3 + 1 = 8 values, with TRNS at index 4 to 6. INACTIVE must remain last, because values
// are read without regard to their keywords, and leaving it out would otherwise move those after
// it.
constexpr NumberBlock numberBlocks[] = {
    {VN_REL_NODE_CURVE_FITTING, false, 8, {{"SCLE", 3}, {"ROLL", 1}, {"TRNS", 3}, {"INACTIVE", 1, true}}},
    {VN_REL_BRANCH_CURVE_FITTING, false, 8, {{"SCLE", 3}, {"ROLL", 1}, {"TRNS", 3}, {"INACTIVE", 1, true}}},
    {VN_REL_NODE_SURFACE_FITTING, false, 10, {{"SCLE", 3}, {"ROTN", 3}, {"TRNS", 3}, {"INACTIVE", 1, true}}},
    {VN_REL_BRANCH_SURFACE_FITTING,
     false,
     10,
     {{"SCLE", 3}, {"ROTN", 3}, {"TRNS", 3}, {"INACTIVE", 1, true}}},
    {VN_REL_MODEL_DYNAMICS,
     true,
     16,
     {{"ROOTCPOS", 5}, {"ROOTCORI", 5}, {"COLL", 2}, {"WIND", 2}, {"GRAV", 2}}},
    {VN_REL_DYNAMIC_OBSTACLE, true, 1, {{"OBST", 1}}},
};

const NumberBlock *findNumberBlock(int id)
{
    for (const NumberBlock &block : numberBlocks)
        if (block.id == id)
            return &block;
    return nullptr;
}

void writeNumbers(FILE *file, const NumberBlock &block, const float *value)
{
    for (const NumberField &field : block.fields) {
        // isRare is tested first, so the unused entries at the end don't read a value behind the
        // array. A field that is left out still moves the pointer on, and is 0 again after reading
        // since the array starts with zeros.
        if (field.isRare && *value == 0) {
            value += field.count;
            continue;
        }
        if (field.keyword)
            fprintf(file, "%s ", field.keyword);
        for (int i = 0; i < field.count; ++i, ++value) {
            // Integers are also stored as floats in memory; only their form in the file is
            // different.
            if (block.areIntegers)
                vn_writeInt(file, int(*value));
            else
                vn_writeFloat(file, *value);
        }
    }
}

// The number of values after the keyword in the buffer. Each kind of fitting also accepts the keywords of the other.
int countValues(const NumberBlock &block)
{
    // Blocks of integers accept just their own keywords, while those with fractions share theirs.
    // So ROTN also announces three values in a curve fitting. An unknown word has no values and is
    // skipped.
    for (const NumberBlock &other : numberBlocks)
        for (const NumberField &field : other.fields)
            if (other.areIntegers == block.areIntegers && (!block.areIntegers || other.id == block.id) &&
                field.keyword && vn_wordIs(field.keyword))
                return field.count;
    return 0;
}

// Values are read in the order of the file, whatever their keywords are. Null: too many values.
float *readNumbers(BlockReader &in, const NumberBlock &block, float *values)
{
    // Takes over `values`: the caller gets the array back, or null after it has been freed here.
    int index = 0;
    bool fits = true;
    while (in.next())
        for (int remaining = countValues(block); remaining > 0; --remaining) {
            // If the block ends within a field, the remaining values are 0: SCLE with a single 2
            // gives 2 0 0. Surplus values are still read, so that none of them is taken for a
            // keyword.
            float value = 0;
            in.get(value);
            if (index < block.size)
                values[index++] = value;
            else
                fits = false;
        }
    if (fits)
        return values;

    vn_printMessage(VN_SEVERITY_ERROR, "ERROR: Invalid Relation Data encountered while reading scene");
    free(values);
    return nullptr;
}

// ---- Three types of relations with formats of their own

void writeOperator(FILE *file, const VN_CustomRelData &data)
{
    // The first five values have no keywords, so their order must be the same as in readOperator.
    // A missing dscId is written as -1 to keep the later ones in place.
    fprintf(file, "%d %d %s %d %d AOCC %d ROCC %d ", data.resLine, data.argLine,
            data.dscId ? data.dscId : "-1", data.resGroup, data.argGroup, data.argOccurrence,
            data.resOccurrence);
    if (data.effectName)
        fprintf(file, "ENAME %s ", data.effectName);
    if (data.moduleName)
        fprintf(file, "MNAME %s ", data.moduleName);
}

// A scene may choose an effect, but not a program or library outside the folders of effects.
void readEffectName(BlockReader &in, char **name)
{
    if (!in.next())
        return;
    // The old name goes before the new word is checked, so a refused name leaves null instead of
    // the name from an earlier keyword.
    free(*name);
    *name = nullptr;
    if (strchr(VN_dbInToken, '/'))
        vn_printMessage(VN_SEVERITY_WARNING, "The scene names an effect outside the effects' folders: %s",
                        VN_dbInToken);
    else
        *name = strdup(VN_dbInToken);
}

void readOperator(BlockReader &in, VN_CustomRelData *data)
{
    in.get(data->resLine);
    in.get(data->argLine);
    // The name is copied because the next word overwrites the buffer.
    if (in.next())
        data->dscId = strdup(VN_dbInToken);
    in.get(data->resGroup);
    in.get(data->argGroup);

    // From here on the values have keywords and can be absent or in any order.
    while (in.next()) {
        if (vn_wordIs("AOCC"))
            in.get(data->argOccurrence);
        else if (vn_wordIs("ROCC"))
            in.get(data->resOccurrence);
        else if (vn_wordIs("ENAME"))
            readEffectName(in, &data->effectName);
        else if (vn_wordIs("MNAME"))
            readEffectName(in, &data->moduleName);
    }
}

void writeExpression(FILE *file, const VN_ExprRelData &data)
{
    vn_writeInt(file, data.fcvType);
    if (data.fcvType == VN_FCV_CUSTOM_VALUE) {
        // A custom type is always followed by a name in quotes, because readExpression reads a
        // string whenever it finds this type. A null or empty name gets a substitute so that the
        // string isn't missing.
        const bool isNamed = data.customName && *data.customName;
        fprintf(file, "'%s' ", isNamed ? data.customName : "_UNKNOWN_");
    }
}

void readExpression(FILE *file, BlockReader &in, VN_ExprRelData *data)
{
    in.get(data->fcvType);
    // The name is read directly from the file and not as a word of the block. That works because
    // the reader takes one word at a time and keeps none in advance; it must happen right after
    // the type.
    if (data->fcvType == VN_FCV_CUSTOM_VALUE)
        data->customName = vn_stringAsciiRead(file);
    in.skip();
}

void readMatrix(BlockReader &in, VN_ClusCtrData *data)
{
    // Starting with the identity gives values that are missing in a short block a meaningful
    // default, as get() leaves them alone.
    memcpy(data->matrix, VN_identite, sizeof data->matrix);
    for (auto &row : data->matrix)
        for (float &value : row)
            in.get(value);
    in.skip();
}

// Reads a record of any type from an open block.
void *readRecord(FILE *file, BlockReader &in, int id)
{
    if (id == VN_REL_CUSTOM_EFFECT) {
        VN_CustomRelData *data = zeroed<VN_CustomRelData>();
        if (data)
            readOperator(in, data);
        return data;
    }
    if (id == VN_REL_EXPRESSION_LINK) {
        VN_ExprRelData *data = zeroed<VN_ExprRelData>();
        if (data)
            readExpression(file, in, data);
        return data;
    }
    if (id == VN_REL_CLUSTER_CENTRE_MATRIX) {
        VN_ClusCtrData *data = zeroed<VN_ClusCtrData>();
        if (data)
            readMatrix(in, data);
        return data;
    }
    // Null if there is no memory or, from readNumbers, if the block has too many values.
    if (const NumberBlock *block = findNumberBlock(id)) {
        float *values = vn_elemdictGenericRelDataAllocate(id, nullptr);
        return values ? readNumbers(in, *block, values) : nullptr;
    }

    void *read = nullptr;
    // The type of the record is only known inside the lambda, so the result leaves it as a plain
    // pointer. An unknown type doesn't call the lambda and gives null.
    withKeywordRecord(id, [&](auto make) {
        auto *record = make();
        if (!record)
            return;
        // The order matters: clear the flags, read the block, then derive values from what was
        // read.
        prepare(record);
        in.read(record);
        complete(record);
        read = record;
    });
    return read;
}

// The id alone decides to which type the data is cast, so it must match the record. The data must
// not be null; VN_elemdictWriteRelationData checks that first.
void writeRecord(FILE *file, const VN_ARelation *rel)
{
    if (rel->id == VN_REL_CUSTOM_EFFECT) {
        writeOperator(file, *static_cast<VN_CustomRelData *>(rel->data));
    } else if (rel->id == VN_REL_EXPRESSION_LINK) {
        writeExpression(file, *static_cast<VN_ExprRelData *>(rel->data));
    } else if (rel->id == VN_REL_CLUSTER_CENTRE_MATRIX) {
        for (const auto &row : static_cast<VN_ClusCtrData *>(rel->data)->matrix)
            for (const float value : row)
                vn_writeFloat(file, value);
    } else if (const NumberBlock *block = findNumberBlock(rel->id)) {
        writeNumbers(file, *block, static_cast<float *>(rel->data));
    } else {
        // `make` isn't called here. Its return type tells which record the data is, and so which
        // `fields` to use.
        withKeywordRecord(rel->id, [&](auto make) {
            using Record = std::remove_pointer_t<decltype(make())>;
            BlockWriter out(file);
            fields(out, *static_cast<Record *>(rel->data));
        });
    }
}

// The empty lambda creates nothing; only the answer of withKeywordRecord counts. The list of
// special types must agree with those in readRecord and writeRecord.
bool hasRecord(int id)
{
    return id == VN_REL_CUSTOM_EFFECT || id == VN_REL_EXPRESSION_LINK || id == VN_REL_CLUSTER_CENTRE_MATRIX ||
           findNumberBlock(id) || withKeywordRecord(id, [](auto) {});
}

} // namespace

// `size` gets the number of values, not of bytes, and 0 for a type that isn't a block of numbers.
// The caller owns the array.
float *vn_elemdictGenericRelDataAllocate(int id, int *size)
{
    const NumberBlock *block = findNumberBlock(id);
    if (size)
        *size = block ? block->size : 0;
    return block ? static_cast<float *>(VN_calloc(size_t(block->size), sizeof(float))) : nullptr;
}

void VN_elemdictWriteRelationData(FILE *file, int chapter, VN_ARelation *rel)
{
    // Custom effects and expressions are written in any chapter, the other records only for
    // models.
    const bool anyChapter = rel->id == VN_REL_CUSTOM_EFFECT || rel->id == VN_REL_EXPRESSION_LINK;
    if (!rel->data || !hasRecord(rel->id) || (!anyChapter && chapter != chapters::models))
        return;

    fputs("RELDATA ", file);
    writeRecord(file, rel);
    fputs("EndOfRELDATA ", file);

    // The copy made for saving ends here, so the relation has no data afterwards, and writing it
    // again needs a new copy.
    if (findNumberBlock(rel->id)) {
        free(rel->data);
        rel->data = nullptr;
    }
}

// RELDATA itself must already have been read, since the first word taken here counts as content.
// The caller owns the result.
void *VN_elemdictReadRelationData(FILE *file, int id)
{
    // Members of selections have a reader of their own, so the block reader isn't used for them.
    if (id == VN_REL_SELECTION_MEMBER) {
        VN_NSelFcvData *data = zeroed<VN_NSelFcvData>();
        VN_nselReadSpecialRelationData(file, vn_currentDict(), /*unused=*/0, data);
        return data;
    }

    BlockReader in(file);
    void *data = readRecord(file, in, id);
    // Whatever became of the record, the rest of the block is skipped. Otherwise the words of an
    // unknown type, or of one without memory, would be read as the next part of the scene.
    in.skip();
    if (id == VN_REL_ANIMATED_BOOLEAN && data) {
        auto *record = static_cast<VN_RelAnimBoolData *>(data);
        record->copiedMode = record->materialMode + 1; // the scene was saved with the result's materials
        record->copiedCount = -1;
    }
    return data;
}

void VN_elemdictDisposeRelationData(VN_ARelation *rel)
{
    void *data = rel->data;
    // The pointer is removed from the relation before the data is released, so a second call finds
    // nothing to do.
    rel->data = nullptr;
    if (!data)
        return;

    switch (rel->id) {
    case VN_REL_TANGENT_CONSTRAINT: // never saved, so the functions above don't know it
        free(data);
        break;
    // This type and the next three can own further memory, such as names or a list of curves,
    // which free() on the record alone wouldn't release.
    case VN_REL_EXPRESSION_LINK:
        VN_exprRelDataDispose(static_cast<VN_ExprRelData *>(data));
        break;
    case VN_REL_CUSTOM_EFFECT: {
        auto *record = static_cast<VN_CustomRelData *>(data);
        VN_cusRelDataDestroy(&record);
        break;
    }
    case VN_REL_EXTRACTED_CURVE: {
        auto *record = static_cast<__VN_ExtractData *>(data);
        VN_extractDataDispose(&record);
        break;
    }
    case VN_REL_TRIM_OR_PROJECTION: {
        auto *record = static_cast<__VN_TrimmingData *>(data);
        VN_trimmingDataDispose(&record);
        break;
    }
    default:
        // The remaining known records are single allocations. Data of an unknown type isn't freed
        // but reported, as nothing here tells how it was made.
        if (hasRecord(rel->id) || rel->id == VN_REL_SELECTION_MEMBER)
            free(data);
        else
            vn_printMessage(VN_SEVERITY_WARNING, "Data of Relid %d needs to be freed", rel->id);
    }
}
