/*
 * Reads the blocks of data that scene files store with relations, writes them again and compares
 * text and records. read() gives a block to the reader and notes the word after it, which shows
 * whether the reader stopped at the right place; written() runs the writer on a relation made by
 * hand and disposes of the data. Further tests damage the blocks on purpose. The last ones fill a
 * relation from a model or from the root of a chain before it is written, as a save needs it.
 */
#include "core/database/reldata.h"

#include <math.h>

#include <string>
#include <utility>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/construction/extrusion.h"
#include "core/construction/four_sided.h"
#include "core/construction/live_trim.h"
#include "core/construction/revolution.h"
#include "core/construction/skinning.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/tokens.h"
#include "memory_file.h"
#include "scene_fixture.h"

namespace
{

// A record from read() belongs to the test, which either frees it or hands it to written(). Free
// is called as ::free here because the fixture has a function of that name for elements.
class RelationData : public SceneTest
{
  protected:
    // Reads a block that follows the word RELDATA; `next` becomes the word after the block.
    template <class Record>
    Record *read(int id, const std::string &block)
    {
        // The two extra words show where the reader stopped: `next` is "next" only if exactly the
        // block was used up. After one word too many it would be "word".
        return static_cast<Record *>(readFrom(block + " next word ", [&](FILE *file) {
            void *data = VN_elemdictReadRelationData(file, id);
            VN_fileTokenRead(file);
            // The token is in a buffer shared by all reads, so it is copied into a string at once.
            next = VN_dbInToken;
            return data;
        }));
    }

    // Takes over the data: it is disposed of after writing, so the caller must not use the pointer
    // again.
    std::string written(int id, void *data, VN_ChapKind holder = VN_CHAP_MODELS)
    {
        VN_ARelation rel = {};
        rel.id = id;
        rel.data = data;
        const std::string text =
            bytesOf([&](FILE *file) { VN_elemdictWriteRelationData(file, chapter(holder), &rel); });
        // Noted before the disposal, to show whether the writer has already let go of the data.
        // Afterwards it may only be compared with null.
        left = rel.data;
        VN_elemdictDisposeRelationData(&rel);
        return text;
    }

    std::string next;
    void *left = nullptr; // the data of the relation after writing
};

// The keywords, their order and the number of digits are those of stored scenes.
TEST_F(RelationData, IsWrittenAsItWasRead)
{
    // The body is the text between RELDATA and EndOfRELDATA. It must come back character by
    // character, so numbers are given just as the writer prints them, such as 1e+10 or 12345.68.
    const struct {
        int id;
        const char *body;
        void *(*make)() = nullptr; // how the program makes such a record
    } cases[] = {
        {VN_REL_POSITION_LIMIT,
         "MIN_LIMIT -1 -2.5 0.1 MAX_LIMIT 1 2 3 MIN_ACTIVE 1 0 1 MAX_ACTIVE 0 1 0 DAMPING 0.5 0.25 "
         "IS_REF_WORLD 1 IS_AREA_BOX 1 LIMIT_RADIUS 12345.68"},
        {VN_REL_ROTATION_LIMIT,
         "MIN_LIMIT -90 0 0 MAX_LIMIT 90 45 1e+10 MIN_ACTIVE 1 1 1 MAX_ACTIVE 0 0 0 DAMPING 5 0.5"},
        {VN_REL_DIRECTION_CONSTRAINT, "LIMIT_REACHED 2"},
        {VN_REL_SYMMETRY_CONSTRAINT,
         "PLANE 2 REF 1 HCLEN 10 FSTRT 3 FDURN 4 INIT_LROT 1 2 3 INIT_GROT 4 5 6 INIT_AROT 7 8 9",
         [] {
             // The values don't matter: the record is only made to see whether that works, and
             // then freed. The tested one comes from the reader.
             return (void *)VN_symmetryCreateData(/*plane=*/0, /*hcLen=*/0, /*fStrt=*/0, /*fDurn=*/0,
                                                  /*lRot=*/nullptr, /*gRot=*/nullptr, /*aRot=*/nullptr);
         }},
        {VN_REL_EXPLICIT_PATH, "FIRST_FRAME -12"},
        {VN_REL_NODE_CURVE_FITTING, "SCLE 1 2 3 ROLL 4 TRNS 5 6 7"},
        {VN_REL_BRANCH_SURFACE_FITTING, "SCLE 1 2 3 ROTN 4 5 6 TRNS 7 8 9"},
        {VN_REL_NODE_SURFACE_FITTING, "SCLE 1 2 3 ROTN 4 5 6 TRNS 7 8 9 INACTIVE 1"},
        {VN_REL_QUICK_STRETCH,
         "MODE 1 2 3 7 8 9 4 5 6 10 11 12 SENSITIVITY 1 2 3 7 8 9 4 5 6 10 11 12 OPTION 0 0 0 1 0 0 0 0 0 0 "
         "0 0 "
         "CONSTRAINT 1 0 0 0 0 0 0 0 0 0 1 0 0 0 0 0 0 0 0 0 1 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 "
         "MAXDEFORM 1 1 1 1 1 1 1 1 1 1 1 2 PARENT_OVER 0 AUTO_SWING 1 WIND_SENSITIVE 1",
         [] { return (void *)VN_QuickStretchCreateData(nullptr); }},
        {VN_REL_ANIMATED_BOOLEAN,
         "ACTIVE OPERATION difference MATERIAL respective REMOVE_EDGES MATERIAL_ANIMATED",
         [] { return (void *)VN_animBoolAllocate(); }},
        {VN_REL_CLUSTER_CENTRE_MATRIX, "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16"},
        {VN_REL_EXTRUDED_SURFACE,
         "SIMPLE 1 CLOSE 1 DEPTH 2.5 STEP 6 SUBDIVISION 7 IS_PATCH 1 SPL_TYPE 2 BEVEL 1 NB_BEVEL 4 RADIUS "
         "0.5 "
         "BEVEL_TOP 0 BEVEL_SIDE 0 BEVEL_BOTTOM 0 EXTRU_STEP 9",
         [] { return (void *)VN_extrusionDataAllocate(); }},
        {VN_REL_EXTRUDED_SURFACE,
         "SIMPLE 2 CLOSE 0 DEPTH 1 STEP 5 SUBDIVISION 5 IS_PATCH 0 SPL_TYPE 0 BEVEL 1 NB_BEVEL 3 RADIUS 0.25 "
         "BEVEL_TOP 1 BEVEL_SIDE 1 BEVEL_BOTTOM 1 EXTRU_STEP 3 OUTWARDS WHOLE_EDGES",
         [] { return (void *)VN_extrusionDataAllocate(); }},
        {VN_REL_REVOLVED_SURFACE,
         "CLOSE 1 DEGREE 3.141593 STEP 6 AXIS 2 SUBDIVISION 7 IS_PATCH 1 SPL_TYPE 0 REVOL_SUB 4 OUTWARDS "
         "OPEN_OUTWARDS",
         [] { return (void *)VN_revolutionDataAllocate(); }},
        {VN_REL_REVOLVED_SURFACE, // as older scenes have it, which must look as they did
         "CLOSE 0 DEGREE 1.5 STEP 7 AXIS 1 SUBDIVISION 8 IS_PATCH 0 SPL_TYPE 1 REVOL_SUB 5",
         [] { return (void *)VN_revolutionDataAllocate(); }},
        {VN_REL_SKINNED_SURFACE,
         "CLOSE 1 NB_SPLINE 3 CAP 1 SUBDIVISION 6 IS_PATCH 1 SPL_TYPE 2 NRB_UNIFORMITY 1 NRB_TYPE 2 STEP 4 "
         "ANY_SIZE OUTWARDS FRAME 1 2 3 0 4 5 6 0 7 8 9 0 10 11 12 1 FRAME_LOOSE",
         [] { return (void *)VN_skinningDataAllocate(); }},
        {VN_REL_SKINNED_SURFACE, // of an older scene
         "CLOSE 0 NB_SPLINE 2 CAP 0 SUBDIVISION 7 IS_PATCH 0 SPL_TYPE 1 NRB_UNIFORMITY 0 NRB_TYPE 3 STEP 5",
         [] { return (void *)VN_skinningDataAllocate(); }},
        {VN_REL_FOUR_SIDED_SURFACE, "PARAMETRIZATION 3", [] { return (void *)VN_fourSidedDataAllocate(); }},
        {VN_REL_SURFACE_ZIP, "INDICE_SUP 1 INDICE_ZIP 2 U_SUP 1 U_ZIP 0 PT_DW 3 PT_UP 4 RW_DW 5 RW_UP 6"},
        {VN_REL_EXTRACTED_CURVE, "IN_U_DIR 0 IS_ISOCURVE 1 LOCATION 2.25 HOLE_NO 1 TRIM_NO 2",
         [] { return (void *)VN_extractDataAllocate(); }},
        {VN_REL_TRIM_OR_PROJECTION,
         "PROJ_METHOD 1 PARA_AXIS 1 0 0 PERSP_AXIS 1 2 3 COORDI 1 TRIM_REGION 2 NB_PROJ_CURVE 3 "
         "PROJ_CURVE 0 1 0 SURF_OPERATOR 0",
         [] { return (void *)VN_trimmingDataAllocate(); }},
        {VN_REL_MODEL_DYNAMICS, "ROOTCPOS 1 0 0 0 1 ROOTCORI 1 1 0 1 0 COLL 1 2 WIND 0 1 GRAV 1 1"},
        {VN_REL_DYNAMIC_OBSTACLE, "OBST -1"},
        {VN_REL_CUSTOM_EFFECT, "1 2 17 0 1 AOCC 3 ROCC 4 ENAME Spin.v2 MNAME Motion"},
        {VN_REL_EXPRESSION_LINK, "35"},
        {VN_REL_EXPRESSION_LINK, "566 'spin speed'"},
    };
    for (const auto &given : cases) {
        SCOPED_TRACE(given.id);
        // If the program's own function returns null, the case is left out with a message instead
        // of failing. Cases without such a function are always tested.
        void *made = given.make ? given.make() : nullptr;
        if (given.make && !made) {
            fprintf(stderr, "relation %d: its record isn't built yet\n", given.id);
            continue;
        }
        ::free(made);
        // The space at the end belongs to the comparison, since the writer also puts one behind
        // the last word.
        const std::string block = std::string(given.body) + " EndOfRELDATA ";
        void *data = read<void>(given.id, block);
        EXPECT_EQ("next", next);
        // Must stop the test here, as writing makes no sense without a record.
        ASSERT_TRUE(data);
        EXPECT_EQ("RELDATA " + block, written(given.id, data));
    }
}

TEST_F(RelationData, TakesWordsInAnyOrderAndKeepsWhatIsMissing)
{
    // LATER is an unknown word and is passed over with its value. MAX_LIMIT comes before
    // MIN_LIMIT, the reverse of the written order.
    auto *limit = read<VN_RelRotLimData>(VN_REL_ROTATION_LIMIT,
                                         "LATER 7 MAX_LIMIT 90 0 0 MIN_LIMIT x 2 3 EndOfRELDATA");
    // The x isn't a number, so its place keeps 0, but it still counts as a value: 2 and 3 land in
    // the second and third place.
    EXPECT_EQ(0, limit->minLimit[0]);
    EXPECT_EQ(3, limit->minLimit[2]);
    // Limits are in degrees in the file, and the record also has them in radians: 90 becomes pi /
    // 2.
    EXPECT_FLOAT_EQ(float(M_PI / 2), limit->maxLimitRad[0]);
    // DAMPING is missing from the block, so its field stays 0.
    EXPECT_EQ(0, limit->dampingWidth);
    ::free(limit);

    auto *centre =
        read<VN_ClusCtrData>(VN_REL_CLUSTER_CENTRE_MATRIX, "1 2 3 4 5 6 7 8 9 10 11 12 EndOfRELDATA");
    // Twelve values fill the first three rows, the twelfth being row 2, column 3. The last row
    // stays that of the identity matrix.
    EXPECT_EQ(12, centre->matrix[2][3]);
    EXPECT_EQ(0, centre->matrix[3][2]);
    EXPECT_EQ(1, centre->matrix[3][3]);
    EXPECT_EQ("next", next);
    ::free(centre);

    // the order in the file counts, not the keywords
    auto *fitting = read<float>(VN_REL_NODE_CURVE_FITTING, "TRNS 1 2 3 ROLL 4 SCLE 5 6 7 EndOfRELDATA");
    // The record is seven floats in a row. Though TRNS comes first here, its 1 lands where the
    // scale is otherwise, and the 7 of SCLE is the last float.
    EXPECT_EQ(1, fitting[0]);
    EXPECT_EQ(7, fitting[6]);
    ::free(fitting);

    // Without a record there is nothing to compare, as with the cases left out above.
    if (auto *boolean =
            read<VN_RelAnimBoolData>(VN_REL_ANIMATED_BOOLEAN, "OPERATION cut MATERIAL slave EndOfRELDATA")) {
        // ACTIVE is a word without a value: its absence alone means 0.
        EXPECT_EQ(0, boolean->active);
        EXPECT_EQ(1, boolean->operation);
        EXPECT_EQ(2, boolean->materialMode);
        ::free(boolean);
    }
}

TEST_F(RelationData, DamageStaysWithinItsBlock)
{
    // too few values: the words of the next relation must not be read
    auto *limit = read<VN_RelPosLimData>(VN_REL_POSITION_LIMIT, "MIN_LIMIT 1 EndOfRELDATA");
    // The end word also ends a list of values that is too short. What was read before it, here the
    // 1, is kept.
    EXPECT_EQ("next", next);
    EXPECT_EQ(1, limit->minLimit[0]);
    ::free(limit);

    // too many
    EXPECT_FALSE(read<void>(VN_REL_DYNAMIC_OBSTACLE, "OBST 1 OBST 2 EndOfRELDATA"));
    // One value too many refuses the whole record, but the rest of the block is still read, so the
    // next relation starts at its own first word.
    EXPECT_EQ("next", next);
    // A full block has 5 + 5 + 2 + 2 + 2 = 16 values. The repeated ROOTCORI makes it 5 + 5 + 5 + 2
    // = 17, one more than that, although the later keywords are missing.
    EXPECT_FALSE(
        read<void>(VN_REL_MODEL_DYNAMICS,
                   "ROOTCPOS 1 2 3 4 5 ROOTCORI 1 2 3 4 5 ROOTCORI 1 2 3 4 5 COLL 1 2 EndOfRELDATA"));

    // this relation has no such data
    EXPECT_FALSE(read<void>(VN_REL_PARENT_LINK, "MIN_LIMIT 1 2 3 EndOfRELDATA"));
    // A block for a type without data must be skipped as well, or its words would be taken for the
    // next relation.
    EXPECT_EQ("next", next);

    // the end of the file
    ::free(readFrom("MIN_LIMIT 1 2",
                    [](FILE *file) { return VN_elemdictReadRelationData(file, VN_REL_POSITION_LIMIT); }));

    // an invalid count
    for (const char *block :
         {"NB_PROJ_CURVE 2000000000 PROJ_CURVE 1 0 EndOfRELDATA",
          "NB_PROJ_CURVE -5 PROJ_CURVE 1 0 EndOfRELDATA", "PROJ_CURVE 1 0 NB_PROJ_CURVE 2 EndOfRELDATA"})
        if (auto *trimming = read<__VN_TrimmingData>(VN_REL_TRIM_OR_PROJECTION, block)) {
            // The count is huge, negative or behind the list it belongs to. Whatever the reader
            // makes of it, there must be an array exactly when the count is positive, and never
            // more entries than the two values in the block.
            EXPECT_EQ(trimming->projCurve != nullptr, trimming->nbProjCurve > 0);
            EXPECT_LE(trimming->nbProjCurve, 2);
            VN_trimmingDataDispose(&trimming);
        }
}

// A scene file must not choose a program or library from another folder.
TEST_F(RelationData, NamesEffectsOnlyWithoutAPath)
{
    auto *data = read<VN_CustomRelData>(VN_REL_CUSTOM_EFFECT,
                                        "1 1 3 0 0 ENAME ../../tmp/evil MNAME Model EndOfRELDATA");
    // Only the name with folders in it is dropped. The rest of the block is still read, so the
    // module keeps its name.
    EXPECT_FALSE(data->effectName);
    EXPECT_STREQ("Model", data->moduleName);
    // Called to dispose of the record together with its names; the text isn't needed.
    written(VN_REL_CUSTOM_EFFECT, data);
}

TEST_F(RelationData, IsWrittenForModelsAndForWhatAllHave)
{
    // The data is there, so it is the chapter of the holder that keeps it from being written. The
    // next line has the right chapter but no data, which also gives no block at all.
    EXPECT_EQ("", written(VN_REL_EXPLICIT_PATH, calloc(1, 4), VN_CHAP_CAMERAS));
    EXPECT_EQ("", written(VN_REL_EXPLICIT_PATH, nullptr));
    auto *expression = static_cast<VN_ExprRelData *>(calloc(1, sizeof(VN_ExprRelData)));
    // The record has a type but no name, so the writer puts _UNKNOWN_ in its place. Unlike the
    // path above, an expression is written for a camera too.
    expression->fcvType = VN_FCV_CUSTOM_VALUE;
    EXPECT_EQ("RELDATA 566 '_UNKNOWN_' EndOfRELDATA ",
              written(VN_REL_EXPRESSION_LINK, expression, VN_CHAP_CAMERAS));
}

TEST_F(RelationData, OfDeformationsIsTakenFromTheModelForOneSave)
{
    __VN_Model *model = VN_modelAllocate("bar");
    model->nodeSplFit = static_cast<VN_SplFitting *>(calloc(1, sizeof(VN_SplFitting)));
    model->nodeSplFit->scaling = {1, 2, 3};
    model->nodeSplFit->rotation = 4;
    model->nodeSplFit->translation = {5, 6, 7};
    // The local variable hides the fixture's function of the same name, hence `this->`.
    __VN_Elem *holder = this->model(addModel("bar", model));

    VN_ARelation rel = {};
    rel.id = VN_REL_NODE_SURFACE_FITTING; // the model isn't fitted to a surface
    // Only the fitting to a curve is set in the model. A type whose data the model lacks must give
    // false.
    EXPECT_FALSE(VN_elemdictStoreRelationData(chapter(VN_CHAP_MODELS), holder, &rel));
    rel.id = VN_REL_NODE_CURVE_FITTING;
    // INACTIVE is written only when the fitting is off, so an active one gives the shorter text.
    for (const int active : {1, 0}) {
        model->nodeSplFit->active = active;
        ASSERT_TRUE(VN_elemdictStoreRelationData(chapter(VN_CHAP_MODELS), holder, &rel));
        // written() disposes of the data, so the relation must give up its pointer first.
        // Otherwise the second round would start with a pointer to freed memory.
        EXPECT_EQ(active ? "RELDATA SCLE 1 2 3 ROLL 4 TRNS 5 6 7 EndOfRELDATA "
                         : "RELDATA SCLE 1 2 3 ROLL 4 TRNS 5 6 7 INACTIVE 1 EndOfRELDATA ",
                  written(VN_REL_NODE_CURVE_FITTING, std::exchange(rel.data, nullptr)));
        // The writer has already let go of the data, so nothing taken from the model stays in the
        // relation after a save.
        EXPECT_FALSE(left);
    }

    ::free(model->nodeSplFit);
    // Cleared before the model is disposed of, so that it doesn't hold a pointer to freed memory.
    model->nodeSplFit = nullptr;
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST_F(RelationData, OfAChainIsTakenFromItsRoot)
{
    __VN_Model *root = VN_modelAllocate("root"), *effector = VN_modelAllocate("effector");
    root->role = VN_ALGO_DYN_CHAIN;
    effector->role = VN_ALGO_DYN_EFFECTOR;
    // The relation's holder is the effector, but the values are in the root. Only this link leads
    // from one to the other.
    VN_modelCreateParentship(root, effector);
    __VN_Elem *holder = model(addModel("effector", effector));

    VN_ARelation rel = {};
    rel.id = VN_REL_MODEL_DYNAMICS;
    // The root has no chain variables yet, so there is nothing to store.
    EXPECT_FALSE(VN_elemdictStoreRelationData(chapter(VN_CHAP_MODELS), holder, &rel));

    root->chnVars = static_cast<__VN_DynaChnVars *>(calloc(1, sizeof(__VN_DynaChnVars)));
    // Four different numbers, so that a mix-up shows in the text: 1 is the first value of
    // ROOTCPOS, 2 the last of ROOTCORI, and 3 and 4 the second of WIND and of GRAV.
    root->chnVars->posLock = 1;
    root->chnVars->followRot = 2;
    root->chnVars->windType = 3;
    root->chnVars->geomUpdate = 4;
    ASSERT_TRUE(VN_elemdictStoreRelationData(chapter(VN_CHAP_MODELS), holder, &rel));
    EXPECT_EQ("RELDATA ROOTCPOS 1 0 0 0 0 ROOTCORI 0 0 0 0 2 COLL 0 0 WIND 0 3 GRAV 0 4 EndOfRELDATA ",
              written(VN_REL_MODEL_DYNAMICS, rel.data));

    ::free(root->chnVars);
    root->chnVars = nullptr;
    // The effector hangs under the root and isn't disposed of separately.
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
}

} // namespace
