#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile/load_elements.h"
#include "core/matter/light_types.h"
#include "core/system/read_file.h"
#include "tests/database/saved_scene.h"

namespace
{

class AnimationFiles : public SavedScene
{
  protected:
    // The contents of an animation file, element by element, with the type of each curve: "car<-1: 139 111#0=196; ...".
    // For a curve that switches a relation, the relation's id and number come first.
    std::string contents(const char *file)
    {
        VN_HierAnim *anim = vn_elemdictReadHierAnimFile(dict, (folder / "db/ANIMATION" / file).c_str());
        if (!anim)
            return "no file";
        std::string text;
        for (int i = 0; i < anim->nbElems; ++i) {
            const VN_HierAnimElem &entry = anim->elems[i];
            text += std::string(i ? "; " : "") + entry.name + "<" + std::to_string(entry.fth) + ":";
            for (int item = 0; item < entry.nbItems; ++item) {
                auto *curve = static_cast<fcurve *>(entry.data[item]);
                text += " ";
                if (entry.relid[item] >= 0)
                    text += std::to_string(entry.relid[item]) + "#" + std::to_string(entry.occid[item]) + "=";
                text += std::to_string(curve->type);
                if (!entry.act[item])
                    text += "off";
                VN_fcurveDispose(&curve);
            }
        }
        VN_hieranimDispose(anim);
        ::free(anim);
        return text;
    }

    bool write(__VN_Elem *anim, __VN_Elem *owner)
    {
        VN_dbSetChapter(db, "ANIMATION");
        VN_dbfilepathBuild(db);
        const std::string path = std::string(db->curChapPath) + anim->listNode->fullName;
        return vn_elemdictWriteAnimFile(dict, path.c_str(), anim, owner, chapter(VN_CHAP_MODELS));
    }

    int indexOf(fcurve *curve) { return VN_elemdictFindElemByData(dict, chapter(VN_CHAP_ANIMATION), curve); }

    // Adds a relation. switched: a curve switches it on and off, else it is always active.
    VN_ARelation *relate(__VN_Model *from, __VN_Model *to, int id, bool switched, int serial = -1)
    {
        const int inModels = chapter(VN_CHAP_MODELS);
        VN_elemdictAddSerialRelation(dict, &VN_RD, inModels, inModels, VN_RELGR_TRANSFO, VN_RELGR_TRANSFO,
                                     vn_elementOf(from)->index, vn_elementOf(to)->index, id, serial, 1, 0,
                                     nullptr, 1, 0);
        VN_ARelation *made = VN_elemdictGetRelationFromIds(dict, vn_elementOf(from), id, inModels,
                                                           vn_elementOf(to)->index, serial);
        if (switched)
            made->fcvElem = indexOf(animate(from, VN_FCV_ACTIVATION_CURVE, 1));
        return made;
    }
};

TEST_F(AnimationFiles, ListAHierarchyWithItsCurves)
{
    __VN_Model *car = newModel("car"), *front = newModel("front", car), *wheel = newModel("wheel", front);
    __VN_Model *back = newModel("back", car), *road = show("road"), *path = show("path"),
               *pond = show("pond");
    VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    animate(wheel, VN_FCV_MODEL_TRANSLATION_X, 2);
    animate(car, VN_FCV_MODEL_TRANSLATION_X, 1);
    VN_elemdictGetCurRelation(dict, vn_elementOf(car), /*fwd=*/1, VN_RELGR_TRANSFO)->active = 0;

    // The second of three constraints is always active. The third must still be found as the third.
    relate(back, road, VN_REL_POSITION_CONSTRAINT, /*switched=*/true);
    relate(back, path, VN_REL_POSITION_CONSTRAINT, /*switched=*/false);
    relate(back, pond, VN_REL_POSITION_CONSTRAINT, /*switched=*/true);

    // Both relations of an expression have its curve, which is identified by the driven parameter.
    VN_ExprRelData driven = {};
    driven.fcvType = VN_FCV_MODEL_TRANSLATION_Y;
    VN_ARelation *expression = relate(front, road, VN_REL_EXPRESSION_LINK, /*switched=*/true, 7),
                 *input = relate(front, path, VN_REL_EXPRESSION_LINK, /*switched=*/false, 7);
    expression->data = input->data = &driven;
    input->fcvElem = expression->fcvElem;

    __VN_Elem *file = elem(VN_CHAP_ANIMATION, 0);
    ASSERT_TRUE(write(file, vn_elementOf(car)));
    EXPECT_EQ("car1.1-0<-1: 139off; back1.1-0<0: 111#0=196 111#2=196; "
              "front1.1-0<0: 20010#140=196; wheel1.1-0<2: 139",
              contents("car1.1-0.ani"));
    expression->data = input->data = nullptr;

    // Without an owner, the file contains what it was loaded with.
    VN_HierAnim *own = vn_animationOf(file);
    VN_hieranimAddElem(own, "ghost", -1);
    VN_hieranimAddItem(own, VN_hieranimAddElem(own, "hand", 0), 0, -1, -1, 1,
                       elem(VN_CHAP_ANIMATION, 1)->data);
    ASSERT_TRUE(write(file, nullptr));
    EXPECT_EQ("ghost<-1:; hand<0: 139", contents("car1.1-0.ani"));
}

// Old files begin with the list. Whether a file is complete can only be seen from its records.
TEST_F(AnimationFiles, MayLackTheirHeaderButNoPartOfARecord)
{
    animate(show("car"), VN_FCV_MODEL_TRANSLATION_X, 1);
    ASSERT_TRUE(write(elem(VN_CHAP_ANIMATION, 0), elem(VN_CHAP_MODELS, 0)));
    const std::string path = folder / "db/ANIMATION/car1.1-0.ani", content = read(path.c_str());

    const auto isWhole = [&](const std::string &bytes) {
        std::ofstream(path, std::ios::binary) << bytes;
        vn_fileWasCut = false;
        contents("car1.1-0.ani");
        return !vn_fileWasCut;
    };
    const std::string old = content.substr(88);
    EXPECT_TRUE(isWhole(content));
    EXPECT_TRUE(isWhole(old));
    EXPECT_EQ("car1.1-0<-1: 139", contents("car1.1-0.ani"));
    const size_t list = old.find(std::string("\0\2\xFF\xFF\0\0", 6)) + 6;
    for (size_t length = 0; length < old.size(); ++length)
        EXPECT_EQ(length == list, isWhole(old.substr(0, length))) << length;
    EXPECT_FALSE(isWhole(std::string(old.size(), '\0')));
}

// Files of structure keys have no type for switches.
TEST_F(AnimationFiles, OfStructureKeysHoldSwitchesAsNumbers)
{
    VN_newLight(VN_LIGHT_POINT);
    const std::string path = folder / "db/STRUCT_KEYS/lamp.1-0.key";
    const int lights = chapter(VN_CHAP_LIGHTS);
    VN_elemdictSaveHierStructKey(path.c_str(), dict, &dict->chapters[lights], db, lights,
                                 elem(VN_CHAP_LIGHTS, 0));

    VN_HierAnim *pose = vn_elemdictReadHierAnimFile(dict, path.c_str());
    ASSERT_TRUE(pose && pose->nbElems == 1);
    float visible = -1;
    for (int i = 0; i < pose->elems[0].nbItems; ++i)
        if (VN_hieranimGetType(&pose->elems[0], i) == VN_FCV_LIGHT_VISIBLE)
            visible = static_cast<VN_HaStaticVal *>(pose->elems[0].data[i])->value;
    EXPECT_EQ(1, visible);
    VN_hieranimDispose(pose);
    ::free(pose);
}

// Files number the elements in 16 bits, so in a huge hierarchy only animated elements and their fathers are listed.
TEST_F(AnimationFiles, OfHugeHierarchiesListWhatMoves)
{
    __VN_Model *root = show("root");
    const int models = chapter(VN_CHAP_MODELS);
    for (int i = 0; i < 33000; ++i) {
        const int index = add(VN_CHAP_MODELS, "part", nullptr);
        VN_elemdictAddRelation(dict, &VN_RD, index, i == 32999 ? index - 1 : vn_elementOf(root)->index,
                               VN_REL_PARENT_LINK, 1, 0);
    }
    __VN_Elem *part = VN_elemdictGetElem(dict, models, 33000);
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr);
    VN_elemdictUpdateHierInfo(dict, models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    VN_edFcvAdd(curve, part, models, part->index);
    ASSERT_TRUE(write(elem(VN_CHAP_ANIMATION, 0), vn_elementOf(root)));
    EXPECT_EQ("root1.1-0<-1:; part.1-0<0:; part.1-0<1: 139",
              contents((std::string(elem(VN_CHAP_ANIMATION, 0)->listNode->fullName) + ".ani").c_str()));
}

} // namespace
