#include "host/project.h"

#include <cerrno>
#include <cstring>
#include <memory>
#include <sstream>

#include "core/system/new_file.h"
#include "platform/hostkit/tool.h"

static const std::string inputKey = "input ";

void saveProject(DK_Tool &tool, const Job::Pairs &inputs, const std::string &path)
{
    NewFile target(path.c_str());
    if (target.file()) {
        fprintf(target.file(), "%s\n", tool.classID());
        tool.write(target.file());
        for (const auto &[texture, picture] : inputs)
            fprintf(target.file(), "%s%s=%s\n", inputKey.c_str(), texture.c_str(), picture.c_str());
    }
    if (!target.keep())
        throw Failure("The project " + path + " can't be written: " + strerror(errno) + ".");
}

Project loadProject(DK_Tool &tool, const std::string &path)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path.c_str(), "re"), fclose);
    if (!file)
        throw Failure("The project " + path + " can't be read: " + strerror(errno) + ".");
    std::string text;
    for (int c = getc(file.get()); c != EOF; c = getc(file.get()))
        text += static_cast<char>(c);

    const std::string first = std::string(tool.classID()) + "\n";
    if (!text.starts_with(first))
        throw Failure(path + " is no project.");
    if (!text.ends_with('\n') || text.find("\n_imgCaching ") == std::string::npos) // the last setting
        throw Failure("The project " + path + " is damaged: its end is missing.");
    fseek(file.get(), static_cast<long>(first.size()), SEEK_SET);
    tool.read(file.get());

    Project chosen;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("_dbPath "))
            chosen.database = line.substr(8);
        else if (line.starts_with("_fullScnName "))
            chosen.scene = line.substr(13);
        else if (const size_t sign = line.find('='); line.starts_with(inputKey) && sign != std::string::npos)
            chosen.inputs.push_back(
                {line.substr(inputKey.size(), sign - inputKey.size()), line.substr(sign + 1)});
    }

    return chosen;
}
