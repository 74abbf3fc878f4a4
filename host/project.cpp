#include "host/project.h"

#include <cerrno>
#include <cstring>
#include <memory>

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

static std::string readLine(FILE *file)
{
    std::string line;
    for (int c = getc(file); c != EOF && c != '\n'; c = getc(file))
        line += static_cast<char>(c);
    return line;
}

Project loadProject(DK_Tool &tool, const std::string &path)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path.c_str(), "re"), fclose);
    if (!file)
        throw Failure("The project " + path + " can't be read: " + strerror(errno) + ".");
    if (readLine(file.get()) != tool.classID())
        throw Failure(path + " is no project.");

    const long settings = ftell(file.get());
    tool.read(file.get());
    fseek(file.get(), settings, SEEK_SET);

    Project chosen;
    while (!feof(file.get())) {
        const std::string line = readLine(file.get());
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
