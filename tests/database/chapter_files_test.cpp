/*
 * Saves elements of a scene into the chapter folders of a temporary database and checks which
 * files appear, where they stand and what they hold. The fixture makes the database, and its save
 * method enters the chapter, provides the folder and then writes the element. The last tests need
 * no database: they pass animation records through memory and look at what the reader fills in.
 */
#include <sys/stat.h>

#include <string>

#include "core/anim/fcurve.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/hieranim.h"
#include "core/database/relation.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/deform/lattice.h"
#include "core/geometry/mesh.h"
#include "core/matter/light.h"
#include "core/model/model.h"
#include "core/system/text.h"
#include "database_folder.h"
#include "memory_file.h"

namespace
{

class ElementFiles : public DatabaseFolder
{
  protected:
    void SetUp() override
    {
        // The base class has to be set up explicitly, as this override replaces its SetUp.
        DatabaseFolder::SetUp();
        db = makeDatabase("db");
    }

    // The element needs its list node, whose subfolder may be different after the call. The result
    // is that of the save itself.
    bool save(VN_ChapKind kind, __VN_Elem *elem)
    {
        enter(db, chapter(kind)->name);
        vn_provideFolder(db, elem->listNode);
        return vn_elemdictSaveElement(dict, db, VN_cid.id[kind], elem);
    }

    VN_DbInfo *db = nullptr;
};

TEST_F(ElementFiles, StandInTheirChapter)
{
    __VN_Model *model = VN_modelAllocate("wheel");
    __VN_Elem *elem = addElement(VN_CHAP_MODELS, "car-wheel.3-0", model);
    std::filesystem::create_directory(path("db/MODELS/cars"));
    // Just "cars/" names an existing folder inside the chapter. The other three are replaced by an
    // empty subfolder, so the file lands in the chapter's own folder. "cars/" comes last, and the
    // read below depends on the file it leaves there.
    for (const std::string from : {"~/cars", "../cars/", "gone/", "cars/"}) {
        VN_strSet(&elem->listNode->subdir, from.c_str());
        const std::string folder = from == "cars/" ? from : "";
        ASSERT_TRUE(save(VN_CHAP_MODELS, elem)) << from;
        EXPECT_EQ(folder, elem->listNode->subdir);
        EXPECT_EQ(path("db/MODELS/" + folder + "car-wheel.3-0.hrc"), VN_dBWorkFnameExt);
    }

    // The name is given without .hrc, although it already has a dot and a version in it.
    __VN_Model *read = VN_elemdictReadModel(path("db/MODELS/cars/car-wheel.3-0").c_str());
    ASSERT_TRUE(read);
    EXPECT_FALSE(VN_elemdictReadModel(path("db/MODELS/car-wheel.4-0").c_str()));

    VN_modelDispose(&read, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST_F(ElementFiles, OfOthersStayWhenTheyAreLocked)
{
    __VN_Model *model = VN_modelAllocate("wheel");
    __VN_Elem *elem = addElement(VN_CHAP_MODELS, "wheel.1-0", model);
    write("db/MODELS/wheel.1-0.hrc", "theirs");
    chmod(path("db/MODELS/wheel.1-0.hrc").c_str(), 0444);
    elem->shared = 1;
    // Leaving a locked file alone counts as success, so the result can't tell whether anything was
    // written. The content has to be compared.
    EXPECT_TRUE(save(VN_CHAP_MODELS, elem));
    EXPECT_EQ("theirs", read("db/MODELS/wheel.1-0.hrc"));
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST_F(ElementFiles, OfLatticesBelongToAModel)
{
    // The element is added without data. A lattice is found through the model it is related to,
    // and there is none yet.
    VN_elemdictAddElem(dict, chapters::lattices, VN_dbScnGetListNode("cage.1-0", nullptr, /*cutSuffix=*/0),
                       nullptr, nullptr, 0, 0);
    __VN_Elem *elem = chapter(VN_CHAP_LATTICES)->elems[0];
    EXPECT_TRUE(save(VN_CHAP_LATTICES, elem)); // the lattice has nothing to write
    EXPECT_FALSE(exists("db/LATTICES/cage.1-0.lat"));

    __VN_Model *model = VN_modelAllocate("body");
    addElement(VN_CHAP_MODELS, "body.1-0", model);
    VN_RelDict rules;
    VN_reldictInit(&rules);
    char name[] = "BranchLattice";
    VN_reldictAddRelation(&rules, name, 215, chapters::models, chapters::lattices, VN_RELGR_GEOM,
                          VN_RELGR_PARAM, 1, 32767, 0, 0, 0, 1, nullptr, 0);
    // The relation, of the kind 215 defined above, ties the model to the lattice. With it in
    // place, the same save that wrote nothing before makes a file.
    VN_elemdictAddRelation(dict, &rules, 0, 0, 215, 1, 0);
    VN_Lattice cage = {};
    VN_Lattice *cages[] = {&cage};
    model->branchLat = cages;
    model->nbBranchLat = 1;
    EXPECT_TRUE(save(VN_CHAP_LATTICES, elem));
    EXPECT_TRUE(exists("db/LATTICES/cage.1-0.lat"));

    // The lattice and its array are on the stack, so the model must let go of them before it is
    // disposed of.
    model->branchLat = nullptr;
    model->nbBranchLat = 0;
    VN_reldictDispose(&rules);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST_F(ElementFiles, ThatCantBeWrittenAreReported)
{
    __VN_Model *model = VN_modelAllocate("wheel");
    EXPECT_EQ(0, VN_elemdictWriteModel(path("nowhere/wheel").c_str(), model));
    EXPECT_EQ(0, VN_elemdictWriteLattice(path("nowhere/cage.lat").c_str(), 0, model));
    // This path avoids the missing folder, so it is the null model that makes the call fail.
    EXPECT_EQ(0, VN_elemdictWriteLattice(path("cage.lat").c_str(), 0, nullptr));
    EXPECT_EQ(0, VN_elemdictWriteExpressions(path("nowhere/x.exp").c_str(), dict));
    EXPECT_FALSE(VN_elemdictReadLight(path("nowhere/lamp.lig").c_str()));
    EXPECT_FALSE(VN_elemdictReadCamera(path("nowhere/eye.cam").c_str()));
    EXPECT_EQ(0, VN_elemdictReadClusters(path("nowhere/points").c_str(), model));
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST_F(ElementFiles, OfAnEmptyExpressionChapterHaveAHeader)
{
    char mark[] = " ";
    __VN_Elem *elem = addElement(VN_CHAP_EXPRESSIONS, "town.1-0", mark);
    EXPECT_TRUE(save(VN_CHAP_EXPRESSIONS, elem));
    EXPECT_EQ("SEXP3.7\n", read("db/EXPRESSIONS/town.1-0.exp"));
    // Saving also clears the element's data, which pointed to the local mark.
    EXPECT_FALSE(elem->data);
}

// ---- Curves and static values in animation files

struct AnimationRecord {
    int result, kind, elem, relation, occurrence, active;
    void *data;
};

AnimationRecord readRecord(const std::string &bytes)
{
    AnimationRecord record = {};
    // The value -7 is unlikely in a file, so it reveals an output that the reader never set.
    record.elem = record.occurrence = -7;
    record.result = readFrom(bytes, [&](FILE *file) {
        return VN_elemdictReadAnimation("", file, &record.data, &record.kind, &record.elem, &record.relation,
                                        &record.occurrence, /*toDegrees=*/0, &record.active);
    });
    return record;
}

TEST(AnimationRecords, KeepWhatTheyBelongTo)
{
    VN_HaStaticVal value = {};
    value.type = 35;
    value.value = 2.5f;
    const std::string bytes =
        bytesOf([&](FILE *file) { EXPECT_TRUE(VN_elemdictWriteAnimation(file, &value, 3, 1, 401, 2, 0)); });
    // Each field is a 16-bit code and a 16-bit value, high byte first: 1 is the element, 4 the
    // kind, 5 the relation, 6 the occurrence and 7 the active flag, then code 0. Octal 1 221 is 1
    // * 256 + 145 = 401. The length is given because the string contains zeros.
    EXPECT_EQ(std::string("\0\1\0\3\0\4\0\1\0\5\1\221\0\6\0\2\0\7\0\0\0\0", 22), bytes.substr(0, 22));

    const AnimationRecord record = readRecord(bytes);
    ASSERT_TRUE(record.result && record.data);
    EXPECT_EQ(3, record.elem);
    EXPECT_EQ(1, record.kind);
    EXPECT_EQ(401, record.relation);
    EXPECT_EQ(2, record.occurrence);
    EXPECT_EQ(0, record.active);
    EXPECT_EQ(2.5f, static_cast<VN_HaStaticVal *>(record.data)->value);
    // The reader allocates the value, and the caller has to free it.
    free(record.data);
}

TEST(AnimationRecords, OfOldAndDamagedFilesEnd)
{
    // This record has a name in field 2, and fields 5 to 7 are absent. The reader must then supply
    // -1 for the relation and 1 for active, though both start as 0 in readRecord.
    const AnimationRecord old = readRecord(std::string("\0\2name\0\0\3\0\5\0\1\0\3\0\4\0\2\0\0", 21));
    EXPECT_EQ(1, old.result);
    EXPECT_EQ(3, old.elem);
    EXPECT_EQ(1, old.active);
    EXPECT_EQ(-1, old.relation);

    EXPECT_EQ(0, readRecord(std::string("\0\143", 2)).result); // the code that ends a stream
    // The stream stops after code 4, before its value, so the element read earlier doesn't make
    // the record valid.
    EXPECT_EQ(0, readRecord(std::string("\0\1\0\3\0\4", 6)).result);
    EXPECT_EQ(0, readRecord("").result);
}

} // namespace
