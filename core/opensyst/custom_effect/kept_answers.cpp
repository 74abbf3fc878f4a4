// Keeps the results of effects' programs while a render evaluates each frame at many times.

#include <math.h>

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <vector>

#include "core/database/playctrl.h"
#include "core/deform/move_points.h"
#include "core/model/control_points.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/vector_operators.h"

namespace
{
// The state in which a program has left a model
struct ModelResult {
    // Not owned; applyBetween() writes the result back to this same model.
    __VN_Model *model;
    bool isPlaced;
    VN_Vector scaling, rotation, translation; // if isPlaced
    std::vector<VN_Vector> points;            // of the working copy, if the shape was changed
};

struct Answer {
    // Time of the evaluation, in the same unit as longestGap.
    float time;
    std::vector<ModelResult> models;
};
} // namespace

// The results of each effect, sorted by time
static std::unordered_map<const custom_effect_list_struct *, std::vector<Answer>> *kept;
static float longestGap; // in seconds

// With a longest gap of zero or less no map is made, and the null pointer turns both taking and
// keeping of answers off. The map is shared by the whole process, so two of these objects must not
// live at the same time.
vn_CusKeptAnswers::vn_CusKeptAnswers(float longest)
{
    longestGap = longest;
    if (longest > 0)
        kept = new std::unordered_map<const custom_effect_list_struct *, std::vector<Answer>>;
}

vn_CusKeptAnswers::~vn_CusKeptAnswers()
{
    delete kept;
    kept = nullptr;
}

// ---- The changes that a program makes

static bool isPlacement(int command)
{
    // The outcome of these commands is read back from the model's scaling, rotation and
    // translation, whichever form the program sent.
    return command == VN_CUS_REPLACE_SRT || command == VN_CUS_REPLACE_SRT_GLOBAL ||
           command == VN_CUS_REPLACE_MATRIX || command == VN_CUS_REPLACE_MATRIX_GLOBAL;
}

// Returns whether the command changes nothing that has to be kept.
static bool isHarmless(int command)
{
    static constexpr int harmless[] = {
        VN_CUS_NOTHING,      VN_CUS_DIALOG,         VN_CUS_DATA,          VN_CUS_MESSAGE,
        VN_CUS_WRITE,        VN_CUS_WRITE_TAGS,     VN_CUS_WRITE_SRT,     VN_CUS_WRITE_SRT_GLOBAL,
        VN_CUS_WRITE_MATRIX, VN_CUS_WRITE_ORIGINAL, VN_CUS_WRITE_ALL_SRT, VN_CUS_WRITE_MATRIX_GLOBAL,
        VN_CUS_SHELL,        VN_CUS_PROCESS,        VN_CUS_MOUSE,         VN_CUS_WRITE_USER_DATA,
        VN_CUS_TIME,         VN_CUS_FRAME,          VN_CUS_CAMERA,        VN_CUS_RESOLUTION,
        VN_CUS_ICON,         VN_CUS_QUIT,           VN_CUS_FIXED_MODEL,   VN_CUS_FIXED_HIERARCHY,
        VN_CUS_KEPT_TAGS};
    return vn_cusIsSelect(command) || std::ranges::find(harmless, command) != std::end(harmless);
}

// Only places and points can be interpolated. Keys of splines have handles too, so splines and faces are excluded.
static bool canBeKept(const custom_effect_list_struct *effect)
{
    // A single command outside the known groups rules out the whole effect, since its change would
    // be missing when an answer is replayed. A replace command that has no model yet also rules it
    // out.
    for (const custom_command_list_struct *command = effect->commands.next; command;
         command = command->next) {
        const __VN_Model *model = command->modelCommand ? command->modelCommand->model : nullptr;
        const bool movesPoints = command->type == VN_CUS_REPLACE && model &&
                                 model->type != VN_MODELTYPE_SPLINE && model->type != VN_MODELTYPE_FACE;
        if (!movesPoints && !isPlacement(command->type) && !isHarmless(command->type))
            return false;
    }
    return true;
}

// Visits the points run by run. presentResults() stores them and applyBetween() writes them in
// this order, so a plain running index is enough to pair them.
template <class Work>
static void forEachPoint(const __VN_Model *model, Work work)
{
    vn_PointRun run;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index)
            work(run, index);
}

// Reads the state of the models as it is now, so it has to run after the effect's commands were
// carried out and before anything else changes the models.
static Answer presentResults(const custom_effect_list_struct *effect, float time)
{
    Answer answer = {time, {}};
    for (const custom_command_list_struct *command = effect->commands.next; command;
         command = command->next) {
        __VN_Model *model = command->modelCommand ? command->modelCommand->model : nullptr;
        if (model && isPlacement(command->type))
            answer.models.push_back({model, /*isPlaced=*/true, model->scal, model->vrot, model->trans, {}});
        // Unless the model was chosen by a fixed-model command, its descendants are recorded too.
        const bool withBelow = command->modelCommand && command->modelCommand->type != VN_CUS_FIXED_MODEL;
        for (__VN_Model *one = command->type == VN_CUS_REPLACE ? model : nullptr; one;
             one = withBelow ? VN_modelNextSon(model, one) : nullptr) {
            ModelResult result = {one, /*isPlaced=*/false, {}, {}, {}, {}};
            // A model without a definition still gets an entry, with no points. applyBetween()
            // leaves such a model alone.
            if (one->nbdef > 0)
                forEachPoint(one, [&](const vn_PointRun &run, int index) {
                    result.points.push_back(vn_readPosition(run, index));
                });
            answer.models.push_back(std::move(result));
        }
    }
    return answer;
}

// ---- Interpolation between two results

static void applyBetween(const ModelResult &from, const ModelResult &to, float fraction)
{
    const auto between = [fraction](const VN_Vector &a, const VN_Vector &b) {
        return a + fraction * (b - a);
    };
    __VN_Model *model = from.model;
    if (from.isPlaced) {
        // remainderf brings the difference into the range from -pi to pi. From 3.0 to -3.0 the
        // difference is -6.0, which becomes about 0.283, so halfway lies at about 3.14 instead of
        // 0.
        const auto turn = [fraction](float a, float b) { // by the shorter way
            return a + fraction * remainderf(b - a, float(2 * M_PI));
        };
        const VN_Vector scaling = between(from.scaling, to.scaling),
                        rotation = {turn(from.rotation.x, to.rotation.x),
                                    turn(from.rotation.y, to.rotation.y),
                                    turn(from.rotation.z, to.rotation.z)},
                        translation = between(from.translation, to.translation);
        VN_modelSetState(model, &scaling, &rotation, &translation);
        return;
    }
    // Points can be paired only if both results and the present shape have the same number of
    // them. Otherwise the model keeps its present shape.
    if (from.points.empty() || from.points.size() != to.points.size() ||
        int(from.points.size()) != vn_nbControlPoints(model->definition, model->type))
        return;
    // Has to come before the writing, which is meant for the working copy and not for the model's
    // own shape.
    VN_modelCheckCreateDefinition(model);
    size_t i = 0;
    forEachPoint(model, [&](const vn_PointRun &run, int index) {
        vn_writePosition(run, index, between(from.points[i], to.points[i]));
        ++i;
    });
    // Done once after the last point, as it concerns the shape as a whole.
    vn_finishMove(model->type, model->definition);
    VN_modelTouchDefinition(model);
}

// Returns true if the models were set from kept answers, so that the program needn't be asked. It
// uses an answer at this time or blends the two around it. Times before the first or after the
// last answer are refused, because nothing is extrapolated.
bool vn_cusTakeKeptAnswer(const custom_effect_list_struct *effect, float time)
{
    if (!kept)
        return false;
    const std::vector<Answer> &answers = (*kept)[effect];
    // A hundredth of a frame, which absorbs rounding of times. At a frame rate of 25 it is 0.0004.
    const float tolerance = 0.01f / VN_frameRate;
    const auto next = std::find_if(answers.begin(), answers.end(),
                                   [=](const Answer &answer) { return answer.time > time - tolerance; });
    if (next == answers.end())
        return false;
    const bool isThere = next->time < time + tolerance;
    // Neighbours too far apart would hide the movement between them, so a fresh answer is needed.
    if (!isThere && (next == answers.begin() || next->time - next[-1].time > longestGap + tolerance))
        return false;
    const Answer &from = isThere ? *next : next[-1];
    // With answers at 1.00 and 1.04, time 1.01 gives 0.25. The divisor can't be zero here: one
    // answer lies at least the tolerance before the time and the other at least as far after it.
    // For an exact hit both results are the same one, so the fraction doesn't matter.
    const float fraction = isThere ? 1 : (time - from.time) / (next->time - from.time);
    for (size_t i = 0; i < from.models.size(); ++i)
        applyBetween(from.models[i], next->models[i], fraction);
    return true;
}

// Called once the program's changes are in the models, because it records what they hold now.
void vn_cusKeepAnswer(const custom_effect_list_struct *effect, float time)
{
    // for the opening and the closing of the shutter, each with up to two frames before it
    constexpr size_t mostAnswers = 6;
    if (!kept || !effect->active || !canBeKept(effect))
        return;
    std::vector<Answer> &answers = (*kept)[effect];
    // Inserting before the first later answer keeps the list sorted, which the search in
    // vn_cusTakeKeptAnswer() relies on.
    const auto next = std::find_if(answers.begin(), answers.end(),
                                   [=](const Answer &answer) { return answer.time > time; });
    answers.insert(next, presentResults(effect, time));
    // The list is sorted, so the farthest answer is at one of its ends. If 7 joins the times 1 to
    // 6, the distances are 6 and 0, and 1 is removed. At equal distances the last one goes.
    if (answers.size() > mostAnswers) // remove the one farthest from this time
        answers.erase(time - answers.front().time > answers.back().time - time ? answers.begin()
                                                                               : answers.end() - 1);
}

// Gives the strongest demand of all active effects that run a program, leaving out compositing
// ones. One effect that can't be kept is enough for VN_CUS_CALLS_ALWAYS. Taking the maximum
// requires the constants to rise from NONE over ONCE to ALWAYS.
vn_CusProgramCalls vn_cusProgramCalls()
{
    auto asking = VN_CUS_CALLS_NONE;
    vn_cusEachInstance([&](const __VN_CustomStatus *, const custom_effect_list_struct *effect) {
        if (effect->active && effect->kind != VN_CUS_COMPOSITING && !vn_cusIsDso(effect))
            asking = std::max(asking, canBeKept(effect) ? VN_CUS_CALLS_ONCE : VN_CUS_CALLS_ALWAYS);
    });
    return asking;
}
