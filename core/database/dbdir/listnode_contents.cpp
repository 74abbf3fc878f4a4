#include <stdlib.h>
#include <string.h>

#include <sstream>
#include <string>
#include <vector>

#include "core/database/listnode.h"
#include "core/system/alloc.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/textlist.h"

int VN_dbfileSeekEditString(const char *path, const char *text, const char *replacement, int whole)
{
    std::string bytes;
    if (!vn_readFile(path, &bytes))
        return 0;

    // Stored texts end with a zero byte.
    const size_t length = strlen(text);
    const size_t offset = whole ? bytes.find(text, 0, length + 1) : bytes.find(text);
    if (offset == bytes.npos)
        return 0;
    if (!replacement)
        return 1;

    bytes.replace(offset, length, replacement);
    NewFile target(path);
    if (!target.file())
        return 0;
    fwrite(bytes.data(), 1, bytes.size(), target.file());

    return target.keep();
}

const char *VN_dbfileSeekPath(const char *path)
{
    static std::string foundPath;
    std::string bytes;
    if (!vn_readFile(path, &bytes))
        return nullptr;

    const size_t slash = bytes.find('/');
    if (slash == bytes.npos)
        return nullptr;
    foundPath = bytes.substr(slash, bytes.find('\0', slash) - slash);
    if (foundPath.size() > 1023)
        foundPath.resize(1023);

    return foundPath.c_str();
}

int VN_dbfileGetContents(const char *path, int stopAtEnd, VN_Textlist **lines)
{
    std::string text;
    if (!vn_readFile(path, &text))
        return 0;
    std::istringstream file(text);

    // Lines of the list have 80 characters; longer ones are continued in the next line.
    constexpr size_t WIDTH = 80;
    std::vector<std::string> texts;
    for (std::string line; std::getline(file, line);) {
        for (size_t start = 0; start == 0 || start < line.size(); start += WIDTH) {
            texts.push_back(line.substr(start, WIDTH));
            texts.back().resize(WIDTH, ' ');
        }
        if (stopAtEnd && line.starts_with("EndOfELEMENTS"))
            break;
    }

    VN_Textlist *list = (VN_Textlist *)VN_calloc(1, sizeof *list);
    list->entries = (__VN_Textnode *)VN_calloc(texts.size() + 1, sizeof *list->entries);
    for (const std::string &line : texts)
        list->entries[list->count++].text = strdup(line.c_str());
    *lines = list;

    return 1;
}
