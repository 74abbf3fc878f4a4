// Exchanges data between the commands of a description and the effect's program. Numbers and lines are text; models
// have the format of scene files. A command names either a running program or a file.

#include "core/opensyst/custom_effect/exchange.h"

#include <utility>

#include "core/anim/fcurve.h"
#include "core/channel/channel.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/render/rencontrol.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/system/plain_numbers.h"

// Carries out one command of an effect's run by choosing on its type. vn_cusExchange is the entry:
// it hands most commands to the specialised functions and writes the short texts, such as the
// frame, the time or the resolution, itself. Types that it doesn't list go on to changeScene,
// unless the effect is a compositing one. The result of the chosen function is passed back
// unchanged, and 1 means that the run can go on.
static void printTime(FILE *file, float time)
{
    const PlainNumbers plain;
    fprintf(file, "%f\n", double(time));
}

// Runs the commands that effects on pictures don't use.
static int changeScene(const vn_CusRun &run, custom_command_list_struct *command)
{
    switch (command->type) {
    case VN_CUS_READ: {
        // The temporary Incoming lives until the end of this statement, so its file is there for
        // the whole read but not afterwards.
        vn_CusOwnModel read = vn_cusReadModel(Incoming(command, ".hrc").file());
        if (!read)
            return vn_cusFail("Cannot read effect object file.");
        // Ownership passes to the scene, and the command keeps a plain pointer for later use.
        // After a failed read, command->model still has its former value.
        command->model = vn_cusJoinScene(std::move(read));
        return 1;
    }
    case VN_CUS_REPLACE:
    case VN_CUS_REPLACE_KEEP_NORMALS:
    case VN_CUS_REPLACE_ORIGINAL:
        return vn_cusReplacePoints(run, command);
    case VN_CUS_REPLACE_SRT:
    case VN_CUS_REPLACE_SRT_GLOBAL:
    case VN_CUS_REPLACE_MATRIX:
    case VN_CUS_REPLACE_MATRIX_GLOBAL:
        return vn_cusReplacePlacement(run, command);
    case VN_CUS_REPLACE_TAGS:
        return vn_cusReplaceTags(run, command);
    case VN_CUS_REPLACE_GEOMETRY:
    case VN_CUS_REPLACE_GEOMETRY_NORMALS:
    case VN_CUS_REPLACE_ALL:
    case VN_CUS_REPLACE_ALL_NORMALS:
    case VN_CUS_REPLACE_ALL_SRT:
    case VN_CUS_REPLACE_USER_DATA:
    case VN_CUS_REPLACE_MATERIAL:
        return vn_cusReplaceParts(run, command);
    case VN_CUS_KEY_SHAPE:
    case VN_CUS_KEY_ALL_SHAPES:
        return vn_cusKeyShapes(run, command);
    case VN_CUS_KEY_SCALING:
    case VN_CUS_KEY_ROTATION:
    case VN_CUS_KEY_TRANSLATION:
    case VN_CUS_KEY_ALL_SCALING:
    case VN_CUS_KEY_ALL_ROTATION:
    case VN_CUS_KEY_ALL_TRANSLATION:
        return vn_cusKeyPlacements(run, command);
    case VN_CUS_CHANNELS: {
        // This one has a name because its file is used twice, for the test and for the reading,
        // and has to last for both.
        const Incoming in(command, ".drv");
        if (!in.file())
            return vn_cusFail("Cannot read channel setup file.");
        VN_chnDrvCusRead(run.effect, in.file(), run.driver);
        return 1;
    }
    // A type that neither switch lists counts as done, so it doesn't stop the run.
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
        return vn_cusStartProgram(run, command);
    case VN_CUS_SHELL:
        return vn_cusRunShell(run, command);
    case VN_CUS_FRAME:
    case VN_CUS_TIME:
    case VN_CUS_DATA: {
        // The three cases differ only in the text they write. It is complete before deliver passes
        // it on, and deliver's result becomes that of the command.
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
        return vn_cusWriteModel(command);
    case VN_CUS_WRITE_SRT:
    case VN_CUS_WRITE_SRT_GLOBAL:
    case VN_CUS_WRITE_MATRIX:
    case VN_CUS_WRITE_MATRIX_GLOBAL:
        return vn_cusWritePlacement(command);
    case VN_CUS_WRITE_TAGS:
        return vn_cusWriteTags(command);
    case VN_CUS_CAMERA:
        return vn_cusWriteCamera(command);
    case VN_CUS_RESOLUTION: {
        Outgoing out;
        // The casts make the arguments match %d. A picture of 720 by 576 gives the line "720 576",
        // width first.
        fprintf(out.file(), "%d %d\n", int(VN_ren.xres), int(VN_ren.yres));
        return out.deliver(command);
    }
    case VN_CUS_WRITE_SCENE:
    case VN_CUS_WRITE_ANIMATED_SCENE:
    case VN_CUS_READ_SCENE:
    case VN_CUS_READ_ANIMATED_SCENE:
        return vn_cusExchangeScene(command);
    case VN_CUS_IMAGE:
    case VN_CUS_IMAGE_Z:
    case VN_CUS_IMAGE_RGBZ:
    case VN_CUS_COMPOSITE:
    case VN_CUS_COMPOSITE_UNDER:
    case VN_CUS_COMPOSITE_Z:
        return vn_cusExchangePicture(command);
    default:
        // For a compositing effect, a scene command such as VN_CUS_READ is skipped and still
        // returns 1, so the scene and command->model stay as they are.
        return run.effect->kind == VN_CUS_COMPOSITING ? 1 : changeScene(run, command);
    }
}
