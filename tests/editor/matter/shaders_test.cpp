/*
 * Exercises shaders attached to materials, 3D textures and the render settings: copying, listing,
 * replacing with undo, stretching the keys of their values in time, and the dialog items that edit
 * them. A typical test puts elements into the scene dictionary `dict`, calls core or editor
 * functions, and compares shader names, relation texts or key times. The undo history and
 * VN_defaultControl are shared by the whole process, so tests that count or replay steps empty the
 * history first and last. A shader gets its final, numbered name when it enters the scene, which
 * is why expected names differ from those passed to `shader`.
 */
#include <gtest/gtest.h>

#include <stdlib.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/dbdir.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/history.h"
#include "core/model/history/shaders.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "editor/fcurve_editor.h"
#include "editor/matter/udf.h"
#include "editor/model/duplicate.h"
#include "tests/database/current_scene.h"
#include "tests/matter/sample_shader.h"
#include "tests/one_command.h"

namespace
{

// Scene fixture with helpers that make a shader, add a material with a model wearing it, and
// flatten a text list into one string to compare.
class Shaders : public CurrentScene
{
  protected:
    void TearDown() override
    {
        // The scene is torn down while its shaders still exist; shaders that a test left behind
        // are disposed of after that.
        CurrentScene::TearDown();
        VN_udfDisposeAll();
    }

    // Makes a shader outside the scene, so its name stays as given until it is added: "sheen"
    // becomes "sheen1" in VN_edAddUDF. The name may be null, for which lists show a placeholder.
    static __VN_UDF *shader(const char *name, VN_ChapKind kind = VN_CHAP_MATERIAL_SHADERS,
                            bool active = false)
    {
        __VN_UDF *made = VN_udfAllocate();
        VN_udfSetName(made, name);
        made->chapterId = chapter(kind);
        made->active = int16_t(active);
        return made;
    }

    // Adds the material of a vase: a save leaves out what no model wears.
    int addWorn(__VN_Material *material)
    {
        // The returned index is that of the material's element, by which a test can read the
        // material's relations.
        const int index = add(VN_CHAP_MATERIALS, "vase", material);
        VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(addModel("vase"))->index, index,
                               VN_REL_MODEL_MATERIAL);
        return index;
    }

    // Puts a | after each text, so rows a and b give "a|b|" and an empty list gives "".
    static std::string lines(const VN_Textlist *list)
    {
        std::string result;
        for (int i = 0; i < list->count; ++i)
            result += std::string(list->entries[i].text) + "|";
        // The array holds one entry more than `count`, and its null text marks the end.
        EXPECT_EQ(nullptr, list->entries[list->count].text);
        return result;
    }
};

} // namespace

// Duplicating a material must give the copy a shader of its own. Both start from the name "sheen";
// the original is numbered when it is added and the copy gets the next number, so the names stay
// distinct.
TEST_F(Shaders, AreCopiedWithTheirMaterial)
{
    __VN_Material *silk = VN_materialAllocate();
    // Added as selected, because vn_duplicateSelection works on the selection.
    __VN_GrafNode *node = VN_graflistAddData(list, silk, VN_GRAF_MATERIAL, VN_ADD_SELECTED);
    silk->materialShader = shader("sheen");
    VN_edAddUDF(silk, chapter(VN_CHAP_MATERIALS), silk->materialShader);
    vn_duplicateSelection();
    // The copy may stand before or after the original in the list, so the node that isn't the
    // original's is taken.
    __VN_Material *copy = vn_materialOf(list->first == node ? node->next : list->first);
    ASSERT_TRUE(copy && copy != silk);
    EXPECT_STREQ(VN_udfGetName(silk->materialShader), "sheen1");
    ASSERT_TRUE(copy->materialShader);
    EXPECT_STREQ(VN_udfGetName(copy->materialShader), "sheen2");
    // Clearing the list leaves the materials themselves allocated. Their shaders have to go before
    // the materials, whose slots hold the pointers to them.
    VN_graflistClear(list);
    for (__VN_Material *material : {silk, copy}) {
        VN_deleteMaterialShaders(material);
        free(material);
    }
}

// Follows a shader list through filling, adding, moving, deleting and modifying. Its last line,
// "<< Empty >>", counts as a row but stands for no shader, so it must stay last through every
// edit.
TEST_F(Shaders, ListsEndWithALineToAddOne)
{
    __VN_UDF *glass = shader("glass", VN_CHAP_MATERIAL_SHADERS, /*active=*/true),
             *nameless = shader(/*name=*/nullptr), *own = shader("own");
    // An internal shader is shown with blanks in place of the [X] or [ ] box.
    own->internal = 1;
    __VN_UDF *instances[] = {glass, nullptr, nameless};
    const std::string g = "[X]    glass|", n = "[ ]    <<no name>>|", o = "       own|",
                      end = "       << Empty >>|";

    // A negative count gives no list at all, rather than one with just the closing line.
    EXPECT_EQ(nullptr, VN_shdlistFill(instances, -1));
    // The null among the three instances is skipped, so the list has two shader rows and the
    // closing line.
    VN_Textlist *list = VN_shdlistFill(instances, 3);
    EXPECT_EQ(g + n + end, lines(list));
    // The new row goes in before the closing line, at index 2, and its `user` field points to the
    // shader.
    EXPECT_EQ(1, VN_shdlistAdd(list, own));
    EXPECT_EQ(g + n + o + end, lines(list));
    EXPECT_EQ(own, list->entries[2].user);

    // Rows are now glass, nameless, own, Empty at 0 to 3. Moving 0 or 3 changes nothing; moving 2
    // swaps own with nameless.
    VN_shdlistMoveup(list, 0);
    VN_shdlistMoveup(list, 3); // the first and the last line can't move
    VN_shdlistMoveup(list, 2);
    EXPECT_EQ(g + o + n + end, lines(list));
    // Deleting glass leaves own, nameless and Empty at 0 to 2, so the following call with 3 is out
    // of range and returns 0. Row 1, the nameless one, is then rewritten as glass.
    EXPECT_EQ(1, VN_shdlistDelete(list, 0));
    EXPECT_EQ(0, VN_shdlistDelete(list, 3));
    VN_shdlistModify(list, 1, glass);
    EXPECT_EQ(o + g + end, lines(list));

    // Row texts, the entry array and the list are separate allocations. The shaders aren't freed
    // with them; TearDown sees to those.
    for (int i = 0; i < list->count; ++i)
        free(list->entries[i].text);
    free(list->entries);
    free(list);
}

// Copying fills the slots that the source uses and leaves the others as they are: `to` gains a
// shadow shader, keeps its own volume shader and still has no material shader.
TEST_F(Shaders, AMaterialGetsCopiesInTheSlotsOfTheirKinds)
{
    __VN_Material *from = VN_materialAllocate(), *to = VN_materialAllocate();
    // Only `to` becomes an element of the scene, since the relations checked below are its own.
    const int toElem = add(VN_CHAP_MATERIALS, "to", to);
    __VN_UDF *kept = to->volumeShader = shader("fog", VN_CHAP_VOLUME_SHADERS);
    from->shadowShader = shader("dark", VN_CHAP_SHADOW_SHADERS);

    VN_copyMaterialShaders(to, from);
    ASSERT_NE(nullptr, to->shadowShader);
    EXPECT_NE(from->shadowShader, to->shadowShader);
    EXPECT_EQ(kept, to->volumeShader);
    EXPECT_EQ(nullptr, to->materialShader);
    // The copy was numbered on entering the scene, from "dark" to "dark1", and the relation
    // carries that name.
    EXPECT_EQ("550 dark1", relations(elem(VN_CHAP_MATERIALS, toElem)));

    // Deleting must empty the slot and also take the relation out of the dictionary, or the
    // element would still name a shader that is gone.
    VN_deleteMaterialShaders(to);
    EXPECT_EQ(nullptr, to->shadowShader);
    EXPECT_EQ("", relations(elem(VN_CHAP_MATERIALS, toElem)));
    // `from` still has its shadow shader here; that one is left for TearDown.
    free(from);
    free(to);
}

// A light chosen for a shader is stored as a relation to the light's element, not in the shader's
// slot of the material. Each way to copy a shader must carry that relation along: between
// materials, from a material to a texture, and from texture to texture.
TEST_F(Shaders, CopiesUseTheLightsThatTheUserChose)
{
    // The process id in the name keeps test runs that happen at the same time out of each other's
    // directory.
    const std::string library = testing::TempDir() + "beams" + std::to_string(getpid()),
                      file = library + "/beam.mat";
    std::filesystem::create_directory(library);
    // A heap copy, because the end of the test releases it with free.
    VN_cusShaderDbRoot = stringCopy(library.c_str());
    // Describes a shader "beam" with one parameter, an array of lights called lamps, which the
    // symbol table ties to item 1 of its dialog.
    std::ofstream(file) << "_DIALOG_TEMPLATE\n1, \"Beam\", 2, 0, 0, 0, 0, 300, 200\n"
                           "1, 5, \"\", 0, 0, 80, 20, 0, 0, MAX, 0\n2, 2, \"Lamps\", 90, 0, 170, 20, 0\n"
                           "_SYMBOLS\nlamps 1\nSELECT.lig.2 2\n_END\n_BROWSER\n2 1\n_END\n"
                           "_SHADER_DECLARE\ndeclare beam\narray\nlight lamps\n_END\n";
    const int lights = chapter(VN_CHAP_LIGHTS), kind = chapter(VN_CHAP_MATERIAL_SHADERS);
    light lamp = {};
    __VN_Material *from = VN_materialAllocate(), *to = VN_materialAllocate();
    const int lampElem = add(VN_CHAP_LIGHTS, "lamp", &lamp);
    add(VN_CHAP_MATERIALS, "from", from);
    add(VN_CHAP_MATERIALS, "to", to);
    from->materialShader = VN_udfAllocate();
    // Initializing reads the description just written, so the file has to be complete by now; the
    // temporary stream closes it at the end of its statement.
    ASSERT_TRUE(VN_udfInitialize(from->materialShader, "beam", file.c_str(), kind));
    VN_edAddUDF(from, chapter(VN_CHAP_MATERIALS), from->materialShader);
    // Stands in for the user's choice in the dialog. The final 2 is the same number with which
    // `chosen` reads the relation back.
    VN_elemdictAddUDFElemRelation(from->materialShader, dict, elem(VN_CHAP_LIGHTS, lampElem), lights, 2);

    // Gives the names of the lights related to a shader. The list is a heap string that the caller
    // frees, or null, which becomes "" so that a lost relation fails as a comparison instead of
    // crashing.
    const auto chosen = [=](__VN_UDF *shader) {
        char *names = VN_getRelationList(shader, lights, 2);
        const std::string text = names ? names : "";
        free(names);
        return text;
    };

    // `solid` takes its shader from `from`, and `copy` in turn from `solid`, so the last check
    // covers a copy of a copy.
    VN_copyMaterialShaders(to, from);
    __VN_Texture3D *solid = VN_texture3DAllocate();
    add(VN_CHAP_TEXTURES3D, "solid", solid);
    VN_copyT3DShader(solid, from->materialShader);
    __VN_Texture3D *copy = vn_textureCopyInScene(solid, VN_WITHOUT_ANIMATION);
    EXPECT_EQ("lamp", chosen(solid->udf));
    EXPECT_EQ("lamp", chosen(copy->udf));
    VN_txt3dFree(nullptr, solid);
    VN_txt3dFree(nullptr, copy);
    for (__VN_Material *material : {from, to}) {
        EXPECT_EQ("lamp", chosen(material->materialShader));
        VN_deleteMaterialShaders(material);
        free(material);
    }
    // The global is set to null as its string is freed, so that later tests don't find a dangling
    // path.
    free(std::exchange(VN_cusShaderDbRoot, nullptr));
    std::filesystem::remove_all(library);
}

// Dialogs edit copies, which then replace the shaders.
TEST_F(Shaders, WhatTookAPlaceIsUndone)
{
    // Steps are counted from here, so none may be left from before.
    VN_historyDispose();
    __VN_Material *material = VN_materialAllocate();
    const int index = addWorn(material);
    // Runs one edit as one command and returns the number of undo steps afterwards. vn_udfHandOver
    // gets the address of `edited` and may change it; whatever the variable holds afterwards is
    // disposed of here.
    const auto command = [&](__VN_UDF *edited) {
        inOneCommand(
            [&] { vn_udfHandOver(material, chapter(VN_CHAP_MATERIALS), &material->volumeShader, &edited); });
        VN_udfDispose(edited);
        return vn_historySteps();
    };
    EXPECT_EQ(1, command(shader("haze", VN_CHAP_VOLUME_SHADERS)));
    // Handing over an identical copy must not add a step, so the count stays at 1.
    EXPECT_EQ(1, command(VN_udfCopy(material->volumeShader))) << "an unchanged one is no step";
    EXPECT_EQ(2, command(shader("smoke", VN_CHAP_VOLUME_SHADERS)));

    std::string seen;
    // 0 undoes and 1 redoes. From smoke the slot goes to haze1, none, haze1, smoke and haze1
    // again. The relations are read at each stop too, since they have to follow the slot.
    for (const int redo : {0, 0, 1, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        const char *name = VN_udfGetName(material->volumeShader);
        seen += std::string(name ? name : "none") + "=" + relations(elem(VN_CHAP_MATERIALS, index)) + " ";
    }
    // "haze" was numbered on entering an empty slot, while "smoke", which replaced another shader,
    // kept its name.
    EXPECT_EQ("haze1=550 haze1 none= haze1=550 haze1 smoke=550 smoke haze1=550 haze1 ", seen);
    // The steps refer to this material's shaders, so the history is emptied before these are
    // deleted.
    VN_historyDispose();
    VN_deleteMaterialShaders(material);
    free(material);
}

// Output shaders sit in an array of the render settings, where order matters, and have no owning
// material. Undo must therefore bring back both which shaders there are and their sequence.
TEST_F(Shaders, ThoseOfPicturesComeBackInTheirOrder)
{
    VN_historyDispose();
    VN_MentalRay &tracer = VN_defaultControl.tracer;
    // The array is saved before the change, as undo returns to the state saved; calling `change`
    // first would record its result instead.
    const auto command = [](const auto &change) {
        vn_historyBeginCommand("Output Shaders");
        vn_sceneSaveHistoryShaders();
        change();
        vn_historyEndCommand();
    };
    // Makes two steps, one for each shader: it enters the scene, then the array. Moving the second
    // one up adds a third.
    for (const char *name : {"glow", "grain"})
        command([&] {
            __VN_UDF *added = shader(name, VN_CHAP_OUTPUT_SHADERS, /*active=*/true);
            vn_udfReplace(/*owner=*/nullptr, chapter(VN_CHAP_SCENES), /*former=*/nullptr, added);
            VN_udflistAdd(&tracer.mroutshd, &tracer.mrnotshd, added);
        });
    command([&] { VN_udflistMoveup(tracer.mroutshd, tracer.mrnotshd, 1); });

    std::string seen;
    // Three undos pass from "grain1 glow1" through "glow1 grain1" and "glow1" to nothing, three
    // redos go back up, and the last undo reverts the move once more.
    for (const int redo : {0, 0, 0, 1, 1, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        for (int i = 0; i < tracer.mrnotshd; ++i)
            seen += std::string(VN_udfGetName(tracer.mroutshd[i])) + " ";
        seen += "| ";
    }
    EXPECT_EQ("glow1 grain1 | glow1 | | glow1 | glow1 grain1 | grain1 glow1 | glow1 grain1 | ", seen);
    VN_historyDispose();
    // The render settings outlive this test, so their array is emptied. Deleting index 0 lowers
    // the count until the loop ends.
    while (tracer.mrnotshd > 0)
        VN_udflistDelete(&tracer.mroutshd, &tracer.mrnotshd, 0);
}

// A key at frame 50, stretched by 2 about frame 0, must land on frame 100 in the scene's shader
// and stay at 50 in a copy outside the scene.
TEST_F(Shaders, KeysOfTheirValuesAreStretchedWithTheSceneAndComeBack)
{
    VN_historyDispose();
    __VN_Material *material = VN_materialAllocate();
    addWorn(material);
    __VN_UDF *fog = material->volumeShader = shader("fog", VN_CHAP_VOLUME_SHADERS);
    // The slot was filled by hand above; this call makes the shader part of the scene. There is no
    // former one to replace.
    vn_udfReplace(material, chapter(VN_CHAP_MATERIALS), /*former=*/nullptr, fog);
    custom_value_struct item = sampleItem("density", VN_CUSTOM_FLOAT);
    // `item` lives on the stack, so the shader gets a list of its own.
    fog->values = vn_customValueListCopy(&item);
    fcurve *curve = fog->values->fcv[0] = VN_fcurveAllocate(0, fog->values);
    VN_fcurveAddKey(curve, VN_fkeyFrameCreate(50, 1, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    __VN_UDF *copy = VN_udfCopy(fog); // as in a dialog: not a part of the scene
    // Taking a digest twice without a change in between must give equal results, even though the
    // shader has animated values.
    const vn_SceneDigest saved = vn_sceneDigest(dict);
    EXPECT_EQ("", differing(dict, saved, vn_sceneDigest(dict))) << "a save must not count as a change";

    // Keys store seconds, hence the conversion back to frames.
    const auto frameOf = [](const __VN_UDF *shader) {
        return VN_secToFrame(shader->values->fcv[0]->keys[0].time);
    };
    // The second change below stretches only what is selected, so a selected model has to wear the
    // material for its shader to be reached.
    __VN_Model *selected = newModel("bowl", nullptr);
    VN_graflistAddData(list, selected, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_findGlData(list, selected, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    selected->mtrl = static_cast<__VN_Material **>(malloc(sizeof(__VN_Material *)));
    selected->mtrl[0] = material;
    selected->nbMtrl = 1;
    const std::function<void()> changes[] = {
        [] { vn_sequenceOffsetAndScale(/*all=*/1, 0, /*pivot=*/0, 100, /*offset=*/0, 2); },
        [] { vn_sequenceOffsetAndScale(/*all=*/0, 0, /*pivot=*/0, 100, /*offset=*/0, 2); },
        [&] { vn_dictFcurvesScale(dict, 2); }};
    // Undo, redo, undo leaves the key at 50 again, so the next way of stretching starts from the
    // same state.
    for (const auto &change : changes) {
        inOneCommand(change, UNSAVED_CHANGE); // without a dialog, its values have no text
        EXPECT_EQ(100, frameOf(material->volumeShader));
        EXPECT_EQ(50, frameOf(copy));
        for (const int redo : {0, 1, 0}) {
            EXPECT_EQ(1, VN_historyUndoRedo(redo));
            EXPECT_EQ(redo ? 100 : 50, frameOf(material->volumeShader));
        }
    }

    VN_historyDispose();
    // The test allocated this array itself. Clearing the pointer and the count keeps the model
    // from reaching the material that is freed next.
    free(std::exchange(selected->mtrl, nullptr));
    selected->nbMtrl = 0;
    VN_deleteMaterialShaders(material);
    free(material);
}

// Without the shader, its values are unknown and kept as text.
TEST_F(Shaders, KeysOfOnesThatArentInstalledAreStretchedWithTheOthers)
{
    // `elsewhere` plays a machine where the shader is installed: it encodes typed values to text
    // and later parses the stretched text. The scene's shaders hold just the text.
    VN_historyDispose();
    custom_value_struct items[] = {sampleItem("tint", VN_CUSTOM_COLOUR), sampleItem("style", VN_CUSTOM_TEXT)};
    items[0].next = &items[1];
    // A text value that looks like the header with the key times. Stretching must tell the two
    // apart and leave this one alone.
    items[1].text = const_cast<char *>("_DATA 2 7");
    VN_CustomDialog elsewhere = {};
    elsewhere.kind = VN_SHADER_DIALOG;
    elsewhere.values.next = vn_customValueListCopy(items);
    custom_value_struct *tint = elsewhere.values.next;
    // Components 0 and 2 are animated and 1 is not. Their second keys lie at frames 60 and 62, so
    // mixing up the curves would show.
    for (const int component : {0, 2}) {
        tint->fcv[component] = VN_fcurveAllocate(0, tint);
        VN_fcurveAddKey(tint->fcv[component],
                        VN_fkeyFrameCreate(30, 0.25f, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_fcurveAddKey(tint->fcv[component], VN_fkeyFrameCreate(60 + component, 0.5f, /*slope=*/0,
                                                                 /*slopeFlags=*/0, VN_INTERP_SPLINE));
    }

    __VN_Material *material = VN_materialAllocate();
    addWorn(material);
    __VN_UDF *fog = material->volumeShader = shader("fog", VN_CHAP_VOLUME_SHADERS);
    vn_udfReplace(material, chapter(VN_CHAP_MATERIALS), /*former=*/nullptr, fog);
    fog->valuesText = VN_cusEncodeDataString(&elsewhere, 0, nullptr);
    // Older versions recognize keys only by the times in that text.
    __VN_UDF *glow = material->materialShader = shader("glow");
    vn_udfReplace(material, chapter(VN_CHAP_MATERIALS), /*former=*/nullptr, glow);
    // A text whose header lists two keys, at times 1 and 2, between which the three components of
    // tint go from 0 to 1.
    const std::string glowing = "_DATA 2 1 2\ntint 0 0 0 1 1 1 1 1\nstyle plain\n_END\n";
    VN_strSet(&glow->valuesText, glowing.c_str());
    const std::string former = fog->valuesText;
    // The list is rebuilt from the bare items, so that curves found after parsing can come from
    // the text alone.
    vn_customValueListDispose(elsewhere.values.next);
    elsewhere.values.next = vn_customValueListCopy(items);
    VN_cusParseDataString(&elsewhere, glowing.c_str(), /*constants=*/0);
    for (const fcurve *component : std::span(elsewhere.values.next->fcv).first(3)) {
        ASSERT_TRUE(component && component->nbKeys == 2);
        EXPECT_EQ((std::array{1.0f, 0.0f, 2.0f, 1.0f}),
                  (std::array{component->keys[0].time, component->keys[0].value, component->keys[1].time,
                              component->keys[1].value}));
    }

    const std::function<void()> changes[] = {
        [] { vn_sequenceOffsetAndScale(/*all=*/1, 0, /*pivot=*/0, 100, /*offset=*/0, 2); },
        [&] { vn_dictFcurvesScale(dict, 2); }};
    for (const auto &change : changes) {
        // Both changes double the times: frame 30 becomes 60, and the second keys become 120 and
        // 124. Values and interpolation stay as they were.
        inOneCommand(change);
        const std::string changed = fog->valuesText;
        // Where the shader is installed, the values must be the same, at twice the time.
        vn_customValueListDispose(elsewhere.values.next);
        elsewhere.values.next = vn_customValueListCopy(items);
        VN_cusParseDataString(&elsewhere, fog->valuesText, /*constants=*/0);
        // The old list was disposed of above, so the pointer has to be taken anew.
        tint = elsewhere.values.next;
        for (const int component : {0, 2}) {
            ASSERT_TRUE(tint->fcv[component] && tint->fcv[component]->nbKeys == 2);
            const VN_Fcvkey *keys = tint->fcv[component]->keys;
            EXPECT_EQ(60, VN_secToFrame(keys[0].time));
            EXPECT_EQ(2 * (60 + component), VN_secToFrame(keys[1].time));
            EXPECT_EQ(0.25f, keys[0].value);
            EXPECT_EQ(VN_INTERP_SPLINE, keys[1].interp);
        }
        EXPECT_EQ(nullptr, tint->fcv[1]);
        EXPECT_STREQ("_DATA 2 7", tint->next->text);
        // In this text just the header changes, from times 1 2 to 2 4; everything after its first
        // line must be identical.
        EXPECT_EQ("_DATA 2 2 4" + glowing.substr(glowing.find('\n')), glow->valuesText);

        // Undo and redo must restore the texts exactly. The final undo leaves the original times
        // for the next change.
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        EXPECT_EQ(former, fog->valuesText);
        EXPECT_EQ(glowing, glow->valuesText);
        EXPECT_EQ(1, VN_historyUndoRedo(VN_REDO));
        EXPECT_EQ(changed, fog->valuesText);
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    }

    VN_historyDispose();
    vn_customValueListDispose(elsewhere.values.next);
    VN_deleteMaterialShaders(material);
    free(material);
}

// Two slots share the buttons CHOOSE, EDIT and REMOVE, so these act on the slot touched last and
// are ghosted when they can't apply to it.
TEST_F(Shaders, DialogWorksOnTheSlotThatWasTouchedLast)
{
    __VN_UDF *slots[2] = {shader("glass"), shader("fog")};
    const int32_t chapters = chapter(VN_CHAP_MATERIAL_SHADERS);
    enum { ACTIVE = 10, NAME = 20, CHOOSE = 30, EDIT, REMOVE };
    VN_UdfUiControls controls[2] = {
        {ACTIVE, NAME, CHOOSE, EDIT, REMOVE, &slots[0], &chapters, nullptr},
        {ACTIVE + 1, NAME + 1, CHOOSE, EDIT, REMOVE, &slots[1], &chapters, nullptr}};
    // Builds a dialog of 32 items: 10 to 19 are switches, 20 to 29 text fields and the rest
    // buttons, which matches the numbers in the enum.
    std::string definition = "1,\"Shaders\",32,0,0,0,0,400,300\n";
    for (int i = 1; i <= 32; ++i)
        definition += std::to_string(i) + (i / 10 == 1   ? ",3,\"\",0,0,9,9,0\n"
                                           : i / 10 == 2 ? ",5,\"\",0,0,9,9,0,MIN,MAX,0\n"
                                                         : ",2,\"\",0,0,9,9,0\n");
    __VN_Dialog dialog = {};
    FILE *file = fmemopen(definition.data(), definition.size(), "r");
    vn_dialogRead(file, &dialog);
    fclose(file);
    // Item numbers start at 1 and the array at 0. Valid just for the text fields, as others hold
    // different data.
    const auto text = [&](int item) {
        return std::string(static_cast<VN_TextEdit *>(dialog.items[item - 1].data)->text);
    };
    const auto ghost = [&](int item) { return VN_getStateGhost(&dialog, item); };

    // Action -1 comes from no item; it fills the fields from the slots.
    EXPECT_EQ(1, VN_udfUiHandleAction(&dialog, controls, 2, -1));
    EXPECT_EQ("glass", text(NAME));
    EXPECT_EQ("fog", text(NAME + 1));
    EXPECT_EQ(1, ghost(CHOOSE)); // no slot was chosen
    // With one slot emptied, the remaining shader is the only candidate, so the buttons work
    // without a touch.
    VN_udfDispose(std::exchange(slots[1], nullptr));
    EXPECT_EQ(1, VN_udfUiHandleAction(&dialog, controls, 2, -1));
    EXPECT_EQ("", text(NAME + 1));
    EXPECT_EQ(0, ghost(EDIT)); // there is only one shader

    // Switching the first slot on also selects it, which frees the three buttons and moves the
    // focus to its name field.
    EXPECT_EQ(1, VN_udfUiHandleAction(&dialog, controls, 2, ACTIVE));
    int isActive = 0;
    VN_getStateItem(&dialog, ACTIVE, &isActive);
    EXPECT_EQ(1, isActive);
    EXPECT_EQ(0, ghost(CHOOSE) + ghost(EDIT) + ghost(REMOVE));
    EXPECT_EQ(NAME - 1, dialog.active); // counted from 0

    // Typing alone doesn't rename the shader. The next action does, even one from an item foreign
    // to these controls, for which the result is 0.
    VN_setTexed(&dialog, NAME, "water");
    EXPECT_EQ(0, VN_udfUiHandleAction(&dialog, controls, 2, 99)); // another item confirms the name
    EXPECT_STREQ("water", VN_udfGetName(slots[0]));

    // `active` counts from 0, so NAME means item NAME + 1, the field of the emptied slot. A shader
    // can be chosen there, but none removed.
    dialog.active = NAME; // the second name
    VN_udfUiHandleAction(&dialog, controls, 2, NAME + 1);
    EXPECT_EQ(0, ghost(CHOOSE));
    EXPECT_EQ(1, ghost(REMOVE)); // it has no shader

    // Confirming an empty name takes the shader out of its slot.
    dialog.active = NAME - 1;
    VN_setTexed(&dialog, NAME, "");
    EXPECT_EQ(1, VN_udfUiHandleAction(&dialog, controls, 2, NAME));
    EXPECT_EQ(nullptr, slots[0]);
    VN_dialogDispose(&dialog);
}
