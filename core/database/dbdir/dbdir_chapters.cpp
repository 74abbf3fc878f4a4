#include <dirent.h>
#include <errno.h>
#include <limits.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/new_folder.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

static constexpr int defaultVersions = 4;

static std::string chapterFile(const VN_DbInfo *db, const char *chapter)
{
    return std::string(db->path) + "/" + chapter + "/Chapter.rsrc";
}

static bool nextToken(FILE *file)
{
    return VN_fileTokenRead(file) || VN_dbInToken[0];
}

// Reads the number of versions in the current word. Ignores words that are no number.
static void readVersionCount(VN_DbChap *chapter)
{
    char *end;
    const long number = strtol(VN_dbInToken, &end, 10);
    if (end != VN_dbInToken)
        chapter->nbVersions = (int32_t)std::clamp(number, 1L, (long)INT_MAX);
}

static void readChapterFile(FILE *file, VN_DbChap *chapter)
{
    while (nextToken(file)) {
        if (strcmp(VN_dbInToken, "SUFFIX") == 0 && nextToken(file)) {
            // Setups of the ray tracer always keep their suffix. A suffix with a "/" is ignored, since it would lead
            // out of the chapter.
            if (strcmp(chapter->name, "SETUP_VANT") == 0)
                VN_strSet(&chapter->suffix, "sts");
            else if (!strchr(VN_dbInToken, '/'))
                VN_strSet(&chapter->suffix, VN_dbInToken);
        } else if (strcmp(VN_dbInToken, "BROWSER") == 0 && nextToken(file)) {
            VN_strSet(&chapter->browser, VN_dbInToken);
        } else if (strcmp(VN_dbInToken, "VERSIONS") == 0 && nextToken(file)) {
            readVersionCount(chapter);
        }
    }
}

// quiet: doesn't read the file, and takes the values of the dictionary's chapter with the same name.
static bool readChapterInfo(VN_ElemDict *dict, const VN_DbInfo *db, VN_DbChap *chapter, bool quiet)
{
    const std::string path = chapterFile(db, chapter->name);
    FILE *file = quiet ? nullptr : vn_openToRead(path.c_str());
    if (file) {
        readChapterFile(file, chapter);
        fclose(file);
        return true;
    }

    if (!quiet)
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: ReadChapterInfo - cannot open %s", path.c_str());
    const int list = dict ? VN_elemdictFindListByName(dict, chapter->name) : -1;
    if (list >= 0)
        VN_strSet(&chapter->suffix, dict->chapters[list].suffix);

    return quiet && VN_dbCheckFileExistence(path.c_str());
}

static VN_DbChap *addChapter(VN_DbInfo *db, const char *name)
{
    VN_DbChap *chaps = (VN_DbChap *)VN_realloc(db->chaps, (db->nbChaps + size_t(1)) * sizeof *chaps);
    if (!chaps)
        return nullptr;

    db->chaps = chaps;
    chaps[db->nbChaps] = {strdup(name), nullptr, nullptr, defaultVersions};
    return &chaps[db->nbChaps++];
}

static void sortChapters(VN_DbInfo *db)
{
    const auto comesBefore = [](const VN_DbChap &a, const VN_DbChap &b) {
        return strcmp(a.name, b.name) < 0;
    };
    std::stable_sort(db->chaps, db->chaps + db->nbChaps, comesBefore);
}

static bool isDirectory(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

int VN_dbDatabaseListChapters(VN_ElemDict *dict, VN_DbInfo *db, int quiet)
{
    DIR *directory = db && db->path ? opendir(db->path) : nullptr;
    if (!directory)
        return 0;

    int described = 0;
    while (const dirent *entry = readdir(directory)) {
        if (entry->d_name[0] == '.' || !isDirectory(std::string(db->path) + "/" + entry->d_name))
            continue;
        VN_DbChap *chapter = addChapter(db, entry->d_name);
        if (chapter && readChapterInfo(dict, db, chapter, quiet))
            ++described;
    }
    closedir(directory);
    sortChapters(db);

    return described;
}

void VN_dbSetChapter(VN_DbInfo *db, const char *chapter)
{
    VN_strSet(&db->curChap, chapter);
}

void VN_dbfilepathBuild(VN_DbInfo *db)
{
    const std::string chapter = db->curChap ? db->curChap + std::string("/") : "";
    VN_strSet(&db->curChapPath, ((db->path ? db->path : "") + std::string("/") + chapter).c_str());
}

int VN_dbInfoGetChapterIndex(VN_DbInfo *db, const char *chapter)
{
    for (int i = 0; chapter && i < db->nbChaps; ++i)
        if (strcmp(db->chaps[i].name, chapter) == 0)
            return i;
    return -1;
}

const char *VN_dbInfoGetSuffix(VN_DbInfo *db, const char *chapter)
{
    const int index = VN_dbInfoGetChapterIndex(db, chapter);
    return index < 0 ? nullptr : db->chaps[index].suffix;
}

int VN_dbInfoGetNbVersions(VN_DbInfo *db, const char *chapter, int reread)
{
    const int index = VN_dbInfoGetChapterIndex(db, chapter);
    if (index < 0)
        return defaultVersions;

    FILE *file = reread ? vn_openToRead(chapterFile(db, chapter).c_str()) : nullptr;
    if (file) {
        if (VN_fileTokenReach(file, "VERSIONS", ';') && nextToken(file))
            readVersionCount(&db->chaps[index]);
        fclose(file);
    }
    return db->chaps[index].nbVersions;
}

static bool writeChapterFile(const VN_DbInfo *db, const char *chapter, const char *suffix, int versions)
{
    NewFile target(chapterFile(db, chapter).c_str());
    if (!target.file())
        return false;

    if (suffix && suffix[0])
        fprintf(target.file(), "SUFFIX %s \n", suffix);
    fprintf(target.file(), "VERSIONS %d ", versions);

    return target.keep();
}

int VN_dbChapterSetNbVersions(VN_DbInfo *db, const char *chapter, int count)
{
    const int index = VN_dbInfoGetChapterIndex(db, chapter);
    if (index < 0)
        return 0;

    db->chaps[index].nbVersions = count;
    return writeChapterFile(db, chapter, db->chaps[index].suffix, count);
}

int VN_dbDatabaseCreateAChapter(VN_ElemDict *dict, VN_DbInfo *db, int chapter, int noRecord)
{
    if (!dict || !db || !db->path || chapter < 0 || chapter >= dict->nbChapters)
        return 0;
    const VN_ElemList &list = dict->chapters[chapter];
    if (list.kind != VN_STORED_IN_DATABASE)
        return 1;

    // Another process may create the same chapter now. If the database's own folder is missing, it isn't created, since
    // its disk may only be unmounted.
    const char *suffix = VN_edGetSuffixFromChapter(chapter);
    const std::string directory = std::string(db->path) + "/" + list.name;
    const bool isThere = isDirectory(directory) || vn_makeFolder(directory) || errno == EEXIST;
    const bool isDescribed = isThere && (access(chapterFile(db, list.name).c_str(), F_OK) == 0 ||
                                         writeChapterFile(db, list.name, suffix, defaultVersions));

    if (!noRecord && VN_dbInfoGetChapterIndex(db, list.name) < 0) {
        if (VN_DbChap *added = addChapter(db, list.name))
            VN_strSet(&added->suffix, suffix);
        sortChapters(db);
    }
    return isDescribed;
}

int vn_dbCreateChapters(VN_ElemDict *dict, VN_DbInfo *db, int noRecord)
{
    for (int i = 0; i < dict->nbChapters; ++i)
        if (!VN_dbDatabaseCreateAChapter(dict, db, i, noRecord))
            return 0;
    return 1;
}

// A database has at least two chapters, since a single directory with such a name may exist anywhere.
static bool holdsChapters(const std::string &path, const VN_ElemDict *dict)
{
    int count = 0;
    for (int i = 0; i < dict->nbChapters && count < 2; ++i)
        count += VN_dbCheckFileExistence((path + "/" + dict->chapters[i].name).c_str());
    return count == 2;
}

int VN_dbCheckDatabaseExistence(char *path, VN_ElemDict *dict)
{
    if (holdsChapters(path, dict))
        return 1;

    char *slash = strrchr(path, '/');
    if (!slash || VN_elemdictFindListByName(dict, slash + 1) < 0)
        return 0;
    *slash = 0;
    if (VN_dbCheckDatabaseExistence(path, dict))
        return 1;
    *slash = '/';

    return 0;
}
