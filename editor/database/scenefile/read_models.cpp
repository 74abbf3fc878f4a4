// Reads models from files that the user picks, and adds them to the scene.
//
// This is for custom effects. The program itself gets models from databases by VN_dialogGetFromDatabase().

#include <memory>
#include <string>

#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elementfile.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/model_internals.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "editor/database/scenefile.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/file_view.h"

// Adds the model to the scene as a selected object. Its materials, textures and the like become elements.
static void addToScene(__VN_Model *model)
{
    vn_unselectAll();
    const TemporaryValue addsElements(VN_addInDictionary, 1);
    {
        const TemporaryValue keepNames(VN_uniqueNameFlag, 0); // they are made unique together
        VN_graflistAddData(vn_currentGrafList(), model, VN_GRAF_MODEL, VN_ADD_SELECTED);
        if (__VN_Elem *elem = vn_elementOf(model))
            elem->isNew = VN_ELEM_LOADING;
        VN_dbCheckDuplicateNames(vn_currentDict());
    }
    VN_dbConvertModelInternals2DB(model, /*force=*/0);
    if (__VN_Elem *elem = vn_elementOf(model))
        elem->isNew = VN_ELEM_SETTLED;
}

int VN_modelRead()
{
    const std::string folder = VN_objectPath ? VN_objectPath : vn_currentDirectory();
    VN_Textlist *files =
        VN_dialogGetMultiIconFileNamePath(".hrc", "objects", "Filename :", folder.c_str(), /*multiple=*/1,
                                          /*unused=*/0, /*checkWrite=*/0, "Read Models");
    const vn_LongWork work("Reading the models");
    for (int i = 0; files && i < files->count && !vn_isWorkStopped(); ++i) {
        const char *name = files->entries[i].text;
        const TemporaryValue noElements(VN_addInDictionary, 0);
        if (__VN_Model *model = VN_omodelBinaryRead(name, /*model=*/nullptr, VN_READ_MODEL)) {
            VN_strSet(&model->name, VN_latinFromUtf8(VN_shortName(name)).c_str());
            addToScene(model);
        } else {
            vn_printMessage(VN_SEVERITY_WARNING, "Cannot read: %s.hrc...", name);
            VN_statusDisplayMessage("Access denied or invalid header.", VN_SEVERITY_WARNING);
        }
    }
    VN_textListDispose(&files);
    return 1;
}
