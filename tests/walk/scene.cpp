/*
 * Builds a scene out of models, deformations, expressions and lights, and turns the state of a
 * scene into maps of text that can be compared entry by entry. The makers all work on the current
 * graph list and dictionary and find earlier objects by name, so makeWalkedScene has to call them
 * before it shares materials and adds formulas. writtenScene collects what is stored, mostly by
 * sending the save functions to memory instead of files, while shownScene collects matrices and
 * geometry after evaluation. Both first remove the signs of zeros, so that equal scenes give equal
 * text. Several globals are swapped for the duration of a step and put back afterwards.
 */
#include "tests/walk/scene.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <regex>
#include <sstream>

#include "core/anim/custom_value.h"
#include "core/anim/expression.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/channel/channel.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elementfile.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/merged_materials.h"
#include "core/database/setupfile/setup_sections.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/shape.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/kinematics/particle.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/graflist.h"
#include "core/model/parenting.h"
#include "core/model/tag_points.h"
#include "core/opensyst/custom_effect.h"
#include "core/tt/txt3d.h"
#include "editor/anim/animation_owner.h"
#include "samples/scene_maker.h"
#include "tests/database/sample_models.h"

// The node is looked up at each call, so the model has to be in the current list already, as it is
// after show(newModel(...)).
static __VN_GrafNode *nodeOf(__VN_Model *model)
{
    return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
}

static VN_Mesh *box(VN_Vector half)
{
    Faces faces;
    addBox(faces, {}, half);
    return meshOfFaces(faces);
}

static void addSurfaces(const std::string &pictures)
{
    __VN_Material *paint = newMaterial("paint", {0.8f, 0.3f, 0.2f}, 0.5f);
    addPicture(paint,
               writePicture(pictures + "/tiles", 8, [](double x, double y) { return vector(x, y, 0.5); }),
               VN_T2D_XY);
    __VN_Model *crate = newModel("crate", VN_MODELTYPE_MESH, box({1, 1, 1}), {-6, 0, 0}, {0, 20, 0});
    // VN_modelSetState takes size, rotation and position together. The present rotation and
    // position are therefore read first and handed back, and only the size changes, to 0.7 along
    // x.
    const VN_Vector size = {0.7f, 1, 1}, turn = crate->vrot, position = crate->trans;
    VN_modelSetState(crate, &size, &turn, &position);
    crate->pathParam[1] = turn.y; // as after turning it by hand
    // It has no material of its own and shows that of its father.
    newModel("lid", VN_MODELTYPE_MESH, box({1, 0.1f, 1}), {0, 1.5f, 0}, {}, crate);
    // The paint becomes mtrl[0] of the crate, which is where makeWalkedScene fetches it again for
    // the deformed models.
    show(crate, paint);
    show(newModel("ball", VN_MODELTYPE_MESH, octahedron(1, 1), {-3, 0, 0}),
         newMaterial("glaze", {0.1f, 0.3f, 0.6f}, 1));

    // Patch and NURBS surface are sampled from one function, so bowl and vase have the same
    // outline: up = 0 gives 0.4 and 0, up = 1 gives 1.4 and 1.
    const auto bowl = [](double round, double up) { return turned(round, 0.4 + up, up); };
    show(newModel("bowl", VN_MODELTYPE_PATCH, patchRound(6, 5, bowl), {0, 0, 0}));
    show(newModel("vase", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(6, 5, bowl), {3, 0, 0}));
    show(newModel("plate", VN_MODELTYPE_FACE, sampleFace(/*nurbs=*/false), {6, 0, 0}));
}

static void addCurves()
{
    const std::vector<VN_Vector> points = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}};
    show(newModel("wire", VN_MODELTYPE_SPLINE, splineThrough(points), {-6, -4, 0}));
    show(newModel("rope", VN_MODELTYPE_SPLINE, splineThrough(points), {-6, -6, 0}));
    VN_modelTouchDefinition(show(newModel("rail", VN_MODELTYPE_NURBS_CURVE, sampleCurve(), {0, -4, 0})));
    show(newModel("group", VN_MODELTYPE_NULL, nullptr, {4, -4, 0}));
}

static __VN_Model *addArm()
{
    __VN_Model *root = VN_chainCreate({-6, 4, 0}, {});
    // The joints are given by position, so the length is passed as 0. From (-6, 4) to (-4, 5) and
    // on to (-2, 4), each bone comes out sqrt(5), about 2.24, long.
    __VN_Model *end =
        VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_TO_POSITION, {-4, 5, 0}, /*length=*/0, VN_IKCNS_NONE);
    VN_chainAddJoint(end, VN_IN_PLANE, VN_BONE_TO_POSITION, {-2, 4, 0}, /*length=*/0, VN_IKCNS_NONE);
    VN_skeChainRename(root, /*newChain=*/1);

    // With half a length of 2 around x = -4, the skin reaches from x = -6 to x = -2, just as far
    // as the chain, so that both bones have points near them to move.
    __VN_Model *skin = show(newModel("skin", VN_MODELTYPE_MESH, box({2, 0.2f, 0.2f}), {-4, 4.5f, 0}));
    VN_modelCreateParent(nodeOf(skin), nodeOf(root), VN_KEEP_SELECTION);
    vn_envelopeBind(skin, VN_ENV_GLOBAL, root, /*levels=*/100, VN_ASSMTHD_NEAREST);
    return root;
}

// The wave gets its amplitude, icon, decay and spread before it enters the list, and the model
// joins it last. The returned pointer is the one that the list holds, so a caller may go on
// changing the wave, as with keyAll, but must not free it.
wave_list_struct *addWave(__VN_Model *track, __VN_Model *model, int branch)
{
    wave_list_struct *wave = vn_waveAllocate();
    vn_waveAmpCreate(&wave->amplitude, track);
    vn_waveCreateIconMdl(wave);
    VN_waveInitDecay(wave);
    VN_waveInitSpread(wave);
    VN_graflistAddData(vn_currentGrafList(), wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    VN_waveAddMdl(wave, model, branch, /*fromFile=*/0);
    return wave;
}

// Each deformation gets a model of its own, so that none blocks the commands of another.
static void addDeformed()
{
    // The boxes are 1.6 wide and their centres 2 apart, which leaves gaps of 0.4: the first covers
    // x from -0.8 to 0.8, the next one from 1.2 to 2.8.
    const auto deformed = [](const char *name, float x) {
        return show(newModel(name, VN_MODELTYPE_MESH, box({0.8f, 0.8f, 0.8f}), {x, 4, 0}));
    };
    __VN_Model *cage = deformed("caged", 0);
    // Three numbers, one for each axis: 1 * 2 * 1 gives two cells, divided along y. The empty
    // initializer sets all three interpolations to the enumerator with value 0.
    const int cells[3] = {1, 2, 1};
    const VN_LatInterp kinds[3] = {};
    vn_modelPutIntoLattice(cage, /*branch=*/false, vn_latticeAround(cage, /*branch=*/false, cells, kinds));

    __VN_Model *bent = deformed("bent", 2), *track = nullptr;
    const std::vector<VN_Vector> points = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}};
    // This spline serves twice: the bent model is fitted to it here, and the wave at the end takes
    // its amplitude from it. It has to exist before either call.
    track = show(newModel("track", VN_MODELTYPE_SPLINE, splineThrough(points), {0, 7, 0}));
    vn_modelFitToCurve(bent, track, /*branch=*/0);

    __VN_Model *held = deformed("held", 4);
    // The function takes a pointer because it can also read a tag; with get = 0 it sets the tag
    // from this variable.
    int16_t on = 1;
    for (const int point : {1, 2, 5})
        VN_ctrlVertexGetSetTagged(held, point, /*get=*/0, &on);
    // The cluster takes its members from the tagged points, so the tagging loop has to come first;
    // here they are 1, 2 and 5. The name is passed as a heap copy, and nothing here frees it.
    vn_klusterSetFromTagged(held, VN_klusterAddToList(held, strdup("tip"), /*makesElement=*/1));

    __VN_Model *shaped = deformed("shaped", 6);
    // Nothing here alters the mesh between the two calls, so both keys hold the same shape. They
    // only provide a shape animation with more than one key.
    vn_shapeInsertKey(shaped, /*time=*/0);
    vn_shapeInsertKey(shaped, /*time=*/1);

    addWave(track, deformed("sea", 8), 0);
}

static void addMovement()
{
    // No element is passed with the expression: the name is null and the index -1, so the target
    // comes from the left side of the formula. As elements must exist while it is parsed, the
    // models it mentions have to be made before the call. The formula itself is the message of a
    // failed check.
    const auto drive = [](const char *formula) {
        VN_Expression *expression = nullptr;
        VN_genCusExprParsingTree(formula, /*vars=*/nullptr, /*nbVars=*/0, &expression,
                                 /*elementsMustExist=*/1, /*argNames=*/nullptr);
        check(!VN_edElementSetExpression(expression, /*name=*/nullptr, /*index=*/-1), formula);
    };
    __VN_Model *wheel = show(newModel("wheel", VN_MODELTYPE_MESH, box({0.5f, 0.5f, 0.5f}), {8, 0, 0}));
    // These keys start a chain of dependencies. At frame 20 the wheel has rotx = 90, the
    // expression gives driven 2 * 90 = 180, and tied takes its orientation from driven. At frame 1
    // all of them start from 0.
    animate(wheel, VN_FCV_MODEL_ROTATION_X, VN_INTERP_LINEAR, {{1, 0}, {20, 90}});
    animate(wheel, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, {{1, 0}, {20, 2}});
    __VN_Model *driven = show(newModel("driven", VN_MODELTYPE_MESH, box({0.5f, 0.5f, 0.5f}), {8, -3, 0}));
    drive("driven.rotx = 2 * wheel.rotx");
    __VN_Model *tied = show(newModel("tied", VN_MODELTYPE_MESH, box({0.5f, 0.5f, 0.5f}), {8, -5, 0}));
    VN_itemSetConstraint(tied, VN_GRAF_MODEL, driven, VN_GRAF_MODEL, VN_REL_ORIENTATION_CONSTRAINT);
}

static void addRider()
{
    __VN_Model *rider = show(newModel("rider", VN_MODELTYPE_MESH, box({0.3f, 0.3f, 0.3f}), {-8, 0, 0}));
    const std::vector<VN_Vector> points = {{0, 0, 0}, {0, 1, 0}, {0, 2, 0}, {0, 3, 0}};
    __VN_Model *track = show(newModel("way", VN_MODELTYPE_SPLINE, splineThrough(points), {-9, 0, 0}));
    vn_itemSetPath(rider, VN_GRAF_MODEL, track);
    // Path and size change over the same frames. Halfway, at frame 10.5, the path value is 50 and
    // the x scale 1.5; at frame 20 they are 100 and 2.
    animate(rider, VN_FCV_MODEL_PATH, VN_INTERP_LINEAR, {{1, 0}, {20, 100}});
    animate(rider, VN_FCV_MODEL_SCALING_X, VN_INTERP_LINEAR, {{1, 1}, {20, 2}});
}

// Adds objects for special commands: a model with another prefix, textures that can be put over others, and an unused
// animation.
static void addSpares()
{
    VN_ElemDict *dict = vn_currentDict();
    const auto cube = [](const char *name, float x) {
        return show(newModel(name, VN_MODELTYPE_MESH, box({0.4f, 0.4f, 0.4f}), {x, -8, 0}));
    };
    __VN_Elem *twin = vn_elementOf(cube("twin", -6));
    // Only the prefix changes, so nameInScene returns "other-twin" for this element, while a
    // lookup of the bare name still has "twin" to find.
    VN_elemdictChangeName(dict, chapters::models, twin, "other", "twin");

    // Each pass makes a texture, a material that uses it and a cube that shows the material:
    // "stone" gives stone_grain, stone and stone_cube. The texture is put into the list before the
    // material refers to it.
    for (const auto &[name, x] : {std::pair("stone", -4.0f), std::pair("slate", -2.0f)}) {
        __VN_Texture3D *texture = VN_texture3DAllocate();
        VN_strSet(&texture->name, (std::string(name) + "_grain").c_str());
        texture->kind = VN_SOLID_WOOD;
        VN_updTxt3dTurb(texture);
        VN_graflistAddData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
        __VN_Material *material = newMaterial(name, {0.5f, 0.5f, 0.5f}, 0.2f);
        vn_texture3Dlassociate(material, texture);
        VN_materialAssociate(cube((std::string(name) + "_cube").c_str(), x), material);
    }

    __VN_Model *former = cube("former", 0);
    animate(former, VN_FCV_MODEL_ROTATION_X, VN_INTERP_LINEAR, {{1, 0}, {20, 45}});
    // Animating the model created an element in the animation chapter. It is found by its name
    // among the top level elements, starting with the highest index, and separated from the model,
    // so that it stays in the dictionary without a user. The list is a reference to the live one,
    // so the loop ends right after that call instead of going on over a list that may have
    // changed.
    const VN_ElemList &files = dict->chapters[chapters::animation];
    for (int i = files.nbElems; i-- > 0;)
        if (__VN_Elem *file = files.elems[i]; file->hierLevel == 0 && file->listNode &&
                                              file->listNode->name &&
                                              strcmp(file->listNode->name, "former") == 0) {
            vn_animDissociate(chapters::models, vn_elementOf(former), file);
            break;
        }
}

void makeWalkedScene(const std::string &pictures)
{
    // The flag stays 0 while the objects are made, because the lookups here and in the helpers
    // rely on names being exactly those given.
    const int formerUnique = std::exchange(VN_uniqueNameFlag, 0);
    // The keys of the helpers run from frame 1 to 20, so this length covers each animation
    // completely.
    setFrames(20);
    addSurfaces(pictures);
    addCurves();
    addArm();
    addDeformed();
    addMovement();
    addRider();
    addSpares();
    // The picture is projected onto each of them separately.
    for (const char *name : {"caged", "bent", "held", "shaped", "sea", "tied"})
        VN_materialAssociate(findModel(name), findModel("crate")->mtrl[0]);

    const __VN_Model *group = vn_newMetaSystemModel();
    VN_graflistAddData(vn_currentGrafList(), const_cast<__VN_Model *>(group), VN_GRAF_MODEL,
                       VN_ADD_UNSELECTED);
    __VN_Model *drop = vn_newMetaballModel();
    // VN_graflistAddData returns the node that it made, which is what the call needs instead of
    // the model. The definition of the group is the system itself, so the group has to be created
    // first.
    VN_metaballAddInSystem(VN_graflistAddData(vn_currentGrafList(), drop, VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                           static_cast<VN_MetaSystem *>(group->definition));

    addLight("lamp", VN_LIGHT_POINT, {-3, 3, 5}, {0.5f, 0.5f, 0.5f}, /*shadow=*/false);
    addLight("spot", VN_LIGHT_SPOT, {3, 6, 5}, {0.5f, 0.5f, 0.5f}, /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, {0, 1, 1}, {0.3f, 0.3f, 0.4f}, /*shadow=*/false);
    addLight("sun", VN_LIGHT_SUN, {1, 1, 1}, {0.3f, 0.3f, 0.3f}, /*shadow=*/false);
    VN_uniqueNameFlag = formerUnique;
    // The formulas come last because they refer to finished objects by name. The light created as
    // "lamp" is listed here as "lamp1".
    addToValues({"driven", "rider", "lamp1", "glaze"}); // nothing may store what these formulas add
}

// A missing name marks the test as failed but doesn't stop it, since EXPECT_NE goes on, and null
// is returned. Callers that use the result directly, as in findModel("crate")->mtrl[0], depend on
// the name being there.
__VN_Model *findModel(const char *name)
{
    auto *result = static_cast<__VN_Model *>(VN_itemGetByName(vn_currentGrafList(), name, VN_GRAF_SUBMODEL));
    EXPECT_NE(nullptr, result) << name;
    return result;
}

// ---- What a save would write

static std::string streamed(const std::function<void()> &write)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *former = std::exchange(VN_pipe, open_memstream(&text, &size));
    const int piped = std::exchange(VN_pipedFiles, 1);
    write();
    VN_pipedFiles = piped;
    // The global gets its former stream back before the other is closed, so it never refers to a
    // closed one. The buffer and its size are final only after fclose, so they may be read only
    // below this line. The size is passed on because the bytes may include zeros.
    fclose(std::exchange(VN_pipe, former));
    std::string written(text, size);
    free(text);
    return written;
}

// Elements with the same name differ in their prefix.
std::string nameInScene(const __VN_Elem *elem)
{
    const char *prefix = elem->listNode->prefix;
    return (prefix && *prefix ? std::string(prefix) + "-" : "") + elem->listNode->name;
}

// Adds each relation in words, with its data. The description contains them only by numbers.
static void addTies(VN_ElemDict *dict, std::map<std::string, std::string> &files)
{
    const auto nameOf = [dict](int chapter, const __VN_Elem *elem) {
        return std::string(dict->chapters[chapter].name) + "/" +
               (elem && elem->listNode && elem->listNode->name ? elem->listNode->name : "nothing");
    };
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int k = 0; k < dict->chapters[chapter].nbElems; ++k) {
            __VN_Elem *elem = dict->chapters[chapter].elems[k];
            // Only forward relations are visited, so each is reported from the side that owns it.
            // The test for a live element is part of the loop condition, so a deleted element gets
            // no passes at all.
            for (int group = 0; elem->deleteState == VN_ELEM_LIVE && group < elem->forward.nbGroups; ++group)
                for (int i = 0; i < elem->forward.groups[group].nbRels; ++i) {
                    VN_ARelation *rel = elem->forward.groups[group].rels[i];
                    if (rel->id < 0)
                        continue;
                    // The writer below gets the relation but not the element, so the present
                    // values have to be stored in the relation first; otherwise older data would
                    // be written.
                    VN_elemdictStoreRelationData(chapter, elem, rel);
                    char *text = nullptr;
                    size_t size = 0;
                    FILE *file = open_memstream(&text, &size);
                    VN_elemdictWriteRelationData(file, chapter, rel);
                    fclose(file);
                    // The key has the form "TIE chapter/tied=id=chapter/driven", and the text
                    // starts with "on" or "off". Prefixes are left out, so two relations can share
                    // a key; appending keeps both, in the order of the dictionary.
                    files["TIE " + nameOf(chapter, elem) + "=" + std::to_string(rel->id) + "=" +
                          nameOf(rel->chapter, vn_elementAt(dict, *rel))] +=
                        std::string(rel->active ? "on" : "off") + text;
                    free(text);
                }
        }
}

// Computing a position or mesh again can change the sign of a zero, which makes no difference.
static void dropSignsOfZeros()
{
    // Under the usual rounding, -0 + 0 is +0, and any other number stays what it was. The addition
    // looks pointless but does the whole work.
    const auto drop = [](VN_Vector *vector) { *vector = *vector + VN_Vector{0, 0, 0}; };
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
        __VN_Model *model = vn_modelOf(node);
        if (!model)
            continue;
        for (VN_Vector *vector : {&model->trans, &model->vrot, &model->scal})
            drop(vector);
        for (float &turn : model->pathParam)
            turn += 0.0f;
        int next = 0;
        // For anything but a mesh the condition is null at once and the loop has no passes. For a
        // mesh, the call moves the counter on and returns one definition after another, so the
        // counter has to start at 0 for each model.
        while (void *geometry =
                   model->type == VN_MODELTYPE_MESH ? VN_modelNextDefGet(model, &next) : nullptr) {
            const auto *mesh = static_cast<VN_Mesh *>(geometry);
            for (int i = 0; i < mesh->nbVertices; ++i)
                drop(&mesh->vertices[i].position);
            for (int i = 0; i < mesh->nbPolygons; ++i)
                for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                    drop(&mesh->polygons[i].nodes[k].normal);
        }
    }
}

void followCurvesOfEffects()
{
    // A value without a curve, or with a curve that has no keys, keeps the number it has.
    const auto follow = [](fcurve *curve, float &number) {
        if (curve && curve->nbKeys > 0)
            number = VN_fcurveFrameValue(curve, VN_frameCurrent);
    };
    for (const __VN_CustomStatus *module :
         {&VN_cusModel, &VN_cusMotion, &VN_cusActor, &VN_cusMatter, &VN_cusTools})
        for (auto *effect = module->sceneEffects ? module->sceneEffects->next : nullptr; effect;
             effect = effect->next)
            for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next) {
                if (value->type == VN_CUSTOM_FLOAT)
                    follow(value->fcv[0], value->fvalue);
                for (int i = 0; value->type == VN_CUSTOM_COLOUR && i < 4; ++i)
                    follow(value->fcv[i], value->color[i]);
            }
}

std::map<std::string, std::string> writtenScene()
{
    dropSignsOfZeros();
    VN_ElemDict *dict = vn_currentDict();
    // Both objects work until the end of the function, so that everything below is written under
    // them. They need names: as temporaries they would be gone before the first element is
    // written.
    const vn_WithUsersValues users(dict);
    const vn_WithoutMergedMaterials unmerged(dict);
    std::map<std::string, std::string> files;
    VN_edGetElementsGrafNodeInfo(dict);
    VN_globalMapListBuild(); // each save lists the pictures of textures anew
    vn_dbListPictures(dict);
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) // selections may differ
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            dict->chapters[chapter].elems[i]->selState = VN_SELECTED_NOT;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        // Scenes are described separately under "SCENES" below; the other excluded chapters get no
        // entry.
        if (list.kind != VN_STORED_IN_DATABASE || chapter == chapters::scenes ||
            chapter == chapters::pictures || chapter == chapters::renderPictures ||
            chapter == chapters::vantSetups)
            continue;
        for (int i = 0; i < list.nbElems; ++i) {
            __VN_Elem *elem = list.elems[i];
            // Elements below the top level get no entry of their own. The list node is tested here
            // because nameInScene reads it without a check.
            if (!elem->data || elem->deleteState != VN_ELEM_LIVE || elem->hierLevel != 0 || !elem->listNode)
                continue;
            const std::string name = std::string(list.name) + "/" + nameInScene(elem);
            files[name] = streamed([&] { vn_elemdictSaveElement(dict, VN_pDbiout, chapter, elem); });
        }
    }
    // A click on a box in the schematic folds its children. That isn't a change of the scene.
    std::vector<std::pair<int32_t *, int32_t>> folded;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            for (int32_t *value : {&dict->chapters[chapter].elems[i]->schemHidden,
                                   &dict->chapters[chapter].elems[i]->schemFlags})
                folded.push_back({value, std::exchange(*value, 0)});
    char *text = nullptr;
    size_t size = 0;
    if (FILE *file = open_memstream(&text, &size)) {
        vn_pictureFormatWrite(file);
        vn_renderAsciiWrite(file, &VN_defaultControl);
        fclose(file);
        // fclose has completed the buffer, and open_memstream ends it with a zero, so it can be
        // read as a plain string.
        files["RENDERS"] = text;
        free(text);
    }
    files["SCENES"] = streamed([&] {
        __VN_Elem *scene = VN_elemdictCreateDefaultDsc(dict);
        // Writing the description may change both marks. Putting them back keeps the scene as new
        // or as changed as it was before.
        const int isNew = scene->isNew, dirty = scene->dirty;
        VN_dbWriteDescriptionFile(VN_pDbiout, dict, &VN_RD, scene, /*unused=*/0, /*selectedOnly=*/0);
        scene->isNew = isNew;
        scene->dirty = dirty;
    });
    for (const auto &[value, former] : folded)
        *value = former;

    addTies(dict, files);

    // Settings with one file for the whole scene, which can only be written to a path
    const std::string path = std::string(getenv("HOME")) + "/setup";
    // All settings go through the same path one after another. Removing the file first makes a
    // writer that produces nothing give an empty text instead of the one before it. With the error
    // code, a file that isn't there yet is no problem.
    const auto filed = [&path](const char *name, const auto &write) {
        std::error_code error;
        std::filesystem::remove(path, error);
        write(path.c_str());
        std::ifstream file(path, std::ios::binary);
        return std::pair<std::string, std::string>(name,
                                                   std::string((std::istreambuf_iterator<char>(file)), {}));
    };
    files.insert(filed("EXPRESSIONS", [dict](const char *to) { VN_elemdictWriteExpressions(to, dict); }));
    // Default settings get no entry, so the key itself appears or vanishes when they change.
    if (VN_chnGetChannelSetup() && !VN_chnSetupDefault())
        files.insert(filed("SETUP_CHANNELS", [](const char *to) { VN_chnSetupSave(to); }));
    if (!VN_particleSetupDefault())
        files.insert(filed("SETUP_FLOCK", [](const char *to) { VN_particleSetupSave(to); }));

    // Only settings that are visible in renders of the scene
    const VN_RenControl &control = VN_defaultControl;
    const VN_Fade &fade = control.fade;
    const VN_Fog &fog = control.fog;
    std::ostringstream air;
    for (const float value :
         {float(fade.fadactiv), fade.fdstrt,      fade.fdstop,      fade.fdtransp,
          fade.fdred,           fade.fdgreen,     fade.fdblue,      float(fog.fogactiv),
          fog.fodens,           fog.fobase,       fog.fothick,      fog.fostrt,
          fog.fostop,           fog.fored,        fog.fogreen,      fog.foblue,
          control.ambiencr,     control.ambiencg, control.ambiencb, control.tracer.mrrefrr})
        air << value << " ";
    files["ATMOSPHERE"] = air.str();

    // Which bodies are left out of simulations is also set by the user, but isn't in any file.
    const VN_ElemList &models = dict->chapters[chapters::models];
    for (int i = 0; i < models.nbElems; ++i)
        if (const __VN_Elem *elem = models.elems[i]; elem->deleteState == VN_ELEM_LIVE && elem->data)
            if (const __VN_Model *model = vn_modelOf(elem); model->chnVars && model->chnVars->freeze)
                files["DEACTIVATED"] += nameInScene(elem) + " ";
    return files;
}

std::map<std::string, std::string> writtenAnywhere()
{
    std::map<std::string, std::string> files = writtenScene();
    // Shortens "crate.3-0" to "crate", but leaves "crate.3-1" alone. Only the contents are
    // changed; the keys stay as they are.
    for (auto &[name, content] : files)
        content = std::regex_replace(content, std::regex("\\.[0-9]+-0"), "");
    return files;
}

std::map<std::string, std::string> shownScene()
{
    dropSignsOfZeros();
    std::map<std::string, std::string> shown;
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
        __VN_Model *model = node->type == VN_GRAF_MODEL ? vn_modelOf(node) : nullptr;
        if (!model || model->father)
            continue;
        bool hasCurve = false;
        // Starts with the model itself and then goes through its descendants until null. Models
        // with a father are skipped above because they are reached from here.
        for (__VN_Model *each = model; each; each = VN_modelNextSon(model, each)) {
            hasCurve |= each->type == VN_MODELTYPE_SPLINE;
            std::string &text = shown[std::string("SHOWN/") + VN_grafnodeGetName(node) + "/" + each->name];
            for (int row = 0; row < 4; ++row)
                for (int column = 0; column < 4; ++column) {
                    char number[32]; // the position, without the last digits
                    // The small addition keeps noise from changing the text: -0.00000005 would
                    // print as "-0.000", and 0.0625 lies exactly between two results. With it,
                    // 0.0625 and 0.06249999 both give "0.063". It is added as a double because a
                    // float near 8 has steps of about 0.000001 and would lose it.
                    snprintf(number, sizeof number, "%.3f ", double(each->gmat[row][column]) + 1e-7);
                    text += number;
                }
            if (VN_modelLattice(each, nullptr)) // these aren't in any file
                for (const bool isTagged : vn_tagsOf(each))
                    text += isTagged ? '+' : '-';
        }
        if (hasCurve)
            continue; // their copies get numbers of their own
        char *bytes = nullptr;
        size_t size = 0;
        FILE *file = open_memstream(&bytes, &size);
        // The whole tree goes into one entry without its neighbours, with the geometry as
        // currently deformed. The bytes are binary, so the string below is made with their size.
        VN_modelBinaryWriteNode(file, model, /*children=*/1, /*siblings=*/0, /*markSaved=*/0,
                                /*currentGeometry=*/1);
        fclose(file);
        shown[std::string("SHAPE/") + VN_grafnodeGetName(node)] = std::string(bytes, size);
        free(bytes);
    }
    return shown;
}
