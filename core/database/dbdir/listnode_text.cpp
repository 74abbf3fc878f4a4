// Converts binary element files to text for the database manager, by external programs.

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>

#include "core/database/chapters.h"
#include "core/database/listnode.h"
#include "core/system/process.h"

constexpr size_t pathSize = 1024;

// Creates an empty file that no other process can have created. Its name ends in `suffix`.
static std::string reserveFile(const char *suffix)
{
    std::string name = std::string(VN_temporaryDirectory()) + "VN_tmp.XXXXXX" + suffix;
    const int file = mkstemps(name.data(), int(strlen(suffix)));
    if (file < 0)
        return "";
    close(file);

    return name;
}

int VN_dbMFileBinary2Ascii(int chapter, char *path, char *converted, char *temporary, const char **converter)
{
    const bool isModel = chapter == chapters::models;
    if (!isModel && VN_dbIsChapterWithAsciiFile(chapter, /*onRequest=*/0))
        return 0;

    const std::string suffix = isModel ? ".hrc" : "", result = reserveFile(suffix.c_str());
    if (result.empty() || result.size() >= pathSize)
        return 0;
    std::string source = path;
    if (isModel && source.ends_with(suffix))
        source.resize(source.size() - suffix.size());
    const std::string target = result.substr(0, result.size() - suffix.size());

    const char *const program = isModel ? "hrcConvert" : "bin2ascii";
    const char *const arguments[] = {source.c_str(), target.c_str(), isModel ? "-a" : "-k", nullptr};
    VN_dbSystemCommand(program, arguments, /*background=*/0);

    // If the program is missing or has failed, the file is empty.
    struct stat about;
    if (stat(result.c_str(), &about) == 0 && about.st_size == 0)
        unlink(result.c_str());

    strcpy(path, result.c_str());
    strcpy(converted, result.c_str());
    if (temporary)
        strcpy(temporary, target.c_str());
    if (converter)
        *converter = program;

    return 1;
}
