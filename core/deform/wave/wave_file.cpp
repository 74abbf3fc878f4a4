// Waves as text: a record for each, from "Wave" to "End", with keywords in any order.

#include <charconv>
#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/deform/wave.h"
#include "core/deform/wave/wave_text.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/finite.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"
#include "core/system/vector.h"

namespace
{
// Pairs a keyword with the member it stands for. The writer and the reader share these tables, so
// an entry added to one of them is both written and read.
struct IntegerField {
    const char *keyword;
    int32_t wave_list_struct::*field;
};
struct FloatField {
    const char *keyword;
    float wave_list_struct::*field;
};
} // namespace

// The order here is the order in which the lines are written; reading doesn't depend on it.
static constexpr IntegerField integerFields[] = {{"type", &wave_list_struct::type},
                                                 {"displacement", &wave_list_struct::displacement},
                                                 {"frame_start", &wave_list_struct::frame_start},
                                                 {"frame_end", &wave_list_struct::frame_end}};
static constexpr FloatField floatFields[] = {{"velocity", &wave_list_struct::velocity},
                                             {"acceleration", &wave_list_struct::acceleration},
                                             {"falloff_start", &wave_list_struct::falloff_start},
                                             {"falloff_end", &wave_list_struct::falloff_end}};

// --- writing

std::string vn_waveNumber(float value, int decimals)
{
    // The largest float has 39 digits before the point, so with a sign and a few decimals it fits.
    // std::to_chars ignores the locale, which keeps the decimal point a point, and it adds no
    // final zero, so the string is built from its end pointer.
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals).ptr};
}

// Four decimals, or as many as are needed for the exact value, since angles can be small numbers.
static std::string exactNumber(float value)
{
    const std::string usual = vn_waveNumber(value, 4);
    // Reads the short text back to see whether it lost anything. 0.5 stays "0.5000", but 0.00001
    // would become "0.0000" and is written as "0.00001" below. NaN is unequal to itself and so
    // takes the second way too.
    if (vn_textToFloat(usual.c_str()) == value)
        return usual;
    // Without a number of decimals, std::to_chars writes the fewest digits that read back as the
    // same float. Even the smallest floats take fewer than 64 characters this way.
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr};
}

static std::string paddedNumber(float value)
{
    return "  " + exactNumber(value);
}

static void printVector(FILE *file, const char *keyword, const VN_Vector &v)
{
    fprintf(file, "  %s %s%s%s\n", keyword, exactNumber(v.x).c_str(), paddedNumber(v.y).c_str(),
            paddedNumber(v.z).c_str());
}

// Writes one record in the form that vn_waveReadWave reads. The placement comes from the icon, as
// the wave record has no fields for it here.
void vn_wavePrintWave(FILE *file, wave_list_struct *wave)
{
    fprintf(file, "Wave\n  name %s\n", wave->name ? wave->name : "");
    for (const IntegerField &each : integerFields)
        fprintf(file, "  %s %d\n", each.keyword, wave->*each.field);
    for (const FloatField &each : floatFields)
        fprintf(file, "  %s%s\n", each.keyword, paddedNumber(wave->*each.field).c_str());
    fprintf(file, "  periodic %d\n", wave->periodic);

    const VN_WaveGraph &graph = wave->amplitude;
    // A graph without points is announced as 0, whatever its nbPoints says, so that the number
    // agrees with the pairs that follow.
    const int count = graph.points ? graph.nbPoints : 0;
    fprintf(file, "  amp_extrap %d\n  amplitude %d\n", graph.extrapolation, count);
    for (int i = 0; i < count; ++i)
        fprintf(file, "    %s %s\n", paddedNumber(graph.points[2 * i]).c_str(),
                paddedNumber(graph.points[2 * i + 1]).c_str());

    // These are written for a wave without an icon, and are the same values that readWave starts
    // from.
    VN_Vector scaling = {1, 1, 1}, rotation = {}, translation = {};
    if (wave->icon)
        VN_modelState(wave->icon, &scaling, &rotation, &translation);
    printVector(file, "scale", scaling);
    printVector(file, "rotate", rotation);
    printVector(file, "translate", translation);
    // The reader takes a record without this word as a sign that the file was cut off.
    fprintf(file, "End\n");
}

int VN_dbwaveAsciiWrite(const char *path, wave_list_struct *wave)
{
    if (!wave)
        return 0;
    ElementOutput output(path, "");
    if (!output.file())
        return 0;

    vn_wavePrintWave(output.file(), wave);
    // The empty line after the record, which VN_dbwaveAsciiRead takes out of the pipe.
    fputc('\n', output.file());
    return output.keep(false);
}

// Writes the waves of the scene as text records, in spite of its name. An empty scene gives a
// warning and still goes through to an empty file; a file that can't be opened gives an error and
// 0.
int owaveBinaryWrite(const char *base)
{
    ElementOutput output(base, ".wav");
    if (!output.file()) {
        vn_printMessage(VN_SEVERITY_ERROR, "owaveBinaryWrite: cannot open %s.wav.", base ? base : "");
        return 0;
    }

    if (!vn_waveStatus.waves)
        vn_printMessage(VN_SEVERITY_WARNING, "owaveBinaryWrite: No waves to write!");
    for (wave_list_struct *wave = vn_waveStatus.waves; wave; wave = wave->next) {
        vn_wavePrintWave(output.file(), wave);
        fputs("\n\n", output.file());
    }
    return output.keep(false);
}

// --- reading a record

// Reads a name, which may contain blanks.
static std::string restOfLine(FILE *file)
{
    std::string text;
    // An int and not a char, since EOF must differ from each character that can be read.
    int c;
    while ((c = getc(file)) != EOF && c != '\n')
        text += char(c);
    // The carriage return is trimmed as well, for files with line ends from Windows: "  My wave
    // \r" gives "My wave". A line of blanks finds no first character and gives an empty name.
    const size_t first = text.find_first_not_of(" \t\r"), last = text.find_last_not_of(" \t\r");
    return first == std::string::npos ? std::string() : text.substr(first, last - first + 1);
}

// Also renames the wave's element, but not while a scene is loaded, which sets names of elements itself.
static void rename(wave_list_struct *wave, const std::string &name)
{
    __VN_Elem *elem = VN_addInDictionary ? vn_elementOf(wave) : nullptr;
    if (elem) {
        // The function wants the address of a char pointer, so it gets a copy of its own, and what
        // the pointer holds afterwards is freed.
        char *wanted = strdup(name.c_str());
        VN_edElementChangeName(elem, chapters::waves, elem->listNode->prefix, &wanted);
        free(wanted);
    }
    VN_strSet(&wave->name, name.c_str());
}

// Gives a loaded wave its name, since other elements may refer to it. Another wave with this name is renamed.
static void nameLoadedWave(wave_list_struct *loadedWave, const std::string &name)
{
    // The others give up the name before the loaded wave takes it. With the counter at 4, an
    // existing "ring" becomes "ring.4". While a scene is loaded the loop is skipped, and names
    // stay as they are in the file.
    for (wave_list_struct *wave = vn_waveStatus.waves; wave && VN_addInDictionary; wave = wave->next)
        if (wave != loadedWave && wave->name && wave->name == name)
            rename(wave, name + "." + std::to_string(vn_waveStatus.renameCounter++));
    rename(loadedWave, name);
}

// Reads the next word as a number. False: it is no number, and stays the current word; or the file ends
static bool readNumber(FILE *file, float *value)
{
    if (!vn_inToken(file))
        return false;
    const char *end;
    *value = vn_finite(vn_textToFloat(vn_token, &end));
    // If nothing could be converted, end still points at the start of the word.
    return end != vn_token;
}

// Reads pairs up to the announced number. False: the list ended early, and the current word doesn't belong to it
static bool readAmplitude(FILE *file, VN_WaveGraph *graph)
{
    // Stays 0 if no number can be read, and then no pairs are expected.
    int32_t count = 0;
    vn_inIvalue(file, &count);
    std::vector<VN_Fcoor2D> points;
    VN_Fcoor2D point;
    bool isWhole = true;
    // The vector grows with the pairs that are found and not by the announced count, so a wrong
    // count in a file can't request a huge block of memory.
    while (count >= 2 && isWhole && int64_t(points.size()) < count) {
        isWhole = readNumber(file, &point.x) && readNumber(file, &point.y);
        // A pair with just its first number is dropped, while the whole pairs before it are kept.
        if (isWhole)
            points.push_back(point);
    }
    // A graph needs two points for a segment, so fewer give an empty one.
    vn_waveSetGraph(graph, points.size() >= 2 ? points : std::vector<VN_Fcoor2D>());
    return isWhole;
}

template <class Field, size_t N>
static const Field *find(const Field (&fields)[N])
{
    // Compares with the current word, so it must be called before another word is read.
    for (const Field &field : fields)
        if (vn_isToken(field.keyword))
            return &field;
    return nullptr;
}

// Reads keywords until "End", an empty word or the end of the file. Values without a keyword in
// the record keep what the caller put there, so the caller must set defaults first. The last word
// stays current, and readWave tests it.
void vn_waveReadWave(FILE *file, wave_list_struct *wave, VN_Vector *scaling, VN_Vector *rotation,
                     VN_Vector *translation)
{
    int hasWord = vn_inToken(file);
    while (hasWord && *vn_token && !vn_isToken("End")) {
        bool wordIsNext = false;
        if (vn_isToken("name")) {
            const std::string name = restOfLine(file);
            // A missing name leaves the wave with the one it has.
            if (!name.empty())
                nameLoadedWave(wave, name);
        } else if (const IntegerField *integer = find(integerFields)) {
            vn_inIvalue(file, &(wave->*integer->field));
        } else if (const FloatField *number = find(floatFields)) {
            vn_inFvalue(file, &(wave->*number->field));
        } else if (vn_isToken("periodic")) {
            vn_inIvalue(file, &wave->periodic);
        } else if (vn_isToken("amp_extrap")) {
            vn_inIvalue(file, &wave->amplitude.extrapolation);
        } else if (vn_isToken("amplitude")) {
            // When the list ends early, the word that stopped it is a keyword. It must be handled
            // in the next pass, so no new word is read at the end of this one.
            wordIsNext = !readAmplitude(file, &wave->amplitude);
        } else if (vn_isToken("scale")) {
            vn_vectorAsciiRead(file, scaling);
        } else if (vn_isToken("rotate")) {
            vn_vectorAsciiRead(file, rotation);
        } else if (vn_isToken("translate")) {
            vn_vectorAsciiRead(file, translation);
        } else {
            // Skips just this word. Values that follow an unknown keyword come up as words of
            // their own, and are reported too.
            vn_printMessage(VN_SEVERITY_WARNING, "Warning: invalid keyword %s in wave file.", vn_token);
        }
        if (!wordIsNext)
            hasWord = vn_inToken(file);
    }
}

// --- reading files

static wave_list_struct *readWave(FILE *file)
{
    // Builds a complete wave from a record. The order matters: the profile and the icon depend on
    // the type, the fit of the icon on the graph, and the curves on the frames and the periodic
    // flag, so the record is read first.
    wave_list_struct *wave = vn_waveAllocate();
    if (!wave)
        return nullptr;

    VN_Vector scaling = {1, 1, 1}, rotation = {}, translation = {};
    vn_waveReadWave(file, wave, &scaling, &rotation, &translation);
    // Combined with what is there already, so that a later whole record doesn't hide an earlier
    // cut one.
    vn_fileWasCut |= !vn_isToken("End");
    vn_waveInitHorizProf(wave);
    if (!vn_waveCreateIconMdl(wave)) {
        VN_displayStatusError("Could not create icon for wave.");
        VN_waveDispose(&wave);
        return nullptr;
    }

    // The placement goes into the model of the icon, while vn_waveFitIcon changes the vertices of
    // its mesh, so neither undoes the other.
    VN_modelSetState(wave->icon, &scaling, &rotation, &translation);
    vn_waveFitIcon(wave);
    if (VN_addInDictionary) { // a scene that is loaded has its own curves, and keeps the selection
        VN_waveInitDecay(wave);
        VN_waveInitSpread(wave);
        vn_unselectAll();
    }
    VN_graflistAddData(vn_currentGrafList(), wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    return wave;
}

// Reads the records up to the end of the file and returns the last wave. Words between records are
// skipped. If a wave can't be built it returns null at once, and the waves read before it remain
// in the scene.
static wave_list_struct *readWaves(const ElementInput &input)
{
    wave_list_struct *last = nullptr;
    while (input.file() && vn_inToken(input.file())) {
        if (!vn_isToken("Wave"))
            continue;
        wave_list_struct *wave = readWave(input.file());
        if (!wave)
            return nullptr;
        last = wave;
    }
    input.endsHere();
    // A file in which no wave was found counts as cut off too.
    vn_fileWasCut |= !last;
    return last;
}

wave_list_struct *VN_dbwaveAsciiRead(const char *path)
{
    const ElementInput input(path, "");
    if (!VN_pipedFiles)
        return readWaves(input);

    // Only reads one record and its empty line, since other elements follow in the pipe.
    wave_list_struct *wave = vn_inToken(VN_pipe) && vn_isToken("Wave") ? readWave(VN_pipe) : nullptr;
    const int c = getc(VN_pipe);
    // Another character belongs to the next element in the pipe and is put back.
    if (c != '\n' && c != EOF)
        ungetc(c, VN_pipe);
    return wave;
}

wave_list_struct *VN_owaveBinaryRead(const char *base)
{
    // The temporary input lives until the end of this statement, so the file stays open while the
    // waves are read.
    return readWaves(ElementInput(base, ".wav"));
}
