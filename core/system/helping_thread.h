#pragma once

#include <mutex>
#include <string>
#include <utility>
#include <vector>

// Collects the messages of threads that work for another one, until all of them are done. Only the thread that has
// started the work may use the screen and the log. Hosts without a screen get these messages at once, from any thread.
class vn_HelperMessages
{
  public:
    void tell(); // shows the messages; called by the thread that has started the work, once the others are done

  private:
    friend class vn_HelpingThread;

    std::mutex lock;
    std::vector<std::pair<std::string, int>> messages; // with their kinds
};

// While an object of this class exists, its thread works for another one.
class vn_HelpingThread
{
  public:
    explicit vn_HelpingThread(vn_HelperMessages &told);
    ~vn_HelpingThread();
    vn_HelpingThread(const vn_HelpingThread &) = delete;

    static bool isThis();

    // False: this thread works for no other, and shows its messages itself
    static bool keepMessage(const char *text, int kind);

  private:
    static thread_local vn_HelperMessages *current;
};
