// The database manager moves single files without asking a user.

#include "core/database/chapters.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/textlist.h"
#include "tests/sceneapi/databases.h"

namespace
{

class MovedFiles : public Databases
{
  protected:
    // Moves or copies a file of MODELS from shots to props.
    int move(const char *file, bool copy, const char *newName = nullptr)
    {
        const TemporaryValue askNothing(VN_dbtStandalone, 1);
        VN_ChapIds ids;
        VN_ElemDict from, to;
        for (VN_ElemDict *dict : {&from, &to}) {
            VN_elemdictInit(dict);
            VN_elemdictLoadChapters(dict, &ids, /*isScene=*/0);
        }
        // Database numbers start at 1, but the table starts at 0.
        VN_DbInfo *src = VN_dbdir.dbs[shots - 1], *dst = VN_dbdir.dbs[props - 1];
        VN_dbSetChapter(src, "MODELS");
        VN_dbfilepathBuild(src);
        // Looks the file up by name and enters it in the source dictionary. The target dictionary
        // has only its chapters.
        EXPECT_EQ(1, VN_dbMBuildElemDictFromName(file, src, &from, &from.chapters[chapters::models],
                                                 chapters::models, /*trySuffix=*/1));
        VN_Textlist *picked = VN_dbMBuildTextlistFromName(file);
        const int result =
            VN_dbMFilesMove(src, dst, &from, &to, &from.chapters[chapters::models],
                            &to.chapters[chapters::models], chapters::models, chapters::models, picked, copy,
                            /*remote=*/0, /*ask=*/0, /*keep=*/0, /*rename=*/0, newName);
        // The list and both dictionaries belong to this method, so they are freed here, after the
        // result was stored.
        VN_textListDispose(&picked);
        VN_elemdictDispose(&from, /*keepSelectedNodes=*/0);
        VN_elemdictDispose(&to, /*keepSelectedNodes=*/0);
        return result;
    }

    // Numbers from makeDatabase(). A test must set both before it calls move(), which uses them as
    // indices.
    int shots, props;
};

TEST_F(MovedFiles, TakeTheNextVersionAndLeaveWhenMoved)
{
    shots = makeDatabase("shots");
    props = makeDatabase("props");
    // The target already has version 5 of the same name, so the copy of version 3 must arrive as 6
    // and leave version 5 as it was.
    write("shots/MODELS/car.3-0.hrc", "car");
    write("props/MODELS/car.5-0.hrc", "older");

    EXPECT_EQ(VN_DBM_FILES_TRANSFERRED, move("car.3-0", /*copy=*/true));
    EXPECT_EQ("car", read("props/MODELS/car.6-0.hrc"));
    EXPECT_EQ("older", read("props/MODELS/car.5-0.hrc"));
    EXPECT_EQ("car", read("shots/MODELS/car.3-0.hrc"));

    // A given name is taken with its own version, and the source must be gone since this is no
    // copy.
    EXPECT_EQ(VN_DBM_FILES_TRANSFERRED, move("car.3-0", /*copy=*/false, "lib-truck.1-0"));
    EXPECT_EQ("car", read("props/MODELS/lib-truck.1-0.hrc"));
    EXPECT_FALSE(exists("shots/MODELS/car.3-0.hrc"));

    write("shots/MODELS/car.3-0.hrc", "car");
    // A file that may only be read can't be moved. It must be refused and stay where it is.
    std::filesystem::permissions(path("shots/MODELS/car.3-0.hrc"), std::filesystem::perms::owner_read);
    EXPECT_EQ(VN_DBM_LOCKED_FOR_MOVE, move("car.3-0", /*copy=*/false));
    EXPECT_TRUE(exists("shots/MODELS/car.3-0.hrc"));
}

} // namespace
