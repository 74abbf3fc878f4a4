/*
 * Tests the text list of shaders, the copying of shaders between materials, and the controls that
 * edit shader slots in a dialog. The dialog functions are defined here on maps with the item
 * number as key: a test writes into texts what a person would type, and reads back which items
 * were set or ghosted. The maps are global and aren't cleared between tests. Shaders come from the
 * fixture's helper and are left to its TearDown.
 */
#include <gtest/gtest.h>

#include <stdlib.h>

#include <map>
#include <string>
#include <vector>

#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/udf.h"
#include "core/ui/dialog.h"
#include "core/ui/textlist.h"
#include "tests/database/current_scene.h"

// A dialog of texts and switches, by item.
static std::map<int, std::string> texts;
// Reading an item that was never set gives 0 and adds it to the map.
static std::map<int, int> states, ghosts;

// Hands out a separate copy from strdup, which is an empty string and not null for an item without
// text.
void VN_getTexed(__VN_Dialog *, int item, char **text)
{
    *text = strdup(texts[item].c_str());
}
void VN_setTexed(__VN_Dialog *, int item, const char *text)
{
    texts[item] = text;
}
void VN_setStateItem(__VN_Dialog *, int item, int state)
{
    states[item] = state;
}
void VN_setStateGhost(__VN_Dialog *, int item, int ghost)
{
    ghosts[item] = ghost;
}

namespace
{

class Shaders : public CurrentScene
{
  protected:
    void TearDown() override
    {
        CurrentScene::TearDown();
        VN_udfDisposeAll();
    }

    static __VN_UDF *shader(const char *name, VN_ChapKind kind = VN_CHAP_MATERIAL_SHADERS, int active = 0)
    {
        __VN_UDF *made = VN_udfAllocate();
        VN_udfSetName(made, name);
        made->chapterId = chapter(kind);
        made->active = int16_t(active);
        return made;
    }

    // Joins the lines with a bar after each. The entries must go on for one more than count, with
    // a null text as the end mark.
    static std::string lines(const VN_Textlist *list)
    {
        std::string all;
        for (int i = 0; i < list->count; ++i)
            all += std::string(list->entries[i].text) + "|";
        EXPECT_EQ(nullptr, list->entries[list->count].text);
        return all;
    }
};

} // namespace

TEST_F(Shaders, ListsEndWithALineToAddOne)
{
    __VN_UDF *glass = shader("glass", VN_CHAP_MATERIAL_SHADERS, 1), *nameless = shader(nullptr),
             *own = shader("own");
    // An internal shader is listed without the brackets that show whether a shader is active.
    own->internal = 1;
    __VN_UDF *instances[] = {glass, nullptr, nameless};
    const std::string g = "[X]    glass|", n = "[ ]    <<no name>>|", o = "       own|",
                      end = "       << Empty >>|";

    // A negative count gives no list at all, while the null instance in the next call is just
    // skipped.
    EXPECT_EQ(nullptr, VN_shdlistFill(instances, -1));
    VN_Textlist *list = VN_shdlistFill(instances, 3);
    EXPECT_EQ(g + n + end, lines(list));
    // The new line goes before the closing one, at index 2.
    EXPECT_EQ(1, VN_shdlistAdd(list, own));
    EXPECT_EQ(g + n + o + end, lines(list));
    EXPECT_EQ(own, list->entries[2].user);

    VN_shdlistMoveup(list, 0);
    VN_shdlistMoveup(list, 3); // neither the first line nor the last one moves
    VN_shdlistMoveup(list, 2);
    EXPECT_EQ(g + o + n + end, lines(list));
    EXPECT_EQ(1, VN_shdlistDelete(list, 0));
    // Three lines are left after the first deletion, so index 3 is out of range.
    EXPECT_EQ(0, VN_shdlistDelete(list, 3));
    VN_shdlistModify(list, 1, glass);
    EXPECT_EQ(o + g + end, lines(list));

    for (int i = 0; i < list->count; ++i)
        free(list->entries[i].text);
    free(list->entries);
    free(list);
}

TEST_F(Shaders, AMaterialGetsCopiesInTheSlotsOfTheirKinds)
{
    __VN_Material *from = VN_materialAllocate(), *to = VN_materialAllocate();
    const int toElem = add(VN_CHAP_MATERIALS, "to", to);
    // The source has no volume shader, so the copying must leave this one in its slot.
    __VN_UDF *kept = to->volumeShader = shader("fog", VN_CHAP_VOLUME_SHADERS);
    from->shadowShader = shader("dark", VN_CHAP_SHADOW_SHADERS);

    VN_copyMaterialShaders(to, from);
    ASSERT_NE(nullptr, to->shadowShader);
    EXPECT_NE(from->shadowShader, to->shadowShader);
    EXPECT_EQ(kept, to->volumeShader);
    EXPECT_EQ(nullptr, to->materialShader);
    // The copy is an element with its own name, dark1, and the material's element must refer to
    // it.
    EXPECT_EQ("550 dark1", relations(elem(VN_CHAP_MATERIALS, toElem)));

    VN_deleteMaterialShaders(to);
    EXPECT_EQ(nullptr, to->shadowShader);
    EXPECT_EQ("", relations(elem(VN_CHAP_MATERIALS, toElem)));
    free(from);
    free(to);
}

TEST_F(Shaders, DialogWorksOnTheSlotWhoseNameIsEdited)
{
    __VN_UDF *slots[2] = {shader("glass"), nullptr};
    const int32_t chapters = chapter(VN_CHAP_MATERIAL_SHADERS);
    enum { ACTIVE = 10, NAME = 20, CHOOSE = 30, EDIT, REMOVE };
    // Each slot has its own switch and name, items 10 and 20 or 11 and 21, but both share the
    // three buttons. The active text therefore decides which slot the buttons work on.
    VN_UdfUiControls controls[2] = {
        {ACTIVE, NAME, CHOOSE, EDIT, REMOVE, &slots[0], &chapters, nullptr},
        {ACTIVE + 1, NAME + 1, CHOOSE, EDIT, REMOVE, &slots[1], &chapters, nullptr}};
    __VN_Dialog dialog = {};
    dialog.active = -1;

    EXPECT_EQ(1, VN_udfUiHandleAction(&dialog, controls, 2, -1));
    EXPECT_EQ("glass", texts[NAME]);
    EXPECT_EQ("", texts[NAME + 1]);
    EXPECT_EQ(1, ghosts[CHOOSE]); // for which slot?

    dialog.active = NAME - 1; // counted from 0
    EXPECT_EQ(1, VN_udfUiHandleAction(&dialog, controls, 2, ACTIVE));
    EXPECT_EQ(1, states[ACTIVE]);
    EXPECT_EQ(0, ghosts[CHOOSE] + ghosts[EDIT] + ghosts[REMOVE]);

    texts[NAME] = "water";
    // The result is 0 because item 99 belongs to no slot, yet the edited name must be stored.
    EXPECT_EQ(0, VN_udfUiHandleAction(&dialog, controls, 2, 99)); // another item takes the name over
    EXPECT_STREQ("water", VN_udfGetName(slots[0]));

    // Counted from 0, this is item 21, the name of the empty second slot. A shader can be chosen
    // for it, but there is none to remove.
    dialog.active = NAME;
    VN_udfUiHandleAction(&dialog, controls, 2, NAME + 1);
    EXPECT_EQ(0, ghosts[CHOOSE]);
    EXPECT_EQ(1, ghosts[REMOVE]); // nothing there

    dialog.active = NAME - 1;
    // Clearing the name empties the slot.
    texts[NAME] = "";
    EXPECT_EQ(1, VN_udfUiHandleAction(&dialog, controls, 2, NAME));
    EXPECT_EQ(nullptr, slots[0]);
}
