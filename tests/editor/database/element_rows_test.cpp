/*
 * Checks the text rows that are listed for the elements of a database. Each test writes files into
 * a database folder, has them read into the shared dictionary and compares what rows() makes of
 * them. Sorting, layout, version filter and grouping are settings of that dictionary that take
 * effect when rows are built, so a test can change them and call rows() again without reading the
 * files anew.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/database/list_settings.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "editor/database/dialogs.h"
#include "tests/database/database_folder.h"

namespace
{

struct ElementRows : DatabaseFolder {
    // Returns the rows without the blanks between the columns.
    std::vector<std::string> rows(VN_ChapKind kind, bool withParent = false, bool flat = false)
    {
        VN_Textlist *list = nullptr;
        vn_dbListPrepareElementsList(dict, chapter(kind), VN_cid.id[kind], withParent, &list, flat);
        std::vector<std::string> texts;
        for (int i = 0; i < list->count; ++i) {
            std::string text;
            for (const char *c = list->entries[i].text; *c; ++c)
                if (*c != ' ')
                    text += *c;
            texts.push_back(text);
            // Rows with a negative value are exempt from the fixed width. The width is measured on
            // the original text, blanks included, so a column that grows or shrinks is noticed
            // although the returned text hides it.
            if (list->entries[i].value >= 0) {
                EXPECT_EQ(57u, strlen(list->entries[i].text));
            }
        }
        // The texts were copied into strings above, so they outlive the list.
        VN_textListDispose(&list);
        return texts;
    }
};
using Texts = std::vector<std::string>;

TEST_F(ElementRows, ShowTheFilesOfTheCurrentFolder)
{
    VN_DbInfo *db = makeDatabase("db");
    // The versions are written out of order to show that the rows get sorted, and the highest one
    // lies in a subfolder.
    for (const char *file : {"car.1-0.hrc", "car.7-0.hrc", "car.2-0.hrc", "bus.1-0.hrc", "old/car.9-0.hrc"})
        write(std::string("db/MODELS/") + file);
    dict->isSceneDictionary = 0;
    dict->list.listSortKey = VN_ELM_FULL_NAME;
    dict->list.listSortAscending = 1;
    VN_dbMElemHeadersGet(db, dict, chapters::models, /*recurse=*/1);

    // Folders come before files, although "bus" sorts before "old/".
    EXPECT_EQ((Texts{"..", "old/", "bus1-0", "car1-0", "car2-0", "car7-0"}), rows(VN_CHAP_MODELS, true));
    dict->list.listLastVersionsOnly = 1;
    EXPECT_EQ((Texts{"old/", "bus1-0", "car7-0"}), rows(VN_CHAP_MODELS)) << "version 9 lies elsewhere";
    // From here on the rows are those inside old/, so this has to stay behind the checks of the
    // upper folder.
    VN_strSet(&chapter(VN_CHAP_MODELS)->outsideDir, "old/");
    EXPECT_EQ((Texts{"car9-0"}), rows(VN_CHAP_MODELS));
}

TEST_F(ElementRows, ShowTheWholeTimeBehindAnyVersion)
{
    VN_DbInfo *db = makeDatabase("db");
    dict->isSceneDictionary = 0;
    for (VN_ListSettings *list : {&dict->list, &dict->pictureLists})
        list->listLayout = VN_LIST_FULL;
    // The files of earlier passes remain, so longer versions are listed together with shorter
    // ones.
    for (const char *version : {"1-0", "100-0", "1000-0", "10000-0"}) {
        SCOPED_TRACE(version);
        write(std::string("db/SCENES/shot.") + version + ".dsc");
        write(std::string("db/MODELS/shot-car.") + version + ".hrc");
        VN_dbListScenes(db, chapter(VN_CHAP_SCENES), /*cutSuffix=*/1);
        VN_dbMElemHeadersGet(db, dict, chapters::models, /*recurse=*/1);
        for (const VN_ChapKind kind : {VN_CHAP_SCENES, VN_CHAP_MODELS})
            for (const std::string &row : rows(kind)) // like 26/12/3114:05
                EXPECT_TRUE(row.size() > 13 && row[row.size() - 3] == ':' && row[row.size() - 11] == '/')
                    << row;
    }
}

TEST_F(ElementRows, TellScenesOfOneNameApartByTheirFolders)
{
    VN_DbInfo *db = makeDatabase("db");
    const std::string far = "the_last_production/of_this_year/";
    for (const std::string &file : {std::string("shot"), std::string("day/shot"), far + "shot"})
        write("db/SCENES/" + file + ".1-0.dsc");
    dict->isSceneDictionary = 0;
    VN_dbListScenes(db, chapter(VN_CHAP_SCENES), /*cutSuffix=*/1);
    // The flat list shows the scenes of all three folders at once, without rows for the folders
    // themselves.
    const Texts texts = rows(VN_CHAP_SCENES, /*withParent=*/false, /*flat=*/true);
    ASSERT_EQ(3u, texts.size());
    const auto isThere = [&](const std::string &name) {
        return std::ranges::any_of(texts, [&](const std::string &row) { return row.find(name) != row.npos; });
    };
    // The leading "-" marks where the name starts: "-shot1-0" can't match within "day/shot1-0". Of
    // the long path only the end is required, so its beginning may be cut off.
    EXPECT_TRUE(isThere("-shot1-0") && isThere("-day/shot1-0") && isThere("of_this_year/shot1-0"))
        << testing::PrintToString(texts);
}

TEST_F(ElementRows, FoldPicturesIntoSequences)
{
    VN_DbInfo *db = makeDatabase("db");
    for (const char *file : {"fly.1.pic", "fly.2.pic", "fly.5.pic", "still.pic", "walk.3.pic"})
        write(std::string("db/PICTURES/") + file);
    dict->isSceneDictionary = 0;
    // Pictures have list settings of their own; those in dict->list don't sort them.
    dict->pictureLists.listSortKey = VN_ELM_FULL_NAME;
    dict->pictureLists.listSortAscending = 1;
    VN_dbMElemHeadersGet(db, dict, chapters::pictures, /*recurse=*/1);

    // A gap doesn't split a sequence: 1, 2 and 5 become [1-5]. A single numbered picture still
    // gets brackets, one without a number doesn't. This relies on grouping being on from the
    // start.
    EXPECT_EQ((Texts{"fly.1[1-5]", "still", "walk.3[3]"}), rows(VN_CHAP_PICTURES));
    dict->pictureLists.listGroupSequences = 0;
    EXPECT_EQ(5u, rows(VN_CHAP_PICTURES).size());
}

} // namespace
