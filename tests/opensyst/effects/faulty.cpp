// Effects of a shared object that misbehave: each lifts the model first. The last one tells what it learns.

#undef NDEBUG
#include <assert.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <string>
#include <string_view>
#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/database/shown_moment.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/light_types.h"
#include "sceneapi/effect.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/light.h"
#include "sceneapi/updatelist.h"

// Changes, hangs or ends the process that calls it, or records what the call was given, through C
// functions that take an effect's context or lists. Many of them go through lift, which reads the
// first result's vertices, raises them and writes them back, so the model already differs when the
// function then goes wrong. A second group logs its calls in diary, another hooks a dialog item,
// and tell_all reports into told. These buffers and nbRepeated have C linkage and keep their
// contents between calls.
static void lift(const __VN_CustomContext *context, VN_GeomType shape = QLN_GEOM_CURRENT, double height = 5)
{
    QLN_Scene scene;
    QLN_Elem model;
    int count = 0;
    QLN_sceneGetCurrent(&scene);
    QLN_customContextGetResults(context, 1, &model);
    // The count sizes the buffer, so a mesh of any size fits; it starts at 0, and with that value
    // nothing is lifted.
    QLN_modelGetNbVertices(&scene, &model, &count);
    std::vector<QLN_DVector> points(static_cast<size_t>(count));
    QLN_modelGetVertices(&scene, &model, shape, 0, count, points.data());
    for (QLN_DVector &point : points)
        point.y += height;
    QLN_modelSetVertices(&scene, &model, shape, 0, count, points.data());
}

// The plain case: it raises the current shape by the default 5, so a vertex at y = 1 ends at 6.
extern "C" int fine(const __VN_CustomContext *context)
{
    lift(context);
    return QLN_EFFECT_FINE;
}

// Needs a model with at least eight vertices, such as a cube. Doubling, unlike lifting, depends on
// the height it finds: y = 1 becomes 2, but 4 if a second call starts from the changed points.
extern "C" int twice(const __VN_CustomContext *context)
{
    QLN_Scene scene;
    QLN_Elem model;
    QLN_DVector points[8];
    QLN_sceneGetCurrent(&scene);
    QLN_customContextGetResults(context, 1, &model);
    QLN_modelGetVertices(&scene, &model, QLN_GEOM_CURRENT, 0, 8, points);
    for (QLN_DVector &point : points)
        point.y *= 2;
    QLN_modelSetVertices(&scene, &model, QLN_GEOM_CURRENT, 0, 8, points);
    return QLN_EFFECT_FINE;
}

// Works only once all else of the frame is evaluated
extern "C" int wait_for_all(const __VN_CustomContext *)
{
    // The status of this call becomes the status of the effect; no model is touched.
    return QLN_cusOperatorSetAutoUpdate(0);
}

// lift takes the first result whatever the current index is, so without this test a call for each
// of two results would raise the first one by 10. The index starts at -1, which lifts nothing if
// no index is written.
extern "C" int lift_current(const __VN_CustomContext *context)
{
    int index = -1;
    QLN_customContextGetCurrentResultIndex(context, &index);
    if (index == 0)
        lift(context);
    return QLN_EFFECT_FINE;
}

// Works on the original shape instead of the current one, so the change adds up: after two calls a
// point from y = 0 is at 10.
extern "C" int for_good(const __VN_CustomContext *context)
{
    lift(context, QLN_GEOM_ORIGINAL);
    return QLN_EFFECT_FINE;
}

// Evaluated between two frames, too. Counts repeated calls for the same time.
extern "C" int nbRepeated = 0;
extern "C" int rise(const __VN_CustomContext *context)
{
    // Static, so it lasts from call to call; -1 keeps the first call from counting as repeated at
    // any time from 0 on.
    static float last = -1;
    // Has to come before last is overwritten. Only neighbouring calls are compared: the times 0,
    // 0.5, 0.5 add one, while 0, 0.5, 0 add none.
    nbRepeated += VN_framePart == last;
    last = VN_framePart;
    lift(context, QLN_GEOM_CURRENT, last);
    return QLN_EFFECT_FINE;
}

// Changes relations of the scene that is being evaluated, and asks for the model after its own one
extern "C" int look_aside(const __VN_CustomContext *context)
{
    lift(context);
    QLN_Scene scene;
    QLN_Elem model, curve;
    QLN_sceneGetCurrent(&scene);
    QLN_customContextGetResults(context, 1, &model);
    QLN_fcurveCreate(&scene, &model, VN_FCV_MODEL_TRANSLATION_X, &curve);
    // Only the local handle changes. The next id belongs to another model only if one was created
    // right after this one.
    ++model.elemid;
    return QLN_updatelistEvalElement(&scene, &model, /*seconds=*/0) ? QLN_EFFECT_FATAL : QLN_EFFECT_FINE;
}

// The pointer itself is volatile, so it is loaded anew at each use and the compiler can't reason
// from the constant address.
static int *volatile nowhere = reinterpret_cast<int *>(64);

// The value read is returned, so the read can't be dropped; it faults after the lift is done.
extern "C" int crash(const __VN_CustomContext *context)
{
    lift(context);
    return *nowhere;
}

// Here the bad address is handed to strcpy, so the fault can arise in library code instead of in
// the effect's own.
extern "C" int copy_nothing(const __VN_CustomContext *context)
{
    lift(context);
    char name[8];
    strcpy(name, reinterpret_cast<char *>(nowhere));
    return name[0];
}

// Shared by overflow and spin. Each volatile access counts as a side effect, which keeps the
// compiler from removing the recursion or the loop.
static volatile int depth;

// Doesn't lift. Each level holds 4096 bytes, so a stack of 8 MiB ends after about 2000 levels. The
// addition after the inner call keeps it from becoming a jump that reuses the frame.
extern "C" int overflow(const __VN_CustomContext *context)
{
    volatile char much[4096];
    much[0] = char(depth++);
    return overflow(context) + much[0];
}

// Never returns and keeps a processor busy. An endless loop without side effects could be assumed
// to end, hence the write to depth.
extern "C" int spin(const __VN_CustomContext *context)
{
    lift(context);
    for (;;)
        depth = depth + 1;
}

// Never returns either, but uses hardly any processor time. The loop is needed because sleep comes
// back after 100 seconds, or earlier on a signal.
extern "C" int sleep_on(const __VN_CustomContext *context)
{
    lift(context);
    for (;;)
        sleep(100);
}

// The thrown int isn't derived from std::exception, so only a handler for int or for everything
// catches it.
extern "C" int throw_up(const __VN_CustomContext *context)
{
    lift(context);
    throw 5;
}

// Ends the process with status 0 after running exit handlers, so the exit status alone looks like
// success.
extern "C" int leave(const __VN_CustomContext *context)
{
    lift(context);
    exit(0);
}

// Ends the process by SIGABRT, without running exit handlers.
extern "C" int give_up(const __VN_CustomContext *context)
{
    lift(context);
    abort();
}

// Fails for every context that isn't null. NDEBUG is undefined before assert.h is included, so the
// check stays in builds that define it.
extern "C" int claim(const __VN_CustomContext *context)
{
    lift(context);
    assert(!context);
    return QLN_EFFECT_FINE;
}

extern "C" int nothing(const __VN_CustomContext *)
{
    return QLN_EFFECT_FINE;
}

// ---- Each function writes down its call, and whether the effect has its own data then

extern "C" char diary[1000] = "";

static void writeDown(const char *call, void *data)
{
    const std::string line = std::string(call) + (data ? " with data\n" : "\n");
    // Only the end of the diary is compared, so begin, work, work, end gives three lines. A call
    // with data and one without make different lines.
    if (!std::string_view(diary).ends_with(line)) // one line for all updates
        strcat(diary, line.c_str());
}

static void *dataOf(const __VN_CustomContext *context)
{
    void *data = nullptr;
    QLN_customContextGetInstanceData(context, &data);
    return data;
}

// The data is looked up before it is set, so a fresh effect logs a plain "begin" and later calls
// log "with data". The diary serves as data because it is static and needs no release.
extern "C" int begin(const __VN_CustomContext *context)
{
    writeDown("begin", dataOf(context));
    return QLN_customContextSetInstanceData(context, diary);
}

extern "C" int work(const __VN_CustomContext *context)
{
    writeDown("work", dataOf(context));
    return QLN_EFFECT_FINE;
}

extern "C" int save(const __VN_CustomContext *context)
{
    writeDown("save", dataOf(context));
    return QLN_EFFECT_FINE;
}

extern "C" int end(const __VN_CustomContext *context)
{
    writeDown("end", dataOf(context));
    return QLN_EFFECT_FINE;
}

// The older form gets lists of elements.
extern "C" int begin_lists(custom_value_struct *, int nbArgs, VN_CustomElem *, int nbResults, VN_CustomElem *,
                           void **data)
{
    // The older form passes the address of the data pointer; it is read before it is replaced, as
    // in begin.
    writeDown("begin", *data);
    *data = diary;
    // Exactly one argument and one result are accepted; two selected models, for instance, make it
    // fatal.
    return nbArgs == 1 && nbResults == 1 ? QLN_EFFECT_FINE : QLN_EFFECT_FATAL;
}

extern "C" int work_lists(custom_value_struct *, int, VN_CustomElem *, int, VN_CustomElem *, int, void **data)
{
    writeDown("work", *data);
    return QLN_EFFECT_FINE;
}

// Lacks the int that work_lists has before the data, so the two signatures can't be exchanged.
extern "C" int end_lists(custom_value_struct *, int, VN_CustomElem *, int, VN_CustomElem *, void **data)
{
    writeDown("end", *data);
    return QLN_EFFECT_FINE;
}

// ---- In the dialog: the second text follows the first one

static int follow(const __VN_CustomContext *, int item, void *data)
{
    // The data must be the dialog that setup registered and lead passed on. A change of item 3
    // thus writes into item 4.
    auto *dialog = static_cast<VN_CustomDialog *>(data);
    VN_setTexed(dialog->dialog, item + 1, "follows");
    VN_cusDialogSetDirtyFlag(dialog, /*dirty=*/1);
    return QLN_EFFECT_FINE;
}

// A callback that is added while its item's callbacks are called is called with them.
static int lead(const __VN_CustomContext *, int item, void *data)
{
    auto *dialog = static_cast<VN_CustomDialog *>(data);
    // Removes itself with the same item, function and data it was added with, so it runs once and
    // follow takes its place.
    VN_cusDialogItemCallbackRemove(dialog, item, lead, data);
    return VN_cusDialogItemCallbackAdd(dialog, item, follow, data);
}

extern "C" int setup(const __VN_CustomContext *context)
{
    VN_CustomDialog *dialog = nullptr;
    QLN_customContextGetDialog(context, &dialog);
    return VN_cusDialogItemCallbackAdd(dialog, 3, lead, dialog);
}

// ---- Tells all that its context says

extern "C" char told[4000] = "";

static void tell(const std::string &text)
{
    // The limit leaves room for the final zero: with 3990 characters told, 9 more fit and the rest
    // is dropped.
    strncat(told, text.c_str(), sizeof told - strlen(told) - 1);
}

using GetNumber = int (*)(const __VN_CustomContext *, int *);

// Tells two cases apart: -99 means the getter failed, -1 that it succeeded without writing an
// answer.
static int ask(const __VN_CustomContext *context, GetNumber get)
{
    int answer = -1;
    return get(context, &answer) ? -99 : answer;
}

static std::string nameOf(const QLN_Elem &elem)
{
    QLN_Scene scene;
    char name[40] = "nothing";
    QLN_sceneGetCurrent(&scene);
    QLN_elementGetName(&scene, &elem, sizeof name, name);
    return name;
}

// The getters are parameters so that results and arguments share one path. One line with one
// element named box in group 12 gives ", results 1 box/12".
static void tellElements(const __VN_CustomContext *context, const char *what, GetNumber getNbLines,
                         int (*getOccurrences)(const __VN_CustomContext *, int, int *), GetNumber getNbElems,
                         int (*getElems)(const __VN_CustomContext *, int, QLN_Elem *))
{
    std::vector<int> occurrences(size_t(ask(context, getNbLines)));
    std::vector<QLN_Elem> elems(size_t(ask(context, getNbElems)));
    const int status = getOccurrences(context, int(occurrences.size()), occurrences.data()) +
                       getElems(context, int(elems.size()), elems.data());
    tell(status ? " failed" : what);
    for (const int count : occurrences)
        tell(" " + std::to_string(count));
    for (const QLN_Elem &elem : elems)
        tell(" " + nameOf(elem) + "/" + std::to_string(elem.groupid));
}

static int tellChange(const __VN_CustomContext *, const char *name, void *data)
{
    tell(std::string(name) + " changes, says " + static_cast<const char *>(data) + "\n");
    return QLN_EFFECT_FINE;
}

extern "C" int tell_all(const __VN_CustomContext *context)
{
    VN_CusCallState state;
    QLN_Elem icon;
    void *data = nullptr;
    QLN_customContextGetState(context, &state);
    QLN_customContextGetIcon(context, &icon);
    QLN_customContextGetInstanceData(context, &data);
    // The data is read as text, so it must be null or a string that ends with zero, as own is.
    tell("state " + std::to_string(state) + ", " + nameOf(icon) + ", data " +
         (data ? static_cast<const char *>(data) : "none"));
    if (state == VN_CUS_STATE_UPDATE)
        tell(", for result " + std::to_string(ask(context, QLN_customContextGetCurrentResultIndex)));
    tellElements(context, ", results", QLN_customContextGetNbResultLines,
                 QLN_customContextGetResultOccurrences, QLN_customContextGetNbResults,
                 QLN_customContextGetResults);
    tellElements(context, ", arguments", QLN_customContextGetNbArgumentLines,
                 QLN_customContextGetArgumentOccurrences, QLN_customContextGetNbArguments,
                 QLN_customContextGetArguments);
    tell("\n");
    // The report is written first, so a creating call tells of the data as it was before the steps
    // below. Other states stop here, so they create no further lamp.
    if (state != VN_CUS_STATE_CREATE)
        return QLN_EFFECT_FINE;

    // Static because the context and the callback keep its address after this call returns.
    static char own[] = "its own";
    QLN_Scene scene;
    QLN_Elem lamp;
    int isAutomatic = -1;
    QLN_sceneGetCurrent(&scene);
    // The steps stop at the first failure, and the lamp comes first because its handle is needed
    // as the result. isAutomatic starts at -1, so only a written 1 passes.
    const bool isDone = QLN_lightCreate(&scene, VN_LIGHT_POINT, &lamp) == 0 &&
                        QLN_customContextSetResult(context, /*line=*/0, &lamp) == 0 &&
                        QLN_customContextSetInstanceData(context, own) == 0 &&
                        QLN_cusOperatorGetAutoUpdate(&isAutomatic) == 0 && isAutomatic == 1 &&
                        QLN_cusOperatorAddFcurveCallback(/*scene=*/nullptr, /*icon=*/nullptr, "angle",
                                                         context, tellChange, own) == 0;
    return isDone ? QLN_EFFECT_FINE : QLN_EFFECT_FATAL;
}
