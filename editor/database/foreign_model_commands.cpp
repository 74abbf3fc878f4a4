/*
 * Runs the import and export commands for models of other programs, each as one sequence: ask for
 * files or options, then read or write. The imports hand each model they read to addToScene. The
 * exports start from selectedModels, highlight the model whose file name is being asked, and
 * finish with endHighlights. The Wavefront export keeps one writer across successive models with
 * the same root, while the Vertigo export writes a file for each model.
 */
#include <stdlib.h>
#include <unistd.h>

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "core/construction/model_mesh.h"
#include "core/database/foreign_model.h"
#include "core/database/foreign_model/model_file.h"
#include "core/database/foreign_model/wavefront_writer.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/process.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "dialogs/export_wavefront.h"
#include "dialogs/import_wavefront.h"
#include "editor/database/foreign_model_commands.h"
#include "editor/render/rgb_window.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/file_lists.h"
#include "editor/ui/file_view.h"
#include "editor/ui/module.h"
#include "editor/view/draw_list.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Commands that import and export models of other programs

// Returns the texts of the list, and disposes of it.
static std::vector<std::string> takePaths(VN_Textlist *list)
{
    std::vector<std::string> paths;
    // A null list gives an empty vector, so callers can loop over the result or test it with
    // empty(). The texts are copied because the list is disposed of below.
    for (int i = 0; list && i < list->count; ++i)
        paths.emplace_back(list->entries[i].text);
    VN_textListDispose(&list);

    return paths;
}

// --- import

// Adds the model to the scene as the only selected one.
static void addToScene(__VN_Model *root)
{
    // When several files are imported, each model clears the selection of the one before, so the
    // last model stays selected.
    vn_unselectAll();
    // The scene owns the model once it has taken it. If it refuses, the model still belongs to
    // this function and has to be disposed of here.
    if (!vn_sceneTakeModel(root, /*select=*/true))
        vn_foreignModelDispose(&root);
}

void vn_dialogModelReadWavefront()
{
    using enum dialogs::import_wavefront::Item;

    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
        if (item == ORDER_MESHES) {
            vn_flipItem(dialog, ORDER_MESHES);
        } else if (item == BROWSE) {
            // The chosen name is allocated with malloc and must be freed here. If nothing is
            // chosen, the typed name stays as it is.
            if (char *chosen = VN_getFilename(".obj", "default")) {
                VN_setTexed(dialog, NAME, chosen);
                free(chosen);
            }
        }
    // Both values are read before the dialog is closed, even after CANCEL, because its items can't
    // be used afterwards.
    const int orderMeshes = vn_itemIsOn(dialog, ORDER_MESHES);
    const std::string path = vn_typedText(dialog, NAME);
    VN_dialogClose(dialog);
    if (item == CANCEL || path.empty())
        return;

    const vn_LongWork work("Reading the model");
    if (__VN_Model *root = vn_objectReadWavefront(path.c_str(), orderMeshes)) {
        addToScene(root);
        VN_displayStatus("Done.");
    }
}

void vn_dialogModelReadVertigo()
{
    for (const std::string &path : takePaths(VN_dialogFileNameGet(".pol", "", /*multiple=*/1))) {
        const vn_LongWork work("Reading the model");
        if (__VN_Model *model = vn_foreignModelRead(path.c_str(), VN_MODEL_FILE_VERTIGO)) {
            addToScene(model);
        }
    }
    VN_mdlStatusMessages();
}

void vn_dialogModelReadMovie()
{
    for (const std::string &path : takePaths(VN_dialogFileNameGet(".mov", "", /*multiple=*/1))) {
        const vn_LongWork work("Reading the model");
        if (__VN_Model *root = vn_movieToVantor(path.c_str(), /*verbose=*/1))
            addToScene(root);
    }
}

// --- export

// Returns the selected models in the order of the scene. Tells the user once for each kind of other selected nodes.
static std::vector<__VN_GrafNode *> selectedModels()
{
    // Models without a surface or curve are left out without a message. With three selected nodes
    // of one other type and one of another, the user gets two warnings and waits two seconds.
    std::vector<__VN_GrafNode *> models;
    std::set<VN_GrafType> told;
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        if (node->selected == VN_SELECTED_NOT)
            continue;
        if (const __VN_Model *model = vn_modelOf(node)) {
            if (vn_hasSurfaceOrCurve(model))
                models.push_back(node);
            continue;
        }
        // The insertion fails if this type has been reported already.
        if (!told.insert(node->type).second)
            continue;
        vn_printMessage(VN_SEVERITY_WARNING, "Cannot convert %s", vn_namesOfNode(node->type).several);
        VN_pause(/*seconds=*/1);
    }

    return models;
}

static void highlight(__VN_GrafNode *node)
{
    enum : int { SELECTED = 1, BRIGHTEST = 3 };

    VN_myclearSelect();
    // The first call draws the whole scene with its selection, the second draws the given node
    // over it in the brightest style. In the other order, the node's highlight would be covered.
    VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/0, SELECTED, /*node=*/nullptr);
    VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/0, BRIGHTEST, node);
    if (!VN_standaloneRenderer) {
        const InMainWindow current;
        gl::swapbuffers();
    }
}

static void endHighlights()
{
    if (VN_standaloneRenderer)
        return;
    vn_letUserLook(/*seconds=*/2);
    VN_resetBackbuffer();
    {
        const InMainWindow current;
        gl::swapbuffers();
    }
    // After the swap, the buffer that was visible before is at the back, so it needs a reset of
    // its own.
    VN_resetBackbuffer();
}

// Returns false if the user cancels.
static bool askForOptions(WavefrontOptions *options)
{
    using enum dialogs::export_wavefront::Item;

    // If the dialog can't be opened, the export goes on with the options as the caller initialised
    // them.
    bool isAccepted = true;
    if (__VN_Dialog *dialog = VN_dialogOpen(DIALOG)) {
        VN_dialogDraw(dialog);
        // Only OK ends this loop. Whether the user escaped is therefore known only afterwards,
        // from vn_dialogEscaped.
        for (int item; (item = VN_dialogGetEvent(dialog)) != OK;)
            if (item == PATCHES_AS_MESHES || item == CURVES_AS_THEY_ARE)
                vn_flipItem(dialog, item);
        *options = {vn_itemIsOn(dialog, PATCHES_AS_MESHES) != 0,
                    vn_itemIsOn(dialog, CURVES_AS_THEY_ARE) != 0};
        isAccepted = !vn_dialogEscaped;
        VN_dialogClose(dialog);
    }

    return isAccepted;
}

// Materials are written beside the model. A user who replaces a model has agreed to replace its materials, too. Beside
// a new model, existing materials may belong to other models.
static bool mayWriteMaterials(const std::string &path)
{
    const std::string model = vn_withModelSuffix(path, VN_MODEL_FILE_WAVEFRONT);
    // If car.obj exists, access returns 0 and no question follows. Otherwise the user is asked
    // about car.mtl.
    return access(model.c_str(), F_OK) == 0 ||
           vn_mayReplace({vn_withoutModelSuffix(path, VN_MODEL_FILE_WAVEFRONT) + ".mtl"});
}

void vn_dialogModelWriteWavefront()
{
    WavefrontOptions options;
    if (!askForOptions(&options))
        return;
    std::unique_ptr<WavefrontWriter> writer;
    const __VN_Model *root = nullptr; // root of the hierarchy that the writer writes
    int written = 0;
    bool isWhole = true;
    // Closes the current writer, if there is one. A failed close clears isWhole for good, so later
    // successes can't hide the failure.
    const auto close = [&] {
        isWhole &= !writer || writer->close();
        writer.reset();
    };
    for (__VN_GrafNode *node : selectedModels()) {
        __VN_Model *model = vn_modelOf(node);
        // Only the latest root is compared. With models A1 and A2 under root A, followed by B1
        // under root B, the user is asked for a file at A1 and B1, and A2 goes into the file of
        // A1.
        if (!writer || root != VN_modelRoot(model)) {
            close();
            highlight(node);
            vn_printMessage(VN_SEVERITY_MESSAGE, "Current object: %s", model->name);
            const std::vector<std::string> paths = takePaths(
                VN_dialogGetMultiIconFileNamePath(".obj", model->name, "Filename :", VN_cwd, /*multiple=*/0,
                                                  /*unused=*/0, /*checkWrite=*/1, "Browser"));
            // Cancelling ends the whole export, but files already written stay. The former writer
            // is closed by now, so nothing is left half written by it.
            if (paths.empty() || !mayWriteMaterials(paths[0]))
                break;
            root = VN_modelRoot(model);
            writer = std::make_unique<WavefrontWriter>(root->name, root);
            if (!writer->open(paths[0])) {
                writer.reset(); // the next model may be written to another place
                isWhole = false;
                continue;
            }
        }
        const vn_LongWork work("Writing the models");
        written += writer->add(model, options);
    }
    // The last writer is closed before isWhole is tested, because closing can fail too.
    close();

    if (isWhole) // otherwise the status line shows the reason
        VN_displayStatus(written ? "Done." : "No object converted.");
    endHighlights();
}

void vn_dialogModelWriteVertigo()
{
    const std::vector<__VN_GrafNode *> nodes = selectedModels();
    // Nothing is highlighted yet, so endHighlights isn't needed on this way out.
    if (nodes.empty())
        return VN_displayStatusError("No object to convert!");

    bool isWhole = true;
    int written = 0, skipped = 0;
    for (__VN_GrafNode *node : nodes) {
        __VN_Model *model = vn_modelOf(node);
        // The mesh is released at the end of each pass, also when the loop is left early.
        const vn_MeshPtr mesh(vn_modelShownMesh(model));
        if (!mesh) {
            vn_printMessage(VN_SEVERITY_WARNING, "Skipping object: %s", model->name);
            // Only the first skipped model causes a pause, so a long selection without meshes
            // doesn't hold up the user.
            if (skipped++ == 0)
                VN_pause(/*seconds=*/1);
            continue;
        }
        highlight(node);
        vn_printMessage(VN_SEVERITY_MESSAGE, "Current object: %s", model->name);
        const std::vector<std::string> paths = takePaths(VN_dialogGetMultiIconFileNamePath(
            ".pol", model->name, "Filename :", vn_currentDirectory().c_str(), /*multiple=*/0, /*unused=*/0,
            /*checkWrite=*/1, "Browser"));
        if (paths.empty())
            break; // cancelled
        for (const std::string &path : paths) {
            const vn_LongWork work("Writing the models");
            const bool isWritten = vn_writeVertigoModel(model, mesh.get(), path.c_str()) != 0;
            // One failure keeps isWhole false, while written counts the successes as 0 or 1 each.
            isWhole &= isWritten;
            written += isWritten;
        }
    }

    if (isWhole) // otherwise the status line shows the reason
        VN_displayStatus(written ? "Done." : "No object converted.");
    endHighlights();
}
