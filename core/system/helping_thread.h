#pragma once

#include <mutex>
#include <string>
#include <utility>
#include <vector>

// The screen, the log and who listens belong to the thread that calls for some work. What the threads that help it tell the
// user waits there until all are done. Hosts without a screen hear it at once, from any thread.
class vn_ToldByHelpers
{
  public:
    void tell(); // by the caller, once no thread helps any more

  private:
    friend class vn_HelpingThread;

    std::mutex lock;
    std::vector<std::pair<std::string, int>> messages; // with their kinds
};

// While one lives, its thread helps another one.
class vn_HelpingThread
{
  public:
    explicit vn_HelpingThread(vn_ToldByHelpers &told);
    ~vn_HelpingThread();
    vn_HelpingThread(const vn_HelpingThread &) = delete;

    static bool isThis();
    static bool keeps(const char *text, int kind); // false: this thread helps nobody, and tells it itself

  private:
    static thread_local vn_ToldByHelpers *current;
};
