// Attributes of objects that a user sets must survive a save and a load, must be undone and redone, and must be copied
// with the object. All writable attributes of rsrc/Relations.rsrc are tested, so none can be forgotten.

#include <gtest/gtest.h>

#include <string.h>

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "core/anim/attribute_value.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/process.h"
#include "editor/model/duplicate.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

// Changes the attributes of the objects in a scene and checks that the values come back after
// saving and loading, undoing and redoing, copying, and joining another scene. eachSetting finds
// the attributes in the dictionary and hands them over one at a time, change picks another value,
// and values or settingsOf turn the result into a map of texts. tellDifferences compares two such
// maps and prints what differs, so a test passes when its text stays empty. The dictionary, the
// node list and the current frame are shared by all steps, so a map has to be taken before the
// step that alters the scene.
struct Setting {
    VN_ElemIdentity elem;
    const VN_Attribute *attribute;
    VN_AttGrpIndex index;
    VN_AttributeValue value;
};

// Visits each writable attribute of the visible elements and of the scene, or only those of one element.
void eachSetting(const std::function<void(Setting &)> &visit, const __VN_Elem *only = nullptr)
{
    const VN_ElemDict *dict = vn_currentDict();
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i) {
            __VN_Elem *elem = dict->chapters[chapter].elems[i];
            // Elements without a node aren't shown and are left out, but the scene's own element
            // is let through even if it has none.
            const bool isSeen = elem->grafNode || chapter == chapters::scenes;
            if (elem->deleteState != VN_ELEM_LIVE || !isSeen || (only && elem != only))
                continue;
            for (int a = 0; a < VN_ATD.nbAttribs; ++a) {
                const VN_Attribute &attribute = VN_ATD.attribs[a];
                if (!elem->grafNode && attribute.owner < 0)
                    continue; // its display settings
                // The index is copied from the table of attributes, so stepping through the
                // components doesn't alter the table.
                Setting setting = {{chapter, i, -1, elem}, &attribute, attribute.index, {}};
                // The loop counts in the setting's own index, so a visitor finds the component
                // ready for reading and setting and must leave it alone. The value is read anew
                // for each component, hence a visitor may overwrite it. Where the read doesn't
                // return 1, the element has nothing to visit.
                for (int &component = setting.index.component = 0; component < attribute.nbFcvs; ++component)
                    if (attribute.kind == VN_ATTRIB_OF_ELEMENT && (attribute.access & VN_ACCESS_WRITE) &&
                        VN_edElementAttValueGet(&setting.elem, &setting.index, &setting.value) == 1)
                        visit(setting);
            }
        }
}

// Numbers are cut to four significant digits, so the small losses of a text file don't count as
// differences: 1.23456 and 1.23461 both become "1.235". A null string gives the same text as an
// empty one.
std::string textOf(const VN_AttributeValue &value)
{
    char number[40];
    switch (value.type) {
    case VN_TYP_STRING:
        return value.value.s ? value.value.s : "";
    case VN_TYP_ENUMERATED:
        // The second number of the pair is the id of the chosen value; the first only tells which
        // enumeration it belongs to.
        return std::to_string(value.value.pair[1]);
    case VN_TYP_COORD:
        snprintf(number, sizeof number, "%.4g", value.value.coord.value);
        return number;
    default:
        snprintf(number, sizeof number, "%.4g", VN_getAttrValInDouble(&value));
        return number;
    }
}

// The component is added only if there are several, so an attribute "X" with three of them gives
// "X0", "X1" and "X2", while one with a single component stays "X".
std::string nameOf(const Setting &setting)
{
    const int component = setting.index.component;
    return setting.attribute->name + (setting.attribute->nbFcvs > 1 ? std::to_string(component) : "");
}

using Values = std::map<std::string, std::string>;

// Compares the name without its component number, so one entry in the list leaves out all
// components of that attribute.
bool isOneOf(const Setting &setting, std::initializer_list<const char *> names)
{
    return std::any_of(names.begin(), names.end(),
                       [&](const char *name) { return strcmp(name, setting.attribute->name) == 0; });
}

// Builds keys from the chapter, the element and the attribute, so that two states can be compared
// after the elements themselves were deleted and loaded again. This needs names that stay the same
// across a load, as pointers and indices don't.
Values values(std::initializer_list<const char *> without)
{
    Values all;
    eachSetting([&](const Setting &setting) {
        if (isOneOf(setting, without))
            return;
        // The scene gets a fixed word instead of its name, so its settings are found under the
        // same key whatever it is called.
        const std::string elem =
            setting.elem.chapter == chapters::scenes ? "scene" : nameInScene(setting.elem.ptr);
        all[vn_currentDict()->chapters[setting.elem.chapter].name + ("/" + elem) + " " + nameOf(setting)] =
            textOf(setting.value);
    });
    return all;
}

// Sets another value within the attribute's range.
void change(Setting &setting)
{
    const VN_Attribute &attribute = *setting.attribute;
    VN_AttributeValue &value = setting.value;
    // Goes up by the step and turns back only at the maximum. With a maximum of 1 and a step of
    // 0.25, 0.75 becomes 1, but 0.9 would become 1.15 and is set to 0.65 instead. Without a
    // maximum the step is always added.
    const auto other = [&](double number, double step) {
        const bool isFree = attribute.maxKind == VN_BOUND_NONE || number + step <= attribute.max;
        return isFree ? number + step : number - step;
    };
    switch (value.type) {
    case VN_TYP_FLOAT:
        value.value.f = float(other(value.value.f, 0.25));
        return;
    case VN_TYP_COORD:
        value.value.coord.value = float(other(value.value.coord.value, 0.25));
        return;
    case VN_TYP_BOOLEAN:
        value.value.h = !value.value.h;
        return;
    case VN_TYP_INTEGER:
        value.value.i = int32_t(other(value.value.i, 1));
        return;
    case VN_TYP_COLOR:
        // Picks one of two fixed colours, and the second only if the first is already set, so the
        // value differs in either case.
        value.value.i = value.value.i == 3 ? 4 : 3;
        return;
    case VN_TYP_ENUMERATED: {
        // Takes the next value of the enumeration and wraps around at its end: of three values,
        // the last at index 2 is followed by (2 + 1) % 3 = 0. An enumeration with a single value
        // can't change.
        const VN_EnumValType &type = VN_EVD.types[value.value.pair[0]];
        for (int i = 0; i < type.nbValues; ++i)
            if (type.values[i].id == value.value.pair[1]) {
                value.value.pair[1] = type.values[(i + 1) % type.nbValues].id;
                return;
            }
    }
    }
}

// Brings the scene up to date at the current frame without moving to another one. Values that
// follow from others are settled only after this, so it comes before states are compared.
void evaluate()
{
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
}

// Changes all attributes except names, which have their own rules, the frame of the picture, which has only one, and
// the current frame.
void changeAll(const std::function<void(Setting &)> &before = [](Setting &) {})
{
    eachSetting([&](Setting &setting) {
        // Strings are skipped by their type, so a new attribute that holds a name needs no entry
        // in this list.
        if (setting.value.type == VN_TYP_STRING || isOneOf(setting, {"Tex2Animation", "PlayCurrentFrame"}))
            return;
        change(setting);
        // At this point the setting holds the new value while the element still has the old one. A
        // callback that records history depends on this order, or the new value would be recorded
        // as the one to go back to.
        before(setting);
        VN_edElementAttValueSet(&setting.elem, &setting.index, &setting.value);
    });
    // Evaluates once after all are set, not after each, so the scene is seen only with the
    // complete set of new values.
    evaluate();
}

// The current state comes first and the expected one second. Writes nothing if they agree.
void tellDifferences(std::ostream &text, const char *what, const Values &now, const Values &then)
{
    // Goes through the expected entries only. One that is gone is reported as missing, but one
    // that exists only now is ignored, so additional objects don't count as differences.
    for (const auto &[name, value] : then)
        if (const auto entry = now.find(name); entry == now.end() || entry->second != value)
            text << what << ": " << name << " was " << value << ", is "
                 << (entry == now.end() ? "missing" : entry->second) << "\n";
}

// A failed assertion leaves only this function, so its caller goes on with the next step.
void saveAll()
{
    VN_standaloneRenderer = 1; // no questions are asked
    // The flags are collected before saving, as they tell which elements have changed.
    vn_edGetDirtyFlags(vn_currentDict());
    ASSERT_TRUE(VN_dbSaveScene(VN_pDbiout, vn_currentDict(), 0, 0, nullptr, 0));
}

TEST(Attributes, AreInTheFilesOfTheNextSave)
{
    ASSERT_TRUE(walkedProgram().isReady);
    // The text names each lost attribute with its old and new value, so the failure message shows
    // what to look for.
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  // The first isn't in any file. Files of waves have only four decimals.
                  const auto saved = {"Tex2Flag", "WaveRotation"};
                  changeAll();
                  saveAll();
                  // Both maps leave out the same names; otherwise the entries left out of only one
                  // would be reported as missing.
                  const Values before = values(saved);
                  // The name is copied into a string because the scene it belongs to is deleted
                  // before it is loaded again.
                  const std::string scene = VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName;
                  VN_deleteAll();
                  VN_dbLoadScene(vn_currentDict(), VN_pDbiin, scene.c_str());
                  // Loaded values are compared in the same state as the saved ones, which were
                  // evaluated at the end of changeAll.
                  evaluate();
                  tellDifferences(text, "Loaded", values(saved), before);
              }));
}

// Each single change must be enough for its element to be saved.
TEST(Attributes, MarkWhatTheyChange)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  // Starts from a saved scene, so that a mark found later comes from the change
                  // under test.
                  saveAll();
                  const VN_ElemDict *dict = vn_currentDict();
                  eachSetting([&](Setting &setting) {
                      const int chapter = setting.elem.chapter;
                      const __VN_Elem *elem = setting.elem.ptr,
                                      *root = VN_elemdictGetElem(vn_currentDict(), chapter, elem->hierRoot);
                      change(setting);
                      // Chapters that are always dirty can't show whether a change was noticed,
                      // and a value that was refused needn't mark anything. The value is set
                      // within this condition, so the order of its parts matters: the skipped
                      // chapters are left untouched.
                      if (vn_edIsAlwaysDirty(chapter) || chapter == chapters::scenes ||
                          !VN_edElementAttValueSet(&setting.elem, &setting.index, &setting.value))
                          return;
                      vn_edGetDirtyFlags(vn_currentDict());
                      // A mark on the root of the hierarchy is enough, since a change in a part
                      // may be recorded there instead of on the part.
                      if (!elem->dirty && !(root && root->dirty))
                          text << nameInScene(elem) << " " << nameOf(setting) << "\n";
                      // Clears the marks of the whole chapter, not only of this element. Otherwise
                      // the next attribute of the same element would pass because of this change.
                      for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
                          dict->chapters[chapter].elems[i]->dirty = 0;
                      vn_edResetDirtyFlags();
                  });
              }));
}

// The appearance of these is compared before and after each command, so it can be undone without having been recorded.
bool isCompared(const Setting &setting)
{
    // Chapter ids are looked up by kind and not written as numbers. WireState isn't among the
    // compared settings, so it has to be recorded even for these elements.
    for (const VN_ChapKind kind : {VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_LIGHTS})
        if (setting.elem.chapter == VN_cid.id[kind])
            return !isOneOf(setting, {"WireState"});
    return false;
}

// Runs twice. First each setting is recorded before it changes; then those that isCompared accepts
// are left unrecorded, and undo has to find them by comparison alone.
TEST(Attributes, AreUndoneAndDoneAgain)
{
    ASSERT_TRUE(walkedProgram().isReady);
    for (const bool isSaved : {true, false})
        EXPECT_EQ("", toldByChild([isSaved](std::ostream &text) {
                      // All are set by one command, so attributes that influence each other must be left out.
                      const auto others = {"PlaneDistance", "NodeMatte", "BranchMatte", "ModelRotation"};
                      // The state to return to is read from an evaluated scene, as changeAll
                      // evaluates too and would otherwise cause differences of its own.
                      evaluate();
                      const Values before = values(others);
                      vn_historyBeginCommand("Attributes");
                      changeAll([isSaved](Setting &setting) {
                          // Recording happens in the callback of changeAll, before the new value
                          // is set, so the history receives the former one.
                          if (isSaved || !isCompared(setting))
                              VN_sprdSaveHistory(&setting.elem, &setting.index);
                      });
                      vn_historyEndCommand();
                      // Read before the undo, since the redo has to arrive at exactly this state.
                      const Values after = values(others);
                      VN_historyUndoRedo(VN_UNDO);
                      tellDifferences(text, "Undone", values(others), before);
                      VN_historyUndoRedo(VN_REDO);
                      tellDifferences(text, "Redone", values(others), after);
                  }))
            << (isSaved ? "saved" : "compared");
}

// The surface is cached between two pictures and must be updated.
TEST(Attributes, ShapeMetaballsAtOnce)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  VN_MetaSystem *system = nullptr;
                  // The last meta system of the list is taken. The scene has to hold one, as
                  // surface reads it.
                  for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                      if (const __VN_Model *model = vn_modelOf(node);
                          model && model->type == VN_MODELTYPE_META_SYSTEM)
                          system = static_cast<VN_MetaSystem *>(model->definition);
                  // Copies the positions into a flat list x, y, z, x, y, z and so on, so that a
                  // surface can still be compared after the system has built another.
                  const auto surface = [system] {
                      VN_metaSysGetSurface(system, 1, 1);
                      std::vector<double> positions;
                      for (int i = 0; i < system->nbVertices; ++i)
                          positions.insert(positions.end(), system->vertices[i].position,
                                           system->vertices[i].position + 3);
                      return positions;
                  };
                  evaluate();
                  int count = 0;
                  eachSetting([&](Setting &setting) {
                      const __VN_GrafNode *node = setting.elem.ptr->grafNode;
                      const __VN_Model *model = vn_modelOf(node);
                      if (!model || setting.value.type == VN_TYP_STRING ||
                          (model->type != VN_MODELTYPE_METABALL && model->type != VN_MODELTYPE_META_SYSTEM))
                          return;
                      const std::vector<double> before = surface();
                      // Kept before change overwrites the value in the setting, as the element
                      // gets it back at the end.
                      VN_AttributeValue former = setting.value;
                      change(setting);
                      VN_edElementAttValueSet(&setting.elem, &setting.index, &setting.value);
                      // This is the surface that the program would show after the change. The next
                      // one is built from nothing, and the two agree only if setting the attribute
                      // has renewed what was cached.
                      const std::vector<double> kept = surface();
                      vn_metaSystemDropSurface(system);
                      const std::vector<double> anew = surface();
                      // Counts the attributes that really alter the surface. Without this the
                      // comparison could pass because nothing had any effect.
                      count += anew != before;
                      if (kept != anew)
                          text << nameInScene(setting.elem.ptr) << " " << nameOf(setting) << "\n";
                      // Each attribute is tried on the same shape, so the effect of one can't hide
                      // that of another.
                      VN_edElementAttValueSet(&setting.elem, &setting.index, &former);
                  });
                  if (count < 5)
                      text << "only " << count << " shape it\n";
              }));
}

// ---- Copies

std::set<const void *> shownObjects()
{
    // Identifies objects by their data and not by their names, so that those added by a later
    // command can be told from the ones already there.
    std::set<const void *> objects;
    for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        objects.insert(node->data);
    return objects;
}

Values settingsOf(__VN_GrafNode *node)
{
    // The keys hold only the attribute, not the element, so an object can be compared with a copy
    // of another name. A node without an element gives an empty map.
    Values all;
    int chapter, index;
    if (const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
        eachSetting(
            [&](const Setting &setting) {
                // Copies are visible and get the colour of new objects; copied waves begin at the origin. The last
                // isn't in any file.
                if (setting.value.type != VN_TYP_STRING &&
                    !isOneOf(setting, {"WireColour", "WireState", "NodeVisible", "BranchVisible",
                                       "WaveRotation", "WaveScaling", "WaveTranslation", "Tex2Flag"}))
                    all[nameOf(setting)] = textOf(setting.value);
            },
            elem);
    return all;
}

// Duplicates an object with its branch, finds the copy, which is the first new node of its type, and prints how it
// differs.
void tellCopy(std::ostream &text, __VN_GrafNode *node)
{
    // The old selection is dropped first, or the command would duplicate other objects as well.
    VN_GrafList *list = vn_currentGrafList();
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, node, vn_modelOf(node) ? VN_WHOLE_BRANCH : VN_ONLY_NODE);
    // Both the set of objects and the settings have to be taken before duplicating, as the search
    // for the copy relies on the former.
    const std::set<const void *> before = shownObjects();
    const Values own = settingsOf(node);
    vn_duplicateSelection(/*polygons=*/0, /*instance=*/0);
    evaluate();
    __VN_GrafNode *copy = list->first;
    while (copy && (copy->type != node->type || before.count(copy->data)))
        copy = copy->next;
    // If no copy is found, an empty map is compared, so each setting of the original is reported
    // as missing.
    tellDifferences(text, VN_grafnodeGetName(node), copy ? settingsOf(copy) : Values(), own);
}

TEST(Attributes, ComeAlongWithCopies)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  changeAll();
                  // The nodes are collected first because tellCopy adds new ones to the list.
                  // Walking the list directly could reach the copies and duplicate them in turn.
                  std::vector<__VN_GrafNode *> nodes;
                  for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                      if (node->type == VN_GRAF_MODEL || node->type == VN_GRAF_MATERIAL ||
                          node->type == VN_GRAF_WAVE || node->type == VN_GRAF_SPOT_INTEREST ||
                          vn_graftypeIsLight(node->type))
                          nodes.push_back(node);
                  for (__VN_GrafNode *node : nodes)
                      tellCopy(text, node);
              }));
}

// ---- A scene that is loaded into another one

// The objects get the same names with other numbers.
std::string withoutNumber(const char *name)
{
    // Cuts digits and underscores from the end only: "lamp_12" becomes "lamp", while "tex2d_1"
    // keeps its inner digit as "tex2d". A name of digits alone becomes empty, and so does a null
    // name.
    const std::string text = name ? name : "";
    return text.substr(0, text.find_last_not_of("_0123456789") + 1);
}

TEST(Attributes, ComeAlongWithASceneThatJoins)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  changeAll();
                  saveAll();
                  const std::string scene = VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName;
                  // Nothing is deleted before loading, so the scene meets its own originals. This
                  // set tells them apart from the newcomers.
                  const std::set<const void *> before = shownObjects();
                  VN_dbLoadScene(vn_currentDict(), VN_pDbiin, scene.c_str());
                  evaluate();
                  // The type is part of the key, since objects of different types may share a
                  // name. If several originals have the same key, the last one in the list stays.
                  std::map<std::pair<int, std::string>, __VN_GrafNode *> own;
                  for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                      if (before.count(node->data))
                          own[{node->type, withoutNumber(VN_grafnodeGetName(node))}] = node;
                  int count = 0;
                  for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
                      const auto entry = own.find({node->type, withoutNumber(VN_grafnodeGetName(node))});
                      if (before.count(node->data) || node->type == VN_GRAF_SUBMODEL || entry == own.end())
                          continue;
                      ++count;
                      tellDifferences(text, entry->first.second.c_str(), settingsOf(node),
                                      settingsOf(entry->second));
                  }
                  // Objects without a partner are passed over silently, so this makes sure that
                  // enough were compared for the result to mean something.
                  if (count < 20)
                      text << "only " << count << " joined\n";
              }));
}

} // namespace
