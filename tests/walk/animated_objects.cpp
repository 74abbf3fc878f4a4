// Objects for the commands that work on f-curves: for each entry of these menus, an object has keys of everything that
// the entry names.

#include <algorithm>
#include <set>
#include <stdexcept>
#include <string>

#include "core/anim/attribute_value.h"
#include "core/anim/expression.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/shape.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/classic_scaling.h"
#include "core/matter/texture3d.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/thread.h"
#include "core/system/vector.h"
#include "core/tt/txt3d.h"
#include "samples/bodies.h"
#include "tests/database/sample_models.h"
#include "tests/walk/scene.h"

namespace
{

__VN_Model *box(const char *name, VN_Vector position)
{
    // The mesh is centred on the model's own origin; the position is given to the model instead,
    // so boxes differ only in name and place.
    Faces faces;
    addBox(faces, {}, {0.4f, 0.4f, 0.4f});
    return show(newModel(name, VN_MODELTYPE_MESH, meshOfFaces(faces), position));
}

// Calls visit(type, value) for each value that can be animated. Positions are numbers here, as they can't follow a path
// at the same time.
template <class Visit>
void eachValue(__VN_Elem *elem, int chapter, Visit visit)
{
    static const std::set<int> pathTypes = {VN_FCV_MODEL_PATH,          VN_FCV_CAMERA_PATH,
                                            VN_FCV_INTEREST_PATH,       VN_FCV_LIGHT_PATH,
                                            VN_FCV_LIGHT_INTEREST_PATH, VN_FCV_WAVE_PATH};
    // The condition passed is the failing one: the next line reads elem->index, so a missing
    // element has to stop here.
    check(elem == nullptr, "an animated object");
    VN_ElemIdentity identity = {chapter, elem->index, -1, elem};
    for (int a = 0; a < VN_ATD.nbAttribs; ++a) {
        const VN_Attribute &attribute = VN_ATD.attribs[a];
        // Keeps attributes that belong to the element itself and carry the animate access bit; any
        // others are passed over.
        if (attribute.kind != VN_ATTRIB_OF_ELEMENT || !(attribute.access & VN_ACCESS_ANIMATE))
            continue;
        VN_AttGrpIndex index = attribute.index;
        // The counter is a reference to index.component, so counting also moves the index that
        // VN_edElementAttValueGet receives. With three curves per attribute, components 0, 1 and 2
        // are read in turn, each paired with its own entry in fcvIds.
        for (int &component = index.component = 0; component < attribute.nbFcvs; ++component) {
            VN_AttributeValue value = {};
            const int type = attribute.fcvIds[component];
            // A component whose value can't be read for this element is left out, so what gets
            // visited depends on the element's state at the time of the call.
            if (!pathTypes.count(type) && VN_edElementAttValueGet(&identity, &index, &value) == 1)
                visit(type, value);
        }
    }
}

// Adds two keys for each value that can be animated.
void keyAll(__VN_Elem *elem, int chapter)
{
    eachValue(elem, chapter, [=](int type, const VN_AttributeValue &value) {
        // Types other than float and coordinate count as whole numbers and get two equal keys. A
        // float of 0.5 gets 0.5 at frame 1 and 0.625 at frame 20, so its curve really moves.
        const bool isWhole = value.type != VN_TYP_FLOAT && value.type != VN_TYP_COORD;
        // An enumerated value keeps its current choice in the second half of its pair, so it is
        // read directly instead of through the general conversion.
        const float now =
            value.type == VN_TYP_ENUMERATED ? float(value.value.pair[1]) : VN_getAttrValInFloat(&value);
        if (fcurve *curve = VN_fcurveCheckAdd(elem, type))
            for (const int frame : {1, 20})
                VN_fcurveAddKey(curve, VN_fkeyFrameCreate(frame, now + (frame == 20 && !isWhole ? 0.125f : 0),
                                                          /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    });
}

// Serves object types that have their own lookup function. The chapter kind is translated through
// VN_cid.id, because the overload for elements expects the chapter's number.
template <class Object>
void keyAll(Object *object, __VN_Elem *(*find)(Object *, int *), VN_ChapKind chapter)
{
    keyAll(find(object, nullptr), VN_cid.id[chapter]);
}

// Models are keyed most often, so this overload supplies their lookup and chapter.
void keyAll(__VN_Model *model)
{
    keyAll(model, VN_edGetElemFromModel, VN_CHAP_MODELS);
}

__VN_Texture3D *woodTexture(const char *name)
{
    __VN_Texture3D *texture = VN_texture3DAllocate();
    VN_strSet(&texture->name, name);
    texture->kind = VN_SOLID_WOOD;
    VN_updTxt3dTurb(texture);
    VN_graflistAddData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    return texture;
}

// Adds notes, as effects and programs do, to a model, to one of its points and to one of its polygons.
void addNotes(__VN_Model *model)
{
    // Each call allocates a new node with its own copies of both strings, so no two places share
    // memory. The size of 5 is the four letters of "mine" plus the terminating zero.
    const auto note = [] {
        auto *node = static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
        node->tag = strdup("note");
        node->data = strdup("mine");
        node->size = 5;
        return node;
    };
    model->userData = note();
    // The pairs hold addresses of the model's fields, so one loop body fills in both the point and
    // the polygon notes.
    for (const auto &[where, data] : {std::pair(&model->vrtUserKl, &model->vrtUserData),
                                      std::pair(&model->polUserKl, &model->polUserData)}) {
        *where = VN_klusterAllocate();
        (*where)->nbPoints = 1;
        (*where)->indexes = static_cast<int32_t *>(VN_calloc(1, sizeof(int32_t)));
        *data = static_cast<__VN_UserNode **>(VN_calloc(1, sizeof(void *)));
        **data = note();
    }
}

void addLooks(const std::string &pictures)
{
    __VN_Model *puppet =
        newModel("puppet", VN_MODELTYPE_MESH, VN_meshCube({0.4f, 0.4f, 0.4f}, {}), {-10, 9, 0});
    // The arm is a child of the puppet and gets its shear keys before show is called on the
    // parent, so there is no separate show for it.
    __VN_Model *arm =
        newModel("sheared", VN_MODELTYPE_MESH, VN_meshCube({0.2f, 0.4f, 0.2f}, {}), {1, 0, 0}, {}, puppet);
    const VN_CompInfoItem shear = {1, {0.1f, 0, 0}, {0, 0.1f, 0}};
    arm->flags |= VN_MARK_COMPENSATED;
    vn_classicSetShearKeys(arm, &shear, 1);
    show(puppet);
    __VN_Material *dress = newMaterial("dress", {0.6f, 0.2f, 0.3f}, 0.5f);
    const std::string picture =
        writePicture(pictures + "/cloth", 8, [](double x, double y) { return vector(x, 0.5, y); });
    __VN_LclMap *cloth = addPicture(dress, picture, VN_T2D_XY);
    // Both textures are wood, whatever their names say. The grain goes to the material and the
    // cloud to the model, which covers both ways of attaching a solid texture.
    __VN_Texture3D *grain = woodTexture("grain"), *cloud = woodTexture("cloud");
    vn_texture3Dlassociate(dress, grain);
    VN_materialAssociate(puppet, dress, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
    vn_texture3Dgassociate(puppet, cloud);

    // This texture is attached to the model, not to a material like the cloth, so it is built by
    // hand. It reuses the cloth's picture file.
    __VN_LclMap *wrap = VN_textureAllocate();
    VN_strSet(&wrap->name, "wrap");
    VN_strSet(&wrap->picName, picture.c_str());
    VN_updTxt2dEffects(wrap);
    VN_graflistAddData(vn_currentGrafList(), wrap, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    vn_textureLink(&puppet->txt, &puppet->gTxt, &puppet->nbTxt, wrap);
    VN_edModelSetGTexture2D(puppet, wrap);
    VN_global2dMapInsert(wrap, 1);
    dress->staticBlur = 1;
    addNotes(puppet);
    // Keying comes after all the links and settings, because keyAll takes the values as they are
    // now and skips those it can't read.
    keyAll(puppet);
    animate(arm, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 0}, {20, 60}});
    keyAll(dress, VN_edGetElemFromMaterial, VN_CHAP_MATERIALS);
    keyAll(cloth, VN_edGetElemFromTexture2D, VN_CHAP_TEXTURES2D);
    keyAll(grain, VN_edGetElemFromTexture3D, VN_CHAP_TEXTURES3D);
    keyAll(cloud, VN_edGetElemFromTexture3D, VN_CHAP_TEXTURES3D);
}

// Adds a cluster with a few points, which move.
void keyCluster(__VN_Model *model)
{
    int16_t on = 1;
    // With get at 0 the call writes the tag. The tags must be set before vn_klusterSetFromTagged,
    // which fills the cluster from them.
    for (const int point : {1, 2})
        VN_ctrlVertexGetSetTagged(model, point, /*get=*/0, &on);
    kluster *cluster = VN_klusterAddToList(model, strdup("grip"), /*makesElement=*/1);
    vn_klusterSetFromTagged(model, cluster);
    for (const float time : {0.0f, 0.5f})
        vn_clusterInsertKey(model, cluster, time);
    const int numbers = vn_clusterKeyFloats(model->type);
    // Shifts the second number of each of the two points in the second key, so the cluster moves
    // between the keys. With 4 numbers per point, entries 1 and 5 grow by 0.25. The bound of 2 *
    // numbers relies on exactly two points being tagged above.
    for (int i = 1; i < 2 * numbers; i += numbers)
        vn_clusterKey(cluster, 1)->entries[i] += 0.25f;
}

// Each kind of animated deformation gets a model of its own, as one kind of keys can block others.
void addDeformations()
{
    __VN_Model *boxed = box("boxed", {-8, 9, 0});
    const int cells[3] = {1, 2, 1};
    const VN_LatInterp kinds[3] = {};
    // The same box gets one lattice for the model and one for its branch, each with keys at both
    // times.
    for (const int branch : {0, 1}) {
        vn_modelPutIntoLattice(boxed, branch, vn_latticeAround(boxed, branch, cells, kinds));
        for (const float time : {0.0f, 0.5f})
            vn_latticeInsertKey(boxed, branch, time);
    }

    __VN_Model *morph = box("morph", {-6, 9, 0});
    vn_shapeInsertKey(morph, 0);
    vn_shapeInsertKey(morph, 0.5f);

    // A cluster on a mesh, with three points instead of two. Unlike in keyCluster, the entries of
    // the second key aren't changed afterwards.
    __VN_Model *pinched = box("pinched", {-4, 9, 0});
    int16_t on = 1;
    for (const int point : {1, 2, 5})
        VN_ctrlVertexGetSetTagged(pinched, point, /*get=*/0, &on);
    kluster *cluster = VN_klusterAddToList(pinched, strdup("grip"), /*makesElement=*/1);
    vn_klusterSetFromTagged(pinched, cluster);
    for (const float time : {0.0f, 0.5f})
        vn_clusterInsertKey(pinched, cluster, time);

    const std::vector<VN_Vector> points = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}};
    // Both radius and height grow with the second parameter: 0.5 passes 1.5 and 1, so the surface
    // widens as it rises.
    const auto sheet = [](double round, double up) { return turned(round, 1 + up, 2 * up); };
    // One model for each further geometry type, since vn_clusterKeyFloats makes the layout of a
    // cluster key depend on the type.
    keyCluster(show(newModel("reed", VN_MODELTYPE_SPLINE, splineThrough(points), {-14, 9, 0})));
    keyCluster(show(newModel("sleeve", VN_MODELTYPE_PATCH, patchRound(6, 5, sheet), {-17, 9, 0})));
    keyCluster(show(newModel("strand", VN_MODELTYPE_NURBS_CURVE, sampleCurve(), {-14, 12, 0})));
    keyCluster(show(newModel("hood", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 5, sheet), {-17, 12, 0})));

    __VN_Model *line = show(newModel("groove", VN_MODELTYPE_SPLINE, splineThrough(points), {-3, 9, 0}));
    __VN_Model *shell = show(newModel("shell", VN_MODELTYPE_PATCH, patchRound(6, 5, sheet), {2, 9, 0}));
    // This box carries two deformations at once, a lattice and a curve. The cage is pulled out of
    // shape at one corner point before the model receives it.
    __VN_Model *twofold = box("twofold", {5, 9, 0});
    VN_Lattice *cage = vn_latticeAround(twofold, /*branch=*/false, cells, kinds);
    cage->points[0].x -= 0.5f;
    vn_modelPutIntoLattice(twofold, /*branch=*/false, cage);
    vn_modelFitToCurve(twofold, line, /*branch=*/0);
    // All four boxes share one curve and one surface, and each is fitted before it is keyed, so
    // the values that come with the fitting can be found.
    for (const int branch : {0, 1}) {
        __VN_Model *curled = box(branch ? "curled_branch" : "curled", {-2, 9, 0});
        vn_modelFitToCurve(curled, line, branch);
        keyAll(curled);
        __VN_Model *wrapped = box(branch ? "wrapped_branch" : "wrapped", {2, 9, 0});
        vn_modelFitToSurface(wrapped, shell, branch);
        keyAll(wrapped);
    }
}

void addOthers()
{
    __VN_Model *drop = vn_newMetaballModel();
    const __VN_Model *group = vn_newMetaSystemModel();
    // The group enters the list before the ball. VN_metaballAddInSystem then takes the ball's list
    // node, not the model, together with the system held in the group's definition.
    VN_graflistAddData(vn_currentGrafList(), const_cast<__VN_Model *>(group), VN_GRAF_MODEL,
                       VN_ADD_UNSELECTED);
    VN_metaballAddInSystem(VN_graflistAddData(vn_currentGrafList(), drop, VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                           static_cast<VN_MetaSystem *>(group->definition));
    VN_modelChangeName(drop, "drip");
    keyAll(drop);

    keyAll(makeBody(box("weight", {8, 9, 0})));

    __VN_Model *gum = box("gum", {10, 9, 0});
    const int index = vn_elementOf(gum)->index;
    // The element stands at both ends of the relation, as the stretch concerns only the model
    // itself.
    VN_elemdictAddCompleteRelation(vn_currentDict(), &VN_RD, index, index, VN_REL_QUICK_STRETCH, 1, 0,
                                   VN_QuickStretchCreateData(nullptr), /*active=*/1);
    gum->matte = 0.5f;
    gum->matteMode = 1;
    gum->renderFlags = VN_SEEN_BY_EYE | VN_SEEN_BY_RAYS;
    gum->renderMode = 1;
    keyAll(gum);

    light *panel = addLight("panel", VN_LIGHT_POINT, {-3, 12, 5}, {0.5f, 0.5f, 0.5f}, /*shadow=*/true);
    // The area setting has to be made and validated before keyAll reads the light's values.
    panel->area = 1;
    VN_lightValidateAreaLight(panel);
    keyAll(panel, VN_edGetElemFromLight, VN_CHAP_LIGHTS);
    keyAll(addLight("noon", VN_LIGHT_SUN, {1, 1, 1}, {0.3f, 0.3f, 0.3f}, /*shadow=*/false),
           VN_edGetElemFromLight, VN_CHAP_LIGHTS);

    light *torch = addLight("torch", VN_LIGHT_SPOT, {3, 12, 5}, {0.5f, 0.5f, 0.5f}, /*shadow=*/true);
    torch->interest = {20, 12, 0}; // beside the place where the walk clicks
    keyAll(torch, VN_edGetElemFromLight, VN_CHAP_LIGHTS);
    keyAll(VN_procData->camera, VN_edGetElemFromCamera, VN_CHAP_CAMERAS);
    // This passes an element and a chapter number directly, so it picks the basic overload without
    // a lookup or translation through VN_cid.
    keyAll(VN_elemdictCreateDefaultDsc(vn_currentDict()), chapters::scenes);
}

} // namespace

// Stands outside the unnamed namespace, so other test sources can key a wave, which addOthers
// doesn't do.
void keyAll(wave_list_struct *wave)
{
    keyAll(vn_elementOf(wave), chapters::waves);
}

// Gives float and coordinate values an expression that adds 0.0625 to them. An empty set of names
// selects every live element in the listed chapters; otherwise an element needs a list node whose
// name is in the set.
void addToValues(const std::set<std::string> &names)
{
    // Being static, the counter keeps names unique across calls. Starting at 1001 gives equal
    // lengths up to sum9999, so sorting by name keeps the order of creation; sum10 would sort
    // before sum9.
    static int number = 1000; // a load sorts them by their names
    VN_ElemDict *dict = vn_currentDict();
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_MATERIALS,
                                   VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_WAVES, VN_CHAP_SCENES}) {
        const int chapter = VN_cid.id[kind];
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            if (__VN_Elem *elem = vn_elemdictLiveElem(dict, chapter, i);
                elem && (names.empty() || (elem->listNode && names.contains(elem->listNode->name))))
                eachValue(elem, chapter, [=](int type, const VN_AttributeValue &value) {
                    // The text has the form element.curve += 0.0625, with the element written as a
                    // reference that the expression parser can resolve.
                    const std::string formula = vn_expElementReference(chapter, elem) + "." +
                                                VN_fcvGetNameFromType(type) + " += 0.0625";
                    // Some values change with others.
                    const bool isDependent =
                        type == VN_FCV_BRANCH_MATTE ||
                        (type >= VN_FCV_PLANE_DISTANCE && type <= VN_FCV_PLANE_OFFSET_Y) ||
                        (type >= VN_FCV_FOCAL_LENGTH && type <= VN_FCV_CONFUSION_CIRCLE);
                    // A nonzero result from the validation means that the formula was refused.
                    // Values that already have an expression keep it, and whole numbers are left
                    // alone because a fraction is added.
                    if (isDependent || VN_edExprRelGetFromFcvID(dict, elem, type) ||
                        (value.type != VN_TYP_FLOAT && value.type != VN_TYP_COORD) ||
                        VN_validCustomExpress(formula.c_str(), nullptr, /*nbVars=*/0, nullptr,
                                              /*elementsMustExist=*/1))
                        return;
                    VN_Expression *expression = nullptr;
                    VN_genCusExprParsingTree(formula.c_str(), nullptr, /*nbVars=*/0, &expression,
                                             /*elementsMustExist=*/1, nullptr);
                    char *name = strdup(("sum" + std::to_string(++number)).c_str());
                    // The call gets the address of name and could change the pointer, so the
                    // memory is released only afterwards, through the same variable.
                    VN_edElementSetExpression(expression, &name, -1);
                    free(name);
                });
    }
}

// Fills the current scene. Call it before addToValues, which only reaches elements that already
// exist.
void addAnimatedObjects(const std::string &pictures)
{
    addLooks(pictures);
    addDeformations();
    addOthers();
}
