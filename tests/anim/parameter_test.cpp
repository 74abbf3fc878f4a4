/*
 * Reads, writes and animates the parameters of scene objects and checks that a value comes back as
 * written or as its curve gives it. Broad tests walk the curve types in VN_ATD, find the owner
 * with ownerOf() and go through read() and write(), which turn plain numbers into typed attribute
 * values and back. Narrower tests call the setters of models, cameras, lights and the scene
 * directly to check limits, refusals and side effects. SetUp replaces the global render control;
 * TearDown frees the objects and puts the global render and playback values back.
 */
#include "core/anim/attribute_value.h"

#include <cmath>
#include <iterator>
#include <set>

#include "core/anim/access_info.h"
#include "core/anim/fcurve_types.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/graflist/gprops.h"
#include "core/model/transform.h"
#include "tests/anim/animated_scene.h"
#include "tests/geometry/sample_spline.h"

// Both bits are needed, so tests compare the masked access with the whole mask; a nonzero result
// would also let through a parameter with just one of them.
static constexpr int WRITE_AND_ANIMATE = VN_ACCESS_WRITE | VN_ACCESS_ANIMATE;

// A scene with one object of each kind
class Parameters : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        model = newModel("model", nullptr);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        model->phyProps = VN_dynamatterAllocate();
        model->chnVars = VN_dynachnvarAllocate(/*posLock=*/0);

        VN_procData->camera = camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
        VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
        for (auto [kind, lit] : {std::pair(VN_LIGHT_SPOT, &spot), std::pair(VN_LIGHT_SUN, &sun)}) {
            *lit = VN_lightAllocate(kind);
            VN_graflistAddData(list, *lit, VN_lightGetGrafType(*lit), VN_ADD_UNSELECTED);
        }
        spot->area = 1;
        spot->areaType = VN_AREA_RECTANGLE;

        material = VN_materialAllocate();
        add(VN_CHAP_MATERIALS, "material", material);
        material->staticBlur = 1;
        texture = VN_textureAllocate();
        add(VN_CHAP_TEXTURES2D, "texture", texture);
        solid = VN_texture3DAllocate();
        add(VN_CHAP_TEXTURES3D, "solid", solid);
        VN_updTxt3dTurb(solid);

        // The render control is global. It is kept by value, blanked and initialised anew, and
        // then serves as the data of the scene element, so scene parameters end up in
        // VN_defaultControl itself.
        formerControl = VN_defaultControl;
        VN_defaultControl = {};
        VN_renControlInit(&VN_defaultControl);
        VN_fadeInit(&VN_defaultControl.fade);
        VN_fogInit(&VN_defaultControl.fog);
        VN_mentalRayInit(&VN_defaultControl.tracer);
        add(VN_CHAP_SCENES, "scene", &VN_defaultControl);
    }

    void TearDown() override
    {
        // The list refers to objects freed below, so it is emptied first.
        VN_graflistClear(list);
        VN_txt3dFree(nullptr, solid);
        VN_txt2dDispose(nullptr, &texture);
        // VN_materialDispose gets the address of the member, so the pointer is kept aside to free
        // the record itself afterwards.
        __VN_Material *record = material;
        VN_materialDispose(nullptr, &material);
        free(record);
        VN_lightDispose(spot);
        VN_lightDispose(sun);
        free(camera->name);
        free(camera);
        VN_procData->camera = nullptr;

        // These strings belong to the control of the test. They are freed before the assignment
        // below overwrites the pointers to them.
        for (char *text : {VN_defaultControl.rleprefx, VN_defaultControl.prescrpt, VN_defaultControl.pstscrpt,
                           VN_defaultControl.tracer.mrlnkstr, VN_defaultControl.tracer.mroutnam})
            free(text);
        VN_defaultControl = formerControl;
        // Tests write to the playback parameters, which are globals, so fixed values are set here;
        // OfRendersFitEachOther, for one, expects to begin with frames 1 to 100.
        VN_frameCurrent = VN_frameStart = 1;
        VN_frameEnd = 100;
        VN_frameRate = 30;
        AnimatedScene::TearDown();
    }

    // The element that has parameters of this type
    VN_ElemIdentity ownerOf(int type)
    {
        // The dictionary gives the chapter for a type, and element 0 serves unless it is a camera
        // or a light, which are looked up by their data. The sun's time is the one light type sent
        // to sun; the others go to spot.
        const int chapter = VN_attdictGetChapidFromFcurve(&VN_ATD, type);
        int index = 0;
        if (chapter == chapters::cameras)
            index = vn_elementOf(camera)->index;
        if (chapter == chapters::lights)
            index = vn_elementOf(type == VN_FCV_SUN_TIME ? sun : spot)->index;
        return {chapter, index, -1, nullptr};
    }

    // Returns the value as a plain number, or NAN if the type is unknown or the element can't give
    // it. NAN makes a comparison with an expected number fail, and one test uses it to leave such
    // types out.
    double read(VN_ElemIdentity elem, int type, int coordSys = QLN_COORDSYS_LOCAL)
    {
        VN_AttGrpIndex index;
        VN_AttributeValue value = {};
        // The coordinate system is an input: it has to be in the value before the call that fills
        // in the rest.
        value.value.coord.system = coordSys;
        if (!VN_attdictGetGrpIndexFromFcurve(&VN_ATD, type, &index) ||
            !VN_edElementAttValueGet(&elem, &index, &value))
            return NAN;

        // The type picks the member of the union that holds the number. An enumerated value has it
        // second in its pair; what isn't listed goes through the common conversion.
        switch (value.type) {
        case VN_TYP_ENUMERATED:
            return value.value.pair[1];
        case VN_TYP_SHORT:
            return value.value.h;
        case VN_TYP_COLOR:
            return value.value.i;
        default:
            return VN_getAttrValInDouble(&value);
        }
    }

    // Returns the setter's result, or 0 for a type the dictionary doesn't know.
    int write(VN_ElemIdentity elem, int type, double number, int coordSys = QLN_COORDSYS_LOCAL)
    {
        VN_AttGrpIndex index;
        if (!VN_attdictGetGrpIndexFromFcurve(&VN_ATD, type, &index))
            return 0;

        VN_AttributeValue value = {};
        // The number is stored in the form the dictionary gives for the attribute, because another
        // member of the union would be read as different bits. Switches use the 16-bit member;
        // integers and the remaining types are cut to int, so 2.9 becomes 2.
        value.type = VN_attdictAttributeGetByIndex(&VN_ATD, &index)->type;
        if (value.type == VN_TYP_FLOAT)
            value.value.f = float(number);
        else if (value.type == VN_TYP_COORD)
            value.value.coord = {coordSys, float(number)};
        else if (value.type == VN_TYP_BOOLEAN)
            value.value.h = int16_t(number);
        else if (value.type == VN_TYP_ENUMERATED)
            value.value.pair[1] = int(number);
        else
            value.value.i = int(number);
        return VN_edElementAttValueSet(&elem, &index, &value);
    }

    double read(int type) { return read(ownerOf(type), type); }
    int write(int type, double number) { return write(ownerOf(type), type, number); }

    __VN_Model *model;
    VN_Camera *camera;
    light *spot, *sun;
    __VN_Material *material;
    __VN_LclMap *texture;
    __VN_Texture3D *solid;
    VN_RenControl formerControl;
};

// At any time a parameter has the value of its curve, whatever handlers and limits lie between.
TEST_F(Parameters, FollowTheirCurvesAtAnyTime)
{
    int animated = 0;
    for (int i = 0; i < VN_ATD.nbFcvs; ++i) {
        const int type = VN_ATD.fcvIndex[i].id;
        const VN_Attribute &attribute = VN_ATD.attribs[VN_ATD.fcvIndex[i].attrib];
        const VN_ElemIdentity owner = ownerOf(type);
        const VN_ChapKind chapter = vn_chapterKind(owner.chapter);
        // Leaves out what can't be both written and animated. SetUp adds no wave or metaball, so
        // their parameters are passed over, too.
        if (attribute.kind != VN_ATTRIB_OF_ELEMENT ||
            (attribute.access & WRITE_AND_ANIMATE) != WRITE_AND_ANIMATE || chapter == VN_CHAP_WAVES ||
            type == VN_FCV_METABALL_WEIGHT || type == VN_FCV_METABALL_FIELD1 ||
            type == VN_FCV_METABALL_FIELD2 || type == VN_FCV_METABALL_FIELD3)
            continue;

        // Values that all parameters accept: switches go off after 1 s, the sun's time is a whole number, all others
        // lie between 0 and 1.
        const bool isSwitch = attribute.type == VN_TYP_BOOLEAN;
        // The range depends on the type, so a value that lands in the wrong parameter shows: type
        // 250 runs from 0.35 to 0.55 and is 0.45 halfway.
        const float low = isSwitch                  ? 1
                          : type == VN_FCV_SUN_TIME ? 100
                                                    : 0.1f + float(type) / 1000,
                    high = isSwitch                  ? 0
                           : type == VN_FCV_SUN_TIME ? 200
                                                     : low + 0.2f;
        // The last key lies at 1 s for switches and at 2 s for the rest, so at 1 s a switch is
        // already off while the others are in the middle.
        fcurve *fcv = fill(animate(chapter, owner.elem, type), {{0, low}, {isSwitch ? 1.0f : 2.0f, high}});
        const auto at = [&](float time) {
            VN_sceneUpdateItems(time);
            const double value = read(type);
            return type >= VN_FCV_AREA_ROTATION_X && type <= VN_FCV_AREA_ROTATION_Z
                       ? value * 0.0174532925
                       : value; // curves of the area rotation hold radians
        };

        const double halfway = isSwitch ? 0 : (low + high) / 2;
        // Time goes 1, 5, 1, 0: past the last key, back, and to the start. The second look at 1 s
        // must match the first, so nothing of 5 s may linger.
        EXPECT_NEAR(halfway, at(1), 1e-5) << attribute.name << " " << type;
        EXPECT_NEAR(high, at(5), 1e-5) << attribute.name << " " << type;
        EXPECT_NEAR(halfway, at(1), 1e-5) << attribute.name << " " << type;
        EXPECT_NEAR(low, at(0), 1e-5) << attribute.name << " " << type; // ends with visible objects
        ++animated;

        // The curve goes before the next type gets its own. Its index is found through the
        // pointer, so the dictionary entry is removed before VN_fcurveDispose ends the curve.
        int curve = VN_elemdictFindElemByData(dict, chapters::animation, fcv);
        VN_elemdictSetDeleteElem(dict, chapters::animation, elem(VN_CHAP_ANIMATION, curve), curve);
        VN_fcurveDispose(&fcv);
    }
    // A filter that skipped nearly everything would pass without this.
    EXPECT_GT(animated, 130);
}

// All parameters are animated at once, and the model has a son.
TEST_F(Parameters, AreTheSameAtATimeWhateverCameBefore)
{
    // The son's global position also picks up what the model's animated placement passes down,
    // which the model's own parameters wouldn't show.
    __VN_Model *son = newModel("son", model);
    VN_edAddModel(son, nullptr, /*rename=*/0);
    link(son, model);
    animate(son, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {3, 9}});

    std::vector<int> types;
    for (int i = 0; i < VN_ATD.nbFcvs; ++i) {
        const int type = VN_ATD.fcvIndex[i].id;
        const VN_Attribute &attribute = VN_ATD.attribs[VN_ATD.fcvIndex[i].attrib];
        const VN_ElemIdentity owner = ownerOf(type);
        // A type whose owner can't give a value reads as NAN and is left out; NAN is unequal to
        // itself, so it would fail the comparison below.
        if (attribute.kind == VN_ATTRIB_OF_ELEMENT &&
            (attribute.access & WRITE_AND_ANIMATE) == WRITE_AND_ANIMATE && !std::isnan(read(owner, type))) {
            fill(animate(vn_chapterKind(owner.chapter), owner.elem, type),
                 {{0, 1}, {3, 1 + float(type) / 100}});
            types.push_back(type);
        }
    }
    ASSERT_GT(types.size(), 130u);

    const auto at = [&](float time) {
        VN_sceneUpdateItems(time);
        std::vector<double> all = {son->gtrs.x, son->gtrs.y, son->gtrs.z};
        for (int type : types)
            all.push_back(read(type));
        return all;
    };
    // Seconds 0 to 4 in order are the reference; at 4 the curves are past their last key at 3 s.
    std::vector<std::vector<double>> forwards;
    for (int second = 0; second < 5; ++second)
        forwards.push_back(at(float(second)));
    // If nothing moved between 1 and 2 s, the comparisons below would prove little. They go
    // backwards first, then in jumps, and ask for exactly equal values.
    EXPECT_NE(forwards[1], forwards[2]);
    for (int second : {4, 3, 2, 1, 0, 3, 1, 4, 0, 2})
        EXPECT_EQ(forwards[second], at(float(second))) << second;
}

// All parameters are written before any is read: no two may share a place, and each must return what was written.
TEST_F(Parameters, KeepTheirValuesApart)
{
    // Writing one of the first group can change or limit another, so the number might not survive
    // until it is read. The field of view, for example, moves the projection plane, and the start
    // frame may not pass the current one.
    const std::set<int> tied = {
        // depend on each other
        VN_FCV_FIELD_OF_VIEW, VN_FCV_PLANE_DISTANCE, VN_FCV_PLANE_SIZE_Y, VN_FCV_CAMERA_ASPECT,
        VN_FCV_PLAY_CURRENT_FRAME, VN_FCV_PLAY_START_FRAME, VN_FCV_PLAY_END_FRAME, VN_FCV_PLAY_FRAME_STEP,
        VN_FCV_FILTER_SAMPLING, VN_FCV_RENDER_Y_RES, VN_FCV_NODE_MATTE, VN_FCV_BRANCH_MATTE,
        // need a picture
        VN_FCV_TEXTURE2D_MAPPING, VN_FCV_TEXTURE2D_CROP_U_MINIMUM, VN_FCV_TEXTURE2D_CROP_U_MAXIMUM,
        VN_FCV_TEXTURE2D_CROP_V_MINIMUM, VN_FCV_TEXTURE2D_CROP_V_MAXIMUM,
        // can't be less than 1
        VN_FCV_TEXTURE2D_SUPPORT_SCALING_X, VN_FCV_TEXTURE2D_SUPPORT_SCALING_Y,
        VN_FCV_TEXTURE2D_SUPPORT_SCALING_Z, VN_FCV_BLUR_MOVEMENT};
    struct Written {
        VN_ElemIdentity owner;
        int type;
        double number;
    };
    std::vector<Written> all;
    for (int i = 0; i < VN_ATD.nbFcvs; ++i) {
        const int type = VN_ATD.fcvIndex[i].id;
        const VN_Attribute &attribute = VN_ATD.attribs[VN_ATD.fcvIndex[i].attrib];
        const VN_ElemIdentity owner = ownerOf(type);
        const bool numeric = attribute.type == VN_TYP_FLOAT || attribute.type == VN_TYP_INTEGER ||
                             attribute.type == VN_TYP_COORD;
        if (attribute.kind != VN_ATTRIB_OF_ELEMENT || !(attribute.access & VN_ACCESS_WRITE) || !numeric ||
            tied.count(type) || vn_chapterKind(owner.chapter) == VN_CHAP_WAVES)
            continue;

        // Some parameters are limited to 0 to 1, or must be in ascending order; counts are whole numbers
        const double number = attribute.type == VN_TYP_INTEGER ? 2 + type % 7 : 0.1 + type / 1000.0;
        // Integers get 2 to 8, the others 0.1 plus a thousandth of the type: 0.35 for type 250.
        // Neighbouring types differ, so a shared place shows on reading. Refused writes are left
        // out, and the count below keeps them few.
        if (write(owner, type, type == VN_FCV_SUN_TIME ? 5000 : number))
            all.push_back({owner, type, type == VN_FCV_SUN_TIME ? 5000 : number});
    }
    EXPECT_GT(all.size(), 170u);
    for (const Written &written : all)
        EXPECT_NEAR(written.number, read(written.owner, written.type), 1e-4)
            << VN_fcvGetNameFromType(written.type) << " " << written.type;
}

static VN_AttributeValue number(float value)
{
    VN_AttributeValue given = {VN_TYP_FLOAT, {}};
    given.value.f = value;
    return given;
}

TEST_F(Parameters, OfACurveAloneHoldUntilTheFrameMoves)
{
    fcurve *path = fill(animate(model, VN_FCV_MODEL_PATH), {{0, 10}, {10, 10}});
    VN_AttributeValue value = number(40);
    VN_frameCurrent = 30;
    // The model follows no path here, so the curve itself keeps the 40 for frame 30. At 31 the
    // curve's own 10 counts again, and the hold is over.
    EXPECT_EQ(1, VN_modelSetParam(VN_FCV_MODEL_PATH, model, path, &value, /*coordSys=*/0));

    value = {};
    EXPECT_EQ(1, VN_modelGetParam(VN_FCV_MODEL_PATH, model, path, &value, /*coordSys=*/0));
    EXPECT_EQ(40, value.value.f);
    VN_frameCurrent = 31;
    EXPECT_EQ(1, VN_modelGetParam(VN_FCV_MODEL_PATH, model, path, &value, /*coordSys=*/0));
    EXPECT_EQ(10, value.value.f);
    EXPECT_EQ(0, path->held);

    // Without a curve there is no place for the value, so reading and writing both report 0.
    EXPECT_EQ(0, VN_modelGetParam(VN_FCV_MODEL_PATH, model, nullptr, &value, /*coordSys=*/0));
    EXPECT_EQ(0, VN_modelSetParam(VN_FCV_MODEL_PATH, model, nullptr, &value, /*coordSys=*/0));
    EXPECT_EQ(0, VN_camSetParam(VN_FCV_CAMERA_PATH, camera, nullptr, &value));
}

TEST_F(Parameters, OfPathsMoveWhatFollowsThem)
{
    __VN_Model *path = newModel("path", nullptr);
    VN_modelAddDefinition(path, VN_MODELTYPE_SPLINE,
                          makeSpline(VN_SPLINETYPE_LINEAR, {{0, 1, 0}, {10, 1, 0}}).release());
    VN_graflistAddData(list, path, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_AttributeValue value = number(40);
    const struct {
        VN_ChapKind kind;
        int index, type, relation;
        // A reference, so the checks see the place after the setter has moved the object, not a
        // copy from before.
        const VN_Vector &place;
    } rows[] = {
        {VN_CHAP_MODELS, vn_elementOf(model)->index, VN_FCV_MODEL_PATH, VN_REL_MODEL_PATH, model->trans},
        {VN_CHAP_CAMERAS, vn_elementOf(camera)->index, VN_FCV_CAMERA_PATH, VN_REL_CAMERA_PATH,
         camera->position},
        {VN_CHAP_CAMERAS, vn_elementOf(camera)->index, VN_FCV_INTEREST_PATH, VN_REL_INTEREST_PATH,
         camera->interest},
        {VN_CHAP_LIGHTS, vn_elementOf(spot)->index, VN_FCV_LIGHT_PATH, VN_REL_LIGHT_PATH, spot->position},
        {VN_CHAP_LIGHTS, vn_elementOf(spot)->index, VN_FCV_LIGHT_INTEREST_PATH, VN_REL_LIGHT_INTEREST_PATH,
         spot->interest},
    };
    for (const auto &row : rows) {
        relate(row.kind, row.index, VN_CHAP_MODELS, vn_elementOf(path)->index, row.relation);
        fcurve *along = fill(animate(row.kind, row.index, row.type), {{0, 0}, {10, 100}});
        EXPECT_EQ(1, row.kind == VN_CHAP_MODELS
                         ? VN_modelSetParam(row.type, model, along, &value, /*coordSys=*/0)
                     : row.kind == VN_CHAP_CAMERAS ? VN_camSetParam(row.type, camera, along, &value)
                                                   : VN_lightSetParam(row.type, spot, along, &value));
        // A path parameter is a percentage of the way: 40 on the line from x = 0 to x = 10 puts
        // the object at x = 4, with the line's y of 1.
        EXPECT_NEAR(4, row.place.x, 1e-4) << row.relation;
        EXPECT_NEAR(1, row.place.y, 1e-4) << row.relation;
    }
}

TEST_F(Parameters, PlaceAModelLocallyOrInTheWorld)
{
    __VN_Model *father = addModel("father"), *son = addModel("son", father),
               *brother = addModel("brother", father);
    VN_AttributeValue ten = number(10);
    VN_modelSetParam(VN_FCV_MODEL_TRANSLATION_X, father, nullptr, &ten, /*coordSys=*/0);
    EXPECT_EQ(10, son->gtrs.x); // without an evaluation of the scene

    const VN_ElemIdentity elem = {chapter(VN_CHAP_MODELS), vn_elementOf(son)->index, -1, nullptr};
    // The father is at 10, so a global 12 is stored as a local 2.
    EXPECT_EQ(1, write(elem, VN_FCV_MODEL_TRANSLATION_X, 12, QLN_COORDSYS_GLOBAL));
    EXPECT_EQ(2, son->trans.x);
    EXPECT_EQ(2, read(elem, VN_FCV_MODEL_TRANSLATION_X, QLN_COORDSYS_LOCAL));
    EXPECT_EQ(12, read(elem, VN_FCV_MODEL_TRANSLATION_X, QLN_COORDSYS_GLOBAL));

    VN_AttributeValue quarter = number(90);
    VN_modelSetParam(VN_FCV_MODEL_ROTATION_Z, father, nullptr, &quarter, /*coordSys=*/0);
    EXPECT_NEAR(90, read(elem, VN_FCV_MODEL_ROTATION_Z, QLN_COORDSYS_GLOBAL), 1e-4);
    EXPECT_EQ(0, read(elem, VN_FCV_MODEL_ROTATION_Z, QLN_COORDSYS_LOCAL));
    // The father is turned by 90, so 30 in the world leaves 30 - 90 = -60 for the son.
    EXPECT_EQ(1, write(elem, VN_FCV_MODEL_ROTATION_Z, 30, QLN_COORDSYS_GLOBAL));
    EXPECT_NEAR(-60, read(elem, VN_FCV_MODEL_ROTATION_Z, QLN_COORDSYS_LOCAL), 1e-3);
    EXPECT_TRUE(son->changed & VN_CHANGED_ROTATION); // else the model would not be saved
    EXPECT_EQ(0, brother->trans.x);
}

TEST_F(Parameters, AnEffectorIsSentToAGoal)
{
    __VN_Model *root = addModel("root"), *effector = addModel("effector", root);
    root->trans = {5, 0, 0};
    effector->trans = {1, 0, 0};
    // The translations were assigned directly, so the global positions have to be brought up to
    // date before a goal is worked out from them.
    VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);
    effector->role = VN_ALGO_EFFECTOR;
    effector->invKin = VN_invKinAllocate();

    VN_AttributeValue value = number(3);
    // Setting a coordinate of an effector leaves its translation alone and gives the inverse
    // kinematics a goal in the world: local (1, 3) under a root at x = 5 makes (6, 3).
    EXPECT_EQ(1, VN_modelSetParam(VN_FCV_MODEL_TRANSLATION_Y, effector, nullptr, &value, /*coordSys=*/0));
    EXPECT_EQ(1, effector->trans.x);
    EXPECT_EQ(6, effector->invKin->goal.x);
    EXPECT_EQ(3, effector->invKin->goal.y);
    EXPECT_EQ(1, effector->invKin->goalState);

    EXPECT_EQ(1, VN_modelGetParam(VN_FCV_MODEL_TRANSLATION_X, effector, nullptr, &value, QLN_COORDSYS_LOCAL));
    EXPECT_EQ(1, value.value.f); // relative to the root of the chain
}

TEST_F(Parameters, BranchesAreShownAndHiddenWithAllBelow)
{
    __VN_Model *father = newModel("father"), *son = newModel("son", father),
               *grandson = newModel("grandson", son);
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const int formerMatte = VN_useHiddenForMatte;
    // Writes a value and returns what is read back, which can differ: in the loop below, 0.4 comes
    // back as 0.
    const auto set = [&](int type, float to) {
        VN_AttributeValue value = number(to);
        EXPECT_EQ(1, VN_modelSetParam(type, father, nullptr, &value, /*coordSys=*/0));
        EXPECT_EQ(1, VN_modelGetParam(type, father, nullptr, &value, /*coordSys=*/0));
        return value.value.f;
    };

    VN_useHiddenForMatte = 0;
    EXPECT_EQ(0, set(VN_FCV_BRANCH_VISIBLE, 0));
    EXPECT_EQ(0, grandson->shown);
    EXPECT_EQ(VN_SHOW_HIDDEN, VN_findGlData(list, grandson, VN_GRAF_MODEL)->display);
    // The father alone is shown again; the branch below it stays hidden.
    EXPECT_EQ(1, set(VN_FCV_NODE_VISIBLE, 1));
    EXPECT_EQ(0, grandson->shown);

    VN_useHiddenForMatte = 1;
    for (auto [to, expected] : {std::pair(0.4f, 0), {1.0f, 1}, {2.0f, 2}, {3.0f, 3}, {0.0f, 0}})
        EXPECT_EQ(expected, set(VN_FCV_NODE_VISIBLE, to));
    EXPECT_EQ(0, vn_elementOf(father)->dispState & 0x180) << "no bits for mattes";
    VN_useHiddenForMatte = formerMatte;

    set(VN_FCV_BRANCH_MATTE, 0.25f);
    EXPECT_EQ(0.25f, grandson->matte);
}

TEST_F(Parameters, OfCamerasStayUsable)
{
    camera->projPlaneHeight = 2;
    // A field of view of 0 would put the projection plane at infinity, so it is raised to 0.0001
    // radians. Half the plane height of 2 over tan(0.00005) gives the distance of 20000.
    EXPECT_EQ(1, write(VN_FCV_FIELD_OF_VIEW, 0));
    EXPECT_FLOAT_EQ(0.0001f, camera->fov);
    EXPECT_NEAR(20000, camera->projPlaneDistance, 1);
    EXPECT_EQ(1, write(VN_FCV_PLANE_DISTANCE, 1));
    // The parameter is in degrees, while fov holds radians: a half height of 1 at a distance of 1
    // is 45 degrees to either side.
    EXPECT_NEAR(90, read(VN_FCV_FIELD_OF_VIEW), 1e-4);

    const float former = VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT];
    EXPECT_EQ(1, write(VN_FCV_CAMERA_ASPECT, 1.5));
    EXPECT_EQ(1.5, read(VN_FCV_CAMERA_ASPECT));
    // Zero, negative and non-finite numbers are refused, and the 1.5 stays.
    for (float bad : {0.0f, -1.0f, NAN, INFINITY})
        EXPECT_EQ(0, write(VN_FCV_CAMERA_ASPECT, bad)) << bad;
    EXPECT_EQ(1.5, read(VN_FCV_CAMERA_ASPECT));
    VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT] = former;
}

TEST_F(Parameters, OfLightsDependOnTheirKind)
{
    light *point = VN_lightAllocate(VN_LIGHT_POINT);
    const struct {
        int type;
        int point, spot, sun; // 1: can be read, 2: can be written
    } cases[] = {
        {VN_FCV_LIGHT_START, 3, 3, 3},  {VN_FCV_LIGHT_INTEREST_X, 0, 3, 0}, {VN_FCV_SPOT_CONE, 0, 3, 0},
        {VN_FCV_AREA_LIGHT, 3, 3, 0},   {VN_FCV_AREA_SAMPLES_U, 0, 3, 0},   {VN_FCV_SUN_TIME, 0, 0, 3},
        {VN_FCV_SUN_LATITUDE, 0, 0, 1}, {VN_FCV_SPOT_PENUMBRA, 3, 3, 3},    {VN_FCV_LIGHT_SHADER, 1, 1, 1},
        {VN_FCV_LIGHT_UNUSED, 1, 1, 1}, {/*no type*/ 999, 0, 0, 0}};
    for (const auto &c : cases)
        for (auto [lit, expected] : {std::pair(point, c.point), {spot, c.spot}, {sun, c.sun}}) {
            VN_AttributeValue value = {};
            const int reads = VN_lightGetParam(c.type, lit, nullptr, &value);
            // The shift binds tighter than the or, so a read counts 1 and a write 2: the sun's
            // latitude, which can be read but not written, gives 1.
            EXPECT_EQ(expected, reads | VN_lightSetParam(c.type, lit, nullptr, &value) << 1) << c.type;
        }

    // Expressions write floats to switches, too.
    VN_AttributeValue on = number(1);
    EXPECT_EQ(1, VN_lightSetParam(VN_FCV_LIGHT_VISIBLE, spot, nullptr, &on));
    EXPECT_EQ(1, spot->visible);
    VN_lightDispose(point);
}

TEST_F(Parameters, OfRendersFitEachOther)
{
    VN_RenControl &control = VN_defaultControl;
    // The steps build on one another, and done is the setter's result. A refused step keeps the
    // value, as with a start frame of 51 while the current frame is 50. A number out of range may
    // also be accepted and limited: 9 for the filter sampling becomes 5.
    const struct {
        int type;
        double number;
        int done;
        double readBack;
    } steps[] = {
        {VN_FCV_RENDER_OUTPUT, 3, 1, 3},
        {VN_FCV_ANTI_ALIAS_MODE, 1, 0, 2},
        {VN_FCV_RENDER_OUTPUT, 4, 1, 4},
        {VN_FCV_ANTI_ALIAS_MODE, 2, 0, 0}, // refused: hardware rendering has its own antialiasing
        {VN_FCV_ANTI_ALIAS_MODE, -1, 1, -1},
        {VN_FCV_FILTER_SAMPLING, 9, 1, 5},
        {VN_FCV_FILTER_SAMPLING, 0, 1, 2},
        {VN_FCV_DOMINANT_FIELD, 2, 0, 0},
        {VN_FCV_PLAY_CURRENT_FRAME, 50, 1, 50},
        {VN_FCV_PLAY_START_FRAME, 51, 0, 1},
        {VN_FCV_PLAY_END_FRAME, 49, 0, 100},
        {VN_FCV_PLAY_CURRENT_FRAME, 101, 0, 50},
        {VN_FCV_PLAY_FRAME_STEP, 0, 1, 0},
        {VN_FCV_PLAY_FRAME_RATE, 25, 1, 25},
        {VN_FCV_PLAY_FRAME_RATE, 0, 0, 25},
        {VN_FCV_PLAY_FRAME_RATE, -1, 0, 25},
        {VN_FCV_LEAF_TRIANGLES, 0, 1, 1},
        {VN_FCV_SUPERSAMPLE_LEVEL, 1e6, 1, 32767}, // limited to 16 bits
    };
    for (const auto &step : steps) {
        EXPECT_EQ(step.done, write(step.type, step.number)) << step.type << " " << step.number;
        EXPECT_EQ(step.readBack, read(step.type)) << step.type << " " << step.number;
    }
    // Follows from the frame step of 0 above.
    EXPECT_EQ(1, VN_stepAdaptive);

    camera->aspect = 1.333f;
    EXPECT_EQ(1, write(VN_FCV_RENDER_X_RES, 500));
    // 500 / 1.333 is 375.09, cut to 375. Rendering in fields makes it the even 374, as two fields
    // share the lines.
    EXPECT_EQ(375, control.yres);
    EXPECT_EQ(1, write(VN_FCV_RENDER_FIELDS, 1));
    EXPECT_EQ(374, control.yres);

    VN_AttributeValue left = number(0.25f), right = number(0.25f), none = {VN_TYP_STRING, {}};
    VN_sceneSetParam(VN_FCV_REGION_LEFT, &control, nullptr, &left);
    VN_sceneSetParam(VN_FCV_REGION_RIGHT, &control, nullptr, &right);
    // Left and right are margins: a quarter off either side of 500 leaves 250.
    EXPECT_EQ(250, control.sfoxres);
    // A null string is accepted in both cases but stored differently: as an empty text for the
    // script and as null for the output name.
    none.value.s = nullptr;
    EXPECT_EQ(1, VN_sceneSetParam(VN_FCV_RENDER_PRE_SCRIPT, &control, nullptr, &none));
    EXPECT_EQ(1, VN_sceneSetParam(VN_FCV_TRACER_OUTPUT_NAME, &control, nullptr, &none));
    EXPECT_STREQ("", control.prescrpt);
    EXPECT_EQ(nullptr, control.tracer.mroutnam);
    EXPECT_EQ(0, VN_sceneSetParam(VN_FCV_TRACER_OUTPUT_SHADERS, &control, nullptr, &left));
}

// --- the curves of elements that belong to a model

TEST_F(Parameters, NameOneOfSeveralWeights)
{
    __VN_Elem *owner = vn_elementOf(model);
    VN_edAddShape(model);
    const int shapes = VN_edGetElemFromShape(model, nullptr)->index;
    // The curves hang on the shape's element, while the lookups below start from the model's. They
    // are counted in the order in which they are added here.
    const fcurve *weights[] = {animate(VN_CHAP_SHAPES, shapes, VN_FCV_SHAPE_WEIGHTS),
                               animate(VN_CHAP_SHAPES, shapes, VN_FCV_SHAPE_WEIGHTS)};

    // Index -1 asks for no particular weight and gets the first; 2 is past the two curves, so the
    // result is null and found is 0.
    const struct {
        int index, found;
        const fcurve *fcv;
    } cases[] = {{-1, 1, weights[0]}, {0, 1, weights[0]}, {1, 1, weights[1]}, {2, 0, nullptr}};
    for (const auto &c : cases) {
        int relid, group, found;
        const VN_FcvAccessInfo access = {c.index, 0, 0};
        EXPECT_EQ(c.fcv, VN_edElementStaticFcvGet(owner, VN_FCV_SHAPE_WEIGHTS, &access, &relid, &group,
                                                  nullptr, &found))
            << c.index;
        EXPECT_EQ(c.found, found) << c.index;
    }

    VN_AttributeValue value = number(1);
    const VN_FcvAccessInfo any = {1, 0, 0};
    // The test gives the model no cluster and its shape no interpolation curve, so these calls
    // find nothing to work on.
    EXPECT_EQ(0, VN_edElementStaticValueGet(owner, chapter(VN_CHAP_MODELS), VN_FCV_CLUSTER_WEIGHTS, &any,
                                            &value, nullptr));
    EXPECT_EQ(0, VN_edElementStaticValueSet(owner, chapter(VN_CHAP_MODELS), VN_FCV_CLUSTER_WEIGHTS, &any,
                                            &value, /*unused=*/-1, nullptr));
    EXPECT_EQ(0, VN_edElementStaticValueGet(owner, chapter(VN_CHAP_MODELS), VN_FCV_SHAPE_INTERPOLATION, &any,
                                            &value, nullptr));
    EXPECT_EQ(1, VN_edElementStaticValueSet(owner, chapter(VN_CHAP_MODELS), 999, &any, &value, /*unused=*/-1,
                                            nullptr));
}
