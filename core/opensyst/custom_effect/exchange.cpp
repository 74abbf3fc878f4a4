// Exchanges data between the commands of a description and the effect's program. Numbers and lines are text; models
// have the format of scene files. A command names either a running program or a file.

#include "core/opensyst/custom_effect/exchange.h"

#include <arpa/inet.h>
#include <math.h>
#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <set>
#include <span>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/channel/channel.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/records.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/opensyst/custom_effect/geometry.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/opensyst/custom_element.h"
#include "core/system/errors.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/plain_numbers.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"

namespace
{

using Command = custom_command_list_struct;

constexpr auto fail = vn_cusFail;

// ---- Models

// Models leave their materials to the scene. The materials of these models belong to no scene, so they are deleted
// here.
struct ModelDeleter {
    void operator()(__VN_Model *root) const
    {
        std::set<__VN_Material *> own;
        for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
            for (int i = 0; i < model->nbMtrl; ++i)
                if (model->mtrl[i] && !vn_elementOf(model->mtrl[i]))
                    own.insert(model->mtrl[i]);
        VN_modelDispose(&root, 0);
        for (__VN_Material *record : own) {
            __VN_Material *material = record;
            VN_materialDispose(nullptr, &material);
            free(record);
        }
    }
};
using OwnModel = std::unique_ptr<__VN_Model, ModelDeleter>;

// Reads a model without adding it to the scene.
OwnModel readModel(FILE *file)
{
    const TemporaryValue noElements(VN_addInDictionary, 0);
    return OwnModel(file ? VN_fdmodelBinaryRead(file, nullptr, 0) : nullptr);
}

// Adds the model to the scene and selects it like any new object, so that the user can open an icon's parameters at
// once.
__VN_Model *joinScene(OwnModel model)
{
    __VN_Model *joined = model.release();
    if (!VN_standaloneRenderer)
        vn_unselectAll();
    VN_graflistAddData(vn_currentGrafList(), joined, VN_GRAF_MODEL, !VN_standaloneRenderer);
    VN_dbConvertModelInternals2DB(joined, 0);
    vn_modelMarkChanged(joined, VN_CHANGED_GEOMETRY);
    return joined;
}

void writeModel(FILE *file, __VN_Model *model, bool withBelow, bool asSeen)
{
    VN_dbfileWriteBinHeader(file, VN_versionOutput, 0x5380F634);
    VN_prototypeBinaryWrite(file, VN_versionOutput);
    fwrite("HRCH", 1, 4, file);
    VN_modelBinaryWriteNode(file, model, withBelow, 0, 0, asSeen);
}

// Calls work(a, b) for both models, and for the descendants at the same places below them.
template <class Work>
bool eachPair(__VN_Model *a, __VN_Model *b, Work work)
{
    bool done = work(a, b);
    for (a = a->son, b = b->son; a && b; a = a->brother, b = b->brother)
        done &= eachPair(a, b, work);
    return done;
}

__VN_Model *sourceOf(const Command *command)
{
    return command->nameLink ? command->nameLink->model : nullptr;
}

bool isHierarchy(const Command *command)
{
    const int type = command->nameLink->type;
    return type == VN_CUS_SELECT_HIERARCHY || type == VN_CUS_SELECT_BRANCH ||
           type == VN_CUS_FIXED_HIERARCHY || type == VN_CUS_READ;
}

void replaceUserData(const __VN_Model *from, __VN_Model *to)
{
    __VN_UserNode *copies = nullptr;
    VN_userDataCopyFromSetup(from->userData, &copies);
    while (copies) {
        __VN_UserNode *copy = std::exchange(copies, copies->next);
        copy->next = nullptr;
        __VN_UserNode **place = &to->userData;
        while (*place && !vn_textsEqual((*place)->tag, copy->tag))
            place = &(*place)->next;
        if (*place) {
            copy->next = std::exchange((*place)->next, nullptr);
            VN_userDataDispose(place);
        }
        *place = copy;
    }
}

// Calls work for the polygons of all shapes.
template <class Work>
void eachPolygon(__VN_Model *model, Work work)
{
    if (model->type != VN_MODELTYPE_MESH)
        return;
    int next = 0;
    while (void *shape = VN_modelNextDefGet(model, &next))
        for (VN_Polygon &polygon : std::span(static_cast<VN_Mesh *>(shape)->polygons,
                                             size_t(static_cast<VN_Mesh *>(shape)->nbPolygons)))
            work(polygon);
}

// Replaces materials and textures. Polygons keep their material numbers if the number of materials is the same; else
// they all get the first one.
void replaceLooks(__VN_Model *from, __VN_Model *to)
{
    const int before = to->nbMtrl;
    std::vector<int16_t> numbers;
    eachPolygon(to, [&](const VN_Polygon &polygon) { numbers.push_back(polygon.material); });

    while (to->nbMtrl > 0 && VN_materialDisassociate(to, to->mtrl[to->nbMtrl - 1], 1, 0))
        ;
    while (to->txt && VN_texture2Dgdisassociate(to, to->txt, 0))
        ;
    if (to->txt3D)
        VN_texture3Dgdisassociate(to, to->txt3D, 1);
    vn_modelCopyLooks(from, to);

    if (before != from->nbMtrl || before != to->nbMtrl)
        return;
    auto number = numbers.begin();
    eachPolygon(to, [&](VN_Polygon &polygon) { polygon.material = *number++; });
    VN_modelTouchDefinition(to);
}

// A metaball system and its balls refer to each other's geometry.
bool isOfMetaballs(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL;
}

// `from` gets the former geometry of `to`.
bool swapGeometry(__VN_Model *from, __VN_Model *to)
{
    if (!from->data || from->definition != from->data[0] ||
        !VN_modelSwapGeometry(to, &from->type, &from->nbdef, &from->data, &from->orgdef))
        return false;
    from->curdef = 0;
    from->definition = from->nbdef ? from->data[0] : nullptr;
    if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), to, VN_GRAF_MODEL))
        VN_updateGnFunc(node);
    return true;
}

// ---- Picking models

struct Wanted {
    int command;
    const char *kind;
    VN_ModelType type, other;
};

// Null: any type of model is accepted
const Wanted *wantedBy(const Command *command)
{
    static constexpr Wanted all[] = {
        {VN_CUS_SELECT_SPLINE, "spline", VN_MODELTYPE_SPLINE, VN_MODELTYPE_NURBS_CURVE},
        {VN_CUS_SELECT_FACE, "face", VN_MODELTYPE_FACE, VN_MODELTYPE_FACE},
        {VN_CUS_SELECT_MESH, "mesh", VN_MODELTYPE_MESH, VN_MODELTYPE_MESH},
        {VN_CUS_SELECT_PATCH, "patch", VN_MODELTYPE_PATCH, VN_MODELTYPE_PATCH},
        {VN_CUS_SELECT_NURBS_CURVE, "nurbs curve", VN_MODELTYPE_NURBS_CURVE, VN_MODELTYPE_NURBS_CURVE},
        {VN_CUS_SELECT_NURBS_SURFACE, "nurbs surface", VN_MODELTYPE_NURBS_SURFACE,
         VN_MODELTYPE_NURBS_SURFACE}};
    const auto *wanted = std::ranges::find(all, command->type, &Wanted::command);
    return wanted == std::end(all) ? nullptr : wanted;
}

// The description may have a message of its own just before the command.
bool isAnnounced(const custom_effect_list_struct *effect, const Command *select)
{
    const Command *before = &effect->commands;
    while (before->next && before->next != select)
        before = before->next;
    return before->type == VN_CUS_MESSAGE || before->type == VN_CUS_MOUSE;
}

} // namespace

std::string vn_cusSelectPrompt(const custom_effect_list_struct *effect, const Command *select)
{
    if (isAnnounced(effect, select))
        return "";
    const Wanted *wanted = wantedBy(select);
    return std::string("Pick the ") + (wanted ? wanted->kind : "model") + " for \"" +
           (select->first ? select->first : "") + "\"";
}

int vn_cusSelect(Command *select, __VN_Model *model)
{
    if (!model)
        return fail(select->type == VN_CUS_SELECT_SPLINE ? "No spline chosen."
                    : select->type == VN_CUS_SELECT_FACE ? "No face chosen."
                                                         : "No model chosen.");
    const Wanted *wanted = wantedBy(select);
    if (wanted && model->type != wanted->type && model->type != wanted->other)
        return fail((std::string("Must select a ") + wanted->kind + ".").c_str());
    if (model->role == VN_ALGO_CUS_ICON)
        return fail("Must not select a custom icon!.");
    select->model = select->type == VN_CUS_SELECT_HIERARCHY ? VN_modelRoot(model) : model;
    return 1;
}

namespace
{

// ---- Programs

std::vector<std::string> wordsOf(const char *text)
{
    std::istringstream stream(text ? text : "");
    std::vector<std::string> words;
    for (std::string word; stream >> word;)
        words.push_back(word);
    return words;
}

int startProgram(const vn_CusRun &run, Command *command)
{
    const std::vector<std::string> words = wordsOf(command->text);
    if (words.empty())
        return 1;
    delete std::exchange(command->program, EffectProgram::start(run.effect->folder, words));
    if (command->program)
        return 1;
    vn_printMessage(VN_SEVERITY_ERROR, "Unable to start executable %s! Make sure it is in PATH, or in %s.",
                    words[0].c_str(), run.effect->folder);
    return -1;
}

// Runs the command without a shell.
int runShell(const vn_CusRun &run, const Command *command)
{
    std::vector<std::string> words = wordsOf(command->text);
    if (words.empty())
        return 1;
    const std::string beside = std::string(run.effect->folder) + "/" + words[0];
    if (access(beside.c_str(), X_OK) == 0)
        words[0] = beside;
    std::vector<const char *> arguments = {"env", "-C", vn_cusExchangeFolder().c_str()};
    for (const std::string &word : words)
        arguments.push_back(word.c_str());
    arguments.push_back(nullptr);

    ChildProcess program;
    if (!program.start(arguments.data()))
        return fail("Error executing shell command!");
    for (double left = EffectProgram::timeLimit(); program.isRunning(); left -= 0.001) {
        if (left <= 0)
            return fail("An effect's program took too long, and was stopped.");
        usleep(1000);
    }
    // The command's own result is ignored: grep returns 1 if it has found nothing. env returns 125 to 127 if the
    // command can't be run.
    constexpr int firstOfEnv = 125, lastOfEnv = 127;
    const int status = program.wait();
    return status < 0 || (status >= firstOfEnv && status <= lastOfEnv)
               ? fail("Error executing shell command!")
               : 1;
}

// ---- Numbers

void writeNumbers(FILE *file, std::span<const float> line)
{
    const PlainNumbers plain;
    for (const float &number : line)
        fprintf(file, "%.9g%c", double(number), &number == &line.back() ? '\n' : ' ');
}

struct Placement {
    VN_Vector scaling, rotation, translation;
};

bool isGlobal(int command)
{
    return command == VN_CUS_WRITE_SRT_GLOBAL || command == VN_CUS_REPLACE_SRT_GLOBAL ||
           command == VN_CUS_WRITE_MATRIX_GLOBAL || command == VN_CUS_REPLACE_MATRIX_GLOBAL;
}

bool isMatrix(int command)
{
    return command >= VN_CUS_WRITE_MATRIX && command <= VN_CUS_REPLACE_MATRIX_GLOBAL;
}

int writePlacement(const Command *command)
{
    __VN_Model *model = sourceOf(command);
    if (!model)
        return fail("Invalid model reference!");

    Placement place = {model->scal, model->vrot, model->trans};
    const bool global = isGlobal(command->type) && model->father;
    if (global) {
        place = {model->gscl, {}, model->gtrs};
        VN_matrixExtractXyzRotation(model->grot, &place.rotation);
    }
    Outgoing out;
    if (!isMatrix(command->type)) {
        for (const VN_Vector &v : {place.scaling, place.rotation, place.translation})
            writeNumbers(out.file(), {&v.x, 3});
        return out.deliver(command);
    }
    float matrix[4][4];
    VN_matrixScalRotTrans(&place.scaling, &place.rotation, &place.translation, matrix);
    if (global)
        std::copy(&model->gmat[0][0], &model->gmat[0][0] + 16, &matrix[0][0]);
    for (const auto &row : matrix)
        writeNumbers(out.file(), row);
    return out.deliver(command);
}

bool readNumbers(FILE *file, float *numbers, int count)
{
    const PlainNumbers plain;
    for (int i = 0; i < count; ++i)
        if (fscanf(file, "%f", &numbers[i]) != 1 || !isfinite(numbers[i]))
            return false;
    fgetc(file); // end of the line
    return true;
}

// Returns what the model's own values must be for it to have these in the world. Models don't shear, except under
// classical scaling, where each matrix is multiplied by that of the father.
Placement underFather(const __VN_Model *model, const Placement &world, const float inverse[4][4])
{
    const __VN_Model &father = *model->father;
    Placement own = {{}, model->vrot, {}};
    float matrix[4][4], back[4][4], local[4][4];
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL) {
        VN_matrixScalRotTrans(&world.scaling, &world.rotation, &world.translation, matrix);
        VN_matrixMultiply(matrix, inverse, local);
        VN_matrixExtractTransformations(local, &own.scaling, &own.rotation, &own.translation);
        return own;
    }
    own.scaling = vn_scaleOver(world.scaling, father.gscl, 1e-4f);
    VN_matrixXyzRotation(&world.rotation, matrix);
    VN_matrixTranspose(father.grot, back);
    VN_matrixMultiplySub3(matrix, back, local);
    VN_matrixExtractXyzRotation(local, &own.rotation);
    VN_vectorMultiplyMatrix(&world.translation, inverse, &own.translation, 1);
    return own;
}

int replacePlacement(const vn_CusRun &run, const Command *command)
{
    const Incoming in(command);
    __VN_Model *model = sourceOf(command);
    float numbers[16];
    const bool matrix = isMatrix(command->type);
    if (!in.file() || !readNumbers(in.file(), numbers, matrix ? 16 : 9))
        return fail("Cannot read custom srt file.");
    if (!model)
        return fail("Invalid model reference!");

    Placement place = {{numbers[0], numbers[1], numbers[2]},
                       {numbers[3], numbers[4], numbers[5]},
                       {numbers[6], numbers[7], numbers[8]}};
    if (matrix) {
        float given[4][4];
        std::copy(numbers, numbers + 16, &given[0][0]);
        place.rotation = model->vrot;
        VN_matrixExtractTransformations(given, &place.scaling, &place.rotation, &place.translation);
    }
    if (isGlobal(command->type) && model->father) {
        float inverse[4][4];
        if (!VN_matrixInverse(model->father->gmat, inverse))
            return fail("The model's father has no size.");
        place = underFather(model, place, inverse);
    }
    VN_modelSetState(model, &place.scaling, &place.rotation, &place.translation);
    *run.changed = 1;
    return 1;
}

void printTime(FILE *file, float time)
{
    const PlainNumbers plain;
    fprintf(file, "%f\n", double(time));
}

void printCamera(FILE *file, const VN_Camera &camera)
{
    const PlainNumbers plain;
    fprintf(file, "_CAMERA\n position %f %f %f\n interest %f %f %f\n", camera.position.x, camera.position.y,
            camera.position.z, camera.interest.x, camera.interest.y, camera.interest.z);
    fprintf(file, " roll %f\n near %f\n far %f\n fov %f\n aspect %f\n_END\n", camera.rotation.z,
            camera.nearPlane, camera.farPlane, camera.fov, camera.aspect);
}

int writeCamera(const Command *command)
{
    const VN_Camera *camera = VN_procData->camera;
    if (!camera)
        return fail("Cannot write camera data file.");
    Outgoing out;
    printCamera(out.file(), *camera);
    return out.deliver(command);
}

// ---- Points

int writeTags(Command *command)
{
    __VN_Model *model = sourceOf(command);
    if (!model)
        return fail("Invalid model reference!");

    std::vector<uint8_t> tags;
    vn_PointRun run;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int k = 0; k < run.count; ++k)
            tags.push_back(run.flags && vn_isTagged(run, k));
    free(command->tags);
    command->tags = static_cast<uint8_t *>(malloc(std::max<size_t>(tags.size(), 1)));
    command->nbTags = command->tags ? int32_t(tags.size()) : 0;
    if (command->tags)
        std::copy(tags.begin(), tags.end(), command->tags);
    return vn_cusSendTags(command);
}

int replaceTags(const vn_CusRun &run, const Command *command)
{
    const Incoming in(command);
    uint32_t count = 0;
    if (!in.file() || fread(&count, sizeof count, 1, in.file()) != 1)
        return fail("Cannot read custom tag file.");
    __VN_Model *model = sourceOf(command);
    if (!model)
        return fail("Invalid model reference!");

    // Surplus tags are read too, so that the next command finds its data.
    count = ntohl(count);
    vn_PointRun points = {};
    int number = 0, place = 0;
    bool hasRun = vn_pointRun(model->definition, model->type, 0, &points);
    for (uint32_t i = 0; i < count; ++i, ++place) {
        const int tag = fgetc(in.file());
        if (tag == EOF)
            return fail("Cannot read custom tag file.");
        while (hasRun && place >= points.count) {
            hasRun = vn_pointRun(model->definition, model->type, ++number, &points);
            place = 0;
        }
        if (hasRun && points.flags)
            vn_setTagged(points, place, tag == 1);
    }
    *run.changed = 1;
    return 1;
}

// Returns false, with a warning, if there is an instance, which has no geometry of its own.
bool hasAllGeometry(const Command *command, __VN_Model *top)
{
    __VN_Model *model = top;
    while (model && !(model->type == VN_MODELTYPE_NULL && model->role == VN_ALGO_INSTANCE))
        model = isHierarchy(command) ? VN_modelNextSon(top, model) : nullptr;
    if (model == top)
        vn_printMessage(VN_SEVERITY_WARNING,
                        "Selected [%s] instance has no geometry needed by custom effect. May not result in "
                        "desired effect!",
                        model->name);
    else if (model)
        vn_printMessage(
            VN_SEVERITY_WARNING,
            "Selected %s contains [%s] instance which has no geometry needed by custom effect. May "
            "not result in desired effect!",
            command->nameLink->type == VN_CUS_SELECT_BRANCH ? "branch" : "hierarchy", model->name);
    return !model;
}

int writeModelCommand(const Command *command)
{
    __VN_Model *model = sourceOf(command);
    if (!model)
        return fail("Invalid model reference!");

    const int result = hasAllGeometry(command, model);
    // A hierarchy with names, and with placements or user data only
    OwnModel bare;
    if (command->type == VN_CUS_WRITE_ALL_SRT || command->type == VN_CUS_WRITE_USER_DATA) {
        bare.reset(vn_cusBareCopy(model, command->type == VN_CUS_WRITE_USER_DATA));
        model = bare.get();
    }
    Outgoing out;
    const TemporaryValue changed(model->changed);
    writeModel(out.file(), model, isHierarchy(command), command->type == VN_CUS_WRITE);
    return out.deliver(command, ".hrc") < 0 ? -1 : result;
}

// When the effect is applied, its model gets a working copy of the shape, which the effect changes at each frame.
void prepareDeformation(const vn_CusRun &run, const Command *command)
{
    __VN_Model *model = sourceOf(command);
    if (run.update || !run.effect->icon || !model)
        return;
    ++model->nbCus;
    VN_cusMakeDefinition(model, isHierarchy(command));
}

// Saves the geometry for undo. This isn't necessary for evaluations, which can be repeated.
void saveGeometry(const vn_CusRun &run, __VN_Model *model)
{
    if (!run.update && vn_geometryKind(model->type))
        vn_modelSaveHistoryShapes(model);
}

bool takePoints(const vn_CusRun &run, const Command *command, __VN_Model *from, __VN_Model *to)
{
    const bool own = command->type == VN_CUS_REPLACE_ORIGINAL;
    const bool done = eachPair(from, to, [=, &run](__VN_Model *read, __VN_Model *model) {
        if (read->type != model->type)
            return false;
        if (!model->nbdef)
            return true;
        if (!own && run.update) // don't change the user's own shape
            VN_modelCheckCreateDefinition(model);
        void *geometry = own ? model->data[0] : model->definition;
        if (geometry == model->data[0])
            saveGeometry(run, model);
        if (!vn_cusTransferPoints(model->type, read->definition, geometry))
            return false;
        if (command->type != VN_CUS_REPLACE_KEEP_NORMALS)
            vn_finishMove(model->type, geometry);
        if (own || model->definition == model->data[0])
            VN_modelTouchGeometry(model);
        else
            VN_modelTouchDefinition(model);
        return true;
    });
    vn_modelMarkChanged(to, VN_CHANGED_GEOMETRY);
    return done;
}

int replacePoints(const vn_CusRun &run, const Command *command)
{
    prepareDeformation(run, command);
    OwnModel read = readModel(Incoming(command, ".hrc").file());
    if (!read)
        return fail("Cannot read custom model file.");
    *run.changed = 1;
    if (!command->nameLink) {
        joinScene(std::move(read));
        return 1;
    }
    __VN_Model *model = sourceOf(command);
    if (!model)
        return fail("Invalid model reference!");
    return takePoints(run, command, read.get(), model) ? 1 : fail("Cannot transfer CV's");
}

int replaceParts(const vn_CusRun &run, const Command *command)
{
    const OwnModel read = readModel(Incoming(command, ".hrc").file());
    __VN_Model *model = sourceOf(command);
    if (!read)
        return fail("Cannot read custom model file.");
    if (!model)
        return fail("Invalid model reference!");

    const int type = command->type;
    const bool all = type == VN_CUS_REPLACE_ALL || type == VN_CUS_REPLACE_ALL_NORMALS;
    const bool geometry = all || type == VN_CUS_REPLACE_GEOMETRY || type == VN_CUS_REPLACE_GEOMETRY_NORMALS;
    const auto isFree = [](const __VN_Model *from, const __VN_Model *to) {
        return !isOfMetaballs(from) && !isOfMetaballs(to);
    };
    if (geometry && !eachPair(read.get(), model, isFree))
        return fail("The geometry of metaballs can't be replaced.");
    eachPair(read.get(), model, [=, &run](__VN_Model *from, __VN_Model *to) {
        if (geometry)
            saveGeometry(run, to);
        if (type == VN_CUS_REPLACE_ALL_SRT)
            VN_modelSetState(to, &from->scal, &from->vrot, &from->trans);
        if (type == VN_CUS_REPLACE_USER_DATA)
            replaceUserData(from, to);
        if (all || type == VN_CUS_REPLACE_MATERIAL)
            replaceLooks(from, to);
        return !geometry || swapGeometry(from, to);
    });
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    *run.changed = 1;
    return 1;
}

// ---- Keys. Each frame number is followed by the keys of that frame. A negative number ends the list

template <class Work>
int eachKeyedFrame(FILE *file, Work work)
{
    int frame, result = 1;
    while (result > 0 && fscanf(file, "%d", &frame) == 1 && fgetc(file) != EOF && frame >= 0) {
        const TemporaryValue now(VN_frameCurrent, frame);
        result = work();
    }
    return result;
}

int keyShapes(const vn_CusRun &run, const Command *command)
{
    prepareDeformation(run, command);
    const Incoming in(command, ".hrc");
    if (!in.file())
        return fail("Cannot read custom model file.");
    *run.changed = 1;
    return eachKeyedFrame(in.file(), [&] {
        OwnModel read = readModel(in.file());
        if (!read)
            return fail("Cannot read custom model file.");
        __VN_Model *model = sourceOf(command);
        if (!model) {
            joinScene(std::move(read));
            return 1;
        }
        if (!takePoints(run, command, read.get(), model))
            return fail("Cannot transfer CV's");
        eachPair(read.get(), model, [](const __VN_Model *, __VN_Model *taken) {
            if (taken->nbdef > 0)
                VN_shapeAddKey(taken, 0, 1);
            return true;
        });
        return 1;
    });
}

__VN_Model *modelNamed(const std::string &name)
{
    return static_cast<__VN_Model *>(VN_itemGetByName(vn_currentGrafList(), name.c_str(), VN_GRAF_SUBMODEL));
}

int keyPlacements(const vn_CusRun &run, const Command *command)
{
    const Incoming in(command);
    if (!in.file())
        return fail("Cannot read custom srt file.");
    const int type = command->type;
    const bool all = type >= VN_CUS_KEY_ALL_SCALING && type <= VN_CUS_KEY_ALL_TRANSLATION;
    const int kind = all ? type - VN_CUS_KEY_ALL_SCALING + VN_CUS_KEY_SCALING : type;
    const int first = kind == VN_CUS_KEY_SCALING    ? VN_FCV_MODEL_SCALING_X
                      : kind == VN_CUS_KEY_ROTATION ? VN_FCV_MODEL_ROTATION_X
                                                    : VN_FCV_MODEL_TRANSLATION_X;
    const float unit = kind == VN_CUS_KEY_ROTATION ? float(180 / M_PI) : 1;
    *run.changed = 1;
    return eachKeyedFrame(in.file(), [&] {
        bool isFirst = true;
        int more;
        while (fscanf(in.file(), "%d", &more) == 1 && fgetc(in.file()) != EOF && more != -1) {
            char name[256];
            float value[3];
            if (fscanf(in.file(), "%255s", name) != 1 || !readNumbers(in.file(), value, 3))
                return fail("Cannot read custom srt file.");
            __VN_Model *model = modelNamed(name);
            for (int i = 0; i < 3 && model && (all || isFirst); ++i)
                VN_savekeyModel(model, first + i, value[i] * unit, 0);
            isFirst = false;
        }
        return 1;
    });
}

// ---- Scenes. The program sends 1 when it is ready

// While it lives, all files of scenes and elements are read from the program or written to it.
struct ScenePipe {
    explicit ScenePipe(FILE *file) { VN_pipe = file; }
    ~ScenePipe()
    {
        VN_pipe = nullptr;
        VN_pipedFiles = vn_cusReadingAnim = 0;
    }
    ScenePipe(const ScenePipe &) = delete;
    ScenePipe &operator=(const ScenePipe &) = delete;
};

int exchangeScene(const Command *command)
{
    const Incoming in(command);
    if (!command->processLink || !in.file())
        return fail("Cannot exchange a scene without a program");
    const int answer = fgetc(in.file());
    fgetc(in.file());
    if (answer != '1')
        return fail("Invalid scene file name");

    if (command->type == VN_CUS_WRITE_SCENE || command->type == VN_CUS_WRITE_ANIMATED_SCENE) {
        Outgoing out;
        const bool written = [&] {
            const ScenePipe pipe(out.file());
            return VN_dbSaveScenePIPE(vn_currentDict(), 0) != 0;
        }();
        return written ? out.deliver(command) : fail("The scene can't be written");
    }
    const ScenePipe pipe(in.file());
    vn_cusReadingAnim = command->type == VN_CUS_READ_ANIMATED_SCENE;
    const int read = VN_dbLoadScenePIPE(vn_currentDict());
    return read ? 1 : fail("The scene of the program can't be read");
}

} // namespace

int vn_cusSendTags(const custom_command_list_struct *command)
{
    Outgoing out;
    const uint32_t count = htonl(uint32_t(command->nbTags));
    fwrite(&count, sizeof count, 1, out.file());
    if (command->nbTags > 0)
        fwrite(command->tags, 1, size_t(command->nbTags), out.file());
    return out.deliver(command);
}

__VN_Model *vn_cusBareCopy(__VN_Model *model, bool withUserData)
{
    __VN_Model *copy = VN_modelAllocate(model->name);
    if (!copy)
        return nullptr;
    if (withUserData)
        VN_userDataCopyFromSetup(model->userData, &copy->userData);
    for (__VN_Model *son = model->son; son; son = son->brother)
        if (__VN_Model *below = vn_cusBareCopy(son, withUserData))
            VN_modelCreateParentship(copy, below);
    if (!withUserData)
        VN_modelSetState(copy, &model->scal, &model->vrot, &model->trans);
    return copy;
}

void vn_cusDropModel(const custom_command_list_struct *command)
{
    readModel(Incoming(command).file());
}

// Reads an icon from the program, from the folder of the description or from the system's resources.
int vn_cusReadIcon(const vn_CusRun &run, custom_command_list_struct *command)
{
    OwnModel read;
    if (command->processLink) {
        read = readModel(Incoming(command).file());
    } else {
        const std::string name = std::string("/") + (command->second ? command->second : "") + ".hrc";
        for (const char *folder :
             {static_cast<const char *>(run.effect->folder), static_cast<const char *>(VN_resdir)})
            if (const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead((folder + name).c_str()),
                                                                  fclose);
                file && !read)
                read = readModel(file.get());
    }
    if (!read)
        return fail("Cannot read icon!!");
    VN_modelChangeName(read.get(), command->first);
    read->role = VN_ALGO_CUS_ICON;
    command->model = run.effect->icon = joinScene(std::move(read));
    return 1;
}

// Runs the commands that effects on pictures don't use.
static int changeScene(const vn_CusRun &run, custom_command_list_struct *command)
{
    switch (command->type) {
    case VN_CUS_READ: {
        OwnModel read = readModel(Incoming(command, ".hrc").file());
        if (!read)
            return fail("Cannot read effect object file.");
        command->model = joinScene(std::move(read));
        return 1;
    }
    case VN_CUS_REPLACE:
    case VN_CUS_REPLACE_KEEP_NORMALS:
    case VN_CUS_REPLACE_ORIGINAL:
        return replacePoints(run, command);
    case VN_CUS_REPLACE_SRT:
    case VN_CUS_REPLACE_SRT_GLOBAL:
    case VN_CUS_REPLACE_MATRIX:
    case VN_CUS_REPLACE_MATRIX_GLOBAL:
        return replacePlacement(run, command);
    case VN_CUS_REPLACE_TAGS:
        return replaceTags(run, command);
    case VN_CUS_REPLACE_GEOMETRY:
    case VN_CUS_REPLACE_GEOMETRY_NORMALS:
    case VN_CUS_REPLACE_ALL:
    case VN_CUS_REPLACE_ALL_NORMALS:
    case VN_CUS_REPLACE_ALL_SRT:
    case VN_CUS_REPLACE_USER_DATA:
    case VN_CUS_REPLACE_MATERIAL:
        return replaceParts(run, command);
    case VN_CUS_KEY_SHAPE:
    case VN_CUS_KEY_ALL_SHAPES:
        return keyShapes(run, command);
    case VN_CUS_KEY_SCALING:
    case VN_CUS_KEY_ROTATION:
    case VN_CUS_KEY_TRANSLATION:
    case VN_CUS_KEY_ALL_SCALING:
    case VN_CUS_KEY_ALL_ROTATION:
    case VN_CUS_KEY_ALL_TRANSLATION:
        return keyPlacements(run, command);
    case VN_CUS_CHANNELS: {
        const Incoming in(command, ".drv");
        if (!in.file())
            return fail("Cannot read channel setup file.");
        VN_chnDrvCusRead(run.effect, in.file(), run.driver);
        return 1;
    }
    default:
        return 1;
    }
}

int vn_cusExchange(const vn_CusRun &run, custom_command_list_struct *command)
{
    switch (command->type) {
    case VN_CUS_ICON:
        return vn_cusReadIcon(run, command);
    case VN_CUS_PROCESS:
        return startProgram(run, command);
    case VN_CUS_SHELL:
        return runShell(run, command);
    case VN_CUS_FRAME:
    case VN_CUS_TIME:
    case VN_CUS_DATA: {
        Outgoing out;
        if (command->type == VN_CUS_FRAME)
            fprintf(out.file(), "%d\n", VN_secToFrame(run.time));
        else if (command->type == VN_CUS_TIME)
            printTime(out.file(), run.time);
        else
            VN_cusDialogWriteData(&run.effect->dialog, run.time, out.file());
        return out.deliver(command);
    }
    case VN_CUS_WRITE:
    case VN_CUS_WRITE_ORIGINAL:
    case VN_CUS_WRITE_ALL_SRT:
    case VN_CUS_WRITE_USER_DATA:
        return writeModelCommand(command);
    case VN_CUS_WRITE_SRT:
    case VN_CUS_WRITE_SRT_GLOBAL:
    case VN_CUS_WRITE_MATRIX:
    case VN_CUS_WRITE_MATRIX_GLOBAL:
        return writePlacement(command);
    case VN_CUS_WRITE_TAGS:
        return writeTags(command);
    case VN_CUS_CAMERA:
        return writeCamera(command);
    case VN_CUS_RESOLUTION: {
        Outgoing out;
        fprintf(out.file(), "%d %d\n", int(VN_ren.xres), int(VN_ren.yres));
        return out.deliver(command);
    }
    case VN_CUS_WRITE_SCENE:
    case VN_CUS_WRITE_ANIMATED_SCENE:
    case VN_CUS_READ_SCENE:
    case VN_CUS_READ_ANIMATED_SCENE:
        return exchangeScene(command);
    case VN_CUS_IMAGE:
    case VN_CUS_IMAGE_Z:
    case VN_CUS_IMAGE_RGBZ:
    case VN_CUS_COMPOSITE:
    case VN_CUS_COMPOSITE_UNDER:
    case VN_CUS_COMPOSITE_Z:
        return vn_cusExchangePicture(command);
    default:
        return run.effect->kind == VN_CUS_COMPOSITING ? 1 : changeScene(run, command);
    }
}
