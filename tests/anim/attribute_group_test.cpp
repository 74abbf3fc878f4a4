/*
 * Checks how attributes of elements are read, written and compared when they are looked up by name
 * in the dictionary VN_ATD. The Attributes fixture builds an element identity and an attribute
 * index, and get, text, set and rename pass both to VN_edElementAttValueGet or
 * VN_edElementAttValueSet. The tests write through that path and then look at the model, mesh,
 * patch or curve behind it, or read the value back. The last test leaves attributes aside and
 * searches the expression relations of an element by the curve type that they drive.
 */
#include <cmath>

#include "core/anim/access_info.h"
#include "core/anim/attribute_value.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/deform/lattice.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/system/vector.h"
#include "tests/anim/animated_scene.h"

// Reads and writes attributes by their names
class Attributes : public AnimatedScene
{
  protected:
    // A sub of -1 means the element as a whole; otherwise it picks a vertex of a mesh or a key of
    // a curve, counted from 0.
    VN_ElemIdentity identity(__VN_Model *model, int sub = -1)
    {
        return {chapter(VN_CHAP_MODELS), vn_elementOf(model)->index, sub, nullptr};
    }

    // An unknown name fails the test but still gives a zeroed index, so the remaining checks run.
    // The component picks one part of a compound value, such as 2 for z.
    VN_AttGrpIndex index(const char *name, int component = 0)
    {
        const VN_Attribute *attribute = VN_attdictAttributeGetByName(&VN_ATD, name);
        EXPECT_NE(nullptr, attribute) << name;
        VN_AttGrpIndex index = attribute ? attribute->index : VN_AttGrpIndex{};
        index.component = component;
        return index;
    }

    // The value of an attribute; NaN: refused
    double get(VN_ElemIdentity elem, const char *name, int component = 0)
    {
        VN_AttGrpIndex at = index(name, component);
        VN_AttributeValue value = {};
        // NaN equals no number, so a refused read also fails an EXPECT_EQ against the expected
        // value; tests that expect a refusal ask std::isnan.
        if (!VN_edElementAttValueGet(&elem, &at, &value))
            return NAN;
        // The number of an enumerated value is in the second half of the pair, which is also where
        // set puts it.
        if (value.type == VN_TYP_ENUMERATED)
            return value.value.pair[1];
        return value.type == VN_TYP_COLOR ? value.value.i : VN_getAttrValInDouble(&value);
    }

    // A refused read and a null string both give "", so this can't tell one from the other.
    std::string text(VN_ElemIdentity elem, const char *name)
    {
        VN_AttGrpIndex at = index(name);
        VN_AttributeValue value = {};
        return VN_edElementAttValueGet(&elem, &at, &value) && value.value.s ? value.value.s : "";
    }

    int set(VN_ElemIdentity elem, const char *name, double number, int component = 0)
    {
        VN_AttGrpIndex at = index(name, component);
        // The dictionary decides the type, and the number must go into the union member that
        // belongs to it, because the setter gets nothing else to tell how to read the value.
        VN_AttributeValue value = {VN_attdictAttributeGetByIndex(&VN_ATD, &at)->type, {}};
        if (value.type == VN_TYP_FLOAT)
            value.value.f = float(number);
        else if (value.type == VN_TYP_BOOLEAN)
            value.value.h = int16_t(number);
        else if (value.type == VN_TYP_ENUMERATED)
            value.value.pair[1] = int(number);
        else
            value.value.i = int(number);
        return VN_edElementAttValueSet(&elem, &at, &value);
    }

    int rename(VN_ElemIdentity elem, const char *name, const char *text)
    {
        VN_AttGrpIndex at = index(name);
        VN_AttributeValue value = {VN_TYP_STRING, {}};
        value.value.s = text;
        return VN_edElementAttValueSet(&elem, &at, &value);
    }
};

TEST_F(Attributes, NamesStayUnique)
{
    __VN_Model *cube = addModel("cube"), *ball = addModel("ball");
    fcurve *fcv = animate(ball, VN_FCV_MODEL_TRANSLATION_X);
    // The name is taken by the first model, so the write succeeds but stores "cube1". The element,
    // the model itself and the prefix of its curve must all follow.
    EXPECT_EQ(1, rename(identity(ball), "ElemName", "cube"));
    EXPECT_EQ("cube1", text(identity(ball), "ElemName"));
    EXPECT_STREQ("cube1", ball->name);
    const int curve = VN_elemdictFindElemByData(dict, chapter(VN_CHAP_ANIMATION), fcv);
    EXPECT_STREQ("cube1", elem(VN_CHAP_ANIMATION, curve)->listNode->prefix); // named after its owner

    // An element must not count as its own rival: otherwise this would give "cube1".
    EXPECT_EQ(1, rename(identity(cube), "ElemName", "cube")); // the name that it has already
    EXPECT_EQ("cube", text(identity(cube), "ElemName"));
    EXPECT_EQ(0, rename(identity(cube), "ElemName", ""));
    EXPECT_EQ(1, rename(identity(cube), "ElemPrefix", "film"));
    EXPECT_EQ("film", text(identity(cube), "ElemPrefix"));

    // A shared element refuses a new name and a new prefix; the flag is cleared again before the
    // checks that follow.
    vn_elementOf(cube)->shared = 1;
    EXPECT_EQ(0, rename(identity(cube), "ElemName", "other"));
    EXPECT_EQ(0, rename(identity(cube), "ElemPrefix", "other"));
    vn_elementOf(cube)->shared = 0;

    EXPECT_EQ(1, set(identity(cube), "WireColour", 3));
    EXPECT_EQ(3, get(identity(cube), "WireColour"));
    // Attributes of a deleted element can't be read, even though the model and its colour are
    // still there.
    vn_elementOf(cube)->deleteState = VN_ELEM_DELETED;
    EXPECT_TRUE(std::isnan(get(identity(cube), "WireColour")));
    vn_elementOf(cube)->deleteState = VN_ELEM_LIVE;
}

TEST_F(Attributes, ComeInTheOrderOfTheirValues)
{
    // The capital matters: 'a' (97) comes after 'B' (66) by character code, so comparing the names
    // a and B gives a positive order. Ignoring case would turn the sign round.
    __VN_Model *a = addModel("a"), *b = addModel("B"), *patch = addModel("patch");
    a->trans.x = 2, b->trans.x = -1;
    auto *surface = VN_patchAllocate();
    surface->uTension = -0.5f;
    VN_modelAddDefinition(patch, VN_MODELTYPE_PATCH, surface);

    const struct {
        __VN_Model *first, *second;
        const char *name;
        int done, sign;
    } cases[] = {
        {a, b, "ModelTranslation", 1, 1},  {b, a, "ModelTranslation", 1, -1},
        {a, a, "ModelTranslation", 1, 0},  {a, b, "ElemName", 1, 1},
        {patch, a, "ModelType", 1, 1},                                   // PATCH, NULLM
        {patch, a, "PatchTension", 1, -1}, {a, b, "PatchTension", 0, 0}, // models without a tension have 0
    };
    for (const auto &c : cases) {
        VN_ElemIdentity first = identity(c.first), second = identity(c.second);
        VN_AttGrpIndex at = index(c.name);
        // Starts at a value that no case expects. Where neither model has a tension the call
        // returns 0 but must still write 0, since a leftover 9 would give the sign 1.
        int order = 9;
        EXPECT_EQ(c.done, VN_edElementAttCompValue(&first, &second, &at, &order)) << c.name;
        // Just the sign is compared, so the size of the difference is free.
        EXPECT_EQ(c.sign, (order > 0) - (order < 0)) << c.name;
    }
}

TEST_F(Attributes, OfGeometryReachIt)
{
    __VN_Model *patch = addModel("patch"), *mesh = addModel("mesh"), *spline = addModel("spline");
    auto *surface = VN_patchAllocate();
    surface->uType = surface->vType = VN_SPLINETYPE_BSPLINE; // linear patches have a single step
    VN_modelAddDefinition(patch, VN_MODELTYPE_PATCH, surface);
    // Component 1 is the v direction. The u steps must keep the 3 that they had before.
    EXPECT_EQ(1, set(identity(patch), "PatchSteps", 7, 1));
    EXPECT_EQ(7, surface->vStep);
    EXPECT_EQ(3, surface->uStep);
    EXPECT_EQ(1, set(identity(patch), "PatchSteps", 100000));
    EXPECT_EQ(32767, surface->uStep); // files store 16 bits
    EXPECT_EQ(1, set(identity(patch), "PatchSteps", 2));
    // The number of points can be read but not set, and a model without a patch refuses patch
    // attributes.
    EXPECT_EQ(0, set(identity(patch), "PatchPoints", 9));
    EXPECT_EQ(0, set(identity(mesh), "PatchSteps", 9));

    // Half a box: two squares that meet at a right angle
    auto *angle = VN_meshAllocate();
    angle->vertices = VN_vertexAllocate(6);
    angle->polygons = VN_polygonAllocate(2);
    angle->nbVertices = 6, angle->nbPolygons = 2;
    // Vertices 1 and 2 belong to both squares. The first square faces +z and the second, in the
    // plane x = 1, faces +x.
    const VN_Vector corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, -1}, {1, 1, -1}};
    for (int i = 0; i < 6; ++i)
        angle->vertices[i].position = corners[i];
    VN_polygonInitialize(&angle->polygons[0], 4, 0, 1, 2, 3);
    VN_polygonInitialize(&angle->polygons[1], 4, 1, 4, 5, 2);
    angle->flags |= VN_MESH_CREASED;
    // The surface, the box and the normals that are read below depend on the corners, so the mesh
    // is updated once these and the polygons are in place.
    VN_meshUpdate(angle);
    VN_modelAddDefinition(mesh, VN_MODELTYPE_MESH, angle);
    EXPECT_NEAR(2, get(identity(mesh), "MeshSurface"), 1e-5);
    EXPECT_EQ(2, get(identity(mesh), "MeshPolygons"));
    EXPECT_EQ(1, get(identity(mesh), "BoxMaximum"));
    EXPECT_EQ(-1, get(identity(mesh), "BoxMinimum", 2));

    // Reads the normal anew at each call, since it captures the pointer and not the mesh. Node 1
    // of the first square lies on the edge that both squares share.
    const auto normalAtCrease = [=] { return angle->polygons[0].nodes[1].normal.z; };
    EXPECT_NEAR(1, normalAtCrease(), 1e-5);
    // The squares meet at 90 degrees, which is below 100, so their normals are averaged: (0, 0, 1)
    // and (1, 0, 0) give a z of 1 / sqrt(2), about 0.707.
    EXPECT_EQ(1, set(identity(mesh), "MeshCreaseAngle", 100));
    EXPECT_NEAR(std::sqrt(0.5), normalAtCrease(), 1e-5); // the crease is smooth now
    EXPECT_EQ(1, set(identity(mesh), "MeshNormals", 0));
    EXPECT_EQ(0, angle->flags & VN_MESH_KEEPS_NORMALS);

    // Sub 4 with component 2 is the z of the fifth vertex; its x must stay 1.
    EXPECT_EQ(1, set(identity(mesh, 4), "VertexPosition", -3, 2));
    EXPECT_EQ(-3, angle->vertices[4].position.z);
    EXPECT_EQ(1, get(identity(mesh, 4), "VertexPosition"));
    EXPECT_TRUE(std::isnan(get(identity(mesh, 6), "VertexPosition"))) << "behind the last one";

    auto *curve = VN_splineAllocate();
    VN_modelAddDefinition(spline, VN_MODELTYPE_SPLINE, curve);
    EXPECT_EQ(1, set(identity(spline), "SplineSteps", 4));
    EXPECT_EQ(4, get(identity(spline), "SplineSteps"));
    EXPECT_EQ(0, set(identity(spline), "SplineKeys", 4));
}

TEST_F(Attributes, OfCurvesAndKeys)
{
    __VN_Model *model = addModel("model");
    // The pairs are time in seconds and value, so the largest value is the 5 of the middle key.
    fcurve *fcv = animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 1}, {1, 5}, {2, 3}});
    const int animation = chapter(VN_CHAP_ANIMATION), curve = VN_elemdictFindElemByData(dict, animation, fcv);
    const VN_ElemIdentity elem = {animation, curve, -1, nullptr};
    EXPECT_EQ(3, get(elem, "FcurveKeyCount"));
    EXPECT_EQ(5, get(elem, "FcurveMaximum"));
    EXPECT_EQ("etrnx", text(elem, "FcurveParameter"));
    EXPECT_EQ(1, set(elem, "FcurveActive", 0));
    EXPECT_EQ(0, fcv->active);

    // The file that holds the curve is an element of the same chapter, found as the root of the
    // curve's hierarchy. It has no keys, so curve attributes are refused for it.
    const VN_ElemIdentity file = {animation, this->elem(VN_CHAP_ANIMATION, curve)->hierRoot, 0, nullptr};
    EXPECT_TRUE(std::isnan(get(file, "FcurveKeyCount")));
    EXPECT_TRUE(std::isnan(get(file, "FcurveMaximum")));

    const VN_ElemIdentity first = {animation, curve, 0, nullptr}, beyond = {animation, curve, 3, nullptr};
    // Moving the first key from 0 to 1.5 seconds puts it behind the key at 1, and the keys are
    // sorted again. Sub 0 now means the key at 1 second, and the moved one is sub 1 at frame 1.5 *
    // 30 = 45.
    EXPECT_EQ(1, set(first, "KeyTime", 1.5));
    EXPECT_EQ(1, get(first, "KeyTime")); // the second key comes first now
    EXPECT_EQ(45, get({animation, curve, 1, nullptr}, "KeyFrame"));
    EXPECT_EQ(1, set(first, "KeyValue", 8));
    EXPECT_EQ(8, fcv->keys[0].value);
    // With three keys, sub 3 is behind the last one. Unlike a vertex behind the last, it is not
    // refused: the write returns 1 and the read gives 0.
    EXPECT_EQ(1, set(beyond, "KeyValue", 8));
    EXPECT_EQ(0, get(beyond, "KeyValue"));
}

TEST_F(Attributes, AnInterestIsHiddenWithoutItsCamera)
{
    // Both elements share one camera but have a node each. Visibility belongs to the node, so
    // hiding the second element must leave the first one visible.
    VN_Camera camera = {};
    __VN_GrafNode nodes[2] = {};
    for (__VN_GrafNode &node : nodes) {
        node.display = VN_SHOW_VISIBLE;
        add(VN_CHAP_CAMERAS, "camera", &camera, &node);
    }

    const VN_ElemIdentity eye = {chapter(VN_CHAP_CAMERAS), 0, -1, nullptr},
                          interest = {eye.chapter, 1, -1, nullptr};
    EXPECT_EQ(1, set(interest, "CameraVisible", 0));
    EXPECT_EQ(0, get(interest, "CameraVisible"));
    EXPECT_EQ(1, get(eye, "CameraVisible"));
}

TEST_F(Attributes, AVertexOfADeformedModelStaysWhereItIsTyped)
{
    __VN_Model *model = addModel("bent");
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    // The lattice spans -2 to 2 and so encloses the cube. Moving all of its 2 * 2 * 2 points by 5
    // in x shifts every vertex inside by 5.
    VN_Lattice *lattice = VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                               VN_LATINTERP_LINEAR, {-2, -2, -2}, {2, 2, 2});
    for (int i = 0; i < 8; ++i)
        lattice->points[i].x += 5;
    VN_modelAddILattice(model, /*branch=*/0, 0, lattice);
    VN_modelReadjustDefinition(model);

    const VN_ElemIdentity vertex = identity(model, 2);
    // The typed value goes to the undeformed mesh in data[0], and reading gives it back from
    // there. The deformed definition must follow within the same call: 0.25 + 5 = 5.25.
    EXPECT_EQ(1, set(vertex, "VertexPosition", 0.25));
    EXPECT_EQ(0.25, get(vertex, "VertexPosition"));
    EXPECT_EQ(0.25f, static_cast<VN_Mesh *>(model->data[0])->vertices[2].position.x);
    EXPECT_NEAR(5.25, static_cast<VN_Mesh *>(model->definition)->vertices[2].position.x, 1e-4);
}

TEST_F(Attributes, ExpressionsAreFoundByWhatTheyDrive)
{
    __VN_Elem *driven = vn_elementOf(addModel("model"));
    // An element without any expression gives null, not a failure.
    EXPECT_EQ(nullptr, VN_edExprRelGetFromFcvID(dict, driven, -1));

    // One expression for each type, with the serial numbers 70 and 71.
    const int types[] = {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_ROTATION_X};
    const VN_ARelation *rels[2];
    for (int i = 0; i < 2; ++i) {
        auto *data = static_cast<VN_ExprRelData *>(calloc(1, sizeof(VN_ExprRelData))); // owned by the relation
        data->fcvType = types[i];
        const int expression = add(VN_CHAP_EXPRESSIONS, i == 0 ? "first" : "second", nullptr);
        VN_elemdictAddSerialRelation(dict, &VN_RD, chapter(VN_CHAP_MODELS), chapter(VN_CHAP_EXPRESSIONS),
                                     VN_RELGR_TRANSFO, VN_RELGR_PARAM, driven->index, expression,
                                     VN_REL_EXPRESSION_LINK, 70 + i, /*rule=*/1, i, data, /*active=*/1,
                                     /*checkFanout=*/0);
        rels[i] = VN_elemdictGetRelationFromIds(dict, driven, VN_REL_EXPRESSION_LINK,
                                                chapter(VN_CHAP_EXPRESSIONS), expression);
        ASSERT_NE(nullptr, rels[i]);
    }

    // The search by type must not disturb a walk over the relations.
    const VN_ARelation *current =
        VN_elemdictSetRelToSerialid(dict, driven, VN_REL_EXPRESSION_LINK, 71, VN_FORWARD);
    EXPECT_EQ(rels[0], VN_edExprRelGetFromFcvID(dict, driven, VN_FCV_MODEL_TRANSLATION_X));
    EXPECT_EQ(rels[1], VN_edExprRelGetFromFcvID(dict, driven, VN_FCV_MODEL_ROTATION_X));
    EXPECT_EQ(nullptr, VN_edExprRelGetFromFcvID(dict, driven, VN_FCV_MODEL_ROTATION_Y));
    int group;
    // Gets the group whose position is asked for next; the position must still be on the relation
    // with serial 71.
    ASSERT_EQ(1, VN_elemdictSetCurrRelPointer(dict, driven, VN_REL_EXPRESSION_LINK, &group));
    EXPECT_EQ(current, VN_elemdictGetCurRelation(dict, driven, VN_FORWARD, group));
    // A translation is driven by one curve for each axis.
    EXPECT_EQ(3, VN_relGetFcvNumber(VN_ATTR_MODEL_TRANSLATION));
}
