// Saves that leave out materials and textures, which come with the models: all that animates these, or is animated by
// them, must be kept.

#include "core/database/elemdict.h"
#include "core/database/scenefile.h"
#include "core/matter/render/rencontrol.h"
#include "sceneapi/expression.h"
#include "sceneapi/settings.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

namespace
{

// Each case puts a formula on the live elements of one chapter, renders, saves with materials and
// textures left out, loads the copy and renders again. The picture has to change when the formulas
// arrive and stay identical through the save and the load. The fixture works on a scene that a
// separate program writes into a database first. The picture path and the save options are global,
// so TearDown must put them back for the tests that follow.
struct Formula {
    VN_ChapKind kind;
    const char *track, *text;
};

struct RestrictedSave : Databases, testing::WithParamInterface<Formula> {
    void SetUp() override
    {
        Databases::SetUp();
        const std::string target = path("samples"), program = built("sample_scene");
        const char *const arguments[] = {program.c_str(), target.c_str(), nullptr};
        int database;
        // The database comes into being while this program runs, so the load has to wait for its
        // end.
        ASSERT_EQ(0, VN_runProgram(arguments));
        ASSERT_EQ(0, QLN_databaseLoad(target.c_str(), &database));
        ASSERT_EQ(0, QLN_sceneLoad(&database, "sample", &other)) << said();
        VN_strSet(&VN_picturePath, folder.c_str());
        VN_elemdictSetSaveOptions(/*noMatTxt=*/1, /*keepOldVersions=*/0);
    }
    void TearDown() override
    {
        VN_elemdictSetSaveOptions(/*noMatTxt=*/0, /*keepOldVersions=*/0);
        VN_strSet(&VN_picturePath, nullptr);
        Databases::TearDown();
    }

    // The handles are gathered completely before the caller creates its first expression, so the
    // walk can't meet elements that are added meanwhile.
    std::vector<QLN_Elem> elements(VN_ChapKind kind) const
    {
        std::vector<QLN_Elem> result;
        for (const __VN_Elem *elem : vn_liveElements(vn_chapterOfKind(VN_elemDicts[other.dictIndex], kind)))
            result.push_back({other.dictIndex, VN_cid.id[kind], elem->index, -1, 0});
        return result;
    }

    // Start and end are both frame 20, so a single frame is rendered. The result is empty if no
    // picture was written.
    std::string renderPicture()
    {
        for (const auto set : {QLN_sceneSetRenCtrlStartFrame, QLN_sceneSetRenCtrlEndFrame})
            EXPECT_EQ(0, set(&other, 20));
        EXPECT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, VN_RENDER_BUILT_IN));
        EXPECT_EQ(0, QLN_sceneSetRenCtrlXRes(&other, 160));
        EXPECT_EQ(0, QLN_sceneRender(&other)) << said();
        std::string pixels;
        for (const auto &entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == ".pic") {
                pixels = read(entry.path().filename());
                // Without this, the next call would find the old picture beside its own.
                std::filesystem::remove(entry.path());
            }
        return pixels;
    }
};

TEST_P(RestrictedSave, ShowsTheSamePictureAfterwards)
{
    const std::string plain = renderPicture();
    const auto &[kind, track, text] = GetParam();
    for (const QLN_Elem &elem : elements(kind)) {
        QLN_Elem formula;
        EXPECT_EQ(0, QLN_expressionCreate(&other, &elem, track, 0, nullptr, nullptr, text, &formula))
            << said();
    }
    const std::string moved = renderPicture();
    // Two empty strings would be equal, and the last check would pass without any picture.
    ASSERT_FALSE(moved.empty());
    // This also fails if the chapter had no live elements, as then no formula was created.
    EXPECT_NE(plain, moved);

    const int database = makeDatabase("copies");
    ASSERT_EQ(0, QLN_sceneSetName(&other, "copy"));
    ASSERT_EQ(0, QLN_sceneSave(&database, &other)) << said();
    // From here on, what is rendered can come only from the saved files.
    ASSERT_EQ(0, QLN_sceneClear(&other));
    ASSERT_EQ(0, QLN_sceneLoad(&database, "copy", &other)) << said();
    EXPECT_TRUE(moved == renderPicture());
}

// The first three cases animate a material or a texture. The last goes the other way: a model's
// formula reads a value of the material copper. The track also serves as the name of the case.
INSTANTIATE_TEST_SUITE_P(, RestrictedSave,
                         testing::Values(Formula{VN_CHAP_MATERIALS, "mtdifr", "Fc / 40"},
                                         Formula{VN_CHAP_TEXTURES2D, "t2uoff", "Fc / 70"},
                                         Formula{VN_CHAP_TEXTURES3D, "t3rotx", "Fc * 4"},
                                         Formula{VN_CHAP_MODELS, "etrny", "MAT copper.mtrefl * 3"}),
                         [](const auto &formula) { return std::string(formula.param.track); });

} // namespace
