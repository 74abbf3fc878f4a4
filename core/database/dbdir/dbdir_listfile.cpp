#include <ctype.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <utility>

#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

namespace
{

constexpr char listName[] = "/DatabaseDir.rsrc";

struct ListReader {
    VN_DbDir *dir;
    const char *fileName;
    FILE *file;
    int system;
    std::string pendingName;   // a name whose path wasn't read yet
    VN_DbInfo *last = nullptr; // the entry to which MASTER, ACCESS and SHADERLIB refer

    bool next() { return VN_fileTokenRead(file) || VN_dbInToken[0]; }
    bool is(const char *keyword) const { return strcmp(VN_dbInToken, keyword) == 0; }
};

// The shader library has the name of the first database whose path is in the environment variable.
void recogniseShaderLibrary(VN_DbInfo *db)
{
    if (!VN_cusShaderDbRoot || VN_cusShaderDbRoot_name || strcmp(db->path, VN_cusShaderDbRoot) != 0)
        return;

    VN_strSet(&VN_cusShaderDbRoot_name, db->name);
    db->type = VN_DB_SHADER_LIBRARY;
}

void readName(ListReader &reader)
{
    if (!reader.pendingName.empty()) {
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: No path found for database: [%s]\n       in file [%s].",
                        reader.pendingName.c_str(), reader.fileName);
    }
    reader.pendingName = reader.next() ? VN_dbInToken : "";
}

void readPath(ListReader &reader)
{
    char path[1024] = "";
    const std::string name = std::exchange(reader.pendingName, "");
    if (!reader.next())
        return;
    VN_dbPathExpandShortCuts(VN_dbInToken, path);

    int index;
    if (name.empty() || VN_dbDirDbExistInList(reader.dir, name.c_str(), path, &index))
        return;

    VN_DbInfo *db = VN_dbDirAddDatabase(reader.dir, strdup(name.c_str()), strdup(path));
    if (!db)
        return;
    reader.last = db;
    db->system = reader.system;
    db->inUsersList = !reader.system;
    recogniseShaderLibrary(db);

    db->valid = VN_dbDatabaseListChapters(vn_currentDict(), db, /*quiet=*/1) > 0;
    if (!db->valid)
        vn_printMessage(VN_SEVERITY_ERROR,
                        "ERROR: Database %s non-existent or invalid: no folder in %s has a Chapter.rsrc",
                        db->name, db->path);
}

void readList(ListReader &reader, bool readAll)
{
    while (reader.next()) {
        if (reader.is("DATABASE")) {
            readName(reader);
        } else if (reader.is("PATH")) {
            const VN_DbInfo *former = reader.last;
            readPath(reader);
            if (!readAll && reader.last != former && reader.last->valid)
                return;
        } else if (reader.is("MASTER")) {
            if (reader.next() && reader.last)
                reader.last->system = (int32_t)strtol(VN_dbInToken, nullptr, 10);
        } else if (reader.is("ACCESS")) {
            if (reader.next() && reader.last)
                vn_printMessage(VN_SEVERITY_STATUS, "Database [%s] access is -> [%s]", reader.last->name,
                                VN_dbInToken);
        } else if (reader.is("SHADERLIB")) {
            if (reader.last)
                reader.last->type = VN_DB_SHADER_LIBRARY;
        } else if (!reader.is("TYPE")) { // the type is in the word after TYPE
            if (VN_dbInToken[0] != '#')
                vn_printMessage(VN_SEVERITY_ERROR, "ERROR: Invalid token : [%s] in file [%s].", VN_dbInToken,
                                reader.fileName);
            if (!VN_fileTokenReach(reader.file, "DATABASE", ';'))
                return;
            readName(reader);
        }
    }
}

// Whether the text can be written as one word.
bool isToken(const char *text)
{
    const auto endsWord = [](unsigned char character) { return isspace(character) || character == ';'; };
    return text && text[0] && std::none_of(text, text + strlen(text), endsWord);
}

std::string entryText(const VN_DbInfo &db)
{
    std::string text = std::string("DATABASE ") + db.name + " \nPATH " + db.path + " \n";
    if (db.type == VN_DB_SHADER_LIBRARY)
        text += "TYPE SHADERLIB \n";
    if (db.system)
        text += "MASTER " + std::to_string(db.system) + " \n";
    return text;
}

// The path of the user's list; also written to VN_dBWorkFnameExt for messages.
std::string listPath(const char *directory, const char *file)
{
    const char *chosen = getenv("VN_DBDIR");
    const std::string path = file ? file
                                  : (chosen      ? chosen
                                     : directory ? directory
                                                 : ".") +
                                        std::string(listName);
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", path.c_str());
    return path;
}

// A file that exists but can't be read must not be replaced.
bool isUnreadable(const std::string &path)
{
    return access(path.c_str(), F_OK) == 0 && access(path.c_str(), R_OK) != 0;
}

// The present text of the file, to which entries can be added.
std::string readListFile(const char *path)
{
    std::string text;
    vn_readFile(path, &text);
    if (!text.empty() && !isspace((unsigned char)text.back()))
        text += '\n';
    return text;
}

bool writeText(const std::string &path, const std::string &text)
{
    NewFile target(path.c_str());
    return target.file() && fwrite(text.data(), 1, text.size(), target.file()) == text.size() &&
           target.keep();
}

// The next word from `position` on, which moves to the end of the word. "": no more words
std::string nextWord(const std::string &text, size_t &position)
{
    const size_t begin = std::min(text.find_first_not_of(" \t\r\n", position), text.size());
    position = std::min(text.find_first_of(" \t\r\n;", begin + 1), text.size());
    return text.substr(begin, position - begin);
}

bool isPath(const std::string &word, const char *path)
{
    char expanded[1024] = "";
    VN_dbPathExpandShortCuts(word.c_str(), expanded);
    return strcmp(expanded, path) == 0;
}

// Removes all entries with this path and name from the text, and returns the first one; name null: any name.
std::string removeEntries(std::string &text, const char *name, const char *path)
{
    std::string firstEntry;
    for (size_t position = 0; position < text.size();) {
        if (nextWord(text, position) != "DATABASE")
            continue;
        const size_t begin = position - strlen("DATABASE");
        const std::string entryName = nextWord(text, position);
        bool isSamePath = false;

        for (size_t next = position;; position = next) {
            const std::string word = nextWord(text, next);
            if (word == "PATH")
                isSamePath = isPath(nextWord(text, next), path);
            else if (word == "MASTER" || word == "ACCESS")
                nextWord(text, next);
            else if (word != "TYPE" && word != "SHADERLIB")
                break;
        }
        if (!isSamePath || (name && entryName != name))
            continue;

        size_t end = std::min(text.find_first_not_of(" \t\r", position), text.size());
        end += end < text.size() && text[end] == '\n';
        if (firstEntry.empty())
            firstEntry = text.substr(begin, end - begin);
        text.erase(begin, end - begin);
        position = begin;
    }
    return firstEntry;
}

} // namespace

int VN_dbDatabaseDirRead(VN_DbDir *dir, const char *fileName, int system, int readAll)
{
    if (!readAll && dir->count > 0)
        return 0;
    FILE *file = vn_openToRead(fileName);
    if (!file)
        return 0;

    if (!VN_cusShaderDbRoot)
        VN_strSet(&VN_cusShaderDbRoot, getenv("VN_CUSTOM_SHADER"));

    ListReader reader{dir, fileName, file, system, {}};
    readList(reader, readAll);
    fclose(file);

    return 1;
}

void VN_databaseDirectoryLoad(VN_DbDir *dir, const char *resourceDir, int readAll)
{
    const char *chosen = getenv("VN_DBDIR");
    bool isFound = false;
    if (chosen) {
        const std::string file = std::string(chosen) + listName;
        isFound = VN_dbDatabaseDirRead(dir, file.c_str(), /*system=*/0, readAll);
        if (!isFound) {
            vn_printMessage(VN_SEVERITY_ERROR,
                            "ERROR: Couldn't read the DatabaseDir.rsrc file from the path\n"
                            "         specified by VN_DBDIR: [%s]",
                            file.c_str());
        }
    }
    if (!isFound && !VN_dbDatabaseDirRead(dir, ((VN_cwd ? VN_cwd : ".") + std::string(listName)).c_str(),
                                          /*system=*/0, readAll)) {
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: Couldn't read the DatabaseDir.rsrc file from the\n"
                                           "       current directory (check VN_DBDIR env. variable)");
    }

    if (resourceDir)
        VN_dbDatabaseDirRead(dir, (std::string(resourceDir) + "/DatabaseSys.rsrc").c_str(), /*system=*/1,
                             readAll);
}

bool vn_dbCanBeListed(const char *name, const char *path)
{
    return isToken(name) && isToken(path);
}

bool vn_dbIsInUsersList(const char *directory, const char *path)
{
    std::string text = readListFile(listPath(directory, nullptr).c_str());
    return !removeEntries(text, nullptr, path).empty();
}

int VN_dbDatabaseDirWrite(VN_DbDir *dir, const char *directory, const char *file, int append)
{
    const std::string path = listPath(directory, file);
    if (append && isUnreadable(path))
        return VN_DBM_LIST_NOT_UPDATED;

    bool isWhole = true;
    std::string text = append ? readListFile(path.c_str()) : "";
    for (int i = append && dir->count > 0 ? dir->count - 1 : 0; i < dir->count; ++i) {
        const VN_DbInfo &db = *dir->dbs[i];
        if (db.system && !db.inUsersList)
            continue;
        if (vn_dbCanBeListed(db.name, db.path)) {
            text += entryText(db);
        } else {
            vn_printMessage(VN_SEVERITY_ERROR, "ERROR: Name or path of database [%s] holds a blank or \";\"",
                            db.name);
            isWhole = false;
        }
    }

    if (!writeText(path, text) || !isWhole)
        return VN_DBM_LIST_NOT_UPDATED;
    dir->modified = 0;

    return VN_DBM_LIST_SAVED;
}

int VN_dbDatabaseDirRemoveEntry(const char *directory, const char *name, const char *dbPath)
{
    const std::string path = listPath(directory, nullptr);
    if (isUnreadable(path))
        return VN_DBM_LIST_NOT_UPDATED;

    std::string text = readListFile(path.c_str());
    if (removeEntries(text, name, dbPath).empty())
        return VN_DBM_LIST_SAVED;
    return writeText(path, text) ? VN_DBM_LIST_SAVED : VN_DBM_LIST_NOT_UPDATED;
}

int VN_dbDatabaseDirPutFirst(const char *directory, const VN_DbInfo *db)
{
    const std::string path = listPath(directory, nullptr);
    if (isUnreadable(path) || !vn_dbCanBeListed(db->name, db->path))
        return VN_DBM_LIST_NOT_UPDATED;

    std::string text = readListFile(path.c_str()), entry = removeEntries(text, db->name, db->path);
    if (entry.empty())
        entry = entryText(*db);
    return writeText(path, entry + text) ? VN_DBM_LIST_SAVED : VN_DBM_LIST_NOT_UPDATED;
}
