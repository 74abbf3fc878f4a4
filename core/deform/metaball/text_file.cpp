// For effects only. Scenes store their metaballs in elementfile/metaball_chunk.cpp.
//
// Writes the engine's primitives, groups and unblended pairs as a text, in sections of blobs, groups and edges. Blobs
// and groups are numbered by their order in the file, from 0. In a line, the text after a # is a comment.

#include <algorithm>
#include <charconv>
#include <math.h>
#include <stdio.h>
#include <string>
#include <string_view>
#include <vector>

#include "core/deform/metaball/field.h"
#include "core/deform/metaball_engine.h"
#include "core/system/line_reader.h"
#include "core/system/matrix.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/vector_operators.h"

// --- writing

// The shortest text that is read back as the same number, in any locale
template <class Number>
static std::string text(Number value)
{
    // The longest result for a double has 24 characters, such as -1.7976931348623157e+308, so 64
    // are enough. to_chars writes no terminator, so the string is built from the start of the
    // buffer and the end that it returns.
    char buffer[64];
    return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr};
}

template <class Number>
static void writeRow(FILE *file, Number x, Number y, Number z)
{
    // The strings from text() live until fprintf has returned, so the pointers from c_str() stay
    // valid during the call.
    fprintf(file, "%s %s %s\n", text(x).c_str(), text(y).c_str(), text(z).c_str());
}

// Writes 16 numbers, a weight and 5 rows of 3, and readBlob recognises the layout by this count.
// The order of the rows must match the offsets used there.
static void writeBlob(FILE *file, int index, const vn_MetaPrimitive &primitive)
{
    float matrix[4][4];
    for (int i = 0; i < 16; ++i)
        matrix[i / 4][i % 4] = float(primitive.transform[i / 4][i % 4]);
    VN_Vector scaling, angles = {}, translation;
    VN_matrixExtractTransformations(matrix, &scaling, &angles, &translation);

    fprintf(file, "blob_%d\n%s\n", index, text(primitive.weight).c_str());
    writeRow(file, primitive.colour[0], primitive.colour[1], primitive.colour[2]);
    for (const VN_Vector &row : {translation, scaling, angles})
        writeRow(file, row.x, row.y, row.z);
    writeRow(file, primitive.exponents[0], primitive.exponents[1], primitive.exponents[2]);
    fputc('\n', file);
}

int VCWriteFile(const char *path)
{
    NewFile target(path);
    FILE *file = target.file();
    if (!file)
        return VC_BAD_FILE;

    const vn_MetaEngine &engine = vn_metaEngine();
    // Ids in the engine can have gaps, the numbers in the file can't, and these tables translate
    // between them. If primitives 0 and 2 have a group and 1 has none, indexOfBlob[2] is 1.
    std::vector<int> indexOfBlob(engine.primitives.size()), indexOfGroup(engine.groups.size());
    int index = 0;
    fputs("begin_blob\n", file);
    for (size_t id = 0; id < engine.primitives.size(); ++id)
        if (engine.primitives[id].group >= 0) {
            writeBlob(file, index, engine.primitives[id]);
            indexOfBlob[id] = index++;
        }

    // The reader loops up to this count, so it must equal the number of lines written below, one
    // for each group that isn't empty.
    fprintf(file, "end_blob\nbegin_group\n%d\n", int(engine.nbGroups));
    index = 0;
    for (size_t id = 0; id < engine.groups.size(); ++id) {
        // Empty groups take no number either, since G1 in an edge refers to the second line of
        // this section.
        if (engine.groups[id].empty())
            continue;
        indexOfGroup[id] = index++;
        fprintf(file, "%d  ", int(engine.groups[id].size()));
        for (int32_t member : engine.groups[id])
            fprintf(file, " %d", indexOfBlob[member]);
        fputc('\n', file);
    }

    fprintf(file, "\nbegin_edge\n%d\n", int(engine.unblended.size()));
    for (const auto &[a, b] : engine.unblended)
        fprintf(file, "G%d G%d\n", indexOfGroup[a], indexOfGroup[b]);
    return target.keep() ? VC_DONE : VC_BAD_FILE;
}

// --- reading

static std::vector<std::string> readWords(FILE *file)
{
    std::vector<std::string> words;
    LineReader lines(file);
    std::string_view line;
    while (lines.next(&line)) {
        line = line.substr(0, line.find('#'));
        for (size_t end = 0;;) {
            const size_t start = line.find_first_not_of(" \t", end);
            if (start == line.npos)
                break;
            end = std::min(line.find_first_of(" \t", start), line.size());
            // Copies are needed, as line is only a view and readGroup later erases a character
            // from a word.
            words.emplace_back(line.substr(start, end - start));
        }
    }
    return words;
}

// Takes the words in order, with nextWord as the position that all methods share. Blobs have to
// come before groups, and groups before edges, because a later section looks up the ids that the
// earlier ones collected.
class TextReader
{
  public:
    explicit TextReader(FILE *file) : words(readWords(file)) {}

    int read()
    {
        int status = VC_DONE;
        // A word that opens no section is skipped, for example end_blob, which readBlobs leaves
        // behind. The first status other than VC_DONE ends the reading, and what was created until
        // then stays in the engine.
        while (status == VC_DONE && nextWord < words.size()) {
            const std::string &word = words[nextWord++];
            status = word == "begin_blob"    ? readBlobs()
                     : word == "begin_group" ? readGroups()
                     : word == "begin_edge"  ? readUnblendedPairs()
                                             : int(VC_DONE);
        }
        return status;
    }

  private:
    // False: the next word is no number, and isn't consumed
    template <class Number>
    bool readNumber(Number *value)
    {
        if (nextWord >= words.size())
            return false;
        const char *end = words[nextWord].data() + words[nextWord].size();
        const auto [stop, error] = std::from_chars(words[nextWord].data(), end, *value);
        // The whole word has to be used up, so 3x is no number, and neither is 2.5 when an int is
        // wanted.
        if (error != std::errc() || stop != end)
            return false;
        ++nextWord;
        return true;
    }

    int readBlobs()
    {
        blobs.clear();
        while (nextWord < words.size() && !words[nextWord].starts_with("end_blo")) {
            const bool isBlob = words[nextWord++].starts_with("blob");
            if (const int status = isBlob ? readBlob() : int(VC_DONE))
                return status;
        }
        return VC_DONE;
    }

    // Reads a weight and rows of three numbers: colour, translation, scaling, angles in radians, exponents. Older files
    // have angles in degrees, and after the colour one more row, which isn't used.
    int readBlob()
    {
        std::vector<double> numbers;
        for (double number; readNumber(&number);)
            numbers.push_back(number);
        // The numbers end at the first word that isn't one, such as the next blob_1 or end_blob.
        // Their count tells the layout: 1 + 5 * 3 = 16, or 1 + 6 * 3 = 19 for older files.
        const bool older = numbers.size() == 19;
        if (!older && numbers.size() != 16)
            return VC_BAD_FILE;

        // Index 4 follows the weight and the colour, and index 7 skips the extra row, too. From
        // there, rows 0 to 2 are translation, scaling and angles, and the exponents start at rows
        // + 9.
        const double *rows = numbers.data() + (older ? 7 : 4);
        const auto row = [=](int i) {
            return VN_Vector{float(rows[3 * i]), float(rows[3 * i + 1]), float(rows[3 * i + 2])};
        };
        const VN_Vector translation = row(0), scaling = row(1),
                        angles = row(2) * (older ? float(M_PI / 180) : 1.0f);
        float matrix[4][4];
        VN_matrixScalRotTrans(&scaling, &angles, &translation, matrix);
        double transform[4][4];
        for (int i = 0; i < 16; ++i)
            transform[i / 4][i % 4] = matrix[i / 4][i % 4];

        int id;
        VCCreatePrim(/*type=*/0, transform, &id);
        VCSetPrimParam(id, VC_WEIGHT, &numbers[0]);
        VCSetPrimParam(id, VC_COLOUR, &numbers[1]);
        VCSetPrimParam(id, VC_EXPONENTS, rows + 9);
        blobs.push_back(id);
        return VC_DONE;
    }

    // Gives -1 for an index outside the blobs read so far, which readGroups turns into
    // VC_NO_PRIMITIVE.
    int groupOfBlob(int index) const
    {
        int type, group = -1;
        if (index >= 0 && size_t(index) < blobs.size())
            VCInfoPrim(blobs[index], &type, &group);
        return group;
    }

    // The other blobs of a group join the group of its first blob.
    int readGroups()
    {
        groups.clear();
        int count = 0;
        readNumber(&count);
        for (int i = 0; i < count; ++i) {
            int nbMembers, index;
            if (!readNumber(&nbMembers) || !readNumber(&index))
                return VC_BAD_FILE;
            // Each blob got a group of its own when it was created, so no group has to be made
            // here. The line "3 0 4 5" puts blobs 4 and 5 into the group of blob 0.
            groups.push_back(groupOfBlob(index));
            if (groups.back() < 0)
                return VC_NO_PRIMITIVE;
            for (int k = 1; k < nbMembers; ++k) {
                if (!readNumber(&index))
                    return VC_BAD_FILE;
                const bool known = index >= 0 && size_t(index) < blobs.size();
                if (const int status = VCAddToGroup(known ? blobs[index] : -1, groups.back()))
                    return status;
            }
        }
        return VC_DONE;
    }

    // Reads "G3" as group 3, and "3" as the group of blob 3; -1: no such group
    int readGroup()
    {
        int index = -1;
        const bool byGroup =
            nextWord < words.size() && (words[nextWord][0] == 'G' || words[nextWord][0] == 'g');
        if (byGroup)
            words[nextWord].erase(0, 1);
        // Without its G, the word G3 has become 3 and can be read like a plain number.
        if (!readNumber(&index))
            return -1;
        if (!byGroup)
            return groupOfBlob(index);
        return index >= 0 && size_t(index) < groups.size() ? groups[index] : -1;
    }

    int readUnblendedPairs()
    {
        int count = 0;
        readNumber(&count);
        for (int i = 0; i < count; ++i) {
            const int a = readGroup(), b = readGroup();
            if (const int status = VCUnBlendGroups(a, b))
                return status;
        }
        return VC_DONE;
    }

    std::vector<std::string> words;
    size_t nextWord = 0;
    std::vector<int> blobs, groups; // ids in the engine, in the order of the file
};

int VCReadFile(const char *path)
{
    FILE *file = vn_openToRead(path);
    if (!file)
        return VC_BAD_FILE;

    // The constructor reads the whole file into words, so the file can be closed before they are
    // interpreted.
    TextReader reader(file);
    fclose(file);
    return reader.read();
}
