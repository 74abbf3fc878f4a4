#include "core/database/dbdir/scene_uses.h"

#include <stdlib.h>
#include <string.h>

#include <filesystem>
#include <functional>
#include <string_view>
#include <unordered_map>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

static bool is(const char *keyword)
{
    return strcmp(VN_dbInToken, keyword) == 0;
}

// Reads one element per line, each ending in ";". False: the file ended.
static bool readEntries(FILE *file, long count, std::vector<std::string> *entries)
{
    while (count-- > 0) {
        if (!VN_fileTokenRead(file))
            return false;
        if (is("EndOfCHAPTER"))
            return true;
        entries->push_back(VN_latinFromUtf8(VN_dbInToken)); // other programs have written some names in UTF-8
        do {
            if (!VN_fileTokenRead(file))
                return false;
        } while (VN_dbInToken[0] != ';');
    }
    return VN_fileTokenReach(file, "EndOfCHAPTER", ';');
}

static bool readChapters(FILE *file, SceneUses *uses)
{
    std::vector<std::string> *entries = nullptr;
    while (VN_fileTokenRead(file)) {
        if (is("EndOfELEMENTS"))
            return true;
        if (is("CHAPTER")) {
            if (!VN_fileTokenRead(file))
                return false;
            entries = &uses->chapters[VN_dbInToken];
        } else if (is("NBELEM") && entries) {
            if (!VN_fileTokenRead(file) || !readEntries(file, strtol(VN_dbInToken, nullptr, 10), entries))
                return false;
        }
    }
    return is("EndOfELEMENTS"); // the last word that is needed
}

SceneUses readSceneUses(const std::string &path)
{
    SceneUses uses;
    FILE *file = vn_openToRead(path.c_str());
    if (!file)
        return uses;

    // A file without a list of elements uses no elements.
    uses.isWhole = !VN_fileTokenReach(file, "ELEMENTS", ';') || readChapters(file, &uses);
    fclose(file);

    return uses;
}

static std::string pathOf(const VN_DbInfo *db, const __VN_Elem *scene)
{
    const VN_DbListNode *node = scene->listNode;
    std::string path = std::string(db->path) + "/SCENES/" + node->subdir + node->fullName;
    if (!path.ends_with(".dsc"))
        path += ".dsc";
    return VN_diskPath(path);
}

SceneUses readSceneUses(const VN_DbInfo *db, const __VN_Elem *scene)
{
    return readSceneUses(pathOf(db, scene));
}

// Whether both names lead to the same file, perhaps by a link. Equal names in different folders are different scenes.
static bool isSameFile(const VN_DbInfo *db, const __VN_Elem *a, const __VN_Elem *b)
{
    const std::filesystem::path pathA = pathOf(db, a), pathB = pathOf(db, b);
    std::error_code missing;
    return pathA.filename() == pathB.filename() &&
           std::filesystem::equivalent(pathA.parent_path(), pathB.parent_path(), missing);
}

// Lists the scenes, and calls visit() for each with the elements that it uses.
static void forEachScene(VN_DbInfo *db, VN_ElemList *scenes, bool cutSuffix,
                         const std::function<void(__VN_Elem *, const SceneUses &)> &visit)
{
    VN_dbListScenes(db, scenes, cutSuffix);
    NamedByScenes known(db);
    for (int i = 0; i < scenes->nbElems; ++i)
        visit(scenes->elems[i], known.usesOf(pathOf(db, scenes->elems[i])));
}

// "car-wheel.3-0" has the key "car_wheel", and "wheel.3-0" has the key "wheel".
static std::string keyWithoutVersion(std::string_view name)
{
    size_t end = name.find_first_of(".-");
    if (end == name.npos || name[end] == '.')
        return std::string(name.substr(0, end));

    const std::string prefix(name.substr(0, end));
    name.remove_prefix(end + 1);
    end = name.find_first_of(".-");
    return prefix + "_" + std::string(name.substr(0, end));
}

int VN_dbfileCheckElement(VN_DbInfo *db, VN_ElemList *list, VN_ElemList *scenes, const char *elemName,
                          int exact, int)
{
    int count = 0;
    const std::string name = VN_latinFromUtf8(elemName), wanted = exact ? name : keyWithoutVersion(name);
    forEachScene(db, scenes, /*cutSuffix=*/false, [&](__VN_Elem *scene, const SceneUses &uses) {
        scene->hierLevel = 1;
        const auto chapter = uses.chapters.find(list->name);
        if (chapter == uses.chapters.end())
            return;
        for (const std::string &entry : chapter->second)
            if ((exact ? entry : keyWithoutVersion(entry)) == wanted) {
                scene->hierLevel = 0;
                VN_strSet(&scene->listNode->listedName, entry.c_str());
                ++count;
                return;
            }
    });
    VN_dbSetChapter(db, list->name);
    VN_dbfilepathBuild(db);

    return count;
}

// The marked elements of a chapter by name. Elements that scenes use lose their mark.
class MarkedElements
{
  public:
    explicit MarkedElements(const VN_ElemList &list)
    {
        for (__VN_Elem *elem : vn_liveElements(list))
            if (elem->selected && elem->workFlag && elem->listNode && elem->listNode->fullName)
                marked.emplace(VN_latinFromUtf8(elem->listNode->fullName), elem);
    }

    // Returns how many of these elements the scene uses. Elements that have lost their mark by another scene count,
    // too, since the user sees all scenes that use any.
    int clearUsed(const SceneUses &uses, const char *chapter)
    {
        const auto entries = uses.chapters.find(chapter);
        if (entries == uses.chapters.end())
            return 0;

        int count = 0;
        for (const std::string &entry : entries->second) {
            const auto [first, last] = marked.equal_range(entry);
            for (auto use = first; use != last; ++use, ++count)
                use->second->workFlag = 0;
        }
        return count;
    }

    void clearAll()
    {
        for (const auto &[name, elem] : marked)
            elem->workFlag = 0;
        marked.clear();
    }

  private:
    std::unordered_multimap<std::string, __VN_Elem *> marked;
};

void reportUnreadable(const std::string &scene)
{
    vn_printMessage(VN_SEVERITY_WARNING, "Scene %s cannot be read: all elements count as used.",
                    scene.c_str());
}

int VN_dbfileCheckElements(VN_DbInfo *db, VN_ElemList *list, VN_ElemList *scenes, int)
{
    int count = 0;
    MarkedElements marked(*list);
    forEachScene(db, scenes, /*cutSuffix=*/false, [&](__VN_Elem *scene, const SceneUses &uses) {
        const bool isUsed = marked.clearUsed(uses, list->name) > 0;
        scene->hierLevel = !isUsed;
        count += isUsed;
        if (!uses.isWhole) {
            reportUnreadable(scene->listNode->fullName);
            marked.clearAll();
        }
    });
    VN_dbSetChapter(db, list->name);
    VN_dbfilepathBuild(db);

    return count;
}

int VN_dbfileCheckDictElements(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *scenes, int)
{
    const int scenesChapter = VN_elemdictFindListByName(dict, "SCENES");
    std::vector<MarkedElements> marked;
    for (int i = 0; i < dict->nbChapters; ++i)
        marked.emplace_back(dict->chapters[i]);

    int count = 0;
    forEachScene(db, scenes, /*cutSuffix=*/true, [&](__VN_Elem *scene, const SceneUses &uses) {
        // The dictionary's own scene is the first one. Scenes that it includes count like all others.
        const __VN_Elem *ownScene = VN_elemdictGetElem(dict, scenesChapter, /*index=*/0);
        if (ownScene && ownScene->deleteState == VN_ELEM_LIVE && ownScene->listNode &&
            isSameFile(db, ownScene, scene))
            return;
        for (int i = 0; i < dict->nbChapters; ++i)
            if (i != scenesChapter)
                count += marked[i].clearUsed(uses, dict->chapters[i].name) > 0;
        if (uses.isWhole)
            return;
        reportUnreadable(scene->listNode->fullName);
        for (int i = 0; i < dict->nbChapters; ++i)
            if (i != scenesChapter)
                marked[i].clearAll();
    });
    VN_dbSetChapter(db, "SCENES");
    VN_dbfilepathBuild(db);

    return count;
}
