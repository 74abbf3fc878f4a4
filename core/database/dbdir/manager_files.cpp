// The database manager deletes, moves and copies the files of elements

#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/editors/db_dialog.h"
#include "core/editors/dbicon.h"
#include "core/system/text.h"
#include "core/ui/dialog.h"

static bool isPictures(const VN_ElemList *list, int chapter)
{
    return list->kind != VN_STORED_OUTSIDE &&
           (chapter == VN_cid.id[VN_CHAP_PICTURES] || chapter == VN_cid.id[VN_CHAP_RENDER_PICTURES]);
}

static bool mayWrite(VN_DbInfo *db, const VN_ElemList *list)
{
    return list->kind == VN_STORED_OUTSIDE ? access(list->outsideDir, W_OK) == 0
                                           : VN_dbDatabaseCheckAccess(db, W_OK);
}

// --- deleting

int VN_dbMFilesDelete(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, int chapter, VN_Textlist *picked,
                      int sceneOnly)
{
    const bool outside = list->kind == VN_STORED_OUTSIDE, pictures = isPictures(list, chapter);
    const bool sequences = pictures && dict->listPictures.listGroupSequences;
    if (!mayWrite(db, list))
        return outside ? 12 : 11;
    if (!outside && chapter == VN_cid.id[VN_CHAP_SCENES])
        return VN_dbMSceneFilesMoveDel(db, nullptr, dict, nullptr, list, nullptr, picked, 0, 1, 0, sceneOnly,
                                       0, 0, 0, 0, nullptr);

    PickedFiles files(picked, list);
    const PickedFiles::Count count = files.count();
    if (count.all == 0)
        return 2;
    if (count.locked == count.all)
        return 13;
    files.dropLocked();

    if (!pictures && !outside && files.dropUsed(db, dict, "Delete") == 0)
        return 15;
    if (!vn_dbMConfirmed(pictures ? 20 : outside ? 26 : 21))
        return 15;

    int result = pictures ? 17 : outside ? 27 : 19;
    files.each([&](const __VN_Textnode *, __VN_Elem *elem) {
        const int allFrames = sequences && VN_strCheckAndStripDigitOnly(elem->listNode->fullName);
        const int deleted = VN_dbfileDelete(db, list, elem, 1, allFrames);
        if (deleted <= 0)
            result = deleted < 0 ? 13 : 16;
    });
    return result;
}

// --- moving and copying

namespace
{

// One end of a transfer
struct Place {
    VN_DbInfo *db;
    VN_ElemDict *dict;
    VN_ElemList *list;
    int chapter;
    std::string directory; // ends in "/"

    bool isOutside() const { return list->kind == VN_STORED_OUTSIDE; }

    void enter()
    {
        if (isOutside()) {
            directory = std::string(list->outsideDir) + "/";
            return;
        }
        VN_dbSetChapter(db, list->name);
        VN_dbfilepathBuild(db);
        directory = db->curChapPath;
    }
};

struct Transfer {
    Place from, to;
    bool copy, remote, ask, keepNames, rename;
    const char *newName;
    std::string suffix; // with its dot
    int questions = 1;
};

// The element under the name that it gets at its destination
class RenamedFile
{
  public:
    explicit RenamedFile(const __VN_Elem *source)
    {
        VN_elemdictInitElem(&elem);
        elem.listNode = VN_dbListNodeAllocate();
        VN_dbListNodeCopyInfo(source->listNode, elem.listNode);
        elem.substitution = source->substitution;
    }
    ~RenamedFile() { VN_dbListNodeFree(elem.listNode); }
    RenamedFile(const RenamedFile &) = delete;

    __VN_Elem elem;
};

} // namespace

static void setFullName(VN_DbListNode *node, bool withVersion)
{
    if (withVersion) {
        node->fullName = VN_dbFormatFullName(node);
        return;
    }
    char name[1024];
    VN_dbFormatPrefixName(name, node->prefix, node->name);
    VN_strSet(&node->fullName, name);
}

// 0, or the code of what the user has refused
static int chooseName(Transfer &transfer, RenamedFile &file, bool picture, bool sequence)
{
    VN_DbListNode *node = file.elem.listNode;
    const bool versions = !picture && !transfer.to.isOutside();

    if (transfer.rename && sequence) {
        if (!vn_dbMConfirmed(49))
            return 39;
    } else if (transfer.rename) {
        if (!vn_dialogGetName("Rename Element", &node->prefix, &node->name))
            return 38;
        setFullName(node, versions);
    } else if (transfer.newName) {
        char prefix[1024], name[1024], vers[1024], prec[1024], suffix[1024];
        dbfilenameExpand(transfer.newName, prefix, name, vers, prec, suffix);
        VN_strSet(&node->prefix, prefix);
        VN_strSet(&node->name, name);
        VN_strSet(&node->vers, vers);
        VN_strSet(&node->prec, prec);
        setFullName(node, versions);
    } else if (!picture) {
        setFullName(node, versions);
    }

    if (!versions || transfer.keepNames || transfer.remote)
        return 0;
    return VN_dbFindSaveName(transfer.to.dict, transfer.to.list, transfer.from.chapter, &file.elem,
                             transfer.to.db, &transfer.questions, 0, nullptr, nullptr) == VN_SAVE_CANCEL
               ? 38
               : 0;
}

// 0 done, -1 failed, else a code at which the whole transfer ends
static int transferFile(Transfer &transfer, const __VN_Elem *elem)
{
    const VN_DbListNode *node = elem->listNode;
    const bool picture = isPictures(transfer.from.list, transfer.from.chapter) ||
                         (transfer.from.isOutside() && vn_dbNameIsPicture(node->fullName));
    const bool sequence = picture && !transfer.from.isOutside() &&
                          transfer.from.dict->listPictures.listGroupSequences &&
                          VN_strGetSeqNum(node->fullName) >= 0;

    std::string name = node->fullName;
    if (sequence)
        name = name.substr(0, name.rfind('.')) + "*";
    const std::string subdir = transfer.from.isOutside() ? "" : node->subdir;
    const std::string source =
        transfer.from.directory + subdir + name + (transfer.from.isOutside() ? "" : transfer.suffix);
    if (!transfer.copy && !sequence && access(source.c_str(), W_OK) != 0)
        return 36;

    RenamedFile file(elem);
    const char *extension = transfer.from.isOutside() ? strrchr(node->fullName, '.') : nullptr;
    if (picture)
        VN_strSet(&file.elem.listNode->fullName,
                  name.substr(0, name.size() - (extension ? strlen(extension) : 0)).c_str());
    if (const int refused = chooseName(transfer, file, picture, sequence))
        return refused;

    const std::string suffix =
        transfer.from.isOutside() && transfer.to.isOutside() ? (extension ? extension : "") : transfer.suffix;
    const std::string target =
        sequence ? transfer.to.directory : transfer.to.directory + file.elem.listNode->fullName + suffix;
    if (transfer.ask && !sequence && VN_dbCheckFileExistence(target.c_str())) {
        snprintf(vn_dbMLine, sizeof vn_dbMLine, "%s", target.c_str());
        if (!vn_dbMConfirmed(48))
            return 39;
    }
    if (!VN_dbFileMove(source.c_str(), target.c_str(), transfer.copy, transfer.remote, !sequence))
        return -1;
    VN_dbFileMoveIcon(source.c_str(), target.c_str(), transfer.copy, transfer.remote);

    return 0;
}

int VN_dbMFilesMove(VN_DbInfo *src, VN_DbInfo *dst, VN_ElemDict *sd, VN_ElemDict *dd, VN_ElemList *sl,
                    VN_ElemList *dl, int sc, int dc, VN_Textlist *picked, int copy, int remote, int ask,
                    int keep, int rename, const char *name)
{
    if (src->type != dst->type)
        return 5;

    PickedFiles files(picked, sl);
    const PickedFiles::Count count = files.count();
    if (count.all == 0)
        return 2;
    if (!copy && count.locked == count.all)
        return 34;
    if (!remote && !mayWrite(dst, dl))
        return 35;

    Transfer transfer = {{src, sd, sl, sc, {}},
                         {dst, dd, dl, dc, {}},
                         copy != 0,
                         remote != 0,
                         ask != 0,
                         keep != 0,
                         rename != 0,
                         name,
                         {}};
    if (!copy && !transfer.from.isOutside() && !isPictures(sl, sc)) {
        if (files.dropUsed(src, sd, "Move") == 0) {
            if (!VN_dbtStandalone)
                vn_dbMRequest(31, 0, 0, nullptr);
            return 31;
        }
        if (!vn_dbMConfirmed(32))
            return 38;
    }
    transfer.from.enter();
    transfer.to.enter();
    if (!transfer.to.isOutside()) {
        VN_dbInfoGetNbVersions(dst, dl->name, 1);
        if (!remote && !VN_dbChapterCheckAccess(dst, W_OK))
            return 37;
    }
    const bool comesIn = transfer.from.isOutside() && !transfer.to.isOutside();
    transfer.suffix = "." + vn_dbFileSuffix(comesIn ? dst : src, comesIn ? dc : sc);

    int done = 0, failed = 0, refused = 0;
    const int wanted = files.count().all;
    if (wanted > 5)
        VN_dialogInProgressOpen("Transfering files... Please wait");
    files.each([&](const __VN_Textnode *, const __VN_Elem *elem) {
        if (refused)
            return;
        const int result = transferFile(transfer, elem);
        done += result == 0;
        failed += result < 0;
        refused = std::max(result, 0);
        if (wanted > 5)
            VN_dialogInProgressSet(elem->listNode->fullName, float(done) * 100 / float(wanted));
    });
    if (wanted > 5)
        VN_dialogInProgressClose();
    if (refused)
        return refused;

    if (failed > 0 && !VN_dbtStandalone)
        vn_dbMRequest(40, failed, 0, nullptr);
    if (done == 0)
        return 40;
    snprintf(vn_dbMText, sizeof vn_dbMText, "%d %s file(s) %s", done, sl->name, copy ? "copied" : "moved");

    return 41;
}
