#include "scene_fixture.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "core/database/attdict.h"

// The resource file that the program starts with. Whoever edits it learns here what the code relies on.
class RelationResource : public SceneTest
{
  protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        ASSERT_EQ(VN_dbLoadRelationDictionary(&dict, &VN_RD, "rsrc/Relations.rsrc", 1), 1);
        ASSERT_EQ(dict.nbChapters, 33) << "a chapter's name is misspelt";
    }
};

TEST_F(RelationResource, HoldsTheRelationsThatTheCodeMakes)
{
    const int any = -10;
    const int models = chapter(VN_CHAP_MODELS), cameras = chapter(VN_CHAP_CAMERAS),
              lights = chapter(VN_CHAP_LIGHTS);
    const int materials = chapter(VN_CHAP_MATERIALS), textures = chapter(VN_CHAP_TEXTURES2D);
    const int solids = chapter(VN_CHAP_TEXTURES3D), waves = chapter(VN_CHAP_WAVES),
              shapes = chapter(VN_CHAP_SHAPES);
    const int clusters = chapter(VN_CHAP_CLUSTERS), lattices = chapter(VN_CHAP_LATTICES);
    const int selections = chapter(VN_CHAP_NSELECTIONS), animation = chapter(VN_CHAP_ANIMATION);

    const struct {
        std::vector<int> ids;
        int source, group, dest;
    } cases[] = {
        {{110, 117, 118, 119, 120, 121, 127, 150, 206}, models, VN_RELGR_TRANSFO, models},
        {{800, 801, 802, 803, 804, 805, 806, 807, 112}, models, VN_RELGR_TRANSFO, models},
        {{102, 103, 111, 114, 115, 116, 124}, models, VN_RELGR_TRANSFO, any},
        {{1110}, cameras, VN_RELGR_TRANSFO, cameras},
        {{1111, 1116, 1117}, cameras, VN_RELGR_TRANSFO, any},
        {{1112, 1114}, cameras, VN_RELGR_TRANSFO, models},
        {{2110}, lights, VN_RELGR_TRANSFO, lights},
        {{2111, 2116}, lights, VN_RELGR_TRANSFO, any},
        {{2112, 2114}, lights, VN_RELGR_TRANSFO, models},
        {{612}, waves, VN_RELGR_TRANSFO, models},
        {{207, 220, 221, 230, 231, 239, 245, 246, 247, 250, 251, 252, 253, 255, 256, 257, 260},
         models,
         VN_RELGR_GEOM,
         models},
        {{200}, models, VN_RELGR_GEOM, shapes},
        {{700, 280, 281}, models, VN_RELGR_GEOM, clusters},
        {{210, 215}, models, VN_RELGR_GEOM, lattices},
        {{600, 601}, models, VN_RELGR_GEOM, waves},
        {{300}, models, VN_RELGR_RENDER, materials},
        {{400}, models, VN_RELGR_RENDER, textures},
        {{500}, models, VN_RELGR_RENDER, solids},
        {{401, 402}, materials, VN_RELGR_RENDER, textures},
        {{501}, materials, VN_RELGR_RENDER, solids},
        {{2200}, lights, VN_RELGR_RENDER, models},
        {{550, 551}, any, VN_RELGR_RENDER, any},
        {{10000, 10001}, selections, VN_RELGR_PARAM, any},
        {{15000}, models, VN_RELGR_PARAM, animation},
        {{15005}, textures, VN_RELGR_PARAM, animation},
        {{20000, 20002}, models, VN_RELGR_CUSTOM, models},
        {{20010}, any, VN_RELGR_PARAM, any},
        {{-102, -103, -106}, models, VN_RELGR_TRANSFO, models},
        {{-104, -105, -107}, models, VN_RELGR_GEOM, models},
        {{-400}, textures, VN_RELGR_PARAM, textures},
    };
    for (const auto &[ids, source, group, dest] : cases)
        for (const int id : ids) {
            int srcChapter, dstChapter, srcGroup;
            ASSERT_TRUE(VN_reldictGetRelAttributes(&VN_RD, id, 1, 0, &srcChapter, &dstChapter, &srcGroup,
                                                   nullptr, nullptr, nullptr))
                << id;
            EXPECT_EQ(srcChapter, source) << id;
            EXPECT_EQ(srcGroup, group) << id;

            EXPECT_EQ(dstChapter, dest) << id;
        }
}

// The scene is evaluated by type: a node for each run of equal ids in order of rank.
TEST_F(RelationResource, GivesEachTypeAPlaceOfItsOwn)
{
    std::map<int, int> lastOf;                // id, last rule
    std::map<std::array<int, 3>, int> ofRank; // chapter, group, rank; id
    for (int i = 0; i < VN_RD.count; ++i) {
        const VN_RelRule &rule = VN_RD.rules[i];
        const auto last = lastOf.find(rule.id);
        if (last != lastOf.end()) {
            EXPECT_EQ(last->second, i - 1) << "the rules of " << rule.id << " lie apart";
            EXPECT_EQ(VN_reldictGetRelRank(&VN_RD, rule.id), rule.rank) << rule.id << " has two ranks";
        }
        lastOf[rule.id] = i;

        EXPECT_TRUE(rule.srcGroup >= 0 && rule.srcGroup < 6 && rule.dstGroup >= 0 && rule.dstGroup < 6)
            << rule.id;
        if (rule.rank == 0 || rule.srcChapter < 0)
            continue; // never stored
        const auto [taken, isFree] = ofRank.insert({{rule.srcChapter, rule.srcGroup, rule.rank}, rule.id});
        EXPECT_TRUE(isFree || taken->second == rule.id || (taken->second == 246 && rule.id == 247))
            << rule.id << " has the rank of " << taken->second;
    }
}

// An f-curve is tied to its element under a fixed rule of the attribute's relation type.
TEST_F(RelationResource, EveryCurveFindsItsRelation)
{
    std::set<int> seen;
    std::set<std::string> names;
    for (int i = 0; i < VN_ATD.nbFcvs; ++i) {
        const int type = VN_ATD.fcvIndex[i].id;
        EXPECT_TRUE(seen.insert(type).second) << type << " belongs to two attributes";
        EXPECT_TRUE(type > 0 && type < 568 && type != 566) << type;

        const std::string name = VN_attdictGetNameFromFcurve(&VN_ATD, type);
        EXPECT_TRUE(names.insert(name).second) << name << " names two curves";
        EXPECT_TRUE(name.size() <= 8 && name.find_first_of("_.-,") == name.npos) << name;

        int relation, group, rule, component, destination;
        VN_attdictGetInfoFromFcurve(&VN_ATD, type, &relation, &group, &rule, &component);
        EXPECT_TRUE(VN_reldictGetRelAttributes(&VN_RD, relation, rule, 0, nullptr, &destination, nullptr,
                                               nullptr, nullptr, nullptr))
            << name;
        EXPECT_EQ(destination, chapter(VN_CHAP_ANIMATION)) << name;
        const bool animatable = VN_ATD.attribs[VN_ATD.fcvIndex[i].attrib].access & 4;
        EXPECT_TRUE(!animatable || VN_attdictGetChapidFromFcurve(&VN_ATD, type) != -1) << name;
    }
}

static void checkConditions(const __VN_AttribGroup &group)
{
    if (group.cond) {
        EXPECT_GE(group.cond->attrib, 0) << group.name;
        EXPECT_EQ(group.cond->nbValues, 1) << group.name;
        EXPECT_GE(group.cond->values[0], 0) << group.name;
    }
    EXPECT_NE(group.nbAttribs, 0) << group.name;
    for (int i = 0; i < group.nbSubs; ++i)
        checkConditions(group.subs[i]);
}

TEST_F(RelationResource, NamesOfAttributesAreUniqueAndConditionsKnown)
{
    std::set<std::string> names;
    for (int i = 0; i < VN_ATD.nbAttribs; ++i) {
        std::string name = VN_ATD.attribs[i].name;
        std::transform(name.begin(), name.end(), name.begin(), tolower);
        EXPECT_TRUE(names.insert(name).second) << name;
        EXPECT_NE(VN_ATD.attribs[i].enumType, -1) << name << " has no enumerated type";
    }
    for (int i = 0; i < VN_ATD.nbGroups; ++i)
        checkConditions(VN_ATD.groups[i]);
}

TEST_F(RelationResource, HoldsTheGroupsWithAccessors)
{
    int bound = 0;
    std::vector<__VN_AttribGroup *> open;
    for (int i = 0; i < VN_ATD.nbGroups; ++i)
        open.push_back(&VN_ATD.groups[i]);
    while (!open.empty()) {
        __VN_AttribGroup *group = open.back();
        open.pop_back();
        bound += group->getValue != VN_dummyAttrGetValue;
        for (int i = 0; i < group->nbSubs; ++i)
            open.push_back(&group->subs[i]);
    }
    EXPECT_EQ(bound, 27);
}
