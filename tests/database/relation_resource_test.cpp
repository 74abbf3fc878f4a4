/*
 * Loads the resource file and checks the properties that the rest of the program takes for
 * granted: which chapters a relation joins, how the rules are ordered, and that curves and
 * attributes can be found by name. SetUp fills dict and the globals VN_RD and VN_ATD, and the
 * tests then just read them. The failure messages carry the id or the name of the entry, so a bad
 * line in the resource file can be found from them.
 */
#include "scene_fixture.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/relation_types.h"

// The resource file that the program starts with. These tests check what the code relies on in it.
class RelationResource : public SceneTest
{
  protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        // The path is relative, so the tests have to run in the directory that contains rsrc. If
        // an ASSERT fails here, the body of the test is skipped.
        ASSERT_EQ(VN_dbLoadRelationDictionary(&dict, &VN_RD, "rsrc/Relations.rsrc", 1), 1);
        // The reader makes a new chapter for a name that it doesn't know, so a single misspelling
        // would give 34 instead of 33.
        ASSERT_EQ(dict.nbChapters, 33) << "a chapter's name is misspelt";
    }
};

TEST_F(RelationResource, HoldsTheRelationsThatTheCodeMakes)
{
    // This is the number that the reader stores for "*".
    const int any = -10;
    const int models = chapter(VN_CHAP_MODELS), cameras = chapter(VN_CHAP_CAMERAS),
              lights = chapter(VN_CHAP_LIGHTS);
    const int materials = chapter(VN_CHAP_MATERIALS), textures = chapter(VN_CHAP_TEXTURES2D);
    const int solids = chapter(VN_CHAP_TEXTURES3D), waves = chapter(VN_CHAP_WAVES),
              shapes = chapter(VN_CHAP_SHAPES);
    const int clusters = chapter(VN_CHAP_CLUSTERS), lattices = chapter(VN_CHAP_LATTICES);
    const int selections = chapter(VN_CHAP_NSELECTIONS), animation = chapter(VN_CHAP_ANIMATION);

    // Each row has the ids that share a source chapter, a source group and a destination chapter.
    // When code starts to make a new type of relation, its id belongs in the matching row.
    const struct {
        std::vector<int> ids;
        int source, group, dest;
    } cases[] = {
        {{VN_REL_PARENT_LINK, VN_REL_BOUND_PLANE, VN_REL_PIVOT_PLANE, VN_REL_THREE_POINT_CONSTRAINT,
          VN_REL_IK_GOAL, VN_REL_IK_ORDER, VN_REL_TWO_POINT_CONSTRAINT, VN_REL_SYMMETRY_CONSTRAINT,
          VN_REL_GLOBAL_ENVELOPE},
         models,
         VN_RELGR_TRANSFO,
         models},
        {{VN_REL_MODEL_DYNAMICS, VN_REL_DEFAULT_GRAVITY, VN_REL_GRAVITY_FORCE, VN_REL_POINT_FORCE,
          VN_REL_WIND_FORCE, VN_REL_FAN_FORCE, VN_REL_NAIL_CONSTRAINT, VN_REL_DYNAMIC_OBSTACLE,
          VN_REL_MODEL_PATH},
         models,
         VN_RELGR_TRANSFO,
         models},
        {{VN_REL_POSITION_LIMIT, VN_REL_ROTATION_LIMIT, VN_REL_POSITION_CONSTRAINT,
          VN_REL_ORIENTATION_CONSTRAINT, VN_REL_SCALING_CONSTRAINT, VN_REL_DIRECTION_CONSTRAINT,
          VN_REL_TANGENT_CONSTRAINT},
         models,
         VN_RELGR_TRANSFO,
         any},
        {{VN_REL_CAMERA_PAIR}, cameras, VN_RELGR_TRANSFO, cameras},
        {{VN_REL_CAMERA_CONSTRAINT, VN_REL_INTEREST_CONSTRAINT, VN_REL_CAMERA_UP_VECTOR},
         cameras,
         VN_RELGR_TRANSFO,
         any},
        {{VN_REL_CAMERA_PATH, VN_REL_INTEREST_PATH}, cameras, VN_RELGR_TRANSFO, models},
        {{VN_REL_LIGHT_PAIR}, lights, VN_RELGR_TRANSFO, lights},
        {{VN_REL_LIGHT_CONSTRAINT, VN_REL_LIGHT_INTEREST_CONSTRAINT}, lights, VN_RELGR_TRANSFO, any},
        {{VN_REL_LIGHT_PATH, VN_REL_LIGHT_INTEREST_PATH}, lights, VN_RELGR_TRANSFO, models},
        {{VN_REL_WAVE_PATH}, waves, VN_RELGR_TRANSFO, models},
        {{VN_REL_MODEL_ENVELOPE, VN_REL_NODE_CURVE_FITTING, VN_REL_BRANCH_CURVE_FITTING,
          VN_REL_NODE_SURFACE_FITTING, VN_REL_BRANCH_SURFACE_FITTING, VN_REL_QUICK_STRETCH,
          VN_REL_ANIMATED_BOOLEAN, VN_REL_CLUSTER_CENTRE, VN_REL_CLUSTER_CENTRE_MATRIX,
          VN_REL_EXTRUDED_SURFACE, VN_REL_REVOLVED_SURFACE, VN_REL_SKINNED_SURFACE, VN_REL_FOUR_SIDED_SURFACE,
          VN_REL_SURFACE_ZIP, VN_REL_EXTRACTED_CURVE, VN_REL_TRIM_OR_PROJECTION, VN_REL_INVERTED_MODEL},
         models,
         VN_RELGR_GEOM,
         models},
        {{VN_REL_SHAPE_ANIMATION}, models, VN_RELGR_GEOM, shapes},
        {{VN_REL_MODEL_CLUSTER, VN_REL_MOVED_POINTS, VN_REL_MOVED_DEFINITION},
         models,
         VN_RELGR_GEOM,
         clusters},
        {{VN_REL_NODE_LATTICE, VN_REL_BRANCH_LATTICE}, models, VN_RELGR_GEOM, lattices},
        {{VN_REL_NODE_WAVE, VN_REL_BRANCH_WAVE}, models, VN_RELGR_GEOM, waves},
        {{VN_REL_MODEL_MATERIAL}, models, VN_RELGR_RENDER, materials},
        {{VN_REL_GLOBAL_TEXTURE2D}, models, VN_RELGR_RENDER, textures},
        {{VN_REL_GLOBAL_TEXTURE3D}, models, VN_RELGR_RENDER, solids},
        {{VN_REL_LOCAL_TEXTURE2D, VN_REL_REFLECTION_TEXTURE}, materials, VN_RELGR_RENDER, textures},
        {{VN_REL_LOCAL_TEXTURE3D}, materials, VN_RELGR_RENDER, solids},
        {{VN_REL_SELECTIVE_MODELS}, lights, VN_RELGR_RENDER, models},
        {{VN_REL_SHADER_INSTANCE, VN_REL_SHADER_REFERENCE}, any, VN_RELGR_RENDER, any},
        {{VN_REL_SELECTION_MEMBER, VN_REL_USER_TAG_MEMBER}, selections, VN_RELGR_PARAM, any},
        {{VN_REL_MOD_ANIMATION}, models, VN_RELGR_PARAM, animation},
        {{VN_REL_T2D_ANIMATION}, textures, VN_RELGR_PARAM, animation},
        {{VN_REL_CUSTOM_EFFECT, VN_REL_INSTANCE_MASTER}, models, VN_RELGR_CUSTOM, models},
        {{VN_REL_EXPRESSION_LINK}, any, VN_RELGR_PARAM, any},
        {{VN_REL_ORDER_ROOT_LEAF, VN_REL_ORDER_ROOT_SHAPE, VN_REL_ORDER_SELF_TRANSFO},
         models,
         VN_RELGR_TRANSFO,
         models},
        {{VN_REL_ORDER_SHAPE_MODEL, VN_REL_ORDER_MODEL_SHAPE, VN_REL_ORDER_SHAPE_PARAM},
         models,
         VN_RELGR_GEOM,
         models},
        {{VN_REL_PICTURE_SCRIPT}, textures, VN_RELGR_PARAM, textures},
    };
    for (const auto &[ids, source, group, dest] : cases)
        for (const int id : ids) {
            int srcChapter, dstChapter, srcGroup;
            // Looks at rule 1 of each id, the one that the tests of reconnecting use for their
            // relations too. Without this rule the three variables would have no values, so the
            // test stops there.
            ASSERT_TRUE(VN_reldictGetRelAttributes(&VN_RD, id, 1, 0, &srcChapter, &dstChapter, &srcGroup,
                                                   nullptr, nullptr, nullptr))
                << id;
            EXPECT_EQ(srcChapter, source) << id;
            EXPECT_EQ(srcGroup, group) << id;

            EXPECT_EQ(dstChapter, dest) << id;
        }
}

// The scene is evaluated relation type by relation type. Equal ids must follow each other in the order of ranks, and
// share no rank with others.
TEST_F(RelationResource, GivesEachTypeAPlaceOfItsOwn)
{
    // One pass over the rules fills both maps, so each rule is compared with those before it.
    std::map<int, int> lastOf;                // from the id to its last rule
    std::map<std::array<int, 3>, int> ofRank; // from chapter, group and rank to the id
    for (int i = 0; i < VN_RD.count; ++i) {
        const VN_RelRule &rule = VN_RD.rules[i];
        const auto last = lastOf.find(rule.id);
        if (last != lastOf.end()) {
            // If an id was last seen at 4, its next rule must be at 5; at 6, another type would
            // lie between them.
            EXPECT_EQ(last->second, i - 1) << "the rules of " << rule.id << " lie apart";
            // The rank found by id has to hold for all rules of that id, or the place of the type
            // would be ambiguous.
            EXPECT_EQ(VN_reldictGetRelRank(&VN_RD, rule.id), rule.rank) << rule.id << " has two ranks";
        }
        lastOf[rule.id] = i;

        // Groups are numbered from 0 to 5.
        EXPECT_TRUE(rule.srcGroup >= 0 && rule.srcGroup < 6 && rule.dstGroup >= 0 && rule.dstGroup < 6)
            << rule.id;
        // A negative source is either no chapter, -1, or any chapter, -10. Such rules have no
        // fixed place in one chapter, so their ranks aren't compared.
        if (rule.rank == 0 || rule.srcChapter < 0)
            continue; // relations of this type are never stored
        // The insertion fails when the place is taken, and taken then points to the earlier entry.
        // That is fine if the entry has the same id, since one type may have several rules of
        // equal rank. The one exception is the pair of cluster centre relations, and just with
        // VN_REL_CLUSTER_CENTRE first.
        const auto [taken, isFree] = ofRank.insert({{rule.srcChapter, rule.srcGroup, rule.rank}, rule.id});
        EXPECT_TRUE(isFree || taken->second == rule.id ||
                    (taken->second == VN_REL_CLUSTER_CENTRE && rule.id == VN_REL_CLUSTER_CENTRE_MATRIX))
            << rule.id << " has the rank of " << taken->second;
    }
}

// An f-curve and its element are related by a fixed rule of the attribute's relation type.
TEST_F(RelationResource, EveryCurveFindsItsRelation)
{
    // Both sets span all attributes, because a curve is looked up by its type or its name alone,
    // without the attribute.
    std::set<int> seen;
    std::set<std::string> names;
    for (int i = 0; i < VN_ATD.nbFcvs; ++i) {
        const int type = VN_ATD.fcvIndex[i].id;
        EXPECT_TRUE(seen.insert(type).second) << type << " belongs to two attributes";
        // Valid types run from 1 to 567. The type for custom values must not belong to an
        // attribute of this file.
        EXPECT_TRUE(type > 0 && type < 568 && type != VN_FCV_CUSTOM_VALUE) << type;

        const std::string name = VN_attdictGetNameFromFcurve(&VN_ATD, type);
        EXPECT_TRUE(names.insert(name).second) << name << " names two curves";
        // The full name of a curve joins the owner's name and the curve's name with a dot, and
        // lists of curve names in the file are split at commas. A name that contained such a
        // character couldn't be told from two names.
        EXPECT_TRUE(name.size() <= 8 && name.find_first_of("_.-,") == name.npos) << name;

        int relation, group, rule, component, destination;
        // The relation and the rule found here are passed on to the next call. This proves that
        // the attribute's tables and the rules agree; the group and the component aren't checked.
        VN_attdictGetInfoFromFcurve(&VN_ATD, type, &relation, &group, &rule, &component);
        EXPECT_TRUE(VN_reldictGetRelAttributes(&VN_RD, relation, rule, 0, nullptr, &destination, nullptr,
                                               nullptr, nullptr, nullptr))
            << name;
        EXPECT_EQ(destination, chapter(VN_CHAP_ANIMATION)) << name;
        // Bit 4 of access marks an attribute that can be animated. Other attributes may have
        // curves without belonging to a chapter, for which the lookup gives -1.
        const bool animatable = VN_ATD.attribs[VN_ATD.fcvIndex[i].attrib].access & 4;
        EXPECT_TRUE(!animatable || VN_attdictGetChapidFromFcurve(&VN_ATD, type) != -1) << name;
    }
}

// Goes through a group and everything below it, and ends at groups without subgroups.
static void checkConditions(const __VN_AttribGroup &group)
{
    if (group.cond) {
        // A negative attribute or value means that a name in the condition wasn't found, as with
        // MOON in the test of the file reader, which gives -1. Groups without a condition have a
        // null pointer here.
        EXPECT_GE(group.cond->attrib, 0) << group.name;
        EXPECT_EQ(group.cond->nbValues, 1) << group.name;
        EXPECT_GE(group.cond->values[0], 0) << group.name;
    }
    // This applies to groups at the top as well: a group that does nothing but hold other groups
    // would fail.
    EXPECT_NE(group.nbAttribs, 0) << group.name;
    for (int i = 0; i < group.nbSubs; ++i)
        checkConditions(group.subs[i]);
}

TEST_F(RelationResource, NamesOfAttributesAreUniqueAndConditionsKnown)
{
    std::set<std::string> names;
    for (int i = 0; i < VN_ATD.nbAttribs; ++i) {
        std::string name = VN_ATD.attribs[i].name;
        // Names in the file are matched without regard to case, so two names that differ just in
        // case would clash.
        std::transform(name.begin(), name.end(), name.begin(), tolower);
        EXPECT_TRUE(names.insert(name).second) << name;
        // The value -1 is left when an attribute names an enumeration that the file doesn't
        // define.
        EXPECT_NE(VN_ATD.attribs[i].enumType, -1) << name << " has no enumerated type";
    }
    for (int i = 0; i < VN_ATD.nbGroups; ++i)
        checkConditions(VN_ATD.groups[i]);
}

TEST_F(RelationResource, HoldsTheGroupsWithAccessors)
{
    int bound = 0;
    // A stack of groups still to be visited replaces recursion. The order of the visits doesn't
    // matter, since the groups are just counted. The pointers stay valid because nothing changes
    // the groups meanwhile.
    std::vector<__VN_AttribGroup *> open;
    for (int i = 0; i < VN_ATD.nbGroups; ++i)
        open.push_back(&VN_ATD.groups[i]);
    while (!open.empty()) {
        __VN_AttribGroup *group = open.back();
        open.pop_back();
        // A group without accessors of its own has the dummy function, so the comparison adds 0
        // for it and 1 for the others.
        bound += group->getValue != VN_dummyAttrGetValue;
        for (int i = 0; i < group->nbSubs; ++i)
            open.push_back(&group->subs[i]);
    }
    // The number covers all levels, not just the top. It has to be adapted whenever a group gains
    // or loses its accessors.
    EXPECT_EQ(bound, 27);
}
