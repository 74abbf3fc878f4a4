// The Tools module: pictures, files of other programs, output on paper and film.

#include <unistd.h>

#include "core/editor_calls.h"
#include "core/render/hiddenline.h"
#include "core/render/render_window.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/database/foreign_model.h"
#include "editor/devices/video_device.h"
#include "editor/effects/custom_effect.h"
#include "editor/palette/colour_reduction.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/render/linefile.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/postscript.h"
#include "editor/view/refresh.h"

static int32_t toolsMode;

static void refresh()
{
    VN_refreshAll(1);
}

// The window goes on by itself.
static void openShell(VN_Event **)
{
    static constexpr const char *terminals[][2] = {
        {"command -v xterm >/dev/null", "xterm -geometry 80x45+250+300 &"},
        {"command -v x-terminal-emulator >/dev/null", "x-terminal-emulator &"}};
    for (const auto &[isThere, start] : terminals)
        if (VN_system(isThere) == 0) {
            VN_statusDisplayMessage("Use <logout> to quit shell", VN_SEVERITY_MESSAGE);
            VN_system(start);
            return;
        }
    VN_statusDisplayMessage("No terminal was found", VN_SEVERITY_ERROR);
}

// Scanners hang on a GPIB board. The program takes over the screen until it ends.
static void scan(VN_Event **)
{
    static constexpr char program[] = "/usr/vantor/bin/scan";
    if (access("/dev/gpib0", F_OK) != 0)
        return VN_statusDisplayMessage("No GPIB board found !", VN_SEVERITY_ERROR);
    if (access(program, X_OK) != 0)
        return VN_statusDisplayMessage("Scan program not found.", VN_SEVERITY_ERROR);

    const char *const arguments[] = {program, "-T", "-p", VN_resdir, nullptr};
    VN_runProgram(arguments);
    VN_redrawEverything(1);
}

static constexpr VN_ModuleCommand commands[] = {
    vn_command<VN_hiddenRefresh, nullptr, 1, 1, 1>(940, 0, refresh),
    vn_command<VN_hiddenRefresh, nullptr, 1, 1, 0>(940, 1, refresh),
    vn_command<vn_dialogLinShow, 0>(825, 0),
    vn_command<vn_dialogLinShow, 1>(825, 1),
    vn_command<vn_dialogLinInfo>(825, 2),
    vn_command<vn_dialogRecordAbekas>(878, 0),
    vn_command<vn_dialogGrabAbekas>(878, 1),
    vn_command<vn_dialogRecordAccom>(879, 0),
    vn_command<vn_dialogGrabAccom>(879, 1),
    vn_command<VN_postscriptDump>(300, 0),
    vn_command<VN_setPostscript>(300, 1),
    vn_command<VN_packageDump>(300, 2),
    vn_command<VN_postscriptPreview, 1>(302, 0),
    vn_command<VN_postscriptPreview, 0>(302, 1),
    vn_command<vn_dialogSolitaire>(970, 0),
    {980, 0, scan},

    vn_command<vn_dialogPictureImportAlias>(952, 0),
    vn_command<vn_dialogPictureImportArtisan>(952, 1),
    vn_command<vn_dialogPictureImportAurora>(952, 2),
    vn_command<vn_dialogPictureImportEverest>(952, 3),
    vn_command<vn_dialogPictureImportRaw>(952, 4),
    vn_command<vn_dialogPictureImportRgb, 0>(952, 5),
    vn_command<vn_dialogPictureImportRgb, 1>(952, 6),
    vn_command<vn_dialogPictureImportSgi>(952, 7),
    vn_command<vn_dialogPictureImportTarga>(952, 8),
    vn_command<vn_dialogPictureImportTiff>(952, 9),
    vn_command<vn_dialogPictureImportVertigo>(952, 10),
    vn_command<vn_dialogPictureImportWavefront>(952, 11),
    vn_command<vn_dialogPictureImportYuv>(952, 12),
    vn_command<vn_dialogPictureExportAlias>(962, 0),
    vn_command<vn_dialogPictureExportArtisan>(962, 1),
    vn_command<vn_dialogPictureExportAurora>(962, 2),
    vn_command<vn_dialogPictureExportEverest>(962, 3),
    vn_command<vn_dialogPictureExportRaw>(962, 4),
    vn_command<vn_dialogPictureExportRgb, 0>(962, 5),
    vn_command<vn_dialogPictureExportRgb, 1>(962, 6),
    vn_command<vn_dialogPictureExportSgi>(962, 7),
    vn_command<vn_dialogPictureExportTarga>(962, 8),
    vn_command<vn_dialogPictureExportTiff>(962, 9),
    vn_command<vn_dialogPictureExportVertigo>(962, 10),
    vn_command<vn_dialogPictureExportWavefront>(962, 11),
    vn_command<vn_dialogPictureExportYuv>(962, 12),
    vn_command<vn_dialogModelReadMovie>(954, 0),
    vn_command<vn_dialogModelReadVertigo>(954, 1),
    vn_command<vn_dialogModelReadWavefront>(954, 2),
    vn_command<vn_dialogModelWriteVertigo>(964, 0),
    vn_command<vn_dialogModelWriteWavefront>(964, 1),

    vn_command<vn_dialogPictureBrowse>(820, VN_ENTRY_BUTTON),
    vn_command<vn_pictureEffectDialog>(888, VN_ENTRY_BUTTON),
    vn_command<vn_dialogFlipbook>(999, VN_ENTRY_BUTTON),
    vn_command<vn_dialogComposite>(830, VN_ENTRY_BUTTON),
    vn_command<vn_dialogLaserWriter>(380, VN_ENTRY_BUTTON),
    vn_command<vn_dialogExtractContours>(400, VN_ENTRY_BUTTON),
    vn_command<VN_colReductDialog>(410, VN_ENTRY_BUTTON),
    {390, VN_ENTRY_BUTTON, openShell},
};

static const VN_ModuleClient tools = {VN_MODULE_TOOLS, commands, {}, &toolsMode, VN_cusToolsMenu};

int VN_toolsClient(VN_Event **event)
{
    return vn_clientRun(tools, event);
}

int VN_toolsGetMode()
{
    return toolsMode;
}

FCURVE_MODE_SETTERS(tol, tools)
