// Scene files with circular hierarchies and relations. No command makes these, but damaged files can contain them.

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/kinematics/algo_type.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "sceneapi/element.h"
#include "tests/sceneapi/databases.h"

namespace
{

// Adds a database to save into and names the scene "s". The tests load it by that name, which is
// also part of the file name that OfParentsAreBroken edits.
struct Circles : Databases {
    void SetUp() override
    {
        Databases::SetUp();
        shots = makeDatabase("shots");
        ASSERT_EQ(0, QLN_sceneSetName(&other, "s"));
    }

    // Loading makes new objects, so a model has to be found again by its name. Gives the first
    // match, or null if there is none.
    static __VN_Model *model(const QLN_Scene &scene, const char *name)
    {
        const VN_ElemList &models = VN_elemDicts[scene.dictIndex]->chapters[chapters::models];
        for (int i = 0; i < models.nbElems; ++i)
            if (__VN_Model *result = vn_modelOf(models.elems[i]); result && !strcmp(result->name, name))
                return result;
        return nullptr;
    }

    int shots = 0;
};

} // namespace

TEST_F(Circles, OfInstancesAreLoadedEvaluatedAndExpanded)
{
    // `inner` is a part of `loop` and at the same time an instance of it, so following masters and
    // parts never comes to an end.
    __VN_Model *loop = VN_modelAllocate("loop"), *inner = VN_modelAllocate("inner");
    VN_modelCreateParentship(loop, inner);
    add(other, loop);
    qln_inScene(&other, [=] {
        inner->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(inner, loop);
        return 0;
    });
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();

    QLN_Scene scene;
    ASSERT_EQ(0, QLN_sceneCreate(&scene));
    ASSERT_EQ(0, QLN_sceneLoad(&shots, "s", &scene)) << said();
    __VN_Model *loaded = model(scene, "loop");
    ASSERT_NE(loaded, nullptr);
    qln_inScene(&scene, [=] {
        // The circle itself must survive saving and loading; only its evaluation and expansion
        // have to cope with it.
        EXPECT_EQ(VN_modelMasterFromInstance(loaded->son), loaded);
        VN_sceneUpdateItems(1, /*unused=*/1, /*camera=*/nullptr, /*copyBack=*/1);

        __VN_Model *expansion =
            VN_modelExpandAllWithoutGeometry(loaded, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
        // The expansion must end instead of following the circle, and the message must name the
        // instance that it left out.
        EXPECT_EQ(VN_modelNbSubModels(expansion), 1);
        EXPECT_NE(said().find("inside its own master left out: inner"), std::string::npos) << said();
        VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
        return 0;
    });
    EXPECT_EQ(0, QLN_sceneDestroy(&scene));
}

TEST_F(Circles, OfParentsAreBroken)
{
    __VN_Model *father = VN_modelAllocate("father");
    VN_modelCreateParentship(father, VN_modelAllocate("son"));
    add(other, father);
    add(other, VN_modelAllocate("free"));
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();

    // The elements are 0 father, 1 free and 2 son. The son becomes the father of its own father.
    const std::string file = "shots/SCENES/s.1-0.dsc";
    std::string text = read(file);
    // The search fails, and the assertion prints the file, if the elements are ever numbered
    // differently.
    const size_t relation = text.find("2 0 110 ;");
    ASSERT_NE(relation, std::string::npos) << text;
    // The new relation goes in front of the old one, and the line break and spaces after it give
    // the old one its own line again.
    write(file, text.insert(relation, "0 2 110 ;\n       "));

    QLN_Scene scene;
    ASSERT_EQ(0, QLN_sceneCreate(&scene));
    // The status is left unchecked. What counts is that the model outside the circle is loaded and
    // that the scene can be updated.
    QLN_sceneLoad(&shots, "s", &scene);
    EXPECT_NE(model(scene, "free"), nullptr);
    qln_inScene(&scene, [&] {
        VN_sceneUpdateItems(1, /*unused=*/1, /*camera=*/nullptr, /*copyBack=*/1);
        // A null result means that no fault was found, and only null passes this comparison.
        EXPECT_STREQ(VN_graflistFault(vn_currentGrafList()), nullptr);
        return 0;
    });
    EXPECT_EQ(0, QLN_sceneDestroy(&scene));
}
