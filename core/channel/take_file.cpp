/*
 * Names, writes and reads take files, which hold channel values with their times. A text header
 * comes first, then the rows as text lines or 16-byte binary records, then a mark that tells a
 * complete file from a cut one. The reader needs the header before the rows, since it gives their
 * format and the number of channels they are checked against; afterwards the rows are sorted by
 * time. Both formats share one structure in memory, so converting means reading a file, switching
 * its type and writing it to standard output.
 */
#include <dirent.h>
#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <time.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "core/channel/channel.h"
#include "core/channel/chn_take.h"
#include "core/system/new_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/read_file.h"

VN_ChnTakeFileType vn_chnSaveFileType = VN_CHNTAKE_ASCII;

// The file type is the index when writing, and the reader turns the index back into the type, so
// the order must be that of the enum.
static constexpr const char *typeNames[] = {"VN_TAKE_FILE_ASCII", "VN_TAKE_FILE_BINARY",
                                            "VN_TAKE_FILE_COMPRESS1", "VN_TAKE_FILE_COMPRESS2"};
// These 13 characters are fewer than the 16 bytes of a binary row, so readRows can't take the mark
// for a row. The leading line break puts it on a line of its own.
static constexpr char endOfData[] = "\nEND-OF-DATA\n";

// ---- Names and folders

static std::string numbered(const char *format, const std::string &name, int number)
{
    char text[32];
    snprintf(text, sizeof text, format, number);
    return name + text;
}

std::string vn_chnTakeFolder(const _vn_Chns &setup)
{
    return setup.takeDirectory + "/" + setup.takeName + ".CHD";
}

// Pads to at least four digits: 7 gives "TAKE.0007", 12345 gives "TAKE.12345".
std::string vn_chnTakeName(int number)
{
    return numbered("%04d", "TAKE.", number);
}

std::string vn_chnTakeFile(const std::string &driver, int index)
{
    return numbered(".%02d.chd", driver, index);
}

// Returns the number after the highest take, and doesn't fill gaps: with first 1, takes 1 and 3
// give 4. An empty folder gives first, and one that can't be opened gives -1.
int vn_chnNextTake(const std::string &folder, int first)
{
    DIR *directory = opendir(folder.c_str());
    if (!directory)
        return -1;
    int free = first;
    while (const dirent *entry = readdir(directory)) {
        const int number = strncmp(entry->d_name, "TAKE.", 5) == 0 ? atoi(entry->d_name + 5) : 0;
        // atoi also finds 7 in "TAKE.7" and "TAKE.0007.old". Comparing with the name made from the
        // number leaves such entries out.
        if (number >= free && vn_chnTakeName(number) == entry->d_name)
            free = number + 1;
    }
    closedir(directory);
    return free;
}

// ---- Writing

static void writeHeader(FILE *file, const VN_ChnTakeData &take)
{
    fprintf(file, "Channel_Driver_Take_File V%.2f\n", 1.10);
    const time_t now = time(nullptr);
    char date[32];
    if (tm local; localtime_r(&now, &local) && strftime(date, sizeof date, "%a %b %e %H:%M:%S %Y", &local))
        fprintf(file, "#\n# Creation: %s\n", date);
    if (const char *user = getenv("USER"))
        fprintf(file, "# User    : %s\n", user);
    fputs("#\n#\n", file);

    // The rows needn't be sorted here. Without rows both iterators point to the end and must not
    // be dereferenced, so the times are written as 0.
    const auto [first, last] = std::ranges::minmax_element(take.rows, {}, &VN_ChnTakeRow::time);
    const bool isEmpty = take.rows.empty();
    fprintf(file, "\tFILE_TYPE   : %s\n", typeNames[take.fileType]);
    fprintf(file, "\tTAKE_FILE   : %s\n\tSCENE_NAME  : %s\n\tDRIVER_NAME : %s\n\tNUM_DOFS    : %d\n",
            take.takeFile.c_str(), take.sceneName.c_str(), take.driverName.c_str(), take.numDofs);
    fprintf(file, "\tMIN_TIME    : %.4f\n\tMAX_TIME    : %.4f\n", isEmpty ? 0.0f : first->time,
            isEmpty ? 0.0f : last->time);
    fprintf(file, "\tSTART_TC    : %s\n\tEND_TC      : %s\n", take.startTC.c_str(), take.endTC.c_str());
    fputs("\tDOF_GROUPED : FALSE\n\tDOF_COUNTED : FALSE\n\nSTART-OF-DATA\n", file);
    // The reader skips this line in text files because of its "#". In a binary file the rows must
    // begin right after the START-OF-DATA line, so nothing may be written between.
    if (take.fileType != VN_CHNTAKE_BINARY)
        fprintf(file, "#%11s %4s %10s %12s\n\n", "time", "DOF", "count", "value");
}

// Two 16-bit integers, the second always 0, then three 32-bit words, in big-endian order
static constexpr size_t rowSize = 16;

static void writeRow(FILE *file, const VN_ChnTakeRow &row)
{
    // The channel goes into the upper half, which leaves the second 16-bit integer 0: channel 3
    // gives the bytes 0, 3, 0, 0.
    uint32_t words[4] = {uint32_t(row.dof) << 16, uint32_t(row.count)};
    memcpy(&words[2], &row.value, 4);
    memcpy(&words[3], &row.time, 4);
    // Shifting gives the same byte order on every machine: a count of 258 is written as 0, 0, 1,
    // 2.
    for (const uint32_t word : words)
        for (int shift = 24; shift >= 0; shift -= 8)
            putc(int(word >> shift & 0xff), file);
}

static void write(FILE *file, const VN_ChnTakeData &take)
{
    const PlainNumbers plain;
    writeHeader(file, take);
    for (const VN_ChnTakeRow &row : take.rows)
        if (take.fileType == VN_CHNTAKE_BINARY)
            writeRow(file, row);
        else
            fprintf(file, "%12.6f %4d %10d %12g\n", row.time, row.dof, row.count, row.value);
    fputs(endOfData, file);
}

bool vn_chnWriteTake(const std::string &path, const VN_ChnTakeData &take)
{
    NewFile target(path.c_str());
    if (!target.file())
        return false;
    write(target.file(), take);
    return target.keep();
}

// ---- Reading

namespace
{
// The methods share the buffer "line". The loops over nextLine leave the line that ended them in
// it, and the code behind them looks there for the expected mark.
class Reader
{
  public:
    Reader(FILE *take, std::string takeName) : file(take), name(std::move(takeName)) {}

    bool read(VN_ChnTakeData *take)
    {
        const PlainNumbers plain;
        if (!readHeader(take))
            return false;
        if (take->fileType == VN_CHNTAKE_BINARY)
            readRows(take);
        else
            readLines(take);
        return true;
    }

  private:
    // Skips comments and empty lines.
    bool nextLine()
    {
        while (fgets(line, sizeof line, file)) {
            ++number;
            if (line[0] != '#' && line[strspn(line, " \t\r\n")])
                return true;
        }
        return false;
    }

    // Returns false so that callers can report and leave in one statement.
    bool refuse(const char *expected) const
    {
        fprintf(stderr, "%s (line %d): Error -- expecting %s\n", name.c_str(), number, expected);
        return false;
    }

    bool readHeader(VN_ChnTakeData *take)
    {
        char word[80];
        float version;
        if (!nextLine() || sscanf(line, "%79s V%f", word, &version) != 2)
            return refuse("preamble");

        bool hasType = version < 1.1f; // older files are text, and don't say so
        while (nextLine() && strncmp(line, "START-OF-DATA", 13) != 0) {
            char key[80] = "", value[256] = "";
            // The key is required, but the value may be missing, as with an empty START_TC; it
            // then stays empty. A value ends at its first blank.
            if (sscanf(line, " %79[A-Z_] : %255s", key, value) < 1)
                return refuse("start data token");
            const std::string keyword = key;
            if (keyword == "FILE_TYPE") {
                const auto type = std::ranges::find(typeNames, std::string_view(value));
                if (type == std::end(typeNames))
                    return refuse("valid take file type");
                take->fileType = VN_ChnTakeFileType(type - typeNames);
                hasType = true;
            } else if (keyword == "NUM_DOFS")
                take->numDofs = atoi(value);
            else if (std::string *text = keyword == "TAKE_FILE"     ? &take->takeFile
                                         : keyword == "SCENE_NAME"  ? &take->sceneName
                                         : keyword == "DRIVER_NAME" ? &take->driverName
                                         : keyword == "START_TC"    ? &take->startTC
                                         : keyword == "END_TC"      ? &take->endTC
                                                                    : nullptr)
                *text = value;
        }
        if (!hasType)
            return refuse("valid take file type");
        // Must hold before rows are read, since add() measures their channel numbers against this
        // count.
        if (take->numDofs <= 0 || take->numDofs > vn_mostChannels)
            return refuse("NUM_DOFS");
        return strncmp(line, "START-OF-DATA", 13) == 0 || refuse("start data token");
    }

    static void add(VN_ChnTakeData *take, const VN_ChnTakeRow &row)
    {
        // Rows outside the header's channel count are dropped, as are values that aren't finite. A
        // NaN time would also leave the later sort without a valid order.
        if (row.dof >= 0 && row.dof < take->numDofs && std::isfinite(row.time) && std::isfinite(row.value))
            take->rows.push_back(row);
    }

    void readLines(VN_ChnTakeData *take)
    {
        VN_ChnTakeRow row;
        // The first line without four numbers ends the rows. If it isn't the end mark, the rows
        // read so far are kept, but the take is marked incomplete.
        while (nextLine() && sscanf(line, "%f %d %d %f", &row.time, &row.dof, &row.count, &row.value) == 4)
            add(take, row);
        take->complete = strncmp(line, "END-OF-DATA", 11) == 0;
    }

    void readRows(VN_ChnTakeData *take)
    {
        unsigned char bytes[rowSize];
        size_t bytesRead;
        while ((bytesRead = fread(bytes, 1, rowSize, file)) == rowSize) {
            uint32_t words[4];
            for (int i = 0; i < 4; ++i)
                words[i] = uint32_t(bytes[4 * i]) << 24 | uint32_t(bytes[4 * i + 1]) << 16 |
                           uint32_t(bytes[4 * i + 2]) << 8 | bytes[4 * i + 3];
            // The cast to 16 bits restores the sign: 0xffff becomes -1, which add() drops. The
            // file has the value before the time, unlike the structure.
            VN_ChnTakeRow row = {0, int16_t(words[0] >> 16), int32_t(words[1]), 0};
            memcpy(&row.value, &words[2], 4);
            memcpy(&row.time, &words[3], 4);
            add(take, row);
        }
        // The last read is shorter than a row and must be exactly the end mark, without the null
        // that sizeof counts.
        take->complete = bytesRead == sizeof endOfData - 1 && memcmp(bytes, endOfData, bytesRead) == 0;
    }

    FILE *const file;
    const std::string name;
    char line[256] = "";
    int number = 0;
};
} // namespace

bool vn_chnReadTake(const std::string &path, VN_ChnTakeData *take)
{
    *take = {};
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path.c_str()), fclose);
    if (!file) {
        fprintf(stderr, "%s: %s\n", path.c_str(), strerror(errno));
        return false;
    }
    if (!Reader(file.get(), path).read(take))
        return false;
    // A stable sort keeps rows of the same time in the order of the file.
    std::ranges::stable_sort(take->rows, {}, &VN_ChnTakeRow::time);
    return true;
}

// Returns 1 on success and 0 on failure. Messages go to stderr because stdout carries the
// converted file.
int VN_cvtTakeFile(const char *path)
{
    VN_ChnTakeData take;
    if (!path || !vn_chnReadTake(path, &take))
        return 0;
    if (take.fileType > VN_CHNTAKE_BINARY) {
        fputs("Can't cat that type of take file\n", stderr);
        return 0;
    }
    const bool isText = take.fileType == VN_CHNTAKE_ASCII;
    fputs(isText ? "Converting ASCII ---> BINARY\n" : "Converting BINARY ---> ASCII\n", stderr);
    take.fileType = isText ? VN_CHNTAKE_BINARY : VN_CHNTAKE_ASCII;
    write(stdout, take);
    // Output is buffered, so a write error such as a full disk may show up only at this flush.
    return fflush(stdout) == 0;
}
