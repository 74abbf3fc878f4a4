// A simulated user runs every entry of every menu, every button and every mode of the modules, the gadgets of the
// views, and clicks into the views that show no scene: with nothing selected, with one object of a kind, and with
// several. Dialogs are confirmed as they open, confirmed with a changed value, or cancelled. Afterwards the tests check
// what all commands promise. Commands are read from the menus, so new ones need no changes here. Each trial runs in a
// process of its own, on the same scene.
//
// A trial reports what else its dialogs offer, and whether the command asked for a click. So each button is pressed in
// a further trial, with all that follows, and one object of each kind that the prompt asks for is clicked. WALK=all, or
// a command by name, also changes each field separately, and runs at another frame.
//
// After a button that leaves its dialog open, such as "Key", all numbers are changed once more and the dialog is left:
// in each possible way with WALK=all, otherwise in some. Undo, redo and a load are checked at two frames. Then rows of
// random commands are run, undone and redone step by step.
//
// Commands that may take long are also interrupted.
//
// Objects that a command isn't meant for must keep their position and appearance. Commands that only reorganise must
// leave the picture unchanged, which is checked by small renders.
//
// There are two scenes: WALK_SCENE=tied contains objects that move, follow or drive others. WALK_SCENE=DATABASE:SCENE
// uses a saved scene. A "+" behind any of these, as in WALK_SCENE=plain+, gives all values formulas that add to them.
// What the formulas add must not get into files, keys and undo. meant_objects.cpp tells with which objects a command is
// tested.
//
// exceptions.txt lists which commands may break a promise, and why. Environment variables:
//
//     WALK=all                 each command with each object, which takes long; lists exceptions that excused nothing
//     WALK="Surface, Skin"     only this command, with all broken promises, also those in exceptions.txt
//     WALK_WITH=crate,a+b      only these selections
//     WALK_TRIAL="crate, ..."  only this trial, named as in failures, and those that lead to it
//     WALK_PART=3/12           each twelfth command
//     WALK_LOG=1               reports each trial when it ends
//     WALK_PICTURES=FOLDER     keeps the pictures that differ

#include <gtest/gtest.h>

#include <fcntl.h>
#include <poll.h>
#include <sched.h>
#include <signal.h>
#include <stdlib.h>
#include <string.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <deque>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <random>
#include <regex>
#include <set>
#include <sstream>

#include "core/anim/always_evaluated.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/updlist.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/model.h"
#include "core/model/unsaved.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/thread.h"
#include "editor/dopesheet/draw.h"
#include "editor/schematic.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/numbers.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode/keys.h"
#include "editor/ui/menu.h"
#include "editor/ui/message_field.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"
#include "platform/irix/clock.h"
#include "tests/walk/commands.h"
#include "tests/walk/concerned.h"
#include "tests/walk/meant_objects.h"
#include "tests/walk/picture.h"
#include "tests/walk/positions.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"
#include "tests/walk/visitor.h"
#include "vant/application.h"

extern "C" void __asan_init() __attribute__((weak)); // only in sanitized builds, which are slower

namespace fs = std::filesystem;
using namespace gl;

namespace
{

// ---- What is tested

struct Trial {
    Command command;
    std::vector<std::string> selected;
    Reaction reaction = CONFIRMS;
    int escapes = 0;                 // Escape is pressed after so many checks of the clock; 0: never
    std::vector<Touch> touches = {}; // actions in its dialogs
    std::string picked = "";         // what is clicked in its mode
    int frame = 1;
    unsigned seed = 0; // runs a random row of commands instead; 0: none
};

// ---- The promises

using SavedTexts = std::map<std::string, std::string>;

// Returns some bytes from there on; those that aren't text as hexadecimal numbers.
std::string legible(const std::string &content, size_t from)
{
    std::string text;
    for (const char each : content.substr(std::min(from, content.size()), 24))
        if (each >= ' ' && each <= '~') {
            text += each;
        } else {
            char number[8];
            snprintf(number, sizeof number, "<%02x>", static_cast<unsigned char>(each));
            text += number;
        }
    return text;
}

std::string difference(const SavedTexts &now, const SavedTexts &then)
{
    std::string text;
    for (const auto &[name, content] : then)
        if (!now.count(name))
            text += " -" + name;
        else if (const std::string &own = now.at(name); own != content) {
            const auto at = std::mismatch(own.begin(), own.end(), content.begin(), content.end()).first;
            text += " " + name + " from byte " + std::to_string(at - own.begin()) + " of " +
                    std::to_string(own.size()) + ", " + std::to_string(content.size()) + " [" +
                    legible(own, at - own.begin()) + " <- " + legible(content, at - own.begin()) + "]";
            if (name == "SCENES") {
                std::istringstream a(now.at(name)), b(content);
                std::string first, second;
                while (getline(a, first) && getline(b, second) && first == second)
                    ;
                text += " [" + first.substr(0, 90) + " <- " + second.substr(0, 90) + "]";
            }
        }
    for (const auto &[name, content] : now)
        if (!then.count(name))
            text += " +" + name;
    return text;
}

// Evaluates the scene even if the user has switched automatic evaluation off.
void evaluate()
{
    const vn_AlwaysEvaluated evaluated;
    VN_sceneUpdate(float(VN_frameCurrent) / VN_frameRate);
    followCurvesOfEffects();
}

// Clears all marks, as saving everything does.
void clearMarks()
{
    const VN_ElemDict *dict = vn_currentDict();
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            dict->chapters[chapter].elems[i]->dirty = 0;
    vn_edResetDirtyFlags();
    vn_noteAllSaved();
}

// Returns the changed elements that the next save would leave out, as they are neither marked nor recognized as
// changed.
std::string unmarked(const SavedTexts &now, const SavedTexts &then)
{
    VN_ElemDict *dict = vn_currentDict();
    vn_edGetDirtyFlags(dict);
    const vn_SceneDigest digest = vn_sceneDigest(dict);
    std::string text;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i) {
            __VN_Elem *elem = dict->chapters[chapter].elems[i];
            if (elem->deleteState != VN_ELEM_LIVE || !elem->listNode || elem->hierLevel != 0 || elem->dirty ||
                elem->isNew || vn_edIsAlwaysDirty(chapter) ||
                vn_elementDiffers(dict, chapter, elem, digest, *vn_savedState(dict).digest))
                continue;
            const std::string name = std::string(dict->chapters[chapter].name) + "/" + nameInScene(elem);
            const auto a = now.find(name), b = then.find(name);
            if (a != now.end() && b != then.end() && a->second != b->second)
                text += " " + name;
        }
    return text;
}

// Returns what "Exit" would ask about: changed elements, or changed relations.
std::string unsaved()
{
    VN_ElemDict *dict = vn_currentDict();
    const vn_SceneDigest now = vn_sceneDigest(dict), &saved = *vn_savedState(dict).digest;
    std::string text = now.ties == saved.ties ? "" : " ties";
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            if (const __VN_Elem *elem = dict->chapters[chapter].elems[i];
                now.of(chapter, i) != saved.of(chapter, i))
                text += std::string(" ") + dict->chapters[chapter].name + "/" +
                        (elem->listNode ? nameInScene(elem) : std::to_string(i));
    return text;
}

// Returns the views and the parts of the panel whose pixels are changed by a complete redraw, in the front or in the back
// buffer.
std::string unlikeRedraw()
{
    const auto buffers = [] {
        std::vector<Image> seen;
        seen.push_back(image(VN_sysid));
        winset(VN_sysid);
        swapbuffers();
        seen.push_back(image(VN_sysid));
        winset(VN_sysid);
        swapbuffers();
        return seen;
    };
    const std::vector<Image> before = buffers();
    VN_canvasDraw(VN_activeCanvas, /*full=*/1);
    VN_Event event = {VN_EVENT_REDRAW_LAYOUT, 0, 0, 0, 0, nullptr, 0, 0};
    vn_eventFilter(&event);
    const std::vector<Image> after = buffers();
    if (before[0].pixels == after[0].pixels && before[1].pixels == after[1].pixels)
        return "";
    std::vector<std::pair<std::string, VN_Irect>> parts = {{"left panel", VN_activeCanvas->panelZone1},
                                                           {"right panel", VN_activeCanvas->panelZone2},
                                                           {"modules", VN_activeCanvas->titleZone},
                                                           {"frame slider", vn_screenZones.timeline},
                                                           {"mode box", modeBox()},
                                                           {"play box", playBox()}};
    for (int i = 0; i < VN_template.nbViews; ++i)
        parts.push_back({VN_template.views[i].name, VN_template.views[i].viewport});
    std::string text;
    for (const auto &[name, part] : parts)
        for (size_t buffer = 0; buffer < 2; ++buffer) {
            int count = 0;
            for (int y = part.ymin; y <= part.ymax; ++y)
                for (int x = part.xmin; x <= part.xmax; ++x)
                    count += before[buffer].at(x, y) != after[buffer].at(x, y);
            if (count > 0)
                text += " " + name + (buffer ? " behind: " : ": ") + std::to_string(count) + " pixels";
        }
    return text;
}

// Returns what the status line says about the mouse buttons.
std::string mouseLine()
{
    return std::string(VN_currentLeftmouse) + "|" + VN_currentMiddlemouse + "|" + VN_currentRightmouse;
}

void enterAgain(int module)
{
    vn_pushQE(VN_EVENT_REENTER);
    VN_Event *event = nullptr;
    VN_moduleRun(module, &event);
}

// After a load, elements can be listed in another order, so their numbers differ.
SavedTexts withoutNumbers(SavedTexts written)
{
    std::istringstream text(written["SCENES"]);
    written.erase("SCENES");
    static const std::regex numbers("^ *[0-9]+ ([0-9]+ (?=[0-9]))?|ELEM [0-9]+");
    std::string line;
    while (getline(text, line))
        if (line.find(" ENAME ") == line.npos) // the relations of effects also contain them as data
            written["'" + std::regex_replace(line, numbers, "") + "'"] += "+";
    static const std::regex inData(" [0-9]+");
    for (auto &[name, content] : written)
        if (name.starts_with("TIE ") && content.find(" ENAME ") != content.npos)
            content = std::regex_replace(content, inData, "");
    return written;
}

constexpr int otherFrame = 10;

int anotherThan(int frame)
{
    return frame == otherFrame ? 1 : otherFrame;
}

// At the current frame and at another one
struct Views {
    Positions here, there;
};

std::string difference(const Views &a, const Views &b)
{
    const std::string here = differing(a.here, b.here), there = differing(a.there, b.there);
    return (here.empty() ? "" : " here:" + here) + (there.empty() ? "" : " at another frame:" + there);
}

// Goes to another frame and back. Values set by hand on animated objects are lost by this, as in files.
Positions leaveFrame()
{
    vn_dopeHideZone(); // models don't move outside the zone
    const int frame = std::exchange(VN_frameCurrent, anotherThan(VN_frameCurrent));
    evaluate();
    Positions there = positions();
    VN_frameCurrent = frame;
    evaluate();
    return there;
}

// Loading can change the sign of a zero.
void dropSigns(SavedTexts &written)
{
    static const std::string negative("\x80\0\0\0", 4);
    for (auto &[name, content] : written)
        for (size_t at = 0; name.starts_with("MODELS/") && (at = content.find(negative, at)) != content.npos;)
            content[at] = 0;
}

// Saves and loads the scene and returns the differences. `loaded` gets the positions after the load.
std::string lostBySaving(Views &loaded)
{
    VN_ElemDict *dict = vn_currentDict();
    VN_elemdictCheckSetupElem(dict);                            // as the save command does
    const int former = std::exchange(VN_standaloneRenderer, 1); // no questions
    std::string lost = " refused";
    if (VN_dbSaveScene(VN_pDbiout, dict, /*backup=*/0, /*selectedOnly=*/0, /*oldName=*/nullptr,
                       /*noNameCheck=*/0)) {
        const std::string name = VN_elemdictCreateDefaultDsc(dict)->listNode->fullName;
        const int frame = VN_frameCurrent;
        Positions there = leaveFrame();
        const Views seen = {positions(), std::move(there)};
        SavedTexts saved = withoutNumbers(writtenScene());
        VN_deleteAll();
        VN_standaloneRenderer = former; // loading asks no questions
        lost = VN_dbLoadScene(dict, VN_pDbiin, name.c_str()) ? "" : " can't be loaded";
        VN_frameCurrent = frame;
        loaded.there = leaveFrame();
        loaded.here = positions();
        SavedTexts again = withoutNumbers(writtenScene());
        dropSigns(saved);
        dropSigns(again);
        lost += difference(again, saved) + difference(seen, loaded);
    }
    VN_standaloneRenderer = former;
    return lost;
}

double passed = 0;             // the clock that the program reads, in seconds
int clockChecks = 0, escapeAt; // checks of the clock

double timeGoesOn()
{
    if (++clockChecks == escapeAt)
        qenter(ESCKEY, 1);
    return passed += 0.2;
}

void undoAll()
{
    while (vn_historySteps() > 0 && VN_historyUndoRedo(VN_UNDO))
        ;
}

// Interrupts the command with Escape: either it has already finished, or the scene must be unchanged.
void giveUp(const Trial &trial, std::ostream &broken)
{
    const SavedTexts before = writtenScene();
    Visitor first(trial.reaction), second(trial.reaction);
    act(trial.command, first);
    const SavedTexts written = writtenScene();
    undoAll();
    VN_historyDispose();

    escapeAt = clockChecks + trial.escapes;
    irix::setClock({timeGoesOn, [](double seconds) { passed += seconds; }});
    act(trial.command, second);
    const SavedTexts after = writtenScene();
    if (after == before && after != written && vn_historySteps() == 0)
        broken << "ENDS:\n";
    else if (after != written)
        broken << "LEAVES:" << difference(after, before) << "; " << vn_historySteps() << " steps\n";
}

// What would be written and what is visible, also at another frame
struct SceneState {
    SavedTexts written, shown;
    Positions later;
};

// Adds which objects have an icon, and the names of files.
void addNames(SavedTexts &shown)
{
    for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
        const char *name = VN_grafnodeGetName(const_cast<__VN_GrafNode *>(node));
        shown["ICON/" + std::to_string(node->type) + "/" + (name ? name : "")] += "+";
    }
    const VN_ElemDict *dict = vn_currentDict();
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            if (const __VN_Elem *elem = dict->chapters[chapter].elems[i];
                elem->deleteState == VN_ELEM_LIVE && elem->hierLevel == 0 && elem->listNode)
                shown[std::string("FILE/") + dict->chapters[chapter].name + "/" + elem->listNode->fullName] +=
                    "+";
}

// looksFurther: also at the other frame, which takes a process of its own
SceneState present(bool looksFurther = false)
{
    evaluate();
    SceneState seen;
    if (looksFurther)
        seen.later = positionsAt(anotherThan(VN_frameCurrent));
    seen.written = writtenScene();
    seen.shown = shownScene();
    addNames(seen.shown);
    evaluate(); // a second evaluation may use what was read, and so hide what an undo step has forgotten
    return seen;
}

// At another frame, animated values differ without being a change.
SceneState presentAt(int frame)
{
    const int current = std::exchange(VN_frameCurrent, frame);
    SceneState seen = present(true);
    VN_frameCurrent = current;
    evaluate();
    return seen;
}

std::string difference(const SceneState &now, const SceneState &then)
{
    const std::string text = difference(now.written, then.written),
                      shown = text.empty() ? difference(now.shown, then.shown) : "";
    return !text.empty()    ? text
           : !shown.empty() ? " seen:" + shown
                            : " at another frame:" + differing(now.later, then.later);
}

Clickable clickable;
bool isPlainScene;                   // the other scene is larger: no pixels and loads are compared
std::map<int, SceneState> unchanged; // the state in which all trials start, by frame
std::map<int, std::string> unchangedPicture;

std::string pictureAt(int frame)
{
    VN_frameCurrent = frame;
    vn_dopeHideZone(); // models don't move outside the zone
    evaluate();
    return renderedScene();
}

// Restored objects can have another place in the element lists.
bool isSame(const SavedTexts &now, const SavedTexts &then)
{
    return now == then || (now.size() == then.size() && withoutNumbers(now) == withoutNumbers(then));
}

bool isSame(const SceneState &now, const SceneState &then)
{
    return now.shown == then.shown && isSame(now.written, then.written) &&
           (now.later.empty() || then.later.empty() || differing(now.later, then.later).empty());
}

// Counts the undo steps that change nothing. The scene is compared before and after each, as two steps can cancel each
// other out.
int emptySteps(SceneState after)
{
    int count = 0;
    while (vn_historySteps() > 0 && VN_historyUndoRedo(VN_UNDO))
        if (SceneState before = present(); before.written == after.written && before.shown == after.shown)
            ++count;
        else
            after = std::move(before);
    return count;
}

// Undoes and redoes each step separately, twice. After each, the scene must be as `between` has it for that number of
// steps. `between` must contain at least the states before the first and after the last step.
void undoAndRedo(std::map<int, SceneState> between, std::ostream &broken)
{
    const int steps = vn_historySteps();
    for (const bool isAgain : {false, true}) {
        for (int i = steps; i-- > 0;) {
            VN_historyUndoRedo(VN_UNDO);
            const SceneState now = present(!isAgain);
            if (const auto former = between.find(i);
                former != between.end() && !isSame(now, former->second)) {
                broken << (isAgain ? "SECOND UNDO:" : "UNDO:") << difference(now, former->second) << "\n";
                return;
            }
            between.insert({i, now});
        }
        if (!isAgain && vn_hasUnsavedWork()) {
            broken << "ASKS: all is undone:" << unsaved() << "\n";
            return;
        }
        for (int i = 1; i <= steps; ++i) {
            VN_historyUndoRedo(VN_REDO);
            if (const SceneState now = present(!isAgain); !isSame(now, between[i])) {
                broken << (isAgain ? "SECOND REDO:" : "REDO:") << difference(now, between[i]) << "\n";
                return;
            }
        }
    }
}

// Commands that only reorganise must keep the picture, and most of them also the points of all models. At other frames,
// a model may stand still after its deformation was frozen, or move with its new father.
struct Reorganising {
    const char *commands;
    bool keepsPoints, keepsFilm;
};
const Reorganising reorganising[] = {
    {"Deform, .*Freeze|Effect, (Waves, Freeze|Freeze, Construction.*)|Custom, Freeze", true, false},
    {"Effect, Merge|Envelope, Select.*|Parent|Cut", true, false},
    {"Effect, Freeze, .*|Duplicate, Expand .*|Materials, Merge .*|Associate, .* UV.*", true, true},
    {"Path, (Translation to|Path to) .*|Skeleton, Convert .*", true, true},
    {"Effect, (Convert.*|Order)|Meta-Clay, Convert.*", false, false},
};

const Reorganising *reorganises(const std::string &command)
{
    const auto row = std::find_if(std::begin(reorganising), std::end(reorganising), [&](const auto &each) {
        return std::regex_match(command, std::regex(each.commands));
    });
    return row == std::end(reorganising) ? nullptr : row;
}

// Returns the objects that a trial works on, before it begins.
std::vector<__VN_GrafNode *> meantBy(const Trial &trial)
{
    std::vector<__VN_GrafNode *> objects;
    if (trial.picked.empty())
        objects = clickable.byDefault;
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (node->selected != VN_SELECTED_NOT || nameOfIcon(node) == trial.picked)
            objects.push_back(node);
    return objects;
}

// Returns the objects whose position or appearance has changed though the command wasn't about them.
std::string changedOthers(bool ofLooks, const Positions &now, const Positions &then,
                          const std::set<std::string> &concerned)
{
    std::string text;
    for (const auto &[name, numbers] : then) {
        if (name.starts_with("looks of ") != ofLooks)
            continue;
        const size_t of = name.find(" of ");
        const std::string whose = of == name.npos ? name : name.substr(of + 4);
        const bool hasPlace = whose.starts_with("MODELS") || whose.starts_with("CAMERAS") ||
                              whose.starts_with("LIGHTS") || whose.starts_with("WAVES");
        if (!hasPlace || concerned.count(whose))
            continue;
        const auto same = now.find(name);
        if (same == now.end() || !differing({{name, numbers}}, {*same}).empty())
            text += " " + name;
    }
    return text;
}

// Must run in a process of its own, as it shows other frames.
std::string looksOtherwise(bool inEveryFrame)
{
    const int frame = VN_frameCurrent;
    std::string text;
    for (const int each : {frame, anotherThan(frame)}) {
        if (each != frame && !inEveryFrame)
            break;
        const std::string now = pictureAt(each);
        if (const int count = differingPixels(now, unchangedPicture.at(each)); count > 0)
            text += " " + std::to_string(count) + " pixels at frame " + std::to_string(each);
        if (const char *folder = getenv("WALK_PICTURES"); folder && !text.empty())
            keepPictures(folder, unchangedPicture.at(each), now);
    }
    return text.empty() ? "" : "LOOKS:" + text + "\n";
}

// Checks that objects stay unchanged if the command isn't about them. `now`: the positions after the trial
void checkOthers(const Trial &trial, const std::set<std::string> &concerned, const Views &now,
                 std::ostream &broken)
{
    const Command &command = trial.command;
    const int other = anotherThan(VN_frameCurrent);
    const Positions &here = unchanged.at(other).later, &there = unchanged.at(VN_frameCurrent).later;
    const auto tell = [&broken](const char *promise, const std::string &gone, const std::string &later) {
        if (!gone.empty() || !later.empty())
            broken << promise << gone << (later.empty() ? "" : " at another frame:" + later) << "\n";
    };
    if (const Reorganising *kind = reorganises(command.name)) {
        const bool joins = command.name.starts_with("Effect, Merge");
        tell("MOVES:", kind->keepsPoints ? strayed(now.here, here, joins) : "",
             kind->keepsPoints && kind->keepsFilm ? strayed(now.there, there, joins) : "");
    } else if (trial.touches.empty() && (command.presses.empty() || command.presses[0].slot < 0)) {
        // Rows of lists and places in other views stand for objects that aren't known here.
        for (const bool ofLooks : {false, true})
            tell(ofLooks ? "COLOURS OTHERS:" : "MOVES OTHERS:",
                 changedOthers(ofLooks, now.here, here, concerned),
                 changedOthers(ofLooks, now.there, there, concerned));
    }
}

// Runs in the process of the trial and writes a line for each broken promise.
void tryOut(const Trial &trial, std::ostream &broken)
{
    const Command &command = trial.command;
    for (const Press &press : command.presses)
        if (press.slot >= 0 && press.slot != VN_SLOT_SCHEMATIC)
            vn_windowCameraMenuSet(&changingView(), press.slot);
    VN_frameCurrent = trial.frame;
    select(trial.selected);
    // Pixels are compared only once per command, as that takes most of the time.
    const bool checksPixels = isPlainScene && trial.selected == std::vector<std::string>{"crate"};
    if (!checksPixels)
        gl::leaveUnpainted();
    const auto entry = clickable.objects.find(trial.picked);
    std::optional<ScreenPoint> position =
        entry == clickable.objects.end() ? std::nullopt : std::optional(entry->second);
    const bool isForCurves = editsCurves(command);
    if (isForCurves)
        position = showCurves();
    evaluate();
    if (!command.presses.empty())
        vn_refreshNow();
    if (checksPixels)
        vn_refreshContents();
    clearMarks();
    VN_historyDispose();
    if (trial.escapes)
        return giveUp(trial, broken);
    // Some views add their settings to the scene when they open.
    SceneState before = unchanged.at(trial.frame);
    if (!command.presses.empty())
        before = {present().written, before.shown, before.later};
    vn_noteAllSaved();
    vn_statusNoteInput();
    const std::set<std::string> concerned = concernedBy(meantBy(trial));
    const Image window = checksPixels ? image(VN_sysid) : Image();
    const int frame = VN_frameCurrent;

    Visitor visitor(trial.reaction, trial.touches, position, isForCurves);
    const size_t logged = vn_messagesOfRun().size();
    const bool isOver = act(command, visitor);
    // If the user was asked or informed, other objects may change, too.
    const bool isTold =
        vn_messagesOfRun().find("jumps: ", logged) != std::string::npos ||
        vn_messagesOfRun().find("look different", logged) != std::string::npos ||
        std::any_of(visitor.pressed.begin(), visitor.pressed.end(),
                    [](const std::string &button) { return vn_isQuestion(atoi(button.c_str())); });
    if (visitor.dialogs > 0) {
        broken << "DIALOG:";
        for (const std::string &each : visitor.pressed)
            broken << " " << each << ";";
        broken << "\n";
    }
    for (const Touch &offer : visitor.offers)
        broken << "OFFER: " << textOf(offer) << "\n";
    if (visitor.gestures > 0 && command.presses.empty())
        broken << "MODE: " << visitor.prompt << "\n";
    // The changed numbers may rule out the rest
    const bool goesOn = !trial.touches.empty() && trial.touches[0].item == 0;
    if (visitor.done < trial.touches.size() && !goesOn)
        broken << "MISSED: " << textOf(trial.touches[visitor.done]) << "\n";
    else if (trial.touches.size() == 1 && !goesOn && !trial.touches[0].title.empty())
        broken << (visitor.staying.empty() ? "CLOSES: " : "STAYS: ") << textOf(trial.touches[0]) << "\n";
    if (!isOver)
        return;
    const __VN_Menu *menu = command.entry < 0 ? nullptr : vn_menuFindMenu(command.module, command.menu);
    const bool isMarked =
        menu && menu->entries[command.entry].kind != VN_MENU_PLAIN; // the mark is enough feedback
    const bool isSilent = checksPixels && !isForCurves && command.presses.empty() && !isMarked &&
                          visitor.dialogs == 0 && visitor.gestures == 0 &&
                          image(VN_sysid).pixels == window.pixels;
    if (visitor.isAtALoss)
        broken << "SPEECHLESS: " << (VN_currentMsg ? VN_currentMsg : "") << "\n";

    if (const std::string views = checksPixels ? unlikeRedraw() : ""; !views.empty())
        broken << "SCREEN:" << views << "\n";
    const std::string mouse = mouseLine();
    enterAgain(command.module);
    if (const std::string now = mouseLine(); now != mouse && command.presses.empty())
        broken << "MOUSE: " << mouse << " <- " << now << "\n";
    if (frame != VN_frameCurrent)
        followCurvesOfEffects(); // they are normally read for each image
    if (!vn_evaluationIsEnabled())
        evaluate(); // the user has switched automatic evaluation off
    const SavedTexts raw = writtenScene();
    SceneState after = present();
    if (raw != after.written && visitor.staying.empty()) // without a key, values return to their curves
        broken << "EVALUATED:" << difference(raw, after.written) << "\n";
    if (VN_currentMsg && strstr(VN_currentMsg, "lease wait"))
        broken << "MESSAGE: " << VN_currentMsg << "\n";

    const int steps = vn_historySteps();
    const SceneState there = frame == VN_frameCurrent ? after : presentAt(frame);
    const bool asks = vn_hasUnsavedWork();
    if (there.written == before.written) {
        if (asks)
            broken << "ASKS: a save would write what is there:" << unsaved() << "\n";
        if (there.shown != before.shown)
            broken << "ONLY SHOWN:" << difference(there.shown, before.shown) << "\n";
        // Values that returned to their curves were changed nevertheless (EVALUATED).
        if (const int empty = raw == after.written ? emptySteps(after) : 0; empty > 0)
            broken << "EMPTY STEP: " << empty << " of " << steps << "\n";
        if (isSilent)
            broken << "SILENT:\n";
        return;
    }
    broken << "CHANGED:" << difference(there, before) << "; " << steps << " steps\n";
    if (!asks && !isSame(there.written, before.written))
        broken << "EXIT:" << difference(there, before) << "\n";
    if (visitor.hasCancelled && visitor.staying.empty())
        broken << "CANCEL:" << difference(there, before) << "\n";
    if (const std::string forgotten = unmarked(there.written, before.written); !forgotten.empty())
        broken << "SAVE:" << forgotten << "\n";
    if (steps == 0) {
        broken << "NO STEP:" << difference(there, before) << "\n";
        return;
    }
    after.later = positionsAt(anotherThan(VN_frameCurrent));
    const bool isAsked = frame == VN_frameCurrent && !isTold; // whether other objects are checked
    const Reorganising *kind = reorganises(command.name);
    if (isAsked && kind && trial.reaction == CONFIRMS && trial.touches.empty())
        broken << toldByChild([=](std::ostream &text) { text << looksOtherwise(kind->keepsFilm); });
    std::ostringstream wrong;
    undoAndRedo({{0, before}, {steps, after}}, wrong);
    broken << wrong.str();
    if (!wrong.str().empty())
        return;
    Views loaded;
    if (const std::string lost = lostBySaving(loaded); !lost.empty())
        broken << "LOAD:" << lost << "\n";
    if (isAsked)
        checkOthers(trial, concerned, loaded, broken);
}

// ---- Rows of commands

std::vector<Command> rowCommands;             // commands whose steps keep all promises
std::vector<std::vector<std::string>> movers; // metaballs, and objects with keys

// Runs several commands one after the other on animated objects.
void tryRow(unsigned seed, std::ostream &broken)
{
    std::mt19937 random(seed);
    const auto any = [&random](const auto &all) { return all[random() % all.size()]; };
    std::vector<std::string> names;
    for (const auto &[name, position] : clickable.objects)
        names.push_back(name);
    evaluate();
    clearMarks();
    VN_historyDispose();
    vn_historySetLevels(100);
    std::map<int, SceneState> between = {{0, unchanged.at(VN_frameCurrent)}};
    vn_noteAllSaved();

    std::string row;
    for (size_t count = 3 + random() % 5; count > 0; --count) {
        const Command command = any(rowCommands);
        Selections meant = meantFor(command.name);
        if (meant.empty() || random() % 3 == 0)
            meant = movers;
        const std::vector<std::string> selected = any(meant);
        const std::string picked = any(names);
        const Reaction reaction = random() % 2 ? CHANGES : CONFIRMS;
        const std::string told = command.name + " (" + (selected.empty() ? "nothing" : selected[0]) + ", " +
                                 reactions[reaction] + ", picks " + picked + "); ";
        std::cerr << told; // in case it crashes
        row += told;
        enterAgain(command.module);
        select(selected);
        Visitor visitor(reaction, {}, clickable.objects.at(picked));
        if (!act(command, visitor))
            return;
        enterAgain(command.module);
        between[vn_historySteps()] = present(true);
    }

    std::ostringstream wrong;
    if (vn_historySteps() > 0)
        wrong << "CHANGED: " << vn_historySteps() << " steps\n";
    undoAndRedo(between, wrong);
    Views loaded;
    if (const std::string lost = lostBySaving(loaded); !lost.empty())
        wrong << "LOAD:" << lost << "\n";
    std::istringstream lines(wrong.str());
    for (std::string line; getline(lines, line);)
        broken << line << " [" << row << "]\n";
}

// ---- The walk

struct Walk : testing::Test {
    static void SetUpTestSuite()
    {
        const WalkedProgram &program = walkedProgram();
        ASSERT_TRUE(program.isReady);
        home = program.home;
        project = program.project;
        isPlainScene = program.isPlain;
        irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
        commands = allCommands();
        clickable = findClickable();
    }
    static inline fs::path home, project;
    static inline std::vector<Command> commands;
};

static std::string sceneName()
{
    const char *scene = getenv("WALK_SCENE");
    return scene ? scene : "plain";
}

// Commands that may break a promise; the head of exceptions.txt explains its rows
class Exceptions
{
  public:
    explicit Exceptions(const fs::path &project)
    {
        std::ifstream file(project / "tests/walk/exceptions.txt");
        std::string needing = "plain", line, more;
        while (getline(file, line)) {
            while (line.ends_with(";") && getline(file >> std::ws, more))
                line += " " + more;
            const size_t bar = line.find(" | "), second = line.find(" | ", bar + 3);
            if (line.starts_with("["))
                needing = line.substr(1, line.find(']') - 1);
            if (line.starts_with("#") || second == line.npos)
                continue;
            const std::string promises = line.substr(bar + 3, second - bar - 3);
            std::string names = line.substr(0, bar), selected;
            if (const size_t bracket = names.rfind(" ("); names.ends_with(")") && bracket != names.npos) {
                selected = names.substr(bracket + 2, names.size() - bracket - 3);
                names.resize(bracket);
            }
            std::istringstream commands(names);
            for (std::string command; getline(commands >> std::ws, command, ';');)
                all.push_back({command, selected, promises, needing});
        }
    }
    // selected: the selection with which the promise was broken; empty: any
    bool has(const std::string &command, const std::string &promise, const std::string &selected = "") const
    {
        bool isAny = false;
        for (const One &each : all)
            if (isIn(each.promises, promise) && (each.selected.empty() || isIn(each.selected, selected)) &&
                (each.command.ends_with("*")
                     ? command.starts_with(each.command.substr(0, each.command.size() - 1))
                     : command == each.command))
                isAny = each.isUsed = true;
        return isAny;
    }
    // Returns the exceptions that this scene should need, but that have excused nothing.
    std::string unused() const
    {
        std::string text;
        for (const One &each : all) {
            // These are for another test
            const bool isForRows = each.promises == "ROWS" || each.command.starts_with("Row ");
            if (!each.isUsed && !isForRows && each.needing == sceneName())
                text += "\n    " + each.command + (each.selected.empty() ? "" : " (" + each.selected + ")") +
                        " | " + each.promises;
        }
        return text;
    }

  private:
    struct One {
        std::string command, selected, promises, needing; // needing: the scene that needs it
        mutable bool isUsed = false;
    };
    static bool isIn(const std::string &list, const std::string &word)
    {
        return (", " + list + ",").find(", " + word + ",") != list.npos;
    }

    std::vector<One> all;
};

// Returns the name used in exceptions.txt for a command, or a row, that breaks a promise in only one of the scenes:
// "Constrain, Symmetry, tied".
static std::string inItsScene(const std::string &name)
{
    return name + ", " + sceneName();
}

// Commands that needn't keep one of these aren't used in rows.
const char *const promisesOfSteps[] = {"WALK", "NO STEP", "EVALUATED", "UNDO", "LOAD", "ROWS"};

struct Running {
    int number; // in the order of their start, from 0
    Trial trial;
    pid_t process;
    int core, output;
    std::string said;
};

std::string situationOf(const Trial &trial)
{
    if (trial.seed)
        return "seed " + std::to_string(trial.seed);
    std::string text;
    for (const std::string &name : trial.selected)
        text += (text.empty() ? "" : "+") + name;
    text = (text.empty() ? "nothing" : text) + ", " + reactions[trial.reaction];
    for (const Touch &touch : trial.touches)
        text += ", " + textOf(touch);
    if (!trial.picked.empty())
        text += ", picks " + trial.picked;
    return text + (trial.frame == 1 ? "" : ", at frame " + std::to_string(trial.frame));
}

class Trials
{
  public:
    Trials(const fs::path &where, bool triesAll) : home(where), all(triesAll) {}

    void start(const Trial &trial)
    {
        if (const char *only = getenv("WALK_TRIAL"); only && !leadsTo(trial, only))
            return;
        while (running.size() >= atOnce)
            wait();
        int core = 0;
        const auto isTaken = [this](int which) {
            return std::any_of(running.begin(), running.end(),
                               [which](const Running &each) { return each.core == which; });
        };
        while (isTaken(core))
            ++core;
        int ends[2];
        ASSERT_EQ(pipe2(ends, O_CLOEXEC), 0); // a command may start programs that stay
        const pid_t process = fork();
        ASSERT_GE(process, 0);
        if (process == 0) {
            close(ends[0]);
            stayOnProcessor(core % int(sysconf(_SC_NPROCESSORS_ONLN)));
            work(trial, ends[1]);
        }
        close(ends[1]);
        running.push_back({count++, trial, process, core, ends[0], ""});
    }
    void finish()
    {
        while (!running.empty() || !more.empty()) {
            if (more.empty()) {
                wait();
                continue;
            }
            const Trial next = more.front();
            more.pop_front();
            start(next);
        }
    }
    int count = 0; // started

    // By command and promise: the situations, with the details of the first
    std::map<std::pair<std::string, std::string>, std::vector<std::string>> broken;

  private:
    static constexpr size_t atOnce = 8;

    [[noreturn]] void work(const Trial &trial, int output) const noexcept
    {
        const fs::path own = useOwnFolder(std::to_string(getpid()));
        dup2(open("/dev/null", O_WRONLY), 1);
        dup2(open((own / "errors").c_str(), O_WRONLY | O_CREAT, 0600), 2);
        const rlimit most = {20, 25}; // seconds of processor time
        setrlimit(RLIMIT_CPU, &most);
        alarm(600); // for processes that wait; generous, for busy machines
        std::ostringstream text;
        trial.seed ? tryRow(trial.seed, text) : tryOut(trial, text);
        const std::string said = text.str();
        for (size_t done = 0; done < said.size();) {
            const ssize_t count = write(output, said.data() + done, said.size() - done);
            if (count <= 0)
                break;
            done += size_t(count);
        }
        std::error_code error;
        fs::remove_all(own, error);
        _exit(0);
    }

    void wait()
    {
        std::vector<pollfd> ends;
        for (const Running &each : running)
            ends.push_back({each.output, POLLIN, 0});
        poll(ends.data(), ends.size(), -1);
        for (size_t i = ends.size(); i-- > 0;) {
            if (!ends[i].revents)
                continue;
            char text[4096];
            const ssize_t count = read(ends[i].fd, text, sizeof text);
            if (count > 0)
                running[i].said.append(text, size_t(count));
            else
                end(i);
        }
    }

    void end(size_t i)
    {
        Running ended = std::move(running[i]);
        running.erase(running.begin() + ptrdiff_t(i));
        close(ended.output);
        int status = 0;
        rusage used = {};
        wait4(ended.process, &status, 0, &used);
        if (getenv("WALK_LOG"))
            std::cerr << "@ "
                      << used.ru_utime.tv_sec * 1000 + used.ru_utime.tv_usec / 1000 +
                             used.ru_stime.tv_sec * 1000 + used.ru_stime.tv_usec / 1000
                      << " ms " << ended.trial.command.name << " (" << situationOf(ended.trial) << ") "
                      << ended.said << "\n";
        if (!WIFEXITED(status) || WEXITSTATUS(status) != 0) {
            const fs::path own = home / std::to_string(ended.process);
            std::ifstream errors(own / "errors");
            std::string all((std::istreambuf_iterator<char>(errors)), {});
            ended.said +=
                std::string(WIFSIGNALED(status) && WTERMSIG(status) == SIGXCPU ? "HANGS" : "CRASHES") +
                ": status " + std::to_string(status) + " " +
                all.substr(all.size() > 1500 ? all.size() - 1500 : 0) + "\n";
            std::replace(ended.said.begin(), ended.said.end() - 1, '\n', '\1');
            std::error_code error;
            fs::remove_all(own, error);
        }
        over.insert({ended.number, std::move(ended)});
        hearInTurn();
    }

    // Trials end in random order. Their reports are read in the order of their numbers, so that further trials are
    // always the same.
    void hearInTurn()
    {
        for (auto next = over.begin(); next != over.end() && next->first == heard; next = over.erase(next)) {
            ++heard;
            std::istringstream lines(next->second.said);
            for (std::string line; getline(lines, line);)
                if (!line.empty())
                    hear(next->second.trial, line);
        }
    }

    void hear(const Trial &trial, std::string line)
    {
        std::replace(line.begin(), line.end(), '\1', '\n');
        const size_t colon = line.find(':');
        const std::string what = line.substr(0, colon), rest = line.substr(colon + 1);
        if (what == "OFFER")
            return touchFurther(trial, touchOf(rest.substr(1)));
        if (what == "MODE")
            return pickEach(trial, rest);
        if (what == "STAYS" || what == "CLOSES")
            return goOn(trial, touchOf(rest.substr(1)), what == "STAYS");
        if (what == "DIALOG")
            answerOtherwise(trial);
        broken[{trial.command.name, what}].push_back("(" + situationOf(trial) + ")" + rest);
    }

    // An item that is shared by several commands is tested only with the first of them. But questions and clicks in
    // views only look alike.
    void touchFurther(const Trial &trial, const Touch &touch)
    {
        const bool isQuestion = vn_isQuestion(touch.dialog);
        const std::string &name = trial.command.name;
        const bool isView = !trial.command.presses.empty();
        const std::string whose = isView ? name.substr(0, name.find(',')) : all || isQuestion ? name : "";
        const bool isWorthIt = all || !touch.title.empty() || touch.row >= 0;
        if (isWorthIt && trial.touches.size() < 3 && trial.reaction == CONFIRMS &&
            offered.insert({whose, touch}).second) {
            more.push_back(trial);
            more.back().touches.push_back(touch);
        }
    }

    void pickEach(const Trial &trial, const std::string &prompt)
    {
        if (trial.reaction != CONFIRMS || !trial.touches.empty() || !trial.picked.empty() ||
            !asked.insert(trial.command.name).second)
            return;
        // Many commands with the same prompt use one function, such as those that copy one curve each.
        constexpr int MANY = 20;
        const bool isOneOfMany = !all && ++askedBy[prompt] > MANY;
        for (const std::string &each : pickedBy(trial.command.name, prompt, isOneOfMany)) {
            more.push_back(trial);
            more.back().picked = each;
        }
        if (!isOneOfMany) { // metaballs are models without geometry
            more.push_back(trial);
            more.back().selected = {"meta"};
        }
    }

    // After a button that leaves its dialog open, all numbers are changed once more, and the dialog is left in each
    // possible way. There are so many of these trials that a normal run uses a sample of them, which is always the
    // same.
    void goOn(const Trial &trial, const Touch &touch, bool stays)
    {
        Buttons &buttons = buttonsOf[{trial.command.name, touch.dialog}];
        (stays ? buttons.staying : buttons.closing).push_back({trial, touch});
        const Touch numbers = {touch.dialog, 0, -1, ""};
        const auto leave = [&](const Trial &begun, const Touch &button, std::vector<Touch> touches,
                               Reaction reaction) {
            Trial next = begun;
            next.reaction = reaction;
            next.touches = {numbers, button, numbers};
            next.touches.insert(next.touches.end(), touches.begin(), touches.end());
            const size_t hash = std::hash<std::string>()(next.command.name + situationOf(next));
            if (all || hash % (__asan_init ? 8 : 3) == 0)
                more.push_back(next);
        };
        if (!stays)
            for (const auto &[begun, button] : buttons.staying)
                leave(begun, button, {touch}, CONFIRMS);
        else
            for (const auto &[begun, button] : buttons.closing)
                leave(trial, touch, {button}, CONFIRMS);
        if (stays)
            for (const Reaction reaction : {CONFIRMS, CANCELS})
                leave(trial, touch, {}, reaction);
    }

    // Tests the other reactions to a command that has opened a dialog.
    void answerOtherwise(const Trial &trial)
    {
        if (trial.reaction == CONFIRMS && (all ? isPlain(trial) : answered.insert(trial.command.name).second))
            for (const Reaction reaction : {CHANGES, CANCELS})
                more.push_back({trial.command, trial.selected, reaction});
    }

    static bool isPlain(const Trial &trial)
    {
        return trial.touches.empty() && trial.picked.empty() && trial.frame == 1;
    }

    static bool leadsTo(const Trial &trial, const std::string &situation)
    {
        const std::string own = situationOf(trial);
        return situation.starts_with(
            trial.reaction == CONFIRMS && isPlain(trial) ? own.substr(0, own.rfind("confirmed")) : own);
    }

    // Of models only some are used, others for each command.
    std::vector<std::string> pickedBy(const std::string &command, const std::string &prompt,
                                      bool isOneOfMany) const
    {
        std::vector<std::string> kinds = askedFor(prompt, clickable);
        if (!kinds.empty())
            return kinds;
        for (const auto &[name, position] : clickable.objects)
            kinds.push_back(name);
        if (all)
            return kinds;
        std::rotate(kinds.begin(), kinds.begin() + std::hash<std::string>()(command) % kinds.size(),
                    kinds.end());
        kinds.resize(std::min(kinds.size(), size_t(__asan_init || isOneOfMany ? 1 : 3)));
        return kinds;
    }

    fs::path home;
    bool all; // otherwise all reactions are tested for one selection only
    std::vector<Running> running;
    std::map<int, Running> over; // waiting for the reports of earlier trials
    int heard = 0;
    std::deque<Trial> more;
    std::set<std::string> answered, asked;
    std::map<std::string, int> askedBy; // number of commands by prompt
    std::set<std::pair<std::string, Touch>> offered;
    struct Buttons {
        std::vector<std::pair<Trial, Touch>> staying, closing;
    };
    std::map<std::pair<std::string, int>, Buttons> buttonsOf; // by command and dialog
};

// Kinds of objects, and several together
const Selections selections = {
    {},
    {"crate"},
    {"wire"},
    {"crate", "ball"},
    {"bowl"},
    {"vase"},
    {"rail"},
    {"skin"},
    {"plate"},
    {"wheel"},
    {"group"},
    {"wire", "rope"},
    {"lid"},
    {"meta"},
    {"lamp1"},
    {"spot1"},
    {"paint"},
    {"camera"},
    {"caged"},
    {"bent"},
    {"held"},
    {"shaped"},
    {"sea"},
    {"tied"},
    {"driven"},
    {"sun1"},
    {"rider"},
    {"14/no_name-paint"},
    {"15/no_name-tiles"},
    {"16/no_name-slate_grain"},
    {"18/no_name-former"},
    {"18/no_name-wheel"},
};

bool isWanted(const std::vector<std::string> &selection)
{
    const char *with = getenv("WALK_WITH");
    std::string names;
    for (const std::string &name : selection)
        names += (names.empty() ? "" : "+") + name;
    return !with || ("," + std::string(with) + ",").find("," + names + ",") != std::string::npos;
}

// ---- Keys shown beside menu entries

// Runs `act` in a process of its own and returns the resulting scene, view and selection.
std::string madeBy(const std::function<void()> &act)
{
    return toldByChild([&](std::ostream &text) {
        act();
        for (const auto &[name, content] : writtenScene())
            text << name << content;
        for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
            __VN_Model *model = vn_modelOf(node);
            text << node->selected << (model && VN_objectIsTagged(model) ? "t" : "");
        }
        const VN_Camera &camera = *VN_template.views[0].camera;
        for (const float value : {camera.position.x, camera.position.y, camera.position.z, camera.fov})
            text << " " << std::to_string(value);
    });
}

void runWith(int module, std::vector<Step> steps)
{
    play(std::move(steps));
    VN_Event *event = nullptr;
    try {
        VN_moduleRun(module, &event);
    } catch (const NoInput &) {
    }
}

// Choosing the entry or holding its key must have the same effect when the model is dragged.
TEST_F(Walk, FindsKeysBesideTheEntriesThatDoTheSame)
{
    if (getenv("WALK"))
        GTEST_SKIP() << "one command is asked for";

    // Replaces the keys shown in the menus by the numbers of their modes.
    for (int mode = VN_KEYMODE_SELECT; mode < VN_KEYMODE_COUNT; ++mode)
        snprintf(VN_getSupraKeyStruct()[mode].keyTexts[0], 40, "%d", mode);
    vn_supraSetMenuShortcuts();

    __VN_Grafport *view = &VN_template.views[0];
    const VN_Irect &frame = view->viewport;
    int x = frame.xmin, y = frame.ymin; // the lower left corner of the crate
    VN_grafnodeInitProjection(view, VN_grafnodeGetByName(vn_currentGrafList(), "crate", VN_GRAF_MODEL),
                              /*unused=*/0, /*selectedOnly=*/0,
                              /*checkFitting=*/0);
    while (x <= frame.xmax && VN_hitProj(view, x, y) < 0)
        y < frame.ymax ? y += 4 : (y = frame.ymin, x += 4);
    ASSERT_LE(x, frame.xmax);

    int checked = 0;
    for (const Command &command : commands) {
        const __VN_Menu *menu = command.entry < 0 ? nullptr : vn_menuFindMenu(command.module, command.menu);
        const char *shown = menu ? menu->entries[command.entry].shortcut : nullptr;
        const int mode = shown ? atoi(shown) : 0;
        if (!mode || mode == VN_KEYMODE_INTERACTIVE_UPDATE) // it only lasts while its key is held
            continue;
        ++checked;
        const int button = command.name.ends_with("Redo") ? RIGHTMOUSE : LEFTMOUSE;
        const std::vector<Step> drag = {pointer(x, y), press(button), pointer(x + 30, y + 30),
                                        pointer(x + 90, y + 90), release(button)};
        const auto begin = [&] {
            enterModule(command.module);
            select({"crate"});
            vn_historyBeginCommand("Delete"); // a step that can be undone or redone
            VN_GrafList *list = vn_currentGrafList();
            VN_graflistDeleteNode(list, VN_grafnodeGetByName(list, "wheel", VN_GRAF_MODEL),
                                  /*deleteBranch=*/1);
            vn_historyEndCommand();
            if (command.name.ends_with("Redo"))
                VN_historyUndoRedo(VN_UNDO);
        };
        const std::string chosen = madeBy([&] {
            begin();
            vn_pushQE(VN_EVENT_MENU, command.menu, command.entry);
            runWith(command.module, drag);
        });
        const std::string held = madeBy([&] {
            begin();
            std::vector<Step> steps = {pointer(x, y)}; // keys can depend on the view below it
            for (int index = 0; index < 4; ++index)
                if (const int key = VN_getSupraKey(mode, /*sequence=*/0, index); key != -1)
                    steps.push_back(press(key));
            steps.insert(steps.end(), drag.begin(), drag.end());
            runWith(command.module, steps);
        });
        EXPECT_TRUE(chosen == held && !held.empty()) << command.name << " in module " << command.module;
    }
    EXPECT_GT(checked, 15);
}

// Runs the trials of all commands, or of `one` alone. isThorough: with each object
void tryCommands(Trials &trials, const Exceptions &exceptions, const std::string &one, bool isThorough)
{
    size_t number = 0;
    int module = -1;
    const char *part = getenv("WALK_PART");
    const size_t parts = part && strchr(part, '/') ? size_t(std::max(atoi(strchr(part, '/') + 1), 1)) : 1;
    const Selections kinds = isPlainScene ? selections : oneOfEachKind();
    const auto menuOf = [](const Command &command) { return command.name.substr(0, command.name.find(',')); };
    std::map<std::string, int> inMenu;
    for (const Command &command : Walk::commands)
        ++inMenu[menuOf(command)];
    for (const Command &command : Walk::commands) {
        ++number;
        if (module != command.module) {
            enterModule(module = command.module);
            select({});
            for (const int frame : {otherFrame, VN_frameCurrent})
                unchanged[frame] = presentAt(frame);
        }
        if (part && number % parts != size_t(atoi(part)) % parts)
            continue;
        if (one.empty() ? exceptions.has(command.name, "WALK") : !(command.name + ",").starts_with(one))
            continue;
        Selections those = meantFor(command.name);
        if (isThorough)
            those.insert(those.end(), kinds.begin(), kinds.end());
        else if (those.empty())
            those.push_back(kinds[number % kinds.size()]);
        // With this selection everything is checked. Menus with an entry for each curve use the same function for all
        // of them.
        const bool isOneOfMany = inMenu[menuOf(command)] > 150 && number % 3 != 0;
        if (__asan_init && !isThorough && isOneOfMany)
            continue;
        if (isPlainScene && !isThorough && !__asan_init && !isOneOfMany)
            those.push_back({"crate"});
        if (__asan_init && !isThorough)
            those.resize(1);
        std::sort(those.begin(), those.end());
        those.erase(std::unique(those.begin(), those.end()), those.end());
        for (const auto &selection : those)
            if (isWanted(selection))
                trials.start({command, selection});
        const std::vector<std::string> &other = those.back();
        if (isThorough && isWanted(other))
            trials.start({command, other, CONFIRMS, 0, {}, "", otherFrame});
    }
    trials.finish();
}

TEST_F(Walk, FindsNoBrokenPromise)
{
    nice(10); // gives way to window tests, which wait for answers
    const char *wanted = getenv("WALK");
    const bool all = wanted && strcmp(wanted, "all") == 0;
    const std::string one = wanted && !all ? wanted : "";
    const Exceptions exceptions(project);
    for (const int frame : {otherFrame, VN_frameCurrent})
        unchangedPicture[frame] = toldByChild([=](std::ostream &picture) { picture << pictureAt(frame); });
    Trials trials(home, all || !one.empty());
    if (all) { // the usual trials, too: some of them select other objects before a click
        Trials usual(home, false);
        tryCommands(usual, exceptions, "", false);
        trials.broken = std::move(usual.broken);
    }
    tryCommands(trials, exceptions, one, all || !one.empty());
    std::cout << commands.size() << " commands, " << trials.count << " trials\n";

    size_t changes = 0;
    for (const auto &[what, situations] : trials.broken)
        changes += what.second == "CHANGED" ? situations.size() : 0;
    std::cout << changes << " changed the scene\n";
    for (auto &[what, situations] : trials.broken) {
        const auto isExcused = [&](const std::string &situation) { // begins as "(crate, confirmed)"
            return exceptions.has(what.first, what.second, situation.substr(1, situation.find(',') - 1)) ||
                   exceptions.has(inItsScene(what.first), what.second);
        };
        if (one.empty())
            std::erase_if(situations, isExcused);
        if (situations.empty() || what.second == "DIALOG" || what.second == "STAYS" ||
            what.second == "CLOSES" || (what.second == "CHANGED" && one.empty()))
            continue;
        std::string text;
        for (size_t i = 0; i < situations.size() && i < (one.empty() ? 3 : 100); ++i)
            text += "\n    " + situations[i].substr(0, one.empty() ? 400 : 3000);
        ADD_FAILURE() << what.second << ": " << what.first << " in " << situations.size() << text;
    }
    if (all && !getenv("WALK_PART") && !getenv("WALK_WITH") && !getenv("WALK_TRIAL"))
        std::cout << "Exceptions that excused nothing in the " << sceneName()
                  << " scene:" << exceptions.unused() << "\n";
}

// Each command works on the results of the one before. WALK_SEED=17 runs only that row.
TEST_F(Walk, FindsNoBrokenPromiseInRows)
{
    nice(10);
    const char *wanted = getenv("WALK"), *only = getenv("WALK_SEED");
    const bool all = wanted && strcmp(wanted, "all") == 0;
    if (wanted && !all && !only)
        GTEST_SKIP() << "one command is asked for";
    const Exceptions exceptions(project);
    for (const Command &command : commands)
        if (command.presses.empty() &&
            std::none_of(std::begin(promisesOfSteps), std::end(promisesOfSteps),
                         [&](const char *promise) { return exceptions.has(command.name, promise); }))
            rowCommands.push_back(command);
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
        const __VN_Model *model = vn_modelOf(node);
        bool moves = model && model->type == VN_MODELTYPE_METABALL;
        history::eachCurve(VN_elemdictFindElemFromGrafNode(node, nullptr, nullptr),
                           [&](const VN_ARelation &, const fcurve *) { moves = true; });
        if (moves)
            movers.push_back({nameOfIcon(node)});
    }
    enterModule(VN_MODULE_MODEL);
    for (const int frame : {otherFrame, VN_frameCurrent})
        unchanged[frame] = presentAt(frame);

    Trials trials(home, true);
    const unsigned first = only ? unsigned(atoi(only)) : 1, count = only ? 1 : all ? 1000 : 100;
    for (unsigned seed = first; seed < first + count; ++seed) {
        Trial trial = {{"Row", VN_MODULE_MODEL, -1, -1}, {}};
        trial.seed = seed;
        trials.start(trial);
    }
    trials.finish();
    const std::pair<std::string, std::string> changed = {"Row", "CHANGED"};
    std::cout << trials.count << " rows, " << trials.broken[changed].size() << " changed the scene\n";
    EXPECT_GT(trials.broken[changed].size(), trials.count / 3);
    trials.broken.erase(changed);
    for (const auto &[what, situations] : trials.broken)
        for (const std::string &situation : situations) {
            const std::string row = situation.substr(0, situation.find(')') + 1); // as "(seed 74)"
            if (only || !exceptions.has(inItsScene("Row " + row), what.second))
                ADD_FAILURE() << what.second << ": " << situation.substr(0, 3000);
        }
}

// Commands that may take long, with objects that they change
const struct {
    const char *command;
    std::vector<std::string> selected;
} longCommands[] = {
    {"Surface, Extrusion...", {"wire"}},  {"Surface, Revolution...", {"wire"}},
    {"Effect, Bevel...", {"crate"}},      {"Effect, Clip...", {"ball"}},
    {"Effect, Convert...", {"crate"}},    {"Effect, Convert...", {"bowl"}},
    {"Effect, Convert...", {"vase"}},     {"Effect, Subdivide...", {"crate"}},
    {"Effect, Merge", {"crate", "vase"}},
};

TEST_F(Walk, GivesUpLongWork)
{
    Trials trials(home, true);
    for (const auto &[name, selected] : longCommands) {
        const auto command = std::find_if(commands.begin(), commands.end(),
                                          [name](const Command &each) { return each.name == name; });
        ASSERT_NE(command, commands.end()) << name;
        enterModule(command->module);
        for (const int escapes : {1, 2, 3, 4, 5, 6, 8, 10, 30, 100, 300, 1000})
            trials.start({*command, selected, CONFIRMS, escapes});
    }
    trials.finish();
    for (const auto &row : longCommands)
        EXPECT_TRUE(trials.broken.count({row.command, "ENDS"})) << row.command;
    for (const auto &[what, situations] : trials.broken)
        if (what.second != "ENDS")
            ADD_FAILURE() << what.second << ": " << what.first << "\n    " << situations[0].substr(0, 3000);
}

} // namespace
