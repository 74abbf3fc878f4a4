// The parameters of a run of the external ray tracer: its mode, the program, and the texts for the status line.

#include <iterator>
#include <sstream>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

#include "core/matter/udf.h"
#include "core/mrTrans/tracer_run.h"
#include "core/system/process.h"
#include "core/system/text.h"

void vn_mrChooseMode(VN_renderExecuteParms *parms, bool preview)
{
    const VN_RenControl &control = parms->control;
    // The first match wins: a preview ignores both settings, and with `dispfb` and `mroutfil` both
    // set the mode is VN_TRACER_IN_WINDOW, so the tracer runs.
    const int mode = preview                   ? VN_TRACER_PREVIEW
                     : control.dispfb          ? VN_TRACER_IN_WINDOW
                     : control.tracer.mroutfil ? VN_TRACER_SCENE_FILE
                                               : VN_TRACER_TO_FILES;

    parms->mode = mode;
    parms->runTracer = mode != VN_TRACER_SCENE_FILE;
    parms->tileWindow = mode == VN_TRACER_PREVIEW || mode == VN_TRACER_IN_WINDOW;
    parms->frameLabel = mode != VN_TRACER_PREVIEW;
    parms->waitAtEnd = mode == VN_TRACER_PREVIEW;
}

int VN_mrfileIsValidExec(const char *path)
{
    struct stat status;
    // Folders usually pass the X_OK test too, so the check for a regular file is needed.
    return path && stat(path, &status) == 0 && S_ISREG(status.st_mode) && access(path, X_OK) == 0;
}

int VN_mrfileGetExecFullpath(const char *name, char **fullPath)
{
    // Sets *fullPath only on success; the caller must then free it.
    const auto accept = [&](const std::string &path) {
        if (!VN_mrfileIsValidExec(path.c_str()))
            return false;
        *fullPath = stringCopy(path.c_str());
        return true;
    };
    if (!name || !*name)
        return 0;
    if (name[0] == '/')
        return accept(name);
    if (VN_cwd && accept(std::string(VN_cwd) + "/" + name))
        return 1;

    const char *path = getenv("PATH");
    std::string_view folders = path ? path : "/usr/bin:/usr/local/bin:/usr/local/mi/bin:";
    // With PATH "/usr/bin:/opt/bin" and the name "ray", this tries /usr/bin/ray, removes nine
    // characters and tries /opt/bin/ray. No colon is left then, so `end` is npos, substr takes the
    // whole rest, and the search ends.
    while (true) {
        const size_t end = folders.find(':');
        if (accept(std::string(folders.substr(0, end)) + "/" + name))
            return 1;
        if (end == folders.npos)
            return 0;
        folders.remove_prefix(end + 1);
    }
}

bool vn_mrTracerWords(const char *setting, std::vector<std::string> *words)
{
    std::istringstream stream(setting ? setting : "");
    // Splits at white space only. Quotes have no meaning here, so neither a path nor an option can
    // contain a space.
    words->assign(std::istream_iterator<std::string>(stream), {});
    char *path = nullptr;
    // The words are kept if the program isn't found: the caller tells an empty setting from a
    // wrong program by them.
    if (words->empty() || !VN_mrfileGetExecFullpath((*words)[0].c_str(), &path))
        return false;
    (*words)[0] = path;
    free(path);
    return true;
}

void vn_mrAddShaderWords(std::vector<std::string> *words)
{
    char **shaderWords = nullptr;
    int count = 0;
    // All three calls share one list and one count, so their order is the order of the words.
    for (const auto generate : {VN_udfGenerateCcomp, VN_udfGenerateCflags, VN_udfGenerateLDflags})
        generate(&shaderWords, &count);
    // The words are copied into strings, so the list can be destroyed afterwards.
    words->insert(words->end(), shaderWords, shaderWords + count);
    VN_strListDestroy(shaderWords, count);
}
