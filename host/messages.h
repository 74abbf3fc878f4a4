#pragma once

#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "core/system/user.h"

// The user of this program (core/system/user.h): collects the messages of the tool and the system. Problems of the
// scene are printed at once, each only once. Other messages, such as places that were searched, are only printed to
// explain a failure.
class Messages : public vn_User
{
  public:
    Messages(); // only one at a time
    ~Messages() override;

    void printReasons() const;
    // Returns the message of a failure with its reason at the end. If there are several reasons or the message has one
    // already, prints them instead.
    std::string explain(const std::string &failure) const;
    // Delays all messages until the work is done: if it fails, a single sentence explains it.
    void holdBack() { isWaiting = true; }
    void printWaiting();
    // Returns the reason of the last failure since the previous call, without names of functions.
    static std::string takeReason();
    void forgetReasons() { reasons.clear(); } // for attempts that succeeded in the end
    // Forgets earlier messages, which don't concern the scene. hasFrames: doesn't report missing pictures before the
    // first frame, as inputs can replace them.
    void beginScene(bool hasFrames)
    {
        isWhole = true;
        sceneErrors.clear();
        ignoresMissingPictures = hasFrames;
    }
    void beginFrames() { ignoresMissingPictures = false; }
    const std::vector<std::string> &troubles() const { return sceneErrors; } // since the scene began to load
    void tellLack(const std::string &sentence); // reports that something isn't shown correctly
    bool isSceneWhole() const { return isWhole; } // false: part of the scene couldn't be shown correctly

  private:
    void tell(const vn_Message &message) override;
    std::vector<std::string> differentReasons() const;

    std::mutex guard;
    std::set<std::string> knownTexts;
    std::vector<std::string> reasons, sceneErrors, waiting;
    std::string lastReason;
    bool isWhole = true, ignoresMissingPictures = false, isWaiting = false;
};
