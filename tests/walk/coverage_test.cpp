// The walk can only test what its scenes contain. So each relation type and each field of a model's file must occur in
// one of them. When you add a new one, add an object that uses it to makeTiedScene.

#include <gtest/gtest.h>

#include <set>
#include <sstream>
#include <string>

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/model_record.h"
#include "core/database/elementfile/records.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scene_info.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

// Returns relations by their names in the dictionary, and fields by their numbers if a model has another value than a
// new model.
std::set<std::string> occurring()
{
    std::set<std::string> result;
    const VN_ElemDict *dict = vn_currentDict();
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i) {
            const __VN_Elem *elem = dict->chapters[chapter].elems[i];
            for (int group = 0; elem->deleteState == VN_ELEM_LIVE && group < elem->forward.nbGroups; ++group)
                for (int k = 0; k < elem->forward.groups[group].nbRels; ++k)
                    result.insert("relation " + std::to_string(elem->forward.groups[group].rels[k]->id));
        }

    const vn_WithUsersValues users(vn_currentDict());
    __VN_Model *made = VN_modelAllocate("made");
    const vn_ModelRecord plain = vn_modelRecordOf(made);
    VN_modelDispose(&made, VN_WITHOUT_BROTHERS);
    vn_FieldSet fields = 0;
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (__VN_Model *model = vn_modelOf(node))
            fields |= vn_modelRecordDifferences(vn_modelRecordOf(model), plain);
    for (int field = 0; field < 64; ++field)
        if (fields & vn_field(field))
            result.insert("field " + std::to_string(field));
    return result;
}

// Relations that occur only in older files, shader libraries, the evaluation and the spreadsheet
const std::set<int> elsewhere = {VN_REL_GLOBAL_ENVELOPE,  VN_REL_IK_GOAL,          VN_REL_IK_ORDER,
                                 VN_REL_MOVED_POINTS,     VN_REL_MOVED_DEFINITION, VN_REL_REFLECTION_TEXTURE,
                                 VN_REL_SHADER_INSTANCE,  VN_REL_SHADER_REFERENCE, VN_REL_USER_TAG_MEMBER,
                                 VN_REL_CONTROL_VERTICES, VN_REL_ANY_FCURVE,       VN_REL_FCURVE_KEYS};

// Attributes that can't be animated have a number where others have a relation.
bool isOfAttribute(int id)
{
    return id >= VN_ATTR_STATIC && id < VN_REL_SELECTION_MEMBER;
}

} // namespace

TEST(WalkedScenes, HaveAllThatModelsAndRelationsCanBe)
{
    const WalkedProgram &program = walkedProgram();
    ASSERT_TRUE(program.isReady);
    std::set<std::string> occurrences = occurring();
    std::istringstream told(toldByChild([&](std::ostream &text) {
        VN_deleteAll();
        makeTiedScene(program.home);
        for (const std::string &each : occurring())
            text << each << "\n";
    }));
    for (std::string line; getline(told, line);)
        occurrences.insert(line);

    for (int i = 0; i < VN_RD.count; ++i)
        if (const VN_RelRule &rule = VN_RD.rules[i];
            rule.id > 0 && !isOfAttribute(rule.id) && !elsewhere.count(rule.id)) {
            EXPECT_TRUE(occurrences.count("relation " + std::to_string(rule.id)))
                << rule.id << " " << rule.name;
        }
    // Geometry has tests of its own, and father and brother have no record. Fields that are written twice are checked
    // once.
    const std::set<int> others = {0x02, 0x03, 0x0A, 0x0B, 0x1C, 0x1E, 0x20};
    for (const uint16_t code : recordCodes(recordLayout(RECORD_MODEL), 1000))
        if (const int field = code & 0xFF; !others.count(field)) {
            EXPECT_TRUE(occurrences.count("field " + std::to_string(field))) << field;
        }
}
