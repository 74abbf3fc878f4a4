#pragma once

#include <string>
#include <vector>

// Messages to the user. They never wait for an answer; without a display the text goes to standard error.
//
//     DK_WarningMsg("No disk space left", nullptr).show();
class DK_MessageBase
{
  public:
    DK_MessageBase(const char *kind, const char *text, const char *second);
    virtual ~DK_MessageBase();
    virtual void show();

    // Takes the texts of all messages instead of standard error; null, as at first: off.
    static std::vector<std::string> *recorder;

  private:
    std::string kind, text;
};

class DK_WarningMsg : public DK_MessageBase
{
  public:
    DK_WarningMsg(const char *text, const char *second) : DK_MessageBase("warning", text, second) {}
};

class DK_ErrorMsg : public DK_MessageBase
{
  public:
    DK_ErrorMsg(const char *text, const char *second) : DK_MessageBase("error", text, second) {}
};
