/*
 * Feeds small texts to the reader of relation files and to the reader of an effect's operator
 * section, then checks the rules, attribute groups and curves that result. A text goes through a
 * temporary file or a memory stream into dict, rules and the global VN_ATD. These keep what
 * earlier reads in the same test have added, unless the test disposes of it. The expected rules
 * are compared as lines of text made by describeRules().
 */
#include "scene_fixture.h"

#include <stdlib.h>
#include <string>
#include <unistd.h>
#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict/relation_words.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"

// The fixture supplies both ways of reading and a printable form of the rules. Tests derived from
// it share no state except globals such as VN_ATD and the error filter.
class RelationFile : public SceneTest
{
  protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        // The filter is global, so the former value is kept and put back in TearDown.
        formerFilter = VN_errorSetFilter(5);
    }

    void TearDown() override
    {
        VN_errorSetFilter(formerFilter);
        SceneTest::TearDown();
    }

    // The reader wants a path, so the text has to pass through a real file. mkstemp writes the
    // final name into path, which is why that is an array and not a literal. The reader is
    // expected to return 1 even for a text that is cut short.
    void read(const std::string &text)
    {
        char path[] = "/tmp/relationsXXXXXX";
        const int file = mkstemp(path);
        ASSERT_EQ(write(file, text.data(), text.size()), ssize_t(text.size()));
        close(file);
        EXPECT_EQ(VN_reldictReadRelations(&dict, &rules, path), 1);
        unlink(path);
    }

    // Reads the operator section of an effect, given without the word OPERATOR.
    bool readEffect(std::string text)
    {
        // The stream reads straight from the string's buffer, so text is a copy that lives until
        // the stream is closed.
        FILE *file = fmemopen(text.data(), text.size(), "r");
        char name[] = "twist";
        // The effect and its module exist just during this call. Later lookups go by their names,
        // "Model" and "twist".
        custom_effect_list_struct effect = {};
        __VN_CustomStatus module = {};
        strcpy(module.name, "Model");
        effect.name = name;
        effect.module = &module;
        dynamic_link link = {}; // only effects in shared objects may have operators
        VN_CustomDsoData data = {};
        data.link = &link;
        effect.dsoData = &data;
        const bool read = VN_reldictReadOneOperator(&dict, &rules, &VN_ATD, file, /*custom=*/1, &effect);
        fclose(file);
        return read;
    }

    // Each line has the form "id name chapter:group>chapter:group rank fanout", with the source on
    // the left. For example, "8:1>8:1" leads from the models to the models, in group TRANSFO on
    // both sides.
    std::vector<std::string> describeRules()
    {
        std::vector<std::string> lines;
        for (int i = 0; i < rules.count; ++i) {
            const VN_RelRule &r = rules.rules[i];
            char line[200];
            snprintf(line, sizeof line, "%d %s %d:%d>%d:%d rank %d fanout %d", r.id, r.name, r.srcChapter,
                     r.srcGroup, r.dstChapter, r.dstGroup, r.rank, r.fanout);
            lines.push_back(line);
        }
        return lines;
    }

    int formerFilter = 0;
};

using Lines = std::vector<std::string>;

// Older files contain only a table of relations. Update attributes exist only in files with a header.
TEST_F(RelationFile, OlderLayoutsAreRead)
{
    read("SREL3.0 RELATIONS\n"
         "110 parent MODELS MODELS TRANSFO RELGR_TRANSFO 1 1 0 1 0 99\n"
         "111 position MODELS * ROTN GEOM 7 32767 1 0 1 99\n"
         "EndOfRELATIONS\n");
    // The group may be written with or without the prefix RELGR_, and ROTN is read as TRANSFO, 1.
    // The chapter "*" becomes -10, which stands for any chapter.
    EXPECT_EQ(describeRules(),
              (Lines{"110 parent 8:1>8:1 rank 1 fanout 1", "111 position 8:1>-10:2 rank 7 fanout 32767"}));
    int noNode, transfoFirst;
    EXPECT_TRUE(vn_reldictGetRelUpdlattr(&rules, VN_REL_POSITION_CONSTRAINT, &noNode, &transfoFirst));
    EXPECT_EQ(transfoFirst, 1);

    // Without this, the rules of the first text would still be in the list that is compared below.
    VN_reldictDispose(&rules);
    // The usual chapters have the indices 0 to 32, so the new one gets 33. This text lacks the
    // header and has fewer columns.
    read("RELATIONS 900 own GADGETS MODELS PARAM PARAM 2 3 0 EndOfRELATIONS ");
    EXPECT_EQ(describeRules(), (Lines{"900 own 33:0>8:0 rank 2 fanout 3"})) << "an unknown chapter is made";
}

// Besides plain entries this holds the awkward ones: an enumeration without values, an empty
// condition, a description with a line break, curve names parted by a comma or a blank, and a
// subelement that its parent doesn't list.
static const std::string attributes =
    "SREL3.5 ENUM_VALUES\n"
    "ENUM Empty EndOfENUM\n"
    "ENUM Kind ENM 4 SPOT Spot_light ENM 7 SUN Sun_light EndOfENUM\n"
    "EndOfENUM_VALUES\n"
    "ELEMENTS_ATTRIBUTES\n"
    "ELEMENT General\n"
    "  EAT 4001 kind R N ENM(Kind) - PARAM 0 1 0 301 knd\n"
    "  SUB 1 LIGHTS COND(KIND=sun,SPOT,MOON)\n"
    "  SUB 2 Plain COND()\n"
    "EndOfELEMENT\n"
    "SUBELEMENT LIGHTS OF General\n"
    "  EAT 2130 colour RWA N FLT [0,1] TRANSFO 11 3 1 24,22,23 b,r g \"Red, green\n"
    "and blue\"\n"
    "  EAT 2131 cone A TREE INT (0,10) PARAM 12 INF 0 25 cone\n"
    "EndOfSUBELEMENT\n"
    "SUBELEMENT Nobody OF General EAT 1 lost R N FLT - PARAM 0 1 0 1 lost "
    "EndOfSUBELEMENT\n"
    "EndOfELEMENTS_ATTRIBUTES\n"
    "OPERATORS EndOfOPERATORS\n";

TEST_F(RelationFile, AttributesComeWithTheirGroupsAndCurves)
{
    read(attributes);

    const __VN_AttribGroup *lights = VN_attdictGetAttGrpByPath(&VN_ATD, "General/LIGHTS");
    ASSERT_NE(lights, nullptr);
    ASSERT_EQ(lights->cond->nbValues, 3);
    // The condition is resolved through the enumeration of the attribute, and case doesn't matter:
    // "sun" finds SUN, 7, and SPOT gives 4.
    EXPECT_EQ(lights->cond->values[0], 7);
    EXPECT_EQ(lights->cond->values[1], 4);
    EXPECT_EQ(lights->cond->values[2], -1) << "no such value";
    EXPECT_EQ(VN_attdictGetAttGrpByPath(&VN_ATD, "General/Plain")->cond, nullptr);
    EXPECT_EQ(VN_attdictGetAttGrpByPath(&VN_ATD, "LIGHTS"), nullptr) << "a path starts at the top";
    EXPECT_EQ(VN_attdictAttributeGetByName(&VN_ATD, "lost"), nullptr) << "its group was never declared";

    const VN_Attribute *colour = VN_attdictAttributeGetByName(&VN_ATD, "colour");
    EXPECT_EQ(colour->owner, chapter(VN_CHAP_LIGHTS));
    EXPECT_STREQ(colour->description, "Red, green\nand blue");
    EXPECT_EQ(VN_attdictAttributeGetByIndex(&VN_ATD, &colour->index), colour);
    // The file lists the curves as 24, 22, 23 with the names b, r, g. Sorted by type they are 22,
    // 23, 24, so green, 23, is at position 1.
    EXPECT_EQ(VN_attdictFindFcurve(&VN_ATD, VN_FCV_LIGHT_COLOUR_GREEN), 1) << "sorted by type";
    EXPECT_STREQ(VN_attdictGetNameFromFcurve(&VN_ATD, VN_FCV_LIGHT_COLOUR_GREEN), "g");
    // Here the order of the file counts: the curve of an attribute is the one listed first, blue,
    // although red has the lowest type.
    EXPECT_EQ(VN_attdictGetFcurveFromAttId(&VN_ATD, VN_ATTR_LIGHT_COLOUR), VN_FCV_LIGHT_COLOUR_BLUE);

    int relation, group, rule, component;
    VN_attdictGetInfoFromFcurve(&VN_ATD, VN_FCV_LIGHT_COLOUR_RED, &relation, &group, &rule, &component);
    EXPECT_EQ(relation, VN_ATTR_LIGHT_COLOUR);
    // Components are counted from 1 in the order of the file: b is 1, r is 2 and g is 3.
    EXPECT_EQ(component, 2);
    // Each attribute that was kept also makes a rule that leads to chapter 1, the animation.
    // General isn't a chapter, so its attribute has the source -1. INF becomes 32767, and "lost"
    // makes no rule.
    EXPECT_EQ(describeRules(),
              (Lines{"4001 kind -1:0>1:0 rank 0 fanout 1", "2130 colour 6:1>1:0 rank 11 fanout 3",
                     "2131 cone 6:0>1:0 rank 12 fanout 32767"}));
}

// A file that is cut short is read up to that point.
TEST_F(RelationFile, ACutFileDoesNoHarm)
{
    // Steps of 7 cut the text within words, numbers and quotes, beginning with an empty file. Each
    // read also meets what the shorter ones have left behind.
    for (size_t length = 0; length < attributes.size(); length += 7)
        read(attributes.substr(0, length));
}

TEST_F(RelationFile, RangesHoldTheirNearestInnerBounds)
{
    // An excluded bound is moved inwards, by 1 for INT and by 0.0001 for FLT: (0,10) becomes 1 to
    // 9 or 0.0001 to 9.9999. The kind is 0 without a bound, 1 for a plain one and 2 for one marked
    // with "~".
    const struct {
        const char *typeAndRange;
        int minKind;
        float min;
        int maxKind;
        float max;
    } cases[] = {
        {"INT (0,10)", 1, 1, 1, 9},      {"FLT (0,10)", 1, 0.0001f, 1, 9.9999f},
        {"FLT [-1,]", 1, -1, 0, 0},      {"FLT [~0,~100]", 2, 0, 2, 100},
        {"FLT [~,5)", 0, 0, 1, 4.9999f}, {"FLT [0,~]", 0, 0, 0, 0}, // [0,~] is no range, nor are the next two
        {"FLT 0,1", 0, 0, 0, 0},         {"FLT [0,1", 0, 0, 0, 0},
    };
    for (const auto &[typeAndRange, minKind, min, maxKind, max] : cases) {
        std::string line = std::string("1 x R N ") + typeAndRange + " PARAM 0 1 0 1 x ";
        FILE *file = fmemopen(line.data(), line.size(), "r");
        // This has no initial values, so the reader must set the kinds and bounds itself, even
        // where the range is unusable. Such a range doesn't make the reading fail.
        VN_Attribute attrib;
        ASSERT_TRUE(vn_readAttribute(file, &attrib, false)) << typeAndRange;
        fclose(file);

        EXPECT_EQ(attrib.minKind, minKind) << typeAndRange;
        EXPECT_EQ(attrib.maxKind, maxKind) << typeAndRange;
        EXPECT_FLOAT_EQ(attrib.min, min) << typeAndRange;
        EXPECT_FLOAT_EQ(attrib.max, max) << typeAndRange;
        vn_freeAttribute(&attrib);
    }
}

// In the resource file, the first result stands for all results. Curves of a lattice are related to the lattice.
TEST_F(RelationFile, OperatorsMakeARuleForEachArgument)
{
    read("SREL3.5 ENUM_VALUES EndOfENUM_VALUES ELEMENTS_ATTRIBUTES EndOfELEMENTS_ATTRIBUTES OPERATORS\n"
         "OPERATOR 210 lattice NODE RENDERING\n"
         "  RES 1 out MODELS GEOM 106\n"
         "  RES 2 other MODELS TRANSFO 9\n"
         "  ARG 1 in MODELS TRANSFO 1 2 0 0 0 0\n"
         "  ARG 2 in LATTICES PARAM 1 INF 1 0 0 0\n"
         "  OAT 211 keys RWA N FLT - GEOM 10 1 1 66 ltnode\n"
         "EndOfOPERATOR\n"
         "OPERATOR 300 material\n"
         "  RES 1 out MODELS RENDER 10\n"
         "  ARG 1 in MATERIALS PARAM 10 INF 0 1 0 0\n"
         "EndOfOPERATORS\n");

    // The rank 106 comes from the first result and is used for both arguments. The attribute
    // "keys" starts from the lattice, chapter 5, and not from the result, chapter 8. The last
    // operator is kept although it lacks its own end word.
    EXPECT_EQ(describeRules(),
              (Lines{"210 lattice 8:2>8:1 rank 106 fanout 2", "210 lattice 8:2>5:0 rank 106 fanout 32767",
                     "211 keys 5:2>1:0 rank 10 fanout 1", "300 material 8:3>7:0 rank 10 fanout 32767"}));
    EXPECT_EQ(VN_reldictGetRelRenderFlag(&rules, VN_REL_NODE_LATTICE), 1);
    EXPECT_EQ(VN_reldictGetRelRenderFlag(&rules, VN_REL_MODEL_MATERIAL), 0);
}

TEST_F(RelationFile, AnEffectJoinsEachResultWithEachArgument)
{
    // Keywords and chapter names may be in any case, and MAX may be left out. "out" and "src"
    // appear twice, with different groups, and count as two instances of one parameter.
    ASSERT_TRUE(readEffect("res out Models geom N - \"Pick the  result\" MAX inf\n"
                           "RES out MODELS TRANSFO N - -\n"
                           "NEWRES mask MODELS PARAM TREE - \"\"\n"
                           "Arg src models GEOM 1 B - - MAX 3\n"
                           "ARG src MODELS TRANSFO 0 N - -\n"
                           "ARG ref * PARAM 0 N - -\n"
                           "oat amount rwa flt [0,1]\n"
                           "_END\n"));

    const int i = VN_reldictGetRelIndexFromName(&rules, "Model", "twist");
    ASSERT_EQ(i, 0);
    // Three results times three arguments. The results change fastest: rules 0 to 2 belong to the
    // first argument, 3 to 5 to the second and 6 to 8 to the third.
    EXPECT_EQ(rules.count, 9);
    EXPECT_EQ(VN_reldictGetNbRes(&rules, i), 3);
    EXPECT_EQ(VN_reldictGetNbDistinctRes(&rules, i), 2);
    EXPECT_EQ(VN_reldictGetNbResInstances(&rules, i), 2);
    // The next result with another name is "mask", at 2. For the arguments it is "ref", whose
    // rules start at 6.
    EXPECT_EQ(VN_reldictGetNextDistinctRes(&rules, i), 2);
    EXPECT_EQ(VN_reldictGetNbArgs(&rules, i), 3);
    EXPECT_EQ(VN_reldictGetNbDistinctArgs(&rules, i), 2);
    EXPECT_EQ(VN_reldictGetNbArgInstances(&rules, i), 2);
    EXPECT_EQ(VN_reldictGetNextDistinctArg(&rules, i), 6);
    EXPECT_EQ(VN_reldictOpParamInstanceGetGrp(&rules, i, 1, 0), VN_RELGR_TRANSFO);

    // The two blanks in the message are joined into one. A "-" gives a null pointer instead of a
    // text.
    EXPECT_STREQ(VN_reldictGetResPickMessage(&rules, i), "Pick the result");
    EXPECT_STREQ(VN_reldictGetResPickMessage(&rules, 2), "") << "empty, not absent";
    EXPECT_EQ(VN_reldictGetArgPickMessage(&rules, i), nullptr);
    // The last parameter selects the result, 1, or the argument, 0. Rule 3 belongs to the second
    // instance of "src", which has no MAX and so gets 1.
    EXPECT_EQ(VN_reldictGetMaxFanout(&rules, i, 1), 32767);
    EXPECT_EQ(VN_reldictGetMaxFanout(&rules, i, 0), 3);
    EXPECT_EQ(VN_reldictGetMaxFanout(&rules, 3, 0), 1);
    EXPECT_EQ(VN_reldictIsNewSrc(&rules, 2), 1);
    EXPECT_NE(VN_attdictGetAttGrpByPath(&VN_ATD, "Model/twist"), nullptr);
}

TEST_F(RelationFile, AnEffectWithClashingNamesIsRefused)
{
    // The last three texts fail for an unknown group, a MAX that is no number, and two attributes
    // with the same name. All cases use the same effect name, so the accepted one also shows that
    // the refused ones before it don't block that name.
    const struct {
        const char *text;
        int read;
    } cases[] = {
        {"RES a MODELS GEOM N - - RES a MODELS GEOM N - - _END ", 0},     // twice with the same group
        {"RES a MODELS GEOM N - - NEWRES a MODELS PARAM N - - _END ", 0}, // both existing and new
        {"RES a MODELS GEOM N - - ARG b MODELS GEOM 0 N - - RES c MODELS GEOM N - - _END ", 0}, // result after argument
        {"RES a MODELS GEOM N - - ARG a MODELS GEOM 0 N - - _END ", 1},    // changed in place
        {"NEWRES a MODELS GEOM N - - ARG a MODELS GEOM 0 N - - _END ", 0}, // a new model can't be an argument
        {"RES a MODELS SHAPELY N - - _END ", 0},
        {"RES a MODELS GEOM N - - MAX many _END ", 0},
        {"RES a MODELS GEOM N - - OAT x R FLT - OAT x R INT - _END ", 0},
    };
    for (const auto &[text, read] : cases)
        EXPECT_EQ(readEffect(text), read) << text;
}
