// The Tools module: pictures, files of other programs, and output on paper and film.

#include <unistd.h>

#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/database/foreign_model_commands.h"
#include "editor/devices/video_device.h"
#include "editor/effects/custom_effect.h"
#include "editor/palette/reduction_dialog.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/render/hidden_lines.h"
#include "editor/render/linefile.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/postscript.h"
#include "editor/view/refresh.h"

// Current mode of this module. It starts at 0, and vn_toolsModule holds its address, so shared
// client code and VN_toolsGetMode work on the same variable.
static int32_t toolsMode;

// The lines were drawn over the views, which are therefore drawn again.
static void refresh()
{
    vn_refreshContents();
}

// Starts the terminal in the background.
static void openShell(VN_Event **)
{
    // Each row holds a test and a start command. The test exits with 0 if the shell finds the
    // program, and its output is discarded. The start command ends in an ampersand, so the shell
    // doesn't wait for the terminal.
    static constexpr const char *terminals[][2] = {
        {"command -v xterm >/dev/null", "xterm -geometry 80x45+250+300 &"},
        {"command -v x-terminal-emulator >/dev/null", "x-terminal-emulator &"}};
    // Rows are tried in order and the first test that returns 0 wins, so with both terminals
    // installed xterm starts. The error below is reached only if both tests fail.
    for (const auto &[testCommand, startCommand] : terminals)
        if (VN_system(testCommand) == 0) {
            VN_statusDisplayMessage("Use <logout> to quit shell", VN_SEVERITY_MESSAGE);
            VN_system(startCommand);
            return;
        }
    VN_statusDisplayMessage("No terminal was found", VN_SEVERITY_ERROR);
}

// Scanners are connected to a GPIB board. Their program uses the whole screen until it ends.
static void scan(VN_Event **)
{
    static constexpr char program[] = "/usr/vantor/bin/scan";
    // F_OK asks only whether the device file exists, not whether it can be opened. The board is
    // tested first, so if both board and program are absent, the user reads about the board.
    if (access("/dev/gpib0", F_OK) != 0)
        return VN_statusDisplayMessage("No GPIB board found !", VN_SEVERITY_ERROR);
    if (access(program, X_OK) != 0)
        return VN_statusDisplayMessage("Scan program not found.", VN_SEVERITY_ERROR);

    // The list begins with the program's own path, as argv does, and the null pointer marks its
    // end. Further options must go before the null.
    const char *const arguments[] = {program, "-T", "-p", VN_resdir, nullptr};
    VN_runProgram(arguments);
    // The redraw doesn't depend on how the program ended. The argument 1 asks for the colour map
    // as well, unlike the 0 that VN_clientActivate passes.
    VN_redrawEverything(/*restoreColourMap=*/1);
}

// Each row pairs a command's text with its handler. Handlers share one signature, which is why
// openShell and scan take an event they ignore. vn_call builds a handler from a function and fixed
// arguments, so one function can serve two rows: the rgb and rgba imports differ only in 0 and 1,
// and the two edge drawings in their last argument. Only those two drawings name a third entry,
// refresh.
static constexpr VN_ModuleCommand commands[] = {
    {"draw all edges", vn_call<VN_hiddenRefresh, nullptr, 1, 1, 1>, refresh},
    {"draw outlines", vn_call<VN_hiddenRefresh, nullptr, 1, 1, 0>, refresh},
    {"show line file", vn_call<vn_dialogLinShow, 0>},
    {"show line sequence", vn_call<vn_dialogLinShow, 1>},
    {"line file info", vn_call<vn_dialogLinInfo>},
    {"record on recorder 1", vn_call<vn_dialogRecordAbekas>},
    {"grab from recorder 1", vn_call<vn_dialogGrabAbekas>},
    {"record on recorder 2", vn_call<vn_dialogRecordAccom>},
    {"grab from recorder 2", vn_call<vn_dialogGrabAccom>},
    {"write PostScript", vn_call<VN_postscriptDump>},
    {"PostScript options", vn_call<VN_setPostscript>},
    {"write outlines", vn_call<VN_packageDump>},
    {"switch PostScript preview on", vn_call<VN_postscriptPreview, 1>},
    {"switch PostScript preview off", vn_call<VN_postscriptPreview, 0>},
    {"record on film", vn_call<vn_dialogSolitaire>},
    {"scan", scan},

    {"import als picture", vn_call<vn_dialogPictureImportAlias>},
    {"import art picture", vn_call<vn_dialogPictureImportArtisan>},
    {"import sim picture", vn_call<vn_dialogPictureImportAurora>},
    {"import ima picture", vn_call<vn_dialogPictureImportEverest>},
    {"import raw picture", vn_call<vn_dialogPictureImportRaw>},
    {"import rgb picture", vn_call<vn_dialogPictureImportRgb, 0>},
    {"import rgba picture", vn_call<vn_dialogPictureImportRgb, 1>},
    {"import sgi picture", vn_call<vn_dialogPictureImportSgi>},
    {"import tga picture", vn_call<vn_dialogPictureImportTarga>},
    {"import tiff picture", vn_call<vn_dialogPictureImportTiff>},
    {"import vertigo picture", vn_call<vn_dialogPictureImportVertigo>},
    {"import rla picture", vn_call<vn_dialogPictureImportWavefront>},
    {"import yuv picture", vn_call<vn_dialogPictureImportYuv>},
    {"export als picture", vn_call<vn_dialogPictureExportAlias>},
    {"export art picture", vn_call<vn_dialogPictureExportArtisan>},
    {"export sim picture", vn_call<vn_dialogPictureExportAurora>},
    {"export ima picture", vn_call<vn_dialogPictureExportEverest>},
    {"export raw picture", vn_call<vn_dialogPictureExportRaw>},
    {"export rgb picture", vn_call<vn_dialogPictureExportRgb, 0>},
    {"export rgba picture", vn_call<vn_dialogPictureExportRgb, 1>},
    {"export sgi picture", vn_call<vn_dialogPictureExportSgi>},
    {"export tga picture", vn_call<vn_dialogPictureExportTarga>},
    {"export tiff picture", vn_call<vn_dialogPictureExportTiff>},
    {"export vertigo picture", vn_call<vn_dialogPictureExportVertigo>},
    {"export rla picture", vn_call<vn_dialogPictureExportWavefront>},
    {"export yuv picture", vn_call<vn_dialogPictureExportYuv>},
    {"import mov model", vn_call<vn_dialogModelReadMovie>},
    {"import pol model", vn_call<vn_dialogModelReadVertigo>},
    {"import obj model", vn_call<vn_dialogModelReadWavefront>},
    {"export pol model", vn_call<vn_dialogModelWriteVertigo>},
    {"export obj model", vn_call<vn_dialogModelWriteWavefront>},

    {"browse pictures", vn_call<vn_dialogPictureBrowse>},
    {"picture effects", vn_call<vn_pictureEffectDialog>},
    {"play flipbook", vn_call<vn_dialogFlipbook>},
    {"compose pictures", vn_call<vn_dialogComposite>},
    {"print lines", vn_call<vn_dialogLaserWriter>},
    {"extract contours", vn_call<vn_dialogExtractContours>},
    {"reduce colours", vn_call<VN_colReductDialog>},
    {"open shell", openShell},
};

// This ties the table, the mode and the menu together for vn_clientRun. The description is
// constant, but the mode it points to can change.
const VN_ModuleClient vn_toolsModule = {VN_MODULE_TOOLS, commands, {}, &toolsMode, VN_cusToolsMenu};

// VN_moduleRun gets here through its table, by the kind of the slot and not by its index.
// VN_serverClean also does so for a started module that isn't active, after queueing an exit
// event.
int VN_toolsClient(VN_Event **event)
{
    return vn_clientRun(vn_toolsModule, event);
}

int VN_toolsGetMode()
{
    return toolsMode;
}

// The macro is given vn_toolsModule by name, so this line must stay below that definition.
FCURVE_MODE_SETTERS(tol, vn_toolsModule)
