// Relations between the objects of a scene: materials and textures, shaders, constructions, constraints.

#include <functional>
#include <memory>

#include "core/construction/curve_users.h"
#include "core/construction/skinning.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/deform/wave.h"
#include "core/geometry/spline.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/system/alloc.h"
#include "tests/database/current_scene.h"

namespace
{

// A scene with one model and one object of each kind that can give it its look. The objects are
// members of the fixture, and the dictionary merely refers to them.
class Appearance : public CurrentScene
{
  protected:
    __VN_Material material = {};
    __VN_LclMap map = {};
    __VN_Texture3D solid = {};
    light spot = {};
    __VN_Model *model = nullptr;

    // The base class comes first, since the elements below go into the dictionary that it
    // provides.
    void SetUp() override
    {
        CurrentScene::SetUp();
        model = addModel("box");
        add(VN_CHAP_MATERIALS, "red", &material);
        add(VN_CHAP_TEXTURES2D, "map", &map);
        add(VN_CHAP_TEXTURES3D, "solid", &solid);
        // Both elements share one light object. Only the pair relation tells the lamp, at index 0,
        // from its aim, at index 1.
        const int own = add(VN_CHAP_LIGHTS, "lamp", &spot), interest = add(VN_CHAP_LIGHTS, "aim", &spot);
        VN_elemdictAddRelation(dict, &VN_RD, own, interest, VN_REL_LIGHT_PAIR, 1, 0);
    }
};

TEST_F(Appearance, IsStoredWhileItLasts)
{
    // The selection of a light is kept by the element of its aim and not by that of the lamp, so
    // the last case looks there.
    __VN_Elem *const box = vn_elementOf(model), *red = elem(VN_CHAP_MATERIALS, 0),
                     *aim = elem(VN_CHAP_LIGHTS, 1);
    // The owner is the element whose forward relations are read. It is the box for links made on
    // the model and the material for local textures, which are set without naming a model.
    const struct {
        __VN_Elem *owner;
        const char *relation;
        std::function<void()> set, relax;
    } cases[] = {
        {box, "300 red", [&] { VN_edModelSetMaterial(model, &material); },
         [&] { VN_edModelRelaxMaterial(model, &material); }},
        {box, "400 map", [&] { VN_edModelSetGTexture2D(model, &map); },
         [&] { VN_edModelRelaxGTexture2D(model, &map); }},
        {box, "500 solid", [&] { VN_edModelSetGTexture3D(model, &solid); },
         [&] { VN_edModelRelaxGTexture3D(model, &solid); }},
        {red, "401 map", [&] { VN_edModelSetLTexture2D(&material, &map); },
         [&] { VN_edModelRelaxLTexture2D(&material, &map); }},
        {red, "501 solid", [&] { VN_edModelSetLTexture3D(&material, &solid); },
         [&] { VN_edModelRelaxLTexture3D(&material, &solid); }},
        {aim, "2200 box", [&] { VN_edModelSetLigSelection(&spot, model); },
         [&] { VN_edModelRemoveLigSelection(&spot, model); }},
    };
    for (const auto &given : cases) {
        given.set();
        EXPECT_EQ(given.relation, relations(given.owner));
        given.relax();
        // Three cases share the box and two share the material, so a relation left behind would
        // also spoil the next comparison.
        EXPECT_EQ("", relations(given.owner));
    }
}

// Stored scenes may contain the relation of a reflection map, although no command makes it.
TEST_F(Appearance, AReflectionMapLeavesNothingBehind)
{
    // One map plays two parts here, as local texture and as reflection map, and so gets two
    // relations from the same material.
    material.reflectionMap = &map;
    for (const int id : {VN_REL_LOCAL_TEXTURE2D, VN_REL_REFLECTION_TEXTURE})
        VN_elemdictAddRelation(dict, &VN_RD, 0, 0, id, 1, 0);
    ASSERT_EQ("401 map, 402 map", relations(elem(VN_CHAP_MATERIALS, 0)));
    // Only the local texture is relaxed, yet 402 has to go together with 401, or the material
    // would keep a relation to a map it has given up.
    VN_edModelRelaxLTexture2D(&material, &map);
    EXPECT_EQ("", relations(elem(VN_CHAP_MATERIALS, 0)));
}

TEST_F(Appearance, AWaveServesOneModel)
{
    __VN_Model *other = addModel("ball");
    wave_list_struct wave = {};
    add(VN_CHAP_WAVES, "wave", &wave);
    // The flag in the wave picks the relation: 600 for a single node, 601 for a branch. It must
    // stay the same between linking and unlinking, which is why it is set at the top of the round.
    for (const int branch : {0, 1}) {
        wave.isBranch = branch;
        VN_edModelLinkWave(model, &wave);
        // The wave is taken already, so this second link is refused and the first one stays in
        // place.
        VN_edModelLinkWave(other, &wave);
        // A link shows up twice among the forward relations, so unlinking has to remove two
        // entries.
        EXPECT_EQ(branch ? "601 wave, 601 wave" : "600 wave, 600 wave", relations(vn_elementOf(model)));
        EXPECT_EQ("", relations(vn_elementOf(other)));
        VN_edModelUnlinkWave(model, &wave);
        EXPECT_EQ("", relations(vn_elementOf(model)));
    }
}

// Adds shaders to the scene above. The objects belong to the fixture, because several owners may
// refer to one shader and none of them can be the one to delete it.
class Shaders : public Appearance
{
  protected:
    std::vector<std::unique_ptr<__VN_UDF>> made;

    // The result stays valid until the fixture is destroyed, so tests may go on using a shader
    // after its element has gone.
    __VN_UDF *shader(const char *name, VN_ChapKind kind = VN_CHAP_MATERIAL_SHADERS)
    {
        __VN_UDF *udf = made.emplace_back(new __VN_UDF()).get();
        udf->name = strdup(name);
        udf->chapterId = chapter(kind);
        // No element yet; adding the shader to an owner gives it one.
        udf->elemIndex = -1;
        return udf;
    }

    void TearDown() override
    {
        // The scene goes first, since its elements refer to the shaders until then. The names come
        // from strdup and need free, which deleting the shaders would not do for them.
        Appearance::TearDown();
        for (const auto &udf : made)
            free(udf->name);
    }
};

TEST_F(Shaders, OneInstanceMayServeSeveralOwners)
{
    __VN_Material other = {};
    add(VN_CHAP_MATERIALS, "blue", &other);
    __VN_UDF *udf = shader("gloss");
    // The red material comes twice on purpose. Its second turn must add neither another element
    // nor another relation, so two relations are left after three calls.
    for (__VN_Material *owner : {&material, &other, &material})
        VN_edAddUDF(owner, chapter(VN_CHAP_MATERIALS), udf);
    // Without an owner the chapter has to be that of the scenes, as in the next test. Here nothing
    // is added, and no second name appears in the list.
    VN_edAddUDF(/*owner=*/nullptr, chapter(VN_CHAP_MATERIALS), shader("nobody's"));

    EXPECT_EQ("gloss1", names(VN_CHAP_MATERIAL_SHADERS));
    // Read from the side of the shader, which lists its owners in the order in which they came.
    EXPECT_EQ("550 red, 550 blue", relations(elem(VN_CHAP_MATERIAL_SHADERS, 0), false));
    EXPECT_EQ(1, elem(VN_CHAP_MATERIAL_SHADERS, 0)->dirty); // since it was renamed

    // The slot of the element stays, shown as "-", so the indexes of later elements would not
    // move. The relations of its owners must go with it.
    VN_edDisposeUDF(udf, chapter(VN_CHAP_MATERIAL_SHADERS));
    EXPECT_EQ("-", names(VN_CHAP_MATERIAL_SHADERS));
    EXPECT_EQ("", relations(elem(VN_CHAP_MATERIALS, 0)));
}

TEST_F(Shaders, TheSceneOwnsSome)
{
    // A shader without an owner belongs to the scene, so the element of the scene has to exist
    // before the shader is added.
    VN_elemdictCreateDefaultDsc(dict);
    VN_edAddUDF(/*owner=*/nullptr, chapter(VN_CHAP_SCENES), shader("lens", VN_CHAP_CAMERA_SHADERS));
    EXPECT_EQ("550 lens1", relations(elem(VN_CHAP_SCENES, 0)));
    // One empty slot, with the number set to 1 in both controls, so that there is something to
    // reset. Afterwards both numbers must be 0 and the array gone.
    VN_defaultControl.tracer.mrlenshd = static_cast<__VN_UDF **>(VN_calloc(1, sizeof(__VN_UDF *)));
    VN_defaultControl.tracer.mrnlnshd = VN_ren.tracer.mrnlnshd = 1;

    VN_edCameraRemoveShader(dict);
    EXPECT_EQ("-", names(VN_CHAP_CAMERA_SHADERS));
    EXPECT_EQ("", relations(elem(VN_CHAP_SCENES, 0)));
    EXPECT_EQ(0, VN_defaultControl.tracer.mrnlnshd + VN_ren.tracer.mrnlnshd);
    EXPECT_EQ(nullptr, VN_defaultControl.tracer.mrlenshd);
}

TEST_F(Shaders, AnotherInstanceTakesTheElementOver)
{
    __VN_UDF *old = shader("gloss"), *next = shader("matt");
    VN_edAddUDF(&material, chapter(VN_CHAP_MATERIALS), old);
    VN_edReplaceUDF(old, next, chapter(VN_CHAP_MATERIALS)); // refused: this is no chapter of shaders
    EXPECT_EQ("gloss1", names(VN_CHAP_MATERIAL_SHADERS));

    // Different bits on the two shaders: the element ends up with 4 and 1 together, which is 5, so
    // neither change is lost.
    old->dirty = 4;
    next->dirty = 1;
    VN_edReplaceUDF(old, next, chapter(VN_CHAP_MATERIAL_SHADERS));
    EXPECT_EQ("550 matt", relations(elem(VN_CHAP_MATERIALS, 0)));
    // The element is handed over and not made anew. It keeps its index, and with it the relation
    // from the material, while its name becomes that of the new shader.
    EXPECT_EQ(elem(VN_CHAP_MATERIAL_SHADERS, 0), vn_elementOf(next));
    EXPECT_EQ(5, elem(VN_CHAP_MATERIAL_SHADERS, 0)->dirty);
}

TEST_F(Shaders, TellTheElementsOfAParameter)
{
    __VN_UDF *udf = shader("gloss");
    VN_edAddUDF(&material, chapter(VN_CHAP_MATERIALS), udf);
    // Without a relation for this parameter the answer is a null pointer and not an empty text.
    EXPECT_EQ(nullptr, VN_getRelationList(udf, chapter(VN_CHAP_MODELS), 3));

    __VN_Model *ball = addModel("ball");
    VN_DbListNode *node = vn_elementOf(ball)->listNode;
    // The full name is not derived by itself, so it is formed again once the prefix is in place.
    node->prefix = strdup("toys");
    node->fullName = VN_dbFormatFullName(node);
    // The last argument is the number of the parameter. The box is related to 4 and then to 3, and
    // the list for 3 must name it once, after the ball, which was added earlier.
    VN_elemdictAddUDFElemRelation(udf, dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS), 3);
    VN_elemdictAddUDFElemRelation(udf, dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), 4);
    VN_elemdictAddUDFElemRelation(udf, dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), 3);
    char *text = VN_getRelationList(udf, chapter(VN_CHAP_MODELS), 3);
    EXPECT_STREQ("toys-ball box", text);
    // The text is made for the caller, who has to free it.
    free(text);
}

// Four models in a fixed order: the result first, then the curves a, b and c. The result owns the
// relations, and the curves are what it is built from.
class Construction : public CurrentScene
{
  protected:
    __VN_Model *result = nullptr;
    std::vector<__VN_Model *> curves;

    void SetUp() override
    {
        CurrentScene::SetUp();
        result = addModel("result");
        for (const char *name : {"a", "b", "c"})
            curves.push_back(addModel(name));
    }

    // Counts relations in the group of constructions. Each relation is stored twice, under two rules.
    int count(int id)
    {
        return VN_elemdictRelationsCount(dict, vn_elementOf(result), /*fwd=*/1, VN_RELGR_GEOM,
                                         /*otherGroup=*/-1, id, -1);
    }
};

TEST_F(Construction, IsStoredOnceWithItsData)
{
    // The record is allocated and not a local, because it passes to the relation and the test does
    // not free it.
    auto *data = static_cast<VN_RelAnimBoolData *>(VN_calloc(1, sizeof(VN_RelAnimBoolData)));
    VN_edModelSetBoolean(result, curves[0], curves[1], data);
    // Two operands under two rules make four relations.
    EXPECT_EQ("245 a, 245 a, 245 b, 245 b", relations(vn_elementOf(result)));
    const VN_RelList &group = vn_elementOf(result)->forward.groups[VN_RELGR_GEOM];
    // Only the first of the four holds the record. If the others pointed to it too, it would have
    // several owners.
    for (int i = 0; i < group.nbRels; ++i)
        EXPECT_EQ(i == 0 ? data : nullptr, group.rels[i]->data);

    // Without a path there is only the profile, so the two rules give two relations.
    VN_edModelSetExtrusion(result, curves[2], /*path=*/nullptr, nullptr);
    EXPECT_EQ(2, count(VN_REL_EXTRUDED_SURFACE));

    auto *skin = static_cast<__VN_SkinningData *>(VN_calloc(1, sizeof(__VN_SkinningData)));
    // This number tells how many entries of the array are read, so the array must have at least
    // that many. Three curves under two rules give the 6 below.
    skin->NB_SPLINE = 3;
    VN_edModelSetSkinning(result, curves.data(), skin);
    EXPECT_EQ(6, count(VN_REL_SKINNED_SURFACE));
}

TEST_F(Construction, EndsWithAGenerator)
{
    VN_edModelSetExtrusion(result, curves[0], curves[1], nullptr);
    // The path alone is deleted, but an extrusion cannot do without it, so the relation to the
    // profile goes as well.
    VN_edRelaxRelFromDelModel(curves[1], VN_REL_EXTRUDED_SURFACE);
    EXPECT_EQ(0, count(VN_REL_EXTRUDED_SURFACE));

    // When a curve is deleted, a surface trimmed by three curves loses one relation. With two curves left, it keeps
    // both.
    for (__VN_Model *curve : curves) {
        curve->type = VN_MODELTYPE_NURBS_CURVE;
        // The relations are added by hand here, so both rules have to be written out to get the
        // usual double entry.
        for (const int rule : {1, 2})
            VN_elemdictAddRelation(dict, &VN_RD, result->elem, curve->elem, VN_REL_TRIM_OR_PROJECTION, rule,
                                   0);
    }
    VN_edRelaxRelFromDelModel(curves[1], VN_REL_TRIM_OR_PROJECTION);
    EXPECT_EQ("257 a, 257 a, 257 c, 257 c", relations(vn_elementOf(result)));
    // Only c would be left now, and one curve is not enough to trim by. Its two entries go along
    // with those of a.
    VN_edRelaxRelFromDelModel(curves[0], VN_REL_TRIM_OR_PROJECTION);
    EXPECT_EQ("", relations(vn_elementOf(result)));
    // The type was changed for the relations only, so it is put back before the fixture takes the
    // models down.
    for (__VN_Model *curve : curves)
        curve->type = VN_MODELTYPE_NULL;
}

TEST_F(Construction, TellsWhichCurvesExtrusionsRunAlong)
{
    EXPECT_EQ(0, VN_splineIsInExtRel(curves[1]));
    VN_edModelSetExtrusion(result, curves[0], curves[1], nullptr);
    // Being the profile is not enough; only the last of the three models, the path, counts.
    EXPECT_EQ(0, VN_splineIsInExtRel(curves[0]));
    EXPECT_EQ(1, VN_splineIsInExtRel(curves[1]));
    // Now curve a has both parts: profile of the first extrusion and path of the second. The
    // search must not stop at the first relation it meets.
    VN_edModelSetExtrusion(addModel("second"), curves[2], curves[0], nullptr);
    EXPECT_EQ(1, VN_splineIsInExtRel(curves[0])) << "and is a profile elsewhere";
}

TEST_F(Construction, FreezesWithoutTouchingHierarchies)
{
    // A child makes curve a part of a hierarchy, which keeps it from being deleted as a generator.
    addModel("knob", curves[0]);
    VN_edModelSetExtrusion(result, curves[0], /*path=*/nullptr, nullptr);
    VN_edFreezeConstructFromModel(result, VN_REL_REVOLVED_SURFACE,
                                  /*deleteGenerators=*/1); // nothing happens: it is no revolution
    EXPECT_EQ(2, count(VN_REL_EXTRUDED_SURFACE));

    // The refusal is only reported on stderr, so the stream has to be captured before the call.
    testing::internal::CaptureStderr();
    VN_edFreezeConstructFromModel(result, VN_REL_EXTRUDED_SURFACE, /*deleteGenerators=*/1);
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find(
                                     "Cannot delete generators that are in a hierarchy."));
    // The freeze itself still happens: the result loses its relations, while the curve and its
    // knob stay in the scene.
    EXPECT_EQ(0, count(VN_REL_EXTRUDED_SURFACE));
    EXPECT_EQ("result a b c knob", names(VN_CHAP_MODELS));
}

TEST_F(Construction, FittingsAreToldApart)
{
    // The order matters, as the loops pick an entry by 2 * curve + branch. For a curve and no
    // branch that is 2, the fitting of a node to a curve.
    const int ids[] = {VN_REL_NODE_SURFACE_FITTING, VN_REL_BRANCH_SURFACE_FITTING, VN_REL_NODE_CURVE_FITTING,
                       VN_REL_BRANCH_CURVE_FITTING};
    for (const int curve : {0, 1})
        for (const int branch : {0, 1}) {
            VN_edModelSetFitting(result, curves[0], curve, branch);
            EXPECT_EQ(2, count(ids[2 * curve + branch]));
            VN_edModelRelaxFitting(result, curve, branch);
            EXPECT_EQ(0, count(ids[2 * curve + branch]));
        }
}

class Constraint : public CurrentScene
{
};

TEST_F(Constraint, TellsACameraFromItsInterest)
{
    VN_Camera camera = {};
    __VN_Model *goal = addModel("goal"), *model = addModel("model");
    // Camera and interest share one object, as with lights. The type passed to the calls is
    // therefore what tells which of the two is meant.
    const int own = add(VN_CHAP_CAMERAS, "camera", &camera), aim = add(VN_CHAP_CAMERAS, "aim", &camera);
    VN_elemdictAddRelation(dict, &VN_RD, own, aim, VN_REL_CAMERA_PAIR, 1, 0);

    // Whichever end is constrained, the relation is kept by the element of the interest. The id
    // tells the two apart, 1111 for the camera and 1116 for the interest, except for the up
    // vector, which has the same id for both.
    const struct {
        VN_GrafType type;
        int kind;
        const char *relation;
    } cases[] = {{VN_GRAF_CAMERA, 0, "1111 goal"},
                 {VN_GRAF_CAMERA_INTEREST, 0, "1116 goal"},
                 {VN_GRAF_CAMERA, VN_REL_UP_VECTOR_CONSTRAINT, "1117 goal"},
                 {VN_GRAF_CAMERA_INTEREST, VN_REL_UP_VECTOR_CONSTRAINT, "1117 goal"}};
    for (const auto &given : cases) {
        EXPECT_EQ(1,
                  VN_edElementSetConstraint(&camera, given.type, goal, VN_GRAF_MODEL, given.kind, nullptr));
        EXPECT_EQ(given.relation, relations(elem(VN_CHAP_CAMERAS, aim)));
        EXPECT_EQ(1, VN_edElementRelaxConstraint(&camera, given.type, given.kind));
        EXPECT_EQ("", relations(elem(VN_CHAP_CAMERAS, aim)));
    }

    // A constraint to the interest refers to the element of the interest, and one to the camera to that of the camera.
    VN_edElementSetConstraint(model, VN_GRAF_MODEL, &camera, VN_GRAF_CAMERA_INTEREST,
                              VN_REL_POSITION_CONSTRAINT, nullptr);
    VN_edElementSetConstraint(model, VN_GRAF_MODEL, &camera, VN_GRAF_CAMERA, VN_REL_POSITION_CONSTRAINT,
                              nullptr);
    EXPECT_EQ("111 aim, 111 camera", relations(vn_elementOf(model)));
}

TEST_F(Constraint, RefusesWhatCannotBeHeld)
{
    light sun = {};
    __VN_Model *goal = addModel("goal");
    add(VN_CHAP_LIGHTS, "sun", &sun);
    // The sun has an element, and still it is refused because of its type. Relaxing it must report
    // 0 too.
    EXPECT_EQ(0, VN_edElementSetConstraint(&sun, VN_GRAF_SUN, goal, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT,
                                           nullptr));
    EXPECT_EQ(0, VN_edElementSetConstraint(nullptr, VN_GRAF_MODEL, goal, VN_GRAF_MODEL,
                                           VN_REL_POSITION_CONSTRAINT, nullptr));
    EXPECT_EQ(0, VN_edElementRelaxConstraint(&sun, VN_GRAF_SUN, VN_REL_POSITION_CONSTRAINT));
}

TEST_F(Constraint, ATangentHasTwoRelationsAndOneRecord)
{
    __VN_Model *model = addModel("model"), *path = addModel("path");
    int data = 0;
    VN_edElementSetConstraint(model, VN_GRAF_MODEL, path, VN_GRAF_MODEL, VN_REL_TANGENT_CONSTRAINT, &data);
    EXPECT_EQ("124 path, 124 path", relations(vn_elementOf(model)));
    // The group is read directly, since the text form shows two equal entries and not which of
    // them holds the record.
    const VN_RelList &group = vn_elementOf(model)->forward.groups[VN_RELGR_TRANSFO];
    EXPECT_EQ(&data, group.rels[0]->data);
    EXPECT_EQ(nullptr, group.rels[1]->data);
    // The record is a local variable, so the relation must let go of it before the scene is taken
    // down and its relations are disposed of.
    group.rels[0]->data = nullptr;
}

TEST_F(Constraint, EachDynamicKindHasItsRelation)
{
    __VN_Model *body = addModel("body"), *force = addModel("force"), *stranger = newModel("stranger");
    // The loop relies on the ids from the first to the last dynamic constraint following each
    // other without gaps.
    for (int id = VN_REL_DEFAULT_GRAVITY; id <= VN_REL_DYNAMIC_OBSTACLE; ++id) {
        const int kind = vn_relGetDynConsType(id);
        VN_edSelectDynaConstraint(body, force, kind);
        EXPECT_EQ(std::to_string(id) + " force", relations(vn_elementOf(body)));
        VN_edRelaxDynaConstraint(body, force, kind);
        // This model was not added to the scene as the others were, and nothing relaxes it again.
        // The check after the loop shows that no relation came of it, as the force has none left.
        VN_edSelectDynaConstraint(stranger, force, kind);
    }
    EXPECT_EQ("", relations(vn_elementOf(body)) + relations(vn_elementOf(force), false));
    EXPECT_EQ(-1, vn_relGetDynConsType(VN_REL_MODEL_DYNAMICS));

    // The force comes first in the call, but the relation is kept by the body.
    VN_edElementSetDynamics(force, body);
    EXPECT_EQ("800 body", relations(vn_elementOf(body)));
    VN_edElementRelaxDynamics(force, body);
    EXPECT_EQ("", relations(vn_elementOf(body)));
}

} // namespace
