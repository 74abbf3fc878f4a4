// Keys from the program. Each frame number is followed by the keys of that frame. A negative number ends the list.

#include <math.h>

#include <string>
#include <utility>

#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/database/playctrl.h"
#include "core/deform/shape.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/system/temporary_value.h"

// Saves keys for shapes or placements that a program sends, at the frames its data names. Both
// commands open the incoming stream and hand forEachKeyedFrame the work for one frame. It reads a
// frame number, makes that the current frame, and lets the work read the rest from the same
// stream. The work must therefore take exactly its own frame's data, or the next frame number is
// misread.
template <class Work>
static int forEachKeyedFrame(FILE *file, Work work)
{
    int frame, result = 1;
    // fgetc takes the single character after the number, so that a model's binary data starts at
    // its first byte. The end of the data stops the loop like a negative number does, and an empty
    // stream gives 1.
    while (result > 0 && fscanf(file, "%d", &frame) == 1 && fgetc(file) != EOF && frame >= 0) {
        // The functions that save keys aren't passed a frame, so it must be set before work()
        // runs.
        const TemporaryValue now(VN_frameCurrent, frame);
        result = work();
    }
    return result;
}

int vn_cusKeyShapes(const vn_CusRun &run, const custom_command_list_struct *command)
{
    vn_cusPrepareDeformation(run, command);
    const Incoming in(command, ".hrc");
    if (!in.file())
        return vn_cusFail("Cannot read custom model file.");
    *run.changed = 1;
    return forEachKeyedFrame(in.file(), [&] {
        vn_CusOwnModel read = vn_cusReadModel(in.file());
        if (!read)
            return vn_cusFail("Cannot read custom model file.");
        // Without a model to key, each frame's model becomes a new object in the scene, and no key
        // is saved.
        __VN_Model *model = vn_cusSourceOf(command);
        if (!model) {
            vn_cusJoinScene(std::move(read));
            return 1;
        }
        if (!vn_cusTakePoints(run, command, read.get(), model))
            return vn_cusFail("Cannot transfer CV's");
        // The keys are made from the geometry, so the points must have been moved before this.
        // Models without shapes, such as nulls in a hierarchy, are passed over.
        vn_cusEachPair(read.get(), model, [](const __VN_Model *, __VN_Model *taken) {
            if (taken->nbdef > 0)
                VN_shapeAddKey(taken, VN_REPLACE_KEY, VN_KEY_FROM_GEOMETRY);
            return true;
        });
        return 1;
    });
}

static __VN_Model *modelNamed(const std::string &name)
{
    return static_cast<__VN_Model *>(VN_itemGetByName(vn_currentGrafList(), name.c_str(), VN_GRAF_SUBMODEL));
}

int vn_cusKeyPlacements(const vn_CusRun &run, const custom_command_list_struct *command)
{
    const Incoming in(command);
    if (!in.file())
        return vn_cusFail("Cannot read custom srt file.");
    const int type = command->type;
    const bool isHierarchy = type >= VN_CUS_KEY_ALL_SCALING && type <= VN_CUS_KEY_ALL_TRANSLATION;
    // Maps the commands for hierarchies to those for one model, so both groups must have the same
    // order: the one after VN_CUS_KEY_ALL_SCALING becomes the one after VN_CUS_KEY_SCALING.
    const int kind = isHierarchy ? type - VN_CUS_KEY_ALL_SCALING + VN_CUS_KEY_SCALING : type;
    const int first = kind == VN_CUS_KEY_SCALING    ? VN_FCV_MODEL_SCALING_X
                      : kind == VN_CUS_KEY_ROTATION ? VN_FCV_MODEL_ROTATION_X
                                                    : VN_FCV_MODEL_TRANSLATION_X;
    // Rotations arrive in radians and are saved in degrees: 1.5708 becomes about 90.
    const float unit = kind == VN_CUS_KEY_ROTATION ? float(180 / M_PI) : 1;
    *run.changed = 1;
    return forEachKeyedFrame(in.file(), [&] {
        bool isFirst = true;
        int number;
        // Each key begins with a number. -1 instead ends the frame.
        while (fscanf(in.file(), "%d", &number) == 1 && fgetc(in.file()) != EOF && number != -1) {
            char name[256];
            float value[3];
            if (fscanf(in.file(), "%255s", name) != 1 || !vn_cusReadNumbers(in.file(), value, 3))
                return vn_cusFail("Cannot read custom srt file.");
            __VN_Model *model = modelNamed(name);
            // Without a hierarchy only the first key of a frame counts. The others, and those with
            // unknown names, are still read, to reach the -1.
            for (int i = 0; i < 3 && model && (isHierarchy || isFirst); ++i)
                VN_savekeyModel(model, first + i, value[i] * unit, /*link=*/0);
            isFirst = false;
        }
        return 1;
    });
}
