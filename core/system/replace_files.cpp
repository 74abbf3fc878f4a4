#include "core/system/replace_files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "core/system/question.h"

static vn_NewFiles::const_iterator firstExisting(const vn_NewFiles &files)
{
    return std::ranges::find_if(files,
                                [](const std::string &path) { return access(path.c_str(), F_OK) == 0; });
}

// Describes the existing files; "" if there are none. If other people replace them while the user thinks, this changes,
// and the question is asked again.
static std::string stateOf(const vn_NewFiles &files)
{
    std::string state;
    for (const std::string &path : files)
        if (struct stat status; stat(path.c_str(), &status) == 0)
            state += path + " " + std::to_string(status.st_ino) + " " + std::to_string(status.st_size) + " " +
                     std::to_string(status.st_mtim.tv_sec) + "." + std::to_string(status.st_mtim.tv_nsec) +
                     "\n";
    return state;
}

bool vn_askToReplace(std::vector<vn_NewFiles> *all)
{
    std::vector<std::string> oldStates;
    for (const vn_NewFiles &files : *all)
        oldStates.push_back(stateOf(files));
    const auto nbOld =
        std::ranges::count_if(oldStates, [](const std::string &state) { return !state.empty(); });
    bool isAllChosen = false; // the answer was "All", for files that haven't changed since the first question
    for (size_t i = 0; i < all->size();) {
        vn_NewFiles &files = (*all)[i];
        const auto first = firstExisting(files);
        const std::string state = stateOf(files);
        if (state.empty() || first == files.end() || (isAllChosen && state == oldStates[i])) {
            ++i;
            continue;
        }
        const char *title = files.size() > 1 ? "Files of this sequence exist:" : "The file named:",
                   *question = files.size() > 1 ? "Overwrite them ?" : "already exists.  Overwrite ?";
        enum { CANCEL, YES, NO, ALL };
        const int answer = vn_KeptAnswers::ask(state, [&] {
            return nbOld == 1
                       ? VN_dialogRequest2(title, first->c_str(), question, "Cancel", "Ok")
                       : VN_dialogRequest34(title, first->c_str(), question, "Cancel", "Yes", "No", "All");
        });
        if (answer == ALL) {
            isAllChosen = true;
            for (size_t other = i; other < all->size(); ++other)
                vn_KeptAnswers::add(oldStates[other], YES);
        } else if (answer == NO) {
            files.clear();
        } else if (answer != YES) {
            return false; // "Cancel", or the question couldn't be asked
        }
        if (answer == NO || stateOf(files) == state) // else the files have changed since the answer
            ++i;
    }
    return true;
}

bool vn_mayReplace(const vn_NewFiles &files)
{
    std::vector<vn_NewFiles> all = {files};
    return vn_askToReplace(&all);
}
