// Placements and cameras as lines of numbers.

#include <math.h>

#include <algorithm>
#include <span>

#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/plain_numbers.h"
#include "core/system/scaling_method.h"

// Exchanges placements as plain text, and writes the camera. A placement is either three lines of
// scaling, rotation and translation, or the four rows of a matrix, in the father's space or in the
// world. World values are sent from the model's global fields. When they come back, underFather
// turns them into the model's own values, because only those can be set. Rotations keep the unit
// of the model's fields in both directions.
static void writeNumbers(FILE *file, std::span<const float> line)
{
    const PlainNumbers plain;
    // Nine significant digits bring back every float exactly. The last number is found by its
    // address, since an equal value can also stand earlier in the line, so the loop must go by
    // reference.
    for (const float &number : line)
        fprintf(file, "%.9g%c", double(number), &number == &line.back() ? '\n' : ' ');
}

namespace
{
struct Placement {
    VN_Vector scaling, rotation, translation;
};
} // namespace

static bool isGlobal(int command)
{
    return command == VN_CUS_WRITE_SRT_GLOBAL || command == VN_CUS_REPLACE_SRT_GLOBAL ||
           command == VN_CUS_WRITE_MATRIX_GLOBAL || command == VN_CUS_REPLACE_MATRIX_GLOBAL;
}

static bool isMatrix(int command)
{
    // Relies on the matrix commands standing together in the enum, from VN_CUS_WRITE_MATRIX to
    // VN_CUS_REPLACE_MATRIX_GLOBAL.
    return command >= VN_CUS_WRITE_MATRIX && command <= VN_CUS_REPLACE_MATRIX_GLOBAL;
}

int vn_cusWritePlacement(const custom_command_list_struct *command)
{
    __VN_Model *model = vn_cusSourceOf(command);
    if (!model)
        return vn_cusFail("Invalid model reference!");

    Placement placement = {model->scal, model->vrot, model->trans};
    // Without a father, the model's own values already are those in the world.
    const bool global = isGlobal(command->type) && model->father;
    if (global) {
        placement = {model->gscl, {}, model->gtrs};
        VN_matrixExtractXyzRotation(model->grot, &placement.rotation);
    }
    Outgoing out;
    if (!isMatrix(command->type)) {
        // Takes x, y and z as an array of three, so they must follow each other in VN_Vector.
        for (const VN_Vector &v : {placement.scaling, placement.rotation, placement.translation})
            writeNumbers(out.file(), {&v.x, 3});
        return out.deliver(command);
    }
    float matrix[4][4];
    VN_matrixScalRotTrans(&placement.scaling, &placement.rotation, &placement.translation, matrix);
    // The global matrix is sent as it is, because it can contain shear, which scaling, rotation
    // and translation can't express.
    if (global)
        std::copy(&model->gmat[0][0], &model->gmat[0][0] + 16, &matrix[0][0]);
    for (const auto &row : matrix)
        writeNumbers(out.file(), row);
    return out.deliver(command);
}

// The numbers may be spread over several lines, since %f skips white space: a matrix is read as 16
// numbers from four lines. After a failure the array is partly filled and must not be used.
bool vn_cusReadNumbers(FILE *file, float *numbers, int count)
{
    const PlainNumbers plain;
    // fscanf also accepts "nan" and "inf", which would spoil the placement.
    for (int i = 0; i < count; ++i)
        if (fscanf(file, "%f", &numbers[i]) != 1 || !isfinite(numbers[i]))
            return false;
    fgetc(file); // end of the line
    return true;
}

// Returns what the model's own values must be for it to have these in the world. Models don't shear, except under
// classical scaling, where each matrix is multiplied by that of the father.
static Placement underFather(const __VN_Model *model, const Placement &world, const float inverse[4][4])
{
    // The caller must have checked that there is a father, and must pass the inverse of its global
    // matrix.
    const __VN_Model &father = *model->father;
    Placement own = {{}, model->vrot, {}};
    float matrix[4][4], inverseRotation[4][4], local[4][4];
    // The world matrix is the model's own times that of the father, so multiplying by the inverse
    // from the right leaves the model's own.
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL) {
        VN_matrixScalRotTrans(&world.scaling, &world.rotation, &world.translation, matrix);
        VN_matrixMultiply(matrix, inverse, local);
        VN_matrixExtractTransformations(local, &own.scaling, &own.rotation, &own.translation);
        return own;
    }
    // Here scaling, rotation and translation are solved separately. A size of 6 in the world under
    // a father of size 2 becomes 3.
    own.scaling = vn_scaleOver(world.scaling, father.gscl, 1e-4f);
    VN_matrixXyzRotation(&world.rotation, matrix);
    // The transpose of a rotation matrix is its inverse.
    VN_matrixTranspose(father.grot, inverseRotation);
    VN_matrixMultiplySub3(matrix, inverseRotation, local);
    VN_matrixExtractXyzRotation(local, &own.rotation);
    // Uses the whole inverse, because the father's scaling and rotation move the model, too. Under
    // an unrotated father at 10 with size 2, the position 16 becomes 3.
    VN_vectorMultiplyMatrix(&world.translation, inverse, &own.translation, 1);
    return own;
}

int vn_cusReplacePlacement(const vn_CusRun &run, const custom_command_list_struct *command)
{
    const Incoming in(command);
    __VN_Model *model = vn_cusSourceOf(command);
    float numbers[16];
    const bool matrix = isMatrix(command->type);
    // The numbers are read before the model is checked, so that they don't stay in the stream if
    // there is no model.
    if (!in.file() || !vn_cusReadNumbers(in.file(), numbers, matrix ? 16 : 9))
        return vn_cusFail("Cannot read custom srt file.");
    if (!model)
        return vn_cusFail("Invalid model reference!");

    // For a matrix these are just its first nine numbers, and all three vectors are set anew
    // below.
    Placement placement = {{numbers[0], numbers[1], numbers[2]},
                           {numbers[3], numbers[4], numbers[5]},
                           {numbers[6], numbers[7], numbers[8]}};
    if (matrix) {
        float given[4][4];
        std::copy(numbers, numbers + 16, &given[0][0]);
        placement.rotation = model->vrot;
        VN_matrixExtractTransformations(given, &placement.scaling, &placement.rotation,
                                        &placement.translation);
    }
    if (isGlobal(command->type) && model->father) {
        float inverse[4][4];
        // A father scaled to 0 along an axis has no inverse. The model is still unchanged at this
        // point.
        if (!VN_matrixInverse(model->father->gmat, inverse))
            return vn_cusFail("The model's father has no size.");
        placement = underFather(model, placement, inverse);
    }
    VN_modelSetState(model, &placement.scaling, &placement.rotation, &placement.translation);
    *run.changed = 1;
    return 1;
}

static void printCamera(FILE *file, const VN_Camera &camera)
{
    // The camera goes out as a named block instead of bare lines, with six decimals. The roll is
    // the z rotation.
    const PlainNumbers plain;
    fprintf(file, "_CAMERA\n position %f %f %f\n interest %f %f %f\n", camera.position.x, camera.position.y,
            camera.position.z, camera.interest.x, camera.interest.y, camera.interest.z);
    fprintf(file, " roll %f\n near %f\n far %f\n fov %f\n aspect %f\n_END\n", camera.rotation.z,
            camera.nearPlane, camera.farPlane, camera.fov, camera.aspect);
}

int vn_cusWriteCamera(const custom_command_list_struct *command)
{
    const VN_Camera *camera = VN_procData->camera;
    if (!camera)
        return vn_cusFail("Cannot write camera data file.");
    Outgoing out;
    printCamera(out.file(), *camera);
    return out.deliver(command);
}
