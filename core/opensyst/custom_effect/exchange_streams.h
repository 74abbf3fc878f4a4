#pragma once

#include <stdio.h>

#include <memory>
#include <string>

struct custom_command_list_struct;

// Streams between the commands of an effect and the program that they name, or a file of that name

int vn_cusFail(const char *reason); // shows the reason to the user; returns -1

// Names without a folder are files in a temporary folder of this process. Shell commands run there, too.
const std::string &vn_cusExchangeFolder();
std::string vn_cusExchangePath(const char *name, const char *suffix);

// Collects data in memory and delivers all of it at once, so that the program never gets a part.
class Outgoing
{
  public:
    Outgoing(); // throws std::bad_alloc
    ~Outgoing();
    Outgoing(const Outgoing &) = delete;
    Outgoing &operator=(const Outgoing &) = delete;

    FILE *file() const { return stream; }
    // Returns 1, or -1 on failure, which was reported
    int deliver(const custom_command_list_struct *command, const char *suffix = "");

  private:
    char *data = nullptr;
    size_t size = 0;
    FILE *stream;
};

class Incoming
{
  public:
    explicit Incoming(const custom_command_list_struct *command, const char *suffix = "");
    FILE *file() const { return stream; } // null: nothing to read

  private:
    std::unique_ptr<FILE, int (*)(FILE *)> own{nullptr, fclose};
    FILE *stream = nullptr;
};
