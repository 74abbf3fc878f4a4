/*
 * Reads and writes the render settings in a scene's text file, driven by two tables of keys. A row
 * ties a word to the way its value is stored and, for plain values, to its place in VN_RenControl
 * or the tracer record inside it. The reader looks up the current token in both tables, so keys
 * may come in any order, while the writer walks the rows from top to bottom. Reading starts with a
 * key already in vn_token, and each handler reports whether the next key has been read yet. Plain
 * kinds share one reader and one writer for both records; the others are handled per record.
 */
#include "core/database/setupfile/setup_sections.h"

#include <algorithm>
#include <iterator>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/database/ascii_values.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

namespace
{

// Selects how the values of a key are parsed and printed. The kinds down to Text go through
// readPlainKey and writePlainKey, whichever record they belong to. A kind has to match the C type
// of its field, because fieldsOf casts the address without a check.
enum class Kind {
    // `count` adjacent fields
    Shorts,
    Ints,
    Floats,
    Values, // floats, for which files may contain function curves

    YesNo,  // a short
    Active, // a short
    Switch, // a short; any word other than ACTIVE switches it off
    Text,

    RenderType,
    SubRegion,
    Picture,
    Antialias,
    Tracer, // when written: the position of the tracer's own keys
    Dithering,

    Faces,
    SceneFile,
    Atmosphere,
    OutputCount,
    OutputShader,
    LensCount,
    LensShader,
    LinkText
};

// `field` is a byte offset into the record that the table describes: VN_RenControl for
// controlKeys, VN_MentalRay for tracerKeys. Rows whose functions access the members by name leave
// it at 0, where it means nothing.
struct Key {
    const char *word;
    Kind kind;
    size_t field = 0;
    int count = 1;
    const char *complaint = nullptr; // message for a switch with an unknown word
};

// A row with a count above 1 names just the first of several adjacent members. CONTROL(xres) with
// a count of 2 also covers the short behind xres, so such members must stay together, in this
// order and of one type.
#define CONTROL(field) offsetof(VN_RenControl, field)
#define TRACER(field) offsetof(VN_MentalRay, field)
// `what` is joined to the text at compile time, so it has to be a string literal. The one %s
// receives vn_token, the word that wasn't understood.
#define UNKNOWN(what) "SceneAsciiRead: error, unknown " what "       vn_chrToken '%s'."
#define UNKNOWN_MR(what) "SceneAsciiRead: error, unknown " what " token '%s'."

// In the order of the file, on which other programs depend. Two pairs of keys share a field, and the later key counts:
// BACK_CULLING appears twice, and ANTIALIAS has the same level as FILTER.
const Key controlKeys[] = {
    {"RENDERING_TYPE", Kind::RenderType},
    {"RENDERING_FRAME", Kind::Shorts, CONTROL(rstrtfrm), 3},
    {"SUBREGION_FRAME", Kind::SubRegion},
    {"DRAW_SUBR_ON_RENDER", Kind::YesNo, CONTROL(rnddwsub), 1,
     "SceneAsciiRead: error, unknown draw subr on rend  vn_chrToken '%s'."},
    {"FRAME_BUFFER", Kind::Active, CONTROL(dispfb), 1, UNKNOWN("fbuffer active")},
    {"OUTPUT_FILE", Kind::Text, CONTROL(rleprefx)},
    {"RESOLUTION", Kind::Shorts, CONTROL(xres), 2},
    {"PICTURE", Kind::Picture},
    {"PIXEL_RATIO", Kind::Floats, CONTROL(ratio)},
    {"FILTER", Kind::Shorts, CONTROL(sampling)},
    {"PRE_RENDERING", Kind::Text, CONTROL(prescrpt)},
    {"POST_RENDERING", Kind::Text, CONTROL(pstscrpt)},
    {"MAX_RAY_DEPTH", Kind::Shorts, CONTROL(rtdepth)},
    {"MAX_TRIA_DEPTH", Kind::Shorts, CONTROL(tpleaf)},
    {"MAX_TREE_DEPTH", Kind::Shorts, CONTROL(maxtd)},
    {"TIME_STATISTICS", Kind::YesNo, CONTROL(timestat), 1, UNKNOWN("time stat")},
    {"Z_CHANNEL", Kind::YesNo, CONTROL(zinfo), 1,
     "SceneAsciiRead: error, unknown Z Channel \t\t     vn_chrToken '%s'."},
    {"MEMORY_STATISTICS", Kind::YesNo, CONTROL(memstat), 1, UNKNOWN("memory stat")},
    {"TAG_FILE", Kind::YesNo, CONTROL(dotabs), 1, UNKNOWN("tag file")},
    {"TREE_STATISTICS", Kind::YesNo, CONTROL(treestat), 1, UNKNOWN("tree stat")},
    {"BACK_CULLING", Kind::Active, CONTROL(dobkcull), 1, UNKNOWN("back culling")},
    {nullptr, Kind::Tracer},
    {"LINE_STATISTICS", Kind::YesNo, CONTROL(dispoff), 1, UNKNOWN("line stat")},
    {"ANTIALIAS", Kind::Antialias, 0, 1, UNKNOWN("antialias")},
    {"BACK_CULLING", Kind::Active, CONTROL(dobkcull), 1, UNKNOWN("back culling")},
    {"FADE", Kind::Active, CONTROL(fade.fadactiv), 1, UNKNOWN("fade active")},
    {"FADE_START", Kind::Values, CONTROL(fade.fdstrt)},
    {"FADE_END", Kind::Values, CONTROL(fade.fdstop)},
    {"FADE_COLOUR", Kind::Values, CONTROL(fade.fdred), 3},
    {"FADE_TRANSPARENCY", Kind::Values, CONTROL(fade.fdtransp)},
    {"FOG", Kind::Active, CONTROL(fog.fogactiv), 1, UNKNOWN("fog active")},
    {"FOG_START", Kind::Values, CONTROL(fog.fostrt)},
    {"FOG_END", Kind::Values, CONTROL(fog.fostop)},
    {"FOG_COLOUR", Kind::Values, CONTROL(fog.fored), 3},
    {"FOG_DENSITY", Kind::Values, CONTROL(fog.fodens)},
    {"FOG_BASE", Kind::Values, CONTROL(fog.fobase)},
    {"FOG_THICKNESS", Kind::Values, CONTROL(fog.fothick)},
    {"AMBIENCE", Kind::Values, CONTROL(ambiencr), 3},
    {"MOTION_BLUR", Kind::Shorts, CONTROL(motnblur)},
    {"SHUTTER_SPEED", Kind::Floats, CONTROL(rwshtspd)},
    {"MIN_MOVEMENT", Kind::Floats, CONTROL(rwminmov)},
    {"ON_FIELD", Kind::YesNo, CONTROL(onfields), 1, UNKNOWN("on field")},
    {"FIRST_FIELD", Kind::Shorts, CONTROL(firstfld)},
    {"DITHERING", Kind::Dithering}, // the last key, which ends the section
};

// MR_OUTPUT_NUM and MR_LENS_NUM have to stay ahead of their shader rows. Reading a count allocates
// the slots into which the shaders after it are put, so a file written in the opposite order would
// lose them.
const Key tracerKeys[] = {
    {"MR_MAX_SAMPLE", Kind::Ints, TRACER(mrmaxsmp)},
    {"MR_MIN_SAMPLE", Kind::Ints, TRACER(mrminsmp)},
    {"MR_THREADS", Kind::Ints, TRACER(mrthread)},
    {"MR_VERBOSE", Kind::Active, TRACER(mrverbos), 1, UNKNOWN_MR("verbose")},
    {"MR_NICE", Kind::Ints, TRACER(mrnice)},
    {"MR_CONTOUR", Kind::Active, TRACER(mrcont), 1, UNKNOWN_MR("scanline")},
    {"MR_CONTLINEW", Kind::Floats, TRACER(mrlinwid)},
    {"MR_CONTDEPTH", Kind::Floats, TRACER(mrcontdp)},
    {"MR_NORMAL", Kind::Active, TRACER(mrnormal), 1, UNKNOWN_MR("scanline")},
    {"MR_ZPIC", Kind::Active, TRACER(mrzpic), 1, UNKNOWN_MR("scanline")},
    {"MR_TRACER", Kind::Active, TRACER(mrtrace), 1, UNKNOWN_MR("trace")},
    {"MR_SHADOW", Kind::Active, TRACER(mrshadow), 1, UNKNOWN_MR("shadow")},
    {"MR_FACE", Kind::Faces, 0, 1, UNKNOWN_MR("face")},
    {"MR_RAY_REFLECTED", Kind::Ints, TRACER(mrtrcdpr)},
    {"MR_RAY_REFRACTED", Kind::Ints, TRACER(mrtrcdpt)},
    {"MR_RAY_SHADOW", Kind::Ints, TRACER(mrshddep)},
    {"MR_ACCEL_METHOD", Kind::Ints, TRACER(mrameth)},
    {"MR_PRIMARY_RAY", Kind::Ints, TRACER(mrprimrc)},
    {"MR_SECONDARY_RAY", Kind::Ints, TRACER(mrsecrc)},
    {"MR_BSPSIZE", Kind::Ints, TRACER(mrbspsiz)},
    {"MR_BSPDEPTH", Kind::Ints, TRACER(mrbspdep)},
    {"MR_MEMORY_LIMIT", Kind::Ints, TRACER(mrmlimrc)},
    {"MR_GAMMA", Kind::Floats, TRACER(mrgamma)},
    {"MR_SHUTTER", Kind::Floats, TRACER(mrshtspd)},
    {"MR_FILTER_TYPE", Kind::Ints, TRACER(mrfiltt)},
    {"MR_FILTER_WIDTH", Kind::Floats, TRACER(mrfiltw)},
    {"MR_FILTER_HEIGHT", Kind::Floats, TRACER(mrfilth)},
    {"MR_DITHERING", Kind::Ints, TRACER(mrdither)},
    {"MR_DESATURATE", Kind::Active, TRACER(mrdesat), 1, UNKNOWN_MR("desaturate")},
    {"MR_ADAPTIVE", Kind::Active, TRACER(mradapt), 1, UNKNOWN_MR("adaptive")},
    {"MR_FILE_OUTPUT_TYPE", Kind::Ints, TRACER(mrsubtop)},
    {"MR_FILE_OUTPUT", Kind::Active, TRACER(mroutfil)},
    {"MR_FILE_OUTPUT_PER_FRAME", Kind::Active, TRACER(mroutfrm)},
    {"MR_FILENAME", Kind::SceneFile},
    {"MR_THRESHOLD", Kind::Values, TRACER(mrcontrr), 3},
    {"MR_ATMOS_SHADER", Kind::Atmosphere},
    {"MR_OUTPUT_NUM", Kind::OutputCount},
    {"MR_RENDER_SHADER", Kind::OutputShader},
    {"MR_LENS_NUM", Kind::LensCount},
    {"MR_LENS_SHADER", Kind::LensShader},
    {"MR_ANTIALIAS", Kind::Switch, TRACER(mrantali)},
    {"MR_MOTION_BLUR", Kind::Switch, TRACER(mrmotblr)},
    {"MR_REFRACTION_REAL", Kind::Floats, TRACER(mrrefrr)},
    {"MR_REFRACTION_IMAGINARY", Kind::Floats, TRACER(mrrefri)},
    {"MR_TRANSMIT", Kind::Values, TRACER(mrtransm), 3},
    {"MR_LINK_STRING", Kind::LinkText},
};

// The position of a word is the number kept in `output`: WIRE_FRAME is 0 and MENTAL_RAY is 9.
// Inserting or moving a word would change the meaning of numbers held elsewhere.
const char *const renderTypes[] = {"WIRE_FRAME",     "HIDDEN_LINE",   "HIDDEN_LINE_FCT", "DEPTHCUE",
                                   "RENDERING_LINE", "HARDWARE_LINE", "GHOST",           "ROTO_WIRE",
                                   "ROTO_SHADE",     "MENTAL_RAY"};
// The values start at 1 and are positions in `faces`, so entry 0 is a null that searches have to
// step over.
enum Face { FRONT = 1, BACK, BOTH };
const char *const faces[] = {nullptr, "MR_FRONT", "MR_BACK", "MR_BOTH"};

// Used when a file gives no name, and again when a null or empty name is written.
const char *const sceneFileName = "out.mi";

// Returns the first row with this word, or null. For BACK_CULLING that is the upper of its two
// rows, which stores exactly what the lower one would. The row without a word can't be found, so
// it matters to the writer only.
template <typename Keys>
const Key *findKey(const Keys &keys, const char *word)
{
    for (const Key &key : keys)
        if (key.word && !strcmp(key.word, word))
            return &key;
    return nullptr;
}

// Turns the offset of a row into a typed pointer. `record` must be the struct for which the offset
// was taken, and T the type of the member there.
template <typename T>
T *fieldsOf(const Key &key, void *record)
{
    return reinterpret_cast<T *>(static_cast<char *>(record) + key.field);
}

template <typename T>
const T *fieldsOf(const Key &key, const void *record)
{
    return reinterpret_cast<const T *>(static_cast<const char *>(record) + key.field);
}

// ---- Reading ----

// What comes after a key and its values: a token that has to be read, or the present one, which is the next key
enum class AfterKey { ReadNext, TokenIsNext, EndOfSection };

// Shows the current token as the unknown word, so it has to be called before another token is
// read. Rows without a message stay silent.
void complain(const Key &key)
{
    if (key.complaint)
        vn_printMessage(VN_SEVERITY_ERROR, key.complaint, vn_token);
}

// Stores 1 for the word `on` and 0 for `off`. Any other word leaves the field at the value it had
// before the file was read.
void readSwitch(FILE *file, const Key &key, const char *on, const char *off, int16_t *field)
{
    vn_inToken(file);
    if (vn_isToken(on))
        *field = 1;
    else if (vn_isToken(off))
        *field = 0;
    else
        complain(key);
}

// The field takes over the string that vn_stringAsciiRead returns, and its old text is freed only
// then. If no string is read, the old text stays.
void readText(FILE *file, char **field)
{
    if (char *text = vn_stringAsciiRead(file)) {
        free(*field);
        *field = text;
    }
}

AfterKey readRenderType(FILE *file, VN_RenControl *control)
{
    vn_inToken(file);
    // vn_isToken serves as the predicate: it compares each word of the table with vn_token, and
    // the distance from the start is the number to store.
    const auto type = std::find_if(std::begin(renderTypes), std::end(renderTypes), vn_isToken);
    if (type != std::end(renderTypes)) {
        control->output = static_cast<int16_t>(type - renderTypes);
    } else if (vn_isToken("SUBREGION")) {
        // SUBREGION has no number of its own. It becomes the built-in type plus the two subregion
        // flags, which the writer later puts out as separate keys, SUBREGION_FRAME and
        // DRAW_SUBR_ON_RENDER.
        control->output = VN_RENDER_BUILT_IN;
        control->rndsbfrm = 1;
        control->rnddwsub = 1;
    } else {
        vn_printMessage(VN_SEVERITY_ERROR, UNKNOWN("ren type"), vn_token);
        // In "RENDERING_TYPE RENDERING_FRAME 1 10 1" the second word is no type but is found in
        // controlKeys. Returning TokenIsNext lets the main loop handle it; reading another token
        // here would lose the frames.
        if (findKey(controlKeys, vn_token)) // the value is missing, but the next key is valid
            return AfterKey::TokenIsNext;
    }
    return AfterKey::ReadNext;
}

// "ANTIALIAS ADAPTIVE 1 3 0.2" gives antalias 1, sampling 1, maxlevel 3 and divthres 0.2. The
// order has to match the one in writeControlKey.
void readAntialias(FILE *file, const Key &key, VN_RenControl *control)
{
    readSwitch(file, key, "ADAPTIVE", "FIXED", &control->antalias);
    if (vn_inSvalueNa(file))
        control->sampling = static_cast<int16_t>(vn_svalue);
    if (vn_inSvalueNa(file))
        control->maxlevel = static_cast<int16_t>(vn_svalue);
    vn_inFvalue(file, &control->divthres);
}

// Protects against damaged files: each shader takes some 60 characters, so real files never have as many.
const int mostShaders = 10000;

// Starts a new list of shaders with empty slots. Count and array are replaced together, so that a
// slot below the count always exists. Negative numbers, and those above mostShaders, give an empty
// list.
void readShaderCount(FILE *file, int32_t *count, __VN_UDF ***slots)
{
    vn_inIvalueNa(file);
    if (vn_ivalue > mostShaders)
        vn_printMessage(VN_SEVERITY_ERROR, "SceneAsciiRead: error, %d shaders are too many.", vn_ivalue);

    // The old slots aren't freed, since render controls of other scenes may use them.
    *count = vn_ivalue > 0 && vn_ivalue <= mostShaders ? vn_ivalue : 0;
    *slots = static_cast<__VN_UDF **>(VN_calloc(static_cast<size_t>(*count), sizeof(__VN_UDF *)));
    // readShader checks a slot only against the count and not for a null array, so a failed
    // allocation must bring the count down to 0.
    if (!*slots)
        *count = 0;
}

// Reads one shader and hands it to the slot named by its order. The instance belongs to this
// function until it is stored; one that fits no slot is reported and disposed of here.
void readShader(FILE *file, VN_ShaderType type, int32_t count, __VN_UDF **slots)
{
    __VN_UDF *instance = nullptr;
    vn_udfAsciiRead(file, &instance);
    if (!instance)
        return;

    // The writer only keeps the order of shaders whose type it knows.
    if (!instance->shaderType)
        instance->shaderType = type;

    // Orders count from 1 and slots from 0, with order 0 treated like 1: orders 0, 1 and 2 give
    // slots 0, 0 and 1. An order of -3 gives -4 and fails the range test, as does 5 in a list of
    // four.
    const int slot = instance->order == 0 ? 0 : instance->order - 1;
    if (slot >= 0 && slot < count) {
        slots[slot] = instance;
        return;
    }
    vn_printMessage(VN_SEVERITY_ERROR, "SceneAsciiRead: error, no place for the shader '%s'.",
                    instance->name ? instance->name : "");
    VN_udfDispose(instance);
}

// Adds one line to the text, so that repeated MR_LINK_STRING keys build it up: "a" and then "b"
// give "a\nb". The first line gets no newline in front, as *text is still null.
void readLinkText(FILE *file, char **text)
{
    char *line = vn_stringAsciiRead(file);
    if (!line)
        return;

    const std::string joined = *text ? std::string(*text) + "\n" + line : line;
    free(line);
    // `joined` already holds a copy of the old text, so the block may move. The extra byte is for
    // the terminating zero, and *text changes only if a block is returned.
    if (char *grown = static_cast<char *>(VN_realloc(*text, joined.size() + 1))) {
        memcpy(grown, joined.c_str(), joined.size() + 1);
        *text = grown;
    }
}

// Takes the tracer kinds that readPlainKey refuses. The result depends on where the called
// function stops: at its own last value, or at the key behind it, as vn_udfAsciiRead does.
AfterKey readTracerKey(FILE *file, const Key &key, VN_MentalRay *tracer)
{
    switch (key.kind) {
    case Kind::Faces: {
        vn_inToken(file);
        // The search skips the null at entry 0 but the distance is still measured from the start,
        // so MR_FRONT gives 1, as in Face.
        const auto face = std::find_if(std::begin(faces) + 1, std::end(faces), vn_isToken);
        if (face != std::end(faces))
            tracer->mrface = static_cast<int32_t>(face - faces);
        else
            complain(key);
        return AfterKey::ReadNext;
    }
    case Kind::SceneFile:
        // Unlike readText, this drops the old name before reading. A key without a name therefore
        // ends with the default, not with the name of an earlier scene.
        free(tracer->mroutnam);
        tracer->mroutnam = vn_stringAsciiRead(file);
        if (!tracer->mroutnam)
            tracer->mroutnam = strdup(sceneFileName);
        return AfterKey::ReadNext;
    case Kind::OutputCount:
        readShaderCount(file, &tracer->mrnotshd, &tracer->mroutshd);
        return AfterKey::ReadNext;
    case Kind::LensCount:
        readShaderCount(file, &tracer->mrnlnshd, &tracer->mrlenshd);
        return AfterKey::ReadNext;
    case Kind::LinkText:
        readLinkText(file, &tracer->mrlnkstr);
        return AfterKey::ReadNext;
    default:
        break;
    }

    // All other kinds are shaders.
    if (!vn_inToken(file))
        return AfterKey::TokenIsNext;
    // The first shader key is now in vn_token, where vn_udfAsciiRead expects it. The atmosphere
    // has a single place, so a shader already there is filled in rather than replaced; the other
    // two kinds create an instance for each key.
    if (key.kind == Kind::Atmosphere)
        vn_udfAsciiRead(file, &tracer->mratmshd);
    else if (key.kind == Kind::OutputShader)
        readShader(file, VN_SHADERTYPE_OUTPUT, tracer->mrnotshd, tracer->mroutshd);
    else
        readShader(file, VN_SHADERTYPE_CAMERA, tracer->mrnlnshd, tracer->mrlenshd);
    return AfterKey::TokenIsNext;
}

AfterKey readControlKey(FILE *file, const Key &key, VN_RenControl *control)
{
    switch (key.kind) {
    case Kind::RenderType:
        return readRenderType(file, control);
    case Kind::SubRegion:
        // The key has no word for on or off; its presence alone turns the subregion on.
        control->rndsbfrm = 1;
        // Left, right, top and bottom, then the two sizes: the same sequence as in
        // writeControlKey, since the numbers carry no names in the file.
        for (float *margin : {&control->lftsfo, &control->rgtsfo, &control->topsfo, &control->botsfo})
            vn_inFvalue(file, margin);
        for (int16_t *size : {&control->sfoxres, &control->sfoyres})
            if (vn_inSvalueNa(file))
                *size = static_cast<int16_t>(vn_svalue);
        return AfterKey::ReadNext;
    case Kind::Picture:
        // vn_pictureAsciiRead begins with the token at hand and returns at the first word that
        // isn't part of the block, so the main loop must not read another.
        vn_inToken(file);
        vn_pictureAsciiRead(file, control);
        return AfterKey::TokenIsNext;
    case Kind::Antialias:
        readAntialias(file, key, control);
        return AfterKey::ReadNext;
    // No other kind gets here: the plain ones are handled before, and the Tracer row has no word
    // by which it could be found.
    default: // Kind::Dithering
        vn_inIvalue(file, &control->dither);
        vn_inIvalue(file, &control->noise);
        vn_inFvalue(file, &control->noiseamt);
        return AfterKey::EndOfSection;
    }
}

// Keys whose kinds are used both by the render control and by the tracer. False: another kind.
bool readPlainKey(FILE *file, const Key &key, void *record, AfterKey *next)
{
    *next = AfterKey::ReadNext;
    // A kind added here also needs a case in writePlainKey, whose default prints floats.
    switch (key.kind) {
    case Kind::Shorts:
        // Stops at the first number that can't be read, so the fields after it keep their old
        // values.
        for (int i = 0; i < key.count && vn_inSvalueNa(file); ++i)
            fieldsOf<int16_t>(key, record)[i] = static_cast<int16_t>(vn_svalue);
        return true;
    case Kind::Ints:
        // Reads one number whatever the count says, which is enough as long as the rows of this
        // kind keep the default count of 1. The same goes for Floats.
        vn_inIvalue(file, fieldsOf<int32_t>(key, record));
        return true;
    case Kind::Floats:
        vn_inFvalue(file, fieldsOf<float>(key, record));
        return true;
    case Kind::Values: {
        float *values = fieldsOf<float>(key, record);
        // The rows of this kind have a count of 1 or 3; any other count would be read as a single
        // value. Both functions leave the next key in vn_token, hence TokenIsNext below.
        if (key.count == 3)
            vn_value3AsciiRead(file, values, values + 1, values + 2);
        else
            vn_valueAsciiRead(file, values, nullptr, nullptr, /*readFirst=*/1);
        *next = AfterKey::TokenIsNext;
        return true;
    }
    case Kind::YesNo:
        readSwitch(file, key, "YES", "NO", fieldsOf<int16_t>(key, record));
        return true;
    case Kind::Active:
        readSwitch(file, key, "ACTIVE", "INACTIVE", fieldsOf<int16_t>(key, record));
        return true;
    case Kind::Switch:
        vn_inToken(file);
        *fieldsOf<int16_t>(key, record) = vn_isToken("ACTIVE");
        return true;
    case Kind::Text:
        readText(file, fieldsOf<char *>(key, record));
        return true;
    default:
        return false;
    }
}

// ---- Writing ----

void writePlainKey(FILE *file, const Key &key, const void *record)
{
    // vn_writeText puts out word and value together, so this has to return before the keyword is
    // written, or the word would appear twice.
    if (key.kind == Kind::Text) {
        vn_writeText(file, key.word, *fieldsOf<char *>(key, record));
        return;
    }

    vn_writeKeyword(file, key.word);
    // Only Shorts and Values have rows with more than one field. The switches don't use i, so a
    // higher count would print the same word again and again.
    for (int i = 0; i < key.count; ++i) {
        switch (key.kind) {
        case Kind::Shorts:
            vn_writeInt(file, fieldsOf<int16_t>(key, record)[i]);
            break;
        case Kind::Ints:
            vn_writeInt(file, fieldsOf<int32_t>(key, record)[i]);
            break;
        case Kind::YesNo:
            fputs(*fieldsOf<int16_t>(key, record) ? "YES " : "NO ", file);
            break;
        case Kind::Active:
        case Kind::Switch:
            fputs(*fieldsOf<int16_t>(key, record) ? "ACTIVE " : "INACTIVE ", file);
            break;
        // Floats and Values, which differ in reading but are both plain floats in memory. Only the
        // numbers are written here, without curves.
        default:
            vn_writeFloat(file, fieldsOf<float>(key, record)[i]);
            break;
        }
    }
}

// Writes the shader key once for each used slot. Gaps survive because the order is stored with the
// shader: slots 0 and 2 of three, with orders 1 and 3, come back in slots 0 and 2.
void writeShaders(FILE *file, const char *word, int32_t count, __VN_UDF *const *slots)
{
    for (int i = 0; slots && i < count; ++i) {
        if (!slots[i])
            continue;
        vn_writeKeyword(file, word);
        vn_udfAsciiWrite(file, slots[i]);
    }
}

// An empty list writes no key, so a reader leaves the count and slots of its record as they are.
void writeCount(FILE *file, const char *word, int32_t count)
{
    if (count <= 0)
        return;
    vn_writeKeyword(file, word);
    vn_writeInt(file, count);
}

void writeLinkText(FILE *file, const char *word, const char *text)
{
    const std::string lines = text ? text : "";
    for (size_t start = 0; start < lines.size();) {
        // The last line has no newline, so find returns npos and min turns that into the length.
        // "a\n\nb" gives the ranges 0-1, 2-2 and 3-4; the empty one is skipped, and the text comes
        // back as "a\nb".
        const size_t end = std::min(lines.find('\n', start), lines.size());
        if (end > start)
            vn_writeText(file, word, lines.substr(start, end - start).c_str());
        start = end + 1;
    }
}

void writeTracerKey(FILE *file, const Key &key, const VN_MentalRay *tracer)
{
    switch (key.kind) {
    case Kind::Faces:
        vn_writeKeyword(file, key.word);
        // Numbers outside the enum are written as MR_BACK, for instance 0 and 7. This keeps the
        // index inside the table and away from its null entry.
        fprintf(file, "%s ",
                faces[tracer->mrface == BOTH || tracer->mrface == FRONT ? tracer->mrface : int(BACK)]);
        break;
    case Kind::SceneFile:
        vn_writeText(file, key.word,
                     tracer->mroutnam && *tracer->mroutnam ? tracer->mroutnam : sceneFileName);
        break;
    case Kind::Atmosphere:
        // The address of the single pointer passes as a list with one slot, so a missing
        // atmosphere writes nothing.
        writeShaders(file, key.word, 1, &tracer->mratmshd);
        break;
    case Kind::OutputCount:
        writeCount(file, key.word, tracer->mrnotshd);
        break;
    case Kind::OutputShader:
        writeShaders(file, key.word, tracer->mrnotshd, tracer->mroutshd);
        break;
    case Kind::LensCount:
        writeCount(file, key.word, tracer->mrnlnshd);
        break;
    case Kind::LensShader:
        writeShaders(file, key.word, tracer->mrnlnshd, tracer->mrlenshd);
        break;
    case Kind::LinkText:
        writeLinkText(file, key.word, tracer->mrlnkstr);
        break;
    default:
        writePlainKey(file, key, tracer);
        break;
    }
}

void writeControlKey(FILE *file, const Key &key, const VN_RenControl *control)
{
    switch (key.kind) {
    case Kind::RenderType: {
        // `output` may hold a number for which there is no word. The type of VN_RENDER_BUILT_IN is
        // written then, instead of reading past the table.
        const bool isKnown =
            control->output >= 0 && control->output < static_cast<int>(std::size(renderTypes));
        fprintf(file, "\n%s %s ", key.word,
                renderTypes[isKnown ? control->output : int16_t(VN_RENDER_BUILT_IN)]);
        break;
    }
    case Kind::SubRegion:
        // Must be left out when the flag is off, even if the margins are set, because a reader
        // would switch the subregion on.
        if (!control->rndsbfrm)
            break;
        vn_writeKeyword(file, key.word);
        for (float margin : {control->lftsfo, control->rgtsfo, control->topsfo, control->botsfo})
            vn_writeFloat(file, margin);
        vn_writeInt(file, control->sfoxres);
        vn_writeInt(file, control->sfoyres);
        break;
    case Kind::Picture:
        // The flag itself is never written: vn_renderAsciiRead clears it and the PICTURE key sets
        // it again.
        if (!control->resautoy)
            break;
        vn_writeKeyword(file, key.word);
        vn_pictureAsciiWrite(file);
        break;
    case Kind::Antialias:
        // For other values the whole line is missing, and FILTER alone carries `sampling`.
        if (control->antalias != VN_ANTIALIAS_FIXED && control->antalias != VN_ANTIALIAS_ADAPTIVE)
            break;
        vn_writeKeyword(file, key.word);
        fputs(control->antalias ? "ADAPTIVE " : "FIXED ", file);
        vn_writeInt(file, control->sampling);
        vn_writeInt(file, control->maxlevel);
        vn_writeFloat(file, control->divthres);
        break;
    case Kind::Tracer:
        // The tracer's keys are nested here, between those of the control. Only the order of the
        // output depends on this row, as the reader searches both tables for every key.
        vn_mentalRayAsciiWrite(file, &control->tracer);
        break;
    case Kind::Dithering:
        vn_writeKeyword(file, key.word);
        vn_writeInt(file, control->dither);
        vn_writeInt(file, control->noise);
        vn_writeFloat(file, control->noiseamt);
        break;
    default:
        writePlainKey(file, key, control);
        break;
    }
}

} // namespace

// Lets vn_pictureAsciiRead tell a setting that follows its block from a word that belongs to
// nothing.
bool vn_isRenderKey(const char *word)
{
    return findKey(controlKeys, word) || findKey(tracerKeys, word);
}

// Needs a key in vn_token. Returns 1 once DITHERING is read, and 0 if the tokens end or a word is
// in neither table; that word stays in vn_token for the caller. Settings without a key in the file
// keep their values, so the control must be initialised, with each text either null or from the
// heap, since old texts are freed.
int vn_renderAsciiRead(FILE *file, VN_RenControl *control)
{
    // Files contain these two only if they are set, so they are reset first.
    control->resautoy = 0;
    // readLinkText appends, so without this the lines of the file would be added to those of an
    // earlier one.
    free(control->tracer.mrlnkstr);
    control->tracer.mrlnkstr = nullptr;

    for (;;) {
        // The table in which the word is found also decides the record, since an offset from one
        // table is meaningless in the other struct.
        const Key *controlKey = findKey(controlKeys, vn_token);
        const Key *key = controlKey ? controlKey : findKey(tracerKeys, vn_token);
        if (!key)
            return 0;

        AfterKey next;
        void *record = controlKey ? static_cast<void *>(control) : &control->tracer;
        if (!readPlainKey(file, *key, record, &next))
            next = controlKey ? readControlKey(file, *key, control)
                              : readTracerKey(file, *key, &control->tracer);

        if (next == AfterKey::EndOfSection)
            return 1;
        // After TokenIsNext the present token is a key that nobody has handled yet, and reading on
        // would skip it.
        if (next == AfterKey::ReadNext && !vn_inToken(file))
            return 0;
    }
}

void vn_mentalRayAsciiWrite(FILE *file, const VN_MentalRay *tracer)
{
    for (const Key &key : tracerKeys)
        writeTracerKey(file, key, tracer);
}

int vn_renderAsciiWrite(FILE *file, const VN_RenControl *control)
{
    if (!control)
        return 0;

    // The indent is kept outside this function, so the change has to be undone before returning,
    // or the sections written later would be shifted.
    VN_setIndent(/*change=*/1);
    for (const Key &key : controlKeys)
        writeControlKey(file, key, control);
    // These come after DITHERING, at which vn_renderAsciiRead stops, so reading them is up to its
    // caller.
    vn_globalSwitchesWrite(file, control);
    VN_setIndent(/*change=*/-1);
    fputc('\n', file);
    return 1;
}
