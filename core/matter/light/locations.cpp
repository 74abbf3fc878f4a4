/*
 * Reads, edits and writes the list of named places, and converts their angles between text and
 * signed minutes of arc. Reading sorts the list by name; vn_locationListPut relies on that order
 * for its binary search and keeps it when it inserts. Names are cut and lose their trailing blanks
 * on the way in, and writing pads them again to a fixed width.
 */
#include "core/matter/light/locations.h"

#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"

static constexpr size_t NAME_LENGTH = 25;

int vn_angleParse(const char *text, int isLatitude, int32_t *minutes)
{
    int degrees, rest;
    char letter;
    // Blanks before each part are skipped, so padded text from vn_angleFormat is understood too.
    // Reading ends at the letter: what follows, such as the rest of a line, doesn't matter. "59 55
    // N" gives 59 * 60 + 55 = 3595, with S -3595.
    if (sscanf(text, "%4d %4d %c", &degrees, &rest, &letter) != 3 || rest < 0 || rest > 59)
        return 0;
    const std::string hemispheres = isLatitude ? "NnSs" : "EeWw";
    const size_t hemisphere = hemispheres.find(letter);
    if (hemisphere == hemispheres.npos)
        return 0;
    *minutes = (degrees * 60 + rest) * (hemisphere < 2 ? 1 : -1);
    return 1;
}

std::string vn_angleFormat(int32_t minutes, int isLatitude)
{
    char text[32];
    const char letter = isLatitude ? (minutes < 0 ? 'S' : 'N') : (minutes < 0 ? 'W' : 'E');
    // Widened first, since the smallest int32_t has no positive counterpart in 32 bits. -2809
    // gives 2809, hence 46 and 49, and the sign is left to the letter.
    const int64_t size = std::abs(int64_t(minutes));
    snprintf(text, sizeof text, "%4d %02d %c", int(size / 60), int(size % 60), letter);
    return text;
}

static std::string shortenedName(std::string text)
{
    text.resize(std::min(text.size(), NAME_LENGTH));
    // For a text of blanks alone nothing is found; npos + 1 wraps to 0 and the name becomes empty.
    text.resize(text.find_last_not_of(' ') + 1);
    return text;
}

std::string vn_locationRow(const vn_Location &location)
{
    std::string row = location.name;
    row.resize(NAME_LENGTH, ' ');
    return row + " " + vn_angleFormat(location.latitude, VN_LATITUDE) + " " +
           vn_angleFormat(location.longitude, VN_LONGITUDE);
}

static bool isBefore(const vn_Location &a, const vn_Location &b)
{
    return a.name < b.name;
}

static std::string pathIn(const char *directory)
{
    return std::string(directory ? directory : "") + "/Location.rsrc";
}

std::vector<vn_Location> vn_locationListRead()
{
    const std::string own = pathIn(VN_homedir);
    std::ifstream file(access(own.c_str(), R_OK) == 0 ? own : pathIn(VN_resdir));
    std::vector<vn_Location> list;
    for (std::string line; std::getline(file, line);) {
        // The name may contain a slash, the angles can't
        const size_t second = line.rfind('/'), first = second ? line.rfind('/', second - 1) : line.npos;
        vn_Location location;
        if (second != line.npos && first != line.npos &&
            vn_angleParse(line.c_str() + first + 1, VN_LATITUDE, &location.latitude) &&
            vn_angleParse(line.c_str() + second + 1, VN_LONGITUDE, &location.longitude)) {
            location.name = shortenedName(line.substr(0, first));
            list.push_back(location);
        }
    }
    std::stable_sort(list.begin(), list.end(), isBefore);
    return list;
}

int vn_locationListWrite(const std::vector<vn_Location> &list)
{
    // The former list stays until the new one is complete
    const std::string path = pathIn(VN_homedir), temporary = path + "." + std::to_string(getpid());
    std::ofstream file(temporary);
    for (const vn_Location &location : list) {
        std::string name = location.name;
        name.resize(NAME_LENGTH, ' ');
        file << name << '/' << vn_angleFormat(location.latitude, VN_LATITUDE) << '/'
             << vn_angleFormat(location.longitude, VN_LONGITUDE) << '\n';
    }
    // Closing flushes what is still buffered, so a full disk shows in the state of the stream
    // before the rename replaces the former list.
    file.close();
    if (file && rename(temporary.c_str(), path.c_str()) == 0)
        return 1;
    unlink(temporary.c_str());
    VN_statusDisplayMessage("The file Location.rsrc cannot be written.", VN_SEVERITY_ERROR);
    return 0;
}

void vn_locationListPut(std::vector<vn_Location> *list, const vn_Location &location)
{
    // Shortened before the search, because the list holds shortened names: a name of 30 characters
    // would otherwise miss its own entry.
    const vn_Location shortened = {shortenedName(location.name), location.latitude, location.longitude};
    const auto entry = std::lower_bound(list->begin(), list->end(), shortened, isBefore);
    if (entry != list->end() && entry->name == shortened.name)
        *entry = shortened;
    else
        list->insert(entry, shortened);
}
