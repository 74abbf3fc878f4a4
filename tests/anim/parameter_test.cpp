#include "core/anim/attribute_value.h"

#include <cmath>
#include <iterator>
#include <set>

#include "core/anim/access_info.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/graphic/gprops.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/transform.h"
#include "core/render/rencontrol.h"
#include "tests/anim/animated_scene.h"

// A scene with one object of each kind
class Parameters : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        model = newModel("model", nullptr);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, 0);
        model->phyProps = VN_dynamatterAllocate();
        model->chnVars = VN_dynachnvarAllocate(0);

        VN_procData->camera = camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
        VN_graflistAddData(list, camera, VN_GRAF_CAMERA, 0);
        for (auto [kind, lit] : {std::pair(VN_LIGHT_SPOT, &spot), std::pair(VN_LIGHT_SUN, &sun)}) {
            *lit = VN_lightAllocate(kind);
            VN_graflistAddData(list, *lit, VN_lightGetGrafType(*lit), 0);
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
        VN_graflistClear(list);
        VN_txt3dFree(nullptr, solid);
        VN_txt2dDispose(nullptr, &texture);
        __VN_Material *record = material;
        VN_materialDispose(nullptr, &material);
        free(record);
        VN_lightDispose(spot);
        VN_lightDispose(sun);
        free(camera->name);
        free(camera);
        VN_procData->camera = nullptr;

        for (char *text : {VN_defaultControl.rleprefx, VN_defaultControl.prescrpt, VN_defaultControl.pstscrpt,
                           VN_defaultControl.tracer.mrlnkstr, VN_defaultControl.tracer.mroutnam})
            free(text);
        VN_defaultControl = formerControl;
        VN_frameCurrent = VN_frameStart = 1;
        VN_frameEnd = 100;
        VN_frameRate = 30;
        AnimatedScene::TearDown();
    }

    // The element that has a parameter of that type
    VN_ElemIdentity ownerOf(int type)
    {
        const int chapter = VN_attdictGetChapidFromFcurve(&VN_ATD, type);
        int index = 0;
        if (chapter == VN_cid.id[VN_CHAP_CAMERAS])
            VN_edGetElemFromCamera(camera, &index);
        if (chapter == VN_cid.id[VN_CHAP_LIGHTS])
            VN_edGetElemFromLight(type == 189 ? sun : spot, &index);
        return {chapter, index, -1, nullptr};
    }

    double read(VN_ElemIdentity elem, int type, int coordSys = QLN_COORDSYS_LOCAL)
    {
        VN_AttGrpIndex index;
        VN_AttributeValue value = {};
        value.value.coord.system = coordSys;
        if (!VN_attdictGetGrpIndexFromFcurve(&VN_ATD, type, &index) ||
            !VN_edElementAttValueGet(&elem, &index, &value))
            return NAN;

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

    int write(VN_ElemIdentity elem, int type, double number, int coordSys = QLN_COORDSYS_LOCAL)
    {
        VN_AttGrpIndex index;
        if (!VN_attdictGetGrpIndexFromFcurve(&VN_ATD, type, &index))
            return 0;

        VN_AttributeValue value = {};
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

// What the updates write, the parameters read: two sets of tables that have to agree on each of some 140 numbers.
TEST_F(Parameters, FollowTheirCurvesAtAnyTime)
{
    int animated = 0;
    for (int i = 0; i < VN_ATD.nbFcvs; ++i) {
        const int type = VN_ATD.fcvIndex[i].id;
        const VN_Attribute &attribute = VN_ATD.attribs[VN_ATD.fcvIndex[i].attrib];
        const VN_ElemIdentity owner = ownerOf(type);
        const VN_ChapKind chapter = vn_chapterKind(owner.chapter);
        if (attribute.kind != 0 || (attribute.access & 6) != 6 || chapter == VN_CHAP_WAVES || type == 185 ||
            type == 186 || type == 187 || type == 188)
            continue;

        // A switch is off from 1 s on; the sun's time has whole seconds; the rest stays between 0 and 1.
        const bool isSwitch = attribute.type == VN_TYP_BOOLEAN;
        const float low = isSwitch      ? 1
                          : type == 189 ? 100
                                        : 0.1f + float(type) / 1000,
                    high = isSwitch      ? 0
                           : type == 189 ? 200
                                         : low + 0.2f;
        fcurve *fcv = fill(animate(chapter, owner.elem, type), {{0, low}, {isSwitch ? 1.0f : 2.0f, high}});
        const auto at = [&](float time) {
            VN_sceneUpdateItems(time, 1, nullptr, 0);
            const double value = read(type);
            return type >= 215 && type <= 217 ? value * 0.0174532925 : value; // their curves hold radians
        };

        const double halfway = isSwitch ? 0 : (low + high) / 2;
        EXPECT_NEAR(halfway, at(1), 1e-5) << attribute.name << " " << type;
        EXPECT_NEAR(high, at(5), 1e-5) << attribute.name << " " << type;
        EXPECT_NEAR(halfway, at(1), 1e-5) << attribute.name << " " << type;
        EXPECT_NEAR(low, at(0), 1e-5) << attribute.name << " " << type; // leaves it visible
        ++animated;

        int curve = VN_elemdictFindElemByData(dict, VN_cid.id[VN_CHAP_ANIMATION], fcv);
        VN_elemdictSetDeleteElem(dict, VN_cid.id[VN_CHAP_ANIMATION], elem(VN_CHAP_ANIMATION, curve), curve,
                                 -1, 0, 1);
    }
    EXPECT_GT(animated, 130);
}
