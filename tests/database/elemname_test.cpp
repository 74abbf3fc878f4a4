/*
 * Checks how names are compared, how free names are made and what a change of name does to other
 * elements. A new name is only proposed: it counts as taken once an element bears it, so the tests
 * add the element before they ask again. VN_elemdictChangeName builds the full name anew from
 * prefix, name and version, and refuses one that another element of the chapter has. The last test
 * is about the database path that list nodes carry.
 */
#include "scene_fixture.h"

#include <string>

#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile/load_steps.h"

using Names = SceneTest;

TEST(NameOrder, PutsTheUnderscoreBeforeHexadecimalDigits)
{
    const struct {
        const char *a, *b;
        // Below zero if a comes first. An underscore comes before digits and before letters such
        // as f and g, but after X, and a name comes before its own continuation.
        int sign;
    } cases[] = {{"a_b", "a1b", -1}, {"a_b", "afb", -1}, {"a_b", "aXb", 1}, {"a_b", "agb", -1},
                 {"ab", "abc", -1},  {"ab", "ab", 0},    {"b", "a", 1},     {"", "_", -1}};
    for (const auto &[a, b, sign] : cases) {
        // Only the sign of the result counts, so it is reduced to -1, 0 or 1. The swapped call
        // must give the opposite sign.
        EXPECT_EQ((VN_compareElemName(a, b) > 0) - (VN_compareElemName(a, b) < 0), sign) << a << ' ' << b;
        EXPECT_EQ((VN_compareElemName(b, a) > 0) - (VN_compareElemName(b, a) < 0), -sign) << b << ' ' << a;
    }
}

TEST_F(Names, ANewNameFollowsTheGreatestNumber)
{
    for (const char *name :
         {"light", "light2", "lightbulb", "cube1", "cube7", "a12b3", "x999999999999", "lamp999999999"})
        addModel(name);
    const int chap = chapter(VN_CHAP_MODELS);
    const struct {
        // Digits at the end of the base are cut off first: cube12 becomes cube, whose greatest
        // number is 7, hence cube8. Digits right behind the base count even if more text follows,
        // so a12b3 counts as 12 for "a" and gives a13, but as 3 for "a12b" and gives a12b4.
        // lightbulb has no number behind "light" and doesn't count.
        const char *base, *expected;
    } cases[] = {
        {"light", "light3"},       {"cube12", "cube8"}, {nullptr, "obj1"}, {"a", "a13"},
        {"a12b", "a12b4"},         {"x5", "x1"}, // numbers that long don't count
        {"lamp", "lam1"},          // the next number would be too long to count, so the same name would be given again
        {"big cube", "big_cube1"}, // blanks are replaced, as in the names of elements
    };
    for (const auto &[base, expected] : cases)
        EXPECT_STREQ(VN_elemdictGetNewName(&dict, chap, base), expected);

    free(VN_CHAP_MODELS, 4); // cube7
    // The freed cube7 no longer counts, which leaves cube1 as the greatest.
    EXPECT_STREQ(VN_elemdictGetNewName(&dict, chap, "cube"), "cube2");

    // Other elements have greater numbers for a while, as copies do.
    const struct {
        // Each step adds a name, asks for the next, renames an element and asks again. In the
        // first one cube9 leads to cube10. Once it is called cube3, the greatest number is 3 and
        // cube4 follows, so a greatest number remembered from before must be able to fall.
        const char *added, *then, *renamed, *to, *next;
    } steps[] = {{"cube9", "cube10", "cube9", "cube3", "cube4"},
                 {"cube8", "cube9", "cube8", "bench", "cube4"},
                 {"cube6", "cube7", "cube3", "door", "cube7"},
                 {"cube20", "cube21", "cube6", "cube5", "cube21"},
                 {"gate", "cube21", "cube20", "roof", "cube6"}};
    for (const auto &[added, then, renamed, to, next] : steps) {
        addModel(added);
        EXPECT_STREQ(VN_elemdictGetNewName(&dict, chap, "cube"), then) << added;
        const int slot = VN_elemdictFindElemByNameOnly(&dict, chap, nullptr, renamed, -1, /*loadedOnly=*/0);
        EXPECT_EQ(VN_elemdictChangeName(&dict, chap, model(slot), nullptr, to), 1);
        EXPECT_STREQ(VN_elemdictGetNewName(&dict, chap, "cube"), next) << renamed << " is called " << to;
    }

    // Prefixes are numbered in the same way: car3 is in use, so car4 is next.
    add(VN_CHAP_MODELS, "wheel", nullptr, "car3");
    EXPECT_STREQ(VN_elemdictGetNewPrefix(&dict, chap, "car"), "car4");
}

// Two elements with one name would share a file. A long name must be cut before its number, not in it.
TEST_F(Names, ANewNameStaysNewWhenItIsLong)
{
    const std::string base(120, 'n');
    std::string last;
    // One digit can tell only nine names apart, from 1 to 9. Twelve rounds go beyond that, so
    // making room for a single digit isn't enough.
    for (int i = 0; i < 12; ++i) {
        const std::string name = VN_elemdictGetNewName(&dict, chapter(VN_CHAP_MODELS), base.c_str());
        EXPECT_LE(name.size(), 99u);
        EXPECT_EQ(VN_elemdictFindElemByNameOnly(&dict, chapter(VN_CHAP_MODELS), nullptr, name.c_str(), -1, 0),
                  -1);
        addModel(name.c_str());
    }
}

TEST_F(Names, ATakenNameIsRefused)
{
    const int chap = chapter(VN_CHAP_MODELS);
    addModel("wheel");
    addModel("door");
    // Settled, so that it shows whether a call counts as a change.
    model(1)->isNew = VN_ELEM_SETTLED;

    EXPECT_EQ(VN_elemdictChangeName(&dict, chap, model(1), nullptr, "wheel"), 0);
    EXPECT_STREQ(model(1)->listNode->fullName, "door.1-0");
    // Its own name isn't taken by another element, so this succeeds but changes nothing.
    EXPECT_EQ(VN_elemdictChangeName(&dict, chap, model(1), nullptr, "door"), 1);
    EXPECT_EQ(model(1)->isNew, VN_ELEM_SETTLED) << "nothing changed";

    // With a prefix the name wheel is free again, as the full names differ. The blank in the
    // prefix is replaced, and the element counts as made once more.
    EXPECT_EQ(VN_elemdictChangeName(&dict, chap, model(1), "old car", "wheel"), 1);
    EXPECT_STREQ(model(1)->listNode->fullName, "old_car-wheel.1-0");
    EXPECT_EQ(model(1)->isNew, VN_ELEM_MADE);
    EXPECT_EQ(VN_elemdictChangeName(&dict, chap, model(1), nullptr, "gate"), 1);
    EXPECT_STREQ(model(1)->listNode->fullName, "gate.1-0");
    EXPECT_EQ(VN_elemdictChangeName(&dict, chap, model(0), nullptr, "gate"), 0) << "an empty prefix is none";

    add(VN_CHAP_MODELS, "gate", nullptr, "old");
    // Without a name the old one stays, and without a prefix the old prefix goes. That would give
    // gate.1-0, which element 1 has by now.
    EXPECT_EQ(VN_elemdictChangeName(&dict, chap, model(2), nullptr, nullptr), 0)
        << "without its prefix it would be the other one";
    EXPECT_STREQ(model(2)->listNode->fullName, "old-gate.1-0");
}

TEST_F(Names, ASceneGivesItsNameToAllWithoutPrefix)
{
    const int scene = add(VN_CHAP_SCENES, "no_name");
    addModel("free");
    addModel("shared");
    add(VN_CHAP_MODELS, "wheel", nullptr, "car");
    add(VN_CHAP_PICTURES, "sky");
    model(1)->shared = 1;

    // Only "free" takes the name of the scene as its prefix. The shared model is left alone,
    // car-wheel has a prefix already, and the picture stays as it is although it has none.
    VN_elemdictChangeName(&dict, chapter(VN_CHAP_SCENES), elem(VN_CHAP_SCENES, scene), /*prefix=*/nullptr,
                          "town");
    EXPECT_STREQ(model(0)->listNode->fullName, "town-free.1-0");
    EXPECT_STREQ(model(1)->listNode->fullName, "shared.1-0");
    EXPECT_STREQ(model(2)->listNode->fullName, "car-wheel.1-0");
    EXPECT_STREQ(elem(VN_CHAP_PICTURES, 0)->listNode->fullName, "sky.1-0");
}

TEST_F(Names, AHierarchySharesThePrefixOfItsRoot)
{
    addModel("car");
    addModel("wheel");
    addRule(VN_REL_PARENT_LINK, 1, 1);
    VN_elemdictAddRelation(&dict, &rules, 1, 0, VN_REL_PARENT_LINK, 1, 0);
    // Has to come before the renaming, so that the wheel is known to belong to the car.
    VN_elemdictUpdateHierInfo(&dict, chapter(VN_CHAP_MODELS), VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);

    // The name stays the same and only the prefix is new. The wheel takes over the prefix and
    // keeps its own name.
    VN_elemdictChangeName(&dict, chapter(VN_CHAP_MODELS), model(0), "red", "car");
    EXPECT_STREQ(model(1)->listNode->fullName, "red-wheel.1-0");
}

TEST_F(Names, ADatabaseThatGoesLeavesNoPathBehind)
{
    char gone[] = "/data/gone", kept[] = "/data/kept";
    addModel("a");
    // Reaches only the elements that exist by now. The second model is added afterwards and gets
    // its path by hand.
    vn_elemdictSetOriginDB(&dict, gone);
    addModel("b");
    model(1)->listNode->origin = kept;
    // Both start as settled, so a model that counts as made below got that state from the reset.
    VN_elemdictSetNewFlag(&dict, /*from=*/-1, VN_ELEM_SETTLED);

    // The path is handed over as another string with the same text, so paths must be compared by
    // content, not by address.
    vn_elemdictResetOriginDB(&dict, "/data/gone");
    EXPECT_EQ(model(0)->listNode->origin, nullptr);
    EXPECT_EQ(model(0)->isNew, VN_ELEM_MADE) << "must be written again";
    EXPECT_EQ(model(1)->listNode->origin, kept);
    EXPECT_EQ(model(1)->isNew, VN_ELEM_SETTLED);
}
