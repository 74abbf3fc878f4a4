#pragma once

#include <stdio.h>

#include <memory>
#include <string>

struct custom_command_list_struct;

// Where the commands of an effect leave what they tell, and find the answer: in the program that they name, or in a file of
// that name.

int vn_cusFail(const char *reason); // tells the user; always -1

// Plain names lie in a folder that only this process has, where Shell commands run too.
const std::string &vn_cusExchangeFolder();
std::string vn_cusExchangePath(const char *name, const char *suffix);

// Written in memory, then delivered at once: the program gets all of it or nothing.
class Outgoing
{
  public:
    Outgoing(); // std::bad_alloc
    ~Outgoing();
    Outgoing(const Outgoing &) = delete;
    Outgoing &operator=(const Outgoing &) = delete;

    FILE *file() const { return stream; }
    int deliver(const custom_command_list_struct *command,
                const char *suffix = ""); // 1, or -1 and the reason was told

  private:
    char *data = nullptr;
    size_t size = 0;
    FILE *stream;
};

class Incoming
{
  public:
    explicit Incoming(const custom_command_list_struct *command, const char *suffix = "");
    FILE *file() const { return stream; } // null: there is nothing to read

  private:
    std::unique_ptr<FILE, int (*)(FILE *)> own{nullptr, fclose};
    FILE *stream = nullptr;
};
