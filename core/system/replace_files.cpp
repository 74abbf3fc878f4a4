#include "core/system/replace_files.h"

#include <unistd.h>

#include <algorithm>

#include "core/system/question.h"

static vn_NewFiles::const_iterator firstOld(const vn_NewFiles &files)
{
    return std::ranges::find_if(files,
                                [](const std::string &path) { return access(path.c_str(), F_OK) == 0; });
}

bool vn_askToReplace(std::vector<vn_NewFiles> *all)
{
    const auto isOld = [](const vn_NewFiles &files) { return firstOld(files) != files.end(); };
    const auto nbOld = std::ranges::count_if(*all, isOld);
    for (vn_NewFiles &files : *all) {
        if (!isOld(files))
            continue;
        const char *what = files.size() > 1 ? "Files of this sequence exist:" : "The file named:",
                   *path = firstOld(files)->c_str(),
                   *question = files.size() > 1 ? "Overwrite them ?" : "already exists.  Overwrite ?";
        enum { CANCEL, YES, NO, ALL };
        const int answer = nbOld == 1
                               ? VN_dialogRequest2(what, path, question, "Cancel", "Ok")
                               : VN_dialogRequest34(what, path, question, "Cancel", "Yes", "No", "All");
        if (answer == ALL)
            return true;
        if (answer == NO)
            files.clear();
        else if (answer != YES)
            return false; // also when it can't be asked
    }
    return true;
}

bool vn_mayReplace(const vn_NewFiles &files)
{
    std::vector<vn_NewFiles> all = {files};
    return vn_askToReplace(&all);
}
