#pragma once

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <string>
#include <vector>

// An X server for the test, which ends with the object
class DisplayServer
{
  public:
    explicit DisplayServer(const std::string &screen = "1280x1024x24")
    {
        int report[2];
        if (pipe(report))
            return;
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_adddup2(&actions, report[1], 9);
        posix_spawn_file_actions_addclose(&actions, report[0]);
        posix_spawn_file_actions_addopen(&actions, 2, "/dev/null", O_WRONLY, 0);
        std::string words[] = {"Xvfb", "-displayfd", "9", "-screen", "0", screen, "-nolisten", "tcp",
                               "+extension", "SECURITY"};
        std::vector<char *> arguments;
        for (std::string &word : words)
            arguments.push_back(word.data());
        arguments.push_back(nullptr);
        if (posix_spawnp(&child, "Xvfb", &actions, nullptr, arguments.data(), environ))
            child = 0;
        posix_spawn_file_actions_destroy(&actions);
        close(report[1]);

        // Reads to the end of the line, since the server gives up if it can't write all of it.
        char digit;
        while (child && read(report[0], &digit, 1) == 1 && digit != '\n')
            name += name.empty() ? std::string{':', digit} : std::string{digit};
        close(report[0]);
    }
    ~DisplayServer() { stop(); }

    void stop()
    {
        if (child) {
            kill(child, SIGKILL);
            waitpid(child, nullptr, 0);
        }
        child = 0;
    }

    std::string name; // empty: the server couldn't be started

  private:
    pid_t child = 0;
};
