#pragma once

#include <mutex>
#include <set>
#include <string>
#include <vector>

// Everything that the tool and the system say while one lives. What is wrong with the scene is told at once, and once;
// where they looked and what they tried instead is the reason when something fails, and else nobody's business.
class Messages
{
  public:
    Messages(); // one at a time
    ~Messages();

    void printReasons() const;
    // The sentence of a failure, with its reason at the end. Prints the reasons where these are several, or the sentence has one
    std::string explain(const std::string &failure) const;
    // Of work that fails one sentence tells all: what else is told waits until it is done
    void waitForEnd() { waits = true; }
    void printWaiting();
    // something has failed since the last time, if that was told; without names of functions
    static std::string takeWhy();
    void forgetReasons() { reasons.clear(); } // what they tried has worked in the end
    // What was told before isn't about it: a listed database may be away. hasFrames: these tell which pictures are missing, as
    // inputs may take the place of some until then
    void beginScene(bool hasFrames)
    {
        whole = true;
        ofScene.clear();
        framesTellPictures = hasFrames;
    }
    void beginFrames() { framesTellPictures = false; }
    const std::vector<std::string> &troubles() const { return ofScene; } // since its load began
    void tellLack(const std::string &sentence);                       // of something that isn't shown as it is
    bool isSceneWhole() const { return whole; } // false: something of the scene could not be shown as it is

  private:
    static void hear(int kind, const char *text);
    std::vector<std::string> differentReasons() const;

    std::mutex guard;
    std::set<std::string> told;
    std::vector<std::string> reasons, ofScene, waiting;
    std::string why;
    bool whole = true, framesTellPictures = false, waits = false;
};
