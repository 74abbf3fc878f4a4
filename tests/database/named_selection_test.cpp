/*
 * Models are selected in the graph list, stored as the content of a named selection, and selected
 * again through it. The fixture's create() does the first two steps, so it replaces whatever was
 * selected before. Further tests number the tags that models get from selections of the user tag
 * type, and save and reload a scene whose selection also holds a curve.
 */
#include "core/model/named_selection.h"

#include "core/anim/fcurve_types.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "tests/database/saved_scene.h"

namespace
{

struct NamedSelections : SavedScene {
    // The models must already be in the list, since the node found is used at once. An empty
    // argument just clears the selection.
    void selectOnly(std::initializer_list<__VN_Model *> selected)
    {
        VN_graflistUnselectAll(list);
        for (__VN_Model *model : selected)
            VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    }
    // The content is taken from what is selected at that moment, so the members have to be
    // selected first, and they stay selected afterwards.
    __VN_GrafNode *create(const char *name, VN_NselType type, std::initializer_list<__VN_Model *> members)
    {
        selectOnly(members);
        __VN_GrafNode *node = vn_nselectionCreate(strdup(name), type);
        EXPECT_EQ(vn_nselectionSetContent(node, {true, false, false}, 1), 1);
        return node;
    }
    std::string selected() const
    {
        std::string names;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (node->selected)
                names += std::string(VN_grafnodeGetName(node)) + " ";
        return names;
    }
};

} // namespace

TEST_F(NamedSelections, SelectWhatTheyHold)
{
    __VN_Model *a = show("a"), *b = show("b");
    show("c");
    // A scratch list with a selected curve stands in as VN_scngl while the selection is created.
    // It is cleared before the former list returns.
    VN_GrafList *const former = std::exchange(VN_scngl, &VN_grafLists[size_t(VN_grafListAdd())]);
    VN_graflistAddData(VN_scngl, animate(a, VN_FCV_MODEL_TRANSLATION_X, 5), VN_GRAF_FCURVE, VN_ADD_UNSELECTED)
        ->selected = VN_SELECTED_NODE;
    __VN_GrafNode *both = create("both", VN_NSEL_SELECTION, {a, b});
    VN_graflistClear(VN_scngl);
    VN_scngl = former;
    EXPECT_EQ(relations(vn_elementOf(vn_selectionOf(both))), "10000 b1, 10000 a1") << "without the curve";
    const std::string names = selected();
    selectOnly({});
    VN_nselectionSelectContent(both, VN_SELECT_ON);
    EXPECT_EQ(selected(), names);
    EXPECT_EQ(list->multiSelect, 1);
    VN_nselectionSelectContent(both, VN_SELECT_TOGGLE);
    EXPECT_EQ(selected(), "");

    // The toggle has left nothing selected, so the new content is empty.
    vn_nselectionSetContent(both, {true, false, false},
                            /*isNew=*/0); // a selection without content is deleted
    EXPECT_EQ(this->names(VN_CHAP_NSELECTIONS), "-");
}

TEST_F(NamedSelections, NumberTheTagsOfModels)
{
    __VN_Model *a = show("a"), *b = show("b"), *c = show("c");
    create("plain", VN_NSEL_SELECTION, {c});
    create("first", VN_NSEL_USERTAG, {a});
    __VN_GrafNode *gone = create("gone", VN_NSEL_USERTAG, {a, b, c});
    create("last", VN_NSEL_USERTAG, {a, b});
    VN_graflistDeleteGrafnode(list, gone);

    // "plain" has another type and "gone" is deleted, so two tags remain: "first" is 0 and "last"
    // is 1.
    EXPECT_EQ(VN_tagMdlUpdate(), 2);
    ASSERT_EQ(a->tags, 2);
    // Checks both entries at once: 0 + 10 * 1 = 10, so the tags are in ascending order.
    EXPECT_EQ(a->tagData[0] + 10 * a->tagData[1], 10);
    ASSERT_EQ(b->tags, 1);
    EXPECT_EQ(b->tagData[0], 1);
    EXPECT_EQ(c->tags, 0);
    VN_tagMdlRm();
    EXPECT_EQ(a->tagData, nullptr);
}

// This includes curves, which have no names in files
TEST_F(NamedSelections, ComeBackWithTheirScene)
{
    nameScene("held");
    __VN_Model *a = show("a"), *b = show("b");
    animate(a, VN_FCV_MODEL_ROTATION_X, 1);
    fcurve *curve = animate(b, VN_FCV_MODEL_ROTATION_Y, 2);
    animate(b, VN_FCV_MODEL_ROTATION_Z, 3);
    create("tag", VN_NSEL_USERTAG, {b});
    __VN_GrafNode *node = create("mixed", VN_NSEL_SELECTION, {a});
    // create() leaves curves out, so this member is added as a relation by hand. It is the second
    // of three curves, and a mix-up on loading would show in its type.
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapter(VN_CHAP_NSELECTIONS), chapter(VN_CHAP_ANIMATION),
                                     vn_elementOf(vn_selectionOf(node))->index, vn_elementOf(curve)->index,
                                     VN_REL_SELECTION_MEMBER, 1, 0, nullptr, 1);
    save(db);
    clearScene();
    ASSERT_EQ(load(db, "held.1-0"), 1);

    ASSERT_EQ(names(VN_CHAP_NSELECTIONS), "mixed tag");
    // After loading, "mixed" is at position 0 and "tag" at 1, although "tag" was created first.
    EXPECT_EQ(vn_selectionOf(elem(VN_CHAP_NSELECTIONS, 1))->type, VN_NSEL_USERTAG);
    const std::vector<__VN_Elem *> curves =
        vn_relationTargets(dict, elem(VN_CHAP_NSELECTIONS, 0), VN_RELGR_PARAM, VN_REL_SELECTION_MEMBER,
                           chapter(VN_CHAP_ANIMATION));
    ASSERT_EQ(curves.size(), 1u);
    EXPECT_EQ(vn_curveOf(curves[0])->type, VN_FCV_MODEL_ROTATION_Y);
}
